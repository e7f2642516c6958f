#include "samples/diner.h"

#include <fmt/format.h>

#include "foundation/function.h"
#include "foundation/session.h"
#include "foundation/time_manager.h"
#include "playerdata/hero_data.h"
#include "playerdata/resource_data.h"
#include "playerdata/restaurant_data.h"
#include "playerdata/user_data_manager.h"
#include "restaurant/out_game_stage.h"
#include "samples/sample.h"
#include "services/effect_manager.h"
#include "services/input_manager.h"
#include "tables/game_config_manager.h"
#include "tables/restaurant.h"
#include "tables/table_data_manager.h"

static void SetPlayer(const DinerPlayer& player) {
  using Data = UserDataManager;
  Data::isLessonMissing = +[](TutorialType) { return true; };
  for (int chapter = 1; chapter <= player.chapter; ++chapter)
    for (int stage = 1; stage <= (chapter < player.chapter ? 10 : player.stage); ++stage) Data::AddClearStage(chapter, stage);
  Data::SetSelectedChapterNo(player.chapter);
  Data::UserResourceData = {};
  Data::UserResourceData.Initialize();
  const std::vector<CurrencyType>& ingredients = Table_Food::Instance()->GetIngredientIDList(player.chapter);
  for (const CurrencyType food : Table_Food::Instance()->GetFoodIDList(player.chapter)) Data::UserResourceData.AddCurrency(food, 1);
  for (int i = 0; i < player.ingredients; ++i)
    Data::UserResourceData.AddCurrency(ingredients[size_t(i) % std::min<size_t>(4, ingredients.size())], 1);
  UserRestaurantData& saved = Data::UserRestaurantData = {};
  saved.Initialize();
  for (int no = 1; no <= player.tables; ++no) saved.AddOpenFacilityList(FacilityType::Table, no, 1);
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

// Each chapter's diner on its first day, half built and full.
#define DINER(chapter)                                                                   \
  SAMPLE(Diner##chapter##First) { BuildDiner(world, {chapter, 1, 1, 1, 25}); }              \
  SAMPLE(Diner##chapter##Half) { BuildDiner(world, {chapter, 5, 3, 3, 200}); }            \
  SAMPLE(Diner##chapter##Full) { BuildDiner(world, {chapter, 10, 5, 6, 800}); }
DINER(1)
DINER(2)
DINER(3)
DINER(4)
DINER(5)
