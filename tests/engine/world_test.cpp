/*
 * Plays a World frame by frame and checks what its objects, components, routines, signals and
 * templates do, mostly through an ordered log of strings. EventRecorder and TestRoutines append to
 * that shared log from lifecycle hooks and coroutine steps, and the tests drain it with TakeEvents
 * after each phase. An expectation therefore covers just what happened since the previous drain,
 * and it checks the order as well as the content. Tests that need special behaviour in a hook
 * declare a small component locally, and the template tests build their objects from inline JSON.
 */
#include "engine/world/world.h"

#include <gmock/gmock.h>

#include "engine/world/template.h"
#include "logged_errors.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
std::vector<std::string> events;
// Empties the log while returning it. A call whose result is dropped discards the events of the
// setup, so that later expectations needn't list them.
std::vector<std::string> TakeEvents() { return std::exchange(events, {}); }

struct EventRecorder : Component {
  std::string label;
  Ref<EventRecorder> otherRecorder;
  std::vector<Ref<Object>> objects;
  // The names listed here are also the JSON keys in the templates below, so renaming a field means
  // changing those strings too.
  FIELDS(label, otherRecorder, objects)
  void AddEvent(std::string_view what) { events.push_back(label + " " + std::string(what)); }
  void OnCreated() override { AddEvent("created"); }
  void OnShown() override { AddEvent("shown"); }
  void OnHidden() override { AddEvent("hidden"); }
  void OnDestroyed() override { AddEvent("destroyed"); }
  void OnUpdate(float) override { AddEvent("frame"); }
};
COMPONENT(EventRecorder)

struct TestRoutines : Component {
  // "begin" is logged within Start, before any frame is played, while "end" needs a later frame.
  // Tests use a "begin" without "end" as the sign of a routine that was stopped while it waited.
  Routine Wait(float seconds) {
    events.push_back("begin");
    co_await Seconds(seconds);
    events.push_back("end");
  }
  // Waits one after the other, not in parallel: the inner Wait logs its own "begin" and "end", and
  // only then is the other routine waited for. With an empty handle just the inner wait counts.
  Routine WaitForBoth(RoutineHandle other) {
    co_await Wait(0.1f);
    co_await UntilEnded(other);
    events.push_back("both");
  }
  RoutineHandle stoppedByItself;
  Routine StopItself() {
    // Start has to return first, so that the test can store the handle in stoppedByItself. Without
    // this wait, Stop would be called on a handle that isn't set yet.
    co_await NextFrame();
    stoppedByItself.Stop();
    // Stop doesn't interrupt the code that is running, so this line is still reached. The inner
    // routine runs up to its first wait and logs "begin", but neither "end" nor "both" follows.
    co_await WaitForBoth({});
  }
  Routine HideOwner() {
    co_await NextFrame();
    // Hiding stops this routine although it is the one running; it goes on to its next co_await
    // and isn't resumed from there. Showing the owner again at once doesn't revive it.
    Owner().SetActive(false);
    Owner().SetActive(true);
    co_await NextFrame();
    events.push_back("never");
  }
  // The future is taken by value, yet the text that the test later passes to its own copy arrives
  // here, because copies share their state.
  Routine WaitForText(Future<std::string> future) {
    const std::string text = co_await future;
    events.push_back(text);
  }
  // Returns 2^`levels` copies of the text.
  ResultRoutine<std::string> Repeat(std::shared_ptr<const std::string> text, int levels) {
    // Each call costs one frame of its own plus those of its two inner calls: 1 for level 0, 1 + 2
    // * 1 = 3 for level 1 and 1 + 2 * 3 = 7 for level 2.
    co_await NextFrame();
    if (levels == 0) co_return *text;
    const std::string firstHalf = co_await Repeat(text, levels - 1);
    co_return firstHalf + co_await Repeat(text, levels - 1);
  }
  // With false it runs off its end without co_return, which is the case that gets logged as an
  // error and leaves the caller waiting.
  ResultRoutine<std::string> ForgetResult(bool hasResult) {
    events.push_back("begin");
    co_await NextFrame();
    if (hasResult) co_return "result";
  }
  Routine WaitForForgottenResult(bool isHidden) {
    co_await NextFrame();
    // If this hides the owner, the routine is stopped here, and the ForgetResult below doesn't
    // even log its "begin".
    Owner().SetActive(!isHidden);
    const std::string result = co_await ForgetResult(false);
    events.push_back("never");
  }
};
COMPONENT(TestRoutines)

