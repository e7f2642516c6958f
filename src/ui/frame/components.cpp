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
    const bool isFirstLoop = LoopCount() * GetCurrentClip()->length < clipEvent.time + GetCurrentClip()->length / 2;
    if (clipEvent.name == "PlaySound" && isFirstLoop) SoundManager::ActiveSound(SoundType(clipEvent.number));
  });
}

void UI_RVCover::OnCreated() {
  if (!AdsManager::IsInstance()) return;
  AdsManager& ads = *AdsManager::Instance();
  Listen(ads.ReadyRewardedAd, [this](bool ready) { RvReady(ready); });
  RvReady(ads.ReadyRewardedAdVideo);
}

void UI_RVCover::RvReady(bool ready) {
  if (Button* button = adsButton ? adsButton.Get() : Owner().Get<Button>()) button->SetEnabled(ready);
  for (Object* cover : coverObjects) cover->SetActive(!ready);
}

void UIAdvertIcon::OnCreated() {
  if (AdsManager::IsInstance()) Listen(AdsManager::Instance()->ReadyRewardedAd, [this](bool) { Refresh(); });
  Refresh();
}

// Disables the image instead of hiding the object, because the button decides whether the object is active.
void UIAdvertIcon::Refresh() {
  const bool hasAdverts = !UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::RemoveAds);
  Owner().Get<Image>()->SetEnabled(hasAdverts);
  Box& box = *Box::Find(Owner());
  box.ignoreLayout = !hasAdverts;
  box.MarkLayoutDirty();
}
