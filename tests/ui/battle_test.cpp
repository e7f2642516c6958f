// The screen of a battle and its popups, in a real battle that stands still until the player has chosen.
#include <gmock/gmock.h>

#include "battle/managers.h"
#include "battle/stage/board.h"
#include "battle/stage/channels.h"
#include "battle/stage/clock.h"
#include "battle/stage/experience.h"
#include "battle/stage/passives.h"
#include "battle/stage/waves.h"
#include "engine/base/log.h"
#include "engine/files/folders.h"
#include "engine/view/input.h"
#include "foundation/popups.h"
#include "foundation/session.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/resource_data.h"
#include "playerdata/user_data_manager.h"
#include "samples/battle.h"
#include "samples/sample.h"
#include "ui/pages/battle.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
struct BattleScreen : testing::Test {
  BattleScreen() {
    world.Root().Add<AdsManager>().seconds = 0;
    world.Root().Add<Analytics>();
    UserDataManager::SetBattleSpeedStep(1);
    Sample::Find("BattleScreen")->build(world);
    if (IsPopupOpen("UIPopup_SkillSelect")) ClosePopup("UIPopup_SkillSelect");
  }
  ~BattleScreen() { EXPECT_THAT(reports, IsEmpty()); }

  InGameStage& Stage() { return *InGameStage::Instance(); }
  std::string Text(std::string_view widget) { return world.Root().Find<Label>(widget)->text; }
  bool IsShown(std::string_view widget) {
    const Object* found = world.Root().Find(widget);
    return found && found->IsShown();
  }
  void Tap(std::string_view widget) {
    EXPECT_TRUE(Input::Get().Tap(world, widget)) << widget;
    world.Step(0.1);
  }

  std::vector<std::string> reports;
  LogListener listener{[this](LogLevel level, std::string_view text) {
    if (level != LogLevel::Log) reports.emplace_back(text);
    return true;
  }};
  TemporaryFolders folders;
  World world;
};

TEST_F(BattleScreen, TheWallTellsWhatIsLeft) {
  InGameDelegateController& news = *Stage().Delegate;
  const GaugeFillAnimation& gauge = *world.Root().Find<GaugeFillAnimation>("Wall/gaugeAnimation");
  const struct {
    float now, most, shield;
    const char* text;
    float filled;
  } cases[] = {{80, 100, 0, "80/100", 0.8f},
               {0.4f, 100, 0, "1/100", 0.004f},  // it still stands
               {0.4f, 100, 50, "0<color=#0898E2>(+50)</color>/100", 0.4f / 150},
               {100, 100, 100, "100<color=#0898E2>(+100)</color>/100", 0.5f}};
  for (const auto& wall : cases) {
    news.HpInfoChange.Initialize([&](auto& tell) { tell(wall.now, wall.most, wall.shield); });
    EXPECT_EQ(Text("gaugeText"), wall.text);
    EXPECT_FLOAT_EQ(gauge.TargetFillAmount, wall.filled);
  }
}

TEST_F(BattleScreen, AGaugeStartsAnewWithEachLevel) {
  const GaugeFillAnimation& gauge = *world.Root().Find<GaugeFillAnimation>("Level/gaugeAnimation");
  const auto tell = [&](float now) {
    Stage().Delegate->ExpInfoChange.Initialize([=](auto& tell) { tell(now, 100); });
  };
  tell(90);
  world.Step(1);
  EXPECT_FLOAT_EQ(gauge.PrevFillAmount, 0.9f);
  tell(5);
  EXPECT_FLOAT_EQ(gauge.PrevFillAmount, 0);
  world.Step(1);
  EXPECT_FLOAT_EQ(gauge.PrevFillAmount, 0.05f);
}

TEST_F(BattleScreen, ClockAndCounters) {
  Stage().Delegate->TimeInfoChange.Initialize([](auto& tell) { tell(3725.9f); });
  EXPECT_EQ(Text("timeText_Mins") + ":" + Text("timeText_Secs"), "62:05");
  Stage().Exp->KillCount = Stage().Spawner->AllMonsterCount - 3;
  Stage().Delegate->KillCountInfoChange.Execute();
  EXPECT_EQ(Text("txt_KillCount"), "3");
  Stage().Exp->KillCount += 10;
  Stage().Delegate->KillCountInfoChange.Execute();
  EXPECT_EQ(Text("txt_KillCount"), "0");

  Stage().Delegate->BoxTimerInfoChange.Initialize([](auto& tell) { tell(12.345f); });
  EXPECT_TRUE(IsShown("go_BoxTimer"));
  Stage().Delegate->BoxTimerInfoChange.Initialize([](auto& tell) { tell(0); });
  EXPECT_FALSE(IsShown("go_BoxTimer"));
}

