#include "ui/kit/rewards/skip_animations.h"

#include "engine/view/clip.h"
#include "media/sound_manager.h"
#include "ui/kit/rewards/reward_grid.h"

void SkipAnimations(Object& root) {
  constexpr int maxChainedClips = 2;  // the end of a clip can show an object with another clip
  for (int i = 0; i < maxChainedClips; ++i)
    for (ClipPlayer* player : root.GetAllInTree<ClipPlayer>())
      if (const Clip* clip = player->GetCurrentClip(); clip && player->IsPlaying() && !clip->loop)
        player->JumpTo(clip->length);
  TrySkipTweenDelays(root);
  StopRewardDrumroll();
}

void StopRewardDrumroll() {
  if (SoundManager::IsInstance()) SoundManager::Instance()->StopSound(SoundType::OutGame_ShortDrumroll);
}
