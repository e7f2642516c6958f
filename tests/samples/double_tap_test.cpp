// Players often tap twice by habit, or because nothing seems to happen. In each page and popup, every button is tapped
// once, and in another copy of the process twice. The second tap must not reach a widget that the first one has opened
// or uncovered, and the player must never pay twice.
#include <fmt/ranges.h>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <map>
#include <memory>
#include <regex>
#include <set>

#include "engine/base/data.h"
#include "engine/view/widgets/scroll.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "logged_errors.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/save_load.h"
#include "players/player.h"
#include "samples/sample.h"
#include "shop/packages.h"
#include "ui/frame/popup.h"
#include "ui/frame/ui_manager.h"

namespace {
constexpr double frame = 0.05;  // seconds

// Runs a function in a forked process. So its changes don't affect this process. Several forked processes run at the
// same time until their results are read.
class ForkedRun {
 public:
  explicit ForkedRun(const std::function<std::string()>& function) {
    int pipeEnds[2];
    if (pipe(pipeEnds) != 0) return;
    childProcess_ = fork();
    if (childProcess_ == 0) {
      std::string result;
      try {
        result = function();
      } catch (const std::exception& error) {
        result = error.what();
      }
      for (size_t sent = 0; sent < result.size();) {
        const ssize_t part = write(pipeEnds[1], result.data() + sent, result.size() - sent);
        if (part <= 0) break;
        sent += size_t(part);
      }
      _exit(0);
    }
    close(pipeEnds[1]);
    resultPipe_ = pipeEnds[0];
  }
  ForkedRun(const ForkedRun&) = delete;

  std::string ReadResult() {
    std::string result;
    char part[1 << 14];
    for (ssize_t length; (length = read(resultPipe_, part, sizeof part)) > 0;) result.append(part, size_t(length));
    close(resultPipe_);
    if (childProcess_ > 0) waitpid(childProcess_, nullptr, 0);
    return result;
  }

 private:
  pid_t childProcess_ = -1;
  int resultPipe_ = -1;
};

// Removes the encrypted forms of amounts. They are different each time that a save is written, but the save also
// contains the plain values.
std::string RemoveEncryptedValues(std::string_view json) {
  std::string remaining;
  while (!json.empty()) {
    const size_t quote = json.find('"');
    remaining += json.substr(0, quote);
    if (quote == json.npos) break;
    json.remove_prefix(quote);
    const bool isEncrypted = json.starts_with("\"Encrypt") || json.starts_with("\"FakeValue");
    const size_t end = isEncrypted ? json.find_first_of(",}") : json.find('"', 1) + 1;
    if (!isEncrypted) remaining += json.substr(0, end);
    json.remove_prefix(end);
  }
  return remaining;
}

TouchTarget* FindFrontTarget(Vec2 pixel) {
  for (TouchTarget* target : TouchTarget::FindAllAt(pixel))
    if (!dynamic_cast<PassThrough*>(target)) return target;
  return nullptr;
}

// Returns false if another widget covers the button. If the button is in a scroll view, only the view must be
// uncovered.
bool IsUncovered(const Button& button) {
  const Object* widget = &button.Owner();
  for (const Object* parent = widget; parent; parent = parent->Parent())
    if (parent->Get<Scroll>()) widget = parent;
  const Box& box = *Box::Find(*widget);
  const TouchTarget* frontTarget = FindFrontTarget(box.ToScreen(box.Area().Center()));
  return frontTarget && frontTarget->Owner().IsSameOrDescendantOf(*widget);
}

// The state of the game some frames after the first tap.
struct Outcome {
  bool isReached = false;     // whether the button could be tapped
  bool isSameButton = false;  // whether the button was still there for the second tap
  std::string purchases;      // the player's resources, and the scenes that were opened
  std::string state, errors;
  FIELDS(isReached, isSameButton, purchases, state, errors)
};

std::string Tap(World& world, Button& button, int secondFrame) {
  Outcome outcome;
  LoggedErrors reports;
  SceneChanger::Get().ChangeToBattle = [&](const BattleSetup&) { outcome.purchases += "to battle "; };
  SceneChanger::Get().ChangeToRestaurant = [&] { outcome.purchases += "home "; };
  for (Object* parent = &button.Owner(); parent; parent = parent->Parent())
    if (Scroll* scroll = parent->Get<Scroll>()) scroll->SetPosition(scroll->GetScrollRatioToShow(button.GetBox()));
  const Vec2 position = button.GetBox().ToScreen(button.GetBox().Area().Center());
  outcome.isReached = FindFrontTarget(position) == &button;
  const Handle<Button> tapped = button;
  for (int i = 0; i < 16 && outcome.isReached; ++i) {
    world.random.Seed(uint64_t(i));  // the effect of a tap also uses random numbers
    if (i == secondFrame) outcome.isSameButton = tapped && FindFrontTarget(position) == tapped.Get();
    if (i == 0 || i == secondFrame) Input::Get().Tap(position);
    world.PlayFrame(frame);
  }
  outcome.state = Name(Session::Current().GameStep);
  for (const IUIPopup* popup : world.Root().GetAllInTree<IUIPopup>()) outcome.state += " " + popup->Owner().Name();
  UserDataManager::UserResourceData.SyncDelayedCurrency();  // the second tap may already have done this
  for (const SaveInfo& part : UserDataManager::GetPlayerDataParts()) {
    const std::string saved = RemoveEncryptedValues(part.write(part.UserSaveData));
    // These values also change without taps, or depend on the time of a tap.
    static const std::regex changingValues("\"MonsterKill\":\\{[^}]*\\}|\"LastTouchTime\":[0-9]+");
    outcome.state += "\n" + std::regex_replace(saved, changingValues, "");
    if (part.name == "UserResourceData") outcome.purchases += saved;
  }
  outcome.errors = fmt::format("{}", fmt::join(reports, " "));
  return ToJson(outcome);
}

Outcome ReadOutcome(ForkedRun& forkedRun) {
  Outcome outcome;
  const std::string result = forkedRun.ReadResult();
  const auto file = DataFile::Parse(result, "outcome", DataSource::Save);
  if (!file->Root() || !Read(outcome, *file->Root(), DataSource::Save))
    outcome.errors = "the process has crashed: " + result;
  return outcome;
}

std::string GetPath(const Button& button) {
  std::string path = button.clickName + " " + std::to_string(button.argument);
  for (const Object* object = &button.Owner(); object; object = object->Parent()) path = object->Name() + "/" + path;
  return path;
}
}  // namespace

