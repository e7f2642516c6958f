#include "battle/board/board_markers.h"

#include <fmt/format.h>

#include "battle/actors/hero.h"
#include "battle/board/board.h"
#include "engine/view/figure.h"

COMPONENT(BoardMarkers)

void BoardMarkers::LateFrame(float) {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  if (shownSlot_ != board.GetDraggedSlot() || shownTargetSlot_ != board.GetTargetSlot()) {
    shownSlot_ = board.GetDraggedSlot(), shownTargetSlot_ = board.GetTargetSlot();
    UpdateMarkers();
  }
}

// The "Match" markers show how many matching heroes there are. They don't mean that a drop merges: a drop only moves or
// swaps heroes.
void BoardMarkers::UpdateMarkers() {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  const int matchCount = shownSlot_ ? board.GetCharacterCount(shownSlot_->type, shownSlot_->step) : 0;
  for (const InGameSlot* slot : board.GetSlots()) {
    const auto showMarker = [&](std::string_view part, bool isShown) {
      Object* marker = slot->Owner().Find(part);
      if (marker) marker->SetActive(isShown);
      return marker;
    };
    if (Object* draggedMarker = showMarker("Was", slot == shownSlot_); draggedMarker && slot == shownSlot_)
      if (Figure* figure = draggedMarker->Get<Figure>()) {
        const Figure& hero = *shownSlot_->CharacterController->Owner().Get<Figure>();
        figure->SetFigure(hero.figure);
        figure->size = hero.size;
      }
    showMarker("Target", shownSlot_ && slot == shownTargetSlot_);
    Object* matchMarker = showMarker("Match", shownSlot_ && slot != shownSlot_ && slot->EnableMerge &&
                                                  slot->HasHero(shownSlot_->type, shownSlot_->step));
    if (matchMarker && matchMarker->IsActive())
      if (TextVisual* text = matchMarker->Find<TextVisual>("Text")) text->SetText(fmt::format("{}/3", matchCount));
  }
}
