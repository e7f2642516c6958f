#include "engine/view/widgets/widget.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/view/visual.h"
#include "engine/world/world.h"

COMPONENT(Canvas)
COMPONENT(Image)
COMPONENT(Label)

// ---- canvases ----

namespace {
std::vector<Canvas*> canvases;

void Sort() {
  std::stable_sort(canvases.begin(), canvases.end(), [](Canvas* a, Canvas* b) { return a->order < b->order; });
}
}  // namespace

const std::vector<Canvas*>& Canvas::All() { return canvases; }

void Canvas::OnCreated() { Box::GetOrAdd(Owner()); }

void Canvas::OnShown() {
  if (!IsEnabled()) return;
  canvases.push_back(this);
  Sort();
}

void Canvas::OnHidden() { std::erase(canvases, this); }

void Canvas::OnEnabledChanged() {
  std::erase(canvases, this);
  if (Owner().IsShown()) OnShown();
}

void Canvas::SetOrder(int changed) {
  order = changed;
  Sort();
}

// Goes through what is shown in a canvas: to draw it, and to find what lies under a finger.
class WidgetWalk {
 public:
  static void DrawCanvas(const Canvas& canvas, Painter& painter) {
    const Box* box = Box::Find(canvas.Owner());
    box->LayOut();
    float fade = 1;  // of what a canvas inside of another one stands in
    for (const Box* parent = box->Parent(); parent; parent = parent->Parent()) fade *= parent->fade;
    if (!IsSeen(fade)) return;
    painter.SetView(Canvas::View());
    if (fade < 1) painter.BeginFade(fade);
    Draw(*box, painter);
    if (fade < 1) painter.EndFade();
  }

  static void Collect(const Box& box, Vec2 point, std::vector<TouchTarget*>& found) {
    const Box::Parts& parts = box.GetParts();
    if (box.fade <= 0 || box.Owner().WorldMatrix().Determinant() == 0) return;  // it can't be seen
    const bool matters = box.clips || !parts.touches.empty();
    const bool isInside = matters && box.area_.Contains(box.Owner().WorldMatrix().Inverse().Point(point));
    if (box.clips && !isInside) return;
    const std::vector<Object*>& children = box.Owner().Children();
    for (auto child = children.rbegin(); child != children.rend(); ++child)
      if (const Box* inner = (*child)->IsShown() ? Box::Find(**child) : nullptr; inner && !inner->IsCanvas())
        Collect(*inner, point, found);
    if (isInside) found.insert(found.end(), parts.touches.begin(), parts.touches.end());
  }

  // How much light is left of what `behind` shows at a point, after all that is drawn later in this tree. `isPast`
  // tells whether that one was drawn by now.
  static float LightThrough(const Box& box, float fade, Vec2 point, const Box& behind, bool& isPast) {
    if (&box == &behind) return isPast = true, 1;
    fade *= box.fade;
    const Matrix& place = box.Owner().WorldMatrix();
    if (!IsSeen(fade) || place.Determinant() == 0) return 1;
    const bool isInside = box.area_.Contains(place.Inverse().Point(point));
    if (box.clips && !isInside) return behind.Owner().IsBelow(box.Owner()) ? 0 : 1;
    float light = 1;
    for (const WidgetVisual* visual : box.GetParts().visuals)
      if (isPast && isInside && visual->IsEnabled() && dynamic_cast<const Image*>(visual))
        light *= 1 - fade * float(visual->tint.a) / 255;
    for (const Object* child : box.Owner().Children())
      if (const Box* inner = child->IsShown() ? Box::Find(*child) : nullptr; inner && !inner->IsCanvas())
        light *= LightThrough(*inner, fade, point, behind, isPast);
    return light;
  }

 private:
  static bool IsSeen(float fade) { return fade >= 1 / 512.f; }

