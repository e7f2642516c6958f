// Measures the drawing of frames: the fullest moment of a battle with all its pixels, which the processor draws if
// there is no graphics card, on eight and on two cores; a second of every screen; and the preparation alone, before any
// pixel is drawn, for 5000 moving sprites with ten pictures at all depths.
#include <benchmark/benchmark.h>
#include <sched.h>

#include <algorithm>
#include <array>
#include <chrono>

#include "allocations.h"
#include "engine/base/log.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/view/particles.h"
#include "engine/view/visual.h"
#include "engine/view/window.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "samples/sample.h"

namespace {
// All benchmarks draw a world into a MemoryScreen, but they time different parts of the work.
// Sprites and Figures share Measure, which times the preparation alone. FullestMoment and Screens
// go through Show and include the pixels. Each draws one picture before its timed loop, so the
// cost of the first drawing stays out of the result. The world moves a little between pictures,
// because a picture without changes would leave little to draw.
const LogListener hideLogMessages([](LogLevel level, std::string_view) { return level == LogLevel::Log; });
constexpr Vec2 phoneSize{1080, 1920};
// The order matters. Figures takes the first five entries, FullestMoment takes entries 2 to 4 as
// heroes, and Sprites uses all ten.
constexpr const char* pictures[] = {
    "figure/Normal_Rabbit", "figure/Normal_Carrot", "figure/Knight", "figure/Archer", "figure/Rose",
    "battle/coin",          "battle/orb",           "strike/arrow",  "ui/star",       "ui/heart"};

void AddCamera(World& world) { world.Root().AddChild("Camera").Add<Camera>(); }

// Measures only the time of DrawWorld: BeginFrame discards the collected drawing commands before anything is drawn.
void Measure(benchmark::State& state, World& world) {
  MemoryScreen screen({540, 960});
  // The objects are collected once before the loop, so one that joins the root later would stand
  // still.
  std::vector<Object*> moving = world.Root().Children();
  const auto move = [&] {
    for (Object* object : moving) object->SetPosition(object->Position() + Vec2{0.001f, 0});
  };
  screen.ShowAndReadPixels([&](Painter& painter) { DrawWorld(world, painter); });
  allocations = 0;
  for (auto _ : state) {
    state.PauseTiming();
    move();
    screen.GetPainter().BeginFrame({});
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
    // The depth follows the random height, so the ten pictures are mixed through all depths
    // instead of forming ten separate layers.
    object.SetDepth(object.Position().y);
    object.Add<Sprite>([&](Sprite& sprite) { sprite.picture = pictures[i % 10]; });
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
    object.Add<Figure>([&](Figure& figure) { figure.art = pictures[i % 5]; });
  }
  Measure(state, world);
}

// Runs the program on only `count` cores.
class LimitedCores {
 public:
  // Picks the first allowed cores: from 4 to 7 and a count of 2, it keeps 4 and 5. If fewer are
  // allowed than requested, it keeps them all. The limit applies to the calling thread and is
  // inherited by threads started later, so the object must exist before any drawing threads start.
  explicit LimitedCores(int64_t count) {
    sched_getaffinity(0, sizeof previousCores_, &previousCores_);
    cpu_set_t allowedCores;
    CPU_ZERO(&allowedCores);
    for (int i = 0; i < CPU_SETSIZE && CPU_COUNT(&allowedCores) < count; ++i)
      if (CPU_ISSET(i, &previousCores_)) CPU_SET(i, &allowedCores);
    sched_setaffinity(0, sizeof allowedCores, &allowedCores);
  }
  // Gives back the previous cores. Otherwise a later benchmark could choose only from the reduced
  // set.
  ~LimitedCores() { sched_setaffinity(0, sizeof previousCores_, &previousCores_); }

