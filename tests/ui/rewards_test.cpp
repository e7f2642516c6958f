/*
 * Checks how rewards are granted, shown in cells and confirmed in popups, and how hero and relic
 * slots follow the player's data. In a grid these are separate steps: AddCurrency collects
 * entries, OnReward grants their sum, Show makes the cells, and OnRewardEffect lets the visible
 * counters catch up. The popup tests go through UserResourceManager, which grants at once, queues
 * the popups and calls back when the player confirms. Player data is static and shared with the
 * widgets under test, so amounts are often compared with a value read at the start. Animations,
 * key presses and adverts advance while PlayFor runs.
 */
#include <SDL2/SDL_keycode.h>
#include <gmock/gmock.h>

#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "engine/view/widgets/figure_image.h"
#include "engine/view/widgets/input.h"
#include "platform/ads_manager.h"
#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/rules/hero_upgrade.h"
#include "tables/character.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/cards/hero_figure.h"
#include "ui/kit/rewards/reward_grid.h"
#include "ui/screens/rewards/level_up.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/shop/purchase_popups.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using enum CharacterType;
using Manager = UserDataManager;

namespace {
// Fills small tables so that the prices and limits in the tests can be worked out by hand, then
// starts a world with a UI root, an advert player and a canvas for single cells.
class RewardsTest : public testing::Test {
 protected:
  RewardsTest() {
    GameCallbacks::Get() = screens;  // the real screens handle the calls, and the recorder still records them
    // A level costs 100 gold and 5 stones, an awakening 20 cards, and there are four awakenings.
    // After those, 30 soul stones pay for an infusion. The badge test uses each of these limits.
    game.FillTable<Table_Character>(R"({
      "CharacterData": [{"CharacterType": "Knight", "Type": "Fire"}, {"CharacterType": "Chef", "Type": "Water"},
                        {"CharacterType": "Rose", "Tier": "Legend", "Type": "Grass"}],
      "CharacterUpgradeData": [
        {"Tier": "Normal", "Level": 1, "CurrencyType": "Gold", "CurrencyValue": "100", "NeedStoneCount": "5"},
        {"Tier": "Normal", "Level": 2, "CurrencyType": "Gold", "CurrencyValue": "100", "NeedStoneCount": "5"},
        {"Tier": "Normal", "Level": 2, "NeedAwakeLevel": 4}],
      "CharacterInfusionData": [{"Tier": "Normal", "NeedStoneCount": 30, "IncreaseStoneCount": 10}],
      "CharacterAwakeData": [{"Tier": "Normal", "Level": 0, "NeedCardCount": 20}, {"Tier": "Normal", "Level": 1, "NeedCardCount": 20},
                             {"Tier": "Normal", "Level": 2, "NeedCardCount": 20}, {"Tier": "Normal", "Level": 3, "NeedCardCount": 20}]})");
    // Exp is the total that a relic needs to complete a level: level 3 runs from 30 to 60.
    game.FillTable<Table_Relic>(R"({
      "RelicInfo": [{"ID": 1210001, "RealID": 210001}],
      "RelicUpgrade": [{"Tier": "Normal", "Lv": 1, "Exp": 10}, {"Tier": "Normal", "Lv": 2, "Exp": 30},
                       {"Tier": "Normal", "Lv": 3, "Exp": 60}, {"Tier": "Normal", "Lv": 4, "Exp": 100}]})");
    // Here Exp counts for a single level, unlike for the relics: level 4 is reached with 10 + 20 +
    // 30 = 60.
    game.FillTable<Table_Level>(R"({
      "Level": [{"Level": 1, "Exp": 10}, {"Level": 2, "Exp": 20}, {"Level": 3, "Exp": 30}, {"Level": 4, "Exp": 40}],
      "LevelReward": [{"Level": 2, "RewardType01": "Gem", "RewardCount01": "5"},
                      {"Level": 3, "RewardType01": "Gem", "RewardCount01": "7"},
                      {"Level": 4, "RewardType01": "Gem", "RewardCount01": "9"}]})");
    // Drops what was reported while the tables were filled, so that the tests see only reports
    // from the start of the game on.
    game.reports.clear();
    game.Start();
    game.world->Root().AddChild("UI").Add<UIManager>();
    game.world->Root().Add<AdsManager>().builtInAdvertSeconds = 1;
    canvas = &game.world->Root().AddChild("Canvas");
    canvas->Add<Canvas>();
  }

  // Grids stay on the canvas, so a test that makes several has to destroy the old one, or Texts
  // would also return its labels.
  UIItem_RewardGrid& MakeGrid(bool mergesEqual = false) {
    auto& grid = *CreateObject("layouts/cells/reward-grid", *canvas).Get<UIItem_RewardGrid>();
    grid.Initialize("Test", mergesEqual, mergesEqual);
    return grid;
  }
  // Returns the texts of all visible labels with this name, in the order of the cells.
  std::vector<std::string> Texts(std::string_view label) {
    // Lets the cells finish appearing. Callers have to reckon with these four seconds of play,
    // also when a popup is open.
    game.world->PlayFor(4);
    std::vector<std::string> texts;
    for (const Label* visibleLabel : game.world->Root().GetAllInTree<Label>())
      if (visibleLabel->Owner().Name() == label) texts.push_back(visibleLabel->text);
    return texts;
  }
  static BigInteger Amount(CurrencyType type) { return Manager::UserResourceData.GetRealCurrency(type); }
  void PressBack() {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    game.world->PlayFor(0.1);
  }
  void Tap(std::string_view widget) {
    ASSERT_TRUE(Input::Get().Tap(*game.world, widget)) << widget;
    game.world->PlayFor(0.1);
  }

  // Copied before game is constructed, because members are initialised in the order of their
  // declaration. The constructor then puts these callbacks back.
  const GameCallbacks screens = GameCallbacks::Get();
  GameFixture game;
  Object* canvas = nullptr;
};
}  // namespace

