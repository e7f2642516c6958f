/*
 * Edits one line of UTF-8 text. The caret and the selection are byte indices, while callers use
 * UTF-16 units, which are converted on the way in and out. Typed, pasted and deleted text passes
 * through ReplaceSelection, which cleans, filters and shortens it and sends the signals. The
 * unfinished text of an input method is kept apart from text_ until it is committed. After a
 * change, UpdateLabel joins both texts in the Label, and TextFieldCaret measures that Label to
 * draw the caret and the selection.
 */
#include "engine/view/widgets/text_field.h"

#include <algorithm>
#include <cmath>

#include "engine/base/encoding.h"
#include "engine/world/world.h"

COMPONENT(TextField)

// ---- characters ----

namespace {
size_t NextIndex(std::string_view text, size_t index) {
  if (index < text.size()) NextCodePoint(text, index);
  return index;
}

// Decodes from the beginning and keeps the last character start before `index`: in "aé", where é
// has two bytes, index 3 gives 1. Index 0 gives 0.
size_t FindPreviousCodePointIndex(std::string_view text, size_t index) {
  size_t previous = 0;
  for (size_t next = 0; next < index; NextCodePoint(text, next)) previous = next;
  return previous;
}

// Returns how many UTF-16 units the character at `index` has.
int GetUtf16Length(std::string_view text, size_t index) { return NextCodePoint(text, index) >= 0x10000 ? 2 : 1; }

// Turns pasted text into a single line without control characters or invalid UTF-8.
std::string MakeValidLine(std::string_view text) {
  std::string validLine;
  for (size_t i = 0; i < text.size();) {
    const size_t codePointStart = i;
    const char32_t codePoint = NextCodePoint(text, i);
    // A carriage return is dropped as a control character, so a line break of two characters also
    // becomes one space.
    if (codePoint == '\n' || codePoint == '\t')
      validLine += ' ';
    else if (codePoint >= 0x20 && codePoint != 0x7f && codePoint != invalidCodePoint)
      validLine += text.substr(codePointStart, i - codePointStart);
  }
  // Removes the spaces that have replaced line breaks at the end of the text.
  while (!validLine.empty() && validLine.back() == ' ' && !text.ends_with(' ')) validLine.pop_back();
  return validLine;
}
}  // namespace

int TextField::CountUtf16Units(std::string_view text) {
  int utf16Units = 0;
  for (size_t i = 0; i < text.size(); i = NextIndex(text, i)) utf16Units += GetUtf16Length(text, i);
  return utf16Units;
}

// Converts a number of UTF-16 units to a byte index. Never returns an index inside of a character.
size_t TextField::ToByteIndex(int utf16Units) const {
  size_t index = 0;
  while (index < text_.size()) {
    // If the text begins with an emoji of two units and four bytes, 1 gives index 0 and 2 gives
    // index 4. Negative numbers give 0, too large ones the end of the text.
    utf16Units -= GetUtf16Length(text_, index);
    if (utf16Units < 0) break;
    index = NextIndex(text_, index);
  }
  return index;
}

// ---- drawing ----

// Draws the caret, the selection, and the line below the unfinished text of an input method.
class TextFieldCaret : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override {
    const TextField* field = Owner().Get<TextField>();
    const Label* label = Owner().Get<Label>();
    if (!field || !label || !field->IsTyping()) return;
    const Matrix& transform = Owner().WorldMatrix();
    const auto fill = [&](Rect area, Color color) { painter.FillRect(area, transform, color.Times(style.tint)); };
    const size_t end = field->caret_ + field->textBeingComposed_.size();
    // The Label shows the unfinished text at the caret, so this range covers it. Without such text
    // the area has no width and marks the caret.
    const Rect composing = label->GetTextArea(field->caret_, end);
    if (field->selectionStart_ != field->caret_ && field->textBeingComposed_.empty())
      fill(label->GetTextArea(std::min(field->selectionStart_, field->caret_),
                              std::max(field->selectionStart_, field->caret_)),
           field->selection);
    if (!field->textBeingComposed_.empty())
      fill({composing.min, {composing.max.x, composing.min.y + 4}}, label->style.color);
    // The time starts anew with each change, so the caret stays visible while the player types:
    // 2.3 seconds after a change it is shown, after 2.7 seconds hidden.
    if (std::fmod(GetWorld().time.real - field->lastChangeTime_, 1) < 0.5)
      fill({{composing.max.x, composing.min.y}, {composing.max.x + 4, composing.max.y}}, label->style.color);
  }
};
COMPONENT(TextFieldCaret)

