// Popups about relics: what they offer, what a tap does, and that nothing is done twice.
#include <gmock/gmock.h>

#include "engine/view/widgets/input.h"
#include "media/sound_manager.h"
#include "playerdata/game.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_manager.h"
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
constexpr int Whetstone = 210001, SnowGlobe = 210003;

class RelicPopups : public testing::Test {
 protected:
  RelicPopups() {
    Hooks::Get() = screens;
    game.Start();
    game.world->Root().Add<TableDataManager>().Load();
    game.world->Root().Add<RelicManager>().Load();
    game.world->Root().AddChild("UI").Add<UIManager>();
    UserDataManager::SetLevel(6);  // opens two shelves
    relics = {};
    relics.Initialize();
  }
  ~RelicPopups() { EXPECT_THAT(game.reports, IsEmpty()); }

  int Add(int realID, Tier tier, int lv = 1, float exp = 0) {
    const int key = int(relics.UserRelicInfoDictionary.size()) + 1;
    relics.UserRelicInfoDictionary[key] = {key, realID, tier, lv, exp};
    return key;
  }
  void Step(double seconds = 0.1) { game.world->Step(seconds); }
  void Tap(std::string_view widget) {
    EXPECT_TRUE(Input::Get().Tap(*game.world, widget)) << widget;
    Step();
  }
  template <class Popup>
  void TapMaterial(int index) {
    Step();
    Object* row = Popup::Instance()->Owner().template Find<List>("materials")->RowOf(index);
    ASSERT_TRUE(row);
    row->Find<Button>("item")->Click();
    Step();
  }
  template <class Popup>
  static std::vector<std::string> Shown(const std::vector<std::string>& names) {
    std::vector<std::string> shown;
    for (const std::string& name : names)
      if (Popup::Instance()->Owner().Find(name)->IsShown()) shown.push_back(name);
    return shown;
  }
  template <class Popup>
  static std::string Text(std::string_view label) {
    return Popup::Instance()->Owner().template Find<Label>(label)->text;
  }

  const Hooks screens = Hooks::Get();
  Game game;
  UserRelicData& relics = UserDataManager::UserRelicData;
};

TEST_F(RelicPopups, InfoOffersWhatIsPossible) {
  const std::vector<std::string> parts = {"go_Equip",      "go_Unequip", "go_Upgrade", "go_Evolve",
                                          "go_RelicLevel", "gauge",      "heroes"};
  const float rates[] = {1, 1.5f, 2.2f, 3};
  for (TableRelicItemData& row : Table_Relic::Instance()->RelicInfo)
    if (row.RealID == Whetstone) row.DefaultRate = rates[int(row.Tier())];
  const int relic = Add(Whetstone, Rare), legend = Add(Whetstone, Legend, 25, 1e6f);
  struct Case {
    int id;
    bool isTableData;
    std::vector<std::string> shown;
    std::string value;
  };
  for (const Case& c : std::initializer_list<Case>{
           {Table_Relic::ConvertID(Whetstone, Epic), true, {"heroes"}, "2.2%"},
           {legend, false, {"go_Equip", "go_RelicLevel", "heroes"}, "75%"},
           {relic, false, {"go_Equip", "go_Upgrade", "go_Evolve", "go_RelicLevel", "gauge", "heroes"}, "3%"}}) {
    UIPopup_RelicInfo::Open(c.id, c.isTableData);
    EXPECT_EQ(Shown<UIPopup_RelicInfo>(parts), c.shown);
    EXPECT_EQ(Text<UIPopup_RelicInfo>("txt_Next"), c.value);
  }
  // What lacks relics to be done is cream.
  const auto isCream = [](std::string_view button) {
    return UIPopup_RelicInfo::Instance()->Owner().Find<Image>(button)->picture == "ui/button";
  };
  for (const int count : {0, 1, 2}) {
    if (count > 0) Add(Whetstone, Rare);
    UIPopup_RelicInfo::Open(relic, false);
    EXPECT_EQ(isCream("go_Upgrade"), count == 0);
    EXPECT_EQ(isCream("go_Evolve"), count < 2);
  }
  // It hears of what others do.
  const Object& knight = *UIPopup_RelicInfo::Instance()->Owner().Find<List>("heroes")->RowOf(0);
  EXPECT_TRUE(knight.Find("go_Equiped")->IsShown());
  UserDataManager::UserHeroData.SwapDeck(1, 1, CharacterType::Rose);
  EXPECT_FALSE(knight.Find("go_Equiped")->IsShown());
  relics.SwapDeck(1, 1, relic);
  EXPECT_THAT(Shown<UIPopup_RelicInfo>({"go_Equip", "go_Unequip"}), ElementsAre("go_Unequip"));
  Tap("go_Unequip");
  EXPECT_FALSE(relics.IsEquip(relic));
  relics.UpgradeRelic(relic, {legend});
  EXPECT_THAT(Text<UIPopup_RelicInfo>("txt_RelicLevel"), "15/15");
  relics.RemoveRelicCount(Table_Relic::ConvertID(Whetstone, Rare), 1);
  EXPECT_FALSE(UIPopup_RelicInfo::GetActive());

  UIPopup_RelicInfo_Default::Open(Table_Relic::ConvertID(Whetstone, Legend), 9);
  EXPECT_THAT(Shown<UIPopup_RelicInfo_Default>({"go_RelicLevel", "gauge", "heroes"}), ElementsAre("go_RelicLevel"));
  EXPECT_EQ(Text<UIPopup_RelicInfo_Default>("txt_RelicLevel"), "9/25");
}

