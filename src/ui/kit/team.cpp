#include "ui/kit/team.h"

#include "engine/view/figure_image.h"
#include "playerdata/hero_data.h"
#include "playerdata/player_changes.h"
#include "playerdata/user_data_manager.h"
#include "services/sprite_manager.h"

COMPONENT(UITeam)

void UITeam::Created() {
  Listen(Changed(PlayerTopic::Deck), [this] {
    if (Owner().IsShown()) Refresh();
  });
}

void UITeam::Refresh() {
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (FigureImage* figure = Owner().Find<FigureImage>("Hero" + std::to_string(slot)))
      figure->SetFigure(SpriteManager::GetCharacterSprite(hero, 1));
}
