// With a graphics card or without one, the game looks the same.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "engine/files/folders.h"
#include "engine/view/visual.h"
#include "engine/view/window.h"
#include "samples/sample.h"

namespace {
// The share of pixels that clearly differ.
double Difference(const Pixels& one, const Pixels& other) {
  size_t far = 0;
  for (size_t i = 0; i < one.data.size(); ++i) {
    int most = 0;
    for (int shift = 0; shift < 24; shift += 8)
      most = std::max(most, std::abs(int(one.data[i] >> shift & 255) - int(other.data[i] >> shift & 255)));
    far += most > 8;
  }
  return double(far) / double(one.data.size());
}

TEST(Drawing, LooksTheSameWithAndWithoutACard) {
  const TemporaryFolders folders;
  const Vec2 size{540, 960}, before = std::exchange(Screen::Get().size, size);
  MemoryScreen memory(size), card(size, MemoryScreen::DrawnBy::Gpu);
  if (!card.Error().empty()) GTEST_SKIP() << "there is no graphics library: " << card.Error();
  for (const char* name : {"Drawing", "Groups", "Widgets", "Particles", "Effects", "Motion", "Monsters", "BattleRush",
                           "BattleVictory", "DinerPage", "Heroes", "ShopBundles", "Talents", "RelicBoxGold"}) {
    World world;
    Sample::Find(name)->build(world);
    if (Camera::All(world).empty()) world.Root().AddChild("Camera").Add<Camera>();
    world.Step(1.5);
    const auto draw = [&](Painter& painter) { DrawWorld(world, painter); };
    const Pixels one = memory.Draw(draw), other = card.Draw(draw);
    EXPECT_LT(Difference(one, other), 0.005) << name;
  }
  Screen::Get().size = before;
}

TEST(Drawing, AFadeGoesOnWithACard) {
  const TemporaryFolders folders;
  MemoryScreen card({540, 960}, MemoryScreen::DrawnBy::Gpu);
  if (!card.Error().empty()) GTEST_SKIP() << "there is no graphics library: " << card.Error();
  float alpha = 0.7f;
  const auto draw = [&](Painter& painter) {
    painter.BeginFade(alpha);
    painter.FillRect({{0, 0}, {400, 400}}, {}, {255, 0, 0, 255});
    painter.FillRect({{200, 200}, {500, 500}}, {}, {0, 0, 255, 255});
    painter.EndFade();
  };
  EXPECT_TRUE(card.Show(draw));
  EXPECT_FALSE(card.Show(draw));
  alpha = 0.4f;
  EXPECT_TRUE(card.Show(draw));
}
}  // namespace
