/*
 * Decides when a button of the main page is shown, when it has a badge and what a click does. The
 * behaviors table holds these rules, and GetBehavior finds the row by the button's kind. The base
 * OnEnter subscribes to the signals of that row, which run the virtual Refresh to update
 * visibility and badge. Subclasses that override Refresh call the base version first and then add
 * their own texts, bubbles or timers. The speed-up button differs: it follows a timer, and a click
 * starts an advert or the speed-up itself instead of opening a popup.
 */
#include "ui/screens/home/main_buttons.h"

#include <algorithm>

#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "net/norvane_service_info.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/quest_data.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/rules/battle_entry.h"
#include "playerdata/rules/claims.h"
#include "playerdata/rules/reward_track.h"
#include "playerdata/rules/speed_up.h"
#include "playerdata/saving/game_callbacks.h"
#include "playerdata/saving/player_signals.h"
#include "shop/crystal_jar.h"
#include "tables/dungeon.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/screens/goals/chapter_achievement.h"
#include "ui/screens/shop/shop.h"

COMPONENT(UIOutGame_MainButton)
COMPONENT(UIOutGame_MenuPage_Main_Button_GameStart)
COMPONENT(UIOutGame_MenuPage_Main_Button_InfinityTower)
COMPONENT(UIOutGame_MenuPage_Main_Button_LevelUpPass)
COMPONENT(UIOutGame_MenuPage_Main_Button_Rift)
COMPONENT(UIOutGame_MenuPage_Main_Button_SpeedUp)
COMPONENT(UIOutGame_MenuPage_Main_Button_CrystalJar)

using Kind = MainPageButtonKind;
// The two functions are called without a null check, so each row needs both. Without
// getRefreshSignals, the base OnEnter subscribes to the language change alone.
struct MainButtonBehavior {
  Kind kind;
  bool (*isButtonShown)();
  bool (*hasBadge)();
  std::string_view popupName;                               // the popup that a click opens
  std::vector<Signal<>*> (*getRefreshSignals)() = nullptr;  // signals after which the badge is updated
};

