/*
 * Lets simulated fingers act on a running world and takes pictures of it. Touches become small
 * actions in one list that is sorted by time, and PlayUntil alternates between advancing the world
 * and running the next due action. An action answers with an empty text or the reason why it
 * failed, which PlayUntil passes on to the caller. Since time only moves forwards, pictures have
 * to be asked for in the order of their times.
 */
#include "tools/shot/scene_recorder.h"

#include <fmt/format.h>

#include <algorithm>
#include <memory>
#include <sstream>

#include "engine/view/particles.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "tools/shared/arguments.h"
#include "tools/shot/outlines.h"

SimulatedTouch SimulatedTouch::Read(std::string_view option, std::string_view text) {
  constexpr double maxSeconds = 3600;
  // The last @ separates the time. If there is none, the size of the text stands in for its place,
  // so the position reaches to the end and the time keeps its default.
  const size_t timeStart = std::min(text.rfind('@'), text.size());
  // For a tap, the separator is set to the start of the time, so `to` stays empty; that is how Add
  // tells a tap from a drag.
  const size_t separator = option == "--drag" ? std::min(text.find(':'), timeStart) : timeStart;
  if (option == "--drag" && separator == timeStart) Fail("--drag needs two positions: FROM:TO");
  SimulatedTouch touching{.from = std::string(text.substr(0, separator))};
  if (separator < timeStart) touching.to = text.substr(separator + 1, timeStart - separator - 1);
  if (timeStart < text.size()) touching.time = ReadNumber(option, text.substr(timeStart + 1), 0, maxSeconds);
  return touching;
}

// Keeps a reference to the world, which must outlive the recorder. Times count from the world's
// real time at this point.
SceneRecorder::SceneRecorder(World& world, Vec2 size, Color background)
    : world_(world), screen_(size), background_(background), startTime_(world.time.real) {}

// ---- touches ----

// Returns the pixel of a position, counted from the lower left. Returns nothing if the widget isn't visible or the
// pixel isn't on the screen.
std::optional<Vec2> SceneRecorder::FindPixel(const std::string& position) {
  Vec2 pixel;
  char comma = 0;
  std::istringstream numbers(position);
  // Text counts as a pixel only if a number, a comma and a number can be read from its start;
  // other text is taken as the name of a widget.
  if (numbers >> pixel.x >> comma >> pixel.y && comma == ',') {
    const Vec2 size = Screen::Get().size;
    const bool isOnScreen = pixel.x >= 0 && pixel.y >= 0 && pixel.x <= size.x && pixel.y <= size.y;
    return isOnScreen ? std::optional(Vec2{pixel.x, size.y - pixel.y}) : std::nullopt;
  }
  const std::vector<Canvas*>& canvases = Canvas::All();
  // Goes through the canvases from last to first. A box that is hidden doesn't end the search, so
  // one of the same name in another canvas can still be found.
  for (auto canvas = canvases.rbegin(); canvas != canvases.rend(); ++canvas)
    if (const Box* box = (*canvas)->Owner().Find<Box>(position); box && box->Owner().IsShown())
      return box->ToScreen(box->Area().Center());
  return {};
}

void SceneRecorder::AddAction(double time, TimedAction action) {
  const auto next = std::ranges::find_if(timedActions_, [=](const auto& other) { return other.first > time; });
  timedActions_.emplace(next, time, std::move(action));
}

