// Copies of the save and accounts, through the screens of the whole program.
#include <filesystem>

#include "engine/view/widgets/text_field.h"
#include "foundation/runtime/popups.h"
#include "net/norvane_service.h"
#include "program.h"
#include "tests/net/servers_in_memory.h"

using testing::IsEmpty;

namespace {
struct Accounts : Program {
  bool Ask(const char* widget) {  // plays on until the player can tap it
    for (int i = 0; i < 100 && !IsShown(widget); ++i) world->Step(0.1);
    world->Step(0.6);
    return IsShown(widget);
  }
  void Answer(const char* widget) {
    ASSERT_TRUE(Ask(widget)) << widget;
    Tap(widget);
  }
  static void SetGold(int gold) { Owned().CurrencyDictionary[CurrencyType::Gold] = BigInteger(gold); }
};

TEST_F(Accounts, WithoutServersACopyComesBackAndADinerEnds) {
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));  // nobody had to sign in
  SetGold(50);
  OpenPopup("UIPopup_GameData");
  EXPECT_FALSE(IsShown("stateLogout"));
  Answer("buttonSave");
  EXPECT_TRUE(Ask("buttonSaveWait"));
  EXPECT_EQ(world->Root().Find<Label>("text_SaveTimeRemain")->text, "59");
  SetGold(7);
  Answer("Load");
  Answer("Take");
  Answer("UIPopup_GeneralConfirm/Yes");
  world->Step(0.5);
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(Gold(), 50);

  const std::string player = NorvaneService::GetUserIndex();
  OpenPopup("UIPopup_GameAccount");
  Answer("Delete");
  Answer("Continue");
  ASSERT_TRUE(Ask("m_txt_Input"));
  Tap("UIPopup_GameAccountDeleteConfirm/OK");  // no number yet
  world->Step(0.1);
  EXPECT_FALSE(IsPopupOpen("UIPopup_GeneralConfirm"));
  world->Root().Find<TextField>("m_txt_Input")->SetText(world->Root().Find<Label>("m_txt_Number")->text);
  Answer("UIPopup_GameAccountDeleteConfirm/OK");
  Answer("UIPopup_GeneralConfirm/Yes");
  world->Step(2);
  EXPECT_TRUE(Arrive(GameStep::InGame));  // his first battle
  EXPECT_EQ(Gold(), 0);
  EXPECT_NE(NorvaneService::GetUserIndex(), player);
  EXPECT_FALSE(std::filesystem::exists(DataFolder("kelvaro_save")));
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(Accounts, ASecondDeviceFindsTheDiner) {
  const ServersInMemory servers;
  Start();
  Answer("buttonLoginGPG");
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  SetGold(50);
  Close();
  for (const char* file : {"store", "store.previous", "store.key", "store.key.copy"})
    std::filesystem::remove(DataFolder(file));
  Start();
  Answer("buttonLoginGPG");
  Answer("Take");  // nothing would be lost, so nobody asks twice
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  EXPECT_EQ(Gold(), 50);
  EXPECT_THAT(errors, IsEmpty());
  world = nullptr;  // before the servers
}
}  // namespace
