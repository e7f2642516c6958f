// Packages come at their moment, once, never in a row, and go with one tap. The whole game runs.
#include "tutorial/offers.h"

#include "foundation/runtime/travel.h"
#include "newcomer_test.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/rules/hero_upgrade.h"
#include "shop/packages.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/shop/package_recommend.h"
#include "ui/screens/shop/recruit_result.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum TutorialType;

namespace {
using Money = CurrencyType;

struct Offers : NewcomerTest {
  void Come(int level = 5) {
    Start();
    ASSERT_TRUE(Arrive(GameStep::OutGame));
    UserDataManager::SetLevel(level);
  }
  // So long an offer keeps others away. He stays where he is: a single jump would mean that the computer has slept.
  void Rest() {
    for (int i = 0; i < 2; ++i) now += 8 * 60, world->Frame(0.01);
  }
  void ComeBack(StageType battle, int stage, int seconds, bool isWon = false, int minutes = 16) {
    now += minutes * 60;
    Travel::Get().ToBattle(
        {.stageType = battle, .chapterNo = battle == StageType::Normal ? 1 : int(battle), .stageNo = stage});
    ASSERT_TRUE(Arrive(GameStep::InGame));
    Session::Current().LastStageTime = seconds;
    Session::Current().IsLastClearStage = isWon;
    Travel::Get().ToRestaurant();
    ASSERT_TRUE(Arrive(GameStep::OutGame));
  }
  // What is offered from now on, one after another. Each goes with one tap.
  std::vector<std::string> Seen(double seconds = 6) {
    std::vector<std::string> seen;
    for (const double end = world->time.real + seconds; world->time.real < end; world->Step(0.5)) {
      if (const UIPopup_PackageRecommend* offer = UIPopup_PackageRecommend::Instance()) {
        seen.push_back(offer->ShopID.substr(offer->ShopID.find("shop_") + 5));
        Tap("UIPopup_PackageRecommend/Later");
        world->Step(0.1);
      } else if (OpenPopupCount() > 0) {
        UIPopupManager::Instance()->AllPopupClose();  // where he came back to
      }
    }
    return seen;
  }
  static UserShopData& Shop() { return UserDataManager::UserShopData; }
  static void Buy(const std::string& product) { EXPECT_TRUE(BuyPackage("zimo_aos_shop_" + product)); }
};

TEST_F(Offers, AfterAStart) {
  Come();
  EXPECT_THAT(Seen(), ElementsAre("package_starter_01"));
  UserDataManager::SetLevel(6);
  Hooks::Get().CheckOnEnterOutGamePage(true);
  EXPECT_THAT(Seen(), IsEmpty());  // a new level is no new start
  Buy("package_starter_01");
  Seen();
  for (int advert = 0; advert < 10; ++advert) Shop().AddAdsCount();
  const std::string growth = "package_growth_01";
  for (const auto& [seconds, offered] : std::initializer_list<std::pair<int, std::vector<std::string>>>{
           {0, {}}, {960, {growth}}, {960, {"package_removeads_01"}}, {960, {}}, {TimeManager::Day, {growth}}}) {
    Close();
    now += seconds;
    Start();
    ASSERT_TRUE(Arrive(GameStep::OutGame));
    EXPECT_EQ(Seen(), offered) << seconds;
  }
}

TEST_F(Offers, NobodyIsOfferedAnythingBeforeHeKnowsHisTeam) {
  left = {Tutorial_RecruitHero, Tutorial_HeroEquip};
  Come(1);
  EXPECT_THAT(Seen(), IsEmpty());
  EXPECT_FALSE(Knows(Package_Starter));
}

TEST_F(Offers, AfterALostBattle) {
  Come();
  Seen();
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
                                                   {4, 90, false, {}},  // the same again
                                                   {7, 90, false, {first}},
                                                   {3, 90, false, {}}}) {  // its pause runs
    SCOPED_TRACE(testing::Message() << c.stage << " " << c.seconds);
    ComeBack(StageType::Normal, c.stage, c.seconds, c.isWon);
    EXPECT_EQ(Seen(), c.offered);
  }
  now += TimeManager::Day + 1;
  UserDataManager::SetShopRefillTime("Offer", TimeManager::GetCurrentTime(true) + 3600);  // gifts don't wait for it
  ComeBack(StageType::Normal, 3, 90);
  EXPECT_THAT(Seen(), ElementsAre(free));
}

