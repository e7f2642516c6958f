// The relics that the player owns, each with its own level and experience, and the five decks. Relic deck n belongs to
// hero deck n. In these functions, `key` is the number of an owned relic, and `id` is the number of a table row. A
// relic that only a newer build of the game knows stays in the save, but is treated as missing.
#pragma once

#include <vector>

#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "foundation/values/profile_records.h"
#include "playerdata/saving/save_data.h"

// How many relics of the lowest tier a relic of this tier is worth. Three relics of a tier are worth one of the next
// tier.
int GetRelicWorth(Tier tier);

struct UserRelicInfo {
  int Key = 0;
  int RealID = 0;
  ::Tier Tier{};
  int Lv = 1;
  float Exp = 0;  // total experience
  FIELDS(Key, RealID, Tier, Lv, Exp)
  PROPERTIES(ID)
  int ID() const;  // the id of the table row for this kind and tier
};

struct UserRelicData : SaveData {
  using Deck = OrderedMap<int, int>;  // slots 1 to 5: the key of a relic, or -1

  OrderedMap<int, UserRelicInfo> UserRelicInfoDictionary;
  OrderedMap<int, Deck> RelicDeckDictionary;
  std::vector<int> NewRelicList;  // keys of relics that the player hasn't looked at yet
  // Equipped relics at the last clear of the rift or the tower, for the leaderboards.
  std::vector<UserRelic> StageClearRelicList;
  OrderedMap<int, ObscuredInteger> RelicLevelDictionary, RelicCountDictionary;  // only in old saves
  FIELDS(UserRelicInfoDictionary, RelicDeckDictionary, NewRelicList, StageClearRelicList, RelicLevelDictionary,
         RelicCountDictionary)
  void Initialize();
  void AfterLoad();

  const UserRelicInfo* GetUserRelicInfo(int key) const;

  // ---- decks ----
  const Deck& GetDeck() const;
  const Deck& GetDeck(int deckNo) const { return RelicDeckDictionary[deckNo]; }
  int GetDeck(int deckNo, int slotNo) const;
  void SwapDeck(int deckNo, int slotNo, int key);
  void UnequipRelic(int key);
  void UnequipRelicAll(int key);  // removes the relic from all decks
  bool IsEquip(int key) const;    // in an unlocked slot of the current deck
  bool IsInAnyDeck(int key) const;
  bool IsEquipRelic(int realID) const;  // whether any relic of this kind is equipped

  // ---- adding and removing ----
  void AddNewRelic(int realID, Tier tier, bool isNew, int lv, float exp);
  void AddRelicCount(int id, int count);
  void RemoveRelicCount(int id, int amount);

  // ---- upgrade and evolution ----

  // Return the relic as it would be after an upgrade or an evolution with these ingredients. Missing relics are
  // ignored.
  UserRelicInfo GetUpgradedRelic(int key, const std::vector<int>& ingredientKeyList) const;
  UserRelicInfo GetEvolvedRelic(int key, const std::vector<int>& ingredientKeyList) const;

  // An upgrade needs any other relics that aren't equipped in the current deck, and is possible below the highest
  // level. An evolution raises the tier. It needs two relics of the same kind and tier, or lower ones of the same
  // worth. Both functions use up the ingredients. If an ingredient can't be used, or the worth doesn't match, they
  // change nothing and return false.
  bool IsUpgradeMaterial(int key, int ingredientKey) const;
  bool UpgradeRelic(int key, const std::vector<int>& ingredientKeyList);
  bool CanEvolveWith(int key, int ingredientKey) const;
  bool EvolveRelic(int key, const std::vector<int>& ingredientKeyList);

  // ---- badges of new relics ----
  void ClearNewRelic();
  void ClearNewRelic(int key);
  bool IsNewRelic(int key) const;
  bool IsNewRelic() const { return !NewRelicList.empty(); }

  void AddStageClearRelicInfo();

 private:
  void SaveAndNotify();
  bool RemoveFromDeck(int deckNo, int key);
  void RemoveRelic(int key);
  void ReplaceRelic(const UserRelicInfo& upgradedRelic, const std::vector<int>& ingredientKeyList, int questCount);
};
