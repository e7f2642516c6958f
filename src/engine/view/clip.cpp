#include "engine/view/clip.h"

#include <algorithm>
#include <deque>
#include <set>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/world/world.h"

COMPONENT(ClipPlayer)
COMPONENT(Animator)

namespace {
void ReportErrorOnce(std::string text) {  // not at every shot
  static std::set<std::string> told;
  if (told.insert(text).second) LogError("{}", text);
}
}  // namespace

// ---- clips ----

namespace {
std::string FileOf(std::string_view clip) {  // as reports begin
  return AssetPath("clips/" + std::string(clip.substr(0, clip.find('#'))) + ".json:1");
}

// A colour without its alpha fits into a float.
float ToNumber(Color color) { return float(color.r << 16 | color.g << 8 | color.b); }
Color ToColor(float number) {
  const int bits = int(number);
  return {uint8_t(bits >> 16), uint8_t(bits >> 8), uint8_t(bits), 255};
}
[[gnu::noinline]] float Blend(float from, float to, float ratio) {
  return ToNumber(Lerp(ToColor(from), ToColor(to), ratio));
}
}  // namespace

bool Codec<ClipKey>::Read(ClipKey& key, const DataNode& node, DataStyle style) {
  const size_t count = node.Count();
  if (!node.IsList() || count < 2 || count > 3) return false;
  auto part = node.begin();
  if (!::Read(key.time, *part, style)) return false;
  if (key.time < 0) return part->ReportError("a key can't come before 0 seconds"), false;
  ++part;
  if (Color color; part->IsText() && Color::Parse(part->text, color))
    key.value = ToNumber(color);
  else if (!::Read(key.value, *part, style))
    return false;
  if (count == 2) return true;
  ++part;
  key.ease = Curve::Named(part->text);
  return key.ease != nullptr;
}

void Codec<ClipKey>::Write(const ClipKey& key, DataWriter& writer) {
  writer.BeginList();
  writer.Float(key.time);
  writer.Float(key.value);
  if (key.ease) ::Write(*key.ease, writer);
  writer.EndList();
}

float ClipTrack::At(float time) const {
  if (keys.empty()) return 0;
  size_t next = 0;
  while (next < keys.size() && keys[next].time <= time) ++next;
  if (next == 0) return keys.front().value;
  const ClipKey& from = keys[next - 1];
  if (next == keys.size() || property == ClipProperty::active || property == ClipProperty::picture) return from.value;
  const ClipKey& to = keys[next];
  const float ratio = (to.ease ? *to.ease : ease).At((time - from.time) / (to.time - from.time));
  if (property == ClipProperty::tint) return Blend(from.value, to.value, ratio);
  return Lerp(from.value, to.value, ratio);
}

