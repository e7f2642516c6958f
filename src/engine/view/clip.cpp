/*
 * Reads animation clips from JSON files and plays them on the parts of an object. LoadFile reads a
 * file at its first use, sorts the keys, replaces nested clips with their tracks and resolves the
 * clips of the states; the result stays in memory, so clips are passed around and compared by
 * address. ClipPlayer::Play binds the tracks of a clip to properties of objects, OnAnimationUpdate
 * then moves the time forward and sends events, and ApplyPose writes the values at the current
 * time. Animator builds on this: numbers, triggers and the end of a clip choose the next state,
 * whose clip it plays.
 */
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
void ReportErrorOnce(std::string text) {  // The same error could occur at every shot.
  // The texts are kept until the program ends, so a message about another clip or object still
  // appears once.
  static std::set<std::string> reportedTexts;
  if (reportedTexts.insert(text).second) LogError("{}", text);
}
}  // namespace

// ---- clips ----

namespace {
std::string GetErrorPrefix(std::string_view clip) {  // returns the file and line with which each report begins
  // The part after "#" names a clip within the file, so "door#open" leads to clips/door.json.
  // Without "#", `find` returns npos and the whole name is used.
  return AssetPath("clips/" + std::string(clip.substr(0, clip.find('#'))) + ".json:1");
}

// Tracks store all values as floats, even colours. A float can store the 24 bits of a colour exactly.
float ToNumber(Color color) { return float(color.r << 16 | color.g << 8 | color.b); }
// The reverse of ToNumber: 16711680 is 255 << 16 and becomes (255, 0, 0). The number holds no
// alpha, so the result is opaque, and a caller that needs the old alpha must keep it.
Color ToColor(float number) {
  const int bits = int(number);
  return {uint8_t(bits >> 16), uint8_t(bits >> 8), uint8_t(bits), 255};
}
// Each channel must be blended on its own. Halfway between red (0xFF0000) and black, the packed
// numbers would give 0x7F8000, which contains green.
[[gnu::noinline]] float BlendPackedColors(float from, float to, float ratio) {
  return ToNumber(Lerp(ToColor(from), ToColor(to), ratio));
}
}  // namespace

// A key is a list of a time, a value and optionally the name of a curve. Returning false rejects
// the key, which also happens if the name of the curve is unknown.
bool Codec<ClipKey>::Read(ClipKey& key, const DataNode& node, DataSource source) {
  const size_t count = node.CountChildren();
  if (!node.IsList() || count < 2 || count > 3) return false;
  auto part = node.begin();
  if (!::Read(key.time, *part, source)) return false;
  if (key.time < 0) return part->ReportError("a key can't come before 0 seconds"), false;
  ++part;
  // A text that is a colour is packed into a number. Everything else must be readable as a plain
  // number.
  if (Color color; part->IsText() && Color::Parse(part->text, color))
    key.value = ToNumber(color);
  else if (!::Read(key.value, *part, source))
    return false;
  // Without a third element, `ease` isn't set here. Where it is null, GetValueAt uses the curve of
  // the track.
  if (count == 2) return true;
  ++part;
  key.ease = Curve::FindByName(part->text);
  return key.ease != nullptr;
}

// A key doesn't know which property its track moves, so a colour is written as its packed number.
// Read accepts that as a plain number.
void Codec<ClipKey>::Write(const ClipKey& key, DataWriter& writer) {
  writer.BeginList();
  writer.Float(key.time);
  writer.Float(key.value);
  if (key.ease) ::Write(*key.ease, writer);
  writer.EndList();
}

// Needs keys sorted by time. Before the first key the first value holds, and after the last key
// the last one. In between, the curve of the later key shapes the change: with linear keys 10 at 0
// s and 20 at 2 s, the ratio at 0.5 s is 0.25 and the result 12.5.
float ClipTrack::GetValueAt(float time) const {
  if (keys.empty()) return 0;
  // Finds the first key that is later than `time`. Of several keys at the same time, the last one
  // counts, so a value can jump. As the next key is truly later than the previous one, the
  // division below can't be by zero.
  size_t nextKeyIndex = 0;
  while (nextKeyIndex < keys.size() && keys[nextKeyIndex].time <= time) ++nextKeyIndex;
  if (nextKeyIndex == 0) return keys.front().value;
  const ClipKey& previousKey = keys[nextKeyIndex - 1];
  // These values are switches or indices. A blend between pictures 0 and 2 would show picture 1.
  const bool changesOnlyAtKeys = property == ClipProperty::active || property == ClipProperty::picture;
  if (nextKeyIndex == keys.size() || changesOnlyAtKeys) return previousKey.value;
  const ClipKey& nextKey = keys[nextKeyIndex];
  const float ratio =
      (nextKey.ease ? *nextKey.ease : ease).GetValue((time - previousKey.time) / (nextKey.time - previousKey.time));
  if (property == ClipProperty::tint) return BlendPackedColors(previousKey.value, nextKey.value, ratio);
  return Lerp(previousKey.value, nextKey.value, ratio);
}

