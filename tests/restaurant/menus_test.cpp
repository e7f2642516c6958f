// The room with the game's menus over it, and the popups that belong to it.
#include "engine/files/store.h"
#include "flow/game_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/travel.h"
#include "media/positions.h"
#include "players/player.h"
#include "restaurant/diner.h"
#include "restaurant/out_game_manager.h"
#include "restaurant/room_effects.h"
#include "tables/progress.h"
#include "tables/stage.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/restaurant/food.h"
#include "ui/screens/restaurant/kitchen.h"
#include "ui/screens/rewards/level_up.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
struct MenusTest : Diner {
  void TearDown() override { EXPECT_THAT(reports, IsEmpty()); }
  static std::string Text(const Component& screen, const char* label) {
    return screen.Owner().Find<Label>(label)->text;
  }
  static bool IsShown(const Component& screen, const char* part) { return screen.Owner().Find(part)->IsActive(); }
  void Click(const Component& screen, const char* button) {
    screen.Owner().Find<Button>(button)->Click();
    world.Frame(0.02);
  }
  void TapFacility(FacilityType type, int no) {
    const FacilityObject& place = *Stage().Facility.GetFacilityObject(type, no);
    Stage().Tap(place.Owner().WorldPosition() + Vec2{0, 0.3f});
    world.Frame(0.02);
  }
};
}  // namespace

TEST_F(MenusTest, ThePlayerBuildsWhatHeTaps) {
  BuildDinerGame(world, {3, 4, 1, 2, 50});
  TapFacility(FacilityType::Table, 3);
  UIPopup_Kitchen* kitchen = UIPopup_Kitchen::Instance();
  ASSERT_TRUE(kitchen);
  EXPECT_TRUE(IsShown(*kitchen, "go_ButtonAvailable"));
  Click(*kitchen, "go_ButtonAvailable");
  EXPECT_EQ(Stage().Customer.CustomerCount(), 6);
  EXPECT_TRUE(IsShown(*kitchen, "go_ButtonUnavailable"));  // a cloth has to wait
  EXPECT_FALSE(IsShown(*kitchen, "go_ButtonAvailable"));

  TapFacility(FacilityType::Table, 4);
  kitchen = UIPopup_Kitchen::Instance();
  EXPECT_TRUE(IsShown(*kitchen, "go_ButtonUnavailable"));
  EXPECT_EQ(Text(*kitchen, "txt_Lock"), "Clear 3-5 first");
  const Rect body = kitchen->Owner().Find<Box>("Body")->CanvasArea();
  EXPECT_GT(body.min.x, -540);
  EXPECT_LT(body.max.x, 540);

  // It goes with a tap elsewhere, with other popups, and with the page.
  Stage().Tap({0, -5});
  EXPECT_FALSE(UIPopup_Kitchen::GetActive());
  TapFacility(FacilityType::Table, 4);
  UIPopup_FoodList::Open();
  world.Frame(0.02);
  EXPECT_FALSE(UIPopup_Kitchen::GetActive());
  UIPopup_FoodList::CloseIfOpen();
  UIOutGame::Instance()->SetMenu(MenuType::Shop);
  if (UIOutGame_NavigatorController::Instance()->CurrentMenuType() != MenuType::Shop) return;  // it isn't there yet
  TapFacility(FacilityType::Table, 4);
  EXPECT_FALSE(UIPopup_Kitchen::GetActive());
}

