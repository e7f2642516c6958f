// The stage itself: its commands, its clock, its ends.
#include "battle/field.h"

namespace {
TEST_F(Field, ABotClearsTheFirstStage) {
  InGameStage& stage = Begin({}, {});
  std::vector<std::pair<bool, float>> ends;
  const Subscription heard = stage.News.ended.Listen([&](bool isClear, float) { ends.push_back({isClear, stage.Time->CurrentTime}); });
  world.Step(200);
  ASSERT_EQ(ends.size(), 1);
  EXPECT_TRUE(ends[0].first);
  EXPECT_THAT(reports, testing::IsEmpty());
}
}  // namespace
