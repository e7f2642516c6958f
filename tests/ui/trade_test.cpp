// The Miracle Box, the crystal jar and the news of converted cards: what is paid is the player's at once, whatever the
// show does, and nothing is paid twice or in vain.
#include <gmock/gmock.h>

#include "engine/view/widgets/input.h"
#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/shop_data.h"
#include "shop/packages.h"
#include "tables/character.h"
#include "tables/shop.h"
#include "tables/table_data_manager.h"
#include "ui/frame/popup_manager.h"
#include "ui/screens/heroes/new_hero.h"
#include "ui/screens/rewards/announce.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/shop/crystal_jar.h"
#include "ui/screens/shop/exchange_select.h"
#include "ui/screens/shop/exchange_shop.h"
#include "ui/screens/shop/package_recommend.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum CurrencyType;

namespace {
// Each test gets a fresh game with the tables loaded and a UI. Tests set up amounts and heroes in
// UserDataManager, open a popup, drive it with Tap or Click, and let time pass with Step. Most
// checks on amounts come right after the click, before the show has run, since a purchase has to
// be booked by then.
class Trade : public testing::Test {
 protected:
  Trade() {
    // Puts back the hooks copied before game was built, so that nothing its construction did to
    // them remains. The one replaced next has to come after this, or it would be overwritten.
    Hooks::Get() = screens;
    Hooks::Get().CheckPackage_HeroGrowth_NewHero = [this](CharacterType hero) { offered.push_back(hero); };
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    // Has to follow Load, which would otherwise bring its own rows. The amounts expected below
    // come from these three: 300 Gem for a surprise, 12 epic soul stones for a choice of two
    // rewards, and 10 normal stones for 3 rare ones. Whoever changes a number here must change the
    // tests too.
    game.Fill<Table_Shop>(R"({"ExchangeShopData": [
        {"Page": 1, "No": 1, "PriceType": "Gem", "PriceValue": 300,
         "RewardType01": "Hero_Card_Epic", "RewardValue01": 1},
        {"Page": 2, "No": 2, "PriceType": "HeroSoulStone_Epic", "PriceValue": 12,
         "RewardType01": "HeroPiece_Legend", "RewardValue01": 1, "RewardType02": "Hero_Card_Epic", "RewardValue02": 2},
        {"Page": 3, "No": 1, "PriceType": "HeroSoulStone_Normal", "PriceValue": 10,
         "RewardType01": "HeroSoulStone_Rare", "RewardValue01": 3}]})");
    game.world->Root().Add<InAppManager>();
    game.world->Root().AddChild("UI").Add<UIManager>();
    UserDataManager::SetLevel(6);
  }
  // Adds a check to the end of each test: whatever the game reported meanwhile makes it fail, even
  // if all amounts were right.
  ~Trade() { EXPECT_THAT(game.reports, IsEmpty()); }

  // Advances the world in ticks of 0.1 seconds, as one long tick would skip what happens in
  // between. Rounding can add a tick: Step(1) makes eleven, because ten times 0.1 adds up to
  // slightly less than 1.
  void Step(double seconds = 0.1) {
    for (double time = 0; time < seconds; time += 0.1) game.world->Step(0.1);
  }
  // Goes through the input like a finger, and then lets one tick pass. Use this where it matters
  // whether the widget can be hit at all.
  void Tap(std::string_view widget) {
    EXPECT_TRUE(Input::Get().Tap(*game.world, widget)) << widget;
    Step();
  }
  // Calls the handler directly, with the first button of the popup as the sender. It doesn't ask
  // whether a button is shown, so it can also send clicks that come at a bad time. The popup must
  // exist.
  template <class Popup>
  static void Click(std::string_view click, int argument = 0) {
    Popup::Instance()->OnClick(click, argument, *Popup::Instance()->Owner().template All<Button>(true).front());
  }
  template <class Popup>
  static bool IsShown(std::string_view widget) {
    return Popup::Instance()->Owner().Find(widget)->IsShown();
  }
  static int Amount(CurrencyType type) { return UserDataManager::UserResourceData.GetRealCurrency(type).ToInt(); }
  // Sets the amount instead of adding to it, whatever the player had before.
  static void SetAmount(CurrencyType type, int amount) {
    UserDataManager::UserResourceData.ResetCurrency(type);
    UserDataManager::UserResourceData.AddCurrency(type, amount);
  }
  // Brings all heroes of a tier to the same awakening. With level 4, the tests expect that no hero
  // of this tier needs cards any more.
  static void Awaken(Tier tier, int level) {
    for (const CharacterType hero : Table_Character::Instance()->GetCharacterList(tier)) {
      heroes().AddHero(hero, 1);
      heroes().HeroCardAwakeDictionary[hero] = level;
    }
  }
  static UserHeroData& heroes() { return UserDataManager::UserHeroData; }
  // The reveal has one popup per tier. Closing all four by name spares the tests from knowing
  // which one is open.
  void CloseReveal() {
    for (const char* tier : {"Normal", "Rare", "Epic", "Legend"})
      ClosePopup(std::string("UIPopup_NewHeroInfo_") + tier);
  }

  // Must be declared before game: members are built in this order, so the copy is taken before the
  // game exists.
  const Hooks screens = Hooks::Get();
  Game game;
  // The heroes for whom help was offered, in this order. The hook set in the constructor fills it
  // instead of opening a package.
  std::vector<CharacterType> offered;
};

