/*
 * Lets the player choose the ingredients of an evolution and previews the result. The selection
 * and its rules live in `evolution_`; this popup only draws them and passes taps on. RefreshAll
 * rebuilds everything when the owned relics change, while RefreshSelection redraws only what
 * depends on the selection. OnClick_Evolve carries out the evolution and gives the old relics to
 * the result popup.
 */
#include "ui/screens/relics/relic_evolution.h"

#include "engine/view/clip.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/screens/relics/relic_evolution_result.h"
#include "ui/screens/relics/relic_upgrade.h"

POPUP(UIPopup_RelicInfo_Evolve)

namespace {
const UserRelicInfo* FindRelic(int relicKey) { return UserDataManager::UserRelicData.GetUserRelicInfo(relicKey); }
// The popup shows a stove with three burners. The evolving relic is on the middle burner, and the two relics that the
// evolution uses up are on the others.
constexpr size_t evolvingRelicCellIndex = 1;
// Skips the middle cell: slot 0 uses cell 0, and slot 1 uses cell 2.
size_t GetIngredientCellIndex(int slotIndex) { return slotIndex == 0 ? 0 : 2; }
}  // namespace

void UIPopup_RelicInfo_Evolve::Initialize() {
  // Evolving, too, changes the owned relics, so this popup also updates or closes through this
  // signal.
  Listen(PlayerDataChanged(PlayerTopic::Relics), [this] { RefreshAll(); });
}

void UIPopup_RelicInfo_Evolve::OnEnter(int relicKey) {
  RelicKey = relicKey;
  // A new object drops the selection that was made for the previous relic.
  evolution_ = RelicEvolution(relicKey);
  gauge->Initialize(emptyGauge, fullGauge);
  RefreshAll();
}

void UIPopup_RelicInfo_Evolve::RefreshAll() {
  const UserRelicInfo* relic = FindRelic(RelicKey);
  const TableRelicItemData* evolvedRelicData = relic ? GetRelicData(*relic).GetNextTierData() : nullptr;
  // This also covers a relic that the player no longer owns, because `evolvedRelicData` is null
  // then too. The code below may therefore use `relic` without a check.
  if (!evolvedRelicData) return Close();  // the relic has reached the highest tier
  // Must come before the slots and the list are drawn, or they could show selected relics that
  // can't be used any more.
  evolution_.DeselectUnusableRelics();
  ApplyTierSkins(Owner(), relic->Tier);
  txt_Title->SetText(evolvedRelicData->Name());
  item_Target->Initialize(evolvedRelicData->ID, byRelicTableId, {});
  ShowRelicAbility(*Ability, *evolvedRelicData, AbilityState::New);
  relicCells[evolvingRelicCellIndex].Initialize(RelicKey, byOwnedRelicKey,
                                                {.ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true});
  // Kept in a member, because the list callback finds the relic of a cell by its index, also when
  // RefreshSelection refreshes the list later.
  selectableRelicKeys_ = evolution_.GetSelectableRelicKeys();
  materials->Show(int(selectableRelicKeys_.size()), [this](Object& cell, int index) {
    const int relicKey = selectableRelicKeys_[size_t(index)];
    // The selected and dimmed states are read each time a cell is drawn, so refreshing the list is
    // enough to update them after a tap.
    cell.Get<UIPopup_RelicInfo_Ingredient_Item>()->Show(
        relicKey, evolution_.IsSelectItem(relicKey), evolution_.IsDim(FindRelic(relicKey)->Tier),
        [this, relicKey](UIItem_Slot& tappedCell) { ToggleIngredient(relicKey, tappedCell.Owner()); });
  });
  SetSelectedItem();
  RefreshEvolveInfo();
}

// Leaves `selectableRelicKeys_` as it is, so the cells keep their relics and only their marks
// change.
void UIPopup_RelicInfo_Evolve::RefreshSelection() {
  SetSelectedItem();
  RefreshEvolveInfo();
  materials->Refresh();
}

void UIPopup_RelicInfo_Evolve::SetSelectedItem() {
  for (int slotIndex = 0; slotIndex < RelicEvolution::IngredientSlotCount; ++slotIndex) {
    // One slot can hold several relics, which appear as one merged relic. It is a local copy, so
    // the pointer passed below is valid only during this pass of the loop.
    const std::optional<UserRelicInfo> relic = evolution_.GetMergedRelicInSlot(slotIndex);
    const size_t cellIndex = GetIngredientCellIndex(slotIndex);
    // Only a filled slot gets a callback, and OnClick_Unselect relies on that.
    ShowRelicInSlot(
        relicCells[cellIndex], relic ? &*relic : nullptr,
        relic ? [this, slotIndex](UIItem_Slot&) { OnClick_Unselect(slotIndex); } : UIItem_Slot::TapCallback());
    go_Flames[cellIndex].SetActive(relic.has_value());
  }
}

