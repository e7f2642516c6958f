/*
 * Writes a given player into the shared data of UserDataManager and starts a battle with it.
 * BuildBattle adds the managers, replaces the deck and the levels, and then calls BeginBattle.
 * BeginBattle can also be called alone and then uses the data as it stands. The data must be
 * complete before LoadProcessComplete starts the battle.
 */
#include "players/battle.h"

#include "battle/stage/managers.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "tables/game_config_manager.h"
#include "tables/table_data_manager.h"

void BuildBattle(World& world, const BattlePlayer& player, const BattleSetup& setup) {
  AddManagerIfMissing<TableDataManager>(world);
  AddManagerIfMissing<GameConfigManager>(world);
  AddManagerIfMissing<EffectManager>(world);
  AddManagerIfMissing<InputManager>(world);
  UserHeroData& heroes = UserDataManager::UserHeroData;
  // Removes the levels of all heroes, also of those outside the deck, so that nothing is left from
  // an earlier player.
  heroes.HeroCardLevelDictionary.clear();
  heroes.HeroCardAwakeDictionary.clear();
  heroes.HeroDeckDictionary[heroes.CurrentDeckNo].clear();
  for (size_t i = 0; i < player.deck.size(); ++i) {
    const CharacterType hero = player.deck[i];
    heroes.HeroCardLevelDictionary[hero] = player.level;
    heroes.HeroCardAwakeDictionary[hero] = i < player.awakenings.size() ? player.awakenings[i] : 0;
    // Slots of the deck count from 1, the vector from 0.
    heroes.HeroDeckDictionary[heroes.CurrentDeckNo][int(i) + 1] = hero;
  }
  // Runs after the deck, so a hero in both lists ends with supportingHeroLevel.
  for (const CharacterType hero : player.supportingHeroes)
    heroes.HeroCardLevelDictionary[hero] = player.supportingHeroLevel;
  // AddTalentLv takes a difference: from level 3 to a wanted 5 it gets 2, to a wanted 0 it gets
  // -3.
  for (const TalentUpgradeType talent : {TalentUpgradeType::Damage, TalentUpgradeType::HP})
    UserDataManager::AddTalentLv(talent, player.talentLevel - UserDataManager::GetTalentLv(talent));
  if (player.areTutorialsDone) SetTutorialsDone();
  BeginBattle(world, setup, player.bot);
}

BattleBot* BeginBattle(World& world, const BattleSetup& setup, BotSkill skill) {
  if (!InGameManager::IsInstance()) CreateObject("templates/scenes/InGame", world.Root());
  InGameManager& battles = *InGameManager::Instance();
  battles.SetStage(setup);
  BattleBot* bot = nullptr;
  // Lives outside the if so that it lasts until LoadProcessComplete. The listener refers to local
  // variables and must not run after the return.
  Subscription loadedSubscription;
  if (skill != BotSkill::None)
    loadedSubscription = battles.battleStarting.Listen([&] {
      bot = &InGameStage::Instance()->Owner().Add<BattleBot>();
      bot->skill = skill;
      bot->Play(*InGameStage::Instance());
    });
  battles.LoadProcessComplete();
  return bot;
}
