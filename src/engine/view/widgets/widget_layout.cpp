// Calculates the layout of widgets: first the x axis, then the y axis, because the height of a text depends on its
// width.
#include "engine/base/data.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"

namespace {
constexpr int xAxis = 0, yAxis = 1;
float& ValueOnAxis(Vec2& v, int axis) { return axis == yAxis ? v.y : v.x; }
float ValueOnAxis(const Vec2& v, int axis) { return axis == yAxis ? v.y : v.x; }

struct Span {
  float low = 0, high = 0;
  float Length() const { return high - low; }
};
Span GetSpan(const Rect& rect, int axis) { return {ValueOnAxis(rect.min, axis), ValueOnAxis(rect.max, axis)}; }
Span RemoveMargin(Span span, const Rect& margin, int axis) {
  // The result never gets a negative length: a span from 0 to 10 with margins 6 and 8 becomes 6 to
  // 6.
  span.low += ValueOnAxis(margin.min, axis);
  span.high = std::max(span.low, span.high - ValueOnAxis(margin.max, axis));
  return span;
}

float PixelsPerUnit() {
  const Vec2 screen = Screen::Get().size;
  // The smaller ratio is taken so that 1080 by 1920 units fit on the screen: 1080 by 2400 pixels
  // give min(1, 1.25) = 1. The lower limit keeps divisions by the result finite when the screen
  // size is 0.
  return std::max(1e-3f, std::min(screen.x / 1080, screen.y / 1920));
}
}  // namespace

// Lays out a tree in one pass per axis. Place stores the span of a box and then hands its children
// to the ChildArranger or to PlaceByAnchor, which lead back to Place. Targets of resized boxes are
// collected and get OnResized after both passes. The state is static, so the two flags hold back
// nested calls for other trees as well.
class Layouter {
 public:
  // Calls `visit` for each child that a Row, Column or Grid arranges.
  template <class Visit>
  static void ForEachLayoutChild(const Box& box, Visit visit) {
    for (const Object* child : box.Owner().Children())
      if (Box* found = child->IsActive() ? Box::Find(*child) : nullptr; found && !found->ignoreLayout) visit(*found);
  }
  static int CountLayoutChildren(const Box& box) {
    int count = 0;
    ForEachLayoutChild(box, [&](Box&) { ++count; });
    return count;
  }

  // Returns the width or height that a box needs for its content. Must not be called for boxes that stretch on this
  // axis.
  static float PreferredLength(Box& box, int axis) {
    // A fixed length wins over the content and needs no cache.
    if (const float fixedLength = ValueOnAxis(box.size, axis); fixedLength > 0) return fixedLength;
    if (!box.isPreferredSizeValid_[axis]) {
      const Box::WidgetComponents& components = box.GetWidgetComponents();
      float content = components.childArranger ? components.childArranger->PreferredLength(box, axis) : 0;
      // For the height, the visuals get the width of the box, so the x pass must have placed it
      // before. For the width they get 0. The largest need of the visuals and the arranged
      // children counts.
      for (const WidgetVisual* visual : components.visuals)
        content = std::max(content, ValueOnAxis(visual->PreferredSize(axis == yAxis ? box.area_.Size().x : 0), axis));
      ValueOnAxis(box.preferredSize_, axis) = content;
      // The cached value holds until MarkLayoutDirty clears it or, for the height, until Place
      // changes the width.
      box.isPreferredSizeValid_[axis] = true;
    }
    return ValueOnAxis(box.preferredSize_, axis);
  }

  static const Rect& Area(const Box& box) { return box.area_; }  // only valid for axes that are already laid out
  static bool Stretches(const Box& box, int axis) {
    return ValueOnAxis(box.anchor.min, axis) != ValueOnAxis(box.anchor.max, axis);
  }

