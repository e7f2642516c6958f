/*
 * Keeps the rift panel in step with the state of the week and lets the player claim the result of
 * an earlier week. Changes arrive as notifications: a new week state leads to Refresh() and
 * SetRiftState(), which sets the widgets for exactly one of four situations, while a change of the
 * player's rift data only updates his rank. While the state is unknown, a routine replaces the
 * loading sign with a retry button after a delay. Requests can outlive the panel, so their
 * callbacks hold a handle and check it before they use the panel.
 */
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
RankDataManager& GetRankManager() { return *RankDataManager::Instance(); }
UserRiftData& GetRiftData() { return UserDataManager::UserRiftData; }

std::string GetWeekText(const char* textKey, int weekNo) {
  return FormatText(Translate(textKey), Translate("Title_Dungeon_Rift"), weekNo);
}

// Gives the player his rewards for the previous rift week. If no popup can open now, sends the rewards to his mailbox.
void GivePreviousWeekRewards(const RiftRankState& riftState, bool isRiftPanelVisible) {
  // The popup needs a visible panel, the restaurant and no running tutorial. If one of these is
  // missing, the claim is told to use the mail, so the rewards don't depend on a popup.
  const Session& session = Session::Current();
  const bool canShowRewards =
      isRiftPanelVisible && session.IsInRestaurant() && session.CurrentTutorial == TutorialType::None;
  const bool areRewardsSentByMail = !canShowRewards;
  // The numbers come from the state as it was at the tap, because the manager's current state may
  // have changed since.
  RiftResult result = RiftResult::Claim(riftState.prevWeekNo, riftState.prevWeekRank, riftState.prevWeekScore,
                                        riftState.weekNo, areRewardsSentByMail);
  // Listeners are told only after the claim, so they don't refresh from data that is still waiting
  // for it. The popup opens last.
  GetRankManager().riftStateUpdateNotification.Emit();
  if (canShowRewards) UIPopup_RiftWorldRankResult::Open(std::move(result));
}
}  // namespace

void UIOutGame_MenuPage_Dungeon_Item_Rift::Initialize() {
  UIOutGame_MenuPage_Dungeon_Item::Initialize();
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::RiftStone), [this] { RefrestNoti(); });
  // Without a manager there is no week state to follow, so the two listeners below aren't added.
  if (!RankDataManager::IsInstance()) return;
  Listen(GetRankManager().riftStateUpdateNotification, [this] { Refresh(); });
  Listen(PlayerDataChanged(PlayerTopic::Rift), [this] { SetMyRank(); });
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::Refresh() {
  UIOutGame_MenuPage_Dungeon_Item::Refresh();
  // This is only a starting value: for an open rift, SetRiftState() activates go_Disable again
  // unless a week is running.
  go_Disable->SetActive(false);
  if (IsOpen() && RankDataManager::IsInstance()) SetRiftState();
}

bool UIOutGame_MenuPage_Dungeon_Item_Rift::CanEnterNow() const {
  // Besides the general conditions, the player needs at least one entry in his rift stone data.
  return UIOutGame_MenuPage_Dungeon_Item::CanEnterNow() && !GetRiftData().RiftStoneDataDictionary.empty();
}

// An unclaimed result comes before everything else, so even a running week stays closed until it
// is claimed. Without one, the week is running, between two weeks or unknown. These four cases
// exclude each other.
void UIOutGame_MenuPage_Dungeon_Item_Rift::SetRiftState() {
  const RiftRankState& riftState = GetRankManager().currentState;
  const bool hasUnclaimedResult = riftState.prevWeekNo >= 1;  // the player can claim the result of an earlier week
  const bool isWeekRunning = !hasUnclaimedResult && riftState.weekState == RiftWeekState::Running;
  const bool isBetweenWeeks = !hasUnclaimedResult && (riftState.weekState == RiftWeekState::Ranking ||
                                                      riftState.weekState == RiftWeekState::Pause);
  const bool isWeekUnknown = !hasUnclaimedResult && !isBetweenWeeks && !isWeekRunning;
  // A timeout from an earlier call must not show the retry button over the new state. If the state
  // is still unknown, a new one starts below.
  loadingTimeoutRoutine_.Stop();
  go_Unlock->SetActive(isWeekRunning);
  go_Disable->SetActive(!isWeekRunning);
  // During a claim, the loading sign takes the place of the reward button, which also shows that
  // the tap was accepted.
  go_Reward->SetActive(hasUnclaimedResult && !GetRankManager().IsClaimingRiftReward());
  txt_State->Owner().SetActive(hasUnclaimedResult || isBetweenWeeks);
  txt_StateTime->Owner().SetActive(isBetweenWeeks);
  go_LoadingRetry->SetActive(false);
  go_Loading->SetActive(isWeekUnknown || (hasUnclaimedResult && GetRankManager().IsClaimingRiftReward()));
  // This has to come after go_Loading is set, because StartLoadingTimeout() checks whether the
  // sign is active.
  if (isWeekUnknown) return StartLoadingTimeout();

  // The state gives a remaining time, but the countdowns take a point in time, so the current time
  // is added.
  const int endTime = TimeManager::GetCurrentTime(inUtc) + riftState.GetRemainTime();
  // With an unclaimed result, the title names the earlier week. While the ranking is made, it
  // names the current one, with the same text.
  txt_State->SetText(hasUnclaimedResult ? GetWeekText("Title_Rift_EndEvent", riftState.prevWeekNo)
                     : riftState.weekState == RiftWeekState::Ranking
                         ? GetWeekText("Title_Rift_EndEvent", riftState.weekNo)
                         : GetWeekText("Desc_Rift_Season", riftState.weekNo));
  if (isBetweenWeeks) txt_StateTime->CountDownTo(endTime);
  if (!isWeekRunning) return;
  txt_SeasonRemainTime->CountDownTo(endTime);
  SetMyRank();
}

