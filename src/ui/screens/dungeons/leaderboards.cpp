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
constexpr size_t maxRank = 50;
RankDataManager& Ranks() { return *RankDataManager::Instance(); }

// Inserts the player where his cleared floors rank him, before others with the same score, because the server's list
// may be outdated. Returns his rank.
int InsertPlayer(std::vector<UserRankInfo>& entries, UserRankInfo& player) {
  std::erase_if(entries, [&](const UserRankInfo& entry) { return entry.userID == player.userID; });
  const auto next =
      std::ranges::find_if(entries, [&](const UserRankInfo& entry) { return player.score >= entry.score; });
  const bool isLast = next == entries.end(),
             hasRank = player.rank > 0 || (player.score > 0 && entries.size() < maxRank);
  // The server's list may have more players than at the time of his rank.
  if (isLast && hasRank) player.rank = std::max(player.rank, int(entries.size()) + 1);
  entries.insert(next, player);
  if (isLast) return player.rank;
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
                         std::vector<Goal> goals) {
  playersByRank_ = ByRank(entries, maxRank);
  const bool hasNoOthers =
      std::ranges::all_of(entries, [&](const UserRankInfo& entry) { return entry.userID == player.userID; });
  goals_ = hasNoOthers ? std::move(goals) : std::vector<Goal>();
  playerEntry_ = player;
  const auto showRow = [this](UIRankRow& cell, size_t index) {
    cell.Show(playersByRank_[index] ? playersByRank_[index]->rank : int(index) + 1, playersByRank_[index]);
  };
  m_go_Loading->SetActive(false);
  m_go_RankingList->SetActive(true);
  const size_t podiumSize = top3List.size();
  for (size_t i = 0; i < podiumSize; ++i) showRow(top3List[i], i);
  m_myRank->Show(player.rank, player);
  if (goals_.empty())
    return infiniteScroll->Show(int(maxRank - podiumSize), [showRow, podiumSize](Object& row, int index) {
      showRow(*row.Get<UIRankRow>(), size_t(index) + podiumSize);
    });

  const int playerRow =
      player.rank < 1 ? int(goals_.size())  // below all goals
                      : int(std::ranges::count_if(goals_, [&](const Goal& goal) { return goal.rank < player.rank; }));
  // No extra row if he is on the podium.
  const int playerRowCount = player.rank >= 1 && player.rank <= int(podiumSize) ? 0 : 1;
  infiniteScroll->Show(int(goals_.size()) + playerRowCount, [this, playerRow, playerRowCount](Object& row, int index) {
    UIRankRow& cell = *row.Get<UIRankRow>();
    if (playerRowCount > 0 && index == playerRow) return cell.Show(playerEntry_.rank, playerEntry_);
    const Goal& goal = goals_[size_t(index - (playerRowCount > 0 && index > playerRow))];
    cell.ShowGoal(goal.rank, goal.score);
  });
}

// ---- the rift ----

void UIPopup_RiftWorldRank::Initialize() {
  Listen(textRemainTime->ended, [this] { Dismiss(); });
  Listen(Ranks().riftStateUpdateNotification, [this] {
    if (!Ranks().currentState.IsOpen()) Dismiss();
  });
}

void UIPopup_RiftWorldRank::OnEnter() {
  const RiftRankState& week = Ranks().currentState;
  if (!week.IsOpen()) return Dismiss();
  Ribbon->SetText(FormatText(Translate("Title_Rift_RankInfo"), Translate("Title_Dungeon_Rift"), week.weekNo));
  textRemainTime->CountDownTo(TimeManager::GetCurrentTime(true) + week.GetRemainTime());
  ShowLoading();
  const Handle<UIPopup_RiftWorldRank> self = this;
  Ranks().RequestRiftGetRankListPage(0, [self](RankList list) {
    if (!self) return;
    if (list.outcome != Outcome::Done) Network::ShowError(list.outcome == Outcome::NoResponse);
    const UserRiftData& rift = UserDataManager::UserRiftData;
    UIPopup_SpicyRift* lobby = UIPopup_SpicyRift::Instance();
    if (lobby && list.outcome == Outcome::Done) lobby->ShowRankers(list.entries);
    self->Show(list.entries, GetPlayerRankInfo(rift.RiftRank, rift.RiftPoint), self->MakeGoals());
  });
}

// Returns the lowest rank for each reward chest, with the points that it needs. Only used without a server.
std::vector<UILeaderboard::Goal> UIPopup_RiftWorldRank::MakeGoals() const {
  std::vector<Goal> goals;
  if (HasServer(Server::Rift)) return goals;
  for (const TableDungeonData_RiftRankReward* rewardRow = Table_Dungeon::Instance()->GetRiftRankReward(4);
       rewardRow && rewardRow->RankMax > 0;
       rewardRow = Table_Dungeon::Instance()->GetRiftRankReward(rewardRow->RankMax + 1))
    goals.push_back({rewardRow->RankMax, LocalLeaderboards::GetRiftPointsForRank(rewardRow->RankMax)});
  return goals;
}

// ---- the tower ----

void UIPopup_InfinityTowerWorldRank::OnEnter() {
  ShowLoading();
  const Handle<UIPopup_InfinityTowerWorldRank> self = this;
  Ranks().RequestGetRankListPage(RankType::infinityTower, 0, [self](RankList list) {
    if (!self) return;
    if (list.outcome != Outcome::Done) Network::ShowError(list.outcome == Outcome::NoResponse);
    UserInfinityData& tower = UserDataManager::UserInfinityData;
    UserRankInfo player =
        GetPlayerRankInfo(tower.Rank, UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1);
    if (list.outcome == Outcome::Done) tower.SetInfinityTowerRank(InsertPlayer(list.entries, player));
    std::vector<Goal> goals;
    if (!HasServer(Server::Board))
      for (const int rank : {10, 50, 100, 200, 500, 1000})
        goals.push_back({rank, LocalLeaderboards::GetFloorsForRank(rank)});
    self->Show(list.entries, player, std::move(goals));
  });
}