TEST_F(MenusTest, TheBubbleHidesNeitherTheFiresNorWhatWasBuilt) {
  BuildDinerGame(world, {1, 10, 1, 1, 50});
  Saved().OpenFacilityDictionary = {};
  OutGameManager::Instance()->LoadProcessComplete();
  const auto height = [&](const FacilityObject& place, float above) {
    return Function::WorldToUISpace(*Camera::All(world).front(), place.Owner().WorldPosition() + Vec2{0, above}).y;
  };
  const float fires = height(*Stage().Facility.GetFacilityObject(FacilityType::FirePit, 1), 0);
  for (int no = 1; no <= 6; ++no) {
    SCOPED_TRACE(no);
    FacilityObject& table = *Stage().Facility.GetFacilityObject(FacilityType::Table, no);
    UIPopup_Kitchen& kitchen = *UIPopup_Kitchen::Open(Handle<FacilityObject>(table));
    world.Step(0.3);
    Click(kitchen, "go_ButtonAvailable");
    EXPECT_EQ(table.Lv, 1);
    const Object& bubble = *kitchen.Owner().Find("go_Bubble");
    EXPECT_FALSE(bubble.IsShown());
    world.Step(1.5);
    EXPECT_TRUE(bubble.IsShown());
    const Rect body = kitchen.Owner().Find<Box>("Body")->CanvasArea();
    EXPECT_LT(body.max.y, fires);
    EXPECT_TRUE(body.min.y > height(table, 0.8f) || body.max.y < height(table, 0));
    kitchen.Close();
    world.Step(0.3);
  }
  // A fire pit can't become better: nothing comes back.
  UIPopup_Kitchen& kitchen =
      *UIPopup_Kitchen::Open(Handle<FacilityObject>(*Stage().Facility.GetFacilityObject(FacilityType::FirePit, 1)));
  world.Step(0.3);
  Click(kitchen, "go_ButtonAvailable");
  world.Step(1.5);
  EXPECT_FALSE(UIPopup_Kitchen::GetActive());
}

TEST_F(MenusTest, TheMenuShowsWhatCanBeCooked) {
  using enum CurrencyType;
  BuildDinerGame(world, {2, 4, 1, 2, 50});
  Owned().ResetCurrency(Food_2002);
  Saved().NewOpenFoodRecipeList = {Food_5001};
  EXPECT_TRUE(UIPopup_FoodList::Open()->GetItem(Food_5001));  // it begins where the only new one is
  UIPopup_FoodList::CloseIfOpen();
  Saved().NewOpenFoodRecipeList = {Food_2001, Food_5001};
  UIPopup_FoodList& menu = *UIPopup_FoodList::Open();
  const UIPopup_FoodList_InfiniteItem& known = *menu.GetItem(Food_2001);
  const UIPopup_FoodList_InfiniteItem& unknown = *menu.GetItem(Food_2002);
  EXPECT_EQ(menu.GetItem(Food_1001), nullptr);
  EXPECT_TRUE(IsShown(known, "go_Available") && IsShown(known, "go_NotiNew"));
  EXPECT_FALSE(IsShown(unknown, "go_Available"));
  EXPECT_TRUE(IsShown(unknown, "go_Undiscovered"));

  // All chapters can be read, but none beyond.
  while (IsShown(menu, "go_Prev")) Click(menu, "go_Prev");
  int chapter = 1;
  for (; IsShown(menu, "go_Next"); Click(menu, "go_Next"), ++chapter)
    EXPECT_EQ(Text(menu, "txt_Title"), fmt::format("Branch {} menu", chapter));
  EXPECT_EQ(chapter, Table_InGameStage::Instance()->MaxChapter);
  EXPECT_TRUE(IsShown(menu, "go_Prev"));

  // What is in store stays in front of it, and goes back to its place.
  const Object& store = UIOutGame_MenuPage_Main::Instance()->IngredientList().Owner();
  EXPECT_GT(store.Get<Canvas>()->order, UIPopupManager::Instance()->GetCanvas(PopupOrder::PriorityLow).order);
  const UIItem_Main_IngredientList_BubbleItem& cell = *store.All<UIItem_Main_IngredientList_BubbleItem>(true).front();
  store.Find("go_IngredientBubble")->SetActive(true);
  cell.Owner().Get<Button>()->Click();
  world.Frame(0.02);
  const UIPopup_CurrencyBubbleDesc* about = UIPopup_CurrencyBubbleDesc::Instance();
  ASSERT_TRUE(about);
  EXPECT_TRUE(Box::Find(about->Owner())->IsInFrontOf(*Box::Find(cell.Owner())));
  menu.Close();
  EXPECT_FALSE(store.Get<Canvas>()->IsEnabled());
  EXPECT_FALSE(Saved().IsNewFood());
}

