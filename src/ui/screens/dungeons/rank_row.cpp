/*
 * Draws one leaderboard row and answers taps on it. Show() resets each part of the row that
 * depends on the rank or the entry, so a row can be filled again with other content;
 * ShowRequiredScore() builds on it and then replaces the look of a free rank. Both leave the rank
 * and the entry in members, which the tap handlers read later. For the player's own entry, the row
 * prefers his current data to the values in the entry. GetTopPlayers() turns a list of entries
 * into one element per place.
 */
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
std::string FormatPositiveOrDash(int number) { return number < 1 ? "-" : std::to_string(number); }
bool IsOwnEntry(const UserRankInfo& entry) { return entry.userID == NorvaneService::GetUserIndex(); }

// The player's own score comes from his current data, as the entry may be older. On the tower,
// level 1 means 0 cleared floors and gives "-".
std::string GetScoreText(RankBoard board, const UserRankInfo& entry) {
  constexpr int maxShownFloors = 999;
  if (board == RankBoard::Tower) {
    // The limit is applied before ToInt(), so a huge score of another player becomes 999 instead
    // of leaving the range of int. The player's own floors aren't limited.
    const int clearedFloors = IsOwnEntry(entry) ? UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1
                                                : std::min<BigInteger>(entry.score, maxShownFloors).ToInt();
    return FormatPositiveOrDash(clearedFloors);
  }
  const BigInteger playerPoints = UserDataManager::UserRiftData.RiftPoint;
  // If the player has no points at the moment, the score of the entry is used.
  const BigInteger points = IsOwnEntry(entry) && playerPoints > 0 ? playerPoints : entry.score;
  return Function::MoneyFormatter::GetMoneyString(points, CurrencyType::RiftPoint);
}
}  // namespace

UserRankInfo GetPlayerRankInfo(int rank, const BigInteger& score) {
  return {NorvaneService::GetUserIndex(), rank, score, GetPlayerProfile()};
}

// Needs entries in order of rank. With the ranks 1, 2, 2, 5 and a maxRank of 5, the elements 0, 1,
// 2 and 4 are filled and element 3 stays empty.
std::vector<std::optional<UserRankInfo>> GetTopPlayers(const std::vector<UserRankInfo>& entries, size_t maxRank) {
  std::vector<std::optional<UserRankInfo>> topPlayers(maxRank);
  size_t firstFreeIndex = 0;  // if several players have the same rank, they get consecutive elements
  for (const UserRankInfo& entry : entries) {
    if (entry.rank < 1) continue;
    const size_t rankIndex = std::max(firstFreeIndex, size_t(entry.rank) - 1);
    // A second player with rank 50 would get index 50, which is outside a list of 50, and is left
    // out.
    if (rankIndex >= maxRank) continue;
    topPlayers[rankIndex] = entry;
    firstFreeIndex = rankIndex + 1;
  }
  return topPlayers;
}

// The layout of the row must have the three widgets for the required score, as they are used
// without a check.
void UIRankRow::ShowRequiredScore(int rank, const BigInteger& score) {
  // This has to come first, because Show() hides go_RequiredScore and activates go_Empty. It also
  // stores the rank, so a tap on the box shows the rewards for this goal.
  Show(rank);
  for (Label* label : txt_Rank) label->SetText("");
  go_Empty->SetActive(false);
  go_RequiredScore->SetActive(true);
  txt_RequiredScoreTitle->SetText(FormatText(Translate("Desc_RankGoal"), rank));
  txt_RequiredScore->SetText(board == RankBoard::Tower
                                 ? score.ToString()
                                 : Function::MoneyFormatter::GetMoneyString(score, CurrencyType::RiftPoint));
}

