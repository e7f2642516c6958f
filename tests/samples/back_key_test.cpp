// Everything that can be open is opened, and the back key pressed until nothing is left: it closes what lies in front,
// and only that. A popup that still reveals a random result needs a second press. What has to be answered stays, and so
// does what a lesson is about.
#include <SDL2/SDL_keycode.h>
#include <gmock/gmock.h>

#include <set>

#include "engine/view/widgets/input.h"
#include "foundation/runtime/session.h"
#include "samples/sample.h"
#include "ui/frame/open_panel.h"
#include "ui/frame/popup.h"
#include "ui/frame/popup_manager.h"

using Names = std::vector<std::string>;

namespace {
// The open ones, the uppermost last. Panels lie behind popups in all samples.
Names WhatIsOpen(World& world) {
  Names open;
  for (const UIOpenPanel* panel : world.Root().All<UIOpenPanel>()) open.push_back(panel->Owner().Name());
  for (const IUIPopup* popup : world.Root().All<IUIPopup>())
    if (popup->IsOpen() && popup->addOpenPopupList) open.push_back(popup->Owner().Name());
  return open;
}

TEST(BackKey, ClosesOneAfterTheOther) {
  const std::set<std::string> waitsForAnswer = {"UIPopup_SkillSelect",    "UIPopup_StageClear", "UIPopup_StageFail",
                                                "UIPopup_GameDataSelect", "UIPopup_GameLogin",  "UIPopup_Advert"};
  std::set<std::string> closed, revealed;
  for (const Sample& sample : Sample::All()) {
    World world;
    sample.build(world);
    if (!UIPopupManager::Instance()) continue;
    Session& session = Session::Current();
    session.IsLoading = false;
    world.Step(2);
    const auto back = [&] {
      Input::Get().Post(KeyEvent{SDLK_ESCAPE});
      world.Step(0.5);
      return WhatIsOpen(world);
    };
    const auto isLesson = [&] { return session.CurrentTutorial != TutorialType::None && !session.IsTutorialHidden; };
    Names open = WhatIsOpen(world);
    bool isRevealed = false;  // by the last press
    for (int press = 0; !open.empty() && !isLesson() && !waitsForAnswer.contains(open.back()); ++press) {
      ASSERT_LT(press, 10) << sample.name;
      const std::string top = open.back();
      const Names after = back();
      if (after == open && !std::exchange(isRevealed, true)) {  // another press closes it
        revealed.insert(top);
        continue;
      }
      isRevealed = false;
      open.pop_back();
      // Another one may follow it, but those behind it stay.
      const bool areLeft = after.size() >= open.size() && std::equal(open.begin(), open.end(), after.begin());
      EXPECT_TRUE(areLeft) << sample.name << ": " << top;
      if (after.size() > open.size()) {
        ASSERT_NE(after.back(), top) << sample.name;
      }
      open = after;
      closed.insert(top);
    }
    const bool isLeft = !isLesson();
    const Names last = back();
    if (!isLeft || !open.empty()) {
      EXPECT_EQ(last, open) << sample.name;
    } else if (session.GameStep != GameStep::None) {
      EXPECT_EQ(last, Names{session.GameStep == GameStep::OutGame ? "UIPopup_Quit" : "UIPopup_WarningExit"})
          << sample.name;
    }
  }
  EXPECT_GT(closed.size(), 70u);
  EXPECT_THAT(revealed, testing::UnorderedElementsAre("UIPopup_BoxReward_LuckyBox_Reward", "UIPopup_HeroRecruitResult",
                                                      "UIPopup_NewHeroInfo_Rare", "UIPopup_NewHeroInfo_Epic",
                                                      "UIPopup_NewHeroInfo_Legend"));
}
}  // namespace
