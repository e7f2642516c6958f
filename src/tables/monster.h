// The monsters of each stage, and what they can do there.
#pragma once

#include "foundation/ids/monster_type.h"
#include "tables/table.h"

struct MonsterData {
  int Chapter = 0, Stage = 0;
  int No = 0;  // in the stage's set; its range says what kind it is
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
  // The monsters of a category that are met up to a running stage level.
  std::vector<MonsterType> GetRandomMonsterList(int type, int higherLevel) const;
  CurrencyType GetMonsterDropItem(MonsterType monsterType) const;

  // 1 ordinary (No below 200), 2 goblins (below 500), 3 mid bosses (below 600), 0 last bosses.
  static int Category(int no) { return no < 200 ? 1 : no < 500 ? 2 : no < 600 ? 3 : 0; }

 private:
  OrderedMap<int, OrderedMap<int, Set>> sets_;
  OrderedMap<int, OrderedMap<MonsterType, int>> firstMet_;  // by category: the lowest stage level
  OrderedMap<MonsterType, CurrencyType> drops_;
};
