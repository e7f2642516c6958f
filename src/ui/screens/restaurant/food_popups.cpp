/*
 * Fills the dish menu of a chapter, the card of a single dish and the stack of cards for new
 * dishes. The restaurant data keeps two lists of new dishes. One drives the marks in the menu and
 * is cleared when the menu closes; the other feeds the stack and is cleared as soon as its cards
 * exist. Closing the menu or a single card also refreshes the menu button on the main page. While
 * the menu is open, the main page's ingredient list is drawn in front of it, and OnExit undoes
 * this.
 */
#include "ui/screens/restaurant/food_popups.h"

#include <algorithm>

#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"
#include "tables/restaurant.h"
#include "tables/stage.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/screens/home/main_page.h"

COMPONENT(UIPopup_FoodList_InfiniteItem)
COMPONENT(UIPopup_NewFood_Item)
POPUP(UIPopup_FoodList)
POPUP(UIPopup_FoodInfo)
POPUP(UIPopup_NewFood)

namespace {
std::string GetFoodMenuTitle(int chapter) { return FormatText(Translate("Desc_SignatureFood"), chapter); }

void RefreshRestaurantMenuButton() {
  // Does nothing if the main page or its button doesn't exist.
  if (const UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance())
    if (UIOutGame_MainButton* button = page->Button(MainPageButtonKind::RestaurantMenu)) button->Refresh();
}
}  // namespace

// ---- the menu ----

void UIPopup_FoodList_InfiniteItem::UpdateData(CurrencyType foodID) {
  FoodID = foodID;
  const TableFoodData* row = Table_Food::Instance()->GetFoodData(foodID);
  // A dish is discovered once the player's amount of it is above 0. The check of `row` also
  // protects the call of row->Name() below.
  const bool isDiscovered = row && UserDataManager::UserResourceData.GetCurrency(foodID) > 0;
  go_Available->SetActive(isDiscovered);
  go_Undiscovered->SetActive(!isDiscovered);
  if (!isDiscovered) return;
  img_FoodIcon->SetPicture(SpriteManager::GetSprite(foodID));
  txt_Name->SetText(row->Name());
  value->SetCurrency(CurrencyType::Gold, Table_Food::Instance()->GetFoodPriceData(foodID));
  go_NotiNew->SetActive(UserDataManager::UserRestaurantData.IsNewFood(foodID));
}

void UIPopup_FoodList_InfiniteItem::OnClick_Info() { UIPopup_FoodInfo::Open(FoodID); }

// Selects the current chapter. If only other chapters have new dishes, selects one of these chapters instead.
void UIPopup_FoodList::Initialize() {
  shownChapter_ = UserDataManager::SelectedChapterNo();
  const std::vector<CurrencyType>& newFoods = UserDataManager::UserRestaurantData.GetNewFoodList();
  const auto getChapter = [](CurrencyType food) {
    const TableFoodData* row = Table_Food::Instance()->GetFoodData(food);
    // A dish without a table row counts as part of the selected chapter, so it can't move the menu
    // to another one.
    return row ? row->Chapter : UserDataManager::SelectedChapterNo();
  };
  const bool hasNewFoodInChapter = std::ranges::find(newFoods, shownChapter_, getChapter) != newFoods.end();
  // If chapter 3 is selected and the new dishes are from chapters 2 and 1, in this order, the menu
  // starts at chapter 2. One new dish from chapter 3 is enough to stay there.
  if (!newFoods.empty() && !hasNewFoodInChapter) shownChapter_ = getChapter(newFoods.front());
}

// Draws the ingredient list in front of this popup, so that the player can see and tap the list.
void UIPopup_FoodList::OnEnter() {
  if (const UIOutGame_MenuPage_Main* mainPage = UIOutGame_MenuPage_Main::Instance()) {
    const PopupOrder popupLayer = order;
    const int orderInFrontOfPopup = UIPopupManager::Instance()->GetCanvas(popupLayer).order + 1;
    mainPage->IngredientList().SetCanvasOrder(orderInFrontOfPopup);
  }
  Refresh();
}

void UIPopup_FoodList::OnExit() {
  // Cleared on closing and not on opening, because UpdateData asks IsNewFood whenever a row is
  // drawn. It comes before the button is refreshed, so that the button is updated from the cleared
  // list.
  UserDataManager::UserRestaurantData.ClearNewFoodList();
  RefreshRestaurantMenuButton();
  constexpr int normalCanvasOrder = 0;
  if (const UIOutGame_MenuPage_Main* mainPage = UIOutGame_MenuPage_Main::Instance())
    mainPage->IngredientList().SetCanvasOrder(normalCanvasOrder);
}

void UIPopup_FoodList::Refresh() {
  const std::vector<CurrencyType>& foods = Table_Food::Instance()->GetFoodIDList(shownChapter_);
  recycleList->Show(int(foods.size()), [&foods](Object& cell, int index) {
    cell.Get<UIPopup_FoodList_InfiniteItem>()->UpdateData(foods[size_t(index)]);
  });
  // The chapter identifies the content. Another chapter starts at the top, while a refresh of the
  // same chapter keeps the scroll position.
  recycleList->ScrollToStartIfContentChanged(shownChapter_);
  txt_Title->SetText(GetFoodMenuTitle(shownChapter_));
  go_Prev->SetActive(shownChapter_ > 1);
  go_Next->SetActive(shownChapter_ < Table_InGameStage::Instance()->MaxChapter);
}

void UIPopup_FoodList::ChangeChapter(int direction) {
  // At chapter 1, a direction of -1 leaves the chapter at 1. MaxChapter must be at least 1,
  // because std::clamp needs a lower bound that isn't above the upper one.
  shownChapter_ = std::clamp(shownChapter_ + direction, 1, Table_InGameStage::Instance()->MaxChapter);
  Refresh();
}

