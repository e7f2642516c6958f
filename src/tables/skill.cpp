/*
 * Finds hero skills, passive skills and reward boxes by key, and reads values from their rows.
 * Initialize indexes the loaded rows by pointer, so the lookups find nothing before it has run,
 * and the lists must not change afterwards. Names, descriptions and the random reward count are
 * worked out on each call from the row itself.
 */
#include "tables/skill.h"

#include <fmt/format.h>

#include "engine/base/ranges.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/values/game_random.h"
#include "foundation/values/numbers.h"
#include "tables/character.h"
#include "tables/language.h"

TABLE(Table_Skill)

// In most skills, Value02 is the number of projectiles, and Value08 is the number of repetitions, such as hits.
RANGES(SkillData, {"Value02", 0, 200}, {"Value08", 0, 200})

std::string GetSkillTemplateName(CharacterType hero, int step) {
  return Name(hero) + (step == activeSkillStep ? "_Active" : "_" + std::to_string(step));
}

float SkillData::GetValue(int index) const {
  const float values[] = {Value01, Value02, Value03, Value04, Value05, Value06, Value07, Value08, Value09, Value10};
  return index >= 1 && index <= 10 ? values[index - 1] : 0;
}

int SkillData::GetValueInt(int index) const { return Function::RoundToInt(GetValue(index)); }

// The key contains the number of the hero, not its name, and pads the step to two digits: hero 7
// with step 2 gives Skill_Name_7_02.
std::string SkillData::Name() const { return Translate(fmt::format("Skill_Name_{}_{:02}", int(CharacterType), Step)); }
std::string SkillData::Desc() const { return Translate(fmt::format("Skill_Desc_{}_{:02}", int(CharacterType), Step)); }

float PassiveSkillData::GetValue(int lv) const {
  const float values[] = {Lv01, Lv02, Lv03, Lv04};
  return lv >= 1 && lv <= 4 ? values[lv - 1] : 0;
}

PassiveSkillType PassiveSkillData::GetPassiveSkillType() const {
  if (const auto type = Parse<PassiveSkillType>(SkillName)) return *type;
  // An unknown name doesn't stop the loading. The row is indexed under None, so a second such row
  // is also reported as repeated.
  LogManager::DebugLogError("PassiveSkillType Parse Error : " + SkillName);
  return PassiveSkillType::None;
}

int HiddenBoxData::GetCount() const {
  const float ratiosByCount[] = {Skill_Ratio_01, Skill_Ratio_02, Skill_Ratio_03, Skill_Ratio_04, Skill_Ratio_05};
  float sumOfRatios = 0;
  for (const float ratio : ratiosByCount) sumOfRatios += ratio;
  // Treats the ratios as adjacent segments of a line. With the ratios 50, 30, 20, 0 and 0, a roll
  // of 60 isn't below 50 and becomes 10, which is below 30, so the result is 2.
  float roll = GetRandom().Float(0, sumOfRatios);
  for (int rewardCount = 1; rewardCount <= 5; ++rewardCount) {
    const float ratio = ratiosByCount[rewardCount - 1];
    if (roll < ratio) return rewardCount;
    roll -= ratio;
  }
  // If all ratios are 0, the loop finds nothing, because a roll of 0 isn't below 0.
  return 1;
}

const ::SkillData* Table_Skill::GetActiveSkill(CharacterType characterType) const {
  const CharacterData* hero = Table_Character::Instance()->GetCharacterData(characterType);
  return hero && hero->Tier == Tier::Legend ? GetSkillData(characterType, activeSkillStep) : nullptr;
}

void Table_Skill::Initialize() {
  Table::Initialize();
  skills_.clear();
  for (const ::SkillData& row : SkillData)
    if (!skills_[row.CharacterType].TryAdd(row.Step, &row))
      DebugErrorLog(fmt::format("Table Skill Error : {}", Name(row.CharacterType)));
  IndexRows(
      passiveSkills_, PassiveSkillData, [](auto& row) { return row.GetPassiveSkillType(); },
      [&](auto& row) { DebugErrorLog(fmt::format("Table Skill Error : {} is repeated", row.SkillName)); });
  // The keys are views into the ID texts of the rows, so these texts must stay unchanged as long
  // as the map is used.
  IndexRows(hiddenBoxes_, HiddenBox, &HiddenBoxData::ID,
            [&](auto& row) { DebugErrorLog(fmt::format("Table Skill Error : box {} is repeated", row.ID)); });
}
