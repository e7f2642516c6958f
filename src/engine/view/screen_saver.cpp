#include "engine/view/screen_saver.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_syswm.h>
#include <dlfcn.h>

void KeepScreenOn(SDL_Window* window, bool isOn) {
  if (isOn) return SDL_DisableScreenSaver();
  SDL_EnableScreenSaver();
#ifdef SDL_VIDEO_DRIVER_X11
  // On a desktop without a service for this, SDL asks the X server to keep the screen on, but never takes that back.
  // This call does. It has no effect if SDL has already done it.
  SDL_SysWMinfo windowInfo{};
  SDL_VERSION(&windowInfo.version);
  if (!SDL_GetWindowWMInfo(window, &windowInfo) || windowInfo.subsystem != SDL_SYSWM_X11) return;
  if (void* setSuspended = dlsym(RTLD_DEFAULT, "XScreenSaverSuspend"))
    reinterpret_cast<void (*)(Display*, Bool)>(setSuspended)(windowInfo.info.x11.display, False);
#endif
}
