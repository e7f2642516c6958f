// The heroes that the player owns, their levels, and the five decks. The player owns a hero if the hero has a level.
//
// A newer build of the game may have added a hero to this save that this build doesn't know. He stays in the save, but
// his slot in a deck reads as empty.
#pragma once

#include <string>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "foundation/values/profile_records.h"
#include "playerdata/saving/save_data.h"

struct UserHeroData : SaveData {
  using Deck = OrderedMap<int, CharacterType>;  // slots 1 to 5

  int CurrentDeckNo = 1;
  OrderedMap<int, std::string> DeckNameDictionary;
  OrderedMap<CharacterType, ObscuredInteger> HeroCardCountDictionary, HeroCardLevelDictionary, HeroCardAwakeDictionary,
      HeroCardInfusionDictionary;
  OrderedMap<int, Deck> HeroDeckDictionary;
  std::vector<CharacterType> NewHeroCardList;  // heroes that the player hasn't looked at yet
  std::vector<UserHero> StageClearHeroList;    // the team that cleared the last stage, for the leaderboards
  int ConvertHero = 0;  // 2: cards of fully awake heroes must still be turned into soul stones; 0: not checked yet
  FIELDS(CurrentDeckNo, DeckNameDictionary, HeroCardCountDictionary, HeroCardLevelDictionary, HeroCardAwakeDictionary,
         HeroCardInfusionDictionary, HeroDeckDictionary, NewHeroCardList, StageClearHeroList, ConvertHero)
  void Initialize();
  void AfterLoad();

  // ---- levels; 0 for a hero that the player doesn't own ----
  int GetHeroCardLevel(CharacterType type) const;
  int GetHeroCardAwakeLevel(CharacterType type) const;
  int GetHeroInfusionLevel(CharacterType characterType) const;
  int GetHeroCardCount(CharacterType type) const;
  // Whether the hero is fully awake, so that each new card becomes a soul stone.
  bool IsFullyAwake(CharacterType type) const;

  // ---- cards ----
  void AddHero(CharacterType type, int amount);  // doesn't save and emits no signal: use AddHeroCard
  void AddHeroCard(CharacterType type, int count);
  void RemoveHeroCard(CharacterType type, int amount);

  // ---- upgrades: the caller has checked the maximum level and paid the price ----
  bool CheckAwakeHeroCard(CharacterType type) const;
  void UpgradeAwakeHeroCard(CharacterType type);
  void UpgradeLevelHeroCard(CharacterType type);
  void UpgradeInfusionLevel(CharacterType characterType);

  // ---- badges of new heroes ----
  bool IsNewHeroCard(CharacterType type) const;
  bool IsNewHeroCard() const { return !NewHeroCardList.empty(); }
  void ClearNewHero();
  void ClearNewHero(CharacterType characterType);

  // ---- decks 1 to 5 ----
  Deck GetDeck() const { return GetDeck(CurrentDeckNo); }  // a copy
  Deck GetDeck(int deckNo) const;
  CharacterType GetDeck(int deckNo, int slotNo) const;
  std::string GetDeckName(int deckNo) const;
  void SetDeckName(const std::string& deckName);
  bool IsEquip(CharacterType type) const;
  void SwapDeck(int deckNo, int slotNo, CharacterType type);
  void SetCurrenctDeckNo(int currenctDeckNo);
  void AddStageClearHeroInfo();
};
