// Plays sound effects and music by name.
//
//   Sound hit("InGame_Hit_01");                  // holds the clip as long as it lives
//   hit.Play({.volume = 0.8f, .pitch = 1.1f});
//   music = Sound("OutGame_BGM").Play({.loop = true, .fadeIn = 1});   // and old.Stop(1) makes a cross-fade
//
// A sound is a recipe below assets/sounds/. The synthesiser turns it into samples once, and later starts read them from
// a cache on disk. Nothing here needs a sound device. The length of a sound follows from its recipe alone. Until
// OpenSpeakers() has found a device, no samples are made, and playing sounds make no progress: they count as playing
// until they are stopped.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sound/sound_mixer.h"

// A sound that is playing. It may be kept after the end: its functions then do nothing.
class PlayingSound {
 public:
  PlayingSound() = default;
  bool IsPlaying() const;
  void Stop(float fadeOut = 0.02f) const;  // seconds
  void SetVolume(float volume) const;      // nothing uses it yet
  void SetPitch(float pitch) const;
  void SetMuted(bool muted) const;  // it goes on silently

 private:
  friend class Sound;
  explicit PlayingSound(SoundMixer::Id id) : id_(id) {}
  SoundMixer::Id id_ = 0;
};

class Sound {
 public:
  Sound() = default;                      // an empty sound: lasts 0 seconds and plays nothing
  explicit Sound(std::string_view name);  // an unknown name is reported, and gives an empty sound
  explicit operator bool() const { return entry_ != nullptr; }

  float Length() const;  // seconds at pitch 1; for looped music, of one loop
  bool IsTune() const;   // a melody, which would sound wrong if it played twice at once
  PlayingSound Play(const SoundSettings& settings = {}) const;

  Samples Make() const;  // makes its samples at once: for tests and tools

  static std::vector<std::string> Names();  // sorted

  // For tools: called for each sound that begins.
  static std::function<void(std::string_view name, const SoundSettings& settings, PlayingSound playing)> begins;

 private:
  const struct SoundEntry* entry_ = nullptr;
  std::shared_ptr<const SoundClip> clip_;
};

// Looks for a sound device, on another thread. While there is none, or after it was lost, it tries again every
// `patience` seconds. Until then the game is silent. After that, its music is heard.
void OpenSpeakers(double patience = 1);
void CloseSpeakers();
// For tools, in place of a device. Record() returns the next stereo frames at once, at `soundRate`: everything that
// would be heard, and the music alone.
void OpenRecorder();
void Record(float* all, float* music, int frames);
void PauseSpeakers(bool paused);  // for a minimised window: all sounds pause
size_t SoundBytes();              // bytes of all sounds in memory
