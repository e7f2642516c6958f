/*
 * Draws the canvases, finds the widgets under a finger, and implements images and labels. Enabled
 * canvases that are shown stand in one shared list, sorted by `order`: drawing goes through it
 * forwards, the search for touch targets backwards. For each canvas, WidgetTree first brings the
 * layout up to date and then walks through the boxes recursively. Images and labels work lazily:
 * their setters only discard the cached picture or text layout, and the next drawing or
 * measurement creates it again.
 */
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

void SortCanvases() {
  // The sort is stable, so a newly shown canvas comes on top of those with the same order.
  std::stable_sort(canvases.begin(), canvases.end(), [](Canvas* a, Canvas* b) { return a->order < b->order; });
}
}  // namespace

const std::vector<Canvas*>& Canvas::All() { return canvases; }

void Canvas::OnCreated() { Box::GetOrAdd(Owner()); }

void Canvas::OnShown() {
  if (!IsEnabled()) return;
  canvases.push_back(this);
  SortCanvases();
}

void Canvas::OnHidden() { std::erase(canvases, this); }

void Canvas::OnEnabledChanged() {
  // Removed first, because OnShown would otherwise add a canvas a second time that is already in
  // the list.
  std::erase(canvases, this);
  if (Owner().IsShown()) OnShown();
}

void Canvas::SetOrder(int newValue) {
  order = newValue;
  SortCanvases();
}

// Walks through the visible widgets of a canvas, to draw the widgets or to find the widgets under a finger.
class WidgetTree {
 public:
  static void DrawCanvas(const Canvas& canvas, Painter& painter) {
    const Box* box = Box::Find(canvas.Owner());
    box->LayOutWholeTree();
    float opacity = 1;  // for a canvas inside of another canvas: the opacity of the widgets around it
    for (const Box* parent = box->Parent(); parent; parent = parent->Parent()) opacity *= parent->opacity;
    if (!IsOpacityVisible(opacity)) return;
    painter.SetView(Canvas::View());
    if (opacity < 1) painter.BeginOpacityGroup(opacity);
    Draw(*box, painter);
    if (opacity < 1) painter.EndOpacityGroup();
  }

  static void CollectTouchTargets(const Box& box, Vec2 point, std::vector<TouchTarget*>& found) {
    const Box::WidgetComponents& components = box.GetWidgetComponents();
    if (box.opacity <= 0 || box.Owner().WorldMatrix().Determinant() == 0) return;  // the widget is invisible
    const bool needsPoint = box.clipsChildren || !components.touchTargets.empty();
    // The inverse is computed only when the result matters. It exists, because boxes with a
    // determinant of 0 have already been left out.
    const bool isInside = needsPoint && box.area_.Contains(box.Owner().WorldMatrix().Inverse().TransformPoint(point));
    if (box.clipsChildren && !isInside) return;
    const std::vector<Object*>& children = box.Owner().Children();
    // Children are drawn over their parent and later children over earlier ones, so the reverse
    // order puts the topmost target first.
    for (auto child = children.rbegin(); child != children.rend(); ++child)
      if (const Box* childBox = (*child)->IsShown() ? Box::Find(**child) : nullptr; childBox && !childBox->IsCanvas())
        CollectTouchTargets(*childBox, point, found);
    if (isInside) found.insert(found.end(), components.touchTargets.begin(), components.touchTargets.end());
  }

