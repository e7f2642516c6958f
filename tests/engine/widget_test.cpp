#include "engine/view/widgets/widget.h"

#include <gmock/gmock.h>

#include <sstream>

#include "allocations.h"
#include "engine/base/log.h"
#include "engine/view/lost_keys.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/list.h"
#include "engine/view/widgets/slider.h"
#include "engine/view/widgets/text_field.h"
#include "engine/world/template.h"
#include "engine/world/world.h"

using testing::ElementsAre;

namespace {
struct WidgetTest : testing::Test {
  WidgetTest() { Screen::Get().size = {1080, 1920}; }
  ~WidgetTest() override { Canvas::safeAreaInsets = {}; }

  Object& Make(std::string_view children, std::string canvas = R"("Canvas": {})") {
    return Template::Parse("{\"name\": \"Page\", " + canvas + ", \"children\": [" + std::string(children) + "]}",
                           "page.json")
        ->CreateObject(world.Root());
  }
  // [left, bottom, right, top] in canvas units, rounded.
  static std::string Area(const Box* box) {
    if (!box) return "missing";
    const Rect area = box->CanvasArea();
    const auto round = [](float value) { return std::lround(value); };
    return fmt::format("{} {} {} {}", round(area.min.x), round(area.min.y), round(area.max.x), round(area.max.y));
  }
  static std::string Area(const Object& page, std::string_view name) { return Area(page.Find<Box>(name)); }
  World world;
};
}  // namespace

TEST_F(WidgetTest, LayoutsGiveTheseAreas) {
  struct Case {
    std::string_view description, children;
    std::vector<std::pair<std::string_view, std::string_view>> areas;
  };
  const Case cases[] = {
      {"a point as anchor, and the pivot at that point",
       R"({"name": "a", "Box": {"anchor": [0, 1], "pivot": [0, 1], "position": [20, -30], "size": [100, 50]}})",
       {{"a", "-520 880 -420 930"}}},
      {"an area as anchor with margins, and a child with an area of it",
       R"({"name": "a", "Box": {"anchor": [0, 0, 1, 0.5], "margin": [40, 60, 40, 0]}, "children": [
            {"name": "b", "Box": {"anchor": [0.5, 0, 1, 1]}}]})",
       {{"a", "-500 -900 500 0"}, {"b", "0 -900 500 0"}}},
      {"a panel is as high as its column, which contains a text with several lines",
       R"({"name": "panel", "Box": {}, "Column": {"padding": [10, 10, 10, 10], "spacing": [0, 5]}, "children": [
            {"name": "title", "Box": {"size": [130, 40]}},
            {"name": "text", "Box": {"anchor": [0, 0, 1, 1]}, "Label": {"maxWidth": 100, "text": "aaaa bbbb cccc",
                                                                     "style": {"size": 40, "lineSpacing": 1}}},
            {"name": "foot", "Box": {"size": [80, 20]}}]})",
       {{"panel", "-75 -105 75 105"},
        {"title", "-65 55 65 95"},
        {"text", "-65 -70 65 50"},
        {"foot", "-40 -95 40 -75"}}},
      {"flexible children share the free space of a row, and hidden children take none",
       R"({"name": "row", "Box": {"size": [500, 100]}, "Row": {"spacing": [10, 0], "align": [0, 1]}, "children": [
            {"name": "a", "Box": {"size": [80, 40]}}, {"name": "no", "active": false, "Box": {"size": [80, 40]}},
            {"name": "b", "Box": {"size": [0, 40], "flexible": 1}}, {"name": "c", "Box": {"size": [0, 40], "flexible": 3}},
            {"name": "free", "Box": {"ignoreLayout": true, "size": [20, 20]}}]})",
       {{"a", "-250 10 -170 50"}, {"b", "-160 10 -60 50"}, {"c", "-50 10 250 50"}, {"free", "-10 -10 10 10"}}},
      {"the children of a row without flexible ones are aligned",
       R"({"name": "row", "Box": {"size": [500, 100]}, "Row": {"align": [1, 0.5]}, "children": [
            {"name": "a", "Box": {"size": [80, 40]}}, {"name": "b", "Box": {"anchor": [0, 0, 0, 1], "size": [20, 0]}}]})",
       {{"a", "150 -20 230 20"}, {"b", "230 -50 250 50"}}},
      {"a text gets narrower if its row is too long",
       R"({"name": "row", "Box": {"size": [200, 100]}, "Row": {}, "children": [
            {"name": "a", "Box": {"size": [80, 40]}},
            {"name": "b", "Label": {"text": "2 hours 49 minutes", "style": {"size": 40, "lineSpacing": 1}, "wrap": false}}]})",
       {{"a", "-100 -20 -20 20"}, {"b", "-20 -50 100 50"}}},
      {"a grid with a last row that isn't full, inside a fitting column",
       R"({"name": "column", "Box": {"size": [320, 0]}, "Column": {}, "children": [
            {"name": "grid", "Box": {"anchor": [0, 0, 1, 1]}, "Grid": {"cellSize": [100, 60], "spacing": [10, 10]},
             "children": [
              {"name": "a", "Box": {"anchor": [0, 0, 1, 1]}}, {"name": "b", "Box": {"size": [20, 20]}},
              {"name": "c", "Box": {}}, {"name": "d", "Box": {"anchor": [0, 0, 1, 1]}}]}]})",
       {{"column", "-160 -65 160 65"}, {"a", "-160 5 -60 65"}, {"b", "-10 25 10 45"}, {"d", "-160 -65 -60 -5"}}},
      {"columns of a grid share its width",
       R"({"name": "grid", "Box": {"size": [320, 0]}, "Grid": {"columns": 3, "spacing": [10, 0]}, "children": [
            {"name": "a", "Box": {"anchor": [0, 0, 1, 1], "size": [0, 30]}}, {"name": "b", "Box": {"anchor": [0, 0, 1, 1]}}]})",
       {{"grid", "-160 -15 160 15"}, {"b", "-50 -15 50 15"}}},
      {"an object's own position and scale are added to the layout",
       R"({"name": "a", "position": [0, -100], "scale": 2, "Box": {"position": [50, 0], "size": [100, 50]}, "children": [
            {"name": "b", "Box": {"anchor": [1, 1], "size": [10, 10]}}]})",
       {{"a", "-50 -150 150 -50"}, {"b", "140 -60 160 -40"}}},
  };
  for (const Case& test : cases) {
    Object& page = Make(test.children);
    for (const auto& [name, area] : test.areas) EXPECT_EQ(Area(page, name), area) << test.description << ": " << name;
    page.Destroy();
  }
}

TEST_F(WidgetTest, ThePageIsCompletelyVisibleInEachWindowShape) {
  Object& page =
      Make(R"({"name": "a", "Box": {"anchor": [0, 1, 1, 1], "pivot": [0.5, 1], "size": [0, 100], "safeArea": true}})");
  struct Case {
    Vec2 window;
    Rect insets;
    std::string_view area;
  };
  const Case cases[] = {{{1080, 1920}, {}, "-540 860 540 960"},
                        {{540, 1200}, {{0, 0}, {0, 50}}, "-540 1000 540 1100"},
                        {{1536, 2048}, {}, "-720 860 720 960"}};
  for (const Case& test : cases) {
    Screen::Get().size = test.window;
    Canvas::safeAreaInsets = test.insets;
    page.Find<Box>("a")->MarkLayoutDirty();
    EXPECT_EQ(Area(page, "a"), test.area);
    const Box& box = *page.Find<Box>("a");
    const Vec2 corner = box.ToScreen(box.Area().min);
    EXPECT_NEAR(corner.x, 0, 0.01);
    EXPECT_NEAR(box.FromScreen(corner).x, box.Area().min.x, 0.01);
  }
}

