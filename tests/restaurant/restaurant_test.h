// A fixture with a restaurant whose clock follows the world.
#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "logged_errors.h"
#include "media/effect_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/diner.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"
#include "tables/restaurant.h"
#include "tables/table_data_manager.h"

struct RestaurantTest : testing::Test {
  ~RestaurantTest() override { CloseProgram(); }

  // Starts a new game with the given restaurant.
  void Open(const DinerPlayer& player) {
    StartProgram();
    BuildDiner(world, player);
  }
  // Closes the restaurant, and opens it again after `seconds`. They may be negative, as if the player had changed his
  // clock.
  void Reopen(double seconds) {
    Stage().Clear();
    Stage().Owner().Destroy();
    world.PlayFrame(0.01);
    offlineTime += seconds;
    OpenRestaurant();
  }
  // Kills the program, and starts it again after `seconds`. Data that wasn't written yet is lost.
  void KillAndRestart(double seconds) {
    offlineTime += world.time.game + seconds;
    CloseProgram();
    worldHolder.emplace();
    world.random.Seed(++killCount);  // otherwise each restart would begin with the same random results
    StartProgram();
    OpenRestaurant();
  }

  void SetClock(TimeManager& time) {
    time.clock.getUtc = [this] { return 1800000000 + offlineTime + world.time.game; };
    time.clock.getZoneOffset = [] { return 0.0; };
  }
  void StartProgram() {
    KeyValueStore::Get().Open(GetDataPath("store"));
    world.Root().Add<TableDataManager>().Load();
    world.Root().Add<GameConfigManager>().Load();
    world.Root().Add<EffectManager>().Load();
    SetClock(world.Root().Add<TimeManager>());
    world.Root().Add<UserDataManager>().Load();
  }
  void CloseProgram() {
    worldHolder.reset();
    KeyValueStore::Get().Close();
  }
  void OpenRestaurant() {
    const int chapter = UserDataManager::SelectedChapterNo();
    CreateObject("templates/restaurants/diner" + std::to_string(chapter), world.Root());
    Stage().Begin(chapter);
  }

  static OutGameStage& Stage() { return *OutGameStage::Instance(); }
  static UserResourceData& ResourceData() { return UserDataManager::UserResourceData; }
  static UserRestaurantData& RestaurantData() { return UserDataManager::UserRestaurantData; }
  static int CountIngredients() {
    int sum = 0;
    for (const CurrencyType type : Table_Food::Instance()->GetIngredientIDList())
      sum += ResourceData().GetCurrency(type).ToInt();
    return sum;
  }
  static BigInteger GetGoldOnTables() {
    BigInteger sum;
    for (const FacilityObject* table : Stage().Facility.GetOpenFacilityObject(FacilityType::Table))
      sum += RestaurantData().GetTableGold(table->facilityNo);
    return sum;
  }
  // Returns the player's gold, the gold on the tables, and the price of the dishes that can be made from his
  // ingredients. Selling a dish must not change this sum.
  static BigInteger GetTotalValue() {
    BigInteger sum = ResourceData().GetRealCurrency(CurrencyType::Gold) + GetGoldOnTables();
    for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList())
      sum += Table_Food::Instance()->GetFoodPriceData(food) * ResourceData().GetCurrency(Function::GetIngredient(food));
    return sum;
  }
  template <class Condition>
  bool StepUntil(Condition condition, double seconds) {
    for (double time = 0; time < seconds; time += 0.1) {
      if (condition()) return true;
      world.PlayFrame(0.1);
    }
    return condition();
  }

  LoggedErrors reports;
  TemporaryFolders folders;
  std::optional<World> worldHolder{std::in_place};
  World& world = *worldHolder;  // the reference stays valid when a new World replaces the old one
  double offlineTime = 0;
  uint64_t killCount = 0;
};
