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

void UIDrawnRelic::Show(int relicId, const std::vector<int>& drawnRelicIds) {
  const TableRelicItemData* relicRow = Table_Relic::Instance()->GetRelicData(relicId);
  Owner().SetActive(relicRow);
  if (!relicRow) return;
  ApplyTierSkins(Owner(), relicRow->Tier());
  img_Relic->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(relicRow->RealID)));
  txt_Name->SetText(relicRow->Name());
  const auto ownedCount =
      std::ranges::count_if(UserDataManager::UserRelicData.UserRelicInfoDictionary,
                            [relicRow](const auto& relic) { return relic.second.RealID == relicRow->RealID; });
  const auto getRelicKind = [](int drawnRelicId) { return drawnRelicId % Table_Relic::TierMod; };
  const auto drawnCount = std::ranges::count(drawnRelicIds, relicRow->RealID, getRelicKind);
  const bool isNewKind = ownedCount <= drawnCount;
  go_New->SetActive(isNewKind);
}

void UIPopup_RelicBox::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    // The clip sends "Seen" when the player has had enough time to look at the relics.
    if (event.name == "Seen") Close();
  });
}

void UIPopup_RelicBox::OnEnter(CurrencyType box, RewardLists rewards) {
  rewardDic = std::move(rewards);
  txt_Title->SetTranslationKey("Title_" + Name(box));
  for (Object* boxPicture : go_NormalBoxies) boxPicture->SetActive(box == CurrencyType::Relic_Silver);
  for (Object* boxPicture : go_GoldBoxies) boxPicture->SetActive(box == CurrencyType::Relic_Gold);
  ShowRelics();
  Owner().Get<ClipPlayer>()->Play();
}

// Shows the best relics of this draw. Equal relics are shown only once.
void UIPopup_RelicBox::ShowRelics() {
  std::vector<int> drawnRelicIds, distinctRelicIds;
  if (const std::vector<BigInteger>* ids = rewardDic.Find(CurrencyType::Relic))
    for (const BigInteger& relicId : *ids) drawnRelicIds.push_back(relicId.ToInt());
  for (const int relicId : drawnRelicIds) AddIfMissing(distinctRelicIds, relicId);
  std::ranges::stable_sort(distinctRelicIds, std::greater(), Table_Relic::ConvertTier);
  for (size_t i = 0; i < relics.size(); ++i)
    relics[i].Show(i < distinctRelicIds.size() ? distinctRelicIds[i] : 0, drawnRelicIds);
  if (!distinctRelicIds.empty()) ApplyTierSkins(*Halo, Table_Relic::ConvertTier(distinctRelicIds.front()));
}

// Skips the animation up to the moment when the box opens.
void UIPopup_RelicBox::OnClick_Skip() {
  ClipPlayer& clipPlayer = *Owner().Get<ClipPlayer>();
  if (!clipPlayer.IsPlaying()) return;
  const auto openedEvent = std::ranges::find(clipPlayer.GetCurrentClip()->events, "Opened", &ClipEvent::name);
  if (openedEvent == clipPlayer.GetCurrentClip()->events.end()) return;
  const bool isBoxOpen = clipPlayer.GetClipTime() >= openedEvent->time;
  if (isBoxOpen) return;
  clipPlayer.JumpTo(openedEvent->time);
  StopDrumroll();
}

void UIPopup_RelicBox::Close() {
  const RewardLists rewards = std::move(rewardDic);
  Dismiss();
  constexpr bool grantRewards = false;  // the player already has them
  constexpr const char* noEventName = "";
  const std::function<void()> noCallback;
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, noEventName, noCallback, grantRewards);
}
