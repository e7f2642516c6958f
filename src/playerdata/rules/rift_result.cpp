/*
 * Closes one week of the rift: it collects the rewards for the player's rank, grants or mails
 * them, and then resets the week. The result is filled from the rift data before the reset, so it
 * can still be shown afterwards. The save and the upload come last, so they contain the rewards
 * and the new week together.
 */
#include "playerdata/rules/rift_result.h"

#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/dungeon.h"
#include "tables/language.h"

namespace {
void SendRiftRewardMail(const RewardLists& rewards, int weekNo, int rank) {
  LocalMailRewardInfo mail{
      .Title = Translate("Mail_Title_RiftReward_01"),
      .Desc = FormatText(Translate("Mail_Desc_RiftReward_01"), Translate("Title_Dungeon_Rift"), weekNo, rank)};
  // Each amount becomes its own mail entry, so a type with two amounts appears twice.
  for (const auto& [type, amountsOrIDs] : rewards)
    for (const BigInteger& amountOrID : amountsOrIDs)
      mail.RewardList.push_back({.RewardNo = int(type), .RewardAmount = amountOrID.ToInt()});
  constexpr int mailLifetimeDays = 14;
  const int localEndTime = TimeManager::GetCurrentTime(inLocalTime) + mailLifetimeDays * TimeManager::Day;
  UserDataManager::UserMailData.AddLocalRewardInfo(mail, localEndTime);
}
}  // namespace

RiftResult RiftResult::Claim(int weekNo, int rank, const BigInteger& score, int nextWeekNo, bool isSentByMail) {
  UserRiftData& rift = UserDataManager::UserRiftData;
  RiftResult result{.weekNo = weekNo, .level = rift.RiftLevel, .rank = rank, .score = score};
  // The rank is stored before the profile check, so that the check can take it into account.
  rift.SetTopRiftRank(rank);
  result.rewards = UserDataManager::UserProfileData.CheckProfileReward(ProfileConditionType::Rift);
  if (const TableDungeonData_RiftRankReward* rankReward = Table_Dungeon::Instance()->GetRiftRankReward(rank)) {
    // Appends to the lists, so rewards from the profile check with the same type are kept.
    for (const auto& [type, amount] : rankReward->RewardDictionary) result.rewards[type].push_back(amount);
    if (isSentByMail) SendRiftRewardMail(result.rewards, weekNo, rank);
  }
  if (!isSentByMail)
    result.flyingRewards = UserResourceManager::OnReward(result.rewards, "R_Rift_" + std::to_string(weekNo));
  rift.RemovePendingClaim(weekNo);
  rift.ResetWeekInfo(nextWeekNo);
  rift.Save(atOnce);
  UploadSaveAtOnce();
  return result;
}
