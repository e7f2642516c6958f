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
  const auto bonusText = [&](int ofLevel) {
    return fmt::format("+{}%", table.GetTalentValue(TalentUpgradeType, ofLevel) - 100);
  };
  const TableTalentData* row = table.GetTalentData(level);
  const bool canUpgrade = row && level < maxLv;
  txt_Value->SetText(bonusText(level));
  txt_Level->SetText(canUpgrade ? FormatText("LV.{0}", level) : "MAX");
  go_Enable->SetActive(canUpgrade);
  go_Max->SetActive(!canUpgrade);
  go_Wait->SetActive(level >= UserDataManager::GetTalentMaxLv_OnlyTalent());
  if (!canUpgrade) return Price->Hide();
  txt_NextValue->SetText(bonusText(level + 1));
  const BigInteger cost = row->GetCurrencyValue(TalentUpgradeType);
  cost > 0 ? Price->Show(row->CurrencyType, cost) : Price->ShowFree();
}

void UIItem_TalentUpgradeSlot::OnClick_Upgrade() { UIOutGame_MenuPage_Talent::Instance()->Upgrade(TalentUpgradeType); }

// ---- chests ----

void UIItem_Talent_RewardItem::Initialize(int step, int maxLv) {
  Step = step;
  go_Complete->SetActive(step < maxLv);
  go_RewardBox->SetActive(step >= maxLv);
  for (Label* label : txt_StepNo) label->SetText(std::to_string(step));
}

void UIItem_Talent_RewardItem::OnClick_Chest() {
  if (const TableTalentRewardData* row = Table_Talent::Instance()->GetTalentRewardData(Step))
    UIPopup_CurrencyBubbleList::Open(&Owner(), Owner().WorldPosition(), row->RewardDictionary);
}

void UIItem_Talent_Reward::Initialize(std::function<void()> onFull) {
  const auto showProgress = [this](float progress) {
    constexpr int levelsPerChest = 30;  // ten levels of each of the three talents
    txt_Progress->SetText(FormatText("{0}/{1}", int(progress * levelsPerChest + 0.5f), levelsPerChest));
  };
  gaugeAnimation->Initialize(GetTalentMilestoneProgress(), 1, showProgress, [this, onFull = std::move(onFull)] {
    if (gaugeAnimation->PrevFillAmount >= 1) onFull();
  });
  SetLevel();
}

// Shows the last opened chests and the next ones. If all chests are open, the row ends with the last one.
void UIItem_Talent_Reward::SetLevel() {
  const int openedCount = GetReachedTalentMilestones();
  const TableTalentRewardData* row = Table_Talent::Instance()->GetTalentRewardData(openedCount + 1);
  for (size_t i = 0; i < items.size(); ++i) items[i].Initialize(openedCount - (row ? 1 : 2) + int(i), openedCount + 1);
  std::string rewards;
  if (row)
    for (const auto& [type, amount] : row->RewardDictionary)
      rewards += fmt::format("{}<sprite={}> {}", rewards.empty() ? "" : "    ", GetRewardPicture(type, amount),
                             GetRewardCountText(type, amount));
  txt_Rewards->SetText(rewards);
}

void UIItem_Talent_Reward::Refresh() {
  gaugeAnimation->SetTarget(GetTalentMilestoneProgress(), true);
  SetLevel();
}

void UIItem_Talent_Reward::ShowNextChest() {
  Refresh();
  if (ClipPlayer* player = Owner().Get<ClipPlayer>()) player->Play();
}

// ---- the page ----

void UIOutGame_MenuPage_Talent::Initialize() {
  UIOutGame_MenuPage::Initialize();
  talentReward->Initialize([this] { ShowReward(); });
  Listen(PlayerDataChanged(PlayerTopic::Level), [this] {
    Refresh();
    RefreshNoti();
  });
}

void UIOutGame_MenuPage_Talent::SetPage(::MenuType focused) {
  if (focused == menuType) {
    Refresh();
    talentReward->Refresh();
  }
  UIOutGame_MenuPage::SetPage(focused);
}

void UIOutGame_MenuPage_Talent::Refresh() {
  const Table_Talent& table = *Table_Talent::Instance();
  const int maxLevel = table.GetTalentMaxLevel();  // at the player's present level
  const bool areAllAtLimit = std::ranges::all_of(talentSlots, [maxLevel](const UIItem_TalentUpgradeSlot* slot) {
    return UserDataManager::GetTalentLv(slot->TalentUpgradeType) >= maxLevel;
  });
  txt_UnlockDesc->Owner().SetActive(areAllAtLimit);
  if (areAllAtLimit)
    txt_UnlockDesc->SetText(UserDataManager::Level() < table.TalentMaxLv
                                ? FormatText(Translate("Talent_Unlock"), UserDataManager::Level() + 1)
                                : Translate("Talent_Complete"));
  txt_HPValue->SetText(
      std::to_string(table.GetTalentValue(TalentUpgradeType::HP, UserDataManager::GetTalentLv(TalentUpgradeType::HP))));
  for (UIItem_TalentUpgradeSlot* slot : talentSlots) slot->Refresh(UserDataManager::GetTalentMaxLv());
}

void UIOutGame_MenuPage_Talent::Upgrade(TalentUpgradeType type) {
  const int maxLv = UserDataManager::GetTalentMaxLv();
  TalentUpgradeResult result = UpgradeTalent(type);
  if (!result.isUpgraded) return;
  SoundManager::ActiveSound(SoundType::OutGame_Upgrade);
  for (UIItem_TalentUpgradeSlot* slot : talentSlots)
    if (slot->TalentUpgradeType == type) {
      for (Particles* particles : slot->Owner().GetAllInTree<Particles>()) particles->Clear(), particles->Play();
      if (ClipPlayer* player = slot->Owner().Get<ClipPlayer>()) player->Play();
    }
  Refresh();
  RefreshNoti();  // the badge depends on the price, which has risen
  if (result.milestone == 0) return talentReward->SetGauge(GetTalentMilestoneProgress());

  // Blocks taps until the gauge is full and the player has closed the popup with the reward.
  openingChest_ = std::move(result);
  UIOutGame::Instance()->SetActiveTouch(false);
  for (UIItem_TalentUpgradeSlot* slot : talentSlots) slot->Refresh(maxLv);
  talentReward->SetGauge(1);
}

void UIOutGame_MenuPage_Talent::ShowReward() {
  if (openingChest_.milestone == 0) return;
  const Handle<UIOutGame_MenuPage_Talent> self = this;
  UserResourceManager::SetRewardReceivedPopup(
      openingChest_.rewards, openingChest_.eventName,
      [self] {
        if (self) self->EndReward();
      },
      false);
}

void UIOutGame_MenuPage_Talent::EndReward() {
  if (std::exchange(openingChest_.milestone, 0) == 0) return;
  UserResourceManager::OnRewardEffect(openingChest_.delayedRewards, {});
  if (UIOutGame* menuFrame = UIOutGame::Instance()) menuFrame->SetActiveTouch(true);
  talentReward->ShowNextChest();
  Refresh();
}

// If a chest is opening, ends this at once. The gauge doesn't move while the page is hidden, so it would never become
// full.
void UIOutGame_MenuPage_Talent::OnHidden() { EndReward(); }
