/*
 * Runs the popup in which the player picks relics as ingredients and upgrades another relic with
 * them. The choice lives in relicUpgrade_; the click handlers change it and then redraw the list
 * and the preview from it. Refresh redraws everything when the popup opens and when the relic data
 * changes, and closes the popup if the relic is gone. The preview compares the stored relic with
 * the result of the selection, so nothing is used up until OnClick_Upgrade.
 */
#include "ui/screens/relics/relic_upgrade.h"

#include <climits>

#include "engine/view/clip.h"
#include "media/sound_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"

COMPONENT(UIPopup_RelicInfo_Ingredient_Item)
POPUP(UIPopup_RelicInfo_Upgrade)

void UIPopup_RelicInfo_Ingredient_Item::Show(int relicKey, bool isSelected, bool isDim,
                                             UIItem_Slot::TapCallback onclick) {
  relicCell_->Initialize(relicKey, byOwnedRelicKey,
                         {.ActiveEquiped = true, .ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true},
                         std::move(onclick));
  // Shows a warning if the relic is in one of the decks.
  relicCell_->SetEquip(UserDataManager::UserRelicData.IsInAnyDeck(relicKey));
  go_Check->SetActive(isSelected);
  // A selected relic is dimmed even if the caller passes false for `isDim`.
  go_Dim->SetActive(isSelected || isDim);
}

namespace {
const UserRelicInfo* FindRelic(int relicKey) { return UserDataManager::UserRelicData.GetUserRelicInfo(relicKey); }
}  // namespace

void UIPopup_RelicInfo_Upgrade::Initialize() {
  // OnClick_Upgrade doesn't redraw the popup itself. It relies on this listener, which runs when
  // the relic data is reported as changed.
  Listen(PlayerDataChanged(PlayerTopic::Relics), [this] { Refresh(); });
}

void UIPopup_RelicInfo_Upgrade::OnEnter(int relicKey) {
  RelicKey = relicKey;
  // Starts a new selection, so that ingredients chosen for an earlier relic don't carry over.
  relicUpgrade_ = RelicUpgradeSelection(relicKey);
  constexpr int noLevelShownYet = INT_MAX;  // the progress bar shows a lower level without an animation
  // Must be set before Refresh. Any real level is lower than this value, so the first call of
  // SetSelectedItem places the bar without an animation.
  lastShownLevel_ = noLevelShownYet;
  gauge->Initialize(emptyGauge, fullGauge);
  Refresh();
}

void UIPopup_RelicInfo_Upgrade::Refresh() {
  const UserRelicInfo* relic = FindRelic(RelicKey);
  // SetSelectedItem dereferences the relic without a check, so a missing relic has to end here.
  if (!relic) return Close();
  // Comes before the list and the preview are drawn, because both read the selection.
  relicUpgrade_.DeselectUnusableRelics();
  RelicHeader->Show(GetRelicData(*relic));
  txt_DefaultAbilityTitle->SetText(GetRelicData(*relic).DefaultAbilityTitle());
  RefreshList();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::RefreshList() {
  // The keys are kept in a member because the list's callback reads them again at each later
  // materials->Refresh().
  selectableRelicKeys_ = relicUpgrade_.GetSelectableRelicKeys();
  for (size_t i = 0; i < go_TierOn.size(); ++i) {
    go_TierOn[i].SetActive(relicUpgrade_.IsTierEnabled(Tier(i)));
    go_TierOff[i].SetActive(!relicUpgrade_.IsTierEnabled(Tier(i)));
  }
  go_NoMaterials->SetActive(selectableRelicKeys_.empty());
  materials->Show(int(selectableRelicKeys_.size()), [this](Object& cell, int index) {
    const int relicKey = selectableRelicKeys_[size_t(index)];
    constexpr bool isDim = false;
    cell.Get<UIPopup_RelicInfo_Ingredient_Item>()->Show(relicKey, relicUpgrade_.IsSelectItem(relicKey), isDim,
                                                        [this, relicKey](UIItem_Slot&) {
                                                          // The tap handler holds the key and not the index,
                                                          // so it still means the same relic if the list of
                                                          // keys changes.
                                                          relicUpgrade_.SelectUpgradeItem(relicKey);
                                                          materials->Refresh();
                                                          SetSelectedItem();
                                                        });
  });
}

// Shows the level and ability after the upgrade. The progress bar fills once for each level that the relic gains.
void UIPopup_RelicInfo_Upgrade::SetSelectedItem() {
  const UserRelicInfo& relic = *FindRelic(RelicKey);
  const UserRelicInfo upgradedRelic = relicUpgrade_.GetResult();
  const TableRelicItemData& relicData = GetRelicData(relic);
  const bool gainsLevel = upgradedRelic.Lv > relic.Lv;
  Level->Show(std::to_string(relic.Lv), gainsLevel ? std::to_string(upgradedRelic.Lv) : "");
  Value->Show(GetDefaultAbilityText(relicData, relic.Lv),
              gainsLevel ? GetDefaultAbilityText(relicData, upgradedRelic.Lv) : "");

  const RelicProgress progress(upgradedRelic);
  txt_Gauge->SetText(progress.text);
  // Suppose the bar shows level 3 at 0.8 and the new result is level 5 at 0.3. The bar restarts at
  // 0 and then fills to 0.3. Without the restart, 0.3 would count as lower than 0.8, and the bar
  // would jump there.
  if (upgradedRelic.Lv > lastShownLevel_) gauge->SetTarget(0, withoutAnimation);
  const bool isMaxLevel = Table_Relic::Instance()->IsRelicMaxLevel(upgradedRelic.Tier, upgradedRelic.Lv);
  const bool isProgressLower = upgradedRelic.Lv < lastShownLevel_ || progress.ratio < gauge->TargetFillAmount;
  gauge->SetTarget(progress.ratio, isMaxLevel || isProgressLower ? withoutAnimation : withAnimation);
  // Set last, because the two comparisons above need the level from the previous call.
  lastShownLevel_ = upgradedRelic.Lv;
  SetButton();
}

void UIPopup_RelicInfo_Upgrade::SetButton() {
  go_EnableUpgradeButton->SetActive(relicUpgrade_.CanUpgrade());
  go_DisableUpgradeButton->SetActive(!relicUpgrade_.CanUpgrade());
}

void UIPopup_RelicInfo_Upgrade::OnClick_SelectTier(int tier) {
  relicUpgrade_.ToggleTier(Tier(tier));
  // Changing a tier changes which relics are listed, so the keys must be collected again. The
  // other handlers only redraw the rows.
  RefreshList();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Autoselect() {
  relicUpgrade_.SelectUntilMaxLevel();
  materials->Refresh();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Deselect() {
  relicUpgrade_.DeselectAll();
  materials->Refresh();
  SetSelectedItem();
}

void UIPopup_RelicInfo_Upgrade::OnClick_Upgrade() {
  // Read before the upgrade, because the upgrade changes the relic. The relic is looked up again
  // afterwards instead of keeping a pointer across the change.
  const int previousLevel = FindRelic(RelicKey)->Lv;
  const bool wereIngredientsUsed = relicUpgrade_.UpgradeRelic();
  if (!wereIngredientsUsed) return;
  SoundManager::ActiveSound(SoundType::OutGame_Upgrade);
  // The sound plays for each upgrade that used ingredients, but the header's clip plays only if
  // the relic gained a level.
  if (FindRelic(RelicKey)->Lv > previousLevel) RelicHeader->Owner().Get<ClipPlayer>()->Play();
}
