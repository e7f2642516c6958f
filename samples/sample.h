// Samples: small scenes that each show one feature. The tool `shot` takes pictures of them, tests run them, and `hearth
// --sample NAME` opens one. A sample is defined in any file of this folder:
//
//   SAMPLE(Motion) { CreateObject("samples/motion", world.Root()); }
#pragma once

#include <string_view>
#include <vector>

#include "engine/world/template.h"
#include "engine/world/world.h"

struct Sample {
  std::string_view name;
  void (*build)(World& world);  // creates the scene's objects in an empty world

  static const Sample* Find(std::string_view name);
  static const std::vector<Sample>& All();  // sorted by name
  static bool Register(Sample sample);
};

#define SAMPLE(Name)                                                           \
  static void Build##Name(World& world);                                       \
  static const bool registered##Name = Sample::Register({#Name, Build##Name}); \
  static void Build##Name([[maybe_unused]] World& world)
