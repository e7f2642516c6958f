// The dungeons' page, popups and boards in the whole running game, up to the door of their battles.
#include "engine/view/widgets/list.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/runtime/travel.h"
#include "net/norvane_service.h"
#include "net/own_boards.h"
#include "net/rank_data_manager.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/dungeon_gains.h"
#include "playerdata/saving/player_changes.h"
#include "players/player.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tests/ui/screen.h"
#include "ui/frame/dialogs.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/screens/dungeons/dungeon.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/dungeons/infinity_tower.h"
#include "ui/screens/dungeons/rank_boards.h"
#include "ui/screens/dungeons/rift_rank_result.h"
#include "ui/screens/dungeons/spicy_rift.h"
#include "ui/screens/rewards/reward_received.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Player = UserDataManager;
using enum StageType;
using enum CurrencyType;

namespace {
struct Dungeons : ScreenTest {
  Dungeons() {
    BuildSampleGame(world);
    AdsManager::Instance()->seconds = 1;
    TimeManager::Instance()->clock.utc = [this] { return now + world.time.real; };
    TimeManager::Instance()->clock.zone = [] { return 0.0; };
    Travel::Get().ToBattle = [this](const BattleSetup& call) {
      battles.push_back(call);
      Session::Current().IsLoading = true;
    };
    AskWeek();
  }
  ~Dungeons() override {
    Travel::Get().ToBattle = [](const BattleSetup&) {};
  }

  void AskWeek() {
    Ranks().RequestRiftGetWeekState(0);
    world.Step(0.1);
  }
  void GoHome() {  // from a battle, if there was one
    if (const std::function<void()> stands = std::exchange(Travel::Get().onBattleLoaded, nullptr)) stands();
    Session::Current().IsLoading = false;
  }
  void Open(MenuType page) { UIOutGame::Instance()->SetMenu(page), world.Step(0.5); }
  static RankDataManager& Ranks() { return *RankDataManager::Instance(); }
  static int Owned(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type).ToInt(); }
  static void Give(CurrencyType type, int amount) { Player::UserResourceData.AddCurrency(type, amount); }
  static void UseUp(CurrencyType type) { Player::UserResourceData.RemoveCurrency(type, 1000); }
  void TapStone() {  // of the highest level
    UIPopup_SpicyRift::Instance()->Owner().Find<List>("Stones")->RowOf(0)->Get<Button>()->Click();
    world.Step(0.1);
  }

  double now = 1767571200 + 3000;  // Monday, 5 January 2026
  std::vector<BattleSetup> battles;
};

TEST_F(Dungeons, OpenOnesComeFirstAndLeadToTheirLevel) {
  Player::SetDungeonLv(Dungeon_Gold, 21);  // all are cleared, but only chapters 1 and 2
  Player::SetDungeonLv(Dungeon_Ingredient, 3);
  Open(MenuType::Dungeon);
  EXPECT_EQ(Text("Vault/txt_Step"), "Level 8");
  EXPECT_TRUE(IsShown("Vault/go_Noti"));
  const Object& rift = *world.Root().Find("Rift/go_Button");
  EXPECT_EQ(rift.Get<Image>()->picture, "ui/button");  // there are tickets, but no stone
  EXPECT_FALSE(rift.Find("go_Noti")->IsShown());
  Give(RiftStone, 1);
  EXPECT_EQ(rift.Get<Image>()->picture, "ui/button-go");
  EXPECT_TRUE(rift.Find("go_Noti")->IsShown());
  const auto told = [&](std::string_view price) {
    Tap(price);
    return UIPopup_CurrencyBubbleDesc::Instance()->Owner().Find<Label>("txt_Title")->text;
  };
  EXPECT_EQ(told("Vault/Price"), "Vault ticket");
  UseUp(DungeonTicket_InfinityTower);
  EXPECT_EQ(told("Tower/Price"), "Energy");  // opens it without a ticket
  UIPopup_CurrencyBubbleDesc::CloseIfOpen();
  Tap("Vault/go_Button");
  const UIPopup_Dungeon& popup = *UIPopup_Dungeon::Instance();
  EXPECT_EQ(popup.Level, 8);
  EXPECT_EQ(Text("Level/txt_Level"), "Level 8");
  Tap("go_Next");
  EXPECT_EQ(Text("txt_LevelCondition"), "Clear 3-2 first");
  EXPECT_FALSE(IsShown("go_EnableEnter"));
  UIPopup_Dungeon::Open(Dungeon_Ingredient, 99);
  EXPECT_FALSE(IsShown("go_Next"));
  UIPopup_Dungeon::Open(Dungeon_Ingredient, -4);
  EXPECT_EQ(popup.Level, 1);
  EXPECT_FALSE(IsShown("go_Prev"));
}

