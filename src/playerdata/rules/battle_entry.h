// The player must pay to enter a battle:
//   a stage costs energy
//   the endless tower costs energy or a ticket
//   the other dungeons cost a ticket. A few times a day, the player can watch an advert instead
//   the rift also costs a rift stone.
// A sweep gives the player the rewards without a battle, and costs the same.
//
//   const BattleEntry entry{{.chapterNo = 1, .stageNo = 4}};
//   if (entry.PayEntryFee()) ...
//
// Create the BattleEntry when the player opens the screen of the battle, because some battles are free during a
// tutorial. Then the battle stays free when the tutorial ends before the battle has loaded.
#pragma once

#include "foundation/runtime/scene_changer.h"

struct BattleEntry {
  BattleSetup setup;
  bool isSweep = false;
  // The currency with which the player pays for the battle. In the tower, he can pay with energy (the default) or with
  // a ticket.
  CurrencyType currency = GetDefaultCurrency(setup.stageType, isSweep);

  // Returns the usual currency for this type of battle: Energy, a ticket, Ad or Free.
  static CurrencyType GetDefaultCurrency(StageType battleType, bool isSweep = false);
  int GetPrice() const;  // returns how much of `currency` the player pays

  // Whether the player has unlocked this battle. For the rift, he also needs a rift stone.
  bool IsOpen() const;
  bool CanPayEntryFee() const;
  // Charges the player. Returns false if the battle isn't open or he can't pay. If he pays with an advert, he must
  // watch it before this call.
  bool PayEntryFee() const;
};

// Whether the player can pay for the entry to this dungeon in any way: with energy, a ticket or an advert.
bool CanPayDungeonEntry(StageType dungeon);
bool CanEnterTower();  // whether the tower has another floor, and the player can pay for it
