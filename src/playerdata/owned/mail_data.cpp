/*
 * Creates the mails that the game writes itself, moves them between the mailbox and the list of
 * expired mails, and records claims. AfterLoad first sorts out expired mails, then adds the daily
 * and update mails that are now due. A new mail takes the next LocalRewardIndex, and this number
 * links its entries in DailyMails, the mail lists and ReceiveMailDictionary. Mails are scheduled
 * in local time, but their stored EndTime is in UTC.
 */
#include "playerdata/owned/mail_data.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <set>
#include <utility>

#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "playerdata/saving/player_signals.h"
#include "tables/game_config_manager.h"

namespace {
constexpr int secondsPerDay = TimeManager::Day;
constexpr int mailLifetimeDays = 28, energyMailLifetimeDays = 14;
constexpr size_t maxExpiredMails = 50, maxRememberedDailyMails = 60;

int LocalNow() { return TimeManager::GetCurrentTime(inLocalTime); }

// Converts a local time to a date in UTC.
DateTime ToUtcDateTime(int localTime) {
  const int utcNow = TimeManager::GetCurrentTime(inUtc);
  // The difference between the two clocks is the zone offset. Two hours ahead of UTC, utcNow -
  // LocalNow() is -7200, so local 10:00 becomes 08:00.
  const int utcTime = localTime + utcNow - LocalNow();
  DateTime date = TimeManager::GetTimeToDateTime(utcTime);
  date.isUtc = true;
  return date;
}
}  // namespace

void UserMailData::Initialize() {
  const GameConfigManager& config = *GameConfigManager::Instance();
  AddLocalRewardInfo(config.InstallMailReward, LocalNow() + mailLifetimeDays * secondsPerDay);
  LastRewardMailTime = LocalNow();
  // A new player gets no mails about earlier updates. So marks these mails as done.
  for (const UpdateMailRewardInfo& mail : config.UpdateMailRewards)
    if (mail.UpdateNo > 0) AddIfMissing(UpdateMailList, mail.UpdateNo);
  Save(soon);
}

// An UpdateNo stays in UpdateMailList after its mail was claimed or has expired, so the mail is
// created only once. Initialize marks only positive numbers; mails with UpdateNo 0 or lower are
// still created here.
void UserMailData::AfterLoad() {
  RefreshReceivedRewardMailInfoList();
  AddDailyEnergyMails();
  for (const UpdateMailRewardInfo& mail : GameConfigManager::Instance()->UpdateMailRewards)
    if (AddIfMissing(UpdateMailList, mail.UpdateNo))
      AddLocalRewardInfo(mail, LocalNow() + mailLifetimeDays * secondsPerDay);
}

// ---- mails that the game writes ----

void UserMailData::AddDailyEnergyMails() {
  const int now = LocalNow();
  if (now == 0) return;  // the device's clock is not set
  if (LastRewardMailTime == 0) SetLastRewardMailTime(now);
  // A lead of up to one day may come from a change of time zone. In that case, no mail is due
  // until the clock has passed LastRewardMailTime.
  const bool wasClockAhead = LastRewardMailTime > now + secondsPerDay;
  if (wasClockAhead) RemoveFutureDailyMails();
  const int oldestValidTime = now - energyMailLifetimeDays * secondsPerDay;  // older mails have already expired
  const int lastCheckTime = std::max(LastRewardMailTime, oldestValidTime);
  // Starts with the day of the last check, because some of its mails may have become due later
  // that day. With mails at 08:00 and 18:00, a last check on day 10 at 12:00 and now day 12 at
  // 09:00, this creates four mails: one for day 10, two for day 11 and one for day 12.
  for (int dueDay = lastCheckTime / secondsPerDay; dueDay <= now / secondsPerDay; ++dueDay) {
    std::set<int> usedDueTimes;
    for (const LocalMailRewardInfo& mail : GameConfigManager::Instance()->DailyEnergyMailRewards) {
      int dueTime = dueDay * secondsPerDay + mail.Time;
      // DailyMails can't store two mails with the same time. So the second mail is due one second later.
      while (!usedDueTimes.insert(dueTime).second) ++dueTime;
      const bool isDue = dueTime > lastCheckTime && dueTime <= now;
      // A known due time means that this mail was created before, for example before the clock was
      // set back. The stored LocalRewardIndex is the one that AddLocalRewardInfo uses next, so no
      // other mail may be added in between.
      if (!isDue || !DailyMails.TryAdd(dueTime, LocalRewardIndex)) continue;
      if (DailyMails.size() > maxRememberedDailyMails) DailyMails.erase(DailyMails.begin());
      AddLocalRewardInfo(mail, dueTime + energyMailLifetimeDays * secondsPerDay);
      // The loop continues with the old lastCheckTime, so the other mails that are due now aren't
      // lost.
      SetLastRewardMailTime(now);
    }
  }
}

