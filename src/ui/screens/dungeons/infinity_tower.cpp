/*
 * Runs the tower popup, from showing the next floor to starting the battle. RefreshFloor works out
 * nextFloor_, and the deck, the hero details and the entry buttons depend on it, so it has to run
 * before RefreshDeck. A tap on an entry button leads to StartDungeon, which checks the entry,
 * stores it and plays the animation. An event in that animation calls EnterDungeon, which starts
 * the stored battle. While isEntryAnimationPlaying_ is set, the popup ignores Close and its other
 * buttons.
 */
#include "ui/screens/dungeons/infinity_tower.h"

#include <algorithm>

#include "engine/view/widgets/figure_image.h"
#include "engine/world/template.h"
#include "foundation/runtime/session.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/ability_text.h"
#include "tables/character.h"
#include "tables/dungeon.h"
#include "tables/language.h"
#include "tables/skill.h"
#include "ui/frame/dialogs.h"
#include "ui/frame/error_shake.h"
#include "ui/screens/dungeons/dungeon_page.h"
#include "ui/screens/dungeons/leaderboards.h"
#include "ui/screens/goals/reward_track.h"
#include "ui/screens/heroes/hero_info.h"

POPUP(UIPopup_InfinityTower)
POPUP(UIPopup_InfinityTowerGuide)
COMPONENT(UIPopup_InfinityTower_CautionItem)

namespace {
constexpr StageType towerDungeon = StageType::Dungeon_InfinityTower;
}  // namespace

void UIPopup_InfinityTower_CautionItem::Setting(const std::string& icon, const std::string& desc) {
  m_img_Icon->SetPicture(icon);
  m_txt_Desc->SetText(desc);
}

void UIPopup_InfinityTower::Initialize() {
  m_collectionDeck->Initialize();
  // The battle starts only through this event, so the clip must contain an event with exactly this
  // name. Without it, the animation flag would stay set and the popup would refuse to close.
  Listen(m_ani_EnterDungeon->event, [this](const ClipEvent& event) {
    if (event.name == "EnterDungeon") EnterDungeon();
  });
  Listen(PlayerDataChanged(PlayerTopic::Deck), [this] { RefreshDeck(); });
  Listen(PlayerDataChanged(PlayerTopic::Tower), [this] {
    RefreshRank();
    // During the animation only the rank is updated. The floor and nextFloor_ keep their values,
    // so they still match the battle that is about to start.
    if (isEntryAnimationPlaying_) return;
    RefreshFloor();
    RefreshDeck();
  });
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), [this] { RefreshPassNoti(); });
}

void UIPopup_InfinityTower::OnEnter() {
  TicketPrice->Show(CurrencyType::DungeonTicket_InfinityTower, 1);
  // This entry only supplies the currency and the price for the label. It has no floor and is
  // never started.
  const BattleEntry entryPaidWithEnergy{{.stageType = towerDungeon}};
  EnergyPrice->Show(entryPaidWithEnergy.currency, entryPaidWithEnergy.GetPrice());
  RefreshFloor();
  RefreshPassNoti();
  RefreshDeck();
  RefreshRank();
  UserDataManager::UserInfinityData.ReceiveNormalReward();
}

void UIPopup_InfinityTower::Close() {
  if (!isEntryAnimationPlaying_) UIPopup::Close();
}

// ---- contents ----

