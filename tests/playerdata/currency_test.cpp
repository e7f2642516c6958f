/*
 * Checks how a player's currencies are added, paid, rewarded and kept across restarts. An amount
 * can lie in the main balance, among rewards whose icons still fly, or among rewards collected in
 * battle. GetCurrency reads the main balance alone, while GetRealCurrency counts the other pools
 * too. The fixture starts a game, the tests change amounts through PlayerResources() or the
 * resource manager's static functions, and then they compare the balances and the calls noted by
 * the game's callbackRecorder. The player data is static, and a restart loads it again through
 * Start().
 */
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/stat_data.h"
#include "playerdata/saving/player_signals.h"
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
    game.FillTable<Table_Character>(R"({"CharacterData": [{"CharacterType": "Monk", "Tier": "Epic"}]})");
    Start();
  }
  // Tests call this again after game.Stop() or game.Kill() to load what was saved. Calls recorded
  // while loading are dropped, so that a test which compares the whole list sees only those it
  // caused itself.
  void Start() {
    game.Start();
    UserDataManager::Instance()->LoadComplete();
    game.world->Root().Add<UserResourceManager>().LoadComplete();
    game.callbackRecorder.calls.clear();
  }
  // The flying rewards or battle rewards of this type, one amount for each entry.
  static std::vector<int> GetDelayedAmounts(CurrencyType type) {
    std::vector<int> amounts;
    for (const auto& [id, amount] : PlayerResources().DelayedCurrencyDictionary2[type])
      amounts.push_back(amount.Value().ToInt());
    return amounts;
  }
  static std::vector<int> GetBattleAmounts(CurrencyType type) {
    std::vector<int> amounts;
    for (const auto& amount : PlayerResources().InGameRewardListDictionary2[type])
      amounts.push_back(amount.Value().ToInt());
    return amounts;
  }
  static UserResourceData& PlayerResources() { return Manager::UserResourceData; }

  GameFixture game;
};
}  // namespace

TEST_F(CurrencyTest, PaymentsUseAllPools) {
  struct Case {
    int mainAmount;
    std::vector<int> delayedAmounts, battleAmounts;
    int price;
    int mainAmountLeft;
    std::vector<int> delayedAmountsLeft, battleAmountsLeft;
  };
  // Payments take the main amount first, then flying rewards from the front, then battle rewards
  // from the back. In the first case 80 takes all 60 and 20 of the 30, which leaves {10, 10}. In
  // the third case 10 takes the 7 and 3 of the 20, which leaves {5, 17}. Entries that are used up
  // vanish. A price of zero or less succeeds and takes nothing.
  for (const Case& c : std::initializer_list<Case>{
           {60, {30, 10}, {}, 80, 0, {10, 10}, {}},
           {60, {30, 10}, {}, 100, 0, {}, {}},
           {0, {}, {5, 20, 7}, 10, 0, {}, {5, 17}},
           {3, {4}, {5, 6}, 12, 0, {}, {5, 1}},
           {60, {30}, {5}, 59, 1, {30}, {5}},
           {60, {30}, {5}, 0, 60, {30}, {5}},
           {60, {30}, {5}, -7, 60, {30}, {5}},
       }) {
    PlayerResources() = {};
    PlayerResources().AddCurrency(Gem, c.mainAmount);
    int flyingRewardID = 0;
    for (const int amount : c.delayedAmounts) PlayerResources().AddDelayedCurrency(Gem, ++flyingRewardID, amount);
    for (const int amount : c.battleAmounts) PlayerResources().AddInGameRewardCurrency(Gem, amount);
    const BigInteger before = PlayerResources().GetRealCurrency(Gem);
    game.callbackRecorder.calls.clear();
    std::vector<bool> results;
    PlayerResources().UseCurrency(Gem, c.price, "S_Day_Reset", [&](bool isPaid) { results.push_back(isPaid); });
    EXPECT_THAT(results, ElementsAre(true));
    EXPECT_EQ(PlayerResources().GetCurrency(Gem), c.mainAmountLeft);
    EXPECT_EQ(GetDelayedAmounts(Gem), c.delayedAmountsLeft);
    EXPECT_EQ(GetBattleAmounts(Gem), c.battleAmountsLeft);
    // The log tells the total of all pools, not the main amount: the first case logs 100 and 20,
    // though its main amount falls from 60 to 0.
    const std::string log =
        "SendResLog(Gem, S_Day_Reset, " + before.ToString() + ", " + (before - c.price).ToString() + ")";
    EXPECT_EQ(game.callbackRecorder.calls, std::vector<std::string>(c.price > 0 ? 1 : 0, log));
  }
}