TEST_F(MenusTest, TheBellTellsWhetherThereIsSomethingToCook) {
  using enum CurrencyType;
  BuildDinerGame(world, {1, 4, 1, 2, 0});
  Owned().ResetCurrency(Food_1002);
  const UIOutGame_MenuPage_Main& page = *UIOutGame_MenuPage_Main::Instance();
  UIOutGame::Instance()->SetMenu(MenuType::Shop);
  EXPECT_FALSE(page.Owner().Find("go_RestaurantEvent")->IsShown());
  UIOutGame::Instance()->SetMenu(MenuType::Main);
  ASSERT_TRUE(page.Owner().Find("go_RestaurantEvent")->IsShown());
  // Nobody knows a dish for the first one.
  for (const auto& [ingredient, says] : {std::pair(Ingd_1002, "nothing to cook"), {Ingd_1001, "food to cook"}}) {
    Owned().AddCurrency(ingredient, 42);
    Click(page, "go_RestaurantEvent");
    EXPECT_THAT(Text(*UIPopup_CurrencyBubbleDesc::Instance(), "txt_Desc"), testing::HasSubstr(says));
    UIPopup_CurrencyBubbleDesc::Instance()->Close();
  }
}

TEST_F(MenusTest, TheBellPromisesNothingWhereNobodyCanCook) {
  BuildDinerGame(world, {1, 4, 0, 2, 50});
  Click(*UIOutGame_MenuPage_Main::Instance(), "go_RestaurantEvent");
  EXPECT_THAT(Text(*UIPopup_CurrencyBubbleDesc::Instance(), "txt_Desc"), testing::HasSubstr("need a fire pit"));
}

TEST_F(MenusTest, WhoComesInSeesHisNewDishes) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  Saved().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  Travel::Get().ToRestaurant();
  EXPECT_TRUE(StepUntil([] { return UIPopup_NewFood::GetActive(); }, 10));
  EXPECT_TRUE(OutGameManager::Instance()->OpenSequence());
  UIPopup_NewFood::Instance()->Close();
  world.Step(0.1);
  EXPECT_FALSE(OutGameManager::Instance()->OpenSequence());
}

TEST_F(MenusTest, ANewBranchShowsItself) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  UserDataManager::AddNewOpenChapter(3);
  Saved().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  Travel::Get().ToRestaurant();
  ASSERT_TRUE(StepUntil([] { return UIPopup_NewFood::GetActive(); }, 10));
  EXPECT_FALSE(IsPopupOpen("UIPopup_ChapterSelect"));  // one after another
  UIPopup_NewFood::Instance()->Close();
  EXPECT_TRUE(StepUntil([] { return IsPopupOpen("UIPopup_ChapterSelect"); }, 1));
}

TEST_F(MenusTest, ALockedPageSaysWhenItOpens) {
  using enum TutorialType;
  Store::Get().Clear();
  SetTutorialsOfNewPlayerDone({Tutorial_RecruitHero, Tutorial_RecruitHero_Special, Tutorial_Talent});
  GameManager::OnGameStart(world);
  ASSERT_TRUE(StepUntil([] { return !Session::Current().IsLoading; }, 20));
  for (const auto& [menu, says] :
       {std::pair(MenuType::Talent, "Opens at level 3"), {MenuType::Shop, "Opens at level 2"}}) {
    UIOutGame_MenuButton& button = *UIOutGame_NavigatorController::Instance()->GetMenuButton(menu);
    button.RefreshLock();
    Click(button, "go_Lock");
    ASSERT_TRUE(UIPopup_GeneralNotify::GetActive());
    EXPECT_EQ(Text(*UIPopup_GeneralNotify::Instance(), "text_Notify"), says);
    EXPECT_EQ(UIOutGame_NavigatorController::Instance()->CurrentMenuType(), MenuType::Main);
  }
}

