// Clips are keyframe animations, loaded from data files. They are also part of the rules: a hero's shot, a monster's
// strike or a merge happens when the clip reaches an event, with or without a window.
//
//   { "length": 0.4, "events": [{"time": 0.08, "name": "Hit"}],
//     "tracks": [{"part": "Arm", "property": "rotation", "keys": [[0, 0], [0.1, -80], [0.4, 0]]}] }
//
// A track moves one property of an object, or of a layer of a figure. The object is found by name below the object of
// the ClipPlayer. A property without a track has the value of the template, whatever was played before.
//
// A track may also play another clip, for its part and the objects below it, after its "delay". So one clip can control
// when the parts of a screen appear. Until then each part has the first pose of its own clip:
//
//   { "tracks": [{"part": "Ribbon", "clip": "ui/show#pop"}, {"part": "Card", "clip": "ui/show#rise", "delay": 0.12}] }
//
// Instead of one clip, a file may have a set of clips, and the states of an Animator that switch between them:
//
//   { "states": [{"name": "Idle", "clip": "#Idle", "value": 0},
//                {"name": "Attack", "clip": "#Attack", "trigger": "Attack"}],
//     "clips": {"Idle": {...}, "Attack": {...}} }
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/curve.h"
#include "engine/world/object.h"

struct ClipEvent {
  float time = 0;
  std::string name;
  int number = 0;
  FIELDS(time, name, number)
};

// `amount` is that of an Image. `count` is the share of a Label's numbers that is shown: "+60" is "+30" at 0.5.
// clang-format off
#define CLIP_PROPERTIES(X) \
  X(x, 0) X(y, 1) X(rotation, 2) X(scale, 3) X(scaleX, 4) X(scaleY, 5) X(alpha, 6) X(active, 7) X(picture, 8) \
  X(amount, 9) X(tint, 10) X(count, 11)
// clang-format on
ENUM(ClipProperty, uint8_t, CLIP_PROPERTIES)

// Written as [time, value]: [0.3, 1]. A third element is the curve towards this key, if it differs from the track's:
// [0.3, 1, "overshoot"]. The value of a tint is a colour: [0.3, "#ff8040"].
struct ClipKey {
  float time = 0, value = 0;
  const Curve* ease = nullptr;
};
template <>
struct Codec<ClipKey> {
  static bool Read(ClipKey& key, const DataNode& node, DataStyle style);
  static void Write(const ClipKey& key, DataWriter& writer);
};

struct ClipTrack {
  std::string part;  // name of the object; "" is that of the ClipPlayer
  ClipProperty property = ClipProperty::x;
  std::vector<ClipKey> keys;       // x and y are added to the part's position
  Curve ease;                      // between two keys; active and picture change at once, at the key
  std::vector<std::string> names;  // for pictures: the value is an index of this list
  std::string clip;                // instead of keys: another clip, played once; "#pop" is in the same file
  float delay = 0;                 // seconds before the track begins
  FIELDS(part, property, keys, ease, names, clip, delay)
  float At(float time) const;
};

struct Clip {
  std::string name;  // name of its file, or "file#name" in a set
  float length = 1;  // seconds; longer if a clip that it plays ends later
  bool loop = false;
  std::vector<ClipEvent> events;  // in order of time; events after the end come at the end
  std::vector<ClipTrack> tracks;  // including those of the clips that it plays
  FIELDS(length, loop, events, tracks)

  // Loads assets/clips/<name>.json. "monster/slime#Attack" is a clip of a set. A missing one is reported once and gives
  // an empty clip of length 0, which ends at once. Never freed.
  static const Clip& Load(std::string_view name);
};

// Plays clips on its object, one at a time. Each event is sent exactly once, in order, also if a frame skips several
// events or the clip loops. A listener of an event may start another clip, stop or slow this one, or destroy the
// object. The rest of the frame then counts for the clip that plays now, so that times stay exact at any speed.
class ClipPlayer : public Component {
 public:
  void Play(const Clip& clip);  // from the start; `clip` must exist longer than this component
  void Play(std::string_view name) { Play(Clip::Load(name)); }
  void Play() { Play(clip); }
  void Stop() { playing_ = false; }            // keeps the pose
  bool IsPlaying() const { return playing_; }  // also at speed 0
  const Clip* Current() const { return current_; }
  float Position() const { return time_; }  // seconds within the clip
  void Sample(float time);                  // jumps to this time and sets the pose; skipped events are not sent

