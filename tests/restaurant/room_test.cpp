// Guests, cooks and what they do with each other.
#include <map>
#include <set>

#include "engine/notebook.h"
#include "engine/view/figure.h"
#include "engine/view/visual.h"
#include "engine/world/path.h"
#include "foundation/runtime/session.h"
#include "media/sound_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/relic_manager.h"
#include "restaurant/diner.h"
#include "restaurant/overlays.h"
#include "restaurant/room_effects.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "tables/talent.h"

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
struct RoomTest : Diner {
  void TearDown() override { EXPECT_THAT(reports, IsEmpty()); }
  static FacilityObject& TableNo(int no) { return *Stage().Facility.GetFacilityObject(FacilityType::Table, no); }
  static FacilityObject& FirePitNo(int no) { return *Stage().Facility.GetFacilityObject(FacilityType::FirePit, no); }
  CustomerController* Guest(CustomerState state) {
    for (CustomerController* guest : Stage().Customer.Customers())
      if (guest->State == state) return guest;
    return nullptr;
  }
  StaffController* Cook(StaffState state) {
    for (const auto& [slot, cook] : Stage().Staff.Staff())
      if (cook->State == state) return cook;
    return nullptr;
  }
  // The only relic.
  void Wear(UpgradeAbilityType ability, float percent, const std::string& target = "") {
    if (!RelicManager::IsInstance()) world.Root().Add<RelicManager>();
    UserDataManager::SetLevel(2);  // which opens a place for it
    TableRelicItemData& relic = Table_Relic::Instance()->RelicInfo.front();
    relic.DefaultAbility = ability;
    relic.DefaultRate = percent;
    relic.DefaultTarget01 = target;
    UserRelicData& relics = UserDataManager::UserRelicData;
    relics.UserRelicInfoDictionary[1] = {1, relic.RealID, Tier::Normal, 1, 0};
    relics.SwapDeck(UserDataManager::UserHeroData.CurrentDeckNo, 1, 1);
    RelicManager::RefreshRelicAbility();
  }
  static int Sold() {
    return UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::SellDish)
        .ToInt();
  }
  static bool IsLine(const std::string& said, const std::string& family) {
    for (int no = 1; no <= 50; ++no)
      if (said == Translate(fmt::format("{}_{:03}", family, no))) return true;
    return false;
  }
};
}  // namespace

// ---- on their way ----

TEST_F(RoomTest, GuestsGoOnWhenItOpens) {
  Open({1, 10, 5, 6, 800});
  int walkers = 0;
  for (int visit = 0; visit < 20; ++visit) {
    ComeBack(60);
    PathGrid& grid = *Stage().Owner().Get<PathGrid>();
    std::map<const CustomerController*, float> left;
    const auto measure = [&](const CustomerController& guest) {
      Vec2 from = guest.Owner().WorldPosition();
      float sum = 0;
      for (const Vec2 corner : grid.FindPath(from, guest.Owner().Get<PathAgent>()->Path().back()))
        sum += (corner - from).Length(), from = corner;
      return sum;
    };
    for (const CustomerController* guest : Stage().Customer.Customers())
      if (guest->State == CustomerState::MoveToTable || guest->State == CustomerState::MoveToEntrance)
        left[guest] = measure(*guest), ++walkers;
    world.Frame(0.2);
    for (const auto& [guest, before] : left)
      if (!guest->Owner().Get<PathAgent>()->HasArrived()) {
        EXPECT_LT(measure(*guest), before);
      }
  }
  EXPECT_GT(walkers, 20);
}

// In wide windows the door is in sight.
TEST_F(RoomTest, NobodyTurnsIntoTheNextGuest) {
  Open({1, 10, 5, 6, 800});
  std::map<const CustomerController*, std::pair<int, int>> seen;  // who it was, and how well he was seen
  int others = 0;
  for (int frame = 0; frame < 60 * 60; ++frame) {
    world.Frame(1 / 60.);
    for (const CustomerController* guest : Stage().Customer.Customers()) {
      const std::pair now{guest->CustomerNo, int(guest->Owner().Get<Figure>()->tint.a)};
      const auto [before, isNew] = seen.try_emplace(guest, now);
      if (!isNew && before->second.first != now.first) {
        ++others;
        EXPECT_LT(before->second.second, 64);
        EXPECT_LT(now.second, 64);
      }
      before->second = now;
    }
  }
  EXPECT_GT(others, 5);
}

