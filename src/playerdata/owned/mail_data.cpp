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
constexpr int day = TimeManager::Day;
constexpr int maxMailDays = 28, maxEnergyMailDays = 14;
constexpr size_t maxExpiredMails = 50, maxDailyMails = 60;

int Now() { return TimeManager::GetCurrentTime(false); }

// Converts a local time of the game clock to UTC, in which the end of a mail is given.
DateTime ToUtc(int time) {
  DateTime date = TimeManager::GetTimeToDateTime(time + TimeManager::GetCurrentTime(true) - Now());
  date.isUtc = true;
  return date;
}
}  // namespace

void UserMailData::Initialize() {
  const GameConfigManager& config = *GameConfigManager::Instance();
  AddLocalRewardInfo(config.InstallMailReward, Now() + maxMailDays * day);
  LastRewardMailTime = Now();
  // Marks all update mails as received, because they are only for players who played before the update.
  for (const UpdateMailRewardInfo& mail : config.UpdateMailRewards)
    if (mail.UpdateNo > 0) AddIfMissing(UpdateMailList, mail.UpdateNo);
  Save(false);
}

void UserMailData::AfterLoad() {
  RefreshReceivedRewardMailInfoList();
  AddDailyEnergyMails();
  for (const UpdateMailRewardInfo& mail : GameConfigManager::Instance()->UpdateMailRewards)
    if (AddIfMissing(UpdateMailList, mail.UpdateNo)) AddLocalRewardInfo(mail, Now() + maxMailDays * day);
}

// ---- mails that the game writes ----

void UserMailData::AddDailyEnergyMails() {
  const int now = Now();
  if (now == 0) return;  // the device's clock is not set
  if (LastRewardMailTime == 0) SetLastRewardMailTime(now);
  if (LastRewardMailTime > now + day) RemoveEarlyDailyMails();
  const int last = std::max(LastRewardMailTime, now - maxEnergyMailDays * day);  // earlier mails have expired already
  for (int dueDay = last / day; dueDay <= now / day; ++dueDay) {
    std::set<int> dueTimes;
    for (const LocalMailRewardInfo& mail : GameConfigManager::Instance()->DailyEnergyMailRewards) {
      int due = dueDay * day + mail.Time;
      // DailyMails is keyed by the due time, so a second mail at the same time is due one second later.
      while (!dueTimes.insert(due).second) ++due;
      if (due <= last || due > now || !DailyMails.TryAdd(due, LocalRewardIndex)) continue;
      if (DailyMails.size() > maxDailyMails) DailyMails.erase(DailyMails.begin());
      AddLocalRewardInfo(mail, due + maxEnergyMailDays * day);
      SetLastRewardMailTime(now);
    }
  }
}

