/*
 * Fills the panel in sections that can be updated separately. Set stores the hero, applies the
 * skin of his tier and then fills all sections. SetTop and SetBot depend on the hero's levels, so
 * a popup can call just these two after an upgrade. SetMiddle and SetActiveSkill depend only on
 * the hero and the chosen skill. The two free functions work without a panel, so that upgrade
 * popups can show the same texts and ability rows.
 */
#include "ui/screens/heroes/hero_panel.h"

#include <fmt/format.h>

#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "tables/ability_text.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/skill.h"
#include "ui/kit/cards/hero_figure.h"
#include "ui/kit/cards/tier_skin.h"

COMPONENT(UIPopup_HeroInfo_Item)

std::string MakeSupportText(const CharacterData& heroData, int level) {
  // The integer division drops the last digit: level 7 gives 10, and level 10 already gives 20.
  const int nextLevel = (level / 10 + 1) * 10;
  return FormatText(Translate("Desc_Cheer"), nextLevel, Function::FormatNumber(heroData.GetSupporting(nextLevel)));
}

UIAbilityRow* ShowAwakeAbilitiesAndGetNewRow(const Widgets<UIAbilityRow>& abilityRows, const HeroLevels& levels,
                                             int newAwakeningNo) {
  UIAbilityRow* newAbilityRow = nullptr;
  size_t usedRowCount = 0;
  const auto* abilities = Table_Character::Instance()->GetCharacterAwakeAbilityData(levels.hero);
  // Stands in for a missing ability table, so that the loop runs zero times and the code after it
  // hides all rows.
  static const RowMap<int, CharacterAwakeAbilityData> noAbilities;
  for (const auto& [awakeningNo, ability] : abilities ? *abilities : noAbilities) {
    // Rows are used in the order of the map, without gaps. The layout needs at least as many rows
    // as a hero has abilities.
    UIAbilityRow& abilityRow = abilityRows[usedRowCount++];
    // The test for the new ability has to come first, because an awakening that was just gained
    // also passes the second test. With awakening 3 and newAwakeningNo 3, ability 3 is marked as
    // new, ability 2 as open and ability 4 as locked.
    abilityRow.Show(awakeningNo,
                    Function::GetCharacterAwakeLanguage(ability->Type, ability->Value02, Name(levels.hero),
                                                        fmt::format("{}", ability->Value01)),
                    awakeningNo == newAwakeningNo     ? AbilityState::New
                    : levels.awakening >= awakeningNo ? AbilityState::Open
                                                      : AbilityState::Locked);
    if (awakeningNo == newAwakeningNo) newAbilityRow = &abilityRow;
  }
  // The remaining rows may still show abilities of a previous hero who had more of them.
  for (size_t i = usedRowCount; i < abilityRows.size(); ++i) abilityRows[i].Owner().SetActive(false);
  return newAbilityRow;
}

void UIPopup_HeroInfo_Item::Set(const HeroLevels& levels) {
  // Must come first: SetTop, SetMiddle and SetActiveSkill look up the hero by this field.
  CharacterType = levels.hero;
  if (const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(CharacterType))
    ApplyTierSkins(Owner(), heroData->Tier);
  SetTop(levels);
  SetBot(levels);
  constexpr int firstSkillNo = 1;
  SetMiddle(firstSkillNo);
  SetActiveSkill();
}

