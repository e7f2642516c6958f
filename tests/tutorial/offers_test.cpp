// Tests when packages are offered, that they aren't offered too often, and that one tap closes them. Runs the whole
// game.
#include "tutorial/offers.h"

#include "foundation/runtime/scene_changer.h"
#include "new_player_test.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/rules/hero_upgrade.h"
#include "shop/packages.h"
#include "tables/game_config_manager.h"
#include "tables/shop.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/shop/package_recommend.h"
#include "ui/screens/shop/recruit_result.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum TutorialType;

namespace {
using Money = CurrencyType;

// Brings a player into situations in which a package may be offered, such as a start, a lost
// battle or a missing resource, and compares the offers that appear with the expected ones. A test
// starts in the restaurant, usually closes the offers that follow the start, creates the situation
// and then lets CloseOffers() collect and close what is shown. Cooldowns and daily limits pass by
// moving clockOffset, which the helpers share. The steps within a test build on each other,
// because an earlier offer or purchase decides what may come next.
struct OfferTest : NewPlayerFixture {
  void StartInRestaurant(int level = 5) {
    Start();
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
    UserDataManager::SetLevel(level);
    // A lost battle must last longer than these 30 seconds before it leads to an offer.
    // OffersComeAfterALostBattle checks both sides of the limit with 30 and 31.
    GameConfigManager::Instance()->HeroGrowthPackageShowCondition = 30;
  }
  // Waits until the cooldown after an offer is over. The clock is moved in two steps, because a single long step would
  // look as if the computer had slept.
  void EndCooldown() {
    // Adds 2 * 480 = 960 seconds, the same 16 minutes that ReturnFromBattle() uses by default.
    for (int i = 0; i < 2; ++i) clockOffset += 8 * 60, world->PlayFrame(0.01);
  }
  // Doesn't play the battle, but enters it, writes the result into the session and leaves. The
  // clock moves first, so the cooldown of an earlier offer is normally over. With 0 minutes it
  // keeps running.
  void ReturnFromBattle(StageType battle, int stage, int seconds, bool isWon = false, int minutes = 16) {
    clockOffset += minutes * 60;
    SceneChanger::Get().ChangeToBattle(
        {.stageType = battle, .chapterNo = battle == StageType::Normal ? 1 : int(battle), .stageNo = stage});
    ASSERT_TRUE(RunUntilLoaded(GameStep::InGame));
    // The result is set once the battle has loaded and before the return, so that loading can't
    // overwrite it and the restaurant finds it.
    Session::Current().LastStageTime = seconds;
    Session::Current().IsLastClearStage = isWon;
    SceneChanger::Get().ChangeToRestaurant();
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  }
  // Returns all packages that are offered in the next seconds. Closes each offer with one tap.
  std::vector<std::string> CloseOffers(double seconds = 6) {
    std::vector<std::string> offers;
    // Looks for an offer about every half second until the time is over, so several offers in a
    // row are collected in their order.
    for (const double end = world->time.real + seconds; world->time.real < end; world->PlayFor(0.5)) {
      if (const UIPopup_PackageRecommend* offer = UIPopup_PackageRecommend::Instance()) {
        // Cuts the ID after "shop_", so that an ID ending in "shop_package_stone_01" is listed as
        // "package_stone_01".
        offers.push_back(offer->ShopID.substr(offer->ShopID.find("shop_") + 5));
        // Taps just once. An offer that stayed open would be found again in the next round and
        // listed twice, which fails the comparison.
        Tap("UIPopup_PackageRecommend/Later");
        world->PlayFor(0.1);
      } else if (OpenPopupCount() > 0) {
        // Offers wait while other popups are open, so these have to be closed first.
        UIPopupManager::Instance()->AllPopupClose();  // popups that open after the return
      }
    }
    return offers;
  }
  static UserShopData& Shop() { return UserDataManager::UserShopData; }
  // Takes the short name that CloseOffers() returns, and puts the prefix back in front of it.
  static void Buy(const std::string& product) { EXPECT_TRUE(BuyPackage("zimo_aos_shop_" + product)); }
};

TEST_F(OfferTest, OffersComeAfterAStart) {
  StartInRestaurant();
  EXPECT_THAT(CloseOffers(), ElementsAre("package_starter_01"));
  UserDataManager::SetLevel(6);
  GameCallbacks::Get().CheckOnEnterOutGamePage(true);
  EXPECT_THAT(CloseOffers(), IsEmpty());  // a level-up must not repeat the offers after a start
  // With the starter package bought, the starts below can offer the other packages.
  Buy("package_starter_01");
  CloseOffers();
  for (int advert = 0; advert < 10; ++advert) Shop().AddAdsCount();
  const std::string growth = "package_growth_01";
  // The times add up, because each row continues with the save of the previous one. Without a
  // pause nothing is offered, after 960 seconds one package and after another 960 the next. Then
  // both have been offered, and the first one returns a day later.
  for (const auto& [seconds, offered] : std::initializer_list<std::pair<int, std::vector<std::string>>>{
           {0, {}}, {960, {growth}}, {960, {"package_removeads_01"}}, {960, {}}, {TimeManager::Day, {growth}}}) {
    CloseProgram();
    // The clock moves while the program is closed, so the time counts as an absence between two
    // visits.
    clockOffset += seconds;
    Start();
    ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
    EXPECT_EQ(CloseOffers(), offered) << seconds;
  }
}

TEST_F(OfferTest, OffersWaitForTheHeroTutorial) {
  openTutorials = {Tutorial_RecruitHero, Tutorial_HeroEquip};
  StartInRestaurant(1);
  EXPECT_THAT(CloseOffers(), IsEmpty());
  // The package must not be marked as offered, or the player would miss it after the tutorials.
  EXPECT_FALSE(IsTutorialDone(Package_Starter));
}

TEST_F(OfferTest, OffersComeAfterALostBattle) {
  StartInRestaurant();
  CloseOffers();
  // The order of the rows matters, because they run in one game. Between them ReturnFromBattle()
  // lets 16 minutes pass, so an empty result doesn't come from the general cooldown but from the
  // battle or the package itself.
  struct Case {
    int stage, seconds;
    bool isWon;
    std::vector<std::string> offered;
  };
  const std::string free = "package_herogrowth_free", first = "package_herogrowth_01";
  for (const Case& c : std::initializer_list<Case>{{3, 30, false, {}},
                                                   {3, 31, true, {}},
                                                   {1, 31, false, {}},
                                                   {3, 31, false, {free}},
                                                   {4, 90, false, {}},  // the same package isn't offered twice in a row
                                                   {7, 90, false, {first}},
                                                   {3, 90, false, {}}}) {  // the package has a cooldown
    SCOPED_TRACE(testing::Message() << c.stage << " " << c.seconds);
    ReturnFromBattle(StageType::Normal, c.stage, c.seconds, c.isWon);
    EXPECT_EQ(CloseOffers(), c.offered);
  }
  // Goes one second past the period of the free package, so that it's available again.
  clockOffset += Table_Shop::Instance()->GetTableShopPackageData("zimo_aos_shop_" + free)->Period + 1;
  // Free packages don't wait for the cooldown.
  UserDataManager::SetShopRefillTime("Offer", TimeManager::GetCurrentTime(true) + 3600);
  ReturnFromBattle(StageType::Normal, 3, 90);
  EXPECT_THAT(CloseOffers(), ElementsAre(free));
}

TEST_F(OfferTest, OffersWaitUntilPopupsAreClosed) {
  StartInRestaurant();
  CloseOffers();
  // This result makes the free package due, as in OffersComeAfterALostBattle. The list of stages
  // is then opened before the offer can appear.
  ReturnFromBattle(StageType::Normal, 3, 31);
  Tap("GameStart");
  world->PlayFor(3);
  EXPECT_TRUE(IsPopupOpen("UIPopup_StageSelect"));
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
  ClosePopup("UIPopup_StageSelect");
  // The offer was only postponed: it comes without another battle once the list is closed.
  EXPECT_THAT(CloseOffers(), ElementsAre("package_herogrowth_free"));
}

TEST_F(OfferTest, OffersComeAfterTheFirstBattleInADungeon) {
  StartInRestaurant();
  CloseOffers();
  // The first round is won and the second is lost, so the offer doesn't depend on a defeat. With 5
  // seconds the battles are also too short for the packages that follow a lost battle.
  for (int battle = 0; battle < 2; ++battle)
    for (const auto& [dungeon, offer] : {std::pair(StageType::Dungeon_Gold, "package_dungeon_gold_01"),
                                         {StageType::Dungeon_Stone, "package_dungeon_stone_01"},
                                         {StageType::Dungeon_Ingredient, "package_dungeon_ingredient_01"}}) {
      ReturnFromBattle(dungeon, 1, 5, battle == 0);
      EXPECT_EQ(CloseOffers(), battle == 0 ? std::vector<std::string>{offer} : std::vector<std::string>());
    }
}

// An offer that can't be shown because of another offer's cooldown comes the next time.
TEST_F(OfferTest, OffersDuringACooldownComeLater) {
  StartInRestaurant();
  const auto startCooldown = [] {
    UserDataManager::SetShopRefillTime("Offer", TimeManager::GetCurrentTime(true) + 600);
  };
  CloseOffers();
  for (const auto& [battle, stage, offer] : {std::tuple(StageType::Dungeon_Gold, 1, "package_dungeon_gold_01"),
                                             {StageType::Normal, 7, "package_herogrowth_01"}}) {
    startCooldown();
    // With 0 minutes the cooldown of 600 seconds is still running when the player returns. The
    // second return moves the clock by 960 seconds and thereby ends it.
    ReturnFromBattle(battle, stage, 90, false, 0);
    EXPECT_THAT(CloseOffers(), IsEmpty());
    ReturnFromBattle(battle, stage, 90);
    EXPECT_THAT(CloseOffers(), ElementsAre(offer));
  }
}

TEST_F(OfferTest, OffersComeWhenSomethingIsMissing) {
  StartInRestaurant();
  CloseOffers();
  UserDataManager::UserHeroData.HeroCardLevelDictionary[CharacterType::Knight] = 5;
  ResourceData().ResetCurrency(Money::HeroStone_Fire);
  EXPECT_FALSE(UpgradeHero(CharacterType::Knight));
  // One second is enough, because the failed upgrade itself triggers the offer.
  EXPECT_THAT(CloseOffers(1), ElementsAre("package_stone_01"));
  // The condition of the second package is a level stored as text. A player who has reached it
  // gets this package instead of the first one.
  UserDataManager::SetLevel(
      std::stoi(Table_Shop::Instance()->GetTableShopPackageData("zimo_aos_shop_package_stone_02")->Condition));
  // Follows without EndCooldown(), so an offer for something missing must not be held back by the
  // one before.
  EXPECT_FALSE(UpgradeHero(CharacterType::Knight));
  EXPECT_THAT(CloseOffers(1), ElementsAre("package_stone_02"));

  for (int stage = 1; stage <= 10; ++stage) UserDataManager::AddClearStage(1, stage);
  const StageType dungeon = StageType::Dungeon_Gold;
  // Opens the popup as the player would, then waits until an offer had time to appear above it.
  const auto open = [&] {
    UIPopup_Dungeon::Open(dungeon, 1);
    world->PlayFor(0.6);
  };
  ResourceData().ResetCurrency(Money::DungeonTicket_Gold);
  open();
  EXPECT_THAT(CloseOffers(1), IsEmpty());  // adverts remain, so the player can still enter
  while (UserDataManager::GetDungeonAdsCount(dungeon) > 0) UserDataManager::UseDungeonAdsCount(dungeon);
  open();
  EXPECT_THAT(CloseOffers(1), ElementsAre("package_dungeon_gold_01"));
  open();
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());  // was already offered today
  // The state changes at the end of the first pass: ClearPackage() uses up the package. So the
  // first attempt to enter without tickets shows the offer, and the second one only a message.
  for (const bool isSoldOut : {false, true}) {
    Tap("go_EnableEnter");
    world->PlayFor(0.6);
    EXPECT_EQ(UIPopup_PackageRecommend::GetActive(), !isSoldOut);
    EXPECT_EQ(IsPopupOpen("UIPopup_GeneralNotify"), isSoldOut);
    if (!isSoldOut) Tap("UIPopup_PackageRecommend/Later");
    Shop().ClearPackage("zimo_aos_shop_package_dungeon_gold_01");
    world->PlayFor(0.6);
  }
  // Takes back the daily mark and the purchases, so that the package could be offered again.
  // Otherwise the empty result below would prove nothing.
  Shop().ResetDungeonPackagePopup();
  Shop().RefillPackageCount("zimo_aos_shop_package_dungeon_gold_01");
  // Marks the offer after the first battle as already shown, so that it doesn't mix with the one
  // for missing tickets.
  UserDataManager::AddClearTutorial(Package_DungeonOpen_Gold);
  ReturnFromBattle(dungeon, 1, 5);
  EXPECT_TRUE(IsPopupOpen("UIPopup_Dungeon"));
  EXPECT_THAT(CloseOffers(), IsEmpty());  // the player didn't open the popup himself
  // CloseOffers() has closed the popup that came with the return, so this one is opened anew.
  open();
  EXPECT_THAT(CloseOffers(1), ElementsAre("package_dungeon_gold_01"));
}

