// The guests and cooks of the restaurant, its facilities, and sales while the player is away.
#include <map>
#include <set>

#include "engine/recording_painter.h"
#include "engine/view/figure.h"
#include "engine/view/visual.h"
#include "engine/world/path.h"
#include "foundation/runtime/session.h"
#include "media/sound_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/relic_manager.h"
#include "restaurant/overlays.h"
#include "restaurant/restaurant_test.h"
#include "restaurant/room_effects.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "tables/talent.h"

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
// Plays a simulated restaurant frame by frame and checks guests, cooks, facilities and offline
// sales. Tests usually build a room with Open, let time pass with PlayFrame, PlayFor or StepUntil,
// and use Reopen or KillAndRestart to continue from the player's data. Many compare GetTotalValue
// before and after: a dish turns an ingredient into gold on a table, so the sum stays equal unless
// a bonus applies. The helpers look up facilities and people by state at the moment of the call,
// so call them again once the room was rebuilt.
struct RestaurantRoomTest : RestaurantTest {
  // Runs after the test's body, but before the fixture's destructor closes the program. A test
  // that provokes a report on purpose must therefore clear `reports` itself.
  void TearDown() override { EXPECT_THAT(reports, IsEmpty()); }
  static FacilityObject& GetTable(int no) { return *Stage().Facility.GetFacilityObject(FacilityType::Table, no); }
  static FacilityObject& GetFirePit(int no) { return *Stage().Facility.GetFacilityObject(FacilityType::FirePit, no); }
  // Returns the first match in the list or null, so it can serve directly as a condition of
  // StepUntil. Wait for the state in that way before dereferencing the result.
  CustomerController* FindGuest(CustomerState state) {
    for (CustomerController* guest : Stage().Customer.Customers())
      if (guest->State == state) return guest;
    return nullptr;
  }
  StaffController* FindCook(StaffState state) {
    for (const auto& [slot, cook] : Stage().Staff.Staff())
      if (cook->State == state) return cook;
    return nullptr;
  }
  // Gives the player one relic with this ability.
  void EquipRelic(UpgradeAbilityType ability, float percent, const std::string& target = "") {
    // StartProgram doesn't add this manager. The check keeps a second call from adding another one
    // to the same world.
    if (!RelicManager::IsInstance()) world.Root().Add<RelicManager>();
    UserDataManager::SetLevel(Table_Relic::Instance()->GetUnlockRelicSlotLevel(1));
    // Changes the first row of the loaded relic table and always reuses entry 1 and slot 1. So a
    // second call replaces the previous ability instead of adding to it, and tests can try several
    // abilities one after the other.
    TableRelicItemData& relic = Table_Relic::Instance()->RelicInfo.front();
    relic.DefaultAbility = ability;
    relic.DefaultRate = percent;
    relic.DefaultTarget01 = target;
    UserRelicData& relics = UserDataManager::UserRelicData;
    relics.UserRelicInfoDictionary[1] = {1, relic.RealID, Tier::Normal, 1, 0};
    relics.SwapDeck(UserDataManager::UserHeroData.CurrentDeckNo, 1, 1);
    RelicManager::RefreshRelicAbility();
  }
  // The counter grows for as long as the player's data lives. Compare it with an earlier reading
  // to get the sales of a period.
  static int CountSoldDishes() {
    return UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::SellDish)
        .ToInt();
  }
  // Lines are picked at random, so a test can only check that the text belongs to a group. The
  // keys have three digits, from "_001" to "_050"; a line with a higher number wouldn't be
  // recognized.
  static bool IsLineOf(const std::string& text, const std::string& keyPrefix) {
    for (int no = 1; no <= 50; ++no)
      if (text == Translate(fmt::format("{}_{:03}", keyPrefix, no))) return true;
    return false;
  }
};
}  // namespace

// ---- walking ----

TEST_F(RestaurantRoomTest, GuestsContinueTheirWayWhenItOpens) {
  // The first number is the chapter. The last three are the fire pits, the tables and the stock of
  // ingredients.
  Open({1, 10, 5, 6, 800});
  int walkingGuests = 0;
  for (int run = 0; run < 20; ++run) {
    Reopen(60);
    PathGrid& grid = *Stage().Owner().Get<PathGrid>();
    std::map<const CustomerController*, float> remainingDistances;
    // Measures along the path, as the straight distance can grow while somebody walks around an
    // obstacle. The target is the last point of the agent's own path, which therefore mustn't be
    // empty.
    const auto measureRemainingDistance = [&](const CustomerController& guest) {
      Vec2 position = guest.Owner().WorldPosition();
      float distance = 0;
      for (const Vec2 corner : grid.FindPath(position, guest.Owner().Get<PathAgent>()->Path().back()))
        distance += (corner - position).Length(), position = corner;
      return distance;
    };
    for (const CustomerController* guest : Stage().Customer.Customers())
      if (guest->State == CustomerState::MoveToTable || guest->State == CustomerState::MoveToEntrance)
        remainingDistances[guest] = measureRemainingDistance(*guest), ++walkingGuests;
    world.PlayFrame(0.2);
    for (const auto& [guest, previousDistance] : remainingDistances)
      if (!guest->Owner().Get<PathAgent>()->HasArrived()) {
        // A guest who turned back or started again at the door would have a longer way than
        // before. Those who arrived during the frame are skipped, as they have no remaining way to
        // measure.
        EXPECT_LT(measureRemainingDistance(*guest), previousDistance);
      }
  }
  // Makes sure that the loop has compared something: on average, more than one walking guest per
  // run.
  EXPECT_GT(walkingGuests, 20);
}