TEST_F(Trade, ASurpriseIsPaidOnceAndOfferedHelp) {
  SetAmount(Gem, 400);
  const size_t before = heroes().HeroCardLevelDictionary.size();
  UIPopup_ExchangeShop::Open();
  Step(0.5);
  Tap("go_Button");
  EXPECT_EQ(Amount(Gem), 100);
  EXPECT_EQ(heroes().HeroCardLevelDictionary.size(), before + 1);
  // The box is still being shown, so none of these may do anything: no second payment, no other
  // page, and the shop stays open.
  for (const char* click : {"OnClick_Exchange", "SetPage", "Close"}) Click<UIPopup_ExchangeShop>(click, 1);
  EXPECT_EQ(Amount(Gem), 100);
  ASSERT_TRUE(UIPopup_ExchangeShop::GetActive());

  Step(4);  // the box is done, but the hero still introduces himself
  EXPECT_TRUE(IsPopupOpen("UIPopup_NewHeroInfo_Epic"));
  EXPECT_FALSE(IsShown<UIPopup_ExchangeShop>("go_Button"));
  CloseReveal();
  EXPECT_TRUE(IsShown<UIPopup_ExchangeShop>("go_Button"));
  EXPECT_THAT(offered, IsEmpty());
  Click<UIPopup_ExchangeShop>("Close");
  // The offer waits until the shop is closed, and comes once, for the hero who was just won.
  EXPECT_THAT(offered, ElementsAre(heroes().NewHeroCardList.back()));
}

TEST_F(Trade, ACardThatNobodyNeedsBecomesASoulStone) {
  Awaken(Tier::Epic, 4);
  SetAmount(Gem, 300);
  const Object& shop = UIPopup_ExchangeShop::Open()->Owner();
  // The row says before the purchase what it will bring: the stone's picture instead of a card,
  // and a text of its own.
  EXPECT_EQ(shop.All<UIExchangeRow>()[0]->Owner().Find("Rewards")->Find<Image>("img_Currency")->picture,
            "icon/HeroSoulStone_Epic");
  EXPECT_EQ(shop.Find<Label>("txt_Surprise")->key, "Desc_Exchange_01_Full");
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 1);
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 1);  // also if the game ends now
  Step(3);
  CloseReveal();
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
  UIPopup_RewardReceived::CloseIfOpen();
  // The notice only tells what was booked at the click. If closing it paid again, there would be
  // 2.
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 1);
}