TEST(DoubleTap, HasTheEffectOfASingleTap) {
  std::set<std::string> testedButtons;
  for (const Sample& sample : Sample::All()) {
    World world;
    sample.build(world);
    if (!UIManager::IsInstance()) continue;
    AddManagerIfMissing<AdsManager>(world);
    AddManagerIfMissing<InAppManager>(world);
    for (const CurrencyType price : {CurrencyType::Gold, CurrencyType::Gem, CurrencyType::Crystal, CurrencyType::Energy,
                                     CurrencyType::HeroTicket_Silver, CurrencyType::HeroTicket_Gold})
      UserDataManager::UserResourceData.AddCurrency(price, 9000);
    for (int i = 0; i < 20; ++i) world.PlayFrame(frame);
    for (Button* button : world.Root().GetAllInTree<Button>()) {
      const std::string path = GetPath(*button);
      // The rows of a list are alike, and many samples contain the same page.
      if (testedButtons.contains(path) || !IsUncovered(*button)) continue;
      const auto tap = [&](int secondFrame) {
        return std::make_unique<ForkedRun>([&, secondFrame] { return Tap(world, *button, secondFrame); });
      };
      const Outcome singleTap = ReadOutcome(*tap(-1));
      EXPECT_EQ(singleTap.errors, "") << sample.name << ": " << path;
      if (!singleTap.isReached) continue;
      testedButtons.insert(path);
      std::map<int, std::unique_ptr<ForkedRun>> forkedRuns;
      for (const int frameCount : {1, 5, 8}) forkedRuns[frameCount] = tap(frameCount);
      for (const auto& [frameCount, forkedRun] : forkedRuns) {
        const Outcome doubleTap = ReadOutcome(*forkedRun);
        const int delay = frameCount * 50;  // in milliseconds
        // A second tap on the same button may change its setting back or close its bubble.
        EXPECT_TRUE(doubleTap.isSameButton || delay > 300 || doubleTap.state == singleTap.state)
            << sample.name << " after " << delay << " ms: " << path;
        // Heroes and talents may be upgraded as fast as the player can tap.
        const bool isRepeatableUpgrade = button->clickName == "OnClick_Upgrade" && delay > 200;
        EXPECT_TRUE(isRepeatableUpgrade || doubleTap.purchases == singleTap.purchases)
            << sample.name << " after " << delay << " ms: " << path;
      }
    }
  }
  EXPECT_GT(testedButtons.size(), 300u);
}
