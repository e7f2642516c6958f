// Plays sound effects and music by name.
//
//   Sound hit("InGame_Hit_01");                  // keeps the sound in memory while `hit` exists
//   hit.Play({.volume = 0.8f, .pitch = 1.1f});
//   music = Sound("OutGame_BGM").Play({.loop = true, .fadeIn = 1});   // with oldMusic.Stop(1), this is a cross-fade
//
// The files in assets/sounds/ describe how each sound is synthesised. The samples of a sound are computed once and then
// read from a cache on the disk.
//
// All functions also work without a sound device. Sound::Length() returns the correct length even then. But no samples
// are computed until StartSoundSystem() has found a device, so IsPlaying() stays true until Stop() is called.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sound/sound_mixer.h"

// Controls a sound that is playing. When the sound has ended, IsPlaying() is false and the other functions do nothing.
class PlayingSound {
 public:
  PlayingSound() = default;
  bool IsPlaying() const;
  void Stop(float fadeOutSeconds = 0.02f) const;
  void SetVolume(float volume) const;  // from 0 to 1; changes the volume while the sound plays
  void SetPitch(float pitch) const;
  void SetMuted(bool muted) const;  // a muted sound continues to play, but with volume 0

 private:
  friend class Sound;
  explicit PlayingSound(SoundMixer::Id id) : id_(id) {}
  SoundMixer::Id id_ = 0;
};

class Sound {
 public:
  Sound() = default;                      // an empty sound: its length is 0, and Play does nothing
  explicit Sound(std::string_view name);  // if no sound has this name, logs an error and creates an empty sound
  explicit operator bool() const { return catalogueEntry_ != nullptr; }

  float Length() const;          // in seconds at pitch 1; for looped music, the length of one loop
  bool IsMusicOrJingle() const;  // whether this is a jingle or music; don't play two tunes at the same time
  PlayingSound Play(const SoundSettings& settings = {}) const;

  Samples MakeSamples() const;  // computes and returns the samples; for tests and tools

  static std::vector<std::string> Names();  // the names of all sounds, sorted

  // Called for each sound that starts. Tools use this callback to record which sounds are played.
  static std::function<void(std::string_view name, const SoundSettings& settings, PlayingSound playing)> onSoundStarted;

 private:
  const struct SoundEntry* catalogueEntry_ = nullptr;
  std::shared_ptr<const SoundClip> clip_;
};

// Opens the sound device on a separate thread. Tries again every `secondsBetweenRetries` until there is a device.
void StartSoundSystem(double secondsBetweenRetries = 1);
void StopSoundSystem();
// To record the game's sound, tools call OpenRecorder instead of StartSoundSystem. MixForRecording writes the next
// `frameCount` stereo frames to `allSounds`, and the same frames without sound effects to `musicOnly`.
void OpenRecorder();
void MixForRecording(float* allSounds, float* musicOnly, int frameCount);
void SetSoundSystemPaused(bool paused);  // pauses all sounds (true) or continues them (false)
size_t GetSoundMemoryBytes();            // the number of bytes that all sounds occupy in memory
