// Stands in for what is being written: each of these gives way to the real operation as soon as that is there. Delete
// the lines of what is done, and this file with the last of them.
#include "playerdata/hero_data.h"
#include "playerdata/mail_data.h"
#include "playerdata/profile_data.h"
#include "playerdata/quest_data.h"
#include "playerdata/quest_manager.h"
#include "playerdata/relic_data.h"
#include "playerdata/resource_data.h"
#include "playerdata/resource_manager.h"
#include "playerdata/restaurant_data.h"
#include "playerdata/shop_data.h"
#include "playerdata/stat_data.h"
#include "tables/relic.h"

#define UNWRITTEN [[gnu::weak]]

UNWRITTEN void UserResourceData::Initialize() {}
UNWRITTEN void UserResourceData::AddCurrency(CurrencyType type, const BigInteger& amount) {
  CurrencyDictionary[type] += amount;
  Save(false);
}
UNWRITTEN BigInteger UserResourceData::GetCurrency(CurrencyType type) const { return CurrencyDictionary[type]; }
UNWRITTEN bool UserResourceData::IsObtainCurrency(CurrencyType type) const { return CurrencyDictionary.contains(type); }
UNWRITTEN void UserResourceData::ChangeStoneType() {}
UNWRITTEN void UserResourceManager::OnReward(const RewardLists&, const std::string&, Vec2) {}
UNWRITTEN void UserStatData::AdddPlayDay() {}
UNWRITTEN void UserRestaurantData::Initialize() {}
UNWRITTEN void UserRestaurantData::AfterLoad() {}
UNWRITTEN void UserRestaurantData::SetLastManageTime() {}
UNWRITTEN bool UserRestaurantData::IsRestaurantSpeedUp() const { return false; }
UNWRITTEN void UserHeroData::Initialize() {}
UNWRITTEN void UserHeroData::AfterLoad() {}
UNWRITTEN int UserHeroData::GetHeroCardLevel(CharacterType) const { return 0; }
UNWRITTEN void UserProfileData::AfterLoad() {}
UNWRITTEN void UserShopData::Initialize() {}
UNWRITTEN void UserShopData::AfterLoad() {}
UNWRITTEN void UserShopData::ResetDailyShopInfo() {}
UNWRITTEN void UserShopData::ResetDailyShopCount() {}
UNWRITTEN void UserShopData::ResetDungeonPackagePopup() {}
UNWRITTEN void UserShopData::RefillPackageCount(const std::string&) {}
UNWRITTEN void UserShopData::ClearPackage(const std::string&) {}
UNWRITTEN void UserShopData::SetSpecialRecruitState(bool) {}
UNWRITTEN void UserShopData::SetTimeOverCrystalJar() {}
UNWRITTEN void UserMailData::Initialize() {}
UNWRITTEN void UserMailData::AfterLoad() {}
UNWRITTEN void UserMailData::AddLocalRewardInfo(const LocalMailRewardInfo&, int) {}
UNWRITTEN void UserMailData::SetLastRewardMailTime(int) {}
UNWRITTEN void UserAchievementData::Initialize() {}
UNWRITTEN void UserAchievementData::AfterLoad() {}
UNWRITTEN void UserAttendanceData::AddAttendanceDay() {}
UNWRITTEN int UserAttendanceData::CurrentAttendanceDay() const { return 0; }
UNWRITTEN void QuestManager::SendUserEventAction(UserEventType, const BigInteger&) {}
UNWRITTEN void UserRelicData::Initialize() {}
UNWRITTEN void UserRelicData::AfterLoad() {}
UNWRITTEN int UserRelicInfo::ID() const { return Table_Relic::ConvertID(RealID, Tier); }
