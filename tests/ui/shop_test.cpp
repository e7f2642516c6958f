// The shop in the running game: what its cells show, and what a tap does.
#include "ui/screens/shop/shop.h"

#include <gmock/gmock.h>

#include "engine/files/folders.h"
#include "engine/view/widgets/input.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_changes.h"
#include "players/player.h"
#include "reports.h"
#include "tables/character.h"
#include "tables/shop.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/shop/audition.h"
#include "ui/screens/shop/odds.h"
#include "ui/screens/shop/recruit_result.h"
#include "ui/screens/shop/shop_recruits.h"
#include "ui/screens/shop/small_shops.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using enum CurrencyType;

namespace {
struct ShopPageTest : testing::Test {
  ShopPageTest() {
    BuildSampleGame(world);
    AdsManager::Instance()->seconds = 1;
    const double start = TimeManager::Instance()->clock.utc();
    TimeManager::Instance()->clock.utc = [this, start] { return start + later + world.time.real; };
    Input::Get().Tap(world, "Menu/Shop");
    world.Step(0.5);
  }
  ~ShopPageTest() { EXPECT_THAT(reports, IsEmpty()); }

  static UserResourceData& Owned() { return UserDataManager::UserResourceData; }
  static void SetAmount(CurrencyType type, int amount) {
    Owned().ResetCurrency(type);
    Owned().AddCurrency(type, amount);
    UserResourceManager::RefreshResource(type);
  }
  template <class Cell>
  Cell& Find(const std::string& shopID) {
    for (Cell* cell : world.Root().All<Cell>(true))
      if (cell->shopID == shopID) return *cell;
    throw std::runtime_error("no " + shopID);
  }
  static std::string Face(const UIPart& cell) {  // what its button says
    const Object& buy = *cell.Owner().Find("buy");
    for (const char* face : {"go_Price", "go_Free", "go_Wait"})
      if (buy.Find(face)->IsActive()) return face;
    return "";
  }
  void Buy(const UIPart& cell) {
    const Object& buy = *cell.Owner().Find("buy");
    for (const char* face : {"go_Price", "go_Free"})
      if (buy.Find(face)->IsActive()) return buy.Find<Button>(face)->Click(), world.Step(0.1);
  }
  void Choose(ShopPage page) {
    UIOutGame_MenuPage_Shop::Instance()->PageController().SetPage(int(page));
    world.Step(0.1);
  }

