#include "ui/screens/home/ingredient_list.h"

#include <algorithm>

#include "engine/view/particles.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "tables/language.h"
#include "tables/palette.h"
#include "tables/restaurant.h"
#include "ui/frame/open_panel.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/bubbles.h"

COMPONENT(UIItem_Main_IngredientList_BubbleItem)
COMPONENT(UIItem_Main_IngredientList)

static int LastChapter() { return std::max(UserDataManager::HighestChapter(), UserDataManager::SelectedChapterNo()); }

static bool HasIngredients(int chapter) {
  return std::ranges::any_of(Table_Food::Instance()->GetIngredientIDList(chapter), [](CurrencyType ingredient) {
    return UserDataManager::UserResourceData.GetCurrency(ingredient) > 0;
  });
}

void UIItem_Main_IngredientList_BubbleItem::Refresh(CurrencyType ingredient) {
  type_ = ingredient;
  const bool wasObtained = UserDataManager::UserResourceData.IsObtainCurrency(ingredient);
  Owner().SetActive(wasObtained);
  if (!wasObtained) return;
  img_Icon->SetPicture(SpriteManager::GetSprite(ingredient));
  txt_Count->SetText(UserDataManager::UserResourceData.GetCurrency(ingredient).ToString());
}

void UIItem_Main_IngredientList_BubbleItem::OnClick_Icon() {
  const std::string title = Translate("CurrencyName_" + Name(type_));
  const std::string text = Translate("CurrencyDesc_" + Name(type_));
  UIPopup_CurrencyBubbleDesc::Open(Handle<Object>(Owner()), img_Icon->GetBox().CanvasArea().Center(), title, text);
}

void UIItem_Main_IngredientList::Initialize() {
  go_IngredientBubble->SetActive(false);
  Listen(GetOrAddComponent<UIOpenPanel>(*go_IngredientBubble).back, [this] { go_IngredientBubble->SetActive(false); });
  // A tap outside closes the bubble. If it hits the button of the bubble, the same tap must not open the bubble again.
  Listen(Outside->touched, [this] {
    go_IngredientBubble->SetActive(false);
    bubbleClosedAt_ = GetWorld().time.real;
  });
  Listen(Store->pressedChanged, [this](bool pressed) {
    if (pressed) canOpenBubble_ = bubbleClosedAt_ != GetWorld().time.real;
  });
}

void UIItem_Main_IngredientList::SetActiveBubble() {
  if (!canOpenBubble_) return;
  go_IngredientBubble->SetActive(!go_IngredientBubble->IsActive());
  // If the present chapter has no ingredients, the bubble shows the highest chapter that has some.
  for (int chapter = LastChapter(); !HasIngredients(chapter_) && chapter > 0; --chapter)
    if (HasIngredients(chapter)) chapter_ = chapter;
  RefreshDetailList();
}

void UIItem_Main_IngredientList::OnEnter() {
  chapter_ = UserDataManager::SelectedChapterNo();
  activeSubscriptions_.push_back(
      UserResourceManager::OnRefreshResource(CurrencyType::None).Listen([this] { RefreshAllIngredient(); }));
  RefreshDetailList();
  RefreshAllIngredient();
}

void UIItem_Main_IngredientList::RefreshAllIngredient() {
  BigInteger total;
  for (const auto& [type, amount] : UserDataManager::UserResourceData.CurrencyDictionary)
    if (Function::IsIngredient(type)) total += amount.Value();
  txt_IngdCount->SetText(total.ToString());
  const bool isEmpty = total == 0;
  if (isEmpty && !go_IngredientRunOut->IsActive()) Hooks::Get().CheckOnEnterOutGamePage(false);
  go_IngredientRunOut->SetActive(isEmpty);
  if (go_IngredientBubble->IsActive()) RefreshDetailList();
}

void UIItem_Main_IngredientList::RefreshDetailList() {
  const std::vector<CurrencyType>& ingredients = Table_Food::Instance()->GetIngredientIDList(chapter_);
  for (size_t i = 0; i < items.size(); ++i)
    i < ingredients.size() ? items[i].Refresh(ingredients[i]) : items[i].Owner().SetActive(false);
  go_Empty->SetActive(std::none_of(items.begin(), items.end(), [](auto* item) { return item->Owner().IsActive(); }));
  go_PrevButton->SetActive(chapter_ > 1);
  go_NextButton->SetActive(chapter_ < LastChapter());
  txt_Page->SetText(FormatText(Translate("Desc_Branch"), chapter_));
}

void UIItem_Main_IngredientList::RaiseCanvas(int order) {
  Canvas* bubble = go_IngredientBubble->Get<Canvas>();
  if (bubbleOrder_ == 0 && bubble) bubbleOrder_ = bubble->order;
  if (bubble) bubble->SetOrder(order ? order + 1 : bubbleOrder_);
  Canvas* canvas = Owner().Get<Canvas>();
  if (!canvas && order) canvas = &Owner().Add<Canvas>([order](Canvas& canvas) { canvas.order = order; });
  if (!canvas) return;
  canvas->SetOrder(order);
  canvas->SetEnabled(order != 0);
}

void UIItem_Main_IngredientList::ChangeChapter(int direction) {
  chapter_ = std::clamp(chapter_ + direction, 1, LastChapter());
  RefreshDetailList();
}

void UIItem_Main_IngredientList::ActivePartice(CurrencyType ingredient) {
  const TableIngredientData* row = Table_Food::Instance()->GetIngredientData(ingredient);
  Particles* particles = Owner().Find<Particles>("fx");
  if (!row || !particles) return;
  particles->tint = TierColor(row->Tier);
  particles->Play();
}
