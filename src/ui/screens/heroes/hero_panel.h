// The panel with all details of one hero. Popups show it for the player's own heroes and for heroes of other players.
#pragma once

#include "playerdata/rules/hero_upgrade.h"
#include "ui/frame/ui_part.h"
#include "ui/kit/cards/ability_row.h"

struct CharacterData;

// Returns a text with the hero's support rating at the next level that is a multiple of ten.
std::string MakeSupportText(const CharacterData& heroData, int level);

// Shows the abilities that a hero gains by awakening. If awakening number `newAwakeningNo` gives an ability, marks this
// ability as new and returns its row.
UIAbilityRow* ShowAwakeAbilitiesAndGetNewRow(const Widgets<UIAbilityRow>& rows, const HeroLevels& levels,
                                             int newAwakeningNo = 0);

class UIPopup_HeroInfo_Item : public UIPart {
 public:
  void Set(const HeroLevels& levels);     // shows another hero, with its first skill selected
  void SetTop(const HeroLevels& levels);  // shows the hero's picture, level and ratings
  void SetMiddle(int skillNo);            // shows the hero's skill with this number, from 1
  void SetBot(const HeroLevels& levels) { ShowAwakeAbilitiesAndGetNewRow(abilities, levels); }

  ::CharacterType CharacterType = ::CharacterType::None;

 private:
  void SetActiveSkill();  // shows the hero's active skill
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
