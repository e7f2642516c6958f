#include "ui/screens/dungeons/rift_entry.h"

#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "net/network.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/rift_result.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"
#include "ui/screens/dungeons/rift_rank_result.h"

COMPONENT(UIOutGame_MenuPage_Dungeon_Item_Rift)

namespace {
RankDataManager& Ranks() { return *RankDataManager::Instance(); }
UserRiftData& Rift() { return UserDataManager::UserRiftData; }

std::string GetWeekText(const char* key, int week) {
  return FormatText(Translate(key), Translate("Title_Dungeon_Rift"), week);
}

// Gives the player his rewards for the previous rift week. If no popup can open now, sends the rewards to his mailbox.
void ClaimRiftResult(const RiftRankState& week, bool isPanelVisible) {
  const Session& session = Session::Current();
  const bool canShowRewards = isPanelVisible && session.IsInDiner() && session.CurrentTutorial == TutorialType::None;
  const bool isSentByMail = !canShowRewards;
  RiftResult result =
      RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo, isSentByMail);
  Ranks().riftStateUpdateNotification.Emit();
  if (canShowRewards) UIPopup_RiftWorldRankResult::Open(std::move(result));
}
}  // namespace

void UIOutGame_MenuPage_Dungeon_Item_Rift::Initialize() {
  UIOutGame_MenuPage_Dungeon_Item::Initialize();
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::RiftStone), [this] { RefrestNoti(); });
  if (!RankDataManager::IsInstance()) return;
  Listen(Ranks().riftStateUpdateNotification, [this] { Refresh(); });
  Listen(PlayerDataChanged(PlayerTopic::Rift), [this] { SetMyRank(); });
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::Refresh() {
  UIOutGame_MenuPage_Dungeon_Item::Refresh();
  go_Disable->SetActive(false);
  if (IsOpen() && RankDataManager::IsInstance()) SetRiftState();
}

bool UIOutGame_MenuPage_Dungeon_Item_Rift::CanEnterNow() const {
  return UIOutGame_MenuPage_Dungeon_Item::CanEnterNow() && !Rift().RiftStoneDataDictionary.empty();
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::SetRiftState() {
  const RiftRankState& week = Ranks().currentState;
  const bool hasResult = week.prevWeekNo >= 1;  // the player can claim the result of an earlier week
  const bool isRunning = !hasResult && week.weekState == 1;
  const bool isBetweenWeeks = !hasResult && (week.weekState == 2 || week.weekState == 3);
  const bool isUnknown = !hasResult && !isBetweenWeeks && !isRunning;
  retryRoutine_.Stop();
  go_Unlock->SetActive(isRunning);
  go_Disable->SetActive(!isRunning);
  go_Reward->SetActive(hasResult && !Ranks().IsClaiming());
  txt_State->Owner().SetActive(hasResult || isBetweenWeeks);
  txt_StateTime->Owner().SetActive(isBetweenWeeks);
  go_LoadingRetry->SetActive(false);
  go_Loading->SetActive(isUnknown || (hasResult && Ranks().IsClaiming()));
  if (isUnknown) return StartRetryTimeout();

  constexpr bool utc = true;
  const int endTime = TimeManager::GetCurrentTime(utc) + week.GetRemainTime();
  txt_State->SetText(hasResult             ? GetWeekText("Title_Rift_EndEvent", week.prevWeekNo)
                     : week.weekState == 2 ? GetWeekText("Title_Rift_EndEvent", week.weekNo)
                                           : GetWeekText("Desc_Rift_Season", week.weekNo));
  if (isBetweenWeeks) txt_StateTime->CountDownTo(endTime);
  if (!isRunning) return;
  txt_SeasonRemainTime->CountDownTo(endTime);
  SetMyRank();
}

void ShowPlayerRiftRank(Label& rankText, Label& levelText, Label& scoreText, Image& trophy) {
  const UserRiftData& rift = Rift();
  const BigInteger points = rift.RiftPoint;
  rankText.SetText(GetRankText(rift.RiftRank));
  levelText.SetText(rift.RiftLevel < 1 ? "-" : std::to_string(rift.RiftLevel));
  scoreText.SetText(points > 0 ? Function::MoneyFormatter::GetMoneyString(points, CurrencyType::RiftPoint) : "-");
  trophy.SetPicture(SpriteManager::GetRankTrophyIcon(rift.RiftRank));
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::SetMyRank() {
  ShowPlayerRiftRank(*txt_MyRank, *txt_Step, *txt_Score, *img_TrophyIcon);
  go_RankEffect->SetActive(IsTopThree(Rift().RiftRank));
}

// ---- while the state of the week is unknown ----

void UIOutGame_MenuPage_Dungeon_Item_Rift::StartRetryTimeout() {
  if (!Owner().IsShown()) return;  // OnShown will call this function again
  const bool isClaiming = RankDataManager::IsInstance() && Ranks().IsClaiming();
  const bool isLoadingWeek = go_Loading->IsActive() && !isClaiming;
  if (isLoadingWeek) retryRoutine_ = Start(ShowRetryAfterTimeout());
}

Routine UIOutGame_MenuPage_Dungeon_Item_Rift::ShowRetryAfterTimeout() {
  constexpr float timeoutSeconds = 10;
  co_await Seconds(timeoutSeconds);
  go_Loading->SetActive(false);
  go_LoadingRetry->SetActive(true);
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::OnClick_Retry() {
  const Handle<UIOutGame_MenuPage_Dungeon_Item_Rift> self = this;
  Ranks().RequestRiftGetWeekState(Rift().WeekNo, [self](Outcome outcome) {
    if (self) self->ShowErrorUnlessDone(outcome);
  });
  SetRiftState();
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::ShowErrorUnlessDone(Outcome outcome) const {
  if (outcome != Outcome::Done && Owner().IsShown()) Network::ShowError(outcome == Outcome::NoResponse);
}

// ---- the last week's result ----

void UIOutGame_MenuPage_Dungeon_Item_Rift::OnClick_Reward() {
  const RiftRankState week = Ranks().currentState;
  if (week.prevWeekNo < 1 || Ranks().IsClaiming()) return;
  const Handle<UIOutGame_MenuPage_Dungeon_Item_Rift> self = this;
  Ranks().RequestRiftCompleteRankReward(week.prevWeekNo, [week, self](Outcome claimOutcome) {
    const bool isPanelVisible = self && self->Owner().IsShown();
    if (claimOutcome == Outcome::Done) return ClaimRiftResult(week, isPanelVisible);
    if (self && claimOutcome == Outcome::NoResponse) self->ShowErrorUnlessDone(claimOutcome);
    // Asks the server whether an earlier claim was successful.
    Ranks().RequestRiftGetWeekState(week.prevWeekNo, [week, self, claimOutcome](Outcome stateOutcome) {
      if (!self || claimOutcome != Outcome::Refused) return;
      const bool isUnclaimed = Ranks().currentState.prevWeekNo == week.prevWeekNo;
      self->ShowErrorUnlessDone(isUnclaimed ? claimOutcome : stateOutcome);
    });
  });
  SetRiftState();
}
