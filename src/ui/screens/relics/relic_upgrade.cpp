#include "ui/screens/relics/relic_upgrade.h"

#include <climits>

#include "engine/view/clip.h"
#include "media/sound_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_changes.h"

COMPONENT(UIPopup_RelicInfo_Ingredient_Item)
POPUP(UIPopup_RelicInfo_Upgrade)

void UIPopup_RelicInfo_Ingredient_Item::Show(int key, bool isChosen, bool isDim, UIItem_Slot::Callback onclick) {
  item->Initialize(key, false, {.ActiveEquiped = true, .ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true},
                   std::move(onclick));
  item->SetEquip(UserDataManager::UserRelicData.IsInAnyDeck(key));  // another team would miss it, too
  go_Check->SetActive(isChosen);
  go_Dim->SetActive(isChosen || isDim);
}

namespace {
const UserRelicInfo* Relic(int key) { return UserDataManager::UserRelicData.GetUserRelicInfo(key); }
}  // namespace

void UIPopup_RelicInfo_Upgrade::Initialize() {
  Listen(Changed(PlayerTopic::Relics), [this] { Refresh(); });
}

void UIPopup_RelicInfo_Upgrade::OnEnter(int relicKey) {
  RelicKey = relicKey;
  feeding_ = RelicUpgradeSelection(relicKey);
  prevLevel_ = INT_MAX;
  gauge->Initialize(0, 1);
  Refresh();
}

void UIPopup_RelicInfo_Upgrade::Refresh() {
  const UserRelicInfo* relic = Relic(RelicKey);
  if (!relic) return Close();
  feeding_.Check();
  Head->Show(RelicRow(*relic));
  txt_Common->SetText(RelicRow(*relic).DefaultAbilityTitle());
  RefreshList();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::RefreshList() {
  shown_ = feeding_.Ingredients();
  for (size_t i = 0; i < go_TierOn.size(); ++i) {
    go_TierOn[i].SetActive(feeding_.IsOn(Tier(i)));
    go_TierOff[i].SetActive(!feeding_.IsOn(Tier(i)));
  }
  go_NoMaterials->SetActive(shown_.empty());
  materials->Show(int(shown_.size()), [this](Object& row, int index) {
    const int key = shown_[size_t(index)];
    row.Get<UIPopup_RelicInfo_Ingredient_Item>()->Show(key, feeding_.IsSelectItem(key), false,
                                                       [this, key](UIItem_Slot&) {
                                                         feeding_.SelectUpgradeItem(key);
                                                         materials->Refresh();
                                                         SetSelectedItem();
                                                       });
  });
}

// What the chosen ones would give. The gauge rises, and begins anew with each level.
void UIPopup_RelicInfo_Upgrade::SetSelectedItem() {
  const UserRelicInfo &relic = *Relic(RelicKey), next = feeding_.Next();
  const TableRelicItemData& row = RelicRow(relic);
  const bool isHigher = next.Lv > relic.Lv;
  Level->Show(std::to_string(relic.Lv), isHigher ? std::to_string(next.Lv) : "");
  Value->Show(RelicValue(row, relic.Lv), isHigher ? RelicValue(row, next.Lv) : "");

  const RelicProgress progress(next);
  txt_Gauge->SetText(progress.text);
  if (prevLevel_ < next.Lv) gauge->SetTarget(0, true);
  const bool isMax = Table_Relic::Instance()->IsRelicMaxLevel(next.Tier, next.Lv);
  gauge->SetTarget(progress.share, isMax || prevLevel_ > next.Lv || progress.share < gauge->TargetFillAmount);
  prevLevel_ = next.Lv;
  SetButton();
}

void UIPopup_RelicInfo_Upgrade::SetButton() {
  go_EnableUpgradeButton->SetActive(feeding_.IsReady());
  go_DisableUpgradeButton->SetActive(!feeding_.IsReady());
}

void UIPopup_RelicInfo_Upgrade::OnClick_SelectTier(int tier) {
  feeding_.Switch(Tier(tier));
  RefreshList();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Autoselect() {
  feeding_.ChooseEnough();
  materials->Refresh();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Deselect() {
  feeding_.Clear();
  materials->Refresh();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Upgrade() {
  const int level = Relic(RelicKey)->Lv;
  if (!feeding_.Feed()) return;
  SoundManager::ActiveSound(SoundType::OutGame_Upgrade);
  if (Relic(RelicKey)->Lv > level) Head->Owner().Get<ClipPlayer>()->Play();
}
