// What a bot does at home, as the game lets any player do it: it claims, buys, recruits, and looks after the diner.
#pragma once

void Claim();       // mails, quests, attendance, achievements
void Shop();        // the day's offers, and everything that tickets draw
void BuildDiner();  // all that can be built
void ClaimTips();
