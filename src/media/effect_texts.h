// Effects that show a text: the damage above a monster, and the money above a table.
#pragma once

#include <vector>

#include "engine/view/clip.h"
#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "foundation/values/big_integer.h"
#include "media/effect.h"

#define DAMAGE_TYPES(X) X(None, -1) X(Normal, 0) X(Critical, 1) X(Electric, 10) X(Grass, 11) X(Fire, 12) X(Ice, 13)
ENUM(DamageType, int, DAMAGE_TYPES)  // for None, no number is shown

struct DamageColorData {
  DamageType Type = DamageType::Normal;
  Color TextColor;
  FIELDS(Type, TextColor)
};

// A damage number that jumps up and fades out. New numbers appear beside or above visible numbers, not on them. Call
// HasTooManyNumbers before you show a number, because players can read only a few at a time.
class Effect_DamageText : public Effect {
 public:
  Ref<TextVisual> damageText;
  std::string criticalClip;             // the clip for critical damage, instead of the ClipPlayer's default
  std::vector<DamageColorData> colors;  // the first color is used for types that aren't listed
  FIELDS_AFTER(Effect, damageText, criticalClip, colors)

  void Initialize() override;
  void Generate(float damage, DamageType type, bool isCritical, bool isInstantDeath);

  // Whether the game has already shown too many damage numbers in this tenth of a second. The limit is higher for
  // important damage.
  static bool HasTooManyNumbers(const World& world, bool isImportant);

 private:
  // Counts the damage numbers that were shown in the current tenth of a second.
  struct RecentDamageTexts {
    double tenthOfSecond = 0;  // how many tenths of a second have passed since the game started, in real time
    int count = 0;
  };
  static RecentDamageTexts& GetRecentDamageTexts(const World& world);
  void MoveToFreePosition(bool isCritical);
  int normalDrawingOrder_ = 0;
};

// Shows how much gold the player has received, such as "+12.3k".
class Effect_Money : public Effect {
 public:
  Ref<TextVisual> moneyText;
  FIELDS_AFTER(Effect, moneyText)
  void Generate(const BigInteger& amount);
};
