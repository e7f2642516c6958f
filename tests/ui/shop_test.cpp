// The shop in the running game: what its widgets show, and what a tap does.
#include "ui/screens/shop/shop.h"

#include <gmock/gmock.h>

#include "engine/files/folders.h"
#include "engine/view/widgets/input.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "logged_errors.h"
#include "media/sprite_manager.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "players/player.h"
#include "tables/character.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/shop.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/shop/audition_popup.h"
#include "ui/screens/shop/recruit_chances.h"
#include "ui/screens/shop/recruit_result.h"
#include "ui/screens/shop/shop_recruits.h"
#include "ui/screens/shop/small_shops.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using enum CurrencyType;

namespace {
// Tests the shop inside the sample game, from its tabs and small shops to the popups that show
// drawn heroes. The fixture builds the game, makes adverts short and opens the shop through the
// menu. A test then writes currencies, heroes or offers straight into the player's global data,
// clicks buttons or posts real touches, lets the world play, and reads what the widgets show. The
// clock is the start time plus the time played plus skippedTime, so a test can jump to the next
// day, but it must play on for the shop to notice. At the end, the test fails if anything was
// logged.
struct ShopPageTest : testing::Test {
  ShopPageTest() {
    BuildSampleGame(world);
    // Short adverts let a test that plays 2 or 3 seconds see the reward.
    AdsManager::Instance()->builtInAdvertSeconds = 1;
    // The time is read before the function is replaced. If the new function called getUtc itself,
    // it would never return.
    const double start = TimeManager::Instance()->clock.getUtc();
    TimeManager::Instance()->clock.getUtc = [this, start] { return start + skippedTime + world.time.real; };
    Input::Get().Tap(world, "Menu/Shop");
    world.PlayFor(0.5);
  }
  ~ShopPageTest() { EXPECT_THAT(reports, IsEmpty()); }

  static UserResourceData& ResourceData() { return UserDataManager::UserResourceData; }
  // Empties the currency before adding to it, so the player has exactly this amount, whatever he
  // had before.
  static void SetAmount(CurrencyType type, int amount) {
    ResourceData().ResetCurrency(type);
    ResourceData().AddCurrency(type, amount);
    UserResourceManager::RefreshResource(type);
  }
  // Finds the first cell with this ID, even if it is hidden, because many offers are hidden until
  // their conditions are met. It throws if there is none, so callers can use the result without a
  // check.
  template <class ShopWidget>
  ShopWidget& Find(const std::string& shopID) {
    for (ShopWidget* cell : world.Root().GetAllInTree<ShopWidget>(includeHidden))
      if (cell->shopID == shopID) return *cell;
    throw std::runtime_error("no " + shopID);
  }
  // Returns which part of the buy button is visible.
  static std::string GetVisibleFace(const UIPart& cell) {
    // The faces are checked in this order, and the result is empty if none of them is active.
    const Object& buy = *cell.Owner().Find("buy");
    for (const char* faceName : {"go_Price", "go_Free", "go_Wait"})
      if (buy.Find(faceName)->IsActive()) return faceName;
    return "";
  }
  // Clicks the price or the free face, whichever is active. If the offer is waiting, nothing is
  // clicked and the test doesn't fail here, so callers must check the result of the purchase.
  void Buy(const UIPart& cell) {
    const Object& buy = *cell.Owner().Find("buy");
    for (const char* faceName : {"go_Price", "go_Free"})
      if (buy.Find(faceName)->IsActive()) return buy.Find<Button>(faceName)->Click(), world.PlayFor(0.1);
  }
  // Changes the page directly instead of tapping its tab, then plays a moment so that the page can
  // update.
  void OpenTab(ShopPage page) {
    UIOutGame_MenuPage_Shop::Instance()->PageController().SetPage(int(page));
    world.PlayFor(0.1);
  }

