#include "restaurant/overlays.h"

#include <algorithm>

#include "engine/base/ranges.h"
#include "engine/world/world.h"
#include "media/sprite_manager.h"
#include "restaurant/npc.h"

COMPONENT(UIItem_Main_ProgressGauge)
COMPONENT(UIItem_Main_SpeechFood)
COMPONENT(UIItem_Main_SpeechBubble)

RANGES(UIItem_Main_SpeechFood, {"scale", 0, 100})

void NPCOverlay::OnCreated() { npc_ = Owner().GetInSelfOrParents<NPCController>(); }

Matrix NPCOverlay::GetTransform(float secondsSinceShown, float finalScale) const {
  constexpr float growSeconds = 0.2f;
  const float progress = std::clamp(secondsSinceShown / growSeconds, 0.f, 1.f);
  // The overlay grows from half of its size to its full size.
  const float growFactor = 0.5f + progress * (1.3f - 0.8f * progress);
  const float scale = worldUnitsPerArtUnit * finalScale * growFactor;
  const Vec2 position = Owner().WorldPosition();
  const float npcX = GetNPC().Owner().WorldPosition().x;
  const float mirroredX = 2 * npcX - position.x;
  return {scale, 0, 0, scale, {GetNPC().IsMirrored() ? mirroredX : position.x, position.y}};
}

void UIItem_Main_ProgressGauge::Draw(Painter& painter) const {
  if (!GetNPC().IsWorking()) return;
  static const Picture &frame = Picture::Load("ui/gauge"), &fill = Picture::Load("ui/gauge-gold");
  const Matrix transform = GetTransform();
  constexpr Vec2 frameThickness{8, 8};
  const Vec2 frameHalfSize = size / (2 * worldUnitsPerArtUnit), fillHalfSize = frameHalfSize - frameThickness;
  painter.DrawStretched(frame, {-frameHalfSize, frameHalfSize}, transform, GetPaintStyle());
  const float progress = std::clamp(GetNPC().WorkRatio(), 0.f, 1.f);
  const float fillRightX = Lerp(-fillHalfSize.x, fillHalfSize.x, progress);
  painter.PushClip({-fillHalfSize, {fillRightX, fillHalfSize.y}}, transform);
  painter.DrawStretched(fill, {-fillHalfSize, fillHalfSize}, transform, GetPaintStyle());
  painter.PopClip();
}

void UIItem_Main_SpeechFood::Draw(Painter& painter) const {
  const CurrencyType dish = GetNPC().Food();
  if (dish == CurrencyType::None) return;
  const Matrix transform = GetTransform(GetNPC().SecondsSinceFoodShown(), scale);
  if (!bubblePictureName.empty()) painter.Draw(Picture::Load(bubblePictureName), transform, GetPaintStyle());
  constexpr float dishScale = 0.68f;
  const Matrix dishTransform = transform * Matrix{dishScale, 0, 0, dishScale, dishOffset};
  painter.Draw(Picture::Load(SpriteManager::GetSprite(dish)), dishTransform, GetPaintStyle());
}

// Draws newer bubbles in front of older bubbles.
void UIItem_Main_SpeechBubble::OnUpdate(float) {
  constexpr int newestOrder = 50, stepsPerSecond = 5;
  order = newestOrder + int(stepsPerSecond * GetNPC().SpeechStartTime()) - int(stepsPerSecond * GetWorld().time.game);
}

void UIItem_Main_SpeechBubble::Draw(Painter& painter) const {
  constexpr Rect padding{{36, 29}, {36, 11}};  // includes the shadow at the lower edge of the picture
  constexpr float tailLength = 16;
  constexpr float maxTop = 4.95f;        // height in the room; buttons are above it
  constexpr float chinOffset = 1.25f;    // from the position of the bubble down to the chin
  constexpr float tipDistance = 76;      // from the center of a seated guest to the tip on his table
  constexpr float cookRowY = 2.4f;       // height in the room at which the cooks stand
  constexpr float gapBetweenTips = 248;  // the width between the tips of two tables
  if (text_ != GetNPC().Speech()) {
    layout_ = LayOutText(text_ = GetNPC().Speech(), style, maxWidth);
    isBelowSpeaker_ = false;
    // Breaks a long line in two, so that the bubble fits between the gold on two tables.
    const bool canUseTwoLines = GetNPC().IsSitting() && Owner().WorldPosition().y < cookRowY;
    if (canUseTwoLines && layout_.lineWidths.size() == 1 && layout_.size.x > gapBetweenTips)
      layout_ = LayOutText(text_, style, std::max(gapBetweenTips, layout_.size.x * 0.65f));
  }
  if (text_.empty()) return;
  static const Picture &background = Picture::Load("ui/bubble"), &tailDown = Picture::Load("ui/bubble-tail"),
                       &tailUp = Picture::Load("ui/bubble-tail-up");
  Matrix transform = GetTransform(GetNPC().SecondsSinceSpeech());
  const float height = (tailLength + padding.min.y + layout_.size.y + padding.max.y) * worldUnitsPerArtUnit;
  // A bubble that would cover the buttons moves below the speaker, until the text changes.
  if (!isBelowSpeaker_ && transform.translation.y + height > maxTop) {
    isBelowSpeaker_ = true;
    layout_ = LayOutText(text_, style, 2 * maxWidth);  // only one line, because two lines would cover the guests' faces
  }
  const Vec2 size = padding.min + layout_.size + padding.max;
  if (isBelowSpeaker_)
    transform.translation.y = std::min(transform.translation.y - chinOffset, maxTop);
  else if (layout_.lineWidths.size() > 1)
    transform.translation.y -= 0.1f;  // a higher bubble would touch the chins in the row behind
  Rect body{{-size.x / 2, tailLength}, {size.x / 2, tailLength + size.y}};
  if (isBelowSpeaker_) body = {{body.min.x, -body.max.y}, {body.max.x, -body.min.y}};
  if (GetNPC().IsSitting()) {
    const float awayFromTip = std::max(size.x / 2 - tipDistance, 0.f) * (GetNPC().IsMirrored() ? 1 : -1);
    body = {body.min + Vec2{awayFromTip, 0}, body.max + Vec2{awayFromTip, 0}};
  }
  const Rect visibleArea = Camera::All(GetWorld()).front()->VisibleArea();
  const float left = (visibleArea.min.x - transform.translation.x) / worldUnitsPerArtUnit + 12,
              right = (visibleArea.max.x - transform.translation.x) / worldUnitsPerArtUnit - 12;
  const Vec2 shift{std::max(left - body.min.x, 0.f) + std::min(right - body.max.x, 0.f), 0};
  body = {body.min + shift, body.max + shift};
  painter.DrawStretched(background, body, transform, GetPaintStyle());
  if (isBelowSpeaker_)
    // The tail points up to the speaker's mouth.
    painter.DrawStretched(tailUp, {{-24, -tailLength - 10}, {24, 24 - tailLength}}, transform, GetPaintStyle());
  else
    painter.DrawStretched(tailDown, {{-30, tailLength - 32}, {30, tailLength + 24}}, transform, GetPaintStyle());
  painter.DrawText(layout_, style, transform * Matrix{1, 0, 0, 1, body.min + padding.min + Vec2{0, layout_.size.y}},
                   layout_.size.x, GetPaintStyle());
}
