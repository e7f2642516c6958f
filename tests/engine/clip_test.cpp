/*
 * Plays clips in frames of many lengths and checks the events, ends and poses that result. In the
 * fixture, Add puts a player on an object and writes the name of each event, and a dot for each
 * ended clip, into one string. Run or PlayFrame then moves the world on, and TakeEvents hands over
 * that string and empties it, so a check sees just what was sent since the last one. Poses at a
 * chosen time are checked with JumpTo instead.
 */
#include "engine/view/clip.h"

#include <gmock/gmock.h>

#include "engine/files/assets.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"
#include "logged_errors.h"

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
  Object& object = world.Root().AddChild("thing");
  std::string events;
  // Declared last and so destroyed first: the listeners use the string above and, in some tests,
  // local variables, so they must be gone before the world is.
  std::vector<Subscription> subscriptions;

  template <class Player = ClipPlayer>
  Player& Add(const std::function<void(Player&)>& setup = [](Player&) {}) {
    Player& player = object.Add<Player>(setup);
    subscriptions.push_back(player.event.Listen([this](const ClipEvent& event) { events += event.name; }));
    subscriptions.push_back(player.ended.Listen([this] { events += "."; }));
    return player;
  }
  std::string TakeEvents() { return std::exchange(events, {}); }
  // Rounds to whole frames, since a plain cast could lose one when the division comes out slightly
  // too low. The time played can differ from realSeconds: Run(1.39) plays 83 frames, about 1.383
  // seconds.
  void Run(double realSeconds, double frame = 1 / 60.) {
    for (int i = int(std::lround(realSeconds / frame)); i > 0; --i) world.PlayFrame(frame);
  }
};
}  // namespace

TEST(Curve, HasTheseValues) {
  // easeIn at 0.5 is 0.5 * 0.5 = 0.25, and easeOut is its mirror image, 1 - 0.25 = 0.75. Points
  // may stand in any order: before time 0, [[1, 4], [0, 2]] gives the value of its earliest point.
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
      {"[[0, 3]]", 7, 3},             // the same value everywhere
      {"[[0, 0], [2, 4]]", 0.5f, 1},  // linear between two points
      {"[[0, 0], [2, 4]]", 3, 4},     // the last value beyond the end
      {"[[1, 4], [0, 2]]", -1, 2},
      {"[[0, 0], [1, 1], [1, 5], [2, 5]]", 1, 5},  // the value behind a jump
      {"[[0, 0], [0.5, 1.2], [1, 1]]", 0.5f, 1.2f},
  };
  for (const auto& c : cases)
    EXPECT_NEAR(ReadCurve(c.curve).GetValue(c.time), c.value, 0.002) << c.curve << " at " << c.time;

  // Flat stretches beside steep ones are where a smooth curve would swing past its points. The
  // values must stay between the lowest and highest point, apart from rounding.
  const Curve steep = ReadCurve("[[0, 0], [0.1, 0], [0.2, 1], [0.9, 1], [1, 0]]");
  for (float time = 0; time < 1; time += 0.01f) {
    EXPECT_GE(steep.GetValue(time), -1e-5f) << time;
    EXPECT_LE(steep.GetValue(time), 1 + 1e-5f) << time;
  }
  EXPECT_EQ(ToJson(ReadCurve(R"("bounce")")), R"("bounce")");
  EXPECT_EQ(ToJson(ReadCurve("[[0, 3]]")), "[[0.0,3.0]]");
}

TEST_F(ClipTest, EventsAreSentOnceAndInOrderAtEachFrameLengthAndSpeed) {
  // Covers the start, two equal times, the exact end and a time far behind it. The event at 9
  // isn't lost: it is sent when the clip reaches its end.
  Clip clip{.length = 0.4f, .events = {{0, "a"}, {0.1f, "b"}, {0.1f, "c"}, {0.4f, "d"}, {9, "e"}}};
  for (const bool loop : {false, true})
    for (const float scale : {1.f, 3.f, 0.1f})
      for (const double frame : {1 / 240., 1 / 60., 0.05, 0.25, 3.}) {
        SCOPED_TRACE(fmt::format("loop {} scale {} frame {}", loop, scale, frame));
        clip.loop = loop;
        world.time.scale = scale;
        ClipPlayer& player = Add<ClipPlayer>();
        // Cancels the scale: the clip runs at scale * 0.5 / scale, half of real time, so the same
        // result is expected in each combination.
        player.speed = 0.5f / scale;
        player.Play(clip);
        Run(3, frame);  // 1.5 seconds of the clip
        // 1.5 seconds are three rounds of 0.4 and another 0.3, which reaches a, b and c again.
        // With a frame of 3 seconds all of this happens in one frame.
        EXPECT_EQ(TakeEvents(), loop ? "abcdeabcdeabcdeabc" : "abcde.");
        EXPECT_NEAR(player.GetClipTime(), loop ? 0.3f : 0.4f, 1e-3);
        subscriptions.clear();
        player.Stop();
      }
}