  // This member is declared before the world and so is destroyed after it. It is there from the
  // building of the game to its end.
  LoggedErrors reports;
  TemporaryFolders folders;
  // Tests assign this value instead of adding to it, so it always counts from the start of the
  // test.
  double skippedTime = 0;  // seconds that are added to the clock
  World world;
};

TEST_F(ShopPageTest, OffersShowWhetherTheyCanBeBought) {
  const std::string packageID = "zimo_aos_shop_package_recruit_01";
  auto& package = Find<UIItem_Shop_Package>(packageID);
  const TableShopPackageData& row = *Table_Shop::Instance()->GetTableShopPackageData(packageID);
  // The gems are just enough for all purchases, so the last one must succeed too.
  SetAmount(Gem, row.BuyCount * row.Price.ToInt());
  // The count is the number of purchases that are left. It goes down to 1, and after that purchase
  // the offer must wait.
  for (int count = row.BuyCount; count > 0; --count) {
    EXPECT_EQ(GetVisibleFace(package), "go_Price");
    EXPECT_EQ(package.Owner().Find<Label>("txt_Count")->text,
              FormatText(Translate("Desc_PackageCount_Normal"), count, row.BuyCount));
    Buy(package);
    EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
    UIPopup_RewardReceived::CloseIfOpen();
    world.PlayFor(0.1);
  }
  EXPECT_EQ(GetVisibleFace(package), "go_Wait");

  // An offer for an advert has the same state on the shop page and in a small shop.
  OpenTab(ShopPage::Asset);
  // Now the same offer has a cell on the page and another in the small shop.
  UIPopup_PurchaseSmallShop_Gem::Open();
  auto& slotItem = Find<UIItem_Shop_SlotItem>("Gem_01");
  EXPECT_EQ(GetVisibleFace(slotItem), "go_Free");
  // The amount is read before both cells are clicked. The difference must be a single reward,
  // which shows that the second click didn't count.
  const BigInteger gems = ResourceData().GetRealCurrency(Gem);
  for (UIItem_Shop_SlotItem* cell : world.Root().GetAllInTree<UIItem_Shop_SlotItem>(includeHidden))
    if (cell->shopID == "Gem_01") Buy(*cell);  // the second tap happens during the advert
  world.PlayFor(3);
  EXPECT_EQ(ResourceData().GetRealCurrency(Gem) - gems,
            Table_Shop::Instance()->GetTableShopPriceData("Gem_01")->Reward);
  EXPECT_EQ(GetVisibleFace(slotItem), "go_Wait");
  // The offer is free again on the next day, without a restart of the game.
  skippedTime = TimeManager::Day;
  world.PlayFor(2);
  EXPECT_EQ(GetVisibleFace(slotItem), "go_Free");
}

TEST_F(ShopPageTest, OffersAppearWhenThePlayerMeetsTheirConditions) {
  // A limited-time offer is visible until its time is over.
  const std::string offerID = "zimo_aos_shop_growth_12001";
  // The refill time is the end of the offer here, and refilling its count makes it available.
  UserDataManager::SetShopRefillTime(offerID, TimeManager::GetCurrentTime(true) + 100);
  UserDataManager::UserShopData.RefillPackageCount(offerID);
  auto& cell = Find<UIItem_Shop_Package>(offerID);
  EXPECT_TRUE(cell.Owner().IsShown());
  // The clock now stands at the end of the offer. The 2 seconds of play go past it and give the
  // page time to hide the cell.
  skippedTime = 100;
  world.PlayFor(2);
  EXPECT_FALSE(cell.Owner().IsShown());

  // Limited-time offers are sorted by the time when they began, also after a restart.
  const auto getEndTime = [](int seconds) { return TimeManager::GetCurrentTime(true) + seconds; };
  const std::vector<std::string> offerIDs = {"zimo_aos_shop_growth_12003", "zimo_aos_shop_growth_12002",
                                             "zimo_aos_shop_growth_12004"};
  // The offers are started in the order 12002, 12003, 12004, but their ends are 101, 100 and 102
  // seconds away. The list must begin with 12003, so neither the order of the calls nor that of
  // the IDs decides.
  for (const int index : {1, 0, 2}) {
    UserDataManager::SetShopRefillTime(offerIDs[size_t(index)], getEndTime(100 + index));
    UserDataManager::UserShopData.RefillPackageCount(offerIDs[size_t(index)]);
  }
  std::vector<std::string> shownIDs;
  // Hidden cells are left out, so the offer that ended above isn't in the list.
  for (const UIItem_Shop_Package* package : world.Root().Find("Offers")->GetAllInTree<UIItem_Shop_Package>())
    shownIDs.push_back(package->shopID);
  EXPECT_EQ(shownIDs, offerIDs);

  // A package may need a level of the player.
  auto& stonePackage = Find<UIItem_Shop_Package>("zimo_aos_shop_package_stone_02");
  // The level is read from the table, so the test still holds if the table changes. It tries the
  // level just below and the level itself, which must be enough.
  const int neededLevel = std::stoi(Table_Shop::Instance()->GetTableShopPackageData(stonePackage.shopID)->Condition);
  for (const int level : {neededLevel - 1, neededLevel}) {
    UserDataManager::SetLevel(level);
    EXPECT_EQ(stonePackage.Owner().IsShown(), level == neededLevel);
  }
  // The package with pieces of legends appears when the player gets the first piece.
  auto& legendPackage = Find<UIItem_Shop_Package>("zimo_aos_shop_package_legendpiece_01");
  SetAmount(HeroPiece_Legend, 0);
  EXPECT_FALSE(legendPackage.Owner().IsShown());
  SetAmount(HeroPiece_Legend, 1);
  EXPECT_TRUE(legendPackage.Owner().IsShown());
  // The main reward has its own place with the amount from the table.
  const Rewards& rewards = Table_Shop::Instance()->GetTableShopPackageData(legendPackage.shopID)->RewardDictionary;
  EXPECT_EQ(legendPackage.Owner().Find<Label>("MainItem/txt_Currency")->text,
            rewards.Find(HeroPiece_Legend)->ToString());
  // Only the other reward is in the list. The main reward isn't repeated there.
  EXPECT_EQ(legendPackage.Owner().GetAllInTree<UIItem_Shop_Reward>().size(), 2u);

  // The daily shop has a free offer, which gives the first tab a badge.
  EXPECT_TRUE(HasShopBadge(ShopPage::Package));
  // The first cell of the daily shop is the free offer. Once it is taken, nothing on this tab
  // calls for a badge.
  Buy(*world.Root().GetAllInTree<UIItem_Shop_SlotItem_DailyShop>()[0]);
  EXPECT_FALSE(HasShopBadge(ShopPage::Package));
  UIPopup_RewardReceived::CloseIfOpen();

  // A bell offers the largest draw that the player can pay, and says when a high tier is guaranteed.
  OpenTab(ShopPage::Hero);
  auto& silverBell = *world.Root().Find("Bells")->GetAllInTree<UIItem_Shop_Gotcha>()[0];
  const auto expectDraw = [&](int heroCount) {
    EXPECT_EQ(silverBell.Owner().Find<Label>("txt_Titles")->text,
              FormatText(Translate("Button_RecruitCount"), heroCount));
  };
  // With 0 or 9 tickets the bell offers one hero, and with 10 it offers ten. The badge needs one
  // ticket, so with 0 the bell offers a draw without a badge.
  for (const int tickets : {0, 9, 10}) {
    SetAmount(HeroTicket_Silver, tickets);
    expectDraw(tickets < 10 ? 1 : 10);
    EXPECT_EQ(silverBell.Owner().Find("go_Noti")->IsActive(), tickets > 0);
  }
  // The bell showed ten heroes before, so the first step must take it back to one. It can only
  // find out when its tab opens again.
  for (const int tickets : {0, 10}) {  // the number of tickets changes while another tab is open
    OpenTab(ShopPage::Package);
    SetAmount(HeroTicket_Silver, tickets);
    OpenTab(ShopPage::Hero);
    expectDraw(tickets ? 10 : 1);
    EXPECT_EQ(silverBell.Owner().Find("go_Noti")->IsActive(), tickets > 0);
  }
  UserShopData& shop = UserDataManager::UserShopData;
  silverBell.Owner().Find<Button>("go_Price")->Click();
  // The text shows how many draws are left until the guarantee: the limit from the table minus the
  // draws counted so far, including those just made.
  const TablePitySystem& pity = *Table_Shop::Instance()->GetTablePitySystem(Hero_Silver);
  EXPECT_EQ(silverBell.Owner().Find<Label>("txt_PitySystem")->text,
            FormatText(Translate("Desc_PitySystem_Hero"), pity.PityCount - shop.GetGotchaCount(Hero_Silver),
                       Table_Language::Instance()->GetTierLanguage(pity.PityTier, true)));
  UIPopup_HeroRecruitResult::CloseIfOpen();
  ClosePopup("UIPopup_PackageRecommend");  // offers that the recruitment may have opened
  world.PlayFor(0.3);
  // Amounts above 99 are shortened, but the price after the slash isn't.
  SetAmount(HeroTicket_Silver, 150);
  EXPECT_EQ(silverBell.Owner().Find<Label>("txt_Currency")->text, "99+/10");

  // A tap on a currency counter opens the section of the shop that sells the currency.
  Input::Get().Tap(world, "goldCount");
  world.PlayFor(1);
  EXPECT_EQ(UIOutGame_MenuPage_Shop::Instance()->PageController().CurrentPage, int(ShopPage::Asset));
  const auto& page = *UIOutGame_MenuPage_Shop::Instance()->PageController().GetPage<UIOutGame_Shop_Page>(2);
  // A scroll position of 1 is the top of the page and 0 its end. The tap has scrolled down to the
  // section, and opening another tab takes the page back to the top.
  EXPECT_LT(page.Owner().Get<Scroll>()->Position().y, 0.9f);
  OpenTab(ShopPage::Package);
  EXPECT_EQ(page.Owner().Get<Scroll>()->Position().y, 1);

  // The menu must not cover the last offer of a tab.
  const float menu = Box::Find(*world.Root().Find("Menu"))->CanvasArea().max.y;
  // Each tab is scrolled to its end. There the lower edge of the last offer must be above the
  // upper edge of the menu.
  for (const ShopPage tab : {ShopPage::Package, ShopPage::Hero, ShopPage::Asset}) {
    OpenTab(tab);
    const Object& shown =
        UIOutGame_MenuPage_Shop::Instance()->PageController().GetPage<UIOutGame_Shop_Page>(int(tab))->Owner();
    shown.Get<Scroll>()->SetPosition({0, 0});
    world.PlayFor(0.1);
    EXPECT_GT(Box::Find(*shown.Find("Content")->Children().back())->CanvasArea().min.y, menu) << Name(tab);
  }
}

TEST_F(ShopPageTest, AnExpiredAuditionIsReplaced) {
  OpenTab(ShopPage::Hero);
  UserShopData& shop = UserDataManager::UserShopData;
  EXPECT_TRUE(shop.IsSpecialRecruitState);
  shop.SetSpecialRecruitState(false);  // the time of the three heroes is over
  EXPECT_FALSE(shop.IsSpecialRecruitState);
  // While the tab with the audition is open, the page itself notices that the time is over and
  // draws three new heroes.
  world.PlayFor(0.7);
  EXPECT_TRUE(shop.IsSpecialRecruitState);

  OpenTab(ShopPage::Package);  // not replaced while the audition isn't visible
  shop.SetSpecialRecruitState(false);
  // This is much longer than the wait above, so a replacement on the hidden tab would have
  // happened by now.
  world.PlayFor(2);
  EXPECT_FALSE(shop.IsSpecialRecruitState);
  // The amount of gems is set to compare it at the end: replacing an expired audition must not
  // cost anything.
  SetAmount(Gem, 600);
  // The end lies in the future again, as after a change of the device's clock.
  UserDataManager::SetSpecialRecruitTime(TimeManager::GetCurrentTime(true) + 100);
  // Opening the tab replaces the audition because its state says that it is over, although the
  // stored time says that it isn't.
  OpenTab(ShopPage::Hero);
  EXPECT_TRUE(shop.IsSpecialRecruitState);
  EXPECT_EQ(ResourceData().GetRealCurrency(Gem), 600);
}

TEST_F(ShopPageTest, EachNewHeroIsIntroducedOnce) {
  using Result = UIPopup_HeroRecruitResult;
  using enum CharacterType;
  // Opens the result of a draw of four heroes, of whom Pirate and Archer are new. The three
  // tickets are there for another draw later in the test.
  const auto openResult = [&] {
    SetAmount(HeroTicket_Gold, 3);
    Result::CloseIfOpen();
    Result::Open(HeroTicket_Gold, Hero_Gold, std::vector{Knight, Pirate, Rose, Archer}, std::vector{Pirate, Archer},
                 std::vector<int>());
  };
  std::vector<std::string> introducedTiers;
  // Closes at most one popup and notes its tier. It does nothing if none is open, so it can be
  // called more often than there are new heroes.
  const auto closeNewHeroPopup = [&] {
    for (const char* tier : {"Normal", "Epic"})
      if (IsPopupOpen("UIPopup_NewHeroInfo_" + std::string(tier))) {
        introducedTiers.push_back(tier);
        ClosePopup("UIPopup_NewHeroInfo_" + std::string(tier));
        return;
      }
  };
  openResult();
  world.PlayFor(0.35);  // before the first card appears
  // Closing the first popup must open the next one at once. The third call finds nothing. The
  // tiers follow the order of the new heroes: Pirate is epic and Archer is normal.
  for (int i = 0; i < 3; ++i) closeNewHeroPopup();
  EXPECT_THAT(introducedTiers, ElementsAre("Epic", "Normal"));
  world.PlayFor(3.4);
  EXPECT_TRUE(Result::Instance()->Owner().Find("OK")->IsShown());
  // When the cards of the two heroes appeared, their popups must not have opened again.
  closeNewHeroPopup();
  EXPECT_EQ(introducedTiers.size(), 2);

  // Skipping still opens the popups of the new heroes, and then shows all cards.
  openResult();
  world.PlayFor(0.2);
  Input::Get().Tap(world, "Skip");
  world.PlayFor(0.1);
  // The button stays hidden until the popups of the new heroes are closed.
  EXPECT_FALSE(Result::Instance()->Owner().Find("OK")->IsShown());
  for (int i = 0; i < 3; ++i) closeNewHeroPopup();
  // The second opening has added two more tiers to the first two.
  EXPECT_EQ(introducedTiers.size(), 4);
  EXPECT_TRUE(Result::Instance()->Owner().Find("OK")->IsShown());

  // The player can recruit again in the same popup.
  Object& recruitAgainButton = *Result::Instance()->Owner().Find("m_slotItem_Gold");
  UserDataManager::UserShopData.ResetDailyShopInfo();  // as at midnight, when the offers of the shop change
  EXPECT_TRUE(recruitAgainButton.IsShown());
  // Only the bell that was used for this draw is offered again.
  EXPECT_FALSE(Result::Instance()->Owner().Find("m_slotItem_Silver")->IsShown());
  recruitAgainButton.Find<Button>("go_Price")->Click();
  world.PlayFor(0.1);
  // One of the three tickets has paid for the new draw, and the popup is still open.
  EXPECT_EQ(ResourceData().GetRealCurrency(HeroTicket_Gold), 2);
  EXPECT_TRUE(Result::GetActive());
}

TEST_F(ShopPageTest, TheBackKeyFirstShowsAllCards) {
  using Result = UIPopup_HeroRecruitResult;
  const auto pressBack = [this] {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world.PlayFor(0.1);
  };
  // None of the ten heroes is passed as new, so no other popup opens that would receive the key
  // instead.
  Result::Open(HeroTicket_Gold, Hero_Gold, std::vector(10, CharacterType::Knight), std::vector<CharacterType>(),
               std::vector<int>());
  world.PlayFor(0.3);
  pressBack();
  pressBack();  // players often press the key twice
  ASSERT_TRUE(Result::GetActive());
  world.PlayFor(0.3);
  // Each card is scaled through its parent. Nearly full size means that the card has appeared.
  for (const auto* card : Result::Instance()->Owner().GetAllInTree<UIItem_Slot_Hero_Currency>())
    EXPECT_GT(card->Owner().Parent()->Scale().x, 0.9f);
  pressBack();
  EXPECT_FALSE(Result::GetActive());
}

TEST_F(ShopPageTest, ButtonsForNewOffersAreDisabledWhenUsedUp) {
  // There is plenty of crystal, so a button can only be disabled because its clicks for the day
  // are used up.
  SetAmount(Crystal, 1000);
  const GameConfigManager& config = *GameConfigManager::Instance();
  const std::pair<Button*, int> buttons[] = {
      {world.Root().Find<Button>("ByAdvert"), config.DailyShopResetCount_Ads},
      {world.Root().Find<Button>("ByMoney"), config.DailyShopResetCount_Currency}};
  // The loop makes one click more than allowed. With a limit of 3, the button is enabled before
  // the clicks 0, 1 and 2 and disabled before click 3, which must do no harm. The 2 seconds after
  // each click are enough for an advert.
  for (const auto& [button, maxClicks] : buttons)
    for (int clicks = 0; clicks <= maxClicks; ++clicks) {
      EXPECT_EQ(button->IsEnabled(), clicks < maxClicks);
      button->Click();
      world.PlayFor(2);
    }
  skippedTime = TimeManager::Day;
  world.PlayFor(2);
  for (const auto& [button, maxClicks] : buttons) EXPECT_TRUE(button->IsEnabled());
}

TEST_F(ShopPageTest, FingersOnButtonsAtMidnightDontPayForNewOffers) {
  SetAmount(Crystal, 1000);
  SetAmount(Gem, 1000);
  // One button pays for new offers and the other buys one of the present offers. Both would cost
  // something if the release counted as a click.
  const Button* buttons[] = {world.Root().Find<Button>("ByMoney"), world.Root().Find<Button>("Offer6/buy/go_Price")};
  // Each button has its own finger, so both can be held at the same time.
  const auto touch = [&](PointerPhase phase) {
    for (int finger = 0; finger < 2; ++finger) {
      const auto& box = buttons[finger]->GetBox();
      Input::Get().Post(PointerEvent{phase, box.ToScreen(box.Area().Center()), finger});
    }
    world.PlayFor(0.1);
  };
  world.PlayFor(0.5);
  touch(PointerPhase::Down);
  // Without this check, the test would also pass if the touches had missed the buttons.
  for (const Button* button : buttons) EXPECT_TRUE(button->IsPressed());
  // Midnight comes while the fingers are still down, and the offers change under them.
  skippedTime = TimeManager::Day;
  world.PlayFor(2);
  // The release belongs to a press on the old offers, so neither currency may change.
  touch(PointerPhase::Up);
  EXPECT_EQ(ResourceData().GetRealCurrency(Crystal), 1000);
  EXPECT_EQ(ResourceData().GetRealCurrency(Gem), 1000);
}

TEST_F(ShopPageTest, ATapOnAnOfferThatHasJustEndedDoesntBuyTheNextOne) {
  SetAmount(Crystal, 1000);
  // The sum grows with each offer, so the first one ends after 100 seconds and the second one
  // after 200.
  int secondsLeft = 0;
  for (const char* offerID : {"zimo_aos_shop_growth_12001", "zimo_aos_shop_growth_12002"}) {
    UserDataManager::SetShopRefillTime(offerID, TimeManager::GetCurrentTime(true) + (secondsLeft += 100));
    UserDataManager::UserShopData.RefillPackageCount(offerID);
  }
  const Object& endingOffer = Find<UIItem_Shop_Package>("zimo_aos_shop_growth_12001").Owner();
  const auto& button = endingOffer.Find<Button>("go_Price")->GetBox();
  // The place is worked out once, while the first offer is still there. Later taps go to the same
  // pixel, where the next offer is by then.
  const Vec2 pixel = button.ToScreen(button.Area().Center());
  skippedTime = 98;
  // The clock is 2 seconds before the end. Small frames stop the loop as soon as the offer is
  // hidden, so the tap comes at the worst moment. The limit of 300 frames, or 6 seconds, keeps the
  // test from running forever.
  for (int i = 0; i < 300 && endingOffer.IsShown(); ++i) world.PlayFrame(0.02);
  EXPECT_FALSE(endingOffer.IsShown());
  // The first tap comes too early and must not buy anything. After 0.6 seconds the same tap is
  // meant for the new offer and buys it.
  for (const int expectedPurchases : {0, 1}) {
    Input::Get().Tap(pixel);
    world.PlayFor(0.6);
    EXPECT_EQ(ResourceData().GetRealCurrency(Crystal) < 1000, expectedPurchases == 1);
  }
}

TEST_F(ShopPageTest, NewHeroesHaveASign) {
  using enum CharacterType;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes = {};
  // Knight is the only hero that the player owns, so he is the only one of the three below who is
  // neither new nor a legend.
  heroes.AddHeroCard(Knight, 1);
  OpenTab(ShopPage::Hero);
  UserDataManager::UserShopData.HeroSpecialRecruitDataDictionary = {{1, {Knight, 4}}, {2, {Rose, 3}}, {3, {Pirate, 2}}};
  // The heroes were written straight into the data, so the tab is opened again to show them.
  OpenTab(ShopPage::Hero);
  const std::vector<UIAuditionHero*> performers = world.Root().Find("Audition")->GetAllInTree<UIAuditionHero>();
  const auto isNew = [](const UIPart& cell) { return cell.Owner().Find("go_LevelNew")->IsActive(); };
  EXPECT_FALSE(isNew(*performers[0]));
  EXPECT_FALSE(isNew(*performers[1]));  // a legend is shown as pieces, without the sign
  EXPECT_TRUE(isNew(*performers[2]));
  for (UIAuditionHero* performer : performers) {
    performer->Owner().Get<Button>()->Click();
    // A tap opens the page of the hero, except for the legend in the middle.
    EXPECT_EQ(IsPopupOpen("UIPopup_HeroInfo"), performer != performers[1]);
    ClosePopup("UIPopup_HeroInfo");
  }
  // Any cell for rewards will do here, even a hidden one, because the test tells it what to show.
  UIItem_Shop_Reward& reward =
      *world.Root().Find("Offers")->Parent()->GetAllInTree<UIItem_Shop_Reward>(includeHidden)[0];
  reward.Show(Hero, {int(Pirate)});
  EXPECT_TRUE(isNew(reward));
  // The first card of a hero must remove his sign from cells that are already shown, without
  // another call to Show.
  heroes.AddHeroCard(Pirate, 1);
  EXPECT_FALSE(isNew(reward));
  EXPECT_FALSE(isNew(*performers[2]));
}

TEST_F(ShopPageTest, ASmallShopClosesAfterThePurchaseOfAPackage) {
  SetAmount(Gem, 600);
  UserDataManager::UserShopData.RefillPackageCount("zimo_aos_shop_package_recruit_01");
  UIPopup_PurchaseSmallShop_Bell::Open();
  // The buttons of the popup may need a moment before they accept a click.
  world.PlayFor(0.6);
  Buy(*UIPopup_PurchaseSmallShop_Bell::Instance()->Owner().GetAllInTree<UIItem_Shop_Package>()[0]);
  // The small shop closes by itself, so only the popup with the rewards is left.
  EXPECT_FALSE(UIPopup_PurchaseSmallShop_Bell::GetActive());
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
}

TEST_F(ShopPageTest, TheAuditionDrawsTwoHeroes) {
  using Popup = UIPopup_HeroRecruit_Special;
  SetAmount(HeroTicket_Crystal, 10);
  OpenTab(ShopPage::Hero);
  UserShopData& shop = UserDataManager::UserShopData;
  using enum CharacterType;
  // The player already owns these two, so no popup of a new hero interrupts the draws.
  for (const CharacterType hero : {Knight, Pirate}) UserDataManager::UserHeroData.AddHeroCard(hero, 1);
  shop.HeroSpecialRecruitDataDictionary = {{1, {Knight, 4}}, {2, {Rose, 3}}, {3, {Pirate, 2}}};
  // Writing to the data doesn't tell the widgets, so the test sends the signal itself.
  PlayerDataChanged(PlayerTopic::SpecialRecruit).Emit();
  // A legend is shown as pieces, so the tap explains the currency.
  world.Root().GetAllInTree<UIAuditionHero>()[1]->Owner().Get<Button>()->Click();
  EXPECT_TRUE(IsPopupOpen("UIPopup_CurrencyBubbleDesc"));
  ClosePopup("UIPopup_CurrencyBubbleDesc");
  Input::Get().Tap(world, "go_RecruitButton");
  world.PlayFor(0.5);
  ASSERT_TRUE(Popup::GetActive());
  Object& popup = Popup::Instance()->Owner();
  popup.Find<Button>("Multiply3/go_DisableMultiply")->Click();
  world.PlayFor(0.3);
  // The first hero is offered with 4 cards, and 4 times 3 is 12.
  EXPECT_EQ(popup.Find<Label>("txt_Counts")->text, "x12");

  popup.Find<Button>("go_ButtonRecruit")->Click();
  // A threefold draw costs three of the ten tickets, but it counts as one draw.
  EXPECT_EQ(ResourceData().GetRealCurrency(HeroTicket_Crystal), 7);  // the price is paid before the animation begins
  EXPECT_EQ(GetUsedSpecialRecruitCount(), 1);
  world.PlayFor(1);
  Popup::Instance()->Close();  // does nothing during the animation
  // A second click during the animation must not pay for another draw.
  popup.Find<Button>("go_ButtonRecruit")->Click();
  EXPECT_EQ(GetUsedSpecialRecruitCount(), 1);
  popup.Find<Button>("go_Skip")->Click();
  world.PlayFor(1);
  EXPECT_TRUE(Popup::Instance()->NamePlate().IsShown());
  // This tap leaves the result and brings back the three heroes. The button now offers one more
  // draw.
  popup.Find<Button>("go_BlockTouch")->Click();
  world.PlayFor(0.1);
  EXPECT_EQ(popup.Find<Label>("txt_Recruit")->translationKey, "Button_OneMore");

  // After two heroes were drawn, the three heroes can be changed for free.
  popup.Find<Button>("go_ButtonRecruit")->Click();
  world.PlayFor(10);  // the animation also ends without a tap
  popup.Find<Button>("go_BlockTouch")->Click();
  world.PlayFor(0.1);
  EXPECT_FALSE(Popup::Instance()->ButtonRecruit().IsShown());
  popup.Find<Button>("Odds")->Click();
  EXPECT_TRUE(UIPopup_HeroRecruit_GotchaTable::GetActive());
  UIPopup_HeroRecruit_GotchaTable::CloseIfOpen();
  const BigInteger gems = ResourceData().GetRealCurrency(Gem);
  // The button for new heroes starts another audition: its count of draws is 0 again, and the gems
  // are the same as before.
  popup.Find<Button>("go_ButtonRetry")->Click();
  world.PlayFor(2);
  EXPECT_EQ(GetUsedSpecialRecruitCount(), 0);
  EXPECT_EQ(ResourceData().GetRealCurrency(Gem), gems);
  Popup::Instance()->Close();
  EXPECT_FALSE(Popup::GetActive());

  // The popup may be destroyed while the popup of a new hero is open.
  SetAmount(HeroTicket_Crystal, 1);
  // Monk is the only hero here, so he is sure to be drawn. The player doesn't have him yet, so his
  // popup opens.
  shop.HeroSpecialRecruitDataDictionary = {{1, {Monk, 1}}};
  Popup::Open();
  Object& lastPopup = Popup::Instance()->Owner();
  lastPopup.Find<Button>("go_ButtonRecruit")->Click();
  lastPopup.Find<Button>("go_Skip")->Click();
  world.PlayFor(1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_NewHeroInfo_Epic"));
  lastPopup.Destroy();
  // Playing on lets the rest of the draw run after its popup is gone. It must not use the
  // destroyed widgets.
  world.PlayFor(0.1);
}

TEST_F(ShopPageTest, AuditionsShowThePlayersProgressWithTheirHeroes) {
  using enum CharacterType;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes = {};
  // Knight has level 24, two stars and 5 cards. Archer has level 60, three stars and no cards.
  // Monk isn't owned.
  heroes.HeroCardLevelDictionary = {{Knight, 24}, {Archer, 60}};
  heroes.HeroCardAwakeDictionary = {{Knight, 2}, {Archer, 3}};
  heroes.HeroCardCountDictionary = {{Knight, 5}};
  UserDataManager::UserShopData.RerollSpecialRecruit();
  UserDataManager::UserShopData.HeroSpecialRecruitDataDictionary = {{1, {Knight, 1}}, {2, {Archer, 1}}, {3, {Monk, 1}}};
  UIPopup_HeroRecruit_Special::Open();
  Object& popup = UIPopup_HeroRecruit_Special::Instance()->Owner();
  // Reads the visible progress of the heroes as one text each. Monk has no progress to show, so
  // there are two texts for three heroes.
  const auto getShownProgress = [&] {
    std::vector<std::string> texts;
    for (const UIHeroProgress* progress : popup.GetAllInTree<UIHeroProgress>())
      texts.push_back(FormatText("{0}, {1} stars, {2:F2}", progress->Owner().Find<Label>("txt_Level")->text,
                                 progress->Owner().Find<Label>("txt_Stars")->text,
                                 progress->Owner().Find<Image>("img_Progress")->fillRatio));
    return texts;
  };
  const int neededCards = Table_Character::Instance()->GetAwakeNeedCardCount(Tier::Normal, 2);
  const auto makeText = [](int level, int stars, float progress) {
    return FormatText("{0} {1}, {2} stars, {3:F2}", Translate("Label_Level"), level, stars, progress);
  };
  // The bar is filled by the cards that the player has, divided by the cards that the next star
  // needs.
  const float knightProgress = 5.f / float(neededCards);
  EXPECT_THAT(getShownProgress(), ElementsAre(makeText(24, 2, knightProgress), makeText(60, 3, 0)));
  // The level rises from 24 to 25, and the open popup must follow. The bar stays the same because
  // a level uses no cards.
  heroes.UpgradeLevelHeroCard(Knight);  // as on the hero's page, which a tap on him opens
  world.PlayFor(0.1);
  const std::string knightText = makeText(25, 2, knightProgress);
  EXPECT_THAT(getShownProgress(), ElementsAre(knightText, makeText(60, 3, 0)));

  // The progress of the drawn hero changes only after the animation, because it would reveal the result.
  SetAmount(HeroTicket_Crystal, 1);
  // With Knight as the only hero, the test knows the result of the draw.
  UserDataManager::UserShopData.HeroSpecialRecruitDataDictionary = {{1, {Knight, 1}}};
  popup.Find<Button>("go_ButtonRecruit")->Click();
  // The card is in the data at once, 5 and 1 make 6, while the popup still shows the progress with
  // 5.
  EXPECT_EQ(heroes.GetHeroCardCount(Knight), 6);
  world.PlayFor(1);
  EXPECT_THAT(getShownProgress(), testing::Contains(knightText));
  popup.Find<Button>("go_Skip")->Click();
  world.PlayFor(1);
  popup.Find<Button>("go_BlockTouch")->Click();
  world.PlayFor(0.1);
  EXPECT_THAT(getShownProgress(), Not(testing::Contains(knightText)));
}

TEST_F(ShopPageTest, CardsOfFullyAwakenedHeroesAreOfferedAsSoulStones) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  UserShopData& shop = UserDataManager::UserShopData;
  // Returns the names shown on the daily offers that are hero cards in the table. The table must
  // decide this, because the shown name changes to a soul stone while the row stays the same.
  const auto getHeroOfferNames = [&] {
    std::vector<std::string> names;
    for (const UIItem_Shop_SlotItem_DailyShop* cell : world.Root().GetAllInTree<UIItem_Shop_SlotItem_DailyShop>())
      if (Function::IsHeroCard(
              Table_Shop::Instance()
                  ->GetTableDailyShopData(cell->ShopItemNo, shop.GetDailyShopInfo(cell->ShopItemNo)->ItemNo)
                  ->RewardType))
        names.push_back(cell->Owner().Find<Label>("txt_Name")->text);
    return names;
  };
  std::vector<std::string> soulStoneNames;
  for (const CurrencyType soulStone :
       {HeroSoulStone_Normal, HeroSoulStone_Rare, HeroSoulStone_Epic, HeroSoulStone_Legend})
    soulStoneNames.push_back(Translate("CurrencyName_" + Name(soulStone)));
  const auto isSoulStone = testing::AnyOfArray(soulStoneNames);
  OpenTab(ShopPage::Package);
  // A check of each name would also pass for an empty list, so there must be at least one.
  ASSERT_FALSE(getHeroOfferNames().empty());
  EXPECT_THAT(getHeroOfferNames(), testing::Each(Not(isSoulStone)));
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList()) {
    heroes.AddHero(hero, 1);
    // The stars are written straight into the data, so the signal after the loop is needed to
    // update the offers.
    heroes.HeroCardAwakeDictionary[hero] = 4;
  }
  PlayerDataChanged(PlayerTopic::Heroes).Emit();
  EXPECT_THAT(getHeroOfferNames(), testing::Each(isSoulStone));

