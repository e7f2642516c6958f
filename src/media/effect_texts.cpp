#include "media/effect_texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/world/world.h"
#include "foundation/values/money.h"

COMPONENT(Effect_DamageText)
COMPONENT(Effect_Money)

void Effect_DamageText::Initialize() {
  if (damageText) order_ = damageText->order;
}

Effect_DamageText::Moment& Effect_DamageText::Now(const World& world) {
  static Moment moment;
  const double now = std::floor(world.time.real * 10);
  if (moment.begun != now) moment = {now, 0, nullptr};
  return moment;
}

bool Effect_DamageText::IsCrowded(const World& world, bool matters) { return Now(world).numbers >= (matters ? 3 : 2); }

void Effect_DamageText::AddToLatest(const World& world, float damage) {
  if (Effect_DamageText* latest = Now(world).latest.Get()) latest->Add(damage);
}

bool Effect_DamageText::Add(float damage, const Mortal& target) {
  if (target_ != target.Id() || GetWorld().time.game - since_ > time / 2) return false;
  Add(damage);
  return true;
}

void Effect_DamageText::Add(float damage) {
  damage_ += damage;
  if (damageText) damageText->SetText(fmt::format("{:.1f}", damage_));
}

void Effect_DamageText::Generate(float damage, DamageType type, bool critical, bool instantDeath) {
  Moment& moment = Now(GetWorld());
  ++moment.numbers;
  if (!instantDeath) moment.latest = this;
  target_ = 0;
  damage_ = damage;
  since_ = GetWorld().time.game;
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
