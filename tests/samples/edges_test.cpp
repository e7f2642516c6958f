// In a maximised window, widgets that are wider than a phone's screen must also reach the edges of the window.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <set>

#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"
#include "logged_errors.h"
#include "samples/sample.h"

namespace {
// Whether the widget has a fixed width and a picture that doesn't fade out at its ends.
bool HasVisibleEnd(const Box& box) {
  const Image* image = box.Owner().Get<Image>();
  return box.anchor.min.x == box.anchor.max.x &&
         (image ? !image->picture.empty() && image->picture != "ui/light" : box.Owner().Get<Row>() != nullptr);
}

TEST(Edges, AreReachedByWideWidgets) {
  LoggedErrors reports;
  const Vec2 previousSize = Screen::Get().size;
  Screen::Get().size = {1920, 1008};
  constexpr float minWidth = 2.5 * 1080;
  std::set<std::string> errors;
  for (const Sample& sample : Sample::All()) {
    World world;
    sample.build(world);
    world.PlayFor(3);
    const float halfWidth = Canvas::Size().x / 2;
    for (const Box* box : world.Root().GetAllInTree<Box>()) {
      if (!box->GetCanvas() || !HasVisibleEnd(*box)) continue;
      const Rect area = box->CanvasArea();
      if (area.Size().x > minWidth && (area.min.x > -halfWidth + 1 || area.max.x < halfWidth - 1))
        errors.insert(fmt::format("{}: {} is {:.0f} wide", sample.name, box->Owner().Name(), area.Size().x));
    }
  }
  Screen::Get().size = previousSize;
  EXPECT_THAT(errors, testing::IsEmpty());
}
}  // namespace
