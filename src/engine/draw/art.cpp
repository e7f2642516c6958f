#include "engine/draw/art.h"

#include <fmt/format.h>

#include <cstdlib>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/draw/art_path.h"
#include "engine/draw/picture.h"
#include "engine/files/assets.h"

namespace {
struct LayerKeys {
  std::string name;
  std::string on;             // the layer it moves with
  std::optional<Vec2> pivot;  // else where its first slot begins
  bool hidden = false;        // until a clip shows it
  bool held = false;          // no part of a portrait
  FIELDS(name, on, pivot, hidden, held)
};
struct SlotKeys {
  std::string name, layer;
  Vec2 at;
  FIELDS(name, layer, at)
};

// The keys of a recipe that have a meaning of their own. All others are slots of a figure, or colours.
struct Keys {
  std::string use;
  // how it is placed inside another one
  Vec2 at;
  float scale = 1, rotate = 0;
  bool mirror = false, both = false;
  Vec2 repeat{1, 1}, step;
  float stagger = 0, jitter = 0;
  std::string layer;
  float outline = 0;  // 0: as around it
  // as a picture of its own
  Vec2 size;
  std::optional<Rect> area;
  bool fits = false;  // shrinks to stay inside its area
  Rect border;
  // as a figure
  std::vector<LayerKeys> layers;
  std::vector<SlotKeys> slots;
  std::map<std::string, Vec2> anchors;
  std::optional<Rect> portrait;
  std::string rim;  // the colour of the light around it; "" for none
  float rimWidth = 6;
  FIELDS(use, at, scale, rotate, mirror, both, repeat, step, stagger, jitter, layer, outline, size, area, fits, border,
         layers, slots, anchors, portrait, rim, rimWidth)
};

using Members = std::map<std::string_view, const DataNode*>;

// Layouts write "figure/knight", the game's lists of names "Knight": both mean the same picture.
struct AnyCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const {
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [](uint8_t x, uint8_t y) { return std::tolower(x) < std::tolower(y); });
  }
};

// All recipes, read at the first look at any. A file's folder is part of their names, its own name is not.
class Store {
 public:
  static Store& Get() {
    static Store store;
    return store;
  }
  Store() {
    for (const std::string& name : AssetNames("art")) {
      const size_t slash = name.find('/');
      Add(DataFile::Load(AssetPath("art/" + name + ".json")), slash == std::string::npos ? "" : name.substr(0, slash));
    }
  }

  const DataNode* Find(std::string_view name) const {
    const auto found = recipes_.find(name);
    return found == recipes_.end() ? nullptr : found->second;
  }
  const std::map<std::string, const DataNode*, AnyCase>& All() const { return recipes_; }
  const DataNode* Color(std::string_view name) const {
    const auto found = colors_.find(name);
    return found == colors_.end() ? nullptr : found->second;
  }

  void Add(std::unique_ptr<DataFile> file, const std::string& folder) {
    if (!file || !file->Root()) return;
    for (const DataNode& entry : *file->Root()) {
      if (folder.empty())
        colors_[entry.key] = &entry;
      else if (!recipes_.emplace(fmt::format("{}/{}", folder, entry.key), &entry).second)
        entry.ReportError(fmt::format("there are two pictures named \"{}/{}\"", folder, entry.key));
    }
    files_.push_back(std::move(file));
  }

  std::unordered_map<std::string, std::string> firstNames;                // of each picture that a figure has
  std::map<std::string, const std::string*, std::less<>> clipsOfFigures;  // those that were asked for

 private:
  std::vector<std::unique_ptr<DataFile>> files_;
  std::map<std::string, const DataNode*, AnyCase> recipes_;
  std::map<std::string_view, const DataNode*> colors_;
};

struct Paint {
  ArtPath path;
  std::string fill, stroke;  // as SVG writes them; "" for none
  float width = 0;
  std::string emoji;  // instead of a path, whose place holds the glyph; it is `width` that its outline has
  Matrix glyph;       // where a square of side 1 around (0, 0) lies then

  void Place(const Matrix& matrix) {  // lines grow with it
    path.Place(matrix);
    glyph = matrix * glyph;
    width *= std::sqrt(std::abs(matrix.Determinant()));
  }
};