// The widgets are parameters, so other screens can show the same values in their own layout. A
// level below 1 or a score of 0 appears as "-".
void ShowPlayerRiftRank(Label& rankText, Label& levelText, Label& scoreText, Image& trophy) {
  const UserRiftData& rift = GetRiftData();
  const BigInteger points = rift.RiftPoint;
  rankText.SetText(GetRankText(rift.RiftRank));
  levelText.SetText(rift.RiftLevel < 1 ? "-" : std::to_string(rift.RiftLevel));
  scoreText.SetText(points > 0 ? Function::MoneyFormatter::GetMoneyString(points, CurrencyType::RiftPoint) : "-");
  trophy.SetPicture(SpriteManager::GetRankTrophyIcon(rift.RiftRank));
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::SetMyRank() {
  ShowPlayerRiftRank(*txt_MyRank, *txt_Step, *txt_Score, *img_TrophyIcon);
  go_RankEffect->SetActive(IsTopThree(GetRiftData().RiftRank));
}

// ---- while the state of the week is unknown ----

void UIOutGame_MenuPage_Dungeon_Item_Rift::StartLoadingTimeout() {
  if (!Owner().IsShown()) return;  // OnShown will call this function again
  // A claim also shows the loading sign, but a retry would ask for the week state, which isn't
  // what the player waits for then. After a timeout the sign is off, so showing the panel again
  // keeps the retry button.
  const bool isClaiming = RankDataManager::IsInstance() && GetRankManager().IsClaimingRiftReward();
  const bool isLoadingRiftState = go_Loading->IsActive() && !isClaiming;
  if (isLoadingRiftState) loadingTimeoutRoutine_ = Start(ShowRetryButtonAfterTimeout());
}

// SetRiftState() stops this routine through its handle, so the lines after the wait run only if no
// call came within ten seconds.
Routine UIOutGame_MenuPage_Dungeon_Item_Rift::ShowRetryButtonAfterTimeout() {
  constexpr float timeoutSeconds = 10;
  co_await Seconds(timeoutSeconds);
  go_Loading->SetActive(false);
  go_LoadingRetry->SetActive(true);
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::OnClick_Retry() {
  const Handle<UIOutGame_MenuPage_Dungeon_Item_Rift> self = this;
  GetRankManager().RequestRiftGetWeekState(GetRiftData().WeekNo, [self](Outcome outcome) {
    if (self) self->ShowErrorUnlessDone(outcome);
  });
  // If the state is still unknown, this replaces the retry button with the loading sign and starts
  // another ten seconds.
  SetRiftState();
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::ShowErrorUnlessDone(Outcome outcome) const {
  const bool hasNoResponse = outcome == Outcome::NoResponse;
  // A player who has left the panel isn't disturbed by an error about it.
  if (outcome != Outcome::Done && Owner().IsShown()) Network::ShowError(hasNoResponse);
}

// ---- the last week's result ----

void UIOutGame_MenuPage_Dungeon_Item_Rift::OnClick_Reward() {
  // This is a copy, not a reference: the callbacks run later and need the week, rank and score
  // from the moment of the tap.
  const RiftRankState riftState = GetRankManager().currentState;
  // The second condition keeps a double tap from sending two claims.
  if (riftState.prevWeekNo < 1 || GetRankManager().IsClaimingRiftReward()) return;
  const Handle<UIOutGame_MenuPage_Dungeon_Item_Rift> self = this;
  GetRankManager().RequestRiftCompleteRankReward(riftState.prevWeekNo, [riftState, self](Outcome claimOutcome) {
    // The panel may be hidden or gone by now. A successful claim still gives the rewards, which is
    // why that function takes a flag and not the panel.
    const bool isRiftPanelVisible = self && self->Owner().IsShown();
    if (claimOutcome == Outcome::Done) return GivePreviousWeekRewards(riftState, isRiftPanelVisible);
    // A missing response is reported at once. A refusal waits for the week state below, because it
    // can mean that an earlier claim already went through.
    if (self && claimOutcome == Outcome::NoResponse) self->ShowErrorUnlessDone(claimOutcome);
    // Asks the server whether an earlier claim was successful.
    GetRankManager().RequestRiftGetWeekState(
        riftState.prevWeekNo, [riftState, self, claimOutcome](Outcome weekStateOutcome) {
          if (!self || claimOutcome != Outcome::Refused) return;
          // If week 7 was refused and is still the unclaimed week, the refusal is shown. If the
          // state has moved on, only a failure of this second request is reported.
          const bool isRewardStillUnclaimed = GetRankManager().currentState.prevWeekNo == riftState.prevWeekNo;
          self->ShowErrorUnlessDone(isRewardStillUnclaimed ? claimOutcome : weekStateOutcome);
        });
  });
  // The request has been sent at this point, so the panel is drawn again and can show the loading
  // sign for the claim.
  SetRiftState();
}
