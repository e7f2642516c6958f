// Spawns the monsters and boxes of a stage. The wave schedule has rows for some seconds of the battle. Each row says
// which monsters or boxes appear, and how many times.
//
// Only a limited number of monsters can be on the field. If the field is full, new monsters stay hidden until other
// monsters have died. A row with an unknown monster or box is skipped, and the error is logged.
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
  using MonsterList = std::vector<Handle<MonsterController>>;

  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState newState) override;

  // Starts the monster waves that are scheduled for this second of the battle, if they haven't started yet.
  void ActiveSpawnWave(int second);
  // Returns the type of the monster with this number in the wave schedule.
  MonsterType GetGenerateMonsterType(int no) const;
  // Returns the types of all monsters in the schedule, without goblins and bosses.
  std::vector<MonsterType> GetOrdinaryMonsterTypes() const;
  const MonsterList& GetMonsters() const { return monsters_; }  // includes hidden monsters, and monsters that are dying
  const MonsterList& GetBosses() const { return bosses_; }
  // Creates a monster. The monster stays hidden if the field is full. Returns null if the monster has no template.
  MonsterController* GenerateMonster(const MonsterParameters& parameters);
  virtual void ReturnMonster(MonsterController& monster);  // called when the monster's death animation has ended
  // Makes sure that the heroes can reach the remaining monsters. Called while the battle's clock is stopped, because
  // the clock continues only when all monsters are dead.
  void CheckRemainMonster();
  // Kills these monsters. Bosses die only if `includeBoss` is true.
  void AllMonsterDie(const MonsterList& monsters, bool includeBoss);
  void SetAllMonseterKnockback();  // pushes all monsters away from the wall

  // Creates a box on the field. If `showsClearEffectOnLanding` is true, the box looks as if it killed the monsters when
  // it lands, and the player can collect the box only after that.
  void SpawnHiddenBoxReward(const std::string& boxID, Vec2 position, bool showsClearEffectOnLanding = false);
  const std::vector<BoxObject*>& GetUnopenedBoxes() const { return unopenedBoxes_; }
  void CollectBox();               // collects all boxes, which then fly to the player's portrait
  void ArriveBox(BoxObject& box);  // opens a box that has reached the portrait

  bool EnableSpawn = false;
  bool BossHour = false;         // whether a boss is on the field
  int AllMonsterCount = 0;       // all monsters in the schedule
  int RemainBossCount = 0;       // how many bosses haven't appeared yet
  int GenerateMonsterCount = 0;  // the visible monsters on the field, without bosses
  int KillCount = 0;

  Vec2 spawnPosition{0, 15}, spawnRange{5, 3};  // center and size of the area in which monsters spawn
  float firstMonsterAdvance = 0;  // the first monsters start this many units nearer to the wall than all others
  FIELDS(spawnPosition, spawnRange, firstMonsterAdvance)

 protected:
  void OnUpdate(float seconds) override;
  // Adds a monster to the battle. Hides the monster if the field is full.
  void AddMonster(MonsterController& monster);

 private:
  // A monster wave that hasn't spawned all its monsters yet.
  struct SpawnGroup {
    const InGameStageSpawnInfoData* row;
    int remainingSpawns;
    float secondsToNextSpawn;  // seconds until the next monsters spawn
  };
  void ReadWaveSchedule();
  void LogSpawnRowErrors(const InGameStageSpawnInfoData& spawnRow) const;
  void SpawnDueMonsters(SpawnGroup& group);
  void GenerateMonsterGroup(const InGameStageSpawnInfoData& row);
  void ResumeClockIfAllMonstersSpawned();
  Vec2 GetSpawnPosition(bool isBoss) const;
  bool IsFieldFull() const;
  void ShowHiddenMonsters(bool ignoresMonsterLimit);  // false: shows hidden monsters only until the field is full
  const Table_InGameStage_Wave::Schedule& WaveSchedule() const;

  std::map<int, MonsterType> monsterTypes_;  // by the monster's number in the wave schedule
  std::vector<int> rushHourStarts_;          // seconds of the battle
  std::vector<int> startedWaveTimes_;        // the seconds whose monster waves were started
  std::vector<SpawnGroup> spawnGroups_;
  MonsterList monsters_, bosses_;
  std::deque<Handle<MonsterController>> hiddenMonsters_;  // the first one is shown next
  std::vector<BoxObject*> unopenedBoxes_;
};
