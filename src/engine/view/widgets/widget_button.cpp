/*
 * Turns pointer events into presses, holds and clicks, and holds back taps on buttons that have
 * just appeared or been uncovered. A finger that goes down is taken by SetPressingFinger if
 * IsReadyForPress agrees; its moves update whether it is still inside, and its release inside
 * leads to Click. Click tells the listeners first and then searches upward for a ClickHandler.
 * Buttons that ignore early taps share one list while they are shown, so that a disappearing box
 * can restart the delay of those it covered. Picture, offset, hold routine and pressedChanged
 * follow the finger because its changes go through SetPressingFinger.
 */
#include <algorithm>

#include "engine/base/log.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/scroll.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

COMPONENT(TouchTarget)
COMPONENT(PassThrough)
COMPONENT(Button)

bool PassThrough::OnPointer(const PointerEvent& event) {
  if (event.phase == PointerPhase::Down && IsEnabled()) touched.Emit();
  return false;
}

bool PassThrough::OnWheel(Vec2) {
  if (IsEnabled()) touched.Emit();
  return false;
}

// An Image on the same object makes the answer false, so such a target counts as covering the
// buttons behind it.
bool PassThrough::LetsTapsThrough(const TouchTarget& target) {
  return dynamic_cast<const PassThrough*>(&target) && !target.Owner().Get<Image>();
}

std::function<void(std::string_view)> Button::playSound;

void Button::OnCreated() {
  TouchTarget::OnCreated();
  if (disabled) SetEnabled(false);
  UpdatePictureAndOffset();
}

void Button::OnEnabledChanged() {
  SetPressingFinger(noFinger);
  UpdatePictureAndOffset();
}

// ---- buttons that ignore early taps ----

namespace {
std::vector<Button*> buttonsIgnoringEarlyTaps;  // all visible buttons with `ignoresEarlyTaps`
}  // namespace

void Button::BrieflyIgnoreTaps() {
  appearedAt_ = GetWorld().time.real;
  // The max keeps a later time, such as the end of a long cooldown. With readyAt_ 12, time 10 and
  // delay 0.5 it stays 12, while appearedAt_ becomes 10.
  readyAt_ = std::max(readyAt_, appearedAt_ + double(delay));
}

void Button::RestartTapDelay() {
  SetPressingFinger(noFinger);
  if (ignoresEarlyTaps) BrieflyIgnoreTaps();
}

void Button::OnShown() {
  if (!ignoresEarlyTaps) return;
  buttonsIgnoringEarlyTaps.push_back(this);
  BrieflyIgnoreTaps();
}

void Button::OnHidden() {
  SetPressingFinger(noFinger);
  std::erase(buttonsIgnoringEarlyTaps, this);
}

// An active button can still be invisible, because at first it is transparent or its scale is 0. The delay begins when
// the player can see the button.
void Button::OnUpdate(float) {
  if (!ignoresEarlyTaps) return;
  bool isInvisible = Owner().WorldMatrix().Determinant() == 0;
  for (const Box* box = &GetBox(); box; box = box->Parent()) isInvisible = isInvisible || box->opacity <= 0;
  // Repeated in each update while the button is invisible, so the delay counts from the last such
  // update.
  if (isInvisible) BrieflyIgnoreTaps();
}

void Button::BrieflyIgnoreTapsOnUncoveredButtons(const Box& disappearingBox) {
  const auto letsTapsThrough = [](const TouchTarget* target) { return PassThrough::LetsTapsThrough(*target); };
  // all_of is also true for an empty list, so a box without touch targets restarts nothing.
  if (buttonsIgnoringEarlyTaps.empty() ||
      std::ranges::all_of(disappearingBox.GetWidgetComponents().touchTargets, letsTapsThrough))
    return;
  const Matrix disappearingBoxTransform = disappearingBox.Owner().WorldMatrix();
  // A matrix with determinant 0 has no inverse, which the loop below needs.
  if (disappearingBoxTransform.Determinant() == 0) return;
  for (Button* button : buttonsIgnoringEarlyTaps) {
    const Box& box = button->GetBox();
    const Vec2 center = button->Owner().WorldMatrix().TransformPoint(box.area_.Center());
    // Only the center of the button is tested, in the local space of the disappearing box. A
    // button with just an edge covered keeps its times.
    const bool wasCovered = disappearingBox.area_.Contains(disappearingBoxTransform.Inverse().TransformPoint(center)) &&
                            disappearingBox.IsDrawnInFrontOf(box);
    if (wasCovered) button->BrieflyIgnoreTaps();
  }
}

