/*
 * Turns a stage's wave schedule into monsters and boxes, and keeps count of them until they are
 * gone. Initialize reads the schedule and spawns the waves with negative seconds. ActiveSpawnWave
 * turns the rows of a second into spawn groups, and OnUpdate counts the groups down until their
 * repeats are used up. Monsters enter through AddMonster, which may hide them, and leave through
 * ReturnMonster, which lets hidden ones take the free place. A row can stop the clock;
 * ResumeClockIfAllMonstersSpawned starts it again once the monsters and the spawn groups are gone.
 */
#include "battle/stage/waves.h"

#include <algorithm>

#include "battle/board/experience.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/display_values.h"
#include "battle/stage/managers.h"
#include "battle/stage/monster_detection.h"
#include "engine/base/log.h"
#include "foundation/values/game_random.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"
#include "tables/game_config_manager.h"

COMPONENT(InGameMonsterSpawnController)

constexpr float alarmTime = 2;        // how long a boss or a rush hour is announced on the screen, in seconds
constexpr int rushHourDuration = 30;  // seconds

const Table_InGameStage_Wave::Schedule& InGameMonsterSpawnController::WaveSchedule() const {
  return Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().WaveSourceStage->SpawnInfoIndex);
}

void InGameMonsterSpawnController::Initialize() {
  Stage().Delegate->BossInfoChange.Initialize([this](auto& signal) {
    if (!bosses_.empty()) signal.Emit(bosses_);
  });
  // The function may be called while there is no stage or no spawner, so it tests for both before
  // it reads BossHour, and returns false without them.
  SoundManager::hasReachedBossWave = [] {
    return InGameStage::IsInstance() && InGameStage::Instance()->Spawner && InGameStage::Instance()->Spawner->BossHour;
  };
  monsterTypes_ = Stage().DetermineMonsterTypesByNumber();
  ReadWaveSchedule();
  // GenerateMonsterGroup passes EnableSpawn on as `canMove`, so it is true while the first
  // monsters are created.
  EnableSpawn = true;
  for (const auto& [spawnSecond, spawnRows] : WaveSchedule())
    if (spawnSecond < 0) ActiveSpawnWave(spawnSecond);  // these monsters are on the field from the start
  // Later repeats of the same rows spawn after this loop, and so without the advance.
  for (const Handle<MonsterController>& monster : monsters_)
    monster->Owner().SetWorldPosition(monster->Owner().WorldPosition() - Vec2{0, firstMonsterAdvance});
  EnableSpawn = false;
}

void InGameMonsterSpawnController::ReadWaveSchedule() {
  if (WaveSchedule().empty() && !Stage().IsResourceDungeon())
    LogError("stage {}: there are no waves {}", Stage().WaveSourceStage->Name(),
             Stage().WaveSourceStage->SpawnInfoIndex);
  for (const auto& [spawnSecond, spawnRows] : WaveSchedule())
    for (const InGameStageSpawnInfoData* spawnRow : spawnRows) {
      LogSpawnRowErrors(*spawnRow);
      AllMonsterCount += spawnRow->SpawnCount * spawnRow->SpawnRepeat;
      const bool willBossAppear = spawnRow->Boss && spawnRow->SpawnRepeat > 0;
      if (willBossAppear) ++RemainBossCount;
      // A rush hour row at second 90 stores 60, so ActiveSpawnWave(60) announces a rush hour that
      // lasts until 90.
      if (spawnRow->RushHour)
        rushHourStarts_.push_back(spawnSecond - rushHourDuration);  // the rush hour ends with this wave
    }
}

void InGameMonsterSpawnController::LogSpawnRowErrors(const InGameStageSpawnInfoData& spawnRow) const {
  if (spawnRow.No != 0 && !monsterTypes_.contains(spawnRow.No))
    LogError("waves {}, {}:{:02}: there is no monster {}", spawnRow.Index, spawnRow.Min, spawnRow.Sec, spawnRow.No);
  if (!spawnRow.BoxReward.empty() && !Table_Skill::Instance()->GetHiddenBoxData(spawnRow.BoxReward))
    LogError("waves {}, {}:{:02}: there is no box \"{}\"", spawnRow.Index, spawnRow.Min, spawnRow.Sec,
             spawnRow.BoxReward);
}

