#include "ui/screens/battle/stage_pause.h"

#include "battle/board/board.h"
#include "battle/board/player_skills.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/skill.h"
#include "tables/stage.h"
#include "ui/screens/battle/warning_exit.h"

COMPONENT(UIPopup_StagePause_Item_SkillHero)
POPUP(UIPopup_StagePause)

// ---- a hero or a skill ----

void UIPopup_StagePause_Item_SkillHero::Set(CharacterType type, int level) {
  Show("ui/tile-hero", SpriteManager::GetCharacterSprite(type, level) + "#portrait", level);
}
void UIPopup_StagePause_Item_SkillHero::Set(PassiveSkillType type, int level) {
  const bool isMaxLevel = level >= Table_Skill::Instance()->GetPassSkillMaxLv(type);
  Show(isMaxLevel ? "ui/tile-ult" : "ui/tile-skill", SpriteManager::GetSkillSprite(type), isMaxLevel ? -1 : level);
}

void UIPopup_StagePause_Item_SkillHero::Show(std::string_view background, const std::string& icon, int stars) {
  img_BG->SetPicture(background);
  img_Icon->SetPicture(icon);
  img_UltStar->SetActive(stars < 0);
  for (size_t i = 0; i < img_Stars.size(); ++i) {
    img_Stars[i].Owner().SetActive(stars >= 0);
    img_Stars[i].SetPicture(int(i) < stars ? "ui/star" : "ui/star-off");
  }
}

// ---- the popup ----

// Shows the list, or hides it together with its title if it is empty.
static void ShowList(List& list, size_t count, List::Fill fill) {
  list.Owner().Parent()->SetActive(count > 0);
  list.Show(int(count), std::move(fill));
}

void UIPopup_StagePause::OnEnter() {
  const InGameStage& stage = *InGameStage::Instance();
  txt_Stage->SetText(stage.IsNormal() || !stage.Info ? GetBattleName() : stage.Info->Name() + " " + GetBattleName());
  ShowHeroes();
  ShowSkills();
  const std::vector<UICurrencyItemData> rewards = GetBattleRewards();
  ShowList(*ingredientInfiniteScroll, rewards.size(), [rewards](Object& row, int index) {
    const UICurrencyItemData& reward = rewards[size_t(index)];
    row.Get<UIPopup_GameResult_Item>()->SetCurrency(reward);
    // The amount is always 1, and the level is shown instead.
    if (reward.CurrencyType == CurrencyType::RiftStone) row.Find("txt_Currency")->SetActive(false);
  });
  itemDamageMeter->Set(true);
}

void UIPopup_StagePause::ShowHeroes() {
  std::vector<std::pair<CharacterType, int>> heroes;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    for (int step = 1; step <= maxStep; ++step)
      heroes.insert(heroes.end(), size_t(InGameStage::Instance()->Board->GetCharacterCount(hero, step)), {hero, step});
  ShowList(*heroInfiniteScroll, heroes.size(), [heroes](Object& row, int index) {
    const auto& [hero, step] = heroes[size_t(index)];
    row.Get<UIPopup_StagePause_Item_SkillHero>()->Set(hero, step);
  });
}

void UIPopup_StagePause::ShowSkills() {
  std::vector<std::pair<PassiveSkillType, int>> skills;
  for (const auto& [skill, level] : InGameStage::Instance()->Skill->GetPassiveSkillTypeDictionary())
    if (level > 0) skills.emplace_back(skill, level);
  ShowList(*skillInfiniteScroll, skills.size(), [skills](Object& row, int index) {
    const auto& [skill, level] = skills[size_t(index)];
    row.Get<UIPopup_StagePause_Item_SkillHero>()->Set(skill, level);
  });
}

void UIPopup_StagePause::OnClick_Exit() {
  UIPopup_WarningExit::Open();
  Close();
}
