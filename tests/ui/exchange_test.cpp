// The Miracle Box, the crystal jar, recommended packages and spare cards. Payments and rewards are saved at once,
// before any animation, and nothing is paid twice or without a reward.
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
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/rewards/spare_cards_popup.h"
#include "ui/screens/shop/crystal_jar.h"
#include "ui/screens/shop/exchange_select.h"
#include "ui/screens/shop/exchange_shop.h"
#include "ui/screens/shop/package_recommend.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum CurrencyType;

namespace {
// Each test gets a fresh game whose exchange table has three known rows, so prices and rewards in
// the checks can be traced by hand. Two ways of pressing exist: Tap goes through the input system,
// while Click calls a popup's handler directly and so also works on a button that is hidden.
class ExchangeTest : public testing::Test {
 protected:
  ExchangeTest() {
    // Puts back the copy taken before `game` was constructed, and then replaces one callback with
    // a recorder.
    GameCallbacks::Get() = previousCallbacks;
    GameCallbacks::Get().CheckPackage_HeroGrowth_NewHero = [this](CharacterType hero) {
      heroesWithOffers.push_back(hero);
    };
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    // The argument that the tests pass to OnClick_Exchange is the "No" of a row: 2 on page 2, and
    // 1 on pages 1 and 3. One exchange on page 2 costs 12 stones and gives 2 cards; one on page 3
    // costs 10 stones and gives 3.
    game.FillTable<Table_Shop>(R"({"ExchangeShopData": [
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
  // Runs after the body of each test while `game` still exists, so a test also fails if the game
  // has reported anything on the way.
  ~ExchangeTest() { EXPECT_THAT(game.reports, IsEmpty()); }

  // Plays in steps of 0.1 seconds: Step() plays one and Step(0.5) plays five. The sum of rounded
  // values can add one more step to a long call, so no test should depend on the exact number.
  void Step(double seconds = 0.1) {
    for (double time = 0; time < seconds; time += 0.1) game.world->PlayFor(0.1);
  }
  void Tap(std::string_view widget) {
    EXPECT_TRUE(Input::Get().Tap(*game.world, widget)) << widget;
    Step();
  }
  // The handler needs a button as its sender, so the first one in the popup's tree is passed, even
  // if it is hidden. The popup must exist and contain at least one button. Tests use this to send
  // clicks that the popup itself has to refuse.
  template <class Popup>
  static void Click(std::string_view click, int argument = 0) {
    Popup::Instance()->OnClick(click, argument,
                               *Popup::Instance()->Owner().template GetAllInTree<Button>(includeHidden).front());
  }
  template <class Popup>
  static bool IsShown(std::string_view widget) {
    return Popup::Instance()->Owner().Find(widget)->IsShown();
  }
  static int Amount(CurrencyType type) { return UserDataManager::UserResourceData.GetRealCurrency(type).ToInt(); }
  // Resets first, because AddCurrency adds to the present amount. A test can therefore call this
  // repeatedly with absolute values.
  static void SetAmount(CurrencyType type, int amount) {
    UserDataManager::UserResourceData.ResetCurrency(type);
    UserDataManager::UserResourceData.AddCurrency(type, amount);
  }
  // With level 4, the heroes of the tier need no more cards, so a further card is spare. With
  // level 3, a hero can still use cards. AddHero comes first so that the player owns the heroes.
  static void SetAwakeningOfTier(Tier tier, int level) {
    for (const CharacterType hero : Table_Character::Instance()->GetCharacterList(tier)) {
      HeroData().AddHero(hero, 1);
      HeroData().HeroCardAwakeDictionary[hero] = level;
    }
  }
  static UserHeroData& HeroData() { return UserDataManager::UserHeroData; }
  // The popup's name ends with the tier of the hero. Trying all four names spares the tests from
  // knowing which tier was drawn.
  void CloseNewHeroPopup() {
    for (const char* tier : {"Normal", "Rare", "Epic", "Legend"})
      ClosePopup(std::string("UIPopup_NewHeroInfo_") + tier);
  }

  // Must stay above `game`: members are constructed in the order of their declaration, so this
  // copy is taken before the constructor of GameFixture runs.
  const GameCallbacks previousCallbacks = GameCallbacks::Get();
  GameFixture game;
  // The heroes for whom the game looked for an offer, in the order of the calls. It stays empty
  // until the shop popup closes, which the tests use to check the timing.
  std::vector<CharacterType> heroesWithOffers;
};

TEST_F(ExchangeTest, ARandomHeroIsPaidOnce) {
  SetAmount(Gem, 400);
  const size_t countBefore = HeroData().HeroCardLevelDictionary.size();
  UIPopup_ExchangeShop::Open();
  Step(0.5);
  Tap("go_Button");
  EXPECT_EQ(Amount(Gem), 100);
  // The dictionary has one key per hero, so it grows by one only if the drawn hero wasn't owned
  // before.
  EXPECT_EQ(HeroData().HeroCardLevelDictionary.size(), countBefore + 1);
  // These clicks arrive while the exchange is still running. None of them may pay again or close
  // the popup, which would interrupt the exchange.
  for (const char* click : {"OnClick_Exchange", "SetPage", "Close"}) Click<UIPopup_ExchangeShop>(click, 1);
  EXPECT_EQ(Amount(Gem), 100);
  ASSERT_TRUE(UIPopup_ExchangeShop::GetActive());

  Step(4);  // the exchange has ended, but the popup of the new hero is still open
  EXPECT_TRUE(IsPopupOpen("UIPopup_NewHeroInfo_Epic"));
  EXPECT_FALSE(IsShown<UIPopup_ExchangeShop>("go_Button"));
  CloseNewHeroPopup();
  EXPECT_TRUE(IsShown<UIPopup_ExchangeShop>("go_Button"));
  // The offer for a new hero has to wait until the player leaves the shop, otherwise it would
  // appear on top of it.
  EXPECT_THAT(heroesWithOffers, IsEmpty());
  Click<UIPopup_ExchangeShop>("Close");
  EXPECT_THAT(heroesWithOffers, ElementsAre(HeroData().NewHeroCardList.back()));
}

TEST_F(ExchangeTest, ASpareCardBecomesASoulStone) {
  // Now whichever Epic hero is drawn, the card is spare. The row must announce the soul stone
  // before the player pays, and the 300 gems cover exactly one exchange.
  SetAwakeningOfTier(Tier::Epic, 4);
  SetAmount(Gem, 300);
  const Object& shop = UIPopup_ExchangeShop::Open()->Owner();
  EXPECT_EQ(shop.GetAllInTree<UIExchangeRow>()[0]->Owner().Find("Rewards")->Find<Image>("img_Currency")->picture,
            "icon/HeroSoulStone_Epic");
  EXPECT_EQ(shop.Find<Label>("txt_Surprise")->translationKey, "Desc_Exchange_01_Full");
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 1);
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 1);  // already saved, before the animation has ended
  Step(3);
  CloseNewHeroPopup();
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
  UIPopup_RewardReceived::CloseIfOpen();
  // The reward popup only displays what was saved at the click. If closing it granted the reward
  // again, the amount would be 2.
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 1);
}

