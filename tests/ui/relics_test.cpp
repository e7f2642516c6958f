// The relic popups: which buttons they show, what the buttons do, and that nothing is done twice.
#include <gmock/gmock.h>

#include "engine/view/widgets/input.h"
#include "media/sound_manager.h"
#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_manager.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "tables/table_data_manager.h"
#include "ui/frame/popup_manager.h"
#include "ui/screens/relics/relic_box.h"
#include "ui/screens/relics/relic_change.h"
#include "ui/screens/relics/relic_evolution.h"
#include "ui/screens/relics/relic_evolution_result.h"
#include "ui/screens/relics/relic_info.h"
#include "ui/screens/relics/relic_upgrade.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum Tier;

namespace {
// Numbers for a kind of relic without its tier. Table_Relic::ConvertID joins such a number with a
// tier to the ID that the tables and the rewards use.
constexpr int Whetstone = 210001, SnowGlobe = 210003;

// Sets up a world with the tables, the relic manager and the UI root. The player's relics are
// static, so the constructor empties them for each test, and the destructor fails a test that has
// left a report.
class RelicPopupTest : public testing::Test {
 protected:
  RelicPopupTest() {
    GameCallbacks::Get() = previousCallbacks;
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    game.world->Root().Add<RelicManager>().Load();
    game.world->Root().AddChild("UI").Add<UIManager>();
    UserDataManager::SetLevel(6);  // unlocks two relic slots
    relics = {};
    relics.Initialize();
  }

  ~RelicPopupTest() { EXPECT_THAT(game.reports, IsEmpty()); }

  int AddRelic(int realID, Tier tier, int lv = 1, float exp = 0) {
    // Keys count up from 1, so this works only as long as no relic has been removed. With the keys
    // 2 and 3 left, the next key would be 3 again and replace a relic.
    const int key = int(relics.UserRelicInfoDictionary.size()) + 1;
    relics.UserRelicInfoDictionary[key] = {key, realID, tier, lv, exp};
    return key;
  }
  void Step(double seconds = 0.1) { game.world->PlayFor(seconds); }
  void Tap(std::string_view widget) {
    EXPECT_TRUE(Input::Get().Tap(*game.world, widget)) << widget;
    Step();
  }
  // Clicks the button of a row directly instead of tapping the screen. A step comes first so that
  // the list is up to date, and one after it so that the popup can react.
  template <class Popup>
  void TapMaterial(int index) {
    Step();
    Object* row = Popup::Instance()->Owner().template Find<List>("materials")->FindRow(index);
    ASSERT_TRUE(row);
    row->Find<Button>("item")->Click();
    Step();
  }
  // Keeps the order of names, so the expected lists must have that order too. Each name must exist
  // in the popup, because the result of Find is used unchecked.
  template <class Popup>
  static std::vector<std::string> GetVisibleWidgets(const std::vector<std::string>& names) {
    std::vector<std::string> visibleNames;
    for (const std::string& name : names)
      if (Popup::Instance()->Owner().Find(name)->IsShown()) visibleNames.push_back(name);
    return visibleNames;
  }
  template <class Popup>
  static std::string Text(std::string_view label) {
    return Popup::Instance()->Owner().template Find<Label>(label)->text;
  }

