/*
 * Runs the popups, widgets and small interface parts in a simulated world, and checks what a
 * player would see after taps, keys and passing time. The fixture loads the tables and the popup
 * manager, then each helper posts input and plays one frame so that its effect can be checked.
 * Pages are built from short JSON templates, and errors that the code logs are collected for
 * comparison. The session and the player data are reached through static access rather than
 * through the fixture, so a test that changes them has to mind what it leaves behind.
 */
#include <SDL2/SDL_keycode.h>
#include <gmock/gmock.h>

#include "engine/view/clip.h"
#include "engine/view/widgets/input.h"
#include "engine/world/per_world.h"
#include "engine/world/template.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/session.h"
#include "logged_errors.h"
#include "media/sound_manager.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "tables/table_data_manager.h"
#include "ui/frame/components.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/page.h"
#include "ui/frame/popup_manager.h"
#include "ui/frame/recycle_scroll.h"
#include "ui/frame/scroll_focus.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/shop/purchase_popups.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
// A test with the popups and widgets, but without the screens of the restaurant and the battle.
struct UserInterface : testing::Test {
  // The members below exist before this body runs, so errors logged while the tables and the popup
  // manager load already count in reports. The session is set each time because an earlier test
  // may have left it in another step.
  UserInterface() {
    world.Root().Add<TableDataManager>().Load();
    world.Root().AddChild("Screens").Add<UIManager>().Load();
    Session::Current().IsLoading = false;
    Session::Current().GameStep = GameStep::OutGame;
  }
  // A frame of 1/64 second is exact in binary, so adding up many frames brings no rounding error,
  // and tests can turn a frame count into seconds by dividing by 64.
  void Frame(float seconds = 1 / 64.f) { world.PlayFrame(seconds); }
  void PressBack() {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    Frame();
  }
  // Returns whether the tap reached the named widget, which is false when something covers it. A
  // true result doesn't mean that the widget acted on it, because a popup that has just opened
  // ignores its buttons.
  bool Tap(std::string_view widget) {
    const bool wasTapped = Input::Get().Tap(world, widget);
    Frame();
    return wasTapped;
  }
  // Each call adds a canvas of its own, and the result is the root of the template, not the
  // canvas. Paths given to Find therefore start below the template's root.
  Object& Page(const std::string& json) {
    Object& canvas = world.Root().AddChild("Page");
    canvas.Add<Canvas>();
    return Template::Parse(json, "page")->CreateObject(canvas);
  }
  UIPopupManager& Popups() { return *UIPopupManager::Instance(); }

  World world;
  LoggedErrors reports;
};

using Confirm = UIPopup_GeneralConfirm;
using Notify = UIPopup_GeneralNotify;
using Loading = UIPopup_NormalLoading;  // the back key doesn't close it
}  // namespace

// ---- screens ----

// Replacements for the real screens, which record when they are entered and left.
namespace fake_screens {
// A type of its own, so that the list kept for the world can be looked up by type without clashing
// with other string vectors.
struct History : std::vector<std::string> {};
template <class T>
struct Screen : UIRoot<T> {
  // The base call comes first, so the entry is added after the screen has done its own work. The
  // recorded name has no namespace, as in "enter UIOutGame".
  void OnEnter() override {
    IUIRoot::OnEnter(), GetOrCreateForWorld<History>().push_back("enter " + std::string(TypeName<T>()));
  }
  void OnExit() override {
    IUIRoot::OnExit(), GetOrCreateForWorld<History>().push_back("exit " + std::string(TypeName<T>()));
  }
};
struct UIInGame : Screen<UIInGame> {};
struct UIOutGame : Screen<UIOutGame> {};
// Restores the real components of these names, because layouts need them.
const ComponentType *battle = &GetOrCreateComponentType<UIInGame>(), *diner = &GetOrCreateComponentType<UIOutGame>();
}  // namespace fake_screens

TEST(Screens, PreviousScreenIsExitedBeforeTheNextIsEntered) {
  World world;
  Object& screens = world.Root().AddChild("Screens");
  Object& battle = screens.AddChild("Battle");
  battle.Add<fake_screens::UIInGame>();
  screens.AddChild("Restaurant").Add<fake_screens::UIOutGame>();
  UIManager& manager = screens.Add<UIManager>();
  // The first None has no screen to leave and records nothing. The repeated OutGame isn't skipped:
  // it exits the restaurant and enters it again, which gives the second and third entries. The
  // last None exits the battle without entering another screen.
  for (const GameStep step : {GameStep::None, GameStep::OutGame, GameStep::OutGame, GameStep::InGame, GameStep::None})
    manager.SetUI(step);
  EXPECT_THAT(GetOrCreateForWorld<fake_screens::History>(),
              ElementsAre("enter UIOutGame", "exit UIOutGame", "enter UIOutGame", "exit UIOutGame", "enter UIInGame",
                          "exit UIInGame"));
  EXPECT_FALSE(battle.IsActive());
  // Leaving the last screen must not switch off the popups, because they share the parent object
  // with the screens.
  EXPECT_TRUE(UIPopupManager::Instance()->Owner().IsActive());
}

// ---- popups ----

