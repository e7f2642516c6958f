#include "tables/table_data_manager.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/profile.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "tables/restaurant.h"
#include "tables/shop.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "tables/talent.h"

COMPONENT(TableDataManager)

std::function<std::string()> TableDataManager::getPackFolder;

namespace {
// Whether the first list of the table has rows. The other lists are useless without the first one.
bool HasRows(const TableKind& tableKind, ITable& table) {
  const DataType::Field& list = tableKind.getDataType().fields.front();
  return list.type().count(static_cast<char*>(tableKind.getData(table)) + list.offset) > 0;
}

// Compares the lists of two tables. Returns an error if a list has rows in `oldTable` but is empty in `newTable`.
// Otherwise returns "".
std::string GetEmptiedListError(const TableKind& tableKind, ITable& oldTable, ITable& newTable) {
  const auto getRowCount = [&](const DataType::Field& listField, ITable& table) {
    return listField.type().count(static_cast<char*>(tableKind.getData(table)) + listField.offset);
  };
  for (const DataType::Field& listField : tableKind.getDataType().fields)
    if (getRowCount(listField, newTable) == 0 && getRowCount(listField, oldTable) > 0)
      return std::string(tableKind.name) + " " + std::string(listField.name) + " is empty";
  return "";
}

// Finds rows that exist in the old tables, but not in the new tables. Compares only the keys of the rows.
class MissingRowFinder {
 public:
  MissingRowFinder(const TableDataManager::Tables& oldTables, const TableDataManager::Tables& newTables)
      : oldTables_(oldTables), newTables_(newTables) {}

  // Finds rows that the list `rows` contains in the old table, but not in the new table. `key` contains the fields that
  // together identify a row.
  template <class Table, class Row, class... Fields>
  MissingRowFinder& Check(std::vector<Row> Table::*rows, Fields Row::*... key) {
    const auto describeKey = [&](const Row& row) {
      return (fmt::format(" {} {}", NameOf(row, key), Describe(row.*key)) + ...);
    };
    std::set<std::string> newKeys;
    for (const Row& row : TableOf<Table>(newTables_).*rows) newKeys.insert(describeKey(row));
    for (const Row& row : TableOf<Table>(oldTables_).*rows)
      if (firstMissing.empty() && !newKeys.contains(describeKey(row)))
        firstMissing = fmt::format("{} {} lacks{}, which players may need", TypeName<Table>(),
                                   NameOf(TableOf<Table>(oldTables_), rows), describeKey(row));
    return *this;
  }
  std::string firstMissing;

 private:
  template <class Record, class Field>
  static std::string_view NameOf(const Record& record, Field Record::*field) {
    const auto offset = reinterpret_cast<const char*>(&(record.*field)) - reinterpret_cast<const char*>(&record);
    return std::ranges::find(DataTypeOf<Record>().fields, size_t(offset), &DataType::Field::offset)->name;
  }
  template <class T>
  static std::string Describe(const T& value) {
    if constexpr (NamedEnum<T>)
      return Name(value);
    else
      return ToJson(value);
  }
  template <class Table>
  static const Table& TableOf(const TableDataManager::Tables& tables) {
    const auto hasThisType = [](const auto& table) { return dynamic_cast<const Table*>(table.get()) != nullptr; };
    return static_cast<const Table&>(**std::ranges::find_if(tables, hasThisType));
  }
  const TableDataManager::Tables &oldTables_, &newTables_;
};
}  // namespace

