// The way into a battle, and what it costs. A stage takes energy and a dungeon a ticket, the tower either of them; the
// rift also takes a stone of its level. Where a dungeon's tickets are used up, an advert of the day pays. A sweep,
// which needs no fight, costs the same.
//
//   const Entry entry{{.chapterNo = 1, .stageNo = 4}};
//   if (entry.Pay()) ...
//
// It is priced once, when it is made: what a lesson gives for free stays free until the battle stands.
#pragma once

#include "foundation/runtime/travel.h"

struct Entry {
  BattleSetup battle;
  bool isSweep = false;
  CurrencyType price = UsualPrice(battle.stageType, isSweep);  // a ticket for the tower must be asked for

  // Energy, a ticket, an advert (Ad), or Free.
  static CurrencyType UsualPrice(StageType battle, bool isSweep = false);
  int Amount() const;  // of it

  // The player has come so far, and has the rift's stone. Whether the rift's week runs is the boards' matter.
  bool IsOpen() const;
  bool CanPay() const;
  // Checks both, and takes all of it or nothing. An advert was watched before. What is missing is offered in a small
  // shop.
  bool Pay() const;
};

bool CanPayEntry(StageType dungeon);  // by any means
bool CanClimbTower();                 // a floor is left, and can be paid
