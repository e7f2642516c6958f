// Tests that nothing is lost when the program is killed, or when it can't save for a while.
#include <gmock/gmock.h>

#include <filesystem>

#include "playerdata/game.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"

namespace {
BigInteger Gold() { return UserDataManager::UserResourceData.GetCurrency(CurrencyType::Gold); }

TEST(KilledProgramTest, SavesAPurchaseInTheSameFrame) {
  GameFixture game;
  game.Start();
  game.LoadComplete();
  UserDataManager::UserResourceData.AddCurrency(CurrencyType::Gold, 100);
  game.world->PlayFor(20);
  const BigInteger before = Gold();
  UserDataManager::UserResourceData.UseCurrency(CurrencyType::Gold, 30, "", {});
  game.world->PlayFrame(0.01);
  game.Kill();
  game.Start();
  EXPECT_EQ(Gold(), before - 30);
}

TEST(KilledProgramTest, DoesNotPayTipsTwice) {
  GameFixture game;
  game.Start();
  game.LoadComplete();
  UserDataManager::UserRestaurantData.AddTableGold(1, 200);
  game.world->PlayFor(20);
  UserDataManager::UserRestaurantData.CollectTableGold(1);
  game.world->PlayFor(20);
  game.Kill();
  game.Start();
  EXPECT_EQ(UserDataManager::UserRestaurantData.GetTableGold(1), 0);
}

TEST(KilledProgramTest, SavesOldChangesOnceSavingWorks) {
  GameFixture game;
  const std::string keys[] = {GetDataPath("store.key"), GetDataPath("store.key.copy")};
  // Nothing can be saved, because these folders have the names of the key files.
  for (const std::string& key : keys) MakeFolder(key);
  game.Start();
  game.LoadComplete();
  UserDataManager::SetName("A");
  game.world->PlayFor(20);
  for (const std::string& key : keys) std::filesystem::remove(key);
  game.world->PlayFor(20);  // nothing else changes in the meantime
  game.Kill();
  game.Start();
  EXPECT_EQ(UserDataManager::Name(), "A");
}
}  // namespace
