// What it takes to enter a battle, and the way in.
//
//   EnterBattle({.stageNo = 4}, {CurrencyType::Energy, 20, "G_Start_Stage"});
#pragma once

#include <functional>
#include <string>

#include "foundation/runtime/travel.h"

struct EntryPrice {
  CurrencyType type = CurrencyType::Energy;
  int amount = 1;
  std::string tag;  // says in the logs what it was paid for
  // A dungeon whose adverts of the day pay when there is nothing left of the currency.
  StageType dungeon = StageType::Normal;
  // Asked before anything is paid, and again when an advert has ended: whether it can still be had.
  std::function<bool()> isThere = [] { return true; };
};

bool CanEnter(const EntryPrice& price);

// For what is won without a battle, too. `paid` comes only if it was, and hears whether by an advert: then maybe later,
// when the screen that asked is gone. What is missing is offered in a small shop.
void PayEntry(const EntryPrice& price, std::function<void(bool byAdvert)> paid);

// Goes there, and pays when the battle stands. Nothing happens while another way is taken. Play what leads up to it
// first. A rift also takes a stone of its level, and opens only while its week runs.
void EnterBattle(const BattleCall& call, EntryPrice price);
