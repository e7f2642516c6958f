// Announcements that appear in front of the battlefield for a few seconds: a boss, a rush hour, or a hero that has
// reached the highest merge step. The battle continues behind an announcement, and taps reach the battlefield. While
// the battle is paused, the announcement stops, too.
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
  float alarmTime = 2;  // game seconds until the announcement closes
  FIELDS_AFTER(IUIPopup, alarmTime)

 protected:
  void OnUpdate(float seconds) override;

 private:
  float shownTime_ = 0;
};

class UIPopup_StageAlarm_BossHour : public UIPopup<UIPopup_StageAlarm_BossHour, UIStageAlarm> {
 public:
  void OnEnter(MonsterType boss);  // closes at once if no stage contains this boss

 private:
  WIDGET(FigureImage, bossParent)
};

class UIPopup_StageAlarm_RushHour : public UIPopup<UIPopup_StageAlarm_RushHour, UIStageAlarm> {
 public:
  void OnEnter();  // shows the monsters of this battle running past

 private:
  WIDGETS(FigureImage, Runners)
};

// Announces heroes that have reached the highest merge step, one after another. Closes after the last hero. Each hero
// is shown for the same real time at all speeds of the battle, so that the player can read the texts.
class UIPopup_StageAlarm_HeroUpgrade : public UIPopup<UIPopup_StageAlarm_HeroUpgrade, UIStageAlarm> {
 public:
  void Initialize() override;
  void OnEnter(CharacterType hero) { AddHero(hero); }
  void AddHero(CharacterType characterType);

 protected:
  void OnUpdate(float) override;

 private:
  void SetNextHero();
  WIDGETS(FigureImage, img_Heros)
  WIDGET(Label, txt_Name_01)
  WIDGET(Label, txt_Name_02)
  WIDGET(Label, txt_Comment)
  std::deque<CharacterType> waitingHeroes_;
};

// Offers to speed up the battle if the player watches an advert. The caller must pause the battle before it opens this
// popup. When the popup closes, the battle continues.
class UIPopup_SpeedUp : public UIPopup<UIPopup_SpeedUp> {
 public:
  void Destroy() override;

 private:
  void OnClick_SpeedUp();
  CLICKS(OnClick_SpeedUp)
};