// ---- while the player was away ----

TEST_F(RoomTest, SellsOnceWhatWasCookedMeanwhile) {
  const struct {
    double away;
    int pits, tables, stock, sold;
    float secondsPerDish = 40;
  } cases[] = {
      {80, 2, 2, 100, 4}, {80, 2, 2, 100, 8, 20},  {10000, 2, 2, 2, 2},
      {0, 5, 6, 100, 0},  {-100000, 5, 6, 100, 0}, {365 * 86400., 5, 6, 5000, 5000},
  };
  for (const auto& [seconds, pits, tables, stock, sold, secondsPerDish] : cases) {
    SCOPED_TRACE(seconds);
    if (OutGameStage::IsInstance()) {
      Stage().Clear();
      Stage().Owner().Destroy();
      world.Frame(0.01);
      BuildDiner(world, {1, 10, pits, tables, stock});
    } else {
      Open({1, 10, pits, tables, stock});
    }
    GameConfigManager::Instance()->OfflineSecondsPerDish = secondsPerDish;
    const BigInteger before = Wealth();
    const BigInteger counted =
        UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::SellDish);
    ComeBack(seconds);
    EXPECT_EQ(Ingredients(), stock - sold);
    EXPECT_EQ(Wealth(), before);
    EXPECT_EQ(OnTables() > 0, sold > 0);
    EXPECT_EQ(UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::SellDish),
              counted + sold);
    ComeBack(0);
    EXPECT_EQ(Ingredients(), stock - sold);
    for (const FacilityObject* table : Stage().Facility.GetOpenFacilityObject(FacilityType::Table))
      EXPECT_EQ(table->Tip() != nullptr, Saved().GetTableGold(table->facilityNo) > 0) << "it can't be taken";
  }
}

TEST_F(RoomTest, SellsWhileTheComputerSleeps) {
  Open({1, 10, 2, 2, 100});
  world.Frame(0.01);
  const BigInteger before = Wealth();
  away += 10 * GameConfigManager::Instance()->OfflineSecondsPerDish;  // at two fires
  world.Frame(0.01);
  EXPECT_EQ(Ingredients(), 80);
  EXPECT_EQ(Wealth(), before);
}

TEST_F(RoomTest, LosesAndDoublesNothingWhenItIsKilled) {
  Open({1, 10, 3, 4, 300});
  const BigInteger before = Wealth();
  world.Step(11);  // until all is saved for the first time
  Random chance(5);
  while (kills < 25) {
    world.Step(chance.Float(0, 10));
    if (chance.Chance(0.4f) && TableNo(1).Tip()) TableNo(1).Tip()->GetMoney();
    world.Step(chance.Float(0, 20));
    Kill(chance.Float(-200, 300));
    ASSERT_EQ(Wealth(), before) << kills;
  }
  EXPECT_GT(Owned().GetRealCurrency(CurrencyType::Gold), 0);
  EXPECT_LT(Ingredients(), 250);
}

TEST_F(RoomTest, IsBusyWhenThePlayerComesBack) {
  for (int seed = 1; seed <= 30; ++seed) {
    world.random.Seed(uint64_t(seed));
    if (seed == 1)
      Open({1, 10, 1, 6, 500});
    else
      ComeBack(0);
    // Who waits for a dish has a cook.
    int waiting = 0, cooking = 0;
    for (const CustomerController* guest : Stage().Customer.Customers())
      waiting += guest->State == CustomerState::WaitFood;
    for (const auto& [slot, cook] : Stage().Staff.Staff()) cooking += cook->State == StaffState::MoveToCook;
    EXPECT_EQ(waiting, cooking);
  }
  // An empty pantry doesn't keep people from the tables.
  for (const CurrencyType type : Table_Food::Instance()->GetIngredientIDList()) Owned().ResetCurrency(type);
  for (int seed = 1; seed <= 10; ++seed) {
    world.random.Seed(uint64_t(seed));
    ComeBack(0);
    EXPECT_LE(std::ranges::count(Stage().Customer.Customers(), CustomerState::Entrance, &CustomerController::State), 3);
  }
}

// ---- orders ----

