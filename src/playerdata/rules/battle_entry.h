// An entry into a battle, and its price. A stage costs energy, a dungeon costs a ticket, and the tower costs either of
// them. The rift also costs a rift stone of its level. If the player has no ticket for a dungeon, he can watch an
// advert instead, a few times a day. A sweep, which gives the rewards without a battle, costs the same.
//
//   const Entry entry{{.chapterNo = 1, .stageNo = 4}};
//   if (entry.Pay()) ...
//
// The price is fixed when the Entry is created. So an entry that is free during a tutorial stays free until the battle
// has loaded.
#pragma once

#include "foundation/runtime/scene_changer.h"

struct BattleEntry {
  BattleSetup setup;
  bool isSweep = false;
  CurrencyType currency =
      GetDefaultCurrency(setup.stageType, isSweep);  // to enter the tower with a ticket, set the ticket here

  // Returns Energy, a ticket, Ad for an advert, or Free.
  static CurrencyType GetDefaultCurrency(StageType battle, bool isSweep = false);
  int GetPrice() const;  // the needed amount of the currency `price`

  // Whether the player has reached this battle, and has a stone for the rift. Doesn't check whether a week of the rift
  // runs.
  bool IsOpen() const;
  bool CanPay() const;
  // Checks IsOpen and CanPay, and takes the whole price or nothing. An advert must have been watched before. If the
  // player doesn't have enough, a popup offers him the missing currency.
  bool Pay() const;
};

bool CanPayEntry(StageType dungeon);  // with any type of payment
bool CanEnterTower();                 // whether a floor remains, and the player can pay for it
