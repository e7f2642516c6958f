// The program. For now it opens one of the samples.
#include <cstdio>
#include <cstring>

#include "engine/window.h"
#include "engine/world.h"
#include "samples/sample.h"

int main(int count, char** arguments) {
  const char* name = "Widgets";
  for (int i = 1; i + 1 < count; ++i)
    if (std::strcmp(arguments[i], "--sample") == 0) name = arguments[i + 1];
  const Sample* sample = Sample::Find(name);
  if (!sample) {
    std::fprintf(stderr, "There is no sample %s. There are:", name);
    for (const Sample& one : Sample::All()) std::fprintf(stderr, " %s", std::string(one.name).c_str());
    std::fputs("\n", stderr);
    return 1;
  }

  Window window("Hearth & Horde");
  if (!window.Error().empty()) {
    std::fprintf(stderr, "No window can be opened: %s.\nWithout a display, build/shot draws pictures: build/shot %s\n",
                 window.Error().c_str(), name);
    return 1;
  }
  World world;
  sample->build(world);
  while (window.NextFrame()) {
    world.Frame(window.Seconds());
    window.Draw(world);
  }
}
