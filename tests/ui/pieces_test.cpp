// What many screens share: costs, countdowns, lists in groups, the way into a battle.
#include <gmock/gmock.h>

#include "engine/world/template.h"
#include "foundation/values/text_format.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/game.h"
#include "playerdata/owned/resource_data.h"
#include "tables/language.h"
#include "tables/table_data_manager.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/entry.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/kit/cards/grouped_list.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum CurrencyType;

namespace {
// Builds single widgets from small JSON templates and runs them in a game that has only the
// components added here. Player data is changed through UserDataManager, and the widgets are
// expected to follow by themselves or after a step of the world. For battles, the hook in Travel
// is replaced by one that writes down the stage number, and Arrive then plays the part of the
// loaded scene. Travel and Session are shared beyond the fixture, so their state has to be set
// before a test and the hook replaced after it.
struct Pieces : testing::Test {
  Pieces() {
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    game.world->Root().Add<AdsManager>();
    game.world->Root().Add<Analytics>();
    // EnterBattle does nothing while the session is loading, so the tests need this to be off at
    // the start.
    Session::Current().IsLoading = false;
    Travel::Get().ToBattle = [this](const BattleSetup& call) { battles.push_back(call.stageNo); };
  }
  ~Pieces() {
    // The hook set in the constructor holds a pointer to this fixture, so it has to be replaced
    // before the fixture is gone.
    Travel::Get().ToBattle = [](const BattleSetup&) {};
  }
  // The battle has come, if one was entered.
  static void Arrive() {
    // The callback is taken out before it is called. A second Arrive finds nothing to run, and a
    // callback that sets a new one doesn't lose it.
    if (const std::function<void()> stands = std::exchange(Travel::Get().onBattleLoaded, nullptr)) stands();
  }
  // Each call adds another canvas below the root. Earlier pages stay in the world, so references
  // to their widgets remain usable within a test.
  Object& Page(const std::string& json) {
    Object& canvas = game.world->Root().AddChild("Page");
    canvas.Add<Canvas>();
    return Template::Parse(json, "page")->Make(canvas);
  }
  static UserResourceData& Owned() { return UserDataManager::UserResourceData; }
  static BigInteger Amount(CurrencyType type) { return Owned().GetRealCurrency(type); }