// After the last bell, more bells are offered. A package for a new hero has priority.
TEST_F(OfferTest, OffersComeForNewHeroes) {
  StartInRestaurant();
  CloseOffers();
  // Without any bells, closing the result of a recruitment counts as having used the last one.
  for (const Money bell : {Money::HeroTicket_Silver, Money::HeroTicket_Gold}) ResourceData().ResetCurrency(bell);
  // The heroes get their cards before the result opens, and the offer is expected when it closes.
  // Passing false keeps the cooldown of the previous offer running.
  const auto recruit = [&](std::vector<CharacterType> heroes, bool isCooldownOver = true) {
    if (isCooldownOver) EndCooldown();
    for (const CharacterType hero : heroes) UserDataManager::UserHeroData.AddHeroCard(hero, 1);
    UIPopup_HeroRecruitResult::Open(Money::HeroTicket_Silver, Money::Hero_Silver, heroes, heroes, std::vector<int>());
    UIPopup_HeroRecruitResult::CloseIfOpen();
    return CloseOffers(1);
  };
  EXPECT_THAT(recruit({}), ElementsAre("package_recruit_01"));
  EXPECT_THAT(recruit({}), IsEmpty());  // was already offered today
  EXPECT_THAT(recruit({CharacterType::Pirate, CharacterType::ElectricalScientist}), ElementsAre("growth_12001"));
  EXPECT_THAT(recruit({CharacterType::Aquaman, CharacterType::Sweetie}), ElementsAre("growth_12003"));
  // Of two new heroes only one package is shown, but both must be on sale.
  EXPECT_EQ(GetRemainingPurchases("zimo_aos_shop_growth_" + std::to_string(int(CharacterType::ElectricalScientist))),
            1);
  EXPECT_EQ(GetRemainingPurchases("zimo_aos_shop_growth_12001"), 1);
  // The package can be bought, and is offered later.
  EXPECT_THAT(recruit({CharacterType::Gladiator}, false), IsEmpty());
  EXPECT_EQ(GetRemainingPurchases("zimo_aos_shop_growth_" + std::to_string(int(CharacterType::Gladiator))), 1);
  // Once the cooldown is over, entering the page is enough to bring the offer that was held back.
  // No further recruitment is needed.
  EndCooldown();
  GameCallbacks::Get().CheckOnEnterOutGamePage(true);
  EXPECT_THAT(CloseOffers(1), ElementsAre("growth_11006"));

  // During a tutorial, the package only goes on sale.
  Session::Current().CurrentTutorial = Tutorial_RecruitHero_Special;
  UserDataManager::UserHeroData.AddHeroCard(CharacterType::Monk, 1);
  // Called directly, without a result popup, so that the tutorial is the only thing that can hold
  // the offer back.
  CheckPackage_HeroGrowth_NewHero(CharacterType::Monk);
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
  EXPECT_EQ(GetRemainingPurchases("zimo_aos_shop_growth_" + std::to_string(int(CharacterType::Monk))), 1);
  Session::Current().CurrentTutorial = None;
  // The package is offered after all tutorials, and again if the game closed the offer instead of the player.
  EndCooldown();
  GameCallbacks::Get().CheckOnEnterOutGamePage(true);
  world->PlayFor(0.5);
  ASSERT_TRUE(UIPopup_PackageRecommend::GetActive());
  // Closes the offer without a tap on "Later", so it has to remain in the queue.
  SceneChanger::Get().ReloadGame();
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  // In the first pass the offer returns and is closed by a tap. That removes it from the queue, so
  // the second pass finds nothing.
  for (const bool isQueued : {true, false}) {
    EndCooldown();
    GameCallbacks::Get().CheckOnEnterOutGamePage(true);
    EXPECT_EQ(CloseOffers(1), isQueued ? std::vector<std::string>{"growth_12002"} : std::vector<std::string>());
  }
}

// If a new restaurant is announced, the offer waits until the next time.
TEST_F(OfferTest, NewRestaurantsComeBeforeOffers) {
  StartInRestaurant();
  CloseOffers();
  // A tutorial appears to run while the hero is added, which puts the package on sale but leaves
  // its offer waiting for a later visit.
  Session::Current().CurrentTutorial = Tutorial_RecruitHero_Special;
  UserDataManager::UserHeroData.AddHeroCard(CharacterType::Monk, 1);
  CheckPackage_HeroGrowth_NewHero(CharacterType::Monk);
  Session::Current().CurrentTutorial = None;
  UserDataManager::AddNewOpenChapter(3);
  for (const bool isNew : {true, false}) {
    // A won battle of 5 seconds doesn't lead to an offer of its own, so what appears can only come
    // from the queue.
    ReturnFromBattle(StageType::Normal, 3, 5, true);
    EXPECT_EQ(CloseOffers(), isNew ? std::vector<std::string>() : std::vector<std::string>{"growth_12002"});
    // The announcement has to be used up by the first return. If it stayed, it would hold back the
    // offer on the second one too.
    EXPECT_FALSE(UserDataManager::IsNewOpenChapter());
  }
}
}  // namespace
