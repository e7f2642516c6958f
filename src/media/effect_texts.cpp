/*
 * Fills in the text effects: the color, text, order and place of a damage number, and an amount of
 * gold. Damage numbers share two records per world. One counts the numbers of the current tenth of
 * a second; Generate raises it and HasTooManyNumbers reads it. The other lists the occupied areas,
 * which MoveToFreePosition searches and extends. The text must be set before that search, because
 * its length determines the area.
 */
#include "media/effect_texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/world/per_world.h"
#include "foundation/values/money.h"

COMPONENT(Effect_DamageText)
COMPONENT(Effect_Money)

void Effect_DamageText::Initialize() {
  if (damageText) normalDrawingOrder_ = damageText->order;
}

Effect_DamageText::RecentDamageTexts& Effect_DamageText::GetRecentDamageTexts(const World& world) {
  RecentDamageTexts& recentTexts = GetOrCreateForWorld<RecentDamageTexts>();
  // At 12.34 seconds this is 123. A record from another tenth is replaced by a count of 0, so no
  // timer has to reset it.
  const double currentTenthOfSecond = std::floor(world.time.real * 10);
  const bool isNewTenthOfSecond = recentTexts.tenthOfSecond != currentTenthOfSecond;
  if (isNewTenthOfSecond) recentTexts = {currentTenthOfSecond, 0};
  return recentTexts;
}

bool Effect_DamageText::HasTooManyNumbers(const World& world, bool isImportant) {
  const int maxNumbersPerTenth = isImportant ? 3 : 2;
  return GetRecentDamageTexts(world).count >= maxNumbersPerTenth;
}

void Effect_DamageText::MoveToFreePosition(bool isCritical) {
  struct ShownNumber {
    Rect area;
    double endTime;
  };
  std::vector<ShownNumber>& shownNumbers = GetOrCreateForWorld<std::vector<ShownNumber>>();
  const double now = GetWorld().time.game;
  std::erase_if(shownNumbers, [&](const ShownNumber& number) { return number.endTime <= now; });
  const float height = damageText->style.size * Visual::worldUnitsPerArtUnit * (isCritical ? 1.4f : 1);
  // The width is estimated from the number of characters: "12.5" has four, so its half width is
  // 1.2 times the height.
  const Vec2 halfSize = Vec2{0.3f * float(damageText->text.size()), 0.6f} * height;
  const Vec2 jumpOffset{0, isCritical ? 0.3f : 0};  // critical numbers start higher
  const auto isFree = [&](Vec2 position) {
    return std::ranges::none_of(shownNumbers, [&](const ShownNumber& number) {
      return number.area.Overlaps({position - halfSize, position + halfSize});
    });
  };
  const Vec2 preferredPosition = Owner().WorldPosition() + jumpOffset;
  constexpr Vec2 riseSinceStart{0, 0.2f};  // older numbers have already risen
  constexpr float columnOffsets[] = {0, 1, -1};
  constexpr int rowCount = 4;  // a number in a higher row could seem to belong to another monster, or cover the clock
  Vec2 position = preferredPosition;
  // Tries up to 12 places: i from 1 to 3 goes up the middle column, 4 to 7 fills the right one and
  // 8 to 11 the left one. If all are taken, the last one is used despite the overlap. The factor
  // 2.02 is slightly more than a full size, so neighbors don't touch.
  for (int i = 1; !isFree(position) && i < rowCount * int(std::size(columnOffsets)); ++i)
    position = preferredPosition + Vec2{columnOffsets[i / rowCount], float(i % rowCount)}.Times(halfSize * 2.02f);
  shownNumbers.push_back({{position - halfSize, position + halfSize + riseSinceStart}, now + time});
  Owner().SetWorldPosition(position - jumpOffset);
}

void Effect_DamageText::Generate(float damage, DamageType type, bool isCritical, bool isInstantDeath) {
  ++GetRecentDamageTexts(GetWorld()).count;
  if (!damageText) return;
  // A type that isn't listed takes the first color; if the list is empty, the text keeps the color
  // it has.
  auto colorData = std::ranges::find(colors, type, &DamageColorData::Type);
  if (colorData == colors.end()) colorData = colors.begin();
  if (colorData != colors.end()) damageText->style.color = colorData->TextColor;
  damageText->SetText(isInstantDeath ? "Death" : fmt::format("{:.1f}", damage));
  // Set in both cases, because a reused object may still have the order of a critical number.
  damageText->order = isCritical ? normalDrawingOrder_ + 1 : normalDrawingOrder_;
  MoveToFreePosition(isCritical);
  if (ClipPlayer* clipPlayer = isCritical ? Owner().Get<ClipPlayer>() : nullptr) clipPlayer->Play(criticalClip);
}

void Effect_Money::Generate(const BigInteger& amount) {
  if (moneyText)
    moneyText->SetText("<sprite=battle/coin> +" + Function::MoneyFormatter::GetMoneyString(amount, CurrencyType::Gold));
}
