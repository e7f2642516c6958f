// Tests the page, the popups and the leaderboards of the dungeons in the whole running game. Battles are only started,
// not played.
#include "engine/view/widgets/list.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "net/local_leaderboards.h"
#include "net/norvane_service.h"
#include "net/rank_data_manager.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/dungeon_rewards.h"
#include "playerdata/saving/player_signals.h"
#include "players/player.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tests/ui/screen.h"
#include "ui/frame/dialogs.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/dungeons/infinity_tower.h"
#include "ui/screens/dungeons/leaderboards.h"
#include "ui/screens/dungeons/rift_rank_result.h"
#include "ui/screens/dungeons/spicy_rift.h"
#include "ui/screens/rewards/reward_received.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Player = UserDataManager;
using enum StageType;
using enum CurrencyType;

namespace {
// Runs the sample game with a clock and a battle change that the tests control. A test prepares
// the player's data, taps widgets by name, lets time pass with PlayFor, and then checks texts,
// currencies and the recorded battles. Since a battle is only recorded, FinishBattle has to follow
// it before the test checks what was paid.
struct Dungeons : ScreenTest {
  Dungeons() {
    BuildSampleGame(world);
    AdsManager::Instance()->builtInAdvertSeconds = 1;
    // The date is startTime plus the real time that the world has played. PlayFor therefore moves
    // it by seconds, and a test skips a whole week by adding to startTime.
    TimeManager::Instance()->clock.getUtc = [this] { return startTime + world.time.real; };
    TimeManager::Instance()->clock.getZoneOffset = [] { return 0.0; };
    // Records the battle instead of changing the scene. IsLoading stays true, as during a real
    // change, until FinishBattle resets it.
    SceneChanger::Get().ChangeToBattle = [this](const BattleSetup& setup) {
      battles.push_back(setup);
      Session::Current().IsLoading = true;
    };
    UpdateRiftWeek();
  }
  ~Dungeons() override {
    // The function set in the constructor captures this fixture, so it is replaced before the list
    // of battles is destroyed.
    SceneChanger::Get().ChangeToBattle = [](const BattleSetup&) {};
  }

  // Requests the state of the week and waits briefly for the answer. Tests call it after
  // AddUnsentPoint, before they let the week end, so that the new points count for that week.
  void UpdateRiftWeek() {
    Ranks().RequestRiftGetWeekState(0);
    world.PlayFor(0.1);
  }
  void FinishBattle() {  // also tells the game that the battle was loaded, so that it is paid
    // The callback is taken out before it runs, so a second call of FinishBattle can't pay for the
    // same battle again. It is empty if no battle has started, for example after an abandoned
    // advert.
    if (const std::function<void()> onBattleLoaded = std::exchange(SceneChanger::Get().onBattleLoaded, nullptr))
      onBattleLoaded();
    Session::Current().IsLoading = false;
  }
  void Open(MenuType page) { UIOutGame::Instance()->SetMenu(page), world.PlayFor(0.5); }
  static RankDataManager& Ranks() { return *RankDataManager::Instance(); }
  static const GameConfigManager& Config() { return *GameConfigManager::Instance(); }
  // How many tickets and adverts the player has for each dungeon at the beginning of a day.
  static int GetDailyTickets() { return Config().DungeonTicketRefillMaxCount; }
  static int GetDailyAdverts() { return Config().DungeonAdsRefillMaxCount; }
  static int Amount(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type).ToInt(); }
  static void Give(CurrencyType type, int amount) { Player::UserResourceData.AddCurrency(type, amount); }
  // Callers rely on a balance of zero afterwards, so this breaks if the sample player ever owns
  // more than 1000 of a currency.
  static void UseUp(CurrencyType type) { Player::UserResourceData.RemoveCurrency(type, 1000); }
  // Needs an open rift popup. The list begins with the highest stone: if the player has stones 2
  // and 3, row 0 is stone 3.
  void SelectHighestStone() {
    UIPopup_SpicyRift::Instance()->Owner().Find<List>("Stones")->FindRow(0)->Get<Button>()->Click();
    world.PlayFor(0.1);
  }

  // The 3000 seconds make it 00:50 UTC. The tests wait for little more than a minute at a time, so
  // a new day doesn't refill tickets and adverts in the middle of a test.
  double startTime = 1767571200 + 3000;  // Monday, 5 January 2026
  std::vector<BattleSetup> battles;
};

