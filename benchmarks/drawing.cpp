// What a frame costs us before the graphics library gets it: 5,000 sprites that move, of ten pictures, at all depths.
// Then the fullest moment of a battle with all its pixels, which the processor fills where there is no graphics card:
// run that one alone, and compare it with itself.
#include <benchmark/benchmark.h>

#include <array>

#include "allocations.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/view/particles.h"
#include "engine/view/visual.h"
#include "engine/view/window.h"
#include "engine/world/template.h"
#include "engine/world/world.h"

namespace {
constexpr const char* monsters[] = {
    "figure/Normal_Rabbit", "figure/Normal_Carrot", "figure/Knight", "figure/Archer", "figure/Rose",
    "battle/coin",          "battle/orb",           "strike/arrow",  "ui/star",       "ui/heart"};

void AddCamera(World& world) { world.Root().AddChild("Camera").Add<Camera>(); }

// Only the time in our own code: the next frame forgets what was collected, and nothing is sent.
void Measure(benchmark::State& state, World& world) {
  MemoryScreen screen({540, 960}, true);
  std::vector<Object*> moving = world.Root().Children();
  const auto move = [&] {
    for (Object* object : moving) object->SetPosition(object->Position() + Vec2{0.001f, 0});
  };
  screen.Draw([&](Painter& painter) { DrawWorld(world, painter); });
  allocations = 0;
  for (auto _ : state) {
    state.PauseTiming();
    move();
    screen.GetPainter().Begin({});
    state.ResumeTiming();
    DrawWorld(world, screen.GetPainter());
  }
  state.counters["allocations"] = benchmark::Counter(double(allocations), benchmark::Counter::kAvgIterations);
}

void Sprites(benchmark::State& state) {
  World world;
  AddCamera(world);
  for (int i = 0; i < state.range(0); ++i) {
    Object& object = world.Root().AddChild("Sprite");
    object.SetPosition({world.random.Float(-5, 5), world.random.Float(-9, 9)});
    object.SetDepth(object.Position().y);
    object.Add<Sprite>([&](Sprite& sprite) { sprite.picture = monsters[i % 10]; });
  }
  Measure(state, world);
}

void Figures(benchmark::State& state) {
  World world;
  AddCamera(world);
  for (int i = 0; i < state.range(0); ++i) {
    Object& object = world.Root().AddChild("Figure");
    object.SetPosition({world.random.Float(-5, 5), world.random.Float(-9, 9)});
    object.SetDepth(object.Position().y);
    object.Add<Figure>([&](Figure& figure) { figure.figure = monsters[i % 5]; });
  }
  Measure(state, world);
}

void FullestMoment(benchmark::State& state) {
  World world;
  Make("templates/stages/places/meadow", world.Root());
  world.Root()
      .AddChild("Camera")
      .Add<Camera>([](Camera& camera) { camera.halfHeight = 9.6f; })
      .Owner()
      .SetPosition({0, -2});
  const auto add = [&](Vec2 place, const char* figure) {
    Object& object = world.Root().AddChild("Figure");
    object.SetPosition(place);
    object.SetDepth(place.y);
    object.Add<Animator>([](Animator& animator) { animator.map = "figure/monster"; });
    object.Add<Figure>([&](Figure& f) { f.figure = figure; });
  };
  for (int i = 0; i < 220; ++i)
    add({world.random.Float(-4.5f, 4.5f), world.random.Float(-3.4f, 7)},
        std::array{"figure/Normal_Rabbit", "figure/Normal_Carrot", "figure/Normal_Slime_Green"}[size_t(i) % 3]);
  for (int i = 0; i < 15; ++i) add({-4 + 2 * float(i % 5), -6.5f - 1.75f * float(i / 5)}, monsters[2 + i % 3]);
  for (int i = 0; i < 60; ++i) {
    Object& hit = world.Root().AddChild("Hit");
    hit.SetPosition({world.random.Float(-4.5f, 4.5f), world.random.Float(-3, 6)});
    hit.Add<Particles>([](Particles& particles) { particles.recipe = "effect/hit", particles.layer = "Effect"; });
  }
  world.Step(0.1);
  MemoryScreen screen({540, 960});
  for (auto _ : state) screen.Show([&](Painter& painter) { DrawWorld(world, painter); });
}
}  // namespace

BENCHMARK(FullestMoment)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(Sprites)->Arg(5000)->Arg(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Figures)->Arg(235)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
