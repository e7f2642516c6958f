// The menu page with the player's deck, its ratings, and the lists of all heroes and relics.
//
// After changes of the player's data, the page refreshes at most once per frame, and only while it is visible.
#pragma once

#include "ui/frame/page.h"
#include "ui/kit/cards/slots.h"
#include "ui/screens/heroes/collection_deck.h"
#include "ui/screens/heroes/deck_name.h"
#include "ui/screens/home/menu.h"

class UIOutGame_MenuPage_Collection : public UIOutGame_MenuPage<UIOutGame_MenuPage_Collection> {
 public:
  void Initialize() override;
  void OnEnter() override { pageController->OnEnter(); }
  void OnExit() override { pageController->OnExit(); }
  // Shows the page if `focusedMenu` is its menu. Otherwise hides it, and removes the badges of new heroes and relics.
  void SetPage(::MenuType focusedMenu) override;
  void RefreshAll();  // shows the current deck, its name and ratings, and the chosen list

  UIPageController& PageController() const { return *pageController; }

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  void RefreshRating();
  void RefreshHero();   // updates the heroes of the current deck, not the list of all heroes
  void RefreshRelic();  // updates the relic slots of the current deck, not the list of all relics
  void OnClick_Slot(UIItem_Slot& slot);
  void OnClick_Rating(bool isPartyRating);
  void OnClick_DeckNameEdit() { UIPopup_DeckNameChange::Open(); }

  WIDGET(UIPageController, pageController)
  WIDGET(UIOutGame_Collection_Deck, collectionDeck)
  WIDGETS(UIItem_Slot_Hero, slot_Heroes)
  WIDGETS(UIItem_Slot_Relic, slot_Relics)
  WIDGETS(Label, txt_UnlockLevels)
  WIDGETS(Object, go_LockObjects)
  WIDGETS(Object, go_UnlockObjects)
  WIDGET(Label, txt_DeckName)
  WIDGET(Label, txt_PartyRating)
  WIDGET(Label, txt_SupportRating)
  WIDGET(Object, img_PartyRating)
  WIDGET(Object, img_SupportRating)
  CLICKS(OnClick_Rating, OnClick_DeckNameEdit)
  bool needsRefresh_ = true;
};
