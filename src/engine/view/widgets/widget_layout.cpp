// The layout of widgets. The x axis is solved first, then the y axis, because the height of a text with line breaks
// depends on its width. On each axis, the sizes that the contents need are computed from the leaves up, and then the
// available space is distributed from the canvas down. Branches without changes are skipped.
#include "engine/base/data.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"

namespace {
float& OnAxis(Vec2& v, int axis) { return axis ? v.y : v.x; }
float OnAxis(const Vec2& v, int axis) { return axis ? v.y : v.x; }

struct Span {
  float low = 0, high = 0;
  float Length() const { return high - low; }
};
Span GetSpan(const Rect& rect, int axis) { return {OnAxis(rect.min, axis), OnAxis(rect.max, axis)}; }
Span RemoveMargin(Span span, const Rect& margin, int axis) {
  span.low += OnAxis(margin.min, axis);
  span.high = std::max(span.low, span.high - OnAxis(margin.max, axis));
  return span;
}

float PixelsPerUnit() {
  const Vec2 screen = Screen::Get().size;
  return std::max(1e-3f, std::min(screen.x / 1080, screen.y / 1920));
}
}  // namespace

class Layouter {
 public:
  // Visits the children that a Row, Column or Grid arranges.
  template <class Visit>
  static void ForEachArranged(const Box& box, Visit visit) {
    for (const Object* child : box.Owner().Children())
      if (Box* found = child->IsActive() ? Box::Find(*child) : nullptr; found && !found->ignoreLayout) visit(*found);
  }
  static int CountArranged(const Box& box) {
    int count = 0;
    ForEachArranged(box, [&](Box&) { ++count; });
    return count;
  }

  // The size of a box on an axis, unless the box stretches.
  static float PreferredLength(Box& box, int axis) {
    if (const float fixedLength = OnAxis(box.size, axis); fixedLength > 0) return fixedLength;
    if (!box.isPreferredSizeValid_[axis]) {
      const Box::Parts& parts = box.GetParts();
      float content = parts.flow ? parts.flow->PreferredLength(box, axis) : 0;
      for (const WidgetVisual* visual : parts.visuals)
        content = std::max(content, OnAxis(visual->PreferredSize(axis ? box.area_.Size().x : 0), axis));
      OnAxis(box.preferredSize_, axis) = content;
      box.isPreferredSizeValid_[axis] = true;
    }
    return OnAxis(box.preferredSize_, axis);
  }

  static const Rect& Area(const Box& box) { return box.area_; }  // only valid for axes that are already laid out
  static bool Stretches(const Box& box, int axis) {
    return OnAxis(box.anchor.min, axis) != OnAxis(box.anchor.max, axis);
  }

  // Sets the position and size of a box on one axis, relative to the parent's pivot, and then lays out its children.
  static void Place(Box& box, int axis, Span span) {
    const float length = span.Length(), pivot = OnAxis(box.pivot, axis);
    OnAxis(box.origin_, axis) = span.low + pivot * length;
    if (GetSpan(box.area_, axis).Length() != length || OnAxis(box.area_.min, axis) != -pivot * length) {
      OnAxis(box.area_.min, axis) = -pivot * length;
      OnAxis(box.area_.max, axis) = (1 - pivot) * length;
      box.isDirty_ = true;
      if (axis == 0) box.isPreferredSizeValid_[1] = false;
      AddResized(box);
      if (const Box* parent = box.Parent()) AddResized(*parent);
    }
    if (axis == 1) box.Owner().SetOrigin(box.origin_);
    if (!box.isDirty_ && !box.isDirtyBelow_) return;

    const Flow* flow = box.GetParts().flow;
    if (flow) flow->PlaceChildren(box, axis);
    for (const Object* object : box.Owner().Children())
      if (Box* child = object->IsActive() ? Box::Find(*object) : nullptr; child && (!flow || child->ignoreLayout))
        PlaceByAnchor(*child, axis, GetSpan(box.area_, axis));
    if (axis == 1) box.isDirty_ = box.isDirtyBelow_ = false;
  }

