// Battles without the rest of the game, for samples, tests and tools. The caller sets how strong the player is. A bot
// can play for him: it collects drops, chooses cards and takes boxes.
#pragma once

#include <vector>

#include "engine/world/world.h"
#include "foundation/ids/character_type.h"
#include "foundation/runtime/scene_changer.h"
#include "players/battle_bot.h"

struct BattlePlayer {
  std::vector<CharacterType> deck{CharacterType::Knight, CharacterType::Archer, CharacterType::IceMage};
  int level = 1;        // of the heroes in the deck
  int talentLevel = 0;  // of each talent
  BotSkill bot = BotSkill::Sensible;
  bool areTutorialsDone = true;
  std::vector<int> awakenings;  // of the heroes in the deck, in the same order; 0 for heroes without an entry
  // Other heroes that the player owns. They increase the attack power of the deck.
  std::vector<CharacterType> supportingHeroes;
  int supportingHeroLevel = 1;
};

// Starts a battle below the world's root. The battle uses the world's random generator and clock, and has begun when
// this function returns.
void BuildBattle(World& world, const BattlePlayer& player, const BattleSetup& setup);

// Starts a battle with the present player. Returns the bot, which is destroyed together with the stage, or null for
// BotSkill::None.
BattleBot* BeginBattle(World& world, const BattleSetup& setup, BotSkill skill);
