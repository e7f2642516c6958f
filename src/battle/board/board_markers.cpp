/*
 * Keeps the markers in the slots in step with the drag. OnLateUpdate remembers the dragged and the
 * target slot, and UpdateMarkers runs when one of them changes. When the drag ends, both are null,
 * and the same pass hides the markers.
 */
#include "battle/board/board_markers.h"

#include <fmt/format.h>

#include "battle/actors/hero.h"
#include "battle/board/board.h"
#include "engine/view/figure.h"

COMPONENT(BoardMarkers)

void BoardMarkers::OnLateUpdate(float) {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  if (markedDraggedSlot_ != board.GetDraggedSlot() || markedTargetSlot_ != board.GetTargetSlot()) {
    markedDraggedSlot_ = board.GetDraggedSlot(), markedTargetSlot_ = board.GetTargetSlot();
    UpdateMarkers();
  }
}

void BoardMarkers::UpdateMarkers() {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  // Includes the dragged hero himself: with one equal hero on the board, the text is "2/3".
  const int equalHeroCount =
      markedDraggedSlot_ ? board.GetCharacterCount(markedDraggedSlot_->type, markedDraggedSlot_->step) : 0;
  for (const InGameSlot* slot : board.GetSlots()) {
    const auto setMarkerVisible = [&](std::string_view markerName, bool isVisible) {
      // A slot without this marker is skipped, and the callers check for null.
      Object* marker = slot->Owner().Find(markerName);
      if (marker) marker->SetActive(isVisible);
      return marker;
    };
    const bool isDragged = slot == markedDraggedSlot_;
    Object* oldSlotMarker = setMarkerVisible("Was", isDragged);
    if (Figure* markerFigure = isDragged && oldSlotMarker ? oldSlotMarker->Get<Figure>() : nullptr) {
      // The dragged slot still has its hero here, because RemoveHero ends a drag before it empties
      // the slot.
      const Figure& heroFigure = *markedDraggedSlot_->CharacterController->Owner().Get<Figure>();
      markerFigure->SetArt(heroFigure.art);
      markerFigure->size = heroFigure.size;
    }
    // GetTargetSlot gives null for a slot that is merging, so no landing place is shown there.
    setMarkerVisible("Target", markedDraggedSlot_ && slot == markedTargetSlot_);
    // A merging slot already has its next step but can't merge yet, so it gets no match marker.
    const bool hasEqualHero = markedDraggedSlot_ && !isDragged && slot->EnableMerge &&
                              slot->HasHero(markedDraggedSlot_->type, markedDraggedSlot_->step);
    Object* matchMarker = setMarkerVisible("Match", hasEqualHero);
    if (matchMarker && matchMarker->IsActive())
      if (TextVisual* text = matchMarker->Find<TextVisual>("Text"))
        text->SetText(fmt::format("{}/{}", equalHeroCount, InGameCharacterController::heroesPerMerge));
  }
}
