// The restaurant with the game's menus, and the popups that belong to it.
#include "engine/files/key_value_store.h"
#include "flow/game_manager.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/values/text_format.h"
#include "media/positions.h"
#include "players/player.h"
#include "restaurant/out_game_manager.h"
#include "restaurant/restaurant_test.h"
#include "restaurant/room_effects.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "tables/stage.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/restaurant/facility_popup.h"
#include "ui/screens/restaurant/food_popups.h"
#include "ui/screens/rewards/level_up.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// Operates the restaurant's menus by taps and clicks, and checks which popups appear, what they
// show, and which of them is in front. A test first builds a game and changes the player's data,
// then opens a popup or lets the restaurant do so, and finally looks up children of the popup by
// name. Popups are found through their static `Instance` or `GetActive`, so a test often has to
// close one before the next step can be judged. The helpers for clicks and taps play a short
// frame, so that the effects can be checked directly afterwards.
struct RestaurantMenusTest : RestaurantTest {
  // Runs after each test of this fixture, so anything in `reports` makes a test fail even if all
  // its own expectations hold.
  void TearDown() override { EXPECT_THAT(reports, IsEmpty()); }
  // `label` must name an existing child with a `Label`, because the result is dereferenced
  // directly.
  static std::string GetText(const Component& screen, const char* label) {
    return screen.Owner().Find<Label>(label)->text;
  }
  static bool IsShown(const Component& screen, const char* child) { return screen.Owner().Find(child)->IsActive(); }
  void Click(const Component& screen, const char* button) {
    screen.Owner().Find<Button>(button)->Click();
    world.PlayFrame(0.02);
  }
  // Goes through the stage with a position in the world, slightly above the origin of the
  // facility, while `Click` calls a button directly. The facility may still be locked, like table
  // 4 in the first test.
  void TapFacility(FacilityType type, int no) {
    const FacilityObject& facility = *Stage().Facility.GetFacilityObject(type, no);
    Stage().Tap(facility.Owner().WorldPosition() + Vec2{0, 0.3f});
    world.PlayFrame(0.02);
  }
};
}  // namespace

TEST_F(RestaurantMenusTest, ATapOnAFacilityOpensTheKitchenPopup) {
  BuildDinerGame(world, {3, 4, 1, 2, 50});
  TapFacility(FacilityType::Table, 3);
  UIPopup_Kitchen* kitchen = UIPopup_Kitchen::Instance();
  ASSERT_TRUE(kitchen);
  EXPECT_TRUE(IsShown(*kitchen, "go_ButtonAvailable"));
  Click(*kitchen, "go_ButtonAvailable");
  EXPECT_EQ(Stage().Customer.CustomerCount(), 6);
  EXPECT_TRUE(IsShown(*kitchen, "go_ButtonUnavailable"));  // the next level isn't available yet
  EXPECT_FALSE(IsShown(*kitchen, "go_ButtonAvailable"));

  TapFacility(FacilityType::Table, 4);
  // Fetched again, so that the checks don't depend on whether the second tap kept the popup or
  // replaced it.
  kitchen = UIPopup_Kitchen::Instance();
  EXPECT_TRUE(IsShown(*kitchen, "go_ButtonUnavailable"));
  // The expected text is put together from the game's own tables, so it holds for any language and
  // any unlocking stage.
  EXPECT_EQ(GetText(*kitchen, "txt_Lock"),
            FormatText(Translate("Desc_Facility_Lock"), 3,
                       Table_Restaurant::Instance()->GetFacilityData(3, FacilityType::Table, 4, 1)->UnlockStage));
  const Rect body = kitchen->Owner().Find<Box>("Body")->CanvasArea();
  EXPECT_GT(body.min.x, -540);
  EXPECT_LT(body.max.x, 540);

  // The popup is closed by a tap elsewhere, by another popup, and by another page.
  Stage().Tap({0, -5});
  EXPECT_FALSE(UIPopup_Kitchen::GetActive());
  TapFacility(FacilityType::Table, 4);
  UIPopup_FoodList::Open();
  world.PlayFrame(0.02);
  EXPECT_FALSE(UIPopup_Kitchen::GetActive());
  // Otherwise the food list would still be open during the next step, which is about the page
  // alone.
  UIPopup_FoodList::CloseIfOpen();
  UIOutGame::Instance()->SetMenu(MenuType::Shop);
  // Without the shop in front, the tap below would prove nothing. The kitchen popup is already
  // closed here, so what is checked is that a tap on a facility opens nothing while another page
  // is shown.
  ASSERT_EQ(UIOutGame_NavigatorController::Instance()->CurrentMenuType(), MenuType::Shop);
  TapFacility(FacilityType::Table, 4);
  EXPECT_FALSE(UIPopup_Kitchen::GetActive());
}

