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
#include "playerdata/saving/player_changes.h"

COMPONENT(SoundManager)
COMPONENT(ActiveSound)
COMPONENT(ActiveSound_Auto)
RANGES(SoundData, {"DelayTime", 0, 60}, {"Priority", 0, 256}, {"Volume", 0, 2}, {"Pitch", 0.1, 4},
       {"RepeatCount", 1, 100})

std::function<bool()> SoundManager::isMainPage, SoundManager::isBossHour;

namespace {
// Seconds in which music goes, and with it all that still sounds in a half of the game that is left.
constexpr float farewell = 0.4f;

bool Ask(const std::function<bool()>& question, bool otherwise) { return question ? question() : otherwise; }

bool IsFor(const SoundData& data, CharacterType hero) {
  return data.CharacterType.empty() ||
         std::find(data.CharacterType.begin(), data.CharacterType.end(), hero) != data.CharacterType.end();
}
}  // namespace

void SoundManager::Initialize() {
  if (OutGame.empty() && InGame.empty())
    if (const auto file = DataFile::Load(AssetPath("sound-settings.json")); file && file->Root())
      Read(*this, *file->Root());
  Listen(Changed(PlayerTopic::Music), [this] { ActiveBGM(); });
  // The touch itself has sounded already: a button only adds a sound of its own.
  Button::playSound = [](std::string_view sound) {
    const auto type = Parse<SoundType>(sound);
    if (!type) return LogError("there is no sound \"{}\"", sound);
    ActiveSound(*type);
  };
  Tween::playStartSound = [](int sound) { ActiveSound(SoundType(sound)); };
}

const std::vector<SoundData>& SoundManager::Sounds(GameStep gameStep) const {
  static const std::vector<SoundData> none;
  return gameStep == GameStep::OutGame ? OutGame : gameStep == GameStep::InGame ? InGame : none;
}

const SoundData* SoundManager::Find(SoundType soundType, bool isMusic) const {
  for (const SoundData& data : Sounds(step_))
    if (data.SoundType == soundType && data.IsBGM == isMusic) return &data;
  return nullptr;
}

// ---- the half of the game ----

void SoundManager::LoadAudio(GameStep gameStep, std::function<void()> endLoad) {
  Log("Sound Load Start : {}", Name(gameStep));
  if (gameStep != step_) {
    Clear();
    step_ = gameStep;
    for (const SoundData& data : Sounds(gameStep))
      if (IsFor(data, CharacterType::None)) LoadSound(data);
    if (gameStep == GameStep::InGame)
      for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck()) LoadCharacterSound(hero);
  }
  activeSound_ = true;
  ActiveBGM();
  Log("Sound Load End : {}", Name(gameStep));
  if (endLoad) endLoad();
}

void SoundManager::LoadCharacterSound(CharacterType characterType) {
  for (const SoundData& data : Sounds(GameStep::InGame))
    if (IsFor(data, characterType)) LoadSound(data);
}

void SoundManager::LoadSound(const SoundData& data) {
  if (!clips_.contains(data.SoundType)) clips_.emplace(data.SoundType, Name(data.SoundType));
}

void SoundManager::Clear() {
  activeSound_ = false;
  StopBGM();
  std::erase_if(sources_, [](const Source& source) {
    if (source.clearOnLoadScene) source.sound.Stop(farewell);
    return source.clearOnLoadScene;
  });
  clips_.clear();
  step_ = GameStep::None;
}

// ---- sounds ----

PlayingSound SoundManager::ActiveSound(SoundType soundType, bool clearOnLoadScene, float time, bool ignoreMute) {
  if (soundType == SoundType::None || !IsInstance() || !UserDataManager::UserOptionData.SFX) return {};
  SoundManager& manager = *Instance();
  if (!manager.activeSound_ && !ignoreMute) return {};
  const SoundData* data = manager.Find(soundType, false);
  if (!data && manager.step_ != GameStep::None)
    LogError("{} lacks the sound {}, which somebody asks for", Name(manager.step_), Name(soundType));
  if (!data || !manager.clips_.contains(soundType)) return {};
  if (data->DelayTime > 0) {
    const double now = manager.GetWorld().time.real;
    const auto [start, isFirst] = manager.starts_.try_emplace(soundType, now);
    if (!isFirst && now - start->second < data->DelayTime) return {};
    start->second = now;
  }
  if (manager.clips_[soundType].IsTune()) manager.StopSound(soundType);
  Source source{soundType, {}, clearOnLoadScene, std::max(data->RepeatCount, 1), std::max(time, 0.f), 0};
  manager.Play(source, *data);
  manager.sources_.push_back(source);
  return source.sound;
}

