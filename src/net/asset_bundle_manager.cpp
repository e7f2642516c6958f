/*
 * Downloads an index of asset packs, loads the listed packs from the cache or the server, and
 * installs the pack of tables. LoadAssetBundle requests the index, OnIndexDownloaded fills the
 * queue, and OnUpdate starts the queued packs, so loading needs a running frame loop. Each pack
 * ends in OnPackLoadEnded, and the last one calls FinishLoading, as does the timeout if it comes
 * first. The result is `tableFolder_`, which stays empty unless a table pack passes all checks. A
 * file with the pack's hash marks it as on trial until LoadComplete or a pause.
 */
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
#include "playerdata/saving/game_callbacks.h"
#include "tables/table_data_manager.h"

COMPONENT(AssetBundleManager)

namespace {
// The total limit is shorter than the two others together: an index that takes 30 seconds leaves
// 10 seconds for the packs, even though a single pack may take 15.
constexpr float maxLoadSeconds = 40, indexTimeoutSeconds = 30, packTimeoutSeconds = 15;
constexpr int maxParallelDownloads = 4;
constexpr size_t maxTableBytes = 8 << 20;  // about ten times the current size of all tables
// The name of a file that contains the hash of a new asset pack until the game has started with this pack. If the start
// fails, the file remains, and the game doesn't use this pack again.
constexpr const char* packOnTrialFileName = "on-trial";

// Names from the index become parts of paths and addresses. Without dots and slashes, they can't
// point to another folder.
bool IsSafeFileName(std::string_view name) {
  return !name.empty() && name.size() <= 64 &&
         std::all_of(name.begin(), name.end(), [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '-'; });
}

template <class Number>
bool ReadNumber(std::string_view text, Number& number) {
  // The whole text must be a number in the range of the type. "12x" fails because reading stops at
  // the x, and "", "+12" and numbers that are too large fail, too.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

// The parts are views into `text`, so they are valid only as long as its characters are. Repeated
// separators give no empty parts: "a  b" gives "a" and "b".
std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> nonEmptyParts;
  while (!text.empty()) {
    // Without another separator, find returns npos, which min turns into the end of the text.
    const size_t end = std::min(text.find(separator), text.size());
    if (end > 0) nonEmptyParts.push_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return nonEmptyParts;
}

// The hash in the name keeps a changed pack from being mistaken for the stored one, even if its
// version number is the same.
std::string GetCachedPackName(const AssetBundleManager::Pack& pack) { return pack.name + "-" + pack.hash; }
// Keeps 32 of the 64 hexadecimal digits, the length that ParsePackIndex expects.
std::string HashOf(const std::string& bytes) { return GetSha256Hex(bytes).substr(0, 32); }

bool HasExpectedChecksums(const AssetBundleManager::Pack& pack, const std::string& bytes) {
  // A pack whose index line has no hash is checked by its CRC alone.
  return Crc32(bytes) == pack.crc && (pack.hash.empty() || HashOf(bytes) == pack.hash);
}

void SendReport(const std::string& logLine, int logType) {
  if (NorvaneService::IsInstance()) NorvaneService::Instance()->SendLog(logLine, logType);
}

// Deletes the downloaded packs that the index doesn't list any more.
void RemoveOldPacks(const std::vector<AssetBundleManager::Pack>& currentPacks) {
  // The plain pack name is kept because InstallTables unpacks into a folder with that name. If the
  // list of packs is empty, nothing matches, and the whole folder is emptied.
  const auto isNeeded = [&](const std::string& fileName) {
    return std::ranges::any_of(currentPacks, [&](const auto& pack) {
      return fileName == pack.name || fileName == GetCachedPackName(pack) || fileName == packOnTrialFileName;
    });
  };
  std::error_code error;
  // Collects the paths first, because deleting files during the iteration could disturb it. If the
  // folder doesn't exist, `error` is set and nothing happens.
  std::vector<std::filesystem::path> oldFiles;
  for (std::filesystem::directory_iterator cachedFile(GetCachePath("packs"), error), end; !error && cachedFile != end;
       cachedFile.increment(error))
    if (!isNeeded(cachedFile->path().filename())) oldFiles.push_back(cachedFile->path());
  for (const auto& oldFile : oldFiles) std::filesystem::remove_all(oldFile, error);
}

// The app version is in the name, so after an update the game doesn't fall back to the index of
// the previous version.
std::string CachedIndexPath() { return GetDataPath("bundleinfo_" + std::string(appVersion)); }
}  // namespace

// ---- the formats ----

std::optional<std::vector<AssetBundleManager::Pack>> AssetBundleManager::ParsePackIndex(const std::string& text) {
  // Expects lines with name, version, CRC and an optional hash, separated by spaces. Further
  // fields are ignored.
  std::vector<Pack> packs;
  bool hasInvalidLine = false;
  for (std::string_view line : Split(text, '\n')) {
    // MakeIndexLine ends its lines with "\r\n", and a remaining '\r' would become part of the last
    // field.
    if (line.ends_with('\r')) line.remove_suffix(1);
    const std::vector<std::string_view> fields = Split(line, ' ');
    Pack pack;
    const bool isPackLine = fields.size() >= 3 && IsSafeFileName(fields[0]) && ReadNumber(fields[1], pack.version) &&
                            ReadNumber(fields[2], pack.crc);
    if (isPackLine) {
      // A fourth field of another form doesn't make the line invalid. The pack is then treated as
      // one without a hash, so it is downloaded at each start instead of being cached.
      const bool hasHash = fields.size() > 3 && fields[3].size() == 32 && IsSafeFileName(fields[3]);
      pack.name = fields[0];
      if (hasHash) pack.hash = fields[3];
      packs.push_back(std::move(pack));
    } else if (!line.empty()) {
      hasInvalidLine = true;
    }
  }
  // Single bad lines are skipped as long as one pack is found. An empty text is a valid index
  // without packs, but a web page, which has lines and no pack, gives nullopt.
  const bool isValidIndex = !packs.empty() || !hasInvalidLine;
  if (!isValidIndex) return std::nullopt;
  return packs;
}

// InstallTables reads this format: compressed JSON that maps table names to file contents.
std::string AssetBundleManager::MakePack(const Files& files) { return Gzip(ToJson(files)); }

std::string AssetBundleManager::MakeIndexLine(const std::string& name, int version, const std::string& pack) {
  // Both checksums are those of the compressed bytes, since HasExpectedChecksums tests a pack
  // before it is unpacked.
  return fmt::format("{} {} {} {}\r\n", name, version, Crc32(pack), HashOf(pack));
}

// ---- loading ----

void AssetBundleManager::Initialize() {
  // The folder is read at each call, so the tables see a pack that is installed later.
  TableDataManager::getPackFolder = [] { return IsInstance() ? Instance()->tableFolder_ : ""; };
}

void AssetBundleManager::LoadAssetBundle(std::function<void()> onFinished) {
  // Must be stored before the request, because DownloadOrReadFile can answer within the call, and
  // loading may then finish at once.
  onFinished_ = std::move(onFinished);
  hasTimedOut_ = false;
  Log("LoadAssetBundle {}", Network::isConnected ? "with a network" : "without a network");
  // Without an address for the index, the game starts with its built-in tables and doesn't wait.
  if (!Settings::Get().Has(GameSettings::bundleInfoURL.name)) return FinishLoading();
  Start(FinishAfterTimeout());
  DownloadOrReadFile(GameSettings::bundleInfoURL, "bundleinfo", indexTimeoutSeconds,
                     [this](const auto& text) { OnIndexDownloaded(text); });
}

// Also updates the HTTP requests of all other classes, because this component exists in every scene.
void AssetBundleManager::OnUpdate(float) {
  Http::Get().Update();
  LoadNextPacks();
}

Routine AssetBundleManager::FinishAfterTimeout() {
  // The timer isn't cancelled when loading ends early. It then finds no `onFinished_`, so it logs
  // nothing and FinishLoading has no effect.
  co_await RealSeconds(maxLoadSeconds);
  hasTimedOut_ = true;
  // Packs that are already loading continue, and can still be cached for the next start.
  queuedPacks_.clear();
  const bool isStillLoading = bool(onFinished_);
  if (isStillLoading) {
    LogWarning("LoadAssetBundle Timeout");
    SendReport("LoadAssetBundle TimeOver", NorvaneService::infoLog);
  }
  FinishLoading();
}

void AssetBundleManager::DownloadOrReadFile(const Setting<const char*>& addressSetting, const std::string& path,
                                            float timeoutSeconds, DownloadCallback onDownloaded) {
  const Settings& settings = Settings::Get();
  // If the address for packs isn't set, they come from the same place as the index.
  std::string address =
      settings.Value(settings.Has(addressSetting.name) ? addressSetting : GameSettings::bundleInfoURL);
  if (address.ends_with('/')) address.pop_back();
  // For version 12 of the pack "table", the address ends with "/aos/", the app version, and
  // "/table/12/table".
  address += std::string(isTestMode_ ? "/test" : "") + "/aos/" + std::string(appVersion) + "/" + path;
  const bool isHttp = address.starts_with("http://"), isHttps = address.starts_with("https://");
  const bool isFilePath = !isHttp && !isHttps;
  // An address without http or https is a path on this device. The answer then comes before this
  // function returns.
  if (isFilePath) return onDownloaded(ReadFile(address));
  if (isHttp && !Http::IsAddressOfThisComputer(address)) {
    LogWarning("{}: packs only come by https", addressSetting.name);
    return onDownloaded(std::nullopt);
  }
  // The component may be gone when the response arrives. The callbacks use `this`, so they must
  // not run without this check.
  Http::Get().Fetch(address, timeoutSeconds, [self = Handle(*this), onDownloaded, path](HttpResponse response) {
    if (!self) return;
    const bool isIndex = path == "bundleinfo";
    if (!response.IsGood() && isIndex) LogWarning("LoadBundleInfo Error {}", response.error);
    if (!response.IsGood() && !isIndex) LogWarning("DownBundleFile {} {}", response.error, path);
    onDownloaded(response.IsGood() ? std::optional(std::move(response.text)) : std::nullopt);
  });
}

// Uses the downloaded index, and stores it for later starts. If the download has failed, uses the stored index instead.
// A public network may respond with its login page, which is no valid index.
void AssetBundleManager::OnIndexDownloaded(const std::optional<std::string>& downloadedText) {
  std::optional<std::vector<Pack>> packs;
  if (downloadedText) packs = ParsePackIndex(*downloadedText);
  if (packs) {
    // Stores the text only after it was parsed, so a wrong response doesn't replace a usable
    // index.
    ReplaceFile(CachedIndexPath(), *downloadedText);
  } else {
    if (downloadedText) {
      LogWarning("ParseBundleInfo Fail: the downloaded file is no index of packs");
      SendReport("ParseBundleInfo Fail the downloaded file is no index of packs", NorvaneService::errorLog);
      GameCallbacks::Get().LogDesignEvent("ParseAssetBundleFail", 0);
    }
    if (const auto cachedIndex = ReadFile(CachedIndexPath())) packs = ParsePackIndex(*cachedIndex);
  }
  if (!packs) Log("bundleinfo none");
  for (const Pack& pack : packs.value_or(std::vector<Pack>()))
    Log("BundleInfo {} {} {} {}", pack.name, pack.version, pack.crc, pack.hash);
  // Without any index, the cached packs are kept, because it isn't known which of them are still
  // needed.
  if (packs) RemoveOldPacks(*packs);
  // An index that arrives after the timeout is stored above, but starts no downloads.
  if (!packs || packs->empty() || hasTimedOut_) return FinishLoading();
  queuedPacks_.assign(packs->begin(), packs->end());
}

void AssetBundleManager::LoadNextPacks() {
  while (loadingPackCount_ < maxParallelDownloads && !queuedPacks_.empty()) {
    const Pack pack = std::move(queuedPacks_.front());
    queuedPacks_.pop_front();
    // Counts the pack before loading it, because a cached pack calls OnPackLoadEnded within
    // LoadPack.
    ++loadingPackCount_;
    LoadPack(pack);
  }
}

void AssetBundleManager::LoadPack(const Pack& pack) {
  MakeFolder(GetCachePath("packs"));
  const std::string cachedPath = pack.hash.empty() ? "" : GetCachePath("packs/" + GetCachedPackName(pack));
  // Copies `pack` and `cachedPath`, because a download ends long after LoadPack has returned.
  const auto onLoaded = [this, pack, cachedPath](const std::optional<std::string>& bytes, bool isDownloaded) {
    if (bytes && HasExpectedChecksums(pack, *bytes)) {
      // Bytes from the cache are not written again.
      if (isDownloaded && !cachedPath.empty()) ReplaceFile(cachedPath, *bytes);
      // After the timeout the game may already be using its tables, so a late pack is only cached.
      // Packs with other names are never installed here.
      if (pack.name == "table" && !hasTimedOut_) InstallTables(*bytes);
    } else if (bytes) {
      LogWarning("DownBundleFile the pack is damaged {}", pack.name);
    }
    OnPackLoadEnded();
  };
  constexpr bool fromCache = false, fromServer = true;
  const auto cachedBytes = cachedPath.empty() ? std::nullopt : ReadFile(cachedPath);
  // A damaged file in the cache isn't an error: the pack is downloaded again and replaces it.
  if (cachedBytes && HasExpectedChecksums(pack, *cachedBytes)) return onLoaded(cachedBytes, fromCache);
  DownloadOrReadFile(GameSettings::downloadURL, fmt::format("{}/{}/{}", pack.name, pack.version, pack.name),
                     packTimeoutSeconds, [onLoaded](const auto& bytes) { onLoaded(bytes, fromServer); });
}

void AssetBundleManager::InstallTables(const std::string& bytes) {
  const std::string packOnTrialFile = GetCachePath("packs/") + packOnTrialFileName, hash = HashOf(bytes);
  // The flag tells this start's own mark from one left by an earlier start. Without it, a pack
  // that is listed twice would be refused the second time.
  if (!isNewPackOnTrial_ && ReadFile(packOnTrialFile) == hash)
    return LogWarning("The last start with this table pack never finished, so the built-in tables are used");
  isNewPackOnTrial_ = true;
  // Written before unpacking, so that a crash while the pack is read or checked also counts as a
  // failed start.
  WriteFile(packOnTrialFile, hash);
  const auto text = Ungzip(bytes, maxTableBytes);
  const auto file = text ? DataFile::Parse(*text, "table pack", DataSource::Save) : nullptr;
  Files files;
  if (!file || !file->Root() || !Read(files, *file->Root(), DataSource::Save))
    return LogWarning("the table pack can't be read");
  const std::string folder = GetCachePath("packs/table");
  tableFolder_.clear();  // an index may contain the pack twice
  std::error_code ignored;
  // Removes the files of the previous pack. Otherwise, tables that the new pack lacks would remain
  // and be mixed with the new ones.
  std::filesystem::remove_all(folder, ignored);
  MakeFolder(folder);
  // Writes only the files of known tables. So a forged pack can't overwrite other files.
  std::vector<std::string> names{"GameConfigManager"};
  for (const TableKind& kind : TableKind::All()) names.emplace_back(kind.name);
  for (const std::string& name : names)
    if (const auto found = files.find(name); found != files.end())
      if (const std::string error = WriteFile(folder + "/" + name + ".json", found->second); !error.empty())
        return LogWarning("the table pack can't be written: {}", error);
  if (const std::string error = TableDataManager::FindErrorInNewTables(folder); !error.empty())
    return LogWarning("The built-in tables are used, because the table pack has an error: {}", error);
  // Set last, so getPackFolder doesn't return a folder that is incomplete or has failed the check.
  tableFolder_ = folder;
  Log("AssetBundle Success table");
}

// Deletes the file `packOnTrialFileName`. If this file still existed at the next start, the game would think that the
// new pack is broken. Also called if the player closes the game while it starts, because this doesn't mean that the
// pack is broken.
void AssetBundleManager::MarkNewPackAsWorking() {
  // Clears the flag at once, so a later pause or LoadComplete doesn't touch the disk again.
  const bool wasOnTrial = std::exchange(isNewPackOnTrial_, false);
  std::error_code ignoredError;
  if (wasOnTrial) std::filesystem::remove(GetCachePath("packs/") + packOnTrialFileName, ignoredError);
}

void AssetBundleManager::OnPaused(bool paused) {
  if (paused) MarkNewPackAsWorking();
}

void AssetBundleManager::LoadComplete() {
  MarkNewPackAsWorking();
  SceneSingleton::LoadComplete();
}

void AssetBundleManager::OnPackLoadEnded() {
  // Both conditions are needed. With three cached packs, the count returns to 0 after each one,
  // but only after the third is the queue empty, too.
  if (--loadingPackCount_ == 0 && queuedPacks_.empty()) FinishLoading();
}

void AssetBundleManager::FinishLoading() {
  // Empties `onFinished_` before the call, so the timeout and the last pack can't both run it, and
  // the callback may itself start a new load.
  if (const auto onFinished = std::exchange(onFinished_, nullptr)) onFinished();
}