namespace {
void DelayKeys(ClipTrack& track, float seconds) {
  for (ClipKey& key : track.keys) key.time += seconds;
}

// The sort is stable because the order of keys with equal times matters: GetValueAt lets the last
// of them win.
void SortAndDelayKeys(Clip& clip) {
  std::stable_sort(clip.events.begin(), clip.events.end(), [](auto& a, auto& b) { return a.time < b.time; });
  for (ClipTrack& track : clip.tracks) {
    std::stable_sort(track.keys.begin(), track.keys.end(), [](auto& a, auto& b) { return a.time < b.time; });
    // Setting the delay to 0 ensures that a second call, as at the end of MergeNestedClips,
    // doesn't shift the keys again. A track with a nested clip keeps its delay, because
    // MergeNestedClips applies it to the nested keys and events.
    if (track.nestedClip.empty()) DelayKeys(track, std::exchange(track.delay, 0));
  }
}

// Appends the keys of `nextTrack` to `track`. First removes the keys of `track` that aren't earlier than the first key
// of `nextTrack`.
void AppendTrack(ClipTrack& track, ClipTrack nextTrack) {
  // Keys point to these curves, so they must outlive the tracks. Adding to the end of a deque
  // leaves references to its elements valid, which a vector wouldn't guarantee.
  static std::deque<Curve> storedCurves;
  // The joined track has keys of two tracks, which may have different curves. So each key stores the curve of its own
  // track.
  for (ClipTrack* changedTrack : {&track, &nextTrack}) {
    const Curve& ease = storedCurves.emplace_back(changedTrack->ease);
    for (ClipKey& key : changedTrack->keys)
      if (!key.ease) key.ease = &ease;
  }
  // Picture keys are indices into `pictureNames`. The names of `nextTrack` are appended, so with 3
  // names in `track`, its index 1 becomes 4. This must happen before the insertion below changes
  // the size.
  for (ClipKey& key : nextTrack.keys)
    if (nextTrack.property == ClipProperty::picture) key.value += float(track.pictureNames.size());
  track.pictureNames.insert(track.pictureNames.end(), nextTrack.pictureNames.begin(), nextTrack.pictureNames.end());
  // Neither track may be without keys here. MergeTracksIntoClip removes such tracks beforehand.
  const float nextStart = nextTrack.keys.front().time;
  // Must be computed before the keys are erased. If `track` goes linearly from 0 at 0 s to 10 at 2
  // s and `nextTrack` starts at 1 s, this key holds 5 at 1 s. So the first part of the movement
  // still heads for the right value, then jumps to the first value of `nextTrack`.
  const ClipKey lastKey{nextStart, track.GetValueAt(nextStart)};
  std::erase_if(track.keys, [&](const ClipKey& key) { return key.time >= nextStart; });
  track.keys.push_back(lastKey);
  track.keys.insert(track.keys.end(), nextTrack.keys.begin(), nextTrack.keys.end());
}

// Adds the tracks to the clip. Joins tracks that move the same property of the same part.
void MergeTracksIntoClip(Clip& clip, std::vector<ClipTrack> tracks) {
  std::erase_if(tracks, [](const ClipTrack& track) { return track.keys.empty(); });
  // With the tracks in order of their first key, AppendTrack gets the later track second, and the
  // joined keys stay sorted.
  std::stable_sort(tracks.begin(), tracks.end(),
                   [](auto& a, auto& b) { return a.keys.front().time < b.keys.front().time; });
  const auto mergeTrack = [&](ClipTrack track, ClipProperty property) {
    track.property = property;
    for (ClipTrack& existing : clip.tracks)
      if (existing.part == track.part && existing.property == property) return AppendTrack(existing, std::move(track));
    clip.tracks.push_back(std::move(track));
  };
  for (const ClipTrack& track : tracks) {
    // A scale track is split into its axes, so that it can be joined with a track that moves only
    // one of them.
    const bool scalesBothAxes = track.property == ClipProperty::scale;
    mergeTrack(track, scalesBothAxes ? ClipProperty::scaleX : track.property);
    if (scalesBothAxes) mergeTrack(track, ClipProperty::scaleY);
  }
}

// Declared here because the functions call each other: MergeNestedClips needs other clips, and
// loading their file merges the nested clips in it.
Clip& GetOrAddClip(std::string_view name);

// Replaces each track that has a `nestedClip` with the tracks and events of the nested clip.
void MergeNestedClips(Clip& clip) {
  // The clips whose merge has begun but not ended, shared by all levels of the recursion. If a
  // clip is met again while it is in this list, it contains itself, directly or through other
  // clips, and returning ends the recursion.
  static std::vector<const Clip*> openClips;
  if (std::count(openClips.begin(), openClips.end(), &clip))
    return LogError("{}: \"{}\" plays itself", GetErrorPrefix(clip.name), clip.name);
  const auto hasNestedClip = [](const ClipTrack& track) { return !track.nestedClip.empty(); };
  // A merged clip has no nested clips left, so merging it again ends here. Clips can therefore be
  // merged in any order and more than once.
  if (std::none_of(clip.tracks.begin(), clip.tracks.end(), hasNestedClip)) return;
  openClips.push_back(&clip);

  std::vector<ClipTrack> tracks;
  std::vector<ClipEvent> events = clip.events;
  for (ClipTrack& track : std::exchange(clip.tracks, {})) {
    if (!hasNestedClip(track)) {
      tracks.push_back(std::move(track));
      continue;
    }
    // A name that starts with "#" refers to the file of this clip: within "door#open", "#hit"
    // means "door#hit".
    Clip& nestedClip =
        GetOrAddClip(track.nestedClip.starts_with('#') ? clip.name.substr(0, clip.name.find('#')) + track.nestedClip
                                                       : track.nestedClip);
    // The nested clip may not have been merged yet, and its final tracks are needed for the copies
    // below.
    MergeNestedClips(nestedClip);
    for (ClipTrack nestedTrack : nestedClip.tracks) {
      // Paths become relative to the outer clip: part "arm" with nested part "hand" gives
      // "arm/hand". If either is empty, there must be no slash.
      nestedTrack.part = track.part + (track.part.empty() || nestedTrack.part.empty() ? "" : "/") + nestedTrack.part;
      DelayKeys(nestedTrack, track.delay);
      tracks.push_back(std::move(nestedTrack));
    }
    for (ClipEvent event : nestedClip.events) {
      // An event after the end of the nested clip moves to its end, as it does in
      // OnAnimationUpdate. With length 2, delay 1 and an event at 3 s, it is sent at 3 s of the
      // outer clip, not at 4 s.
      event.time = std::min(event.time, nestedClip.length) + track.delay;
      events.push_back(std::move(event));
    }
    clip.length = std::max(clip.length, track.delay + nestedClip.length);
  }

  clip.events = std::move(events);
  MergeTracksIntoClip(clip, std::move(tracks));
  // The nested events were added at the end, so they have to be sorted in. The playback relies on
  // events in order of time.
  SortAndDelayKeys(clip);
  openClips.pop_back();
}

// The content of a file in assets/clips: either a single clip, or the states of an Animator and their clips.
struct ClipFile {
  Clip clip;
  ClipSet clipSet;
};

// Returns the same entry for the same name until the program ends. If the file can't be loaded,
// the entry remains an empty clip of length 0, and loading isn't tried again.
ClipFile& LoadFile(std::string_view name) {
  // Adding entries to a map doesn't move the existing ones. Players and states keep pointers to
  // these clips, and the recursion below holds `file` while other files are added.
  static std::map<std::string, ClipFile, std::less<>> loaded;
  if (const auto found = loaded.find(name); found != loaded.end()) return found->second;
  // The entry is added before its nested clips are resolved. If two files refer to each other, the
  // second request finds this entry instead of loading endlessly.
  ClipFile& file = loaded[std::string(name)];
  file.clip.name = name;
  file.clip.length = 0;
  const auto data = DataFile::Load(AssetPath("clips/" + std::string(name) + ".json"));
  if (!data || !data->Root()) return file;
  if (data->Root()->Find("clips") || data->Root()->Find("states")) {
    Read(file.clipSet, *data->Root());
  } else {
    // The length was 0 for the case that loading fails. A file that doesn't state a length gets
    // the default.
    file.clip.length = Clip().length;
    Read(file.clip, *data->Root());
  }
  SortAndDelayKeys(file.clip);
  for (auto& [key, clip] : file.clipSet.clips) {
    // MergeNestedClips derives the file from this name when it resolves names that start with "#".
    clip.name = file.clip.name + "#" + key;
    SortAndDelayKeys(clip);
  }
  // Merging starts only after all clips of the file are named and sorted, because they may contain
  // each other in any order.
  MergeNestedClips(file.clip);
  for (auto& [key, clip] : file.clipSet.clips) MergeNestedClips(clip);
  for (AnimatorState& state : file.clipSet.states) {
    state.loadedClip = &Clip::Load(state.clip.starts_with('#') ? file.clip.name + state.clip : state.clip);
    // This is only reported. When the clip ends, OnClipEnded gets null for such a name and goes on
    // as if there were none.
    if (!state.next.empty() && !file.clipSet.Find(state.next))
      LogError("{}: \"{}\" goes on to \"{}\", which is no state", GetErrorPrefix(name), state.name, state.next);
  }
  return file;
}

// Always returns a clip. An unknown name after "#" is logged and then added as an empty clip of
// length 0, so later requests find it without another message.
Clip& GetOrAddClip(std::string_view name) {
  const size_t hashSignIndex = name.find('#');
  ClipFile& file = LoadFile(name.substr(0, hashSignIndex));
  if (hashSignIndex == std::string_view::npos) return file.clip;
  const std::string clipName(name.substr(hashSignIndex + 1));
  const auto found = file.clipSet.clips.find(clipName);
  if (found != file.clipSet.clips.end()) return found->second;
  LogError("clips/{}: there is no clip \"{}\"", file.clip.name, clipName);
  Clip& missingClip = file.clipSet.clips[clipName];
  missingClip.name = name;
  missingClip.length = 0;
  return missingClip;
}
}  // namespace

