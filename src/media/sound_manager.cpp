/*
 * Plays sounds and music from two tables of settings, one for the restaurant and one for the
 * battle. LoadAudio has to come first: it selects the table, creates the clips and allows sounds.
 * ActiveSound then checks the player's option, the table, the clip and the minimum delay before it
 * adds a Source, and OnUpdate repeats or removes sources as their end times pass. Music is kept
 * apart in playingMusic_ and has its own option, so stopping all sounds leaves it running.
 */
#include "media/sound_manager.h"

#include <algorithm>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/base/ranges.h"
#include "engine/files/assets.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "engine/view/widgets/widget.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"

COMPONENT(SoundManager)
COMPONENT(ActiveSound)
COMPONENT(ActiveSound_Auto)
RANGES(SoundData, {"DelayTime", 0, 60}, {"Priority", 0, 256}, {"Volume", 0, 2}, {"Pitch", 0.1, 4},
       {"RepeatCount", 1, 100})

std::function<bool()> SoundManager::isMainPage, SoundManager::hasReachedBossWave;

namespace {
constexpr float fadeSeconds = 0.4f;

bool CallIfSet(const std::function<bool()>& function, bool defaultValue) {
  return function ? function() : defaultValue;
}

bool IsCommonSound(const SoundData& data) { return data.CharacterType.empty(); }

bool IsNeededForHero(const SoundData& data, CharacterType hero) {
  return IsCommonSound(data) ||
         std::find(data.CharacterType.begin(), data.CharacterType.end(), hero) != data.CharacterType.end();
}
}  // namespace

void SoundManager::Initialize() {
  // The file is read only if both tables are still empty.
  if (OutGame.empty() && InGame.empty())
    if (const auto file = DataFile::Load(AssetPath("sound-settings.json")); file && file->Root())
      Read(*this, *file->Root());
  Listen(PlayerDataChanged(PlayerTopic::Music), [this] { ActiveBGM(); });
  // Some buttons have their own sound. It is played in addition to the sound that every touch makes.
  Button::playSound = [](std::string_view sound) {
    const auto type = Parse<SoundType>(sound);
    if (!type) return LogError("there is no sound \"{}\"", sound);
    ActiveSound(*type);
  };
  // Tweens give the sound as a number, so changing the numbers of SoundType changes what they
  // play.
  Tween::playStartSound = [](int sound) { ActiveSound(SoundType(sound)); };
}

const std::vector<SoundData>& SoundManager::SoundsOf(GameStep gameStep) const {
  // Static, because the function returns a reference to it.
  static const std::vector<SoundData> none;
  return gameStep == GameStep::OutGame ? OutGame : gameStep == GameStep::InGame ? InGame : none;
}

const SoundData* SoundManager::FindSound(SoundType soundType) const {
  for (const SoundData& data : SoundsOf(gameStep_))
    if (data.SoundType == soundType && !data.IsBGM) return &data;
  return nullptr;
}

const SoundData* SoundManager::FindMusic(SoundType soundType) const {
  for (const SoundData& data : SoundsOf(gameStep_))
    if (data.SoundType == soundType && data.IsBGM) return &data;
  return nullptr;
}

// ---- loading ----

void SoundManager::LoadAudio(GameStep gameStep, std::function<void()> onLoaded) {
  Log("Sound Load Start : {}", Name(gameStep));
  // For the step that is already loaded, the clips stay, but sounds are allowed again, the music
  // restarts and onLoaded is called.
  if (gameStep != gameStep_) {
    // Must come before the next line and before canPlaySounds_ is set, because Clear resets both.
    Clear();
    gameStep_ = gameStep;
    for (const SoundData& data : SoundsOf(gameStep))
      if (IsCommonSound(data)) LoadSound(data);
    // Of the sounds that belong to heroes, only those of the deck are loaded here. Another hero
    // needs LoadCharacterSound, or ActiveSound finds no clip and plays nothing.
    if (gameStep == GameStep::InGame)
      for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck()) LoadCharacterSound(hero);
  }
  canPlaySounds_ = true;
  ActiveBGM();
  Log("Sound Load End : {}", Name(gameStep));
  if (onLoaded) onLoaded();
}

void SoundManager::LoadCharacterSound(CharacterType characterType) {
  for (const SoundData& data : SoundsOf(GameStep::InGame))
    if (IsNeededForHero(data, characterType)) LoadSound(data);
}

