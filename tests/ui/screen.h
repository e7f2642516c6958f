// The base fixture of tests with the whole game and its screens. Tests read the widgets and tap them as a player would.
// A test fails if the game logs a warning or an error.
#pragma once

#include <gmock/gmock.h>

#include <string>

#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"
#include "flow/game_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "logged_errors.h"
#include "players/player.h"

struct ScreenTest : testing::Test {
  ~ScreenTest() override { EXPECT_THAT(reports, testing::IsEmpty()); }

  // Starts the game and waits until the restaurant is loaded.
  void StartGame() {
    SetTutorialsOfNewPlayerDone();
    GameManager::OnGameStart(world);
    FinishLoading();
    world.PlayFor(1);
    ClosePopup("UIPopup_PackageRecommend");  // opens at each start of the game
  }
  // Waits until the restaurant or the battle is loaded.
  void FinishLoading() {
    for (int second = 0; second < 20 && Session::Current().IsLoading; ++second) world.PlayFor(1);
    EXPECT_FALSE(Session::Current().IsLoading);
  }
  std::string Text(std::string_view widget) {
    const Label* object = world.Root().Find<Label>(widget);
    return object ? object->text : "(missing)";
  }
  bool IsShown(std::string_view widget) {
    const Object* object = world.Root().Find(widget);
    return object && object->IsShown();
  }
  void Tap(std::string_view widget) {
    Button* button = world.Root().Find<Button>(widget);
    // Some buttons, such as those with a price, ignore taps right after they have appeared.
    if (button && button->ignoresEarlyTaps && !(lastTapped == button)) world.PlayFor(double(button->delay));
    lastTapped = button;
    EXPECT_TRUE(Input::Get().Tap(world, widget)) << widget;
    world.PlayFor(delayAfterTap);
  }

  double delayAfterTap = 0.1;  // seconds after each tap
  Handle<Button> lastTapped;   // the button of the last tap
  LoggedErrors reports;
  TemporaryFolders folders;
  struct Saves {
    Saves() { KeyValueStore::Get().Open(GetDataPath("store")); }
    ~Saves() { KeyValueStore::Get().Close(); }
  } saves;
  World world;
};
