// Makes an asset pack of a folder of tables. Run it without arguments to learn how.
#include <fmt/format.h>

#include <filesystem>
#include <sstream>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "engine/files/folders.h"
#include "foundation/runtime/app_version.h"
#include "net/asset_bundle_manager.h"
#include "tables/table_data_manager.h"
#include "tools/check/check.h"
#include "tools/shared/arguments.h"
#include "tools/shared/writing.h"

namespace {
constexpr const char* help = R"(pack HOST VERSION [TABLES]    makes the pack "table" for this version of the game
HOST is the folder that the setting bundleInfoURL names, or that a web server shows there.
VERSION is the pack's own number: take a new one for every change.
TABLES is the folder to pack; assets/tables if not given. They keep the rules of build/check, and nothing may be missing
that players of this version own.
)";

// Where a fault is that names a table, a list, a row and a column.
std::string PlaceOf(const std::string& folder, const std::string& fault) {
  std::istringstream words(fault.substr(0, fault.find(':')));
  std::string table, word;
  words >> table;
  const std::string path = folder + "/" + table + ".json";
  const auto file = std::filesystem::exists(path) ? DataFile::Load(path) : nullptr;
  const DataNode* node = file ? file->Root() : nullptr;
  int line = 1;
  while (node && words >> word) {
    const DataNode* inner = node->Find(word);
    int row = std::atoi(word.c_str());
    for (const DataNode& element : *node)
      if (!inner && node->IsList() && --row == 0) inner = &element;
    if ((node = inner)) line = node->line;
  }
  return fmt::format("{}:{}", file ? path : folder, line);
}
}  // namespace

int main(int count, char** arguments) {
  const bool asks = count == 2 && std::string_view(arguments[1]) == "--help";
  if (count < 3 || count > 4) return fmt::print("{}", help), !asks;
  const int version = int(TakeNumber("VERSION", arguments[2], 1, 1e9));
  const std::string tables = count > 3 ? arguments[3] : AssetPath("tables");
  if (!std::filesystem::is_directory(tables)) Fail(fmt::format("there is no folder {}", tables));
  std::vector<std::string> faults = CheckAssets(tables);
  if (const std::string fault = faults.empty() ? TableDataManager::FindFault(tables) : ""; !fault.empty())
    faults.push_back(fmt::format("{}: running games would refuse this: {}", PlaceOf(tables, fault), fault));
  for (const std::string& fault : faults) fmt::print("{}\n", fault);
  if (!faults.empty()) Fail("no pack was made");

  namespace fs = std::filesystem;
  AssetBundleManager::Files files;
  for (const auto& entry : fs::directory_iterator(tables))
    if (entry.path().extension() == ".json") files[entry.path().stem()] = ReadFile(entry.path()).value_or("");
  const std::string pack = AssetBundleManager::MakePack(files);
  const fs::path host = fs::path(arguments[1]) / "aos" / appVersion;
  const fs::path folder = host / "table" / std::to_string(version);
  WriteAll({{folder / "table", pack}});  // first, as games ask for it as soon as they hear of it
  WriteAll({{host / "bundleinfo", AssetBundleManager::Describe("table", version, pack)}});
  fmt::print("{} tables, {} bytes: {}\n", files.size(), pack.size(), folder.string());
}