TEST_F(Trade, PicksWhatIsStillOfUse) {
  Awaken(Tier::Epic, 4);
  UIPopup_ExchangeShop::Open()->SetPage(2);
  const Object& isFull = *UIPopup_ExchangeShop::Instance()->Owner().Find("Pick2")->Find("go_Full");
  EXPECT_TRUE(isFull.IsShown());  // nobody needs these cards
  const CharacterType wanted = Table_Character::Instance()->GetCharacterList(Tier::Epic)[2];
  // One awakening below the others, so he is the only epic hero who can still use cards.
  heroes().HeroCardAwakeDictionary[wanted] = 3;
  heroes().NewHeroCardList = {wanted};  // nobody has looked at him yet
  const int cards = heroes().GetHeroCardCount(wanted);
  SetAmount(HeroSoulStone_Epic, 40);
  // No tick has passed since the change, so the open popup must follow the data at once.
  EXPECT_FALSE(isFull.IsShown());
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 2);
  Step(0.5);
  List& choice = *UIPopup_ExchangeSelect::Instance()->Owner().Find<List>("infiniteScroll");
  ASSERT_EQ(choice.Count(), 2);  // the currency, and he
  Click<UIPopup_ExchangeSelect>("OnClick_Exchange");
  ASSERT_TRUE(UIPopup_ExchangeSelect::GetActive());  // nothing is chosen
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 40);

  // Row 0 is the currency and row 1 the hero. Two clicks on Next raise the count from 1 to 3,
  // which costs 36 of the 40 stones. A fourth would need 48, so Next disappears. What remains is 4
  // stones, and 3 times 2 cards have come.
  choice.RowOf(1)->Get<Button>()->Click();
  Click<UIPopup_ExchangeSelect>("OnClick_Next");
  Click<UIPopup_ExchangeSelect>("OnClick_Next");
  EXPECT_FALSE(IsShown<UIPopup_ExchangeSelect>("go_Next"));
  Click<UIPopup_ExchangeSelect>("OnClick_Exchange");
  EXPECT_FALSE(UIPopup_ExchangeSelect::GetActive());
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 4);
  EXPECT_EQ(heroes().GetHeroCardCount(wanted), cards + 6);
  Step(3);
  const Object& reveal = UIPopup_NewHeroInfo_Epic::Instance()->Owner();
  EXPECT_EQ(reveal.Find<Label>("txt_Cards")->text, "x6");
  // He is still in the list of new heroes, but the player owned him before this purchase, so the
  // reveal mustn't call him new.
  EXPECT_FALSE(reveal.Find("go_New")->IsActive());
  CloseReveal();

  // Who awakens on his own page meanwhile, and was chosen already, needs no more of them.
  SetAmount(HeroSoulStone_Epic, 40);
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 2);
  Step(0.5);
  List& again = *UIPopup_ExchangeSelect::Instance()->Owner().Find<List>("infiniteScroll");
  again.RowOf(1)->Get<Button>()->Click();
  EXPECT_TRUE(IsShown<UIPopup_ExchangeSelect>("go_Button_Active"));
  // Plenty of cards, so that the awakening can't fail for lack of them.
  heroes().HeroCardCountDictionary[wanted] = 1000;
  heroes().UpgradeAwakeHeroCard(wanted);
  UIPopup_RewardReceived::CloseIfOpen();
  // Only the currency is left. The choice has to go with the hero's row, or the button would still
  // offer to pay for cards that he can't use.
  EXPECT_EQ(again.Count(), 1);
  EXPECT_FALSE(IsShown<UIPopup_ExchangeSelect>("go_Button_Active"));
  UIPopup_ExchangeSelect::CloseIfOpen();
  Click<UIPopup_ExchangeShop>("Close");
  EXPECT_THAT(offered, IsEmpty());
}

TEST_F(Trade, TradesUpAsOftenAsOneCanPay) {
  // Enough for two trades at 10 each, so Next is used up after one click. With 39 a third becomes
  // possible, and Next must return without the page being opened again.
  SetAmount(HeroSoulStone_Normal, 29);
  UIPopup_ExchangeShop::Open()->SetPage(3);
  Click<UIPopup_ExchangeShop>("OnClick_Next");
  EXPECT_FALSE(IsShown<UIPopup_ExchangeShop>("go_Next"));
  SetAmount(HeroSoulStone_Normal, 39);  // more came meanwhile
  EXPECT_TRUE(IsShown<UIPopup_ExchangeShop>("go_Next"));
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 1);
  // Two trades: 39 - 20 = 19 stones are left, and 2 times 3 rare ones have come.
  EXPECT_EQ(Amount(HeroSoulStone_Normal), 19);
  EXPECT_EQ(Amount(HeroSoulStone_Rare), 6);
  EXPECT_EQ(UIPopup_ExchangeShop::Instance()->Owner().Find<Label>("txt_Results")->text, "×6");
  const Object& page = *UIPopup_ExchangeShop::Instance()->Owner().All<UIExchangeRow>().front()->Owner().Find("Rewards");
  EXPECT_EQ(page.Find<Label>("txt_Currency")->text, "6");  // of what is on its way, though two can't be paid any more
  Step(4);
  // The count was 2, but 19 stones pay for one trade only. It is lowered instead of refused: 19 -
  // 10 = 9, and 6 + 3 = 9.
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 1);  // two are too much now
  EXPECT_EQ(Amount(HeroSoulStone_Normal), 9);
  EXPECT_EQ(Amount(HeroSoulStone_Rare), 9);
  Step(4);
  // Now not even one trade can be paid, so nothing is taken and the player is told.
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 1);
  EXPECT_EQ(Amount(HeroSoulStone_Normal), 9);
  EXPECT_TRUE(IsPopupOpen("UIPopup_PurchaseFail"));
}

