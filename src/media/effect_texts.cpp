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

Effect_DamageText::RateLimit& Effect_DamageText::GetRateLimit(const World& world) {
  RateLimit& moment = PerWorld<RateLimit>();
  const double now = std::floor(world.time.real * 10);
  if (moment.begun != now) moment = {now, 0};
  return moment;
}

bool Effect_DamageText::IsCrowded(const World& world, bool matters) {
  return GetRateLimit(world).numbers >= (matters ? 3 : 2);
}

void Effect_DamageText::FindFreePosition(bool critical) {
  struct Number {
    Rect room;
    double until;
  };
  std::vector<Number>& others = PerWorld<std::vector<Number>>();
  const double now = GetWorld().time.game;
  std::erase_if(others, [&](const Number& other) { return other.until <= now; });
  const float height = damageText->style.size * Visual::artUnit * (critical ? 1.4f : 1);
  const Vec2 half = Vec2{0.3f * float(damageText->text.size()), 0.6f} * height;
  const Vec2 jump{0, critical ? 0.3f : 0};  // higher than the others
  const auto isFree = [&](Vec2 place) {
    return std::ranges::none_of(others, [&](const Number& other) {
      return other.room.Overlaps({place - half, place + half});
    });
  };
  const Vec2 first = Owner().WorldPosition() + jump;
  constexpr Vec2 lead{0, 0.2f};  // older ones have risen further than the new one
  constexpr float columns[] = {0, 1, -1};
  constexpr int rows = 4;  // a higher one would belong to somebody else, or reach the clock
  Vec2 place = first;
  for (int i = 1; !isFree(place) && i < rows * int(std::size(columns)); ++i)
    place = first + Vec2{columns[i / rows], float(i % rows)}.Times(half * 2.02f);
  others.push_back({{place - half, place + half + lead}, now + time});
  Owner().SetWorldPosition(place - jump);
}

void Effect_DamageText::Generate(float damage, DamageType type, bool critical, bool instantDeath) {
  ++GetRateLimit(GetWorld()).numbers;
  if (!damageText) return;
  auto color =
      std::find_if(colors.begin(), colors.end(), [&](const DamageColorData& data) { return data.Type == type; });
  if (color == colors.end()) color = colors.begin();
  if (color != colors.end()) damageText->style.color = color->TextColor;
  damageText->SetText(instantDeath ? "Death" : fmt::format("{:.1f}", damage));
  damageText->order = order_ + critical;
  FindFreePosition(critical);
  if (ClipPlayer* player = critical ? Owner().Get<ClipPlayer>() : nullptr) player->Play(criticalClip);
}

void Effect_Money::Generate(const BigInteger& amount) {
  if (moneyText)
    moneyText->SetText("<sprite=battle/coin> +" + Function::MoneyFormatter::GetMoneyString(amount, CurrencyType::Gold));
}
