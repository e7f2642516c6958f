/*
 * Draws the talent slots, the progress bar and the row of chests, and runs the sequence in which a
 * chest opens. UpgradeTalent changes the player's data at once; what comes after it is display. An
 * upgrade that reaches a chest is kept in upgradeThatOpensChest_, whose nonzero milestone means
 * that the sequence is running. The full bar leads to ShowChestRewards, and closing the popup
 * leads to FinishOpeningChest, which clears the milestone, turns touch back on and redraws the
 * page. Hiding the page takes the same way out.
 */
#include "ui/screens/heroes/talent_page.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/world/world.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"
#include "tables/talent.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/amounts/currency_cell.h"

COMPONENT(UIItem_TalentUpgradeSlot)
COMPONENT(UIItem_Talent_RewardItem)
COMPONENT(UIItem_Talent_Reward)
COMPONENT(UIOutGame_MenuPage_Talent)

// ---- one talent ----

void UIItem_TalentUpgradeSlot::Refresh(int maxLv) {
  const Table_Talent& table = *Table_Talent::Instance();
  const int level = UserDataManager::GetTalentLv(TalentUpgradeType);
  const auto getBonusText = [&](int atLevel) {
    // Table values are percentages that start from 100, so 130 reads as "+30%".
    return fmt::format("+{}%", table.GetTalentValue(TalentUpgradeType, atLevel) - 100);
  };
  const TableTalentData* row = table.GetTalentData(level);
  // Without a row for this level there is no price to show, so the slot reads "MAX" even if the
  // level is below maxLv.
  const bool canUpgrade = row && level < maxLv;
  txt_Value->SetText(getBonusText(level));
  txt_Level->SetText(canUpgrade ? FormatText("LV.{0}", level) : "MAX");
  go_Enable->SetActive(canUpgrade);
  go_Max->SetActive(!canUpgrade);
  const bool mustWaitForOtherTalents = level >= UserDataManager::GetTalentMaxLv_OnlyTalent();
  go_Wait->SetActive(mustWaitForOtherTalents);
  if (!canUpgrade) return Price->Hide();
  txt_NextValue->SetText(getBonusText(level + 1));
  const BigInteger cost = row->GetCurrencyValue(TalentUpgradeType);
  cost > 0 ? Price->Show(row->CurrencyType, cost) : Price->ShowFree();
}

void UIItem_TalentUpgradeSlot::OnClick_Upgrade() { UIOutGame_MenuPage_Talent::Instance()->Upgrade(TalentUpgradeType); }

// ---- chests ----

void UIItem_Talent_RewardItem::Initialize(int chestNo, int nextChestNo) {
  // OnClick_Chest looks up the rewards by this number, so it has to match the labels.
  Step = chestNo;
  const bool wasOpened = chestNo < nextChestNo;
  go_Complete->SetActive(wasOpened);
  go_RewardBox->SetActive(!wasOpened);
  for (Label* label : txt_StepNo) label->SetText(std::to_string(chestNo));
}

void UIItem_Talent_RewardItem::OnClick_Chest() {
  if (const TableTalentRewardData* row = Table_Talent::Instance()->GetTalentRewardData(Step))
    UIPopup_CurrencyBubbleList::Open(&Owner(), Owner().WorldPosition(), row->RewardDictionary);
}

void UIItem_Talent_Reward::Initialize(std::function<void()> onGaugeFull) {
  const auto showProgress = [this](float progress) {
    constexpr int levelsPerChest = 30;  // ten levels of each of the three talents
    // Adding 0.5 rounds to the nearest level: if 17/30 times 30 comes out as 16.9999, the cast
    // sees 17.4999 and shows 17, not 16.
    txt_Progress->SetText(FormatText("{0}/{1}", int(progress * levelsPerChest + 0.5f), levelsPerChest));
  };
  gaugeAnimation->Initialize(GetTalentMilestoneProgress(), fullGauge, showProgress,
                             [this, onGaugeFull = std::move(onGaugeFull)] {
                               // A bar that stops at 20 of 30 must not open a chest, so the fill
                               // is checked here.
                               if (gaugeAnimation->PrevFillAmount >= fullGauge) onGaugeFull();
                             });
  SetLevel();
}

// Shows the next chest and the two chests before it. If all chests are open, shows the last three chests.
void UIItem_Talent_Reward::SetLevel() {
  const int openedChestCount = CountReachedTalentMilestones(), nextChestNo = openedChestCount + 1;
  const TableTalentRewardData* nextChest = Table_Talent::Instance()->GetTalentRewardData(nextChestNo);
  // If 4 chests are open and a fifth exists, this is 3, and three items show 3, 4 and 5. If the
  // table ends at 4, it is 2, and they show 2, 3 and 4, all before nextChestNo 5 and so all
  // opened.
  const int firstShownChestNo = nextChest ? openedChestCount - 1 : openedChestCount - 2;
  for (size_t i = 0; i < items.size(); ++i) items[i].Initialize(firstShownChestNo + int(i), nextChestNo);
  std::string rewardsText;
  if (nextChest)
    for (const auto& [type, amount] : nextChest->RewardDictionary)
      rewardsText += fmt::format("{}<sprite={}> {}", rewardsText.empty() ? "" : "    ", GetRewardPicture(type, amount),
                                 GetRewardCountText(type, amount));
  txt_Rewards->SetText(rewardsText);
}

void UIItem_Talent_Reward::Refresh() {
  gaugeAnimation->SetTarget(GetTalentMilestoneProgress(), withoutAnimation);
  SetLevel();
}

