/*
 * Keeps the shown fly targets in the order they appeared; the search runs from the back, so the
 * newest one that takes this currency, or takes all, wins.
 */
#include "ui/kit/amounts/currency_target.h"

#include <vector>

COMPONENT(CurrencyFlyTarget)

namespace {
std::vector<CurrencyFlyTarget*> shownTargets;
}

Object* CurrencyFlyTarget::FindShownTarget(CurrencyType type) {
  for (auto target = shownTargets.rbegin(); target != shownTargets.rend(); ++target)
    if ((*target)->currency == type || (*target)->currency == CurrencyType::None) return &(*target)->Owner();
  return nullptr;
}

void CurrencyFlyTarget::OnShown() { shownTargets.push_back(this); }
void CurrencyFlyTarget::OnHidden() { std::erase(shownTargets, this); }