void InGameMonsterSpawnController::Clear() {
  Stage().Delegate->BossInfoChange.ResetDelegate();
  EnableSpawn = BossHour = false;
  rushHourStarts_.clear();
  startedWaveTimes_.clear();
  spawnGroups_.clear();
  for (BoxObject* box : unopenedBoxes_) InGameExpManager::Instance()->Return(*box);
  unopenedBoxes_.clear();
}

void InGameMonsterSpawnController::SetGameState(InGameState newState) {
  EnableSpawn = newState == InGameState::GameStart || newState == InGameState::GameContinue;
  for (const Handle<MonsterController>& monster : MonsterList(monsters_))
    if (monster) monster->SetGameState(newState);
}

// Returns None for an unknown number, and also for a number that GenerateMonsterGroup has erased
// because its template is missing.
MonsterType InGameMonsterSpawnController::GetGenerateMonsterType(int no) const {
  const auto found = monsterTypes_.find(no);
  return found == monsterTypes_.end() ? MonsterType::None : found->second;
}

std::vector<MonsterType> InGameMonsterSpawnController::GetOrdinaryMonsterTypes() const {
  std::vector<MonsterType> ordinaryTypes;
  for (const auto& [spawnSecond, spawnRows] : WaveSchedule())
    for (const InGameStageSpawnInfoData* spawnRow : spawnRows) {
      if (GetMonsterRole(spawnRow->No) != MonsterRole::Ordinary) continue;
      const MonsterType type = GetGenerateMonsterType(spawnRow->No);
      if (type != MonsterType::None && std::ranges::find(ordinaryTypes, type) == ordinaryTypes.end())
        ordinaryTypes.push_back(type);
    }
  return ordinaryTypes;
}

// ---- the schedule ----

void InGameMonsterSpawnController::ActiveSpawnWave(int second) {
  if (!IsEnabled()) return;
  const auto* rows = WaveSchedule().Find(second);
  const bool wasStarted =
      std::find(startedWaveTimes_.begin(), startedWaveTimes_.end(), second) != startedWaveTimes_.end();
  if (rows && !wasStarted) {
    startedWaveTimes_.push_back(second);
    for (const InGameStageSpawnInfoData* row : *rows) {
      // The field is cleared before this row spawns, so the row's own monsters survive. Monsters
      // from earlier rows of the same second don't, unless they are bosses.
      if (row->ClearMonster) {
        EffectManager::Generate(EffectType::ClearMonster);
        constexpr bool includeBoss = false;
        AllMonsterDie(monsters_, includeBoss);
      }
      if (row->IsBox()) {
        SpawnHiddenBoxReward(row->BoxReward, {}, row->ClearMonster);
      } else {
        // A late call makes up for the missed time. If the wave of second 60 starts at 62.5,
        // secondsToNextSpawn begins at -2.5. With an interval of 1, the spawns due at -2.5, -1.5
        // and -0.5 happen at once, and the next follows after 0.5 seconds. Negative seconds lie
        // before the battle and have no lateness.
        const float lateness = second < 0 ? 0 : std::max(0.f, Stage().Time->CurrentTime - float(second));
        spawnGroups_.push_back({row, row->SpawnRepeat, -lateness});
        // The first monsters appear within this call and not in the next OnUpdate. Initialize
        // depends on this, because it moves them directly afterwards.
        SpawnDueMonsters(spawnGroups_.back());
      }
      // OnUpdate doesn't test TimeFlow, so the remaining repeats of the spawn groups go on while
      // the clock stands still.
      if (row->TimeStop) Stage().Time->TimeFlow = false, Stage().Events.clockStoppedChanged.Emit(true);
    }
  }
  // This test is outside the block above, because a rush hour can start at a second that has no
  // rows.
  const bool startsRushHour =
      std::find(rushHourStarts_.begin(), rushHourStarts_.end(), second) != rushHourStarts_.end();
  if (!startsRushHour) return;
  Stage().Time->RushHourStartTime = float(second);
  Stage().Time->RushHourEndTime = float(second + rushHourDuration);
  Stage().Exp->DelayLevelUpChoicesAndBoxes(alarmTime);
  Stage().Events.rushHourStarted.Emit();
}