// Removes daily mails that aren't due yet, because they were created while the clock was ahead. They are created again
// on time, unless they were claimed.
void UserMailData::RemoveEarlyDailyMails() {
  RefreshReceivedRewardMailInfoList();
  for (const int due : DailyMails.Keys()) {
    const auto hasIndex = [index = DailyMails[due]](const auto& mail) { return mail.RewardIndex == index; };
    if (due > Now() && std::erase_if(LocalRewardInfoList, hasIndex) > 0) DailyMails.erase(due);
  }
  LastRewardMailTime = Now();
  Save(false);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

void UserMailData::RemoveDailyMailsAfter(int lastDay) {
  for (const int due : DailyMails.Keys())
    if (due / day > lastDay) DailyMails.erase(due), Save(false);
}

void UserMailData::AddLocalRewardInfo(const LocalMailRewardInfo& rewardInfo, int time) {
  if (Now() == 0) time = std::numeric_limits<int>::max() - day;  // the clock isn't set, so the mail must not expire
  LocalRewardInfoList.push_back({MailRewardType::Local, LocalRewardIndex++, rewardInfo.Title, rewardInfo.Desc,
                                 ToUtc(time), rewardInfo.RewardList});
  Save(false);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

void UserMailData::RemoveLocalRewardInfo(const MailRewardInfoData& info) {
  const auto hasIndex = [index = info.RewardIndex](const auto& mail) { return mail.RewardIndex == index; };
  // The mail may have expired while the player was reading it.
  const size_t expiredCount = std::erase_if(ExpiredRewardInfoList, hasIndex);
  if (std::erase_if(LocalRewardInfoList, hasIndex) + expiredCount == 0) return;
  Save(false);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

void UserMailData::RefreshReceivedRewardMailInfoList() {
  const auto hasExpired = [now = ToUtc(Now())](const auto& mail) { return mail.EndTime < now; };
  if (std::erase_if(ReceivedRewardInfoList, hasExpired)) Save(false);
  if (std::ranges::none_of(LocalRewardInfoList, hasExpired) && std::ranges::all_of(ExpiredRewardInfoList, hasExpired))
    return;

  std::vector<MailRewardInfoData> mails = std::exchange(ExpiredRewardInfoList, {});
  std::ranges::move(std::exchange(LocalRewardInfoList, {}), std::back_inserter(mails));
  std::ranges::sort(mails, {}, &MailRewardInfoData::RewardIndex);
  for (MailRewardInfoData& mail : mails)
    (hasExpired(mail) ? ExpiredRewardInfoList : LocalRewardInfoList).push_back(std::move(mail));
  if (ExpiredRewardInfoList.size() > maxExpiredMails)
    ExpiredRewardInfoList.erase(ExpiredRewardInfoList.begin(), ExpiredRewardInfoList.end() - maxExpiredMails);
  Save(false);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
}

void UserMailData::SetLastRewardMailTime(int time) {
  if (time <= LastRewardMailTime) return;
  LastRewardMailTime = time;
  Save(false);
}

// ---- claims ----

std::vector<MailRewardInfoData> UserMailData::ReceiveMails(const std::vector<MailRewardInfoData>& mails) {
  std::set<std::pair<MailRewardType, int>> claimedMails;
  for (const auto& [type, indexes] : ReceiveMailDictionary)
    for (const int index : indexes) claimedMails.emplace(type, index);
  std::vector<MailRewardInfoData> received;
  for (const MailRewardInfoData& mail : mails) {
    if (!claimedMails.emplace(mail.RewardType, mail.RewardIndex).second) continue;
    ReceiveMailDictionary[mail.RewardType].push_back(mail.RewardIndex);
    AddReceivedRewardMailInfo(mail);
    received.push_back(mail);
  }
  if (received.empty()) return received;
  const auto isClaimed = [&](const auto& mail) {
    return claimedMails.contains({MailRewardType::Local, mail.RewardIndex});
  };
  std::erase_if(LocalRewardInfoList, isClaimed);
  std::erase_if(ExpiredRewardInfoList, isClaimed);  // the mail may have expired while the player was reading it
  Save(false);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
  return received;
}
void UserMailData::AddReceivedRewardMailInfo(const MailRewardInfoData& info) {
  ReceivedRewardInfoList.push_back({info.RewardType, info.RewardIndex, info.Title, info.Desc, ToUtc(Now() + day)});
  Save(false);
}
const ReceivedServerRewardInfo* UserMailData::GetReceivedRewardMailInfo(MailRewardType type, int index) const {
  const auto found = std::ranges::find_if(
      ReceivedRewardInfoList, [&](const auto& mail) { return mail.RewardType == type && mail.RewardIndex == index; });
  return found == ReceivedRewardInfoList.end() ? nullptr : &*found;
}

bool UserMailData::AddReceivedRewardMail(MailRewardType type, int index) {
  if (!AddIfMissing(ReceiveMailDictionary[type], index)) return false;
  Save(false);
  PlayerDataChanged(PlayerTopic::Mail).Emit();
  return true;
}
bool UserMailData::IsReceivedMail(MailRewardType type, int index) const {
  return Contains(ReceiveMailDictionary[type], index);
}
