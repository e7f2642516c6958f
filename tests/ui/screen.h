// A fixture: the whole game behind its screens, which tests read and tap as a player would. Whatever it reports is a
// fault.
#pragma once

#include <gmock/gmock.h>

#include <string>

#include "engine/files/folders.h"
#include "engine/files/store.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"
#include "flow/game_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "players/player.h"
#include "reports.h"

struct ScreenTest : testing::Test {
  ~ScreenTest() override { EXPECT_THAT(reports, testing::IsEmpty()); }

  // From the title until the diner stands.
  void StartGame() {
    SetTutorialsOfNewPlayerDone();
    GameManager::OnGameStart(world);
    Arrive();
    world.Step(1);
    ClosePopup("UIPopup_PackageRecommend");  // what a start brings
  }
  void Arrive() {
    for (int second = 0; second < 20 && Session::Current().IsLoading; ++second) world.Step(1);
    EXPECT_FALSE(Session::Current().IsLoading);
  }
  std::string Text(std::string_view widget) {
    const Label* found = world.Root().Find<Label>(widget);
    return found ? found->text : "(missing)";
  }
  bool IsShown(std::string_view widget) {
    const Object* found = world.Root().Find(widget);
    return found && found->IsShown();
  }
  void Tap(std::string_view widget) {
    Button* button = world.Root().Find<Button>(widget);
    if (button && button->pays && !(seen == button)) world.Step(0.5);  // it takes no tap before it was seen
    seen = button;
    EXPECT_TRUE(Input::Get().Tap(world, widget)) << widget;
    world.Step(pause);
  }

  double pause = 0.1;   // after a tap
  Handle<Button> seen;  // tapped last
  Reports reports;
  TemporaryFolders folders;
  struct Saves {
    Saves() { Store::Get().Open(DataFolder("store")); }
    ~Saves() { Store::Get().Close(); }
  } saves;
  World world;
};
