// Plays the game's sounds by their SoundType, and the music of the present half of the game.
//
// Only the sounds of the present half are loaded. In battle, these are the common ones and those of the deck's heroes.
// assets/sound-settings.json lists the sounds and how they play. A sound that isn't loaded is not played, with a
// report. It is skipped silently if the player has switched sounds off, or the same one has just begun.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "engine/sound/sound.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/sound_type.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"

struct SoundData {
  ::SoundType SoundType = ::SoundType::None;
  bool IsBGM = false;
  float DelayTime = 0.02f;  // real seconds between two starts; 0: any number at once
  int Priority = 128;       // 0 is the most important
  float Volume = 1, Pitch = 1;
  int RepeatCount = 1;                         // how often one start plays it
  std::vector<::CharacterType> CharacterType;  // the hero that it belongs to; empty: a common sound
  FIELDS(SoundType, IsBGM, DelayTime, Priority, Volume, Pitch, RepeatCount, CharacterType)
};

class SoundManager : public SceneSingleton<SoundManager> {
 public:
  // The sounds of each half. If they are empty, those of the file are used.
  std::vector<SoundData> OutGame, InGame;
  FIELDS(OutGame, InGame)

  void Initialize() override;

  // ---- the half of the game ----
  void LoadAudio(GameStep gameStep, std::function<void()> endLoad);  // and starts its music
  void LoadCharacterSound(CharacterType characterType);              // for a hero who joins without being in the deck
  void Clear();

  // `time`: the sound ends after this many game seconds; -1: with its clip. `clearOnLoadScene` false: it goes on while
  // the halves are switched. `ignoreMute`: it is also played after StopSFX(true). A melody that is already playing
  // starts again.
  static PlayingSound ActiveSound(SoundType soundType, bool clearOnLoadScene = true, float time = -1,
                                  bool ignoreMute = false);
  void StopSFX(bool isStop);  // true stops all sounds and prevents new ones, until it is called with false
  void StopSound(SoundType soundType);
  int Playing(SoundType soundType) const;  // how many are playing; only tests use it yet
  void SetMuteSound();                     // call it when a popup opens or closes, or the menu shows another page

  // ---- music ----
  void ActiveBGM();  // starts the music that fits now
  void StopBGM();
  void HurryBGM();  // plays it faster until it starts again

  // Set by code in folders above.
  static std::function<bool()> isMainPage;  // whether the restaurant's menu shows its main page
  static std::function<bool()> isBossHour;

 protected:
  void Frame(float seconds) override;
  void OnPaused(bool paused) override;
  void OnDestroyed() override { Clear(); }

 private:
  struct Source {
    SoundType type;
    PlayingSound sound;
    bool clearOnLoadScene;
    int repeat;     // remaining repetitions, with this one
    float time;     // seconds of one repetition; 0: its own length
    double endsAt;  // in game seconds if it has a time, else in real ones
  };
  const std::vector<SoundData>& Sounds(GameStep gameStep) const;
  const SoundData* Find(SoundType soundType, bool isMusic) const;
  void LoadSound(const SoundData& data);
  void Play(Source& source, const SoundData& data);
  void StopSounds();
  bool IsMuted(SoundType soundType) const;
  SoundType Music() const;

  GameStep step_ = GameStep::None;
  bool activeSound_ = false;
  std::map<SoundType, Sound> clips_;
  std::map<SoundType, double> starts_;  // in real seconds
  std::vector<Source> sources_;
  PlayingSound music_;
};

// Plays sounds for a template: each event "PlaySound" of the clip plays the sound with the event's number.
class ActiveSound : public Component {
 public:
  void PlaySound(SoundType type) { SoundManager::ActiveSound(type); }

 protected:
  void OnCreated() override;
};

// Plays a sound whenever its object is shown.
class ActiveSound_Auto : public ActiveSound {
 public:
  bool enable_AutoPlaySound = true;
  SoundType soundType = SoundType::None;
  FIELDS(enable_AutoPlaySound, soundType)

 protected:
  void OnShown() override {
    if (enable_AutoPlaySound) PlaySound(soundType);
  }
};