TEST_F(RestaurantMenusTest, TheKitchenPopupCoversNeitherFirePitsNorTheNewTable) {
  BuildDinerGame(world, {1, 10, 1, 1, 50});
  // Forgets all facilities that were built, so that a single click in the loop must bring each
  // table to level 1.
  RestaurantData().OpenFacilityDictionary = {};
  OutGameManager::Instance()->LoadProcessComplete();
  // Converts a height in the world to the canvas, where it can be compared with the area of the
  // popup. `offset` is in units of the world.
  const auto getCanvasHeight = [&](const FacilityObject& facility, float offset) {
    return Function::WorldToUISpace(*Camera::All(world).front(), facility.Owner().WorldPosition() + Vec2{0, offset}).y;
  };
  const float firePitHeight = getCanvasHeight(*Stage().Facility.GetFacilityObject(FacilityType::FirePit, 1), 0);
  for (int no = 1; no <= 6; ++no) {
    SCOPED_TRACE(no);
    FacilityObject& table = *Stage().Facility.GetFacilityObject(FacilityType::Table, no);
    UIPopup_Kitchen& kitchen = *UIPopup_Kitchen::Open(Handle<FacilityObject>(table));
    world.PlayFor(0.3);
    Click(kitchen, "go_ButtonAvailable");
    EXPECT_EQ(table.Lv, 1);
    const Object& popupBody = *kitchen.Owner().Find("go_Bubble");
    // The body must be hidden directly after the click and be back 1.5 seconds later, so the new
    // table can be seen in between. The popup itself stays open meanwhile.
    EXPECT_FALSE(popupBody.IsShown());
    world.PlayFor(1.5);
    EXPECT_TRUE(popupBody.IsShown());
    const Rect area = kitchen.Owner().Find<Box>("Body")->CanvasArea();
    EXPECT_LT(area.max.y, firePitHeight);
    // The table reaches from its origin to 0.8 above it, and the popup must be completely above or
    // completely below. If that were 100 to 180 on the canvas, a popup from 190 to 400 would pass,
    // but one from 150 to 400 would fail both conditions.
    EXPECT_TRUE(area.min.y > getCanvasHeight(table, 0.8f) || area.max.y < getCanvasHeight(table, 0));
    kitchen.Close();
    world.PlayFor(0.3);
  }
  // A fire pit has only one level, so the popup isn't shown again after the upgrade.
  UIPopup_Kitchen& kitchen =
      *UIPopup_Kitchen::Open(Handle<FacilityObject>(*Stage().Facility.GetFacilityObject(FacilityType::FirePit, 1)));
  world.PlayFor(0.3);
  Click(kitchen, "go_ButtonAvailable");
  world.PlayFor(1.5);
  EXPECT_FALSE(UIPopup_Kitchen::GetActive());
}

