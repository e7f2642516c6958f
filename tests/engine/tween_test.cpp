#include "engine/view/tween.h"

#include <gmock/gmock.h>

#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

namespace {
struct TweenTest : testing::Test {
  World world;
  Object& object = world.Root().AddChild("thing");
  int endCount = 0;

  TweenPosition_Local& Add(const std::function<void(TweenPosition_Local&)>& setup = [](auto&) {}) {
    return object.Add<TweenPosition_Local>([&](TweenPosition_Local& tween) {
      tween.SetPosition({0, 0}, {10, 0});
      tween.SetCallback([this] { ++endCount; });
      setup(tween);
    });
  }
  float X() const { return object.Position().x; }
  void Run(double seconds) {
    for (int i = int(std::lround(seconds * 100)); i > 0; --i) world.PlayFrame(0.01);
  }
};
}  // namespace

TEST_F(TweenTest, RunsOnceBackAndForthOrInALoop) {
  using T = TweenPosition_Local;
  const auto type = [](TweenPlayType type, float repeatDelay = 0, float time = 1) {
    return [=](T& t) { t.repeatMode = type, t.repeatDelay = repeatDelay, t.secondsPerRun = time; };
  };
  struct ExpectedState {
    double time;
    float x;
    int endCount;
  };
  const struct {
    const char* name;
    std::function<void(T&)> setup;
    bool reverse;
    std::vector<ExpectedState> expectedStates;
    bool isRunning;
  } cases[] = {
      {"once",
       type(TweenPlayType::Once),
       false,
       {{0, 0, 0}, {0.3, 3, 0}, {0.97, 9.7f, 0}, {1.05, 10, 1}, {3, 10, 1}},
       false},
      {"once backwards", type(TweenPlayType::Once), true, {{0, 10, 0}, {0.3, 7, 0}, {1.05, 0, 1}, {3, 0, 1}}, false},
      {"delayed", [](T& t) { t.startDelay = 0.5f; }, false, {{0.45, 0, 0}, {1, 5, 0}, {1.55, 10, 1}}, false},
      {"overshooting",
       [](T& t) {
         t.easingCurve = Curve({{0, 0}, {0.5f, 1.2f}, {1, 1}});
       },
       false,
       {{0.5, 12, 0}, {1.1, 10, 1}},
       false},
      {"ping-pong",
       type(TweenPlayType::PingPong, 0.2f),
       false,
       {{0.5, 5, 0}, {1.1, 10, 1}, {1.7, 5, 1}, {2.3, 0, 2}, {2.9, 5, 2}},
       true},
      {"loop", type(TweenPlayType::Loop), false, {{0.5, 5, 0}, {1.25, 2.5f, 1}, {9.75, 7.5f, 9}}, true},
      {"loop with a delay", type(TweenPlayType::Loop, 0.5f), false, {{0.9, 9, 0}, {1.3, 0, 1}, {2, 5, 1}}, true},
      {"loop backwards", type(TweenPlayType::Loop), true, {{0.25, 7.5f, 0}, {1.25, 7.5f, 1}, {9.75, 2.5f, 9}}, true},
      {"run of 0 seconds", type(TweenPlayType::Once, 0, 0), false, {{0, 0, 0}, {0.01, 10, 1}, {1, 10, 1}}, false},
      {"loop of 0 seconds", type(TweenPlayType::Loop, 0, 0), false, {{0, 0, 0}, {0.05, 10, 5}}, true},
      {"ping-pong of 0 seconds", type(TweenPlayType::PingPong, 0, 0), false, {{0.01, 10, 1}, {0.02, 0, 2}}, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    endCount = 0;
    TweenPosition_Local& tween = Add(c.setup);
    EXPECT_FALSE(tween.IsEnabled());
    tween.Play(c.reverse);
    double currentTime = 0;
    for (const ExpectedState& expected : c.expectedStates) {
      Run(expected.time - currentTime);
      currentTime = expected.time;
      EXPECT_NEAR(X(), expected.x, 0.25f) << "at " << expected.time;
      EXPECT_EQ(endCount, expected.endCount) << "at " << expected.time;
    }
    EXPECT_EQ(tween.IsEnabled(), c.isRunning);
    tween.Stop();
  }
}

TEST_F(TweenTest, CanBeStoppedReversedAndContinued) {
  TweenPosition_Local& tween = Add();
  tween.Play();
  Run(0.4);
  tween.Play();  // a running tween isn't restarted
  EXPECT_NEAR(X(), 4, 0.01f);
  tween.Stop();
  Run(1);
  EXPECT_NEAR(X(), 4, 0.01f);
  tween.PlayContinue();
  Run(0.2);
  EXPECT_NEAR(X(), 6, 0.01f);
  tween.PlayContinue(true);
  Run(0.5);
  EXPECT_NEAR(X(), 1, 0.01f);
  Run(0.2);
  EXPECT_EQ(endCount, 1);
  EXPECT_EQ(X(), 0);

  // The callback may change the tween: here it plays the tween once in reverse.
  tween.SetCallback([&] {
    ++endCount;
    tween.SetCallback({});
    tween.Play(true);
  });
  tween.Play();
  Run(1.3);
  EXPECT_NEAR(X(), 7, 0.2f);
  Run(1);
  EXPECT_EQ(X(), 0);
  EXPECT_EQ(endCount, 2);
  EXPECT_FALSE(tween.IsEnabled());
}

TEST_F(TweenTest, TemplatesAndCopiesPlayAtTheStartIfTheyHaveOnPlayStart) {
  const Template& blinking = *Template::Parse(R"({
    "TweenScale": {"playsOnStart": true, "secondsPerRun": 0.5, "startDelay": 0.2, "repeatMode": "Loop",
                   "easingCurve": "easeIn", "startScale": [2, 2], "endScale": [4, 0]}})",
                                              "blinking");
  Object& original = blinking.CreateObject(world.Root());
  Run(0.46);
  EXPECT_NEAR(original.Scale().x, 2.5f, 0.1f);
  Object& copy = CopyObject(original, world.Root());
  EXPECT_EQ(copy.Scale(), Vec2(2, 2));
  Run(0.15);
  EXPECT_EQ(copy.Scale(), Vec2(2, 2));
  Run(0.31);
  EXPECT_NEAR(copy.Scale().x, 2.5f, 0.1f);
}

