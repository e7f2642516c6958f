/*
 * Collects the samples that static initializers register and finds them by name.
 */
#include "samples/sample.h"

#include <algorithm>

namespace {
// Built on the first call, so registration works in whatever order the files' static initializers
// run.
std::vector<Sample>& GetRegisteredSamples() {
  static std::vector<Sample> samples;
  return samples;
}
}  // namespace

const std::vector<Sample>& Sample::All() { return GetRegisteredSamples(); }

const Sample* Sample::Find(std::string_view name) {
  for (const Sample& sample : All())
    if (sample.name == name) return &sample;
  return nullptr;
}

bool Sample::Register(Sample sample) {
  std::vector<Sample>& samples = GetRegisteredSamples();
  samples.insert(
      std::upper_bound(samples.begin(), samples.end(), sample, [](auto& a, auto& b) { return a.name < b.name; }),
      sample);
  return true;
}
