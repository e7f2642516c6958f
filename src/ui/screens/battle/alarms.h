// What happens on the field is announced across it: a boss, a rush, a hero at the top. Nothing waits for these, and
// they take no taps. They run by the battle's clock.
#pragma once

#include <deque>

#include "battle/stage/in_game_stage.h"
#include "engine/view/widgets/figure_image.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/monster_type.h"
#include "ui/frame/popup.h"

class UIStageAlarm : public IUIPopup {
 public:
  void Initialize() override;
  float alarmTime = 2;  // seconds that it is shown
  FIELDS_AFTER(IUIPopup, alarmTime)

 protected:
  void Frame(float seconds) override;

 private:
  float curTime_ = 0;
};

class UIPopup_StageAlarm_BossHour : public UIPopup<UIPopup_StageAlarm_BossHour, UIStageAlarm> {
 public:
  void OnEnter(MonsterType boss);  // one that no stage holds isn't announced

 private:
  WIDGET(FigureImage, bossParent)
};

class UIPopup_StageAlarm_RushHour : public UIPopup<UIPopup_StageAlarm_RushHour, UIStageAlarm> {
 public:
  void OnEnter();  // the monsters of this battle run by

 private:
  WIDGETS(FigureImage, Runners)
};

// Heroes who come while it is shown wait for their turn.
class UIPopup_StageAlarm_HeroUpgrade : public UIPopup<UIPopup_StageAlarm_HeroUpgrade, UIStageAlarm> {
 public:
  void Initialize() override;
  void OnEnter(CharacterType hero) { AddHero(hero); }
  void AddHero(CharacterType characterType);

 protected:
  void Frame(float) override {}  // each hero has his own time

 private:
  void SetNextHero();
  WIDGETS(FigureImage, img_Heros)
  WIDGET(Label, txt_Name_01)
  WIDGET(Label, txt_Name_02)
  WIDGET(Label, txt_Comment)
  std::deque<CharacterType> typeList_;
};

// Offers a faster battle for an advert. Nothing opens it yet.
class UIPopup_SpeedUp : public UIPopup<UIPopup_SpeedUp> {
 public:
  void Destroy() override;

 private:
  void OnClick_SpeedUp();
  CLICKS(OnClick_SpeedUp)
};
