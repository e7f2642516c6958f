#include "samples/battle.h"

#include "battle/board/board.h"
#include "battle/stage/camera.h"
#include "battle/stage/managers.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "samples/player.h"
#include "samples/sample.h"
#include "tables/game_config_manager.h"
#include "tables/table_data_manager.h"

void BuildBattle(World& world, const BattlePlayer& player, const BattleCall& call) {
  Need<TableDataManager>(world);
  Need<GameConfigManager>(world);
  Need<EffectManager>(world);
  Need<InputManager>(world);
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes.HeroCardLevelDictionary.clear();
  heroes.HeroCardAwakeDictionary.clear();
  heroes.HeroDeckDictionary[heroes.CurrentDeckNo].clear();
  for (size_t i = 0; i < player.deck.size(); ++i) {
    const CharacterType hero = player.deck[i];
    heroes.HeroCardLevelDictionary[hero] = player.level;
    heroes.HeroCardAwakeDictionary[hero] = i < player.awakenings.size() ? player.awakenings[i] : 0;
    heroes.HeroDeckDictionary[heroes.CurrentDeckNo][int(i) + 1] = hero;
  }
  for (const CharacterType hero : player.others) heroes.HeroCardLevelDictionary[hero] = player.othersLevel;
  for (const TalentUpgradeType talent : {TalentUpgradeType::Damage, TalentUpgradeType::HP})
    UserDataManager::AddTalentLv(talent, player.talents - UserDataManager::GetTalentLv(talent));
  if (player.isTaught) MarkLessons();
  BeginBattle(world, call, player.bot);
}

BattleBot* BeginBattle(World& world, const BattleCall& call, BotSkill skill) {
  if (!InGameManager::IsInstance()) Make("templates/scenes/InGame", world.Root());
  InGameManager& battles = *InGameManager::Instance();
  battles.SetStage(call);
  BattleBot* bot = nullptr;
  Subscription begins;
  if (skill != BotSkill::None)
    begins = battles.stageLoaded.Listen([&] {
      bot = &InGameStage::Instance()->Owner().Add<BattleBot>();
      bot->skill = skill;
      bot->Play(*InGameStage::Instance());
    });
  battles.LoadProcessComplete();
  return bot;
}

SAMPLE(Battle) { BuildBattle(world, {}, {}); }
SAMPLE(BattleMeadow) { BuildBattle(world, {}, {.chapterNo = 1, .stageNo = 3}); }
SAMPLE(BattleCave) { BuildBattle(world, {.level = 20, .talents = 60}, {.chapterNo = 2, .stageNo = 3}); }
SAMPLE(BattleDesert) { BuildBattle(world, {.level = 30, .talents = 120}, {.chapterNo = 3, .stageNo = 3}); }
SAMPLE(BattleLava) { BuildBattle(world, {.level = 40, .talents = 180}, {.chapterNo = 4, .stageNo = 3}); }
SAMPLE(BattleSnow) { BuildBattle(world, {.level = 50, .talents = 240}, {.chapterNo = 5, .stageNo = 3}); }

// A hero hangs on the finger, and his equals are marked.
SAMPLE(BattleDrag) {
  BuildBattle(world, {.bot = BotSkill::None}, {.stageNo = 4});
  InGameStage& stage = *InGameStage::Instance();
  for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1},
                                   {CharacterType::Archer, 1},
                                   {CharacterType::Knight, 2},
                                   {CharacterType::IceMage, 3},
                                   {CharacterType::Knight, 1}})
    stage.Board->GenerateCharacter(hero, step);
  const auto pixel = [&](Vec2 place) { return stage.Camera->stageCamera->WorldToScreen(place + Vec2{0, 0.4f}); };
  Vec2 to;
  for (const InGameSlot* slot : stage.Board->Slots())
    if (slot->IsBlank()) to = pixel(slot->Place());
  for (const InGameSlot* slot : stage.Board->Slots())
    if (slot->Holds(CharacterType::Archer, 1)) {
      stage.Board->OnTouchDown(pixel(slot->Place()));
      stage.Board->OnTouchPress(to);
      break;
    }
}
