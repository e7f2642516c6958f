// Relics. The same relic (RealID) exists in up to four tiers. The ID of a row is RealID + 1000000 x (tier + 1). A relic
// has the default ability of its own tier, which increases with the relic's level, and the fixed bonuses of its own
// tier and all lower tiers. Functions that need the player's save are defined in
// playerdata/owned/table_player_functions.cpp.
#pragma once

#include "foundation/ids/ability_type.h"
#include "foundation/ids/types.h"
#include "tables/table.h"

// Whether the ability improves only heroes of certain elements.
bool ImprovesOnlyCertainElements(UpgradeAbilityType ability);

struct TableRelicItemData {
  int ID = 0, RealID = 0;
  bool Hide = false;
  UpgradeAbilityType DefaultAbility{};
  std::string DefaultTarget01, DefaultTarget02;  // an element, a hero or a skill step, depending on the ability
  float DefaultRate = 0;                         // the increase per level
  std::string Target01, Target02;
  UpgradeAbilityType Ability{};
  float Rate = 0;
  FIELDS(ID, RealID, Hide, DefaultAbility, DefaultTarget01, DefaultTarget02, DefaultRate, Target01, Target02, Ability,
         Rate)

  std::string Name() const;
  std::string Desc() const;
  ::Tier Tier() const;
  std::string DefaultAbilityTitle() const;
  std::string GetDefaultTarget01() const { return DefaultTarget01.empty() ? "-1" : DefaultTarget01; }
  std::string GetTarget01() const { return Target01.empty() ? "-1" : Target01; }
  int GetTarget02() const;  // -1 if Target02 isn't a number
  const TableRelicItemData* GetNextTierData() const;

  // Returns how much this relic increases the strength of the heroes in the player's deck.
  float GetRating(int level) const;
  // Adds to `rating` how much a single ability of the relic increases the strength of the heroes.
  void AddRating(UpgradeAbilityType type, const std::string& target01, const std::string& target02, float ability,
                 float& rating) const;
};

struct TableRelicUpgradeData {
  ::Tier Tier{};
  int Lv = 0;
  float Exp = 0;  // the total experience that the relic needs for the next level
  FIELDS(Tier, Lv, Exp)
};

struct TableRelicSlotData {
  int SlotNo = 0, UnlockLv = 0;
  FIELDS(SlotNo, UnlockLv)
};

struct TableRelicConvert {  // converts relic ids of old saves
  int ID = 0, NextID = 0;
  Tier NextTier{};
  FIELDS(ID, NextID, NextTier)
};

class Table_Relic : public Table<Table_Relic> {
 public:
  static constexpr int TierMod = 1000000;

  std::vector<TableRelicItemData> RelicInfo;
  std::vector<TableRelicUpgradeData> RelicUpgrade;
  std::vector<TableRelicSlotData> RelicSlot;
  std::vector<TableRelicConvert> RelicConvert;
  FIELDS(RelicInfo, RelicUpgrade, RelicSlot, RelicConvert)
  void Initialize() override;

  static Tier ConvertTier(int id) { return Tier(id / TierMod - 1); }
  static int ConvertID(int id, Tier tier) { return id % TierMod + TierMod * (int(tier) + 1); }

  const TableRelicItemData* GetRelicData(int id) const { return FindRow(relics_, id); }
  std::vector<int> GetRelicKeyList() const { return relics_.Keys(); }
  std::vector<int> GetRelicRealKeyList() const { return relicsByRealID_.Keys(); }  // each RealID, without hidden relics
  std::vector<int> GetRelicRealKeyList(Tier tier) const;  // the IDs of the same relics in this tier
  const TableRelicUpgradeData* GetRelicUpgradeData(Tier type, int lv) const { return FindRow(upgrades_, type, lv); }
  // Returns the new level of a relic after it has gained experience. `lv` is its old level, and `totalExp` is all its
  // experience since level 1. Sets `remainExp` to the experience since the last level-up.
  int GetRelicLevel(Tier tier, int lv, float totalExp, float& remainExp) const;
  // Returns the relic's progress from its present level to the next level, from 0 to 1.
  float GetRelicExpFillAmount(Tier tier, int lv, float exp) const;
  bool IsRelicMaxLevel(Tier tier, int lv) const { return !GetRelicUpgradeData(tier, lv + 1); }
  int GetRelicMaxLevel(Tier tier) const;
  bool IsUnlockRelicSlot(int slotNo) const;  // whether the player's level is high enough
  int GetUnlockRelicSlotLevel(int slotNo) const;
  bool IsUnlockRelicSlotLevel(int level) const;  // whether this level unlocks a slot

 private:
  RowMap<int, TableRelicItemData> relics_;
  OrderedMap<int, RowMap<Tier, TableRelicItemData>> relicsByRealID_;
  OrderedMap<Tier, RowMap<int, TableRelicUpgradeData>> upgrades_;
  OrderedMap<int, int> slotUnlockLevels_;
};
