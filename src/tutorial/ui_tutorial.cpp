/*
 * Directs the player to one widget or world object at a time. A widget is lifted over the overlay
 * by raising the orders of its canvases, while a world object is seen through a hole between the
 * four shades. The focus and the hand are set separately, but MoveHandToTarget reads both states
 * to choose the ring, the light and the fingertip's place. It runs again in each late update while
 * there is a target. What raising a widget changes is saved in raisedCanvases_ and
 * disabledScroll_, and LowerWidgetAndUnlockScroll restores it.
 */
#include "tutorial/ui_tutorial.h"

#include "battle/stage/camera.h"
#include "foundation/runtime/popups.h"
#include "media/positions.h"
#include "restaurant/out_game_stage.h"
#include "ui/frame/closing_animation.h"
#include "ui/screens/home/menu.h"

COMPONENT(UITutorial)

constexpr int raisedCanvasOrder = 310;      // between the overlay and the hand
// The y axis points up, so the cuff is to the right of the fingertip and below it. Multiply this
// by the hand's scale when the hand is mirrored.
constexpr Vec2 fingertipToCuff{130, -210};  // offset in units of the canvas

static const Camera* FindWorldCamera() {
  // The battle camera takes precedence. Without either stage the result is null, and GetTargetArea
  // then returns an empty area.
  if (InGameStage::IsInstance()) return InGameStage::Instance()->Camera->stageCamera.Get();
  return OutGameStage::IsInstance() ? OutGameStage::Instance()->Owner().Find<Camera>("Camera") : nullptr;
}

void UITutorial::Initialize() {
  UIRoot::Initialize();
  Listen(rt_Background_FocusField->clicked, [this] { objectTapped.Emit(); });
  Listen(OverlayButton().clicked, [this] { overlayTapped.Emit(); });
  ActiveTutorial(false);
}

void UITutorial::ActiveTutorial(bool active) {
  if (!active) {
    // The content is hidden last, because SetTutorialBG can only fade out an overlay that is still
    // shown.
    ReleaseFocusUI();
    ReleaseHand();
    SetTutorialBG(TutorialOverlay::None);
  }
  go_Content->SetActive(active);
}

void UITutorial::SetTutorialBG(TutorialOverlay overlay) {
  // In the restaurant, the overlay is more transparent, so that the player can watch his guests.
  constexpr Color restaurantShadeColor{20, 12, 8, 90}, defaultShadeColor{20, 12, 8, 184};
  const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
  const bool isInRestaurant = OutGameStage::IsInstance() && menu && menu->CurrentMenuType() == MenuType::Main;
  const bool isDark = overlay == TutorialOverlay::Dark, blocksTaps = overlay != TutorialOverlay::None;
  // The copy is made before the tint changes, so it fades out in the shade that the player saw.
  if (!isDark) FadeOutOverlay();
  for (Image* shade : Shades) shade->tint = isInRestaurant ? restaurantShadeColor : defaultShadeColor;
  go_Background_Black->SetActive(isDark);
  OverlayButton().Owner().SetActive(blocksTaps);
}

// Lets a copy of the dark overlay fade out. Must be called before the overlay itself is hidden.
void UITutorial::FadeOutOverlay() const {
  const Object& darkOverlay = *go_Background_Black;
  if (!darkOverlay.IsShown()) return;
  // The copy is a child of this layer and not of go_Content, so it stays visible when go_Content
  // is hidden right afterwards.
  Object& fadingCopy = PlayClipOnCopy(darkOverlay, Owner(), "ui/show#away");
  constexpr int behindAllSiblings = 0;
  fadingCopy.SetSiblingIndex(behindAllSiblings);
}

// Keeps raisedWidget_ and handTarget_, unlike ActiveTutorial(false). So the same widget can be
// raised again when the layer returns.
void UITutorial::SetHidden(bool isHidden) {
  if (isHidden) FadeOutOverlay();
  if (isHidden)
    LowerWidgetAndUnlockScroll();
  else
    RaiseWidgetAndLockScroll();
  go_Content->SetActive(!isHidden);
}

// ---- the highlighted widget ----

void UITutorial::SetFocusUI(Object& widget) {
  // Also lowers a released widget that is still waiting for the fade. If raisedCanvases_ weren't
  // empty, the new widget wouldn't be raised.
  LowerWidgetAndUnlockScroll();
  raisedWidget_ = widget;
  RaiseWidgetAndLockScroll();
}

// Ends the highlight. The highlighted widget stays in front of the dark overlay until the overlay has faded out.
void UITutorial::ReleaseFocusUI() {
  constexpr float fadeSeconds = 0.2f;
  // A second call finds no raised widget and so doesn't restart the countdown.
  if (raisedWidget_) secondsUntilWidgetLowered_ = fadeSeconds;
  raisedWidget_ = nullptr;
  // If a popup has opened, the highlighted widget must not cover it.
  const bool hasPopupOpened = OpenPopupCount() > popupCountWhenRaised_;
  if (hasPopupOpened) LowerWidgetAndUnlockScroll();
}

