// Returns pictures and colours of the game's things, by their ids.
//
// The name of a picture follows from the id. So for a new thing, only a picture has to be drawn (assets/art/README.md).
// It may be in any file of its folder. The names are:
//
//   icon/Gold, icon/GemPouch, icon/Ingd_1001, icon/Food_1001   a CurrencyType
//   icon/ETC                                                   stands for every currency that has no picture
//   icon/Type_Fire, icon/Debuff_Stun                           an AttributeType, a DebuffType
//   icon/Passive_Assembly, icon/13001_Active                   a PassiveSkillType; a legend's own skill, by hero number
//   icon/Trophy_1 to icon/Trophy_4, icon/Box_Gold              a rank from 1 to 3 and any other; a box of rewards
//   icon/Profile_Default, icon/Frame_1                         a profile picture that shows no hero; a profile's frame
//   relic/Relic_210001                                         a relic, by its RealID
//   figure/Knight, figure/Knight_2, figure/Knight_3            a hero at step 1, 2, 3: without them always the first
//   figure/Dungeon_Stone, figure/Dungeon_Stone_Fire            a monster; the stone dungeon's has five elements
//   figure/Visitor_1                                           a guest of the restaurant
//
// "#portrait" after a figure's name shows its head. A missing picture is reported once.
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

class SpriteManager : public SceneSingleton<SpriteManager> {
 public:
  // ---- names of pictures; "" if there is none ----
  static std::string GetSprite(CurrencyType currencyType);
  static std::string GetSkillSprite(PassiveSkillType skill) { return GetSkillSprite(Name(skill)); }
  static std::string GetSkillSprite(const std::string& name) { return "icon/" + name; }
  static std::string GetRelicSprite(const std::string& relicID) { return "relic/" + relicID; }
  static std::string GetIngredientSprite(const std::string& ingd) { return "icon/" + ingd; }  // nothing uses it yet
  static std::string GetFoodSprite(const std::string& foodID) { return "icon/" + foodID; }    // nothing uses it yet
  static std::string GetRecipeSprite() { return "icon/Recipe"; }
  static std::string GetTypeSprite(AttributeType type);
  static std::string GetDebuffSprite(DebuffType type);
  static std::string GetRankTrophyIcon(int rank);
  static std::string GetBoxRewardImage(const std::string& name) { return name.empty() ? "" : "icon/" + name; }
  // `step` is 1 to 3, or one of the larger pictures: -1 and -4 the whole hero, -2 the head, -3 as the shop shows it.
  static std::string GetCharacterSprite(CharacterType characterType, int step);
  // The monster of the stone dungeon has another look for each stone. For others, `selectedStone` has no effect.
  static std::string GetPortraitSprite(MonsterType monsterType, CurrencyType selectedStone = CurrencyType::None);
  static std::string GetCustomerSprite(int customerID);  // its clip shows whether it sits

  // ---- a player's profile; the ids may come from other players ----
  static void GetProfileSprite(const std::string& id, Image& picture);  // legends are animated
  static void GetProfileFrame(const std::string& profileFrame, Image& frame);
  static Color GetProfileSpriteBGColor(const std::string& profileType);
  static void GetNameEffect(const std::string& id, Label& text);  // an unknown id removes it

  // ---- colours ----
  static Color GetCurrencyColor(bool balance);  // for a price; `balance`: whether the player can pay it
  static Color GetTierColor(Tier tier);
  static Color GetTypeColor(AttributeType type);
};
