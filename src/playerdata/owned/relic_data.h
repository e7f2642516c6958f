// The relics that the player owns, each a thing of its own, and the five decks; relic deck n belongs to hero deck n.
// Operations say "key" for an owned relic and "id" for a row of the table. One of a kind that only a newer build of the
// game knows is kept as it is, but isn't there for this one.
#pragma once

#include <vector>

#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "foundation/values/profile_records.h"
#include "playerdata/saving/save_data.h"

// In relics of the lowest tier: three of a tier are worth one of the next.
int RelicWorth(Tier tier);

struct UserRelicInfo {
  int Key = 0;
  int RealID = 0;
  ::Tier Tier{};
  int Lv = 1;
  float Exp = 0;  // in all
  FIELDS(Key, RealID, Tier, Lv, Exp)
  PROPERTIES(ID)
  int ID() const;  // of its row at its tier
};

struct UserRelicData : SaveData {
  using Deck = OrderedMap<int, int>;  // slots 1 to 5: a key, or -1

  OrderedMap<int, UserRelicInfo> UserRelicInfoDictionary;
  OrderedMap<int, Deck> RelicDeckDictionary;
  std::vector<int> NewRelicList;               // not looked at yet
  std::vector<UserRelic> StageClearRelicList;  // of the last clear of rift or tower, for the ranking boards
  OrderedMap<int, ObscuredInteger> RelicLevelDictionary, RelicCountDictionary;  // of old saves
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
  void UnequipRelicAll(int key);  // nothing uses it yet
  bool IsEquip(int key) const;    // in an unlocked slot of the current deck
  bool IsInAnyDeck(int key) const;
  bool IsEquipRelic(int realID) const;  // any of this kind

  // ---- coming, going, growing ----
  void AddNewRelic(int realID, Tier tier, bool isNew, int lv, float exp);
  void AddRelicCount(int id, int add);
  void RemoveRelicCount(int id, int amount);

  // What the relic would be after eating these, or a tier higher with them. Those that aren't there count for nothing.
  UserRelicInfo Upgraded(int key, const std::vector<int>& ingredientKeyList) const;
  UserRelicInfo Evolved(int key, const std::vector<int>& ingredientKeyList) const;

  // Any other relic may be fed unless the current deck needs it, until the highest level is reached. A tier costs two
  // of the same kind and tier, or lower ones that are worth as much. Both use up the ingredients; if one of them can't
  // be used, or they are no fair price, they do nothing and answer false.
  bool IsUpgradeMaterial(int key, int ingredientKey) const;
  bool UpgradeRelic(int key, const std::vector<int>& ingredientKeyList);
  bool CanEvolveWith(int key, int ingredientKey) const;
  bool EvolveRelic(int key, const std::vector<int>& ingredientKeyList);

  // ---- new marks ----
  void ClearNewRelic();
  void ClearNewRelic(int key);
  bool IsNewRelic(int key) const;
  bool IsNewRelic() const { return !NewRelicList.empty(); }

  void AddStageClearRelicInfo();

 private:
  void Refresh();
  bool Unequip(int deckNo, int key);
  void Remove(int key);
  void Replace(const UserRelicInfo& grown, const std::vector<int>& ingredientKeyList, int questCount);
};
