#include "ui/kit/rewards/show.h"

#include "engine/view/clip.h"
#include "media/sound_manager.h"
#include "ui/kit/rewards/reward_grid.h"

void SkipAnimations(Object& root) {
  for (int round = 0; round < 2; ++round)  // the clips of the first round activate objects with further clips
    for (ClipPlayer* player : root.All<ClipPlayer>())
      if (const Clip* clip = player->Current(); clip && player->IsPlaying() && !clip->loop)
        player->Sample(clip->length);
  SkipDelays(root);
  EndDrumroll();
}

void EndDrumroll() {
  if (SoundManager::IsInstance()) SoundManager::Instance()->StopSound(SoundType::OutGame_ShortDrumroll);
}
