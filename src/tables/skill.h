// The skills of heroes, the passive skills that the player chooses during a battle, and the reward boxes on the
// battlefield.
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"
#include "tables/table.h"

#define BOX_TYPES(X) X(None, -1) X(Hero, 0) X(Passive, 1) X(Tuto, 2) X(Both, 3)
ENUM(BoxType, int, BOX_TYPES)

inline constexpr int maxStep = 3, activeSkillStep = maxStep + 1;
// Returns the name of the skill's template, such as "Knight_2", or "Rose_Active" for an active skill.
std::string GetSkillTemplateName(CharacterType hero, int step);

struct SkillData {
  ::CharacterType CharacterType{};
  int Step = 0;  // 1 to 3 for heroes on the field; 4 is the active skill of a legendary hero
  float CoolTime = 0;
  float Value01 = 0, Value02 = 0, Value03 = 0, Value04 = 0, Value05 = 0, Value06 = 0, Value07 = 0, Value08 = 0,
        Value09 = 0, Value10 = 0;
  FIELDS(CharacterType, Step, CoolTime, Value01, Value02, Value03, Value04, Value05, Value06, Value07, Value08, Value09,
         Value10)

  // Returns one of the values Value01 to Value10. Their meaning depends on the skill. Returns 0 if `index` isn't 1 to
  // 10.
  float GetValue(int index) const;
  int GetValueInt(int index) const;  // rounded to an integer; halves to the even one: 1.5 and 2.5 both give 2
  std::string Name() const;
  std::string Desc() const;
};

struct PassiveSkillData {
  std::string SkillName;  // a member of PassiveSkillType
  int Target = 0;
  float Lv01 = 0, Lv02 = 0, Lv03 = 0, Lv04 = 0;
  FIELDS(SkillName, Target, Lv01, Lv02, Lv03, Lv04)

  float GetValue(int lv) const;  // 0 if `lv` isn't 1 to 4
  float GetValue(int lv, float value) const { return GetValue(lv) * value; }
  PassiveSkillType GetPassiveSkillType() const;
};

struct HiddenBoxData {
  std::string ID;
  bool LuckyBox = false;
  std::string BoxName;
  ::BoxType BoxType{};
  float Skill_Ratio_01 = 0, Skill_Ratio_02 = 0, Skill_Ratio_03 = 0, Skill_Ratio_04 = 0, Skill_Ratio_05 = 0;
  FIELDS(ID, LuckyBox, BoxName, BoxType, Skill_Ratio_01, Skill_Ratio_02, Skill_Ratio_03, Skill_Ratio_04, Skill_Ratio_05)

  int GetCount() const;  // a random number of rewards from 1 to 5, weighted by the ratios
};

class Table_Skill : public Table<Table_Skill> {
 public:
  std::vector<::SkillData> SkillData;
  std::vector<::PassiveSkillData> PassiveSkillData;
  std::vector<HiddenBoxData> HiddenBox;
  FIELDS(SkillData, PassiveSkillData, HiddenBox)
  void Initialize() override;

  const ::SkillData* GetSkillData(CharacterType characterType, int step) const {
    return FindRow(skills_, characterType, step);
  }
  // Returns the active skill: a skill that a legendary hero can use once in a battle. Returns null for other heroes.
  const ::SkillData* GetActiveSkill(CharacterType characterType) const;
  const ::PassiveSkillData* GetPassiveSkillData(PassiveSkillType type) const { return FindRow(passiveSkills_, type); }
  int GetPassSkillMaxLv(PassiveSkillType) const { return 4; }
  const HiddenBoxData* GetHiddenBoxData(std::string_view id) const { return FindRow(hiddenBoxes_, id); }

 private:
  OrderedMap<CharacterType, RowMap<int, ::SkillData>> skills_;
  RowMap<PassiveSkillType, ::PassiveSkillData> passiveSkills_;
  RowMap<std::string_view, HiddenBoxData> hiddenBoxes_;
};