void InGameMonsterSpawnController::OnUpdate(float seconds) {
  if (!EnableSpawn || !Stage().Time->TimeFlow_Skill) return;
  for (size_t i = 0; i < spawnGroups_.size(); ++i) {
    spawnGroups_[i].secondsToNextSpawn -= seconds;
    SpawnDueMonsters(spawnGroups_[i]);
  }
  std::erase_if(spawnGroups_, [](const SpawnGroup& group) { return group.remainingSpawns <= 0; });
}

// The interval is added to the remaining time instead of replacing it, so no time is lost between
// frames: with an interval of 2, a group at -0.3 waits 1.7 seconds for its next spawn. An interval
// of 0 spawns the remaining repeats at once.
void InGameMonsterSpawnController::SpawnDueMonsters(SpawnGroup& group) {
  for (; group.remainingSpawns > 0 && group.secondsToNextSpawn <= 0;
       group.secondsToNextSpawn += group.row->SpawnInterval) {
    --group.remainingSpawns;
    GenerateMonsterGroup(*group.row);
  }
}

void InGameMonsterSpawnController::GenerateMonsterGroup(const InGameStageSpawnInfoData& row) {
  for (int i = 0; i < row.SpawnCount; ++i) {
    const MonsterType type = GetGenerateMonsterType(row.No);
    if (type == MonsterType::None) break;
    const MonsterController* monster = GenerateMonster({.type = type,
                                                        .no = row.No,
                                                        .position = GetSpawnPosition(row.Boss),
                                                        .isBoss = row.Boss,
                                                        .canMove = EnableSpawn,
                                                        .rewardBox = row.BoxReward});
    if (!monster)
      monsterTypes_.erase(row.No);  // the template is missing; prevents the same error for the next monsters
  }
  if (!row.Boss) return;
  --RemainBossCount;
  if (bosses_.empty()) return;
  // BossHour is set before ActiveBGM is called, because hasReachedBossWave reads it. A second boss
  // that arrives while the first one lives finds it true, and only the boss info is updated.
  const bool isFirstBoss = !std::exchange(BossHour, true);
  if (isFirstBoss) {
    Stage().Exp->DelayLevelUpChoicesAndBoxes(alarmTime);
    Stage().Events.bossHourStarted.Emit(GetGenerateMonsterType(row.No));
    if (SoundManager::IsInstance()) SoundManager::Instance()->ActiveBGM();
  }
  Stage().Delegate->BossInfoChange.Execute();
}

MonsterController* InGameMonsterSpawnController::GenerateMonster(const MonsterParameters& parameters) {
  MonsterController* monster = InGameMonsterManager::Instance()->Generate(parameters);
  if (monster) AddMonster(*monster);
  return monster;
}

// Bosses bypass the limit: they are neither hidden nor part of GenerateMonsterCount. ReturnMonster
// undoes this count by the same rule, so both methods have to change together.
void InGameMonsterSpawnController::AddMonster(MonsterController& monster) {
  monsters_.push_back(monster);
  if (monster.IsBoss) {
    bosses_.push_back(monster);
  } else if (IsFieldFull()) {
    hiddenMonsters_.push_back(monster);
    monster.Owner().SetActive(false);
  } else {
    ++GenerateMonsterCount;
  }
}