  SetAmount(HeroTicket_Crystal, 1);
  shop.RerollSpecialRecruit();
  // Pirate is the only hero, so the soul stone must be the one of his tier, epic.
  shop.HeroSpecialRecruitDataDictionary = {{1, {CharacterType::Pirate, 2}}};
  UIPopup_HeroRecruit_Special::Open();
  Object& audition = UIPopup_HeroRecruit_Special::Instance()->Owner();
  EXPECT_EQ(audition.Find<Image>("Piece")->picture, "icon/HeroSoulStone_Epic");
  // The soul stone takes the place of the figure, both before the draw and in the name of the
  // result.
  EXPECT_TRUE(audition.Find("Piece")->IsShown());
  EXPECT_FALSE(audition.Find("Figure")->IsShown());
  audition.Find<Button>("go_ButtonRecruit")->Click();
  audition.Find<Button>("go_Skip")->Click();
  world.PlayFor(0.1);
  EXPECT_THAT(audition.Find<Label>("txt_CharacterName")->text, isSoulStone);
}

// Cards of legends are enlarged at first, and stay on the screen meanwhile. A tap ends that for all of them.
TEST_F(ShopPageTest, EnlargedCardsOfLegendsStayOnTheScreen) {
  using enum CharacterType;
  // Legends are the first and the last of the ten cards, among others, as enlarged cards at the
  // edges could leave the screen.
  const std::vector<CharacterType> heroes{Rose, Knight, Knight, Hades, Knight, Knight, Rose, Knight, Knight, Hades};
  UIPopup_HeroRecruitResult::Open(HeroTicket_Gold, Hero_Gold, heroes, std::vector<CharacterType>(), std::vector<int>());
  Object& popup = UIPopup_HeroRecruitResult::Instance()->Owner();
  const Rect screen = Box::Find(popup)->CanvasArea();
  // Returns the width of the widest card. Each call also checks that no card goes beyond the left
  // or right edge, so calling it in every frame watches the whole animation.
  const auto getMaxCardWidth = [&] {
    float maxWidth = 0;
    for (const UIItem_Slot_Hero_Currency* card : popup.GetAllInTree<UIItem_Slot_Hero_Currency>()) {
      const Rect area = Box::Find(card->Owner())->CanvasArea();
      EXPECT_GE(area.min.x, screen.min.x);
      EXPECT_LE(area.max.x, screen.max.x);
      maxWidth = std::max(maxWidth, area.Size().x);
    }
    return maxWidth;
  };
  float maxWidth = 0;
  for (int frame = 0; frame < 30; ++frame, world.PlayFrame(1 / 60.0)) maxWidth = std::max(maxWidth, getMaxCardWidth());
  // This proves that cards really were enlarged. Otherwise, the checks of the edges would say
  // little.
  EXPECT_GT(maxWidth, 600);
  world.PlayFor(0.5);
  popup.Find<Button>("Skip")->Click();
  world.PlayFor(0.12);
  // The tap must shrink all cards, not only the one that is large at the moment.
  EXPECT_LT(getMaxCardWidth(), 300);
}

