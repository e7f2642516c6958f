// What a frame costs us before the graphics library gets it: 5,000 sprites that move, of ten pictures, at all depths.
#include <benchmark/benchmark.h>

#include "allocations.h"
#include "engine/view/figure.h"
#include "engine/view/particles.h"
#include "engine/view/visual.h"
#include "engine/view/window.h"
#include "engine/world/world.h"

namespace {
constexpr const char* monsters[] = {
    "figure/Normal_Rabbit", "figure/Normal_Carrot", "figure/Knight", "figure/Archer", "figure/Rose",
    "battle/coin",          "battle/orb",           "battle/arrow",  "ui/star",       "ui/heart"};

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
}  // namespace

BENCHMARK(Sprites)->Arg(5000)->Arg(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Figures)->Arg(235)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
