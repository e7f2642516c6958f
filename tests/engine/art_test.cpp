/*
 * Follows a recipe from its text to the screen: ArtPath parses shapes, FindArt turns a recipe into
 * an SVG, ComposeFigure splits a figure into layers, and Figure draws these layers in the pose of
 * the current clip. TemporaryArt adds recipes under a name, and a lookup puts this name before the
 * slash. The tests of drawing use a RecordingPainter, which notes the transforms of the drawn
 * layers, and LoggedErrors collects the messages of faulty recipes. The last test goes through the
 * names that GetArtNames returns.
 */
#include "engine/draw/art.h"

#include <gmock/gmock.h>

#include "engine/draw/art_path.h"
#include "engine/draw/picture.h"
#include "engine/draw/picture_pixels.h"
#include "engine/files/folders.h"
#include "engine/recording_painter.h"
#include "engine/view/clip.h"
#include "engine/view/figure.h"
#include "engine/world/world.h"
#include "logged_errors.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
// Counts how often a part appears in a text.
int Count(std::string_view text, std::string_view part) {
  int count = 0;
  // The search continues one character after the start of the last hit, so overlapping hits count
  // separately: "aa" is found twice in "aaa".
  for (size_t at = text.find(part); at != std::string_view::npos; at = text.find(part, at + 1)) ++count;
  return count;
}

}  // namespace

TEST(ArtPath, HasTheseBounds) {
  // Curves reach less far than their control points: the cubic with controls at 40 peaks at 0.75 *
  // 40 = 30, the quadratic at 0.5 * 40 = 20. S and T mirror the previous control point, so their
  // second halves dip below zero. In "0 11 0 .01", the two flags of the arc stand together without
  // a space.
  const struct {
    const char* text;
    Rect bounds;
  } cases[] = {
      {"M10 20 L30 20 30 50 Z", {{10, 20}, {30, 50}}},
      {"m10,20h20v30l-20-10z m0 0 h-5", {{5, 20}, {30, 50}}},  // after "z", the path continues at its start
      {"M0 0 C0 40 40 40 40 0 S80 -40 80 0", {{0, -30}, {80, 30}}},
      {"M0 0 Q20 40 40 0 T80 0", {{0, -20}, {80, 20}}},
      {"M-10 0 A10 10 0 0 1 10 0", {{-10, -10}, {10, 0}}},
      {"M-10 0 A10 10 0 0 0 10 0", {{-10, 0}, {10, 10}}},
      {"M0 0 a10 10 0 11 0 .01", {{0, -10}, {20, 10}}},
      {"M0 0 A1 1 0 0 1 20 0", {{0, -10}, {20, 0}}},  // a radius that is too small is increased
      {"circle 5 5 10", {{-5, -5}, {15, 15}}},
      {"ellipse 0 0 10 4 90", {{-4, -10}, {4, 10}}},
      {"box 1 2 10 20 99", {{1, 2}, {11, 22}}},
  };
  for (const auto& [text, bounds] : cases) {
    ArtPath path;
    EXPECT_TRUE(path.Parse(text)) << text;
    const Rect found = path.Bounds();
    EXPECT_LT((found.min - bounds.min).Length(), 0.4f) << text << ": " << found.min.x << " " << found.min.y;
    EXPECT_LT((found.max - bounds.max).Length(), 0.4f) << text << ": " << found.max.x << " " << found.max.y;
  }
  // A path needs a move at its start and the full set of numbers for each command, and no numbers
  // may follow directly after Z.
  for (const char* text : {"", "10 20", "M10", "M1 2 L3", "M1 2 X3 4", "M1 2 Z 3 4", "circle 1 2", "L1 2"})
    EXPECT_FALSE(ArtPath().Parse(text)) << text;
}

