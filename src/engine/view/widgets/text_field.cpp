#include "engine/view/widgets/text_field.h"

#include <algorithm>
#include <cmath>

#include "engine/world/world.h"

COMPONENT(TextField)

// ---- letters ----

namespace {
bool Continues(char c) { return (c & 0xc0) == 0x80; }
size_t Next(std::string_view text, size_t place) {
  if (place < text.size()) ++place;
  while (place < text.size() && Continues(text[place])) ++place;
  return place;
}
size_t Previous(std::string_view text, size_t place) {
  if (place > 0) --place;
  while (place > 0 && Continues(text[place])) --place;
  return place;
}
int Units(std::string_view text, size_t place) { return uint8_t(text[place]) >= 0xf0 ? 2 : 1; }

// One line of sound text: without control characters and broken letters, which pasted text may have.
std::string Clean(std::string_view text) {
  std::string clean;
  for (size_t i = 0; i < text.size();) {
    const uint8_t first = text[i];
    const size_t length = first < 0x80                    ? 1
                          : first >= 0xc2 && first < 0xe0 ? 2
                          : first >= 0xe0 && first < 0xf0 ? 3
                          : first >= 0xf0 && first < 0xf5 ? 4
                                                          : 0;
    const size_t end = Next(text, i);
    if (length == end - i && (first >= 0x20 && first != 0x7f))
      clean += text.substr(i, length);
    else if (first == '\n' || first == '\t')
      clean += ' ';
    i = end;
  }
  while (!clean.empty() && clean.back() == ' ' && !text.ends_with(' ')) clean.pop_back();  // a copied line's end
  return clean;
}
}  // namespace

int TextField::Length(std::string_view text) {
  int units = 0;
  for (size_t i = 0; i < text.size(); i = Next(text, i)) units += Units(text, i);
  return units;
}

// The place after this many units; a letter of two counts only as a whole.
size_t TextField::IndexAt(int units) const {
  size_t place = 0;
  while (place < text_.size() && (units -= Units(text_, place)) >= 0) place = Next(text_, place);
  return place;
}

// ---- what is seen ----

// The caret, the selection, and the line below what is being composed.
class TextFieldCaret : public WidgetVisual {
 public:
  void Draw(Painter& painter, const PaintStyle& style) const override {
    const TextField* field = Owner().Get<TextField>();
    const Label* label = Owner().Get<Label>();
    if (!field || !label || !field->IsTyping()) return;
    const Matrix& place = Owner().WorldMatrix();
    const auto fill = [&](Rect area, Color color) { painter.FillRect(area, place, color.Times(style.tint)); };
    const size_t end = field->caret_ + field->composing_.size();
    const Rect composing = label->Span(field->caret_, end);
    if (field->fixed_ != field->caret_ && field->composing_.empty())
      fill(label->Span(std::min(field->fixed_, field->caret_), std::max(field->fixed_, field->caret_)),
           field->selection);
    if (!field->composing_.empty()) fill({composing.min, {composing.max.x, composing.min.y + 4}}, label->style.color);
    if (std::fmod(GetWorld().time.real - field->lastChange_, 1) < 0.5)
      fill({{composing.max.x, composing.min.y}, {composing.max.x + 4, composing.max.y}}, label->style.color);
  }
};
COMPONENT(TextFieldCaret)

void TextField::OnCreated() {
  TouchTarget::OnCreated();
  Label* label = Owner().Get<Label>();
  if (!label) label = &Owner().Add<Label>();
  label->style.plain = true;
  label->wrap = false;
  if (!Owner().Get<TextFieldCaret>()) Owner().Add<TextFieldCaret>();
  SetText(label->text);
}

void TextField::ShowText() {
  lastChange_ = GetWorld().time.real;
  if (Label* label = Owner().Get<Label>()) label->SetText(text_.substr(0, caret_) + composing_ + text_.substr(caret_));
  if (hint) hint->SetActive(text_.empty() && composing_.empty());
}

// ---- the text ----

void TextField::SetText(std::string_view text) {
  if (IsTyping()) Input::Get().DropComposition();
  text_ = text;
  composing_.clear();
  caret_ = fixed_ = text_.size();
  ShowText();
}

int TextField::Caret() const { return Length(std::string_view(text_).substr(0, caret_)); }
void TextField::SetCaret(int place) { Select(place, place); }
void TextField::SelectAll() { Select(0, Length(text_)); }

void TextField::Select(int begin, int end) {
  fixed_ = IndexAt(begin);
  caret_ = IndexAt(end);
  ShowText();
}

std::string_view TextField::Selected() const {
  const size_t begin = std::min(fixed_, caret_);
  return std::string_view(text_).substr(begin, std::max(fixed_, caret_) - begin);
}

void TextField::Move(size_t place, bool selects) {
  caret_ = place;
  if (!selects) fixed_ = place;
  ShowText();
}