TEST_F(Dungeons, OneTicketIsOneBattle) {
  Player::SetDungeonLv(Dungeon_Stone, 3);
  Player::UserResourceData.CurrentStoneType = HeroStone_Fire;
  UIPopup_Dungeon::Open(Dungeon_Stone, 3);
  world.Step(0.5);
  Tap("go_EnableEnter"), Tap("go_EnableEnter");
  ASSERT_EQ(battles.size(), 1u);
  EXPECT_EQ(battles[0].stageType, Dungeon_Stone);
  EXPECT_EQ(battles[0].chapterNo, 901);
  EXPECT_EQ(battles[0].stageNo, 3);
  EXPECT_EQ(battles[0].stone, HeroStone_Fire);
  GoHome();
  EXPECT_EQ(Owned(DungeonTicket_Stone), 2);

  UseUp(DungeonTicket_Stone);
  Tap("go_EnableEnter");                // an advert begins
  Session::Current().IsLoading = true;  // and meanwhile somebody goes elsewhere
  world.Step(2);
  GoHome();
  EXPECT_EQ(battles.size(), 1u);
  EXPECT_EQ(Player::GetDungeonAdsCount(Dungeon_Stone), 2);
  for (int i = 0; i < 4; ++i) Input::Get().Tap(world, "go_EnableEnter"), world.Step(2), GoHome();
  EXPECT_EQ(battles.size(), 3u);
  EXPECT_EQ(Player::GetDungeonAdsCount(Dungeon_Stone), 0);
  EXPECT_TRUE(IsPopupOpen("UIPopup_PackageRecommend"));  // none is left today
}

TEST_F(Dungeons, ASweepGivesWhatTheLevelGives) {
  Player::SetDungeonLv(Dungeon_Ingredient, 3);
  UIPopup_Dungeon::Open(Dungeon_Ingredient, 3);
  world.Step(0.5);
  EXPECT_FALSE(IsShown("go_EnableSweep"));  // it wasn't won yet
  Tap("go_Prev");
  const DungeonRewards::Amounts gains = DungeonRewards::Of(Dungeon_Ingredient, 2, None);
  ASSERT_EQ(gains.size(), 4u);
  std::vector<int> before;
  for (const auto& [type, amount] : gains) before.push_back(Owned(type));
  Tap("go_EnableSweep");
  for (size_t i = 0; const auto& [type, amount] : gains) EXPECT_EQ(Owned(type), before[i++] + amount);
  EXPECT_EQ(Owned(DungeonTicket_Ingredient), 2);
  EXPECT_TRUE(IsShown("go_IngredientDouble"));
  UIPopup_RewardReceived::CloseIfOpen();
  UseUp(DungeonTicket_Ingredient);
  EXPECT_EQ(Text("go_EnableSweep/txt_Currency"), "2/2");
  world.Step(0.5);  // it was covered
  Tap("go_EnableSweep"), world.Step(2);
  EXPECT_EQ(Text("go_EnableSweep/txt_Currency"), "1/2");
  EXPECT_THAT(battles, IsEmpty());
}