TEST_F(ShopPageTest, EachDrawnHeroHasACard) {
  // The counts go beyond the usual draws of one and ten, and include rows that are only partly
  // filled.
  for (int count = 1; count <= 21; ++count) {
    UIPopup_HeroRecruitResult::Open(HeroTicket_Gold, Hero_Gold, std::vector(size_t(count), CharacterType::Knight),
                                    std::vector<CharacterType>(), std::vector<int>());
    const Object& cards = *UIPopup_HeroRecruitResult::Instance()->Owner().Find("m_content");
    // Hidden cards count too, because right after the opening they haven't appeared yet.
    EXPECT_EQ(cards.GetAllInTree<UIItem_Slot_Hero_Currency>(includeHidden).size(), size_t(count));
    UIPopup_HeroRecruitResult::CloseIfOpen();
  }
}

// The picture and the amount of a product follow the table. For a hero, the value in the table is his ID, not an
// amount.
TEST_F(ShopPageTest, ProductsShowTheirRewards) {
  // The values of the hero and the relic are IDs and only that of the ticket is an amount, but all
  // three must be shown as "x1".
  for (const auto& [rewardType, value, picture] :
       {std::tuple{Hero_Card_Epic, 12001, SpriteManager::GetCharacterSprite(CharacterType(12001), int(HeroCrop::Head))},
        {Relic, 1210002, SpriteManager::GetRelicSprite("Relic_210002")},
        {RelicTicket_Gold, 1, SpriteManager::GetSprite(RelicTicket_Gold)}}) {
    for (TableShopPriceData& row : Table_Shop::Instance()->ShopPriceData)
      if (row.ShopID == "Item_Heal_01") row.RewardType = rewardType, row.Reward = value;
    auto& cell = Find<UIItem_Shop_SlotItem>("Item_Heal_01");
    // A change of the table sends no signal, so the cell is refreshed by hand.
    cell.Refresh();
    EXPECT_EQ(cell.Owner().Find<Label>("txt_Reward")->text, "x1");
    EXPECT_EQ(cell.Owner().Find<Image>("img_Reward")->picture, picture);
  }
}

