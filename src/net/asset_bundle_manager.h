// Downloads new design data at the start. The data comes in packs. An index lists the packs for this version of the
// game. The pack "table" replaces the built-in tables and GameConfigManager.json, always all of them together. Packs
// contain only data, never code.
//
// The setting "bundleInfoURL" is the address of the index, "downloadURL" that of the packs. If "downloadURL" is empty,
// the packs are beside the index. Each address is a folder or a web address, which must begin with https, unless the
// server runs on this computer. Without "bundleInfoURL" there are no packs. tools/pack.cpp fills such a folder:
//
//   aos/<version>/bundleinfo                      one line for each pack: name, version, CRC-32, hash
//   aos/<version>/<name>/<pack version>/<name>    the result of MakePack
//
// The hash is the first half of the SHA-256 hash. A pack is used only if it matches its line of the index. A pack with
// a hash is stored on this device, one without is downloaded again at each start. If the index can't be downloaded or
// read, the last one is used.
//
// No pack can prevent the game from starting, or take anything from a player: see
// TableDataManager::FindErrorInNewTables. If a start with a new pack doesn't finish, this version of the pack isn't
// used again.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/files/settings.h"
#include "foundation/runtime/singleton.h"

class AssetBundleManager : public SceneSingleton<AssetBundleManager> {
 public:
  struct Pack {
    std::string name;
    int version = 0;
    uint32_t crc = 0;
    std::string hash;  // empty if the pack is downloaded again at each start
  };
  using Files = std::map<std::string, std::string>;  // the JSON texts of the tables, by the tables' names

  void Initialize() override;
  void LoadComplete() override;  // confirms that the game has started with the pack

  // Loads all packs of the index. Then calls `onFinished`, after 40 seconds at the latest.
  void LoadAssetBundle(std::function<void()> onFinished);
  // Whether the game uses the tables of a pack, not the built-in tables.
  bool IsReady() const { return !tableFolder_.empty(); }
  // Makes LoadAssetBundle load the packs for testers, from the folder "test".
  void SetTestMode() { isTestMode_ = true; }

  static std::optional<std::vector<Pack>> ParsePackIndex(const std::string& text);  // null if the text is no index
  static std::string MakePack(const Files& files);
  // Returns the line of the index that describes this pack.
  static std::string MakeIndexLine(const std::string& name, int version, const std::string& pack);

 protected:
  void OnUpdate(float seconds) override;
  void OnPaused(bool paused) override;
  void OnQuitting() override { MarkNewPackAsWorking(); }

 private:
  using DownloadCallback = std::function<void(std::optional<std::string> bytes)>;
  Routine FinishAfterTimeout();
  void DownloadOrReadFile(const Setting<const char*>& setting, const std::string& path, float timeoutSeconds,
                          DownloadCallback onDownloaded);
  void OnIndexDownloaded(const std::optional<std::string>& downloadedText);
  void LoadNextPacks();
  void LoadPack(const Pack& pack);
  void InstallTables(const std::string& bytes);
  void MarkNewPackAsWorking();
  void OnPackLoadEnded();
  void FinishLoading();

  std::function<void()> onFinished_;
  std::deque<Pack> queuedPacks_;
  int loadingPackCount_ = 0;
  bool hasTimedOut_ = false, isTestMode_ = false;
  bool isNewPackOnTrial_ = false;  // whether the game is just starting with a new pack
  std::string tableFolder_;        // the tables of the pack; empty if the built-in tables are used
};
