#include "engine/world/world.h"

#include <gmock/gmock.h>

#include "engine/world/template.h"
#include "reports.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
std::vector<std::string> events;
std::vector<std::string> Events() { return std::exchange(events, {}); }

struct Witness : Component {
  std::string mark;
  Ref<Witness> friendOf;
  std::vector<Ref<Object>> things;
  FIELDS(mark, friendOf, things)
  void Note(std::string_view what) { events.push_back(mark + " " + std::string(what)); }
  void OnCreated() override { Note("created"); }
  void OnShown() override { Note("shown"); }
  void OnHidden() override { Note("hidden"); }
  void OnDestroyed() override { Note("destroyed"); }
  void Frame(float) override { Note("frame"); }
};
COMPONENT(Witness)

struct Waiter : Component {
  Routine Wait(float seconds) {
    events.push_back("begin");
    co_await Seconds(seconds);
    events.push_back("end");
  }
  Routine Both(RoutineHandle other) {
    co_await Wait(0.1f);
    co_await EndOf(other);
    events.push_back("both");
  }
  Routine StopBoth(const RoutineHandle& self) {
    co_await NextFrame();
    RoutineHandle(self).Stop();
    co_await Both({});
  }
  Routine HideItself() {
    co_await NextFrame();
    Owner().SetActive(false);
    Owner().SetActive(true);
    co_await NextFrame();
    events.push_back("never");
  }
  Routine Ask(Future<std::string> answer) {
    const std::string text = co_await answer;
    events.push_back(text);
  }
};
COMPONENT(Waiter)

struct WorldTest : testing::Test {
  WorldTest() { events.clear(); }
  World world;
  Object& Thing(std::string name) {
    Object& object = world.Root().AddChild(name);
    object.Add<Witness>([&](Witness& w) { w.mark = name; });
    return object;
  }
};
}  // namespace

TEST_F(WorldTest, AnObjectLivesFromItsMakingToTheEndOfTheFrame) {
  Object& thing = Thing("a");
  EXPECT_THAT(Events(), ElementsAre("a created", "a shown"));
  const Handle<Object> handle = thing;
  const Handle<Witness> component = thing.Get<Witness>();
  Signal<> news;
  thing.Get<Witness>()->Listen(news, [] { events.push_back("heard"); });
  world.Frame(0.1);
  thing.Destroy();
  news.Emit();
  EXPECT_FALSE(handle);
  EXPECT_FALSE(component);
  EXPECT_THAT(Events(), ElementsAre("a frame", "a hidden"));
  world.Frame(0.1);
  EXPECT_THAT(Events(), ElementsAre("a destroyed"));
}

TEST_F(WorldTest, WhatComesDuringAWalkWaitsForTheNext) {
  struct Parent : Component {
    bool done = false;
    void Frame(float) override {
      if (std::exchange(done, true)) return;
      Owner().AddChild("child").Add<Witness>([](Witness& w) { w.mark = "child"; });
    }
  };
  COMPONENT(Parent)
  world.Root().AddChild("parent").Add<Parent>();
  world.Frame(0.1);
  EXPECT_THAT(Events(), ElementsAre("child created", "child shown"));
  world.Frame(0.1);
  EXPECT_THAT(Events(), ElementsAre("child frame"));
}

TEST_F(WorldTest, HiddenObjectsAndDisabledComponentsGetNoFrames) {
  Object& parent = world.Root().AddChild("parent");
  Object& thing = Thing("a");
  thing.SetParent(parent);
  Events();
  parent.SetActive(false);
  EXPECT_TRUE(thing.IsActive());
  EXPECT_FALSE(thing.IsShown());
  world.Frame(0.1);
  EXPECT_THAT(Events(), ElementsAre("a hidden"));
  thing.Get<Witness>()->SetEnabled(false);
  parent.SetActive(true);
  world.Frame(0.1);
  EXPECT_THAT(Events(), ElementsAre("a shown"));
  thing.Get<Witness>()->SetEnabled(true);
  world.Frame(0.1);
  EXPECT_THAT(Events(), ElementsAre("a frame"));
}