TEST_F(UserInterface, PopupCallsBackOnceAndCanReopenInItsOwnClick) {
  std::vector<std::string> answers;
  // The callback opens the same kind of popup while the first one is still handling its click.
  // Closing the first must not take the second with it or call the new callback.
  Confirm::Open("Leave?", [&](bool yes) {
    answers.push_back(yes ? "yes" : "no");
    Confirm::Open("Sure?", [&](bool sure) { answers.push_back(sure ? "sure" : "unsure"); });
  });
  world.time.scale = 0;  // a paused battle
  // The popup needs a moment before it accepts taps. The wait works with a time scale of 0, so
  // popups must run on real time.
  world.PlayFor(0.5);
  ASSERT_TRUE(Tap("Yes"));
  EXPECT_THAT(answers, ElementsAre("yes"));
  // The answered popup no longer counts although its copy is still fading, so the count covers
  // just the new question.
  EXPECT_EQ(Popups().OpenPopupCount(), 1);
  EXPECT_TRUE(Confirm::Instance()->Owner().Find("Panel")->Get<ClipPlayer>()->IsPlaying());  // its opening animation
  ASSERT_TRUE(Tap("No"));  // the player can't have read the new question yet
  EXPECT_TRUE(Confirm::GetActive());
  world.PlayFor(0.8);
  ASSERT_TRUE(Tap("No"));
  EXPECT_FALSE(Confirm::GetActive());
  // The copy of the closed popup fades out.
  const Object& layer = Popups().GetPopupTransform(PopupOrder::PriorityHigh);
  EXPECT_FALSE(layer.Children().empty());
  world.PlayFor(0.5);
  EXPECT_TRUE(layer.Children().empty());

  OpenPopup<UIPopup_GeneralConfirm>("By name", [&](bool) { answers.push_back("again"); });
  PressBack();  // the popup has just opened, so the back key doesn't close it yet
  EXPECT_TRUE(IsPopupOpen("UIPopup_GeneralConfirm"));
  world.PlayFor(0.3);
  PressBack();  // closes the popup without calling back
  EXPECT_FALSE(IsPopupOpen("UIPopup_GeneralConfirm"));
  // Neither "no" nor "again" was added: the early tap on No was ignored, and the back key closed
  // the last popup without an answer.
  EXPECT_THAT(answers, ElementsAre("yes", "unsure"));
  EXPECT_THAT(reports, IsEmpty());
}

TEST_F(UserInterface, PopupsOpenByName) {
  OpenPopup("UIPopup_NormalLoading");
  EXPECT_TRUE(IsPopupOpen("UIPopup_NormalLoading"));
  ClosePopup("UIPopup_NormalLoading");
  ShowToast("Copied");
  EXPECT_TRUE(Notify::GetActive());
  // Checked before the two bad names are opened, so that the exact list below can't hide an error
  // from the valid calls.
  EXPECT_THAT(reports, IsEmpty());
  // An unknown name and a popup that needs arguments are both reported as errors, and the calls
  // return normally without opening anything.
  OpenPopup("UIPopup_Nobody");
  OpenPopup("UIPopup_RelicInfo");
  EXPECT_THAT(reports, ElementsAre("there is no popup \"UIPopup_Nobody\"",
                                   "UIPopup_RelicInfo can't be opened without arguments"));
  EXPECT_FALSE(IsPopupOpen("UIPopup_RelicInfo"));
}

TEST_F(UserInterface, BackKeyAffectsOnlyTheFrontmostPopup) {
  Confirm::Open("A");
  Loading::Open();
  world.PlayFor(0.3);
  PressBack();
  EXPECT_EQ(Popups().OpenPopupCount(), 2);  // the loading screen stays open, and so does the popup behind it
  Loading::CloseIfOpen();

  Notify::Open("Soup");  // a toast isn't an open popup
  world.PlayFor(0.6);
  PressBack();
  EXPECT_TRUE(Notify::GetActive());
  EXPECT_EQ(Popups().OpenPopupCount(), 0);
  Confirm::Open("A");
  // The first pass has loading on and no tutorial, the second has a tutorial and loading off, so
  // each condition is tried without the other.
  for (const bool loading : {true, false}) {
    Session::Current().IsLoading = loading;
    Session::Current().CurrentTutorial = loading ? TutorialType::None : TutorialType::Tutorial_Restaurant_Welcome;
    PressBack();
    EXPECT_TRUE(Confirm::GetActive());
  }
  // The last pass already set IsLoading to false, so the tutorial is the one thing left to reset.
  // The wait then takes the popup past the time in which it ignores the back key.
  Session::Current().CurrentTutorial = TutorialType::None;
  world.PlayFor(0.3);
  PressBack();
  EXPECT_EQ(Popups().OpenPopupCount(), 0);
}

// The last opened popup is in front even if its order is lower.
TEST_F(UserInterface, LastOpenedPopupIsInFront) {
  // Waits before the tap so that a false result comes from a covered button and not from a popup
  // that is too new. The callers give full paths because both popups have buttons with the same
  // names.
  const auto tap = [&](std::string_view widget) {
    world.PlayFor(0.5);
    return Tap(widget);
  };
  Confirm::Open("Buy it?");
  UIPopup_PurchaseCheck::Open(CurrencyType::Gem, 5);
  EXPECT_FALSE(tap("UIPopup_GeneralConfirm/Panel/Content/Buttons/Yes"));
  Confirm::Open("Really?");
  EXPECT_FALSE(tap("UIPopup_PurchaseCheck/Panel/Content/Buttons/Yes"));
  // The loading screen is the exception to the order of opening: a purchase popup that opens after
  // it still lies behind it.
  Loading::Open();
  UIPopup_PurchaseCheck::Open(CurrencyType::Gem, 5);
  EXPECT_FALSE(tap("UIPopup_PurchaseCheck/Panel/Content/Buttons/No"));  // the loading screen covers it
  Loading::CloseIfOpen();
  EXPECT_TRUE(tap("UIPopup_PurchaseCheck/Panel/Content/Buttons/No"));
  // The question popup was opened twice but exists once, so a single back key brings the count to
  // 0.
  PressBack();
  EXPECT_EQ(Popups().OpenPopupCount(), 0);
}

