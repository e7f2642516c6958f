#include "engine/view/figure.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "engine/base/log.h"
#include "engine/draw/art.h"
#include "engine/view/clip.h"
#include "engine/world/per_world.h"

COMPONENT(Figure)

namespace {
// How many seconds a figure takes to blend into a new clip. Looping clips without events use `slowBlendTime`.
constexpr float blendTime = 0.06f, slowBlendTime = 0.2f;
constexpr size_t maxLayers = 28;

// Nothing in the game depends on the progress of a looping clip without events. So the clip may begin at any of its
// frames.
bool IsLoopWithoutEvents(const Clip& clip) { return clip.loop && clip.events.empty() && clip.length > 0; }
}  // namespace

// The pictures and pivots of a figure's layers. All figures with the same name share them.
struct FigureArt {
  using Pose = FigurePose::Layer;
  using Poses = std::array<Pose, maxLayers>;
  struct Layer {
    int parent;
    Vec2 pivotOffset;  // position of the layer's pivot, relative to the parent's pivot
    bool hidden;
    const Picture* picture;
  };
  std::vector<Layer> layers;  // in drawing order
  // The indices of the layers, sorted so that each parent comes before its children.
  std::vector<int> parentsFirst;
  std::vector<std::string> names;
  float top = 0;  // the distance from the feet to the upper edge of the figure

  void ResetPoses(Poses& poses) const {
    for (size_t i = 0; i < layers.size(); ++i) poses[i] = {.alpha = layers[i].hidden ? 0.f : 1.f};
  }

  int Find(std::string_view layer) const {  // returns -1 if there is no such layer
    const auto found = std::find(names.begin(), names.end(), layer);
    return found == names.end() ? -1 : int(found - names.begin());
  }

  // For each track of the clip, returns the index of the layer that the track moves, or -1 if the track moves an
  // object.
  const std::vector<int>& GetLayersOfTracks(const Clip& clip) const {
    for (const auto& [cachedClip, layersOfTracks] : clips_)
      if (cachedClip == &clip) return layersOfTracks;
    std::vector<int> layersOfTracks;
    for (const ClipTrack& track : clip.tracks) layersOfTracks.push_back(track.part.empty() ? -1 : Find(track.part));
    return clips_.emplace_back(&clip, std::move(layersOfTracks)).second;
  }

  void Apply(const Clip& clip, float time, Poses& poses) const {
    ResetPoses(poses);
    const std::vector<int>& layersOfTracks = GetLayersOfTracks(clip);
    for (size_t i = 0; i < layersOfTracks.size(); ++i) {
      if (layersOfTracks[i] < 0) continue;
      Pose& pose = poses[layersOfTracks[i]];
      const float value = clip.tracks[i].GetValueAt(time);
      switch (clip.tracks[i].property) {
        case ClipProperty::x: pose.shift.x = value; break;
        case ClipProperty::y: pose.shift.y = value; break;
        case ClipProperty::rotation: pose.rotation = value; break;
        case ClipProperty::scale: pose.scale = {value, value}; break;
        case ClipProperty::scaleX: pose.scale.x = value; break;
        case ClipProperty::scaleY: pose.scale.y = value; break;
        case ClipProperty::alpha:
        case ClipProperty::active: pose.alpha = value; break;
        default: break;  // the other properties don't apply to layers
      }
    }
  }

  static const FigureArt& Load(std::string_view name) {
    static std::map<std::string, FigureArt, std::less<>> loaded;
    if (const auto found = loaded.find(name); found != loaded.end()) return found->second;
    FigureArt& art = loaded[std::string(name)];
    const std::optional<ArtFigure> figure = ComposeFigure(name);
    if (!figure || figure->layers.size() > maxLayers) {
      if (figure) LogError("{} has more than {} layers", name, maxLayers);
      art.layers.push_back({-1, {}, false, &Picture::Load(name)});  // Picture::Load reports a missing figure
      art.names.emplace_back();
      art.parentsFirst = {0};
      return art;
    }
    for (const ArtFigure::Layer& layer : figure->layers) {
      const Vec2 parentPivot = layer.parent < 0 ? Vec2() : figure->layers[layer.parent].pivot;
      art.layers.push_back({layer.parent, layer.pivot - parentPivot, layer.hidden,
                            layer.picture.empty() ? nullptr : &Picture::Load(layer.picture)});
      art.names.push_back(layer.name);
    }
    std::array<bool, maxLayers> added{};
    const auto add = [&](auto& self, int i) -> void {
      if (i < 0 || std::exchange(added[i], true)) return;
      self(self, art.layers[i].parent);
      art.parentsFirst.push_back(i);
    };
    for (size_t i = 0; i < art.layers.size(); ++i) add(add, int(i));
    for (size_t i = 0; i < art.layers.size(); ++i)
      if (const Picture* picture = art.layers[i].picture; picture && !art.layers[i].hidden)
        art.top = std::max(art.top, figure->layers[i].pivot.y + picture->Size().y * (1 - picture->Pivot().y));
    return art;
  }

 private:
  mutable std::vector<std::pair<const Clip*, std::vector<int>>> clips_;
};

