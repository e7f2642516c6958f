// How a bot makes his team stronger, and how strong it is.
#pragma once

int Grow();  // heroes, talents, relics, and who is in the team; answers how many levels the team's heroes gained

float TeamLevel();   // the mean of its heroes
bool LacksStones();  // somebody of the team could be trained at once, but for his stones

// What the team's damage and the wall are worth together: twice as much beats about twice as many monsters.
double Strength();
