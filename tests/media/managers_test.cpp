// The managers for sound, touch, scenes and shakes, and the components for templates.
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/view/visual.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "flow/game_scene_manager.h"
#include "logged_errors.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "media/shake_manager.h"
#include "media/sound_manager.h"
#include "media/template_components.h"
#include "playerdata/game.h"
#include "playerdata/owned/option_data.h"

using testing::ElementsAre;

namespace {
// Drives one manager or component per test in a World, runs frames, and reads the result from
// counts, positions or a list of recorded strings. The sound tests share a fixture whose manager
// has one list of sounds for the restaurant and one for the battle; LoadAudio decides which of
// them can be played. Touches are posted as pointer events and scenes are built by registered
// functions, so the recorded strings also prove the order. Most checks depend on the exact time
// played before them, so changing a duration can change what a test proves.
struct Sounds : testing::Test {
  Sounds() {
    game.Start();
    manager = &game.world->Root().Add<SoundManager>([](SoundManager& sounds) {
      sounds.OutGame = {{.SoundType = SoundType::UI_Touch},
                        {.SoundType = SoundType::OutGame_TADA, .RepeatCount = 3},
                        {.SoundType = SoundType::OutGame_DungeonEnter}};
      sounds.InGame = {{.SoundType = SoundType::InGame_Hit_01}, {.SoundType = SoundType::InGame_StageClear}};
    });
    // Loads only the first list. The battle sounds stay unavailable until a test loads the other
    // step.
    manager->LoadAudio(GameStep::OutGame, {});
  }
  GameFixture game;
  SoundManager* manager;
};

TEST_F(Sounds, OfTheSameTypeHaveAMinimumTimeBetweenStarts) {
  SoundManager::ActiveSound(SoundType::UI_Touch);
  // Comes at the same moment as the first start, so it is ignored. After 0.05 seconds a start is
  // accepted again, and both sounds play together.
  SoundManager::ActiveSound(SoundType::UI_Touch);
  EXPECT_EQ(manager->CountPlaying(SoundType::UI_Touch), 1);
  game.world->PlayFor(0.05);
  SoundManager::ActiveSound(SoundType::UI_Touch);
  EXPECT_EQ(manager->CountPlaying(SoundType::UI_Touch), 2);
  // The loop step plays 0.05 seconds after each start. So the second start doesn't come too early,
  // and the count of 1 must come from the restart.
  for (int i = 0; i < 2; ++i, game.world->PlayFor(0.05)) SoundManager::ActiveSound(SoundType::OutGame_TADA);
  EXPECT_EQ(manager->CountPlaying(SoundType::OutGame_TADA), 1);  // a tune that is still playing starts again
}

TEST_F(Sounds, EndByGameTimeIfATimeIsGivenAndOtherwiseByRealTime) {
  game.world->time.scale = 3;
  // Three times 0.5 makes 1.5 seconds of game time. At scale 3, 0.45 real seconds are 1.35, so the
  // sound still plays; 0.55 are 1.65, so it has ended.
  SoundManager::ActiveSound(SoundType::OutGame_TADA, true, 0.5f);  // is played three times
  game.world->PlayFor(0.45);
  EXPECT_EQ(manager->CountPlaying(SoundType::OutGame_TADA), 1);
  game.world->PlayFor(0.1);
  EXPECT_EQ(manager->CountPlaying(SoundType::OutGame_TADA), 0);

  const float length = Sound("OutGame_DungeonEnter").Length();
  SoundManager::ActiveSound(SoundType::OutGame_DungeonEnter);
  // At scale 3 this is 2.4 lengths of game time. The sound is still playing, so without a given
  // time it must follow real time, and it is over after 1.1 lengths.
  game.world->PlayFor(length * 0.8);
  EXPECT_EQ(manager->CountPlaying(SoundType::OutGame_DungeonEnter), 1);
  game.world->PlayFor(length * 0.3);
  EXPECT_EQ(manager->CountPlaying(SoundType::OutGame_DungeonEnter), 0);
}

TEST_F(Sounds, ArePlayedOnlyIfTheyAreLoadedAndSwitchedOn) {
  // Must exist before the sound is requested, because it collects only messages that are logged
  // during its lifetime.
  LoggedErrors reports;
  SoundManager::ActiveSound(SoundType::InGame_Hit_01);  // belongs to the battle
  EXPECT_EQ(manager->CountPlaying(SoundType::InGame_Hit_01), 0);
  EXPECT_EQ(reports.size(), 1);
  UserDataManager::UserOptionData.SFX = false;
  SoundManager::ActiveSound(SoundType::UI_Touch);
  // Switched on again before the count, which shows that the refused sound wasn't merely
  // postponed.
  UserDataManager::UserOptionData.SFX = true;
  EXPECT_EQ(manager->CountPlaying(SoundType::UI_Touch), 0);
  // Ten seconds are far longer than this test plays, so the sound can't have ended by itself when
  // it is counted.
  SoundManager::ActiveSound(SoundType::OutGame_TADA, true, 10);
  UserDataManager::UserOptionData.SFX = false;  // the player switches sounds off while one is playing
  game.world->PlayFor(0.1);
  EXPECT_EQ(manager->CountPlaying(SoundType::OutGame_TADA), 0);
  UserDataManager::UserOptionData.SFX = true;

  SoundManager::ActiveSound(SoundType::UI_Touch);
  SoundManager::ActiveSound(SoundType::OutGame_DungeonEnter, false);
  manager->LoadAudio(GameStep::InGame, {});
  EXPECT_EQ(manager->CountPlaying(SoundType::UI_Touch), 0);
  // The sound continues after the switch, because clearOnLoadScene is false.
  EXPECT_EQ(manager->CountPlaying(SoundType::OutGame_DungeonEnter), 1);

  manager->StopSFX(true);
  SoundManager::ActiveSound(SoundType::InGame_Hit_01);
  // After StopSFX(true) a normal start is refused, even though the battle sounds are loaded now.
  // The last argument lets this one play anyway.
  SoundManager::ActiveSound(SoundType::InGame_StageClear, true, -1, true);
  EXPECT_EQ(manager->CountPlaying(SoundType::InGame_Hit_01), 0);
  EXPECT_EQ(manager->CountPlaying(SoundType::InGame_StageClear), 1);
}

// A jingle that is still playing when the player returns to the restaurant must not end abruptly.
TEST_F(Sounds, FadeOutWhenTheSceneChanges) {
  OpenRecorder();
  manager->Clear();
  manager->LoadAudio(GameStep::OutGame, {});  // loads the sounds again, now with a recorder
  const auto recordMaxVolume = [](float seconds) {
    const int frames = int(seconds * soundSampleRate);
    // Two values per frame, one for each channel. The music goes to its own buffer, so the maximum
    // covers only the sounds.
    std::vector<float> samples(size_t(frames) * 2), music(samples.size());
    MixForRecording(samples.data(), music.data(), frames);
    return *std::ranges::max_element(samples);
  };
  SoundManager::ActiveSound(SoundType::OutGame_TADA);
  // Mixing is what moves the recorded sound forward. The result isn't needed here, only a tune
  // that is under way when the scene changes.
  recordMaxVolume(0.1f);
  manager->LoadAudio(GameStep::InGame, {});
  recordMaxVolume(0.1f);
  // Measures from 0.1 to 0.2 seconds after the change, when the fading tune must still be heard.
  // The last measurement starts at 0.5 seconds and must be silent.
  EXPECT_GT(recordMaxVolume(0.1f), 0);
  recordMaxVolume(0.3f);
  EXPECT_EQ(recordMaxVolume(0.1f), 0);
  StopSoundSystem();
}

TEST(Touches, AreSentToTheWorldOnlyOutsideOfWidgets) {
  World world;
  Session::Current().IsLoading = false;
  world.Root().Add<EffectManager>();
  InputManager& input = world.Root().Add<InputManager>();
  Object& screen = world.Root().AddChild("Screen");
  screen.Add<Canvas>();
  Object& button = screen.AddChild("Button");
  button.Add<Box>([](Box& box) { box.size = {200, 200}; });
  button.Add<Button>();
  world.PlayFor(0.1);

  std::vector<std::string> touches;
  // The array keeps the subscriptions until the end of the test. As temporaries they would be gone
  // before the first touch.
  const Subscription subscriptions[] = {
      input.AddListener(InputManager::Touch::M1_Down,
                        [&](Vec2 pixel) { touches.push_back(fmt::format("down {}", pixel.x)); }),
      input.AddListener(InputManager::Touch::M1_Press,
                        [&](Vec2 pixel) { touches.push_back(fmt::format("held {}", pixel.x)); }),
      input.AddListener(InputManager::Touch::M1_Up,
                        [&](Vec2 pixel) { touches.push_back(fmt::format("up {}", pixel.x)); })};
  const auto sendTouch = [&](PointerPhase phase, Vec2 position, int finger = 0) {
    Input::Get().Post(PointerEvent{phase, position, finger});
    // One frame for each event, so that the listeners get them one after the other.
    world.PlayFrame(1 / 60.0);
  };
  const auto isRippleShown = [] { return EffectManager::GetUseEffect(EffectType::TouchEffect) != nullptr; };

  const Vec2 center = Screen::Get().size / 2;
  sendTouch(PointerPhase::Down, center);
  sendTouch(PointerPhase::Up, center);
  EXPECT_THAT(touches, ElementsAre());
  EXPECT_TRUE(isRippleShown());

  // Lets the first ripple end, because the check below could not tell it from a new one.
  world.PlayFor(1);
  Session::Current().IsLoading = true;
  sendTouch(PointerPhase::Down, {10, 10});
  EXPECT_FALSE(isRippleShown());
  // A second finger while the first is down. Its position 90 must not appear in the list.
  sendTouch(PointerPhase::Down, {90, 90}, 1);
  sendTouch(PointerPhase::Move, {20, 10});
  sendTouch(PointerPhase::Up, {20, 10});
  world.PlayFrame(1 / 60.0);
  // The frame of the second finger reports the first one as held at 10, the move as held at 20.
  // The extra frame after the release adds nothing.
  EXPECT_THAT(touches, ElementsAre("down 10", "held 10", "held 20", "up 20"));
}

TEST(Scenes, AreLoadedAndUnloadedWithProgress) {
  World world;
  // Builders and progress write to the same list, so the comparison also checks that the scene is
  // built between the first and the last progress.
  std::vector<std::string> steps;
  for (SceneType type : {SceneType::Common, SceneType::InGame})
    GameSceneManager::Register(type, [&steps](Object& scene) { steps.push_back("build " + scene.Name()); });
  GameSceneManager& scenes = world.Root().Add<GameSceneManager>();
  const auto progress = [&](float value) { steps.push_back(fmt::format("{}", value)); };

  const RoutineHandle loading = scenes.Start(scenes.LoadGameScene(SceneType::InGame, progress));
  EXPECT_FALSE(scenes.IsSceneLoaded(SceneType::InGame));
  world.PlayFor(0.1);
  EXPECT_TRUE(scenes.IsSceneLoaded(SceneType::InGame));
  EXPECT_TRUE(loading.IsRunning());  // it waits until the new objects have had their first frames
  world.PlayFor(0.4);
  EXPECT_FALSE(loading.IsRunning());
  EXPECT_THAT(steps, ElementsAre("0", "build InGame", "1", "1"));

  steps.clear();
  // The battle is already loaded, and the restaurant isn't loaded. So both routines end at once.
  const RoutineHandle unneededChanges[] = {scenes.Start(scenes.LoadGameScene(SceneType::InGame, progress)),
                                           scenes.Start(scenes.UnloadGameScene(SceneType::OutGame, progress))};
  EXPECT_FALSE(unneededChanges[0].IsRunning() || unneededChanges[1].IsRunning());
  // A routine without work still reports the full progress once, so that a loading bar can finish.
  EXPECT_THAT(steps, ElementsAre("1", "1"));

  scenes.Start(scenes.LoadGameScene(SceneType::Common, {}));
  world.PlayFor(0.5);
  // Handles become false when their object is destroyed, so they can be checked after the reload,
  // which raw pointers could not.
  const Handle<Object> battle = scenes.GetScene(SceneType::InGame), common = scenes.GetScene(SceneType::Common);
  const RoutineHandle reload = scenes.Start(scenes.Reload());
  // The battle is gone as soon as the reload starts, while the common scene lives until a later
  // frame.
  EXPECT_FALSE(battle);
  EXPECT_TRUE(common);
  world.PlayFor(1);
  EXPECT_FALSE(common);
  EXPECT_FALSE(reload.IsRunning());
}

TEST(Shakes, EndAtTheOriginalPosition) {
  World world;
  ShakeManager& shakes = world.Root().Add<ShakeManager>();
  Object& panel = world.Root().AddChild("Panel");
  Object& destroyed = world.Root().AddChild("Destroyed");
  panel.SetPosition({5, 6});
  shakes.RegistShake(panel, 0.5f, 1, true);
  shakes.RegistShake(destroyed, 1, 1, false);
  world.PlayFor(0.5);
  // If this were accepted, the panel would move farther than the 0.5 units allowed below, and
  // would still shake at the end.
  shakes.RegistShake(panel, 9, 9, true);  // is ignored, because the panel is already shaking
  // The manager still has a shake for this object and must cope with its disappearance.
  destroyed.Destroy();
  bool hasMoved = false;
  // These 20 frames reach 0.83 seconds of a shake that lasts 1 second. The 0.5 seconds after the
  // loop go past its end.
  for (int i = 0; i < 20; ++i) {
    world.PlayFrame(1 / 60.0);
    const float distance = (panel.Position() - Vec2{5, 6}).Length();
    EXPECT_LE(distance, 0.5001f);
    // Without this, a panel that doesn't shake at all would pass the test.
    hasMoved |= distance > 0;
  }
  EXPECT_TRUE(hasMoved);
  world.PlayFor(0.5);
  EXPECT_EQ(panel.Position(), (Vec2{5, 6}));
}

TEST(Depth, FollowsHeight) {
  World world;
  Object& field = world.Root().AddChild("Field");
  field.SetPosition({0, 1});
  // A depth of the parent that must not leak into the result: the children are aligned by their
  // world depth.
  field.SetDepth(7);
  Object& alignedOnce = field.AddChild("Once");
  alignedOnce.SetPosition({0, 2.5f});
  alignedOnce.Add<AlignDepthPosition>([](AlignDepthPosition& align) { align.onlyOne = true; });
  Object& alwaysAligned = field.AddChild("Always");
  alwaysAligned.Add<AlignDepthPosition>();
  alignedOnce.SetPosition({0, 5});
  alwaysAligned.SetPosition({0, 5});
  world.PlayFor(0.1);
  // Aligned when it was added, at height 1 + 2.5 = 3.5. The later move to 5 has no effect, while
  // the other object follows to 1 + 5 = 6.
  EXPECT_FLOAT_EQ(alignedOnce.WorldDepth(), 3.5f);
  EXPECT_FLOAT_EQ(alwaysAligned.WorldDepth(), 6);
}

// Rounding errors must not change which of two people at the same height is in front.
TEST(Depth, StaysTheSameIfTheHeightDoesntChange) {
  World world;
  Object& field = world.Root().AddChild("Field");
  Object& person = field.AddChild("Person");
  person.Add<AlignDepthPosition>();
  int changes = 0;
  for (int i = -500; i < 500; ++i) {
    person.SetPosition({0, float(i) * 0.0137f});
    // This frame may change the depth, because the person has just moved. The five frames after it
    // may not.
    world.PlayFrame(0.02);
    for (int frame = 0; frame < 5; ++frame) {
      const float previousDepth = person.WorldDepth();
      world.PlayFrame(0.02);
      // Compares exactly on purpose: the smallest difference could swap two people at the same
      // height.
      changes += person.WorldDepth() != previousDepth;
    }
    ASSERT_NEAR(person.WorldDepth(), person.Position().y, 0.0002);
  }
  EXPECT_EQ(changes, 0);
}

TEST(AnimationReceiver, AlsoCallsCallbacksThatAreAddedDuringTheEvent) {
  World world;
  AnimationReceiver& receiver = world.Root().Add<AnimationReceiver>();
  std::string calls;
  receiver.RegistReceiveEvent("Reroll", [&] {
    // Adds so many callbacks that the list needs new memory while this callback is still running.
    for (char name = 'b'; name <= 'k'; ++name) receiver.RegistReceiveEvent("Reroll", [&calls, name] { calls += name; });
    // Runs after the ten callbacks were added but before they are called, so 'a' comes first. Here
    // `calls` is reached through the captures of a callback whose list may have moved.
    calls += 'a';
  });
  receiver.Receive("Reroll");
  EXPECT_EQ(calls, "abcdefghijk");
}
}  // namespace
