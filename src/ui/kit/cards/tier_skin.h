// Shows the tier of a hero, relic or ingredient. The Image, Label or Particles of the same object get the tier's
// colour. If `pictureNamePrefix` is set, the Image gets the picture of the tier instead. ApplyTierSkins sets the tier
// for all TierSkins of a screen:
//
//   {"name": "Card", "Image": {"picture": "ui/card-Normal"}, "TierSkin": {"pictureNamePrefix": "ui/card-"}}
//   ApplyTierSkins(Owner(), Tier::Epic);
#pragma once

#include "foundation/ids/character_type.h"
#include "foundation/ids/types.h"
#include "ui/frame/ui_part.h"

class TierSkin : public Component {
 public:
  void Set(Tier tier);

  std::string pictureNamePrefix;  // the beginning of the pictures' names; the name of the tier follows
  std::vector<Color> colors;      // colours from Normal to Legend; if empty, the usual colours of the tiers
  FIELDS(pictureNamePrefix, colors)
};

void ApplyTierSkins(const Object& screen, Tier tier);  // updates all TierSkins in `screen`

Tier GetHeroTier(CharacterType hero);  // Normal for an unknown hero