TEST_F(RoomTest, CooksEachDishOnceAndPaysForIt) {
  Open({1, 10, 2, 2, 9});
  const BigInteger before = Wealth();
  ASSERT_TRUE(StepUntil([&] { return Ingredients() == 0; }, 600));
  world.Step(120);
  EXPECT_EQ(Wealth(), before);
  EXPECT_EQ(OnTables(), before);
  EXPECT_EQ(Cook(StaffState::Cook), nullptr);
  for (const UserEventType deed : {UserEventType::CustomerVisit, UserEventType::FoodRevenue})
    EXPECT_GT(UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, deed), 0) << Name(deed);
  for (const char* dish : {"Dish1", "Dish2"}) EXPECT_FALSE(TableNo(1).Owner().Find(dish)->IsActive()) << dish;
  // Nobody is served any more: guests complain, leave and are followed by others.
  EXPECT_TRUE(Stage().Ingredient.IsSoldOut());
  std::set<int> looks;
  for (int i = 0; i < 60; ++i, world.Step(10))
    for (const CustomerController* guest : Stage().Customer.Customers()) looks.insert(guest->CustomerNo);
  EXPECT_GT(looks.size(), 4u);
  EXPECT_EQ(Stage().Customer.CustomerCount(), 4);
  EXPECT_EQ(OnTables(), before);
}

TEST_F(RoomTest, WorksTwiceAsFastWithTheSpeedUp) {
  SoundManager& sounds = world.Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::OutGame, {});
  Open({1, 10, 1, 1, 50});
  ASSERT_TRUE(StepUntil([&] { return Cook(StaffState::Cook); }, 60));
  const StaffController& cook = *Cook(StaffState::Cook);
  const auto progress = [&] {
    const float before = cook.WorkRatio();
    world.Step(0.5);
    return cook.WorkRatio() - before;
  };
  const float slow = progress();
  UserDataManager::SetRestaurantSpeedUpEndTime(TimeManager::GetCurrentTime(true) + 60);
  world.Frame(0.01);
  EXPECT_NEAR(progress(), slow * 2, 0.01);

  // The pan sizzles as long as it stands on the fire, also when the cook hurries from now on.
  EXPECT_EQ(sounds.Playing(SoundType::OutGame_Cooking), 1);
  ASSERT_TRUE(StepUntil([&] { return !Cook(StaffState::Cook); }, 60));
  EXPECT_EQ(sounds.Playing(SoundType::OutGame_Cooking), 0);
}

TEST_F(RoomTest, SurvivesIngredientsThatVanish) {
  Open({1, 10, 1, 1, 20});
  ASSERT_TRUE(StepUntil([&] { return Cook(StaffState::Cook); }, 60));
  for (const CurrencyType type : Table_Food::Instance()->GetIngredientIDList()) Owned().ResetCurrency(type);
  world.Step(120);  // what was ordered is served
  const BigInteger paid = OnTables();
  EXPECT_GT(paid, 0);
  world.Step(300);
  EXPECT_EQ(OnTables(), paid);
  EXPECT_TRUE(StepUntil([&] { return Cook(StaffState::Wait); }, 20));
}

TEST_F(RoomTest, RelicsHelp) {
  Open({1, 10, 2, 2, 100});
  // A walking guest hurries at once.
  ASSERT_TRUE(StepUntil([&] { return Guest(CustomerState::MoveToTable); }, 60));
  world.Frame(0.01);
  const PathAgent& legs = *Guest(CustomerState::MoveToTable)->Owner().Get<PathAgent>();
  const float speed = legs.speed;
  Wear(UpgradeAbilityType::OG_Customer_MoveSpeed, 50);
  world.Frame(0.01);
  EXPECT_NEAR(legs.speed, speed * 1.5f, 0.01);

  BigInteger before = Wealth();
  const BigInteger tips = OnTables();
  const int stock = Ingredients(), served = Sold();
  const auto revenue = [] {
    return UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0,
                                                                    UserEventType::RestaurantRevenue);
  };
  Wear(UpgradeAbilityType::OG_Customer_DoublePay, 100);
  ComeBack(10 * GameConfigManager::Instance()->OfflineSecondsPerDish);  // at two fires
  EXPECT_EQ(Ingredients(), stock - 20);
  EXPECT_EQ(Sold(), served + 20);
  EXPECT_EQ(Wealth(), before + (OnTables() - tips) / 2);
  const BigInteger earned = revenue();
  TableNo(1).Tip()->GetMoney();
  EXPECT_EQ(revenue(), earned);  // it counted when it was paid

  // Even if no dish needs an ingredient, they come to an end.
  before = Wealth();
  Wear(UpgradeAbilityType::OG_Staff_IngdFree, 100);
  ComeBack(TimeManager::Day);
  EXPECT_EQ(Ingredients(), 0);
  EXPECT_GT(Sold(), 300);
  EXPECT_GT(Wealth(), before);
}

