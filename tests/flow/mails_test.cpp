// Mails of the server, from the start of the program to the mailbox.
#include "flow/program.h"
#include "foundation/runtime/popups.h"
#include "net/norvane_service_info.h"
#include "net/servers_in_memory.h"
#include "tables/game_config_manager.h"

namespace {
TEST_F(ProgramTest, MailsOfTheServerAreClaimedInTheMailbox) {
  ServersInMemory servers;
  zone = 9 * TimeManager::Hour;  // in this time zone, the local time is already later than the mail's end in UTC
  servers.server.database.Run(
      "INSERT INTO mails (title, items, until) VALUES ('Hello', '1 2 7100', 1800003600);"
      "INSERT INTO mails (items, gift, until) VALUES ('1 2 30', 1, 1900000000)");
  Start();
  KeyValueStore::Get().SetText("AccountLinkType", "guest");  // otherwise the login popup opens
  ASSERT_TRUE(RunUntilLoaded(GameStep::OutGame));
  // The amount includes the reward that is granted without a mail.
  const BigInteger previousGems = ResourceData().GetRealCurrency(CurrencyType::Gem);
  EXPECT_TRUE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  OpenPopup("UIPopup_Mailbox");
  world->PlayFor(1);
  Tap("go_ClaimAll");
  for (int i = 0; i < 20; ++i) {
    world->PlayFrame(0.05);
    KeyValueStore::Get().FlushAndWait();
  }
  int gems = 7100;
  // The first mail, which the game itself creates.
  for (const auto& reward : GameConfigManager::Instance()->InstallMailReward.RewardList)
    if (reward.RewardNo == int(CurrencyType::Gem)) gems += reward.RewardAmount;
  EXPECT_EQ(ResourceData().GetRealCurrency(CurrencyType::Gem) - previousGems, gems);
  EXPECT_FALSE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  EXPECT_EQ(servers.server.database.Run("SELECT COUNT(*) FROM taken")[0][0], "2");
  CloseProgram();
}
}  // namespace
