/*
 * Confirming the exit abandons the stage, then loads the restaurant with the battle recorded as
 * not won.
 */
#include "ui/screens/battle/warning_exit.h"

#include "ui/screens/battle/stage_result.h"

POPUP(UIPopup_WarningExit)

void UIPopup_WarningExit::OnClick_Exit() {
  constexpr bool isBattleWon = false;
  InGameStage::Instance()->Abandon();
  ReturnToRestaurant(isBattleWon);
  Close();
}