// The door is visible in wide windows.
TEST_F(RestaurantRoomTest, AGuestIsOnlyReplacedWhileHeIsTransparent) {
  Open({1, 10, 5, 6, 800});
  std::map<const CustomerController*, std::pair<int, int>> lastStates;  // number and opacity of each guest
  int replacements = 0;
  for (int frame = 0; frame < 60 * 60; ++frame) {
    world.PlayFrame(1 / 60.);
    for (const CustomerController* guest : Stage().Customer.Customers()) {
      const std::pair state{guest->CustomerNo, int(guest->Owner().Get<Figure>()->tint.a)};
      // An existing entry isn't changed by try_emplace, so it still holds the state of the
      // previous frame until it is overwritten at the end of the loop.
      const auto [entry, isNew] = lastStates.try_emplace(guest, state);
      if (!isNew && entry->second.first != state.first) {
        ++replacements;
        // The same controller gets a new number when another guest takes its place. The change is
        // hidden only if the old guest was nearly transparent one frame before, and the new one
        // still is.
        EXPECT_LT(entry->second.second, 64);
        EXPECT_LT(state.second, 64);
      }
      entry->second = state;
    }
  }
  EXPECT_GT(replacements, 5);
}

// ---- while the player was away ----

TEST_F(RestaurantRoomTest, DishesAreSoldOnceForTheTimeOffline) {
  // Each fire pit sells one dish per `secondsPerDish`: 80 s / 40 s * 2 pits = 4 dishes, and 8
  // dishes at 20 s. The stock is the limit: 10000 s would be enough for 500 dishes, but 2
  // ingredients allow 2. No time, or a clock that was set back, sells nothing.
  const struct {
    double offlineSeconds;
    int firePits, tables, stock, soldDishes;
    float secondsPerDish = 40;
  } cases[] = {
      {80, 2, 2, 100, 4}, {80, 2, 2, 100, 8, 20},  {10000, 2, 2, 2, 2},
      {0, 5, 6, 100, 0},  {-100000, 5, 6, 100, 0}, {365 * 86400., 5, 6, 5000, 5000},
  };
  for (const auto& [offlineSeconds, firePits, tables, stock, soldDishes, secondsPerDish] : cases) {
    SCOPED_TRACE(offlineSeconds);
    // The first case starts the program. The later ones only replace the room, since StartProgram
    // would add the managers to the same world again. As in Reopen, a frame passes between the
    // destruction of the old room and the creation of the new one.
    if (OutGameStage::IsInstance()) {
      Stage().Clear();
      Stage().Owner().Destroy();
      world.PlayFrame(0.01);
      BuildDiner(world, {1, 10, firePits, tables, stock});
    } else {
      Open({1, 10, firePits, tables, stock});
    }
    // Must come after Open, which loads the configuration, and before Reopen, which sells the
    // dishes.
    GameConfigManager::Instance()->OfflineSecondsPerDish = secondsPerDish;
    const BigInteger previousValue = GetTotalValue();
    const BigInteger previousSales =
        UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::SellDish);
    Reopen(offlineSeconds);
    EXPECT_EQ(CountIngredients(), stock - soldDishes);
    EXPECT_EQ(GetTotalValue(), previousValue);
    // The cases without sales expect no gold at all, so they also depend on tables that are empty
    // again after the preceding cases.
    EXPECT_EQ(GetGoldOnTables() > 0, soldDishes > 0);
    EXPECT_EQ(UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, UserEventType::SellDish),
              previousSales + soldDishes);
    // Opening again without any time in between must not sell dishes for the same period a second
    // time.
    Reopen(0);
    EXPECT_EQ(CountIngredients(), stock - soldDishes);
    for (const FacilityObject* table : Stage().Facility.GetOpenFacilityObject(FacilityType::Table))
      EXPECT_EQ(table->Tip() != nullptr, RestaurantData().GetTableGold(table->facilityNo) > 0)
          << "the gold can't be collected";
  }
}

TEST_F(RestaurantRoomTest, DishesAreSoldWhileTheComputerSleeps) {
  Open({1, 10, 2, 2, 100});
  world.PlayFrame(0.01);
  const BigInteger previousValue = GetTotalValue();
  offlineTime += 10 * GameConfigManager::Instance()->OfflineSecondsPerDish;  // with two fire pits, 20 dishes are sold
  // The room isn't reopened here. The clock has jumped much further than the length of the frame,
  // and the running stage has to notice that by itself.
  world.PlayFrame(0.01);
  EXPECT_EQ(CountIngredients(), 80);
  EXPECT_EQ(GetTotalValue(), previousValue);
}

TEST_F(RestaurantRoomTest, NothingIsLostOrDoubledWhenTheProgramIsKilled) {
  Open({1, 10, 3, 4, 300});
  const BigInteger previousValue = GetTotalValue();
  world.PlayFor(11);  // until the first save is written
  // A separate generator with a fixed seed decides when the program is killed. So these times stay
  // the same, however many random numbers the world uses.
  Random random(5);
  while (killCount < 25) {
    world.PlayFor(random.Float(0, 10));
    // Collecting now and then moves gold from a table to the player, so that some kills happen
    // soon after such a transfer.
    if (random.Chance(0.4f) && GetTable(1).Tip()) GetTable(1).Tip()->GetMoney();
    world.PlayFor(random.Float(0, 20));
    // Negative values set the clock back. KillAndRestart adds the world's elapsed time to the
    // offset, because the new world counts from 0 again; without it, the clock would also lose the
    // time that was played.
    KillAndRestart(random.Float(-200, 300));
    // Compares with the value before the first kill, so small losses can't add up unnoticed over
    // the restarts. The first difference ends the test, as it would also make the later
    // comparisons fail.
    ASSERT_EQ(GetTotalValue(), previousValue) << killCount;
  }
  // These two checks prove that the test wasn't idle: gold was collected, and more than 50 of the
  // 300 ingredients were used.
  EXPECT_GT(ResourceData().GetRealCurrency(CurrencyType::Gold), 0);
  EXPECT_LT(CountIngredients(), 250);
}

