// Tests the screen of a battle and its popups, in a real battle.
#include "players/battle.h"

#include <algorithm>

#include "battle/board/board.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/display_values.h"
#include "battle/stage/managers.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/list.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/option_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "samples/sample.h"
#include "tables/language.h"
#include "tables/skill.h"
#include "tests/ui/screen.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/screens/battle/battle.h"
#include "ui/screens/battle/use_item.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// Drives a real battle from a sample and checks what the player sees. A test emits signals on the
// stage's delegate or events, or changes its controllers directly, lets time pass with PlayFor,
// then compares texts, visibility, popups and rewards. The derived fixtures add a starting
// situation: another sample, an open choice, an empty reward list, or a counter in place of the
// return to the restaurant. User data, the session and the scene changer are reached through
// static access and outlive a test, so fixtures and tests set or reset the values they depend on.
// The settings have to be in place before the sample builds the battle.
struct BattleScreen : ScreenTest {
  explicit BattleScreen(std::string_view sample = "BattleScreen") {
    // With zero seconds, a rewarded advert needs no waiting: a test can tap the button and check
    // the reward on the next line. Tests that need the advert to stay open raise this to 3.
    world.Root().Add<AdsManager>().builtInAdvertSeconds = 0;
    world.Root().Add<Analytics>();
    // ItemCountsAndSpeedAreShown changes both of these settings in the shared user data. Setting
    // them here keeps the tests independent of their order; others expect a time scale of exactly
    // 1 once a choice is over.
    UserDataManager::SetBattleSpeedStep(1);
    UserDataManager::SetAutoCollect(false);
    Sample::Find(sample)->build(world);
    // A choice left open by the sample would hold the time scale at 0, and the battle would stand
    // still. Closing it without a choice can still add a hero, so tests read the number of heroes
    // instead of assuming one.
    if (IsPopupOpen("UIPopup_SkillSelect")) ClosePopup("UIPopup_SkillSelect");
  }

  InGameStage& Stage() { return *InGameStage::Instance(); }
  // Fills the level exactly to its maximum and runs the check at once, so the choice is open when
  // this returns and no frame has to be played first.
  void LevelUpNow() {
    Stage().Exp->CurrentExp = Stage().Exp->MaxExp;
    Stage().Exp->CheckLevelUp();
  }
};

// The cases run in order on the same gauge, so the danger state has to switch off again as well as
// on: 29 of 100 is in danger, the following 31 of 100 is not.
TEST_F(BattleScreen, WallShowsHealthAndShield) {
  InGameDelegateController& values = *Stage().Delegate;
  const GaugeFillAnimation& gauge = *world.Root().Find<GaugeFillAnimation>("Wall/gaugeAnimation");
  // The filled part is hp / (maxHp + shield): 100 / (100 + 100) gives 0.5 and 0.4 / (100 + 50) is
  // almost empty. Without a shield, 0.4 health is shown as 1, but with a shield of 50 it is shown
  // as 0. A shield of 0.4 counts as none in both text and gauge, which is why the last case
  // expects exactly 1.
  const struct {
    float hp, maxHp, shield;
    const char* text;
    float filled;
    bool isInDanger;
  } cases[] = {{80, 100, 0, "80/100", 0.8f, false},
               {29, 100, 0, "29/100", 0.29f, true},
               {0.4f, 100, 0, "1/100", 0.004f, true},  // the wall isn't destroyed yet
               {31, 100, 0, "31/100", 0.31f, false},   // the wall was repaired
               {0.4f, 100, 50, "0<color=#0898E2>(+50)</color>/100", 0.4f / 150, true},
               {100, 100, 100, "100<color=#0898E2>(+100)</color>/100", 0.5f, false},
               {100, 100, 0.4f, "100/100", 1, false}};
  for (const auto& wall : cases) {
    values.HpInfoChange.Initialize([&](auto& signal) { signal.Emit(wall.hp, wall.maxHp, wall.shield); });
    EXPECT_EQ(Text("gaugeText"), wall.text);
    // No time passes inside the loop, so this compares the value the gauge is heading for, not the
    // one its animation has reached.
    EXPECT_FLOAT_EQ(gauge.TargetFillAmount, wall.filled);
    EXPECT_EQ(IsShown("go_Danger"), wall.isInDanger) << wall.text;
    EXPECT_EQ(gauge.gauge->picture == "ui/gauge-danger", wall.isInDanger) << wall.text;
  }
}

// A drop from 90 to 5 of 100 means a new level. The gauge must jump to 0 at once and then grow to
// 0.05, rather than shrink from 0.9.
TEST_F(BattleScreen, ExperienceGaugeRestartsWithEachLevel) {
  const GaugeFillAnimation& gauge = *world.Root().Find<GaugeFillAnimation>("Level/gaugeAnimation");
  const auto setExp = [&](float exp) {
    Stage().Delegate->ExpInfoChange.Initialize([=](auto& signal) { signal.Emit(exp, 100); });
  };
  setExp(90);
  world.PlayFor(1);
  EXPECT_FLOAT_EQ(gauge.PrevFillAmount, 0.9f);
  setExp(5);
  EXPECT_FLOAT_EQ(gauge.PrevFillAmount, 0);
  world.PlayFor(1);
  EXPECT_FLOAT_EQ(gauge.PrevFillAmount, 0.05f);
}

// Several experience orbs can arrive in one frame.
TEST_F(BattleScreen, ExperienceGaugeIsFullDuringAChoice) {
  InGameExpController& exp = *Stage().Exp;
  exp.CurLv = exp.levelAfterStartingChoices;
  // The two orbs are worth 1.1 times the maximum together and are collected by one call. The first
  // completes the level; the remaining tenth must not pull the gauge down to 0.1 while the choice
  // is open.
  for (const float ratio : {1.f, 0.1f}) exp.GenerateExp({0, 0}, exp.MaxExp * ratio);
  exp.CollectExp();
  world.PlayFor(2);
  // Offers that are still waiting prove that the choice hasn't ended, so the full gauge below
  // belongs to it.
  EXPECT_FALSE(exp.GetOffers().empty());
  EXPECT_FLOAT_EQ(world.Root().Find<GaugeFillAnimation>("Level/gaugeAnimation")->PrevFillAmount, 1);
}

