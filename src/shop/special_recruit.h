// The special recruit: a board with three heroes. The player pays for a random one of them. Then he can pay for a
// second one, or for a new board.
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

// The result of a recruit. The player has already received the cards.
struct SpecialRecruitResult {
  int heroNumber = 0;  // the hero's number on the board
  CharacterType hero = CharacterType::None;
  int cards = 0;  // for legends, pieces instead of cards
  bool isNew = false;
  bool isSoulStone = false;  // the hero was already at its maximum, so the cards became soul stones
  bool isLevelUp = false;    // the special recruit has reached its next level, with better heroes on its boards
};

int GetSpecialRecruitCount();  // the number of heroes recruited from the current board, 0 to 2

// Returns the shop's row for a recruit with `mul` times the cards (1 to 3). Its RewardType selects the table of drop
// rates. After two recruits there is no row and no price.
const TableShopPriceData* GetSpecialRecruitRow(int mul);
std::optional<SpecialRecruitPrice> GetSpecialRecruitPrice(int mul);

// Returns the chance of each remaining hero, in percent, by his number on the board. The rate of a tier is divided
// equally among the board's heroes of this tier.
OrderedMap<int, float> GetSpecialRecruitDropRates(int mul);

std::optional<SpecialRecruitResult> RecruitSpecial(int mul);  // empty if the player couldn't pay

// Replaces the board. This is free after two recruits, or when the board's time is over.
bool IsSpecialRerollFree();
bool RerollSpecialRecruit();  // false: the player couldn't pay
