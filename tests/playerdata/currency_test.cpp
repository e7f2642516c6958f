#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/saving/player_changes.h"
#include "tables/character.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using enum CurrencyType;
using Manager = UserDataManager;
using Resources = UserResourceManager;

namespace {
class CurrencyTest : public testing::Test {
 protected:
  CurrencyTest() {
    game.Fill<Table_Character>(R"({"CharacterData": [{"CharacterType": "Monk", "Tier": "Epic"}]})");
    Start();
  }
  void Start() {
    game.Start();
    UserDataManager::Instance()->LoadComplete();
    game.world->Root().Add<UserResourceManager>().LoadComplete();
    game.hooks.calls.clear();
  }
  // The amounts of the shares on their way, or of what the battle has earned.
  static std::vector<int> Shares(CurrencyType type) {
    std::vector<int> amounts;
    for (const auto& [id, amount] : Mine().DelayedCurrencyDictionary2[type]) amounts.push_back(amount.Value().ToInt());
    return amounts;
  }
  static std::vector<int> Earned(CurrencyType type) {
    std::vector<int> amounts;
    for (const auto& amount : Mine().InGameRewardListDictionary2[type]) amounts.push_back(amount.Value().ToInt());
    return amounts;
  }
  static UserResourceData& Mine() { return Manager::UserResourceData; }

  Game game;
};
}  // namespace

TEST_F(CurrencyTest, PaysFromAllPools) {
  struct Case {
    int main;
    std::vector<int> shares, earned;
    int price;
    int mainLeft;
    std::vector<int> delayedRewardsLeft, earnedLeft;
  };
  for (const Case& c : std::initializer_list<Case>{
           {60, {30, 10}, {}, 80, 0, {10, 10}, {}},
           {60, {30, 10}, {}, 100, 0, {}, {}},
           {0, {}, {5, 20, 7}, 10, 0, {}, {5, 17}},
           {3, {4}, {5, 6}, 12, 0, {}, {5, 1}},
           {60, {30}, {5}, 59, 1, {30}, {5}},
           {60, {30}, {5}, 0, 60, {30}, {5}},
           {60, {30}, {5}, -7, 60, {30}, {5}},
       }) {
    Mine() = {};
    Mine().AddCurrency(Gem, c.main);
    int share = 0;
    for (const int amount : c.shares) Mine().AddDelayedCurrency(Gem, ++share, amount);
    for (const int amount : c.earned) Mine().AddInGameRewardCurrency(Gem, amount);
    const BigInteger before = Mine().GetRealCurrency(Gem);
    game.hooks.calls.clear();
    std::vector<bool> answers;
    Mine().UseCurrency(Gem, c.price, "S_Day_Reset", [&](bool isPaid) { answers.push_back(isPaid); });
    EXPECT_THAT(answers, ElementsAre(true));
    EXPECT_EQ(Mine().GetCurrency(Gem), c.mainLeft);
    EXPECT_EQ(Shares(Gem), c.delayedRewardsLeft);
    EXPECT_EQ(Earned(Gem), c.earnedLeft);
    const std::string log =
        "SendResLog(Gem, S_Day_Reset, " + before.ToString() + ", " + (before - c.price).ToString() + ")";
    EXPECT_EQ(game.hooks.calls, std::vector<std::string>(c.price > 0 ? 1 : 0, log));
  }
}

TEST_F(CurrencyTest, OffersWhatIsMissing) {
  for (const auto& [type, popup] : {std::pair{Gem, "UIPopup_PurchaseSmallShop_Gem"},
                                    {Energy, "UIPopup_PurchaseSmallShop_Energy"},
                                    {Crystal, "UIPopup_PurchaseSmallShop_Crystal"},
                                    {HeroTicket_Gold, "UIPopup_PurchaseSmallShop_Bell"},
                                    {Gold, "UIPopup_PurchaseFail"}}) {
    const BigInteger price = Mine().GetRealCurrency(type) + 1;
    EXPECT_FALSE(Mine().CheckCurrencyBalance(type, price));
    game.hooks.calls.clear();
    std::vector<bool> answers;
    Mine().UseCurrency(type, price, "", [&](bool isPaid) { answers.push_back(isPaid); });
    EXPECT_THAT(answers, ElementsAre(false));
    EXPECT_EQ(Mine().GetRealCurrency(type), price - 1);
    EXPECT_THAT(game.hooks.calls, ElementsAre("OpenPopup(" + std::string(popup) + ")"));
  }
}