TEST_F(BattleScreen, ClockMonstersAndBoxTimerAreShown) {
  // 62 minutes are 3720 seconds, which leaves 5.9. The seconds are cut, not rounded, and padded to
  // 05; the minutes run past 59 because there is no field for hours.
  Stage().Delegate->TimeInfoChange.Initialize([](auto& signal) { signal.Emit(3725.9f); });
  EXPECT_EQ(Text("timeText_Mins") + ":" + Text("timeText_Secs"), "62:05");
  // The counter shows the monsters that are left: all minus killed, here 3. Ten more kills would
  // make it -7, which must be shown as 0.
  Stage().Exp->KillCount = Stage().Spawner->AllMonsterCount - 3;
  Stage().Delegate->KillCountInfoChange.Execute();
  EXPECT_EQ(Text("txt_KillCount"), "3");
  Stage().Exp->KillCount += 10;
  Stage().Delegate->KillCountInfoChange.Execute();
  EXPECT_EQ(Text("txt_KillCount"), "0");

  Stage().Delegate->BoxTimerInfoChange.Initialize([](auto& signal) { signal.Emit(12.3f); });
  EXPECT_TRUE(IsShown("go_BoxTimer"));
  EXPECT_EQ(Text("txt_BoxTimer"), FormatText(Translate("Desc_InGameBoxTimer"), "12.30"));
  // A remaining time of 0 is the signal to hide the timer; there is no separate event for it in
  // this test.
  Stage().Delegate->BoxTimerInfoChange.Initialize([](auto& signal) { signal.Emit(0); });
  EXPECT_FALSE(IsShown("go_BoxTimer"));
}

// The events follow the course of a boss fight. The clock is never reported as running again here,
// so the end of the boss hour alone has to bring the monster counter back and hide the clock.
TEST_F(BattleScreen, BossReplacesTheMonsterCounter) {
  Stage().Events.bossHourStarted.Emit(MonsterType::Boss_Carrot);
  EXPECT_FALSE(IsShown("txt_KillCount"));
  EXPECT_TRUE(IsShown("go_Boss"));
  EXPECT_TRUE(IsShown("go_Clock"));
  Stage().Events.clockStoppedChanged.Emit(true);
  EXPECT_FALSE(IsShown("go_TopBar"));
  Stage().Events.bossHourEnded.Emit();
  EXPECT_TRUE(IsShown("txt_KillCount"));
  EXPECT_FALSE(IsShown("go_Clock"));
}

TEST_F(BattleScreen, ItemCountsAndSpeedAreShown) {
  UserResourceData& resources = UserDataManager::UserResourceData;
  resources.ResetCurrency(CurrencyType::InGameItem_Heal);  // an earlier test may have left some
  // 9 is the highest count shown as a number; the tenth item turns the text into "9+".
  resources.AddCurrency(CurrencyType::InGameItem_Heal, 9);
  EXPECT_EQ(Text("txt_Item_Recovery"), "9");
  resources.AddCurrency(CurrencyType::InGameItem_Heal, 1);
  EXPECT_EQ(Text("txt_Item_Recovery"), "9+");

  // The player needs to own the item before it is used. A tenth of a second later, the remaining
  // time of the effect is shown in whole seconds.
  resources.AddCurrency(CurrencyType::InGameItem_Berserk, 1);
  Stage().Skill->UseItem(CurrencyType::InGameItem_Berserk);
  world.PlayFor(0.1);
  EXPECT_TRUE(IsShown("go_Fx_DamageBuff"));
  EXPECT_EQ(Text("txt_Item_DamageBuff"), "9s");

  // The fixture starts at speed step 1, so a single tap leads to 1.5. The label and the real time
  // scale are both checked, as either could change without the other.
  Tap("go_SpeedButton");
  EXPECT_EQ(Text("txt_TimeScale"), "X1.5");
  EXPECT_FLOAT_EQ(world.time.scale, 1.5f);
  Tap("go_AutoCollectButton");
  EXPECT_TRUE(UserDataManager::AutoCollect());
}

// Compares the object itself and not its position, so each of the three types must resolve to the
// very same portrait.
TEST_F(BattleScreen, AllRewardsFlyToThePortrait) {
  for (const CurrencyType type : {CurrencyType::Gold, CurrencyType::Crystal, CurrencyType::InGameItem_Heal})
    EXPECT_EQ(GameCallbacks::Get().GetCurrencyTarget(type), world.Root().Find("img_Portrait")) << Name(type);
}

// Only the sample differs; the base constructor still prepares the adverts, analytics and settings
// before building it.
struct ActiveSkills : BattleScreen {
  ActiveSkills() : BattleScreen("BattleActiveSkills") {}
};

