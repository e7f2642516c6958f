#include "ui/screens/relics/relic_parts.h"

#include "media/sprite_manager.h"
#include "tables/ability_text.h"
#include "ui/kit/cards/tier_skin.h"

COMPONENT(UIRelicHeader)

const TableRelicItemData& GetRelicRow(const UserRelicInfo& relic) {
  static const TableRelicItemData emptyRow;
  const TableRelicItemData* relicRow = Table_Relic::Instance()->GetRelicData(relic.ID());
  return relicRow ? *relicRow : emptyRow;
}

std::string GetDefaultAbilityText(const TableRelicItemData& relicRow, int level) {
  return Function::GetAbilityValueText(relicRow.DefaultRate * float(std::max(1, level))) + "%";
}

void ShowRelicInSlot(UIItem_Slot_Relic& slot, const UserRelicInfo* relic, UIItem_Slot::TapCallback onclick) {
  slot.Initialize(relic ? relic->ID() : 0, byRelicTableId, {.ActiveLevel = true, .ActiveGauge = true},
                  std::move(onclick));
  if (!relic) return;
  const RelicProgress progress(*relic);
  slot.SetLevel(relic->Lv);
  static_cast<UIItem_Slot&>(slot).SetGauge(progress.text, progress.ratio);
}

void UIRelicHeader::Show(const TableRelicItemData& relicRow) {
  ApplyTierSkins(Owner(), relicRow.Tier());
  txt_Title->SetText(relicRow.Name());
  img_Relic->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(relicRow.RealID)));
  img_Tier->SetPicture("icon/Tier_" + Name(relicRow.Tier()));
  txt_Tier->SetText(Function::GetTierLanguage(relicRow.Tier()));
}

void ShowRelicAbility(UIAbilityRow& abilityRow, const TableRelicItemData& relicRow, AbilityState state) {
  abilityRow.Show(
      relicRow.Tier(),
      Function::GetCharacterAwakeLanguage(relicRow.Ability, relicRow.Rate, relicRow.Target01, relicRow.Target02),
      state);
}

void ShowRelicAbilities(const Widgets<UIAbilityRow>& abilityRows, int relicKind, Tier relicTier) {
  for (size_t i = 0; i < abilityRows.size(); ++i) {
    const TableRelicItemData* relicRow =
        Table_Relic::Instance()->GetRelicData(Table_Relic::ConvertID(relicKind, Tier(i)));
    abilityRows[i].Owner().SetActive(relicRow);
    if (relicRow)
      ShowRelicAbility(abilityRows[i], *relicRow, relicTier < Tier(i) ? AbilityState::Locked : AbilityState::Open);
  }
}