namespace {
void Delay(ClipTrack& track, float seconds) {
  for (ClipKey& key : track.keys) key.time += seconds;
}

void Arrange(Clip& clip) {
  std::stable_sort(clip.events.begin(), clip.events.end(), [](auto& a, auto& b) { return a.time < b.time; });
  for (ClipTrack& track : clip.tracks) {
    std::stable_sort(track.keys.begin(), track.keys.end(), [](auto& a, auto& b) { return a.time < b.time; });
    if (track.clip.empty()) Delay(track, std::exchange(track.delay, 0));
  }
}

// From the first key of `next` on, the track is that one.
void AppendTrack(ClipTrack& track, ClipTrack next) {
  static std::deque<Curve> eases;
  for (ClipTrack* each : {&track, &next}) {  // from now on each key has its own
    const Curve& ease = eases.emplace_back(each->ease);
    for (ClipKey& key : each->keys)
      if (!key.ease) key.ease = &ease;
  }
  for (ClipKey& key : next.keys)
    if (next.property == ClipProperty::picture) key.value += float(track.names.size());
  track.names.insert(track.names.end(), next.names.begin(), next.names.end());
  const ClipKey end{next.keys.front().time, track.At(next.keys.front().time)};
  std::erase_if(track.keys, [&](const ClipKey& key) { return key.time >= end.time; });
  track.keys.push_back(end);
  track.keys.insert(track.keys.end(), next.keys.begin(), next.keys.end());
}

// Gives each property of a part one track, in which what comes later takes over.
void Combine(Clip& clip, std::vector<ClipTrack> all) {
  std::erase_if(all, [](const ClipTrack& track) { return track.keys.empty(); });
  std::stable_sort(all.begin(), all.end(), [](auto& a, auto& b) { return a.keys.front().time < b.keys.front().time; });
  const auto add = [&](ClipTrack track, ClipProperty property) {
    track.property = property;
    for (ClipTrack& known : clip.tracks)
      if (known.part == track.part && known.property == property) return AppendTrack(known, std::move(track));
    clip.tracks.push_back(std::move(track));
  };
  for (const ClipTrack& track : all) {
    const bool isBoth = track.property == ClipProperty::scale;
    add(track, isBoth ? ClipProperty::scaleX : track.property);
    if (isBoth) add(track, ClipProperty::scaleY);
  }
}

Clip& FindClip(std::string_view name);

// Takes over the tracks and events of the clips that this one plays: a player then needs to know only one.
void TakeOverClips(Clip& clip) {
  static std::vector<const Clip*> open;
  if (std::count(open.begin(), open.end(), &clip))
    return LogError("{}: \"{}\" plays itself", FileOf(clip.name), clip.name);
  const auto plays = [](const ClipTrack& track) { return !track.clip.empty(); };
  if (std::none_of(clip.tracks.begin(), clip.tracks.end(), plays)) return;
  open.push_back(&clip);

  std::vector<ClipTrack> all;
  std::vector<ClipEvent> events = clip.events;
  for (ClipTrack& track : std::exchange(clip.tracks, {})) {
    if (!plays(track)) {
      all.push_back(std::move(track));
      continue;
    }
    Clip& other =
        FindClip(track.clip.starts_with('#') ? clip.name.substr(0, clip.name.find('#')) + track.clip : track.clip);
    TakeOverClips(other);
    for (ClipTrack part : other.tracks) {
      part.part = track.part + (track.part.empty() || part.part.empty() ? "" : "/") + part.part;
      Delay(part, track.delay);
      all.push_back(std::move(part));
    }
    for (ClipEvent event : other.events) {
      event.time = std::min(event.time, other.length) + track.delay;
      events.push_back(std::move(event));
    }
    clip.length = std::max(clip.length, track.delay + other.length);
  }

  clip.events = std::move(events);
  Combine(clip, std::move(all));
  Arrange(clip);
  open.pop_back();
}

// One file: a clip, or a set of them with their states.
struct ClipFile {
  Clip clip;
  AnimatorMap map;
};

ClipFile& LoadFile(std::string_view name) {
  static std::map<std::string, ClipFile, std::less<>> loaded;
  if (const auto found = loaded.find(name); found != loaded.end()) return found->second;
  ClipFile& file = loaded[std::string(name)];
  file.clip.name = name;
  file.clip.length = 0;
  const auto data = DataFile::Load(AssetPath("clips/" + std::string(name) + ".json"));
  if (!data || !data->Root()) return file;
  if (data->Root()->Find("clips") || data->Root()->Find("states")) {
    Read(file.map, *data->Root());
  } else {
    file.clip.length = Clip().length;
    Read(file.clip, *data->Root());
  }
  Arrange(file.clip);
  for (auto& [key, clip] : file.map.clips) {
    clip.name = file.clip.name + "#" + key;
    Arrange(clip);
  }
  TakeOverClips(file.clip);
  for (auto& [key, clip] : file.map.clips) TakeOverClips(clip);
  for (AnimatorState& state : file.map.states) {
    state.loaded = &Clip::Load(state.clip.starts_with('#') ? file.clip.name + state.clip : state.clip);
    if (!state.next.empty() && !file.map.Find(state.next))
      LogError("{}: \"{}\" goes on to \"{}\", which is no state", FileOf(name), state.name, state.next);
  }
  return file;
}

Clip& FindClip(std::string_view name) {
  const size_t hash = name.find('#');
  ClipFile& file = LoadFile(name.substr(0, hash));
  if (hash == std::string_view::npos) return file.clip;
  const std::string key(name.substr(hash + 1));
  const auto found = file.map.clips.find(key);
  if (found != file.map.clips.end()) return found->second;
  LogError("clips/{}: there is no clip \"{}\"", file.clip.name, key);
  Clip& missing = file.map.clips[key];
  missing.name = name;
  missing.length = 0;
  return missing;
}
}  // namespace

