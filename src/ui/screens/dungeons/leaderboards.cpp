/*
 * Fills the leaderboards of the rift and the tower. Both popups show a loading view, request the
 * first page and pass the reply to UILeaderboard::Show. If the list contains other players, Show
 * fills the podium and a scrolling list with them. Otherwise the scrolling list can show the
 * scores needed for certain ranks, with the player's own row in between. The tower also places the
 * player in the received list and saves his new rank before it is shown.
 */
#include "ui/screens/dungeons/leaderboards.h"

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
constexpr size_t leaderboardSize = 50;
constexpr int firstPageNo = 0;
RankDataManager& GetRankManager() { return *RankDataManager::Instance(); }

// Inserts `player` into `entries`, which are sorted by score, and removes his old entry. Returns his new rank.
int InsertPlayerAndGetRank(std::vector<UserRankInfo>& entries, UserRankInfo& player) {
  // The old entry goes first, or the player could appear twice and be compared with his own
  // earlier score.
  std::erase_if(entries, [&](const UserRankInfo& entry) { return entry.userID == player.userID; });
  // The scores must be in descending order. Because of >=, the player is placed before others with
  // the same score. With 90, 70 and 50, a player with 70 gets rank 2, and the old 70 moves to rank
  // 3.
  const auto firstBeatenEntry =
      std::ranges::find_if(entries, [&](const UserRankInfo& entry) { return player.score >= entry.score; });
  const bool isBelowAllEntries = firstBeatenEntry == entries.end();
  const int rankAfterLastEntry = int(entries.size()) + 1;
  // A player below all entries gets a rank if he already had one, or if he has points and the list
  // isn't full. With 10 others and no earlier rank, he becomes 11th. With 50 others, an earlier
  // rank of 200 stays 200, but an earlier 40 becomes 51. With no rank and no points he stays
  // unranked.
  const bool hasOrGetsRank = player.rank > 0 || (player.score > 0 && entries.size() < leaderboardSize);
  if (isBelowAllEntries && hasOrGetsRank) player.rank = std::max(player.rank, rankAfterLastEntry);
  // The list receives a copy, so the rank for the last place must be set before this line. The
  // insertion also invalidates the iterator, which is why the comparison with the end was stored
  // earlier.
  entries.insert(firstBeatenEntry, player);
  if (isBelowAllEntries) return player.rank;
  // Everyone behind the player has moved down one place, so the ranks are counted again from 1.
  for (size_t i = 0; i < entries.size(); ++i) {
    entries[i].rank = int(i) + 1;
    if (entries[i].userID == player.userID) player.rank = int(i) + 1;
  }
  return player.rank;
}
}  // namespace

void UILeaderboard::ShowLoading() {
  m_go_Loading->SetActive(true);
  m_go_RankingList->SetActive(false);
}

void UILeaderboard::Show(const std::vector<UserRankInfo>& entries, const UserRankInfo& player,
                         std::vector<RequiredScoreForRank> requiredScores) {
  topPlayers_ = GetTopPlayers(entries, leaderboardSize);
  // The player's own entry doesn't count as another player, and an empty list also counts as
  // alone. If there is anyone else, the required scores are dropped and the normal list is shown.
  const bool isPlayerAlone =
      std::ranges::all_of(entries, [&](const UserRankInfo& entry) { return entry.userID == player.userID; });
  requiredScores_ = isPlayerAlone ? std::move(requiredScores) : std::vector<RequiredScoreForRank>();
  playerEntry_ = player;
  const auto showRow = [this](UIRankRow& cell, size_t index) {
    // A place without a player still shows its number: index 7 shows rank 8. The rows read
    // topPlayers_ up to index 49, so it needs an element for each of the 50 places.
    cell.Show(topPlayers_[index] ? topPlayers_[index]->rank : int(index) + 1, topPlayers_[index]);
  };
  m_go_Loading->SetActive(false);
  m_go_RankingList->SetActive(true);
  const size_t podiumSize = top3List.size();
  for (size_t i = 0; i < podiumSize; ++i) showRow(top3List[i], i);
  m_myRank->Show(player.rank, player);
  if (requiredScores_.empty())
    return infiniteScroll->Show(int(leaderboardSize - podiumSize), [showRow, podiumSize](Object& row, int index) {
      showRow(*row.Get<UIRankRow>(), size_t(index) + podiumSize);
    });

  // The player's row goes after the required ranks that are better than his. With the ranks 10, 50
  // and 100, a player at rank 60 gets index 2, so the rows are 10, 50, player, 100.
  const int playerRowIndex =
      player.rank < 1 ? int(requiredScores_.size())  // below all required scores
                      : int(std::ranges::count_if(requiredScores_, [&](const RequiredScoreForRank& requiredScore) {
                          return requiredScore.rank < player.rank;
                        }));
  const bool isOnPodium = player.rank >= 1 && player.rank <= int(podiumSize);
  const bool hasPlayerRow = !isOnPodium;
  // The bool adds one row for the player unless he is on the podium.
  infiniteScroll->Show(int(requiredScores_.size()) + hasPlayerRow,
                       [this, playerRowIndex, hasPlayerRow](Object& row, int index) {
                         UIRankRow& cell = *row.Get<UIRankRow>();
                         if (hasPlayerRow && index == playerRowIndex) return cell.Show(playerEntry_.rank, playerEntry_);
                         const bool isBelowPlayer = hasPlayerRow && index > playerRowIndex;
                         // Rows below the player are shifted by one. In the example with rank 60,
                         // row 3 reads element 2, which is rank 100.
                         const RequiredScoreForRank& requiredScore = requiredScores_[size_t(index - isBelowPlayer)];
                         cell.ShowRequiredScore(requiredScore.rank, requiredScore.score);
                       });
}

