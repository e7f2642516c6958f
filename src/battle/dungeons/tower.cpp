/*
 * Runs a tower floor with monster types from two random stages, strength from the floor's table
 * row, and immunities and resistances shown as notes. After a victory SaveResult grants the
 * floor's reward, and a first victory also raises the tower level and goes to the leaderboard. The
 * saved level is the next floor to win, and both the check for a first victory and the comparison
 * with the leaderboard rest on that. The result is reported once, at the end of whichever path was
 * taken.
 */
#include "battle/dungeons/tower.h"

#include <algorithm>

#include "battle/dungeons/send_score.h"
#include "battle/stage/waves.h"
#include "engine/view/visual.h"
#include "foundation/values/game_random.h"
#include "foundation/values/numbers.h"
#include "net/norvane_big_q.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/dungeon.h"
#include "tables/monster.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

COMPONENT(InGameStage_Dungeon_InfinityTower)

namespace {
constexpr StageType towerStageType = StageType::Dungeon_InfinityTower;
}

void InGameStage_Dungeon_InfinityTower::PrepareStage() {
  // A floor without a row leaves both lists as they are.
  if (const TableDungeonData_Tower* floor = Table_Dungeon::Instance()->GetTowerData(Setup.stageNo)) {
    immuneDebuffs_ = floor->GetImmuneTypeList();
    damageResistances_ = floor->GetResistTypeDictionary();
  }
  if (floorNumber) floorNumber->SetText(std::to_string(Setup.stageNo));
  if (resistanceNotes) ShowResistanceNotes();
}

void InGameStage_Dungeon_InfinityTower::ShowResistanceNotes() {
  // Centers the row of notes around 0. With 3 notes at a distance of 2, x starts at 2 * (1 - 3) /
  // 2 = -2, and the notes stand at -2, 0 and 2.
  float x = noteDistance * (1 - float(immuneDebuffs_.size() + damageResistances_.size())) / 2;
  const auto addNote = [&](const std::string& icon, const std::string& text) {
    Object& note = CreateObject("templates/stages/tower-note", *resistanceNotes);
    note.SetPosition({x, 0});
    x += noteDistance;
    note.Find<Sprite>("Icon")->SetPicture("icon/" + icon);
    note.Find<TextVisual>("Text")->SetText(text);
    // An empty text is the sign for an immunity, so a resistance must pass a text or it would be
    // shown crossed out.
    const bool isImmune = text.empty();
    note.Find("Crossed")->SetActive(isImmune);
  };
  for (const auto& [type, percent] : damageResistances_)
    addNote("Type_" + Name(type), "-" + Function::FormatNumber(percent) + "%");
  for (const DebuffType type : immuneDebuffs_) addNote("Debuff_" + Name(type), "");
}

// ---- monsters ----

std::map<int, MonsterType> InGameStage_Dungeon_InfinityTower::DetermineMonsterTypesByNumber() const {
  const int highestStage =
      Function::GetStageLevel(UserDataManager::HighestChapter(), UserDataManager::HighestStageNo());
  // Below level 2 there is nothing to choose from, and both rolls give 1. The loop that looks for
  // a different second stage therefore runs only above level 2, as it could never end otherwise.
  const auto rollStage = [&] { return highestStage < 2 ? 1 : GetRandom().Int(2, highestStage + 1); };
  const int firstStage = rollStage();
  int secondStage = rollStage();
  while (highestStage > 2 && secondStage == firstStage) secondStage = rollStage();
  const auto findType = [](int level, int no) {
    const MonsterData* row =
        Table_Monster::Instance()->GetMonsterData(Function::GetChapterNo(level), Function::GetStageNo(level), no);
    return row ? row->MonsterType : MonsterType::None;
  };
  std::map<int, MonsterType> types = InGameStage::DetermineMonsterTypesByNumber();
  for (auto& [no, type] : types) {
    using namespace MonsterNumber;
    if (GetMonsterRole(no) == MonsterRole::Goblin) continue;
    MonsterType newType;
    if (GetMonsterRole(no) == MonsterRole::Ordinary)
      newType = findType(no <= (First + Last) / 2 ? firstStage : secondStage, no);
    else  // the bosses come alternately from the first and the second stage
      newType = findType((no - MidBoss) % 2 == 0 ? firstStage : secondStage, MidBoss + (no - MidBoss) / 2);
    // A stage may have no row for this number. The type from the base class then stays.
    if (newType != MonsterType::None) type = newType;
  }
  return types;
}

void InGameStage_Dungeon_InfinityTower::StrengthenMonster(MonsterData& monster) const {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  if (GetMonsterRole(monster.No) == MonsterRole::Goblin) {
    // Adds a fixed amount of health for each floor above the first: with an increase of 5, floor
    // 21 adds 100. Goblin damage doesn't change.
    if (const auto* increase = table.GetDungeonVariable("InfinityTower_IncreaseGoblinIncrease_HP"))
      monster.Hp += increase->GetAmountFloat() * float(Setup.stageNo - 1);
  } else if (const TableDungeonData_Tower* floor = table.GetTowerData(Setup.stageNo)) {
    monster.Hp *= floor->HPRatio;
    monster.Damage *= floor->DamageRatio;
  }
}

