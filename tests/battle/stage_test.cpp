// Tests the battle's commands, its clock and its end.
#include "battle/custom_waves_fixture.h"
#include "battle/stage/display_values.h"
#include "logged_errors.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/quest_data.h"

namespace {
using testing::ElementsAre;

// No command follows the start, so the battle plays itself. ElementsAre(true) asks for exactly one
// announcement of the end, so a second one would fail, too.
TEST_F(BattleTest, BotWinsTheFirstStage) {
  InGameStage& stage = StartBattle({}, {});
  std::vector<bool> results;
  const Subscription subscription =
      stage.Events.battleEnded.Listen([&](bool isClear, float) { results.push_back(isClear); });
  world.PlayFor(stage.Info->Time + 5);
  EXPECT_THAT(results, ElementsAre(true));
  EXPECT_TRUE(UserDataManager::IsClearStage(1, 1));
  EXPECT_EQ(UserDataManager::SelectedStageNo(), 2);
  EXPECT_THAT(reports, testing::IsEmpty());
}

// This uses no fixture because play creates a World of its own for each battle. Equal seeds must
// give identical results, while another speed may change single battles and must just keep the
// total of kills close.
TEST(Battles, AreEqualWithEqualSeedsAndSimilarAtAnySpeed) {
  struct Result {
    int kills = 0, level = 0;
    float wall = 0;
    bool operator==(const Result&) const = default;
  };
  const auto play = [&](int speedStep, uint64_t seed) {
    World world;
    // The seed is set before BuildBattle, so random choices made during the building depend on it
    // as well.
    world.random.Seed(seed);
    // A recipe that the player has doesn't drop again, and would change the battle.
    UserDataManager::UserResourceData = {};
    // A battle takes its speed from the save when it starts, so this must come before BuildBattle.
    UserDataManager::SetBattleSpeedStep(speedStep);
    BuildBattle(world, {.level = 10}, {.stageNo = 5});
    const InGameStage& stage = *InGameStage::Instance();
    while (stage.Time->CurrentTime < 60 && !stage.IsOver) world.PlayFrame(1 / 60.);
    return Result{stage.Exp->KillCount, stage.Exp->CurLv, stage.Wall->HP().HPRatio()};
  };
  LoggedErrors reports;
  EXPECT_EQ(play(1, 7), play(1, 7));
  int slowKills = 0, fastKills = 0;
  // Chance may decide a single battle, so the kills of 24 seeds are added up. The check for more
  // than 120 slow kills keeps the tolerance meaningful: with 240 of them, the fast battles may
  // have 216 to 264, but two sums of zero would agree, too.
  for (uint64_t seed = 1; seed <= 24; ++seed) slowKills += play(1, seed).kills, fastKills += play(3, seed).kills;
  EXPECT_GT(slowKills, 24 * 5);
  EXPECT_NEAR(fastKills, slowKills, slowKills * 0.1);
}

TEST_F(BattleTest, PauseLastsUntilAllChoicesAreMade) {
  InGameStage& stage = StartBattle();
  EXPECT_EQ(stage.State, InGameState::Play);
  // Two calls stand for two open choices. Each needs its own resume, so the first one leaves the
  // state at Stop and the second one brings back Play.
  stage.PauseUntilPlayerReacts();
  stage.PauseUntilPlayerReacts();
  EXPECT_EQ(world.time.scale, 0);
  EXPECT_FALSE(stage.EnableUserAct());
  stage.SetGameContinue();  // a popup closes, but a choice is still open
  stage.ResumeAfterPlayerReacted();
  EXPECT_EQ(stage.State, InGameState::Stop);
  stage.ResumeAfterPlayerReacted();
  EXPECT_EQ(stage.State, InGameState::Play);
  EXPECT_GT(world.time.scale, 0);
  stage.SetStageFail();
  stage.SetStageClear();  // only the first result is used
  stage.SetGameContinue();
  EXPECT_EQ(stage.State, InGameState::Stop);
  EXPECT_FALSE(UserDataManager::IsClearStage(1, 1));
  stage.SetGamePause();  // a popup opens after the end, before the result is shown
  // Time must go on after the end even though the state is Stop, so this pause must not set the
  // scale to 0.
  EXPECT_GT(world.time.scale, 0);
}

struct BattleWithoutWaves : CustomWavesTest {};

TEST_F(BattleWithoutWaves, EverythingContinuesAfterAPause) {
  // The pause begins before the first frame, so the wave of second 2 is still to come and must
  // appear in the 3 seconds after the pause.
  InGameStage& stage = StartWithWaves({{.Sec = 2, .No = 101, .SpawnCount = 1, .SpawnRepeat = 1}});
  const auto gems = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Gem); };
  const BigInteger gemsBefore = gems();
  MonsterController& monster = SpawnMonster({0, 3});
  monster.HP->Initialize(10000);
  stage.Exp->MaxExp = 1e6f;  // prevents a choice, which would add another hero
  stage.Board->GenerateCharacter(CharacterType::Archer, 1);
  stage.Drops->GenerateCurrency(CurrencyType::Gem, 1, {0, 0});
  stage.SetGamePause();
  world.PlayFor(1);
  stage.SetGameContinue();
  InputManager::Instance()->Callback(InputManager::Touch::M1_Down, {100, 100});
  world.PlayFor(3);
  EXPECT_EQ(gems(), gemsBefore + 1) << "taps collect nothing";
  EXPECT_LT(monster.HP->CurHP, 10000) << "heroes don't attack";
  EXPECT_LT(monster.GetFeetPosition().y, 2.9f) << "monsters don't walk";
  EXPECT_EQ(stage.Spawner->GetMonsters().size(), 2) << "no monsters spawn";
}

