// Measures the engine in a full battle, without rules, graphics or a window: monsters walk down the field, and shots
// fly towards them, hit one, are hidden and start again. The first row has the size of the largest battle. The others
// show that the time grows with the number of units and not with its square.
#include <benchmark/benchmark.h>

#include "allocations.h"
#include "engine/base/data.h"
#include "engine/view/clip.h"
#include "engine/world/overlap.h"
#include "engine/world/template.h"
#include "engine/world/world.h"

namespace {
// Monsters, shots and heroes keep each other busy without the rules of the game. The looping clip
// of a hero sends an event that launches its hidden shots; a shot flies at a random monster and
// hides when it enters a collider; a monster that has taken enough hits is hidden and shown again
// at a new place. The objects come from templates parsed in Battle, which connects shots with
// heroes and monsters. The counters here are shared by all components and are reset once the
// battle is in full swing.
constexpr float left = -5, right = 5, top = 9, bottom = -5;
int64_t hits = 0, attackEvents = 0;

// The clip stays allocated until the program ends, so the reference remains valid. Callers keep it
// in a static, so each text is parsed once.
const Clip& ParseClip(const char* text) {
  Clip& clip = *new Clip;
  Read(clip, *DataFile::Parse(text, "clip")->Root());
  return clip;
}
const Clip& GetWalkClip() {
  static const Clip& clip =
      ParseClip(R"({"length": 0.8, "loop": true, "events": [{"time": 0.3, "name": "Hit"}], "tracks": [
    {"part": "Middle", "property": "rotation", "keys": [[0, -5], [0.4, 5], [0.8, -5]]},
    {"part": "Top", "property": "y", "keys": [[0, 0], [0.2, 0.1], [0.4, 0], [0.6, 0.1], [0.8, 0]]},
    {"part": "Feet", "property": "scaleX", "keys": [[0, 1], [0.4, 1.1], [0.8, 1]]}]})");
  return clip;
}
const Clip& GetFlyClip() {
  static const Clip& clip = ParseClip(R"({"length": 0.3, "loop": true, "tracks": [
    {"part": "Trail", "property": "scale", "keys": [[0, 1], [0.15, 1.4], [0.3, 1]]}]})");
  return clip;
}
const Clip& GetAttackClip() {
  static const Clip& clip = ParseClip(R"({"length": 0.1, "loop": true, "events": [{"time": 0.05, "name": "Hit"}]})");
  return clip;
}

struct BenchMonster : Component {
  Body* body = nullptr;
  int health = 0;
  void OnCreated() override {
    body = Owner().Get<Body>();
    // Counts the events of the walk clip, not those of the heroes. One event per 0.8 seconds and
    // monster makes 275 a second for 220 monsters, or about 4.6 per frame.
    Listen(Owner().Get<ClipPlayer>()->event, [](const ClipEvent& event) { attackEvents += event.name == "Hit"; });
  }
  // Sets up a fresh monster whenever the object is shown, so the same object serves again and
  // again without being created anew.
  void OnShown() override {
    health = 20;
    Owner().SetPosition({GetWorld().random.Float(left, right), GetWorld().random.Float(bottom, top)});
    Owner().Get<ClipPlayer>()->Play(GetWalkClip());
  }
  void OnUpdate(float) override { body->velocity = {0, -0.7f}; }
  // The first 19 hits only lower the health from 20 to 1. The twentieth hides the object and shows
  // it at once, which leads back to OnShown.
  void TakeHit() {
    if (--health > 0) return;
    Owner().SetActive(false);
    Owner().SetActive(true);
  }
};

struct BenchShot : Component {
  Handle<Object> target;
  // Points to the list in Battle, which must set it before the first launch because Launch reads
  // it without a check.
  std::vector<Handle<Object>>* monsters = nullptr;
  void OnCreated() override {
    // The shot hides after entering any collider that is reported, but only one with a
    // BenchMonster counts as a hit.
    Listen(Owner().Get<Collider>()->entered, [this](Collider& other) {
      if (BenchMonster* monster = other.Owner().Get<BenchMonster>()) ++hits, monster->TakeHit();
      Owner().SetActive(false);
    });
  }
  void Launch() {
    Random& random = GetWorld().random;
    target = random.Pick(*monsters);
    const Vec2 from{random.Float(left, right), bottom - 2};
    // The direction is fixed at launch. The monster walks on, so a shot flies to where its target
    // was and may miss it or meet another one.
    const Vec2 direction = (target->WorldPosition() - from).Normalized();
    // Place, angle and velocity are set while the shot is still hidden, so it does not appear
    // where its last flight ended.
    Owner().SetPosition(from);
    Owner().SetRotation(AngleOf(direction));
    Owner().Get<Body>()->velocity = direction * 8;
    Owner().SetActive(true);
    Owner().Get<ClipPlayer>()->Play(GetFlyClip());
    Start(Return());
  }
  // Ends the flight of a shot that meets nothing. At speed 8 it covers 24 units in three seconds,
  // more than the longest way from its start to a corner of the field, about 19.
  Routine Return() {
    co_await Seconds(3);
    Owner().SetActive(false);
  }
};

