// Starts the game. With the option "--sample NAME", starts a sample instead: a small scene that shows a feature.
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstring>
#include <memory>
#include <random>
#include <thread>

#include "engine/base/heap.h"
#include "engine/draw/picture_pixels.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "engine/sound/sound.h"
#include "engine/view/window.h"
#include "engine/world/template.h"
#include "engine/world/world.h"
#include "flow/game_manager.h"
#include "foundation/runtime/game_settings.h"
#include "foundation/runtime/localize_manager.h"
#include "samples/sample.h"

namespace {
constexpr const char *windowTitle = "Hearth & Horde", *windowIcon = "ui/program";

constexpr int exitCodeForError = 1;

int PrintError(const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  return exitCodeForError;
}

// Shows an error in a window. The caller passes the message in English and Korean, because the files with the game's
// texts may be missing.
int ShowFatalError(const std::string& englishMessage, const std::string& koreanMessage) {
  PrintError(englishMessage);
  const bool isKorean = LocalizeManager::GetSystemLanguage() == LanguageType::KOR;
  ShowMessage(windowTitle, windowIcon, isKorean ? koreanMessage : englishMessage);
  return exitCodeForError;
}

// If the system's sound server doesn't respond, the sound device can't be closed. The program then ends without closing
// it. Otherwise, the player couldn't start the game again, because it would still be running.
void StopSoundSystemOrExit(int exitCode) {
  static volatile std::sig_atomic_t exitCodeForHandler;
  exitCodeForHandler = exitCode;
  std::signal(SIGALRM, [](int) { _exit(exitCodeForHandler); });
  constexpr unsigned maxSeconds = 2;
  alarm(maxSeconds);
  StopSoundSystem();
  alarm(0);
}

int RunGameLoop(void (*buildScene)(World& world)) {
  auto window = std::make_unique<Window>(windowTitle, windowIcon);
  if (!window->Error().empty()) {
    ShowFatalError("No window can be opened: " + window->Error(), "창을 열 수 없어요: " + window->Error());
    return PrintError("Without a display, build/shot draws pictures: ninja -C build shot && build/shot Game");
  }
  StartSoundSystem();
  {
    World world;
    world.random.Seed(std::random_device()());  // a different seed for each start
    buildScene(world);
    while (window->NextFrame()) {
      world.PlayFrame(window->Seconds());
      window->Draw(world);
    }
  }
  window = nullptr;
  SetSoundSystemPaused(true);  // no music without a window, while the last steps are saved or an error is shown
  int exitCode = 0;
  if (!KeyValueStore::Get().Path().empty() && !KeyValueStore::Get().FlushAndWait()) {
    const std::string error = "\n" + GetDataPath() + ": " + KeyValueStore::Get().GetFlushError();
    exitCode =
        ShowFatalError("The last steps could not be saved:" + error, "마지막 진행 상황을 저장하지 못했어요:" + error);
  }
  StopSoundSystemOrExit(exitCode);
  return exitCode;
}
}  // namespace

int main(int argumentCount, char** arguments) {
  LimitHeapSize();
  if (argumentCount == 3 && std::strcmp(arguments[1], "--sample") == 0) {
    if (const Sample* sample = Sample::Find(arguments[2])) return RunGameLoop(sample->build);
    std::string names;
    for (const Sample& sample : Sample::All()) names += " " + std::string(sample.name);
    return PrintError("There is no sample " + std::string(arguments[2]) + ". There are:" + names);
  }
  if (argumentCount > 1) return PrintError("Usage: hearth [--sample NAME]");

  if (!KeyValueStore::Get().Open(GetDataPath("store"))) {
    if (!KeyValueStore::Get().IsAccessDenied())
      return ShowFatalError("The game is running already.", "게임이 이미 실행 중이에요.");
    const std::string command = "\nsudo chown -R $USER \"" + GetDataPath() + "\"";
    return ShowFatalError(
        "Your saved game is still there, but you may not read it. This makes it yours again:" + command,
        "저장된 게임은 그대로 있지만 읽을 권한이 없어요. 이렇게 하면 되찾을 수 있어요:" + command);
  }
  GameSettings::OpenSettingsFile();
  for (const std::string scene : {"DontDestroyScene", "Common", "OutGame", "InGame"})
    if (!Template::Load("templates/scenes/" + scene))
      return ShowFatalError("Parts of the game are missing. Please install it again.",
                            "게임 파일이 일부 없어요. 다시 설치해 주세요.");
  const std::jthread pictureCacheCleanup = StartPictureCacheCleanup();
  return RunGameLoop([](World& world) { GameManager::OnGameStart(world); });
}
