/*
 * Puts the player's shared data into the state that a DinerPlayer describes and opens the
 * restaurant of his chapter. BuildDiner creates the restaurant alone and sets the data before it.
 * BuildDinerGame starts the whole sample game first, then replaces its data and enters the
 * restaurant once more with them. SetPlayer reads the tables, so they must be loaded before it
 * runs.
 */
#include "players/diner.h"

#include <fmt/format.h>

#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"
#include "tables/restaurant.h"
#include "tables/table_data_manager.h"

static void SetPlayer(const DinerPlayer& player) {
  using Data = UserDataManager;
  SetTutorialsDone();
  // Earlier chapters get ten stages, the last one player.stage. Chapter 3 with stage 4 clears 1 to
  // 10 in chapters 1 and 2, and 1 to 4 in chapter 3.
  for (int chapter = 1; chapter <= player.chapter; ++chapter)
    for (int stage = 1; stage <= (chapter < player.chapter ? 10 : player.stage); ++stage)
      Data::AddClearStage(chapter, stage);
  Data::SetSelectedChapterNo(player.chapter);
  Data::UserResourceData = {};
  Data::UserResourceData.Initialize();
  const std::vector<CurrencyType>& ingredients = Table_Food::Instance()->GetIngredientIDList(player.chapter);
  for (const CurrencyType food : Table_Food::Instance()->GetFoodIDList(player.chapter))
    Data::UserResourceData.AddCurrency(food, 1);
  // Deals out single pieces in turn to at most the first four ingredients: 25 pieces become 7, 6,
  // 6 and 6. The list must not be empty if there are pieces to deal.
  for (int i = 0; i < player.ingredients; ++i)
    Data::UserResourceData.AddCurrency(ingredients[size_t(i) % std::min<size_t>(4, ingredients.size())], 1);
  // The reference is to the shared data just reset, not to a copy, so the facilities below are
  // added there.
  UserRestaurantData& restaurant = Data::UserRestaurantData = {};
  restaurant.Initialize();
  for (int no = 1; no <= player.tables; ++no) {
    int level = 1;
    // Captures level by reference, so each call looks up the row after the present level. The loop
    // ends where there is no such row or it does not allow the upgrade.
    const auto getNextLevel = [&] {
      return Table_Restaurant::Instance()->GetFacilityData(FacilityType::Table, no, level + 1);
    };
    while (getNextLevel() && getNextLevel()->IsEnableUpgrade()) ++level;
    restaurant.AddOpenFacilityList(FacilityType::Table, no, level);
  }
  for (int no = 1; no <= player.firePits; ++no) restaurant.AddOpenFacilityList(FacilityType::FirePit, no, 1);
  // Moves the last visit into the past: 3600 means that the player was away for an hour.
  restaurant.LastManageTime = TimeManager::GetCurrentTime(false) - player.offlineSeconds;
  UserHeroData& heroes = Data::UserHeroData;
  UserHeroData::Deck& deck = heroes.HeroDeckDictionary[heroes.CurrentDeckNo];
  deck.clear();
  using enum CharacterType;
  for (const CharacterType hero : {Knight, Archer, IceMage, Thief, Chef}) {
    // The size is read before the new entry exists, so the slots run from 1 to 5.
    deck[int(deck.size()) + 1] = hero;
    heroes.HeroCardLevelDictionary[hero] = 1;
  }
}

void BuildDiner(World& world, const DinerPlayer& player) {
  AddManagerIfMissing<TimeManager>(world);
  AddManagerIfMissing<TableDataManager>(world);
  AddManagerIfMissing<GameConfigManager>(world);
  AddManagerIfMissing<EffectManager>(world);
  AddManagerIfMissing<InputManager>(world);
  // Set by hand, because SceneChanger is not used here.
  Session::Current().GameStep = GameStep::OutGame;
  Session::Current().IsLoading = false;
  SetPlayer(player);
  CreateObject(fmt::format("templates/restaurants/diner{}", player.chapter), world.Root());
  OutGameStage::Instance()->Begin(player.chapter);
}

void BuildDinerGame(World& world, const DinerPlayer& player) {
  BuildSampleGame(world);
  SetPlayer(player);
  SceneChanger::Get().ChangeToRestaurant();
  // Gives up after 20 seconds of game time, so the function can return while loading still goes
  // on.
  for (int i = 0; i < 20 && Session::Current().IsLoading; ++i) world.PlayFor(1);
}
