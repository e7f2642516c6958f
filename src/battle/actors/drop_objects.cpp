/*
 * Places dropped items on the field, flies them to the player's portrait and hands over what they
 * hold. Generate sets the content and the state Drop, Get stores the destination and switches to
 * Get, and OnUpdate then moves the object until it calls Arrive. By default, Arrive grants the
 * content and returns the object to its pool. Experience and boxes replace Arrive and leave these
 * steps to a manager of the stage. Since objects are reused, Clear and Generate together must
 * reset everything that an earlier use has changed.
 */
#include "battle/actors/drop_objects.h"

#include <algorithm>

#include "battle/board/drops.h"
#include "battle/board/experience.h"
#include "battle/stage/managers.h"
#include "engine/view/clip.h"
#include "media/effect_manager.h"
#include "media/sprite_manager.h"

COMPONENT(ExprienceObject)
COMPONENT(CurrencyObject)
COMPONENT(IngredientObject)
COMPONENT(RecipeObject)
COMPONENT(BoxObject)

void InGameDropObject::Initialize() { sprite_ = Owner().Find<Sprite>("Look"); }

void InGameDropObject::SetPicture(std::string_view picture) {
  if (sprite_) sprite_->SetPicture(picture);
}

void InGameDropObject::Generate(Vec2 position) {
  constexpr float maxX = 4.1f, maxY = 7.4f;  // buttons and the clock hide the field outside these limits
  // There is no lower limit for y: a drop at (-6, -9) is placed at (-4.1, -9), one at (5, 8) at
  // (4.1, 7.4).
  Owner().SetWorldPosition({std::clamp(position.x, -maxX, maxX), std::min(position.y, maxY)});
  State = DropState::Drop;
}

void InGameDropObject::Clear() {
  State = DropState::None;
  // Get doesn't reset this time. If it stayed, the next flight would start at the fast end of the
  // curve and already shrunk.
  flightSeconds_ = 0;
  Owner().SetScale(1);
  if (sprite_) sprite_->layer = "Object";
}

void InGameDropObject::Get(Vec2 playerPortraitPosition) {
  playerPortraitPosition_ = playerPortraitPosition;
  State = DropState::Get;
  if (sprite_) sprite_->layer = "Effect";  // above all monsters
}

void InGameDropObject::OnUpdate(float seconds) {
  if (State != DropState::Get) return;
  flightSeconds_ += seconds;
  constexpr float speedFactor = 2;
  const Vec2 position = Owner().WorldPosition(), offsetToPortrait = playerPortraitPosition_ - position;
  // For example, after 0.5 seconds the curve gives 10, so the object moves at 20 units per second.
  const float distance = speedCurve.GetValue(flightSeconds_) * seconds * speedFactor;
  // Prevents overshooting, and also avoids normalizing a zero vector when the object is already at
  // the portrait.
  const bool reachesPortrait = offsetToPortrait.Length() <= distance;
  Owner().SetWorldPosition(reachesPortrait ? playerPortraitPosition_
                                           : position + offsetToPortrait.Normalized() * distance);
  // Shrinks the object during its flight, so that it hides less of the board.
  Owner().SetScale(std::max(0.6f, 1 - flightSeconds_));
  const bool hasArrived = (playerPortraitPosition_ - Owner().WorldPosition()).Length() < 0.1f;
  if (hasArrived) Arrive();
}

void InGameDropObject::Arrive() {
  GrantAndRemoveFromDrops();
  InGameDropItemManager::Instance()->Return(*this);
}

void ExprienceObject::Generate(Vec2 position, float exp) {
  InGameDropObject::Generate(position);
  Exp = exp;
}
void ExprienceObject::Arrive() { InGameStage::Instance()->Exp->ArriveExp(*this); }

// Needs `::` because the member CurrencyType hides the enum of the same name inside this class.
void CurrencyObject::Generate(Vec2 position, ::CurrencyType type, const BigInteger& value) {
  InGameDropObject::Generate(position);
  CurrencyType = type;
  Value = value;
  SetPicture("icon/" + Name(type));
}
void CurrencyObject::GrantAndRemoveFromDrops() { InGameStage::Instance()->Drops->ArriveCurrency(*this); }

void IngredientObject::Generate(Vec2 position, CurrencyType ingredient, int count) {
  InGameDropObject::Generate(position);
  IngredientID = ingredient;
  IngredientCount = count;
  SetPicture("icon/" + Name(ingredient));
}
void IngredientObject::GrantAndRemoveFromDrops() { InGameStage::Instance()->Drops->ArriveIngredient(*this); }

void RecipeObject::Generate(Vec2 position, CurrencyType recipe) {
  InGameDropObject::Generate(position);
  RecipeID = recipe;
  SetPicture(SpriteManager::GetSprite(recipe));
}
void RecipeObject::GrantAndRemoveFromDrops() { InGameStage::Instance()->Drops->ArriveRecipe(*this); }

void BoxObject::Initialize() {
  InGameDropObject::Initialize();
  if (ClipPlayer* clip = Owner().Get<ClipPlayer>())
    Listen(clip->event, [this](const ClipEvent& event) {
      // The flag lets the event act once per use of the box. A box that was created without the
      // effect starts with true and ignores the event.
      if (event.name == "ClearMonster" && !IsClearMonster) ClearMonster();
    });
}
void BoxObject::Generate(Vec2 position, std::string boxID, bool showsClearEffectOnLanding) {
  InGameDropObject::Generate(position);
  BoxID = std::move(boxID);
  GrantedGold = 0;
  IsClearMonster = !showsClearEffectOnLanding;
}
void BoxObject::ClearMonster() {
  IsClearMonster = true;
  EffectManager::Generate(EffectType::ClearMonster, Owner().WorldPosition());
}
void BoxObject::Arrive() { InGameStage::Instance()->Spawner->ArriveBox(*this); }
