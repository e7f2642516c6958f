// Buys the shop's simple products: money, tickets, and what is drawn by chance. One call checks, takes the price,
// draws, counts and grants in one frame, so that a save holds all of it or nothing. Screens only show what was won.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/ids/character_type.h"
#include "playerdata/saving/hooks.h"

struct TableShopPriceData;

struct Purchase {
  RewardLists rewards;                   // money, goods, and relics by their ids
  std::vector<CharacterType> heroes;     // in the order in which they were drawn
  std::vector<CharacterType> newHeroes;  // that the player didn't have, each once
  std::vector<int> soulStones;           // places in `heroes` whose card became a soul stone
};

// Whether it gives anything that a player can own, or draws it. The rest is refused before anybody pays.
bool IsSold(const TableShopPriceData& product);

BigInteger BonusOf(const TableShopPriceData& product);  // the part of its reward that is shown as a present

// After a purchase, offers that cost no money can't be bought for a while, nor can any that has a Cooltime in its row.
// 0: it can be bought now.
int GetOfferCooldown(const std::string& shopID);

// `done` gets what was won, or null if nothing was bought. If an advert pays, it may end when the screen that asked is
// gone: the player gets the product all the same. What the phone's store sells comes later (packages.h), and `done`
// gets null.
void BuyProduct(const std::string& shopID, std::function<void(const Purchase*)> done = {});

// Grants what was paid already, and opens the popup that shows it.
Purchase GrantProduct(const TableShopPriceData& product);
