#include "battle/board/experience.h"

#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/drops.h"
#include "battle/board/offers.h"
#include "battle/board/passives.h"
#include "battle/stage/camera.h"
#include "battle/stage/channels.h"
#include "battle/stage/clock.h"
#include "battle/stage/managers.h"
#include "battle/stage/waves.h"
#include "foundation/values/chance.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/rules/stage_gains.h"
#include "tables/stage.h"

COMPONENT(InGameExpController)

void InGameExpController::Initialize() {
  InGameDelegateController& news = *Stage().Delegate;
  news.LevelInfoChange.Initialize([this](auto& tell) { tell.Emit(CurLv); });
  news.ExpInfoChange.Initialize([this](auto& tell) {
    tell.Emit(offers_.empty() ? CurrentExp : MaxExp, MaxExp);  // what comes during a choice counts for the next level
  });
  news.KillCountInfoChange.Initialize([this](auto& tell) { tell.Emit(KillCount); });
  SetLv();
  float start = 0;
  if (Stage().IsNormal() && Stage().StageLevel() == 1) startLv = 1;  // the lessons want one by one
  for (int level = 0; level < startLv; ++level) start += Table_InGameStage::Instance()->GetStageLevelExp(level);
  gotOutGameExp_ = Stage().IsResourceDungeon();
  if (gotOutGameExp_) return void(CurrentExp = start + 0.01f);  // or rounding would keep back the last choice
  start += RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_Start);
  constexpr float mostOrbs = 100;  // whatever the tables say
  const float each = std::max(1.f, start / mostOrbs);
  for (; start > 0; start -= each) GenerateExp(GetRandomMapPosition(), each);
}

void InGameExpController::Clear() {
  for (ExprienceObject* orb : orbs_) InGameExpManager::Instance()->Return(*orb);
  orbs_.clear();
}

void InGameExpController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) {
    offers_.clear();  // nobody picks any more
    box_ = {};
    GrantBoxGold();
    Stage().Spawner->CollectBox();
  }
  if (command != InGameState::GameStart) return;
  Stage().Delegate->TimeInfoChange.AddDelegate(
      timeSubscription_, [this](float time) { CollectOutGameExp(time); }, true);
  CheckLevelUp();
}

void InGameExpController::SetLv() {
  MaxExp = Table_InGameStage::Instance()->GetStageLevelExp(CurLv);
  Stage().Delegate->ExpInfoChange.Execute();
  Stage().Delegate->LevelInfoChange.Execute();
}

// ---- orbs ----

Vec2 InGameExpController::GetRandomMapPosition() const {
  const Rect& area = startGenerateExpRect;
  return {GetRandom().Float(area.min.x, area.max.x), GetRandom().Float(area.min.y, area.max.y)};
}

void InGameExpController::CountKill() {
  ++KillCount;
  Stage().Delegate->KillCountInfoChange.Execute();
}

void InGameExpController::GenerateExp(Vec2 pos, float exp) {
  if (exp <= 0) return;
  if (ExprienceObject* orb = InGameExpManager::Instance()->Generate(pos, exp)) orbs_.push_back(orb);
}

void InGameExpController::CollectExp() {
  for (ExprienceObject* orb : orbs_)
    if (orb->State != DropState::Get) orb->Get(Stage().Camera->GetCollectTargetPosition());
}

void InGameExpController::ArriveExp(ExprienceObject& orb) {
  if (!Stage().Collect->EnableLevelUp) return;
  CurrentExp += orb.Exp + Stage().Skill->GetExpAddValue(orb.Exp);
  std::erase(orbs_, &orb);
  InGameExpManager::Instance()->Return(orb);
  Stage().Delegate->ExpInfoChange.Execute();
  CheckLevelUp();
}

// ---- choices ----

void InGameExpController::CheckLevelUp() {
  const bool isFree = MaxExp <= 0 && CurLv > 0;  // by a faulty table: choices would never end
  const bool isShow = quiet_ > 0 || !Stage().Time->TimeFlow_Skill;
  if (CurrentExp < MaxExp || isFree || isShow || !Stage().EnableUserAct() || IsWon()) return;
  ++CurLv;
  CurrentExp -= MaxExp;
  offers_ = LevelUpOffers(Stage(), CurLv, picks_).Make();
  Stage().BeginChoice();
  if (Stage().Events.levelUp.HasListeners()) return Stage().Events.levelUp.Emit();
  Pick(0);
}

// In the dungeons of one resource all choices come at once, before the time begins.
void InGameExpController::DelayChoices(float seconds) {
  if (!Stage().IsResourceDungeon()) quiet_ = std::max(quiet_, seconds);
}

void InGameExpController::Frame(float seconds) {
  quiet_ -= seconds;
  CheckLevelUp();  // one may have waited
}