TEST_F(Dungeons, AnotherStoneCostsOncePerTap) {
  Player::UserResourceData.CurrentStoneType = HeroStone_Grass;
  OpenPopup("UIPopup_Dungeon_HeroStone_Info");
  world.Step(0.5);
  const int gems = Owned(Gem);
  Input::Get().Tap(world, "Change");
  Input::Get().Tap(world, "Change");
  world.Step(0.5);
  EXPECT_EQ(Player::UserResourceData.CurrentStoneType, HeroStone_Normal);
  EXPECT_EQ(gems - Owned(Gem), GameConfigManager::Instance()->HeroStoneInfo.currenyValue);
  EXPECT_NEAR(Player::HeroStoneChangeTime() - TimeManager::GetCurrentTime(true), TimeManager::Hour, 2);
  Tap("m_noties");  // the last one
  EXPECT_TRUE(Player::UserOptionData.GetAttributeNoti(AttributeType::Grass));
  Tap("m_noties");
  EXPECT_FALSE(Player::UserOptionData.GetAttributeNoti(AttributeType::Grass));
}

TEST_F(Dungeons, TheTowerIsPaidBehindItsDoor) {
  Player::SetDungeonLv(Dungeon_InfinityTower, 4);
  Give(DungeonTicket_InfinityTower, 1);
  UIPopup_InfinityTower& popup = *UIPopup_InfinityTower::Open();
  world.Step(0.5);
  EXPECT_THAT(Player::UserInfinityData.ReceivedNormalRewardList, testing::UnorderedElementsAre(1, 2, 3));
  UIPopup_RewardReceived::CloseIfOpen();
  world.Step(0.5);

  Tap("m_go_Enter_Ticket");
  popup.Close();
  EXPECT_TRUE(popup.IsOpen());
  EXPECT_EQ(Owned(DungeonTicket_InfinityTower), 1);
  UseUp(DungeonTicket_InfinityTower);  // something came between
  world.Step(2);
  EXPECT_THAT(battles, IsEmpty());
  EXPECT_FALSE(popup.IsEntering());
  ClosePopup("UIPopup_PurchaseFail");

  const int energy = Owned(Energy);
  Tap("m_go_Enter_Currency"), Tap("m_go_Enter_Currency");
  world.Step(2);
  ASSERT_EQ(battles.size(), 1u);
  EXPECT_EQ(battles[0].stageNo, 4);
  GoHome();
  EXPECT_EQ(energy - Owned(Energy), 8);

  UIPopup_InfinityTower::CloseIfOpen();
  UIPopup_InfinityTower::Open();
  Player::SetDungeonLv(Dungeon_InfinityTower, 1000);
  Player::UserInfinityData.SetInfinityTowerRank(1);  // so does a board that knows of more floors
  EXPECT_TRUE(IsShown("m_go_AllClear"));
  EXPECT_FALSE(IsShown("m_go_Enter_Currency"));
}

TEST_F(Dungeons, AFloorTellsForWhichStageItWaits) {
  Player::SetDungeonLv(Dungeon_InfinityTower, 4);
  for (TableDungeonData& floor : Table_Dungeon::Instance()->DungeonData_InfinityTower)
    if (floor.Level == 4) floor.UnlockChapterNo = 5, floor.UnlockStageNo = 10;
  UIPopup_InfinityTower::Open();
  world.Step(0.5);
  UIPopup_RewardReceived::CloseIfOpen();
  world.Step(0.5);
  Give(DungeonTicket_InfinityTower, 1);
  for (const char* way : {"m_go_Enter_Ticket", "m_go_Enter_Currency"}) {
    Tap(way);
    EXPECT_EQ(Text("UIPopup_GeneralNotify/text_Notify"), "Clear 5-10 first") << way;
    EXPECT_FALSE(UIPopup_InfinityTower::Instance()->IsEntering());
    UIPopup_GeneralNotify::CloseIfOpen();
  }
}

