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

constexpr float alarmTime = 2;      // seconds for which the display shows the alarm of a boss or a rush hour
constexpr int rushHourLength = 30;  // seconds; the rush hour ends when the wave appears that it announces

const Table_InGameStage_Wave::Schedule& InGameMonsterSpawnController::Schedule() const {
  return Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().WaveInfo->SpawnInfoIndex);
}

void InGameMonsterSpawnController::Initialize() {
  Stage().Delegate->BossInfoChange.Initialize([this](auto& signal) {
    if (!bosses_.empty()) signal.Emit(bosses_);
  });
  SoundManager::isBossHour = [] {
    return InGameStage::IsInstance() && InGameStage::Instance()->Spawner && InGameStage::Instance()->Spawner->BossHour;
  };
  monsterTypes_ = Stage().GetMonsterTypes();
  ReadSchedule();
  EnableSpawn = true;
  for (const auto& [second, rows] : Schedule())
    if (second < 0) ActiveSpawnWave(second);
  for (const Handle<MonsterController>& monster : monsters_)
    monster->Owner().SetWorldPosition(monster->Owner().WorldPosition() - Vec2{0, startDistance});
  EnableSpawn = false;
}

void InGameMonsterSpawnController::ReadSchedule() {
  if (Schedule().empty() && !Stage().IsResourceDungeon())
    LogError("stage {}: there are no waves {}", Stage().WaveInfo->Name(), Stage().WaveInfo->SpawnInfoIndex);
  for (const auto& [second, rows] : Schedule())
    for (const InGameStageSpawnInfoData* row : rows) {
      LogRowErrors(*row);
      AllMonsterCount += row->SpawnCount * row->SpawnRepeat;
      // EndIfTimeIsUp waits until this is 0, so a boss that never appears isn't counted.
      RemainBossCount += row->Boss && row->SpawnRepeat > 0;
      if (row->RushHour) rushHourStarts_.push_back(second - rushHourLength);
    }
}

void InGameMonsterSpawnController::LogRowErrors(const InGameStageSpawnInfoData& row) const {
  if (row.No != 0 && !monsterTypes_.contains(row.No))
    LogError("waves {}, {}:{:02}: there is no monster {}", row.Index, row.Min, row.Sec, row.No);
  if (!row.BoxReward.empty() && !Table_Skill::Instance()->GetHiddenBoxData(row.BoxReward))
    LogError("waves {}, {}:{:02}: there is no box \"{}\"", row.Index, row.Min, row.Sec, row.BoxReward);
}

void InGameMonsterSpawnController::Clear() {
  Stage().Delegate->BossInfoChange.ResetDelegate();
  EnableSpawn = BossHour = false;
  rushHourStarts_.clear();
  startedSeconds_.clear();
  groups_.clear();
  for (BoxObject* box : boxes_) InGameExpManager::Instance()->Return(*box);
  boxes_.clear();
}

void InGameMonsterSpawnController::SetGameState(InGameState command) {
  EnableSpawn = command == InGameState::GameStart || command == InGameState::GameContinue;
  for (const Handle<MonsterController>& monster : Monsters(monsters_))
    if (monster) monster->SetGameState(command);
}

MonsterType InGameMonsterSpawnController::GetGenerateMonsterType(int no) const {
  const auto found = monsterTypes_.find(no);
  return found == monsterTypes_.end() ? MonsterType::None : found->second;
}

std::vector<MonsterType> InGameMonsterSpawnController::GetOrdinaryMonsterTypes() const {
  std::vector<MonsterType> horde;
  for (const auto& [second, rows] : Schedule())
    for (const InGameStageSpawnInfoData* row : rows) {
      if (GetMonsterRole(row->No) != MonsterRole::Ordinary) continue;
      const MonsterType type = GetGenerateMonsterType(row->No);
      if (type != MonsterType::None && std::ranges::find(horde, type) == horde.end()) horde.push_back(type);
    }
  return horde;
}

// ---- the schedule ----