void UIPopup_InfinityTower::RefreshFloor() {
  const int floor = UserDataManager::GetDungeonLv(towerDungeon),
            highestFloor = Table_Dungeon::Instance()->GetDungeonMaxLevel(towerDungeon);
  // The stored level is the next floor to clear, so it is one above the highest floor when the
  // tower is finished. With 100 floors, level 100 gives nextFloor_ 100, and level 101 gives 0. The
  // label then still shows 100, because the smaller number is used.
  nextFloor_ = floor > highestFloor ? 0 : floor;
  m_go_Normal->SetActive(nextFloor_ > 0);
  m_go_AllClear->SetActive(nextFloor_ == 0);
  m_txt_Floor->SetText(FormatText(Translate("Desc_Floor"), std::min(floor, highestFloor)));
  // The old cells are removed first, or the cautions of earlier floors would stay in the list.
  m_tr_CautionParent->DestroyChildren();
  // The row is null if the tower is finished or the table has no such floor. No cells are added
  // then, and the caution box is hidden below.
  const TableDungeonData_Tower* row = nextFloor_ > 0 ? Table_Dungeon::Instance()->GetTowerData(nextFloor_) : nullptr;
  const auto addCaution = [this](const std::string& icon, const std::string& desc) {
    CreateObject("layouts/cells/tower-caution", *m_tr_CautionParent)
        .Get<UIPopup_InfinityTower_CautionItem>()
        ->Setting(icon, desc);
  };
  if (row) {
    for (const auto& [type, value] : row->GetResistTypeDictionary())
      addCaution(SpriteManager::GetTypeSprite(type),
                 FormatText(Translate("Desc_InfinityTower_Resist"), Function::GetTypeLanguage(type),
                            Function::FormatNumber(value)));
    for (const DebuffType debuff : row->GetImmuneTypeList())
      addCaution(SpriteManager::GetDebuffSprite(debuff),
                 FormatText(Translate("Desc_InfinityTower_Immune"), Function::GetDebuffTypeLanguage(debuff)));
  }
  m_go_Caution->SetActive(!m_tr_CautionParent->Children().empty());
}

// Shows the heroes of the deck. If all floors are cleared, shows the heroes that have cleared the last floor.
void UIPopup_InfinityTower::RefreshDeck() {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  const std::vector<CharacterType>& lastFloorHeroes = UserDataManager::UserInfinityData.ClearCharacterList;
  const bool areAllFloorsCleared = nextFloor_ == 0;
  constexpr int deckSlotCount = 5;
  // Slots count from 1 and the hero list from 0, so slot 1 shows element 0. If only 3 heroes
  // cleared the last floor, slots 4 and 5 keep None.
  for (int slotNo = 1; slotNo <= deckSlotCount; ++slotNo) {
    CharacterType hero = CharacterType::None;
    if (!areAllFloorsCleared)
      hero = heroes.GetDeck(heroes.CurrentDeckNo, slotNo);
    else if (size_t(slotNo) <= lastFloorHeroes.size())
      hero = lastFloorHeroes[size_t(slotNo) - 1];
    // The layout must contain Climber1 to Climber5, because the result is used without a check.
    Object& heroObject = *Owner().Find("Climber" + std::to_string(slotNo));
    // The slot is visible if the table has a row for the hero, so an empty slot is hidden as long
    // as None has no row.
    heroObject.SetActive(Table_Character::Instance()->GetCharacterData(hero));
    heroObject.Find<FigureImage>("m_img_Deck")->SetArt(SpriteManager::GetCharacterSprite(hero, maxStep));
  }
}

void UIPopup_InfinityTower::RefreshRank() {
  const int rank = UserDataManager::UserInfinityData.Rank;
  m_txt_Rank->SetText(GetRankText(rank));
  m_img_Trophy->SetPicture(SpriteManager::GetRankTrophyIcon(rank));
}

// The pass button has a badge if there are rewards to claim, or if the player hasn't bought the pass.
void UIPopup_InfinityTower::RefreshPassNoti() {
  const bool hasPass = UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::InfinityTowerPass01);
  const bool hasClaimableReward = UserDataManager::UserInfinityData.IsExistReceivedPassReward();
  m_go_PassNoti->SetActive(!hasPass || hasClaimableReward);
}

// ---- starting a battle ----

