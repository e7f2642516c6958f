/*
 * Fills the cards for heroes, currencies and relics from the tables and the player's data. Each
 * kind of slot stores its id first and then calls Init, which copies the allowed parts and the tap
 * callback and runs the virtual Refresh. For heroes and relics, Refresh hides the content, looks
 * up the id and shows the content again only if it finds a row. The bool overloads decide whether
 * a part is visible, and the others set what it shows. Hero slots also listen to the player's
 * signals, and join several changes into one refresh.
 */
#include "ui/kit/cards/slots.h"

#include <fmt/format.h>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/relic.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/cards/hero_figure.h"

COMPONENT(UIItem_Slot_Hero)
COMPONENT(UIItem_Slot_Hero_Currency)
COMPONENT(UIItem_Slot_Relic)

// Arguments for the functions that show or hide a part of a slot, such as SetGauge.
constexpr bool visible = true, hidden = false;

// ---- all slots ----

void UIItem_Slot::Init(const SlotParts& visibleParts, TapCallback onclick) {
  // Assigns only the SlotParts base, so the widgets and the rest of the slot's state stay as they
  // are.
  SlotParts& ownParts = *this;
  ownParts = visibleParts;
  onClickCallback_ = std::move(onclick);
  // Refresh doesn't touch the count, so a reused slot would otherwise keep the "x3" of its last
  // content.
  txt_Count->Owner().SetActive(false);
  // Must come last, because the functions that Refresh calls check the parts that were just
  // copied.
  Refresh();
}

// The overrides for heroes and relics activate go_Available again once they have found a row. An
// unknown id therefore leaves an empty slot.
void UIItem_Slot::Refresh() { go_Available->SetActive(false); }

void UIItem_Slot::SetLevel(int level) {
  Level = level;
  txt_Level->SetText(std::to_string(level));
}

void UIItem_Slot::SetGauge(bool isVisible) {
  go_Gauge->SetActive(ActiveGauge && isVisible);
  SetBottom();
}

// The background is shared by the stars and the progress bar, and is hidden only if both are. Code
// that shows or hides either of them must call this afterwards.
void UIItem_Slot::SetBottom() { go_Bottom->SetActive(go_Awake->IsActive() || go_Gauge->IsActive()); }

void UIItem_Slot::SetGauge(std::string_view text, float fillRatio) {
  txt_Exp->SetText(text);
  img_Progress->fillRatio = fillRatio;
}

void UIItem_Slot::SetTextCount(int count) {
  txt_Count->SetText(fmt::format("x{}", count));
  txt_Count->Owner().SetActive(true);
}

void UIItem_Slot::SetTier(Tier tier) {
  go_Tiers->SetPicture("icon/Tier_" + Name(tier));
  go_Borders->SetPicture("ui/tile-" + Name(tier));
}

void UIItem_Slot::SetEffect(bool isVisible, Tier tier) {
  go_EffectBorders->tint = go_Effects->tint = SpriteManager::GetTierColor(tier);
  go_EffectBorders->Owner().SetActive(isVisible);
  go_Effects->Owner().SetActive(isVisible);
}

void UIItem_Slot::OnClick_Slot() {
  if (!onClickCallback_) return;
  const Handle<UIItem_Slot> self = this;  // the callback may destroy the slot
  // A copy, because the callback may initialize the slot again and so replace onClickCallback_
  // while it is running.
  const TapCallback callback = onClickCallback_;
  callback(*this);
  if (!self) return;
  // Hiding the badge alone isn't enough, because the next Refresh could show it again. Without the
  // permission it stays hidden until the next Init.
  ActiveNoti = false;
  SetNewNoti(hidden);
}

// ---- heroes ----

void UIItem_Slot_Hero::Initialize(::CharacterType characterType, const SlotParts& visibleParts, TapCallback onclick) {
  // Must be set before SetEffect and Init, which both look up the hero by this field.
  CharacterType = characterType;
  SetEffect(hidden);
  Init(visibleParts, std::move(onclick));
  // A reused slot may still listen on behalf of its previous hero. Init has just refreshed the
  // slot, so a waiting refresh can be dropped too.
  Clear();
  const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(characterType);
  if (!heroData) return;
  // The listener only sets a flag. If the heroes change five times before the next OnLateUpdate,
  // the slot is refreshed once.
  heroSubscription_ = PlayerDataChanged(PlayerTopic::Heroes).Listen([this] { needsRefresh_ = true; });
  if (!ActiveUpgradeNoti) return;
  const auto refreshUpgradeNoti = [this] { RefreshUpgradeNoti(); };
  goldSubscription_ = UserResourceManager::OnRefreshResource(::CurrencyType::Gold).Listen(refreshUpgradeNoti);
  // The kind of stone depends on the hero's Type, so this subscription must be renewed whenever
  // the slot gets another hero.
  stoneSubscription_ =
      UserResourceManager::OnRefreshResource(Function::GetStoneType(heroData->Type)).Listen(refreshUpgradeNoti);
}