TEST(Art, RecipesUseOthersAndReplaceTheirColours) {
  const TemporaryArt parts(R"({
    "gem": {"face": "#ff0000", "shapes": ["face box -10 -10 20 20", "flat face*0.5 circle 0 0 4"]},
    "pair": ["flat both #010203 circle 20 0 5"]
  })",
                           "part");
  const TemporaryArt art(R"({
    "ring": {"size": [100, 50], "shapes": [{"use": "gem", "at": [50, 25], "scale": 2}]},
    "blue": {"use": "ring", "face": "#0000ff"},
    "row": {"shapes": [{"use": "gem", "face": "#00ff00", "repeat": [3, 2], "step": [30, 30]}, "pair"]}
  })",
                         "test");
  // The lookup ignores upper and lower case, and the parts of the other recipe file are found
  // without its prefix.
  const ArtSource ring = *FindArt("test/ring"), blue = *FindArt("TEST/Blue"), row = *FindArt("test/row");
  EXPECT_EQ(ring.size, Vec2(100, 50));
  EXPECT_THAT(ring.svg, HasSubstr("#ff0000"));
  EXPECT_THAT(ring.svg, HasSubstr("#800000"));              // half as bright
  EXPECT_THAT(ring.svg, HasSubstr(R"(stroke-width="5")"));  // the width of the outline isn't scaled with the part
  EXPECT_THAT(blue.svg, HasSubstr("#0000ff"));
  // The colour given in blue passes through ring to the gem inside and replaces its red
  // completely.
  EXPECT_EQ(Count(blue.svg, "#ff0000"), 0);
  EXPECT_EQ(Count(row.svg, R"(fill="#00ff00")"), 6);
  // The picture reaches from the pair's left edge to the last gem's outline, with a margin of 1 unit on each side.
  EXPECT_EQ(row.size.x, 100);
  // The ink outline is drawn in front of the flat shapes.
  EXPECT_GT(ring.svg.find("stroke=\"#3b2a20\""), ring.svg.find("#800000"));
}

TEST(Art, ErrorsAreReportedWithFileAndLine) {
  const TemporaryArt art(R"({
    "color": ["nothing circle 0 0 5"],
    "path": ["ink circus 0 0 5"],
    "part": ["hat-of-nobody"],
    "loop": {"use": "loop"},
    "slip": {"use": "figure/hero", "colth": "#ffffff", "hat": "crown"},
    "inner": [{"cloth": "red", "shapes": ["cloth circle 0 0 5"]}, {"cloth": "red", "shapes": ["ink circle 0 0 5"]}]
  })",
                         "faulty");
  for (const auto& [name, message] :
       std::vector<std::pair<std::string, std::string>>{{"color", "faulty:2: there is no colour \"nothing\""},
                                                        {"path", "faulty:3: \"circus 0 0 5\" is no path"},
                                                        {"part", "faulty:4: there is no part \"hat-of-nobody\""},
                                                        {"loop", "faulty:5: this uses itself"},
                                                        {"slip", "faulty:6: no part has \"colth\""},
                                                        {"inner", "faulty:7: no part has \"cloth\""}}) {
    // The list is new for each case, so ElementsAre demands exactly one report. These faulty
    // recipes still give a picture, while an unknown name gives none.
    LoggedErrors reports;
    EXPECT_TRUE(FindArt("faulty/" + name));
    EXPECT_THAT(reports, ElementsAre(HasSubstr(message)));
  }
  EXPECT_FALSE(FindArt("faulty/missing"));
}

TEST(Art, FiguresShareAndArrangeTheirLayers) {
  const ArtFigure knight = *ComposeFigure("figure/Knight"), oni = *ComposeFigure("figure/Oni");
  const auto layer = [](const ArtFigure& figure, std::string_view name) {
    for (const ArtFigure::Layer& layer : figure.layers)
      if (layer.name == name) return layer;
    return ArtFigure::Layer();
  };
  EXPECT_EQ(knight.layers[layer(knight, "tool").parent].name, "armR");
  const auto getTool = [&](const char* hero) { return layer(*ComposeFigure(hero), "tool").picture; };
  EXPECT_EQ(getTool("figure/Gladiator"), getTool("figure/DragonKnight"));  // the same spear, stored once
  EXPECT_NE(layer(knight, "head").picture, layer(oni, "head").picture);
  EXPECT_EQ(layer(knight, "back").picture, "");
  EXPECT_TRUE(layer(knight, "lids").hidden);
  // The top of a mushroom is lower than that of a cactus, because their bodies have different anchors.
  EXPECT_LT(layer(*ComposeFigure("figure/Normal_Mushroom"), "top").pivot.y,
            layer(*ComposeFigure("figure/Normal_Cactus"), "top").pivot.y);
}