// Attacks come about every 0.2 seconds, which is also the length of the Attack clip, so a new
// trigger arrives close to the end of the last clip. No hit may be lost or doubled there, even
// when a frame of 0.1 seconds at scale 3 moves the animator by 0.3 seconds, more than a whole
// clip.
TEST_F(ClipTest, EachTriggerSendsAHitAtEachSpeed) {
  struct Shooter : Component {
    float delay = 0;
    int shots = 0;
    void OnUpdate(float seconds) override {
      if ((delay -= seconds) > 0) return;
      delay = 0.2f;
      ++shots;
      Owner().Get<Animator>()->SetTrigger("Attack");
    }
  };
  COMPONENT(Shooter)
  Shooter& shooter = object.Add<Shooter>();
  Add<Animator>([](Animator& animator) { animator.clipSet = "test/guard"; });
  for (const float scale : {1.f, 2.f, 3.f})
    for (const double frame : {1 / 144., 1 / 60., 0.04, 0.1}) {
      SCOPED_TRACE(fmt::format("scale {} frame {}", scale, frame));
      world.time.scale = scale;
      shooter.shots = 0;
      Run(20, frame);
      const std::string sentEvents = TakeEvents();
      // The H comes from the Hit event. The tolerance of 1 allows for an attack that is still
      // under way when the run ends.
      EXPECT_NEAR(std::count(sentEvents.begin(), sentEvents.end(), 'H'), shooter.shots, 1);
    }
}

TEST_F(ClipTest, TheNextClipUsesTheRestOfTheFrame) {
  const Clip clip{.length = 0.05f};
  for (const double frame : {0.01, 0.02, 0.5}) {
    ClipPlayer& player = Add<ClipPlayer>();
    player.Play(clip);
    // With a frame of 0.5 seconds, ten clips must end in each frame. That works only if a clip
    // started by this listener gets the time that the previous one left over.
    subscriptions.push_back(player.ended.Listen([&] { player.Play(clip); }));
    Run(1, frame);
    EXPECT_EQ(TakeEvents().size(), 20) << frame;
    subscriptions.clear();
    player.Stop();
  }

  // Clips of length 0 that start each other must not block the game.
  const Clip empty{.length = 0};
  ClipPlayer& player = Add<ClipPlayer>();
  subscriptions.push_back(player.ended.Listen([&] { player.Play(empty); }));
  player.Play(empty);
  Run(0.1);
  // These clips use up no time, so playing on until the frame is spent would never finish. How
  // many end in a frame is left open.
  EXPECT_GE(TakeEvents().size(), 1);
}

TEST_F(ClipTest, AListenerMayStopHideOrDestroyThePlayer) {
  const Clip clip{.length = 1, .events = {{0.2f, "a"}, {0.4f, "b"}}};
  std::function<void()> reaction;
  ClipPlayer& player = Add<ClipPlayer>();
  subscriptions.push_back(player.event.Listen([&](const ClipEvent&) { reaction(); }));
  player.Play(clip);
  reaction = [&] { player.speed = 0; };
  // A single frame of one second. The speed becomes 0 at 0.2, so the remaining 0.8 seconds must
  // neither move the clip nor send b.
  Run(1, 1);
  EXPECT_EQ(TakeEvents(), "a");
  EXPECT_FLOAT_EQ(player.GetClipTime(), 0.2f);
  EXPECT_TRUE(player.IsPlaying());

  player.speed = 1;
  reaction = [&] { object.SetActive(false); };
  // The clip goes on from 0.2 and is hidden at 0.4. Once shown again, it continues to its end
  // instead of starting over, which would send a second time.
  Run(2, 1);
  EXPECT_EQ(TakeEvents(), "b");
  object.SetActive(true);
  Run(2, 1);
  EXPECT_EQ(TakeEvents(), ".");

  player.Play(clip);
  reaction = [&] { object.Destroy(); };
  Run(2, 1);
  EXPECT_EQ(TakeEvents(), "a");
}

