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
#include "playerdata/saving/player_changes.h"
#include "tables/language.h"
#include "ui/screens/dungeons/rift_rank_result.h"

COMPONENT(UIOutGame_MenuPage_Dungeon_Item_Rift)

namespace {
RankDataManager& Ranks() { return *RankDataManager::Instance(); }
UserRiftData& Rift() { return UserDataManager::UserRiftData; }

std::string WeekText(const char* key, int week) {
  const Table_Language& texts = *Table_Language::Instance();
  return FormatText(texts.GetLanguage(key), texts.GetLanguage("Title_Dungeon_Rift"), week);
}

void ClaimResult(const RiftRankState& week, bool isSeen) {
  const Session& session = Session::Current();
  const bool byMail = !isSeen || !session.IsInDiner() || session.CurrentTutorial != TutorialType::None;
  RiftResult result = RiftResult::Claim(week.prevWeekNo, week.prevWeekRank, week.prevWeekScore, week.weekNo, byMail);
  Ranks().riftStateUpdateNotification.Emit();
  if (!byMail) UIPopup_RiftWorldRankResult::Open(std::move(result));
}
}  // namespace

void UIOutGame_MenuPage_Dungeon_Item_Rift::Initialize() {
  UIOutGame_MenuPage_Dungeon_Item::Initialize();
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::RiftStone), [this] { RefrestNoti(); });
  if (!RankDataManager::IsInstance()) return;
  Listen(Ranks().riftStateUpdateNotification, [this] { Refresh(); });
  Listen(Changed(PlayerTopic::Rift), [this] { SetMyRank(); });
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
  const bool hasResult = week.prevWeekNo >= 1, isRunning = !hasResult && week.weekState == 1;
  const bool isAwaited = !hasResult && (week.weekState == 2 || week.weekState == 3);
  const bool isUnknown = !hasResult && !isAwaited && !isRunning;
  retryWait_.Stop();
  go_Unlock->SetActive(isRunning);
  go_Disable->SetActive(!isRunning);
  go_Reward->SetActive(hasResult && !Ranks().IsClaiming());
  txt_State->Owner().SetActive(hasResult || isAwaited);
  txt_StateTime->Owner().SetActive(isAwaited);
  go_LoadingRetry->SetActive(false);
  go_Loading->SetActive(isUnknown || (hasResult && Ranks().IsClaiming()));
  if (isUnknown) return OnShown();

  const int end = TimeManager::GetCurrentTime(true) + week.GetRemainTime();
  txt_State->SetText(hasResult             ? WeekText("Title_Rift_EndEvent", week.prevWeekNo)
                     : week.weekState == 2 ? WeekText("Title_Rift_EndEvent", week.weekNo)
                                           : WeekText("Desc_Rift_Season", week.weekNo));
  if (isAwaited) txt_StateTime->Until(end);
  if (!isRunning) return;
  txt_SeasonRemainTime->Until(end);
  SetMyRank();
}

void ShowOwnRiftRank(Label& rank, Label& level, Label& score, Image& trophy) {
  const UserRiftData& rift = Rift();
  const BigInteger points = rift.RiftPoint;
  rank.SetText(RankText(rift.RiftRank));
  level.SetText(rift.RiftLevel < 1 ? "-" : std::to_string(rift.RiftLevel));
  score.SetText(points > 0 ? Function::MoneyFormatter::GetMoneyString(points, CurrencyType::RiftPoint) : "-");
  trophy.SetPicture(SpriteManager::GetRankTrophyIcon(rift.RiftRank));
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::SetMyRank() {
  ShowOwnRiftRank(*txt_MyRank, *txt_Step, *txt_Score, *img_TrophyIcon);
  go_RankEffect->SetActive(IsOnPodium(Rift().RiftRank));
}

// ---- while nobody says which week it is ----

void UIOutGame_MenuPage_Dungeon_Item_Rift::OnShown() {
  const bool isClaiming = RankDataManager::IsInstance() && Ranks().IsClaiming();
  if (Owner().IsShown() && go_Loading->IsActive() && !isClaiming)
    retryWait_ = Start(ShowRetryAfterTimeout());  // its parts are shown after it
}

Routine UIOutGame_MenuPage_Dungeon_Item_Rift::ShowRetryAfterTimeout() {
  co_await Seconds(10);
  go_Loading->SetActive(false);
  go_LoadingRetry->SetActive(true);
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::OnClick_Retry() {
  const Handle<UIOutGame_MenuPage_Dungeon_Item_Rift> self = this;
  Ranks().RequestRiftGetWeekState(Rift().WeekNo, [self](Outcome how) {
    if (self) self->ShowErrorUnlessDone(how);
  });
  SetRiftState();
}

void UIOutGame_MenuPage_Dungeon_Item_Rift::ShowErrorUnlessDone(Outcome how) const {
  if (how != Outcome::Done && Owner().IsShown()) Network::ShowError(how == Outcome::NoResponse);
}

// ---- the last week's result ----

void UIOutGame_MenuPage_Dungeon_Item_Rift::OnClick_Reward() {
  const RiftRankState week = Ranks().currentState;
  if (week.prevWeekNo < 1 || Ranks().IsClaiming()) return;
  const Handle<UIOutGame_MenuPage_Dungeon_Item_Rift> self = this;
  Ranks().RequestRiftCompleteRankReward(week.prevWeekNo, [week, self](Outcome how) {
    if (how == Outcome::Done) return ClaimResult(week, self && self->Owner().IsShown());
    if (self && how == Outcome::NoResponse) self->ShowErrorUnlessDone(how);
    // It can be tried again if it is still there. Else an earlier try was heard, and it comes by mail.
    Ranks().RequestRiftGetWeekState(week.prevWeekNo, [week, self, how](Outcome asked) {
      const bool isThere = Ranks().currentState.prevWeekNo == week.prevWeekNo;
      if (self && how == Outcome::Refused) self->ShowErrorUnlessDone(isThere ? how : asked);
    });
  });
  SetRiftState();
}
