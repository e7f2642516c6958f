// A row of a leaderboard. It shows a rank and the player with this rank. A tap on the row opens the profile of this
// player.
#pragma once

#include <optional>
#include <vector>

#include "foundation/values/profile_records.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/profile_picture.h"

#define RANK_BOARDS(X) X(Rift, 0) X(Tower, 1)
ENUM(RankBoard, uint8_t, RANK_BOARDS)

class UIRankRow : public UIPart {
 public:
  void Show(int rank, std::optional<UserRankInfo> entry = {});  // without `entry`, the row shows a free rank
  void ShowRequiredScore(int rank, const BigInteger& score);

  RankBoard board = RankBoard::Rift;
  FIELDS(board)

 private:
  void ShowUserProfile(const UserRankInfo& entry);
  void OnClick_ShowUserInfo();
  void OnClick_Reward();  // shows the rewards for this rank, but doesn't claim them
  WIDGET(Object, go_User)
  WIDGET(Object, go_Empty)
  WIDGETS(Label, txt_Rank)
  OPTIONAL_WIDGET(Object, go_RequiredScore)
  OPTIONAL_WIDGET(Label, txt_RequiredScoreTitle)
  OPTIONAL_WIDGET(Label, txt_RequiredScore)
  OPTIONAL_WIDGET(Image, img_Trophy)
  OPTIONAL_WIDGET(Object, go_Podium)  // coloured background for the ranks 1 to 3
  WIDGET(UIProfilePicture, Face)
  WIDGET(Label, txt_UserLv)
  OPTIONAL_WIDGET(Label, txt_UserName)
  WIDGET(Label, txt_UserScore)
  OPTIONAL_WIDGET(Label, txt_RiftLv)
  OPTIONAL_WIDGET(Object, isMeMark)
  OPTIONAL_WIDGET(Image, imageRewardBox)
  CLICKS(OnClick_ShowUserInfo, OnClick_Reward)
  int rank_ = 0;
  std::optional<UserRankInfo> entry_;
};

// Returns the player's own leaderboard entry, with his current profile.
UserRankInfo GetPlayerRankInfo(int rank, const BigInteger& score);

// Returns the players with the ranks 1 to `maxRank`. If a rank has no player, its element is empty.
std::vector<std::optional<UserRankInfo>> GetTopPlayers(const std::vector<UserRankInfo>& entries, size_t maxRank);