  static void PlaceByAnchor(Box& box, int axis, Span parent) {
    if (box.safeArea) {
      parent.low += OnAxis(Canvas::safeAreaInsets.min, axis) / PixelsPerUnit();
      parent.high -= OnAxis(Canvas::safeAreaInsets.max, axis) / PixelsPerUnit();
    }
    const float offset = OnAxis(box.position, axis);
    Span span{Lerp(parent.low, parent.high, OnAxis(box.anchor.min, axis)) + offset,
              Lerp(parent.low, parent.high, OnAxis(box.anchor.max, axis)) + offset};
    if (Stretches(box, axis)) {
      span = RemoveMargin(span, box.margin, axis);
    } else {
      const float length = PreferredLength(box, axis);
      span.low -= OnAxis(box.pivot, axis) * length;
      span.high = span.low + length;
    }
    Place(box, axis, span);
  }

  // Lays out the whole tree below a root box. TouchTarget::OnResized may change the layout again, as a list creates its
  // rows there. So this repeats until nothing changes, at most 20 times.
  static void LayOut(Box& root) {
    for (int attempt = 0; attempt < 20 && !isLayingOut_ && NeedsLayout(root); ++attempt) {
      isLayingOut_ = true;
      for (int axis = 0; axis < 2; ++axis) {
        const float length = root.GetParts().canvas ? OnAxis(Canvas::Size(), axis) : PreferredLength(root, axis);
        const float start = -OnAxis(root.pivot, axis) * length;
        Place(root, axis, {start, start + length});
      }
      isLayingOut_ = false;
      if (isNotifying_) continue;
      isNotifying_ = true;
      for (size_t i = 0; i < resizedTargets_.size(); ++i)  // the list may grow during this loop
        if (TouchTarget* target = resizedTargets_[i].Get()) target->OnResized();
      resizedTargets_.clear();
      isNotifying_ = false;
    }
  }

 private:
  static bool NeedsLayout(const Box& root) {
    return root.isDirty_ || root.isDirtyBelow_ || (root.GetParts().canvas && root.area_.Size() != Canvas::Size());
  }

  static void AddResized(const Box& box) {
    for (TouchTarget* target : box.GetParts().touchTargets)
      if (resizedTargets_.empty() || !(resizedTargets_.back() == target)) resizedTargets_.push_back(target);
  }

  static inline bool isLayingOut_ = false, isNotifying_ = false;
  static inline std::vector<Handle<TouchTarget>> resizedTargets_;
};

// ---- rows and columns ----