struct WorldTest : testing::Test {
  // The log is global and outlives a test. Some tests end with events still in it, such as those
  // of the copied house, which would otherwise show up in the next test.
  WorldTest() { events.clear(); }
  World world;
  Object& AddRecorder(std::string name) {
    Object& object = world.Root().AddChild(name);
    // The callback runs before OnCreated, so even the "created" event has its label. Setting the
    // label after Add would be too late for "created" and "shown".
    object.Add<EventRecorder>([&](EventRecorder& recorder) { recorder.label = name; });
    return object;
  }
};
}  // namespace

TEST_F(WorldTest, ADestroyedObjectIsFreedAtTheEndOfTheFrame) {
  Object& object = AddRecorder("a");
  EXPECT_THAT(TakeEvents(), ElementsAre("a created", "a shown"));
  const Handle<Object> handle = object;
  const Handle<EventRecorder> component = object.Get<EventRecorder>();
  Signal<> signal;
  object.Get<EventRecorder>()->Listen(signal, [] { events.push_back("heard"); });
  world.PlayFrame(0.1);
  object.Destroy();
  // Destroy has already ended the subscription and cleared the handles, although OnDestroyed runs
  // only in the next frame. That frame no longer updates the component either.
  signal.Emit();
  EXPECT_FALSE(handle);
  EXPECT_FALSE(component);
  EXPECT_THAT(TakeEvents(), ElementsAre("a frame", "a hidden"));
  world.PlayFrame(0.1);
  EXPECT_THAT(TakeEvents(), ElementsAre("a destroyed"));
}

TEST_F(WorldTest, AComponentThatIsAddedDuringAFrameIsUpdatedFromTheNextOn) {
  struct Parent : Component {
    bool hasAddedChild = false;
    void OnUpdate(float) override {
      // exchange returns the old value, so the child is added in the first update only.
      if (std::exchange(hasAddedChild, true)) return;
      Owner().AddChild("child").Add<EventRecorder>([](EventRecorder& recorder) { recorder.label = "child"; });
    }
  };
  COMPONENT(Parent)
  world.Root().AddChild("parent").Add<Parent>();
  world.PlayFrame(0.1);
  EXPECT_THAT(TakeEvents(), ElementsAre("child created", "child shown"));
  world.PlayFrame(0.1);
  EXPECT_THAT(TakeEvents(), ElementsAre("child frame"));
}

TEST_F(WorldTest, HiddenObjectsAndDisabledComponentsGetNoFrames) {
  Object& parent = world.Root().AddChild("parent");
  Object& object = AddRecorder("a");
  object.SetParent(parent);
  TakeEvents();
  parent.SetActive(false);
  EXPECT_TRUE(object.IsActive());
  EXPECT_FALSE(object.IsShown());
  world.PlayFrame(0.1);
  EXPECT_THAT(TakeEvents(), ElementsAre("a hidden"));
  // Disabling affects the updates only: the component still gets OnShown when the parent is shown
  // again, but no "a frame".
  object.Get<EventRecorder>()->SetEnabled(false);
  parent.SetActive(true);
  world.PlayFrame(0.1);
  EXPECT_THAT(TakeEvents(), ElementsAre("a shown"));
  object.Get<EventRecorder>()->SetEnabled(true);
  world.PlayFrame(0.1);
  EXPECT_THAT(TakeEvents(), ElementsAre("a frame"));
}

TEST_F(WorldTest, ANewParentCanKeepTheWorldTransform) {
  Object& parent = world.Root().AddChild("parent");
  parent.SetPosition({10, 5});
  parent.SetRotation(90);
  parent.SetScale({2, -3});
  Object& child = world.Root().AddChild("child");
  child.SetPosition({1, 2});
  child.SetParent(parent, true);
  EXPECT_NEAR(child.WorldPosition().x, 1, 1e-4);
  EXPECT_NEAR(child.WorldPosition().y, 2, 1e-4);
  // The parent's position is applied after its rotation and scale, so moving it by 1 along x moves
  // the child by exactly that, from x = 1 to x = 2.
  parent.SetPosition({11, 5});
  EXPECT_NEAR(child.WorldPosition().x, 2, 1e-4);
}

