/*
 * Fills the pause popup once, when it opens: the battle's name, one tile per hero on the board,
 * one per passive skill above level 0, the rewards and the damage meter. OnEnter and its helpers
 * collect each list's data in a vector and give it to ShowList with a function that fills a single
 * row. Hero rows and skill rows both end in the same Show call, which sets background, icon and
 * stars. Leaving the battle goes through a second popup that asks for confirmation.
 */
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

void UIPopup_StagePause_Item_SkillHero::Set(CharacterType type, int mergeStep) {
  Show("ui/tile-hero", SpriteManager::GetCharacterSprite(type, mergeStep) + "#portrait", mergeStep);
}
void UIPopup_StagePause_Item_SkillHero::Set(PassiveSkillType type, int level) {
  // At the highest level or above, Show doesn't get the level itself but the marker -1, which
  // replaces the row of small stars with the large one.
  const bool isMaxLevel = level >= Table_Skill::Instance()->GetPassSkillMaxLv(type);
  const std::string icon = SpriteManager::GetSkillSprite(type);
  if (isMaxLevel)
    Show("ui/tile-ult", icon, largeStarForMaxLevel);
  else
    Show("ui/tile-skill", icon, level);
}

void UIPopup_StagePause_Item_SkillHero::Show(std::string_view background, const std::string& icon, int starCount) {
  img_BG->SetPicture(background);
  img_Icon->SetPicture(icon);
  const bool showsLargeStar = starCount == largeStarForMaxLevel;
  img_UltStar->SetActive(showsLargeStar);
  // With `starCount` 2 and three images, the first two get the lit star and the third gets the
  // empty one. For the marker -1, the small stars are hidden, so their pictures don't matter.
  for (size_t i = 0; i < img_Stars.size(); ++i) {
    img_Stars[i].Owner().SetActive(!showsLargeStar);
    img_Stars[i].SetPicture(int(i) < starCount ? "ui/star" : "ui/star-off");
  }
}

// ---- the popup ----

// Fills the list. If `count` is 0, hides the list and its title.
static void ShowList(List& list, size_t count, List::Fill fill) {
  list.Owner().Parent()->SetActive(count > 0);
  list.Show(int(count), std::move(fill));
}

void UIPopup_StagePause::OnEnter() {
  const InGameStage& stage = *InGameStage::Instance();
  // A normal battle gets no prefix. `Info` can be null, so it is tested before its name is read.
  const std::string dungeonName = !stage.IsNormal() && stage.Info ? stage.Info->Name() + " " : "";
  txt_Stage->SetText(dungeonName + GetBattleName());
  ShowHeroesOnBoard();
  ShowPassiveSkills();
  const std::vector<UICurrencyItemData> rewards = GetBattleRewards();
  // The function holds its own copy of `rewards`, so it can still fill rows after the local vector
  // is gone.
  ShowList(*ingredientInfiniteScroll, rewards.size(), [rewards](Object& row, int index) {
    const UICurrencyItemData& reward = rewards[size_t(index)];
    row.Get<UIPopup_GameResult_Item>()->SetCurrency(reward);
    const bool showsLevelInsteadOfAmount = reward.CurrencyType == CurrencyType::RiftStone;  // the amount is always 1
    if (showsLevelInsteadOfAmount) row.Find("txt_Currency")->SetActive(false);
  });
  itemDamageMeter->Set(withoutAnimation);
}

void UIPopup_StagePause::ShowHeroesOnBoard() {
  std::vector<std::pair<CharacterType, int>> heroes;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    for (int mergeStep = 1; mergeStep <= maxStep; ++mergeStep) {
      // Two heroes of a type at merge step 1 and one at step 3 give three entries: {hero, 1},
      // {hero, 1}, {hero, 3}. A count of 0 adds nothing.
      const int heroCount = InGameStage::Instance()->Board->GetCharacterCount(hero, mergeStep);
      heroes.insert(heroes.end(), size_t(heroCount), {hero, mergeStep});
    }
  ShowList(*heroInfiniteScroll, heroes.size(), [heroes](Object& row, int index) {
    const auto& [hero, mergeStep] = heroes[size_t(index)];
    row.Get<UIPopup_StagePause_Item_SkillHero>()->Set(hero, mergeStep);
  });
}

void UIPopup_StagePause::ShowPassiveSkills() {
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
