#include "ui/frame/closing_animation.h"

#include <algorithm>

#include "engine/base/data.h"
#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"

namespace {
class ClosingCopy : public Component {
 protected:
  void OnCreated() override {
    Listen(Owner().Get<ClipPlayer>()->ended, [this] { Owner().Destroy(); });
  }
};
COMPONENT(ClosingCopy)

template <class... Kinds>
bool IsOneOf(const Component& component) {
  return (dynamic_cast<const Kinds*>(&component) || ...);
}

// Copies the present pose or the replaced picture, which clips and taps have set. CopySettings doesn't copy them,
// because they aren't settings.
template <class... Kinds>
void CopyPictures(const Component& from, Component& to) {
  const auto copyPicture = [&]<class Kind>(Kind* target) {
    if (target) target->CopyPicture(static_cast<const Kind&>(from));
  };
  (copyPicture(dynamic_cast<Kinds*>(&to)), ...);
}

void AddClipPlayer(Object& object, std::string_view clip) {
  object.Add<ClipPlayer>([&](ClipPlayer& player) {
    player.clip = clip;
    player.ignorePause = true;
  });
}

// Copies the visible components of an object and its children, and the components that arrange them.
void CopyVisuals(const Object& from, Object& to) {
  to.SetPosition(from.Position());
  to.SetScale(from.Scale());
  to.SetRotation(from.Rotation());
  to.SetDepth(from.Depth());
  const ClipPlayer* player = nullptr;
  // The Box must be added first. Other components would add a new Box if there is none, and this would lose its
  // settings, such as its transparency.
  std::vector<Component*> components = from.Components();
  std::ranges::stable_partition(components, [](const Component* component) { return IsOneOf<Box>(*component); });
  for (Component* component : components) {
    if (auto* clipPlayer = dynamic_cast<ClipPlayer*>(component)) player = clipPlayer;
    if (!IsOneOf<Box, Canvas, WidgetVisual, Flow, Visual>(*component) || IsOneOf<Particles>(*component)) continue;
    to.AddComponent(component->Type(), [component](Component& copied) {
      CopySettings(*component, copied, component->Type());
      CopyPictures<Image, Figure, FigureImage>(*component, copied);
      copied.SetEnabled(component->IsEnabled());
    });
  }
  for (const Object* child : from.Children())
    if (child->IsShown()) CopyVisuals(*child, to.AddChild(""));
  if (player && player->clip == "ui/show#open") AddClipPlayer(to, "ui/show#close");
}
}  // namespace

void PlayClosingAnimation(const Object& popup) {
  if (!popup.IsShown()) return;
  Object& copy = popup.Parent()->AddChild("");
  copy.SetActive(false);
  copy.SetIndex(popup.Index());
  CopyVisuals(popup, copy);
  AddClipPlayer(copy, "ui/show#away");
  copy.Add<ClosingCopy>();
  copy.SetActive(true);
}

Object& AnimateCopy(const Object& widget, Object& layer, std::string_view clip) {
  const Rect area = Box::Find(widget)->CanvasArea();
  Object& copy = layer.AddChild("");
  copy.SetActive(false);
  CopyVisuals(widget, copy);
  Box& box = Box::GetOrAdd(copy);
  box.anchor = {};
  box.position = area.Center();
  box.size = area.Size();
  box.MarkLayoutDirty();
  AddClipPlayer(copy, clip);
  copy.Add<ClosingCopy>();
  copy.SetActive(true);
  return copy;
}