// spawnRange is the full width and height, hence the factor 0.5. With the defaults {0, 15} and {5,
// 3}, x lies between -2.5 and 2.5, and y between 13.5 and 16.5. Bosses appear exactly in the
// center.
Vec2 InGameMonsterSpawnController::GetSpawnPosition(bool isBoss) const {
  if (isBoss) return spawnPosition;
  return spawnPosition +
         Vec2{GetRandom().Float(-spawnRange.x, spawnRange.x), GetRandom().Float(-spawnRange.y, spawnRange.y)} * 0.5f;
}

// ---- the limit of visible monsters ----

bool InGameMonsterSpawnController::IsFieldFull() const {
  // The second limit concerns monsters that the detector doesn't count as targets: 40 counted
  // monsters with 25 targets leave 15 out of range.
  const GameConfigManager& config = *GameConfigManager::Instance();
  const int outOfRangeCount = GenerateMonsterCount - Stage().MonsterDetector->GetTargetCount();
  return GenerateMonsterCount > config.MaxGenerateMonsterCount || outOfRangeCount > config.MaxSpawnAreaMonsterCount;
}

void InGameMonsterSpawnController::ShowHiddenMonsters(bool ignoresMonsterLimit) {
  while (!hiddenMonsters_.empty() && (ignoresMonsterLimit || !IsFieldFull())) {
    const Handle<MonsterController> nextMonster = hiddenMonsters_.front();
    hiddenMonsters_.pop_front();
    if (!nextMonster) continue;
    nextMonster->Owner().SetActive(true);
    ++GenerateMonsterCount;
  }
}

// Removes a monster from the lists, then lets hidden monsters take its place. A second call for
// the same monster ends at wasInBattle, so a kill is counted once.
void InGameMonsterSpawnController::ReturnMonster(MonsterController& monster) {
  const Handle<MonsterController> monsterHandle = monster;
  const bool wasInBattle = std::erase(monsters_, monsterHandle) > 0;
  if (!wasInBattle) return;
  ++KillCount;
  const bool wasHidden = std::erase(hiddenMonsters_, monsterHandle) > 0;
  // AddMonster counted neither hidden monsters nor bosses, so they aren't subtracted. This happens
  // before ShowHiddenMonsters, which needs the lower count to find room.
  if (!wasHidden && !monster.IsBoss) --GenerateMonsterCount;
  const bool wasBoss = std::erase(bosses_, monsterHandle) > 0;
  constexpr bool ignoresMonsterLimit = false;
  ShowHiddenMonsters(ignoresMonsterLimit);
  InGameMonsterManager::Instance()->Return(monster);
  if (wasBoss && !bosses_.empty()) Stage().Delegate->BossInfoChange.Execute();
  const bool wasLastBoss = wasBoss && bosses_.empty();
  // BossHour becomes false before ActiveBGM, so that hasReachedBossWave gives the new answer. The
  // music stays unchanged near the end: in a stage of 600 seconds, it changes only before second
  // 599.
  if (wasLastBoss && std::exchange(BossHour, false)) {
    Stage().Events.bossHourEnded.Emit();
    if (SoundManager::IsInstance() && Stage().Time->CurrentTime < float(Stage().Info->Time - 1))
      SoundManager::Instance()->ActiveBGM();
  }
  if (!Stage().Time->TimeFlow && monsters_.empty()) ResumeClockIfAllMonstersSpawned();
}

// ---- while the clock waits for an empty field ----

void InGameMonsterSpawnController::ResumeClockIfAllMonstersSpawned() {
  // OnUpdate removes finished groups, so a group that has just spawned its last monsters may still
  // be listed here. The clock then waits for a later call from CheckRemainMonster.
  if (!spawnGroups_.empty()) return;  // more monsters will spawn
  Stage().Time->TimeFlow = true;
  constexpr bool isStopped = false;
  Stage().Events.clockStoppedChanged.Emit(isStopped);
}

