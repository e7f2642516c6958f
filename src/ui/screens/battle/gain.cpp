/*
 * Turns a LevelUpDataInfo into a filled tile whose background, picture, text and stars depend on
 * the kind of reward. SetItem makes the choice, ValueText writes what a skill brings, and
 * ShowStars draws the row of stars. Each kind sets all of these anew, so a tile can be filled
 * again with another reward.
 */
#include "ui/screens/battle/gain.h"

#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/skill.h"

COMPONENT(UIBattleReward)

std::string GoldText(const BigInteger& gold) {
  return FormatText("{0} {1}", Function::MoneyFormatter::GetMoneyString(gold, CurrencyType::Gold),
                    Translate("CurrencyName_Gold"));
}

// A higher level takes the place of the one before: "15 → 30", on one line.
static std::string ValueText(const LevelUpDataInfo& skill) {
  const PassiveSkillData* row = Table_Skill::Instance()->GetPassiveSkillData(skill.Skill);
  if (!row) return "0";
  const std::string value = FormatText("{0}", row->GetValue(skill.Level));
  const bool worksOnce = skill.Skill == PassiveSkillType::Passive_HPRecovery;
  // Level 1 has no earlier value to show, and a recovery skill replaces nothing. At level 3 the
  // text holds the values of levels 2 and 3.
  return skill.Level > 1 && !worksOnce ? FormatText("{0}\u00a0→\u00a0{1}", row->GetValue(skill.Level - 1), value)
                                       : value;
}

void UIBattleReward::SetItem(const ::LevelUpDataInfo& info) {
  LevelUpDataInfo = info;
  starImage_Ult->SetActive(false);
  switch (info.Type) {
    case LevelUpDataInfoType::Gold:
      SetBackground("gold");
      iconImage->SetPicture(SpriteManager::GetSprite(CurrencyType::GoldPouch));
      descText->SetText(GoldText(info.Gold));
      return ShowStars(-1);
    case LevelUpDataInfoType::Skill: {
      // At the highest level a single special star replaces the row, so the row is hidden with -1.
      const bool isTop = info.Level >= Table_Skill::Instance()->GetPassSkillMaxLv(info.Skill);
      SetBackground(isTop ? "ult" : "skill");
      iconImage->SetPicture(SpriteManager::GetSkillSprite(info.Skill));
      descText->SetText(FormatText(Translate(Name(info.Skill)), ValueText(info)));
      starImage_Ult->SetActive(isTop);
      return ShowStars(isTop ? -1 : info.Level);
    }
    case LevelUpDataInfoType::Character: {
      SetBackground("hero");
      iconImage->SetPicture(SpriteManager::GetCharacterSprite(info.Character, info.Level));
      const CharacterData* row = Table_Character::Instance()->GetCharacterData(info.Character);
      descText->SetText(row ? row->Name() : "");
      return ShowStars(info.Level);
    }
  }
}

void UIBattleReward::ShowStars(int lit) {
  for (size_t i = 0; i < starImages.size(); ++i) {
    // 0 still shows the row, with every star dark; 2 lights the first two.
    starImages[i].Owner().SetActive(lit >= 0);
    starImages[i].SetPicture(int(i) < lit ? "ui/star" : "ui/star-off");
  }
}