namespace {
// A row's main axis is x, from left to right. A column's main axis is y, from top to bottom.
float PreferredLengthOfLine(const Flow& flow, const Box& box, int mainAxis, int axis) {
  float sum = 0, largest = 0;
  int count = 0;
  Layouter::ForEachArranged(box, [&](Box& child) {
    const float length = Layouter::PreferredLength(child, axis);
    sum += length, largest = std::max(largest, length), ++count;
  });
  const float padding = OnAxis(flow.padding.min, axis) + OnAxis(flow.padding.max, axis);
  return padding + (axis == mainAxis ? sum + std::max(0, count - 1) * OnAxis(flow.spacing, axis) : largest);
}

// Places a child in a cell of a grid, or across the main axis of a line. A child that stretches fills the whole span.
void PlaceInCell(Box& child, int axis, Span span, float align) {
  const float offset = OnAxis(child.position, axis);
  if (Layouter::Stretches(child, axis)) {
    span = RemoveMargin(span, child.margin, axis);
  } else {
    const float length = Layouter::PreferredLength(child, axis);
    span.low += (span.Length() - length) * align;
    span.high = span.low + length;
  }
  Layouter::Place(child, axis, {span.low + offset, span.high + offset});
}

void PlaceChildrenInLine(const Flow& flow, const Box& box, int mainAxis, int axis) {
  const Span span = RemoveMargin(GetSpan(Layouter::Area(box), axis), flow.padding, axis);
  if (axis != mainAxis) {
    Layouter::ForEachArranged(box, [&](Box& child) { PlaceInCell(child, axis, span, OnAxis(flow.align, axis)); });
    return;
  }
  // A flexible child starts with its own `size` (0 by default), not with that of its content, so that equal weights
  // look equal. If a row without flexible children is too long, labels without a fixed width get narrower, and their
  // texts are drawn smaller.
  float textRatio = 1;
  const auto isText = [](const Box& child) { return child.size.x == 0 && child.Owner().Get<Label>(); };
  const auto getBaseLength = [&](Box& child) {
    if (child.flexible > 0) return OnAxis(child.size, axis);
    return Layouter::PreferredLength(child, axis) * (textRatio < 1 && isText(child) ? textRatio : 1);
  };
  const float spacing = OnAxis(flow.spacing, axis);
  float freeLength = span.Length() + spacing, flexibleSum = 0;
  Layouter::ForEachArranged(
      box, [&](Box& child) { freeLength -= getBaseLength(child) + spacing, flexibleSum += child.flexible; });
  if (mainAxis == 0 && flexibleSum == 0 && freeLength < -1) {
    float textLength = 0;
    Layouter::ForEachArranged(box, [&](Box& child) { textLength += isText(child) ? getBaseLength(child) : 0; });
    if (textLength > 0)
      textRatio = std::max(0.f, 1 + freeLength / textLength), freeLength = std::min(0.f, freeLength + textLength);
  }
  float offset =
      flexibleSum > 0 ? 0 : freeLength * (mainAxis == 0 ? OnAxis(flow.align, axis) : 1 - OnAxis(flow.align, axis));
  Layouter::ForEachArranged(box, [&](Box& child) {
    const float length =
        std::max(0.f, getBaseLength(child) + (flexibleSum > 0 ? freeLength * child.flexible / flexibleSum : 0));
    const float low = (mainAxis == 0 ? span.low + offset : span.high - offset - length) + OnAxis(child.position, axis);
    Layouter::Place(child, axis, {low, low + length});
    offset += length + spacing;
  });
}
}  // namespace

float Row::PreferredLength(const Box& box, int axis) const { return PreferredLengthOfLine(*this, box, 0, axis); }
void Row::PlaceChildren(const Box& box, int axis) const { PlaceChildrenInLine(*this, box, 0, axis); }
float Column::PreferredLength(const Box& box, int axis) const { return PreferredLengthOfLine(*this, box, 1, axis); }
void Column::PlaceChildren(const Box& box, int axis) const { PlaceChildrenInLine(*this, box, 1, axis); }

// ---- grids ----

int Grid::GetColumnCount(const Box& box, int count) const {
  if (columns > 0) return columns;
  const float span = RemoveMargin(GetSpan(Layouter::Area(box), 0), padding, 0).Length();
  return cell.x > 0 ? std::max(1, int((span + spacing.x + 0.01f) / (cell.x + spacing.x))) : std::max(1, count);
}

float Grid::GetRowHeight(const Box& box) const {
  float height = cell.y;
  if (height <= 0)
    Layouter::ForEachArranged(box, [&](Box& child) { height = std::max(height, Layouter::PreferredLength(child, 1)); });
  return height;
}

float Grid::PreferredLength(const Box& box, int axis) const {
  const int count = Layouter::CountArranged(box);
  int cells = columns > 0 ? columns : count;
  float length = cell.x;
  if (axis == 0 && length <= 0)
    Layouter::ForEachArranged(box, [&](Box& child) { length = std::max(length, Layouter::PreferredLength(child, 0)); });
  if (axis == 1) {
    const int columnCount = GetColumnCount(box, count);
    cells = (count + columnCount - 1) / columnCount;
    length = GetRowHeight(box);
  }
  return OnAxis(padding.min, axis) + OnAxis(padding.max, axis) + cells * length +
         std::max(0, cells - 1) * OnAxis(spacing, axis);
}

