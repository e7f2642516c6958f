/*
 * Applies a tier to one object or a whole screen, as a picture or as a tint.
 */
#include "ui/kit/cards/tier_skin.h"

#include "engine/view/particles.h"
#include "media/sprite_manager.h"
#include "tables/character.h"

COMPONENT(TierSkin)

void TierSkin::Set(Tier tier) {
  const bool hasPictures = !pictureNamePrefix.empty();
  // Returns before the tinting, so a tier picture keeps its own colours.
  if (Image* image = Owner().Get<Image>(); image && hasPictures)
    return image->SetPicture(pictureNamePrefix + Name(tier));
  // A list with two colours covers tiers 0 and 1, and higher tiers fall back to the usual colour.
  const bool hasOwnColor = size_t(tier) < colors.size();
  const Color color = hasOwnColor ? colors[size_t(tier)] : SpriteManager::GetTierColor(tier);
  for (Component* component : Owner().Components()) {
    if (auto* visual = dynamic_cast<WidgetVisual*>(component)) visual->tint = color;
    if (auto* particles = dynamic_cast<Particles*>(component)) particles->tint = color;
  }
}

void ApplyTierSkins(const Object& screen, Tier tier) {
  for (TierSkin* skin : screen.GetAllInTree<TierSkin>(includeHidden)) skin->Set(tier);
}

Tier GetHeroTier(CharacterType hero) {
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero);
  return row ? row->Tier : Tier::Normal;
}