struct Layer {
  LayerKeys keys;
  Vec2 pivot;
  std::vector<Paint> paints;
  std::optional<Paint> outline;  // of the last shape: drawn when all that lies on it is done
};

std::string_view FolderOf(std::string_view name, std::string_view otherwise = {}) {
  const size_t slash = name.find('/');
  return slash == std::string_view::npos ? otherwise : name.substr(0, slash + 1);
}

// Turns a recipe into paints.
class Composer {
 public:
  explicit Composer(std::string_view name) {
    if (const DataNode* node = Store::Get().Find(name)) Compose(*node, FolderOf(name), Context().outline);
  }
  // A recipe that is part of another one.
  Composer(const DataNode& node, std::string_view folder, float outline) { Compose(node, folder, outline); }

  bool Found() const { return found_; }
  const std::vector<Layer>& Layers() const { return layers_; }
  Keys keys;

 private:
  struct Context {
    Matrix place;
    std::map<std::string_view, const DataNode*> colors;
    float outline = 5;
    int layer = 0;
    int depth = 0;
  };

  void Compose(const DataNode& node, std::string_view folder, float outline) {
    found_ = true;
    Members members;
    Collect(node, folder, members);
    ReadKeys(members, keys);
    Context context;
    context.outline = keys.outline > 0 ? keys.outline : outline;
    for (const auto& [key, member] : members)
      if (member->IsText() && !IsSlot(key)) context.colors[key] = member;
    for (const LayerKeys& layer : keys.layers) layers_.push_back({.keys = layer});
    if (layers_.empty()) layers_.emplace_back();
    FindAnchors(members);
    PlacePivots();

    if (const auto shapes = members.find("shapes"); shapes != members.end()) List(*shapes->second, context);
    for (const SlotKeys& slot : keys.slots) {
      const auto member = members.find(slot.name);
      if (member == members.end()) continue;
      Context inSlot = context;
      inSlot.layer = LayerIndex(slot.layer, *member->second);
      inSlot.place.shift = SlotPlace(slot);
      Entry(*member->second, inSlot);
    }
    for (Layer& layer : layers_) FlushOutline(layer);
    if (!keys.rim.empty()) AddRim(ColorOf(keys.rim, context, node), Ink(context, node));

    // A colour that nothing asks for is a slip of the pen; inherited ones may wait for a part.
    if (node.IsMap())
      for (const DataNode& member : node)
        if (!IsKey(member.key) && !IsSlot(member.key) && !used_.contains(member.key))
          member.ReportError(fmt::format("no part has \"{}\"", member.key));
  }

  static bool IsKey(std::string_view key) {
    if (key == "shapes") return true;
    for (const DataType::Field& field : DataTypeOf<Keys>().fields)
      if (field.name == key) return true;
    return false;
  }
  bool IsSlot(std::string_view key) const {
    for (const SlotKeys& slot : keys.slots)
      if (slot.name == key) return true;
    return false;
  }

  static void ReadKeys(const Members& members, Keys& keys) {
    for (const DataType::Field& field : DataTypeOf<Keys>().fields)
      if (const auto member = members.find(field.name); member != members.end())
        ReadData(reinterpret_cast<char*>(&keys) + field.offset, field.type(), *member->second, DataStyle::Asset);
  }

  // A recipe's members over those of the one that it uses. A name without a folder is one of `folder`.
  static void Collect(const DataNode& node, std::string_view folder, Members& members, int depth = 0) {
    if (depth > 8) return node.ReportError("this uses itself");
    if (const DataNode* use = node.Find("use")) {
      if (const DataNode* base = FindEntry(use->text, folder))
        Collect(*base, FolderOf(use->text, folder), members, depth + 1);
      else
        use->ReportError(fmt::format("there is no \"{}\"", use->text));
    }
    if (node.IsList())
      members["shapes"] = &node;
    else if (node.IsMap())
      for (const DataNode& member : node) members[member.key] = &member;
  }
  static const DataNode* FindEntry(std::string_view name, std::string_view folder) {
    if (name.find('/') != std::string_view::npos) return Store::Get().Find(name);
    return Store::Get().Find(std::string(folder) + std::string(name));
  }