void Grid::PlaceChildren(const Box& box, int axis) const {
  const int count = Layouter::CountArranged(box), columnCount = GetColumnCount(box, count),
            rows = (count + columnCount - 1) / columnCount;
  const int cells = axis == 0 ? columnCount : rows;
  const float gaps = std::max(0, cells - 1) * OnAxis(spacing, axis);
  const Span span = RemoveMargin(GetSpan(Layouter::Area(box), axis), padding, axis);
  const float length = axis == 1    ? GetRowHeight(box)
                       : cell.x > 0 ? cell.x
                                    : std::max(0.f, (span.Length() - gaps) / cells);
  const float freeLength = span.Length() - cells * length - gaps;
  int index = 0;
  Layouter::ForEachArranged(box, [&](Box& child) {
    const int cellIndex = axis == 0 ? index % columnCount : index / columnCount;
    ++index;
    const float offset = cellIndex * (length + OnAxis(spacing, axis));
    const float low =
        axis == 0 ? span.low + freeLength * align.x + offset : span.high - freeLength * (1 - align.y) - offset - length;
    PlaceInCell(child, axis, {low, low + length}, OnAxis(align, axis));
  });
}

// ---- boxes ----

COMPONENT(Box)
COMPONENT(Row)
COMPONENT(Column)
COMPONENT(Grid)

Box* Box::Find(const Object& object) {
  static const ComponentType& type = ComponentTypeOf<Box>();
  for (Component* component : object.Components())
    if (&component->Type() == &type) return static_cast<Box*>(component);
  return nullptr;
}

Box& Box::GetOrAdd(Object& object) {
  if (Box* box = Find(object)) return *box;
  return object.Add<Box>([](Box& box) { box.anchor = {{0, 0}, {1, 1}}; });
}

void Box::OnCreated() {
  // An object that only groups widgets also gets a Box.
  Object* parent = Owner().Parent();
  for (const Object* above = parent; above; above = above->Parent())
    if (Find(*above)) return void(GetOrAdd(*parent));
}

bool Box::IsCanvas() const {
  const Canvas* canvas = GetParts().canvas;
  return canvas && canvas->IsEnabled();
}

Box* Box::Parent() const {
  const Object* parent = Owner().Parent();
  return parent ? Find(*parent) : nullptr;
}

Canvas* Box::GetCanvas() const {
  for (const Box* box = this; box; box = box->Parent())
    if (box->IsCanvas()) return box->GetParts().canvas;
  return nullptr;
}

// Components are only added, never removed. So the list is up to date if their number hasn't changed.
const Box::Parts& Box::GetParts() const {
  const std::vector<Component*>& all = Owner().Components();
  for (; parts_.componentCount < all.size(); ++parts_.componentCount) {
    Component* component = all[parts_.componentCount];
    if (auto* visual = dynamic_cast<WidgetVisual*>(component))
      parts_.visuals.push_back(visual);
    else if (auto* target = dynamic_cast<TouchTarget*>(component))
      parts_.touchTargets.push_back(target);
    else if (auto* worldVisual = dynamic_cast<Visual*>(component))
      parts_.worldVisuals.push_back(worldVisual);
    else if (auto* flow = dynamic_cast<Flow*>(component))
      parts_.flow = flow;
    else if (auto* canvas = dynamic_cast<Canvas*>(component))
      parts_.canvas = canvas;
  }
  return parts_;
}

void Box::MarkLayoutDirty() {
  // Also marks the parents that arrange this box, or whose size depends on its size.
  Box* topmost = this;
  const auto markDirty = [&](Box& box) {
    box.isDirty_ = true, box.isPreferredSizeValid_[0] = box.isPreferredSizeValid_[1] = false, topmost = &box;
  };
  markDirty(*this);
  for (Box* parent = Parent(); parent && parent->GetParts().flow && !topmost->ignoreLayout; parent = parent->Parent()) {
    markDirty(*parent);
    if (parent->size.x > 0 && parent->size.y > 0) break;
  }
  for (Box* box = topmost->Parent(); box && !box->isDirtyBelow_; box = box->Parent()) box->isDirtyBelow_ = true;
}