TEST_F(Offers, WaitUntilThePlayerHasClosedTheStages) {
  Come();
  Seen();
  ComeBack(StageType::Normal, 3, 31);
  Tap("GameStart");
  world->Step(3);
  EXPECT_TRUE(IsPopupOpen("UIPopup_StageSelect"));
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
  ClosePopup("UIPopup_StageSelect");
  EXPECT_THAT(Seen(), ElementsAre("package_herogrowth_free"));
}

TEST_F(Offers, AfterADungeonsFirstBattle) {
  Come();
  Seen();
  for (int battle = 0; battle < 2; ++battle)
    for (const auto& [dungeon, offer] : {std::pair(StageType::Dungeon_Gold, "package_dungeon_gold_01"),
                                         {StageType::Dungeon_Stone, "package_dungeon_stone_01"},
                                         {StageType::Dungeon_Ingredient, "package_dungeon_ingredient_01"}}) {
      ComeBack(dungeon, 1, 5, battle == 0);
      EXPECT_EQ(Seen(), battle == 0 ? std::vector<std::string>{offer} : std::vector<std::string>());
    }
}

// What comes too soon after another offer isn't lost: it comes the next time.
TEST_F(Offers, RestAndComeBack) {
  Come();
  const auto forbid = [] { UserDataManager::SetShopRefillTime("Offer", TimeManager::GetCurrentTime(true) + 600); };
  Seen();
  for (const auto& [battle, stage, offer] : {std::tuple(StageType::Dungeon_Gold, 1, "package_dungeon_gold_01"),
                                             {StageType::Normal, 7, "package_herogrowth_01"}}) {
    forbid();
    ComeBack(battle, stage, 90, false, 0);
    EXPECT_THAT(Seen(), IsEmpty());
    ComeBack(battle, stage, 90);
    EXPECT_THAT(Seen(), ElementsAre(offer));
  }
}

TEST_F(Offers, WhenSomethingIsMissing) {
  Come();
  Seen();
  UserDataManager::UserHeroData.HeroCardLevelDictionary[CharacterType::Knight] = 5;
  Owned().ResetCurrency(Money::HeroStone_Fire);
  EXPECT_FALSE(UpgradeHero(CharacterType::Knight));
  EXPECT_THAT(Seen(1), ElementsAre("package_stone_01"));
  UserDataManager::SetLevel(10);
  EXPECT_FALSE(UpgradeHero(CharacterType::Knight));
  EXPECT_THAT(Seen(1), ElementsAre("package_stone_02"));

  for (int stage = 1; stage <= 10; ++stage) UserDataManager::AddClearStage(1, stage);
  const StageType vault = StageType::Dungeon_Gold;
  const auto open = [&] {
    UIPopup_Dungeon::Open(vault, 1);
    world->Step(0.6);
  };
  Owned().ResetCurrency(Money::DungeonTicket_Gold);
  open();
  EXPECT_THAT(Seen(1), IsEmpty());  // there are adverts left
  while (UserDataManager::GetDungeonAdsCount(vault) > 0) UserDataManager::UseDungeonAdsCount(vault);
  open();
  EXPECT_THAT(Seen(1), ElementsAre("package_dungeon_gold_01"));
  open();
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());  // he was asked today
  for (const bool isSoldOut : {false, true}) {
    Tap("go_EnableEnter");
    world->Step(0.6);
    EXPECT_EQ(UIPopup_PackageRecommend::GetActive(), !isSoldOut);
    EXPECT_EQ(IsPopupOpen("UIPopup_GeneralNotify"), isSoldOut);
    if (!isSoldOut) Tap("UIPopup_PackageRecommend/Later");
    Shop().ClearPackage("zimo_aos_shop_package_dungeon_gold_01");
    world->Step(0.6);
  }
  Shop().ResetDungeonPackagePopup();
  Shop().RefillPackageCount("zimo_aos_shop_package_dungeon_gold_01");
  UserDataManager::AddClearTutorial(Package_DungeonOpen_Gold);
  ComeBack(vault, 1, 5);
  EXPECT_TRUE(IsPopupOpen("UIPopup_Dungeon"));
  EXPECT_THAT(Seen(), IsEmpty());  // he didn't open it himself
  open();
  EXPECT_THAT(Seen(1), ElementsAre("package_dungeon_gold_01"));
}