TEST_F(CurrencyTest, MissingCurrenciesAreOffered) {
  for (const auto& [type, popup] : {std::pair{Gem, "UIPopup_PurchaseSmallShop_Gem"},
                                    {Energy, "UIPopup_PurchaseSmallShop_Energy"},
                                    {Crystal, "UIPopup_PurchaseSmallShop_Crystal"},
                                    {HeroTicket_Gold, "UIPopup_PurchaseSmallShop_Bell"},
                                    {Gold, "UIPopup_PurchaseFail"}}) {
    const BigInteger price = PlayerResources().GetRealCurrency(type) + 1;
    EXPECT_FALSE(PlayerResources().CheckCurrencyBalance(type, price));
    game.callbackRecorder.calls.clear();
    std::vector<bool> results;
    PlayerResources().UseCurrency(type, price, "", [&](bool isPaid) { results.push_back(isPaid); });
    EXPECT_THAT(results, ElementsAre(false));
    EXPECT_EQ(PlayerResources().GetRealCurrency(type), price - 1);
    // Gold ends in the general failure popup. The list must hold nothing else, so a failed payment
    // sends no resource log either.
    EXPECT_THAT(game.callbackRecorder.calls, ElementsAre("OpenPopup(" + std::string(popup) + ")"));
  }
}

TEST_F(CurrencyTest, EnergyRefillStartsWhenEnergyFallsBelowTheMaximum) {
  const auto useEnergy = [](int amount) { PlayerResources().UseCurrency(Energy, amount, "G_Start", {}); };
  PlayerResources().AddCurrency(Energy, 5);
  useEnergy(5);
  EXPECT_FALSE(UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill));
  game.world->PlayFor(10);
  // The refill counts from the moment when energy first falls below the maximum. The next payment
  // must not move that time, or a player who keeps spending would keep pushing the refill back.
  const int fallTime = TimeManager::GetCurrentTime(true);
  useEnergy(20);
  EXPECT_TRUE(UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill));
  game.world->PlayFor(10);
  useEnergy(20);
  EXPECT_EQ(Manager::EnergyRefillTime(), fallTime);
  EXPECT_EQ(Manager::UserStatData.GetUseCurrency(Energy), 45);

  // Rewards that still fly to the currency display don't stop the refill from starting.
  PlayerResources().AddCurrency(Energy, 40);
  game.world->PlayFor(600);
  PlayerResources().AddDelayedCurrency(Energy, 1, 10);
  PlayerResources().AddDelayedCurrency(Energy, 2, 20);
  useEnergy(20);
  // Moves the flying rewards into the main amount: 100 at the start, less 20 paid, plus 10 and 20,
  // make 110.
  PlayerResources().SyncDelayedCurrency();
  EXPECT_EQ(PlayerResources().GetCurrency(Energy), 110);

  // A higher maximum also starts the refill.
  game.world->PlayFor(600);
  EXPECT_FALSE(UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill));
  // Adding 20 puts the maximum above the 110 energy held. The refill must begin, but no energy may
  // arrive at once.
  PlayerResources().AddCurrency(EnergyMax, 20);
  EXPECT_TRUE(UserScheduleManager::IsActiveRoutine(SchedulerType::EnergyRefill));
  EXPECT_EQ(PlayerResources().GetCurrency(Energy), 110);
}