  // Sets the position and size of a box on one axis, and then lays out its children.
  static void Place(Box& box, int axis, Span span) {
    const float length = span.Length(), pivot = ValueOnAxis(box.pivot, axis);
    // The position is that of the pivot, and area_ is relative to it. A span from 100 to 300 with
    // pivot 0.5 gives the position 200 and an area from -100 to 100.
    ValueOnAxis(box.layoutPosition_, axis) = span.low + pivot * length;
    // A box that only moves keeps its area_, so it does not become dirty here and its targets are
    // not told.
    if (GetSpan(box.area_, axis).Length() != length || ValueOnAxis(box.area_.min, axis) != -pivot * length) {
      ValueOnAxis(box.area_.min, axis) = -pivot * length;
      ValueOnAxis(box.area_.max, axis) = (1 - pivot) * length;
      box.isDirty_ = true;
      // The cached height was measured for the old width.
      if (axis == xAxis) box.isPreferredSizeValid_[yAxis] = false;
      AddResized(box);
      // The targets of the parent are told too, even if the parent keeps its own size.
      if (const Box* parent = box.Parent()) AddResized(*parent);
    }
    // Only after the y pass are both coordinates known. This has to come before the return below,
    // because a box with nothing dirty may still have moved.
    if (axis == yAxis) box.Owner().SetLayoutOffset(box.layoutPosition_);
    if (!box.isDirty_ && !box.hasDirtyDescendant_) return;

    const ChildArranger* childArranger = box.GetWidgetComponents().childArranger;
    if (childArranger) childArranger->PlaceChildren(box, axis);
    // With an arranger, only the children that ForEachLayoutChild leaves out are placed by anchor,
    // so the two ways do not overlap.
    for (const Object* object : box.Owner().Children())
      if (Box* child = object->IsActive() ? Box::Find(*object) : nullptr;
          child && (!childArranger || child->ignoreLayout))
        PlaceByAnchor(*child, axis, GetSpan(box.area_, axis));
    // The flags stay set during the x pass, because the y pass needs them to reach the same boxes.
    if (axis == yAxis) box.isDirty_ = box.hasDirtyDescendant_ = false;
  }

  static void PlaceByAnchor(Box& box, int axis, Span parent) {
    if (box.safeArea) {
      // The insets are in pixels and the spans in units, hence the division.
      parent.low += ValueOnAxis(Canvas::safeAreaInsets.min, axis) / PixelsPerUnit();
      parent.high -= ValueOnAxis(Canvas::safeAreaInsets.max, axis) / PixelsPerUnit();
    }
    const float offset = ValueOnAxis(box.position, axis);
    // Anchors are fractions of the parent's span. With a parent from -500 to 500, both anchors 0.5
    // and position 20, low and high are both 20. A length of 200 with pivot 0.5 then gives the
    // span -80 to 120.
    Span span{Lerp(parent.low, parent.high, ValueOnAxis(box.anchor.min, axis)) + offset,
              Lerp(parent.low, parent.high, ValueOnAxis(box.anchor.max, axis)) + offset};
    if (Stretches(box, axis)) {
      span = RemoveMargin(span, box.margin, axis);
    } else {
      const float length = PreferredLength(box, axis);
      span.low -= ValueOnAxis(box.pivot, axis) * length;
      span.high = span.low + length;
    }
    Place(box, axis, span);
  }

