/*
 * Quits the running game world when the player taps Yes.
 */
#include "ui/screens/profile/quit.h"

#include "engine/world/world.h"

POPUP(UIPopup_Quit)

void UIPopup_Quit::OnClick_Yes() { World::Current().Quit(); }