  // For blending from one clip to the next: a number that changes when another clip begins, and the seconds since then.
  int Starts() const { return starts_; }
  float SinceStart() const { return sinceStart_; }

  Signal<const ClipEvent&> event;  // sent when the time of an event is reached
  Signal<> ended;                  // sent after the last event of a clip that doesn't loop

  // settings
  std::string clip;          // the first one
  bool playOnShow = true;    // restarts whenever the object is shown
  float speed = 1;           // 0 holds the clip
  bool ignorePause = false;  // counts real seconds while the time scale is 0
  FIELDS(clip, playOnShow, speed, ignorePause)

 protected:
  void OnShown() override;
  void ClipFrame(float seconds) override;
  virtual void PlayNext() {}  // called after the end, unless a listener has started another clip
  float LoopCount() const;    // how often the clip was played, with a fraction

 private:
  // A property that tracks change: its value without clips, and its value from the clip.
  struct Part {
    Handle<Object> object;
    ClipProperty property;
    float rest, posed;
  };
  // The tracks of a clip, and the index in parts_ of what each moves. Made when the clip is first played.
  struct Pose {
    const Clip* clip;
    std::vector<std::pair<const ClipTrack*, int>> moves;
  };
  int FindPose(const Clip& clip);
  void LeavePose(int next);
  void ApplyPose();

  const Clip* current_ = nullptr;
  float time_ = 0, sinceStart_ = 0;
  size_t nextEvent_ = 0;
  int loops_ = 0, starts_ = 0;
  bool playing_ = false;
  int pose_ = -1;
  std::vector<Pose> poses_;
  std::vector<Part> parts_;
};

// The states of an Animator: the clip of each, and what leads to it. Shared by all objects of a kind.
struct AnimatorState {
  std::string name;
  std::string clip;       // "#Attack" is a clip of the same file
  int value = -1;         // entered when the number "State" becomes this
  std::string trigger;    // entered when this trigger is set, from any state
  std::string next;       // after the clip's end; "" stays here, but if a trigger led here, the number "State" decides
  bool finishes = false;  // triggers and the number wait until its clip has ended; only PlayState doesn't
  FIELDS(name, clip, value, trigger, next, finishes)
  const Clip* loaded = nullptr;
};
struct AnimatorMap {
  std::vector<AnimatorState> states;  // the first one is the entry state
  std::map<std::string, Clip> clips;
  FIELDS(states, clips)
  static const AnimatorMap& Load(std::string_view name);  // assets/clips/<name>.json
  const AnimatorState* Find(std::string_view name) const;
};

// Switches clips by states. When its object is shown, it begins at the entry state. If that has a value, it begins at
// the state for the number "State" instead. A trigger restarts its state even if that is playing. While the component
// is switched off, the pose stays as it is.
class Animator : public ClipPlayer {
 public:
  void SetNumber(std::string_view name, int value);  // the only number is "State"
  void SetTrigger(std::string_view name);
  void ResetTrigger(std::string_view name);  // if it still waits for a state to finish. Nothing uses it yet
  void PlayState(std::string_view name);     // from its start, at once
  void SetMap(std::string_view name);        // uses other clips from now on; the number "State" stays
  std::string_view State() const;
  float StateProgress() const { return LoopCount(); }  // 0..1; more than 1 if the clip has looped

  std::string map;  // setting
  FIELDS_AFTER(ClipPlayer, map)

 protected:
  void OnShown() override;
  void PlayNext() override;

 private:
  const AnimatorMap& Map() const;
  void Enter(const AnimatorState& state);
  bool IsBusy() const;
  const AnimatorState* StateOfNumber() const;
  void ReportError(std::string_view what, std::string_view name) const;
  mutable const AnimatorMap* map_ = nullptr;
  const AnimatorState* state_ = nullptr;
  const AnimatorState* waiting_ = nullptr;
  mutable int value_ = 0;  // the number "State"; begins as the entry state's
};