  // Lays out a root box and all widgets inside of it. OnResized may change the layout again, so the layout is repeated
  // up to 20 times.
  static void LayOutWholeTree(Box& root) {
    // Box::Area() and similar calls made during the passes also end up here. isLayingOut_ makes
    // them return at once with what has been calculated so far, instead of starting a second
    // layout inside the first.
    for (int attempt = 0; attempt < 20 && !isLayingOut_ && NeedsLayout(root); ++attempt) {
      isLayingOut_ = true;
      for (int axis = 0; axis < 2; ++axis) {
        // A root with a Canvas fills the screen; another root is as long as its size or content
        // demands.
        const float length =
            root.GetWidgetComponents().canvas ? ValueOnAxis(Canvas::Size(), axis) : PreferredLength(root, axis);
        // Puts the pivot at 0, so the layout offset of the root is zero.
        const float start = -ValueOnAxis(root.pivot, axis) * length;
        Place(root, axis, {start, start + length});
      }
      isLayingOut_ = false;
      // True when OnResized has asked for a layout further up the call stack. This nested call
      // only adds targets to the list, and the outer loop tells them.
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
    // The size of a canvas is compared at each call, so a new screen size leads to a new layout
    // without anybody marking the root dirty.
    return root.isDirty_ || root.hasDirtyDescendant_ ||
           (root.GetWidgetComponents().canvas && root.area_.Size() != Canvas::Size());
  }

  static void AddResized(const Box& box) {
    // Only the last entry is compared, so a target can be in the list twice and get OnResized
    // twice. The list holds handles because one OnResized may destroy a target that comes later.
    for (TouchTarget* target : box.GetWidgetComponents().touchTargets)
      if (resizedTargets_.empty() || !(resizedTargets_.back() == target)) resizedTargets_.push_back(target);
  }

  static inline bool isLayingOut_ = false, isNotifying_ = false;
  static inline std::vector<Handle<TouchTarget>> resizedTargets_;
};

// ---- rows and columns ----

namespace {
// Returns the size that a Row or Column needs on `axis`. `mainAxis` is x in a Row and y in a Column.
float GetPreferredRowOrColumnLength(const ChildArranger& childArranger, const Box& box, int mainAxis, int axis) {
  float totalLength = 0, maxLength = 0;
  int childCount = 0;
  Layouter::ForEachLayoutChild(box, [&](Box& child) {
    const float length = Layouter::PreferredLength(child, axis);
    totalLength += length, maxLength = std::max(maxLength, length), ++childCount;
  });
  const float padding = ValueOnAxis(childArranger.padding.min, axis) + ValueOnAxis(childArranger.padding.max, axis);
  // The max keeps an empty row from getting negative spacing. Three children of 100, 50 and 80
  // with spacing 10 and padding 5 at both ends need 230 + 20 + 10 = 260 on the main axis.
  const float totalSpacing = std::max(0, childCount - 1) * ValueOnAxis(childArranger.spacing, axis);
  return padding + (axis == mainAxis ? totalLength + totalSpacing : maxLength);
}

// Places a child within `span`. `align` is the child's position in the free space: 0 is the start, 1 the end.
void PlaceInCell(Box& child, int axis, Span span, float align) {
  const float offset = ValueOnAxis(child.position, axis);
  if (Layouter::Stretches(child, axis)) {
    span = RemoveMargin(span, child.margin, axis);
  } else {
    const float length = Layouter::PreferredLength(child, axis);
    // The free space may be negative: a child of 120 in a cell from 0 to 100 with align 0.5
    // reaches from -10 to 110.
    span.low += (span.Length() - length) * align;
    span.high = span.low + length;
  }
  Layouter::Place(child, axis, {span.low + offset, span.high + offset});
}

// Across the line, each child gets the whole span for itself. Along the line, a first walk over
// the children finds the free length, which then either goes to the flexible children or moves the
// whole group by `align`. A last walk places them one after the other.
void PlaceChildrenInLine(const ChildArranger& childArranger, const Box& box, int mainAxis, int axis) {
  const Span span = RemoveMargin(GetSpan(Layouter::Area(box), axis), childArranger.padding, axis);
  if (axis != mainAxis) {
    Layouter::ForEachLayoutChild(
        box, [&](Box& child) { PlaceInCell(child, axis, span, ValueOnAxis(childArranger.align, axis)); });
    return;
  }
  // The base length of a flexible child is its `size`, not the length of its content. If a row is too long, its labels
  // get narrower.
  float textRatio = 1;
  const auto isText = [](const Box& child) { return child.size.x == 0 && child.Owner().Get<Label>(); };
  // Reads textRatio by reference: calls before it is set below return the full length, later calls
  // the shortened one.
  const auto getBaseLength = [&](Box& child) {
    if (child.flexible > 0) return ValueOnAxis(child.size, axis);
    return Layouter::PreferredLength(child, axis) * (textRatio < 1 && isText(child) ? textRatio : 1);
  };
  const float spacing = ValueOnAxis(childArranger.spacing, axis);
  // One spacing is added in advance because the loop subtracts one per child, although there is
  // one gap fewer. A span of 300 with spacing 10 and two children of 100 leaves 310 - 110 - 110 =
  // 90.
  float freeLength = span.Length() + spacing, flexibleSum = 0;
  Layouter::ForEachLayoutChild(
      box, [&](Box& child) { freeLength -= getBaseLength(child) + spacing, flexibleSum += child.flexible; });
  // Only a Row without flexible children that is more than 1 unit too long shortens its labels.
  // With a text length of 200 and a free length of -50 the ratio is 0.75 and nothing is left over.
  // With a text length of 40 the ratio is 0, and -10 remains for the alignment.
  if (mainAxis == xAxis && flexibleSum == 0 && freeLength < -1) {
    float textLength = 0;
    Layouter::ForEachLayoutChild(box, [&](Box& child) { textLength += isText(child) ? getBaseLength(child) : 0; });
    if (textLength > 0)
      textRatio = std::max(0.f, 1 + freeLength / textLength), freeLength = std::min(0.f, freeLength + textLength);
  }
  // `offset` counts from the low end in a Row, but from the high end downward in a Column. So
  // align 1 gives a Column the offset 0 and puts its first child at the top of the span.
  float offset = flexibleSum > 0 ? 0
                                 : freeLength * (mainAxis == xAxis ? ValueOnAxis(childArranger.align, axis)
                                                                   : 1 - ValueOnAxis(childArranger.align, axis));
  Layouter::ForEachLayoutChild(box, [&](Box& child) {
    // Flexible children share the free length in proportion: of 90 units, the values 1 and 2 get
    // 30 and 60. If the free length is negative they shrink in the same way, but not below 0.
    const float length =
        std::max(0.f, getBaseLength(child) + (flexibleSum > 0 ? freeLength * child.flexible / flexibleSum : 0));
    const float low =
        (mainAxis == xAxis ? span.low + offset : span.high - offset - length) + ValueOnAxis(child.position, axis);
    Layouter::Place(child, axis, {low, low + length});
    offset += length + spacing;
  });
}
}  // namespace

float Row::PreferredLength(const Box& box, int axis) const {
  return GetPreferredRowOrColumnLength(*this, box, xAxis, axis);
}
void Row::PlaceChildren(const Box& box, int axis) const { PlaceChildrenInLine(*this, box, xAxis, axis); }
float Column::PreferredLength(const Box& box, int axis) const {
  return GetPreferredRowOrColumnLength(*this, box, yAxis, axis);
}
void Column::PlaceChildren(const Box& box, int axis) const { PlaceChildrenInLine(*this, box, yAxis, axis); }

// ---- grids ----

int Grid::GetColumnCount(const Box& box, int childCount) const {
  if (columns > 0) return columns;
  // Uses the width of the box, so without fixed `columns` the result is only valid once the x axis
  // of this box is placed.
  const float availableWidth = RemoveMargin(GetSpan(Layouter::Area(box), xAxis), padding, xAxis).Length();
  // n columns have n - 1 gaps, so one spacing is added to the width. 320 units with cells of 100
  // and spacing 10 give 330.01 / 110, so 3 columns; the 0.01 makes up for rounding errors.
  const int fittingColumns =
      cellSize.x > 0 ? int((availableWidth + spacing.x + 0.01f) / (cellSize.x + spacing.x)) : childCount;
  // Callers divide by the result, so it must be at least 1, even without children or with a cell
  // wider than the grid.
  return std::max(1, fittingColumns);
}

float Grid::GetRowHeight(const Box& box) const {
  // All rows have the same height: the fixed one or that of the tallest child.
  float height = cellSize.y;
  if (height <= 0)
    Layouter::ForEachLayoutChild(
        box, [&](Box& child) { height = std::max(height, Layouter::PreferredLength(child, yAxis)); });
  return height;
}

float Grid::PreferredLength(const Box& box, int axis) const {
  const int childCount = Layouter::CountLayoutChildren(box);
  // Without fixed `columns` the grid asks for a width that holds all children in a single row.
  // GetColumnCount then decides by the width it really got.
  int cellCount = columns > 0 ? columns : childCount;
  float cellLength = cellSize.x;
  if (axis == xAxis && cellLength <= 0)
    Layouter::ForEachLayoutChild(
        box, [&](Box& child) { cellLength = std::max(cellLength, Layouter::PreferredLength(child, xAxis)); });
  if (axis == yAxis) {
    const int columnCount = GetColumnCount(box, childCount);
    // Rounds up, so that a last row that is not full counts: 7 children in 3 columns need (7 + 2)
    // / 3 = 3 rows.
    cellCount = (childCount + columnCount - 1) / columnCount;
    cellLength = GetRowHeight(box);
  }
  return ValueOnAxis(padding.min, axis) + ValueOnAxis(padding.max, axis) + cellCount * cellLength +
         std::max(0, cellCount - 1) * ValueOnAxis(spacing, axis);
}

void Grid::PlaceChildren(const Box& box, int axis) const {
  const int childCount = Layouter::CountLayoutChildren(box), columnCount = GetColumnCount(box, childCount),
            rowCount = (childCount + columnCount - 1) / columnCount;
  const int cellCount = axis == xAxis ? columnCount : rowCount;
  const float totalSpacing = std::max(0, cellCount - 1) * ValueOnAxis(spacing, axis);
  const Span span = RemoveMargin(GetSpan(Layouter::Area(box), axis), padding, axis);
  // Without a fixed cell width, the columns divide the width among themselves, and freeLength
  // below is then about 0 unless the spacing alone is too wide.
  const float cellLength = axis == yAxis    ? GetRowHeight(box)
                           : cellSize.x > 0 ? cellSize.x
                                            : std::max(0.f, (span.Length() - totalSpacing) / cellCount);
  const float freeLength = span.Length() - cellCount * cellLength - totalSpacing;
  int index = 0;
  Layouter::ForEachLayoutChild(box, [&](Box& child) {
    // Children fill one row after the other: with 3 columns, index 4 is in column 1 and row 1,
    // both counted from 0.
    const int cellIndex = axis == xAxis ? index % columnCount : index / columnCount;
    ++index;
    const float offset = cellIndex * (cellLength + ValueOnAxis(spacing, axis));
    // Columns go up from the low end, rows down from the high end. With align.y 1 the first row
    // touches span.high.
    const float low = axis == xAxis ? span.low + freeLength * align.x + offset
                                    : span.high - freeLength * (1 - align.y) - offset - cellLength;
    PlaceInCell(child, axis, {low, low + cellLength}, ValueOnAxis(align, axis));
  });
}

// ---- boxes ----

COMPONENT(Box)
COMPONENT(Row)
COMPONENT(Column)
COMPONENT(Grid)

Box* Box::Find(const Object& object) {
  // The type is looked up once and then compared by address. Null means that the object is not a
  // widget.
  static const ComponentType& type = ComponentTypeOf<Box>();
  for (Component* component : object.Components())
    if (&component->Type() == &type) return static_cast<Box*>(component);
  return nullptr;
}

Box& Box::GetOrAdd(Object& object) {
  if (Box* box = Find(object)) return *box;
  // The anchors from 0 to 1 make the new box stretch with its parent instead of needing a length
  // of its own.
  return object.Add<Box>([](Box& box) { box.anchor = {{0, 0}, {1, 1}}; });
}

void Box::OnCreated() {
  // A widget is an object with a Box. Every object between two widgets must also be a widget. So if any object above
  // the parent has a Box, the parent gets a Box, too.
  Object* parent = Owner().Parent();
  bool isParentInWidget = false;
  for (const Object* above = parent; above && !isParentInWidget; above = above->Parent())
    isParentInWidget = Find(*above) != nullptr;
  // The added Box does the same for its own parent when it is created, so a gap of several objects
  // is closed step by step.
  if (isParentInWidget) GetOrAdd(*parent);
}

bool Box::IsCanvas() const {
  const Canvas* canvas = GetWidgetComponents().canvas;
  return canvas && canvas->IsEnabled();
}

Box* Box::Parent() const {
  const Object* parent = Owner().Parent();
  return parent ? Find(*parent) : nullptr;
}

Canvas* Box::GetCanvas() const {
  for (const Box* box = this; box; box = box->Parent())
    if (box->IsCanvas()) return box->GetWidgetComponents().canvas;
  return nullptr;
}

// Returns the components of the object that owns this box, grouped by kind.
const Box::WidgetComponents& Box::GetWidgetComponents() const {
  const std::vector<Component*>& all = Owner().Components();
  // Only components added since the last call are examined. This relies on the list growing at its
  // end and on earlier entries staying in place.
  for (; widgetComponents_.checkedComponentCount < all.size(); ++widgetComponents_.checkedComponentCount) {
    Component* component = all[widgetComponents_.checkedComponentCount];
    // A component goes into the first group that fits, so the order of the casts matters: a
    // WidgetVisual that is also a Visual does not get into worldVisuals.
    if (auto* visual = dynamic_cast<WidgetVisual*>(component))
      widgetComponents_.visuals.push_back(visual);
    else if (auto* target = dynamic_cast<TouchTarget*>(component))
      widgetComponents_.touchTargets.push_back(target);
    else if (auto* worldVisual = dynamic_cast<Visual*>(component))
      widgetComponents_.worldVisuals.push_back(worldVisual);
    else if (auto* childArranger = dynamic_cast<ChildArranger*>(component))
      widgetComponents_.childArranger = childArranger;
    else if (auto* canvas = dynamic_cast<Canvas*>(component))
      widgetComponents_.canvas = canvas;
  }
  return widgetComponents_;
}

void Box::MarkLayoutDirty() {
  // This box needs a new layout, and so do all parents whose layout depends on this box.
  Box* topmostDirtyBox = this;
  const auto markDirty = [&](Box& box) {
    box.isDirty_ = true, box.isPreferredSizeValid_[0] = box.isPreferredSizeValid_[1] = false, topmostDirtyBox = &box;
  };
  markDirty(*this);
  // Goes up only while the parent arranges the box below it, because only then can the length of
  // the child change the parent.
  for (Box* parent = Parent(); parent && parent->GetWidgetComponents().childArranger && !topmostDirtyBox->ignoreLayout;
       parent = parent->Parent()) {
    markDirty(*parent);
    const bool hasFixedSize = parent->size.x > 0 && parent->size.y > 0;
    // A parent with a fixed size must arrange its children again, but its own size stays, so the
    // parents above it are not affected.
    if (hasFixedSize) break;
  }
  // Marks the path on which Place comes down from the root. It ends at a box that is already
  // marked, since the path above that one is marked as well.
  for (Box* box = topmostDirtyBox->Parent(); box && !box->hasDirtyDescendant_; box = box->Parent())
    box->hasDirtyDescendant_ = true;
}

void Box::OnShown() { MarkLayoutDirty(); }

// A later child is drawn in front of the earlier children. A child is also drawn in front of its parent, but counts as
// a part of it, so the result is false. Otherwise a button would ignore taps after a badge in it has disappeared.
bool Box::IsDrawnInFrontOf(const Box& other) const {
  const Canvas *ownCanvas = GetCanvas(), *otherCanvas = other.GetCanvas();
  // Between two canvases the order decides, and an equal order counts as in front. If one of the
  // boxes has no canvas, the result is false.
  if (ownCanvas != otherCanvas) return ownCanvas && otherCanvas && ownCanvas->order >= otherCanvas->order;
  // Climbs from the other box to the lowest parent that both have in common, then compares the
  // positions of the two branches directly below it.
  for (const Object* otherBranch = &other.Owner(); otherBranch; otherBranch = otherBranch->Parent()) {
    const Object* commonParent = otherBranch->Parent();
    // This box contains the other one, so it is behind it.
    if (&Owner() == otherBranch) return false;
    if (!commonParent || !Owner().IsSameOrDescendantOf(*commonParent)) continue;
    const Object* ownBranch = &Owner();
    while (ownBranch != commonParent && ownBranch->Parent() != commonParent) ownBranch = ownBranch->Parent();
    return ownBranch != commonParent && ownBranch->Index() > otherBranch->Index();
  }
  return false;
}

void Box::OnHidden() {
  if (!GetWidgetComponents().touchTargets.empty()) Button::BrieflyIgnoreTapsOnUncoveredButtons(*this);
  // If the parent is hidden as well, it needs no new layout now: OnShown marks it dirty when it
  // appears again.
  Box* shownParent = Owner().Parent()->IsShown() ? Parent() : nullptr;
  const bool isArrangedByParent = shownParent && shownParent->GetWidgetComponents().childArranger;
  if (isArrangedByParent) shownParent->MarkLayoutDirty();
}

void Box::OnChildrenChanged() { MarkLayoutDirty(); }

void Box::SetPosition(Vec2 newValue) {
  // An equal value returns early here and in the other setters, so setting the same value in each
  // frame causes no new layout.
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

void Box::SetCornerOffsetsFromAnchor(Vec2 lowerLeftOffset, Vec2 upperRightOffset) {
  const Vec2 cornerDistance = upperRightOffset - lowerLeftOffset;
  // The margin takes effect on axes that stretch. The upper offset is negated because margins
  // point inward: an offset of -10 is a margin of 10.
  margin = {lowerLeftOffset, -upperRightOffset};
  position = {};
  for (int axis = 0; axis < 2; ++axis) {
    if (Layouter::Stretches(*this, axis)) continue;
    // Here size and position replace the anchor distances. Offsets 10 and 110 with pivot 0.5 give
    // the size 100 and the position 10 + 50 = 60.
    ValueOnAxis(size, axis) = ValueOnAxis(cornerDistance, axis);
    ValueOnAxis(position, axis) =
        ValueOnAxis(lowerLeftOffset, axis) + ValueOnAxis(pivot, axis) * ValueOnAxis(cornerDistance, axis);
  }
  MarkLayoutDirty();
}

// The public getters call this first, so a caller gets current values without asking for a layout.
// The whole tree is needed because the area of a box can depend on any parent. If nothing is
// dirty, the cost is little more than the climb to the root.
void Box::LayOutWholeTree() const {
  const Box* root = this;
  while (const Box* parent = root->Parent()) root = parent;
  Layouter::LayOutWholeTree(const_cast<Box&>(*root));
}

const Rect& Box::Area() const {
  LayOutWholeTree();
  return area_;
}

Rect Box::CanvasArea() const {
  LayOutWholeTree();
  return Owner().WorldMatrix().TransformBounds(area_);
}

Vec2 Box::FromScreen(Vec2 pixel) const {
  LayOutWholeTree();
  // The matrix must be read after the layout, which sets the offsets of the objects.
  return Owner().WorldMatrix().Inverse().TransformPoint(Canvas::FromScreen(pixel));
}

Vec2 Box::ToScreen(Vec2 point) const {
  LayOutWholeTree();
  return Canvas::ToScreen(Owner().WorldMatrix().TransformPoint(point));
}

// ---- the screen ----

Rect Canvas::safeAreaInsets;

// The result is at least 1080 by 1920 on an ordinary screen, and one side is larger if the
// proportions differ: 1440 by 1920 pixels give 1440 by 1920 units.
Vec2 Canvas::Size() { return Screen::Get().size / PixelsPerUnit(); }

Matrix Canvas::View() {
  const float scale = PixelsPerUnit();
  // Scales units to pixels and puts the origin at the center of the screen.
  return {scale, 0, 0, scale, Screen::Get().size * 0.5f};
}

bool Codec<Anchor>::Read(Anchor& value, const DataNode& node, DataSource source) {
  if (!node.IsList()) return false;
  // A list of two values is one point for both corners; other lists are read as a Rect with min
  // and max.
  if (node.CountChildren() != 2) {
    Rect part;
    if (!::Read(part, node, source)) return false;
    value = {part.min, part.max};
    return true;
  }
  if (!::Read(value.min, node, source)) return false;
  value.max = value.min;
  return true;
}

void Codec<Anchor>::Write(const Anchor& value, DataWriter& writer) {
  // Uses the short form when both corners are equal, which Read expands again.
  if (value.min == value.max)
    ::Write(value.min, writer);
  else
    ::Write(Rect{value.min, value.max}, writer);
}
