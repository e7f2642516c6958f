/*
 * Gives each figure the sprite of the hero in its deck slot, whenever the team is shown or the
 * deck changes.
 */
#include "ui/kit/cards/team.h"

#include "engine/view/widgets/figure_image.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"

COMPONENT(UITeam)

void UITeam::OnCreated() {
  Listen(PlayerDataChanged(PlayerTopic::Deck), [this] {
    // A hidden team can skip this, because OnShown refreshes it.
    if (Owner().IsShown()) Refresh();
  });
}

void UITeam::Refresh() {
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (FigureImage* figure = Owner().Find<FigureImage>("Hero" + std::to_string(slot)))
      figure->SetArt(SpriteManager::GetCharacterSprite(hero));
}