  // Returns how visible `widget` is at `point`, from 0 (hidden) to 1. Searches `box` and its children in drawing order
  // for images that hide `widget`. Only images after `widget` can hide it, so `hasReachedWidget` tells whether the
  // search has already reached `widget`.
  static float GetUncoveredRatioAt(const Box& box, float opacity, Vec2 point, const Box& widget,
                                   bool& hasReachedWidget) {
    // Stops here, so the widget's own images and children don't count as covering it.
    if (&box == &widget) return hasReachedWidget = true, 1;
    opacity *= box.opacity;
    const Matrix& transform = box.Owner().WorldMatrix();
    if (!IsOpacityVisible(opacity) || transform.Determinant() == 0) return 1;
    const bool isInside = box.area_.Contains(transform.Inverse().TransformPoint(point));
    // If the widget lies within this box, it is cut off at this point as well; if not, the box's
    // children can't cover it there.
    if (box.clipsChildren && !isInside) return widget.Owner().IsSameOrDescendantOf(box.Owner()) ? 0 : 1;
    // An opaque image in a box of opacity 0.5 lets half through; two of these leave 0.25. Labels
    // and other visuals are ignored.
    float visibility = 1;
    for (const WidgetVisual* visual : box.GetWidgetComponents().visuals)
      if (hasReachedWidget && isInside && visual->IsEnabled() && dynamic_cast<const Image*>(visual))
        visibility *= 1 - opacity * float(visual->tint.a) / 255;
    for (const Object* child : box.Owner().Children())
      if (const Box* childBox = child->IsShown() ? Box::Find(*child) : nullptr; childBox && !childBox->IsCanvas())
        visibility *= GetUncoveredRatioAt(*childBox, opacity, point, widget, hasReachedWidget);
    return visibility;
  }

 private:
  static bool IsOpacityVisible(float opacity) { return opacity >= 1 / 512.f; }

  static void Draw(const Box& box, Painter& painter) {
    const Matrix& transform = box.Owner().WorldMatrix();
    const float opacity = box.opacity;
    if (!IsOpacityVisible(opacity) || transform.Determinant() == 0) return;
    if (opacity < 1) painter.BeginOpacityGroup(opacity);
    Matrix view;
    // A pressed widget is drawn lower together with its children. Only the painter's view changes,
    // so the layout and the touch areas stay in place.
    if (box.pressOffset_ != 0) {
      view = painter.View();
      painter.SetView(view * Matrix{1, 0, 0, 1, {0, -box.pressOffset_}});
    }
    for (const WidgetVisual* visual : box.GetWidgetComponents().visuals)
      if (visual->IsEnabled()) visual->Draw(painter, {visual->tint});
    for (const Visual* visual : box.GetWidgetComponents().worldVisuals) DrawWorldVisual(*visual, box, painter);
    if (box.clipsChildren) painter.PushClip(box.area_, transform);
    for (const Object* child : box.Owner().Children()) {
      if (!child->IsShown()) continue;
      // A child without a Box is drawn as a world object with everything below it. A canvas is
      // skipped, because DrawCanvases draws it in its own order.
      const Box* childBox = Box::Find(*child);
      if (!childBox)
        DrawWorldVisuals(*child, box, painter);
      else if (!childBox->IsCanvas())
        Draw(*childBox, painter);
    }
    if (box.clipsChildren) painter.PopClip();
    if (box.pressOffset_ != 0) painter.SetView(view);
    if (opacity < 1) painter.EndOpacityGroup();
  }

  // Draws the Visual components of an object and its children, sorted by `order` and then by depth.
  static void DrawWorldVisuals(const Object& object, const Box& box, Painter& painter) {
    // Reused by later calls to save allocations, so a Visual's Draw must not lead back into this
    // method.
    static std::vector<Visual*> found;
    found.clear();
    CollectVisuals(object, found);
    std::stable_sort(found.begin(), found.end(), [](const Visual* a, const Visual* b) {
      return a->order != b->order ? a->order < b->order : a->Owner().WorldDepth() > b->Owner().WorldDepth();
    });
    for (const Visual* visual : found) DrawWorldVisual(*visual, box, painter);
  }
  static void CollectVisuals(const Object& object, std::vector<Visual*>& found) {
    if (!object.IsShown()) return;
    for (Component* component : object.Components())
      if (auto* visual = dynamic_cast<Visual*>(component)) found.push_back(visual);
    for (const Object* child : object.Children()) CollectVisuals(*child, found);
  }
  static void DrawWorldVisual(const Visual& visual, const Box& box, Painter& painter) {
    if (!visual.IsEnabled()) return;
    constexpr float unit = 100;
    const Matrix view = painter.View(), transform = box.Owner().WorldMatrix();
    // Scales by 100 around the origin of the box: a point goes from the world into the box, is
    // enlarged there and goes back. What lies 2 units to the right of the origin in the box's
    // space appears 200 units to the right.
    painter.SetView(view * transform * Matrix{unit, 0, 0, unit, {}} * transform.Inverse());
    visual.Draw(painter);
    painter.SetView(view);
  }
};

