#include "battle/skills/skill.h"

#include <algorithm>

#include "battle/skills/spawner.h"
#include "battle/stage/detect.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "engine/files/assets.h"
#include "engine/world/template.h"
#include "foundation/values/chance.h"
#include "foundation/values/numbers.h"

COMPONENT(SkillController)

void SkillController::Initialize() {
  scale_ = Owner().Scale();
  spawner_ = Owner().Get<SkillFunction_CopyExecute>();
  if (spawner_) spawner_->Initialize(*this);
}

void SkillController::Generate(const std::string& skillName, const SkillCast& cast) {
  if (SkillName() != skillName) Owner().SetName(skillName);  // a template that uses another has that one's
  State = SkillState::Play;
  hasFailed_ = false;
  sinceCast_ = 0;
  TargetUnit = cast.target;
  Caster = cast.caster->GetDamageSource();
  CasterPosition = cast.caster->Center();
  MuzzlePosition = cast.caster->GetMuzzlePosition();
  SkillDataInfo = cast.info;
  SetTargetPosition();
  Vec2 at = CasterPosition + Vec2{cast.offset.x, 0};
  if (origin == SkillPlace::MapCenter) at = {};
  if (origin == SkillPlace::Target || origin == SkillPlace::TargetHeight) at = TargetPosition + cast.offset;
  if (origin == SkillPlace::WallFront) at = {TargetPosition.x, InGameStage::Instance()->Wall->Front() - 0.18f};
  Owner().SetWorldPosition(at);
  const float range = Upgrade(UpgradeAbilityType::Skill_Range);
  Owner().SetScale(scale_ * (range > 0 ? range : 1));
  if (!SkillDataInfo.SkillData) Fail("has no row");
  if (!spawner_) Fail("has nothing that launches copies");
  if (!hasFailed_) spawner_->Execute();
  if (hasFailed_) Return();
}

void SkillController::SetTargetPosition() {
  const MonsterController* target = TargetUnit.Get();
  if (origin == SkillPlace::MapCenter) {
    TargetPosition = {};
  } else if (!target) {
    TargetPosition = GetRandom().InCircle(4);
  } else if (origin == SkillPlace::Target || origin == SkillPlace::TargetHeight) {
    const Vec2 middle = target->GetCenter();
    TargetPosition = {origin == SkillPlace::Target ? middle.x : 0, middle.y};
    TargetPosition += target->State->State == UnitState::Move ? reviseMoving : reviseStanding;
  } else {
    TargetPosition = target->Feet();
  }
}

MonsterController* SkillController::PickTarget(Vec2 window) {
  MonsterController* monster = InGameStage::Instance()->Detect->GetRandomTargetMonster(window.x, window.y);
  if (monster) TargetPosition = monster->Feet();
  return monster;
}

void SkillController::Fail(std::string_view reason) {
  if (std::exchange(hasFailed_, true)) return;
  const std::string fault = fmt::format("skill {} {}", SkillName(), reason);
  if (InGameSkillManager::Instance()->IsNew(fault)) LogWarning("{}", fault);
}

void SkillController::Frame(float seconds) {
  if (TargetUnit && !TargetUnit->IsLive()) TargetUnit = nullptr;  // its pool will make somebody else of it
  sinceCast_ += seconds;
  if (!maxCasts && sinceCast_ > longest) Fail("doesn't come to an end");
  if (hasFailed_) Return();
}

void SkillController::Clear() {
  State = SkillState::None;
  if (spawner_) spawner_->Clear();
}

void SkillController::Return() {
  if (State == SkillState::Play) Clear();
  if (!spawner_ || !spawner_->IsVisible()) InGameSkillManager::Instance()->Return(*this);
}

void SkillController::Dismiss() {
  if (spawner_) spawner_->OnEnded();
  Return();
}

float SkillController::Value(int index) const {
  return SkillDataInfo.SkillData ? SkillDataInfo.SkillData->GetValue(index) : 0;
}
int SkillController::Count(int index) const {
  return SkillDataInfo.SkillData ? SkillDataInfo.SkillData->GetValueInt(index) : 0;
}
float SkillController::Upgrade(UpgradeAbilityType type) const {
  if (!SkillDataInfo.UpgradeDataDictionary) return 0;
  const auto found = SkillDataInfo.UpgradeDataDictionary->find(type);
  return found == SkillDataInfo.UpgradeDataDictionary->end() ? 0 : found->second;
}
int SkillController::GetBonusCount(UpgradeAbilityType type) const { return Function::RoundToInt(Upgrade(type)); }

// ---- pools ----

void InGameSkillManager::Initialize() { pool_.SetParent(Owner().AddChild("Skills")); }

void InGameSkillManager::Add(const std::string& skillName, const Template* made) {
  known_[skillName] = made != nullptr;
  if (made) pool_.Add(skillName, made);
}

bool InGameSkillManager::LoadTemplate(const std::string& skillName) {
  if (!known_.contains(skillName)) Add(skillName, Template::Load("templates/skills/" + skillName));
  return known_[skillName];
}

SkillController* InGameSkillManager::Generate(CharacterType characterType, int step, bool upgrade,
                                              const SkillCast& cast) {
  std::string& skillName = names_[int(characterType) * 10 + step * 2 + (upgrade ? 1 : 0)];
  if (skillName.empty()) {
    skillName = SkillName(characterType, step);
    const std::vector<std::string> all = AssetNames("templates/skills");
    if (upgrade && std::binary_search(all.begin(), all.end(), skillName + "_Upgrade")) skillName += "_Upgrade";
  }
  return Generate(skillName, cast);
}

SkillController* InGameSkillManager::Generate(const std::string& skillName, const SkillCast& cast) {
  SkillController* skill = LoadTemplate(skillName) ? pool_.Generate(skillName, skillName, cast) : nullptr;
  if (skill && skill->maxCasts) MakeRoom(*skill);
  return skill;
}

void InGameSkillManager::MakeRoom(const SkillController& skill) {
  std::vector<SkillController*> casts = pool_.GetUseObjects(skill.SkillName());
  std::erase_if(casts, [](const SkillController* cast) { return cast->State != SkillState::Play; });
  if (int(casts.size()) > skill.maxCasts)
    (*std::ranges::max_element(casts, {}, &SkillController::sinceCast_))->Dismiss();
}

Color InGameSkillManager::GetHitColor(DamageType type) const {
  const auto found = std::ranges::find(hitColors, type, &HitColorData::Type);
  return found == hitColors.end() ? Color() : found->ShaderHitColor;
}

bool InGameSkillManager::TryAddSpark() {
  constexpr double length = 0.1;
  constexpr int most = 10;
  const double now = GetWorld().time.real;
  if (now - rateLimitStart_ >= length || now < rateLimitStart_) rateLimitStart_ = now, sparks_ = 0;
  return ++sparks_ <= most;
}
