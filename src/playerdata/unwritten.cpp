// Stands in for what is being written: each of these gives way to the real operation as soon as that is there. Delete
// the lines of what is done, and this file with the last of them.
#include "playerdata/shop_data.h"

#define UNWRITTEN [[gnu::weak]]

UNWRITTEN void UserShopData::Initialize() {}
UNWRITTEN void UserShopData::AfterLoad() {}
UNWRITTEN void UserShopData::ResetDailyShopInfo() {}
UNWRITTEN void UserShopData::ResetDailyShopCount() {}
UNWRITTEN void UserShopData::ResetDungeonPackagePopup() {}
UNWRITTEN void UserShopData::RefillPackageCount(const std::string&) {}
UNWRITTEN void UserShopData::ClearPackage(const std::string&) {}
UNWRITTEN void UserShopData::SetSpecialRecruitState(bool) {}
UNWRITTEN void UserShopData::SetTimeOverCrystalJar() {}
