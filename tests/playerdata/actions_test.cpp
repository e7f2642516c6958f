// Checks that each action of the player is saved: after it, the store has the same data as the game.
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
// One change to the player's data, wrapped so that the test can make it later and name it in a
// message. The macros below build these, and CheckAction runs them. The constructor deduces the
// type of the call, so a lambda is kept as it is, without a std::function.
template <class Call>
struct Action {
  Action(const char* text, bool isDirect, Call call) : text(text), isDirect(isDirect), call(std::move(call)) {}
  // Points at the string literal which the macro makes from its arguments, so nobody has to own
  // it. It is used for the failure messages and, joined into calledActions, for finding functions
  // that have no action.
  const char* text;
  bool isDirect;  // whether the action must be saved in its frame, because the player has paid, won or rolled something
  Call call;
};
// The arguments are evaluated when the action runs, not when the list of actions is built. So
// relic(0) or LocalRewardInfoList[0] sees what the earlier actions have left. The variadic form
// allows a comma outside parentheses, as in game.now += 9, restaurant.SetLastManageTime().
#define PLAYER_ACTION(...) Action(#__VA_ARGS__, false, [&] { __VA_ARGS__; })
#define DIRECT_ACTION(...) Action(#__VA_ARGS__, true, [&] { __VA_ARGS__; })

