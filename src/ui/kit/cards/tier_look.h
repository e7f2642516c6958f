// Shows the look of a tier. The Image, Label or Particles beside it get the tier's colour. With `family`, the Image
// gets the tier's picture instead. One call of SetTier updates a whole screen:
//
//   {"name": "Card", "Image": {"picture": "ui/card-Normal"}, "TierSkin": {"family": "ui/card-"}}
//   SetTier(Owner(), Tier::Epic);
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"
#include "ui/frame/ui_part.h"

class TierSkin : public Component {
 public:
  void Set(Tier tier);

  std::string family;         // start of the picture's name; the name of the tier follows
  std::vector<Color> colors;  // from Normal to Legend; without them the colours of the tiers
  FIELDS(family, colors)
};

void SetTier(const Object& screen, Tier tier);

Tier TierOf(CharacterType hero);  // Normal for an unknown one
