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

// ---- heroes ----

void UIOutGame_Collection_Page_Hero::SetPage(int page) {
  UIPageController_Item::SetPage(page);
  SetNoti();
}

void UIOutGame_Collection_Page_Hero::Refresh() {
  const Table_Character& table = *Table_Character::Instance();
  std::vector<CharacterType> ownedHeroes, otherHeroes;
  for (const Tier tier : {Tier::Legend, Tier::Epic, Tier::Rare, Tier::Normal}) {
    std::vector<CharacterType> heroesOfTier = table.GetCharacterList(tier);
    std::ranges::sort(heroesOfTier);
    for (const CharacterType hero : heroesOfTier)
      (UserDataManager::UserHeroData.GetHeroCardLevel(hero) >= 1 ? ownedHeroes : otherHeroes).push_back(hero);
  }
  const int ownedCount = int(ownedHeroes.size()), otherCount = int(otherHeroes.size());
  recycleList->Show(
      {{Translate("Desc_OwnedHeroes"), ownedCount, FormatText("{0}/{1}", ownedCount, ownedCount + otherCount)},
       {Translate("Desc_UnownedHeroes"), otherCount}},
      [this, ownedHeroes = std::move(ownedHeroes), otherHeroes = std::move(otherHeroes)](Object& cell, int group,
                                                                                         int index) {
        Box::GetOrAdd(cell).opacity = group == 0 ? 1 : 0.6f;
        cell.Get<UIItem_Slot_Hero>()->Initialize((group == 0 ? ownedHeroes : otherHeroes)[size_t(index)],
                                                 OwnedParts(true),
                                                 [this](UIItem_Slot& tapped) { OnClick_Slot(tapped); });
      });
}

void UIOutGame_Collection_Page_Hero::SetNoti() {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  SetNoti(heroes.IsNewHeroCard() ||
          std::ranges::any_of(heroes.GetDeck(), [](const auto& slot) { return CanUpgradeHero(slot.second); }));
}

void UIOutGame_Collection_Page_Hero::SetLockScroll(bool locked) {
  recycleList->Owner().Get<List>()->SetEnabled(!locked);
}

UIItem_Slot_Hero* UIOutGame_Collection_Page_Hero::GetSlot(CharacterType type) const {
  for (UIItem_Slot_Hero* slot : recycleList->Owner().GetAllInTree<UIItem_Slot_Hero>())
    if (slot->CharacterType == type) return slot;
  return nullptr;
}

void UIOutGame_Collection_Page_Hero::OnClick_Slot(UIItem_Slot& slot) {
  const CharacterType hero = static_cast<UIItem_Slot_Hero&>(slot).CharacterType;
  UserDataManager::UserHeroData.ClearNewHero(hero);
  UIPopup_HeroInfo::Open(hero, false);
}

// ---- relics ----

void UIOutGame_Collection_Page_Relic::SetPage(int page) {
  UIPageController_Item::SetPage(page);
  SetNoti();
}

void UIOutGame_Collection_Page_Relic::Refresh() {
  std::vector<std::pair<int, int>> relics;  // ID in the table, key in the player's data
  for (const auto& [key, relic] : UserDataManager::UserRelicData.UserRelicInfoDictionary)
    if (UserDataManager::UserRelicData.GetUserRelicInfo(key)) relics.emplace_back(relic.ID(), key);
  std::ranges::stable_sort(relics, std::greater(), &std::pair<int, int>::first);
  const int count = int(relics.size()), lineCount = (count + recycleList->columns - 1) / recycleList->columns;
  go_Few->SetActive(lineCount <= 2);  // fills the empty space below a short list
  Box::GetOrAdd(*go_Few).SetOffsets({16, 18}, {-16, -32 - recycleList->lineHeight * float(lineCount)});
  recycleList->Show({{"", count}}, [this, relics = std::move(relics)](Object& cell, int, int index) {
    cell.Get<UIItem_Slot_Relic>()->Initialize(relics[size_t(index)].second, false, OwnedParts(true),
                                              [this](UIItem_Slot& tapped) { OnClick_Slot(tapped); });
  });
}

void UIOutGame_Collection_Page_Relic::SetNoti() { SetNoti(UserDataManager::UserRelicData.IsNewRelic()); }

void UIOutGame_Collection_Page_Relic::OnClick_Slot(UIItem_Slot& slot) {
  const auto& relic = static_cast<UIItem_Slot_Relic&>(slot);
  const int id = relic.RelicID;
  UserDataManager::UserRelicData.ClearNewRelic(id);
  UIPopup_RelicInfo::Open(id, relic.IsTableData);
}
