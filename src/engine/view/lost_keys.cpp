/*
 * Compares the key presses in raw X11 events with those that SDL reports, and builds events for
 * the difference. Start turns the raw events on, OnEvent lists each raw press and removes one
 * entry per SDL_KEYDOWN, and TakeLostEvents empties the list at the end of a frame. The texts of
 * the input method decide whether the remaining keys were used.
 */
#include "engine/view/lost_keys.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_syswm.h>

#include <cstdlib>
#include <cstring>
#include <utility>

#include "engine/base/sdl_version.h"
#include "engine/view/loaded_function.h"

#ifdef SDL_VIDEO_DRIVER_X11
#include <X11/Xutil.h>
#include <X11/keysym.h>

namespace {
// Converts a raw key event to a key of SDL. Returns 0 if a text field doesn't need the key.
SDL_Keycode ConvertToTextFieldKey(XKeyEvent event) {
  static const auto lookUpString = FindLoadedFunction<decltype(XLookupString)>("libX11.so.6", "XLookupString");
  char text[8] = {};
  KeySym symbol = 0;
  // If the function isn't found, each key becomes 0, so nothing is returned as lost.
  if (!lookUpString || event.state & (ControlMask | Mod1Mask)) return 0;
  if (lookUpString(&event, text, sizeof text, &symbol, nullptr) == 1 && *text >= '0' && *text <= '9') return *text;
  switch (symbol) {
    case XK_BackSpace: return SDLK_BACKSPACE;
    case XK_Delete: return SDLK_DELETE;
    case XK_Left: return SDLK_LEFT;
    case XK_Right: return SDLK_RIGHT;
    case XK_Home: return SDLK_HOME;
    case XK_End: return SDLK_END;
    case XK_Return: return SDLK_RETURN;
    case XK_KP_Enter: return SDLK_KP_ENTER;
    case XK_Escape: return SDLK_ESCAPE;
    default: return 0;
  }
}
}  // namespace
#endif

void LostKeys::Start() {
  *this = {};
  const char* inputMethod = std::getenv("XMODIFIERS");
  // SDL3 doesn't lose keys. With LostKeys, they would be entered twice.
  const bool losesKeyEvents = inputMethod && std::strstr(inputMethod, "@im=ibus") && !IsSdl3InUse();
  // Without these raw events, the list stays empty and TakeLostEvents returns nothing.
  if (losesKeyEvents) SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
}

void LostKeys::Stop() { SDL_EventState(SDL_SYSWMEVENT, SDL_DISABLE); }

void LostKeys::OnEvent(const SDL_Event& event) {
  const bool isKeyReportedBySdl = event.type == SDL_KEYDOWN && !keysNotYetReportedBySdl_.empty();
  // Removes the newest entry, so that keys lost earlier stay: after raw presses of Left and
  // Return, one SDL_KEYDOWN removes Return and leaves Left.
  if (isKeyReportedBySdl) keysNotYetReportedBySdl_.pop_back();
  if (event.type == SDL_TEXTEDITING) textBeingComposed_ = event.edit.text;
  if (event.type == SDL_TEXTINPUT) committedText_ += event.text.text;
#ifdef SDL_VIDEO_DRIVER_X11
  if (event.type != SDL_SYSWMEVENT || event.syswm.msg->subsystem != SDL_SYSWM_X11) return;
  if (const XEvent& displayEvent = event.syswm.msg->msg.x11.event; displayEvent.type == KeyPress)
    OnKeyPressed(ConvertToTextFieldKey(displayEvent.xkey));
#endif
}

// Key 0 is stored too. Otherwise, the SDL_KEYDOWN of such a key would remove the entry of another
// key.
void LostKeys::OnKeyPressed(SDL_Keycode key) { keysNotYetReportedBySdl_.push_back(key); }

// SDL has missed all keys that are still in `keysNotYetReportedBySdl_` at the end of a frame. Returns these keys,
// unless the input method has used them.
std::vector<SDL_Event> LostKeys::TakeLostEvents() {
  const std::string previousTextBeingComposed = std::exchange(previousTextBeingComposed_, textBeingComposed_),
                    committedText = std::exchange(committedText_, {});
  // If a digit ends the unfinished text "한", exactly "한" is committed, so the digit was lost. If
  // backspace deletes that text, nothing is committed, which differs from "한", so the key was
  // used.
  const bool hasInputMethodUsedKeys = !textBeingComposed_.empty() || committedText != previousTextBeingComposed;
  std::vector<SDL_Event> lostEvents;
  for (const SDL_Keycode key : std::exchange(keysNotYetReportedBySdl_, {})) {
    if (key == 0 || hasInputMethodUsedKeys) continue;
    SDL_Event event{};
    const bool isDigit = key >= '0' && key <= '9';
    event.type = isDigit ? SDL_TEXTINPUT : SDL_KEYDOWN;
    if (isDigit)
      event.text.text[0] = char(key), event.text.text[1] = '\0';
    else
      event.key.keysym.sym = key;
    lostEvents.push_back(event);
  }
  return lostEvents;
}