  // Declared before game, so it copies the callbacks before GameFixture is constructed. The
  // constructor then puts them back.
  const GameCallbacks previousCallbacks = GameCallbacks::Get();
  GameFixture game;
  UserRelicData& relics = UserDataManager::UserRelicData;
};

TEST_F(RelicPopupTest, RelicInfoShowsThePossibleActions) {
  const std::vector<std::string> widgetNames = {"go_Equip",      "go_Unequip", "go_Upgrade", "go_Evolve",
                                                "go_RelicLevel", "gauge",      "heroes"};
  // Rates by tier, from Normal to Legend. The shown value is the rate times the level: 2.2 for the
  // epic table row, 3 * 25 = 75 for the legend at level 25, and 1.5 * 2 = 3 for the rare relic,
  // whose next level is 2.
  const float rates[] = {1, 1.5f, 2.2f, 3};
  for (TableRelicItemData& row : Table_Relic::Instance()->RelicInfo)
    if (row.RealID == Whetstone) row.DefaultRate = rates[int(row.Tier())];
  const int relic = AddRelic(Whetstone, Rare), legend = AddRelic(Whetstone, Legend, 25, 1e6f);
  struct Case {
    int id;
    bool isTableData;
    std::vector<std::string> shown;
    std::string value;
  };
  // A table row isn't an owned relic and gets no buttons or level. The legend is at its highest
  // level and tier, so it can be equipped but neither upgraded nor evolved.
  for (const Case& c : std::initializer_list<Case>{
           {Table_Relic::ConvertID(Whetstone, Epic), true, {"heroes"}, "2.2%"},
           {legend, false, {"go_Equip", "go_RelicLevel", "heroes"}, "75%"},
           {relic, false, {"go_Equip", "go_Upgrade", "go_Evolve", "go_RelicLevel", "gauge", "heroes"}, "3%"}}) {
    UIPopup_RelicInfo::Open(c.id, c.isTableData);
    EXPECT_EQ(GetVisibleWidgets<UIPopup_RelicInfo>(widgetNames), c.shown);
    EXPECT_EQ(Text<UIPopup_RelicInfo>("txt_Next"), c.value);
  }
  // Buttons are cream-coloured while the player lacks relics for their action.
  const auto isCream = [](std::string_view button) {
    return UIPopup_RelicInfo::Instance()->Owner().Find<Image>(button)->picture == "ui/button";
  };
  // The turns add up to two spare rare relics. One is enough for an upgrade and two for an
  // evolution. The legend is owned all the time and counts for neither button.
  for (const int count : {0, 1, 2}) {
    if (count > 0) AddRelic(Whetstone, Rare);
    UIPopup_RelicInfo::Open(relic, false);
    EXPECT_EQ(isCream("go_Upgrade"), count == 0);
    EXPECT_EQ(isCream("go_Evolve"), count < 2);
  }
  // The popup follows changes that are made elsewhere.
  const Object& knight = *UIPopup_RelicInfo::Instance()->Owner().Find<List>("heroes")->FindRow(0);
  EXPECT_TRUE(knight.Find("go_Equiped")->IsShown());
  // There is no step between the change and the check, so the popup has to update within the call.
  UserDataManager::UserHeroData.SwapDeck(1, 1, CharacterType::Rose);
  EXPECT_FALSE(knight.Find("go_Equiped")->IsShown());
  relics.SwapDeck(1, 1, relic);
  EXPECT_THAT(GetVisibleWidgets<UIPopup_RelicInfo>({"go_Equip", "go_Unequip"}), ElementsAre("go_Unequip"));
  Tap("go_Unequip");
  EXPECT_FALSE(relics.IsEquip(relic));
  relics.UpgradeRelic(relic, {legend});
  EXPECT_THAT(Text<UIPopup_RelicInfo>("txt_RelicLevel"), "15/15");
  relics.RemoveRelicCount(Table_Relic::ConvertID(Whetstone, Rare), 1);
  EXPECT_FALSE(UIPopup_RelicInfo::GetActive());

  UIPopup_RelicInfo_Default::Open(Table_Relic::ConvertID(Whetstone, Legend), 9);
  EXPECT_THAT(GetVisibleWidgets<UIPopup_RelicInfo_Default>({"go_RelicLevel", "gauge", "heroes"}),
              ElementsAre("go_RelicLevel"));
  EXPECT_EQ(Text<UIPopup_RelicInfo_Default>("txt_RelicLevel"), "9/25");
}

TEST_F(RelicPopupTest, RelicsForTheRestaurantShowNoRating) {
  constexpr int runningShoes = 210039;
  for (const int kind : {runningShoes, Whetstone}) {
    const int key = AddRelic(kind, Normal);
    relics.SwapDeck(1, 1, key);
    UIPopup_RelicChange::Open(AddRelic(kind, Rare));
    Step();
    for (const char* power : {"go_ChangePower", "RelicSlots/go_Power"})
      EXPECT_EQ(UIPopup_RelicChange::Instance()->Owner().Find(power)->IsShown(), kind == Whetstone) << power;
    UIItem_Slot_Relic& card = *UIPopup_RelicChange::Instance()->Owner().Find<UIItem_Slot_Relic>("Slot");
    // Both kinds get the same parts, so a hidden rating comes from the kind of relic.
    card.Initialize(key, false, GetSlotPartsForOwnedItem(true));
    EXPECT_EQ(card.Owner().Find("go_Rating")->IsShown(), kind == Whetstone);
  }
}

TEST_F(RelicPopupTest, ADeckContainsOneRelicOfEachKind) {
  const int firstWhetstone = AddRelic(Whetstone, Normal), betterWhetstone = AddRelic(Whetstone, Rare),
            snowGlobe = AddRelic(SnowGlobe, Normal);
  // Clicks a slot, counted from 1, and returns the first three slots of deck 1, with -1 for an
  // empty one. A refused relic leaves the popup open, and the next call goes on with that popup,
  // so it has to name the same relic.
  const auto putInSlot = [&](int relic, int slot) {
    if (!UIPopup_RelicChange::GetActive()) UIPopup_RelicChange::Open(relic);
    UIPopup_RelicChange::Instance()
        ->Owner()
        .GetAllInTree<UIDeckRelicSlot>()[size_t(slot - 1)]
        ->Owner()
        .Find<Button>("Slot")
        ->Click();
    Step(1);
    return std::vector{relics.GetDeck(1, 1), relics.GetDeck(1, 2), relics.GetDeck(1, 3)};
  };
  EXPECT_THAT(putInSlot(firstWhetstone, 3), ElementsAre(-1, -1, -1));  // this slot is locked
  EXPECT_TRUE(UIPopup_RelicChange::GetActive());
  EXPECT_THAT(putInSlot(firstWhetstone, 2), ElementsAre(-1, firstWhetstone, -1));
  EXPECT_FALSE(UIPopup_RelicChange::GetActive());
  // Slot 2 already has a relic of this kind, so slot 1 is refused. Putting it into slot 2 itself
  // is allowed, because it replaces the other one.
  EXPECT_THAT(putInSlot(betterWhetstone, 1), ElementsAre(-1, firstWhetstone, -1));
  EXPECT_THAT(GetVisibleWidgets<UIPopup_RelicChange>({"go_Question", "go_DuplicateWarning"}),
              ElementsAre("go_DuplicateWarning"));
  EXPECT_THAT(putInSlot(betterWhetstone, 2), ElementsAre(-1, betterWhetstone, -1));
  EXPECT_THAT(putInSlot(snowGlobe, 2), ElementsAre(-1, snowGlobe, -1));
}

TEST_F(RelicPopupTest, AnUpgradeGivesThePreviewedLevel) {
  // These are totals from the first level on, while the gauge counts from the start of the present
  // level. So 30 is level 3 with 30 - 22 = 8 of 38 - 22 = 16, and 20 is level 2 with 10 of 12.
  constexpr float neededExp[] = {10, 22, 38, 58, 82, 113, 151, 198, 258, 333};  // for each level of a normal relic
  for (TableRelicUpgradeData& row : Table_Relic::Instance()->RelicUpgrade)
    if (row.Lv <= int(std::size(neededExp))) row.Exp = neededExp[row.Lv - 1];
  const int relic = AddRelic(Whetstone, Normal);
  // Keys 2 to 4 become epic and 5 to 500 normal, so relic 5, which is equipped below, is the first
  // normal one.
  for (int i = 0; i < 499; ++i) AddRelic(SnowGlobe, i < 3 ? Epic : Normal);
  using Popup = UIPopup_RelicInfo_Upgrade;
  relics.SwapDeck(2, 1, 5);
  Popup::Open(relic);
  const List& materials = *Popup::Instance()->Owner().Find<List>("materials");
  EXPECT_TRUE(materials.FindRow(0)->Find("go_Equiped")->IsShown());  // used in another deck than the current one
  EXPECT_FALSE(materials.FindRow(1)->Find("go_Equiped")->IsShown());
  TapMaterial<Popup>(0);
  TapMaterial<Popup>(1);
  TapMaterial<Popup>(2);
  EXPECT_EQ(Text<Popup>("txt_Next"), "3");
  EXPECT_EQ(Text<Popup>("txt_Gauge"), "8/16");
  TapMaterial<Popup>(2);
  EXPECT_EQ(Text<Popup>("txt_Next"), "2");
  Tap("go_EnableUpgradeButton");
  EXPECT_EQ(relics.GetUserRelicInfo(relic)->Lv, 2);
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 498);
  EXPECT_FALSE(Input::Get().Tap(*game.world, "go_EnableUpgradeButton"));  // the selection is empty now

