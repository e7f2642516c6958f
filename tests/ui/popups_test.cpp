// What holds for every popup in the whole running game: what the back key does, and that one that opens again while it
// is open shows nothing of what it showed before.
#include <SDL2/SDL_keycode.h>

#include <set>

#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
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
#include "ui/screens/restaurant/food.h"
#include "ui/screens/rewards/level_up.h"
#include "ui/screens/rewards/mailbox.h"
#include "ui/screens/shop/exchange_select.h"
#include "ui/screens/shop/odds.h"
#include "ui/screens/shop/purchase.h"

using testing::ElementsAre;
using enum CurrencyType;

namespace {
struct PopupRules : ScreenTest {
  PopupRules() { StartGame(); }
  void Back() {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world.Step(0.5);
  }
};

TEST_F(PopupRules, BackClosesOneAfterTheOther) {
  UIOutGame_MenuPage_Main& diner = *UIOutGame_MenuPage_Main::Instance();
  const auto pantry = [&] { return IsShown("go_IngredientBubble"); };
  struct Case {
    std::string what;
    std::function<void()> open;
    std::vector<std::function<bool()>> isOpen;  // the uppermost first
  };
  const auto popup = [](std::string_view name) { return [name] { return IsPopupOpen(name); }; };
  const Case cases[] = {
      {"the pantry", [&] { Tap("Store"); }, {pantry}},
      {"the pantry over the menu card",
       [&] {
         OpenPopup("UIPopup_FoodList");
         world.Step(0.5);
         Tap("Store");
       },
       {pantry, popup("UIPopup_FoodList")}},
      {"the diner alone", [&] { diner.SetHideUI(true); }, {[&] { return diner.HideUI(); }}},
      {"thanks for the stars",
       [&] {
         Session& session = Session::Current();
         session.PrevGameStep = GameStep::InGame;
         session.IsLastClearStage = true;
         session.LastStageNo = GameConfigManager::Instance()->ReviewClearStage;
         Hooks::Get().CheckOnEnterOutGamePage(true);
         world.Step(1);
         for (Button* star : world.Root().All<Button>())
           if (star->click == "OnClick_Star" && star->argument == 5) star->Click();
         Tap("go_Button_Enable");
         EXPECT_TRUE(IsShown("go_After"));
       },
       {popup("UIPopup_RateReview")}},
  };
  for (const Case& c : cases) {
    c.open();
    world.Step(0.5);
    for (size_t closed = 0; closed < c.isOpen.size(); ++closed) {
      for (size_t i = 0; i < c.isOpen.size(); ++i) EXPECT_EQ(c.isOpen[i](), i >= closed) << c.what << " " << i;
      Back();
    }
    EXPECT_FALSE(c.isOpen.back()()) << c.what;
    EXPECT_EQ(OpenPopupCount(), 0) << c.what;
  }
  Back();
  EXPECT_TRUE(IsPopupOpen("UIPopup_Quit"));
}

TEST_F(PopupRules, NamesAreTypedWithoutATap) {
  const auto type = [&](std::string name) {
    Input::Get().PostText(std::move(name));
    Input::Get().Post(KeyEvent{SDLK_RETURN});
    world.Step(0.5);
  };
  for (const char* popup : {"UIPopup_ProfileNameChange", "UIPopup_DeckNameChange"}) {
    OpenPopup(popup);
    world.Step(0.5);
    Back();
    EXPECT_FALSE(IsPopupOpen(popup));
    OpenPopup(popup);
    world.Step(0.5);
    type("MinaMinaM");
    EXPECT_TRUE(IsPopupOpen(popup));
    EXPECT_TRUE(IsPopupOpen("UIPopup_GeneralNotify"));  // it is too long
    Input::Get().Post(KeyEvent{SDLK_BACKSPACE});
    type("");
    EXPECT_FALSE(IsPopupOpen(popup));
    ClosePopup("UIPopup_GeneralNotify");
  }
  EXPECT_EQ(UserDataManager::Name(), "MinaMina");
  EXPECT_EQ(UserDataManager::UserHeroData.GetDeckName(1), "MinaMina");
}

// All that is seen of the open popups, but for what moves by itself.
std::vector<std::string> Seen(World& world) {
  std::vector<std::string> seen;
  for (const IUIPopup* popup : world.Root().All<IUIPopup>()) {
    for (const Label* label : popup->Owner().All<Label>()) seen.push_back(label->Owner().Name() + ": " + label->text);
    for (const Image* image : popup->Owner().All<Image>())
      seen.push_back(image->Owner().Name() + ": " + image->picture);
  }
  return seen;
}

TEST_F(PopupRules, OneThatOpensAgainShowsOnlyTheNewThing) {
  using enum CharacterType;
  const auto mail = [](int gifts, std::string title) {
    MailRewardInfoData sent{.RewardType = MailRewardType::Local, .RewardIndex = gifts, .Title = std::move(title)};
    const CurrencyType given[] = {Gem, Gold, Energy, HeroTicket_Silver, HeroTicket_Gold, RelicTicket_Gold};
    for (int i = 0; i < gifts; ++i) sent.RewardList.push_back({MailItemType::Currency, int(given[i]), 10 + i});
    return [sent] { UIPopup_Mailbox_Letter::Open(sent); };
  };
  const auto bubble = [&](Rewards rewards, std::string title) {
    return [=, this] { UIPopup_CurrencyBubbleList::Open(&world.Root(), Vec2{}, rewards, title); };
  };
  const auto relic = [](int kind, Tier tier) {
    return [=] { UIPopup_RelicInfo::Open(Table_Relic::ConvertID(kind, tier), true); };
  };
  struct Case {
    std::string_view what;
    std::function<void()> first, second;
  };
  const Case cases[] = {
      {"a letter", mail(6, "Many"), mail(1, "One")},
      {"a letter without gifts", mail(2, "Two"), mail(0, "None")},
      {"a hero", [] { UIPopup_HeroInfo::Open(Rose, true); }, [] { UIPopup_HeroInfo::Open(Knight, false); }},
      {"a hero's place", [] { UIPopup_HeroChange::Open(Rose); }, [] { UIPopup_HeroChange::Open(Thief); }},
      {"a relic", relic(210001, Tier::Legend), relic(210003, Tier::Normal)},
      {"a dish", [] { UIPopup_FoodInfo::Open(Food_1007); }, [] { UIPopup_FoodInfo::Open(Food_1001); }},
      {"an exchange", [] { UIPopup_ExchangeSelect::Open(2, 1, UIPopup_ExchangeSelect::Callback()); },
       [] { UIPopup_ExchangeSelect::Open(1, 1, UIPopup_ExchangeSelect::Callback()); }},
      {"chances", [] { UIPopup_HeroRecruit_GotchaTable::Open("Gold", Hero_Gold); },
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
    const auto see = [&](bool isSecond) {
      if (isSecond) c.first(), world.Step(0.5);
      c.second();
      world.Step(3);
      const std::vector<std::string> seen = Seen(world);
      Back();
      EXPECT_EQ(OpenPopupCount(), 0) << c.what;
      return seen;
    };
    const std::vector<std::string> alone = see(false);
    EXPECT_FALSE(alone.empty()) << c.what;
    EXPECT_EQ(see(true), alone) << c.what;
  }
}

// Servers write them, and may give much.
TEST_F(PopupRules, ALongLetterLeavesItsButtonsInSight) {
  MailRewardInfoData mail{.Title = "News of the week"};
  for (int i = 0; i < 100; ++i) mail.Desc += "seven, ";
  for (const CurrencyType type : {Gem, Gold, Energy, HeroTicket_Silver, HeroTicket_Gold})
    mail.RewardList.push_back({MailItemType::Currency, int(type), 10});
  const Vec2 half = Canvas::Size() / 2;
  for (int times = 1; times <= 2; ++times) {
    UIPopup_Mailbox_Letter::Open(mail);
    world.Step(1);
    for (const char* button : {"go_Claimable", "Close"}) {
      const Rect area = UIPopup_Mailbox_Letter::Instance()->Owner().Find<class Box>(button)->CanvasArea();
      EXPECT_TRUE(area.min.y > -half.y && area.max.y < half.y) << button << " " << times;
    }
    mail.Desc += mail.Desc + mail.Desc;
    for (int i = 0; i < 20; ++i) mail.RewardList.push_back({MailItemType::Relic, 1210001 + i, 1});
  }
}
}  // namespace