TEST_F(CurrencyTest, ChangesAreSignalled) {
  std::vector<std::string> signals;
  // A listener for None hears changes of all types, the gems here too, and is called before the
  // listener for the changed type.
  Subscription all = Resources::OnRefreshResource(None).Listen([&] { signals.push_back("all"); });
  Subscription gold = Resources::OnRefreshResource(Gold).Listen([&] { signals.push_back("gold"); });
  PlayerResources().AddCurrency(Gold, 5);
  PlayerResources().AddCurrency(Gem, 5);
  PlayerResources().UseCurrency(Gold, 5, "", {});
  PlayerResources().AddCurrency(Gold, 0);
  EXPECT_THAT(signals, ElementsAre("all", "gold", "all", "all", "gold"));
}

TEST_F(CurrencyTest, SomeCurrenciesChangeOtherData) {
  int signalCount = 0;
  Subscription profile = PlayerDataChanged(PlayerTopic::ProfileBadges).Listen([&] { ++signalCount; });
  Manager::SetExp(10.5f);
  PlayerResources().AddCurrency(Exp, 250);
  EXPECT_FLOAT_EQ(Manager::Exp(), 260.5f);
  EXPECT_EQ(PlayerResources().GetCurrency(Exp), 0);
  // These three are handed on to other data and leave no entry in the type list below, whereas Exp
  // leaves one with amount 0.
  for (const CurrencyType type : {ProfileFrame, RiftPoint, RiftStone}) PlayerResources().AddCurrency(type, 4);
  EXPECT_EQ(signalCount, 1);
  EXPECT_THAT(PlayerResources().GetCurrencyTypeList(), ElementsAre(Gold, Gem, Energy, EnergyMax, Exp));
  PlayerResources().AddCurrency(RemoveAds, 1);
  EXPECT_THAT(game.callbackRecorder.calls, Contains("ReadyRewardedAd(true)"));

  // IsObtainCurrency stays true when the amount is used up.
  PlayerResources().UseCurrency(RemoveAds, 1, "", {});
  EXPECT_TRUE(PlayerResources().IsObtainCurrency(RemoveAds));
  PlayerResources().ResetCurrency(RemoveAds);
  EXPECT_FALSE(PlayerResources().IsObtainCurrency(RemoveAds));
}

