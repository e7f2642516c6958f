// The monsters of each stage, and their strength in this stage.
#pragma once

#include "foundation/ids/monster_type.h"
#include "tables/table.h"

// Each monster of a stage has a number (No), which tells its role. Wave schedules and drops use this number instead of
// the MonsterType. So the rift and the tower can replace a monster with another monster of the same role.
namespace MonsterNumber {
constexpr int First = 101, Last = 108;  // the ordinary monsters of a chapter
constexpr int Helper = 201;             // the workers and cooks of the dungeons
constexpr int Goblin = 401;             // the first goblin that carries a treasure
constexpr int MidBoss = 501, LastBoss = 502;
}  // namespace MonsterNumber

// The role of a monster. The rift and the tower replace some monsters by random monsters with the same role.
enum class MonsterRole {
  StageOnly,  // numbers from 600: appears only in its own stage
  Ordinary,   // numbers below 200
  Goblin,     // numbers 200 to 499: goblins and the helpers of dungeons, which are never replaced
  Boss        // numbers 500 to 599
};
constexpr MonsterRole GetMonsterRole(int no) {
  using enum MonsterRole;
  return no < 200 ? Ordinary : no < 500 ? Goblin : no < 600 ? Boss : StageOnly;
}

struct MonsterData {
  int Chapter = 0, Stage = 0;
  int No = 0;  // the number within the stage, see MonsterNumber
  ::MonsterType MonsterType = ::MonsterType::None;
  float Scale = 1, Hp = 0, Damage = 0;
  float AttackDelay = 0;  // seconds
  float MoveSpeed = 0;
  float Exp = 0;
  float Defense = 0;  // percent
  CurrencyType DropItemID01{};
  FIELDS(Chapter, Stage, No, MonsterType, Scale, Hp, Damage, AttackDelay, MoveSpeed, Exp, Defense, DropItemID01)

  MonsterData ShallowCopy() const { return *this; }
};

class Table_Monster : public Table<Table_Monster> {
 public:
  using Set = RowMap<int, ::MonsterData>;  // the monsters of a stage, by No

  std::vector<::MonsterData> MonsterData;
  FIELDS(MonsterData)
  void Initialize() override;

  const std::vector<::MonsterData>& MonsterDatas() const { return MonsterData; }
  const ::MonsterData* GetMonsterData(int chapter, int stage, int no) const {
    return FindRow(monstersByStage_, chapter, stage, no);
  }
  const Set* GetMonsterData(int chapter, int stage) const;
  int GetShowMinimumLevel(MonsterType type) const;  // the first chapter with this monster; 0 if no chapter has it
  // Returns all monsters with this role that appear in the normal stages up to the stage level `maxStageLevel`.
  std::vector<MonsterType> GetRandomMonsterList(MonsterRole role, int maxStageLevel) const;
  CurrencyType GetMonsterDropItem(MonsterType monsterType) const;

 private:
  OrderedMap<int, OrderedMap<int, Set>> monstersByStage_;
  // The lowest stage level at which each monster appears.
  OrderedMap<MonsterRole, OrderedMap<MonsterType, int>> firstAppearancesByRole_;
  OrderedMap<MonsterType, CurrencyType> dropItemsByMonster_;
};