TEST_F(WidgetTest, AChangeUpdatesAllDependentWidgets) {
  Object& page = Make(R"(
    {"name": "panel", "Box": {"size": [400, 0]}, "Column": {}, "children": [
      {"name": "a", "Box": {"anchor": [0, 0, 1, 1]}, "Column": {}, "children": [
        {"name": "text", "Box": {"anchor": [0, 0, 1, 1]}, "Label": {"text": "short", "style": {"size": 40, "lineSpacing": 1}}}]},
      {"name": "b", "Box": {"size": [10, 60]}}]})");
  EXPECT_EQ(Area(page, "panel"), "-200 -50 200 50");
  page.Find<Label>("text")->SetText("one\ntwo\nthree");
  EXPECT_EQ(Area(page, "panel"), "-200 -90 200 90");
  EXPECT_EQ(Area(page, "b"), "-5 -90 5 -30");
  page.Find("b")->SetSiblingIndex(0);
  EXPECT_EQ(Area(page, "b"), "-5 30 5 90");
  page.Find("a")->SetActive(false);
  EXPECT_EQ(Area(page, "panel"), "-200 -30 200 30");
  page.Find("a")->SetActive(true);
  CopyObject(*page.Find("b"), *page.Find("a"));
  EXPECT_EQ(Area(page, "panel"), "-200 -120 200 120");
  page.Find("a/b")->SetParent(*page.Find("panel"));
  page.Find("a")->Destroy();
  EXPECT_EQ(Area(page, "panel"), "-200 -60 200 60");
}

TEST_F(WidgetTest, LabelsWithAKeyAreTranslatedAgain) {
  std::string language = "en";
  Label::translate = [&](std::string_view key) { return language + std::string(key); };
  Object& page =
      Make(R"({"name": "a", "Label": {"translationKey": "Ok"}}, {"name": "b", "Label": {"translationKey": "Ok"}})");
  Label &a = *page.Find<Label>("a"), &b = *page.Find<Label>("b");
  EXPECT_EQ(a.text, "enOk");
  b.SetText("Mina");  // this text has no key and isn't translated
  a.SetTranslationKey("No");
  language = "ko";
  Label::languageChanged.Emit();
  EXPECT_EQ(a.text, "koNo");
  EXPECT_EQ(b.text, "Mina");
  Label::translate = nullptr;
}

TEST_F(WidgetTest, ALabelGetsSmallerBeforeAWordIsBroken) {
  const struct {
    std::string_view text;
    size_t lines;
    bool breaks;
  } cases[] = {{"Heart-warming soup", 2, false}, {"Bonebonebonebonebonebonebone", 4, true}};
  Label& label =
      *Make(R"({"name": "a", "Box": {"size": [240, 200]}, "Label": {"style": {"size": 40}}})").Find<Label>("a");
  for (const auto& c : cases) {
    label.SetText(c.text);
    EXPECT_EQ(label.Layout().lineWidths.size(), c.lines) << c.text;
    EXPECT_EQ(label.Layout().hasBrokenWord, c.breaks) << c.text;
  }
}

TEST_F(WidgetTest, ALabelMultipliesItsNumbers) {
  const struct {
    std::string_view text, half;
  } cases[] = {{"1,040 G", "520 G"},
               {"+2,469,134", "+1,234,567"},
               {"3.50K", "1.75K"},
               {"<color=#ff0000>8</color>/10", "4/5"},
               {"Done.", "Done."}};
  Label& label = *Make(R"({"name": "a", "Label": {"wrap": false}})").Find<Label>("a");
  const auto getShownText = [&] {
    std::string letters;
    for (const TextLayout::Glyph& glyph : label.Layout().glyphs) letters += char(glyph.codePoint);
    return letters;
  };
  for (const auto& c : cases) {
    label.SetText(c.text);
    const Vec2 size = label.PreferredSize(0);
    label.SetMultiplierOfNumbersInText(0.5f);
    EXPECT_EQ(getShownText(), c.half);
    EXPECT_EQ(label.PreferredSize(0), size);  // the size is that of the original text
    label.SetMultiplierOfNumbersInText(1);
    EXPECT_EQ(getShownText().size(), LayOutText(c.text, label.style).glyphs.size());
  }
}

// A layout after a change only updates some widgets. It must give the same result as a layout of the whole tree.
TEST_F(WidgetTest, PartialLayoutsEqualCompleteLayouts) {
  Object& page = Make("");
  Random random(7);
  std::vector<Handle<Object>> all{page};
  const auto getAny = [&]() -> Object& {
    for (;;)
      if (Object* found = all[random.Int(0, int(all.size()))].Get()) return *found;
  };
  const auto areas = [&] {
    std::vector<std::string> found;
    for (const Box* box : page.GetAllInTree<Box>()) found.push_back(Area(box));
    return found;
  };
  for (int step = 0; step < 3000; ++step) {
    Object& object = getAny();
    Box* box = &object == &page ? nullptr : Box::Find(object);
    switch (random.Int(0, 10)) {
      case 0:
      case 1: {
        Object& child = object.AddChild("x");
        const int kind = random.Int(0, 5);
        child.Add<Box>([&](Box& newBox) {
          if (random.Int(0, 3) == 0)
            newBox.anchor = {{0, 0}, {1, 1}};
          else if (kind == 4)
            newBox.size = {20, 30};
          newBox.flexible = float(random.Int(0, 4) / 3);
        });
        if (kind == 0) child.Add<Row>();
        if (kind == 1) child.Add<Column>([](Column& column) { column.padding = {{5, 5}, {5, 5}}; });
        if (kind == 2) child.Add<Grid>([](Grid& grid) { grid.columns = 2; });
        if (kind == 3)
          child.Add<Label>([](Label& label) { label.text = "some words that wrap", label.maxWidth = 200; });
        all.push_back(child);
        break;
      }
      case 2:
        if (box) box->SetSize({float(random.Int(0, 3) * 50), float(random.Int(0, 3) * 50)});
        break;
      case 3:
        if (box) box->SetAnchor(random.Int(0, 2) ? Anchor{{0, 0}, {1, 1}} : Anchor{});
        break;
      case 4:
        if (box) object.SetActive(!object.IsActive());
        break;
      case 5:
        if (Object& parent = getAny(); box && !parent.IsSameOrDescendantOf(object)) object.SetParent(parent);
        break;
      case 6: object.SetSiblingIndex(random.Int(0, 4)); break;
      case 7:
        if (box && random.Int(0, 9) == 0) object.Destroy();
        break;
      case 8:
        if (Label* label = object.Get<Label>()) label->SetText(random.Int(0, 2) ? "a" : "quite a lot of words again");
        break;
      case 9: Screen::Get().size.y = float(1920 + random.Int(0, 2) * 300); break;
    }
    if (step % 3) continue;
    const std::vector<std::string> partialAreas = areas();
    for (Box* box : page.GetAllInTree<Box>()) box->MarkLayoutDirty();
    ASSERT_EQ(partialAreas, areas()) << "after step " << step;
  }
}

// ---- drawing ----

namespace {
// Records the position and visibility of each picture. The red part of its tint identifies the picture.
struct DrawingRecorder : Painter {
  Matrix view;
  int clips = 0;
  std::vector<float> fades{1};
  std::vector<std::string> records;
  void Record(const Rect& area, const Matrix& transform, const PaintStyle& style) {
    const Vec2 corner = (view * transform).TransformPoint(area.min);
    records.push_back(fmt::format("{} at {} {}{}{}", style.tint.r, std::lround(corner.x), std::lround(corner.y),
                                  fades.back() < 1 ? fmt::format(" fades {}", fades.back()) : "",
                                  clips ? " clipped" : ""));
  }
  Vec2 ScreenSize() const override { return Screen::Get().size; }
  void SetView(const Matrix& changed) override { view = changed; }
  const Matrix& View() const override { return view; }
  void Draw(const Picture&, const Matrix& transform, const PaintStyle& style) override { Record({}, transform, style); }
  void DrawPicturePart(const Picture&, std::span<const Vec2>, const Matrix&, const PaintStyle&) override {
    records.push_back("part");
  }
  void DrawStretched(const Picture&, const Rect& area, const Matrix& transform, const PaintStyle& style) override {
    Record(area, transform, style);
  }
  void DrawText(const TextLayout&, const TextStyle&, const Matrix&, float, const PaintStyle&) override {}
  void FillPolygon(std::span<const Vec2>, const Matrix&, Color) override {}
  void DrawLine(std::span<const Vec2>, float, const Matrix&, Color, bool) override {}
  void PushClip(const Rect&, const Matrix&) override { ++clips; }
  void PopClip() override { --clips; }
  void BeginOpacityGroup(float alpha) override { fades.push_back(fades.back() * alpha); }
  void EndOpacityGroup() override { fades.pop_back(); }
};
}  // namespace