void InGameMonsterSpawnController::ActiveSpawnWave(int second) {
  if (!IsEnabled()) return;
  const auto* rows = Schedule().Find(second);
  if (rows && std::find(startedSeconds_.begin(), startedSeconds_.end(), second) == startedSeconds_.end()) {
    startedSeconds_.push_back(second);
    for (const InGameStageSpawnInfoData* row : *rows) {
      if (row->ClearMonster) {
        EffectManager::Generate(EffectType::ClearMonster);
        AllMonsterDie(monsters_, false);
      }
      if (row->IsBox()) {
        SpawnHiddenBoxReward(row->BoxReward, {}, row->ClearMonster);
      } else {
        const float delay = second < 0 ? 0 : std::max(0.f, Stage().Time->CurrentTime - float(second));
        groups_.push_back({row, row->SpawnRepeat, -delay});
        SpawnDueMonsters(groups_.back());
      }
      if (row->TimeStop) Stage().Time->TimeFlow = false, Stage().Events.clockStoppedChanged.Emit(true);
    }
  }
  if (std::find(rushHourStarts_.begin(), rushHourStarts_.end(), second) == rushHourStarts_.end()) return;
  Stage().Time->RushHourStartTime = float(second);
  Stage().Time->RushHourEndTime = float(second + rushHourLength);
  Stage().Exp->DelayChoices(alarmTime);
  Stage().Events.rushHourStarted.Emit();
}

void InGameMonsterSpawnController::Frame(float seconds) {
  if (!EnableSpawn || !Stage().Time->TimeFlow_Skill) return;
  for (size_t i = 0; i < groups_.size(); ++i) {
    groups_[i].countdown -= seconds;
    SpawnDueMonsters(groups_[i]);
  }
  std::erase_if(groups_, [](const SpawnGroup& group) { return group.remainingRepeats <= 0; });
}

void InGameMonsterSpawnController::SpawnDueMonsters(SpawnGroup& group) {
  for (; group.remainingRepeats > 0 && group.countdown <= 0; group.countdown += group.row->SpawnInterval) {
    --group.remainingRepeats;
    GenerateMonsterGroup(*group.row);
  }
}