TEST_F(BattleWithoutWaves, EventsCountForQuests) {
  using enum UserEventType;
  const UserEventType countedEvents[] = {GamePlay,      HeroSpawn, HeroEvolution, MonsterKill,
                                         GetIngredient, GetRecipe, StageClear};
  const auto getCount = [](UserEventType event) {
    return UserDataManager::UserAchievementData.GetAchievementCount(QuestType::Common, 0, event);
  };
  std::map<UserEventType, BigInteger> countsBefore;
  // This start isn't counted. The counts are read between the two starts, so GamePlay has to grow
  // through the second one.
  StartWithoutWaves();
  for (const UserEventType event : countedEvents) countsBefore[event] = getCount(event);
  InGameStage& stage = StartWithoutWaves();
  // No other step places heroes, so these three equal knights and the seconds after them must
  // raise both HeroSpawn and HeroEvolution.
  for (int i = 0; i < 3; ++i) stage.Board->GenerateCharacter(CharacterType::Knight, 1);
  world.PlayFor(3);
  SpawnMonster({0, 3}).HP->TakeDamage({}, 1e9f);
  stage.Drops->GenerateIngredient(CurrencyType::Ingd_1001, 1, {0, 0});
  stage.Drops->GenerateRecipe(CurrencyType::Food_1001, {0, 0});
  stage.SetStageClear();
  for (const UserEventType event : countedEvents) EXPECT_GT(getCount(event), countsBefore[event]) << Name(event);
}

TEST_F(BattleTest, AnalyticsEventsContainChapterAndStage) {
  // Analytics must exist before the battle starts, or the two events of the start would be missing
  // from the list.
  Analytics& analytics = world.Root().Add<Analytics>();
  InGameStage& stage = StartBattle({.stageNo = 3});
  stage.Time->CurrentTime = 29.99f;
  world.PlayFor(0.1);
  stage.Time->CurrentTime = 59.99f;
  // A frame of 0.1 seconds at scale 15 moves the clock by 1.5 seconds, from 59.99 to 61.49.
  world.time.scale = 15;
  world.PlayFrame(0.1);  // the clock jumps from 59 to 61 seconds, so there is no event for 60
  stage.SetStageFail();
  std::vector<std::string> events;
  for (const std::string& event : analytics.Events())
    if (event.starts_with("progress") || event.starts_with("design StageProgress")) events.push_back(event);
  EXPECT_THAT(events, ElementsAre("design StageProgress:1:3:000", "progress Start 0001 0003",
                                  "design StageProgress:1:3:030", "progress Fail 0001 0003"));
}

// The achievements outlive the battles, so the three calls build on one another: 73.9 is saved as
// 73, a later 20 doesn't lower it, and 100 raises it. Changing their order would change the
// expected values.
TEST_F(BattleTest, BestHealthOfTheWallIsSaved) {
  const auto winWithWallHealth = [&](float percent) {
    InGameStage& stage = StartBattle();
    stage.Wall->HP().CurHP = stage.Wall->HP().MaxHP * percent / 100;
    stage.SetStageClear();
    UserAchievementData& achievements = UserDataManager::UserAchievementData;
    return std::pair{int(achievements.GetAchievementCount(QuestType::Stage, 1, UserEventType::RemainHP50).ToDouble()),
                     int(achievements.GetAchievementCount(QuestType::Stage, 1, UserEventType::RemainHP100).ToDouble())};
  };
  EXPECT_EQ(winWithWallHealth(73.9f), (std::pair{73, 73}));
  EXPECT_EQ(winWithWallHealth(20), (std::pair{73, 73}));
  EXPECT_EQ(winWithWallHealth(100), (std::pair{100, 100}));
}

