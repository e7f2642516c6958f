#include "playerdata/owned/mail_data.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <set>
#include <utility>

#include "foundation/runtime/time_manager.h"
#include "foundation/values/lists.h"
#include "playerdata/saving/player_changes.h"
#include "tables/game_config_manager.h"

namespace {
constexpr int day = TimeManager::Day;
constexpr int maxMailDays = 28, energyDaysKept = 14;
constexpr size_t maxExpiredMails = 50, maxDailyMails = 60;

int Now() { return TimeManager::GetCurrentTime(false); }

// The game clock counts local time, mails end by UTC.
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
  // They are for those who played before the update.
  for (const UpdateMailRewardInfo& mail : config.UpdateMailRewards)
    if (mail.UpdateNo > 0) AddNew(UpdateMailList, mail.UpdateNo);
  Save(false);
}

void UserMailData::AfterLoad() {
  RefreshReceivedRewardMailInfoList();
  AddDailyEnergyMails();
  for (const UpdateMailRewardInfo& mail : GameConfigManager::Instance()->UpdateMailRewards)
    if (AddNew(UpdateMailList, mail.UpdateNo)) AddLocalRewardInfo(mail, Now() + maxMailDays * day);
}

// ---- mails that the game writes ----

void UserMailData::AddDailyEnergyMails() {
  const int now = Now();
  if (now == 0) return;  // the device's clock is not set
  if (LastRewardMailTime == 0) SetLastRewardMailTime(now);
  if (LastRewardMailTime > now + day) TakeBackDailyMails();
  const int last = std::max(LastRewardMailTime, now - energyDaysKept * day);  // what was due before is over
  for (int d = last / day; d <= now / day; ++d) {
    std::set<int> moments;
    for (const LocalMailRewardInfo& mail : GameConfigManager::Instance()->DailyEnergyMailRewards) {
      int due = d * day + mail.Time;
      while (!moments.insert(due).second) ++due;  // they are known by it, so two of a moment come one after the other
      if (due <= last || due > now || !DailyMails.TryAdd(due, LocalRewardIndex)) continue;
      if (DailyMails.size() > maxDailyMails) DailyMails.erase(DailyMails.begin());
      AddLocalRewardInfo(mail, due + energyDaysKept * day);
      SetLastRewardMailTime(now);
    }
  }
}

// The clock ran ahead, and mails came that aren't due yet. They come again in time, but for those that were claimed.
void UserMailData::TakeBackDailyMails() {
  RefreshReceivedRewardMailInfoList();
  for (const int due : DailyMails.Keys()) {
    const auto isIt = [index = DailyMails[due]](const auto& mail) { return mail.RewardIndex == index; };
    if (due > Now() && std::erase_if(LocalRewardInfoList, isIt) > 0) DailyMails.erase(due);
  }
  LastRewardMailTime = Now();
  Save(false);
  Changed(PlayerTopic::Mail).Emit();
}

void UserMailData::RemoveDailyMailsAfter(int lastDay) {
  for (const int due : DailyMails.Keys())
    if (due / day > lastDay) DailyMails.erase(due), Save(false);
}

void UserMailData::AddLocalRewardInfo(const LocalMailRewardInfo& rewardInfo, int time) {
  if (Now() == 0) time = std::numeric_limits<int>::max() - day;  // nobody knows how long it has to stay
  LocalRewardInfoList.push_back({MailRewardType::Local, LocalRewardIndex++, rewardInfo.Title, rewardInfo.Desc,
                                 ToUtc(time), rewardInfo.RewardList});
  Save(false);
  Changed(PlayerTopic::Mail).Emit();
}

void UserMailData::RemoveLocalRewardInfo(const MailRewardInfoData& info) {
  const auto isIt = [index = info.RewardIndex](const auto& mail) { return mail.RewardIndex == index; };
  const size_t expired = std::erase_if(ExpiredRewardInfoList, isIt);  // while it was read
  if (std::erase_if(LocalRewardInfoList, isIt) + expired == 0) return;
  Save(false);
  Changed(PlayerTopic::Mail).Emit();
}

void UserMailData::RefreshReceivedRewardMailInfoList() {
  const auto isOver = [now = ToUtc(Now())](const auto& mail) { return mail.EndTime < now; };
  if (std::erase_if(ReceivedRewardInfoList, isOver)) Save(false);
  if (std::ranges::none_of(LocalRewardInfoList, isOver) && std::ranges::all_of(ExpiredRewardInfoList, isOver)) return;

  std::vector<MailRewardInfoData> mails = std::exchange(ExpiredRewardInfoList, {});
  std::ranges::move(std::exchange(LocalRewardInfoList, {}), std::back_inserter(mails));
  std::ranges::sort(mails, {}, &MailRewardInfoData::RewardIndex);
  for (MailRewardInfoData& mail : mails)
    (isOver(mail) ? ExpiredRewardInfoList : LocalRewardInfoList).push_back(std::move(mail));
  if (ExpiredRewardInfoList.size() > maxExpiredMails)
    ExpiredRewardInfoList.erase(ExpiredRewardInfoList.begin(), ExpiredRewardInfoList.end() - maxExpiredMails);
  Save(false);
  Changed(PlayerTopic::Mail).Emit();
}

void UserMailData::SetLastRewardMailTime(int time) {
  if (time <= LastRewardMailTime) return;
  LastRewardMailTime = time;
  Save(false);
}

// ---- claims ----

std::vector<MailRewardInfoData> UserMailData::ReceiveMails(const std::vector<MailRewardInfoData>& mails) {
  std::set<std::pair<MailRewardType, int>> known;
  for (const auto& [type, indexes] : ReceiveMailDictionary)
    for (const int index : indexes) known.emplace(type, index);
  std::vector<MailRewardInfoData> received;
  for (const MailRewardInfoData& mail : mails) {
    if (!known.emplace(mail.RewardType, mail.RewardIndex).second) continue;
    ReceiveMailDictionary[mail.RewardType].push_back(mail.RewardIndex);
    AddReceivedRewardMailInfo(mail);
    received.push_back(mail);
  }
  if (received.empty()) return received;
  const auto isClaimed = [&](const auto& mail) { return known.contains({MailRewardType::Local, mail.RewardIndex}); };
  std::erase_if(LocalRewardInfoList, isClaimed);
  std::erase_if(ExpiredRewardInfoList, isClaimed);  // while it was read
  Save(false);
  Changed(PlayerTopic::Mail).Emit();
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
  if (!AddNew(ReceiveMailDictionary[type], index)) return false;
  Save(false);
  Changed(PlayerTopic::Mail).Emit();
  return true;
}
bool UserMailData::IsReceivedMail(MailRewardType type, int index) const {
  return Contains(ReceiveMailDictionary[type], index);
}
