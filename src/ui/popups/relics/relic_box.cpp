/*
 * Plays the clip of a relic box that opens and keeps the rewards from OnEnter until Close, which
 * hands them to SetRewardReceivedPopup.
 */
#include "ui/popups/relics/relic_box.h"

#include <algorithm>

#include "engine/view/clip.h"
#include "playerdata/owned/resource_manager.h"

POPUP(UIPopup_RelicBox)

void UIPopup_RelicBox::OnEnter(CurrencyType box, RewardLists rewards) {
  rewardDic = std::move(rewards);
  txt_Title->SetKey("Title_" + Name(box));
  for (Object* part : go_NormalBoxies) part->SetActive(box == CurrencyType::Relic_Silver);
  for (Object* part : go_GoldBoxies) part->SetActive(box == CurrencyType::Relic_Gold);
  Owner().Get<ClipPlayer>()->Play();
}

// To the moment when the lid flies open.
void UIPopup_RelicBox::OnClick_Skip() {
  ClipPlayer& player = *Owner().Get<ClipPlayer>();
  if (!player.IsPlaying()) return;
  const auto opened = std::ranges::find(player.Current()->events, "Opened", &ClipEvent::name);
  // Jumps only forward: if the clip has passed the event, or has none of that name, a click
  // changes nothing.
  if (opened != player.Current()->events.end() && player.Position() < opened->time) player.Sample(opened->time);
}

void UIPopup_RelicBox::Close() {
  // Taken out before Dismiss, so that nothing of this popup is needed afterwards.
  const RewardLists rewards = std::move(rewardDic);
  Dismiss();
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, "", {}, false);
}
