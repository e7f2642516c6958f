// A place on a ranking board, and who holds it: {"UIRankPlace": {"board": "Tower"}}. A tap shows his profile, one on
// the box what the place earns. What other players call themselves is plain text.
#pragma once

#include <optional>
#include <vector>

#include "foundation/values/profile_records.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/profile_face.h"

#define RANK_BOARDS(X) X(Rift, 0) X(Tower, 1)
ENUM(RankBoard, uint8_t, RANK_BOARDS)

class UIRankRow : public UIPart {
 public:
  void Show(int rank, std::optional<UserRankInfo> info = {});  // without one nobody has it yet
  void ShowGoal(int rank, const BigInteger& score);            // what it takes to be among so many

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
  OPTIONAL_WIDGET(Object, go_Podium)  // the colour of the first three places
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

UserRankInfo GetPlayerRankInfo(int rank, const BigInteger& score);  // the player, as he is now

// Who holds the first so many places. Somebody further down may be on the list, too: the player himself.
std::vector<std::optional<UserRankInfo>> ByRank(const std::vector<UserRankInfo>& entries, size_t places);
