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
  if (!initialize_) Stop();  // A copy of a running tween starts again from the beginning.
  Initialize();
}

void Tween::Initialize() {
  if (!std::exchange(initialize_, true) && onPlayStart) Play();
}

void Tween::Play(bool reverse) {
  initialize_ = true;  // Play may be called before OnCreated. Then `onPlayStart` must not start the tween again.
  activeSound_ = false;
  reverse_ = reverse;
  const bool isRestart = !IsEnabled();
  if (isRestart) {
    SetEnabled(true);
    curTime = reverse ? onPlayTime : 0;
    waitTime_ = onPlayStartDelay;
  }
  if (randomStart) curTime = GetWorld().random.Float(0, onPlayTime);
  if (isRestart) Process(reverse ? 1 : 0);
}

void Tween::PlayContinue(bool reverse) {
  if (reverse) reverse_ = !reverse_;
  SetEnabled(true);
}

void Tween::SetCallback(std::function<void()> callback) {
  endCallback_ = callback ? std::make_shared<const std::function<void()>>(std::move(callback)) : nullptr;
}

// Limited to 0..1, so that a run ends exactly at its end value, even if the last frame was too long.
float Tween::Ratio() const {
  if (onPlayTime <= 0) return reverse_ ? 0 : 1;
  return std::clamp(curTime / onPlayTime, 0.f, 1.f);
}

void Tween::TweenFrame(float seconds) {
  if (unTimeScale) seconds = GetWorld().time.realFrameSeconds;
  if (seconds <= 0) return;
  if (waitTime_ > 0) {
    waitTime_ -= seconds;
    return;
  }
  if (!std::exchange(activeSound_, true) && startSoundType != -1 && playStartSound) playStartSound(startSoundType);
  curTime += reverse_ ? -seconds : seconds;
  const float ratio = Ratio();
  Process(onPlayAnimation.GetValue(ratio));
  if (reverse_ ? ratio > 0 : ratio < 1) return;

  // The state is changed before the callback is called, so that the callback can change it again.
  if (onPlayType == TweenPlayType::Once) {
    SetEnabled(false);
  } else {
    waitTime_ = onPlayRepeatDelay;
    if (onPlayType == TweenPlayType::PingPong) {
      curTime = reverse_ ? 0 : onPlayTime;
      reverse_ = !reverse_;
    } else if (onPlayTime > 0) {
      // The next loop starts with the time by which the last frame exceeded the end. A reversed loop starts at the end.
      curTime = std::fmod(curTime, onPlayTime) + (reverse_ ? onPlayTime : 0);
    }
  }
  if (const auto callback = endCallback_) (*callback)();
  if (onPlayType == TweenPlayType::Loop && IsRunning()) Process(onPlayAnimation.GetValue(Ratio()));
}

// ---- properties ----

void TweenColor::Process(float ratio) {
  if (Visual* visual = Target().Get<Visual>())
    visual->tint = At(ratio);
  else if (Image* image = Target().Get<Image>())
    image->tint = At(ratio);
}

// The tint is multiplied with the colour of the letters. So the letters become white.
void TweenColor_Text::Process(float ratio) {
  const Color white;
  if (Label* label = Target().Get<Label>()) {
    label->tint = At(ratio);
    if (label->style.color == white) return;
    TextStyle style = label->style;
    style.color = white;
    label->SetStyle(style);
  } else if (TextVisual* text = Target().Get<TextVisual>()) {
    text->tint = At(ratio);
    if (text->style.color == white) return;
    text->style.color = white;
    text->SetText(text->text);
  }
}

void TweenPosition_UI::SetTarget(Object& object) {
  if (Box::Find(object)) TweenPosition::SetTarget(object);
}

void TweenPosition_UI::Process(float ratio) {
  if (Box* box = Box::Find(Target())) box->SetPosition(At(ratio));
}

void TweenUGUI_Size_Anchor::Process(float ratio) {
  const float t = std::clamp(ratio, 0.f, 1.f);
  if (Box* box = Box::Find(Owner()))
    box->SetOffsets(Lerp(startAnchorSize.min, endAnchorSize.min, t), Lerp(startAnchorSize.max, endAnchorSize.max, t));
}