TEST_F(RestaurantMenusTest, TheFoodListShowsWhichDishesCanBeCooked) {
  using enum CurrencyType;
  BuildDinerGame(world, {2, 4, 1, 2, 50});
  // Recipes are counted like currencies, so this makes the dish undiscovered.
  ResourceData().ResetCurrency(Food_2002);
  RestaurantData().NewOpenFoodRecipeList = {Food_5001};
  EXPECT_TRUE(UIPopup_FoodList::Open()->GetItem(Food_5001));  // opens the chapter of the only new dish
  UIPopup_FoodList::CloseIfOpen();
  RestaurantData().NewOpenFoodRecipeList = {Food_2001, Food_5001};
  // New dishes of two chapters are waiting now, and the list must open at chapter 2, the one of
  // this game. Only dishes of the open page can be found, so Food_1001 gives null.
  UIPopup_FoodList& foodList = *UIPopup_FoodList::Open();
  const UIPopup_FoodList_InfiniteItem& knownDish = *foodList.GetItem(Food_2001);
  const UIPopup_FoodList_InfiniteItem& unknownDish = *foodList.GetItem(Food_2002);
  EXPECT_EQ(foodList.GetItem(Food_1001), nullptr);
  EXPECT_TRUE(IsShown(knownDish, "go_Available") && IsShown(knownDish, "go_NotiNew"));
  EXPECT_FALSE(IsShown(unknownDish, "go_Available"));
  EXPECT_TRUE(IsShown(unknownDish, "go_Undiscovered"));

  // The list has a page for each chapter.
  while (IsShown(foodList, "go_Prev")) Click(foodList, "go_Prev");
  int chapter = 1;
  // The last page has no next button, so its title isn't compared, but `chapter` has its number
  // when the loop ends. With five pages, the titles 1 to 4 are compared and `chapter` ends as 5.
  for (; IsShown(foodList, "go_Next"); Click(foodList, "go_Next"), ++chapter)
    EXPECT_EQ(GetText(foodList, "txt_Title"), FormatText(Translate("Desc_SignatureFood"), chapter));
  EXPECT_EQ(chapter, Table_InGameStage::Instance()->MaxChapter);
  EXPECT_TRUE(IsShown(foodList, "go_Prev"));

  // The list of ingredients is in front of the food list while that is open.
  const Object& ingredientList = UIOutGame_MenuPage_Main::Instance()->IngredientList().Owner();
  EXPECT_GT(ingredientList.Get<Canvas>()->order, UIPopupManager::Instance()->GetCanvas(PopupOrder::PriorityLow).order);
  // Hidden items are included because the bubble that contains them is only activated below.
  const UIItem_Main_IngredientList_BubbleItem& ingredient =
      *ingredientList.GetAllInTree<UIItem_Main_IngredientList_BubbleItem>(includeHidden).front();
  ingredientList.Find("go_IngredientBubble")->SetActive(true);
  // The button is on the item itself and not on a child, so `Click` of the fixture can't be used
  // and the frame is played here.
  ingredient.Owner().Get<Button>()->Click();
  world.PlayFrame(0.02);
  const UIPopup_CurrencyBubbleDesc* description = UIPopup_CurrencyBubbleDesc::Instance();
  ASSERT_TRUE(description);
  EXPECT_TRUE(Box::Find(description->Owner())->IsDrawnInFrontOf(*Box::Find(ingredient.Owner())));
  foodList.Close();
  // No frame is played after closing: the list must lose its place in front at once.
  EXPECT_FALSE(ingredientList.Get<Canvas>()->IsEnabled());
  // Looking at the list is enough to use up the marks of both new dishes.
  EXPECT_FALSE(RestaurantData().IsNewFood());
}

TEST_F(RestaurantMenusTest, TheEventButtonTellsWhetherADishCanBeCooked) {
  using enum CurrencyType;
  BuildDinerGame(world, {1, 4, 1, 2, 0});
  // Without this recipe, Ingd_1002 can't be cooked.
  ResourceData().ResetCurrency(Food_1002);
  const UIOutGame_MenuPage_Main& page = *UIOutGame_MenuPage_Main::Instance();
  UIOutGame::Instance()->SetMenu(MenuType::Shop);
  EXPECT_FALSE(page.Owner().Find("go_RestaurantEvent")->IsShown());
  UIOutGame::Instance()->SetMenu(MenuType::Main);
  ASSERT_TRUE(page.Owner().Find("go_RestaurantEvent")->IsShown());
  // The player has no recipe for the first ingredient.
  for (const auto& [ingredient, expectedKey] :
       {std::pair(Ingd_1002, "Desc_RestaurantBell_Empty"), {Ingd_1001, "Desc_RestaurantBell"}}) {
    // The ingredients add up, so the order matters: first there is only the useless one, then also
    // one with a known recipe. The other way round, something could be cooked in both rounds.
    ResourceData().AddCurrency(ingredient, 42);
    Click(page, "go_RestaurantEvent");
    EXPECT_EQ(GetText(*UIPopup_CurrencyBubbleDesc::Instance(), "txt_Desc"), Translate(expectedKey));
    UIPopup_CurrencyBubbleDesc::Instance()->Close();
  }
}