int InGameStage_Dungeon_InfinityTower::GetIngredientDropCount(CurrencyType ingredient) const {
  // The result depends on the types that the spawner uses in this battle, so they must be settled
  // before the call. Without a row for the floor the loop doesn't start, and the count is 0.
  const TableDungeonData_TowerIngredient* floorDrops = Table_Dungeon::Instance()->GetTowerIngredient(Setup.stageNo);
  int count = 0;
  for (int no = MonsterNumber::First; floorDrops && no <= MonsterNumber::Last; ++no)
    if (Table_Monster::Instance()->GetMonsterDropItem(Spawner->GetGenerateMonsterType(no)) == ingredient)
      count += floorDrops->GetDropItemCount(no);
  return count;
}

// ---- the end ----

void InGameStage_Dungeon_InfinityTower::SaveResult(bool isClear) {
  if (!isClear) return NotifyResult(isClear);
  SaveWinningTeam();
  GrantFloorReward();
  // Has to be read before UpdateInfinityTower raises the level. On a floor won earlier the level
  // is already higher, so nothing is sent again.
  const bool isFirstVictory = Setup.stageNo == UserDataManager::GetDungeonLv(towerStageType);
  if (isFirstVictory) return UpdateInfinityTower();
  NotifyResult(isClear, cheerTime);
}

void InGameStage_Dungeon_InfinityTower::GrantFloorReward() const {
  const TableDungeonData_TowerReward* floorReward = Table_Dungeon::Instance()->GetTowerRewardData(Setup.stageNo);
  if (!floorReward) return;
  // Claims the reward and tells whether it was still open, so winning the floor again grants
  // nothing here.
  const bool wasUnclaimed = UserDataManager::UserInfinityData.ReceiveNormalReward(Setup.stageNo);
  if (!wasUnclaimed) return;
  constexpr bool isPass = false;
  for (const int rewardNo : {1, 2})
    if (const CurrencyType type = floorReward->GetRewardType(rewardNo, isPass); type != CurrencyType::None)
      UserDataManager::UserResourceData.AddInGameRewardCurrency(type, floorReward->GetRewardAmount(rewardNo, isPass));
}

// Saves the victory at once, because the leaderboard may respond late or never.
void InGameStage_Dungeon_InfinityTower::UpdateInfinityTower() {
  constexpr bool isClear = true;
  std::vector<CharacterType> team;
  // Empty deck slots hold None and don't belong in the saved team.
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None) team.push_back(hero);
  UserDataManager::UserInfinityData.SetClearCharacterList(team);
  // Comes before the profile check, so that the floor just won can count there.
  UserDataManager::AddDungeonLv(towerStageType, 1);
  for (const auto& [type, amounts] :
       UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::InfinityTower))
    for (const BigInteger& amount : amounts) UserDataManager::UserResourceData.AddInGameRewardCurrency(type, amount);
  // Without a leaderboard, or for a cheater, the victory stays saved but isn't sent.
  if (!RankDataManager::IsInstance() || UserDataManager::IsCheater() == 1) return NotifyResult(isClear, cheerTime);
  GameCallbacks::Get().RequestUpdateUserInfo();
  Start(SendScoreWithRetries(
      [](std::function<void(RankScore)> onResponse) {
        RankDataManager::Instance()->SendTowerFloors([onResponse = std::move(onResponse)](const RankScore& rankScore) {
          NorvaneBigQ::SendEventLog("InfinityTowerGameEnd", std::to_string(rankScore.code),
                                    std::to_string(rankScore.rank), rankScore.score.ToString());
          onResponse(rankScore);
        });
      },
      [this](ScoreResult result, RankScore rankScore) {
        if (result == ScoreResult::Sent && rankScore.outcome == Outcome::Done) {
          // The cap keeps a score beyond the last floor from raising the level too far, and it is
          // applied before the conversion to int.
          const BigInteger clearedFloors =
              std::min<BigInteger>(rankScore.score, Table_Dungeon::Instance()->GetDungeonMaxLevel(towerStageType));
          // If the leaderboard knows 30 floors and the saved level is 28, 30 + 1 - 28 = 3 levels
          // are added. Right after winning floor 30 the level is 31, and the difference is 0. A
          // lower score never takes levels away.
          const int missingFloors = clearedFloors.ToInt() + 1 - UserDataManager::GetDungeonLv(towerStageType);
          if (missingFloors > 0) UserDataManager::AddDungeonLv(towerStageType, missingFloors);
          if (rankScore.rank != UserDataManager::UserInfinityData.Rank)
            UserDataManager::UserInfinityData.SetInfinityTowerRank(rankScore.rank);
        }
        // Runs for each outcome, so a failed or declined request still leads to the result.
        NotifyResult(isClear, cheerTime);
      }));
}