const Clip& Clip::Load(std::string_view name) { return GetOrAddClip(name); }

const ClipSet& ClipSet::Load(std::string_view name) { return LoadFile(name).clipSet; }

const AnimatorState* ClipSet::Find(std::string_view name) const {
  const auto found = std::find_if(states.begin(), states.end(), [&](auto& state) { return state.name == name; });
  return found == states.end() ? nullptr : &*found;
}

// ---- playing ----

// Frame times are rounded. So an event may be sent up to this many seconds early.
static constexpr float timeTolerance = 1e-4f;

// Starts the clip from its beginning, even if it is already the current one. An event at 0 s isn't
// sent here, but at the next update.
void ClipPlayer::Play(const Clip& nextClip) {
  secondsSinceBlendStart_ = 0;
  if (currentClip_ != &nextClip) {
    const int nextClipIndex = GetOrPrepareClip(nextClip);
    // Compares the old clip with the new one. So the new one must be prepared already, while
    // `currentClipIndex_` must still belong to the old one.
    RestorePropertiesNotInClip(nextClipIndex);
    currentClip_ = &nextClip;
    currentClipIndex_ = nextClipIndex;
  }
  clipTime_ = 0;
  nextEventIndex_ = 0;
  loopCount_ = 0;
  // OnAnimationUpdate and ApplyPose compare this number before and after calling other code, to
  // notice that it has started a clip.
  ++startCount_;
  isPlaying_ = true;
  if (IsEnabled()) ApplyPose();
}

