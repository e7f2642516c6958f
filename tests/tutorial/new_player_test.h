// A fixture that runs the whole game for a simulated new player.
#pragma once

#include <fmt/format.h>

#include "platform/ads_manager.h"
#include "players/new_player_bot.h"
#include "tests/flow/program.h"
#include "ui/frame/popup_manager.h"

struct NewPlayerFixture : ProgramTest {
  ~NewPlayerFixture() override {
    EXPECT_THAT(errors, testing::IsEmpty());
    EXPECT_THAT(warnings, testing::IsEmpty());
  }
  void StartNew(int seed) {
    areTutorialsDone = false;
    Start();
    // Otherwise a whole advert would look as if the player were stuck.
    AdsManager::Instance()->builtInAdvertSeconds = 1;
    world->random.Seed(uint64_t(seed));
  }
  static bool IsTutorialDone(TutorialType tutorial) { return UserDataManager::IsClearTutorial(tutorial); }
  static TutorialType GetRunningTutorial() { return Session::Current().CurrentTutorial; }

  // Describes where the player is. If it stays the same, he is stuck.
  std::string DescribeState() const {
    const Session& session = Session::Current();
    return fmt::format("{} {} {}-{} {}", Name(session.GameStep), Name(session.CurrentTutorial), session.LastChapterNo,
                       session.LastStageNo,
                       session.GameStep == GameStep::InGame ? int(world->time.game) : OpenPopupCount());
  }
  // Whether more than 30 % of the hand are outside of the screen, so that the player can't recognise it.
  bool IsHandOutsideOfScreen() const {
    const Object* hand = world->Root().Find("go_TutorialHand/Hand");
    if (!hand || !hand->IsShown()) return false;
    const Rect area = Box::Find(*hand)->CanvasArea();
    const Vec2 halfCanvas = Canvas::Size() * 0.5f, fullSize = area.Size(),
               visibleSize = area.Intersection({halfCanvas * -1, halfCanvas}).Size();
    return visibleSize.x * visibleSize.y < fullSize.x * fullSize.y * 0.7f;
  }
  // Lets the player tap until `isDone` returns true. Returns "", or a description if he is stuck or needs too long.
  std::string Play(NewPlayerBot& player, double seconds, const std::function<bool()>& isDone) {
    std::string state, tappedWidget;
    int tapsWithoutChange = 0;
    for (const double end = world->time.real + seconds; world->time.real < end;) {
      if (isDone()) return "";
      world->PlayFor(1.2);
      if (IsHandOutsideOfScreen()) return "the hand is outside of the screen: " + DescribeState();
      tappedWidget = player.TapNext();
      tapsWithoutChange = std::exchange(state, DescribeState()) == state ? tapsWithoutChange + 1 : 0;
      if (tapsWithoutChange > 15) break;
    }
    return fmt::format("after {:.0f} seconds: {} -> {}", world->time.real, state, tappedWidget);
  }
};