 private:
  cpu_set_t previousCores_;
};

void FullestMoment(benchmark::State& state) {
  // Declared first, so the limit is in place before the world and the screen exist and is lifted
  // after both are gone.
  const LimitedCores cores(state.range(0));
  World world;
  CreateObject("templates/stages/places/meadow", world.Root());
  world.Root()
      .AddChild("Camera")
      .Add<Camera>([](Camera& camera) { camera.halfHeight = 9.6f; })
      .Owner()
      .SetPosition({0, -2});
  const auto add = [&](Vec2 place, const char* figure, const char* clipSet) {
    Object& object = world.Root().AddChild("Figure");
    object.SetPosition(place);
    object.SetDepth(place.y);
    object.Add<Figure>([&](Figure& f) { f.art = figure; });  // must exist before the Animator starts a clip
    object.Add<Animator>([&](Animator& animator) { animator.clipSet = clipSet; });
  };
  for (int i = 0; i < 220; ++i)
    add({world.random.Float(-4.5f, 4.5f), world.random.Float(-3.4f, 7)},
        std::array{"figure/Normal_Rabbit", "figure/Normal_Carrot", "figure/Normal_Slime_Green"}[size_t(i) % 3],
        "figure/monster");
  // The heroes stand in three rows of five; i / 5 is meant as a whole number. Number 7 is in
  // column 2 and row 1, at x = 0 and y = -8.25.
  for (int i = 0; i < 15; ++i)
    add({-4 + 2 * float(i % 5), -6.5f - 1.75f * float(i / 5)}, pictures[2 + i % 3], "figure/hero");
  for (int i = 0; i < 60; ++i) {
    Object& hit = world.Root().AddChild("Hit");
    hit.SetPosition({world.random.Float(-4.5f, 4.5f), world.random.Float(-3, 6)});
    hit.Add<Particles>([](Particles& particles) { particles.recipe = "effect/hit", particles.layer = "Effect"; });
  }
  // Lets the clips and the hit effects begin, so that the first picture already shows them.
  world.PlayFor(0.1);
  MemoryScreen screen(phoneSize);
  const auto show = [&] { screen.Show([&](Painter& painter) { DrawWorld(world, painter); }); };
  show();
  double fastest = 1e9;
  for (auto _ : state) {
    world.PlayFrame(0.001);  // all objects move, so everything must be drawn again
    // The clock starts after PlayFrame, so moving the world is not part of the reported time.
    const auto start = std::chrono::steady_clock::now();
    show();
    const std::chrono::duration<double> duration = std::chrono::steady_clock::now() - start;
    state.SetIterationTime(duration.count());
    fastest = std::min(fastest, duration.count());
  }
  state.counters["fastest"] = fastest * 1000;  // the average is too high if other programs are running
}

// A second of each sample screen, with widths of 1080 and 2160 pixels. Measures the time of all cores together.
void Screens(benchmark::State& state, const Sample& sample) {
  // The height grows with the width: 2160 gives 2160 x 3840, four times the pixels of 1080 x 1920.
  const Vec2 size = phoneSize * (float(state.range(0)) / phoneSize.x);
  // The size is global. It is set before the sample is built, so that a layout which reads it fits
  // the screen, and is restored at the end for the next benchmark.
  const Vec2 previousSize = std::exchange(Screen::Get().size, size);
  {
    // The inner block destroys the world and the screen before the global size changes back.
    World world;
    sample.build(world);
    world.PlayFor(5);
    MemoryScreen screen(size);
    const auto show = [&] { screen.Show([&](Painter& painter) { DrawWorld(world, painter); }); };
    show();
    double drawn = 0;  // pixels
    for (auto _ : state) {
      world.PlayFrame(1 / 60.0);
      show();
      for (const SDL_Rect& area : static_cast<const MemoryTarget&>(screen.GetTarget()).GetChangedAreas())
        drawn += area.w * area.h;
    }
    // Share of the screen that was drawn again, averaged over the frames. At 1080 x 1920, changed
    // areas of 207,360 pixels are 10 percent. Areas that overlap would count twice.
    state.counters["drawn%"] = benchmark::Counter(drawn / (size.x * size.y) * 100, benchmark::Counter::kAvgIterations);
  }
  Screen::Get().size = previousSize;
}
}  // namespace

// The manual time is what the stopwatch in the loop measured, while the processor time covers all
// threads of the process.
BENCHMARK(FullestMoment)
    ->ArgName("cores")
    ->Arg(8)
    ->Arg(2)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseManualTime();
BENCHMARK(Sprites)->Arg(5000)->Arg(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(Figures)->Arg(235)->Unit(benchmark::kMicrosecond);

int main(int count, char** arguments) {
  // The samples are known only at run time, so they are registered here, before
  // RunSpecifiedBenchmarks. 60 iterations of 1/60 second make up the measured second.
  for (const Sample& sample : Sample::All())
    benchmark::RegisterBenchmark(("Screens/" + std::string(sample.name)).c_str(), Screens, sample)
        ->Arg(1080)
        ->Arg(2160)
        ->Iterations(60)
        ->Unit(benchmark::kMillisecond)
        ->MeasureProcessCPUTime();
  benchmark::Initialize(&count, arguments);
  benchmark::RunSpecifiedBenchmarks();
}
