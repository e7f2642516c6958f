/*
 * Fills the ranking popups of the rift and the tower with the entries that a request returns. On
 * entering, each popup calls Await(), sends its request and hands the answer to
 * UILeaderboard::Show(), even after a failure, so the loading sign doesn't stay. Show() stores
 * what the row callbacks read in members, so they don't depend on its parameters. The tower first
 * puts the player into the returned list with InsertPlayer(); the rift shows the entries as they
 * come.
 */
#include "ui/screens/dungeons/rank_boards.h"

#include <algorithm>

#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "net/network.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "ui/screens/dungeons/spicy_rift.h"

POPUP(UIPopup_RiftWorldRank)
POPUP(UIPopup_InfinityTowerWorldRank)

namespace {
// This includes the podium: with three cards there, the list below has 47 rows.
constexpr size_t places = 50;
RankDataManager& Ranks() { return *RankDataManager::Instance(); }

// The player stands where his floors put him, whatever the board still thinks, and before others with as many.
int InsertPlayer(std::vector<UserRankInfo>& entries, UserRankInfo& own) {
  // Without this, a player who is already on the list would appear twice, once with his old score.
  std::erase_if(entries, [&](const UserRankInfo& entry) { return entry.userID == own.userID; });
  // This needs entries sorted by falling score. A score of 20 among 30, 20, 20 goes to index 1,
  // before both equal ones.
  const auto behind =
      std::ranges::find_if(entries, [&](const UserRankInfo& entry) { return own.score >= entry.score; });
  // Behind all others, the position alone doesn't prove a rank. The player keeps a rank he already
  // has, or takes the next one if he has a score and fewer than 50 others are listed. Otherwise
  // his rank stays below 1.
  const bool isLast = behind == entries.end(), hasPlace = own.rank > 0 || (own.score > 0 && entries.size() < places);
  // Rank 12 behind 30 others becomes 31, but rank 120 behind 50 others stays 120.
  if (isLast && hasPlace) own.rank = std::max(own.rank, int(entries.size()) + 1);  // others may have passed him
  entries.insert(behind, own);
  if (isLast) return own.rank;
  // The insertion moves everybody behind the player down by one, so all ranks are counted again
  // from 1. Equal scores get different ranks.
  for (size_t i = 0; i < entries.size(); ++i) {
    entries[i].rank = int(i) + 1;
    if (entries[i].userID == own.userID) own.rank = int(i) + 1;
  }
  return own.rank;
}
}  // namespace

void UILeaderboard::Await() {
  m_go_Loading->SetActive(true);
  m_go_RankingList->SetActive(false);
}

void UILeaderboard::Show(const std::vector<UserRankInfo>& entries, const UserRankInfo& own, std::vector<Goal> goals) {
  holders_ = ByRank(entries, places);
  // This is also true for an empty list.
  const bool isAlone =
      std::ranges::all_of(entries, [&](const UserRankInfo& entry) { return entry.userID == own.userID; });
  goals_ = isAlone ? std::move(goals) : std::vector<Goal>();
  playerEntry_ = own;
  const auto show = [this](UIRankRow& cell, size_t index) {
    cell.Show(holders_[index] ? holders_[index]->rank : int(index) + 1, holders_[index]);
  };
  m_go_Loading->SetActive(false);
  m_go_RankingList->SetActive(true);
  const size_t top = top3List.size();
  for (size_t i = 0; i < top; ++i) show(top3List[i], i);
  m_myRank->Show(own.rank, own);
  // Without goals, the list continues after the podium: with three cards, its row 0 shows index 3.
  if (goals_.empty())
    return infiniteScroll->Show(
        int(places - top), [show, top](Object& row, int index) { show(*row.Get<UIRankRow>(), size_t(index) + top); });

  // With the goals 10, 50, 100, 200, 500, 1000 and rank 120, three goals are better, so the
  // player's row has index 3. At rank 50 he stands before the goal 50, as only smaller places
  // count.
  const int me = own.rank < 1 ? int(goals_.size())  // below all steps that are still ahead
                              : int(std::ranges::count_if(goals_, [&](const Goal& g) { return g.place < own.rank; }));
  const int rows = own.rank >= 1 && own.rank <= int(top) ? 0 : 1;  // of his own: among the first he has a card
  infiniteScroll->Show(int(goals_.size()) + rows, [this, me, rows](Object& row, int index) {
    UIRankRow& cell = *row.Get<UIRankRow>();
    if (rows > 0 && index == me) return cell.Show(playerEntry_.rank, playerEntry_);
    // Rows after the player's own are shifted by one: if his row is 3, row 4 shows goal 3.
    const Goal& goal = goals_[size_t(index - (rows > 0 && index > me))];
    cell.ShowGoal(goal.place, goal.score);
  });
}

