// The relics that the player owns, and the five decks of relics. Relic deck n belongs to hero deck n.
//
// Relics have three numbers:
//   key      identifies one owned relic
//   id       identifies a row of the table: a kind of relic with a tier
//   real id  identifies a kind of relic, independent of the tier
//
// The save may contain a relic of a newer build that this build doesn't know. This relic stays in the save, but the
// functions treat it as missing.
#pragma once

#include <vector>

#include "foundation/ids/types.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "foundation/values/profile_records.h"
#include "playerdata/saving/save_data.h"

// Returns how much a relic is worth as an ingredient: 1 for the lowest tier, then 3, 9, 27 and so on.
int GetWorthInLowestTierRelics(Tier tier);

struct UserRelicInfo {
  int Key = 0;
  int RealID = 0;
  ::Tier Tier{};
  int Lv = 1;
  float Exp = 0;  // the total experience, not only since the last level
  FIELDS(Key, RealID, Tier, Lv, Exp)
  PROPERTIES(ID)
  int ID() const;  // the id of the table row for this kind and tier
};

struct UserRelicData : SaveData {
  using Deck = OrderedMap<int, int>;  // slots 1 to 5: the key of a relic, or -1

  OrderedMap<int, UserRelicInfo> UserRelicInfoDictionary;
  OrderedMap<int, Deck> RelicDeckDictionary;
  std::vector<int> NewRelicList;  // keys of relics that the player hasn't looked at yet
  // The relics with which the player last won a battle. The leaderboards show them.
  std::vector<UserRelic> StageClearRelicList;
  OrderedMap<int, ObscuredInteger> RelicLevelDictionary, RelicCountDictionary;  // only in old saves
  FIELDS(UserRelicInfoDictionary, RelicDeckDictionary, NewRelicList, StageClearRelicList, RelicLevelDictionary,
         RelicCountDictionary)
  void Initialize();
  void AfterLoad();

  const UserRelicInfo* GetUserRelicInfo(int relicKey) const;

  // ---- decks ----
  const Deck& GetDeck() const;
  const Deck& GetDeck(int deckNo) const { return RelicDeckDictionary[deckNo]; }
  int GetDeck(int deckNo, int slotNo) const;
  // Puts the relic into this slot. If the relic was in another slot of the deck, the two relics change places.
  void SwapDeck(int deckNo, int slotNo, int newRelicKey);
  void UnequipRelic(int relicKey);     // removes the relic from the current deck
  void UnequipRelicAll(int relicKey);  // removes the relic from all decks
  bool IsEquip(int relicKey) const;    // whether the relic is in an unlocked slot of the current deck
  bool IsInAnyDeck(int relicKey) const;
  bool IsEquipRelic(int realID) const;  // whether any relic of this kind is equipped

  // ---- adding and removing ----
  void AddNewRelic(int realID, Tier tier, bool isMarkedAsNew, int level, float exp);
  void AddRelicCount(int id, int count);     // adds `count` relics of this kind and tier
  void RemoveRelicCount(int id, int count);  // removes at most `count` relics of this kind and tier

  // ---- upgrade and evolution ----

  // These two functions only calculate the upgraded relic. They don't change the player's relic.
  UserRelicInfo GetUpgradedRelic(int relicKey, const std::vector<int>& ingredientKeyList) const;
  UserRelicInfo GetEvolvedRelic(int relicKey, const std::vector<int>& ingredientKeyList) const;

  // Uses up the ingredients, and raises the experience and the level of the relic. Returns false if the upgrade isn't
  // possible.
  bool UpgradeRelic(int relicKey, const std::vector<int>& ingredientKeyList);
  bool CanUpgradeWith(int relicKey, int ingredientKey) const;  // whether this ingredient can be used

  // Uses up the ingredients, and raises the tier of the relic. The ingredients must be worth as much as two relics of
  // its present tier. Returns false if the evolution isn't possible.
  bool EvolveRelic(int relicKey, const std::vector<int>& ingredientKeyList);
  bool CanEvolveWith(int relicKey, int ingredientKey) const;  // whether this ingredient can be used

  // ---- badges of new relics ----
  void ClearNewRelic();
  void ClearNewRelic(int relicKey);
  bool IsNewRelic(int relicKey) const;
  bool IsNewRelic() const { return !NewRelicList.empty(); }

  void AddStageClearRelicInfo();  // copies the equipped relics to StageClearRelicList

 private:
  void SaveAndApplyRelicChanges();
  bool RemoveFromDeck(int deckNo, int relicKey);
  void RemoveRelic(int relicKey);
  void ReplaceRelicAndRemoveIngredients(const UserRelicInfo& upgradedRelic, const std::vector<int>& ingredientKeyList,
                                        int upgradeCountForQuests);
};