TEST_F(WorldTest, WorldTransformsFollowAllChangesOfParents) {
  Random random(3);
  std::vector<Object*> chain{&world.Root()};
  for (int i = 0; i < 4; ++i) chain.push_back(&chain.back()->AddChild("link"));
  for (int i = 0; i < 200; ++i) {
    // Only one object is changed and one is read per round, so changes pile up on objects that
    // haven't been read for a while. A world transform that misses a change of some ancestor would
    // differ from the recomputed one.
    Object& changedObject = *random.Pick(chain);
    switch (random.Int(0, 3)) {
      case 0: changedObject.SetPosition(random.GetPointInCircle(5)); break;
      case 1: changedObject.SetRotation(random.Float(0, 360)); break;
      case 2: changedObject.SetScale(random.Float(0.5f, 2)); break;
    }
    // The chain holds the root and four links, so 4 is the last valid index and the upper bound 5
    // has to be exclusive.
    const int readIndex = random.Int(1, 5);
    Vec2 expected;
    // Carries the object's origin up through the local transforms, from its own to the root's.
    // Scales of up to 2 multiply on the way, so four ancestors can enlarge an offset 16 times, and
    // float errors with it.
    for (int k = readIndex; k >= 0; --k)
      expected =
          Matrix::Compose(chain[k]->Position(), chain[k]->Rotation(), chain[k]->Scale()).TransformPoint(expected);
    EXPECT_LT((chain[readIndex]->WorldPosition() - expected).Length(), 1e-2f);
  }
}

TEST_F(WorldTest, APauseStopsGameTimeAndFixedSteps) {
  struct Counter : Component {
    int steps = 0, frames = 0;
    float game = 0;
    void OnFixedUpdate(float seconds) override { ++steps, game += seconds; }
    void OnUpdate(float) override { ++frames; }
  };
  COMPONENT(Counter)
  Counter& counter = world.Root().Add<Counter>();
  world.time.scale = 3;
  world.time.step = 0.005f;  // 0.015 game seconds
  world.PlayFor(1);
  // One real second is 3 game seconds here, and 3 / 0.015 = 200 steps.
  EXPECT_NEAR(counter.steps, 200, 1);
  EXPECT_NEAR(counter.game, 3, 0.02);
  EXPECT_NEAR(world.time.game, 3, 1e-5);
  world.time.scale = 0;
  const int steps = counter.steps;
  world.PlayFor(1);
  EXPECT_EQ(counter.steps, steps);
  // Updates go on during the pause: two seconds at 60 frames each make 120, while the steps stand
  // still.
  EXPECT_EQ(counter.frames, 120);
  EXPECT_NEAR(world.time.real, 2, 1e-5);
  world.time.scale = 3;
  world.PlayFrame(Time::frameLength);
  // A frame of 1/60 s is 0.05 game seconds, and 0.05 / 0.015 gives about 3 steps. Making up for
  // the pause would add some 200.
  EXPECT_NEAR(counter.steps, steps + 3, 1);  // the steps of the paused time aren't made up for

  world.time.step = 0.1f;
  const int previousSteps = counter.steps;
  for (const float scale : {3, 0, 3}) {  // the time since the last step is kept during a pause
    world.time.scale = scale;
    world.PlayFrame(0.06);
  }
  // The two unpaused frames add up to 0.12 s, enough for one step of 0.1 s. If the pause dropped
  // the first 0.06 s, there would be none.
  EXPECT_EQ(counter.steps, previousSteps + 1);
}