// ---- the grid ----

TEST_F(RewardsTest, CellsAppearOneAfterAnother) {
  UIItem_RewardGrid& grid = MakeGrid();
  // The time starts at 0.3 seconds and grows by 0.1 for each cell. Five of the six currencies
  // below get one, so the next Show returns 0.3 + 5 * 0.1 = 0.8.
  EXPECT_FLOAT_EQ(grid.Show(), 0.3f);
  // Ingredients are last, by number. DailyQuestPoint has no cell.
  for (const CurrencyType type : {CurrencyType::Ingd_2001, CurrencyType::Gold, CurrencyType::DailyQuestPoint,
                                  CurrencyType::Ingd_1003, CurrencyType::Gem, CurrencyType::HeroTicket_Gold})
    grid.AddCurrency(type, 7);
  EXPECT_FLOAT_EQ(grid.Show(), 0.8f);
  std::vector<std::string> pictures;
  float delay = 0.3f;
  for (const auto* cell : grid.Owner().GetAllInTree<UIItem_Currency_RewardReceive>()) {
    // The delays follow the order on the screen and not the order of AddCurrency: 0.3, 0.4 and so
    // on up to 0.7.
    EXPECT_FLOAT_EQ(cell->Owner().Parent()->Get<TweenScale>()->startDelay, delay);
    delay += 0.1f;
    pictures.push_back(cell->Owner().Find<Image>("img_Currency")->picture);
  }
  EXPECT_THAT(pictures,
              ElementsAre("icon/HeroTicket_Gold", "icon/Gem", "icon/Gold", "icon/Ingd_1003", "icon/Ingd_2001"));
  EXPECT_THAT(game.reports, IsEmpty());
}

