// Keeps the screen on while the player doesn't touch the device, or allows the screen saver and the lock screen again.
#pragma once

struct SDL_Window;

void KeepScreenOn(SDL_Window* window, bool isOn);
