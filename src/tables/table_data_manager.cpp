#include "tables/table_data_manager.h"

#include <filesystem>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "tables/game_config_manager.h"
#include "tables/limits.h"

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

std::string TableDataManager::FindFault(const std::string& folder) {
  const auto check = [](std::string_view name, const DataType& type, const void* ours, const void* theirs) {
    Limits limits;
    limits.Learn(type, ours);
    const std::string fault = limits.FindFault(type, theirs);
    return fault.empty() ? "" : std::string(name) + fault;
  };
  constexpr const char* name = "/GameConfigManager.json";
  if (std::filesystem::exists(folder + name)) {
    GameConfigManager ours, theirs;
    if (const auto file = DataFile::Load(AssetPath("tables") + name); file && file->Root()) Read(ours, *file->Root());
    const auto file = DataFile::Load(folder + name);
    if (!file || !file->Root() || !file->Root()->IsMap()) return "the tuning record can't be read";
    Read(theirs, *file->Root());
    const std::string fault = check("GameConfigManager", DataTypeOf<GameConfigManager>(), &ours, &theirs);
    if (!fault.empty()) return fault;
  }
  bool isWhole;
  const auto theirs = ReadFolder(folder, &isWhole);
  if (!isWhole) return "it is not complete";
  const auto ours = ReadFolder(AssetPath("tables"));
  for (size_t i = 0; i < ours.size(); ++i) {
    const TableKind& kind = TableKind::All()[i];
    const std::string fault = check(kind.name, kind.data(), kind.rows(*ours[i]), kind.rows(*theirs[i]));
    if (!fault.empty()) return fault;
  }
  return "";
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
