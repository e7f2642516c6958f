#include "tutorial/ui_tutorial.h"

#include "battle/stage/camera.h"
#include "foundation/runtime/popups.h"
#include "media/positions.h"
#include "restaurant/out_game_stage.h"
#include "ui/frame/farewell.h"
#include "ui/screens/home/menu.h"

COMPONENT(UITutorial)

constexpr int liftedOrder = 310;  // between the veil and the hand
constexpr Vec2 hand{130, -210};   // from its fingertip to the cuff

static const Camera* WorldCamera() {
  if (InGameStage::IsInstance()) return InGameStage::Instance()->Camera->stageCamera.Get();
  return OutGameStage::IsInstance() ? OutGameStage::Instance()->Owner().Find<Camera>("Camera") : nullptr;
}

void UITutorial::Initialize() {
  UIRoot::Initialize();
  Listen(rt_Background_FocusField->clicked, [this] { touched.Emit(); });
  Listen(btn->clicked, [this] { touchedElsewhere.Emit(); });
  ActiveTutorial(false);
}

void UITutorial::ActiveTutorial(bool active) {
  if (!active) {
    ReleaseFocusUI();
    ReleaseHand();
    SetTutorialBG(TutorialVeil::None);
  }
  go_Content->SetActive(active);
}

void UITutorial::SetTutorialBG(TutorialVeil veil) {
  // The diner goes on meanwhile, and everybody wants to watch it.
  constexpr Color dusk{20, 12, 8, 90}, dark{20, 12, 8, 184};
  const UIOutGame_NavigatorController* menu = UIOutGame_NavigatorController::Instance();
  const bool isDiner = OutGameStage::IsInstance() && menu && menu->CurrentMenuType() == MenuType::Main;
  if (veil != TutorialVeil::Dark) FadeOutOverlay();
  for (Image* shade : Shades) shade->tint = isDiner ? dusk : dark;
  go_Background_Black->SetActive(veil == TutorialVeil::Dark);
  btn->Owner().SetActive(veil != TutorialVeil::None);
}

// It would be light at a stroke.
void UITutorial::FadeOutOverlay() const {
  if (go_Background_Black->IsShown()) AnimateCopy(*go_Background_Black, Owner(), "ui/show#away").SetIndex(0);
}

void UITutorial::SetHidden(bool aside) {
  if (aside) FadeOutOverlay();
  aside ? RestoreCanvas() : RaiseCanvas();
  go_Content->SetActive(!aside);
}

// ---- what is lit ----

void UITutorial::SetFocusUI(Object& widget) {
  RestoreCanvas();
  focus_ = widget;
  RaiseCanvas();
}

// It stays lit until the veil has faded, unless a popup has opened, which it would cover.
void UITutorial::ReleaseFocusUI() {
  if (focus_) staysLit_ = 0.2f;
  focus_ = nullptr;
  if (OpenPopupCount() > popups_) RestoreCanvas();
}

// Canvases in it would stay below the veil, and so would one that it has of its own.
void UITutorial::RaiseCanvas() {
  if (!focus_ || !lifted_.empty()) return;
  popups_ = OpenPopupCount();
  if (!focus_->Get<Canvas>()) focus_->Add<Canvas>([](Canvas& canvas) { canvas.order = liftedOrder; }).SetEnabled(false);
  int above = 0;
  for (Canvas* canvas : focus_->All<Canvas>(true)) {
    const bool isOwn = focus_ == &canvas->Owner();
    if (!isOwn && !canvas->IsEnabled()) continue;
    lifted_.push_back({canvas, canvas->order, canvas->IsEnabled()});
    canvas->SetOrder(liftedOrder + above++);
    if (isOwn) canvas->SetEnabled(true);
  }
  Scroll* scroll = focus_->Parent() ? focus_->Parent()->GetInParents<Scroll>() : nullptr;
  if (!scroll || !scroll->IsEnabled()) return;
  const Box& widget = *Box::Find(*focus_);
  if (!scroll->GetBox().CanvasArea().Contains(widget.CanvasArea().Center()))
    scroll->SetPosition(scroll->PositionOf(widget));
  held_ = scroll;
  scroll->SetEnabled(false);
}

void UITutorial::RestoreCanvas() {
  if (Scroll* scroll = std::exchange(held_, nullptr).Get()) scroll->SetEnabled(true);
  for (const RaisedCanvas& lifted : std::exchange(lifted_, {})) {
    if (!lifted.canvas) continue;
    lifted.canvas->SetOrder(lifted.order);
    lifted.canvas->SetEnabled(lifted.isEnabled);
  }
}

