#include "ui/kit/rewards/reward_grid.h"

#include <algorithm>
#include <map>

#include "engine/view/particles.h"
#include "engine/view/tween.h"
#include "engine/view/widgets/scroll.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/item_counts.h"
#include "foundation/values/numbers.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/hero_figure.h"

COMPONENT(UIItem_RewardGrid)
COMPONENT(UIItem_Currency_RewardReceive)

bool TryShowIconsOfDoublableRewards(const Object& button, const std::vector<CurrencyType>& rewardTypes) {
  std::string icons;
  if (const auto stone = std::ranges::find_if(rewardTypes, Function::IsStone); stone != rewardTypes.end())
    icons = "<sprite=" + SpriteManager::GetSprite(*stone) + ">";
  if (std::ranges::any_of(rewardTypes, Function::IsIngredient)) icons += "<sprite=icon/Ingredient>";
  button.Find<Label>("RewardRow")->SetText("<size=66>" + icons + "</size> x2");
  return !icons.empty();
}

void UIItem_RewardGrid::Initialize(std::string logEventName, bool stacksSameHeroes, bool stacksSameRelics) {
  logEventName_ = std::move(logEventName);
  stacksSameHeroes_ = stacksSameHeroes;
  stacksSameRelics_ = stacksSameRelics;
  areIngredientsDoubled_ = false;
  rewards_.clear();
  rewardsToFlyToCounters_.clear();
  currencyCells_.clear();
  rowsByCellIndex_.clear();
  cellCount_ = 0;
  content->Owner().DestroyChildren();
}

void UIItem_RewardGrid::AddCurrency(CurrencyType type, const std::vector<BigInteger>& values) {
  std::vector<BigInteger>& entries = rewards_[type];
  entries.insert(entries.end(), values.begin(), values.end());
}

void UIItem_RewardGrid::AddDictionary(const RewardLists& rewards) {
  for (const auto& [type, values] : rewards) AddCurrency(type, values);
}

// ---- cells ----

namespace {
struct CellOrder {
  using enum CurrencyType;

  // The order of the cells: rare rewards first. Ingredients aren't in this list, and come last.
  // clang-format off
  static constexpr CurrencyType displayOrder[] = {
      Box, RemoveAds, LevelUpPass01, InGameSpeedX3, InfinityTowerPass01, ProfileFrame, ProfileNameEffect,
      Hero, Hero_Card_Normal, Hero_Card_Rare, Hero_Card_Epic, Hero_Card_Legend,
      Relic, Relic_Card_Normal, Relic_Card_Rare, Relic_Card_Epic, Relic_Card_Legend,
      HeroSoulStone_Normal, HeroSoulStone_Rare, HeroSoulStone_Epic, HeroSoulStone_Legend, HeroPiece_Legend, Exp,
      InGameItem_Revive, InGameItem_Heal, InGameItem_Berserk,
      HeroTicket_Crystal, HeroTicket_Gold, HeroTicket_Silver, RelicTicket_Gold, RelicTicket_Silver,
      DungeonTicket_Gold, DungeonTicket_Ingredient, DungeonTicket_Stone, DungeonTicket_Rift,
      DungeonTicket_InfinityTower,
      RiftStone, RiftPoint,
      HeroStone, HeroStone_Normal, HeroStone_Electric, HeroStone_Water, HeroStone_Fire, HeroStone_Grass,
      Gem, Crystal, Gold, Energy};
  // clang-format on
};

// Copies of a hero that is already fully awakened have no use. They are replaced with soul stones.
RewardLists ReplaceFullyAwakeHeroesWithSoulStones(RewardLists rewards) {
  std::map<CurrencyType, int> soulStones;
  for (auto& [type, idsOrAmounts] : rewards) {
    if (!Function::IsHero(type)) continue;
    std::erase_if(idsOrAmounts, [&](const BigInteger& id) {
      const CharacterData* hero = Table_Character::Instance()->GetCharacterData(CharacterType(id.ToInt()));
      const bool isFullyAwake = hero && UserDataManager::UserHeroData.IsFullyAwake(hero->CharacterType);
      if (isFullyAwake) ++soulStones[Function::GetHeroPice(hero->Tier)];
      return isFullyAwake;
    });
  }
  for (const auto& [soulStone, count] : soulStones) rewards[soulStone].push_back(count);
  return rewards;
}
}  // namespace

bool UIItem_RewardGrid::CanShow(CurrencyType type) {
  const auto& order = CellOrder::displayOrder;
  return Function::IsIngredient(type) || std::ranges::find(order, type) != std::end(order);
}

bool UIItem_RewardGrid::AreSameItemsStacked(CurrencyType type) const {
  return Function::IsHero(type) ? stacksSameHeroes_ : !Function::IsCountedCurrency(type) && stacksSameRelics_;
}