void SceneRecorder::Add(const SimulatedTouch& touch) {
  // The action copies the position, because `touch` may be gone when it runs. Text with a comma is
  // tapped as a pixel if it is one on the screen; otherwise it is tried as the name of a widget.
  if (touch.to.empty())
    return AddAction(touch.time, [this, from = touch.from]() -> std::string {
      if (from.find(',') != std::string::npos && FindPixel(from)) return Input::Get().Tap(*FindPixel(from)), "";
      if (Input::Get().Tap(world_, from)) return "";
      return fmt::format("\"{}\" can't be tapped: it isn't there, or something covers it", from);
    });

  const auto endPoints = std::make_shared<std::pair<Vec2, Vec2>>();
  const auto move = [endPoints](PointerPhase phase, float ratio) {
    Input::Get().Post(PointerEvent{phase, Lerp(endPoints->first, endPoints->second, ratio)});
    return "";
  };
  AddAction(touch.time, [touch, endPoints, move]() -> std::string {
    // Both ends are fixed when the finger goes down. A target that moves during the drag isn't
    // followed.
    const std::optional<Vec2> from = FindPixel(touch.from), to = FindPixel(touch.to);
    if (!from || !to) return fmt::format("\"{}\" isn't there", from ? touch.to : touch.from);
    *endPoints = {*from, *to};
    return move(PointerPhase::Down, 0);
  });
  constexpr int steps = 24;
  for (int step = 1; step <= steps; ++step)
    AddAction(touch.time + 0.4 * step / steps, [=] { return move(PointerPhase::Move, float(step) / steps); });
  // The finger is lifted at the end point, at the time that End() gives.
  AddAction(touch.End(), [=] { return move(PointerPhase::Up, 1); });
}

// ---- time ----

std::string SceneRecorder::PlayUntil(double time) {
  // An action exactly at `time` still runs, so a picture taken at that time shows its effect.
  while (!timedActions_.empty() && timedActions_.front().first <= time) {
    const auto [time, action] = timedActions_.front();
    timedActions_.erase(timedActions_.begin());
    Advance(time);
    // A failure empties the whole list, including the actions of later touches. Without this, a
    // drag that couldn't begin would still send its moves.
    if (const std::string error = action(); !error.empty())
      return timedActions_.clear(), error;  // The remaining actions of this touch are removed, too.
  }
  Advance(time);
  return "";
}

void SceneRecorder::Advance(double time) {
  // The subtraction of 1 leaves the last second for the loop below. If less than that remains, or
  // `time` has passed, nothing is skipped.
  world_.PlayFor(std::max(0.0, time - GetTime() - 1));
  // Trails of particles depend on the positions of moving objects in earlier frames. So particles are drawn in each
  // frame of the last second, but nothing becomes visible.
  while (time - GetTime() > 1e-6) {
    world_.PlayFrame(1 / 60.0);
    // Asked again in each frame, because effects can appear or vanish while the world plays.
    const std::vector<Particles*> particles = world_.Root().GetAllInTree<Particles>();
    if (particles.empty()) continue;
    screen_.GetPainter().BeginFrame(background_);
    screen_.GetPainter().PushClip({}, {});
    for (const Particles* effect : particles) effect->Draw(screen_.GetPainter());
  }
}

// ---- pictures ----

Pixels SceneRecorder::Draw(bool hasOutlines) {
  const auto draw = [&](Painter& painter) {
    DrawWorld(world_, painter);
    if (hasOutlines) DrawOutlines(world_, painter);
  };
  return screen_.ShowAndReadPixels(draw, background_);
}

Pixels SceneRecorder::Join(const std::vector<Pixels>& pictures) {
  constexpr int gap = 6;
  // The width starts at -gap because each picture adds one gap, but only those between pictures
  // are wanted: two of 540 give -6 + 546 + 546 = 1086.
  Pixels joined{-gap, pictures[0].height, {}};
  for (const Pixels& picture : pictures) joined.width += picture.width + gap;
  // Fills the whole area first; the gaps keep this value, since only the pictures are copied over
  // it.
  joined.data.assign(size_t(joined.width) * size_t(joined.height), 0xffffffff);
  int left = 0;
  for (const Pixels& picture : pictures) {
    // Copies row by row, as the rows of the result are longer than those of a picture. `left` is
    // the column where the current picture begins: 0, then 546 for pictures 540 wide.
    for (int y = 0; y < picture.height; ++y)
      std::copy_n(&picture.data[size_t(y) * size_t(picture.width)], picture.width,
                  &joined.data[size_t(y) * size_t(joined.width) + size_t(left)]);
    left += picture.width + gap;
  }
  return joined;
}
