// A day of every chapter's room, with the whole game around it, while its player does this and that.
#include <map>

#include "foundation/runtime/session.h"
#include "playerdata/owned/hero_data.h"
#include "restaurant/diner.h"
#include "restaurant/room_effects.h"
#include "ui/screens/home/menu.h"

namespace {
struct DayTest : Diner, testing::WithParamInterface<int> {
  // Everybody but an idle cook has to get on.
  void CheckPeople() {
    const auto check = [this](const NPCController* npc, int state, bool mayRest) {
      auto& [last, since] = seen[npc];
      if (last != state || mayRest) last = state, since = world.time.game;
      if (world.time.game - since > 2400) hung = true;
    };
    for (const CustomerController* guest : Stage().Customer.Customers()) check(guest, int(guest->State), false);
    for (const auto& [slot, cook] : Stage().Staff.Staff())
      check(cook, int(cook->State), cook->State == StaffState::Wait);
  }
  void DoSomething() {
    Random& chance = world.random;
    switch (chance.Int(0, 7)) {
      case 0: {
        std::vector<FacilityObject*> places = Stage().Facility.FacilityObjects();
        std::erase_if(places, [](const FacilityObject* place) { return !place->HasUpgrade(); });
        if (!places.empty()) Stage().Facility.UpgradeFacility(*chance.Pick(places));
        return;
      }
      case 1:
        return UserDataManager::UserHeroData.SwapDeck(
            UserDataManager::UserHeroData.CurrentDeckNo, chance.Int(1, 6),
            chance.Chance(0.5f) ? CharacterType::Pirate : CharacterType::Monk);
      case 2: return UIOutGame::Instance()->SetMenu(chance.Chance(0.5f) ? MenuType::Main : MenuType::Shop);
      case 3:
        for (FacilityObject* table : Stage().Facility.GetOpenFacilityObject(FacilityType::Table))
          if (table->Tip()) table->Tip()->GetMoney();
        return;
      case 4: {
        const auto& types = Table_Food::Instance()->GetIngredientIDList();
        const BigInteger before = Wealth();
        Owned().AddCurrency(types[size_t(chance.Int(0, int(types.size())))], chance.Int(1, 200));
        gift += Wealth() - before;
        return;
      }
      case 5: return UserDataManager::SetRestaurantSpeedUpEndTime(TimeManager::GetCurrentTime(true) + 600);
      default: return Stage().Tap({chance.Float(-5, 5), chance.Float(-6, 5)});
    }
  }
  std::map<const NPCController*, std::pair<int, double>> seen;
  BigInteger gift;
  bool hung = false;
};
}  // namespace

TEST_P(DayTest, MoneyInIsDishesOutAndNobodyHangs) {
  world.random.Seed(uint64_t(GetParam()));
  BuildDinerGame(world, {GetParam(), 10, 1, 1, 50});
  SetClock(*TimeManager::Instance());
  UserDataManager::Instance()->SetEnableSave(false);  // a third of the work
  world.time.scale = 4;
  const BigInteger before = Wealth();
  const double evening = world.time.game + TimeManager::Day;
  while (world.time.game < evening && !hung) {
    if (world.random.Chance(0.05f)) DoSomething();
    for (int frame = 0; frame < 25; ++frame) world.Frame(0.1);
    CheckPeople();
  }
  EXPECT_FALSE(hung);
  world.Step(5);  // what flies to its counter arrives
  EXPECT_EQ(Wealth(), before + gift);
  EXPECT_GT(Owned().GetCurrency(CurrencyType::Gold), 1000);
  EXPECT_EQ(Stage().Customer.CustomerCount(), 12);
  EXPECT_EQ(Stage().Staff.StaffCount(), 5);
  EXPECT_THAT(reports, testing::IsEmpty());
}
INSTANTIATE_TEST_SUITE_P(Chapters, DayTest, testing::Range(1, 6));
