#include "battle/skills/skill.h"

#include "battle/managers.h"
#include "battle/skills/copy.h"
#include "engine/files/assets.h"
#include "engine/world/template.h"
#include "foundation/function.h"

COMPONENT(SkillController)

void SkillController::Initialize() {
  spawner_ = Owner().Get<SkillSpawner>();
  spawner_->Initialize(*this);
}

void SkillController::Generate(const SkillCast& cast) {
  IsPlaying = true;
  CastUnit = cast.caster;
  TargetUnit = cast.target;
  Info = cast.info;
  Caster = cast.caster->GetDeed();
  CasterPosition = cast.caster->Center();
  if (place == SkillPlace::MapCenter)
    TargetPosition = {};
  else if (!cast.target)
    TargetPosition = Chance().InCircle(4);
  else if (place == SkillPlace::Target || place == SkillPlace::TargetHeight)
    TargetPosition = Vec2{place == SkillPlace::Target ? cast.target->Middle().x : 0, cast.target->Middle().y} +
                     (cast.target->State->State == UnitState::Move ? reviseMoving : reviseStanding);
  else
    TargetPosition = cast.target->Feet();
  Vec2 at = CasterPosition + Vec2{cast.offset.x, 0};
  if (place == SkillPlace::MapCenter) at = {};
  if (place == SkillPlace::Target || place == SkillPlace::TargetHeight) at = TargetPosition + cast.offset;
  if (place == SkillPlace::WallFront) at = {TargetPosition.x, -3.53f};
  Owner().SetWorldPosition(at);
  const float range = Upgrade(UpgradeAbilityType::Skill_Range);
  Owner().SetScale(range > 0 ? range : 1);
  spawner_->Execute();
}

void SkillController::Clear() {
  IsPlaying = false;
  spawner_->Clear();
}

void SkillController::Return() { InGameSkillManager::Instance()->Return(*this); }

float SkillController::Value(int index) const { return Info.SkillData ? Info.SkillData->GetValue(index) : 0; }
int SkillController::Count(int index) const { return Info.SkillData ? Info.SkillData->GetValueInt(index) : 0; }
float SkillController::Upgrade(UpgradeAbilityType type) const {
  if (!Info.UpgradeDataDictionary) return 0;
  const auto found = Info.UpgradeDataDictionary->find(type);
  return found == Info.UpgradeDataDictionary->end() ? 0 : found->second;
}

// ---- pools ----

void InGameSkillManager::Initialize() { pool_.SetParent(Owner().AddChild("Skills")); }

bool InGameSkillManager::Know(const std::string& skillName) {
  const auto [entry, isNew] = known_.try_emplace(skillName, false);
  if (isNew)
    if (const Template* made = Template::Load("templates/skills/" + skillName)) {
      pool_.Add(skillName, made);
      entry->second = true;
    }
  return entry->second;
}

SkillController* InGameSkillManager::Generate(CharacterType characterType, int step, bool /*upgrade*/, const SkillCast& cast) {
  const std::string skillName = Name(characterType) + "_" + std::to_string(step);
  return Know(skillName) ? pool_.Generate(skillName, cast) : nullptr;
}
