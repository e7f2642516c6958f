/*
 * Shows the state of a running battle and opens the popups that belong to it. UIInGame collects
 * the controllers in its tree, initializes them once in OnLoad, and passes each entry and exit on
 * to them. On entry, the controllers for values subscribe to the stage's Delegate and turn its
 * numbers into gauges and texts. UIInGame itself listens to the stage's Events, remembers boss
 * fights and a stopped clock in two flags, and lets Refresh work out from them which parts are
 * visible.
 */
#include "ui/screens/battle/battle.h"

#include <cmath>

#include "battle/actors/monster.h"
#include "battle/board/experience.h"
#include "battle/stage/camera.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "engine/view/tween.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"
#include "tables/stage.h"
#include "ui/screens/battle/announcements.h"
#include "ui/screens/battle/stage_result.h"

COMPONENT(UIInGame)
COMPONENT(UIInGame_HpController)
COMPONENT(UIInGame_ExpController)
COMPONENT(UIInGame_TimeController)
COMPONENT(UIInGame_NormalController)
COMPONENT(UIInGame_BossController)
COMPONENT(UIInGame_PortraitController)
COMPONENT(UIController_Status)

static void CloseAnnouncements() {
  // These are the announcements that SubscribeToBattle opens. One that is added there must be
  // added here too, or it stays open after the battle.
  for (const char* announcement :
       {"UIPopup_StageAlarm_BossHour", "UIPopup_StageAlarm_RushHour", "UIPopup_StageAlarm_HeroUpgrade"})
    ClosePopup(announcement);
}

// ---- the wall ----

void UIInGame_HpController::Initialize() {
  UIBattleController::Initialize();
  gaugeAnimation->Initialize(0, 1);
  gaugeAnimation_Shield->Initialize(0, 1);
}

// The gauge starts full and without animation, so that nothing remains of the previous battle
// until the first signal arrives.
void UIInGame_HpController::OnEnter() {
  SetLowHpWarning(false);
  gaugeAnimation->SetTarget(1, withoutAnimation);
  ListenTo(Stage().Delegate->HpInfoChange,
           [this](float hp, float maxHp, float shield) { OnChangeHp(hp, maxHp, shield); });
}

void UIInGame_HpController::OnChangeHp(float hp, float maxHp, float shield) {
  constexpr float dangerRatio = 0.3f;  // if the wall has less than this ratio of its health, the player is warned
  if (shield < 1) shield = 0;          // otherwise, the shield would be shown as "+0"
  // Both gauges use health plus shield as their full length. With 60 of 100 health and a shield of
  // 20, health fills 60/120 = 0.5 and the shield gauge 80/120 = 0.67; the difference is the
  // shield's share.
  const float maxHpWithShield = maxHp + shield;
  // Keeps the divisions below from dividing by zero.
  if (maxHpWithShield <= 0) return;
  // The shield doesn't count here: 25 of 100 health triggers the warning even behind a large
  // shield.
  SetLowHpWarning(hp < dangerRatio * maxHp);
  const bool isPaused = GetWorld().time.scale <= 0;
  gaugeAnimation->SetTarget(hp / maxHpWithShield, isPaused ? withoutAnimation : withAnimation);
  if (shield > 0) {
    gaugeAnimation_Shield->SetTarget((hp + shield) / maxHpWithShield, withAnimation);
    gaugeText->SetText(FormatText("{0}<color=#0898E2>(+{2})</color>/{1}", int(hp), int(maxHp), int(shield)));
  } else {
    gaugeAnimation_Shield->SetTarget(0, withoutAnimation);
    // Health of 0.4 would be cut to 0 by the conversion to int, although the wall still stands, so
    // 1 is shown.
    const bool isAlmostDestroyed = hp > 0 && hp < 1;
    const int shownHp = isAlmostDestroyed ? 1 : int(hp);  // shows 0 only for a destroyed wall
    gaugeText->SetText(FormatText("{0}/{1}", shownHp, int(maxHp)));
  }
}

