/*
 * Fills one reward tile from a LevelUpDataInfo. SetItem keeps a copy of the data in a public
 * field, so that a popup can later ask a tile what it shows, and then lets the type of the reward
 * decide the background, icon, text and stars.
 */
#include "ui/screens/battle/battle_reward.h"

#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/skill.h"

COMPONENT(UIBattleReward)

std::string GetGoldText(const BigInteger& gold) {
  return FormatText("{0} {1}", Function::MoneyFormatter::GetMoneyString(gold, CurrencyType::Gold),
                    Translate("CurrencyName_Gold"));
}

// Returns the value of a skill, such as "30". Above level 1, also returns the previous value: "15 → 30".
static std::string GetSkillValueText(const LevelUpDataInfo& skill) {
  const PassiveSkillData* skillData = Table_Skill::Instance()->GetPassiveSkillData(skill.Skill);
  if (!skillData) return "0";
  const std::string value = FormatText("{0}", skillData->GetValue(skill.Level));
  // Passive_HPRecovery is treated as a skill without levels, so its text stays a single value even
  // if Level is above 1.
  const bool hasLevels = skill.Skill != PassiveSkillType::Passive_HPRecovery;
  if (!hasLevels || skill.Level <= 1) return value;
  return FormatText("{0}\u00a0→\u00a0{1}", skillData->GetValue(skill.Level - 1), value);  // \u00a0: non-breaking space
}

void UIBattleReward::SetItem(const ::LevelUpDataInfo& info) {
  LevelUpDataInfo = info;
  // A tile can be filled again with another reward. Only the skill case shows the large star, so
  // it is hidden first.
  starImage_Ult->SetActive(false);
  switch (info.Type) {
    case LevelUpDataInfoType::Gold:
      SetBackground("gold");
      iconImage->SetPicture(SpriteManager::GetSprite(CurrencyType::GoldPouch));
      descText->SetText(GetGoldText(info.Gold));
      return ShowStars(noStarRow);
    case LevelUpDataInfoType::Skill: {
      const bool isMaxLevel = info.Level >= Table_Skill::Instance()->GetPassSkillMaxLv(info.Skill);
      SetBackground(isMaxLevel ? "ult" : "skill");
      iconImage->SetPicture(SpriteManager::GetSkillSprite(info.Skill));
      descText->SetText(FormatText(Translate(Name(info.Skill)), GetSkillValueText(info)));
      starImage_Ult->SetActive(isMaxLevel);
      // At the highest level the large star replaces the row. If the highest level is 5, level 3
      // lights three small stars and level 5 hides the row.
      return ShowStars(isMaxLevel ? noStarRow : info.Level);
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

void UIBattleReward::ShowStars(int starCount) {
  for (size_t i = 0; i < starImages.size(); ++i) {
    starImages[i].Owner().SetActive(starCount != noStarRow);
    // The index is cast to int because starCount can be -1. Compared as size_t, -1 would become a
    // huge number and each star would count as lit.
    starImages[i].SetPicture(int(i) < starCount ? "ui/star" : "ui/star-off");
  }
}
