#include "ui/screens/rewards/reward_received.h"

#include <algorithm>
#include <optional>

#include "foundation/ids/currency_kinds.h"
#include "foundation/runtime/session.h"
#include "foundation/values/things.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "ui/frame/popup_manager.h"
#include "ui/screens/rewards/level_up.h"

POPUP(UIPopup_RewardReceived)

namespace {
struct Cosmetic {
  std::string name, wonBy;
};

// A picture of a frame says little: what it is, and what the player has done for it.
std::optional<Cosmetic> LookOf(const RewardLists& rewards) {
  const Table_Profile& table = *Table_Profile::Instance();
  for (const auto& [type, entries] : rewards) {
    const bool isFrame = type == CurrencyType::ProfileFrame;
    if (entries.empty() || (!isFrame && type != CurrencyType::ProfileNameEffect)) continue;
    const int index = entries.front().ToInt();
    return Cosmetic{Translate("CurrencyName_" + Name(type)),
                    HowToGet(isFrame ? table.GetTableProfileFrameData(index) : table.GetTableProfileNameData(index))};
  }
  return {};
}

// One that comes with a new level is told there: the player has enough to tap away after a battle.
bool IsToldByLevelUp(const RewardLists& rewards) {
  UIPopup_LevelUp* level = UIPopup_LevelUp::Instance();
  const bool isOne = rewards.size() == 1 && rewards.begin()->second.size() == 1;
  const std::optional<Cosmetic> look = level && isOne ? LookOf(rewards) : std::nullopt;
  return look && level->ShowNewCosmetic(look->name + ": " + look->wonBy);
}

const bool hooked = [] {
  Hooks::Get().ShowRewards = [](RewardLists rewards, std::string eventName, std::function<void()> endCallback) {
    if (!UIPopupManager::Instance()) return false;
    if (!IsToldByLevelUp(rewards))
      return UIPopup_RewardReceived::Open(std::move(rewards), std::move(eventName), std::move(endCallback)) != nullptr;
    if (endCallback) endCallback();
    return true;
  };
  return true;
}();
}  // namespace

void UIPopup_RewardReceived::Initialize() { go_IngredientDouble->SetActive(false); }

void UIPopup_RewardReceived::OnEnter(RewardLists rewards, std::string eventName, std::function<void()> endCallback) {
  notices_.push_back({std::move(rewards), std::move(eventName), std::move(endCallback)});
  if (notices_.size() == 1) Show();
}

void UIPopup_RewardReceived::Show() {
  const QueuedRewards& notice = notices_.front();
  // Each card and relic has a cell of its own, as long as they are few. Of more than four, equal ones share one.
  const bool isCounted = std::ranges::any_of(notice.rewards, [](const auto& reward) {
    const auto& [type, entries] = reward;
    return !Function::IsAmount(type) && entries.size() > 4 && CountItems(entries).size() < entries.size();
  });
  rewardGrid->Initialize(notice.eventName, isCounted, isCounted);
  rewardGrid->AddDictionary(notice.rewards);
  const std::optional<Cosmetic> look = LookOf(notice.rewards);
  txt_Look->Owner().SetActive(look.has_value());
  if (look) txt_Look->SetText(look->name + "\n<size=38>" + look->wonBy + "</size>");
  ShowDoubled(*go_IngredientDouble, notice.rewards.Keys());
  go_IngredientDouble->SetActive(notice.offersDouble);
  const float seconds = rewardGrid->Show();
  for (TweenScale* button : btnScales) {
    button->onPlayStartDelay += seconds + 0.2f;
    button->Play();
  }
}

void UIPopup_RewardReceived::OnExit() {
  if (const std::function<void()> endCallback = std::move(notices_.front().endCallback)) endCallback();
  rewardGrid->OnRewardEffect();  // of what was doubled
}

void UIPopup_RewardReceived::Destroy() {
  for (size_t i = 1; i < notices_.size(); ++i) {
    QueuedRewards& next = notices_[i];
    if (Session::Current().GameStep != GameStep::OutGame) {  // the restaurant was left: nobody is there to see it
      if (next.endCallback) next.endCallback();
      continue;
    }
    UIPopup_RewardReceived* popup =
        Open(std::move(next.rewards), std::move(next.eventName), std::move(next.endCallback));
    if (popup && next.offersDouble) popup->SetActiveDoubleReward(true);
    if (popup && !next.scene.empty()) popup->SetScene(next.scene);
  }
}

void UIPopup_RewardReceived::SetActiveDoubleReward(bool active) {
  notices_.back().offersDouble = active;
  if (notices_.size() == 1) go_IngredientDouble->SetActive(active);
}

void UIPopup_RewardReceived::SetScene(const std::string& layout) {
  notices_.back().scene = layout;
  if (notices_.size() > 1) return;
  Make(layout, *Gift->Parent()).SetIndex(Gift->Index());
  Gift->SetActive(false);
}

void UIPopup_RewardReceived::ActiveAnimation() {
  for (Tween* tween : Owner().All<Tween>(true)) {
    tween->Stop();
    tween->Play();
  }
}

void UIPopup_RewardReceived::OnClick_DoubleReward() {
  const Handle<UIPopup_RewardReceived> self = this;
  AdsManager::Instance()->ShowRewardVideo([self, notice = notices_.front()](bool isWatched) {
    if (!isWatched) return;
    Analytics::LogDesignEvent("Ads:RV:SweepDouble");
    if (!self)  // it was closed meanwhile
      return UserResourceManager::OnRewardEffect(
          UserResourceManager::OnIngredientDoubleReward(notice.rewards, notice.eventName), {});
    self->rewardGrid->SetIngredientDoubleReward();
    self->go_IngredientDouble->SetActive(false);
  });
}

void UIPopup_RewardReceived::OnClick_SkipDelays() {
  if (!SkipDelays(Owner()) && !go_IngredientDouble->IsActive()) Close();
}
