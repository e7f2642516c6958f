/*
 * Writes damage and money amounts into effect texts; both Generate methods do nothing without
 * their text object.
 */
#include "services/effect_texts.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/money.h"

COMPONENT(Effect_DamageText)
COMPONENT(Effect_Money)

void Effect_DamageText::Initialize() {
  if (damageText) order_ = damageText->order;
}

void Effect_DamageText::Generate(float damage, DamageType type, bool critical, bool instantDeath) {
  if (!damageText) return;
  auto color =
      std::find_if(colors.begin(), colors.end(), [&](const DamageColorData& data) { return data.Type == type; });
  // An unlisted type takes the first colour; an empty list leaves the colour as it is.
  if (color == colors.end()) color = colors.begin();
  if (color != colors.end()) damageText->style.color = color->TextColor;
  damageText->SetText(instantDeath ? "Death" : fmt::format("{:.1f}", damage));
  // A critical hit adds 1 to the base order, say 5 to 6. Starting from order_ keeps repeated hits
  // from adding up.
  damageText->order = order_ + critical;
  if (ClipPlayer* player = critical ? Owner().Get<ClipPlayer>() : nullptr) player->Play(criticalClip);
}

void Effect_Money::Generate(const BigInteger& amount) {
  if (moneyText)
    moneyText->SetText("<sprite=battle/coin> +" + Function::MoneyFormatter::GetMoneyString(amount, CurrencyType::Gold));
}
