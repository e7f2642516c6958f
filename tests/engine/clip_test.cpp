#include "engine/view/clip.h"

#include <gmock/gmock.h>

#include "engine/files/assets.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"
#include "reports.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
Curve ReadCurve(std::string text) {
  Curve curve;
  Read(curve, *DataFile::Parse(std::move(text), "curve")->Root());
  return curve;
}

struct ClipTest : testing::Test {
  World world;
  Object& thing = world.Root().AddChild("thing");
  std::string events;
  std::vector<Subscription> heard;

  template <class Player = ClipPlayer>
  Player& Add(const std::function<void(Player&)>& setup = [](Player&) {}) {
    Player& player = thing.Add<Player>(setup);
    heard.push_back(player.event.Listen([this](const ClipEvent& event) { events += event.name; }));
    heard.push_back(player.ended.Listen([this] { events += "."; }));
    return player;
  }
  std::string Events() { return std::exchange(events, {}); }
  void Run(double realSeconds, double frame = 1 / 60.) {
    for (int i = int(std::lround(realSeconds / frame)); i > 0; --i) world.Frame(frame);
  }
};
}  // namespace

TEST(Curve, GoesThroughItsPoints) {
  const struct {
    const char* curve;
    float time, value;
  } cases[] = {
      {R"("linear")", 0.3f, 0.3f},
      {R"("linear")", 1.5f, 1.5f},
      {R"("easeIn")", 0.5f, 0.25f},
      {R"("easeOut")", 0.5f, 0.75f},
      {R"("easeInOut")", 0.25f, 0.15625f},
      {R"("overshoot")", 0.6f, 1.1f},
      {R"("bounce")", 0.5f, 0.765625f},
      {R"("hold")", 0.99f, 0},
      {R"("hold")", 1, 1},
      {"[[0, 3]]", 7, 3},             // the same everywhere
      {"[[0, 0], [2, 4]]", 0.5f, 1},  // straight between two
      {"[[0, 0], [2, 4]]", 3, 4},     // its last value beyond the end
      {"[[1, 4], [0, 2]]", -1, 2},
      {"[[0, 0], [1, 1], [1, 5], [2, 5]]", 1, 5},  // a jump
      {"[[0, 0], [0.5, 1.2], [1, 1]]", 0.5f, 1.2f},
  };
  for (const auto& c : cases) EXPECT_NEAR(ReadCurve(c.curve).At(c.time), c.value, 0.002) << c.curve << " at " << c.time;

  const Curve steep = ReadCurve("[[0, 0], [0.1, 0], [0.2, 1], [0.9, 1], [1, 0]]");
  for (float time = 0; time < 1; time += 0.01f) {
    EXPECT_GE(steep.At(time), -1e-5f) << time;
    EXPECT_LE(steep.At(time), 1 + 1e-5f) << time;
  }
  EXPECT_EQ(WriteText(ReadCurve(R"("bounce")")), R"("bounce")");
  EXPECT_EQ(WriteText(ReadCurve("[[0, 3]]")), "[[0.0,3.0]]");
}

TEST_F(ClipTest, EventsComeOnceAndInOrderAtAnyFrameLengthAndSpeed) {
  Clip clip{.length = 0.4f, .events = {{0, "a"}, {0.1f, "b"}, {0.1f, "c"}, {0.4f, "d"}, {9, "e"}}};
  for (const bool loop : {false, true})
    for (const float scale : {1.f, 3.f, 0.1f})
      for (const double frame : {1 / 240., 1 / 60., 0.05, 0.25, 3.}) {
        SCOPED_TRACE(fmt::format("loop {} scale {} frame {}", loop, scale, frame));
        clip.loop = loop;
        world.time.scale = scale;
        ClipPlayer& player = Add<ClipPlayer>();
        player.speed = 0.5f / scale;
        player.Play(clip);
        Run(3, frame);  // 1.5 seconds of the clip
        EXPECT_EQ(Events(), loop ? "abcdeabcdeabcdeabc" : "abcde.");
        EXPECT_NEAR(player.Position(), loop ? 0.3f : 0.4f, 1e-3);
        heard.clear();
        player.Stop();
      }
}

TEST_F(ClipTest, AShotForEachTriggerAtAnySpeed) {
  struct Shooter : Component {
    float delay = 0;
    int shots = 0;
    void Frame(float seconds) override {
      if ((delay -= seconds) > 0) return;
      delay = 0.2f;
      ++shots;
      Owner().Get<Animator>()->SetTrigger("Attack");
    }
  };
  COMPONENT(Shooter)
  Shooter& shooter = thing.Add<Shooter>();
  Add<Animator>([](Animator& animator) { animator.map = "test/guard"; });
  for (const float scale : {1.f, 2.f, 3.f})
    for (const double frame : {1 / 144., 1 / 60., 0.04, 0.1}) {
      SCOPED_TRACE(fmt::format("scale {} frame {}", scale, frame));
      world.time.scale = scale;
      shooter.shots = 0;
      Run(20, frame);
      const std::string heard = Events();
      EXPECT_NEAR(std::count(heard.begin(), heard.end(), 'H'), shooter.shots, 1);
    }
}

