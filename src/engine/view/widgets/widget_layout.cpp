// How widgets get their places. Both axes are solved one after the other, each in two sweeps: how much room does the
// content need, from the leaves up, then who gets how much, from the canvas down. Heights come last, since a wrapped
// text's height follows from its width. Branches in which nothing changed are skipped in both.
#include "engine/base/data.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"

namespace {
float& At(Vec2& v, int axis) { return axis ? v.y : v.x; }
float At(const Vec2& v, int axis) { return axis ? v.y : v.x; }

struct Span {
  float low = 0, high = 0;
  float Length() const { return high - low; }
};
Span On(const Rect& rect, int axis) { return {At(rect.min, axis), At(rect.max, axis)}; }
Span Without(Span span, const Rect& margin, int axis) {
  span.low += At(margin.min, axis);
  span.high = std::max(span.low, span.high - At(margin.max, axis));
  return span;
}

float PixelsPerUnit() {
  const Vec2 screen = Screen::Get().size;
  return std::max(1e-3f, std::min(screen.x / 1080, screen.y / 1920));
}
}  // namespace

class Layouter {
 public:
  // The children that a Row, Column or Grid arranges.
  template <class Visit>
  static void Each(const Box& box, Visit visit) {
    for (const Object* child : box.Owner().Children())
      if (Box* found = child->IsActive() ? Box::Find(*child) : nullptr; found && !found->ignoreLayout) visit(*found);
  }
  static int Count(const Box& box) {
    int count = 0;
    Each(box, [&](Box&) { ++count; });
    return count;
  }

  // The size that it has unless it stretches.
  static float Wanted(Box& box, int axis) {
    if (const float own = At(box.size, axis); own > 0) return own;
    if (!box.isPreferredSizeValid_[axis]) {
      const Box::Parts& parts = box.GetParts();
      float content = parts.flow ? parts.flow->PreferredLength(box, axis) : 0;
      for (const WidgetVisual* visual : parts.visuals)
        content = std::max(content, At(visual->PreferredSize(axis ? box.area_.Size().x : 0), axis));
      At(box.preferredSize_, axis) = content;
      box.isPreferredSizeValid_[axis] = true;
    }
    return At(box.preferredSize_, axis);
  }

  static const Rect& Area(const Box& box) { return box.area_; }  // as far as it is known by now
  static bool Stretches(const Box& box, int axis) { return At(box.anchor.min, axis) != At(box.anchor.max, axis); }

  // Gives a box its room along one axis, counted from the parent's pivot, and goes on below it.
  static void Place(Box& box, int axis, Span room) {
    const float length = room.Length(), pivot = At(box.pivot, axis);
    At(box.origin_, axis) = room.low + pivot * length;
    if (On(box.area_, axis).Length() != length || At(box.area_.min, axis) != -pivot * length) {
      At(box.area_.min, axis) = -pivot * length;
      At(box.area_.max, axis) = (1 - pivot) * length;
      box.stale_ = true;
      if (axis == 0) box.isPreferredSizeValid_[1] = false;
      Tell(box);
      if (const Box* parent = box.Parent()) Tell(*parent);
    }
    if (axis == 1) box.Owner().SetOrigin(box.origin_);
    if (!box.stale_ && !box.staleBelow_) return;

    const Flow* flow = box.GetParts().flow;
    if (flow) flow->Place(box, axis);
    for (const Object* object : box.Owner().Children())
      if (Box* child = object->IsActive() ? Box::Find(*object) : nullptr; child && (!flow || child->ignoreLayout))
        PlaceByAnchor(*child, axis, On(box.area_, axis));
    if (axis == 1) box.stale_ = box.staleBelow_ = false;
  }

  static void PlaceByAnchor(Box& box, int axis, Span parent) {
    if (box.safeArea) {
      parent.low += At(Canvas::safeAreaInsets.min, axis) / PixelsPerUnit();
      parent.high -= At(Canvas::safeAreaInsets.max, axis) / PixelsPerUnit();
    }
    const float shift = At(box.position, axis);
    Span room{Lerp(parent.low, parent.high, At(box.anchor.min, axis)) + shift,
              Lerp(parent.low, parent.high, At(box.anchor.max, axis)) + shift};
    if (Stretches(box, axis)) {
      room = Without(room, box.margin, axis);
    } else {
      const float length = Wanted(box, axis);
      room.low -= At(box.pivot, axis) * length;
      room.high = room.low + length;
    }
    Place(box, axis, room);
  }

  // The whole tree below a box that has no other above it. Who hears of a new size may change more, as a list does that
  // makes its rows.
  static void LayOut(Box& root) {
    for (int round = 0; round < 20 && !isPlacing_ && NeedsLayout(root); ++round) {
      isPlacing_ = true;
      for (int axis = 0; axis < 2; ++axis) {
        const float length = root.GetParts().canvas ? At(Canvas::Size(), axis) : Wanted(root, axis);
        const float low = -At(root.pivot, axis) * length;
        Place(root, axis, {low, low + length});
      }
      isPlacing_ = false;
      if (isTelling_) continue;
      isTelling_ = true;
      for (size_t i = 0; i < resized_.size(); ++i)  // it may grow meanwhile
        if (TouchTarget* touch = resized_[i].Get()) touch->OnResized();
      resized_.clear();
      isTelling_ = false;
    }
  }

