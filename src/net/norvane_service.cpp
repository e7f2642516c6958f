#include "net/norvane_service.h"

#include "foundation/time_manager.h"

COMPONENT(NorvaneService)

void NorvaneService::RequestInitGameInfo(bool, std::function<void(const NorvaneInitCheckInfo*)> result, int) {
  if (check) return check(std::move(result));
  TimeManager::Instance()->DelayAction(*this, 0, [result = std::move(result)] { result(nullptr); });
}
