#include "players/battle_screen.h"

#include "battle/board/board.h"
#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/board/passives.h"
#include "battle/stage/channels.h"
#include "battle/stage/wall.h"
#include "foundation/runtime/popups.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "samples/sample.h"
#include "tables/skill.h"
#include "ui/screens/battle/alarms.h"
#include "ui/screens/battle/stage_pause.h"
#include "ui/screens/battle/use_item.h"
#include "ui/screens/battle/warning_exit.h"

SAMPLE(BattleScreen) { BuildScreen(world); }

// The middle of a battle, for somebody who takes the first card each time.
static void PlayAhead(World& world, const BattlePlayer& player, const BattleSetup& call, int seconds) {
  UserDataManager::SetAutoCollect(true);
  InGameStage& stage = BuildScreen(world, player, call);
  for (int i = 0; i < seconds * 4 && !stage.IsOver; ++i) {
    for (const char* question : {"UIPopup_SkillSelect", "UIPopup_BoxReward", "UIPopup_BoxReward_LuckyBox"})
      ClosePopup(question);
    world.Step(0.25);
  }
}
SAMPLE(BattleRush) { PlayAhead(world, {.level = 5}, {.stageNo = 3}, 40); }
SAMPLE(BattleBoss) {
  PlayAhead(world,
            {.deck = {CharacterType::Rose, CharacterType::Archer, CharacterType::IceMage}, .level = 10, .talents = 10},
            {.stageNo = 5}, 81);
}

// A whole battle of each chapter, for somebody who has just come there and takes the first card each time. The
// levels stand for relics and awakenings, too.
namespace {
class FirstCard : public Component {
 protected:
  void Frame(float) override {
    for (const char* question : {"UIPopup_SkillSelect", "UIPopup_BoxReward", "UIPopup_BoxReward_LuckyBox"})
      ClosePopup(question);
  }
};
COMPONENT(FirstCard)

void Watch(World& world, const BattlePlayer& player, const BattleSetup& call) {
  UserDataManager::SetAutoCollect(true);
  BuildScreen(world, player, call);
  world.Root().Add<FirstCard>();
}
}  // namespace

using enum CharacterType;
SAMPLE(FightMeadow) { Watch(world, {.deck = {Chef, Knight, Archer, IceMage, Thief}}, {}); }
SAMPLE(FightCave) {
  Watch(world, {.deck = {Knight, Gladiator, Crusades, Chef, ElectricalScientist}, .level = 20, .talents = 20},
        {.chapterNo = 2, .stageNo = 3});
}
SAMPLE(FightDesert) {
  Watch(world, {.deck = {Shinobi, Oni, NineTailedFox, Sweetie, Blacksmith}, .level = 26, .talents = 35},
        {.chapterNo = 3, .stageNo = 4});
}
SAMPLE(FightLava) {
  Watch(world, {.deck = {Lucifer, Gladiator, Shepherd, NineTailedFox, Shinobi}, .level = 50, .talents = 60},
        {.chapterNo = 4, .stageNo = 5});
}
SAMPLE(FightSnow) {
  Watch(world, {.deck = {GothLoli, ElectricalScientist, Monk, FighterTerry, Lucifer}, .level = 50, .talents = 90},
        {.chapterNo = 5, .stageNo = 3});
}

// Legends among them: once they stand there, their finishers wait for a tap.
SAMPLE(FightLegends) {
  Watch(world, {.deck = {Yukionna, Rose, Chef, Archer, Pirate}, .level = 12, .talents = 20}, {.stageNo = 8});
}

// A night of weak heroes: the wall is in danger from the second minute on, and the boss stands before it.
SAMPLE(FightNight) {
  Watch(world, {.deck = {Chef, Knight, Archer, IceMage, PlagueDoctor}, .level = 24, .talents = 30},
        {.chapterNo = 3, .stageNo = 5});
}

// All legends: each has a finisher beside the field.
SAMPLE(BattleFinishers) {
  const std::vector<CharacterType> legends = {Yukionna, Rose, Hades};
  InGameStage& stage = BuildScreen(world, {.deck = legends}, {.stageNo = 4});
  ClosePopup("UIPopup_SkillSelect");
  for (const CharacterType legend : legends) stage.Board->GenerateCharacter(legend, 1);
}

// A level has come: two equal heroes stand there already.
SAMPLE(BattleLevelUp) {
  InGameStage& stage = BuildScreen(world, {}, {.stageNo = 4});
  ClosePopup("UIPopup_SkillSelect");
  for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1},
                                   {CharacterType::Archer, 1},
                                   {CharacterType::Archer, 2},
                                   {CharacterType::Knight, 2},
                                   {CharacterType::IceMage, 1}})
    stage.Board->GenerateCharacter(hero, step);
  stage.Exp->CurLv = 6;
  stage.Exp->CurrentExp = 1000;
  stage.Exp->CheckLevelUp();
}

