// Returns the picture names and the colors of currencies, heroes, monsters and other ids.
//
// The name of a picture is made from the id. So a new hero or item needs a picture with the right name, but no code.
// assets/art/README.md tells how to draw one. The names are:
//
//   icon/Gold, icon/GemPouch, icon/Ingd_1001, icon/Food_1001   a CurrencyType
//   icon/ETC                                                   a CurrencyType without a picture
//   icon/Type_Fire, icon/Debuff_Stun                           an AttributeType, a DebuffType
//   icon/Passive_Assembly, icon/13001_Active                   a PassiveSkillType; a legend's own skill, by hero number
//   icon/Trophy_1 to icon/Trophy_4, icon/Box_Gold              the ranks 1 to 3, and all others; a reward box
//   icon/Profile_Default, icon/Frame_1                         the default profile picture; a profile's frame
//   relic/Relic_210001                                         a relic, by its RealID
//   figure/Knight, figure/Knight_2, figure/Knight_3            a hero at step 1, 2, 3 (step 1 is the default)
//   figure/Dungeon_Stone, figure/Dungeon_Stone_Fire            a monster; the stone dungeon's has one for each element
//   figure/Visitor_1                                           a guest of the restaurant
//
// "#portrait" after the name of a figure selects its head. A missing picture is reported once.
#pragma once

#include <string>

#include "engine/base/geometry.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/ids/monster_type.h"
#include "foundation/ids/types.h"
#include "foundation/runtime/singleton.h"

class Image;
class Label;

// The part of a hero that is visible.
#define HERO_CROPS(X) X(Whole, -1) X(Head, -2) X(Shop, -3) X(NewHero, -4)
ENUM(HeroCrop, int, HERO_CROPS)

class SpriteManager : public SceneSingleton<SpriteManager> {
 public:
  // ---- names of pictures; "" if the id has none ----
  static std::string GetSprite(CurrencyType currencyType);
  static std::string GetSkillSprite(PassiveSkillType skill) { return GetSkillSprite(Name(skill)); }
  static std::string GetSkillSprite(const std::string& name) { return "icon/" + name; }
  static std::string GetRelicSprite(const std::string& relicID) { return "relic/" + relicID; }
  static std::string GetIngredientSprite(const std::string& ingd) { return "icon/" + ingd; }
  static std::string GetFoodSprite(const std::string& foodID) { return "icon/" + foodID; }
  static std::string GetRecipeSprite() { return "icon/Recipe"; }
  static std::string GetTypeSprite(AttributeType type);
  static std::string GetDebuffSprite(DebuffType type);
  static std::string GetRankTrophyIcon(int rank);
  static std::string GetBoxRewardImage(const std::string& name) { return name.empty() ? "" : "icon/" + name; }
  // Returns the picture of a hero at step 1, 2 or 3. `step` can also be the number of a HeroCrop: Head returns the
  // picture of his head, and all others return the whole picture of step 1.
  static std::string GetCharacterSprite(CharacterType characterType, int step = 1);
  // Returns the picture of a monster's head. The monster of the stone dungeon looks different for each hero stone.
  static std::string GetPortraitSprite(MonsterType monsterType, CurrencyType selectedStone = CurrencyType::None);
  // Returns the name of the animated figure of a restaurant guest.
  static std::string GetCustomerSprite(int customerID);

  // ---- profiles of players ----
  // These functions allow unknown ids, because other players may use a newer version of the game.
  static void GetProfileSprite(const std::string& profileId, Image& imageToChange);  // legendary heroes are animated
  // Shows the profile frame `frameId` in the image. Hides the image if there is no such frame.
  static void GetProfileFrame(const std::string& frameId, Image& imageToChange);
  static Color GetProfileSpriteBGColor(const std::string& profileId);
  // Shows the label in the style of this name effect. If there is no such effect, restores the label's normal style.
  static void GetNameEffect(const std::string& nameEffectId, Label& labelToChange);

  // ---- colors ----
  static Color GetCurrencyColor(bool balance);  // the color of a price; `balance`: whether the player can pay it
  static Color GetTierColor(Tier tier);
  static Color GetTypeColor(AttributeType type);
};
