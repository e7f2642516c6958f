// Small parts for templates.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/world/template.h"

// Who stands lower on the screen stands in front: depth follows height.
class AlignDepthPosition : public Component {
 public:
  bool onlyOne = false;  // once, at its creation
  FIELDS(onlyOne)
  void Align();
  void ResetAlign() { Owner().SetPosition({}); }

 protected:
  void Created() override;
  void Switched() override;
  void LateFrame(float) override { Align(); }
};

// Hands the named events of the clip player beside it to whoever registered for them.
class AnimationReceiver : public Component {
 public:
  void RegistReceiveEvent(const std::string& eventName, std::function<void()> callback);
  void Receive(const std::string& eventName);

 protected:
  void Created() override;

 private:
  std::map<std::string, std::vector<std::function<void()>>> events_;
};

// Draws the particles beside it to an object.
class ParticleAttractor : public Component {
 public:
  Ref<Object> target;
  FIELDS(target)

 protected:
  void Shown() override;
};

// How long the frames take, in the upper left corner: for those who make the game.
class FPSDisplay : public Component {
 protected:
  void Created() override;
  void Frame(float seconds) override;

 private:
  float deltaTime_ = 0;  // seconds, smoothed
};