TEST_F(WorldTest, ReparentingCanKeepThePlaceInTheWorld) {
  Object& parent = world.Root().AddChild("parent");
  parent.SetPosition({10, 5});
  parent.SetRotation(90);
  parent.SetScale({2, -3});
  Object& child = world.Root().AddChild("child");
  child.SetPosition({1, 2});
  child.SetParent(parent, true);
  EXPECT_NEAR(child.WorldPosition().x, 1, 1e-4);
  EXPECT_NEAR(child.WorldPosition().y, 2, 1e-4);
  parent.SetPosition({11, 5});
  EXPECT_NEAR(child.WorldPosition().x, 2, 1e-4);
}

TEST_F(WorldTest, PlacementsFollowEveryChangeAbove) {
  Random random(3);
  std::vector<Object*> line{&world.Root()};
  for (int i = 0; i < 4; ++i) line.push_back(&line.back()->AddChild("link"));
  for (int i = 0; i < 200; ++i) {
    Object& changed = *random.Pick(line);
    switch (random.Int(0, 3)) {
      case 0: changed.SetPosition(random.InCircle(5)); break;
      case 1: changed.SetRotation(random.Float(0, 360)); break;
      case 2: changed.SetScale(random.Float(0.5f, 2)); break;
    }
    const int read = random.Int(1, 5);
    Vec2 expected;
    for (int k = read; k >= 0; --k)
      expected = Matrix::Compose(line[k]->Position(), line[k]->Rotation(), line[k]->Scale()).Point(expected);
    EXPECT_LT((line[read]->WorldPosition() - expected).Length(), 1e-2f);
  }
}

TEST_F(WorldTest, TimeStandsStillInAPauseAndStepsKeepTheirShareOfTheGame) {
  struct Counter : Component {
    int steps = 0, frames = 0;
    float game = 0;
    void FixedStep(float seconds) override { ++steps, game += seconds; }
    void Frame(float) override { ++frames; }
  };
  COMPONENT(Counter)
  Counter& counter = world.Root().Add<Counter>();
  world.time.scale = 3;
  world.time.step = 0.005f;  // 0.015 game seconds
  world.Step(1);
  EXPECT_NEAR(counter.steps, 200, 1);
  EXPECT_NEAR(counter.game, 3, 0.02);
  EXPECT_NEAR(world.time.game, 3, 1e-5);
  world.time.scale = 0;
  const int steps = counter.steps;
  world.Step(1);
  EXPECT_EQ(counter.steps, steps);
  EXPECT_EQ(counter.frames, 120);
  EXPECT_NEAR(world.time.real, 2, 1e-5);
  world.time.scale = 3;
  world.Frame(Time::frameLength);
  EXPECT_NEAR(counter.steps, steps + 3, 1);  // none is made up for

  world.time.step = 0.1f;
  const int before = counter.steps;
  for (const float scale : {3, 0, 3}) {  // what has begun of a step goes on after the pause
    world.time.scale = scale;
    world.Frame(0.06);
  }
  EXPECT_EQ(counter.steps, before + 1);
}

TEST_F(WorldTest, RoutinesWaitAndEndWithTheirObject) {
  Waiter& waiter = world.Root().AddChild("waiter").Add<Waiter>();
  const RoutineHandle first = waiter.Start(waiter.Wait(0.5f));
  waiter.Start(waiter.Both(first));
  EXPECT_THAT(Events(), ElementsAre("begin", "begin"));
  world.Step(0.4);
  EXPECT_THAT(Events(), ElementsAre("end"));
  world.Step(0.2);
  EXPECT_THAT(Events(), ElementsAre("end", "both"));

  RoutineHandle hidden = waiter.Start(waiter.Wait(0.1f));
  waiter.Owner().SetActive(false);
  EXPECT_FALSE(hidden.IsRunning());
  waiter.Owner().SetActive(true);
  waiter.Start(waiter.HideItself());
  world.Step(1);
  EXPECT_THAT(Events(), ElementsAre("begin"));

  waiter.Start(waiter.Wait(0));  // no seconds still mean a later frame
  EXPECT_THAT(Events(), ElementsAre("begin"));
  world.Frame(0.01);
  EXPECT_THAT(Events(), ElementsAre("end"));

  for (const float seconds : {0.3f, 0.1f, 0.5f}) waiter.Start(waiter.Wait(seconds));
  world.Step(0.2);
  EXPECT_THAT(Events(), ElementsAre("begin", "begin", "begin", "end"));
  waiter.Owner().SetActive(false);
  waiter.Owner().SetActive(true);
  world.Step(1);
  EXPECT_THAT(Events(), ElementsAre());

  Future<std::string> answer;
  waiter.Start(waiter.Ask(answer));
  world.Step(1);
  answer("here");
  answer("too late");
  world.Frame(0.01);
  EXPECT_THAT(Events(), ElementsAre("here"));
}