namespace {
bool ReturnTrue() { return true; }
bool ReturnFalse() { return false; }
// Whether `tutorial` is running or done.
template <TutorialType tutorial>
bool IsTutorialStarted() {
  // A running tutorial counts too, so the button is already there while its tutorial is in
  // progress.
  return UserDataManager::IsClearTutorial(tutorial) || Session::Current().CurrentTutorial == tutorial;
}
bool IsWelcomeDone() { return UserDataManager::IsClearTutorial(TutorialType::Tutorial_Restaurant_Welcome); }
constexpr auto IsAttendanceStarted = &IsTutorialStarted<TutorialType::Tutorial_Attendance>;

// Gives one signal per quest type, in the order of the types. With ChapterProgress and Chapter it
// returns two pointers. It takes no arguments, so an instance fits getRefreshSignals directly.
template <QuestType... types>
std::vector<Signal<>*> QuestSignals() {
  return {&QuestManager::OnQuestRefresh(types)...};
}

bool HasChapterBadge() {
  // A newly opened chapter is enough. Otherwise the rewards of all chapters count, not only those
  // of the selected one.
  if (UserDataManager::IsNewOpenChapter()) return true;
  for (int chapter = 1; chapter <= Table_InGameStage::Instance()->MaxChapter; ++chapter)
    if (Claims::HasClaimableChapterReward(chapter)) return true;
  return false;
}

bool HasAttendanceRewardsLeft() {
  const UserAttendanceData& attendance = UserDataManager::UserAttendanceData;
  const bool hasMoreDays = attendance.AttendanceDay < Table_Quest::Instance()->MaxAttendanceDay;
  // On the last day the button stays until the reward is taken. Example with a maximum of 7, once
  // the tutorial has started: day 6 shows the button in any case, day 7 only while a reward is
  // available.
  return IsAttendanceStarted() && (hasMoreDays || attendance.IsRewardAvailable());
}

// Whether the player can claim a chest of any stage in the selected chapter.
bool HasClaimableStageChest() {
  const int chapter = UserDataManager::SelectedChapterNo();
  // The search ends at the first chest found. With 10 stages and two chest kinds, at most 20
  // checks are made.
  for (int stage = 1; stage <= Function::GetStageCount(); ++stage)
    for (const UserEventType chestKind : {UserEventType::RemainHP50, UserEventType::RemainHP100})
      if (Claims::CanClaimAchievement(QuestType::Stage, Function::GetStageLevel(chapter, stage), chestKind))
        return true;
  return false;
}

// Each row gives the kind, when the button is shown, when it has a badge, the popup and the
// signals. Rows are found by kind, so their order doesn't matter. The crystal jar has ReturnFalse
// here because its own Refresh sets the badge.
const MainButtonBehavior behaviors[] = {
    {Kind::Attendance, HasAttendanceRewardsLeft, [] { return UserDataManager::UserAttendanceData.IsRewardAvailable(); },
     "UIPopup_Attendance", [] { return std::vector{&PlayerDataChanged(PlayerTopic::Attendance)}; }},
    {Kind::Chapter, IsTutorialStarted<TutorialType::Tutorial_ChapterOpen>, HasChapterBadge, "UIPopup_ChapterSelect",
     QuestSignals<QuestType::ChapterProgress, QuestType::Chapter>},
    {Kind::ChapterAchievement, IsAttendanceStarted,
     [] { return Claims::HasClaimableChapterReward(UserDataManager::SelectedChapterNo()); },
     "UIPopup_ChapterAchievement", QuestSignals<QuestType::ChapterProgress, QuestType::Chapter>},
    {Kind::CrystalJar,
     [] { return UserDataManager::UserShopData.ActiveCrystalJarState != UserShopData::jarIsOnCooldown; }, ReturnFalse,
     "UIPopup_CrystalStarJar",
     [] {
       return std::vector{&UserResourceManager::OnRefreshResource(CurrencyType::CrystalJar),
                          &PlayerDataChanged(PlayerTopic::CrystalJar)};
     }},
    {Kind::Exchange, ReturnTrue, CanAffordAnyExchange, "UIPopup_ExchangeShop",
     // The signal for CurrencyType::None is emitted whenever the amount of any currency changes.
     [] { return std::vector{&UserResourceManager::OnRefreshResource(CurrencyType::None)}; }},
    {Kind::GameStart, IsWelcomeDone, HasClaimableStageChest, "UIPopup_StageSelect", QuestSignals<QuestType::Stage>},
    {Kind::InfinityTower, [] { return Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_InfinityTower, 1); },
     [] { return UserDataManager::UserInfinityData.IsExistReceivedPassReward() || CanEnterTower(); },
     "UIPopup_InfinityTower",
     [] {
       return std::vector{&UserResourceManager::OnRefreshResource(CurrencyType::DungeonTicket_InfinityTower),
                          &UserResourceManager::OnRefreshResource(CurrencyType::Energy),
                          &PlayerDataChanged(PlayerTopic::Tower)};
     }},
    {Kind::Inventory, ReturnTrue, ReturnFalse, "UIPopup_Inventory"},
    {Kind::LevelUpPass, [] { return UserDataManager::Level() >= GameConfigManager::Instance()->LevelUpPass_OpenLevel; },
     [] { return !RewardTrack::OfLevelPass().HasPass() || RewardTrack::OfLevelPass().CanClaimAny(); },
     "UIPopup_LevelUpPass", [] { return std::vector{&PlayerDataChanged(PlayerTopic::Level)}; }},
    {Kind::Mail, IsAttendanceStarted,
     [] {
       // The mail service is asked only if no local reward is waiting.
       return !UserDataManager::UserMailData.LocalRewardInfoList.empty() ||
              NorvaneServiceInfo::IsExistReceiveRewardMail();
     },
     "UIPopup_Mailbox", [] { return std::vector{&PlayerDataChanged(PlayerTopic::Mail)}; }},
    {Kind::Quest, IsAttendanceStarted,
     [] {
       return UserDataManager::UserDailyQuestData.IsExistPendingReward() ||
              QuestManager::IsExistDailyQuestPendingReward() ||
              QuestManager::IsExistAchievementPendingReward(QuestType::Common, 0);
     },
     "UIPopup_QuestList",
     [] {
       return std::vector{&QuestManager::OnQuestRefresh(QuestType::Common),
                          &QuestManager::OnQuestRefresh(QuestType::DailyQuest),
                          &UserResourceManager::OnRefreshResource(CurrencyType::DailyQuestPoint)};
     }},
    {Kind::RestaurantMenu, IsWelcomeDone, [] { return UserDataManager::UserRestaurantData.IsNewFood(); },
     "UIPopup_FoodList", [] { return std::vector{&PlayerDataChanged(PlayerTopic::Food)}; }},
    {Kind::Rift,
     [] {
       // The button stays hidden until the state of the week is known. The row has no signals,
       // because the rift button listens to RankDataManager in Initialize.
       return RankDataManager::Instance()->currentState.weekState != RiftWeekState::Unknown &&
              Table_Dungeon::Instance()->IsOpenDungen(StageType::Dungeon_Rift, 1);
     },
     ReturnFalse, "UIPopup_SpicyRift"},
    {Kind::Setting, ReturnTrue, ReturnFalse, "UIPopup_Setting"},
    {Kind::SpeedUp, IsTutorialStarted<TutorialType::Tutorial_SpeedUp_OutGame>, ReturnFalse, ""},
};
// Compares counts only: 15 rows and None make 16 values. A new kind without a row stops the build,
// but a kind listed twice in place of another doesn't.
static_assert(std::size(behaviors) + 1 == enumValues<Kind>.size(), "each button needs a behavior");  // except None
}  // namespace