const Clip& Clip::Load(std::string_view name) { return FindClip(name); }

const AnimatorMap& AnimatorMap::Load(std::string_view name) { return LoadFile(name).map; }

const AnimatorState* AnimatorMap::Find(std::string_view name) const {
  const auto found = std::find_if(states.begin(), states.end(), [&](auto& state) { return state.name == name; });
  return found == states.end() ? nullptr : &*found;
}

// ---- playing ----

// A frame adds up to a clip's time only nearly: what is this close counts as reached.
static constexpr float soon = 1e-4f;

void ClipPlayer::Play(const Clip& clip) {
  sinceStart_ = 0;
  if (current_ != &clip) {
    const int next = FindPose(clip);
    LeavePose(next);
    current_ = &clip;
    pose_ = next;
  }
  time_ = 0;
  nextEvent_ = 0;
  loops_ = 0;
  ++starts_;
  playing_ = true;
  if (IsEnabled()) ApplyPose();
}

void ClipPlayer::Sample(float time) {
  if (!current_) Play(), Stop();
  time = std::clamp(time, 0.f, current_->length);
  if (time != time_) {
    time_ = time;
    const std::vector<ClipEvent>& events = current_->events;
    for (nextEvent_ = 0; nextEvent_ < events.size() && events[nextEvent_].time < time;) ++nextEvent_;
  }
  sinceStart_ = 1e6f;  // there at once, not softly
  ApplyPose();
}

float ClipPlayer::LoopCount() const {
  if (!current_) return 0;
  return float(loops_) + (current_->length > 0 ? time_ / current_->length : playing_ ? 0 : 1);
}

void ClipPlayer::OnShown() {
  if (playOnShow && !clip.empty()) Play();
}

void ClipPlayer::ClipFrame(float seconds) {
  const Time& time = GetWorld().time;
  if (ignorePause && time.scale <= 0) seconds = time.realFrame;
  sinceStart_ += seconds;
  if (!playing_ || seconds * speed <= 0) return;
  // Once round for everything that happens on the way: an event, the end, a new beginning.
  for (int atOnce = 0; playing_ && speed > 0 && IsRunning();) {
    const std::vector<ClipEvent>& events = current_->events;
    const bool isEvent = nextEvent_ < events.size();
    const float until = isEvent ? std::min(events[nextEvent_].time, current_->length) : current_->length;
    if (time_ + seconds * speed < until - soon) {
      time_ += seconds * speed;
      break;
    }
    // Clips that start each other and take no time go on in the next frame.
    atOnce = until > time_ ? 0 : atOnce + 1;
    if (atOnce > 100) break;
    if (until > time_) seconds -= (until - time_) / speed, time_ = until;
    if (isEvent) {
      ApplyPose();  // a shot leaves from where the arm is at that moment
      event.Emit(events[nextEvent_++]);
    } else if (current_->loop && current_->length > 0) {
      time_ = 0;
      nextEvent_ = 0;
      ++loops_;
    } else {
      playing_ = false;
      ApplyPose();
      const int starts = starts_;
      ended.Emit();
      if (starts == starts_ && IsRunning()) PlayNext();
    }
  }
  if (playing_ && IsRunning()) ApplyPose();
}

// ---- poses ----

