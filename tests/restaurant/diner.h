// A restaurant to play with: its clock follows the world, and what the player owns can be summed up.
#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "engine/files/folders.h"
#include "engine/files/store.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/numbers.h"
#include "media/effect_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/diner.h"
#include "reports.h"
#include "restaurant/out_game_stage.h"
#include "tables/game_config_manager.h"
#include "tables/restaurant.h"
#include "tables/table_data_manager.h"

struct Diner : testing::Test {
  ~Diner() override { Close(); }

  // For somebody who has never played before.
  void Open(const DinerPlayer& player) {
    Start();
    BuildDiner(world, player);
  }
  // The player leaves the room for some time, which may be negative: his clock was changed.
  void ComeBack(double seconds) {
    Stage().Clear();
    Stage().Owner().Destroy();
    world.Frame(0.01);
    away += seconds;
    Enter();
  }
  // The program is killed: what was not on its way to the disk is lost.
  void Kill(double seconds) {
    away += world.time.game + seconds;
    Close();
    holder.emplace();
    world.random.Seed(++kills);  // or each life would begin like the others
    Start();
    Enter();
  }

  void SetClock(TimeManager& time) {
    time.clock.utc = [this] { return 1800000000 + away + world.time.game; };
    time.clock.zone = [] { return 0.0; };
  }
  void Start() {
    Store::Get().Open(DataFolder("store"));
    world.Root().Add<TableDataManager>().Load();
    world.Root().Add<GameConfigManager>().Load();
    world.Root().Add<EffectManager>().Load();
    SetClock(world.Root().Add<TimeManager>());
    world.Root().Add<UserDataManager>().Load();
  }
  void Close() {
    holder.reset();
    Store::Get().Close();
  }
  void Enter() {
    const int chapter = UserDataManager::SelectedChapterNo();
    Make("templates/restaurants/diner" + std::to_string(chapter), world.Root());
    Stage().Begin(chapter);
  }

  static OutGameStage& Stage() { return *OutGameStage::Instance(); }
  static UserResourceData& Owned() { return UserDataManager::UserResourceData; }
  static UserRestaurantData& Saved() { return UserDataManager::UserRestaurantData; }
  static int Ingredients() {
    int sum = 0;
    for (const CurrencyType type : Table_Food::Instance()->GetIngredientIDList())
      sum += Owned().GetCurrency(type).ToInt();
    return sum;
  }
  static BigInteger OnTables() {
    BigInteger sum;
    for (const FacilityObject* table : Stage().Facility.GetOpenFacilityObject(FacilityType::Table))
      sum += Saved().GetTableGold(table->facilityNo);
    return sum;
  }
  // Money, and what the ingredients will bring: selling a dish must not change it.
  static BigInteger Wealth() {
    BigInteger sum = Owned().GetRealCurrency(CurrencyType::Gold) + OnTables();
    for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList())
      sum += Table_Food::Instance()->GetFoodPriceData(food) * Owned().GetCurrency(Function::GetIngredient(food));
    return sum;
  }
  template <class Condition>
  bool StepUntil(Condition condition, double seconds) {
    for (double time = 0; time < seconds; time += 0.1) {
      if (condition()) return true;
      world.Frame(0.1);
    }
    return condition();
  }

  Reports reports;
  TemporaryFolders folders;
  std::optional<World> holder{std::in_place};
  World& world = *holder;  // also after another one has taken its place
  double away = 0;
  uint64_t kills = 0;
};