TEST_F(TweenTest, UsesGameOrRealTimeAndPlaysItsSoundOnce) {
  std::vector<int> sounds;
  Tween::playStartSound = [&](int sound) { sounds.push_back(sound); };
  Tween& game = object.Add<Tween>([](Tween& tween) { tween.startSoundType = 4; });
  Tween& real = object.Add<Tween>([](Tween& tween) {
    tween.usesRealTime = true;
    tween.startSoundType = 5;
    tween.startDelay = 0.1f;
    tween.secondsPerRun = 0.1f;
    tween.repeatMode = TweenPlayType::Loop;
  });
  world.time.scale = 0;
  game.Play();
  real.Play();
  EXPECT_THAT(sounds, testing::IsEmpty());
  Run(1);
  EXPECT_THAT(sounds, testing::ElementsAre(5));
  EXPECT_EQ(game.curTime, 0);
  world.time.scale = 3;
  Run(0.2);
  EXPECT_NEAR(game.curTime, 0.6f, 1e-4f);
  EXPECT_THAT(sounds, testing::ElementsAre(5, 4));
  Tween::playStartSound = nullptr;
}

TEST_F(TweenTest, EachTweenChangesItsProperty) {
  Object& screen = world.Root().AddChild("screen");
  screen.Add<Canvas>();
  Object& widget = screen.AddChild("widget");
  Box& box = widget.Add<Box>([](Box& b) { b.size = {100, 100}; });
  Image& image = widget.Add<Image>();
  Label& label = widget.Add<Label>();
  Sprite& sprite = object.Add<Sprite>();
  const Color red{255, 0, 0, 255}, clear{0, 0, 255, 55};

  // Positions and scales may overshoot, but colours and corners are limited to their end values.
  TweenPosition_UI& slide = widget.Add<TweenPosition_UI>();
  slide.SetPosition({0, 0}, {100, 50});
  slide.SetTarget(object);  // ignored, because the object isn't a widget
  slide.Process(1.2f);
  EXPECT_NEAR(box.position.x, 120, 1e-3f);
  EXPECT_NEAR(box.position.y, 60, 1e-3f);
  EXPECT_EQ(widget.Position(), Vec2());

  object.SetParent(screen);
  screen.SetPosition({5, 5});
  TweenPosition_World& fly = object.Add<TweenPosition_World>();
  fly.SetPosition({0, 0}, {10, 20});
  fly.Process(0.5f);
  EXPECT_EQ(object.WorldPosition(), Vec2(5, 10));

  object.Add<TweenRotation_Local>([](auto& tween) { tween.endEulerAngle = 90; }).Process(-0.1f);
  EXPECT_FLOAT_EQ(object.Rotation(), -9);

  for (TweenColor* tween : std::initializer_list<TweenColor*>{
           &object.Add<TweenColor_Sprite>(), &widget.Add<TweenColor_UIImage>(), &widget.Add<TweenColor_Text>()}) {
    tween->SetStartColor(red);
    tween->SetEndColor(clear);
    tween->Process(tween == object.Get<TweenColor_Sprite>() ? 0.5f : 1.2f);
  }
  EXPECT_EQ(sprite.tint, Color(128, 0, 128, 155));
  EXPECT_EQ(image.tint, clear);
  EXPECT_EQ(label.tint.Times(label.style.color), clear);

  widget.Add<TweenUGUI_Size_Anchor>([](auto& tween) { tween.endCornerOffsets = {{-50, -20}, {30, 40}}; }).Process(1.2f);
  EXPECT_EQ(box.Area().Size(), Vec2(80, 60));
  EXPECT_EQ(box.CanvasArea().min, Vec2(-45, -15));
}

TEST_F(TweenTest, ARandomStartMayBeAtAnyTimeOfTheRun) {
  TweenPosition_Local& tween = Add([](auto& t) { t.randomStart = true, t.secondsPerRun = 8; });
  float min = 8, max = 0;
  for (int i = 0; i < 50; ++i) {
    tween.Play();
    min = std::min(min, tween.curTime);
    max = std::max(max, tween.curTime);
    tween.Stop();
  }
  EXPECT_LT(min, 2);
  EXPECT_GT(max, 6);
  EXPECT_GE(min, 0);
  EXPECT_LE(max, 8);
}