// Moves the highlighted widget in front of the dark overlay.
void UITutorial::RaiseWidgetAndLockScroll() {
  // Raising twice would save the raised orders as the previous ones, and the widget could never
  // return to its old order.
  if (!raisedWidget_ || !raisedCanvases_.empty()) return;
  popupCountWhenRaised_ = OpenPopupCount();
  // The new canvas starts disabled, so that wasEnabled is saved as false and lowering the widget
  // switches the canvas off again.
  if (!raisedWidget_->Get<Canvas>())
    raisedWidget_->Add<Canvas>([](Canvas& canvas) { canvas.order = raisedCanvasOrder; }).SetEnabled(false);
  int canvasIndex = 0;
  for (Canvas* canvas : raisedWidget_->GetAllInTree<Canvas>(includeHidden)) {
    const bool isCanvasOfWidget = raisedWidget_ == &canvas->Owner();
    if (!isCanvasOfWidget && !canvas->IsEnabled()) continue;
    raisedCanvases_.push_back({canvas, canvas->order, canvas->IsEnabled()});
    // Three canvases get the orders 310, 311 and 312, in the sequence in which the tree returns
    // them.
    canvas->SetOrder(raisedCanvasOrder + canvasIndex++);
    if (isCanvasOfWidget) canvas->SetEnabled(true);
  }
  // The search starts at the parent, so a highlighted widget that is itself a list isn't locked.
  Scroll* scroll = raisedWidget_->Parent() ? raisedWidget_->Parent()->GetInSelfOrParents<Scroll>() : nullptr;
  // A list that was already disabled isn't stored, or else lowering the widget would enable it.
  if (!scroll || !scroll->IsEnabled()) return;
  const Box& widgetBox = *Box::Find(*raisedWidget_);
  const bool isWidgetInView = scroll->GetBox().CanvasArea().Contains(widgetBox.CanvasArea().Center());
  if (!isWidgetInView) scroll->SetPosition(scroll->GetScrollRatioToShow(widgetBox));
  disabledScroll_ = scroll;
  scroll->SetEnabled(false);
}

void UITutorial::LowerWidgetAndUnlockScroll() {
  if (Scroll* scroll = std::exchange(disabledScroll_, nullptr).Get()) scroll->SetEnabled(true);
  // The member is emptied before the loop, so a second call changes nothing. A canvas that no
  // longer exists is skipped.
  for (const RaisedCanvas& raisedCanvas : std::exchange(raisedCanvases_, {})) {
    if (!raisedCanvas.canvas) continue;
    raisedCanvas.canvas->SetOrder(raisedCanvas.previousOrder);
    raisedCanvas.canvas->SetEnabled(raisedCanvas.wasEnabled);
  }
}

// ---- the hand ----

void UITutorial::SetHandUI(Object& widget) {
  handTarget_ = widget;
  isTargetInWorld_ = false;
  Object& worldTapArea = rt_Background_FocusField->Owner();
  worldTapArea.SetActive(false);
  HandAndFrame().SetActive(true);
  MoveHandToTarget();
}

void UITutorial::SetHandWorld(Object& target, Vec2 worldOffset, Vec2 highlightSize) {
  handTarget_ = target;
  targetWorldOffset_ = worldOffset;
  targetSize_ = highlightSize;
  isTargetInWorld_ = true;
  Object& worldTapArea = rt_Background_FocusField->Owner();
  worldTapArea.SetActive(true);
  HandAndFrame().SetActive(true);
  MoveHandToTarget();
}

void UITutorial::ReleaseHand() {
  // Must be cleared before the update below, which then closes the hole and lets the first shade
  // cover the screen.
  handTarget_ = nullptr;
  UpdateOverlayHole();
  Object& worldTapArea = rt_Background_FocusField->Owner();
  worldTapArea.SetActive(false);
  HandAndFrame().SetActive(false);
}

Rect UITutorial::GetTargetArea() const {
  if (!handTarget_) return {};
  if (!isTargetInWorld_) {
    const Box* box = Box::Find(*handTarget_);
    return box ? box->CanvasArea() : Rect();
  }
  const Camera* camera = FindWorldCamera();
  if (!camera) return {};
  // The center follows the camera, but the size is in canvas units and doesn't change with the
  // zoom. A size of 200 x 100 around (50, 0) gives the corners (-50, -50) and (150, 50).
  const Vec2 center = Function::WorldToUISpace(*camera, handTarget_->WorldPosition() + targetWorldOffset_);
  return {center - targetSize_ * 0.5f, center + targetSize_ * 0.5f};
}

