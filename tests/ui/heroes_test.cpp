// The pages and popups that upgrade heroes and talents, in the whole running game.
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
#include "tables/relic.h"
#include "tables/skill.h"
#include "tables/talent.h"
#include "tests/ui/screen.h"
#include "ui/frame/popup_manager.h"
#include "ui/screens/heroes/collection.h"
#include "ui/screens/heroes/collection_lists.h"
#include "ui/screens/heroes/hero_change.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/heroes/hero_upgrade_popup.h"
#include "ui/screens/heroes/new_hero.h"
#include "ui/screens/heroes/talent_page.h"
#include "ui/screens/relics/relic_info.h"
#include "ui/screens/rewards/reward_received.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum CharacterType;
using Manager = UserDataManager;

namespace {
// Starts from the sample game, but replaces its heroes and relics and sets its talents to 0, so
// that each test states the heroes and levels it depends on.
struct HeroScreenTest : ScreenTest {
  HeroScreenTest() {
    delayAfterTap = 0.05;
    BuildSampleGame(world);
    HeroData() = {};
    HeroData().Initialize();
    Manager::UserRelicData = {};
    // AddTalentLv adds to the level, so adding the negative present level gives 0.
    for (int i = 0; i < 3; ++i) Manager::AddTalentLv(TalentUpgradeType(i), -Manager::GetTalentLv(TalentUpgradeType(i)));
    HeroData().HeroDeckDictionary[2] = {{1, Chef}, {2, Knight}, {3, IceMage}, {4, Thief}, {5, Archer}};
  }

  static UserHeroData& HeroData() { return Manager::UserHeroData; }
  // Writes the values directly instead of using the upgrade rules, so a test can create any state
  // without paying for it. AddHero must come first to make the hero owned. Arguments left out
  // become 0, which also removes cards from an earlier call.
  static void SetHero(CharacterType hero, int level, int awakening, int infusion = 0, int cardCount = 0) {
    HeroData().AddHero(hero, 1);
    HeroData().HeroCardLevelDictionary[hero] = level;
    HeroData().HeroCardAwakeDictionary[hero] = awakening;
    HeroData().HeroCardInfusionDictionary[hero] = infusion;
    HeroData().HeroCardCountDictionary[hero] = cardCount;
  }
  static BigInteger Amount(CurrencyType type) { return Manager::UserResourceData.GetRealCurrency(type); }
  static void AddAmount(CurrencyType type, int amount) { Manager::UserResourceData.AddCurrency(type, amount); }

