// Turns vector art into pixels, and caches the pixels in files.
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
Pixels ConvertToPixelsAndFree(struct SDL_Surface* surface);

// Returns the pixels of a picture, from the cache if possible. `scale` is the number of pixels per unit of art. If
// `isWhiteSilhouette` is true, the picture becomes white, as needed for a flash.
Pixels MakePixels(const std::string& name, const ArtSource& art, float scale, bool isWhiteSilhouette);

// Deletes the cached pictures that were unused for the longest time, until the others need less than 200 MB. Uses
// another thread, because the cache can contain more than ten thousand files. Keep the returned thread until
// the game ends, because its destructor waits for the end of the cleanup.
std::jthread StartPictureCacheCleanup();

bool IsOpaque(const Pixels& pixels);

// Computes the pixels of pictures on other threads. Only one thread may call the functions of this class.
class PixelMaker {
 public:
  PixelMaker();
  ~PixelMaker();

  void AddJob(int requestId, std::function<Pixels()> makePixels);
  // Waits for the result of any job, but at most `maxSeconds`. Returns false if there is no result.
  bool FetchResult(int& requestId, Pixels& pixels, double maxSeconds);
  bool IsBusy() const { return pendingJobCount_ > 0; }

 private:
  struct Job {
    int requestId;
    std::function<Pixels()> makePixels;
    Pixels pixels;
  };
  void RunJobs();

  std::mutex mutex_;
  std::condition_variable jobAdded_, jobFinished_;
  std::deque<Job> jobs_, finishedJobs_;
  std::vector<std::thread> threads_;
  int pendingJobCount_ = 0;  // jobs whose result hasn't been fetched yet
  bool isStopping_ = false;
};