TEST_F(WidgetTest, VisibleWidgetsAreDrawnFromBackToFront) {
  Make(R"({"name": "popup", "Box": {"size": [100, 100]}, "Image": {"picture": "ui/white", "tint": "#090000"}})",
       R"("Canvas": {"order": 3})");
  Object& page = Make(R"(
    {"name": "a", "Box": {"size": [200, 200], "opacity": 0.5, "clipsChildren": true}, "Image": {"picture": "ui/white", "tint": "#010000"}, "children": [
      {"name": "b", "Box": {"size": [100, 100], "opacity": 0.5}, "Image": {"picture": "ui/white", "tint": "#020000"}},
      {"name": "lifted", "Canvas": {"order": 1}, "Box": {"size": [80, 80]}, "Image": {"picture": "ui/white", "tint": "#080000"}}]},
    {"name": "hidden", "active": false, "Box": {"size": [10, 10]}, "Image": {"picture": "ui/white"}},
    {"name": "button", "Box": {"position": [0, 300], "size": [200, 100]}, "Button": {}, "children": [
      {"name": "icon", "Box": {"size": [100, 100]}, "Image": {"picture": "ui/white", "tint": "#030000"}},
      {"name": "hero", "position": [1, 0], "Sprite": {"picture": "ui/white", "tint": "#040000"}}]})");
  DrawingRecorder recorder;
  DrawCanvases(world, recorder);
  EXPECT_THAT(recorder.records,
              ElementsAre("1 at 440 860 fades 0.5", "2 at 490 910 fades 0.25 clipped", "3 at 490 1210", "4 at 640 1260",
                          "8 at 500 920 fades 0.5", "9 at 490 910"));
  // A pressed button is drawn lower, together with its children.
  recorder.records.clear();
  Input::Get().Post(PointerEvent{PointerPhase::Down, {540, 1260}});
  world.PlayFrame(0.01);
  page.Find("a")->SetActive(false);
  DrawCanvases(world, recorder);
  EXPECT_THAT(recorder.records, ElementsAre("3 at 490 1202", "4 at 640 1252", "9 at 490 910"));
}

// ---- taps and drags ----

namespace {
// Records the events that it receives.
struct Recorder : TouchTarget {
  std::string reaction = "capture";  // "pass": lets taps through, "drag": captures taps and drags
  FIELDS(reaction)
  bool OnPointer(const PointerEvent& event) override {
    events.push_back(Owner().Name() + " " + Name(event.phase) + (event.finger ? std::to_string(event.finger) : ""));
    return reaction != "pass";
  }
  bool WantsDrag(Vec2) const override { return reaction == "drag"; }
  static inline std::vector<std::string> events;
  static std::vector<std::string> TakeEvents() { return std::exchange(events, {}); }
};
COMPONENT(Recorder)

struct ClickRecorder : ClickHandler {
  bool OnClick(std::string_view click, int argument, Button& button) override {
    Recorder::events.push_back(fmt::format("{} {}", click, argument));
    if (click == "Close") Owner().Destroy();
    return click != "unknown" || button.argument != argument;
  }
};
COMPONENT(ClickRecorder)

struct InputTest : WidgetTest {
  InputTest() { Recorder::TakeEvents(); }
  void Send(PointerPhase phase, Vec2 canvasPoint, int finger = 0) {
    Input::Get().Post(PointerEvent{phase, Canvas::ToScreen(canvasPoint), finger});
    world.PlayFrame(0.01);
  }
  bool Tap(std::string_view name) {
    const bool found = Input::Get().Tap(world, name);
    world.PlayFrame(0.01);
    return found;
  }
  const PointerPhase down = PointerPhase::Down, move = PointerPhase::Move, up = PointerPhase::Up;
};
}  // namespace

TEST_F(InputTest, TheFrontmostWidgetCapturesAFingerOrElseTheWorld) {
  Make(
      R"({"name": "back", "Box": {"size": [400, 400]}, "Recorder": {}, "children": [{"name": "child", "Box": {"size": [100, 100]}, "Recorder": {}}]},
          {"name": "glass", "Box": {"position": [100, 0], "size": [200, 400]}, "Recorder": {"reaction": "pass"}},
          {"name": "faded", "Box": {"size": [900, 900], "opacity": 0}, "Recorder": {}})");
  Make(R"({"name": "front", "Box": {"position": [0, 150], "size": [400, 100]}, "Recorder": {}})",
       R"("Canvas": {"order": 1})");
  Make(R"({"name": "off", "Box": {"size": [900, 900]}, "Recorder": {}})",
       R"("Canvas": {"order": 2, "takesInput": false})");
  std::vector<std::string> world;
  const Subscription subscription = Input::Get().pointerOutsideWidgets.Listen(
      [&](const PointerEvent& event) { world.push_back(Name(event.phase) + std::to_string(event.finger)); });

  Send(down, {0, 150});
  Send(up, {0, -900});  // the widget keeps the finger, also outside of its area
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("front Down", "front Up"));
  Send(down, {20, 0});
  Send(down, {-20, 0}, 1);
  Send(up, {-20, 0}, 1);
  Send(up, {20, 0});
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("glass Down", "child Down", "child Down1", "child Up1", "child Up"));
  EXPECT_TRUE(world.empty());
  Send(down, {0, -500}, 1);
  Send(down, {0, -600}, 0);
  Send(up, {0, -600}, 0);
  Send(up, {0, -500}, 1);
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre());
  EXPECT_THAT(world, ElementsAre("Down1", "Up1"));

  world.clear();
  Input::Get().Post(PointerEvent{down, Canvas::ToScreen({0, -500})});
  Input::Get().CancelAllTouches();  // the window loses the input in the same frame
  Send(up, {0, -500});
  EXPECT_THAT(world, ElementsAre("Down0", "Cancel0"));
}

TEST_F(InputTest, AParentCapturesDragsAndHiddenWidgetsLoseTheirFinger) {
  Object& page = Make(R"({"name": "view", "Box": {"size": [400, 400]}, "Recorder": {"reaction": "drag"}, "children": [
                            {"name": "row", "Box": {"size": [100, 100]}, "Recorder": {}}]})");
  Send(down, {0, 0});
  Send(move, {0, 10});
  Send(move, {0, 40});
  Send(up, {0, 50});
  EXPECT_THAT(Recorder::TakeEvents(),
              ElementsAre("row Down", "row Move", "row Cancel", "view Down", "view Move", "view Up"));
  Send(down, {0, 0});
  page.Find("row")->SetActive(false);
  Send(up, {0, 0});
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("row Down", "row Cancel"));
  world.PlayFor(0.4);
  Send(down, {0, 0});
  page.Get<Canvas>()->takesInput = false;
  Send(up, {0, 0});
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("view Down", "view Cancel"));
}