TEST_F(WorldTest, AStoppedRoutineEndsWhatItWaitsFor) {
  Waiter& waiter = world.Root().AddChild("waiter").Add<Waiter>();
  RoutineHandle both = waiter.Start(waiter.Both({}));
  both.Stop();
  world.Step(1);
  EXPECT_THAT(Events(), ElementsAre("begin"));
  both = waiter.Start(waiter.StopBoth(both));  // what it waits for begins after that
  world.Step(1);
  EXPECT_THAT(Events(), ElementsAre("begin"));
}

TEST_F(WorldTest, WhoGoesInAHookLeavesTheOthersTheirs) {
  struct Leaver : Component {
    void OnHidden() override {
      for (Object* gone : std::vector(Owner().Parent()->Children()))
        if (gone->Name() != "other") gone->Destroy();
    }
  };
  COMPONENT(Leaver)
  Object& parent = world.Root().AddChild("parent");
  for (const char* name : {"first", "second"}) parent.AddChild(name);
  parent.AddChild("leaver").Add<Leaver>();
  parent.AddChild("other").Add<Witness>([](Witness& w) { w.mark = "other"; });
  Events();
  parent.SetActive(false);
  EXPECT_THAT(Events(), ElementsAre("other hidden"));
}

TEST_F(WorldTest, ADestroyedObjectCantBePutAnywhere) {
  Object& thing = Thing("thing");
  thing.Destroy();
  thing.SetParent(world.Root());
  EXPECT_THAT(world.Root().Children(), ElementsAre());
}

TEST_F(WorldTest, ADeathMayBringMoreDeaths) {
  struct Chain : Component {
    Handle<Object> next;
    void OnDestroyed() override {
      events.push_back(Owner().Name());
      if (next) next->Destroy();
    }
  };
  COMPONENT(Chain)
  Handle<Object> next;
  for (const char* name : {"c", "b", "a"}) {
    Object& object = world.Root().AddChild(name);
    Waiter& waiter = object.Add<Waiter>();
    waiter.Start(waiter.Wait(1));
    object.Add<Chain>().next = next;
    next = object;
  }
  Events();
  next->Destroy();
  world.Step(2);
  EXPECT_THAT(Events(), ElementsAre("a", "b", "c"));
}

TEST_F(WorldTest, ASignalToleratesChangesWhileItIsTold) {
  Signal<> signal;
  std::vector<Subscription> heard;
  Subscription second;
  heard.push_back(signal.Listen([&] {
    events.push_back("first");
    second.End();
    heard.push_back(signal.Listen([] { events.push_back("new"); }));
  }));
  second = signal.Listen([] { events.push_back("second"); });
  signal.Emit();
  EXPECT_THAT(Events(), ElementsAre("first"));
  heard.resize(1);
  signal.Emit();
  EXPECT_THAT(Events(), ElementsAre("first"));
}

