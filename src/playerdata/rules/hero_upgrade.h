// How a hero grows: levels for money and stones, awakenings for its own cards, and beyond them infusions for the soul
// stones of its tier. Lists mark the heroes for which something can be done.
#pragma once

#include "engine/base/signal.h"
#include "foundation/ids/character_type.h"

struct HeroLevels {
  CharacterType hero = CharacterType::None;
  int level = 0, awakening = 0, infusion = 0;  // 0, 0, 0: not owned

  static HeroLevels Of(CharacterType hero);  // the player's own
  int Cap() const;                           // the highest level that awakening and infusion allow
  bool IsAtCap() const { return level >= Cap(); }
  bool IsFullyAwake() const;
};

// An owned hero has the cards for its next awakening; else it can pay the next level; else, at its highest level and
// fully awake, it can pay the next infusion.
bool CanUpgradeHero(CharacterType hero);
bool CanUpgradeTeam();  // any of it

// ---- purchases: each checks, pays and grants in one step, and answers whether it did ----

bool UpgradeHero(CharacterType hero);
bool AwakenHero(CharacterType hero);
bool InfuseHero(CharacterType hero);  // says so if soul stones are missing

// A hero could be trained, but for its stones: the moment to offer some.
Signal<>& StonesMissing();