void SoundManager::LoadSound(const SoundData& data) {
  if (!clips_.contains(data.SoundType)) clips_.emplace(data.SoundType, Name(data.SoundType));
}

void SoundManager::Clear() {
  canPlaySounds_ = false;
  StopBGM();
  // Sources that may outlast the scene stay in the list, so that OnUpdate still ends them.
  std::erase_if(sources_, [](const Source& source) {
    const bool endsWithScene = source.clearOnLoadScene;
    if (endsWithScene) source.sound.Stop(fadeSeconds);
    return endsWithScene;
  });
  clips_.clear();
  gameStep_ = GameStep::None;
}

// ---- sounds ----

PlayingSound SoundManager::ActiveSound(SoundType soundType, bool clearOnLoadScene, float maxSeconds, bool ignoreMute) {
  if (soundType == SoundType::None || !IsInstance() || !UserDataManager::UserOptionData.SFX) return {};
  SoundManager& manager = *Instance();
  // ignoreMute skips only this check. The player's option, the table and the loaded clip still
  // decide whether the sound is played.
  if (!manager.canPlaySounds_ && !ignoreMute) return {};
  const SoundData* data = manager.FindSound(soundType);
  // Without a game step no table is in use, so a missing entry is no error then.
  if (!data && manager.gameStep_ != GameStep::None)
    LogError("the sounds of {} lack {}, so it is not played", Name(manager.gameStep_), Name(soundType));
  if (!data || !manager.clips_.contains(soundType)) return {};
  if (data->DelayTime > 0) {
    const double currentTime = manager.GetWorld().time.real;
    const auto [lastStart, isFirstStart] = manager.lastStartTimes_.try_emplace(soundType, currentTime);
    // With a DelayTime of 0.1 and a start at 5.00, a call at 5.05 is dropped. It doesn't change
    // the stored start, so a call at 5.12 plays.
    const bool wasJustPlayed = !isFirstStart && currentTime - lastStart->second < data->DelayTime;
    if (wasJustPlayed) return {};
    lastStart->second = currentTime;
  }
  // A new start of a jingle replaces the running one, so that it doesn't overlap itself.
  if (manager.clips_[soundType].IsMusicOrJingle()) manager.StopSound(soundType);
  Source source{.type = soundType,
                .sound = {},
                .clearOnLoadScene = clearOnLoadScene,
                .remainingPlays = std::max(data->RepeatCount, 1),
                .maxSeconds = std::max(maxSeconds, 0.f),
                .endTime = 0};
  manager.Play(source, *data);
  manager.sources_.push_back(source);
  return source.sound;
}

void SoundManager::Play(Source& source, const SoundData& data) {
  const Sound& clip = clips_[source.type];
  source.sound =
      clip.Play({.volume = data.Volume, .pitch = data.Pitch, .priority = data.Priority, .muted = IsMuted(source.type)});
  const Time& time = GetWorld().time;
  const bool hasTimeLimit = source.maxSeconds > 0;
  // A time limit counts in game time, and the clip's own length in real time. A clip of 3 seconds
  // with a pitch of 1.5 ends after 2 seconds. OnUpdate must choose the clock by the same
  // condition.
  source.endTime = hasTimeLimit ? time.game + source.maxSeconds : time.real + clip.Length() / data.Pitch;
}

void SoundManager::OnUpdate(float) {
  // Checked in each update, so switching the option off also silences sounds that are already
  // playing.
  if (!UserDataManager::UserOptionData.SFX) StopSounds();
  const Time& time = GetWorld().time;
  for (Source& source : sources_) {
    const bool usesGameTime = source.maxSeconds > 0;
    const double now = usesGameTime ? time.game : time.real;
    if (now < source.endTime) continue;
    source.sound.Stop();
    // The first play was started by ActiveSound, so a RepeatCount of 3 leads to two more plays
    // here. If the current table lacks the sound, the repeats end early.
    if (const SoundData* data = --source.remainingPlays > 0 ? FindSound(source.type) : nullptr)
      Play(source, *data);
    else
      source.remainingPlays = 0;
  }
  // Erased after the loop, because erasing inside it would invalidate the iteration.
  std::erase_if(sources_, [](const Source& source) { return source.remainingPlays <= 0; });
}

