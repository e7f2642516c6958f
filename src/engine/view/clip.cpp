#include "engine/view/clip.h"

#include <algorithm>
#include <set>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/view/figure_image.h"
#include "engine/world/world.h"

COMPONENT(ClipPlayer)
COMPONENT(Animator)

namespace {
void TellOnce(std::string text) {  // not at every shot
  static std::set<std::string> told;
  if (told.insert(text).second) LogError("{}", text);
}
}  // namespace

// ---- clips ----

float ClipTrack::At(float time) const {
  if (keys.empty()) return 0;
  size_t next = 0;
  while (next < keys.size() && keys[next].x <= time) ++next;
  if (next == 0) return keys.front().y;
  const Vec2 from = keys[next - 1];
  if (next == keys.size() || property == ClipProperty::active || property == ClipProperty::picture) return from.y;
  const Vec2 to = keys[next];
  return Lerp(from.y, to.y, ease.At((time - from.x) / (to.x - from.x)));
}

namespace {
void SortByTime(Clip& clip) {
  std::stable_sort(clip.events.begin(), clip.events.end(), [](auto& a, auto& b) { return a.time < b.time; });
  for (ClipTrack& track : clip.tracks)
    std::stable_sort(track.keys.begin(), track.keys.end(), [](Vec2 a, Vec2 b) { return a.x < b.x; });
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
  SortByTime(file.clip);
  for (auto& [key, clip] : file.map.clips) {
    clip.name = file.clip.name + "#" + key;
    SortByTime(clip);
  }
  for (AnimatorState& state : file.map.states) {
    state.loaded = &Clip::Load(state.clip.starts_with('#') ? file.clip.name + state.clip : state.clip);
    if (!state.next.empty() && !file.map.Find(state.next))
      LogError("clips/{}: \"{}\" goes on to \"{}\", which is no state", name, state.name, state.next);
  }
  return file;
}
}  // namespace

const Clip& Clip::Load(std::string_view name) {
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

const AnimatorMap& AnimatorMap::Load(std::string_view name) { return LoadFile(name).map; }

const AnimatorState* AnimatorMap::Find(std::string_view name) const {
  const auto found = std::find_if(states.begin(), states.end(), [&](auto& state) { return state.name == name; });
  return found == states.end() ? nullptr : &*found;
}

// ---- playing ----

// A frame adds up to a clip's time only nearly: what is this close counts as reached.
static constexpr float soon = 1e-4f;

void ClipPlayer::Play(const Clip& clip) {
  previous_ = current_;
  previousTime_ = time_;
  sinceStart_ = 0;
  if (current_ != &clip) {
    const int next = FindPose(clip);
    LeavePose(next);
    current_ = &clip;
    pose_ = next;
  }
  time_ = 0;
  nextEvent_ = 0;
  rounds_ = 0;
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
  previous_ = nullptr;  // there at once, not softly
  ApplyPose();
}

float ClipPlayer::Rounds() const {
  if (!current_) return 0;
  return float(rounds_) + (current_->length > 0 ? time_ / current_->length : playing_ ? 0 : 1);
}

void ClipPlayer::Shown() {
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
      event(events[nextEvent_++]);
    } else if (current_->loop && current_->length > 0) {
      time_ = 0;
      nextEvent_ = 0;
      ++rounds_;
    } else {
      playing_ = false;
      ApplyPose();
      const int starts = starts_;
      ended();
      if (starts == starts_ && IsRunning()) GoOn();
    }
  }
  if (playing_ && IsRunning()) ApplyPose();
}

// ---- poses ----

namespace {
float Get(const Object& object, ClipProperty property) {
  switch (property) {
    case ClipProperty::x: return object.Position().x;
    case ClipProperty::y: return object.Position().y;
    case ClipProperty::rotation: return object.Rotation();
    case ClipProperty::scaleX: return object.Scale().x;
    case ClipProperty::scaleY: return object.Scale().y;
    case ClipProperty::active: return object.IsActive();
    case ClipProperty::alpha:
      if (const Box* box = Box::Of(object)) return box->fade;
      if (const Visual* visual = object.Get<Visual>()) return visual->tint.a / 255.f;
      return 1;
    default: return 0;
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
    case ClipProperty::alpha:
      if (Box* box = Box::Of(object))
        box->fade = value;
      else if (Visual* visual = object.Get<Visual>())
        visual->tint = visual->tint.WithAlpha(value);
      return;
    default: return;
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
        TellOnce(fmt::format("clips/{} moves \"{}\", which is not in \"{}\"", clip.name, track.part, Owner().Name()));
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
  // Showing a part can run anything, even another Play.
  for (size_t i = 0, starts = starts_; i < poses_[pose_].moves.size() && starts == size_t(starts_); ++i) {
    const auto [track, index] = poses_[pose_].moves[i];
    Part& part = parts_[index];
    Object* object = part.object.Get();
    if (!object) continue;
    float value = track->At(time_);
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

void Animator::Shown() {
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

void Animator::GoOn() {
  const AnimatorState* next = waiting_;
  if (!next && !state_->next.empty()) next = Map().Find(state_->next);
  if (!next && (!state_->trigger.empty() || state_->finishes)) next = StateOfNumber();
  if (next) Enter(*next);
}

void Animator::SetNumber(std::string_view name, int value) {
  if (name != "State") return Complain("number", name);
  Map();
  if (value == value_) return;
  value_ = value;
  const AnimatorState* state = StateOfNumber();
  if (state && state != state_ && !IsBusy()) Enter(*state);
}

int Animator::Number(std::string_view name) const {
  Map();
  return name == "State" ? value_ : 0;
}

void Animator::SetTrigger(std::string_view name) {
  for (const AnimatorState& state : Map().states) {
    if (state.trigger != name) continue;
    if (!IsBusy()) return Enter(state);
    waiting_ = &state;
    return;
  }
  Complain("trigger", name);
}

void Animator::ResetTrigger(std::string_view name) {
  if (waiting_ && waiting_->trigger == name) waiting_ = nullptr;
}

void Animator::PlayState(std::string_view name) {
  if (const AnimatorState* state = Map().Find(name)) return Enter(*state);
  Complain("state", name);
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
  if (Owner().IsShown()) Animator::Shown();
}

std::string_view Animator::State() const { return state_ ? std::string_view(state_->name) : std::string_view(); }

void Animator::Complain(std::string_view what, std::string_view name) const {
  TellOnce(fmt::format("clips/{}: there is no {} \"{}\"", map, what, name));
}
