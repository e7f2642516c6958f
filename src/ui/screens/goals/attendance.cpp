/*
 * Shows one week of attendance rewards. The popup works out the first day of the present week and
 * gives its items consecutive day numbers. Each item fills itself from the table row of its day,
 * and then listens for attendance changes, so that a claim updates its state without filling in
 * the rewards again.
 */
#include "ui/screens/goals/attendance.h"

#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/screens/heroes/hero_info.h"

POPUP(UIPopup_Attendance)
COMPONENT(UIPopup_Attendance_NormalItem)

constexpr int daysPerWeek = 7;

// ---- one day ----

void UIPopup_Attendance_NormalItem::Initialize(int day) {
  day_ = day;
  const TableDailyAttendance* attendanceRow = Table_Quest::Instance()->GetTableDailyAttendance(day);
  Owner().SetActive(attendanceRow != nullptr);
  // A day without a table row leaves its item hidden, with no rewards and no listener.
  if (!attendanceRow) return;
  // Days are counted on across the weeks, but the label starts again at 1: day 7 gives 6 % 7 + 1 =
  // 7, and day 8 gives 7 % 7 + 1 = 1.
  const int dayOfWeek = (day - 1) % daysPerWeek + 1;
  for (Label* label : txt_Day) label->SetText(FormatText(Translate("Title_Attendance_Day"), dayOfWeek));
  SetItem(attendanceRow->RewardDictionary);
  SetState();
  Listen(PlayerDataChanged(PlayerTopic::Attendance), [this] { SetState(); });
}

void UIPopup_Attendance_NormalItem::SetState() {
  const UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
  // A claimed day counts as claimed even though it is also reached, so exactly one of the three
  // objects is visible.
  const bool isClaimed = attendance.IsReceivedDay(day_), isReached = attendance.AttendanceDay >= day_;
  go_Passed->SetActive(isClaimed);
  go_Enabled->SetActive(!isClaimed && isReached);
  go_Disabled->SetActive(!isClaimed && !isReached);
}

void UIPopup_Attendance_NormalItem::SetItem(const Rewards& rewards) {
  const auto showReward = [](const Widgets<UICurrency>& cells, const Rewards::value_type* reward) {
    for (UICurrency* cell : cells) {
      cell->Owner().SetActive(reward != nullptr);
      if (reward) cell->SetCurrency(reward->first, reward->second);
    }
  };
  std::vector<const Rewards::value_type*> shownRewards{nullptr, nullptr};
  size_t count = 0;
  for (const auto& reward : rewards) {
    // The amount of a hero reward is the number of the hero, not a count. Layouts without
    // go_Character treat it like an ordinary reward. Of the ordinary rewards, only the first two
    // are kept.
    if (reward.first == CurrencyType::Hero && go_Character)
      character_ = CharacterType(reward.second.ToInt());
    else if (count < shownRewards.size())
      shownRewards[count++] = &reward;
  }
  showReward(uiCurrency1, shownRewards[0]);
  showReward(uiCurrency2, shownRewards[1]);
  if (go_Character) ShowCharacter(character_);
  if (!img_Gift) return;
  // The test of count also protects the index count - 1 below. With two rewards, the picture shows
  // the second one.
  const bool hasPicture = count > 0 && character_ == CharacterType::None;
  img_Gift->Owner().SetActive(hasPicture);
  if (hasPicture) img_Gift->SetPicture(SpriteManager::GetSprite(shownRewards[count - 1]->first));
}

void UIPopup_Attendance_NormalItem::ShowCharacter(CharacterType hero) {
  const auto* heroData = Table_Character::Instance()->GetCharacterData(hero);
  go_Character->SetActive(heroData != nullptr);
  txt_CharacterNames->Owner().SetActive(heroData != nullptr);
  if (!heroData) return;
  characterSlots->SetArt("figure/" + Name(hero));
  txt_CharacterNames->SetText(heroData->Name());
  txt_Tier->SetText(Table_Language::Instance()->GetTierLanguage(heroData->Tier));
  ApplyTierSkins(Owner(), heroData->Tier);
}

void UIPopup_Attendance_NormalItem::OnClick_Claim() {
  // The claim may finish after the item is gone. The handle is tested first, so the stamp isn't
  // reached through a dangling pointer.
  const Handle<UIPopup_Attendance_NormalItem> self = this;
  Claims::ClaimAttendance(day_, [self] {
    if (self) self->Stamp->Play();
  });
}

void UIPopup_Attendance_NormalItem::OnClick_Slot() { UIPopup_HeroInfo::Open(character_); }

// ---- the popup ----

void UIPopup_Attendance::Initialize() {
  // Day 0 is raised to 1, so the first week is shown.
  const int currentDay = std::max(UserDataManager::UserAttendanceData.CurrentAttendanceDay(), 1);
  // Subtracting 1 keeps day 7 in its own week: 6 / 7 = 0, so the week starts at day 1. Day 10
  // gives 9 / 7 = 1, so it starts at day 8.
  const int finishedWeeks = (currentDay - 1) / daysPerWeek;
  const int firstDayOfWeek = finishedWeeks * daysPerWeek + 1;
  for (size_t i = 0; i < items.size(); ++i) items[i].Initialize(firstDayOfWeek + int(i));
}

UIPopup_Attendance_NormalItem* UIPopup_Attendance::GetItem(int index) const {
  return index >= 0 && index < int(items.size()) ? &items[size_t(index)] : nullptr;
}
