// Small parts for templates.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/world/template.h"

// Sets the depth from the height, so that objects lower on the screen are in front.
class AlignDepthPosition : public Component {
 public:
  bool onlyOne = false;  // only once, when it is created
  FIELDS(onlyOne)
  void Align();
  void ResetAlign() { Owner().SetPosition({}); }  // nothing uses it yet

 protected:
  void OnCreated() override;
  void OnEnabledChanged() override;
  void LateFrame(float) override { Align(); }
};

// Nothing uses it yet. Calls back for named events of the ClipPlayer beside it.
class AnimationReceiver : public Component {
 public:
  void RegistReceiveEvent(const std::string& eventName, std::function<void()> callback);
  void Receive(const std::string& eventName);

 protected:
  void OnCreated() override;

 private:
  std::map<std::string, std::vector<std::function<void()>>> events_;
};

// Nothing uses it yet. Pulls the particles of the component beside it to an object.
class ParticleAttractor : public Component {
 public:
  Ref<Object> target;
  FIELDS(target)

 protected:
  void OnShown() override;
};

// Nothing uses it yet. For developers: shows the time of a frame in the upper left corner.
class FPSDisplay : public Component {
 protected:
  void OnCreated() override;
  void Frame(float seconds) override;

 private:
  float deltaTime_ = 0;  // seconds, smoothed
};
