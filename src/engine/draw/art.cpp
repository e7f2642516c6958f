#include "engine/draw/art.h"

#include <fmt/format.h>

#include <cstdlib>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <utility>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/draw/art_path.h"
#include "engine/draw/picture.h"
#include "engine/files/assets.h"

namespace {
struct LayerKeys {
  std::string name;
  std::string parentLayer;    // the layer that this layer moves with
  std::optional<Vec2> pivot;  // by default, the position of its first slot
  bool hidden = false;        // hidden until a clip shows the layer
  bool held = false;          // an item in the hand, which portraits leave out
  FIELDS(name, parentLayer, pivot, hidden, held)
};
struct SlotKeys {
  std::string name, layer;
  Vec2 at;
  FIELDS(name, layer, at)
};

// The keys that have a fixed meaning in a recipe. Every other key is the name of a slot or of a colour.
struct RecipeKeys {
  std::string use;
  // These keys are used if another recipe includes this recipe: its position, size, repetition and so on.
  Vec2 at;
  float scale = 1, rotate = 0;
  bool mirror = false, both = false;
  Vec2 repeat{1, 1}, step;
  float stagger = 0, jitter = 0;
  std::string layer;
  float outline = 0;  // 0: the outline of the surrounding recipe
  // These keys are used if the recipe is drawn as a picture of its own.
  Vec2 size;
  std::optional<Rect> area;
  bool fits = false;  // whether the picture shrinks to stay inside `area`
  Rect border;
  // These keys are used if the recipe is a figure.
  std::vector<LayerKeys> layers;
  std::vector<SlotKeys> slots;
  std::map<std::string, Vec2> anchors;
  std::optional<Rect> portrait;
  std::string rim;  // the colour of the light around the figure; "" for none
  float rimWidth = 6;
  FIELDS(use, at, scale, rotate, mirror, both, repeat, step, stagger, jitter, layer, outline, size, area, fits, border,
         layers, slots, anchors, portrait, rim, rimWidth)
};

using Members = std::map<std::string_view, const DataNode*>;

// Ignores case: "figure/knight" and "figure/Knight" are the same name.
struct CaseInsensitiveLess {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const {
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [](uint8_t x, uint8_t y) { return std::tolower(x) < std::tolower(y); });
  }
};

// All recipes of assets/art. The recipe "Knight" in the file figure/heroes.json has the name "figure/Knight".
class ArtRecipeStore {
 public:
  static ArtRecipeStore& Get() {
    static ArtRecipeStore store;
    return store;
  }
  ArtRecipeStore() {
    for (const std::string& name : FindAssetNames("art")) {
      const size_t slash = name.find('/');
      Add(DataFile::Load(AssetPath("art/" + name + ".json")), slash == std::string::npos ? "" : name.substr(0, slash));
    }
  }

  const DataNode* Find(std::string_view name) const {
    const auto found = recipes_.find(name);
    return found == recipes_.end() ? nullptr : found->second;
  }
  const std::map<std::string, const DataNode*, CaseInsensitiveLess>& All() const { return recipes_; }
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

  // Finds the name of a picture by its content, because layers with the same content share one picture.
  std::unordered_map<std::string, std::string> pictureNamesByContent;
  // Caches the results of FindClipSetName.
  std::map<std::string, const std::string*, std::less<>> clipSetsByFigure;

 private:
  std::vector<std::unique_ptr<DataFile>> files_;
  std::map<std::string, const DataNode*, CaseInsensitiveLess> recipes_;
  std::map<std::string_view, const DataNode*> colors_;
};

struct PaintItem {
  ArtPath path;
  std::string fill, stroke;  // as SVG colours; "" for none
  float strokeWidth = 0;

  void Transform(const Matrix& matrix) {  // also scales the width of lines
    path.Transform(matrix);
    strokeWidth *= std::sqrt(std::abs(matrix.Determinant()));
  }
};

struct Layer {
  LayerKeys settings;
  Vec2 pivot;
  std::vector<PaintItem> paintItems;
  // The outline of the last shape, which isn't drawn yet. If shapes without an outline (`flat`) follow, they are drawn
  // first, so that they don't cover this outline.
  std::optional<PaintItem> pendingOutline;
};

std::string_view GetFolder(std::string_view name, std::string_view defaultFolder = {}) {
  const size_t slash = name.find('/');
  return slash == std::string_view::npos ? defaultFolder : name.substr(0, slash + 1);
}