TEST_F(RoomTest, RelicsHelpWhoIsAtWork) {
  using enum UpgradeAbilityType;
  Open({1, 10, 2, 2, 100});
  const GameConfigManager& config = *GameConfigManager::Instance();
  for (const bool isForCooks : {false, true}) {
    Wear(isForCooks ? OG_Staff_MoveSpeed : OG_Customer_MoveSpeed, 50);
    ComeBack(0);  // it is also for those who come later
    world.Frame(0.01);
    const auto speed = [](const NPCController* who) { return who->Owner().Get<PathAgent>()->speed; };
    EXPECT_FLOAT_EQ(speed(Stage().Customer.GetRandomCustomer()), config.DefaultCustomerSpeed * (isForCooks ? 1 : 1.5f));
    EXPECT_FLOAT_EQ(speed(Stage().Staff.GetRandomStaff()), config.DefaultStaffSpeed * (isForCooks ? 1.5f : 1));
  }
  Wear(OG_Staff_CookSpeed, 50);
  ComeBack(0);
  ASSERT_TRUE(StepUntil([&] { return Cook(StaffState::Cook); }, 60));
  EXPECT_FLOAT_EQ(Cook(StaffState::Cook)->WorkTime(), config.DefaultCookTime / 2);
  Wear(OG_Customer_EatSpeed, 50);
  ComeBack(0);
  ASSERT_TRUE(StepUntil([&] { return Guest(CustomerState::EatFood); }, 60));
  EXPECT_FLOAT_EQ(Guest(CustomerState::EatFood)->WorkTime(), config.DefaultEatTime / 2);

  const auto sell = [&](int dishes) {
    const int before = Sold();
    ASSERT_TRUE(StepUntil([&] { return Sold() >= before + dishes; }, 300));
  };
  Wear(OG_Customer_DoublePay, 100);
  const BigInteger wealth = Wealth(), paid = OnTables();
  sell(3);
  EXPECT_EQ((Wealth() - wealth) * 2, OnTables() - paid);
  Wear(OG_Staff_IngdFree, 100);
  const int ingredients = Ingredients();
  sell(3);
  EXPECT_EQ(Ingredients(), ingredients);
}

TEST_F(RoomTest, RelicsMakeDishesDearer) {
  using enum UpgradeAbilityType;
  Open({1, 10, 2, 2, 0});
  const Table_Food& table = *Table_Food::Instance();
  for (const TableFoodData& food : table.FoodData) {
    const Tier tier = table.GetIngredientData(food.ReqType)->Tier;
    Wear(OG_FoodPrice_All, 100);
    EXPECT_EQ(table.GetFoodPriceData(food.FoodID), food.Price * 2);
    Wear(OG_FoodPrice_Grade, 100, Name(tier));
    EXPECT_EQ(table.GetFoodPriceData(food.FoodID), food.Price * 2) << Name(food.FoodID) << " is " << Name(tier);
    if (tier == Tier::Legend) continue;
    Wear(OG_FoodPrice_Grade, 100, Name(Tier(int(tier) + 1)));
    EXPECT_EQ(table.GetFoodPriceData(food.FoodID), food.Price) << Name(food.FoodID);
  }
}

// ---- what the player does ----

