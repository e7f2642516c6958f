// The ranking boards: three places on a podium, the others in a list, and the player's own, which always stays in view.
// There are fifty, also where nobody has taken one yet.
#pragma once

#include "engine/view/widgets/list.h"
#include "net/rank_data_manager.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/popups/dungeons/rank_place.h"

class UIRankBoard : public IUIPopup {
 protected:
  void Await();
  void Show(std::vector<UserRankInfo> entries, const UserRankInfo& own);

 private:
  WIDGETS(UIRankPlace, top3List)
  WIDGET(UIRankPlace, m_myRank)
  WIDGET(List, infiniteScroll)
  WIDGET(Object, m_go_RankingList)
  WIDGET(Object, m_go_Loading)
  std::vector<UserRankInfo> entries_;
};

// The running week of the rift. It closes when that is over.
class UIPopup_RiftWorldRank : public UIPopup<UIPopup_RiftWorldRank, UIRankBoard> {
 public:
  void Initialize() override;
  void OnEnter();

 private:
  WIDGET(Label, Ribbon)
  WIDGET(UITimeLeft, textRemainTime)
};

// The floors of the tower.
class UIPopup_InfinityTowerWorldRank : public UIPopup<UIPopup_InfinityTowerWorldRank, UIRankBoard> {
 public:
  void OnEnter();
};