TEST_F(RestaurantRoomTest, ItIsBusyWhenThePlayerReturns) {
  for (int seed = 1; seed <= 30; ++seed) {
    // The seed is set before the room opens, because the random distribution of people at the
    // opening is what varies here. No frame is played before they are counted.
    world.random.Seed(uint64_t(seed));
    if (seed == 1)
      Open({1, 10, 1, 6, 500});
    else
      Reopen(0);
    // Each guest who waits for a dish has a cook.
    int waiting = 0, cooking = 0;
    for (const CustomerController* guest : Stage().Customer.Customers())
      waiting += guest->State == CustomerState::WaitFood;
    for (const auto& [slot, cook] : Stage().Staff.Staff()) cooking += cook->State == StaffState::MoveToCook;
    EXPECT_EQ(waiting, cooking);
  }
  // Without ingredients, guests still sit at the tables.
  for (const CurrencyType type : Table_Food::Instance()->GetIngredientIDList()) ResourceData().ResetCurrency(type);
  for (int seed = 1; seed <= 10; ++seed) {
    world.random.Seed(uint64_t(seed));
    Reopen(0);
    // Most of the places are taken at once, so at most three guests may still be in the state in
    // which they come through the door.
    EXPECT_LE(std::ranges::count(Stage().Customer.Customers(), CustomerState::Entrance, &CustomerController::State), 3);
  }
}

// ---- orders ----

TEST_F(RestaurantRoomTest, EachDishIsCookedAndPaidOnce) {
  Open({1, 10, 2, 2, 9});
  const BigInteger previousValue = GetTotalValue();
  ASSERT_TRUE(StepUntil([&] { return CountIngredients() == 0; }, 600));
  // The last ingredient is gone before the last dish is paid. Two more minutes let the guests
  // receive it, eat and pay.
  world.PlayFor(120);
  EXPECT_EQ(GetTotalValue(), previousValue);
  // Nobody collects gold in this test, so the whole value of the nine ingredients must end up on
  // the tables.
  EXPECT_EQ(GetGoldOnTables(), previousValue);
  EXPECT_EQ(FindCook(StaffState::Cook), nullptr);
  for (const UserEventType event : {UserEventType::CustomerVisit, UserEventType::FoodRevenue})
    EXPECT_GT(UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, event), 0) << Name(event);
  for (const char* dish : {"Dish1", "Dish2"}) EXPECT_FALSE(GetTable(1).Owner().Find(dish)->IsActive()) << dish;
  // Without ingredients, guests lose patience and leave, and others come.
  EXPECT_TRUE(Stage().IngredientStock.IsSoldOut());
  std::set<int> customerNumbers;
  for (int i = 0; i < 60; ++i, world.PlayFor(10))
    for (const CustomerController* guest : Stage().Customer.Customers()) customerNumbers.insert(guest->CustomerNo);
  // There are four guests at a time. More than four different numbers within ten minutes show that
  // some have left and others have taken their places.
  EXPECT_GT(customerNumbers.size(), 4u);
  EXPECT_EQ(Stage().Customer.CustomerCount(), 4);
  EXPECT_EQ(GetGoldOnTables(), previousValue);
}

TEST_F(RestaurantRoomTest, WorkIsTwiceAsFastDuringASpeedUp) {
  SoundManager& sounds = world.Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::OutGame, {});
  Open({1, 10, 1, 1, 50});
  ASSERT_TRUE(StepUntil([&] { return FindCook(StaffState::Cook); }, 60));
  const StaffController& cook = *FindCook(StaffState::Cook);
  // Returns the share of the work that is done in half a second. Both measurements must fit into
  // the same dish, so they start as soon as a cook is found at work.
  const auto measureProgress = [&] {
    const float previousRatio = cook.WorkRatio();
    world.PlayFor(0.5);
    return cook.WorkRatio() - previousRatio;
  };
  const float normalProgress = measureProgress();
  UserDataManager::SetRestaurantSpeedUpEndTime(TimeManager::GetCurrentTime(true) + 60);
  // One frame lets the cook take over the new speed before the second measurement begins.
  world.PlayFrame(0.01);
  EXPECT_NEAR(measureProgress(), normalProgress * 2, 0.01);

  // The cooking sound ends with the work, also if the speed has changed.
  EXPECT_EQ(sounds.CountPlaying(SoundType::OutGame_Cooking), 1);
  ASSERT_TRUE(StepUntil([&] { return !FindCook(StaffState::Cook); }, 60));
  EXPECT_EQ(sounds.CountPlaying(SoundType::OutGame_Cooking), 0);
}

TEST_F(RestaurantRoomTest, OrderedDishesAreServedIfTheIngredientsDisappear) {
  Open({1, 10, 1, 1, 20});
  ASSERT_TRUE(StepUntil([&] { return FindCook(StaffState::Cook); }, 60));
  for (const CurrencyType type : Table_Food::Instance()->GetIngredientIDList()) ResourceData().ResetCurrency(type);
  world.PlayFor(120);  // the dishes that were already ordered are served
  const BigInteger paidGold = GetGoldOnTables();
  EXPECT_GT(paidGold, 0);
  world.PlayFor(300);
  EXPECT_EQ(GetGoldOnTables(), paidGold);
  EXPECT_TRUE(StepUntil([&] { return FindCook(StaffState::Wait); }, 20));
}