TEST_F(CurrencyTest, RefillsEnergyFromTheMomentItFellBelowItsCap) {
  const auto use = [](int amount) { Mine().UseCurrency(Energy, amount, "G_Start", {}); };
  Mine().AddCurrency(Energy, 5);
  use(5);
  EXPECT_FALSE(UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill));
  game.world->Step(10);
  const int fell = TimeManager::GetCurrentTime(true);
  use(20);
  EXPECT_TRUE(UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill));
  game.world->Step(10);
  use(20);
  EXPECT_EQ(Manager::EnergyRefillTime(), fell);
  EXPECT_EQ(Manager::UserStatData.GetUseCurrency(Energy), 45);

  // What still flies to its counter does not keep the clock from starting there.
  Mine().AddCurrency(Energy, 40);
  game.world->Step(600);
  Mine().AddDelayedCurrency(Energy, 1, 10);
  Mine().AddDelayedCurrency(Energy, 2, 20);
  use(20);
  Mine().SyncDelayedCurrency();
  EXPECT_EQ(Mine().GetCurrency(Energy), 110);

  // A cap that rises starts it, too.
  game.world->Step(600);
  EXPECT_FALSE(UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill));
  Mine().AddCurrency(EnergyMax, 20);
  EXPECT_TRUE(UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill));
  EXPECT_EQ(Mine().GetCurrency(Energy), 110);
}

TEST_F(CurrencyTest, TellsWhoShowsIt) {
  std::vector<std::string> heard;
  Subscription all = Resources::OnRefreshResource(None).Listen([&] { heard.push_back("all"); });
  Subscription gold = Resources::OnRefreshResource(Gold).Listen([&] { heard.push_back("gold"); });
  Mine().AddCurrency(Gold, 5);
  Mine().AddCurrency(Gem, 5);
  Mine().UseCurrency(Gold, 5, "", {});
  Mine().AddCurrency(Gold, 0);
  EXPECT_THAT(heard, ElementsAre("all", "gold", "all", "all", "gold"));
}

TEST_F(CurrencyTest, TurnsSomeGainsIntoOtherThings) {
  int news = 0;
  Subscription profile = Changed(PlayerTopic::ProfileNoti).Listen([&] { ++news; });
  Manager::SetExp(10.5f);
  Mine().AddCurrency(Exp, 250);
  EXPECT_FLOAT_EQ(Manager::Exp(), 260.5f);
  EXPECT_EQ(Mine().GetCurrency(Exp), 0);
  for (const CurrencyType type : {ProfileFrame, RiftPoint, RiftStone}) Mine().AddCurrency(type, 4);
  EXPECT_EQ(news, 1);
  EXPECT_THAT(Mine().GetCurrencyTypeList(), ElementsAre(Gold, Gem, Energy, EnergyMax, Exp));
  Mine().AddCurrency(RemoveAds, 1);
  EXPECT_THAT(game.hooks.calls, Contains("ReadyRewardedAd(true)"));

  // Whoever has ever had a thing has "obtained" it.
  Mine().UseCurrency(RemoveAds, 1, "", {});
  EXPECT_TRUE(Mine().IsObtainCurrency(RemoveAds));
  Mine().ResetCurrency(RemoveAds);
  EXPECT_FALSE(Mine().IsObtainCurrency(RemoveAds));
}