UIPopup_FoodList_InfiniteItem* UIPopup_FoodList::GetItem(CurrencyType food) {
  const std::vector<CurrencyType>& foods = Table_Food::Instance()->GetFoodIDList(shownChapter_);
  const auto foundFood = std::ranges::find(foods, food);
  // Only the shown chapter is searched. The menu doesn't switch chapters to find a dish.
  if (foundFood == foods.end()) return nullptr;
  const int foodIndex = int(foundFood - foods.begin());
  // Scrolls before the lookup, so that the row is in view when FindRow searches for it. The result
  // can still be null.
  recycleList->ScrollTo(foodIndex);
  Object* listRow = recycleList->FindRow(foodIndex);
  return listRow ? listRow->Get<UIPopup_FoodList_InfiniteItem>() : nullptr;
}

// ---- cards of dishes ----

void UIPopup_NewFood_Item::SetItem(CurrencyType food) {
  Data = Table_Food::Instance()->GetFoodData(food);
  SetDim(false);
  // Without a table row, the card keeps its earlier texts and picture. Callers can tell this from
  // `Data`, which is null then.
  if (!Data) return;
  txt_FoodName->SetText(Data->Name());
  txt_FoodDiscription->SetText(Data->Desc());
  txt_FoodSignature->SetText(GetFoodMenuTitle(Data->Chapter));
  img_FoodIcon->SetPicture(SpriteManager::GetSprite(food));
  // The card takes its colors from the tier of the dish's ingredient, or from Tier::Normal if the
  // ingredient has no row.
  const TableIngredientData* ingredient = Table_Food::Instance()->GetIngredientData(Data->ReqType);
  ApplyTierSkins(Owner(), ingredient ? ingredient->Tier : Tier::Normal);
}

void UIPopup_NewFood_Item::SetPlace(Vec2 position, float scale) {
  Owner().SetPosition(position);
  Owner().SetScale(scale);
}

void UIPopup_NewFood_Item::AnimateTo(Vec2 targetPosition, float targetScale) {
  // Each tween starts at the card's current place, so a tap during an animation continues from
  // there. A card without one of the tweens keeps its old position or scale. The comma joins both
  // calls into the one statement that the `if` guards.
  if (auto* positionTween = Owner().Get<TweenPosition>())
    positionTween->SetPosition(Owner().Position(), targetPosition), positionTween->Play();
  if (auto* scaleTween = Owner().Get<TweenScale>())
    scaleTween->SetScale(Owner().Scale(), {targetScale, targetScale}), scaleTween->Play();
}

void UIPopup_FoodInfo::OnEnter(CurrencyType food) {
  item->SetItem(food);
  constexpr int ingredientsPerFood = 1;
  if (item->Data) ingredient->SetCurrency(item->Data->ReqType, ingredientsPerFood);
  price->SetCurrency(CurrencyType::Gold, Table_Food::Instance()->GetFoodPriceData(food));
}

void UIPopup_FoodInfo::OnExit() {
  // The menu may still be open under this card, so its rows are drawn again.
  if (UIPopup_FoodList* menu = UIPopup_FoodList::Instance()) menu->RefreshItem();
  RefreshRestaurantMenuButton();
}

void UIPopup_NewFood::OnEnter() {
  // Removes the cards of an earlier opening. std::exchange leaves cards_ empty, so the indices
  // below start at 0 again.
  for (UIPopup_NewFood_Item* card : std::exchange(cards_, {})) card->Owner().Destroy();
  for (const CurrencyType food : UserDataManager::UserRestaurantData.GetNewFoodListPopup()) {
    auto* card = CreateObject("layouts/cells/dish-card", *itemParent).Get<UIPopup_NewFood_Item>();
    if (!card) continue;
    card->SetItem(food);
    // The card isn't in cards_ yet, so the list is empty only for the front card, which stays
    // bright. For the same reason, the size is the index of the new card.
    card->SetDim(!cards_.empty());
    const size_t cardIndex = cards_.size();
    // With the default values, the scales are 1, 0.95, 0.9 and again 0.9 for the fourth card, and
    // the y offsets are 0, 70, 140 and 140.
    card->SetPlace(GetCardPosition(cardIndex), GetCardScale(cardIndex));
    constexpr int behindOtherCards = 0;
    // Each new card goes behind those already created, which keeps the first one in front.
    card->Owner().SetSiblingIndex(behindOtherCards);
    cards_.push_back(card);
  }
  SetButton();
  // Cleared only after the loop has read the list. The next opening then shows only dishes added
  // since.
  UserDataManager::UserRestaurantData.ClearNewFoodListPopup();
}

void UIPopup_NewFood::SetButton() {
  // Exactly one button is active: "next" from two cards on, "close" for one card or none.
  go_Next->SetActive(cards_.size() > 1);
  go_Close->SetActive(cards_.size() < 2);
}

void UIPopup_NewFood::OnClick_Next() {
  if (!cards_.empty()) {
    // The object is destroyed while the pointer is still in the list; then the entry is removed.
    cards_.front()->Owner().Destroy();
    cards_.erase(cards_.begin());
  }
  if (cards_.empty()) return Close();
  for (size_t cardIndex = 0; cardIndex < cards_.size(); ++cardIndex) {
    cards_[cardIndex]->SetDim(cardIndex > 0);
    // Each card moves up one place. The second grows from 0.95 to 1 with the default values, while
    // the fourth doesn't move, because the third and fourth places look the same.
    cards_[cardIndex]->AnimateTo(GetCardPosition(cardIndex), GetCardScale(cardIndex));
  }
  SetButton();
}