// Turns an art recipe into layers. Each layer is a list of shapes (PaintItem).
class RecipeComposer {
 public:
  explicit RecipeComposer(std::string_view name) {
    if (const DataNode* node = ArtRecipeStore::Get().Find(name)) Compose(*node, GetFolder(name), Context().outline);
  }
  // Composes a recipe that is drawn inside another recipe. `outline` is the width of the outlines in the other recipe.
  RecipeComposer(const DataNode& node, std::string_view folder, float outline) { Compose(node, folder, outline); }

  bool HasRecipe() const { return hasRecipe_; }
  const std::vector<Layer>& Layers() const { return layers_; }
  RecipeKeys settings;

 private:
  struct Context {
    Matrix transform;
    std::map<std::string_view, const DataNode*> colors;
    float outline = 5;
    int layer = 0;
    int depth = 0;
  };

  void Compose(const DataNode& node, std::string_view folder, float outline) {
    hasRecipe_ = true;
    Members members;
    CollectMembers(node, folder, members);
    ReadKeys(members, settings);
    Context context;
    context.outline = settings.outline > 0 ? settings.outline : outline;
    for (const auto& [key, member] : members)
      if (member->IsText() && !IsSlot(key)) context.colors[key] = member;
    for (const LayerKeys& layer : settings.layers) layers_.push_back({.settings = layer});
    if (layers_.empty()) layers_.emplace_back();
    ReadAnchors(members);
    SetPivots();

    if (const auto shapes = members.find("shapes"); shapes != members.end()) AddShapes(*shapes->second, context);
    for (const SlotKeys& slot : settings.slots) {
      const auto member = members.find(slot.name);
      if (member == members.end()) continue;
      Context slotContext = context;
      slotContext.layer = FindLayerIndex(slot.layer, *member->second);
      slotContext.transform.translation = GetSlotPosition(slot);
      AddPart(*member->second, slotContext);
    }
    for (Layer& layer : layers_) FlushOutline(layer);
    if (!settings.rim.empty()) AddRim(ParseColor(settings.rim, context, node), GetInkColor(context, node));
    ReportUnusedColors(node);
  }

  // Reports colours in `node` that none of its parts uses. Their names are probably misspelt.
  void ReportUnusedColors(const DataNode& node) const {
    if (!node.IsMap()) return;
    for (const DataNode& member : node)
      if (!IsKey(member.key) && !IsSlot(member.key) && !usedColors_.contains(member.key))
        member.ReportError(fmt::format("no part has \"{}\"", member.key));
  }

  static bool IsKey(std::string_view key) {
    if (key == "shapes") return true;
    for (const DataType::Field& field : DataTypeOf<RecipeKeys>().fields)
      if (field.name == key) return true;
    return false;
  }
  bool IsSlot(std::string_view key) const {
    for (const SlotKeys& slot : settings.slots)
      if (slot.name == key) return true;
    return false;
  }

  static void ReadKeys(const Members& members, RecipeKeys& settings) {
    for (const DataType::Field& field : DataTypeOf<RecipeKeys>().fields)
      if (const auto member = members.find(field.name); member != members.end())
        ReadData(reinterpret_cast<char*>(&settings) + field.offset, field.type(), *member->second, DataSource::Asset);
  }

  // Adds the members of a recipe to `members`. If the recipe has the key `use`, first adds the members that it
  // inherits.
  static void CollectMembers(const DataNode& node, std::string_view folder, Members& members, int depth = 0) {
    if (depth > 8) return node.ReportError("this uses itself");
    if (const DataNode* use = node.Find("use")) {
      if (const DataNode* base = FindRecipe(use->text, folder))
        CollectMembers(*base, GetFolder(use->text, folder), members, depth + 1);
      else
        use->ReportError(fmt::format("there is no \"{}\"", use->text));
    }
    if (node.IsList())
      members["shapes"] = &node;
    else if (node.IsMap())
      for (const DataNode& member : node) members[member.key] = &member;
  }
  static const DataNode* FindRecipe(std::string_view name, std::string_view folder) {
    if (name.find('/') != std::string_view::npos) return ArtRecipeStore::Get().Find(name);
    return ArtRecipeStore::Get().Find(std::string(folder) + std::string(name));
  }