TEST_F(RoomTest, GrowsWithItsPlaces) {
  Open({1, 2, 1, 1, 50});
  EXPECT_EQ(Stage().Customer.CustomerCount(), 2);
  EXPECT_TRUE(TableNo(2).HasUpgrade());
  EXPECT_FALSE(TableNo(3).OpenArea);
  EXPECT_FALSE(Stage().Owner().Find("Light2")->IsShown());
  Stage().Facility.UpgradeFacility(TableNo(2));
  Stage().Facility.UpgradeFacility(FirePitNo(2));
  EXPECT_EQ(Stage().Customer.CustomerCount(), 4);
  EXPECT_EQ(Stage().Staff.StaffCount(), 2);
  EXPECT_EQ(Saved().GetOpenFacilityLevel(FacilityType::Table, 2), 1);
  // Its lamp burns with it.
  EXPECT_TRUE(Stage().Owner().Find("Light2")->IsShown());
  // The next one can be seen, but its stage is not cleared; the first ones are as good as they get for now.
  EXPECT_TRUE(TableNo(3).OpenArea);
  for (FacilityObject* refused : {&TableNo(3), &TableNo(4), &TableNo(1), &FirePitNo(1)}) {
    EXPECT_FALSE(refused->HasUpgrade());
    const int level = refused->Lv;
    Stage().Facility.UpgradeFacility(*refused);
    EXPECT_EQ(refused->Lv, level);
  }
  EXPECT_EQ(Stage().Staff.StaffCount(), 2);
  // Only what can be had asks for a tap.
  Saved().OpenFacilityDictionary = {};
  ComeBack(0);
  int notices = 0;
  for (const FacilityObject* place : Stage().Facility.FacilityObjects())
    if (const Object* notice = place->Owner().Find("Notice")) {
      EXPECT_EQ(notice->IsActive(), place->HasUpgrade()) << place->Owner().Name();
      notices += notice->IsActive();
    }
  EXPECT_EQ(notices, 2);
}

// Newer tables may ask for more before a place can be built.
TEST_F(RoomTest, WhatStandsGoesOnGrowing) {
  Open({1, 10, 1, 1, 0});
  Table_Restaurant& table = *Table_Restaurant::Instance();
  for (TableRestaurantFacilityData& row : table.Restaurant_Table) row.ConditionNo = 6, row.ConditionLv = 1;
  table.Initialize();
  Saved().OpenFacilityDictionary = {};
  Saved().AddOpenFacilityList(FacilityType::Table, 1, 1);
  ComeBack(0);
  EXPECT_FALSE(TableNo(2).OpenArea);
  ASSERT_TRUE(TableNo(1).HasUpgrade());
  Stage().Facility.UpgradeFacility(TableNo(1));
  EXPECT_EQ(TableNo(1).Lv, 2);
}

TEST_F(RoomTest, FollowsTheDeck) {
  Open({1, 10, 5, 6, 100});
  UserHeroData& heroes = UserDataManager::UserHeroData;
  for (const int slot : {2, 4}) heroes.HeroDeckDictionary[heroes.CurrentDeckNo][slot] = CharacterType::None;
  ComeBack(0);
  EXPECT_EQ(Stage().Staff.StaffCount(), 3);
  world.Step(30);
  const StaffController& first = *Stage().Staff.Staff().at(1);
  const StaffState state = first.State;
  heroes.SwapDeck(heroes.CurrentDeckNo, 1, CharacterType::Pirate);
  heroes.SwapDeck(heroes.CurrentDeckNo, 4, CharacterType::Monk);
  EXPECT_EQ(first.CharacterType, CharacterType::Pirate);
  EXPECT_EQ(first.State, state);
  EXPECT_EQ(Stage().Staff.StaffCount(), 4);
}

TEST_F(RoomTest, KnowsWhatATapMeans) {
  Open({1, 10, 5, 6, 200});
  FacilityObject& table = TableNo(1);
  int places = 0, others = 0;
  const Subscription heard[] = {Stage().Events.facilityTapped.Listen([&](FacilityObject&) { ++places; }),
                                Stage().Events.elsewhereTapped.Listen([&] { ++others; })};
  const Vec2 middle = table.Owner().WorldPosition() + Vec2{0, 0.8f};
  Stage().Tap(middle);
  EXPECT_EQ(places, 1);
  // Money lies over the table: it is taken first, once.
  Saved().AddTableGold(1, 70);
  table.AddTip();
  const Vec2 tip = table.Tip()->Owner().WorldPosition() + Vec2{0, 0.2f};
  for (int i = 0; i < 2; ++i) Stage().Tap(tip);
  EXPECT_EQ(Owned().GetRealCurrency(CurrencyType::Gold), 70);
  EXPECT_EQ(table.Tip(), nullptr);
  EXPECT_EQ(places + others, 3);
  Stage().Events.isForRoom = [] { return false; };
  Stage().Tap(middle);
  EXPECT_EQ(places + others, 4);
}

