// The Miracle Box: swaps what the player has too much of, at the fixed rates of the shop's table. Page 1 gives a random
// hero, page 2 a currency or cards of a hero, which the player chooses, page 3 a currency.
#pragma once

#include <optional>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

struct Exchanged {  // it is the player's already
  CharacterType hero = CharacterType::None;
  CurrencyType currency = CurrencyType::None;  // if it is no hero
  BigInteger amount;                           // or cards
  bool isNew = false;
  bool isSoulStone = false;  // what the cards became
};

int CountExchanges(int page, int no);                            // how many times it can be paid
std::vector<CharacterType> GetExchangeHeroes(int page, int no);  // the choice: those that can still use cards
bool AreAllAwake(int page, int no);                              // heroes are offered, but none can use cards
// None if it wasn't paid, or if the choice isn't offered there.
std::optional<Exchanged> Exchange(int page, int no, int count = 1, CharacterType chosen = CharacterType::None);
