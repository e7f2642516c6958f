// Sells the shop's simple products: currencies, tickets, and random heroes and relics. BuyProduct checks and takes the
// price, rolls and grants the reward in the same frame, so that a save contains the whole purchase or nothing of it.
// Screens only show the result.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/ids/character_type.h"
#include "playerdata/saving/hooks.h"

struct TableShopPriceData;

// What the player got for a purchase.
struct Purchase {
  RewardLists rewards;                   // currencies, items, and relics by their ids
  std::vector<CharacterType> heroes;     // in the order in which they were rolled
  std::vector<CharacterType> newHeroes;  // heroes that the player didn't own before, each once
  std::vector<int> soulStones;           // indices in `heroes` of cards that became soul stones
};

// Whether the reward of the product can be granted. Other products must not be sold.
bool CanBeGranted(const TableShopPriceData& product);

BigInteger GetBonusReward(const TableShopPriceData& product);  // the part of the reward that is shown as a bonus

// Returns the seconds until the product can be bought again, or 0 if it can be bought now. Free products have a
// cooldown after each purchase, and so have all products with a Cooltime in their row.
int GetOfferCooldown(const std::string& shopID);

// Buys a product. Then it calls `onFinished` with the reward, or with null if nothing was bought. For in-app products
// `onFinished` always gets null, because InAppManager delivers them later (packages.h). If the price is an advert, the
// player gets the product even if the screen that called BuyProduct is closed in the meantime.
void BuyProduct(const std::string& shopID, std::function<void(const Purchase*)> onFinished = {});

// Grants the reward of a product that is already paid, and opens the popup that shows it.
Purchase GrantProduct(const TableShopPriceData& product);
