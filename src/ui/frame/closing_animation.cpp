#include "ui/frame/closing_animation.h"

#include <algorithm>

#include "engine/base/data.h"
#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"

namespace {
constexpr const char* noName = "";  // so that searches by name don't find the copies

class DestroyAfterClip : public Component {
 protected:
  void OnCreated() override {
    Listen(Owner().Get<ClipPlayer>()->ended, [this] { Owner().Destroy(); });
  }
};
COMPONENT(DestroyAfterClip)

template <class... Types>
bool IsOneOf(const Component& component) {
  return (dynamic_cast<const Types*>(&component) || ...);
}

// Copies the picture or pose that `source` shows now. It may differ from the picture in the layout.
template <class... PictureTypes>
void CopyCurrentPicture(const Component& source, Component& target) {
  const auto copyIfTypeMatches = [&]<class PictureType>(PictureType* typedTarget) {
    if (typedTarget) typedTarget->CopyPicture(static_cast<const PictureType&>(source));
  };
  (copyIfTypeMatches(dynamic_cast<PictureTypes*>(&target)), ...);
}

void AddClipPlayer(Object& object, std::string_view clipName) {
  object.Add<ClipPlayer>([&](ClipPlayer& player) {
    player.clip = clipName;
    player.ignorePause = true;
  });
}

// Copies an object and its children, but only the components that affect how they look and where they are.
void CopyVisuals(const Object& from, Object& to) {
  to.SetPosition(from.Position());
  to.SetScale(from.Scale());
  to.SetRotation(from.Rotation());
  to.SetDepth(from.Depth());
  const ClipPlayer* clipPlayer = nullptr;
  // Copies the Box first. Otherwise the other components would add a Box with default settings.
  std::vector<Component*> components = from.Components();
  std::ranges::stable_partition(components, [](const Component* component) { return IsOneOf<Box>(*component); });
  for (Component* component : components) {
    if (IsOneOf<ClipPlayer>(*component)) clipPlayer = static_cast<ClipPlayer*>(component);
    const bool isVisual = IsOneOf<Box, Canvas, WidgetVisual, ChildArranger, Visual>(*component);
    if (!isVisual || IsOneOf<Particles>(*component)) continue;
    to.AddComponent(component->Type(), [component](Component& copied) {
      CopySettings(*component, copied, component->Type());
      CopyCurrentPicture<Image, Figure, FigureImage>(*component, copied);
      copied.SetEnabled(component->IsEnabled());
    });
  }
  for (const Object* child : from.Children())
    if (child->IsShown()) CopyVisuals(*child, to.AddChild(noName));
  const bool hasOpeningClip = clipPlayer && clipPlayer->clip == "ui/show#open";
  if (hasOpeningClip) AddClipPlayer(to, "ui/show#close");
}
}  // namespace

void PlayClosingAnimation(const Object& popup) {
  if (!popup.IsShown()) return;
  Object& copy = popup.Parent()->AddChild(noName);
  copy.SetActive(false);
  copy.SetSiblingIndex(popup.Index());
  CopyVisuals(popup, copy);
  AddClipPlayer(copy, "ui/show#away");
  copy.Add<DestroyAfterClip>();
  copy.SetActive(true);
}

Object& PlayClipOnCopy(const Object& widget, Object& layer, std::string_view clipName) {
  const Rect area = Box::Find(widget)->CanvasArea();
  Object& copy = layer.AddChild(noName);
  copy.SetActive(false);
  CopyVisuals(widget, copy);
  Box& box = Box::GetOrAdd(copy);
  box.anchor = {};
  box.position = area.Center();
  box.size = area.Size();
  box.MarkLayoutDirty();
  AddClipPlayer(copy, clipName);
  copy.Add<DestroyAfterClip>();
  copy.SetActive(true);
  return copy;
}
