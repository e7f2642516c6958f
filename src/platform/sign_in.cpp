#include "platform/sign_in.h"

#include "foundation/runtime/time_manager.h"

COMPONENT(GooglePlayGame)
COMPONENT(PlatformLoginManager)

void LaterAnswer::operator()(const Component& owner, Callback callback) const {
  if (ask) return ask(std::move(callback));
  TimeManager::Instance()->DelayAction(owner, 0, [callback = std::move(callback)] { callback(0); });
}
