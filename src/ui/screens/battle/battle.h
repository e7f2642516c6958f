// The screen of a battle. It decides nothing: it follows the battle's channels, hands on taps, and lets the battle's
// news open their popups.
//
// Each controller stands in the layout on the part that it fills, and follows its channels while a battle is entered.
#pragma once

#include "battle/stage/channels.h"
#include "engine/view/clip.h"
#include "ui/frame/ui_manager.h"
#include "ui/kit/amounts/gauges.h"

template <class T>
class UIBattleController : public UIController<T> {
 public:
  void OnExit() override { heard_.clear(); }

 protected:
  static InGameStage& Stage() { return *InGameStage::Instance(); }
  // Hears the values of now at once, and then each change.
  template <class... Values, class Handler>
  void Follow(DelegateSet<Values...>& channel, Handler handler) {
    channel.AddDelegate(heard_.emplace_back(), std::move(handler), true);
  }
  std::vector<Subscription> heard_;
};

class UIInGame_HpController : public UIBattleController<UIInGame_HpController> {
 public:
  void Initialize() override;
  void OnEnter() override;

 private:
  void OnChangeHp(float now, float most, float shield);
  void SetDanger(bool isInDanger);
  WIDGET(Object, go_Danger)
  WIDGET(ClipPlayer, ani_Heart)
  WIDGET(GaugeFillAnimation, gaugeAnimation)
  WIDGET(GaugeFillAnimation, gaugeAnimation_Shield)
  WIDGET(Label, gaugeText)
};

class UIInGame_ExpController : public UIBattleController<UIInGame_ExpController> {
 public:
  void Initialize() override;
  void OnEnter() override;

 private:
  void OnChangeExp(float now, float needed);
  WIDGET(GaugeFillAnimation, gaugeAnimation)
  WIDGET(Label, levelText)
};

// Counts up, but down to the end in the dungeons that end with their time: the last seconds are red.
class UIInGame_TimeController : public UIBattleController<UIInGame_TimeController> {
 public:
  void OnEnter() override;

 private:
  void OnChangeTime(float seconds);
  void SetLate(bool isLate);
  bool isLate_ = false;
  WIDGET(Image, img_Way)  // how much of the time has been held out
  WIDGETS(Label, timeText_Mins)
  WIDGETS(Label, timeText_Secs)
};

// What is seen while no boss is there.
class UIInGame_NormalController : public UIBattleController<UIInGame_NormalController> {
 public:
  void OnEnter() override;

 private:
  void OnChangeKillCount(int killed);
  void OnChangeRushHour(float left, float length);
  void OnChangeBoxTimer(float left);
  WIDGET(Label, txt_KillCount)
  WIDGET(Image, img_Horde)
  WIDGET(Object, go_BoxTimer)
  WIDGET(Label, txt_BoxTimer)
  WIDGET(Object, go_RushHour)
  WIDGET(Object, go_RushBox)
  WIDGET(Image, img_RushHourGauge)
  WIDGET(Label, txt_RushHour)
};

class UIInGame_BossController : public UIBattleController<UIInGame_BossController> {
 public:
  void OnEnter() override;

 private:
  void OnChangeBoss(const std::vector<Handle<MonsterController>>& bosses);
  WIDGETS(Object, go_BossInfos)  // as many as the layout has room for
  WIDGETS(Image, img_Portraits)
  WIDGETS(Image, img_HpGauges)
  WIDGETS(Label, text_HPs)
};

// The player's face. Whatever is collected flies there.
class UIInGame_PortraitController : public UIController<UIInGame_PortraitController> {
 public:
  void OnEnter() override;
  Vec2 ItemTarget() const;  // in pixels

 private:
  WIDGET(Image, img_Portrait)
};

// What the battle has earned so far, and in some dungeons what it would still pay.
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
  void Ask(std::string_view popup, std::function<void()> answer);
  WIDGET(Object, go_Head)
  WIDGET(Object, go_Clock)
  WIDGET(Object, go_Line)  // between the clock and the kills
  WIDGETS(Object, go_Normal)
  WIDGET(Object, go_Boss)
  WIDGET(Object, go_leftTab)
  std::vector<IUIController*> controllers_;
  std::vector<Subscription> heard_;
  bool isBossHour_ = false, isClockStopped_ = false;
};
