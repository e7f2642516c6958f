// Tests widgets that many screens share (prices, countdowns, grouped lists), and starting a battle.
#include <gmock/gmock.h>

#include "engine/world/template.h"
#include "foundation/values/text_format.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/game.h"
#include "playerdata/owned/resource_data.h"
#include "tables/language.h"
#include "tables/table_data_manager.h"
#include "ui/kit/amounts/battle_entry.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/kit/cards/grouped_list.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum CurrencyType;

namespace {
// Tests single widgets and the entry into battles in a started game that has no screens. A test
// builds a page from a small JSON template, changes the player's currencies or lets time pass, and
// reads the texts and pictures again, often without another call to the widget. For battles, the
// fixture puts a recorder in place of the change to the battle scene: EnterBattle then only adds
// the number of the stage to a list. The test itself decides when the battle counts as loaded,
// which is the moment when the entry is paid.
struct SharedWidgets : testing::Test {
  SharedWidgets() {
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    game.world->Root().Add<AdsManager>();
    game.world->Root().Add<Analytics>();
    // EnterBattle does nothing while this flag is set, so no test could start a battle without
    // this line.
    Session::Current().IsLoading = false;
    SceneChanger::Get().ChangeToBattle = [this](const BattleSetup& setup) { battles.push_back(setup.stageNo); };
  }
  ~SharedWidgets() {
    // The recorder refers to this fixture, and the list it writes to is destroyed before the game
    // is. It must be replaced before that.
    SceneChanger::Get().ChangeToBattle = [](const BattleSetup&) {};
  }
  // Tells the game that the battle is loaded, if one was started.
  static void FinishLoading() {
    // The callback is taken out before it runs, so a second call finds nothing to do and the
    // callback can't run twice.
    if (const std::function<void()> onBattleLoaded = std::exchange(SceneChanger::Get().onBattleLoaded, nullptr))
      onBattleLoaded();
  }
  // Each call adds another page under the root and leaves the earlier ones there, so search from
  // the returned object and not from the root.
  Object& Page(const std::string& json) {
    Object& canvas = game.world->Root().AddChild("Page");
    canvas.Add<Canvas>();
    return Template::Parse(json, "page")->CreateObject(canvas);
  }
  static UserResourceData& Resources() { return UserDataManager::UserResourceData; }
  static BigInteger Amount(CurrencyType type) { return Resources().GetRealCurrency(type); }