bool Box::IsCenterVisible() const {
  constexpr float minVisibility = 0.25f, fullOpacity = 1;
  const Canvas* ownCanvas = Owner().IsShown() ? GetCanvas() : nullptr;
  const Vec2 center = ownCanvas ? CanvasArea().Center() : Vec2(), upperRightOfScreen = Canvas::Size() / 2;
  const bool isOnScreen = ownCanvas && Rect{-upperRightOfScreen, upperRightOfScreen}.Contains(center);
  if (!isOnScreen) return false;
  float visibility = 1;
  for (const Box* box = this; box; box = box->Parent()) visibility *= box->opacity;
  // Kept across the canvases: once the box has been found, images of later canvases count as
  // covering it too.
  bool hasReachedThisBox = false;
  // Begins at the box's own canvas, since earlier ones lie behind it. Covering images can only
  // lower the visibility, so the search ends once it is too low.
  for (auto canvas = std::ranges::find(canvases, ownCanvas); canvas != canvases.end() && visibility >= minVisibility;
       ++canvas) {
    const Box& root = *Box::Find((*canvas)->Owner());
    root.LayOutWholeTree();
    if ((*canvas)->takesInput)
      visibility *= WidgetTree::GetUncoveredRatioAt(root, fullOpacity, center, *this, hasReachedThisBox);
  }
  return visibility >= minVisibility;
}

void DrawCanvases(World&, Painter& painter) {
  for (const Canvas* canvas : canvases) WidgetTree::DrawCanvas(*canvas, painter);
}

std::vector<TouchTarget*> TouchTarget::FindAllAt(Vec2 pixel) {
  std::vector<TouchTarget*> found;
  const Vec2 point = Canvas::FromScreen(pixel);
  for (auto canvas = canvases.rbegin(); canvas != canvases.rend(); ++canvas) {
    if (!(*canvas)->takesInput) continue;
    const Box& box = *Box::Find((*canvas)->Owner());
    box.LayOutWholeTree();
    WidgetTree::CollectTouchTargets(box, point, found);
  }
  return found;
}

// ---- images ----

void WidgetVisual::MarkContentDirty() const {
  Box* box = Box::Find(Owner());
  // A box with a fixed width and height keeps its size whatever it shows, so it needs no new
  // layout.
  if (box && (box->size.x <= 0 || box->size.y <= 0)) box->MarkLayoutDirty();
}

const Picture& Image::GetShownPicture() const {
  // Loaded at first use; the setters only reset the pointer. An overriding picture takes
  // precedence until its name is set to an empty one.
  if (!loadedPicture_) loadedPicture_ = &Picture::Load(overridingPicture_.empty() ? picture : overridingPicture_);
  return *loadedPicture_;
}

void Image::SetPicture(std::string_view name) {
  if (picture == name) return;
  picture = name;
  loadedPicture_ = nullptr;
  MarkContentDirty();
}

void Image::OverridePicture(std::string_view name) {
  if (overridingPicture_ == name) return;
  overridingPicture_ = name;
  loadedPicture_ = nullptr;
}

Vec2 Image::PreferredSize(float width) const {
  if (picture.empty()) return {};
  const Vec2 size = GetShownPicture().Size();
  // With a width of 300, a picture of 200 by 100 gives 300 by 150.
  return keepsAspectRatio && width > 0 && size.x > 0 ? Vec2{width, size.y * width / size.x} : size;
}

