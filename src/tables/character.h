// The heroes: their strength, and the costs of upgrading, awakening and infusing them. Functions that need the player's
// save are defined in playerdata/owned/table_player_functions.cpp.
#pragma once

#include "foundation/ids/ability_type.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"
#include "tables/table.h"

struct CharacterData {
  ::CharacterType CharacterType = ::CharacterType::None;
  bool Hide = false;  // the lists of heroes by tier and by element don't contain this hero
  ::Tier Tier{};
  AttributeType Type{};
  float Damage = 0;
  float AttackDelay = 0;                                        // seconds
  float LD_PosX = 0, LD_PosY = 0, LD_Width = 0, LD_Height = 0;  // position and size of the large picture
  float Rating = 0;
  int Support = 0;  // the attack power, in percent, that an owned hero gives to all heroes in battle
  FIELDS(CharacterType, Hide, Tier, Type, Damage, AttackDelay, LD_PosX, LD_PosY, LD_Width, LD_Height, Rating, Support)

  std::string Name() const;
  std::string Desc() const;
  float DefaultRating(int infusionLv) const;
  float GetRating(int lv, int infusionLv, int awakeLv) const;
  float GetSupporting(int lv) const;  // increases with every tenth level

  // If one of these functions has no parameter for a level, it uses the hero's level in the player's save.
  float GetDamage() const;  // includes infusion
  float GetRating() const;
  float GetRating(int lv) const;
  float GetRating(int lv, int infusionLv) const;
};

struct CharacterUpgradeData {
  ::Tier Tier{};
  int Level = 0;  // the level before the upgrade
  // The awakening level that the hero needs for this upgrade.
  int NeedAwakeLevel = 0;
  ::CurrencyType CurrencyType{};
  std::string CurrencyValue, NeedStoneCount;
  FIELDS(Tier, Level, NeedAwakeLevel, CurrencyType, CurrencyValue, NeedStoneCount)

  void Initialize();
  bool IsFreeUpgrade(CharacterType characterType) const;  // the first upgrade is free, because a tutorial shows it
  BigInteger Currency_Money, Currency_Stone;
};

struct CharacterUpgradeDamageData {
  ::Tier Tier{};
  float DamageUp = 0;  // percent per level
  FIELDS(Tier, DamageUp)
};

struct CharacterInfusionData {
  ::Tier Tier{};
  int AddLevel = 0;    // added to the hero's maximum level by each infusion
  float DamageUp = 0;  // percent
  int NeedStoneCount = 0, IncreaseStoneCount = 0;
  FIELDS(Tier, AddLevel, DamageUp, NeedStoneCount, IncreaseStoneCount)
  int GetNeedStoneCount(int level) const { return NeedStoneCount + (level - 1) * IncreaseStoneCount; }
};

struct CharacterAwakeData {
  ::Tier Tier{};
  int Level = 0;  // the awakening level before this step
  int NeedCardCount = 0;
  FIELDS(Tier, Level, NeedCardCount)
};

struct CharacterAwakeAbilityData {
  ::CharacterType CharacterType = ::CharacterType::None;
  int Lv = 0;  // the awakening level
  UpgradeAbilityType Type{};
  float Value01 = 0, Value02 = 0, Value03 = 0;  // for abilities of a skill, Value01 is its step and Value02 the amount
  FIELDS(CharacterType, Lv, Type, Value01, Value02, Value03)
};

class Table_Character : public Table<Table_Character> {
 public:
  std::vector<::CharacterData> CharacterData;
  std::vector<::CharacterUpgradeData> CharacterUpgradeData;
  std::vector<::CharacterUpgradeDamageData> CharacterUpgradeDamageData;
  std::vector<::CharacterInfusionData> CharacterInfusionData;
  std::vector<::CharacterAwakeData> CharacterAwakeData;
  std::vector<::CharacterAwakeAbilityData> CharacterAwakeAbilityData;
  FIELDS(CharacterData, CharacterUpgradeData, CharacterUpgradeDamageData, CharacterInfusionData, CharacterAwakeData,
         CharacterAwakeAbilityData)
  void Initialize() override;

  const ::CharacterData* GetCharacterData(CharacterType characterType) const { return FindRow(heroes_, characterType); }
  std::vector<CharacterType> GetCharacterTypeList() const { return heroes_.Keys(); }
  std::vector<CharacterType> GetCharacterTypeList(AttributeType attributeType) const;  // without hidden heroes
  std::vector<CharacterType> GetCharacterList(Tier heroTier) const;                    // without hidden heroes
  // Returns the row with the costs of the upgrade from level `lv`. If `lv` is too high, returns the last row of the
  // table.
  const ::CharacterUpgradeData* GetCharacterUpgradeData(Tier heroTier, int lv) const;
  // These two functions return a factor, such as 1.5, not a percentage.
  float GetCharacterUpgradeTotalDamageUp(Tier heroTier, int lv) const;
  float GetInfusionAddPower(Tier heroTier, int infusionLv) const;
  const ::CharacterInfusionData* GetCharacterInfusionData(Tier heroTier) const { return FindRow(infusions_, heroTier); }
  int GetInfusionAddLevel(Tier heroTier) const;
  int GetInfusionAddLevel(Tier heroTier, int infusionLv) const;
  // Returns how many hero cards the next awakening needs, or the largest int if the hero can't be awakened any more.
  int GetAwakeNeedCardCount(Tier heroTier, int awakeLv) const;
  int GetMaxAwakeLevel(Tier heroTier) const;
  bool IsCharacterMaxAwakeLevel(Tier heroTier, int awakeLv) const { return awakeLv >= GetMaxAwakeLevel(heroTier); }
  int GetMaxLevel(CharacterType characterType, Tier heroTier, int awakeLv, int infusionLv) const;
  bool IsCharacterMaxLevel(CharacterType characterType, Tier heroTier, int lv, int awakeLv, int infusionLv) const {
    return lv >= GetMaxLevel(characterType, heroTier, awakeLv, infusionLv);
  }
  const RowMap<int, ::CharacterAwakeAbilityData>* GetCharacterAwakeAbilityData(CharacterType type) const {
    return awakeAbilities_.Find(type);
  }

 private:
  RowMap<CharacterType, ::CharacterData> heroes_;
  OrderedMap<Tier, std::vector<CharacterType>> heroesByTier_;
  OrderedMap<Tier, RowMap<int, ::CharacterUpgradeData>> upgrades_;
  OrderedMap<Tier, int> lastUpgradeLevels_;
  OrderedMap<Tier, OrderedMap<int, int>> maxLevels_;  // by tier and awakening level
  RowMap<Tier, ::CharacterUpgradeDamageData> damageUpgrades_;
  OrderedMap<Tier, RowMap<int, ::CharacterAwakeData>> awakenings_;
  OrderedMap<Tier, int> maxAwakeLevels_;
  OrderedMap<CharacterType, RowMap<int, ::CharacterAwakeAbilityData>> awakeAbilities_;
  RowMap<Tier, ::CharacterInfusionData> infusions_;
};
