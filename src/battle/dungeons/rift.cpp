#include "battle/dungeons/rift.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/dungeons/score_post.h"
#include "battle/stage/clock.h"
#include "battle/stage/waves.h"
#include "engine/base/log.h"
#include "engine/view/clip.h"
#include "foundation/runtime/popups.h"
#include "foundation/values/chance.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "net/norvane_big_q.h"
#include "platform/analytics.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/monster.h"
#include "tables/stage_number.h"

COMPONENT(InGameStage_Dungeon_Rift)
COMPONENT(InGameDropItemController_Rift)

namespace {
float Variable(std::string_view name) {
  const TableDungeonData_Variable* row = Table_Dungeon::Instance()->GetDungeonVariable(name);
  return row ? row->GetAmountFloat() : 0;
}
int HighestLevel() {
  return Function::GetStageLevel(UserDataManager::HighestChapter(), UserDataManager::HighestStageNo());
}
}  // namespace

// ---- a borrowed stage ----

void InGameStage_Dungeon_Rift::Prepare() {
  int level = GetRandom().Int(1, std::max(HighestLevel(), 2)) + 1;
  const auto find = [&] {
    return Table_InGameStage::Instance()->GetInGameStageInfoData(Function::GetChapterNo(level),
                                                                 Function::GetStageNo(level));
  };
  while (level > 1 && !find()) --level;
  if (const InGameStageInfoData* borrowed = find()) Layout = borrowed;
  Log("Rift Selected Level : {}-{}", Layout->Chapter, Layout->StageNo);
  Log("Rift Selected Spawn Index : {}", Layout->SpawnInfoIndex);
  info_ = *Info;
  info_.Time = Layout->Time;
  Info = &info_;
  if (places.empty()) return;
  const std::string& place = places[size_t(std::max(Layout->Chapter, 1) - 1) % places.size()];
  for (Object* part : Make("templates/stages/places/" + place, Owner()).Children())
    if (std::find(covered.begin(), covered.end(), part->Name()) != covered.end()) part->SetActive(false);
}

std::map<int, MonsterType> InGameStage_Dungeon_Rift::MonsterTypes() const {
  const int highest = HighestLevel();
  std::map<MonsterRole, std::vector<MonsterType>> pools;  // each comes once, then all may come again
  std::map<int, MonsterType> types = InGameStage::MonsterTypes();
  for (auto& [no, type] : types) {
    if (RoleOf(no) == MonsterRole::Goblin) continue;
    const MonsterRole role = RoleOf(no) == MonsterRole::Ordinary ? MonsterRole::Ordinary : MonsterRole::Boss;
    std::vector<MonsterType>& pool = pools[role];
    if (pool.empty()) pool = Table_Monster::Instance()->GetRandomMonsterList(role, highest);
    if (pool.empty()) continue;
    type = GetRandom().Pick(pool);
    std::erase(pool, type);
  }
  return types;
}

void InGameStage_Dungeon_Rift::Strengthen(MonsterData& row) const {
  const int reference = Function::ToInt(Variable("Rift_ReferenceStageNo")), no = row.No;
  const float steps = float(Setup.stageNo - 1);
  if (const MonsterData* base = Table_Monster::Instance()->GetMonsterData(Function::GetChapterNo(reference),
                                                                          Function::GetStageNo(reference), no))
    row.Hp = base->Hp, row.Damage = base->Damage;
  if (RoleOf(no) == MonsterRole::Goblin) {
    row.Hp += Variable("Rift_IncreaseGoblinIncrease_HP") * steps;
  } else {
    row.Hp *= std::pow(Variable("Rift_IncreaseRatio_HP"), steps);
    row.Damage *= (100 + Variable("Rift_IncreaseRatio_Damage") * steps) / 100;
  }
}

std::pair<CurrencyType, BigInteger> InGameStage_Dungeon_Rift::GetRewardSoFar() const {
  return {CurrencyType::RiftPoint, UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::RiftPoint)};
}

// ---- the end ----

void InGameStage_Dungeon_Rift::SaveResult(bool isClear) {
  if (isClear) BookClear();
  UpdateRiftPoint(isClear);
}

