// Clips are data, and part of the rules: a hero's shot, a monster's strike or a merge happens when the event of a clip is
// reached, with or without a window.
//
//   { "length": 0.4, "events": [{"time": 0.08, "name": "Hit"}],
//     "tracks": [{"part": "Arm", "property": "rotation", "keys": [[0, 0], [0.1, -80], [0.4, 0]]}] }
//
// A track moves a property of an object below the player's own, found by name, or of a layer of a figure.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/curve.h"
#include "engine/object.h"

struct ClipEvent {
  float time = 0;
  std::string name;
  int number = 0;
  FIELDS(time, name, number)
};

#define CLIP_PROPERTIES(X) \
  X(x, 0) X(y, 1) X(rotation, 2) X(scale, 3) X(scaleX, 4) X(scaleY, 5) X(alpha, 6) X(active, 7) X(picture, 8)
ENUM(ClipProperty, uint8_t, CLIP_PROPERTIES)

struct ClipTrack {
  std::string part;               // "" is the player's own object, or the whole figure
  ClipProperty property = ClipProperty::x;
  std::vector<Vec2> keys;         // (time, value); x and y are added to where the part stands
  Curve ease;                     // between two keys
  std::vector<std::string> names; // for pictures: the value counts into this list
  FIELDS(part, property, keys, ease, names)
  float At(float time) const;
};

struct Clip {
  std::string name;  // of its file, or its place in a set
  float length = 1;
  bool loop = false;
  std::vector<ClipEvent> events;  // in order of time
  std::vector<ClipTrack> tracks;
  FIELDS(length, loop, events, tracks)

  // assets/clips/<name>.json; "monster/slime#Attack" is one of a set. A missing one is reported once and gives an empty
  // clip of no length, which ends at once. Lives as long as the program.
  static const Clip& Load(std::string_view name);
};

// Plays one clip after another on its object.
class ClipPlayer : public Component {
 public:
  void Play(const Clip& clip);                       // from its start
  void Play(std::string_view clip) { Play(Clip::Load(clip)); }
  void Play() { Play(clip); }
  void Stop();                                       // keeps the pose
  bool IsPlaying() const { return playing_; }
  const Clip* Current() const { return current_; }
  float Position() const { return time_; }
  void Sample(float time);                           // poses the object; passes no events

  Signal<const ClipEvent&> event;                    // each event once, when its time is reached
  Signal<> ended;                                    // of a clip that does not loop, after its last event

  // settings
  std::string clip;          // the first one
  bool playOnShow = true;    // restarts whenever the object is shown
  float speed = 1;
  bool ignorePause = false;  // counts real seconds while the time scale is 0
  FIELDS(clip, playOnShow, speed, ignorePause)

 protected:
  void Shown() override;
  void ClipFrame(float seconds) override;
  void Advance(float seconds);

 private:
  const Clip* current_ = nullptr;
  float time_ = 0;
  bool playing_ = false;
  std::vector<std::pair<const Clip*, std::vector<Handle<Object>>>> targets_;  // of the tracks, found once a clip
};

// Which clip plays in which state, and what leads from one to another. Shared by all objects of a kind.
struct AnimatorState {
  std::string name;
  std::string clip;
  int value = -1;        // entered when the number "State" becomes this
  std::string trigger;   // entered when this trigger is set, from any state
  std::string next;      // after the clip's end; "" stays, and "State" decides for triggered ones
  FIELDS(name, clip, value, trigger, next)
};
struct AnimatorMap {
  std::vector<AnimatorState> states;  // the first is the entry
  FIELDS(states)
  static const AnimatorMap& Load(std::string_view name);  // assets/clips/<name>.json
};

// Showing its object restarts it at the entry state; a trigger restarts its state even if that is playing.
class Animator : public ClipPlayer {
 public:
  void SetNumber(std::string_view name, int value);
  int Number(std::string_view name) const;
  void SetTrigger(std::string_view name);
  void ResetTrigger(std::string_view name);
  void PlayState(std::string_view name);      // from its start
  std::string_view State() const;
  float StateProgress() const;                // 0..1, more than 1 where it looped

  std::string map;  // setting
  FIELDS_AFTER(ClipPlayer, map)

 protected:
  void Created() override;
  void Shown() override;
  void ClipFrame(float seconds) override;

 private:
  void Enter(const AnimatorState& state);
  const AnimatorMap* map_ = nullptr;
  const AnimatorState* state_ = nullptr;
  int value_ = 0;                             // the number "State"
  std::vector<std::pair<std::string, int>> numbers_;
};
