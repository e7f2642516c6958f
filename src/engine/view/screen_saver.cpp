#include "engine/view/screen_saver.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_syswm.h>

#include "engine/view/loaded_function.h"

void SetScreenAlwaysOn(SDL_Window* window, bool isOn) {
  if (isOn) return SDL_DisableScreenSaver();
  SDL_EnableScreenSaver();
#ifdef SDL_VIDEO_DRIVER_X11
  // On some desktops, SDL_EnableScreenSaver doesn't work with the X server. So this code calls the X server itself.
  SDL_SysWMinfo windowInfo{};
  SDL_VERSION(&windowInfo.version);
  if (!SDL_GetWindowWMInfo(window, &windowInfo) || windowInfo.subsystem != SDL_SYSWM_X11) return;
  if (const auto suspend = FindLoadedFunction<void(Display*, Bool)>("libXss.so.1", "XScreenSaverSuspend"))
    suspend(windowInfo.info.x11.display, False);
#endif
}
