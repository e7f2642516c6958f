// Makes an asset pack of a folder of tables. Run it without arguments to learn how.
#include <fmt/format.h>

#include <charconv>
#include <cstring>
#include <filesystem>

#include "engine/files/folders.h"
#include "foundation/runtime/app_version.h"
#include "net/asset_bundle_manager.h"
#include "tables/table_data_manager.h"

namespace {
constexpr const char* help = R"(pack HOST VERSION [TABLES]    makes the pack "table" for this version of the game
HOST is the folder that the setting bundleInfoURL names, or that a web server shows there.
VERSION is the pack's own number: take a new one for every change.
TABLES is the folder to pack; assets/tables if not given.
)";
}

int main(int count, char** arguments) {
  int version = 0;
  if (count > 2) std::from_chars(arguments[2], arguments[2] + std::strlen(arguments[2]), version);
  if (version <= 0) return fmt::print("{}", help), 1;

  namespace fs = std::filesystem;
  const std::string tables = count > 3 ? arguments[3] : "assets/tables";
  if (const std::string fault = TableDataManager::FindFault(tables); !fault.empty())
    return fmt::print(stderr, "pack: games would refuse it: {}\n", fault), 1;
  AssetBundleManager::Files files;
  for (const auto& entry : fs::directory_iterator(tables))
    if (entry.path().extension() == ".json") files[entry.path().stem()] = ReadFile(entry.path()).value_or("");
  const std::string pack = AssetBundleManager::MakePack(files);
  const fs::path host = fs::path(arguments[1]) / "aos" / appVersion;
  const fs::path folder = host / "table" / std::to_string(version);
  std::error_code error;
  fs::create_directories(folder, error);
  std::string failure = WriteFile(folder / "table", pack);
  if (failure.empty()) failure = ReplaceFile(host / "bundleinfo", AssetBundleManager::Describe("table", version, pack));
  if (!failure.empty()) return fmt::print(stderr, "pack: {}\n", failure), 1;
  fmt::print("{} tables, {} bytes: {}\n", files.size(), pack.size(), folder.string());
}
