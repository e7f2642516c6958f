/*
 * Draws the world in one pass per camera: DrawWorld takes the shown cameras by their order, each
 * sets the painter's view, and DrawVisuals then flattens the object tree into a list, sorts it by
 * a 64-bit key and paints it. Canvases follow last. Sprites and texts prepare their picture or
 * layout at the first draw and keep it in mutable members, so drawing changes state although Draw
 * is const. The sorter, the camera list and the layer names are shared static data without locks,
 * so all drawing must stay on one thread.
 */
#include "engine/view/visual.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

COMPONENT(Appearance)
COMPONENT(Sprite)
COMPONENT(LineVisual)
COMPONENT(TextVisual)
COMPONENT(Camera)

// ---- kinds of visuals ----

void Sprite::OverridePicture(std::string_view name) {
  // Returning early keeps the loaded picture, so repeated calls with the same name don't cause a
  // new load.
  if (overridingPicture_ == name) return;
  overridingPicture_ = name;
  loadedPicture_ = nullptr;
}

void Sprite::Draw(Painter& painter) const {
  const std::string& shownPicture = overridingPicture_.empty() ? picture : overridingPicture_;
  if (shownPicture.empty()) return;
  // The pointer stays until SetPicture or OverridePicture clears it. A direct write to `picture`
  // after the first draw therefore doesn't change what is shown.
  if (!loadedPicture_) loadedPicture_ = &Picture::Load(shownPicture);
  const Matrix transform =
      Owner().WorldMatrix() *
      Matrix{mirrored ? -worldUnitsPerArtUnit : worldUnitsPerArtUnit, 0, 0, worldUnitsPerArtUnit, {}};
  if (tiled) return DrawTiled(painter, transform);
  if (size == Vec2()) return painter.Draw(*loadedPicture_, transform, GetPaintStyle());
  // The pivot is a fraction of the size. With a size of 2 x 1 world units and a pivot of (0.5, 0),
  // the art size is 200 x 100 and the rectangle runs from (-100, 0) to (100, 100).
  const Vec2 artSize = size / worldUnitsPerArtUnit, lowerLeft = -artSize.Times(loadedPicture_->Pivot());
  painter.DrawStretched(*loadedPicture_, {lowerLeft, lowerLeft + artSize}, transform, GetPaintStyle());
}

void Sprite::DrawTiled(Painter& painter, const Matrix& transform) const {
  const float width = loadedPicture_->Size().x, pictureLeft = -width * loadedPicture_->Pivot().x;
  // Maps the screen back into the sprite's art units, so that the loop can count copies along the
  // sprite's own x axis, even if the sprite is rotated.
  const Rect visibleArea = (painter.View() * transform).Inverse().TransformBounds({{}, painter.ScreenSize()});
  const Picture& loadedSidePicture = sidePicture.empty() ? *loadedPicture_ : Picture::Load(sidePicture);
  // Starts at the copy that contains the left edge. With width 100, pictureLeft -50 and a visible
  // range of -220 to 130, the indices run from floor(-1.7) = -2 to 1.
  for (int copyIndex = int(std::floor((visibleArea.min.x - pictureLeft) / width));
       float(copyIndex) * width + pictureLeft < visibleArea.max.x; ++copyIndex) {
    const bool isMirrored = copyIndex % 2 != 0;
    // If the pivot isn't in the centre, mirroring also moves the picture. `mirrorOffset` moves the picture back.
    const float mirrorOffset = isMirrored ? width + 2 * pictureLeft : 0;
    // With width 100 and pictureLeft -20, copy 1 must cover 80 to 180. Mirrored at x = 100 it
    // would cover 20 to 120, so the offset of 60 moves it into place.
    const Matrix copyTransform{isMirrored ? -1.f : 1.f, 0, 0, 1, {float(copyIndex) * width + mirrorOffset, 0}};
    painter.Draw(copyIndex == 0 ? *loadedPicture_ : loadedSidePicture, transform * copyTransform, GetPaintStyle());
  }
}

Appearance& Appearance::GetOrAdd(Object& object) {
  Appearance* found = object.Get<Appearance>();
  return found ? *found : object.Add<Appearance>();
}

// Only the start is stored. GetSlideOffset derives the rest from the clock, so nothing needs an
// update per frame, and a new call restarts the slide.
void Appearance::SlideInFrom(Vec2 offset) { initialSlideOffset_ = offset, slideStartTime_ = GetWorld().time.game; }