TEST_F(RoomTest, WhatIsLeftDuringALessonIsSeenAfterIt) {
  Start();  // he has yet to learn it
  Saved().AddOpenFacilityList(FacilityType::Table, 1, 1);
  Enter();
  Session::Current().CurrentTutorial = TutorialType::Tutorial_Talent;
  Saved().AddTableGold(1, 70);
  TableNo(1).AddTip();
  world.Step(2);
  EXPECT_EQ(TableNo(1).Tip(), nullptr);  // he couldn't take it yet
  Session::Current().CurrentTutorial = TutorialType::None;
  world.Step(2);
  EXPECT_NE(TableNo(1).Tip(), nullptr);
}

TEST_F(RoomTest, ALongSumMovesItsBubbleAside) {
  Open({1, 10, 5, 6, 200});
  FacilityObject& table = TableNo(1);
  const auto side = [&](int gold) {
    Saved().AddTableGold(1, gold);
    table.AddTip();
    return table.Tip()->Owner().Find("Picture")->Position().x;
  };
  EXPECT_EQ(side(7), 0);
  const float two = side(30), five = side(4000);  // "37", "4.04k"
  EXPECT_LT(two, 0);
  EXPECT_FLOAT_EQ(five, two * 4);
  table.Tip()->GetMoney();
  EXPECT_EQ(side(7), 0);
}

TEST_F(RoomTest, GuestsLoseTheirTemperWhenPoked) {
  Open({1, 10, 1, 1, 0});
  ASSERT_TRUE(StepUntil([&] { return Guest(CustomerState::Order); }, 60));
  CustomerController& guest = *Guest(CustomerState::Order);
  const auto poke = [&] { return guest.SetSpeech(true, SpeechType::None), guest.Speech(); };
  world.Step(6);
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(IsLine(poke(), "Speech_SoldOut_Customer"));
  EXPECT_TRUE(IsLine(poke(), "Speech_Angry"));
  EXPECT_FALSE(guest.SetSpeech(false, SpeechType::None));
  world.Step(5.1);
  EXPECT_TRUE(guest.Speech().empty());
  EXPECT_TRUE(IsLine(poke(), "Speech_SoldOut_Customer"));
}

TEST_F(RoomTest, NobodyTalksOverOrAfterAnother) {
  Open({1, 10, 1, 1, 0});
  CustomerController &first = *Stage().Customer.Customers().at(0), &second = *Stage().Customer.Customers().at(1);
  for (const Vec2 way : {Vec2{2, 0}, {0, 2.35f}}) {  // in his row, and in the next one
    second.Owner().SetWorldPosition(first.Owner().WorldPosition() + way);
    first.Say("Hm.");
    EXPECT_EQ(second.SetSpeech(false, SpeechType::Eat), way.y > 0);
  }
  for (int i = 0; i < 200; ++i) {
    first.SetSpeech(true, SpeechType::None), second.SetSpeech(true, SpeechType::None);
    ASSERT_NE(first.Speech(), second.Speech());
  }
}

TEST_F(RoomTest, NobodySpeaksFromBeyondTheEdge) {
  Open({1, 10, 5, 6, 100});
  const float edge = Camera::All(world).front()->VisibleArea().max.x;
  int walking = 0;
  for (int frame = 0; frame < 6000; ++frame) {
    world.Frame(0.1);
    if (frame % 10 == 0) Stage().SetSpeech();
    for (const CustomerController* guest : Stage().Customer.Customers()) {
      if (guest->Speech().empty()) continue;
      walking += !guest->IsSitting();
      EXPECT_LT(guest->Owner().WorldPosition().x, edge + 0.5f);
    }
  }
  EXPECT_GT(walking, 50);
}

TEST_F(RoomTest, PeopleSayAnyLineThatTheTextsHold) {
  Table_Language* const texts = Table_Language::Instance();
  Table_Language few;
  few.Speech = {{"Hm_001"}, {"Hm_002"}, {"Hm_003"}, {"Hm_005"}};
  few.Initialize();
  std::set<std::string> said;
  for (int i = 0; i < 200; ++i) said.insert(PickLine("Hm_"));
  EXPECT_EQ(said, (std::set<std::string>{"Hm_001", "Hm_002", "Hm_003"}));
  if (texts) texts->Initialize();
}

