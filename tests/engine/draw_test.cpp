/*
 * Draws pictures, shapes, texts, worlds and particles with the engine and compares the outcome
 * with expected values. Most tests paint through a callback into a screen in memory, read its
 * pixels back and check single positions or whole rows. Text layout and particles are also checked
 * without pixels, through glyph lists and a painter that records its calls. The window tests push
 * SDL events or read the surface of an SDL window, and need the video driver hint before the
 * window is created. Several tests change the shared size in Screen::Get() and put the previous
 * value back at their end.
 */
#include <SDL2/SDL.h>
#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "engine/base/random.h"
#include "engine/draw/art.h"
#include "engine/draw/picture_pixels.h"
#include "engine/files/folders.h"
#include "engine/recording_painter.h"
#include "engine/view/particles.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "engine/view/window.h"
#include "engine/world/world.h"
#include "logged_errors.h"

namespace {
constexpr Color black{0, 0, 0, 255}, red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255};

// Members are built from top to bottom and destroyed in reverse, so the folders exist before the
// screen and outlive it. A test calls Draw first and then GetPixel, which reads the copy taken by
// the latest Draw.
struct DrawTest : testing::Test {
  TemporaryFolders folders;
  MemoryScreen screen{{64, 64}};  // one unit is one pixel, y upwards

  template <class Paint>
  void Draw(Paint paint) {
    // Black is the colour behind everything, so a pixel that no shape has touched compares equal
    // to black in the tests below.
    pixels = screen.ShowAndReadPixels(paint, black);
  }
  // Both coordinates must lie in 0..63, because nothing checks the index.
  Color GetPixel(int x, int y) const {
    // The rows are stored from top to bottom, while y grows upwards. For example, y = 63 reads row
    // 0, and the pixel (2, 56) is at index 7 * 64 + 2 = 450.
    const uint32_t pixel = pixels.data[size_t(63 - y) * 64 + size_t(x)];
    // Red is in the lowest byte and alpha in the highest one. The conversion to uint8_t cuts off
    // the higher bytes after each shift.
    return {uint8_t(pixel), uint8_t(pixel >> 8), uint8_t(pixel >> 16), uint8_t(pixel >> 24)};
  }
  Pixels pixels;
};

// Accepts a difference of up to 3 in each colour channel, which leaves room for rounding while
// blending. Alpha isn't compared, so a test that depends on it must check it separately.
MATCHER_P(IsNear, color, "") {
  // The channels are passed as int, so the difference can be negative before std::abs is applied
  // and can't wrap around.
  const auto near = [](int a, int b) { return std::abs(a - b) <= 3; };
  *result_listener << "which is " << int(arg.r) << " " << int(arg.g) << " " << int(arg.b);
  return near(arg.r, color.r) && near(arg.g, color.g) && near(arg.b, color.b);
}

Matrix MoveTo(float x, float y) { return Matrix::Compose({x, y}, 0, {1, 1}); }
const Picture& GetWhitePicture() { return Picture::Load("ui/white"); }
constexpr Rect wholeScreen{{0, 0}, {64, 64}};
}  // namespace

TEST_F(DrawTest, PicturesAreDrawnWithTintFlashAlphaAndAdditiveBlending) {
  // The style members are given by position: tint, flash, additive and flash colour. Members that
  // are left out keep their defaults, and the cases with a flash but without a flash colour show
  // that this default is white.
  const struct {
    PaintStyle style;
    // With the tint (255, 0, 0, 128), about half of the background stays visible: red is 128 + 40
    // * 0.498 = 148, green 80 * 0.498 = 40 and blue 120 * 0.498 = 60. A full flash turns the tint
    // white but keeps its alpha, so 128 is added to each of the three background parts. The
    // additive case keeps the whole background: 40 + 100, 80 + 100 and 120 + 0.
    Color expected;  // the expected colour in front of a background of (40, 80, 120)
  } cases[] = {
      {{}, {255, 255, 255, 255}},
      {{{255, 128, 0, 255}}, {255, 128, 0, 255}},
      {{{255, 128, 0, 255}, 1}, {255, 255, 255, 255}},
      {{{255, 0, 0, 255}, 0.5f}, {255, 127, 127, 255}},
      {{{255, 0, 0, 255}, 0.5f, false, {0, 0, 255, 255}}, {127, 0, 127, 255}},
      {{{255, 0, 0, 128}}, {148, 40, 60, 255}},
      {{{255, 0, 0, 128}, 1}, {148, 168, 188, 255}},
      {{{100, 100, 0, 255}, 0, true}, {140, 180, 120, 255}},
  };
  for (const auto& test : cases) {
    Draw([&](Painter& painter) {
      painter.FillRect(wholeScreen, {}, {40, 80, 120, 255});
      painter.DrawStretched(GetWhitePicture(), wholeScreen, {}, test.style);
    });
    // The difference of the two addresses is the index of the case, counted from 0.
    EXPECT_THAT(GetPixel(32, 32), IsNear(test.expected)) << "case " << &test - cases;
  }
}

// The pixels are chosen by their distance from the edges of the panel, because the borders must
// keep their width while the centre takes up the remaining space.
TEST_F(DrawTest, ANineSliceOnlyStretchesItsCenter) {
  const Picture& panel = Picture::Load("ui/panel");
  const Color ink{0x3b, 0x2a, 0x20, 255}, face{0xff, 0xf4, 0xdc, 255};
  // The panel is 160 wide and 460 high, and only its upper right part is on the screen. Its right
  // and upper edges are at 60, so (2, 56) and (56, 2) are both 4 units inside an edge.
  Draw([&](Painter& painter) { painter.DrawStretched(panel, {{-100, -400}, {60, 60}}, {}); });
  // The panel is far larger than its picture, but its outline has the normal width.
  EXPECT_THAT(GetPixel(2, 56), IsNear(ink));
  EXPECT_THAT(GetPixel(56, 2), IsNear(ink));
  // This point is 20 units below the upper edge and 102 units from the left one, so it belongs to
  // the stretched centre.
  EXPECT_THAT(GetPixel(2, 40), IsNear(face));
  // x = 62 is to the right of the edge at 60.
  EXPECT_THAT(GetPixel(62, 2), IsNear(black));
  // The panel is narrower than both borders, so both borders get smaller.
  Draw([&](Painter& painter) { painter.DrawStretched(panel, {{20, 10}, {50, 60}}, {}); });
  // The panel reaches from x = 20 to 50, so x = 35 is its middle. If the borders kept their normal
  // width, they would overlap here and the face would not appear.
  EXPECT_THAT(GetPixel(35, 35), IsNear(face));
  EXPECT_THAT(GetPixel(15, 35), IsNear(black));
  EXPECT_THAT(GetPixel(55, 35), IsNear(black));
}