// A reward is granted in the same way, whichever function brings it to the player.
TEST_F(CurrencyTest, AllTypesAreGrantedByAllFunctions) {
  // What an entry means depends on its type: an amount for Gold, a hero for Hero_Card_Epic, a
  // stone's key for RiftStone. HeroStone names no particular stone and goes to the one in
  // CurrentStoneType.
  const RewardLists rewards = {{Gold, {100, 50}},      {Hero_Card_Epic, {12002, 12002, 99}},  // hero 99 doesn't exist
                               {HeroStone, {200}},     {RiftStone, {3, 5}},
                               {Hero_Card_Count, {7}}, {ProfileFrame, {4, 9}},
                               {Crystal, {7}}};
  const auto collectInBattle = [&] {
    Session::Current().GameStep = GameStep::InGame;
    for (const auto& [type, entries] : rewards)
      for (const BigInteger& entry : entries) PlayerResources().AddInGameRewardCurrency(type, entry);
    EXPECT_EQ(PlayerResources().GetRealCurrency(Gold), 150);
    EXPECT_EQ(PlayerResources().GetCurrency(Gold), 0);
  };
  // Pairs each way to grant rewards with the crystal log it must cause: the source, then the
  // crystals before and after. An empty text means that no crystal log may appear.
  const std::pair<const char*, std::function<void()>> grantFunctions[] = {
      {"SendCrystalLog(Mail_All, 0, 7)", [&] { Resources::SetRewardReceivedPopup(rewards, "Mail_All", {}, true); }},
      {"SendCrystalLog(R_Ig_13, 0, 7)",
       [&] {
         collectInBattle();
         // Chapter 2 and stage 3 lead to the 13 in the expected source R_Ig_13.
         Session::Current().LastChapterNo = 2;
         Session::Current().LastStageNo = 3;
         Session::Current().GameStep = GameStep::OutGame;
         PlayerResources().OnRewardInGameCurrency();
       }},
      {"SendCrystalLog(ProfileFrame_Monster, 0, 7)",
       [&] {
         Session::Current().GameStep = GameStep::InGame;
         Resources::SetRewardReceivedPopup(
             rewards, "ProfileFrame_Monster", [] { ADD_FAILURE(); }, true);
       }},
      {"",  // the program ends during the battle
       [&] {
         collectInBattle();
         game.Stop();
         Start();
       }},
  };
  for (const auto& [log, grant] : grantFunctions) {
    // Each way begins with an empty store. Otherwise the 150 gold granted by the way before would
    // add to its own.
    KeyValueStore::Get().Clear();
    Start();
    PlayerResources().CurrentStoneType = HeroStone_Water;
    game.reports.clear();
    grant();
    SCOPED_TRACE(log);
    EXPECT_EQ(PlayerResources().GetCurrency(Gold), 150);
    EXPECT_EQ(PlayerResources().GetCurrency(Crystal), 7);
    EXPECT_EQ(PlayerResources().GetCurrency(HeroStone_Water), 200);
    EXPECT_EQ(Manager::UserHeroData.GetHeroCardCount(CharacterType::Monk), 2);
    EXPECT_EQ(Manager::UserHeroData.GetHeroCardLevel(CharacterType(99)), 0);
    EXPECT_THAT(Manager::UserRiftData.RiftStoneDataDictionary.Keys(), ElementsAre(3, 5));
    EXPECT_THAT(game.reports, Contains(HasSubstr("hero 99")));
    // This check forbids a second crystal log of whatever text, the next one demands the exact
    // text. For an empty text *log is the zero character, so both expect none.
    EXPECT_THAT(game.callbackRecorder.calls, Contains(HasSubstr("SendCrystalLog")).Times(*log ? 1 : 0));
    EXPECT_THAT(game.callbackRecorder.calls, Contains(log).Times(*log ? 1 : 0));
    EXPECT_THAT(GetDelayedAmounts(Gold), IsEmpty());
    EXPECT_THAT(GetBattleAmounts(Gold), IsEmpty());
  }
}

