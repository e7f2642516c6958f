// The two numbers that show how strong the player is.
#pragma once

float GetPartyRating();    // the strength of the heroes and relics in the present deck
float GetSupportRating();  // the damage that all owned heroes add, in percent, also those that aren't in the deck
