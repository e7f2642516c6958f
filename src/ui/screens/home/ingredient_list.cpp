/*
 * Shows the total of the player's ingredients and lists those of one chapter in a bubble.
 * Initialize connects the taps that close the bubble, so it comes before OnEnter. OnEnter takes
 * over the selected chapter and subscribes to currency changes; a change runs
 * RefreshAllIngredient, which also runs RefreshDetailList while the bubble is open. Paging and
 * SetActiveBubble may change chapter_ and then redraw the same list.
 */
#include "ui/screens/home/ingredient_list.h"

#include <algorithm>

#include "engine/view/particles.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/language.h"
#include "tables/palette.h"
#include "tables/restaurant.h"
#include "ui/frame/open_panel.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/bubbles.h"

COMPONENT(UIItem_Main_IngredientList_BubbleItem)
COMPONENT(UIItem_Main_IngredientList)

static int LastChapter() { return std::max(UserDataManager::HighestChapter(), UserDataManager::SelectedChapterNo()); }

// An amount of 0 doesn't count, and a chapter without ingredients gives false.
static bool HasIngredientsOfChapter(int chapter) {
  return std::ranges::any_of(Table_Food::Instance()->GetIngredientIDList(chapter), [](CurrencyType ingredient) {
    return UserDataManager::UserResourceData.GetCurrency(ingredient) > 0;
  });
}

void UIItem_Main_IngredientList_BubbleItem::Refresh(CurrencyType ingredient) {
  ingredient_ = ingredient;
  const bool wasObtained = UserDataManager::UserResourceData.IsObtainCurrency(ingredient);
  Owner().SetActive(wasObtained);
  if (!wasObtained) return;
  img_Icon->SetPicture(SpriteManager::GetSprite(ingredient));
  txt_Count->SetText(UserDataManager::UserResourceData.GetCurrency(ingredient).ToString());
}

void UIItem_Main_IngredientList_BubbleItem::OnClick_Icon() {
  const std::string title = Translate("CurrencyName_" + Name(ingredient_));
  const std::string text = Translate("CurrencyDesc_" + Name(ingredient_));
  UIPopup_CurrencyBubbleDesc::Open(Handle<Object>(Owner()), img_Icon->GetBox().CanvasArea().Center(), title, text);
}

void UIItem_Main_IngredientList::Initialize() {
  go_IngredientBubble->SetActive(false);
  Listen(GetOrAddComponent<UIOpenPanel>(*go_IngredientBubble).backKeyPressed,
         [this] { go_IngredientBubble->SetActive(false); });
  // A tap outside the bubble closes the bubble. The same tap must not open the bubble again.
  PassThrough& areaOutsideBubble = *Outside;
  Listen(areaOutsideBubble.touched, [this] {
    go_IngredientBubble->SetActive(false);
    bubbleClosedAt_ = GetWorld().time.real;
  });
  Listen(ingredientCountButton->pressedChanged, [this](bool pressed) {
    // One tap reaches both handlers at the same world time. Example: a tap at 12.5 closes the
    // bubble and stores 12.5; the press at 12.5 then sets canOpenBubble_ to false, and
    // SetActiveBubble ignores the click. A press at 13.1 sets it to true again. This needs the
    // touched handler to run before this one.
    const bool wasClosedByThisTap = bubbleClosedAt_ == GetWorld().time.real;
    if (pressed) canOpenBubble_ = !wasClosedByThisTap;
  });
}

void UIItem_Main_IngredientList::SetActiveBubble() {
  if (!canOpenBubble_) return;
  const bool wasBubbleOpen = go_IngredientBubble->IsActive();
  go_IngredientBubble->SetActive(!wasBubbleOpen);
  // If the player has no ingredients of this chapter, shows the last chapter of which he has some.
  if (!HasIngredientsOfChapter(chapter_)) {
    // Searches downwards. With a last chapter of 5 and ingredients of chapter 3 only, it tries 5,
    // 4 and 3. Without any ingredients it reaches 0, and chapter_ stays as it was.
    int chapter = LastChapter();
    while (chapter > 0 && !HasIngredientsOfChapter(chapter)) --chapter;
    if (chapter > 0) chapter_ = chapter;
  }
  RefreshDetailList();
}