std::string TableDataManager::GetMissingRowError(const Tables& oldTables, const Tables& newTables) {
  using Facility = TableRestaurantFacilityData;
  using Dungeon = TableDungeonData;
  return MissingRowFinder(oldTables, newTables)
      // ---- items that players may own ----
      .Check(&Table_Character::CharacterData, &CharacterData::CharacterType)
      .Check(&Table_Skill::SkillData, &SkillData::CharacterType, &SkillData::Step)
      .Check(&Table_Relic::RelicInfo, &TableRelicItemData::ID)
      .Check(&Table_Relic::RelicSlot, &TableRelicSlotData::SlotNo)
      .Check(&Table_Food::FoodData, &TableFoodData::FoodID)  // dishes, whose numbers the recipes share
      .Check(&Table_Food::IngredientData, &TableIngredientData::IngredientID)
      .Check(&Table_Restaurant::Restaurant_FirePit, &Facility::Chapter, &Facility::FacilityNo, &Facility::Lv)
      .Check(&Table_Restaurant::Restaurant_Table, &Facility::Chapter, &Facility::FacilityNo, &Facility::Lv)
      .Check(&Table_Profile::ProfileData, &TableProfileData::ProfileID)
      .Check(&Table_Profile::Frame, &TableProfileDecorateData::ProfileID, &TableProfileDecorateData::Index)
      .Check(&Table_Profile::Name, &TableProfileDecorateData::ProfileID, &TableProfileDecorateData::Index)
      // ---- products that players may have bought ----
      .Check(&Table_Shop::ShopKeyData, &TableShopKeyData::Key, &TableShopKeyData::ShopID)
      .Check(&Table_Shop::ShopPackageData, &TableShopPackageData::ShopID)
      .Check(&Table_Shop::ShopPriceData, &TableShopPriceData::ShopID)
      .Check(&Table_Shop::GotchaRatio, &TableGotchaRatio::RewardType)
      // ---- levels and stages that players may have reached ----
      .Check(&Table_Level::Level, &TableLevelData::Level)
      .Check(&Table_Level::LevelReward, &TableLevelRewardData::Level)
      .Check(&Table_Quest::DailyAttendance, &TableDailyAttendance::Day)
      .Check(&Table_Talent::TalentData, &TableTalentData::Level)
      .Check(&Table_Talent::TalentRewardData, &TableTalentRewardData::Step)
      .Check(&Table_Character::CharacterUpgradeData, &CharacterUpgradeData::Tier, &CharacterUpgradeData::Level)
      .Check(&Table_Character::CharacterAwakeData, &CharacterAwakeData::Tier, &CharacterAwakeData::Level)
      .Check(&Table_Character::CharacterUpgradeDamageData, &CharacterUpgradeDamageData::Tier)
      .Check(&Table_Character::CharacterInfusionData, &CharacterInfusionData::Tier)
      .Check(&Table_Character::CharacterAwakeAbilityData, &CharacterAwakeAbilityData::CharacterType,
             &CharacterAwakeAbilityData::Lv)
      .Check(&Table_Relic::RelicUpgrade, &TableRelicUpgradeData::Tier, &TableRelicUpgradeData::Lv)
      .Check(&Table_InGameStage::StageInfo, &InGameStageInfoData::Chapter, &InGameStageInfoData::StageNo)
      .Check(&Table_Dungeon::DungeonData_Gold, &Dungeon::Level)
      .Check(&Table_Dungeon::DungeonData_Ingredient, &Dungeon::Level)
      .Check(&Table_Dungeon::DungeonData_Stone, &Dungeon::Level)
      .Check(&Table_Dungeon::DungeonData_Rift, &Dungeon::Level)
      .Check(&Table_Dungeon::DungeonData_InfinityTower, &Dungeon::Level)
      .Check(&Table_Dungeon::DungeonData_TowerReward, &TableDungeonData_TowerReward::No)
      // ---- settings that the code finds by name ----
      .Check(&Table_Dungeon::DungeonData_Variable, &TableDungeonData_Variable::Variable)
      .firstMissing;
}

TableDataManager::Tables TableDataManager::ReadFolder(const std::string& folder, bool* areTablesComplete) {
  Tables tables;
  if (areTablesComplete) *areTablesComplete = true;
  for (const TableKind& kind : TableKind::All()) {
    const auto file = DataFile::Load(folder + "/" + std::string(kind.name) + ".json");
    ITable& table = *tables.emplace_back(kind.create());
    if (file && file->Root()) ReadData(kind.getData(table), kind.getDataType(), *file->Root(), DataSource::Asset);
    if (areTablesComplete && !HasRows(kind, table)) *areTablesComplete = false;
  }
  return tables;
}

std::string TableDataManager::FindErrorInNewTables(const std::string& folder, const std::string& oldFolder) {
  if (const std::string configFile = folder + "/GameConfigManager.json"; std::filesystem::exists(configFile))
    if (const auto file = DataFile::Load(configFile); !file || !file->Root() || !file->Root()->IsMap())
      return "GameConfigManager.json can't be read";
  bool areTablesComplete;
  const Tables newTables = ReadFolder(folder, &areTablesComplete);
  if (!areTablesComplete) return "a table is missing or empty";
  const Tables oldTables = ReadFolder(oldFolder.empty() ? AssetPath("tables") : oldFolder);
  for (size_t i = 0; i < oldTables.size(); ++i)
    if (const std::string error = GetEmptiedListError(TableKind::All()[i], *oldTables[i], *newTables[i]);
        !error.empty())
      return error;
  return GetMissingRowError(oldTables, newTables);
}

void TableDataManager::Load() {
  const std::string packFolder = getPackFolder ? getPackFolder() : "";
  bool areTablesComplete = false;
  if (!packFolder.empty()) tables_ = ReadFolder(packFolder, &areTablesComplete);
  // Uses the built-in tables if there is no pack, or if files of the pack are missing.
  if (!areTablesComplete) tables_ = ReadFolder(AssetPath("tables"));
  for (const auto& table : tables_) table->Initialize();
  IsInitialize = true;
  SceneSingleton::Load();
}