// ---- the clock ----

TEST_F(BattleTest, ClockReportsEachSecondOnceAndSkipsNoWave) {
  InGameStage& stage = StartBattle();
  std::vector<int> reportedSeconds;
  Subscription subscription;
  stage.Delegate->TimeInfoChange.AddDelegate(
      subscription, [&](float time) { reportedSeconds.push_back(int(time)); }, false);
  world.PlayFor(3.5);
  EXPECT_THAT(reportedSeconds, ElementsAre(1, 2, 3));
  const int skippedSeconds = 40;
  stage.Time->CurrentTime += skippedSeconds;  // a jump of the clock
  // The total is read after the jump and compared two seconds later: the spawner must not change
  // it when it meets the new time, about 43.5, and must still put monsters on the field.
  const int monsterCount = stage.Spawner->AllMonsterCount;
  world.PlayFor(2);
  EXPECT_EQ(stage.Spawner->AllMonsterCount, monsterCount);
  EXPECT_GT(stage.Spawner->GetMonsters().size(), 0);
}

TEST_F(BattleTest, SpeedButtonGoesThroughTheOwnedSpeeds) {
  InGameStage& stage = StartBattle();
  // Presses the button and returns the scale with the step in the save. Steps 1, 2 and 3 mean the
  // scales 1, 1.5 and 2, and a press at the last one goes back to the first.
  const auto pressSpeedButton = [&] {
    stage.Time->ChangeTimeScale();
    // The step shrinks as the scale grows, so their product stays the same: 0.01 at 1.5 and 0.0075
    // at 2.
    EXPECT_NEAR(world.time.step * world.time.scale, 0.015, 1e-6);
    return std::pair{stage.Time->TimeScale(), UserDataManager::BattleSpeedStep()};
  };
  EXPECT_EQ(pressSpeedButton(), (std::pair{1.5f, 2}));
  EXPECT_EQ(pressSpeedButton(), (std::pair{2.f, 3}));
  EXPECT_EQ(pressSpeedButton(), (std::pair{1.f, 1}));
  UserDataManager::SetBattleSpeedStep(4);  // the save has a speed that the player doesn't own
  EXPECT_EQ(StartBattle().Time->TimeScale(), 1);
}

TEST_F(BattleTest, SlowMotionOfABossDoesNotEndAPause) {
  InGameStage& stage = StartBattle();
  world.PlayFor(1);
  stage.Time->SetBossEffect(true);
  world.PlayFor(0.1);
  EXPECT_LT(world.time.scale, 0.5);
  stage.SetGamePause();
  // Three seconds are enough for the slow motion to run out, and its end must not set the scale
  // back while the pause lasts.
  world.PlayFor(3);
  EXPECT_EQ(world.time.scale, 0);
  stage.SetGameContinue();
  world.PlayFor(3);
  EXPECT_EQ(world.time.scale, 1);
  const float step = world.time.step;
  stage.Time->SetBossEffect(true);
  world.PlayFor(0.1);
  InGameManager::Instance()->Clear();  // leaving the battle ends the slow motion
  EXPECT_EQ(world.time.scale, 1);
  EXPECT_EQ(world.time.step, step);
}

TEST_F(BattleTest, BattleDoesNotEndBeforeTheLastBossAppears) {
  InGameStage& stage = StartBattle({.stageNo = 5});
  stage.Wall->HP().ActiveState = false;
  // The count is set by hand, and the spawner is disabled so that it doesn't change it. As long as
  // it is 1, the battle goes on past its time; at 0 it ends within 0.1 seconds.
  stage.Spawner->RemainBossCount = 1;
  stage.Spawner->SetEnabled(false);
  stage.Time->CurrentTime = float(stage.Info->Time);
  world.PlayFor(1);
  EXPECT_FALSE(stage.IsOver);
  stage.Spawner->RemainBossCount = 0;
  world.PlayFor(0.1);
  EXPECT_TRUE(stage.IsOver);
}

TEST_F(BattleTest, ListenerMayCloseTheBattleWhenItEnds) {
  InGameStage& stage = StartBattle();
  Subscription reviveSubscription = stage.Events.reviveOffered.Listen([&] { stage.Wall->DeclineRevive(); });
  Subscription endSubscription =
      stage.Events.battleEnded.Listen([](bool, float) { InGameManager::Instance()->Clear(); });
  // All of this happens inside one call: the wall falls, the revive is offered and declined, the
  // end is announced, and the listener clears the battle. The reference to the stage must not be
  // used afterwards, so the check asks the static IsInstance.
  stage.Wall->HP().TakeDamage({}, 1e9f, false, false);
  EXPECT_FALSE(InGameStage::IsInstance());
}