// Tickets and energy are of no use there any more.
TEST_F(Dungeons, AClearedTowerCallsNobody) {
  for (const auto& [ticket, dungeon] : {std::pair{DungeonTicket_Gold, Dungeon_Gold},
                                        {DungeonTicket_Ingredient, Dungeon_Ingredient},
                                        {DungeonTicket_Stone, Dungeon_Stone},
                                        {DungeonTicket_Rift, Dungeon_Rift}}) {
    while (Player::GetDungeonAdsCount(dungeon) > 0) Player::UseDungeonAdsCount(dungeon);
    UseUp(ticket);
  }
  const int last = Table_Dungeon::Instance()->GetDungeonMaxLevel(Dungeon_InfinityTower);
  for (const int floor : {last, last + 1}) {
    Player::SetDungeonLv(Dungeon_InfinityTower, floor);
    Changed(PlayerTopic::Tower).Emit();
    Open(MenuType::Main);
    EXPECT_EQ(IsShown("Menu/Dungeon/go_Noti"), floor == last);
    EXPECT_EQ(IsShown("InfinityTower/go_Noti"), floor == last);
  }
  // Energy opens it as well as a ticket.
  Player::SetDungeonLv(Dungeon_InfinityTower, last);
  UseUp(DungeonTicket_InfinityTower);
  for (const bool hasEnergy : {true, false}) {
    hasEnergy ? Give(Energy, 100) : UseUp(Energy);
    world.Step(0.1);
    EXPECT_EQ(IsShown("Menu/Dungeon/go_Noti"), hasEnergy);
    EXPECT_EQ(IsShown("InfinityTower/go_Noti"), hasEnergy);
  }
  // A rift needs a stone, too; without one it is silent, but hushes nobody.
  for (const CurrencyType ticket : {DungeonTicket_Rift, DungeonTicket_Gold}) {
    Give(ticket, 1);
    world.Step(0.1);
    EXPECT_EQ(IsShown("Menu/Dungeon/go_Noti"), ticket == DungeonTicket_Gold);
  }
}

TEST_F(Dungeons, ARiftTakesAStoneWhileItsWeekRuns) {
  UserRiftData& rift = Player::UserRiftData;
  UIPopup_SpicyRift::Open();
  world.Step(0.5);
  Tap("m_go_ButtonRiftStart_Disbble");  // there is none to pick
  EXPECT_EQ(Text("text_Notify"), Text("m_go_NoneStone"));
  EXPECT_FALSE(IsShown("m_go_Stone_Unselected"));
  UIPopup_SpicyRift::CloseIfOpen();
  ClosePopup("UIPopup_GeneralNotify");
  for (int i = 0; i < 4; ++i) rift.AddRiftStone(1);
  rift.AddRiftStone(2);
  UIPopup_SpicyRift& popup = *UIPopup_SpicyRift::Open();
  world.Step(0.5);
  Tap("m_go_ButtonRiftStart_Disbble");
  EXPECT_TRUE(IsPopupOpen("UIPopup_GeneralNotify"));
  Tap("MergeAllButton");
  EXPECT_THAT(rift.RiftStoneDataDictionary.Keys(), testing::UnorderedElementsAre(2, 3));
  TapStone();
  EXPECT_EQ(popup.SelectedStone, 3);
  EXPECT_TRUE(Input::Get().Tap(world, "m_go_ButtonRiftStart_Enable"));  // at once: the stone was picked for it
  world.Step(0.1);
  ASSERT_EQ(battles.size(), 1u);
  EXPECT_EQ(battles[0].stageNo, 3);
  EXPECT_FALSE(IsPopupOpen("UIPopup_GeneralNotify"));  // the stone is picked
  GoHome();
  EXPECT_EQ(rift.GetRiftStoneCount(3), 0);
  EXPECT_EQ(Owned(DungeonTicket_Rift), 2);

  rift.AddUnsentPoint(500);
  AskWeek();
  UseUp(DungeonTicket_Rift);
  TapStone();
  ShowToast("The disk is full");
  Tap("m_go_ButtonRiftStart_Enable");  // an advert, during which the week ends
  EXPECT_EQ(Text("text_Notify"), "The disk is full");
  now += TimeManager::Week;
  world.Step(3);
  EXPECT_EQ(battles.size(), 1u);
  EXPECT_EQ(rift.GetRiftStoneCount(2), 1);
  EXPECT_EQ(Player::GetDungeonAdsCount(Dungeon_Rift), 2);
  EXPECT_FALSE(UIPopup_SpicyRift::GetActive());
}