TEST_F(ActiveSkills, EachLegendHasOneUse) {
  InGameCharacterController& board = *Stage().Board;
  // This list is a copy made before the Archer and Rose join the board, so it holds just the
  // heroes of the sample. The number of buttons is compared with it, not with the larger board.
  const std::vector<CharacterController*> legends = board.GetCharacters();
  for (const CharacterType hero : {CharacterType::Archer, CharacterType::Rose}) board.GenerateCharacter(hero, 1);
  EXPECT_EQ(world.Root().Find("ActiveSkills")->Children().size(), legends.size());  // other heroes have no button
  // Normal attacks during the seconds played below could also raise the damage and hide a skill
  // that did nothing.
  for (const CharacterController* hero : board.GetCharacters()) hero->Attack->SetEnabled(false);
  world.PlayFor(8);
  // The button is found by the name of its enabled state. A used button shows Disable_Skill
  // instead, so the next tap reaches another legend, and one tap per legend leaves none enabled.
  for (size_t i = 0; i < legends.size(); ++i) {
    Tap("Enable_Skill");
    world.PlayFor(8);
  }
  EXPECT_FALSE(IsShown("Enable_Skill"));
  EXPECT_TRUE(IsShown("Disable_Skill"));
  for (const CharacterController* legend : legends)
    EXPECT_GT(board.GetCharacterDamage(legend->CharacterType), 0) << Name(legend->CharacterType);

  // The third button is used as the last one, so the sample must provide at least three legends;
  // at() throws if it doesn't.
  const Object& lastButton = *world.Root().Find("ActiveSkills")->Children().at(2);
  // The ranges in y must not even touch, so the button can't cover the heart of the wall, whatever
  // their positions in x.
  EXPECT_GT(Box::Find(lastButton)->CanvasArea().min.y,
            Box::Find(*world.Root().Find("Wall/ani_Heart"))->CanvasArea().max.y);
}

// ---- a new level ----

struct LevelUpChoice : BattleScreen {
  // Each test of this fixture starts with the choice open and the battle stopped.
  LevelUpChoice() { LevelUpNow(); }
  int HeroCount() { return Stage().Board->GetCharacterCount(); }
};

TEST_F(LevelUpChoice, CardCantBeTappedBeforeItHasAppeared) {
  const int previousCount = HeroCount();
  // The battle stands still, yet the popup must go on: its cards become tappable during the
  // PlayFor calls below. Its animation therefore can't depend on the scaled time.
  EXPECT_EQ(world.time.scale, 0);
  world.PlayFor(0.4);
  Tap("Cards/Card2/items");  // the player may still have been tapping the battlefield
  EXPECT_TRUE(IsPopupOpen("UIPopup_SkillSelect"));
  // Posted pointer events need screen coordinates, while CanvasArea is in those of the canvas.
  const Vec2 card = Canvas::ToScreen(world.Root().Find<Box>("Cards/Card2")->CanvasArea().Center());
  // The finger goes down while the card is still locked and is lifted a second later, when a new
  // tap would count. The moment of the first touch decides, so nothing is chosen.
  Input::Get().Post({PointerPhase::Down, card});
  world.PlayFor(1);
  Input::Get().Post({PointerPhase::Up, card});
  world.PlayFor(0.5);
  EXPECT_TRUE(IsPopupOpen("UIPopup_SkillSelect"));  // the finger had touched the card too early
  Tap("Cards/Card2/items");
  EXPECT_FALSE(IsPopupOpen("UIPopup_SkillSelect"));
  EXPECT_EQ(HeroCount(), previousCount + 1);
  EXPECT_EQ(world.time.scale, 1);
}

TEST_F(LevelUpChoice, ChosenCardFliesToItsHero) {
  // The new hero doesn't merge, so it stays in its slot.
  for (InGameSlot* slot : Stage().Board->GetSlots()) slot->EnableMerge = false;
  // Gives the cards time to appear; an earlier tap would be ignored.
  world.PlayFor(1);
  const Object& popupLayer = *world.Root().Find("PriorityHigh");
  Tap("Cards/Card1/items");
  // The moment is chosen so that the card has almost arrived but still exists. 0.2 seconds later
  // it must be gone.
  world.PlayFor(0.13);
  // The board doesn't say which hero came last, so this looks for the occupied slot with the
  // highest placement order.
  const InGameSlot* newest = nullptr;
  for (const InGameSlot* slot : Stage().Board->GetSlots())
    if (!slot->IsBlank() && (!newest || slot->placementOrder > newest->placementOrder)) newest = slot;
  ASSERT_TRUE(newest && !popupLayer.Children().empty());
  const Vec2 card = Canvas::ToScreen(Box::Find(*popupLayer.Children().back())->CanvasArea().Center());
  // The card lives on the canvas and the slot in the world. Its screen position is converted
  // through the battle camera, and a distance of less than 1 counts as arrived.
  EXPECT_LT((Stage().Camera->ToWorld(card) - newest->GetPosition()).Length(), 1);
  world.PlayFor(0.2);
  EXPECT_TRUE(popupLayer.Children().empty());
}

// The level must not be lost: a hero is added although no card was tapped, and the time scale
// returns to 1.
TEST_F(LevelUpChoice, BattleContinuesIfThePopupClosesWithoutAChoice) {
  const int previousCount = HeroCount();
  ClosePopup("UIPopup_SkillSelect");
  world.PlayFor(0.1);
  EXPECT_EQ(HeroCount(), previousCount + 1);
  EXPECT_EQ(world.time.scale, 1);
}

TEST_F(LevelUpChoice, FreeRerollsAreUsedBeforeAdverts) {
  EXPECT_FALSE(IsShown("go_RetryButton"));  // the first levels have no rerolls
  ClosePopup("UIPopup_SkillSelect");
  InGameSkillController& skill = *Stage().Skill;
  // Moves past the first levels, which offer no rerolls, and provides one free reroll and three
  // with adverts.
  Stage().Exp->CurLv = 9;
  skill.AbilityRetryCount = 1;
  skill.AdsRetryCount = 3;
  // The next choice can only follow after this pause, so levelling up earlier would leave no popup
  // to test.
  world.PlayFor(Stage().Exp->delayAfterChoice);
  LevelUpNow();
  world.PlayFor(1);
  EXPECT_FALSE(IsShown("go_RetryButtonAds"));
  Tap("Reroll");
  EXPECT_EQ(skill.AbilityRetryCount, 0);
  world.PlayFor(1);
  EXPECT_TRUE(IsShown("go_RetryButtonAds"));
  // The same button now costs an advert, because the free reroll is used up. The count falls from
  // 3 to 2 and the free one stays at 0.
  Tap("Reroll");
  world.PlayFor(1);
  EXPECT_EQ(skill.AdsRetryCount, 2);
  // One free and one advert reroll together must leave exactly two of these entries in the log.
  EXPECT_THAT(Analytics::Instance()->Events(), testing::Contains("design Ads:RV:RerollSkill").Times(2));
}