TEST_F(UserInterface, ToastIsHiddenBehindNewPopups) {
  // A covered toast remains active and just hides its background, so both conditions are needed to
  // tell whether the player can see it.
  const auto isToastVisible = [] { return Notify::GetActive() && Notify::Instance()->Owner().Find("BG")->IsShown(); };
  struct Case {
    double seconds;
    bool reappears;
  };
  // After 0.7 seconds "Soup" counts as unread, so it comes back when the popup in front closes.
  // After 2 seconds it counts as read and stays away.
  for (const Case& c : {Case{0.7, true}, {2, false}}) {
    Confirm::Open("Before");
    Notify::Open("Soup");
    world.PlayFor(c.seconds);
    EXPECT_TRUE(isToastVisible());
    UIPopup_PurchaseCheck::Open(CurrencyType::Gem, 5);
    world.PlayFor(5);
    EXPECT_FALSE(isToastVisible());
    // A tap on the popup in front must neither dismiss the waiting toast nor bring it back early.
    Tap("UIPopup_PurchaseCheck/Panel");  // the player hasn't had enough time to read the toast
    world.PlayFor(5);
    UIPopup_PurchaseCheck::CloseIfOpen();
    // The toast that reappeared is still there after 4 seconds and gone one second later, so the
    // time spent behind the popup wasn't taken from its display time.
    world.PlayFor(4);
    EXPECT_EQ(isToastVisible(), c.reappears);
    world.PlayFor(1);
    EXPECT_FALSE(Notify::GetActive());
  }
  // The time starts again with each new toast. A long text takes longer to read.
  for (const auto& [text, seconds] : {std::pair("Salad", 0.6), {"Saving doesn't work! Is the disk full?", 2}}) {
    // If the time ran on from "Soup", "Salad" would have 1.9 + 0.6 = 2.5 seconds and count as
    // read. The long text gets 2 seconds, which was enough for "Soup" but isn't for its 38
    // characters.
    Notify::Open("Soup");
    world.PlayFor(1.9);
    Notify::Open(text);
    world.PlayFor(seconds);
    UIPopup_PurchaseCheck::Open(CurrencyType::Gem, 5);
    world.PlayFor(1);
    UIPopup_PurchaseCheck::CloseIfOpen();
    world.PlayFor(0.1);
    EXPECT_TRUE(isToastVisible()) << text;
  }
  world.PlayFor(3);
  // A toast that opens after the popup stays visible.
  Notify::Open("Soup");
  Confirm::Open("After");
  world.PlayFor(0.5);
  Notify::Open("Salad");
  world.PlayFor(0.5);
  EXPECT_TRUE(isToastVisible());
  // When the scene changes, a visible toast stays, and a hidden one is dropped.
  for (const bool isCovered : {false, true}) {
    // Both passes use the same "Salad" toast: it survives the first Clear in plain view, and the
    // second finds it behind the purchase popup.
    if (isCovered) UIPopup_PurchaseCheck::Open(CurrencyType::Gem, 5);
    world.PlayFor(0.1);
    Popups().Clear();
    world.PlayFor(0.1);
    EXPECT_EQ(isToastVisible(), !isCovered);
  }
}

TEST_F(UserInterface, HiddenPopupIsReused) {
  Confirm* first = Confirm::Open("Once");
  // With destroy off, Close hides the popup and keeps the object, so GetActive still returns true
  // while the popup is neither shown nor counted.
  first->destroy = false;
  world.PlayFor(0.5);
  first->Close();
  // Closing a hidden popup again must not lower the count a second time, or the count would fall
  // below 0.
  first->Close();
  EXPECT_TRUE(Confirm::GetActive());
  EXPECT_FALSE(first->Owner().IsShown());
  EXPECT_EQ(Popups().OpenPopupCount(), 0);
  // Opening finds the hidden object and shows it again instead of creating another, so the pointer
  // is the same and the opening animation restarts.
  EXPECT_EQ(Confirm::Open("Twice"), first);
  EXPECT_TRUE(first->Owner().IsShown());
  EXPECT_TRUE(first->Owner().Find("Panel")->Get<ClipPlayer>()->IsPlaying());
}

namespace {
struct OpensPopupWhenHidden : Component {  // like a popup that shows a reward when it closes
  void OnHidden() override { Loading::Open(); }
};
COMPONENT(OpensPopupWhenHidden)
}  // namespace

TEST_F(UserInterface, PopupsThatOpenWhileOthersCloseAreCounted) {
  // The component sits on a child of the popup, so hiding the popup opens the loading screen in
  // the middle of the closing.
  const auto open = [] { Confirm::Open("Box")->Owner().AddChild("Inside").Add<OpensPopupWhenHidden>(); };
  open();
  // The popup that opens during the closing survives here and has to be counted. If the count were
  // simply set to 0 at the end, it would be wrong by one.
  Popups().AllPopupClose();
  EXPECT_FALSE(Confirm::GetActive());
  EXPECT_TRUE(Loading::GetActive());
  EXPECT_EQ(Popups().OpenPopupCount(), 1);
  open();
  Popups().Clear();  // also closes popups that open in the meantime
  EXPECT_FALSE(Loading::GetActive());
  EXPECT_EQ(Popups().OpenPopupCount(), 0);
}

