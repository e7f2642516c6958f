/*
 * Shows the rewards of the box that is open in the battle. ShowPrizes fills and arranges the cells
 * at scale 0 and must run before RevealPrizes, which starts one tween per shown reward. Each
 * finished tween lowers pendingReveals_, and at 0 the closing button appears. A normal box waits
 * for its opening clip or a click, while a lucky box reveals at once and has its own music.
 * Destroy tells the battle to grant the heroes and skills and to close the box.
 */
#include "ui/screens/battle/box_reward.h"

#include <algorithm>

#include "battle/board/experience.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "media/sound_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "ui/kit/rewards/skip_animations.h"

COMPONENT(UIPopup_BoxReward_Item_GetSkill)
POPUP(UIPopup_BoxReward)
POPUP(UIPopup_BoxReward_LuckyBox_Reward)

static bool IsGold(const LevelUpDataInfo& entry) { return entry.Type == LevelUpDataInfoType::Gold; }

// ---- one reward ----

void UIPopup_BoxReward_Item_GetSkill::SetItem(const ::LevelUpDataInfo& info) {
  UIBattleReward::SetItem(info);
  SetDoubleRewardTag(false);
}

void UIPopup_BoxReward_Item_GetSkill::SetTween(float startDelay, std::function<void()> onRevealed) {
  Tween& tween = *Owner().Get<Tween>();
  tween.Stop();
  tween.startDelay = startDelay;
  tween.SetCallback(std::move(onRevealed));
  tween.Play();
}

// ---- all rewards ----

// Shows the rewards. If there are more rewards than cells, the last rewards aren't shown. The player still receives
// them.
void UIBoxPrizes::ShowPrizes(std::vector<LevelUpDataInfo> prizes) {
  prizeCount_ = std::min(prizes.size(), items.size());
  pendingReveals_ = int(prizeCount_);
  const bool isLarge = prizeCount_ <= 2;
  for (size_t i = 0; i < items.size(); ++i) {
    items[i].Owner().SetActive(i < prizeCount_);
    if (i >= prizeCount_) continue;
    items[i].SetItem(prizes[i]);
    items[i].Owner().SetScale(0);
    if (isLarge) Box::Find(items[i].Owner())->SetSize({350, 466});
  }
  Grid& grid = *itemParent->Get<Grid>();
  // Four rewards make two rows of two; otherwise there are up to three columns. The lower bound of
  // 1 prevents a division by zero below when there are no rewards.
  grid.columns = prizeCount_ == 4 ? 2 : std::clamp(int(prizeCount_), 1, 3);
  const size_t columnCount = size_t(grid.columns), lastRowCount = prizeCount_ % columnCount;
  for (size_t i = prizeCount_ - lastRowCount; i < prizeCount_; ++i) {  // centers the last row if it isn't full
    Box& cell = *Box::Find(items[i].Owner());
    // With five rewards in three columns, the last row has two, and each is moved right by half a
    // cell and half a gap: 110 for a width of 200 and a spacing of 20.
    cell.SetPosition({float(columnCount - lastRowCount) * (cell.size.x + grid.spacing.x) / 2, 0});
  }
  Box& box = *Box::Find(*itemParent);
  box.MarkLayoutDirty();
  const float scale = isLarge ? 1.2f : 1;
  itemParent->SetScale(scale);
  Prizes->SetSize({Prizes->size.x, box.Area().Size().y * scale});
  go_GoldX2Button->SetActive(std::any_of(prizes.begin(), prizes.end(), IsGold));
  tweenScale_Button->Owner().SetScale(0);
}

// Lets the rewards appear one after another. After the last reward, the button that closes the popup appears.
void UIBoxPrizes::RevealPrizes() {
  Confetti->SetActive(true);
  for (size_t i = 0; i < prizeCount_; ++i) {
    const float startDelay = firstDelay + delay * float(i);
    items[i].SetTween(startDelay, [this] {
      if (--pendingReveals_ == 0) tweenScale_Button->Play();
    });
  }
}

