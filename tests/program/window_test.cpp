// The built program in a real window, on a display of its own that nobody sees.
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <functional>
#include <thread>

#include "engine/files/folders.h"

// clang-format off: the display's names come last, as they give some words of others new meanings
#include <X11/Xutil.h>
#include <X11/extensions/scrnsaver.h>
// clang-format on

using namespace std::chrono_literals;

namespace {
// Another program, which ends with this at the latest.
class Started {
 public:
  explicit Started(const std::function<void()>& become) : process_(fork()) {
    if (process_ != 0) return;
    become();
    _exit(127);
  }
  ~Started() {
    if (process_ > 0) kill(process_, SIGKILL), waitpid(process_, nullptr, 0);
  }
  Started(const Started&) = delete;

  // Whether it ends by itself, and well.
  bool Ends(std::chrono::seconds patience) {
    int status = 0;
    for (const auto end = std::chrono::steady_clock::now() + patience; waitpid(process_, &status, WNOHANG) == 0;) {
      if (std::chrono::steady_clock::now() > end) return false;
      std::this_thread::sleep_for(20ms);
    }
    process_ = -1;
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
  }

 private:
  pid_t process_;
};

// The window library has brought these along.
#define CALL(function) reinterpret_cast<decltype(&function)>(dlsym(RTLD_DEFAULT, #function))

template <class Condition>
bool Comes(Condition condition, std::chrono::seconds patience) {
  for (const auto end = std::chrono::steady_clock::now() + patience; !condition(); std::this_thread::sleep_for(50ms))
    if (std::chrono::steady_clock::now() > end) return false;
  return true;
}
}  // namespace

TEST(WindowTest, TakesTheFirstClickAndLeavesTheDesktopAlone) {
  int line[2];
  ASSERT_EQ(pipe(line), 0);
  const Started server([&] {
    dup2(line[1], 1);
    execlp("Xvfb", "Xvfb", "-displayfd", "1", "-screen", "0", "800x800x24", "-nolisten", "tcp", nullptr);
  });
  close(line[1]);
  char name[16] = "";
  FILE* answer = fdopen(line[0], "r");
  const bool isThere = std::fscanf(answer, "%14s", name + 1) == 1;
  std::fclose(answer);
  if (!isThere) GTEST_SKIP() << "there is no Xvfb here";
  *name = ':';

  const TemporaryFolders folders;
  Started program([&] {
    for (const char* home : {"XDG_DATA_HOME", "XDG_CACHE_HOME"}) setenv(home, CacheFolder().c_str(), 1);
    setenv("DISPLAY", name, 1);
    setenv("SDL_VIDEODRIVER", "x11", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);  // the desktop of whoever tests hears nothing of this
    execl("build/hearth", "build/hearth", "--sample", "Quit", nullptr);
  });
  Display* display = CALL(XOpenDisplay)(name);
  ASSERT_TRUE(display);
  const Window root = DefaultRootWindow(display);

  // A card may have been tried in a window that is gone again: only the one that stays has a smallest size.
  CALL(XSetErrorHandler)([](Display*, XErrorEvent*) { return 0; });
  Window window = 0;
  const auto isOpen = [&] {
    Window parent, above, *all = nullptr;
    unsigned count = 0;
    CALL(XQueryTree)(display, root, &parent, &above, &all, &count);
    for (unsigned i = 0; i < count && !window; ++i) {
      XSizeHints sizes{};
      long given = 0;
      if (CALL(XGetWMNormalHints)(display, all[i], &sizes, &given) && sizes.flags & PMinSize) window = all[i];
    }
    if (all) CALL(XFree)(all);
    return window != 0;
  };
  ASSERT_TRUE(Comes(isOpen, 30s));
  XWindowAttributes looks{};
  CALL(XGetWindowAttributes)(display, window, &looks);

  const Atom bypasses = CALL(XInternAtom)(display, "_NET_WM_BYPASS_COMPOSITOR", False);
  int count = 0;
  Atom* properties = CALL(XListProperties)(display, window, &count);
  EXPECT_THAT(std::vector<Atom>(properties, properties + count), testing::Not(testing::Contains(bypasses)));

  CALL(XSetScreenSaver)(display, 1, 0, DefaultBlanking, DefaultExposures);  // after a second
  XScreenSaverInfo* saver = CALL(XScreenSaverAllocInfo)();
  const auto isDark = [&] {
    return CALL(XScreenSaverQueryInfo)(display, root, saver) && saver->state == ScreenSaverOn;
  };
  const auto staysBright = [&] {
    CALL(XForceScreenSaver)(display, ScreenSaverReset);
    return !Comes(isDark, 2s);
  };
  EXPECT_TRUE(Comes(staysBright, 30s)) << "once the game is seen";
  CALL(XUnmapWindow)(display, window);
  EXPECT_TRUE(Comes(isDark, 30s)) << "while it is minimised";

  // Whoever clicks on a window that another one had covered gives it the focus, and the click, in the same moment.
  CALL(XMapWindow)(display, window);
  CALL(XWarpPointer)(display, 0, window, 0, 0, 0, 0, looks.width * 28 / 100, looks.height * 73 / 100);
  CALL(XSync)(display, False);
  std::this_thread::sleep_for(1s);
  CALL(XSetInputFocus)(display, window, RevertToParent, CurrentTime);
  XEvent click{};
  click.xbutton.window = window;
  click.xbutton.root = root;
  click.xbutton.button = Button1;
  for (const int type : {ButtonPress, ButtonRelease}) {
    click.type = type;
    CALL(XSendEvent)(display, window, False, NoEventMask, &click);
    CALL(XSync)(display, False);
    std::this_thread::sleep_for(100ms);
  }
  EXPECT_TRUE(program.Ends(30s)) << "the first click is on \"Quit\"";
  CALL(XCloseDisplay)(display);
}
