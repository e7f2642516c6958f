#include "ui/screens/battle/lucky_box.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/board/passives.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "foundation/values/chance.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/skill.h"
#include "ui/screens/battle/box_reward.h"

COMPONENT(UIPopup_BoxReward_LuckyBox_Item)
POPUP(UIPopup_BoxReward_LuckyBox)

// ---- a thing of the ring ----

void UIPopup_BoxReward_LuckyBox_Item::SetItem(const LevelUpDataInfo& shown, bool isPrize) {
  info_ = shown;
  isPrize_ = isPrize;
  switch (shown.Type) {
    case LevelUpDataInfoType::Gold:
      bgImage->SetPicture("ui/tile-gold");
      return img_Icon->SetPicture(SpriteManager::GetSprite(CurrencyType::GoldPouch));
    case LevelUpDataInfoType::Skill:
      bgImage->SetPicture("ui/tile-skill");
      return img_Icon->SetPicture(SpriteManager::GetSkillSprite(shown.Skill));
    case LevelUpDataInfoType::Character:
      bgImage->SetPicture("ui/tile-hero");
      return img_Icon->SetPicture(SpriteManager::GetCharacterSprite(shown.Character, shown.Level) + "#portrait");
  }
}

void UIPopup_BoxReward_LuckyBox_Item::SetPass(bool isJackpot, float seconds) {
  Object& light = isJackpot ? *go_Jackpot_Pass : *go_Normal_Pass;
  light.SetActive(false);
  light.SetActive(true);
  ClipPlayer& dark = PartOf<ClipPlayer>(*go_Dim);
  dark.speed = 1 / seconds;
  dark.Play();
  SoundManager::ActiveSound(SoundType::InGame_LuckyBox_SlotPass);
}

void UIPopup_BoxReward_LuckyBox_Item::SetSelected(bool isJackpot) {
  isSelected_ = true;
  SetDim(false);
  go_Normal_Pass->SetActive(false);
  go_Jackpot_Pass->SetActive(false);
  (isJackpot ? go_Jackpot_Select : go_Normal_Select)->SetActive(true);
  if (Tween* pulse = Owner().Get<Tween>()) pulse->Stop(), pulse->Play();
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}

// ---- the ring ----

void UIPopup_BoxReward_LuckyBox::Initialize() {
  if (SoundManager::IsInstance()) SoundManager::Instance()->ActiveBGM();
  if (UserDataManager::UserOptionData.BGM) SoundManager::ActiveSound(SoundType::InGame_LuckyBoxBGM);
}

void UIPopup_BoxReward_LuckyBox::OnEnter() {
  const BoxReward& box = InGameStage::Instance()->Exp->Box();
  goldAmount_ = box.gold;
  prizes_ = std::min(int(box.entries.size()), int(items.size()) - 1);
  isJackpot_ = prizes_ > 2;
  PlacePrizes();
  PlaceDecoys();
  go_Start->SetActive(true);
  go_Skip->SetActive(false);
  go_Star_Default->SetActive(true);
  go_Star_Normal->SetActive(false);
  go_Star_Jackpot->SetActive(false);
  txt_Gold->SetText("0");
}

// Scattered, or for a jackpot side by side.
void UIPopup_BoxReward_LuckyBox::PlacePrizes() {
  const std::vector<LevelUpDataInfo>& entries = InGameStage::Instance()->Exp->Box().entries;
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) item->SetItem({.Type = LevelUpDataInfoType::Gold}, false);
  int slot = GetRandom().Int(0, int(items.size()));
  for (int i = 0; i < prizes_; ++i) {
    if (isJackpot_)
      slot = Next(slot);
    else
      while (items[size_t(slot)].IsSelect()) slot = GetRandom().Int(0, int(items.size()));
    items[size_t(slot)].SetItem(entries[size_t(i)], true);
  }
}

// What else could have been in it: heroes for whom there is room, and skills that can grow.
void UIPopup_BoxReward_LuckyBox::PlaceDecoys() {
  const InGameStage& stage = *InGameStage::Instance();
  std::vector<LevelUpDataInfo> pool;
  if (stage.Board->GetBlankSlotCount() > 0)
    for (const auto& [place, hero] : UserDataManager::UserHeroData.GetDeck())
      if (const int room = stage.Board->GetMissingBaseHeroes(hero); hero != CharacterType::None && room > 0)
        pool.insert(pool.end(), size_t(room), {.Character = hero});
  for (const PassiveSkillType skill : stage.Skill->GetEnableLevelUpPassiveSkillTypeList())
    for (int level = stage.Skill->GetPassiveSkillLevel(skill);
         level < Table_Skill::Instance()->GetPassSkillMaxLv(skill); ++level)
      pool.push_back({.Type = LevelUpDataInfoType::Skill, .Skill = skill, .Level = level + 1});
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) {
    if (item->IsSelect() || pool.empty()) continue;
    const size_t drawn = size_t(GetRandom().Int(0, int(pool.size())));
    item->SetItem(pool[drawn], false);
    pool.erase(pool.begin() + long(drawn));
  }
}