void Image::Draw(Painter& painter, const PaintStyle& baseStyle) const {
  if (picture.empty() && overridingPicture_.empty()) return;
  PaintStyle style = baseStyle;
  style.flash = flash;
  const Picture& shown = GetShownPicture();
  const Matrix& transform = Owner().WorldMatrix();
  Rect area = GetBox().Area();
  if (!overridingPicture_.empty()) {  // The overriding picture shows a pressed button, which already looks lower.
    // WidgetTree has moved the view down by pressOffset_; this moves the picture up again by the
    // same amount.
    area.min.y += GetBox().pressOffset_;
    area.max.y += GetBox().pressOffset_;
  }
  if (const Vec2 pictureSize = shown.Size(), availableSize = area.Size();
      (keepsAspectRatio || coversBox) && pictureSize.x > 0 && pictureSize.y > 0) {
    const Vec2 scales{availableSize.x / pictureSize.x, availableSize.y / pictureSize.y};
    // For a picture of 100 by 100 in an area of 300 by 200, the scales are 3 and 2: it is shown
    // 200 large, or 300 large if it must cover the box. In the second case the difference below is
    // negative, and `align` decides how much sticks out on which side.
    const Vec2 size = pictureSize * (coversBox ? std::max(scales.x, scales.y) : std::min(scales.x, scales.y));
    area.min += (availableSize - size).Times(align);
    area.max = area.min + size;
  }
  const float filledRatio = std::clamp(fillRatio, 0.f, 1.f);
  if (fill == FillDirection::None || filledRatio >= 1) return painter.DrawStretched(shown, area, transform, style);
  if (filledRatio <= 0) return;

  if (fill != FillDirection::Around) {
    Rect part = area;
    const Vec2 size = area.Size();
    if (fill == FillDirection::Right) part.max.x = area.min.x + size.x * filledRatio;
    if (fill == FillDirection::Left) part.min.x = area.max.x - size.x * filledRatio;
    if (fill == FillDirection::Up) part.max.y = area.min.y + size.y * filledRatio;
    if (fill == FillDirection::Down) part.min.y = area.max.y - size.y * filledRatio;
    painter.PushClip(part, transform);  // cuts the picture off, instead of squeezing it into `part`
    painter.DrawStretched(shown, area, transform, style);
    painter.PopClip();
    return;
  }

  // Divides the visible part of the picture into triangles that meet at the picture's centre. Their angle at the centre
  // is at most 45 degrees, because larger triangles would cut off the corners of the picture.
  if (shown.Size().x <= 0 || shown.Size().y <= 0) return;
  const Vec2 stretch{area.Size().x / shown.Size().x, area.Size().y / shown.Size().y};
  const Vec2 pivot = area.min + area.Size().Times(shown.Pivot());
  const Matrix stretched = transform * Matrix{stretch.x, 0, 0, stretch.y, pivot};
  const auto pointOnEdge = [](float rotation) {  // a point on the edge of the picture, relative to its size
    const float angle = rotation * 2 * pi;
    // Rotation 0 points up and grows clockwise. The division pushes the point from the circle out
    // to the square: an eighth of a turn gives the corner (1, 1).
    const Vec2 direction{std::sin(angle), std::cos(angle)};
    return Vec2{0.5f, 0.5f} + direction * (0.5f / std::max(std::abs(direction.x), std::abs(direction.y)));
  };
  // With filledRatio 0.3, three triangles are drawn, and the last ends at 0.3 instead of 0.375.
  for (int eighth = 0; eighth < 8 && filledRatio * 8 > eighth; ++eighth) {
    const Vec2 corners[] = {
        {0.5f, 0.5f}, pointOnEdge(eighth / 8.f), pointOnEdge(std::min(filledRatio, (eighth + 1) / 8.f))};
    painter.DrawPicturePart(shown, corners, stretched, style);
  }
}

// ---- labels ----

std::function<std::string(std::string_view)> Label::translate;
Signal<> Label::languageChanged;

void Label::OnCreated() {
  WidgetVisual::OnCreated();
  if (!translationKey.empty()) SetTranslationKey(translationKey);
}

void Label::OnTextChanged() {
  // This differs from the size of a real area, so the next UpdateTextLayout can't take the old
  // layout for current.
  lastAvailableSize_ = {-1, -1};
  MarkContentDirty();
}

