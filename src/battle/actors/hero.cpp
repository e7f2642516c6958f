/*
 * Sets up a hero's look, damage and bonuses when he appears, and runs his attacks during the
 * battle. The parts of a hero reach each other through HeroOf, and they depend on an order: Status
 * must be generated before Buff and Attack, because both lead to RefreshAttackSpeed, which reads
 * the hero's CharacterData. OnUpdate counts down the cooldowns. Normal attacks are collected in
 * pendingAttacks_ until the animation calls SendAttack, while the skills of higher steps are cast
 * at once. Both ways fill targets_ and end in CastAtTargets, but the active skill is started
 * separately by GenerateActiveSkill.
 */
#include "battle/actors/hero.h"

#include <algorithm>

#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "battle/stage/clock.h"
#include "battle/stage/display_values.h"
#include "battle/stage/managers.h"
#include "battle/stage/monster_detection.h"
#include "engine/view/figure.h"
#include "foundation/values/game_random.h"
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

constexpr int normalAttackSkillStep = 1;
// The shortest possible cooldown of a skill, in seconds. Without this limit, upgrades could reduce a cooldown to 0.
constexpr float minCoolTime = 0.1f;

// The cast isn't checked at runtime, so these parts may only be used on units that are a
// CharacterController.
static CharacterController& HeroOf(UnitController* unit) { return static_cast<CharacterController&>(*unit); }

void CharacterController::Initialize() {
  State = Owner().Get<CharacterStateController>();
  Status = Owner().Get<CharacterStatusController>();
  Buff = Owner().Get<CharacterBuffController>();
  Attack = Owner().Get<CharacterAttackController>();
  UnitController::Initialize();
}

// Type, step and position are stored before the base class call, so that the parts already see the
// new values when they are generated.
void CharacterController::Generate(::CharacterType type, int step, Vec2 position) {
  CharacterType = type;
  Step = step;
  Owner().SetWorldPosition(position);
  Owner().SetDepth(position.y);
  UnitController::Generate();
}

Vec2 CharacterController::GetSkillStartPosition() const { return Owner().WorldPosition() + Vec2{0.2f, 0.8f}; }
Vec2 CharacterController::GetMuzzlePosition() const { return Owner().Get<Figure>()->GetLayerTipPosition("tool"); }
DamageSource CharacterController::GetDamageSource() const { return {CharacterType, Step, Status->GetDamageType()}; }

void CharacterStateController::Generate() {
  const CharacterController& hero = HeroOf(unit_);
  Figure& figure = *Owner().Get<Figure>();
  figure.SetArt(SpriteManager::GetCharacterSprite(hero.CharacterType, hero.Step));
  // Steps 1 and 2 are drawn smaller, and any other step has full size.
  figure.size = hero.Step == 1 ? 0.75f : hero.Step == 2 ? 0.88f : 1;
}
void CharacterStateController::Cheer(float animationSpeed) {
  animator_->speed = animationSpeed;
  animator_->Play("figure/hero#Cheer");
}
void CharacterStateController::SendNormalAttack() { HeroOf(unit_).Attack->SendAttack(); }

// ---- status ----

