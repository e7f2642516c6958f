/*
 * Loads all registered tables from a folder of JSON files, and checks whether a new set of tables
 * can replace an old one. Load takes the pack if it is complete and otherwise the built-in tables,
 * never a mixture, and initializes the tables after this choice. FindErrorInNewTables reads both
 * sets without initializing them and compares the permanent keys of their rows. An empty text as
 * its result means that it found no error.
 */
#include "tables/table_data_manager.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "tables/key_rules.h"

COMPONENT(TableDataManager)

std::function<std::string()> TableDataManager::getPackFolder;

namespace {
void* GetRows(const TableKind& tableKind, const DataType::Field& list, ITable& table) {
  // The offset counts from the object that getData returns. The address of the ITable base may
  // differ from it, so it can't be used here.
  return static_cast<char*>(tableKind.getData(table)) + list.offset;
}

// Whether the first list of the table has rows. The other lists are useless without the first one.
bool HasRows(const TableKind& tableKind, ITable& table) {
  const DataType::Field& list = tableKind.getDataType().fields.front();
  return list.type().count(GetRows(tableKind, list, table)) > 0;
}

// Returns the value as JSON. If its type is an enumeration, returns the name of the value instead of its number.
std::string DescribeValue(const void* value, const DataType& type) {
  DataWriter writer;
  WriteData(value, type, writer);
  const std::string json = writer.TakeJson();
  // Values of an enumeration are written as numbers, so std::stoll can read them back. A number
  // without a name is returned as it is.
  const std::string_view name = type.names ? type.names->FindName(std::stoll(json)) : "";
  return name.empty() ? json : std::string(name);
}

bool IsPermanentKey(std::string_view table, std::string_view list, std::string_view field) {
  return std::ranges::any_of(KeyRule::All(), [&](const KeyRule& rule) {
    return rule.removal == KeyRule::Permanent && rule.table == table && rule.list == list &&
           std::ranges::find(rule.keys, field) != rule.keys.end();
  });
}

// Returns the permanent keys of each row, such as " Chapter 1 StageNo 3". They are "" if the list has none.
std::vector<std::string> DescribePermanentKeys(const TableKind& tableKind, const DataType::Field& list, ITable& table) {
  void* rows = GetRows(tableKind, list, table);
  // Starts with one empty text for each row, so the size is the number of rows even if the list
  // has no permanent keys.
  std::vector<std::string> keys(list.type().count(rows));
  // Adds the keys field by field in the order of the declaration. Old and new rows therefore
  // describe equal keys with equal texts, which can be compared.
  for (const DataType::Field& field : list.type().element().fields)
    if (IsPermanentKey(tableKind.name, list.name, field.name))
      for (size_t i = 0; i < keys.size(); ++i) {
        const char* row = static_cast<char*>(list.type().at(rows, i));
        keys[i] += fmt::format(" {} {}", field.name, DescribeValue(row + field.offset, field.type()));
      }
  return keys;
}
}  // namespace

std::string TableDataManager::GetMissingRowError(const Tables& oldTables, const Tables& newTables) {
  for (size_t i = 0; i < oldTables.size(); ++i) {
    // ReadFolder creates the tables in the order of TableKind::All(), so the same index means the
    // same kind in both sets.
    const TableKind& kind = TableKind::All()[i];
    for (const DataType::Field& list : kind.getDataType().fields) {
      const std::vector<std::string> oldKeys = DescribePermanentKeys(kind, list, *oldTables[i]),
                                     newKeys = DescribePermanentKeys(kind, list, *newTables[i]);
      // Without permanent keys, all texts are empty and one new row is enough to match them. This
      // line also reports such a list if it has lost all its rows.
      if (newKeys.empty() && !oldKeys.empty()) return fmt::format("{} {} is empty", kind.name, list.name);
      // The set contains views into newKeys, so newKeys must not change while the set is in use.
      const std::set<std::string_view> sortedNewKeys(newKeys.begin(), newKeys.end());
      for (const std::string& key : oldKeys)
        if (!sortedNewKeys.contains(key))
          return fmt::format("{} {} lacks{}, which players may need", kind.name, list.name, key);
    }
  }
  return "";
}

TableDataManager::Tables TableDataManager::ReadFolder(const std::string& folder, bool* areTablesComplete) {
  Tables tables;
  if (areTablesComplete) *areTablesComplete = true;
  for (const TableKind& kind : TableKind::All()) {
    const auto file = DataFile::Load(folder + "/" + std::string(kind.name) + ".json");
    // Adds the table even if its file is missing or unreadable. Otherwise, the later tables would
    // move to wrong indexes.
    ITable& table = *tables.emplace_back(kind.create());
    if (file && file->Root()) ReadData(kind.getData(table), kind.getDataType(), *file->Root(), DataSource::Asset);
    if (areTablesComplete && !HasRows(kind, table)) *areTablesComplete = false;
  }
  return tables;
}

std::string TableDataManager::FindErrorInNewTables(const std::string& folder, const std::string& oldFolder) {
  // The pack may lack this file, but if the file exists, it must contain a map.
  if (const std::string configFile = folder + "/GameConfigManager.json"; std::filesystem::exists(configFile))
    if (const auto file = DataFile::Load(configFile); !file || !file->Root() || !file->Root()->IsMap())
      return "GameConfigManager.json can't be read";
  bool areTablesComplete;
  // Reading doesn't call Initialize, so Instance() still returns the tables that the game is
  // using.
  const Tables newTables = ReadFolder(folder, &areTablesComplete);
  if (!areTablesComplete) return "a table is missing or empty";
  const Tables oldTables = ReadFolder(oldFolder.empty() ? AssetPath("tables") : oldFolder);
  return GetMissingRowError(oldTables, newTables);
}

void TableDataManager::Load() {
  const std::string packFolder = getPackFolder ? getPackFolder() : "";
  bool areTablesComplete = false;
  if (!packFolder.empty()) tables_ = ReadFolder(packFolder, &areTablesComplete);
  // Uses the built-in tables if there is no pack, or if files of the pack are missing.
  if (!areTablesComplete) tables_ = ReadFolder(AssetPath("tables"));
  // All tables are filled before the first one is initialized. A rejected pack never gets here, so
  // its tables don't become the Instance.
  for (const auto& table : tables_) table->Initialize();
  IsInitialize = true;
  SceneSingleton::Load();
}
