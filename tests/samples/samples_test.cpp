// Plays each sample scene for 20 seconds. No scene may report an error.
#include <gmock/gmock.h>

#include "logged_errors.h"
#include "samples/sample.h"

class SampleScenes : public testing::TestWithParam<Sample> {};

TEST_P(SampleScenes, PlayWithoutErrors) {
  LoggedErrors reports;
  World world;
  GetParam().build(world);
  world.PlayFor(20);
  EXPECT_THAT(reports, testing::IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(All, SampleScenes, testing::ValuesIn(Sample::All()),
                         [](const auto& sample) { return std::string(sample.param.name); });
