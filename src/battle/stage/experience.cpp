/*
 * Turns killed monsters into orbs of experience, and experience into choices for the player.
 * GenerateExp puts an orb into orbs_, ArriveExp adds its value to CurrentExp, and CheckLevelUp
 * opens one choice when MaxExp is reached. Pick grants the chosen offer, loads the next level's
 * MaxExp through SetLv and calls CheckLevelUp again, so several levels are taken one after the
 * other. Boxes use the same Grant, and for both each Stage().Ask() needs its Stage().Answered().
 */
#include "battle/stage/experience.h"

#include "battle/managers.h"
#include "battle/stage/board.h"
#include "battle/stage/camera.h"
#include "battle/stage/channels.h"
#include "battle/stage/clock.h"
#include "battle/stage/collect.h"
#include "battle/stage/drops.h"
#include "battle/stage/passives.h"
#include "foundation/function.h"
#include "playerdata/hero_data.h"
#include "playerdata/user_data_manager.h"
#include "tables/stage.h"

COMPONENT(InGameExpController)

void InGameExpController::Initialize() {
  InGameDelegateController& news = *Stage().Delegate;
  news.LevelInfoChange.Initialize([this](auto& tell) { tell(CurLv); });
  news.ExpInfoChange.Initialize([this](auto& tell) { tell(CurrentExp, MaxExp); });
  news.KillCountInfoChange.Initialize([this](auto& tell) { tell(KillCount); });
  SetLv();
  float start = 0;
  for (int level = 0; level < startLv; ++level) start += Table_InGameStage::Instance()->GetStageLevelExp(level);
  // A resource dungeon gets the starting experience at once. Other stages get it as orbs of 1,
  // generated without a monster so that they don't raise KillCount.
  if (Stage().IsResourceDungeon()) return void(CurrentExp = start);
  for (; start > 0; --start) GenerateExp(nullptr, GetRandomMapPosition(), 1);
}

void InGameExpController::Clear() {
  // The orbs come from InGameExpManager and have to go back to it before the pointers are dropped.
  for (ExprienceObject* orb : orbs_) InGameExpManager::Instance()->Return(*orb);
  orbs_.clear();
}

void InGameExpController::SetGameState(InGameState command) {
  if (command == InGameState::GameStart) CheckLevelUp();
}

void InGameExpController::SetLv() {
  MaxExp = Table_InGameStage::Instance()->GetStageLevelExp(CurLv);
  Stage().Delegate->ExpInfoChange.Execute();
  Stage().Delegate->LevelInfoChange.Execute();
}

// ---- orbs ----

Vec2 InGameExpController::GetRandomMapPosition() const {
  const Rect& area = startGenerateExpRect;
  return {Chance().Float(area.min.x, area.max.x), Chance().Float(area.min.y, area.max.y)};
}

void InGameExpController::GenerateExp(MonsterController* monster, Vec2 pos, float exp) {
  if (exp > 0)
    if (ExprienceObject* orb = InGameExpManager::Instance()->Generate(pos, exp)) orbs_.push_back(orb);
  if (!monster) return;
  ++KillCount;
  Stage().Delegate->KillCountInfoChange.Execute();
}

void InGameExpController::CollectExp() {
  for (ExprienceObject* orb : orbs_)
    if (orb->State != DropState::Get) orb->Get(Stage().Camera->GetCollectTargetPosition());
}

void InGameExpController::ArriveExp(ExprienceObject& orb) {
  if (!Stage().Collect->EnableLevelUp) return;
  CurrentExp += orb.Exp + Stage().Skill->GetExpAddValue(orb.Exp);
  // The orb leaves the list before it is returned, or Clear would return it a second time. Its Exp
  // is read before that, since the manager can use the orb again.
  std::erase(orbs_, &orb);
  InGameExpManager::Instance()->Return(orb);
  Stage().Delegate->ExpInfoChange.Execute();
  CheckLevelUp();
}