  GameFixture game;
  std::vector<int> battles;
};

TEST_F(SharedWidgets, ButtonIsCreamWhileThePlayerCantPay) {
  const Object& page = Page(R"({"use": "layouts/kit/price-button", "Image": {"picture": "ui/button-neutral"}})");
  UICost& price = *page.Find<UICost>("Price");
  const Label& title = *page.Find<Label>("txt_Title");
  // Picture and outline are joined into one text, so a check fails if only one of them changes.
  const auto getStyle = [&] { return page.Get<Image>()->picture + (title.style.outline > 0 ? " outlined" : " plain"); };
  const BigInteger gems = Amount(Gem);
  // With 100 gems the prices would be 105, then 104. After 5 more gems the player has 105 and can
  // pay 104. The second Show must not take the changed look for the button's usual one, or the
  // look couldn't be restored.
  price.Show(Gem, gems + 5);
  EXPECT_EQ(getStyle(), "ui/button plain");
  price.Show(Gem, gems + 4);  // the player still can't pay
  Resources().AddCurrency(Gem, 5);
  EXPECT_EQ(getStyle(), "ui/button-neutral outlined");
  price.Show(Gem, gems + 9);
  EXPECT_EQ(getStyle(), "ui/button plain");
  price.ShowFree();
  EXPECT_EQ(getStyle(), "ui/button-neutral outlined");
  // ShowFree has already restored the look, so a price that is too high is shown again. Otherwise
  // the check after Hide would prove nothing.
  price.Show(Gem, gems + 9);
  price.Hide();
  EXPECT_EQ(getStyle(), "ui/button-neutral outlined");

  // The price is still too high here, but a button with the picture of a disabled button keeps it.
  const Object& disabledButton = Page(R"({"use": "layouts/kit/price-button", "Image": {"picture": "ui/button-off"}})");
  disabledButton.Find<UICost>("Price")->Show(Gem, gems + 9);
  EXPECT_EQ(disabledButton.Get<Image>()->picture, "ui/button-off");
}

TEST_F(SharedWidgets, PricesFollowThePlayersCurrencies) {
  UICost& cost = *Page(R"({"use": "layouts/kit/cost"})").Get<UICost>();
  // This is a reference to the label's own text, so each later check reads what the label shows at
  // that time.
  const std::string& text = cost.Owner().Find<Label>("txt_Currency")->text;
  const BigInteger gems = Amount(Gem);
  cost.Show(Gem, gems + 5);
  EXPECT_FALSE(cost.IsAffordable());
  Resources().AddCurrency(Gem, 5);
  EXPECT_TRUE(cost.IsAffordable());
  EXPECT_EQ(text, (gems + 5).ToString() + "/" + (gems + 5).ToString());
  // A price of 0 hides the whole object. The next change of the currency must not bring it back.
  cost.Show(Gem, 0);
  EXPECT_FALSE(cost.Owner().IsActive());
  Resources().AddCurrency(Gem, 5);  // a hidden price isn't updated
  EXPECT_FALSE(cost.Owner().IsActive());

  // The price shows the tickets; without tickets, the adverts that are left today; without both, the missing tickets.
  std::vector<std::string> texts;
  // Emptying the currency first makes sure that the player has exactly one ticket.
  Resources().ResetCurrency(DungeonTicket_Gold);
  Resources().AddCurrency(DungeonTicket_Gold, 1);
  cost.ShowDungeonTicketsOrAdverts(StageType::Dungeon_Gold);
  texts.push_back(text);
  // Show isn't called again here. Using the last ticket is enough to change the text from "1/3" to
  // the adverts, "2/2".
  Resources().UseCurrency(DungeonTicket_Gold, 1, "Test", {});
  texts.push_back(text);
  while (UserDataManager::GetDungeonAdsCount(StageType::Dungeon_Gold) > 0)
    UserDataManager::UseDungeonAdsCount(StageType::Dungeon_Gold);
  cost.ShowDungeonTicketsOrAdverts(StageType::Dungeon_Gold);
  texts.push_back(text);
  EXPECT_THAT(texts, ElementsAre("1/3", "2/2", "0/3"));
  EXPECT_FALSE(cost.IsAffordable());
}

TEST_F(SharedWidgets, TimesBeginWithTheirLargestUnit) {
  constexpr int hour = TimeManager::Hour, day = TimeManager::Day;
  // Texts with only two numbers get a 0 as the third argument.
  const auto text = [](const char* key, int a, int b, int c = 0) { return FormatText(Translate(key), a, b, c); };
  // The largest unit of a pattern isn't limited: 3725 seconds are 62 minutes and 5 seconds, and 25
  // hours don't become a day. Negative times are shown as zero. The star in a key stands for the
  // unit, so 3550 seconds, which are 59 minutes and 10 seconds, use the text for minutes if there
  // is one, or else the text for hours with 0 hours.
  const std::pair<std::string, std::string> cases[] = {
      {FormatTimeLeft(3725, "mm:ss"), "62:05"},
      {FormatTimeLeft(-1, "mm:ss"), "00:00"},
      {FormatTimeLeft(25 * hour + 61, "hh:mm:ss"), "25:01:01"},
      {FormatTimeLeft(3 * day + 4 * hour, "Desc_Time_*_Left2"), text("Desc_Time_Day_Left2", 3, 4)},
      {FormatTimeLeft(3550, "Desc_Time_*_Left2"), text("Desc_Time_Min_Left2", 59, 10)},
      {FormatTimeLeft(3550, "Desc_Time_*"), text("Desc_Time_Hour", 0, 59, 10)},  // this family has no text for minutes
  };
  for (const auto& [actual, expected] : cases) EXPECT_EQ(actual, expected);
}

TEST_F(SharedWidgets, CountdownEndsOnceAndCanBeRestarted) {
  UITimeLeft& time = Page(R"({"Label": {}, "UITimeLeft": {}})").Get<UITimeLeft>()[0];
  const int now = TimeManager::GetCurrentTime(true);
  int ends = 0;
  // The listener restarts the countdown while its end is still being reported. It does so only the
  // first time, so a correct countdown ends twice.
  const Subscription subscription = time.ended.Listen([&] {
    if (++ends == 1) time.CountDownTo(now + 20);
  });
  time.CountDownTo(now + 10);
  EXPECT_EQ(time.Owner().Get<Label>()->text, "00:10");
  // Both ends are counted from the same start. After 12 seconds the first one, at 10, is over, and
  // the second one, at 20, is not.
  game.world->PlayFor(12);
  EXPECT_EQ(ends, 1);
  // This plays far beyond the second end, so an end that is reported again and again would be
  // counted.
  game.world->PlayFor(30);
  EXPECT_EQ(ends, 2);
  EXPECT_EQ(time.Owner().Get<Label>()->text, "00:00");
}

TEST_F(SharedWidgets, GroupedListShowsTitlesAndCells) {
  UIGroupedList& list = *Page(R"({"Box": {"size": [900, 3000]}, "List": {"rowTemplate": "layouts/kit/group-line"},
    "UIGroupedList": {"cellLayout": "ui/tile"}})")
                             .Get<UIGroupedList>();
  // Shows the groups and returns one text for each row. A cell is named after its group and its
  // index, so "04" is the fifth cell of the first group.
  const auto getLines = [&](std::vector<UIGroupedList::Group> groups) {
    list.Show(std::move(groups),
              [](Object& cell, int group, int index) { cell.SetName(std::to_string(group) + std::to_string(index)); });
    game.world->PlayFor(0.1);
    std::vector<std::string> lines;
    list.Owner().Get<List>()->ForEachRow([&](Object& row, int) {
      std::string line = row.Find("Title")->IsShown() ? row.Find<Label>("txt_Title")->text : "";
      // Rows are used again and may keep cells from earlier, so only the visible ones count.
      for (const Object* cell : row.Find("Cells")->Children())
        if (cell->IsShown()) line += (line.empty() ? "" : " ") + cell->Name();
      lines.push_back(line);
    });
    return lines;
  };
  // Five cells fill one row of four and begin another. A group without cells has no title either,
  // and a group without a title shows only its cells. The last group keeps its number 2 although
  // the one before it is empty.
  EXPECT_THAT(getLines({{"Mine", 5}, {"None", 0}, {"", 1}}), ElementsAre("Mine", "00 01 02 03", "04", "20"));
  // The rows of the previous list are used again.
  EXPECT_THAT(getLines({{"Others", 2}}), ElementsAre("Others", "00 01"));
}

