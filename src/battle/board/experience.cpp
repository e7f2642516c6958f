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
    // While the player chooses an offer, the experience bar stays full.
    const bool isChoiceOpen = !offers_.empty();
    signal.Emit(isChoiceOpen ? MaxExp : CurrentExp, MaxExp);
  });
  delegates.KillCountInfoChange.Initialize([this](auto& signal) { signal.Emit(KillCount); });
  SetLv();
  float startExp = 0;
  if (Stage().IsNormal() && Stage().GetStageLevel() == 1)
    levelAfterStartingChoices = 1;  // a single choice at the start, so that tutorials can explain each choice
  for (int level = 0; level < levelAfterStartingChoices; ++level)
    startExp += Table_InGameStage::Instance()->GetStageLevelExp(level);
  isAccountExpGranted_ = Stage().IsResourceDungeon();
  if (Stage().IsResourceDungeon()) {
    CurrentExp = startExp + 0.01f;  // a bit more than needed, because a rounding error could prevent the last choice
    return;
  }
  startExp += RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Exp_Start);
  constexpr float maxOrbs = 100;
  const float orbExp = std::max(1.f, startExp / maxOrbs);
  for (; startExp > 0; startExp -= orbExp) GenerateExp(GetRandomMapPosition(), orbExp);
}

void InGameExpController::Clear() {
  for (ExprienceObject* orb : orbs_) InGameExpManager::Instance()->Return(*orb);
  orbs_.clear();
}

void InGameExpController::SetGameState(InGameState newState) {
  if (newState == InGameState::GameEnd) {
    offers_.clear();
    openedBox_ = {};
    GrantGoldOfUnopenedBoxes();
    Stage().Spawner->CollectBox();
  }
  if (newState != InGameState::GameStart) return;
  constexpr bool callAtOnce = true;
  Stage().Delegate->TimeInfoChange.AddDelegate(
      timeSubscription_, [this](float battleSeconds) { CollectOutGameExp(battleSeconds); }, callAtOnce);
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
  if (!Stage().DropCollector->EnableLevelUp) return;
  CurrentExp += orb.Exp + Stage().Skill->GetExpAddValue(orb.Exp);
  std::erase(orbs_, &orb);
  InGameExpManager::Instance()->Return(orb);
  Stage().Delegate->ExpInfoChange.Execute();
  CheckLevelUp();
}

// ---- choices ----

void InGameExpController::CheckLevelUp() {
  const bool isMaxExpMissing = MaxExp <= 0 && CurLv > 0;  // without this check, the player would gain levels endlessly
  const bool isDelayed = choiceDelay_ > 0 || !Stage().Time->TimeFlow_Skill;
  const bool needsMoreExp = CurrentExp < MaxExp;
  if (needsMoreExp || isMaxExpMissing || isDelayed || !Stage().EnableUserAct() || IsBattleAboutToEnd()) return;
  ++CurLv;
  CurrentExp -= MaxExp;
  offers_ = LevelUpOffers(Stage(), CurLv, chosenOfferTypes_).MakeOffers();
  Stage().PauseUntilPlayerReacts();
  if (Stage().Events.levelUpChoiceOpened.HasListeners()) return Stage().Events.levelUpChoiceOpened.Emit();
  constexpr int firstOfferIndex = 0;
  ChooseOffer(firstOfferIndex);
}

// Does nothing in resource dungeons, where all level-ups happen at the start of the battle.
void InGameExpController::DelayLevelUpChoicesAndBoxes(float seconds) {
  if (!Stage().IsResourceDungeon()) choiceDelay_ = std::max(choiceDelay_, seconds);
}

void InGameExpController::OnUpdate(float seconds) {
  choiceDelay_ -= seconds;
  CheckLevelUp();  // opens a level-up that was delayed
}

// Returns whether all monsters are dead and the battle ends in less than 2 seconds. Then the player gets no further
// level-up, because a new hero or skill would be useless.
bool InGameExpController::IsBattleAboutToEnd() const {
  const InGameMonsterSpawnController& spawner = *Stage().Spawner;
  const bool areAllMonstersDead = spawner.RemainBossCount <= 0 && spawner.GetMonsters().empty();
  constexpr float minRemainingSeconds = 2;
  const bool isTimeNearlyUp = Stage().Time->CurrentTime + minRemainingSeconds > float(Stage().Info->Time);
  return areAllMonstersDead && isTimeNearlyUp;
}

