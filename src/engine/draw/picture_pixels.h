// Turns art into pixels, on any thread, once for each size. The pixels are stored in the cache folder under a hash of
// their source, so that the next start of the game only has to read them.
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
  std::vector<uint32_t> data;  // each pixel is red, green, blue, alpha in memory; rows from the top

  int AlphaAt(int x, int y) const {
    return x < 0 || y < 0 || x >= width || y >= height ? 0 : int(data[size_t(y) * size_t(width) + size_t(x)] >> 24);
  }
};

// Copies the pixels of a surface and frees the surface. Returns one transparent pixel if the surface is null.
Pixels ConvertAndFree(struct SDL_Surface* surface);

// Emoji are drawn at the size of their font, with an ink outline of `outline` pixels. `size` is the size of the largest
// emoji with its outline.
namespace emoji {
inline constexpr int outline = 5;
inline constexpr Vec2 size{136 + 2 * outline, 128 + 2 * outline};
}  // namespace emoji

// Draws art, or reads its pixels from the cache. `scale` is the number of pixels per unit of art. With `isWhite`, the
// whole shape is white, as it is needed for flashes.
Pixels MakePixels(const std::string& name, const ArtSource& art, float scale, bool isWhite);

bool IsOpaque(const Pixels& pixels);

// Makes pixels on a few threads. AddJob and Fetch must be called from the same thread.
class PixelMaker {
 public:
  PixelMaker();
  ~PixelMaker();

  void AddJob(int requestId, std::function<Pixels()> make);
  // Waits up to this many seconds for the result of a job. Returns false if no job has finished by then, or if there
  // are no jobs.
  bool Fetch(int& requestId, Pixels& pixels, double seconds);
  bool IsBusy() const { return pendingCount_ > 0; }

 private:
  struct Job {
    int requestId;
    std::function<Pixels()> make;
    Pixels pixels;
  };
  void RunJobs();

  std::mutex mutex_;
  std::condition_variable jobAdded_, jobFinished_;
  std::deque<Job> jobs_, finishedJobs_;
  std::vector<std::thread> threads_;
  int pendingCount_ = 0;  // jobs whose result hasn't been fetched yet
  bool isStopping_ = false;
};