void UIItem_Slot_Hero::Clear() {
  heroSubscription_.End();
  needsRefresh_ = false;
  goldSubscription_.End();
  stoneSubscription_.End();
}

void UIItem_Slot_Hero::SetEffect(bool isVisible) {
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(CharacterType);
  UIItem_Slot::SetEffect(isVisible && row, row ? row->Tier : Tier::Normal);
}

void UIItem_Slot_Hero::SetLevel(int level) {
  // With ActiveNewLevel, level 0 shows the text instead of a number. Without it, the number 0 is
  // written and made visible like any other level.
  const bool showsNewLabel = level < 1 && ActiveNewLevel, isLevelVisible = !showsNewLabel;
  go_LevelNew->SetActive(showsNewLabel);
  if (isLevelVisible) UIItem_Slot::SetLevel(level);
  SetLevel(isLevelVisible);
}

void UIItem_Slot_Hero::SetAwake(bool isVisible) {
  go_Awake->SetActive(ActiveAwake && isVisible);
  SetBottom();
}

void UIItem_Slot_Hero::SetAwake(int starCount) {
  AwakeLevel = starCount;
  // With a starCount of 2, the stars 0 and 1 are active and the others are not.
  for (size_t i = 0; i < go_Stars.size(); ++i) go_Stars[i].SetActive(int(i) < starCount);
}

void UIItem_Slot_Hero::OnLateUpdate(float) {
  if (needsRefresh_) Refresh();
}

void UIItem_Slot_Hero::RefreshUpgradeNoti() {
  // SetUpgradeNoti checks the permission as well. Checking it here first avoids the search for an
  // upgrade when the badge can't be shown.
  SetUpgradeNoti(ActiveUpgradeNoti && HasAffordableUpgrade(CharacterType));
}

void UIItem_Slot_Hero::Refresh() {
  // Reset before the work starts, so that a change reported during the refresh still causes
  // another one.
  needsRefresh_ = false;
  UIItem_Slot::Refresh();
  const Table_Character& table = *Table_Character::Instance();
  const CharacterData* row = table.GetCharacterData(CharacterType);
  if (!row) return;
  go_Available->SetActive(true);
  SetTier(row->Tier);
  ShowHero(*img_Icon, CharacterType, HeroCrop::Head);
  txt_Rating->SetText(Function::FormatNumber(row->GetRating()));
  SetRating(visible);

  const UserHeroData& heroes = UserDataManager::UserHeroData;
  const int level = heroes.GetHeroCardLevel(CharacterType), awakening = heroes.GetHeroCardAwakeLevel(CharacterType);
  const bool isOwned = level > 0;
  SetLevel(level);
  // Must follow SetLevel(level), which may have made the number 0 visible for a hero that the
  // player doesn't own.
  SetLevel(isOwned);
  SetGauge(isOwned);
  SetAwake(isOwned);
  SetAwake(awakening);
  if (heroes.IsFullyAwake(CharacterType)) {
    SetGauge(Translate("Label_Max"), 1);
    SetLevelUp(hidden);
  } else {
    const int cards = heroes.GetHeroCardCount(CharacterType);
    const int neededCards = table.GetAwakeNeedCardCount(row->Tier, awakening);
    // With 3 of 12 cards the text is "3/12" and the bar is filled to 0.25. If no cards are needed,
    // the bar is full, which also avoids a division by zero.
    SetGauge(fmt::format("{}/{}", cards, neededCards), neededCards > 0 ? float(cards) / float(neededCards) : 1);
    SetLevelUp(heroes.CheckAwakeHeroCard(CharacterType));
  }
  SetEquip(heroes.IsEquip(CharacterType));
  SetNewNoti(heroes.IsNewHeroCard(CharacterType));
  RefreshUpgradeNoti();
}

// ---- a hero or a currency ----

void UIItem_Slot_Hero_Currency::Initialize(::CharacterType characterType, const SlotParts& visibleParts,
                                           TapCallback onclick) {
  // Must be set first, because the overrides of SetEffect and Refresh, which the base class calls,
  // use it to choose between hero and currency.
  CurrencyType = ::CurrencyType::None;
  img_Icon->Owner().SetActive(true);
  img_Currency->Owner().SetActive(false);
  go_ChangeStone->SetActive(false);
  UIItem_Slot_Hero::Initialize(characterType, visibleParts, std::move(onclick));
}

