// The three upgrades of a hero and their prices:
//   level      costs money and stones
//   awakening  costs cards of the hero, and raises his maximum level
//   infusion   costs soul stones, and is only possible at the maximum level
#pragma once

#include "engine/base/signal.h"
#include "foundation/ids/character_type.h"

struct HeroLevels {
  CharacterType hero = CharacterType::None;
  int level = 0, awakening = 0, infusion = 0;  // all 0 if the player doesn't own the hero

  static HeroLevels GetPlayerHeroLevels(CharacterType hero);  // returns the levels that the player's hero has now
  int GetMaxLevel() const;  // returns the highest `level` that is possible with this awakening and infusion
  bool IsMaxLevel() const { return level >= GetMaxLevel(); }
  bool IsFullyAwake() const;
};

// Whether the player can pay for at least one of this hero's three upgrades.
bool HasAffordableUpgrade(CharacterType hero);
bool HasAffordableTeamUpgrade();  // whether the player can pay for an upgrade of at least one hero in the deck

// ---- purchases: these functions charge the player, and return false if the upgrade isn't possible ----

bool UpgradeHero(CharacterType hero);
bool AwakenHero(CharacterType hero);
bool InfuseHero(CharacterType hero);  // opens a popup if the player has too few soul stones

// Emitted if the player has too few stones for UpgradeHero.
Signal<>& StonesMissing();