void CharacterStatusController::Generate() {
  // Multiplies the damage from the table by the factors for the card, for support and talents, and
  // for the stage's resistance. The result is a snapshot: later changes to cards or talents have
  // no effect until the hero is generated again. Bonuses that change during the battle belong to
  // CharacterBuffController.
  const CharacterController& hero = HeroOf(unit_);
  const Table_Character& heroTable = *Table_Character::Instance();
  const UserHeroData& ownedHeroes = UserDataManager::UserHeroData;
  CharacterData = heroTable.GetCharacterData(hero.CharacterType);
  AttackDelay = CharacterData->AttackDelay;
  // Each listed hero type with a card level above 0 contributes, whether or not such a hero is on
  // the board. The hero's own type counts too.
  float supportPercent = 0;
  for (const CharacterType type : heroTable.GetCharacterTypeList())
    if (const int level = ownedHeroes.GetHeroCardLevel(type); level > 0)
      supportPercent += heroTable.GetCharacterData(type)->GetSupporting(level);
  const InGameStage& stage = *InGameStage::Instance();
  const int cardLevel = ownedHeroes.GetHeroCardLevel(hero.CharacterType);
  const float cardFactor = heroTable.GetCharacterUpgradeTotalDamageUp(CharacterData->Tier, cardLevel);
  // Support is added to the base value, not multiplied by it. For example, 30 percent support and
  // a base value of 1 give the factor 1.3.
  const float supportAndTalentFactor = supportPercent / 100 + stage.Skill->GetBaseAttackPowerValue();
  const float resistanceFactor = stage.GetResistReduceDamageRatio(CharacterData->Type);
  AttackDamage = CharacterData->GetDamage() * cardFactor * supportAndTalentFactor * resistanceFactor;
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
  // The subscription below reports only later changes, so the passive skills that the player
  // already has must be applied here.
  for (const auto& [skill, level] : stage.Skill->GetPassiveSkillTypeDictionary()) OnChangeSkill(skill, level);
  // Must come before the Emit below, so that this hero also receives the new Assembly bonus.
  skillSubscription_ =
      stage.Delegate->SkillInfoChange.Listen([this](auto skill, int level) { OnChangeSkill(skill, level); });
  // Passive_Assembly gives all heroes a bonus for each type of hero in the battle. The bonus increases if this hero is
  // the first of his type.
  if (const int level = stage.Skill->GetPassiveSkillLevel(PassiveSkillType::Passive_Assembly); level > 0)
    stage.Delegate->SkillInfoChange.Emit(PassiveSkillType::Passive_Assembly, level);
  // A hero who appears while berserk is running gets its bonus too. Otherwise this call sets both
  // item bonuses to 0, which Clear doesn't do.
  SetActiveBerserk(stage.Time->BerserkTime > 0);
}

void CharacterBuffController::Clear() {
  // Without this, a hero in the pool would still react to skill changes.
  skillSubscription_.End();
  AssemblePowerBuffRatio = AttackPowerBuffRatio = BossBunusPowerRatio = 0;
  skillBuffs_.clear();
  EndBerserkEffect();
}

void CharacterBuffController::EndBerserkEffect() {
  if (berserkEffect_) EffectManager::Return(*berserkEffect_);
  berserkEffect_ = nullptr;  // the pool may give the effect to another hero
}

void CharacterBuffController::OnChangeSkill(PassiveSkillType skill, int) {
  const InGameStage& stage = *InGameStage::Instance();
  // The value is looked up again and replaces the old ratio instead of being added to it, so
  // repeated notifications for the same skill don't accumulate. For Passive_Assembly, a value of 5
  // and three hero types on the board give 0.15.
  const float bonusRatio = stage.Skill->GetPassiveSkillValue(skill) * 0.01f;
  if (skill == PassiveSkillType::Passive_DamageIncrease) AttackPowerBuffRatio = bonusRatio;
  if (skill == PassiveSkillType::Passive_BossBonusDamageUp) BossBunusPowerRatio = bonusRatio;
  if (skill == PassiveSkillType::Passive_Assembly)
    AssemblePowerBuffRatio = bonusRatio * float(stage.Board->GetCharacterTypeCount());
}

void CharacterBuffController::SetActiveBerserk(bool active) {
  const GameConfigManager& config = *GameConfigManager::Instance();
  // The two bonuses have different units: the damage is a ratio, but the speed stays in percent,
  // because RefreshAttackSpeed divides it by 100 later.
  ItemBuffAttackPowerBuffRatio = active ? config.Effect_InGameItem_Berserk_Damage / 100 : 0;
  ItemBuffAttackSpeedRatio = active ? config.Effect_InGameItem_Berserk_AttackSpeed : 0;
  if (!active) EndBerserkEffect();
  // Berserk can be activated again while it is running, and then the existing effect is kept.
  if (active && !berserkEffect_)
    if (Effect* effect = EffectManager::Generate(EffectType::InGameEffect_DamageBuff))
      effect->Follow(Owner()), berserkEffect_ = effect;
  // Must come last, because it reads ItemBuffAttackSpeedRatio.
  HeroOf(unit_).Attack->RefreshAttackSpeed();
}

void CharacterBuffController::AddBuff(BuffType type, int instanceID, float percent) {
  // Buffs with another type or instanceID stay and add up: 20 and 30 percent together raise the
  // attack power ratio by 0.5.
  RemoveBuff(type, instanceID);
  skillBuffs_.push_back({type, instanceID, percent});
}

