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

std::function<std::string()> TableDataManager::packFolder;

namespace {
// In its first list, that is: the others hang on it.
bool HasRows(const TableKind& kind, ITable& table) {
  const DataType::Field& list = kind.data().fields.front();
  return list.type().count(static_cast<char*>(kind.rows(table)) + list.offset) > 0;
}

// The first list that has rows in ours and none in theirs, or "".
std::string FindEmpty(const TableKind& kind, ITable& ours, ITable& theirs) {
  const auto count = [&](const DataType::Field& list, ITable& table) {
    return list.type().count(static_cast<char*>(kind.rows(table)) + list.offset);
  };
  for (const DataType::Field& list : kind.data().fields)
    if (count(list, ours) > 0 && count(list, theirs) == 0)
      return std::string(kind.name) + " " + std::string(list.name) + " is empty";
  return "";
}

// Looks for rows of ours that they lack, by the fields that a save or another row names them by.
class Lost {
 public:
  Lost(const TableDataManager::Tables& ours, const TableDataManager::Tables& theirs) : ours_(ours), theirs_(theirs) {}

  template <class Table, class Row, class... Fields>
  Lost& In(std::vector<Row> Table::*rows, Fields Row::*... key) {
    const auto keyOf = [&](const Row& row) {
      return (fmt::format(" {} {}", NameOf(row, key), Describe(row.*key)) + ...);
    };
    std::set<std::string> known;
    for (const Row& row : Of<Table>(theirs_).*rows) known.insert(keyOf(row));
    for (const Row& row : Of<Table>(ours_).*rows)
      if (first.empty() && !known.contains(keyOf(row)))
        first = fmt::format("{} {} lacks{}, which players may need", TypeName<Table>(), NameOf(Of<Table>(ours_), rows),
                            keyOf(row));
    return *this;
  }
  std::string first;

 private:
  template <class Record, class Field>
  static std::string_view NameOf(const Record& record, Field Record::*field) {
    const auto at = reinterpret_cast<const char*>(&(record.*field)) - reinterpret_cast<const char*>(&record);
    return std::ranges::find(DataTypeOf<Record>().fields, size_t(at), &DataType::Field::offset)->name;
  }
  template <class T>
  static std::string Describe(const T& value) {
    if constexpr (NamedEnum<T>)
      return Name(value);
    else
      return WriteText(value);
  }
  template <class Table>
  static const Table& Of(const TableDataManager::Tables& tables) {
    const auto isIt = [](const auto& table) { return dynamic_cast<const Table*>(table.get()) != nullptr; };
    return static_cast<const Table&>(**std::ranges::find_if(tables, isIt));
  }
  const TableDataManager::Tables &ours_, &theirs_;
};
}  // namespace

