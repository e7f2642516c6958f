// The program: the game, or with "--sample NAME" one of the small scenes that show a feature.
#include <cstdio>
#include <cstring>

#include "engine/base/heap.h"
#include "engine/files/folders.h"
#include "engine/files/settings.h"
#include "engine/files/store.h"
#include "engine/sound/sound.h"
#include "engine/view/window.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "flow/game_manager.h"
#include "samples/sample.h"

namespace {
int Fail(const std::string& reason) {
  std::fprintf(stderr, "%s\n", reason.c_str());
  return 1;
}

int Play(void (*start)(World& world)) {
  Window window("Hearth & Horde");
  if (!window.Error().empty())
    return Fail("No window can be opened: " + window.Error() +
                ".\nWithout a display, build/shot draws pictures: build/shot Game");
  OpenSpeakers();
  {
    World world;
    start(world);
    while (window.NextFrame()) {
      world.Frame(window.Seconds());
      window.Draw(world);
    }
  }
  CloseSpeakers();
  if (!Store::Get().Path().empty() && !Store::Get().FlushAndWait()) return Fail("The last steps could not be saved.");
  return 0;
}
}  // namespace

int main(int count, char** arguments) {
  KeepHeapSmall();
  if (count == 3 && std::strcmp(arguments[1], "--sample") == 0) {
    if (const Sample* sample = Sample::Find(arguments[2])) return Play(sample->build);
    std::string names;
    for (const Sample& sample : Sample::All()) names += " " + std::string(sample.name);
    return Fail("There is no sample " + std::string(arguments[2]) + ". There are:" + names);
  }
  if (count > 1) return Fail("Usage: hearth [--sample NAME]");

  if (!Store::Get().Open(DataFolder("store"))) return Fail("The game is running already.");
  Settings::Get().Open(DataFolder("settings.json"));
  for (const std::string scene : {"DontDestroyScene", "Common", "OutGame", "InGame"})
    if (!Template::Load("templates/scenes/" + scene))
      return Fail("Parts of the game are missing. Please install it again.");
  return Play([](World& world) { GameManager::OnGameStart(world); });
}
