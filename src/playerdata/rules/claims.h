// Everything that the player can claim. Each function marks a reward as claimed and grants it in one step, so that it
// can't be granted twice or lost. Then a popup shows it, and `onConfirmed` is called when the popup closes. If a reward
// can't be claimed or was claimed before, the functions return false and grant nothing.
#pragma once

#include <functional>

#include "engine/base/geometry.h"
#include "foundation/ids/event_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/mail_records.h"
#include "playerdata/saving/hooks.h"

struct Claims {
  using ConfirmedCallback = std::function<void()>;

  // The present step of an achievement. `no` has the same meaning as in UserAchievementData.
  static bool CanClaimAchievement(QuestType group, int no, UserEventType type);
  static bool ClaimAchievement(QuestType group, int no, UserEventType type);
  // Claims all steps of these achievements, and shows them in one popup.
  static bool ClaimAllAchievements(QuestType group, int no, ConfirmedCallback onConfirmed = {});

  // Rewards for the progress of a chapter, which is the ratio of its claimed steps.
  static float GetChapterProgress(int chapter);        // from 0 to 1
  static void MarkReachedChapterRewards(int chapter);  // marks the rewards that the player has reached
  static bool ClaimChapterReward(int chapter, int step, ConfirmedCallback onConfirmed = {});
  static bool HasClaimableChapterReward(int chapter);  // also true if one of the chapter's achievements can be claimed

  // A daily quest gives points at once, which fly to their counter from `from` on the canvas. A chest can be opened
  // when the player has `points` points.
  static bool ClaimDailyQuest(int questID, Vec2 from = {});
  static bool CanClaimDailyChest(int points);
  static bool ClaimDailyChest(int points);

  static bool ClaimAttendance(int day, ConfirmedCallback onConfirmed = {});

  // Whether this build supports all items that a server has sent. If not, the items must wait on the server until the
  // game is updated.
  static bool SupportsAll(const std::vector<MailRewardItemInfo>& items);
  // Whether the item can be granted. Other items must not get into a save.
  static bool CanGrantItem(const MailRewardItemInfo& item);
  static RewardLists GetMailRewards(const std::vector<MailRewardItemInfo>& items);  // the rewards that the popup shows
  // Claims one or several mails, and shows one popup for all of them. Ignores mails that were claimed before, and items
  // that can't be granted. Mails of a server are claimed by NorvaneServiceInfo::ReceiveRewardMail, which calls this
  // function and informs the server.
  static bool ClaimMails(const std::vector<MailRewardInfoData>& mails, ConfirmedCallback onConfirmed = {});
  // Claims an item that the server grants without a mail, and shows no popup. Returns true if the player has the item
  // now or got it before. If it returns false, the item must wait on the server.
  static bool ClaimServerReward(int index, const MailRewardItemInfo& item);
};
