#include "tutorial/ui_tutorial.h"

#include "battle/stage/camera.h"
#include "foundation/runtime/popups.h"
#include "media/positions.h"
#include "restaurant/out_game_stage.h"
#include "ui/frame/closing_animation.h"
#include "ui/screens/home/menu.h"

COMPONENT(UITutorial)

constexpr int raisedCanvasOrder = 310;  // between the overlay and the hand
constexpr Vec2 handOffset{130, -210};   // from the fingertip to the cuff

static const Camera* FindWorldCamera() {
  if (InGameStage::IsInstance()) return InGameStage::Instance()->Camera->stageCamera.Get();
  return OutGameStage::IsInstance() ? OutGameStage::Instance()->Owner().Find<Camera>("Camera") : nullptr;
}

void UITutorial::Initialize() {
  UIRoot::Initialize();
  Listen(rt_Background_FocusField->clicked, [this] { objectTapped.Emit(); });
  Listen(btn->clicked, [this] { overlayTapped.Emit(); });
  ActiveTutorial(false);
}

void UITutorial::ActiveTutorial(bool active) {
  if (!active) {
    ReleaseFocusUI();
    ReleaseHand();
    SetTutorialBG(TutorialOverlay::None);
  }
  go_Content->SetActive(active);
}

void UITutorial::SetTutorialBG(TutorialOverlay overlay) {
  // The overlay is brighter in the restaurant, because the player may want to watch it.
  constexpr Color restaurantColor{20, 12, 8, 90}, darkColor{20, 12, 8, 184};
  const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
  const bool isInRestaurant = OutGameStage::IsInstance() && menu && menu->CurrentMenuType() == MenuType::Main;
  if (overlay != TutorialOverlay::Dark) FadeOutOverlay();
  for (Image* overlayPart : Shades) overlayPart->tint = isInRestaurant ? restaurantColor : darkColor;
  go_Background_Black->SetActive(overlay == TutorialOverlay::Dark);
  btn->Owner().SetActive(overlay != TutorialOverlay::None);
}

// Fades the dark overlay out instead of removing it at once.
void UITutorial::FadeOutOverlay() const {
  if (go_Background_Black->IsShown()) AnimateCopy(*go_Background_Black, Owner(), "ui/show#away").SetIndex(0);
}

void UITutorial::SetHidden(bool isHidden) {
  if (isHidden) FadeOutOverlay();
  isHidden ? RestoreCanvas() : RaiseCanvas();
  go_Content->SetActive(!isHidden);
}

// ---- the highlighted widget ----

void UITutorial::SetFocusUI(Object& widget) {
  RestoreCanvas();
  focus_ = widget;
  RaiseCanvas();
}

// The widget stays raised until the overlay has faded out. If a popup has opened, the widget is restored at once,
// because it would cover the popup.
void UITutorial::ReleaseFocusUI() {
  if (focus_) restoreDelay_ = 0.2f;
  focus_ = nullptr;
  if (OpenPopupCount() > popupsAtRaise_) RestoreCanvas();
}

// Raises the highlighted widget above the dark overlay. Each canvas has its own order, so all canvases in the widget
// are raised, too.
void UITutorial::RaiseCanvas() {
  if (!focus_ || !raisedCanvases_.empty()) return;
  popupsAtRaise_ = OpenPopupCount();
  if (!focus_->Get<Canvas>())
    focus_->Add<Canvas>([](Canvas& canvas) { canvas.order = raisedCanvasOrder; }).SetEnabled(false);
  int canvasIndex = 0;
  for (Canvas* canvas : focus_->GetAllInTree<Canvas>(true)) {
    const bool isOwn = focus_ == &canvas->Owner();
    if (!isOwn && !canvas->IsEnabled()) continue;
    raisedCanvases_.push_back({canvas, canvas->order, canvas->IsEnabled()});
    canvas->SetOrder(raisedCanvasOrder + canvasIndex++);
    if (isOwn) canvas->SetEnabled(true);
  }
  Scroll* scroll = focus_->Parent() ? focus_->Parent()->GetInParents<Scroll>() : nullptr;
  if (!scroll || !scroll->IsEnabled()) return;
  const Box& widget = *Box::Find(*focus_);
  if (!scroll->GetBox().CanvasArea().Contains(widget.CanvasArea().Center()))
    scroll->SetPosition(scroll->GetPositionFor(widget));
  disabledScroll_ = scroll;
  scroll->SetEnabled(false);
}

void UITutorial::RestoreCanvas() {
  if (Scroll* scroll = std::exchange(disabledScroll_, nullptr).Get()) scroll->SetEnabled(true);
  for (const RaisedCanvas& raisedCanvas : std::exchange(raisedCanvases_, {})) {
    if (!raisedCanvas.canvas) continue;
    raisedCanvas.canvas->SetOrder(raisedCanvas.order);
    raisedCanvas.canvas->SetEnabled(raisedCanvas.isEnabled);
  }
}

