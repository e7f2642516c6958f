// Two weeks of somebody who looks in three times a day. He fights two battles in the morning and one at noon.
#include "restaurant/customer.h"
#include "restaurant/diner.h"
#include "tables/stage.h"

namespace {
struct VisitsTest : Diner {
  // Plays on, and tells for how long nobody on the screen of a phone took a step.
  double Watch(double seconds) {
    double longest = 0, still = 0;
    std::map<const NPCController*, Vec2> places;
    const auto hasMoved = [&](const NPCController& who) {
      const Vec2 now = who.Owner().WorldPosition();
      return std::exchange(places[&who], now) != now && std::abs(now.x) < 5;
    };
    cooked = 0;
    for (double time = 0; time < seconds; time += 0.1) {
      world.Frame(0.1);
      bool isAlive = false, isCooking = false;
      for (const CustomerController* guest : Stage().Customer.Customers()) isAlive |= hasMoved(*guest);
      for (const auto& [slot, cook] : Stage().Staff.Staff()) {
        isAlive |= hasMoved(*cook);
        isCooking |= cook->State == StaffState::Cook;
      }
      still = isAlive ? 0 : still + 0.1;
      longest = std::max(longest, still);
      cooked += isCooking ? 0.1 : 0;
    }
    return longest;
  }
  // Wins the next stage and comes home with its ingredients and their recipes.
  void Fight() {
    ++level;
    const int chapter = (level - 1) / 10 + 1;
    UserDataManager::AddClearStage(chapter, (level - 1) % 10 + 1);
    UserDataManager::SetSelectedChapterNo(chapter);
    ComeBack(180);
    const InGameStageDropInfoData& drops = *Table_InGameStage::Instance()->GetStageDropInfoData(level);
    for (const CurrencyType type :
         {drops.DropItemID_01, drops.DropItemID_02, drops.DropItemID_03, drops.DropItemID_04}) {
      if (type == CurrencyType::None) continue;
      Owned().AddCurrency(type, drops.GetDropCount(type));
      if (Owned().GetCurrency(Function::GetFood(type)) == 0) Owned().AddCurrency(Function::GetFood(type), 1);
    }
  }
  int Build() {
    int built = 0;
    for (bool isDone = false; !isDone;) {
      isDone = true;
      for (FacilityObject* place : Stage().Facility.FacilityObjects())
        if (place->HasUpgrade()) Stage().Facility.UpgradeFacility(*place), ++built, isDone = false;
    }
    return built;
  }
  int level = 0;      // stages that were won
  double cooked = 0;  // seconds
};
}  // namespace

TEST_F(VisitsTest, TheDinerIsAliveAtEachOfThem) {
  constexpr double longest = 10;
  Open({1, 0, 1, 1, 0});
  for (const CurrencyType food : Table_Food::Instance()->GetFoodIDList(1)) Owned().ResetCurrency(food);
  for (int visit = 0; visit < 42; ++visit) {
    SCOPED_TRACE(visit);
    if (visit > 0) {
      ComeBack(TimeManager::Hour * (visit % 3 == 0 ? 11 : 6));
      EXPECT_EQ(Ingredients(), 0);  // the fires burned all the time
      const BigInteger before = Wealth();
      for (const CustomerController* guest : Stage().Customer.Customers())
        EXPECT_TRUE(guest->State != CustomerState::EatFood && guest->State != CustomerState::WaitFood);
      EXPECT_LE(Watch(180), longest);
      EXPECT_EQ(cooked, 0);
      EXPECT_EQ(Wealth(), before);  // what was sold meanwhile was paid once
    }
    for (int battles = 2 - visit % 3; battles > 0; --battles) {
      Fight();
      EXPECT_GT(Build(), 0);  // each victory changes the room
      EXPECT_LE(Watch(240), longest);
      EXPECT_GT(cooked, 60);
      EXPECT_GT(Ingredients(), 0);
    }
  }
}
