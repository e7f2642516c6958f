/*
 * Handles taps, holds and clicks of buttons, with a delay for those that have `pays` set. Press
 * takes or releases the finger and keeps picture, offset, hold routine and pressedChanged in step
 * with it, while OnPointer decides when to call it and when a release is a click. Shown buttons
 * with `pays` are kept in one list, through which Uncover restarts the delay of those that a
 * disappearing box had covered.
 */
#include <algorithm>

#include "engine/base/log.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

COMPONENT(TouchTarget)
COMPONENT(PassThrough)
COMPONENT(Button)

bool PassThrough::OnPointer(const PointerEvent& event) {
  if (event.phase == PointerPhase::Down && IsEnabled()) touched.Emit();
  return false;
}

std::function<void(std::string_view)> Button::playSound;

void Button::OnCreated() {
  TouchTarget::OnCreated();
  if (disabled) SetEnabled(false);
  ShowState();
}

void Button::OnEnabledChanged() {
  Press(-1);
  ShowState();
}

// ---- buttons that pay ----

namespace {
std::vector<Button*> delayedButtons;  // the shown ones
}  // namespace

// The max never shortens a wait: a cooldown until 12 stays, even if the delay would end at 10.5.
void Button::StartTapDelay() { readyAt_ = std::max(readyAt_, GetWorld().time.real + double(delay)); }

void Button::OnShown() {
  if (!pays) return;
  delayedButtons.push_back(this);
  StartTapDelay();
}

void Button::OnHidden() {
  Press(-1);
  std::erase(delayedButtons, this);
}

void Button::Uncover(const Box& gone) {
  // Boxes whose touch targets are all PassThrough, or that have none, did not block the buttons
  // behind them.
  if (delayedButtons.empty() || std::ranges::all_of(gone.GetParts().touches, [](const TouchTarget* touch) {
        return dynamic_cast<const PassThrough*>(touch);
      }))
    return;
  const Matrix place = gone.Owner().WorldMatrix();
  // The inverse below does not exist for determinant 0.
  if (place.Determinant() == 0) return;
  for (Button* button : delayedButtons) {
    const Box& box = button->GetBox();
    const Vec2 middle = button->Owner().WorldMatrix().Point(box.area_.Center());
    if (gone.area_.Contains(place.Inverse().Point(middle)) && gone.IsInFrontOf(box)) button->StartTapDelay();
  }
}

// ---- taps ----

void Button::ShowState() {
  const bool isDown = IsPressed() && inside_;
  GetBox().sunk_ = isDown && sinks ? 8 : 0;
  if (Image* image = Owner().Get<Image>())
    image->Replace(!IsEnabled() ? disabledPicture : isDown ? pressedPicture : std::string_view());
}

void Button::Press(int finger) {
  if (finger_ == finger) return;
  const bool changes = IsPressed() != (finger >= 0);
  finger_ = finger;
  inside_ = finger >= 0;
  ShowState();
  holding_.Stop();
  if (inside_ && held.HasListeners()) holding_ = Start(Hold());
  if (changes) pressedChanged.Emit(inside_);
}

Routine Button::Hold() {
  co_await RealSeconds(0.5f);
  if (!inside_) co_return;
  // Press stops holding_, so the running routine is released from it first.
  holding_ = {};
  // After this the finger no longer matches, so lifting it does not also make a click.
  Press(-1);
  held.Emit();
}

bool Button::OnPointer(const PointerEvent& event) {
  if (!IsEnabled()) return true;
  if (event.phase == PointerPhase::Down) {
    // Another finger on it changes nothing.
    if (!IsPressed() && GetWorld().time.real >= readyAt_) Press(event.finger);
    return true;
  }
  if (event.finger != finger_) return true;
  if (event.phase == PointerPhase::Move) {
    // A little outside still counts: fingers are thick.
    constexpr float slack = 30;
    const Rect& area = GetBox().Area();
    const Rect wide{area.min - Vec2{slack, slack}, area.max + Vec2{slack, slack}};
    inside_ = wide.Contains(GetBox().FromScreen(event.position));
    ShowState();
    return true;
  }
  // Evaluated before Press(-1), which clears inside_.
  const bool isClick = event.phase == PointerPhase::Up && inside_;
  Press(-1);
  if (!isClick) return true;
  // Set before Click, so the cooldown already applies while the listeners run.
  if (pays) readyAt_ = GetWorld().time.real + double(cooldown);
  Click();
  return true;
}

void Button::Click() {
  if (!IsEnabled()) return;
  const Handle<Button> self = this;  // a listener may destroy it
  if (playSound && !sound.empty()) playSound(sound);
  clicked.Emit();
  if (!self || click.empty()) return;
  // Starts at the button's own object; the first handler that returns true takes the click.
  for (Object* object = &Owner(); object; object = object->Parent())
    for (size_t i = 0; i < object->Components().size(); ++i)
      if (auto* handler = dynamic_cast<ClickHandler*>(object->Components()[i]);
          handler && handler->OnClick(click, argument, *this))
        return;
  LogError("nobody above \"{}\" takes the click \"{}\"", Owner().Name(), click);
}