bool Button::IsReadyForPress(int finger) const {
  const double now = GetWorld().time.real;
  if (now < readyAt_) return false;
  if (!ignoresEarlyTaps) return true;
  constexpr double maxWait = 1.2;  // seconds after which the player must have seen the button
  const bool wasAlreadyTapping = Input::Get().GetStartOfRepeatedTaps(finger) <= appearedAt_;
  // A finger whose series of taps began before the button appeared has to pause first, but not
  // forever. If the button appeared at 10 and the series began at 9, presses are refused until
  // 11.2.
  if (waitsForPause && wasAlreadyTapping && now < appearedAt_ + maxWait) return false;
  for (const Object* parent = Owner().Parent(); parent; parent = parent->Parent())
    if (const Scroll* scroll = parent->Get<Scroll>(); scroll && scroll->HasJustMovedByItself()) return false;
  return true;
}

// ---- taps ----

void Button::UpdatePictureAndOffset() {
  constexpr float unitsDownWhenPressed = 8;
  const bool isDown = IsPressed() && isFingerInside_;
  GetBox().pressOffset_ = isDown && movesDownWhenPressed ? unitsDownWhenPressed : 0;
  if (Image* image = Owner().Get<Image>())
    image->OverridePicture(!IsEnabled() ? disabledPicture : isDown ? pressedPicture : std::string_view());
}

void Button::SetPressingFinger(int finger) {
  if (finger_ == finger) return;
  const bool hasChanged = IsPressed() != (finger >= 0);
  finger_ = finger;
  isFingerInside_ = finger >= 0;
  UpdatePictureAndOffset();
  holdRoutine_.Stop();
  if (isFingerInside_ && held.HasListeners()) holdRoutine_ = Start(DetectHold());
  if (hasChanged) pressedChanged.Emit(isFingerInside_);
}

Routine Button::DetectHold() {
  constexpr float minHoldSeconds = 0.5f;
  co_await RealSeconds(minHoldSeconds);
  if (!isFingerInside_) co_return;
  // SetPressingFinger stops holdRoutine_, so this routine lets go of it first and can go on to
  // emit `held`.
  holdRoutine_ = {};
  // The finger is given up before `held` is emitted, so its later release no longer matches
  // finger_ and makes no click.
  SetPressingFinger(noFinger);
  held.Emit();
}

bool Button::OnPointer(const PointerEvent& event) {
  if (!IsEnabled()) return true;
  if (event.phase == PointerPhase::Down) {
    // Only the first finger can press the button.
    if (!IsPressed() && IsReadyForPress(event.finger)) SetPressingFinger(event.finger);
    return true;
  }
  if (event.finger != finger_) return true;
  if (event.phase == PointerPhase::Move) {
    const Rect& area = GetBox().Area();
    const Rect touchArea{area.min - Vec2{maxDistanceOutside, maxDistanceOutside},
                         area.max + Vec2{maxDistanceOutside, maxDistanceOutside}};
    isFingerInside_ = touchArea.Contains(GetBox().FromScreen(event.position));
    UpdatePictureAndOffset();
    return true;
  }
  // Must be read before SetPressingFinger, which resets isFingerInside_.
  const bool isClick = event.phase == PointerPhase::Up && isFingerInside_;
  SetPressingFinger(noFinger);
  if (!isClick) return true;
  if (ignoresEarlyTaps) readyAt_ = GetWorld().time.real + double(cooldown);
  Click();
  return true;
}

void Button::Click() {
  if (!IsEnabled()) return;
  const Handle<Button> self = this;  // A listener may destroy this button.
  if (playSound && !sound.empty()) playSound(sound);
  clicked.Emit();
  if (!self || clickName.empty()) return;
  // The search begins at the button's own object and ends at the first handler that returns true.
  for (Object* object = &Owner(); object; object = object->Parent())
    for (size_t i = 0; i < object->Components().size(); ++i)
      if (auto* handler = dynamic_cast<ClickHandler*>(object->Components()[i]);
          handler && handler->OnClick(clickName, argument, *this))
        return;
  LogError("no ClickHandler above \"{}\" takes the click \"{}\"", Owner().Name(), clickName);
}
