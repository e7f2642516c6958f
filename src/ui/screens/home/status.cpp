/*
 * Keeps the status bar up to date: the currency counters, the player's profile and the energy
 * timer. OnEnter fills in the current values and then lets signals drive the changes, while the
 * navigator calls SetStatus whenever a page is opened. The bar also tells the rest of the game,
 * through two GameCallbacks set at program start, where a gained currency flies to and which
 * effect it plays there. For currencies without a counter it asks the main page, and it falls back
 * to the profile picture.
 */
#include "ui/screens/home/status.h"

#include "engine/view/particles.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/game_config_manager.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/currency_target.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/kit/cards/profile_picture.h"
#include "ui/screens/home/main_page.h"
#include "ui/screens/home/menu.h"
#include "ui/screens/profile/profile.h"
#include "ui/screens/shop/shop.h"

COMPONENT(UIOutGame_Status)

static const bool areCallbacksSet = (
    GameCallbacks::Get().GetCurrencyTarget = [](CurrencyType type) -> Object* {
      // The callback exists before any menu does, so it returns null until there is a status bar.
      const UIOutGame_Status* status = UIOutGame_Status::Instance();
      return status ? status->GetCurrencyTarget(type) : nullptr;
    },
    GameCallbacks::Get().ActiveParticle =
        [](CurrencyType type) {
          if (UIOutGame_Status* status = UIOutGame_Status::Instance()) status->ActiveParticle(type);
        },
    true);

void UIOutGame_Status::Initialize() {
  UIController::Initialize();
  goldCount->Initialize(CurrencyType::Gold, "{0}");
  gemCount->Initialize(CurrencyType::Gem, "{0}");
  crystalCount->Initialize(CurrencyType::Crystal, "{0}");
  RefreshEnergyMax();
}

void UIOutGame_Status::OnEnter() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  const std::pair<CurrencyType, UITextLerp&> counters[] = {{CurrencyType::Energy, *energyCount},
                                                           {CurrencyType::Gold, *goldCount},
                                                           {CurrencyType::Gem, *gemCount},
                                                           {CurrencyType::Crystal, *crystalCount}};
  for (const auto& [type, counter] : counters) {
    // The first value is set without animation, or the counters would run up from an old amount
    // each time the player enters.
    counter.SetValue(resources.GetCurrency(type), withoutAnimation);
    // The captured counter refers to the widget itself, not to the local array, so it remains
    // valid after this method returns.
    activeSubscriptions_.push_back(UserResourceManager::OnRefreshResource(type).Listen(
        [type, &counter] { counter.SetValue(UserDataManager::UserResourceData.GetCurrency(type), withAnimation); }));
  }
  // The maximum is part of the text format of the energy counter, so a new maximum needs a new
  // format and not just a new value.
  activeSubscriptions_.push_back(
      UserResourceManager::OnRefreshResource(CurrencyType::EnergyMax).Listen([this] { RefreshEnergyMax(); }));

  for (const PlayerTopic topic :
       {PlayerTopic::Name, PlayerTopic::ProfileImage, PlayerTopic::ProfileBadges, PlayerTopic::Level})
    activeSubscriptions_.push_back(PlayerDataChanged(topic).Listen([this] { RefreshProfile(); }));
  activeSubscriptions_.push_back(PlayerDataChanged(PlayerTopic::Exp).Listen([this] { RefreshExp(); }));
  RefreshProfile();

  Scheduler& refillTimer = UserScheduleManager::Get(SchedulerType::EnergyRefill);
  activeSubscriptions_.push_back(
      refillTimer.TimerActivator.Listen([this](bool active) { SetEnergyRefillTimer(active); }));
  activeSubscriptions_.push_back(
      refillTimer.TimerInt.Listen([this](int seconds) { SetEnergyRefillTimerText(seconds); }));
  // The time left is the last refill plus the interval minus now. With a last refill at 1000, an
  // interval of 600 and a current time of 1250, 350 seconds are left, which is 5 minutes and 50
  // seconds. It is set here so that the text is right before the timer's next signal.
  SetEnergyRefillTimerText(UserDataManager::EnergyRefillTime() + GameConfigManager::Instance()->EnergyRefillTime -
                           TimeManager::GetCurrentTime(inUtc));
  // The timer is shown only below the maximum, because full energy doesn't refill.
  SetEnergyRefillTimer(resources.GetCurrency(CurrencyType::Energy) < resources.GetCurrency(CurrencyType::EnergyMax));
}

// In the shop, the crystal counter takes the place of the profile. The navigator must store the
// new page type before it calls this.
void UIOutGame_Status::SetStatus() {
  const bool isShop = UIOutGame_NavigatorController::Instance()->CurrentMenuType() == MenuType::Shop;
  go_ProfileInfo->SetActive(!isShop);
  go_CrystalObject->SetActive(isShop);
  if (isShop)
    crystalCount->SetValue(UserDataManager::UserResourceData.GetCurrency(CurrencyType::Crystal), withoutAnimation);
}