void Label::SetText(std::string_view newText) {
  // A text that is set directly must not be replaced by the old key's translation when the
  // language changes.
  translationKey.clear();
  if (text == newText) return;
  text = newText;
  OnTextChanged();
}

void Label::SetTranslationKey(std::string_view newKey) {
  // newKey may point into translationKey itself, as in the listener below, and SetText clears that
  // string. For the same reason the key is stored only after SetText.
  std::string keyCopy(newKey);
  SetText(translate ? translate(keyCopy) : keyCopy);
  translationKey = std::move(keyCopy);
  // One listener is enough, because it reads the current key.
  if (std::exchange(isListeningToLanguage_, true)) return;
  Listen(languageChanged, [this] {
    if (!translationKey.empty()) SetTranslationKey(translationKey);
  });
}

void Label::SetStyle(const TextStyle& newValue) {
  style = newValue;
  OnTextChanged();
}

void Label::SetMultiplierOfNumbersInText(float multiplier) {
  // `text` keeps its own numbers; they are multiplied only for the layout.
  if (multiplierOfNumbersInText_ == multiplier) return;
  multiplierOfNumbersInText_ = multiplier;
  lastAvailableSize_ = {-1, -1};  // forces a new layout of the text
}

Vec2 Label::PreferredSize(float width) const {
  if (text.empty()) return {};
  const Vec2 paddingSize = padding.min + padding.max;
  constexpr float unlimited = 0;
  // The width left for the text is at least 1, because 0 would mean unlimited. If no width is
  // given, maxWidth limits the lines.
  const float availableWidth = !wrap ? unlimited : width > 0 ? std::max(1.f, width - paddingSize.x) : maxWidth;
  const Vec2 size = LayOutText(text, style, availableWidth).size;
  // The size is rounded up. Otherwise the text could need more lines when it is laid out in a box of this size.
  return {std::ceil(size.x + 0.5f) + paddingSize.x, std::ceil(size.y) + paddingSize.y};
}

Rect Label::AvailableArea() const {
  const Rect& area = GetBox().Area();
  return {area.min + padding.min, area.max - padding.max};
}

namespace {
// Multiplies all numbers in a text, but not those in tags. With 0.5, "4,080 G" becomes "2,040 G".
std::string MultiplyNumbers(std::string_view text, float factor) {
  std::string result;
  const auto isDigit = [&](size_t index) { return index < text.size() && text[index] >= '0' && text[index] <= '9'; };
  for (size_t i = 0, end = 0; i < text.size(); i = end) {
    if (!isDigit(i)) {
      // Copies a whole tag unchanged. If its closing bracket is missing, the rest of the text
      // counts as the tag.
      end = text[i] == '<' ? std::min(text.find('>', i), text.size() - 1) + 1 : i + 1;
      result += text.substr(i, end - i);
      continue;
    }
    while (isDigit(end) || (isDigit(end + 1) && (text[end] == ',' || text[end] == '.'))) ++end;
    // A comma or point belongs to the number only if a digit follows, so the full stop in "5."
    // stays outside.
    std::string number(text.substr(i, end - i));
    const bool hasCommas = std::erase(number, ',') > 0;
    const size_t pointIndex = number.find('.'),
                 decimalCount = pointIndex == number.npos ? 0 : number.size() - pointIndex - 1;
    // Keeps the number of decimals: "1.50" times 0.5 gives "0.75". The commas had to be removed
    // before, because strtod would stop at them.
    number = fmt::format("{:.{}f}", std::strtod(number.c_str(), nullptr) * double(factor), decimalCount);
    // Goes to the left in steps of three: "1234567" gets its commas at index 4 and then at 1.
    // Numbers written without commas stay without them.
    if (hasCommas)
      for (size_t index = std::min(number.find('.'), number.size()); index > 3;) number.insert(index -= 3, ",");
    result += number;
  }
  return result;
}
}  // namespace