TEST_F(RestaurantRoomTest, RelicsImproveSpeedPaymentAndIngredients) {
  Open({1, 10, 2, 2, 100});
  // The speed of a walking guest changes at once.
  ASSERT_TRUE(StepUntil([&] { return FindGuest(CustomerState::MoveToTable); }, 60));
  world.PlayFrame(0.01);
  // The reference is kept while the relic is equipped, to show that a guest who is already on his
  // way becomes faster, and not just the next one.
  const PathAgent& pathAgent = *FindGuest(CustomerState::MoveToTable)->Owner().Get<PathAgent>();
  const float speed = pathAgent.speed;
  EquipRelic(UpgradeAbilityType::OG_Customer_MoveSpeed, 50);
  world.PlayFrame(0.01);
  EXPECT_NEAR(pathAgent.speed, speed * 1.5f, 0.01);

  BigInteger previousValue = GetTotalValue();
  const BigInteger previousTips = GetGoldOnTables();
  const int previousIngredients = CountIngredients(), previousSales = CountSoldDishes();
  const auto getRevenue = [] {
    return UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0,
                                                                    UserEventType::RestaurantRevenue);
  };
  EquipRelic(UpgradeAbilityType::OG_Customer_DoublePay, 100);
  Reopen(10 * GameConfigManager::Instance()->OfflineSecondsPerDish);  // with two fire pits, 20 dishes are sold
  EXPECT_EQ(CountIngredients(), previousIngredients - 20);
  EXPECT_EQ(CountSoldDishes(), previousSales + 20);
  // With double payment, half of the new gold is a bonus. If the 20 dishes cost 10 each, the
  // ingredients lose 200 of value and the tables gain 400, so the total grows by 200, which is 400
  // / 2.
  EXPECT_EQ(GetTotalValue(), previousValue + (GetGoldOnTables() - previousTips) / 2);
  const BigInteger previousRevenue = getRevenue();
  GetTable(1).Tip()->GetMoney();
  EXPECT_EQ(getRevenue(), previousRevenue);  // the revenue was already counted at the payment

  // With 100 %, no dish would use an ingredient. But the ratio is limited, so that the sales end.
  previousValue = GetTotalValue();
  EquipRelic(UpgradeAbilityType::OG_Staff_IngdFree, 100);
  Reopen(TimeManager::Day);
  EXPECT_EQ(CountIngredients(), 0);
  // The test began with 100 ingredients. More than 300 sold dishes are possible only if many of
  // them used none.
  EXPECT_GT(CountSoldDishes(), 300);
  EXPECT_GT(GetTotalValue(), previousValue);
}

TEST_F(RestaurantRoomTest, RelicsImproveTheWorkOfGuestsAndCooks) {
  using enum UpgradeAbilityType;
  Open({1, 10, 2, 2, 100});
  const GameConfigManager& config = *GameConfigManager::Instance();
  for (const bool isForCooks : {false, true}) {
    // Equipping the second relic removes the first ability. So each pass also checks that the
    // other group walks at its default speed.
    EquipRelic(isForCooks ? OG_Staff_MoveSpeed : OG_Customer_MoveSpeed, 50);
    Reopen(0);  // the ability also applies to guests and cooks who come later
    world.PlayFrame(0.01);
    const auto getSpeed = [](const NPCController* npc) { return npc->Owner().Get<PathAgent>()->speed; };
    EXPECT_FLOAT_EQ(getSpeed(Stage().Customer.GetRandomCustomer()),
                    config.DefaultCustomerSpeed * (isForCooks ? 1 : 1.5f));
    EXPECT_FLOAT_EQ(getSpeed(Stage().Staff.GetRandomStaff()), config.DefaultStaffSpeed * (isForCooks ? 1.5f : 1));
  }
  EquipRelic(OG_Staff_CookSpeed, 50);
  Reopen(0);
  ASSERT_TRUE(StepUntil([&] { return FindCook(StaffState::Cook); }, 60));
  // Here 50 % takes half of the time away, while for walking it multiplies the speed by 1.5. A
  // cook time of 8 s would become 4 s, not 5.3 s.
  EXPECT_FLOAT_EQ(FindCook(StaffState::Cook)->GetTotalWorkSeconds(), config.DefaultCookTime / 2);
  EquipRelic(OG_Customer_EatSpeed, 50);
  Reopen(0);
  ASSERT_TRUE(StepUntil([&] { return FindGuest(CustomerState::EatFood); }, 60));
  EXPECT_FLOAT_EQ(FindGuest(CustomerState::EatFood)->GetTotalWorkSeconds(), config.DefaultEatTime / 2);

  // A failed ASSERT leaves only this lambda, not the test, so the checks after a call still run.
  const auto waitForSales = [&](int dishes) {
    const int previousSales = CountSoldDishes();
    ASSERT_TRUE(StepUntil([&] { return CountSoldDishes() >= previousSales + dishes; }, 300));
  };
  EquipRelic(OG_Customer_DoublePay, 100);
  const BigInteger previousValue = GetTotalValue(), previousGold = GetGoldOnTables();
  waitForSales(3);
  // The same rule as for offline sales, now for guests in the open room: three dishes at 10 each
  // bring 60 gold and raise the total value by 30.
  EXPECT_EQ((GetTotalValue() - previousValue) * 2, GetGoldOnTables() - previousGold);
  EquipRelic(OG_Staff_IngdFree, 100);
  const int previousIngredients = CountIngredients();
  waitForSales(3);
  // While the room is open, 100 % really means that no ingredient is used, unlike the limited
  // ratio for the time offline.
  EXPECT_EQ(CountIngredients(), previousIngredients);
}

TEST_F(RestaurantRoomTest, RelicsRaiseThePricesOfDishes) {
  using enum UpgradeAbilityType;
  Open({1, 10, 2, 2, 0});
  const Table_Food& table = *Table_Food::Instance();
  for (const TableFoodData& food : table.FoodData) {
    // A dish has the tier of the ingredient that it requires.
    const Tier tier = table.GetIngredientData(food.ReqType)->Tier;
    EquipRelic(OG_FoodPrice_All, 100);
    EXPECT_EQ(table.GetFoodPriceData(food.FoodID), food.Price * 2);
    EquipRelic(OG_FoodPrice_Grade, 100, Name(tier));
    // Still twice the price, not three or four times, because this relic has replaced the one for
    // all dishes.
    EXPECT_EQ(table.GetFoodPriceData(food.FoodID), food.Price * 2) << Name(food.FoodID) << " is " << Name(tier);
    if (tier == Tier::Legend) continue;
    EquipRelic(OG_FoodPrice_Grade, 100, Name(Tier(int(tier) + 1)));
    EXPECT_EQ(table.GetFoodPriceData(food.FoodID), food.Price) << Name(food.FoodID);
  }
}

// ---- upgrades and taps ----

