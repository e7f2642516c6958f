// Each effect, on a monster or a hero, repeated so that pictures can be taken at several times.
#include "battle/board/board.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/view/figure.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/input.h"
#include "engine/view/widgets/widget.h"
#include "foundation/runtime/session.h"
#include "media/currency_fly.h"
#include "media/effect_manager.h"
#include "media/effect_texts.h"
#include "media/input_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "players/battle.h"
#include "samples/sample.h"
#include "tables/table_data_manager.h"

namespace {
// Lays the effects named in rows out as a grid with one target figure per name. OnCreated starts
// one routine per cell, and that routine owns its cell from then on: it builds the target once and
// then generates the effect over and over.
class EffectShow : public Component {
 public:
  std::vector<std::vector<std::string>> rows;
  FIELDS(rows)

 protected:
  void OnCreated() override {
    // The manager is added before the first routine starts, because Show generates its effects
    // through EffectManager.
    GetWorld().Root().Add<EffectManager>();
    for (size_t row = 0; row < rows.size(); ++row)
      for (size_t column = 0; column < rows[row].size(); ++column) {
        // Columns go right in steps of 1.8 and rows go down in steps of 2.9, so row 1, column 2
        // lies at (-0.9, 4.5).
        const Vec2 position{-4.5f + 1.8f * float(column), 7.4f - 2.9f * float(row)};
        // A name that can't be parsed becomes EffectType::None and still takes up its cell. The
        // column goes along as the number that varies the damage texts.
        Start(Show(Parse<EffectType>(rows[row][column]).value_or(EffectType::None), position, int(column)));
      }
  }

 private:
  // The parameters are taken by value because the routine outlives the loop that starts it: after
  // the first pause, the caller's locals are gone.
  Routine Show(EffectType type, Vec2 position, int number) {
    const bool isHero = type == EffectType::InGameEffect_DamageBuff || type == EffectType::CharacterPassiveGet ||
                        type == EffectType::FireEffect_Normal;
    Object& target = Owner().AddChild("Target");
    target.SetPosition(position);
    target.SetDepth(position.y);
    target.Add<Figure>([&](Figure& figure) { figure.art = isHero ? "figure/Archer" : "figure/Normal_Slime_Green"; });
    // The effect's height: above the head, at the center or at the feet.
    const bool isTop = type == EffectType::HitEffect_Debuff_Stun || type == EffectType::HitEffect_Debuff_Miss ||
                       type == EffectType::HitEffect_Debuff_ArmorReduction ||
                       type == EffectType::HitEffect_Debuff_MoveSpeedReduction;
    // The first matching case wins. A stun at (-4.5, 7.4) appears at y = 8.4, a vine at the
    // target's own y.
    const Vec2 point = position + Vec2{0, isTop                                       ? 1.f
                                          : type == EffectType::HitEffect_Debuff_Vine ? 0.f
                                          : isHero                                    ? 0.6f
                                                                                      : 0.5f};
    for (;;) {
      Effect* effect = nullptr;
      // The column selects the look: column 0 shows 46 as Ice, column 1 shows 128 as Critical, and
      // column 2 shows 210 as Ice with the last flag set.
      if (type == EffectType::DamageText)
        effect = EffectManager::Generate<Effect_DamageText>(type, point, 46.f + 82 * float(number),
                                                            number == 1 ? DamageType::Critical : DamageType::Ice,
                                                            number == 1, number == 2);
      else if (type == EffectType::Resource_Money)
        effect = EffectManager::Generate<Effect_Money>(type, point, BigInteger(12400));
      else
        effect = EffectManager::Generate(type, point);
      // An effect without a positive time is generated once and left alone. Without this exit, the
      // loop would add another one after each pause.
      if (!effect || effect->time <= 0) co_return;
      // The pause doesn't depend on the effect's time, so the cells, which start together, also
      // repeat together.
      co_await Seconds(1.5f);
    }
  }
};
COMPONENT(EffectShow)
}  // namespace

SAMPLE(Effects) { CreateObject("samples/effects", world.Root()); }