// ---- the other popups ----

struct BattlePopups : BattleScreen {
  // The rewards are kept in the shared user data, so those of an earlier test would otherwise be
  // counted in the exact amounts checked below.
  BattlePopups() { Resources().InGameRewardListDictionary2.clear(); }
  UserResourceData& Resources() { return UserDataManager::UserResourceData; }
  // Compares the game time before and after 0.2 seconds, as a paused battle doesn't advance it.
  // The check itself plays those 0.2 seconds, so animations of popups and waiting times move on
  // with each call.
  bool IsBattleRunning() {
    const double previousTime = world.time.game;
    world.PlayFor(0.2);
    return world.time.game > previousTime;
  }
};

TEST_F(BattlePopups, ChoicesPauseTheBattleAndAnnouncementsDont) {
  for (const char* popup : {"UIPopup_StagePause", "UIPopup_WarningExit"}) {
    OpenPopup(popup);
    EXPECT_FALSE(IsBattleRunning()) << popup;
    ClosePopup(popup);
    EXPECT_TRUE(IsBattleRunning()) << popup;
  }
  Tap("go_PauseButton");
  // One popup that pauses the battle closes while another opens. The closing one must not resume
  // the battle, which may go on only after Stay.
  Tap("UIPopup_StagePause/Exit");  // the popup to leave the battle opens while the pause popup closes
  EXPECT_FALSE(IsBattleRunning());
  Tap("UIPopup_WarningExit/Stay");
  EXPECT_TRUE(IsBattleRunning());

  Stage().Events.bossHourStarted.Emit(MonsterType::Boss_Carrot);
  Stage().Events.rushHourStarted.Emit();
  EXPECT_TRUE(IsBattleRunning());
  LevelUpNow();  // a choice opens during an announcement
  EXPECT_FALSE(IsBattleRunning());
  // A merge ends during the choice; its announcement must not cover the cards.
  Stage().Events.heroReachedMaxStep.Emit(CharacterType::Archer);
  // The order belongs to the canvas of the parent, not to the popup. The lower order is drawn
  // behind, so the announcement has to have the smaller one.
  const auto getCanvasOrder = [&](std::string_view popup) {
    return world.Root().Find(popup)->Parent()->Get<Canvas>()->order;
  };
  EXPECT_LT(getCanvasOrder("UIPopup_StageAlarm_HeroUpgrade"), getCanvasOrder("UIPopup_SkillSelect"));
  ClosePopup("UIPopup_SkillSelect");
  EXPECT_TRUE(IsBattleRunning());
  // Long enough for the announcements to end without a tap.
  world.PlayFor(3);
  EXPECT_FALSE(IsPopupOpen("UIPopup_StageAlarm_BossHour"));
  EXPECT_FALSE(IsPopupOpen("UIPopup_StageAlarm_RushHour"));
}

TEST_F(BattlePopups, GoldIsUpdatedWhileABossStopsTheClock) {
  // The gold must not depend on updates of the clock, since it can be collected while the clock
  // stands still.
  Stage().Time->TimeFlow = false;
  const BigInteger previousGold = Resources().GetInGameRewardCurrency(CurrencyType::Gold);
  Stage().Drops->AddCurrency(CurrencyType::Gold, 70);
  world.PlayFor(0.1);
  EXPECT_EQ(Text("goldText"), (previousGold + 70).ToString());
}

TEST_F(BattlePopups, AnnouncementsAndBoxesHaveSounds) {
  SoundManager& sounds = world.Root().Add<SoundManager>();
  // The sounds of the battle have to be loaded before the events are emitted, or there would be
  // nothing to count.
  sounds.LoadAudio(GameStep::InGame, {});
  Stage().Events.rushHourStarted.Emit();
  world.PlayFor(0.1);
  EXPECT_EQ(sounds.CountPlaying(SoundType::InGame_RushAlarm), 1);
  Stage().Spawner->SpawnHiddenBoxReward("Box_102", {0, 0});
  world.PlayFor(0.5);
  EXPECT_EQ(sounds.CountPlaying(SoundType::InGame_DropBox), 1);
}

TEST_F(BattlePopups, DeathOfABossMutesSoundsExceptInPopups) {
  SoundManager& sounds = world.Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::InGame, {});
  // Stops the previous touch sound first, so a count of 1 can only come from the sound just
  // requested. Each call also plays 0.1 seconds.
  const auto hasTouchSound = [&] {
    world.PlayFor(0.1);  // the minimum time between two sounds of a touch
    sounds.StopSound(SoundType::UI_Touch);
    SoundManager::ActiveSound(SoundType::UI_Touch);
    return sounds.CountPlaying(SoundType::UI_Touch) == 1;
  };
  EXPECT_TRUE(hasTouchSound());
  Stage().Time->SetBossEffect(true);
  EXPECT_FALSE(hasTouchSound());
  OpenPopup("UIPopup_StagePause");
  EXPECT_TRUE(hasTouchSound());
  // The pause is longer than the check needs on purpose: after the popup closes, the sounds are
  // still muted, so the effect hasn't run on behind it.
  world.PlayFor(5);  // the animation of the boss is paused
  EXPECT_TRUE(hasTouchSound());
  ClosePopup("UIPopup_StagePause");
  EXPECT_FALSE(hasTouchSound());
  // Only now does the effect get its full duration, after which the sounds return.
  world.PlayFor(Stage().Time->bossDieTimeScaleAnimationTime);
  EXPECT_TRUE(hasTouchSound());
}