void UIItem_Slot_Hero_Currency::Initialize(::CurrencyType currencyType, bool isNew) {
  CurrencyType = currencyType;
  CharacterType = ::CharacterType::None;
  img_Icon->Owner().SetActive(false);
  img_Currency->Owner().SetActive(true);
  go_ChangeStone->SetActive(false);
  // Otherwise the subscriptions of an earlier hero would go on updating a slot that now shows a
  // currency.
  Clear();
  const TapCallback noCallback;  // OnClick_Slot opens a bubble instead
  Init({.ActiveNoti = isNew, .ActiveGauge = true}, noCallback);
}

namespace {
Tier GetTierOfSoulStone(CurrencyType currency) {
  return currency == CurrencyType::HeroPiece_Legend ? Tier::Legend : Function::GetHeroPiceTier(currency);
}
}  // namespace

void UIItem_Slot_Hero_Currency::SetEffect(bool isVisible) {
  const bool showsHero = CurrencyType == ::CurrencyType::None;
  if (showsHero) return UIItem_Slot_Hero::SetEffect(isVisible);
  const bool isLegend = CurrencyType == ::CurrencyType::HeroPiece_Legend;
  UIItem_Slot::SetEffect(isVisible, isLegend ? Tier::Legend : Tier::Normal);
}

void UIItem_Slot_Hero_Currency::Refresh() {
  const bool showsHero = CurrencyType == ::CurrencyType::None;
  if (showsHero) return UIItem_Slot_Hero::Refresh();
  go_Available->SetActive(true);
  img_Currency->SetPicture(SpriteManager::GetSprite(CurrencyType));
  SetTier(GetTierOfSoulStone(CurrencyType));
  go_Effects->tint = SpriteManager::GetTierColor(GetTierOfSoulStone(CurrencyType));
  go_Effects->Owner().SetActive(true);
  constexpr int noLevel = 0;
  // No level is shown, but this overload is the one that turns off go_LevelNew, which an earlier
  // hero may have left visible.
  SetLevel(noLevel);
  SetLevel(hidden);
  SetLevelUp(hidden);
  SetRating(hidden);
  SetAwake(hidden);
  SetEquip(hidden);
  SetGauge(hidden);
  SetUpgradeNoti(hidden);
  // This is only a request. The badge appears if Initialize was called with isNew, which sets
  // ActiveNoti.
  SetNewNoti(visible);
}

void UIItem_Slot_Hero_Currency::OnClick_Slot() {
  const bool showsHero = CurrencyType == ::CurrencyType::None;
  if (showsHero) return UIItem_Slot_Hero::OnClick_Slot();
  ShowCurrencyBubble(Owner(), img_Currency->Owner(), CurrencyType);
}

void UIItem_Slot_Hero_Currency::SetChange(bool becomesSoulStone, float delay) {
  willBecomeSoulStone_ = becomesSoulStone;
  secondsUntilSoulStone_ = delay;
}

void UIItem_Slot_Hero_Currency::OnUpdate(float seconds) {
  if (!willBecomeSoulStone_) return;
  secondsUntilSoulStone_ -= seconds;
  // With a delay of 0.5 and updates of 0.2 seconds, 0.3 and 0.1 remain after the first two, and
  // the third replaces the hero.
  if (secondsUntilSoulStone_ >= 0) return;
  willBecomeSoulStone_ = false;
  // The hero must be looked up before Initialize, which sets CharacterType to None.
  const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(CharacterType);
  if (!heroData) return;
  const ::CurrencyType soulStone = Function::GetHeroPice(heroData->Tier);
  constexpr bool isNew = false;
  Initialize(soulStone, isNew);
  // Initialize hides go_ChangeStone and its Refresh turns on the particles, so this line and the
  // next must come after it.
  go_ChangeStone->SetActive(true);
  SetEffect(hidden);
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}

// ---- relics ----

namespace {
std::string GetRelicPicture(const TableRelicItemData& row) { return fmt::format("Relic_{}", row.RealID); }
}  // namespace