TEST_F(UserInterface, PopupThatReopensWhileItClosesIsCountedOnce) {
  const auto show = [](std::function<void()> onEnd) {
    UIPopup_RewardReceived::Open(RewardLists{{CurrencyType::Gem, {5}}}, "", std::move(onEnd));
  };
  // The end callback runs while the popup closes and opens the same popup again. The inner call
  // passes an empty function, so the chain ends after one repeat.
  show([&] { show({}); });
  UIPopup_RewardReceived::CloseIfOpen();
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
  EXPECT_EQ(Popups().OpenPopupCount(), 1);
  // This closes the repeated popup, whose callback is empty, so nothing reopens and the next round
  // starts from a closed state.
  UIPopup_RewardReceived::CloseIfOpen();
  show([&] { show({}); });
  Session::Current().GameStep = GameStep::InGame;
  // Clear has to get rid of the popup that its own closing reopened, so the count ends at 0 and
  // not at 1.
  Popups().Clear();
  EXPECT_EQ(Popups().OpenPopupCount(), 0);
}

TEST_F(UserInterface, DialogsCloseAfterTheirTime) {
  world.time.scale = 0;  // the time also passes in a paused battle
  // Measures real time because the scaled time stands still here. The limit of 100 seconds turns a
  // dialog that stays open into a failed comparison instead of an endless loop.
  const auto measureOpenTime = [&](auto isOpen) {
    const double start = world.time.real;
    while (isOpen() && world.time.real < start + 100) Frame();
    return world.time.real - start;
  };
  Notify::Open("Soup");
  world.PlayFor(0.3);
  // The toast has been open for just 0.3 seconds and is still active after Close. The tap further
  // down, after 0.55 seconds, does close it.
  Notify::Instance()->Close();
  EXPECT_TRUE(Notify::GetActive());
  // The first toast is now 3 seconds old. Without a new start the next text would vanish after
  // about 2 seconds instead of 5.
  world.PlayFor(2.7);
  Notify::Open("More soup");  // the new text is shown for its full time
  EXPECT_NEAR(measureOpenTime(Notify::GetActive), 5, 0.05);
  Notify::Open(std::string(170, 'm'));  // the player needs 10.5 seconds to read this text
  EXPECT_NEAR(measureOpenTime(Notify::GetActive), 10.5, 0.05);
  Notify::Open("A tap");
  world.PlayFor(0.55);
  EXPECT_TRUE(Tap("BG"));
  EXPECT_FALSE(Notify::GetActive());

  Loading::Open();
  // Without an argument the loading screen closes itself after 30 seconds, and the number passed
  // to the next Open replaces that limit.
  EXPECT_NEAR(measureOpenTime(Loading::GetActive), 30, 0.05);
  Loading::Open(60);
  EXPECT_NEAR(measureOpenTime(Loading::GetActive), 60, 0.05);

  int result = 0;
  // Kind 1 has no play button and kind 2 has one, so the same popup must set up its buttons anew
  // with each Open.
  UIPopup_UpdateNotify::Open(1);
  EXPECT_FALSE(UIPopup_UpdateNotify::Instance()->Owner().Find("buttonPlay")->IsActive());
  UIPopup_UpdateNotify::Open(2)->SetCallback([&](int value) { result = value; });
  // The back key leaves the popup open and the callback uncalled, which is why the play button can
  // still be tapped afterwards.
  PressBack();
  EXPECT_EQ(result, 0);
  EXPECT_TRUE(Tap("buttonPlay"));
  EXPECT_EQ(result, 1);
}

// ---- bubbles and cells ----

TEST_F(UserInterface, BubbleStaysOnTheScreenAndClosesWithTheNextTap) {
  Object& page = Page(R"({"children": [{"name": "Owner", "children": [{"name": "Thing"}]},
    {"name": "Below", "Box": {"anchor": [0, 0], "position": [100, 100], "size": [100, 100]}, "Button": {}}]})");
  Object& owner = *page.Find("Thing");
  // Closes the previous bubble first, so that each call measures a bubble laid out for its own
  // text and position.
  const auto open = [&](Vec2 position, std::string text) -> Object& {
    UIPopup_CurrencyBubbleDesc::CloseIfOpen();
    return UIPopup_CurrencyBubbleDesc::Open(&owner, position, "", std::move(text))->Owner();
  };
  const auto area = [](Object& bubble) { return Box::Find(*bubble.Find("content"))->CanvasArea(); };

  const std::string longText = "This sauce was stirred by seven cooks, and every one of them left a spoon in it.";
  const float textWidth = open({0, 0}, longText).Find<Box>("txt_Desc")->Area().Size().x;
  const TextLayout lines = LayOutText(longText, open({0, 0}, longText).Find<Label>("txt_Desc")->style, 800);
  // Makes sure that the text really wraps. With a single line the width check below would say
  // nothing about the widest of several lines.
  EXPECT_GT(lines.lineWidths.size(), 1u);
  EXPECT_NEAR(textWidth, lines.size.x + 10, 2);  // the text is as wide as its widest line

  Object& corner = open({530, 950}, "Over there");
  world.PlayFor(0.5);
  // The bubble is pushed left until its right edge meets the screen edge at 540, while the tail
  // stays at 530 to keep pointing at its owner.
  EXPECT_NEAR(area(corner).max.x, 540, 0.1);
  EXPECT_LT(area(corner).max.y, 950);  // without enough space above, the bubble opens below its owner
  EXPECT_NEAR(corner.Find("contentTail")->WorldPosition().x, 530, 0.1);

  page.Find("Owner")->SetActive(false);  // the bubble stays if only a parent of its owner is hidden
  Frame();
  EXPECT_TRUE(UIPopup_CurrencyBubbleDesc::GetActive());
  owner.SetActive(false);
  Frame();
  EXPECT_FALSE(UIPopup_CurrencyBubbleDesc::GetActive());

  // The parent is still hidden from the step above, and the bubble can open all the same because
  // its owner itself is active.
  owner.SetActive(true);
  open({0, 0}, "Tap");
  int clicks = 0;
  const Subscription subscription = page.Find<Button>("Below")->clicked.Listen([&] { ++clicks; });
  // The button lies outside the bubble, so one tap does both: it closes the bubble and presses the
  // button.
  EXPECT_TRUE(Tap("Below"));
  EXPECT_FALSE(UIPopup_CurrencyBubbleDesc::GetActive());
  EXPECT_EQ(clicks, 1);
}

