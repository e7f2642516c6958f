/*
 * Runs the collection page: deck slots, ratings, deck name and the open list. Signals about
 * heroes, relics, decks and the level only set needsRefresh_; OnLateUpdate then calls RefreshAll,
 * which rewrites everything from UserDataManager. Changed resources take a shorter way and update
 * just the badges of the tabs. SetPage handles both arrival at the page and departure from it, and
 * refreshes at once on arrival.
 */
#include "ui/screens/heroes/collection.h"

#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/ratings.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/relics/relic_info.h"

COMPONENT(UIOutGame_MenuPage_Collection)

namespace {
// These slots belong to the deck. The lists in the tabs use true here.
constexpr bool isListed = false;
constexpr SlotParts visibleSlotParts = GetSlotPartsForOwnedItem(isListed);
}  // namespace

void UIOutGame_MenuPage_Collection::Initialize() {
  UIOutGame_MenuPage::Initialize();
  pageController->Initialize();
  collectionDeck->Initialize();
  for (const PlayerTopic topic :
       {PlayerTopic::Heroes, PlayerTopic::Relics, PlayerTopic::Deck, PlayerTopic::DeckName, PlayerTopic::Level})
    Listen(PlayerDataChanged(topic), [this] { needsRefresh_ = true; });
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), [this] {
    // Updates the badges of the tabs. A badge means that the player can pay for an upgrade.
    if (Owner().IsShown()) pageController->RefreshNoti();
  });
}

void UIOutGame_MenuPage_Collection::SetPage(::MenuType focusedMenu) {
  if (focusedMenu == menuType) {
    Owner().SetActive(true);
    RefreshAll();
  } else {
    pageController->OutPage();
    UserDataManager::UserHeroData.ClearNewHero();
    UserDataManager::UserRelicData.ClearNewRelic();
    // The marks are cleared in the data but may still be drawn, so the slots need another refresh.
    needsRefresh_ = true;
  }
  UIOutGame_MenuPage::SetPage(focusedMenu);
}

void UIOutGame_MenuPage_Collection::OnLateUpdate(float) {
  if (needsRefresh_) RefreshAll();
}

void UIOutGame_MenuPage_Collection::RefreshAll() {
  // Cleared first, so that a change signalled during the refresh sets it again and isn't lost.
  needsRefresh_ = false;
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  // Null if the player hasn't named this deck. The label then shows a translated text instead.
  const std::string* deckName = heroes.DeckNameDictionary.Find(heroes.CurrentDeckNo);
  deckName ? txt_DeckName->SetText(*deckName) : txt_DeckName->SetTranslationKey("Title_DeckNameChange");
  RefreshRating();
  RefreshHero();
  RefreshRelic();
  // Sets the page that is already chosen, to bring its list up to date without changing the tab.
  pageController->SetPage(pageController->CurrentPage);
}

void UIOutGame_MenuPage_Collection::RefreshRating() {
  txt_PartyRating->SetText(Function::FormatNumber(GetPartyRating()));
  txt_SupportRating->SetText(Function::FormatNumber(GetSupportRating()));
}

void UIOutGame_MenuPage_Collection::RefreshHero() {
  // Slot numbers start at 1 and indexes at 0, so slot 1 fills slot_Heroes[0]. A slot number of 0
  // would wrap to a huge index.
  for (const auto& [slotNo, hero] : UserDataManager::UserHeroData.GetDeck())
    slot_Heroes[size_t(slotNo - 1)].Initialize(hero, visibleSlotParts,
                                               [this](UIItem_Slot& tappedSlot) { OnClick_Slot(tappedSlot); });
}

void UIOutGame_MenuPage_Collection::RefreshRelic() {
  const Table_Relic& table = *Table_Relic::Instance();
  const UserRelicData& relics = UserDataManager::UserRelicData;
  constexpr int noRelic = -1;
  // A slot is in one of three states: locked with the level that unlocks it, unlocked but empty,
  // or filled. The widget arrays run in parallel, so each needs an entry for every slot.
  for (int slotNo = 1; slotNo <= int(slot_Relics.size()); ++slotNo) {
    const size_t slotIndex = size_t(slotNo - 1);
    const bool isUnlocked = table.IsUnlockRelicSlot(slotNo);
    const int relicKey = isUnlocked ? relics.GetDeck(UserDataManager::UserHeroData.CurrentDeckNo, slotNo) : noRelic;
    // Looks the key up among the owned relics. A locked slot asks with -1, which must never be the
    // key of a relic.
    const bool hasRelic = relics.GetUserRelicInfo(relicKey);
    go_LockObjects[slotIndex].SetActive(!isUnlocked);
    go_UnlockObjects[slotIndex].SetActive(isUnlocked && !hasRelic);
    if (!isUnlocked) txt_UnlockLevels[slotIndex].SetText(FormatText("Lv{0}", table.GetUnlockRelicSlotLevel(slotNo)));
    // An empty slot is initialized as well, or it would go on showing the relic of the deck that
    // was selected before.
    if (hasRelic)
      slot_Relics[slotIndex].Initialize(relicKey, byOwnedRelicKey, visibleSlotParts,
                                        [this](UIItem_Slot& tappedSlot) { OnClick_Slot(tappedSlot); });
    else
      slot_Relics[slotIndex].Initialize(noRelic, byRelicTableId, {});
  }
}

void UIOutGame_MenuPage_Collection::OnClick_Slot(UIItem_Slot& slot) {
  constexpr bool hasButtonsToOtherHeroes = true;
  const auto* heroSlot = dynamic_cast<UIItem_Slot_Hero*>(&slot);
  // An empty hero slot fails this test and then the cast to a relic slot too, so a tap on it opens
  // nothing.
  if (heroSlot && heroSlot->CharacterType != CharacterType::None)
    UIPopup_HeroInfo::Open(heroSlot->CharacterType, hasButtonsToOtherHeroes);
  else if (const auto* relicSlot = dynamic_cast<UIItem_Slot_Relic*>(&slot))
    UIPopup_RelicInfo::Open(relicSlot->RelicID, relicSlot->IsTableData);
}

void UIOutGame_MenuPage_Collection::OnClick_Rating(bool isPartyRating) {
  Object& icon = isPartyRating ? *img_PartyRating : *img_SupportRating;
  // The suffix completes both text keys: true gives CurrencyName_PartyRating, false gives
  // CurrencyName_Support.
  const std::string textKeySuffix = isPartyRating ? "PartyRating" : "Support";
  const std::string title = Translate("CurrencyName_" + textKeySuffix);
  const std::string desc = FormatText(Translate("CurrencyDesc_" + textKeySuffix), GetSupportRating());
  // If either text is empty, no bubble opens.
  if (!title.empty() && !desc.empty()) UIPopup_CurrencyBubbleDesc::Open(&Owner(), icon.WorldPosition(), title, desc);
}
