// The Miracle Box is a part of the shop in which the player exchanges currencies that he doesn't need. The rates are
// fixed in the shop's table. For his currency, he gets
// - on page 1: cards of a random hero,
// - on page 2: either another currency, or cards of a hero whom he chooses,
// - on page 3: another currency.
//
// In all functions, `page` and `exchangeNo` are the numbers of the page and of the exchange on this page.
#pragma once

#include <optional>
#include <vector>

#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"

// What the player has received in an exchange.
struct ExchangeResult {
  CharacterType hero = CharacterType::None;
  CurrencyType currency = CurrencyType::None;  // None if the player got a hero
  BigInteger amount;                           // the amount of the currency, or the number of cards
  bool isNew = false;                          // the player didn't have this hero before
  bool isSoulStone = false;                    // the hero can't use more cards, so the player got soul stones instead
};

// Returns how many times the player can pay for the exchange.
int GetAffordableExchangeCount(int page, int exchangeNo);
// Returns the offered heroes who can use more cards.
std::vector<CharacterType> GetExchangeHeroesNotFullyAwake(int page, int exchangeNo);
// Returns true if the exchange offers heroes, but none of them can use more cards.
bool OffersOnlyFullyAwakeHeroes(int page, int exchangeNo);
// Makes an exchange `count` times, or returns std::nullopt if the exchange isn't possible. `requestedHero` is only
// needed if the player can choose a hero.
std::optional<ExchangeResult> Exchange(int page, int exchangeNo, int count = 1,
                                       CharacterType requestedHero = CharacterType::None);