// ---- rooms and data with faults ----

struct FaultyRoomTest : RoomTest, testing::WithParamInterface<const char*> {};

TEST_P(FaultyRoomTest, GoesOnWithWhatIsThere) {
  const std::string missing = GetParam();
  Open({1, 10, 3, 3, 30});
  Stage().Clear();
  Stage().Owner().Destroy();
  world.Frame(0.01);
  for (FacilityObject* place : Make("templates/restaurants/diner1", world.Root()).All<FacilityObject>(true))
    if (Name(place->facilityType) == missing)
      for (InteractObject* spot : place->Owner().All<InteractObject>(true)) spot->Owner().Destroy();
  world.Frame(0.01);
  const BigInteger before = Wealth();
  Stage().Begin(1);
  EXPECT_THAT(reports, Contains(HasSubstr("no place of the kind " + missing)));
  reports.clear();
  world.Step(300);
  EXPECT_EQ(Wealth(), before);
  EXPECT_EQ(OnTables() > 0, missing == "StaffWait");  // cooks need no corner
}
INSTANTIATE_TEST_SUITE_P(Places, FaultyRoomTest, testing::Values("Entrance", "Table", "FirePit", "StaffWait"),
                         [](const auto& place) { return place.param; });

TEST_F(RoomTest, GivesAwayWhatHasNoPrice) {
  Open({1, 10, 3, 3, 30});
  for (TableFoodData& food : Table_Food::Instance()->FoodData) food.Price = 0;
  ComeBack(0);
  EXPECT_THAT(reports, Contains("Food_1001 has no price: guests eat it for nothing"));
  reports.clear();
  EXPECT_TRUE(StepUntil([&] { return Ingredients() < 20; }, 300));
  EXPECT_EQ(TableNo(1).Tip(), nullptr);
}

TEST_F(RoomTest, AFewPercentMoreCountForCheapDishes) {
  Open({1, 10, 3, 3, 0});
  for (TableFoodData& food : Table_Food::Instance()->FoodData) food.Price = 3;
  EXPECT_EQ(OutGameCustomerController::RollPayment(CurrencyType::Food_1001, 5), 15);
  UserDataManager::AddTalentLv(TalentUpgradeType::FoodPrice, 10);
  BigInteger paid;
  for (int i = 0; i < 1000; ++i) paid += OutGameCustomerController::RollPayment(CurrencyType::Food_1001, 1);
  const float more = paid.ToFloat() / 3000,
              promised = float(Table_Talent::Instance()->GetTalentValue(TalentUpgradeType::FoodPrice, 10)) / 100;
  EXPECT_GT(promised, 1);
  EXPECT_NEAR(more, promised, 0.02);
}

// ---- what is seen ----

TEST_F(RoomTest, EveryPlaceCanBeWalkedTo) {
  Open({1, 10, 5, 6, 0});
  for (const int chapter : {1, 2, 3, 4, 5}) {
    if (chapter > 1) {
      Stage().Clear();
      Stage().Owner().Destroy();
      world.Frame(0.01);
      BuildDiner(world, {chapter, 10, 5, 6, 0});
    }
    world.Frame(0.01);
    PathGrid& grid = *Stage().Owner().Get<PathGrid>();
    const NPCController* people[] = {Stage().Customer.GetRandomCustomer(), Stage().Staff.GetRandomStaff()};
    for (const FacilityObject* place : Stage().Facility.FacilityObjects())
      for (const InteractObject* spot : place->Spots())
        for (const NPCController* who : people) {
          if (who->AsCustomer() && place->facilityType != FacilityType::Table) continue;
          const Vec2 wanted = spot->GetNPCPosition(*who);
          const std::vector<Vec2> way = grid.FindPath({7.6f, -5.3f}, wanted);
          ASSERT_FALSE(way.empty());
          EXPECT_LT((way.back() - wanted).Length(), 0.01)
              << chapter << place->Owner().Name() << spot->No << (who->AsCustomer() ? " guest" : " cook");
        }
  }
}

