/*
 * Plays the opening of a relic box and fills its cells with the drawn relics. OnEnter stores the
 * rewards, ShowRelics reduces them to a sorted list for the cells, and then the clip starts. The
 * clip drives the rest: its "Opened" event is the target of a skip, and its "ClosePopup" event
 * calls Close. Close hands the stored rewards on to the reward popup.
 */
#include "ui/screens/relics/relic_box.h"

#include <algorithm>

#include "engine/view/clip.h"
#include "foundation/values/lists.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/relic.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/kit/rewards/skip_animations.h"

COMPONENT(UIDrawnRelic)
POPUP(UIPopup_RelicBox)

void UIDrawnRelic::Show(int relicId, const std::vector<int>& relicIdsFromBox) {
  const TableRelicItemData* relicData = Table_Relic::Instance()->GetRelicData(relicId);
  // A cell without table data hides itself. ShowRelics relies on this for the cells that are left
  // over.
  Owner().SetActive(relicData);
  if (!relicData) return;
  ApplyTierSkins(Owner(), relicData->Tier());
  img_Relic->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(relicData->RealID)));
  txt_Name->SetText(relicData->Name());
  // The relics from the box are already among the owned ones here, so this count includes them.
  const auto ownedCountAfterBox =
      std::ranges::count_if(UserDataManager::UserRelicData.UserRelicInfoDictionary,
                            [relicData](const auto& relic) { return relic.second.RealID == relicData->RealID; });
  // The remainder removes the tier from the ID and leaves the kind, so copies of different tiers
  // count together.
  const auto getRelicKind = [](int relicIdFromBox) { return relicIdFromBox % Table_Relic::TierMod; };
  const auto countFromBox = std::ranges::count(relicIdsFromBox, relicData->RealID, getRelicKind);
  // The kind is new if the box accounts for all owned copies. With 2 copies from the box, 2 owned
  // copies mean new, but 3 mean that the player already had one.
  const bool isNewKind = ownedCountAfterBox <= countFromBox;
  go_New->SetActive(isNewKind);
}

void UIPopup_RelicBox::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    // The clip sends "ClosePopup" when the player has had enough time to look at the relics.
    if (event.name == "ClosePopup") Close();
  });
}

void UIPopup_RelicBox::OnEnter(CurrencyType box, RewardLists rewards) {
  // Must come before ShowRelics, which reads the relic IDs from this member.
  rewardDic = std::move(rewards);
  txt_Title->SetTranslationKey("Title_" + Name(box));
  for (Object* boxPicture : go_NormalBoxies) boxPicture->SetActive(box == CurrencyType::Relic_Silver);
  for (Object* boxPicture : go_GoldBoxies) boxPicture->SetActive(box == CurrencyType::Relic_Gold);
  ShowRelics();
  Owner().Get<ClipPlayer>()->Play();
}

// Shows the best relics of this draw. Equal relics are shown only once.
void UIPopup_RelicBox::ShowRelics() {
  std::vector<int> relicIdsFromBox, distinctRelicIds;
  if (const std::vector<BigInteger>* ids = rewardDic.Find(CurrencyType::Relic))
    for (const BigInteger& relicId : *ids) relicIdsFromBox.push_back(relicId.ToInt());
  // Only the displayed list loses its duplicates. The full list goes to each cell, which needs the
  // number of copies for the "new" mark.
  for (const int relicId : relicIdsFromBox) AddIfMissing(distinctRelicIds, relicId);
  // Highest tier first. The sort is stable, so relics of equal tier stay in the order in which
  // they were drawn.
  std::ranges::stable_sort(distinctRelicIds, std::greater(), Table_Relic::ConvertTier);
  constexpr int noRelicId = 0;
  for (size_t i = 0; i < relics.size(); ++i)
    relics[i].Show(i < distinctRelicIds.size() ? distinctRelicIds[i] : noRelicId, relicIdsFromBox);
  // The halo takes the tier of the best relic, which is in front after the sort. Without relics it
  // keeps its look.
  if (!distinctRelicIds.empty()) ApplyTierSkins(*Halo, Table_Relic::ConvertTier(distinctRelicIds.front()));
}

// Skips the animation up to the moment when the box opens.
void UIPopup_RelicBox::OnClick_Skip() {
  ClipPlayer& clipPlayer = *Owner().Get<ClipPlayer>();
  if (!clipPlayer.IsPlaying()) return;
  const auto openedEvent = std::ranges::find(clipPlayer.GetCurrentClip()->events, "Opened", &ClipEvent::name);
  if (openedEvent == clipPlayer.GetCurrentClip()->events.end()) return;
  // A jump after this moment would rewind the clip. If "Opened" is at 2 s, a tap at 0.5 s jumps to
  // 2 s, and a tap at 3 s does nothing.
  const bool isBoxOpen = clipPlayer.GetClipTime() >= openedEvent->time;
  if (isBoxOpen) return;
  clipPlayer.JumpTo(openedEvent->time);
  StopRewardDrumroll();
}

void UIPopup_RelicBox::Close() {
  // Takes the rewards out before ForceClose, so the next popup doesn't depend on the members of a
  // closed one.
  const RewardLists rewards = std::move(rewardDic);
  ForceClose();
  constexpr bool grantRewards = false;  // the player already has them
  constexpr const char* noLogEventName = "";
  const std::function<void()> noCallback;
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, noLogEventName, noCallback, grantRewards);
}