TEST_F(RestaurantMenusTest, TheEventButtonMentionsAMissingFirePit) {
  // The third number is 0 only here: this restaurant has no fire pit.
  BuildDinerGame(world, {1, 4, 0, 2, 50});
  Click(*UIOutGame_MenuPage_Main::Instance(), "go_RestaurantEvent");
  EXPECT_EQ(GetText(*UIPopup_CurrencyBubbleDesc::Instance(), "txt_Desc"), Translate("Desc_RestaurantBell_Unbuilt"));
}

TEST_F(RestaurantMenusTest, NewDishesAreShownWhenThePlayerEnters) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  // Must be set before the change of the scene, because the popup is opened on entering.
  RestaurantData().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  SceneChanger::Get().ChangeToRestaurant();
  EXPECT_TRUE(StepUntil([] { return UIPopup_NewFood::GetActive(); }, 10));
  // The sequence of popups counts as open while one is shown, and must be over soon after it was
  // closed.
  EXPECT_TRUE(OutGameManager::Instance()->OpenSequence());
  UIPopup_NewFood::Instance()->Close();
  world.PlayFor(0.1);
  EXPECT_FALSE(OutGameManager::Instance()->OpenSequence());
}

TEST_F(RestaurantMenusTest, ANewChapterIsShownAfterTheNewDishes) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  UserDataManager::AddNewOpenChapter(3);
  RestaurantData().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  SceneChanger::Get().ChangeToRestaurant();
  ASSERT_TRUE(StepUntil([] { return UIPopup_NewFood::GetActive(); }, 10));
  EXPECT_FALSE(IsPopupOpen("UIPopup_ChapterSelect"));  // not before the other popup is closed
  UIPopup_NewFood::Instance()->Close();
  EXPECT_TRUE(StepUntil([] { return IsPopupOpen("UIPopup_ChapterSelect"); }, 1));
}

TEST_F(RestaurantMenusTest, ALockedPageTellsAtWhichLevelItOpens) {
  using enum TutorialType;
  // Here the game starts normally with an empty save instead of a prepared restaurant, so the
  // player's level is too low for both pages.
  KeyValueStore::Get().Clear();
  SetTutorialsOfNewPlayerDone({Tutorial_RecruitHero, Tutorial_RecruitHero_Special, Tutorial_Talent});
  GameManager::OnGameStart(world);
  ASSERT_TRUE(StepUntil([] { return !Session::Current().IsLoading; }, 20));
  const GameConfigManager& config = *GameConfigManager::Instance();
  for (const auto& [menu, level] :
       {std::pair(MenuType::Talent, config.Talent_OpenLevel), {MenuType::Shop, config.Shop_OpenLevel}}) {
    UIOutGame_MenuButton& button = *UIOutGame_NavigatorController::Instance()->GetMenuButton(menu);
    button.RefreshLock();
    Click(button, "go_Lock");
    ASSERT_TRUE(UIPopup_GeneralNotify::GetActive());
    EXPECT_EQ(GetText(*UIPopup_GeneralNotify::Instance(), "text_Notify"),
              FormatText(Translate("Desc_Menu_Lock"), level));
    // The click on the lock must only explain, and not change the page.
    EXPECT_EQ(UIOutGame_NavigatorController::Instance()->CurrentMenuType(), MenuType::Main);
  }
}

TEST_F(RestaurantMenusTest, TheExchangeButtonHasABadgeIfThePlayerCanPay) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  const Object& badge = *UIOutGame_MenuPage_Main::Instance()->Owner().Find("Exchange/go_Noti");
  for (const int stones : {0, 1000}) {
    // Gems are removed as well, so that only the stones added below can be the reason for the
    // badge.
    for (const CurrencyType type : {CurrencyType::Gem, CurrencyType::HeroSoulStone_Normal})
      ResourceData().ResetCurrency(type);
    ResourceData().AddCurrency(CurrencyType::HeroSoulStone_Normal, stones);
    // No frame is played after the change, so the badge must follow the currency immediately.
    EXPECT_EQ(badge.IsActive(), stones > 0);
  }
}

