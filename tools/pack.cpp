// Makes an asset pack of a folder of tables. Run it without arguments to learn how.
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
#include "tools/shared/faults.h"
#include "tools/shared/writing.h"

namespace fs = std::filesystem;

namespace {
constexpr const char* help = R"(pack HOST VERSION [TABLES]    makes the pack "table" for this version of the game
HOST is the folder that the setting bundleInfoURL names, or that a web server shows there.
VERSION is the pack's own number: take a new one for every change.
TABLES is the folder to pack; assets/tables if not given. They keep the rules of build/check, and nothing may be missing
that players of this version own: running games would refuse that. A pack brings no pictures, so it can't have a relic
that they couldn't draw. Nor may it lack what their code reads and today's doesn't: whoever changes that takes another
version of the game. So make a first pack at once when a version goes out, of the tables that it has. Later ones are
compared with all that are there.
)";

// Where a fault is that begins with a table and a list.
std::string LocationOf(const std::string& folder, const std::string& fault) {
  std::istringstream words(fault);
  std::string table, list;
  words >> table >> list;
  const std::string path = folder + "/" + table + ".json";
  const auto file = fs::exists(path) ? DataFile::Load(path) : nullptr;
  const DataNode* place = file && file->Root() ? file->Root()->Find(list) : nullptr;
  return fmt::format("{}:{}", file ? path : folder, place ? place->line : 1);
}

// What games would refuse that play these tables.
void Compare(const std::string& tables, const std::string& played, std::vector<std::string>& faults) {
  if (const std::string fault = TableDataManager::FindError(tables, played); !fault.empty())
    faults.push_back(fmt::format("{}: games with {} would refuse this: {}", LocationOf(tables, fault), played, fault));
}

// What games would play wrong, or show as "-", whose code is as old as these tables.
void CompareCode(const std::string& played, std::vector<std::string>& faults) {
  const ErrorCollector missing;
  CheckCodeOf(played);
  for (const std::string& fault : missing.All())
    faults.push_back(
        fmt::format("{}. Games of version {} are out there whose code needs it as it was: raise the version in "
                    "src/foundation/runtime/app_version.h",
                    fault, appVersion));
}

// What games couldn't draw that have only the pictures which were there when this pack was made.
void CompareArt(const fs::path& pack, std::vector<std::string>& faults) {
  std::istringstream lines(ReadFile(pack / "pictures").value_or(""));
  std::set<std::string> theirs;
  for (std::string line; std::getline(lines, line);) theirs.insert(line);
  if (theirs.empty()) return;
  const ErrorCollector missing;
  CheckPicturesOf(theirs);
  faults.insert(faults.end(), missing.All().begin(), missing.All().end());
}
}  // namespace

int main(int count, char** arguments) {
  const bool asks = count == 2 && std::string_view(arguments[1]) == "--help";
  if (count < 3 || count > 4) return fmt::print("{}", help), !asks;
  const int version = int(TakeNumber("VERSION", arguments[2], 1, 1e9));
  const std::string tables = count > 3 ? arguments[3] : AssetPath("tables");
  if (!fs::is_directory(tables)) Fail(fmt::format("there is no folder {}", tables));
  const fs::path host = fs::path(arguments[1]) / "aos" / appVersion, packs = host / "table";
  std::vector<std::string> faults = CheckAssets(tables);
  if (faults.empty()) Compare(tables, AssetPath("tables"), faults);
  bool isFirst = true;
  std::error_code missing;
  for (const auto& earlier : fs::directory_iterator(packs, missing))
    if (const fs::path its = earlier.path() / "tables"; fs::is_directory(its)) {
      if (faults.empty()) CompareCode(its, faults);
      if (faults.empty()) Compare(tables, its, faults);
      if (faults.empty()) CompareArt(earlier.path(), faults);
      isFirst = false;
    }
  for (const std::string& fault : faults) fmt::print("{}\n", fault);
  if (!faults.empty()) Fail("no pack was made");

  AssetBundleManager::Files files;
  for (const auto& entry : fs::directory_iterator(tables))
    if (entry.path().extension() == ".json") files[entry.path().stem()] = ReadFile(entry.path()).value_or("");
  const std::string pack = AssetBundleManager::MakePack(files);
  const fs::path folder = packs / std::to_string(version);
  std::map<std::string, std::string> written{{folder / "table", pack}};
  for (const auto& [name, text] : files) written[folder / "tables" / (name + ".json")] = text;
  written[folder / "pictures"] = fmt::format("{}\n", fmt::join(PictureNames(), "\n"));
  WriteAll(written);  // first, as games ask for it as soon as they hear of it
  WriteAll({{host / "bundleinfo", AssetBundleManager::Describe("table", version, pack)}});
  fmt::print("{} tables, {} bytes: {}\n", files.size(), pack.size(), folder.string());
  if (isFirst)
    fmt::print(
        "It is the first for version {}, and the next ones are compared with it: it should hold the tables with which "
        "that version went out.\n",
        appVersion);
}
