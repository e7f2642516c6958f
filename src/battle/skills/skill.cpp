#include "battle/skills/skill.h"

#include <algorithm>

#include "battle/skills/spawner.h"
#include "battle/stage/managers.h"
#include "battle/stage/monster_detection.h"
#include "battle/stage/wall.h"
#include "engine/files/assets.h"
#include "engine/world/template.h"
#include "foundation/values/game_random.h"
#include "foundation/values/numbers.h"

COMPONENT(SkillController)

void SkillController::Initialize() {
  initialScale_ = Owner().Scale();
  spawner_ = Owner().Get<SkillFunction_CopyExecute>();
  if (spawner_) spawner_->Initialize(*this);
}

void SkillController::Generate(const std::string& skillName, const SkillCast& cast) {
  // Some skills inherit the template of another skill, including the object's name.
  if (SkillName() != skillName) Owner().SetName(skillName);
  State = SkillState::Play;
  hasFailed_ = false;
  secondsSinceCast_ = 0;
  TargetUnit = cast.target;
  Caster = cast.caster->GetDamageSource();
  CasterPosition = cast.caster->GetSkillStartPosition();
  MuzzlePosition = cast.caster->GetMuzzlePosition();
  SkillDataInfo = cast.info;
  SetTargetPosition();
  Vec2 position = CasterPosition + Vec2{cast.offset.x, 0};
  if (origin == SkillOrigin::MapCenter) position = {};
  if (origin == SkillOrigin::Target || origin == SkillOrigin::TargetHeight) position = TargetPosition + cast.offset;
  if (origin == SkillOrigin::WallFront)
    position = {TargetPosition.x, InGameStage::Instance()->Wall->GetFrontY() - 0.18f};
  Owner().SetWorldPosition(position);
  const float rangeFactor = GetUpgradeValue(UpgradeAbilityType::Skill_Range);
  Owner().SetScale(initialScale_ * (rangeFactor > 0 ? rangeFactor : 1));
  if (!SkillDataInfo.SkillData) Fail("has no row");
  if (!spawner_) Fail("has no SkillFunction_CopyExecute");
  if (!hasFailed_) spawner_->Execute();
  if (hasFailed_) Return();
}

void SkillController::SetTargetPosition() {
  const MonsterController* target = TargetUnit.Get();
  if (origin == SkillOrigin::MapCenter) {
    TargetPosition = {};
  } else if (!target) {
    constexpr float randomRadius = 4;
    TargetPosition = GetRandom().GetPointInCircle(randomRadius);
  } else if (origin == SkillOrigin::Target || origin == SkillOrigin::TargetHeight) {
    const Vec2 center = target->GetCenter();
    const bool usesOnlyHeight = origin == SkillOrigin::TargetHeight;
    TargetPosition = {usesOnlyHeight ? 0 : center.x, center.y};
    TargetPosition += target->State->State == UnitState::Move ? movingTargetOffset : standingTargetOffset;
  } else {
    TargetPosition = target->GetFeetPosition();
  }
}

MonsterController* SkillController::AimAtRandomMonster(Vec2 relativeEntryOrderRange) {
  MonsterController* monster = InGameStage::Instance()->MonsterDetector->GetRandomTargetMonster(
      relativeEntryOrderRange.x, relativeEntryOrderRange.y);
  if (monster) TargetPosition = monster->GetFeetPosition();
  return monster;
}

void SkillController::Fail(std::string_view reason) {
  if (std::exchange(hasFailed_, true)) return;
  const std::string error = fmt::format("skill {} {}", SkillName(), reason);
  if (InGameSkillManager::Instance()->TryRememberError(error)) LogWarning("{}", error);
}

void SkillController::OnUpdate(float seconds) {
  if (TargetUnit && !TargetUnit->IsAlive()) TargetUnit = nullptr;  // the pool can use this object for another monster
  secondsSinceCast_ += seconds;
  const bool lastsUntilReplaced = maxSimultaneousCasts > 0;
  if (!lastsUntilReplaced && secondsSinceCast_ > maxCastSeconds) Fail("doesn't end in time");
  if (hasFailed_) Return();
}