  Reports reports;
  TemporaryFolders folders;
  double later = 0;  // seconds that pass without being played
  World world;
};

TEST_F(ShopPageTest, ACellFollowsItsOffer) {
  const std::string bells = "zimo_aos_shop_package_recruit_01";
  auto& package = Find<UIItem_Shop_Package>(bells);
  SetAmount(Gem, 2 * Table_Shop::Instance()->GetTableShopPackageData(bells)->Price.ToInt());
  Buy(package);
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
  EXPECT_EQ(package.Owner().Find<Label>("txt_Count")->text, "1/2 left");
  UIPopup_RewardReceived::CloseIfOpen();
  world.Step(0.1);
  Buy(package);
  EXPECT_EQ(Face(package), "go_Wait");
  UIPopup_RewardReceived::CloseIfOpen();

  // An advert's offer is the same one on the page and in a small shop.
  Choose(ShopPage::Asset);
  UIPopup_PurchaseSmallShop_Gem::Open();
  auto& onPage = Find<UIItem_Shop_SlotItem>("Gem_01");
  EXPECT_EQ(Face(onPage), "go_Free");
  const BigInteger gems = Owned().GetRealCurrency(Gem);
  for (UIItem_Shop_SlotItem* cell : world.Root().All<UIItem_Shop_SlotItem>(true))
    if (cell->shopID == "Gem_01") Buy(*cell);  // the second tap comes while the advert runs
  world.Step(3);
  EXPECT_EQ(Owned().GetRealCurrency(Gem) - gems, Table_Shop::Instance()->GetTableShopPriceData("Gem_01")->Reward);
  EXPECT_EQ(Face(onPage), "go_Wait");
  later = TimeManager::Day;
  world.Step(2);
  EXPECT_EQ(Face(onPage), "go_Free");
}

TEST_F(ShopPageTest, ShowsWhatThePlayerCanHave) {
  // An offer of the moment has a cell as long as it runs.
  const std::string offer = "zimo_aos_shop_growth_12001";
  UserDataManager::SetShopRefillTime(offer, TimeManager::GetCurrentTime(true) + 100);
  UserDataManager::UserShopData.RefillPackageCount(offer);
  auto& cell = Find<UIItem_Shop_Package>(offer);
  EXPECT_TRUE(cell.Owner().IsShown());
  later = 100;
  world.Step(2);
  EXPECT_FALSE(cell.Owner().IsShown());

  // They stand as they came, and so they do after a new start.
  const auto end = [](int left) { return TimeManager::GetCurrentTime(true) + left; };
  const std::vector<std::string> offers = {"zimo_aos_shop_growth_12003", "zimo_aos_shop_growth_12002",
                                           "zimo_aos_shop_growth_12004"};
  for (const int came : {1, 0, 2}) {
    UserDataManager::SetShopRefillTime(offers[size_t(came)], end(100 + came));
    UserDataManager::UserShopData.RefillPackageCount(offers[size_t(came)]);
  }
  std::vector<std::string> stand;
  for (const UIItem_Shop_Package* each : world.Root().Find("Offers")->All<UIItem_Shop_Package>())
    stand.push_back(each->shopID);
  EXPECT_EQ(stand, offers);

  // One for a level comes with it.
  auto& stones = Find<UIItem_Shop_Package>("zimo_aos_shop_package_stone_02");
  for (const int level : {9, 10}) {
    UserDataManager::SetLevel(level);
    EXPECT_EQ(stones.Owner().IsShown(), level == 10);
  }
  // One for legends comes with the first piece of them, which a bell may bring.
  auto& pieces = Find<UIItem_Shop_Package>("zimo_aos_shop_package_legendpiece_01");
  SetAmount(HeroPiece_Legend, 0);
  EXPECT_FALSE(pieces.Owner().IsShown());
  SetAmount(HeroPiece_Legend, 1);
  EXPECT_TRUE(pieces.Owner().IsShown());
  EXPECT_EQ(pieces.Owner().Find<Label>("MainItem/txt_Currency")->text, "10");
  EXPECT_EQ(pieces.Owner().All<UIItem_Shop_Reward>().size(), 2u);  // and the other one, once each

  // The free gift of the day calls from the first page.
  EXPECT_TRUE(HasShopBadge(ShopPage::Package));
  Buy(*world.Root().All<UIItem_Shop_SlotItem_DailyShop>()[0]);
  EXPECT_FALSE(HasShopBadge(ShopPage::Package));
  UIPopup_RewardReceived::CloseIfOpen();

  // The largest draw that the tickets pay, and the promise that comes with it.
  Choose(ShopPage::Hero);
  auto& bell = *world.Root().Find("Bells")->All<UIItem_Shop_Gotcha>()[0];
  for (const auto& [tickets, title] : {std::pair(0, "Recruit x1"), {9, "Recruit x1"}, {10, "Recruit x10"}}) {
    SetAmount(HeroTicket_Silver, tickets);
    EXPECT_EQ(bell.Owner().Find<Label>("txt_Titles")->text, title);
    EXPECT_EQ(bell.Owner().Find("go_Noti")->IsActive(), tickets > 0);
  }
  for (const int tickets : {0, 10}) {  // from another page of the shop
    Choose(ShopPage::Package);
    SetAmount(HeroTicket_Silver, tickets);
    Choose(ShopPage::Hero);
    EXPECT_EQ(bell.Owner().Find<Label>("txt_Titles")->text, tickets ? "Recruit x10" : "Recruit x1");
    EXPECT_EQ(bell.Owner().Find("go_Noti")->IsActive(), tickets > 0);
  }
  UserShopData& shop = UserDataManager::UserShopData;
  bell.Owner().Find<Button>("go_Price")->Click();
  const int due = 10 - shop.GetGotchaCount(Hero_Silver);
  EXPECT_THAT(bell.Owner().Find<Label>("txt_PitySystem")->text, HasSubstr(std::to_string(due) + " to go"));
  UIPopup_HeroRecruitResult::CloseIfOpen();
  ClosePopup("UIPopup_PackageRecommend");  // who came, or more bells
  world.Step(0.1);
  SetAmount(HeroTicket_Silver, 150);
  EXPECT_EQ(bell.Owner().Find<Label>("txt_Currency")->text, "99+/10");

  // A counter leads to where more of it is sold.
  Input::Get().Tap(world, "goldCount");
  world.Step(1);
  EXPECT_EQ(UIOutGame_MenuPage_Shop::Instance()->PageController().CurrentPage, int(ShopPage::Asset));
  const auto& page = *UIOutGame_MenuPage_Shop::Instance()->PageController().GetPage<UIOutGame_Shop_Page>(2);
  EXPECT_LT(page.Owner().Get<Scroll>()->Position().y, 0.9f);
  Choose(ShopPage::Package);
  EXPECT_EQ(page.Owner().Get<Scroll>()->Position().y, 1);

  // The menu hides no offer at the end of a page.
  const float menu = Box::Find(*world.Root().Find("Menu"))->CanvasArea().max.y;
  for (const ShopPage each : {ShopPage::Package, ShopPage::Hero, ShopPage::Asset}) {
    Choose(each);
    const Object& shown =
        UIOutGame_MenuPage_Shop::Instance()->PageController().GetPage<UIOutGame_Shop_Page>(int(each))->Owner();
    shown.Get<Scroll>()->SetPosition({0, 0});
    world.Step(0.1);
    EXPECT_GT(Box::Find(*shown.Find("Content")->Children().back())->CanvasArea().min.y, menu) << Name(each);
  }
}

TEST_F(ShopPageTest, TheCurtainFallsOverAnOldAudition) {
  Choose(ShopPage::Hero);
  UserShopData& shop = UserDataManager::UserShopData;
  EXPECT_TRUE(shop.IsSpecialRecruitState);
  shop.SetSpecialRecruitState(false);  // the time is over
  EXPECT_FALSE(shop.IsSpecialRecruitState);
  world.Step(0.7);
  EXPECT_TRUE(shop.IsSpecialRecruitState);

  Choose(ShopPage::Package);  // nobody looks
  shop.SetSpecialRecruitState(false);
  world.Step(2);
  EXPECT_FALSE(shop.IsSpecialRecruitState);
  SetAmount(Gem, 600);
  UserDataManager::SetSpecialRecruitTime(TimeManager::GetCurrentTime(true) + 100);  // the clock was set back
  Choose(ShopPage::Hero);
  EXPECT_TRUE(shop.IsSpecialRecruitState);
  EXPECT_EQ(Owned().GetRealCurrency(Gem), 600);
}

TEST_F(ShopPageTest, NewHeroesIntroduceThemselvesOnce) {
  using Result = UIPopup_HeroRecruitResult;
  using enum CharacterType;
  const auto open = [&] {
    SetAmount(HeroTicket_Gold, 3);
    Result::CloseIfOpen();
    Result::Open(HeroTicket_Gold, Hero_Gold, std::vector{Knight, Pirate, Rose, Archer}, std::vector{Pirate, Archer},
                 std::vector<int>());
  };
  std::vector<std::string> introduced;
  const auto next = [&] {
    for (const char* tier : {"Normal", "Epic"})
      if (IsPopupOpen("UIPopup_NewHeroInfo_" + std::string(tier))) {
        introduced.push_back(tier);
        ClosePopup("UIPopup_NewHeroInfo_" + std::string(tier));
        return;
      }
  };
  open();
  world.Step(0.35);  // before any card
  for (int i = 0; i < 3; ++i) next();
  EXPECT_THAT(introduced, ElementsAre("Epic", "Normal"));
  world.Step(3.4);
  EXPECT_TRUE(Result::Instance()->Owner().Find("OK")->IsShown());
  next();
  EXPECT_EQ(introduced.size(), 2);

  // Who can't wait still meets them, and sees everything then.
  open();
  world.Step(0.2);
  Input::Get().Tap(world, "Skip");
  world.Step(0.1);
  EXPECT_FALSE(Result::Instance()->Owner().Find("OK")->IsShown());
  for (int i = 0; i < 3; ++i) next();
  EXPECT_EQ(introduced.size(), 4);
  EXPECT_TRUE(Result::Instance()->Owner().Find("OK")->IsShown());

  // The next recruit takes its place.
  Object& again = *Result::Instance()->Owner().Find("m_slotItem_Gold");
  UserDataManager::UserShopData.ResetDailyShopInfo();  // at midnight the whole shop is drawn anew
  EXPECT_TRUE(again.IsShown());
  EXPECT_FALSE(Result::Instance()->Owner().Find("m_slotItem_Silver")->IsShown());
  again.Find<Button>("go_Price")->Click();
  world.Step(0.1);
  EXPECT_EQ(Owned().GetRealCurrency(HeroTicket_Gold), 2);
  EXPECT_TRUE(Result::GetActive());
}

TEST_F(ShopPageTest, TheBackKeyFirstShowsWhoCame) {
  using Result = UIPopup_HeroRecruitResult;
  const auto back = [this] {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world.Step(0.1);
  };
  Result::Open(HeroTicket_Gold, Hero_Gold, std::vector(10, CharacterType::Knight), std::vector<CharacterType>(),
               std::vector<int>());
  world.Step(0.3);
  back();
  ASSERT_TRUE(Result::GetActive());
  world.Step(0.3);
  for (const auto* card : Result::Instance()->Owner().All<UIItem_Slot_Hero_Currency>())
    EXPECT_GT(card->Owner().Parent()->Scale().x, 0.9f);
  back();
  EXPECT_FALSE(Result::GetActive());
}

TEST_F(ShopPageTest, RerollsThatAreUsedUpLookDisabled) {
  SetAmount(Crystal, 1000);
  const std::vector<Button*> buttons = {world.Root().Find<Button>("ByAdvert"), world.Root().Find<Button>("ByMoney")};
  for (Button* button : buttons)
    for (const bool isLeft : {true, true, false}) {
      EXPECT_EQ(button->IsEnabled(), isLeft);
      button->Click();
      world.Step(2);
    }
  later = TimeManager::Day;
  world.Step(2);
  for (const Button* button : buttons) EXPECT_TRUE(button->IsEnabled());
}

TEST_F(ShopPageTest, WhoIsOfferedIsNewOrKnown) {
  using enum CharacterType;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes = {};
  heroes.AddHeroCard(Knight, 1);
  Choose(ShopPage::Hero);
  UserDataManager::UserShopData.HeroSpecialRecruitDataDictionary = {{1, {Knight, 4}}, {2, {Rose, 3}}, {3, {Pirate, 2}}};
  Choose(ShopPage::Hero);
  const std::vector<UIShopPerformer*> stage = world.Root().Find("Audition")->All<UIShopPerformer>();
  const auto isNew = [](const UIPart& cell) { return cell.Owner().Find("go_LevelNew")->IsActive(); };
  EXPECT_FALSE(isNew(*stage[0]));
  EXPECT_FALSE(isNew(*stage[1]));  // a legend's pieces
  EXPECT_TRUE(isNew(*stage[2]));
  for (UIShopPerformer* performer : stage) {
    performer->Owner().Get<Button>()->Click();
    EXPECT_EQ(IsPopupOpen("UIPopup_HeroInfo"), performer != stage[1]);
    ClosePopup("UIPopup_HeroInfo");
  }
  UIItem_Shop_Reward& goods = *world.Root().Find("Offers")->Parent()->All<UIItem_Shop_Reward>(true)[0];
  goods.Show(Hero, {int(Pirate)});
  EXPECT_TRUE(isNew(goods));
  heroes.AddHeroCard(Pirate, 1);
  EXPECT_FALSE(isNew(goods));
  EXPECT_FALSE(isNew(*stage[2]));
}

TEST_F(ShopPageTest, ASmallShopClosesOverItsBundle) {
  SetAmount(Gem, 600);
  UserDataManager::UserShopData.RefillPackageCount("zimo_aos_shop_package_recruit_01");
  UIPopup_PurchaseSmallShop_Bell::Open();
  world.Step(0.6);
  Buy(*UIPopup_PurchaseSmallShop_Bell::Instance()->Owner().All<UIItem_Shop_Package>()[0]);
  EXPECT_FALSE(UIPopup_PurchaseSmallShop_Bell::GetActive());
  EXPECT_TRUE(UIPopup_RewardReceived::GetActive());
}

TEST_F(ShopPageTest, TheAuditionShowsWhatWasDrawn) {
  using Popup = UIPopup_HeroRecruit_Special;
  SetAmount(HeroTicket_Crystal, 10);
  Choose(ShopPage::Hero);
  UserShopData& shop = UserDataManager::UserShopData;
  using enum CharacterType;
  for (const CharacterType hero : {Knight, Pirate}) UserDataManager::UserHeroData.AddHeroCard(hero, 1);
  shop.HeroSpecialRecruitDataDictionary = {{1, {Knight, 4}}, {2, {Rose, 3}}, {3, {Pirate, 2}}};
  Changed(PlayerTopic::SpecialRecruit).Emit();
  world.Root().All<UIShopPerformer>()[1]->Owner().Get<Button>()->Click();  // a legend comes in pieces
  EXPECT_TRUE(IsPopupOpen("UIPopup_CurrencyBubbleDesc"));
  ClosePopup("UIPopup_CurrencyBubbleDesc");
  Input::Get().Tap(world, "go_RecruitButton");
  world.Step(0.5);
  ASSERT_TRUE(Popup::GetActive());
  Object& popup = Popup::Instance()->Owner();
  popup.Find<Button>("Multiply3/go_DisableMultiply")->Click();
  world.Step(0.3);
  EXPECT_EQ(popup.Find<Label>("txt_Counts")->text, "x12");

  popup.Find<Button>("go_ButtonRecruit")->Click();
  EXPECT_EQ(Owned().GetRealCurrency(HeroTicket_Crystal), 7);  // all is done before anything moves
  EXPECT_EQ(CountSpecialRecruits(), 1);
  world.Step(1);
  Popup::Instance()->Close();  // not yet
  popup.Find<Button>("go_ButtonRecruit")->Click();
  EXPECT_EQ(CountSpecialRecruits(), 1);
  popup.Find<Button>("go_Skip")->Click();
  world.Step(1);
  EXPECT_TRUE(Popup::Instance()->NamePlate().IsShown());
  popup.Find<Button>("go_BlockTouch")->Click();
  world.Step(0.1);
  EXPECT_EQ(popup.Find<Label>("txt_Recruit")->key, "Button_OneMore");

  // After the second nobody else is drawn; others come for nothing.
  popup.Find<Button>("go_ButtonRecruit")->Click();
  world.Step(10);  // who waits long enough sees it without a tap
  popup.Find<Button>("go_BlockTouch")->Click();
  world.Step(0.1);
  EXPECT_FALSE(Popup::Instance()->ButtonRecruit().IsShown());
  popup.Find<Button>("Odds")->Click();
  EXPECT_TRUE(UIPopup_HeroRecruit_GotchaTable::GetActive());
  UIPopup_HeroRecruit_GotchaTable::CloseIfOpen();
  const BigInteger gems = Owned().GetRealCurrency(Gem);
  popup.Find<Button>("go_ButtonRetry")->Click();
  world.Step(2);
  EXPECT_EQ(CountSpecialRecruits(), 0);
  EXPECT_EQ(Owned().GetRealCurrency(Gem), gems);
  Popup::Instance()->Close();
  EXPECT_FALSE(Popup::GetActive());

  // The game may end while a new hero introduces himself.
  SetAmount(HeroTicket_Crystal, 1);
  shop.HeroSpecialRecruitDataDictionary = {{1, {Monk, 1}}};
  Popup::Open();
  Object& last = Popup::Instance()->Owner();
  last.Find<Button>("go_ButtonRecruit")->Click();
  last.Find<Button>("go_Skip")->Click();
  world.Step(1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_NewHeroInfo_Epic"));
  last.Destroy();
  world.Step(0.1);
}

TEST_F(ShopPageTest, AuditionsTellHowFarTheirHeroesAre) {
  using enum CharacterType;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes = {};
  heroes.HeroCardLevelDictionary = {{Knight, 24}, {Archer, 60}};
  heroes.HeroCardAwakeDictionary = {{Knight, 2}, {Archer, 4}};
  heroes.HeroCardCountDictionary = {{Knight, 5}};
  UserDataManager::UserShopData.RerollSpecialRecruit();
  UserDataManager::UserShopData.HeroSpecialRecruitDataDictionary = {{1, {Knight, 1}}, {2, {Archer, 1}}, {3, {Monk, 1}}};
  UIPopup_HeroRecruit_Special::Open();
  Object& popup = UIPopup_HeroRecruit_Special::Instance()->Owner();
  const auto seen = [&] {
    std::vector<std::string> seen;
    for (const UIHeroProgress* hero : popup.All<UIHeroProgress>())
      seen.push_back(FormatText("{0}, {1} stars, {2:F2}", hero->Owner().Find<Label>("txt_Level")->text,
                                hero->Owner().Find<Label>("txt_Stars")->text,
                                hero->Owner().Find<Image>("img_Progress")->amount));
    return seen;
  };
  const int needed = Table_Character::Instance()->GetAwakeNeedCardCount(Tier::Normal, 2);
  const std::string knight = FormatText(" 2 stars, {0:F2}", 5.f / float(needed));
  EXPECT_THAT(seen(), ElementsAre("Lv 24," + knight, "Lv 60, 4 stars, 1.00"));
  heroes.UpgradeLevelHeroCard(Knight);  // on the page that a tap on him opens
  world.Step(0.1);
  EXPECT_THAT(seen(), ElementsAre("Lv 25," + knight, "Lv 60, 4 stars, 1.00"));

  // What was drawn is nobody's business before the light has found him.
  SetAmount(HeroTicket_Crystal, 1);
  UserDataManager::UserShopData.HeroSpecialRecruitDataDictionary = {{1, {Knight, 1}}};
  popup.Find<Button>("go_ButtonRecruit")->Click();
  EXPECT_EQ(heroes.GetHeroCardCount(Knight), 6);
  world.Step(1);
  EXPECT_THAT(seen(), testing::Contains("Lv 25," + knight));
  popup.Find<Button>("go_Skip")->Click();
  world.Step(1);
  popup.Find<Button>("go_BlockTouch")->Click();
  world.Step(0.1);
  EXPECT_THAT(seen(), Not(testing::Contains("Lv 25," + knight)));
}

TEST_F(ShopPageTest, WhoNeedsNoCardsIsOfferedAsSpirits) {
  UserHeroData& heroes = UserDataManager::UserHeroData;
  UserShopData& shop = UserDataManager::UserShopData;
  const auto names = [&] {
    std::vector<std::string> names;
    for (const UIItem_Shop_SlotItem_DailyShop* cell : world.Root().All<UIItem_Shop_SlotItem_DailyShop>())
      if (Function::IsHeroCard(
              Table_Shop::Instance()
                  ->GetTableDailyShopData(cell->ShopItemNo, shop.GetDailyShopInfo(cell->ShopItemNo)->ItemNo)
                  ->RewardType))
        names.push_back(cell->Owner().Find<Label>("txt_Name")->text);
    return names;
  };
  Choose(ShopPage::Package);
  ASSERT_FALSE(names().empty());
  EXPECT_THAT(names(), testing::Each(Not(testing::EndsWith("spirit"))));
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList()) {
    heroes.AddHero(hero, 1);
    heroes.HeroCardAwakeDictionary[hero] = 4;
  }
  Changed(PlayerTopic::Heroes).Emit();
  EXPECT_THAT(names(), testing::Each(testing::EndsWith("spirit")));
}

// Their cards hang over the others, as large as they are, and a tap ends that for all of them.
TEST_F(ShopPageTest, LegendsAmongOthersStayOnTheScreen) {
  using enum CharacterType;
  const std::vector<CharacterType> heroes{Rose, Knight, Knight, Hades, Knight, Knight, Rose, Knight, Knight, Hades};
  UIPopup_HeroRecruitResult::Open(HeroTicket_Gold, Hero_Gold, heroes, std::vector<CharacterType>(), std::vector<int>());
  Object& popup = UIPopup_HeroRecruitResult::Instance()->Owner();
  const Rect screen = Box::Find(popup)->CanvasArea();
  const auto largest = [&] {
    float width = 0;
    for (const UIItem_Slot_Hero_Currency* card : popup.All<UIItem_Slot_Hero_Currency>()) {
      const Rect area = Box::Find(card->Owner())->CanvasArea();
      EXPECT_GE(area.min.x, screen.min.x);
      EXPECT_LE(area.max.x, screen.max.x);
      width = std::max(width, area.Size().x);
    }
    return width;
  };
  float width = 0;
  for (int frame = 0; frame < 30; ++frame, world.Frame(1 / 60.0)) width = std::max(width, largest());
  EXPECT_GT(width, 600);
  world.Step(0.5);
  popup.Find<Button>("Skip")->Click();
  world.Step(0.12);
  EXPECT_LT(largest(), 300);
}

TEST_F(ShopPageTest, EverybodyWhoComesHasACard) {
  for (int count = 1; count <= 21; ++count) {
    UIPopup_HeroRecruitResult::Open(HeroTicket_Gold, Hero_Gold, std::vector(size_t(count), CharacterType::Knight),
                                    std::vector<CharacterType>(), std::vector<int>());
    const Object& cards = *UIPopup_HeroRecruitResult::Instance()->Owner().Find("m_content");
    EXPECT_EQ(cards.All<UIItem_Slot_Hero_Currency>(true).size(), size_t(count));
    UIPopup_HeroRecruitResult::CloseIfOpen();
  }
}

// A product that gives something else from now on looks like that, and a hero's number is no amount.
TEST_F(ShopPageTest, ProductsLookLikeWhatTheyGive) {
  for (const auto& [goods, value, picture] :
       {std::tuple{Hero_Card_Epic, 12001, SpriteManager::GetCharacterSprite(CharacterType(12001), -2)},
        {Relic, 1210002, SpriteManager::GetRelicSprite("Relic_210002")},
        {RelicTicket_Gold, 1, SpriteManager::GetSprite(RelicTicket_Gold)}}) {
    for (TableShopPriceData& row : Table_Shop::Instance()->ShopPriceData)
      if (row.ShopID == "Item_Heal_01") row.RewardType = goods, row.Reward = value;
    auto& cell = Find<UIItem_Shop_SlotItem>("Item_Heal_01");
    cell.Refresh();
    EXPECT_EQ(cell.Owner().Find<Label>("txt_Reward")->text, "x1");
    EXPECT_EQ(cell.Owner().Find<Image>("img_Reward")->picture, picture);
  }
}

// Whatever they cost: a bell offers the largest draw that can be paid, and calls nobody who can't pay any.
TEST_F(ShopPageTest, BellsOfferWhatTheirPricesAllow) {
  Choose(ShopPage::Hero);
  for (TableShopPriceData& row : Table_Shop::Instance()->ShopPriceData)
    if (row.PriceType == HeroTicket_Silver) row.Price *= 2;
  const Object& bell = *world.Root().Find("Silver");
  for (const auto& [owned, left] : {std::pair{1, 1}, {2, 0}, {15, 13}, {20, 0}, {25, 5}}) {
    SetAmount(HeroTicket_Silver, owned);
    world.Step(0.1);
    EXPECT_EQ(bell.Find("go_Noti")->IsActive(), owned > 1) << owned;
    bell.Find<Button>("buy/go_Price")->Click();
    world.Step(0.1);
    EXPECT_EQ(Owned().GetRealCurrency(HeroTicket_Silver), left) << owned;
    if (const auto* result = UIPopup_HeroRecruitResult::Instance()) {
      EXPECT_EQ(result->Owner().Find("m_slotItem_Silver")->IsActive(), left > 1) << owned;
    }
    UIPopup_HeroRecruitResult::CloseIfOpen();
    UIPopup_PurchaseSmallShop_Bell::CloseIfOpen();
    world.Step(0.1);
  }
}

TEST_F(ShopPageTest, TheListedChancesAreThoseOfTheDraw) {
  for (const CurrencyType recruit : {Hero_Silver, Hero_Gold, Hero_Special, Relic_Silver, Relic_Gold}) {
    float sum = 0;
    for (const std::vector<GotchaTableData>& tier : GetDropRates(recruit))
      for (const GotchaTableData& row : tier) sum += row.ratio;
    EXPECT_NEAR(sum, 100, 0.01) << Name(recruit);
  }
  for (const CurrencyType recruit : {Hero_Silver, Hero_Gold, Hero_Special}) {  // there may be none from silver bells
    const std::vector<GotchaTableData> legends = GetDropRates(recruit)[3];
    ASSERT_EQ(legends.size(), 1) << Name(recruit);
    EXPECT_EQ(legends[0].currency, HeroPiece_Legend);
  }
  EXPECT_THAT(GetDropRates(Gold), testing::Each(IsEmpty()));
  UIPopup_HeroRecruit_GotchaTable::Open("", Hero_Gold);
  world.Step(0.1);
  const auto& table = UIPopup_HeroRecruit_GotchaTable::Instance()->Owner();
  EXPECT_EQ(table.Find<Label>("txt_Ratio")->text, "5.71%");
}
}  // namespace
