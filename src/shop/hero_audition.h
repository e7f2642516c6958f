// The Hero Audition (`SpecialRecruit` in the code) shows a board with three heroes. The player pays, and gets cards of
// one of these heroes at random. After that, he can pay for a second hero of the same board, or for a new board.
#pragma once

#include <optional>

#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

struct TableShopPriceData;

struct SpecialRecruitPrice {
  CurrencyType type = CurrencyType::None;
  BigInteger amount;
};

// What the player has received by recruiting once.
struct SpecialRecruitResult {
  int offerNo = 0;  // the offer's number on the board
  CharacterType hero = CharacterType::None;
  int cards = 0;           // the number of cards, or of the pieces or soul stones that the player got instead
  bool isNew = false;      // the player didn't have this hero before
  bool isLevelUp = false;  // SpecialRecruitLevel has increased, so the next boards have better heroes
};

int GetUsedSpecialRecruitCount();  // how many heroes of the current board the player has recruited: 0 to 2

// The player can pay a higher price to get two or three times as many cards. In the following functions,
// `cardCountMultiplier` is 1, 2 or 3.

// Returns the row of the shop's table with the price and the drop rates of the next recruit. Returns null if the player
// has already recruited two of the three heroes on the board.
const TableShopPriceData* GetNextSpecialRecruitPriceRow(int cardCountMultiplier);
std::optional<SpecialRecruitPrice> GetSpecialRecruitPrice(int cardCountMultiplier);  // empty if the row is null

// Returns the probability of each remaining hero, in percent. The key is the number of the hero's offer on the board.
OrderedMap<int, float> GetSpecialRecruitDropRates(int cardCountMultiplier);

std::optional<SpecialRecruitResult> RecruitSpecial(int cardCountMultiplier);  // empty if the player can't pay

bool IsSpecialRerollFree();   // a new board is free after two recruits from the current board, or when its time is over
bool RerollSpecialRecruit();  // replaces the board by a new one; false: the player can't pay