TEST_F(DrawTest, NothingIsDrawnOutsideOfAClipArea) {
  Draw([&](Painter& painter) {
    painter.PushClip({{10, 10}, {40, 40}}, {});
    // A nested clip area is intersected with the one around it and doesn't replace it. The matrix
    // moves the area itself: x = 0..10 becomes 20..30.
    painter.PushClip({{0, 0}, {10, 60}}, MoveTo(20, 0));  // both areas overlap at x = 20..30, y = 10..40
    painter.FillRect(wholeScreen, {}, red);
    // The rotated picture is clipped like the rectangle. It lies around (25, 25) and is small
    // enough to leave the corners of the clip area red.
    painter.Draw(GetWhitePicture(), Matrix::Compose({25, 25}, 45, {1, 1}), {blue});
    painter.PopClip();
    // After one PopClip, the outer area is valid again. The green picture starts at x = 32 and is
    // cut off at x = 40, so (35, 25) is green and (41, 25) is black.
    painter.DrawStretched(GetWhitePicture(), {{32, 0}, {64, 64}}, {}, {green});
    painter.PopClip();
    // Without a clip area, drawing reaches (4, 55) again, which is outside of both areas.
    painter.DrawStretched(GetWhitePicture(), {{0, 50}, {8, 64}}, {}, {green});
  });
  // The points lie closely inside or outside of each edge. x = 31 stays black because the inner
  // area ends at 30 and the green picture only begins at 32.
  const struct {
    int x, y;
    Color color;
  } cases[] = {{21, 11, red},  {29, 39, red},   {25, 25, blue},  {18, 25, black}, {31, 25, black},
               {25, 8, black}, {25, 41, black}, {35, 25, green}, {41, 25, black}, {4, 55, green}};
  for (const auto& test : cases) EXPECT_THAT(GetPixel(test.x, test.y), IsNear(test.color)) << test.x << " " << test.y;
}

// A group is first put together with opaque shapes and then blended as a whole. If each shape were
// blended by itself, the red square would shine through the green one at position 25.
TEST_F(DrawTest, AFadeBlendsItsShapesAsOnePicture) {
  const auto square = [](Painter& painter, float from, float to, Color color) {
    painter.DrawStretched(GetWhitePicture(), {{from, from}, {to, to}}, {}, {color});
  };
  Draw([&](Painter& painter) {
    painter.FillRect(wholeScreen, {}, {0, 0, 200, 255});
    painter.BeginOpacityGroup(0.5f);
    square(painter, 4, 40, red);
    square(painter, 20, 60, green);
    // The inner group is blended into the outer one before that is blended into the background.
    // Its shapes therefore reach the screen with an opacity of 0.5 * 0.5 = 0.25.
    painter.BeginOpacityGroup(0.5f);
    square(painter, 30, 50, red);
    square(painter, 34, 50, blue);
    painter.EndOpacityGroup();
    painter.EndOpacityGroup();
    painter.BeginOpacityGroup(0.5f);  // these shapes don't overlap others
    square(painter, 61, 64, red);
    painter.EndOpacityGroup();
  });
  // At 32, the inner red covers half of the green, which gives (127, 127, 0). The outer group then
  // halves this and adds half of the background: (64, 64, 100). At 45, the inner blue gives (0,
  // 127, 127) and finally (0, 64, 64 + 100).
  const std::pair<int, Color> expectedColors[] = {
      {2, {0, 0, 200, 255}},   {10, {127, 0, 100, 255}}, {25, {0, 127, 100, 255}}, {32, {64, 64, 100, 255}},
      {45, {0, 64, 164, 255}}, {55, {0, 127, 100, 255}}, {62, {127, 0, 100, 255}}};
  // The squares lie on the diagonal of the screen, so a single number serves as x and y.
  for (const auto& [position, color] : expectedColors)
    EXPECT_THAT(GetPixel(position, position), IsNear(color)) << position;
}