TEST_F(RewardsTest, GridShowsEachEntryAndGrantsTheSum) {
  UIItem_RewardGrid& grid = MakeGrid();
  // A plain HeroStone is granted as the type that is set here, so the 200 end up as
  // HeroStone_Water.
  Manager::UserResourceData.CurrentStoneType = CurrencyType::HeroStone_Water;
  const BigInteger gold = Amount(CurrencyType::Gold);
  grid.AddCurrency(CurrencyType::Gold, 100);
  grid.AddCurrency(CurrencyType::Gold, 50);
  grid.AddCurrency(CurrencyType::HeroStone, 200);
  grid.AddCurrency(CurrencyType::Ingd_1003, {10, 5});
  grid.OnReward();
  grid.Show();
  EXPECT_THAT(Texts("txt_Currency"), ElementsAre("200", "100", "50", "10", "5"));
  EXPECT_EQ(Amount(CurrencyType::Gold) - gold, 150);
  EXPECT_EQ(Amount(CurrencyType::HeroStone_Water), 200);
  EXPECT_THAT(game.callbackRecorder.calls, Not(Contains(StartsWith("SendCrystalLog"))));

  grid.SetIngredientDoubleReward();
  // The second call must have no effect: 10 + 5 is doubled once to 30. The stones aren't
  // ingredients and stay at 200.
  grid.SetIngredientDoubleReward();
  EXPECT_EQ(Amount(CurrencyType::Ingd_1003), 30);
  EXPECT_EQ(Amount(CurrencyType::HeroStone_Water), 200);
  EXPECT_EQ(Texts("go_DoubleReward").size(), 2u);

  // The counters don't show the rewards until the player confirms.
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CurrencyType::Ingd_1003), 0);
  grid.OnRewardEffect();
  game.world->PlayFor(10);
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CurrencyType::Ingd_1003), 30);
}

TEST_F(RewardsTest, EqualHeroesCanShareACell) {
  for (const bool mergesEqual : {false, true}) {
    UIItem_RewardGrid& grid = MakeGrid(mergesEqual);
    // Four heroes of two kinds take four cells or two, so Show returns 0.3 + 4 * 0.1 = 0.7 or 0.3
    // + 2 * 0.1 = 0.5.
    grid.AddCurrency(CurrencyType::Hero, {int(Knight), int(Rose), int(Knight), int(Knight)});
    EXPECT_FLOAT_EQ(grid.Show(), mergesEqual ? 0.5f : 0.7f);
    if (mergesEqual)
      EXPECT_THAT(Texts("txt_Count"), ElementsAre("x3", "x1"));
    else
      EXPECT_THAT(Texts("txt_Count"), IsEmpty());
    grid.Owner().Destroy();
  }
}

TEST_F(RewardsTest, SpareHeroesAreShownAsSoulStones) {
  Manager::UserHeroData.HeroCardCountDictionary[Chef] = 0;
  // Awakening 4 is the highest in the table, so further cards of this hero have no use and each
  // becomes one soul stone.
  Manager::UserHeroData.HeroCardAwakeDictionary[Chef] = 4;
  UIItem_RewardGrid& grid = MakeGrid(true);
  grid.AddCurrency(CurrencyType::Hero, {int(Chef), int(Knight), int(Chef)});
  grid.OnReward();
  grid.Show();
  EXPECT_THAT(Texts("txt_Count"), ElementsAre("x1"));
  EXPECT_THAT(Texts("txt_Currency"), ElementsAre("2"));
  EXPECT_EQ(Amount(CurrencyType::HeroSoulStone_Normal), 2);
}

// ---- slots ----