TEST_F(ClipTest, WhatIsLeftOfAFrameCountsForTheNextClip) {
  const Clip clip{.length = 0.05f};
  for (const double frame : {0.01, 0.02, 0.5}) {
    ClipPlayer& player = Add<ClipPlayer>();
    player.Play(clip);
    heard.push_back(player.ended.Listen([&] { player.Play(clip); }));
    Run(1, frame);
    EXPECT_EQ(Events().size(), 20) << frame;
    heard.clear();
    player.Stop();
  }

  // Clips without length that start each other don't hang the game.
  const Clip empty{.length = 0};
  ClipPlayer& player = Add<ClipPlayer>();
  heard.push_back(player.ended.Listen([&] { player.Play(empty); }));
  player.Play(empty);
  Run(0.1);
  EXPECT_GE(Events().size(), 1);
}

TEST_F(ClipTest, AListenerMayHoldHideOrDestroyWhatPlays) {
  const Clip clip{.length = 1, .events = {{0.2f, "a"}, {0.4f, "b"}}};
  std::function<void()> act;
  ClipPlayer& player = Add<ClipPlayer>();
  heard.push_back(player.event.Listen([&](const ClipEvent&) { act(); }));
  player.Play(clip);
  act = [&] { player.speed = 0; };
  Run(1, 1);
  EXPECT_EQ(Events(), "a");
  EXPECT_FLOAT_EQ(player.Position(), 0.2f);
  EXPECT_TRUE(player.IsPlaying());

  player.speed = 1;
  act = [&] { thing.SetActive(false); };
  Run(2, 1);
  EXPECT_EQ(Events(), "b");
  thing.SetActive(true);
  Run(2, 1);
  EXPECT_EQ(Events(), ".");

  player.Play(clip);
  act = [&] { thing.Destroy(); };
  Run(2, 1);
  EXPECT_EQ(Events(), "a");
}

TEST_F(ClipTest, OneThatIgnoresThePauseCountsRealSecondsOnlyThere) {
  const Clip clip{.length = 4};
  ClipPlayer& brave = Add<ClipPlayer>([](ClipPlayer& player) { player.ignorePause = true; });
  ClipPlayer& other = Add<ClipPlayer>();
  brave.Play(clip);
  other.Play(clip);
  world.time.scale = 0;
  Run(1);
  world.time.scale = 2;
  Run(0.5);
  EXPECT_NEAR(brave.Position(), 2, 1e-3);
  EXPECT_NEAR(other.Position(), 1, 1e-3);
}

TEST_F(ClipTest, TracksMovePartsFromWhereTheyStand) {
  Object& arm = thing.AddChild("Body").AddChild("Arm");
  arm.SetPosition({5, 1});
  const Clip wave{.length = 1,
                  .events = {{0.5f, "Now"}},
                  .tracks = {{.part = "Arm", .property = ClipProperty::x, .keys = {{0, 0}, {1, 10}}},
                             {.part = "Body", .property = ClipProperty::scale, .keys = {{0, 1}, {1, 3}}},
                             {.part = "Arm", .property = ClipProperty::active, .keys = {{0, 1}, {0.9f, 0}}}}};
  const Clip turn{.length = 1, .tracks = {{.part = "Arm", .property = ClipProperty::rotation, .keys = {{0, 30}}}}};
  ClipPlayer& player = Add<ClipPlayer>();
  player.Play(wave);
  float now = 0;
  heard.push_back(player.event.Listen([&](const ClipEvent&) { now = arm.Position().x; }));
  world.Frame(0.8);
  EXPECT_FLOAT_EQ(now, 10);  // as it was at the event, not at the end of the frame
  EXPECT_EQ(arm.Position(), Vec2(13, 1));
  EXPECT_FLOAT_EQ(arm.Parent()->Scale().y, 2.6f);
  player.Sample(0.95f);
  EXPECT_FALSE(arm.IsActive());

  arm.SetPosition({105, 1});  // the game moves it meanwhile
  player.Sample(0.1f);
  EXPECT_EQ(arm.Position(), Vec2(106, 1));

  player.Play(turn);  // what this one doesn't move stands again as before
  EXPECT_EQ(arm.Position(), Vec2(105, 1));
  EXPECT_EQ(arm.Rotation(), 30);
  EXPECT_EQ(arm.Parent()->Scale(), Vec2(1, 1));

  player.Stop();  // and lets go
  arm.SetRotation(10);
  world.Frame(0.1);
  EXPECT_EQ(arm.Rotation(), 10);
}