TEST_F(DrawTest, ShapesCoverTheirPixelsWithSmoothEdges) {
  Draw([&](Painter& painter) {
    // The right edge ends in the middle of pixel 20, which must therefore be half white.
    painter.FillRect({{4, 4}, {20.5f, 20}}, {}, {255, 255, 255, 255});
    // A line with a width of 4 around y = 10 covers y = 8..12, so pixel 10 is red and pixel 13 is
    // not.
    painter.DrawLine(std::vector<Vec2>{{30, 10}, {60, 10}}, 4, {}, red);
    // The points are fractions of the picture, so this polygon is its left half. The scaled
    // picture covers x = 24..56, and the drawn half ends at x = 40, between the two pixels that
    // are checked.
    painter.DrawPicturePart(GetWhitePicture(), std::vector<Vec2>{{0, 0}, {0.5f, 0}, {0.5f, 1}, {0, 1}},
                            Matrix::Compose({40, 40}, 0, {4, 4}), {});
  });
  EXPECT_THAT(GetPixel(4, 4), IsNear(Color{255, 255, 255, 255}));
  EXPECT_THAT(GetPixel(3, 10), IsNear(black));
  EXPECT_NEAR(GetPixel(20, 10).r, 128, 12);  // half of the pixel is covered
  EXPECT_THAT(GetPixel(45, 10), IsNear(red));
  EXPECT_THAT(GetPixel(45, 13), IsNear(black));
  EXPECT_THAT(GetPixel(30, 40), IsNear(Color{255, 255, 255, 255}));  // the left half of a picture with a width of 32
  EXPECT_THAT(GetPixel(46, 40), IsNear(black));

  Draw([&](Painter& painter) {  // A shape that has shrunk to a point must not hide the shapes behind it.
    painter.FillRect(wholeScreen, {}, red);
    // All three points are equal, so the shape has no area and no direction for its smooth edges.
    painter.DrawPicturePart(GetWhitePicture(), std::vector<Vec2>{{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}},
                            MoveTo(32, 32), {});
  });
  EXPECT_THAT(GetPixel(60, 60), IsNear(red));

  // Only the left 100 of 200 units are painted, so the right half of the picture stays
  // transparent.
  const TemporaryArt art(R"({"half": {"size": [200, 200], "shapes": ["flat #ffffff box 0 0 100 200"]}})", "cut");
  // The transparent half of a rotated picture must not hide the shapes behind it, either. The clip area gives the
  // picture upright edges.
  Draw([&](Painter& painter) {
    painter.FillRect(wholeScreen, {}, green);
    painter.PushClip(wholeScreen, {});
    // The picture is turned clockwise around (64, 54). The point (60, 4) is at (-4, -50) from
    // there, which is x = -4 * 0.866 + 50 * 0.5 = 21.5 in the picture and thus in its transparent
    // half. The point (4, 60) is at about x = -55, in the white half.
    painter.Draw(Picture::Load("cut/half"), Matrix::Compose({64, 54}, -30, {1, 1}));
    painter.PopClip();
  });
  EXPECT_THAT(GetPixel(4, 60), IsNear(Color{255, 255, 255, 255}));
  EXPECT_THAT(GetPixel(60, 4), IsNear(green));
}

// The pixels must be the same whether they come from the cache or are made again, so each check
// compares them with the result of the first call.
TEST_F(DrawTest, CachedPicturesAreReadAndDamagedOnesAreMadeAgain) {
  const ArtSource art{
      R"(<svg viewBox="0 0 8 8" width="8" height="8"><rect width="8" height="8" fill="#ff0000"/></svg>)", {8, 8}};
  const auto make = [&] { return MakePixels("test", art, 2, false); };
  const Pixels first = make();
  // The picture is 8 units wide and is made with 2 pixels per unit.
  EXPECT_EQ(first.width, 16);
  // Index 17 is the second pixel of the second row. The value is opaque red, since red is the
  // lowest byte.
  EXPECT_EQ(first.data[17], 0xff0000ff);
  // Takes the first file in the folder, so the picture must already have been written by the call
  // above.
  const std::filesystem::path file = *std::filesystem::directory_iterator(GetCachePath("pictures"));
  // The file is cut off to nothing, to 10 and to 30 bytes. Each call must notice this and still
  // return the complete pixels.
  for (const size_t length : {0u, 10u, 30u}) {
    std::filesystem::resize_file(file, length);
    EXPECT_EQ(make().data, first.data) << length;
  }
  // Opening the file for reading and writing keeps its content, so only the byte at position 24
  // changes and the length stays the same. A check of the length alone would not notice this
  // damage.
  std::fstream(file, std::ios::in | std::ios::out | std::ios::binary).seekp(24).put('!');
  EXPECT_EQ(make().data, first.data);
}

// The ages are set by hand, so the result depends on the order of use and not on how fast the test
// runs.
TEST_F(DrawTest, ThePicturesThatWereUnusedForTheLongestTimeAreDeletedFromALargeCache) {
  namespace files = std::filesystem;
  // The arguments are the same each time, so the second call finds the file of the first one.
  const auto useCachedPicture = [] { MakePixels("test", {R"(<svg viewBox="0 0 8 8"/>)", {8, 8}}, 1, false); };
  useCachedPicture();
  const files::path folder = GetCachePath("pictures"), usedPicture = *files::directory_iterator(folder);
  const auto setAge = [](const files::path& file, int hours) {
    files::last_write_time(file, files::file_time_type::clock::now() - std::chrono::hours(hours));
  };
  const auto addFile = [&](const std::string& name, int megabytes, int hours) {
    std::ofstream(folder / name).close();
    // The shift turns megabytes into bytes: 150 << 20 is 157286400.
    files::resize_file(folder / name, uintmax_t(megabytes) << 20);  // needs no space on the disk
    setAge(folder / name, hours);
  };
  MakeFolder(GetCachePath("sounds"));
  // The path leads out of the picture folder. This file is the largest and oldest one, but it
  // belongs to another cache and must neither be deleted nor counted.
  addFile("../sounds/music", 500, 9);
  addFile("unfinished.new-1", 1, 5);
  addFile("old", 150, 3);
  addFile("new", 150, 1);
  files::create_symlink("missing", folder / "vanished");  // can be listed, but has no size
  // This makes the used picture older than "old". It only survives if the next call reads it and
  // thereby renews its time.
  setAge(usedPicture, 4);
  useCachedPicture();

  // The cleanup runs in a thread of its own, so the folder may only be listed after the thread has
  // ended.
  StartPictureCacheCleanup().join();
  const std::vector<files::path> remaining(files::directory_iterator(folder), files::directory_iterator{});
  // "old" and "new" have 300 megabytes together, which is too much for the cache, while the 150 of
  // "new" may stay. The link can't be measured, and the cleanup must go on in spite of it.
  EXPECT_THAT(remaining, testing::UnorderedElementsAre(usedPicture, folder / "new", folder / "vanished"));
  EXPECT_TRUE(files::exists(GetCachePath("sounds/music")));
}

// Large backgrounds are drawn pixel by pixel, without filtering. Small pictures beside them are still filtered.
TEST(Backgrounds, AreSharpAtEachPosition) {
  // Must come before the art and the screen, so that it is also destroyed after them.
  const TemporaryFolders folders;
  const TemporaryArt art(
      R"({"small": {"size": [60, 60], "shapes": ["flat #ffffff box 0 0 60 60", {"shapes": ["flat #000000 box 0 0 2 60"], "repeat": [15, 1], "step": [4, 0]}]},
             "large": {"size": [600, 600], "shapes": ["flat #ffffff box 0 0 600 600", {"shapes": ["flat #000000 box 0 0 2 600"], "repeat": [150, 1], "step": [4, 0]}]}})",
      "stripes");
  const Picture &small = Picture::Load("stripes/small"), &large = Picture::Load("stripes/large");
  MemoryScreen screen({540, 960});  // a unit is half a pixel
  // At the scale 0.5, each black or white stripe of 2 units is exactly one pixel wide. Any
  // filtering between two pixels would therefore turn the stripes grey.
  const auto transformAt = [](float x, float y) { return Matrix::Compose({x, y}, 0, {0.5f, 0.5f}); };
  Pixels pixels;
  const auto row = [&](int y, int width) {
    // The rows are stored from top to bottom, so y = 800 is row 159.
    const auto start = pixels.data.begin() + (959 - y) * 540;
    return std::vector(start, start + width);
  };
  pixels = screen.ShowAndReadPixels([&](Painter& painter) { painter.Draw(small, transformAt(100.4f, 800)); }, red);
  // The small picture alone is the reference. It covers about x = 85..115 and must look the same
  // when a large one is drawn in the same frame.
  const std::vector<uint32_t> expectedRow = row(800, 200);
  // Most of these positions lie between two pixels, where a filtered picture would be blurred.
  for (const float x : {200.f, 200.3f, 200.5f, 199.9f}) {
    pixels = screen.ShowAndReadPixels(
        [&](Painter& painter) {
          painter.Draw(small, transformAt(100.4f, 800));
          painter.Draw(large, transformAt(x, 300));
        },
        red);
    EXPECT_EQ(row(800, 200), expectedRow);
    const std::vector<uint32_t> backgroundRow = row(300, 540);
    // The large picture is 300 pixels wide and covers about x = 50..350, so the loop keeps a
    // distance of 10 pixels from its ends. The exclusive or swaps black and white but keeps alpha,
    // so each pixel must be the exact opposite of the next one.
    for (size_t i = 60; i < 340; ++i) EXPECT_EQ(backgroundRow[i], backgroundRow[i + 1] ^ 0xffffff) << x << " " << i;
  }
}

