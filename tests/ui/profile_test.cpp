// The settings, the inventory and the profile, in the whole running game.
#include "ui/screens/profile/profile.h"

#include <SDL2/SDL_keycode.h>

#include "engine/view/widgets/input.h"
#include "flow/game_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/values/numbers.h"
#include "net/norvane_service.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "platform/links.h"
#include "platform/store_review.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tests/ui/screen.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/screens/profile/inventory.h"
#include "ui/screens/profile/name_change.h"
#include "ui/screens/profile/profile_select.h"
#include "ui/screens/profile/review.h"
#include "ui/screens/profile/settings.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using Player = UserDataManager;

namespace {
// Runs the whole game for each test. The screens are opened by taps or by their Open functions,
// and the tests compare what the widgets show with the static data in Player.
struct ProfileTest : ScreenTest {
  ProfileTest() {
    delayAfterTap = 0.5;
    // Tutorial_SpecialItem has to stay open after this call: the inventory test expects no heal
    // item until it clears that tutorial itself.
    SetTutorialsOfNewPlayerDone({TutorialType::Tutorial_SpecialItem});
    StartGame();
  }

  void PressBack() {
    Input::Get().Post(KeyEvent{SDLK_ESCAPE});
    world.PlayFor(0.5);
  }
  std::string CloseMessage() {  // closes the open message and returns its text, or "" if there is none
    // The text has to be read before the popup closes. Without an open popup the label isn't
    // looked up at all.
    std::string text = IsPopupOpen("UIPopup_GeneralNotify") ? Text("text_Notify") : "";
    ClosePopup("UIPopup_GeneralNotify");
    world.PlayFor(0.5);
    return text;
  }
  // Reads the real balance. The one that the counters show can lag behind it while rewards are on
  // their way.
  static BigInteger GetAmount(CurrencyType type) { return Player::UserResourceData.GetRealCurrency(type); }
};

TEST_F(ProfileTest, TheMainPageOpensThePopups) {
  for (const auto& [button, popup] : {std::pair("Inventory", "UIPopup_Inventory"),
                                      {"Setting", "UIPopup_Setting"},
                                      {"go_ProfileInfo", "UIPopup_Profile_Mine"}}) {
    Tap(button);
    EXPECT_TRUE(IsPopupOpen(popup));
    Tap("Close");
    EXPECT_FALSE(IsPopupOpen(popup));
  }
}

TEST_F(ProfileTest, SettingsApplyAtOnce) {
  Player::SetMode(Mode::C);
  UIPopup_Setting& popup = *UIPopup_Setting::Open();
  EXPECT_EQ(Text("textVersion").back(), 'C');
  UserOptionData& options = Player::UserOptionData;
  int musicChangeCount = 0;
  const Subscription music = PlayerDataChanged(PlayerTopic::Music).Listen([&] { ++musicChangeCount; });
  // In the order of the rows in the popup, because the loop pairs them by index. The notifications
  // are last, which is why rows[3] is used further down.
  bool* const values[] = {&options.BGM, &options.SFX, &options.Haptic, &options.Noti};
  const std::vector<UISettingRow*> rows = popup.Owner().GetAllInTree<UISettingRow>();
  ASSERT_EQ(rows.size(), std::size(values));
  // The first click on each row must turn the option off and the second on, so this needs options
  // that start as on, and it leaves them on.
  for (size_t i = 0; i < rows.size(); ++i)
    for (const bool isOn : {false, true}) {
      rows[i]->Owner().Get<Button>()->Click();
      EXPECT_EQ(*values[i], isOn) << i;
      EXPECT_EQ(rows[i]->Owner().Find("EnableObject")->IsActive(), isOn) << i;
    }
  EXPECT_EQ(musicChangeCount, 2);

  options.SetNotiPermission(false);  // the device has denied notifications, so a tap asks for the permission again
  popup.Refresh();
  EXPECT_FALSE(rows[3]->Owner().Find("EnableObject")->IsActive());
  rows[3]->Owner().Get<Button>()->Click();
  EXPECT_TRUE(options.Noti);
}

TEST_F(ProfileTest, SupportGetsAMailWithThePlayersID) {
  UIPopup_Setting::Open();
  world.PlayFor(0.5);
  bool isConsentDialogOpen = false;
  // The flag flips on each call: the first tap on Privacy gets true, as if the dialog had opened,
  // and the second gets false, which has to lead to the privacy policy.
  AdNetwork::Get().showConsentDialog = [&] { return isConsentDialogOpen = !isConsentDialogOpen; };
  const std::string linkBefore = GetLastLink();
  Tap("Privacy");  // opens the consent dialog of the advertisers where it is required, else the privacy policy
  EXPECT_EQ(GetLastLink(), linkBefore);
  Tap("Privacy");
  EXPECT_THAT(GetLastLink(), HasSubstr("privacy"));
  // The function above refers to a local variable of this test, so it must not stay in the global
  // AdNetwork.
  AdNetwork::Get() = {};
  Tap("Help");
  const std::string id = NorvaneService::GetPlayerId();
  EXPECT_THAT(GetLastLink(), testing::StartsWith("mailto:"));
  EXPECT_THAT(GetLastLink(), HasSubstr("%0D%0AUser%20ID%20%3A%20" + id));
  // In a mailto link a plus sign is a literal plus, so spaces have to be written as %20.
  EXPECT_THAT(GetLastLink(), Not(HasSubstr("+")));
  CloseMessage();
  EXPECT_EQ(Text("txt_UserID"), id);
  Tap("CopyID");
  EXPECT_EQ(Input::GetClipboardText(), id);
  Tap("CopyEmail");
  EXPECT_EQ(Input::GetClipboardText(), Text("txt_Email"));
}

TEST_F(ProfileTest, ThePlayersIDStaysTheSame) {
  const std::string id = NorvaneService::GetUserIndex();
  EXPECT_EQ(id.size(), 22u);
  EXPECT_EQ(NorvaneService::GetUserIndex(), id);
  // Overwriting the stored entry has to lead to another ID, which shows that the ID is kept under
  // this key.
  KeyValueStore::Get().SetText("NorvaneUserKey", "");
  EXPECT_NE(NorvaneService::GetUserIndex(), id);
  // The code is the number in base 34, where A is 0, B is 1 and 9 is 33, filled up with the
  // character 0 on the left. So 999 = 29 * 34 + 13 becomes 5N. The length is a minimum: 34 * 34
  // needs three digits and isn't cut to two.
  for (const auto& [number, length, code] :
       {std::tuple(0, 5, "0000A"), {33, 2, "09"}, {34, 2, "BA"}, {999, 2, "5N"}, {34 * 34, 2, "BAA"}})
    EXPECT_EQ(NorvaneService::GenAlphabetNumericCode(number, length), code);
}

TEST_F(ProfileTest, TheBackKeyAsksBeforeQuitting) {
  PressBack();
  EXPECT_TRUE(IsPopupOpen("UIPopup_Quit"));
  Tap("Stay");
  EXPECT_FALSE(IsPopupOpen("UIPopup_Quit"));
  EXPECT_FALSE(world.hasQuit);
  PressBack();
  Tap("Yes");
  EXPECT_TRUE(world.hasQuit);
}

TEST_F(ProfileTest, OnlyGoodRatingsOpenTheStoresReview) {
  std::string storeCalls;
  StoreReview::Get().request = [&](const StoreReview::ResponseCallback& onResponse) {
    // The call is noted before the response is given, because the response can lead straight to
    // launch. In the other order the text would be "launchrequest ".
    storeCalls += "request ", onResponse("");
  };
  StoreReview::Get().launch = [&](const StoreReview::ResponseCallback& onResponse) {
    storeCalls += "launch", onResponse("Offline");
  };
  // storeCalls isn't emptied between the turns, so the low rating has to come first. It must leave
  // the text empty, and four stars must add both calls.
  for (const int stars : {3, 4}) {
    UIPopup_RateReview& popup = *UIPopup_RateReview::Open();
    EXPECT_TRUE(Player::Review());
    EXPECT_FALSE(IsShown("go_Button_Enable"));
    std::vector<Object*> buttons = popup.Owner().Find("Stars")->Children();
    buttons[4]->Get<Button>()->Click();
    buttons[size_t(stars - 1)]->Get<Button>()->Click();
    world.PlayFor(0.5);
    Tap("go_Button_Enable");
    EXPECT_TRUE(IsShown("go_AfterRating"));
    EXPECT_EQ(storeCalls, stars > 3 ? "request launch" : "");
    EXPECT_THAT(Analytics::Instance()->Events().back(), HasSubstr("Review:" + std::to_string(stars)));
    Tap("Done");
  }
  StoreReview::Get() = {};
}

TEST_F(ProfileTest, TheInventoryShowsItemsThatNoOtherScreenShows) {
  using enum CurrencyType;
  auto& amounts = Player::UserResourceData.CurrencyDictionary;
  amounts.clear();
  // Of these six only Gold and HeroStone_Fire may appear in the first check. The heal item has to
  // wait for its tutorial.
  for (const CurrencyType type : {InGameItem_Heal, DungeonTicket_Rift, Ingd_1001, HeroStone_Fire, Gold, EnergyMax})
    amounts[type] = BigInteger(7);
  Player::UserRiftData.RiftStoneDataDictionary = {};
  // Rift stones are kept apart from the currencies. The inventory counts them over all levels, so
  // the levels 1, 1 and 3 give one cell with the number 3.
  for (const int level : {1, 1, 3}) Player::UserRiftData.AddRiftStone(level);
  const auto getShownItems = [&] {
    std::vector<std::string> texts;
    // Cells with opacity 0 are still in the tree and are left out. The order of the tree is kept,
    // because the checks compare it too.
    for (const UICurrency* cell : UIPopup_Inventory::Instance()->Owner().GetAllInTree<UICurrency>())
      if (Box::Find(cell->Owner())->opacity > 0)
        texts.push_back(cell->Owner().Find<Image>("img_Currency")->picture + " " +
                        cell->Owner().Find<Label>("txt_Currency")->text);
    return texts;
  };
  UIPopup_Inventory::Open();
  world.PlayFor(0.5);
  EXPECT_THAT(getShownItems(), ElementsAre("icon/Gold 7", "icon/HeroStone_Fire 7", "icon/RiftStone 3"));
  // The inventory stays open for both changes: the number of a shown item is updated in its place,
  // and a new item is added at the end.
  Player::UserResourceData.AddCurrency(HeroTicket_Gold, 2);
  Player::UserResourceData.AddCurrency(Gold, 1);
  world.PlayFor(0.5);
  EXPECT_THAT(getShownItems(),
              ElementsAre("icon/Gold 8", "icon/HeroStone_Fire 7", "icon/RiftStone 3", "icon/HeroTicket_Gold 2"));

  PressBack();
  Player::AddClearTutorial(TutorialType::Tutorial_SpecialItem);
  UIPopup_Inventory::Open();
  world.PlayFor(0.5);
  EXPECT_THAT(getShownItems(), Contains("icon/InGameItem_Heal 7"));
}

TEST_F(ProfileTest, PlayerNamesAreCheckedAndPaid) {
  const std::string nameBefore = Player::Name();
  // Returns the message that follows the name, or an empty text if there is none. A refused name
  // leaves the popup open, so it is opened only when it isn't there.
  const auto enterName = [&](const char* name) {
    if (!UIPopup_ProfileNameChange::GetActive()) UIPopup_ProfileNameChange::Open();
    world.PlayFor(0.5);
    world.Root().Find<TextField>("txt_InputField")->SetText(name);
    Tap("go_Change");
    return CloseMessage();
  };
  // Characters that a name can't contain are removed while the player types.
  UIPopup_ProfileNameChange::Open();
  world.PlayFor(0.5);
  TextField& field = *world.Root().Find<TextField>("txt_InputField");
  field.StartTyping();
  // Each turn adds to the text of the turn before. Of the third entry only the e is kept, which
  // makes Zoe. The ㅋ is accepted here, although it is refused later as part of a finished name.
  for (const auto& [typedText, visibleText, isRejected] :
       {std::tuple("Zo", "Zo", false), {"é", "Zo", true}, {"🍲ü e", "Zoe", true}, {"ㅋ", "Zoeㅋ", false}}) {
    Input::Get().PostText(typedText);
    world.PlayFor(0.1);
    EXPECT_EQ(field.Text(), visibleText);
    if (const Box* message = world.Root().Find<Box>("UIPopup_GeneralNotify/BG")) {
      EXPECT_LT(message->CanvasArea().max.y, world.Root().Find<Box>("go_Change")->CanvasArea().min.y)
          << typedText;  // the message must not cover the button
    }
    EXPECT_EQ(CloseMessage() != "", isRejected) << typedText;
  }
  Input::Get().PostTextBeingComposed("´");
  world.PlayFor(0.1);
  EXPECT_EQ(field.Owner().Get<Label>()->text, "Zoeㅋ");

  // The first name has nine characters and also a forbidden one. Its message has to differ from
  // that of the second name, so the length decides before the characters do. Eight characters are
  // accepted further down.
  const std::string tooLong = enterName("abcdefgh*"), forbidden = enterName("ab*.");
  EXPECT_NE(tooLong, "");
  EXPECT_NE(forbidden, "");
  EXPECT_NE(tooLong, forbidden);
  EXPECT_EQ(enterName("ㅋㅋ"), forbidden);
  EXPECT_EQ(enterName(""), "");
  EXPECT_EQ(Player::Name(), nameBefore);
  // The flag tells that the free change is used up, so it is still false here.
  EXPECT_FALSE(Player::FreeChangeName());

  const BigInteger crystals = GetAmount(CurrencyType::Crystal);
  enterName("가나다라마바사아");  // the first change costs nothing
  EXPECT_EQ(Player::Name(), "가나다라마바사아");
  EXPECT_FALSE(UIPopup_ProfileNameChange::GetActive());
  EXPECT_EQ(GetAmount(CurrencyType::Crystal), crystals);
  enterName("가나다라마바사아");  // the player already has this name, so he doesn't pay
  EXPECT_FALSE(UIPopup_ProfileNameChange::GetActive());
  EXPECT_FALSE(IsPopupOpen("UIPopup_PurchaseCheck"));

  // Later changes cost crystals. They need the player's confirmation and enough crystals.
  Player::UserResourceData.RemoveCurrency(CurrencyType::Crystal, crystals);
  // A change costs 50. With 60 crystals and no confirmation nothing happens; with 49 the shop
  // opens instead; with 60 the name changes and 10 are left. The turn that succeeds is last,
  // because the name would already be Mina in a turn after it.
  for (const auto& [ownedCrystals, isConfirmed, isRenamed] :
       {std::tuple(60, false, false), {49, true, false}, {60, true, true}}) {
    Player::UserResourceData.CurrencyDictionary[CurrencyType::Crystal] = BigInteger(ownedCrystals);
    enterName("Mina");
    ASSERT_TRUE(IsPopupOpen("UIPopup_PurchaseCheck"));
    if (isConfirmed) {
      world.Root()
          .Find("UIPopup_PurchaseCheck")
          ->Get<IUIPopup>()
          ->OnClick("OnClick_Purchase", 0, *world.Root().Find<Button>("go_Change"));
      world.PlayFor(0.5);
    } else {
      PressBack();
    }
    EXPECT_EQ(Player::Name() == "Mina", isRenamed);
    EXPECT_EQ(GetAmount(CurrencyType::Crystal), ownedCrystals - (isRenamed ? 50 : 0));
    EXPECT_EQ(UIPopup_ProfileNameChange::GetActive(), !isRenamed);
    EXPECT_EQ(IsPopupOpen("UIPopup_PurchaseSmallShop_Crystal"), isConfirmed && !isRenamed);
    ClosePopup("UIPopup_PurchaseSmallShop_Crystal");
  }
}

TEST_F(ProfileTest, NewCosmeticsHaveABadgeUntilTheyWereSeen) {
  UserProfileData& profile = Player::UserProfileData;
  Player::SetFreeChangeName(true);
  profile.NewProfileAvatarList = {"Hero_10001"};
  profile.AddFrame("Frame_5");
  profile.AddName("Name_1");
  UIPopup_Profile_Mine::Open();
  world.PlayFor(0.5);
  EXPECT_TRUE(IsShown("go_ProfileChangeNoti"));
  EXPECT_TRUE(IsShown("go_ProfileInfo/go_Noti"));
  Tap("Change");
  const auto selectChoice = [&](std::string_view page, int index) {
    const List& choices = *UIPopup_ProfileSelect::Instance()->Owner().Find(page)->Find<List>("Choices");
    Box::Find(choices.Owner())->Area();  // updates the layout, as drawing does
    choices.FindRow(index)->Get<Button>()->Click();
    world.PlayFor(0.1);
  };
  const size_t heroes = Player::UserHeroData.HeroCardLevelDictionary.size();
  EXPECT_EQ(UIPopup_ProfileSelect::Instance()->Owner().Find("Avatars")->Find<List>("Choices")->Count(),
            int(heroes) + 1);

  Tap("FrameTab");
  EXPECT_THAT(profile.NewProfileAvatarList, IsEmpty());
  EXPECT_FALSE(IsShown("go_Button_Active"));
  selectChoice("Frames", 1);  // the default frame is at index 0
  EXPECT_TRUE(IsShown("go_Button_Active"));
  EXPECT_EQ(Player::ProfileFrameID(), "Frame_Default");
  PressBack();  // closes the popup without confirming the selection
  EXPECT_EQ(Player::ProfileFrameID(), "Frame_Default");
  // Having seen the frames counts even though the selection was dropped. The page of the names
  // wasn't opened, so Name_1 is still new and keeps the badge visible.
  EXPECT_THAT(profile.NewProfileFrameList, IsEmpty());
  EXPECT_THAT(profile.NewProfileNameList, ElementsAre("Name_1"));
  EXPECT_TRUE(IsShown("go_ProfileChangeNoti"));

  Tap("Change");
  Tap("FrameTab");
  selectChoice("Frames", 1);
  Tap("NameTab");
  selectChoice("Names", 1);
  const List& names = *UIPopup_ProfileSelect::Instance()->Owner().Find("Names")->Find<List>("Choices");
  profile.AddName("Name_2");  // the player gets a new item while the popup is open
  EXPECT_EQ(names.Count(), 3);
  profile.RemoveName("Name_1");  // an item is removed when its pass ends
  EXPECT_EQ(names.Count(), 2);
  Tap("go_Button_Active");
  EXPECT_EQ(Player::ProfileFrameID(), "Frame_5");
  // The selected Name_1 is gone by the time of the confirmation, so the name stays the default
  // while the frame is still applied.
  EXPECT_EQ(Player::ProfileNameID(), "Name_Default");
  EXPECT_FALSE(UIPopup_ProfileSelect::GetActive());
  EXPECT_FALSE(IsShown("go_ProfileChangeNoti"));
  EXPECT_FALSE(IsShown("go_ProfileInfo/go_Noti"));
}

TEST_F(ProfileTest, ProfilesOfOthersShowTheDataOfTheServer) {
  UIPopup_Profile_Other::Open();
  world.PlayFor(0.5);
  EXPECT_FALSE(UIPopup_Profile_Other::GetActive());

  // Mixes usable entries with broken ones: the level is too high to be shown as it is, hero 99999
  // and relic 99 are unknown, -1 is an empty relic slot, and there is neither a name nor rift
  // data.
  UserProfile profile{
      .level = 10000, .characters = {{10007, 38, 4, 1}, {99999, 5}}, .relics = {{-1, -1}, {4210033, 12}, {99, 1}}};
  const UIPopup_Profile_Other* popup = UIPopup_Profile_Other::Open(profile);
  world.PlayFor(0.5);
  const auto getText = [&](std::string_view widget) { return popup->Owner().Find<Label>(widget)->text; };
  EXPECT_THAT(getText("txt_Name"), testing::StartsWith("Chef"));
  EXPECT_NE(getText("txt_Level"), "Lv. 10000");
  EXPECT_EQ(getText("txt_RiftLevel") + getText("txt_RiftPoint") + getText("txt_RiftRank"), "---");
  std::vector<std::pair<int, int>> heroes;
  for (const UIItem_Slot_Hero* slot : popup->Owner().GetAllInTree<UIItem_Slot_Hero>())
    heroes.emplace_back(int(slot->CharacterType), slot->Level);
  // Hero 99999 is dropped, and the four places after the first are filled with other heroes at
  // level 20.
  EXPECT_THAT(heroes, ElementsAre(std::pair(10007, 38), std::pair(10002, 20), std::pair(10003, 20),
                                  std::pair(10004, 20), std::pair(10005, 20)));
  const std::vector<UIItem_Slot_Relic*> relics = popup->Owner().GetAllInTree<UIItem_Slot_Relic>();
  ASSERT_EQ(relics.size(), 1u);  // the invalid relics are hidden
  relics[0]->Owner().Get<Button>()->Click();
  EXPECT_TRUE(IsPopupOpen("UIPopup_RelicInfo_Default"));
  PressBack();
  popup->Owner().GetAllInTree<UIItem_Slot_Hero>()[0]->Owner().Get<Button>()->Click();
  ASSERT_TRUE(IsPopupOpen("UIPopup_HeroInfo_Default"));
  // This rating depends on the awakening in the shown profile, not on that of the player.
  const std::string powerRating = Text("txt_CurrentPowerRating");
  Player::UserHeroData.HeroCardAwakeDictionary[CharacterType::FireMage] = 4;
  const CharacterData& row = *Table_Character::Instance()->GetCharacterData(CharacterType::FireMage);
  EXPECT_EQ(powerRating, Function::FormatNumber(row.GetRating(38, 1)));
}
}  // namespace
