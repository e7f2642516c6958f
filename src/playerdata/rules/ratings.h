// How strong the player is, in the two numbers that the screens show.
#pragma once

float PartyRating();    // of the present deck: its heroes and relics
float SupportRating();  // percent of damage that all owned heroes add, also those that stay at home