// A tiled background fills each window from side to side, without visible gaps between two copies.
TEST(Backgrounds, AreTiledWithoutAVisibleEdge) {
  const TemporaryFolders folders;
  const TemporaryArt art(
      R"({"wide": {"size": [1200, 1600], "shapes": ["flat #4080c0 box 0 0 1200 1600", "flat #ffffff box 300 0 600 1600", "flat #000000 box 200 0 10 1600"]}})",
      "joined");
  // The camera takes the size of the screen from this shared object, so the loop sets it for each
  // window and the end of the test restores it.
  const Vec2 previousSize = Screen::Get().size;
  World world;
  world.Root().AddChild("Camera").Add<Camera>([](Camera& camera) { camera.halfHeight = 9.6f; });
  world.Root().AddChild("Ground").Add<Sprite>([](Sprite& sprite) {
    sprite.picture = "joined/wide";
    sprite.tiled = true;
  });
  // Odd and uneven sizes put the edges of the copies between two pixels, where a rounding error
  // would show up as a gap.
  for (const Vec2 size : {Vec2{800, 1000},
                          {1920, 1016},
                          {1366, 728},
                          {1280, 944},
                          {1280, 683},
                          {1024, 700},
                          {1919, 1007},
                          {2560, 1377},
                          {3440, 1373},
                          {601, 802},
                          {999, 555},
                          {540, 960}}) {
    Screen::Get().size = size;
    MemoryScreen screen(size);
    // Red is the colour behind the world, so a gap between two copies becomes visible as a red
    // pixel.
    const Pixels pixels = screen.ShowAndReadPixels([&](Painter& painter) { DrawWorld(world, painter); }, red);
    const size_t row = size_t(size.y / 2) * size_t(size.x);
    // The camera is at the origin, which is in the middle of the screen. The distance from there
    // to the point (1, 0) is the size of one unit in pixels.
    const float pixelsPerUnit = Camera::All(world)[0]->WorldToScreen({1, 0}).x - size.x / 2;
    int wrongPixelCount = 0;
    // Each copy of the picture is white in the centre (6 units) and blue at both sides, with a black line.
    for (int x = 0; x < int(size.x); ++x) {
      // The 0.5 leads to the centre of the pixel. std::remainder measures from the nearest copy,
      // as the copies are 12 units apart: a distance of 10 gives -2 and, without its sign, 2,
      // which is in the white part.
      const float distance = std::abs((float(x) + 0.5f - size.x / 2) / pixelsPerUnit),
                  distanceInTile = std::abs(std::remainder(distance, 12.f));
      // Pixels at the black line and at the border between white and blue may have mixed colours,
      // so they are skipped. The line is at 200..210 in the picture, which is 3.9 to 4 units left
      // of its centre. As the sign is gone, the same range is also skipped on the right.
      const bool isLine = distanceInTile > 3.85f && distanceInTile < 4.05f,
                 isEdge = std::abs(distanceInTile - 3) < 0.07f;
      // The red value distinguishes white from blue. In a gap it is 255, too.
      const uint32_t pixel = pixels.data[row + size_t(x)], redValue = pixel & 255;
      // A red gap lies where two blue sides meet, so its red value of 255 differs from the
      // expected 0x40.
      wrongPixelCount +=
          !isLine && !isEdge && (pixel >> 24 != 255 || std::abs(int(redValue) - (distanceInTile < 3 ? 255 : 0x40)) > 1);
    }
    EXPECT_EQ(wrongPixelCount, 0) << size.x << " x " << size.y;
  }
  Screen::Get().size = previousSize;
}