float UIItem_RewardGrid::Show() {
  const RewardLists rewards = ReplaceFullyAwakeHeroesWithSoulStones(rewards_);
  std::vector<CurrencyType> order(std::begin(CellOrder::displayOrder), std::end(CellOrder::displayOrder));
  for (const auto& [type, entries] : rewards)
    if (Function::IsIngredient(type)) order.push_back(type);
  std::sort(order.begin() + std::size(CellOrder::displayOrder), order.end());
  std::erase_if(order, [&](CurrencyType type) { return !rewards.contains(type); });

  int neededCells = 0;
  for (const CurrencyType type : order) {
    const std::vector<BigInteger>& entries = rewards[type];
    neededCells += int(AreSameItemsStacked(type) ? CountEqualValues(entries).size() : entries.size());
  }
  MakeRows(neededCells);

  const auto onClick = [this](UIItem_Slot& slot) { OnClick_Slot(slot); };
  for (const CurrencyType type : order) {
    const std::vector<BigInteger>& entries = rewards[type];
    if (Function::IsHero(type))
      AddItemCells<UIItem_Slot_Hero>(entries, stacksSameHeroes_, template_Hero, [&](UIItem_Slot_Hero& slot, int hero) {
        const SlotParts parts = {
            .ActiveNoti = true, .ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true, .ActiveAwake = true};
        slot.Initialize(CharacterType(hero), stacksSameHeroes_ ? SlotParts() : parts, onClick);
      });
    else if (Function::IsRelic(type))
      AddItemCells<UIItem_Slot_Relic>(
          entries, stacksSameRelics_, template_Relic, [&](UIItem_Slot_Relic& slot, int relic) {
            const SlotParts parts = {.ActiveNoti = true, .ActiveLevel = true, .ActiveGauge = true};
            constexpr bool isTableData = true;
            slot.Initialize(relic, isTableData, stacksSameRelics_ ? SlotParts() : parts, onClick);
          });
    else
      SetCurrency(type == CurrencyType::HeroStone ? UserDataManager::UserResourceData.CurrentStoneType : type, entries);
  }

  Box& box = *Box::Find(Owner());
  const float height = content->Area().Size().y;
  if (layoutWidth_ < 0) layoutWidth_ = box.size.x;
  box.SetSize({layoutWidth_ > 0 ? layoutWidth_ : GetNeededWidth(), std::min(height, maxHeight)});
  if (Scroll* scroll = Owner().Get<Scroll>())
    scroll->SetPosition({0, 1});
  else if (height > maxHeight)
    Owner().Add<Scroll>();  // only if needed, because a Scroll captures taps between the cells
  return startDelay + tweenDelay * float(cellCount_);
}

// Makes enough rows for all cells. The rows are centered. If the cells can't be divided equally, the first rows have
// one cell more than the others.
void UIItem_RewardGrid::MakeRows(int neededCells) {
  if (neededCells > 0 && !scaleByCellCount.empty())
    cellScale_ = scaleByCellCount[std::min(size_t(neededCells), scaleByCellCount.size()) - 1];
  const int maxCellsPerRow = std::max(1, maxColumns);
  const int rowCount = (neededCells + maxCellsPerRow - 1) / maxCellsPerRow;  // rounded up
  for (int rowIndex = 0; rowIndex < rowCount; ++rowIndex) {
    Object& rowObject = content->Owner().AddChild("Row");
    rowObject.Add<Row>([this](Row& rowLayout) { rowLayout.spacing = spacing; });
    Box::Find(rowObject)->SetAnchor({});
    const bool hasExtraCell = rowIndex < neededCells % rowCount;
    const int cellsInRow = neededCells / rowCount + (hasExtraCell ? 1 : 0);
    rowsByCellIndex_.insert(rowsByCellIndex_.end(), size_t(cellsInRow), &rowObject);
  }
}

float UIItem_RewardGrid::GetNeededWidth() const {
  const Rect& padding = content->Owner().Get<Column>()->padding;
  float widestRow = 0;
  for (const Object* row : content->Owner().Children())
    if (!row->IsDestroyed()) widestRow = std::max(widestRow, Box::Find(*row)->Area().Size().x);
  return widestRow + padding.min.x + padding.max.x;
}

// Adds cells for heroes or relics. If `stacksSameItems` is true, copies of the same hero or relic share one cell.
template <class Slot, class InitializeSlot>
void UIItem_RewardGrid::AddItemCells(const std::vector<BigInteger>& itemIds, bool stacksSameItems,
                                     const std::string& layout, InitializeSlot initializeSlot) {
  for (const auto& [itemId, count] : CountEqualValues(itemIds)) {
    const int neededCells = stacksSameItems ? 1 : count;
    for (int i = 0; i < neededCells; ++i) {
      Slot& slot = GetOrAddComponent<Slot>(AddCell(layout));
      initializeSlot(slot, itemId);
      if (stacksSameItems) slot.SetTextCount(count);
    }
  }
}

