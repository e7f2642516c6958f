// Fetches newer design data at the start: packs, which an index lists for this version of the game. The pack "table"
// replaces the built-in tables; packs hold data, never code.
//
// The settings say where they are: "bundleInfoURL" for the index, "downloadURL" for the packs (the same place if it is
// not set), each a web address or a folder. Without them there are no packs. tools/pack.cpp fills such a folder:
//
//   aos/<version>/bundleinfo                      a line for each pack: name, version, CRC-32, hash
//   aos/<version>/<name>/<pack version>/<name>    what MakePack made
//
// A pack without a hash is fetched anew at each start. The index may be long: a few packs are fetched at a time.
// The hash is the first half of SHA-256. Nothing is used that doesn't agree with the index; the last index that could
// be read serves when there is none to be had. The tables and the tuning record of a pack come together or not at all.
//
// No pack can keep the game from starting, or take anything from a player: see TableDataManager::FindFault. If the game
// did not come to the end of its start with a pack, that is not used again, but its next version is. From other
// computers packs only come by https.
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
    std::string hash;  // "" if it is fetched at each start
  };
  using Files = std::map<std::string, std::string>;  // texts by the names of their tables

  void Initialize() override;
  void LoadComplete() override;  // the game has started with what came

  // Comes back once, when all packs were handled, or after 40 seconds.
  void LoadAssetBundle(std::function<void()> finish);
  bool IsReady() const { return !folder_.empty(); }  // the tables of the pack are there: they stay for the whole run
  void SetTestMode() { testMode_ = true; }           // packs for those who test the game

  static std::optional<std::vector<Pack>> ParseIndex(const std::string& text);  // none if it is something else
  static std::string MakePack(const Files& files);
  static std::string Describe(const std::string& name, int version, const std::string& pack);  // its line of the index

 protected:
  void Frame(float seconds) override;
  void OnPaused(bool paused) override;
  void OnQuitting() override { ConfirmPack(); }

 private:
  using Answered = std::function<void(std::optional<std::string> bytes)>;
  Routine Watch();
  void Fetch(const Setting<const char*>& setting, const std::string& path, float seconds, Answered answered);
  void HandleIndex(const std::optional<std::string>& text);
  void LoadNext();
  void LoadPack(const Pack& pack);
  void Install(const std::string& bytes);
  void ConfirmPack();
  void Handled();
  void Finish();

  std::function<void()> finish_;
  std::deque<Pack> waiting_;
  int loading_ = 0;
  bool timeOut_ = false, testMode_ = false;
  bool isPackUnconfirmed_ = false;  // a pack is in use, and the start has not ended
  std::string folder_;
};