TEST_F(WorldTest, ARoutineIsStoppedWhenItsObjectIsHidden) {
  TestRoutines& routines = world.Root().AddChild("waiter").Add<TestRoutines>();
  const RoutineHandle firstRoutine = routines.Start(routines.Wait(0.5f));
  routines.Start(routines.WaitForBoth(firstRoutine));
  EXPECT_THAT(TakeEvents(), ElementsAre("begin", "begin"));
  world.PlayFor(0.4);
  EXPECT_THAT(TakeEvents(), ElementsAre("end"));
  world.PlayFor(0.2);
  // 0.6 s have passed, so the wait of 0.5 s is over. Its "end" comes before "both" because the
  // waiting routine goes on only after the other one has ended.
  EXPECT_THAT(TakeEvents(), ElementsAre("end", "both"));

  RoutineHandle hiddenRoutine = routines.Start(routines.Wait(0.1f));
  routines.Owner().SetActive(false);
  EXPECT_FALSE(hiddenRoutine.IsRunning());
  routines.Owner().SetActive(true);
  routines.Start(routines.HideOwner());
  world.PlayFor(1);
  EXPECT_THAT(TakeEvents(), ElementsAre("begin"));

  routines.Start(routines.Wait(0));  // also a wait of 0 seconds ends in a later frame
  EXPECT_THAT(TakeEvents(), ElementsAre("begin"));
  world.PlayFrame(0.01);
  EXPECT_THAT(TakeEvents(), ElementsAre("end"));

  for (const float seconds : {0.3f, 0.1f, 0.5f}) routines.Start(routines.Wait(seconds));
  world.PlayFor(0.2);
  // The shortest wait ends first even though it was started second. The other two are still
  // pending when the owner is hidden below, and they must not end afterwards.
  EXPECT_THAT(TakeEvents(), ElementsAre("begin", "begin", "begin", "end"));
  routines.Owner().SetActive(false);
  routines.Owner().SetActive(true);
  world.PlayFor(1);
  EXPECT_THAT(TakeEvents(), ElementsAre());

  Future<std::string> future;
  routines.Start(routines.WaitForText(future));
  world.PlayFor(1);
  future("here");
  // The first value counts; a second call has no effect, even before the waiting routine has been
  // resumed.
  future("too late");
  world.PlayFrame(0.01);
  EXPECT_THAT(TakeEvents(), ElementsAre("here"));
}

TEST_F(WorldTest, AStoppedRoutineAlsoStopsTheInnerOne) {
  TestRoutines& routines = world.Root().AddChild("waiter").Add<TestRoutines>();
  RoutineHandle waitingForBoth = routines.Start(routines.WaitForBoth({}));
  waitingForBoth.Stop();
  world.PlayFor(1);
  EXPECT_THAT(TakeEvents(), ElementsAre("begin"));
  // The inner routine starts after the outer one was stopped.
  routines.stoppedByItself = routines.Start(routines.StopItself());
  world.PlayFor(1);
  EXPECT_THAT(TakeEvents(), ElementsAre("begin"));
}

TEST_F(WorldTest, ResultsReachTheCallerUnlessItIsStopped) {
  TestRoutines& routines = world.Root().AddChild("waiter").Add<TestRoutines>();
  const auto text = std::make_shared<const std::string>("a text that is too long to be stored without an allocation ");
  constexpr int framesUntilResult = 7;
  for (const bool isHidden : {false, true}) {
    // Stops the routine after every possible number of frames, so that each stage of the nested
    // calls is interrupted once. At 7 frames the result has already been delivered and stopping
    // changes nothing.
    for (int frames = 0; frames <= framesUntilResult; ++frames) {
      std::string result;
      RoutineHandle routine =
          routines.Start(routines.Repeat(text, 2), [&](std::string repeated) { result = repeated; });
      for (int i = 0; i < frames; ++i) world.PlayFrame(0.01);
      isHidden ? routines.Owner().SetActive(false) : routine.Stop();
      world.PlayFor(1);
      EXPECT_EQ(result, frames == framesUntilResult ? *text + *text + *text + *text : "") << frames;
      // Each running Repeat holds a copy of the pointer, so a count of 1 shows that all nested
      // coroutines have released their parameters.
      EXPECT_EQ(text.use_count(), 1) << frames;
      routines.Owner().SetActive(true);
    }
  }
}

TEST_F(WorldTest, WithoutAResultTheCallerWaitsUntilItIsStopped) {
  LoggedErrors errors(LogLevel::Error);
  TestRoutines& routines = world.Root().AddChild("waiter").Add<TestRoutines>();
  routines.Start(routines.WaitForForgottenResult(true));  // the inner routine doesn't start
  world.PlayFor(1);
  EXPECT_THAT(TakeEvents(), ElementsAre());
  EXPECT_THAT(errors, ElementsAre());
  routines.Owner().SetActive(true);
  RoutineHandle waitingRoutine = routines.Start(routines.WaitForForgottenResult(false));
  routines.Start(routines.ForgetResult(true), {});  // nothing needs this result
  world.PlayFor(1);
  EXPECT_THAT(errors, ElementsAre("a routine of TestRoutines ended without co_return: its caller gets no result"));
  EXPECT_TRUE(waitingRoutine.IsRunning());
  waitingRoutine.Stop();
  world.PlayFor(1);
  EXPECT_THAT(TakeEvents(), ElementsAre("begin", "begin"));
}