TEST_F(ExchangeTest, OnlyHeroesThatNeedCardsCanBeSelected) {
  SetAwakeningOfTier(Tier::Epic, 4);
  UIPopup_ExchangeShop::Open()->SetPage(2);
  // The reference stays valid while the popup is open, so the same sign can be checked again after
  // the data has changed.
  const Object& fullSign = *UIPopup_ExchangeShop::Instance()->Owner().Find("Pick2")->Find("go_Full");
  EXPECT_TRUE(fullSign.IsShown());  // no hero of this tier needs cards
  const CharacterType hero = Table_Character::Instance()->GetCharacterList(Tier::Epic)[2];
  HeroData().HeroCardAwakeDictionary[hero] = 3;
  HeroData().NewHeroCardList = {hero};  // the hero still counts as new
  // Compared later as a difference, so the test doesn't depend on how many cards AddHero gives.
  const int cardsBefore = HeroData().GetHeroCardCount(hero);
  // 40 stones pay for three exchanges at 12 each, which leaves 4. No step of the game follows
  // before the next check, so the open popup has to react to the change at once.
  SetAmount(HeroSoulStone_Epic, 40);
  EXPECT_FALSE(fullSign.IsShown());
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 2);
  Step(0.5);
  List& itemList = *UIPopup_ExchangeSelect::Instance()->Owner().Find<List>("infiniteScroll");
  ASSERT_EQ(itemList.Count(), 2);  // the currency and this hero
  Click<UIPopup_ExchangeSelect>("OnClick_Exchange");
  ASSERT_TRUE(UIPopup_ExchangeSelect::GetActive());  // nothing is selected
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 40);

  // Row 0 is the currency and row 1 is the hero.
  itemList.FindRow(1)->Get<Button>()->Click();
  // Raises the number of exchanges from 1 to 3. The arrow then disappears, because a fourth
  // exchange would need 48 stones.
  Click<UIPopup_ExchangeSelect>("OnClick_Next");
  Click<UIPopup_ExchangeSelect>("OnClick_Next");
  EXPECT_FALSE(IsShown<UIPopup_ExchangeSelect>("go_Next"));
  Click<UIPopup_ExchangeSelect>("OnClick_Exchange");
  EXPECT_FALSE(UIPopup_ExchangeSelect::GetActive());
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 4);
  // Three exchanges with 2 cards each.
  EXPECT_EQ(HeroData().GetHeroCardCount(hero), cardsBefore + 6);
  Step(3);
  const Object& newHeroPopup = UIPopup_NewHeroInfo_Epic::Instance()->Owner();
  EXPECT_EQ(newHeroPopup.Find<Label>("txt_Cards")->text, "x6");
  // The player owned this hero before the exchange, so the popup must not call him new, even
  // though he was put into NewHeroCardList above.
  EXPECT_FALSE(newHeroPopup.Find("go_New")->IsActive());
  CloseNewHeroPopup();

  // If the selected hero becomes fully awakened meanwhile, he needs no more cards and is removed.
  SetAmount(HeroSoulStone_Epic, 40);
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 2);
  Step(0.5);
  List& newItemList = *UIPopup_ExchangeSelect::Instance()->Owner().Find<List>("infiniteScroll");
  newItemList.FindRow(1)->Get<Button>()->Click();
  EXPECT_TRUE(IsShown<UIPopup_ExchangeSelect>("go_Button_Active"));
  // The cards are ample for the step from awakening 3 to 4. This happens behind the open selection
  // popup, which has to drop both the row and the selection; otherwise the player could pay for a
  // card that the hero can't use.
  HeroData().HeroCardCountDictionary[hero] = 1000;
  HeroData().UpgradeAwakeHeroCard(hero);
  // The last awakening turns the remaining cards into soul stones, which can open a reward popup.
  UIPopup_RewardReceived::CloseIfOpen();
  EXPECT_EQ(newItemList.Count(), 1);
  EXPECT_FALSE(IsShown<UIPopup_ExchangeSelect>("go_Button_Active"));
  UIPopup_ExchangeSelect::CloseIfOpen();
  Click<UIPopup_ExchangeShop>("Close");
  EXPECT_THAT(heroesWithOffers, IsEmpty());
}