// Shows the pose at a time without sending the events before it. Whether the clip is playing
// doesn't change; if there was no clip yet, the default one is started and stopped.
void ClipPlayer::JumpTo(float secondsSinceClipStart) {
  if (!currentClip_) Play(), Stop();
  const float time = std::clamp(secondsSinceClipStart, 0.f, currentClip_->length);
  // If the time stays the same, `nextEventIndex_` must too. Otherwise an event at exactly this
  // time could be sent twice.
  if (time != clipTime_) {
    clipTime_ = time;
    const std::vector<ClipEvent>& events = currentClip_->events;
    // With events at 0.5, 1 and 2 s, a jump to 1 s gives index 1, so the event at 1 s is still
    // sent by the next update.
    for (nextEventIndex_ = 0; nextEventIndex_ < events.size() && events[nextEventIndex_].time < time;)
      ++nextEventIndex_;
  }
  constexpr float longAgo = 1e6f;  // with this value, the figure doesn't blend from the previous pose
  secondsSinceBlendStart_ = longAgo;
  ApplyPose();
}

// Counts the current pass as a fraction: after 2 loops, 0.5 s into a clip of 2 s, the result is
// 2.25. A clip of length 0 has no fraction, so it counts 0 while playing and 1 afterwards.
float ClipPlayer::GetPlayedLoops() const {
  if (!currentClip_) return 0;
  return float(loopCount_) + (currentClip_->length > 0 ? clipTime_ / currentClip_->length : isPlaying_ ? 0 : 1);
}

