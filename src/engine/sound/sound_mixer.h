// Mixes all playing sounds into one stereo stream. The sound device calls Mix on its own thread; tests and tools call
// it directly.
//
// At most 32 sounds play at the same time. If there are already 32, a new sound replaces the least important sound. If
// several sounds are equally unimportant, the oldest of them is replaced. If the new sound is less important than all
// others, it isn't played. Every change of volume takes a few milliseconds, to avoid clicks.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

inline constexpr int soundSampleRate = 32000;  // frames per second of all sounds

struct Samples {
  int channels = 1;  // 1, or 2 with interleaved samples
  std::vector<int16_t> data;

  size_t Frames() const { return data.size() / size_t(channels); }
  float Seconds() const { return float(Frames()) / soundSampleRate; }
};

// The samples of a sound. While `ready` is false, another thread is still loading them. When `ready` is true, the
// samples are complete and don't change any more.
struct SoundClip {
  Samples samples;
  bool isMusic = false;  // whether the sound is music, which is played in a loop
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

  // Starts a sound. If the clip isn't ready yet, the player hears the sound as soon as the clip is ready.
  Id Play(std::shared_ptr<const SoundClip> clip, const SoundSettings& settings);
  bool IsPlaying(Id id) const;
  void Stop(Id id, float fadeOutSeconds = 0.02f);
  void StopAll();
  void StopUnloopedSounds();
  void SetVolume(Id id, float volume);
  void SetPitch(Id id, float pitch);
  void SetMuted(Id id, bool muted);

  // Writes the next `frameCount` stereo frames to `allSounds`. `musicOnly` gets the same frames without sound effects,
  // and may be null.
  void Mix(float* allSounds, int frameCount, int sampleRate, float* musicOnly = nullptr);

 private:
  struct Voice {
    Id id = 0;
    std::shared_ptr<const SoundClip> clip;
    SoundSettings settings;
    double position = 0;      // in frames of the clip
    float smoothVolume = 0;   // moves smoothly to settings.volume, or to 0 if the sound is muted
    float fade = 1;           // a factor for the volume; when `fade` is 0, the voice ends
    float fadePerSecond = 0;  // the change of `fade` in a second
    bool isFadingOut = false;
  };
  Voice* FindVoice(Id id);
  void MixVoice(Voice& voice, float* allSounds, float* musicOnly, int frameCount, int sampleRate);

  mutable std::mutex mutex_;
  static constexpr int maxVoices = 32;
  std::array<Voice, maxVoices + 8> voices_;  // 8 more than maxVoices, for sounds that are fading out
  Id lastId_ = 0;
  float limiterVolume_ = 1;  // less than 1 while all sounds together are too loud
};
