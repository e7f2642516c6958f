// Starts a battle from a screen. If the price is an advert, it plays first. Everything else is paid only when the
// battle has loaded.
//
//   EnterBattle({{.chapterNo = 1, .stageNo = 4}});
#pragma once

#include <functional>

#include "playerdata/rules/entry.h"

// Plays the advert, if that is the price. Then `ready` is called if the entry can be paid. This may be later, when the
// screen that called has closed. If something is missing, a small shop opens instead.
void PrepareEntry(const Entry& entry, std::function<void()> ready);

// Enters the battle, and pays when it has loaded. Does nothing while the game is loading. Finish animations of the
// screen before the call.
void EnterBattle(const Entry& entry);
