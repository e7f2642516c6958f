#include "ui/screens/dungeons/rank_row.h"

#include <algorithm>

#include "foundation/runtime/localize_manager.h"
#include "foundation/values/money.h"
#include "foundation/values/player_names.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "net/norvane_service.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/player_profile.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/profile/profile.h"

COMPONENT(UIRankRow)

namespace {
std::string FormatOrDash(int number) { return number < 1 ? "-" : std::to_string(number); }
bool IsPlayer(const UserRankInfo& info) { return info.userID == NorvaneService::GetUserIndex(); }

std::string GetScoreText(RankBoard board, const UserRankInfo& info) {
  constexpr int maxFloors = 999;
  if (board == RankBoard::Tower) {
    const int clearedFloors = IsPlayer(info) ? UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1
                                             : std::min<BigInteger>(info.score, maxFloors).ToInt();
    return FormatOrDash(clearedFloors);
  }
  const BigInteger playerPoints = UserDataManager::UserRiftData.RiftPoint;
  const BigInteger points = IsPlayer(info) && playerPoints > 0 ? playerPoints : info.score;
  return Function::MoneyFormatter::GetMoneyString(points, CurrencyType::RiftPoint);
}
}  // namespace

UserRankInfo GetPlayerRankInfo(int rank, const BigInteger& score) {
  return {NorvaneService::GetUserIndex(), rank, score, GetPlayerProfile()};
}

std::vector<std::optional<UserRankInfo>> GetPlayersByRank(const std::vector<UserRankInfo>& entries, size_t maxRank) {
  std::vector<std::optional<UserRankInfo>> playersByRank(maxRank);
  size_t firstFreeIndex = 0;  // if several players have the same rank, they get consecutive elements
  for (const UserRankInfo& entry : entries) {
    if (entry.rank < 1) continue;
    const size_t index = std::max(firstFreeIndex, size_t(entry.rank) - 1);
    if (index >= maxRank) continue;
    playersByRank[index] = entry;
    firstFreeIndex = index + 1;
  }
  return playersByRank;
}

void UIRankRow::ShowGoal(int rank, const BigInteger& score) {
  Show(rank);
  for (Label* label : txt_Rank) label->SetText("");
  go_Empty->SetActive(false);
  go_Goal->SetActive(true);
  txt_Goal->SetText(FormatText(Translate("Desc_RankGoal"), rank));
  txt_GoalScore->SetText(board == RankBoard::Tower
                             ? score.ToString()
                             : Function::MoneyFormatter::GetMoneyString(score, CurrencyType::RiftPoint));
}

void UIRankRow::Show(int rank, std::optional<UserRankInfo> info) {
  rank_ = rank;
  info_ = std::move(info);
  for (Label* label : txt_Rank) label->SetText(FormatOrDash(rank));
  if (go_Podium) go_Podium->SetActive(IsTopThree(rank));
  if (img_Trophy) {
    img_Trophy->SetPicture(SpriteManager::GetRankTrophyIcon(rank));
    const Color silhouette{0, 0, 0, 128}, originalColors;
    img_Trophy->tint = IsTopThree(rank) || board == RankBoard::Rift ? originalColors : silhouette;
  }
  if (imageRewardBox) {
    const TableDungeonData_RiftRankReward* rewardRow =
        rank < 1 ? nullptr : Table_Dungeon::Instance()->GetRiftRankReward(rank);
    imageRewardBox->Owner().SetActive(rewardRow);
    if (rewardRow) imageRewardBox->SetPicture(SpriteManager::GetBoxRewardImage(rewardRow->RewardImage));
  }
  go_User->SetActive(info_.has_value());
  go_Empty->SetActive(!info_);
  if (go_Goal) go_Goal->SetActive(false);
  if (isMeMark) isMeMark->SetActive(info_ && IsPlayer(*info_));
  if (info_) ShowUserProfile(*info_);
}

void UIRankRow::ShowUserProfile(const UserRankInfo& info) {
  const UserProfile profile = info.userInfo.value_or(UserProfile{.picture = "Default_0001"});
  const bool hasProfile = info.userInfo.has_value();
  Face->Show(profile.picture, profile.frame);
  const int level = std::min(profile.level, Table_Level::Instance()->MaximumLevel);
  txt_UserLv->SetText("Lv " + (hasProfile ? std::to_string(level) : "?"));
  txt_UserScore->SetText(GetScoreText(board, info));
  if (txt_RiftLv) txt_RiftLv->SetText(hasProfile ? FormatOrDash(profile.riftLv) : "?");
  if (!txt_UserName) return;
  const std::string name = profile.name.empty() ? Function::GetUserNameOf(info.userID)
                           : IsPlayer(info)     ? profile.name
                                                : LocalizeManager::Instance()->GetFilterString(profile.name);
  txt_UserName->SetText(name);
  SpriteManager::GetNameEffect(profile.nameEffect, *txt_UserName);
}

void UIRankRow::OnClick_ShowUserInfo() {
  if (!info_ || !info_->userInfo) return;
  UserProfile profile = IsPlayer(*info_) ? GetPlayerProfile() : *info_->userInfo;
  if (profile.name.empty()) profile.name = Function::GetUserNameOf(info_->userID);
  profile.riftLvMax = std::max(profile.riftLvMax, profile.riftLv);
  if (board == RankBoard::Rift) profile.riftScoreMax = std::max(profile.riftScoreMax, info_->score);
  UIPopup_Profile_Other::Open(std::move(profile));
}

void UIRankRow::OnClick_Reward() {
  if (const TableDungeonData_RiftRankReward* rewardRow = Table_Dungeon::Instance()->GetRiftRankReward(rank_))
    UIPopup_CurrencyBubbleList::Open(&imageRewardBox->Owner(), imageRewardBox->Owner().WorldPosition(),
                                     rewardRow->RewardDictionary);
}
