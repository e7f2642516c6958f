/*
 * Shows battles together with their screen, at chosen moments. Some samples play a battle ahead or
 * let it run by itself, while others build a battle, place heroes and then bring about one event,
 * result or popup. The helpers return the stage or work on it directly, and the player's items and
 * settings live in the shared UserDataManager. The offer that a battle begins with is closed
 * before a sample sets up its own moment.
 */
#include "players/battle_screen.h"

#include "battle/board/board.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "battle/stage/display_values.h"
#include "battle/stage/wall.h"
#include "foundation/runtime/popups.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "samples/sample.h"
#include "tables/skill.h"
#include "ui/screens/battle/announcements.h"
#include "ui/screens/battle/stage_pause.h"
#include "ui/screens/battle/use_item.h"
#include "ui/screens/battle/warning_exit.h"

SAMPLE(BattleScreen) { BuildBattleWithScreen(world); }

// Runs a battle for this time. The first offer of each choice is taken.
static void BuildRunningBattle(World& world, const BattlePlayer& player, const BattleSetup& setup, int seconds) {
  // The choice to collect automatically belongs to the player's data, not to the battle, so it is
  // set before the battle is built.
  UserDataManager::SetAutoCollect(true);
  InGameStage& stage = BuildBattleWithScreen(world, player, setup);
  // Each step lasts a quarter of a second, so 40 seconds take 160 steps. The loop ends early when
  // the battle is over.
  for (int i = 0; i < seconds * 4 && !stage.IsOver; ++i) {
    // The popups are closed before each step, so that an offer from the last step doesn't hold up
    // the next one. ClosePopup is called for all three names, whether or not they are open.
    for (const char* popup : {"UIPopup_SkillSelect", "UIPopup_BoxReward", "UIPopup_BoxReward_LuckyBox"})
      ClosePopup(popup);
    world.PlayFor(0.25);
  }
}
SAMPLE(BattleRush) { BuildRunningBattle(world, {.level = 5}, {.stageNo = 3}, 40); }
SAMPLE(BattleBoss) {
  BuildRunningBattle(
      world,
      {.deck = {CharacterType::Rose, CharacterType::Archer, CharacterType::IceMage}, .level = 10, .talentLevel = 10},
      {.stageNo = 5}, 81);
}

// One battle of each chapter, from the start, with a typical team for this chapter. The first offer of each choice is
// taken. The heroes have higher levels than usual, which make up for missing relics and awakenings.
namespace {
// Takes offers for as long as the world runs. BuildRunningBattle plays its time before it returns,
// but with this component the battle goes on afterwards, in the world's own updates.
class FirstOfferPicker : public Component {
 protected:
  void OnUpdate(float) override {
    for (const char* popup : {"UIPopup_SkillSelect", "UIPopup_BoxReward", "UIPopup_BoxReward_LuckyBox"})
      ClosePopup(popup);
  }
};
COMPONENT(FirstOfferPicker)

void BuildAutomaticBattle(World& world, const BattlePlayer& player, const BattleSetup& setup) {
  UserDataManager::SetAutoCollect(true);
  BuildBattleWithScreen(world, player, setup);
  // It sits at the root rather than on the stage, and is added once the battle with its first
  // offer exists. That offer is then taken in the next update.
  world.Root().Add<FirstOfferPicker>();
}
}  // namespace

using enum CharacterType;
SAMPLE(FightMeadow) { BuildAutomaticBattle(world, {.deck = {Chef, Knight, Archer, IceMage, Thief}}, {}); }
SAMPLE(FightCave) {
  BuildAutomaticBattle(
      world, {.deck = {Knight, Gladiator, Crusades, Chef, ElectricalScientist}, .level = 20, .talentLevel = 20},
      {.chapterNo = 2, .stageNo = 3});
}
SAMPLE(FightDesert) {
  BuildAutomaticBattle(world,
                       {.deck = {Shinobi, Oni, NineTailedFox, Sweetie, Blacksmith}, .level = 26, .talentLevel = 35},
                       {.chapterNo = 3, .stageNo = 4});
}
SAMPLE(FightLava) {
  BuildAutomaticBattle(world,
                       {.deck = {Lucifer, Gladiator, Shepherd, NineTailedFox, Shinobi}, .level = 50, .talentLevel = 60},
                       {.chapterNo = 4, .stageNo = 5});
}
SAMPLE(FightSnow) {
  BuildAutomaticBattle(
      world, {.deck = {GothLoli, ElectricalScientist, Monk, FighterTerry, Lucifer}, .level = 50, .talentLevel = 90},
      {.chapterNo = 5, .stageNo = 3});
}