TEST_F(InputTest, ButtonsSendClicksAndHolds) {
  Object& page = Make(R"({"name": "ok", "Box": {"size": [200, 100]}, "Button": {"clickName": "Accept", "argument": 3}},
                         {"name": "under", "Box": {"position": [0, 300], "size": [200, 100]}, "Button": {"clickName": "Under"}},
                         {"name": "cover", "Box": {"position": [0, 300], "size": [300, 200]}, "TouchTarget": {}},
                         {"name": "bubble", "Box": {"anchor": [0, 0, 1, 1]}, "PassThrough": {}},
                         {"name": "close", "Box": {"position": [0, -300], "size": [200, 100]}, "Button": {"clickName": "Close"}})",
                      R"("Canvas": {}, "ClickRecorder": {})");
  Button& ok = *page.Find<Button>("ok");
  int clicks = 0, bubbles = 0;
  ok.Listen(ok.clicked, [&] { ++clicks; });
  PassThrough& bubble = *page.Find<PassThrough>("bubble");
  bubble.Listen(bubble.touched, [&] { ++bubbles; });
  EXPECT_TRUE(Tap("ok"));
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("Accept 3"));
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(bubbles, 1);
  EXPECT_FALSE(Tap("under"));  // covered
  Canvas& raisedCanvas = page.Find("under")->Add<Canvas>([](Canvas& canvas) { canvas.order = 5; });
  EXPECT_TRUE(Tap("under"));
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("Under 0"));
  raisedCanvas.SetEnabled(false);
  EXPECT_FALSE(Tap("under"));
  EXPECT_FALSE(Tap("nobody"));

  ok.SetEnabled(false);
  EXPECT_TRUE(Tap("ok"));
  ok.SetEnabled(true);
  Send(down, {0, 0});
  EXPECT_TRUE(ok.IsPressed());
  Send(down, {10, 0}, 1);
  Send(up, {10, 0}, 1);
  EXPECT_TRUE(ok.IsPressed());
  Send(move, {0, 400});
  Send(up, {0, 400});  // released outside of the button
  EXPECT_EQ(clicks, 1);

  int held = 0;
  Subscription holding = ok.held.Listen([&] { ++held; });
  Send(down, {0, 0});
  world.PlayFor(0.6);
  Send(up, {0, 0});
  EXPECT_EQ(held, 1);
  EXPECT_EQ(clicks, 1);

  Recorder::TakeEvents();
  EXPECT_TRUE(Tap("close"));  // the click destroys the page of the button
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("Close 0"));
  EXPECT_FALSE(Tap("close"));
}

// Two fingers press two buttons and are lifted one after the other. The first click opens another widget.
TEST_F(InputTest, APressIsNoTapIfItsButtonWasCovered) {
  Object& page = Make(R"({"name": "one", "Box": {"position": [0, 300], "size": [200, 100]}, "Button": {}},
                         {"name": "two", "Box": {"size": [200, 100]}, "Button": {"clickName": "Two"}, "children": [
                           {"name": "icon", "Box": {"size": [50, 50]}, "Image": {}}]},
                         {"name": "bubble", "active": false, "Box": {"anchor": [0, 0, 1, 1]}, "PassThrough": {}},
                         {"name": "beside", "active": false, "Box": {"position": [0, 300], "size": [400, 200]}, "TouchTarget": {}},
                         {"name": "popup", "active": false, "Box": {"anchor": [0, 0, 1, 1]}, "TouchTarget": {}})",
                      R"("Canvas": {}, "ClickRecorder": {})");
  Button& one = *page.Find<Button>("one");
  struct Case {
    std::string_view opens;
    bool isTapExpected;
  };
  for (const Case& c : {Case{"bubble", true}, {"beside", true}, {"popup", false}}) {
    Object& opened = *page.Find(c.opens);
    const Subscription opening = one.clicked.Listen([&] { opened.SetActive(true); });
    Recorder::TakeEvents();
    Send(down, {0, 300});
    Send(down, {10, 10}, 1);
    page.Find<Box>("two")->SetPosition({0, -200});  // the button moves while the finger presses it
    Input::Get().Post(PointerEvent{up, Canvas::ToScreen({0, 300})});
    Send(up, {10, 10}, 1);
    page.Find<Box>("two")->SetPosition({0, 0});
    EXPECT_TRUE(opened.IsShown());
    EXPECT_EQ(Recorder::TakeEvents().empty(), !c.isTapExpected) << c.opens;
    opened.SetActive(false);
    world.PlayFor(1);
  }
}

// A widget that the first tap has opened or uncovered at its position doesn't get the second tap.
TEST_F(InputTest, TheSecondTapIsOnlyForTheTargetOfTheFirst) {
  Object& page = Make(R"({"name": "under", "Box": {"size": [400, 400]}, "Recorder": {}},
                         {"name": "glass", "Box": {"anchor": [0, 0, 1, 1]}, "PassThrough": {}},
                         {"name": "popup", "Box": {"size": [400, 400]}, "Recorder": {}})");
  Object& popup = *page.Find("popup");
  const auto tap = [&](Vec2 position) { Send(down, position), Send(up, position); };
  int worldTaps = 0;
  const Subscription subscription =
      Input::Get().pointerOutsideWidgets.Listen([&](const PointerEvent&) { ++worldTaps; });
  struct Case {
    double wait;
    Vec2 second;
    bool isTapExpected;
  };
  for (const Case& c : {Case{0.05, {0, 0}, false}, {0.25, {30, 30}, false}, {0.05, {0, 150}, true}, {0.45, {}, true}}) {
    popup.SetActive(true);
    world.PlayFor(1);
    tap({0, 0});
    Send(down, {0, 150}, 1), Send(up, {0, 150}, 1);  // the tap of another finger doesn't end the double tap
    popup.SetActive(false);
    world.PlayFor(c.wait);
    Recorder::TakeEvents();
    tap(c.second);
    EXPECT_EQ(!Recorder::TakeEvents().empty(), c.isTapExpected) << c.wait << " s, " << c.second.x << " " << c.second.y;
  }
  for (int i = 0; i < 5; ++i) tap({0, 0});  // taps on the same widget are all sent
  EXPECT_EQ(Recorder::TakeEvents().size(), 10u);
  page.Find("under")->SetActive(false);
  tap({0, 0});
  EXPECT_EQ(worldTaps, 0);
  world.PlayFor(0.45);
  tap({0, 0});
  tap({0, 0});
  EXPECT_EQ(worldTaps, 4);
  popup.SetActive(true);
  tap({0, 0});  // the popup appeared while the player tapped the world
  EXPECT_TRUE(Recorder::TakeEvents().empty());

  // The first tap closes an explanation with a picture.
  popup.SetActive(false);
  world.PlayFor(1);
  Object& explanation = *page.Find("glass");
  explanation.Add<Image>();
  tap({0, 0});
  explanation.SetActive(false);
  tap({0, 0});
  EXPECT_EQ(worldTaps, 4);
}

