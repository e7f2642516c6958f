// Finds key presses that get lost in an input method. The most common one for Hangul takes every key. What it doesn't
// need (digits, arrows, backspace and delete), it sends back in a way that SDL doesn't notice.
//
//   keys.Hear(event);                                    // every event, in their order
//   for (const SDL_Event& lost : keys.Take()) ...        // once there are no more
#pragma once

#include <SDL2/SDL_events.h>

#include <string>
#include <vector>

class LostKeys {
 public:
  // Call these when the player begins and stops typing. The display reports each key only if such an input method may
  // be in use.
  void Start();
  void Stop();

  void OnEvent(const SDL_Event& event);
  void Pressed(SDL_Keycode key);  // as the display reports it, before the input method; 0 for other keys
  std::vector<SDL_Event> Take();  // the lost ones, as SDL would report them: typed digits, and keys

 private:
  std::vector<SDL_Keycode> pressed_;  // pressed, but not reported by SDL yet
  std::string composing_, before_;    // the unfinished text: now, and at the last Take
  std::string finished_;              // the text finished since then
};
