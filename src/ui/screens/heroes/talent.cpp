/*
 * Shows the three talents with their prices and the row of chests, and plays what follows an
 * upgrade. A tap on a slot goes to the page's Raise, which changes the player's data first and
 * then redraws from it. If a milestone is reached, the result waits in reward_ while the gauge
 * fills; the full gauge calls ShowReward, and closing the popup calls EndReward. Touch is off from
 * Raise until EndReward, so each way out of this sequence has to reach EndReward.
 */
#include "ui/screens/heroes/talent.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/world/world.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_changes.h"
#include "tables/language.h"
#include "tables/talent.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/amounts/currency_cell.h"

COMPONENT(UIItem_TalentUpgradeSlot)
COMPONENT(UIItem_Talent_RewardItem)
COMPONENT(UIItem_Talent_Reward)
COMPONENT(UIOutGame_MenuPage_Talent)

// ---- a talent ----

void UIItem_TalentUpgradeSlot::Refresh(int maxLv) {
  const Table_Talent& table = *Table_Talent::Instance();
  const int level = UserDataManager::GetTalentLv(TalentUpgradeType);
  // The table counts from 100: a value of 115 is shown as "+15%".
  const auto bonus = [&](int of) { return fmt::format("+{}%", table.GetTalentValue(TalentUpgradeType, of) - 100); };
  const TableTalentData* row = table.GetTalentData(level);
  // A level without a table row ends the talent just as the limit does, so row isn't null where
  // the price is read below.
  const bool canGrow = row && level < maxLv;
  txt_Value->SetText(bonus(level));
  txt_Level->SetText(canGrow ? FormatText("LV.{0}", level) : "MAX");
  go_Enable->SetActive(canGrow);
  go_Max->SetActive(!canGrow);
  go_Wait->SetActive(level >= UserDataManager::GetTalentMaxLv_OnlyTalent());
  if (!canGrow) return Price->Hide();
  txt_NextValue->SetText(bonus(level + 1));
  const BigInteger cost = row->GetCurrencyValue(TalentUpgradeType);
  cost > 0 ? Price->Show(row->CurrencyType, cost) : Price->ShowFree();
}

void UIItem_TalentUpgradeSlot::OnClick_Upgrade() { UIOutGame_MenuPage_Talent::Instance()->Raise(TalentUpgradeType); }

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

void UIItem_Talent_Reward::Initialize(std::function<void()> full) {
  const auto count = [this](float progress) {
    constexpr int levels = 30;
    // Rounds to the nearest level: 7/30 times 30 may come out as 6.9999, and a plain cast would
    // then show 6.
    txt_Progress->SetText(FormatText("{0}/{1}", int(progress * levels + 0.5f), levels));
  };
  // The callback is passed on only at a full gauge, so an upgrade that stops at 12 of 30 opens no
  // chest.
  gaugeAnimation->Initialize(TalentMilestoneProgress(), 1, count, [this, full = std::move(full)] {
    if (gaugeAnimation->PrevFillAmount >= 1) full();
  });
  SetLevel();
}

// The last two that were opened, and those to come. If none is left, the way ends with the last one.
void UIItem_Talent_Reward::SetLevel() {
  const int opened = ReachedTalentMilestones();
  const TableTalentRewardData* row = Table_Talent::Instance()->GetTalentRewardData(opened + 1);
  // With three items and three opened chests, the items get steps 2, 3 and 4, and 4 is still
  // closed. If the tenth chest was the last, they get 8, 9 and 10, all below opened + 1 and so all
  // marked as opened.
  for (size_t i = 0; i < items.size(); ++i) items[i].Initialize(opened - (row ? 1 : 2) + int(i), opened + 1);
  std::string rewards;
  if (row)
    for (const auto& [type, amount] : row->RewardDictionary)
      rewards += fmt::format("{}<sprite={}> {}", rewards.empty() ? "" : "    ", RewardPicture(type, amount),
                             RewardCount(type, amount));
  txt_Rewards->SetText(rewards);
}

void UIItem_Talent_Reward::Refresh() {
  gaugeAnimation->SetTarget(TalentMilestoneProgress(), true);
  SetLevel();
}