 private:
  static bool NeedsLayout(const Box& root) {
    return root.stale_ || root.staleBelow_ || (root.GetParts().canvas && root.area_.Size() != Canvas::Size());
  }

  static void Tell(const Box& box) {
    for (TouchTarget* touch : box.GetParts().touches)
      if (resized_.empty() || !(resized_.back() == touch)) resized_.push_back(touch);
  }

  static inline bool isPlacing_ = false, isTelling_ = false;
  static inline std::vector<Handle<TouchTarget>> resized_;
};

// ---- lines ----

namespace {
// Rows lie along x from the left, columns along y from the top.
float ContentOfLine(const Flow& flow, const Box& box, int along, int axis) {
  float sum = 0, largest = 0;
  int count = 0;
  Layouter::Each(box, [&](Box& child) {
    const float wanted = Layouter::Wanted(child, axis);
    sum += wanted, largest = std::max(largest, wanted), ++count;
  });
  const float padding = At(flow.padding.min, axis) + At(flow.padding.max, axis);
  return padding + (axis == along ? sum + std::max(0, count - 1) * At(flow.spacing, axis) : largest);
}

// The room across a line or in a cell of a grid: a child that stretches takes all of it.
void PlaceAcross(Box& child, int axis, Span room, float align) {
  const float shift = At(child.position, axis);
  if (Layouter::Stretches(child, axis)) {
    room = Without(room, child.margin, axis);
  } else {
    const float length = Layouter::Wanted(child, axis);
    room.low += (room.Length() - length) * align;
    room.high = room.low + length;
  }
  Layouter::Place(child, axis, {room.low + shift, room.high + shift});
}

void PlaceLine(const Flow& flow, const Box& box, int along, int axis) {
  const Span room = Without(On(Layouter::Area(box), axis), flow.padding, axis);
  if (axis != along) {
    Layouter::Each(box, [&](Box& child) { PlaceAcross(child, axis, room, At(flow.align, axis)); });
    return;
  }
  // A flexible child begins with its own size, or nothing: equal shares are to look equal whatever they hold. Texts as
  // wide as their content give way where a row is too long, and are set smaller.
  float smaller = 1;
  const auto isText = [](const Box& child) { return child.size.x == 0 && child.Owner().Get<Label>(); };
  const auto base = [&](Box& child) {
    if (child.flexible > 0) return At(child.size, axis);
    return Layouter::Wanted(child, axis) * (smaller < 1 && isText(child) ? smaller : 1);
  };
  const float spacing = At(flow.spacing, axis);
  float left = room.Length() + spacing, shares = 0;
  Layouter::Each(box, [&](Box& child) { left -= base(child) + spacing, shares += child.flexible; });
  if (along == 0 && shares == 0 && left < -1) {
    float texts = 0;
    Layouter::Each(box, [&](Box& child) { texts += isText(child) ? base(child) : 0; });
    if (texts > 0) smaller = std::max(0.f, 1 + left / texts), left = std::min(0.f, left + texts);
  }
  float at = shares > 0 ? 0 : left * (along == 0 ? At(flow.align, axis) : 1 - At(flow.align, axis));
  Layouter::Each(box, [&](Box& child) {
    const float length = std::max(0.f, base(child) + (shares > 0 ? left * child.flexible / shares : 0));
    const float low = (along == 0 ? room.low + at : room.high - at - length) + At(child.position, axis);
    Layouter::Place(child, axis, {low, low + length});
    at += length + spacing;
  });
}
}  // namespace

float Row::PreferredLength(const Box& box, int axis) const { return ContentOfLine(*this, box, 0, axis); }
void Row::Place(const Box& box, int axis) const { PlaceLine(*this, box, 0, axis); }
float Column::PreferredLength(const Box& box, int axis) const { return ContentOfLine(*this, box, 1, axis); }
void Column::Place(const Box& box, int axis) const { PlaceLine(*this, box, 1, axis); }

// ---- grids ----

int Grid::Columns(const Box& box, int count) const {
  if (columns > 0) return columns;
  const float room = Without(On(Layouter::Area(box), 0), padding, 0).Length();
  return cell.x > 0 ? std::max(1, int((room + spacing.x + 0.01f) / (cell.x + spacing.x))) : std::max(1, count);
}

float Grid::RowHeight(const Box& box) const {
  float height = cell.y;
  if (height <= 0) Layouter::Each(box, [&](Box& child) { height = std::max(height, Layouter::Wanted(child, 1)); });
  return height;
}

float Grid::PreferredLength(const Box& box, int axis) const {
  const int count = Layouter::Count(box);
  int cells = columns > 0 ? columns : count;
  float length = cell.x;
  if (axis == 0 && length <= 0)
    Layouter::Each(box, [&](Box& child) { length = std::max(length, Layouter::Wanted(child, 0)); });
  if (axis == 1) {
    const int across = Columns(box, count);
    cells = (count + across - 1) / across;
    length = RowHeight(box);
  }
  return At(padding.min, axis) + At(padding.max, axis) + cells * length + std::max(0, cells - 1) * At(spacing, axis);
}

