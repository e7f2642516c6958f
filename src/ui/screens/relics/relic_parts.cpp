#include "ui/screens/relics/relic_parts.h"

#include "media/sprite_manager.h"
#include "tables/ability_text.h"
#include "ui/kit/cards/tier_skin.h"

COMPONENT(UIRelicHeader)

const TableRelicItemData& GetRelicRow(const UserRelicInfo& relic) {
  static const TableRelicItemData emptyRow;
  const TableRelicItemData* row = Table_Relic::Instance()->GetRelicData(relic.ID());
  return row ? *row : emptyRow;
}

std::string GetDefaultAbilityText(const TableRelicItemData& row, int level) {
  return Function::GetAbilityValueText(row.DefaultRate * float(std::max(1, level))) + "%";
}

void ShowRelicInSlot(UIItem_Slot_Relic& slot, const UserRelicInfo* relic, UIItem_Slot::TapCallback onclick) {
  slot.Initialize(relic ? relic->ID() : 0, tableRelic, {.ActiveLevel = true, .ActiveGauge = true}, std::move(onclick));
  if (!relic) return;
  const RelicProgress progress(*relic);
  slot.SetLevel(relic->Lv);
  static_cast<UIItem_Slot&>(slot).SetGauge(progress.text, progress.ratio);
}

void UIRelicHeader::Show(const TableRelicItemData& row) {
  ApplyTierSkins(Owner(), row.Tier());
  txt_Title->SetText(row.Name());
  img_Relic->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(row.RealID)));
  img_Tier->SetPicture("icon/Tier_" + Name(row.Tier()));
  txt_Tier->SetText(Function::GetTierLanguage(row.Tier()));
}

void ShowRelicAbility(UIAbilityRow& abilityRow, const TableRelicItemData& row, AbilityState state) {
  abilityRow.Show(row.Tier(), Function::GetCharacterAwakeLanguage(row.Ability, row.Rate, row.Target01, row.Target02),
                  state);
}

void ShowRelicAbilities(const Widgets<UIAbilityRow>& abilityRows, int relicKind, Tier relicTier) {
  for (size_t i = 0; i < abilityRows.size(); ++i) {
    const TableRelicItemData* row = Table_Relic::Instance()->GetRelicData(Table_Relic::ConvertID(relicKind, Tier(i)));
    abilityRows[i].Owner().SetActive(row);
    if (row) ShowRelicAbility(abilityRows[i], *row, relicTier < Tier(i) ? AbilityState::Locked : AbilityState::Open);
  }
}
