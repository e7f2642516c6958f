/*
 * Checks which mails the player finds in his mailbox while the clock runs, jumps or is wrong. The
 * fixture's Start configures a noon and an evening mail, and Mails() lists the titles with the
 * whole days left. The mail without a title is the one that a new player gets at his first start.
 * Most tests move game.now, which shifts the running game's clock at once, and then call
 * AddDailyEnergyMails or RefreshReceivedRewardMailInfoList, since no frames are played that could
 * do it. The clock must be set before Start where the time of day matters.
 */
#include <gmock/gmock.h>

#include "playerdata/game.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/saving/player_signals.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using Manager = UserDataManager;

namespace {
constexpr int day = TimeManager::Day;

class MailTest : public testing::Test {
 protected:
  void Start() {
    game.Start();
    // The config manager is created by game.Start(), so the mails can't be configured any earlier.
    GameConfigManager& config = *GameConfigManager::Instance();
    // Times are seconds after local midnight: 12:00 and 18:00.
    config.DailyEnergyMailRewards = {{.Title = "noon", .Time = 43200}, {.Title = "evening", .Time = 64800}};
    config.UpdateMailRewards = updates;
    Manager::Instance()->Load();  // loads the save again, now with these mails
    Manager::Instance()->LoadComplete();
  }
  // Sets the clock by local time, nine hours ahead of UTC.
  void SetClock(double time) { game.now = time - (game.zone = 9 * TimeManager::Hour); }
  // The titles of all mails, and in how many days each of them expires.
  std::vector<std::string> Mails() {
    std::vector<std::string> found;
    const DateTime now = TimeManager::GetTimeToDateTime(TimeManager::GetCurrentTime(true));
    for (const MailRewardInfoData& mail : mails.LocalRewardInfoList)
      found.push_back(mail.Title + " " +
                      std::to_string((mail.EndTime.milliseconds - now.milliseconds) / 1000 / 3600 / 24));
    return found;
  }

  GameFixture game;
  std::vector<UpdateMailRewardInfo> updates;
  UserMailData& mails = Manager::UserMailData;
};
}  // namespace

TEST_F(MailTest, MissedDailyMailsAreCreatedForTwoWeeks) {
  SetClock(100 * day + 36000);
  Start();
  // 10:00 is before the first daily mail, so only the mail for new players is there.
  EXPECT_THAT(Mails(), ElementsAre(" 28"));
  // Removes that mail, so that only daily mails are counted below.
  mails.LocalRewardInfoList.clear();
  mails.Save(false);
  for (int start = 1; start <= 2; ++start) {
    game.Stop();
    SetClock(102 * day + 50000);
    Start();
    // It is 13:53 two days later. A daily mail lasts 14 days from its own time and not from its
    // creation, so the first noon mail has 11 days and 22 hours left. The second pass restarts at
    // the same time and must add nothing.
    EXPECT_THAT(Mails(), ElementsAre("noon 11", "evening 12", "noon 12", "evening 13", "noon 13"));
  }
  EXPECT_EQ(mails.LocalRewardInfoList[4].RewardIndex, 1005);
  // 50000 + 14000 is still before 64800; the next 1000 seconds pass it.
  game.now += 14000;
  mails.AddDailyEnergyMails();
  EXPECT_EQ(Mails().size(), 5);
  game.now += 1000;
  mails.AddDailyEnergyMails();
  EXPECT_EQ(Mails().size(), 6);

  // All mails that haven't expired in the meantime, including those of the last day.
  game.Stop();
  game.now += 30 * day;
  Start();
  // Two mails a day for 14 days. The clock shows 18:03, so the evening mail of 14 days ago has
  // just expired, and the list begins with the noon mail after it.
  EXPECT_EQ(Mails().size(), 28);
  EXPECT_EQ(Mails().front(), "noon 0");
  EXPECT_EQ(Mails().back(), "evening 13");
}

TEST_F(MailTest, MailsWithTheSameTimeAreAllCreated) {
  SetClock(100 * day + 36000);
  Start();
  GameConfigManager::Instance()->DailyEnergyMailRewards = {
      {.Title = "soup", .Time = 43200}, {.Title = "bread", .Time = 43200}, {.Title = "tea", .Time = 43201}};
  // One step per second over the due times shows that none is skipped or repeated at the boundary.
  for (int second = 0; second < 5; ++second) {
    SetClock(100 * day + 43199 + second);
    mails.AddDailyEnergyMails();
  }
  EXPECT_THAT(Mails(), ElementsAre(" 27", "soup 13", "bread 13", "tea 13"));
  game.now += 2 * day;
  mails.AddDailyEnergyMails();
  // The four from before and three for each of the two days.
  EXPECT_EQ(Mails().size(), 10);
}

TEST_F(MailTest, WrongClockNeitherAddsNorRemovesMails) {
  SetClock(100 * day + 43200);
  Start();
  game.now += 1;
  // The last check now lies at 43198, just before noon, so that the noon mail becomes due.
  mails.LastRewardMailTime -= 2;
  mails.AddDailyEnergyMails();
  const auto expectedMails = ElementsAre(" 27", "noon 13");
  EXPECT_THAT(Mails(), expectedMails);
  game.now -= 3600;  // summer time ends
  mails.AddDailyEnergyMails();
  game.now += 3600;
  mails.AddDailyEnergyMails();
  EXPECT_THAT(Mails(), expectedMails);

  for (const bool isRunning : {false, true}) {  // whether the clock changes while the game is running
    const auto moveClock = [&](int days) {
      if (!isRunning) game.Stop();
      game.now += double(days) * day;
      if (!isRunning) Start();
      mails.AddDailyEnergyMails();
      mails.RefreshReceivedRewardMailInfoList();
    };
    moveClock(365);
    // After a year the first mail has expired.
    EXPECT_THAT(Mails(), Not(Contains(StartsWith(" "))));
    moveClock(-365);
    // It is back with the right clock, so expired mails are set aside and not deleted. The mails
    // of the wrong year are gone from the list.
    EXPECT_THAT(Mails(), expectedMails) << isRunning;
    moveClock(-4000);  // the clock isn't set at all
    moveClock(4000);
    EXPECT_THAT(Mails(), expectedMails) << isRunning;
  }
  // One second after 18:00, so the next mail comes as usual despite all the jumps.
  game.now += 21600;
  mails.AddDailyEnergyMails();
  EXPECT_THAT(Mails(), ElementsAre(" 27", "noon 13", "evening 13"));
}

