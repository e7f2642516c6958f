/*
 * Builds the two lists of the collection page and sets the badges of their tabs. Each Refresh
 * takes a sorted snapshot of the player's data and moves it into the callback that fills the
 * cells, so a list shows later changes only after the next Refresh. A tap on a slot first clears
 * the "new" mark of that hero or relic, then opens its info popup.
 */
#include "ui/screens/heroes/collection_lists.h"

#include <algorithm>

#include "foundation/runtime/popups.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/relics/relic_info.h"

COMPONENT(UIOutGame_Collection_Page_Hero)
COMPONENT(UIOutGame_Collection_Page_Relic)

namespace {
constexpr bool isListed = true;
constexpr SlotParts visibleSlotParts = GetSlotPartsForOwnedItem(isListed);
}  // namespace

// ---- heroes ----

void UIOutGame_Collection_Page_Hero::SetPage(int page) {
  UIPageController_Item::SetPage(page);
  SetNoti();
}

void UIOutGame_Collection_Page_Hero::Refresh() {
  const Table_Character& table = *Table_Character::Instance();
  std::vector<CharacterType> ownedHeroes, unownedHeroes;
  // The order of this list is the order on screen, and a tier that is missing here would not be
  // listed. Within a tier, heroes are sorted by their enum value.
  for (const Tier tier : {Tier::Legend, Tier::Epic, Tier::Rare, Tier::Normal}) {
    std::vector<CharacterType> heroesOfTier = table.GetCharacterList(tier);
    std::ranges::sort(heroesOfTier);
    // A card level of 0 means that the player doesn't own the hero. Appending keeps the tier order
    // in both groups.
    for (const CharacterType hero : heroesOfTier)
      (UserDataManager::UserHeroData.GetHeroCardLevel(hero) >= 1 ? ownedHeroes : unownedHeroes).push_back(hero);
  }
  // Counted before the vectors are moved into the callback below, which leaves them without
  // reliable contents. With 12 owned and 28 unowned heroes the first title shows 12/40.
  const int ownedCount = int(ownedHeroes.size()), unownedCount = int(unownedHeroes.size());
  recycleList->Show(
      {{Translate("Desc_OwnedHeroes"), ownedCount, FormatText("{0}/{1}", ownedCount, ownedCount + unownedCount)},
       {Translate("Desc_UnownedHeroes"), unownedCount}},
      [this, ownedHeroes = std::move(ownedHeroes), unownedHeroes = std::move(unownedHeroes)](
          Object& cell, int groupIndex, int index) {
        const bool isOwned = groupIndex == 0;
        const CharacterType hero = (isOwned ? ownedHeroes : unownedHeroes)[size_t(index)];
        // Written for both groups, so a cell that showed an unowned hero turns opaque again when
        // it gets an owned one.
        Box::GetOrAdd(cell).opacity = isOwned ? 1 : 0.6f;
        cell.Get<UIItem_Slot_Hero>()->Initialize(hero, visibleSlotParts,
                                                 [this](UIItem_Slot& tappedSlot) { OnClick_Slot(tappedSlot); });
      });
}

void UIOutGame_Collection_Page_Hero::SetNoti() {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  const bool canUpgradeDeckHero = std::ranges::any_of(
      heroes.GetDeck(), [](const auto& slotAndHero) { return HasAffordableUpgrade(slotAndHero.second); });
  // Calls the overload of the base class that takes a bool, not this method again. The using
  // declaration in the class keeps it visible.
  SetNoti(heroes.IsNewHeroCard() || canUpgradeDeckHero);
}

void UIOutGame_Collection_Page_Hero::SetLockScroll(bool locked) {
  recycleList->Owner().Get<List>()->SetEnabled(!locked);
}

UIItem_Slot_Hero* UIOutGame_Collection_Page_Hero::GetSlot(CharacterType hero) const {
  // Searches only the slots that exist in the tree now. The callback can give a slot another hero
  // later, so use the result at once.
  for (UIItem_Slot_Hero* slot : recycleList->Owner().GetAllInTree<UIItem_Slot_Hero>())
    if (slot->CharacterType == hero) return slot;
  return nullptr;
}

void UIOutGame_Collection_Page_Hero::OnClick_Slot(UIItem_Slot& slot) {
  // The cast is valid because Refresh passes this handler to hero slots only.
  const CharacterType hero = static_cast<UIItem_Slot_Hero&>(slot).CharacterType;
  UserDataManager::UserHeroData.ClearNewHero(hero);
  UIPopup_HeroInfo::Open(hero);
}

// ---- relics ----

void UIOutGame_Collection_Page_Relic::SetPage(int page) {
  UIPageController_Item::SetPage(page);
  SetNoti();
}

void UIOutGame_Collection_Page_Relic::Refresh() {
  struct ListedRelic {
    int tableId, relicKey;
  };
  std::vector<ListedRelic> listedRelics;
  for (const auto& [relicKey, relic] : UserDataManager::UserRelicData.UserRelicInfoDictionary)
    if (UserDataManager::UserRelicData.GetUserRelicInfo(relicKey)) listedRelics.push_back({relic.ID(), relicKey});
  // Highest ID first; relics with equal IDs keep their dictionary order. IDs 3, 7, 3 become 7, 3,
  // 3.
  std::ranges::stable_sort(listedRelics, std::greater(), &ListedRelic::tableId);
  const int relicCount = int(listedRelics.size());
  // Rounds up: with 5 columns, 11 relics need (11 + 4) / 5 = 3 lines, and 0 relics need none. The
  // number of columns must not be 0.
  const int lineCount = (relicCount + recycleList->columns - 1) / recycleList->columns;
  const bool isShortList = lineCount <= 2;
  Object& emptySpace = *go_Few;
  emptySpace.SetActive(isShortList);
  const float listHeight = recycleList->lineHeight * float(lineCount);
  // The upper edge moves down with the list. Two lines of height 100 give -32 - 200 = -232, which
  // leaves a gap of 32 below the last line.
  const Vec2 lowerLeftOffset{16, 18}, upperRightOffset{-16, -32 - listHeight};
  Box::GetOrAdd(emptySpace).SetCornerOffsetsFromAnchor(lowerLeftOffset, upperRightOffset);
  const UIGroupedList::Group groupWithoutTitle{.title = "", .count = relicCount};
  recycleList->Show({groupWithoutTitle}, [this, listedRelics = std::move(listedRelics)](Object& cell, int, int index) {
    cell.Get<UIItem_Slot_Relic>()->Initialize(listedRelics[size_t(index)].relicKey, byOwnedRelicKey, visibleSlotParts,
                                              [this](UIItem_Slot& tappedSlot) { OnClick_Slot(tappedSlot); });
  });
}

void UIOutGame_Collection_Page_Relic::SetNoti() { SetNoti(UserDataManager::UserRelicData.IsNewRelic()); }

void UIOutGame_Collection_Page_Relic::OnClick_Slot(UIItem_Slot& slot) {
  // RelicID holds the key of the owned relic here, not its table ID, because Refresh filled the
  // slot with byOwnedRelicKey. Two relics of the same kind therefore stay distinct.
  const int relicKey = static_cast<UIItem_Slot_Relic&>(slot).RelicID;
  UserDataManager::UserRelicData.ClearNewRelic(relicKey);
  UIPopup_RelicInfo::Open(relicKey, byOwnedRelicKey);
}
