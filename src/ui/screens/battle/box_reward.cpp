#include "ui/screens/battle/box_reward.h"

#include <algorithm>

#include "battle/board/experience.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "media/sound_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "ui/kit/rewards/show.h"

COMPONENT(UIPopup_BoxReward_Item_GetSkill)
POPUP(UIPopup_BoxReward)
POPUP(UIPopup_BoxReward_LuckyBox_Reward)

static bool IsGold(const LevelUpDataInfo& entry) { return entry.Type == LevelUpDataInfoType::Gold; }

// ---- a thing ----

void UIPopup_BoxReward_Item_GetSkill::SetItem(const ::LevelUpDataInfo& info) {
  UIBattleReward::SetItem(info);
  SetDoubleRewardTag(false);
}

void UIPopup_BoxReward_Item_GetSkill::SetTween(float delay, std::function<void()> callback) {
  Tween& tween = *Owner().Get<Tween>();
  tween.Stop();
  tween.onPlayStartDelay = delay;
  tween.SetCallback(std::move(callback));
  tween.Play();
}

// ---- all of them ----

// More things than there are cells are granted unseen.
void UIBoxPrizes::ShowPrizes(std::vector<LevelUpDataInfo> entries) {
  count_ = std::min(entries.size(), items.size());
  coming_ = int(count_);
  const bool areFew = count_ <= 2;  // they have the room of many
  for (size_t i = 0; i < items.size(); ++i) {
    items[i].Owner().SetActive(i < count_);
    if (i >= count_) continue;
    items[i].SetItem(entries[i]);
    items[i].Owner().SetScale(0);
    if (areFew) Box::Find(items[i].Owner())->SetSize({350, 466});
  }
  Grid& grid = *itemParent->Get<Grid>();
  grid.columns = count_ == 4 ? 2 : std::clamp(int(count_), 1, 3);
  const size_t across = size_t(grid.columns), rest = count_ % across;
  for (size_t i = count_ - rest; i < count_; ++i) {  // the last row stands in the middle
    Box& cell = *Box::Find(items[i].Owner());
    cell.SetPosition({float(across - rest) * (cell.size.x + grid.spacing.x) / 2, 0});
  }
  Box& box = *Box::Find(*itemParent);
  box.MarkLayoutDirty();
  const float scale = areFew ? 1.2f : 1;
  itemParent->SetScale(scale);
  Prizes->SetSize({Prizes->size.x, box.Area().Size().y * scale});
  go_GoldX2Button->SetActive(std::any_of(entries.begin(), entries.end(), IsGold));
  tweenScale_Button->Owner().SetScale(0);
}

// The button comes last.
void UIBoxPrizes::RevealItems() {
  Confetti->SetActive(true);
  for (size_t i = 0; i < count_; ++i) {
    const float after = firstDelay + delay * float(i);
    items[i].SetTween(after, [this] {
      if (--coming_ == 0) tweenScale_Button->Play();
    });
  }
}

void UIBoxPrizes::OnClick_SkipDelays() { SkipAnimations(Owner()); }

bool UIBoxPrizes::TrySkipAnimations() {
  if (coming_ == 0) return false;
  OnClick_SkipDelays();
  return true;
}

void UIBoxPrizes::OnClick_GoldX2Ads() {
  const Handle<UIBoxPrizes> self = this;
  AdsManager::Instance()->ShowRewardVideo([self](bool isWatched) {
    if (!self || !isWatched || !InGameStage::Instance()->Exp->DoubleBoxGold()) return;
    Analytics::LogDesignEvent("Ads:RV:BoxRewardGoldX2");
    self->go_GoldX2Button->SetActive(false);
    for (size_t i = 0; i < self->count_; ++i) self->items[i].SetDoubleRewardTag(IsGold(self->items[i].LevelUpDataInfo));
  });
}

void UIBoxPrizes::Destroy() {
  if (InGameStage::IsInstance()) InGameStage::Instance()->Exp->TakeBox();
}

// ---- a box ----

void UIPopup_BoxReward::OnEnter() {
  const BoxReward& box = InGameStage::Instance()->Exp->Box();
  ShowPrizes(box.entries);
  Object* shown = Boxes->Find(box.id);
  if (!shown) {
    isOpened_ = true;
    return RevealItems();
  }
  shown->SetActive(true);
  Listen(shown->Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    if (event.name == "Open" && !std::exchange(isOpened_, true)) RevealItems();
  });
}

void UIPopup_BoxReward::OnClick_SkipDelays() {
  if (!std::exchange(isOpened_, true)) RevealItems();
  UIBoxPrizes::OnClick_SkipDelays();
}

// ---- a lucky box ----

void UIPopup_BoxReward_LuckyBox_Reward::Initialize() {
  if (SoundManager::IsInstance()) SoundManager::Instance()->StopBGM();
}

// All its gold is one thing.
void UIPopup_BoxReward_LuckyBox_Reward::OnEnter() {
  const BoxReward& box = InGameStage::Instance()->Exp->Box();
  std::vector<LevelUpDataInfo> prizes;
  BigInteger gold = box.gold;
  for (const LevelUpDataInfo& entry : box.entries) IsGold(entry) ? void(gold += entry.Gold) : prizes.push_back(entry);
  prizes.push_back({.Type = LevelUpDataInfoType::Gold, .Gold = gold});
  ShowPrizes(std::move(prizes));
  RevealItems();
}

void UIPopup_BoxReward_LuckyBox_Reward::Destroy() {
  UIBoxPrizes::Destroy();
  BringMusicBack();
}

void UIPopup_BoxReward_LuckyBox_Reward::BringMusicBack() {
  if (!SoundManager::IsInstance()) return;
  SoundManager::Instance()->StopSound(SoundType::InGame_LuckyBoxBGM);
  SoundManager::Instance()->ActiveBGM();
}
