#include "samples/battle.h"

#include <algorithm>

#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/experience.h"
#include "battle/board/passives.h"
#include "battle/stage/camera.h"
#include "battle/stage/clock.h"
#include "battle/stage/managers.h"
#include "media/effect_manager.h"
#include "media/input_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "samples/player.h"
#include "samples/sample.h"
#include "tables/character.h"
#include "tables/game_config_manager.h"
#include "tables/stage.h"
#include "tables/table_data_manager.h"

namespace {
class BattleBot : public Component {
 public:
  BotSkill skill = BotSkill::Sensible;
  void Play(InGameStage& stage) {
    Listen(stage.News.levelUp, [&] { stage.Exp->Pick(Choose(stage.Exp->Offers())); });
    Listen(stage.News.box, [&] { stage.Exp->TakeBox(); });
  }

 protected:
  void Frame(float) override {
    if (InGameStage::IsInstance()) InGameStage::Instance()->Collect->AutoCollect = true;
  }

 private:
  int Choose(const std::vector<LevelUpDataInfo>& offers) const {
    std::vector<double> worth;
    for (const LevelUpDataInfo& offer : offers)
      worth.push_back(skill == BotSkill::Careless   ? Liking(offer)
                      : skill == BotSkill::Sensible ? Sense(offer)
                                                    : Gain(offer));
    return int(std::max_element(worth.begin(), worth.end()) - worth.begin());
  }

  static int Owned(CharacterType hero) { return InGameStage::Instance()->Board->GetCharacterCountAll(hero); }

  // Whatever looks nice, and that is rather a hero.
  double Liking(const LevelUpDataInfo& offer) const {
    return GetWorld().random.Float() * 10 + (offer.Type == LevelUpDataInfoType::Character ? 3 : 0);
  }

  // What was begun is finished, and damage is good.
  static double Sense(const LevelUpDataInfo& offer) {
    if (offer.Type == LevelUpDataInfoType::Gold) return 0;
    if (offer.Type == LevelUpDataInfoType::Skill)
      return offer.Skill == PassiveSkillType::Passive_DamageIncrease ? 14 : 8;
    const int owned = Owned(offer.Character);
    return 10 + owned + (owned % 3 == 2 ? 5 : 0);
  }

  // So many equal heroes, merged, against one.
  static double Strength(int count) { return count / 9 * 15 + count % 9 / 3 * 4.2 + count % 3; }

  static double Gain(const LevelUpDataInfo& offer) {
    const auto rating = [](CharacterType hero) {
      return Table_Character::Instance()->GetCharacterData(hero)->GetRating();
    };
    if (offer.Type == LevelUpDataInfoType::Gold) return 0;
    if (offer.Type == LevelUpDataInfoType::Character) {
      const int owned = Owned(offer.Character);
      const double nearer = 0.7 * (0.5 + owned % 9 / 9.0);  // to the next merges
      return rating(offer.Character) * (Strength(owned + (offer.Level == 2 ? 3 : 1)) - Strength(owned) + nearer);
    }
    double all = 0;
    for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
      all += rating(hero) * Strength(Owned(hero));
    const InGameStage& stage = *InGameStage::Instance();
    const InGameSkillController& skills = *stage.Skill;
    const PassiveSkillData& row = *Table_Skill::Instance()->GetPassiveSkillData(offer.Skill);
    const int level = skills.GetPassiveSkillLevel(offer.Skill);
    const double more = all * (row.GetValue(level + 1) - row.GetValue(level)) / 100;
    const double damage = 1 + skills.GetPassiveSkillValue(PassiveSkillType::Passive_DamageIncrease) / 100;
    const double left = 1 - stage.Time->CurrentTime / stage.Info->Time;  // of the battle
    switch (offer.Skill) {
      case PassiveSkillType::Passive_DamageIncrease: return more / damage * 1.2;
      case PassiveSkillType::Passive_Assembly: return more / damage * stage.Board->GetCharacterTypeCount();
      case PassiveSkillType::Passive_CriticalRatioUp: return more;
      case PassiveSkillType::Passive_CriticalDamageUp: return more * 0.07;
      case PassiveSkillType::Passive_ExpGainUp: return more * 1.2 * left;
      case PassiveSkillType::Passive_BossBonusDamageUp: return more * 0.2;
      default: return all * 0.03;
    }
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
