#include "net/asset_bundle_manager.h"

#include <algorithm>
#include <charconv>
#include <filesystem>

#include "engine/base/data.h"
#include "engine/base/encoding.h"
#include "engine/base/log.h"
#include "engine/files/cipher.h"
#include "engine/files/folders.h"
#include "engine/files/http.h"
#include "foundation/runtime/app_version.h"
#include "foundation/runtime/game_settings.h"
#include "net/network.h"
#include "net/norvane_service.h"
#include "playerdata/saving/hooks.h"
#include "tables/table_data_manager.h"

COMPONENT(AssetBundleManager)

namespace {
constexpr float longestWait = 40, indexSeconds = 30, packSeconds = 15;
constexpr int mostAtOnce = 4;
constexpr size_t longestTables = 8 << 20;                // bytes, some ten times what they have today
constexpr const char* unconfirmedFileName = "on-trial";  // holds the hash of the pack with which a start has begun

bool IsPlainName(std::string_view name) {
  return !name.empty() && name.size() <= 64 &&
         std::all_of(name.begin(), name.end(), [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '-'; });
}

template <class Number>
bool ReadNumber(std::string_view text, Number& number) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  while (!text.empty()) {
    const size_t end = std::min(text.find(separator), text.size());
    if (end > 0) parts.push_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return parts;
}

std::string KeptName(const AssetBundleManager::Pack& pack) { return pack.name + "-" + pack.hash; }
std::string HashOf(const std::string& bytes) { return Sha256(bytes).substr(0, 32); }

bool Agrees(const AssetBundleManager::Pack& pack, const std::string& bytes) {
  return Crc32(bytes) == pack.crc && (pack.hash.empty() || HashOf(bytes) == pack.hash);
}

void Report(const std::string& line, int type) {
  if (NorvaneService::IsInstance()) NorvaneService::Instance()->SendLog(line, type);
}

// Forgets the packs that the index no longer names.
void ThrowAway(const std::vector<AssetBundleManager::Pack>& packs) {
  const auto isNamed = [&](const std::string& file) {
    return std::ranges::any_of(packs, [&](const auto& pack) {
      return file == pack.name || file == KeptName(pack) || file == unconfirmedFileName;
    });
  };
  std::error_code error;
  std::vector<std::filesystem::path> old;
  for (std::filesystem::directory_iterator it(CacheFolder("packs"), error), end; !error && it != end;
       it.increment(error))
    if (!isNamed(it->path().filename())) old.push_back(it->path());
  for (const auto& path : old) std::filesystem::remove_all(path, error);
}

std::string CachedIndexPath() { return DataFolder("bundleinfo_" + std::string(appVersion)); }
}  // namespace

// ---- the formats ----

std::optional<std::vector<AssetBundleManager::Pack>> AssetBundleManager::ParseIndex(const std::string& text) {
  std::vector<Pack> packs;
  bool isOther = false;
  for (std::string_view line : Split(text, '\n')) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    const std::vector<std::string_view> fields = Split(line, ' ');
    Pack pack;
    if (fields.size() >= 3 && IsPlainName(fields[0]) && ReadNumber(fields[1], pack.version) &&
        ReadNumber(fields[2], pack.crc)) {
      pack.name = fields[0];
      if (fields.size() > 3 && fields[3].size() == 32 && IsPlainName(fields[3])) pack.hash = fields[3];
      packs.push_back(std::move(pack));
    } else {
      isOther |= !line.empty();
    }
  }
  if (packs.empty() && isOther) return std::nullopt;
  return packs;
}

std::string AssetBundleManager::MakePack(const Files& files) { return Gzip(WriteText(files)); }

std::string AssetBundleManager::Describe(const std::string& name, int version, const std::string& pack) {
  return fmt::format("{} {} {} {}\r\n", name, version, Crc32(pack), HashOf(pack));
}

// ---- loading ----

void AssetBundleManager::Initialize() {
  TableDataManager::packFolder = [] { return IsInstance() ? Instance()->folder_ : ""; };
}

void AssetBundleManager::LoadAssetBundle(std::function<void()> finish) {
  finish_ = std::move(finish);
  timeOut_ = false;
  Log("LoadAssetBundle {}", Network::isConnected ? "with a network" : "without a network");
  if (!Settings::Get().Has(GameSettings::bundleInfoURL.name)) return Finish();
  Start(Watch());
  Fetch(GameSettings::bundleInfoURL, "bundleinfo", indexSeconds, [this](const auto& text) { HandleIndex(text); });
}

// Web answers of every kind are handed out here, since this manager is there from the first frame to the last.
void AssetBundleManager::Frame(float) {
  Http::Get().Update();
  LoadNext();
}

Routine AssetBundleManager::Watch() {
  co_await RealSeconds(longestWait);
  timeOut_ = true;
  waiting_.clear();
  if (finish_) {
    LogWarning("LoadAssetBundle Timeout");
    Report("LoadAssetBundle TimeOver", 0);
  }
  Finish();
}

