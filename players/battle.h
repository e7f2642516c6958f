// A real battle without the game around it: for samples, tests and tools. The player is as strong as they say, and a
// bot may play for him: it collects, picks cards and takes boxes, as a screen would let the player do.
#pragma once

#include <vector>

#include "engine/world/world.h"
#include "foundation/ids/character_type.h"
#include "foundation/runtime/travel.h"
#include "players/battle_bot.h"

struct BattlePlayer {
  std::vector<CharacterType> deck{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  int level = 1;    // of these heroes
  int talents = 0;  // levels of each
  BotSkill bot = BotSkill::Sensible;
  bool isTaught = true;               // all lessons are behind him
  std::vector<int> awakenings;        // of these heroes; none beyond its end
  std::vector<CharacterType> others;  // he owns, too: they support those who fight
  int othersLevel = 1;
};

// Below the world's root, on its chance and its clock. The battle has begun when it returns.
void BuildBattle(World& world, const BattlePlayer& player, const BattleSetup& call);

// The same for whoever the player's data describe. The bot, if one is asked for, lives as long as
// the stage.
BattleBot* BeginBattle(World& world, const BattleSetup& call, BotSkill skill);