// Updates the layout of the text if the box has changed. Makes the text smaller if it doesn't fit.
void Label::UpdateTextLayout() const {
  const Vec2 availableSize = AvailableArea().Size();
  if (availableSize == lastAvailableSize_) return;
  lastAvailableSize_ = availableSize;
  const std::string multipliedText =
      multiplierOfNumbersInText_ == 1 ? "" : MultiplyNumbers(text, multiplierOfNumbersInText_);
  const std::string_view shownText = multiplierOfNumbersInText_ == 1 ? text : multipliedText;
  bool mayBreakWords = false;
  // Leaves the tried scale and layout in place even if they don't fit, so the last call decides
  // what is shown. The layout works in unscaled units: a width of 300 at scale 0.5 leaves room for
  // 600.
  const auto tryScale = [&](float scale) {
    textScale_ = scale;
    layout_ = LayOutText(shownText, style, wrap ? std::max(1.f, availableSize.x / scale) : 0);
    // The gap below the last line may be outside of the box.
    const float height = layout_.size.y - style.size * (style.lineSpacing - 1);
    return layout_.size.x * scale <= availableSize.x + 1 && height * scale <= availableSize.y + 1 &&
           (mayBreakWords || !layout_.hasBrokenWord);
  };
  if (tryScale(1) || !canShrink || availableSize.x <= 0 || availableSize.y <= 0) return;
  constexpr float minScaleWithoutBrokenWords = 0.8f;  // if the letters had to be smaller, words are broken instead
  // This trial still forbids broken words. If it fails, they are allowed, and the full size gets a
  // second chance.
  mayBreakWords = !tryScale(minScaleWithoutBrokenWords);
  if (mayBreakWords && tryScale(1)) return;
  // Six halvings narrow the range from 0.7 to about 0.011. The lower end, 0.3, is used even if the
  // text is still too large then.
  float fittingScale = 0.3f, tooLargeScale = 1;
  for (int i = 0; i < 6; ++i) {
    const float scale = (fittingScale + tooLargeScale) / 2;
    (tryScale(scale) ? fittingScale : tooLargeScale) = scale;
  }
  // The last trial may have been too large, so the best scale is laid out again.
  tryScale(fittingScale);
}

Rect Label::GetTextArea(size_t begin, size_t end) const {
  UpdateTextLayout();
  const Rect area = AvailableArea();
  // The layout ignores spaces at the end of a text. So a "|" is added behind the spaces, and its width is subtracted.
  const auto getWidthBefore = [&](size_t length) {
    const std::string textBefore = text.substr(0, length);
    return (LayOutText(textBefore + "|", style).size.x - LayOutText("|", style).size.x) * textScale_;
  };
  const float freeWidth = area.Size().x - layout_.size.x * textScale_;
  const float alignment = style.align == TextAlign::Left ? 0 : style.align == TextAlign::Right ? 1 : 0.5f;
  const float start = area.min.x + freeWidth * alignment;
  const float height = style.size * textScale_, bottom = area.min.y + (area.Size().y - height) * verticalAlignment;
  return {{start + getWidthBefore(begin), bottom}, {start + getWidthBefore(end), bottom + height}};
}

const TextLayout& Label::Layout() const {
  UpdateTextLayout();
  return layout_;
}

void Label::Draw(Painter& painter, const PaintStyle& paintStyle) const {
  if (text.empty()) return;
  UpdateTextLayout();
  const Rect area = AvailableArea();
  const float textHeight = layout_.size.y * textScale_;
  // The text is placed by its upper edge: in an area 100 high, text 40 high has this edge 100
  // units above the area's bottom with verticalAlignment 1, and 40 units above it with 0.
  const float top = area.min.y + (area.Size().y - textHeight) * verticalAlignment + textHeight;
  const Matrix transform = Owner().WorldMatrix() * Matrix{textScale_, 0, 0, textScale_, {area.min.x, top}};
  // The matrix already scales the text, so the width is given in unscaled units.
  painter.DrawText(layout_, style, transform, area.Size().x / textScale_, paintStyle);
}
