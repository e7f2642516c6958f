#include <gmock/gmock.h>

#include "engine/folders.h"
#include "engine/store.h"
#include "foundation/time_manager.h"
#include "playerdata/user_data_manager.h"
#include "tables/game_config_manager.h"

TEST(Saving, FindsWhatWasSaved) {
  TemporaryFolders folders;
  Store& store = Store::Get();
  for (const char* name : {"", "Second"}) {
    store.Open(DataFolder("store"));
    World world;
    world.Root().Add<TimeManager>();
    world.Root().Add<GameConfigManager>();
    UserDataManager& manager = world.Root().Add<UserDataManager>();
    manager.Load({});
    manager.LoadComplete({});
    EXPECT_TRUE(!*name || UserDataManager::Name() == name);
    UserDataManager::SetName("Second");
    world.Step(1);
    world.Quit();
    store.Close();
  }
}