void SkillController::Clear() {
  State = SkillState::None;
  if (spawner_) spawner_->Clear();
}

void SkillController::Return() {
  if (State == SkillState::Play) Clear();
  if (!spawner_ || !spawner_->HasDisappearingProjectile()) InGameSkillManager::Instance()->Return(*this);
}

void SkillController::Dismiss() {
  if (spawner_) spawner_->OnEnded();
  Return();
}

float SkillController::GetValue(int column) const {
  return SkillDataInfo.SkillData ? SkillDataInfo.SkillData->GetValue(column) : 0;
}
int SkillController::GetCount(int column) const {
  return SkillDataInfo.SkillData ? SkillDataInfo.SkillData->GetValueInt(column) : 0;
}
float SkillController::GetUpgradeValue(UpgradeAbilityType type) const {
  if (!SkillDataInfo.UpgradeDataDictionary) return 0;
  const auto found = SkillDataInfo.UpgradeDataDictionary->find(type);
  return found == SkillDataInfo.UpgradeDataDictionary->end() ? 0 : found->second;
}
int SkillController::GetRoundedUpgradeValue(UpgradeAbilityType type) const {
  return Function::RoundToInt(GetUpgradeValue(type));
}

// ---- pools ----

void InGameSkillManager::Initialize() { pool_.SetParent(Owner().AddChild("Skills")); }

void InGameSkillManager::Add(const std::string& skillName, const Template* skillTemplate) {
  hasTemplate_[skillName] = skillTemplate != nullptr;
  if (skillTemplate) pool_.Add(skillName, skillTemplate);
}

bool InGameSkillManager::LoadTemplate(const std::string& skillName) {
  if (!hasTemplate_.contains(skillName)) Add(skillName, Template::Load("templates/skills/" + skillName));
  return hasTemplate_[skillName];
}

SkillController* InGameSkillManager::Generate(CharacterType characterType, int skillStep, bool isUpgraded,
                                              const SkillCast& cast) {
  const int templateKey = int(characterType) * 10 + skillStep * 2 + (isUpgraded ? 1 : 0);
  std::string& skillName = templateNamesByKey_[templateKey];
  if (skillName.empty()) {
    skillName = GetSkillTemplateName(characterType, skillStep);
    const std::vector<std::string> templateNames = FindAssetNames("templates/skills");
    const bool hasUpgradeTemplate =
        std::binary_search(templateNames.begin(), templateNames.end(), skillName + "_Upgrade");
    if (isUpgraded && hasUpgradeTemplate) skillName += "_Upgrade";
  }
  return Generate(skillName, cast);
}

SkillController* InGameSkillManager::Generate(const std::string& skillName, const SkillCast& cast) {
  SkillController* skill = LoadTemplate(skillName) ? pool_.Generate(skillName, skillName, cast) : nullptr;
  if (skill && skill->maxSimultaneousCasts) EndOldestCastAboveLimit(*skill);
  return skill;
}

void InGameSkillManager::EndOldestCastAboveLimit(const SkillController& skill) {
  std::vector<SkillController*> casts = pool_.GetUseObjects(skill.SkillName());
  std::erase_if(casts, [](const SkillController* cast) { return cast->State != SkillState::Play; });
  if (int(casts.size()) <= skill.maxSimultaneousCasts) return;
  SkillController* oldestCast = *std::ranges::max_element(casts, {}, &SkillController::secondsSinceCast_);
  oldestCast->Dismiss();
}

Color InGameSkillManager::GetHitColor(DamageType type) const {
  const auto found = std::ranges::find(hitColors, type, &HitColorData::Type);
  return found == hitColors.end() ? Color() : found->ShaderHitColor;
}

bool InGameSkillManager::TryReserveHitEffect() {
  constexpr double interval = 0.1;
  constexpr int maxEffects = 10;
  const double now = GetWorld().time.real;
  const bool isIntervalOver = now - effectIntervalStart_ >= interval || now < effectIntervalStart_;
  if (isIntervalOver) effectIntervalStart_ = now, effectCount_ = 0;
  return ++effectCount_ <= maxEffects;
}