TEST_F(Dungeons, OpenDungeonsAreFirstAndOpenTheirHighestLevel) {
  Player::SetDungeonLv(Dungeon_Gold, 21);  // all levels are cleared, but only chapters 1 and 2
  Player::SetDungeonLv(Dungeon_Ingredient, 3);
  // Levels 1 to 8 need stage 2-2, and the higher ones need stage 3-2, which the player hasn't
  // reached. The page and the popup must therefore offer level 8 although level 21 is saved, and
  // level 9 must show the lock text with 3 and 2.
  for (TableDungeonData& row : Table_Dungeon::Instance()->DungeonData_Gold)
    row.UnlockChapterNo = row.Level <= 8 ? 2 : 3, row.UnlockStageNo = 2;
  Open(MenuType::Dungeon);
  const auto getArea = [&](std::string_view widget) { return Box::Find(*world.Root().Find(widget))->CanvasArea(); };
  EXPECT_FALSE(getArea("Vault/go_Button").Overlaps(getArea("Vault/Price")))
      << "there are too many dungeons for this page: see the comment at the top of UIOutGame_MenuPage_Dungeon.json";
  EXPECT_EQ(Text("Vault/txt_Step"), FormatText(Translate("Desc_DungeonLevel"), 8));
  EXPECT_TRUE(IsShown("Vault/go_Noti"));
  const Object& rift = *world.Root().Find("Rift/go_Button");
  EXPECT_EQ(rift.Get<Image>()->picture, "ui/button");  // the player has tickets, but no stone
  EXPECT_FALSE(rift.Find("go_Noti")->IsShown());
  // No time passes before the next checks, so the open page has to react to the change of the
  // currency itself.
  Give(RiftStone, 1);
  EXPECT_EQ(rift.Get<Image>()->picture, "ui/button-go");
  EXPECT_TRUE(rift.Find("go_Noti")->IsShown());
  // Taps a price and returns the title of the bubble that explains its currency.
  const auto getBubbleTitle = [&](std::string_view price) {
    Tap(price);
    return UIPopup_CurrencyBubbleDesc::Instance()->Owner().Find<Label>("txt_Title")->text;
  };
  EXPECT_EQ(getBubbleTitle("Vault/Price"), Translate("CurrencyName_DungeonTicket_Gold"));
  UseUp(DungeonTicket_InfinityTower);
  EXPECT_EQ(getBubbleTitle("Tower/Price"), Translate("CurrencyName_Energy"));  // energy pays if there is no ticket
  UIPopup_CurrencyBubbleDesc::CloseIfOpen();
  Tap("Vault/go_Button");
  // The reference stays in use after the later calls of Open, which show another dungeon in the
  // same popup.
  const UIPopup_Dungeon& popup = *UIPopup_Dungeon::Instance();
  EXPECT_EQ(popup.Level, 8);
  EXPECT_EQ(Text("Level/txt_Level"), FormatText(Translate("Desc_DungeonLevel"), 8));
  // Goes to level 9, the first locked one. It can be viewed but not entered.
  Tap("go_Next");
  EXPECT_EQ(Text("txt_LevelCondition"), FormatText(Translate("Desc_Dungeon_Lock"), 3, 2));
  EXPECT_FALSE(IsShown("go_EnableEnter"));
  // Levels outside the table are limited to its ends: 99 leaves no next level, and -4 becomes
  // level 1, which has no previous one.
  UIPopup_Dungeon::Open(Dungeon_Ingredient, 99);
  EXPECT_FALSE(IsShown("go_Next"));
  UIPopup_Dungeon::Open(Dungeon_Ingredient, -4);
  EXPECT_EQ(popup.Level, 1);
  EXPECT_FALSE(IsShown("go_Prev"));
}