// Starts all hidden shots again with each attack.
struct BenchHero : Component {
  std::vector<BenchShot*> shots;
  void OnCreated() override {
    ClipPlayer& player = *Owner().Get<ClipPlayer>();
    // The name of the event is not checked, as the attack clip has just one. It comes every 0.1
    // seconds, so a hidden shot waits about that long for its next launch.
    Listen(player.event, [this](const ClipEvent&) {
      for (BenchShot* shot : shots)
        if (!shot->Owner().IsActive()) shot->Launch();
    });
    player.Play(GetAttackClip());
  }
};

// The templates in Battle use BenchMonster and BenchShot as keys, so these names must stay the
// same there.
COMPONENT(BenchMonster)
COMPONENT(BenchShot)
COMPONENT(BenchHero)

void Battle(benchmark::State& state) {
  // Shots grow in proportion to monsters: 220 give 300 and 55 give 75. The multiplication must
  // come first, since 300 / 220 alone would be 1 in whole numbers.
  const int monsterCount = int(state.range(0)), heroCount = 15, shotCount = monsterCount * 300 / 220;
  World world;
  world.time.step = 0.015f;
  const Template& monster = *Template::Parse(R"({
    "name": "Monster", "Collider": {"layer": "Enemy", "shape": {"kind": "Capsule", "size": [0.5, 0.8]}}, "Body": {},
    "ClipPlayer": {}, "BenchMonster": {}, "children": [{"name": "Feet"}, {"name": "Middle"}, {"name": "Top"}]})",
                                             "monster");
  // Shots begin inactive, so the first attack event of their hero launches them.
  const Template& shot = *Template::Parse(R"({
    "name": "Shot", "active": false, "Collider": {"layer": "Skill", "shape": {"radius": 0.15}}, "Body": {},
    "ClipPlayer": {}, "BenchShot": {}, "children": [{"name": "Trail"}]})",
                                          "shot");
  const Template& stage = *Template::Parse(R"({"name": "Stage", "children": [
    {"name": "Detection", "Collider": {"layer": "Detection", "shape": {"kind": "Box", "size": [12, 14]}}},
    {"name": "Wall", "position": [0, -6], "Collider": {"layer": "Wall", "shape": {"kind": "Box", "size": [12, 1]}}},
    {"name": "Top", "position": [0, 11], "Collider": {"layer": "OutOfCamera", "shape": {"kind": "Box", "size": [16, 1]}}},
    {"name": "Left", "position": [-7, 0], "Collider": {"layer": "OutOfCamera", "shape": {"kind": "Box", "size": [1, 22]}}},
    {"name": "Right", "position": [7, 0], "Collider": {"layer": "OutOfCamera", "shape": {"kind": "Box", "size": [1, 22]}}}]})",
                                           "stage");
  stage.CreateObject(world.Root());
  std::vector<Handle<Object>> monsters;
  for (int i = 0; i < monsterCount; ++i) monsters.push_back(monster.CreateObject(world.Root()));
  std::vector<BenchHero*> heroes;
  for (int i = 0; i < heroCount; ++i) {
    Object& hero = world.Root().AddChild("Hero");
    hero.Add<ClipPlayer>();
    heroes.push_back(&hero.Add<BenchHero>());
  }
  for (int i = 0; i < shotCount; ++i) {
    BenchShot& shotComponent = *shot.CreateObject(world.Root()).Get<BenchShot>();
    shotComponent.monsters = &monsters;
    // Deals the shots out in turn. With 220 monsters, each of the 15 heroes gets 20 of them.
    heroes[size_t(i % heroCount)]->shots.push_back(&shotComponent);
  }

  world.PlayFor(20);
  // The globals also survive from one row of the benchmark to the next, so without this reset they
  // would contain earlier runs.
  hits = attackEvents = allocations = 0;
  for (auto _ : state) world.PlayFrame(1 / 60.);
  const auto perFrame = benchmark::Counter::kAvgIterations;
  state.counters["allocations"] = benchmark::Counter(double(allocations), perFrame);
  state.counters["hits"] = benchmark::Counter(double(hits), perFrame);
  state.counters["strikes"] = benchmark::Counter(double(attackEvents), perFrame);
}
}  // namespace

BENCHMARK(Battle)->Arg(220)->Arg(55)->Arg(110)->Arg(440)->Arg(880)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
