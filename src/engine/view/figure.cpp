#include "engine/view/figure.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "engine/base/log.h"
#include "engine/draw/art.h"
#include "engine/view/clip.h"
#include "engine/world/of_world.h"

COMPONENT(Figure)

namespace {
// Seconds from one clip to the next. A strike must be there when its event comes; rest and steps have time.
constexpr float softening = 0.06f, calming = 0.2f;
constexpr size_t maxLayers = 28;

// Nothing waits for such a clip: it may run ahead, and be reached slowly.
bool IsFree(const Clip& clip) { return clip.loop && clip.events.empty() && clip.length > 0; }
}  // namespace

// What all figures of one name share.
struct FigureArt {
  using Pose = FigurePose::Layer;
  using Poses = std::array<Pose, maxLayers>;
  struct Layer {
    int parent;
    Vec2 place;  // of its pivot, from the parent's
    bool hidden;
    const Picture* picture;
  };
  std::vector<Layer> layers;      // in the order of drawing
  std::vector<int> parentsFirst;  // in the order of placing: one may move with another that is drawn later
  std::vector<std::string> names;
  float top = 0;  // above its feet

  void Rest(Poses& poses) const {
    for (size_t i = 0; i < layers.size(); ++i) poses[i] = {.alpha = layers[i].hidden ? 0.f : 1.f};
  }

  int Find(std::string_view layer) const {  // -1: there is none
    const auto found = std::find(names.begin(), names.end(), layer);
    return found == names.end() ? -1 : int(found - names.begin());
  }

  // Which layer each track of a clip moves; -1 for those that move objects.
  const std::vector<int>& Tracks(const Clip& clip) const {
    for (const auto& [known, tracks] : clips_)
      if (known == &clip) return tracks;
    std::vector<int> tracks;
    for (const ClipTrack& track : clip.tracks) tracks.push_back(track.part.empty() ? -1 : Find(track.part));
    return clips_.emplace_back(&clip, std::move(tracks)).second;
  }

  void Apply(const Clip& clip, float time, Poses& poses) const {
    Rest(poses);
    const std::vector<int>& tracks = Tracks(clip);
    for (size_t i = 0; i < tracks.size(); ++i) {
      if (tracks[i] < 0) continue;
      Pose& pose = poses[tracks[i]];
      const float value = clip.tracks[i].At(time);
      switch (clip.tracks[i].property) {
        case ClipProperty::x: pose.shift.x = value; break;
        case ClipProperty::y: pose.shift.y = value; break;
        case ClipProperty::rotation: pose.rotation = value; break;
        case ClipProperty::scale: pose.scale = {value, value}; break;
        case ClipProperty::scaleX: pose.scale.x = value; break;
        case ClipProperty::scaleY: pose.scale.y = value; break;
        case ClipProperty::alpha:
        case ClipProperty::active: pose.alpha = value; break;
        default: break;  // pictures, amounts and texts are no parts of a figure
      }
    }
  }

