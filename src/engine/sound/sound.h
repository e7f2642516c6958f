// Plays sound effects and music by name.
//
//   Sound hit("InGame_Hit_01");                  // keeps the sound in memory while `hit` exists
//   hit.Play({.volume = 0.8f, .pitch = 1.1f});
//   music = Sound("OutGame_BGM").Play({.loop = true, .fadeIn = 1});   // with oldMusic.Stop(1), this is a cross-fade
//
// The files in assets/sounds/ describe how each sound is synthesised. Its samples are computed once and then read from
// a cache on the disk. All functions also work without a sound device: the length of a sound is known without its
// samples. Until OpenSpeakers() has found a device, no samples are computed, and a sound that was started counts as
// playing until it is stopped.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sound/sound_mixer.h"

// A sound that is playing. After its end, all functions do nothing.
class PlayingSound {
 public:
  PlayingSound() = default;
  bool IsPlaying() const;
  void Stop(float fadeOut = 0.02f) const;  // `fadeOut` is in seconds
  void SetVolume(float volume) const;      // from 0 to 1; changes the volume while the sound plays
  void SetPitch(float pitch) const;
  void SetMuted(bool muted) const;  // a muted sound continues without being heard

 private:
  friend class Sound;
  explicit PlayingSound(SoundMixer::Id id) : id_(id) {}
  SoundMixer::Id id_ = 0;
};

class Sound {
 public:
  Sound() = default;                      // an empty sound, which lasts 0 seconds and plays nothing
  explicit Sound(std::string_view name);  // logs an error if the name is unknown; then the sound is empty
  explicit operator bool() const { return entry_ != nullptr; }

  float Length() const;  // in seconds at pitch 1; for looped music, the length of one loop
  bool IsTune() const;   // whether it is a melody; two of them at the same time would sound wrong
  PlayingSound Play(const SoundSettings& settings = {}) const;

  Samples MakeSamples() const;  // computes and returns the samples, for tests and tools

  static std::vector<std::string> Names();  // the names of all sounds, sorted

  // Called for each sound that starts. Tools set it to record which sounds are played.
  static std::function<void(std::string_view name, const SoundSettings& settings, PlayingSound playing)> onSoundStarted;

 private:
  const struct SoundEntry* entry_ = nullptr;
  std::shared_ptr<const SoundClip> clip_;
};

// Opens a sound device, on another thread. If there is none, or if it is lost later, the thread tries again every
// `retryDelay` seconds. Until then, the game is silent. When a device is found, the music that should be playing is
// heard.
void OpenSpeakers(double retryDelay = 1);
void CloseSpeakers();
// Tools call OpenRecorder instead of OpenSpeakers to record the sound. Each call of Record returns the next stereo
// frames, with `soundRate` frames per second: `all` gets everything that the player would hear, and `music` only the
// music.
void OpenRecorder();
void Record(float* all, float* music, int frames);
void PauseSpeakers(bool paused);  // pauses all sounds, for example while the window is minimised
size_t GetSoundMemory();          // the number of bytes that all sounds occupy in memory
