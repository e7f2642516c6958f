#include "ui/kit/amounts/bubbles.h"

#include "engine/world/template.h"
#include "media/sprite_manager.h"
#include "tables/language.h"
#include "ui/kit/amounts/currency_cell.h"

POPUP(UIPopup_CurrencyBubbleDesc)
POPUP(UIPopup_CurrencyBubbleList)

void KeepInsideCanvas(Box& body) {
  const Vec2 scale = body.Owner().Scale();
  body.Owner().SetScale(1);  // it may be growing
  const Rect area = body.CanvasArea();
  body.Owner().SetScale(scale);
  const Vec2 screen = Canvas::Size() / 2;
  // Where it doesn't fit at all, its left and lower edges are seen.
  const auto push = [](float low, float high, float end) {
    return low < -end ? -end - low : high > end ? end - high : 0;
  };
  const Vec2 way{push(area.min.x, area.max.x, screen.x), push(area.min.y, area.max.y, screen.y)};
  body.SetPosition(body.position + way);
}

void UIPopup_CurrencyBubble::Initialize() {
  Listen(uiPassThroughClick->touched, [this] { Close(); });
}

void UIPopup_CurrencyBubble::Place(Handle<Object> owner, Vec2 position, bool isBelow) {
  owner_ = owner;
  // What it belongs to may have been lifted above the popups.
  const Box* thing = owner ? Box::Find(*owner) : nullptr;
  const Canvas* lifted = thing ? thing->GetCanvas() : nullptr;
  const Canvas* own = Box::GetOrAdd(Owner()).GetCanvas();
  if (lifted && own && lifted != own && lifted->order >= own->order)
    Owner().Add<Canvas>([order = lifted->order + 1](Canvas& canvas) { canvas.order = order; });
  place->SetPosition(position);
  if (isBelow != (content->pivot.y == 1)) {
    contentTail->SetPicture(isBelow ? "ui/bubble-tail-up" : "ui/bubble-tail");
    for (Box* part : {&*content, &contentTail->GetBox()}) {
      part->pivot.y = isBelow ? 1 : 0;
      part->SetPosition({part->position.x, -part->position.y});
    }
  }
  const Vec2 intended = content->position;
  KeepInsideCanvas(*content);
  if (isBelow || content->position.y >= intended.y) return;
  // Without room above, it would hide the thing that it explains.
  content->SetPosition(intended);
  Place(owner, position, true);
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
  Place(owner, position, isBelow);
}

void UIPopup_CurrencyBubbleList::OnEnter(Handle<Object> owner, Vec2 position, Rewards rewards, std::string title) {
  go_Title->SetActive(!title.empty());
  txt_Title->SetText(title);
  while (!rt_Content->Children().empty()) rt_Content->Children().back()->Destroy();
  for (const auto& [type, amount] : rewards)
    if (UICurrency* cell = Make("layouts/kit/currency", *rt_Content).Get<UICurrency>()) cell->SetCurrency(type, amount);
  Place(owner, position);
}

void ShowCurrencyBubble(Object& owner, const Object& picture, CurrencyType type) {
  const Table_Language& texts = *Table_Language::Instance();
  const std::string title = texts.GetLanguage("CurrencyName_" + Name(type));
  const std::string desc = texts.GetLanguage("CurrencyDesc_" + Name(type));
  if (!title.empty() && !desc.empty())
    UIPopup_CurrencyBubbleDesc::Open(&owner, picture.WorldPosition(), title, desc, SpriteManager::GetSprite(type));
}
