// Whether the screen may go dark, and the computer lock itself, while nobody touches anything.
#pragma once

struct SDL_Window;

void KeepScreenOn(SDL_Window* window, bool isOn);
