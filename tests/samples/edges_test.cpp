// In a maximised window nothing that runs past a phone's edges ends before those of the window.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <set>

#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"
#include "reports.h"
#include "samples/sample.h"

namespace {
// Whether it has a width of its own, and doesn't fade out.
bool MayEnd(const Box& box) {
  const Image* image = box.Owner().Get<Image>();
  return box.anchor.min.x == box.anchor.max.x &&
         (image ? !image->picture.empty() && image->picture != "ui/light" : box.Owner().Get<Row>() != nullptr);
}

TEST(Edges, ArePassedByWhatIsWide) {
  Reports quiet;
  const Vec2 before = Screen::Get().size;
  Screen::Get().size = {1920, 1008};
  constexpr float wide = 2.5 * 1080;
  std::set<std::string> faults;
  for (const Sample& sample : Sample::All()) {
    World world;
    sample.build(world);
    world.Step(3);
    const float half = Canvas::Size().x / 2;
    for (const Box* box : world.Root().All<Box>()) {
      if (!box->GetCanvas() || !MayEnd(*box)) continue;
      const Rect area = box->CanvasArea();
      if (area.Size().x > wide && (area.min.x > -half + 1 || area.max.x < half - 1))
        faults.insert(fmt::format("{}: {} is {:.0f} wide", sample.name, box->Owner().Name(), area.Size().x));
    }
  }
  Screen::Get().size = before;
  EXPECT_THAT(faults, testing::IsEmpty());
}
}  // namespace