TEST_F(WorldTest, HooksAreCalledEvenIfAnotherHookDestroysSiblings) {
  struct SiblingDestroyer : Component {
    void OnHidden() override {
      // Iterates over a copy because Destroy takes the sibling out of the parent's list at once.
      // The destroyer also destroys itself here, and "other", which comes after it, must still be
      // told that it is hidden.
      for (Object* sibling : std::vector(Owner().Parent()->Children()))
        if (sibling->Name() != "other") sibling->Destroy();
    }
  };
  COMPONENT(SiblingDestroyer)
  Object& parent = world.Root().AddChild("parent");
  for (const char* name : {"first", "second"}) parent.AddChild(name);
  parent.AddChild("destroyer").Add<SiblingDestroyer>();
  parent.AddChild("other").Add<EventRecorder>([](EventRecorder& recorder) { recorder.label = "other"; });
  TakeEvents();
  parent.SetActive(false);
  EXPECT_THAT(TakeEvents(), ElementsAre("other hidden"));
}

TEST_F(WorldTest, ADestroyedObjectCantGetANewParent) {
  Object& object = AddRecorder("object");
  object.Destroy();
  object.SetParent(world.Root());
  EXPECT_THAT(world.Root().Children(), ElementsAre());
}

TEST_F(WorldTest, AnOnDestroyedHookMayDestroyMoreObjects) {
  struct NextDestroyer : Component {
    Handle<Object> next;
    void OnDestroyed() override {
      events.push_back(Owner().Name());
      if (next) next->Destroy();
    }
  };
  COMPONENT(NextDestroyer)
  Handle<Object> next;
  // Built back to front, so that each object can refer to the one made before it: a leads to b, b
  // to c, and c has an empty handle.
  for (const char* name : {"c", "b", "a"}) {
    Object& object = world.Root().AddChild(name);
    TestRoutines& routines = object.Add<TestRoutines>();
    routines.Start(routines.Wait(1));
    object.Add<NextDestroyer>().next = next;
    next = object;
  }
  TakeEvents();
  next->Destroy();
  // Longer than the wait of 1 s, so a routine that outlived its object would add an "end" to the
  // log.
  world.PlayFor(2);
  EXPECT_THAT(TakeEvents(), ElementsAre("a", "b", "c"));
}

TEST_F(WorldTest, ListenersMayAddAndRemoveListenersDuringEmit) {
  Signal<> signal;
  std::vector<Subscription> subscriptions;
  Subscription second;
  subscriptions.push_back(signal.Listen([&] {
    events.push_back("first");
    second.End();
    // This may reallocate the vector and so move the subscription of the very listener that is
    // running. The new listener isn't called until the next Emit.
    subscriptions.push_back(signal.Listen([] { events.push_back("new"); }));
  }));
  second = signal.Listen([] { events.push_back("second"); });
  signal.Emit();
  EXPECT_THAT(TakeEvents(), ElementsAre("first"));
  // Dropping a Subscription ends it. Otherwise the second Emit would also log "new".
  subscriptions.resize(1);
  signal.Emit();
  EXPECT_THAT(TakeEvents(), ElementsAre("first"));
}

TEST_F(WorldTest, ATemplateCreatesATreeWithSettingsAndReferences) {
  const Template& houseTemplate = *Template::Parse(R"({
    "name": "House", "position": [1, 2],
    "EventRecorder": {"label": "house", "otherRecorder": "Door", "objects": ["Room", "."]},
    "children": [
      {"name": "Room", "children": [{"name": "Door", "EventRecorder": {"label": "door", "otherRecorder": "House"}}]},
      {"name": "Cellar", "active": false, "EventRecorder": {"label": "cellar"}}]})",
                                                   "house.json");
  Object& house = houseTemplate.CreateObject(world.Root());
  // The whole tree gets OnCreated, parents first, before the first OnShown, so hooks can rely on
  // finding their relatives. The cellar is inactive and is created but not shown.
  EXPECT_THAT(TakeEvents(),
              ElementsAre("house created", "door created", "cellar created", "house shown", "door shown"));
  EventRecorder& recorder = *house.Get<EventRecorder>();
  EXPECT_EQ(recorder.otherRecorder->label, "door");
  EXPECT_EQ(recorder.otherRecorder->otherRecorder.Get(), &recorder);
  EXPECT_EQ(recorder.objects[1].Get(), &house);
  EXPECT_EQ(house.Find<EventRecorder>("Room/Door")->label, "door");

  recorder.label = "changed";
  Object& copy = CopyObject(house, world.Root());
  EXPECT_EQ(copy.Get<EventRecorder>()->label, "changed");
  // References within the tree point to the copy's own objects, not to those of the original
  // house.
  EXPECT_EQ(copy.Get<EventRecorder>()->otherRecorder.Get(), copy.Find<EventRecorder>("Door"));
}