TEST_F(InputTest, AFingerThatLandsCloseBesideAButtonTapsIt) {
  Object& page = Make(R"({"name": "shade", "Box": {"size": [1000, 1000]}, "Button": {}},
                         {"name": "panel", "Box": {"size": [800, 800]}, "TouchTarget": {}, "children": [
                           {"name": "buy", "Box": {"position": [0, 200], "size": [100, 60]}, "Button": {"ignoresEarlyTaps": true}},
                           {"name": "list", "Box": {"position": [0, -200], "size": [200, 100]}, "Scroll": {}, "children": [
                             {"name": "content", "Box": {"anchor": [0, 1, 1, 1], "size": [0, 900]}}]},
                           {"name": "card", "Box": {"position": [-300, 0], "size": [140, 400]}, "Button": {}},
                           {"name": "info", "Box": {"size": [100, 60]}, "Button": {}}]},
                         {"name": "popup", "Box": {"size": [60, 60]}, "TouchTarget": {}})");
  std::string clicked;
  for (Button* button : page.GetAllInTree<Button>())
    button->Listen(button->clicked, [&clicked, button] { clicked = button->Owner().Name(); });
  const auto getButtonTappedAt = [&](Vec2 position) {
    clicked.clear();
    Send(down, position), Send(up, position);
    return clicked;
  };
  // If the first tap of a slow double tap closes a popup, the second tap was meant for the popup, too.
  world.PlayFor(1);
  Tap("popup");
  page.Find("popup")->SetActive(false);
  world.PlayFor(0.5);
  EXPECT_EQ(getButtonTappedAt({0, 50}), "");

  const struct {
    Vec2 position;
    const char* button;
  } cases[] = {{{0, 50}, "info"},    // above the button
               {{70, -50}, "info"},  // at its lower right corner
               {{0, 70}, ""},        // too far away
               {{0, 250}, ""},       // a player must not buy something that he hasn't touched
               {{-215, 0}, ""},      // nobody misses a large button
               {{380, 0}, ""},       // the shade is behind the panel
               {{0, -160}, ""}};     // no button is near
  for (const auto& tap : cases) {
    world.PlayFor(1);
    EXPECT_EQ(getButtonTappedAt(tap.position), tap.button) << tap.position.x << ", " << tap.position.y;
  }

  // A button is just outside of a list. A drag that begins in the list, near this button, still moves the list.
  page.Find("info")->Get<Box>()->SetPosition({0, -100});
  world.PlayFor(1);
  Send(down, {0, -155});
  for (const float y : {-120.f, -60.f}) Send(move, {0, y});
  EXPECT_LT(page.Find<Scroll>("list")->Position().y, 1);
  Send(up, {0, -60});
  EXPECT_EQ(clicked, "");

  // A tap between the buttons of a moving list only stops the list.
  Object& menu = Make(R"({"name": "menu", "Box": {"size": [400, 400]}, "Scroll": {}, "children": [
    {"name": "rows", "Box": {"anchor": [0, 1, 1, 1], "size": [0, 9000], "pivot": [0.5, 1]}, "children": [
      {"name": "row", "Box": {"size": [100, 8000]}, "Button": {}}]}]})");
  Button& row = *menu.Find<Button>("row");
  row.Listen(row.clicked, [&clicked] { clicked = "row"; });
  for (const bool isMoving : {true, false}) {
    world.PlayFor(1);
    if (isMoving) menu.Find<Scroll>("menu")->ScrollSmoothlyTo({0, 0.5f}), world.PlayFor(0.1);
    EXPECT_EQ(getButtonTappedAt({70, 0}), isMoving ? "" : "row");
  }
}

TEST_F(InputTest, AButtonCanIgnoreEarlyTaps) {
  Object& page = Make(R"({"name": "list", "Box": {"size": [600, 600]}, "children": [
                            {"name": "behind", "Box": {"size": [200, 200]}, "TouchTarget": {}},
                            {"name": "buy", "Box": {"size": [200, 200]}, "Button": {"ignoresEarlyTaps": true}, "children": [
                              {"name": "icon", "Box": {"size": [50, 50]}, "PassThrough": {}}]}]},
                         {"name": "cover", "Box": {"anchor": [0, 0, 1, 1]}, "TouchTarget": {}},
                         {"name": "ok", "Box": {"position": [0, -500], "size": [200, 100]}, "Button": {}})");
  Button& buy = *page.Find<Button>("buy");
  int bought = 0;
  buy.Listen(buy.clicked, [&] { ++bought; });
  const auto isBoughtAfter = [&](double wait) {
    world.PlayFor(wait);
    const int previouslyBought = bought;
    Tap("ok");  // so that the tap on "buy" isn't the second of a double tap
    Tap("buy");
    return bought > previouslyBought;
  };
  page.Find("cover")->SetActive(false);
  EXPECT_FALSE(isBoughtAfter(0.2));
  EXPECT_TRUE(isBoughtAfter(0.1));
  EXPECT_FALSE(isBoughtAfter(0.1));  // a double tap buys once
  EXPECT_TRUE(isBoughtAfter(0.5));
  world.PlayFor(1);
  for (const char* name : {"behind", "icon"}) {  // neither of them covered the button
    page.Find(name)->SetActive(false);
    EXPECT_TRUE(isBoughtAfter(0)) << name;
    world.PlayFor(1);
  }
  buy.Owner().SetActive(false);
  world.PlayFor(1);
  buy.Owner().SetActive(true);
  EXPECT_FALSE(isBoughtAfter(0.2));
  EXPECT_TRUE(isBoughtAfter(0.1));

  // The first tap of a slow double tap closes a popup in front of the button.
  page.Find("cover")->SetActive(true);
  world.PlayFor(1);
  Tap("cover");
  page.Find("cover")->SetActive(false);
  const int boughtBefore = bought;
  world.PlayFor(0.5);
  Tap("buy");
  EXPECT_EQ(bought, boughtBefore);
  world.PlayFor(0.2);
  Tap("buy");
  EXPECT_EQ(bought, boughtBefore + 1);

  buy.cooldown = 1;  // only used after the button's own taps
  world.PlayFor(1);
  for (const float delay : {0.5f, 1.f}) {
    buy.delay = delay;
    buy.Owner().SetActive(false);
    buy.Owner().SetActive(true);
    EXPECT_FALSE(isBoughtAfter(delay - 0.1f));
    EXPECT_TRUE(isBoughtAfter(0.1));
    EXPECT_FALSE(isBoughtAfter(0.9));
    world.PlayFor(0.1);
  }

  // The player taps again and again to skip a show. The button waits until he pauses, but not much longer than a
  // second. If he has tapped elsewhere, for example to close a popup, the button doesn't wait.
  buy.waitsForPause = true;
  buy.delay = 0.3f;
  struct Case {
    const char* previousTap;
    std::vector<double> secondsBetweenTaps;  // only the last tap buys
  };
  for (const auto& [previousTap, secondsBetweenTaps] :
       {Case{"cover", {0.25, 0.25, 0.25, 0.45}}, {"cover", {0.25, 0.25, 0.25, 0.25, 0.25}}, {"ok", {0.25, 0.25}}}) {
    buy.Owner().SetActive(false);
    page.Find("cover")->SetActive(true);
    world.PlayFor(1);
    Tap(previousTap);
    page.Find("cover")->SetActive(false);
    buy.Owner().SetActive(true);
    bought = 0;
    for (const double seconds : secondsBetweenTaps) {
      EXPECT_EQ(bought, 0) << previousTap;
      world.PlayFor(seconds);
      Tap("buy");
    }
    EXPECT_EQ(bought, 1) << previousTap;
  }

  // The player expects the button, because his tap beside it has opened it.
  buy.Owner().SetActive(false);
  world.PlayFor(1);
  Send(down, {150, 0}), Send(up, {150, 0});
  buy.Owner().SetActive(true);
  buy.EndTapDelay();
  world.PlayFor(0.2);
  Tap("buy");
  EXPECT_EQ(bought, 2);
}

TEST_F(InputTest, EscapeIsTheBackKey) {
  int back = 0, other = 0;
  const bool isHeld = true;
  const Subscription subscription = Input::Get().backPressed.Listen([&] { ++back; });
  const Subscription keys = Input::Get().keyPressed.Listen([&](const KeyEvent&) { ++other; });
  Input::Get().Post(KeyEvent{SDLK_ESCAPE});
  Input::Get().Post(KeyEvent{SDLK_ESCAPE, false, false, isHeld});
  Input::Get().Post(KeyEvent{SDLK_F1});
  world.PlayFrame(0.01);
  EXPECT_EQ(back, 1);
  EXPECT_EQ(other, 1);
}

// ---- scrolling ----