void UIItem_Talent_Reward::MoveOn() {
  Refresh();
  if (ClipPlayer* player = Owner().Get<ClipPlayer>()) player->Play();
}

// ---- the page ----

void UIOutGame_MenuPage_Talent::Initialize() {
  UIOutGame_MenuPage::Initialize();
  talentReward->Initialize([this] { ShowReward(); });
  Listen(Changed(PlayerTopic::Level), [this] {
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
  const int cap = table.GetTalentMaxLevel();  // of the player's level
  const bool isHeld = std::ranges::all_of(talentSlots, [cap](const UIItem_TalentUpgradeSlot* slot) {
    return UserDataManager::GetTalentLv(slot->TalentUpgradeType) >= cap;
  });
  // If a player at level 12 has all slots at the cap, the text names level 13. From TalentMaxLv
  // on, it says that the talents are complete.
  txt_UnlockDesc->Owner().SetActive(isHeld);
  const Table_Language& texts = *Table_Language::Instance();
  if (isHeld)
    txt_UnlockDesc->SetText(UserDataManager::Level() < table.TalentMaxLv
                                ? FormatText(texts.GetLanguage("Talent_Unlock"), UserDataManager::Level() + 1)
                                : texts.GetLanguage("Talent_Complete"));
  txt_HPValue->SetText(
      std::to_string(table.GetTalentValue(TalentUpgradeType::HP, UserDataManager::GetTalentLv(TalentUpgradeType::HP))));
  for (UIItem_TalentUpgradeSlot* slot : talentSlots) slot->Refresh(UserDataManager::GetTalentMaxLv());
}

void UIOutGame_MenuPage_Talent::Raise(TalentUpgradeType type) {
  // Read before UpgradeTalent, which may move this limit. The slots are drawn with the old value
  // below, so new room for levels doesn't show before the chest has opened.
  const int maxLv = UserDataManager::GetTalentMaxLv();
  TalentUpgradeResult raise = UpgradeTalent(type);
  if (!raise.isRaised) return;
  SoundManager::ActiveSound(SoundType::OutGame_Upgrade);
  for (UIItem_TalentUpgradeSlot* slot : talentSlots)
    if (slot->TalentUpgradeType == type) {
      for (Particles* sparks : slot->Owner().All<Particles>()) sparks->Clear(), sparks->Play();
      if (ClipPlayer* joy = slot->Owner().Get<ClipPlayer>()) joy->Play();
    }
  Refresh();
  RefreshNoti();  // the next level costs more than the money that was looked at before this one
  if (raise.milestone == 0) return talentReward->SetGauge(TalentMilestoneProgress());

  // First the gauge fills, then the chest opens, then it goes on.
  reward_ = std::move(raise);
  UIOutGame::Instance()->SetActiveTouch(false);
  for (UIItem_TalentUpgradeSlot* slot : talentSlots) slot->Refresh(maxLv);
  // reward_ has to be set before this, because ShowReward does nothing while its milestone is 0.
  // The real progress follows in MoveOn.
  talentReward->SetGauge(1);
}

void UIOutGame_MenuPage_Talent::ShowReward() {
  if (reward_.milestone == 0) return;
  // The page may be gone when the popup closes, so the callback tests a Handle first.
  const Handle<UIOutGame_MenuPage_Talent> self = this;
  UserResourceManager::SetRewardReceivedPopup(
      reward_.rewards, reward_.eventName,
      [self] {
        if (self) self->EndReward();
      },
      false);
}

void UIOutGame_MenuPage_Talent::EndReward() {
  // Setting the milestone to 0 makes a second call do nothing: if the page is hidden first, the
  // popup's callback returns here. The other fields stay readable for the effect below.
  if (std::exchange(reward_.milestone, 0) == 0) return;
  UserResourceManager::OnRewardEffect(reward_.shares, {});
  if (UIOutGame* frame = UIOutGame::Instance()) frame->SetActiveTouch(true);
  talentReward->MoveOn();
  Refresh();
}

// Without this, touch could stay off after the page is hidden in the middle of the sequence.
void UIOutGame_MenuPage_Talent::OnHidden() { EndReward(); }  // nobody sees the gauge any more