// A kind without a row, such as None, gets noBehavior and is hidden, so callers needn't check for
// a missing row.
const MainButtonBehavior& UIOutGame_MainButton::GetBehavior() const {
  static const MainButtonBehavior noBehavior{Kind::None, ReturnFalse, ReturnFalse, ""};
  for (const MainButtonBehavior& behavior : behaviors)
    if (behavior.kind == kind) return behavior;
  return noBehavior;
}

void UIOutGame_MainButton::OnEnter() {
  if (GetBehavior().getRefreshSignals)
    for (Signal<>* signal : GetBehavior().getRefreshSignals()) RefreshOnSignal(*signal);
  // Refresh translates the texts of some buttons, so they have to be built again in the new
  // language.
  RefreshOnSignal(Label::languageChanged);
  Refresh();
}

// Both conditions must hold: the page can hide a button, but it can't show one whose own rule says
// no.
void UIOutGame_MainButton::SetActive(bool active) { Owner().SetActive(active && GetBehavior().isButtonShown()); }

void UIOutGame_MainButton::Refresh() {
  // A signal may arrive while the buttons are hidden by the page. Asking the page again keeps the
  // button hidden.
  SetActive(!UIOutGame_MenuPage_Main::Instance()->HideUI());
  go_Noti->SetActive(GetBehavior().hasBadge());
}

