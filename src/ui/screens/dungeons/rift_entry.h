// The rift's entry. It follows the week: while one runs, the player's place, level and points are seen; a week that has
// ended shows its result first, and nobody fights before it was taken. Between weeks, and while no board says which one
// it is, it says what is awaited.
#pragma once

#include "net/reply.h"
#include "ui/screens/dungeons/dungeon_page.h"

void ShowOwnRiftRank(Label& rank, Label& level, Label& score, Image& trophy);

class UIOutGame_MenuPage_Dungeon_Item_Rift : public UIOutGame_MenuPage_Dungeon_Item {
 public:
  void Initialize() override;
  void Refresh() override;

 protected:
  void OnShown() override;

 private:
  bool CanEnterNow() const override;
  void SetRiftState();
  void SetMyRank();
  Routine ShowRetryAfterTimeout();
  void ShowErrorUnlessDone(Outcome how) const;
  void OnClick_Retry();
  void OnClick_Reward();
  WIDGET(Object, go_Disable)
  WIDGET(Object, go_Loading)
  WIDGET(Object, go_LoadingRetry)
  WIDGET(Object, go_Reward)
  WIDGET(Label, txt_State)
  WIDGET(UITimeLeft, txt_StateTime)  // until the season starts, or its ranking has come
  WIDGET(UITimeLeft, txt_SeasonRemainTime)
  WIDGET(Label, txt_MyRank)
  WIDGET(Label, txt_Score)
  WIDGET(Image, img_TrophyIcon)
  WIDGET(Object, go_RankEffect)  // of the first three
  CLICKS_AFTER(UIOutGame_MenuPage_Dungeon_Item, OnClick_Retry, OnClick_Reward)
  RoutineHandle retryWait_;
};