Vec2 Appearance::GetSlideOffset() const {
  constexpr float slideSeconds = 0.2f;
  if (initialSlideOffset_ == Vec2()) return {};
  // Falls from 1 to 0 and stays there, so a finished slide gives a zero offset and GetRenderState
  // can ignore it. After 0.05 seconds the ratio is 0.75, and smoothing makes it about 0.84.
  const float remainingRatio = std::max(0.f, 1 - float(GetWorld().time.game - slideStartTime_) / slideSeconds);
  const float smoothRatio = remainingRatio * remainingRatio * (3 - 2 * remainingRatio);
  return initialSlideOffset_ * smoothRatio;
}

void LineVisual::Draw(Painter& painter) const { painter.DrawLine(points, width, Owner().WorldMatrix(), tint); }

void TextVisual::Draw(Painter& painter) const {
  // Clears the flag while testing it, so the layout is computed only at the first draw and after
  // SetText or SetStyle.
  if (std::exchange(isLayoutDirty_, false)) layout_ = LayOutText(text, style);
  const Vec2 upperLeft = layout_.size.Times({-0.5f, 0.5f}) * worldUnitsPerArtUnit;
  const Matrix textToObject{worldUnitsPerArtUnit, 0, 0, worldUnitsPerArtUnit, upperLeft};
  painter.DrawText(layout_, style, Owner().WorldMatrix() * textToObject, layout_.size.x, GetPaintStyle());
}

// ---- the order of drawing ----

namespace {
// Returns the index of a layer in the drawing order. If the layer is unknown, reports the error once and returns 0.
int FindDrawingLayerIndex(const std::string& name) {
  // The file is read once, at the first call. If it can't be read, the list stays empty and every
  // layer gets index 0.
  static const std::vector<std::string> drawingLayers = [] {
    std::vector<std::string> layerNames;
    const auto file = DataFile::Load(AssetPath("layers.json"));
    const DataNode* namesNode = file && file->Root() ? file->Root()->Find("drawing") : nullptr;
    if (namesNode) Read(layerNames, *namesNode);
    return layerNames;
  }();
  static std::vector<std::string> reportedNames;
  const auto found = std::find(drawingLayers.begin(), drawingLayers.end(), name);
  if (found != drawingLayers.end()) return int(found - drawingLayers.begin());
  if (std::find(reportedNames.begin(), reportedNames.end(), name) == reportedNames.end()) {
    reportedNames.push_back(name);
    LogError("there is no drawing layer \"{}\"", name);
  }
  return 0;
}

bool IsVisual(const Component& component) {
  // The result is cached per component type: a negative value means not tested yet, so the slow
  // dynamic_cast runs once for each type.
  int8_t& cachedResult = component.Type().isVisual;
  if (cachedResult < 0) cachedResult = dynamic_cast<const Visual*>(&component) != nullptr;
  return cachedResult > 0;
}

// Collects the visible visuals of some layers, sorts them and draws them.
class VisualSorter {
 public:
  void Collect(const Object& root, const std::vector<std::string>& layers) {
    mask_ = layers.empty() ? ~uint64_t(0) : 0;
    // Each layer has one bit in the mask, so the layer indices must stay below 64.
    for (const std::string& layer : layers) mask_ |= uint64_t(1) << FindDrawingLayerIndex(layer);
    entries_.clear();
    // State 0 is the unchanged one. Draw relies on it to know when the view needs no offset.
    renderStates_.assign(1, {});
    CollectBelow(root, 0);
    Sort();
  }

  void Draw(Painter& painter) const {
    const Matrix view = painter.View();
    uint32_t lastState = 0;
    for (size_t i = 0; i < entries_.size(); ++i) {
      // Loads the next visuals into the processor's cache while this visual is drawn.
      if (i + 4 < entries_.size()) __builtin_prefetch(entries_[i + 4].visual);
      if (i + 2 < entries_.size()) __builtin_prefetch(&entries_[i + 2].visual->Owner());
      if (!(mask_ >> (entries_[i].key >> 48) & 1)) continue;
      const RenderState& renderState = renderStates_[entries_[i].renderState];
      // The view changes only when the state differs from that of the visual drawn before. The
      // offset stands between camera and object matrix, so it is in world units.
      if (std::exchange(lastState, entries_[i].renderState) != entries_[i].renderState)
        painter.SetView(view * Matrix{1, 0, 0, 1, renderState.movement + renderState.slideOffset});
      if (renderState.alpha < 1) painter.BeginOpacityGroup(renderState.alpha);
      entries_[i].visual->Draw(painter);
      if (renderState.alpha < 1) painter.EndOpacityGroup();
    }
    // Restores the caller's view. If the last state is 0, the view already equals it.
    if (lastState) painter.SetView(view);
  }