TEST_F(WorldTest, TemplatesMakeTreesWithSettingsAndReferences) {
  const Template& house = *Template::Parse(R"({
    "name": "House", "position": [1, 2], "Witness": {"mark": "house", "friendOf": "Door", "things": ["Room", "."]},
    "children": [
      {"name": "Room", "children": [{"name": "Door", "Witness": {"mark": "door", "friendOf": "House"}}]},
      {"name": "Cellar", "active": false, "Witness": {"mark": "cellar"}}]})",
                                           "house.json");
  Object& made = house.Make(world.Root());
  EXPECT_THAT(Events(), ElementsAre("house created", "door created", "cellar created", "house shown", "door shown"));
  Witness& witness = *made.Get<Witness>();
  EXPECT_EQ(witness.friendOf->mark, "door");
  EXPECT_EQ(witness.friendOf->friendOf.Get(), &witness);
  EXPECT_EQ(witness.things[1].Get(), &made);
  EXPECT_EQ(made.Find<Witness>("Room/Door")->mark, "door");

  witness.mark = "changed";
  Object& copy = Copy(made, world.Root());
  EXPECT_EQ(copy.Get<Witness>()->mark, "changed");
  EXPECT_EQ(copy.Get<Witness>()->friendOf.Get(), copy.Find<Witness>("Door"));
}

TEST_F(WorldTest, AReferenceThatLeadsNowhereHasAHiddenStandIn) {
  Reports reports;
  const Template& house =
      *Template::Parse(R"({"name": "House", "Witness": {"mark": "house", "friendOf": "Hall/Door"}})", "house.json");
  Witness& witness = *house.Make(world.Root()).Get<Witness>();
  EXPECT_THAT(reports, ElementsAre("\"House\" refers to \"Hall/Door\", which is not in \"House\""));
  ASSERT_TRUE(witness.friendOf);
  EXPECT_FALSE(witness.friendOf->Owner().IsShown());
}

TEST_F(WorldTest, AReferenceMakesUpForALackingComponent) {
  Reports reports;
  const Template& house =
      *Template::Parse(R"({"Witness": {"friendOf": "Hall"}, "children": [{"name": "Hall"}]})", "house.json");
  Witness& witness = *house.Make(world.Root()).Get<Witness>();
  EXPECT_FALSE(witness.friendOf);  // who asks gets no stand-in
  witness.friendOf->mark = "made";
  EXPECT_EQ(witness.friendOf->mark, "made");
  EXPECT_THAT(reports, ElementsAre("\"Hall\" has no Witness"));
}

TEST_F(WorldTest, HooksMayChangeWhatATemplateIsStillWaking) {
  struct Meddler : Component {
    Object& Part(std::string_view name) { return *Owner().Find(name); }
    void OnCreated() override {
      Part("a").SetActive(true);
      Part("b").SetActive(false);
      Owner().Add<Witness>([](Witness& w) { w.mark = "new"; });
    }
    void OnShown() override {
      Part("c").SetActive(true);
      Part("d").SetActive(false);
      Owner().Add<Witness>([](Witness& w) { w.mark = "newer"; });
    }
  };
  COMPONENT(Meddler)
  Template::Parse(R"({"Meddler": {}, "children": [
    {"name": "a", "active": false, "Witness": {"mark": "a"}}, {"name": "b", "Witness": {"mark": "b"}},
    {"name": "c", "active": false, "Witness": {"mark": "c"}}, {"name": "d", "Witness": {"mark": "d"}}]})",
                  "meddler")
      ->Make(world.Root());
  EXPECT_THAT(Events(), ElementsAre("new created", "new shown", "a created", "b created", "c created", "d created",
                                    "c shown", "newer created", "newer shown", "a shown"));
}

TEST_F(WorldTest, FaultsOfATemplateAreReportedWithTheirPlace) {
  Reports reports;
  Template::Parse(R"({"name": "A", "Witnes": {},
    "Witness": {"mark": 3},
    "use": "no/such",
    "parts": {"B": {}}})",
                  "a.json")
      ->Make(world.Root());
  EXPECT_THAT(reports,
              testing::UnorderedElementsAre(HasSubstr("a.json:1: unknown component"), HasSubstr("a.json:2: "),
                                            HasSubstr("no/such.json:1: the file can't be opened"),
                                            HasSubstr("a.json:3: can't use"), HasSubstr("a.json:4: there is no part")));
}