void CharacterBuffController::RemoveBuff(BuffType type, int instanceID) {
  std::erase_if(skillBuffs_, [&](auto& buff) { return buff.type == type && buff.instanceID == instanceID; });
}

// ---- fighting ----

CharacterController& CharacterAttackController::Hero() const { return HeroOf(unit_); }

void CharacterAttackController::Generate() {
  // A delay of 0 must disable the attack, because OnUpdate divides by the delay and adds it in a
  // loop that would otherwise never end.
  enableAttack_ = Hero().Status->AttackDelay > 0;
  // With cooldowns of 0, the higher skills are due as soon as the hero is in the attack state and
  // finds a target.
  skillCooldowns_ = {};
  CalculateUpgrades();
  RefreshAttackSpeed();
}

// Returns the damage bonus from relics for the rift or the tower. Returns 0 in all other battles.
static float GetDungeonDamageBonusPercent(const std::string& element) {
  const StageType type = InGameStage::Instance()->Setup.stageType;
  using enum UpgradeAbilityType;
  if (type == StageType::Dungeon_Rift) return RelicManager::GetRelicAbility(IG_Type_Dmg_Dungeon_Rift, element);
  if (type != StageType::Dungeon_InfinityTower) return 0;
  return RelicManager::GetRelicAbility(IG_Type_Dmg_Dungeon_InfinityTower, element);
}

// Fills upgradesByStep_ with the bonuses from awakenings and relics.
void CharacterAttackController::CalculateUpgrades() {
  using enum UpgradeAbilityType;
  const CharacterType type = Hero().CharacterType;
  const std::string element = Name(Hero().Status->CharacterData->Type);
  const auto getRelicBonus = [&](UpgradeAbilityType all, UpgradeAbilityType ofElement) {
    return RelicManager::GetRelicAbility(all) + RelicManager::GetRelicAbility(ofElement, element);
  };
  // The index is the skill step. Index 0 stays unused, and rows for steps outside 1 to
  // activeSkillStep are ignored.
  std::array<Upgrades, activeSkillStep + 1> sums;
  const int awakening = UserDataManager::UserHeroData.GetHeroCardAwakeLevel(type);
  if (const auto* rows = Table_Character::Instance()->GetCharacterAwakeAbilityData(type))
    for (const auto& [level, row] : *rows)
      if (const int step = int(row->Value01); row->Lv <= awakening && step >= 1 && step <= activeSkillStep)
        sums[size_t(step)][row->Type] += row->Value02;
  // These relic bonuses are the same for all steps. Each is the sum of a bonus for all heroes and
  // one for the hero's element, and damage also includes the bonus for the current dungeon.
  const float damage = getRelicBonus(IG_All_Dmg, IG_Type_Dmg) + GetDungeonDamageBonusPercent(element),
              criticalDamage = getRelicBonus(IG_All_CDmg, IG_Type_CDmg),
              criticalRatio = getRelicBonus(IG_All_CDmgRatio, IG_Type_CDmgRatio);
  const auto add = [](Upgrades& upgrades, UpgradeAbilityType ability, float value) {
    if (value > 0) upgrades[ability] += value;
  };
  for (int step = 1; step <= activeSkillStep; ++step) {
    Upgrades& upgrades = sums[size_t(step)];
    add(upgrades, Skill_Damage, damage + RelicManager::GetRelicAbility(IG_Star_Dmg, std::to_string(step)));
    add(upgrades, Skill_CriticalDamage, criticalDamage);
    add(upgrades, Skill_CriticalRatio, criticalRatio);
  }
  for (const CharacterAwakeAbilityData& row : RelicManager::GetRelicAbility(type))
    if (const int step = Function::RoundToInt(row.Value01); step >= 1 && step <= activeSkillStep)
      sums[size_t(step)][row.Type] += row.Value02;
  // Runs after all sources have been summed, because awakenings and relics can both contribute to
  // the two upgrade abilities that are added to Skill_Damage here.
  for (size_t step = 1; step <= activeSkillStep; ++step) {
    Upgrades& upgrades = sums[step];
    // Uses find instead of operator[], which would insert an entry of 0 for each missing ability.
    const auto value = [&](UpgradeAbilityType ability) {
      const auto found = upgrades.find(ability);
      return found == upgrades.end() ? 0 : found->second;
    };
    // The two source entries stay in the map, because CastAtTargets uses them to decide whether a
    // cast is upgraded. For example, 15 damage, 20 from Both and 10 from Damage give a
    // Skill_Damage of 45.
    add(upgrades, Skill_Damage, value(Skill_Upgrade_Both) + value(Skill_Upgrade_Damage));
    // Creates a new map instead of changing the old one, which earlier SkillDataInfo objects may
    // still share. `upgrades` is moved from here and must not be read afterwards.
    upgradesByStep_[step] = std::make_shared<Upgrades>(std::move(upgrades));
  }
}

