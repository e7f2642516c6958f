// What calls the player to the pages: the dots on the buttons of the menu.
#include "foundation/time_manager.h"
#include "playerdata/dungeon_data.h"
#include "playerdata/hero_data.h"
#include "playerdata/hero_upgrade.h"
#include "playerdata/relic_data.h"
#include "playerdata/resource_data.h"
#include "playerdata/resource_manager.h"
#include "playerdata/shop_data.h"
#include "playerdata/user_data_manager.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/talent.h"
#include "ui/pages/menu.h"

namespace {
bool Owns(CurrencyType type) { return UserDataManager::UserResourceData.GetCurrency(type) > 0; }

bool Collection() {
  if (UserDataManager::UserHeroData.IsNewHeroCard() || UserDataManager::UserRelicData.IsNewRelic()) return true;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (CanUpgradeHero(hero)) return true;
  return false;
}

bool Dungeon() {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  bool isLit = false;
  for (const StageType type : {StageType::Dungeon_Stone, StageType::Dungeon_Gold, StageType::Dungeon_Ingredient,
                               StageType::Dungeon_Rift, StageType::Dungeon_InfinityTower}) {
    if (!table.IsOpenDungeonCondition(type, 1)) continue;
    const bool hasTicket = Owns(UserResourceManager::GetDungeonCurrencyType(type));
    const bool hasEntry = hasTicket || UserDataManager::GetDungeonAdsCount(type) >= 1;
    if (type == StageType::Dungeon_Rift) {
      // A rift that could be entered speaks for itself: without a stone there is nothing to do, whatever else is open.
      if (hasEntry) isLit = !UserDataManager::UserRiftData.RiftStoneDataDictionary.empty();
    } else if (type == StageType::Dungeon_InfinityTower) {
      isLit |= hasTicket || UserDataManager::UserResourceData.GetCurrency(CurrencyType::Energy) >=
                                GameConfigManager::Instance()->DungeonInfinityTowerEnergy;
    } else {
      isLit |= hasEntry;
    }
  }
  return isLit;
}

bool Shop() {
  const int now = TimeManager::GetCurrentTime(false);
  for (const char* offer :
       {"Hero_Silver_01", "Hero_Gold_01", "Relic_Silver_01", "Relic_Gold_01", "Gem_01", "Energy_01"})
    if (now >= UserDataManager::GetShopRefillTime(offer)) return true;
  for (const CurrencyType ticket : {CurrencyType::HeroTicket_Silver, CurrencyType::HeroTicket_Gold,
                                    CurrencyType::RelicTicket_Silver, CurrencyType::RelicTicket_Gold})
    if (Owns(ticket)) return true;
  UserShopData& shop = UserDataManager::UserShopData;
  const DailyShopData* free = shop.GetDailyShopInfo(1);
  return (free && !free->SoldOut) || !shop.IsSpecialRecruitState || shop.EnableSpecialRecruit();
}

bool Talent() {
  const Table_Talent& table = *Table_Talent::Instance();
  for (const TalentUpgradeType type :
       {TalentUpgradeType::Damage, TalentUpgradeType::HP, TalentUpgradeType::FoodPrice}) {
    const int level = UserDataManager::GetTalentLv(type);
    const TableTalentData* row = table.GetTalentData(level);
    if (row && level < table.GetTalentMaxLevel() &&
        UserDataManager::UserResourceData.CheckCurrencyBalance(row->CurrencyType, row->Currency))
      return true;
  }
  return false;
}
}  // namespace

bool HasMenuNotice(MenuType menuType) {
  switch (menuType) {
    case MenuType::Collection: return Collection();
    case MenuType::Dungeon: return Dungeon();
    case MenuType::Shop: return Shop();
    case MenuType::Talent: return Talent();
    default: return false;
  }
}
