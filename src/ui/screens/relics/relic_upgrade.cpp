#include "ui/screens/relics/relic_upgrade.h"

#include <climits>

#include "engine/view/clip.h"
#include "media/sound_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"

COMPONENT(UIPopup_RelicInfo_Ingredient_Item)
POPUP(UIPopup_RelicInfo_Upgrade)

void UIPopup_RelicInfo_Ingredient_Item::Show(int key, bool isSelected, bool isDim, UIItem_Slot::Callback onclick) {
  item->Initialize(key, false, {.ActiveEquiped = true, .ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true},
                   std::move(onclick));
  // Shows the sign for all decks, because any deck would lose the relic.
  item->SetEquip(UserDataManager::UserRelicData.IsInAnyDeck(key));
  go_Check->SetActive(isSelected);
  go_Dim->SetActive(isSelected || isDim);
}

namespace {
const UserRelicInfo* FindRelic(int key) { return UserDataManager::UserRelicData.GetUserRelicInfo(key); }
}  // namespace

void UIPopup_RelicInfo_Upgrade::Initialize() {
  Listen(PlayerDataChanged(PlayerTopic::Relics), [this] { Refresh(); });
}

void UIPopup_RelicInfo_Upgrade::OnEnter(int relicKey) {
  RelicKey = relicKey;
  selection_ = RelicUpgradeSelection(relicKey);
  shownLevel_ = INT_MAX;
  gauge->Initialize(0, 1);
  Refresh();
}

void UIPopup_RelicInfo_Upgrade::Refresh() {
  const UserRelicInfo* relic = FindRelic(RelicKey);
  if (!relic) return Close();
  selection_.DeselectUnusable();
  Head->Show(GetRelicRow(*relic));
  txt_Common->SetText(GetRelicRow(*relic).DefaultAbilityTitle());
  RefreshList();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::RefreshList() {
  materialKeys_ = selection_.GetSelectableKeys();
  for (size_t i = 0; i < go_TierOn.size(); ++i) {
    go_TierOn[i].SetActive(selection_.IsTierEnabled(Tier(i)));
    go_TierOff[i].SetActive(!selection_.IsTierEnabled(Tier(i)));
  }
  go_NoMaterials->SetActive(materialKeys_.empty());
  materials->Show(int(materialKeys_.size()), [this](Object& row, int index) {
    const int key = materialKeys_[size_t(index)];
    row.Get<UIPopup_RelicInfo_Ingredient_Item>()->Show(key, selection_.IsSelectItem(key), false,
                                                       [this, key](UIItem_Slot&) {
                                                         selection_.SelectUpgradeItem(key);
                                                         materials->Refresh();
                                                         SetSelectedItem();
                                                       });
  });
}

// Shows the relic as it would be after the upgrade. The gauge rises, and starts again from 0 with each new level.
void UIPopup_RelicInfo_Upgrade::SetSelectedItem() {
  const UserRelicInfo &relic = *FindRelic(RelicKey), next = selection_.GetResult();
  const TableRelicItemData& row = GetRelicRow(relic);
  const bool isHigher = next.Lv > relic.Lv;
  Level->Show(std::to_string(relic.Lv), isHigher ? std::to_string(next.Lv) : "");
  Value->Show(GetDefaultAbilityText(row, relic.Lv), isHigher ? GetDefaultAbilityText(row, next.Lv) : "");

  const RelicProgress progress(next);
  txt_Gauge->SetText(progress.text);
  if (shownLevel_ < next.Lv) gauge->SetTarget(0, true);
  const bool isMax = Table_Relic::Instance()->IsRelicMaxLevel(next.Tier, next.Lv);
  gauge->SetTarget(progress.ratio, isMax || shownLevel_ > next.Lv || progress.ratio < gauge->TargetFillAmount);
  shownLevel_ = next.Lv;
  SetButton();
}

void UIPopup_RelicInfo_Upgrade::SetButton() {
  go_EnableUpgradeButton->SetActive(selection_.CanUpgrade());
  go_DisableUpgradeButton->SetActive(!selection_.CanUpgrade());
}

void UIPopup_RelicInfo_Upgrade::OnClick_SelectTier(int tier) {
  selection_.ToggleTier(Tier(tier));
  RefreshList();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Autoselect() {
  selection_.SelectUntilMaxLevel();
  materials->Refresh();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Deselect() {
  selection_.DeselectAll();
  materials->Refresh();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Upgrade() {
  const int level = FindRelic(RelicKey)->Lv;
  if (!selection_.UpgradeRelic()) return;
  SoundManager::ActiveSound(SoundType::OutGame_Upgrade);
  if (FindRelic(RelicKey)->Lv > level) Head->Owner().Get<ClipPlayer>()->Play();
}