TEST_F(Trade, TheJarShowsHowFullItIs) {
  UserShopData& shop = UserDataManager::UserShopData;
  struct Case {
    int amount, taken, picture;
    float front, back;  // 0: it isn't shown
    const char* text;
  };
  // The first 40 fill half of the gauge and the next 60 the other half: 70 gives 0.5 + 30 / 60 *
  // 0.5 = 0.75, and 120 stays at 1. While the first step is full but not taken, the front gauge
  // stops at 0.5 and the back one shows the rest. Once it is taken, the front shows everything.
  for (const Case& c : std::initializer_list<Case>{{0, 0, 0, 0, 0, "Desc_CrystalJar_Collect"},
                                                   {20, 0, 1, 0.25f, 0, "Desc_CrystalJar_Collect"},
                                                   {40, 0, 2, 0.5f, 0.5f, "Desc_CrystalJar_Full"},
                                                   {70, 0, 2, 0.5f, 0.75f, "Desc_CrystalJar_Full"},
                                                   {70, 1, 2, 0.75f, 0, "Desc_CrystalJar_Collect"},
                                                   {120, 1, 3, 1, 0, "Desc_CrystalJar_Full"}}) {
    shop.SetActiveCrystalJar(true);
    shop.SetCrstalJarStep(c.taken);
    SetAmount(CrystalJar, c.amount);
    const Object& jar = UIPopup_CrystalStarJar::Open()->Owner();
    const auto gauge = [&](std::string_view name) {
      const Object* each = jar.Find(name);
      return each->IsShown() ? each->Find<Image>("Fill")->amount : 0;
    };
    // Counts the hidden pictures before the first one shown, which gives the index of the visible
    // one.
    int picture = 0;
    for (const Object* each : jar.Find("Jar")->Children()) {
      if (each->IsShown()) break;
      ++picture;
    }
    SCOPED_TRACE(c.amount);
    EXPECT_EQ(picture, c.picture);
    EXPECT_FLOAT_EQ(gauge("gaugeFillAnimation"), c.front);
    EXPECT_FLOAT_EQ(gauge("gaugeFillAnimation_Back"), c.back);
    EXPECT_EQ(jar.Find<Label>("txt_Description")->key, c.text);
    EXPECT_EQ(IsShown<UIPopup_CrystalStarJar>("go_Time"), c.amount >= 100);
  }
}

TEST_F(Trade, TheJarIsSoldOncePerStep) {
  UserShopData& shop = UserDataManager::UserShopData;
  shop.SetActiveCrystalJar(true);
  SetAmount(CrystalJar, 90);
  const int before = Amount(Crystal);
  UIPopup_CrystalStarJar::Open();
  // Returns all crystals gained since the start of the test, not those of this purchase. It taps
  // twice to catch a double payment, and asks before each tap because a purchase can close the
  // popup.
  const auto buy = [&](int step) {  // and what it brought after its notice was read
    for (int tap = 0; tap < 2; ++tap)
      if (UIPopup_CrystalStarJar::GetActive()) Click<UIPopup_CrystalStarJar>("OnClick_Buy", step);
    Step();
    UIPopup_RewardReceived::CloseIfOpen();
    Step();
    return Amount(Crystal) - before;
  };
  // With 90 in the jar, the first step at 40 is full and the second at 100 isn't. So step 2 brings
  // nothing until 10 more are added, and then 100 on top of the 40.
  EXPECT_EQ(buy(2), 0);
  EXPECT_EQ(buy(1), 40);
  EXPECT_EQ(buy(1), 40);
  EXPECT_EQ(buy(2), 40);
  UserDataManager::UserResourceData.AddCurrency(CrystalJar, 10);
  EXPECT_EQ(buy(2), 140);
  EXPECT_FALSE(UIPopup_CrystalStarJar::GetActive());  // it is gone until the next one

  shop.SetActiveCrystalJar(true);
  SetAmount(CrystalJar, 100);
  UIPopup_CrystalStarJar::Open();
  shop.SetTimeOverCrystalJar();
  EXPECT_FALSE(UIPopup_CrystalStarJar::GetActive());
  // The jar ran out before anything was bought, and its popup is closed, so the total stays the
  // same.
  EXPECT_EQ(buy(1), 140);

  // What was paid waits for another notice to be read, while its jar ends and the next one fills.
  shop.SetActiveCrystalJar(true);
  SetAmount(CrystalJar, 100);
  UserResourceManager::SetRewardReceivedPopup(Gem, 1, "Test", {}, true);
  UIPopup_CrystalStarJar::Open();
  for (int tap = 0; tap < 2; ++tap) Click<UIPopup_CrystalStarJar>("OnClick_Buy", 1);
  shop.SetTimeOverCrystalJar();
  shop.SetTimeOverCrystalJar();
  SetAmount(CrystalJar, 40);
  // Paid, but not yet added: the notice about the Gem is still open.
  EXPECT_EQ(Amount(Crystal) - before, 140);
  UIPopup_RewardReceived::CloseIfOpen();
  // These 40 are from the purchase above. The new jar brings its own 40 only after its popup is
  // opened below.
  EXPECT_EQ(buy(1), 180);
  UIPopup_CrystalStarJar::Open();
  EXPECT_EQ(buy(1), 220);
}

