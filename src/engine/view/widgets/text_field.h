// One line of text that the player types. It is displayed by the Label beside it, with a caret. The unfinished text of
// an input method is underlined. A tap sets the caret, a double tap selects a word.
//
// Positions and lengths are in UTF-16 units, as in the rules for names. A letter is never split.
#pragma once

#include <functional>

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

class TextField : public TouchTarget {
 public:
  Signal<> changed;  // by the player
  Signal<> refused;  // the player typed something that the filter removed
  Signal<> ended;    // Enter or the back key was pressed, or the player touched something else

  const std::string& Text() const { return text_; }
  void SetText(std::string_view text);  // moves the caret to the end
  int Caret() const;
  void SetCaret(int place);
  void Select(int begin, int end);
  void SelectAll();
  std::string_view Selected() const;

  void StartTyping();
  bool IsTyping() const;

  // settings
  int maxLength = 0;                // 0: any
  Ref<Object> hint;                 // shown while it is empty
  Ref<Button> confirmButton;        // Enter clicks it
  bool isFocusedWhenShown = false;  // so that the player can type without a tap on it
  Color selection{0x4a, 0xa8, 0xe0, 110};
  FIELDS(maxLength, hint, confirmButton, isFocusedWhenShown, selection)

  std::function<std::string(std::string_view)> filter;  // returns the allowed part of a text; empty: all is allowed

  static int Length(std::string_view text);  // in UTF-16 units

  bool OnPointer(const PointerEvent& event) override;
  bool OnKey(const KeyEvent& event) override;
  void OnText(std::string_view typed, bool isComposing) override;
  void FocusLost() override;

 protected:
  void OnCreated() override;
  void OnShown() override;
  void OnHidden() override;

 private:
  friend class TextFieldCaret;
  size_t IndexAt(int units) const;
  size_t IndexAt(Vec2 pixel) const;
  std::string Allowed(std::string_view typed) const;
  void Replace(std::string_view typed);  // replaces the selection
  void Move(size_t place, bool selects);
  void ShowText();

  std::string text_, composing_;
  size_t caret_ = 0, fixed_ = 0;  // in bytes; the selection is between them
  bool isDown_ = false;
  double lastTap_ = -1, lastChange_ = 0;
};