  int LayerIndex(std::string_view name, const DataNode& node) const {
    if (keys.layers.empty()) return 0;  // a part that is drawn by itself
    for (size_t i = 0; i < layers_.size(); ++i)
      if (layers_[i].keys.name == name) return int(i);
    node.ReportError(fmt::format("there is no layer \"{}\"", name));
    return 0;
  }

  Vec2 SlotPlace(const SlotKeys& slot) const {
    const auto anchor = anchors_.find(slot.name);
    return anchor == anchors_.end() ? slot.at : anchor->second;
  }

  // A body tells where hat, face and wings go.
  void FindAnchors(const Members& members) {
    for (const SlotKeys& slot : keys.slots) {
      const auto member = members.find(slot.name);
      if (member == members.end()) continue;
      const DataNode& node = *member->second;
      Members part;
      if (node.IsMap())
        Collect(node, "part/", part);
      else if (const DataNode* entry = node.IsText() ? FindEntry(node.text, "part/") : nullptr)
        Collect(*entry, "part/", part);
      const auto anchors = part.find("anchors");
      if (anchors == part.end()) continue;
      std::map<std::string, Vec2> places;
      Read(places, *anchors->second);
      for (const auto& [name, place] : places) anchors_[name] = SlotPlace(slot) + place;
    }
  }

  void PlacePivots() {
    for (Layer& layer : layers_) {
      if (layer.keys.pivot)
        layer.pivot = *layer.keys.pivot;
      else
        for (const SlotKeys& slot : keys.slots)
          if (slot.layer == layer.keys.name) {
            layer.pivot = SlotPlace(slot);
            break;
          }
    }
  }

  // A shape has blanks, the name of a part has none.
  void List(const DataNode& list, const Context& context) {
    for (const DataNode& node : list) {
      if (node.IsText() && node.text.find(' ') != std::string_view::npos)
        Shape(node, context);
      else
        Entry(node, context);
    }
  }

  // The name of a part, a list of shapes or parts, or a recipe with its place.
  void Entry(const DataNode& node, Context context, bool isPart = false, std::string_view folder = "part/") {
    if (++context.depth > 8) return node.ReportError("this uses itself");
    if (node.IsText()) {
      if (node.text.empty()) return;  // an inherited part taken off
      const DataNode* part = FindEntry(node.text, "part/");
      return part ? Entry(*part, context, true, FolderOf(node.text, folder))
                  : node.ReportError(fmt::format("there is no part \"{}\"", node.text));
    }
    if (node.IsList()) {
      List(node, context);
      return FlushOutline(layers_[context.layer]);
    }
    Members members;
    Collect(node, folder, members);
    Keys own;
    ReadKeys(members, own);
    // A part's own colours give way to those around it, and these to what stands where the part is placed.
    for (const auto& [key, member] : members) {
      if (!member->IsText() || IsKey(key)) continue;
      if (!isPart && node.Find(key))
        context.colors[key] = member;
      else
        context.colors.emplace(key, member);
    }
    if (own.outline > 0) context.outline = own.outline;
    if (!own.layer.empty()) context.layer = LayerIndex(own.layer, node);
    const auto shapes = members.find("shapes");
    const bool isFigure = members.contains("slots");
    if (shapes == members.end() && !isFigure)
      return node.ReportError("nothing to draw: \"shapes\" or \"use\" is missing");
    std::optional<Composer> figure;

    const Matrix base = context.place;
    uint32_t chance = 12345;
    const auto random = [&] { return float((chance = chance * 1664525 + 1013904223) >> 8) / float(1 << 23) - 1; };
    for (int row = 0; row < int(own.repeat.y); ++row)
      for (int column = 0; column < int(own.repeat.x); ++column) {
        Vec2 at = own.at + own.step.Times({float(column), float(row)});
        if (row % 2) at.x += own.stagger;
        if (own.jitter > 0) at += Vec2{random(), random()} * own.jitter;
        for (int side = 0; side < (own.both ? 2 : 1); ++side) {
          const Matrix inner = Matrix::Compose(at, own.rotate, {own.mirror ? -own.scale : own.scale, own.scale});
          context.place = base * (side ? Matrix::Compose({}, 0, {-1, 1}) * inner : inner);
          if (isFigure) {
            if (!figure)
              figure.emplace(node, folder, context.outline / std::sqrt(std::abs(context.place.Determinant())));
            PutFigure(*figure, context);
          } else {
            List(*shapes->second, context);
            FlushOutline(layers_[context.layer]);
          }
        }
      }
  }

