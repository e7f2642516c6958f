// The two numbers that show how strong the player is.
#pragma once

float GetPartyRating();  // returns the sum of the ratings of all heroes and relics in the current deck
// Returns the damage bonus that all owned heroes together give in battles, in percent.
float GetSupportRating();
