/*
 * Draws the engine's basic visuals side by side, without any game around them. AddVisual gives
 * each figure, sprite, line, text or particle source a child object of its own, so that it can be
 * placed and turned alone. One sample shows still pictures, the other keeps effects running
 * through small components that the world updates.
 */
#include "engine/view/figure.h"
#include "engine/view/particles.h"
#include "samples/sample.h"

namespace {
// Adds a child named after the visual's type and gives it the part. The setup runs inside Add, and
// the returned part leads back to its object through Owner, which callers use for rotation and
// further components.
template <class T, class Setup>
T& AddVisual(Object& parent, Vec2 position, Setup setup) {
  Object& object = parent.AddChild(std::string(TypeName<T>()));
  object.SetPosition(position);
  return object.Add<T>([&](T& part) { setup(part); });
}
void AddLabel(Object& parent, Vec2 position, std::string text) {
  AddVisual<TextVisual>(parent, position, [&](TextVisual& label) {
    label.text = std::move(text);
    label.style.size = 42;
  });
}
}  // namespace

// The properties of sprites, lines and texts.
SAMPLE(Drawing) {
  Object& root = world.Root();
  struct Style {
    const char* name;
    Color tint;
    float flash;
    bool additive;
  };
  const Style styles[] = {
      {"plain", {}, 0, false}, {"tinted", {0x9f, 0xc8, 0xff, 255}, 0, false}, {"half flash", {}, 0.5f, false},
      {"flash", {}, 1, false}, {"faded", {255, 255, 255, 110}, 0, false},     {"light", {}, 0, true}};
  // Six figures stand 1.6 apart, from -4 to 4, each with its label 0.4 below.
  float x = -4;
  for (const Style& visualStyle : styles) {
    AddVisual<Figure>(root, {x, 6}, [&](Figure& figure) {
      figure.art = "figure/Knight";
      figure.size = 0.8f;
      figure.tint = visualStyle.tint, figure.flash = visualStyle.flash, figure.additive = visualStyle.additive;
    });
    AddLabel(root, {x, 5.6f}, visualStyle.name);
    x += 1.6f;
  }

  for (const auto& [y, width, closed] : {std::tuple(3.4f, 0.04f, false), {2.4f, 0.16f, false}, {1.2f, 0.3f, true}})
    AddVisual<LineVisual>(root, {-3, y}, [&](LineVisual& line) {
      line.points = {{-1.5f, 0}, {-0.5f, 0.7f}, {0, -0.2f}, {0.7f, 0.6f}, {1.6f, 0}};
      // A closed line is made by repeating its first point at the end.
      if (closed) line.points.push_back(line.points.front());
      line.width = width;
      line.tint = {0x3b, 0x2a, 0x20, 255};
    });
  AddVisual<Sprite>(root, {1, 2.4f}, [](Sprite& sprite) { sprite.picture = "ui/panel", sprite.size = {2.4f, 3}; });
  AddVisual<Sprite>(root, {1, 2.4f}, [](Sprite& sprite) { sprite.picture = "icon/Food_1008"; });
  // The same icon as before, but with a size of its own, and turned through its object.
  AddVisual<Sprite>(root, {3.6f, 2.4f},
                    [](Sprite& sprite) {
                      sprite.picture = "icon/Food_1008", sprite.size = {2.2f, 2.2f};
                    })
      .Owner()
      .SetRotation(20);

  // One text mixes colour, size, picture and bold tags with a line break and Korean letters, so
  // that they can be seen to work together.
  AddVisual<TextVisual>(root, {0, -1}, [](TextVisual& text) {
    text.text =
        "<color=#ff7a4a>Fire</color> and <size=90>large</size>, <sprite=ui/star> 12 별\n안녕하세요, <b>Chef</b>!";
    text.style.size = 56;
  });
  // The outline grows with the letters: size 90 gets 10, and size 36 gets 4. Only the first row,
  // at -3, lies above -4 and is tilted.
  for (const auto& [y, size] : {std::pair(-3.f, 90.f), {-4.2f, 60.f}, {-5.f, 36.f}, {-5.6f, 24.f}})
    AddVisual<TextVisual>(root, {0, y},
                          [&](TextVisual& text) {
                            text.text = "Critical 1,284! 치명타";
                            text.style = {.size = size, .color = {255, 226, 122, 255}, .outline = size / 9};
                          })
        .Owner()
        .SetRotation(y > -4 ? 6 : 0);
}

// Several particle recipes, which are repeated, and a trail behind a moving object.
SAMPLE(Particles) {
  // The recipes form rows of three, at x = -3.3, 0 and 3.3. The next step would be 6.6, which is
  // over 4, so x starts again and y drops from 7 to 2.
  float x = -3.3f, y = 7;
  for (const char* recipe : {"hit", "gift", "merge", "effect/aura-red", "reward", "confetti"}) {
    Particles& particleSource = AddVisual<Particles>(world.Root(), {x, y}, [&](Particles& particles) {
      particles.recipe = recipe;
      // With a fixed seed the particles fall the same way in each run.
      particles.seed = 5;
    });
    AddLabel(world.Root(), {x, y - 2}, recipe);
    struct Repeater : Component {
      Particles* particles = nullptr;
      void OnUpdate(float) override {
        // Starts the recipe again when it has ended. The component sits on the same object as the
        // particles, so its pointer stays valid as long as both are there.
        if (!particles->IsPlaying()) particles->Play();
      }
    };
    COMPONENT(Repeater)
    particleSource.Owner().Add<Repeater>([&](Repeater& repeater) { repeater.particles = &particleSource; });
    x += 3.3f;
    if (x > 4) x = -3.3f, y -= 5;
  }
  struct CircularMovement : Component {
    void OnUpdate(float) override {
      const float time = float(GetWorld().time.game);
      // The height swings twice as fast as the width, so the path is a lying eight: x runs from -3
      // to 3, y from -7 to -5, and it crosses itself at x = 0.
      Owner().SetPosition(Vec2{std::cos(time * 3) * 3, -6 + std::sin(time * 6)});
    }
  };
  COMPONENT(CircularMovement)
  AddVisual<Particles>(world.Root(), {}, [](Particles& particles) { particles.recipe = "trail"; })
      .Owner()
      .Add<CircularMovement>();
}