void UIInGame_HpController::SetLowHpWarning(bool isHpLow) {
  // Health changes often. Without this check, each change would start the heart animation again
  // from its beginning.
  if (go_Danger->IsActive() == isHpLow) return;
  go_Danger->SetActive(isHpLow);
  gaugeAnimation->gauge->SetPicture(isHpLow ? "ui/gauge-danger" : "ui/gauge-health");
  // The jump comes before Stop as well, so a stopped heart rests at the start of its animation and
  // not halfway through a beat.
  ani_Heart->JumpTo(0);
  isHpLow ? ani_Heart->Play() : ani_Heart->Stop();
}

// ---- experience ----

void UIInGame_ExpController::Initialize() {
  UIBattleController::Initialize();
  gaugeAnimation->Initialize(0, 1);
}

void UIInGame_ExpController::OnEnter() {
  gaugeAnimation->SetTarget(0, withoutAnimation);
  ListenTo(Stage().Delegate->ExpInfoChange, [this](float exp, float neededExp) { OnChangeExp(exp, neededExp); });
  ListenTo(Stage().Delegate->LevelInfoChange, [this](int level) { levelText->SetText(FormatText("Lv {0:D}", level)); });
}

void UIInGame_ExpController::OnChangeExp(float exp, float neededExp) {
  // If no experience is needed, the bar counts as full, which also avoids a division by zero.
  // Surplus experience is capped at 1.
  const float ratio = neededExp > 0 ? std::min(exp / neededExp, 1.f) : 1;
  // This is the value that the bar is moving to, not the one it shows at the moment. An animation
  // that is still running therefore can't be mistaken for a new level.
  const float previousRatio = gaugeAnimation->TargetFillAmount;
  // A falling ratio is taken as the sign of a new level. After 0.9, a ratio of 0.2 makes the bar
  // jump to 0 and then rise to 0.2.
  const bool isNewLevel = ratio < previousRatio, isFull = ratio >= 1;
  if (isNewLevel) gaugeAnimation->SetTarget(0, withoutAnimation);  // so that the progress bar rises from 0 again
  gaugeAnimation->SetTarget(ratio, isFull ? withoutAnimation : withAnimation);
}

// ---- the clock ----

void UIInGame_TimeController::OnEnter() {
  // Shows the starting time at once, before the first signal.
  OnChangeTime(0);
  ListenTo(Stage().Delegate->TimeInfoChange, [this](float seconds) { OnChangeTime(seconds); });
}

void UIInGame_TimeController::OnChangeTime(float seconds) {
  const bool showsTimeLeft = Stage().IsResourceDungeon() && Stage().Info;
  // Resource dungeons count down, other stages count up. With a Time of 90 and 30.7 seconds
  // passed, 90 - 30 = 60 is left and shown as 01 and 00. The countdown stops at 0 if the battle
  // runs longer.
  const int shownSeconds = showsTimeLeft ? std::max(Stage().Info->Time - int(seconds), 0) : int(seconds);
  for (Label* minutesLabel : timeText_Mins) minutesLabel->SetText(FormatText("{0:D2}", shownSeconds / 60));
  for (Label* secondsLabel : timeText_Secs) secondsLabel->SetText(FormatText("{0:D2}", shownSeconds % 60));
  // The bar follows the time that has passed, even where the digits count down.
  img_TimeProgress->fillRatio = Stage().Info ? std::clamp(seconds / float(Stage().Info->Time), 0.f, 1.f) : 0;
  constexpr int warningSeconds = 10;
  SetTimeWarning(showsTimeLeft && shownSeconds <= warningSeconds);
}

void UIInGame_TimeController::SetTimeWarning(bool isTimeRunningOut) {
  // The time changes constantly, but the labels only need a new style when the warning begins or
  // ends.
  if (isTimeRunningOut_ == isTimeRunningOut) return;
  isTimeRunningOut_ = isTimeRunningOut;
  constexpr Color red{216, 58, 40};
  const Color normalColor = TextStyle().color;
  for (Label* label : Owner().GetAllInTree<Label>(includeHidden)) {
    // The style is copied and only its color replaced, so each label keeps its other settings. The
    // normal color is that of a default TextStyle, not one remembered per label.
    TextStyle style = label->style;
    style.color = isTimeRunningOut ? red : normalColor;
    label->SetStyle(style);
  }
}