bool InGameExpController::RerollOffers() {
  if (offers_.empty() || !Stage().Skill->UseRetryCount()) return false;
  const auto getSortedOfferIds = [this] {
    std::vector<std::pair<int, int>> ids;
    for (const LevelUpDataInfo& offer : offers_)
      ids.emplace_back(offer.Type == LevelUpDataInfoType::Character ? int(offer.Character) : -int(offer.Skill),
                       offer.Level);
    std::ranges::sort(ids);
    return ids;
  };
  constexpr int maxTries = 5;
  const auto previousIds = getSortedOfferIds();
  for (int tries = 0; tries < maxTries && getSortedOfferIds() == previousIds; ++tries)
    offers_ = LevelUpOffers(Stage(), CurLv, chosenOfferTypes_).MakeOffers();
  return true;
}

void InGameExpController::ChooseOffer(int offerIndex) {
  if (offerIndex < 0 || size_t(offerIndex) >= offers_.size()) return;
  const LevelUpDataInfo chosenOffer = offers_[size_t(offerIndex)];
  offers_.clear();
  chosenOfferTypes_.push_back(chosenOffer.Type);
  GrantReward(chosenOffer);
  // At the start of the battle, the choices open without a delay.
  if (CurLv >= levelAfterStartingChoices) DelayLevelUpChoicesAndBoxes(delayAfterChoice);
  if (chosenOffer.Type == LevelUpDataInfoType::Skill) Stage().Board->ActiveCharacterPassiveEffect();
  SetLv();
  Stage().ResumeAfterPlayerReacted();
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

void InGameExpController::OpenPopup_Box(const HiddenBoxData& box, const BigInteger& alreadyGrantedGold) {
  openedBox_ = LevelUpOffers::RollBoxReward(Stage(), box);
  isBoxGoldDoubled_ = false;
  // Grants the gold now, because the battle may end while the box is open.
  GrantBoxGold(openedBox_, alreadyGrantedGold);
  Stage().PauseUntilPlayerReacts();
  if (Stage().Events.boxOpened.HasListeners()) return Stage().Events.boxOpened.Emit();
  GrantHeroesAndSkillsAndCloseBox();
}

bool InGameExpController::DoubleBoxGold() {
  if (openedBox_.prizes.empty() || std::exchange(isBoxGoldDoubled_, true)) return false;
  GrantBoxGold(openedBox_);
  return true;
}

// Grants the box's gold, except `alreadyGrantedGold`, which the player already has. Returns the total gold in the box.
BigInteger InGameExpController::GrantBoxGold(const BoxReward& box, const BigInteger& alreadyGrantedGold) {
  BigInteger totalGold = box.gold;
  for (const LevelUpDataInfo& prize : box.prizes)
    if (prize.Type == LevelUpDataInfoType::Gold) totalGold += prize.Gold;
  if (totalGold > alreadyGrantedGold) Stage().Drops->AddCurrency(CurrencyType::Gold, totalGold - alreadyGrantedGold);
  return totalGold;
}

// Called at the end of the battle, when the heroes and skills in unopened boxes are useless.
void InGameExpController::GrantGoldOfUnopenedBoxes() {
  for (BoxObject* box : Stage().Spawner->GetUnopenedBoxes())
    if (const HiddenBoxData* boxData = Table_Skill::Instance()->GetHiddenBoxData(box->BoxID);
        boxData && box->GrantedGold == 0)
      box->GrantedGold = GrantBoxGold(LevelUpOffers::RollBoxReward(Stage(), *boxData));
}

void InGameExpController::GrantHeroesAndSkillsAndCloseBox() {
  const BoxReward box = std::exchange(openedBox_, {});
  if (box.prizes.empty()) return;
  bool hasSkill = false;
  for (const LevelUpDataInfo& prize : box.prizes) {
    if (prize.Type != LevelUpDataInfoType::Gold) GrantReward(prize);
    hasSkill |= prize.Type == LevelUpDataInfoType::Skill;
  }
  DelayLevelUpChoicesAndBoxes(delayAfterChoice);
  if (hasSkill) Stage().Board->ActiveCharacterPassiveEffect();
  Stage().ResumeAfterPlayerReacted();
  CheckLevelUp();
}

// ---- rewards outside of the battle ----

// Grants experience to the player's account, once per battle. Battles under one minute grant none.
void InGameExpController::CollectOutGameExp(float battleSeconds) {
  constexpr float minBattleSeconds = 60;
  if (isAccountExpGranted_ || battleSeconds < minBattleSeconds) return;
  isAccountExpGranted_ = true;
  timeSubscription_.End();
  const InGameStageInfoData& stageInfo = *Stage().Info;
  if (stageInfo.Exp > 0) Stage().Drops->AddCurrency(CurrencyType::Exp, stageInfo.Exp);
  if (const BigInteger crystals = StageRewards::GetCrystalsForJar(stageInfo); crystals > 0)
    Stage().Drops->AddCurrency(CurrencyType::CrystalJar, crystals);
}