void SoundManager::OnPaused(bool paused) { SetSoundSystemPaused(paused); }

void SoundManager::StopSFX(bool isStop) {
  // Allowing sounds again doesn't resume those that were stopped.
  canPlaySounds_ = !isStop;
  if (isStop) StopSounds();
}

void SoundManager::StopSounds() {
  for (const Source& source : sources_) source.sound.Stop();
  sources_.clear();
}

void SoundManager::StopSound(SoundType soundType) {
  std::erase_if(sources_, [&](const Source& source) {
    if (source.type == soundType) source.sound.Stop();
    return source.type == soundType;
  });
}

int SoundManager::CountPlaying(SoundType soundType) const {
  // An ended sound stays in the list until OnUpdate removes it, so the list alone would count too
  // many.
  return int(std::ranges::count_if(
      sources_, [&](const Source& source) { return source.type == soundType && source.sound.IsPlaying(); }));
}

// Some sounds are muted while a popup or another page covers the place that they come from.
bool SoundManager::IsMuted(SoundType soundType) const {
  switch (soundType) {
    case SoundType::OutGame_EarnGold:
    case SoundType::OutGame_EarnTip:
    // If isMainPage isn't set, the main page counts as open.
    case SoundType::OutGame_Cooking: return OpenPopupCount() > 0 || !CallIfSet(isMainPage, true);
    case SoundType::InGame_LevelUp:
    case SoundType::InGame_Evolution: return OpenPopupCount() > 0;
    default: return false;
  }
}

void SoundManager::SetMuteSound() {
  // Play applies the muting only when a sound starts, so this has to be called when a popup or
  // page changes.
  for (const Source& source : sources_) source.sound.SetMuted(IsMuted(source.type));
}

// ---- music ----

SoundType SoundManager::SelectMusic() const {
  if (gameStep_ == GameStep::OutGame) return SoundType::OutGame_BGM;
  if (gameStep_ != GameStep::InGame) return SoundType::None;
  if (IsPopupOpen("UIPopup_BoxReward_LuckyBox") || IsPopupOpen("UIPopup_BoxReward_LuckyBox_Reward"))
    return SoundType::None;  // the lucky box plays its own music
  switch (Session::Current().LastStageType) {
    case StageType::Dungeon_Stone:
    case StageType::Dungeon_Gold:
    case StageType::Dungeon_Ingredient: return SoundType::InGame_Dungeon_BGM;
    case StageType::Dungeon_Rift:
    case StageType::Dungeon_InfinityTower: return SoundType::InGame_Rift_BGM;
    case StageType::All:
    case StageType::Normal: break;
  }
  // Reached only by stages without music of their own. If hasReachedBossWave isn't set, the normal
  // music is chosen.
  return CallIfSet(hasReachedBossWave, false) ? SoundType::InGame_Boss_BGM : SoundType::InGame_BGM;
}

void SoundManager::ActiveBGM() {
  // The old music fades out while the new music fades in. This happens even if the selection is
  // the same, so each call starts the music again.
  StopBGM();
  // Without an entry, or with the option off, there is silence after the stop above.
  const SoundData* data = UserDataManager::UserOptionData.BGM ? FindMusic(SelectMusic()) : nullptr;
  if (data)
    playingMusic_ = clips_[data->SoundType].Play(
        {.volume = data->Volume, .pitch = data->Pitch, .priority = 0, .loop = true, .fadeIn = fadeSeconds});
}

void SoundManager::StopBGM() { playingMusic_.Stop(fadeSeconds); }

// Plays the music 12 percent faster. This raises the pitch by exactly a whole tone, so that the battle's jingles still
// fit.
void SoundManager::SpeedUpBGM() {
  // Starts from the pitch in the table, not from the current one, so repeated calls don't make the
  // music still faster.
  if (const SoundData* data = FindMusic(SelectMusic())) playingMusic_.SetPitch(data->Pitch * 1.1225f);
}

// ---- sounds of templates ----

void ActiveSound::OnCreated() {
  if (ClipPlayer* player = Owner().Get<ClipPlayer>())
    Listen(player->event, [this](const ClipEvent& event) {
      // The clip's event gives the sound as its number in SoundType. Events with other names are
      // ignored here.
      if (event.name == "PlaySound") PlaySound(SoundType(event.number));
    });
}