  int FindLayerIndex(std::string_view name, const DataNode& node) const {
    if (settings.layers.empty()) return 0;  // a recipe without named layers has a single layer
    for (size_t i = 0; i < layers_.size(); ++i)
      if (layers_[i].settings.name == name) return int(i);
    node.ReportError(fmt::format("there is no layer \"{}\"", name));
    return 0;
  }

  Vec2 GetSlotPosition(const SlotKeys& slot) const {
    const auto anchor = anchors_.find(slot.name);
    return anchor == anchors_.end() ? slot.at : anchor->second;
  }

  // Reads the anchors of the parts. For example, a body has anchors for the hat and the face.
  void ReadAnchors(const Members& members) {
    for (const SlotKeys& slot : settings.slots) {
      const auto member = members.find(slot.name);
      if (member == members.end()) continue;
      const DataNode& node = *member->second;
      Members part;
      if (node.IsMap())
        CollectMembers(node, "part/", part);
      else if (const DataNode* entry = node.IsText() ? FindRecipe(node.text, "part/") : nullptr)
        CollectMembers(*entry, "part/", part);
      const auto anchors = part.find("anchors");
      if (anchors == part.end()) continue;
      std::map<std::string, Vec2> positions;
      Read(positions, *anchors->second);
      for (const auto& [name, position] : positions) anchors_[name] = GetSlotPosition(slot) + position;
    }
  }

  void SetPivots() {
    for (Layer& layer : layers_) {
      if (layer.settings.pivot)
        layer.pivot = *layer.settings.pivot;
      else
        for (const SlotKeys& slot : settings.slots)
          if (slot.layer == layer.settings.name) {
            layer.pivot = GetSlotPosition(slot);
            break;
          }
    }
  }

  // Adds each entry of a list: an entry with a space is a shape, and a single word is the name of a part.
  void AddShapes(const DataNode& list, const Context& context) {
    for (const DataNode& node : list) {
      if (node.IsText() && node.text.find(' ') != std::string_view::npos)
        AddShape(node, context);
      else
        AddPart(node, context);
    }
  }

  // Adds a part, such as a hat, to the current layer. `node` is the part's name, its recipe, or a list of shapes.
  void AddPart(const DataNode& node, Context context, bool isNamedPart = false, std::string_view folder = "part/") {
    if (++context.depth > 8) return node.ReportError("this uses itself");
    if (node.IsText()) {
      if (node.text.empty()) return;  // removes an inherited part
      const DataNode* part = FindRecipe(node.text, "part/");
      return part ? AddPart(*part, context, true, GetFolder(node.text, folder))
                  : node.ReportError(fmt::format("there is no part \"{}\"", node.text));
    }
    if (node.IsList()) {
      AddShapes(node, context);
      return FlushOutline(layers_[context.layer]);
    }
    Members members;
    CollectMembers(node, folder, members);
    RecipeKeys partKeys;
    ReadKeys(members, partKeys);
    // A colour can be defined in three places. They are searched in this order: the entry that uses the part, the
    // surrounding recipe, the part itself.
    for (const auto& [key, member] : members) {
      if (!member->IsText() || IsKey(key)) continue;
      if (!isNamedPart && node.Find(key))
        context.colors[key] = member;
      else
        context.colors.emplace(key, member);
    }
    if (partKeys.outline > 0) context.outline = partKeys.outline;
    if (!partKeys.layer.empty()) context.layer = FindLayerIndex(partKeys.layer, node);
    const auto shapes = members.find("shapes");
    const bool isFigure = members.contains("slots");
    if (shapes == members.end() && !isFigure)
      return node.ReportError("nothing to draw: \"shapes\" or \"use\" is missing");
    std::optional<RecipeComposer> figure;

    // While this part is drawn, `usedColors_` contains only its own colours, so that those of other parts don't hide a
    // misspelt name.
    std::set<std::string_view> otherUsedColors = std::exchange(usedColors_, {});
    const Matrix base = context.transform;
    uint32_t seed = 12345;
    const auto random = [&] { return float((seed = seed * 1664525 + 1013904223) >> 8) / float(1 << 23) - 1; };
    for (int row = 0; row < int(partKeys.repeat.y); ++row)
      for (int column = 0; column < int(partKeys.repeat.x); ++column) {
        Vec2 at = partKeys.at + partKeys.step.Times({float(column), float(row)});
        if (row % 2) at.x += partKeys.stagger;
        if (partKeys.jitter > 0) at += Vec2{random(), random()} * partKeys.jitter;
        for (int side = 0; side < (partKeys.both ? 2 : 1); ++side) {
          const Matrix inner = Matrix::Compose(at, partKeys.rotate,
                                               {partKeys.mirror ? -partKeys.scale : partKeys.scale, partKeys.scale});
          context.transform = base * (side ? Matrix::Compose({}, 0, {-1, 1}) * inner : inner);
          if (isFigure) {
            if (!figure)
              figure.emplace(node, folder, context.outline / std::sqrt(std::abs(context.transform.Determinant())));
            AddFigure(*figure, context);
          } else {
            AddShapes(*shapes->second, context);
            FlushOutline(layers_[context.layer]);
          }
        }
      }
    if (!isNamedPart && !isFigure) ReportUnusedColors(node);
    usedColors_.merge(otherUsedColors);
  }