TEST_F(WorldTest, AMissingObjectOfAReferenceIsReplacedByAHiddenOne) {
  LoggedErrors reports;
  const Template& houseTemplate = *Template::Parse(
      R"({"name": "House", "EventRecorder": {"label": "house", "otherRecorder": "Hall/Door"}})", "house.json");
  EventRecorder& recorder = *houseTemplate.CreateObject(world.Root()).Get<EventRecorder>();
  EXPECT_THAT(reports, ElementsAre("\"House\" refers to \"Hall/Door\", which is not in \"House\""));
  // The reference still leads to a usable component, which sits in a hidden object, so code that
  // follows it needs no null check.
  ASSERT_TRUE(recorder.otherRecorder);
  EXPECT_FALSE(recorder.otherRecorder->Owner().IsShown());
}

TEST_F(WorldTest, AMissingComponentOfAReferenceIsCreatedWhenItIsUsed) {
  LoggedErrors reports;
  const Template& houseTemplate =
      *Template::Parse(R"({"EventRecorder": {"otherRecorder": "Hall"}, "children": [{"name": "Hall"}]})", "house.json");
  EventRecorder& recorder = *houseTemplate.CreateObject(world.Root()).Get<EventRecorder>();
  EXPECT_FALSE(recorder.otherRecorder);  // a check doesn't create the component
  recorder.otherRecorder->label = "made";
  // The second use finds the component that the first one made, hence a single report.
  EXPECT_EQ(recorder.otherRecorder->label, "made");
  EXPECT_THAT(reports, ElementsAre("\"Hall\" has no EventRecorder"));
}

TEST_F(WorldTest, HooksMayChangeObjectsThatAreStillBeingCreated) {
  struct ChildChanger : Component {
    Object& FindChild(std::string_view name) { return *Owner().Find(name); }
    void OnCreated() override {
      FindChild("a").SetActive(true);
      FindChild("b").SetActive(false);
      Owner().Add<EventRecorder>([](EventRecorder& recorder) { recorder.label = "new"; });
    }
    void OnShown() override {
      FindChild("c").SetActive(true);
      FindChild("d").SetActive(false);
      Owner().Add<EventRecorder>([](EventRecorder& recorder) { recorder.label = "newer"; });
    }
  };
  COMPONENT(ChildChanger)
  Template::Parse(R"({"ChildChanger": {}, "children": [
    {"name": "a", "active": false, "EventRecorder": {"label": "a"}}, {"name": "b", "EventRecorder": {"label": "b"}},
    {"name": "c", "active": false, "EventRecorder": {"label": "c"}}, {"name": "d", "EventRecorder": {"label": "d"}}]})",
                  "meddler")
      ->CreateObject(world.Root());
  // The recorder added in OnCreated is created and shown at once, before the children get their
  // first hook. Showing c in OnShown takes effect immediately and isn't repeated, while a waits
  // for its turn at the end. b and d are inactive before their turn, so they get neither "shown"
  // nor "hidden".
  EXPECT_THAT(TakeEvents(), ElementsAre("new created", "new shown", "a created", "b created", "c created", "d created",
                                        "c shown", "newer created", "newer shown", "a shown"));
}

TEST_F(WorldTest, ErrorsInATemplateAreReportedWithTheirLine) {
  LoggedErrors reports;
  Template::Parse(R"({"name": "A", "EventRecordr": {},
    "EventRecorder": {"label": 3},
    "use": "no/such",
    "parts": {"B": {}}})",
                  "a.json")
      ->CreateObject(world.Root());
  EXPECT_THAT(reports,
              testing::UnorderedElementsAre(HasSubstr("a.json:1: unknown component"), HasSubstr("a.json:2: "),
                                            HasSubstr("no/such.json:1: the file can't be opened"),
                                            HasSubstr("a.json:3: can't use"), HasSubstr("a.json:4: there is no part")));
}