Rect UITutorial::GetHandAndTargetArea() const {
  const Rect area = GetTargetArea();
  if (area.Size().x <= 0) return area;
  const Vec2 fingertip = go_TutorialHand->CanvasArea().Center();
  const Vec2 handScale = go_TutorialHand->Owner().Scale();
  // If the hand is mirrored horizontally, its scale is (-1, 1) and the cuff is at (-130, -210)
  // from the fingertip.
  const Vec2 cuff = fingertip + fingertipToCuff.Times(handScale);
  return area.ExpandedTo(fingertip).ExpandedTo(cuff);
}

// Moves the pointing hand, its light effects and the tappable area to the highlighted widget or object.
void UITutorial::MoveHandToTarget() {
  constexpr Vec2 ringMargin{20, 20}, lightMargin{120, 120};
  const Rect area = GetTargetArea();
  const Vec2 center = area.Center(), size = area.Size();
  Box& worldTapArea = rt_Background_FocusField->GetBox();
  worldTapArea.SetPosition(center);
  worldTapArea.SetSize(size);
  Ring->SetPosition(center);
  Ring->SetSize(size + ringMargin * 2);
  Light->SetPosition(center);
  Light->SetSize(size + lightMargin * 2);
  Light->Owner().SetActive(bool(raisedWidget_));
  // A hand that points at a widget without SetFocusUI gets neither ring nor light.
  Ring->Owner().SetActive(raisedWidget_ || isTargetInWorld_);
  UpdateOverlayHole();
  // Mirrors the hand if a part of it would be outside the screen.
  const Vec2 halfCanvas = Canvas::Size() * 0.5f;
  // For a raised widget of 400 x 100, the offset is (120, -22), which is 28 units above its lower
  // edge. Other targets of this size get (60, -16).
  const Vec2 offsetInWidget{std::min(size.x * 0.3f, 280.f), 28 - size.y / 2};
  const Vec2 offsetFromCenter{std::min(size.x * 0.2f, 60.f), -std::min(size.y * 0.16f, 40.f)};
  const Vec2 fingertipOffset = raisedWidget_ ? offsetInWidget : offsetFromCenter;
  const Vec2 cuff = center + fingertipOffset + fingertipToCuff;
  // On a canvas 1080 wide, a center at x = 400 with an offset of 120 puts the cuff at 650, beyond
  // 540. So the fingertip moves to 280 and the cuff to 150.
  const Vec2 handScale{cuff.x > halfCanvas.x ? -1.f : 1.f, cuff.y < -halfCanvas.y ? -1.f : 1.f};
  go_TutorialHand->Owner().SetScale(handScale);
  go_TutorialHand->SetPosition(center + fingertipOffset.Times(handScale));
}

// The overlay consists of four rectangles. They cover the whole screen, or leave a hole around the highlighted object.
void UITutorial::UpdateOverlayHole() const {
  const bool hasHole = handTarget_ && isTargetInWorld_;
  const Vec2 halfCanvas = Canvas::Size() * 0.5f;
  // This empty area at the right edge stretches the first shade over the whole canvas.
  const Rect noHole{{halfCanvas.x, 0}, {halfCanvas.x, 0}};
  const Rect hole = hasHole ? GetTargetArea() : noHole;
  // The side shades have full height, and the other two are only as wide as the hole. So no shades
  // overlap and look darker there.
  const Rect shadeAreas[]{{-halfCanvas, {hole.min.x, halfCanvas.y}},
                          {{hole.max.x, -halfCanvas.y}, halfCanvas},
                          {{hole.min.x, hole.max.y}, {hole.max.x, halfCanvas.y}},
                          {{hole.min.x, -halfCanvas.y}, {hole.max.x, hole.min.y}}};
  for (size_t i = 0; i < Shades.size(); ++i) {
    // The offsets are distances from the lower left and upper right corners of the canvas.
    Shades[i].GetBox().SetCornerOffsetsFromAnchor(shadeAreas[i].min + halfCanvas, shadeAreas[i].max - halfCanvas);
    Shades[i].Owner().SetActive(i == 0 || hasHole);
  }
}

void UITutorial::OnLateUpdate(float) {
  const bool isReleasedWidgetStillRaised = !raisedWidget_ && !raisedCanvases_.empty();
  if (isReleasedWidgetStillRaised) {
    // Real time, so the widget is also lowered while the game is paused.
    secondsUntilWidgetLowered_ -= GetWorld().time.realFrameSeconds;
    const bool hasPopupOpened = OpenPopupCount() > popupCountWhenRaised_;
    if (secondsUntilWidgetLowered_ <= 0 || hasPopupOpened) LowerWidgetAndUnlockScroll();
  }
  if (handTarget_) MoveHandToTarget();
}