  static const FigureArt& Load(std::string_view name) {
    static std::map<std::string, FigureArt, std::less<>> loaded;
    if (const auto found = loaded.find(name); found != loaded.end()) return found->second;
    FigureArt& art = loaded[std::string(name)];
    const std::optional<ArtFigure> figure = FindFigure(name);
    if (!figure || figure->layers.size() > maxLayers) {
      if (figure) LogError("{} has more than {} layers", name, maxLayers);
      art.layers.push_back({-1, {}, false, &Picture::Load(name)});  // reports a missing one
      art.names.emplace_back();
      art.parentsFirst = {0};
      return art;
    }
    for (const ArtFigure::Layer& layer : figure->layers) {
      const Vec2 from = layer.parent < 0 ? Vec2() : figure->layers[layer.parent].pivot;
      art.layers.push_back({layer.parent, layer.pivot - from, layer.hidden,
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

void FigurePose::Begin(const Component& owner) {
  isNew_ = true;
  struct Last {
    float phase = 0;
  };
  float& last = PerWorld<Last>().phase;
  last = std::fmod(last + 0.618f, 1.f);  // those that come one after another are far apart
  phase_ = owner.Owner().Get<Animator>() ? last : 0;
}

void FigurePose::Draw(const Component& owner, std::string_view name, const Matrix& place, const PaintStyle& style,
                      Painter& painter) const {
  Art(name);
  if (!player_) player_ = owner.Owner().Get<ClipPlayer>();

  const size_t count = art_->layers.size();
  FigureArt::Poses poses;
  const Clip* clip = player_ ? player_->Current() : nullptr;
  if (clip) {
    const bool isFree = IsFree(*clip);
    const float time = player_->Position();
    art_->Apply(*clip, isFree ? std::fmod(time + phase_ * clip->length, clip->length) : time, poses);
    if (std::exchange(isNew_, false))
      previousPose_.clear();  // what was seen of it before belongs to another life
    else if (starts_ != player_->Starts())
      previousPose_ = seen_;
    starts_ = player_->Starts();
    const float ratio = player_->SinceStart() / (isFree ? calming : softening);
    for (size_t i = 0; i < count && ratio < 1 && previousPose_.size() == count; ++i) {
      Layer& pose = poses[i];  // but for what is hidden: eyes are open or shut
      pose.shift = Lerp(previousPose_[i].shift, pose.shift, ratio);
      pose.scale = Lerp(previousPose_[i].scale, pose.scale, ratio);
      pose.rotation = Lerp(previousPose_[i].rotation, pose.rotation, ratio);
    }
    seen_.assign(poses.begin(), poses.begin() + std::ptrdiff_t(count));
  } else if (seen_.size() == count) {
    std::ranges::copy(seen_, poses.begin());
  } else {
    art_->Rest(poses);
  }

  std::array<Matrix, maxLayers> places;
  for (const int i : art_->parentsFirst) {
    const FigureArt::Layer& layer = art_->layers[i];
    const Matrix own = Matrix::Compose(layer.place + poses[i].shift, poses[i].rotation, poses[i].scale);
    places[i] = (layer.parent < 0 ? place : places[layer.parent]) * own;
    if (layer.parent >= 0) poses[i].alpha *= poses[layer.parent].alpha;
  }
  // One who fades does it as a whole, or his head would shine through his hat. Clips fade layer by layer: those who
  // fall are too many, and gone too soon, for anybody to see that.
  const bool fades = style.tint.a < 255;
  if (fades) painter.BeginFade(float(style.tint.a) / 255);
  for (size_t i = 0; i < art_->layers.size(); ++i) {
    if (!art_->layers[i].picture || poses[i].alpha <= 0) continue;
    PaintStyle own = style;
    own.tint.a = uint8_t(std::lround(std::min(poses[i].alpha, 1.f) * 255));
    painter.Draw(*art_->layers[i].picture, places[i], own);
  }
  if (fades) painter.EndFade();
}

const FigureArt& FigurePose::Art(std::string_view name) const {
  if (!art_) art_ = &FigureArt::Load(name);
  return *art_;
}

float FigurePose::Top(std::string_view name) const { return Art(name).top; }

Vec2 FigurePose::EndOf(std::string_view name, std::string_view layer) const {
  const FigureArt& art = Art(name);
  int i = art.Find(layer);
  if (i < 0) return {};
  Vec2 end;
  if (const Picture* picture = art.layers[i].picture) {
    const Vec2 size = picture->Size();
    end = size.Times(Vec2{0.5f, 1} - picture->Pivot()) - Vec2{0, std::min(size.x, size.y) / 2};
  }
  for (; i >= 0; i = art.layers[i].parent) {
    const Layer pose = size_t(i) < seen_.size() ? seen_[i] : Layer();
    end = Matrix::Compose(art.layers[i].place + pose.shift, pose.rotation, pose.scale).Point(end);
  }
  return end;
}

Matrix Figure::GetTransform() const {
  const float unit = size * artUnit;
  return Owner().WorldMatrix() * Matrix::Compose({}, 0, {mirrored ? -unit : unit, unit});
}

void Figure::Draw(Painter& painter) const { pose_.Draw(*this, figure, GetTransform(), Style(), painter); }
