// Plays sounds by their SoundType, and the music of the current scene (restaurant or battle).
//
// assets/sound-settings.json lists the sounds of both scenes. Only the current scene's sounds are loaded; in battle,
// these are the common sounds and those of the heroes in the deck. A sound that isn't loaded is not played. If it isn't
// in the scene's list either, an error is logged.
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
  float DelayTime = 0.02f;  // minimum time in real seconds between two starts of this sound; 0: no limit
  int Priority = 128;       // 0 is the most important
  float Volume = 1, Pitch = 1;
  int RepeatCount = 1;                         // how often the sound is played for each start
  std::vector<::CharacterType> CharacterType;  // the heroes to whom the sound belongs; empty: a common sound
  FIELDS(SoundType, IsBGM, DelayTime, Priority, Volume, Pitch, RepeatCount, CharacterType)
};

class SoundManager : public SceneSingleton<SoundManager> {
 public:
  // The sounds of the restaurant (OutGame) and of the battle (InGame). If both lists are empty, Initialize loads them
  // from assets/sound-settings.json.
  std::vector<SoundData> OutGame, InGame;
  FIELDS(OutGame, InGame)

  void Initialize() override;

  // ---- loading ----
  void LoadAudio(GameStep gameStep, std::function<void()> onLoaded);  // loads the scene's sounds, and starts its music
  void LoadCharacterSound(CharacterType characterType);               // for heroes outside the deck who join a battle
  // Stops the scene's music and sounds. No new sound starts until LoadAudio is called.
  void Clear();

  // Plays a sound. If the sound is a melody that is still playing, the melody starts again.
  //   `clearOnLoadScene`: whether the sound ends when the game changes between restaurant and battle
  //   `maxSeconds`: the game seconds after which the sound is stopped; with -1, the sound plays to its end
  //   `ignoreMute`: whether the sound is played even after StopSFX(true)
  // Returns an empty PlayingSound if the sound isn't played. This happens if the player has switched sounds off, if the
  // sound isn't loaded, or if the last start of the sound was less than DelayTime ago.
  static PlayingSound ActiveSound(SoundType soundType, bool clearOnLoadScene = true, float maxSeconds = -1,
                                  bool ignoreMute = false);
  void StopSFX(bool isStop);  // true: stops all sounds and prevents new ones until StopSFX(false)
  void StopSound(SoundType soundType);
  int CountPlaying(SoundType soundType) const;  // the number of sounds of this type that are playing
  // Mutes sounds whose source is covered by a popup or page. Call this function when a popup or page opens or closes.
  void SetMuteSound();

  // ---- music ----
  void ActiveBGM();  // starts the music for the current scene and situation
  void StopBGM();
  void SpeedUpBGM();  // plays the music faster, until ActiveBGM is called

  // The menu and the battle set these functions.
  static std::function<bool()> isMainPage;          // whether the restaurant's menu shows its main page
  static std::function<bool()> hasReachedBossWave;  // whether the battle has reached its boss wave

 protected:
  void OnUpdate(float seconds) override;
  void OnPaused(bool paused) override;
  void OnDestroyed() override { Clear(); }

 private:
  struct Source {
    SoundType type;
    PlayingSound sound;
    bool clearOnLoadScene;
    int remainingPlays;  // including the current repetition
    float maxSeconds;    // game seconds after which each repetition is stopped; 0: each repetition plays to its end
    double endTime;      // in game seconds if `maxSeconds` is above 0, otherwise in real seconds
  };
  const std::vector<SoundData>& SoundsOf(GameStep gameStep) const;
  const SoundData* FindSound(SoundType soundType) const;
  const SoundData* FindMusic(SoundType soundType) const;
  void LoadSound(const SoundData& data);
  void Play(Source& source, const SoundData& data);
  void StopSounds();
  bool IsMuted(SoundType soundType) const;
  SoundType SelectMusic() const;

  GameStep gameStep_ = GameStep::None;
  bool canPlaySounds_ = false;
  std::map<SoundType, Sound> clips_;
  std::map<SoundType, double> lastStartTimes_;  // real seconds
  std::vector<Source> sources_;
  PlayingSound playingMusic_;
};

// Plays a sound when an animation clip of the same object reaches an event with the name "PlaySound". The number in the
// event is the SoundType.
class ActiveSound : public Component {
 public:
  void PlaySound(SoundType type) { SoundManager::ActiveSound(type); }

 protected:
  void OnCreated() override;
};

// Plays `soundType` each time the object that has this component becomes visible.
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
