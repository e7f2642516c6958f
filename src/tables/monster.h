// The monsters of each stage, and what they can do there.
#pragma once

#include "foundation/ids/monster_type.h"
#include "tables/table.h"

// A monster's number in its stage's set says who it is there. Waves, drops and borrowed battles go by it.
namespace MonsterNumber {
constexpr int First = 101, Last = 108;  // the ordinary ones of a chapter
constexpr int Helper = 201;             // the workers and the cooks of the dungeons
constexpr int Goblin = 401;             // the first who carries the stage's treasure
constexpr int MidBoss = 501, LastBoss = 502;
}  // namespace MonsterNumber

enum class MonsterRole {
  Resident,  // from 600 on: never drawn for another battle
  Ordinary,  // below 200
  Goblin,    // below 500, and so are helpers: nobody takes their place in the rift and the tower
  Boss       // below 600
};
constexpr MonsterRole RoleOf(int no) {
  using enum MonsterRole;
  return no < 200 ? Ordinary : no < 500 ? Goblin : no < 600 ? Boss : Resident;
}

struct MonsterData {
  int Chapter = 0, Stage = 0;
  int No = 0;  // in the stage's set: see RoleOf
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
  using Set = RowMap<int, ::MonsterData>;  // by No

  std::vector<::MonsterData> MonsterData;
  FIELDS(MonsterData)
  void Initialize() override;

  const std::vector<::MonsterData>& MonsterDatas() const { return MonsterData; }
  const ::MonsterData* GetMonsterData(int chapter, int stage, int no) const {
    return FindRow(sets_, chapter, stage, no);
  }
  const Set* GetMonsterData(int chapter, int stage) const;
  int GetShowMinimumLevel(MonsterType type) const;  // the chapter where it is first met; 0: nowhere
  // The monsters of a role that are met up to a running stage level.
  std::vector<MonsterType> GetRandomMonsterList(MonsterRole role, int higherLevel) const;
  CurrencyType GetMonsterDropItem(MonsterType monsterType) const;

 private:
  OrderedMap<int, OrderedMap<int, Set>> sets_;
  OrderedMap<MonsterRole, OrderedMap<MonsterType, int>> firstMet_;  // the lowest stage level
  OrderedMap<MonsterType, CurrencyType> drops_;
};
