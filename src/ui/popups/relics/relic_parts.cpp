/*
 * Turns the table rows and the user's data of a relic into what popups show: texts, pictures, a
 * gauge and a list of bonuses per tier. RelicProgress computes the text and share that ShowRelic
 * puts on a slot, and ShowRelicAbilities fills one UIRelicAbility for each tier.
 */
#include "ui/popups/relics/relic_parts.h"

#include "foundation/text_format.h"
#include "services/sprite_manager.h"
#include "tables/ability_text.h"
#include "tables/language.h"
#include "ui/kit/tier_look.h"

COMPONENT(UIRelicHead)
COMPONENT(UIRelicAbility)

const TableRelicItemData& RelicRow(const UserRelicInfo& relic) {
  // Static, because the function returns a reference: a relic without a row gets this default row,
  // which must outlive the call.
  static const TableRelicItemData none;
  const TableRelicItemData* row = Table_Relic::Instance()->GetRelicData(relic.ID());
  return row ? *row : none;
}

// Level 0 counts as level 1. With a DefaultRate of 1.5, level 3 gives "4.5%", and levels 0 and 1
// both give "1.5%".
std::string RelicValue(const TableRelicItemData& row, int level) {
  return FormatText("{0}%", row.DefaultRate * float(std::max(1, level)));
}

// Experience counts from a relic's first level on; here that of the present one does.
RelicProgress::RelicProgress(const UserRelicInfo& relic) {
  const Table_Relic& table = *Table_Relic::Instance();
  const TableRelicUpgradeData* next = table.GetRelicUpgradeData(relic.Tier, relic.Lv);
  // At the highest level the share keeps its default of 1, so the gauge is full.
  if (!next || table.IsRelicMaxLevel(relic.Tier, relic.Lv)) {
    text = Table_Language::Instance()->GetLanguage("Label_Max");
    return;
  }
  // The row of the level before tells where the present level began. If that row has 100, the next
  // one 250 and the relic 160, the text is "60/150". Without such a row, counting starts at 0.
  const TableRelicUpgradeData* last = table.GetRelicUpgradeData(relic.Tier, relic.Lv - 1);
  const float passed = last ? last->Exp : 0;
  text = FormatText("{0}/{1}", relic.Exp - passed, next->Exp - passed);
  share = table.GetRelicExpFillAmount(relic.Tier, relic.Lv, relic.Exp);
}

void ShowRelic(UIItem_Slot_Relic& slot, const UserRelicInfo* relic, UIItem_Slot::Callback onclick) {
  slot.Initialize(relic ? relic->ID() : 0, true, {.ActiveLevel = true, .ActiveGauge = true}, std::move(onclick));
  // An empty slot has been set up with ID 0 and gets no level or gauge.
  if (!relic) return;
  const RelicProgress progress(*relic);
  slot.SetLevel(relic->Lv);
  static_cast<UIItem_Slot&>(slot).SetGauge(progress.text, progress.share);
}

void UIRelicHead::Show(const TableRelicItemData& row) {
  SetTier(Owner(), row.Tier());
  txt_Title->SetText(row.Name());
  img_Relic->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(row.RealID)));
  img_Tier->SetPicture("icon/Tier_" + Name(row.Tier()));
  txt_Tier->SetText(Function::GetTierLanguage(row.Tier()));
}

void UIRelicAbility::Show(const TableRelicItemData& row, bool isLocked) {
  img_Tier->SetPicture("icon/Tier_" + Name(row.Tier()));
  txt_Ability->SetText(Function::GetCharacterAwakeLanguage(row.Ability, row.Rate, row.Target01, row.Target02));
  txt_Ability->tint = Color().WithAlpha(isLocked ? 0.6f : 1);
  Image& ground = *Owner().Get<Image>();
  ground.SetPicture("ui/inset");
  ground.tint = isLocked ? Color().WithAlpha(0.5f) : Color{0xff, 0xe9, 0xb0, 0xff};
  go_Open->SetActive(!isLocked);
  go_Lock->SetActive(isLocked);
  go_New->SetActive(false);
}

void UIRelicAbility::ShowNew(const TableRelicItemData& row) {
  // Show sets everything for an unlocked bonus; the lines below replace the ground and swap the
  // open mark for the new one, so they must come after it.
  Show(row, false);
  Image& ground = *Owner().Get<Image>();
  ground.SetPicture("ui/tile-gold");
  ground.tint = Color();
  go_Open->SetActive(false);
  go_New->SetActive(true);
}

void ShowRelicAbilities(const Widgets<UIRelicAbility>& rows, int realID, Tier tier) {
  for (size_t i = 0; i < rows.size(); ++i) {
    const TableRelicItemData* row = Table_Relic::Instance()->GetRelicData(Table_Relic::ConvertID(realID, Tier(i)));
    rows[i].Owner().SetActive(row);
    // The index of a row is its tier. A relic of Tier(1) has rows 0 and 1 open and the higher ones
    // locked.
    if (row) rows[i].Show(*row, tier < Tier(i));
  }
}
