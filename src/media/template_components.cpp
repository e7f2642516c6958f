/*
 * Connects objects to the frame loop and to animation events through four independent components.
 * They set an object's depth from its height, pass clip events on to registered functions, pull
 * particles to a target, and show the smoothed frame time. Each one works on the object that owns
 * it and shares no state with the others.
 */
#include "media/template_components.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/world.h"

COMPONENT(AlignDepthPosition)
COMPONENT(AnimationReceiver)
COMPONENT(ParticleAttractor)
COMPONENT(FPSDisplay)

void AlignDepthPosition::OnCreated() {
  Align();
  if (onlyOne) SetEnabled(false);
}

void AlignDepthPosition::OnEnabledChanged() {
  if (IsEnabled()) Align();
}

void AlignDepthPosition::Align() {
  // Ignores rounding errors. They would change the depth in every frame.
  constexpr float maxRoundingError = 1e-4f;
  const float depthError = Owner().WorldPosition().y - Owner().WorldDepth();
  // Depth() is relative to the parent, so the world error is added to it instead of assigning the
  // world position. With world y 3, world depth 1 and own depth 0.5, the own depth becomes 2.5.
  if (std::abs(depthError) > maxRoundingError) Owner().SetDepth(Owner().Depth() + depthError);
}

void AnimationReceiver::OnCreated() {
  // Looks for the player once. Without a ClipPlayer at this moment, events only arrive through
  // direct calls of Receive.
  if (ClipPlayer* player = Owner().Get<ClipPlayer>())
    Listen(player->event, [this](const ClipEvent& event) { Receive(event.name); });
}

void AnimationReceiver::RegistReceiveEvent(const std::string& eventName, std::function<void()> callback) {
  // Callbacks run in the order of registration, and one that is registered twice runs twice.
  callbacksByEvent_[eventName].push_back(std::move(callback));
}

void AnimationReceiver::Receive(const std::string& eventName) {
  const auto eventCallbacks = callbacksByEvent_.find(eventName);
  if (eventCallbacks == callbacksByEvent_.end()) return;
  // A callback may add another callback for the same event, which is then called, too.
  const std::vector<std::function<void()>>& callbacks = eventCallbacks->second;
  // Reads the size again in each pass and uses an index, because a push_back during a callback
  // would make iterators invalid. The reference to the list stays valid even if a callback
  // registers a new event, since a std::map doesn't move its elements.
  for (size_t i = 0; i < callbacks.size(); ++i) {
    const std::function<void()> callback = callbacks[i];  // a copy, because the list may move its elements
    callback();
  }
}

void ParticleAttractor::OnShown() {
  constexpr float speed = 5;
  if (Particles* particles = Owner().Get<Particles>()) particles->PullTo(target.Get(), speed);
}

void FPSDisplay::OnCreated() {
  Object& fpsText = Owner().AddChild("FPS");
  // Takes no input, so that the text doesn't block buttons beneath it.
  fpsText.Add<Canvas>([](Canvas& canvas) { canvas.order = 2000, canvas.takesInput = false; });
  fpsText.Add<Label>([](Label& label) {
    label.style.size = Canvas::Size().y * 2 / 100;
    label.style.color = {0, 0, 128, 255};
    label.style.align = TextAlign::Left;
    constexpr float topOfScreen = 1;
    label.verticalAlignment = topOfScreen;
  });
}

void FPSDisplay::OnUpdate(float) {
  // Moves a tenth of the way to the latest value. The average starts at 0, so with frames of 16 ms
  // it shows 1.6 ms, then 3.0 ms, and needs about 22 frames to reach 90 percent. The lower limit
  // in the division below prevents dividing by 0.
  averageFrameSeconds_ += (GetWorld().time.realFrameSeconds - averageFrameSeconds_) * 0.1f;
  if (Label* label = Owner().Find<Label>("FPS"))
    label->SetText(
        fmt::format("{:.1f} ms ({:.0f} fps)", averageFrameSeconds_ * 1000, 1 / std::max(averageFrameSeconds_, 1e-4f)));
}