void TextField::OnCreated() {
  TouchTarget::OnCreated();
  Label* label = Owner().Get<Label>();
  if (!label) label = &Owner().Add<Label>();
  label->style.ignoresTags = true;
  // Label::GetTextArea measures a single line, so the text must not wrap.
  label->wrap = false;
  if (!Owner().Get<TextFieldCaret>()) Owner().Add<TextFieldCaret>();
  SetText(label->text);
}

void TextField::UpdateLabel() {
  lastChangeTime_ = GetWorld().time.real;
  if (Label* label = Owner().Get<Label>())
    label->SetText(text_.substr(0, caret_) + textBeingComposed_ + text_.substr(caret_));
  if (hint) hint->SetActive(text_.empty() && textBeingComposed_.empty());
}

// ---- the text ----

void TextField::SetText(std::string_view text) {
  // The input method must forget its unfinished text too, or it could end up in the new text.
  // SetText applies neither the filter nor maxLength and doesn't send `changed`.
  if (IsTyping()) Input::Get().DropTextBeingComposed();
  text_ = text;
  textBeingComposed_.clear();
  caret_ = selectionStart_ = text_.size();
  UpdateLabel();
}

int TextField::Caret() const { return CountUtf16Units(std::string_view(text_).substr(0, caret_)); }
void TextField::SetCaret(int index) { Select(index, index); }
void TextField::SelectAll() { Select(0, CountUtf16Units(text_)); }

void TextField::Select(int begin, int end) {
  selectionStart_ = ToByteIndex(begin);
  caret_ = ToByteIndex(end);
  UpdateLabel();
}

std::string_view TextField::GetSelectedText() const {
  const size_t begin = std::min(selectionStart_, caret_);
  return std::string_view(text_).substr(begin, std::max(selectionStart_, caret_) - begin);
}

void TextField::MoveCaret(size_t byteIndex, bool isSelecting) {
  caret_ = byteIndex;
  if (!isSelecting) selectionStart_ = byteIndex;
  UpdateLabel();
}

std::string TextField::ApplyFilter(std::string_view typed) const { return filter ? filter(typed) : std::string(typed); }

void TextField::ReplaceSelection(std::string_view newText) {
  const size_t begin = std::min(selectionStart_, caret_), end = std::max(selectionStart_, caret_);
  std::string text = text_.substr(0, begin) + text_.substr(end);
  // The filter gets the cleaned line, and its result is compared with that line, so a removed line
  // break alone doesn't count as refused.
  const std::string validLine = MakeValidLine(newText);
  std::string added = ApplyFilter(validLine);
  const bool wasFiltered = added != validLine;
  if (maxLength > 0) {
    // This is negative if SetText has set a text longer than maxLength; then nothing is added.
    // Whole characters are dropped from the end: with one unit left, an emoji of two units is left
    // out.
    const int remainingLength = maxLength - CountUtf16Units(text);
    while (!added.empty() && CountUtf16Units(added) > remainingLength)
      added.resize(FindPreviousCodePointIndex(added, added.size()));
  }
  text.insert(begin, added);
  const bool hasChanged = text != text_;
  text_ = std::move(text);
  caret_ = selectionStart_ = begin + added.size();
  UpdateLabel();
  // A listener of `changed` may destroy this field, so the handle is checked before `refused` is
  // sent.
  const Handle<TextField> self = *this;
  if (hasChanged) changed.Emit();
  if (wasFiltered && self) refused.Emit();
}

// ---- typing ----

void TextField::StartTyping() { Input::Get().SetFocus(this); }
bool TextField::IsTyping() const { return Input::Get().Focus() == this; }

void TextField::OnFocusLost() {
  selectionStart_ = caret_;
  ended.Emit();
}

void TextField::OnShown() {
  if (isFocusedWhenShown) StartTyping();
}

void TextField::OnHidden() {
  if (IsTyping()) Input::Get().SetFocus(nullptr);
}

void TextField::OnText(std::string_view typed, bool isComposing) {
  // Deletes the selected text as soon as the input method begins to compose a text in its place.
  if (isComposing && selectionStart_ != caret_ && !typed.empty()) ReplaceSelection({});
  // A committed text empties this before ReplaceSelection updates the Label; otherwise the text
  // would be shown twice.
  textBeingComposed_ = isComposing ? ApplyFilter(typed) : std::string();
  if (isComposing) return UpdateLabel();
  ReplaceSelection(typed);
}

