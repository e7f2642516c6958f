// Sends touches to the battle's board and to the restaurant. Only touches of the first finger are sent, and only if
// they don't begin on a widget. Every touch plays a sound and shows a ripple.
//
//   auto& inputManager = *InputManager::Instance();
//   pressSubscription_ = inputManager.AddListener(InputManager::Touch::M1_Down, [this](Vec2 pixel) { ... });
//
// Positions are in pixels from the lower left corner of the screen. Camera::ScreenToWorld converts them.
#pragma once

#include <functional>
#include <map>

#include "engine/base/geometry.h"
#include "engine/base/signal.h"
#include "foundation/runtime/singleton.h"

struct PointerEvent;

class InputManager : public SceneSingleton<InputManager> {
 public:
  enum class Touch { M1_Up, M1_Down, M1_Press };  // M1_Press is sent in each frame while the finger is down

  void Initialize() override;

  // Calls `callback` for each touch of this type, until the returned Subscription is destroyed.
  [[nodiscard]] Subscription AddListener(Touch touchType, std::function<void(Vec2 pixel)> callback);
  // Sends a touch to the listeners. Tutorials and automatic taps call this function, too.
  void Callback(Touch touchType, Vec2 pos);
  void TouchEffect(Vec2 pos);  // shows the ripple and plays the sound

 protected:
  void OnUpdate(float seconds) override;

 private:
  void OnWorldPointer(const PointerEvent& event);
  std::map<Touch, Signal<Vec2>> signals_;
  bool isPointerDown_ = false, isNewTouch_ = false;
  Vec2 pointerPosition_;
};