  static void Draw(const Box& box, Painter& painter) {
    const Matrix& place = box.Owner().WorldMatrix();
    const float fade = box.fade;
    if (!IsSeen(fade) || place.Determinant() == 0) return;
    if (fade < 1) painter.BeginFade(fade);
    Matrix view;
    if (box.sunk_ != 0) {
      view = painter.View();
      painter.SetView(view * Matrix{1, 0, 0, 1, {0, -box.sunk_}});
    }
    for (const WidgetVisual* visual : box.GetParts().visuals)
      if (visual->IsEnabled()) visual->Draw(painter, {visual->tint});
    for (const Visual* figure : box.GetParts().figures) DrawFigure(*figure, box, painter);
    if (box.clips) painter.PushClip(box.area_, place);
    for (const Object* child : box.Owner().Children()) {
      if (!child->IsShown()) continue;
      const Box* inner = Box::Find(*child);
      if (!inner)
        DrawFigures(*child, box, painter);
      else if (!inner->IsCanvas())
        Draw(*inner, painter);
    }
    if (box.clips) painter.PopClip();
    if (box.sunk_ != 0) painter.SetView(view);
    if (fade < 1) painter.EndFade();
  }

  // A piece of the world in a widget: what belongs together is drawn by order and depth, as a camera does.
  static void DrawFigures(const Object& object, const Box& box, Painter& painter) {
    static std::vector<Visual*> found;
    found.clear();
    Find(object, found);
    std::stable_sort(found.begin(), found.end(), [](const Visual* a, const Visual* b) {
      return a->order != b->order ? a->order < b->order : a->Owner().WorldDepth() > b->Owner().WorldDepth();
    });
    for (const Visual* figure : found) DrawFigure(*figure, box, painter);
  }
  static void Find(const Object& object, std::vector<Visual*>& found) {
    if (!object.IsShown()) return;
    for (Component* component : object.Components())
      if (auto* figure = dynamic_cast<Visual*>(component)) found.push_back(figure);
    for (const Object* child : object.Children()) Find(*child, found);
  }
  static void DrawFigure(const Visual& figure, const Box& box, Painter& painter) {
    if (!figure.IsEnabled()) return;
    constexpr float unit = 100;
    const Matrix view = painter.View(), place = box.Owner().WorldMatrix();
    painter.SetView(view * place * Matrix{unit, 0, 0, unit, {}} * place.Inverse());
    figure.Draw(painter);
    painter.SetView(view);
  }
};

bool Box::IsVisible() const {
  constexpr float enough = 0.25f;
  const Canvas* own = Owner().IsShown() ? GetCanvas() : nullptr;
  const Vec2 middle = own ? CanvasArea().Center() : Vec2(), corner = Canvas::Size() / 2;
  if (!own || !Rect{-corner, corner}.Contains(middle)) return false;
  float light = 1;
  for (const Box* box = this; box; box = box->Parent()) light *= box->fade;
  bool isPast = false;
  for (auto canvas = std::ranges::find(canvases, own); canvas != canvases.end() && light >= enough; ++canvas) {
    const Box& root = *Box::Find((*canvas)->Owner());
    root.LayOut();
    if ((*canvas)->takesInput) light *= WidgetWalk::LightThrough(root, 1, middle, *this, isPast);
  }
  return light >= enough;
}

void DrawCanvases(World&, Painter& painter) {
  for (const Canvas* canvas : canvases) WidgetWalk::DrawCanvas(*canvas, painter);
}

std::vector<TouchTarget*> TouchTarget::AllAt(Vec2 pixel) {
  std::vector<TouchTarget*> found;
  const Vec2 point = Canvas::FromScreen(pixel);
  for (auto canvas = canvases.rbegin(); canvas != canvases.rend(); ++canvas) {
    if (!(*canvas)->takesInput) continue;
    const Box& box = *Box::Find((*canvas)->Owner());
    box.Area();  // laid out
    WidgetWalk::Collect(box, point, found);
  }
  return found;
}

// ---- images ----

void WidgetVisual::ContentChanged() const {
  Box* box = Box::Find(Owner());
  if (box && (box->size.x <= 0 || box->size.y <= 0)) box->MarkLayoutDirty();
}

const Picture& Image::Current() const {
  if (!loaded_) loaded_ = &Picture::Load(replacement_.empty() ? picture : replacement_);
  return *loaded_;
}

void Image::SetPicture(std::string_view name) {
  if (picture == name) return;
  picture = name;
  loaded_ = nullptr;
  ContentChanged();
}

void Image::Replace(std::string_view name) {
  if (replacement_ == name) return;
  replacement_ = name;
  loaded_ = nullptr;
}