// A battle without heroes, in which the monsters have reached the wall.
static InGameStage& BuildAttackedWall(World& world) {
  BuildBattle(world, {.bot = BotSkill::None}, {.stageNo = 4});
  // The battle has to run before the stage is returned, since the samples below act on monsters
  // that have already arrived.
  world.PlayFor(54);
  return *InGameStage::Instance();
}
SAMPLE(EffectsField) { BuildAttackedWall(world).Wall->HP().AddHP(30); }
SAMPLE(EffectsKnockback) {
  const InGameStage& stage = BuildAttackedWall(world);
  stage.Spawner->SetAllMonseterKnockback();
  stage.Wall->SetAllMonseterKnockback();
}
SAMPLE(EffectsClear) {
  InGameMonsterSpawnController& spawner = *BuildAttackedWall(world).Spawner;
  EffectManager::Generate(EffectType::ClearMonster);
  // The monsters are passed as a list of their own, so that the spawner can drop the dying ones
  // without upsetting the walk over that list.
  spawner.AllMonsterDie(InGameMonsterSpawnController::MonsterList(spawner.GetMonsters()), false);
}

// Two merges at the same time, one of them to the top step, and a new hero beside them.
SAMPLE(EffectsMerge) {
  BuildBattle(world, {.bot = BotSkill::None}, {.stageNo = 4});
  InGameCharacterController& board = *InGameStage::Instance()->Board;
  // Three rounds give three Archers of step 1 and three Knights of step 2. Because the two kinds
  // alternate, the last hero of each group arrives in the same round, and both merges start
  // together.
  for (int i = 0; i < 3; ++i)
    for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1}, {CharacterType::Knight, 2}})
      board.GenerateCharacter(hero, step);
  board.GenerateCharacter(CharacterType::IceMage, 1);
}

// Rewards fly to their counters. Also shows profile pictures, name effects, and the effect of a touch.
SAMPLE(EffectsInterface) {
  CreateObject("samples/effects-interface", world.Root());
  Session::Current().IsLoading = false;
  world.Root().Add<EffectManager>();
  world.Root().Add<InputManager>();
  world.Root().Add<TableDataManager>().Load();
  Object& screen = *world.Root().Find("Screen");
  // The capture reads the old callback before the assignment replaces it, so game is the previous
  // function and not this one. The screen is held by a handle, which can be tested after the
  // object is gone.
  GameCallbacks::Get().GetCurrencyTarget = [scene = Handle<Object>(screen),
                                            game = GameCallbacks::Get().GetCurrencyTarget](CurrencyType type) {
    // The old callback is asked only when the screen no longer exists, not when the screen lacks
    // an object with the currency's name.
    return scene ? scene->Find(Name(type)) : game(type);
  };
  // These fifteen flights come after the callback is replaced, so that their targets are looked up
  // on this screen.
  for (int rewardNo = 1; rewardNo <= 5; ++rewardNo)
    for (CurrencyType type : {CurrencyType::Gold, CurrencyType::Gem, CurrencyType::Food_1001})
      Effect_Resource_SpreadFly::FlyIconToCurrencyDisplay(type, rewardNo, {0, -100});
  int number = 0;
  for (const char* id : {"Hero_10001", "Hero_13003", "Hero_13001", "Default_0001", "Hero_11005"}) {
    // The index is used before it is incremented, so the first child gets Frame_1 and Name_1.
    // Players needs at least five children.
    Object& tile = *screen.Find("Players")->Children()[size_t(number++)];
    SpriteManager::GetProfileSprite(id, *tile.Find<Image>("Picture"));
    tile.Find<Image>("Back")->tint = SpriteManager::GetProfileSpriteBGColor(id);
    SpriteManager::GetProfileFrame("Frame_" + std::to_string(number), *tile.Find<Image>("Frame"));
    SpriteManager::GetNameEffect("Name_" + std::to_string(number), *tile.Find<Label>("Name"));
  }
  Input::Get().Tap(Canvas::ToScreen({-300, 500}));
}