TEST_F(ClipTest, TracksFadeAndExchangeWhatIsDrawn) {
  Sprite& sprite = thing.AddChild("Sprite").Add<Sprite>();
  Box& box = thing.AddChild("Widget").Add<Box>();
  const auto fade = [](const char* part) {
    return ClipTrack{.part = part, .property = ClipProperty::alpha, .keys = {{0, 1}, {1, 0}}};
  };
  const Clip clip{.length = 1, .tracks = {fade("Sprite"), fade("Widget")}};
  const Clip other{.length = 1};
  sprite.tint = {255, 0, 0, 51};
  ClipPlayer& player = Add<ClipPlayer>();
  player.Play(clip);
  for (const float time : {0.1f, 0.77f}) {
    player.Sample(time);
    EXPECT_NEAR(sprite.tint.a, 255 * (1 - time), 1);
    EXPECT_FLOAT_EQ(box.fade, 1 - time);
  }
  player.Play(other);
  EXPECT_EQ(sprite.tint, Color(255, 0, 0, 51));
  EXPECT_EQ(box.fade, 1);
}

TEST_F(ClipTest, KeysMayHaveColoursAndWaysOfTheirOwn) {
  ClipTrack fill, tint, count;
  const auto read = [](ClipTrack& track, const char* text) { Read(track, *DataFile::Parse(text, "track")->Root()); };
  read(fill, R"({"property": "amount", "ease": "hold", "keys": [[0, 0], [1, 0.4], [2, 1, "linear"]]})");
  read(tint, R"({"property": "tint", "keys": [[0, "#000000"], [1, "#ff8000"]]})");
  read(count, R"({"property": "count", "keys": [[0, 0], [1, 1]]})");
  Image& image = thing.Add<Image>([](Image& i) { i.tint = {1, 2, 3, 50}; });
  Label& label = thing.Add<Label>();
  ClipPlayer& player = Add<ClipPlayer>();
  const Clip clip{.length = 2, .tracks = {fill, tint, count}}, other;
  player.Play(clip);
  player.Sample(0.5f);
  EXPECT_EQ(image.amount, 0);
  EXPECT_EQ(image.tint, Color(128, 64, 0, 50));
  EXPECT_EQ(label.Counted(), 0.5f);
  player.Sample(1.5f);
  EXPECT_FLOAT_EQ(image.amount, 0.7f);
  EXPECT_EQ(image.tint, Color(255, 128, 0, 50));
  player.Play(other);
  EXPECT_EQ(image.amount, 1);
  EXPECT_EQ(image.tint, Color(1, 2, 3, 50));
  EXPECT_EQ(label.Counted(), 1);
}

TEST_F(ClipTest, OneClipPlaysOthersOnItsParts) {
  Object &left = thing.AddChild("Left"), &right = thing.AddChild("Right");
  Object &leftHat = left.AddChild("Hat"), &rightHat = right.AddChild("Hat");
  ClipPlayer& player = Add<ClipPlayer>();
  player.Play("test/relay#relay");
  const struct {
    float time, left, hat, turn, right;
  } cases[] = {
      {0, 2, 1, 0, 2},                           // all wait in their first pose
      {0.2f, 2, 1, 0, 6},                        //
      {0.3f, 6, 1.5f, 0, 10},                    //
      {0.5f, 10, 2.5f, 0, 0},                    // the right one has ended
      {0.75f, 0, 3, 45, 0},   {1, 2, 1, 90, 0},  // the left one begins anew
      {1.4f, 0, 3, 90, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.time);
    player.Sample(c.time);
    EXPECT_NEAR(left.Position().y, c.left, 1e-3);
    EXPECT_NEAR(leftHat.Scale().x, c.hat, 1e-3);
    EXPECT_NEAR(left.Rotation(), c.turn, 1e-3);
    EXPECT_NEAR(right.Position().y, c.right, 1e-3);
    EXPECT_EQ(rightHat.Position().x, 7);
  }
  player.Play("test/relay#relay");
  Run(1.39);
  EXPECT_EQ(Events(), "abb");
  Run(0.1);
  EXPECT_EQ(Events(), "b.");
}

TEST_F(ClipTest, AnAnimatorFollowsItsNumberAndTriggers) {
  Animator& animator = Add<Animator>([](Animator& a) { a.map = "test/guard"; });
  const struct {
    std::function<void()> act;
    double seconds;
    std::string_view state;
    float progress;
    std::string_view events;
  } steps[] = {
      {[] {}, 1.5, "Idle", 1.5f, ""},
      {[&] { animator.SetNumber("State", 1); }, 0.5, "Move", 1, "Step"},
      {[&] { animator.SetNumber("State", 1); }, 0.25, "Move", 1.5f, "Step"},  // no change
      {[&] { animator.SetTrigger("Attack"); }, 0.1, "Attack", 0.5f, ""},
      {[&] { animator.SetTrigger("Attack"); }, 0.15, "Attack", 0.75f, ""},  // from its start
      {[] {}, 0.1, "Move", 0.1f, "Hit."},                                   // where the number leads
      {[&] { animator.SetNumber("State", 3); }, 0.1, "Move", 0.3f, ""},     // no state has it
      {[&] { animator.SetTrigger("Dig"); }, 0.1, "Dig", 0.5f, ""},
      {[&] { animator.SetTrigger("Dig"), animator.SetNumber("State", 0); }, 0.2, "Dig", 0.5f, "Hit."},  // after its end
      {[&] { animator.SetTrigger("Dig"), animator.ResetTrigger("Dig"); }, 0.2, "Idle", 0.1f, "Hit."},
      {[&] { animator.SetTrigger("Wake"); }, 0.5, "Move", 0.2f, "."},
      {[&] { animator.PlayState("Dead"); }, 1, "Dead", 1, "."},
      {[&] { animator.SetEnabled(false), animator.PlayState("Move"); }, 1, "Move", 0, ""},  // frozen
      {[&] { animator.SetEnabled(true); }, 0.25, "Move", 0.5f, "Step"},
      {[&] { thing.SetActive(false), thing.SetActive(true); }, 0.5, "Idle", 0.5f, ""},
      {[&] { thing.SetActive(false), animator.SetNumber("State", 1), thing.SetActive(true); }, 0.2, "Move", 0.4f, ""},
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(&step - steps);
    step.act();
    Run(step.seconds);
    EXPECT_EQ(animator.State(), step.state);
    EXPECT_NEAR(animator.StateProgress(), step.progress, 1e-3);
    EXPECT_EQ(Events(), step.events);
  }
}

TEST_F(ClipTest, AnAnimatorTakesOtherClipsAndKeepsItsNumber) {
  Animator& animator = Add<Animator>([](Animator& a) { a.map = "test/guard"; });
  animator.SetNumber("State", 1);
  animator.SetTrigger("Dig");  // would play to its end
  Run(0.05);
  animator.SetMap("figure/monster");
  Run(0.05);
  EXPECT_EQ(animator.State(), "Move");
  EXPECT_TRUE(animator.Current()->name.starts_with("figure/monster#"));
  EXPECT_EQ(Events(), "");

  thing.SetActive(false);  // as in a pool
  animator.SetMap("test/guard");
  EXPECT_FALSE(animator.IsPlaying());
  thing.SetActive(true);
  EXPECT_EQ(animator.State(), "Move");
  Run(0.3);
  EXPECT_EQ(Events(), "Step");

  Reports quiet;
  animator.SetTrigger("Attack");
  animator.SetMap("test/nobody");  // stands still
  Run(1);
  EXPECT_EQ(animator.State(), "");
  EXPECT_EQ(Events(), "");
}

TEST_F(ClipTest, WhatIsMissingIsReportedOnceAndEndsAtOnce) {
  Reports reports;
  ClipPlayer& player = Add<ClipPlayer>();
  world.Frame(0.01);  // with no clip at all
  for (const char* name : {"test/none", "test/guard#None", "test/none", "test/guard#None"}) {
    player.Play(name);
    world.Frame(0.01);
    EXPECT_FALSE(player.IsPlaying());
  }
  EXPECT_EQ(Events(), "....");
  Animator& animator = Add<Animator>([](Animator& a) { a.map = "test/guard"; });
  animator.SetTrigger("Fly");
  animator.SetTrigger("Fly");
  EXPECT_THAT(reports,
              ElementsAre(HasSubstr("test/none"), HasSubstr("no clip \"None\""), HasSubstr("trigger \"Fly\"")));
}

TEST(Clips, AllOfTheGameLoadWithoutComplaint) {
  Reports reports;
  for (const std::string& name : AssetNames("clips")) {
    const AnimatorMap& map = AnimatorMap::Load(name);
    EXPECT_GT(map.states.empty() && map.clips.empty() ? Clip::Load(name).length : 1, 0) << name;
  }
  EXPECT_THAT(reports, testing::IsEmpty());
}