// The experience in `relic` and in the table is the total since level 1. But `text` shows only the experience that the
// relic has gained since it reached its current level.
RelicProgress::RelicProgress(const UserRelicInfo& relic) {
  const Table_Relic& table = *Table_Relic::Instance();
  const TableRelicUpgradeData* nextLevel = table.GetRelicUpgradeData(relic.Tier, relic.Lv);
  // At the highest level, ratio keeps its initial value 1, so the bar is full.
  if (!nextLevel || table.IsRelicMaxLevel(relic.Tier, relic.Lv)) {
    text = Translate("Label_Max");
    return;
  }
  const TableRelicUpgradeData* previousLevel = table.GetRelicUpgradeData(relic.Tier, relic.Lv - 1);
  // If the previous level's row has 100, this level's row 150 and the relic 120, the text is
  // "20/50". Without a previous row, nothing is subtracted.
  const float expOfPreviousLevels = previousLevel ? previousLevel->Exp : 0;
  text = FormatText("{0}/{1}", relic.Exp - expOfPreviousLevels, nextLevel->Exp - expOfPreviousLevels);
  ratio = table.GetRelicExpFillAmount(relic.Tier, relic.Lv, relic.Exp);
}

void UIItem_Slot_Relic::Initialize(int tableIdOrOwnedRelicKey, bool isTableData, const SlotParts& visibleParts,
                                   TapCallback onclick) {
  RelicID = tableIdOrOwnedRelicKey;
  IsTableData = isTableData;
  SetEffect(hidden);
  Init(visibleParts, std::move(onclick));
}

void UIItem_Slot_Relic::SetEffect(bool isVisible) {
  const UserRelicInfo* ownedRelic = IsTableData ? nullptr : UserDataManager::UserRelicData.GetUserRelicInfo(RelicID);
  const bool hasRelic = RelicID > 0 && (IsTableData || ownedRelic);
  ::Tier tier = ::Tier::Normal;
  // The tier is looked up here instead of read from the field Tier, which is still that of the
  // previous relic when Initialize calls this function.
  if (ownedRelic)
    tier = ownedRelic->Tier;
  else if (hasRelic)
    tier = Table_Relic::ConvertTier(RelicID);
  UIItem_Slot::SetEffect(isVisible && hasRelic, tier);
}

void UIItem_Slot_Relic::Refresh() {
  UIItem_Slot::Refresh();
  if (RelicID < 1) return;
  // The key of an owned relic is not a table id, so it must not reach the table lookup below.
  if (!IsTableData) return ShowOwnedRelic();
  const Table_Relic& table = *Table_Relic::Instance();
  const TableRelicItemData* row = table.GetRelicData(RelicID);
  if (!row) return;
  go_Available->SetActive(true);
  Tier = Table_Relic::ConvertTier(RelicID);
  SetTier(Tier);
  img_Icon->SetPicture(SpriteManager::GetRelicSprite(GetRelicPicture(*row)));
  constexpr int firstLevel = 1;
  // A relic from the table is shown as if just obtained: at level 1, with an empty bar and a text
  // such as "0/50".
  const TableRelicUpgradeData* nextLevel = table.GetRelicUpgradeData(Tier, firstLevel);
  SetLevel(firstLevel);
  SetGauge(fmt::format("0/{}", nextLevel ? nextLevel->Exp : 0), 0);
  SetLevel(visible);
  SetGauge(visible);
  SetNewNoti(visible);
  SetEquip(hidden);
  SetLevelUp(hidden);
  SetRating(hidden);
  SetUpgradeNoti(hidden);
}

void UIItem_Slot_Relic::ShowOwnedRelic() {
  const Table_Relic& table = *Table_Relic::Instance();
  const UserRelicData& relics = UserDataManager::UserRelicData;
  const UserRelicInfo* relic = relics.GetUserRelicInfo(RelicID);
  const TableRelicItemData* row = relic ? table.GetRelicData(relic->ID()) : nullptr;
  if (!row) return;
  go_Available->SetActive(true);
  Tier = relic->Tier;
  SetTier(Tier);
  img_Icon->SetPicture(SpriteManager::GetRelicSprite(GetRelicPicture(*row)));
  txt_Rating->SetText(Function::FormatNumber(row->GetRating(relic->Lv)));
  SetLevel(relic->Lv);
  SetLevel(visible);
  SetGauge(visible);
  const bool hasRating = txt_Rating->text != "0";  // relics for the restaurant have no rating
  SetRating(hasRating);
  SetUpgradeNoti(hidden);

  const RelicProgress progress(*relic);
  SetGauge(progress.text, progress.ratio);
  // The ratio is also 1 at the highest level, so the second check is needed to keep the arrow
  // hidden there.
  SetLevelUp(progress.ratio >= 1 && !table.IsRelicMaxLevel(relic->Tier, relic->Lv));
  SetEquip(relics.IsEquip(RelicID));
  SetNewNoti(relics.IsNewRelic(RelicID));
}