TEST_F(Trade, ARecommendedPackageEndsWithItsOffer) {
  const std::string offer = "zimo_aos_shop_growth_12001";
  // Makes the offer end this many seconds from now, and tells whether its popup opened. A negative
  // number means that it has ended already.
  const auto open = [&](int seconds) {
    UserDataManager::SetShopRefillTime(offer, TimeManager::GetCurrentTime(true) + seconds);
    UserDataManager::UserShopData.RefillPackageCount(offer);
    UIPopup_PackageRecommend::Open(offer);
    return UIPopup_PackageRecommend::GetActive();
  };
  UIPopup_PackageRecommend::Open("unknown");
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
  EXPECT_FALSE(open(-1));
  EXPECT_TRUE(open(2));
  Step(3);
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());

  EXPECT_TRUE(open(100));
  Click<UIPopup_PackageRecommend>("OnClick_GoToShop");
  EXPECT_EQ(OpenPopupCount(), 0);

  EXPECT_TRUE(open(100));
  const TableShopPackageData& row = *Table_Shop::Instance()->GetTableShopPackageData(offer);
  const int price = row.Price.ToInt();
  SetAmount(Crystal, price + 250);
  Step(0.5);
  // This tap comes half a second after the popup opened and must not buy. The next one, about 1.1
  // seconds after the opening, does.
  Tap("go_Price");  // he may have meant what was there before
  EXPECT_EQ(Amount(Crystal), price + 250);
  Step(0.5);
  Tap("go_Price");
  Step();
  EXPECT_EQ(Amount(Crystal), 250);
  EXPECT_EQ(heroes().GetHeroCardCount(CharacterType::Pirate), row.RewardDictionary.Find(Hero_Card_Count)->ToInt());
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
  UIPopup_RewardReceived::CloseIfOpen();

  // The second of the week would be more than he can pay.
  const std::string bells = "zimo_aos_shop_package_recruit_01";
  // Exactly one price, taken from the table, so the purchase leaves 0.
  SetAmount(Gem, Table_Shop::Instance()->GetTableShopPackageData(bells)->Price.ToInt());
  UserDataManager::UserShopData.RefillPackageCount(bells);
  UIPopup_PackageRecommend::Open(bells);
  Step(1);
  Tap("go_Price");
  Step();
  EXPECT_EQ(Amount(Gem), 0);
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
}

TEST_F(Trade, SpareCardsBecomeSoulStonesOnce) {
  UIPopup_Announce::Open();
  EXPECT_FALSE(UIPopup_Announce::GetActive());
  EXPECT_FALSE(UIPopup_RewardReceived::GetActive());

  struct Case {
    CharacterType hero;
    int awake, cards;
  };
  using enum CharacterType;
  // The first element has to name its type, since the type of the list is deduced from it; bare
  // braces have none.
  for (const Case& c : {Case{Pirate, 4, 7}, {Gladiator, 4, 2}, {Gunslinger, 5, 3}, {Monk, 3, 9}}) {
    heroes().HeroCardCountDictionary[c.hero] = c.cards;
    heroes().HeroCardAwakeDictionary[c.hero] = c.awake;
  }
  UIPopup_Announce::Open();
  // Each spare card becomes one stone of its hero's tier, as soon as the popup opens: 7 epic ones
  // for Pirate, and 2 + 3 = 5 rare ones for Gladiator and Gunslinger. Monk is only at awakening 3
  // and keeps his 9 cards.
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 7);
  EXPECT_EQ(Amount(HeroSoulStone_Rare), 5);
  EXPECT_EQ(heroes().GetHeroCardCount(Pirate), 0);
  EXPECT_EQ(heroes().GetHeroCardCount(Monk), 9);
  UIPopup_Announce::Open();  // again while it is open
  EXPECT_FALSE(UIPopup_RewardReceived::GetActive());
  UIPopup_Announce::Instance()->Close();
  // The notice of the stones waits until the announcement is closed, and doesn't pay them again.
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
  UIPopup_RewardReceived::CloseIfOpen();
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 7);
}
}  // namespace