TEST_F(RewardsTest, HeroSlotShowsOnlyItsParts) {
  auto& slot = *CreateObject("layouts/cells/hero-slot", *canvas).Get<UIItem_Slot_Hero>();
  const SlotParts allParts = {true, true, true, true, true, true, true, true, true};
  UserHeroData& heroes = Manager::UserHeroData;
  heroes.HeroCardCountDictionary[Knight] = 12;
  heroes.HeroCardAwakeDictionary[Chef] = 4;
  struct Case {
    CharacterType hero;
    SlotParts parts;
    std::vector<std::string> visible;  // the names in `parts` that must be visible
    std::string gauge;
  };
  const std::vector<std::string> parts = {"go_Available", "go_Level",  "go_LevelNew", "go_Gauge",
                                          "go_Equiped",   "go_Bottom", "Skeleton"};
  // One slot goes through all cases, so each call of Initialize also has to hide what the case
  // before has shown. The gauge text is set even when the gauge itself is hidden. A case with an
  // empty gauge text leaves it unchecked.
  for (const Case& c : std::initializer_list<Case>{
           {None, allParts, {}, ""},
           {Knight, allParts, {"go_Available", "go_Level", "go_Gauge", "go_Equiped", "go_Bottom"}, "12/20"},
           {Knight, {}, {"go_Available"}, "12/20"},
           // The test has no text for "Label_Max", so the gauge shows "-".
           {Chef, allParts, {"go_Available", "go_Level", "go_Gauge", "go_Equiped", "go_Bottom"}, "-"},
           {Rose, allParts, {"go_Available", "go_LevelNew", "Skeleton"}, ""},
           {Rose, {.ActiveLevel = true}, {"go_Available", "Skeleton"}, ""},
           {Knight, {.ActiveAwake = true}, {"go_Available", "go_Bottom"}, "12/20"}}) {
    slot.Initialize(c.hero, c.parts);
    game.world->PlayFor(0.1);
    std::vector<std::string> visible;
    for (const std::string& part : parts)
      if (const Object* object = slot.Owner().Find(part); object && object->IsShown()) visible.push_back(part);
    EXPECT_EQ(visible, c.visible) << Name(c.hero);
    if (!c.gauge.empty()) {
      EXPECT_EQ(slot.Owner().Find<Label>("txt_Exp")->text, c.gauge);
    }
  }
  // The last case was the Knight with 12 of 20 cards.
  EXPECT_FLOAT_EQ(slot.Owner().Find<Image>("img_Progress")->fillRatio, 0.6f);
  EXPECT_THAT(game.reports, IsEmpty());
}

// A card is also updated while another page is in front of it.
TEST_F(RewardsTest, HeroCardIsUpdatedWhenTheHeroChanges) {
  UserHeroData& heroes = Manager::UserHeroData;
  heroes.HeroCardCountDictionary[Knight] = 20;
  UIItem_RewardGrid& grid = MakeGrid();
  grid.AddCurrency(CurrencyType::Hero, int(Knight));
  grid.Show();
  const UIItem_Slot_Hero& card = *grid.Owner().GetAllInTree<UIItem_Slot_Hero>()[0];
  auto& cardOfOtherPlayer = *CreateObject("layouts/cells/hero-slot", *canvas).Get<UIItem_Slot_Hero>();
  cardOfOtherPlayer.Initialize(Knight, {.ActiveLevel = true});
  // After Clear the slot no longer follows the player's data, which is why it still shows level 1
  // at the end.
  cardOfOtherPlayer.Clear();
  game.world->PlayFor(1);
  const auto getLevel = [](const UIItem_Slot_Hero& slot) { return slot.Owner().Find<Label>("txt_Level")->text; };
  const Object& canAwaken = *card.Owner().Find("go_LevelUp");
  EXPECT_TRUE(canAwaken.IsShown());
  // The awakening uses up the 20 cards, so the hint that another one is possible must go.
  heroes.UpgradeAwakeHeroCard(Knight);
  heroes.UpgradeLevelHeroCard(Knight);
  game.world->PlayFor(0.1);
  EXPECT_FALSE(canAwaken.IsShown());
  EXPECT_EQ(card.AwakeLevel, 1);
  EXPECT_EQ(getLevel(card), "2");
  EXPECT_EQ(getLevel(cardOfOtherPlayer), "1");
}

