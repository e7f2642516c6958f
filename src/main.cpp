// The program: the game, or with "--sample NAME" one of the small scenes that show a feature.
#include <cstdio>
#include <cstring>
#include <memory>
#include <random>

#include "engine/base/heap.h"
#include "engine/files/folders.h"
#include "engine/files/store.h"
#include "engine/sound/sound.h"
#include "engine/view/window.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "flow/game_manager.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/localize_manager.h"
#include "samples/sample.h"

namespace {
constexpr const char *title = "Hearth & Horde", *icon = "ui/program";

int Fail(const std::string& reason) {
  std::fprintf(stderr, "%s\n", reason.c_str());
  return 1;
}

// Also for players who clicked an icon and have no terminal. These texts stand here, as the assets may be what is
// missing.
int FailInSight(const std::string& reason, const std::string& korean) {
  Fail(reason);
  ShowMessage(title, icon, LocalizeManager::GetSystemLanguage() == LanguageType::KOR ? korean : reason);
  return 1;
}

int Play(void (*start)(World& world)) {
  auto window = std::make_unique<Window>(title, icon);
  if (!window->Error().empty()) {
    FailInSight("No window can be opened: " + window->Error(), "창을 열 수 없어요: " + window->Error());
    return Fail("Without a display, build/shot draws pictures: ninja -C build shot && build/shot Game");
  }
  OpenSpeakers();
  {
    World world;
    world.random.Seed(std::random_device()());  // each start has luck of its own
    start(world);
    while (window->NextFrame()) {
      world.Frame(window->Seconds());
      window->Draw(world);
    }
  }
  window = nullptr;
  CloseSpeakers();
  if (!Store::Get().Path().empty() && !Store::Get().FlushAndWait()) {
    const std::string why = "\n" + DataFolder() + ": " + Store::Get().FlushError();
    return FailInSight("The last steps could not be saved:" + why, "마지막 진행 상황을 저장하지 못했어요:" + why);
  }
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

  if (!Store::Get().Open(DataFolder("store"))) {
    if (!Store::Get().IsAccessDenied())
      return FailInSight("The game is running already.", "게임이 이미 실행 중이에요.");
    const std::string cure = "\nsudo chown -R $USER \"" + DataFolder() + "\"";
    return FailInSight("Your saved game is still there, but you may not read it. This makes it yours again:" + cure,
                       "저장된 게임은 그대로 있지만 읽을 권한이 없어요. 이렇게 하면 되찾을 수 있어요:" + cure);
  }
  GameSettings::Open();
  for (const std::string scene : {"DontDestroyScene", "Common", "OutGame", "InGame"})
    if (!Template::Load("templates/scenes/" + scene))
      return FailInSight("Parts of the game are missing. Please install it again.",
                         "게임 파일이 일부 없어요. 다시 설치해 주세요.");
  return Play([](World& world) { GameManager::OnGameStart(world); });
}
