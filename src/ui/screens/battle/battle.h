// The screen of a battle. It shows the state of the battle, and opens popups when the battle emits events. The rules of
// the battle are in src/battle.
//
// Each part of the screen has a controller, for example UIInGame_TimeController for the clock. The controller is a
// component in the layout, and updates the widgets in its object. It listens to the values of the battle from OnEnter
// to OnExit.
#pragma once

#include "battle/stage/display_values.h"
#include "engine/view/clip.h"
#include "ui/frame/ui_manager.h"
#include "ui/kit/amounts/gauges.h"

template <class T>
class UIBattleController : public UIController<T> {
 public:
  void OnExit() override { activeSubscriptions_.clear(); }

 protected:
  static InGameStage& Stage() { return *InGameStage::Instance(); }
  // Calls `handler` at once with the current values of `channel`, and again after each change of these values.
  template <class... Values, class Handler>
  void ListenTo(DelegateSet<Values...>& channel, Handler handler) {
    constexpr bool callNow = true;
    channel.AddDelegate(activeSubscriptions_.emplace_back(), std::move(handler), callNow);
  }
  std::vector<Subscription> activeSubscriptions_;
};

// Shows the health and the shield of the wall.
class UIInGame_HpController : public UIBattleController<UIInGame_HpController> {
 public:
  void Initialize() override;
  void OnEnter() override;

 private:
  void OnChangeHp(float hp, float maxHp, float shield);
  void SetLowHpWarning(bool isHpLow);
  WIDGET(Object, go_Danger)
  WIDGET(ClipPlayer, ani_Heart)
  WIDGET(GaugeFillAnimation, gaugeAnimation)
  WIDGET(GaugeFillAnimation, gaugeAnimation_Shield)
  WIDGET(Label, gaugeText)
};

// Shows the player's level in this battle, and a progress bar with the experience for the next level.
class UIInGame_ExpController : public UIBattleController<UIInGame_ExpController> {
 public:
  void Initialize() override;
  void OnEnter() override;

 private:
  void OnChangeExp(float exp, float neededExp);
  WIDGET(GaugeFillAnimation, gaugeAnimation)
  WIDGET(Label, levelText)
};

// Shows the time since the battle began. Resource dungeons have a time limit. There, the clock shows the time left, and
// becomes red in the last 10 seconds.
class UIInGame_TimeController : public UIBattleController<UIInGame_TimeController> {
 public:
  void OnEnter() override;

 private:
  void OnChangeTime(float seconds);
  void SetTimeWarning(bool isTimeRunningOut);
  bool isTimeRunningOut_ = false;
  WIDGET(Image, img_TimeProgress)  // the part of the battle's time that has passed
  WIDGETS(Label, timeText_Mins)
  WIDGETS(Label, timeText_Secs)
};

// Shows the number of remaining monsters, the rush hour and the time until the next box. Hidden during a boss fight.
class UIInGame_NormalController : public UIBattleController<UIInGame_NormalController> {
 public:
  void OnEnter() override;

 private:
  void OnChangeKillCount(int killed);
  void OnChangeRushHour(float secondsLeft, float duration);
  void OnChangeBoxTimer(float secondsLeft);
  WIDGET(Label, txt_KillCount)
  WIDGET(Image, img_Horde)
  WIDGET(Object, go_BoxTimer)
  WIDGET(Label, txt_BoxTimer)
  WIDGET(Object, go_RushHour)
  WIDGET(Object, go_ExpectedBox)
  WIDGET(Image, img_RushHourGauge)
  WIDGET(Label, txt_RushHour)
};

// Shows the portraits and the health of the bosses.
class UIInGame_BossController : public UIBattleController<UIInGame_BossController> {
 public:
  void OnEnter() override;

 private:
  void OnChangeBoss(const std::vector<Handle<MonsterController>>& bosses);
  WIDGETS(Object, go_BossInfos)  // one panel per boss; if there are more bosses than panels, the others aren't shown
  WIDGETS(Image, img_Portraits)
  WIDGETS(Image, img_HpGauges)
  WIDGETS(Label, text_HPs)
};

// Shows the player's profile picture. Collected rewards fly to this picture.
class UIInGame_PortraitController : public UIController<UIInGame_PortraitController> {
 public:
  void OnEnter() override;
  Vec2 ItemTarget() const;  // the center of the picture, in pixels of the screen

 private:
  WIDGET(Image, img_Portrait)
};

// Shows the main reward of this battle, such as gold, and how much of it the player has already earned.
class UIController_Status : public UIBattleController<UIController_Status> {
 public:
  void OnEnter() override;

 private:
  void Refresh();
  WIDGET(Label, goldText)
  WIDGET(Image, img_Earned)
};

class UIInGame : public UIRoot<UIInGame> {
 public:
  void OnLoad() override;
  void OnEnter() override;
  void OnExit() override;

 private:
  void Refresh();
  void SubscribeToBattle();
  // Opens a popup in which the player has to choose something. The battle is paused until he has chosen. If the popup
  // can't be opened, calls `chooseDefault`, so that the battle continues.
  void OpenChoice(std::string_view popup, std::function<void()> chooseDefault);
  WIDGET(Object, go_TopBar)
  WIDGET(Object, go_Clock)
  WIDGET(Object, go_ClockDivider)  // a line between the clock and the number of monsters
  WIDGETS(Object, go_Normal)
  WIDGET(Object, go_Boss)
  WIDGET(Object, go_leftTab)
  std::vector<IUIController*> controllers_;
  std::vector<Subscription> activeSubscriptions_;
  bool isBossFight_ = false, isClockHidden_ = false;
};