// Judges an action by the difference it makes: lastJson holds the parts as they were after the
// previous action, and TakeChanges compares the game with it and then with the store. All actions
// share one game, so later ones build on the state that earlier ones leave, and they can't be
// reordered freely.
struct ActionsTest : testing::Test {
  ActionsTest() {
    // The awake step needs 2 cards. The actions add 9 cards of Monk and remove 1, so 8 are there
    // when UpgradeAwakeHeroCard runs.
    game.FillTable<Table_Character>(R"({
      "CharacterData": [{"CharacterType": "Knight"}, {"CharacterType": "Monk"}, {"CharacterType": "Rose"}],
      "CharacterAwakeData": [{"Tier": "Normal", "Level": 0, "NeedCardCount": 2}]})");
    // Both rows share the RealID 2001. The actions pass this RealID to AddNewRelic, but the ID
    // 1002001 to AddRelicCount and RemoveRelicCount.
    game.FillTable<Table_Relic>(R"({
      "RelicInfo": [{"ID": 1002001, "RealID": 2001}, {"ID": 2002001, "RealID": 2001}],
      "RelicUpgrade": [{"Tier": "Normal", "Lv": 1, "Exp": 10}, {"Tier": "Normal", "Lv": 2, "Exp": 30}],
      "RelicSlot": [{"SlotNo": 1, "UnlockLv": 1}]})");
    // The UseGold goal of 5 is passed by the 9 that AddAchievementCount adds, before
    // ReceiveAchievementReward is called with 5.
    game.FillTable<Table_Achievement>(R"({
      "Common": [{"AchieveCategory": "UseGold", "Step": 1, "GoalCount": "5"}],
      "Chapter": [{"No": 2, "AchieveCategory": "Table", "Step": 1, "GoalCount": "1"}]})");
    // AddDailyQuestProgress(11, 3) reaches the goal of 3 exactly, so quest 11 is complete when its
    // points are claimed.
    game.FillTable<Table_Quest>(R"({"DailyAttendance": [{"Day": 1}, {"Day": 14}],
      "DailyQuest": [{"QuestID": 11, "QuestType": "UseGold", "GoalCount": "3"}]})");
    game.FillTable<Table_Profile>(R"({
      "Frame": [{"ProfileID": "Frame_1", "Index": 1, "Condition01": "Rift", "Condition02": "9"}]})");
    // Two tower rewards are needed: after ReceivePassReward(1, 1) has taken the first,
    // ReceivePassRewardAll must still find one, or it would change nothing and fail the check.
    game.FillTable<Table_Dungeon>(R"({"DungeonData_InfinityTower": [{"Level": 4}],
      "DungeonData_TowerReward": [{"No": 1, "PassType1": "Gold", "PassValue1": "1"},
                                  {"No": 2, "PassType1": "Gold", "PassValue1": "1"}]})");
    // The package actions use the ShopID "items", while the purchase actions use the product
    // Shop_Package_Item_01, which ShopKeyData maps to the same package.
    game.FillTable<Table_Shop>(R"({
      "GotchaRatio_Special": [{"Level": 1, "Exp": 9}], "GotchaCardCount_Special": [{"Level": 1}],
      "GotchaSpecialGold": [{"Count": 1}, {"Count": 2}],
      "ShopPriceData": [{"ShopID": "Hero_Special_Pity", "PriceValue": "4", "RewardType": "Gold", "RewardValue": "3"}],
      "ShopKeyData": [{"Key": "Shop_Package_Item_01", "ShopID": "items"}],
      "ShopPackageData": [{"ShopID": "items", "BuyCount": 3, "Refill": true, "Cooltime": 100}],
      "DailyShopData": [{"No": 1, "ItemNo": 1, "Ratio": 1, "RewardType": "Gem", "RewardValue_Min": 1,
                         "RewardValue_Max": 1}]})");
    game.Start();
    game.LoadComplete();
    // Noon is 12 * 3600 = 43200 seconds into the day. AddDailyEnergyMails needs a configured mail,
    // or that action would have nothing to add.
    GameConfigManager::Instance()->DailyEnergyMailRewards = {{.Title = "noon", .Time = 43200}};
  }

  // The parts that have changed since the last call, and those of them whose changes weren't saved.
  struct Changes {
    // The views point at the names of the parts, as the keys of lastJson do, so these names must
    // live at least as long as the fixture.
    std::vector<std::string_view> all, unsaved;
  };
  // Finds the changed parts by comparing their JSON with lastJson, then decrypts what the store
  // has for them and compares that too. Afterwards it remembers and saves everything, so that the
  // next call sees just what happens in between. A part can be in both lists, and those in unsaved
  // are always in all.
  Changes TakeChanges(bool isDirect = false) {
    const std::string key = GameFixture::GetSaveKey();
    Changes changes;
    // A direct action gets a single short frame, in which its data must reach the store by itself.
    // For other actions it's enough that they have asked for a save, which SaveAll then carries
    // out without waiting.
    isDirect ? game.world->PlayFrame(0.001) : Manager::Instance()->SaveAll();
    for (const SaveInfo& part : Manager::GetPlayerDataParts()) {
      const std::string json = GetPartAsJson(part);
      // The exchange compares with the old JSON and stores the new one in a single step, so
      // lastJson is up to date even for parts that are skipped here. A part without an entry is
      // compared with an empty string and counts as changed.
      if (json == std::exchange(lastJson[part.name], json)) continue;
      changes.all.push_back(part.name);
      // Compares the content and not a flag, so a part that was saved with outdated data is
      // reported as well.
      if (AES256Cipher::AES_decrypt(KeyValueStore::Get().GetText(part.name), key) == json) continue;
      changes.unsaved.push_back(part.name);
      part.UserSaveData.Save(false);
    }
    Manager::Instance()->SaveAll();  // so that the next action isn't blamed for this change
    return changes;
  }

  // The fold over the comma operator runs the actions from left to right, as they are listed. The
  // Action objects are temporaries of the caller's statement, which live until the last of them
  // has run.
  template <class... Calls>
  void CheckActions(const Action<Calls>&... actions) {
    (CheckAction(actions), ...);
  }
  template <class Call>
  void CheckAction(const Action<Call>& action) {
    game.world->PlayFrame(0.001);  // finishes saving the last action
    action.call();
    const Changes changes = TakeChanges(action.isDirect);
    // Guards the test itself. An action that sets a value which is already there would pass the
    // check for unsaved parts without testing anything, so each action needs a value that differs
    // from the current one.
    EXPECT_THAT(changes.all, Not(IsEmpty())) << action.text << " changed nothing, so it tests nothing";
    EXPECT_THAT(changes.unsaved, IsEmpty())
        << action.text << " changed these parts without calling Save(" << (action.isDirect ? "true)" : "...)");
    // Added even if the checks above have failed, so that a wrongly saved function isn't reported
    // as missing from the actions too.
    calledActions += action.text;
  }

  GameFixture game;
  // The JSON of each part at the end of the last TakeChanges, by the name of the part.
  std::map<std::string_view, std::string> lastJson;
  std::string calledActions;
};
// The functions in the headers of the player's data that can change it.
std::vector<std::string> GetChangingFunctions() {
  // These functions change nothing, or their callers save the change.
  const std::vector<std::string> ignoredFunctions = {
      "GetLastClearStageNo", "Initialize", "AfterLoad", "AddHero", "AddData", "CheckLevelUp"};
  // These patterns must match a whole line, so they depend on how the headers are formatted. A
  // part ends at "};" in the first column or at its first private or protected section. Functions
  // are found at an indent of exactly two spaces: "  void SetName(" gives SetName, while
  // constructors, deeper lines and static functions that return a value don't match.
  const std::regex partStart(R"(struct \w+ : SaveData \{|class PlayerRecord \{)"),
      partEnd(R"(\};| private:| protected:)"),
      changingFunction(R"(  (?:static void|(?!static )\w[\w:<>,&* ]*) (\w+)\(.*)");
  std::vector<std::string> functions;
  // The path is relative, so the test must run in the directory that contains src. If the folder
  // isn't found, the iterator throws and the test fails.
  for (const auto& entry : std::filesystem::directory_iterator("src/playerdata/owned")) {
    // Only PlayerRecord changes the parts of player_data.h.
    if (entry.path().extension() != ".h" || entry.path().filename() == "player_data.h") continue;
    std::ifstream file(entry.path());
    bool isInPart = false;
    std::smatch match;
    for (std::string line, nextLine; std::getline(file, line);) {
      // Joins a declaration that is split over several lines until its parentheses are balanced.
      // Otherwise a const after the last parameter would be overlooked, and the function would
      // count as a changing one. At the end of the file the second getline fails and ends the
      // loop.
      while (std::ranges::count(line, '(') > std::ranges::count(line, ')') && std::getline(file, nextLine))
        line += nextLine;
      if (std::regex_match(line, partStart)) isInPart = true;
      if (std::regex_match(line, partEnd)) isInPart = false;
      // A const member function can't change the fields of its part, so it needs no action.
      if (!isInPart || !std::regex_match(line, match, changingFunction) || line.find(") const") != std::string::npos)
        continue;
      // Just the name is kept, without its class or parameters. Overloads and functions with the
      // same name in different parts are therefore satisfied by one action, so add an action for
      // each by hand.
      if (!std::ranges::count(ignoredFunctions, match[1].str())) functions.push_back(match[1]);
    }
  }
  return functions;
}
}  // namespace

