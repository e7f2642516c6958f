#include "battle/actors/hero.h"

#include <algorithm>

#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/board/passives.h"
#include "battle/stage/channels.h"
#include "battle/stage/clock.h"
#include "battle/stage/detect.h"
#include "battle/stage/managers.h"
#include "engine/view/figure.h"
#include "foundation/values/chance.h"
#include "foundation/values/numbers.h"
#include "media/effect_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"

COMPONENT(CharacterController)
COMPONENT(CharacterStateController)
COMPONENT(CharacterStatusController)
COMPONENT(CharacterBuffController)
COMPONENT(CharacterAttackController)

// A row whose upgrades leave nothing of it must not be cast in every frame.
constexpr float shortestCoolTime = 0.1f;

static CharacterController& HeroOf(UnitController* unit) { return static_cast<CharacterController&>(*unit); }

void CharacterController::Initialize() {
  State = Owner().Get<CharacterStateController>();
  Status = Owner().Get<CharacterStatusController>();
  Buff = Owner().Get<CharacterBuffController>();
  Attack = Owner().Get<CharacterAttackController>();
  UnitController::Initialize();
}

void CharacterController::Generate(::CharacterType type, int step, Vec2 place) {
  CharacterType = type;
  Step = step;
  Owner().SetWorldPosition(place);
  Owner().SetDepth(place.y);
  UnitController::Generate();
}

Vec2 CharacterController::Center() const { return Owner().WorldPosition() + Vec2{0.2f, 0.8f}; }
Vec2 CharacterController::GetMuzzlePosition() const { return Owner().Get<Figure>()->EndOf("tool"); }
DamageSource CharacterController::GetDamageSource() const { return {CharacterType, Step, Status->GetDamageType()}; }

void CharacterStateController::Generate() {
  const CharacterController& hero = HeroOf(unit_);
  Figure& figure = *Owner().Get<Figure>();
  figure.SetFigure(SpriteManager::GetCharacterSprite(hero.CharacterType, hero.Step));
  figure.size = hero.Step == 1 ? 0.75f : hero.Step == 2 ? 0.88f : 1;
}
void CharacterStateController::Cheer(float speed) {
  animator_->speed = speed;
  animator_->Play("figure/hero#Cheer");
}
void CharacterStateController::SendNormalAttack() { HeroOf(unit_).Attack->SendAttack(); }

// ---- numbers ----

void CharacterStatusController::Generate() {
  const CharacterController& hero = HeroOf(unit_);
  const Table_Character& heroes = *Table_Character::Instance();
  const UserHeroData& owned = UserDataManager::UserHeroData;
  CharacterData = heroes.GetCharacterData(hero.CharacterType);
  AttackDelay = CharacterData->AttackDelay;
  float supporting = 0;
  for (const CharacterType type : heroes.GetCharacterTypeList())
    if (const int level = owned.GetHeroCardLevel(type); level > 0)
      supporting += heroes.GetCharacterData(type)->GetSupporting(level);
  const InGameStage& stage = *InGameStage::Instance();
  AttackDamage =
      CharacterData->GetDamage() *
      heroes.GetCharacterUpgradeTotalDamageUp(CharacterData->Tier, owned.GetHeroCardLevel(hero.CharacterType)) *
      (supporting / 100 + stage.Skill->GetBaseAttackPowerValue()) *
      stage.GetResistReduceDamageRatio(CharacterData->Type);
}

DamageType CharacterStatusController::GetDamageType() const {
  switch (CharacterData->Type) {
    case AttributeType::Electric: return DamageType::Electric;
    case AttributeType::Water: return DamageType::Ice;
    case AttributeType::Fire: return DamageType::Fire;
    case AttributeType::Grass: return DamageType::Grass;
    case AttributeType::None:
    case AttributeType::Normal: break;
  }
  return DamageType::Normal;
}

// ---- bonuses of the battle ----

