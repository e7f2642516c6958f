#include "ui/kit/amounts/currency_target.h"

#include <vector>

COMPONENT(CurrencyTarget)

namespace {
std::vector<CurrencyTarget*> shown;
}

Object* CurrencyTarget::Of(CurrencyType type) {
  for (auto target = shown.rbegin(); target != shown.rend(); ++target)
    if ((*target)->currency == type || (*target)->currency == CurrencyType::None) return &(*target)->Owner();
  return nullptr;
}

void CurrencyTarget::OnShown() { shown.push_back(this); }
void CurrencyTarget::OnHidden() { std::erase(shown, this); }