TEST_F(Dungeons, EachBattleCostsOneTicket) {
  Player::SetDungeonLv(Dungeon_Stone, 3);
  Player::UserResourceData.CurrentStoneType = HeroStone_Fire;
  UIPopup_Dungeon::Open(Dungeon_Stone, 3);
  world.PlayFor(0.5);
  // The second tap comes before the first battle has loaded and must not start another one.
  Tap("go_EnableEnter"), Tap("go_EnableEnter");
  ASSERT_EQ(battles.size(), 1u);
  EXPECT_EQ(battles[0].stageType, Dungeon_Stone);
  EXPECT_EQ(battles[0].chapterNo, 901);
  EXPECT_EQ(battles[0].stageNo, 3);
  EXPECT_EQ(battles[0].stone, HeroStone_Fire);
  // The ticket is paid here, when the game learns that the battle was loaded, and not at the tap.
  FinishBattle();
  EXPECT_EQ(Amount(DungeonTicket_Stone), GetDailyTickets() - 1);

  UseUp(DungeonTicket_Stone);
  Tap("go_EnableEnter");                // an advert starts
  Session::Current().IsLoading = true;  // the player leaves the screen during the advert
  // The advert lasts one second, so it ends while IsLoading is still true. No battle may start
  // then, and the advert must not be counted as used.
  world.PlayFor(2);
  FinishBattle();
  EXPECT_EQ(battles.size(), 1u);
  EXPECT_EQ(Player::GetDungeonAdsCount(Dungeon_Stone), GetDailyAdverts());
  // Taps two times more than there are adverts. The result of the tap is ignored, because the
  // offer that opens in the extra rounds can cover the button.
  for (int i = 0; i < GetDailyAdverts() + 2; ++i)
    Input::Get().Tap(world, "go_EnableEnter"), world.PlayFor(2), FinishBattle();
  // One battle was paid with a ticket, and one with each advert.
  EXPECT_EQ(battles.size(), 1 + GetDailyAdverts());
  EXPECT_EQ(Player::GetDungeonAdsCount(Dungeon_Stone), 0);
  EXPECT_TRUE(IsPopupOpen("UIPopup_PackageRecommend"));  // no tickets or adverts are left today, so an offer opens
}

TEST_F(Dungeons, SweepGivesTheRewardsOfItsLevel) {
  Player::SetDungeonLv(Dungeon_Ingredient, 3);
  UIPopup_Dungeon::Open(Dungeon_Ingredient, 3);
  world.PlayFor(0.5);
  EXPECT_FALSE(IsShown("go_EnableSweep"));  // the level isn't cleared yet
  // A saved level of 3 means that level 3 is the next to clear, so level 2 is the highest that can
  // be swept.
  Tap("go_Prev");
  // The expected rewards come from the game's own rules. The test thus checks that they are paid
  // in full, not how high they are.
  const DungeonRewards::Amounts rewards = DungeonRewards::GetRewards(Dungeon_Ingredient, 2, None);
  ASSERT_EQ(rewards.size(), 4u);
  std::vector<int> previousAmounts;
  for (const auto& [type, amount] : rewards) previousAmounts.push_back(Amount(type));
  Tap("go_EnableSweep");
  // Compares by position with the amounts from before the sweep. This works as long as each
  // currency occurs once in the rewards.
  for (size_t i = 0; const auto& [type, amount] : rewards) EXPECT_EQ(Amount(type), previousAmounts[i++] + amount);
  EXPECT_EQ(Amount(DungeonTicket_Ingredient), GetDailyTickets() - 1);
  EXPECT_TRUE(IsShown("go_IngredientDouble"));
  UIPopup_RewardReceived::CloseIfOpen();
  UseUp(DungeonTicket_Ingredient);
  // Without tickets, the button shows the adverts left and their maximum. If there were 2 a day,
  // it would change from 2/2 to 1/2 after the next sweep.
  EXPECT_EQ(Text("go_EnableSweep/txt_Currency"), FormatText("{0}/{0}", GetDailyAdverts()));
  world.PlayFor(0.5);  // the reward popup was in front, so the button has a tap delay again
  Tap("go_EnableSweep"), world.PlayFor(2);
  EXPECT_EQ(Text("go_EnableSweep/txt_Currency"), FormatText("{0}/{1}", GetDailyAdverts() - 1, GetDailyAdverts()));
  // Neither sweep, by ticket or by advert, may start a battle.
  EXPECT_THAT(battles, IsEmpty());
}