// If all monsters are hidden, shows them. If the heroes can't reach any visible monster, moves a monster from outside
// the field back to the area where monsters spawn.
void InGameMonsterSpawnController::CheckRemainMonster() {
  if (monsters_.empty()) return ResumeClockIfAllMonstersSpawned();
  if (Stage().MonsterDetector->IsDetectMonster()) return;
  constexpr bool ignoresMonsterLimit = true, isBoss = false;
  const bool areAllHidden = GenerateMonsterCount < 1;
  if (areAllHidden) return ShowHiddenMonsters(ignoresMonsterLimit);
  // The area reaches up to at least spawnPosition.y + spawnRange.y, which is 18 by default.
  // Monsters spawn no higher than 16.5 then, so a new one isn't taken for lost.
  Rect allowedMonsterArea = Stage().Camera->GetVisibleField();
  // Monsters above the field are still walking to the field, and must not be moved.
  allowedMonsterArea.max.y = std::max(allowedMonsterArea.max.y + 4, spawnPosition.y + spawnRange.y);
  for (const Handle<MonsterController>& monster : monsters_)
    if (monster && monster->Owner().IsActive() && !allowedMonsterArea.Contains(monster->GetFeetPosition()))
      return monster->Owner().SetWorldPosition(GetSpawnPosition(isBoss));
}

// Removes the hidden monsters first. Otherwise they would appear when the visible monsters die.
void InGameMonsterSpawnController::AllMonsterDie(const MonsterList& monsters, bool includeBoss) {
  const MonsterList monstersToKill = monsters;  // a copy, because each death changes `monsters`
  const auto forEachMonster = [&](bool isVisible, auto action) {
    for (const Handle<MonsterController>& monster : monstersToKill)
      if (monster && (includeBoss || !monster->IsBoss) && monster->Owner().IsActive() == isVisible) action(*monster);
  };
  constexpr bool hidden = false, visible = true;
  // Hidden monsters are returned directly and count as kills. Their return can make room and
  // reveal others from the list. IsActive is read again in the second pass, so those die too.
  forEachMonster(hidden, [this](MonsterController& monster) { ReturnMonster(monster); });
  forEachMonster(visible, [](MonsterController& monster) { monster.State->SetState(UnitState::Dead); });
}

void InGameMonsterSpawnController::SetAllMonseterKnockback() {
  for (const Handle<MonsterController>& monster : MonsterList(monsters_))
    if (monster && monster->Owner().IsActive()) monster->Knockback();
}

// ---- boxes ----

void InGameMonsterSpawnController::SpawnHiddenBoxReward(const std::string& boxID, Vec2 position,
                                                        bool showsClearEffectOnLanding) {
  if (boxID.empty() || !Table_Skill::Instance()->GetHiddenBoxData(boxID)) return;
  if (BoxObject* box = InGameExpManager::Instance()->GenerateBox(boxID, position, showsClearEffectOnLanding))
    unopenedBoxes_.push_back(box);
}

void InGameMonsterSpawnController::CollectBox() {
  // Takes only boxes with IsClearMonster that aren't in the state Get yet.
  for (BoxObject* box : unopenedBoxes_)
    if (box->State != DropState::Get && box->IsClearMonster) box->Get(Stage().Camera->GetCollectTargetPosition());
}

void InGameMonsterSpawnController::ArriveBox(BoxObject& box) {
  const bool isOver = Stage().IsOver;  // after the end, the box only disappears, because its gold is already granted
  const bool hasToWait = !isOver && (Stage().State != InGameState::Play || Stage().Exp->AreChoicesDelayed());
  if (hasToWait) return;  // the box calls ArriveBox again in the next frame
  std::erase(unopenedBoxes_, &box);
  // The box's values are read before Return, because the box belongs to the manager again after
  // that. The popup opens last, when the box is gone from the list and the field.
  const HiddenBoxData* boxData = Table_Skill::Instance()->GetHiddenBoxData(box.BoxID);
  const BigInteger grantedGold = box.GrantedGold;
  InGameExpManager::Instance()->Return(box);
  if (boxData && !isOver) Stage().Exp->OpenPopup_Box(*boxData, grantedGold);
}
