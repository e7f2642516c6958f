// What a server sends, from the start of the program to the mailbox.
#include "flow/program.h"
#include "foundation/runtime/popups.h"
#include "net/norvane_service_info.h"
#include "net/servers_in_memory.h"
#include "tables/game_config_manager.h"

namespace {
TEST_F(Program, AServersMailIsClaimedInTheMailbox) {
  ServersInMemory servers;
  zone = 9 * TimeManager::Hour;  // where the mail's last hour seems to be over
  servers.server.database.Run(
      "INSERT INTO mails (title, items, until) VALUES ('Hello', '1 2 7100', 1800003600);"
      "INSERT INTO mails (items, gift, until) VALUES ('1 2 30', 1, 1900000000)");
  Start();
  Store::Get().SetText("AccountLinkType", "guest");  // else he is welcomed first
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  const BigInteger before = Owned().GetRealCurrency(CurrencyType::Gem);  // with the gift
  EXPECT_TRUE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  OpenPopup("UIPopup_Mailbox");
  world->Step(1);
  Tap("go_ClaimAll");
  for (int i = 0; i < 20; ++i) {
    world->Frame(0.05);
    Store::Get().FlushAndWait();
  }
  int gems = 7100;
  for (const auto& gift : GameConfigManager::Instance()->InstallMailReward.RewardList)  // the game's own first mail
    if (gift.RewardNo == int(CurrencyType::Gem)) gems += gift.RewardAmount;
  EXPECT_EQ(Owned().GetRealCurrency(CurrencyType::Gem) - before, gems);
  EXPECT_FALSE(NorvaneServiceInfo::IsExistReceiveRewardMail());
  EXPECT_EQ(servers.server.database.Run("SELECT COUNT(*) FROM taken")[0][0], "2");
  Close();
}
}  // namespace