TEST_F(CurrencyTest, IconsFlyWhenTheRewardPopupIsClosed) {
  std::vector<std::pair<CurrencyType, int>> flying;
  std::function<void()> confirm;
  GameCallbacks::Get().FlyIconToCurrencyDisplay = [&](CurrencyType type, int flyingRewardID, Vec2) {
    return flying.emplace_back(type, flyingRewardID), true;
  };
  // Keeps the popup open: its end function is stored and runs only when the test calls confirm().
  GameCallbacks::Get().TryShowRewardPopup = [&](const RewardLists&, const std::string&, std::function<void()> end) {
    return confirm = std::move(end), true;
  };
  bool hasEnded = false;
  Resources::SetRewardReceivedPopup(
      Rewards{{Gold, 2345}, {Crystal, 7}}, "", [&] { hasEnded = flying.empty(); }, true);
  // The gold is split over 11 icons of 2345 / 11 = 213, and the last one also takes the rest: 2345
  // - 10 * 213 = 215. Crystals use 5 icons: four of 1 and one of 3.
  EXPECT_THAT(GetDelayedAmounts(Gold), ElementsAre(213, 213, 213, 213, 213, 213, 213, 213, 213, 213, 215));
  EXPECT_THAT(GetDelayedAmounts(Crystal), ElementsAre(1, 1, 1, 1, 3));
  EXPECT_EQ(PlayerResources().GetCurrency(Gold), 0);
  EXPECT_EQ(PlayerResources().GetRealCurrency(Gold), 2345);
  EXPECT_THAT(flying, IsEmpty());
  confirm();
  EXPECT_TRUE(hasEnded);
  ASSERT_EQ(flying.size(), 16u);

  // An amount that was spent while its icon was flying doesn't arrive, and no amount arrives twice.
  PlayerResources().UseCurrency(Gold, 300, "", {});
  for (const auto& [type, flyingRewardID] : flying)
    if (type == Gold) PlayerResources().RemoveDelayedCurrency(type, flyingRewardID);
  for (const auto& [type, flyingRewardID] : flying)
    if (type == Gold) PlayerResources().RemoveDelayedCurrency(type, flyingRewardID);
  EXPECT_EQ(PlayerResources().GetCurrency(Gold), 2045);
  EXPECT_EQ(Manager::UserStatData.GetGetCurrency(Gold), 2045);

  // Icons that were flying when the program ended have arrived at the next start.
  game.Stop();
  Start();
  EXPECT_EQ(PlayerResources().GetCurrency(Crystal), 7);
  EXPECT_THAT(GetDelayedAmounts(Crystal), IsEmpty());

  GameCallbacks::Get().FlyIconToCurrencyDisplay = nullptr;

  // Only the rewards of the ingredient and stone dungeons can be doubled.
  Resources::OnRewardEffect(Resources::DoubleGrantedIngredientsAndStones(
                                {{Ingd_1003, {10, 5}}, {HeroStone_Fire, {3}}, {HeroStone, {4}}, {Gold, {9}}}, ""),
                            {});
  EXPECT_EQ(PlayerResources().GetCurrency(Ingd_1003), 15);
  EXPECT_EQ(PlayerResources().GetCurrency(HeroStone_Fire), 3);
  EXPECT_EQ(PlayerResources().GetCurrency(Gold), 2045);
}

TEST_F(CurrencyTest, ServerCanRemoveCurrency) {
  PlayerResources().AddCurrency(Gold, 10);
  PlayerResources().AddDelayedCurrency(Gold, 1, 20);
  PlayerResources().AddInGameRewardCurrency(Gold, 5);
  // Takes the 10 of the main amount and 5 of the flying 20.
  PlayerResources().RemoveCurrency(Gold, 15);
  EXPECT_EQ(PlayerResources().GetCurrency(Gold), 0);
  EXPECT_THAT(GetDelayedAmounts(Gold), ElementsAre(15));
  // Asking for more than there is takes what it can and stops at zero. Battle rewards are out of
  // its reach, so their 5 remain.
  PlayerResources().RemoveCurrency(Gold, 1000);
  EXPECT_EQ(PlayerResources().GetRealCurrency(Gold), 5);
  PlayerResources().AddInGameRewardCurrency(None, 5);
  EXPECT_THAT(game.reports, Contains(HasSubstr("Type is null")));
}

TEST_F(CurrencyTest, FeaturedStoneChangesEachHour) {
  const int now = TimeManager::GetCurrentTime(true), hour = 3600;
  // A change is due at the saved time and each hour after it. At 2.5 hours late, those of hours 0,
  // 1 and 2 have been missed, so 3 steps follow; 4.2 hours give 5 steps, which lead back to
  // HeroStone_Normal. The next change keeps the old rhythm: it comes half an hour from now in the
  // first case, not a full hour.
  for (const auto& [secondsLate, steps, stone] : {std::tuple{5 * hour / 2, 3, HeroStone_Fire},
                                                  {21 * hour / 5, 5, HeroStone_Normal},
                                                  {1, 1, HeroStone_Electric}}) {
    PlayerResources().CurrentStoneType = HeroStone_Normal;
    Manager::SetHeroStoneChangeTime(now - secondsLate);
    PlayerResources().ChangeStoneType();
    EXPECT_EQ(PlayerResources().CurrentStoneType, stone);
    EXPECT_EQ(Manager::HeroStoneChangeTime(), now - secondsLate + steps * hour);
  }
  PlayerResources().CurrentStoneType = HeroStone_Grass;
  PlayerResources().ChangeResetStoneType();
  EXPECT_EQ(PlayerResources().CurrentStoneType, HeroStone_Normal);
  EXPECT_EQ(Manager::HeroStoneChangeTime(), now + hour);
}

