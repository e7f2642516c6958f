#include "battle/board/board_look.h"

#include <fmt/format.h>

#include "battle/actors/hero.h"
#include "battle/board/board.h"
#include "engine/view/figure.h"

COMPONENT(BoardLook)

void BoardLook::LateFrame(float) {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  const auto& slots = board.Slots();
  steps_.resize(slots.size());
  for (size_t i = 0; i < slots.size(); ++i) {
    const CharacterController* hero = slots[i]->CharacterController.Get();
    const int step = hero && slots[i] != board.Dragged() ? hero->Step : 0;
    if (steps_[i] != step) ShowStars(*slots[i], steps_[i] = step);
  }
  if (from_ != board.Dragged() || over_ != board.Over()) {
    from_ = board.Dragged(), over_ = board.Over();
    ShowDrag();
  }
}

void BoardLook::ShowStars(const InGameSlot& slot, int step) {
  for (int star = 1; star <= topStep; ++star)
    if (Object* look = slot.Owner().Find(fmt::format("Stars/{}", star))) {
      look->SetActive(star <= step);
      look->SetPosition({0.34f * (float(star) - float(step + 1) / 2), 0});
    }
}

// A third equal one would merge: that is all that these marks tell, a drop only moves or swaps.
void BoardLook::ShowDrag() {
  const InGameCharacterController& board = *Owner().Get<InGameCharacterController>();
  const int equals = from_ ? board.GetCharacterCount(from_->type, from_->step) : 0;
  for (const InGameSlot* slot : board.Slots()) {
    const auto show = [&](std::string_view part, bool isShown) {
      Object* look = slot->Owner().Find(part);
      if (look) look->SetActive(isShown);
      return look;
    };
    if (Object* was = show("Was", slot == from_); was && slot == from_)
      if (Figure* figure = was->Get<Figure>()) {
        const Figure& hero = *from_->CharacterController->Owner().Get<Figure>();
        figure->SetFigure(hero.figure);
        figure->size = hero.size;
      }
    show("Target", from_ && slot == over_);
    Object* match = show("Match", from_ && slot != from_ && slot->EnableMerge && slot->Holds(from_->type, from_->step));
    if (match && match->IsActive())
      if (TextVisual* text = match->Find<TextVisual>("Text")) text->SetText(fmt::format("{}/3", equals));
  }
}
