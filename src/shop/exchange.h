// The Miracle Box: exchanges currencies that the player doesn't need for others, at the fixed rates of the shop's
// table. Page 1 gives a random hero. On page 2 the player chooses between a currency and cards of a hero. Page 3 gives
// a currency.
#pragma once

#include <optional>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

// The result of an exchange. The player has already received it.
struct ExchangeResult {
  CharacterType hero = CharacterType::None;
  CurrencyType currency = CurrencyType::None;  // None if the player got a hero
  BigInteger amount;                           // the amount of the currency, or the number of cards
  bool isNew = false;
  bool isSoulStone = false;  // the hero was already at its maximum, so the cards became soul stones
};

int GetAffordableExchangeCount(int page, int no);  // how often the player can pay for it
// Returns the heroes that the player can choose. Heroes that can't use more cards are left out.
std::vector<CharacterType> GetExchangeHeroes(int page, int no);
bool HasOnlyMaxedHeroes(int page, int no);  // whether the exchange offers heroes, but none of them can use more cards
// Pays `count` times and gives the chosen hero's cards, or the currency if `chosen` is None. Returns nothing if the
// player couldn't pay, or if the exchange doesn't offer `chosen`.
std::optional<ExchangeResult> Exchange(int page, int no, int count = 1, CharacterType chosen = CharacterType::None);