// ---- monsters, rush hour, boxes ----

void UIInGame_NormalController::OnEnter() {
  go_RushHour->SetActive(false);
  const bool isIngredientDungeon = Stage().Setup.stageType == StageType::Dungeon_Ingredient;
  img_Horde->SetPicture(SpriteManager::GetPortraitSprite(isIngredientDungeon ? MonsterType::Dungeon_GoblinChef
                                                                             : MonsterType::Normal_Slime_Green));
  InGameDelegateController& battleValues = *Stage().Delegate;
  ListenTo(battleValues.KillCountInfoChange, [this](int killCount) { OnChangeKillCount(killCount); });
  ListenTo(battleValues.RushHourInfoChange,
           [this](float secondsLeft, float duration) { OnChangeRushHour(secondsLeft, duration); });
  ListenTo(battleValues.BoxTimerInfoChange, [this](float secondsLeft) { OnChangeBoxTimer(secondsLeft); });
  go_BoxTimer->SetActive(false);
  go_ExpectedBox->SetActive(false);
}

void UIInGame_NormalController::OnChangeKillCount(int killed) {
  // Shows the monsters that are left: with 50 in total and 12 killed, 38. Kills beyond the total
  // leave it at 0.
  txt_KillCount->SetText(FormatText("{0}", std::max(Stage().Spawner->AllMonsterCount - killed, 0)));
  // Stop comes first so that a kill during a running pulse starts it again. A label without a
  // Tween just changes its text.
  if (Tween* pulse = txt_KillCount->Owner().Get<Tween>()) pulse->Stop(), pulse->Play();
}

void UIInGame_NormalController::OnChangeRushHour(float secondsLeft, float duration) {
  // OnChangeBoxTimer reads this visibility to find out whether a rush hour is on, so it must be
  // set even when no time is left.
  go_RushHour->SetActive(secondsLeft > 0);
  if (secondsLeft <= 0) return;
  img_RushHourGauge->fillRatio = duration > 0 ? secondsLeft / duration : 0;
  txt_RushHour->SetText(FormatText("{0:F2}", secondsLeft));
}

void UIInGame_NormalController::OnChangeBoxTimer(float secondsLeft) {
  // go_ExpectedBox is a child of go_RushHour, so it is only visible during a rush hour. At all other times, go_BoxTimer
  // is shown instead.
  const bool isBoxExpected = secondsLeft > 0, isRushHour = go_RushHour->IsActive();
  go_ExpectedBox->SetActive(isBoxExpected);
  go_BoxTimer->SetActive(isBoxExpected && !isRushHour);
  if (isBoxExpected)
    txt_BoxTimer->SetText(FormatText(Translate("Desc_InGameBoxTimer"), FormatText("{0:F2}", secondsLeft)));
}

// ---- bosses ----

void UIInGame_BossController::OnEnter() {
  for (Object* panel : go_BossInfos) panel->SetActive(false);
  ListenTo(Stage().Delegate->BossInfoChange, [this](const auto& bosses) { OnChangeBoss(bosses); });
}

void UIInGame_BossController::OnChangeBoss(const std::vector<Handle<MonsterController>>& bosses) {
  const CurrencyType minedHeroStone = Stage().Setup.stone;
  for (size_t i = 0; i < go_BossInfos.size(); ++i) {
    // A panel is hidden if the list is shorter than the number of panels or if the handle no
    // longer leads to a monster. Bosses beyond the last panel aren't shown.
    const MonsterController* boss = i < bosses.size() ? bosses[i].Get() : nullptr;
    go_BossInfos[i].SetActive(boss);
    if (!boss) continue;
    const std::string portrait = SpriteManager::GetPortraitSprite(boss->MonsterType, minedHeroStone);
    // The signal reports every change of the bosses, so the picture is only set when it differs
    // from the current one.
    if (img_Portraits[i].picture != portrait) img_Portraits[i].SetPicture(portrait);
    const float maxHp = boss->Data().Hp;
    img_HpGauges[i].fillRatio = maxHp > 0 ? std::clamp(boss->HP->CurHP / maxHp, 0.f, 1.f) : 0;
    // Rounded up, so a boss with 0.2 health shows 1, and 0 appears only when no health is left.
    text_HPs[i].SetText(FormatText("{0:F0}", std::ceil(std::max(boss->HP->CurHP, 0.f))));
  }
}