// The team has two legendary heroes. When they are on the board, their active skills wait for a tap.
SAMPLE(FightLegends) {
  BuildAutomaticBattle(world, {.deck = {Yukionna, Rose, Chef, Archer, Pirate}, .level = 12, .talentLevel = 20},
                       {.stageNo = 8});
}

// A battle at night with a weak team: the wall is in danger from the second minute on, and the boss reaches it.
SAMPLE(FightNight) {
  BuildAutomaticBattle(world, {.deck = {Chef, Knight, Archer, IceMage, PlagueDoctor}, .level = 24, .talentLevel = 30},
                       {.chapterNo = 3, .stageNo = 5});
}

// All heroes are legendary, so each has an active skill button beside the field.
SAMPLE(BattleActiveSkills) {
  const std::vector<CharacterType> legends = {Yukionna, Rose, Hades};
  InGameStage& stage = BuildBattleWithScreen(world, {.deck = legends}, {.stageNo = 4});
  // The battle opens with an offer of skills. It is closed here so that the board and the skill
  // buttons are in view.
  ClosePopup("UIPopup_SkillSelect");
  // Each legend is placed at step 1, in the order of the deck.
  for (const CharacterType legend : legends) stage.Board->GenerateCharacter(legend, 1);
}

// A level-up, with matching heroes on the board.
SAMPLE(BattleLevelUp) {
  InGameStage& stage = BuildBattleWithScreen(world, {}, {.stageNo = 4});
  ClosePopup("UIPopup_SkillSelect");
  // Two Archers share step 1 and can merge, while the one at step 2 has no partner. The first
  // entry names std::pair, and the others take their type from it.
  for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1},
                                   {CharacterType::Archer, 1},
                                   {CharacterType::Archer, 2},
                                   {CharacterType::Knight, 2},
                                   {CharacterType::IceMage, 1}})
    stage.Board->GenerateCharacter(hero, step);
  // The level and the experience are written directly, which by itself offers nothing.
  // CheckLevelUp has to follow, because it compares the two and starts the level-up.
  stage.Exp->CurLv = 6;
  stage.Exp->CurrentExp = 1000;
  stage.Exp->CheckLevelUp();
}

// Builds a finished battle with rewards and damage, then ends it with a victory or a defeat. Both
// results get the same numbers, so the two screens can be compared.
static void BuildResult(World& world, bool isClear) {
  using enum CurrencyType;
  // This list lives in the player's data and outlasts a battle. It is emptied first, so that
  // entries from before don't mix with the rewards below.
  UserDataManager::UserResourceData.InGameRewardListDictionary2.clear();
  InGameStage& stage =
      BuildBattleWithScreen(world,
                            {.deck = {CharacterType::Yukionna, CharacterType::Archer, CharacterType::IceMage,
                                      CharacterType::Chef, CharacterType::Rose}},
                            {.stageNo = 4});
  ClosePopup("UIPopup_SkillSelect");
  // There are many kinds on purpose, thirteen in all: experience, money, stones, ingredients,
  // dishes and a profile frame.
  const std::pair<CurrencyType, int> rewards[] = {
      {Exp, 12},      {Gold, 286},    {HeroStone_Fire, 2}, {HeroStone_Grass, 1}, {Ingd_1001, 6},
      {Ingd_1003, 4}, {Ingd_1004, 6}, {Ingd_1005, 6},      {Food_1004, 1},       {ProfileFrame, 2},
      {Gem, 12},      {RiftStone, 2}, {Food_1002, 1}};
  for (const auto& [type, count] : rewards) stage.Drops->AddCurrency(type, count);
  // The damages add up to 1000, so the shares are easy to check: 38, 24, 19, 12 and 7 percent.
  const std::pair<CharacterType, float> damages[] = {{CharacterType::Yukionna, 380},
                                                     {CharacterType::IceMage, 240},
                                                     {CharacterType::Rose, 190},
                                                     {CharacterType::Archer, 120},
                                                     {CharacterType::Chef, 70}};
  for (const auto& [hero, damage] : damages) {
    stage.Board->AddCharacterDamageMeter(hero, 1, damage);
    // Each of the five heroes stands on the board twice, at step 1 and at step 2, which makes ten
    // heroes.
    for (const int step : {1, 2}) stage.Board->GenerateCharacter(hero, step);
  }
  // The result comes last, after the drops and the damage have been recorded, since it ends the
  // battle that they belong to.
  isClear ? stage.SetStageClear() : stage.SetStageFail();
}
SAMPLE(BattleVictory) { BuildResult(world, true); }
SAMPLE(BattleDefeat) { BuildResult(world, false); }

