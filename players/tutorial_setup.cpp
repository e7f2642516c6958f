/*
 * Holds a table of tutorials with the player each one needs, and turns one entry into changes of
 * the present player. PreparePlayer raises the level where the settings ask for it, clears stages
 * in order, adds ingredients, and runs the entry's own step at the end. It works on the shared
 * UserDataManager, so the player and the GameConfigManager have to exist first.
 */
#include "players/tutorial_setup.h"

#include <algorithm>

#include "foundation/runtime/time_manager.h"
#include "net/rank_data_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"
#include "tables/stage_number.h"

using enum TutorialType;

namespace {
// Gives the level at which the settings open the tutorial's feature. Tutorials without such a
// setting get 1, so the level from the table decides for them.
int GetUnlockLevel(TutorialType tutorial) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  switch (tutorial) {
    case Tutorial_RecruitHero:
    case Tutorial_HeroEquip: return config.Shop_OpenLevel;
    case Tutorial_Talent: return config.Talent_OpenLevel;
    case Tutorial_RecruitHero_Special: return config.Shop_SpecialRecruit_OpenLevel;
    case Tutorial_Attendance: return config.Attendance_OpenLevel;
    default: return 1;
  }
}
}  // namespace

const std::vector<TutorialSetup>& TutorialSetup::All() {
  static const std::vector<TutorialSetup> all{
      {Tutorial_RecruitHero, 2},
      {Tutorial_HeroEquip, 2, 1,
       [] { UserDataManager::UserHeroData.AddHeroCard(CharacterType::ElectricalScientist, 1); }},
      {Tutorial_SpeedUp_OutGame, 2, 2},
      {Tutorial_IngredientRunout, 2, 2,
       [] { UserDataManager::UserResourceData.ResetCurrency(CurrencyType::Ingd_1001); }},
      {Tutorial_StageSweep, 2, 2,
       [] {
         // The stage sweep needs a stage that was won with full health, so the second stage, the
         // last one cleared here, gets an achievement of 100.
         UserDataManager::UserAchievementData.AddAchievementCount(QuestType::Stage, Function::GetStageLevel(1, 2),
                                                                  UserEventType::RemainHP100, 100);
       }},
      {Tutorial_Talent, 3, 3},
      {Tutorial_RecruitHero_Special, 3, 3},
      {Tutorial_Attendance, 4, 6},
      {Tutorial_Dungeon, 3, 4},
      {Tutorial_ChapterOpen, 6, 10, [] { UserDataManager::AddNewOpenChapter(2); }},
      {Tutorial_InfinityTower, 7, 11},
      {Tutorial_Rift, 8, 15,
       [] {
         UserDataManager::UserRiftData.AddRiftStone(1);
         // The rift only opens in a running week, so one is made up that ends a day from now.
         // RankDataManager must exist by then.
         RankDataManager::Instance()->currentState = {.weekNo = 1,
                                                      .weekState = RiftWeekState::Running,
                                                      .endTime = TimeManager::GetCurrentTime(true) + TimeManager::Day};
       }},
  };
  return all;
}

void TutorialSetup::PreparePlayer() const {
  UserDataManager::SetLevel(std::max(level, GetUnlockLevel(tutorial)));
  // Chapters have ten stages. With 15 cleared stages the last index is 14, which gives chapter 2,
  // stage 5.
  for (int stage = 0; stage < clearedStages; ++stage) UserDataManager::AddClearStage(stage / 10 + 1, stage % 10 + 1);
  // The number stays within a chapter: 2 cleared stages select 3, while 10 or more select 10.
  UserDataManager::SetSelectedStageNo(std::min(clearedStages + 1, 10));
  UserDataManager::UserResourceData.AddCurrency(CurrencyType::Ingd_1001, 20);
  // This comes last because an entry may undo the defaults above, as Tutorial_IngredientRunout
  // does with the ingredient just added.
  prepare();
}