// ---- the player ----

void UIInGame_PortraitController::OnEnter() {
  SpriteManager::GetProfileSprite(UserDataManager::ProfileImageID(), *img_Portrait);
}

// Gives the center of the portrait in screen coordinates. UIInGame converts it to a position in
// the world, where collected items fly to.
Vec2 UIInGame_PortraitController::ItemTarget() const {
  return Canvas::ToScreen(img_Portrait->GetBox().CanvasArea().Center());
}

void UIController_Status::OnEnter() {
  // The time signal only serves as a regular reason to refresh; its value is ignored, and Refresh
  // asks the stage for the reward. The two subscriptions below cover changes that come without a
  // tick of the clock.
  ListenTo(Stage().Delegate->TimeInfoChange, [this](float) { Refresh(); });
  activeSubscriptions_.push_back(Stage().Events.battleEnded.Listen([this](bool, float) { Refresh(); }));
  activeSubscriptions_.push_back(PlayerDataChanged(PlayerTopic::BattleRewards).Listen([this] { Refresh(); }));
}

void UIController_Status::Refresh() {
  const auto [type, amount] = Stage().GetRewardSoFar();
  if (const std::string icon = SpriteManager::GetSprite(type); img_Earned->picture != icon)
    img_Earned->SetPicture(icon);
  goldText->SetText(Function::MoneyFormatter::GetMoneyString(amount, type));
}

// ---- the screen ----

void UIInGame::OnLoad() {
  UIRoot::OnLoad();
  // Hidden objects are included because panels can be switched off at this point, and their
  // controllers would otherwise never be initialized or entered.
  controllers_ = Owner().GetAllInTree<IUIController>(includeHidden);
  for (IUIController* controller : controllers_) controller->Initialize();
  Owner().SetActive(false);
}

void UIInGame::OnEnter() {
  UIRoot::OnEnter();
  // Must come before Refresh, or a battle that was left during a boss fight would make the next
  // one start with the boss panels.
  isBossFight_ = isClockHidden_ = false;
  Refresh();
  for (IUIController* controller : controllers_) controller->OnEnter();
  InGameCameraController& camera = *InGameStage::Instance()->Camera;
  // The function is stored in the same camera that it refers to. It looks up the portrait on each
  // call, so the target stays right when the camera or the layout moves.
  camera.getCollectedItemTarget = [&camera] {
    return camera.ToWorld(UIInGame_PortraitController::Instance()->ItemTarget());
  };
  SubscribeToBattle();
}

void UIInGame::OnExit() {
  UIRoot::OnExit();
  // The subscriptions go first, so that no event can open another announcement after the open ones
  // are closed.
  activeSubscriptions_.clear();
  CloseAnnouncements();
  for (IUIController* controller : controllers_) controller->OnExit();
}

namespace {
// Whether the dungeon consists of a fight against one boss.
bool IsBossDungeon(StageType type) {
  // Every type is listed and there is no default, so compilers can warn here when a new type is
  // added to the enum.
  switch (type) {
    case StageType::Dungeon_Stone:
    case StageType::Dungeon_Gold: return true;
    case StageType::Dungeon_Ingredient:
    case StageType::Dungeon_Rift:
    case StageType::Dungeon_InfinityTower:
    case StageType::All:
    case StageType::Normal: break;
  }
  return false;
}
}  // namespace