void CharacterBuffController::Generate() {
  InGameStage& stage = *InGameStage::Instance();
  for (const auto& [skill, level] : stage.Skill->GetPassiveSkillTypeDictionary()) OnChangeSkill(skill, level);
  skills_ = stage.Delegate->SkillInfoChange.Listen([this](auto skill, int level) { OnChangeSkill(skill, level); });
  // Everybody counts anew who stands together.
  if (const int level = stage.Skill->GetPassiveSkillLevel(PassiveSkillType::Passive_Assembly); level > 0)
    stage.Delegate->SkillInfoChange.Emit(PassiveSkillType::Passive_Assembly, level);
  SetActiveBerserk(stage.Time->BerserkTime > 0);
}

void CharacterBuffController::Clear() {
  skills_.End();
  AssemblePowerBuffRatio = AttackPowerBuffRatio = BossBunusPowerRatio = 0;
  skillBuffs_.clear();
  EndBerserkEffect();
}

void CharacterBuffController::EndBerserkEffect() {
  if (berserk_) EffectManager::Return(*berserk_);
  berserk_ = nullptr;  // the next one who burns may get it
}

void CharacterBuffController::OnChangeSkill(PassiveSkillType skill, int) {
  const InGameStage& stage = *InGameStage::Instance();
  const float value = stage.Skill->GetPassiveSkillValue(skill) * 0.01f;
  if (skill == PassiveSkillType::Passive_DamageIncrease) AttackPowerBuffRatio = value;
  if (skill == PassiveSkillType::Passive_BossBonusDamageUp) BossBunusPowerRatio = value;
  if (skill == PassiveSkillType::Passive_Assembly)
    AssemblePowerBuffRatio = value * float(stage.Board->GetCharacterTypeCount());
}

void CharacterBuffController::SetActiveBerserk(bool active) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  ItemBuffAttackPowerBuffRatio = active ? config.Effect_InGameItem_Berserk_Damage / 100 : 0;
  ItemBuffAttackSpeedRatio = active ? config.Effect_InGameItem_Berserk_AttackSpeed : 0;
  if (!active) EndBerserkEffect();
  if (active && !berserk_)
    if (Effect* effect = EffectManager::Generate(EffectType::InGameEffect_DamageBuff))
      effect->Follow(Owner()), berserk_ = effect;
  HeroOf(unit_).Attack->RefreshAttackSpeed();
}

void CharacterBuffController::AddBuff(BuffType type, int instanceID, float value) {
  RemoveBuff(type, instanceID);
  skillBuffs_.push_back({type, instanceID, value});
}

void CharacterBuffController::RemoveBuff(BuffType type, int instanceID) {
  std::erase_if(skillBuffs_, [&](auto& buff) { return buff.type == type && buff.instanceID == instanceID; });
}

// ---- fighting ----

CharacterController& CharacterAttackController::Hero() const { return HeroOf(unit_); }

void CharacterAttackController::Generate() {
  enableAttack_ = Hero().Status->AttackDelay > 0;
  timers_ = {};
  SumUpgrades();
  RefreshAttackSpeed();
}

// What relics add in this dungeon alone.
static float DungeonDamage(const std::string& element) {
  const StageType type = InGameStage::Instance()->Setup.stageType;
  using enum UpgradeAbilityType;
  if (type == StageType::Dungeon_Rift) return RelicManager::GetRelicAbility(IG_Type_Dmg_Dungeon_Rift, element);
  if (type != StageType::Dungeon_InfinityTower) return 0;
  return RelicManager::GetRelicAbility(IG_Type_Dmg_Dungeon_InfinityTower, element);
}