void UIItem_Main_IngredientList::OnEnter() {
  chapter_ = UserDataManager::SelectedChapterNo();
  activeSubscriptions_.push_back(
      UserResourceManager::OnRefreshResource(CurrencyType::None).Listen([this] { RefreshAllIngredient(); }));
  // RefreshAllIngredient updates the list only while the bubble is open, so the new chapter needs
  // this call.
  RefreshDetailList();
  RefreshAllIngredient();
}

void UIItem_Main_IngredientList::RefreshAllIngredient() {
  BigInteger total;
  for (const auto& [type, amount] : UserDataManager::UserResourceData.CurrencyDictionary)
    if (Function::IsIngredient(type)) total += amount.Value();
  txt_IngdCount->SetText(total.ToString());
  const bool hasNoIngredients = total == 0;
  // Must be read before the marker is updated below, because the marker still holds the previous
  // state. A fall from 3 to 0 runs the callback; a further refresh at 0 finds the marker active
  // and doesn't.
  const bool hasJustRunOut = hasNoIngredients && !go_IngredientRunOut->IsActive();
  constexpr bool onStart = false;
  if (hasJustRunOut) GameCallbacks::Get().CheckOnEnterOutGamePage(onStart);
  go_IngredientRunOut->SetActive(hasNoIngredients);
  if (go_IngredientBubble->IsActive()) RefreshDetailList();
}

void UIItem_Main_IngredientList::RefreshDetailList() {
  const std::vector<CurrencyType>& ingredients = Table_Food::Instance()->GetIngredientIDList(chapter_);
  // The items are reused. With 8 items and 5 ingredients, items 0 to 4 are refreshed and 5 to 7
  // are hidden.
  for (size_t i = 0; i < items.size(); ++i)
    i < ingredients.size() ? items[i].Refresh(ingredients[i]) : items[i].Owner().SetActive(false);
  // Refresh may hide an item too, so this has to come after the loop.
  go_Empty->SetActive(std::none_of(items.begin(), items.end(), [](auto* item) { return item->Owner().IsActive(); }));
  go_PrevButton->SetActive(chapter_ > 1);
  go_NextButton->SetActive(chapter_ < LastChapter());
  txt_Page->SetText(FormatText(Translate("Desc_Branch"), chapter_));
}

void UIItem_Main_IngredientList::SetCanvasOrder(int canvasOrder) {
  constexpr int originalOrder = 0;
  const bool isRaised = canvasOrder != originalOrder;
  if (Canvas* bubbleCanvas = go_IngredientBubble->Get<Canvas>()) {
    if (originalBubbleOrder_ == 0) originalBubbleOrder_ = bubbleCanvas->order;
    // The bubble lies one above the widget: order 10 gives 10 for the widget and 11 for the
    // bubble.
    bubbleCanvas->SetOrder(isRaised ? canvasOrder + 1 : originalBubbleOrder_);
  }
  Canvas* ownCanvas = Owner().Get<Canvas>();
  // The widget gets its own canvas when it is first raised. Later calls reuse it, and order 0 only
  // disables it.
  if (!ownCanvas && isRaised)
    ownCanvas = &Owner().Add<Canvas>([canvasOrder](Canvas& canvas) { canvas.order = canvasOrder; });
  if (!ownCanvas) return;
  ownCanvas->SetOrder(canvasOrder);
  ownCanvas->SetEnabled(isRaised);
}

void UIItem_Main_IngredientList::ChangeChapter(int direction) {
  // At the last chapter 4, a step of 1 gives 5 and is cut back to 4. std::clamp needs
  // LastChapter() to be at least 1.
  chapter_ = std::clamp(chapter_ + direction, 1, LastChapter());
  RefreshDetailList();
}

void UIItem_Main_IngredientList::ActivePartice(CurrencyType ingredient) {
  const TableIngredientData* ingredientData = Table_Food::Instance()->GetIngredientData(ingredient);
  Particles* particles = Owner().Find<Particles>("fx");
  if (!ingredientData || !particles) return;
  particles->tint = TierColor(ingredientData->Tier);
  particles->Play();
}
