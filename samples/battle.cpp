#include "samples/battle.h"

#include "battle/managers.h"
#include "battle/stage/board.h"
#include "battle/stage/camera.h"
#include "battle/stage/collect.h"
#include "battle/stage/experience.h"
#include "battle/stage/wall.h"
#include "playerdata/hero_data.h"
#include "playerdata/user_data_manager.h"
#include "samples/sample.h"
#include "services/effect_manager.h"
#include "services/input_manager.h"
#include "tables/game_config_manager.h"
#include "tables/table_data_manager.h"

namespace {
class BattleBot : public Component {
 public:
  BotSkill skill = BotSkill::Sensible;
  void Play(InGameStage& stage) {
    Listen(stage.News.levelUp, [&] { stage.Exp->Pick(Choose(stage.Exp->Offers())); });
    Listen(stage.News.box, [&] { stage.Exp->TakeBox(); });
    Listen(stage.News.revive, [&] { stage.Wall->Revive(); });
  }

 protected:
  void Frame(float) override {
    if (InGameStage::IsInstance()) InGameStage::Instance()->Collect->AutoCollect = true;
  }

 private:
  int Choose(const std::vector<LevelUpDataInfo>& offers) const {
    int best = 0;
    for (int i = 1; i < int(offers.size()); ++i)
      if (Worth(offers[size_t(i)]) > Worth(offers[size_t(best)])) best = i;
    return best;
  }
  int Worth(const LevelUpDataInfo& offer) const {
    if (skill == BotSkill::Careless || offer.Type == LevelUpDataInfoType::Gold) return 0;
    if (offer.Type == LevelUpDataInfoType::Skill) return offer.Skill == PassiveSkillType::Passive_DamageIncrease ? 14 : 8;
    const int owned = InGameStage::Instance()->Board->GetCharacterCountAll(offer.Character);
    return 10 + owned + (owned % 3 == 2 ? 5 : 0);
  }
};
COMPONENT(BattleBot)
}  // namespace

void BuildBattle(World& world, const BattlePlayer& player, const BattleCall& call) {
  Need<TableDataManager>(world);
  Need<GameConfigManager>(world);
  Need<EffectManager>(world);
  Need<InputManager>(world);
  UserHeroData& heroes = UserDataManager::UserHeroData;
  heroes.HeroCardLevelDictionary.clear();
  heroes.HeroDeckDictionary[heroes.CurrentDeckNo].clear();
  for (const CharacterType hero : player.deck) {
    heroes.HeroCardLevelDictionary[hero] = player.level;
    heroes.HeroDeckDictionary[heroes.CurrentDeckNo][int(heroes.HeroDeckDictionary[heroes.CurrentDeckNo].size()) + 1] = hero;
  }
  for (const TalentUpgradeType talent : {TalentUpgradeType::Damage, TalentUpgradeType::HP})
    UserDataManager::AddTalentLv(talent, player.talents - UserDataManager::GetTalentLv(talent));
  UserDataManager::isLessonMissing = player.isTaught ? +[](TutorialType) { return true; } : nullptr;
  if (!InGameManager::IsInstance()) Make("templates/scenes/InGame", world.Root());
  InGameManager::Instance()->SetStage(call);
  Subscription begins;
  if (player.bot != BotSkill::None) {
    BattleBot& bot = InGameManager::Instance()->Owner().Add<BattleBot>();
    bot.skill = player.bot;
    begins = InGameManager::Instance()->stageLoaded.Listen([&] { bot.Play(*InGameStage::Instance()); });
  }
  InGameManager::Instance()->LoadProcessComplete();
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
  for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1}, {CharacterType::Archer, 1}, {CharacterType::Knight, 2},
                                   {CharacterType::IceMage, 3}, {CharacterType::Knight, 1}})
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