// A battle with several heroes, passive skills and items.
static InGameStage& BuildMidBattle(World& world) {
  // Callers get the stage back and add their own event or popup. The battle has no offer open at
  // that point.
  InGameStage& stage = BuildBattleWithScreen(world, {}, {.stageNo = 4});
  ClosePopup("UIPopup_SkillSelect");
  for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1},
                                   {CharacterType::Archer, 3},
                                   {CharacterType::Knight, 2},
                                   {CharacterType::IceMage, 2}})
    stage.Board->GenerateCharacter(hero, step);
  // The two passive skills get different levels, 2 and 4, so that a display can be checked for
  // mixing them up.
  stage.Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_DamageIncrease, 2);
  stage.Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_CriticalRatioUp, 4);
  // Three of each item go to the player's own stock rather than to the battle. The item popups and
  // the revival draw on them.
  for (const CurrencyType item :
       {CurrencyType::InGameItem_Heal, CurrencyType::InGameItem_Berserk, CurrencyType::InGameItem_Revive})
    UserDataManager::UserResourceData.AddCurrency(item, 3);
  return stage;
}
SAMPLE(BattlePause) {
  InGameStage& stage = BuildMidBattle(world);
  for (const auto& [type, count] :
       {std::pair{CurrencyType::Gold, 186}, {CurrencyType::RiftStone, 3}, {CurrencyType::Ingd_1001, 5}})
    stage.Drops->AddCurrency(type, count);
  // The damages are written as floats because the first pair fixes the type for the whole list.
  for (const auto& [hero, damage] :
       {std::pair{CharacterType::Archer, 380.f}, {CharacterType::IceMage, 240.f}, {CharacterType::Knight, 70.f}})
    stage.Board->AddCharacterDamageMeter(hero, 1, damage);
  // The popup opens after the drops and damages were added, so that they are there when it is
  // built.
  UIPopup_StagePause::Open();
}
SAMPLE(BattleLeave) {
  BuildMidBattle(world);
  UIPopup_WarningExit::Open();
}
SAMPLE(BattleItem) {
  BuildMidBattle(world);
  UIPopup_UseItem_Default::Open(CurrencyType::InGameItem_Berserk);
}
SAMPLE(BattleHeal) {
  // The wall loses some health before the popup opens, so there is something to heal.
  BuildMidBattle(world).Wall->HP().TakeDamage({}, 55);
  UIPopup_UseItem_Default::Open(CurrencyType::InGameItem_Heal);
}
// No popup is opened by hand here. The large damage to the wall is what leads to the offer of a
// revival, with three revival items in stock.
SAMPLE(BattleRevive) { BuildMidBattle(world).Wall->HP().TakeDamage({}, 1000); }
SAMPLE(BattleReviveBuy) {
  InGameStage& stage = BuildMidBattle(world);
  // The items from BuildMidBattle are taken away before the blow falls. Afterwards it would be too
  // late, since the damage itself brings up the offer.
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::InGameItem_Revive);
  stage.Wall->HP().TakeDamage({}, 1000);
}

// Opens a box through the battle's own experience object, as a box found in play would. The id
// must be in the skill table, because the result of the lookup is dereferenced without a check.
static void BuildBox(World& world, std::string_view id) {
  BuildMidBattle(world).Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData(id));
}
SAMPLE(BattleBox) { BuildBox(world, "Box_103"); }
SAMPLE(BattleLuckyBox) { BuildBox(world, "Box_201"); }
// Only the signal is sent, so the alarm appears without waiting for the boss. No monster is
// created here.
SAMPLE(BattleAlarmBoss) { BuildMidBattle(world).Events.bossHourStarted.Emit(MonsterType::Boss_Carrot); }
SAMPLE(BattleAlarmRush) {
  InGameStage& stage = BuildMidBattle(world);
  // The displays get their values before the rush is announced. Initialize hands over the signal,
  // and each function sends one fixed value through it: 18.6 and 30 for the rush, 12.3 for the
  // box.
  stage.Delegate->RushHourInfoChange.Initialize([](auto& signal) { signal.Emit(18.6f, 30); });
  stage.Delegate->BoxTimerInfoChange.Initialize([](auto& signal) { signal.Emit(12.3f); });
  stage.Events.rushHourStarted.Emit();
}
SAMPLE(BattleAlarmHero) {
  InGameStage& stage = BuildMidBattle(world);
  // Both signals are sent with no time between them, so two announcements are due at once. IceMage
  // comes first.
  stage.Events.heroReachedMaxStep.Emit(CharacterType::IceMage);
  stage.Events.heroReachedMaxStep.Emit(CharacterType::Archer);
}
SAMPLE(BattleSpeedUp) {
  BuildMidBattle(world);
  UIPopup_SpeedUp::Open();
}