TEST_F(RestaurantMenusTest, ALevelUpIsShownBeforeNewDishes) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  // Makes the restaurant believe that the player comes from a battle.
  Session::Current().PrevGameStep = GameStep::InGame;
  ResourceData().AddInGameRewardCurrency(CurrencyType::Exp, Table_Level::Instance()->Level[0].Exp);
  RestaurantData().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  OutGameManager::Instance()->LoadProcessComplete();
  ASSERT_TRUE(StepUntil([] { return UIPopup_LevelUp::GetActive(); }, 10));
  // Gives the other popup enough time to appear by mistake. It must wait until the level-up is
  // closed.
  world.PlayFor(1);
  EXPECT_FALSE(UIPopup_NewFood::GetActive());
  UIPopup_LevelUp::Instance()->Close();
  EXPECT_TRUE(StepUntil([] { return UIPopup_NewFood::GetActive(); }, 10));
}

// The experience of the battle was added while the restaurant was loading, as it happens after a restart.
TEST_F(RestaurantMenusTest, ADelayedLevelUpIsShownBeforeNewDishes) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  // While the step is `None`, the restaurant counts as not yet entered. The experience arrives in
  // this state and a little time passes, so the level-up must be remembered until
  // `LoadProcessComplete`. Unlike in the test above, `PrevGameStep` isn't set to a battle.
  Session::Current().GameStep = GameStep::None;
  UserDataManager::SetExp(Table_Level::Instance()->Level[0].Exp);
  world.PlayFor(0.1);
  Session::Current().GameStep = GameStep::OutGame;
  RestaurantData().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  OutGameManager::Instance()->LoadProcessComplete();
  ASSERT_TRUE(StepUntil([] { return UIPopup_LevelUp::GetActive(); }, 10));
  world.PlayFor(1);
  EXPECT_FALSE(UIPopup_NewFood::GetActive());
}

TEST_F(RestaurantMenusTest, PopupsAreInFrontOfTheIngredientList) {
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  const Object& ingredientList = *world.Root().Find("ingredientCountButton");
  // Takes the canvas that the object's box belongs to, which may be that of a parent.
  const auto getOrder = [](const Object& object) { return Box::Find(object)->GetCanvas()->order; };
  const int foodListOrder = getOrder(UIPopup_FoodList::Open()->Owner());
  // The food list stays open until the end of the test, so the ingredient list keeps its raised
  // order, and the other popups must be in front even of that.
  EXPECT_GT(getOrder(ingredientList), foodListOrder);
  RestaurantData().NewOpenFoodRecipePopupList = {CurrencyType::Food_1002};
  EXPECT_GT(getOrder(UIPopup_NewFood::Open()->Owner()), getOrder(ingredientList));
  // Closed first, so that the next popup is compared on its own.
  UIPopup_NewFood::CloseIfOpen();
  EXPECT_GT(getOrder(UIPopup_LevelUp::Open(2)->Owner()), getOrder(ingredientList));
  UIPopup_LevelUp::CloseIfOpen();
}

TEST_F(RestaurantMenusTest, NewDishesAreShownOneAfterAnother) {
  using enum CurrencyType;
  BuildDinerGame(world, {1, 4, 1, 2, 50});
  // A single dish has no next button, so the loop below isn't entered at all. With four dishes, it
  // records the first three, and the line after it adds the last one.
  for (const std::vector<CurrencyType>& dishes :
       {std::vector{Food_1007}, {Food_1001, Food_1002, Food_1003, Food_1004}}) {
    RestaurantData().NewOpenFoodRecipePopupList = dishes;
    UIPopup_NewFood& popup = *UIPopup_NewFood::Open();
    // Opening the popup already empties the waiting list, so the same dishes aren't announced
    // again.
    EXPECT_FALSE(RestaurantData().IsNewFoodPopup());
    std::vector<CurrencyType> shownDishes;
    // The item in front is the last one in the tree. It is looked up anew each time, because every
    // click changes it.
    const auto getTopItem = [&] { return popup.Owner().GetAllInTree<UIPopup_NewFood_Item>().back(); };
    for (; IsShown(popup, "go_Next"); Click(popup, "go_Next")) {
      shownDishes.push_back(getTopItem()->Data->FoodID);
      EXPECT_FALSE(IsShown(*getTopItem(), "go_Dim"));
    }
    // The scale is only checked after half a second, when the item must have reached its full
    // size.
    world.PlayFor(0.5);
    shownDishes.push_back(getTopItem()->Data->FoodID);
    EXPECT_EQ(shownDishes, dishes);
    EXPECT_EQ(getTopItem()->Owner().Scale(), Vec2(1, 1));
    Click(popup, "go_Close");
    EXPECT_FALSE(UIPopup_NewFood::GetActive());
  }
}
