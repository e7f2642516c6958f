/*
 * Shows the achievements of one chapter and places its reward chests along a progress gauge.
 * OnEnter stores the chapter, unlocks reached chests and fills the goal list. Refresh then draws
 * the gauge, the chests and the rows, and runs again when quests of either chapter type change.
 */
#include "ui/screens/goals/chapter_achievement.h"

#include <cmath>

#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/screens/goals/achievements.h"

POPUP(UIPopup_ChapterAchievement)

void UIPopup_ChapterAchievement::Initialize() {
  gauge->Initialize(emptyGauge, fullGauge);
  for (const QuestType type : {QuestType::Chapter, QuestType::ChapterProgress})
    Listen(QuestManager::OnQuestRefresh(type), [this] { Refresh(); });
}

void UIPopup_ChapterAchievement::OnEnter(int chapter) {
  // Set first, because Refresh and ShowChapterReward read the chapter from this member.
  Chapter = chapter;
  Diner->Show(chapter);
  txt_Title->SetText(FormatText(Translate("Desc_BranchAchivement"), chapter));
  // After an update of the game, a chest may need less progress than before. So all reached chests are unlocked here.
  Claims::MakeReachedChapterRewardsClaimable(chapter);
  ShowAchievements(*Goals, QuestType::Chapter, chapter);
  // Must follow the unlocking above, because ShowChapterReward takes isReached from the pending
  // rewards.
  Refresh();
}

void UIPopup_ChapterAchievement::Refresh() {
  const float progress = Claims::GetChapterProgress(Chapter);
  gauge->SetTarget(progress, withoutAnimation);
  // Rounded down, so 0.996 shows 99% and not a full 100% too early.
  txt_Point->SetText(FormatText("{0}%", int(std::floor(progress * 100))));
  for (size_t i = 0; i < rewards.size(); ++i) ShowChapterReward(rewards[i], int(i) + 1);
  Goals->Refresh();
}

void UIPopup_ChapterAchievement::ShowChapterReward(UIChest& chest, int rewardNo) {
  const TableChapterRewardData* chapterReward = Table_Achievement::Instance()->GetChapterRewardData(Chapter, rewardNo);
  chest.Owner().SetActive(chapterReward && !chapterReward->RewardDictionary.empty());
  // Past this line the row exists and has at least one reward, which the use of begin() needs.
  if (!chest.Owner().IsActive()) return;
  // Only the first reward is pictured. A box shows its own image and "x1" whatever it contains,
  // while chest.Show gets all the rewards.
  const auto& [type, amount] = *chapterReward->RewardDictionary.begin();
  for (Image* image : Widgets<Image>(&chest, "img_Reward"))
    image->SetPicture(chapterReward->IsBox() ? SpriteManager::GetBoxRewardImage(chapterReward->RewardImage)
                                             : GetRewardPicture(type, amount));
  chest.Owner()
      .Find<Label>("txt_Value")
      ->SetText("x" + (chapterReward->IsBox() ? "1" : GetRewardCountText(type, amount)));
  // The table holds percent, but the anchor needs a share of the gauge's length.
  const float gaugeRatio = chapterReward->Progress / 100;
  Box::Find(chest.Owner())->SetAnchor({{gaugeRatio, 1}, {gaugeRatio, 1}});

  const UserAchievementData& achievements = UserDataManager::UserAchievementData;
  const bool isReached = achievements.IsPendingChapterReward(Chapter, rewardNo);
  const bool isClaimed = achievements.IsReceivedChapterReward(Chapter, rewardNo);
  // The chapter is copied, so a later change of the member can't redirect this chest's claim to
  // another chapter.
  const auto claimReward = [chapter = Chapter, rewardNo] {
    Claims::ClaimChapterReward(chapter, rewardNo, [] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
  };
  chest.Show({.rewards = chapterReward->RewardDictionary, .isReached = isReached, .isClaimed = isClaimed}, claimReward);
}

void UIPopup_ChapterAchievement::OnClick_Currency() {
  ShowCurrencyBubble(Owner(), img_ChaterPoint->Owner(), CurrencyType::ChapterPoint);
}