TEST_F(RewardsTest, HeroesThatCanBeUpgradedHaveABadge) {
  UserHeroData& heroes = Manager::UserHeroData;
  UserResourceData& resources = Manager::UserResourceData;
  auto& slot = *CreateObject("layouts/cells/hero-slot", *canvas).Get<UIItem_Slot_Hero>();
  slot.Initialize(Knight, {.ActiveUpgradeNoti = true});
  const Object& badge = *slot.Owner().Find("go_UpgradeNoti");
  resources.ResetCurrency(CurrencyType::Gold);
  resources.AddCurrency(CurrencyType::HeroStone_Fire, 5);
  // The stones are there but the gold isn't, and an upgrade needs both.
  EXPECT_FALSE(badge.IsActive());
  resources.AddCurrency(CurrencyType::Gold, 100);  // the slot updates itself
  EXPECT_TRUE(badge.IsActive());
  slot.Clear();
  resources.ResetCurrency(CurrencyType::Gold);
  // The badge stays on although the gold is gone, because a cleared slot no longer updates itself.
  EXPECT_TRUE(badge.IsActive());

  EXPECT_FALSE(HasAffordableUpgrade(Rose));    // not owned
  heroes.HeroCardLevelDictionary[Knight] = 2;  // the highest level without another awakening
  heroes.HeroCardAwakeDictionary[Knight] = 3;
  // Enough for an infusion, but that is possible only with awakening 4. The gold is still 0, so a
  // new level is out of reach as well.
  resources.AddCurrency(CurrencyType::HeroSoulStone_Normal, 30);
  EXPECT_FALSE(HasAffordableUpgrade(Knight));
  heroes.HeroCardCountDictionary[Knight] = 20;
  EXPECT_TRUE(HasAffordableUpgrade(Knight));
  heroes.HeroCardAwakeDictionary[Knight] = 4;
  EXPECT_TRUE(HasAffordableUpgrade(Knight));
  resources.ResetCurrency(CurrencyType::HeroSoulStone_Normal);
  EXPECT_FALSE(HasAffordableUpgrade(Knight));
}

TEST_F(RewardsTest, RelicGaugeShowsTheProgressOfThePresentLevel) {
  auto& slot = *CreateObject("layouts/cells/relic-slot", *canvas).Get<UIItem_Slot_Relic>();
  struct Case {
    UserRelicInfo relic;
    std::string gauge;
    float fill;
    bool canLevelUp;
  };
  // Level 3 starts at 30 and ends at 60, so 45 shows 45 - 30 = 15 of 30, and 60 fills the gauge.
  // Level 4 is the last one in the table and shows a dash and a full bar, but no level-up.
  for (const Case& c : std::initializer_list<Case>{{{1, 210001, Tier::Normal, 3, 45}, "15/30", 0.5f, false},
                                                   {{1, 210001, Tier::Normal, 3, 60}, "30/30", 1, true},
                                                   {{1, 210001, Tier::Normal, 1, 2.5f}, "2.5/10", 0.25f, false},
                                                   {{1, 210001, Tier::Normal, 4, 0}, "-", 1, false}}) {
    Manager::UserRelicData.UserRelicInfoDictionary = {{1, c.relic}};
    slot.Initialize(1, false, {.ActiveLevelUp = true, .ActiveGauge = true});
    EXPECT_EQ(slot.Owner().Find<Label>("txt_Exp")->text, c.gauge);
    EXPECT_FLOAT_EQ(slot.Owner().Find<Image>("img_Progress")->fillRatio, c.fill);
    EXPECT_EQ(slot.Owner().Find("go_LevelUp")->IsActive(), c.canLevelUp);
  }
  // No relic has the key 2, so the slot has to hide its content.
  slot.Initialize(2, false, {});
  EXPECT_FALSE(slot.Owner().Find("go_Available")->IsActive());
}