void UIRankRow::Show(int rank, std::optional<UserRankInfo> entry) {
  rank_ = rank;
  entry_ = std::move(entry);
  for (Label* label : txt_Rank) label->SetText(FormatPositiveOrDash(rank));
  if (go_Podium) go_Podium->SetActive(IsTopThree(rank));
  if (img_Trophy) {
    img_Trophy->SetPicture(SpriteManager::GetRankTrophyIcon(rank));
    // On the tower, trophies below the third rank are darkened with half-transparent black. The
    // rift shows all of them in their own colours.
    const Color silhouetteTint{0, 0, 0, 128}, noTint;
    img_Trophy->tint = IsTopThree(rank) || board == RankBoard::Rift ? noTint : silhouetteTint;
  }
  if (imageRewardBox) {
    // Ranks below 1 mean that the player has no rank. They get no reward row, and without a row
    // the box is hidden.
    const TableDungeonData_RiftRankReward* rewardRow =
        rank < 1 ? nullptr : Table_Dungeon::Instance()->GetRiftRankReward(rank);
    imageRewardBox->Owner().SetActive(rewardRow);
    if (rewardRow) imageRewardBox->SetPicture(SpriteManager::GetBoxRewardImage(rewardRow->RewardImage));
  }
  go_User->SetActive(entry_.has_value());
  go_Empty->SetActive(!entry_);
  if (go_RequiredScore) go_RequiredScore->SetActive(false);
  if (isMeMark) isMeMark->SetActive(entry_ && IsOwnEntry(*entry_));
  if (entry_) ShowUserProfile(*entry_);
}

// An entry can come without a profile. It then gets the default picture, and "?" for the level and
// the rift level, so that it isn't mistaken for a real level.
void UIRankRow::ShowUserProfile(const UserRankInfo& entry) {
  const UserProfile defaultProfile{.picture = "Default_0001"};
  const UserProfile profile = entry.userInfo.value_or(defaultProfile);
  const bool hasProfile = entry.userInfo.has_value();
  Face->Show(profile.picture, profile.frame);
  const int level = std::min(profile.level, Table_Level::Instance()->MaximumLevel);
  txt_UserLv->SetText("Lv " + (hasProfile ? std::to_string(level) : "?"));
  txt_UserScore->SetText(GetScoreText(board, entry));
  if (txt_RiftLv) txt_RiftLv->SetText(hasProfile ? FormatPositiveOrDash(profile.riftLv) : "?");
  // The name widget is optional, so everything that doesn't need it has to be above this line.
  if (!txt_UserName) return;
  // An empty name is replaced by one made from the user ID. Names of other players pass through
  // the text filter; the player sees his own unchanged.
  const std::string name = profile.name.empty() ? Function::GetUserNameOf(entry.userID)
                           : IsOwnEntry(entry)  ? profile.name
                                                : LocalizeManager::Instance()->GetFilterString(profile.name);
  txt_UserName->SetText(name);
  SpriteManager::GetNameEffect(profile.nameEffect, *txt_UserName);
}

void UIRankRow::OnClick_ShowUserInfo() {
  // Free ranks, goals and entries without a profile have nothing to open.
  if (!entry_ || !entry_->userInfo) return;
  UserProfile profile = IsOwnEntry(*entry_) ? GetPlayerProfile() : *entry_->userInfo;
  if (profile.name.empty()) profile.name = Function::GetUserNameOf(entry_->userID);
  // The best values in a profile may lag behind the current ones, so they are raised to at least
  // what the row shows.
  profile.riftLvMax = std::max(profile.riftLvMax, profile.riftLv);
  // Only the rift's scores are points; on the tower, the score is a number of floors and must not
  // get into riftScoreMax.
  if (board == RankBoard::Rift) profile.riftScoreMax = std::max(profile.riftScoreMax, entry_->score);
  UIPopup_Profile_Other::Open(std::move(profile));
}

void UIRankRow::OnClick_Reward() {
  // Ranks without a reward row open nothing.
  if (const TableDungeonData_RiftRankReward* rewardRow = Table_Dungeon::Instance()->GetRiftRankReward(rank_))
    UIPopup_CurrencyBubbleList::Open(&imageRewardBox->Owner(), imageRewardBox->Owner().WorldPosition(),
                                     rewardRow->RewardDictionary);
}
