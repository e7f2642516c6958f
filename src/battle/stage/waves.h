// Which monsters come when, how many may be there at once, and the boxes between them.
//
// The clock reports each second once. The rows of the schedule for this second begin then; one row may bring monsters
// several times. If the field is full, new monsters wait hidden. If a row names a monster or a box that doesn't exist,
// only that is missing, and the stage goes on to its end.
#pragma once

#include <deque>
#include <map>

#include "battle/stage/in_game_stage.h"
#include "tables/stage.h"

class BoxObject;
class MonsterController;
struct MonsterParameters;

class InGameMonsterSpawnController : public InGameStageObject {
 public:
  using Monsters = std::vector<Handle<MonsterController>>;

  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  void ActiveSpawnWave(int second);                          // what is due then, once
  MonsterType GetGenerateMonsterType(int no) const;          // what a number of the schedule means in this battle
  std::vector<MonsterType> Horde() const;                    // each kind that comes, without goblins and bosses
  const Monsters& GetMonsters() const { return monsters_; }  // the living and the dying, hidden ones too
  const Monsters& GetBosses() const { return bosses_; }
  MonsterController* GenerateMonster(const MonsterParameters& parameters);  // hidden if there is no room
  virtual void ReturnMonster(MonsterController& monster);                   // it has fallen
  void CheckRemainMonster();                                                // while the clock waits for an empty field
  void AllMonsterDie(const Monsters& monsters, bool includeBoss);
  void SetAllMonseterKnockback();  // everybody up the field, until nobody touches the wall

  void SpawnHiddenBoxReward(const std::string& id, Vec2 pos, bool clears = false);  // true: the field was swept for it
  const std::vector<BoxObject*>& Boxes() const { return boxes_; }                   // that nobody has opened
  void CollectBox();
  void ArriveBox(BoxObject& box);

  bool EnableSpawn = false, BossHour = false;
  int AllMonsterCount = 0;
  int RemainBossCount = 0;       // groups of bosses that are still to come
  int GenerateMonsterCount = 0;  // active ones, without bosses
  int KillCount = 0;

  Vec2 spawnPosition{0, 15}, spawnRange{5, 3};  // middle and size of where they come from
  float headStart = 0;                          // how far those have come that are there at the start
  FIELDS(spawnPosition, spawnRange, headStart)

 protected:
  void Frame(float seconds) override;
  void Join(MonsterController& monster);  // it belongs to the battle from now on

 private:
  struct Group {
    const InGameStageSpawnInfoData* row;
    int left;         // repeats
    float countdown;  // seconds to the next
  };
  void ReadSchedule();
  void Check(const InGameStageSpawnInfoData& row) const;
  void Run(Group& group);  // all that is due
  void GenerateMonsterGroup(const InGameStageSpawnInfoData& row);
  void EndTimeStop();
  Vec2 GetSpawnPosition(bool isBoss) const;
  bool IsFull() const;
  void Release(bool all);
  const Table_InGameStage_Wave::Schedule& Schedule() const;

  std::map<int, MonsterType> kinds_;  // what each number means
  std::vector<int> rushHours_;
  std::vector<int> handled_;
  std::vector<Group> groups_;
  Monsters monsters_, bosses_;
  std::deque<Handle<MonsterController>> waiting_;  // hidden until there is room
  std::vector<BoxObject*> boxes_;
};
