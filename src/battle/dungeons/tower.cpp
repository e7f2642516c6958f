#include "battle/dungeons/tower.h"

#include <algorithm>

#include "battle/dungeons/score_post.h"
#include "battle/stage/waves.h"
#include "engine/view/visual.h"
#include "foundation/values/chance.h"
#include "foundation/values/numbers.h"
#include "net/norvane_big_q.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "tables/dungeon.h"
#include "tables/monster.h"
#include "tables/stage.h"
#include "tables/stage_number.h"

COMPONENT(InGameStage_Dungeon_InfinityTower)

namespace {
constexpr StageType tower = StageType::Dungeon_InfinityTower;
}

void InGameStage_Dungeon_InfinityTower::Prepare() {
  if (const TableDungeonData_Tower* row = Table_Dungeon::Instance()->GetTowerData(Setup.stageNo)) {
    immune_ = row->GetImmuneTypeList();
    resist_ = row->GetResistTypeDictionary();
  }
  if (number) number->SetText(std::to_string(Setup.stageNo));
  if (notes) ShowNotes();
}

void InGameStage_Dungeon_InfinityTower::ShowNotes() {
  float x = distance * (1 - float(immune_.size() + resist_.size())) / 2;
  const auto add = [&](const std::string& icon, const std::string& text) {
    Object& note = Make("templates/stages/tower-note", *notes);
    note.SetPosition({x, 0});
    x += distance;
    note.Find<Sprite>("Icon")->SetPicture("icon/" + icon);
    note.Find<TextVisual>("Text")->SetText(text);
    note.Find("Crossed")->SetActive(text.empty());
  };
  for (const auto& [type, percent] : resist_) add("Type_" + Name(type), "-" + Function::FormatNumber(percent) + "%");
  for (const DebuffType type : immune_) add("Debuff_" + Name(type), "");
}

// ---- who comes ----

std::map<int, MonsterType> InGameStage_Dungeon_InfinityTower::MonsterTypes() const {
  const int highest = Function::GetStageLevel(UserDataManager::HighestChapter(), UserDataManager::HighestStageNo());
  const auto draw = [&] { return highest < 2 ? 1 : GetRandom().Int(2, highest + 1); };
  const int first = draw();
  int second = draw();
  while (highest > 2 && second == first) second = draw();
  const auto of = [](int level, int no) {
    const MonsterData* row =
        Table_Monster::Instance()->GetMonsterData(Function::GetChapterNo(level), Function::GetStageNo(level), no);
    return row ? row->MonsterType : MonsterType::None;
  };
  std::map<int, MonsterType> types = InGameStage::MonsterTypes();
  for (auto& [no, type] : types) {
    using namespace MonsterNumber;
    if (RoleOf(no) == MonsterRole::Goblin) continue;
    MonsterType drawn;
    if (RoleOf(no) == MonsterRole::Ordinary)
      drawn = of(no <= (First + Last) / 2 ? first : second, no);
    else  // the two stages take turns
      drawn = of((no - MidBoss) % 2 == 0 ? first : second, MidBoss + (no - MidBoss) / 2);
    if (drawn != MonsterType::None) type = drawn;
  }
  return types;
}

void InGameStage_Dungeon_InfinityTower::Strengthen(MonsterData& row) const {
  const Table_Dungeon& table = *Table_Dungeon::Instance();
  if (RoleOf(row.No) == MonsterRole::Goblin) {
    if (const auto* more = table.GetDungeonVariable("InfinityTower_IncreaseGoblinIncrease_HP"))
      row.Hp += more->GetAmountFloat() * float(Setup.stageNo - 1);
  } else if (const TableDungeonData_Tower* floor = table.GetTowerData(Setup.stageNo)) {
    row.Hp *= floor->HPRatio;
    row.Damage *= floor->DamageRatio;
  }
}

int InGameStage_Dungeon_InfinityTower::IngredientCount(CurrencyType ingredient) const {
  const TableDungeonData_TowerIngredient* row = Table_Dungeon::Instance()->GetTowerIngredient(Setup.stageNo);
  int count = 0;
  for (int no = MonsterNumber::First; row && no <= MonsterNumber::Last; ++no)
    if (Table_Monster::Instance()->GetMonsterDropItem(Spawner->GetGenerateMonsterType(no)) == ingredient)
      count += row->GetDropItemCount(no);
  return count;
}

// ---- the end ----

void InGameStage_Dungeon_InfinityTower::SaveResult(bool isClear) {
  if (!isClear) return NotifyResult(false);
  SaveWinningTeam();
  PayFloor();
  if (Setup.stageNo == UserDataManager::GetDungeonLv(tower)) return UpdateInfinityTower();
  NotifyResult(true, cheering);
}

void InGameStage_Dungeon_InfinityTower::PayFloor() const {
  const TableDungeonData_TowerReward* row = Table_Dungeon::Instance()->GetTowerRewardData(Setup.stageNo);
  if (!row || !UserDataManager::UserInfinityData.ReceiveNormalReward(Setup.stageNo)) return;
  for (const int no : {1, 2})
    if (row->GetRewardType(no, false) != CurrencyType::None)
      UserDataManager::UserResourceData.AddInGameRewardCurrency(row->GetRewardType(no, false),
                                                                row->GetRewardAmount(no, false));
}

// The floor counts at once; an answer can only add to that.
void InGameStage_Dungeon_InfinityTower::UpdateInfinityTower() {
  std::vector<CharacterType> team;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None) team.push_back(hero);
  UserDataManager::UserInfinityData.SetClearCharacterList(team);
  UserDataManager::AddDungeonLv(tower, 1);
  for (const auto& [type, amounts] :
       UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::InfinityTower))
    for (const BigInteger& amount : amounts) UserDataManager::UserResourceData.AddInGameRewardCurrency(type, amount);
  if (!RankDataManager::IsInstance() || UserDataManager::IsCheater() == 1) return NotifyResult(true, cheering);
  Hooks::Get().RequestUpdateUserInfo();
  Start(PostScore(
      [](std::function<void(RankScore)> answered) {
        RankDataManager::Instance()->SendTowerFloors([answered = std::move(answered)](const RankScore& board) {
          NorvaneBigQ::SendEventLog("InfinityTowerGameEnd", std::to_string(board.code), std::to_string(board.rank),
                                    board.score.ToString());
          answered(board);
        });
      },
      [this](ScorePost end, RankScore board) {
        if (end == ScorePost::Answered && board.how == Outcome::Done) {
          const BigInteger floors =
              std::min<BigInteger>(board.score, Table_Dungeon::Instance()->GetDungeonMaxLevel(tower));
          const int more = floors.ToInt() + 1 - UserDataManager::GetDungeonLv(tower);
          if (more > 0) UserDataManager::AddDungeonLv(tower, more);
          if (board.rank != UserDataManager::UserInfinityData.Rank)
            UserDataManager::UserInfinityData.SetInfinityTowerRank(board.rank);
        }
        NotifyResult(true, cheering);
      }));
}
