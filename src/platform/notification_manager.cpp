#include "platform/notification_manager.h"

#include "playerdata/owned/option_data.h"
#include "playerdata/owned/user_data_manager.h"

COMPONENT(NotificationManager)

int NotificationManager::CheckPermissionStatus() {
  UserDataManager::UserOptionData.SetNotiPermission(true);
  return 1;
}