void UIBoxPrizes::OnClick_SkipDelays() { SkipAnimations(Owner()); }

bool UIBoxPrizes::TrySkipAnimations() {
  const bool areAllPrizesRevealed = pendingReveals_ == 0;
  if (areAllPrizesRevealed) return false;
  OnClick_SkipDelays();
  return true;
}

void UIBoxPrizes::OnClick_GoldX2Ads() {
  // The video ends later, when the popup may be gone. The handle is false then, and the callback
  // does nothing.
  const Handle<UIBoxPrizes> self = this;
  AdsManager::Instance()->ShowRewardVideo([self](bool isWatched) {
    if (!self || !isWatched) return;
    // The battle doubles the gold first. If it doesn't, the button stays and no tag is shown.
    const bool isDoubled = InGameStage::Instance()->Exp->DoubleBoxGold();
    if (!isDoubled) return;
    Analytics::LogDesignEvent("Ads:RV:BoxRewardGoldX2");
    self->go_GoldX2Button->SetActive(false);
    for (size_t i = 0; i < self->prizeCount_; ++i)
      self->items[i].SetDoubleRewardTag(IsGold(self->items[i].LevelUpDataInfo));
  });
}

void UIBoxPrizes::Destroy() {
  // The check covers a popup that is destroyed after the battle's stage.
  if (InGameStage::IsInstance()) InGameStage::Instance()->Exp->GrantHeroesAndSkillsAndCloseBox();
}

// ---- a box ----

void UIPopup_BoxReward::OnEnter() {
  const BoxReward& box = InGameStage::Instance()->Exp->GetOpenBox();
  ShowPrizes(box.prizes);
  Object* boxPicture = Boxes->Find(box.id);
  if (!boxPicture) {
    // Without a picture no clip can report "Open", so the reveal starts now. The flag keeps a
    // later click from starting it again.
    arePrizesRevealed_ = true;
    return RevealPrizes();
  }
  boxPicture->SetActive(true);
  Listen(boxPicture->Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    if (event.name == "Open") RevealPrizesOnce();
  });
}

void UIPopup_BoxReward::RevealPrizesOnce() {
  // Both the clip and a click can come here. A second run would restart the tweens, and their
  // callbacks could take pendingReveals_ below 0.
  if (arePrizesRevealed_) return;
  arePrizesRevealed_ = true;
  RevealPrizes();
}

void UIPopup_BoxReward::OnClick_SkipDelays() {
  // The reveal must have started, or there would be no running tweens to skip.
  RevealPrizesOnce();
  UIBoxPrizes::OnClick_SkipDelays();
}

// ---- a lucky box ----

void UIPopup_BoxReward_LuckyBox_Reward::Initialize() {
  if (SoundManager::IsInstance()) SoundManager::Instance()->StopBGM();
}

// Shows the rewards of the lucky box. The gold of all rewards is added up and shown as one reward.
void UIPopup_BoxReward_LuckyBox_Reward::OnEnter() {
  const BoxReward& box = InGameStage::Instance()->Exp->GetOpenBox();
  std::vector<LevelUpDataInfo> prizes;
  // Box gold of 100 and gold rewards of 50 and 25 become one reward of 175, which is placed last.
  BigInteger totalGold = box.gold;
  for (const LevelUpDataInfo& prize : box.prizes) {
    if (IsGold(prize))
      totalGold += prize.Gold;
    else
      prizes.push_back(prize);
  }
  prizes.push_back({.Type = LevelUpDataInfoType::Gold, .Gold = totalGold});
  ShowPrizes(std::move(prizes));
  RevealPrizes();
}

void UIPopup_BoxReward_LuckyBox_Reward::Destroy() {
  UIBoxPrizes::Destroy();
  RestoreBattleMusic();
}

void UIPopup_BoxReward_LuckyBox_Reward::RestoreBattleMusic() {
  if (!SoundManager::IsInstance()) return;
  SoundManager::Instance()->StopSound(SoundType::InGame_LuckyBoxBGM);
  SoundManager::Instance()->ActiveBGM();
}