TEST_F(RestaurantRoomTest, AnUpgradeBringsGuestsAndCooks) {
  Open({1, 2, 1, 1, 50});
  EXPECT_EQ(Stage().Customer.CustomerCount(), 2);
  EXPECT_TRUE(GetTable(2).HasUpgrade());
  EXPECT_FALSE(GetTable(3).OpenArea);
  EXPECT_FALSE(Stage().Owner().Find("Light2")->IsShown());
  Stage().Facility.UpgradeFacility(GetTable(2));
  Stage().Facility.UpgradeFacility(GetFirePit(2));
  // Each table brings two guests: one table had 2, and two tables have 4. The second fire pit
  // brings the second cook.
  EXPECT_EQ(Stage().Customer.CustomerCount(), 4);
  EXPECT_EQ(Stage().Staff.StaffCount(), 2);
  EXPECT_EQ(RestaurantData().GetOpenFacilityLevel(FacilityType::Table, 2), 1);
  // The lamp above the table is a connected object.
  EXPECT_TRUE(Stage().Owner().Find("Light2")->IsShown());
  // The next table may be built, but its stage isn't cleared. The others have reached the highest available level.
  EXPECT_TRUE(GetTable(3).OpenArea);
  // UpgradeFacility must check by itself whether an upgrade is available. Calling it anyway must
  // leave the level and the number of cooks unchanged.
  for (FacilityObject* facility : {&GetTable(3), &GetTable(4), &GetTable(1), &GetFirePit(1)}) {
    EXPECT_FALSE(facility->HasUpgrade());
    const int level = facility->Lv;
    Stage().Facility.UpgradeFacility(*facility);
    EXPECT_EQ(facility->Lv, level);
  }
  EXPECT_EQ(Stage().Staff.StaffCount(), 2);
  // Only facilities with an available upgrade show their "Notice" object.
  RestaurantData().OpenFacilityDictionary = {};
  Reopen(0);
  int noticeCount = 0;
  for (const FacilityObject* facility : Stage().Facility.FacilityObjects())
    if (const Object* notice = facility->Owner().Find("Notice")) {
      EXPECT_EQ(notice->IsActive(), facility->HasUpgrade()) << facility->Owner().Name();
      noticeCount += notice->IsActive();
    }
  // The loop skips facilities without a "Notice" object, so the count also makes sure that it has
  // found some.
  EXPECT_EQ(noticeCount, 2);
}

// Later versions of the table may have stricter conditions for the first level.
TEST_F(RestaurantRoomTest, ABuiltFacilityCanBeUpgradedWhateverItsCondition) {
  Open({1, 10, 1, 1, 0});
  Table_Restaurant& table = *Table_Restaurant::Instance();
  // All rows get the same condition. Initialize must follow, so that the table works with the
  // changed rows.
  for (TableRestaurantFacilityData& row : table.Restaurant_Table) row.ConditionNo = 6, row.ConditionLv = 1;
  table.Initialize();
  RestaurantData().OpenFacilityDictionary = {};
  RestaurantData().AddOpenFacilityList(FacilityType::Table, 1, 1);
  Reopen(0);
  // The unbuilt table 2 shows that the condition is in force and not fulfilled. Table 1 is already
  // built, so its next level must stay available.
  EXPECT_FALSE(GetTable(2).OpenArea);
  ASSERT_TRUE(GetTable(1).HasUpgrade());
  Stage().Facility.UpgradeFacility(GetTable(1));
  EXPECT_EQ(GetTable(1).Lv, 2);
}

TEST_F(RestaurantRoomTest, TheCooksChangeWithTheDeck) {
  Open({1, 10, 5, 6, 100});
  UserHeroData& heroes = UserDataManager::UserHeroData;
  // Two of the five slots become empty, and three cooks remain. The number of fire pits is still
  // five.
  for (const int slot : {2, 4}) heroes.HeroDeckDictionary[heroes.CurrentDeckNo][slot] = CharacterType::None;
  Reopen(0);
  EXPECT_EQ(Stage().Staff.StaffCount(), 3);
  world.PlayFor(30);
  const StaffController& firstCook = *Stage().Staff.Staff().at(1);
  const StaffState state = firstCook.State;
  // A new hero in an occupied slot changes the look of the same cook, who goes on with his work. A
  // hero in the empty slot 4 brings another cook. Both happen at once, without a frame in between.
  heroes.SwapDeck(heroes.CurrentDeckNo, 1, CharacterType::Pirate);
  heroes.SwapDeck(heroes.CurrentDeckNo, 4, CharacterType::Monk);
  EXPECT_EQ(firstCook.CharacterType, CharacterType::Pirate);
  EXPECT_EQ(firstCook.State, state);
  EXPECT_EQ(Stage().Staff.StaffCount(), 4);
}

TEST_F(RestaurantRoomTest, ATapCollectsGoldBeforeItSelectsAFacility) {
  Open({1, 10, 5, 6, 200});
  FacilityObject& table = GetTable(1);
  int facilityTaps = 0, otherTaps = 0;
  const Subscription subscriptions[] = {Stage().Events.facilityTapped.Listen([&](FacilityObject&) { ++facilityTaps; }),
                                        Stage().Events.tappedOutsideFacilities.Listen([&] { ++otherTaps; })};
  const Vec2 tablePosition = table.Owner().WorldPosition() + Vec2{0, 0.8f};
  Stage().Tap(tablePosition);
  EXPECT_EQ(facilityTaps, 1);
  // The gold is in front of the table. So the first tap collects it, and doesn't select the table.
  RestaurantData().AddTableGold(1, 70);
  table.AddTip();
  const Vec2 goldPosition = table.Tip()->Owner().WorldPosition() + Vec2{0, 0.2f};
  for (int i = 0; i < 2; ++i) Stage().Tap(goldPosition);
  EXPECT_EQ(ResourceData().GetRealCurrency(CurrencyType::Gold), 70);
  EXPECT_EQ(table.Tip(), nullptr);
  // Three taps must give three events in total. The sum is used because it doesn't matter whether
  // the second tap at the place of the gold hits the table or the floor.
  EXPECT_EQ(facilityTaps + otherTaps, 3);
  Stage().Events.canRestaurantHandleTaps = [] { return false; };
  Stage().Tap(tablePosition);
  EXPECT_EQ(facilityTaps + otherTaps, 4);
}