void Box::OnShown() { MarkLayoutDirty(); }

// Children are in front of their parent, and later children in front of earlier ones.
bool Box::IsDrawnInFrontOf(const Box& other) const {
  const Canvas *ownCanvas = GetCanvas(), *otherCanvas = other.GetCanvas();
  if (ownCanvas != otherCanvas) return ownCanvas && otherCanvas && ownCanvas->order >= otherCanvas->order;
  for (const Object* branch = &other.Owner(); branch; branch = branch->Parent()) {
    const Object* parent = branch->Parent();
    if (&Owner() == branch) return false;
    if (!parent || !Owner().IsSameOrBelow(*parent)) continue;
    const Object* ownBranch = &Owner();
    while (ownBranch != parent && ownBranch->Parent() != parent) ownBranch = ownBranch->Parent();
    return ownBranch != parent && ownBranch->Index() > branch->Index();
  }
  return false;
}

void Box::OnHidden() {
  if (!GetParts().touchTargets.empty()) Button::DelayUncoveredButtons(*this);
  Box* parent = Owner().Parent()->IsShown() ? Parent() : nullptr;
  if (parent && parent->GetParts().flow) parent->MarkLayoutDirty();
}

void Box::OnChildrenChanged() { MarkLayoutDirty(); }

void Box::SetPosition(Vec2 newValue) {
  if (position == newValue) return;
  position = newValue;
  MarkLayoutDirty();
}

void Box::SetSize(Vec2 newValue) {
  if (size == newValue) return;
  size = newValue;
  MarkLayoutDirty();
}

void Box::SetAnchor(Anchor newValue) {
  if (anchor == newValue) return;
  anchor = newValue;
  MarkLayoutDirty();
}

void Box::SetOffsets(Vec2 lowerLeft, Vec2 upperRight) {
  const Vec2 span = upperRight - lowerLeft;
  margin = {lowerLeft, -upperRight};
  position = {};
  for (int axis = 0; axis < 2; ++axis) {
    if (Layouter::Stretches(*this, axis)) continue;
    OnAxis(size, axis) = OnAxis(span, axis);
    OnAxis(position, axis) = OnAxis(lowerLeft, axis) + OnAxis(pivot, axis) * OnAxis(span, axis);
  }
  MarkLayoutDirty();
}

void Box::LayOut() const {
  const Box* root = this;
  while (const Box* parent = root->Parent()) root = parent;
  Layouter::LayOut(const_cast<Box&>(*root));
}

const Rect& Box::Area() const {
  LayOut();
  return area_;
}

Rect Box::CanvasArea() const {
  LayOut();
  return Owner().WorldMatrix().TransformBounds(area_);
}

Vec2 Box::FromScreen(Vec2 pixel) const {
  LayOut();
  return Owner().WorldMatrix().Inverse().TransformPoint(Canvas::FromScreen(pixel));
}

Vec2 Box::ToScreen(Vec2 point) const {
  LayOut();
  return Canvas::ToScreen(Owner().WorldMatrix().TransformPoint(point));
}

// ---- the screen ----

Rect Canvas::safeAreaInsets;

Vec2 Canvas::Size() { return Screen::Get().size / PixelsPerUnit(); }

Matrix Canvas::View() {
  const float scale = PixelsPerUnit();
  return {scale, 0, 0, scale, Screen::Get().size * 0.5f};
}

bool Codec<Anchor>::Read(Anchor& value, const DataNode& node, DataStyle style) {
  if (!node.IsList()) return false;
  if (node.CountChildren() != 2) {
    Rect part;
    if (!::Read(part, node, style)) return false;
    value = {part.min, part.max};
    return true;
  }
  if (!::Read(value.min, node, style)) return false;
  value.max = value.min;
  return true;
}

void Codec<Anchor>::Write(const Anchor& value, DataWriter& writer) {
  if (value.min == value.max)
    ::Write(value.min, writer);
  else
    ::Write(Rect{value.min, value.max}, writer);
}