// A screen only draws the areas that have changed. The result must equal a complete frame, whatever the pictures do.
TEST(Frames, PartialDrawingEqualsCompleteDrawing) {
  const TemporaryFolders folders;
  constexpr Vec2 size{300, 200};
  const char* const pictures[] = {"ui/panel", "ui/rays", "battle/coin", "figure/Knight", "ui/white"};
  MemoryScreen screen(size), redrawnScreen(size);
  // The fixed seed repeats the same pictures in each run, so a failing frame can be found again by
  // its number.
  Random random(7);
  struct DrawnPicture {
    int pictureIndex;
    Matrix transform;
    PaintStyle style;
  };
  std::vector<DrawnPicture> drawnPictures;
  // Both screens call this function, so it must only depend on the list of pictures and give the
  // same result each time.
  const auto draw = [&](Painter& painter) {
    painter.FillRect({{}, size}, {}, {40, 80, 120, 255});
    int fades = 0;
    for (size_t i = 0; i < drawnPictures.size(); ++i) {
      // The groups start at the third and fifth picture, and one of them ends after the sixth. The
      // flash lies between -1 and 1, so the opacity can be anything from -0.5 to 1.5.
      if (i == 2 || i == 4) painter.BeginOpacityGroup(drawnPictures[i].style.flash + 0.5f), ++fades;
      painter.Draw(Picture::Load(pictures[drawnPictures[i].pictureIndex]), drawnPictures[i].transform,
                   drawnPictures[i].style);
      if (i == 5) painter.EndOpacityGroup(), --fades;
    }
    // If the list is still short, groups are open at its end. Each one that has begun must also be
    // ended before the frame is complete.
    for (; fades > 0; --fades) painter.EndOpacityGroup();
    // The end of the line moves only when the list grows, so it adds a second changed area to
    // those frames.
    painter.DrawLine(std::vector<Vec2>{{10, 10}, {90, 60 + float(drawnPictures.size())}}, 5, {}, red);
  };
  for (int frame = 0; frame < 150; ++frame) {
    if (frame > 90 && frame % 3 != 2) {  // in the last frames, only the last picture changes
      // The angle is the number of the frame, so it differs from the previous one each time and
      // the frame does count as changed.
      drawnPictures.back().transform = Matrix::Compose({150, 100}, float(frame), {4, 4});
    } else if (frame % 3 != 2) {  // in every third frame, nothing changes
      const DrawnPicture picture{
          random.Int(0, 4),
          Matrix::Compose({random.Float(-50, 350), random.Float(-50, 250)}, frame % 2 ? random.Float(0, 360) : 0,
                          {random.Float(-1.5f, 1.5f), random.Float(0.01f, 1.5f)}),
          {Color{255, 255, 255, 255}.WithAlpha(random.Float(0, 2)), random.Float(-1, 1), frame % 7 == 0}};
      // The list grows to 8 pictures by frame 10. Later pictures replace a random one, which also
      // changes what lies behind or in front of the others.
      if (drawnPictures.size() < 8)
        drawnPictures.push_back(picture);
      else
        drawnPictures[size_t(random.Int(0, 7))] = picture;
    }
    // Show returns whether anything had to be drawn. In frames 2, 5, 8 and so on, the list is the
    // same as before, so it must return false.
    EXPECT_EQ(screen.Show(draw), frame % 3 != 2) << frame;
    redrawnScreen.GetTarget().RedrawAll();
    // Both screens get the same calls, but the second one is told to forget what it has drawn
    // before. A difference means that a changed area was missed.
    EXPECT_TRUE(screen.ShowAndReadPixels(draw).data == redrawnScreen.ShowAndReadPixels(draw).data) << frame;
  }
}

// A player who opens all pages sees thousands of pictures, but only a few at the same time.
TEST(Frames, UnusedPicturesAreRemovedFromMemory) {
  const TemporaryFolders folders;
  constexpr int count = 60;
  std::string recipes = "{";
  // Each page gets a colour of its own. The largest factor is 59, and 59 * 3 = 177 still fits into
  // one byte, so the three channels don't run into each other.
  for (int i = 0; i < count; ++i)
    recipes += fmt::format(R"({}"page{}": {{"size": [1000, 1000], "shapes": ["flat #{:06x} box 0 0 1000 1000"]}})",
                           i ? ", " : "", i, i * 0x030201);
  const TemporaryArt art(recipes + "}", "pages");
  MemoryScreen screen({1080, 1920});
  size_t maxBytes = 0;
  // The additional step shows the first page again, after the others had a chance to push it out
  // of memory. It must then be made or loaded once more.
  for (int i = 0; i < count + 1; ++i) {
    const int page = i % count;
    const Pixels pixels = screen.ShowAndReadPixels([&](Painter& painter) {
      painter.Draw(Picture::Load(fmt::format("pages/page{}", page)), Matrix::Compose({540, 960}, 0, {1, 1}));
    });
    // The pixel in the centre has the red value 3 * page, which proves that the picture of this
    // page was drawn and not one that is left over.
    EXPECT_EQ(pixels.data[960 * 1080 + 540] & 0xff, uint32_t(page) * 3) << i;
    maxBytes = std::max(maxBytes, screen.GetTarget().GetPictureBytes());
  }
  EXPECT_LT(maxBytes, 110u << 20);  // all pages together need twice as much
}

TEST_F(DrawTest, AMissingPictureIsReportedOnceAndVisible) {
  LoggedErrors reports;
  // The second pass asks for the same name again and must not add another report.
  for (int i = 0; i < 2; ++i)
    Draw([&](Painter& painter) { painter.Draw(Picture::Load("no/such"), MoveTo(32, 32), {}); });
  EXPECT_THAT(reports, testing::ElementsAre(testing::HasSubstr("no/such")));
  // The point is 20 units beside the centre, so the replacement for the picture must be large
  // enough to be noticed.
  EXPECT_FALSE(GetPixel(32 + 20, 32) == black);
}

// ---- the world ----

TEST_F(DrawTest, VisualsAreSortedByLayerOrderDepthAndTree) {
  struct SortSettings {
    std::string layer = "Object";
    int order = 0;
    float depth = 0;
  };
  const struct {
    const char* name;
    SortSettings red, green;  // the red sprite is first in the tree
    // Apart from the first case, the red sprite is expected in front although it comes first in
    // the tree. The position in the tree alone would give green, so the tested setting must
    // decide.
    Color front;
  } cases[] = {
      {"the last one in the tree is in front", {}, {}, green},
      {"the nearest one is in front", {.depth = -1}, {.depth = 2}, red},
      {"the order has priority over the depth", {.order = 1, .depth = 5}, {.order = -1, .depth = -5}, red},
      {"the layer has priority over order and depth", {"Effect", -9, 9}, {"Object", 9, -9}, red},
  };
  for (const auto& test : cases) {
    World world;
    world.Root().AddChild("Camera").Add<Camera>();
    const auto add = [&](const SortSettings& settings, Color color) {
      Object& object = world.Root().AddChild("Sprite");
      // A smaller depth is nearer to the viewer: -1 is drawn in front of 2.
      object.SetDepth(settings.depth);
      object.Add<Sprite>([&](Sprite& sprite) {
        sprite.picture = "ui/white", sprite.size = {4, 4}, sprite.tint = color;
        sprite.layer = settings.layer, sprite.order = settings.order;
      });
    };
    add(test.red, red);
    add(test.green, green);
    Draw([&](Painter& painter) { DrawWorld(world, painter); });
    EXPECT_THAT(GetPixel(32, 32), IsNear(test.front)) << test.name;
  }
}

TEST_F(DrawTest, ACameraDoesNotDrawTheContentOfACanvas) {
  World world;
  world.Root().AddChild("Camera").Add<Camera>();
  const auto add = [&](Object& parent, Color color) {
    parent.AddChild("Sprite").Add<Sprite>([&](Sprite& sprite) {
      sprite.picture = "ui/white", sprite.size = {6, 6}, sprite.tint = color;
    });
  };
  add(world.Root(), red);
  Object& canvas = world.Root().AddChild("Canvas");
  canvas.Add<Canvas>();
  // This sprite comes later in the tree and would cover the red one if the camera drew it.
  add(canvas, green);
  Draw([&](Painter& painter) { DrawWorld(world, painter); });
  EXPECT_THAT(GetPixel(32, 32), IsNear(red));
}

