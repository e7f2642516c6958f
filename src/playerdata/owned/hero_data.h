// The player's heroes with their levels, and his five decks.
#pragma once

#include <string>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/values/masked.h"
#include "foundation/values/ordered_map.h"
#include "foundation/values/profile_records.h"
#include "playerdata/saving/save_data.h"

struct UserHeroData : SaveData {
  using Deck = OrderedMap<int, CharacterType>;  // the heroes in the slots 1 to 5

  int CurrentDeckNo = 1;
  OrderedMap<int, std::string> DeckNameDictionary;
  OrderedMap<CharacterType, ObscuredInteger> HeroCardCountDictionary, HeroCardLevelDictionary, HeroCardAwakeDictionary,
      HeroCardInfusionDictionary;
  OrderedMap<int, Deck> HeroDeckDictionary;
  std::vector<CharacterType> NewHeroCardList;  // heroes that the player hasn't looked at yet
  // The heroes with which the player last won a battle. The leaderboards show them.
  std::vector<UserHero> StageClearHeroList;
  // Whether ConvertSpareCardsToSoulStones must be called. 0: not checked yet; 1: no; 2: yes.
  int ConvertHero = 0;
  FIELDS(CurrentDeckNo, DeckNameDictionary, HeroCardCountDictionary, HeroCardLevelDictionary, HeroCardAwakeDictionary,
         HeroCardInfusionDictionary, HeroDeckDictionary, NewHeroCardList, StageClearHeroList, ConvertHero)
  void Initialize();
  void AfterLoad();

  // ---- levels and cards; 0 for a hero that the player doesn't own ----
  int GetHeroCardLevel(CharacterType type) const;
  int GetHeroCardAwakeLevel(CharacterType type) const;
  int GetHeroInfusionLevel(CharacterType characterType) const;
  // Returns the number of unused cards of this hero. Can be 0 even if the player owns the hero.
  int GetHeroCardCount(CharacterType type) const;
  bool IsFullyAwake(CharacterType type) const;

  // ---- cards ----
  void AddHero(CharacterType type, int cardCount);  // doesn't save the change: call AddHeroCard instead
  // Also unlocks the hero if he is new. If the hero is fully awake, adds soul stones instead of cards.
  void AddHeroCard(CharacterType type, int cardCount);
  void RemoveHeroCard(CharacterType type, int cardCount);

  // ---- upgrades ----
  bool CheckAwakeHeroCard(CharacterType type) const;  // whether the player has enough cards for the next awakening
  void UpgradeAwakeHeroCard(CharacterType type);      // takes the cards, and awakens the hero
  // These two functions raise a level by 1. They don't check the maximum level, and don't charge the player.
  void UpgradeLevelHeroCard(CharacterType type);
  void UpgradeInfusionLevel(CharacterType characterType);

  // ---- badges of new heroes ----
  bool IsNewHeroCard(CharacterType type) const;
  bool IsNewHeroCard() const { return !NewHeroCardList.empty(); }
  void ClearNewHero();
  void ClearNewHero(CharacterType characterType);

  // ---- decks 1 to 5 ----
  Deck GetDeck() const { return GetDeck(CurrentDeckNo); }  // returns a copy
  Deck GetDeck(int deckNo) const;                          // contains None for heroes of newer builds
  CharacterType GetDeck(int deckNo, int slotNo) const;
  std::string GetDeckName(int deckNo) const;
  void SetDeckName(const std::string& deckName);  // names the current deck
  bool IsEquip(CharacterType type) const;         // whether the hero is in the current deck
  // Puts the hero into this slot. If he was in another slot of the deck, the two heroes change places.
  void SwapDeck(int deckNo, int slotNo, CharacterType newHero);
  void SetCurrenctDeckNo(int currenctDeckNo);
  void AddStageClearHeroInfo();  // copies the current deck to StageClearHeroList
};
