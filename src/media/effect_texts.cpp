#include "media/effect_texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/world/of_world.h"
#include "foundation/values/money.h"

COMPONENT(Effect_DamageText)
COMPONENT(Effect_Money)

void Effect_DamageText::Initialize() {
  if (damageText) order_ = damageText->order;
}

Effect_DamageText::Moment& Effect_DamageText::Now(const World& world) {
  Moment& moment = OfWorld<Moment>();
  const double now = std::floor(world.time.real * 10);
  if (moment.begun != now) moment = {now, 0};
  return moment;
}

bool Effect_DamageText::IsCrowded(const World& world, bool matters) { return Now(world).numbers >= (matters ? 3 : 2); }

void Effect_DamageText::Generate(float damage, DamageType type, bool critical, bool instantDeath) {
  ++Now(GetWorld()).numbers;
  if (!damageText) return;
  auto color =
      std::find_if(colors.begin(), colors.end(), [&](const DamageColorData& data) { return data.Type == type; });
  if (color == colors.end()) color = colors.begin();
  if (color != colors.end()) damageText->style.color = color->TextColor;
  damageText->SetText(instantDeath ? "Death" : fmt::format("{:.1f}", damage));
  damageText->order = order_ + critical;
  if (ClipPlayer* player = critical ? Owner().Get<ClipPlayer>() : nullptr) player->Play(criticalClip);
}

void Effect_Money::Generate(const BigInteger& amount) {
  if (moneyText)
    moneyText->SetText("<sprite=battle/coin> +" + Function::MoneyFormatter::GetMoneyString(amount, CurrencyType::Gold));
}
