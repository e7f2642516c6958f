#include "battle/stage/waves.h"

#include <algorithm>

#include "battle/board/experience.h"
#include "battle/stage/camera.h"
#include "battle/stage/channels.h"
#include "battle/stage/clock.h"
#include "battle/stage/detect.h"
#include "battle/stage/managers.h"
#include "engine/base/log.h"
#include "foundation/values/chance.h"
#include "media/effect_manager.h"
#include "media/sound_manager.h"
#include "tables/game_config_manager.h"

COMPONENT(InGameMonsterSpawnController)

constexpr float alarmLength = 2;    // seconds of an alarm's show
constexpr int rushHourLength = 30;  // seconds; it ends with the wave that it announces

const Table_InGameStage_Wave::Schedule& InGameMonsterSpawnController::Schedule() const {
  return Table_InGameStage_Wave::Instance()->GetInGameStageSpawnInfoData(Stage().Layout->SpawnInfoIndex);
}

void InGameMonsterSpawnController::Initialize() {
  Stage().Delegate->BossInfoChange.Initialize([this](auto& tell) {
    if (!bosses_.empty()) tell.Emit(bosses_);
  });
  SoundManager::isBossHour = [] {
    return InGameStage::IsInstance() && InGameStage::Instance()->Spawner && InGameStage::Instance()->Spawner->BossHour;
  };
  kinds_ = Stage().MonsterTypes();
  ReadSchedule();
  EnableSpawn = true;
  for (const auto& [second, rows] : Schedule())
    if (second < 0) ActiveSpawnWave(second);
  for (const Handle<MonsterController>& monster : monsters_)
    monster->Owner().SetWorldPosition(monster->Owner().WorldPosition() - Vec2{0, headStart});
  EnableSpawn = false;
}

void InGameMonsterSpawnController::ReadSchedule() {
  if (Schedule().empty() && !Stage().IsResourceDungeon())
    LogError("stage {}: there are no waves {}", Stage().Layout->Name(), Stage().Layout->SpawnInfoIndex);
  for (const auto& [second, rows] : Schedule())
    for (const InGameStageSpawnInfoData* row : rows) {
      Check(*row);
      AllMonsterCount += row->SpawnCount * row->SpawnRepeat;
      RemainBossCount += row->Boss && row->SpawnRepeat > 0;  // a boss who never comes must not be waited for
      if (row->RushHour) rushHours_.push_back(second - rushHourLength);
    }
}

void InGameMonsterSpawnController::Check(const InGameStageSpawnInfoData& row) const {
  if (row.No != 0 && !kinds_.contains(row.No))
    LogError("waves {}, {}:{:02}: there is no monster {}", row.Index, row.Min, row.Sec, row.No);
  if (!row.BoxReward.empty() && !Table_Skill::Instance()->GetHiddenBoxData(row.BoxReward))
    LogError("waves {}, {}:{:02}: there is no box \"{}\"", row.Index, row.Min, row.Sec, row.BoxReward);
}