TEST_F(Dungeons, LastWeekIsServedBeforeTheNextOne) {
  Player::UserRiftData.AddUnsentPoint(5000);
  AskWeek();
  Player::UserRiftData.SetRiftLevel(7);
  Open(MenuType::Dungeon);
  EXPECT_EQ(Text("txt_MyRank"), "Rank 401");
  const auto shown = [&] {
    std::string parts;
    for (const char* part : {"Rift/go_Button", "go_Reward", "txt_StateTime", "go_Loading", "go_LoadingRetry"})
      if (IsShown(part)) parts += std::string(part) + " ";
    return parts;
  };
  EXPECT_EQ(shown(), "Rift/go_Button ");
  RiftRankState& week = Ranks().currentState;
  const RiftRankState running = week;
  for (const auto& [state, parts] : {std::pair(2, "txt_StateTime "), {3, "txt_StateTime "}, {-1, "go_Loading "}}) {
    week.weekState = state;
    Ranks().riftStateUpdateNotification.Emit();
    EXPECT_EQ(shown(), parts);
  }
  Open(MenuType::Main), Open(MenuType::Dungeon);
  world.Step(11);
  EXPECT_EQ(shown(), "go_LoadingRetry ");
  Tap("go_LoadingRetry");
  EXPECT_EQ(shown(), "Rift/go_Button ");

  now += TimeManager::Week;
  world.Step(2);
  EXPECT_EQ(shown(), "go_Reward ");
  EXPECT_FALSE(running.IsOpen());
  UIPopup_SpicyRift::Open();
  EXPECT_FALSE(UIPopup_SpicyRift::GetActive());
  const int crystals = Owned(Crystal);

  // Nobody answers; the button waits for that, also when the page is left.
  std::vector<RankDataManager::ResponseCallback> unanswered;
  const auto server = Ranks().server;
  Ranks().server = [&](const auto& question, const auto& form, const auto& answered) {
    if (question != "riftCompleteRankReward") return server(question, form, answered);
    unanswered.push_back(answered);
  };
  Tap("go_Reward");
  Open(MenuType::Main), Open(MenuType::Dungeon);
  EXPECT_EQ(shown(), "go_Loading ");
  ASSERT_EQ(unanswered.size(), 1u);
  unanswered[0](ServerResponse("0"));
  world.Step(0.5);
  EXPECT_EQ(shown(), "go_Reward ");
  Ranks().server = server;

  world.Step(3);  // the notice goes
  Tap("go_Reward");
  ASSERT_TRUE(UIPopup_RiftWorldRankResult::GetActive());
  EXPECT_EQ(Text("m_txt_RiftLevel"), "7");
  EXPECT_EQ(Owned(Crystal) - crystals, 250);
  world.Step(3);
  Tap("m_tween_Button");
  EXPECT_TRUE(UIPopup_SpicyRift::GetActive());
  EXPECT_EQ(Owned(Crystal) - crystals, 250);

  // Who isn't there gets a letter, which tells of new frames, too.
  Player::UserRiftData.AddUnsentPoint(LocalLeaderboards::RiftPointsFor(50));
  AskWeek();
  UIPopup_SpicyRift::CloseIfOpen();
  now += TimeManager::Week;
  world.Step(2);
  const size_t mails = Player::UserMailData.LocalRewardInfoList.size();
  world.Root().Find("go_Reward")->Get<Button>()->Click();
  UIOutGame::Instance()->SetMenu(MenuType::Main);
  world.Step(0.5);
  ASSERT_EQ(Player::UserMailData.LocalRewardInfoList.size(), mails + 1);
  const std::vector<MailRewardItemInfo>& gifts = Player::UserMailData.LocalRewardInfoList.back().RewardList;
  EXPECT_EQ(gifts[0].RewardNo, int(ProfileFrame));
  EXPECT_EQ(gifts[1].RewardNo, int(Crystal));
  EXPECT_EQ(Owned(Crystal) - crystals, 250);
  EXPECT_TRUE(Ranks().currentState.IsOpen());
}

