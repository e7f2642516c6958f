#include "tables/table_data_manager.h"

#include <filesystem>

#include "engine/base/data.h"
#include "engine/files/assets.h"

COMPONENT(TableDataManager)

std::function<std::string()> TableDataManager::packFolder;

namespace {
// In its first list, that is: the others hang on it.
bool HasRows(const TableKind& kind, ITable& table) {
  const DataType::Field& list = kind.data().fields.front();
  return list.type().count(static_cast<char*>(kind.rows(table)) + list.offset) > 0;
}
}  // namespace

std::vector<std::unique_ptr<ITable>> TableDataManager::ReadFolder(const std::string& folder, bool* isWhole) {
  std::vector<std::unique_ptr<ITable>> tables;
  if (isWhole) *isWhole = true;
  for (const TableKind& kind : TableKind::All()) {
    const auto file = DataFile::Load(folder + "/" + std::string(kind.name) + ".json");
    ITable& table = *tables.emplace_back(kind.create());
    if (file && file->Root()) ReadData(kind.rows(table), kind.data(), *file->Root(), DataStyle::Asset);
    if (isWhole && !HasRows(kind, table)) *isWhole = false;
  }
  return tables;
}

bool TableDataManager::IsWhole(const std::string& folder) {
  const std::string record = folder + "/GameConfigManager.json";
  if (std::filesystem::exists(record))
    if (const auto file = DataFile::Load(record); !file || !file->Root() || !file->Root()->IsMap()) return false;
  bool isWhole;
  ReadFolder(folder, &isWhole);
  return isWhole;
}

void TableDataManager::Load(std::function<void()> complete) {
  const std::string pack = packFolder ? packFolder() : "";
  bool isWhole = false;
  if (!pack.empty()) tables_ = ReadFolder(pack, &isWhole);
  if (!isWhole) tables_ = ReadFolder(AssetPath("tables"));  // also when the pack's files have gone meanwhile
  for (const auto& table : tables_) table->Initialize();
  IsInitialize = true;
  SceneSingleton::Load(std::move(complete));
}
