// The heroes that the player owns, how far each has grown, and the five decks. A hero with a level is owned.
//
// A newer build of the game may have gone on with this save, and brought a hero whom this one lacks. He is kept as he
// is, but his place in a deck reads as empty.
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
  std::vector<CharacterType> NewHeroCardList;  // not looked at yet
  std::vector<UserHero> StageClearHeroList;    // who cleared the last stage, for the ranking boards
  int ConvertHero = 0;  // 2: cards that no hero needs any more wait to be turned into soul stones; 0: not yet examined
  FIELDS(CurrentDeckNo, DeckNameDictionary, HeroCardCountDictionary, HeroCardLevelDictionary, HeroCardAwakeDictionary,
         HeroCardInfusionDictionary, HeroDeckDictionary, NewHeroCardList, StageClearHeroList, ConvertHero)
  void Initialize();
  void AfterLoad();

  // ---- growth; 0 for a hero that isn't owned ----
  int GetHeroCardLevel(CharacterType type) const;
  int GetHeroCardAwakeLevel(CharacterType type) const;
  int GetHeroInfusionLevel(CharacterType characterType) const;
  int GetHeroCardCount(CharacterType type) const;
  bool NeedsNoCards(CharacterType type) const;  // it is fully awake: each more becomes a soul stone

  // ---- cards ----
  void AddHero(CharacterType type, int amount);  // without saving or telling: see AddHeroCard
  void AddHeroCard(CharacterType type, int count);
  void RemoveHeroCard(CharacterType type, int amount);

  // ---- upgrades; the caller has checked the caps and paid ----
  bool CheckAwakeHeroCard(CharacterType type) const;
  void UpgradeAwakeHeroCard(CharacterType type);
  void UpgradeLevelHeroCard(CharacterType type);
  void UpgradeInfusionLevel(CharacterType characterType);

  // ---- new marks ----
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
