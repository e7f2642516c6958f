// A row of a leaderboard: a rank and the player who has it. A tap on the row opens the player's profile, a tap on the
// reward box shows the rewards of this rank. Names of players are plain text: tags in them have no effect.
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
  void Show(int rank, std::optional<UserRankInfo> info = {});  // without `info`, the rank is free
  void ShowGoal(int rank, const BigInteger& score);            // shows which score is needed for this rank

  RankBoard board = RankBoard::Rift;
  FIELDS(board)

 private:
  void ShowUser(const UserRankInfo& info);
  void OnClick_ShowUserInfo();
  void OnClick_Reward();
  WIDGET(Object, go_User)
  WIDGET(Object, go_Empty)
  WIDGETS(Label, txt_Rank)
  OPTIONAL_WIDGET(Object, go_Goal)
  OPTIONAL_WIDGET(Label, txt_Goal)
  OPTIONAL_WIDGET(Label, txt_GoalScore)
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
  std::optional<UserRankInfo> info_;
};

// An entry for the player himself, with his present profile.
UserRankInfo GetPlayerRankInfo(int rank, const BigInteger& score);

// Returns the players with the ranks 1 to `maxRank`; free ranks are empty. `entries` may also contain the player
// himself with a lower rank.
std::vector<std::optional<UserRankInfo>> ByRank(const std::vector<UserRankInfo>& entries, size_t maxRank);
