// The leaderboards of the rift and of the tower. The first three players are on a podium, the others in a list. The
// player's own row is always visible. The leaderboard shows 50 ranks, even if some of them are free.
//
// Without a server, there are no other players. The list then shows the scores that are required for certain ranks. The
// player's own row is between these scores.
#pragma once

#include "engine/view/widgets/list.h"
#include "net/rank_data_manager.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/screens/dungeons/rank_row.h"

class UILeaderboard : public IUIPopup {
 protected:
  void ShowLoading();
  struct RequiredScoreForRank {  // the score that a player needs for a rank
    int rank;
    BigInteger score;
  };
  // Shows the players in `entries`. If there are no other players, shows `requiredScores` instead.
  void Show(const std::vector<UserRankInfo>& entries, const UserRankInfo& player,
            std::vector<RequiredScoreForRank> requiredScores = {});

 private:
  WIDGETS(UIRankRow, top3List)
  WIDGET(UIRankRow, m_myRank)
  WIDGET(List, infiniteScroll)
  WIDGET(Object, m_go_RankingList)
  WIDGET(Object, m_go_Loading)
  std::vector<std::optional<UserRankInfo>> topPlayers_;
  std::vector<RequiredScoreForRank> requiredScores_;  // the best rank first
  UserRankInfo playerEntry_;
};

// The leaderboard of the current rift week. It closes when the week ends.
class UIPopup_RiftWorldRank : public UIPopup<UIPopup_RiftWorldRank, UILeaderboard> {
 public:
  void Initialize() override;
  void OnEnter();

 private:
  std::vector<RequiredScoreForRank> GetScoresRequiredForRewards() const;
  WIDGET(Label, Ribbon)
  WIDGET(UITimeLeft, textRemainTime)
};

class UIPopup_InfinityTowerWorldRank : public UIPopup<UIPopup_InfinityTowerWorldRank, UILeaderboard> {
 public:
  void OnEnter();
};