// ---- the rift ----

void UIPopup_RiftWorldRank::Initialize() {
  // Either event can end the week first: the countdown here or a new state from the manager.
  Listen(textRemainTime->over, [this] { Dismiss(); });
  Listen(Ranks().riftStateUpdateNotification, [this] {
    if (!Ranks().currentState.IsOpen()) Dismiss();
  });
}

void UIPopup_RiftWorldRank::OnEnter() {
  const RiftRankState& week = Ranks().currentState;
  if (!week.IsOpen()) return Dismiss();
  const Table_Language& texts = *Table_Language::Instance();
  Ribbon->SetText(
      FormatText(texts.GetLanguage("Title_Rift_RankInfo"), texts.GetLanguage("Title_Dungeon_Rift"), week.weekNo));
  textRemainTime->Until(TimeManager::GetCurrentTime(true) + week.GetRemainTime());
  Await();
  // The popup may be gone when the answer arrives, so the callback checks this handle before it
  // uses it.
  const Handle<UIPopup_RiftWorldRank> self = this;
  Ranks().RequestRiftGetRankListPage(0, [self](RankList list) {
    if (!self) return;
    if (list.how != Outcome::Done) Network::ShowError(list.how == Outcome::NoResponse);
    const UserRiftData& rift = UserDataManager::UserRiftData;
    UIPopup_SpicyRift* lobby = UIPopup_SpicyRift::Instance();
    if (lobby && list.how == Outcome::Done) lobby->ShowRankers(list.entries);
    self->Show(list.entries, GetPlayerRankInfo(rift.RiftRank, rift.RiftPoint), self->Goals());
  });
}

// The last places that earn each chest.
std::vector<UILeaderboard::Goal> UIPopup_RiftWorldRank::Goals() const {
  std::vector<Goal> goals;
  if (HasServer(Server::Rift)) return goals;
  // Each step asks for the rank after the last band, so a band up to 10 leads to a lookup of 11.
  // It starts at 4, behind the first three ranks, and ends at a missing band or one without a
  // positive RankMax.
  for (const TableDungeonData_RiftRankReward* band = Table_Dungeon::Instance()->GetRiftRankReward(4);
       band && band->RankMax > 0; band = Table_Dungeon::Instance()->GetRiftRankReward(band->RankMax + 1))
    goals.push_back({band->RankMax, LocalLeaderboards::RiftPointsFor(band->RankMax)});
  return goals;
}

// ---- the tower ----

void UIPopup_InfinityTowerWorldRank::OnEnter() {
  Await();
  const Handle<UIPopup_InfinityTowerWorldRank> self = this;
  Ranks().RequestGetRankListPage(RankType::infinityTower, 0, [self](RankList list) {
    if (!self) return;
    if (list.how != Outcome::Done) Network::ShowError(list.how == Outcome::NoResponse);
    UserInfinityData& tower = UserDataManager::UserInfinityData;
    // The dungeon level is one above the number of cleared floors, which is the score here.
    UserRankInfo own =
        GetPlayerRankInfo(tower.Rank, UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1);
    // This must run before Show(), as it changes both the list and `own`. After a failed request,
    // the stored rank stays as it was.
    if (list.how == Outcome::Done) tower.SetInfinityTowerRank(InsertPlayer(list.entries, own));
    std::vector<Goal> goals;
    if (!HasServer(Server::Board))
      for (const int place : {10, 50, 100, 200, 500, 1000})
        goals.push_back({place, LocalLeaderboards::FloorsFor(place)});
    self->Show(list.entries, own, std::move(goals));
  });
}