TEST(Camera, ShowsAtLeastTheAreaOfANineToSixteenScreen) {
  World world;
  Object& object = world.Root().AddChild("Camera");
  Camera& camera = object.Add<Camera>();  // 20 units high, 11.25 units wide
  object.SetPosition({3, 1});
  // The width follows from the height of 20 and the shape of the screen. On 1080 x 2400 pixels,
  // this would be only 9 units, so the height grows to 11.25 * 2400 / 1080 = 25 to keep the width.
  // Without that setting, the height stays 20 and the width shrinks to 20 * 540 / 1920 = 5.625.
  const struct {
    Vec2 screen;
    bool keepsWidthOnNarrowScreens;
    Vec2 visibleArea;
  } cases[] = {{{1080, 1920}, true, {11.25f, 20}},
               {{1080, 2400}, true, {11.25f, 25}},
               {{1920, 1920}, true, {20, 20}},
               {{540, 1920}, false, {5.625f, 20}}};
  const Vec2 previousSize = Screen::Get().size;
  for (const auto& test : cases) {
    Screen::Get().size = test.screen;
    camera.keepsWidthOnNarrowScreens = test.keepsWidthOnNarrowScreens;
    const Rect visibleArea = camera.VisibleArea();
    EXPECT_NEAR(visibleArea.Size().x, test.visibleArea.x, 1e-3f);
    EXPECT_NEAR(visibleArea.Size().y, test.visibleArea.y, 1e-3f);
    // The camera is at (3, 1), so this point must appear in the middle of the screen.
    EXPECT_NEAR((camera.WorldToScreen({3, 1}) - test.screen / 2).Length(), 0, 1e-2f);
    EXPECT_NEAR((camera.ScreenToWorld(camera.WorldToScreen({5, -2})) - Vec2{5, -2}).Length(), 0, 1e-3f);
  }
  Screen::Get().size = previousSize;
}

// ---- the window ----

TEST(Window, SendsInputAndWindowEventsToTheWorld) {
  // SDL reads the hint when its video part starts, so it must be set before the window is created.
  // The test then needs no display.
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  struct PauseRecorder : Component {
    std::string events;
    void OnPaused(bool paused) override { events += paused ? "pause " : "back "; }
    void OnQuitting() override { events += "quit "; }
  };
  COMPONENT(PauseRecorder)
  const Vec2 previousSize = Screen::Get().size;
  World world;
  PauseRecorder& recorder = world.Root().Add<PauseRecorder>();
  Window window("Test", "");
  ASSERT_EQ(window.Error(), "");
  const Vec2 size = Screen::Get().size;
  EXPECT_NEAR(size.x / size.y, 9 / 16.f, 0.01f);

  std::vector<PointerEvent> taps;
  const Subscription listening =
      Input::Get().pointerOutsideWidgets.Listen([&](const PointerEvent& e) { taps.push_back(e); });
  std::vector<int> keys;
  const Subscription typing = Input::Get().keyPressed.Listen([&](const KeyEvent& e) { keys.push_back(e.key); });
  // SDL copies the event into its queue, so the local variable may end with this function. Members
  // that aren't filled in are zero.
  const auto push = [](uint32_t type, auto fill) {
    SDL_Event event{};
    event.type = type;
    fill(event);
    SDL_PushEvent(&event);
  };
  const auto mouse = [](SDL_Event& e) { e.button.button = SDL_BUTTON_LEFT, e.button.x = 30, e.button.y = 40; };
  push(SDL_MOUSEBUTTONDOWN, mouse);
  push(SDL_MOUSEBUTTONUP, mouse);
  // The first finger is lifted before the second one touches the screen, so the two never overlap.
  for (const int finger : {71, 72}) {
    push(SDL_FINGERDOWN, [&](SDL_Event& e) { e.tfinger.fingerId = finger, e.tfinger.x = 0.5f, e.tfinger.y = 0.25f; });
    push(SDL_FINGERUP, [&](SDL_Event& e) { e.tfinger.fingerId = finger; });
  }
  push(SDL_KEYDOWN, [](SDL_Event& e) { e.key.keysym.sym = SDLK_a; });
  push(SDL_WINDOWEVENT, [](SDL_Event& e) { e.window.event = SDL_WINDOWEVENT_MINIMIZED; });
  push(SDL_WINDOWEVENT, [](SDL_Event& e) { e.window.event = SDL_WINDOWEVENT_RESTORED; });
  // Reads all the events that were pushed above. The checks follow after the world has also played
  // its frame.
  ASSERT_TRUE(window.NextFrame());
  world.PlayFrame(window.Seconds());
  // One press and one release of the mouse and of each of the two fingers.
  ASSERT_EQ(taps.size(), 6u);
  EXPECT_EQ(taps[0].position, (Vec2{30, size.y - 40}));  // y grows upwards
  // SDL gives the position of a finger as a fraction from the top, so 0.25 becomes 0.75 when y
  // grows upwards.
  EXPECT_EQ(taps[2].position, size.Times({0.5f, 0.75f}));
  EXPECT_EQ(taps[4].finger, 0);  // the number of a lifted finger is used again
  EXPECT_EQ(keys, std::vector<int>{SDLK_a});
  EXPECT_EQ(recorder.events, "pause back ");

  push(SDL_QUIT, [](SDL_Event&) {});
  // The components must hear of the end before NextFrame returns false, as no further frame is
  // played here.
  EXPECT_FALSE(window.NextFrame());
  EXPECT_EQ(recorder.events, "pause back quit ");
  Screen::Get().size = previousSize;
}

