/*
 * Builds a double of an object's visible parts, which plays a clip after the original has gone.
 * CopyVisuals recreates the visual components and the shown children, Play adds the clip, and
 * ClosingCopy destroys the double when the clip ends. The double stays inactive until all of this
 * is in place.
 */
#include "ui/frame/farewell.h"

#include <algorithm>

#include "engine/base/data.h"
#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"

namespace {
// OnCreated dereferences the ClipPlayer of the same object, so Play must come before the adding of
// this component.
class ClosingCopy : public Component {
 protected:
  void OnCreated() override {
    Listen(Owner().Get<ClipPlayer>()->ended, [this] { Owner().Destroy(); });
  }
};
COMPONENT(ClosingCopy)

template <class... Kinds>
bool IsOneOf(const Component& part) {
  return (dynamic_cast<const Kinds*>(&part) || ...);
}

// What clips and taps have made of it is no setting.
template <class... Kinds>
void KeepLook(const Component& from, Component& to) {
  const auto keep = [&]<class Kind>(Kind* made) {
    if (made) made->CopyPicture(static_cast<const Kind&>(from));
  };
  (keep(dynamic_cast<Kinds*>(&to)), ...);
}

void Play(Object& object, std::string_view clip) {
  object.Add<ClipPlayer>([&](ClipPlayer& player) {
    player.clip = clip;
    player.ignorePause = true;
  });
}

// Only what is seen, and what arranges it.
void CopyVisuals(const Object& from, Object& to) {
  to.SetPosition(from.Position());
  to.SetScale(from.Scale());
  to.SetRotation(from.Rotation());
  to.SetDepth(from.Depth());
  const ClipPlayer* player = nullptr;
  // The box first: others bring one of their own if there is none, which would hide that this one has faded.
  std::vector<Component*> parts = from.Components();
  // The partition is stable: Image, Box, Flow becomes Box, Image, Flow.
  std::ranges::stable_partition(parts, [](const Component* part) { return IsOneOf<Box>(*part); });
  for (Component* part : parts) {
    if (auto* found = dynamic_cast<ClipPlayer*>(part)) player = found;
    if (!IsOneOf<Box, Canvas, WidgetVisual, Flow, Visual>(*part) || IsOneOf<Particles>(*part)) continue;
    to.AddComponent(part->Type(), [part](Component& made) {
      CopySettings(*part, made, part->Type());
      KeepLook<Image, Figure, FigureImage>(*part, made);
      made.SetEnabled(part->IsEnabled());
    });
  }
  for (const Object* child : from.Children())
    if (child->IsShown()) CopyVisuals(*child, to.AddChild(""));
  // Clips aren't copied in general. Only an object that holds the opening clip gets the closing
  // one.
  if (player && player->clip == "ui/show#open") Play(to, "ui/show#close");
}
}  // namespace

void PlayClosingAnimation(const Object& closing) {
  if (!closing.IsShown()) return;
  Object& picture = closing.Parent()->AddChild("");
  picture.SetActive(false);
  // Takes the place of the closing object among its siblings.
  picture.SetIndex(closing.Index());
  CopyVisuals(closing, picture);
  Play(picture, "ui/show#away");
  picture.Add<ClosingCopy>();
  picture.SetActive(true);
}

Object& AnimateCopy(const Object& widget, Object& layer, std::string_view clip) {
  const Rect area = Box::Find(widget)->CanvasArea();
  Object& picture = layer.AddChild("");
  picture.SetActive(false);
  CopyVisuals(widget, picture);
  Box& box = Box::GetOrAdd(picture);
  // The copied anchor and position belong to the old parent, so the box is set from the canvas
  // area instead. An area from (100, 200) to (300, 260) gives the position (200, 230) and the size
  // (200, 60).
  box.anchor = {};
  box.position = area.Center();
  box.size = area.Size();
  box.MarkLayoutDirty();
  Play(picture, clip);
  picture.Add<ClosingCopy>();
  picture.SetActive(true);
  return picture;
}
