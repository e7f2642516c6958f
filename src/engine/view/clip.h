// Clips are keyframe animations, loaded from data files. They are also part of the rules: a hero's shot, a monster's
// attack or a merge happens when the clip reaches an event, with or without a window.
//
//   { "length": 0.4, "events": [{"time": 0.08, "name": "Hit"}],
//     "tracks": [{"part": "Arm", "property": "rotation", "keys": [[0, 0], [0.1, -80], [0.4, 0]]}] }
//
// A track moves one property of an object, or of a layer of a figure. The object is found by its name below the object
// of the ClipPlayer. A property without a track has its initial value, whatever was played before.
//
// A track may also play another clip, its "nestedClip", after a "delay". The nested clip moves the track's "part" and
// the objects below the part. In this way, one clip can let the parts of a screen appear one after another. During the
// delay, a part already has the first pose of the nested clip:
//
//   { "tracks": [{"part": "Ribbon", "nestedClip": "ui/show#pop"},
//                {"part": "Card", "nestedClip": "ui/show#rise", "delay": 0.12}] }
//
// Instead of one clip, a file may contain a set of clips, and the states of an Animator that switch between them:
//
//   { "states": [{"name": "Idle", "clip": "#Idle", "stateNumber": 0},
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

// The properties that a track can change. `amount` is the `fillRatio` of an Image. `count` multiplies the numbers in a
// Label.
#define CLIP_PROPERTIES(X) \
  X(x, 0)                  \
  X(y, 1)                  \
  X(rotation, 2)           \
  X(scale, 3) X(scaleX, 4) X(scaleY, 5) X(alpha, 6) X(active, 7) X(picture, 8) X(amount, 9) X(tint, 10) X(count, 11)
// clang-format on
ENUM(ClipProperty, uint8_t, CLIP_PROPERTIES)

// A key is written as [time, value] or [time, value, curve], for example [0.3, 1, "overshoot"]. The curve leads from
// the previous key to this key.
struct ClipKey {
  float time = 0, value = 0;
  const Curve* ease = nullptr;
};
template <>
struct Codec<ClipKey> {
  static bool Read(ClipKey& key, const DataNode& node, DataSource source);
  static void Write(const ClipKey& key, DataWriter& writer);
};

struct ClipTrack {
  std::string part;  // name of the object; "" is the object of the ClipPlayer
  ClipProperty property = ClipProperty::x;
  std::vector<ClipKey> keys;  // x and y are added to the part's position
  Curve ease;  // the curve between two keys; `active` and `picture` don't use it, but change at the time of the key
  std::vector<std::string> pictureNames;  // a key's value is an index in this list
  // Another clip that the track plays instead of its keys, or "". For example, "#pop" is the clip "pop" in the same
  // file.
  std::string nestedClip;
  float delay = 0;  // seconds before the track begins
  FIELDS(part, property, keys, ease, pictureNames, nestedClip, delay)
  float GetValueAt(float time) const;
};

struct Clip {
  std::string name;  // name of the clip's file, or "file#name" in a set
  float length = 1;  // in seconds; longer if a nested clip ends later
  bool loop = false;
  std::vector<ClipEvent> events;  // sorted by time; events after the end are sent at the end
  std::vector<ClipTrack> tracks;  // includes the tracks of the nested clips
  FIELDS(length, loop, events, tracks)

  // Loads assets/clips/<name>.json. "monster/slime#Attack" is the clip "Attack" in monster/slime.json. Returns an empty
  // clip if the clip is missing. Clips are never freed.
  static const Clip& Load(std::string_view name);
};

// Plays clips on its object, one at a time. Each event is sent exactly once and in order, even if a frame is so long
// that it contains several events. A listener of an event may start another clip, stop the clip, change the speed or
// destroy the object. If it starts another clip, the rest of the frame's time is used for that clip.
class ClipPlayer : public Component {
 public:
  void Play(const Clip& clip);  // plays from the start; `clip` must exist longer than this component
  void Play(std::string_view name) { Play(Clip::Load(name)); }
  void Play() { Play(clip); }
  void Stop() { isPlaying_ = false; }            // keeps the pose
  bool IsPlaying() const { return isPlaying_; }  // also true at speed 0
  const Clip* GetCurrentClip() const { return currentClip_; }
  float GetClipTime() const { return clipTime_; }  // seconds since the clip's start
  void JumpTo(float secondsSinceClipStart);  // jumps to this time and sets the pose, without sending the skipped events

  int GetStartCount() const { return startCount_; }  // how many clips have started
  // Returns the seconds since figures began to blend from the previous clip's pose to this clip's pose.
  float GetSecondsSinceBlendStart() const { return secondsSinceBlendStart_; }