// A new page appears completely, although its pictures must be made first.
TEST(Window, WaitsForThePicturesOfANewPage) {
  const TemporaryFolders folders;
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  const Vec2 previousSize = Screen::Get().size;
  World world;
  world.Root().AddChild("Camera").Add<Camera>();
  Window window("Test", "");
  ASSERT_EQ(window.Error(), "");
  SDL_Window* sdlWindow = nullptr;
  // The number of the window isn't known, because SDL continues counting when earlier tests have
  // opened windows. The first number that belongs to an open window is taken.
  for (uint32_t id = 1; !sdlWindow && id < 100; ++id) sdlWindow = SDL_GetWindowFromID(id);
  ASSERT_TRUE(sdlWindow);
  const auto getCenterPixel = [&] {
    const SDL_Surface& surface = *SDL_GetWindowSurface(sdlWindow);
    // The pitch is the length of a row in bytes, so it is divided by the 4 bytes of a pixel. The
    // mask removes the highest byte, which holds no colour.
    return static_cast<uint32_t*>(surface.pixels)[surface.h / 2 * surface.pitch / 4 + surface.w / 2] & 0xffffff;
  };
  window.Draw(world);
  EXPECT_EQ(getCenterPixel(), 0x3b2a20u);  // the background
  // The art is added after the first frame, so its picture can't have been prepared before the
  // page is opened.
  const TemporaryArt art(R"({"page": {"size": [300, 300], "shapes": ["flat #ff0000 box 0 0 300 300"]}})", "opened");
  world.Root().AddChild("Page").Add<Sprite>([](Sprite& sprite) { sprite.picture = "opened/page"; });
  // A single call must be enough: the picture has to be finished within this frame and not in a
  // later one.
  window.Draw(world);
  EXPECT_EQ(getCenterPixel(), 0xff0000u);
  Screen::Get().size = previousSize;
}

// ---- texts ----

// Returns the text with "/" between its lines.
static std::string GetLines(std::string_view text, float width, bool plain = false) {
  TextStyle style{.size = 10, .ignoresTags = plain};
  std::string lines;
  int line = 0;
  for (const TextLayout::Glyph& glyph : LayOutText(text, style, width).glyphs) {
    // Adds one "/" for each line that was passed, so an empty line gives two in a row. Breaks
    // after the last glyph don't appear in the result.
    for (; line < glyph.line; ++line) lines += '/';
    // A glyph without a code point stands for a picture in the text. Broken UTF-8 arrives as
    // U+FFFD and becomes "?", and other characters beyond ASCII become "H".
    if (!glyph.codePoint)
      lines += '*';
    else if (glyph.codePoint < 128)
      lines += char(glyph.codePoint);
    else
      lines += glyph.codePoint == 0xfffd ? '?' : 'H';
  }
  return lines;
}

TEST(Text, IsBrokenAtSpacesAndMayContainTags) {
  const struct {
    const char* text;
    // A width of 0 means that lines are only broken at "\n".
    float width;
    bool plain;
    // In the case with broken bytes, each byte that can't be decoded gives its own "?", even the
    // two of the unfinished character at the end. The backslash in "?\?(" keeps the compiler from
    // reading a trigraph.
    const char* lines;
  } cases[] = {
      {"one two three", 0, false, "one two three"},
      {"one two three", 45, false, "one two /three"},
      {"a\nb\n\nc", 0, false, "a/b//c"},
      // The last line must not contain only "so".
      {"it goes on and on, and ends so", 130, false, "it goes on and /on, and ends so"},
      {"Take it. Then the next one opens.", 110, false, "Take it. Then the /next one opens."},
      {"Take your reward. The next one opens.", 130, false, "Take your reward. /The next one opens."},
      {"a b c\none two three", 30, false, "a b c/one /two /three"},
      {"unbreakable", 30, false, "unb/reak/able"},
      {"see unbreakable at it", 30, false, "see /unbre/akabl/e at it"},
      {"https://a-long-and-narrow.example/privacy", 186, false, "https://a-long-and-/narrow.example/privacy"},
      {"별 안녕하세요", 50, false, "H /HHHHH"},
      {"안녕하세요", 30, false, "HH/HHH"},
      {"<color=#ff0000>red</color> <size=20>x</size> <sprite=ui/star>", 0, false, "red x *"},
      {"<color=#ff0000>red</color>", 0, true, "<color=#ff0000>red</color>"},
      {"1 < 2 <color=nothing> </b>", 0, false, "1 < 2 <color=nothing> </b>"},
      {"</color></size>x", 0, false, "x"},
      {"a\xff\xc3(\xe2\x82\x80\x80z\xf0\x9f", 0, false, "a?\?(H?z??"},
      {"", 50, false, ""},
  };
  for (const auto& test : cases) EXPECT_EQ(GetLines(test.text, test.width, test.plain), test.lines) << test.text;
}

TEST(Text, IsMeasuredWithoutAWindow) {
  // The height of a line is 20 * 1.5 = 30, so two lines have a height of 60. An empty text still
  // has the height of one line.
  const TextStyle style{.size = 20, .lineSpacing = 1.5f};
  const TextLayout one = LayOutText("Gold", style), two = LayOutText("Gold  \nSilver", style);
  EXPECT_GT(one.size.x, 30);
  EXPECT_LT(one.size.x, 50);
  EXPECT_FLOAT_EQ(one.size.y, 30);
  EXPECT_FLOAT_EQ(two.size.y, 60);
  EXPECT_FLOAT_EQ(two.lineWidths[0], one.size.x);  // spaces at the end aren't included
  EXPECT_FLOAT_EQ(two.size.x, two.lineWidths[1]);
  EXPECT_FLOAT_EQ(LayOutText("", style).size.y, 30);
  EXPECT_NEAR(LayOutText("Gold", {.size = 40}).size.x, one.size.x * 2, 0.01f);
  // A text fits on one line if the space is exactly as wide as the text.
  EXPECT_EQ(LayOutText("Gold Silver", style, LayOutText("Gold Silver", style).size.x).lineWidths.size(), 1u);
}

TEST_F(DrawTest, GlyphsAreDrawnAtTheirLayoutPositions) {
  const TextStyle style{.size = 40, .color = red, .outline = 4, .outlineColor = green, .align = TextAlign::Right};
  const TextLayout text = LayOutText("I", style);
  // The text is aligned to the right in a width of 60, so it ends at x = 60, and its first line
  // begins at y = 50 and extends downwards.
  Draw([&](Painter& painter) { painter.DrawText(text, style, MoveTo(0, 50), 60); });
  // The limits start at the opposite ends, so the first red pixel replaces all of them. The
  // outline is green and doesn't count.
  int left = 64, right = 0, bottom = 64, top = 0;
  for (int y = 0; y < 64; ++y)
    for (int x = 0; x < 64; ++x)
      if (GetPixel(x, y).r > 200)
        left = std::min(left, x), right = std::max(right, x), bottom = std::min(bottom, y), top = std::max(top, y);
  EXPECT_GT(left, 60 - text.size.x - 1);
  EXPECT_LT(right, 60);
  EXPECT_NEAR(float(bottom + top + 1) / 2, 50 - text.size.y / 2, 1.5f);  // in the centre of the line
  EXPECT_NEAR(top - bottom, 40 * 0.72f, 2.5f);
  EXPECT_GT(GetPixel(left - 3, (bottom + top) / 2).g, 200);  // the outline beside the glyph
}

TEST_F(DrawTest, OutlinesSurroundDotsAndDigitsWithoutGaps) {
  constexpr struct { float size, outline; } styles[] = {{8, 2}, {9, 3}, {15, 3}, {20, 4}, {28, 6}, {34, 7}, {46, 9}};
  for (const char* letter : {".", "8"})
    for (const auto [size, outline] : styles) {
      const TextStyle style{.size = size, .color = red, .outline = outline, .outlineColor = green};
      Draw([&](Painter& painter) { painter.DrawText(LayOutText(letter, style), style, MoveTo(12, 62), 0); });
      // Red and green are added as int, so a pixel where the glyph blends into its outline still
      // counts as covered.
      const auto isCovered = [&](int x, int y) { return GetPixel(x, y).r + GetPixel(x, y).g > 200; };
      int coveredPixels = 0, gaps = 0;
      for (int y = 0; y < 64; ++y) {
        // Searches from both sides for the first covered pixel. In an empty row, both meet at 63
        // and nothing is counted. Between them, each pixel that isn't covered is a gap.
        int left = 0, right = 63;
        while (left < right && !isCovered(left, y)) ++left;
        while (left < right && !isCovered(right, y)) --right;
        for (int x = left; x < right; ++x) ++(isCovered(x, y) ? coveredPixels : gaps);
      }
      // An empty screen would have no gaps either, so a minimum of covered pixels is required.
      EXPECT_GT(coveredPixels, outline * outline) << letter << " with the size " << size;
      EXPECT_EQ(gaps, 0) << letter << " with the size " << size;
    }
}

TEST_F(DrawTest, OutlinesLeaveAGapBetweenWords) {
  for (const float size : {20.f, 28.f, 36.f})
    for (const char* text : {"e t", "e\u00a0t"}) {
      // The outline grows with the text: 3 for the size 20, 4 for 28 and 5 for 36.
      const TextStyle style{.size = size, .color = red, .outline = std::round(size / 7), .outlineColor = green};
      Draw([&](Painter& painter) { painter.DrawText(LayOutText(text, style), style, MoveTo(7, 62), 0); });
      const auto isColumnEmpty = [&](int x) {
        for (int y = 0; y < 64; ++y)
          if (GetPixel(x, y) != black) return false;
        return true;
      };
      int words = 0;
      // A word begins where a covered column follows an empty one. Each word has only one letter
      // here, so a normal and a protected space must both give exactly two beginnings.
      for (int x = 1; x < 64; ++x) words += isColumnEmpty(x - 1) && !isColumnEmpty(x);
      EXPECT_EQ(words, 2) << size;
    }
}

// ---- particles ----

namespace {

// Draws into a recording painter, which notes one transform for each particle. No screen or
// picture file is needed to count them.
size_t CountParticles(const Particles& particles) {
  RecordingPainter notebook;
  particles.Draw(notebook);
  return notebook.transforms.size();
}
}  // namespace

TEST(Particles, AppearMoveAndEndAtTheirTimes) {
  World world;
  const auto add = [&](const char* recipe, float speed = 1) -> Particles& {
    return world.Root().AddChild("Sparks").Add<Particles>(
        [&](Particles& particles) { particles.recipe = recipe, particles.seed = 3, particles.speed = speed; });
  };
  // The second effect has the same recipe and seed as the first, so its particles must be at the
  // same positions. The one with the speed 0 doesn't age and keeps its 11 particles throughout the
  // test.
  Particles &hit = add("hit"), &hitWithSameSeed = add("hit"), &aura = add("effect/aura-red"), &stopped = add("hit", 0);
  EXPECT_FLOAT_EQ(hit.Duration(), 0.4f);
  world.PlayFor(0.1);
  RecordingPainter one, two;
  hit.Draw(one);
  hitWithSameSeed.Draw(two);
  ASSERT_EQ(one.transforms.size(), 11u);  // flash, ring and nine sparks
  for (size_t i = 0; i < one.transforms.size(); ++i)
    EXPECT_EQ(one.transforms[i].translation, two.transforms[i].translation);
  EXPECT_TRUE(hit.IsPlaying());
  EXPECT_EQ(CountParticles(stopped), 11u);

  world.time.scale = 0;
  world.PlayFor(5);
  EXPECT_EQ(CountParticles(hit), 11u);  // a pause stops the particles
  world.time.scale = 1;
  // One second is longer than the duration of 0.4 seconds, so the effect is over.
  world.PlayFor(1);
  EXPECT_FALSE(hit.IsPlaying());
  EXPECT_EQ(CountParticles(hit), 0u);
  EXPECT_EQ(CountParticles(stopped), 11u);

  // A looping effect looks the same after a long time without drawing. Existing particles continue after the emission
  // has ended.
  world.PlayFor(60);
  // The expected number is 6.3, and the tolerance accepts 4 to 9 particles, as their number
  // changes with time.
  EXPECT_NEAR(double(CountParticles(aura)), 9 * 0.7, 3);
  aura.SetEmitting(false);
  world.PlayFor(0.3);
  EXPECT_GT(CountParticles(aura), 0u);
  world.PlayFor(1);
  EXPECT_EQ(CountParticles(aura), 0u);
  aura.SetEmitting(true);
  world.PlayFor(0.5);
  EXPECT_GT(CountParticles(aura), 0u);
  aura.Stop();
  // Stop alone isn't followed by a check, but after Clear no particle may be left, although no
  // time has passed.
  aura.Clear();
  EXPECT_EQ(CountParticles(aura), 0u);
  // A duration set on the component has priority over the 0.4 seconds of the recipe. The number of
  // particles at the start stays the same.
  hit.duration = 3;
  hit.Play();
  world.PlayFor(0.1);
  EXPECT_EQ(CountParticles(hit), 11u);
  EXPECT_FLOAT_EQ(hit.Duration(), 3);
}
