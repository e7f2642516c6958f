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
#include "ui/kit/cards/tier_look.h"

COMPONENT(UIPopup_HeroInfo_Item)

std::string CheerText(const CharacterData& row, int level) {
  const int next = (level / 10 + 1) * 10;
  return FormatText(Translate("Desc_Cheer"), next, Function::FormatNumber(row.GetSupporting(next)));
}

UIAbilityRow* ShowAwakeAbilities(const Widgets<UIAbilityRow>& rows, const HeroLevels& levels, int reached) {
  UIAbilityRow* found = nullptr;
  size_t count = 0;
  const auto* abilities = Table_Character::Instance()->GetCharacterAwakeAbilityData(levels.hero);
  static const RowMap<int, CharacterAwakeAbilityData> none;
  for (const auto& [awakening, ability] : abilities ? *abilities : none) {
    UIAbilityRow& row = rows[count++];
    row.Show(awakening,
             Function::GetCharacterAwakeLanguage(ability->Type, ability->Value02, Name(levels.hero),
                                                 fmt::format("{}", ability->Value01)),
             awakening == reached            ? AbilityState::New
             : levels.awakening >= awakening ? AbilityState::Open
                                             : AbilityState::Locked);
    if (awakening == reached) found = &row;
  }
  for (size_t i = count; i < rows.size(); ++i) rows[i].Owner().SetActive(false);
  return found;
}

void UIPopup_HeroInfo_Item::Set(const HeroLevels& levels) {
  CharacterType = levels.hero;
  if (const CharacterData* row = Table_Character::Instance()->GetCharacterData(CharacterType))
    SetTier(Owner(), row->Tier);
  SetTop(levels);
  SetBot(levels);
  SetMiddle(1);
  SetActiveSkill();
}

void UIPopup_HeroInfo_Item::SetTop(const HeroLevels& levels) {
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(CharacterType);
  if (!row) return;
  ShowHero(*ldImage, CharacterType, HeroFrame::Whole);
  Box& place = ldImage->GetBox();
  place.SetPosition({row->LD_PosX, row->LD_PosY});
  if (row->LD_Width > 0) place.SetSize({row->LD_Width, row->LD_Height});
  txt_Title->SetText(row->Name());
  txt_Desc->SetText(row->Desc());
  txt_Cheer->SetText(CheerText(*row, levels.level));
  txt_Tier->SetText(Function::GetTierLanguage(row->Tier));
  img_Type->SetPicture(SpriteManager::GetTypeSprite(row->Type));
  txt_Type->SetText(Function::GetTypeLanguage(row->Type));
  txt_Type->tint = Lerp(SpriteManager::GetTypeColor(row->Type), Color(), 0.4f);  // on a dark ground
  txt_Level->SetText(fmt::format("<size=36>{}</size> {}/{}", Translate("Label_Level"), levels.level, levels.Cap()));
  for (size_t i = 0; i < go_AwakeStarObjects.size(); ++i)
    go_AwakeStarObjects[i].SetPicture(int(i) < levels.awakening ? "ui/star" : "ui/star-off");

  const auto show = [&](Label& now, Object& change, Label& next, float value, float nextValue) {
    now.SetText(Function::FormatNumber(value));
    next.SetText(Function::FormatNumber(nextValue));
    change.SetActive(levels.level > 0 && !levels.IsAtCap() && nextValue != value);
  };
  show(*txt_CurrentPowerRating, *go_PowerRating, *txt_NextPowerRating,
       row->GetRating(levels.level, levels.infusion, levels.awakening),
       row->GetRating(levels.level + 1, levels.infusion, levels.awakening));
  show(*txt_CurrentSupportRating, *go_SupportRating, *txt_NextSupportRating, row->GetSupporting(levels.level),
       row->GetSupporting(levels.level + 1));
}

void UIPopup_HeroInfo_Item::SetMiddle(int no) {
  const SkillData* skill = Table_Skill::Instance()->GetSkillData(CharacterType, no);
  txt_SkillName->SetText(skill ? skill->Name() : "");
  txt_SkillDesc->SetText(skill ? skill->Desc() : "");
  go_UnlockSkillDesc->SetActive(no > 1);
  for (size_t i = 0; i < img_Character.size(); ++i) {
    const bool isSelected = int(i) == no - 1;
    img_Character[i].SetPicture(SpriteManager::GetCharacterSprite(CharacterType, int(i) + 1) + "#portrait");
    go_Selecteds[i].SetActive(isSelected);
    go_Unselecteds[i].SetActive(!isSelected);
  }
}

void UIPopup_HeroInfo_Item::SetActiveSkill() {
  const SkillData* skill = Table_Skill::Instance()->GetFinisher(CharacterType);
  go_ActiveSkill->SetActive(skill);
  if (!skill) return;
  img_ActiveSkill->SetPicture(SpriteManager::GetSkillSprite(fmt::format("{}_Active", int(CharacterType))));
  txt_ActiveSkillName->SetText(skill->Name());
  txt_ActiveSkillDesc->SetText(skill->Desc());
}