TEST_F(Dungeons, ThePlayerStandsWhereHisFloorsPutHim) {
  Player::SetDungeonLv(Dungeon_InfinityTower, 15);
  const std::string me = NorvaneService::GetUserIndex();
  Ranks().server = [&](const std::string&, const Http::Form&, const RankDataManager::ResponseCallback& answered) {
    answered(ServerResponse("1&0&5&a&1&1200&&b&2&20&&c&3&14&&" + me + "&4&9&&d&5&3&"));
  };
  OpenPopup("UIPopup_InfinityTowerWorldRank");
  world.Step(0.5);
  EXPECT_EQ(Text("top3List/txt_UserScore"), "999");
  const std::string nameless = Text("top3List/txt_UserName");
  EXPECT_EQ(Player::UserInfinityData.Rank, 3);  // before the other one with 14
  EXPECT_EQ(Text("m_myRank/txt_Rank"), "3");
  EXPECT_EQ(world.Root().Find<List>("infiniteScroll")->Count(), 47);

  UIPopup_InfinityTowerWorldRank::CloseIfOpen();
  world.Step(60);  // until the board is asked anew
  Ranks().server = [](const std::string&, const Http::Form&, const RankDataManager::ResponseCallback& answered) {
    answered(ServerResponse("1&0&3&a&1&40&&b&2&30&&c&3&20&"));
  };
  for (const int before : {3, -1}) {  // or not on the board yet, which has free places
    Player::UserInfinityData.SetInfinityTowerRank(before);
    OpenPopup("UIPopup_InfinityTowerWorldRank");
    world.Step(0.5);
    EXPECT_EQ(Player::UserInfinityData.Rank, 4);
    EXPECT_EQ(Text("top3List/txt_UserName"), nameless);
    UIPopup_InfinityTowerWorldRank::CloseIfOpen();
  }

  Ranks().server = [](const std::string&, const Http::Form&, const RankDataManager::ResponseCallback&) {};
  OpenPopup("UIPopup_RiftWorldRank");
  world.Step(1);
  EXPECT_TRUE(IsShown("m_go_Loading"));
  world.Step(12);  // nobody answers
  EXPECT_TRUE(IsShown("m_go_RankingList"));
}

TEST_F(Dungeons, WhoIsAloneSeesWhatItTakesToComeUp) {
  Player::SetDungeonLv(Dungeon_InfinityTower, 15);
  OpenPopup("UIPopup_InfinityTowerWorldRank");
  world.Step(0.5);
  EXPECT_EQ(Text("m_myRank/txt_Rank"), "154");
  EXPECT_FALSE(IsShown("top3List/go_User"));  // 154th isn't first
  List& steps = *world.Root().Find<List>("infiniteScroll");
  std::vector<std::string> rows;
  steps.EachRow([&](Object& row, int) {
    const bool isMe = row.Find("go_User")->IsActive();
    rows.push_back(row.Find<Label>(isMe ? "txt_Rank" : "txt_GoalScore")->text);
  });
  rows.resize(5);
  EXPECT_EQ(rows, (std::vector<std::string>{"55", "25", "18", "154", "13"}));

  // Whoever has climbed it all is first, and no longer in the list below.
  UIPopup_InfinityTowerWorldRank::CloseIfOpen();
  world.Step(60);  // until the board is asked anew
  Player::SetDungeonLv(Dungeon_InfinityTower, Table_Dungeon::Instance()->DungeonTowerMaxLevel + 1);
  OpenPopup("UIPopup_InfinityTowerWorldRank");
  world.Step(0.5);
  EXPECT_EQ(Text("m_myRank/txt_Rank"), "1");
  EXPECT_TRUE(IsShown("top3List/go_User"));
  EXPECT_EQ(world.Root().Find<List>("infiniteScroll")->Count(), 6);
}

TEST_F(Dungeons, WhoComesBackFindsThePopupOpen) {
  for (const auto& [dungeon, popup] : {std::pair(Dungeon_Gold, "UIPopup_Dungeon"),
                                       {Dungeon_InfinityTower, "UIPopup_InfinityTower"},
                                       {Dungeon_Rift, "UIPopup_SpicyRift"}}) {
    Session& session = Session::Current();
    session.PrevGameStep = GameStep::InGame;
    session.LastStageType = dungeon;
    session.LastStageNo = 2;
    UIOutGame_NavigatorController::Instance()->OnEnter();
    EXPECT_TRUE(IsPopupOpen(popup));
    ClosePopup(popup);
  }
  EXPECT_EQ(UIOutGame_NavigatorController::Instance()->CurrentMenuType(), MenuType::Dungeon);
}
}  // namespace