  // Goes through the menu as the player does. The wait gives the new page time to settle before
  // the test touches it.
  void OpenPage(MenuType page) {
    Tap("Menu/" + Name(page));
    EXPECT_EQ(UIOutGame_NavigatorController::Instance()->CurrentMenuType(), page);
    world.PlayFor(0.5);
  }
};

TEST_F(HeroScreenTest, ATabSelectsItsDeck) {
  // Differs from the first deck in its heroes, and Rose has a high level, so the rating must
  // change when this deck is selected.
  HeroData().HeroDeckDictionary[3] = {{1, Knight}, {2, Chef}, {3, IceMage}, {4, Thief}, {5, Rose}};
  SetHero(Rose, 9, 1);
  OpenPage(MenuType::Collection);
  const std::string ratingBefore = Text("txt_PartyRating");
  std::vector<UIOutGame_Collection_DeckNo*> tabs = world.Root().GetAllInTree<UIOutGame_Collection_DeckNo>();
  ASSERT_EQ(tabs.size(), 5u);
  // The tabs are counted from 0 but the decks from 1, so this is deck 3.
  tabs[2]->Owner().Find<Button>("go_Deselected")->Click();
  world.PlayFor(0.05);
  EXPECT_EQ(HeroData().CurrentDeckNo, 3);
  EXPECT_TRUE(tabs[2]->Owner().Find("go_Selected")->IsActive());
  EXPECT_FALSE(tabs[0]->Owner().Find("go_Selected")->IsActive());
  EXPECT_NE(Text("txt_PartyRating"), ratingBefore);
  std::vector<CharacterType> shownHeroes;
  // The slots are searched only within the team, because the list of heroes on the same page uses
  // the same kind of slot. Their order must follow the slot numbers of the deck.
  for (const UIItem_Slot_Hero* slot : world.Root().Find("Page/Team")->GetAllInTree<UIItem_Slot_Hero>())
    shownHeroes.push_back(slot->CharacterType);
  EXPECT_THAT(shownHeroes, ElementsAre(Knight, Chef, IceMage, Thief, Rose));
}

TEST_F(HeroScreenTest, RelicSlotsUnlockWithThePlayersLevel) {
  // The player starts one level below the unlocking of slot 5, so a single level makes the
  // difference.
  const int lastUnlockLevel = Table_Relic::Instance()->GetUnlockRelicSlotLevel(5);
  Manager::SetLevel(lastUnlockLevel - 1);
  Manager::UserRelicData.AddNewRelic(210001, Tier::Normal, true, 1, 0);
  // The relic was just added, so its key is the last one. SwapDeck then puts it into slot 1 of
  // deck 1.
  const int key = Manager::UserRelicData.UserRelicInfoDictionary.Keys().back();
  Manager::UserRelicData.SwapDeck(1, 1, key);
  Manager::UserRelicData.RelicDeckDictionary[1][2] = 9999;  // a relic that the player no longer owns
  OpenPage(MenuType::Collection);
  const auto getSlotStates = [&] {  // L: locked, -: empty, R: contains a relic
    std::string text;
    for (const Object* slot : world.Root().Find("Page/Team/Relics")->Children())
      text += slot->Find("go_LockObjects")->IsActive() ? 'L' : slot->Find("go_UnlockObjects")->IsActive() ? '-' : 'R';
    return text;
  };
  // The slots in order: the relic, the unknown key 9999 shown as empty, two empty slots, and the
  // locked one.
  EXPECT_EQ(getSlotStates(), "R---L");
  EXPECT_EQ(world.Root().Find("Page/Team/Relics")->Children()[4]->Find<Label>("txt_UnlockLevels")->text,
            "Lv" + std::to_string(lastUnlockLevel));
  // The level rises while the page is open, so the slot has to unlock without the page being
  // opened again.
  Manager::SetLevel(lastUnlockLevel);
  world.PlayFor(0.05);
  EXPECT_EQ(getSlotStates(), "R----");

  // Relics still count as new while the page is shown, so the player can see their signs. Leaving
  // the page clears them.
  EXPECT_TRUE(Manager::UserRelicData.IsNewRelic());
  OpenPage(MenuType::Main);
  EXPECT_FALSE(Manager::UserRelicData.IsNewRelic());
}

TEST_F(HeroScreenTest, HeroesAreSortedByTier) {
  // A card of a hero that the player doesn't own yet makes him owned and new.
  for (const CharacterType hero : {Rose, Pirate}) HeroData().AddHeroCard(hero, 1);
  OpenPage(MenuType::Collection);
  auto& page = *UIOutGame_MenuPage_Collection::Instance()->PageController().GetPage<UIOutGame_Collection_Page_Hero>();
  const auto getFirstHeroes = [&](size_t count) {
    std::vector<CharacterType> heroes;
    for (const UIItem_Slot_Hero* slot : page.Owner().GetAllInTree<UIItem_Slot_Hero>())
      heroes.push_back(slot->CharacterType);
    // The minimum matters: without it, a short list would be filled up with default values, and
    // the failure message would show heroes that aren't on the page.
    heroes.resize(std::min(count, heroes.size()));
    return heroes;
  };
  // The owned heroes, the highest tier first.
  EXPECT_THAT(getFirstHeroes(4), ElementsAre(Rose, Pirate, Knight, Chef));

  // A tap removes the sign for new heroes and opens the hero's details. A new hero appears in the list while it is
  // shown.
  ASSERT_TRUE(page.GetSlot(Pirate));
  page.GetSlot(Pirate)->Owner().Get<Button>()->Click();
  // Only the tapped hero loses his sign; Rose was not looked at and stays new.
  EXPECT_THAT(HeroData().NewHeroCardList, ElementsAre(Rose));
  ASSERT_TRUE(UIPopup_HeroInfo::Instance());
  EXPECT_EQ(UIPopup_HeroInfo::Instance()->CharacterType, Pirate);
  HeroData().AddHeroCard(Lucifer, 1);
  world.PlayFor(0.05);
  // Lucifer has to appear before the heroes of the lower tiers, but his order relative to Rose is
  // left open.
  EXPECT_THAT(getFirstHeroes(3), testing::UnorderedElementsAre(Rose, Lucifer, Pirate));
}

TEST_F(HeroScreenTest, TheTabHasABadgeWhileAnUpgradeCanBePaid) {
  OpenPage(MenuType::Collection);
  const UIPageController& pages = UIOutGame_MenuPage_Collection::Instance()->PageController();
  const Object& badge = *pages.GetPage<UIOutGame_Collection_Page_Hero>()->tab->Find("go_Noties");
  // With plenty of stones of each type in this range and no new heroes, gold alone decides about
  // the badge. The sequence 0, 1000000, 0 checks that it appears and also disappears again.
  for (int i = int(CurrencyType::HeroStone_Normal); i <= int(CurrencyType::HeroStone_Electric); ++i)
    AddAmount(CurrencyType(i), 1000);
  HeroData().ClearNewHero();
  for (const int gold : {0, 1000000, 0}) {
    Manager::UserResourceData.ResetCurrency(CurrencyType::Gold);
    AddAmount(CurrencyType::Gold, gold);
    UserResourceManager::RefreshResource(CurrencyType::Gold);
    EXPECT_EQ(badge.IsActive(), gold > 0);
  }
}

TEST_F(HeroScreenTest, TheTalentBadgeDisappearsWhenNoLevelCanBePaid) {
  Manager::SetLevel(20);
  using enum TalentUpgradeType;
  // The upgrade below brings FoodPrice from 1 to 2 and uses up all the gold. The badge in the menu
  // must then follow without the page being opened again.
  for (const auto& [talent, level] : {std::pair{Damage, 2}, {HP, 2}, {FoodPrice, 1}})
    Manager::AddTalentLv(talent, level);
  Manager::UserResourceData.ResetCurrency(CurrencyType::Gold);  // exactly the price of this level
  Manager::UserResourceData.AddCurrency(CurrencyType::Gold, Table_Talent::Instance()->GetTalentData(1)->Currency * 2);
  OpenPage(MenuType::Talent);
  EXPECT_TRUE(IsShown("Menu/Talent/go_Noti"));
  Tap("Talents/Upgrade");  // the last of the three talents
  EXPECT_EQ(Manager::GetTalentLv(FoodPrice), 2);
  EXPECT_FALSE(IsShown("Menu/Talent/go_Noti"));
}

TEST_F(HeroScreenTest, HeroInfoShowsThePossibleUpgrades) {
  // The highest level that awakening alone allows. Beyond it the hero needs an infusion.
  const int cap = HeroLevels{Knight, 1, 4, 0}.GetMaxLevel();
  struct Case {
    int level, awakening, infusion;
    std::string shownButtons, shownCosts;
  };
  const std::string cardCosts = "Awake/go_Card", levelCosts = "Upgrade/go_Stone Upgrade/go_Currency";
  // Below the limit of his awakening, the hero can be levelled and awakened; at the limit, only
  // awakening helps. Awakening 4 is the last, so at `cap` the button for the infusion takes over,
  // and infusion 1 raises the limit and brings levelling back. Level 0 shows no button at all.
  const Case cases[] = {
      {1, 0, 0, "Awake Upgrade", cardCosts + " " + levelCosts},
      {HeroLevels{Knight, 1, 1, 0}.GetMaxLevel(), 1, 0, "Awake", cardCosts},
      {cap - 1, 4, 0, "Upgrade", levelCosts},
      {cap, 4, 0, "Infusion", "Infusion/go_Stone"},
      {cap, 4, 1, "Upgrade", levelCosts},
      {0, 0, 0, "", ""},
  };
  // Joins the names of the visible widgets with spaces in the order given, so the expected texts
  // must list them in the same order.
  const auto getVisibleWidgets = [&](std::initializer_list<const char*> names) {
    std::string list;
    for (const std::string name : names)
      if (IsShown("UIPopup_HeroInfo/go_" + name)) list += (list.empty() ? "" : " ") + name;
    return list;
  };
  for (const Case& testCase : cases) {
    SetHero(Knight, testCase.level, testCase.awakening, testCase.infusion);
    UIPopup_HeroInfo::Open(Knight, true);
    EXPECT_EQ(getVisibleWidgets({"Equip", "Awake", "Upgrade", "Infusion", "MaxLevel"}), testCase.shownButtons)
        << testCase.level;
    EXPECT_EQ(getVisibleWidgets({"Awake/go_Card", "Upgrade/go_Stone", "Upgrade/go_Currency", "Infusion/go_Stone"}),
              testCase.shownCosts)
        << testCase.level;
  }

  // The arrows switch to the previous and next hero of the deck, and from its end to its start.
  SetHero(Knight, 1, 0);
  const UserHeroData::Deck& deck = HeroData().GetDeck();
  // Starts in slot 1, so the arrow to the left must wrap around to slot 5, and the arrow to the
  // right must come back.
  UIPopup_HeroInfo::Open(*deck.Find(1), true);
  Tap("go_Button_Prev");
  EXPECT_EQ(UIPopup_HeroInfo::Instance()->CharacterType, *deck.Find(5));
  Tap("go_Button_Next");
  EXPECT_EQ(UIPopup_HeroInfo::Instance()->CharacterType, *deck.Find(1));
  Tap("UIPopup_HeroInfo/go_Awake");
  EXPECT_TRUE(UIPopup_HeroUpgrade_Awake::GetActive());
}

TEST_F(HeroScreenTest, WidgetsDontMoveBetweenTwoTaps) {
  // The arrows have the same position for each hero, although the text of a legend is longer.
  SetHero(Rose, 1, 0);
  SetHero(Knight, 1, 0);
  // A set keeps different values only, so one remaining element means that the height is exactly
  // the same for both heroes.
  std::set<float> arrowHeights;
  for (const CharacterType hero : {Knight, Rose}) {
    UIPopup_HeroInfo::Open(hero, true);
    world.PlayFor(0.5);
    arrowHeights.insert(Box::Find(*world.Root().Find("UIPopup_HeroInfo/go_Button_Next"))->CanvasArea().min.y);
  }
  EXPECT_EQ(arrowHeights.size(), 1);

  // A price can be tapped while the player's money changes.
  const Box& price = *Box::Find(*world.Root().Find("UIPopup_HeroInfo/go_Upgrade/go_Currency"));
  // Computed once, before the press, because a finger also stays where it is when the popup
  // changes beneath it.
  const Vec2 tapPosition = price.ToScreen(price.Area().Center());
  Input::Get().Post(PointerEvent{PointerPhase::Down, tapPosition});
  world.PlayFor(0.1);
  // Getting gold refreshes the popup between press and release. If the refresh replaced or moved
  // the price, the release would miss it and the tap would be lost.
  AddAmount(CurrencyType::Gold, 1);
  world.PlayFor(0.1);
  Input::Get().Post(PointerEvent{PointerPhase::Up, tapPosition});
  world.PlayFor(0.1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_CurrencyBubbleDesc"));
}

// The button for the next level has two prices.
TEST_F(HeroScreenTest, TheUpgradeButtonIsHighlightedIfBothPricesCanBePaid) {
  SetHero(Knight, 5, 0);
  UIPopup_HeroInfo::Open(Knight);
  // Sets both currencies to the given amounts, where 0 leaves them just reset, and returns the
  // picture of the button after a moment. The last check repeats the first one to show that the
  // highlight also returns.
  const auto getButtonPicture = [&](int stones, int gold) {
    for (const auto& [type, amount] : {std::pair(CurrencyType::HeroStone_Normal, stones), {CurrencyType::Gold, gold}}) {
      Manager::UserResourceData.ResetCurrency(type);
      if (amount > 0) AddAmount(type, amount);
    }
    world.PlayFor(0.1);
    return world.Root().Find("UIPopup_HeroInfo/go_Upgrade")->Get<Image>()->picture;
  };
  EXPECT_EQ(getButtonPicture(1000, 1'000'000), "ui/button-main");
  EXPECT_EQ(getButtonPicture(0, 1'000'000), "ui/button");
  EXPECT_EQ(getButtonPicture(1000, 0), "ui/button");
  EXPECT_EQ(getButtonPicture(1000, 1'000'000), "ui/button-main");
}

TEST_F(HeroScreenTest, AHeroWithoutSkillsOrPicturesIsShown) {
  auto& table = *Table_Skill::Instance();
  table.SkillData.clear();
  // Initialize must follow, so that what the table derives from its rows matches the emptied list.
  table.Initialize();
  UIPopup_HeroInfo::Open(Rose);
  world.PlayFor(0.5);
  EXPECT_EQ(Text("txt_SkillName"), "");
  EXPECT_FALSE(IsShown("go_ActiveSkill"));
  EXPECT_FALSE(IsShown("UIPopup_HeroInfo/go_Bottom"));  // because the player doesn't own the hero
  // No hero has this number, so the popup has to cope with missing table rows too.
  UIPopup_HeroInfo::Open(CharacterType(777));
  world.PlayFor(0.5);
  EXPECT_FALSE(IsShown("UIPopup_HeroInfo/go_Bottom"));
  reports.clear();  // the errors about missing pictures are expected
}

TEST_F(HeroScreenTest, ADoubleTapBuysOneLevel) {
  SetHero(Knight, 5, 0);
  AddAmount(CurrencyType::HeroStone_Normal, 1000);
  AddAmount(CurrencyType::Gold, 1'000'000);
  UIPopup_HeroInfo::Open(Knight);
  Tap("UIPopup_HeroInfo/go_Upgrade");
  world.PlayFor(0.5);
  const auto getPower = [&](const char* label) { return std::stoi(Text(std::string("power/") + label)); };
  // The gain must agree with the two numbers beside it, as the player can check the sum.
  EXPECT_EQ(getPower("txt_Gain"), getPower("txt_Next") - getPower("txt_Now"));
  const auto tapUpgrade = [&] { Tap("go_EnableButton"); };
  // The price lies within reach of the upgrade button, so a tap on it must explain the currency
  // and not buy a level.
  Tap("money/Touch");  // opens a bubble that explains the currency
  EXPECT_TRUE(IsPopupOpen("UIPopup_CurrencyBubbleDesc"));
  EXPECT_EQ(HeroData().GetHeroCardLevel(Knight), 5);
  ClosePopup("UIPopup_CurrencyBubbleDesc");
  const BigInteger gold = Amount(CurrencyType::Gold);
  // The second tap comes 0.05 seconds after the first and must be ignored: the level goes from 5
  // to 6 and one price is paid. After another 0.2 seconds a tap counts as a new decision and leads
  // to level 7.
  tapUpgrade();
  tapUpgrade();
  EXPECT_EQ(HeroData().GetHeroCardLevel(Knight), 6);
  // The price of an upgrade stands in the row of the level that the hero leaves, here 5.
  const CharacterUpgradeData& price = *Table_Character::Instance()->GetCharacterUpgradeData(Tier::Normal, 5);
  EXPECT_EQ(Amount(CurrencyType::Gold), gold - price.Currency_Money);
  world.PlayFor(0.2);
  tapUpgrade();  // the animation of the last upgrade is still playing
  EXPECT_EQ(HeroData().GetHeroCardLevel(Knight), 7);
  // Closing early must not lose the upgrade: the popup beneath it has to show level 7.
  UIPopup_HeroUpgrade_Level::Instance()->Close();  // during the animation
  world.PlayFor(1);
  EXPECT_THAT(Text("UIPopup_HeroInfo/txt_Level"),
              testing::EndsWith(" 7/" + std::to_string(HeroLevels::GetPlayerHeroLevels(Knight).GetMaxLevel())));

  // Upgrades to the highest level. If the player can't pay for it, the missing price shakes.
  SetHero(Knight, HeroLevels::GetPlayerHeroLevels(Knight).GetMaxLevel() - 1, 0);
  UIPopup_HeroUpgrade_Level::Open(Knight);
  world.PlayFor(0.5);
  const BigInteger ownedGold = Amount(CurrencyType::Gold);
  const Button& button = *UIPopup_HeroUpgrade_Level::Instance()->UpgradeButton().Get<Button>();
  EXPECT_EQ(button.pressedPicture, "ui/button-main-pressed");
  // Only the gold is taken away. The stones still suffice, so the button loses its highlight but
  // just the gold may shake.
  UserDataManager::UserResourceData.RemoveCurrency(CurrencyType::Gold, ownedGold);
  world.PlayFor(0.1);
  EXPECT_EQ(button.pressedPicture, "ui/button-pressed");
  tapUpgrade();
  // A cost that has not shaken yet may have no player for the animation, which counts as not
  // shaking.
  const auto isShaking = [&](const char* cost) {
    const ClipPlayer* player = world.Root().Find(cost)->Get<ClipPlayer>();
    return player && player->IsPlaying();
  };
  EXPECT_TRUE(isShaking("money"));
  EXPECT_FALSE(isShaking("materialCost"));
  UserDataManager::UserResourceData.AddCurrency(CurrencyType::Gold, ownedGold);
  world.PlayFor(0.2);
  tapUpgrade();
  // At the highest level there is nothing left to buy, so the button and the preview of the next
  // value both disappear.
  EXPECT_FALSE(IsShown("go_EnableButton"));
  EXPECT_FALSE(IsShown("power/go_Next"));

  ClosePopup("UIPopup_HeroUpgrade_Level");
  SetHero(Archer, 5, 0, 0, 0);
  UIPopup_HeroUpgrade_Awake::Open(Archer);
  world.PlayFor(0.5);
  tapUpgrade();
  EXPECT_TRUE(isShaking("materialCost"));  // the price is in cards of the hero
}

TEST_F(HeroScreenTest, ATapSkipsTheAnimation) {
  // 100 cards are enough for the awakenings of this test, which starts at 0.
  SetHero(Knight, 5, 0, 0, 100);
  UIPopup_HeroUpgrade_Awake::Open(Knight);
  world.PlayFor(0.5);
  Tap("go_EnableButton");
  // The save already has the new value while the popup still shows the old one. The animation only
  // reveals a result that is stored.
  EXPECT_EQ(HeroData().GetHeroCardAwakeLevel(Knight), 1);
  const ClipPlayer& animation = *UIPopup_HeroUpgrade_Awake::Instance()->Owner().Get<ClipPlayer>();
  EXPECT_TRUE(animation.IsPlaying());
  EXPECT_EQ(Text("txt_PrevLevel"), "0");  // the new value appears only together with the effect of light
  EXPECT_TRUE(IsShown("Zzz"));
  world.PlayFor(0.45);
  EXPECT_EQ(Text("txt_PrevLevel"), "1");
  EXPECT_TRUE(IsShown("abilities/go_New"));  // the new ability
  EXPECT_FALSE(IsShown("Zzz"));
  // During the animation a tap beside the popup skips to the end instead of closing the popup.
  Input::Get().Tap(Canvas::ToScreen({-500, 100}));  // beside the popup
  world.PlayFor(0.05);
  EXPECT_FALSE(animation.IsPlaying());
  EXPECT_TRUE(IsShown("Zzz"));  // the hero sleeps, because he can be awakened again

  Tap("go_EnableButton");
  EXPECT_EQ(Text("txt_PrevLevel"), "1");
  std::vector<std::string> startedSounds;
  // The hook is shared by the whole program and refers to a local variable, so it must be removed
  // again before the test ends.
  Sound::onSoundStarted = [&](std::string_view name, const SoundSettings&, PlayingSound) {
    startedSounds.emplace_back(name);
  };
  Input::Get().Tap(Canvas::ToScreen({-500, 100}));
  world.PlayFor(0.05);
  Sound::onSoundStarted = {};
  // Skipping jumps over the rest of the animation, but the sound that belongs to the result must
  // still be played.
  EXPECT_THAT(startedSounds, testing::Contains("OutGame_TADA"));
  EXPECT_EQ(Text("txt_PrevLevel"), "2");  // skipping shows the new value at once

  Tap("go_EnableButton");
  HeroData().HeroCardCountDictionary[Knight] = 0;
  Tap("go_EnableButton");  // the player has no cards left
  EXPECT_EQ(Text("txt_PrevLevel"), "2");
}

TEST_F(HeroScreenTest, TheLastAwakeningTurnsSpareCardsIntoSoulStones) {
  // From awakening 3 to 4, which is the last one. The cards left over from the 1000 have no
  // further use and become stones.
  SetHero(Knight, 5, 3, 0, 1000);
  UIPopup_HeroUpgrade_Awake::Open(Knight);
  world.PlayFor(0.5);
  Tap("go_EnableButton");
  // Stored at the tap, long before the popup tells the player, so ending the game during the
  // animation loses nothing.
  EXPECT_GT(Amount(CurrencyType::HeroSoulStone_Normal), 0);
  EXPECT_FALSE(IsShown("UIPopup_RewardReceived"));  // the reward popup waits for the hero's animation
  world.PlayFor(2);
  EXPECT_TRUE(IsShown("UIPopup_RewardReceived"));
  UIPopup_RewardReceived::CloseIfOpen();

  // The reward popup also appears if the player closes the upgrade popup early.
  SetHero(Archer, 5, 3, 0, 1000);
  UIPopup_HeroUpgrade_Awake::Open(Archer);
  world.PlayFor(0.5);
  Tap("go_EnableButton");
  // The key is pressed in two successive frames, as the first press may be needed for the running
  // animation. After both, the upgrade popup must be gone and the reward must be shown.
  for (int i = 0; i < 2; ++i) {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world.PlayFrame(0.05);
  }
  EXPECT_FALSE(UIPopup_HeroUpgrade_Awake::GetActive());
  EXPECT_TRUE(IsShown("UIPopup_RewardReceived"));
}

TEST_F(HeroScreenTest, ANewHeroPopupRevealsTheHeroThenCloses) {
  HeroData().AddHeroCard(Rose, 1);
  int closedCount = 0;
  // The callback lets the caller continue after the popup, so it must run once, and not before the
  // popup closes.
  NewHeroPopup::OpenFor(Rose, CurrencyType::HeroTicket_Gold, [&] { ++closedCount; });
  world.PlayFor(0.1);
  EXPECT_FALSE(IsShown("UIPopup_NewHeroInfo_Legend/img_Character"));  // still hidden by the animation
  const auto tapBackground = [&] {
    Input::Get().Tap(Canvas::ToScreen({-500, -200}));
    world.PlayFor(0.05);
  };
  // The first tap ends the animation and reveals the hero. The second comes 0.35 seconds later and
  // is ignored, so an impatient player doesn't miss him. The third comes about 0.6 seconds after
  // the first and closes the popup.
  tapBackground();
  EXPECT_TRUE(IsShown("UIPopup_NewHeroInfo_Legend/img_Character"));
  EXPECT_TRUE(IsShown("UIPopup_NewHeroInfo_Legend/go_New"));
  world.PlayFor(0.3);
  tapBackground();  // a slow double tap
  EXPECT_EQ(closedCount, 0);
  world.PlayFor(0.2);
  tapBackground();
  EXPECT_EQ(closedCount, 1);
}

TEST_F(HeroScreenTest, AHeroReplacesAnotherInTheCurrentDeck) {
  SetHero(Rose, 3, 0);
  UIPopup_HeroInfo::Open(Rose);
  Tap("UIPopup_HeroInfo/go_Equip");
  world.PlayFor(0.5);
  UIPopup_HeroChange& popup = *UIPopup_HeroChange::Instance();
  // Without the close button the back key must not work either, or the player could leave the
  // tutorial. Choosing a hero still closes the popup.
  popup.CloseButton().SetEnabled(false);  // as a tutorial does it
  EXPECT_FALSE(popup.EnableBackButton());
  // A copy and not a reference, so that it keeps the old state for the comparison.
  const UserHeroData::Deck secondDeck = HeroData().GetDeck(2);
  // Index 2 is slot 3, which now must contain Rose. Since she is in the deck, the button to equip
  // her disappears as well.
  popup.Owner().GetAllInTree<UIItem_Slot_Hero>()[2]->Owner().Get<Button>()->Click();
  world.PlayFor(0.05);
  EXPECT_FALSE(UIPopup_HeroChange::GetActive());
  EXPECT_EQ(HeroData().GetDeck(1, 3), Rose);
  EXPECT_EQ(HeroData().GetDeck(2), secondDeck);
  EXPECT_FALSE(IsShown("UIPopup_HeroInfo/go_Equip"));
}

TEST_F(HeroScreenTest, DeckNamesContainOnlyLettersAndDigits) {
  struct Case {
    std::string typedText, remainingText, storedName;
  };
  const std::string eightLetters = "가나다라마바사아";
  // The order matters: the stored name lasts from case to case, so the rejected texts, which
  // expect the initial name "1", must come before the accepted ones. Nine letters are too many and
  // eight are allowed. Letters are counted, not bytes: the eight Korean ones take 24 bytes in
  // UTF-8.
  const Case cases[] = {
      {"", "", "1"},
      {"Soup-1", "Soup1", "1"},         // the invalid character is removed with a message, and the popup stays open
      {"ABCDEFGHI", "ABCDEFGHI", "1"},  // too long
      {"Soup\xf0\x9f\x8d\xb2", "Soup", "1"},  // an emoji
      {"\xff\xc0\x80<b>", "b", "1"},
      {eightLetters, "", eightLetters},
      {"Team7", "", "Team7"},
  };
  for (const Case& testCase : cases) {
    OpenPopup("UIPopup_DeckNameChange");
    world.PlayFor(0.5);
    TextField& field = *world.Root().Find<TextField>("txt_InputField");
    field.StartTyping();
    field.SetText(testCase.typedText);
    Tap("go_Change");
    EXPECT_EQ(HeroData().GetDeckName(1), testCase.storedName) << testCase.typedText;
    // The popup closes only if the name was accepted. After a rejection it stays open with the
    // cleaned text, so the player can correct it.
    EXPECT_EQ(IsPopupOpen("UIPopup_DeckNameChange"), testCase.storedName == "1") << testCase.typedText;
    if (testCase.storedName == "1") {
      EXPECT_EQ(field.Text(), testCase.remainingText);
    }
    // Removes the message about a rejected name, which would otherwise cover the popup in the next
    // case.
    ClosePopup("UIPopup_GeneralNotify");
  }
  OpenPage(MenuType::Collection);
  EXPECT_EQ(Text("txt_DeckName"), "Team7");
  EXPECT_EQ(Text("collectionDeckSelects/txt_SlotNos"), "Team7");
}

// Taps and double-taps random buttons. The test also fails if the game reports an error.
TEST_F(HeroScreenTest, RandomTapsDontDamageTheSave) {
  Manager::SetLevel(30);
  for (const CharacterType hero : Table_Character::Instance()->GetCharacterTypeList()) HeroData().AddHero(hero, 30);
  UserRelicData& relics = Manager::UserRelicData;
  // The 12 IDs repeat 25 times each. Because 12 is divisible by 3, an ID always gets the same
  // tier, so there are many equal relics to use up in upgrades.
  for (int i = 0; i < 300; ++i) relics.AddNewRelic(210001 + i % 12, Tier(i % 3), true, 1, 0);
  for (int i = 0; i < 4; ++i) AddAmount(Function::GetHeroPice(Tier(i)), 9999);
  for (int i = 1; i <= 5; ++i) AddAmount(Function::GetStoneType(AttributeType(i)), 9999);
  // The fixed seed makes each run choose the same numbers, so a failure can be repeated, and the
  // round in its message leads to the taps before it.
  std::mt19937 random(3);
  MenuType page = MenuType::Talent;
  for (int i = 0; i < 4000; ++i) {
    // Every 100 rounds the popups are closed and the page changes, beginning with the collection.
    // This keeps the taps from staying in one popup for the whole test.
    if (i % 100 == 0) {
      UIPopupManager::Instance()->AllPopupClose();
      page = page == MenuType::Collection ? MenuType::Talent : MenuType::Collection;
      if (page == MenuType::Collection) UIPopup_RelicInfo::Open(relics.UserRelicInfoDictionary.Keys()[0], false);
    }
    // A tap can also lead to another page. The test returns at once, so that the rounds are spent
    // on the two pages it is about.
    if (UIOutGame_NavigatorController::Instance()->CurrentMenuType() != page) {
      UIOutGame::Instance()->SetMenu(page);
      world.PlayFor(0.5);
    }
    std::vector<Button*> buttons = world.Root().GetAllInTree<Button>();
    std::erase_if(buttons, [](const Button* button) { return !button->Owner().IsShown(); });
    std::vector<Vec2> positions;
    for (const Button* button : buttons) positions.push_back(button->Owner().WorldPosition());
    // Excludes the buttons at the top and the bottom, which open other pages.
    std::erase_if(positions, [](Vec2 position) { return position.y < -830 || position.y > 890; });
    // At least one button must remain after the filters, because the size is used as a divisor. In
    // half of the rounds the second tap hits the same button, in the others a random one, which
    // may be a different one.
    const size_t firstTap = random() % positions.size(),
                 secondTap = random() % 2 ? firstTap : random() % positions.size();
    // Both taps happen in the same frame.
    for (const size_t tap : {firstTap, secondTap}) Input::Get().Tap(Canvas::ToScreen(positions[tap]));
    // Three of four rounds go on after 0.05 seconds, so the next taps meet running animations. The
    // others wait long enough for many popups to settle.
    world.PlayFor(random() % 4 ? 0.05 : 0.7);

    // The rules that each save must keep: a deck has five different heroes, and a relic slot is
    // either empty, stored as -1, or refers to a relic that the player still owns. Checking after
    // each round finds the tap that broke them.
    for (int deck = 1; deck <= 5; ++deck) {
      std::set<CharacterType> heroes;
      for (const auto& [slot, hero] : HeroData().GetDeck(deck)) heroes.insert(hero);
      ASSERT_EQ(heroes.size(), 5u) << i;
      for (const auto& [slot, key] : relics.GetDeck(deck)) ASSERT_TRUE(key == -1 || relics.GetUserRelicInfo(key)) << i;
    }
  }
  // The taps have used up relics, so they reached the upgrade popups.
  EXPECT_LT(relics.UserRelicInfoDictionary.size(), 300u);
  EXPECT_GT(Manager::GetTalentLv(TalentUpgradeType::HP), 0);
}

TEST_F(HeroScreenTest, AChestOpensWhenItsGaugeIsFull) {
  using enum TalentUpgradeType;
  Manager::SetLevel(20);
  AddAmount(CurrencyType::Gold, 1'000'000'000);
  // The gauge counts the levels of all three talents together: 10 + 10 + 8 = 28, so the second
  // upgrade from here fills it.
  for (const auto& [talent, level] : {std::pair{Damage, 10}, {HP, 10}, {FoodPrice, 8}})
    Manager::AddTalentLv(talent, level);
  // One of the rewards is a hero, and is shown with his picture.
  for (TableTalentRewardData& row : Table_Talent::Instance()->TalentRewardData)
    row.RewardDictionary[CurrencyType::Hero] = int(CharacterType::Pirate);
  OpenPage(MenuType::Talent);
  EXPECT_EQ(Text("txt_Progress"), "28/30");
  EXPECT_THAT(Text("txt_Rewards"), testing::EndsWith("<sprite=figure/Pirate#portrait> 1"));
  const auto upgradeTalent = [&] { Tap("Talents/Upgrade"); };  // the last of the three talents
  upgradeTalent();
  upgradeTalent();  // a double tap
  EXPECT_EQ(Manager::GetTalentLv(FoodPrice), 9);
  world.PlayFor(0.2);
  const BigInteger gems = Amount(CurrencyType::Gem);
  // The 30th level opens the chest. The gems are compared right after the tap, since leaving
  // during the animation must not cost the player the reward.
  upgradeTalent();
  EXPECT_GT(Amount(CurrencyType::Gem), gems);  // granted before the animation ends
  EXPECT_FALSE(IsPopupOpen("UIPopup_RewardReceived"));
  Input::Get().Tap(world, "Menu/Main");  // the menu is locked while the chest opens
  world.PlayFor(1);
  EXPECT_TRUE(IsShown("txt_Progress"));
  EXPECT_TRUE(IsPopupOpen("UIPopup_RewardReceived"));
  ClosePopup("UIPopup_RewardReceived");
  world.PlayFor(1);
  // The gauge starts again only after the reward was shown, and now counts towards level 60.
  EXPECT_EQ(Text("txt_Progress"), "0/30");
  upgradeTalent();
  EXPECT_EQ(Manager::GetTalentLv(FoodPrice), 11);

  // Leaving the page ends the animation and doesn't open a popup elsewhere.
  Manager::AddTalentLv(Damage, 10);
  Manager::AddTalentLv(HP, 10);
  Manager::AddTalentLv(FoodPrice, 8);
  // Upgrades and leaves without a frame in between, so the animation is cut off at its very start.
  // The wait of 3 seconds is longer than the whole opening took before, so a popup that was still
  // pending would have appeared.
  UIOutGame_MenuPage_Talent::Instance()->Upgrade(FoodPrice);
  UIOutGame::Instance()->SetMenu(MenuType::Main);
  world.PlayFor(3);
  EXPECT_FALSE(IsPopupOpen("UIPopup_RewardReceived"));
  // The menu must be usable again, although the animation that locked it was ended early.
  OpenPage(MenuType::Collection);
}
}  // namespace
