// Mixes all playing sounds into one stereo stream. The sound device calls it on its own thread, tests and tools
// directly.
//
// At most 32 sounds play at once. One more replaces the least important one, and of equally important ones the oldest.
// If it is less important than all others, it does not start. To avoid clicks, every change of volume takes a few
// milliseconds.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

inline constexpr int soundRate = 32000;  // samples per second, for all sounds

struct Samples {
  int channels = 1;  // 1 or 2, interleaved
  std::vector<int16_t> data;

  size_t Frames() const { return data.size() / size_t(channels); }
  float Seconds() const { return float(Frames()) / soundRate; }
};

// Samples that may not be ready yet. The thread that makes them sets `ready` when they are complete, and doesn't change
// them any more.
struct SoundClip {
  Samples samples;
  bool isMusic = false;  // for looped music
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
  using Id = uint32_t;  // 0 is no sound; ids are never used twice

  // If the clip isn't ready yet, it starts as soon as it is.
  Id Play(std::shared_ptr<const SoundClip> clip, const SoundSettings& settings);
  bool IsPlaying(Id id) const;
  void Stop(Id id, float fadeOut = 0.02f);
  void StopAll();
  void StopSingle();  // all that don't loop
  void SetVolume(Id id, float volume);
  void SetPitch(Id id, float pitch);
  void SetMuted(Id id, bool muted);

  // Writes the next interleaved stereo frames at this rate. If `music` is given, it gets the music alone.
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
  std::array<Voice, most + 8> voices_;  // some more for sounds that are fading out
  Id lastId_ = 0;
  float limit_ = 1;  // the volume is reduced to this while the sum is too loud
};
