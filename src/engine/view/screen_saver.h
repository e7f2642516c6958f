// Keeps the screen on while nobody touches it, or lets the screen saver and the lock work again.
#pragma once

struct SDL_Window;

void KeepScreenOn(SDL_Window* window, bool isOn);
