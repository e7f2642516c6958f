// Tests rules for all popups in the whole running game: what the back key does, and that a popup that opens again while
// it is open shows nothing of its previous contents.
#include <SDL2/SDL_keycode.h>

#include <set>

#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/game_config_manager.h"
#include "tables/relic.h"
#include "tests/ui/screen.h"
#include "ui/frame/dialogs.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/dungeons/rift_rank_result.h"
#include "ui/screens/heroes/hero_change.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/relics/relic_info.h"
#include "ui/screens/restaurant/food_popups.h"
#include "ui/screens/rewards/level_up.h"
#include "ui/screens/rewards/mailbox.h"
#include "ui/screens/shop/exchange_select.h"
#include "ui/screens/shop/purchase_popups.h"
#include "ui/screens/shop/recruit_chances.h"

using testing::ElementsAre;
using enum CurrencyType;

namespace {
// Opens popups in the started game, sends keys through Input as a player would, and plays frames
// so that popups can react and finish closing. The results are read from the open popups, their
// count and the widgets in the tree. Several tests run a list of cases in one and the same game,
// so a case has to leave no popup open, or the next one would start from a wrong state.
struct PopupRules : ScreenTest {
  PopupRules() { StartGame(); }
  void PressBack() {
    // The key is only posted here; the frames played next handle it and leave time for the
    // closing.
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world.PlayFor(0.5);
  }
};

TEST_F(PopupRules, BackKeyClosesTheFrontmostFirst) {
  UIOutGame_MenuPage_Main& mainPage = *UIOutGame_MenuPage_Main::Instance();
  const auto isBubbleOpen = [&] { return IsShown("go_IngredientBubble"); };
  struct Case {
    std::string name;
    std::function<void()> open;
    std::vector<std::function<bool()>> isOpen;  // what the case opens, the frontmost first
  };
  // The returned check keeps only a view of the name, so the name must outlive the case. String
  // literals do.
  const auto popup = [](std::string_view name) { return [name] { return IsPopupOpen(name); }; };
  const Case cases[] = {
      {"the ingredient bubble", [&] { Tap("ingredientCountButton"); }, {isBubbleOpen}},
      {"the ingredient bubble in front of a popup",
       [&] {
         OpenPopup("UIPopup_FoodList");
         // The popup gets time to open first, so that the bubble is the later of the two and has
         // to close first.
         world.PlayFor(0.5);
         Tap("ingredientCountButton");
       },
       {isBubbleOpen, popup("UIPopup_FoodList")}},
      {"the restaurant without buttons", [&] { mainPage.SetHideUI(true); }, {[&] { return mainPage.HideUI(); }}},
      {"the rating popup",
       [&] {
         // Makes the session look like the return from a cleared stage, with the stage number at
         // which the game asks for a rating. The callback below then opens the popup.
         Session& session = Session::Current();
         session.PrevGameStep = GameStep::InGame;
         session.IsLastClearStage = true;
         session.LastStageNo = GameConfigManager::Instance()->ReviewClearStage;
         GameCallbacks::Get().CheckOnEnterOutGamePage(true);
         world.PlayFor(1);
         // The stars share one click name and differ in their argument, so the fifth is found by
         // both.
         for (Button* star : world.Root().GetAllInTree<Button>())
           if (star->clickName == "OnClick_Star" && star->argument == 5) star->Click();
         // Moves the popup on to its second part, so the back key is tested there and not only on
         // the first view.
         Tap("go_Button_Enable");
         EXPECT_TRUE(IsShown("go_AfterRating"));
       },
       {popup("UIPopup_RateReview")}},
  };
  for (const Case& c : cases) {
    c.open();
    world.PlayFor(0.5);
    // After a number of presses, that many of the frontmost things are shut and the rest are still
    // open. With the bubble over the food list, both are open at 0 presses, and only the list is
    // open after 1.
    for (size_t closed = 0; closed < c.isOpen.size(); ++closed) {
      for (size_t i = 0; i < c.isOpen.size(); ++i) EXPECT_EQ(c.isOpen[i](), i >= closed) << c.name << " " << i;
      PressBack();
    }
    EXPECT_FALSE(c.isOpen.back()()) << c.name;
    EXPECT_EQ(OpenPopupCount(), 0) << c.name;
  }
  // With nothing left to close, the key asks whether to quit.
  PressBack();
  EXPECT_TRUE(IsPopupOpen("UIPopup_Quit"));
}

TEST_F(PopupRules, NamesCanBeTypedWithoutATap) {
  // Sends the text without touching the field first, followed by Return to confirm it.
  const auto type = [&](std::string name) {
    Input::Get().PostText(std::move(name));
    Input::Get().Post(KeyEvent{SDLK_RETURN});
    world.PlayFor(0.5);
  };
  for (const char* popup : {"UIPopup_ProfileNameChange", "UIPopup_DeckNameChange"}) {
    OpenPopup(popup);
    world.PlayFor(0.5);
    // The back key has to close the popup even while its field takes the typed text.
    PressBack();
    EXPECT_FALSE(IsPopupOpen(popup));
    OpenPopup(popup);
    world.PlayFor(0.5);
    // Nine letters are one too many. The name popup stays open with the text in it, and a notice
    // appears.
    type("MinaMinaM");
    EXPECT_TRUE(IsPopupOpen(popup));
    EXPECT_TRUE(IsPopupOpen("UIPopup_GeneralNotify"));  // the name is too long
    // Removing the last letter leaves the eight of "MinaMina". The empty text after it adds
    // nothing, so only Return is sent and the name is accepted.
    Input::Get().Post(KeyEvent{SDLK_BACKSPACE});
    type("");
    EXPECT_FALSE(IsPopupOpen(popup));
    ClosePopup("UIPopup_GeneralNotify");
  }
  EXPECT_EQ(UserDataManager::Name(), "MinaMina");
  // The second round named a deck, and the name went to deck 1.
  EXPECT_EQ(UserDataManager::UserHeroData.GetDeckName(1), "MinaMina");
}

// Returns all texts and pictures of the open popups. Animated figures aren't included.
std::vector<std::string> GetContents(World& world) {
  std::vector<std::string> contents;
  for (const IUIPopup* popup : world.Root().GetAllInTree<IUIPopup>()) {
    // Each entry begins with the name of its object, so a failed comparison tells which widget
    // kept old contents.
    for (const Label* label : popup->Owner().GetAllInTree<Label>())
      contents.push_back(label->Owner().Name() + ": " + label->text);
    for (const Image* image : popup->Owner().GetAllInTree<Image>())
      contents.push_back(image->Owner().Name() + ": " + image->picture);
  }
  return contents;
}

TEST_F(PopupRules, ReopenedPopupShowsOnlyItsNewContents) {
  using enum CharacterType;
  // Builds a letter with the first rewardCount of the types below, so 6 is the largest count
  // allowed. The amounts are 10, 11 and so on, which makes each reward recognizable. The returned
  // function holds its own copy of the letter.
  const auto mail = [](int rewardCount, std::string title) {
    MailRewardInfoData letter{
        .RewardType = MailRewardType::Local, .RewardIndex = rewardCount, .Title = std::move(title)};
    const CurrencyType types[] = {Gem, Gold, Energy, HeroTicket_Silver, HeroTicket_Gold, RelicTicket_Gold};
    for (int i = 0; i < rewardCount; ++i) letter.RewardList.push_back({MailItemType::Currency, int(types[i]), 10 + i});
    return [letter] { UIPopup_Mailbox_Letter::Open(letter); };
  };
  // Rewards and title are copied into the returned function, because it runs long after this call
  // has ended. The fixture is captured for its world.
  const auto bubble = [&](Rewards rewards, std::string title) {
    return [=, this] { UIPopup_CurrencyBubbleList::Open(&world.Root(), Vec2{}, rewards, title); };
  };
  const auto relic = [](int kind, Tier tier) {
    return [=] { UIPopup_RelicInfo::Open(Table_Relic::ConvertID(kind, tier), true); };
  };
  struct Case {
    std::string_view name;
    std::function<void()> first, second;
  };
  // Leftovers show best when the first contents fill more than the second: six rewards and then
  // one, or a title and then an empty one.
  const Case cases[] = {
      {"a letter", mail(6, "Many"), mail(1, "One")},
      {"a letter without rewards", mail(2, "Two"), mail(0, "None")},
      {"a hero", [] { UIPopup_HeroInfo::Open(Rose, true); }, [] { UIPopup_HeroInfo::Open(Knight, false); }},
      {"the change of a hero", [] { UIPopup_HeroChange::Open(Rose); }, [] { UIPopup_HeroChange::Open(Thief); }},
      {"a relic", relic(210001, Tier::Legend), relic(210003, Tier::Normal)},
      {"a dish", [] { UIPopup_FoodInfo::Open(Food_1007); }, [] { UIPopup_FoodInfo::Open(Food_1001); }},
      {"an exchange", [] { UIPopup_ExchangeSelect::Open(2, 1, UIPopup_ExchangeSelect::ExchangeCallback()); },
       [] { UIPopup_ExchangeSelect::Open(1, 1, UIPopup_ExchangeSelect::ExchangeCallback()); }},
      {"drop rates", [] { UIPopup_HeroRecruit_GotchaTable::Open("Gold", Hero_Gold); },
       [] { UIPopup_HeroRecruit_GotchaTable::Open("Relics", Relic_Silver); }},
      {"a dungeon", [] { UIPopup_Dungeon::Open(StageType::Dungeon_Gold, 1); },
       [] { UIPopup_Dungeon::Open(StageType::Dungeon_Stone, 1); }},
      {"a purchase", [] { UIPopup_PurchaseCheck::Open(Crystal, 50); }, [] { UIPopup_PurchaseCheck::Open(Gem, 5); }},
      {"a list in a bubble", bubble({{Gem, 5}, {Gold, 9}}, "Two"), bubble({{Crystal, 1}}, "")},
      {"a week's result",
       [] {
         UIPopup_RiftWorldRankResult::Open(RiftResult{.rank = 1, .rewards = {{Gem, {5}}, {Gold, {9}}}});
       },
       [] {
         UIPopup_RiftWorldRankResult::Open(RiftResult{.rank = 70, .rewards = {{Crystal, {1}}}});
       }},
      {"a question", [] { UIPopup_GeneralConfirm::Open("Really?"); }, [] { UIPopup_GeneralConfirm::Open("Sure?"); }},
  };
  for (const Case& c : cases) {
    // The first run opens only the second contents and gives the expected list. The other run
    // opens the first contents, and then the second on top without closing in between. Both lists
    // must be equal.
    const auto openAndGetContents = [&](bool isSecond) {
      if (isSecond) c.first(), world.PlayFor(0.5);
      c.second();
      // Both runs read the contents three seconds after the last opening, so texts that change
      // while a popup appears are compared at the same moment.
      world.PlayFor(3);
      const std::vector<std::string> contents = GetContents(world);
      // A single press has to be enough: opening again must reuse the popup and not put a second
      // one on top.
      PressBack();
      EXPECT_EQ(OpenPopupCount(), 0) << c.name;
      return contents;
    };
    const std::vector<std::string> expected = openAndGetContents(false);
    // Two empty lists would be equal too, and the comparison would then prove nothing.
    EXPECT_FALSE(expected.empty()) << c.name;
    EXPECT_EQ(openAndGetContents(true), expected) << c.name;
  }
}

// The server can send long texts and many rewards.
TEST_F(PopupRules, ButtonsOfALongLetterAreVisible) {
  MailRewardInfoData mail{.Title = "News of the week"};
  // 100 times seven characters make a text of 700.
  for (int i = 0; i < 100; ++i) mail.Desc += "seven, ";
  for (const CurrencyType type : {Gem, Gold, Energy, HeroTicket_Silver, HeroTicket_Gold})
    mail.RewardList.push_back({MailItemType::Currency, int(type), 10});
  // Canvas positions are measured from the middle of the screen, so the visible heights go from
  // minus half to plus half.
  const Vec2 halfScreen = Canvas::Size() / 2;
  // The second round opens the letter again with more contents while it is still open, so the
  // layout has to adapt to a popup already in use.
  for (int round = 1; round <= 2; ++round) {
    UIPopup_Mailbox_Letter::Open(mail);
    world.PlayFor(1);
    for (const char* button : {"go_Claimable", "Close"}) {
      // The word class makes Box mean the type, even where an enumerator or other name of the same
      // spelling is in scope.
      const Rect area = UIPopup_Mailbox_Letter::Instance()->Owner().Find<class Box>(button)->CanvasArea();
      EXPECT_TRUE(area.min.y > -halfScreen.y && area.max.y < halfScreen.y) << button << " " << round;
    }
    // Adds the text twice to itself, so 700 characters become 2100. With 20 more rewards, the
    // second round has 25 in place of 5.
    mail.Desc += mail.Desc + mail.Desc;
    for (int i = 0; i < 20; ++i) mail.RewardList.push_back({MailItemType::Relic, 1210001 + i, 1});
  }
}
}  // namespace