TEST_F(RelicPopups, WhatHelpsTheDinerIsNotCalledPowerless) {
  constexpr int runningShoes = 210039;
  for (const int kind : {runningShoes, Whetstone}) {
    const int key = Add(kind, Normal);
    relics.SwapDeck(1, 1, key);
    UIPopup_RelicChange::Open(Add(kind, Rare));
    Step();
    for (const char* power : {"go_ChangePower", "Shelves/go_Power"})
      EXPECT_EQ(UIPopup_RelicChange::Instance()->Owner().Find(power)->IsShown(), kind == Whetstone) << power;
    UIItem_Slot_Relic& card = *UIPopup_RelicChange::Instance()->Owner().Find<UIItem_Slot_Relic>("Slot");
    card.Initialize(key, false, OwnedParts(true));
    EXPECT_EQ(card.Owner().Find("go_Rating")->IsShown(), kind == Whetstone);
  }
}

TEST_F(RelicPopups, ShelvesHoldOneOfAKind) {
  const int first = Add(Whetstone, Normal), better = Add(Whetstone, Rare), globe = Add(SnowGlobe, Normal);
  const auto choose = [&](int relic, int slot) {
    if (!UIPopup_RelicChange::GetActive()) UIPopup_RelicChange::Open(relic);
    UIPopup_RelicChange::Instance()
        ->Owner()
        .All<UIRelicShelf>()[size_t(slot - 1)]
        ->Owner()
        .Find<Button>("Slot")
        ->Click();
    Step(1);
    return std::vector{relics.GetDeck(1, 1), relics.GetDeck(1, 2), relics.GetDeck(1, 3)};
  };
  EXPECT_THAT(choose(first, 3), ElementsAre(-1, -1, -1));  // locked
  EXPECT_TRUE(UIPopup_RelicChange::GetActive());
  EXPECT_THAT(choose(first, 2), ElementsAre(-1, first, -1));
  EXPECT_FALSE(UIPopup_RelicChange::GetActive());
  EXPECT_THAT(choose(better, 1), ElementsAre(-1, first, -1));
  EXPECT_THAT(Shown<UIPopup_RelicChange>({"go_Question", "go_DuplicateWarning"}), ElementsAre("go_DuplicateWarning"));
  EXPECT_THAT(choose(better, 2), ElementsAre(-1, better, -1));
  EXPECT_THAT(choose(globe, 2), ElementsAre(-1, globe, -1));
}

TEST_F(RelicPopups, FeedingGivesWhatItShows) {
  const int relic = Add(Whetstone, Normal);
  for (int i = 0; i < 499; ++i) Add(SnowGlobe, i < 3 ? Epic : Normal);
  using Popup = UIPopup_RelicInfo_Upgrade;
  relics.SwapDeck(2, 1, 5);
  Popup::Open(relic);
  const List& materials = *Popup::Instance()->Owner().Find<List>("materials");
  EXPECT_TRUE(materials.RowOf(0)->Find("go_Equiped")->IsShown());  // in another team than the present one
  EXPECT_FALSE(materials.RowOf(1)->Find("go_Equiped")->IsShown());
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
  EXPECT_FALSE(Input::Get().Tap(*game.world, "go_EnableUpgradeButton"));  // nothing is chosen any more

  Tap("Tier2");
  TapMaterial<Popup>(0);
  EXPECT_EQ(Text<Popup>("txt_Gauge"), "8/16");
  Tap("Tier2");  // takes it back
  EXPECT_EQ(Text<Popup>("txt_Gauge"), "10/12");
  Tap("Auto");
  EXPECT_EQ(Text<Popup>("txt_Next"), "10");
  Tap("go_EnableUpgradeButton");
  EXPECT_EQ(relics.GetUserRelicInfo(relic)->Lv, 10);
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 498 - 24);
  TapMaterial<Popup>(0);
  EXPECT_THAT(Shown<Popup>({"go_EnableUpgradeButton"}), IsEmpty());
}

