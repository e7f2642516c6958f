// Effects with a text: damage above a monster, money above a table.
#pragma once

#include <vector>

#include "engine/view/clip.h"
#include "engine/view/visual.h"
#include "engine/world/template.h"
#include "foundation/values/big_integer.h"
#include "media/effect.h"

#define DAMAGE_TYPES(X) X(None, -1) X(Normal, 0) X(Critical, 1) X(Electric, 10) X(Grass, 11) X(Fire, 12) X(Ice, 13)
ENUM(DamageType, int, DAMAGE_TYPES)  // None shows no number

struct DamageColorData {
  DamageType Type = DamageType::Normal;
  Color TextColor;
  FIELDS(Type, TextColor)
};

// A damage number that jumps up and fades. Critical ones jump higher, in front of the others. None covers another one:
// it moves up, and then aside, to where it has room. Players can read only a few numbers at a time, at any speed of the
// battle. So call IsCrowded before making one.
class Effect_DamageText : public Effect {
 public:
  Ref<TextVisual> damageText;
  std::string criticalClip;             // instead of the ClipPlayer's own
  std::vector<DamageColorData> colors;  // the first one is used for all missing types
  FIELDS_AFTER(Effect, damageText, criticalClip, colors)

  void Initialize() override;
  void Generate(float damage, DamageType type, bool critical, bool instantDeath);

  // Whether there are already as many new numbers as can be read. If the number matters, the limit is a little higher.
  static bool IsCrowded(const World& world, bool matters);

 private:
  struct RateLimit {
    double begun = 0;  // in tenths of a real second
    int numbers = 0;
  };
  static RateLimit& GetRateLimit(const World& world);
  void FindFreePosition(bool critical);
  int order_ = 0;
};

// "+12.3k"
class Effect_Money : public Effect {
 public:
  Ref<TextVisual> moneyText;
  FIELDS_AFTER(Effect, moneyText)
  void Generate(const BigInteger& amount);
};
