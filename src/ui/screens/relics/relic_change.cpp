#include "ui/screens/relics/relic_change.h"

#include "engine/view/clip.h"
#include "foundation/values/numbers.h"
#include "media/sound_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"

COMPONENT(UIRelicShelf)
POPUP(UIPopup_RelicChange)

namespace {
UserRelicData& Relics() { return UserDataManager::UserRelicData; }
int DeckNo() { return UserDataManager::UserHeroData.CurrentDeckNo; }
const UserRelicInfo* RelicIn(int slotNo) { return Relics().GetUserRelicInfo(Relics().GetDeck(DeckNo(), slotNo)); }

// Nothing where it would be 0, as with what helps the diner.
void ShowPower(const UserRelicInfo& relic, Object& whole, Label& text) {
  text.SetText(Function::FormatNumber(RelicRow(relic).GetRating(relic.Lv)));
  whole.SetActive(text.text != "0");
}
}  // namespace

void UIRelicShelf::Show(int slotNo, const UserRelicInfo* relic, bool isOpen, UIItem_Slot::Callback onclick) {
  const Table_Relic& table = *Table_Relic::Instance();
  const bool isUnlocked = table.IsUnlockRelicSlot(slotNo);
  Slot->Initialize(isUnlocked && relic ? relic->Key : -1, false,
                   {.ActiveNoti = true, .ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true},
                   isUnlocked ? std::move(onclick) : nullptr);
  go_Locked->SetActive(!isUnlocked);
  txt_UnlockLevel->SetText(Translate("Label_Level") + std::to_string(table.GetUnlockRelicSlotLevel(slotNo)));
  go_Free->SetActive(isUnlocked && !relic);
  go_Arrow->SetActive(isOpen);
  go_Power->SetActive(false);
  if (isUnlocked && relic) ShowPower(*relic, *go_Power, *txt_Power);
}

void UIPopup_RelicChange::Initialize() {
  for (const UIRelicShelf* shelf : Shelves) Listen(shelf->Owner().Get<ClipPlayer>()->ended, [this] { Close(); });
}

void UIPopup_RelicChange::OnEnter(int relicKey) {
  relicKey_ = relicKey;
  const UserRelicInfo* relic = Relics().GetUserRelicInfo(relicKey);
  if (!relic) return Close();
  Head->Show(RelicRow(*relic));
  txt_ChangeLevel->SetText(std::to_string(relic->Lv));
  ShowPower(*relic, *go_ChangePower, *txt_ChangePower);
  SetDeckSlot(*relic);
}

bool UIPopup_RelicChange::Accepts(int slotNo, const UserRelicInfo& relic) const {
  if (!Table_Relic::Instance()->IsUnlockRelicSlot(slotNo)) return false;
  const UserRelicInfo* old = RelicIn(slotNo);
  return !Relics().IsEquipRelic(relic.RealID) || (old && old->RealID == relic.RealID);
}

void UIPopup_RelicChange::SetDeckSlot(const UserRelicInfo& relic) {
  const bool isDuplicate = Relics().IsEquipRelic(relic.RealID);
  go_DuplicateWarning->SetActive(isDuplicate);
  go_Question->SetActive(!isDuplicate);
  for (int slot = 1; slot <= int(Shelves.size()); ++slot)
    Shelves[size_t(slot - 1)].Show(slot, RelicIn(slot), Accepts(slot, relic),
                                   [this, slot](UIItem_Slot&) { OnClick_Slot(slot); });
}

// The new one lands on the shelf, and that ends the popup.
void UIPopup_RelicChange::OnClick_Slot(int slotNo) {
  const UserRelicInfo* relic = Relics().GetUserRelicInfo(relicKey_);
  if (!relic || Relics().IsEquip(relicKey_)) return Close();
  if (!Accepts(slotNo, *relic)) return;
  Relics().SwapDeck(DeckNo(), slotNo, relicKey_);
  SoundManager::ActiveSound(SoundType::OutGame_Build);
  UIRelicShelf& shelf = Shelves[size_t(slotNo - 1)];
  for (int slot = 1; slot <= int(Shelves.size()); ++slot)
    Shelves[size_t(slot - 1)].Show(slot, RelicIn(slot), false, {});
  shelf.Owner().Get<ClipPlayer>()->Play();
}
