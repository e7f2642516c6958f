// Mixes all playing sounds into one stereo stream. The sound device calls Mix on its own thread; tests and tools call
// it directly.
//
// At most 32 sounds play at the same time. Another sound replaces the least important one, or the oldest of them. If
// the new sound is less important than all others, it doesn't start. Every change of volume takes a few milliseconds,
// to avoid clicks.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

inline constexpr int soundRate = 32000;  // frames per second of all sounds

struct Samples {
  int channels = 1;  // 1, or 2 with interleaved samples
  std::vector<int16_t> data;

  size_t Frames() const { return data.size() / size_t(channels); }
  float Seconds() const { return float(Frames()) / soundRate; }
};

// The samples of a sound, which may not be loaded yet. The loading thread sets `ready` when they are complete. After
// that, they don't change.
struct SoundClip {
  Samples samples;
  bool isMusic = false;  // whether it is looped music
  std::atomic<bool> ready = false;
};

struct SoundSettings {
  float volume = 1;
  float pitch = 1;     // 2 plays an octave higher and twice as fast
  int priority = 128;  // 0 is the most important
  bool loop = false;
  bool muted = false;
  float fadeIn = 0;  // seconds
};

class SoundMixer {
 public:
  using Id = uint32_t;  // 0 means no sound; an id is never used twice

  // Starts a sound. If the clip isn't ready yet, the sound is heard as soon as it is.
  Id Play(std::shared_ptr<const SoundClip> clip, const SoundSettings& settings);
  bool IsPlaying(Id id) const;
  void Stop(Id id, float fadeOut = 0.02f);
  void StopAll();
  void StopSingle();  // stops all sounds that aren't looped
  void SetVolume(Id id, float volume);
  void SetPitch(Id id, float pitch);
  void SetMuted(Id id, bool muted);

  // Writes the next stereo frames, interleaved and with `rate` frames per second. If `music` is given, it gets the
  // music without the other sounds.
  void Mix(float* out, int frames, int rate, float* music = nullptr);

 private:
  struct Voice {
    Id id = 0;
    std::shared_ptr<const SoundClip> clip;
    SoundSettings settings;
    double position = 0;           // in frames of the clip
    float gain = 0;                // the present volume, which moves smoothly to the one in `settings`
    float fade = 1, fadeStep = 0;  // fadeStep is the change per second; when `fade` reaches 0, the voice ends
    bool isFadingOut = false;
  };
  Voice* Find(Id id);
  void Add(Voice& voice, float* out, float* music, int frames, int rate);

  mutable std::mutex mutex_;
  static constexpr int maxVoices = 32;
  std::array<Voice, maxVoices + 8> voices_;  // eight more for sounds that are fading out
  Id lastId_ = 0;
  float volumeLimit_ = 1;  // the factor for the total volume, which is reduced while the sum is too loud
};