void UIOutGame_MainButton::OnClick_Button() {
  if (!Session::Current().HasLoadedScene || IsPopupOpen(GetBehavior().popupName)) return;
  // This popup needs the chapter as an argument, so it can't be opened by name alone.
  if (kind == Kind::ChapterAchievement)
    return (void)UIPopup_ChapterAchievement::Open(UserDataManager::SelectedChapterNo());
  const bool opensBattlePopup = kind == Kind::GameStart || kind == Kind::InfinityTower || kind == Kind::Rift;
  if (!opensBattlePopup) return OpenPopup(GetBehavior().popupName);
  // The callback copies a view of the name. It stays valid if the callback runs later, because the
  // name is a literal in the table.
  UIOutGame_NavigatorController::Instance()->OpenPopupUnlessTutorialStarts(
      [popupName = GetBehavior().popupName] { OpenPopup(popupName); });
}

// ---- start ----

void UIOutGame_MenuPage_Main_Button_GameStart::Refresh() {
  UIOutGame_MainButton::Refresh();
  // With 10 stages, a selected stage of 0 is shown as 1, and 11 as 10.
  txt_Stage->SetText(FormatText(Translate("Label_Battle"), UserDataManager::SelectedChapterNo(),
                                std::clamp(UserDataManager::SelectedStageNo(), 1, Function::GetStageCount())));
}

// ---- tower ----

void UIOutGame_MenuPage_Main_Button_InfinityTower::Refresh() {
  UIOutGame_MainButton::Refresh();
  constexpr StageType tower = StageType::Dungeon_InfinityTower;
  const int nextFloor = UserDataManager::GetDungeonLv(tower), lastClearedFloor = nextFloor - 1;
  // If the next floor is closed, the title keeps the last cleared one: with floor 31 closed, it
  // says 30. Floor 0 is never seen, since the button is hidden while floor 1 is closed.
  const bool isNextFloorOpen = Table_Dungeon::Instance()->IsOpenDungen(tower, nextFloor);
  txt_Title->SetText(FormatText(Translate("Desc_Floor"), isNextFloorOpen ? nextFloor : lastClearedFloor));
}

// ---- level-up pass ----

void UIOutGame_MenuPage_Main_Button_LevelUpPass::Initialize() {
  // Ownership of the pass is read once here; after that, a tap clears the flag.
  isBubbleVisible_ = !UserDataManager::UserResourceData.IsObtainCurrency(CurrencyType::LevelUpPass01);
}

void UIOutGame_MenuPage_Main_Button_LevelUpPass::Refresh() {
  UIOutGame_MainButton::Refresh();
  go_Bubble->SetActive(isBubbleVisible_);
}

void UIOutGame_MenuPage_Main_Button_LevelUpPass::OnClick_Button() {
  UIOutGame_MainButton::OnClick_Button();
  // Must change before Refresh, which copies the flag to the bubble. It is cleared even if the
  // base class ignored the click.
  isBubbleVisible_ = false;
  Refresh();
}

// ---- rift ----

namespace {
// Tells whether a notification no longer fits the rift week. While the state is unknown, nothing
// is outdated, so the notification stays.
bool IsNotificationOutdated(RiftNotification notification, const RiftRankState& riftWeek) {
  const bool isWeekKnown = riftWeek.weekState != RiftWeekState::Unknown;
  if (!isWeekKnown) return false;
  const bool isWeekRunning = riftWeek.IsOpen();
  if (notification == RiftNotification::Finish) return isWeekRunning || riftWeek.weekState == RiftWeekState::Pause;
  const bool endsWithinADay = riftWeek.GetRemainTime() < TimeManager::Day;
  // Notifications other than Finish need a running week. TimeLeft also needs less than a day to be
  // left: with 30 hours it is outdated, with 5 hours it stays.
  return !isWeekRunning || (notification == RiftNotification::TimeLeft && !endsWithinADay);
}
}  // namespace

void UIOutGame_MenuPage_Main_Button_Rift::Initialize() {
  if (!RankDataManager::IsInstance()) return;
  RankDataManager& ranks = *RankDataManager::Instance();
  Listen(ranks.riftStateUpdateNotification, [this] { Refresh(); });
  Listen(ranks.riftNotification, [this](RiftNotification notification) { ShowNotification(notification); });
}

