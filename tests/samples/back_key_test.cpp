// In each sample scene, presses the back key until all panels and popups are closed. Each press must close only the
// frontmost one. A popup that still reveals a random result needs a second press. Popups in which the player must
// choose stay open, and so do those that belong to a running tutorial.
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
// Returns the names of the open panels and popups, the frontmost last. Panels are behind popups in all samples.
Names GetOpenNames(World& world) {
  Names open;
  for (const UIOpenPanel* panel : world.Root().GetAllInTree<UIOpenPanel>()) open.push_back(panel->Owner().Name());
  for (const IUIPopup* popup : world.Root().GetAllInTree<IUIPopup>())
    if (popup->IsOpen() && popup->addOpenPopupList) open.push_back(popup->Owner().Name());
  return open;
}

TEST(BackKey, ClosesOnlyTheFrontmostPopup) {
  const std::set<std::string> needsChoice = {"UIPopup_SkillSelect",    "UIPopup_StageClear",     "UIPopup_StageFail",
                                             "UIPopup_UseItem_Revive", "UIPopup_GameDataSelect", "UIPopup_GameLogin",
                                             "UIPopup_CheaterLock",    "UIPopup_Advert"};
  std::set<std::string> closedPopups, revealingPopups;
  for (const Sample& sample : Sample::All()) {
    World world;
    sample.build(world);
    if (!UIPopupManager::Instance()) continue;
    Session& session = Session::Current();
    session.IsLoading = false;
    world.PlayFor(2);
    const auto pressBack = [&] {
      Input::Get().Post(KeyEvent{SDLK_ESCAPE});
      world.PlayFor(0.5);
      return GetOpenNames(world);
    };
    const auto isTutorialRunning = [&] {
      return session.CurrentTutorial != TutorialType::None && !session.IsTutorialHidden;
    };
    Names openNames = GetOpenNames(world);
    bool hasJustRevealed = false;  // whether the last key press has revealed a result
    for (int press = 0; !openNames.empty() && !isTutorialRunning() && !needsChoice.contains(openNames.back());
         ++press) {
      ASSERT_LT(press, 10) << sample.name;
      const std::string topName = openNames.back();
      const Names remainingNames = pressBack();
      if (remainingNames == openNames &&
          !std::exchange(hasJustRevealed, true)) {  // the next key press closes the popup
        revealingPopups.insert(topName);
        continue;
      }
      hasJustRevealed = false;
      openNames.pop_back();
      // A new popup may have opened, but the ones behind must stay.
      const bool areOthersUnchanged = remainingNames.size() >= openNames.size() &&
                                      std::equal(openNames.begin(), openNames.end(), remainingNames.begin());
      EXPECT_TRUE(areOthersUnchanged) << sample.name << ": " << topName;
      if (remainingNames.size() > openNames.size()) {
        ASSERT_NE(remainingNames.back(), topName) << sample.name;
      }
      openNames = remainingNames;
      closedPopups.insert(topName);
    }
    const bool canCloseGame = !isTutorialRunning();
    const Names lastNames = pressBack();
    if (!canCloseGame || !openNames.empty()) {
      EXPECT_EQ(lastNames, openNames) << sample.name;
    } else if (session.GameStep != GameStep::None) {
      EXPECT_EQ(lastNames, Names{session.GameStep == GameStep::OutGame ? "UIPopup_Quit" : "UIPopup_WarningExit"})
          << sample.name;
    }
  }
  EXPECT_GT(closedPopups.size(), 70u);
  EXPECT_THAT(revealingPopups, testing::UnorderedElementsAre("UIPopup_BoxReward_LuckyBox_Reward",
                                                             "UIPopup_HeroRecruitResult", "UIPopup_NewHeroInfo_Rare",
                                                             "UIPopup_NewHeroInfo_Epic", "UIPopup_NewHeroInfo_Legend"));
}
}  // namespace