void ClipPlayer::OnShown() {
  if (playOnShow && !clip.empty()) Play();
}

void ClipPlayer::OnAnimationUpdate(float seconds) {
  const Time& time = GetWorld().time;
  if (ignorePause && time.scale <= 0) seconds = time.realFrameSeconds;
  // This runs before the check below, so a blend can finish even if the clip has stopped.
  secondsSinceBlendStart_ += seconds;
  if (!isPlaying_ || seconds * speed <= 0) return;
  // Each pass of this loop handles one event, or the end of the clip. A frame can contain several events.
  for (int stepsWithoutTime = 0; isPlaying_ && speed > 0 && IsRunning();) {
    // Fetched again in each pass, because a listener may have started another clip.
    const std::vector<ClipEvent>& events = currentClip_->events;
    const bool isEvent = nextEventIndex_ < events.size();
    // Events after the end of the clip are sent at its end, before it loops or stops.
    const float nextTime =
        isEvent ? std::min(events[nextEventIndex_].time, currentClip_->length) : currentClip_->length;
    if (clipTime_ + seconds * speed < nextTime - timeTolerance) {
      clipTime_ += seconds * speed;
      break;
    }
    // Two clips of length 0 could start each other endlessly. So the loop stops after 100 steps without progress.
    stepsWithoutTime = nextTime > clipTime_ ? 0 : stepsWithoutTime + 1;
    if (stepsWithoutTime > 100) break;
    // Uses only the time up to the event; the rest is left for the next pass. At clip time 0.9,
    // speed 2 and 0.1 s left, an event at 1 takes 0.05 s. Due to the tolerance, `seconds` can fall
    // slightly below 0, and a later step then sets the clip time back by that amount.
    if (nextTime > clipTime_) seconds -= (nextTime - clipTime_) / speed, clipTime_ = nextTime;
    if (isEvent) {
      ApplyPose();  // a shot must start at the muzzle's position at that time
      // The index is increased before the listeners run. If one of them calls Play or JumpTo, the
      // index set there remains.
      event.Emit(events[nextEventIndex_++]);
    } else if (currentClip_->loop && currentClip_->length > 0) {
      clipTime_ = 0;
      nextEventIndex_ = 0;
      ++loopCount_;
    } else {
      // Must come before the listeners are called: if one starts a clip, that sets it to true
      // again, and the loop plays the new clip with the remaining time.
      isPlaying_ = false;
      // The line after the loop poses only playing clips, so the final pose has to be applied
      // here.
      ApplyPose();
      const int startCount = startCount_;
      ended.Emit();
      // If a listener has already started a clip, OnClipEnded must not replace it.
      if (startCount == startCount_ && IsRunning()) OnClipEnded();
    }
  }
  if (isPlaying_ && IsRunning()) ApplyPose();
}

// ---- poses ----

