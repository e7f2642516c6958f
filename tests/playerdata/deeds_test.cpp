// Whatever the player does is saved: after each deed, the next start would read what the game holds.
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>

#include "playerdata/game.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/stat_data.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/profile.h"
#include "tables/progress.h"
#include "tables/relic.h"

using testing::IsEmpty;
using testing::Not;
using Manager = UserDataManager;
using enum CharacterType;

namespace {
// Joins a call with its own source text, so that a failure can name the deed. Building the object
// doesn't run the call; that happens in Try().
template <class Call>
struct Deed {
  Deed(const char* text, bool isPaid, Call call) : text(text), isPaid(isPaid), call(std::move(call)) {}
  const char* text;
  bool isPaid;  // what was paid, won or drawn is saved with its frame
  Call call;
};
// The macros take variable arguments because the commas in a deed such as {relic(1), relic(2)}
// would otherwise split it into several. The lambda captures by reference, so it sees the test's
// variables as they are when the deed is played.
#define DEED(...) Deed(#__VA_ARGS__, false, [&] { __VA_ARGS__; })
#define PAID(...) Deed(#__VA_ARGS__, true, [&] { __VA_ARGS__; })

struct DeedsTest : testing::Test {
  // These rows give the deeds something to work on, since a deed that changes nothing fails in
  // Try(). Quest 11, for example, has the goal 3, which AddDailyQuestProgress(11, 3) reaches
  // before the quest's point is claimed.
  DeedsTest() {
    game.Fill<Table_Character>(R"({
      "CharacterData": [{"CharacterType": "Knight"}, {"CharacterType": "Monk"}, {"CharacterType": "Rose"}],
      "CharacterAwakeData": [{"Tier": "Normal", "Level": 0, "NeedCardCount": 2}]})");
    game.Fill<Table_Relic>(R"({
      "RelicInfo": [{"ID": 1002001, "RealID": 2001}, {"ID": 2002001, "RealID": 2001}],
      "RelicUpgrade": [{"Tier": "Normal", "Lv": 1, "Exp": 10}, {"Tier": "Normal", "Lv": 2, "Exp": 30}],
      "RelicSlot": [{"SlotNo": 1, "UnlockLv": 1}]})");
    game.Fill<Table_Achievement>(R"({
      "Common": [{"AchieveCategory": "UseGold", "Step": 1, "GoalCount": "5"}],
      "Chapter": [{"No": 2, "AchieveCategory": "Table", "Step": 1, "GoalCount": "1"}]})");
    game.Fill<Table_Quest>(R"({"DailyAttendance": [{"Day": 1}, {"Day": 14}],
      "DailyQuest": [{"QuestID": 11, "QuestType": "UseGold", "GoalCount": "3"}]})");
    game.Fill<Table_Profile>(R"({
      "Frame": [{"ProfileID": "Frame_1", "Index": 1, "Condition01": "Rift", "Condition02": "9"}]})");
    // Two reward rows are needed: ReceiveNormalReward(1) takes the first and leaves one for
    // ReceiveNormalReward().
    game.Fill<Table_Dungeon>(R"({"DungeonData_InfinityTower": [{"Level": 4}],
      "DungeonData_TowerReward": [{"No": 1, "PassType1": "Gold", "PassValue1": "1"},
                                  {"No": 2, "PassType1": "Gold", "PassValue1": "1"}]})");
    game.Fill<Table_Shop>(R"({
      "GotchaRatio_Special": [{"Level": 1, "Exp": 9}], "GotchaCardCount_Special": [{"Level": 1}],
      "GotchaSpecialGold": [{"Count": 1}, {"Count": 2}],
      "ShopPriceData": [{"ShopID": "Hero_Special_Pity", "PriceValue": "4", "RewardType": "Gold", "RewardValue": "3"}],
      "ShopKeyData": [{"Key": "Shop_Package_Item_01", "ShopID": "items"}],
      "ShopPackageData": [{"ShopID": "items", "BuyCount": 3, "Refill": true, "Cooltime": 100}],
      "DailyShopData": [{"No": 1, "ItemNo": 1, "Ratio": 1, "RewardType": "Gem", "RewardValue_Min": 1,
                         "RewardValue_Max": 1}]})");
    game.Start();
    game.LoadComplete();
    // 43200 is noon in seconds, 12 * 3600. The deed with AddDailyEnergyMails() first moves the
    // clock by two days, so that such a mail falls due.
    GameConfigManager::Instance()->DailyEnergyMailRewards = {{.Title = "noon", .Time = 43200}};
  }

  // The parts that have changed since the last call, and those of them that a start would read as they were before.
  struct Changes {
    // These are views of the names in Manager::Parts(), as are the keys of known, so those names
    // must outlive the fixture.
    std::vector<std::string_view> all, lost;
  };
  Changes TakeChanges(bool isPaid = false) {
    const std::string key = Game::Key();
    Changes changes;
    // A paid deed gets a single frame, in which its own Save(true) must reach the store. SaveAll()
    // would hide a missing true, as it also writes parts that were only marked for a later save.
    // The other deeds may rely on it.
    isPaid ? game.world->Frame(0.001) : Manager::Instance()->SaveAll();
    for (const SaveInfo& part : Manager::Parts()) {
      const std::string held = WritePart(part);
      // The exchange puts the new text into known and returns the old one for the comparison. This
      // happens for lost parts too, so the next deed is measured against the state that this one
      // left.
      if (held == std::exchange(known[part.name], held)) continue;
      changes.all.push_back(part.name);
      // The store holds encrypted text, so it is decrypted with the game's key first. If it then
      // equals the held text, a start would read the current state.
      if (AES256Cipher::AES_decrypt(Store::Get().GetText(part.name), key) == held) continue;
      changes.lost.push_back(part.name);
      part.UserSaveData.Save(false);
    }
    Manager::Instance()->SaveAll();  // the next deed is not to blame
    return changes;
  }

  // The fold over the comma operator plays the deeds from left to right, each one finished and
  // checked before the next begins. Many of them rely on what an earlier one left.
  template <class... Calls>
  void Play(const Deed<Calls>&... deeds) {
    (Try(deeds), ...);
  }
  template <class Call>
  void Try(const Deed<Call>& deed) {
    game.world->Frame(0.001);  // what the last one has begun to save
    deed.call();
    const Changes changes = TakeChanges(deed.isPaid);
    EXPECT_THAT(changes.all, Not(IsEmpty())) << deed.text << " did nothing, which shows nothing";
    EXPECT_THAT(changes.lost, IsEmpty()) << deed.text << " changed this without its Save("
                                         << (deed.isPaid ? "true)" : "...)");
    // Collects the source text of the played deeds, in which the end of the test looks for the
    // name of each function that can change data.
    played += deed.text;
  }

  Game game;
  std::map<std::string_view, std::string> known;
  std::string played;
};
// The functions of the player's data that can change it, as their headers tell.
std::vector<std::string> Changers() {
  // These change nothing, or leave it to their callers to save it.
  const std::vector<std::string> others = {"GetLastClearStageNo", "Initialize", "AfterLoad", "AddHero", "AddData",
                                           "CheckLevelUp"};
  // The patterns must match whole lines, so they depend on the headers' layout: a part begins and
  // ends at the left margin, and its members are indented by two spaces. A line "  void
  // AddRiftStone(int id);" yields AddRiftStone. Static functions count only if they return void,
  // and constructors don't match, as they have no return type.
  const std::regex part(R"(struct \w+ : SaveData \{|class PlayerRecord \{)"), end(R"(\};| private:| protected:)"),
      changer(R"(  (?:static void|(?!static )\w[\w:<>,&* ]*) (\w+)\(.*)");
  std::vector<std::string> found;
  // The path is relative, so the test must run in the project's root directory. Elsewhere the
  // iterator throws because the directory is missing.
  for (const auto& entry : std::filesystem::directory_iterator("src/playerdata/owned")) {
    // The parts of player_data.h are changed by PlayerRecord alone.
    if (entry.path().extension() != ".h" || entry.path().filename() == "player_data.h") continue;
    std::ifstream file(entry.path());
    bool isInPart = false;
    std::smatch match;
    // A declaration spread over several lines is joined until its parentheses balance, so that the
    // pattern and the search for ") const" see all of it.
    for (std::string line, more; std::getline(file, line);) {
      while (std::ranges::count(line, '(') > std::ranges::count(line, ')') && std::getline(file, more)) line += more;
      if (std::regex_match(line, part)) isInPart = true;
      if (std::regex_match(line, end)) isInPart = false;
      if (!isInPart || !std::regex_match(line, match, changer) || line.find(") const") != std::string::npos) continue;
      if (!std::ranges::count(others, match[1].str())) found.push_back(match[1]);
    }
  }
  return found;
}
}  // namespace

