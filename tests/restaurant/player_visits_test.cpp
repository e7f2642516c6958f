// Two weeks of a player who opens the game three times a day, and wins two battles in the morning and one at noon.
#include "restaurant/customer.h"
#include "restaurant/restaurant_test.h"
#include "tables/stage.h"

namespace {
struct PlayerVisitsTest : RestaurantTest {
  // Runs the restaurant, and returns the longest time in seconds in which nobody on a phone's screen moved.
  double RunAndMeasureStandstill(double seconds) {
    double maxStandstill = 0, standstill = 0;
    std::map<const NPCController*, Vec2> positions;
    const auto hasMoved = [&](const NPCController& npc) {
      const Vec2 now = npc.Owner().WorldPosition();
      return std::exchange(positions[&npc], now) != now && std::abs(now.x) < 5;
    };
    cookingTime = 0;
    for (double time = 0; time < seconds; time += 0.1) {
      world.PlayFrame(0.1);
      bool hasAnybodyMoved = false, isCooking = false;
      for (const CustomerController* guest : Stage().Customer.Customers()) hasAnybodyMoved |= hasMoved(*guest);
      for (const auto& [slot, cook] : Stage().Staff.Staff()) {
        hasAnybodyMoved |= hasMoved(*cook);
        isCooking |= cook->State == StaffState::Cook;
      }
      standstill = hasAnybodyMoved ? 0 : standstill + 0.1;
      maxStandstill = std::max(maxStandstill, standstill);
      cookingTime += isCooking ? 0.1 : 0;
    }
    return maxStandstill;
  }
  // Wins the next stage, and returns to the restaurant with the stage's ingredients and their recipes.
  void WinStage() {
    ++wonStages;
    const int chapter = (wonStages - 1) / 10 + 1;
    UserDataManager::AddClearStage(chapter, (wonStages - 1) % 10 + 1);
    UserDataManager::SetSelectedChapterNo(chapter);
    Reopen(180);
    const InGameStageDropInfoData& drops = *Table_InGameStage::Instance()->GetStageDropInfoData(wonStages);
    for (const CurrencyType type :
         {drops.DropItemID_01, drops.DropItemID_02, drops.DropItemID_03, drops.DropItemID_04}) {
      if (type == CurrencyType::None) continue;
      ResourceData().AddCurrency(type, drops.GetDropCount(type));
      if (ResourceData().GetCurrency(Function::GetFood(type)) == 0)
        ResourceData().AddCurrency(Function::GetFood(type), 1);
    }
  }
  int BuildAll() {
    int upgradeCount = 0;
    for (bool isDone = false; !isDone;) {
      isDone = true;
      for (FacilityObject* facility : Stage().Facility.FacilityObjects())
        if (facility->HasUpgrade()) Stage().Facility.UpgradeFacility(*facility), ++upgradeCount, isDone = false;
    }
    return upgradeCount;
  }
  int wonStages = 0;
  double cookingTime = 0;  // seconds
};
}  // namespace

TEST_F(PlayerVisitsTest, AlwaysShowMovingPeople) {
  constexpr double maxStandstill = 10;
  Open({1, 0, 1, 1, 0});
  for (const CurrencyType food : Table_Food::Instance()->GetFoodIDList(1)) ResourceData().ResetCurrency(food);
  for (int visit = 0; visit < 42; ++visit) {
    SCOPED_TRACE(visit);
    if (visit > 0) {
      Reopen(TimeManager::Hour * (visit % 3 == 0 ? 11 : 6));
      EXPECT_EQ(CountIngredients(), 0);  // the dishes were sold while the player was away
      const BigInteger previousValue = GetTotalValue();
      for (const CustomerController* guest : Stage().Customer.Customers())
        EXPECT_TRUE(guest->State != CustomerState::EatFood && guest->State != CustomerState::WaitFood);
      EXPECT_LE(RunAndMeasureStandstill(180), maxStandstill);
      EXPECT_EQ(cookingTime, 0);
      EXPECT_EQ(GetTotalValue(), previousValue);  // the dishes that were sold in the meantime were paid only once
    }
    for (int battles = 2 - visit % 3; battles > 0; --battles) {
      WinStage();
      EXPECT_GT(BuildAll(), 0);  // each victory allows an upgrade
      EXPECT_LE(RunAndMeasureStandstill(240), maxStandstill);
      EXPECT_GT(cookingTime, 60);
      EXPECT_GT(CountIngredients(), 0);
    }
  }
}
