// Starts a battle from a screen. If the player pays with an advert, the advert plays first. Other prices are paid after
// the battle has loaded.
//
//   EnterBattle({{.chapterNo = 1, .stageNo = 4}});
#pragma once

#include <functional>

#include "playerdata/rules/battle_entry.h"

// Calls `onReady` if the player can pay for the entry. If he pays by watching an advert, the advert plays first. If he
// can't pay, a small shop opens instead.
void RequireAffordableEntry(const BattleEntry& entry, std::function<void()> onReady);

// Loads the battle. The player pays when the battle has loaded.
void EnterBattle(const BattleEntry& entry);
