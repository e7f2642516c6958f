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

// ---- all slots ----

void UIItem_Slot::Init(const SlotParts& parts, Callback onclick) {
  static_cast<SlotParts&>(*this) = parts;
  onClickCallback_ = std::move(onclick);
  txt_Count->Owner().SetActive(false);
  Refresh();
}

void UIItem_Slot::Refresh() { go_Available->SetActive(false); }

void UIItem_Slot::SetLevel(int level) {
  Level = level;
  txt_Level->SetText(std::to_string(level));
}

void UIItem_Slot::SetGauge(bool active) {
  go_Gauge->SetActive(ActiveGauge && active);
  SetBottom();
}

void UIItem_Slot::SetBottom() { go_Bottom->SetActive(go_Awake->IsActive() || go_Gauge->IsActive()); }

void UIItem_Slot::SetGauge(std::string_view text, float fillAmount) {
  txt_Exp->SetText(text);
  img_Progress->fillRatio = fillAmount;
}

void UIItem_Slot::SetTextCount(int count) {
  txt_Count->SetText(fmt::format("x{}", count));
  txt_Count->Owner().SetActive(true);
}

void UIItem_Slot::SetTier(Tier tier) {
  go_Tiers->SetPicture("icon/Tier_" + Name(tier));
  go_Borders->SetPicture("ui/tile-" + Name(tier));
}

void UIItem_Slot::SetEffect(bool active, Tier tier) {
  go_EffectBorders->tint = go_Effects->tint = SpriteManager::GetTierColor(tier);
  go_EffectBorders->Owner().SetActive(active);
  go_Effects->Owner().SetActive(active);
}

void UIItem_Slot::OnClick_Slot() {
  if (!onClickCallback_) return;
  const Handle<UIItem_Slot> self = this;  // the callback may destroy the slot
  const Callback callback = onClickCallback_;
  callback(*this);
  if (self) SetNewNoti(ActiveNoti = false);
}

// ---- heroes ----

void UIItem_Slot_Hero::Initialize(::CharacterType characterType, const SlotParts& parts, Callback onclick) {
  CharacterType = characterType;
  SetEffect(false);
  Init(parts, std::move(onclick));
  Clear();
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(characterType);
  if (!row) return;
  heroSubscription_ = PlayerDataChanged(PlayerTopic::Heroes).Listen([this] { isDirty_ = true; });
  if (!ActiveUpgradeNoti) return;
  const auto refresh = [this] { RefreshUpgradeNoti(); };
  goldSubscription_ = UserResourceManager::OnRefreshResource(::CurrencyType::Gold).Listen(refresh);
  stoneSubscription_ = UserResourceManager::OnRefreshResource(Function::GetStoneType(row->Type)).Listen(refresh);
}

void UIItem_Slot_Hero::Clear() {
  heroSubscription_.End();
  isDirty_ = false;
  goldSubscription_.End();
  stoneSubscription_.End();
}

void UIItem_Slot_Hero::SetEffect(bool active) {
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(CharacterType);
  UIItem_Slot::SetEffect(active && row, row ? row->Tier : Tier::Normal);
}

void UIItem_Slot_Hero::SetLevel(int level) {
  const bool isNotOwned = level < 1 && ActiveNewLevel;
  go_LevelNew->SetActive(isNotOwned);
  if (!isNotOwned) UIItem_Slot::SetLevel(level);
  SetLevel(!isNotOwned);
}

void UIItem_Slot_Hero::SetAwake(bool active) {
  go_Awake->SetActive(ActiveAwake && active);
  SetBottom();
}

void UIItem_Slot_Hero::SetAwake(int level) {
  AwakeLevel = level;
  for (size_t i = 0; i < go_Stars.size(); ++i) go_Stars[i].SetActive(int(i) < level);
}

void UIItem_Slot_Hero::LateFrame(float) {
  if (isDirty_) Refresh();
}

void UIItem_Slot_Hero::RefreshUpgradeNoti() { SetUpgradeNoti(ActiveUpgradeNoti && CanUpgradeHero(CharacterType)); }