// ---- the rift ----

void UIPopup_RiftWorldRank::Initialize() {
  Listen(textRemainTime->ended, [this] { ForceClose(); });
  Listen(GetRankManager().riftStateUpdateNotification, [this] {
    if (!GetRankManager().currentState.IsOpen()) ForceClose();
  });
}

void UIPopup_RiftWorldRank::OnEnter() {
  const RiftRankState& riftState = GetRankManager().currentState;
  if (!riftState.IsOpen()) return ForceClose();
  Ribbon->SetText(FormatText(Translate("Title_Rift_RankInfo"), Translate("Title_Dungeon_Rift"), riftState.weekNo));
  // The state gives the time that is left, but the countdown needs an end time, so the current UTC
  // time is added.
  textRemainTime->CountDownTo(TimeManager::GetCurrentTime(inUtc) + riftState.GetRemainTime());
  ShowLoading();
  // The popup may be closed before the reply arrives. The handle is then empty, and the reply is
  // ignored.
  const Handle<UIPopup_RiftWorldRank> self = this;
  GetRankManager().RequestRiftGetRankListPage(firstPageNo, [self](RankList rankList) {
    if (!self) return;
    const bool hasNoResponse = rankList.outcome == Outcome::NoResponse;
    // After an error the function goes on, so that Show replaces the loading view with whatever
    // entries there are.
    if (rankList.outcome != Outcome::Done) Network::ShowError(hasNoResponse);
    const UserRiftData& rift = UserDataManager::UserRiftData;
    UIPopup_SpicyRift* riftPopup = UIPopup_SpicyRift::Instance();
    // The rift popup gets the same list, so it needs no request of its own here. After a failed
    // request it keeps what it shows.
    if (riftPopup && rankList.outcome == Outcome::Done) riftPopup->ShowRankers(rankList.entries);
    self->Show(rankList.entries, GetPlayerRankInfo(rift.RiftRank, rift.RiftPoint), self->GetScoresRequiredForRewards());
  });
}

// Returns the score that the player needs for each reward from rank 4 on. If a server provides the scores of other
// players, the list is empty.
std::vector<UILeaderboard::RequiredScoreForRank> UIPopup_RiftWorldRank::GetScoresRequiredForRewards() const {
  std::vector<RequiredScoreForRank> requiredScores;
  if (HasServer(Server::Rift)) return requiredScores;
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  constexpr int firstRankBelowPodium = 4;
  const TableDungeonData_RiftRankReward* rewardRow = table.GetRiftRankReward(firstRankBelowPodium);
  // Each step jumps to the rank after the current reward row. If a row ends at rank 10, the score
  // for rank 10 is added and rank 11 is looked up next. The loop ends at a missing row or one
  // without a positive last rank, so the last ranks in the table must increase.
  while (rewardRow && rewardRow->RankMax > 0) {
    const int lastRankInRewardRow = rewardRow->RankMax;
    requiredScores.push_back({lastRankInRewardRow, LocalLeaderboards::GetRiftPointsForRank(lastRankInRewardRow)});
    rewardRow = table.GetRiftRankReward(lastRankInRewardRow + 1);
  }
  return requiredScores;
}

// ---- the tower ----

void UIPopup_InfinityTowerWorldRank::OnEnter() {
  ShowLoading();
  const Handle<UIPopup_InfinityTowerWorldRank> self = this;
  GetRankManager().RequestGetRankListPage(RankType::infinityTower, firstPageNo, [self](RankList rankList) {
    if (!self) return;
    const bool hasNoResponse = rankList.outcome == Outcome::NoResponse;
    if (rankList.outcome != Outcome::Done) Network::ShowError(hasNoResponse);
    UserInfinityData& tower = UserDataManager::UserInfinityData;
    // The stored level is the next floor, so level 13 means 12 cleared floors. This number is the
    // player's score.
    const int clearedFloors = UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1;
    UserRankInfo player = GetPlayerRankInfo(tower.Rank, clearedFloors);
    // Changes both the entries and the player, so it must run before Show. After a failed request
    // the saved rank stays as it is.
    if (rankList.outcome == Outcome::Done) tower.SetInfinityTowerRank(InsertPlayerAndGetRank(rankList.entries, player));
    std::vector<RequiredScoreForRank> requiredScores;
    // With a server the list stays empty, and Show then uses the normal ranking rows.
    if (!HasServer(Server::TowerLeaderboard))
      for (const int rank : {10, 50, 100, 200, 500, 1000})
        requiredScores.push_back({rank, LocalLeaderboards::GetMinFloorsForRank(rank)});
    self->Show(rankList.entries, player, std::move(requiredScores));
  });
}
