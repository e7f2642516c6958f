#include "engine/view/screen_saver.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_syswm.h>
#include <dlfcn.h>

void KeepScreenOn(SDL_Window* window, bool isOn) {
  if (isOn) return SDL_DisableScreenSaver();
  SDL_EnableScreenSaver();
#ifdef SDL_VIDEO_DRIVER_X11
  // On a desktop without a service for this, the library asks the X server itself to stay awake, and never takes that
  // back. Doing it once more changes nothing.
  SDL_SysWMinfo about{};
  SDL_VERSION(&about.version);
  if (!SDL_GetWindowWMInfo(window, &about) || about.subsystem != SDL_SYSWM_X11) return;
  if (void* suspend = dlsym(RTLD_DEFAULT, "XScreenSaverSuspend"))
    reinterpret_cast<void (*)(Display*, Bool)>(suspend)(about.info.x11.display, False);
#endif
}
