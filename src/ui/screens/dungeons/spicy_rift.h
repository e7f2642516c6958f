// The lobby of the weekly rift: the leaders and the player's own place, his stones, and what the chosen one would
// bring. Each stone opens a rift of its level, once; two of a level merge into one of the next. It is open while the
// week runs.
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/screens/dungeons/rank_place.h"

// The stones of one level.
class UIRiftStone : public UIPart {
 public:
  void Show(int level, int count, bool isSelected, std::function<void()> select);
  void SetActiveCombine();  // one has come out of two

 private:
  void OnClick_Currency() { select_(); }
  WIDGET(Label, txt_Level)
  WIDGET(Label, txt_Count)
  WIDGET(Image, m_img_Gauge)
  WIDGET(Object, go_Pair)  // enough to merge
  WIDGET(Object, m_go_Selected)
  CLICKS(OnClick_Currency)
  std::function<void()> select_;
};

class UIPopup_SpicyRift : public UIPopup<UIPopup_SpicyRift> {
 public:
  void Initialize() override;
  void OnEnter();
  void OnExit() override;
  Object& MideObject() const { return *StoneArea; }
  Object& ButtonEnter() const { return *m_go_ButtonRiftStart_Enable; }
  void SetLockScrollRect(bool setLock) { Stones->SetEnabled(!setLock); }
  void ShowRankers(const std::vector<UserRankInfo>& best);  // the first three of them

  int SelectedStone = 0;  // its level; 0: none

 private:
  void RefreshMyInfos();
  void RefreshStoneList();
  void RefreshRankerInfo();
  Routine RequestRankers();
  void SelectStone(int level);
  void ShowRewards();
  void OnClick_Merge();
  void OnClick_AutoMerge();
  void OnClickGoGame();
  void OnClickInfo() { OpenPopup("UIPopup_SpicyRiftGuide"); }
  void OnClickAllRank() { OpenPopup("UIPopup_RiftWorldRank"); }
  void Sparkle(const std::vector<int>& levels);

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
  WIDGET(Object, Gains)
  WIDGET(Object, m_go_Stone_Unselected)
  WIDGET(Object, m_go_Stone_Selected)
  WIDGET(Label, txt_Rewards)
  WIDGETS(UICurrency, m_item_ClearRewards)
  WIDGET(Object, m_go_ButtonRiftStart_Enable)
  WIDGET(Object, m_go_ButtonRiftStart_Disbble)
  WIDGETS(UICost, Price)
  CLICKS(OnClick_Merge, OnClick_AutoMerge, OnClickGoGame, OnClickInfo, OnClickAllRank)
  std::vector<int> levels_;  // that the player has stones of, the highest first
  RoutineHandle asking_;
};

class UIPopup_SpicyRiftGuide : public UIPopup<UIPopup_SpicyRiftGuide> {};
