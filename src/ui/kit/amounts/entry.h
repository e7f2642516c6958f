// How screens lead into a battle: with an advert if that is the price, and without paying before it stands.
//
//   EnterBattle({{.chapterNo = 1, .stageNo = 4}});
#pragma once

#include <functional>

#include "playerdata/rules/entry.h"

// Lets the player watch the advert, if one is the price. `ready` comes if the entry can be paid then: maybe later, when
// the screen that asked is gone. What is missing is offered in a small shop.
void PrepareEntry(const Entry& entry, std::function<void()> ready);

// Goes there, and pays when the battle stands. Nothing happens while another way is taken. Play what leads up to it
// first.
void EnterBattle(const Entry& entry);
