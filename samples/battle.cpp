/*
 * Shows battles without the surrounding screen: one with default settings, one for each of five
 * chapters, and one that is frozen in the middle of a drag. BuildBattle returns with the battle
 * begun, so the drag sample can fill the board and send touches at once.
 */
#include "players/battle.h"

#include "battle/board/board.h"
#include "battle/stage/camera.h"
#include "samples/sample.h"

SAMPLE(Battle) { BuildBattle(world, {}, {}); }
SAMPLE(BattleMeadow) { BuildBattle(world, {}, {.chapterNo = 1, .stageNo = 3}); }
// From here on the strength grows with the chapter: ten levels for each chapter, and 60 talent
// levels for each one after the first. Chapter 4 thus gets 40 and 180.
SAMPLE(BattleCave) { BuildBattle(world, {.level = 20, .talentLevel = 60}, {.chapterNo = 2, .stageNo = 3}); }
SAMPLE(BattleDesert) { BuildBattle(world, {.level = 30, .talentLevel = 120}, {.chapterNo = 3, .stageNo = 3}); }
SAMPLE(BattleLava) { BuildBattle(world, {.level = 40, .talentLevel = 180}, {.chapterNo = 4, .stageNo = 3}); }
SAMPLE(BattleSnow) { BuildBattle(world, {.level = 50, .talentLevel = 240}, {.chapterNo = 5, .stageNo = 3}); }

// A hero is being dragged, and the matching heroes are marked.
SAMPLE(BattleDrag) {
  // Without a bot, nothing but this sample chooses for the player.
  BuildBattle(world, {.bot = BotSkill::None}, {.stageNo = 4});
  InGameStage& stage = *InGameStage::Instance();
  for (const auto& [hero, step] : {std::pair{CharacterType::Archer, 1},
                                   {CharacterType::Archer, 1},
                                   {CharacterType::Knight, 2},
                                   {CharacterType::IceMage, 3},
                                   {CharacterType::Knight, 1}})
    stage.Board->GenerateCharacter(hero, step);
  // Touches arrive in pixels, so a slot's position goes through the stage camera. The point lies
  // 0.4 above the slot's position.
  const auto toPixel = [&](Vec2 position) {
    return stage.Camera->stageCamera->WorldToScreen(position + Vec2{0, 0.4f});
  };
  Vec2 targetPixel;
  // There is no break, so the last blank slot becomes the target.
  for (const InGameSlot* slot : stage.Board->GetSlots())
    if (slot->IsBlank()) targetPixel = toPixel(slot->GetPosition());
  for (const InGameSlot* slot : stage.Board->GetSlots())
    if (slot->HasHero(CharacterType::Archer, 1)) {
      // The touch goes down on the first matching Archer and moves to the blank slot. It is never
      // released, which keeps the hero in the air.
      stage.Board->OnTouchDown(toPixel(slot->GetPosition()));
      stage.Board->OnTouchPress(targetPixel);
      break;
    }
}
