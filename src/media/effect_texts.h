// Effects that are a text: damage over a monster, money over a table.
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

// A number that jumps and fades. Critical ones jump higher, in front of the others. A player reads only a few in each
// moment of his own time, whatever the speed of the battle: whoever makes them asks first whether there is room.
class Effect_DamageText : public Effect {
 public:
  Ref<TextVisual> damageText;
  std::string criticalClip;             // instead of the player's own
  std::vector<DamageColorData> colors;  // the first stands for all that are missing
  FIELDS_AFTER(Effect, damageText, criticalClip, colors)

  void Initialize() override;
  void Generate(float damage, DamageType type, bool critical, bool instantDeath);

  // As many have come in this moment as can be read. There is a little more room for what matters.
  static bool IsCrowded(const World& world, bool matters);

 private:
  struct Moment {
    double begun = 0;  // real tenths of a second
    int numbers = 0;
  };
  static Moment& Now(const World& world);
  int order_ = 0;
};

// "+12.3k"
class Effect_Money : public Effect {
 public:
  Ref<TextVisual> moneyText;
  FIELDS_AFTER(Effect, moneyText)
  void Generate(const BigInteger& amount);
};
