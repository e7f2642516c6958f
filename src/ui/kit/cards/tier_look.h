// Takes the look of a tier: beside an Image, a Label or Particles, which get its colour, or an Image, which gets its
// picture. One call dresses a screen:
//
//   {"name": "Card", "Image": {"picture": "ui/card-Normal"}, "TierLook": {"family": "ui/card-"}}
//   SetTier(Owner(), Tier::Epic);
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"
#include "ui/frame/ui_part.h"

class TierLook : public Component {
 public:
  void Set(Tier tier);

  std::string family;         // begins a picture's name, which the tier's ends
  std::vector<Color> colors;  // from Normal to Legend; without them the colours of the tiers
  FIELDS(family, colors)
};

void SetTier(const Object& screen, Tier tier);

Tier TierOf(CharacterType hero);  // Normal for one that nobody knows
