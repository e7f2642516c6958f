#include "battle/board/experience.h"

#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/drops.h"
#include "battle/board/level_up_offers.h"
#include "battle/board/player_skills.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/display_values.h"
#include "battle/stage/managers.h"
#include "battle/stage/waves.h"
#include "foundation/values/game_random.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/rules/stage_rewards.h"
#include "tables/stage.h"

COMPONENT(InGameExpController)

void InGameExpController::Initialize() {
  InGameDelegateController& delegates = *Stage().Delegate;
  delegates.LevelInfoChange.Initialize([this](auto& signal) { signal.Emit(CurLv); });
  delegates.ExpInfoChange.Initialize([this](auto& signal) {
    // While a choice is open, new experience isn't shown, because it counts for the next level.
    signal.Emit(offers_.empty() ? CurrentExp : MaxExp, MaxExp);
  });
  delegates.KillCountInfoChange.Initialize([this](auto& signal) { signal.Emit(KillCount); });
  SetLv();
  float startExp = 0;
  if (Stage().IsNormal() && Stage().GetStageLevel() == 1) startLv = 1;  // the tutorials need the choices one by one
  for (int level = 0; level < startLv; ++level) startExp += Table_InGameStage::Instance()->GetStageLevelExp(level);
  isOutGameExpGranted_ = Stage().IsResourceDungeon();
  // Otherwise a rounding error could prevent the last choice.
  if (isOutGameExpGranted_) return void(CurrentExp = startExp + 0.01f);
  startExp += RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_Start);
  constexpr float maxOrbs = 100;  // a limit for high values in the tables
  const float orbExp = std::max(1.f, startExp / maxOrbs);
  for (; startExp > 0; startExp -= orbExp) GenerateExp(GetRandomMapPosition(), orbExp);
}

void InGameExpController::Clear() {
  for (ExprienceObject* orb : orbs_) InGameExpManager::Instance()->Return(*orb);
  orbs_.clear();
}