void SoundManager::Play(Source& source, const SoundData& data) {
  const Sound& clip = clips_[source.type];
  source.sound =
      clip.Play({.volume = data.Volume, .pitch = data.Pitch, .priority = data.Priority, .muted = IsMuted(source.type)});
  const Time& time = GetWorld().time;
  source.endsAt = source.time > 0 ? time.game + source.time : time.real + clip.Length() / data.Pitch;
}

void SoundManager::Frame(float) {
  if (!UserDataManager::UserOptionData.SFX) StopSounds();
  const Time& time = GetWorld().time;
  for (Source& source : sources_) {
    if ((source.time > 0 ? time.game : time.real) < source.endsAt) continue;
    source.sound.Stop();
    if (const SoundData* data = --source.repeat > 0 ? Find(source.type, false) : nullptr)
      Play(source, *data);
    else
      source.repeat = 0;
  }
  std::erase_if(sources_, [](const Source& source) { return source.repeat <= 0; });
}

void SoundManager::OnPaused(bool paused) { PauseSpeakers(paused); }

void SoundManager::StopSFX(bool isStop) {
  activeSound_ = !isStop;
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

int SoundManager::Playing(SoundType soundType) const {
  return int(std::ranges::count_if(
      sources_, [&](const Source& source) { return source.type == soundType && source.sound.IsPlaying(); }));
}

// What happens behind a popup or another page is not heard.
bool SoundManager::IsMuted(SoundType soundType) const {
  switch (soundType) {
    case SoundType::OutGame_EarnGold:
    case SoundType::OutGame_EarnTip:
    case SoundType::OutGame_Cooking: return OpenPopupCount() > 0 || !Ask(isMainPage, true);
    case SoundType::InGame_LevelUp:
    case SoundType::InGame_Evolution: return OpenPopupCount() > 0;
    default: return false;
  }
}

void SoundManager::SetMuteSound() {
  for (const Source& source : sources_) source.sound.SetMuted(IsMuted(source.type));
}

// ---- music ----

SoundType SoundManager::Music() const {
  if (step_ == GameStep::OutGame) return SoundType::OutGame_BGM;
  if (step_ != GameStep::InGame) return SoundType::None;
  if (IsPopupOpen("UIPopup_BoxReward_LuckyBox") || IsPopupOpen("UIPopup_BoxReward_LuckyBox_Reward"))
    return SoundType::None;  // the lucky box has a tune of its own
  switch (Session::Current().LastStageType) {
    case StageType::Dungeon_Stone:
    case StageType::Dungeon_Gold:
    case StageType::Dungeon_Ingredient: return SoundType::InGame_Dungeon_BGM;
    case StageType::Dungeon_Rift:
    case StageType::Dungeon_InfinityTower: return SoundType::InGame_Rift_BGM;
    case StageType::All:
    case StageType::Normal: break;
  }
  return Ask(isBossHour, false) ? SoundType::InGame_Boss_BGM : SoundType::InGame_BGM;
}

void SoundManager::ActiveBGM() {
  StopBGM();
  const SoundData* data = UserDataManager::UserOptionData.BGM ? Find(Music(), true) : nullptr;
  if (data)
    music_ = clips_[data->SoundType].Play(
        {.volume = data->Volume, .pitch = data->Pitch, .priority = 0, .loop = true, .fadeIn = farewell});
}

void SoundManager::StopBGM() { music_.Stop(farewell); }

// By a whole tone: the battle's fanfares still fit.
void SoundManager::HurryBGM() {
  if (const SoundData* data = Find(Music(), true)) music_.SetPitch(data->Pitch * 1.1225f);
}

// ---- sounds of templates ----

void ActiveSound::OnCreated() {
  if (ClipPlayer* player = Owner().Get<ClipPlayer>())
    Listen(player->event, [this](const ClipEvent& event) {
      if (event.name == "PlaySound") PlaySound(SoundType(event.number));
    });
}
