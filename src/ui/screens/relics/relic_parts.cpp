/*
 * Fills the widgets that the relic popups share: a slot, a header and rows of abilities. The texts
 * and pictures come from Table_Relic, looked up by a relic's own ID or by an ID made from a kind
 * and a tier. A failed lookup gives an empty row or hides the ability row, so the functions that
 * take a row by reference don't check for null.
 */
#include "ui/screens/relics/relic_parts.h"

#include "media/sprite_manager.h"
#include "tables/ability_text.h"
#include "ui/kit/cards/tier_skin.h"

COMPONENT(UIRelicHeader)

const TableRelicItemData& GetRelicData(const UserRelicInfo& relic) {
  // The function returns a reference, so the fallback row must outlive the call.
  static const TableRelicItemData emptyRow;
  const TableRelicItemData* relicData = Table_Relic::Instance()->GetRelicData(relic.ID());
  return relicData ? *relicData : emptyRow;
}

std::string GetDefaultAbilityText(const TableRelicItemData& relicData, int level) {
  // A level below 1 counts as 1. With a rate of 1.5, levels 0 and 1 both give the text for 1.5,
  // and level 3 gives the text for 4.5.
  return Function::GetAbilityValueText(relicData.DefaultRate * float(std::max(1, level))) + "%";
}

void ShowRelicInSlot(UIItem_Slot_Relic& slot, const UserRelicInfo* relic, UIItem_Slot::TapCallback onclick) {
  // ID 0 marks an empty slot. The callback is passed on in that case too.
  slot.Initialize(relic ? relic->ID() : 0, byRelicTableId, {.ActiveLevel = true, .ActiveGauge = true},
                  std::move(onclick));
  if (!relic) return;
  const RelicProgress progress(*relic);
  slot.SetLevel(relic->Lv);
  static_cast<UIItem_Slot&>(slot).SetGauge(progress.text, progress.ratio);
}

void UIRelicHeader::Show(const TableRelicItemData& relicData) {
  ApplyTierSkins(Owner(), relicData.Tier());
  txt_Title->SetText(relicData.Name());
  img_Relic->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(relicData.RealID)));
  img_Tier->SetPicture("icon/Tier_" + Name(relicData.Tier()));
  txt_Tier->SetText(Function::GetTierLanguage(relicData.Tier()));
}

void ShowRelicAbility(UIAbilityRow& abilityRow, const TableRelicItemData& relicData, AbilityState state) {
  abilityRow.Show(
      relicData.Tier(),
      Function::GetCharacterAwakeLanguage(relicData.Ability, relicData.Rate, relicData.Target01, relicData.Target02),
      state);
}

void ShowRelicAbilities(const Widgets<UIAbilityRow>& abilityRows, int relicKind, Tier relicTier) {
  for (size_t i = 0; i < abilityRows.size(); ++i) {
    const TableRelicItemData* relicData =
        Table_Relic::Instance()->GetRelicData(Table_Relic::ConvertID(relicKind, Tier(i)));
    // The index of a row is its tier. If `relicTier` is 2, rows 0 to 2 are open and the rows from
    // 3 on are locked. A tier without a table row hides its ability row.
    abilityRows[i].Owner().SetActive(relicData);
    if (relicData)
      ShowRelicAbility(abilityRows[i], *relicData, relicTier < Tier(i) ? AbilityState::Locked : AbilityState::Open);
  }
}