  Tap("Tier2");
  TapMaterial<Popup>(0);
  EXPECT_EQ(Text<Popup>("txt_Gauge"), "8/16");
  Tap("Tier2");  // deselects the relics of this tier
  EXPECT_EQ(Text<Popup>("txt_Gauge"), "10/12");
  Tap("Auto");
  // Auto picks 24 relics, which at 10 each bring the total from 20 to 260, just over the 258 that
  // level 10 needs. One fewer would end at 250.
  EXPECT_EQ(Text<Popup>("txt_Next"), "10");
  Tap("go_EnableUpgradeButton");
  EXPECT_EQ(relics.GetUserRelicInfo(relic)->Lv, 10);
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 498 - 24);
  // Level 10 is the highest for a normal relic, so a tap on a material must not bring the button
  // back.
  TapMaterial<Popup>(0);
  EXPECT_THAT(GetVisibleWidgets<Popup>({"go_EnableUpgradeButton"}), IsEmpty());
}

TEST_F(RelicPopupTest, AnEvolutionIsSavedBeforeItsAnimation) {
  const int relic = AddRelic(SnowGlobe, Epic, 2, 15);
  for (int i = 0; i < 3; ++i) AddRelic(SnowGlobe, Rare, 1, 1);
  AddRelic(SnowGlobe, Epic);
  AddRelic(Whetstone, Epic);
  UIPopup_RelicInfo::Open(relic, false);
  Tap("go_Evolve");
  using Popup = UIPopup_RelicInfo_Evolve;
  // The check comes before each tap, so three of the four materials must not be enough. The four
  // are used up, which leaves two of the six relics.
  for (const int index : {3, 2, 1, 0}) {
    EXPECT_THAT(GetVisibleWidgets<Popup>({"go_EvolveButton", "go_Ready"}), IsEmpty());
    TapMaterial<Popup>(index);
  }
  const std::string previewText = Text<Popup>("txt_Next");
  Step(1);
  Tap("go_EvolveButton");
  // The data is checked before the animation is skipped: the relic must already be stored as a
  // legend while the result is still being shown.
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 2);
  EXPECT_EQ(relics.GetUserRelicInfo(relic)->Tier, Legend);
  EXPECT_FALSE(Popup::GetActive());  // a legend can't evolve, so the popup has closed

  using Result = UIPopup_Relicinfo_Evolve_Result;
  ASSERT_TRUE(Result::GetActive());
  EXPECT_EQ(Text<Result>("txt_Next"), previewText);
  Object& row = Result::Instance()->Owner().GetAllInTree<UIAbilityRow>()[3]->Owner();
  EXPECT_FALSE(row.Find("go_New")->IsShown());
  Tap("Skip");  // skips the animation
  EXPECT_TRUE(row.Find("go_New")->IsShown());
  Step(1);
  Tap("OK");
  EXPECT_FALSE(Result::GetActive());
  EXPECT_THAT(GetVisibleWidgets<UIPopup_RelicInfo>({"go_Upgrade", "go_Evolve"}), ElementsAre("go_Upgrade"));
}