TEST_F(Dungeons, DoubleTapChangesTheStoneOnce) {
  // Grass is the last element, so one change wraps around to Normal. If the second tap counted
  // too, the stone would move on and the gems would be paid twice.
  Player::UserResourceData.CurrentStoneType = HeroStone_Grass;
  OpenPopup("UIPopup_Dungeon_HeroStone_Info");
  world.PlayFor(0.6);
  const int gems = Amount(Gem);
  Input::Get().Tap(world, "Change");
  Input::Get().Tap(world, "Change");
  world.PlayFor(0.5);
  EXPECT_EQ(Player::UserResourceData.CurrentStoneType, HeroStone_Normal);
  EXPECT_EQ(gems - Amount(Gem), Config().HeroStoneInfo.currenyValue);
  // The saved time is when the waiting period ends. The tolerance covers the half second played
  // since the tap.
  EXPECT_NEAR(Player::HeroStoneChangeTime() - TimeManager::GetCurrentTime(true), Config().StoneChangeTime, 2);
  // The first tap switches the notification for this element on, the second one off again.
  Tap("m_noties");  // the stone of the last element
  EXPECT_TRUE(Player::UserOptionData.GetAttributeNoti(AttributeType::Grass));
  Tap("m_noties");
  EXPECT_FALSE(Player::UserOptionData.GetAttributeNoti(AttributeType::Grass));
}

TEST_F(Dungeons, TowerIsPaidAfterTheTeamHasEntered) {
  Player::SetDungeonLv(Dungeon_InfinityTower, 4);
  Give(DungeonTicket_InfinityTower, 1);
  UIPopup_InfinityTower& popup = *UIPopup_InfinityTower::Open();
  world.PlayFor(0.5);
  // A saved level of 4 means that floors 1 to 3 are cleared. Opening the popup collects their
  // rewards at once, and the reward popup has to be closed before the buttons can be tapped.
  EXPECT_THAT(Player::UserInfinityData.ReceivedNormalRewardList, testing::UnorderedElementsAre(1, 2, 3));
  UIPopup_RewardReceived::CloseIfOpen();
  world.PlayFor(0.5);

  Tap("m_go_Enter_Ticket");
  // The entry animation is playing now. Until it ends, the popup can't be closed and the ticket
  // isn't taken.
  popup.Close();
  EXPECT_TRUE(popup.IsOpen());
  EXPECT_EQ(Amount(DungeonTicket_InfinityTower), 1);
  UseUp(DungeonTicket_InfinityTower);  // the ticket is gone before the team has entered
  // The price is checked again when the animation ends. Since the ticket is gone, the purchase
  // fails, no battle starts, and the popup can be used again.
  world.PlayFor(2);
  EXPECT_THAT(battles, IsEmpty());
  EXPECT_FALSE(popup.IsEntryAnimationPlaying());
  ClosePopup("UIPopup_PurchaseFail");

  const int energy = Amount(Energy);
  // The second tap falls into the entry animation, so there is one battle, and the energy is paid
  // once.
  Tap("m_go_Enter_Currency"), Tap("m_go_Enter_Currency");
  world.PlayFor(2);
  ASSERT_EQ(battles.size(), 1u);
  EXPECT_EQ(battles[0].stageNo, 4);
  FinishBattle();
  EXPECT_EQ(energy - Amount(Energy), Config().DungeonInfinityTowerEnergy);

  UIPopup_InfinityTower::CloseIfOpen();
  UIPopup_InfinityTower::Open();
  // The level changes while the popup is open, so the popup has to be updated by the event and not
  // by being opened again.
  Player::SetDungeonLv(Dungeon_InfinityTower, 1000);
  Player::UserInfinityData.SetInfinityTowerRank(1);  // also emits a change of the tower
  EXPECT_TRUE(IsShown("m_go_AllClear"));
  EXPECT_FALSE(IsShown("m_go_Enter_Currency"));
}

TEST_F(Dungeons, LockedFloorShowsTheRequiredStage) {
  Player::SetDungeonLv(Dungeon_InfinityTower, 4);
  // Floor 4 is the next one to clear, so its condition alone decides whether the player can enter.
  for (TableDungeonData& floor : Table_Dungeon::Instance()->DungeonData_InfinityTower)
    if (floor.Level == 4) floor.UnlockChapterNo = 5, floor.UnlockStageNo = 10;
  UIPopup_InfinityTower::Open();
  world.PlayFor(0.5);
  UIPopup_RewardReceived::CloseIfOpen();
  world.PlayFor(0.5);
  // With a ticket in hand, a refusal can only come from the locked floor and not from a missing
  // payment.
  Give(DungeonTicket_InfinityTower, 1);
  for (const char* button : {"m_go_Enter_Ticket", "m_go_Enter_Currency"}) {
    Tap(button);
    EXPECT_EQ(Text("UIPopup_GeneralNotify/text_Notify"), FormatText(Translate("Desc_Dungeon_Lock"), 5, 10)) << button;
    EXPECT_FALSE(UIPopup_InfinityTower::Instance()->IsEntryAnimationPlaying());
    // Closed in each round, so that the next text comes from the second button and isn't left over
    // from the first.
    UIPopup_GeneralNotify::CloseIfOpen();
  }
}