// All deeds share one game and run in order. Moving or dropping one can leave a later one with
// nothing to do, and a new value must differ from the one held at that moment, or the deed fails
// as one that did nothing.
TEST_F(DeedsTest, EachIsSaved) {
  using enum StageType;
  using enum QuestType;
  using enum UserEventType;
  using InAppProduct::Shop_Package_HeroGrowth_01, InAppProduct::Shop_Package_Item_01;
  constexpr CurrencyType Gold = CurrencyType::Gold, Bell = CurrencyType::HeroTicket_Gold;
  auto& options = Manager::UserOptionData;
  auto& shop = Manager::UserShopData;
  auto& resources = Manager::UserResourceData;
  auto& heroes = Manager::UserHeroData;
  auto& relics = Manager::UserRelicData;
  auto& diner = Manager::UserRestaurantData;
  auto& daily = Manager::UserDailyQuestData;
  auto& goals = Manager::UserAchievementData;
  auto& calendar = Manager::UserAttendanceData;
  auto& mails = Manager::UserMailData;
  auto& stats = Manager::UserStatData;
  auto& rift = Manager::UserRiftData;
  auto& tower = Manager::UserInfinityData;
  auto& profile = Manager::UserProfileData;
  const int later = TimeManager::GetCurrentTime(true) + 5000;
  // Looks the key up at each call, since the test doesn't know beforehand which keys new relics
  // get, and positions can shift when relics are removed.
  const auto relic = [&](size_t no) { return relics.UserRelicInfoDictionary.Keys()[no]; };
  const MailRewardInfoData mail{.RewardType = MailRewardType::User, .RewardIndex = 7};

  // Sets the starting point. Nothing is known yet, so this call finds the parts changed merely
  // because they are new to it, and its result is dropped.
  TakeChanges();
  Play(DEED(Manager::SetIsCheater(2)), DEED(Manager::SetReview(true)), DEED(Manager::SetAutoCollect(true)),
       DEED(Manager::SetBattleSpeedStep(2)), DEED(Manager::SetName("A")), DEED(Manager::SetFreeChangeName(true)),
       DEED(Manager::SetProfileImageID("A")), DEED(Manager::SetProfileFrameID("A")),
       DEED(Manager::SetProfileNameID("A")), DEED(Manager::SetLevel(4)), DEED(Manager::SetExp(5)),
       DEED(Manager::SetSelectedChapterNo(2)), DEED(Manager::SetSelectedStageNo(3)),
       DEED(Manager::SetLastStagePlayCount(1)), DEED(Manager::AddClearStage(1, 1)), DEED(Manager::AddNewOpenChapter(2)),
       DEED(Manager::ClearNewOpenChapter()), DEED(Manager::SetDungeonLv(Dungeon_InfinityTower, 2)),
       DEED(Manager::AddDungeonLv(Dungeon_InfinityTower, 1)), PAID(Manager::UseDungeonAdsCount(Dungeon_Gold)),
       DEED(Manager::SetEnergyRefillTime(9)), DEED(Manager::SetLastOfflineTime(9)), DEED(Manager::SetLastTouchTime(9)),
       DEED(Manager::SetRestaurantSpeedUpEndTime(9)), DEED(Manager::SetSpecialRecruitTime(9)),
       DEED(Manager::SetHeroStoneChangeTime(9)), DEED(Manager::SetCrystalJarTime(9)),
       DEED(Manager::StartCrystalJarCooldown(9)), DEED(Manager::SetShopRefillTime("A", later)),
       DEED(Manager::SetShopRefillDays("A", 2)), DEED(Manager::StartShopCooldown("B", 5000)),
       DEED(Manager::RemoveShopRefillTime("A")), DEED(Manager::AddClearTutorial(TutorialType::Tutorial_Talent)),
       DEED(Manager::AddTalentLv(TalentUpgradeType::Damage, 1)));
  Play(DEED(options.SetNoti(false)), DEED(options.SetNotiPermission(false)), DEED(options.SetHaptic(false)),
       DEED(options.SetSFX(false)), DEED(options.SetBGM(false)),
       DEED(options.SetAttributeNoti(AttributeType::Fire, true)));
  // Nine cards less the removed one cover the awakening, for which the table asks 2. The card for
  // Rose comes after ClearNewHero(Monk) so that ClearNewHero() has a new hero to clear.
  Play(DEED(heroes.AddHeroCard(Monk, 9)), DEED(heroes.RemoveHeroCard(Monk, 1)), PAID(heroes.UpgradeAwakeHeroCard(Monk)),
       PAID(heroes.UpgradeLevelHeroCard(Monk)), DEED(heroes.UpgradeInfusionLevel(Monk)),
       DEED(heroes.ClearNewHero(Monk)), DEED(heroes.AddHeroCard(Rose, 1)), DEED(heroes.ClearNewHero()),
       DEED(heroes.SetDeckName("A")), DEED(heroes.SwapDeck(1, 1, Monk)), DEED(heroes.AddStageClearHeroInfo()),
       DEED(heroes.SetCurrenctDeckNo(2)));
  // The relic goes into a deck a second time because UnequipRelic has just taken it out, and
  // UnequipRelicAll would find nothing to remove.
  Play(DEED(relics.AddNewRelic(2001, Tier::Normal, true, 1, 0)), DEED(relics.AddRelicCount(1002001, 5)),
       DEED(relics.ClearNewRelic(relic(0))), DEED(relics.ClearNewRelic()), DEED(relics.SwapDeck(2, 1, relic(0))),
       DEED(relics.AddStageClearRelicInfo()), DEED(relics.UnequipRelic(relic(0))),
       DEED(relics.SwapDeck(3, 1, relic(0))), DEED(relics.UnequipRelicAll(relic(0))),
       PAID(relics.UpgradeRelic(relic(0), {relic(1)})), PAID(relics.EvolveRelic(relic(0), {relic(1), relic(2)})),
       DEED(relics.RemoveRelicCount(1002001, 1)));
  Play(DEED(diner.GetOpenFacilityList(5)), DEED(diner.AddOpenFacilityList(FacilityType::Table, 1, 1)),
       DEED(diner.AddTableGold(1, 5)), DEED(diner.CollectTableGold(1)), DEED(game.now += 9, diner.SetLastManageTime()),
       DEED(diner.AddRestaurantTime(9)), DEED(diner.LogRestaurantTime()),
       DEED(diner.OpenRestaurantFood(CurrencyType::Food_1001)), DEED(diner.ClearNewFoodList()),
       DEED(diner.ClearNewFoodListPopup()));
  // Some Get functions are deeds too: asking for a step or count is expected to change what is
  // held. The 9 added for UseGold exceed the goal of 5 in the table before its reward is received.
  Play(PAID(daily.ResetDailyQuest({11})), DEED(daily.AddDailyQuestProgress(11, 3)),
       DEED(daily.AddClaimedDailyQuestPoint(11)), DEED(daily.AddReceiveDailyQuestReward(20)),
       DEED(calendar.AddAttendanceDay()), DEED(calendar.AddReceivedDay(1)),
       DEED(goals.GetAchievementStep(Common, 0, UseGem)), DEED(goals.GetAchievementCount(Chapter, 1, FoodRecipe)),
       DEED(goals.GetTotalCount(Common, 0, MonsterKill)), DEED(goals.AddAchievementCount(Common, 0, UseGold, 9)),
       DEED(goals.ReceiveAchievementReward(Common, 0, UseGold, 5)), DEED(goals.GetAchievementStep(Chapter, 2, Table)),
       DEED(goals.CheckClaimableAchievement(Chapter, 2, Table)), DEED(goals.AddPendingChapterReward(1, 1)),
       DEED(goals.AddReceivedChapterReward(1, 1)));
  // LocalRewardInfoList[0] is read only when its deed runs, after the deed before it has filled
  // the list.
  Play(DEED(mails.AddLocalRewardInfo({}, later)), DEED(mails.RemoveLocalRewardInfo(mails.LocalRewardInfoList[0])),
       DEED(mails.AddReceivedRewardMailInfo(mail)), DEED(mails.AddReceivedRewardMail(MailRewardType::User, 8)),
       DEED(mails.ReceiveMails({mail})), DEED(mails.SetLastRewardMailTime(later)),
       DEED(game.now += 2 * TimeManager::Day, mails.AddDailyEnergyMails()), DEED(mails.RemoveDailyMailsAfter(0)),
       DEED(mails.RefreshReceivedRewardMailInfoList()));
  // The 99 gold outlast the payment of 9 and the removal of 1, so ResetCurrency still has some to
  // clear. Flying and battle rewards are each added twice because each kind is taken away in two
  // ways.
  Play(DEED(resources.AddCurrency(Gold, 99)), PAID(resources.UseCurrency(Gold, 9, "")),
       DEED(resources.RemoveCurrency(Gold, 1)), DEED(resources.ResetCurrency(Gold)),
       DEED(resources.AddDelayedCurrency(Gold, 7, 5)), DEED(resources.RemoveDelayedCurrency(Gold, 7)),
       DEED(resources.AddInGameRewardCurrency(Gold, 5)), DEED(resources.ResetInGameCurrency(Gold)),
       DEED(resources.AddInGameRewardCurrency(Gold, 5)), DEED(resources.OnRewardInGameCurrency()),
       DEED(resources.AddDelayedCurrency(Gold, 7, 5)), DEED(resources.SyncDelayedCurrency()),
       DEED(resources.ChangeStoneType()), DEED(resources.ChangeResetStoneType()));
  Play(DEED(stats.AddUseCurrency(Gold, 1)), DEED(stats.AddGetCurrency(Gold, 1)), DEED(stats.AdddPlayDay()),
       DEED(stats.AddShowRVCount()), DEED(stats.SetBuyInApp()));
  // No deed adds stone 3, so the combinations of stones 1 and 2 must have made it before
  // RemoveRiftStone(3) can change anything.
  Play(DEED(rift.AddRiftStone(1)), DEED(rift.UseRiftStone({1})), DEED(rift.AddRiftStone(1)), DEED(rift.AddRiftStone(1)),
       PAID(rift.CombineRiftStone({1})), DEED(rift.AddRiftStone(2)), PAID(rift.CombineAllRiftStone()),
       DEED(rift.RemoveRiftStone(3)), DEED(rift.ResetWeekInfo(3)), DEED(rift.SetRiftRank(9)),
       DEED(rift.SetRiftRankRecordFromServer(8, 50)), DEED(rift.SetRiftPoint(60)), DEED(rift.RemoveRiftPoint(1)),
       DEED(rift.SetTopRiftRank(8)), DEED(rift.SetRiftLevel(3)), PAID(rift.AddUnsentPoint(5)),
       PAID(rift.AddRiftPoint(4)), PAID(rift.SetSentPoint(2)), PAID(rift.RemoveUnsentPoint(1)),
       PAID(rift.AddLocalPoint(6)), PAID(rift.MoveLocalPointToUnsent(4, 9)), PAID(rift.AddClaim({3, 1, 5})),
       PAID(rift.RemoveClaim(3)), PAID(rift.EndWeek()), DEED(rift.ReopenWeeks(2)), DEED(rift.MoveWeek(7)));
  Play(DEED(tower.SetInfinityTowerRank(3)), DEED(tower.SetOnServer()), DEED(tower.SetClearCharacterList({Monk})),
       DEED(tower.ReceiveNormalReward(1)), DEED(tower.ReceiveNormalReward()),
       DEED(resources.AddCurrency(CurrencyType::InfinityTowerPass01, 1)), DEED(tower.ReceivePassReward(1, 1)),
       DEED(tower.ReceivePassRewardAll({})), DEED(tower.ResetReceivedPassReward()));
  Play(DEED(profile.CheckProfileReward(ProfileConditionType::Rift)), DEED(profile.AddAvatar(Oni)),
       DEED(profile.AddFrame("A")), DEED(profile.AddName("A")), DEED(profile.ClearNewProfileAvatar()),
       DEED(profile.ClearNewProfileFrame()), DEED(profile.ClearNewProfileName()), DEED(profile.RemoveFrame("A")),
       DEED(profile.RemoveName("A")));
  // The daily shop is emptied inside the deed that calls GetDailyShopInfo(1), so that its item
  // must be drawn anew and saved with the frame.
  Play(PAID(shop.RerollSpecialRecruit()), PAID(shop.SetHeroSpecialRecruitSelected(1, 1, 5)),
       DEED(shop.SetSpecialRecruitState(false)), DEED(shop.AddSpecialRecruitExp(5)),
       DEED(shop.AddSpecialRecruitGoldCount()), DEED(shop.UseSpecialRecruitPityCount({})),
       DEED(shop.AddGotchaCount(Bell, 1)), DEED(shop.ResetGotchaCount(Bell)),
       DEED(shop.SetOpenDungeonPackagePopup(Dungeon_Gold)), DEED(shop.ResetDungeonPackagePopup()),
       DEED(shop.AddAdsCount()), DEED(shop.ClearAdsCount()),
       DEED(shop.AddHeroGrowthPackage(Shop_Package_HeroGrowth_01)), DEED(shop.GetRemainPackageCount("items")),
       DEED(shop.BuyPackage("items")), DEED(shop.RefillPackageCount("items")), DEED(shop.ClearPackage("items")),
       DEED(shop.ResetRemainPackageCount("items")), DEED(shop.ResetBuyPackageCount("items")),
       PAID(shop.AddInAppPurchase(Shop_Package_Item_01, 2, true)),
       PAID(shop.UseInAppPurchaseCount(Shop_Package_Item_01, 1)), DEED(shop.SetActiveCrystalJar(true)),
       DEED(shop.SetCrstalJarStep(1)), DEED(shop.SetTimeLimitCrystalJar()), DEED(shop.SetTimeOverCrystalJar()),
       DEED(shop.SoldOutDailyShopItem(1)), DEED(shop.ResetDailyShopInfo()), DEED(shop.UseResetCount(true)),
       DEED(shop.ResetDailyShopCount()), PAID(shop.DailyShopInfoDIctionary.clear(), shop.GetDailyShopInfo(1)),
       DEED(shop.AddLevelPassReceivedReward(1, 1)), DEED(shop.ResetLevelPassReceivedReward()));
  // Nine days are sure to cross the start of a week, so the reset meets a new week as well as a
  // new day.
  Play(PAID(game.now += 9 * TimeManager::Day, Manager::DailyReset()));
  const std::vector<std::string> changers = Changers();
  // Guards the loop below: if the headers' layout changed and the patterns matched nothing, the
  // loop would pass without having checked a function.
  EXPECT_GT(changers.size(), 100u);
  // The word boundary keeps a longer name that ends alike from counting. The search goes by name
  // alone, so where two parts share one, as heroes and relics do with SwapDeck, a single deed
  // satisfies it and the other must be added by hand.
  for (const std::string& function : changers)
    EXPECT_TRUE(std::regex_search(played, std::regex("\\b" + function + "\\(")))
        << function << " isn't const, so it can change the player's data. Add it to these deeds";
}