  void AddFigure(const RecipeComposer& figure, const Context& context) {
    Layer& target = layers_[context.layer];
    FlushOutline(target);
    for (const Layer& layer : figure.layers_) {
      if (layer.settings.hidden) continue;
      for (PaintItem paint : layer.paintItems) {
        paint.Transform(context.transform);
        target.paintItems.push_back(std::move(paint));
      }
    }
  }

  // `node` has the format "[flat | line WIDTH | rod WIDTH] [both] COLOUR PATH".
  void AddShape(const DataNode& node, const Context& context) {
    std::string_view remaining = node.text;
    const auto readWord = [&] {
      const size_t end = std::min(remaining.find(' '), remaining.size());
      const std::string_view found = remaining.substr(0, end);
      remaining.remove_prefix(std::min(end + 1, remaining.size()));
      return found;
    };
    std::string_view next = readWord();
    bool isFlat = false, isMirrored = false;
    float lineWidth = 0, rodWidth = 0;
    for (;; next = readWord()) {
      if (next == "flat")
        isFlat = true;
      else if (next == "both")
        isMirrored = true;
      else if (next == "line")
        lineWidth = float(std::atof(std::string(readWord()).c_str()));
      else if (next == "rod")
        rodWidth = float(std::atof(std::string(readWord()).c_str()));
      else
        break;
    }
    PaintItem paint;
    const std::string color = ParseColor(next, context, node);
    if (!paint.path.Parse(remaining)) return node.ReportError(fmt::format("\"{}\" is no path", remaining));
    if (isMirrored) {
      ArtPath other = paint.path;
      other.Transform(Matrix::Compose({}, 0, {-1, 1}));
      paint.path.Add(other);
    }
    paint.path.Transform(context.transform);

    // Lines get wider when the part is scaled up. Outlines don't.
    const float scale = std::sqrt(std::abs(context.transform.Determinant()));
    Layer& layer = layers_[context.layer];
    if (!isFlat && lineWidth == 0) FlushOutline(layer);
    if (lineWidth > 0 || rodWidth > 0) {
      paint.strokeWidth = (lineWidth + rodWidth) * scale;
      if (rodWidth > 0)
        layer.paintItems.push_back(
            {paint.path, "", GetInkColor(context, node), paint.strokeWidth + 2 * context.outline});
      paint.stroke = color;
    } else {
      paint.fill = color;
      if (!isFlat) layer.pendingOutline = PaintItem{paint.path, "", GetInkColor(context, node), context.outline};
    }
    layer.paintItems.push_back(std::move(paint));
  }

  // Gives the figure a glowing edge: draws a wider copy of each layer behind the figure.
  void AddRim(const std::string& color, const std::string& inkColor) {
    std::vector<Layer> rims;
    for (const Layer& layer : layers_) {
      if (layer.settings.hidden) continue;
      Layer rim{.settings = {.name = "rim-" + layer.settings.name,
                             .parentLayer = layer.settings.name,
                             .held = layer.settings.held},
                .pivot = layer.pivot};
      for (PaintItem paint : layer.paintItems) {
        if (paint.stroke != inkColor || !paint.fill.empty())
          continue;  // only outlines, as they are the edge of the figure
        paint.stroke = color;
        paint.strokeWidth += 2 * settings.rimWidth;
        rim.paintItems.push_back(std::move(paint));
      }
      if (!rim.paintItems.empty()) rims.push_back(std::move(rim));
    }
    const bool hasShadow = layers_.front().settings.name == "shadow";
    layers_.insert(layers_.begin() + hasShadow, rims.begin(), rims.end());
  }