// A completely cleared tower has no badge, because tickets and energy are useless there.
TEST_F(Dungeons, ClearedTowerHasNoBadge) {
  // Uses up the tickets and adverts of the other dungeons, so that the badge in the menu depends
  // on the tower alone.
  for (const StageType dungeon : enumValues<StageType>) {
    const CurrencyType ticket = UserResourceManager::GetDungeonCurrencyType(dungeon);
    if (ticket == None || dungeon == Dungeon_InfinityTower) continue;
    while (Player::GetDungeonAdsCount(dungeon) > 0) Player::UseDungeonAdsCount(dungeon);
    UseUp(ticket);
  }
  const int highestFloor = Table_Dungeon::Instance()->GetDungeonMaxLevel(Dungeon_InfinityTower);
  // A saved level equal to the highest floor means that this floor is still to be cleared, so the
  // badge is shown. One level more means that the tower is finished.
  for (const int floor : {highestFloor, highestFloor + 1}) {
    Player::SetDungeonLv(Dungeon_InfinityTower, floor);
    PlayerDataChanged(PlayerTopic::Tower).Emit();
    Open(MenuType::Main);
    EXPECT_EQ(IsShown("Menu/Dungeon/go_Noti"), floor == highestFloor);
    EXPECT_EQ(IsShown("InfinityTower/go_Noti"), floor == highestFloor);
  }
  // Energy pays for the tower if there are no tickets.
  Player::SetDungeonLv(Dungeon_InfinityTower, highestFloor);
  UseUp(DungeonTicket_InfinityTower);
  for (const bool hasEnergy : {true, false}) {
    hasEnergy ? Give(Energy, 100) : UseUp(Energy);
    world.PlayFor(0.1);
    EXPECT_EQ(IsShown("Menu/Dungeon/go_Noti"), hasEnergy);
    EXPECT_EQ(IsShown("InfinityTower/go_Noti"), hasEnergy);
  }
  // The rift causes no badge without a stone, but other dungeons still do.
  for (const CurrencyType ticket : {DungeonTicket_Rift, DungeonTicket_Gold}) {
    // Tower tickets and energy are used up by now, so a badge can only come from the ticket just
    // given. The rift is tested first, because the gold ticket would hide its result.
    Give(ticket, 1);
    world.PlayFor(0.1);
    EXPECT_EQ(IsShown("Menu/Dungeon/go_Noti"), ticket == DungeonTicket_Gold);
  }
}

TEST_F(Dungeons, RiftBattleUsesUpAStone) {
  UserRiftData& rift = Player::UserRiftData;
  UIPopup_SpicyRift::Open();
  world.PlayFor(0.5);
  Tap("m_go_ButtonRiftStart_Disbble");  // the player has no stones
  EXPECT_EQ(Text("text_Notify"), Text("m_go_NoneStone"));
  EXPECT_FALSE(IsShown("m_go_Stone_Unselected"));
  UIPopup_SpicyRift::CloseIfOpen();
  ClosePopup("UIPopup_GeneralNotify");
  // Two stones merge into one of the next level. Four of level 1 become two of level 2, which
  // makes three with the one added below. Two of those become one of level 3, so one stone of
  // level 2 and one of level 3 remain.
  for (int i = 0; i < 4; ++i) rift.AddRiftStone(1);
  rift.AddRiftStone(2);
  UIPopup_SpicyRift& popup = *UIPopup_SpicyRift::Open();
  world.PlayFor(0.5);
  // The player has stones now but hasn't selected one, so the button still only explains what is
  // missing.
  Tap("m_go_ButtonRiftStart_Disbble");
  EXPECT_TRUE(IsPopupOpen("UIPopup_GeneralNotify"));
  Tap("MergeAllButton");
  EXPECT_THAT(rift.RiftStoneDataDictionary.Keys(), testing::UnorderedElementsAre(2, 3));
  SelectHighestStone();
  EXPECT_EQ(popup.SelectedStone, 3);
  // The button has no tap delay, because the player has just selected the stone.
  EXPECT_TRUE(Input::Get().Tap(world, "m_go_ButtonRiftStart_Enable"));
  world.PlayFor(0.1);
  ASSERT_EQ(battles.size(), 1u);
  EXPECT_EQ(battles[0].stageNo, 3);
  EXPECT_FALSE(IsPopupOpen("UIPopup_GeneralNotify"));  // the toast about the missing selection is closed
  FinishBattle();
  // The stone and the ticket are both used up when the battle has loaded.
  EXPECT_EQ(rift.GetRiftStoneCount(3), 0);
  EXPECT_EQ(Amount(DungeonTicket_Rift), GetDailyTickets() - 1);

  rift.AddUnsentPoint(500);
  UpdateRiftWeek();
  // Without a ticket, the start button plays an advert first. The stone selected next is the
  // remaining one of level 2.
  UseUp(DungeonTicket_Rift);
  SelectHighestStone();
  // Starting closes the toast about the missing selection, but a toast with another message has to
  // stay.
  ShowToast("The disk is full");
  Tap("m_go_ButtonRiftStart_Enable");  // the week ends during the advert
  EXPECT_EQ(Text("text_Notify"), "The disk is full");
  startTime += TimeManager::Week;
  // Long enough for the advert to end and for the game to notice the new week. The battle is
  // dropped, so neither the stone nor the advert may be used up.
  world.PlayFor(3);
  EXPECT_EQ(battles.size(), 1u);
  EXPECT_EQ(rift.GetRiftStoneCount(2), 1);
  EXPECT_EQ(Player::GetDungeonAdsCount(Dungeon_Rift), GetDailyAdverts());
  EXPECT_FALSE(UIPopup_SpicyRift::GetActive());
}

