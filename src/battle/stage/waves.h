// Spawns the monsters and boxes of a stage's wave schedule, and limits how many monsters are active at the same time.
//
// The clock calls ActiveSpawnWave once for each second, which starts the schedule's rows for that second. A row can
// spawn monsters several times. If the field is full, new monsters stay hidden until there is room. If a row names an
// unknown monster or box, the row is skipped with an error in the log, and the battle can still be finished.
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

  void ActiveSpawnWave(int second);  // starts the schedule's rows for this second; a second call does nothing
  // The kind of monster that a number of the schedule stands for in this battle.
  MonsterType GetGenerateMonsterType(int no) const;
  std::vector<MonsterType> GetOrdinaryMonsterTypes()
      const;  // each kind of ordinary monster in the schedule, without goblins and bosses
  const Monsters& GetMonsters() const {
    return monsters_;
  }  // the monsters on the field, with the dying and the hidden ones
  const Monsters& GetBosses() const { return bosses_; }
  // The monster stays hidden if the field is full; null if it has no template.
  MonsterController* GenerateMonster(const MonsterParameters& parameters);
  virtual void ReturnMonster(MonsterController& monster);  // called when the monster's death animation has ended
  void CheckRemainMonster();  // called in each frame while the clock waits for an empty field
  // Kills these monsters; the bosses among them only with `includeBoss`.
  void AllMonsterDie(const Monsters& monsters, bool includeBoss);
  void SetAllMonseterKnockback();  // pushes all monsters away from the wall

  // With `clearsMonsters`, the box's appearance kills the monsters, and the box can be collected only after that.
  void SpawnHiddenBoxReward(const std::string& id, Vec2 position, bool clearsMonsters = false);
  const std::vector<BoxObject*>& GetUnopenedBoxes() const { return boxes_; }  // the boxes that aren't opened yet
  void CollectBox();                                                          // all boxes fly to the counter
  void ArriveBox(BoxObject& box);  // opens a box that has reached the counter

  bool EnableSpawn = false;
  bool BossHour = false;         // from a boss's appearance to the death of the last boss
  int AllMonsterCount = 0;       // in the whole schedule
  int RemainBossCount = 0;       // rows with bosses that haven't appeared yet
  int GenerateMonsterCount = 0;  // visible monsters, without bosses
  int KillCount = 0;

  Vec2 spawnPosition{0, 15}, spawnRange{5, 3};  // center and size of the area in which monsters spawn
  float startDistance = 0;  // how far the monsters that spawn before the start have walked already, in units
  FIELDS(spawnPosition, spawnRange, startDistance)

 protected:
  void Frame(float seconds) override;
  // Adds a monster to the battle. It stays hidden if the field is full.
  void AddMonster(MonsterController& monster);

 private:
  struct SpawnGroup {
    const InGameStageSpawnInfoData* row;
    int remainingRepeats;
    float countdown;  // seconds until the next repeat
  };
  void ReadSchedule();
  void LogRowErrors(const InGameStageSpawnInfoData& row) const;
  void SpawnDueMonsters(SpawnGroup& group);
  void GenerateMonsterGroup(const InGameStageSpawnInfoData& row);
  void ResumeClockIfNoGroups();
  Vec2 GetSpawnPosition(bool isBoss) const;
  bool IsFieldFull() const;
  void ShowHiddenMonsters(bool all);  // false: only as many as there is room for
  const Table_InGameStage_Wave::Schedule& Schedule() const;

  std::map<int, MonsterType> monsterTypes_;  // by the schedule's monster number
  std::vector<int> rushHourStarts_;
  std::vector<int> startedSeconds_;
  std::vector<SpawnGroup> groups_;
  Monsters monsters_, bosses_;
  std::deque<Handle<MonsterController>> hiddenMonsters_;  // the next one to show is the first
  std::vector<BoxObject*> boxes_;
};
