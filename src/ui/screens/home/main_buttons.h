// The buttons of the main page that show more than a notice.
#pragma once

#include "net/rank_data_manager.h"
#include "ui/screens/home/main_page.h"

// Leads to the choice of a stage, and names the one that is next.
class UIOutGame_MenuPage_Main_Button_GameStart : public UIOutGame_MainButton {
 public:
  void Refresh() override;

 private:
  WIDGET(Label, txt_Stage)
};

// The endless tower, with the floor that is next.
class UIOutGame_MenuPage_Main_Button_InfinityTower : public UIOutGame_MainButton {
 public:
  void Refresh() override;

 private:
  WIDGET(Label, txt_Title)
};

// Who doesn't own the pass is told its name until the first tap.
class UIOutGame_MenuPage_Main_Button_LevelUpPass : public UIOutGame_MainButton {
 public:
  void Initialize() override;
  void Refresh() override;

 private:
  void OnClick_Button() override;
  WIDGET(Object, go_Bubble)
  bool activeBubble_ = true;
};

// The week of the ranked rift: what it waits for, the time that is left, and news about it, also those that came during
// a battle. Hidden while no server says in which week we are.
class UIOutGame_MenuPage_Main_Button_Rift : public UIOutGame_MainButton {
 public:
  void Initialize() override;
  void OnExit() override;
  void Refresh() override;
  void HideNotification();
  void ShowNotification(RiftNotice notice);

 private:
  void OnClick_Button() override;
  void SetTimeText(int seconds);
  WIDGET(Object, go_NotificationAlarm)
  WIDGET(Label, txt_NotificationAlarm)
  WIDGET(Label, txt_RemainTime)
  WIDGET(Label, txt_Title)
  RiftNotice notification_ = RiftNotice::None;  // in the bubble
  bool isWaiting_ = false;
  Subscription tickSubscription_;
};

// Makes the restaurant run faster for some minutes, for a video.
class UIOutGame_MenuPage_Main_Button_SpeedUp : public UIOutGame_MainButton {
 public:
  void OnEnter() override;
  void SetActive(bool active) override;

 private:
  void OnClick_Button() override;
  void RefreshRestaurantSpeedUp(bool active);
  void RefreshRestaurantTime(int seconds);
  WIDGET(Object, go_RestaurantSpeedUpOff)
  WIDGET(Object, go_RestaurantSpeedUpOn)
  WIDGET(Object, go_RestaurantSpeedUp_Ads)
  WIDGET(Object, go_RestaurantSpeedUp_Free)
  WIDGET(Label, txt_RestaurantSpeedUpTime)
  WIDGET(Label, txt_RestaurantSpeedUpLength)  // what an advert gives
};

// How full the jar of crystals is.
class UIOutGame_MenuPage_Main_Button_CrystalJar : public UIOutGame_MainButton {
 public:
  void Refresh() override;

 private:
  WIDGETS(Object, go_Steps)
};
