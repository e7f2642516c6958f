// The ranking boards: three places on a podium, the others in a list, and the player's own, which always stays in view.
// There are fifty, also where nobody has taken one yet. Without a server there are no others: the list then tells what
// it takes to come up, and where between those steps the player stands.
#pragma once

#include "engine/view/widgets/list.h"
#include "net/rank_data_manager.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/screens/dungeons/rank_place.h"

class UILeaderboard : public IUIPopup {
 protected:
  void Await();
  struct Goal {
    int place;
    BigInteger score;
  };
  void Show(const std::vector<UserRankInfo>& entries, const UserRankInfo& own, std::vector<Goal> goals = {});

 private:
  WIDGETS(UIRankRow, top3List)
  WIDGET(UIRankRow, m_myRank)
  WIDGET(List, infiniteScroll)
  WIDGET(Object, m_go_RankingList)
  WIDGET(Object, m_go_Loading)
  std::vector<std::optional<UserRankInfo>> holders_;
  std::vector<Goal> goals_;  // the best first
  UserRankInfo playerEntry_;
};

// The running week of the rift. It closes when that is over.
class UIPopup_RiftWorldRank : public UIPopup<UIPopup_RiftWorldRank, UILeaderboard> {
 public:
  void Initialize() override;
  void OnEnter();

 private:
  std::vector<Goal> Goals() const;
  WIDGET(Label, Ribbon)
  WIDGET(UITimeLeft, textRemainTime)
};

// The floors of the tower.
class UIPopup_InfinityTowerWorldRank : public UIPopup<UIPopup_InfinityTowerWorldRank, UILeaderboard> {
 public:
  void OnEnter();
};
