// The game must look the same with and without a graphics card.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "engine/files/folders.h"
#include "engine/view/visual.h"
#include "engine/view/window.h"
#include "samples/sample.h"

namespace {
// Returns the ratio of pixels that clearly differ.
double GetDifference(const Pixels& one, const Pixels& other) {
  size_t differentPixels = 0;
  for (size_t i = 0; i < one.data.size(); ++i) {
    // A pixel counts by its largest difference in one of the three low bytes; the top byte is
    // ignored. If the bytes differ by 3, 8 and 0, the pixel isn't counted, but with 3, 9 and 0 it
    // is.
    int maxDifference = 0;
    for (int shift = 0; shift < 24; shift += 8)
      maxDifference =
          std::max(maxDifference, std::abs(int(one.data[i] >> shift & 255) - int(other.data[i] >> shift & 255)));
    differentPixels += maxDifference > 8;
  }
  // Both pictures must have the same number of pixels, because the loop reads them with one index
  // and the result is divided by the size of the first.
  return double(differentPixels) / double(one.data.size());
}

TEST(Drawing, LooksTheSameWithAndWithoutAGraphicsCard) {
  const TemporaryFolders folders;
  const Vec2 size{540, 960}, previousSize = std::exchange(Screen::Get().size, size);
  MemoryScreen memoryScreen(size), gpuScreen(size, MemoryScreen::DrawnBy::Gpu);
  if (!gpuScreen.Error().empty()) GTEST_SKIP() << "there is no graphics library: " << gpuScreen.Error();
  for (const char* name : {"Drawing", "Groups", "Widgets", "Particles", "Effects", "Motion", "Monsters", "BattleRush",
                           "BattleVictory", "DinerPage", "Heroes", "ShopBundles", "Talents", "RelicBoxGold"}) {
    World world;
    Sample::Find(name)->build(world);
    if (Camera::All(world).empty()) world.Root().AddChild("Camera").Add<Camera>();
    world.PlayFor(1.5);
    const auto draw = [&](Painter& painter) { DrawWorld(world, painter); };
    // No time passes in the world between the two pictures, so a difference comes from the drawing
    // and not from motion.
    const Pixels memoryPixels = memoryScreen.ShowAndReadPixels(draw), gpuPixels = gpuScreen.ShowAndReadPixels(draw);
    // In a picture of 540 x 960 pixels, fewer than 2592 may differ.
    EXPECT_LT(GetDifference(memoryPixels, gpuPixels), 0.005) << name;
  }
  Screen::Get().size = previousSize;
}

TEST(Drawing, AFadeIsUpdatedOnAGraphicsCard) {
  const TemporaryFolders folders;
  MemoryScreen gpuScreen({540, 960}, MemoryScreen::DrawnBy::Gpu);
  if (!gpuScreen.Error().empty()) GTEST_SKIP() << "there is no graphics library: " << gpuScreen.Error();
  float alpha = 0.7f;
  // The function captures alpha by reference, so a later change of the variable affects the next
  // call of Show.
  const auto draw = [&](Painter& painter) {
    painter.BeginOpacityGroup(alpha);
    painter.FillRect({{0, 0}, {400, 400}}, {}, {255, 0, 0, 255});
    painter.FillRect({{200, 200}, {500, 500}}, {}, {0, 0, 255, 255});
    painter.EndOpacityGroup();
  };
  EXPECT_TRUE(gpuScreen.Show(draw));
  EXPECT_FALSE(gpuScreen.Show(draw));
  // The rectangles stay the same. Only the opacity of their group changes, and this alone must
  // make Show return true again.
  alpha = 0.4f;
  EXPECT_TRUE(gpuScreen.Show(draw));
}
}  // namespace
