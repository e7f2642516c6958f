/*
 * Runs the short notices shown over a battle and the popup that offers more speed for an advert. A
 * notice normally counts its own seconds and closes at alarmTime. The hero notice ignores that
 * count: the end of its clip brings the next hero from a queue, and an empty queue closes it.
 */
#include "ui/screens/battle/alarms.h"

#include "battle/stage/waves.h"
#include "engine/view/clip.h"
#include "media/sprite_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/monster.h"

POPUP(UIPopup_StageAlarm_BossHour)
POPUP(UIPopup_StageAlarm_RushHour)
POPUP(UIPopup_StageAlarm_HeroUpgrade)
POPUP(UIPopup_SpeedUp)

void UIStageAlarm::Initialize() { Owner().Get<ClipPlayer>()->ignorePause = false; }

void UIStageAlarm::Frame(float seconds) {
  // With an alarmTime of 2 and frames of 0.5 seconds, the fourth frame closes the notice.
  if ((curTime_ += seconds) >= alarmTime) Close();
}

void UIPopup_StageAlarm_BossHour::OnEnter(MonsterType boss) {
  if (Table_Monster::Instance()->GetShowMinimumLevel(boss) < 1) return Close();
  bossParent->SetFigure("figure/" + Name(boss));
}

void UIPopup_StageAlarm_RushHour::OnEnter() {
  if (!InGameStage::IsInstance()) return;
  const std::vector<MonsterType> horde = InGameStage::Instance()->Spawner->Horde();
  // Fewer kinds than runners are repeated: 3 kinds on 5 runners give 0, 1, 2, 0, 1. The check for
  // an empty horde also keeps % from dividing by zero.
  for (size_t i = 0; i < Runners.size() && !horde.empty(); ++i)
    Runners[i].SetFigure("figure/" + Name(horde[i % horde.size()]));
}

// ---- a hero has reached the top step ----

void UIPopup_StageAlarm_HeroUpgrade::Initialize() {
  UIStageAlarm::Initialize();
  Listen(Owner().Get<ClipPlayer>()->ended, [this] { SetNextHero(); });
}

void UIPopup_StageAlarm_HeroUpgrade::AddHero(CharacterType characterType) {
  typeList_.push_back(characterType);
  // While the clip plays, its end will fetch this hero. Otherwise no end is coming, so the queue
  // has to be started here.
  if (!Owner().Get<ClipPlayer>()->IsPlaying()) SetNextHero();
}

void UIPopup_StageAlarm_HeroUpgrade::SetNextHero() {
  if (typeList_.empty()) return Close();
  const CharacterType hero = typeList_.front();
  typeList_.pop_front();
  for (FigureImage* image : img_Heros) image->SetFigure(SpriteManager::GetCharacterSprite(hero, 3));
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero);
  const std::string name = row ? row->Name() : "";
  // A name is split at its last blank, so three words put two on the first label. A name without a
  // blank goes to the second label alone.
  const size_t blank = name.rfind(' ');  // "Ice" above "Mage"
  txt_Name_01->SetText(blank == std::string::npos ? "" : name.substr(0, blank));
  txt_Name_02->SetText(blank == std::string::npos ? name : name.substr(blank + 1));
  txt_Comment->SetText(Translate("Character_Comment_" + std::to_string(int(hero))));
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

// Every way of closing the popup ends here, so the battle also goes on when no video was watched.
void UIPopup_SpeedUp::Destroy() {
  if (InGameStage::IsInstance()) InGameStage::Instance()->SetGameContinue();
}