TEST_F(RewardsTest, LegendsAreAnimated) {
  Image& picture = canvas->AddChild("Picture").Add<Image>();
  ShowHero(picture, Rose, HeroCrop::Head);
  // The still picture is switched off, and an animated figure among its children takes its place.
  EXPECT_FALSE(picture.IsEnabled());
  const auto& figure = *picture.Owner().GetAllInTree<FigureImage>().at(0);
  const auto& player = *picture.Owner().GetAllInTree<ClipPlayer>().at(0);
  // Changed after ShowHero, so the figure has to take over the tint while it runs.
  picture.tint.a = 128;
  // Plays 40 seconds in steps of 0.1 and counts the changes from a looping clip, the rest, to one
  // that doesn't loop, the wave. With 5 to 15 seconds between waves, that gives at least 2 (40 /
  // 15, rounded down) and at most 40 / 5 = 8.
  const auto countWaves = [&] {
    int count = 0;
    for (int i = 0; i < 400; ++i) {
      const bool wasResting = player.GetCurrentClip()->loop;
      game.world->PlayFor(0.1);
      count += wasResting && !player.GetCurrentClip()->loop;
    }
    return count;
  };
  game.world->time.scale = 0;
  EXPECT_EQ(countWaves(), 0);
  game.world->time.scale = 1;
  EXPECT_THAT(countWaves(), testing::AllOf(testing::Ge(2), testing::Le(8)));  // the hero waves every 5 to 15 seconds
  EXPECT_EQ(figure.tint.a, 128);

  ShowHero(picture, Knight, HeroCrop::Head);
  EXPECT_TRUE(picture.IsEnabled());
  EXPECT_THAT(picture.Owner().Children(), IsEmpty());
}

TEST_F(RewardsTest, CardChangesIntoItsSoulStone) {
  auto& slot = *CreateObject("layouts/cells/hero-currency-slot", *canvas).Get<UIItem_Slot_Hero_Currency>();
  slot.Initialize(Knight, {.ActiveLevel = true});
  slot.SetChange(true, 1);
  // The change is due after 1 second: at 0.9 the card is still there, at 1.1 the stone is.
  game.world->PlayFor(0.9);
  EXPECT_EQ(slot.CharacterType, Knight);
  game.world->PlayFor(0.2);
  EXPECT_EQ(slot.CurrencyType, CurrencyType::HeroSoulStone_Normal);
  EXPECT_TRUE(slot.Owner().Find("go_ChangeStone")->IsShown());
  EXPECT_NE(slot.Owner().Find<Image>("go_ChangeStone")->picture, slot.Owner().Find<Image>("go_LevelUp")->picture);
  EXPECT_FALSE(slot.Owner().Find("img_Icon")->IsShown());
}

// ---- popups ----

