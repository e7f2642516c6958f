/*
 * Plays planned touches on a world and turns chosen moments of it into pixels. Add splits a touch
 * into timed actions, and Put keeps them sorted. PlayUntil runs the due ones in this order, after
 * Pass has brought the world to the time of each. Draw doesn't move time, so callers play to a
 * moment first and then draw. Places are looked up when an action runs, so a widget may appear
 * after its touch was added.
 */
#include "tools/shot/film.h"

#include <fmt/format.h>

#include <algorithm>
#include <memory>
#include <sstream>

#include "engine/view/particles.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "tools/shared/arguments.h"
#include "tools/shot/outlines.h"

// Splits PLACE@TIME or FROM:TO@TIME. For --drag, 'A:B@2' has its middle at 1 and its mark at 3,
// which gives from A, to B and time 2. Without a mark, the time stays at the default of 0.2.
Touching Touching::Read(std::string_view option, std::string_view text) {
  constexpr double longest = 3600;
  const size_t mark = std::min(text.rfind('@'), text.size());
  // A colon behind the mark is cut down to the mark and so counts as missing.
  const size_t middle = option == "--drag" ? std::min(text.find(':'), mark) : mark;
  if (option == "--drag" && middle == mark) Fail("--drag needs two places: FROM:TO");
  Touching touching{.from = std::string(text.substr(0, middle))};
  if (middle < mark) touching.to = text.substr(middle + 1, mark - middle - 1);
  if (mark < text.size()) touching.time = TakeNumber(option, text.substr(mark + 1), 0, longest);
  return touching;
}

SceneRecorder::SceneRecorder(World& world, Vec2 size, Color back)
    : world_(world), screen_(size), back_(back), start_(world.time.real) {}

// ---- touches ----

// The pixel of a place, counted from the lower left; none if it isn't there.
std::optional<Vec2> SceneRecorder::PixelOf(const std::string& place) {
  // Tries the text as a pixel first. Such text counts y from the top, so 270,600 on a screen of
  // 540 x 960 becomes (270, 360). A pixel outside the screen gives none, without a search for a
  // widget of that name.
  Vec2 pixel;
  char comma = 0;
  std::istringstream numbers(place);
  if (numbers >> pixel.x >> comma >> pixel.y && comma == ',') {
    const Vec2 size = Screen::Get().size;
    const bool isSeen = pixel.x >= 0 && pixel.y >= 0 && pixel.x <= size.x && pixel.y <= size.y;
    return isSeen ? std::optional(Vec2{pixel.x, size.y - pixel.y}) : std::nullopt;
  }
  const std::vector<Canvas*>& canvases = Canvas::All();
  for (auto canvas = canvases.rbegin(); canvas != canvases.rend(); ++canvas)
    if (const Box* box = (*canvas)->Owner().Find<Box>(place); box && box->Owner().IsShown())
      return box->ToScreen(box->Area().Center());
  return {};
}

void SceneRecorder::Put(double time, TimedAction deed) {
  // Looks for a strictly later time, so actions of the same time run in the order in which they
  // were added.
  const auto later = std::ranges::find_if(timedActions_, [=](const auto& other) { return other.first > time; });
  timedActions_.emplace(later, time, std::move(deed));
}

void SceneRecorder::Add(const Touching& touch) {
  if (touch.to.empty())
    return Put(touch.time, [this, from = touch.from]() -> std::string {
      if (from.find(',') != std::string::npos && PixelOf(from)) return Input::Get().Tap(*PixelOf(from)), "";
      if (Input::Get().Tap(world_, from)) return "";
      return fmt::format("\"{}\" can't be tapped: it isn't there, or something covers it", from);
    });

  // The ends of the drag are known only when the finger goes down. The actions are separate
  // copies, so they share this pair: the first fills it, the others read it.
  const auto way = std::make_shared<std::pair<Vec2, Vec2>>();
  const auto move = [way](PointerPhase phase, float ratio) {
    Input::Get().Post(PointerEvent{phase, Lerp(way->first, way->second, ratio)});
    return "";
  };
  Put(touch.time, [touch, way, move]() -> std::string {
    const std::optional<Vec2> from = PixelOf(touch.from), to = PixelOf(touch.to);
    if (!from || !to) return fmt::format("\"{}\" isn't there", from ? touch.to : touch.from);
    *way = {*from, *to};
    return move(PointerPhase::Down, 0);
  });
  constexpr int steps = 24;
  // 24 steps in 0.4 seconds are one move in each frame of 1/60 second.
  for (int step = 1; step <= steps; ++step)
    Put(touch.time + 0.4 * step / steps, [=] { return move(PointerPhase::Move, float(step) / steps); });
  Put(touch.End(), [=] { return move(PointerPhase::Up, 1); });
}

// ---- time ----

std::string SceneRecorder::PlayUntil(double moment) {
  while (!timedActions_.empty() && timedActions_.front().first <= moment) {
    // A copy, because the entry is erased before its action runs.
    const auto [time, deed] = timedActions_.front();
    timedActions_.erase(timedActions_.begin());
    Pass(time);
    if (const std::string error = deed(); !error.empty())
      return timedActions_.clear(), error;  // nor does the rest of it
  }
  Pass(moment);
  return "";
}

void SceneRecorder::Pass(double moment) {
  // Covers all but the last second in one call; the rest goes frame by frame. From 0 to 3, that is
  // 2 seconds and then 60 frames. A moment in the past gives 0.
  world_.Step(std::max(0.0, moment - Now() - 1));
  // What trails behind moving things depends on where they were in the frames before.
  while (moment - Now() > 1e-6) {
    world_.Frame(1 / 60.0);
    const std::vector<Particles*> particles = world_.Root().All<Particles>();
    if (particles.empty()) continue;
    screen_.GetPainter().Begin(back_);
    screen_.GetPainter().PushClip({}, {});
    for (const Particles* some : particles) some->Draw(screen_.GetPainter());
    screen_.GetPainter().End();
  }
}

// ---- pictures ----

Pixels SceneRecorder::Draw(bool hasOutlines) {
  // The outlines come second so that they lie above the world.
  const auto draw = [&](Painter& painter) {
    DrawWorld(world_, painter);
    if (hasOutlines) DrawOutlines(world_, painter);
  };
  return screen_.Draw(draw, back_);
}

// Needs at least one picture, and all must be as high as the first, whose height the result takes.
Pixels SceneRecorder::Join(const std::vector<Pixels>& pictures) {
  constexpr int gap = 6;
  Pixels joined{-gap, pictures[0].height, {}};
  for (const Pixels& picture : pictures) joined.width += picture.width + gap;
  joined.data.assign(size_t(joined.width) * size_t(joined.height), 0xffffffff);
  int left = 0;
  for (const Pixels& picture : pictures) {
    for (int y = 0; y < picture.height; ++y)
      std::copy_n(&picture.data[size_t(y) * size_t(picture.width)], picture.width,
                  &joined.data[size_t(y) * size_t(joined.width) + size_t(left)]);
    left += picture.width + gap;
  }
  return joined;
}