TEST_F(BattlePopups, HeroesOfTheHighestStepAreAnnouncedOneByOne) {
  // A name of several words is shown in two lines.
  for (LanguageCommon& name : Table_Language::Instance()->Character) {
    if (name.Key == "Character_Name_10003") name.ENG = "Ice Mage";
    if (name.Key == "Character_Name_10005") name.ENG = "Archer";
  }
  world.time.scale = 2;  // The texts stay visible for the same time as in a slow battle.
  // Both events arrive at once. The second must wait its turn instead of replacing the first, and
  // each announcement is gone after 2.1 seconds even at double speed.
  Stage().Events.heroReachedMaxStep.Emit(CharacterType::IceMage);
  Stage().Events.heroReachedMaxStep.Emit(CharacterType::Archer);
  EXPECT_EQ(Text("txt_Name_01") + "/" + Text("txt_Name_02"), "Ice/Mage");
  world.PlayFor(2.1);
  EXPECT_EQ(Text("txt_Name_01") + "/" + Text("txt_Name_02"), "/Archer");
  world.PlayFor(2.1);
  EXPECT_FALSE(IsPopupOpen("UIPopup_StageAlarm_HeroUpgrade"));

  Stage().Events.heroReachedMaxStep.Emit(CharacterType::Archer);
  Stage().Events.battleEnded.Emit(true, 1);  // the announcement would cover the result
  EXPECT_FALSE(IsPopupOpen("UIPopup_StageAlarm_HeroUpgrade"));
}

TEST_F(BattlePopups, PauseShowsHeroesSkillsAndRewards) {
  using enum CharacterType;
  // Heroes of the same type and step may merge, so the list is compared with the current count of
  // the board and not with the three heroes added here.
  for (const auto& [hero, step] : {std::pair{Archer, 1}, {Archer, 1}, {Archer, 3}})
    Stage().Board->GenerateCharacter(hero, step);
  Stage().Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_DamageIncrease, 2);
  // The stones of levels 2, 5 and 5 take two cells, as equal levels share one. With the crystal
  // jar this makes three.
  for (const int level : {2, 5, 5}) Resources().AddInGameRewardCurrency(CurrencyType::RiftStone, level);
  Resources().AddInGameRewardCurrency(CurrencyType::CrystalJar, 7);
  OpenPopup("UIPopup_StagePause");
  world.PlayFor(0.1);
  EXPECT_EQ(world.Root().Find<List>("heroInfiniteScroll")->Count(), Stage().Board->GetCharacterCount());
  EXPECT_EQ(world.Root().Find<List>("skillInfiniteScroll")->Count(), 1);
  EXPECT_EQ(world.Root().Find<List>("ingredientInfiniteScroll")->Count(), 3);
  // Rift stones show only their level.
  EXPECT_FALSE(world.Root().Find("ingredientInfiniteScroll")->Find("txt_Currency")->IsActive());
}