void UIPopup_RelicInfo_Evolve::RefreshEvolveInfo() {
  // Needs an owned relic. RefreshAll makes sure of that before it calls this method.
  const UserRelicInfo& relic = *FindRelic(RelicKey);
  // A preview with the current selection. The level and its maximum both come from this result, so
  // level 3 with a maximum of 10 appears as "3/10".
  const UserRelicInfo evolvedRelic = evolution_.GetResult();
  const TableRelicItemData& relicData = GetRelicData(relic);
  txt_NextLevel->SetText(
      FormatText("{0}/{1}", evolvedRelic.Lv, Table_Relic::Instance()->GetRelicMaxLevel(evolvedRelic.Tier)));
  gauge->SetTarget(RelicProgress(evolvedRelic).ratio, withoutAnimation);
  txt_DefaultAbilityTitle->SetText(relicData.DefaultAbilityTitle());
  Value->Show(GetDefaultAbilityText(relicData, relic.Lv),
              GetDefaultAbilityText(GetRelicData(evolvedRelic), evolvedRelic.Lv));
  // The button and the guide text exclude each other: the text is visible until the selection is
  // complete.
  const bool isReady = evolution_.GetEnableEvolve();
  go_Ready->SetActive(isReady);
  go_EvolveGuideText->Owner().SetActive(!isReady);
  go_EvolveGuideText->SetTranslationKey(relic.Tier == Tier::Normal ? "Desc_RelicEvolve_Normal" : "Desc_RelicEvolve");
  go_EvolveButton->SetActive(isReady);
}

// Selects or deselects a relic. If the relic fills a slot, its picture moves from `tappedCell` to this slot.
void UIPopup_RelicInfo_Evolve::ToggleIngredient(int relicKey, const Object& tappedCell) {
  // Remembers which slots were filled, because only a slot that changes from empty to filled gets
  // the animation. Adding a relic to a filled slot or deselecting one moves nothing.
  const bool wasSlotFilled[] = {evolution_.GetMergedRelicInSlot(0).has_value(),
                                evolution_.GetMergedRelicInSlot(1).has_value()};
  // Must be read before RefreshSelection, which refreshes the list that contains this cell.
  const Vec2 startPosition = tappedCell.WorldPosition();
  evolution_.SelectEvolveItem(relicKey);
  RefreshSelection();
  for (int slotIndex = 0; slotIndex < RelicEvolution::IngredientSlotCount; ++slotIndex) {
    const bool isNewlyFilled = !wasSlotFilled[slotIndex] && evolution_.GetMergedRelicInSlot(slotIndex);
    if (!isNewlyFilled) continue;
    TweenPosition_Local& hopTween = Hops[size_t(slotIndex)];
    // An earlier hop may still be running. It is stopped and its object put back to the local
    // origin, so that WorldPosition below gives the resting place in the slot.
    hopTween.Stop();
    hopTween.Owner().SetPosition({});
    // Starts at the offset of the tapped cell and ends at the local origin. With the cell at (100,
    // 500) and the slot at (300, 200), the hop starts at (-200, 300).
    hopTween.SetPosition(startPosition - hopTween.Owner().WorldPosition(), {});
    hopTween.Play();
    relicCells[GetIngredientCellIndex(slotIndex)].Owner().Get<ClipPlayer>()->Play();
  }
}

void UIPopup_RelicInfo_Evolve::OnClick_Unselect(int slotIndex) {
  // Several merged relics are removed together. A single relic is deselected by its own key, and
  // the dereference is valid because only filled slots can be tapped.
  if (evolution_.HasSeveralRelicsInSlot(slotIndex)) {
    evolution_.ClearSlot(slotIndex);
  } else {
    const int keyToDeselect = evolution_.GetMergedRelicInSlot(slotIndex)->Key;
    evolution_.SelectEvolveItem(keyToDeselect);  // deselects a selected relic
  }
  RefreshSelection();
}

void UIPopup_RelicInfo_Evolve::OnClick_Evolve() {
  const int relicKey = RelicKey;  // a copy, because this popup closes if the relic becomes a legend
  std::vector<UserRelicInfo> relicsBeforeEvolution = evolution_.Evolve();
  // The list holds the relics as they were before the evolution. If it is empty, there is no
  // result to show.
  if (!relicsBeforeEvolution.empty()) UIPopup_Relicinfo_Evolve_Result::Open(relicKey, std::move(relicsBeforeEvolution));
}
