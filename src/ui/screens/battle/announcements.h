// Announcements that appear across the battlefield for a few seconds: a boss, a rush hour, or a hero that has reached
// the highest step. The battle goes on behind them. They ignore taps, and their time stops while the battle is paused.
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
  float alarmTime = 2;  // game seconds until it closes
  FIELDS_AFTER(IUIPopup, alarmTime)

 protected:
  void Frame(float seconds) override;

 private:
  float shownTime_ = 0;
};

class UIPopup_StageAlarm_BossHour : public UIPopup<UIPopup_StageAlarm_BossHour, UIStageAlarm> {
 public:
  void OnEnter(MonsterType boss);  // a boss that isn't in any stage isn't announced

 private:
  WIDGET(FigureImage, bossParent)
};

class UIPopup_StageAlarm_RushHour : public UIPopup<UIPopup_StageAlarm_RushHour, UIStageAlarm> {
 public:
  void OnEnter();  // shows the monsters of this battle running past

 private:
  WIDGETS(FigureImage, Runners)
};

// Announces heroes that have reached the highest step, one after another. A hero that is added during an announcement
// is shown after it.
class UIPopup_StageAlarm_HeroUpgrade : public UIPopup<UIPopup_StageAlarm_HeroUpgrade, UIStageAlarm> {
 public:
  void Initialize() override;
  void OnEnter(CharacterType hero) { AddHero(hero); }
  void AddHero(CharacterType characterType);

 protected:
  void Frame(float) override {}  // it closes when the clip of the last hero has ended

 private:
  void SetNextHero();
  WIDGETS(FigureImage, img_Heros)
  WIDGET(Label, txt_Name_01)
  WIDGET(Label, txt_Name_02)
  WIDGET(Label, txt_Comment)
  std::deque<CharacterType> waitingHeroes_;
};

// Offers to speed up the battle if the player watches an advert. The caller must pause the battle before it opens this
// popup. The battle continues when the popup closes.
class UIPopup_SpeedUp : public UIPopup<UIPopup_SpeedUp> {
 public:
  void Destroy() override;

 private:
  void OnClick_SpeedUp();
  CLICKS(OnClick_SpeedUp)
};
