// A fixture that starts and closes the whole program, without a window. The program's files are in a temporary folder,
// and its clock follows the world.
#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "engine/files/settings.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "flow/game_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "logged_errors.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"

struct ProgramTest : testing::Test {
  ~ProgramTest() override {
    world = nullptr;
    KeyValueStore::Get().Close();
    Settings::Get().Open("");
  }

  void Start() {
    ASSERT_TRUE(KeyValueStore::Get().Open(GetDataPath("store")));
    Settings::Get().Open(GetDataPath("settings.json"));
    if (areTutorialsDone) SetTutorialsOfNewPlayerDone(openTutorials);
    world = std::make_unique<World>();
    GameManager::OnGameStart(*world);
    const auto seconds = [this] { return clockOffset + world->time.real; };
    TimeManager::Instance()->clock = {seconds, [this] { return zone; }, seconds};
  }
  // Closes the program, as a click on the window's close button does.
  void CloseProgram() {
    world->Quit();
    clockOffset += world->time.real;
    world = nullptr;
    EXPECT_TRUE(KeyValueStore::Get().FlushAndWait());
    KeyValueStore::Get().Close();
  }
  // Minimizes the window for `seconds`.
  void MinimizeFor(double seconds) {
    world->NotifyPaused(true);
    clockOffset += seconds;
    world->NotifyPaused(false);
  }

  // Runs frames until the given scene is loaded. Returns the number of frames, or 0 if another scene or none was loaded
  // in time.
  int RunUntilLoaded(GameStep step, double seconds = 10) {
    for (int frame = 1; frame <= seconds * 60; ++frame) {
      world->PlayFrame(1 / 60.0);
      if (!Session::Current().IsLoading) return Session::Current().GameStep == step ? frame : 0;
    }
    return 0;
  }
  void Tap(std::string_view widget) { EXPECT_TRUE(Input::Get().Tap(*world, widget)) << widget; }
  void PressBackKey() {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world->PlayFor(0.5);
  }
  bool IsShown(std::string_view widget) const {
    const Object* object = world->Root().Find(widget);
    return object && object->IsShown();
  }

  static UserResourceData& ResourceData() { return UserDataManager::UserResourceData; }
  static BigInteger GetGold() { return ResourceData().GetRealCurrency(CurrencyType::Gold); }

  bool areTutorialsDone = true;             // whether a new player has done all tutorials
  std::vector<TutorialType> openTutorials;  // tutorials that aren't done, even if areTutorialsDone is true
  // `loadingLogs` contains the log lines that loading writes.
  LoggedErrors errors{LogLevel::Error}, warnings{LogLevel::Warning}, loadingLogs{LogLevel::Log};
  TemporaryFolders folders;
  double clockOffset = 1800000000;  // seconds since 1970 at the program's last start
  double zone = 0;                  // offset of the device's time zone from UTC, in seconds
  std::unique_ptr<World> world;
};
