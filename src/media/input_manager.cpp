/*
 * Turns pointer events of the first finger into touches for listeners. Each press gives a ripple
 * and a sound, even on a widget, but only events outside widgets change the stored state and reach
 * the signals. While the pointer is down, OnUpdate repeats the touch at the last known position.
 */
#include "media/input_manager.h"

#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "foundation/runtime/session.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"

COMPONENT(InputManager)

void InputManager::Initialize() {
  Listen(Input::Get().down, [this](const PointerEvent& event) {
    if (event.finger == 0) TouchEffect(event.position);
  });
  Listen(Input::Get().pointerOutsideWidgets, [this](const PointerEvent& event) { OnWorldPointer(event); });
}

Subscription InputManager::AddListener(Touch touchType, std::function<void(Vec2)> callback) {
  return signals_[touchType].Listen(std::move(callback));
}

void InputManager::Callback(Touch touchType, Vec2 pos) { signals_[touchType].Emit(pos); }

void InputManager::OnWorldPointer(const PointerEvent& event) {
  if (event.finger != 0) return;
  pointerPosition_ = event.position;
  if (event.phase == PointerPhase::Down) {
    isPointerDown_ = isNewTouch_ = true;
    Callback(Touch::M1_Down, pointerPosition_);
  } else if (event.phase != PointerPhase::Move && isPointerDown_) {
    // Any phase other than Down and Move ends the touch. The check of isPointerDown_ prevents an
    // M1_Up without an earlier M1_Down.
    isPointerDown_ = false;
    Callback(Touch::M1_Up, pointerPosition_);
  }
}

void InputManager::OnUpdate(float) {
  // The first update after a press sends nothing, so M1_Press starts one update after M1_Down.
  const bool isFirstFrameOfTouch = std::exchange(isNewTouch_, false);
  if (isPointerDown_ && !isFirstFrameOfTouch) Callback(Touch::M1_Press, pointerPosition_);
}

void InputManager::TouchEffect(Vec2 pos) {
  if (Session::Current().IsLoading) return;
  if (Effect* ripple = EffectManager::Generate(EffectType::TouchEffect)) {
    ripple->Owner().SetParent(EffectManager::Instance()->GetOrAddCanvas());
    ripple->Owner().SetPosition(Canvas::FromScreen(pos));
  }
  SoundManager::ActiveSound(SoundType::UI_Touch);
}