// Simulates a year in which amounts are added and spent in all ways, with restarts and killed programs. No amount may
// be lost or created.
TEST_F(CurrencyTest, AmountsAlwaysAddUp) {
  const std::vector types = {Gold, Gem, Crystal, HeroTicket_Gold, Ingd_2001};
  OrderedMap<CurrencyType, BigInteger> owned;
  std::vector<std::pair<CurrencyType, int>> flying;
  const auto setFlyFunction = [&] {
    GameCallbacks::Get().FlyIconToCurrencyDisplay = [&](CurrencyType type, int flyingRewardID, Vec2) {
      // IDs divisible by 3 refuse to fly. The game must then deal with the amount itself, and it
      // must still count in the total.
      if (flyingRewardID % 3) flying.emplace_back(type, flyingRewardID);
      return flyingRewardID % 3 != 0;
    };
  };
  setFlyFunction();
  // The fixed seed repeats the same year on each run, so a failure can be reproduced.
  Random random(7);
  for (int day = 1; day <= 365; ++day) {
    for (int i = 0; i < 40; ++i) {
      const CurrencyType type = random.Pick(types);
      // The largest power grows with the days, up to 365 / 12 = 30, far beyond what 64 bits hold.
      const BigInteger amount = BigInteger(random.Int(1, 1000)) * BigInteger::Power(10, random.Int(0, day / 12));
      const int action = random.Int(0, 6);
      if (action < 4) owned[type] += amount;
      switch (action) {
        case 0: PlayerResources().AddCurrency(type, amount); break;
        case 1: PlayerResources().AddInGameRewardCurrency(type, amount); break;
        case 2: Resources::SetRewardReceivedPopup(type, amount, "", {}, true); break;
        case 3: Resources::InGameDirectAddCurrency({{type, {amount / 2, amount - amount / 2}}}, ""); break;
        case 4: {
          const bool canPay = PlayerResources().CheckCurrencyBalance(type, amount);
          EXPECT_EQ(canPay, owned[type] >= amount);
          if (canPay) owned[type] -= amount;
          PlayerResources().UseCurrency(type, amount, "", [&](bool isPaid) { EXPECT_EQ(isPaid, canPay); });
          break;
        }
        case 5:
          // The exchange empties the list before the first icon lands, so that icons which start
          // meanwhile go into the new list and can't disturb this loop.
          for (const auto& [flyingType, id] : std::exchange(flying, {}))
            PlayerResources().RemoveDelayedCurrency(flyingType, id);
          PlayerResources().OnRewardInGameCurrency();
      }
      ASSERT_EQ(PlayerResources().GetRealCurrency(type), owned[type]) << Name(type) << " on day " << day;
    }
    game.callbackRecorder.calls.clear();
    // Days 30, 90, 150 and so on end with a normal stop, days 60, 120 and so on with a kill.
    // Save(true) and the short play must get all data into the store first, because a killed
    // program has no chance to save.
    if (day % 30) continue;
    PlayerResources().Save(true);
    game.world->PlayFor(0.1);
    day % 60 ? game.Stop() : game.Kill();
    Start();
    // The amounts of the old icons have arrived with the start. From here the main amount alone
    // must hold the whole total, with nothing left in the other pools.
    flying.clear();
    for (const CurrencyType type : types) ASSERT_EQ(PlayerResources().GetCurrency(type), owned[type]) << Name(type);
  }
}