void AssetBundleManager::Fetch(const Setting<const char*>& setting, const std::string& path, float seconds,
                               Answered answered) {
  const Settings& settings = Settings::Get();
  std::string address = settings.Value(settings.Has(setting.name) ? setting : GameSettings::bundleInfoURL);
  if (address.ends_with('/')) address.pop_back();
  address += std::string(testMode_ ? "/test" : "") + "/aos/" + std::string(appVersion) + "/" + path;
  const bool isOpen = address.starts_with("http://");
  if (!isOpen && !address.starts_with("https://")) return answered(ReadFile(address));
  if (isOpen && !Http::IsThisComputer(address)) {
    LogWarning("{}: packs only come by https", setting.name);
    return answered(std::nullopt);
  }
  Http::Get().Fetch(address, seconds, [self = Handle(*this), answered, path](HttpResponse answer) {
    if (!self) return;
    if (!answer.IsGood() && path == "bundleinfo") LogWarning("LoadBundleInfo Error {}", answer.error);
    if (!answer.IsGood() && path != "bundleinfo") LogWarning("DownBundleFile {} {}", answer.error, path);
    answered(answer.IsGood() ? std::optional(std::move(answer.text)) : std::nullopt);
  });
}

// The index that is kept is only replaced by one that can be read: a public network may answer with its login page.
void AssetBundleManager::HandleIndex(const std::optional<std::string>& text) {
  std::optional<std::vector<Pack>> packs;
  if (text) packs = ParseIndex(*text);
  if (packs) {
    ReplaceFile(CachedIndexPath(), *text);
  } else {
    if (text) {
      LogWarning("ParseBundleInfo Fail: what came is no index of packs");
      Report("ParseBundleInfo Fail what came is no index of packs", 1);
      Hooks::Get().LogDesignEvent("ParseAssetBundleFail", 0);
    }
    if (const auto kept = ReadFile(CachedIndexPath())) packs = ParseIndex(*kept);
  }
  if (!packs) Log("bundleinfo none");
  for (const Pack& pack : packs.value_or(std::vector<Pack>()))
    Log("BundleInfo {} {} {} {}", pack.name, pack.version, pack.crc, pack.hash);
  if (packs) ThrowAway(*packs);
  if (!packs || packs->empty() || timeOut_) return Finish();
  waiting_.assign(packs->begin(), packs->end());
}

void AssetBundleManager::LoadNext() {
  while (loading_ < mostAtOnce && !waiting_.empty()) {
    const Pack pack = std::move(waiting_.front());
    waiting_.pop_front();
    ++loading_;
    LoadPack(pack);
  }
}

void AssetBundleManager::LoadPack(const Pack& pack) {
  MakeFolder(CacheFolder("packs"));
  const std::string kept = pack.hash.empty() ? "" : CacheFolder("packs/" + KeptName(pack));
  const auto arrived = [this, pack, kept](const std::optional<std::string>& bytes, bool isNew) {
    if (bytes && Agrees(pack, *bytes)) {
      if (isNew && !kept.empty()) ReplaceFile(kept, *bytes);
      if (pack.name == "table" && !timeOut_) Install(*bytes);
    } else if (bytes) {
      LogWarning("DownBundleFile the pack is damaged {}", pack.name);
    }
    Handled();
  };
  if (const auto bytes = kept.empty() ? std::nullopt : ReadFile(kept); bytes && Agrees(pack, *bytes))
    return arrived(bytes, false);
  Fetch(GameSettings::downloadURL, fmt::format("{}/{}/{}", pack.name, pack.version, pack.name), packSeconds,
        [arrived](const auto& bytes) { arrived(bytes, true); });
}

void AssetBundleManager::Install(const std::string& bytes) {
  const std::string trial = CacheFolder("packs/") + unconfirmedFileName, hash = HashOf(bytes);
  if (!isPackUnconfirmed_ && ReadFile(trial) == hash)
    return LogWarning("The last start with this table pack never ended: the built-in tables are used");
  isPackUnconfirmed_ = true;
  WriteFile(trial, hash);
  const auto text = Ungzip(bytes, longestTables);
  const auto file = text ? DataFile::Parse(*text, "table pack", DataStyle::Save) : nullptr;
  Files files;
  if (!file || !file->Root() || !Read(files, *file->Root(), DataStyle::Save))
    return LogWarning("the table pack can't be read");
  const std::string folder = CacheFolder("packs/table");
  folder_.clear();  // an index may name the pack twice
  std::error_code ignored;
  std::filesystem::remove_all(folder, ignored);
  MakeFolder(folder);
  // Only what the game itself would look for: no other name reaches the disk.
  std::vector<std::string> names{"GameConfigManager"};
  for (const TableKind& kind : TableKind::All()) names.emplace_back(kind.name);
  for (const std::string& name : names)
    if (const auto found = files.find(name); found != files.end())
      if (const std::string error = WriteFile(folder + "/" + name + ".json", found->second); !error.empty())
        return LogWarning("the table pack can't be kept: {}", error);
  if (const std::string fault = TableDataManager::FindError(folder); !fault.empty())
    return LogWarning("The built-in tables are used. What is wrong with the pack: {}", fault);
  folder_ = folder;
  Log("AssetBundle Success table");
}

// Also when the game is closed or left while it starts: then it wasn't stuck.
void AssetBundleManager::ConfirmPack() {
  std::error_code ignored;
  if (std::exchange(isPackUnconfirmed_, false))
    std::filesystem::remove(CacheFolder("packs/") + unconfirmedFileName, ignored);
}

void AssetBundleManager::OnPaused(bool paused) {
  if (paused) ConfirmPack();
}

void AssetBundleManager::LoadComplete() {
  ConfirmPack();
  SceneSingleton::LoadComplete();
}

void AssetBundleManager::Handled() {
  if (--loading_ == 0 && waiting_.empty()) Finish();
}

void AssetBundleManager::Finish() {
  if (const auto finish = std::exchange(finish_, nullptr)) finish();
}