TEST_F(BattleScreen, ABossTakesThePlaceOfKills) {
  Stage().News.bossHour(MonsterType::Boss_Carrot);
  EXPECT_FALSE(IsShown("txt_KillCount"));
  EXPECT_TRUE(IsShown("go_Boss"));
  EXPECT_TRUE(IsShown("go_Clock"));
  Stage().News.clockStopped(true);
  EXPECT_FALSE(IsShown("go_Head"));
  Stage().News.bossHourOver();
  EXPECT_TRUE(IsShown("txt_KillCount"));
  EXPECT_FALSE(IsShown("go_Clock"));
}

TEST_F(BattleScreen, ItemsAndSpeed) {
  UserResourceData& owned = UserDataManager::UserResourceData;
  owned.AddCurrency(CurrencyType::InGameItem_Heal, 9);
  EXPECT_EQ(Text("txt_Item_Recovery"), "9");
  owned.AddCurrency(CurrencyType::InGameItem_Heal, 1);
  EXPECT_EQ(Text("txt_Item_Recovery"), "9+");

  Stage().Skill->UseItem(CurrencyType::InGameItem_Berserk);
  world.Step(0.1);
  EXPECT_TRUE(IsShown("go_Fx_DamageBuff"));
  EXPECT_EQ(Text("txt_Item_DamageBuff"), "10s");

  Tap("go_SpeedButton");
  EXPECT_EQ(Text("txt_TimeScale"), "X1.5");
  EXPECT_FLOAT_EQ(world.time.scale, 1.5f);
  Tap("go_AutoCollectButton");
  EXPECT_TRUE(UserDataManager::AutoCollect());
}

TEST_F(BattleScreen, ALegendHasOneFinisher) {
  Stage().Board->GenerateCharacter(CharacterType::Archer, 1);
  EXPECT_EQ(world.Root().Find("ActiveSkills")->Children().size(), 0u);
  for (int i = 0; i < 2; ++i) Stage().Board->GenerateCharacter(CharacterType::Rose, 1);
  EXPECT_EQ(world.Root().Find("ActiveSkills")->Children().size(), 1u);
  Tap("Enable_Skill");
  EXPECT_FALSE(IsShown("Enable_Skill"));
  EXPECT_TRUE(IsShown("Disable_Skill"));
}

// ---- a level ----

struct LevelUp : BattleScreen {
  LevelUp() { Offer(); }
  void Offer() {
    Stage().Exp->CurrentExp = Stage().Exp->MaxExp;
    Stage().Exp->CheckLevelUp();
  }
  int Heroes() { return Stage().Board->GetCharacterCount(); }
};

TEST_F(LevelUp, ACardIsTakenOnceItLiesThere) {
  const int before = Heroes();
  EXPECT_EQ(world.time.scale, 0);
  world.Step(0.4);
  Tap("Cards/Card2/items");  // meant for the field
  EXPECT_TRUE(IsPopupOpen("UIPopup_SkillSelect"));
  world.Step(1);
  Tap("Cards/Card2/items");
  EXPECT_FALSE(IsPopupOpen("UIPopup_SkillSelect"));
  EXPECT_EQ(Heroes(), before + 1);
  EXPECT_EQ(world.time.scale, 1);
}

TEST_F(LevelUp, HoweverItClosesTheBattleGoesOn) {
  const int before = Heroes();
  ClosePopup("UIPopup_SkillSelect");
  world.Step(0.1);
  EXPECT_EQ(Heroes(), before + 1);
  EXPECT_EQ(world.time.scale, 1);
}

TEST_F(LevelUp, FreeRerollsComeBeforeThoseForAnAdvert) {
  EXPECT_FALSE(IsShown("go_RetryButton"));  // the first levels have none
  ClosePopup("UIPopup_SkillSelect");
  InGameSkillController& skill = *Stage().Skill;
  Stage().Exp->CurLv = 9;
  skill.AbilityRetryCount = 1;
  skill.AdsRetryCount = 3;
  Offer();
  world.Step(1);
  EXPECT_FALSE(IsShown("go_RetryButtonAds"));
  Tap("Reroll");
  EXPECT_EQ(skill.AbilityRetryCount, 0);
  world.Step(1);
  EXPECT_TRUE(IsShown("go_RetryButtonAds"));
  Tap("Reroll");
  world.Step(1);
  EXPECT_EQ(skill.AdsRetryCount, 2);
  EXPECT_THAT(Analytics::Instance()->Events(), testing::Contains("design Ads:RV:RerollSkill").Times(2));
}
}  // namespace
