#include "ui/popups/battle/warning_exit.h"

#include <fmt/format.h>

#include "battle/managers.h"
#include "battle/stage/clock.h"
#include "foundation/session.h"
#include "platform/analytics.h"
#include "playerdata/user_data_manager.h"
#include "ui/kit/popup_manager.h"

POPUP(UIPopup_WarningExit)

void UIPopup_WarningExit::OnEnter() { InGameStage::Instance()->SetGamePause(); }

void UIPopup_WarningExit::Close() {
  Dismiss();
  InGameStage::Instance()->SetGameContinue();
}

void UIPopup_WarningExit::OnClick_Exit() {
  const BattleCall& call = InGameManager::Instance()->Stage();
  Analytics& analytics = *Analytics::Instance();
  analytics.LogProgressEvent(ProgressionStatus::Fail, call.stageNo, call.chapterNo);
  if (UserDataManager::LastStagePlayCount() == 1 && call.chapterNo == UserDataManager::Chapter() &&
      call.stageNo == UserDataManager::StageNo() + 1)
    analytics.LogDesignEvent(fmt::format("StageProgress:{}:{}:FirstTry:Exit", call.chapterNo, call.stageNo));
  Session::Current().IsLastClearStage = false;
  Session::Current().LastStageTime = int(InGameStage::Instance()->Time->CurrentTime);
  Travel::Get().ToRestaurant();
  Dismiss();
}
