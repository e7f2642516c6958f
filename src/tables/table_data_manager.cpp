#include "tables/table_data_manager.h"

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"

COMPONENT(TableDataManager)

std::function<std::string()> TableDataManager::packFolder;

std::vector<std::unique_ptr<ITable>> TableDataManager::ReadFolder(const std::string& folder, bool* isWhole) {
  std::vector<std::unique_ptr<ITable>> tables;
  if (isWhole) *isWhole = true;
  for (const TableKind& kind : TableKind::All()) {
    const auto file = DataFile::Load(folder + "/" + std::string(kind.name) + ".json");
    ITable& table = *tables.emplace_back(kind.create());
    if (file && file->Root())
      ReadData(kind.rows(table), kind.data(), *file->Root(), DataStyle::Asset);
    else if (isWhole)
      *isWhole = false;
  }
  return tables;
}

void TableDataManager::Load(std::function<void()> complete) {
  const std::string pack = packFolder ? packFolder() : "";
  std::vector<std::unique_ptr<ITable>> tables;
  if (!pack.empty()) {
    bool isWhole = true;
    tables = ReadFolder(pack, &isWhole);
    if (!isWhole) {
      LogWarning("The table pack is not complete: the built-in tables are used");
      tables.clear();
    }
  }
  if (tables.empty()) tables = ReadFolder(AssetPath("tables"));
  tables_ = std::move(tables);
  for (const auto& table : tables_) table->Initialize();
  IsInitialize = true;
  SceneSingleton::Load(std::move(complete));
}