// A bell offers the largest draw that the player can pay at the present prices. It has no badge if he can't pay any.
TEST_F(ShopPageTest, BellsOfferTheLargestDrawThatCanBePaid) {
  OpenTab(ShopPage::Hero);
  // Doubling the prices makes one hero cost 2 tickets and ten heroes 20. A bell that simply
  // compared the tickets with 10 would fail with 15 of them.
  for (TableShopPriceData& row : Table_Shop::Instance()->ShopPriceData)
    if (row.PriceType == HeroTicket_Silver) row.Price *= 2;
  const Object& silverBell = *world.Root().Find("Silver");
  // One ticket pays for nothing. With 2 or 15 tickets one hero is drawn, which leaves 0 or 13, and
  // with 20 or 25 ten are drawn, which leaves 0 or 5.
  for (const auto& [ownedTickets, remainingTickets] : {std::pair{1, 1}, {2, 0}, {15, 13}, {20, 0}, {25, 5}}) {
    SetAmount(HeroTicket_Silver, ownedTickets);
    world.PlayFor(0.1);
    EXPECT_EQ(silverBell.Find("go_Noti")->IsActive(), ownedTickets > 1) << ownedTickets;
    silverBell.Find<Button>("buy/go_Price")->Click();
    world.PlayFor(0.1);
    EXPECT_EQ(ResourceData().GetRealCurrency(HeroTicket_Silver), remainingTickets) << ownedTickets;
    // There may be no result if the player couldn't pay. If there is one, it offers another draw
    // only if the tickets that are left can pay for it.
    if (const auto* result = UIPopup_HeroRecruitResult::Instance()) {
      EXPECT_EQ(result->Owner().Find("m_slotItem_Silver")->IsActive(), remainingTickets > 1) << ownedTickets;
    }
    // A click leads to different popups depending on the tickets, so both are closed before the
    // next round.
    UIPopup_HeroRecruitResult::CloseIfOpen();
    UIPopup_PurchaseSmallShop_Bell::CloseIfOpen();
    world.PlayFor(0.1);
  }
}