TEST_F(RewardsTest, RewardPopupsOpenOneAfterAnother) {
  std::vector<std::string> confirmed;
  const BigInteger gems = Amount(CurrencyType::Gem);
  // The rewards are granted at the request and not when their popup opens, so 1 + 2 + 3 gems are
  // there while the first popup is on the screen.
  for (const int number : {1, 2, 3}) {
    UserResourceManager::SetRewardReceivedPopup(
        RewardLists{{CurrencyType::Gem, {number}}, {CurrencyType::Ingd_1001, {10}}}, "Test",
        [&confirmed, number] { confirmed.push_back(std::to_string(number)); }, true);
    // The popup shows the first rewards here, but the offer belongs to the request that was made
    // last. The first rewards must not get the button.
    if (number > 1) UIPopup_RewardReceived::Instance()->SetActiveDoubleReward(true);
  }
  EXPECT_EQ(Amount(CurrencyType::Gem) - gems, 6);
  EXPECT_THAT(Texts("txt_Currency"), ElementsAre("1", "10"));
  EXPECT_FALSE(Input::Get().Tap(*game.world, "go_IngredientDouble"));
  PressBack();
  EXPECT_THAT(confirmed, ElementsAre("1"));

  // The second popup offers to double the rewards. The advert takes a second, and only one advert plays at a time.
  EXPECT_THAT(Texts("txt_Currency"), ElementsAre("2", "10"));
  const auto findDoubleButton = [] { return UIPopup_RewardReceived::Instance()->Owner().Find("go_IngredientDouble"); };
  EXPECT_TRUE(findDoubleButton()->IsShown());
  // The second click comes while the advert plays and must not count. The three requests gave 30
  // ingredients, and one doubling adds 10.
  for (int tap = 0; tap < 2; ++tap) findDoubleButton()->GetAllInTree<Button>()[0]->Click();
  game.world->PlayFor(2);
  EXPECT_EQ(Amount(CurrencyType::Ingd_1001), 40);
  EXPECT_EQ(Manager::UserShopData.ViewAdsCount, 1);
  EXPECT_FALSE(findDoubleButton()->IsShown());
  PressBack();

  // When the player leaves the restaurant, all callbacks are called and no popup follows. An advert that is still
  // playing doubles the rewards without a popup.
  std::vector<std::string> expectedNumbers = {"1", "2", "3"};
  for (int number = 4; number < 20; ++number) {
    expectedNumbers.push_back(std::to_string(number));
    UserResourceManager::SetRewardReceivedPopup(
        CurrencyType::Gold, 1, "Test", [&confirmed, number] { confirmed.push_back(std::to_string(number)); }, true);
  }
  // The third popup is on the screen now. Its advert has just started when Clear closes
  // everything, and its 10 ingredients are added later.
  findDoubleButton()->GetAllInTree<Button>()[0]->Click();
  Session::Current().GameStep = GameStep::None;
  UIPopupManager::Instance()->Clear();
  EXPECT_THAT(confirmed, testing::ElementsAreArray(expectedNumbers));
  EXPECT_FALSE(UIPopup_RewardReceived::GetActive());
  game.world->PlayFor(10);
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CurrencyType::Ingd_1001), 50);
  EXPECT_EQ(Manager::UserResourceData.GetCurrency(CurrencyType::Gem) - gems, 6);
  EXPECT_THAT(game.reports, IsEmpty());
}

TEST_F(RewardsTest, EqualRewardsShareACellIfThereAreMany) {
  const auto texts = [this](CurrencyType type, std::vector<BigInteger> entries, std::string_view label) {
    UserResourceManager::SetRewardReceivedPopup(RewardLists{{type, std::move(entries)}}, "Test", {}, false);
    std::vector<std::string> cellTexts = Texts(label);
    PressBack();
    return cellTexts;
  };
  // Large lists have to be merged into few cells. The cases below merge lists of five entries and
  // more, but leave lists of three and two alone.
  std::vector<BigInteger> cards(30000, int(Knight));
  cards[3] = int(Rose);
  EXPECT_THAT(texts(CurrencyType::Hero, cards, "txt_Count"), ElementsAre("x29999", "x1"));
  EXPECT_THAT(texts(CurrencyType::Relic, std::vector<BigInteger>(5, 1210001), "txt_Count"), ElementsAre("x5"));
  EXPECT_THAT(texts(CurrencyType::RiftStone, {7, 8, 7, 7, 7}, "txt_Label"), ElementsAre("7 x4", "8"));
  EXPECT_THAT(texts(CurrencyType::RiftStone, {7, 8, 7}, "txt_Label"), ElementsAre("7", "8", "7"));
  EXPECT_THAT(texts(CurrencyType::Hero, {int(Knight), int(Knight)}, "txt_Count"), IsEmpty());
}