  void PutFigure(const Composer& figure, const Context& context) {
    Layer& target = layers_[context.layer];
    FlushOutline(target);
    for (const Layer& layer : figure.layers_) {
      if (layer.keys.hidden) continue;
      for (Paint paint : layer.paints) {
        paint.Place(context.place);
        target.paints.push_back(std::move(paint));
      }
    }
  }

  // "emoji GLYPH X Y SIZE [TURN]"
  void Emoji(const DataNode& node, const Context& context) {
    char glyph[64];
    Vec2 at;
    float size = 0, turn = 0;
    if (std::sscanf(std::string(node.text).c_str(), "emoji %63s %f %f %f %f", glyph, &at.x, &at.y, &size, &turn) < 4)
      return node.ReportError("an emoji needs a glyph, x, y and a size");
    Paint paint;
    paint.emoji = glyph;
    paint.width = context.outline;
    paint.glyph = context.place * Matrix::Compose(at, turn, {size, size});
    paint.path.Parse("box -0.52 -0.5 1.04 1");
    paint.path.Place(paint.glyph);
    Layer& layer = layers_[context.layer];
    FlushOutline(layer);
    layer.paints.push_back(std::move(paint));
  }

  // "[flat | line WIDTH | rod WIDTH] [both] COLOUR PATH"
  void Shape(const DataNode& node, const Context& context) {
    std::string_view rest = node.text;
    if (rest.starts_with("emoji ")) return Emoji(node, context);
    const auto word = [&] {
      const size_t end = std::min(rest.find(' '), rest.size());
      const std::string_view found = rest.substr(0, end);
      rest.remove_prefix(std::min(end + 1, rest.size()));
      return found;
    };
    std::string_view next = word();
    bool flat = false, both = false;
    float line = 0, rod = 0;
    for (;; next = word()) {
      if (next == "flat")
        flat = true;
      else if (next == "both")
        both = true;
      else if (next == "line")
        line = float(std::atof(std::string(word()).c_str()));
      else if (next == "rod")
        rod = float(std::atof(std::string(word()).c_str()));
      else
        break;
    }
    Paint paint;
    const std::string color = ColorOf(next, context, node);
    if (!paint.path.Parse(rest)) return node.ReportError(fmt::format("\"{}\" is no path", rest));
    if (both) {
      ArtPath other = paint.path;
      other.Place(Matrix::Compose({}, 0, {-1, 1}));
      paint.path.Add(other);
    }
    paint.path.Place(context.place);

    // Lines grow with their part, the ink outline has one width everywhere.
    const float scale = std::sqrt(std::abs(context.place.Determinant()));
    Layer& layer = layers_[context.layer];
    if (!flat && line == 0) FlushOutline(layer);
    if (line > 0 || rod > 0) {
      paint.width = (line + rod) * scale;
      if (rod > 0) layer.paints.push_back({paint.path, "", Ink(context, node), paint.width + 2 * context.outline});
      paint.stroke = color;
    } else {
      paint.fill = color;
      if (!flat) layer.outline = Paint{paint.path, "", Ink(context, node), context.outline};
    }
    layer.paints.push_back(std::move(paint));
  }

  // Behind all others, each layer gets a wider twin that moves with it: together they surround the whole figure.
  void AddRim(const std::string& color, const std::string& ink) {
    std::vector<Layer> rims;
    for (const Layer& layer : layers_) {
      if (layer.keys.hidden) continue;
      Layer rim{.keys = {.name = "rim-" + layer.keys.name, .on = layer.keys.name, .held = layer.keys.held},
                .pivot = layer.pivot};
      for (Paint paint : layer.paints) {
        if (paint.stroke != ink || !paint.fill.empty()) continue;  // the outline is where the figure ends
        paint.stroke = color;
        paint.width += 2 * keys.rimWidth;
        rim.paints.push_back(std::move(paint));
      }
      if (!rim.paints.empty()) rims.push_back(std::move(rim));
    }
    const bool hasShadow = layers_.front().keys.name == "shadow";
    layers_.insert(layers_.begin() + hasShadow, rims.begin(), rims.end());
  }

