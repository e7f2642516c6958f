// Upgrades of heroes. Levels cost money and stones, awakenings cost cards of the hero, and after the last awakening,
// infusions cost soul stones of his tier. Screens show a badge on heroes that can be upgraded.
#pragma once

#include "engine/base/signal.h"
#include "foundation/ids/character_type.h"

struct HeroLevels {
  CharacterType hero = CharacterType::None;
  int level = 0, awakening = 0, infusion = 0;  // all 0 if the player doesn't own the hero

  static HeroLevels GetPlayerHero(CharacterType hero);  // the levels of the player's hero
  int GetMaxLevel() const;                              // the highest level that awakening and infusion allow
  bool IsMaxLevel() const { return level >= GetMaxLevel(); }
  bool IsFullyAwake() const;
};

// Whether the player can pay for the next upgrade of an owned hero: his next awakening, his next level, or at the
// highest level his next infusion.
bool CanUpgradeHero(CharacterType hero);
bool CanUpgradeTeam();  // whether any hero in the deck can be upgraded

// ---- purchases: each function checks and takes the price, and returns whether it has upgraded the hero ----

bool UpgradeHero(CharacterType hero);
bool AwakenHero(CharacterType hero);
bool InfuseHero(CharacterType hero);  // if soul stones are missing, a popup tells the player

// Emitted when a hero can't be upgraded because stones are missing. Then the game may offer a package with stones.
Signal<>& StonesMissing();