float CharacterAttackController::GetUpgradeValue(int skillStep, UpgradeAbilityType type) const {
  // The step must be from 1 to activeSkillStep, and CalculateUpgrades must have run, since the
  // pointers are null before that. A missing ability counts as 0.
  const Upgrades& upgrades = *upgradesByStep_[size_t(skillStep)];
  const auto found = upgrades.find(type);
  return found == upgrades.end() ? 0 : found->second;
}

void CharacterAttackController::Clear() {
  attackCooldown_ = 0;
  // Attacks that were still waiting for the animation must not be fired by the next hero who uses
  // this object.
  pendingAttacks_ = 0;
  previousTarget_ = nullptr;
}

void CharacterAttackController::SetGameState(InGameState newState) {
  // Stops OnUpdate from starting attacks and casting skills. Generate enables the attack again.
  if (newState == InGameState::GameEnd) enableAttack_ = false;
}

void CharacterAttackController::RefreshAttackSpeed() {
  const std::string element = Name(Hero().Status->CharacterData->Type);
  // The percentages are added before the division: 50 from berserk, 10 from the relics for all and
  // 5 from those for the element give the factor 1.65. The result is stored, so this method must
  // be called again when one of these values changes.
  attackSpeedFactor_ =
      (100 + Hero().Buff->ItemBuffAttackSpeedRatio + RelicManager::GetRelicAbility(UpgradeAbilityType::IG_All_AS) +
       RelicManager::GetRelicAbility(UpgradeAbilityType::IG_Type_AS, element)) /
      100;
}

SkillDataInfo CharacterAttackController::MakeSkillData(int skillStep) const {
  SkillDataInfo info;
  // Buffs and upgrades add up instead of multiplying each other. With an attack power ratio of
  // 1.5, a Skill_Damage of 50 and an AttackDamage of 100, the damage is (1.5 + 0.5) * 100 = 200.
  info.Damage = (Hero().Buff->AttackPowerRatio() + GetUpgradeValue(skillStep, UpgradeAbilityType::Skill_Damage) / 100) *
                Hero().Status->AttackDamage;
  // This is only the extra part for bosses. A damage of 200 and a ratio of 0.25 give 50.
  info.BossAddDamage = info.Damage * Hero().Buff->BossBunusPowerRatio;
  info.SkillData = Table_Skill::Instance()->GetSkillData(Hero().CharacterType, skillStep);
  info.UpgradeDataDictionary = upgradesByStep_[size_t(skillStep)];
  return info;
}

// If the cooldown expired during this frame, returns the seconds since then as a negative number. They shorten the next
// cooldown, so that heroes attack equally fast at all frame rates.
static float GetCooldownOvershoot(float cooldown, float speedScaledSeconds) {
  // Adding the frame's time restores the cooldown from before this frame. With -0.02 after a frame
  // of 0.03, it was still 0.01, so -0.02 is carried over. With -0.5, it had expired earlier, while
  // the hero was waiting for a target. That time is dropped, or he would make up for it with a
  // burst of attacks.
  const bool hasExpiredInThisFrame = cooldown + speedScaledSeconds > 0;
  return hasExpiredInThisFrame ? cooldown : 0;
}

