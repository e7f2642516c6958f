// Plays the game's sounds by their SoundType, and the music that belongs to where we are.
//
// Only the sounds of the half that runs are held: in battle those for everybody and those of the deck's heroes. Which
// they are and how they play stands in assets/sound-settings.json. What can't be played is left out: silently where an
// option is off or the same began just now, with a report if this half doesn't know it.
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
  std::vector<::CharacterType> CharacterType;  // whose it is; none: everybody's
  FIELDS(SoundType, IsBGM, DelayTime, Priority, Volume, Pitch, RepeatCount, CharacterType)
};

class SoundManager : public SceneSingleton<SoundManager> {
 public:
  // What can be heard in each half. Without any, that of the file counts.
  std::vector<SoundData> OutGame, InGame;
  FIELDS(OutGame, InGame)

  void Initialize() override;

  // ---- the half of the game ----
  void LoadAudio(GameStep gameStep, std::function<void()> endLoad);  // and begins its music
  void LoadCharacterSound(CharacterType characterType);              // of a hero who joins without being in the deck
  void Clear();

  // ---- sounds ----
  // With a time it ends after so many game seconds, otherwise with the clip. One that is not cleared on loading plays
  // on while the halves are switched. `ignoreMute`: also while all sounds are stopped. A tune begins anew if it plays
  // already.
  static PlayingSound ActiveSound(SoundType soundType, bool clearOnLoadScene = true, float time = -1,
                                  bool ignoreMute = false);
  void StopSFX(bool isStop);  // stops all, and lets none begin until it is called with false
  void StopSound(SoundType soundType);
  int Playing(SoundType soundType) const;
  void SetMuteSound();  // call it when a popup opens or closes, or the menu shows another page

  // ---- music ----
  void ActiveBGM();  // from the beginning: what fits now
  void StopBGM();
  void HurryBGM();  // until it begins anew

  // Set by the rooms above, which know it.
  static std::function<bool()> isMainPage;  // the restaurant's menu shows it
  static std::function<bool()> isBossHour;

 protected:
  void Frame(float seconds) override;
  void Paused(bool paused) override;
  void Destroyed() override { Clear(); }

 private:
  struct Source {
    SoundType type;
    PlayingSound sound;
    bool clearOnLoadScene;
    int repeat;     // times left, this one included
    float time;     // of one, or 0: its length
    double endsAt;  // in game seconds if it has a time, else in real ones
  };
  const std::vector<SoundData>& Sounds(GameStep gameStep) const;
  const SoundData* Find(SoundType soundType, bool isMusic) const;
  void Hold(const SoundData& data);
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

// Plays sounds for a template: the clip's events named "PlaySound" tell which, by its number.
class ActiveSound : public Component {
 public:
  void PlaySound(SoundType type) { SoundManager::ActiveSound(type); }

 protected:
  void Created() override;
};

// Plays one whenever its object is shown.
class ActiveSound_Auto : public ActiveSound {
 public:
  bool enable_AutoPlaySound = true;
  SoundType soundType = SoundType::None;
  FIELDS(enable_AutoPlaySound, soundType)

 protected:
  void Shown() override {
    if (enable_AutoPlaySound) PlaySound(soundType);
  }
};
