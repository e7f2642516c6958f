// The pages and popups in which the player grows, in the whole running game.
#include <SDL2/SDL_keycode.h>

#include <random>
#include <set>

#include "engine/sound/sound.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/text_field.h"
#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "players/player.h"
#include "tables/character.h"
#include "tables/skill.h"
#include "tables/talent.h"
#include "tests/ui/screen.h"
#include "ui/frame/popup_manager.h"
#include "ui/screens/heroes/collection.h"
#include "ui/screens/heroes/collection_lists.h"
#include "ui/screens/heroes/hero_change.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/heroes/talent.h"
#include "ui/screens/heroes/upgrade.h"
#include "ui/screens/rewards/reward_received.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum CharacterType;
using Manager = UserDataManager;

namespace {
struct Heroes : ScreenTest {
  Heroes() {
    pause = 0.05;
    BuildSampleGame(world);
    Owned() = {};
    Owned().Initialize();
    Manager::UserRelicData = {};
    for (int i = 0; i < 3; ++i) Manager::AddTalentLv(TalentUpgradeType(i), -Manager::GetTalentLv(TalentUpgradeType(i)));
    Owned().HeroDeckDictionary[2] = {{1, Chef}, {2, Knight}, {3, IceMage}, {4, Thief}, {5, Archer}};
  }

  static UserHeroData& Owned() { return Manager::UserHeroData; }
  static void Grow(CharacterType hero, int level, int awakening, int infusion = 0, int cards = 0) {
    Owned().AddHero(hero, 1);
    Owned().HeroCardLevelDictionary[hero] = level;
    Owned().HeroCardAwakeDictionary[hero] = awakening;
    Owned().HeroCardInfusionDictionary[hero] = infusion;
    Owned().HeroCardCountDictionary[hero] = cards;
  }
  static BigInteger Amount(CurrencyType type) { return Manager::UserResourceData.GetRealCurrency(type); }
  static void Give(CurrencyType type, int amount) { Manager::UserResourceData.AddCurrency(type, amount); }

