#include "ui/screens/heroes/collection.h"

#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/ratings.h"
#include "playerdata/saving/player_changes.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/relics/relic_info.h"

COMPONENT(UIOutGame_MenuPage_Collection)

void UIOutGame_MenuPage_Collection::Initialize() {
  UIOutGame_MenuPage::Initialize();
  pageController->Initialize();
  collectionDeck->Initialize();
  for (const PlayerTopic topic :
       {PlayerTopic::Heroes, PlayerTopic::Relics, PlayerTopic::Deck, PlayerTopic::DeckName, PlayerTopic::Level})
    Listen(Changed(topic), [this] { isStale_ = true; });
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), [this] {  // they pay for a hero's next level
    if (Owner().IsShown()) pageController->RefreshNoti();
  });
}

void UIOutGame_MenuPage_Collection::SetPage(::MenuType focused) {
  if (focused == menuType) {
    Owner().SetActive(true);
    RefreshAll();
  } else {
    pageController->OutPage();
    UserDataManager::UserHeroData.ClearNewHero();
    UserDataManager::UserRelicData.ClearNewRelic();
    isStale_ = true;
  }
  UIOutGame_MenuPage::SetPage(focused);
}

void UIOutGame_MenuPage_Collection::LateFrame(float) {
  if (isStale_) RefreshAll();
}

void UIOutGame_MenuPage_Collection::RefreshAll() {
  isStale_ = false;
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  const std::string* name = heroes.DeckNameDictionary.Find(heroes.CurrentDeckNo);
  name ? txt_DeckName->SetText(*name) : txt_DeckName->SetKey("Title_DeckNameChange");
  RefreshRating();
  RefreshHero();
  RefreshRelic();
  pageController->SetPage(pageController->CurrentPage);
}

void UIOutGame_MenuPage_Collection::RefreshRating() {
  txt_PartyRating->SetText(Function::FormatNumber(PartyRating()));
  txt_SupportRating->SetText(Function::FormatNumber(SupportRating()));
}

void UIOutGame_MenuPage_Collection::RefreshHero() {
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    slot_Heroes[size_t(slot - 1)].Initialize(hero, OwnedParts(false),
                                             [this](UIItem_Slot& tapped) { OnClick_Slot(tapped); });
}

void UIOutGame_MenuPage_Collection::RefreshRelic() {
  const Table_Relic& table = *Table_Relic::Instance();
  const UserRelicData& relics = UserDataManager::UserRelicData;
  for (int no = 1; no <= int(slot_Relics.size()); ++no) {
    const size_t index = size_t(no - 1);
    const bool isOpen = table.IsUnlockRelicSlot(no);
    const int key = isOpen ? relics.GetDeck(UserDataManager::UserHeroData.CurrentDeckNo, no) : -1;
    const bool isFilled = relics.GetUserRelicInfo(key);
    go_LockObjects[index].SetActive(!isOpen);
    go_UnlockObjects[index].SetActive(isOpen && !isFilled);
    if (!isOpen) txt_UnlockLevels[index].SetText(FormatText("Lv{0}", table.GetUnlockRelicSlotLevel(no)));
    if (isFilled)
      slot_Relics[index].Initialize(key, false, OwnedParts(false),
                                    [this](UIItem_Slot& tapped) { OnClick_Slot(tapped); });
    else
      slot_Relics[index].Initialize(-1, true, {});
  }
}

void UIOutGame_MenuPage_Collection::OnClick_Slot(UIItem_Slot& slot) {
  const auto* hero = dynamic_cast<UIItem_Slot_Hero*>(&slot);
  if (hero && hero->CharacterType != CharacterType::None)
    UIPopup_HeroInfo::Open(hero->CharacterType, true);
  else if (const auto* relic = dynamic_cast<UIItem_Slot_Relic*>(&slot))
    UIPopup_RelicInfo::Open(relic->RelicID, relic->IsTableData);
}

void UIOutGame_MenuPage_Collection::OnClick_Rating(bool isPartyRating) {
  const Table_Language& texts = *Table_Language::Instance();
  Object& icon = isPartyRating ? *img_PartyRating : *img_SupportRating;
  const std::string name = isPartyRating ? "PartyRating" : "Support";
  const std::string title = texts.GetLanguage("CurrencyName_" + name),
                    desc = FormatText(texts.GetLanguage("CurrencyDesc_" + name), SupportRating());
  if (!title.empty() && !desc.empty()) UIPopup_CurrencyBubbleDesc::Open(&Owner(), icon.WorldPosition(), title, desc);
}
