// The monsters of each stage, and their strength in it.
#pragma once

#include "foundation/ids/monster_type.h"
#include "tables/table.h"

// The number (No) of a monster within its stage tells its role. Wave schedules and drops refer to this number. So the
// rift and the tower can replace a monster by one with the same role from another stage.
namespace MonsterNumber {
constexpr int First = 101, Last = 108;  // the ordinary monsters of a chapter
constexpr int Helper = 201;             // the workers and cooks of the dungeons
constexpr int Goblin = 401;             // the first goblin that carries a treasure
constexpr int MidBoss = 501, LastBoss = 502;
}  // namespace MonsterNumber

// The role of a monster by its number. The rift and the tower replace only some roles by monsters of other stages.
enum class MonsterRole {
  StageOnly,  // from 600 on: never used in other stages
  Ordinary,   // below 200
  Goblin,     // from 200 to 499, including the helpers: never replaced
  Boss        // from 500 to 599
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
  // The monsters with this role that occur up to a stage level. The stage level is counted over all chapters.
  std::vector<MonsterType> GetRandomMonsterList(MonsterRole role, int higherLevel) const;
  CurrencyType GetMonsterDropItem(MonsterType monsterType) const;

 private:
  OrderedMap<int, OrderedMap<int, Set>> monstersByStage_;
  OrderedMap<MonsterRole, OrderedMap<MonsterType, int>> firstStageLevels_;  // the lowest stage level with this monster
  OrderedMap<MonsterType, CurrencyType> drops_;
};