TEST_F(ClipTest, IgnorePauseOnlyChangesThePause) {
  const Clip clip{.length = 4};
  ClipPlayer& ignoresPause = Add<ClipPlayer>([](ClipPlayer& player) { player.ignorePause = true; });
  ClipPlayer& obeysPause = Add<ClipPlayer>();
  ignoresPause.Play(clip);
  obeysPause.Play(clip);
  // The pause gives one player 1 second and the other none. Then 0.5 seconds at scale 2 add 1 to
  // both. A player that used plain real time would reach 1.5 instead of 2.
  world.time.scale = 0;
  Run(1);
  world.time.scale = 2;
  Run(0.5);
  EXPECT_NEAR(ignoresPause.GetClipTime(), 2, 1e-3);
  EXPECT_NEAR(obeysPause.GetClipTime(), 1, 1e-3);
}

TEST_F(ClipTest, TracksMovePartsFromTheirOwnPositions) {
  Object& arm = object.AddChild("Body").AddChild("Arm");
  // Position keys are added to the part's own position: 5 + 5 = 10 at the event and 5 + 8 = 13
  // after the frame. A part is found by name even below another part.
  arm.SetPosition({5, 1});
  const Clip wave{.length = 1,
                  .events = {{0.5f, "Now"}},
                  .tracks = {{.part = "Arm", .property = ClipProperty::x, .keys = {{0, 0}, {1, 10}}},
                             {.part = "Body", .property = ClipProperty::scale, .keys = {{0, 1}, {1, 3}}},
                             {.part = "Arm", .property = ClipProperty::active, .keys = {{0, 1}, {0.9f, 0}}}}};
  const Clip turn{.length = 1, .tracks = {{.part = "Arm", .property = ClipProperty::rotation, .keys = {{0, 30}}}}};
  ClipPlayer& player = Add<ClipPlayer>();
  player.Play(wave);
  float positionAtEvent = 0;
  subscriptions.push_back(player.event.Listen([&](const ClipEvent&) { positionAtEvent = arm.Position().x; }));
  world.PlayFrame(0.8);
  EXPECT_FLOAT_EQ(positionAtEvent, 10);  // the position at the time of the event, not at the end of the frame
  EXPECT_EQ(arm.Position(), Vec2(13, 1));
  EXPECT_FLOAT_EQ(arm.Parent()->Scale().y, 2.6f);
  player.JumpTo(0.95f);
  EXPECT_FALSE(arm.IsActive());

  arm.SetPosition({105, 1});  // other code moves the part
  // The position isn't the one the player set last, so 105 becomes the new starting point and the
  // key at 0.1 adds 1. With the old one, the arm would jump back to 6.
  player.JumpTo(0.1f);
  EXPECT_EQ(arm.Position(), Vec2(106, 1));

  player.Play(turn);  // the property that this clip doesn't move is restored
  EXPECT_EQ(arm.Position(), Vec2(105, 1));
  EXPECT_EQ(arm.Rotation(), 30);
  EXPECT_EQ(arm.Parent()->Scale(), Vec2(1, 1));

  player.Stop();  // a stopped player no longer sets the pose
  arm.SetRotation(10);
  world.PlayFrame(0.1);
  EXPECT_EQ(arm.Rotation(), 10);
}

TEST_F(ClipTest, TracksFadeSpritesAndWidgets) {
  Sprite& sprite = object.AddChild("Sprite").Add<Sprite>();
  Box& box = object.AddChild("Widget").Add<Box>();
  const auto fade = [](const char* part) {
    return ClipTrack{.part = part, .property = ClipProperty::alpha, .keys = {{0, 1}, {1, 0}}};
  };
  const Clip clip{.length = 1, .tracks = {fade("Sprite"), fade("Widget")}};
  const Clip other{.length = 1};
  // Alpha keys replace this value instead of scaling it: at 0.1 the sprite has about 255 * 0.9,
  // not 51 * 0.9. A clip without the track brings 51 back.
  sprite.tint = {255, 0, 0, 51};
  ClipPlayer& player = Add<ClipPlayer>();
  player.Play(clip);
  for (const float time : {0.1f, 0.77f}) {
    player.JumpTo(time);
    EXPECT_NEAR(sprite.tint.a, 255 * (1 - time), 1);
    EXPECT_FLOAT_EQ(box.opacity, 1 - time);
  }
  player.Play(other);
  EXPECT_EQ(sprite.tint, Color(255, 0, 0, 51));
  EXPECT_EQ(box.opacity, 1);
}

