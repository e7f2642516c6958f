/*
 * Lets the player choose a deck slot for one relic. OnEnter remembers the relic's key, and
 * SetDeckSlot draws each slot with an arrow where CanPutRelicInSlot allows the relic. A tap goes
 * to OnClick_Slot, which checks the rule again, changes the deck and redraws the slots without
 * callbacks. The popup then stays open only until the clip of the tapped slot ends.
 */
#include "ui/screens/relics/relic_change.h"

#include "engine/view/clip.h"
#include "foundation/values/numbers.h"
#include "media/sound_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"

COMPONENT(UIDeckRelicSlot)
POPUP(UIPopup_RelicChange)

namespace {
UserRelicData& GetOwnedRelics() { return UserDataManager::UserRelicData; }
int GetCurrentDeckNo() { return UserDataManager::UserHeroData.CurrentDeckNo; }
// Goes from the slot to the relic key in the current deck, and from the key to the owned relic.
// Callers treat null as a free slot.
const UserRelicInfo* FindRelicInSlot(int slotNo) {
  return GetOwnedRelics().GetUserRelicInfo(GetOwnedRelics().GetDeck(GetCurrentDeckNo(), slotNo));
}

// Shows the relic's rating in `powerText`. Hides `powerObject` if the rating is 0.
void ShowRelicPower(const UserRelicInfo& relic, Object& powerObject, Label& powerText) {
  powerText.SetText(Function::FormatNumber(GetRelicData(relic).GetRating(relic.Lv)));
  // Compares the formatted text, not the number, so a rating that is displayed as "0" is hidden
  // too.
  powerObject.SetActive(powerText.text != "0");
}
}  // namespace

void UIDeckRelicSlot::Show(int slotNo, const UserRelicInfo* relic, bool canPutRelicHere,
                           UIItem_Slot::TapCallback onclick) {
  const Table_Relic& table = *Table_Relic::Instance();
  // A locked slot shows neither a relic nor the free mark, and it gets no tap callback, whatever
  // the caller passes.
  const bool isUnlocked = table.IsUnlockRelicSlot(slotNo);
  constexpr int noRelic = -1;
  Slot->Initialize(isUnlocked && relic ? relic->Key : noRelic, byOwnedRelicKey,
                   {.ActiveNoti = true, .ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true},
                   isUnlocked ? std::move(onclick) : nullptr);
  go_Locked->SetActive(!isUnlocked);
  txt_UnlockLevel->SetText(Translate("Label_Level") + std::to_string(table.GetUnlockRelicSlotLevel(slotNo)));
  go_Free->SetActive(isUnlocked && !relic);
  go_Arrow->SetActive(canPutRelicHere);
  // Hidden first, because ShowRelicPower runs only for an unlocked slot with a relic. Otherwise a
  // reused slot would keep the rating of its former relic.
  go_Power->SetActive(false);
  if (isUnlocked && relic) ShowRelicPower(*relic, *go_Power, *txt_Power);
}

void UIPopup_RelicChange::Initialize() {
  // OnClick_Slot plays the clip of a slot. After the clip, the popup closes.
  for (const UIDeckRelicSlot* slot : RelicSlots) Listen(slot->Owner().Get<ClipPlayer>()->ended, [this] { Close(); });
}

void UIPopup_RelicChange::OnEnter(int relicKey) {
  relicKey_ = relicKey;
  const UserRelicInfo* relic = GetOwnedRelics().GetUserRelicInfo(relicKey);
  // Without an owned relic there is nothing to place, and the lines below need its data.
  if (!relic) return Close();
  RelicHeader->Show(GetRelicData(*relic));
  txt_ChangeLevel->SetText(std::to_string(relic->Lv));
  ShowRelicPower(*relic, *go_ChangePower, *txt_ChangePower);
  SetDeckSlot(*relic);
}

// A relic may replace a relic of its own kind, or go into any unlocked slot if its kind isn't in
// the deck. If kind 5 is in slot 2, another relic of kind 5 fits only into slot 2, while a relic
// of kind 7 may also replace the one in slot 2.
bool UIPopup_RelicChange::CanPutRelicInSlot(int slotNo, const UserRelicInfo& relic) const {
  if (!Table_Relic::Instance()->IsUnlockRelicSlot(slotNo)) return false;
  const UserRelicInfo* currentRelic = FindRelicInSlot(slotNo);
  const bool replacesSameKind = currentRelic && currentRelic->RealID == relic.RealID;
  const bool isRelicKindInDeck = GetOwnedRelics().IsEquipRelic(relic.RealID);
  return replacesSameKind || !isRelicKindInDeck;
}

void UIPopup_RelicChange::SetDeckSlot(const UserRelicInfo& relic) {
  const bool isRelicKindInDeck = GetOwnedRelics().IsEquipRelic(relic.RealID);
  go_DuplicateWarning->SetActive(isRelicKindInDeck);
  go_Question->SetActive(!isRelicKindInDeck);
  // Slot numbers start at 1, but the indexes of RelicSlots start at 0. The callback copies
  // `slotNo`, because it runs after the loop has ended.
  for (int slotNo = 1; slotNo <= int(RelicSlots.size()); ++slotNo)
    RelicSlots[size_t(slotNo - 1)].Show(slotNo, FindRelicInSlot(slotNo), CanPutRelicInSlot(slotNo, relic),
                                        [this, slotNo](UIItem_Slot&) { OnClick_Slot(slotNo); });
}

// Puts the relic into the slot and plays the clip of this slot. When the clip ends, the popup closes.
void UIPopup_RelicChange::OnClick_Slot(int tappedSlotNo) {
  const UserRelicInfo* relic = GetOwnedRelics().GetUserRelicInfo(relicKey_);
  // Looks the relic up again, because the owned relics may have changed since OnEnter. A relic
  // that is already equipped needs no swap.
  if (!relic || GetOwnedRelics().IsEquip(relicKey_)) return Close();
  // Unlocked slots without an arrow also react to taps, so the rule must be checked here as well.
  if (!CanPutRelicInSlot(tappedSlotNo, *relic)) return;
  // The swap must come before the loop below, which reads the new content of the deck.
  GetOwnedRelics().SwapDeck(GetCurrentDeckNo(), tappedSlotNo, relicKey_);
  SoundManager::ActiveSound(SoundType::OutGame_Build);
  constexpr bool canPutRelicHere = false;
  // The empty callbacks keep further taps from changing the deck while the clip plays.
  for (int slotNo = 1; slotNo <= int(RelicSlots.size()); ++slotNo)
    RelicSlots[size_t(slotNo - 1)].Show(slotNo, FindRelicInSlot(slotNo), canPutRelicHere, {});
  RelicSlots[size_t(tappedSlotNo - 1)].Owner().Get<ClipPlayer>()->Play();
}