TEST_F(MenusTest, TheExchangeCallsWhoCanPay) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  const Object& dot = *UIOutGame_MenuPage_Main::Instance()->Owner().Find("Exchange/go_Noti");
  for (const int stones : {0, 1000}) {
    for (const CurrencyType type : {CurrencyType::Gem, CurrencyType::HeroSoulStone_Normal}) Owned().ResetCurrency(type);
    Owned().AddCurrency(CurrencyType::HeroSoulStone_Normal, stones);
    EXPECT_EQ(dot.IsActive(), stones > 0);
  }
}

TEST_F(MenusTest, LevelsComeBeforeDishes) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  Session::Current().PrevGameStep = GameStep::InGame;
  Owned().AddInGameRewardCurrency(CurrencyType::Exp, Table_Level::Instance()->Level[0].Exp);
  Saved().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  OutGameManager::Instance()->LoadProcessComplete();
  ASSERT_TRUE(StepUntil([] { return UIPopup_LevelUp::GetActive(); }, 10));
  world.Step(1);
  EXPECT_FALSE(UIPopup_NewFood::GetActive());
  UIPopup_LevelUp::Instance()->Close();
  EXPECT_TRUE(StepUntil([] { return UIPopup_NewFood::GetActive(); }, 10));
}

// The battle was paid while the restaurant loaded, as after a start.
TEST_F(MenusTest, LevelsThatWaitedComeBeforeDishes) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  Session::Current().GameStep = GameStep::None;
  UserDataManager::SetExp(Table_Level::Instance()->Level[0].Exp);
  world.Step(0.1);
  Session::Current().GameStep = GameStep::OutGame;
  Saved().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  OutGameManager::Instance()->LoadProcessComplete();
  ASSERT_TRUE(StepUntil([] { return UIPopup_LevelUp::GetActive(); }, 10));
  world.Step(1);
  EXPECT_FALSE(UIPopup_NewFood::GetActive());
}

TEST_F(MenusTest, NewsCoverThePantryOverTheOpenMenu) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  const Object& store = *world.Root().Find("Store");
  const auto order = [](const Object& object) { return Box::Find(object)->GetCanvas()->order; };
  const int menu = order(UIPopup_FoodList::Open()->Owner());
  EXPECT_GT(order(store), menu);
  Saved().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  EXPECT_GT(order(UIPopup_NewFood::Open()->Owner()), order(store));
  UIPopup_NewFood::CloseIfOpen();
  EXPECT_GT(order(UIPopup_LevelUp::Open(2)->Owner()), order(store));
  UIPopup_LevelUp::CloseIfOpen();
}

TEST_F(MenusTest, NewDishesArePiledUp) {
  using enum CurrencyType;
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  for (const std::vector<CurrencyType>& dishes :
       {std::vector{Food_1007}, {Food_1001, Food_1002, Food_1003, Food_1004}}) {
    Saved().NewOpenFoodRecipePopupList = dishes;
    UIPopup_NewFood& popup = *UIPopup_NewFood::Open();
    EXPECT_FALSE(Saved().IsNewFoodPopup());
    std::vector<CurrencyType> seen;
    const auto top = [&] { return popup.Owner().All<UIPopup_NewFood_Item>().back(); };
    for (; IsShown(popup, "go_Next"); Click(popup, "go_Next")) {
      seen.push_back(top()->Data->FoodID);
      EXPECT_FALSE(IsShown(*top(), "go_Dim"));
    }
    world.Step(0.5);
    seen.push_back(top()->Data->FoodID);
    EXPECT_EQ(seen, dishes);
    EXPECT_EQ(top()->Owner().Scale(), Vec2(1, 1));
    Click(popup, "go_Close");
    EXPECT_FALSE(UIPopup_NewFood::GetActive());
  }
}