// Removes unclaimed daily mails that the game created too early, because the clock was wrong.
void UserMailData::RemoveFutureDailyMails() {
  // Mails that had expired under the wrong clock return to LocalRewardInfoList here. Otherwise the
  // search below would miss them.
  RefreshReceivedRewardMailInfoList();
  for (const int dueTime : DailyMails.Keys()) {
    if (dueTime <= LocalNow()) continue;
    const auto isThisMail = [rewardIndex = DailyMails[dueTime]](const auto& mail) {
      return mail.RewardIndex == rewardIndex;
    };
    const bool wasUnclaimed = std::erase_if(LocalRewardInfoList, isThisMail) > 0;
    // A claimed mail keeps its entry in DailyMails. So it isn't created a second time when its day
    // really comes.
    if (wasUnclaimed) DailyMails.erase(dueTime);
  }
  // Set directly, because SetLastRewardMailTime ignores times that are earlier than the stored
  // one.
  LastRewardMailTime = LocalNow();
  Save(soon);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

void UserMailData::RemoveDailyMailsAfter(int lastDay) {
  for (const int dueTime : DailyMails.Keys())
    if (dueTime / secondsPerDay > lastDay) DailyMails.erase(dueTime), Save(soon);
}

void UserMailData::AddLocalRewardInfo(const LocalMailRewardInfo& mail, int localEndTime) {
  const bool isClockSet = LocalNow() != 0;
  // Without a clock, callers count from 0. Their end time, such as 0 + 28 days, would be long past
  // once the clock is set.
  if (!isClockSet) localEndTime = std::numeric_limits<int>::max() - secondsPerDay;  // the mail must not expire
  LocalRewardInfoList.push_back(
      {MailRewardType::Local, LocalRewardIndex++, mail.Title, mail.Desc, ToUtcDateTime(localEndTime), mail.RewardList});
  Save(soon);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

void UserMailData::RemoveLocalRewardInfo(const MailRewardInfoData& mail) {
  const auto hasSameIndex = [rewardIndex = mail.RewardIndex](const auto& other) {
    return other.RewardIndex == rewardIndex;
  };
  size_t removedCount = std::erase_if(LocalRewardInfoList, hasSameIndex);
  removedCount += std::erase_if(ExpiredRewardInfoList, hasSameIndex);  // the mail may expire while the player reads it
  if (removedCount == 0) return;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

void UserMailData::RefreshReceivedRewardMailInfoList() {
  const auto hasExpired = [now = ToUtcDateTime(LocalNow())](const auto& mail) { return mail.EndTime < now; };
  if (std::erase_if(ReceivedRewardInfoList, hasExpired)) Save(soon);
  const bool areListsUpToDate =
      std::ranges::none_of(LocalRewardInfoList, hasExpired) && std::ranges::all_of(ExpiredRewardInfoList, hasExpired);
  if (areListsUpToDate) return;

  // Merges both lists, sorts the mails by RewardIndex, which is the order of their creation, and
  // splits them again. So returning mails get their old place in the mailbox.
  std::vector<MailRewardInfoData> allMails = std::exchange(ExpiredRewardInfoList, {});
  std::ranges::move(std::exchange(LocalRewardInfoList, {}), std::back_inserter(allMails));
  std::ranges::sort(allMails, {}, &MailRewardInfoData::RewardIndex);
  for (MailRewardInfoData& mail : allMails)
    (hasExpired(mail) ? ExpiredRewardInfoList : LocalRewardInfoList).push_back(std::move(mail));
  // Drops the mails with the lowest RewardIndex: of 53 expired mails, the first 3. These can't
  // return to the mailbox.
  if (ExpiredRewardInfoList.size() > maxExpiredMails)
    ExpiredRewardInfoList.erase(ExpiredRewardInfoList.begin(), ExpiredRewardInfoList.end() - maxExpiredMails);
  Save(soon);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

void UserMailData::SetLastRewardMailTime(int localTime) {
  if (localTime <= LastRewardMailTime) return;
  LastRewardMailTime = localTime;
  Save(soon);
}

// ---- claims ----

std::vector<MailRewardInfoData> UserMailData::MarkMailsAsClaimed(const std::vector<MailRewardInfoData>& mails) {
  // Holds the earlier claims, and then also the new ones, so a mail that is twice in `mails` is
  // returned only once.
  std::set<std::pair<MailRewardType, int>> claimedMails;
  for (const auto& [type, rewardIndexes] : ReceiveMailDictionary)
    for (const int rewardIndex : rewardIndexes) claimedMails.emplace(type, rewardIndex);
  std::vector<MailRewardInfoData> newlyClaimedMails;
  for (const MailRewardInfoData& mail : mails) {
    const bool isNewlyClaimed = claimedMails.emplace(mail.RewardType, mail.RewardIndex).second;
    if (!isNewlyClaimed) continue;
    ReceiveMailDictionary[mail.RewardType].push_back(mail.RewardIndex);
    AddReceivedRewardMailInfo(mail);
    newlyClaimedMails.push_back(mail);
  }
  if (newlyClaimedMails.empty()) return {};
  const auto isClaimedLocalMail = [&](const auto& mail) {
    // Checks all claims, so this also removes local mails that AddReceivedRewardMail has marked,
    // as that method leaves the lists alone. The type must be Local, because a mail of another
    // type may have the same index.
    return claimedMails.contains({MailRewardType::Local, mail.RewardIndex});
  };
  std::erase_if(LocalRewardInfoList, isClaimedLocalMail);
  std::erase_if(ExpiredRewardInfoList, isClaimedLocalMail);  // a mail may expire while the player reads it
  Save(soon);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
  return newlyClaimedMails;
}
void UserMailData::AddReceivedRewardMailInfo(const MailRewardInfoData& mail) {
  const DateTime endTime = ToUtcDateTime(LocalNow() + secondsPerDay);
  ReceivedRewardInfoList.push_back({mail.RewardType, mail.RewardIndex, mail.Title, mail.Desc, endTime});
  Save(soon);
}
const ReceivedServerRewardInfo* UserMailData::GetReceivedRewardMailInfo(MailRewardType type, int rewardIndex) const {
  const auto found = std::ranges::find_if(ReceivedRewardInfoList, [&](const auto& mail) {
    return mail.RewardType == type && mail.RewardIndex == rewardIndex;
  });
  // The pointer refers into the vector, so it is valid only until a claimed mail is added or
  // removed.
  return found == ReceivedRewardInfoList.end() ? nullptr : &*found;
}

bool UserMailData::AddReceivedRewardMail(MailRewardType type, int rewardIndex) {
  if (!AddIfMissing(ReceiveMailDictionary[type], rewardIndex)) return false;
  Save(soon);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
  return true;
}
bool UserMailData::IsReceivedMail(MailRewardType type, int rewardIndex) const {
  return Contains(ReceiveMailDictionary[type], rewardIndex);
}
