// Buttons of the main page that show more than a badge, such as the remaining time. A table in main_buttons.cpp defines
// when each button is shown and what it opens.
#pragma once

#include "net/rank_data_manager.h"
#include "ui/screens/home/main_page.h"

// Opens the popup in which the player chooses a stage. The button shows the number of the selected stage.
class UIOutGame_MenuPage_Main_Button_GameStart : public UIOutGame_MainButton {
 public:
  void Refresh() override;

 private:
  WIDGET(Label, txt_Stage)
};

// Opens the endless tower. The button shows the number of the next floor.
class UIOutGame_MenuPage_Main_Button_InfinityTower : public UIOutGame_MainButton {
 public:
  void Refresh() override;

 private:
  WIDGET(Label, txt_Title)
};

// Opens the level-up pass. If the player doesn't own the pass, a speech bubble advertises it until he taps the button.
class UIOutGame_MenuPage_Main_Button_LevelUpPass : public UIOutGame_MainButton {
 public:
  void Initialize() override;
  void Refresh() override;

 private:
  void OnClick_Button() override;
  WIDGET(Object, go_Bubble)
  bool isBubbleVisible_ = true;
};

// Opens the weekly rift. The button shows the remaining time of the week, and notifications about the rift.
class UIOutGame_MenuPage_Main_Button_Rift : public UIOutGame_MainButton {
 public:
  void Initialize() override;
  void OnExit() override;
  void Refresh() override;
  void HideNotification();
  void ShowNotification(RiftNotification notification);

 private:
  void OnClick_Button() override;
  void SetTimeText(int seconds);
  WIDGET(Object, go_NotificationAlarm)
  WIDGET(Label, txt_NotificationAlarm)
  WIDGET(Label, txt_RemainTime)
  WIDGET(Label, txt_Title)
  RiftNotification notification_ = RiftNotification::None;  // the notification in the bubble
  // True if the player can't enter the rift now. A tap on the button then opens the dungeon page.
  bool opensDungeonPage_ = false;
  Subscription tickSubscription_;
};

// Speeds up the restaurant for some minutes. The player has to watch an advert for this.
class UIOutGame_MenuPage_Main_Button_SpeedUp : public UIOutGame_MainButton {
 public:
  void OnEnter() override;
  void SetActive(bool active) override;

 private:
  void OnClick_Button() override;
  void RefreshRestaurantSpeedUp(bool isSpeedUpRunning);
  void RefreshRestaurantTime(int seconds);
  WIDGET(Object, go_RestaurantSpeedUpOff)
  WIDGET(Object, go_RestaurantSpeedUpOn)
  WIDGET(Object, go_RestaurantSpeedUp_Ads)
  WIDGET(Object, go_RestaurantSpeedUp_Free)
  WIDGET(Label, txt_RestaurantSpeedUpTime)
  WIDGET(Label, txt_RestaurantSpeedUpLength)  // the duration that the player gets for an advert
};

// Opens the crystal jar. The button shows how full the jar is.
class UIOutGame_MenuPage_Main_Button_CrystalJar : public UIOutGame_MainButton {
 public:
  void Refresh() override;

 private:
  WIDGETS(Object, go_Steps)
};