void Grid::Place(const Box& box, int axis) const {
  const int count = Layouter::Count(box), across = Columns(box, count), rows = (count + across - 1) / across;
  const int cells = axis == 0 ? across : rows;
  const float gaps = std::max(0, cells - 1) * At(spacing, axis);
  const Span room = Without(On(Layouter::Area(box), axis), padding, axis);
  const float length = axis == 1 ? RowHeight(box) : cell.x > 0 ? cell.x : std::max(0.f, (room.Length() - gaps) / cells);
  const float left = room.Length() - cells * length - gaps;
  int index = 0;
  Layouter::Each(box, [&](Box& child) {
    const int place = axis == 0 ? index % across : index / across;
    ++index;
    const float at = place * (length + At(spacing, axis));
    const float low = axis == 0 ? room.low + left * align.x + at : room.high - left * (1 - align.y) - at - length;
    PlaceAcross(child, axis, {low, low + length}, At(align, axis));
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
  // Objects that only group widgets get a Box as well.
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

// Components are only ever added, so their number tells whether the list is up to date.
const Box::Parts& Box::GetParts() const {
  const std::vector<Component*>& all = Owner().Components();
  for (; parts_.components < all.size(); ++parts_.components) {
    Component* component = all[parts_.components];
    if (auto* visual = dynamic_cast<WidgetVisual*>(component))
      parts_.visuals.push_back(visual);
    else if (auto* touch = dynamic_cast<TouchTarget*>(component))
      parts_.touches.push_back(touch);
    else if (auto* figure = dynamic_cast<Visual*>(component))
      parts_.figures.push_back(figure);
    else if (auto* flow = dynamic_cast<Flow*>(component))
      parts_.flow = flow;
    else if (auto* canvas = dynamic_cast<Canvas*>(component))
      parts_.canvas = canvas;
  }
  return parts_;
}

void Box::MarkLayoutDirty() {
  // Whoever arranges this box, or is as large as its content, changes with it.
  Box* highest = this;
  const auto mark = [&](Box& box) {
    box.stale_ = true, box.isPreferredSizeValid_[0] = box.isPreferredSizeValid_[1] = false, highest = &box;
  };
  mark(*this);
  for (Box* parent = Parent(); parent && parent->GetParts().flow && !highest->ignoreLayout; parent = parent->Parent()) {
    mark(*parent);
    if (parent->size.x > 0 && parent->size.y > 0) break;
  }
  for (Box* box = highest->Parent(); box && !box->staleBelow_; box = box->Parent()) box->staleBelow_ = true;
}

void Box::OnShown() { MarkLayoutDirty(); }

// Children are in front of their parent, and later ones in front of earlier ones.
bool Box::IsInFrontOf(const Box& other) const {
  const Canvas *own = GetCanvas(), *others = other.GetCanvas();
  if (own != others) return own && others && own->order >= others->order;
  for (const Object* branch = &other.Owner(); branch; branch = branch->Parent()) {
    const Object* parent = branch->Parent();
    if (&Owner() == branch) return false;
    if (!parent || !Owner().IsBelow(*parent)) continue;
    const Object* mine = &Owner();
    while (mine != parent && mine->Parent() != parent) mine = mine->Parent();
    return mine != parent && mine->Index() > branch->Index();
  }
  return false;
}

void Box::OnHidden() {
  if (!GetParts().touches.empty()) Button::Uncover(*this);
  Box* parent = Owner().Parent()->IsShown() ? Parent() : nullptr;
  if (parent && parent->GetParts().flow) parent->MarkLayoutDirty();
}

void Box::OnChildrenChanged() { MarkLayoutDirty(); }

void Box::SetPosition(Vec2 changed) {
  if (position == changed) return;
  position = changed;
  MarkLayoutDirty();
}

void Box::SetSize(Vec2 changed) {
  if (size == changed) return;
  size = changed;
  MarkLayoutDirty();
}

void Box::SetAnchor(Anchor changed) {
  if (anchor == changed) return;
  anchor = changed;
  MarkLayoutDirty();
}

void Box::SetOffsets(Vec2 lowerLeft, Vec2 upperRight) {
  const Vec2 span = upperRight - lowerLeft;
  margin = {lowerLeft, -upperRight};
  position = {};
  for (int axis = 0; axis < 2; ++axis) {
    if (Layouter::Stretches(*this, axis)) continue;
    At(size, axis) = At(span, axis);
    At(position, axis) = At(lowerLeft, axis) + At(pivot, axis) * At(span, axis);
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
  return Owner().WorldMatrix().Around(area_);
}

Vec2 Box::FromScreen(Vec2 pixel) const {
  LayOut();
  return Owner().WorldMatrix().Inverse().Point(Canvas::FromScreen(pixel));
}

Vec2 Box::ToScreen(Vec2 point) const {
  LayOut();
  return Canvas::ToScreen(Owner().WorldMatrix().Point(point));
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
  if (node.Count() != 2) {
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
