/*
 * Compares the drag's source and target with those last shown, late in the frame, and calls
 * ShowDrag on a change. ShowDrag goes through the slots and switches their marks on or off; if
 * from_ is null, it hides them all.
 */
#include "battle/board/board_look.h"

#include <fmt/format.h>

#include "battle/actors/hero.h"
#include "battle/board/board.h"
#include "engine/view/figure.h"

COMPONENT(BoardLook)

void BoardLook::LateFrame(float) {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  if (from_ != board.Dragged() || over_ != board.Over()) {
    from_ = board.Dragged(), over_ = board.Over();
    ShowDrag();
  }
}

// A third equal one would merge: that is all that these marks tell, a drop only moves or swaps.
void BoardLook::ShowDrag() {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  // The dragged hero is part of this count, so one equal beside him gives "2/3".
  const int equals = from_ ? board.GetCharacterCount(from_->type, from_->step) : 0;
  for (const InGameSlot* slot : board.Slots()) {
    const auto show = [&](std::string_view part, bool isShown) {
      Object* look = slot->Owner().Find(part);
      // A slot may lack a part, in which case it is skipped.
      if (look) look->SetActive(isShown);
      return look;
    };
    if (Object* was = show("Was", slot == from_); was && slot == from_)
      if (Figure* figure = was->Get<Figure>()) {
        const Figure& hero = *from_->CharacterController->Owner().Get<Figure>();
        // The mark takes the hero's figure and size, so it looks like him.
        figure->SetFigure(hero.figure);
        figure->size = hero.size;
      }
    show("Target", from_ && slot == over_);
    // The slot must be able to merge, and the dragged hero's own slot gets no match mark.
    Object* match = show("Match", from_ && slot != from_ && slot->EnableMerge && slot->Holds(from_->type, from_->step));
    if (match && match->IsActive())
      if (TextVisual* text = match->Find<TextVisual>("Text")) text->SetText(fmt::format("{}/3", equals));
  }
}