// Whoever rang his last bell is offered more; a new hero's own package goes first.
TEST_F(Offers, WhenHeroesCome) {
  Come();
  Seen();
  for (const Money bell : {Money::HeroTicket_Silver, Money::HeroTicket_Gold}) Owned().ResetCurrency(bell);
  const auto recruit = [&](std::vector<CharacterType> heroes, bool isRested = true) {
    if (isRested) Rest();
    for (const CharacterType hero : heroes) UserDataManager::UserHeroData.AddHeroCard(hero, 1);
    UIPopup_HeroRecruitResult::Open(Money::HeroTicket_Silver, Money::Hero_Silver, heroes, heroes, std::vector<int>());
    UIPopup_HeroRecruitResult::CloseIfOpen();
    return Seen(1);
  };
  EXPECT_THAT(recruit({}), ElementsAre("package_recruit_01"));
  EXPECT_THAT(recruit({}), IsEmpty());  // he was asked today
  EXPECT_THAT(recruit({CharacterType::Pirate, CharacterType::ElectricalScientist}), ElementsAre("growth_12001"));
  EXPECT_THAT(recruit({CharacterType::Aquaman, CharacterType::Sweetie}), ElementsAre("growth_12003"));
  EXPECT_EQ(GetRemainingPurchases("zimo_aos_shop_growth_" + std::to_string(int(CharacterType::ElectricalScientist))),
            1);
  EXPECT_EQ(GetRemainingPurchases("zimo_aos_shop_growth_12001"), 1);
  EXPECT_THAT(recruit({CharacterType::Gladiator}, false), IsEmpty());  // but it can be had, and he hears of it later
  EXPECT_EQ(GetRemainingPurchases("zimo_aos_shop_growth_" + std::to_string(int(CharacterType::Gladiator))), 1);
  Rest();
  Hooks::Get().CheckOnEnterOutGamePage(true);
  EXPECT_THAT(Seen(1), ElementsAre("growth_11006"));

  // During a lesson it only goes on sale.
  Session::Current().CurrentTutorial = Tutorial_RecruitHero_Special;
  UserDataManager::UserHeroData.AddHeroCard(CharacterType::Monk, 1);
  CheckPackage_HeroGrowth_NewHero(CharacterType::Monk);
  EXPECT_FALSE(UIPopup_PackageRecommend::GetActive());
  EXPECT_EQ(GetRemainingPurchases("zimo_aos_shop_growth_" + std::to_string(int(CharacterType::Monk))), 1);
  Session::Current().CurrentTutorial = None;
  // He hears of it after all lessons, and again if the game and not he has closed it.
  Rest();
  Hooks::Get().CheckOnEnterOutGamePage(true);
  world->Step(0.5);
  ASSERT_TRUE(UIPopup_PackageRecommend::GetActive());
  Travel::Get().Reload();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  for (const bool isNews : {true, false}) {
    Rest();
    Hooks::Get().CheckOnEnterOutGamePage(true);
    EXPECT_EQ(Seen(1), isNews ? std::vector<std::string>{"growth_12002"} : std::vector<std::string>());
  }
}

// Whoever is called to see a new branch looks at that first.
TEST_F(Offers, NewsComeFirst) {
  Come();
  Seen();
  Session::Current().CurrentTutorial = Tutorial_RecruitHero_Special;
  UserDataManager::UserHeroData.AddHeroCard(CharacterType::Monk, 1);
  CheckPackage_HeroGrowth_NewHero(CharacterType::Monk);
  Session::Current().CurrentTutorial = None;
  UserDataManager::AddNewOpenChapter(3);
  for (const bool isNew : {true, false}) {
    ComeBack(StageType::Normal, 3, 5, true);
    EXPECT_EQ(Seen(), isNew ? std::vector<std::string>() : std::vector<std::string>{"growth_12002"});
    EXPECT_FALSE(UserDataManager::IsNewOpenChapter());
  }
}
}  // namespace
