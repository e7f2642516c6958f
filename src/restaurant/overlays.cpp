#include "restaurant/overlays.h"

#include <algorithm>

#include "engine/world/world.h"
#include "media/sprite_manager.h"
#include "restaurant/people.h"

COMPONENT(UIItem_Main_ProgressGauge)
COMPONENT(UIItem_Main_SpeechFood)
COMPONENT(UIItem_Main_SpeechBubble)

void NPCOverlay::OnCreated() { npc_ = Owner().GetInParents<NPCController>(); }

Matrix NPCOverlay::GetTransform(float age, float size) const {
  const Vec2 point = Owner().WorldPosition();
  const float middle = GetNPC().Owner().WorldPosition().x;
  const float share = std::clamp(age / 0.2f, 0.f, 1.f);
  const float unit = artUnit * size * (0.5f + share * (1.3f - 0.8f * share));  // a little too large before the end
  return {unit, 0, 0, unit, {GetNPC().IsMirrored() ? 2 * middle - point.x : point.x, point.y}};
}

void UIItem_Main_ProgressGauge::Draw(Painter& painter) const {
  if (!GetNPC().IsWorking()) return;
  static const Picture &frame = Picture::Load("ui/gauge"), &fill = Picture::Load("ui/gauge-gold");
  const Matrix place = GetTransform();
  const Vec2 corner = size / (2 * artUnit), inner = corner - Vec2{8, 8};
  painter.DrawStretched(frame, {-corner, corner}, place, Style());
  painter.PushClip({-inner, {Lerp(-inner.x, inner.x, std::clamp(GetNPC().WorkRatio(), 0.f, 1.f)), inner.y}}, place);
  painter.DrawStretched(fill, {-inner, inner}, place, Style());
  painter.PopClip();
}

void UIItem_Main_SpeechFood::Draw(Painter& painter) const {
  const CurrencyType dish = GetNPC().Food();
  if (dish == CurrencyType::None) return;
  const Matrix place = GetTransform(GetNPC().FoodAge(), size);
  if (!bubble.empty()) painter.Draw(Picture::Load(bubble), place, Style());
  painter.Draw(Picture::Load(SpriteManager::GetSprite(dish)), place * Matrix{0.68f, 0, 0, 0.68f, food}, Style());
}

// All bubbles move back at the same moments, so that no two of them change places.
void UIItem_Main_SpeechBubble::Frame(float) {
  constexpr int newest = 50, steps = 5;  // a second
  order = newest + int(steps * GetNPC().SpeechSince()) - int(steps * GetWorld().time.game);
}

void UIItem_Main_SpeechBubble::Draw(Painter& painter) const {
  constexpr Rect padding{{36, 29}, {36, 11}};  // below the words is the paper's edge, and its shadow
  constexpr float tailLength = 16;
  constexpr float highest = 4.95f;  // of the room: above it are buttons
  constexpr float chin = 1.25f;     // how far it is below the place of his words
  constexpr float reach = 76;       // over a sitter's table, where his tip lies
  constexpr float cooks = 2.4f;     // of the room: where they stand
  constexpr float gap = 248;        // for words between the tips of two tables
  if (text_ != GetNPC().Speech()) {
    layout_ = LayOutText(text_ = GetNPC().Speech(), style, maxWidth);
    isBelowSpeaker_ = false;
    // Two lines hide no face of the row behind, but those of cooks.
    const bool hasRoom = GetNPC().IsSitting() && Owner().WorldPosition().y < cooks;
    if (hasRoom && layout_.lineWidths.size() == 1 && layout_.size.x > gap)
      layout_ = LayOutText(text_, style, std::max(gap, layout_.size.x * 0.65f));
  }
  if (text_.empty()) return;
  static const Picture &paper = Picture::Load("ui/bubble"), &down = Picture::Load("ui/bubble-tail"),
                       &up = Picture::Load("ui/bubble-tail-up");
  Matrix place = GetTransform(GetNPC().SpeechAge());
  const float height = (tailLength + padding.min.y + layout_.size.y + padding.max.y) * artUnit;
  if (!isBelowSpeaker_ && place.shift.y + height > highest) {  // it stays below who walks down from the stove meanwhile
    isBelowSpeaker_ = true;
    layout_ = LayOutText(text_, style, 2 * maxWidth);  // lower down are the faces of guests
  }
  const Vec2 size = padding.min + layout_.size + padding.max;
  if (isBelowSpeaker_)
    place.shift.y = std::min(place.shift.y - chin, highest);
  else if (layout_.lineWidths.size() > 1)
    place.shift.y -= 0.1f;  // nearer to his hair, or it would touch the chins behind
  Rect body{{-size.x / 2, tailLength}, {size.x / 2, tailLength + size.y}};
  if (isBelowSpeaker_) body = {{body.min.x, -body.max.y}, {body.max.x, -body.min.y}};
  if (GetNPC().IsSitting()) {
    const float away = std::max(size.x / 2 - reach, 0.f) * (GetNPC().IsMirrored() ? 1 : -1);
    body = {body.min + Vec2{away, 0}, body.max + Vec2{away, 0}};
  }
  const Rect seen = Camera::All(GetWorld()).front()->VisibleArea();
  const float left = (seen.min.x - place.shift.x) / artUnit + 12, right = (seen.max.x - place.shift.x) / artUnit - 12;
  const Vec2 aside{std::max(left - body.min.x, 0.f) + std::min(right - body.max.x, 0.f), 0};
  body = {body.min + aside, body.max + aside};
  painter.DrawStretched(paper, body, place, Style());
  if (isBelowSpeaker_)
    painter.DrawStretched(up, {{-24, -tailLength - 10}, {24, 24 - tailLength}}, place, Style());  // not over his mouth
  else
    painter.DrawStretched(down, {{-30, tailLength - 32}, {30, tailLength + 24}}, place, Style());
  painter.DrawText(layout_, style, place * Matrix{1, 0, 0, 1, body.min + padding.min + Vec2{0, layout_.size.y}},
                   layout_.size.x, Style());
}
