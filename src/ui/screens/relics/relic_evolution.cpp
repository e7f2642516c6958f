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
const UserRelicInfo* FindRelic(int key) { return UserDataManager::UserRelicData.GetUserRelicInfo(key); }
// The popup shows a stove with three burners. The evolving relic is on the middle burner, and the two relics that the
// evolution uses up are on the others.
constexpr size_t evolvingRelicBurner = 1;
size_t GetBurnerIndex(int slot) { return slot == 0 ? 0 : 2; }
}  // namespace

void UIPopup_RelicInfo_Evolve::Initialize() {
  Listen(PlayerDataChanged(PlayerTopic::Relics), [this] { RefreshAll(); });
}

void UIPopup_RelicInfo_Evolve::OnEnter(int relicKey) {
  RelicKey = relicKey;
  evolution_ = RelicEvolution(relicKey);
  gauge->Initialize(0, 1);
  RefreshAll();
}

void UIPopup_RelicInfo_Evolve::RefreshAll() {
  const UserRelicInfo* relic = FindRelic(RelicKey);
  const TableRelicItemData* evolvedRelicRow = relic ? GetRelicRow(*relic).GetNextTierData() : nullptr;
  if (!evolvedRelicRow) return Close();  // the relic has reached the highest tier
  evolution_.DeselectUnusable();
  ApplyTierSkins(Owner(), relic->Tier);
  txt_Title->SetText(evolvedRelicRow->Name());
  item_Target->Initialize(evolvedRelicRow->ID, tableRelic, {});
  ShowRelicAbility(*Ability, *evolvedRelicRow, AbilityState::New);
  item_Selected[evolvingRelicBurner].Initialize(RelicKey, ownedRelic,
                                                {.ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true});
  materialRelicKeys_ = evolution_.GetSelectableRelicKeys();
  materials->Show(int(materialRelicKeys_.size()), [this](Object& cell, int index) {
    const int key = materialRelicKeys_[size_t(index)];
    cell.Get<UIPopup_RelicInfo_Ingredient_Item>()->Show(
        key, evolution_.IsSelectItem(key), evolution_.IsDim(FindRelic(key)->Tier),
        [this, key](UIItem_Slot& tappedCell) { SelectMaterial(key, tappedCell.Owner()); });
  });
  SetSelectedItem();
  RefreshEvolveInfo();
}

void UIPopup_RelicInfo_Evolve::RefreshSelection() {
  SetSelectedItem();
  RefreshEvolveInfo();
  materials->Refresh();
}

void UIPopup_RelicInfo_Evolve::SetSelectedItem() {
  for (int slot = 0; slot < RelicEvolution::SlotCount; ++slot) {
    const std::optional<UserRelicInfo> relic = evolution_.GetRelicInSlot(slot);
    const size_t burner = GetBurnerIndex(slot);
    ShowRelicInSlot(item_Selected[burner], relic ? &*relic : nullptr,
                    relic ? [this, slot](UIItem_Slot&) { OnClick_Unselect(slot); } : UIItem_Slot::TapCallback());
    go_Flames[burner].SetActive(relic.has_value());
  }
}

void UIPopup_RelicInfo_Evolve::RefreshEvolveInfo() {
  const UserRelicInfo& relic = *FindRelic(RelicKey);
  const UserRelicInfo evolvedRelic = evolution_.GetResult();
  const TableRelicItemData& row = GetRelicRow(relic);
  txt_NextLevel->SetText(
      FormatText("{0}/{1}", evolvedRelic.Lv, Table_Relic::Instance()->GetRelicMaxLevel(evolvedRelic.Tier)));
  gauge->SetTarget(RelicProgress(evolvedRelic).ratio, withoutAnimation);
  txt_Common->SetText(row.DefaultAbilityTitle());
  Value->Show(GetDefaultAbilityText(row, relic.Lv), GetDefaultAbilityText(GetRelicRow(evolvedRelic), evolvedRelic.Lv));
  const bool isReady = evolution_.GetEnableEvolve();
  go_Ready->SetActive(isReady);
  go_EvolveGuideText->Owner().SetActive(!isReady);
  go_EvolveGuideText->SetKey(relic.Tier == Tier::Normal ? "Desc_RelicEvolve_Normal" : "Desc_RelicEvolve");
  go_EvolveButton->SetActive(isReady);
}

// Selects or deselects a relic. If the relic fills a slot, its picture moves from `tappedCell` to this slot.
void UIPopup_RelicInfo_Evolve::SelectMaterial(int key, const Object& tappedCell) {
  const bool wasSlotFilled[] = {evolution_.GetRelicInSlot(0).has_value(), evolution_.GetRelicInSlot(1).has_value()};
  const Vec2 startPosition = tappedCell.WorldPosition();
  evolution_.SelectEvolveItem(key);
  RefreshSelection();
  for (int slot = 0; slot < RelicEvolution::SlotCount; ++slot) {
    const bool isNewlyFilled = !wasSlotFilled[slot] && evolution_.GetRelicInSlot(slot);
    if (!isNewlyFilled) continue;
    TweenPosition_Local& hop = Hops[size_t(slot)];
    hop.Stop();
    hop.Owner().SetPosition({});
    hop.SetPosition(startPosition - hop.Owner().WorldPosition(), {});
    hop.Play();
    item_Selected[GetBurnerIndex(slot)].Owner().Get<ClipPlayer>()->Play();
  }
}

void UIPopup_RelicInfo_Evolve::OnClick_Unselect(int slot) {
  if (evolution_.IsSlotMerged(slot)) {
    evolution_.ClearSlot(slot);
  } else {
    const int keyToDeselect = evolution_.GetRelicInSlot(slot)->Key;
    evolution_.SelectEvolveItem(keyToDeselect);  // deselects a selected relic
  }
  RefreshSelection();
}

void UIPopup_RelicInfo_Evolve::OnClick_Evolve() {
  const int key = RelicKey;  // a copy, because this popup closes if the relic becomes a legend
  std::vector<UserRelicInfo> usedRelics = evolution_.Evolve();
  if (!usedRelics.empty()) UIPopup_Relicinfo_Evolve_Result::Open(key, std::move(usedRelics));
}
