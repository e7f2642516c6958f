#include "battle/stage/waves.h"

#include <algorithm>

#include "battle/managers.h"
#include "battle/stage/camera.h"
#include "battle/stage/channels.h"
#include "battle/stage/clock.h"
#include "battle/stage/detect.h"
#include "battle/stage/experience.h"
#include "foundation/function.h"
#include "services/effect_manager.h"
#include "tables/game_config_manager.h"

COMPONENT(InGameMonsterSpawnController)

const Table_InGameStage_Wave::Schedule& InGameMonsterSpawnController::Schedule() const {
  return Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().Layout->SpawnInfoIndex);
}

void InGameMonsterSpawnController::Initialize() {
  Stage().Delegate->BossInfoChange.Initialize([this](auto& tell) {
    if (!bosses_.empty()) tell(bosses_);
  });
  if (const auto* rows = Table_Monster::Instance()->GetMonsterData(Stage().Layout->Chapter, Stage().Layout->StageNo))
    for (const auto& [no, row] : *rows) kinds_[no] = row->MonsterType;
  for (const auto& [second, rows] : Schedule())
    for (const InGameStageSpawnInfoData* row : rows) {
      AllMonsterCount += row->SpawnCount * row->SpawnRepeat;
      RemainBossCount += row->Boss;
      if (row->RushHour) rushHours_.push_back(second - 30);
    }
  EnableSpawn = true;
  for (const auto& [second, rows] : Schedule())
    if (second < 0) ActiveSpawnWave(second);
  EnableSpawn = false;
}

void InGameMonsterSpawnController::Clear() {
  EnableSpawn = BossHour = false;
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
  const auto found = kinds_.find(no);
  return found == kinds_.end() ? MonsterType::None : found->second;
}

// ---- what is due ----

void InGameMonsterSpawnController::ActiveSpawnWave(int second) {
  const auto* rows = Schedule().Find(second);
  if (rows && std::find(handled_.begin(), handled_.end(), second) == handled_.end()) {
    handled_.push_back(second);
    for (const InGameStageSpawnInfoData* row : *rows) {
      const Monsters living = monsters_;
      if (row->ClearMonster) {
        EffectManager::Generate(EffectType::ClearMonster);
        AllMonsterDie(living, false);
      }
      if (row->IsBox())
        SpawnHiddenBoxReward(row->BoxReward, {}, row->ClearMonster ? living : Monsters());
      else
        groups_.push_back({row, row->SpawnRepeat, 0});
      if (row->TimeStop) Stage().Time->TimeFlow = false, Stage().News.clockStopped(true);
    }
  }
  if (std::find(rushHours_.begin(), rushHours_.end(), second) != rushHours_.end()) {
    Stage().Time->RushHourStartTime = float(second);
    Stage().Time->RushHourEndTime = float(second) + 30;
    Stage().News.rushHour();
  }
}

void InGameMonsterSpawnController::Frame(float seconds) {
  if (!EnableSpawn || !Stage().Time->TimeFlow_Skill) return;
  for (size_t i = 0; i < groups_.size(); ++i) {
    const InGameStageSpawnInfoData& row = *groups_[i].row;
    groups_[i].countdown -= seconds;
    for (; groups_[i].left > 0 && groups_[i].countdown <= 0; groups_[i].countdown += row.SpawnInterval) {
      --groups_[i].left;
      Spawn(row);
    }
  }
  std::erase_if(groups_, [](const Group& group) { return group.left <= 0; });
}

void InGameMonsterSpawnController::Spawn(const InGameStageSpawnInfoData& row) {
  for (int i = 0; i < row.SpawnCount; ++i) GenerateMonster(row);
  if (!row.Boss) return;
  --RemainBossCount;
  if (bosses_.empty()) return;
  if (!std::exchange(BossHour, true)) Stage().News.bossHour(GetGenerateMonsterType(row.No));
  Stage().Delegate->BossInfoChange.Execute();
}