void UIItem_Slot_Hero::Refresh() {
  isDirty_ = false;
  UIItem_Slot::Refresh();
  const Table_Character& table = *Table_Character::Instance();
  const CharacterData* row = table.GetCharacterData(CharacterType);
  if (!row) return;
  go_Available->SetActive(true);
  SetTier(row->Tier);
  ShowHero(*img_Icon, CharacterType, HeroFrame::Head);
  txt_Rating->SetText(Function::FormatNumber(row->GetRating()));
  SetRating(true);

  const UserHeroData& heroes = UserDataManager::UserHeroData;
  const int level = heroes.GetHeroCardLevel(CharacterType), awakening = heroes.GetHeroCardAwakeLevel(CharacterType);
  SetLevel(level);
  SetLevel(level > 0);
  SetGauge(level > 0);
  SetAwake(level > 0);
  SetAwake(awakening);
  if (heroes.IsFullyAwake(CharacterType)) {
    SetGauge(Translate("Label_Max"), 1);
    SetLevelUp(false);
  } else {
    const int cards = heroes.GetHeroCardCount(CharacterType),
              needed = table.GetAwakeNeedCardCount(row->Tier, awakening);
    SetGauge(fmt::format("{}/{}", cards, needed), needed > 0 ? float(cards) / float(needed) : 1);
    SetLevelUp(heroes.CheckAwakeHeroCard(CharacterType));
  }
  SetEquip(heroes.IsEquip(CharacterType));
  SetNewNoti(heroes.IsNewHeroCard(CharacterType));
  RefreshUpgradeNoti();
}

// ---- a hero or a currency ----

void UIItem_Slot_Hero_Currency::Initialize(::CharacterType characterType, const SlotParts& parts, Callback onclick) {
  CurrencyType = ::CurrencyType::None;
  img_Icon->Owner().SetActive(true);
  img_Currency->Owner().SetActive(false);
  go_ChangeStone->SetActive(false);
  UIItem_Slot_Hero::Initialize(characterType, parts, std::move(onclick));
}

void UIItem_Slot_Hero_Currency::Initialize(::CurrencyType currencyType, bool newNoti) {
  CurrencyType = currencyType;
  CharacterType = ::CharacterType::None;
  img_Icon->Owner().SetActive(false);
  img_Currency->Owner().SetActive(true);
  go_ChangeStone->SetActive(false);
  Clear();
  Init({.ActiveNoti = newNoti, .ActiveGauge = true}, {});
}

namespace {
Tier GetTierOfSoulStone(CurrencyType currency) {
  return currency == CurrencyType::HeroPiece_Legend ? Tier::Legend : Function::GetHeroPiceTier(currency);
}
}  // namespace

void UIItem_Slot_Hero_Currency::SetEffect(bool active) {
  if (CurrencyType == ::CurrencyType::None) return UIItem_Slot_Hero::SetEffect(active);
  const bool isLegend = CurrencyType == ::CurrencyType::HeroPiece_Legend;
  UIItem_Slot::SetEffect(active, isLegend ? Tier::Legend : Tier::Normal);
}

void UIItem_Slot_Hero_Currency::Refresh() {
  if (CurrencyType == ::CurrencyType::None) return UIItem_Slot_Hero::Refresh();
  go_Available->SetActive(true);
  img_Currency->SetPicture(SpriteManager::GetSprite(CurrencyType));
  SetTier(GetTierOfSoulStone(CurrencyType));
  go_Effects->tint = SpriteManager::GetTierColor(GetTierOfSoulStone(CurrencyType));
  go_Effects->Owner().SetActive(true);
  SetRating(false);
  SetLevel(0);
  SetLevel(false);
  SetLevelUp(false);
  SetAwake(false);
  SetEquip(false);
  SetGauge(false);
  SetUpgradeNoti(false);
  SetNewNoti(true);
}

void UIItem_Slot_Hero_Currency::OnClick_Slot() {
  if (CurrencyType == ::CurrencyType::None) return UIItem_Slot_Hero::OnClick_Slot();
  ShowCurrencyBubble(Owner(), img_Currency->Owner(), CurrencyType);
}

void UIItem_Slot_Hero_Currency::SetChange(bool change, float time) {
  willBecomeSoulStone_ = change;
  timeUntilSoulStone_ = time;
}

void UIItem_Slot_Hero_Currency::Frame(float seconds) {
  if (!willBecomeSoulStone_) return;
  timeUntilSoulStone_ -= seconds;
  if (timeUntilSoulStone_ >= 0) return;
  willBecomeSoulStone_ = false;
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(CharacterType);
  if (!row) return;
  Initialize(Function::GetHeroPice(row->Tier), false);
  go_ChangeStone->SetActive(true);
  SetEffect(false);
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}

