// Sound, touch, scenes, shaking and the small parts of templates.
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/view/visual.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "flow/game_scene_manager.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "media/scene_parts.h"
#include "media/shake_manager.h"
#include "media/sound_manager.h"
#include "playerdata/game.h"
#include "playerdata/owned/option_data.h"
#include "reports.h"

using testing::ElementsAre;

namespace {
struct Sounds : testing::Test {
  Sounds() {
    game.Start();
    manager = &game.world->Root().Add<SoundManager>([](SoundManager& sounds) {
      sounds.OutGame = {{.SoundType = SoundType::UI_Touch},
                        {.SoundType = SoundType::OutGame_TADA, .RepeatCount = 3},
                        {.SoundType = SoundType::OutGame_DungeonEnter}};
      sounds.InGame = {{.SoundType = SoundType::InGame_Hit_01}, {.SoundType = SoundType::InGame_StageClear}};
    });
    manager->LoadAudio(GameStep::OutGame, {});
  }
  Game game;
  SoundManager* manager;
};

TEST_F(Sounds, EqualOnesKeepApart) {
  SoundManager::ActiveSound(SoundType::UI_Touch);
  SoundManager::ActiveSound(SoundType::UI_Touch);
  EXPECT_EQ(manager->Playing(SoundType::UI_Touch), 1);
  game.world->Step(0.05);
  SoundManager::ActiveSound(SoundType::UI_Touch);
  EXPECT_EQ(manager->Playing(SoundType::UI_Touch), 2);
  for (int i = 0; i < 2; ++i, game.world->Step(0.05)) SoundManager::ActiveSound(SoundType::OutGame_TADA);
  EXPECT_EQ(manager->Playing(SoundType::OutGame_TADA), 1);  // tunes begin anew
}

TEST_F(Sounds, EndByGameTimeOnlyWhereATimeIsGiven) {
  game.world->time.scale = 3;
  SoundManager::ActiveSound(SoundType::OutGame_TADA, true, 0.5f);  // three times
  game.world->Step(0.45);
  EXPECT_EQ(manager->Playing(SoundType::OutGame_TADA), 1);
  game.world->Step(0.1);
  EXPECT_EQ(manager->Playing(SoundType::OutGame_TADA), 0);

  const float length = Sound("OutGame_DungeonEnter").Length();
  SoundManager::ActiveSound(SoundType::OutGame_DungeonEnter);
  game.world->Step(length * 0.8);
  EXPECT_EQ(manager->Playing(SoundType::OutGame_DungeonEnter), 1);
  game.world->Step(length * 0.3);
  EXPECT_EQ(manager->Playing(SoundType::OutGame_DungeonEnter), 0);
}

TEST_F(Sounds, AreRefusedWhileTheyDontFit) {
  Reports reports;
  SoundManager::ActiveSound(SoundType::InGame_Hit_01);  // of the other half
  EXPECT_EQ(manager->Playing(SoundType::InGame_Hit_01), 0);
  EXPECT_EQ(reports.size(), 1);
  UserDataManager::UserOptionData.SFX = false;
  SoundManager::ActiveSound(SoundType::UI_Touch);
  UserDataManager::UserOptionData.SFX = true;
  EXPECT_EQ(manager->Playing(SoundType::UI_Touch), 0);
  SoundManager::ActiveSound(SoundType::OutGame_TADA, true, 10);
  UserDataManager::UserOptionData.SFX = false;  // the player wants silence now
  game.world->Step(0.1);
  EXPECT_EQ(manager->Playing(SoundType::OutGame_TADA), 0);
  UserDataManager::UserOptionData.SFX = true;

  SoundManager::ActiveSound(SoundType::UI_Touch);
  SoundManager::ActiveSound(SoundType::OutGame_DungeonEnter, false);
  manager->LoadAudio(GameStep::InGame, {});
  EXPECT_EQ(manager->Playing(SoundType::UI_Touch), 0);
  EXPECT_EQ(manager->Playing(SoundType::OutGame_DungeonEnter), 1);  // outlives the switch

  manager->StopSFX(true);
  SoundManager::ActiveSound(SoundType::InGame_Hit_01);
  SoundManager::ActiveSound(SoundType::InGame_StageClear, true, -1, true);
  EXPECT_EQ(manager->Playing(SoundType::InGame_Hit_01), 0);
  EXPECT_EQ(manager->Playing(SoundType::InGame_StageClear), 1);
}

// A fanfare that still plays when the player goes home isn't cut off.
TEST_F(Sounds, FadeWithTheHalfThatIsLeft) {
  OpenRecorder();
  manager->Clear();
  manager->LoadAudio(GameStep::OutGame, {});  // now to be heard
  const auto loudest = [](float seconds) {
    const int frames = int(seconds * soundRate);
    std::vector<float> all(size_t(frames) * 2), music(all.size());
    Record(all.data(), music.data(), frames);
    return *std::ranges::max_element(all);
  };
  SoundManager::ActiveSound(SoundType::OutGame_TADA);
  loudest(0.1f);
  manager->LoadAudio(GameStep::InGame, {});
  loudest(0.1f);
  EXPECT_GT(loudest(0.1f), 0);
  loudest(0.3f);
  EXPECT_EQ(loudest(0.1f), 0);
  CloseSpeakers();
}

TEST(Touches, ReachTheWorldOnlyBesideTheInterface) {
  World world;
  Session::Current().IsLoading = false;
  world.Root().Add<EffectManager>();
  InputManager& input = world.Root().Add<InputManager>();
  Object& screen = world.Root().AddChild("Screen");
  screen.Add<Canvas>();
  Object& button = screen.AddChild("Button");
  button.Add<Box>([](Box& box) { box.size = {200, 200}; });
  button.Add<Button>();
  world.Step(0.1);

  std::vector<std::string> heard;
  const Subscription ears[] = {
      input.AddListener(InputManager::Touch::M1_Down, [&](Vec2 at) { heard.push_back(fmt::format("down {}", at.x)); }),
      input.AddListener(InputManager::Touch::M1_Press, [&](Vec2 at) { heard.push_back(fmt::format("held {}", at.x)); }),
      input.AddListener(InputManager::Touch::M1_Up, [&](Vec2 at) { heard.push_back(fmt::format("up {}", at.x)); })};
  const auto play = [&](PointerPhase phase, Vec2 place, int finger = 0) {
    Input::Get().Post(PointerEvent{phase, place, finger});
    world.Frame(1 / 60.0);
  };
  const auto ripples = [] { return EffectManager::GetUseEffect(EffectType::TouchEffect) != nullptr; };

  const Vec2 middle = Screen::Get().size / 2;
  play(PointerPhase::Down, middle);
  play(PointerPhase::Up, middle);
  EXPECT_THAT(heard, ElementsAre());
  EXPECT_TRUE(ripples());

  world.Step(1);
  Session::Current().IsLoading = true;
  play(PointerPhase::Down, {10, 10});
  EXPECT_FALSE(ripples());
  play(PointerPhase::Down, {90, 90}, 1);
  play(PointerPhase::Move, {20, 10});
  play(PointerPhase::Up, {20, 10});
  world.Frame(1 / 60.0);
  EXPECT_THAT(heard, ElementsAre("down 10", "held 10", "held 20", "up 20"));
}

TEST(Scenes, ComeAndGoOneAfterAnother) {
  World world;
  std::vector<std::string> steps;
  for (SceneType type : {SceneType::Common, SceneType::InGame})
    GameSceneManager::Register(type, [&steps](Object& scene) { steps.push_back("build " + scene.Name()); });
  GameSceneManager& scenes = world.Root().Add<GameSceneManager>();
  const auto progress = [&](float value) { steps.push_back(fmt::format("{}", value)); };

  const RoutineHandle loading = scenes.Start(scenes.LoadGameScene(SceneType::InGame, progress));
  EXPECT_FALSE(scenes.IsSceneLoaded(SceneType::InGame));
  world.Step(0.1);
  EXPECT_TRUE(scenes.IsSceneLoaded(SceneType::InGame));
  EXPECT_TRUE(loading.IsRunning());  // it settles
  world.Step(0.4);
  EXPECT_FALSE(loading.IsRunning());
  EXPECT_THAT(steps, ElementsAre("0", "build InGame", "1", "1"));

  steps.clear();
  const RoutineHandle ended[] = {scenes.Start(scenes.LoadGameScene(SceneType::InGame, progress)),      // it is there
                                 scenes.Start(scenes.UnloadGameScene(SceneType::OutGame, progress))};  // it isn't
  EXPECT_FALSE(ended[0].IsRunning() || ended[1].IsRunning());
  EXPECT_THAT(steps, ElementsAre("1", "1"));

  scenes.Start(scenes.LoadGameScene(SceneType::Common, {}));
  world.Step(0.5);
  const Handle<Object> battle = scenes.GetScene(SceneType::InGame), common = scenes.GetScene(SceneType::Common);
  const RoutineHandle reload = scenes.Start(scenes.Reload());
  EXPECT_FALSE(battle);
  EXPECT_TRUE(common);
  world.Step(1);
  EXPECT_FALSE(common);
  EXPECT_FALSE(reload.IsRunning());
}

TEST(Shakes, EndWhereTheyBegan) {
  World world;
  ShakeManager& shakes = world.Root().Add<ShakeManager>();
  Object& panel = world.Root().AddChild("Panel");
  Object& gone = world.Root().AddChild("Gone");
  panel.SetPosition({5, 6});
  shakes.RegistShake(panel, 0.5f, 1, true);
  shakes.RegistShake(gone, 1, 1, false);
  world.Step(0.5);
  shakes.RegistShake(panel, 9, 9, true);  // changes nothing
  gone.Destroy();
  bool hasMoved = false;
  for (int i = 0; i < 20; ++i) {
    world.Frame(1 / 60.0);
    const float distance = (panel.Position() - Vec2{5, 6}).Length();
    EXPECT_LE(distance, 0.5001f);
    hasMoved |= distance > 0;
  }
  EXPECT_TRUE(hasMoved);
  world.Step(0.5);
  EXPECT_EQ(panel.Position(), (Vec2{5, 6}));
}

TEST(Depth, FollowsHeight) {
  World world;
  Object& field = world.Root().AddChild("Field");
  field.SetPosition({0, 1});
  field.SetDepth(7);
  Object& once = field.AddChild("Once");
  once.SetPosition({0, 2.5f});
  once.Add<AlignDepthPosition>([](AlignDepthPosition& align) { align.onlyOne = true; });
  Object& always = field.AddChild("Always");
  always.Add<AlignDepthPosition>();
  once.SetPosition({0, 5});
  always.SetPosition({0, 5});
  world.Step(0.1);
  EXPECT_FLOAT_EQ(once.WorldDepth(), 3.5f);
  EXPECT_FLOAT_EQ(always.WorldDepth(), 6);
}

// Otherwise two people at the same height would be drawn in front by turns.
TEST(Depth, SettlesAtEveryHeight) {
  World world;
  Object& field = world.Root().AddChild("Field");
  Object& person = field.AddChild("Person");
  person.Add<AlignDepthPosition>();
  int changes = 0;
  for (int i = -500; i < 500; ++i) {
    person.SetPosition({0, float(i) * 0.0137f});
    world.Frame(0.02);
    for (int frame = 0; frame < 5; ++frame) {
      const float before = person.WorldDepth();
      world.Frame(0.02);
      changes += person.WorldDepth() != before;
    }
    ASSERT_NEAR(person.WorldDepth(), person.Position().y, 0.0002);
  }
  EXPECT_EQ(changes, 0);
}
}  // namespace
