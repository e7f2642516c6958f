/*
 * Shows small bubbles that explain a currency or list rewards next to a widget. Both popups fill
 * in their texts and cells first and then call PlaceBubble, because the position depends on the
 * bubble's final size. PlaceBubble sets the canvas order, chooses the side, and keeps the bubble
 * on the screen. The bubble closes at a touch, or when its owner disappears.
 */
#include "ui/kit/amounts/bubbles.h"

#include "engine/world/template.h"
#include "media/sprite_manager.h"
#include "tables/language.h"
#include "ui/kit/amounts/currency_cell.h"

POPUP(UIPopup_CurrencyBubbleDesc)
POPUP(UIPopup_CurrencyBubbleList)

void MoveIntoCanvas(Box& bubble) {
  // The popup may be in the middle of a scale animation. The area is measured at full size, and
  // then the animated scale is restored.
  const Vec2 animatedScale = bubble.Owner().Scale();
  constexpr float finalScale = 1;
  bubble.Owner().SetScale(finalScale);
  const Rect area = bubble.CanvasArea();
  bubble.Owner().SetScale(animatedScale);
  // Returns how far a bubble must move to be on the screen. `min` and `max` are the positions of the bubble's edges.
  const auto getOffsetIntoCanvas = [](float min, float max, float halfCanvasLength) -> float {
    // With a half width of 540, a bubble from -600 to -200 moves by -540 + 600 = 60. If the bubble
    // is larger than the canvas, the left or lower edge takes priority.
    if (min < -halfCanvasLength) return -halfCanvasLength - min;
    if (max > halfCanvasLength) return halfCanvasLength - max;
    return 0;
  };
  const Vec2 halfCanvas = Canvas::Size() / 2;
  const Vec2 offset{getOffsetIntoCanvas(area.min.x, area.max.x, halfCanvas.x),
                    getOffsetIntoCanvas(area.min.y, area.max.y, halfCanvas.y)};
  bubble.SetPosition(bubble.position + offset);
}

void UIPopup_CurrencyBubble::Initialize() {
  Listen(uiPassThroughClick->touched, [this] { Close(); });
}

void UIPopup_CurrencyBubble::PlaceBubble(Handle<Object> bubbleOwner, Vec2 position, bool isBelow) {
  bubbleOwner_ = bubbleOwner;
  // A tutorial can move `bubbleOwner` in front of the popups. Then the bubble must move in front of `bubbleOwner`.
  const Box* ownerBox = bubbleOwner ? Box::Find(*bubbleOwner) : nullptr;
  const Canvas* ownerCanvas = ownerBox ? ownerBox->GetCanvas() : nullptr;
  const Canvas* bubbleCanvas = Box::GetOrAdd(Owner()).GetCanvas();
  const bool haveDifferentCanvases = ownerCanvas && bubbleCanvas && ownerCanvas != bubbleCanvas;
  // An equal order isn't enough to be in front, so the bubble gets its own canvas with an order
  // one higher than the owner's.
  if (haveDifferentCanvases && ownerCanvas->order >= bubbleCanvas->order)
    Owner().Add<Canvas>([order = ownerCanvas->order + 1](Canvas& canvas) { canvas.order = order; });
  anchorPoint->SetPosition(position);
  // The pivot remembers the side that the bubble is on now. 1 is the upper edge, so the content
  // hangs below the anchor.
  const bool wasBelow = content->pivot.y == 1;
  if (isBelow != wasBelow) {
    contentTail->SetPicture(isBelow ? "ui/bubble-tail-up" : "ui/bubble-tail");
    for (Box* part : {&*content, &contentTail->GetBox()}) {
      part->pivot.y = isBelow ? 1 : 0;
      // Mirrors the part at the anchor: a part 30 units above it is then 30 units below it. This
      // must happen only when the side changes, or the part would flip back.
      part->SetPosition({part->position.x, -part->position.y});
    }
  }
  const Vec2 originalPosition = content->position;
  MoveIntoCanvas(*content);
  // The upper edge of the screen has pushed the bubble down, towards its owner.
  const bool coversOwner = !isBelow && content->position.y < originalPosition.y;
  if (!coversOwner) return;
  // There isn't enough space above the owner, so the bubble opens below the owner.
  constexpr bool openBelow = true;
  // Undoes the shift first, because the second call mirrors this position. That call has `isBelow`
  // set, so `coversOwner` is false and it can't repeat.
  content->SetPosition(originalPosition);
  PlaceBubble(bubbleOwner, position, openBelow);
}

void UIPopup_CurrencyBubble::OnUpdate(float) {
  // Without an owner the bubble closes at its next update, so callers must pass an object that
  // exists.
  if (!bubbleOwner_ || !bubbleOwner_->IsActive()) Close();
}

void UIPopup_CurrencyBubbleDesc::OnEnter(Handle<Object> bubbleOwner, Vec2 position, std::string title, std::string desc,
                                         std::string picture, bool isBelow) {
  img_Icon->SetPicture(picture);
  img_Icon->Owner().SetActive(!picture.empty());
  go_Title->SetActive(!title.empty());
  txt_Title->SetText(title);
  txt_Desc->SetText(desc);
  PlaceBubble(bubbleOwner, position, isBelow);
}

void UIPopup_CurrencyBubbleList::OnEnter(Handle<Object> bubbleOwner, Vec2 position, Rewards rewards,
                                         std::string title) {
  go_Title->SetActive(!title.empty());
  txt_Title->SetText(title);
  // Removes the cells of the previous rewards, which would otherwise stay in front of the new
  // ones.
  rt_Content->DestroyChildren();
  for (const auto& [type, amount] : rewards)
    if (UICurrency* cell = CreateObject("layouts/kit/currency", *rt_Content).Get<UICurrency>())
      cell->SetCurrency(type, amount);
  PlaceBubble(bubbleOwner, position);
}

void ShowCurrencyBubble(Object& bubbleOwner, const Object& explainedWidget, CurrencyType type) {
  const std::string title = Translate("CurrencyName_" + Name(type));
  const std::string desc = Translate("CurrencyDesc_" + Name(type));
  // A currency without a name or description gets no bubble at all.
  if (!title.empty() && !desc.empty())
    UIPopup_CurrencyBubbleDesc::Open(&bubbleOwner, explainedWidget.WorldPosition(), title, desc,
                                     SpriteManager::GetSprite(type));
}