// What awakenings and relics add to each step's skill.
void CharacterAttackController::SumUpgrades() {
  using enum UpgradeAbilityType;
  const CharacterType type = Hero().CharacterType;
  const std::string element = Name(Hero().Status->CharacterData->Type);
  const auto relics = [&](UpgradeAbilityType all, UpgradeAbilityType ofElement) {
    return RelicManager::GetRelicAbility(all) + RelicManager::GetRelicAbility(ofElement, element);
  };
  std::array<Upgrades, finisherStep + 1> sums;
  const int awakening = UserDataManager::UserHeroData.GetHeroCardAwakeLevel(type);
  if (const auto* rows = Table_Character::Instance()->GetCharacterAwakeAbilityData(type))
    for (const auto& [level, row] : *rows)
      if (const int step = int(row->Value01); row->Lv <= awakening && step >= 1 && step <= finisherStep)
        sums[size_t(step)][row->Type] += row->Value02;
  const float damage = relics(IG_All_Dmg, IG_Type_Dmg) + DungeonDamage(element),
              criticalDamage = relics(IG_All_CDmg, IG_Type_CDmg),
              criticalRatio = relics(IG_All_CDmgRatio, IG_Type_CDmgRatio);
  const auto add = [](Upgrades& upgrades, UpgradeAbilityType ability, float value) {
    if (value > 0) upgrades[ability] += value;
  };
  for (int step = 1; step <= finisherStep; ++step) {
    Upgrades& upgrades = sums[size_t(step)];
    add(upgrades, Skill_Damage, damage + RelicManager::GetRelicAbility(IG_Star_Dmg, std::to_string(step)));
    add(upgrades, Skill_CriticalDamage, criticalDamage);
    add(upgrades, Skill_CriticalRatio, criticalRatio);
  }
  for (const CharacterAwakeAbilityData& row : RelicManager::GetRelicAbility(type))
    if (const int step = Function::RoundToInt(row.Value01); step >= 1 && step <= finisherStep)
      sums[size_t(step)][row.Type] += row.Value02;
  for (size_t step = 1; step <= finisherStep; ++step) {
    Upgrades& upgrades = sums[step];
    const auto value = [&](UpgradeAbilityType ability) {
      const auto found = upgrades.find(ability);
      return found == upgrades.end() ? 0 : found->second;
    };
    add(upgrades, Skill_Damage, value(Skill_Upgrade_Both) + value(Skill_Upgrade_Damage));
    abilities_[step] = std::make_shared<Upgrades>(std::move(upgrades));
  }
}

float CharacterAttackController::Upgrade(int step, UpgradeAbilityType type) const {
  const Upgrades& upgrades = *abilities_[size_t(step)];
  const auto found = upgrades.find(type);
  return found == upgrades.end() ? 0 : found->second;
}

void CharacterAttackController::Clear() {
  attackDelay_ = 0;
  pendingShots_ = 0;
  previousTarget_ = nullptr;
}

void CharacterAttackController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) enableAttack_ = false;
}

void CharacterAttackController::RefreshAttackSpeed() {
  const std::string element = Name(Hero().Status->CharacterData->Type);
  attackSpeed_ =
      (100 + Hero().Buff->ItemBuffAttackSpeedRatio + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_All_AS) +
       RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Type_AS, element)) /
      100;
}

SkillDataInfo CharacterAttackController::Resolve(int step) const {
  SkillDataInfo info;
  info.Damage = (Hero().Buff->AttackPowerRatio() + Upgrade(step, UpgradeAbilityType::Skill_Damage) / 100) *
                Hero().Status->AttackDamage;
  info.BossAddDamage = info.Damage * Hero().Buff->BossBunusPowerRatio;
  info.SkillData = Table_Skill::Instance()->GetSkillData(Hero().CharacterType, step);
  info.UpgradeDataDictionary = abilities_[size_t(step)];
  return info;
}

// Timers count down. One that has ended within this frame takes the time since then along into its next round. One that
// had ended before, and waited for a monster, begins its next round in full.
static float Rest(float timer, float elapsed) { return timer + elapsed > 0 ? timer : 0; }

// Strikes that are due are counted, and the clip's event carries out all of them. So none is lost if several are due in
// one frame, or if the clip starts again before it has come to its event.
void CharacterAttackController::Frame(float seconds) {
  static constexpr float quicker[4][4] = {{}, {0, 1, 1, 1}, {0, 2, 1, 1}, {0, 6, 2, 1}};  // by own step, by skill
  if (!enableAttack_) return;
  InGameMonsterDetectController& detect = *InGameStage::Instance()->Detect;
  if (Hero().State->State != UnitState::Attack) {
    if (detect.IsDetectMonster()) Hero().State->SetState(UnitState::Attack);
    return;
  }
  const float* speeds = quicker[std::clamp(Hero().Step, 1, 3)];
  const float delay = Hero().Status->AttackDelay, elapsed = seconds * attackSpeed_ * speeds[1];
  attackDelay_ -= elapsed;
  if (attackDelay_ <= 0 && detect.IsDetectMonster()) {
    for (attackDelay_ = Rest(attackDelay_, elapsed); attackDelay_ <= 0; attackDelay_ += delay) ++pendingShots_;
    Owner().Get<Animator>()->speed = std::max(1.f, 0.2f * attackSpeed_ * speeds[1] / delay);
    Hero().State->SetAttackMotion();
  }
  for (int step = 2; step <= Hero().Step; ++step) CastInTime(step, seconds * attackSpeed_ * speeds[step]);
}