TEST(Figure, ClipsMoveItsLayers) {
  // The tool comes before its parent, the arm, and parentLayer names the parent, so a layer can be
  // drawn behind the one that moves it.
  const TemporaryArt art(R"({"guard": {
    "layers": [{"name": "tool", "pivot": [50, -40], "parentLayer": "arm"}, {"name": "arm", "pivot": [30, -70]}, {"name": "lids", "hidden": true}],
    "slots": [{"name": "tool", "layer": "tool", "at": [50, -40]}, {"name": "arm", "layer": "arm"}, {"name": "lids", "layer": "lids"}],
    "tool": ["ink box -5 -50 10 50"], "arm": ["ink circle 30 -70 10"], "lids": ["ink circle 0 0 7"]
  }})",
                         "test");
  static Clip raised, empty;
  raised.tracks.resize(1);
  raised.tracks[0].part = "arm";
  raised.tracks[0].property = ClipProperty::rotation;
  raised.tracks[0].keys = {{0, 90}};
  World world;
  Object& object = world.Root().AddChild("guard");
  object.SetPosition({5, 0});
  Figure& figure = object.Add<Figure>([](Figure& f) { f.art = "test/guard"; });
  ClipPlayer& player = object.Add<ClipPlayer>();

  // Draws the figure and compares the tool, the first layer. Drawing has an effect: the pose drawn
  // last is the one from which a later clip blends, so the order of these calls matters.
  const auto expect = [&](Vec2 tool, float degrees, const char* description) {
    RecordingPainter notebook;
    figure.Draw(notebook);
    ASSERT_EQ(notebook.transforms.size(), 2) << description;  // the lids are hidden
    const Matrix& transform = notebook.transforms[0];
    EXPECT_LT((transform.translation - tool).Length(), 1e-4f)
        << description << ": " << transform.translation.x << " " << transform.translation.y;
    EXPECT_GT(transform.TransformVector({0, 100}).Dot(DirectionOf(degrees)), 0.999f) << description;
  };
  expect({5.5f, 0.4f}, 90, "without a clip");
  player.Play(raised);
  // 100 units of art are 1 unit of the world, where y points up. The arm's pivot lies at (5.3,
  // 0.7), the tool 0.2 to the right and 0.3 below. A quarter turn makes this offset 0.3 right and
  // 0.2 up, which gives (5.6, 0.9). Mirroring at x = 5 then gives 4.4.
  expect({5.6f, 0.9f}, 180, "the tool moves with the arm");
  figure.mirrored = true;
  expect({4.4f, 0.9f}, 0, "mirrored");
  figure.mirrored = false;
  for (int i = 0; i < 30; ++i) world.PlayFrame(0.01);
  player.Play(empty);
  expect({5.6f, 0.9f}, 180, "another clip begins in the previous pose");
  for (int i = 0; i < 30; ++i) world.PlayFrame(0.01);
  expect({5.5f, 0.4f}, 90, "after the blending");
  player.Play(raised);
  player.Play(empty);
  expect({5.5f, 0.4f}, 90, "the clip before was never drawn");
  Figure& picture = object.AddChild("picture").Add<Figure>([](Figure& f) { f.art = "test/guard"; });
  player.Play(raised);
  for (int i = 0; i < 30; ++i) world.PlayFrame(0.01);
  expect({5.6f, 0.9f}, 180, "the figure moves again");
  picture.CopyPicture(figure);
  RecordingPainter notebook;
  picture.Draw(notebook);
  // The copy has the pose that was drawn last.
  EXPECT_LT((notebook.transforms[0].translation - Vec2{5.6f, 0.9f}).Length(), 1e-4f);
  object.SetActive(false);
  object.SetActive(true);
  player.Play(empty);
  expect({5.5f, 0.4f}, 90, "a figure that is shown again has no previous pose");
}

TEST(Figure, IdleClipsAreOutOfStepButAttacksAreOnTime) {
  World world;
  std::vector<Figure*> knights;
  for (int i = 0; i < 2; ++i) {
    Object& object = world.Root().AddChild("knight");
    object.Add<Animator>([](Animator& animator) { animator.clipSet = "figure/hero-swing"; });
    knights.push_back(&object.Add<Figure>([](Figure& figure) { figure.art = "figure/Knight"; }));
  }
  const auto run = [&](double seconds) {
    // The small tolerance prevents an extra frame when the sum of many 0.01 steps stays slightly
    // below the wanted time.
    for (double time = 0; time < seconds - 1e-6; time += 0.01) world.PlayFrame(0.01);
  };
  // Compares a point 50 units away from each layer's origin, so a turned layer counts as well as a
  // moved one.
  const auto difference = [](const std::vector<Matrix>& a, const std::vector<Matrix>& b) {
    float sum = 0;
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
      sum += (a[i].TransformPoint({0, 50}) - b[i].TransformPoint({0, 50})).Length();
    return sum;
  };
  const auto draw = [&](int knight) {
    RecordingPainter notebook;
    knights[knight]->Draw(notebook);
    return notebook.transforms;
  };
  run(1);
  EXPECT_GT(difference(draw(0), draw(1)), 0.02f);
  for (const Figure* knight : knights) knight->Owner().Get<Animator>()->SetTrigger("Attack");
  // After 0.08 seconds both knights must be in the same pose of the attack, although their idle
  // clips were at different points.
  run(0.08);
  EXPECT_LT(difference(draw(0), draw(1)), 1e-4f);
  // After the attack, the idle clips get out of step again, without a jump.
  run(0.27);
  std::vector<Matrix> previous = draw(0);
  // For 0.6 seconds, the pose may change by less than 0.015 per frame, so a jump back to the idle
  // clip would be noticed.
  for (int i = 0; i < 60; ++i) {
    run(0.01);
    const std::vector<Matrix> current = draw(0);
    EXPECT_LT(difference(previous, current), 0.015f) << i;
    previous = current;
  }
  EXPECT_GT(difference(draw(0), draw(1)), 0.02f);
}