// The bubble hides the button behind it, so the player can't want to press the button.
TEST_F(UserInterface, TapOnABubbleOnlyClosesIt) {
  // The content is one large button inside a scroll view, so a tap or a drag that gets through the
  // bubble shows up as a click or as a changed position.
  Object& page = Page(R"({"children": [{"name": "View", "Scroll": {}, "children": [
    {"name": "Content", "Box": {"anchor": [0, 1, 1, 1], "pivot": [0.5, 1], "size": [0, 6000]}, "Button": {}}]}]})");
  const Scroll& view = *page.Find<Scroll>("View");
  int clicks = 0;
  const Subscription subscription = page.Find<Button>("Content")->clicked.Listen([&] { ++clicks; });
  const auto openBubble = [&] {
    Object& bubble = UIPopup_CurrencyBubbleDesc::Open(&page, Vec2{}, "", "Freshly chopped")->Owner();
    world.PlayFor(1);
    return Box::Find(*bubble.Find("Body"))->CanvasArea().Center();
  };
  // Pointer events use screen coordinates while the bubble's centre is in canvas coordinates. Each
  // event gets a frame of its own, so that a press and its release aren't handled together.
  const auto send = [&](PointerPhase phase, Vec2 position) {
    Input::Get().Post(PointerEvent{phase, Canvas::ToScreen(position)});
    Frame();
  };
  const Vec2 center = openBubble();
  // The two quick taps take four frames together. The bubble closes, but neither tap may count as
  // a click on the content behind it.
  for (int i = 0; i < 2; ++i) send(PointerPhase::Down, center), send(PointerPhase::Up, center);
  EXPECT_FALSE(UIPopup_CurrencyBubbleDesc::GetActive());
  EXPECT_EQ(clicks, 0);
  EXPECT_EQ(view.Position().y, 1);

  openBubble();
  send(PointerPhase::Down, center);
  // A position of 1 is the top of the content. Dragging upwards moves the content up, so the
  // position falls below 1: unlike a tap, a drag passes through to the view.
  for (const float distance : {30.f, 100.f, 200.f}) send(PointerPhase::Move, center + Vec2{0, distance});
  EXPECT_FALSE(UIPopup_CurrencyBubbleDesc::GetActive());
  EXPECT_LT(view.Position().y, 1);
  send(PointerPhase::Up, center + Vec2{0, 200});

  openBubble();
  const float previousPosition = view.Position().y;
  // The wheel also closes the bubble and scrolls the view behind it. The final check on clicks
  // covers the taps, the drag and the wheel.
  Input::Get().Post(WheelEvent{Canvas::ToScreen(center), {0, -1}});
  world.PlayFor(1);
  EXPECT_FALSE(UIPopup_CurrencyBubbleDesc::GetActive());
  EXPECT_LT(view.Position().y, previousPosition);
  EXPECT_EQ(clicks, 0);
}

TEST_F(UserInterface, CellShowsAndExplainsACurrency) {
  Object& cellObject = CreateObject("layouts/kit/currency", Page("{}"));
  UICurrency& cell = *cellObject.Get<UICurrency>();
  // Tells a hidden label from one that is active but empty. The stone with a value of 4 has an
  // empty label, while the gold cell hides it.
  const auto getText = [&](const char* name) {
    const Label* label = cellObject.Find<Label>(name);
    return label->Owner().IsActive() ? label->text : "hidden";
  };
  const struct {
    // For most currencies the value is an amount, such as 1500 shown as "1.50k", but for a hero or
    // a relic it is an id, so the cell shows "1". A count text replaces the amount: a stone with
    // "3" hides the amount and puts "3" in the label.
    CurrencyType type;
    int value;
    std::string countText, amount, label, title;
  } cases[] = {
      {CurrencyType::Gold, 1500, "", "1.50k", "hidden", "CurrencyName_Gold"},
      {CurrencyType::RemoveAds, 1, "", "hidden", "hidden", "CurrencyName_RemoveAds"},
      {CurrencyType::RiftStone, 1, "3", "hidden", "3", "CurrencyName_RiftStone"},
      {CurrencyType::RiftStone, 4, "", "4", "", "CurrencyName_RiftStone"},
      {CurrencyType::ProfileFrame, 3, "", "hidden", "hidden", "CurrencyName_ProfileFrame"},
      {CurrencyType::Hero, int(CharacterType::Pirate), "", "1", "hidden", "Character_Name_12001"},
      {CurrencyType::Relic, Table_Relic::ConvertID(210001, Tier::Rare), "", "1", "hidden", "Relic_210001_Name"},
  };
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.title);
    cell.SetCurrency(expected.type, expected.value, expected.countText);
    EXPECT_EQ(getText("txt_Currency"), expected.amount);
    EXPECT_EQ(getText("txt_Label"), expected.label);
    cell.OnClick_Currency();
    ASSERT_TRUE(UIPopup_CurrencyBubbleDesc::GetActive());
    const Object& bubble = UIPopup_CurrencyBubbleDesc::Instance()->Owner();
    EXPECT_EQ(bubble.Find<Label>("txt_Title")->text, Label::translate(expected.title));
    // A placeholder left in the text would mean that the description was shown without its value
    // filled in.
    EXPECT_THAT(bubble.Find<Label>("txt_Desc")->text, testing::Not(HasSubstr("{0}")));
    UIPopup_CurrencyBubbleDesc::CloseIfOpen();
  }

  cell.UpdateData(UICurrencyItemData{CurrencyType::Gold, 5, ""});
  cell.UpdateData(UICurrencyItemData{CurrencyType::Gem, 7, ""});
  // The marker makes an update visible, because rewriting the same "7" would otherwise look like
  // no update at all.
  cellObject.Find<Label>("txt_Currency")->SetText("old");
  // The cell shows gems now, so a change of gold doesn't update it.
  UserResourceManager::RefreshResource(CurrencyType::Gold);
  EXPECT_EQ(getText("txt_Currency"), "old");
  UserResourceManager::RefreshResource(CurrencyType::Gem);
  EXPECT_EQ(getText("txt_Currency"), "7");
}

