/*
 * Compares the table of heroes with the tables of skills, profile pictures and tips, and reports
 * each gap as an error of its own instead of stopping at the first. It goes through the rows of
 * the heroes, then through their awakenings. After that it looks from the other side, starting
 * with the names of the enum and the tiers, to find what has no row at all. The tips come after
 * the loading screen's pictures are counted, because they are checked against that number.
 */
#include "engine/base/data.h"
#include "foundation/values/lists.h"
#include "tables/character.h"
#include "tables/profile.h"
#include "tables/skill.h"
#include "tools/check/abilities.h"
#include "tools/check/asset_nodes.h"
#include "tools/check/tables.h"

void TableCheck::CheckHeroes() {
  const Table_Character& heroes = *Table_Character::Instance();
  const Table_Skill& skills = *Table_Skill::Instance();
  const std::vector<std::string> pictures = Table_Profile::Instance()->GetProfileIdList();
  int index = 0;
  for (const CharacterData& hero : heroes.CharacterData) {
    // Counts from 0 and gives the reports below the position of the hero's row.
    const int row = index++;
    if (hero.AttackDelay <= 0) ReportError("Table_Character", "CharacterData", row, "never attacks");
    if (hero.Damage <= 0) ReportError("Table_Character", "CharacterData", row, "does no damage");
    if (hero.Type == AttributeType::None) ReportError("Table_Character", "CharacterData", row, "has no element");
    if (hero.Rating <= 0)
      ReportError("Table_Character", "CharacterData", row, "\"Rating\" is missing: the hero's card shows the power 0");
    if (hero.Support <= 0)
      ReportError("Table_Character", "CharacterData", row,
                  "\"Support\" is missing: owning the hero makes nobody stronger");
    const auto* awakenings = heroes.GetCharacterAwakeAbilityData(hero.CharacterType);
    // Without a list the count is 0, so a missing list is reported as soon as the tier allows any
    // awakening.
    if (const int count = awakenings ? int(awakenings->size()) : 0; count != heroes.GetMaxAwakeLevel(hero.Tier))
      ReportError("Table_Character", "CharacterData", row, "{} has {} awakenings in CharacterAwakeAbilityData, not {}",
                  Name(hero.CharacterType), count, heroes.GetMaxAwakeLevel(hero.Tier));
    // The picture's id is made from the number of the hero, not from its name: hero 7 needs the
    // row Hero_7.
    if (const std::string id = fmt::format("Hero_{}", int(hero.CharacterType)); !Contains(pictures, id))
      ReportError("Table_Character", "CharacterData", row, "{} has no row {} in Table_Profile",
                  Name(hero.CharacterType), id);
    const bool isLegend = hero.Tier == Tier::Legend;
    if (!isLegend && skills.GetSkillData(hero.CharacterType, activeSkillStep))
      ReportError("Table_Character", "CharacterData", row, "has an active skill, which only legends have");
    // Legends need every step up to activeSkillStep, the others every step before it. The test
    // above covers the opposite case, a skill that shouldn't be there.
    for (int step = 1; step <= (isLegend ? activeSkillStep : activeSkillStep - 1); ++step) {
      const SkillData* skill = skills.GetSkillData(hero.CharacterType, step);
      if (!skill) {
        ReportError("Table_Character", "CharacterData", row, "has no skill {}", step);
        // The checks below read the skill, so a missing one has to end this step here. The later
        // steps are still checked.
        continue;
      }
      if (step == 1 || step == activeSkillStep) continue;
      // Adds up all awakenings that shorten this skill, as for a hero who has every one of them.
      // Value01 says which skill is meant and Value02 by how much.
      float cooldownReduction = 0;
      if (awakenings)
        for (const auto& [level, ability] : *awakenings)
          if (ability->Type == UpgradeAbilityType::Skill_CoolTime && int(ability->Value01) == step)
            cooldownReduction += ability->Value02;
      // Nothing left counts as no cooldown: with a CoolTime of 10, reductions of 4 and 6 are
      // reported, while 4 and 5 leave 1 and pass.
      if (skill->CoolTime <= cooldownReduction)
        ReportError("Table_Character", "CharacterData", row, "casts skill {} without a cooldown", step);
    }
  }
  ForEachRow("Table_Character", "CharacterAwakeAbilityData", heroes.CharacterAwakeAbilityData,
             [](const CharacterAwakeAbilityData& awakening, const auto& reportError) {
               // An empty text means that WhyUseless has nothing to report. The amount is tested
               // separately, so one row can get two reports.
               const std::string error = WhyUseless(awakening.Type, awakening.CharacterType, int(awakening.Value01));
               if (!error.empty()) reportError(error);
               if (awakening.Value02 <= 0)
                 reportError(fmt::format("\"Value02\" is missing: the amount of {}", Name(awakening.Type)));
             });
  // The loop over the rows can't notice a hero without one, so this goes through the names of the
  // enum. Values of 0 and below are skipped.
  for (const auto& hero : NamesOf(CharacterType{}).Entries())
    if (hero.value > 0 && !heroes.GetCharacterData(CharacterType(hero.value)))
      ReportError("Table_Character", "CharacterData", "the hero {} has no row", hero.name);
  for (const Tier tier : enumValues<Tier>) {
    if (heroes.GetCharacterList(tier).size() < 3)
      ReportError("Table_Character", "CharacterData",
                  "a recruit offers three heroes, so there must be three of tier {}", Name(tier));
    if (heroes.GetMaxAwakeLevel(tier) != 4)
      ReportError("Table_Character", "CharacterAwakeData",
                  "{} should have four awakenings: infusion begins with the fourth", Name(tier));
    const CharacterInfusionData* infusion = heroes.GetCharacterInfusionData(tier);
    // The count at 0 is the price of the first infusion. A tier without infusion data gets the
    // same report.
    if (!infusion || infusion->GetNeedStoneCount(0) <= 0)
      ReportError("Table_Character", "CharacterInfusionData", "the first infusion of {} would be free", Name(tier));
  }
  size_t loadingPictureCount = 0;  // the number of pictures that the loading screen can show with a tip
  ForEachNode("templates/scenes/loading-screens", [&](const DataNode& node) {
    // Other nodes give a null pointer and leave the count alone. If no node matches, it stays 0
    // and every tip with a picture is reported.
    if (const DataNode* loadingPictures = node.key == "UILoading_InGame" ? node.Find("pictures") : nullptr)
      loadingPictureCount = loadingPictures->CountChildren();
  });
  ForEachRow("Table_Tips", "Tips", Table_Tips::Instance()->Tips, [&](const TableTipData& tip, const auto& reportError) {
    const bool isOfHero = tip.Type == CurrencyType::Hero;
    // ImgIndex is the number of a hero or the index of a picture, depending on the type of the
    // tip. Pictures count from 0: with five of them, 4 passes and 5 doesn't. The cast turns a
    // negative index into a huge one, which is reported too.
    if (isOfHero ? !heroes.GetCharacterData(CharacterType(tip.ImgIndex)) : size_t(tip.ImgIndex) >= loadingPictureCount)
      reportError(fmt::format("there is no {} {}", isOfHero ? "hero" : "picture", tip.ImgIndex));
  });
  // Unlike with the heroes, the value 0 needs a row here, and only negative values are skipped.
  for (const auto& entry : NamesOf(PassiveSkillType{}).Entries())
    if (entry.value >= 0 && !skills.GetPassiveSkillData(PassiveSkillType(entry.value)))
      ReportError("Table_Skill", "PassiveSkillData", "{} is missing", entry.name);
}