void UIPopup_InfinityTower::OnClick_Ticket() {
  // Without a ticket the tap does nothing, and no shop opens, because StartDungeon isn't reached.
  // In the battle setup, the chapter number is the number of the dungeon type and the stage number
  // is the floor.
  if (UserDataManager::UserResourceData.GetCurrency(CurrencyType::DungeonTicket_InfinityTower) > 0)
    StartDungeon({.setup = {.stageType = towerDungeon, .chapterNo = int(towerDungeon), .stageNo = nextFloor_},
                  .currency = CurrencyType::DungeonTicket_InfinityTower});
}

void UIPopup_InfinityTower::OnClick_Currency() {
  // No currency is given, so the entry uses the default currency of BattleEntry. It is the same
  // default whose price OnEnter shows.
  StartDungeon({{.stageType = towerDungeon, .chapterNo = int(towerDungeon), .stageNo = nextFloor_}});
}

void UIPopup_InfinityTower::StartDungeon(const BattleEntry& entry) {
  const bool areAllFloorsCleared = nextFloor_ < 1;
  // These cases end without a message. A finished tower must stop here, because its floor number 0
  // isn't a floor that can be started.
  if (isEntryAnimationPlaying_ || areAllFloorsCleared || Session::Current().IsLoading) return;
  // This check comes before the payment check, so a player at a locked floor sees the condition
  // and not a shop.
  if (!entry.IsOpen()) {  // the floor opens after a certain stage
    PlayErrorShake(m_txt_Floor->Owner());
    constexpr float toastHeightRatio = 0.83f;
    return (void)UIPopup_GeneralNotify::Open(GetDungeonLockText(towerDungeon, nextFloor_), toastHeightRatio);
  }
  if (!entry.CanPayEntryFee()) {
    // If the player can't afford the entry fee, PayEntryFee takes nothing and opens a shop.
    const auto openShopForMissingCurrency = [&] { entry.PayEntryFee(); };
    return openShopForMissingCurrency();
  }
  // The flag is set before the clip plays, so a second tap can't start another entry.
  isEntryAnimationPlaying_ = true;
  // The entry is copied, because the caller's object no longer exists when the animation event
  // arrives.
  pendingBattle_ = entry;
  m_ani_EnterDungeon->Play();
}

void UIPopup_InfinityTower::EnterDungeon() {
  EnterBattle(pendingBattle_);
  // EnterBattle's success is read from the loading state. If the battle is loading, the flag stays
  // set, so the buttons remain blocked until the popup is gone.
  const bool isBattleLoading = Session::Current().IsLoading;
  if (isBattleLoading) return;
  // If the battle hasn't started, for example because the player can't pay, the animation goes back to its start.
  isEntryAnimationPlaying_ = false;
  m_ani_EnterDungeon->JumpTo(0);
  m_ani_EnterDungeon->Stop();
}

// ---- other buttons ----

void UIPopup_InfinityTower::OnClick_Info() {
  if (!isEntryAnimationPlaying_) UIPopup_InfinityTowerGuide::Open();
}
void UIPopup_InfinityTower::OnClick_Pass() {
  if (!isEntryAnimationPlaying_) UIPopup_InfinityTowerPass::Open();
}
void UIPopup_InfinityTower::OnClick_Rank() {
  if (!isEntryAnimationPlaying_) UIPopup_InfinityTowerWorldRank::Open();
}
void UIPopup_InfinityTower::OnClick_Character(int slotNo) {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  // The slot number counts from 1, as in RefreshDeck, because both pass it to GetDeck.
  const CharacterType hero = heroes.GetDeck(heroes.CurrentDeckNo, slotNo);
  const bool areAllFloorsCleared = nextFloor_ == 0;  // the slots then show other heroes, without details
  constexpr bool hasButtonsToOtherHeroes = true;
  if (!isEntryAnimationPlaying_ && !areAllFloorsCleared && hero != CharacterType::None)
    UIPopup_HeroInfo::Open(hero, hasButtonsToOtherHeroes);
}