TEST_F(Dungeons, ResultOfARiftWeekIsClaimedBeforeTheNextWeek) {
  Player::UserRiftData.AddUnsentPoint(5000);
  UpdateRiftWeek();
  Player::UserRiftData.SetRiftLevel(7);
  Open(MenuType::Dungeon);
  UIOutGame_MenuPage_Dungeon::Instance()->Owner().Find<Scroll>("scrollRect")->SetPosition({0, 0});  // to the last panel
  EXPECT_EQ(Text("txt_MyRank"), FormatText(Translate("Desc_Rank"), 401));
  // Joins the names of the visible parts in a fixed order, with a space after each. One comparison
  // thus also proves that the other parts are hidden.
  const auto getVisibleParts = [&] {
    std::string parts;
    for (const char* part : {"Rift/go_Button", "go_Reward", "txt_StateTime", "go_Loading", "go_LoadingRetry"})
      if (IsShown(part)) parts += std::string(part) + " ";
    return parts;
  };
  EXPECT_EQ(getVisibleParts(), "Rift/go_Button ");
  RiftRankState& week = Ranks().currentState;
  // A copy, because currentState changes with the next week. Its values stay the same, so IsOpen
  // can only become false later through the clock.
  const RiftRankState endedWeek = week;
  for (const auto& [state, parts] : {std::pair(RiftWeekState::Ranking, "txt_StateTime "),
                                     {RiftWeekState::Pause, "txt_StateTime "},
                                     {RiftWeekState::Unknown, "go_Loading "}}) {
    week.weekState = state;
    Ranks().riftStateUpdateNotification.Emit();
    EXPECT_EQ(getVisibleParts(), parts);
  }
  // The state is still Unknown from the last round of the loop. Opening the page again starts to
  // load it, and after 11 seconds without a result the panel offers a retry.
  Open(MenuType::Main), Open(MenuType::Dungeon);
  world.PlayFor(11);
  EXPECT_EQ(getVisibleParts(), "go_LoadingRetry ");
  Tap("go_LoadingRetry");
  EXPECT_EQ(getVisibleParts(), "Rift/go_Button ");

  startTime += TimeManager::Week;
  world.PlayFor(2);
  EXPECT_EQ(getVisibleParts(), "go_Reward ");
  EXPECT_FALSE(endedWeek.IsOpen());
  // The rift stays closed until the result of the ended week has been claimed.
  UIPopup_SpicyRift::Open();
  EXPECT_FALSE(UIPopup_SpicyRift::GetActive());
  const int crystals = Amount(Crystal),
            reward = Table_Dungeon::Instance()->GetRiftRankReward(401)->RewardDictionary.Find(Crystal)->ToInt();

  // While the server doesn't respond, the panel shows that it is loading, also after a change of the page.
  std::vector<RankDataManager::ResponseCallback> pendingCallbacks;
  const auto server = Ranks().sendToServer;
  // Holds back the answer to the claim, and passes other requests on, so that the rest of the page
  // still works.
  Ranks().sendToServer = [&](const auto& endpoint, const auto& form, const auto& onResponse) {
    if (endpoint != "riftCompleteRankReward") return server(endpoint, form, onResponse);
    pendingCallbacks.push_back(onResponse);
  };
  Tap("go_Reward");
  Open(MenuType::Main), Open(MenuType::Dungeon);
  EXPECT_EQ(getVisibleParts(), "go_Loading ");
  // Returning to the page must not send the claim a second time.
  ASSERT_EQ(pendingCallbacks.size(), 1u);
  // The server refuses the claim, so the panel has to offer the reward again instead of losing it.
  pendingCallbacks[0](ServerResponse("0"));
  world.PlayFor(0.5);
  EXPECT_EQ(getVisibleParts(), "go_Reward ");
  Ranks().sendToServer = server;

  world.PlayFor(3);  // until the toast has closed
  Tap("go_Reward");
  ASSERT_TRUE(UIPopup_RiftWorldRankResult::GetActive());
  EXPECT_EQ(Text("m_txt_RiftLevel"), "7");
  EXPECT_EQ(Amount(Crystal) - crystals, reward);
  world.PlayFor(3);
  // The reward was already paid when the result opened. This button leads on to the rift and must
  // not pay again.
  Tap("m_tween_Button");
  EXPECT_TRUE(UIPopup_SpicyRift::GetActive());
  EXPECT_EQ(Amount(Crystal) - crystals, reward);

  // If the player has left the page, the rewards are sent by mail, including a new frame.
  Player::UserRiftData.AddUnsentPoint(LocalLeaderboards::GetRiftPointsForRank(50));
  UpdateRiftWeek();
  UIPopup_SpicyRift::CloseIfOpen();
  startTime += TimeManager::Week;
  world.PlayFor(2);
  const size_t mails = Player::UserMailData.LocalRewardInfoList.size();
  // Clicks the button and changes the page directly, since Tap and Open could let time pass. The
  // answer then arrives when the page is already gone.
  world.Root().Find("go_Reward")->Get<Button>()->Click();
  UIOutGame::Instance()->SetMenu(MenuType::Main);
  world.PlayFor(0.5);
  ASSERT_EQ(Player::UserMailData.LocalRewardInfoList.size(), mails + 1);
  const std::vector<MailRewardItemInfo>& rewards = Player::UserMailData.LocalRewardInfoList.back().RewardList;
  EXPECT_EQ(rewards[0].RewardNo, int(ProfileFrame));
  EXPECT_EQ(rewards[1].RewardNo, int(Crystal));
  // The crystals of the second week are only in the mail so far, so the balance still contains
  // just the first reward.
  EXPECT_EQ(Amount(Crystal) - crystals, reward);
  EXPECT_TRUE(Ranks().currentState.IsOpen());
}