void InGameStage_Dungeon_Rift::BookClear() {
  SaveWinningTeam();
  UserRiftData& rift = UserDataManager::UserRiftData;
  if (rift.TopRiftLevel < Setup.stageNo)
    Analytics::SendEvent(fmt::format("cf_stage_dungeon_{}", Setup.chapterNo),
                         {{"Level", std::to_string(Setup.stageNo)}});
  if (rift.RiftLevel < Setup.stageNo) {
    rift.SetRiftLevel(Setup.stageNo);
    Hooks::Get().RequestUpdateUserInfo();
  }
  const BigInteger missing = Table_Dungeon::Instance()->GetDungeonRiftPoint(Setup.stageNo) - GetRewardSoFar().second;
  if (missing > 0) Drops->AddCurrency(CurrencyType::RiftPoint, missing);
  if (veil) veil->Play();
}

void InGameStage_Dungeon_Rift::UpdateRiftPoint(bool isClear) {
  const auto tell = [this, isClear] { NotifyResult(isClear, isClear ? closingTime : 0); };
  if (!RankDataManager::IsInstance() || UserDataManager::UserRiftData.UnsentPoint <= 0) return tell();
  Start(PostScore(
      [](std::function<void(RankScore)> answered) {
        const std::string amount = BigInteger(UserDataManager::UserRiftData.UnsentPoint).ToString();
        RankDataManager::Instance()->SendRiftPoints([amount, answered = std::move(answered)](const RankScore& board) {
          NorvaneBigQ::SendEventLog("RiftGameEnd", std::to_string(board.code), amount, std::to_string(board.rank),
                                    board.score.ToString());
          answered(board);
        });
      },
      [=](ScorePost end, const RankScore& board) {
        if (end == ScorePost::GivenUp)
          RankDataManager::Instance()->LoseRiftPoints(UserDataManager::UserRiftData.UnsentPoint);
        if (end == ScorePost::GivenUp || board.code == -1)
          UserDataManager::UserResourceData.ResetInGameCurrency(CurrencyType::RiftPoint);
        tell();
      }));
}

// ---- points ----

void InGameDropItemController_Rift::SetDropItem() {
  all_ = left_ = Table_Dungeon::Instance()->GetDungeonRiftPoint(Stage().Setup.stageNo);
  dropped_ = 0;
}

void InGameDropItemController_Rift::DropItem(MonsterController& monster) {
  const BigInteger amount = NextPortion();
  if (amount <= 0) return;
  left_ -= amount;
  const Vec2 aside = GetRandom().InCircle(0.9f);
  GenerateCurrency(CurrencyType::RiftPoint, amount, monster.Feet() + Vec2{aside.x, -std::abs(aside.y)});
}

// A tenth of the monsters has one: as many as fit into the time that has passed.
BigInteger InGameDropItemController_Rift::NextPortion() {
  if (left_ <= 0) return 0;
  const int tenth = Function::RoundToInt(float(Stage().Spawner->AllMonsterCount) * 0.1f),
            portions = tenth < 2 ? 1 : tenth;
  const float passed = Stage().Time->CurrentTime / float(std::max(Stage().Info->Time, 1));
  if (std::clamp(passed, 0.f, 1.f) * float(portions) <= float(dropped_) || GetRandom().Float() > 0.5f) return 0;
  ++dropped_;
  if (passed >= 1) return left_;
  const double share = all_.ToDouble() / portions * GetRandom().Float(0.8f, 1.2f);
  if (share < 1) return GetRandom().Float() < share ? 1 : 0;
  return std::clamp<BigInteger>(BigInteger::FromDouble(std::nearbyint(share)), 1, left_);
}

// Kept for the board from the first moment, so that nothing takes them away again: the player may leave at any time.
void InGameDropItemController_Rift::AddCurrency(CurrencyType type, const BigInteger& value) {
  if (type == CurrencyType::RiftPoint) {
    if (UserDataManager::IsCheater() == 1) return;
    UserDataManager::UserRiftData.AddUnsentPoint(value);
  }
  InGameDropItemController::AddCurrency(type, value);
}