// ---- relics ----

namespace {
std::string GetRelicPicture(const TableRelicItemData& row) { return fmt::format("Relic_{}", row.RealID); }
}  // namespace

// The table and the relic count the experience from level 1 on. The text shows only the experience since the present
// level.
RelicProgress::RelicProgress(const UserRelicInfo& relic) {
  const Table_Relic& table = *Table_Relic::Instance();
  const TableRelicUpgradeData* nextLevel = table.GetRelicUpgradeData(relic.Tier, relic.Lv);
  if (!nextLevel || table.IsRelicMaxLevel(relic.Tier, relic.Lv)) {
    text = Translate("Label_Max");
    return;
  }
  const TableRelicUpgradeData* previousLevel = table.GetRelicUpgradeData(relic.Tier, relic.Lv - 1);
  const float expOfLevel = previousLevel ? previousLevel->Exp : 0;
  text = FormatText("{0}/{1}", relic.Exp - expOfLevel, nextLevel->Exp - expOfLevel);
  ratio = table.GetRelicExpFillAmount(relic.Tier, relic.Lv, relic.Exp);
}

void UIItem_Slot_Relic::Initialize(int relicId, bool isTableData, const SlotParts& parts, Callback onclick) {
  RelicID = relicId;
  IsTableData = isTableData;
  SetEffect(false);
  Init(parts, std::move(onclick));
}

void UIItem_Slot_Relic::SetEffect(bool active) {
  const UserRelicInfo* owned = IsTableData ? nullptr : UserDataManager::UserRelicData.GetUserRelicInfo(RelicID);
  const bool exists = RelicID > 0 && (IsTableData || owned);
  UIItem_Slot::SetEffect(active && exists, owned    ? owned->Tier
                                           : exists ? Table_Relic::ConvertTier(RelicID)
                                                    : ::Tier::Normal);
}

void UIItem_Slot_Relic::Refresh() {
  UIItem_Slot::Refresh();
  if (RelicID < 1) return;
  if (!IsTableData) return ShowOwnedRelic();
  const Table_Relic& table = *Table_Relic::Instance();
  const TableRelicItemData* row = table.GetRelicData(RelicID);
  if (!row) return;
  go_Available->SetActive(true);
  SetTier(Tier = Table_Relic::ConvertTier(RelicID));
  img_Icon->SetPicture(SpriteManager::GetRelicSprite(GetRelicPicture(*row)));
  SetLevel(1);
  const TableRelicUpgradeData* nextLevel = table.GetRelicUpgradeData(Tier, 1);
  SetGauge(fmt::format("0/{}", nextLevel ? nextLevel->Exp : 0), 0);
  SetLevel(true);
  SetGauge(true);
  SetNewNoti(true);
  SetEquip(false);
  SetLevelUp(false);
  SetRating(false);
  SetUpgradeNoti(false);
}

void UIItem_Slot_Relic::ShowOwnedRelic() {
  const Table_Relic& table = *Table_Relic::Instance();
  const UserRelicData& relics = UserDataManager::UserRelicData;
  const UserRelicInfo* relic = relics.GetUserRelicInfo(RelicID);
  const TableRelicItemData* row = relic ? table.GetRelicData(relic->ID()) : nullptr;
  if (!row) return;
  go_Available->SetActive(true);
  SetTier(Tier = relic->Tier);
  img_Icon->SetPicture(SpriteManager::GetRelicSprite(GetRelicPicture(*row)));
  txt_Rating->SetText(Function::FormatNumber(row->GetRating(relic->Lv)));
  SetLevel(relic->Lv);
  SetLevel(true);
  SetGauge(true);
  SetRating(txt_Rating->text != "0");  // relics for the restaurant have no rating, but "0" would look worthless
  SetUpgradeNoti(false);

  const RelicProgress progress(*relic);
  SetGauge(progress.text, progress.ratio);
  SetLevelUp(progress.ratio >= 1 && !table.IsRelicMaxLevel(relic->Tier, relic->Lv));
  SetEquip(relics.IsEquip(RelicID));
  SetNewNoti(relics.IsNewRelic(RelicID));
}