// ---- starting a battle ----

TEST_F(SharedWidgets, EntryIsPaidWhenTheBattleIsLoaded) {
  for (int stage = 1; stage <= 4; ++stage) UserDataManager::AddClearStage(1, stage);
  // Exactly 30 energy are left. An entry costs 20, so one can be paid and the 10 that remain are
  // too few for the next.
  Resources().UseCurrency(Energy, Amount(Energy) - 30, "Test", {});
  Session::Current().IsLoading = true;  // nothing starts while the game is already loading
  EnterBattle({{.stageNo = 2}});
  EXPECT_EQ(Amount(Energy), 30);
  Session::Current().IsLoading = false;
  game.callbackRecorder.calls.clear();
  EnterBattle({{.stageNo = 4}});
  EXPECT_EQ(Amount(Energy), 30);  // not paid before the battle is loaded
  EXPECT_THAT(game.callbackRecorder.calls, IsEmpty());
  // The second call must not do anything, as the battle is paid only once.
  FinishLoading(), FinishLoading();
  EXPECT_EQ(Amount(Energy), 10);
  EXPECT_EQ(UserDataManager::SelectedStageNo(), 4);
  EXPECT_EQ(game.callbackRecorder.calls.back(), "SendStageLog(1_4, Normal, start)");
  game.callbackRecorder.calls.clear();
  EnterBattle({{.stageNo = 5}});
  EXPECT_THAT(game.callbackRecorder.calls, ElementsAre("OpenPopup(UIPopup_PurchaseSmallShop_Energy)"));
  // Neither the entry during loading nor the one without enough energy has changed the scene.
  EXPECT_THAT(battles, ElementsAre(4));
}

TEST_F(SharedWidgets, AdvertPaysIfThereAreNoTickets) {
  constexpr StageType dungeon = StageType::Dungeon_Gold;
  UserDataManager::AddClearStage(5, 10);
  UserDataManager::SetDungeonLv(dungeon, 5);
  Resources().ResetCurrency(DungeonTicket_Gold);
  Resources().AddCurrency(DungeonTicket_Gold, 1);
  const int adverts = UserDataManager::GetDungeonAdsCount(dungeon);
  ASSERT_GT(adverts, 0);
  // The number of the stage is one more than the number of battles so far, so the list shows which
  // attempts succeeded.
  const auto enter = [&] { EnterBattle({{dungeon, int(dungeon), int(battles.size()) + 1}}); };
  // The only ticket pays for this entry, so the number of adverts stays the same.
  enter(), FinishLoading();
  EXPECT_EQ(UserDataManager::GetDungeonAdsCount(dungeon), adverts);
  enter();
  EXPECT_THAT(battles, ElementsAre(1));  // the advert is playing
  // The scene changes when the advert is over, and the advert is counted as used after that.
  game.world->PlayFor(2);
  FinishLoading();
  EXPECT_THAT(battles, ElementsAre(1, 2));
  EXPECT_EQ(UserDataManager::GetDungeonAdsCount(dungeon), adverts - 1);

  enter();
  Session::Current().IsLoading = true;  // the player has left the screen: the advert isn't used up
  game.world->PlayFor(2);
  EXPECT_THAT(battles, ElementsAre(1, 2));
  EXPECT_EQ(UserDataManager::GetDungeonAdsCount(dungeon), adverts - 1);
}
}  // namespace
