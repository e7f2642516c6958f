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
std::string GetMenuTitle(int chapter) { return FormatText(Translate("Desc_SignatureFood"), chapter); }

void RefreshMenuButton() {
  if (const UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance())
    if (UIOutGame_MainButton* button = page->Button(MainButtonKind::RestaurantMenu)) button->Refresh();
}
}  // namespace

// ---- the menu ----

void UIPopup_FoodList_InfiniteItem::UpdateData(CurrencyType foodID) {
  FoodID = foodID;
  const TableFoodData* row = Table_Food::Instance()->GetFoodData(foodID);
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
  chapter_ = UserDataManager::SelectedChapterNo();
  const std::vector<CurrencyType>& newFoods = UserDataManager::UserRestaurantData.GetNewFoodList();
  const auto getChapter = [](CurrencyType food) {
    const TableFoodData* row = Table_Food::Instance()->GetFoodData(food);
    return row ? row->Chapter : UserDataManager::SelectedChapterNo();
  };
  const bool hasNewFoodInChapter = std::ranges::find(newFoods, chapter_, getChapter) != newFoods.end();
  if (!newFoods.empty() && !hasNewFoodInChapter) chapter_ = getChapter(newFoods.front());
}

// Draws the ingredient list in front of this popup, so that the player can see and tap the list.
void UIPopup_FoodList::OnEnter() {
  if (const UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance())
    page->IngredientList().SetCanvasOrder(UIPopupManager::Instance()->GetCanvas(order).order + 1);
  Refresh();
}

void UIPopup_FoodList::OnExit() {
  UserDataManager::UserRestaurantData.ClearNewFoodList();
  RefreshMenuButton();
  constexpr int originalOrder = 0;
  if (const UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance())
    page->IngredientList().SetCanvasOrder(originalOrder);
}

void UIPopup_FoodList::Refresh() {
  const std::vector<CurrencyType>& foods = Table_Food::Instance()->GetFoodIDList(chapter_);
  recycleList->Show(int(foods.size()), [&foods](Object& cell, int index) {
    cell.Get<UIPopup_FoodList_InfiniteItem>()->UpdateData(foods[size_t(index)]);
  });
  recycleList->SetContentId(chapter_);
  txt_Title->SetText(GetMenuTitle(chapter_));
  go_Prev->SetActive(chapter_ > 1);
  go_Next->SetActive(chapter_ < Table_InGameStage::Instance()->MaxChapter);
}

void UIPopup_FoodList::ChangeChapter(int direction) {
  chapter_ = std::clamp(chapter_ + direction, 1, Table_InGameStage::Instance()->MaxChapter);
  Refresh();
}

UIPopup_FoodList_InfiniteItem* UIPopup_FoodList::GetItem(CurrencyType food) {
  const std::vector<CurrencyType>& foods = Table_Food::Instance()->GetFoodIDList(chapter_);
  const auto foundFood = std::ranges::find(foods, food);
  if (foundFood == foods.end()) return nullptr;
  const int index = int(foundFood - foods.begin());
  recycleList->ScrollTo(index);
  Object* cell = recycleList->FindRow(index);
  return cell ? cell->Get<UIPopup_FoodList_InfiniteItem>() : nullptr;
}

// ---- cards of dishes ----

void UIPopup_NewFood_Item::SetItem(CurrencyType food) {
  Data = Table_Food::Instance()->GetFoodData(food);
  SetDim(false);
  if (!Data) return;
  txt_FoodName->SetText(Data->Name());
  txt_FoodDiscription->SetText(Data->Desc());
  txt_FoodSignature->SetText(GetMenuTitle(Data->Chapter));
  img_FoodIcon->SetPicture(SpriteManager::GetSprite(food));
  const TableIngredientData* ingredient = Table_Food::Instance()->GetIngredientData(Data->ReqType);
  ApplyTierSkins(Owner(), ingredient ? ingredient->Tier : Tier::Normal);
}

void UIPopup_NewFood_Item::SetPlace(Vec2 position, float scale) {
  Owner().SetPosition(position);
  Owner().SetScale(scale);
}

void UIPopup_NewFood_Item::MoveTo(Vec2 position, float scale) {
  if (auto* positionTween = Owner().Get<TweenPosition>())
    positionTween->SetPosition(Owner().Position(), position), positionTween->Play();
  if (auto* scaleTween = Owner().Get<TweenScale>())
    scaleTween->SetScale(Owner().Scale(), {scale, scale}), scaleTween->Play();
}

void UIPopup_FoodInfo::OnEnter(CurrencyType food) {
  item->SetItem(food);
  if (item->Data) ingredient->SetCurrency(item->Data->ReqType, 1);
  price->SetCurrency(CurrencyType::Gold, Table_Food::Instance()->GetFoodPriceData(food));
}

void UIPopup_FoodInfo::OnExit() {
  if (UIPopup_FoodList* menu = UIPopup_FoodList::Instance()) menu->RefreshItem();
  RefreshMenuButton();
}

void UIPopup_NewFood::OnEnter() {
  for (UIPopup_NewFood_Item* item : std::exchange(items_, {})) item->Owner().Destroy();
  for (const CurrencyType food : UserDataManager::UserRestaurantData.GetNewFoodListPopup()) {
    auto* item = CreateObject("layouts/cells/dish-card", *itemParent).Get<UIPopup_NewFood_Item>();
    if (!item) continue;
    item->SetItem(food);
    item->SetDim(!items_.empty());
    item->SetPlace(GetCardPosition(items_.size()), GetCardScale(items_.size()));
    constexpr int behindOtherCards = 0;
    item->Owner().SetIndex(behindOtherCards);
    items_.push_back(item);
  }
  SetButton();
  UserDataManager::UserRestaurantData.ClearNewFoodListPopup();
}

void UIPopup_NewFood::SetButton() {
  go_Next->SetActive(items_.size() > 1);
  go_Close->SetActive(items_.size() < 2);
}

void UIPopup_NewFood::OnClick_Next() {
  if (!items_.empty()) {
    items_.front()->Owner().Destroy();
    items_.erase(items_.begin());
  }
  if (items_.empty()) return Close();
  for (size_t index = 0; index < items_.size(); ++index) {
    items_[index]->SetDim(index > 0);
    items_[index]->MoveTo(GetCardPosition(index), GetCardScale(index));
  }
  SetButton();
}
