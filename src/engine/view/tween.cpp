#include "engine/view/tween.h"

#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

COMPONENT(Tween)
COMPONENT(TweenColor)
COMPONENT(TweenColor_Sprite)
COMPONENT(TweenColor_Text)
COMPONENT(TweenColor_UIImage)
COMPONENT(TweenPosition_Local)
COMPONENT(TweenPosition_UI)
COMPONENT(TweenPosition_World)
COMPONENT(TweenRotation_Local)
COMPONENT(TweenScale)
COMPONENT(TweenUGUI_Size_Anchor)

std::function<void(int)> Tween::playStartSound;

void Tween::OnCreated() {
  if (!skipsAutomaticStart_) Stop();  // A copy of a running tween starts again from the beginning.
  Initialize();
}

void Tween::Initialize() {
  if (!std::exchange(skipsAutomaticStart_, true) && playsOnStart) Play();
}

void Tween::Play(bool reverse) {
  skipsAutomaticStart_ = true;  // Play may be called before OnCreated.
  wasSoundPlayed_ = false;
  isReversed_ = reverse;
  const bool isRestart = !IsEnabled();
  if (isRestart) {
    SetEnabled(true);
    curTime = reverse ? secondsPerRun : 0;
    remainingDelay_ = startDelay;
  }
  if (randomStart) curTime = GetWorld().random.Float(0, secondsPerRun);
  if (isRestart) Process(reverse ? 1 : 0);
}

void Tween::PlayContinue(bool reverse) {
  if (reverse) isReversed_ = !isReversed_;
  SetEnabled(true);
}

void Tween::SetCallback(std::function<void()> callback) {
  endCallback_ = callback ? std::make_shared<const std::function<void()>>(std::move(callback)) : nullptr;
}

// Returns how far the tween has got, from 0 (its start value) to 1 (its end value).
float Tween::Ratio() const {
  if (secondsPerRun <= 0) return isReversed_ ? 0 : 1;
  return std::clamp(curTime / secondsPerRun, 0.f, 1.f);
}

void Tween::OnTweenUpdate(float seconds) {
  if (usesRealTime) seconds = GetWorld().time.realFrameSeconds;
  if (seconds <= 0) return;
  if (remainingDelay_ > 0) {
    remainingDelay_ -= seconds;
    return;
  }
  if (!std::exchange(wasSoundPlayed_, true) && startSoundType != -1 && playStartSound) playStartSound(startSoundType);
  curTime += isReversed_ ? -seconds : seconds;
  const float ratio = Ratio();
  Process(easingCurve.GetValue(ratio));
  if (isReversed_ ? ratio > 0 : ratio < 1) return;

  // The next run must be prepared before the callback is called, because the callback may start the tween again.
  if (repeatMode == TweenPlayType::Once) {
    SetEnabled(false);
  } else {
    remainingDelay_ = repeatDelay;
    if (repeatMode == TweenPlayType::PingPong) {
      curTime = isReversed_ ? 0 : secondsPerRun;
      isReversed_ = !isReversed_;
    } else if (secondsPerRun > 0) {
      // If the last frame was longer than the rest of the run, the excess time counts for the next run.
      curTime = std::fmod(curTime, secondsPerRun) + (isReversed_ ? secondsPerRun : 0);
    }
  }
  if (const auto callback = endCallback_) (*callback)();
  if (repeatMode == TweenPlayType::Loop && IsRunning()) Process(easingCurve.GetValue(Ratio()));
}

// ---- properties ----

void TweenColor::Process(float ratio) {
  if (Visual* visual = Target().Get<Visual>())
    visual->tint = GetColorAt(ratio);
  else if (Image* image = Target().Get<Image>())
    image->tint = GetColorAt(ratio);
}

// Animates the colour of a label with its tint. The text's own colour becomes white, because the label multiplies it by
// the tint.
void TweenColor_Text::Process(float ratio) {
  const Color white;
  if (Label* label = Target().Get<Label>()) {
    label->tint = GetColorAt(ratio);
    if (label->style.color == white) return;
    TextStyle style = label->style;
    style.color = white;
    label->SetStyle(style);
  } else if (TextVisual* text = Target().Get<TextVisual>()) {
    text->tint = GetColorAt(ratio);
    if (text->style.color == white) return;
    TextStyle style = text->style;
    style.color = white;
    text->SetStyle(style);
  }
}

void TweenPosition_UI::SetTarget(Object& object) {
  if (Box::Find(object)) TweenPosition::SetTarget(object);
}

void TweenPosition_UI::Process(float ratio) {
  if (Box* box = Box::Find(Target())) box->SetPosition(GetPositionAt(ratio));
}

void TweenUGUI_Size_Anchor::Process(float ratio) {
  const float limitedRatio = std::clamp(ratio, 0.f, 1.f);
  const Vec2 lowerLeft = Lerp(startCornerOffsets.min, endCornerOffsets.min, limitedRatio);
  const Vec2 upperRight = Lerp(startCornerOffsets.max, endCornerOffsets.max, limitedRatio);
  if (Box* box = Box::Find(Owner())) box->SetCornerOffsetsFromAnchor(lowerLeft, upperRight);
}
