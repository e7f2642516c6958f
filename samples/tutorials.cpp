#include "engine/files/store.h"
#include "flow/game_manager.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "players/new_player_bot.h"
#include "players/player.h"
#include "players/tutorial_setup.h"
#include "samples/sample.h"
#include "tutorial/ui_popup_tutorial.h"

using enum TutorialType;

// Shows this line of a tutorial's text. Some tutorials start from a prepared save (TutorialSetup); for the others, a
// bot plays from the start of the game until the line is shown.
static void BuildTutorial(World& world, TutorialType tutorial, int line) {
  if (LocalizeManager::IsInstance()) LocalizeManager::Instance()->Owner().Destroy();  // the game creates its own one
  // Removes the save of an earlier sample.
  if (Store::Get().Path().empty()) Store::Get().Clear();
  const auto setup = std::ranges::find(TutorialSetup::All(), tutorial, &TutorialSetup::tutorial);
  const bool hasSave = setup != TutorialSetup::All().end();
  if (hasSave) SetTutorialsOfNewPlayerDone({tutorial});
  GameManager::OnGameStart(world);
  // The clock follows the world's time, so that guests also arrive while the bot plays. It always starts on the same
  // day.
  const auto now = [&world] { return 1800000000 + world.time.real; };
  TimeManager::Instance()->clock = {now, [] { return 0.0; }, now};
  if (hasSave) {
    while (Session::Current().IsLoading) world.PlayFrame(1 / 60.0);
    setup->PreparePlayer();
    SceneChanger::Get().ChangeToRestaurant();
  }
  NewPlayerBot player(world, 1);
  const auto isLineShown = [&] {
    const UIPopup_Tutorial* guide = UIPopup_Tutorial::Instance();
    return Session::Current().CurrentTutorial == tutorial && guide && guide->Step() == line;
  };
  const auto isLineComplete = [&] { return isLineShown() && !UIPopup_Tutorial::Instance()->IsTyping(); };
  for (int tap = 0; tap < 1000 && !isLineComplete(); ++tap) {
    if (!isLineShown()) player.TapNext();
    for (int frame = 0; frame < 200 && !isLineComplete(); ++frame) world.PlayFrame(1 / 60.0);
  }
}

#define LESSON(name, type, line) \
  SAMPLE(Lesson##name) { BuildTutorial(world, Tutorial_##type, line); }
LESSON(Orbs, TouchToGetExp, 1)
LESSON(Choice, TouchToGetExp, 2)
LESSON(Recipe, RecipeGet, 1)
LESSON(Collect, AutoCollect, 1)
LESSON(Third, FocusLevelUpSelect, 1)
LESSON(Merge, Evolution, 1)
LESSON(Welcome, Restaurant_Welcome, 1)
LESSON(FirePit, FacilityOpen_FirePit, 1)
LESSON(Fire, FacilityOpen_FirePit, 2)
LESSON(Table, FacilityOpen_Table, 1)
LESSON(Open, FacilityOpen_Table, 3)
LESSON(Shop, RecruitHero, 1)
LESSON(Bell, RecruitHero, 2)
LESSON(Heroes, HeroEquip, 1)
LESSON(Professor, HeroEquip, 2)
LESSON(Team, HeroEquip, 3)
LESSON(Swap, HeroEquip, 4)
LESSON(Home, HeroEquip, 5)
LESSON(Start, HeroEquip, 6)
LESSON(Tip, GetTip, 1)
LESSON(SpeedUp, SpeedUp_OutGame, 1)
LESSON(Pantry, IngredientRunout, 1)
LESSON(Perfect, StageSweep, 1)
LESSON(Sweep, StageSweep, 2)
LESSON(Talents, Talent, 1)
LESSON(Talent, Talent, 2)
LESSON(Queue, RecruitHero_Special, 1)
LESSON(Stage, RecruitHero_Special, 2)
LESSON(Audition, RecruitHero_Special, 3)
LESSON(Others, RecruitHero_Special, 4)
LESSON(Gift, Attendance, 1)
LESSON(Branch, ChapterOpen, 1)
LESSON(NewBranch, ChapterOpen, 2)
LESSON(Door, Dungeon, 1)
LESSON(Dungeon, Dungeon, 2)
LESSON(Ticket, Dungeon, 3)
LESSON(Tower, InfinityTower, 2)
LESSON(Climb, InfinityTower, 3)
LESSON(Rift, Rift, 2)
LESSON(Stone, Rift, 3)
LESSON(Heat, Rift, 4)
