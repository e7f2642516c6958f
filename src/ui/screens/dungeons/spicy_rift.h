// The popup of the weekly rift. It shows the best players, the player's own rank, his rift stones, and the rewards for
// the selected stone. A battle uses up one stone, and the level of the stone is the level of the battle. Two stones of
// the same level can be merged into one stone of the next level. The popup closes when the week ends.
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/screens/dungeons/rank_row.h"

// A cell of the list of stones. It shows how many stones of one level the player has.
class UIRiftStone : public UIPart {
 public:
  void Show(int stoneLevel, int stoneCount, bool isSelected, std::function<void()> onSelect);
  void SetActiveCombine();  // plays the effect for a merged stone

 private:
  void OnClick_Currency() { onSelect_(); }
  WIDGET(Label, txt_Level)
  WIDGET(Label, txt_Count)
  WIDGET(Image, m_img_Gauge)
  WIDGET(Object, go_Pair)  // shown if there are enough stones to merge
  WIDGET(Object, m_go_Selected)
  CLICKS(OnClick_Currency)
  std::function<void()> onSelect_;
};

class UIPopup_SpicyRift : public UIPopup<UIPopup_SpicyRift> {
 public:
  void Initialize() override;
  void OnEnter();
  void OnExit() override;
  Object& MideObject() const { return *StoneArea; }
  Object& ButtonEnter() const { return *m_go_ButtonRiftStart_Enable; }
  void SetLockScrollRect(bool setLock) { Stones->SetEnabled(!setLock); }  // stops or allows scrolling the stones
  void ShowRankers(const std::vector<UserRankInfo>& entries);  // shows the first three players of the leaderboard

  int SelectedStone = 0;  // the level of the selected stone; 0: none is selected

 private:
  void RefreshMyInfos();
  void RefreshStoneList();
  void RefreshRankerInfo();  // sends the player's unsent points to the leaderboard, and loads the best players
  Routine LoadRankers();
  void SelectStone(int stoneLevel);
  void ShowStoneRewards();
  void OnClick_Merge();
  void OnClick_AutoMerge();
  void OnClickGoGame();
  void OnClickInfo();
  void OnClickAllRank();
  void PlayMergeEffects(const std::vector<int>& mergedLevels);

  WIDGET(Label, Ribbon)
  WIDGET(UITimeLeft, m_txt_Timer)
  WIDGET(Label, m_txt_MyRank)
  WIDGET(Label, m_txt_MyStage)
  WIDGET(Label, m_txt_MyRecord)
  WIDGET(Image, m_TrophyIcon)
  WIDGET(Object, m_Ranker)
  WIDGET(Object, m_RankerLoading)
  WIDGETS(UIRankRow, m_RankerList)
  WIDGET(Object, StoneArea)
  WIDGET(List, Stones)
  WIDGET(Object, m_go_NoneStone)
  WIDGET(Button, MergeButton)
  WIDGET(Button, MergeAllButton)
  WIDGET(Object, RewardPanel)
  WIDGET(Object, m_go_Stone_Unselected)
  WIDGET(Object, m_go_Stone_Selected)
  WIDGET(Label, txt_Rewards)
  WIDGETS(UICurrency, m_item_ClearRewards)
  WIDGET(Object, m_go_ButtonRiftStart_Enable)
  WIDGET(Object, m_go_ButtonRiftStart_Disbble)
  WIDGETS(UICost, Price)
  CLICKS(OnClick_Merge, OnClick_AutoMerge, OnClickGoGame, OnClickInfo, OnClickAllRank)
  std::vector<int> stoneLevels_;  // the levels of the player's stones, the highest first
  RoutineHandle loadRankersRoutine_;
};

class UIPopup_SpicyRiftGuide : public UIPopup<UIPopup_SpicyRiftGuide> {};
