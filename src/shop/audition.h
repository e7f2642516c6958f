// The audition: a board of three heroes. The player pays to have one of them drawn, once more for a second one, or for
// another board.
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

struct SpecialRecruitPick {  // all of it is the player's already
  int no = 0;                // of the board
  CharacterType hero = CharacterType::None;
  int cards = 0;  // or pieces of a legend
  bool isNew = false;
  bool isSoulStone = false;  // what the cards became
  bool isLevelUp = false;    // the next boards are better
};

int CountSpecialRecruits();  // that were drawn from the present board: at most two

// For `mul` times the cards: 1, 2 or 3. The row names the chances that count. After two picks there is no row and no
// price.
const TableShopPriceData* GetSpecialRecruitRow(int mul);
std::optional<SpecialRecruitPrice> GetSpecialRecruitPrice(int mul);

// The chance of each hero that is still on the board, in percent, by his number there. A tier has its chance, and two
// heroes of one tier share it.
OrderedMap<int, float> GetSpecialRecruitDropRates(int mul);

std::optional<SpecialRecruitPick> RecruitSpecial(int mul);  // none if it wasn't paid

// Another board. It costs nothing after two picks or when the offer's time is over.
bool IsSpecialRerollFree();
bool RerollSpecialRecruit();