void UIItem_Talent_Reward::ShowNextChest() {
  Refresh();
  if (ClipPlayer* clipPlayer = Owner().Get<ClipPlayer>()) clipPlayer->Play();
}

// ---- the page ----

void UIOutGame_MenuPage_Talent::Initialize() {
  UIOutGame_MenuPage::Initialize();
  talentReward->Initialize([this] { ShowChestRewards(); });
  // The cap depends on the player's level, so a level gained while the page exists has to update
  // the slots, too.
  Listen(PlayerDataChanged(PlayerTopic::Level), [this] {
    Refresh();
    RefreshNoti();
  });
}

void UIOutGame_MenuPage_Talent::SetPage(::MenuType focusedMenu) {
  if (focusedMenu == menuType) {
    Refresh();
    talentReward->Refresh();
  }
  UIOutGame_MenuPage::SetPage(focusedMenu);
}

void UIOutGame_MenuPage_Talent::Refresh() {
  const Table_Talent& table = *Table_Talent::Instance();
  const int currentMaxLevel = table.GetTalentMaxLevel();  // depends on the player's level
  const bool areAllTalentsAtCurrentMaxLevel =
      std::ranges::all_of(talentSlots, [currentMaxLevel](const UIItem_TalentUpgradeSlot* slot) {
        return UserDataManager::GetTalentLv(slot->TalentUpgradeType) >= currentMaxLevel;
      });
  txt_UnlockDesc->Owner().SetActive(areAllTalentsAtCurrentMaxLevel);
  if (areAllTalentsAtCurrentMaxLevel)
    txt_UnlockDesc->SetText(UserDataManager::Level() < table.TalentMaxLv
                                ? FormatText(Translate("Talent_Unlock"), UserDataManager::Level() + 1)
                                : Translate("Talent_Complete"));
  txt_HPValue->SetText(
      std::to_string(table.GetTalentValue(TalentUpgradeType::HP, UserDataManager::GetTalentLv(TalentUpgradeType::HP))));
  for (UIItem_TalentUpgradeSlot* slot : talentSlots) slot->Refresh(UserDataManager::GetTalentMaxLv());
}

void UIOutGame_MenuPage_Talent::Upgrade(TalentUpgradeType type) {
  // Has to be read before UpgradeTalent. If this upgrade moves the limit from 10 to 20, the slots
  // are drawn with 10 until the chest is done, and a talent at level 10 still shows "MAX" instead
  // of its next price.
  const int previousMaxLevel = UserDataManager::GetTalentMaxLv();
  TalentUpgradeResult upgradeResult = UpgradeTalent(type);
  if (!upgradeResult.isUpgraded) return;
  SoundManager::ActiveSound(SoundType::OutGame_Upgrade);
  for (UIItem_TalentUpgradeSlot* slot : talentSlots)
    if (slot->TalentUpgradeType == type) {
      for (Particles* particles : slot->Owner().GetAllInTree<Particles>()) particles->Clear(), particles->Play();
      if (ClipPlayer* clipPlayer = slot->Owner().Get<ClipPlayer>()) clipPlayer->Play();
    }
  Refresh();
  RefreshNoti();  // the next level costs more, so the player may not be able to pay for it
  const bool hasReachedChest = upgradeResult.milestone != 0;
  if (!hasReachedChest) return talentReward->SetGauge(GetTalentMilestoneProgress());

  // Fills the progress bar, and then opens the reward popup. The menu ignores taps until this popup is closed.
  upgradeThatOpensChest_ = std::move(upgradeResult);
  UIOutGame::Instance()->SetActiveTouch(false);
  for (UIItem_TalentUpgradeSlot* slot : talentSlots) slot->Refresh(previousMaxLevel);
  // Comes after upgradeThatOpensChest_ is set, because ShowChestRewards needs it once the bar is
  // full. ShowNextChest later sets the bar to the progress towards the next chest.
  talentReward->SetGauge(fullGauge);
}

void UIOutGame_MenuPage_Talent::ShowChestRewards() {
  const bool isChestOpening = upgradeThatOpensChest_.milestone != 0;
  // If the page was hidden while the bar was filling, FinishOpeningChest has already cleared the
  // milestone, and no popup may follow.
  if (!isChestOpening) return;
  // If the page is destroyed while the popup is open, the Handle is empty and the callback does
  // nothing.
  const Handle<UIOutGame_MenuPage_Talent> self = this;
  constexpr bool grantRewards = false;  // the player already has them
  UserResourceManager::SetRewardReceivedPopup(
      upgradeThatOpensChest_.rewards, upgradeThatOpensChest_.eventName,
      [self] {
        if (self) self->FinishOpeningChest();
      },
      grantRewards);
}

void UIOutGame_MenuPage_Talent::FinishOpeningChest() {
  // Takes effect once for each chest, whether the popup closes first or the page is hidden first,
  // because the exchange leaves 0 for the next call. The rest of the result is kept, so
  // flyingRewards can still be read below.
  const bool wasChestOpening = std::exchange(upgradeThatOpensChest_.milestone, 0) != 0;
  if (!wasChestOpening) return;
  const Vec2 screenCenter;
  UserResourceManager::OnRewardEffect(upgradeThatOpensChest_.flyingRewards, screenCenter);
  if (UIOutGame* menuFrame = UIOutGame::Instance()) menuFrame->SetActiveTouch(true);
  talentReward->ShowNextChest();
  // Replaces the slots that Upgrade drew with the previous limit.
  Refresh();
}

// If a chest is opening, skips its animation, because animations don't play on a hidden page.
void UIOutGame_MenuPage_Talent::OnHidden() { FinishOpeningChest(); }