TEST_F(ClipTest, KeysMayHaveColoursAndCurves) {
  ClipTrack fill, tint, count;
  const auto read = [](ClipTrack& track, const char* text) { Read(track, *DataFile::Parse(text, "track")->Root()); };
  // A key without a curve uses the ease of its track, and a curve shapes the stretch that leads up
  // to its key. The amount therefore stays 0 until just before 1, then runs straight from 0.4 to 1
  // and is 0.7 at 1.5.
  read(fill, R"({"property": "amount", "ease": "hold", "keys": [[0, 0], [1, 0.4], [2, 1, "linear"]]})");
  read(tint, R"({"property": "tint", "keys": [[0, "#000000"], [1, "#ff8000"]]})");
  read(count, R"({"property": "count", "keys": [[0, 0], [1, 1]]})");
  Image& image = object.Add<Image>([](Image& i) { i.tint = {1, 2, 3, 50}; });
  Label& label = object.Add<Label>();
  ClipPlayer& player = Add<ClipPlayer>();
  const Clip clip{.length = 2, .tracks = {fill, tint, count}}, other;
  player.Play(clip);
  player.JumpTo(0.5f);
  EXPECT_EQ(image.fillRatio, 0);
  EXPECT_EQ(image.tint, Color(128, 64, 0, 50));
  EXPECT_EQ(label.GetMultiplierOfNumbersInText(), 0.5f);
  player.JumpTo(1.5f);
  EXPECT_FLOAT_EQ(image.fillRatio, 0.7f);
  EXPECT_EQ(image.tint, Color(255, 128, 0, 50));
  player.Play(other);
  EXPECT_EQ(image.fillRatio, 1);
  EXPECT_EQ(image.tint, Color(1, 2, 3, 50));
  EXPECT_EQ(label.GetMultiplierOfNumbersInText(), 1);
}

TEST_F(ClipTest, AClipPlaysOtherClipsOnItsParts) {
  Object &left = object.AddChild("Left"), &right = object.AddChild("Right");
  // Both hats have the same name, so a clip played on a part must search below that part.
  Object &leftHat = left.AddChild("Hat"), &rightHat = right.AddChild("Hat");
  ClipPlayer& player = Add<ClipPlayer>();
  player.Play("test/relay#relay");
  const struct {
    float time, left, hat, turn, right;
  } cases[] = {
      {0, 2, 1, 0, 2},                                                       // each part has the first pose of its clip
      {0.2f, 2, 1, 0, 6},   {0.3f, 6, 1.5f, 0, 10}, {0.5f, 10, 2.5f, 0, 0},  // the right clip has ended
      {0.75f, 0, 3, 45, 0}, {1, 2, 1, 90, 0},                                // the left clip starts again
      {1.4f, 0, 3, 90, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.time);
    player.JumpTo(c.time);
    EXPECT_NEAR(left.Position().y, c.left, 1e-3);
    EXPECT_NEAR(leftHat.Scale().x, c.hat, 1e-3);
    EXPECT_NEAR(left.Rotation(), c.turn, 1e-3);
    EXPECT_NEAR(right.Position().y, c.right, 1e-3);
    EXPECT_EQ(rightHat.Position().x, 7);
  }
  player.Play("test/relay#relay");
  // The string wasn't emptied after the jumps above, so the result abb also shows that JumpTo
  // sends no events.
  Run(1.39);
  EXPECT_EQ(TakeEvents(), "abb");
  Run(0.1);
  EXPECT_EQ(TakeEvents(), "b.");
}

TEST_F(ClipTest, ANumberAndTriggersChangeTheStateOfAnAnimator) {
  Animator& animator = Add<Animator>([](Animator& a) { a.clipSet = "test/guard"; });
  // The rows share one animator and each goes on where the last one stopped, so their order
  // matters. Progress counts clip lengths: 1.5 in Idle is the middle of its second round.
  const struct {
    // Attack starts again at once, but a second Dig waits for the first. That one ends after 0.1
    // of the 0.2 seconds, and the new one is then at 0.1 / 0.2 = 0.5. ResetTrigger takes a waiting
    // trigger back.
    std::function<void()> action;
    double seconds;
    // After Attack or Dig the number picks the state, but Wake leads to Move although the number
    // is 0, and Dead stays at its end. Hiding the object makes the number decide anew, while
    // disabling the animator just halts it.
    std::string_view state;
    float progress;
    std::string_view events;
  } steps[] = {
      {[] {}, 1.5, "Idle", 1.5f, ""},
      {[&] { animator.SetIntParameter("State", 1); }, 0.5, "Move", 1, "Step"},
      {[&] { animator.SetIntParameter("State", 1); }, 0.25, "Move", 1.5f, "Step"},  // the number hasn't changed
      {[&] { animator.SetTrigger("Attack"); }, 0.1, "Attack", 0.5f, ""},
      {[&] { animator.SetTrigger("Attack"); }, 0.15, "Attack", 0.75f, ""},     // starts again
      {[] {}, 0.1, "Move", 0.1f, "Hit."},                                      // the number decides which state follows
      {[&] { animator.SetIntParameter("State", 3); }, 0.1, "Move", 0.3f, ""},  // no state has this number
      {[&] { animator.SetTrigger("Dig"); }, 0.1, "Dig", 0.5f, ""},
      // After the end of the clip.
      {[&] { animator.SetTrigger("Dig"), animator.SetIntParameter("State", 0); }, 0.2, "Dig", 0.5f, "Hit."},
      {[&] { animator.SetTrigger("Dig"), animator.ResetTrigger("Dig"); }, 0.2, "Idle", 0.1f, "Hit."},
      {[&] { animator.SetTrigger("Wake"); }, 0.5, "Move", 0.2f, "."},
      {[&] { animator.PlayState("Dead"); }, 1, "Dead", 1, "."},
      // The clip doesn't run while the animator is disabled.
      {[&] { animator.SetEnabled(false), animator.PlayState("Move"); }, 1, "Move", 0, ""},
      {[&] { animator.SetEnabled(true); }, 0.25, "Move", 0.5f, "Step"},
      {[&] { object.SetActive(false), object.SetActive(true); }, 0.5, "Idle", 0.5f, ""},
      {[&] { object.SetActive(false), animator.SetIntParameter("State", 1), object.SetActive(true); }, 0.2, "Move",
       0.4f, ""},
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(&step - steps);
    step.action();
    Run(step.seconds);
    EXPECT_EQ(animator.GetStateName(), step.state);
    EXPECT_NEAR(animator.StateProgress(), step.progress, 1e-3);
    EXPECT_EQ(TakeEvents(), step.events);
  }
}

TEST_F(ClipTest, AnAnimatorKeepsItsNumberWhenItsClipSetChanges) {
  Animator& animator = Add<Animator>([](Animator& a) { a.clipSet = "test/guard"; });
  animator.SetIntParameter("State", 1);
  animator.SetTrigger("Dig");  // this clip must normally be played to its end
  Run(0.05);
  // Breaks off Dig without its Hit event or an end. The number is still 1 and selects Move in the
  // new set.
  animator.SetClipSet("figure/monster");
  Run(0.05);
  EXPECT_EQ(animator.GetStateName(), "Move");
  EXPECT_TRUE(animator.GetCurrentClip()->name.starts_with("figure/monster#"));
  EXPECT_EQ(TakeEvents(), "");

  object.SetActive(false);  // for example in an object pool
  animator.SetClipSet("test/guard");
  EXPECT_FALSE(animator.IsPlaying());
  object.SetActive(true);
  EXPECT_EQ(animator.GetStateName(), "Move");
  Run(0.3);
  EXPECT_EQ(TakeEvents(), "Step");

  LoggedErrors reports;
  animator.SetTrigger("Attack");
  animator.SetClipSet("test/nobody");  // without a clip set there is no clip
  Run(1);
  EXPECT_EQ(animator.GetStateName(), "");
  EXPECT_EQ(TakeEvents(), "");
}

TEST_F(ClipTest, MissingClipsAreReportedOnceAndEndAtOnce) {
  LoggedErrors reports;
  ClipPlayer& player = Add<ClipPlayer>();
  world.PlayFrame(0.01);  // without a clip
  // Each name is played twice but reported once. The end is sent for each call, so code that waits
  // for it isn't left hanging.
  for (const char* name : {"test/none", "test/guard#None", "test/none", "test/guard#None"}) {
    player.Play(name);
    world.PlayFrame(0.01);
    EXPECT_FALSE(player.IsPlaying());
  }
  EXPECT_EQ(TakeEvents(), "....");
  Animator& animator = Add<Animator>([](Animator& a) { a.clipSet = "test/guard"; });
  animator.SetTrigger("Fly");
  animator.SetTrigger("Fly");
  EXPECT_THAT(reports,
              ElementsAre(HasSubstr("test/none"), HasSubstr("no clip \"None\""), HasSubstr("trigger \"Fly\"")));
}

TEST(Clips, AllClipsOfTheGameLoadWithoutErrors) {
  LoggedErrors reports;
  for (const std::string& name : FindAssetNames("clips")) {
    // A file without states and clips is loaded as a single clip, whose length must be above 0.
    // For a set the comparison is just 1 > 0, so only its logged errors can fail the test.
    const ClipSet& clipSet = ClipSet::Load(name);
    EXPECT_GT(clipSet.states.empty() && clipSet.clips.empty() ? Clip::Load(name).length : 1, 0) << name;
  }
  EXPECT_THAT(reports, testing::IsEmpty());
}
