#include "ui/kit/amounts/currency_target.h"

#include <vector>

COMPONENT(CurrencyTarget)

namespace {
std::vector<CurrencyTarget*> shownTargets;
}

Object* CurrencyTarget::Find(CurrencyType type) {
  for (auto target = shownTargets.rbegin(); target != shownTargets.rend(); ++target)
    if ((*target)->currency == type || (*target)->currency == CurrencyType::None) return &(*target)->Owner();
  return nullptr;
}

void CurrencyTarget::OnShown() { shownTargets.push_back(this); }
void CurrencyTarget::OnHidden() { std::erase(shownTargets, this); }