// ---- choices ----

void InGameExpController::CheckLevelUp() {
  // If the stage allows no choice now, the experience is kept and a later call catches up.
  // Otherwise the surplus stays: 130 of 100 leaves 30. MaxExp remains the old level's until Pick
  // calls SetLv.
  if (CurrentExp < MaxExp || !Stage().EnableUserAct()) return;
  ++CurLv;
  CurrentExp -= MaxExp;
  offers_ = GetLevelDataInfos();
  Stage().Ask();
  if (Stage().News.levelUp.HasListeners()) return Stage().News.levelUp();
  Pick(0);
}

bool InGameExpController::Reroll() {
  if (offers_.empty() || !Stage().Skill->UseRetryCount()) return false;
  offers_ = GetLevelDataInfos();
  return true;
}

void InGameExpController::Pick(int index) {
  if (index < 0 || size_t(index) >= offers_.size()) return;
  // The offer is copied because the list is emptied before Grant. With an empty list a second call
  // for the same choice returns at once.
  const LevelUpDataInfo picked = offers_[size_t(index)];
  offers_.clear();
  picks_.push_back(picked.Type);
  Grant(picked);
  SetLv();
  Stage().Answered();
  CheckLevelUp();
}

void InGameExpController::Grant(const LevelUpDataInfo& gain) {
  switch (gain.Type) {
    case LevelUpDataInfoType::Character: return Stage().Board->GenerateCharacter(gain.Character, gain.Level);
    case LevelUpDataInfoType::Skill: return Stage().Skill->SetPassiveSkillLevel(gain.Skill, 1);
    case LevelUpDataInfoType::Gold: return Stage().Drops->AddCurrency(CurrencyType::Gold, gain.Gold);
  }
}

std::vector<LevelUpDataInfo> InGameExpController::GetLevelDataInfos() {
  std::vector<CharacterType> heroes;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None && Stage().Board->GetCharacterCountAll(hero) <= 8) heroes.push_back(hero);
  if (Stage().Board->GetCharacterCount() > 14) heroes.clear();
  std::vector<PassiveSkillType> passives = Stage().Skill->GetEnableLevelUpPassiveSkillTypeList();
  std::vector<LevelUpDataInfo> made;
  while (made.size() < 3) {
    // Up to level 5 an offer is a hero while one is left; after that heroes and passives have even
    // chances. What is drawn is erased from its list, so it is not drawn again, and gold fills the
    // three when both lists are empty.
    if (!heroes.empty() && (CurLv <= 5 || passives.empty() || Chance().Float() > 0.5f)) {
      made.push_back({.Character = Chance().Pick(heroes)});
      std::erase(heroes, made.back().Character);
    } else if (!passives.empty()) {
      const PassiveSkillType skill = Chance().Pick(passives);
      made.push_back({.Type = LevelUpDataInfoType::Skill, .Skill = skill, .Level = Stage().Skill->GetPassiveSkillLevel(skill) + 1});
      std::erase(passives, skill);
    } else {
      made.push_back({.Type = LevelUpDataInfoType::Gold, .Gold = 100});
    }
  }
  return made;
}

// ---- boxes ----

void InGameExpController::OpenPopup_Box(const HiddenBoxData& box) {
  box_ = {box.ID, box.LuckyBox, GetLevelDataInfos(), 0};
  Stage().Ask();
  if (Stage().News.box.HasListeners()) return Stage().News.box();
  TakeBox();
}

void InGameExpController::TakeBox() {
  // box_ is emptied before anything is granted, so a second call finds no entries and returns.
  const BoxReward taken = std::exchange(box_, {});
  if (taken.entries.empty()) return;
  for (const LevelUpDataInfo& gain : taken.entries) Grant(gain);
  Stage().Answered();
  CheckLevelUp();
}

void InGameExpController::CollectOutGameExp(float) {}