void UIOutGame_MenuPage_Main_Button_Rift::OnExit() {
  UIOutGame_MainButton::OnExit();
  // Refresh replaces this subscription by itself, so it is kept in its own field and has to be
  // ended here. Otherwise ticks would go on setting the text after the page was left.
  tickSubscription_.End();
}

void UIOutGame_MenuPage_Main_Button_Rift::Refresh() {
  UIOutGame_MainButton::Refresh();
  const RiftRankState& riftWeek = RankDataManager::Instance()->currentState;
  const bool isBetweenWeeks =
      riftWeek.weekState == RiftWeekState::Ranking || riftWeek.weekState == RiftWeekState::Pause;
  const bool canClaimResult = riftWeek.prevWeekNo >= 1;
  // A result from an earlier week sends the tap to the dungeon page even while a week is running.
  // Example: in state Ranking with prevWeekNo 0, the title is shown and the tap opens the dungeon
  // page; with prevWeekNo 3, the title is hidden and the tap does the same.
  opensDungeonPage_ = isBetweenWeeks || canClaimResult;
  // Between two rift weeks, the title says whether the player waits for the results or for the next week.
  txt_Title->Owner().SetActive(isBetweenWeeks && !canClaimResult);
  const RiftNotification waitReason =
      riftWeek.weekState == RiftWeekState::Pause ? RiftNotification::StartWait : RiftNotification::RankWait;
  txt_Title->SetText(Translate("Desc_Rift_Noti_" + Name(waitReason)));
  // Has to come before the notification is shown again, or an outdated one would return.
  if (IsNotificationOutdated(notification_, riftWeek)) HideNotification();
  // Updates the text of the notification, because the language may have changed.
  if (notification_ != RiftNotification::None) ShowNotification(notification_);
  SetTimeText(riftWeek.GetRemainTime());
  // Assigning replaces the subscription of the previous Refresh, so ticks aren't handled twice.
  // With less than 1 second left, no new one is made.
  if (riftWeek.GetRemainTime() >= 1)
    tickSubscription_ = UserScheduleManager::Get(SchedulerType::RiftRankReset).TimerInt.Listen([this](int seconds) {
      SetTimeText(seconds);
    });
}

void UIOutGame_MenuPage_Main_Button_Rift::HideNotification() {
  notification_ = RiftNotification::None;
  go_NotificationAlarm->SetActive(false);
}

void UIOutGame_MenuPage_Main_Button_Rift::ShowNotification(RiftNotification notification) {
  // Finish has two texts. Once prevWeekNo is 1 or more, the Counted text is used; before that, the
  // key is built from the notification's name.
  const bool isResultReady =
      notification == RiftNotification::Finish && RankDataManager::Instance()->currentState.prevWeekNo >= 1;
  notification_ = notification;
  // Happens for whatever value comes in, so callers must leave out None, as Refresh does.
  go_NotificationAlarm->SetActive(true);
  txt_NotificationAlarm->SetText(
      Translate(isResultReady ? "Desc_Rift_Noti_Counted" : "Desc_Rift_Noti_" + Name(notification)));
}

void UIOutGame_MenuPage_Main_Button_Rift::SetTimeText(int seconds) {
  txt_RemainTime->SetText(FormatTimeLeft(seconds, "Desc_Time_*_Left2"));
}

void UIOutGame_MenuPage_Main_Button_Rift::OnClick_Button() {
  HideNotification();
  // Relies on the flag from the last Refresh. The base click would open the rift popup instead.
  if (opensDungeonPage_) return UIOutGame::Instance()->SetMenu(MenuType::Dungeon);
  UIOutGame_MainButton::OnClick_Button();
}

// ---- speed-up ----

