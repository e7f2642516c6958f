/*
 * Borrows the waves and duration of a random stage, gives its monsters new types and strength, and
 * hands out rift points while the battle runs. PrepareStage chooses the source stage, and the drop
 * controller later reads the borrowed duration from the stage to pace its drops. Points that
 * arrive pass through AddCurrency, which adds them to the saved unsent amount as well as to the
 * reward of this battle. At the end, SaveResult tops the points up after a victory, sends the
 * unsent amount if there is one, and then reports the result.
 */
#include "battle/dungeons/rift.h"

#include <algorithm>
#include <cmath>

#include "battle/actors/monster.h"
#include "battle/dungeons/send_score.h"
#include "battle/stage/clock.h"
#include "battle/stage/waves.h"
#include "engine/base/log.h"
#include "engine/view/clip.h"
#include "foundation/runtime/popups.h"
#include "foundation/values/game_random.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "net/norvane_big_q.h"
#include "platform/analytics.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/monster.h"
#include "tables/stage_number.h"

COMPONENT(InGameStage_Dungeon_Rift)
COMPONENT(InGameDropItemController_Rift)

namespace {
float GetRiftVariable(std::string_view name) {
  // A variable without a row reads as 0, and the caller gets no other sign that it is missing.
  const TableDungeonData_Variable* row = Table_Dungeon::Instance()->GetDungeonVariable(name);
  return row ? row->GetAmountFloat() : 0;
}
int GetHighestStageLevel() {
  return Function::GetStageLevel(UserDataManager::HighestChapter(), UserDataManager::HighestStageNo());
}
}  // namespace

// ---- stage and monsters ----

void InGameStage_Dungeon_Rift::PrepareStage() {
  // The added 1 makes level 2 the lowest roll, and the max keeps the range valid while the
  // player's highest level is below 2. A level may have no row in the table, so the loop below
  // steps down, at most to level 1, until it finds one.
  int stageLevel = GetRandom().Int(1, std::max(GetHighestStageLevel(), 2)) + 1;
  const auto findStageInfo = [&] {
    return Table_InGameStage::Instance()->GetInGameStageInfoData(Function::GetChapterNo(stageLevel),
                                                                 Function::GetStageNo(stageLevel));
  };
  while (stageLevel > 1 && !findStageInfo()) --stageLevel;
  // If even level 1 has no row, WaveSourceStage keeps its earlier value. It must be set by now,
  // because the next lines read through it.
  if (const InGameStageInfoData* stageInfo = findStageInfo()) WaveSourceStage = stageInfo;
  Log("Rift Selected Level : {}-{}", WaveSourceStage->Chapter, WaveSourceStage->StageNo);
  Log("Rift Selected Spawn Index : {}", WaveSourceStage->SpawnInfoIndex);
  // Copies the row before changing its time, so that the table's own row stays as it is. Info then
  // points to the member, which lives as long as the stage, and readers of Info->Time such as
  // RollPointsToDrop get the borrowed duration.
  riftInfo_ = *Info;
  riftInfo_.Time = WaveSourceStage->Time;
  Info = &riftInfo_;
  if (placeTemplates.empty()) return;
  // Chapters beyond the last template start over: with 3 templates, chapter 5 gives (5 - 1) % 3 =
  // 1, the second one. The max keeps chapter 0 from becoming a huge unsigned index.
  const std::string& placeTemplate =
      placeTemplates[size_t(std::max(WaveSourceStage->Chapter, 1) - 1) % placeTemplates.size()];
  for (Object* placePart : CreateObject("templates/stages/places/" + placeTemplate, Owner()).Children())
    if (const auto& name = placePart->Name(); std::ranges::find(hiddenPlaceParts, name) != hiddenPlaceParts.end())
      placePart->SetActive(false);
}

