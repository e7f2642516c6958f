// Monsters without heroes: their animations, their debuffs, and their attack on the wall.
#include "battle/actors/debuffs.h"
#include "battle/board/player_skills.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "players/battle.h"
#include "samples/sample.h"

namespace {
// Needs a battle that has already been built, and the name of an existing MonsterType, because the
// parsed value is used directly. The boss flag also changes the monster's number to MidBoss.
MonsterController& PlaceMonster(const char* type, Vec2 position, bool isBoss = false) {
  return *InGameStage::Instance()->Spawner->GenerateMonster(
      {*Parse<MonsterType>(type), isBoss ? MonsterNumber::MidBoss : MonsterNumber::First, position, isBoss});
}
}  // namespace

// One monster for each kind of animation, and a boss behind them.
SAMPLE(Monsters) {
  BuildBattle(world, {.bot = BotSkill::None}, {.stageNo = 3});
  const char* const types[] = {"Normal_Carrot", "Normal_Slime_Green", "Normal_Ghost", "Normal_Bat",
                               "Normal_Snake",  "Normal_Rabbit",      "Boss_Goblin",  "Normal_1_Rock",
                               "Normal_Plant",  "Normal_Phiranha",    "Boss_Golem",   "Boss_Spider_Mushroom"};
  // Four monsters stand in a row, and the integer division i / 4 gives the row. Number 5 lands in
  // column 1 of row 1, at (-1.3, 1.2).
  for (int i = 0; i < int(std::size(types)); ++i)
    PlaceMonster(types[i], {-3.9f + 2.6f * float(i % 4), 3.6f - 2.4f * float(i / 4)});
  // Only this monster gets the boss flag. Those named Boss_ in the list above are placed as
  // ordinary ones.
  PlaceMonster("Boss_Slime_Yellow", {0, 5.2f}, true);
}

SAMPLE(MonsterDebuffs) {
  BuildBattle(world, {.bot = BotSkill::None}, {.stageNo = 3});
  using enum DebuffType;
  int i = 0;
  for (const DebuffType type : {ArmorReduction_Percent, MoveSpeedReduction_Percent, Stun, Freeze, Burn, ElectricShock,
                                Poison, Charm, Miss, AbsoluteZero, Vine}) {
    MonsterController& monster =
        PlaceMonster("Normal_Rabbit", {-3.9f + 2.6f * float(i % 4), 4.2f - 2.6f * float(i / 4)});
    // The strength is 50 for the slower movement and 1 for the other types, ArmorReduction_Percent
    // included.
    monster.Buff->RegistDebuff(type, {}, 20, type == MoveSpeedReduction_Percent ? 50 : 1, 1);
    ++i;
  }
}

// Monsters destroy a damaged wall. The battle allows one spare wall.
SAMPLE(WallRevived) {
  BuildBattle(world, {}, {.stageNo = 3});
  InGameStage& stage = *InGameStage::Instance();
  stage.Skill->RemainReviveCount = 1;
  // The spare wall and the low HP are set before the attackers exist, so that the first fall
  // already finds one revival left.
  stage.Wall->HP().CurHP = 4;
  // Twelve slimes spread from x = -4.4 to 4.4, in a repeating pattern of three heights.
  for (int i = 0; i < 12; ++i)
    PlaceMonster("Normal_Slime_Blue", {-4.4f + 0.8f * float(i), -2.6f + 0.3f * float(i % 3)});
}
