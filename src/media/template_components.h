// Small components for templates of the restaurant and the battle.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/world/template.h"

// Calculates the depth of an object from its position, so that objects further down on the screen are in front.
class AlignDepthPosition : public Component {
 public:
  bool onlyOne = false;  // aligns the object only when it is created, not in every frame
  FIELDS(onlyOne)
  void Align();
  void ResetAlign() { Owner().SetPosition({}); }  // moves the object to its parent's origin

 protected:
  void OnCreated() override;
  void OnEnabledChanged() override;
  void OnLateUpdate(float) override { Align(); }
};

// When an animation clip of this component's object reaches an event, calls the functions that are registered for the
// event.
class AnimationReceiver : public Component {
 public:
  void RegistReceiveEvent(const std::string& eventName, std::function<void()> callback);
  void Receive(const std::string& eventName);

 protected:
  void OnCreated() override;

 private:
  std::map<std::string, std::vector<std::function<void()>>> callbacksByEvent_;
};

// Pulls the particles of this component's object towards `target`.
class ParticleAttractor : public Component {
 public:
  Ref<Object> target;
  FIELDS(target)

 protected:
  void OnShown() override;
};

// Shows developers how long a frame takes, in the upper left corner of the screen.
class FPSDisplay : public Component {
 protected:
  void OnCreated() override;
  void OnUpdate(float seconds) override;

 private:
  float averageFrameSeconds_ = 0;  // smoothed over several frames
};