  static void FlushOutline(Layer& layer) {
    if (layer.outline) layer.paints.push_back(std::move(*layer.outline));
    layer.outline.reset();
  }

  std::string Ink(const Context& context, const DataNode& node) { return ColorOf("ink", context, node); }

  // "#rrggbb", a name, "a>b" from top to bottom, "a>>" from the middle to nothing.
  std::string ColorOf(std::string_view text, const Context& context, const DataNode& node) {
    const size_t arrow = text.find('>');
    if (arrow == std::string_view::npos) return ToText(Mix(text, context, node));
    const std::string first = ToText(Mix(text.substr(0, arrow), context, node));
    if (text.substr(arrow) == ">>") return first + ">>";
    return fmt::format("{}>{}", first, ToText(Mix(text.substr(arrow + 1), context, node)));
  }
  static std::string ToText(Color c) { return fmt::format("#{:02x}{:02x}{:02x}{:02x}", c.r, c.g, c.b, c.a); }

  // A colour, changed by what follows: "*0.8" darker, "+0.3" closer to white, "@0.5" half transparent.
  Color Mix(std::string_view text, const Context& context, const DataNode& node, int depth = 0) {
    const size_t end = std::min(text.find_first_of("*+@"), text.size());
    const std::string_view name = text.substr(0, end);
    Color color;
    if (name.starts_with('#')) {
      if (!Color::Parse(name, color)) node.ReportError(fmt::format("\"{}\" is no colour", name));
    } else {
      used_.insert(name);
      const auto found = context.colors.find(name);
      const DataNode* value = found == context.colors.end() ? Store::Get().Color(name) : found->second;
      if (!value || depth > 8) {
        node.ReportError(fmt::format("there is no colour \"{}\"", name));
        return {255, 0, 255, 255};
      }
      color = Mix(value->text, context, *value, depth + 1);
    }
    for (std::string_view rest = text.substr(end); !rest.empty();) {
      const char sign = rest[0];
      const size_t stop = std::min(rest.find_first_of("*+@", 1), rest.size());
      const std::string digits(rest.substr(1, stop - 1));
      char* after = nullptr;
      const float amount = std::strtof(digits.c_str(), &after);
      if (digits.empty() || *after) node.ReportError(fmt::format("\"{}\" is no number", digits));
      rest.remove_prefix(stop);
      const uint8_t alpha = color.a;
      if (sign == '*')
        color = Lerp(Color{0, 0, 0, alpha}, color, amount);
      else if (sign == '+')
        color = Lerp(color, Color{255, 255, 255, alpha}, amount);
      else
        color.a = uint8_t(std::lround(float(alpha) * amount));
    }
    return color;
  }

  bool found_ = false;
  std::vector<Layer> layers_;
  std::map<std::string, Vec2> anchors_;
  std::set<std::string_view> used_;  // names of colours
};

// What the paints of some layers cover, in whole units.
Rect Bounds(const std::vector<const Layer*>& layers) {
  Rect box{{1e9f, 1e9f}, {-1e9f, -1e9f}};
  for (const Layer* layer : layers)
    for (const Paint& paint : layer->paints) {
      const Rect inner = paint.path.Bounds();
      const float margin = (paint.emoji.empty() ? paint.stroke.empty() ? 0 : paint.width / 2 : paint.width) + 1;
      box.min = {std::min(box.min.x, inner.min.x - margin), std::min(box.min.y, inner.min.y - margin)};
      box.max = {std::max(box.max.x, inner.max.x + margin), std::max(box.max.y, inner.max.y + margin)};
    }
  if (box.min.x > box.max.x) return {};
  return {{std::floor(box.min.x), std::floor(box.min.y)}, {std::ceil(box.max.x), std::ceil(box.max.y)}};
}