  Game game;
  // The stage numbers handed to the battle hook, in the order of entry.
  std::vector<int> battles;
};

TEST_F(Pieces, AButtonIsCreamWhileItsPriceIsMissing) {
  const Object& page = Page(R"({"use": "layouts/kit/price-button", "Image": {"picture": "ui/button-neutral"}})");
  UICost& price = *page.Find<UICost>("Price");
  const Label& title = *page.Find<Label>("txt_Title");
  // Joins picture and title style into one word pair, so a button that changes only one of the two
  // is noticed.
  const auto look = [&] { return page.Get<Image>()->picture + (title.style.outline > 0 ? " outlined" : " plain"); };
  // Prices are set relative to what the player owns, so the test doesn't depend on the starting
  // amount.
  const BigInteger gems = Amount(Gem);
  price.Show(Gem, gems + 5);
  EXPECT_EQ(look(), "ui/button plain");
  price.Show(Gem, gems + 4);  // still
  // The player now has gems + 5 against a price of gems + 4. The look has to change without
  // another call of Show.
  Owned().AddCurrency(Gem, 5);
  EXPECT_EQ(look(), "ui/button-neutral outlined");
  price.Show(Gem, gems + 9);
  EXPECT_EQ(look(), "ui/button plain");
  price.ShowFree();
  EXPECT_EQ(look(), "ui/button-neutral outlined");
  price.Show(Gem, gems + 9);
  // The price was missing just before, so hiding it has to give the button its neutral look back.
  price.Hide();
  EXPECT_EQ(look(), "ui/button-neutral outlined");

  // A button that is off keeps its picture even though 9 gems are asked and only 5 were added.
  const Object& off = Page(R"({"use": "layouts/kit/price-button", "Image": {"picture": "ui/button-off"}})");
  off.Find<UICost>("Price")->Show(Gem, gems + 9);
  EXPECT_EQ(off.Get<Image>()->picture, "ui/button-off");
}

TEST_F(Pieces, CostsFollowWhatThePlayerHas) {
  UICost& cost = *Page(R"({"use": "layouts/kit/cost"})").Get<UICost>();
  // A reference to the label's text, so each later read gives what is shown at that moment.
  const std::string& text = cost.Owner().Find<Label>("txt_Currency")->text;
  const BigInteger gems = Amount(Gem);
  cost.Show(Gem, gems + 5);
  EXPECT_FALSE(cost.IsEnough());
  Owned().AddCurrency(Gem, 5);
  EXPECT_TRUE(cost.IsEnough());
  // The text is the owned amount, a slash and the price. After the 5 gems both are gems + 5.
  EXPECT_EQ(text, (gems + 5).ToString() + "/" + (gems + 5).ToString());
  // A price of zero hides the whole cost, and a later change of the currency must not bring it
  // back.
  cost.Show(Gem, 0);
  EXPECT_FALSE(cost.Owner().IsActive());
  Owned().AddCurrency(Gem, 5);  // it has forgotten them
  EXPECT_FALSE(cost.Owner().IsActive());

  // Tickets first, then the adverts of the day, then tickets again that aren't there.
  std::vector<std::string> texts;
  // The reset makes the count exact: one ticket of three, shown as 1/3.
  Owned().ResetCurrency(DungeonTicket_Gold);
  Owned().AddCurrency(DungeonTicket_Gold, 1);
  cost.ShowEntries(StageType::Dungeon_Gold);
  texts.push_back(text);
  // Using the last ticket switches the text to the adverts, 2/2, with no new call of ShowEntries.
  Owned().UseCurrency(DungeonTicket_Gold, 1, "Test", {});
  texts.push_back(text);
  // Ends because each use lowers the count. With neither tickets nor adverts left, the text is
  // 0/3.
  while (UserDataManager::GetDungeonAdsCount(StageType::Dungeon_Gold) > 0)
    UserDataManager::UseDungeonAdsCount(StageType::Dungeon_Gold);
  cost.ShowEntries(StageType::Dungeon_Gold);
  texts.push_back(text);
  EXPECT_THAT(texts, ElementsAre("1/3", "2/2", "0/3"));
  EXPECT_FALSE(cost.IsEnough());
}

TEST_F(Pieces, TimesAreToldInTheirLargestUnits) {
  constexpr int hour = TimeManager::Hour, day = TimeManager::Day;
  const auto text = [](const char* key, int a, int b, int c = 0) { return FormatText(Translate(key), a, b, c); };
  // 3725 seconds are 62 minutes and 5 seconds: without hours in the format, the minutes go past
  // 59. A negative time counts as zero. In a key, the star stands for the largest unit that isn't
  // zero, so 3550 seconds give minutes, 59 and 10. If that unit has no text, the next larger one
  // is used, with 0 hours.
  const std::pair<std::string, std::string> cases[] = {
      {TimeText(3725, "mm:ss"), "62:05"},
      {TimeText(-1, "mm:ss"), "00:00"},
      {TimeText(25 * hour + 61, "hh:mm:ss"), "25:01:01"},
      {TimeText(3 * day + 4 * hour, "Desc_Time_*_Left2"), text("Desc_Time_Day_Left2", 3, 4)},
      {TimeText(3550, "Desc_Time_*_Left2"), text("Desc_Time_Min_Left2", 59, 10)},
      {TimeText(3550, "Desc_Time_*"), text("Desc_Time_Hour", 0, 59, 10)},  // has no text for minutes
  };
  for (const auto& [shown, expected] : cases) EXPECT_EQ(shown, expected);
}

TEST_F(Pieces, ACountdownEndsOnceAndMayBeginAnew) {
  UITimeLeft& time = Page(R"({"Label": {}, "UITimeLeft": {}})").Get<UITimeLeft>()[0];
  const int now = TimeManager::GetCurrentTime(true);
  int ends = 0;
  // The listener starts a new countdown from within the signal of the old one, but only the first
  // time; otherwise the count of ends would go on growing.
  const Subscription heard = time.over.Listen([&] {
    if (++ends == 1) time.Until(now + 20);
  });
  time.Until(now + 10);
  EXPECT_EQ(time.Owner().Get<Label>()->text, "00:10");
  // 12 seconds pass the end at 10 but not the new one at 20, which is also counted from the start
  // of the test.
  game.world->Step(12);
  EXPECT_EQ(ends, 1);
  // 42 seconds have passed now. The second end is heard once, and the text stays at 00:00.
  game.world->Step(30);
  EXPECT_EQ(ends, 2);
  EXPECT_EQ(time.Owner().Get<Label>()->text, "00:00");
}

TEST_F(Pieces, ListsStandInGroups) {
  UIGroupedList& list = *Page(R"({"Box": {"size": [900, 3000]}, "List": {"row": "layouts/kit/group-line"},
    "UIGroupedList": {"cell": "ui/tile"}})")
                             .Get<UIGroupedList>();
  // Names each cell by group and index, so "04" is the fifth cell of the first group. After a
  // short step it turns each row into a line of its visible title and cells.
  const auto shown = [&](std::vector<UIGroupedList::Group> groups) {
    list.Show(std::move(groups),
              [](Object& cell, int group, int index) { cell.SetName(std::to_string(group) + std::to_string(index)); });
    game.world->Step(0.1);
    std::vector<std::string> lines;
    list.Owner().Get<List>()->EachRow([&](Object& row, int) {
      std::string line = row.Find("Title")->IsShown() ? row.Find<Label>("txt_Title")->text : "";
      // Rows can hold cells that aren't in use at the moment, so hidden ones are left out.
      for (const Object* cell : row.Find("Cells")->Children())
        if (cell->IsShown()) line += (line.empty() ? "" : " ") + cell->Name();
      lines.push_back(line);
    });
    return lines;
  };
  // Four cells fit in a line, so the 5 of "Mine" take two. The empty group leaves no title behind,
  // and the group without a name has no title line but keeps its index 2.
  EXPECT_THAT(shown({{"Mine", 5}, {"None", 0}, {"", 1}}), ElementsAre("Mine", "00 01 02 03", "04", "20"));
  EXPECT_THAT(shown({{"Others", 2}}), ElementsAre("Others", "00 01"));  // rows are used again
}