TEST_F(ExchangeTest, CurrenciesAreExchangedAsOftenAsThePlayerCanPay) {
  // 29 stones pay for two exchanges, so one click on the arrow reaches the limit. With 39 stones a
  // third becomes possible and the arrow returns, but the chosen number stays 2: the exchange
  // costs 20 and gives 6.
  SetAmount(HeroSoulStone_Normal, 29);
  UIPopup_ExchangeShop::Open()->SetPage(3);
  Click<UIPopup_ExchangeShop>("OnClick_Next");
  EXPECT_FALSE(IsShown<UIPopup_ExchangeShop>("go_Next"));
  SetAmount(HeroSoulStone_Normal, 39);  // the player gets more while the popup is open
  EXPECT_TRUE(IsShown<UIPopup_ExchangeShop>("go_Next"));
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 1);
  EXPECT_EQ(Amount(HeroSoulStone_Normal), 19);
  EXPECT_EQ(Amount(HeroSoulStone_Rare), 6);
  EXPECT_EQ(UIPopup_ExchangeShop::Instance()->Owner().Find<Label>("txt_Results")->text, "×6");
  const Object& rewards =
      *UIPopup_ExchangeShop::Instance()->Owner().GetAllInTree<UIExchangeRow>().front()->Owner().Find("Rewards");
  // The popup shows the amount of the running exchange, although the player can't pay for the same amount again.
  EXPECT_EQ(rewards.Find<Label>("txt_Currency")->text, "6");
  // Lets the running exchange end, because clicks during it are ignored. The 19 remaining stones
  // then pay for one exchange, not two, and the last 9 for none.
  Step(4);
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 1);  // only one exchange can be paid now, so the number is reduced
  EXPECT_EQ(Amount(HeroSoulStone_Normal), 9);
  EXPECT_EQ(Amount(HeroSoulStone_Rare), 9);
  Step(4);
  Click<UIPopup_ExchangeShop>("OnClick_Exchange", 1);
  EXPECT_EQ(Amount(HeroSoulStone_Normal), 9);
  EXPECT_TRUE(IsPopupOpen("UIPopup_PurchaseFail"));
}