TEST_F(BattleTest, HeroesCheerOnlyAfterAVictory) {
  for (const bool isClear : {true, false}) {
    InGameStage& stage = StartBattle();
    stage.Board->GenerateCharacter(CharacterType::Knight, 1);
    const Object& knight = stage.Board->GetCharacterController(CharacterType::Knight)->Owner();
    isClear ? stage.SetStageClear() : stage.SetStageFail();
    EXPECT_EQ(knight.Get<Animator>()->GetCurrentClip()->name == "figure/hero#Cheer", isClear);
  }
}

TEST_F(BattleTest, ItemsAreUsedOnlyWhenTheyHelp) {
  using enum CurrencyType;
  InGameStage& stage = StartBattle();
  InGameSkillController& skill = *stage.Skill;
  HPController_Wall& wall = stage.Wall->HP();
  UserResourceData& owned = UserDataManager::UserResourceData;
  const GameConfigManager& config = *GameConfigManager::Instance();
  wall.CurHP = 10;
  EXPECT_FALSE(skill.UseItem(InGameItem_Heal));  // the player has none
  for (const CurrencyType item : {InGameItem_Heal, InGameItem_Berserk, InGameItem_Revive}) owned.AddCurrency(item, 2);
  EXPECT_FALSE(skill.UseItem(InGameItem_Revive));  // the wall isn't destroyed
  EXPECT_TRUE(skill.UseItem(InGameItem_Heal));
  EXPECT_FLOAT_EQ(wall.CurHP, 10 + wall.MaxHP * config.Effect_InGameItem_Heal / 100);
  // At full health the item is refused, and a refusal costs nothing: of two items one is left, and
  // the number of uses has fallen by one.
  wall.CurHP = wall.MaxHP;
  EXPECT_FALSE(skill.UseItem(InGameItem_Heal));
  EXPECT_EQ(skill.RemainHealCount, config.Item_UseCount_Heal - 1);
  EXPECT_EQ(owned.GetCurrency(InGameItem_Heal), 1);
  stage.Board->GenerateCharacter(CharacterType::Knight, 1);
  CharacterBuffController& buff = *stage.Board->GetCharacters()[0]->Buff;
  for (const float speed : {1.f, 2.f}) {  // the effect lasts for the same game time at each speed
    world.time.scale = speed;
    EXPECT_TRUE(skill.UseItem(InGameItem_Berserk));
    EXPECT_FALSE(skill.UseItem(InGameItem_Berserk));  // the effect is active already
    EXPECT_FLOAT_EQ(buff.AttackPowerRatio(), 1 + config.Effect_InGameItem_Berserk_Damage / 100);
    EXPECT_NE(EffectManager::GetUseEffect(EffectType::InGameEffect_DamageBuff), nullptr);
    // PlayFor counts unscaled seconds, so the duration is divided by the speed. An effect of 10
    // seconds, for example, would be over after 5 at speed 2; the extra 0.5 seconds of game time
    // is a margin.
    world.PlayFor((config.Effect_InGameItem_Berserk_Time + 0.5) / speed);
    EXPECT_FLOAT_EQ(buff.AttackPowerRatio(), 1);
    EXPECT_EQ(EffectManager::GetUseEffect(EffectType::InGameEffect_DamageBuff), nullptr);
  }
  EXPECT_EQ(skill.RemainDamageBuffCount, config.Item_UseCount_DamageBuff - 2);
}

TEST_F(BattleTest, BotHealsOnlyWithOwnedItems) {
  UserResourceData& owned = UserDataManager::UserResourceData;
  // With no item the wall must not rise above 10 and the count must not become negative; with one
  // item the bot must use it within 3 seconds, so in both cases none is left.
  for (const int itemCount : {0, 1}) {
    HPController_Wall& wall = StartBattle({}, {.bot = BotSkill::Expert}).Wall->HP();
    owned.AddCurrency(CurrencyType::InGameItem_Heal, itemCount);
    wall.CurHP = 10;
    world.PlayFor(3);
    EXPECT_EQ(wall.CurHP > 10, itemCount > 0);
    EXPECT_EQ(owned.GetCurrency(CurrencyType::InGameItem_Heal), 0);
  }
}
}  // namespace