void UIItem_RewardGrid::SetCurrency(CurrencyType type, const std::vector<BigInteger>& amountsOrLevels) {
  const auto addCurrencyCell = [&](const BigInteger& amountOrLevel, int count) {
    auto& cell = GetOrAddComponent<UIItem_Currency_RewardReceive>(AddCell(template_Currency));
    if (type == CurrencyType::RiftStone) {
      const std::string level = amountOrLevel.ToString(), countText = count > 1 ? " x" + std::to_string(count) : "";
      cell.SetCurrency(type, 1, level + countText);
    } else {
      cell.SetCurrency(type, amountOrLevel, "");
    }
    currencyCells_[type].emplace_back(cell);
  };
  if (AreSameItemsStacked(type))
    for (const auto& [level, count] : CountEqualValues(amountsOrLevels)) addCurrencyCell(level, count);
  else
    for (const BigInteger& amountOrLevel : amountsOrLevels) addCurrencyCell(amountOrLevel, 1);
}

Object& UIItem_RewardGrid::AddCell(const std::string& layout) {
  Object& wrapper = CreateObject(go_TweenScale, *rowsByCellIndex_.at(size_t(cellCount_)));
  Object& cell = CreateObject(layout, wrapper);
  cell.SetSiblingIndex(0);  // behind the particles "Sparks"
  Box& wrapperBox = *Box::Find(wrapper);
  Box& box = Box::GetOrAdd(cell);
  box.SetAnchor({});
  box.SetPosition({});
  box.SetSize(wrapperBox.size);
  cell.SetScale(cellScale_);  // also scales the contents of the cell
  wrapperBox.SetSize(wrapperBox.size * cellScale_);
  auto& tween = GetOrAddComponent<TweenScale>(wrapper);
  tween.startDelay = startDelay + tweenDelay * float(cellCount_);
  tween.SetCallback([this, &wrapper, &cell] {
    // Scrolls to the cell that has just appeared.
    if (auto* scroll = Owner().Get<Scroll>(); scroll && !scroll->IsDragging())
      scroll->ScrollSmoothlyTo(scroll->GetScrollRatioToShow(*Box::Find(wrapper), {0.5f, 0.4f}));
    if (auto* sparks = wrapper.Find<Particles>("Sparks")) sparks->Play();
    if (auto* amount = cell.Get<UIItem_Currency_RewardReceive>()) amount->CountUp();
    for (auto* animatedHero : cell.GetAllInTree<UIItem_Character_SkeletonPosition>())
      animatedHero->PlayIdle2AndReturnToIdle1();
  });
  tween.Play();
  ++cellCount_;
  return cell;
}

bool TrySkipTweenDelays(Object& object) {
  bool hasUnfinishedTween = false;
  for (Tween* tween : object.GetAllInTree<Tween>()) {
    const bool isUnfinished = tween->IsEnabled() && tween->repeatMode == TweenPlayType::Once;
    if (!isUnfinished) continue;
    hasUnfinishedTween = true;
    const bool isDelayOver = tween->curTime > 0;
    if (isDelayOver) continue;
    tween->Stop();
    tween->startDelay = 0;
    tween->Play();
  }
  return hasUnfinishedTween;
}

void UIItem_Currency_RewardReceive::SetCurrency(CurrencyType type, const BigInteger& value,
                                                const std::string& countText) {
  UICurrency::SetCurrency(type, value, countText);
  txt_Currency->Initialize(type);
  value_ = value;
}

void UIItem_Currency_RewardReceive::CountUp() {
  const bool isPaused = GetWorld().time.scale == 0;
  txt_Currency->SetValue(value_, isPaused ? withoutAnimation : withAnimation);
}

// ---- granting ----

void UIItem_RewardGrid::OnReward() { rewardsToFlyToCounters_ = UserResourceManager::OnReward(rewards_, logEventName_); }

void UIItem_RewardGrid::OnRewardEffect() {
  UserResourceManager::OnRewardEffect(std::exchange(rewardsToFlyToCounters_, {}), content->CanvasArea().Center());
}

void UIItem_RewardGrid::SetIngredientDoubleReward() {
  const bool wasDoubled = std::exchange(areIngredientsDoubled_, true);
  if (wasDoubled) return;
  const FlyingRewards doubledRewards = UserResourceManager::DoubleGrantedIngredientsAndStones(rewards_, logEventName_);
  rewardsToFlyToCounters_.insert(rewardsToFlyToCounters_.end(), doubledRewards.begin(), doubledRewards.end());
  for (const auto& [type, entries] : rewards_) {
    const bool isTypeDoubled = Function::IsIngredient(type) || Function::IsStone(type);
    if (!isTypeDoubled) continue;
    for (const Handle<UIItem_Currency_RewardReceive>& cell : currencyCells_[type])
      if (cell) cell->SetDoubleReward(true);
  }
}

// ---- taps ----

void UIItem_RewardGrid::OnClick_Slot(UIItem_Slot& slot) {
  constexpr bool hasButtonsToOtherHeroes = false;
  if (const auto* hero = dynamic_cast<UIItem_Slot_Hero*>(&slot))
    OpenPopup<UIPopup_HeroInfo>(hero->CharacterType, hasButtonsToOtherHeroes);
  else if (const auto* relic = dynamic_cast<UIItem_Slot_Relic*>(&slot))
    OpenPopup<UIPopup_RelicInfo>(relic->RelicID, relic->IsTableData);
}