// ---- into a battle ----

TEST_F(Pieces, WhoEntersPaysWhenTheBattleStands) {
  for (int stage = 1; stage <= 4; ++stage) UserDataManager::AddClearStage(1, stage);
  // Leaves exactly 30 energy, whatever the player began with, as long as it was at least that
  // much.
  Owned().UseCurrency(Energy, Amount(Energy) - 30, "Test", {});
  Session::Current().IsLoading = true;  // another way is taken
  EnterBattle({{.stageNo = 2}});
  EXPECT_EQ(Amount(Energy), 30);
  Session::Current().IsLoading = false;
  // Forgets the calls made so far, so the check below sees only what this entry causes.
  game.hooks.calls.clear();
  EnterBattle({{.stageNo = 4}});
  EXPECT_EQ(Amount(Energy), 30);  // nor who is cut off on the way
  EXPECT_THAT(game.hooks.calls, IsEmpty());
  // Payment happens on arrival. The second arrival must not pay again: 30 - 20 leaves 10, and a
  // second payment would show here.
  Arrive(), Arrive();
  EXPECT_EQ(Amount(Energy), 10);
  EXPECT_EQ(UserDataManager::SelectedStageNo(), 4);
  EXPECT_EQ(game.hooks.calls.back(), "SendStageLog(1_4, Normal, start)");
  game.hooks.calls.clear();
  // The remaining 10 energy isn't enough, so the shop for energy opens and no battle is added to
  // the list.
  EnterBattle({{.stageNo = 5}});
  EXPECT_THAT(game.hooks.calls, ElementsAre("OpenPopup(UIPopup_PurchaseSmallShop_Energy)"));
  EXPECT_THAT(battles, ElementsAre(4));
}

TEST_F(Pieces, AnAdvertPaysWhereTicketsAreGone) {
  constexpr StageType dungeon = StageType::Dungeon_Gold;
  UserDataManager::AddClearStage(5, 10);
  UserDataManager::SetDungeonLv(dungeon, 5);
  Owned().ResetCurrency(DungeonTicket_Gold);
  // Exactly one ticket, so the first entry uses it up and the second has to fall back on an
  // advert.
  Owned().AddCurrency(DungeonTicket_Gold, 1);
  const int adverts = UserDataManager::GetDungeonAdsCount(dungeon);
  ASSERT_GT(adverts, 0);
  // The stage number is one more than the battles so far, so the list reads 1, 2 and shows which
  // attempts got through.
  const auto enter = [&] { EnterBattle({{dungeon, int(dungeon), int(battles.size()) + 1}}); };
  enter(), Arrive();
  EXPECT_EQ(UserDataManager::GetDungeonAdsCount(dungeon), adverts);
  enter();
  EXPECT_THAT(battles, ElementsAre(1));  // it plays
  // Two seconds are enough for the advert to end. Only then is the battle entered, and the daily
  // count goes down by one.
  game.world->Step(2);
  Arrive();
  EXPECT_THAT(battles, ElementsAre(1, 2));
  EXPECT_EQ(UserDataManager::GetDungeonAdsCount(dungeon), adverts - 1);

  enter();
  // Loading begins while the advert plays. When it ends, it must neither enter a battle nor use up
  // one of the day's adverts.
  Session::Current().IsLoading = true;  // it was left meanwhile: the advert of the day stays
  game.world->Step(2);
  EXPECT_THAT(battles, ElementsAre(1, 2));
  EXPECT_EQ(UserDataManager::GetDungeonAdsCount(dungeon), adverts - 1);
}
}  // namespace