  Signal<const ClipEvent&> event;  // sent when the time of an event is reached
  Signal<> ended;                  // sent after the last event of a clip that doesn't loop

  // These settings are read from data files.
  std::string clip;          // the clip that Play() plays
  bool playOnShow = true;    // plays the clip whenever the object is shown
  float speed = 1;           // 0 stops the clip at its current time
  bool ignorePause = false;  // uses real seconds while the time scale is 0
  FIELDS(clip, playOnShow, speed, ignorePause)

 protected:
  void OnShown() override;
  void OnAnimationUpdate(float seconds) override;
  virtual void OnClipEnded() {}  // called after the clip's end, unless a listener has started another clip
  float GetPlayedLoops() const;  // how many times the clip was played, such as 2.5

 private:
  // A property that is animated by at least one of the clips.
  struct AnimatedProperty {
    Handle<Object> object;
    ClipProperty property;
    float valueWithoutClip;
    float clipValue;  // the last value that a clip has set
  };
  // A clip, and the properties that its tracks change. These are properties of this object or of its children.
  struct PreparedClip {
    const Clip* clip;
    struct Track {
      const ClipTrack* clipTrack;
      int propertyIndex;  // an index in animatedProperties_
    };
    std::vector<Track> tracks;
  };
  int GetOrPrepareClip(const Clip& clip);
  void RestorePropertiesNotInClip(int nextClipIndex);
  void ApplyPose();

  const Clip* currentClip_ = nullptr;
  float clipTime_ = 0, secondsSinceBlendStart_ = 0;
  size_t nextEventIndex_ = 0;
  int loopCount_ = 0, startCount_ = 0;
  bool isPlaying_ = false;
  int currentClipIndex_ = -1;  // an index in preparedClips_; -1: no clip has been played
  std::vector<PreparedClip> preparedClips_;
  std::vector<AnimatedProperty> animatedProperties_;
};

// A state of an Animator. In each state, the Animator plays one clip.
struct AnimatorState {
  std::string name;
  std::string clip;      // "#Attack" is a clip in the same file
  int stateNumber = -1;  // the state is entered when the parameter "State" changes to this value
  std::string trigger;   // the state is entered from any other state when this trigger is set
  // The name of the state that follows when the clip ends. If `next` is "", the Animator stays in this state. But if
  // this state has a trigger or `mustFinish`, the Animator returns to the state whose `stateNumber` is equal to the
  // parameter "State".
  std::string next;
  // If true, triggers and new values of the parameter "State" have no effect until the clip ends.
  bool mustFinish = false;
  FIELDS(name, clip, stateNumber, trigger, next, mustFinish)
  const Clip* loadedClip = nullptr;
};
struct ClipSet {
  std::vector<AnimatorState> states;  // the first state is the entry state
  std::map<std::string, Clip> clips;
  FIELDS(states, clips)
  static const ClipSet& Load(std::string_view name);  // assets/clips/<name>.json
  const AnimatorState* Find(std::string_view name) const;
};

// Plays the clip of its current state. When its object is shown, the Animator enters the first state of the clip set.
// But if the first state has a `stateNumber`, the Animator enters the state whose `stateNumber` is equal to the
// parameter "State". A trigger starts the clip of its state again, even if the Animator is already in this state. While
// the component is disabled, the pose doesn't change.
class Animator : public ClipPlayer {
 public:
  void SetIntParameter(std::string_view name, int value);  // the only parameter is "State"
  void SetTrigger(std::string_view name);
  void ResetTrigger(std::string_view name);       // removes a trigger that still waits for a state to finish
  void PlayState(std::string_view name);          // enters a state at once, from the start of its clip
  void SetClipSet(std::string_view clipSetName);  // the parameter "State" keeps its value
  std::string_view GetStateName() const;
  float StateProgress() const { return GetPlayedLoops(); }  // 0..1; more than 1 if the clip has looped

  std::string clipSet;  // This setting is read from data files.
  FIELDS_AFTER(ClipPlayer, clipSet)

 protected:
  void OnShown() override;
  void OnClipEnded() override;

 private:
  const ClipSet& GetOrLoadClipSet() const;
  void EnterState(const AnimatorState& state);
  bool MustFinishCurrentClip() const;
  const AnimatorState* FindStateWithRequestedNumber() const;
  void ReportUnknownName(std::string_view what, std::string_view name) const;
  mutable const ClipSet* loadedClipSet_ = nullptr;
  const AnimatorState* state_ = nullptr;
  const AnimatorState* pendingState_ = nullptr;
  mutable int requestedStateNumber_ = 0;  // the parameter "State"; starts with the value of the entry state
};