// The first step of the jar is full at 40 crystals and the second at 100. Each fills half of the
// gauge: 20 gives 0.25, and 70 gives 0.5 + 30/60 * 0.5 = 0.75. Until the first step is bought, the
// front gauge stops at 0.5 and the back gauge shows the rest. Above 100 the gauge stays at 1.
TEST_F(ExchangeTest, TheJarShowsItsContentAndItsNextOffer) {
  UserShopData& shop = UserDataManager::UserShopData;
  struct Case {
    int amount, boughtSteps, picture;
    float frontGauge, backGauge;  // 0: hidden
    const char* text;
  };
  for (const Case& c : std::initializer_list<Case>{{0, 0, 0, 0, 0, "Desc_CrystalJar_Collect"},
                                                   {20, 0, 1, 0.25f, 0, "Desc_CrystalJar_Collect"},
                                                   {40, 0, 2, 0.5f, 0.5f, "Desc_CrystalJar_Full"},
                                                   {70, 0, 2, 0.5f, 0.75f, "Desc_CrystalJar_Full"},
                                                   {70, 1, 2, 0.75f, 0, "Desc_CrystalJar_Collect"},
                                                   {120, 1, 3, 1, 0, "Desc_CrystalJar_Full"}}) {
    shop.SetActiveCrystalJar(true);
    shop.SetCrstalJarStep(c.boughtSteps);
    SetAmount(CrystalJar, c.amount);
    const Object& jar = UIPopup_CrystalStarJar::Open()->Owner();
    const auto getGaugeAmount = [&](std::string_view name) {
      const Object* part = jar.Find(name);
      return part->IsShown() ? part->Find<Image>("Fill")->fillRatio : 0;
    };
    // Counts the hidden pictures before the first one that is shown, which gives its index. If
    // none is shown, the result is the number of pictures.
    int picture = 0;
    for (const Object* part : jar.Find("Jar")->Children()) {
      if (part->IsShown()) break;
      ++picture;
    }
    SCOPED_TRACE(c.amount);
    EXPECT_EQ(picture, c.picture);
    EXPECT_FLOAT_EQ(getGaugeAmount("gaugeFillAnimation"), c.frontGauge);
    EXPECT_FLOAT_EQ(getGaugeAmount("gaugeFillAnimation_Back"), c.backGauge);
    EXPECT_EQ(jar.Find<Label>("txt_Description")->translationKey, c.text);
    EXPECT_EQ(IsShown<UIPopup_CrystalStarJar>("go_Time"), c.amount >= 100);
  }
}

