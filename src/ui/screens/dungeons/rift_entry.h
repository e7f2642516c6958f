// The panel of the rift on the dungeon page. The rift runs in weeks. During a week, the panel shows the player's rank,
// level and points. After a week, the player has to claim the result of this week before he can enter the rift again.
// Between two weeks, the panel shows the time until the result or the next week. Until the server has sent the state of
// the week, the panel shows a loading sign.
#pragma once

#include "net/server_response.h"
#include "ui/screens/dungeons/dungeon_page.h"

// Shows the player's rank, level and points in the current rift week.
void ShowPlayerRiftRank(Label& rankText, Label& levelText, Label& scoreText, Image& trophy);

class UIOutGame_MenuPage_Dungeon_Item_Rift : public UIOutGame_MenuPage_Dungeon_Item {
 public:
  void Initialize() override;
  void Refresh() override;

 protected:
  void OnShown() override { StartLoadingTimeout(); }

 private:
  bool CanEnterNow() const override;
  void SetRiftState();
  void SetMyRank();
  void StartLoadingTimeout();
  Routine ShowRetryButtonAfterTimeout();
  void ShowErrorUnlessDone(Outcome outcome) const;
  void OnClick_Retry();
  void OnClick_Reward();
  WIDGET(Object, go_Disable)
  WIDGET(Object, go_Loading)
  WIDGET(Object, go_LoadingRetry)
  WIDGET(Object, go_Reward)
  WIDGET(Label, txt_State)
  WIDGET(UITimeLeft, txt_StateTime)  // the time until the next week starts, or until the result is ready
  WIDGET(UITimeLeft, txt_SeasonRemainTime)
  WIDGET(Label, txt_MyRank)
  WIDGET(Label, txt_Score)
  WIDGET(Image, img_TrophyIcon)
  WIDGET(Object, go_RankEffect)  // only for the ranks 1 to 3
  CLICKS_AFTER(UIOutGame_MenuPage_Dungeon_Item, OnClick_Retry, OnClick_Reward)
  RoutineHandle loadingTimeoutRoutine_;
};
