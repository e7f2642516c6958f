// Makes an asset pack from a folder of tables. Run this tool without arguments to see its options.
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <filesystem>
#include <set>
#include <sstream>

#include "engine/base/data.h"
#include "engine/files/assets.h"
#include "engine/files/folders.h"
#include "foundation/runtime/app_version.h"
#include "net/asset_bundle_manager.h"
#include "tables/table_data_manager.h"
#include "tools/check/check.h"
#include "tools/shared/arguments.h"
#include "tools/shared/error_collector.h"
#include "tools/shared/write_files.h"

namespace fs = std::filesystem;

namespace {
constexpr const char* help = R"(pack HOST VERSION [TABLES]    makes the pack "table" for this version of the game
HOST is the folder that the setting bundleInfoURL names, or that a web server provides under this address.
VERSION is the number of the pack. Each change needs a new number.
TABLES is the folder with the tables; default: assets/tables.
The tables must pass build/check, but may contain texts that nothing uses. They must also suit the games of this version
that are already installed, which refuse a pack without an item that players may own, or without a text that screens
show. These games have no new pictures, so a pack can't add a relic that they can't draw. And their code may need
entries that today's code no longer reads. If that has changed, raise the version of the game. So make the first pack as
soon as a version is released, from the tables of the release. Later packs are compared with all earlier ones.
)";

// Returns the file and line of an error. The error begins with the names of a table and a list.
std::string FindLocation(const std::string& folder, const std::string& error) {
  std::istringstream words(error);
  std::string table, list;
  words >> table >> list;
  const std::string path = folder + "/" + table + ".json";
  const auto file = fs::exists(path) ? DataFile::Load(path) : nullptr;
  const DataNode* listNode = file && file->Root() ? file->Root()->Find(list) : nullptr;
  return fmt::format("{}:{}", file ? path : folder, listNode ? listNode->line : 1);
}

// Adds an error if running games with the tables `playedTables` would refuse the new tables.
void CheckCompatibility(const std::string& tables, const std::string& playedTables, std::vector<std::string>& errors) {
  if (const std::string error = TableDataManager::FindErrorInNewTables(tables, playedTables); !error.empty())
    errors.push_back(fmt::format("{}: games with the tables {} would refuse this: {}", FindLocation(tables, error),
                                 playedTables, error));
}

// Adds an error for each entry of the old tables that today's code no longer supports. Games that haven't been updated
// still need these entries. Without them, they play wrong or show "-".
void CheckOldCode(const std::string& playedTables, std::vector<std::string>& errors) {
  const ErrorCollector missingErrors;
  CheckTablesOfReleasedGame(playedTables);
  for (const std::string& error : missingErrors.All())
    errors.push_back(
        fmt::format("{}. The code of installed games with version {} still needs this: raise the version in "
                    "src/foundation/runtime/app_version.h",
                    error, appVersion));
}

// Adds an error for each picture that the tables need, but that didn't exist when the old pack was made. Games that
// haven't been updated don't have these pictures.
void CheckOldPictures(const fs::path& pack, std::vector<std::string>& errors) {
  std::istringstream lines(ReadFile(pack / "pictures").value_or(""));
  std::set<std::string> oldPictures;
  for (std::string line; std::getline(lines, line);) oldPictures.insert(line);
  if (oldPictures.empty()) return;
  const ErrorCollector missingErrors;
  CheckPicturesOfReleasedGame(oldPictures);
  errors.insert(errors.end(), missingErrors.All().begin(), missingErrors.All().end());
}
}  // namespace

int main(int count, char** arguments) try {
  const bool isHelpRequested = count == 2 && std::string_view(arguments[1]) == "--help";
  if (count < 3 || count > 4) return fmt::print("{}", help), !isHelpRequested;
  const int version = int(ReadNumber("VERSION", arguments[2], 1, 1e9));
  const std::string tables = count > 3 ? arguments[3] : AssetPath("tables");
  if (!fs::is_directory(tables)) Fail(fmt::format("there is no folder {}", tables));
  const fs::path host = fs::path(arguments[1]) / "aos" / appVersion, packs = host / "table";
  const fs::path folder = packs / std::to_string(version), packFile = folder / "table";
  // A finished pack is never replaced: some games still have its tables, and later packs must be compared with them.
  if (fs::exists(packFile)) Fail(fmt::format("{} exists already. Each change needs a new number", packFile.string()));
  std::vector<std::string> errors = CheckAssets(tables);
  if (errors.empty()) CheckCompatibility(tables, AssetPath("tables"), errors);
  bool isFirstPack = true;
  for (const auto& earlierPack : fs::exists(packs) ? fs::directory_iterator(packs) : fs::directory_iterator())
    if (const fs::path oldTables = earlierPack.path() / "tables";
        fs::exists(earlierPack.path() / "table") && fs::is_directory(oldTables)) {
      if (errors.empty()) CheckOldCode(oldTables, errors);
      if (errors.empty()) CheckCompatibility(tables, oldTables, errors);
      if (errors.empty()) CheckOldPictures(earlierPack.path(), errors);
      isFirstPack = false;
    }
  for (const std::string& error : errors) fmt::print("{}\n", error);
  if (!errors.empty()) Fail("no pack was made");

  AssetBundleManager::Files files;
  for (const auto& entry : fs::directory_iterator(tables))
    if (entry.path().extension() == ".json") files[entry.path().stem()] = ReadFile(entry.path()).value_or("");
  const std::string pack = AssetBundleManager::MakePack(files);
  std::map<std::string, std::string> contents;
  for (const auto& [name, text] : files) contents[folder / "tables" / (name + ".json")] = text;
  contents[folder / "pictures"] = fmt::format("{}\n", fmt::join(GetPictureNames(), "\n"));
  WriteAllFiles(contents);
  // This file comes later, because without it the pack counts as incomplete, for example after the disk was full. The
  // pack must be complete before the games can find it in "bundleinfo".
  WriteAllFiles({{packFile, pack}});
  WriteAllFiles({{host / "bundleinfo", AssetBundleManager::MakeIndexLine("table", version, pack)}});
  fmt::print("{} tables, {} bytes: {}\n", files.size(), pack.size(), folder.string());
  if (isFirstPack)
    fmt::print(
        "This is the first pack for version {}. Later packs are compared with it, so it should contain the tables of "
        "the release.\n",
        appVersion);
} catch (const fs::filesystem_error& error) {  // for example, an earlier pack belongs to another user
  Fail(error.what());
}
