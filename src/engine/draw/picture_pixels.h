// Turns art into pixels, on any thread, once for each size. The result is kept in the cache folder under a hash of its
// content, so that the next start only has to read it.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "engine/draw/picture.h"

struct Pixels {
  int width = 0, height = 0;
  std::vector<uint32_t> data;  // red, green, blue, alpha in memory; rows from the top

  int AlphaAt(int x, int y) const {
    return x < 0 || y < 0 || x >= width || y >= height ? 0 : int(data[size_t(y) * size_t(width) + size_t(x)] >> 24);
  }
};

Pixels TakePixels(struct SDL_Surface* surface);  // and frees the surface; one transparent pixel if it is null

// An emoji with its ink outline, at the size of its font. `size` is that of the largest ones.
namespace emoji {
inline constexpr int outline = 5;
inline constexpr Vec2 size{136 + 2 * outline, 128 + 2 * outline};
}  // namespace emoji

// `scale` is the number of pixels per unit of art. With `white`, only the shape is drawn, in white, for flashes.
Pixels MakePixels(const std::string& name, const ArtSource& art, float scale, bool white);

bool IsOpaque(const Pixels& pixels);

// Makes pixels on a few threads. The thread that asked for them fetches the results.
class PixelMaker {
 public:
  PixelMaker();
  ~PixelMaker();

  void AddJob(int ticket, std::function<Pixels()> make);
  // Waits up to this many seconds for a result. False if there is none by then, or nothing was requested.
  bool Fetch(int& ticket, Pixels& pixels, double seconds);
  bool IsBusy() const { return open_ > 0; }

 private:
  struct Job {
    int requestId;
    std::function<Pixels()> make;
    Pixels made;
  };
  void Work();

  std::mutex mutex_;
  std::condition_variable asked_, finished_;
  std::deque<Job> jobs_, done_;
  std::vector<std::thread> threads_;
  int open_ = 0;  // requested and not fetched yet
  bool ends_ = false;
};