// Shows or hides the parts of the screen. In boss fights, the health of the bosses replaces the number of monsters.
void UIInGame::Refresh() {
  const bool isBossDungeon = IsBossDungeon(InGameStage::Instance()->Setup.stageType);
  const bool isOver = InGameStage::Instance()->IsOver;
  const bool showsBosses = isBossFight_ || isBossDungeon;
  const bool isWallAttacked = !InGameStage::Instance()->IsResourceDungeon();
  for (Object* widget : go_Normal) widget->SetActive(!showsBosses);
  go_Boss->SetActive(showsBosses);
  go_Clock->SetActive(!isClockHidden_);
  go_ClockDivider->SetActive(!isClockHidden_);
  // The top bar disappears only when the clock and the number of monsters are both hidden. A
  // stopped clock outside a boss fight leaves it visible.
  go_TopBar->SetActive(!isClockHidden_ || !showsBosses);
  // When the battle is over, the buttons on the left are hidden to make room for an animation.
  go_leftTab->SetActive(!isBossDungeon && !isOver);
  UIInGame_HpController::Instance()->Owner().SetActive(isWallAttacked);
}

void UIInGame::SubscribeToBattle() {
  // The handlers below keep using this stage after the function returns, so they must be removed
  // in OnExit before the stage is destroyed.
  InGameStage& stage = *InGameStage::Instance();
  BattleEvents& events = stage.Events;
  const auto listenTo = [this](auto& signal, auto handler) {
    activeSubscriptions_.push_back(signal.Listen(std::move(handler)));
  };
  listenTo(events.bossHourStarted, [this](MonsterType boss) {
    // The flag is set before Refresh, which reads it. The same holds for the handlers that end the
    // boss fight and stop the clock.
    isBossFight_ = true;
    Refresh();
    UIPopup_StageAlarm_BossHour::Open(boss);
  });
  listenTo(events.bossHourEnded, [this] { isBossFight_ = false, Refresh(); });
  listenTo(events.clockStoppedChanged, [this](bool stopped) { isClockHidden_ = stopped, Refresh(); });
  listenTo(events.rushHourStarted, [] { UIPopup_StageAlarm_RushHour::Open(); });
  listenTo(events.heroReachedMaxStep, [](CharacterType hero) { UIPopup_StageAlarm_HeroUpgrade::Open(hero); });

  constexpr int firstOffer = 0;
  listenTo(events.levelUpChoiceOpened,
           [&, this] { OpenChoice("UIPopup_SkillSelect", [&] { stage.Exp->ChooseOffer(firstOffer); }); });
  // The kind of box decides which popup opens. If it can't open, the contents are granted directly
  // and the box is closed, so the reward isn't lost.
  listenTo(events.boxOpened, [&, this] {
    OpenChoice(stage.Exp->GetOpenBox().isLucky ? "UIPopup_BoxReward_LuckyBox" : "UIPopup_BoxReward",
               [&] { stage.Exp->GrantHeroesAndSkillsAndCloseBox(); });
  });
  listenTo(events.reviveOffered,
           [&, this] { OpenChoice("UIPopup_UseItem_Revive", [&] { stage.Wall->DeclineRevive(); }); });
  listenTo(events.battleEnded, [this](bool isClear, float delay) {
    Refresh();
    CloseAnnouncements();  // otherwise they would cover the result
    // Choices that are still open have no meaning after the end, so they are closed before the
    // result opens.
    for (const char* popup : {"UIPopup_SkillSelect", "UIPopup_BoxReward", "UIPopup_BoxReward_LuckyBox",
                              "UIPopup_BoxReward_LuckyBox_Reward", "UIPopup_UseItem_Revive", "UIPopup_UseItem_Default"})
      ClosePopup(popup);
    const bool isResultOpen =
        isClear ? UIPopup_StageClear::Open(delay) != nullptr : UIPopup_StageFail::Open(delay) != nullptr;
    // If no result popup opens, the player would be left on a finished battle, so the scene
    // changes right away.
    if (!isResultOpen) SceneChanger::Get().ChangeToRestaurant();
  });
}

// Makes sure that the battle never waits for a popup that isn't there: if it isn't open after the
// attempt, the default is chosen at once. chooseDefault is called before this function returns or
// not at all, so callers may capture local variables by reference.
void UIInGame::OpenChoice(std::string_view popup, std::function<void()> chooseDefault) {
  OpenPopup(popup);
  if (!IsPopupOpen(popup)) chooseDefault();
}
