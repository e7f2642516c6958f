// Clips are keyframe animations. They are data, and part of the rules: a hero's shot, a monster's strike or a merge
// happens when the event of a clip is reached, with or without a window.
//
//   { "length": 0.4, "events": [{"time": 0.08, "name": "Hit"}],
//     "tracks": [{"part": "Arm", "property": "rotation", "keys": [[0, 0], [0.1, -80], [0.4, 0]]}] }
//
// A track moves a property of an object below the player's own, found by name, or of a layer of a figure. What a clip
// has no track for stands as its template has it, whatever was played before.
//
// A track may also play another clip on its part and what is below it, from its "delay" on. So one clip tells when the
// parts of a screen come, and each waits in its first pose until then:
//
//   { "tracks": [{"part": "Ribbon", "clip": "ui/show#pop"}, {"part": "Card", "clip": "ui/show#rise", "delay": 0.12}] }
//
// A file may hold a whole set instead, and the states of an animator that lead from one clip to another:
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

// amount is that of an Image's filling, count the share of a Label's numbers that is shown: "+60" is "+30" at 0.5.
// clang-format off
#define CLIP_PROPERTIES(X) \
  X(x, 0) X(y, 1) X(rotation, 2) X(scale, 3) X(scaleX, 4) X(scaleY, 5) X(alpha, 6) X(active, 7) X(picture, 8) \
  X(amount, 9) X(tint, 10) X(count, 11)
// clang-format on
ENUM(ClipProperty, uint8_t, CLIP_PROPERTIES)

// Written [0.3, 1], or [0.3, 1, "overshoot"] if it is reached in another way than the track's keys are. The value of a
// tint is a colour: [0.3, "#ff8040"].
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
  std::string part;  // "" is the player's own object
  ClipProperty property = ClipProperty::x;
  std::vector<ClipKey> keys;       // x and y are added to where the part stands
  Curve ease;                      // between two keys; active and picture change at the key
  std::vector<std::string> names;  // for pictures: the value counts into this list
  std::string clip;                // instead of all these: another one, played once; "#pop" is one of the same file
  float delay = 0;                 // how much later all of it comes
  FIELDS(part, property, keys, ease, names, clip, delay)
  float At(float time) const;
};

struct Clip {
  std::string name;  // of its file, or its place in a set
  float length = 1;  // or until all clips that it plays have ended
  bool loop = false;
  std::vector<ClipEvent> events;  // in order of time; one behind the end comes at the end
  std::vector<ClipTrack> tracks;  // with those of the clips that it plays
  FIELDS(length, loop, events, tracks)

  // assets/clips/<name>.json; "monster/slime#Attack" is one of a set. A missing one is reported once and gives an empty
  // clip of no length, which ends at once. Lives as long as the program.
  static const Clip& Load(std::string_view name);
};

// Plays one clip after another on its object. Each event comes exactly once, in order, also when a frame jumps over
// several or a clip loops within it. Whoever hears an event may start another clip, stop or slow this one, or destroy
// the object; what is left of the frame counts for the clip that plays then, so that times stay exact at any speed.
class ClipPlayer : public Component {
 public:
  void Play(const Clip& clip);  // from its start; the clip must outlive the player
  void Play(std::string_view name) { Play(Clip::Load(name)); }
  void Play() { Play(clip); }
  void Stop() { playing_ = false; }            // keeps the pose
  bool IsPlaying() const { return playing_; }  // also at speed 0
  const Clip* Current() const { return current_; }
  float Position() const { return time_; }  // in seconds of the clip
  void Sample(float time);                  // goes there and poses the object; skipped events don't come

  // For who goes over softly from one clip to the next: whether another one has begun, and the seconds since.
  int Starts() const { return starts_; }
  float SinceStart() const { return sinceStart_; }

  Signal<const ClipEvent&> event;  // each event once, when its time is reached
  Signal<> ended;                  // of a clip that does not loop, after its last event

  // settings
  std::string clip;          // the first one
  bool playOnShow = true;    // restarts whenever the object is shown
  float speed = 1;           // 0 holds the clip
  bool ignorePause = false;  // counts real seconds while the time scale is 0
  FIELDS(clip, playOnShow, speed, ignorePause)

 protected:
  void Shown() override;
  void ClipFrame(float seconds) override;
  virtual void GoOn() {}  // after the end, unless a listener has started another clip
  float Rounds() const;   // how often the clip was played, with a fraction

 private:
  // A property that tracks move: where it stood before, and what a clip made of it.
  struct Part {
    Handle<Object> object;
    ClipProperty property;
    float rest, posed;
  };
  // The tracks of a clip and the parts that they move, by their place in parts_. Found when it is first played.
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
  int rounds_ = 0, starts_ = 0;
  bool playing_ = false;
  int pose_ = -1;
  std::vector<Pose> poses_;
  std::vector<Part> parts_;
};

// Which clip plays in which state, and what leads from one to another. Shared by all objects of a kind.
struct AnimatorState {
  std::string name;
  std::string clip;       // "#Attack" is one of the same file
  int value = -1;         // entered when the number "State" becomes this
  std::string trigger;    // entered when this trigger is set, from any state
  std::string next;       // after the clip's end; "" stays, but after a triggered one the number "State" decides
  bool finishes = false;  // plays to its end: triggers and the number wait until then, only PlayState doesn't
  FIELDS(name, clip, value, trigger, next, finishes)
  const Clip* loaded = nullptr;
};
struct AnimatorMap {
  std::vector<AnimatorState> states;  // the first is the entry
  std::map<std::string, Clip> clips;
  FIELDS(states, clips)
  static const AnimatorMap& Load(std::string_view name);  // assets/clips/<name>.json
  const AnimatorState* Find(std::string_view name) const;
};

// Showing its object restarts it at the entry state or, where that one has a value, at the state of the number "State".
// A trigger restarts its state even if that is playing. Switched off, the pose is frozen.
class Animator : public ClipPlayer {
 public:
  void SetNumber(std::string_view name, int value);  // there is one: "State"
  void SetTrigger(std::string_view name);
  void ResetTrigger(std::string_view name);  // one that still waits for a state to finish
  void PlayState(std::string_view name);     // from its start, at once
  void SetMap(std::string_view name);        // moves by other clips from now on; the number "State" stays
  std::string_view State() const;
  float StateProgress() const { return Rounds(); }  // 0..1, more than 1 where it looped

  std::string map;  // setting
  FIELDS_AFTER(ClipPlayer, map)

 protected:
  void Shown() override;
  void GoOn() override;

 private:
  const AnimatorMap& Map() const;
  void Enter(const AnimatorState& state);
  bool IsBusy() const;
  const AnimatorState* StateOfNumber() const;
  void Complain(std::string_view what, std::string_view name) const;
  mutable const AnimatorMap* map_ = nullptr;
  const AnimatorState* state_ = nullptr;
  const AnimatorState* waiting_ = nullptr;
  mutable int value_ = 0;  // the number "State"; begins as the entry state's
};
