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

// A damage number that jumps up and fades out. Critical numbers jump higher, and are in front of the others. A new
// number avoids the numbers that are still visible: it moves up or to the side, to a free position. Call
// HasTooManyNumbers before generating one, because players can read only a few numbers at a time.
class Effect_DamageText : public Effect {
 public:
  Ref<TextVisual> damageText;
  std::string criticalClip;             // the clip for critical damage, instead of the ClipPlayer's default
  std::vector<DamageColorData> colors;  // the first color is used for types that aren't listed
  FIELDS_AFTER(Effect, damageText, criticalClip, colors)

  void Initialize() override;
  void Generate(float damage, DamageType type, bool isCritical, bool isInstantDeath);

  // Whether the numbers shown in this tenth of a second are already as many as a player can read. For important
  // numbers, the limit is a little higher.
  static bool HasTooManyNumbers(const World& world, bool isImportant);

  // Counts the numbers that were generated in the current tenth of a real second.
 private:
  struct RateLimit {
    double startTenth = 0;  // tenths of a real second since the game started
    int numberCount = 0;
  };
  static RateLimit& GetRateLimit(const World& world);
  void FindFreePosition(bool critical);
  int normalOrder_ = 0;
};

// Shows a received amount, such as "+12.3k".
class Effect_Money : public Effect {
 public:
  Ref<TextVisual> moneyText;
  FIELDS_AFTER(Effect, moneyText)
  void Generate(const BigInteger& amount);
};