namespace {
Color* TintOf(const Object& object) {
  if (WidgetVisual* widget = object.Get<WidgetVisual>()) return &widget->tint;
  Visual* visual = object.Get<Visual>();
  return visual ? &visual->tint : nullptr;
}

// How a part is drawn. Apart from where it stands, which is asked far more often.
[[gnu::noinline]] float GetVisualProperty(const Object& object, ClipProperty property) {
  switch (property) {
    case ClipProperty::alpha:
      if (const Box* box = Box::Find(object)) return box->fade;
      if (const Visual* visual = object.Get<Visual>()) return visual->tint.a / 255.f;
      return 1;
    case ClipProperty::amount:
      if (const Image* image = object.Get<Image>()) return image->amount;
      return 1;
    case ClipProperty::tint:
      if (const Color* tint = TintOf(object)) return ToNumber(*tint);
      return 0;
    case ClipProperty::count:
      if (const Label* label = object.Get<Label>()) return label->Counted();
      return 1;
    default: return 0;
  }
}

[[gnu::noinline]] void SetLook(const Object& object, ClipProperty property, float value) {
  switch (property) {
    case ClipProperty::alpha:
      if (Box* box = Box::Find(object))
        box->fade = value;
      else if (Visual* visual = object.Get<Visual>())
        visual->tint = visual->tint.WithAlpha(value);
      return;
    case ClipProperty::amount:
      if (Image* image = object.Get<Image>()) image->amount = value;
      return;
    case ClipProperty::tint:
      if (Color* tint = TintOf(object)) {
        const uint8_t alpha = tint->a;
        *tint = ToColor(value);
        tint->a = alpha;
      }
      return;
    case ClipProperty::count:
      if (Label* label = object.Get<Label>()) label->Count(value);
      return;
    default: return;
  }
}

float Get(const Object& object, ClipProperty property) {
  switch (property) {
    case ClipProperty::x: return object.Position().x;
    case ClipProperty::y: return object.Position().y;
    case ClipProperty::rotation: return object.Rotation();
    case ClipProperty::scaleX: return object.Scale().x;
    case ClipProperty::scaleY: return object.Scale().y;
    case ClipProperty::active: return object.IsActive();
    default: return GetVisualProperty(object, property);
  }
}

void Set(Object& object, ClipProperty property, float value) {
  switch (property) {
    case ClipProperty::x: return object.SetPosition({value, object.Position().y});
    case ClipProperty::y: return object.SetPosition({object.Position().x, value});
    case ClipProperty::rotation: return object.SetRotation(value);
    case ClipProperty::scaleX: return object.SetScale({value, object.Scale().y});
    case ClipProperty::scaleY: return object.SetScale({object.Scale().x, value});
    case ClipProperty::active: return object.SetActive(value != 0);
    default: return SetLook(object, property, value);
  }
}

// The layers of a figure are no objects: it poses them itself when it is drawn.
bool HasFigure(const Object& object) { return object.Get<Figure>() || object.Get<FigureImage>(); }

void ShowPicture(const Object& object, std::string_view name) {  // "" is its own one
  if (Image* image = object.Get<Image>())
    image->Replace(name);
  else if (Sprite* sprite = object.Get<Sprite>())
    sprite->Replace(name);
}
}  // namespace

int ClipPlayer::FindPose(const Clip& clip) {
  for (size_t i = 0; i < poses_.size(); ++i)
    if (poses_[i].clip == &clip) return int(i);
  Pose& pose = poses_.emplace_back();
  pose.clip = &clip;
  for (const ClipTrack& track : clip.tracks) {
    Object* object = track.part.empty() ? &Owner() : Owner().Find(track.part);
    if (!object) {
      if (!HasFigure(Owner()))
        ReportErrorOnce(
            fmt::format("clips/{} moves \"{}\", which is not in \"{}\"", clip.name, track.part, Owner().Name()));
      continue;
    }
    const auto add = [&](ClipProperty property) {
      size_t i = 0;
      while (i < parts_.size() && !(parts_[i].object == object && parts_[i].property == property)) ++i;
      if (i == parts_.size()) parts_.push_back({object, property, Get(*object, property), Get(*object, property)});
      pose.moves.push_back({&track, int(i)});
    };
    if (track.property == ClipProperty::scale) {
      add(ClipProperty::scaleX);
      add(ClipProperty::scaleY);
    } else {
      add(track.property);
    }
  }
  return int(poses_.size()) - 1;
}

// What the next clip does not move goes back to where it stood, unless somebody else has moved it since.
void ClipPlayer::LeavePose(int next) {
  if (pose_ < 0) return;
  for (size_t i = 0; i < poses_[pose_].moves.size(); ++i) {
    const int index = poses_[pose_].moves[i].second;
    const auto& kept = poses_[next].moves;
    if (std::any_of(kept.begin(), kept.end(), [&](auto& move) { return move.second == index; })) continue;
    const Part part = parts_[index];
    if (!part.object) continue;
    if (part.property == ClipProperty::picture) ShowPicture(*part.object, "");
    if (Get(*part.object, part.property) == part.posed) Set(*part.object, part.property, part.rest);
  }
}