namespace {
Color* FindTint(const Object& object) {
  if (WidgetVisual* widget = object.Get<WidgetVisual>()) return &widget->tint;
  Visual* visual = object.Get<Visual>();
  return visual ? &visual->tint : nullptr;
}

// This function isn't inlined, so that GetProperty stays fast for positions, rotations and scales.
[[gnu::noinline]] float GetVisualProperty(const Object& object, ClipProperty property) {
  switch (property) {
    case ClipProperty::alpha:
      if (const Box* box = Box::Find(object)) return box->opacity;
      if (const Visual* visual = object.Get<Visual>()) return visual->tint.a / 255.f;
      return 1;
    case ClipProperty::amount:
      if (const Image* image = object.Get<Image>()) return image->fillRatio;
      return 1;
    case ClipProperty::tint:
      if (const Color* tint = FindTint(object)) return ToNumber(*tint);
      return 0;
    case ClipProperty::count:
      if (const Label* label = object.Get<Label>()) return label->GetMultiplierOfNumbersInText();
      return 1;
    // `picture` ends up here. Its constant 0 looks unchanged to RestorePropertiesNotInClip, which
    // therefore handles pictures separately.
    default: return 0;
  }
}

[[gnu::noinline]] void SetVisualProperty(const Object& object, ClipProperty property, float value) {
  switch (property) {
    case ClipProperty::alpha:
      if (Box* box = Box::Find(object))
        box->opacity = value;
      else if (Visual* visual = object.Get<Visual>())
        visual->tint = visual->tint.WithAlpha(value);
      return;
    case ClipProperty::amount:
      if (Image* image = object.Get<Image>()) image->fillRatio = value;
      return;
    case ClipProperty::tint:
      if (Color* tint = FindTint(object)) {
        // Tint tracks have no alpha. Without this, a tint track would make the object opaque and
        // undo an alpha track.
        const uint8_t alpha = tint->a;
        *tint = ToColor(value);
        tint->a = alpha;
      }
      return;
    case ClipProperty::count:
      if (Label* label = object.Get<Label>()) label->SetMultiplierOfNumbersInText(value);
      return;
    default: return;
  }
}

float GetProperty(const Object& object, ClipProperty property) {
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

void SetProperty(Object& object, ClipProperty property, float value) {
  switch (property) {
    case ClipProperty::x: return object.SetPosition({value, object.Position().y});
    case ClipProperty::y: return object.SetPosition({object.Position().x, value});
    case ClipProperty::rotation: return object.SetRotation(value);
    case ClipProperty::scaleX: return object.SetScale({value, object.Scale().y});
    case ClipProperty::scaleY: return object.SetScale({object.Scale().x, value});
    case ClipProperty::active: return object.SetActive(value != 0);
    default: return SetVisualProperty(object, property, value);
  }
}

// Whether the object has a figure. Clips can also move the layers of a figure, although layers aren't objects.
bool HasFigure(const Object& object) { return object.Get<Figure>() || object.Get<FigureImage>(); }

// Shows another picture on the object. If `pictureName` is "", shows the object's own picture again.
void OverridePicture(const Object& object, std::string_view pictureName) {
  if (Image* image = object.Get<Image>())
    image->OverridePicture(pictureName);
  else if (Sprite* sprite = object.Get<Sprite>())
    sprite->OverridePicture(pictureName);
}
}  // namespace

// Looks up the objects that the tracks move, once for each clip, and returns the index in
// `preparedClips_`. Tracks whose part isn't found are left out.
int ClipPlayer::GetOrPrepareClip(const Clip& clipToPrepare) {
  for (size_t i = 0; i < preparedClips_.size(); ++i)
    if (preparedClips_[i].clip == &clipToPrepare) return int(i);
  PreparedClip& targets = preparedClips_.emplace_back();
  targets.clip = &clipToPrepare;
  for (const ClipTrack& track : clipToPrepare.tracks) {
    Object* object = track.part.empty() ? &Owner() : Owner().Find(track.part);
    if (!object) {
      if (!HasFigure(Owner()))
        ReportErrorOnce(fmt::format("clips/{} moves \"{}\", which is not in \"{}\"", clipToPrepare.name, track.part,
                                    Owner().Name()));
      continue;
    }
    const auto addProperty = [&](ClipProperty property) {
      // All clips of this player share one entry for each property of an object. So
      // `valueWithoutClip` survives a change from one clip to another that moves the same
      // property.
      size_t i = 0;
      while (i < animatedProperties_.size() &&
             !(animatedProperties_[i].object == object && animatedProperties_[i].property == property))
        ++i;
      // A new entry belongs to a property that no prepared clip has moved, so its current value is
      // the one without a clip.
      if (i == animatedProperties_.size())
        animatedProperties_.push_back(
            {object, property, GetProperty(*object, property), GetProperty(*object, property)});
      targets.tracks.push_back({&track, int(i)});
    };
    // Both entries refer to the same track and follow each other, which lets ApplyPose calculate
    // the value once.
    if (track.property == ClipProperty::scale) {
      addProperty(ClipProperty::scaleX);
      addProperty(ClipProperty::scaleY);
    } else {
      addProperty(track.property);
    }
  }
  return int(preparedClips_.size()) - 1;
}

// Resets the properties that the current clip moves but the next clip doesn't, unless other code has changed them.
void ClipPlayer::RestorePropertiesNotInClip(int nextClipIndex) {
  if (currentClipIndex_ < 0) return;
  for (size_t i = 0; i < preparedClips_[currentClipIndex_].tracks.size(); ++i) {
    const int propertyIndex = preparedClips_[currentClipIndex_].tracks[i].propertyIndex;
    const auto changesProperty = [&](const PreparedClip::Track& track) { return track.propertyIndex == propertyIndex; };
    // This is a copy, because the calls below may run code that prepares another clip and so adds
    // to the list.
    const AnimatedProperty animated = animatedProperties_[propertyIndex];
    const bool isInNextClip = std::ranges::any_of(preparedClips_[nextClipIndex].tracks, changesProperty);
    if (!animated.object || isInNextClip) continue;
    if (animated.property == ClipProperty::picture) OverridePicture(*animated.object, "");
    // `clipValue` is what ApplyPose last read back. If a clip moved x from 10 to 13 and it is
    // still 13, it returns to 10; if it is now 20, other code has set it and it stays.
    const bool wasChangedByOtherCode = GetProperty(*animated.object, animated.property) != animated.clipValue;
    if (!wasChangedByOtherCode) SetProperty(*animated.object, animated.property, animated.valueWithoutClip);
  }
}

void ClipPlayer::ApplyPose() {
  const ClipTrack* previousTrack = nullptr;  // A track may move two properties, but its value is calculated only once.
  float trackValue = 0;
  // SetProperty may call code that starts another clip. Then the loop stops.
  for (size_t i = 0, startCount = startCount_;
       i < preparedClips_[currentClipIndex_].tracks.size() && startCount == size_t(startCount_); ++i) {
    const auto [track, index] = preparedClips_[currentClipIndex_].tracks[i];
    AnimatedProperty& animated = animatedProperties_[index];
    Object* object = animated.object.Get();
    if (!object) continue;
    if (std::exchange(previousTrack, track) != track) trackValue = track->GetValueAt(clipTime_);
    float value = trackValue;
    if (animated.property == ClipProperty::picture) {
      // The value is an index: negative values show the first picture, and values beyond the list
      // change nothing.
      if (const size_t name = size_t(std::max(0.f, value)); name < track->pictureNames.size())
        OverridePicture(*object, track->pictureNames[name]);
      continue;
    }
    // Positions are offsets, other properties are absolute. With x at 100 and a track value of 5,
    // x becomes 105. If other code then sets x to 200, this differs from `clipValue`, so 200
    // becomes the new base and x becomes 205.
    const float currentValue = GetProperty(*object, animated.property);
    if (currentValue != animated.clipValue)
      animated.valueWithoutClip = currentValue;  // other code has changed the property
    if (animated.property == ClipProperty::x || animated.property == ClipProperty::y)
      value += animated.valueWithoutClip;
    if (value != currentValue) SetProperty(*object, animated.property, value);
    // Reads the value back because a property may store it less exactly: an alpha of 0.5 doesn't
    // fit into 8 bits. Comparing with the unrounded value would look like a change by other code.
    // The entry is looked up again, since SetProperty may have led to new entries, which can
    // invalidate `animated`.
    animatedProperties_[index].clipValue = GetProperty(*object, animated.property);
  }
}

// ---- animators ----

// At the first call, loads the clip set, and sets the parameter "State" to the number of the first state.
const ClipSet& Animator::GetOrLoadClipSet() const {
  if (loadedClipSet_) return *loadedClipSet_;
  loadedClipSet_ = &ClipSet::Load(clipSet);
  // A negative number marks a state without a number, and then the parameter starts at 0.
  if (!loadedClipSet_->states.empty()) requestedStateNumber_ = std::max(0, loadedClipSet_->states.front().stateNumber);
  return *loadedClipSet_;
}

const AnimatorState* Animator::FindStateWithRequestedNumber() const {
  for (const AnimatorState& state : GetOrLoadClipSet().states)
    if (state.stateNumber == requestedStateNumber_) return &state;
  return nullptr;
}

// A number that was set while the object was hidden takes effect here. If the first state has no
// number, or no state has the requested one, the first state is entered.
void Animator::OnShown() {
  if (GetOrLoadClipSet().states.empty()) return;
  const AnimatorState* entryState = &GetOrLoadClipSet().states.front();
  const bool hasNumberedStates = entryState->stateNumber >= 0;
  const AnimatorState* numberedState = hasNumberedStates ? FindStateWithRequestedNumber() : nullptr;
  EnterState(numberedState ? *numberedState : *entryState);
}

void Animator::EnterState(const AnimatorState& state) {
  state_ = &state;
  // Entering any state discards a trigger that is still waiting.
  pendingState_ = nullptr;
  Play(*state.loadedClip);
}

// A looping clip has no end to wait for, so `mustFinish` is ignored for it. Otherwise the state
// could block all others for good.
bool Animator::MustFinishCurrentClip() const {
  return state_ && state_->mustFinish && IsPlaying() && !GetCurrentClip()->loop;
}

// A waiting trigger comes first, then the `next` state. After a state with a trigger or
// `mustFinish`, the state with the requested number follows, which may have changed in the
// meantime. If none of these exists, the last pose stays.
void Animator::OnClipEnded() {
  const AnimatorState* next = pendingState_;
  if (!next && !state_->next.empty()) next = GetOrLoadClipSet().Find(state_->next);
  const bool isTemporaryState = !state_->trigger.empty() || state_->mustFinish;
  if (!next && isTemporaryState) next = FindStateWithRequestedNumber();
  if (next) EnterState(*next);
}

void Animator::SetIntParameter(std::string_view name, int value) {
  if (name != "State") return ReportUnknownName("number", name);
  // Must come before the comparison and assignment: the first load sets the number to that of the
  // first state and would overwrite `value`.
  GetOrLoadClipSet();
  if (value == requestedStateNumber_) return;
  requestedStateNumber_ = value;
  const AnimatorState* nextState = FindStateWithRequestedNumber();
  // If the current clip must finish, the number is only stored, and OnClipEnded uses it later.
  if (nextState && nextState != state_ && !MustFinishCurrentClip()) EnterState(*nextState);
}

void Animator::SetTrigger(std::string_view name) {
  for (const AnimatorState& state : GetOrLoadClipSet().states) {
    if (state.trigger != name) continue;
    if (!MustFinishCurrentClip()) return EnterState(state);
    // Only one state can wait, so a later trigger replaces an earlier one.
    pendingState_ = &state;
    return;
  }
  ReportUnknownName("trigger", name);
}

// Withdraws a trigger only while it is waiting. A state that has already been entered goes on.
void Animator::ResetTrigger(std::string_view name) {
  if (pendingState_ && pendingState_->trigger == name) pendingState_ = nullptr;
}

// Unlike SetTrigger, this enters the state at once, even if the current clip should finish.
void Animator::PlayState(std::string_view name) {
  if (const AnimatorState* state = GetOrLoadClipSet().Find(name)) return EnterState(*state);
  ReportUnknownName("state", name);
}

void Animator::SetClipSet(std::string_view clipSetName) {
  if (clipSet == clipSetName) return;
  const bool isFirstClipSet = !loadedClipSet_;
  const int stateNumber = requestedStateNumber_;
  clipSet = clipSetName;
  loadedClipSet_ = nullptr;
  // These point into the old clip set, whose states don't belong to the new one.
  state_ = pendingState_ = nullptr;
  Stop();
  if (isFirstClipSet) return;  // OnShown will enter the new entry state
  GetOrLoadClipSet();
  // Loading has set the number to that of the new first state. The number requested before is put
  // back, so that the matching state of the new set is entered.
  requestedStateNumber_ = stateNumber;
  if (Owner().IsShown()) Animator::OnShown();
}

std::string_view Animator::GetStateName() const { return state_ ? std::string_view(state_->name) : std::string_view(); }

void Animator::ReportUnknownName(std::string_view what, std::string_view name) const {
  ReportErrorOnce(fmt::format("clips/{}: there is no {} \"{}\"", clipSet, what, name));
}