void InGameMonsterSpawnController::Clear() {
  Stage().Delegate->BossInfoChange.ResetDelegate();
  EnableSpawn = BossHour = false;
  rushHours_.clear();
  handled_.clear();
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

std::vector<MonsterType> InGameMonsterSpawnController::Horde() const {
  std::vector<MonsterType> horde;
  for (const auto& [second, rows] : Schedule())
    for (const InGameStageSpawnInfoData* row : rows) {
      if (RoleOf(row->No) != MonsterRole::Ordinary) continue;
      const MonsterType type = GetGenerateMonsterType(row->No);
      if (type != MonsterType::None && std::ranges::find(horde, type) == horde.end()) horde.push_back(type);
    }
  return horde;
}

// ---- what is due ----

void InGameMonsterSpawnController::ActiveSpawnWave(int second) {
  if (!IsEnabled()) return;
  const auto* rows = Schedule().Find(second);
  if (rows && std::find(handled_.begin(), handled_.end(), second) == handled_.end()) {
    handled_.push_back(second);
    for (const InGameStageSpawnInfoData* row : *rows) {
      if (row->ClearMonster) {
        EffectManager::Generate(EffectType::ClearMonster);
        AllMonsterDie(monsters_, false);
      }
      if (row->IsBox()) {
        SpawnHiddenBoxReward(row->BoxReward, {}, row->ClearMonster);
      } else {
        const float late = second < 0 ? 0 : std::max(0.f, Stage().Time->CurrentTime - float(second));
        groups_.push_back({row, row->SpawnRepeat, -late});
        Run(groups_.back());
      }
      if (row->TimeStop) Stage().Time->TimeFlow = false, Stage().Events.clockStopped.Emit(true);
    }
  }
  if (std::find(rushHours_.begin(), rushHours_.end(), second) == rushHours_.end()) return;
  Stage().Time->RushHourStartTime = float(second);
  Stage().Time->RushHourEndTime = float(second + rushHourLength);
  Stage().Exp->DelayChoices(alarmLength);
  Stage().Events.rushHour.Emit();
}

void InGameMonsterSpawnController::Frame(float seconds) {
  if (!EnableSpawn || !Stage().Time->TimeFlow_Skill) return;
  for (size_t i = 0; i < groups_.size(); ++i) {
    groups_[i].countdown -= seconds;
    Run(groups_[i]);
  }
  std::erase_if(groups_, [](const Group& group) { return group.left <= 0; });
}

void InGameMonsterSpawnController::Run(Group& group) {
  for (; group.left > 0 && group.countdown <= 0; group.countdown += group.row->SpawnInterval) {
    --group.left;
    GenerateMonsterGroup(*group.row);
  }
}

void InGameMonsterSpawnController::GenerateMonsterGroup(const InGameStageSpawnInfoData& row) {
  for (int i = 0; i < row.SpawnCount; ++i) {
    const MonsterType type = GetGenerateMonsterType(row.No);
    if (type == MonsterType::None) break;
    if (!GenerateMonster({type, row.No, GetSpawnPosition(row.Boss), row.Boss, EnableSpawn, row.BoxReward}))
      kinds_.erase(row.No);  // without a template: reported once
  }
  if (!row.Boss) return;
  --RemainBossCount;
  if (bosses_.empty()) return;
  if (!std::exchange(BossHour, true)) {
    Stage().Exp->DelayChoices(alarmLength);
    Stage().Events.bossHour.Emit(GetGenerateMonsterType(row.No));
    if (SoundManager::IsInstance()) SoundManager::Instance()->ActiveBGM();
  }
  Stage().Delegate->BossInfoChange.Execute();
}

MonsterController* InGameMonsterSpawnController::GenerateMonster(const MonsterParameters& parameters) {
  MonsterController* monster = InGameMonsterManager::Instance()->Generate(parameters);
  if (monster) Join(*monster);
  return monster;
}

void InGameMonsterSpawnController::Join(MonsterController& monster) {
  monsters_.push_back(monster);
  if (monster.IsBoss) {
    bosses_.push_back(monster);
  } else if (IsFull()) {
    waiting_.push_back(monster);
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
  if (wasBoss && !bosses_.empty()) Stage().Delegate->BossInfoChange.Execute();
  if (wasBoss && bosses_.empty() && std::exchange(BossHour, false)) {
    Stage().Events.bossHourOver.Emit();
    if (SoundManager::IsInstance() && Stage().Time->CurrentTime < float(Stage().Info->Time - 1))
      SoundManager::Instance()->ActiveBGM();
  }
  if (!Stage().Time->TimeFlow && monsters_.empty()) EndTimeStop();
}

// ---- while the clock waits for an empty field ----

void InGameMonsterSpawnController::EndTimeStop() {
  if (!groups_.empty()) return;  // more are to come
  Stage().Time->TimeFlow = true;
  Stage().Events.clockStopped.Emit(false);
}

// Nobody may keep the clock waiting from a place where no hero reaches him.
void InGameMonsterSpawnController::CheckRemainMonster() {
  if (monsters_.empty()) return EndTimeStop();
  if (Stage().Detect->IsDetectMonster()) return;
  if (GenerateMonsterCount < 1) return Release(true);
  Rect field = Stage().Camera->Field();
  field.max.y = std::max(field.max.y + 4, spawnPosition.y + spawnRange.y);  // those who just came are on their way
  for (const Handle<MonsterController>& monster : monsters_)
    if (monster && monster->Owner().IsActive() && !field.Contains(monster->Feet()))
      return monster->Owner().SetWorldPosition(GetSpawnPosition(false));
}

// First those who wait, or they would take the place of who falls.
void InGameMonsterSpawnController::AllMonsterDie(const Monsters& monsters, bool includeBoss) {
  const Monsters all = monsters;
  const auto each = [&](bool isActive, auto act) {
    for (const Handle<MonsterController>& monster : all)
      if (monster && (includeBoss || !monster->IsBoss) && monster->Owner().IsActive() == isActive) act(*monster);
  };
  each(false, [this](MonsterController& monster) { ReturnMonster(monster); });
  each(true, [](MonsterController& monster) { monster.State->SetState(UnitState::Dead); });
}

void InGameMonsterSpawnController::SetAllMonseterKnockback() {
  for (const Handle<MonsterController>& monster : Monsters(monsters_))
    if (monster && monster->Owner().IsActive()) monster->Knockback();
}

// ---- boxes ----

void InGameMonsterSpawnController::SpawnHiddenBoxReward(const std::string& id, Vec2 pos, bool clears) {
  if (id.empty() || !Table_Skill::Instance()->GetHiddenBoxData(id)) return;
  if (BoxObject* box = InGameExpManager::Instance()->GenerateBox(id, pos, clears)) boxes_.push_back(box);
}

void InGameMonsterSpawnController::CollectBox() {
  for (BoxObject* box : boxes_)
    if (box->State != DropState::Get && box->IsClearMonster) box->Get(Stage().Camera->GetCollectTargetPosition());
}

void InGameMonsterSpawnController::ArriveBox(BoxObject& box) {
  const bool isOver = Stage().IsOver;  // its gold is booked, and the rest would come too late
  if (!isOver && (Stage().State != InGameState::Play || Stage().Exp->IsWatching())) return;  // it waits there
  std::erase(boxes_, &box);
  const HiddenBoxData* row = Table_Skill::Instance()->GetHiddenBoxData(box.BoxID);
  const BigInteger paidGold = box.PaidGold;
  InGameExpManager::Instance()->Return(box);
  if (row && !isOver) Stage().Exp->OpenPopup_Box(*row, paidGold);
}