TEST(Figure, UsesTheClipsOfTheNearestRecipe) {
  const TemporaryArt art(
      R"({"frog": {"use": "figure/monster-leap"}, "green-frog": {"use": "frog"}, "monster": {"use": "green-frog"},
             "stone": []})",
      "kinds");
  const TemporaryArt faulty(R"({"loop": {"use": "loop"}})", "faulty");
  // The chain is followed to the first recipe that has clips: monster uses green-frog, this uses
  // frog, and this uses figure/monster-leap. The name "monster" in another file doesn't lead to
  // figure/monster. A recipe that uses itself must give an empty name and not an endless search.
  const std::pair<const char*, const char*> cases[] = {{"kinds/frog", "figure/monster-leap"},
                                                       {"kinds/Monster", "figure/monster-leap"},
                                                       {"figure/Normal_Rabbit", "figure/monster-leap"},
                                                       {"figure/MONSTER", "figure/monster"},
                                                       {"kinds/stone", ""},
                                                       {"faulty/loop", ""},
                                                       {"kinds/nobody", ""}};
  for (const auto& [figure, clips] : cases) EXPECT_EQ(FindClipSetName(figure), clips) << figure;
}

TEST(Art, ARimMovesWithTheLayersThatItSurrounds) {
  const TemporaryArt art(R"({"bright": {"use": "figure/hero", "rim": "#123456", "tool": "sword"}})", "rim-test");
  const ArtFigure figure = *ComposeFigure("rim-test/bright");
  const auto findLayer = [&](std::string_view name) {
    for (size_t i = 0; i < figure.layers.size(); ++i)
      if (figure.layers[i].name == name) return int(i);
    return -1;
  };
  for (const std::string layer : {"body", "head", "tool"}) {
    const int rim = findLayer("rim-" + layer);
    ASSERT_GE(rim, 0) << layer;
    // The rim hangs on its layer and shares its pivot, so both turn together about the same point.
    EXPECT_EQ(figure.layers[size_t(rim)].parent, findLayer(layer));
    EXPECT_EQ(figure.layers[size_t(rim)].pivot, figure.layers[size_t(findLayer(layer))].pivot);
    // Layers are drawn in the order of the list, so a smaller index is further behind.
    EXPECT_LT(rim, findLayer("back")) << "the rim must be behind the figure";
  }
  EXPECT_EQ(findLayer("rim-shadow"), -1);
  EXPECT_THAT(FindArt("rim-test/bright#rim-head")->svg, HasSubstr("#123456"));
}

TEST(Art, AllPicturesOfTheGameAreValid) {
  const TemporaryFolders folders;
  LoggedErrors reports;
  for (const std::string& name : GetArtNames()) {
    const auto art = FindArt(name);
    ASSERT_TRUE(art) << name;
    // The sum of opposite borders, left with right and top with bottom, must be smaller than the
    // picture. With borders of 20 on both sides, a picture 40 wide would fail.
    const Vec2 borderSize = art->border.min + art->border.max;
    EXPECT_TRUE(borderSize.x < art->size.x && borderSize.y < art->size.y)
        << name << ": its border leaves nothing to stretch";
    // The scale makes the longer side 32 pixels: a picture of 128 by 64 becomes 32 by 16.
    const Pixels pixels = MakePixels(name, *art, 32 / std::max(art->size.x, art->size.y), false);
    EXPECT_TRUE(std::any_of(pixels.data.begin(), pixels.data.end(), [](uint32_t pixel) { return pixel != 0; }))
        << name << " is empty";
  }
  EXPECT_THAT(reports, ElementsAre());
}
