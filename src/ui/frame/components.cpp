#include "ui/frame/components.h"

#include "media/sound_manager.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"

COMPONENT(UnscaledTimeAnimation)
COMPONENT(UI_RVCover)
COMPONENT(UIAdvertIcon)

void UnscaledTimeAnimation::OnCreated() {
  ignorePause = true;
  Listen(event, [this](const ClipEvent& clipEvent) {
    const float clipSeconds = GetCurrentClip()->length, playedSeconds = GetPlayedLoops() * clipSeconds;
    const float lateEventTolerance = clipSeconds / 2;  // a frame can send the event a little too late
    const bool isFirstLoop = playedSeconds < clipEvent.time + lateEventTolerance;
    if (clipEvent.name == "PlaySound" && isFirstLoop) SoundManager::ActiveSound(SoundType(clipEvent.number));
  });
}

void UI_RVCover::OnCreated() {
  if (!AdsManager::IsInstance()) return;
  AdsManager& ads = *AdsManager::Instance();
  Listen(ads.ReadyRewardedAd, [this](bool isAdvertReady) { RvReady(isAdvertReady); });
  RvReady(ads.ReadyRewardedAdVideo);
}

void UI_RVCover::RvReady(bool isAdvertReady) {
  if (Button* button = adsButton ? adsButton.Get() : Owner().Get<Button>()) button->SetEnabled(isAdvertReady);
  for (Object* cover : coverObjects) cover->SetActive(!isAdvertReady);
}

void UIAdvertIcon::OnCreated() {
  if (AdsManager::IsInstance()) Listen(AdsManager::Instance()->ReadyRewardedAd, [this](bool) { Refresh(); });
  Refresh();
}

// Hides the advert icon if the player has bought the removal of adverts. Disables only the Image, because other classes
// show and hide the whole object.
void UIAdvertIcon::Refresh() {
  const bool hasRemovedAdverts = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds);
  Owner().Get<Image>()->SetEnabled(!hasRemovedAdverts);
  Box& box = *Box::Find(Owner());
  box.ignoreLayout = hasRemovedAdverts;
  box.MarkLayoutDirty();
}