// Light that fades outwards, without an edge anywhere. `color` is as ColorOf writes it.
std::string Glow(std::string_view color, int number) {
  constexpr int stops = 16;
  const float alpha = float(std::stoi(std::string(color.substr(7, 2)), nullptr, 16)) / 255;
  std::string svg = fmt::format(R"(<radialGradient id="g{}">)", number);
  for (int i = 0; i <= stops; ++i) {
    const float way = float(i) / stops;
    svg += fmt::format(R"(<stop offset="{:.4g}" stop-color="{}" stop-opacity="{:.4g}"/>)", way, color.substr(0, 7),
                       alpha * std::pow(1 - way * way, 1.5f));
  }
  return svg + "</radialGradient>";
}

std::string Svg(const std::vector<const Layer*>& layers, const Rect& box) {
  const Vec2 size = box.Size();
  std::string svg =
      fmt::format(R"(<svg xmlns="http://www.w3.org/2000/svg" width="{0}" height="{1}" viewBox="{2} {3} {0} {1}">)"
                  R"(<g stroke-linejoin="round" stroke-linecap="round">)",
                  size.x, size.y, box.min.x, box.min.y);
  int gradients = 0;
  const auto color = [&](std::string_view kind, const std::string& value) {
    if (value.empty()) return fmt::format(R"( {}="none")", kind);
    if (value.find('>') != std::string::npos) return fmt::format(R"svg( {}="url(#g{})")svg", kind, gradients);
    std::string text = fmt::format(R"( {}{}="{}")", kind, kind == "stop" ? "-color" : "", value.substr(0, 7));
    const int alpha = std::stoi(value.substr(7, 2), nullptr, 16);
    if (alpha < 255) text += fmt::format(R"( {}-opacity="{:.3g}")", kind, float(alpha) / 255);
    return text;
  };
  for (const Layer* layer : layers)
    for (const Paint& paint : layer->paints) {
      if (!paint.emoji.empty()) {
        const Matrix& m = paint.glyph;
        svg += fmt::format(
            R"svg(<image href="{}" transform="matrix({:.4g} {:.4g} {:.4g} {:.4g} {:.5g} {:.5g})" stroke-width="{:.4g}"/>)svg",
            paint.emoji, m.a, m.b, m.c, m.d, m.shift.x - box.min.x, m.shift.y - box.min.y, paint.width);
        continue;
      }
      if (paint.fill.find(">>") != std::string::npos)
        svg += Glow(paint.fill, ++gradients);
      else if (paint.fill.find('>') != std::string::npos)
        svg += fmt::format(R"(<linearGradient id="g{}" x1="0%" y1="0%" x2="0%" y2="100%"><stop offset="0"{}/>)"
                           R"(<stop offset="1"{}/></linearGradient>)",
                           ++gradients, color("stop", paint.fill.substr(0, 9)), color("stop", paint.fill.substr(10)));
      svg += "<path" + color("fill", paint.fill);
      if (!paint.stroke.empty())
        svg += color("stroke", paint.stroke) + fmt::format(R"( stroke-width="{:.4g}")", paint.width);
      svg += fmt::format(R"( d="{}"/>)", paint.path.Text());
    }
  return svg + "</g></svg>";
}

// A picture of some layers; `origin` of the art, y downwards, becomes its pivot.
ArtSource Make(const std::vector<const Layer*>& layers, const Rect& box, Vec2 origin) {
  const Vec2 size = box.Size();
  ArtSource source;
  source.svg = Svg(layers, box);
  source.size = size;
  source.pivot = {(origin.x - box.min.x) / std::max(size.x, 1.f), (box.max.y - origin.y) / std::max(size.y, 1.f)};
  return source;
}
}  // namespace

TemporaryArt::TemporaryArt(std::string text, const std::string& folder) {
  Store::Get().Add(DataFile::Parse(std::move(text), folder), folder);
}
TemporaryArt::~TemporaryArt() { Store::Get() = Store(); }  // with the game's own art alone

std::optional<ArtSource> FindArt(std::string_view name) {
  const size_t mark = name.find('#');
  const Composer art(name.substr(0, mark));
  if (!art.Found()) return {};
  std::vector<const Layer*> layers;
  if (mark != std::string_view::npos && name.substr(mark + 1) != "portrait") {
    for (const Layer& layer : art.Layers())
      if (layer.keys.name == name.substr(mark + 1)) return Make({&layer}, Bounds({&layer}), layer.pivot);
    return {};
  }

  for (const Layer& layer : art.Layers())
    if (!layer.keys.hidden && !(layer.keys.held && mark != std::string_view::npos)) layers.push_back(&layer);
  if (mark != std::string_view::npos) {
    if (!art.keys.portrait) return {};
    return Make(layers, *art.keys.portrait, art.keys.portrait->Center());
  }
  ArtSource source;
  if (art.keys.size.x > 0) {
    source = Make(layers, {{}, art.keys.size}, art.keys.size / 2);
  } else {
    Rect box = Bounds(layers);
    std::vector<Layer> shrunk;
    if (art.keys.area && art.keys.fits) {
      const Rect& area = *art.keys.area;
      const Vec2 reach{std::max(-box.min.x, box.max.x), std::max(-box.min.y, box.max.y)};
      const float size = std::min({1.f, area.max.x / reach.x, area.max.y / reach.y});
      for (const Layer* layer : layers) shrunk.push_back(*layer);
      layers.clear();
      for (Layer& layer : shrunk) {
        for (Paint& paint : layer.paints) paint.Place(Matrix::Compose({}, 0, {size, size}));
        layers.push_back(&layer);
      }
      box = area;
    } else if (art.keys.area) {
      // Pictures of one kind have one frame, so that they stand equally large on cards; a large one widens its own.
      const Rect& area = *art.keys.area;
      const float half = std::max({area.max.x, -box.min.x, box.max.x});
      box = {{-half, std::min(area.min.y, box.min.y)}, {half, std::max(area.max.y, box.max.y)}};
    }
    source = Make(layers, box, {});
  }
  source.border = art.keys.border;
  return source;
}

std::vector<std::string> ArtNames() {
  std::vector<std::string> names;
  for (const auto& [name, recipe] : Store::Get().All()) names.push_back(name);
  return names;
}

std::optional<ArtFigure> FindFigure(std::string_view name) {
  const Composer art(name);
  if (!art.Found()) return {};
  ArtFigure figure;
  for (const Layer& layer : art.Layers()) {
    ArtFigure::Layer& made = figure.layers.emplace_back();
    made.name = layer.keys.name;
    made.pivot = {layer.pivot.x, -layer.pivot.y};
    made.hidden = layer.keys.hidden;
    for (size_t i = 0; i < art.Layers().size(); ++i)
      if (!layer.keys.on.empty() && art.Layers()[i].keys.name == layer.keys.on) made.parent = int(i);
    if (layer.paints.empty()) continue;
    const std::string full = made.name.empty() ? std::string(name) : fmt::format("{}#{}", name, made.name);
    const ArtSource source = Make({&layer}, Bounds({&layer}), layer.pivot);
    const std::string look = fmt::format("{} {} {}", source.svg, source.pivot.x, source.pivot.y);
    made.picture = Store::Get().firstNames.emplace(look, full).first->second;
  }
  return figure;
}

const std::string& FindFigureClips(std::string_view name) {
  static const std::set<std::string, AnyCase> sets = [] {
    const std::vector<std::string> names = AssetNames("clips");
    return std::set<std::string, AnyCase>(names.begin(), names.end());
  }();
  auto& known = Store::Get().clipsOfFigures;
  if (const auto found = known.find(name); found != known.end()) return *found->second;

  static const std::string none;
  std::string recipe(name);
  for (int depth = 0; depth < 8; ++depth) {
    if (const auto found = sets.find(recipe); found != sets.end()) return *(known[std::string(name)] = &*found);
    const DataNode* node = Store::Get().Find(recipe);
    const DataNode* use = node ? node->Find("use") : nullptr;
    if (!use) break;
    const std::string_view folder = use->text.find('/') == std::string_view::npos ? FolderOf(recipe) : "";
    recipe = std::string(folder) + std::string(use->text);
  }
  return *(known[std::string(name)] = &none);
}
