// What tables answer by looking at the player.
#include "playerdata/hero_data.h"
#include "playerdata/user_data_manager.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/relic.h"
#include "tables/restaurant.h"
#include "tables/talent.h"

// Compares the chapter first and the stage only within the same chapter. With an unlock at chapter
// 3, stage 5, a player at 3-4 is refused, while one at 4-1 passes. A level without a row in the
// table counts as closed.
bool Table_Dungeon::IsOpenDungeonCondition(StageType dungeonType, int lv) const {
  const TableDungeonData* row = GetTableDungeonData(dungeonType, lv);
  if (!row) return false;
  const int chapter = UserDataManager::Chapter();
  return chapter > row->UnlockChapterNo ||
         (chapter == row->UnlockChapterNo && UserDataManager::StageNo() >= row->UnlockStageNo);
}
// Adds to the story condition that the player's own level in this dungeon has reached `lv`, so
// levels open one after another.
bool Table_Dungeon::IsOpenDungen(StageType dungeonType, int lv) const {
  return IsOpenDungeonCondition(dungeonType, lv) && UserDataManager::GetDungeonLv(dungeonType) >= lv;
}

int Table_Talent::GetTalentMaxLevel() const { return GetTalentMaxLevel(UserDataManager::Level()); }

BigInteger TableTalentData::GetCurrencyValue(TalentUpgradeType upgradeType) const {
  // Only the Damage upgrade of level 0 is a gift, and only until its tutorial is cleared.
  const bool isGift = upgradeType == TalentUpgradeType::Damage && Level == 0 &&
                      !UserDataManager::IsClearTutorial(TutorialType::Tutorial_Talent);
  return isGift ? BigInteger() : Currency;
}

bool CharacterUpgradeData::IsFreeUpgrade(CharacterType characterType) const {
  // The card level ends the offer after the first upgrade, even if the tutorial isn't cleared yet.
  return characterType == CharacterType::Knight &&
         !UserDataManager::IsClearTutorial(TutorialType::Tutorial_UpgradeHero) &&
         UserDataManager::UserHeroData.GetHeroCardLevel(characterType) == 1;
}

bool Table_Relic::IsUnlockRelicSlot(int slotNo) const {
  // A slot without an entry in `slots_` stays locked at any player level.
  const int* level = slots_.Find(slotNo);
  return level && UserDataManager::Level() >= *level;
}

// ---- the selected chapter's restaurant ----

bool TableRestaurantFacilityData::IsEnableUpgrade() const {
  // An `UnlockStage` below 1 means that no stage is required.
  return UnlockStage < 1 || UserDataManager::IsClearStage(Chapter, UnlockStage);
}
const std::vector<CurrencyType>& Table_Food::GetCookableFoodIDList() const {
  return GetCookableFoodIDList(UserDataManager::SelectedChapterNo());
}
const std::vector<CurrencyType>& Table_Food::GetIngredientIDList() const {
  return GetIngredientIDList(UserDataManager::SelectedChapterNo());
}
const TableRestaurantFacilityData* Table_Restaurant::GetFacilityData(FacilityType facilityType, int facilityNo,
                                                                     int lv) const {
  return GetFacilityData(UserDataManager::SelectedChapterNo(), facilityType, facilityNo, lv);
}
int Table_Restaurant::GetFacilityMaxLevel(FacilityType facilityType, int facilityNo) const {
  return GetFacilityMaxLevel(UserDataManager::SelectedChapterNo(), facilityType, facilityNo);
}
