#include "ui/screens/relics/relic_box.h"

#include <algorithm>

#include "engine/view/clip.h"
#include "foundation/values/lists.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/relic.h"
#include "ui/kit/cards/tier_look.h"
#include "ui/kit/rewards/show.h"

COMPONENT(UIRelicWon)
POPUP(UIPopup_RelicBox)

void UIRelicWon::Show(int id, const std::vector<int>& drawn) {
  const TableRelicItemData* row = Table_Relic::Instance()->GetRelicData(id);
  Owner().SetActive(row);
  if (!row) return;
  SetTier(Owner(), row->Tier());
  img_Relic->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(row->RealID)));
  txt_Name->SetText(row->Name());
  const auto owned = std::ranges::count_if(UserDataManager::UserRelicData.UserRelicInfoDictionary,
                                           [row](const auto& relic) { return relic.second.RealID == row->RealID; });
  const auto kind = [](int relic) { return relic % Table_Relic::TierMod; };
  go_New->SetActive(owned <= std::ranges::count(drawn, row->RealID, kind));
}

void UIPopup_RelicBox::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    if (event.name == "Seen") Close();
  });
}

void UIPopup_RelicBox::OnEnter(CurrencyType box, RewardLists rewards) {
  rewardDic = std::move(rewards);
  txt_Title->SetKey("Title_" + Name(box));
  for (Object* part : go_NormalBoxies) part->SetActive(box == CurrencyType::Relic_Silver);
  for (Object* part : go_GoldBoxies) part->SetActive(box == CurrencyType::Relic_Gold);
  ShowRelics();
  Owner().Get<ClipPlayer>()->Play();
}

// The best ones, each kind once; the notice that follows shows all.
void UIPopup_RelicBox::ShowRelics() {
  std::vector<int> drawn, best;
  if (const std::vector<BigInteger>* ids = rewardDic.Find(CurrencyType::Relic))
    for (const BigInteger& id : *ids) drawn.push_back(id.ToInt());
  for (const int id : drawn) AddNew(best, id);
  std::ranges::stable_sort(best, std::greater(), Table_Relic::ConvertTier);
  for (size_t i = 0; i < relics.size(); ++i) relics[i].Show(i < best.size() ? best[i] : 0, drawn);
  if (!best.empty()) SetTier(*Halo, Table_Relic::ConvertTier(best.front()));
}

// To the moment when the lid flies open.
void UIPopup_RelicBox::OnClick_Skip() {
  ClipPlayer& player = *Owner().Get<ClipPlayer>();
  if (!player.IsPlaying()) return;
  const auto opened = std::ranges::find(player.Current()->events, "Opened", &ClipEvent::name);
  if (opened == player.Current()->events.end() || player.Position() >= opened->time) return;
  player.Sample(opened->time);
  EndDrumroll();
}

void UIPopup_RelicBox::Close() {
  const RewardLists rewards = std::move(rewardDic);
  Dismiss();
  if (!rewards.empty()) UserResourceManager::SetRewardReceivedPopup(rewards, "", {}, false);
}