// Starts the attack animation, and casts the skills whose cooldowns have expired. During the animation, SendAttack
// fires the shots of the normal attack.
void CharacterAttackController::OnUpdate(float seconds) {
  // skillSpeedFactorsByHeroStep[heroStep][skillStep] says how fast a hero uses a skill. For example, a hero of step 3
  // uses the normal attack (step 1) 6 times as fast as a hero of step 1.
  static constexpr float skillSpeedFactorsByHeroStep[4][4] = {{}, {0, 1, 1, 1}, {0, 2, 1, 1}, {0, 6, 2, 1}};
  if (!enableAttack_) return;
  InGameMonsterDetectController& monsterDetector = *InGameStage::Instance()->MonsterDetector;
  // Cooldowns don't run outside the attack state. When a monster is detected, this update only
  // changes the state, and the first attack can start in the next one.
  if (Hero().State->State != UnitState::Attack) {
    if (monsterDetector.IsDetectMonster()) Hero().State->SetState(UnitState::Attack);
    return;
  }
  const float* skillSpeedFactors = skillSpeedFactorsByHeroStep[std::clamp(Hero().Step, 1, 3)];
  // Attack speed scales the elapsed time and not the delay, so the cooldown always counts in
  // unscaled seconds of AttackDelay.
  const float secondsPerAttack = Hero().Status->AttackDelay,
              speedScaledSeconds = seconds * attackSpeedFactor_ * skillSpeedFactors[normalAttackSkillStep];
  attackCooldown_ -= speedScaledSeconds;
  if (attackCooldown_ <= 0 && monsterDetector.IsDetectMonster()) {
    attackCooldown_ = GetCooldownOvershoot(attackCooldown_, speedScaledSeconds);
    // In a long frame, several attacks can become due. With a cooldown of -0.25 and a delay of
    // 0.2, the loop passes -0.05 and stops at 0.15, which makes two attacks.
    for (; attackCooldown_ <= 0; attackCooldown_ += secondsPerAttack) ++pendingAttacks_;
    // Speeds up the animation for fast heroes, but never slows it below normal. With a delay of
    // 0.5, an attack speed factor of 1 and a hero of step 3, the speed is 0.2 * 6 / 0.5 = 2.4.
    Owner().Get<Animator>()->speed =
        std::max(1.f, 0.2f * attackSpeedFactor_ * skillSpeedFactors[normalAttackSkillStep] / secondsPerAttack);
    Hero().State->SetAttackMotion();
  }
  for (int skillStep = 2; skillStep <= Hero().Step; ++skillStep)
    CastWhenCooledDown(skillStep, seconds * attackSpeedFactor_ * skillSpeedFactors[skillStep]);
}

void CharacterAttackController::CastWhenCooledDown(int skillStep, float speedScaledSeconds) {
  float& cooldown = skillCooldowns_[size_t(skillStep)];
  // The cooldown is a reference into skillCooldowns_, so the countdown is stored even when the
  // method returns here.
  if ((cooldown -= speedScaledSeconds) > 0) return;
  InGameMonsterDetectController& monsterDetector = *InGameStage::Instance()->MonsterDetector;
  const bool prefersFarMonsters = GetUpgradeValue(skillStep, UpgradeAbilityType::Skill_Father) > 0;
  const Vec2 relativeEntryOrderRange = prefersFarMonsters ? Vec2{0.7f, 1} : Vec2{0.2f, 0.5f};
  // targets_ is shared with the normal attack and must be refilled before each call of
  // CastAtTargets. Random choice can yield the same monster more than once.
  targets_.clear();
  for (int i = GetCastCount(skillStep); i > 0; --i)
    targets_.push_back(monsterDetector.GetRandomTargetMonster(relativeEntryOrderRange.x, relativeEntryOrderRange.y));
  // Without a target, the cooldown stays expired, so the next update tries again.
  if (!CastAtTargets(skillStep)) return;
  const SkillData* skillData = Table_Skill::Instance()->GetSkillData(Hero().CharacterType, skillStep);
  const float coolTime =
      skillData ? skillData->CoolTime - GetUpgradeValue(skillStep, UpgradeAbilityType::Skill_CoolTime) : 0;
  // For example, a CoolTime of 5 with a reduction of 1 and an overshoot of -0.02 gives 3.98. If
  // the reduction is 5 or more, or if there is no skill data, minCoolTime applies.
  cooldown = GetCooldownOvershoot(cooldown, speedScaledSeconds) + std::max(coolTime, minCoolTime);
}

int CharacterAttackController::GetCastCount(int skillStep) const {
  const float bonus = GetUpgradeValue(skillStep, UpgradeAbilityType::Skill_SkillCount);
  // The bonus counts additional casts: 2 means three casts, while 0.4 is rounded to 0 and leaves
  // one.
  return bonus > 0 ? Function::RoundToInt(bonus) + 1 : 1;
}