TEST_F(RelicPopups, EvolutionIsDoneBeforeItIsShown) {
  const int relic = Add(SnowGlobe, Epic, 2, 15);
  for (int i = 0; i < 3; ++i) Add(SnowGlobe, Rare, 1, 1);
  Add(SnowGlobe, Epic);
  Add(Whetstone, Epic);
  UIPopup_RelicInfo::Open(relic, false);
  Tap("go_Evolve");
  using Popup = UIPopup_RelicInfo_Evolve;
  for (const int index : {3, 2, 1, 0}) {
    EXPECT_THAT(Shown<Popup>({"go_EvolveButton", "go_Ready"}), IsEmpty());
    TapMaterial<Popup>(index);
  }
  const std::string promised = Text<Popup>("txt_Next");
  Step(1);
  Tap("go_EvolveButton");
  EXPECT_EQ(relics.UserRelicInfoDictionary.size(), 2);
  EXPECT_EQ(relics.GetUserRelicInfo(relic)->Tier, Legend);
  EXPECT_FALSE(Popup::GetActive());  // there is no higher tier

  using Result = UIPopup_Relicinfo_Evolve_Result;
  ASSERT_TRUE(Result::GetActive());
  EXPECT_EQ(Text<Result>("txt_Next"), promised);
  Object& row = Result::Instance()->Owner().All<UIAbilityRow>()[3]->Owner();
  EXPECT_FALSE(row.Find("go_New")->IsShown());
  Tap("Skip");  // can't wait
  EXPECT_TRUE(row.Find("go_New")->IsShown());
  Step(1);
  Tap("OK");
  EXPECT_FALSE(Result::GetActive());
  EXPECT_THAT(Shown<UIPopup_RelicInfo>({"go_Upgrade", "go_Evolve"}), ElementsAre("go_Upgrade"));
}

TEST_F(RelicPopups, ANormalRelicHasNoTierBelow) {
  const auto guide = [this](Tier tier) {
    UIPopup_RelicInfo_Evolve::Open(Add(SnowGlobe, tier));
    return Text<UIPopup_RelicInfo_Evolve>("go_EvolveGuideText");
  };
  EXPECT_THAT(guide(Rare), testing::HasSubstr("tier below"));
  EXPECT_THAT(guide(Normal), testing::Not(testing::HasSubstr("tier below")));
}

TEST_F(RelicPopups, ABoxShowsWhatWasInIt) {
  const std::vector<BigInteger> drawn = {Table_Relic::ConvertID(Whetstone, Rare),
                                         Table_Relic::ConvertID(Whetstone, Rare),
                                         Table_Relic::ConvertID(SnowGlobe, Epic)};
  SoundManager& sounds = game.world->Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::OutGame, {});
  UIPopup_RelicBox::Open(CurrencyType::Relic_Gold, RewardLists{{CurrencyType::Relic, drawn}});
  Step(1.1);
  EXPECT_THAT(Shown<UIPopup_RelicBox>({"Skip", "Next"}), ElementsAre("Skip"));
  EXPECT_EQ(sounds.Playing(SoundType::OutGame_ShortDrumroll), 1);
  Tap("Skip");
  EXPECT_EQ(sounds.Playing(SoundType::OutGame_ShortDrumroll), 0);
  Step(0.5);
  std::vector<std::string> risen;  // the best one first, each once
  for (const UIRelicWon* relic : UIPopup_RelicBox::Instance()->Owner().All<UIRelicWon>())
    risen.push_back(relic->Owner().Find<Label>("txt_Name")->text);
  const auto name = [](int id) { return Table_Relic::Instance()->GetRelicData(id)->Name(); };
  EXPECT_THAT(risen, ElementsAre(name(drawn[2].ToInt()), name(drawn[0].ToInt())));
  Step(3);
  EXPECT_FALSE(UIPopup_RelicBox::GetActive());  // it was seen
  EXPECT_TRUE(IsPopupOpen("UIPopup_RewardReceived"));
  EXPECT_THAT(relics.UserRelicInfoDictionary, IsEmpty());  // whoever drew them has granted them

  ClosePopup("UIPopup_RewardReceived");
  UIPopup_RelicBox::Open(CurrencyType::Relic_Gold);
  ClosePopup("UIPopup_RelicBox");
  EXPECT_FALSE(IsPopupOpen("UIPopup_RewardReceived"));  // there is nothing to tell

  for (const bool isFirst : {true, false}) {  // a second box, before anybody has looked at what was in the first
    relics.AddRelicCount(drawn[2].ToInt(), 1);
    UIPopup_RelicBox::Open(CurrencyType::Relic_Gold, RewardLists{{CurrencyType::Relic, {drawn[2]}}});
    EXPECT_EQ(UIPopup_RelicBox::Instance()->Owner().Find("go_New")->IsActive(), isFirst);
    UIPopup_RelicBox::CloseIfOpen();
  }
}
}  // namespace
