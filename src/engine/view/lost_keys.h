// Finds key presses that get lost in an input method. The most common input method for Hangul receives every key first.
// The keys that it doesn't need (digits, arrows, backspace and delete) are sent back in a way that SDL doesn't notice.
//
//   keys.OnEvent(event);                                      // for each event, in their order
//   for (const SDL_Event& lost : keys.TakeLostEvents()) ...   // after the last event of a frame
#pragma once

#include <SDL2/SDL_events.h>

#include <string>
#include <vector>

class LostKeys {
 public:
  // These functions must be called when the player begins and stops typing. Start enables the raw key events of the
  // display only if such an input method may be in use.
  void Start();
  void Stop();

  void OnEvent(const SDL_Event& event);
  // Must be called for each key press that the display reports before the input method. `key` is 0 for keys that a text
  // field doesn't need.
  void OnKeyPressed(SDL_Keycode key);
  // Returns the lost key presses as SDL would report them: as typed digits, or as keys.
  std::vector<SDL_Event> TakeLostEvents();

 private:
  std::vector<SDL_Keycode> pressedKeys_;  // keys that the display has reported, but SDL hasn't
  // The unfinished text of the input method: now, and at the last call of TakeLostEvents.
  std::string composition_, previousComposition_;
  std::string finishedText_;  // text that was finished since then
};