TEST_F(RestaurantRoomTest, GoldIsShownAfterATutorialHasEnded) {
  StartProgram();  // a new player, who hasn't done the tutorial about tips
  RestaurantData().AddOpenFacilityList(FacilityType::Table, 1, 1);
  OpenRestaurant();
  Session::Current().CurrentTutorial = TutorialType::Tutorial_Talent;
  RestaurantData().AddTableGold(1, 70);
  GetTable(1).AddTip();
  world.PlayFor(2);
  EXPECT_EQ(GetTable(1).Tip(), nullptr);  // the player can't collect it during another tutorial
  Session::Current().CurrentTutorial = TutorialType::None;
  // AddTip isn't called again. The gold that was held back must appear by itself once the tutorial
  // is over.
  world.PlayFor(2);
  EXPECT_NE(GetTable(1).Tip(), nullptr);
}

TEST_F(RestaurantRoomTest, ALongAmountMovesItsPictureToTheLeft) {
  Open({1, 10, 5, 6, 200});
  FacilityObject& table = GetTable(1);
  // The gold on the table adds up over the calls: 7, then 7 + 30 = 37, then 37 + 4000 = 4037.
  const auto addGoldAndGetX = [&](int gold) {
    RestaurantData().AddTableGold(1, gold);
    table.AddTip();
    return table.Tip()->Owner().Find("Picture")->Position().x;
  };
  EXPECT_EQ(addGoldAndGetX(7), 0);
  const float twoDigitsX = addGoldAndGetX(30), fiveLettersX = addGoldAndGetX(4000);  // the texts are "37" and "4.04k"
  EXPECT_LT(twoDigitsX, 0);
  // The picture moves by the same step for each letter after the first: one step for "37", and
  // four for "4.04k".
  EXPECT_FLOAT_EQ(fiveLettersX, twoDigitsX * 4);
  table.Tip()->GetMoney();
  EXPECT_EQ(addGoldAndGetX(7), 0);
}

TEST_F(RestaurantRoomTest, AGuestGetsAngryAfterSeveralTaps) {
  Open({1, 10, 1, 1, 0});
  ASSERT_TRUE(StepUntil([&] { return FindGuest(CustomerState::Order); }, 60));
  CustomerController& guest = *FindGuest(CustomerState::Order);
  // Passing true stands for a tap by the player. The comma operator then returns the text that the
  // guest shows.
  const auto tapAndGetSpeech = [&] { return guest.SetSpeech(true, SpeechType::None), guest.Speech(); };
  world.PlayFor(6);
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(IsLineOf(tapAndGetSpeech(), "Speech_SoldOut_Customer"));
  EXPECT_TRUE(IsLineOf(tapAndGetSpeech(), "Speech_Angry"));
  // While he is angry, speech that wasn't caused by a tap is refused. After about five seconds the
  // bubble is gone, and the taps are counted from the beginning.
  EXPECT_FALSE(guest.SetSpeech(false, SpeechType::None));
  world.PlayFor(5.1);
  EXPECT_TRUE(guest.Speech().empty());
  EXPECT_TRUE(IsLineOf(tapAndGetSpeech(), "Speech_SoldOut_Customer"));
}

TEST_F(RestaurantRoomTest, CooksReportOfflineSalesWhenThePlayerSeesThem) {
  Open({1, 10, 2, 2, 100});
  Stage().OfflineSales = 1272;
  for (const bool isPageOpen : {true, false}) {
    // `isPageOpen` is captured by value, because the function stays in Events after this pass of
    // the loop. The open page comes first, to show that the number is kept until it can be
    // reported.
    Stage().Events.canRestaurantHandleTaps = [isPageOpen] { return !isPageOpen; };
    Stage().SetSpeech();
    EXPECT_EQ(Stage().OfflineSales, isPageOpen ? 1272 : 0);
  }
}

TEST_F(RestaurantRoomTest, SpeechBubblesNeitherOverlapNorRepeatEachOther) {
  Open({1, 10, 1, 1, 0});
  CustomerController &first = *Stage().Customer.Customers().at(0), &second = *Stage().Customer.Customers().at(1);
  for (const Vec2 offset : {Vec2{2, 0}, {0, 2.35f}}) {  // in the same row, and in the next one
    second.Owner().SetWorldPosition(first.Owner().WorldPosition() + offset);
    first.Say("Hm.");
    // In the same row, the second guest must stay silent next to the bubble of the first. One row
    // higher, there is enough room for both.
    EXPECT_EQ(second.SetSpeech(false, SpeechType::Eat), offset.y > 0);
  }
  for (int i = 0; i < 200; ++i) {
    first.SetSpeech(true, SpeechType::None), second.SetSpeech(true, SpeechType::None);
    ASSERT_NE(first.Speech(), second.Speech());
  }
}

TEST_F(RestaurantRoomTest, NobodySpeaksOutsideOfTheScreen) {
  Open({1, 10, 5, 6, 100});
  const float rightEdge = Camera::All(world).front()->VisibleArea().max.x;
  int speechesWhileWalking = 0;
  for (int frame = 0; frame < 6000; ++frame) {
    world.PlayFrame(0.1);
    if (frame % 10 == 0) Stage().SetSpeech();
    for (const CustomerController* guest : Stage().Customer.Customers()) {
      if (guest->Speech().empty()) continue;
      // Counts guests per frame, not separate speeches. It shows that people were also heard while
      // walking, when they can come near the edge.
      speechesWhileWalking += !guest->IsSitting();
      EXPECT_LT(guest->Owner().WorldPosition().x, rightEdge + 0.5f);
    }
  }
  EXPECT_GT(speechesWhileWalking, 50);
}