void ClipPlayer::ApplyPose() {
  const ClipTrack* latest = nullptr;  // one may move two properties
  float at = 0;
  // Showing a part can run anything, even another Play.
  for (size_t i = 0, starts = starts_; i < poses_[pose_].moves.size() && starts == size_t(starts_); ++i) {
    const auto [track, index] = poses_[pose_].moves[i];
    Part& part = parts_[index];
    Object* object = part.object.Get();
    if (!object) continue;
    if (std::exchange(latest, track) != track) at = track->At(time_);
    float value = at;
    if (part.property == ClipProperty::picture) {
      if (const size_t name = size_t(std::max(0.f, value)); name < track->names.size())
        ShowPicture(*object, track->names[name]);
      continue;
    }
    const float now = Get(*object, part.property);
    if (now != part.posed) part.rest = now;  // the game has put it elsewhere
    if (part.property == ClipProperty::x || part.property == ClipProperty::y) value += part.rest;
    if (value != now) Set(*object, part.property, value);
    parts_[index].posed = Get(*object, part.property);
  }
}

// ---- animators ----

// Others may use an animator before its own Created hook.
const AnimatorMap& Animator::Map() const {
  if (map_) return *map_;
  map_ = &AnimatorMap::Load(map);
  if (!map_->states.empty()) value_ = std::max(0, map_->states.front().value);
  return *map_;
}

const AnimatorState* Animator::StateOfNumber() const {
  for (const AnimatorState& state : Map().states)
    if (state.value == value_) return &state;
  return nullptr;
}

void Animator::OnShown() {
  if (Map().states.empty()) return;
  const AnimatorState* entry = &Map().states.front();
  const AnimatorState* chosen = entry->value >= 0 ? StateOfNumber() : nullptr;
  Enter(chosen ? *chosen : *entry);
}

void Animator::Enter(const AnimatorState& state) {
  state_ = &state;
  waiting_ = nullptr;
  Play(*state.loaded);
}

bool Animator::IsBusy() const { return state_ && state_->finishes && IsPlaying() && !Current()->loop; }

void Animator::PlayNext() {
  const AnimatorState* next = waiting_;
  if (!next && !state_->next.empty()) next = Map().Find(state_->next);
  if (!next && (!state_->trigger.empty() || state_->finishes)) next = StateOfNumber();
  if (next) Enter(*next);
}

void Animator::SetNumber(std::string_view name, int value) {
  if (name != "State") return ReportError("number", name);
  Map();
  if (value == value_) return;
  value_ = value;
  const AnimatorState* state = StateOfNumber();
  if (state && state != state_ && !IsBusy()) Enter(*state);
}

void Animator::SetTrigger(std::string_view name) {
  for (const AnimatorState& state : Map().states) {
    if (state.trigger != name) continue;
    if (!IsBusy()) return Enter(state);
    waiting_ = &state;
    return;
  }
  ReportError("trigger", name);
}

void Animator::ResetTrigger(std::string_view name) {
  if (waiting_ && waiting_->trigger == name) waiting_ = nullptr;
}

void Animator::PlayState(std::string_view name) {
  if (const AnimatorState* state = Map().Find(name)) return Enter(*state);
  ReportError("state", name);
}

void Animator::SetMap(std::string_view name) {
  if (map == name) return;
  const bool isFresh = !map_;
  const int value = value_;
  map = name;
  map_ = nullptr;
  state_ = waiting_ = nullptr;
  Stop();
  if (isFresh) return;  // begins as its new entry state says
  Map();
  value_ = value;
  if (Owner().IsShown()) Animator::OnShown();
}

std::string_view Animator::State() const { return state_ ? std::string_view(state_->name) : std::string_view(); }

void Animator::ReportError(std::string_view what, std::string_view name) const {
  ReportErrorOnce(fmt::format("clips/{}: there is no {} \"{}\"", map, what, name));
}