Vec2 Image::PreferredSize(float width) const {
  if (picture.empty()) return {};
  const Vec2 size = Current().Size();
  return keepShape && width > 0 && size.x > 0 ? Vec2{width, size.y * width / size.x} : size;
}

void Image::Draw(Painter& painter, const PaintStyle& given) const {
  if (picture.empty() && replacement_.empty()) return;
  PaintStyle style = given;
  style.flash = flash;
  const Picture& shown = Current();
  const Matrix& place = Owner().WorldMatrix();
  Rect area = GetBox().Area();
  if (!replacement_.empty()) {  // a pressed button's picture is drawn lower already
    area.min.y += GetBox().sunk_;
    area.max.y += GetBox().sunk_;
  }
  if (const Vec2 own = shown.Size(), room = area.Size(); (keepShape || covers) && own.x > 0 && own.y > 0) {
    const Vec2 fits{room.x / own.x, room.y / own.y};
    const Vec2 size = own * (covers ? std::max(fits.x, fits.y) : std::min(fits.x, fits.y));
    area.min += (room - size).Times(align);
    area.max = area.min + size;
  }
  const float share = std::clamp(amount, 0.f, 1.f);
  if (fill == FillDirection::None || share >= 1) return painter.DrawStretched(shown, area, place, style);
  if (share <= 0) return;

  if (fill != FillDirection::Around) {
    Rect part = area;
    const Vec2 size = area.Size();
    if (fill == FillDirection::Right) part.max.x = area.min.x + size.x * share;
    if (fill == FillDirection::Left) part.min.x = area.max.x - size.x * share;
    if (fill == FillDirection::Up) part.max.y = area.min.y + size.y * share;
    if (fill == FillDirection::Down) part.min.y = area.max.y - size.y * share;
    painter.PushClip(part, place);  // what is seen of a nine-slice keeps its round end
    painter.DrawStretched(shown, area, place, style);
    painter.PopClip();
    return;
  }

  // Clockwise from the top, as a triangle from the middle for each eighth, which never passes a corner.
  if (shown.Size().x <= 0 || shown.Size().y <= 0) return;
  const Vec2 stretch{area.Size().x / shown.Size().x, area.Size().y / shown.Size().y};
  const Vec2 pivot = area.min + area.Size().Times(shown.Pivot());
  const Matrix stretched = place * Matrix{stretch.x, 0, 0, stretch.y, pivot};
  const auto edge = [](float turn) {  // a point of the square's edge, in shares
    const float angle = turn * 2 * pi;
    const Vec2 direction{std::sin(angle), std::cos(angle)};
    return Vec2{0.5f, 0.5f} + direction * (0.5f / std::max(std::abs(direction.x), std::abs(direction.y)));
  };
  for (int eighth = 0; eighth < 8 && share * 8 > eighth; ++eighth) {
    const Vec2 corners[] = {{0.5f, 0.5f}, edge(eighth / 8.f), edge(std::min(share, (eighth + 1) / 8.f))};
    painter.DrawPart(shown, corners, stretched, style);
  }
}

// ---- labels ----

std::function<std::string(std::string_view)> Label::translate;
Signal<> Label::languageChanged;

void Label::OnCreated() {
  WidgetVisual::OnCreated();
  if (!key.empty()) SetKey(key);
}

void Label::TextChanged() {
  fitFor_ = {-1, -1};
  ContentChanged();
}

void Label::SetText(std::string_view changed) {
  key.clear();
  if (text == changed) return;
  text = changed;
  TextChanged();
}

void Label::SetKey(std::string_view changed) {
  std::string name(changed);
  SetText(translate ? translate(name) : name);
  key = std::move(name);
  if (std::exchange(followsLanguage_, true)) return;
  Listen(languageChanged, [this] {
    if (!key.empty()) SetKey(key);
  });
}

void Label::SetStyle(const TextStyle& changed) {
  style = changed;
  TextChanged();
}

void Label::Count(float share) {
  if (counted_ == share) return;
  counted_ = share;
  fitFor_ = {-1, -1};  // the room stays that of the whole text
}