// ---- the hand ----

void UITutorial::SetHandUI(Object& widget) {
  target_ = widget;
  handIsWorld_ = false;
  rt_Background_FocusField->Owner().SetActive(false);
  Marks->SetActive(true);
  Place();
}

void UITutorial::SetHandWorld(Object& thing, Vec2 offset, Vec2 size) {
  target_ = thing;
  offset_ = offset;
  size_ = size;
  handIsWorld_ = true;
  rt_Background_FocusField->Owner().SetActive(true);
  Marks->SetActive(true);
  Place();
}

void UITutorial::ReleaseHand() {
  target_ = nullptr;
  UpdateOverlay();
  rt_Background_FocusField->Owner().SetActive(false);
  Marks->SetActive(false);
}

Rect UITutorial::Pointed() const {
  if (!target_) return {};
  if (!handIsWorld_) {
    const Box* box = Box::Find(*target_);
    return box ? box->CanvasArea() : Rect();
  }
  const Camera* camera = WorldCamera();
  if (!camera) return {};
  const Vec2 middle = Function::WorldToUISpace(*camera, target_->WorldPosition() + offset_);
  return {middle - size_ * 0.5f, middle + size_ * 0.5f};
}

Rect UITutorial::HighlightedArea() const {
  const Rect lit = Pointed();
  if (lit.Size().x <= 0) return lit;
  const Vec2 tip = go_TutorialHand->CanvasArea().Center();
  return lit.With(tip).With(tip + hand.Times(go_TutorialHand->Owner().Scale()));
}

// The finger's tip rests at the edge of what is lit, since pictures and words fill it; elsewhere a little below the
// middle.
void UITutorial::Place() {
  constexpr float around = 20;
  const Rect area = Pointed();
  const Vec2 middle = area.Center(), size = area.Size();
  rt_Background_FocusField->GetBox().SetPosition(middle);
  rt_Background_FocusField->GetBox().SetSize(size);
  Ring->SetPosition(middle);
  Ring->SetSize(size + Vec2{around, around} * 2);
  Light->SetPosition(middle);
  Light->SetSize(size + Vec2{240, 240});
  Light->Owner().SetActive(bool(focus_));  // it lies behind those, but above all else
  Ring->Owner().SetActive(focus_ || handIsWorld_);
  UpdateOverlay();
  // It comes from the lower right; where there is no room, from the left or from above.
  const Vec2 edge = Canvas::Size() * 0.5f;
  const Vec2 tip = focus_ ? Vec2{std::min(size.x * 0.3f, 280.f), size.y / 2 - 28}
                          : Vec2{std::min(size.x * 0.2f, 60.f), std::min(size.y * 0.16f, 40.f)};
  const Vec2 side{middle.x + tip.x + hand.x > edge.x ? -1.f : 1.f, middle.y - tip.y + hand.y < -edge.y ? -1.f : 1.f};
  go_TutorialHand->Owner().SetScale(side);
  go_TutorialHand->SetPosition(middle + Vec2{tip.x, -tip.y}.Times(side));
}

// A place of the world can't be lifted above the veil, which leaves it out: one shade is at its left, one at its right,
// one above and one below. Else the first one covers everything.
void UITutorial::UpdateOverlay() const {
  const bool isHole = target_ && handIsWorld_;
  const Vec2 edge = Canvas::Size() * 0.5f;
  const Rect hole = isHole ? Pointed() : Rect{{edge.x, 0}, {edge.x, 0}};
  const Rect shades[]{{-edge, {hole.min.x, edge.y}},
                      {{hole.max.x, -edge.y}, edge},
                      {{hole.min.x, hole.max.y}, {hole.max.x, edge.y}},
                      {{hole.min.x, -edge.y}, {hole.max.x, hole.min.y}}};
  for (size_t i = 0; i < Shades.size(); ++i) {
    Shades[i].GetBox().SetOffsets(shades[i].min + edge, shades[i].max - edge);
    Shades[i].Owner().SetActive(i == 0 || isHole);
  }
}

void UITutorial::LateFrame(float) {
  if (!focus_ && !lifted_.empty() && ((staysLit_ -= GetWorld().time.realFrame) <= 0 || OpenPopupCount() > popups_))
    RestoreCanvas();
  if (target_) Place();
}