TEST_F(RoomTest, NobodyJumps) {
  Open({1, 10, 5, 6, 200});
  std::map<const NPCController*, Vec2> before;
  float farthest = 0;
  const auto look = [&](const NPCController& who) {
    const Vec2 now = who.Owner().WorldPosition();
    const auto [last, isNew] = before.try_emplace(&who, now);
    if (last->second.x < 6) farthest = std::max(farthest, (now - last->second).Length());  // the door can't be seen
    last->second = now;
  };
  for (int frame = 0; frame < 10000; ++frame) {
    world.Frame(0.02);
    for (const CustomerController* guest : Stage().Customer.Customers()) look(*guest);
    for (const auto& [slot, cook] : Stage().Staff.Staff()) look(*cook);
  }
  EXPECT_LT(farthest, 0.2);
}

TEST_F(RoomTest, SpeechStaysOnTheScreenAndOffFaces) {
  Open({1, 10, 1, 6, 0});
  ASSERT_TRUE(StepUntil([&] { return Guest(CustomerState::Order); }, 60));
  struct Bodies : Notebook {
    void DrawStretched(const Picture&, const Rect& area, const Matrix& place, const PaintStyle&) override {
      drawn.push_back({place.Point(area.min), place.Point(area.max)});
    }
    std::vector<Rect> drawn;  // the body, then its tail
  };
  CustomerController& guest = *Guest(CustomerState::Order);
  const Rect seen = Camera::All(world).front()->VisibleArea();
  constexpr float row = 2.35f, chin = 1, hair = 1.9f;  // above somebody's feet
  for (const Vec2 place : {Vec2{seen.min.x + 0.3f, 0}, {0, 4}, {seen.max.x - 0.3f, 0}}) {
    guest.Owner().SetWorldPosition(place);
    guest.SetSpeech(true, SpeechType::Normal);
    world.Frame(0.25);
    Bodies painter;
    guest.Owner().All<UIItem_Main_SpeechBubble>().front()->Draw(painter);
    ASSERT_EQ(painter.drawn.size(), 2u);
    EXPECT_GT(painter.drawn[0].min.x, seen.min.x);
    EXPECT_LT(painter.drawn[0].max.x, seen.max.x);
    EXPECT_NEAR(painter.drawn[1].Center().x, place.x, 0.01);
    const bool isAtTheWall = place.y == 4;  // above him are buttons
    EXPECT_LT(painter.drawn[0].max.y, place.y + chin + (isAtTheWall ? 0 : row));
    EXPECT_GT(painter.drawn[0].min.y, place.y + hair - (isAtTheWall ? row : 0));
  }
}

// Each bubble moves back as it gets older. Two of them never take turns in front.
TEST_F(RoomTest, TheLatestSpeechStaysInFront) {
  Open({1, 10, 2, 6, 0});
  ASSERT_TRUE(StepUntil([&] { return Stage().Customer.Customers().size() >= 2; }, 60));
  UIItem_Main_SpeechBubble* bubbles[2];
  for (size_t i = 0; i < 2; ++i) {
    CustomerController& guest = *Stage().Customer.Customers()[i];
    guest.Owner().SetWorldPosition({0, float(i)});
    guest.SetSpeech(true, SpeechType::Normal);
    bubbles[i] = guest.Owner().All<UIItem_Main_SpeechBubble>().front();
    world.Frame(0.15);
  }
  const int ahead = bubbles[1]->order - bubbles[0]->order;
  EXPECT_GE(ahead, 0);
  for (int frame = 0; frame < 100; ++frame) {
    world.Frame(0.02);
    ASSERT_EQ(bubbles[1]->order - bubbles[0]->order, ahead) << frame;
  }
}

TEST_F(RoomTest, FitsBetweenTheMenus) {
  Open({1, 10, 1, 1, 0});
  const Camera& camera = *Camera::All(world).front();
  const Rect before = camera.VisibleArea();
  Stage().field = {before.min.y, before.max.y};
  Stage().FitCamera(960, -960);
  EXPECT_EQ(camera.VisibleArea(), before);
  // What the menus cover is added; fitting again changes nothing.
  for (int i = 0; i < 2; ++i) Stage().FitCamera(860, -910);
  EXPECT_NEAR(camera.VisibleArea().max.y, before.max.y + 1, 0.01);
  EXPECT_NEAR(camera.VisibleArea().min.y, before.min.y - 0.5, 0.01);
}