std::map<int, MonsterType> InGameStage_Dungeon_Rift::DetermineMonsterTypesByNumber() const {
  const int highestLevel = GetHighestStageLevel();
  std::map<MonsterRole, std::vector<MonsterType>> unusedTypesByRole;  // refilled when all types have been used
  std::map<int, MonsterType> monsterTypes = InGameStage::DetermineMonsterTypesByNumber();
  for (auto& [monsterNo, type] : monsterTypes) {
    if (GetMonsterRole(monsterNo) == MonsterRole::Goblin) continue;
    // Roles other than ordinary and goblin share the boss pool, so two kinds of boss don't get the
    // same type until that pool has run out.
    const MonsterRole role =
        GetMonsterRole(monsterNo) == MonsterRole::Ordinary ? MonsterRole::Ordinary : MonsterRole::Boss;
    std::vector<MonsterType>& unusedTypes = unusedTypesByRole[role];
    if (unusedTypes.empty()) unusedTypes = Table_Monster::Instance()->GetRandomMonsterList(role, highestLevel);
    // The table offers nothing for this role and level, so the monster keeps the type from the
    // base class.
    if (unusedTypes.empty()) continue;
    type = GetRandom().Pick(unusedTypes);
    std::erase(unusedTypes, type);
  }
  return monsterTypes;
}

// Takes health and damage from the same monster number in one fixed stage, so that strength
// follows the rift level and not the random stage. Without such a row, the monster's own values
// are the base.
void InGameStage_Dungeon_Rift::StrengthenMonster(MonsterData& monster) const {
  const int referenceStageLevel = Function::ToInt(GetRiftVariable("Rift_ReferenceStageNo")), monsterNo = monster.No;
  const float levelsAboveFirst = float(Setup.stageNo - 1);
  if (const MonsterData* referenceMonster = Table_Monster::Instance()->GetMonsterData(
          Function::GetChapterNo(referenceStageLevel), Function::GetStageNo(referenceStageLevel), monsterNo))
    monster.Hp = referenceMonster->Hp, monster.Damage = referenceMonster->Damage;
  if (GetMonsterRole(monsterNo) == MonsterRole::Goblin) {
    monster.Hp += GetRiftVariable("Rift_IncreaseGoblinIncrease_HP") * levelsAboveFirst;
  } else {
    // Health compounds while damage grows in a straight line. With ratios of 1.1 and 5, level 11
    // has 1.1^10, about 2.59 times the health, but (100 + 5 * 10) / 100 = 1.5 times the damage.
    // Level 1 changes neither.
    monster.Hp *= std::pow(GetRiftVariable("Rift_IncreaseRatio_HP"), levelsAboveFirst);
    monster.Damage *= (100 + GetRiftVariable("Rift_IncreaseRatio_Damage") * levelsAboveFirst) / 100;
  }
}

std::pair<CurrencyType, BigInteger> InGameStage_Dungeon_Rift::GetRewardSoFar() const {
  return {CurrencyType::RiftPoint, UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::RiftPoint)};
}

// ---- the end ----

void InGameStage_Dungeon_Rift::SaveResult(bool isClear) {
  // Has to run first: it adds the points still missing for the level, and UpdateRiftPoint sends
  // what is unsent at that moment.
  if (isClear) OnLevelCleared();
  UpdateRiftPoint(isClear);
}

void InGameStage_Dungeon_Rift::OnLevelCleared() {
  SaveWinningTeam();
  UserRiftData& rift = UserDataManager::UserRiftData;
  if (rift.TopRiftLevel < Setup.stageNo)
    Analytics::SendEvent(fmt::format("cf_stage_dungeon_{}", Setup.chapterNo),
                         {{"Level", std::to_string(Setup.stageNo)}});
  if (rift.RiftLevel < Setup.stageNo) {
    rift.SetRiftLevel(Setup.stageNo);
    GameCallbacks::Get().RequestUpdateUserInfo();
  }
  // A victory pays the full points of the level, whatever has dropped. If the level is worth 500
  // and 420 have been earned, 80 are added here.
  const auto [riftPointType, earnedPoints] = GetRewardSoFar();
  const BigInteger uncollectedPoints = Table_Dungeon::Instance()->GetDungeonRiftPoint(Setup.stageNo) - earnedPoints;
  if (uncollectedPoints > 0) Drops->AddCurrency(CurrencyType::RiftPoint, uncollectedPoints);
  if (victoryTransition) victoryTransition->Play();
}