std::string TableDataManager::FindMissingRow(const Tables& ours, const Tables& theirs) {
  using Facility = TableRestaurantFacilityData;
  using Dungeon = TableDungeonData;
  return Lost(ours, theirs)
      // what is owned
      .In(&Table_Character::CharacterData, &CharacterData::CharacterType)
      .In(&Table_Skill::SkillData, &SkillData::CharacterType, &SkillData::Step)
      .In(&Table_Relic::RelicInfo, &TableRelicItemData::ID)
      .In(&Table_Relic::RelicSlot, &TableRelicSlotData::SlotNo)
      .In(&Table_Food::FoodData, &TableFoodData::FoodID)  // dishes, and the recipes with their numbers
      .In(&Table_Food::IngredientData, &TableIngredientData::IngredientID)
      .In(&Table_Restaurant::Restaurant_FirePit, &Facility::Chapter, &Facility::FacilityNo, &Facility::Lv)
      .In(&Table_Restaurant::Restaurant_Table, &Facility::Chapter, &Facility::FacilityNo, &Facility::Lv)
      .In(&Table_Profile::ProfileData, &TableProfileData::ProfileID)
      .In(&Table_Profile::Frame, &TableProfileDecorateData::ProfileID, &TableProfileDecorateData::Index)
      .In(&Table_Profile::Name, &TableProfileDecorateData::ProfileID, &TableProfileDecorateData::Index)
      // what was bought, and waits to be handed out
      .In(&Table_Shop::ShopKeyData, &TableShopKeyData::Key, &TableShopKeyData::ShopID)
      .In(&Table_Shop::ShopPackageData, &TableShopPackageData::ShopID)
      .In(&Table_Shop::ShopPriceData, &TableShopPriceData::ShopID)
      .In(&Table_Shop::GotchaRatio, &TableGotchaRatio::RewardType)
      // how far somebody has come, and what he gets for that
      .In(&Table_Level::Level, &TableLevelData::Level)
      .In(&Table_Level::LevelReward, &TableLevelRewardData::Level)
      .In(&Table_Quest::DailyAttendance, &TableDailyAttendance::Day)
      .In(&Table_Talent::TalentData, &TableTalentData::Level)
      .In(&Table_Talent::TalentRewardData, &TableTalentRewardData::Step)
      .In(&Table_Character::CharacterUpgradeData, &CharacterUpgradeData::Tier, &CharacterUpgradeData::Level)
      .In(&Table_Character::CharacterAwakeData, &CharacterAwakeData::Tier, &CharacterAwakeData::Level)
      .In(&Table_Character::CharacterUpgradeDamageData, &CharacterUpgradeDamageData::Tier)
      .In(&Table_Character::CharacterInfusionData, &CharacterInfusionData::Tier)
      .In(&Table_Character::CharacterAwakeAbilityData, &CharacterAwakeAbilityData::CharacterType,
          &CharacterAwakeAbilityData::Lv)
      .In(&Table_Relic::RelicUpgrade, &TableRelicUpgradeData::Tier, &TableRelicUpgradeData::Lv)
      .In(&Table_InGameStage::StageInfo, &InGameStageInfoData::Chapter, &InGameStageInfoData::StageNo)
      .In(&Table_Dungeon::DungeonData_Gold, &Dungeon::Level)
      .In(&Table_Dungeon::DungeonData_Ingredient, &Dungeon::Level)
      .In(&Table_Dungeon::DungeonData_Stone, &Dungeon::Level)
      .In(&Table_Dungeon::DungeonData_Rift, &Dungeon::Level)
      .In(&Table_Dungeon::DungeonData_InfinityTower, &Dungeon::Level)
      .In(&Table_Dungeon::DungeonData_TowerReward, &TableDungeonData_TowerReward::No)
      // what the game asks for by name
      .In(&Table_Dungeon::DungeonData_Variable, &TableDungeonData_Variable::Variable)
      .first;
}

TableDataManager::Tables TableDataManager::ReadFolder(const std::string& folder, bool* isWhole) {
  Tables tables;
  if (isWhole) *isWhole = true;
  for (const TableKind& kind : TableKind::All()) {
    const auto file = DataFile::Load(folder + "/" + std::string(kind.name) + ".json");
    ITable& table = *tables.emplace_back(kind.create());
    if (file && file->Root()) ReadData(kind.rows(table), kind.data(), *file->Root(), DataStyle::Asset);
    if (isWhole && !HasRows(kind, table)) *isWhole = false;
  }
  return tables;
}

std::string TableDataManager::FindError(const std::string& folder, const std::string& played) {
  if (const std::string record = folder + "/GameConfigManager.json"; std::filesystem::exists(record))
    if (const auto file = DataFile::Load(record); !file || !file->Root() || !file->Root()->IsMap())
      return "the tuning record can't be read";
  bool isWhole;
  const Tables theirs = ReadFolder(folder, &isWhole);
  if (!isWhole) return "it is not complete";
  const Tables ours = ReadFolder(played.empty() ? AssetPath("tables") : played);
  for (size_t i = 0; i < ours.size(); ++i)
    if (const std::string fault = FindEmpty(TableKind::All()[i], *ours[i], *theirs[i]); !fault.empty()) return fault;
  return FindMissingRow(ours, theirs);
}

void TableDataManager::Load() {
  const std::string pack = packFolder ? packFolder() : "";
  bool isWhole = false;
  if (!pack.empty()) tables_ = ReadFolder(pack, &isWhole);
  if (!isWhole) tables_ = ReadFolder(AssetPath("tables"));  // also when the pack's files have gone meanwhile
  for (const auto& table : tables_) table->Initialize();
  IsInitialize = true;
  SceneSingleton::Load();
}
