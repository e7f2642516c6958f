// One line of text that the player types. It shows itself in the Label beside it, with a caret; what an input method is
// still composing stands in its place, underlined. A tap sets the caret, a double tap selects a word.
//
// Places and lengths count UTF-16 units, as the rules for names do, but a letter is never split.
#pragma once

#include <functional>

#include "engine/view/widgets/widget.h"
#include "engine/world/template.h"

class TextField : public Touch {
 public:
  Signal<> changed;  // by the player
  Signal<> refused;  // he typed something that the filter doesn't let in
  Signal<> ended;    // Enter was pressed, or the player went elsewhere

  const std::string& Text() const { return text_; }
  void SetText(std::string_view text);  // the caret goes to its end
  int Caret() const;
  void SetCaret(int place);
  void Select(int begin, int end);
  void SelectAll();
  std::string_view Selected() const;

  void StartTyping();
  bool IsTyping() const;

  // settings
  int maxLength = 0;  // 0: any
  Ref<Object> hint;   // shown while it is empty
  Color selection{0x4a, 0xa8, 0xe0, 110};
  FIELDS(maxLength, hint, selection)

  std::function<std::string(std::string_view)> filter;  // leaves of a text what may stand here; none: all may

  static int Length(std::string_view text);  // in UTF-16 units

  bool OnPointer(const PointerEvent& event) override;
  bool OnKey(const KeyEvent& event) override;
  void OnText(std::string_view typed, bool isComposing) override;
  void FocusLost() override;

 protected:
  void Created() override;
  void Hidden() override;

 private:
  friend class TextFieldMarks;
  size_t PlaceAt(int units) const;
  size_t PlaceAt(Vec2 pixel) const;
  std::string Allowed(std::string_view typed) const;
  void Replace(std::string_view typed);  // what is selected
  void Move(size_t place, bool selects);
  void ShowText();

  std::string text_, composing_;
  size_t caret_ = 0, fixed_ = 0;  // in bytes; what is selected lies between them
  bool isDown_ = false;
  double lastTap_ = -1, lastChange_ = 0;
};