// However a gain reaches the player, each kind becomes the same.
TEST_F(CurrencyTest, GrantsEveryKindOnEveryWay) {
  const RewardLists rewards = {{Gold, {100, 50}},      {Hero_Card_Epic, {12002, 12002, 99}},  // there is no hero 99
                               {HeroStone, {200}},     {RiftStone, {3, 5}},
                               {Hero_Card_Count, {7}}, {ProfileFrame, {4, 9}},
                               {Crystal, {7}}};
  const auto battle = [&] {
    Session::Current().GameStep = GameStep::InGame;
    for (const auto& [type, entries] : rewards)
      for (const BigInteger& entry : entries) Mine().AddInGameRewardCurrency(type, entry);
    EXPECT_EQ(Mine().GetRealCurrency(Gold), 150);
    EXPECT_EQ(Mine().GetCurrency(Gold), 0);
  };
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"SendCrystalLog(Mail_All, 0, 7)", [&] { Resources::SetRewardReceivedPopup(rewards, "Mail_All", {}, true); }},
      {"SendCrystalLog(R_Ig_13, 0, 7)",
       [&] {
         battle();
         Session::Current().LastChapterNo = 2;
         Session::Current().LastStageNo = 3;
         Session::Current().GameStep = GameStep::OutGame;
         Mine().OnRewardInGameCurrency();
       }},
      {"SendCrystalLog(ProfileFrame_Monster, 0, 7)",
       [&] {
         Session::Current().GameStep = GameStep::InGame;
         Resources::SetRewardReceivedPopup(
             rewards, "ProfileFrame_Monster", [] { ADD_FAILURE(); }, true);
       }},
      {"",  // the program ended in the battle
       [&] {
         battle();
         game.Stop();
         Start();
       }},
  };
  for (const auto& [log, way] : ways) {
    Store::Get().Clear();
    Start();
    Mine().CurrentStoneType = HeroStone_Water;
    game.reports.clear();
    way();
    SCOPED_TRACE(log);
    EXPECT_EQ(Mine().GetCurrency(Gold), 150);
    EXPECT_EQ(Mine().GetCurrency(Crystal), 7);
    EXPECT_EQ(Mine().GetCurrency(HeroStone_Water), 200);
    EXPECT_EQ(Manager::UserHeroData.GetHeroCardCount(CharacterType::Monk), 2);
    EXPECT_EQ(Manager::UserHeroData.GetHeroCardLevel(CharacterType(99)), 0);
    EXPECT_THAT(Manager::UserRiftData.RiftStoneDataDictionary.Keys(), ElementsAre(3, 5));
    EXPECT_THAT(game.reports, Contains(HasSubstr("hero 99")));
    EXPECT_THAT(game.hooks.calls, Contains(HasSubstr("SendCrystalLog")).Times(*log ? 1 : 0));
    EXPECT_THAT(game.hooks.calls, Contains(log).Times(*log ? 1 : 0));
    EXPECT_THAT(Shares(Gold), IsEmpty());
    EXPECT_THAT(Earned(Gold), IsEmpty());
  }
}

TEST_F(CurrencyTest, LetsSharesFlyWhenTheNoticeIsConfirmed) {
  std::vector<std::pair<CurrencyType, int>> flying;
  std::function<void()> confirm;
  Hooks::Get().FlyToCounter = [&](CurrencyType type, int share, Vec2) {
    return flying.emplace_back(type, share), true;
  };
  Hooks::Get().ShowRewards = [&](const RewardLists&, const std::string&, std::function<void()> end) {
    return confirm = std::move(end), true;
  };
  bool hasEnded = false;
  Resources::SetRewardReceivedPopup(
      Rewards{{Gold, 2345}, {Crystal, 7}}, "", [&] { hasEnded = flying.empty(); }, true);
  EXPECT_THAT(Shares(Gold), ElementsAre(213, 213, 213, 213, 213, 213, 213, 213, 213, 213, 215));
  EXPECT_THAT(Shares(Crystal), ElementsAre(1, 1, 1, 1, 3));
  EXPECT_EQ(Mine().GetCurrency(Gold), 0);
  EXPECT_EQ(Mine().GetRealCurrency(Gold), 2345);
  EXPECT_THAT(flying, IsEmpty());
  confirm();
  EXPECT_TRUE(hasEnded);
  ASSERT_EQ(flying.size(), 16u);

  // What is spent on the way does not arrive; what has arrived does not come twice.
  Mine().UseCurrency(Gold, 300, "", {});
  for (const auto& [type, share] : flying)
    if (type == Gold) Mine().RemoveDelayedCurrency(type, share);
  for (const auto& [type, share] : flying)
    if (type == Gold) Mine().RemoveDelayedCurrency(type, share);
  EXPECT_EQ(Mine().GetCurrency(Gold), 2045);
  EXPECT_EQ(Manager::UserStatData.GetGetCurrency(Gold), 2045);

  // What still flew when the program ended has arrived at the next start.
  game.Stop();
  Start();
  EXPECT_EQ(Mine().GetCurrency(Crystal), 7);
  EXPECT_THAT(Shares(Crystal), IsEmpty());

  Hooks::Get().FlyToCounter = nullptr;

  // Only what a kitchen or a stone dungeon gives can be doubled.
  Resources::OnRewardEffect(Resources::OnIngredientDoubleReward(
                                {{Ingd_1003, {10, 5}}, {HeroStone_Fire, {3}}, {HeroStone, {4}}, {Gold, {9}}}, ""),
                            {});
  EXPECT_EQ(Mine().GetCurrency(Ingd_1003), 15);
  EXPECT_EQ(Mine().GetCurrency(HeroStone_Fire), 3);
  EXPECT_EQ(Mine().GetCurrency(Gold), 2045);
}