Vec2 Label::PreferredSize(float width) const {
  if (text.empty()) return {};
  const Vec2 around = padding.min + padding.max;
  const float room = !wrap ? 0 : width > 0 ? std::max(1.f, width - around.x) : maxWidth;
  const Vec2 size = LayOutText(text, style, room).size;
  return {std::ceil(size.x + 0.5f) + around.x, std::ceil(size.y) + around.y};  // enough for the same lines again
}

Rect Label::AvailableArea() const {
  const Rect& area = GetBox().Area();
  return {area.min + padding.min, area.max - padding.max};
}

namespace {
// Every number outside of marks times the share, with as many decimals and with its commas: "1,040 G" is "520 G".
std::string CountNumbers(std::string_view text, float share) {
  std::string counted;
  const auto isDigit = [&](size_t at) { return at < text.size() && text[at] >= '0' && text[at] <= '9'; };
  for (size_t i = 0, end = 0; i < text.size(); i = end) {
    if (!isDigit(i)) {
      end = text[i] == '<' ? std::min(text.find('>', i), text.size() - 1) + 1 : i + 1;
      counted += text.substr(i, end - i);
      continue;
    }
    while (isDigit(end) || (isDigit(end + 1) && (text[end] == ',' || text[end] == '.'))) ++end;
    std::string number(text.substr(i, end - i));
    const bool hasCommas = std::erase(number, ',') > 0;
    const size_t point = number.find('.'), decimals = point == number.npos ? 0 : number.size() - point - 1;
    number = fmt::format("{:.{}f}", std::strtod(number.c_str(), nullptr) * double(share), decimals);
    if (hasCommas)
      for (size_t at = std::min(number.find('.'), number.size()); at > 3;) number.insert(at -= 3, ",");
    counted += number;
  }
  return counted;
}
}  // namespace

// Sets the text for the room that the box gives, smaller if that is not enough.
void Label::Fit() const {
  const Vec2 room = AvailableArea().Size();
  if (room == fitFor_) return;
  fitFor_ = room;
  const std::string counted = counted_ == 1 ? "" : CountNumbers(text, counted_);
  const std::string_view shown = counted_ == 1 ? text : counted;
  bool mayBreakWords = false;
  const auto set = [&](float scale) {
    shrunk_ = scale;
    layout_ = LayOutText(shown, style, wrap ? std::max(1.f, room.x / scale) : 0);
    const float height =
        layout_.size.y - style.size * (style.lineSpacing - 1);  // the gap below the last line may stick out
    return layout_.size.x * scale <= room.x + 1 && height * scale <= room.y + 1 &&
           (mayBreakWords || !layout_.breaksWord);
  };
  if (set(1) || !shrink || room.x <= 0 || room.y <= 0) return;
  mayBreakWords = !set(0.8f);  // rather than in tiny letters
  if (mayBreakWords && set(1)) return;
  float fits = 0.3f, tooLarge = 1;
  for (int i = 0; i < 6; ++i) {
    const float middle = (fits + tooLarge) / 2;
    (set(middle) ? fits : tooLarge) = middle;
  }
  set(fits);
}

Rect Label::Span(size_t begin, size_t end) const {
  Fit();
  const Rect room = AvailableArea();
  // A mark behind it makes blanks at its end count.
  const auto width = [&](size_t length) {
    const std::string part = text.substr(0, length);
    return (LayOutText(part + "|", style).size.x - LayOutText("|", style).size.x) * shrunk_;
  };
  const float left = room.Size().x - layout_.size.x * shrunk_;
  const float start = room.min.x + left * (style.align == TextAlign::Left    ? 0
                                           : style.align == TextAlign::Right ? 1
                                                                             : 0.5f);
  const float height = style.size * shrunk_, low = room.min.y + (room.Size().y - height) * vertical;
  return {{start + width(begin), low}, {start + width(end), low + height}};
}

const TextLayout& Label::Layout() const {
  Fit();
  return layout_;
}

void Label::Draw(Painter& painter, const PaintStyle& style) const {
  if (text.empty()) return;
  Fit();
  const Rect room = AvailableArea();
  const float top = room.min.y + (room.Size().y - layout_.size.y * shrunk_) * vertical + layout_.size.y * shrunk_;
  const Matrix place = Owner().WorldMatrix() * Matrix{shrunk_, 0, 0, shrunk_, {room.min.x, top}};
  painter.DrawText(layout_, this->style, place, room.Size().x / shrunk_, style);
}
