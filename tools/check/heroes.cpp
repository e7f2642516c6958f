#include "engine/base/data.h"
#include "foundation/values/lists.h"
#include "tables/character.h"
#include "tables/profile.h"
#include "tables/skill.h"
#include "tools/check/abilities.h"
#include "tools/check/places.h"
#include "tools/check/tables.h"

void TableCheck::Heroes() {
  const Table_Character& heroes = *Table_Character::Instance();
  const Table_Skill& skills = *Table_Skill::Instance();
  const std::vector<std::string> pictures = Table_Profile::Instance()->GetProfileIdList();
  int index = 0;
  for (const CharacterData& hero : heroes.CharacterData) {
    const int row = index++;
    if (hero.AttackDelay <= 0) Complain("Table_Character", "CharacterData", row, "never attacks");
    if (hero.Damage <= 0) Complain("Table_Character", "CharacterData", row, "does no damage");
    if (hero.Type == AttributeType::None) Complain("Table_Character", "CharacterData", row, "has no element");
    const auto* awakenings = heroes.GetCharacterAwakeAbilityData(hero.CharacterType);
    if (const int count = awakenings ? int(awakenings->size()) : 0; count != heroes.GetMaxAwakeLevel(hero.Tier))
      Complain("Table_Character", "CharacterData", row, "{} has {} awakenings in CharacterAwakeAbilityData, not {}",
               Name(hero.CharacterType), count, heroes.GetMaxAwakeLevel(hero.Tier));
    if (const std::string id = fmt::format("Hero_{}", int(hero.CharacterType)); !Contains(pictures, id))
      Complain("Table_Character", "CharacterData", row, "{} has no row {} in Table_Profile", Name(hero.CharacterType),
               id);
    const bool isLegend = hero.Tier == Tier::Legend;
    if (!isLegend && skills.GetSkillData(hero.CharacterType, finisherStep))
      Complain("Table_Character", "CharacterData", row, "has a finisher, which only legends have");
    for (int step = 1; step <= (isLegend ? finisherStep : finisherStep - 1); ++step) {
      const SkillData* skill = skills.GetSkillData(hero.CharacterType, step);
      if (!skill) {
        Complain("Table_Character", "CharacterData", row, "has no skill {}", step);
        continue;
      }
      if (step == 1 || step == finisherStep) continue;
      float shorter = 0;
      if (awakenings)
        for (const auto& [level, ability] : *awakenings)
          if (ability->Type == UpgradeAbilityType::Skill_CoolTime && int(ability->Value01) == step)
            shorter += ability->Value02;
      if (skill->CoolTime <= shorter)
        Complain("Table_Character", "CharacterData", row, "casts skill {} without a pause", step);
    }
  }
  EachRow("Table_Character", "CharacterAwakeAbilityData", heroes.CharacterAwakeAbilityData,
          [](const CharacterAwakeAbilityData& awakening, const auto& say) {
            const std::string fault = WhyUseless(awakening.Type, awakening.CharacterType, int(awakening.Value01));
            if (!fault.empty()) say(fault);
            if (awakening.Value02 <= 0) say(fmt::format("\"Value02\" is missing: how much {}", Name(awakening.Type)));
          });
  for (const auto& hero : NamesOf(CharacterType{}).Entries())
    if (hero.value > 0 && !heroes.GetCharacterData(CharacterType(hero.value)))
      Complain("Table_Character", "CharacterData", "the hero {} has no row", hero.name);
  for (const Tier tier : members<Tier>) {
    if (heroes.GetCharacterList(tier).size() < 3)
      Complain("Table_Character", "CharacterData", "a board of three recruits needs three heroes of tier {}",
               Name(tier));
    if (heroes.GetMaxAwakeLevel(tier) != 4)
      Complain("Table_Character", "CharacterAwakeData",
               "{} should have four awakenings: infusion begins with the fourth", Name(tier));
    const CharacterInfusionData* infusion = heroes.GetCharacterInfusionData(tier);
    if (!infusion || infusion->GetNeedStoneCount(0) <= 0)
      Complain("Table_Character", "CharacterInfusionData", "the first infusion of {} would be free", Name(tier));
  }
  size_t ofLoading = 0;  // which the loading screen shows beside other tips
  EachNode("templates/scenes/DontDestroyScene", [&](const DataNode& node) {
    if (const DataNode* own = node.key == "UILoading_InGame" ? node.Find("pictures") : nullptr)
      ofLoading = own->Count();
  });
  EachRow("Table_Tips", "Tips", Table_Tips::Instance()->Tips, [&](const TableTipData& tip, const auto& say) {
    const bool isOfHero = tip.Type == CurrencyType::Hero;
    if (isOfHero ? !heroes.GetCharacterData(CharacterType(tip.ImgIndex)) : size_t(tip.ImgIndex) >= ofLoading)
      say(fmt::format("there is no {} {}", isOfHero ? "hero" : "picture", tip.ImgIndex));
  });
  for (const auto& entry : NamesOf(PassiveSkillType{}).Entries())
    if (entry.value >= 0 && !skills.GetPassiveSkillData(PassiveSkillType(entry.value)))
      Complain("Table_Skill", "PassiveSkillData", "{} is missing", entry.name);
}
