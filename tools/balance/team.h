// How a bot makes his team stronger, and how strong it is.
#pragma once

void Grow();  // heroes, talents, relics, and who is in the team

// What the team's damage and the wall are worth together: twice as much beats about twice as many monsters.
double Strength();
