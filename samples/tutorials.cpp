#include "engine/files/key_value_store.h"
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
  if (KeyValueStore::Get().Path().empty()) KeyValueStore::Get().Clear();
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

#define TUTORIAL(name, type, line) \
  SAMPLE(Tutorial##name) { BuildTutorial(world, Tutorial_##type, line); }
TUTORIAL(Orbs, TouchToGetExp, 1)
TUTORIAL(Choice, TouchToGetExp, 2)
TUTORIAL(Recipe, RecipeGet, 1)
TUTORIAL(Collect, AutoCollect, 1)
TUTORIAL(Third, FocusLevelUpSelect, 1)
TUTORIAL(Merge, Evolution, 1)
TUTORIAL(Welcome, Restaurant_Welcome, 1)
TUTORIAL(FirePit, FacilityOpen_FirePit, 1)
TUTORIAL(Fire, FacilityOpen_FirePit, 2)
TUTORIAL(Table, FacilityOpen_Table, 1)
TUTORIAL(Open, FacilityOpen_Table, 3)
TUTORIAL(Shop, RecruitHero, 1)
TUTORIAL(Bell, RecruitHero, 2)
TUTORIAL(Heroes, HeroEquip, 1)
TUTORIAL(Professor, HeroEquip, 2)
TUTORIAL(Team, HeroEquip, 3)
TUTORIAL(Swap, HeroEquip, 4)
TUTORIAL(Home, HeroEquip, 5)
TUTORIAL(Start, HeroEquip, 6)
TUTORIAL(Tip, GetTip, 1)
TUTORIAL(SpeedUp, SpeedUp_OutGame, 1)
TUTORIAL(Pantry, IngredientRunout, 1)
TUTORIAL(Perfect, StageSweep, 1)
TUTORIAL(Sweep, StageSweep, 2)
TUTORIAL(Talents, Talent, 1)
TUTORIAL(Talent, Talent, 2)
TUTORIAL(Queue, RecruitHero_Special, 1)
TUTORIAL(Stage, RecruitHero_Special, 2)
TUTORIAL(Audition, RecruitHero_Special, 3)
TUTORIAL(Others, RecruitHero_Special, 4)
TUTORIAL(Gift, Attendance, 1)
TUTORIAL(Branch, ChapterOpen, 1)
TUTORIAL(NewBranch, ChapterOpen, 2)
TUTORIAL(Door, Dungeon, 1)
TUTORIAL(Dungeon, Dungeon, 2)
TUTORIAL(Ticket, Dungeon, 3)
TUTORIAL(Tower, InfinityTower, 2)
TUTORIAL(Climb, InfinityTower, 3)
TUTORIAL(Rift, Rift, 2)
TUTORIAL(Stone, Rift, 3)
TUTORIAL(Heat, Rift, 4)