std::string TextField::Allowed(std::string_view typed) const { return filter ? filter(typed) : std::string(typed); }

void TextField::Replace(std::string_view typed) {
  const size_t begin = std::min(fixed_, caret_), end = std::max(fixed_, caret_);
  std::string text = text_.substr(0, begin) + text_.substr(end);
  const std::string clean = Clean(typed);
  std::string added = Allowed(clean);
  const bool isRefused = added != clean;
  if (maxLength > 0) {
    const int room = maxLength - Length(text);
    while (!added.empty() && Length(added) > room) added.resize(Previous(added, added.size()));
  }
  text.insert(begin, added);
  const bool isOther = text != text_;
  text_ = std::move(text);
  caret_ = fixed_ = begin + added.size();
  ShowText();
  const Handle<TextField> self = *this;
  if (isOther) changed.Emit();
  if (isRefused && self) refused.Emit();
}

// ---- typing ----

void TextField::StartTyping() { Input::Get().SetFocus(this); }
bool TextField::IsTyping() const { return Input::Get().Focus() == this; }

void TextField::FocusLost() {
  fixed_ = caret_;
  ended.Emit();
}

void TextField::OnShown() {
  if (isFocusedWhenShown) StartTyping();
}

void TextField::OnHidden() {
  if (IsTyping()) Input::Get().SetFocus(nullptr);
}

void TextField::OnText(std::string_view typed, bool isComposing) {
  if (isComposing && fixed_ != caret_ && !typed.empty()) Replace({});  // it takes the place of what was selected
  composing_ = isComposing ? Allowed(typed) : std::string();
  if (isComposing) return ShowText();
  Replace(typed);
}

bool TextField::OnKey(const KeyEvent& event) {
  if (!composing_.empty()) return true;  // the keys belong to the input method
  const bool hasSelection = fixed_ != caret_;
  if (event.control) {
    const bool isCut = event.key == SDLK_x;
    if (event.key == SDLK_a)
      SelectAll();
    else if (event.key == SDLK_v)
      Replace(Input::Clipboard());
    else if ((event.key == SDLK_c || isCut) && hasSelection)
      Input::SetClipboard(std::string(Selected()));
    if (isCut && hasSelection) Replace({});
    return true;
  }
  switch (event.key) {
    case SDLK_LEFT:
      Move(hasSelection && !event.shift ? std::min(fixed_, caret_) : Previous(text_, caret_), event.shift);
      return true;
    case SDLK_RIGHT:
      Move(hasSelection && !event.shift ? std::max(fixed_, caret_) : Next(text_, caret_), event.shift);
      return true;
    case SDLK_HOME:
    case SDLK_UP: Move(0, event.shift); return true;
    case SDLK_END:
    case SDLK_DOWN: Move(text_.size(), event.shift); return true;
    case SDLK_BACKSPACE:
    case SDLK_DELETE:
      if (!hasSelection) fixed_ = event.key == SDLK_DELETE ? Next(text_, caret_) : Previous(text_, caret_);
      Replace({});
      return true;
    case SDLK_RETURN:
    case SDLK_KP_ENTER: {
      const Handle<Button> button = confirmButton.Get();
      Input::Get().SetFocus(nullptr);
      if (button) button->Click();
      return true;
    }
    case SDLK_ESCAPE:
    case SDLK_AC_BACK: Input::Get().SetFocus(nullptr); return false;  // the back key also closes the field's popup
    default: return true;
  }
}

// ---- taps ----

size_t TextField::IndexAt(Vec2 pixel) const {
  const Label* label = Owner().Get<Label>();
  const float x = GetBox().FromScreen(pixel).x;
  size_t place = 0;
  while (place < text_.size()) {
    const size_t next = Next(text_, place);
    if (x < label->Span(place, next).Center().x) break;
    place = next;
  }
  return place;
}

bool TextField::OnPointer(const PointerEvent& event) {
  if (event.phase == PointerPhase::Down) isDown_ = IsEnabled();
  if (event.phase == PointerPhase::Cancel) isDown_ = false;
  if (event.phase != PointerPhase::Up || !std::exchange(isDown_, false)) return true;
  StartTyping();
  Input::Get().FinishComposition();
  const size_t place = IndexAt(event.position);
  const double now = GetWorld().time.real;
  const bool isDouble = lastTap_ >= 0 && now - lastTap_ < 0.4;
  lastTap_ = isDouble ? -1 : now;
  Move(place, false);
  if (!isDouble) return true;
  // The word around it.
  const size_t begin = place == 0 ? std::string::npos : text_.rfind(' ', place - 1), end = text_.find(' ', place);
  fixed_ = begin == std::string::npos ? 0 : begin + 1;
  Move(end == std::string::npos ? text_.size() : end, true);
  return true;
}