TEST_F(RestaurantRoomTest, APersonSaysARandomLineOfTheTable) {
  Table_Language* const originalTexts = Table_Language::Instance();
  Table_Language fewTexts;
  // Number 004 is missing on purpose. Lines are counted up to the first gap, so "Hm_005" must
  // never be picked. With 200 picks, it is practically impossible that one of the other three
  // doesn't occur.
  fewTexts.Speech = {{"Hm_001"}, {"Hm_002"}, {"Hm_003"}, {"Hm_005"}};
  fewTexts.Initialize();
  std::set<std::string> pickedKeys;
  for (int i = 0; i < 200; ++i) pickedKeys.insert(PickSpeechKey("Hm_"));
  EXPECT_EQ(pickedKeys, (std::set<std::string>{"Hm_001", "Hm_002", "Hm_003"}));
  // Makes the loaded table the current one again before `fewTexts` goes out of scope. This test
  // opens no restaurant, so there may be no such table.
  if (originalTexts) originalTexts->Initialize();
}

// ---- incomplete rooms and data ----

struct IncompleteRoomTest : RestaurantRoomTest, testing::WithParamInterface<const char*> {};

TEST_P(IncompleteRoomTest, StillWorksWithItsOtherFacilities) {
  const std::string missingType = GetParam();
  Open({1, 10, 3, 3, 30});
  // Does the steps of Reopen by hand, because the spots must be removed after the room is created,
  // but before Begin looks for them.
  Stage().Clear();
  Stage().Owner().Destroy();
  world.PlayFrame(0.01);
  for (FacilityObject* facility :
       CreateObject("templates/restaurants/diner1", world.Root()).GetAllInTree<FacilityObject>(includeHidden))
    if (Name(facility->facilityType) == missingType)
      for (InteractObject* spot : facility->Owner().GetAllInTree<InteractObject>(includeHidden))
        spot->Owner().Destroy();
  world.PlayFrame(0.01);
  const BigInteger previousValue = GetTotalValue();
  Stage().Begin(1);
  EXPECT_THAT(reports, Contains(HasSubstr("no facility of the type " + missingType)));
  // Clears the expected report, so that TearDown finds only those that come up while the
  // incomplete room is running.
  reports.clear();
  world.PlayFor(300);
  EXPECT_EQ(GetTotalValue(), previousValue);
  // Without an entrance, tables or fire pits nothing is sold, but the player also loses no
  // ingredients.
  EXPECT_EQ(GetGoldOnTables() > 0, missingType == "StaffWait");  // cooks can work without a waiting area
}
INSTANTIATE_TEST_SUITE_P(Places, IncompleteRoomTest, testing::Values("Entrance", "Table", "FirePit", "StaffWait"),
                         [](const auto& facility) { return facility.param; });

TEST_F(RestaurantRoomTest, ADishWithoutAPriceIsFreeAndReported) {
  Open({1, 10, 3, 3, 30});
  for (TableFoodData& food : Table_Food::Instance()->FoodData) food.Price = 0;
  Reopen(0);
  EXPECT_THAT(reports, Contains("The dish Food_1001 has no price, so guests don't pay for it"));
  reports.clear();
  // Fewer than 20 of the 30 ingredients means that over ten dishes were made, so a missing tip
  // isn't just a matter of too little time.
  EXPECT_TRUE(StepUntil([&] { return CountIngredients() < 20; }, 300));
  EXPECT_EQ(GetTable(1).Tip(), nullptr);
}

TEST_F(RestaurantRoomTest, ASmallBonusAlsoRaisesThePaymentForCheapDishes) {
  Open({1, 10, 3, 3, 0});
  for (TableFoodData& food : Table_Food::Instance()->FoodData) food.Price = 3;
  EXPECT_EQ(OutGameCustomerController::GetRandomlyRoundedPayment(CurrencyType::Food_1001, 5), 15);
  UserDataManager::AddTalentLv(TalentUpgradeType::FoodPrice, 10);
  BigInteger payment;
  for (int i = 0; i < 1000; ++i)
    payment += OutGameCustomerController::GetRandomlyRoundedPayment(CurrencyType::Food_1001, 1);
  // The price of 3 is too low for a small bonus to give a whole coin each time. With a factor of
  // 1.1, a dish would cost 3.3, so guests pay 3 or sometimes 4, and the average is right. 1000
  // dishes without a bonus would bring 3000.
  const float actualFactor = payment.ToFloat() / 3000,
              expectedFactor = float(Table_Talent::Instance()->GetTalentValue(TalentUpgradeType::FoodPrice, 10)) / 100;
  EXPECT_GT(expectedFactor, 1);
  EXPECT_NEAR(actualFactor, expectedFactor, 0.02);
}

// ---- positions, speech bubbles and camera ----

TEST_F(RestaurantRoomTest, EverySpotCanBeReached) {
  Open({1, 10, 5, 6, 0});
  for (const int chapter : {1, 2, 3, 4, 5}) {
    if (chapter > 1) {
      Stage().Clear();
      Stage().Owner().Destroy();
      world.PlayFrame(0.01);
      BuildDiner(world, {chapter, 10, 5, 6, 0});
    }
    world.PlayFrame(0.01);
    PathGrid& grid = *Stage().Owner().Get<PathGrid>();
    const NPCController* people[] = {Stage().Customer.GetRandomCustomer(), Stage().Staff.GetRandomStaff()};
    for (const FacilityObject* facility : Stage().Facility.FacilityObjects())
      for (const InteractObject* spot : facility->Spots())
        for (const NPCController* npc : people) {
          // Guests only use the spots of tables, while cooks are checked with all facilities.
          if (npc->AsCustomer() && facility->facilityType != FacilityType::Table) continue;
          const Vec2 spotPosition = spot->GetNPCPosition(*npc);
          const std::vector<Vec2> path = grid.FindPath({7.6f, -5.3f}, spotPosition);
          ASSERT_FALSE(path.empty());
          // A path may end near its target instead of at it, so its last point is compared with
          // the spot. The ASSERT above is needed because an empty path has no last point.
          EXPECT_LT((path.back() - spotPosition).Length(), 0.01)
              << chapter << facility->Owner().Name() << spot->No << (npc->AsCustomer() ? " guest" : " cook");
        }
  }
}

