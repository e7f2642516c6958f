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
  Listen(Input::Get().worldPointer, [this](const PointerEvent& event) { OnPointer(event); });
}

Subscription InputManager::AddListener(Touch touchType, std::function<void(Vec2)> callback) {
  return signals_[touchType].Listen(std::move(callback));
}

void InputManager::Callback(Touch touchType, Vec2 pos) { signals_[touchType].Emit(pos); }

void InputManager::OnPointer(const PointerEvent& event) {
  if (event.finger != 0) return;
  position_ = event.position;
  if (event.phase == PointerPhase::Down) {
    isDown_ = isNewTouch_ = true;
    Callback(Touch::M1_Down, position_);
  } else if (event.phase != PointerPhase::Move && isDown_) {
    isDown_ = false;
    Callback(Touch::M1_Up, position_);
  }
}

void InputManager::Frame(float) {
  const bool isFirstFrameOfTouch = std::exchange(isNewTouch_, false);
  if (isDown_ && !isFirstFrameOfTouch) Callback(Touch::M1_Press, position_);
}

void InputManager::TouchEffect(Vec2 pos) {
  if (Session::Current().IsLoading) return;
  if (Effect* ripple = EffectManager::Generate(EffectType::TouchEffect)) {
    ripple->Owner().SetParent(EffectManager::Instance()->GetOrAddCanvas());
    ripple->Owner().SetPosition(Canvas::FromScreen(pos));
  }
  SoundManager::ActiveSound(SoundType::UI_Touch);
}
