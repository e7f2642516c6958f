// Large textures that hold many pictures and letters, so that most of a screen is drawn in one go.
#pragma once

#include <SDL2/SDL_render.h>

#include <vector>

#include "engine/draw/picture_pixels.h"

class Atlas {
 public:
  struct Place {
    int page = -1;
    SDL_Rect area{};  // in pixels of the page
  };
  struct Page {
    SDL_Texture* texture;
    Vec2 texel;  // 1 / size
  };

  explicit Atlas(SDL_Renderer* renderer);
  ~Atlas() { Clear(); }
  Atlas(const Atlas&) = delete;

  Place Add(const Pixels& pixels);
  void Clear();
  const std::vector<Page>& Pages() const { return pages_; }
  int LargestSide() const { return largest_; }

  // Every page begins with some white, for shapes without a picture.
  static constexpr int white = 8;

 private:
  struct Shelf {
    int page, top, height, used;
  };
  int AddPage(int width, int height);

  SDL_Renderer* renderer_;
  int largest_ = 0;
  std::vector<Page> pages_;
  std::vector<Shelf> shelves_;
  std::vector<int> heights_;  // of each page: taken by shelves
  std::vector<uint32_t> padded_;
};