// ---- pages ----

TEST_F(UserInterface, TabChangesThePage) {
  Object& page = Page(R"({"UIPageController": {}, "children": [
    {"use": "layouts/kit/tab", "name": "FirstTab", "Box": {"position": [-300, 0]}},
    {"use": "layouts/kit/tab", "name": "SecondTab", "Box": {"position": [300, 0]}},
    {"name": "First", "UIPageController_Item": {"tab": "FirstTab"}},
    {"name": "Second", "active": false, "UIPageController_Item": {"tab": "SecondTab"}}]})");
  UIPageController& pages = *page.Get<UIPageController>();
  pages.Initialize();
  pages.Initialize();  // a second call must not subscribe to the tabs again
  pages.SetPage(0);
  ASSERT_TRUE(Tap("SecondTab"));
  EXPECT_EQ(pages.CurrentPage, 1);
  EXPECT_FALSE(page.Find("First")->IsActive());
  EXPECT_TRUE(page.Find("Second")->IsActive());
  EXPECT_TRUE(page.Find("FirstTab/go_DisableTabObject")->IsActive());
  EXPECT_TRUE(page.Find("SecondTab/go_EnableTabObject")->IsActive());
  // An index past the last page hides the current page and shows none. The lookup below returns
  // null for such an index.
  pages.SetPage(7);
  EXPECT_FALSE(page.Find("Second")->IsActive());
  EXPECT_EQ(pages.GetPage<UIPageController_Item>(), pages.GetPage<UIPageController_Item>(0));
  EXPECT_EQ(pages.GetPage<UIPageController_Item>(2), nullptr);
}

// ---- gauges and counters ----

TEST_F(UserInterface, GaugeRisesWithinItsTimeAndFallsAtOnce) {
  Object& page = Page(R"({"children": [{"use": "layouts/kit/gauge", "name": "Gauge"},
    {"use": "samples/slider", "name": "Slider", "SliderFillAnimation": {"slider": "."}}]})");
  // The times fit a rise of 5 per second: 8 takes 1.6 seconds, and the slider needs 10 for 50. The
  // gauge layout limits the rise to 2 seconds, so 50 takes no longer than that. A fall takes no
  // time.
  const struct {
    const char* name;
    float from, to, seconds;
  } cases[] = {{"Gauge", 0, 50, 2}, {"Gauge", 0, 8, 1.6f}, {"Gauge", 40, 20, 0}, {"Slider", 0, 50, 10}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(fmt::format("{} to {}", expected.name, expected.to));
    auto& gauge = *page.Find(expected.name)->Get<GaugeFillAnimation>();
    int ends = 0;
    float lastValue = -1;
    gauge.Initialize(
        expected.from, 100, [&](float value) { lastValue = value; }, [&] { ++ends; });
    // Initialize reports the start value at once but doesn't call the end callback, which belongs
    // to a target that was reached.
    EXPECT_EQ(lastValue, expected.from);
    EXPECT_EQ(ends, 0);
    gauge.SetTarget(expected.to, false);
    int frames = 0;
    // The limit of 1000 frames is about 15.6 seconds, above the longest case of 10 seconds or 640
    // frames, so a gauge that never ends fails instead of hanging.
    for (; ends == 0 && frames < 1000; ++frames) Frame();
    EXPECT_NEAR(frames / 64.f, expected.seconds, 1.5f / 64);
    EXPECT_EQ(lastValue, expected.to);
  }
  // The last gauge case stops at 20 of 100, which is a fill of 0.2, and the slider stops at 50 of
  // 100.
  EXPECT_EQ(page.Find<Image>("Gauge/Fill")->fillRatio, 0.2f);
  EXPECT_EQ(page.Find<Slider>("Slider")->Value(), 0.5f);
}