// The steps give 40 and 100 crystals. With 90 in the jar, the second step is refused until 10 more
// are added, and both together give 140.
TEST_F(ExchangeTest, EachStepOfTheJarIsSoldOnce) {
  UserShopData& shop = UserDataManager::UserShopData;
  shop.SetActiveCrystalJar(true);
  SetAmount(CrystalJar, 90);
  const int crystalsBefore = Amount(Crystal);
  UIPopup_CrystalStarJar::Open();
  // Taps twice, closes the reward popup, and returns how many crystals the player has got since the beginning.
  const auto buy = [&](int step) {
    // Both clicks come without a step of the game between them, so the second one meets a purchase
    // that may still be under way. The popup is checked before each click because a purchase can
    // close it.
    for (int tap = 0; tap < 2; ++tap)
      if (UIPopup_CrystalStarJar::GetActive()) Click<UIPopup_CrystalStarJar>("OnClick_Buy", step);
    Step();
    UIPopup_RewardReceived::CloseIfOpen();
    Step();
    return Amount(Crystal) - crystalsBefore;
  };
  EXPECT_EQ(buy(2), 0);
  EXPECT_EQ(buy(1), 40);
  EXPECT_EQ(buy(1), 40);
  EXPECT_EQ(buy(2), 40);
  UserDataManager::UserResourceData.AddCurrency(CrystalJar, 10);
  EXPECT_EQ(buy(2), 140);
  EXPECT_FALSE(UIPopup_CrystalStarJar::GetActive());  // closed, because the jar is used up

  shop.SetActiveCrystalJar(true);
  SetAmount(CrystalJar, 100);
  UIPopup_CrystalStarJar::Open();
  shop.SetTimeOverCrystalJar();
  EXPECT_FALSE(UIPopup_CrystalStarJar::GetActive());
  // The jar has ended and its popup is closed, so this clicks nothing and confirms that no late
  // delivery follows.
  EXPECT_EQ(buy(1), 140);

  // A purchase is delivered only when no other reward popup is open. Meanwhile its jar may end, and the next jar may
  // fill.
  shop.SetActiveCrystalJar(true);
  SetAmount(CrystalJar, 100);
  UserResourceManager::SetRewardReceivedPopup(Gem, 1, "Test", {}, true);
  UIPopup_CrystalStarJar::Open();
  for (int tap = 0; tap < 2; ++tap) Click<UIPopup_CrystalStarJar>("OnClick_Buy", 1);
  shop.SetTimeOverCrystalJar();
  shop.SetTimeOverCrystalJar();
  SetAmount(CrystalJar, 40);
  EXPECT_EQ(Amount(Crystal) - crystalsBefore, 140);
  UIPopup_RewardReceived::CloseIfOpen();
  // The popup closed with its jar, so no click is sent here. The 40 crystals come from the
  // purchase that was waiting, and the double click counts once.
  EXPECT_EQ(buy(1), 180);
  UIPopup_CrystalStarJar::Open();
  // The delivery of the old purchase must not mark the first step of the new jar as bought, so its
  // 40 crystals can still be had.
  EXPECT_EQ(buy(1), 220);
}