  static void FlushOutline(Layer& layer) {
    if (layer.pendingOutline) layer.paintItems.push_back(std::move(*layer.pendingOutline));
    layer.pendingOutline.reset();
  }

  std::string GetInkColor(const Context& context, const DataNode& node) { return ParseColor("ink", context, node); }

  // Reads a colour or a gradient. "a>b" is a gradient from colour a (top) to colour b (bottom), and "a>>" fades out
  // from the centre.
  std::string ParseColor(std::string_view text, const Context& context, const DataNode& node) {
    const size_t arrow = text.find('>');
    if (arrow == std::string_view::npos) return ToHex(ResolveColor(text, context, node));
    const std::string first = ToHex(ResolveColor(text.substr(0, arrow), context, node));
    if (text.substr(arrow) == ">>") return first + ">>";
    return fmt::format("{}>{}", first, ToHex(ResolveColor(text.substr(arrow + 1), context, node)));
  }
  static std::string ToHex(Color c) { return fmt::format("#{:02x}{:02x}{:02x}{:02x}", c.r, c.g, c.b, c.a); }

  // Reads a colour, such as "red" or "#ff0000". "red*0.8" is darker, "red+0.3" lighter, and "red@0.5" half transparent.
  Color ResolveColor(std::string_view text, const Context& context, const DataNode& node, int depth = 0) {
    const size_t end = std::min(text.find_first_of("*+@"), text.size());
    const std::string_view name = text.substr(0, end);
    Color color;
    if (name.starts_with('#')) {
      if (!Color::Parse(name, color)) node.ReportError(fmt::format("\"{}\" is no colour", name));
    } else {
      usedColors_.insert(name);
      const auto found = context.colors.find(name);
      const DataNode* value = found == context.colors.end() ? ArtRecipeStore::Get().Color(name) : found->second;
      if (!value || depth > 8) {
        node.ReportError(fmt::format("there is no colour \"{}\"", name));
        return {255, 0, 255, 255};
      }
      color = ResolveColor(value->text, context, *value, depth + 1);
    }
    for (std::string_view remaining = text.substr(end); !remaining.empty();) {
      const char sign = remaining[0];
      const size_t signEnd = std::min(remaining.find_first_of("*+@", 1), remaining.size());
      const std::string digits(remaining.substr(1, signEnd - 1));
      char* after = nullptr;
      const float amount = std::strtof(digits.c_str(), &after);
      if (digits.empty() || *after) node.ReportError(fmt::format("\"{}\" is no number", digits));
      remaining.remove_prefix(signEnd);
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

  bool hasRecipe_ = false;
  std::vector<Layer> layers_;
  std::map<std::string, Vec2> anchors_;
  std::set<std::string_view> usedColors_;  // the colours that parts have used
};

// Returns the area that the paint items of these layers cover, rounded up to whole units.
Rect GetBounds(const std::vector<const Layer*>& layers) {
  Rect bounds{{1e9f, 1e9f}, {-1e9f, -1e9f}};
  for (const Layer* layer : layers)
    for (const PaintItem& paint : layer->paintItems) {
      const Rect itemBounds = paint.path.Bounds();
      const float margin = (paint.stroke.empty() ? 0 : paint.strokeWidth / 2) + 1;
      bounds.min = {std::min(bounds.min.x, itemBounds.min.x - margin),
                    std::min(bounds.min.y, itemBounds.min.y - margin)};
      bounds.max = {std::max(bounds.max.x, itemBounds.max.x + margin),
                    std::max(bounds.max.y, itemBounds.max.y + margin)};
    }
  if (bounds.min.x > bounds.max.x) return {};
  return {{std::floor(bounds.min.x), std::floor(bounds.min.y)}, {std::ceil(bounds.max.x), std::ceil(bounds.max.y)}};
}

// Returns an SVG gradient that fades out from the centre. `color` begins with "#rrggbbaa".
std::string MakeGlowGradientSvg(std::string_view hexColor, int gradientId) {
  constexpr int stopCount = 16;
  const std::string_view hexRgb = hexColor.substr(0, 7);
  const float centerAlpha = float(std::stoi(std::string(hexColor.substr(7, 2)), nullptr, 16)) / 255;
  std::string svg = fmt::format(R"(<radialGradient id="g{}">)", gradientId);
  for (int i = 0; i <= stopCount; ++i) {
    const float radius = float(i) / stopCount;
    const float alpha = centerAlpha * std::pow(1 - radius * radius, 1.5f);
    svg += fmt::format(R"(<stop offset="{:.4g}" stop-color="{}" stop-opacity="{:.4g}"/>)", radius, hexRgb, alpha);
  }
  return svg + "</radialGradient>";
}

std::string MakeSvg(const std::vector<const Layer*>& layers, const Rect& bounds) {
  const Vec2 size = bounds.Size();
  std::string svg =
      fmt::format(R"(<svg xmlns="http://www.w3.org/2000/svg" width="{0}" height="{1}" viewBox="{2} {3} {0} {1}">)"
                  R"(<g stroke-linejoin="round" stroke-linecap="round">)",
                  size.x, size.y, bounds.min.x, bounds.min.y);
  int gradientCount = 0;
  const auto getColorAttributes = [&](std::string_view attribute, const std::string& value) {
    if (value.empty()) return fmt::format(R"( {}="none")", attribute);
    if (value.find('>') != std::string::npos) return fmt::format(R"svg( {}="url(#g{})")svg", attribute, gradientCount);
    std::string text = fmt::format(R"( {}{}="{}")", attribute, attribute == "stop" ? "-color" : "", value.substr(0, 7));
    const int alpha = std::stoi(value.substr(7, 2), nullptr, 16);
    if (alpha < 255) text += fmt::format(R"( {}-opacity="{:.3g}")", attribute, float(alpha) / 255);
    return text;
  };
  for (const Layer* layer : layers)
    for (const PaintItem& paint : layer->paintItems) {
      if (paint.fill.find(">>") != std::string::npos)
        svg += MakeGlowGradientSvg(paint.fill, ++gradientCount);
      else if (paint.fill.find('>') != std::string::npos)
        svg += fmt::format(R"(<linearGradient id="g{}" x1="0%" y1="0%" x2="0%" y2="100%"><stop offset="0"{}/>)"
                           R"(<stop offset="1"{}/></linearGradient>)",
                           ++gradientCount, getColorAttributes("stop", paint.fill.substr(0, 9)),
                           getColorAttributes("stop", paint.fill.substr(10)));
      svg += "<path" + getColorAttributes("fill", paint.fill);
      if (!paint.stroke.empty())
        svg += getColorAttributes("stroke", paint.stroke) + fmt::format(R"( stroke-width="{:.4g}")", paint.strokeWidth);
      svg += fmt::format(R"( d="{}"/>)", paint.path.Text());
    }
  return svg + "</g></svg>";
}

// Returns a picture that shows `layers`. `bounds` and `pivot` are in the coordinates of the recipe that contains the
// layers. There, y grows downwards.
ArtSource MakeArtSource(const std::vector<const Layer*>& layers, const Rect& bounds, Vec2 pivot) {
  const Vec2 size = bounds.Size();
  ArtSource source;
  source.svg = MakeSvg(layers, bounds);
  source.size = size;
  source.pivot = {(pivot.x - bounds.min.x) / std::max(size.x, 1.f), (bounds.max.y - pivot.y) / std::max(size.y, 1.f)};
  return source;
}
}  // namespace

TemporaryArt::TemporaryArt(std::string text, const std::string& folder) {
  ArtRecipeStore::Get().Add(DataFile::Parse(std::move(text), folder), folder);
}
// Removes the temporary recipes by reading all recipes of assets/art again.
TemporaryArt::~TemporaryArt() { ArtRecipeStore::Get() = ArtRecipeStore(); }

std::optional<ArtSource> FindArt(std::string_view name) {
  const size_t separator = name.find('#');
  const RecipeComposer composer(name.substr(0, separator));
  if (!composer.HasRecipe()) return {};
  std::vector<const Layer*> layers;
  const std::string_view layerName = separator == std::string_view::npos ? "" : name.substr(separator + 1);
  const bool isPortrait = layerName == "portrait";
  if (separator != std::string_view::npos && !isPortrait) {
    for (const Layer& layer : composer.Layers())
      if (layer.settings.name == layerName) return MakeArtSource({&layer}, GetBounds({&layer}), layer.pivot);
    return {};
  }

  for (const Layer& layer : composer.Layers())
    if (!layer.settings.hidden && !(layer.settings.held && isPortrait)) layers.push_back(&layer);
  if (isPortrait) {
    if (!composer.settings.portrait) return {};
    return MakeArtSource(layers, *composer.settings.portrait, composer.settings.portrait->Center());
  }
  ArtSource source;
  if (composer.settings.size.x > 0) {
    source = MakeArtSource(layers, {{}, composer.settings.size}, composer.settings.size / 2);
  } else {
    Rect bounds = GetBounds(layers);
    std::vector<Layer> shrunkLayers;
    if (composer.settings.area && composer.settings.fits) {
      const Rect& area = *composer.settings.area;
      const Vec2 halfSize{std::max(-bounds.min.x, bounds.max.x), std::max(-bounds.min.y, bounds.max.y)};
      const float scale = std::min({1.f, area.max.x / halfSize.x, area.max.y / halfSize.y});
      for (const Layer* layer : layers) shrunkLayers.push_back(*layer);
      layers.clear();
      for (Layer& layer : shrunkLayers) {
        for (PaintItem& paint : layer.paintItems) paint.Transform(Matrix::Compose({}, 0, {scale, scale}));
        layers.push_back(&layer);
      }
      bounds = area;
    } else if (composer.settings.area) {
      // The picture is as large as `area`, or larger if the drawing doesn't fit. So most pictures with the same `area`
      // have the same size.
      const Rect& area = *composer.settings.area;
      const float halfWidth = std::max({area.max.x, -bounds.min.x, bounds.max.x});
      bounds = {{-halfWidth, std::min(area.min.y, bounds.min.y)}, {halfWidth, std::max(area.max.y, bounds.max.y)}};
    }
    source = MakeArtSource(layers, bounds, {});
  }
  source.border = composer.settings.border;
  return source;
}

std::vector<std::string> GetArtNames() {
  std::vector<std::string> names;
  for (const auto& [name, recipe] : ArtRecipeStore::Get().All()) names.push_back(name);
  return names;
}

std::optional<ArtFigure> ComposeFigure(std::string_view figureName) {
  const RecipeComposer composer(figureName);
  if (!composer.HasRecipe()) return {};
  ArtFigure figure;
  for (const Layer& layer : composer.Layers()) {
    ArtFigure::Layer& figureLayer = figure.layers.emplace_back();
    figureLayer.name = layer.settings.name;
    figureLayer.pivot = {layer.pivot.x, -layer.pivot.y};
    figureLayer.hidden = layer.settings.hidden;
    const std::string& parentName = layer.settings.parentLayer;
    for (size_t i = 0; i < composer.Layers().size(); ++i)
      if (!parentName.empty() && composer.Layers()[i].settings.name == parentName) figureLayer.parent = int(i);
    if (layer.paintItems.empty()) continue;
    const std::string pictureName =
        figureLayer.name.empty() ? std::string(figureName) : fmt::format("{}#{}", figureName, figureLayer.name);
    const ArtSource picture = MakeArtSource({&layer}, GetBounds({&layer}), layer.pivot);
    const std::string content = fmt::format("{} {} {}", picture.svg, picture.pivot.x, picture.pivot.y);
    const auto firstWithSameContent = ArtRecipeStore::Get().pictureNamesByContent.emplace(content, pictureName).first;
    figureLayer.picture = firstWithSameContent->second;
  }
  return figure;
}

const std::string& FindClipSetName(std::string_view figureName) {
  static const std::set<std::string, CaseInsensitiveLess> clipSetNames = [] {
    const std::vector<std::string> names = FindAssetNames("clips");
    return std::set<std::string, CaseInsensitiveLess>(names.begin(), names.end());
  }();
  auto& clipSetCache = ArtRecipeStore::Get().clipSetsByFigure;
  if (const auto found = clipSetCache.find(figureName); found != clipSetCache.end()) return *found->second;

  static const std::string noClipSet;
  std::string recipeName(figureName);
  constexpr int maxInheritanceDepth = 8;
  for (int i = 0; i < maxInheritanceDepth; ++i) {
    if (const auto found = clipSetNames.find(recipeName); found != clipSetNames.end())
      return *(clipSetCache[std::string(figureName)] = &*found);
    const DataNode* recipe = ArtRecipeStore::Get().Find(recipeName);
    const DataNode* baseRecipe = recipe ? recipe->Find("use") : nullptr;
    if (!baseRecipe) break;
    const std::string_view folder = baseRecipe->text.find('/') == std::string_view::npos ? GetFolder(recipeName) : "";
    recipeName = std::string(folder) + std::string(baseRecipe->text);
  }
  return *(clipSetCache[std::string(figureName)] = &noClipSet);
}