TEST_F(InputTest, AScrollViewFollowsDragsMovesOnAndReturnsFromItsEnd) {
  Object& page = Make(R"({"name": "view", "Box": {"size": [400, 400]}, "Scroll": {"verticalBar": "bar"}, "children": [
      {"name": "content", "Box": {"anchor": [0, 1, 1, 1]}, "Column": {}, "children": [
        {"name": "a", "Box": {"size": [100, 700]}, "Recorder": {}}, {"name": "b", "Box": {"size": [100, 300]}}]}]},
    {"name": "rail", "Box": {"position": [220, 0], "size": [10, 400]}, "children": [
      {"name": "bar", "Box": {"anchor": [0, 0, 1, 1]}}]})");
  Scroll& view = *page.Find<Scroll>("view");
  int begun = 0, ended = 0;
  view.Listen(view.dragBegan, [&] { ++begun; });
  view.Listen(view.dragEnded, [&] { ++ended; });
  EXPECT_EQ(Area(page, "a"), "-50 -500 50 200");
  EXPECT_EQ(Area(page, "bar"), "215 40 225 200");
  EXPECT_EQ(view.Position(), (Vec2{0, 1}));

  Send(down, {0, 0});
  Send(move, {0, 30});
  Send(move, {0, 130});
  EXPECT_EQ(Area(page, "a"), "-50 -400 50 300");
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("a Down", "a Cancel"));
  Send(move, {0, 150});
  Send(up, {0, 150});
  world.time.scale = 0;  // views also scroll while the game is paused
  world.PlayFor(3);
  EXPECT_LT(view.Position().y, 0.7f);  // the content has moved on
  EXPECT_GE(view.Position().y, 0);
  EXPECT_EQ(begun, 1);
  EXPECT_EQ(ended, 1);

  // A finger stops the moving content, and this is also a tap on the widget.
  view.SetPosition({0, 1});
  for (const float height : {0.f, 30.f, 80.f, 130.f}) Send(height > 0 ? move : down, {0, height});
  Send(up, {0, 130});
  world.PlayFor(0.05);
  Recorder::TakeEvents();
  Send(down, {0, 0});
  const Vec2 caught = view.Position();
  world.PlayFor(1);
  Send(up, {0, 0});
  world.PlayFor(1);
  EXPECT_EQ(view.Position(), caught);
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("a Down", "a Up"));

  view.SetPosition({0, 1});
  Send(down, {0, 100});
  Send(move, {0, 70});
  Send(move, {0, -230});
  EXPECT_GT(view.Position().y, 1);  // the content moves less than the finger beyond its end
  EXPECT_LT(view.Position().y, 1.4);
  Send(up, {0, -230});
  world.PlayFor(2);
  EXPECT_EQ(view.Position().y, 1);

  view.SetPosition(view.GetScrollRatioToShow(*page.Find<Box>("b"), {0, 1}));
  EXPECT_EQ(Area(page, "b"), "-50 -200 50 100");  // as near to the top as the end of the content allows
  view.SetEnabled(false);
  Send(down, {0, 0});
  Send(move, {0, -30});
  Send(move, {0, -130});
  EXPECT_EQ(view.Position().y, 0);
}

TEST_F(InputTest, AFingerThatStopsOrDragsAListBuysNothing) {
  Object& page = Make(R"({"name": "view", "Box": {"size": [400, 400]}, "Scroll": {}, "children": [
      {"name": "content", "Box": {"anchor": [0, 1, 1, 1]}, "Column": {}, "children": [
        {"name": "buy", "Box": {"size": [400, 9000]}, "Button": {"ignoresEarlyTaps": true}}]}]})");
  Scroll& view = *page.Find<Scroll>("view");
  Button& buy = *page.Find<Button>("buy");
  int bought = 0;
  buy.Listen(buy.clicked, [&] { ++bought; });
  const auto tap = [&] { Send(down, {0, 0}), Send(up, {0, 0}); };
  world.PlayFor(1);

  for (const float height : {0.f, 30.f, 80.f, 130.f}) Send(height > 0 ? move : down, {0, height});
  Send(up, {0, 130});
  world.PlayFor(0.1);
  tap();
  const Vec2 stopped = view.Position();
  world.PlayFor(0.2);
  tap();  // the player can't have seen yet where the list has stopped
  EXPECT_EQ(view.Position(), stopped);
  EXPECT_EQ(bought, 0);
  world.PlayFor(0.5);
  tap();
  EXPECT_EQ(bought, 1);

  Input::Get().Post(WheelEvent{Canvas::ToScreen({0, 0}), {0, -1}});
  world.PlayFor(0.1);
  tap();
  EXPECT_EQ(bought, 1);
  Input::Get().Post(WheelEvent{Canvas::ToScreen({0, 0}), {0, -1}});
  world.PlayFor(0.4);
  const Vec2 nearTarget = view.Position();
  Send(down, {0, 0}), Send(move, {0, 25}), Send(up, {0, 25});  // a trembling finger
  EXPECT_NEAR(view.Position().y, nearTarget.y, 0.001f);
  EXPECT_EQ(bought, 2);

  // If the game moves the list, the player doesn't know yet what he will see. So he needs longer than after the wheel.
  world.PlayFor(1);
  view.ScrollSmoothlyTo({0, view.Position().y - 0.03f});
  world.PlayFor(0.4);
  tap();
  EXPECT_EQ(bought, 2);

  // The finger first moves in a direction in which the list can't scroll.
  for (const bool isSoldOut : {false, true}) {
    if (isSoldOut) buy.Owner().AddChild("soldOut").Add<TouchTarget>();
    world.PlayFor(3);
    const Vec2 start = view.Position();
    Send(down, {0, 0});
    for (const Vec2 position : {Vec2{35, 5}, {35, 60}, {20, 150}}) Send(move, position);
    Send(up, {20, 150});
    EXPECT_LT(view.Position().y, start.y) << isSoldOut;
    EXPECT_EQ(bought, 2);
  }

  // A drag soon after a tap on another target isn't the second tap of a double tap.
  world.PlayFor(3);
  tap();
  page.Find("soldOut")->SetActive(false);
  const Vec2 start = view.Position();
  for (const float height : {0.f, 30.f, 80.f, 130.f}) Send(height > 0 ? move : down, {0, height});
  Send(up, {0, 130});
  EXPECT_LT(view.Position().y, start.y);
  EXPECT_EQ(bought, 2);
}

TEST_F(InputTest, TheWheelScrollsTheNearestListOfItsDirection) {
  Object& page = Make(R"({"name": "view", "Box": {"size": [400, 400]}, "Scroll": {}, "children": [
                            {"name": "content", "Box": {"anchor": [0, 1, 1, 1], "pivot": [0.5, 1], "size": [0, 2000]}, "children": [
                              {"name": "row", "Box": {"anchor": [0.5, 1], "position": [0, -100], "size": [300, 200]}, "Scroll": {"horizontal": true, "vertical": false}, "children": [
                                {"name": "wide", "Box": {"anchor": [0, 0, 0, 1], "pivot": [0, 0.5], "size": [900, 0]}, "Button": {}}]}]}]})");
  Scroll& view = *page.Find<Scroll>("view");
  Scroll& row = *page.Find<Scroll>("row");
  const auto turnWheel = [&](Vec2 steps, Vec2 position) {
    Input::Get().Post(WheelEvent{Canvas::ToScreen(position), steps});
    world.PlayFor(1.5);
  };
  turnWheel({0, -1}, {0, 100});
  EXPECT_LT(view.Position().y, 1);
  EXPECT_EQ(row.Position().x, 0);
  turnWheel({0, 2}, {0, -100});
  EXPECT_EQ(view.Position().y, 1);
  turnWheel({1, 0}, {0, 100});
  EXPECT_GT(row.Position().x, 0);
  turnWheel({0, -1}, {0, 500});  // above the view
  EXPECT_EQ(view.Position().y, 1);
  Screen::Get().size = {3840, 1920};
  turnWheel({0, -1}, {-1500, 100});  // beside the column of a wide window
  EXPECT_LT(view.Position().y, 1);
  turnWheel({0, 2}, {1500, 100});
  EXPECT_EQ(view.Position().y, 1);
  Screen::Get().size = {1080, 1920};
  view.SetEnabled(false);
  turnWheel({0, 9}, {0, 100});  // the view is disabled, so a vertical turn scrolls the horizontal row
  EXPECT_EQ(row.Position().x, 0);
}