// The clock is set two days ahead and back. A mail that was claimed there doesn't come again when that day begins.
TEST_F(MailTest, MailsAreCreatedOnceIfTheClockWasAhead) {
  SetClock(100 * day + 36000);
  Start();
  const auto moveClock = [&](int days) {
    game.now += double(days) * day;
    mails.AddDailyEnergyMails();
    return Mails();
  };
  EXPECT_THAT(moveClock(2), ElementsAre(" 26", "noon 12", "evening 12", "noon 13", "evening 13"));
  // Claims the noon mail of the first day. The argument is a copy, because the list loses that
  // element during the call.
  mails.RemoveLocalRewardInfo(MailRewardInfoData(mails.LocalRewardInfoList[1]));
  // Mails whose time hasn't come yet are hidden, but not forgotten: the unclaimed ones return
  // below.
  EXPECT_THAT(moveClock(-2), ElementsAre(" 28"));
  EXPECT_THAT(moveClock(2), ElementsAre(" 26", "evening 12", "noon 13", "evening 13"));
  EXPECT_THAT(moveClock(-2), ElementsAre(" 28"));
  EXPECT_THAT(moveClock(1), ElementsAre(" 27", "evening 13"));
}

// The first start happens before the device's clock is set.
TEST_F(MailTest, FirstMailDoesNotExpireWithoutAClock) {
  SetClock(-1000);
  Start();
  SetClock(4000 * day + 36000);
  mails.AddDailyEnergyMails();
  mails.RefreshReceivedRewardMailInfoList();
  // The first mail would have expired long ago if it counted from the wrong clock, and the 4000
  // days in between don't bring any daily mails.
  EXPECT_EQ(Mails().size(), 1);
  game.now += 10000;
  mails.AddDailyEnergyMails();
  EXPECT_EQ(Mails().size(), 2);
}

TEST_F(MailTest, UpdateMailsOnlyReachExistingPlayers) {
  // This mail exists before the player's first start, so he never gets it. The second one is added
  // later, and reaches him once in spite of two restarts.
  updates = {{{.Title = "first"}, 1}};
  Start();
  EXPECT_THAT(Mails(), ElementsAre(" 28"));
  updates.push_back({{.Title = "second"}, 2});
  for (int start = 1; start <= 2; ++start) {
    game.Stop();
    Start();
    EXPECT_THAT(Mails(), ElementsAre(" 28", "second 28"));
  }
}

TEST_F(MailTest, ClaimedMailsAreShownForADay) {
  Start();
  const MailRewardInfoData mail{.RewardType = MailRewardType::User, .RewardIndex = 7, .Title = "sorry"};
  EXPECT_FALSE(mails.IsReceivedMail(mail));
  EXPECT_TRUE(mails.AddReceivedRewardMail(mail.RewardType, mail.RewardIndex));
  EXPECT_FALSE(mails.AddReceivedRewardMail(mail.RewardType, mail.RewardIndex));
  EXPECT_TRUE(mails.IsReceivedMail(mail));
  // A claim is recorded by type and index together, so the same index of another type is still
  // open.
  EXPECT_FALSE(mails.IsReceivedMail(MailRewardType::Common, 7));

  mails.AddReceivedRewardMailInfo(mail);
  // Exactly one day later the claimed mail is still shown; one more second removes it.
  game.now += day;
  mails.RefreshReceivedRewardMailInfoList();
  ASSERT_TRUE(mails.GetReceivedRewardMailInfo(MailRewardType::User, 7));
  game.now += 1;
  mails.RefreshReceivedRewardMailInfoList();
  EXPECT_FALSE(mails.GetReceivedRewardMailInfo(MailRewardType::User, 7));
  mails.RemoveLocalRewardInfo(mails.LocalRewardInfoList[0]);
  EXPECT_THAT(Mails(), IsEmpty());

  // The mailbox's badge disappears with the last mail, even if the mail has expired.
  mails.AddLocalRewardInfo({}, TimeManager::GetCurrentTime(false) + 1);
  bool isEmpty = false;
  // The listener looks at the list during the signal, so the signal must come after the mail has
  // been removed.
  Subscription subscription =
      PlayerDataChanged(PlayerTopic::Mail).Listen([&] { isEmpty = mails.LocalRewardInfoList.empty(); });
  game.now += 10;
  mails.RefreshReceivedRewardMailInfoList();
  EXPECT_TRUE(isEmpty);
  // The player claims a mail that has expired while he was reading it.
  mails.RemoveLocalRewardInfo(mails.ExpiredRewardInfoList.back());
  // With the clock turned back the mail would be valid again, but a claimed one must not return.
  game.now -= 10;
  mails.RefreshReceivedRewardMailInfoList();
  EXPECT_THAT(Mails(), IsEmpty());
}