void UIOutGame_Status::RefreshProfile() {
  SpriteManager::GetProfileSprite(UserDataManager::ProfileImageID(), *img_Profile);
  img_ProfileBG->tint = SpriteManager::GetProfileSpriteBGColor(UserDataManager::ProfileImageID());
  SpriteManager::GetProfileFrame(UserDataManager::ProfileFrameID(), *img_ProfileFrame);
  txt_Name->SetText(UserDataManager::Name());
  SpriteManager::GetNameEffect(UserDataManager::ProfileNameID(), *txt_Name);
  txt_Level->SetText("Lv " + std::to_string(UserDataManager::Level()));
  const UserProfileData& profile = UserDataManager::UserProfileData;
  const bool hasNewCosmetic = !profile.NewProfileFrameList.empty() || !profile.NewProfileNameList.empty() ||
                              !profile.NewProfileAvatarList.empty();
  const bool wasFreeNameChangeUsed = UserDataManager::FreeChangeName();
  // The badge is shown while the free name change is unused or while a frame, name style or avatar
  // is new. FreeChangeName returns true once the change has been used, hence the negation.
  go_Noti->SetActive(!wasFreeNameChangeUsed || hasNewCosmetic);
  RefreshExp();
}

void UIOutGame_Status::RefreshExp() {
  const ExpProgress playerExp = ExpProgress::GetPlayerExpProgress();
  img_LevelGauge->fillRatio = playerExp.ratio;
  txt_Exp->SetText(playerExp.text);
}

void UIOutGame_Status::RefreshEnergyMax() {
  // The maximum is written into the format and only {0} is replaced later. With a maximum of 30,
  // the format is "{0}/30", and 12 energy reads "12/30".
  energyCount->Initialize(CurrencyType::Energy,
                          "{0}/" + UserDataManager::UserResourceData.GetCurrency(CurrencyType::EnergyMax).ToString());
}

void UIOutGame_Status::SetEnergyRefillTimerText(int seconds) {
  txt_EnergyRefillTimer->SetText(FormatTimeLeft(seconds, "mm:ss"));
}

Object* UIOutGame_Status::GetCurrencyTarget(CurrencyType type) const {
  // A target that is shown right now, for example in a popup, goes before the counters of the bar.
  if (Object* target = CurrencyFlyTarget::FindShownTarget(type)) return target;
  switch (type) {
    case CurrencyType::Gold: return &goldCount->Owner();
    case CurrencyType::Gem: return &gemCount->Owner();
    case CurrencyType::Energy: return &energyCount->Owner();
    // The crystal counter is visible only in the shop. On other pages the crystals fly to the
    // profile picture instead.
    case CurrencyType::Crystal: return go_CrystalObject->IsActive() ? &crystalCount->Owner() : &*go_ProfileImage;
    default: break;
  }
  const UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance();
  // The main page is asked only while it is shown, or the currency would fly to a hidden button.
  Object* pageTarget = page && page->Owner().IsShown() ? page->GetCurrencyTarget(type) : nullptr;
  return pageTarget ? pageTarget : &*go_ProfileImage;
}

void UIOutGame_Status::ActiveParticle(CurrencyType type) {
  UIOutGame_MenuPage_Main* page = UIOutGame_MenuPage_Main::Instance();
  // The main page has the first say. If it played its own effect, a second one at the target would
  // be too much.
  if (page && page->ActiveParticle(type)) return;
  // Without this line, GetCurrencyTarget could fall back to the profile picture, and the points
  // would play an effect there.
  if (type == CurrencyType::DailyQuestPoint) return;
  // The target needs no null check, because GetCurrencyTarget ends with the profile picture. A
  // target without an "fx" child plays nothing.
  if (Particles* particles = GetCurrencyTarget(type)->Find<Particles>("fx")) particles->Play();
}

void UIOutGame_Status::OnClick_Profile() {
  // A second tap while the popup is open does nothing, so the popup can't be opened twice.
  if (!IsPopupOpen("UIPopup_Profile_Mine")) UIPopup_Profile_Mine::Open();
}

// Opens the section of the shop in which the player can buy the tapped currency.
void UIOutGame_Status::OnClick_Currency(int currency) {
  const bool isShopUnlocked = UserDataManager::IsClearTutorial(TutorialType::Tutorial_RecruitHero);
  const bool isTutorialRunning = Session::Current().CurrentTutorial != TutorialType::None;
  // The tutorial that unlocks the shop must be cleared, not just started, and no other may be
  // running, since a jump to the shop would lead the player away from its steps.
  if (!isShopUnlocked || isTutorialRunning) return;
  UIOutGame_MenuPage_Shop* shop = UIOutGame_MenuPage_Shop::Instance();
  // Without a shop page the currency becomes None and ends in the default case, so the other cases
  // can use the pointer without a check.
  switch (shop ? CurrencyType(currency) : CurrencyType::None) {
    case CurrencyType::Gold: return shop->OnFocus(ShopContent::Gold);
    case CurrencyType::Gem: return shop->OnFocus(ShopContent::Gem);
    case CurrencyType::Energy: return shop->OnFocus(ShopContent::Energy);
    case CurrencyType::Crystal: return shop->OnFocus(ShopContent::Crystal);
    default: return;
  }
}