TEST_F(BattlePopups, ItemCanBeUsedIfThePlayerOwnsOne) {
  Resources().ResetCurrency(CurrencyType::InGameItem_Heal);
  HPController_Wall& wall = Stage().Wall->HP();
  // The item is refused on an undamaged wall, so the wall must lose some health first.
  wall.TakeDamage({}, wall.MaxHP * 0.1f);
  Tap("Heal/go_Item_Recovery");
  // The player owns no healing item, so this tap must open the small shop over the popup and leave
  // the wall as it is.
  Tap("UIPopup_UseItem_Default/Right");
  EXPECT_TRUE(IsPopupOpen("UIPopup_UseItem_Default"));
  EXPECT_LT(wall.CurHP, wall.MaxHP);
  // Receiving a different item must not close the shop; only the healing item it was opened for
  // does.
  Resources().AddCurrency(CurrencyType::InGameItem_Revive, 1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_PurchaseSmallShop_Item"));
  Resources().AddCurrency(CurrencyType::InGameItem_Heal, 1);
  EXPECT_FALSE(IsPopupOpen("UIPopup_PurchaseSmallShop_Item"));  // the shop was only needed for this item
  world.PlayFor(0.5);
  Tap("UIPopup_UseItem_Default/Right");
  EXPECT_FALSE(IsPopupOpen("UIPopup_UseItem_Default"));
  EXPECT_EQ(wall.CurHP, wall.MaxHP);
  EXPECT_EQ(Resources().GetCurrency(CurrencyType::InGameItem_Heal), 0);
  EXPECT_TRUE(IsBattleRunning());

  // The item can't be used on an undamaged wall, and a toast explains this.
  EXPECT_FALSE(IsPopupOpen("UIPopup_GeneralNotify"));
  Tap("Heal/go_Item_Recovery");
  EXPECT_FALSE(IsPopupOpen("UIPopup_UseItem_Default"));
  EXPECT_EQ(Text("text_Notify"), Translate("Desc_WallIsWhole"));
  EXPECT_TRUE(IsBattleRunning());
}

TEST_F(BattlePopups, DestroyedWallIsRevivedOrTheBattleIsLost) {
  Resources().AddCurrency(CurrencyType::InGameItem_Revive, 1);
  Stage().Wall->HP().TakeDamage({}, 10000);
  EXPECT_FALSE(IsBattleRunning());
  EXPECT_EQ(Text("UIPopup_UseItem_Revive/Left"), Translate("Button_GiveUp"));  // the player can't use the item later
  // The popup opens unexpectedly. So early taps on its buttons were meant for the battle.
  for (const char* button : {"UIPopup_UseItem_Revive/Left", "UIPopup_UseItem_Revive/Right"}) {
    // With the 0.2 seconds of IsBattleRunning, these taps come after 0.5 and 0.8 seconds of played
    // time. Tap returns true because the button was hit, yet the popup has to ignore both.
    world.PlayFor(0.3);
    EXPECT_TRUE(Input::Get().Tap(world, button));
  }
  world.PlayFor(0.1);
  EXPECT_TRUE(IsPopupOpen("UIPopup_UseItem_Revive"));
  Tap("UIPopup_UseItem_Revive/Right");
  EXPECT_TRUE(IsBattleRunning());
  EXPECT_FALSE(Stage().IsOver);

  // Allows one more revival, so that the second destruction opens the popup again and the test can
  // close it.
  Stage().Skill->RemainReviveCount = 1;
  Stage().Wall->HP().TakeDamage({}, 10000);
  ClosePopup("UIPopup_UseItem_Revive");  // the same as giving up
  EXPECT_TRUE(Stage().IsOver);
  EXPECT_TRUE(IsPopupOpen("UIPopup_StageFail"));
}

TEST_F(BattlePopups, BoxIsGrantedOnceAndItsGoldDoubledOnce) {
  // From here on, the gold of the battle comes from the box alone and can be compared with its
  // prizes.
  Resources().ResetInGameCurrency(CurrencyType::Gold);
  Stage().Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_102"));
  BigInteger gold = 0;
  for (const LevelUpDataInfo& entry : Stage().Exp->GetOpenBox().prizes) gold += entry.Gold;
  EXPECT_FALSE(IsBattleRunning());
  world.PlayFor(0.5);
  Input::Get().Post(KeyEvent{SDLK_ESCAPE});  // opens the box, but doesn't close the popup yet
  world.PlayFor(1);
  ASSERT_TRUE(IsPopupOpen("UIPopup_BoxReward"));
  Tap("go_GoldX2Button");
  EXPECT_FALSE(IsShown("go_GoldX2Button"));
  // Only the cell with the gold may carry the mark; the other prizes aren't doubled.
  EXPECT_EQ(std::ranges::count_if(world.Root().Find("itemParent")->Children(),
                                  [](const Object* cell) { return cell->Find("go_DoubleReward")->IsShown(); }),
            1);
  Tap("UIPopup_BoxReward/Confirm");
  EXPECT_EQ(Resources().GetInGameRewardCurrency(CurrencyType::Gold), gold * 2);
  EXPECT_TRUE(IsBattleRunning());
}

// If two fingers tap two buttons at the same time, only the first button reacts.
TEST_F(BattlePopups, BoxStaysOpenWhileTheAdvertPlays) {
  // The advert has to stay open for a while, or the second button couldn't be tapped during it.
  AdsManager::Instance()->builtInAdvertSeconds = 3;
  Resources().ResetInGameCurrency(CurrencyType::Gold);
  Stage().Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_102"));
  BigInteger gold = 0;
  for (const LevelUpDataInfo& entry : Stage().Exp->GetOpenBox().prizes) gold += entry.Gold;
  world.PlayFor(3);
  int finger = 0;
  // The events are: finger 0 down on the gold button, finger 1 down on Confirm, then both up in
  // the same order. The counter modulo 2 gives each button its own finger in both phases.
  for (const PointerPhase phase : {PointerPhase::Down, PointerPhase::Up})
    for (const char* button : {"go_GoldX2Button", "UIPopup_BoxReward/Confirm"}) {
      const Box& box = *world.Root().Find<Box>(button);
      Input::Get().Post(PointerEvent{phase, box.ToScreen(box.Area().Center()), finger++ % 2});
    }
  // Longer than the advert of 3 seconds, so it ends by itself and its reward is earned.
  world.PlayFor(4);
  EXPECT_FALSE(IsPopupOpen("UIPopup_Advert"));
  EXPECT_TRUE(IsPopupOpen("UIPopup_BoxReward"));
  ClosePopup("UIPopup_BoxReward");
  EXPECT_EQ(Resources().GetInGameRewardCurrency(CurrencyType::Gold), gold * 2);
}

TEST_F(BattlePopups, ReopenedItemPopupShowsOnlyTheNewItem) {
  using enum CurrencyType;
  // Both orders are tested, so neither item may leave its scene visible for the other.
  for (const auto& [first, second] :
       {std::pair{InGameItem_Heal, InGameItem_Berserk}, {InGameItem_Berserk, InGameItem_Heal}}) {
    UIPopup_UseItem_Default::Open(first);
    UIPopup_UseItem_Default::Open(second);  // while the popup is still open for the first item
    EXPECT_FALSE(IsShown("Scene/" + Name(first)));
    EXPECT_TRUE(IsShown("Scene/" + Name(second)));
  }
}

// The player receives all rewards of the box, whether he watches the animation or skips it.
TEST_F(BattlePopups, LuckyBoxGrantsAllItsRewards) {
  SoundManager& sounds = world.Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::InGame, {});
  std::vector<std::string> music;
  // Only looped sounds are recorded, which separates music from effects. The function refers to
  // the local list, so it must be removed before the test ends.
  Sound::onSoundStarted = [&](std::string_view name, const SoundSettings& settings, PlayingSound) {
    if (settings.loop) music.emplace_back(name);
  };
  for (const bool isSkipped : {false, true}) {
    // The type of the stage decides which music has to return after the box: that of the rift for
    // the tower, the normal one otherwise. It is set before the box opens.
    Session::Current().LastStageType = isSkipped ? StageType::Dungeon_InfinityTower : StageType::Normal;
    music.clear();
    Resources().ResetInGameCurrency(CurrencyType::Gold);
    Stage().Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_201"));
    // This box has gold of its own besides that in its prizes, and the player receives both.
    BigInteger gold = Stage().Exp->GetOpenBox().gold;
    for (const LevelUpDataInfo& entry : Stage().Exp->GetOpenBox().prizes) gold += entry.Gold;
    world.PlayFor(0.5);
    EXPECT_EQ(sounds.CountPlaying(SoundType::InGame_LuckyBoxBGM), 1);
    Tap("go_Start");
    world.PlayFor(0.45);  // two taps within a shorter time would be a double tap
    // Without the skip, the animation is played second by second until its popup closes, for 40
    // seconds at most, so a stuck animation fails the test instead of hanging it.
    if (isSkipped)
      Tap("go_Skip");
    else
      for (int second = 0; second < 40 && IsPopupOpen("UIPopup_BoxReward_LuckyBox"); ++second) world.PlayFor(1);
    ASSERT_TRUE(IsPopupOpen("UIPopup_BoxReward_LuckyBox_Reward"));
    EXPECT_FALSE(IsBattleRunning());
    world.PlayFor(2);
    Tap("UIPopup_BoxReward_LuckyBox_Reward/Confirm");
    EXPECT_EQ(Resources().GetInGameRewardCurrency(CurrencyType::Gold), gold);
    EXPECT_EQ(sounds.CountPlaying(SoundType::InGame_LuckyBoxBGM), 0);
    // The music of the battle doesn't play during that of the box.
    EXPECT_THAT(music, ElementsAre(isSkipped ? "InGame_Rift_BGM" : "InGame_BGM"));
    EXPECT_TRUE(IsBattleRunning());
  }
  Sound::onSoundStarted = {};
  // The session is shared, so the tower must not remain the last stage for later tests.
  Session::Current().LastStageType = StageType::Normal;

  UserDataManager::UserOptionData.BGM = false;
  Stage().Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_201"));
  // The music setting also disables the music of the box.
  EXPECT_EQ(sounds.CountPlaying(SoundType::InGame_LuckyBoxBGM), 0);
  // The option is shared user data too; left off, it would silence the music in later tests.
  UserDataManager::UserOptionData.BGM = true;
}

