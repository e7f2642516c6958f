/*
 * Plays one chosen scene with nobody at the controls and returns a text about the sounds it made.
 * PlayAndRecord opens a store, builds a world with a Recording and the scene, and lets a
 * SceneRecorder advance it in short steps. The order matters: the Recording is added before the
 * scene, so that it can hear the scene's first sounds. The report is taken while the world still
 * exists, and the store closes only after the world is gone.
 */
#include "tools/hear/play.h"

#include <fmt/format.h>

#include "battle/stage/managers.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "engine/view/visual.h"
#include "flow/game_manager.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "media/sound_manager.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/diner.h"
#include "players/new_player_bot.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/table_data_manager.h"
#include "tools/hear/recording.h"
#include "tools/shared/arguments.h"

namespace {
// A late stage with a strong team, which survives for a long time.
void BeginLateBattle() {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  UserHeroData::Deck& deck = heroes.HeroDeckDictionary[heroes.CurrentDeckNo];
  deck.clear();
  using enum CharacterType;
  for (const CharacterType hero : {Knight, Archer, IceMage, FireMage, Gunslinger}) {
    // The deck's keys count from 1, so Knight gets 1 and Gunslinger gets 5.
    deck[int(deck.size()) + 1] = hero;
    heroes.HeroCardLevelDictionary[hero] = 60;
  }
  SceneChanger::Get().ChangeToBattle({.chapterNo = 4, .stageNo = 8});
}

// Returns the scene whose sounds a sample needs, or None if the sample loads its own sounds, as the whole game does.
GameStep GetSceneOf(const Sample& sample) {
  // This world is only a trial and ends with the function. Building the sample shows which
  // managers it adds; PlayAndRecord builds it again in the recorded world.
  World world;
  sample.build(world);
  if (SoundManager::IsInstance()) return GameStep::None;
  return InGameManager::IsInstance() ? GameStep::InGame : GameStep::OutGame;
}
}  // namespace

std::string PlayAndRecord(const PlayOptions& options) {
  const std::string& who = options.who;
  const Sample* sample = Sample::Find(who);
  if (!sample && who != "new-player" && who != "battle" && who != "diner")
    Fail(fmt::format("\"{}\" is neither new-player, battle, diner nor a sample of build/shot --list", who));
  const TemporaryFolders folders;
  if (!KeyValueStore::Get().Open(GetDataPath("store"))) Fail("there is no place for the player's data");
  Screen::Get().size = {540, 960};
  const GameStep scene = sample ? GetSceneOf(*sample) : GameStep::OutGame;
  std::string report;
  {
    World world;
    world.random.Seed(1);
    Recording& recording = world.Root().Add<Recording>();
    if (!options.path.empty()) recording.WriteTo(options.path);
    if (sample) {
      if (scene != GameStep::None) {
        AddManagerIfMissing<TableDataManager>(world);  // the sounds of a battle depend on the heroes in the deck
        world.Root().Add<SoundManager>().LoadAudio(scene, {});
      }
      sample->build(world);
    } else if (who == "new-player") {
      GameManager::OnGameStart(world);
    } else {
      BuildDinerGame(world, {.chapter = 2, .stage = 5, .firePits = 3, .tables = 4, .ingredients = 500});
    }
    // A battle has no branch above: it starts from the diner game and then changes the scene.
    if (who == "battle") BeginLateBattle();
    if (AdsManager::IsInstance()) AdsManager::Instance()->builtInAdvertSeconds = 1;

    SceneRecorder recorder(world, Screen::Get().size);
    for (const SimulatedTouch& touch : options.touches) recorder.Add(touch);
    NewPlayerBot player(world, 1);
    // With 0.05 minutes, `end` is 3 and the steps end at about 1.2, 2.4 and 3. The tolerance
    // avoids a last step of almost no length.
    for (const double end = options.minutes * 60; end - recorder.GetTime() > 0.01;) {
      if (const std::string error = recorder.PlayUntil(std::min(recorder.GetTime() + 1.2, end)); !error.empty())
        Fail(error);
      if (who == "new-player" || who == "battle") player.TapNext();
    }
    report = recording.Report();
  }
  KeyValueStore::Get().Close();
  return report;
}