TEST_F(ExchangeTest, TheRecommendationOfAPackageClosesWithTheOffer) {
  const std::string offerID = "zimo_aos_shop_growth_12001";
  // Lets the offer end the given number of seconds from now, makes it available again, and returns
  // whether its popup opened. A negative number stands for an offer that is already over.
  const auto openOffer = [&](int seconds) {
    UserDataManager::SetShopRefillTime(offerID, TimeManager::GetCurrentTime(true) + seconds);
    UserDataManager::UserShopData.RefillPackageCount(offerID);
    UIPopup_PackageRecommend::Open(offerID);
    return UIPopup_PackageRecommend::GetActive();
  };
  UIPopup_PackageRecommend::Open("unknown");
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
  EXPECT_FALSE(openOffer(-1));
  EXPECT_TRUE(openOffer(2));
  Step(3);
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());

  EXPECT_TRUE(openOffer(100));
  Click<UIPopup_PackageRecommend>("OnClick_GoToShop");
  EXPECT_EQ(OpenPopupCount(), 0);

  EXPECT_TRUE(openOffer(100));
  const TableShopPackageData& row = *Table_Shop::Instance()->GetTableShopPackageData(offerID);
  const int price = row.Price.ToInt();
  // The surplus of 250 shows that the price is paid exactly once.
  SetAmount(Crystal, price + 250);
  Step(0.5);
  Tap("go_Price");  // ignored, because the button has just appeared and the tap may be meant for something else
  EXPECT_EQ(Amount(Crystal), price + 250);
  // The first tap came 0.5 seconds after opening and the next one comes after about 1.1 seconds,
  // when the button accepts it.
  Step(0.5);
  Tap("go_Price");
  Step();
  EXPECT_EQ(Amount(Crystal), 250);
  EXPECT_EQ(HeroData().GetHeroCardCount(CharacterType::Pirate), row.RewardDictionary.Find(Hero_Card_Count)->ToInt());
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
  UIPopup_RewardReceived::CloseIfOpen();

  // The popup closes after one purchase, although the package can be bought twice.
  const std::string weeklyPackageID = "zimo_aos_shop_package_recruit_01";
  // Exactly the price of one purchase, so 0 gems must remain.
  SetAmount(Gem, Table_Shop::Instance()->GetTableShopPackageData(weeklyPackageID)->Price.ToInt());
  UserDataManager::UserShopData.RefillPackageCount(weeklyPackageID);
  UIPopup_PackageRecommend::Open(weeklyPackageID);
  Step(1.3);
  Tap("go_Price");
  Step();
  EXPECT_EQ(Amount(Gem), 0);
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
}

TEST_F(ExchangeTest, SpareCardsBecomeSoulStonesOnce) {
  // Without spare cards there is nothing to tell, so neither popup may open.
  UIPopup_Announce::Open();
  EXPECT_FALSE(UIPopup_Announce::GetActive());
  EXPECT_FALSE(UIPopup_RewardReceived::GetActive());

  struct Case {
    CharacterType hero;
    int awake, cards;
  };
  using enum CharacterType;
  // Heroes with awakening 4 or more give one stone per card, of their own tier: 7 Epic from
  // Pirate, and 2 + 3 = 5 Rare from Gladiator and Gunslinger. Monk can still be awakened and keeps
  // his 9 cards.
  for (const Case& c : {Case{Pirate, 4, 7}, {Gladiator, 4, 2}, {Gunslinger, 5, 3}, {Monk, 3, 9}}) {
    HeroData().HeroCardCountDictionary[c.hero] = c.cards;
    HeroData().HeroCardAwakeDictionary[c.hero] = c.awake;
  }
  UIPopup_Announce::Open();
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 7);
  EXPECT_EQ(Amount(HeroSoulStone_Rare), 5);
  EXPECT_EQ(HeroData().GetHeroCardCount(Pirate), 0);
  EXPECT_EQ(HeroData().GetHeroCardCount(Monk), 9);
  UIPopup_Announce::Open();  // opened again while it is open
  EXPECT_FALSE(UIPopup_RewardReceived::GetActive());
  // The stones were saved on opening. Closing the popup leads to the reward popup but must not add
  // them again.
  UIPopup_Announce::Instance()->Close();
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
  UIPopup_RewardReceived::CloseIfOpen();
  EXPECT_EQ(Amount(HeroSoulStone_Epic), 7);
}
}  // namespace
