#include "battle/actors/hero.h"

#include "battle/managers.h"
#include "battle/stage/board.h"
#include "battle/stage/channels.h"
#include "battle/stage/clock.h"
#include "battle/stage/detect.h"
#include "battle/stage/passives.h"
#include "engine/view/figure.h"
#include "foundation/function.h"
#include "playerdata/hero_data.h"
#include "playerdata/relic_manager.h"
#include "playerdata/user_data_manager.h"
#include "services/effect_manager.h"
#include "tables/game_config_manager.h"

COMPONENT(CharacterController)
COMPONENT(CharacterStateController)
COMPONENT(CharacterStatusController)
COMPONENT(CharacterBuffController)
COMPONENT(CharacterAttackController)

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
Deed CharacterController::GetDeed() const { return {CharacterType, Step, Status->GetDamageType()}; }

void CharacterStateController::Generate() {
  const CharacterController& hero = HeroOf(unit_);
  Figure& figure = *Owner().Get<Figure>();
  figure.SetFigure("figure/" + Name(hero.CharacterType));
  figure.size = hero.Step == 1 ? 0.75f : hero.Step == 2 ? 0.88f : 1;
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
  AttackDamage = CharacterData->GetDamage() *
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
    default: return DamageType::Normal;
  }
}

// ---- bonuses of the battle ----

void CharacterBuffController::Generate() {
  InGameStage& stage = *InGameStage::Instance();
  for (const auto& [skill, level] : stage.Skill->GetPassiveSkillTypeDictionary()) OnChangeSkill(skill, level);
  stage.Delegate->SkillInfoChange.AddDelegate(
      skills_, [this](PassiveSkillType skill, int level) { OnChangeSkill(skill, level); }, false);
  SetActiveBerserk(stage.Time->BerserkTime > 0);
}

void CharacterBuffController::Clear() {
  skills_.End();
  AssemblePowerBuffRatio = AttackPowerBuffRatio = BossBunusPowerRatio = 0;
  if (berserk_) EffectManager::Return(*berserk_);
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
  if (!active && berserk_) EffectManager::Return(*berserk_);
  if (active && !berserk_)
    if (Effect* effect = EffectManager::Generate(EffectType::InGameEffect_DamageBuff))
      effect->Follow(Owner()), berserk_ = effect;
  HeroOf(unit_).Attack->RefreshAttackSpeed();
}

// ---- fighting ----

CharacterController& CharacterAttackController::Hero() const { return HeroOf(unit_); }

void CharacterAttackController::Generate() {
  enableAttack_ = Hero().Status->AttackDelay > 0;
  abilities_.fill(std::make_shared<Upgrades>());
  timers_ = {};
  RefreshAttackSpeed();
}

void CharacterAttackController::Clear() {
  attackDelay_ = 0;
  dueShots_ = 0;
  previousTarget_ = nullptr;
}

void CharacterAttackController::SetGameState(InGameState command) {
  if (command == InGameState::GameEnd) enableAttack_ = false;
}

void CharacterAttackController::RefreshAttackSpeed() {
  attackSpeed_ =
      (100 + Hero().Buff->ItemBuffAttackSpeedRatio + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_All_AS)) / 100;
}

SkillDataInfo CharacterAttackController::Resolve(int step) const {
  SkillDataInfo info;
  info.Damage = Hero().Buff->AttackPowerRatio() * Hero().Status->AttackDamage;
  info.BossAddDamage = info.Damage * Hero().Buff->BossBunusPowerRatio;
  info.SkillData = Table_Skill::Instance()->GetSkillData(Hero().CharacterType, step);
  info.UpgradeDataDictionary = abilities_[size_t(step)];
  return info;
}

// What is due is never lost: neither the rest of a frame nor a blow whose clip begins anew before its event.
void CharacterAttackController::Frame(float seconds) {
  static constexpr float quicker[4][4] = {{}, {0, 1, 1, 1}, {0, 2, 1, 1}, {0, 6, 2, 1}};  // by own step, by skill
  if (!enableAttack_) return;
  InGameMonsterDetectController& detect = *InGameStage::Instance()->Detect;
  if (Hero().State->State != UnitState::Attack) {
    if (detect.IsDetectMonster()) Hero().State->SetState(UnitState::Attack);
    return;
  }
  const float* speeds = quicker[Hero().Step];
  const float delay = Hero().Status->AttackDelay;
  attackDelay_ -= seconds * attackSpeed_ * speeds[1];
  if (attackDelay_ <= 0 && detect.IsDetectMonster()) {
    if (attackDelay_ < -2 * delay) attackDelay_ = 0;  // it has waited for somebody
    for (; attackDelay_ <= 0; attackDelay_ += delay) ++dueShots_;
    Owner().Get<Animator>()->speed = std::max(1.f, 0.2f * attackSpeed_ * speeds[1] / delay);
    Hero().State->SetAttackMotion();
  }
  for (int step = 2; step <= Hero().Step; ++step) {
    float& timer = timers_[size_t(step)];
    if ((timer -= seconds * attackSpeed_ * speeds[step]) > 0) continue;
    MonsterController* target = detect.GetRandomTargetMonster(0.2f, 0.5f);
    if (!target) continue;
    const SkillDataInfo info = Resolve(step);
    InGameSkillManager::Instance()->Generate(Hero().CharacterType, step, false, {&Hero(), target, info, {}});
    timer = info.SkillData ? info.SkillData->CoolTime : 10;
  }
}

void CharacterAttackController::SendAttack() {
  for (; dueShots_ > 0; --dueShots_) {
    MonsterController* target = InGameStage::Instance()->Detect->GetNormalTargetMonster(previousTarget_.Get());
    previousTarget_ = target;
    if (!target) continue;
    EffectManager::Generate(EffectType::FireEffect_Normal, Hero().Center());
    InGameSkillManager::Instance()->Generate(Hero().CharacterType, 1, false, {&Hero(), target, Resolve(1), {}});
  }
}

void CharacterAttackController::GenerateActiveSkill() {
  InGameStage& stage = *InGameStage::Instance();
  if (!stage.Board->UseActiveSkill(Hero().CharacterType)) return;
  InGameSkillManager::Instance()->Generate(Hero().CharacterType, 4, false,
                                           {&Hero(), stage.Detect->GetRandomTargetMonster(0.2f, 0.5f), Resolve(4), {}});
}
