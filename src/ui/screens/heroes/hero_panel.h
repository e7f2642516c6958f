// Everything about one hero at some levels: the player's own, or those of another player's hero.
#pragma once

#include "playerdata/rules/hero_upgrade.h"
#include "ui/frame/ui_part.h"
#include "ui/kit/cards/ability_row.h"

struct CharacterData;

std::string CheerText(const CharacterData& row, int level);  // what support is for, and when it grows next

// The rows show what each awakening brings; those that the hero lacks are hidden. The ability of a `reached` one is
// new: its row, or null.
UIAbilityRow* ShowAwakeAbilities(const Widgets<UIAbilityRow>& rows, const HeroLevels& levels, int reached = 0);

class UIPopup_HeroInfo_Item : public UIPart {
 public:
  void Set(const HeroLevels& levels);  // another hero, from its first skill on
  void SetTop(const HeroLevels& levels);
  void SetMiddle(int no);  // the skill at this step
  void SetBot(const HeroLevels& levels) { ShowAwakeAbilities(abilities, levels); }

  ::CharacterType CharacterType = ::CharacterType::None;

 private:
  void SetActiveSkill();
  WIDGET(Image, ldImage)
  WIDGETS(Image, go_AwakeStarObjects)
  WIDGET(Label, txt_Level)
  WIDGET(Label, txt_Tier)
  WIDGET(Image, img_Type)
  WIDGET(Label, txt_Type)
  WIDGET(Label, txt_CurrentPowerRating)
  WIDGET(Object, go_PowerRating)
  WIDGET(Label, txt_NextPowerRating)
  WIDGET(Label, txt_CurrentSupportRating)
  WIDGET(Object, go_SupportRating)
  WIDGET(Label, txt_NextSupportRating)
  WIDGET(Label, txt_Cheer)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Desc)
  WIDGETS(Image, img_Character)
  WIDGET(Object, go_UnlockSkillDesc)
  WIDGET(Label, txt_SkillName)
  WIDGET(Label, txt_SkillDesc)
  WIDGETS(Object, go_Selecteds)
  WIDGETS(Object, go_Unselecteds)
  WIDGET(Object, go_ActiveSkill)
  WIDGET(Image, img_ActiveSkill)
  WIDGET(Label, txt_ActiveSkillName)
  WIDGET(Label, txt_ActiveSkillDesc)
  WIDGETS(UIAbilityRow, abilities)
  CLICKS(SetMiddle)
};