TEST_F(RestaurantRoomTest, NobodyMovesSuddenly) {
  Open({1, 10, 5, 6, 200});
  std::map<const NPCController*, Vec2> lastPositions;
  float maxStep = 0;
  // The previous position decides whether a step counts. So a guest who is moved while he is at
  // the door is ignored, but a jump from within the room to the door is noticed.
  const auto checkStep = [&](const NPCController& npc) {
    const Vec2 position = npc.Owner().WorldPosition();
    const auto [entry, isNew] = lastPositions.try_emplace(&npc, position);
    // The door is outside of the screen.
    if (entry->second.x < 6) maxStep = std::max(maxStep, (position - entry->second).Length());
    entry->second = position;
  };
  for (int frame = 0; frame < 10000; ++frame) {
    world.PlayFrame(0.02);
    for (const CustomerController* guest : Stage().Customer.Customers()) checkStep(*guest);
    for (const auto& [slot, cook] : Stage().Staff.Staff()) checkStep(*cook);
  }
  // In a frame of 0.02 s, this limit is a speed of 10 units per second.
  EXPECT_LT(maxStep, 0.2);
}

TEST_F(RestaurantRoomTest, ASpeechBubbleStaysOnTheScreenAndCoversNoFaces) {
  Open({1, 10, 1, 6, 0});
  ASSERT_TRUE(StepUntil([&] { return FindGuest(CustomerState::Order); }, 60));
  // Catches the stretched pictures, of which the bubble has two, and stores their corners after
  // the transformation, so that they can be compared with the positions of people and the visible
  // area.
  struct BubblePainter : RecordingPainter {
    void DrawStretched(const Picture&, const Rect& area, const Matrix& transform, const PaintStyle&) override {
      areas.push_back({transform.TransformPoint(area.min), transform.TransformPoint(area.max)});
    }
    std::vector<Rect> areas;  // first the area of the bubble, then that of its tail
  };
  CustomerController& guest = *FindGuest(CustomerState::Order);
  const Rect visibleArea = Camera::All(world).front()->VisibleArea();
  constexpr float rowDistance = 2.35f, chinHeight = 1, headHeight = 1.9f;  // above a person's position
  for (const Vec2 position : {Vec2{visibleArea.min.x + 0.3f, 0}, {0, 4}, {visibleArea.max.x - 0.3f, 0}}) {
    guest.Owner().SetWorldPosition(position);
    guest.SetSpeech(true, SpeechType::Normal);
    world.PlayFrame(0.25);
    BubblePainter painter;
    guest.Owner().GetAllInTree<UIItem_Main_SpeechBubble>().front()->Draw(painter);
    ASSERT_EQ(painter.areas.size(), 2u);
    EXPECT_GT(painter.areas[0].min.x, visibleArea.min.x);
    EXPECT_LT(painter.areas[0].max.x, visibleArea.max.x);
    // Near the edges the bubble is shifted to stay on the screen, but its tail must still point at
    // the speaker.
    EXPECT_NEAR(painter.areas[1].Center().x, position.x, 0.01);
    const bool isBelowButtons = position.y == 4;  // the menu's buttons are above him
    // Normally the bubble is above the speaker's head and below the chin of a person one row
    // higher: between 1.9 and 2.35 + 1 = 3.35 above his position. Under the buttons it is below
    // his own chin and above the heads of the row in front of him: between 1.9 - 2.35 = -0.45 and
    // 1.
    EXPECT_LT(painter.areas[0].max.y, position.y + chinHeight + (isBelowButtons ? 0 : rowDistance));
    EXPECT_GT(painter.areas[0].min.y, position.y + headHeight - (isBelowButtons ? rowDistance : 0));
  }
}

// The order of bubbles changes with their age. Their relative order must stay the same.
TEST_F(RestaurantRoomTest, TheNewestSpeechBubbleStaysInFront) {
  Open({1, 10, 2, 6, 0});
  ASSERT_TRUE(StepUntil([&] { return Stage().Customer.Customers().size() >= 2; }, 60));
  UIItem_Main_SpeechBubble* bubbles[2];
  for (size_t i = 0; i < 2; ++i) {
    CustomerController& guest = *Stage().Customer.Customers()[i];
    guest.Owner().SetWorldPosition({0, float(i)});
    guest.SetSpeech(true, SpeechType::Normal);
    bubbles[i] = guest.Owner().GetAllInTree<UIItem_Main_SpeechBubble>().front();
    world.PlayFrame(0.15);
  }
  // The second bubble is 0.15 s newer, so it mustn't be behind the first. The difference is then
  // compared for two seconds, while both bubbles age.
  const int orderDifference = bubbles[1]->order - bubbles[0]->order;
  EXPECT_GE(orderDifference, 0);
  for (int frame = 0; frame < 100; ++frame) {
    world.PlayFrame(0.02);
    ASSERT_EQ(bubbles[1]->order - bubbles[0]->order, orderDifference) << frame;
  }
}

TEST_F(RestaurantRoomTest, TheCameraShowsTheRoomBetweenTheMenus) {
  Open({1, 10, 1, 1, 0});
  const Camera& camera = *Camera::All(world).front();
  const Rect originalArea = camera.VisibleArea();
  // Declares the area that is visible now as the room, so that menus which cover nothing, with
  // edges at 960 and -960, leave the camera as it is.
  Stage().roomBottomAndTop = {originalArea.min.y, originalArea.max.y};
  Stage().FitCamera(960, -960);
  EXPECT_EQ(camera.VisibleArea(), originalArea);
  // The visible area grows by as much as the menus cover. A second call changes nothing.
  for (int i = 0; i < 2; ++i) Stage().FitCamera(860, -910);
  // 100 units of the menus are 1 unit of the room here: the upper edge moved from 960 to 860,
  // which adds 1 at the top, and the lower one from -960 to -910, which adds 0.5 at the bottom.
  EXPECT_NEAR(camera.VisibleArea().max.y, originalArea.max.y + 1, 0.01);
  EXPECT_NEAR(camera.VisibleArea().min.y, originalArea.min.y - 0.5, 0.01);
}