// Casts the skill of this step at each monster in targets_. If targets_ contains a monster several times, only one cast
// aims exactly at it, and the others aim beside it.
bool CharacterAttackController::CastAtTargets(int skillStep) {
  const bool isUpgraded = GetUpgradeValue(skillStep, UpgradeAbilityType::Skill_Upgrade_Both) > 0 ||
                          GetUpgradeValue(skillStep, UpgradeAbilityType::Skill_Upgrade_Damage) > 0 ||
                          GetUpgradeValue(skillStep, UpgradeAbilityType::Skill_Boom) > 0;
  const SkillDataInfo info = MakeSkillData(skillStep);
  bool wasCast = false;
  for (size_t i = 0; i < targets_.size(); ++i) {
    if (!targets_[i]) continue;
    // Searches only behind the current entry, so the last occurrence gets the exact hit. For the
    // targets A, B, A, the first cast is shifted, and the other two are exact.
    const bool isTargetedAgain =
        std::find(targets_.begin() + long(i) + 1, targets_.end(), targets_[i]) != targets_.end();
    const Vec2 randomOffset = isTargetedAgain ? GetRandom().GetPointInCircle() : Vec2();
    InGameSkillManager::Instance()->Generate(
        Hero().CharacterType, skillStep, isUpgraded,
        {.caster = &Hero(), .target = targets_[i], .info = info, .offset = randomOffset});
    wasCast = true;
  }
  return wasCast;
}

void CharacterAttackController::SendAttack() {
  InGameMonsterDetectController& monsterDetector = *InGameStage::Instance()->MonsterDetector;
  // Fires everything that has become due since the last call. If nothing is pending, for example
  // when GenerateActiveSkill started the animation, nothing is fired. An attack without any target
  // is used up too.
  for (; pendingAttacks_ > 0; --pendingAttacks_) {
    // The previous target is passed along as input for the choice of the next one. The main target
    // comes first in targets_, and random monsters fill the remaining casts.
    MonsterController* mainTarget = monsterDetector.GetNormalTargetMonster(previousTarget_.Get());
    targets_.assign(1, mainTarget);
    previousTarget_ = mainTarget;
    constexpr float minRelativeEntryOrder = 0.2f, maxRelativeEntryOrder = 1;
    while (int(targets_.size()) < GetCastCount(normalAttackSkillStep))
      targets_.push_back(monsterDetector.GetRandomTargetMonster(minRelativeEntryOrder, maxRelativeEntryOrder));
    if (CastAtTargets(normalAttackSkillStep))
      EffectManager::Generate(EffectType::FireEffect_Normal, Hero().GetMuzzlePosition());
  }
}

void CharacterAttackController::GenerateActiveSkill() {
  InGameStage& stage = *InGameStage::Instance();
  constexpr float choiceDelaySeconds = 2;
  constexpr bool isUpgraded = false;
  // This call both marks the skill as used and reports whether it was unused, so it must come
  // before all visible consequences.
  const bool isFirstUse = stage.Board->UseActiveSkill(Hero().CharacterType);
  if (!isFirstUse) return;
  stage.Exp->DelayLevelUpChoicesAndBoxes(choiceDelaySeconds);
  // While normal attacks are pending, their animation still has to trigger SendAttack, so it isn't
  // started anew.
  const bool isAttackPlaying = pendingAttacks_ > 0;
  if (!isAttackPlaying) Hero().State->SetAttackMotion();
  if (Effect* activeSkillEffect = EffectManager::Generate(EffectType::FinisherCall))
    activeSkillEffect->Follow(Hero().Owner(), {0, 0.7f});
  constexpr float minRelativeEntryOrder = 0.2f, maxRelativeEntryOrder = 0.5f;
  // Always requests the variant that isn't upgraded, but bonuses from awakenings and relics still
  // count through MakeSkillData.
  InGameSkillManager::Instance()->Generate(
      Hero().CharacterType, activeSkillStep, isUpgraded,
      {.caster = &Hero(),
       .target = stage.MonsterDetector->GetRandomTargetMonster(minRelativeEntryOrder, maxRelativeEntryOrder),
       .info = MakeSkillData(activeSkillStep)});
}
