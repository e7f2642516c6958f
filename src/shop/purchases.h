// Sells single products: currencies, tickets, and random heroes and relics.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/ids/character_type.h"
#include "playerdata/saving/game_callbacks.h"

struct TableShopPriceData;

// The rewards that the player has received for a purchase.
struct Purchase {
  RewardLists rewards;                   // currencies, items, and relics by their ids
  std::vector<CharacterType> heroes;     // in the order in which they were rolled
  std::vector<CharacterType> newHeroes;  // heroes that the player didn't own before, each once
  // Indices in `heroes`. These heroes can't use more cards, so their cards became soul stones.
  std::vector<int> soulStones;
};

// Returns whether the product has a reward that can be granted. Other products must not be sold.
bool CanDeliverProduct(const TableShopPriceData& product);

BigInteger GetBonusReward(const TableShopPriceData& product);  // the part of product.Reward that is shown as a bonus

// Returns the seconds until the player can buy the product again, or 0 if he can buy it now.
int GetOfferCooldown(const std::string& shopID);

// Buys a product, and then calls `onFinished`. `purchase` is null if the purchase has failed, or if the game will
// deliver the product later.
void BuyProduct(const std::string& shopID, std::function<void(const Purchase* purchase)> onFinished = {});

// Grants the reward of a product that is already paid, and opens a popup that shows the reward.
Purchase GrantProduct(const TableShopPriceData& product);