void UIPopup_BoxReward_LuckyBox::ShowGold(float share) {
  txt_Gold->SetText(Function::MoneyFormatter::GetMoneyString(
      Function::MoneyFormatter::ScaleToBigInteger(goldAmount_, std::min(share, 1.f)), CurrencyType::Gold));
  tween_Gold->Stop();
  tween_Gold->Play();
}

void UIPopup_BoxReward_LuckyBox::Light(int slot, float seconds) { items[size_t(slot)].SetPass(isJackpot_, seconds); }

void UIPopup_BoxReward_LuckyBox::Select(int slot) {
  items[size_t(slot)].SetSelected(isJackpot_);
  const LevelUpDataInfo& prize = items[size_t(slot)].Info();
  if (prize.Type == LevelUpDataInfoType::Gold) goldAmount_ += prize.Gold;
}

// ---- the run ----

void UIPopup_BoxReward_LuckyBox::OnClick_Start() {
  go_Start->SetActive(false);
  go_Skip->SetActive(true);
  if (!std::exchange(start_, true)) Start(Run());
}

Routine UIPopup_BoxReward_LuckyBox::Run() {
  go_Star_Default->SetActive(false);
  (isJackpot_ ? go_Star_Jackpot : go_Star_Normal)->SetActive(true);
  SoundManager::ActiveSound(isJackpot_ ? SoundType::InGame_LuckyBox_Jackpot : SoundType::InGame_LuckyBox_Normal);
  ClipPlayer& chest = *Chest->Get<ClipPlayer>();
  chest.Play();
  co_await RealSeconds(chest.Current()->length);
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) item->SetDim(true);
  if (isJackpot_)
    co_await RunJackpot();
  else
    co_await RunNormal();
  ShowGold(1);
  go_Skip->SetActive(false);
  co_await RealSeconds(1);
  Close();
}

// The light stops at each prize in a lap of its own, the last one after all laps.
Routine UIPopup_BoxReward_LuckyBox::RunNormal() {
  std::vector<int> order;
  for (int slot = 0; slot < int(items.size()); ++slot)
    if (items[size_t(slot)].IsSelect()) order.insert(order.begin() + GetRandom().Int(0, int(order.size()) + 1), slot);
  const float laps = float(prizes_ == 1 ? GetRandom().Int(5, 7) : GetRandom().Int(8, 12));
  std::map<std::pair<int, int>, bool> stops;  // lap and slot
  int last = 0;
  for (size_t i = 0; i < order.size(); ++i) {
    const int lap = Function::RoundToInt(0.3f * laps + 0.7f * laps * float(i + 1) / float(order.size()));
    stops[{lap, order[i]}] = true;
    last = std::max(last, order[i] + lap * int(items.size()));
  }
  for (int step = 0; step <= last; ++step) {
    const int slot = step % int(items.size());
    if (stops.contains({step / int(items.size()), slot})) {
      Select(slot);
      ShowGold(float(step) / float(last));
      co_await RealSeconds(0.4f);
    } else if (!items[size_t(slot)].IsSelected()) {
      Light(slot, 0.035f);
      ShowGold(float(step) / float(last));
      co_await RealSeconds(0.02f);
    }
  }
}

// As many lights as there are prizes run in a row, ever slower, and stop on them.
Routine UIPopup_BoxReward_LuckyBox::RunJackpot() {
  const int count = int(items.size()), laps = GetRandom().Int(7, 10);
  int end = 0;  // the last prize of the row
  while (!(items[size_t(end)].IsSelect() && !items[size_t(Next(end))].IsSelect())) ++end;
  const int last = count * laps + end;
  for (int step = 0; step <= last; ++step) {
    const float seconds = step < prizes_ ? 0.1f : animationCurve_Jackpot.At(float(step) / float(last));
    Light(step % count, seconds * float(prizes_) / 3);
    ShowGold(float(step) / float(last));
    co_await RealSeconds(seconds);
  }
  for (int i = 0; i < prizes_; ++i) {
    Select((end - i + count) % count);
    ShowGold(1);
    co_await RealSeconds(0.4f);
  }
}

// ---- the end ----

void UIPopup_BoxReward_LuckyBox::Close() {
  if (IsOpen()) UIPopup_BoxReward_LuckyBox_Reward::Open();
  Dismiss();
}

// The prizes' popup answers the battle, and brings its music back.
void UIPopup_BoxReward_LuckyBox::Destroy() {
  if (UIPopup_BoxReward_LuckyBox_Reward::GetActive()) return;
  UIPopup_BoxReward_LuckyBox_Reward::BringMusicBack();
  if (InGameStage::IsInstance()) InGameStage::Instance()->Exp->TakeBox();
}