// The last monster has fallen: a choice would help nobody any more.
bool InGameExpController::IsWon() const {
  const InGameMonsterSpawnController& spawner = *Stage().Spawner;
  return spawner.RemainBossCount <= 0 && spawner.GetMonsters().empty() &&
         Stage().Time->CurrentTime + 2 > float(Stage().Info->Time);
}

bool InGameExpController::Reroll() {
  if (offers_.empty() || !Stage().Skill->UseRetryCount()) return false;
  const auto names = [this] {
    std::vector<std::pair<int, int>> names;
    for (const LevelUpDataInfo& offer : offers_)
      names.emplace_back(offer.Type == LevelUpDataInfoType::Character ? int(offer.Character) : -int(offer.Skill),
                         offer.Level);
    std::ranges::sort(names);
    return names;
  };
  const auto before = names();
  for (int i = 0; i < 5 && names() == before; ++i) offers_ = LevelUpOffers(Stage(), CurLv, picks_).Make();
  return true;
}

void InGameExpController::Pick(int index) {
  if (index < 0 || size_t(index) >= offers_.size()) return;
  const LevelUpDataInfo picked = offers_[size_t(index)];
  offers_.clear();
  picks_.push_back(picked.Type);
  Grant(picked);
  if (CurLv >= startLv) DelayChoices(betweenChoices);  // the first ones come together
  if (picked.Type == LevelUpDataInfoType::Skill) Stage().Board->ActiveCharacterPassiveEffect();
  SetLv();
  Stage().EndChoice();
  CheckLevelUp();
}

void InGameExpController::Grant(const LevelUpDataInfo& gain) {
  switch (gain.Type) {
    case LevelUpDataInfoType::Character: return Stage().Board->GenerateCharacter(gain.Character, gain.Level);
    case LevelUpDataInfoType::Skill: return Stage().Skill->SetPassiveSkillLevel(gain.Skill, 1);
    case LevelUpDataInfoType::Gold: return Stage().Drops->AddCurrency(CurrencyType::Gold, gain.Gold);
  }
}

// ---- boxes ----

void InGameExpController::OpenPopup_Box(const HiddenBoxData& box, const BigInteger& paidGold) {
  box_ = LevelUpOffers::FillBox(Stage(), box);
  isBoxDoubled_ = false;
  GrantGold(box_, paidGold);  // however long he looks at it, and however the game ends meanwhile
  Stage().BeginChoice();
  if (Stage().Events.box.HasListeners()) return Stage().Events.box.Emit();
  TakeBox();
}

bool InGameExpController::DoubleBoxGold() {
  if (box_.entries.empty() || std::exchange(isBoxDoubled_, true)) return false;
  GrantGold(box_);
  return true;
}

// Answers all that it holds; what was paid of it isn't granted again.
BigInteger InGameExpController::GrantGold(const BoxReward& box, const BigInteger& paid) {
  BigInteger gold = box.gold;
  for (const LevelUpDataInfo& gain : box.entries)
    if (gain.Type == LevelUpDataInfoType::Gold) gold += gain.Gold;
  if (gold > paid) Stage().Drops->AddCurrency(CurrencyType::Gold, gold - paid);
  return gold;
}

// Heroes and skills would come too late for a battle that ends, but the gold is the player's.
void InGameExpController::GrantBoxGold() {
  for (BoxObject* box : Stage().Spawner->Boxes())
    if (const HiddenBoxData* row = Table_Skill::Instance()->GetHiddenBoxData(box->BoxID); row && box->PaidGold == 0)
      box->PaidGold = GrantGold(LevelUpOffers::FillBox(Stage(), *row));
}

void InGameExpController::TakeBox() {
  const BoxReward taken = std::exchange(box_, {});
  if (taken.entries.empty()) return;
  bool hasSkill = false;
  for (const LevelUpDataInfo& gain : taken.entries) {
    if (gain.Type != LevelUpDataInfoType::Gold) Grant(gain);
    hasSkill |= gain.Type == LevelUpDataInfoType::Skill;
  }
  DelayChoices(betweenChoices);
  if (hasSkill) Stage().Board->ActiveCharacterPassiveEffect();
  Stage().EndChoice();
  CheckLevelUp();
}

// ---- the account's share ----

// Whoever has held out for a minute gets the stage's experience.
void InGameExpController::CollectOutGameExp(float time) {
  if (gotOutGameExp_ || time < 60) return;
  gotOutGameExp_ = true;
  timeSubscription_.End();
  const InGameStageInfoData& row = *Stage().Info;
  if (row.Exp > 0) Stage().Drops->AddCurrency(CurrencyType::Exp, row.Exp);
  if (const BigInteger crystals = StageRewards::JarCrystals(row); crystals > 0)
    Stage().Drops->AddCurrency(CurrencyType::CrystalJar, crystals);
}