void InGameStage_Dungeon_Rift::UpdateRiftPoint(bool isClear) {
  const auto showResult = [this, isClear] { NotifyResult(isClear, isClear ? resultDelay : 0); };
  // With no leaderboard or nothing to send, the result is shown without waiting.
  if (!RankDataManager::IsInstance() || UserDataManager::UserRiftData.UnsentPoint <= 0) return showResult();
  Start(SendScoreWithRetries(
      [](std::function<void(RankScore)> onResponse) {
        // Read before the request, so that the log names the amount at the time of sending. A
        // retry runs this function again and reads it anew.
        const std::string sentPoints = BigInteger(UserDataManager::UserRiftData.UnsentPoint).ToString();
        RankDataManager::Instance()->SendRiftPoints(
            [sentPoints, onResponse = std::move(onResponse)](const RankScore& rankScore) {
              NorvaneBigQ::SendEventLog("RiftGameEnd", std::to_string(rankScore.code), sentPoints,
                                        std::to_string(rankScore.rank), rankScore.score.ToString());
              onResponse(rankScore);
            });
      },
      [=](ScoreResult result, const RankScore& rankScore) {
        // Only an explicit refusal discards the points. If the popup was dismissed, they stay
        // unsent, and a later battle can send them.
        if (result == ScoreResult::RetryDeclined)
          RankDataManager::Instance()->DiscardRiftPoints(UserDataManager::UserRiftData.UnsentPoint);
        const bool isWeekOver = rankScore.code == -1;
        if (result == ScoreResult::RetryDeclined || isWeekOver)
          UserDataManager::UserResourceData.ResetInGameCurrency(CurrencyType::RiftPoint);
        showResult();
      }));
}

// ---- points ----

void InGameDropItemController_Rift::SetDropItem() {
  // Has to run before the first drop, since RollPointsToDrop works from these totals.
  totalPoints_ = remainingPoints_ = Table_Dungeon::Instance()->GetDungeonRiftPoint(Stage().Setup.stageNo);
  droppedPortionCount_ = 0;
}

void InGameDropItemController_Rift::DropItem(MonsterController& monster) {
  const BigInteger amount = RollPointsToDrop();
  if (amount <= 0) return;
  remainingPoints_ -= amount;
  // The negated y keeps the landing point in the half of the circle that is not above the feet.
  const Vec2 offset = GetRandom().GetPointInCircle(0.9f);
  GenerateCurrency(CurrencyType::RiftPoint, amount, monster.GetFeetPosition() + Vec2{offset.x, -std::abs(offset.y)});
}

// Returns how many rift points the next dead monster drops. About nine of ten monsters drop none.
BigInteger InGameDropItemController_Rift::RollPointsToDrop() {
  if (remainingPoints_ <= 0) return 0;
  // With 200 monsters there are 20 portions. At half of the time 10 of them are due, so nothing
  // drops if 10 have been rolled already.
  const int tenthOfMonsters = Function::RoundToInt(float(Stage().Spawner->AllMonsterCount) * 0.1f);
  const int portionCount = std::max(tenthOfMonsters, 1);
  const float timeRatio = Stage().Time->CurrentTime / float(std::max(Stage().Info->Time, 1));
  const float plannedPortionCount = std::clamp(timeRatio, 0.f, 1.f) * float(portionCount);
  // The coin toss delays a portion that is due, so that it doesn't always fall from the very next
  // monster.
  if (plannedPortionCount <= float(droppedPortionCount_) || GetRandom().Float() > 0.5f) return 0;
  // Counts the portion even if the roll below turns it into 0 points.
  ++droppedPortionCount_;
  // Once the time is up, whatever earlier rolls have left over falls in one piece.
  if (timeRatio >= 1) return remainingPoints_;
  const double portionPoints = totalPoints_.ToDouble() / portionCount * GetRandom().Float(0.8f, 1.2f);
  // Rounding would lose small portions. A portion of 0.3 points becomes 1 point with a chance of
  // 30%, which keeps the average.
  if (portionPoints < 1) return GetRandom().Float() < portionPoints ? 1 : 0;
  // The range is valid because remainingPoints_ is above 0 here. The upper end keeps the drops
  // within the level's total.
  return std::clamp<BigInteger>(BigInteger::FromDouble(std::nearbyint(portionPoints)), 1, remainingPoints_);
}

// Saves rift points at once, so that the player keeps them if he leaves the battle.
void InGameDropItemController_Rift::AddCurrency(CurrencyType type, const BigInteger& value) {
  if (type == CurrencyType::RiftPoint) {
    // Returns before the base class too, so these points count neither as unsent nor as a reward.
    if (UserDataManager::IsCheater() == 1) return;
    UserDataManager::UserRiftData.AddUnsentPoint(value);
  }
  InGameDropItemController::AddCurrency(type, value);
}
