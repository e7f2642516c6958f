// Starts a battle from a screen. If the price is an advert, the advert plays first. Everything else is paid only after
// the battle has loaded.
//
//   EnterBattle({{.chapterNo = 1, .stageNo = 4}});
#pragma once

#include <functional>

#include "playerdata/rules/battle_entry.h"

// Plays the advert if that is the price, then calls `ready` if the player can still pay for the entry. The screen that
// has called this may be closed by then. If the player lacks something, opens a small shop instead.
void PrepareEntry(const BattleEntry& entry, std::function<void()> ready);

// Loads the battle, and pays when it has loaded. Does nothing while the game is loading. The caller must end the
// animations of its screen first.
void EnterBattle(const BattleEntry& entry);