TEST_F(Dungeons, PlayerIsRankedByHisClearedFloors) {
  // The saved level is the next floor, so this player has cleared 14.
  Player::SetDungeonLv(Dungeon_InfinityTower, 15);
  const std::string playerId = NorvaneService::GetUserIndex();
  Ranks().sendToServer = [&](const std::string&, const Http::Form&,
                             const RankDataManager::ResponseCallback& onResponse) {
    // Each entry has an id, a rank and a score. The server still lists the player fourth with 9
    // floors, but the popup uses his own 14, which puts him behind 1200 and 20 and before the
    // other 14. The score of 1200 is shown as 999.
    onResponse(ServerResponse("1&0&5&a&1&1200&&b&2&20&&c&3&14&&" + playerId + "&4&9&&d&5&3&"));
  };
  OpenPopup("UIPopup_InfinityTowerWorldRank");
  world.PlayFor(0.5);
  EXPECT_EQ(Text("top3List/txt_UserScore"), "999");
  const std::string nameOfUnknownPlayer = Text("top3List/txt_UserName");
  EXPECT_EQ(Player::UserInfinityData.Rank, 3);  // before the other player with 14 floors
  EXPECT_EQ(Text("m_myRank/txt_Rank"), "3");
  EXPECT_EQ(world.Root().Find<List>("infiniteScroll")->Count(), 47);

  UIPopup_InfinityTowerWorldRank::CloseIfOpen();
  world.PlayFor(60);  // until the cached leaderboard has expired
  Ranks().sendToServer = [](const std::string&, const Http::Form&,
                            const RankDataManager::ResponseCallback& onResponse) {
    // The player is missing here. All three others have more than his 14 floors, so he must become
    // fourth, whatever rank was saved before.
    onResponse(ServerResponse("1&0&3&a&1&40&&b&2&30&&c&3&20&"));
  };
  for (const int previousRank : {3, -1}) {  // -1: not on the leaderboard yet
    Player::UserInfinityData.SetInfinityTowerRank(previousRank);
    OpenPopup("UIPopup_InfinityTowerWorldRank");
    world.PlayFor(0.5);
    EXPECT_EQ(Player::UserInfinityData.Rank, 4);
    EXPECT_EQ(Text("top3List/txt_UserName"), nameOfUnknownPlayer);
    UIPopup_InfinityTowerWorldRank::CloseIfOpen();
  }

  // This server never answers. The popup must stop loading by itself and show the list anyway.
  Ranks().sendToServer = [](const std::string&, const Http::Form&, const RankDataManager::ResponseCallback&) {};
  OpenPopup("UIPopup_RiftWorldRank");
  world.PlayFor(1);
  EXPECT_TRUE(IsShown("m_go_Loading"));
  world.PlayFor(12);  // until the request has timed out
  EXPECT_TRUE(IsShown("m_go_RankingList"));
}

