// Functions with which the player claims rewards. Each function marks a reward as claimed and grants it in one step. So
// the player can't get a reward twice, and can't lose it. Then a popup shows the reward. When the player closes the
// popup, `onConfirmed` is called. If the reward can't be claimed or was claimed before, the function returns false and
// grants nothing.
#pragma once

#include <functional>

#include "engine/base/geometry.h"
#include "foundation/ids/event_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/mail_records.h"
#include "playerdata/saving/game_callbacks.h"

struct Claims {
  using ConfirmedCallback = std::function<void()>;

  // ---- achievements: `achievementType` and `achievementNo` identify a group (see UserAchievementData) ----
  static bool CanClaimAchievement(QuestType achievementType, int achievementNo, UserEventType eventType);
  // Claims the reward for the current step of an achievement.
  static bool ClaimAchievement(QuestType achievementType, int achievementNo, UserEventType eventType);
  // Claims all achievements of this group that have reached their goals. One popup shows all rewards.
  static bool ClaimAllAchievements(QuestType achievementType, int achievementNo, ConfirmedCallback onConfirmed = {});

  // ---- rewards for the progress of a chapter ----
  static float GetChapterProgress(int chapter);  // the share of achievement steps that are claimed, 0 to 1
  static void MakeReachedChapterRewardsClaimable(int chapter);
  static bool ClaimChapterReward(int chapter, int step, ConfirmedCallback onConfirmed = {});
  // Whether the player can claim any reward or achievement of this chapter.
  static bool HasClaimableChapterReward(int chapter);

  // ---- daily rewards ----

  // Claims the points of a completed quest. The icons of the points fly from `startPosition` to the display of the
  // player's points.
  static bool ClaimDailyQuest(int questID, Vec2 startPosition = {});
  // `neededPoints` identifies the chest: it is the number of quest points that the player needs to open it.
  static bool CanClaimDailyChest(int neededPoints);
  static bool ClaimDailyChest(int neededPoints);
  static bool ClaimAttendance(int day, ConfirmedCallback onConfirmed = {});

  // ---- mails and other rewards from a server ----
  // Whether this build knows all these items. If not, the items must stay on the server until the player updates the
  // game.
  static bool SupportsAllItems(const std::vector<MailRewardItemInfo>& items);
  static bool CanGrantItem(const MailRewardItemInfo& item);
  // Returns the rewards that the reward popup shows for these items.
  static RewardLists GetMailRewards(const std::vector<MailRewardItemInfo>& items);
  // Claims mails, and shows all rewards in one popup. For mails that a server has sent, call
  // NorvaneServiceInfo::ReceiveRewardMail instead.
  static bool ClaimMails(const std::vector<MailRewardInfoData>& mails, ConfirmedCallback onConfirmed = {});
  // Grants an item that the server has sent without a mail. Returns false if this build doesn't know the item.
  static bool ClaimServerReward(int rewardIndex, const MailRewardItemInfo& item);
};