TEST_F(RewardsTest, TapSkipsAnimationsAndNextTapConfirms) {
  UserResourceManager::SetRewardReceivedPopup(CurrencyType::Gold, 5, "Test", {}, true);
  const auto tapBeside = [this] {
    // A point beside the popup. The pause that follows is longer than the 0.7 seconds in which a
    // tap at the same place counts as part of a double tap.
    Input::Get().Tap({20, 960});
    game.world->PlayFor(0.9);
  };
  // Short enough that the cells are still appearing when the first tap comes.
  game.world->PlayFor(0.1);
  tapBeside();
  ASSERT_TRUE(UIPopup_RewardReceived::GetActive());
  EXPECT_EQ(UIPopup_RewardReceived::Instance()->Owner().Find<Label>("txt_Currency")->text, "5");
  tapBeside();
  EXPECT_FALSE(UIPopup_RewardReceived::GetActive());

  // While the rewards can be doubled, a tap beside them doesn't close the popup.
  UserResourceManager::SetRewardReceivedPopup(CurrencyType::Ingd_1001, 5, "Test", {}, true);
  UIPopup_RewardReceived::Instance()->SetActiveDoubleReward(true);
  // More taps than it takes to skip the animations and confirm, so none of them may close the
  // popup.
  for (int tap = 0; tap < 4; ++tap) tapBeside();
  ASSERT_TRUE(UIPopup_RewardReceived::GetActive());
  UIPopup_RewardReceived::Instance()->Owner().Find("go_IngredientDouble")->GetAllInTree<Button>()[0]->Click();
  game.world->PlayFor(2);
  tapBeside();
  EXPECT_FALSE(UIPopup_RewardReceived::GetActive());
}

TEST_F(RewardsTest, EachNewLevelHasItsPopup) {
  const BigInteger gems = Amount(CurrencyType::Gem);
  // Enough for three levels with 5 left over: 10 leads to level 2, 20 more to 3 and 30 more to 4.
  Manager::SetExp(10 + 20 + 30 + 5);
  std::vector<std::string> levels;
  for (int i = 0; i < 3; ++i) {
    game.world->PlayFor(1);
    ASSERT_TRUE(UIPopup_LevelUp::GetActive());
    levels.push_back(UIPopup_LevelUp::Instance()->Owner().Find<Label>("txt_Level")->text);
    // The player's level rises with the popups and not at once, so both have to agree in each
    // turn.
    EXPECT_EQ(std::to_string(Manager::Level()), levels.back());
    // A reward popup that opens in the meantime is in front.
    if (i == 1) {
      UserResourceManager::SetRewardReceivedPopup(CurrencyType::Gold, 5, "Test", {}, true);
      EXPECT_EQ(UIPopup_RewardReceived::Instance()->Owner().Parent()->Name(), "PriorityHigh");
      game.world->PlayFor(0.3);
      PressBack();
      // A new frame is shown in the same popup.
      UserResourceManager::SetRewardReceivedPopup(CurrencyType::ProfileFrame, 1, "Test", {}, false);
      EXPECT_FALSE(UIPopup_RewardReceived::GetActive());
      EXPECT_TRUE(UIPopup_LevelUp::Instance()->Owner().Find("txt_Cosmetic")->IsShown());
    }
    PressBack();
  }
  EXPECT_THAT(levels, ElementsAre("2", "3", "4"));
  game.world->PlayFor(1);
  EXPECT_FALSE(UIPopup_LevelUp::GetActive());
  EXPECT_EQ(Amount(CurrencyType::Gem) - gems, 5 + 7 + 9);
  EXPECT_THAT(game.reports, IsEmpty());
}

TEST_F(RewardsTest, PurchaseMustBeConfirmed) {
  int purchases = 0;
  const auto openPurchase = [&] { UIPopup_PurchaseCheck::Open(CurrencyType::Crystal, 50, [&] { ++purchases; }); };
  openPurchase();
  PressBack();
  EXPECT_EQ(purchases, 0);
  openPurchase();
  game.world->PlayFor(0.5);
  Tap("Yes");
  EXPECT_EQ(purchases, 1);
  // Without a callback, Yes only has to close the popup.
  UIPopup_PurchaseCheck::Open(CurrencyType::Crystal, 50);
  game.world->PlayFor(0.7);  // a tap at the same place counts as the second of a double tap for 0.7 seconds
  Tap("Yes");
  EXPECT_FALSE(UIPopup_PurchaseCheck::GetActive());

  // More than the player has, so nothing is paid and the popup for a failed purchase opens.
  Manager::UserResourceData.UseCurrency(CurrencyType::Gold, 1000000000, "Test",
                                        [&](bool isPaid) { EXPECT_FALSE(isPaid); });
  EXPECT_TRUE(UIPopup_PurchaseFail::GetActive());
}
