/*
 * Controls the announcements in front of the battlefield and the popup that trades an advert for
 * speed. The base class adds up the time it is given and closes at alarmTime. The hero
 * announcement overrides this update and depends on its clip instead: each end of the clip takes
 * the next waiting hero, and the popup closes when none is left.
 */
#include "ui/screens/battle/announcements.h"

#include "battle/stage/waves.h"
#include "engine/view/clip.h"
#include "media/sprite_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/monster.h"
#include "tables/skill.h"

POPUP(UIPopup_StageAlarm_BossHour)
POPUP(UIPopup_StageAlarm_RushHour)
POPUP(UIPopup_StageAlarm_HeroUpgrade)
POPUP(UIPopup_SpeedUp)

void UIStageAlarm::Initialize() { Owner().Get<ClipPlayer>()->ignorePause = false; }

void UIStageAlarm::OnUpdate(float seconds) {
  shownTime_ += seconds;
  if (shownTime_ >= alarmTime) Close();
}

void UIPopup_StageAlarm_BossHour::OnEnter(MonsterType boss) {
  const int firstChapterWithBoss = Table_Monster::Instance()->GetShowMinimumLevel(boss);
  if (firstChapterWithBoss < 1) return Close();
  bossParent->SetArt("figure/" + Name(boss));
}

void UIPopup_StageAlarm_RushHour::OnEnter() {
  if (!InGameStage::IsInstance()) return;
  const std::vector<MonsterType> monsters = InGameStage::Instance()->Spawner->GetOrdinaryMonsterTypes();
  // The index wraps around, so 2 monster types on 5 runners appear as 0, 1, 0, 1, 0. Without any
  // types, the loop ends before the remainder is calculated.
  for (size_t i = 0; i < Runners.size() && !monsters.empty(); ++i)
    Runners[i].SetArt("figure/" + Name(monsters[i % monsters.size()]));
}

// ---- heroes of the highest merge step ----

void UIPopup_StageAlarm_HeroUpgrade::Initialize() {
  // The version of the base class must still run, because it makes the clip obey the pause.
  UIStageAlarm::Initialize();
  Listen(Owner().Get<ClipPlayer>()->ended, [this] { SetNextHero(); });
}

void UIPopup_StageAlarm_HeroUpgrade::AddHero(CharacterType characterType) {
  waitingHeroes_.push_back(characterType);
  // If the clip is running, the hero stays in the queue until `ended` fires. If not, for example
  // for the first hero, nothing else would start the queue.
  if (!Owner().Get<ClipPlayer>()->IsPlaying()) SetNextHero();
}

void UIPopup_StageAlarm_HeroUpgrade::OnUpdate(float) {
  // At a battle speed of 2, the clip gets speed 0.5, and the two cancel out to normal speed. At 0,
  // the division is skipped and the clip keeps its last speed.
  const float battleSpeed = GetWorld().time.scale;  // 0 while the battle is paused; then the clip stops, too
  if (battleSpeed > 0) Owner().Get<ClipPlayer>()->speed = 1 / battleSpeed;
}

void UIPopup_StageAlarm_HeroUpgrade::SetNextHero() {
  if (waitingHeroes_.empty()) return Close();
  const CharacterType hero = waitingHeroes_.front();
  waitingHeroes_.pop_front();
  for (FigureImage* image : img_Heros) image->SetArt(SpriteManager::GetCharacterSprite(hero, maxStep));
  const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(hero);
  const std::string name = heroData ? heroData->Name() : "";
  const size_t lastSpace = name.rfind(' ');
  const bool needsTwoLines = lastSpace != std::string::npos;  // for example "Ice Mage"
  txt_Name_01->SetText(needsTwoLines ? name.substr(0, lastSpace) : "");
  txt_Name_02->SetText(needsTwoLines ? name.substr(lastSpace + 1) : name);
  txt_Comment->SetText(Translate("Character_Comment_" + std::to_string(int(hero))));
  // The clip starts after the pictures and texts are set, so it never begins with those of the
  // previous hero.
  Owner().Get<ClipPlayer>()->Play();
}

// ---- speed ----

void UIPopup_SpeedUp::OnClick_SpeedUp() {
  AdsManager::Instance()->ShowRewardVideo([](bool isWatched) {
    if (!isWatched) return;
    Analytics::LogDesignEvent("Ads:RV:IngameSpeedUp2");
    CloseIfOpen();
  });
}

// The battle is resumed here and not in the advert's callback, so that it also continues if the
// player closes the popup without watching.
void UIPopup_SpeedUp::Destroy() {
  if (InGameStage::IsInstance()) InGameStage::Instance()->SetGameContinue();
}