static void BuildEnd(World& world, bool isClear) {
  using enum CurrencyType;
  UserDataManager::UserResourceData.InGameRewardListDictionary2.clear();
  InGameStage& stage = BuildScreen(world,
                                   {.deck = {CharacterType::Yukionna, CharacterType::Archer, CharacterType::IceMage,
                                             CharacterType::Chef, CharacterType::Rose}},
                                   {.stageNo = 4});
  ClosePopup("UIPopup_SkillSelect");
  const std::pair<CurrencyType, int> gains[] = {
      {Exp, 12},      {Gold, 286},    {HeroStone_Fire, 2}, {HeroStone_Grass, 1}, {Ingd_1001, 6},
      {Ingd_1003, 4}, {Ingd_1004, 6}, {Ingd_1005, 6},      {Food_1004, 1},       {ProfileFrame, 2},
      {Gem, 12},      {RiftStone, 2}, {Food_1002, 1}};
  for (const auto& [type, count] : gains) stage.Drops->AddCurrency(type, count);
  const std::pair<CharacterType, float> deeds[] = {{CharacterType::Yukionna, 380},
                                                   {CharacterType::IceMage, 240},
                                                   {CharacterType::Rose, 190},
                                                   {CharacterType::Archer, 120},
                                                   {CharacterType::Chef, 70}};
  for (const auto& [hero, damage] : deeds) {
    stage.Board->AddCharacterDamageMeter(hero, 1, damage);
    for (const int step : {1, 2}) stage.Board->GenerateCharacter(hero, step);
  }
  isClear ? stage.SetStageClear() : stage.SetStageFail();
}
SAMPLE(BattleVictory) { BuildEnd(world, true); }
SAMPLE(BattleDefeat) { BuildEnd(world, false); }

// A battle that has gone on for a while.
static InGameStage& BuildRest(World& world) {
  InGameStage& stage = BuildScreen(world, {}, {.stageNo = 4});
  ClosePopup("UIPopup_SkillSelect");
  for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1},
                                   {CharacterType::Archer, 3},
                                   {CharacterType::Knight, 2},
                                   {CharacterType::IceMage, 2}})
    stage.Board->GenerateCharacter(hero, step);
  stage.Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_DamageIncrease, 2);
  stage.Skill->SetPassiveSkillLevel(PassiveSkillType::Passive_CriticalRatioUp, 4);
  for (const CurrencyType item :
       {CurrencyType::InGameItem_Heal, CurrencyType::InGameItem_Berserk, CurrencyType::InGameItem_Revive})
    UserDataManager::UserResourceData.AddCurrency(item, 3);
  return stage;
}
SAMPLE(BattlePause) {
  InGameStage& stage = BuildRest(world);
  for (const auto& [type, count] :
       {std::pair{CurrencyType::Gold, 186}, {CurrencyType::RiftStone, 3}, {CurrencyType::Ingd_1001, 5}})
    stage.Drops->AddCurrency(type, count);
  for (const auto& [hero, damage] :
       {std::pair{CharacterType::Archer, 380.f}, {CharacterType::IceMage, 240.f}, {CharacterType::Knight, 70.f}})
    stage.Board->AddCharacterDamageMeter(hero, 1, damage);
  UIPopup_StagePause::Open();
}
SAMPLE(BattleLeave) {
  BuildRest(world);
  UIPopup_WarningExit::Open();
}
SAMPLE(BattleItem) {
  BuildRest(world);
  UIPopup_UseItem_Default::Open(CurrencyType::InGameItem_Berserk);
}
SAMPLE(BattleHeal) {
  BuildRest(world).Wall->HP().TakeDamage({}, 55);
  UIPopup_UseItem_Default::Open(CurrencyType::InGameItem_Heal);
}
SAMPLE(BattleRevive) { BuildRest(world).Wall->HP().TakeDamage({}, 1000); }
SAMPLE(BattleReviveBuy) {
  InGameStage& stage = BuildRest(world);
  UserDataManager::UserResourceData.ResetCurrency(CurrencyType::InGameItem_Revive);
  stage.Wall->HP().TakeDamage({}, 1000);
}

static void BuildBox(World& world, std::string_view id) {
  BuildRest(world).Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData(id));
}
SAMPLE(BattleBox) { BuildBox(world, "Box_103"); }
SAMPLE(BattleLuckyBox) { BuildBox(world, "Box_201"); }
SAMPLE(BattleAlarmBoss) { BuildRest(world).Events.bossHour.Emit(MonsterType::Boss_Carrot); }
SAMPLE(BattleAlarmRush) {
  InGameStage& stage = BuildRest(world);
  stage.Delegate->RushHourInfoChange.Initialize([](auto& tell) { tell.Emit(18.6f, 30); });
  stage.Delegate->BoxTimerInfoChange.Initialize([](auto& tell) { tell.Emit(12.3f); });
  stage.Events.rushHour.Emit();
}
SAMPLE(BattleAlarmHero) {
  InGameStage& stage = BuildRest(world);
  stage.Events.heroUpgraded.Emit(CharacterType::IceMage);
  stage.Events.heroUpgraded.Emit(CharacterType::Archer);
}
SAMPLE(BattleSpeedUp) {
  BuildRest(world);
  UIPopup_SpeedUp::Open();
}