void InGameExpController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) {
    offers_.clear();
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

void InGameExpController::GenerateExp(Vec2 position, float exp) {
  if (exp <= 0) return;
  if (ExprienceObject* orb = InGameExpManager::Instance()->Generate(position, exp)) orbs_.push_back(orb);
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
  // True only with a faulty table, which would open choices without an end.
  const bool needsNoExp = MaxExp <= 0 && CurLv > 0;
  const bool isDelayed = choiceDelay_ > 0 || !Stage().Time->TimeFlow_Skill;
  if (CurrentExp < MaxExp || needsNoExp || isDelayed || !Stage().EnableUserAct() || IsWon()) return;
  ++CurLv;
  CurrentExp -= MaxExp;
  offers_ = LevelUpOffers(Stage(), CurLv, pickedTypes_).MakeOffers();
  Stage().BeginChoice();
  if (Stage().Events.levelUpChoiceOpened.HasListeners()) return Stage().Events.levelUpChoiceOpened.Emit();
  ChooseOffer(0);
}

// In resource dungeons, all choices open one after another before the time starts, so there is no delay.
void InGameExpController::DelayChoices(float seconds) {
  if (!Stage().IsResourceDungeon()) choiceDelay_ = std::max(choiceDelay_, seconds);
}

void InGameExpController::Frame(float seconds) {
  choiceDelay_ -= seconds;
  CheckLevelUp();  // opens a choice that was delayed
}

// Whether the last monster is dead and the battle is about to end. A choice would be useless then.
bool InGameExpController::IsWon() const {
  const InGameMonsterSpawnController& spawner = *Stage().Spawner;
  return spawner.RemainBossCount <= 0 && spawner.GetMonsters().empty() &&
         Stage().Time->CurrentTime + 2 > float(Stage().Info->Time);
}

bool InGameExpController::RerollOffers() {
  if (offers_.empty() || !Stage().Skill->UseRetryCount()) return false;
  const auto getOfferIds = [this] {
    std::vector<std::pair<int, int>> ids;
    for (const LevelUpDataInfo& offer : offers_)
      ids.emplace_back(offer.Type == LevelUpDataInfoType::Character ? int(offer.Character) : -int(offer.Skill),
                       offer.Level);
    std::ranges::sort(ids);
    return ids;
  };
  const auto previousIds = getOfferIds();
  for (int i = 0; i < 5 && getOfferIds() == previousIds; ++i)
    offers_ = LevelUpOffers(Stage(), CurLv, pickedTypes_).MakeOffers();
  return true;
}

void InGameExpController::ChooseOffer(int index) {
  if (index < 0 || size_t(index) >= offers_.size()) return;
  const LevelUpDataInfo picked = offers_[size_t(index)];
  offers_.clear();
  pickedTypes_.push_back(picked.Type);
  GrantReward(picked);
  // The choices of the start levels follow each other without a delay.
  if (CurLv >= startLv) DelayChoices(choiceInterval);
  if (picked.Type == LevelUpDataInfoType::Skill) Stage().Board->ActiveCharacterPassiveEffect();
  SetLv();
  Stage().EndChoice();
  CheckLevelUp();
}

void InGameExpController::GrantReward(const LevelUpDataInfo& reward) {
  switch (reward.Type) {
    case LevelUpDataInfoType::Character: return Stage().Board->GenerateCharacter(reward.Character, reward.Level);
    case LevelUpDataInfoType::Skill: return Stage().Skill->SetPassiveSkillLevel(reward.Skill, 1);
    case LevelUpDataInfoType::Gold: return Stage().Drops->AddCurrency(CurrencyType::Gold, reward.Gold);
  }
}

// ---- boxes ----

void InGameExpController::OpenPopup_Box(const HiddenBoxData& box, const BigInteger& paidGold) {
  box_ = LevelUpOffers::FillBox(Stage(), box);
  isBoxDoubled_ = false;
  // At once, so that the player has the gold even if the battle or the program ends while the box is open.
  GrantGold(box_, paidGold);
  Stage().BeginChoice();
  if (Stage().Events.boxOpened.HasListeners()) return Stage().Events.boxOpened.Emit();
  GrantOpenBox();
}

bool InGameExpController::DoubleBoxGold() {
  if (box_.entries.empty() || std::exchange(isBoxDoubled_, true)) return false;
  GrantGold(box_);
  return true;
}

// Grants the gold in the box, except for `paidGold`, which was granted earlier. Returns the whole amount.
BigInteger InGameExpController::GrantGold(const BoxReward& box, const BigInteger& paidGold) {
  BigInteger gold = box.gold;
  for (const LevelUpDataInfo& entry : box.entries)
    if (entry.Type == LevelUpDataInfoType::Gold) gold += entry.Gold;
  if (gold > paidGold) Stage().Drops->AddCurrency(CurrencyType::Gold, gold - paidGold);
  return gold;
}

// Called at the battle's end, when heroes and skills are useless, but the player keeps the gold.
void InGameExpController::GrantBoxGold() {
  for (BoxObject* box : Stage().Spawner->GetUnopenedBoxes())
    if (const HiddenBoxData* row = Table_Skill::Instance()->GetHiddenBoxData(box->BoxID); row && box->PaidGold == 0)
      box->PaidGold = GrantGold(LevelUpOffers::FillBox(Stage(), *row));
}

void InGameExpController::GrantOpenBox() {
  const BoxReward box = std::exchange(box_, {});
  if (box.entries.empty()) return;
  bool hasSkill = false;
  for (const LevelUpDataInfo& entry : box.entries) {
    if (entry.Type != LevelUpDataInfoType::Gold) GrantReward(entry);
    hasSkill |= entry.Type == LevelUpDataInfoType::Skill;
  }
  DelayChoices(choiceInterval);
  if (hasSkill) Stage().Board->ActiveCharacterPassiveEffect();
  Stage().EndChoice();
  CheckLevelUp();
}

// ---- rewards outside of the battle ----

// Grants the stage's experience for the player's account after one minute of battle, also if the battle is lost.
void InGameExpController::CollectOutGameExp(float time) {
  if (isOutGameExpGranted_ || time < 60) return;
  isOutGameExpGranted_ = true;
  timeSubscription_.End();
  const InGameStageInfoData& row = *Stage().Info;
  if (row.Exp > 0) Stage().Drops->AddCurrency(CurrencyType::Exp, row.Exp);
  if (const BigInteger crystals = StageRewards::GetJarCrystals(row); crystals > 0)
    Stage().Drops->AddCurrency(CurrencyType::CrystalJar, crystals);
}
