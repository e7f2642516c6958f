// What the player can claim. Each claim is recorded and granted in one step, so that nothing is given twice or lost,
// and then shown in a notice; `confirmed` comes when that closes, however it does. One that can't be made, or was made
// before, answers false and gives nothing.
#pragma once

#include <functional>

#include "engine/base/geometry.h"
#include "foundation/ids/event_type.h"
#include "foundation/ids/types.h"
#include "foundation/values/mail_records.h"
#include "playerdata/saving/hooks.h"

struct Claims {
  using Confirmed = std::function<void()>;

  // The present step of a line of achievements; `no` as in UserAchievementData.
  static bool CanClaimAchievement(QuestType group, int no, UserEventType type);
  static bool Achievement(QuestType group, int no, UserEventType type);
  static bool AllAchievements(QuestType group, int no, Confirmed confirmed = {});  // of these lines, in one notice

  // What a chapter gives for its share of claimed steps.
  static float ChapterProgress(int chapter);     // 0 to 1
  static void CheckChapterRewards(int chapter);  // notes those that were reached
  static bool ChapterReward(int chapter, int step, Confirmed confirmed = {});
  static bool HasChapterReward(int chapter);  // here or among its achievements

  // A daily quest gives points at once, which fly from a place on the canvas; chests wait for so many points.
  static bool DailyQuest(int questID, Vec2 from = {});
  static bool CanClaimDailyChest(int points);
  static bool DailyChest(int points);

  static bool Attendance(int day, Confirmed confirmed = {});

  // Whether this build knows all that a server sends. If not, that has to wait there until the game is updated.
  static bool SupportsAll(const std::vector<MailRewardItemInfo>& items);
  static bool CanGive(const MailRewardItemInfo& item);  // anything else must not get into a save
  static RewardLists GetMailRewards(const std::vector<MailRewardItemInfo>& items);  // what the notice shows
  // Claims one mail or several, with a single notice for all of them. Those that were claimed before are left out, and
  // so is what nobody can own. Mails of a server are claimed by NorvaneServiceInfo::ReceiveRewardMail, which calls this
  // and tells the server.
  static bool Mails(const std::vector<MailRewardInfoData>& mails, Confirmed confirmed = {});
  // One of the server's, without a mail or a notice. True if he has it now, also from before; false: it has to wait.
  static bool ClaimServerReward(int index, const MailRewardItemInfo& item);
};
