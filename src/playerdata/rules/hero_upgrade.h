// The three upgrades of a hero and their prices:
//   level      costs money and stones
//   awakening  costs cards of the hero. Raises his maximum level
//   infusion   costs soul stones. Needs the maximum level
#pragma once

#include "engine/base/signal.h"
#include "foundation/ids/character_type.h"

struct HeroLevels {
  CharacterType hero = CharacterType::None;
  int level = 0, awakening = 0, infusion = 0;  // all 0 if the player doesn't own the hero

  static HeroLevels GetPlayerHero(CharacterType hero);  // returns the levels that the player's hero has now
  int GetMaxLevel() const;  // returns the highest `level` that is possible with this awakening and infusion
  bool IsMaxLevel() const { return level >= GetMaxLevel(); }
  bool IsFullyAwake() const;
};

// Whether the player can pay for any upgrade of this hero.
bool CanUpgradeHero(CharacterType hero);
bool CanUpgradeTeam();  // whether any hero in the deck can be upgraded

// ---- purchases: each function takes the price and upgrades the hero, or returns false and changes nothing ----

bool UpgradeHero(CharacterType hero);
bool AwakenHero(CharacterType hero);
bool InfuseHero(CharacterType hero);  // if the player has too few soul stones, a popup tells him

// Emitted when UpgradeHero fails, because the player has too few stones.
Signal<>& StonesMissing();