TEST_F(InputTest, ALongListOnlyCreatesVisibleRows) {
  Object& page = Make(
      R"({"name": "list", "Box": {"size": [400, 1000]}, "List": {"spacing": [0, 10], "margins": [20, 30]}, "children": [
      {"name": "content", "Box": {}, "children": [{"name": "row", "Box": {"size": [0, 90]}, "Label": {}}]}]})");
  List& list = *page.Find<List>("list");
  int fills = 0;
  std::vector<int> shown(10000);
  list.Show(10000, [&](Object&, int index) { ++fills, ++shown[index]; });
  EXPECT_EQ(fills, 10);
  EXPECT_EQ(Area(Box::Find(*list.FindRow(0))), "-200 390 200 480");
  EXPECT_EQ(list.Content()->Area().Size().y, 10000 * 100 - 10 + 50);

  list.ScrollSmoothlyTo(9999);
  world.PlayFor(0.1);  // the first frames may allocate memory
  const size_t before = allocations;
  while (list.FindRow(9999) == nullptr) world.PlayFrame(1 / 60.f);
  EXPECT_EQ(allocations, before);
  EXPECT_LE(list.Content()->Owner().Children().size(), 12u);
  list.ScrollTo(5000);
  EXPECT_NEAR(Box::Find(*list.FindRow(5000))->CanvasArea().max.y, 500, 0.1);
  list.ScrollTo(5000, 0.5f);
  EXPECT_NEAR(Box::Find(*list.FindRow(5000))->CanvasArea().Center().y, 0, 0.1);

  list.Show(3, [&](Object&, int) {});
  EXPECT_EQ(list.Position().y, 1);
  int rows = 0;
  list.ForEachRow([&](Object& row, int) { rows += row.IsShown(); });
  EXPECT_EQ(rows, 3);
  EXPECT_EQ(list.FindRow(3), nullptr);
}

TEST_F(InputTest, ARowThatBecomesVisibleShowsPresentValues) {
  Object& page = Make(R"({"name": "list", "Box": {"size": [400, 1000]}, "List": {"entriesPerLine": 2}, "children": [
      {"name": "content", "Box": {}, "children": [{"name": "row", "Box": {"size": [0, 90]}, "Label": {}}]}]})");
  List& list = *page.Find<List>("list");
  int version = 0;
  list.Show(200, [&](Object& row, int index) { row.Get<Label>()->SetText(fmt::format("{} {}", version, index)); });
  const auto scrollTo = [&](float offset) { list.SetPosition({0, 1 - offset / (100 * 90 - 1000)}); };
  for (const float offset : {95.f, 190.f, 1000.f, 8000.f}) {
    // Thirteen lines are partly visible at this offset, but only twelve at the next one. So two row objects stay
    // unused.
    scrollTo(85);
    scrollTo(offset);
    ++version;
    list.Refresh();
    scrollTo(0);
    list.ForEachRow([&](Object& row, int index) {
      EXPECT_EQ(row.Get<Label>()->text, fmt::format("{} {}", version, index)) << offset;
    });
  }
}

TEST_F(InputTest, ListsSupportColumnsRowHeightsAndPages) {
  Object& page = Make(R"(
    {"name": "tiles", "Box": {"size": [320, 400]}, "List": {"spacing": [10, 10], "entriesPerLine": 3}, "children": [
      {"name": "content", "Box": {}, "children": [{"name": "row", "Box": {"size": [0, 100]}}]}]},
    {"name": "mixed", "Box": {"size": [300, 400]}, "List": {}, "children": [
      {"name": "content", "Box": {}, "children": [{"name": "row", "Box": {"size": [200, 1]}}]}]},
    {"name": "pages", "Box": {"size": [900, 400]}, "List": {"horizontal": true, "vertical": false, "snaps": true, "spacing": [20, 0]},
      "children": [{"name": "content", "Box": {}, "children": [{"name": "row", "Box": {"size": [500, 0]}}]}]})");
  page.Find("pages")->SetActive(false);  // the list is filled before it is shown for the first time
  const auto area = [](const List& list, int index) {
    const Object* row = list.FindRow(index);
    return Area(row ? Box::Find(*row) : nullptr);
  };
  List& tiles = *page.Find<List>("tiles");
  tiles.Show(20, {});
  EXPECT_EQ(area(tiles, 4), "-50 -10 50 90");

  const auto showContent = [&](int contentId) {
    tiles.Show(20, {});
    tiles.ScrollToStartIfContentChanged(contentId);
    return area(tiles, 4);
  };
  showContent(1);
  tiles.ScrollTo(3);
  EXPECT_EQ(showContent(1), "-50 100 50 200");  // the same content keeps the scroll position
  EXPECT_EQ(showContent(2), "-50 -10 50 90");   // other content starts at the beginning

  List& mixed = *page.Find<List>("mixed");
  mixed.Show(1000, {}, [](int index) { return index % 2 ? 300.f : 50.f; });
  mixed.ScrollTo(501);
  EXPECT_EQ(area(mixed, 501), "-100 -100 100 200");
  EXPECT_EQ(area(mixed, 502), "-100 -150 100 -100");

  List& pages = *page.Find<List>("pages");
  std::vector<int> settled;
  pages.Listen(pages.stoppedAtEntry, [&](int index) { settled.push_back(index); });
  pages.Show(5, {});
  pages.Owner().SetActive(true);
  EXPECT_EQ(area(pages, 0), "-250 -200 250 200");
  const auto swipe = [&](float distance, int frames) {
    Send(down, {0, 0});
    for (int i = 1; i <= frames; ++i) Send(move, {distance * i / frames, 0});
    EXPECT_EQ(pages.GetCenteredIndex(), -1);
    Send(up, {distance, 0});
    world.PlayFor(2);
  };
  swipe(-100, 3);  // fast and short: moves by one page
  EXPECT_EQ(pages.GetCenteredIndex(), 1);
  EXPECT_EQ(area(pages, 1), "-250 -200 250 200");
  swipe(-100, 60);  // slow and short: stays at the page
  swipe(-900, 60);  // slow and long: stops at the page in the centre
  EXPECT_THAT(settled, ElementsAre(1, 1, 3));
}

// ---- values and texts ----

TEST_F(InputTest, ASliderFollowsTheFingerUnlessTheFingerScrolls) {
  Object& page = Make(R"({"name": "view", "Box": {"size": [500, 500]}, "Recorder": {"reaction": "drag"}, "children": [
      {"name": "slider", "Box": {"size": [400, 60]}, "Slider": {"value": 0.5, "steps": 10, "filling": "filling", "knob": "knob"},
       "children": [{"name": "filling", "Box": {"anchor": [0, 0, 1, 1]}, "Image": {"fill": "Right"}},
                    {"name": "knob", "Box": {"size": [20, 20]}}]}]})");
  Slider& slider = *page.Find<Slider>("slider");
  std::vector<float> values;
  slider.Listen(slider.changed, [&](float value) { values.push_back(value); });
  Send(down, {40, 0});
  Send(move, {85, 0});
  Send(up, {900, 0});
  EXPECT_THAT(values, ElementsAre(0.6f, 0.7f, 1));
  EXPECT_EQ(Area(page, "knob"), "190 -10 210 10");
  EXPECT_EQ(page.Find<Image>("filling")->fillRatio, 1);
  Send(down, {0, 0});
  Send(move, {0, 100});
  EXPECT_EQ(slider.Value(), 1);
  EXPECT_THAT(Recorder::TakeEvents(), ElementsAre("view Down", "view Move"));
}