void UIOutGame_MenuPage_Main_Button_SpeedUp::OnEnter() {
  // The base version isn't called here. The page calls SetActive through SetHideUI afterwards, and
  // that decides whether the button is shown.
  const bool isSpeedUpRunning = UserDataManager::UserRestaurantData.IsRestaurantSpeedUp();
  RefreshRestaurantSpeedUp(isSpeedUpRunning);
  if (isSpeedUpRunning)
    RefreshRestaurantTime(UserDataManager::RestaurantSpeedUpEndTime() - TimeManager::GetCurrentTime(inUtc));
  Scheduler& timer = UserScheduleManager::Get(SchedulerType::RestaurantSpeedUp);
  activeSubscriptions_.push_back(
      timer.TimerActivator.Listen([this](bool active) { RefreshRestaurantSpeedUp(active); }));
  activeSubscriptions_.push_back(timer.TimerInt.Listen([this](int seconds) { RefreshRestaurantTime(seconds); }));
}

void UIOutGame_MenuPage_Main_Button_SpeedUp::SetActive(bool active) {
  UIOutGame_MainButton::SetActive(active);
  // The tutorial may have been finished since the last call, which turns the free speed-up into
  // one with an advert.
  RefreshRestaurantSpeedUp(UserDataManager::UserRestaurantData.IsRestaurantSpeedUp());
}

void UIOutGame_MenuPage_Main_Button_SpeedUp::RefreshRestaurantSpeedUp(bool isSpeedUpRunning) {
  go_RestaurantSpeedUpOn->SetActive(isSpeedUpRunning);
  go_RestaurantSpeedUpOff->SetActive(!isSpeedUpRunning);
  // The first speed-up is part of a tutorial and needs no advert.
  const bool needsAdvert = UserDataManager::IsClearTutorial(TutorialType::Tutorial_SpeedUp_OutGame);
  go_RestaurantSpeedUp_Ads->SetActive(needsAdvert);
  go_RestaurantSpeedUp_Free->SetActive(!needsAdvert);
  // The length is shown only with an advert: a configured 600 seconds appears as 10:00.
  txt_RestaurantSpeedUpLength->SetText(
      needsAdvert ? FormatTimeLeft(GameConfigManager::Instance()->RestaurantSpeedUpTime, "mm:ss") : "");
}

void UIOutGame_MenuPage_Main_Button_SpeedUp::RefreshRestaurantTime(int seconds) {
  txt_RestaurantSpeedUpTime->SetText(FormatTimeLeft(seconds, "mm:ss"));
}

void UIOutGame_MenuPage_Main_Button_SpeedUp::OnClick_Button() {
  // Matches the free display: before this tutorial starts the button is hidden, and after it an
  // advert is needed.
  if (Session::Current().CurrentTutorial == TutorialType::Tutorial_SpeedUp_OutGame) return SpeedUpRestaurant();
  AdsManager::Instance()->ShowRewardVideo([](bool isWatched) {
    // An advert that wasn't watched gives neither a speed-up nor a log entry. The callback
    // captures nothing, so it doesn't need this button to exist still.
    if (!isWatched) return;
    Analytics::LogDesignEvent("Ads:RV:OutgameSpeedUp");
    SpeedUpRestaurant();
  });
}

// ---- crystal jar ----

void UIOutGame_MenuPage_Main_Button_CrystalJar::Refresh() {
  UIOutGame_MainButton::Refresh();
  // During the cooldown the base class has just hidden the button, so its pictures needn't be
  // updated.
  if (UserDataManager::UserShopData.ActiveCrystalJarState == UserShopData::jarIsOnCooldown) return;
  // At fill stage 2, only the picture with index 2 is active.
  for (size_t i = 0; i < go_Steps.size(); ++i) go_Steps[i].SetActive(i == GetCrystalJarFillStage());
  const bool canBuyCrystals = CanBuyCrystalJar(halfJarStep) || CanBuyCrystalJar(fullJarStep);
  // Has to follow the base Refresh, which has just cleared the badge.
  go_Noti->SetActive(canBuyCrystals);
}
