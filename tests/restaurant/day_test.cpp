// Runs the restaurant of each chapter for a day, with the whole game, while random actions of a player happen.
#include <map>

#include "foundation/runtime/session.h"
#include "playerdata/owned/hero_data.h"
#include "restaurant/restaurant_test.h"
#include "restaurant/room_effects.h"
#include "ui/screens/home/menu.h"

namespace {
// Plays a day of game time in one restaurant per chapter and checks that the player's total value
// changes only by what was given to him on the way. The test lets the world run in batches of
// frames, sometimes calls `DoRandomAction` before a batch, and calls `CheckProgress` after each
// one. `lastStates` remembers between the checks since when each guest and cook has been in his
// state, and `addedValue` collects the gifts for the final comparison.
struct RestaurantDayTest : RestaurantTest, testing::WithParamInterface<int> {
  // Sets `isAnybodyStuck` if a guest or cook has stayed in the same state for 40 minutes. Idle cooks may wait longer.
  void CheckProgress() {
    // With `mayStay`, the time is renewed at every check, so the waiting of an idle cook never
    // adds up. The limit of 2400 is 40 minutes in seconds of game time.
    const auto check = [this](const NPCController* npc, int state, bool mayStay) {
      auto& [lastState, changeTime] = lastStates[npc];
      if (lastState != state || mayStay) lastState = state, changeTime = world.time.game;
      if (world.time.game - changeTime > 2400) isAnybodyStuck = true;
    };
    for (const CustomerController* guest : Stage().Customer.Customers()) check(guest, int(guest->State), false);
    for (const auto& [slot, cook] : Stage().Staff.Staff())
      check(cook, int(cook->State), cook->State == StaffState::Wait);
  }
  void DoRandomAction() {
    Random& random = world.random;
    // The upper bound is exclusive, as the index into `types` below requires. So 0 to 6 are drawn,
    // and `default` stands for 6 only.
    switch (random.Int(0, 7)) {
      case 0: {
        std::vector<FacilityObject*> facilities = Stage().Facility.FacilityObjects();
        std::erase_if(facilities, [](const FacilityObject* facility) { return !facility->HasUpgrade(); });
        if (!facilities.empty()) Stage().Facility.UpgradeFacility(*random.Pick(facilities));
        return;
      }
      case 1:
        return UserDataManager::UserHeroData.SwapDeck(
            UserDataManager::UserHeroData.CurrentDeckNo, random.Int(1, 6),
            random.Chance(0.5f) ? CharacterType::Pirate : CharacterType::Monk);
      case 2: return UIOutGame::Instance()->SetMenu(random.Chance(0.5f) ? MenuType::Main : MenuType::Shop);
      case 3:
        for (FacilityObject* table : Stage().Facility.GetOpenFacilityObject(FacilityType::Table))
          if (table->Tip()) table->Tip()->GetMoney();
        return;
      case 4: {
        const auto& types = Table_Food::Instance()->GetIngredientIDList();
        // Measuring the total before and after the gift gives its worth without repeating any
        // prices here. The other actions add nothing to `addedValue`, so they must leave the total
        // unchanged.
        const BigInteger previousValue = GetTotalValue();
        ResourceData().AddCurrency(types[size_t(random.Int(0, int(types.size())))], random.Int(1, 200));
        addedValue += GetTotalValue() - previousValue;
        return;
      }
      case 5: return UserDataManager::SetRestaurantSpeedUpEndTime(TimeManager::GetCurrentTime(true) + 600);
      default: return Stage().Tap({random.Float(-5, 5), random.Float(-6, 5)});
    }
  }
  std::map<const NPCController*, std::pair<int, double>> lastStates;
  BigInteger addedValue;
  bool isAnybodyStuck = false;
};
}  // namespace

TEST_P(RestaurantDayTest, EarnsThePriceOfItsIngredientsAndNobodyGetsStuck) {
  world.random.Seed(uint64_t(GetParam()));
  BuildDinerGame(world, {GetParam(), 10, 1, 1, 50});
  SetClock(*TimeManager::Instance());
  UserDataManager::Instance()->SetEnableSave(false);  // saving would take two thirds of the time
  world.time.scale = 4;
  const BigInteger previousValue = GetTotalValue();
  const double endTime = world.time.game + TimeManager::Day;
  while (world.time.game < endTime && !isAnybodyStuck) {
    // One check follows 25 frames, and on average every twentieth batch begins with an action.
    if (world.random.Chance(0.05f)) DoRandomAction();
    for (int frame = 0; frame < 25; ++frame) world.PlayFrame(0.1);
    CheckProgress();
  }
  EXPECT_FALSE(isAnybodyStuck);
  world.PlayFor(5);  // gold that flies to its counter must arrive
  EXPECT_EQ(GetTotalValue(), previousValue + addedValue);
  // The comparison above would also hold if nothing were ever sold, so a minimum of gold is
  // needed, too.
  EXPECT_GT(ResourceData().GetCurrency(CurrencyType::Gold), 1000);
  EXPECT_EQ(Stage().Customer.CustomerCount(), 12);
  EXPECT_EQ(Stage().Staff.StaffCount(), 5);
  EXPECT_THAT(reports, testing::IsEmpty());
}
// The end of the range is exclusive: chapters 1 to 5 are played, and each number is also the
// random seed.
INSTANTIATE_TEST_SUITE_P(Chapters, RestaurantDayTest, testing::Range(1, 6));
