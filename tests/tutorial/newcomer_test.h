// The whole game for somebody who has never played.
#pragma once

#include <fmt/format.h>

#include "platform/ads_manager.h"
#include "players/newcomer.h"
#include "tests/flow/program.h"
#include "ui/frame/popup_manager.h"

struct NewcomerTest : Program {
  ~NewcomerTest() override {
    EXPECT_THAT(errors, testing::IsEmpty());
    EXPECT_THAT(warnings, testing::IsEmpty());
  }
  void StartNew(int seed) {
    isTaught = false;
    Start();
    AdsManager::Instance()->seconds = 1;  // a whole film would look as if he got nowhere
    world->random.Seed(uint64_t(seed));
  }
  static bool Knows(TutorialType lesson) { return UserDataManager::IsClearTutorial(lesson); }
  static TutorialType Lesson() { return Session::Current().CurrentTutorial; }

  // Where he is: while that stays the same, nothing happens for him.
  std::string Place() const {
    const Session& session = Session::Current();
    return fmt::format("{} {} {}-{} {}", Name(session.GameStep), Name(session.CurrentTutorial), session.LastChapterNo,
                       session.LastStageNo,
                       session.GameStep == GameStep::InGame ? int(world->time.game) : OpenPopupCount());
  }
  // A finger that points without a hand can't be made out.
  bool IsHandCut() const {
    const Object* hand = world->Root().Find("go_TutorialHand/Hand");
    if (!hand || !hand->IsShown()) return false;
    const Rect area = Box::Find(*hand)->CanvasArea();
    const Vec2 edge = Canvas::Size() * 0.5f, whole = area.Size(), seen = area.Intersection({edge * -1, edge}).Size();
    return seen.x * seen.y < whole.x * whole.y * 0.7f;
  }
  // Plays on until `done`. Tells where he stands if he gets nowhere, or isn't done in time.
  std::string Play(Newcomer& player, double seconds, const std::function<bool()>& done) {
    std::string place, tapped;
    int taps = 0;
    for (const double end = world->time.real + seconds; world->time.real < end;) {
      if (done()) return "";
      world->Step(1.2);
      if (IsHandCut()) return "the hand is cut: " + Place();
      tapped = player.Tap();
      taps = std::exchange(place, Place()) == place ? taps + 1 : 0;
      if (taps > 15) break;
    }
    return fmt::format("after {:.0f} seconds: {} -> {}", world->time.real, place, tapped);
  }
};