void FigurePose::OnShown(const Component& owner) {
  isFirstDraw_ = true;
  struct LastInitialProgress {
    float ratio = 0;
  };
  float& lastInitialProgress = GetOrCreateForWorld<LastInitialProgress>().ratio;
  constexpr float goldenRatio = 0.618f;  // with this step, the phases of several figures are very different
  lastInitialProgress = std::fmod(lastInitialProgress + goldenRatio, 1.f);
  const bool hasAnimator = owner.Owner().Get<Animator>() != nullptr;
  initialLoopProgress_ = hasAnimator ? lastInitialProgress : 0;
}

void FigurePose::Draw(const Component& owner, std::string_view name, const Matrix& transform, const PaintStyle& style,
                      Painter& painter) const {
  GetArt(name);
  if (!player_) player_ = owner.Owner().Get<ClipPlayer>();

  const size_t count = art_->layers.size();
  FigureArt::Poses poses;
  const Clip* clip = player_ ? player_->GetCurrentClip() : nullptr;
  if (clip) {
    const bool isLoopWithoutEvents = IsLoopWithoutEvents(*clip);
    const float time = player_->GetClipTime();
    art_->Apply(*clip, isLoopWithoutEvents ? std::fmod(time + initialLoopProgress_ * clip->length, clip->length) : time,
                poses);
    if (std::exchange(isFirstDraw_, false))
      // An object that was hidden may now show another figure, so its new pose must not blend with the old pose.
      previousPose_.clear();
    else if (startCount_ != player_->GetStartCount())
      previousPose_ = drawnPose_;
    startCount_ = player_->GetStartCount();
    const float ratio = player_->GetSecondsSinceBlendStart() / (isLoopWithoutEvents ? slowBlendTime : blendTime);
    for (size_t i = 0; i < count && ratio < 1 && previousPose_.size() == count; ++i) {
      Layer& pose = poses[i];  // Alpha isn't blended: a layer such as the closed eyes is either visible or not.
      pose.shift = Lerp(previousPose_[i].shift, pose.shift, ratio);
      pose.scale = Lerp(previousPose_[i].scale, pose.scale, ratio);
      pose.rotation = Lerp(previousPose_[i].rotation, pose.rotation, ratio);
    }
    drawnPose_.assign(poses.begin(), poses.begin() + std::ptrdiff_t(count));
  } else if (drawnPose_.size() == count) {
    std::ranges::copy(drawnPose_, poses.begin());
  } else {
    art_->ResetPoses(poses);
  }

  std::array<Matrix, maxLayers> transforms;
  for (const int i : art_->parentsFirst) {
    const FigureArt::Layer& layer = art_->layers[i];
    const Matrix localTransform =
        Matrix::Compose(layer.pivotOffset + poses[i].shift, poses[i].rotation, poses[i].scale);
    transforms[i] = (layer.parent < 0 ? transform : transforms[layer.parent]) * localTransform;
    if (layer.parent >= 0) poses[i].alpha *= poses[layer.parent].alpha;
  }
  // A transparent figure fades like a single picture, so that its head isn't visible through its hat.
  const bool isTransparent = style.tint.a < 255;
  if (isTransparent) painter.BeginOpacityGroup(float(style.tint.a) / 255);
  for (size_t i = 0; i < art_->layers.size(); ++i) {
    if (!art_->layers[i].picture || poses[i].alpha <= 0) continue;
    PaintStyle layerStyle = style;
    layerStyle.tint.a = uint8_t(std::lround(std::min(poses[i].alpha, 1.f) * 255));
    painter.Draw(*art_->layers[i].picture, transforms[i], layerStyle);
  }
  if (isTransparent) painter.EndOpacityGroup();
}

const FigureArt& FigurePose::GetArt(std::string_view name) const {
  if (!art_) art_ = &FigureArt::Load(name);
  return *art_;
}

float FigurePose::GetTop(std::string_view name) const { return GetArt(name).top; }

Vec2 FigurePose::GetLayerTipPosition(std::string_view figureName, std::string_view layerName) const {
  const FigureArt& art = GetArt(figureName);
  const int layerIndex = art.Find(layerName);
  if (layerIndex < 0) return {};
  Vec2 tipPosition;
  if (const Picture* picture = art.layers[layerIndex].picture) {
    const Vec2 size = picture->Size(), topCenter = size.Times(Vec2{0.5f, 1} - picture->Pivot());
    tipPosition = topCenter - Vec2{0, std::min(size.x, size.y) / 2};
  }
  for (int i = layerIndex; i >= 0; i = art.layers[i].parent) {
    const Layer layerPose = size_t(i) < drawnPose_.size() ? drawnPose_[i] : Layer();
    const Matrix toParent =
        Matrix::Compose(art.layers[i].pivotOffset + layerPose.shift, layerPose.rotation, layerPose.scale);
    tipPosition = toParent.TransformPoint(tipPosition);
  }
  return tipPosition;
}

Matrix Figure::GetTransform() const {
  const float scale = size * worldUnitsPerArtUnit;
  return Owner().WorldMatrix() * Matrix::Compose({}, 0, {mirrored ? -scale : scale, scale});
}

void Figure::Draw(Painter& painter) const { pose_.Draw(*this, art, GetTransform(), GetPaintStyle(), painter); }
