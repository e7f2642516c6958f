/*
 * Stores the end time, which is the current UTC time plus the configured duration, before it tells
 * the schedule manager to activate the speed-up.
 */
#include "playerdata/rules/speed_up.h"

#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "tables/game_config_manager.h"

void SpeedUpRestaurant() {
  const int utcNow = TimeManager::GetCurrentTime(inUtc);
  UserDataManager::SetRestaurantSpeedUpEndTime(utcNow + GameConfigManager::Instance()->RestaurantSpeedUpTime);
  UserScheduleManager::ActiveRestaurantSpeedUp();
}