 private:
  struct Entry {
    // Comparing this one number replaces comparing three values. MakeSortKey defines the bits.
    uint64_t key;          // layer, order and depth
    uint32_t renderState;  // index in renderStates_; 0 if no Appearance changes the visual
    const Visual* visual;
  };

  struct RenderState {
    // Kept apart because a child's movement replaces that of its parent, while slide offsets add
    // up.
    Vec2 movement, slideOffset;
    float alpha = 1;
  };

  // Sorts by each byte of the key in turn (radix sort). Visuals with equal keys keep their order.
  void Sort() {
    sorted_.resize(entries_.size());
    // Goes from the lowest byte to the highest. Each pass is stable, so the order of the lower
    // bytes survives among equal higher bytes.
    for (int shift = 0; shift < 64 && !entries_.empty(); shift += 8) {
      const auto digit = [&](const Entry& entry) { return entry.key >> shift & 255; };
      uint32_t startIndices[256]{};
      for (const Entry& entry : entries_) ++startIndices[digit(entry)];
      // If all entries share this byte, the pass wouldn't move anything.
      if (startIndices[digit(entries_[0])] == entries_.size()) continue;
      uint32_t next = 0;
      // Turns counts into start positions: 3, 0, 2 becomes 0, 3, 3.
      for (uint32_t& startIndex : startIndices) next += std::exchange(startIndex, next);
      for (const Entry& entry : entries_) sorted_[startIndices[digit(entry)]++] = entry;
      entries_.swap(sorted_);
    }
  }

  uint64_t MakeSortKey(const Object& object, const std::string& layer, int order) {
    if (layer != lastLayer_) lastLayer_ = layer, lastLayerNumber_ = FindDrawingLayerIndex(layer);
    // Adding 0 turns -0 into +0, whose bits differ although the depths are equal.
    const uint32_t bits = std::bit_cast<uint32_t>(object.WorldDepth() + 0.f);
    // Makes the bits of a float sort like its value: negative numbers are inverted, others get the
    // top bit. So -1 becomes 0x407FFFFF and 1 becomes 0xBF800000.
    const uint32_t sortableDepth = bits >> 31 ? ~bits : bits | 1u << 31;
    const uint64_t sortableOrder = uint64_t(std::clamp(order, -0x8000, 0x7fff) + 0x8000);
    // The depth is inverted so that larger depths are drawn first. Layer 2, order 0 and depth 1
    // give 0x00028000407FFFFF.
    return uint64_t(lastLayerNumber_) << 48 | sortableOrder << 32 | uint32_t(~sortableDepth);
  }

  uint32_t GetRenderState(const Appearance& appearance, uint32_t parentState) {
    const Vec2 slideOffset = appearance.GetSlideOffset();
    // An Appearance without effect shares its parent's state, which saves a change of the view in
    // Draw.
    if (appearance.alpha >= 1 && appearance.motionSmoothingVelocity == Vec2() && slideOffset == Vec2())
      return parentState;
    // Must be a copy, because push_back can move the elements of the vector.
    RenderState renderState = renderStates_[parentState];
    renderState.alpha *= appearance.alpha;
    renderState.slideOffset += slideOffset;
    if (appearance.motionSmoothingVelocity != Vec2())
      renderState.movement = appearance.motionSmoothingVelocity * appearance.GetWorld().time.secondsSinceStep;
    renderStates_.push_back(renderState);
    return uint32_t(renderStates_.size() - 1);
  }

