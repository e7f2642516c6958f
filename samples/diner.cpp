#include "samples/diner.h"

#include <fmt/format.h>

#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/runtime/travel.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/out_game_stage.h"
#include "samples/player.h"
#include "samples/sample.h"
#include "tables/game_config_manager.h"
#include "tables/restaurant.h"
#include "tables/table_data_manager.h"
#include "ui/popups/restaurant/food.h"

static void SetPlayer(const DinerPlayer& player) {
  using Data = UserDataManager;
  MarkLessons();
  for (int chapter = 1; chapter <= player.chapter; ++chapter)
    for (int stage = 1; stage <= (chapter < player.chapter ? 10 : player.stage); ++stage)
      Data::AddClearStage(chapter, stage);
  Data::SetSelectedChapterNo(player.chapter);
  Data::UserResourceData = {};
  Data::UserResourceData.Initialize();
  const std::vector<CurrencyType>& ingredients = Table_Food::Instance()->GetIngredientIDList(player.chapter);
  for (const CurrencyType food : Table_Food::Instance()->GetFoodIDList(player.chapter))
    Data::UserResourceData.AddCurrency(food, 1);
  for (int i = 0; i < player.ingredients; ++i)
    Data::UserResourceData.AddCurrency(ingredients[size_t(i) % std::min<size_t>(4, ingredients.size())], 1);
  UserRestaurantData& saved = Data::UserRestaurantData = {};
  saved.Initialize();
  for (int no = 1; no <= player.tables; ++no) {
    int level = 1;
    const auto next = [&] { return Table_Restaurant::Instance()->GetFacilityData(FacilityType::Table, no, level + 1); };
    while (next() && next()->IsEnableUpgrade()) ++level;
    saved.AddOpenFacilityList(FacilityType::Table, no, level);
  }
  for (int no = 1; no <= player.pits; ++no) saved.AddOpenFacilityList(FacilityType::FirePit, no, 1);
  saved.LastManageTime = TimeManager::GetCurrentTime(false) - player.away;
  UserHeroData& heroes = Data::UserHeroData;
  UserHeroData::Deck& deck = heroes.HeroDeckDictionary[heroes.CurrentDeckNo];
  deck.clear();
  using enum CharacterType;
  for (const CharacterType hero : {Knight, Archer, IceMage, Thief, Chef}) {
    deck[int(deck.size()) + 1] = hero;
    heroes.HeroCardLevelDictionary[hero] = 1;
  }
}

void BuildDiner(World& world, const DinerPlayer& player) {
  Need<TimeManager>(world);
  Need<TableDataManager>(world);
  Need<GameConfigManager>(world);
  Need<EffectManager>(world);
  Need<InputManager>(world);
  Session::Current().GameStep = GameStep::OutGame;
  Session::Current().IsLoading = false;
  SetPlayer(player);
  Make(fmt::format("templates/restaurants/diner{}", player.chapter), world.Root());
  OutGameStage::Instance()->Begin(player.chapter);
}

void BuildDinerGame(World& world, const DinerPlayer& player) {
  BuildSampleGame(world);
  SetPlayer(player);
  Travel::Get().ToRestaurant();
  for (int i = 0; i < 20 && Session::Current().IsLoading; ++i) world.Step(1);
}

// Each chapter's diner on its first day, half built and full.
#define DINER(chapter)                                                         \
  SAMPLE(Diner##chapter##First) { BuildDiner(world, {chapter, 1, 1, 1, 25}); } \
  SAMPLE(Diner##chapter##Half) { BuildDiner(world, {chapter, 5, 3, 3, 200}); } \
  SAMPLE(Diner##chapter##Full) { BuildDiner(world, {chapter, 10, 5, 6, 800}); }
DINER(1)
DINER(2)
DINER(3)
DINER(4)
DINER(5)

// ---- with the menus ----

SAMPLE(DinerPage) { BuildDinerGame(world, {1, 10, 5, 6, 800}); }
SAMPLE(DinerPageHalf) { BuildDinerGame(world, {2, 5, 3, 3, 90, 3600}); }
// The others after a night: all is sold.
SAMPLE(DinerPageMorning1) { BuildDinerGame(world, {1, 1, 1, 1, 90, 40000}); }
SAMPLE(DinerPageMorning3) { BuildDinerGame(world, {3, 10, 5, 6, 90, 40000}); }
SAMPLE(DinerPageMorning4) { BuildDinerGame(world, {4, 7, 4, 5, 90, 40000}); }
SAMPLE(DinerPageMorning5) { BuildDinerGame(world, {5, 3, 2, 3, 90, 40000}); }

static void TapFacility(FacilityType type, int no) {
  OutGameStage& stage = *OutGameStage::Instance();
  if (FacilityObject* facility = stage.Facility.GetFacilityObject(type, no)) stage.News.facilityTapped(*facility);
}
SAMPLE(Kitchen) {
  BuildDinerGame(world, {1, 9, 4, 5, 400});
  TapFacility(FacilityType::Table, 6);
}
SAMPLE(KitchenLocked) {
  BuildDinerGame(world, {3, 5, 3, 4, 400});
  TapFacility(FacilityType::FirePit, 4);
}
SAMPLE(Dishes) {
  BuildDinerGame(world, {2, 3, 3, 3, 84});
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::Food_2007);
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::Food_2008);
  UserDataManager::UserRestaurantData.NewOpenFoodRecipeList = {CurrencyType::Food_2005};
  UIPopup_FoodList::Open();
}
SAMPLE(Dish) {
  BuildDinerGame(world, {2, 3, 3, 3, 84});
  UIPopup_FoodList::Open();
  UIPopup_FoodInfo::Open(CurrencyType::Food_2002);
}
SAMPLE(NewDishes) {
  BuildDinerGame(world, {1, 3, 3, 3, 84});
  using enum CurrencyType;
  UserDataManager::UserRestaurantData.NewOpenFoodRecipePopupList = {Food_1007, Food_1002, Food_1004, Food_1005};
  UIPopup_NewFood::Open();
}
