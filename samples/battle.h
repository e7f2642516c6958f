// A real battle without the game around it: for samples, tests and tools. The player is as strong as they say, and a bot
// may play for him: it picks cards, takes boxes and revives, as a screen would let the player do.
#pragma once

#include <vector>

#include "engine/world/world.h"
#include "foundation/character_type.h"
#include "foundation/travel.h"

// How well the bot chooses: any card, or one that completes a merge.
#define BOT_SKILLS(X) X(None, 0) X(Careless, 1) X(Sensible, 2)
ENUM(BotSkill, int, BOT_SKILLS)

struct BattlePlayer {
  std::vector<CharacterType> deck{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  int level = 1;    // of all his heroes
  int talents = 0;  // levels of each
  BotSkill bot = BotSkill::Sensible;
  bool isTaught = true;  // all lessons are behind him
};

// Below the world's root, on its chance and its clock. The battle has begun when it returns.
void BuildBattle(World& world, const BattlePlayer& player, const BattleCall& call);