void InGameMonsterSpawnController::GenerateMonsterGroup(const InGameStageSpawnInfoData& row) {
  for (int i = 0; i < row.SpawnCount; ++i) {
    const MonsterType type = GetGenerateMonsterType(row.No);
    if (type == MonsterType::None) break;
    if (!GenerateMonster({type, row.No, GetSpawnPosition(row.Boss), row.Boss, EnableSpawn, row.BoxReward}))
      monsterTypes_.erase(row.No);  // the monster has no template; the error is logged only once
  }
  if (!row.Boss) return;
  --RemainBossCount;
  if (bosses_.empty()) return;
  if (!std::exchange(BossHour, true)) {
    Stage().Exp->DelayChoices(alarmTime);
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

Vec2 InGameMonsterSpawnController::GetSpawnPosition(bool isBoss) const {
  if (isBoss) return spawnPosition;
  return spawnPosition +
         Vec2{GetRandom().Float(-spawnRange.x, spawnRange.x), GetRandom().Float(-spawnRange.y, spawnRange.y)} * 0.5f;
}

// ---- the limit of visible monsters ----

bool InGameMonsterSpawnController::IsFieldFull() const {
  const GameConfigManager& config = *GameConfigManager::Instance();
  return GenerateMonsterCount > config.MaxGenerateMonsterCount ||
         GenerateMonsterCount - Stage().Detect->GetMonsterCount() > config.MaxSpawnAreaMonsterCount;
}

void InGameMonsterSpawnController::ShowHiddenMonsters(bool all) {
  while (!hiddenMonsters_.empty() && (all || !IsFieldFull())) {
    const Handle<MonsterController> next = hiddenMonsters_.front();
    hiddenMonsters_.pop_front();
    if (!next) continue;
    next->Owner().SetActive(true);
    ++GenerateMonsterCount;
  }
}

void InGameMonsterSpawnController::ReturnMonster(MonsterController& monster) {
  const Handle<MonsterController> self = monster;
  if (std::erase(monsters_, self) == 0) return;
  ++KillCount;
  if (std::erase(hiddenMonsters_, self) == 0 && !monster.IsBoss) --GenerateMonsterCount;
  const bool wasBoss = std::erase(bosses_, self) > 0;
  ShowHiddenMonsters(false);
  InGameMonsterManager::Instance()->Return(monster);
  if (wasBoss && !bosses_.empty()) Stage().Delegate->BossInfoChange.Execute();
  if (wasBoss && bosses_.empty() && std::exchange(BossHour, false)) {
    Stage().Events.bossHourEnded.Emit();
    if (SoundManager::IsInstance() && Stage().Time->CurrentTime < float(Stage().Info->Time - 1))
      SoundManager::Instance()->ActiveBGM();
  }
  if (!Stage().Time->TimeFlow && monsters_.empty()) ResumeClockIfNoGroups();
}

// ---- while the clock waits for an empty field ----

void InGameMonsterSpawnController::ResumeClockIfNoGroups() {
  if (!groups_.empty()) return;  // these groups still spawn monsters
  Stage().Time->TimeFlow = true;
  Stage().Events.clockStoppedChanged.Emit(false);
}

// Called while the clock waits for an empty field. If no hero can reach the remaining monsters, a monster that has left
// the field is moved back to the spawn area.
void InGameMonsterSpawnController::CheckRemainMonster() {
  if (monsters_.empty()) return ResumeClockIfNoGroups();
  if (Stage().Detect->IsDetectMonster()) return;
  if (GenerateMonsterCount < 1) return ShowHiddenMonsters(true);
  Rect field = Stage().Camera->GetVisibleField();
  // New monsters are still on their way to the field.
  field.max.y = std::max(field.max.y + 4, spawnPosition.y + spawnRange.y);
  for (const Handle<MonsterController>& monster : monsters_)
    if (monster && monster->Owner().IsActive() && !field.Contains(monster->GetFeetPosition()))
      return monster->Owner().SetWorldPosition(GetSpawnPosition(false));
}

// Removes hidden monsters first. Otherwise they would appear when the visible monsters die.
void InGameMonsterSpawnController::AllMonsterDie(const Monsters& monsters, bool includeBoss) {
  const Monsters all = monsters;
  const auto forEachMonster = [&](bool isActive, auto action) {
    for (const Handle<MonsterController>& monster : all)
      if (monster && (includeBoss || !monster->IsBoss) && monster->Owner().IsActive() == isActive) action(*monster);
  };
  forEachMonster(false, [this](MonsterController& monster) { ReturnMonster(monster); });
  forEachMonster(true, [](MonsterController& monster) { monster.State->SetState(UnitState::Dead); });
}

void InGameMonsterSpawnController::SetAllMonseterKnockback() {
  for (const Handle<MonsterController>& monster : Monsters(monsters_))
    if (monster && monster->Owner().IsActive()) monster->Knockback();
}

// ---- boxes ----

void InGameMonsterSpawnController::SpawnHiddenBoxReward(const std::string& id, Vec2 position, bool clearsMonsters) {
  if (id.empty() || !Table_Skill::Instance()->GetHiddenBoxData(id)) return;
  if (BoxObject* box = InGameExpManager::Instance()->GenerateBox(id, position, clearsMonsters)) boxes_.push_back(box);
}

void InGameMonsterSpawnController::CollectBox() {
  for (BoxObject* box : boxes_)
    if (box->State != DropState::Get && box->IsClearMonster) box->Get(Stage().Camera->GetCollectTargetPosition());
}

void InGameMonsterSpawnController::ArriveBox(BoxObject& box) {
  const bool isOver = Stage().IsOver;  // the gold was granted already, and heroes or skills are useless after the end
  if (!isOver && (Stage().State != InGameState::Play || Stage().Exp->AreChoicesDelayed()))
    return;  // the box calls ArriveBox again in the next frame
  std::erase(boxes_, &box);
  const HiddenBoxData* boxData = Table_Skill::Instance()->GetHiddenBoxData(box.BoxID);
  const BigInteger paidGold = box.PaidGold;
  InGameExpManager::Instance()->Return(box);
  if (boxData && !isOver) Stage().Exp->OpenPopup_Box(*boxData, paidGold);
}