TEST_F(RelicPopupTest, TheGuideOfNormalRelicsMentionsNoLowerTier) {
  const auto getGuideText = [this](Tier tier) {
    UIPopup_RelicInfo_Evolve::Open(AddRelic(SnowGlobe, tier));
    return Text<UIPopup_RelicInfo_Evolve>("go_EvolveGuideText");
  };
  EXPECT_EQ(getGuideText(Rare), Translate("Desc_RelicEvolve"));
  EXPECT_EQ(getGuideText(Normal), Translate("Desc_RelicEvolve_Normal"));
}

TEST_F(RelicPopupTest, ABoxShowsItsRelicsThenOpensTheRewardPopup) {
  const std::vector<BigInteger> drawn = {Table_Relic::ConvertID(Whetstone, Rare),
                                         Table_Relic::ConvertID(Whetstone, Rare),
                                         Table_Relic::ConvertID(SnowGlobe, Epic)};
  SoundManager& sounds = game.world->Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::OutGame, {});
  UIPopup_RelicBox::Open(CurrencyType::Relic_Gold, RewardLists{{CurrencyType::Relic, drawn}});
  // A moment in the middle of the animation, while the drumroll plays and only Skip is offered.
  Step(1.1);
  EXPECT_THAT(GetVisibleWidgets<UIPopup_RelicBox>({"Skip", "Next"}), ElementsAre("Skip"));
  EXPECT_EQ(sounds.CountPlaying(SoundType::OutGame_ShortDrumroll), 1);
  Tap("Skip");
  EXPECT_EQ(sounds.CountPlaying(SoundType::OutGame_ShortDrumroll), 0);
  Step(0.5);
  std::vector<std::string> shownNames;  // the best relic first, each kind once
  for (const UIDrawnRelic* relic : UIPopup_RelicBox::Instance()->Owner().GetAllInTree<UIDrawnRelic>())
    shownNames.push_back(relic->Owner().Find<Label>("txt_Name")->text);
  const auto getName = [](int id) { return Table_Relic::Instance()->GetRelicData(id)->Name(); };
  EXPECT_THAT(shownNames, ElementsAre(getName(drawn[2].ToInt()), getName(drawn[0].ToInt())));
  Step(3);
  EXPECT_FALSE(UIPopup_RelicBox::GetActive());  // closes by itself
  EXPECT_TRUE(IsPopupOpen("UIPopup_RewardReceived"));
  EXPECT_THAT(relics.UserRelicInfoDictionary, IsEmpty());  // the popup itself grants nothing

  ClosePopup("UIPopup_RewardReceived");
  UIPopup_RelicBox::Open(CurrencyType::Relic_Gold);
  ClosePopup("UIPopup_RelicBox");
  EXPECT_FALSE(IsPopupOpen("UIPopup_RewardReceived"));  // an empty box has no rewards to show

  for (const bool isFirst : {true, false}) {  // the second box contains a relic that the first box has already brought
    // The relic is granted before the box opens, so being owned already doesn't stop it from
    // counting as new. The first turn owns one, the second two.
    relics.AddRelicCount(drawn[2].ToInt(), 1);
    UIPopup_RelicBox::Open(CurrencyType::Relic_Gold, RewardLists{{CurrencyType::Relic, {drawn[2]}}});
    EXPECT_EQ(UIPopup_RelicBox::Instance()->Owner().Find("go_New")->IsActive(), isFirst);
    UIPopup_RelicBox::CloseIfOpen();
  }
}
}  // namespace