TEST_F(InputTest, ATextFieldNeverSplitsCharacters) {
  Object& page = Make(R"({"name": "name", "Box": {"size": [600, 80]}, "Label": {"style": {"align": "Left"}},
                          "TextField": {"maxLength": 8, "hint": "hint"}, "children": [{"name": "hint", "Box": {}}]},
                         {"name": "ok", "Box": {"position": [0, -300], "size": [100, 100]}, "Button": {}})");
  TextField& field = *page.Find<TextField>("name");
  const Label& label = *page.Find<Label>("name");
  Input& input = Input::Get();
  int changeCount = 0, endCount = 0;
  field.Listen(field.changed, [&] { ++changeCount; });
  field.Listen(field.ended, [&] { ++endCount; });
  const auto pressKey = [&](int key, bool control = false, bool shift = false) {
    input.Post(KeyEvent{key, control, shift});
    world.PlayFrame(0.01);
  };
  const auto type = [&](std::string text) { input.PostText(std::move(text)), world.PlayFrame(0.01); };
  const auto compose = [&](std::string text) { input.PostTextBeingComposed(std::move(text)), world.PlayFrame(0.01); };

  type("no focus");
  EXPECT_TRUE(Tap("name"));
  compose("ㅎ");
  compose("하");
  EXPECT_EQ(label.text, "하");
  EXPECT_EQ(field.Text(), "");
  EXPECT_FALSE(page.Find("hint")->IsShown());
  compose("");
  type("한");
  type("글");
  EXPECT_EQ(field.Text(), "한글");
  pressKey(SDLK_LEFT);
  compose("가");
  EXPECT_EQ(label.text, "한가글");
  pressKey(SDLK_BACKSPACE);  // the input method handles this key
  EXPECT_EQ(field.Text(), "한글");
  compose("");
  pressKey(SDLK_BACKSPACE);
  EXPECT_EQ(field.Text(), "글");
  EXPECT_EQ(field.Caret(), 0);
  EXPECT_EQ(changeCount, 3);

  type("ab\ncd🍔🍔x");  // the emoji counts as two units
  EXPECT_EQ(field.Text(), "ab cd🍔글");
  EXPECT_EQ(field.Caret(), 7);
  pressKey(SDLK_LEFT, false, true);
  pressKey(SDLK_x, true);
  EXPECT_EQ(Input::GetClipboardText(), "🍔");
  pressKey(SDLK_HOME);
  pressKey(SDLK_v, true);
  EXPECT_EQ(field.Text(), "🍔ab cd글");

  world.PlayFor(1);
  const Vec2 first = {label.GetTextArea(4, 5).Center().x, 0};
  for (int i = 0; i < 2; ++i) Send(down, first), Send(up, first);
  EXPECT_EQ(field.GetSelectedText(), "🍔ab");

  EXPECT_EQ(endCount, 0);
  std::string textAtClick;
  page.Find<Button>("ok")->Listen(page.Find<Button>("ok")->clicked,
                                  [&] { textAtClick = fmt::format("{} {}", field.IsTyping(), endCount); });
  EXPECT_TRUE(Tap("ok"));
  EXPECT_EQ(textAtClick, "true 0");  // the button finds the typed text
  EXPECT_EQ(endCount, 1);
  EXPECT_FALSE(field.IsTyping());

  // An input method may send the text that it was composing a second time, at once or when the player types again.
  const std::string eventOrders[] = {"-+그-", "+그", "-+그",
                                     "+그-",  "",    "-"};  // -: nothing is being composed, +: this was typed
  for (const std::string& eventOrder : eventOrders)
    for (const bool isLate : {false, true}) {
      const auto postRepeatedEvents = [&] {
        for (size_t i = 0; i < eventOrder.size(); ++i)
          if (eventOrder[i] == '-')
            input.PostTextBeingComposed("");
          else if (eventOrder[i] == '+')
            input.PostText("그");
      };
      field.SetText("");
      Tap("name");
      type("한");
      compose("ㄱ");
      compose("그");
      Tap("ok");
      EXPECT_EQ(field.Text(), "한그");
      if (!isLate) postRepeatedEvents();
      world.PlayFor(1);
      Tap("name");
      if (isLate) postRepeatedEvents();
      compose("ㄱ");
      compose("가");
      Tap("ok");
      world.PlayFor(1);
      EXPECT_EQ(field.Text(), "한그가") << eventOrder << isLate;
      Tap("name");
      compose("그");
      compose("");
      type("그");  // the player types the same text again
      EXPECT_EQ(field.Text(), "한그가그") << eventOrder << isLate;
      compose("나");
      field.SetText("");  // for example for the next name
      type("나");
      EXPECT_EQ(field.Text(), "");
      Tap("ok");
      world.PlayFor(1);
    }
  endCount = 1;

  field.SetText("김");
  Tap("name");
  compose("치");
  page.Find<Button>("ok")->Listen(page.Find<Button>("ok")->clicked, [&] { textAtClick = field.Text(); });
  Tap("ok");
  EXPECT_EQ(textAtClick, "김치");  // includes the last syllable, which was still being composed
  EXPECT_EQ(field.Text(), "김치");
  --endCount;
  Tap("name");
  pressKey(SDLK_RETURN);
  EXPECT_EQ(endCount, 2);
  field.SetText("");
  Tap("name");
  type("a\xed\xa0\x80\x62\xc0\x80");  // invalid UTF-8 is removed
  EXPECT_EQ(field.Text(), "ab");
  field.SetText("");
  EXPECT_TRUE(page.Find("hint")->IsShown());
}

TEST_F(InputTest, ATextFieldCanBeUsedWithoutTaps) {
  Object& page = Make(R"({"name": "name", "Box": {"size": [600, 80]},
                          "TextField": {"isFocusedWhenShown": true, "confirmButton": "ok"}},
                         {"name": "ok", "Box": {"position": [0, -300], "size": [100, 100]}, "Button": {}})");
  TextField& field = *page.Find<TextField>("name");
  std::string confirmed;
  int back = 0;
  const Subscription clicks =
      page.Find<Button>("ok")->clicked.Listen([&] { confirmed += field.Text() + (field.IsTyping() ? "?" : "!"); });
  const Subscription subscription = Input::Get().backPressed.Listen([&] { ++back; });
  const auto type = [&](std::string text, int key) {
    Input::Get().PostText(std::move(text));
    Input::Get().Post(KeyEvent{key});
    world.PlayFrame(0.01);
  };
  type("Ann", SDLK_RETURN);
  EXPECT_EQ(confirmed, "Ann!");
  type("no focus", SDLK_RETURN);
  field.Owner().SetActive(false);
  field.Owner().SetActive(true);
  type("a", SDLK_ESCAPE);  // the back key also closes the popup of the field
  EXPECT_EQ(back, 1);
  EXPECT_FALSE(field.IsTyping());
  EXPECT_EQ(field.Text(), "Anna");
  EXPECT_EQ(confirmed, "Ann!");
}

TEST(LostKeys, AreFoundIfTheInputMethodSendsThemBack) {
  // Each string contains the events of one key press: ^ the display reports the key, v SDL reports it, = the text that
  // is now being composed, + a finished text.
  struct Case {
    std::string_view description;
    std::vector<std::string_view> keys;
    std::string found;  // "<" is the backspace key
  };
  const Case cases[] = {
      {"without an input method", {"^1 v +1", "^< v", "^? v +a"}, ""},
      {"a digit finishes the syllable before it", {"^? =ㄱ", "^? =가", "^1 = +가 =", "^2 ="}, "12"},
      {"backspace removes the parts of a syllable, and then the syllable before it",
       {"^? =ㄱ", "^? =가", "^< =ㄱ", "^< =", "^< ="},
       "<"},
      {"letters, and the key that switches the input method", {"^? =", "^? =ㅁ", "^? =ㅁ"}, ""},
      {"a digit that chooses one of several words", {"^? =ni", "^1 = +你"}, ""},
  };
  for (const Case& c : cases) {
    LostKeys lostKeys;
    std::string found;
    for (const std::string_view events : c.keys) {
      std::istringstream words{std::string(events)};
      for (std::string word; words >> word;) {
        SDL_Event event{};
        const std::string text = word.substr(1);
        if (word[0] == '^') {
          lostKeys.OnKeyPressed(text == "<" ? int(SDLK_BACKSPACE) : text == "?" ? 0 : int(text[0]));
          continue;
        }
        event.type = word[0] == 'v' ? SDL_KEYDOWN : word[0] == '=' ? SDL_TEXTEDITING : SDL_TEXTINPUT;
        if (event.type == SDL_TEXTEDITING) text.copy(event.edit.text, text.size());
        if (event.type == SDL_TEXTINPUT) text.copy(event.text.text, text.size());
        lostKeys.OnEvent(event);
      }
      for (const SDL_Event& lost : lostKeys.TakeLostEvents())
        found += lost.type == SDL_TEXTINPUT ? lost.text.text : lost.key.keysym.sym == SDLK_BACKSPACE ? "<" : "?";
    }
    EXPECT_EQ(found, c.found) << c.description;
  }
}