void UIPopup_HeroInfo_Item::SetTop(const HeroLevels& levels) {
  const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(CharacterType);
  if (!heroData) return;
  ShowHero(*ldImage, CharacterType, HeroCrop::Whole);
  Box& pictureBox = ldImage->GetBox();
  pictureBox.SetPosition({heroData->LD_PosX, heroData->LD_PosY});
  // A width of 0 in the table keeps the present size of the box.
  if (heroData->LD_Width > 0) pictureBox.SetSize({heroData->LD_Width, heroData->LD_Height});
  txt_Title->SetText(heroData->Name());
  txt_Desc->SetText(heroData->Desc());
  txt_Cheer->SetText(MakeSupportText(*heroData, levels.level));
  txt_Tier->SetText(Function::GetTierLanguage(heroData->Tier));
  img_Type->SetPicture(SpriteManager::GetTypeSprite(heroData->Type));
  txt_Type->SetText(Function::GetTypeLanguage(heroData->Type));
  // Goes 40% of the way to white: a channel of 0.5 becomes 0.5 + 0.4 * (1 - 0.5) = 0.7.
  const Color white;
  // The colour is lighter, because the background is dark.
  txt_Type->tint = Lerp(SpriteManager::GetTypeColor(heroData->Type), white, 0.4f);
  txt_Level->SetText(
      fmt::format("<size=36>{}</size> {}/{}", Translate("Label_Level"), levels.level, levels.GetMaxLevel()));
  // With awakening 2, the stars at index 0 and 1 are lit and the others are off.
  for (size_t i = 0; i < go_AwakeStarObjects.size(); ++i)
    go_AwakeStarObjects[i].SetPicture(int(i) < levels.awakening ? "ui/star" : "ui/star-off");

  // The next value appears only if the player owns the hero, can still raise his level and would
  // change the value by it.
  const auto showRating = [&](Label& valueText, Object& nextObject, Label& nextText, float value, float nextValue) {
    valueText.SetText(Function::FormatNumber(value));
    nextText.SetText(Function::FormatNumber(nextValue));
    const bool canUpgrade = levels.level > 0 && !levels.IsMaxLevel();
    nextObject.SetActive(canUpgrade && nextValue != value);
  };
  // Only the level differs between the two calls, so the player sees what one level adds at his
  // present infusion and awakening. At the maximum level the second value is still calculated, but
  // showRating hides it.
  showRating(*txt_CurrentPowerRating, *go_PowerRating, *txt_NextPowerRating,
             heroData->GetRating(levels.level, levels.infusion, levels.awakening),
             heroData->GetRating(levels.level + 1, levels.infusion, levels.awakening));
  showRating(*txt_CurrentSupportRating, *go_SupportRating, *txt_NextSupportRating,
             heroData->GetSupporting(levels.level), heroData->GetSupporting(levels.level + 1));
}

// Also handles the taps on the skill pictures. A skill without table data gets empty texts, so the
// texts of the previous skill don't stay.
void UIPopup_HeroInfo_Item::SetMiddle(int skillNo) {
  const SkillData* skill = Table_Skill::Instance()->GetSkillData(CharacterType, skillNo);
  txt_SkillName->SetText(skill ? skill->Name() : "");
  txt_SkillDesc->SetText(skill ? skill->Desc() : "");
  go_UnlockSkillDesc->SetActive(skillNo > 1);
  for (size_t i = 0; i < img_Character.size(); ++i) {
    // Skill numbers start at 1: skill 2 selects index 1. The lists of pictures and of both markers
    // share this index, so the layout needs a marker of each kind for every picture.
    const bool isSelected = int(i) == skillNo - 1;
    img_Character[i].SetPicture(SpriteManager::GetCharacterSprite(CharacterType, int(i) + 1) + "#portrait");
    go_Selecteds[i].SetActive(isSelected);
    go_Unselecteds[i].SetActive(!isSelected);
  }
}

void UIPopup_HeroInfo_Item::SetActiveSkill() {
  const SkillData* activeSkill = Table_Skill::Instance()->GetActiveSkill(CharacterType);
  go_ActiveSkill->SetActive(activeSkill);
  if (!activeSkill) return;
  // The name contains the number of the hero: hero 12 uses "12_Active".
  img_ActiveSkill->SetPicture(SpriteManager::GetSkillSprite(fmt::format("{}_Active", int(CharacterType))));
  txt_ActiveSkillName->SetText(activeSkill->Name());
  txt_ActiveSkillDesc->SetText(activeSkill->Desc());
}