MonsterController* InGameMonsterSpawnController::GenerateMonster(const InGameStageSpawnInfoData& row) {
  const MonsterType type = GetGenerateMonsterType(row.No);
  if (type == MonsterType::None) return nullptr;
  MonsterController* monster = InGameMonsterManager::Instance()->Generate(
      {type, row.No, GetSpawnPosition(row.Boss), row.Boss, EnableSpawn, row.BoxReward});
  if (!monster) return nullptr;
  monsters_.push_back(monster);
  if (row.Boss) {
    bosses_.push_back(monster);
  } else if (IsFull()) {
    waiting_.push_back(monster);
    monster->Owner().SetActive(false);
  } else {
    ++GenerateMonsterCount;
  }
  return monster;
}

Vec2 InGameMonsterSpawnController::GetSpawnPosition(bool isBoss) const {
  if (isBoss) return spawnPosition;
  return spawnPosition + Vec2{Chance().Float(-spawnRange.x, spawnRange.x), Chance().Float(-spawnRange.y, spawnRange.y)} * 0.5f;
}

// ---- how many there may be ----

bool InGameMonsterSpawnController::IsFull() const {
  const GameConfigManager& config = *GameConfigManager::Instance();
  return GenerateMonsterCount > config.MaxGenerateMonsterCount ||
         GenerateMonsterCount - Stage().Detect->Count() > config.MaxSpawnAreaMonsterCount;
}

void InGameMonsterSpawnController::Release(bool all) {
  while (!waiting_.empty() && (all || !IsFull())) {
    const Handle<MonsterController> next = waiting_.front();
    waiting_.pop_front();
    if (!next) continue;
    next->Owner().SetActive(true);
    ++GenerateMonsterCount;
  }
}

void InGameMonsterSpawnController::ReturnMonster(MonsterController& monster) {
  const Handle<MonsterController> self = monster;
  if (std::erase(monsters_, self) == 0) return;
  ++KillCount;
  if (std::erase(waiting_, self) == 0 && !monster.IsBoss) --GenerateMonsterCount;
  const bool wasBoss = std::erase(bosses_, self) > 0;
  Release(false);
  InGameMonsterManager::Instance()->Return(monster);
  if (wasBoss && bosses_.empty() && std::exchange(BossHour, false)) Stage().News.bossHourOver();
  if (wasBoss) Stage().Delegate->BossInfoChange.Execute();
  if (!Stage().Time->TimeFlow) CheckRemainMonster();
}

void InGameMonsterSpawnController::CheckRemainMonster() {
  if (monsters_.empty() && groups_.empty()) {
    Stage().Time->TimeFlow = true;
    Stage().News.clockStopped(false);
  } else if (GenerateMonsterCount < 1) {
    Release(true);
  }
}

void InGameMonsterSpawnController::AllMonsterDie(const Monsters& monsters, bool includeBoss) {
  for (const Handle<MonsterController>& monster : Monsters(monsters)) {
    if (!monster || (monster->IsBoss && !includeBoss)) continue;
    if (monster->Owner().IsActive())
      monster->State->SetState(UnitState::Dead);
    else
      ReturnMonster(*monster);
  }
}

void InGameMonsterSpawnController::SetAllMonseterKnockback() {
  for (const Handle<MonsterController>& monster : monsters_) {
    if (!monster) continue;
    monster->Attack->Clear();
    monster->State->SetState(UnitState::Move);
  }
}

// ---- boxes ----

void InGameMonsterSpawnController::SpawnHiddenBoxReward(const std::string& id, Vec2 pos, Monsters clear) {
  if (id.empty() || !Table_Skill::Instance()->GetHiddenBoxData(id)) return;
  if (BoxObject* box = InGameExpManager::Instance()->GenerateBox(id, pos, std::move(clear))) boxes_.push_back(box);
}

void InGameMonsterSpawnController::CollectBox() {
  for (BoxObject* box : boxes_)
    if (box->State != DropState::Get && box->IsClearMonster) box->Get(Stage().Camera->GetCollectTargetPosition());
}

void InGameMonsterSpawnController::ArriveBox(BoxObject& box) {
  if (Stage().State != InGameState::Play) return;
  std::erase(boxes_, &box);
  const HiddenBoxData* row = Table_Skill::Instance()->GetHiddenBoxData(box.BoxID);
  InGameExpManager::Instance()->Return(box);
  if (row) Stage().Exp->OpenPopup_Box(*row);
}
