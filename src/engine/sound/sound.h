// All that can be heard: effects and music by name.
//
//   Sound hit("InGame_Hit_01");                  // holds the clip as long as it lives
//   hit.Play({.volume = 0.8f, .pitch = 1.1f});
//   music = Sound("OutGame_BGM").Play({.loop = true, .fadeIn = 1});   // and old.Stop(1) makes a cross-fade
//
// A sound is a recipe below assets/sounds/. The synthesiser makes it into samples once; later starts take them from a
// cache on disk. Nothing here needs a device: lengths are known from the recipes alone, and until OpenSpeakers() has
// found one nothing is made or kept and time stands still for what plays: it counts as playing until somebody stops it.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sound/sound_mixer.h"

// Something that plays. May be kept when it has ended: its functions then do nothing.
class PlayingSound {
 public:
  PlayingSound() = default;
  bool IsPlaying() const;
  void Stop(float fadeOut = 0.02f) const;  // seconds
  void SetVolume(float volume) const;
  void SetPitch(float pitch) const;
  void SetMuted(bool muted) const;  // it goes on in silence

 private:
  friend class Sound;
  explicit PlayingSound(SoundMixer::Id id) : id_(id) {}
  SoundMixer::Id id_ = 0;
};

class Sound {
 public:
  Sound() = default;                      // no sound: lasts 0 seconds and plays nothing
  explicit Sound(std::string_view name);  // an unknown name is reported, and is no sound
  explicit operator bool() const { return entry_ != nullptr; }

  float Length() const;  // seconds at pitch 1; for music, of one round
  bool IsTune() const;   // has chords, and so would be at odds with itself if it sounded twice at once
  PlayingSound Play(const SoundSettings& settings = {}) const;

  Samples Make() const;  // its samples, made on the spot: for tests and tools

  static std::vector<std::string> Names();  // sorted

  // For tools: hears of each that begins.
  static std::function<void(std::string_view name, const SoundSettings& settings, PlayingSound playing)> begins;

 private:
  const struct SoundEntry* entry_ = nullptr;
  std::shared_ptr<const SoundClip> clip_;
};

// Looks for a device, beside the game, and again every so many seconds while there is none or after it was lost. Until
// then the game goes on in silence; then its music is heard.
void OpenSpeakers(double patience = 1);
void CloseSpeakers();
// In their place, for tools: nothing sounds, but Record() gives the next stereo frames of what would, as soon as they
// are asked for; at `soundRate`, all of it and the music alone.
void OpenRecorder();
void Record(float* all, float* music, int frames);
void PauseSpeakers(bool paused);  // for a minimised program: everything stands still
size_t SoundBytes();              // of the sounds that are in memory