void CharacterAttackController::CastInTime(int step, float elapsed) {
  float& timer = timers_[size_t(step)];
  if ((timer -= elapsed) > 0) return;
  InGameMonsterDetectController& detect = *InGameStage::Instance()->Detect;
  const bool isFar = Upgrade(step, UpgradeAbilityType::Skill_Father) > 0;
  targets_.clear();
  for (int i = CastCount(step); i > 0; --i)
    targets_.push_back(isFar ? detect.GetRandomTargetMonster(0.7f, 1) : detect.GetRandomTargetMonster(0.2f, 0.5f));
  if (!Cast(step)) return;
  const SkillData* row = Table_Skill::Instance()->GetSkillData(Hero().CharacterType, step);
  const float coolTime = row ? row->CoolTime - Upgrade(step, UpgradeAbilityType::Skill_CoolTime) : 0;
  timer = Rest(timer, elapsed) + std::max(coolTime, shortestCoolTime);
}

int CharacterAttackController::CastCount(int step) const {
  const float more = Upgrade(step, UpgradeAbilityType::Skill_SkillCount);
  return more > 0 ? Function::RoundToInt(more) + 1 : 1;
}

// Of several casts at the same monster only the last one is aimed at its middle.
bool CharacterAttackController::Cast(int step) {
  const bool isUpgraded = Upgrade(step, UpgradeAbilityType::Skill_Upgrade_Both) > 0 ||
                          Upgrade(step, UpgradeAbilityType::Skill_Upgrade_Damage) > 0 ||
                          Upgrade(step, UpgradeAbilityType::Skill_Boom) > 0;
  const SkillDataInfo info = Resolve(step);
  bool wasCast = false;
  for (size_t i = 0; i < targets_.size(); ++i) {
    if (!targets_[i]) continue;
    const bool comesAgain = std::find(targets_.begin() + long(i) + 1, targets_.end(), targets_[i]) != targets_.end();
    InGameSkillManager::Instance()->Generate(
        Hero().CharacterType, step, isUpgraded,
        {&Hero(), targets_[i], info, comesAgain ? GetRandom().InCircle() : Vec2()});
    wasCast = true;
  }
  return wasCast;
}

void CharacterAttackController::SendAttack() {
  InGameMonsterDetectController& detect = *InGameStage::Instance()->Detect;
  for (; pendingShots_ > 0; --pendingShots_) {
    targets_.assign(1, detect.GetNormalTargetMonster(previousTarget_.Get()));
    previousTarget_ = targets_[0];
    while (int(targets_.size()) < CastCount(1)) targets_.push_back(detect.GetRandomTargetMonster(0.2f, 1));
    if (Cast(1)) EffectManager::Generate(EffectType::FireEffect_Normal, Hero().GetMuzzlePosition());
  }
}

void CharacterAttackController::GenerateActiveSkill() {
  InGameStage& stage = *InGameStage::Instance();
  if (!stage.Board->UseActiveSkill(Hero().CharacterType)) return;
  stage.Exp->DelayChoices(2);
  if (pendingShots_ == 0) Hero().State->SetAttackMotion();  // else he strikes already, and would do it later
  if (Effect* call = EffectManager::Generate(EffectType::FinisherCall)) call->Follow(Hero().Owner(), {0, 0.7f});
  InGameSkillManager::Instance()->Generate(
      Hero().CharacterType, finisherStep, false,
      {&Hero(), stage.Detect->GetRandomTargetMonster(0.2f, 0.5f), Resolve(finisherStep), {}});
}
