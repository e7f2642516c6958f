// Sends touches of the first finger to the battle board and the restaurant's floor. A touch that begins on a widget
// isn't sent. Every touch shows a ripple and clicks, wherever it is.
//
//   pressed_ = InputManager::Instance()->AddListener(InputManager::Touch::M1_Down, [this](Vec2 pixel) { ... });
//
// Positions are pixels of the screen, from the lower left. Camera::ScreenToWorld converts them.
#pragma once

#include <functional>
#include <map>

#include "engine/base/geometry.h"
#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"

struct PointerEvent;

class InputManager : public SceneSingleton<InputManager> {
 public:
  enum class Touch { M1_Up, M1_Down, M1_Press };  // lifted, put down, held; M1_Press is sent every frame

  void Initialize() override;

  // The callback is called as long as the subscription exists.
  [[nodiscard]] Subscription AddListener(Touch touchType, std::function<void(Vec2 pixel)> callback);
  void Callback(Touch touchType, Vec2 pos);  // also called for lessons and automatic taps
  void TouchEffect(Vec2 pos);

 protected:
  void Frame(float seconds) override;

 private:
  void OnPointer(const PointerEvent& event);
  std::map<Touch, Signal<Vec2>> signals_;
  bool isDown_ = false, isNew_ = false;
  Vec2 position_;
};
