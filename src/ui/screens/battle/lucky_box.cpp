#include "ui/screens/battle/lucky_box.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "foundation/values/game_random.h"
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

// ---- a cell of the ring ----

void UIPopup_BoxReward_LuckyBox_Item::SetItem(const LevelUpDataInfo& info, bool isPrize) {
  info_ = info;
  isPrize_ = isPrize;
  switch (info.Type) {
    case LevelUpDataInfoType::Gold:
      bgImage->SetPicture("ui/tile-gold");
      return img_Icon->SetPicture(SpriteManager::GetSprite(CurrencyType::GoldPouch));
    case LevelUpDataInfoType::Skill:
      bgImage->SetPicture("ui/tile-skill");
      return img_Icon->SetPicture(SpriteManager::GetSkillSprite(info.Skill));
    case LevelUpDataInfoType::Character:
      bgImage->SetPicture("ui/tile-hero");
      return img_Icon->SetPicture(SpriteManager::GetCharacterSprite(info.Character, info.Level) + "#portrait");
  }
}

void UIPopup_BoxReward_LuckyBox_Item::SetPass(bool isJackpot, float seconds) {
  Object& lightEffect = isJackpot ? *go_Jackpot_Pass : *go_Normal_Pass;
  lightEffect.SetActive(false);
  lightEffect.SetActive(true);
  ClipPlayer& dimClip = GetOrAddComponent<ClipPlayer>(*go_Dim);
  dimClip.speed = 1 / seconds;
  dimClip.Play();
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
  const BoxReward& box = InGameStage::Instance()->Exp->GetOpenBox();
  goldAmount_ = box.gold;
  prizeCount_ = std::min(int(box.entries.size()), int(items.size()) - 1);
  isJackpot_ = prizeCount_ > 2;
  PlacePrizes();
  PlaceDecoys();
  go_Start->SetActive(true);
  go_Skip->SetActive(false);
  go_Star_Default->SetActive(true);
  go_Star_Normal->SetActive(false);
  go_Star_Jackpot->SetActive(false);
  txt_Gold->SetText("0");
}

// Puts the prizes into random cells. The prizes of a jackpot are side by side.
void UIPopup_BoxReward_LuckyBox::PlacePrizes() {
  const std::vector<LevelUpDataInfo>& entries = InGameStage::Instance()->Exp->GetOpenBox().entries;
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) item->SetItem({.Type = LevelUpDataInfoType::Gold}, false);
  int slot = GetRandom().Int(0, int(items.size()));
  for (int i = 0; i < prizeCount_; ++i) {
    if (isJackpot_)
      slot = NextSlot(slot);
    else
      while (items[size_t(slot)].IsSelect()) slot = GetRandom().Int(0, int(items.size()));
    items[size_t(slot)].SetItem(entries[size_t(i)], true);
  }
}

// Fills the other cells with heroes that still fit on the board, and with skills that can be upgraded.
void UIPopup_BoxReward_LuckyBox::PlaceDecoys() {
  const InGameStage& stage = *InGameStage::Instance();
  std::vector<LevelUpDataInfo> candidates;
  if (stage.Board->GetBlankSlotCount() > 0)
    for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
      if (const int missingHeroes = stage.Board->GetMissingBaseHeroes(hero);
          hero != CharacterType::None && missingHeroes > 0)
        candidates.insert(candidates.end(), size_t(missingHeroes), {.Character = hero});
  for (const PassiveSkillType skill : stage.Skill->GetEnableLevelUpPassiveSkillTypeList())
    for (int level = stage.Skill->GetPassiveSkillLevel(skill);
         level < Table_Skill::Instance()->GetPassSkillMaxLv(skill); ++level)
      candidates.push_back({.Type = LevelUpDataInfoType::Skill, .Skill = skill, .Level = level + 1});
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) {
    if (item->IsSelect() || candidates.empty()) continue;
    const size_t chosen = size_t(GetRandom().Int(0, int(candidates.size())));
    item->SetItem(candidates[chosen], false);
    candidates.erase(candidates.begin() + long(chosen));
  }
}

void UIPopup_BoxReward_LuckyBox::ShowGold(float ratio) {
  txt_Gold->SetText(Function::MoneyFormatter::GetMoneyString(
      Function::MoneyFormatter::ScaleToBigInteger(goldAmount_, std::min(ratio, 1.f)), CurrencyType::Gold));
  tween_Gold->Stop();
  tween_Gold->Play();
}

void UIPopup_BoxReward_LuckyBox::LightUp(int slot, float seconds) { items[size_t(slot)].SetPass(isJackpot_, seconds); }

