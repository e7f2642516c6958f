/*
 * Plays a refusal clip and its sound on a widget, even while paused, adding a clip player if
 * needed.
 */
#include "ui/frame/error_shake.h"

#include "engine/view/clip.h"
#include "media/sound_manager.h"
#include "ui/frame/ui_part.h"

void PlayErrorShake(Object& widget) {
  ClipPlayer& player = GetOrAddComponent<ClipPlayer>(widget);
  player.ignorePause = true;
  player.Play("ui/show#refuse");
  SoundManager::ActiveSound(SoundType::UI_Refuse);
}
