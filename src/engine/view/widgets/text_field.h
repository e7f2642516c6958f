// A field in which the player types a line of text. The Label of the same object shows the text. The unfinished text of
// an input method is underlined. A tap moves the caret, a double tap selects a word.
//
// Positions and lengths are in UTF-16 units, because the rules for names also count these units. Some characters, such
// as emoji, have two units.
#pragma once

#include <functional>

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

class TextField : public TouchTarget {
 public:
  Signal<> changed;  // sent when the player has changed the text
  Signal<> refused;  // sent when the filter has removed a part of the typed text
  Signal<> ended;    // sent when Enter or the back key was pressed, or when the player has touched another widget

  const std::string& Text() const { return text_; }
  void SetText(std::string_view text);  // moves the caret to the end
  int Caret() const;
  void SetCaret(int position);
  void Select(int begin, int end);
  void SelectAll();
  std::string_view GetSelectedText() const;

  void StartTyping();
  bool IsTyping() const;

  // These settings are read from data files.
  int maxLength = 0;                // 0: unlimited
  Ref<Object> hint;                 // an object that is shown while the text is empty
  Ref<Button> confirmButton;        // a button that is clicked when Enter is pressed
  bool isFocusedWhenShown = false;  // the player can type without a tap on the field
  Color selection{0x4a, 0xa8, 0xe0, 110};
  FIELDS(maxLength, hint, confirmButton, isFocusedWhenShown, selection)

  // A function that returns the allowed part of a text. Without this function, all text is allowed.
  std::function<std::string(std::string_view)> filter;

  static int CountUtf16Units(std::string_view text);

  bool OnPointer(const PointerEvent& event) override;
  bool OnKey(const KeyEvent& event) override;
  void OnText(std::string_view typed, bool isComposing) override;
  void OnFocusLost() override;

 protected:
  void OnCreated() override;
  void OnShown() override;
  void OnHidden() override;

 private:
  friend class TextFieldCaret;
  size_t ToByteIndex(int units) const;
  size_t FindByteIndexAt(Vec2 pixel) const;
  std::string ApplyFilter(std::string_view typed) const;
  void ReplaceSelection(std::string_view newText);  // without a selection, inserts at the caret
  void MoveCaret(size_t byteIndex, bool isSelecting);
  void UpdateLabel();

  std::string text_, textBeingComposed_;
  size_t caret_ = 0, selectionStart_ = 0;  // in bytes; the selected text is between them
  bool isDown_ = false;
  double lastTapTime_ = -1, lastChangeTime_ = 0;  // in real seconds
};
