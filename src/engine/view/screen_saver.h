// If `isOn` is true, the screen stays on even without input. If `isOn` is false, the screen saver may start.
#pragma once

struct SDL_Window;

void SetScreenAlwaysOn(SDL_Window* window, bool isOn);