// ---- the end ----

struct BattleEnd : BattlePopups {
  BattleEnd() {
    // Replaces the change of scene with a counter, so the test can see the request while the
    // battle and its objects stay alive.
    SceneChanger::Get().ChangeToRestaurant = [this] { ++returnsToRestaurant; };
  }
  // The replaced function holds a pointer to this fixture and must not outlive it.
  ~BattleEnd() { SceneChanger::Get() = {}; }
  // Returns the counts in the order of the cells, including hidden ones. A cell whose count label
  // is inactive is reported as "one", so that a single item differs from one that shows "x1".
  std::vector<std::string> RewardCounts() {
    std::vector<std::string> texts;
    for (const UICurrency* item : world.Root().Find("itemParent")->GetAllInTree<UICurrency>(includeHidden)) {
      const Label& count = *item->Owner().Find<Label>("txt_Currency");
      texts.push_back(count.Owner().IsActive() ? count.text : "one");
    }
    return texts;
  }
  int returnsToRestaurant = 0;
};

TEST_F(BattleEnd, ResultShowsRewardsAndDoublesIngredientsOnce) {
  using enum CurrencyType;
  // The first stage offers no doubling, so a later one is needed here.
  Stage().Setup.stageNo = 4;
  // Equal types are added up, so gold becomes 150, but the two frames have different numbers and
  // keep a cell each. The expected list below shows that the result uses an order of its own: the
  // frames come before the ingredient and the food.
  for (const auto& [type, count] : {std::pair{Gold, 100},
                                    {Gold, 50},
                                    {HeroStone_Fire, 2},
                                    {Ingd_1001, 3},
                                    {Food_1001, 1},
                                    {ProfileFrame, 6},
                                    {ProfileFrame, 7}})
    Stage().Drops->AddCurrency(type, count);
  SoundManager& sounds = world.Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::InGame, {});
  sounds.StopSFX(true);  // the death of a boss has muted the sounds
  Stage().SetStageClear();
  world.PlayFor(1);
  EXPECT_FALSE(IsShown("Panel"));  // the end of the battle is shown first
  world.PlayFor(0.5);
  EXPECT_EQ(sounds.CountPlaying(SoundType::InGame_StageClear), 1);
  world.PlayFor(3);
  EXPECT_THAT(RewardCounts(), ElementsAre("x150", "x2", "one", "one", "x3", "x1"));
  AdsManager::Instance()->builtInAdvertSeconds = 3;
  // Starts the advert, asks to leave it and confirms this, all before its 3 seconds are over.
  for (const char* button : {"go_DoubleReward/In", "UIPopup_Advert/Leave", "UIPopup_Advert/Go"}) Tap(button);
  EXPECT_EQ(Resources().GetInGameRewardCurrency(Ingd_1001), 3)
      << "an advert that was closed early must not give the reward";
  AdsManager::Instance()->builtInAdvertSeconds = 0;
  Tap("go_DoubleReward/In");
  // The early exit hasn't used up the offer, but the completed advert does. Ingredients go from 3
  // to 6 and stones from 2 to 4, while gold stays at 150.
  EXPECT_FALSE(IsShown("go_DoubleReward"));
  EXPECT_EQ(Resources().GetInGameRewardCurrency(Ingd_1001), 6);
  EXPECT_EQ(Resources().GetInGameRewardCurrency(HeroStone_Fire), 4);
  EXPECT_EQ(Resources().GetInGameRewardCurrency(Gold), 150);
  // A direct second call must refuse as well, so hiding the button isn't the only protection
  // against doubling twice.
  EXPECT_FALSE(Stage().Drops->DoubleIngredients());

  // The time is stored in whole seconds and cut, not rounded: 183.9 becomes 183.
  Stage().Time->CurrentTime = 183.9f;
  Tap("Confirm/In");
  EXPECT_EQ(returnsToRestaurant, 1);
  EXPECT_TRUE(Session::Current().IsLastClearStage);
  EXPECT_EQ(Session::Current().LastStageTime, 183);
}

