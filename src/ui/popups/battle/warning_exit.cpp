#include "ui/popups/battle/warning_exit.h"

#include "ui/popups/battle/stage_result.h"

POPUP(UIPopup_WarningExit)

void UIPopup_WarningExit::OnClick_Exit() {
  InGameStage::Instance()->Abandon();
  GoHome(false);
  Close();
}