TEST_F(UserInterface, CounterCountsUpToItsValue) {
  Object& page = Page(R"({"children": [{"use": "ui/counter", "UITextLerp": {}, "name": "Counter"}]})");
  UITextLerp& counter = *page.Find<UITextLerp>("Counter");
  // A reference to the label's text, so each comparison below reads what the label shows at that
  // moment.
  const std::string& text = page.Find<Label>("Counter")->text;
  counter.Initialize(CurrencyType::Gem, "{0}!");
  EXPECT_EQ(text, "0!");
  // A step of 1 and a fall are shown at once. A small rise takes 0.3 seconds and a large one 0.5,
  // so the time doesn't grow in proportion to the distance.
  const struct {
    int from, to;
    float seconds;
  } cases[] = {{100, 101, 0}, {100, 105, 0.3f}, {100, 900, 0.5f}, {100, 90, 0}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(expected.to);
    // With true the value is set directly, which gives each case a known start. With false the
    // counter runs up to it.
    counter.SetValue(expected.from, true);
    counter.SetValue(expected.to, false);
    int frames = 0;
    for (; text != std::to_string(expected.to) + "!" && frames < 100; ++frames) Frame();
    EXPECT_NEAR(frames / 64.f, expected.seconds, 1.5f / 64);
  }
  counter.SetValue(100, true);
  counter.SetValue(200, false);
  world.PlayFor(0.25);
  // A new target is compared with where the count began, not with the number on display, so 120
  // after 100 is still a rise and doesn't jump like the fall to 90.
  counter.SetValue(120, false);  // less than the target, but more than the start value
  Frame();
  EXPECT_THAT(text, testing::AllOf(testing::Ne("120!"), testing::Ne("200!")));
  world.PlayFor(1);
  EXPECT_EQ(text, "120!");
}

// ---- small parts ----

TEST_F(UserInterface, AdvertButtonIsDisabledWhileNoAdvertIsReady) {
  AdsManager& ads = world.Root().Add<AdsManager>();
  // Set before the page exists, because the cover has to show the right state from the start and
  // not just after the first callback.
  ads.ReadyRewardedAdVideo = false;
  Object& page =
      Page(R"({"Button": {}, "UI_RVCover": {}, "children": [{"name": "coverObjects"}, {"name": "coverObjects"}]})");
  // Both children have the same name and both must be switched, so they are reached by index. The
  // sum is the number of active covers.
  const auto covers = [&] { return page.Children()[0]->IsActive() + page.Children()[1]->IsActive(); };
  EXPECT_FALSE(page.Get<Button>()->IsEnabled());
  EXPECT_EQ(covers(), 2);
  GameCallbacks::Get().ReadyRewardedAd(true);
  EXPECT_TRUE(page.Get<Button>()->IsEnabled());
  EXPECT_EQ(covers(), 0);
}

TEST_F(UserInterface, AdvertIconIsHiddenAfterAdvertsWereRemoved) {
  world.Root().Add<AdsManager>();
  Object& page = Page(R"({"Box": {"size": [400, 100]}, "Row": {}, "children": [
      {"use": "layouts/kit/advert-sign", "name": "Sign"}, {"name": "Text", "Box": {"size": [100, 50]}}]})");
  const auto textCenter = [&] { return Box::Find(*page.Find("Text"))->CanvasArea().Center().x; };
  const float pageCenter = Box::Find(page)->CanvasArea().Center().x;
  EXPECT_TRUE(page.Find<Image>("Sign")->IsEnabled());
  // The sign takes up space in the row and pushes the text to the right of the centre. Once the
  // sign is gone, the row must close the gap and centre the text.
  EXPECT_GT(textCenter(), pageCenter);
  UserDataManager::UserResourceData.AddCurrency(CurrencyType::RemoveAds, 1);
  EXPECT_FALSE(page.Find<Image>("Sign")->IsEnabled());
  EXPECT_FLOAT_EQ(textCenter(), pageCenter);
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::RemoveAds);  // the next tests use the same player data
}

TEST_F(UserInterface, UnscaledClipPlaysInAPauseAndItsSoundOnlyOnce) {
  SoundManager& sounds =
      world.Root().Add<SoundManager>([](SoundManager& s) { s.OutGame = {{.SoundType = SoundType::UI_Touch}}; });
  sounds.LoadAudio(GameStep::OutGame, {});
  world.time.scale = 0;
  Clip clip;
  clip.loop = true;
  // The event lies at the start of the clip, so every loop passes it again. The sound may be heard
  // in the first one only.
  clip.events = {{0, "PlaySound", int(SoundType::UI_Touch)}};
  UnscaledTimeAnimation& player = Page("{}").Add<UnscaledTimeAnimation>();
  player.Play(clip);
  world.PlayFor(0.05);
  EXPECT_EQ(sounds.CountPlaying(SoundType::UI_Touch), 1);
  world.PlayFor(1);
  // After 1.05 seconds in all the clip time is back near 0.05, so one loop lasts a second and the
  // clip advances although the time scale is 0.
  EXPECT_NEAR(player.GetClipTime(), 0.05, 0.02);  // in its second loop
  EXPECT_EQ(sounds.CountPlaying(SoundType::UI_Touch), 0);
}

TEST_F(UserInterface, ViewScrollsToTheItem) {
  Object& page = Page(R"({"name": "View", "Box": {"size": [400, 400]}, "Scroll": {}, "children": [
    {"name": "Content", "Box": {"anchor": [0, 1, 1, 1], "size": [0, 2000]}, "children": [
      {"name": "Item", "Box": {"anchor": [0.5, 1], "position": [0, -900], "size": [100, 100]}},
      {"name": "Last", "Box": {"anchor": [0.5, 0], "position": [0, 50], "size": [100, 100]}}]}]})");
  Scroll& scroll = *page.Get<Scroll>();
  Box& item = *page.Find<Box>("Item");
  using namespace ScrollViewFocusFunctions;
  scroll.Start(FocusOnItemCoroutine(scroll, item, 2));
  world.PlayFor(0.25);
  // The view is 400 high around 0, so the item starts at 200 - 900 = -700. Three quarters of the
  // way to the centre leaves a quarter of 700, which is -175.
  EXPECT_NEAR(item.CanvasArea().Center().y, -175, 15);  // after three quarters of the distance
  // The item is now at (-175 + 200) / 400, or about 0.06 of the view's height, outside the range
  // from 0.2 to 0.8, so it still needs focus. In the centre it is at 0.5 and doesn't.
  EXPECT_TRUE(IsCheckFocusOnItem(scroll, item, 0.8f, 0.2f));
  world.PlayFor(0.5);
  EXPECT_NEAR(item.CanvasArea().Center().y, 0, 0.1);
  EXPECT_FALSE(IsCheckFocusOnItem(scroll, item, 0.8f, 0.2f));
  // This item is 50 above the lower end of the content, too close to be centred without scrolling
  // past it.
  FocusOnItem(scroll, *page.Find<Box>("Last"));
  EXPECT_EQ(scroll.Position().y, 0);  // the view stops at its end
}