TEST_F(CurrencyTest, TakesWhatTheServerOrders) {
  Mine().AddCurrency(Gold, 10);
  Mine().AddDelayedCurrency(Gold, 1, 20);
  Mine().AddInGameRewardCurrency(Gold, 5);
  Mine().RemoveCurrency(Gold, 15);
  EXPECT_EQ(Mine().GetCurrency(Gold), 0);
  EXPECT_THAT(Shares(Gold), ElementsAre(15));
  Mine().RemoveCurrency(Gold, 1000);
  EXPECT_EQ(Mine().GetRealCurrency(Gold), 5);
  Mine().AddInGameRewardCurrency(None, 5);
  EXPECT_THAT(game.reports, Contains(HasSubstr("Type is null")));
}

TEST_F(CurrencyTest, ChangesTheFeaturedStoneHourByHour) {
  const int now = TimeManager::GetCurrentTime(true), hour = 3600;
  for (const auto& [late, steps, stone] : {std::tuple{5 * hour / 2, 3, HeroStone_Fire},
                                           {21 * hour / 5, 5, HeroStone_Normal},
                                           {1, 1, HeroStone_Electric}}) {
    Mine().CurrentStoneType = HeroStone_Normal;
    Manager::SetHeroStoneChangeTime(now - late);
    Mine().ChangeStoneType();
    EXPECT_EQ(Mine().CurrentStoneType, stone);
    EXPECT_EQ(Manager::HeroStoneChangeTime(), now - late + steps * hour);
  }
  Mine().CurrentStoneType = HeroStone_Grass;
  Mine().ChangeResetStoneType();
  EXPECT_EQ(Mine().CurrentStoneType, HeroStone_Normal);
  EXPECT_EQ(Manager::HeroStoneChangeTime(), now + hour);
}

// A year of play on every way that amounts can take, with starts and crashes: not a coin is lost or made.
TEST_F(CurrencyTest, AlwaysAddsUp) {
  const std::vector types = {Gold, Gem, Crystal, HeroTicket_Gold, Ingd_2001};
  OrderedMap<CurrencyType, BigInteger> owned;
  std::vector<std::pair<CurrencyType, int>> flying;
  const auto play = [&] {
    Hooks::Get().FlyToCounter = [&](CurrencyType type, int share, Vec2) {
      if (share % 3) flying.emplace_back(type, share);
      return share % 3 != 0;
    };
  };
  play();
  Random random(7);
  for (int day = 1; day <= 365; ++day) {
    for (int i = 0; i < 40; ++i) {
      const CurrencyType type = random.Pick(types);
      const BigInteger amount = BigInteger(random.Int(1, 1000)) * BigInteger::Power(10, random.Int(0, day / 12));
      const int action = random.Int(0, 6);
      if (action < 4) owned[type] += amount;
      switch (action) {
        case 0: Mine().AddCurrency(type, amount); break;
        case 1: Mine().AddInGameRewardCurrency(type, amount); break;
        case 2: Resources::SetRewardReceivedPopup(type, amount, "", {}, true); break;
        case 3: Resources::InGameDirectAddCurrency({{type, {amount / 2, amount - amount / 2}}}, ""); break;
        case 4: {
          const bool canPay = Mine().CheckCurrencyBalance(type, amount);
          EXPECT_EQ(canPay, owned[type] >= amount);
          if (canPay) owned[type] -= amount;
          Mine().UseCurrency(type, amount, "", [&](bool isPaid) { EXPECT_EQ(isPaid, canPay); });
          break;
        }
        case 5:
          for (const auto& [landing, share] : std::exchange(flying, {})) Mine().RemoveDelayedCurrency(landing, share);
          Mine().OnRewardInGameCurrency();
      }
      ASSERT_EQ(Mine().GetRealCurrency(type), owned[type]) << Name(type) << " on day " << day;
    }
    game.hooks.calls.clear();
    if (day % 30) continue;
    Mine().Save(true);
    game.world->Step(0.1);
    day % 60 ? game.Stop() : game.Kill();
    Start();
    flying.clear();
    for (const CurrencyType type : types) ASSERT_EQ(Mine().GetCurrency(type), owned[type]) << Name(type);
  }
}