bool TextField::OnKey(const KeyEvent& event) {
  if (!textBeingComposed_.empty()) return true;  // The input method handles these keys.
  const bool hasSelection = selectionStart_ != caret_;
  if (event.control) {
    const bool isCut = event.key == SDLK_x;
    if (event.key == SDLK_a)
      SelectAll();
    else if (event.key == SDLK_v)
      ReplaceSelection(Input::GetClipboardText());
    else if ((event.key == SDLK_c || isCut) && hasSelection)
      Input::SetClipboard(std::string(GetSelectedText()));
    if (isCut && hasSelection) ReplaceSelection({});
    return true;
  }
  switch (event.key) {
    case SDLK_LEFT:
      // Without shift, an arrow key goes to the edge of the selection and not one character
      // further.
      MoveCaret(
          hasSelection && !event.shift ? std::min(selectionStart_, caret_) : FindPreviousCodePointIndex(text_, caret_),
          event.shift);
      return true;
    case SDLK_RIGHT:
      MoveCaret(hasSelection && !event.shift ? std::max(selectionStart_, caret_) : NextIndex(text_, caret_),
                event.shift);
      return true;
    case SDLK_HOME:
    case SDLK_UP: MoveCaret(0, event.shift); return true;
    case SDLK_END:
    case SDLK_DOWN: MoveCaret(text_.size(), event.shift); return true;
    case SDLK_BACKSPACE:
    case SDLK_DELETE:
      // Without a selection, the neighbouring character is selected first and then deleted in the
      // same way. At the edge of the text this selection is empty, so nothing is deleted.
      if (!hasSelection)
        selectionStart_ =
            event.key == SDLK_DELETE ? NextIndex(text_, caret_) : FindPreviousCodePointIndex(text_, caret_);
      ReplaceSelection({});
      return true;
    case SDLK_RETURN:
    case SDLK_KP_ENTER: {
      // Kept as a handle, because a listener of `ended` may destroy the button when the focus is
      // lost.
      const Handle<Button> button = confirmButton.Get();
      Input::Get().SetFocus(nullptr);
      if (button) button->Click();
      return true;
    }
    case SDLK_ESCAPE:
    // Returns false, so that the back key also closes the popup around this field.
    case SDLK_AC_BACK: Input::Get().SetFocus(nullptr); return false;
    default: return true;
  }
}

// ---- taps ----

size_t TextField::FindByteIndexAt(Vec2 pixel) const {
  const Label* label = Owner().Get<Label>();
  const float x = GetBox().FromScreen(pixel).x;
  size_t index = 0;
  while (index < text_.size()) {
    const size_t next = NextIndex(text_, index);
    // Stops at the first character whose middle is right of the tap, so the caret goes to the
    // nearest gap: for a character from 10 to 20, a tap at 14 puts it before, at 16 behind.
    if (x < label->GetTextArea(index, next).Center().x) break;
    index = next;
  }
  return index;
}

bool TextField::OnPointer(const PointerEvent& event) {
  if (event.phase == PointerPhase::Down) isDown_ = IsEnabled();
  if (event.phase == PointerPhase::Cancel) isDown_ = false;
  if (event.phase != PointerPhase::Up || !std::exchange(isDown_, false)) return true;
  StartTyping();
  // The Label may still contain unfinished text that text_ lacks, and FindByteIndexAt needs both
  // to agree.
  Input::Get().CommitTextBeingComposed();
  const size_t index = FindByteIndexAt(event.position);
  const double now = GetWorld().time.real;
  constexpr double maxDoubleTapSeconds = 0.4;
  const bool isDoubleTap = lastTapTime_ >= 0 && now - lastTapTime_ < maxDoubleTapSeconds;
  // After a double tap, -1 makes a quick third tap count as a first one again.
  lastTapTime_ = isDoubleTap ? -1 : now;
  constexpr bool isSelecting = true;
  MoveCaret(index, !isSelecting);
  if (!isDoubleTap) return true;
  // Selects the word around the caret.
  const size_t spaceBefore = index == 0 ? std::string::npos : text_.rfind(' ', index - 1);
  const size_t spaceAfter = text_.find(' ', index);
  selectionStart_ = spaceBefore == std::string::npos ? 0 : spaceBefore + 1;
  MoveCaret(spaceAfter == std::string::npos ? text_.size() : spaceAfter, isSelecting);
  return true;
}
