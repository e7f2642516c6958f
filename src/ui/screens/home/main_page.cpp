/*
 * Runs the main page: it starts and stops the buttons and the ingredient list together with the
 * page, and it can hide the buttons for a free view of the restaurant. Initialize collects the
 * buttons into buttons_, which the other methods walk through, so it must come first. hideUI_
 * holds the chosen view; SetHideUI applies it, and buttons ask for it when they refresh.
 * GetCurrencyTarget and ActiveParticle lead from a currency to the widget that stands for it.
 */
#include "ui/screens/home/main_page.h"

#include "engine/view/visual.h"
#include "engine/world/world.h"
#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/out_game_stage.h"
#include "tables/language.h"
#include "tables/restaurant.h"
#include "ui/frame/open_panel.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/bubbles.h"

COMPONENT(UIOutGame_MenuPage_Main)

void UIOutGame_MenuPage_Main::Initialize() {
  UIOutGame_MenuPage::Initialize();
  ingredientList->Initialize();
  Listen(GetOrAddComponent<UIOpenPanel>(*go_RestaurantViewBack).backKeyPressed, [this] { SetHideUI(false); });
  // Hidden buttons are included, because a button may become visible only later.
  buttons_ = Owner().GetAllInTree<UIOutGame_MainButton>(includeHidden);
  for (UIOutGame_MainButton* button : buttons_) button->Initialize();
}

void UIOutGame_MenuPage_Main::OnEnter() {
  for (UIOutGame_MainButton* button : buttons_) button->OnEnter();
  ingredientList->OnEnter();
  // Comes after the buttons' own refresh, which still used the view from the last visit.
  SetHideUI(false);
  go_RestaurantEvent->SetActive(Table_Food::Instance()->IsOpenRestaurantFood());
}

void UIOutGame_MenuPage_Main::OnExit() {
  for (UIOutGame_MainButton* button : buttons_) button->OnExit();
  ingredientList->OnExit();
}

void UIOutGame_MenuPage_Main::SetPage(::MenuType focusedMenu) {
  const bool isMainPage = focusedMenu == ::MenuType::Main;
  // Closes the kitchen when the player leaves this page, but not on changes between other pages.
  if (Owner().IsActive() && !isMainPage) ClosePopup("UIPopup_Kitchen");
  // The cameras show the restaurant. Only the main page needs them.
  for (Camera* camera : Camera::All(GetWorld())) camera->SetEnabled(isMainPage);
  UIOutGame_MenuPage::SetPage(focusedMenu);
}

void UIOutGame_MenuPage_Main::SetHideUI(bool hideUI) {
  hideUI_ = hideUI;
  // A button may stay hidden even when the page shows its buttons, because its own rule is asked
  // too.
  for (UIOutGame_MainButton* button : buttons_) button->SetActive(!hideUI);
  const bool canHideUI = UserDataManager::IsClearTutorial(TutorialType::Tutorial_Restaurant_Welcome);
  go_RestaurantViewHide->Parent()->SetActive(canHideUI);
  go_RestaurantViewHide->SetActive(!hideUI);
  go_RestaurantViewBack->SetActive(hideUI);
}

void UIOutGame_MenuPage_Main::OnClick_Bell() {
  const OutGameStage* restaurant = OutGameStage::Instance();
  // Runs only after the null check of restaurant below, so that check has to stay first. The order
  // also sets the priority: without craftable food and without a fire pit, the text is the one for
  // Empty.
  const auto isMissing = [&](FacilityType type) { return restaurant->Interact.GetInteractObjectCount(type) < 1; };
  const char* textKey = "Desc_RestaurantBell";
  if (!restaurant || restaurant->IngredientStock.GetCraftableRandomFoods() == CurrencyType::None)
    textKey = "Desc_RestaurantBell_Empty";
  else if (isMissing(FacilityType::FirePit) || isMissing(FacilityType::Table))
    textKey = "Desc_RestaurantBell_Unbuilt";
  UIPopup_CurrencyBubbleDesc::Open(&*go_RestaurantEvent, go_RestaurantEvent->WorldPosition(), std::string(),
                                   Translate(textKey));
}

UIOutGame_MainButton* UIOutGame_MenuPage_Main::Button(MainPageButtonKind kind) const {
  for (UIOutGame_MainButton* button : buttons_)
    if (button->kind == kind) return button;
  return nullptr;
}

Object* UIOutGame_MenuPage_Main::GetCurrencyTarget(CurrencyType type) const {
  if (Function::IsIngredient(type)) return ingredientList->IngredientCountButton().Find("img_Icon");
  const MainPageButtonKind kind = type == CurrencyType::DailyQuestPoint ? MainPageButtonKind::Quest
                                  : type == CurrencyType::CrystalJar    ? MainPageButtonKind::CrystalJar
                                                                        : MainPageButtonKind::None;
  // DailyQuestPoint leads to the quest button, for example. The result is null if no button fits
  // or the button isn't shown, so callers have to check it.
  UIOutGame_MainButton* button = Button(kind);
  return button && button->Owner().IsShown() ? &button->Owner() : nullptr;
}

bool UIOutGame_MenuPage_Main::ActiveParticle(CurrencyType type) {
  // False tells the caller that no effect was started here.
  if (!Function::IsIngredient(type)) return false;
  ingredientList->ActivePartice(type);
  return true;
}