// Runs the actions in groups, one for each area of the data, then compares the functions found in
// the headers with the texts of the actions. Within a group, an action often prepares the next
// one: something must be added before it can be cleared, used or removed.
TEST_F(ActionsTest, EveryChangeIsSaved) {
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
  auto& restaurant = Manager::UserRestaurantData;
  auto& daily = Manager::UserDailyQuestData;
  auto& achievements = Manager::UserAchievementData;
  auto& attendance = Manager::UserAttendanceData;
  auto& mails = Manager::UserMailData;
  auto& stats = Manager::UserStatData;
  auto& rift = Manager::UserRiftData;
  auto& tower = Manager::UserInfinityData;
  auto& profile = Manager::UserProfileData;
  // Must still be ahead when the mail actions use it. Before them the actions move the clock by 9,
  // far less than 5000.
  const int later = TimeManager::GetCurrentTime(true) + 5000;
  // Looks the key up again at each use, so relic(1) can be a different relic once an action has
  // used some up.
  const auto relic = [&](size_t no) { return relics.UserRelicInfoDictionary.Keys()[no]; };
  const MailRewardInfoData mail{.RewardType = MailRewardType::User, .RewardIndex = 7};

  // Takes the starting state as the baseline. Without this call, lastJson would be empty, and the
  // first action would be credited with changes in all parts.
  TakeChanges();
  // Order matters for the pairs: ClearNewOpenChapter needs the chapter that AddNewOpenChapter
  // adds, and RemoveShopRefillTime("A") needs the time set for "A". The tower level becomes 2 + 1
  // = 3 here, which the tower actions further down rely on.
  CheckActions(
      PLAYER_ACTION(Manager::SetIsCheater(2)), PLAYER_ACTION(Manager::SetReview(true)),
      PLAYER_ACTION(Manager::SetAutoCollect(true)), PLAYER_ACTION(Manager::SetBattleSpeedStep(2)),
      PLAYER_ACTION(Manager::SetName("A")), PLAYER_ACTION(Manager::SetFreeChangeName(true)),
      PLAYER_ACTION(Manager::SetProfileImageID("A")), PLAYER_ACTION(Manager::SetProfileFrameID("A")),
      PLAYER_ACTION(Manager::SetProfileNameID("A")), PLAYER_ACTION(Manager::SetLevel(4)),
      PLAYER_ACTION(Manager::SetExp(5)), PLAYER_ACTION(Manager::SetSelectedChapterNo(2)),
      PLAYER_ACTION(Manager::SetSelectedStageNo(3)), PLAYER_ACTION(Manager::SetLastStagePlayCount(1)),
      PLAYER_ACTION(Manager::AddClearStage(1, 1)), PLAYER_ACTION(Manager::AddNewOpenChapter(2)),
      PLAYER_ACTION(Manager::ClearNewOpenChapter()), PLAYER_ACTION(Manager::SetDungeonLv(Dungeon_InfinityTower, 2)),
      PLAYER_ACTION(Manager::AddDungeonLv(Dungeon_InfinityTower, 1)),
      DIRECT_ACTION(Manager::UseDungeonAdsCount(Dungeon_Gold)), PLAYER_ACTION(Manager::SetEnergyRefillTime(9)),
      PLAYER_ACTION(Manager::SetLastOfflineTime(9)), PLAYER_ACTION(Manager::SetLastTouchTime(9)),
      PLAYER_ACTION(Manager::SetRestaurantSpeedUpEndTime(9)), PLAYER_ACTION(Manager::SetSpecialRecruitTime(9)),
      PLAYER_ACTION(Manager::SetHeroStoneChangeTime(9)), PLAYER_ACTION(Manager::SetCrystalJarTime(9)),
      PLAYER_ACTION(Manager::StartCrystalJarCooldown(9)), PLAYER_ACTION(Manager::SetShopRefillTime("A", later)),
      PLAYER_ACTION(Manager::SetRemainingCooldownDays("A", 2)), PLAYER_ACTION(Manager::StartShopCooldown("B", 5000)),
      PLAYER_ACTION(Manager::RemoveShopRefillTime("A")),
      PLAYER_ACTION(Manager::AddClearTutorial(TutorialType::Tutorial_Talent)),
      PLAYER_ACTION(Manager::AddTalentLv(TalentUpgradeType::Damage, 1)));
  // Each value must be the opposite of the one in a new game, or the action changes nothing.
  CheckActions(PLAYER_ACTION(options.SetNoti(false)), PLAYER_ACTION(options.SetNotiPermission(false)),
               PLAYER_ACTION(options.SetHaptic(false)), PLAYER_ACTION(options.SetSFX(false)),
               PLAYER_ACTION(options.SetBGM(false)),
               PLAYER_ACTION(options.SetAttributeNoti(AttributeType::Fire, true)));
  // Rose is added after ClearNewHero(Monk), so that ClearNewHero() without an argument still finds
  // a new hero to clear.
  CheckActions(PLAYER_ACTION(heroes.AddHeroCard(Monk, 9)), PLAYER_ACTION(heroes.RemoveHeroCard(Monk, 1)),
               DIRECT_ACTION(heroes.UpgradeAwakeHeroCard(Monk)), DIRECT_ACTION(heroes.UpgradeLevelHeroCard(Monk)),
               PLAYER_ACTION(heroes.UpgradeInfusionLevel(Monk)), PLAYER_ACTION(heroes.ClearNewHero(Monk)),
               PLAYER_ACTION(heroes.AddHeroCard(Rose, 1)), PLAYER_ACTION(heroes.ClearNewHero()),
               PLAYER_ACTION(heroes.SetDeckName("A")), PLAYER_ACTION(heroes.SwapDeck(1, 1, Monk)),
               PLAYER_ACTION(heroes.AddStageClearHeroInfo()), PLAYER_ACTION(heroes.SetCurrenctDeckNo(2)));
  // The added relics must last for the whole group: as material for UpgradeRelic and EvolveRelic,
  // and for the one removed at the end. SwapDeck comes twice, because UnequipRelic and
  // UnequipRelicAll both need an equipped relic.
  CheckActions(PLAYER_ACTION(relics.AddNewRelic(2001, Tier::Normal, true, 1, 0)),
               PLAYER_ACTION(relics.AddRelicCount(1002001, 5)), PLAYER_ACTION(relics.ClearNewRelic(relic(0))),
               PLAYER_ACTION(relics.ClearNewRelic()), PLAYER_ACTION(relics.SwapDeck(2, 1, relic(0))),
               PLAYER_ACTION(relics.AddStageClearRelicInfo()), PLAYER_ACTION(relics.UnequipRelic(relic(0))),
               PLAYER_ACTION(relics.SwapDeck(3, 1, relic(0))), PLAYER_ACTION(relics.UnequipRelicAll(relic(0))),
               DIRECT_ACTION(relics.UpgradeRelic(relic(0), {relic(1)})),
               DIRECT_ACTION(relics.EvolveRelic(relic(0), {relic(1), relic(2)})),
               PLAYER_ACTION(relics.RemoveRelicCount(1002001, 1)));
  // GetOpenFacilityList is listed although it reads, because it isn't const and its first call for
  // a number changes the data. The clock moves before SetLastManageTime, so that the new time
  // differs from the stored one.
  CheckActions(PLAYER_ACTION(restaurant.GetOpenFacilityList(5)),
               PLAYER_ACTION(restaurant.AddOpenFacilityList(FacilityType::Table, 1, 1)),
               PLAYER_ACTION(restaurant.AddTableGold(1, 5)), PLAYER_ACTION(restaurant.CollectTableGold(1)),
               PLAYER_ACTION(game.now += 9, restaurant.SetLastManageTime()),
               PLAYER_ACTION(restaurant.AddRestaurantTime(9)), PLAYER_ACTION(restaurant.LogRestaurantTime()),
               PLAYER_ACTION(restaurant.OpenRestaurantFood(CurrencyType::Food_1001)),
               PLAYER_ACTION(restaurant.ClearNewFoodList()), PLAYER_ACTION(restaurant.ClearNewFoodListPopup()));
  // The getters for steps and counts change the data when they are first asked for an entry.
  // That's why each of them asks for a different combination of type, number and event, before any
  // other action touches it.
  CheckActions(DIRECT_ACTION(daily.ResetDailyQuest({11})), PLAYER_ACTION(daily.AddDailyQuestProgress(11, 3)),
               PLAYER_ACTION(daily.AddClaimedDailyQuestPoint(11)), PLAYER_ACTION(daily.AddReceiveDailyQuestReward(20)),
               PLAYER_ACTION(attendance.AddAttendanceDay()), PLAYER_ACTION(attendance.AddReceivedDay(1)),
               PLAYER_ACTION(achievements.GetAchievementStep(Common, 0, UseGem)),
               PLAYER_ACTION(achievements.GetAchievementCount(Chapter, 1, FoodRecipe)),
               PLAYER_ACTION(achievements.GetTotalAchievementCount(Common, 0, MonsterKill)),
               PLAYER_ACTION(achievements.AddAchievementCount(Common, 0, UseGold, 9)),
               PLAYER_ACTION(achievements.ReceiveAchievementReward(Common, 0, UseGold, 5)),
               PLAYER_ACTION(achievements.GetAchievementStep(Chapter, 2, Table)),
               PLAYER_ACTION(achievements.CheckClaimableAchievement(Chapter, 2, Table)),
               PLAYER_ACTION(achievements.AddPendingChapterReward(1, 1)),
               PLAYER_ACTION(achievements.AddReceivedChapterReward(1, 1)));
  // RemoveLocalRewardInfo takes the mail added just before. The clock moves two days ahead so that
  // daily mails are due, which RemoveDailyMailsAfter(0) can then remove.
  CheckActions(PLAYER_ACTION(mails.AddLocalRewardInfo({}, later)),
               PLAYER_ACTION(mails.RemoveLocalRewardInfo(mails.LocalRewardInfoList[0])),
               PLAYER_ACTION(mails.AddReceivedRewardMailInfo(mail)),
               PLAYER_ACTION(mails.AddReceivedRewardMail(MailRewardType::User, 8)),
               PLAYER_ACTION(mails.MarkMailsAsClaimed({mail})), PLAYER_ACTION(mails.SetLastRewardMailTime(later)),
               PLAYER_ACTION(game.now += 2 * TimeManager::Day, mails.AddDailyEnergyMails()),
               PLAYER_ACTION(mails.RemoveDailyMailsAfter(0)), PLAYER_ACTION(mails.RefreshReceivedRewardMailInfoList()));
  // Gold goes 99 - 9 - 1 = 89 before ResetCurrency clears it. Delayed and in-game currency are
  // added twice, since each can leave in two ways: removed or synced, reset or rewarded.
  CheckActions(
      PLAYER_ACTION(resources.AddCurrency(Gold, 99)), DIRECT_ACTION(resources.UseCurrency(Gold, 9, "")),
      PLAYER_ACTION(resources.RemoveCurrency(Gold, 1)), PLAYER_ACTION(resources.ResetCurrency(Gold)),
      PLAYER_ACTION(resources.AddDelayedCurrency(Gold, 7, 5)), PLAYER_ACTION(resources.RemoveDelayedCurrency(Gold, 7)),
      PLAYER_ACTION(resources.AddInGameRewardCurrency(Gold, 5)), PLAYER_ACTION(resources.ResetInGameCurrency(Gold)),
      PLAYER_ACTION(resources.AddInGameRewardCurrency(Gold, 5)), PLAYER_ACTION(resources.OnRewardInGameCurrency()),
      PLAYER_ACTION(resources.AddDelayedCurrency(Gold, 7, 5)), PLAYER_ACTION(resources.SyncDelayedCurrency()),
      PLAYER_ACTION(resources.ChangeStoneType()), PLAYER_ACTION(resources.ChangeResetStoneType()));
  CheckActions(PLAYER_ACTION(stats.AddUseCurrency(Gold, 1)), PLAYER_ACTION(stats.AddGetCurrency(Gold, 1)),
               PLAYER_ACTION(stats.AdddPlayDay()), PLAYER_ACTION(stats.AddShowRVCount()),
               PLAYER_ACTION(stats.SetBuyInApp()));
  // The stones form a chain: two of 1 combine into a 2, another 2 makes a pair for
  // CombineAllRiftStone, and RemoveRiftStone(3) takes the result. The claim added as {3, 1, 5} is
  // removed by its first number, and ReopenWeeksFrom needs the week that EndWeek has closed.
  CheckActions(PLAYER_ACTION(rift.AddRiftStone(1)), PLAYER_ACTION(rift.UseRiftStone({1})),
               PLAYER_ACTION(rift.AddRiftStone(1)), PLAYER_ACTION(rift.AddRiftStone(1)),
               DIRECT_ACTION(rift.CombineRiftStone({1})), PLAYER_ACTION(rift.AddRiftStone(2)),
               DIRECT_ACTION(rift.CombineAllRiftStone()), PLAYER_ACTION(rift.RemoveRiftStone(3)),
               PLAYER_ACTION(rift.ResetWeekInfo(3)), PLAYER_ACTION(rift.SetRiftRank(9)),
               PLAYER_ACTION(rift.SetRiftRankRecordFromServer(8, 50)), PLAYER_ACTION(rift.SetRiftPoint(60)),
               PLAYER_ACTION(rift.RemoveRiftPoint(1)), PLAYER_ACTION(rift.SetTopRiftRank(8)),
               PLAYER_ACTION(rift.SetRiftLevel(3)), PLAYER_ACTION(rift.BeginBattle()),
               PLAYER_ACTION(rift.BeginTicketDay(9)), DIRECT_ACTION(rift.AddUnsentPoint(5)),
               DIRECT_ACTION(rift.AddRiftPoint(4)), DIRECT_ACTION(rift.MarkPointsAsSent(2)),
               DIRECT_ACTION(rift.SubtractConfirmedPoints(1)), DIRECT_ACTION(rift.AddAlonePoint(6)),
               DIRECT_ACTION(rift.MoveAlonePointToUnsentPoint(4, 9)), DIRECT_ACTION(rift.AddPendingClaim({3, 1, 5})),
               DIRECT_ACTION(rift.RemovePendingClaim(3)), DIRECT_ACTION(rift.EndWeek()),
               PLAYER_ACTION(rift.ReopenWeeksFrom(2)), PLAYER_ACTION(rift.RenumberCurrentWeek(7)));
  // The pass is bought with a currency of the resource part, so an action of resources stands
  // among those of the tower. It must come before the pass rewards.
  CheckActions(PLAYER_ACTION(tower.SetInfinityTowerRank(3)), PLAYER_ACTION(tower.MarkFloorsAsOnServer()),
               PLAYER_ACTION(tower.SetClearCharacterList({Monk})), PLAYER_ACTION(tower.ReceiveNormalReward(1)),
               PLAYER_ACTION(tower.ReceiveNormalReward()),
               PLAYER_ACTION(resources.AddCurrency(CurrencyType::InfinityTowerPass01, 1)),
               PLAYER_ACTION(tower.ReceivePassReward(1, 1)), PLAYER_ACTION(tower.ReceivePassRewardAll({})),
               PLAYER_ACTION(tower.ResetReceivedPassReward()));
  // The frame and the name "A" are removed last, because the actions that clear the new ones need
  // them.
  CheckActions(PLAYER_ACTION(profile.CheckProfileReward(ProfileConditionType::Rift)),
               PLAYER_ACTION(profile.AddAvatar(Oni)), PLAYER_ACTION(profile.AddFrame("A")),
               PLAYER_ACTION(profile.AddName("A")), PLAYER_ACTION(profile.ClearNewProfileAvatar()),
               PLAYER_ACTION(profile.ClearNewProfileFrame()), PLAYER_ACTION(profile.ClearNewProfileName()),
               PLAYER_ACTION(profile.RemoveFrame("A")), PLAYER_ACTION(profile.RemoveName("A")));
  // GetRemainPackageCount comes first, since asking for a package for the first time creates its
  // entry. The daily items are cleared in the same action as GetDailyShopInfo, so that it has to
  // roll a new one, and a roll must be saved in its frame.
  CheckActions(
      DIRECT_ACTION(shop.RerollSpecialRecruit()), DIRECT_ACTION(shop.SetHeroSpecialRecruitSelected(1, 1, 5)),
      PLAYER_ACTION(shop.SetSpecialRecruitState(false)), PLAYER_ACTION(shop.AddSpecialRecruitExp(5)),
      PLAYER_ACTION(shop.AddSpecialRecruitGoldCount()), PLAYER_ACTION(shop.UseSpecialRecruitPityCount({})),
      PLAYER_ACTION(shop.AddGotchaCount(Bell, 1)), PLAYER_ACTION(shop.ResetGotchaCount(Bell)),
      PLAYER_ACTION(shop.SetOpenDungeonPackagePopup(Dungeon_Gold)), PLAYER_ACTION(shop.ResetDungeonPackagePopup()),
      PLAYER_ACTION(shop.AddAdsCount()), PLAYER_ACTION(shop.ClearAdsCount()),
      PLAYER_ACTION(shop.AddHeroGrowthPackage(Shop_Package_HeroGrowth_01)),
      PLAYER_ACTION(shop.GetRemainPackageCount("items")), PLAYER_ACTION(shop.BuyPackage("items")),
      PLAYER_ACTION(shop.RefillPackageCount("items")), PLAYER_ACTION(shop.ClearPackage("items")),
      PLAYER_ACTION(shop.ResetRemainPackageCount("items")), PLAYER_ACTION(shop.ResetBuyPackageCount("items")),
      DIRECT_ACTION(shop.AddInAppPurchase(Shop_Package_Item_01, 2, true)),
      DIRECT_ACTION(shop.UseInAppPurchaseCount(Shop_Package_Item_01, 1)), PLAYER_ACTION(shop.SetActiveCrystalJar(true)),
      PLAYER_ACTION(shop.SetCrstalJarStep(halfJarStep)), PLAYER_ACTION(shop.SetTimeLimitCrystalJar()),
      PLAYER_ACTION(shop.SetTimeOverCrystalJar()), PLAYER_ACTION(shop.SoldOutDailyShopItem(1)),
      PLAYER_ACTION(shop.ResetDailyShopInfo()), PLAYER_ACTION(shop.UseResetCount(true)),
      PLAYER_ACTION(shop.ResetDailyShopCount()),
      DIRECT_ACTION(shop.DailyShopInfoDIctionary.clear(), shop.GetDailyShopInfo(1)),
      PLAYER_ACTION(shop.AddLevelPassReceivedReward(1, 1)), PLAYER_ACTION(shop.ResetLevelPassReceivedReward()));
  // After nine days the reset is due. It's a direct action, so each part it touches must be in the
  // store one frame later.
  CheckActions(DIRECT_ACTION(game.now += 9 * TimeManager::Day, Manager::DailyReset()));
  const std::vector<std::string> changingFunctions = GetChangingFunctions();
  // If the headers were formatted differently, the patterns might find nothing, and the loop below
  // would pass without checking anything.
  EXPECT_GT(changingFunctions.size(), 100u);
  // The parenthesis in the pattern keeps longer names apart: SetRiftRank isn't satisfied by
  // SetRiftRankRecordFromServer(.
  for (const std::string& function : changingFunctions)
    EXPECT_TRUE(std::regex_search(calledActions, std::regex("\\b" + function + "\\(")))
        << function << " isn't const, so it can change the player's data. Add it to these actions";
}