TEST_F(ShopPageTest, TheChancesOfEachRecruitAddUpTo100Percent) {
  for (const CurrencyType recruit : {Hero_Silver, Hero_Gold, Hero_Special, Relic_Silver, Relic_Gold}) {
    float sum = 0;
    for (const std::vector<GotchaTableData>& tier : GetDropsByTier(recruit))
      for (const GotchaTableData& row : tier) sum += row.ratio;
    // The chances are in percent. They are rounded numbers, so their sum may differ a little from
    // 100.
    EXPECT_NEAR(sum, 100, 0.01) << Name(recruit);
  }
  // The chance of a legend may be 0 for silver bells, but its row must exist.
  for (const CurrencyType recruit : {Hero_Silver, Hero_Gold, Hero_Special}) {
    // The lists are ordered by tier, and the fourth one, with index 3, is for legends.
    const std::vector<GotchaTableData> legends = GetDropsByTier(recruit)[3];
    ASSERT_EQ(legends.size(), 1) << Name(recruit);
    EXPECT_EQ(legends[0].currency, HeroPiece_Legend);
  }
  // Gold is a currency and not a recruit, so it has no rows in any tier.
  EXPECT_THAT(GetDropsByTier(Gold), testing::Each(IsEmpty()));
  UIPopup_HeroRecruit_GotchaTable::Open("", Hero_Gold);
  world.PlayFor(0.1);
  const auto& table = UIPopup_HeroRecruit_GotchaTable::Instance()->Owner();
  // The first chance in the popup belongs to the first row of the lowest tier, and is shown with
  // two decimals.
  EXPECT_EQ(table.Find<Label>("txt_Ratio")->text, FormatText("{0:F2}%", GetDropsByTier(Hero_Gold)[0][0].ratio));
}
}  // namespace