  void Open(MenuType page) {
    Tap("Menu/" + Name(page));
    EXPECT_EQ(UIOutGame_NavigatorController::Instance()->CurrentMenuType(), page);
    world.Step(0.5);
  }
};

TEST_F(Heroes, ADeckIsChosenByItsTab) {
  Owned().HeroDeckDictionary[3] = {{1, Knight}, {2, Chef}, {3, IceMage}, {4, Thief}, {5, Rose}};
  Grow(Rose, 9, 1);
  Open(MenuType::Collection);
  const std::string before = Text("txt_PartyRating");
  std::vector<UIOutGame_Collection_DeckNo*> tabs = world.Root().All<UIOutGame_Collection_DeckNo>();
  ASSERT_EQ(tabs.size(), 5u);
  tabs[2]->Owner().Find<Button>("go_Deselected")->Click();
  world.Step(0.05);
  EXPECT_EQ(Owned().CurrentDeckNo, 3);
  EXPECT_TRUE(tabs[2]->Owner().Find("go_Selected")->IsActive());
  EXPECT_FALSE(tabs[0]->Owner().Find("go_Selected")->IsActive());
  EXPECT_NE(Text("txt_PartyRating"), before);
  std::vector<CharacterType> shown;
  for (const UIItem_Slot_Hero* slot : world.Root().Find("Page/Team")->All<UIItem_Slot_Hero>())
    shown.push_back(slot->CharacterType);
  EXPECT_THAT(shown, ElementsAre(Knight, Chef, IceMage, Thief, Rose));
}

TEST_F(Heroes, RelicPlacesOpenWithTheLevel) {
  Manager::SetLevel(16);
  Manager::UserRelicData.AddNewRelic(210001, Tier::Normal, true, 1, 0);
  const int key = Manager::UserRelicData.UserRelicInfoDictionary.Keys().back();
  Manager::UserRelicData.SwapDeck(1, 1, key);
  Manager::UserRelicData.RelicDeckDictionary[1][2] = 9999;  // one that is gone
  Open(MenuType::Collection);
  const auto places = [&] {
    std::string text;
    for (const Object* place : world.Root().Find("Page/Team/Relics")->Children())
      text += place->Find("go_LockObjects")->IsActive() ? 'L' : place->Find("go_UnlockObjects")->IsActive() ? '-' : 'R';
    return text;
  };
  EXPECT_EQ(places(), "R---L");
  EXPECT_EQ(world.Root().Find("Page/Team/Relics")->Children()[4]->Find<Label>("txt_UnlockLevels")->text, "Lv22");
  Manager::SetLevel(24);
  world.Step(0.05);
  EXPECT_EQ(places(), "R----");

  EXPECT_TRUE(Manager::UserRelicData.IsNewRelic());
  Open(MenuType::Main);
  EXPECT_FALSE(Manager::UserRelicData.IsNewRelic());
}

TEST_F(Heroes, TheBestComeFirst) {
  for (const CharacterType hero : {Rose, Pirate}) Owned().AddHeroCard(hero, 1);
  Open(MenuType::Collection);
  auto& page = *UIOutGame_MenuPage_Collection::Instance()->PageController().GetPage<UIOutGame_Collection_Page_Hero>();
  const auto first = [&](size_t count) {
    std::vector<CharacterType> heroes;
    for (const UIItem_Slot_Hero* slot : page.Owner().All<UIItem_Slot_Hero>()) heroes.push_back(slot->CharacterType);
    heroes.resize(std::min(count, heroes.size()));
    return heroes;
  };
  EXPECT_THAT(first(4), ElementsAre(Rose, Pirate, Knight, Chef));  // across tiers

  // A tap takes the mark away, then tells about the hero; the list hears of a newcomer while it is shown.
  ASSERT_TRUE(page.GetSlot(Pirate));
  page.GetSlot(Pirate)->Owner().Get<Button>()->Click();
  EXPECT_THAT(Owned().NewHeroCardList, ElementsAre(Rose));
  ASSERT_TRUE(UIPopup_HeroInfo::Instance());
  EXPECT_EQ(UIPopup_HeroInfo::Instance()->CharacterType, Pirate);
  Owned().AddHeroCard(Lucifer, 1);
  world.Step(0.05);
  EXPECT_THAT(first(3), testing::UnorderedElementsAre(Rose, Lucifer, Pirate));
}

TEST_F(Heroes, TheDotOfTheTabFollowsTheMoney) {
  Open(MenuType::Collection);
  const UIPageController& pages = UIOutGame_MenuPage_Collection::Instance()->PageController();
  const Object& dot = *pages.GetPage<UIOutGame_Collection_Page_Hero>()->tab->Find("go_Noties");
  for (int i = int(CurrencyType::HeroStone_Normal); i <= int(CurrencyType::HeroStone_Electric); ++i)
    Give(CurrencyType(i), 1000);
  Owned().ClearNewHero();
  for (const int gold : {0, 1000000, 0}) {
    Manager::UserResourceData.ResetCurrency(CurrencyType::Gold);
    Give(CurrencyType::Gold, gold);
    UserResourceManager::RefreshResource(CurrencyType::Gold);
    EXPECT_EQ(dot.IsActive(), gold > 0);
  }
}

TEST_F(Heroes, TheDotOfTheTalentsGoesOutWithTheLastLevelThatCanBePaid) {
  Manager::SetLevel(20);
  using enum TalentUpgradeType;
  for (const auto& [talent, level] : {std::pair{Damage, 2}, {HP, 2}, {FoodPrice, 1}})
    Manager::AddTalentLv(talent, level);
  Manager::UserResourceData.ResetCurrency(CurrencyType::Gold);  // as much is left as this level costs
  Manager::UserResourceData.AddCurrency(CurrencyType::Gold, Table_Talent::Instance()->GetTalentData(1)->Currency * 2);
  Open(MenuType::Talent);
  EXPECT_TRUE(IsShown("Menu/Talent/go_Noti"));
  Tap("Talents/Upgrade");  // the last one
  EXPECT_EQ(Manager::GetTalentLv(FoodPrice), 2);
  EXPECT_FALSE(IsShown("Menu/Talent/go_Noti"));
}

TEST_F(Heroes, ItsCardOffersWhatIsPossible) {
  const int cap = HeroLevels{Knight, 1, 4, 0}.Cap();
  struct Case {
    int level, awakening, infusion;
    std::string buttons, costs;
  };
  const std::string cards = "Awake/go_Card", training = "Upgrade/go_Stone Upgrade/go_Currency";
  const Case cases[] = {
      {1, 0, 0, "Awake Upgrade", cards + " " + training},
      {HeroLevels{Knight, 1, 1, 0}.Cap(), 1, 0, "Awake", cards},
      {cap - 1, 4, 0, "Upgrade", training},
      {cap, 4, 0, "Infusion", "Infusion/go_Stone"},
      {cap, 4, 1, "Upgrade", training},
      {0, 0, 0, "", ""},
  };
  const auto shown = [&](std::initializer_list<const char*> names) {
    std::string list;
    for (const std::string name : names)
      if (IsShown("UIPopup_HeroInfo/go_" + name)) list += (list.empty() ? "" : " ") + name;
    return list;
  };
  for (const Case& c : cases) {
    Grow(Knight, c.level, c.awakening, c.infusion);
    UIPopup_HeroInfo::Open(Knight, true);
    EXPECT_EQ(shown({"Equip", "Awake", "Upgrade", "Infusion", "MaxLevel"}), c.buttons) << c.level;
    EXPECT_EQ(shown({"Awake/go_Card", "Upgrade/go_Stone", "Upgrade/go_Currency", "Infusion/go_Stone"}), c.costs)
        << c.level;
  }

  // Through the deck and around it.
  Grow(Knight, 1, 0);
  const UserHeroData::Deck& deck = Owned().GetDeck();
  UIPopup_HeroInfo::Open(*deck.Find(1), true);
  Tap("go_Button_Prev");
  EXPECT_EQ(UIPopup_HeroInfo::Instance()->CharacterType, *deck.Find(5));
  Tap("go_Button_Next");
  EXPECT_EQ(UIPopup_HeroInfo::Instance()->CharacterType, *deck.Find(1));
  Tap("UIPopup_HeroInfo/go_Awake");
  EXPECT_TRUE(UIPopup_HeroUpgrade_Awake::GetActive());
}

TEST_F(Heroes, WhatIsUnderTheFingerStaysThere) {
  // An arrow, whoever is next: a legend has more to tell.
  Grow(Rose, 1, 0);
  Grow(Knight, 1, 0);
  std::set<float> places;
  for (const CharacterType hero : {Knight, Rose}) {
    UIPopup_HeroInfo::Open(hero, true);
    world.Step(0.5);
    places.insert(Box::Find(*world.Root().Find("UIPopup_HeroInfo/go_Button_Next"))->CanvasArea().min.y);
  }
  EXPECT_EQ(places.size(), 1);

  // A price, while the diner earns money.
  const Box& price = *Box::Find(*world.Root().Find("UIPopup_HeroInfo/go_Upgrade/go_Currency"));
  const Vec2 finger = price.ToScreen(price.Area().Center());
  Input::Get().Post(PointerEvent{PointerPhase::Down, finger});
  world.Step(0.1);
  Give(CurrencyType::Gold, 1);
  world.Step(0.1);
  Input::Get().Post(PointerEvent{PointerPhase::Up, finger});
  world.Step(0.1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_CurrencyBubbleDesc"));
}

// Two prices stand above the one button.
TEST_F(Heroes, TrainingShinesOnceAllOfItCanBePaid) {
  Grow(Knight, 5, 0);
  UIPopup_HeroInfo::Open(Knight);
  const auto face = [&](int stones, int gold) {
    for (const auto& [type, amount] : {std::pair(CurrencyType::HeroStone_Normal, stones), {CurrencyType::Gold, gold}}) {
      Manager::UserResourceData.ResetCurrency(type);
      if (amount > 0) Give(type, amount);
    }
    world.Step(0.1);
    return world.Root().Find("UIPopup_HeroInfo/go_Upgrade")->Get<Image>()->picture;
  };
  EXPECT_EQ(face(1000, 1'000'000), "ui/button-main");
  EXPECT_EQ(face(0, 1'000'000), "ui/button");
  EXPECT_EQ(face(1000, 0), "ui/button");
  EXPECT_EQ(face(1000, 1'000'000), "ui/button-main");
}

TEST_F(Heroes, AHeroWithoutWordsOrPicturesIsShown) {
  auto& table = *Table_Skill::Instance();
  table.SkillData.clear();
  table.Initialize();
  UIPopup_HeroInfo::Open(Rose);
  world.Step(0.5);
  EXPECT_EQ(Text("txt_SkillName"), "");
  EXPECT_FALSE(IsShown("go_ActiveSkill"));
  EXPECT_FALSE(IsShown("UIPopup_HeroInfo/go_Bottom"));  // isn't owned
  UIPopup_HeroInfo::Open(CharacterType(777));
  world.Step(0.5);
  EXPECT_FALSE(IsShown("UIPopup_HeroInfo/go_Bottom"));
  reports.clear();  // of the missing pictures
}

TEST_F(Heroes, ADoubleTapIsOneStep) {
  Grow(Knight, 5, 0);
  Give(CurrencyType::HeroStone_Normal, 1000);
  Give(CurrencyType::Gold, 1'000'000);
  UIPopup_HeroInfo::Open(Knight);
  Tap("UIPopup_HeroInfo/go_Upgrade");
  world.Step(0.5);
  const auto power = [&](const char* label) { return std::stoi(Text(std::string("power/") + label)); };
  EXPECT_EQ(power("txt_Gain"), power("txt_Next") - power("txt_Now"));
  const auto tap = [&] { Tap("go_EnableButton"); };
  Tap("money/Touch");  // tells what it is
  EXPECT_TRUE(IsPopupOpen("UIPopup_CurrencyBubbleDesc"));
  EXPECT_EQ(Owned().GetHeroCardLevel(Knight), 5);
  ClosePopup("UIPopup_CurrencyBubbleDesc");
  const BigInteger gold = Amount(CurrencyType::Gold);
  tap();
  tap();
  EXPECT_EQ(Owned().GetHeroCardLevel(Knight), 6);
  const CharacterUpgradeData& price = *Table_Character::Instance()->GetCharacterUpgradeData(Tier::Normal, 5);
  EXPECT_EQ(Amount(CurrencyType::Gold), gold - price.Currency_Money);
  world.Step(0.2);
  tap();  // long before the show has ended
  EXPECT_EQ(Owned().GetHeroCardLevel(Knight), 7);
  UIPopup_HeroUpgrade_Level::Instance()->Close();  // in the middle of it
  world.Step(1);
  EXPECT_THAT(Text("UIPopup_HeroInfo/txt_Level"),
              testing::EndsWith(" 7/" + std::to_string(HeroLevels::Of(Knight).Cap())));

  // The last step before the cap. Who can't pay it is shown why.
  Grow(Knight, HeroLevels::Of(Knight).Cap() - 1, 0);
  UIPopup_HeroUpgrade_Level::Open(Knight);
  world.Step(0.5);
  const BigInteger purse = Amount(CurrencyType::Gold);
  const Button& button = *UIPopup_HeroUpgrade_Level::Instance()->UpgradeButton().Get<Button>();
  EXPECT_EQ(button.pressedPicture, "ui/button-main-pressed");
  UserDataManager::UserResourceData.RemoveCurrency(CurrencyType::Gold, purse);
  world.Step(0.1);
  EXPECT_EQ(button.pressedPicture, "ui/button-pressed");
  tap();
  const auto shakes = [&](const char* cost) {
    const ClipPlayer* player = world.Root().Find(cost)->Get<ClipPlayer>();
    return player && player->IsPlaying();
  };
  EXPECT_TRUE(shakes("money"));
  EXPECT_FALSE(shakes("stones"));
  UserDataManager::UserResourceData.AddCurrency(CurrencyType::Gold, purse);
  world.Step(0.2);
  tap();
  EXPECT_FALSE(IsShown("go_EnableButton"));
  EXPECT_FALSE(IsShown("power/go_Next"));

  ClosePopup("UIPopup_HeroUpgrade_Level");
  Grow(Archer, 5, 0, 0, 0);
  UIPopup_HeroUpgrade_Awake::Open(Archer);
  world.Step(0.5);
  tap();
  EXPECT_TRUE(shakes("stones"));  // his cards
}

TEST_F(Heroes, ATapSkipsTheCelebration) {
  Grow(Knight, 5, 0, 0, 100);
  UIPopup_HeroUpgrade_Awake::Open(Knight);
  world.Step(0.5);
  Tap("go_EnableButton");
  EXPECT_EQ(Owned().GetHeroCardAwakeLevel(Knight), 1);
  const ClipPlayer& show = *UIPopup_HeroUpgrade_Awake::Instance()->Owner().Get<ClipPlayer>();
  EXPECT_TRUE(show.IsPlaying());
  EXPECT_EQ(Text("txt_PrevLevel"), "0");  // a secret until the light comes
  EXPECT_TRUE(IsShown("Zzz"));
  world.Step(0.45);
  EXPECT_EQ(Text("txt_PrevLevel"), "1");
  EXPECT_TRUE(IsShown("abilities/go_New"));  // what it has learnt
  EXPECT_FALSE(IsShown("Zzz"));
  Input::Get().Tap(Canvas::ToScreen({-500, 100}));  // on the ground
  world.Step(0.05);
  EXPECT_FALSE(show.IsPlaying());
  EXPECT_TRUE(IsShown("Zzz"));  // it sleeps on

  Tap("go_EnableButton");
  EXPECT_EQ(Text("txt_PrevLevel"), "1");
  std::vector<std::string> heard;
  Sound::begins = [&](std::string_view name, const SoundSettings&, PlayingSound) { heard.emplace_back(name); };
  Input::Get().Tap(Canvas::ToScreen({-500, 100}));
  world.Step(0.05);
  Sound::begins = {};
  EXPECT_THAT(heard, testing::Contains("OutGame_TADA"));
  EXPECT_EQ(Text("txt_PrevLevel"), "2");  // who can't wait learns it at once

  Tap("go_EnableButton");
  Owned().HeroCardCountDictionary[Knight] = 0;
  Tap("go_EnableButton");  // once too often
  EXPECT_EQ(Text("txt_PrevLevel"), "2");
}

TEST_F(Heroes, TheLastAwakeningTurnsSpareCardsIntoSpirits) {
  Grow(Knight, 5, 3, 0, 1000);
  UIPopup_HeroUpgrade_Awake::Open(Knight);
  world.Step(0.5);
  Tap("go_EnableButton");
  EXPECT_GT(Amount(CurrencyType::HeroSoulStone_Normal), 0);
  EXPECT_FALSE(IsShown("UIPopup_RewardReceived"));  // first the hero
  world.Step(2);
  EXPECT_TRUE(IsShown("UIPopup_RewardReceived"));
  UIPopup_RewardReceived::CloseIfOpen();

  // Who can't wait sees it all the same.
  Grow(Archer, 5, 3, 0, 1000);
  UIPopup_HeroUpgrade_Awake::Open(Archer);
  world.Step(0.5);
  Tap("go_EnableButton");
  for (int i = 0; i < 2; ++i) {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world.Frame(0.05);
  }
  EXPECT_FALSE(UIPopup_HeroUpgrade_Awake::GetActive());
  EXPECT_TRUE(IsShown("UIPopup_RewardReceived"));
}

TEST_F(Heroes, ANewcomerIntroducesHimself) {
  Owned().AddHeroCard(Rose, 1);
  int ends = 0;
  OpenPopup("UIPopup_NewHeroInfo_Legend", Rose, CurrencyType::HeroTicket_Gold, std::function<void()>([&] { ++ends; }));
  world.Step(0.1);
  EXPECT_FALSE(IsShown("UIPopup_NewHeroInfo_Legend/img_Character"));  // under the cloche
  const auto tapGround = [&] {
    Input::Get().Tap(Canvas::ToScreen({-500, -200}));
    world.Step(0.05);
  };
  tapGround();
  EXPECT_TRUE(IsShown("UIPopup_NewHeroInfo_Legend/img_Character"));
  EXPECT_TRUE(IsShown("UIPopup_NewHeroInfo_Legend/go_New"));
  EXPECT_EQ(ends, 0);
  tapGround();
  EXPECT_EQ(ends, 1);
}

TEST_F(Heroes, OneMakesRoomForAnother) {
  Grow(Rose, 3, 0);
  UIPopup_HeroInfo::Open(Rose);
  Tap("UIPopup_HeroInfo/go_Equip");
  world.Step(0.5);
  UIPopup_HeroChange& popup = *UIPopup_HeroChange::Instance();
  popup.CloseButton().SetEnabled(false);  // a lesson waits
  EXPECT_FALSE(popup.EnableBackButton());
  const UserHeroData::Deck second = Owned().GetDeck(2);
  popup.Owner().All<UIItem_Slot_Hero>()[2]->Owner().Get<Button>()->Click();
  world.Step(0.05);
  EXPECT_FALSE(UIPopup_HeroChange::GetActive());
  EXPECT_EQ(Owned().GetDeck(1, 3), Rose);
  EXPECT_EQ(Owned().GetDeck(2), second);
  EXPECT_FALSE(IsShown("UIPopup_HeroInfo/go_Equip"));
}

TEST_F(Heroes, ADeckIsNamedInLettersAndDigits) {
  struct Case {
    std::string typed, left, stored;
  };
  const std::string eight = "가나다라마바사아";
  const Case cases[] = {
      {"", "", "1"},
      {"Soup-1", "Soup1", "1"},               // is told first
      {"ABCDEFGHI", "ABCDEFGHI", "1"},        // too long
      {"Soup\xf0\x9f\x8d\xb2", "Soup", "1"},  // an emoji
      {"\xff\xc0\x80<b>", "b", "1"},
      {eight, "", eight},
      {"Team7", "", "Team7"},
  };
  for (const Case& c : cases) {
    OpenPopup("UIPopup_DeckNameChange");
    world.Step(0.5);
    TextField& field = *world.Root().Find<TextField>("txt_InputField");
    field.StartTyping();
    field.SetText(c.typed);
    Tap("go_Change");
    EXPECT_EQ(Owned().GetDeckName(1), c.stored) << c.typed;
    EXPECT_EQ(IsPopupOpen("UIPopup_DeckNameChange"), c.stored == "1") << c.typed;
    if (c.stored == "1") {
      EXPECT_EQ(field.Text(), c.left);
    }
    ClosePopup("UIPopup_GeneralNotify");
  }
  Open(MenuType::Collection);
  EXPECT_EQ(Text("txt_DeckName"), "Team7");
  EXPECT_EQ(Text("collectionDeckSelects/txt_SlotNos"), "Team7");
}

// Somebody taps and double-taps whatever he finds. Reports of any kind fail in the end, too.
TEST_F(Heroes, TappingAroundHarmsNothing) {
  Manager::SetLevel(30);
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList()) Owned().AddHero(hero, 30);
  UserRelicData& relics = Manager::UserRelicData;
  for (int i = 0; i < 300; ++i) relics.AddNewRelic(210001 + i % 12, Tier(i % 3), true, 1, 0);
  for (int i = 0; i < 4; ++i) Give(Function::GetHeroPice(Tier(i)), 9999);
  for (int i = 1; i <= 5; ++i) Give(Function::GetStoneType(AttributeType(i)), 9999);
  std::mt19937 chance(3);
  const auto isHere = [](MenuType page) {
    return UIOutGame_NavigatorController::Instance()->CurrentMenuType() == page;
  };
  for (int i = 0; i < 4000; ++i) {
    if (i % 100 == 0) {
      UIPopupManager::Instance()->AllPopupClose();
      OpenPopup("UIPopup_RelicInfo", relics.UserRelicInfoDictionary.Keys()[0], false);
    }
    if (!isHere(MenuType::Collection) && !isHere(MenuType::Talent)) {
      UIOutGame::Instance()->SetMenu(i % 3 ? MenuType::Collection : MenuType::Talent);
      world.Step(0.5);
    }
    std::vector<Button*> buttons = world.Root().All<Button>();
    std::erase_if(buttons, [](const Button* button) { return !button->Owner().IsShown(); });
    std::vector<Vec2> places;
    for (const Button* button : buttons) places.push_back(button->Owner().WorldPosition());
    std::erase_if(places, [](Vec2 place) { return place.y < -830 || place.y > 890; });  // they lead elsewhere
    const size_t first = chance() % places.size(), second = chance() % 2 ? first : chance() % places.size();
    for (const size_t tap : {first, second}) Input::Get().Tap(Canvas::ToScreen(places[tap]));  // within a frame
    world.Step(chance() % 4 ? 0.05 : 0.7);

    for (int deck = 1; deck <= 5; ++deck) {
      std::set<CharacterType> heroes;
      for (const auto& [slot, hero] : Owned().GetDeck(deck)) heroes.insert(hero);
      ASSERT_EQ(heroes.size(), 5u) << i;
      for (const auto& [slot, key] : relics.GetDeck(deck)) ASSERT_TRUE(key == -1 || relics.GetUserRelicInfo(key)) << i;
    }
  }
  EXPECT_LT(relics.UserRelicInfoDictionary.size(), 300u);  // it came far
  EXPECT_GT(Manager::GetTalentLv(TalentUpgradeType::HP), 0);
}

TEST_F(Heroes, AChestOpensWhenItsWayIsFull) {
  using enum TalentUpgradeType;
  Manager::SetLevel(20);
  Give(CurrencyType::Gold, 1'000'000'000);
  for (const auto& [talent, level] : {std::pair{Damage, 10}, {HP, 10}, {FoodPrice, 8}})
    Manager::AddTalentLv(talent, level);
  // One of the rewards is a hero, and looks like him.
  for (TableTalentRewardData& row : Table_Talent::Instance()->TalentRewardData)
    row.RewardDictionary[CurrencyType::Hero] = int(CharacterType::Pirate);
  Open(MenuType::Talent);
  EXPECT_EQ(Text("txt_Progress"), "28/30");
  EXPECT_THAT(Text("txt_Rewards"), testing::EndsWith("<sprite=figure/Pirate#portrait> 1"));
  const auto raise = [&] { Tap("Talents/Upgrade"); };  // the last one that can rise
  raise();
  raise();  // a double tap
  EXPECT_EQ(Manager::GetTalentLv(FoodPrice), 9);
  world.Step(0.2);
  const BigInteger gems = Amount(CurrencyType::Gem);
  raise();
  EXPECT_GT(Amount(CurrencyType::Gem), gems);  // at once
  EXPECT_FALSE(IsPopupOpen("UIPopup_RewardReceived"));
  Input::Get().Tap(world, "Menu/Main");  // nobody leaves now
  world.Step(1);
  EXPECT_TRUE(IsShown("txt_Progress"));
  EXPECT_TRUE(IsPopupOpen("UIPopup_RewardReceived"));
  ClosePopup("UIPopup_RewardReceived");
  world.Step(1);
  EXPECT_EQ(Text("txt_Progress"), "0/30");
  raise();
  EXPECT_EQ(Manager::GetTalentLv(FoodPrice), 11);

  // Left before the gauge is full, it doesn't hold the game up.
  Manager::AddTalentLv(Damage, 10);
  Manager::AddTalentLv(HP, 10);
  Manager::AddTalentLv(FoodPrice, 8);
  UIOutGame_MenuPage_Talent::Instance()->Raise(FoodPrice);
  UIOutGame::Instance()->SetMenu(MenuType::Main);
  world.Step(3);
  EXPECT_FALSE(IsPopupOpen("UIPopup_RewardReceived"));
  Open(MenuType::Collection);
}
}  // namespace
