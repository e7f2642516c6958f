#include "battle/board/board_markers.h"

#include <fmt/format.h>

#include "battle/actors/hero.h"
#include "battle/board/board.h"
#include "engine/view/figure.h"

COMPONENT(BoardMarkers)

void BoardMarkers::LateFrame(float) {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  if (draggedSlot_ != board.GetDraggedSlot() || targetSlot_ != board.GetTargetSlot()) {
    draggedSlot_ = board.GetDraggedSlot(), targetSlot_ = board.GetTargetSlot();
    UpdateMarkers();
  }
}

void BoardMarkers::UpdateMarkers() {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  const int equalHeroCount = draggedSlot_ ? board.GetCharacterCount(draggedSlot_->type, draggedSlot_->step) : 0;
  for (const InGameSlot* slot : board.GetSlots()) {
    const auto setMarkerVisible = [&](std::string_view markerName, bool isVisible) {
      Object* marker = slot->Owner().Find(markerName);
      if (marker) marker->SetActive(isVisible);
      return marker;
    };
    const bool isDragged = slot == draggedSlot_;
    Object* oldSlotMarker = setMarkerVisible("Was", isDragged);
    if (Figure* markerFigure = isDragged && oldSlotMarker ? oldSlotMarker->Get<Figure>() : nullptr) {
      const Figure& heroFigure = *draggedSlot_->CharacterController->Owner().Get<Figure>();
      markerFigure->SetFigure(heroFigure.figure);
      markerFigure->size = heroFigure.size;
    }
    setMarkerVisible("Target", draggedSlot_ && slot == targetSlot_);
    const bool hasEqualHero =
        draggedSlot_ && !isDragged && slot->EnableMerge && slot->HasHero(draggedSlot_->type, draggedSlot_->step);
    Object* matchMarker = setMarkerVisible("Match", hasEqualHero);
    if (matchMarker && matchMarker->IsActive())
      if (TextVisual* text = matchMarker->Find<TextVisual>("Text"))
        text->SetText(fmt::format("{}/{}", equalHeroCount, InGameCharacterController::heroesToMerge));
  }
}
