// Finds key presses that get lost in an input method. The most common input method for Hangul receives every key first.
// It sends back the keys that it doesn't need, such as digits, arrows and backspace. SDL doesn't notice these keys.
//
//   keys.OnEvent(event);                                      // for each event, in their order
//   for (const SDL_Event& lost : keys.TakeLostEvents()) ...   // after the last event of a frame
#pragma once

#include <SDL2/SDL_events.h>

#include <string>
#include <vector>

class LostKeys {
 public:
  // Start must be called when the player begins to type, Stop when the player stops.
  void Start();
  void Stop();

  void OnEvent(const SDL_Event& event);
  // OnEvent calls this function for each key press that the X server reports. `key` is 0 for keys that don't matter to
  // a text field.
  void OnKeyPressed(SDL_Keycode key);
  // Returns events for the key presses that the X server reported but SDL didn't: SDL_TEXTINPUT for digits, SDL_KEYDOWN
  // for other keys. Leaves out the keys that the input method has used.
  std::vector<SDL_Event> TakeLostEvents();

 private:
  std::vector<SDL_Keycode> keysNotYetReportedBySdl_;  // keys that the X server has reported, but SDL hasn't
  std::string textBeingComposed_;                     // the unfinished text of the input method
  std::string previousTextBeingComposed_;             // the unfinished text at the last call of TakeLostEvents
  std::string committedText_;  // the text that was committed since the last call of TakeLostEvents
};