// ---- the hand ----

void UITutorial::SetHandUI(Object& widget) {
  target_ = widget;
  isTargetInWorld_ = false;
  rt_Background_FocusField->Owner().SetActive(false);
  Marks->SetActive(true);
  UpdatePositions();
}

void UITutorial::SetHandWorld(Object& target, Vec2 offset, Vec2 size) {
  target_ = target;
  offset_ = offset;
  size_ = size;
  isTargetInWorld_ = true;
  rt_Background_FocusField->Owner().SetActive(true);
  Marks->SetActive(true);
  UpdatePositions();
}

void UITutorial::ReleaseHand() {
  target_ = nullptr;
  UpdateOverlay();
  rt_Background_FocusField->Owner().SetActive(false);
  Marks->SetActive(false);
}

Rect UITutorial::GetTargetArea() const {
  if (!target_) return {};
  if (!isTargetInWorld_) {
    const Box* box = Box::Find(*target_);
    return box ? box->CanvasArea() : Rect();
  }
  const Camera* camera = FindWorldCamera();
  if (!camera) return {};
  const Vec2 center = Function::WorldToUISpace(*camera, target_->WorldPosition() + offset_);
  return {center - size_ * 0.5f, center + size_ * 0.5f};
}

Rect UITutorial::HighlightedArea() const {
  const Rect area = GetTargetArea();
  if (area.Size().x <= 0) return area;
  const Vec2 fingertip = go_TutorialHand->CanvasArea().Center();
  return area.ExpandedTo(fingertip).ExpandedTo(fingertip + handOffset.Times(go_TutorialHand->Owner().Scale()));
}

// The fingertip points at the lower edge of a highlighted widget, because its pictures and texts fill the center. For
// other targets, it points a little below the center.
void UITutorial::UpdatePositions() {
  constexpr float around = 20;
  const Rect area = GetTargetArea();
  const Vec2 center = area.Center(), size = area.Size();
  rt_Background_FocusField->GetBox().SetPosition(center);
  rt_Background_FocusField->GetBox().SetSize(size);
  Ring->SetPosition(center);
  Ring->SetSize(size + Vec2{around, around} * 2);
  Light->SetPosition(center);
  Light->SetSize(size + Vec2{240, 240});
  Light->Owner().SetActive(bool(focus_));  // behind the ring and the hand, but in front of everything else
  Ring->Owner().SetActive(focus_ || isTargetInWorld_);
  UpdateOverlay();
  // The hand extends from the fingertip to the lower right. If there isn't enough space, it is mirrored.
  const Vec2 halfCanvas = Canvas::Size() * 0.5f;
  const Vec2 fingertip = focus_ ? Vec2{std::min(size.x * 0.3f, 280.f), size.y / 2 - 28}
                                : Vec2{std::min(size.x * 0.2f, 60.f), std::min(size.y * 0.16f, 40.f)};
  const Vec2 direction{center.x + fingertip.x + handOffset.x > halfCanvas.x ? -1.f : 1.f,
                       center.y - fingertip.y + handOffset.y < -halfCanvas.y ? -1.f : 1.f};
  go_TutorialHand->Owner().SetScale(direction);
  go_TutorialHand->SetPosition(center + Vec2{fingertip.x, -fingertip.y}.Times(direction));
}

// Objects of the world can't be raised above the overlay. So the overlay leaves a hole for them: its four parts are to
// the left, to the right, above and below the hole. Without a hole, the first part covers the whole screen.
void UITutorial::UpdateOverlay() const {
  const bool isHole = target_ && isTargetInWorld_;
  const Vec2 halfCanvas = Canvas::Size() * 0.5f;
  const Rect hole = isHole ? GetTargetArea() : Rect{{halfCanvas.x, 0}, {halfCanvas.x, 0}};
  const Rect partAreas[]{{-halfCanvas, {hole.min.x, halfCanvas.y}},
                         {{hole.max.x, -halfCanvas.y}, halfCanvas},
                         {{hole.min.x, hole.max.y}, {hole.max.x, halfCanvas.y}},
                         {{hole.min.x, -halfCanvas.y}, {hole.max.x, hole.min.y}}};
  for (size_t i = 0; i < Shades.size(); ++i) {
    Shades[i].GetBox().SetOffsets(partAreas[i].min + halfCanvas, partAreas[i].max - halfCanvas);
    Shades[i].Owner().SetActive(i == 0 || isHole);
  }
}

void UITutorial::LateFrame(float) {
  if (!focus_ && !raisedCanvases_.empty() &&
      ((restoreDelay_ -= GetWorld().time.realFrameSeconds) <= 0 || OpenPopupCount() > popupsAtRaise_))
    RestoreCanvas();
  if (target_) UpdatePositions();
}
