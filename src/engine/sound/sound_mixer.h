// Mixes what plays into one stereo stream. The device asks for it on its own thread; tests and tools ask directly.
//
// At most 32 sounds play at once. When one more comes, the least important gives way, the oldest of equals first; a
// sound less important than all of them does not start. Nothing clicks: every change of loudness takes a few
// milliseconds.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

inline constexpr int soundRate = 32000;  // of all samples that are made and kept, per second

struct Samples {
  int channels = 1;  // 1 or 2, interleaved
  std::vector<int16_t> data;

  size_t Frames() const { return data.size() / size_t(channels); }
  float Seconds() const { return float(Frames()) / soundRate; }
};

// Samples that may still be in the making. Whoever sets `ready` has filled them and never touches them again.
struct SoundClip {
  Samples samples;
  bool isMusic = false;  // of a tune that goes round
  std::atomic<bool> ready = false;
};

struct SoundSettings {
  float volume = 1;
  float pitch = 1;     // 2: an octave higher, in half the time
  int priority = 128;  // 0 is the most important
  bool loop = false;
  bool muted = false;
  float fadeIn = 0;  // seconds
};

class SoundMixer {
 public:
  using Id = uint32_t;  // 0 is no sound; the id of one that ended is never used again

  // A clip that is not ready yet starts as soon as it is.
  Id Play(std::shared_ptr<const SoundClip> clip, const SoundSettings& settings);
  bool IsPlaying(Id id) const;
  void Stop(Id id, float fadeOut = 0.02f);
  void StopAll();
  void StopSingle();  // all but what plays again and again
  void SetVolume(Id id, float volume);
  void SetPitch(Id id, float pitch);
  void SetMuted(Id id, bool muted);

  // Fills interleaved stereo frames at this many per second; if asked, also with the music alone.
  void Mix(float* out, int frames, int rate, float* music = nullptr);

 private:
  struct Voice {
    Id id = 0;
    std::shared_ptr<const SoundClip> clip;
    SoundSettings settings;
    double position = 0;           // in frames of the clip
    float gain = 0;                // follows volume and mute
    float fade = 1, fadeStep = 0;  // per second; a fade that reaches 0 ends the voice
    bool stopping = false;
  };
  Voice* Find(Id id);
  void Add(Voice& voice, float* out, float* music, int frames, int rate);

  mutable std::mutex mutex_;
  static constexpr int most = 32;
  std::array<Voice, most + 8> voices_;  // some more, for those that fade out
  Id lastId_ = 0;
  float limit_ = 1;  // what the whole is turned down by while too much sounds at once
};
