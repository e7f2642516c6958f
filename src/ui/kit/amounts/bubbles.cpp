#include "ui/kit/amounts/bubbles.h"

#include "engine/world/template.h"
#include "media/sprite_manager.h"
#include "tables/language.h"
#include "ui/kit/amounts/currency_cell.h"

POPUP(UIPopup_CurrencyBubbleDesc)
POPUP(UIPopup_CurrencyBubbleList)

void MoveIntoCanvas(Box& body) {
  const Vec2 scale = body.Owner().Scale();
  body.Owner().SetScale(1);  // its opening animation changes the scale
  const Rect area = body.CanvasArea();
  body.Owner().SetScale(scale);
  const Vec2 screenEdge = Canvas::Size() / 2;
  // If the bubble is larger than the screen, its left and lower edges are visible.
  const auto getOffset = [](float low, float high, float screenEdge) {
    return low < -screenEdge ? -screenEdge - low : high > screenEdge ? screenEdge - high : 0;
  };
  const Vec2 offset{getOffset(area.min.x, area.max.x, screenEdge.x), getOffset(area.min.y, area.max.y, screenEdge.y)};
  body.SetPosition(body.position + offset);
}

void UIPopup_CurrencyBubble::Initialize() {
  Listen(uiPassThroughClick->touched, [this] { Close(); });
}

void UIPopup_CurrencyBubble::PlaceBubble(Handle<Object> owner, Vec2 position, bool isBelow) {
  owner_ = owner;
  // A tutorial may have raised the owner's canvas above the popups. The bubble must be in front of it.
  const Box* ownerBox = owner ? Box::Find(*owner) : nullptr;
  const Canvas* ownerCanvas = ownerBox ? ownerBox->GetCanvas() : nullptr;
  const Canvas* bubbleCanvas = Box::GetOrAdd(Owner()).GetCanvas();
  if (ownerCanvas && bubbleCanvas && ownerCanvas != bubbleCanvas && ownerCanvas->order >= bubbleCanvas->order)
    Owner().Add<Canvas>([order = ownerCanvas->order + 1](Canvas& canvas) { canvas.order = order; });
  anchorPoint->SetPosition(position);
  if (isBelow != (content->pivot.y == 1)) {
    contentTail->SetPicture(isBelow ? "ui/bubble-tail-up" : "ui/bubble-tail");
    for (Box* part : {&*content, &contentTail->GetBox()}) {
      part->pivot.y = isBelow ? 1 : 0;
      part->SetPosition({part->position.x, -part->position.y});
    }
  }
  const Vec2 originalPosition = content->position;
  MoveIntoCanvas(*content);
  if (isBelow || content->position.y >= originalPosition.y) return;
  // There isn't enough space above, so the bubble would cover its owner. It opens below instead.
  content->SetPosition(originalPosition);
  PlaceBubble(owner, position, true);
}

void UIPopup_CurrencyBubble::Frame(float) {
  if (!owner_ || !owner_->IsActive()) Close();
}

void UIPopup_CurrencyBubbleDesc::OnEnter(Handle<Object> owner, Vec2 position, std::string title, std::string desc,
                                         std::string picture, bool isBelow) {
  img_Icon->SetPicture(picture);
  img_Icon->Owner().SetActive(!picture.empty());
  go_Title->SetActive(!title.empty());
  txt_Title->SetText(title);
  txt_Desc->SetText(desc);
  PlaceBubble(owner, position, isBelow);
}

void UIPopup_CurrencyBubbleList::OnEnter(Handle<Object> owner, Vec2 position, Rewards rewards, std::string title) {
  go_Title->SetActive(!title.empty());
  txt_Title->SetText(title);
  while (!rt_Content->Children().empty()) rt_Content->Children().back()->Destroy();
  for (const auto& [type, amount] : rewards)
    if (UICurrency* cell = CreateObject("layouts/kit/currency", *rt_Content).Get<UICurrency>())
      cell->SetCurrency(type, amount);
  PlaceBubble(owner, position);
}

void ShowCurrencyBubble(Object& owner, const Object& picture, CurrencyType type) {
  const std::string title = Translate("CurrencyName_" + Name(type));
  const std::string desc = Translate("CurrencyDesc_" + Name(type));
  if (!title.empty() && !desc.empty())
    UIPopup_CurrencyBubbleDesc::Open(&owner, picture.WorldPosition(), title, desc, SpriteManager::GetSprite(type));
}