  void CollectBelow(const Object& object, uint32_t renderState) {
    const size_t first = entries_.size();
    for (const Component* component : object.Components()) {
      const ComponentType* type = &component->Type();
      // Returning here also leaves out the children. The test comes before IsEnabled, so a
      // disabled canvas still keeps its children out.
      if (type == &ComponentTypeOf<Canvas>()) return;  // Canvases are drawn by DrawCanvases.
      if (!component->IsEnabled()) continue;
      if (type == &ComponentTypeOf<Appearance>()) {
        renderState = GetRenderState(static_cast<const Appearance&>(*component), renderState);
        // The Appearance may come after visuals in the component list. The entries from `first` on
        // all belong to this object, because its children are visited later.
        for (size_t i = first; i < entries_.size(); ++i) entries_[i].renderState = renderState;
      } else if (IsVisual(*component)) {
        const Visual& visual = static_cast<const Visual&>(*component);
        entries_.push_back({MakeSortKey(object, visual.layer, visual.order), renderState, &visual});
      }
    }
    for (const Object* child : object.Children())
      if (child->IsShown()) CollectBelow(*child, renderState);
  }

  std::vector<Entry> entries_, sorted_;
  std::vector<RenderState> renderStates_;
  uint64_t mask_ = 0;
  std::string lastLayer_;
  int lastLayerNumber_ = 0;
};
}  // namespace

void DrawVisuals(const Object& root, const std::vector<std::string>& layers, Painter& painter) {
  // Static, so that its vectors keep their memory between calls. A visual's Draw must not call
  // DrawVisuals, because Collect would replace the list being drawn.
  static VisualSorter sorter;
  sorter.Collect(root, layers);
  sorter.Draw(painter);
}

// ---- cameras ----

namespace {
std::vector<Camera*> cameras;
}

// Cameras with equal order keep their relative order. The result refers to the live list, so no
// camera may be shown or hidden while a caller iterates over it.
const std::vector<Camera*>& Camera::All(World&) {
  // An insertion sort is fast here, because the cameras are nearly always sorted already.
  for (size_t i = 1; i < cameras.size(); ++i)
    for (size_t j = i; j > 0 && cameras[j]->order < cameras[j - 1]->order; --j) std::swap(cameras[j], cameras[j - 1]);
  return cameras;
}

void Camera::OnShown() { cameras.push_back(this); }
void Camera::OnHidden() { std::erase(cameras, this); }

Matrix Camera::View(Vec2 screenSize) const { return GetWorldToScreenMatrix(screenSize, Owner()); }

Matrix Camera::GetWorldToScreenMatrix(Vec2 screenSize, const Object& viewingObject) const {
  const float halfWidth = halfHeight * 9 / 16;
  const float heightScale = screenSize.y / (2 * halfHeight);
  // With halfHeight 10, a screen of 1080 x 2400 allows 120 pixels per unit by height but 96 by
  // width. The smaller scale keeps 11.25 units of width visible and shows more height.
  const float scale = keepsWidthOnNarrowScreens ? std::min(heightScale, screenSize.x / (2 * halfWidth)) : heightScale;
  const Matrix& transform = viewingObject.WorldMatrix();
  // Leaves out the object's scale, so scaling the object doesn't zoom the camera.
  const Matrix worldToViewpoint = Matrix::Compose(transform.translation, transform.Rotation(), {1, 1}).Inverse();
  const Matrix viewpointToScreen{scale, 0, 0, scale, screenSize / 2};
  return viewpointToScreen * worldToViewpoint;
}

Vec2 Camera::ScreenToWorld(Vec2 pixel) const { return View(Screen::Get().size).Inverse().TransformPoint(pixel); }
Vec2 Camera::WorldToScreen(Vec2 point) const { return View(Screen::Get().size).TransformPoint(point); }

Rect Camera::VisibleArea() const {
  const Vec2 size = Screen::Get().size;
  return View(size).Inverse().TransformBounds({{}, size});
}

void Camera::Draw(Painter& painter) const {
  // Must come before DrawVisuals, which takes the painter's current view as its base.
  painter.SetView(GetWorldToScreenMatrix(painter.ScreenSize(), viewpoint ? *viewpoint : Owner()));
  DrawVisuals(GetWorld().Root(), layers, painter);
}

Screen& Screen::Get() {
  static Screen screen;
  return screen;
}

void DrawWorld(World& world, Painter& painter) {
  for (const Camera* camera : Camera::All(world))
    if (camera->IsEnabled()) camera->Draw(painter);
  DrawCanvases(world, painter);
}
