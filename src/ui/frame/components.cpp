#include "ui/frame/components.h"

#include "media/sound_manager.h"
#include "platform/ads_manager.h"

COMPONENT(UnscaledTimeAnimation)
COMPONENT(UI_RVCover)

void UnscaledTimeAnimation::Created() {
  ignorePause = true;
  Listen(event, [this](const ClipEvent& reached) {
    const bool isFirstRound = Rounds() * Current()->length < reached.time + Current()->length / 2;
    if (reached.name == "PlaySound" && isFirstRound) SoundManager::ActiveSound(SoundType(reached.number));
  });
}

void UI_RVCover::Created() {
  if (!AdsManager::IsInstance()) return;
  AdsManager& ads = *AdsManager::Instance();
  Listen(ads.ReadyRewardedAd, [this](bool ready) { RvReady(ready); });
  RvReady(ads.ReadyRewardedAdVideo);
}

void UI_RVCover::RvReady(bool ready) {
  if (Button* button = adsButton ? adsButton.Get() : Owner().Get<Button>()) button->SetEnabled(ready);
  for (Object* cover : coverObjects) cover->SetActive(!ready);
}