void UIPopup_BoxReward_LuckyBox::SelectPrize(int slot) {
  items[size_t(slot)].SetSelected(isJackpot_);
  const LevelUpDataInfo& prize = items[size_t(slot)].Info();
  if (prize.Type == LevelUpDataInfoType::Gold) goldAmount_ += prize.Gold;
}

// ---- the animation ----

void UIPopup_BoxReward_LuckyBox::OnClick_Start() {
  go_Start->SetActive(false);
  go_Skip->SetActive(true);
  if (!std::exchange(hasStarted_, true)) Start(PlayAnimation());
}

Routine UIPopup_BoxReward_LuckyBox::PlayAnimation() {
  go_Star_Default->SetActive(false);
  (isJackpot_ ? go_Star_Jackpot : go_Star_Normal)->SetActive(true);
  SoundManager::ActiveSound(isJackpot_ ? SoundType::InGame_LuckyBox_Jackpot : SoundType::InGame_LuckyBox_Normal);
  ClipPlayer& chest = *Chest->Get<ClipPlayer>();
  chest.Play();
  co_await RealSeconds(chest.GetCurrentClip()->length);
  for (UIPopup_BoxReward_LuckyBox_Item* item : items) item->SetDim(true);
  if (isJackpot_)
    co_await PlayJackpot();
  else
    co_await PlayNormal();
  ShowGold(1);
  go_Skip->SetActive(false);
  co_await RealSeconds(1);
  Close();
}

// The light stops at one prize per lap. It reaches the last prize in the last lap.
Routine UIPopup_BoxReward_LuckyBox::PlayNormal() {
  std::vector<int> order;
  for (int slot = 0; slot < int(items.size()); ++slot)
    if (items[size_t(slot)].IsSelect()) order.insert(order.begin() + GetRandom().Int(0, int(order.size()) + 1), slot);
  const float laps = float(prizeCount_ == 1 ? GetRandom().Int(5, 7) : GetRandom().Int(8, 12));
  std::map<std::pair<int, int>, bool> stops;  // the lap and the slot where the light stops
  int lastStep = 0;
  for (size_t i = 0; i < order.size(); ++i) {
    const int lap = Function::RoundToInt(0.3f * laps + 0.7f * laps * float(i + 1) / float(order.size()));
    stops[{lap, order[i]}] = true;
    lastStep = std::max(lastStep, order[i] + lap * int(items.size()));
  }
  for (int step = 0; step <= lastStep; ++step) {
    const int slot = step % int(items.size());
    if (stops.contains({step / int(items.size()), slot})) {
      SelectPrize(slot);
      ShowGold(float(step) / float(lastStep));
      co_await RealSeconds(0.4f);
    } else if (!items[size_t(slot)].IsSelected()) {
      LightUp(slot, 0.035f);
      ShowGold(float(step) / float(lastStep));
      co_await RealSeconds(0.02f);
    }
  }
}

// One light for each prize. The lights run in a row, become slower, and stop on the prizes.
Routine UIPopup_BoxReward_LuckyBox::PlayJackpot() {
  const int slotCount = int(items.size()), laps = GetRandom().Int(7, 10);
  int endSlot = 0;  // the slot of the last prize in the row
  while (!(items[size_t(endSlot)].IsSelect() && !items[size_t(NextSlot(endSlot))].IsSelect())) ++endSlot;
  const int lastStep = slotCount * laps + endSlot;
  for (int step = 0; step <= lastStep; ++step) {
    const float seconds = step < prizeCount_ ? 0.1f : animationCurve_Jackpot.GetValue(float(step) / float(lastStep));
    LightUp(step % slotCount, seconds * float(prizeCount_) / 3);
    ShowGold(float(step) / float(lastStep));
    co_await RealSeconds(seconds);
  }
  for (int i = 0; i < prizeCount_; ++i) {
    SelectPrize((endSlot - i + slotCount) % slotCount);
    ShowGold(1);
    co_await RealSeconds(0.4f);
  }
}

// ---- the end ----

void UIPopup_BoxReward_LuckyBox::Close() {
  if (IsOpen()) UIPopup_BoxReward_LuckyBox_Reward::Open();
  Dismiss();
}

// If the popup with the prizes is open, it continues the battle and restores the music.
void UIPopup_BoxReward_LuckyBox::Destroy() {
  if (UIPopup_BoxReward_LuckyBox_Reward::GetActive()) return;
  UIPopup_BoxReward_LuckyBox_Reward::RestoreBattleMusic();
  if (InGameStage::IsInstance()) InGameStage::Instance()->Exp->GrantOpenBox();
}