TEST_F(Dungeons, LeaderboardWithoutOtherPlayersShowsGoals) {
  Player::SetDungeonLv(Dungeon_InfinityTower, 15);
  OpenPopup("UIPopup_InfinityTowerWorldRank");
  world.PlayFor(0.5);
  EXPECT_EQ(Text("m_myRank/txt_Rank"), "154");
  EXPECT_FALSE(IsShown("top3List/go_User"));  // the podium is empty
  List& steps = *world.Root().Find<List>("infiniteScroll");
  std::vector<std::string> rows;
  // Takes the rank from the player's own row and the required floors from the others. In the
  // expected list, 154 is therefore his rank: his 14 floors stand between the goals of 18 and 13.
  steps.ForEachRow([&](Object& row, int) {
    const bool isPlayer = row.Find("go_User")->IsActive();
    rows.push_back(row.Find<Label>(isPlayer ? "txt_Rank" : "txt_RequiredScore")->text);
  });
  // Only the top of the list is compared. A shorter list would be filled up with empty texts and
  // fail the comparison.
  rows.resize(5);
  EXPECT_EQ(rows, (std::vector<std::string>{"55", "25", "18", "154", "13"}));

  // If the player has cleared all floors, he is first, and has no row in the list below.
  UIPopup_InfinityTowerWorldRank::CloseIfOpen();
  world.PlayFor(60);  // until the cached leaderboard has expired
  Player::SetDungeonLv(Dungeon_InfinityTower, Table_Dungeon::Instance()->DungeonTowerMaxLevel + 1);
  OpenPopup("UIPopup_InfinityTowerWorldRank");
  world.PlayFor(0.5);
  EXPECT_EQ(Text("m_myRank/txt_Rank"), "1");
  EXPECT_TRUE(IsShown("top3List/go_User"));
  EXPECT_EQ(world.Root().Find<List>("infiniteScroll")->Count(), 6);
}

TEST_F(Dungeons, PopupOfTheDungeonOpensAfterItsBattle) {
  for (const auto& [dungeon, popup] : {std::pair(Dungeon_Gold, "UIPopup_Dungeon"),
                                       {Dungeon_InfinityTower, "UIPopup_InfinityTower"},
                                       {Dungeon_Rift, "UIPopup_SpicyRift"}}) {
    Session& session = Session::Current();
    // Pretends that the player has just come back from a battle in this dungeon. OnEnter reads
    // these values to choose the popup.
    session.PrevGameStep = GameStep::InGame;
    session.LastStageType = dungeon;
    session.LastStageNo = 2;
    UIOutGame_NavigatorController::Instance()->OnEnter();
    EXPECT_TRUE(IsPopupOpen(popup));
    // Closed in each round, so that the next check can't be met by a popup that was already open.
    ClosePopup(popup);
  }
  EXPECT_EQ(UIOutGame_NavigatorController::Instance()->CurrentMenuType(), MenuType::Dungeon);
}
}  // namespace
