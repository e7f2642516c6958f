// The monsters of each stage, and their strength there.
#pragma once

#include "foundation/ids/monster_type.h"
#include "tables/table.h"

// The number (No) of a monster in its stage says which role it has there. Waves and drops refer to this number, and so
// do the rift and the tower, which use monsters of other stages.
namespace MonsterNumber {
constexpr int First = 101, Last = 108;  // the ordinary ones of a chapter
constexpr int Helper = 201;             // the workers and the cooks of the dungeons
constexpr int Goblin = 401;             // the first one that carries the stage's treasure
constexpr int MidBoss = 501, LastBoss = 502;
}  // namespace MonsterNumber

enum class MonsterRole {
  Resident,  // from 600 on: never used in other battles
  Ordinary,  // below 200
  Goblin,    // below 500, also helpers: the rift and the tower don't replace them
  Boss       // below 600
};
constexpr MonsterRole RoleOf(int no) {
  using enum MonsterRole;
  return no < 200 ? Ordinary : no < 500 ? Goblin : no < 600 ? Boss : Resident;
}

struct MonsterData {
  int Chapter = 0, Stage = 0;
  int No = 0;  // number within the stage: see RoleOf
  ::MonsterType MonsterType = ::MonsterType::None;
  float Scale = 1, Hp = 0, Damage = 0;
  float AttackDelay = 0;  // seconds
  float MoveSpeed = 0;
  float Exp = 0;
  float Defense = 0;  // percent
  CurrencyType DropItemID01{};
  FIELDS(Chapter, Stage, No, MonsterType, Scale, Hp, Damage, AttackDelay, MoveSpeed, Exp, Defense, DropItemID01)

  MonsterData ShallowCopy() const { return *this; }  // nothing uses it yet
};

class Table_Monster : public Table<Table_Monster> {
 public:
  using Set = RowMap<int, ::MonsterData>;  // by No

  std::vector<::MonsterData> MonsterData;
  FIELDS(MonsterData)
  void Initialize() override;

  const std::vector<::MonsterData>& MonsterDatas() const { return MonsterData; }  // nothing uses it yet
  const ::MonsterData* GetMonsterData(int chapter, int stage, int no) const {
    return FindRow(sets_, chapter, stage, no);
  }
  const Set* GetMonsterData(int chapter, int stage) const;
  int GetShowMinimumLevel(MonsterType type) const;  // the first chapter with this monster; 0 if there is none
  // The monsters of a role that occur up to a stage level (counted over all chapters).
  std::vector<MonsterType> GetRandomMonsterList(MonsterRole role, int higherLevel) const;
  CurrencyType GetMonsterDropItem(MonsterType monsterType) const;

 private:
  OrderedMap<int, OrderedMap<int, Set>> sets_;
  OrderedMap<MonsterRole, OrderedMap<MonsterType, int>> firstMet_;  // the lowest stage level
  OrderedMap<MonsterType, CurrencyType> drops_;
};