TEST_F(UserInterface, TextsFollowTheLanguage) {
  // The label is created before the language manager and before the labels are connected, so the
  // change below must also reach labels that already exist.
  const std::string& text = Page(R"({"Label": {"translationKey": "Button_Yes"}})").Get<Label>()->text;
  EXPECT_EQ(text, Table_Language::Instance()->GetLanguage("Button_Yes", LanguageType::ENG));
  LocalizeManager& languages = world.Root().Add<LocalizeManager>();
  ConnectLabelsToLanguage();
  languages.ChangeLanguage(LanguageType::KOR);
  EXPECT_EQ(text, Table_Language::Instance()->GetLanguage("Button_Yes", LanguageType::KOR));
}

namespace {
struct Card : UIPart {
  // The member names are also the names of the child objects to look for, so renaming one without
  // the layout breaks the link. The plural form collects every child of that name.
  WIDGET(Label, txt_Name)
  OPTIONAL_WIDGET(Label, txt_Missing)
  WIDGETS(Object, go_Stars)
  CLICKS(OnClick_Pick, OnClick_Drop)
  void OnClick_Pick(int argument) { picked = argument; }
  void OnClick_Drop() { picked = -1; }
  // Shows which click arrived: 0 for none, the button's argument for a pick, and -1 for a drop.
  int picked = 0;
};
COMPONENT(Card)

struct NumberedRow : UIRecycleScrollItem {
  float ItemHeight() const override { return 90; }
  void UpdateData(int no) override { number = no; }
  // A number that is no entry, so a row that received no data stands out in the comparison.
  int number = -99;
};
COMPONENT(NumberedRow)
}  // namespace

TEST_F(UserInterface, RecycleScrollFillsTheSpaceAroundItsEntry) {
  Object& page = Page(R"({"children": [
    {"name": "Head", "Box": {"position": [0, 200], "size": [100, 100]}},
    {"name": "Foot", "Box": {"position": [0, -200], "size": [100, 100]}},
    {"name": "Rows", "children": [
      {"name": "Row", "NumberedRow": {}}, {"name": "Row", "NumberedRow": {}}, {"name": "Row", "NumberedRow": {}},
      {"name": "Row", "NumberedRow": {}}, {"name": "Row", "NumberedRow": {}}]},
    {"name": "Ranks", "UIRecycleScroll": {"content": "Rows", "topAnchor": "Head", "botAnchor": "Foot", "spacing": 10,
      "extraHeightToFill": 100, "startEntryNo": 5, "entryCount": 7}}]})");
  std::vector<std::pair<int, float>> rows;
  for (const NumberedRow* row : page.GetAllInTree<NumberedRow>())
    rows.emplace_back(row->number, Box::Find(row->Owner())->position.y);
  // Entry 5 is placed first, and its neighbours follow at a distance of 90 + 10 = 100: 6 at 310, 4
  // at 110 and 3 at 10. Four rows fill the space, so the fifth one from the template doesn't
  // appear.
  EXPECT_THAT(rows, ElementsAre(std::pair(5, 210.f), std::pair(6, 310.f), std::pair(4, 110.f), std::pair(3, 10.f)));
}

TEST_F(UserInterface, PartFindsItsWidgetsAndClicksByName) {
  Object& page = Page(R"({"Card": {}, "children": [{"name": "txt_Name", "Label": {}},
    {"name": "go_Stars"}, {"name": "go_Stars"},
    {"name": "Pick", "Box": {"position": [-200, 0], "size": [100, 100]}, "Button": {"clickName": "OnClick_Pick", "argument": 7}},
    {"name": "Drop", "Box": {"position": [200, 0], "size": [100, 100]}, "Button": {"clickName": "OnClick_Drop"}}]})");
  Card& card = *page.Get<Card>();
  card.txt_Name->SetText("Ann");
  EXPECT_EQ(page.Find<Label>("txt_Name")->text, "Ann");
  EXPECT_EQ(card.go_Stars.size(), 2u);
  // The button passes its argument 7 to the handler that takes a number. The other handler takes
  // none and is found by name in the same way.
  EXPECT_TRUE(Tap("Pick"));
  EXPECT_EQ(card.picked, 7);
  EXPECT_TRUE(Tap("Drop"));
  EXPECT_EQ(card.picked, -1);

  // An absent optional widget tests as false and isn't an error by itself, so a part can check for
  // it before use.
  EXPECT_FALSE(card.txt_Missing);
  EXPECT_THAT(reports, IsEmpty());
  card.txt_Missing->SetText("nowhere");
  // The second use adds nothing to the reports, so a missing widget that is used in every frame
  // doesn't flood the log. Both calls return without a crash.
  card.txt_Missing->SetText("nowhere");
  EXPECT_THAT(reports, ElementsAre(HasSubstr("txt_Missing")));
}
