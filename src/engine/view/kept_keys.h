// Finds keys that an input method keeps to itself. The most usual one for Hangul takes every key, and sends back what
// it has no use for in a way that the window library doesn't hear: digits, the arrows, and the key that deletes.
//
//   keys.Hear(event);                                    // every event, in their order
//   for (const SDL_Event& lost : keys.Take()) ...        // once there are no more
#pragma once

#include <SDL2/SDL_events.h>

#include <string>
#include <vector>

class KeptKeys {
 public:
  // Whenever the player begins or stops typing: the display tells of each key only where such a method may be.
  void Start();
  void Stop();

  void Hear(const SDL_Event& event);
  void Pressed(SDL_Keycode key);  // as the display tells it, before anybody has it; 0 for any that may be kept
  std::vector<SDL_Event> Take();  // as if the library had heard them: typed digits, and keys

 private:
  std::vector<SDL_Keycode> pressed_;  // and not heard since
  std::string composing_, before_;    // now, and when the last ones were taken
  std::string finished_;              // since then
};