TEST_F(BattleEnd, HeartsAreShownAtTheirPositions) {
  // Leaves 30% of the health, for which the result has to show a single heart.
  Stage().Wall->HP().TakeDamage({}, Stage().Wall->HP().MaxHP * 0.7f);
  Stage().SetStageClear();
  world.PlayFor(4);
  const Box& heart = *world.Root().Find<Box>("go_Hearts");
  const Vec2 offset = heart.CanvasArea().Center() - world.Root().Find<Box>("Heart1")->CanvasArea().Center();
  EXPECT_LT(offset.Length(), 5);
  // Exactly one child may be visible, so the other variants of the hearts can't overlap the right
  // one.
  EXPECT_EQ(std::ranges::count_if(heart.Owner().Parent()->Children(), &Object::IsShown), 1);
}

// The wall can be destroyed while the player has to choose something.
TEST_F(BattleEnd, DefeatClosesAllChoicesAndGrantsOnlyTheGoldOfABox) {
  // Two choices wait at once, the level and the box, which the count of 2 below confirms.
  LevelUpNow();
  Stage().Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_201"));
  BigInteger gold = Stage().Exp->GetOpenBox().gold;
  for (const LevelUpDataInfo& prize : Stage().Exp->GetOpenBox().prizes) gold += prize.Gold;
  EXPECT_EQ(OpenPopupCount(), 2);
  const int heroes = Stage().Board->GetCharacterCount();
  Stage().Wall->HP().TakeDamage({}, 1000);
  EXPECT_TRUE(IsPopupOpen("UIPopup_UseItem_Revive"));
  ClosePopup("UIPopup_UseItem_Revive");
  EXPECT_TRUE(IsPopupOpen("UIPopup_StageFail"));
  EXPECT_EQ(OpenPopupCount(), 1);
  // Closing the level choice normally adds a hero. After a defeat it must not, and the box gives
  // no skill either, only its gold.
  EXPECT_EQ(Stage().Board->GetCharacterCount(), heroes);
  EXPECT_TRUE(Stage().Skill->GetPassiveSkillTypeDictionary().empty());
  EXPECT_EQ(Resources().GetInGameRewardCurrency(CurrencyType::Gold), gold);
}

TEST_F(BattleEnd, DefeatAdvisesToUpgradeHeroes) {
  // With gold and stones in hand the player can afford an upgrade, and the advice depends on that.
  Resources().AddCurrency(CurrencyType::Gold, 1000);
  Resources().AddCurrency(CurrencyType::HeroStone_Normal, 10);
  SoundManager& sounds = world.Root().Add<SoundManager>();
  sounds.LoadAudio(GameStep::InGame, {});
  Stage().SetStageFail();
  EXPECT_EQ(sounds.CountPlaying(SoundType::InGame_StageFail), 1);
  EXPECT_EQ(Text("UIPopup_StageFail/Words"), Translate("Desc_StageFail_Train"));
}

TEST_F(BattleEnd, TapSkipsTheAnimations) {
  Stage().Drops->AddCurrency(CurrencyType::Ingd_1001, 3);
  Stage().SetStageFail();
  EXPECT_FALSE(IsShown("Ribbon"));
  // A tap on the background is enough. The ribbon must then be visible and the first reward at its
  // final size, long before the animations would have ended.
  Tap("Sky");
  world.PlayFor(0.3);
  EXPECT_TRUE(IsShown("Ribbon"));
  EXPECT_EQ(world.Root().Find("itemParent")->Children().front()->Scale(), Vec2(1, 1));
  EXPECT_FALSE(IsShown("go_DoubleReward"));  // the first stage has no doubled rewards
}

TEST_F(BattleEnd, ManyRewardsAreVisibleWithoutScrolling) {
  // Frames with different numbers don't share a cell, so this fills the result with 16 rewards.
  for (int frame = 1; frame <= 16; ++frame) Stage().Drops->AddCurrency(CurrencyType::ProfileFrame, frame);
  Stage().SetStageFail();
  Tap("Sky");
  world.PlayFor(1);
  const Rect visibleArea = world.Root().Find<Box>("itemLayout")->CanvasArea();
  for (const Object* reward : world.Root().Find("itemParent")->Children()) {
    const Rect area = Box::Find(*reward)->CanvasArea();
    // Both corners of a cell must be inside, so one that is only partly visible fails too.
    EXPECT_TRUE(visibleArea.Contains(area.min) && visibleArea.Contains(area.max)) << area.min.x << " " << area.min.y;
  }
}

TEST_F(BattleEnd, PauseShowsTheDamageOfEachHero) {
  // The total is 50 + 123.4 + 826.6 = 1000. The Knight has 5% of it, and the two entries of the
  // Archer are added up to 950, or 95%. A hero without damage is still listed, with 0%.
  Stage().Board->AddCharacterDamageMeter(CharacterType::Knight, 1, 50);
  Stage().Board->AddCharacterDamageMeter(CharacterType::Archer, 1, 123.4f);
  Stage().Board->AddCharacterDamageMeter(CharacterType::Archer, 2, 826.6f);
  OpenPopup("UIPopup_StagePause");
  std::vector<std::string> percentages;
  for (const Label* label : world.Root().Find("itemDamageMeter")->GetAllInTree<Label>())
    if (label->Owner().Name() == "txt_DamageMeter") percentages.push_back(label->text);
  EXPECT_THAT(percentages, ElementsAre("[5%]", "[95%]", "[0%]"));
}

TEST_F(BattleEnd, LeavingTheBattleGrantsTheDrops) {
  // The gold is dropped on the field, and automatic collection is off. Leaving must still grant
  // it, although the stage doesn't count as cleared.
  Stage().Drops->GenerateCurrency(CurrencyType::Gold, 5, {});
  Tap("go_PauseButton");
  Tap("UIPopup_StagePause/Exit");
  Tap("UIPopup_WarningExit/Leave");
  EXPECT_EQ(returnsToRestaurant, 1);
  EXPECT_FALSE(Session::Current().IsLastClearStage);
  EXPECT_EQ(Resources().GetInGameRewardCurrency(CurrencyType::Gold), 5);
}
}  // namespace
