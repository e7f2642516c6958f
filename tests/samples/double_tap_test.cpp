// Players tap twice: out of habit, or because nothing seemed to happen. On every page and in every popup each button is
// tapped once and, in copies of the same moment, twice. What the first tap has opened or uncovered must not hear the
// second, and nobody pays twice.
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
#include "foundation/runtime/session.h"
#include "foundation/runtime/travel.h"
#include "platform/ads_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/save_load.h"
#include "players/player.h"
#include "reports.h"
#include "samples/sample.h"
#include "shop/packages.h"
#include "ui/frame/popup.h"
#include "ui/frame/ui_manager.h"

namespace {
constexpr double frame = 0.05;  // seconds

// Runs something in a copy of this process, which then ends: whatever it changes, this one stays as it is. Copies work
// side by side until their answer is asked for.
class Trial {
 public:
  explicit Trial(const std::function<std::string()>& run) {
    int ends[2];
    if (pipe(ends) != 0) return;
    process_ = fork();
    if (process_ == 0) {
      std::string answer;
      try {
        answer = run();
      } catch (const std::exception& error) {
        answer = error.what();
      }
      for (size_t sent = 0; sent < answer.size();) {
        const ssize_t part = write(ends[1], answer.data() + sent, answer.size() - sent);
        if (part <= 0) break;
        sent += size_t(part);
      }
      _exit(0);
    }
    close(ends[1]);
    answer_ = ends[0];
  }
  Trial(const Trial&) = delete;

  std::string Answer() {
    std::string answer;
    char part[1 << 14];
    for (ssize_t length; (length = read(answer_, part, sizeof part)) > 0;) answer.append(part, size_t(length));
    close(answer_);
    if (process_ > 0) waitpid(process_, nullptr, 0);
    return answer;
  }

 private:
  pid_t process_ = -1;
  int answer_ = -1;
};

// Amounts are saved behind a mask that is another each time, and plainly beside it.
std::string WithoutMasks(std::string_view json) {
  std::string plain;
  while (!json.empty()) {
    const size_t quote = json.find('"');
    plain += json.substr(0, quote);
    if (quote == json.npos) break;
    json.remove_prefix(quote);
    const bool isMask = json.starts_with("\"Encrypt") || json.starts_with("\"FakeValue");
    const size_t end = isMask ? json.find_first_of(",}") : json.find('"', 1) + 1;
    if (!isMask) plain += json.substr(0, end);
    json.remove_prefix(end);
  }
  return plain;
}

TouchTarget* Front(Vec2 pixel) {
  for (TouchTarget* touch : TouchTarget::AllAt(pixel))
    if (!dynamic_cast<PassThrough*>(touch)) return touch;
  return nullptr;
}

// False if something covers it, or the list in which it can be scrolled into sight.
bool IsUncovered(const Button& button) {
  const Object* whole = &button.Owner();
  for (const Object* above = whole; above; above = above->Parent())
    if (above->Get<Scroll>()) whole = above;
  const Box& box = *Box::Find(*whole);
  const TouchTarget* front = Front(box.ToScreen(box.Area().Center()));
  return front && front->Owner().IsBelow(*whole);
}

// A moment later.
struct Outcome {
  bool isReached = false;  // the button could be tapped at all
  bool isSame = false;     // it was still there for the second tap
  std::string money;       // and the battles that were begun and left
  std::string all, errors;
  FIELDS(isReached, isSame, money, all, errors)
};

std::string Tap(World& world, Button& button, int secondFrame) {
  Outcome outcome;
  Reports reports;
  Travel::Get().ToBattle = [&](const BattleSetup&) { outcome.money += "to battle "; };
  Travel::Get().ToRestaurant = [&] { outcome.money += "home "; };
  for (Object* above = &button.Owner(); above; above = above->Parent())
    if (Scroll* scroll = above->Get<Scroll>()) scroll->SetPosition(scroll->PositionOf(button.GetBox()));
  const Vec2 place = button.GetBox().ToScreen(button.GetBox().Area().Center());
  outcome.isReached = Front(place) == &button;
  const Handle<Button> tapped = button;
  for (int i = 0; i < 16 && outcome.isReached; ++i) {
    world.random.Seed(uint64_t(i));  // a tap's ripple draws, too
    if (i == secondFrame) outcome.isSame = tapped && Front(place) == tapped.Get();
    if (i == 0 || i == secondFrame) Input::Get().Tap(place);
    world.Frame(frame);
  }
  outcome.all = Name(Session::Current().GameStep);
  for (const IUIPopup* popup : world.Root().All<IUIPopup>()) outcome.all += " " + popup->Owner().Name();
  UserDataManager::UserResourceData.SyncDelayedCurrency();  // the second tap may have done it
  for (const SaveInfo& part : UserDataManager::Parts()) {
    const std::string saved = WithoutMasks(part.write(part.UserSaveData));
    // The fight goes on between the taps, and each of them has its moment.
    static const std::regex passing("\"MonsterKill\":\\{[^}]*\\}|\"LastTouchTime\":[0-9]+");
    outcome.all += "\n" + std::regex_replace(saved, passing, "");
    if (part.name == "UserResourceData") outcome.money += saved;
  }
  outcome.errors = fmt::format("{}", fmt::join(reports, " "));
  return WriteText(outcome);
}

Outcome ReadOutcome(Trial& copy) {
  Outcome outcome;
  const std::string told = copy.Answer();
  const auto file = DataFile::Parse(told, "outcome", DataStyle::Save);
  if (!file->Root() || !Read(outcome, *file->Root(), DataStyle::Save)) outcome.errors = "it died: " + told;
  return outcome;
}

std::string PathOf(const Button& button) {
  std::string path = button.click + " " + std::to_string(button.argument);
  for (const Object* object = &button.Owner(); object; object = object->Parent()) path = object->Name() + "/" + path;
  return path;
}
}  // namespace

TEST(DoubleTap, IsAsGoodAsOne) {
  std::set<std::string> tried;
  for (const Sample& sample : Sample::All()) {
    World world;
    sample.build(world);
    if (!UIManager::IsInstance()) continue;
    Need<AdsManager>(world);
    Need<InAppManager>(world);
    for (const CurrencyType price : {CurrencyType::Gold, CurrencyType::Gem, CurrencyType::Crystal, CurrencyType::Energy,
                                     CurrencyType::HeroTicket_Silver, CurrencyType::HeroTicket_Gold})
      UserDataManager::UserResourceData.AddCurrency(price, 9000);
    for (int i = 0; i < 20; ++i) world.Frame(frame);
    for (Button* button : world.Root().All<Button>()) {
      const std::string path = PathOf(*button);
      // Rows of a list are all alike, and many samples have the same page.
      if (tried.contains(path) || !IsUncovered(*button)) continue;
      const auto tap = [&](int secondFrame) {
        return std::make_unique<Trial>([&, secondFrame] { return Tap(world, *button, secondFrame); });
      };
      const Outcome once = ReadOutcome(*tap(-1));
      EXPECT_EQ(once.errors, "") << sample.name << ": " << path;
      if (!once.isReached) continue;
      tried.insert(path);
      std::map<int, std::unique_ptr<Trial>> copies;
      for (const int frames : {1, 5, 8}) copies[frames] = tap(frames);
      for (const auto& [frames, copy] : copies) {
        const Outcome twice = ReadOutcome(*copy);
        const int gap = frames * 50;  // milliseconds
        // A switch is switched back, a bubble is closed again.
        EXPECT_TRUE(twice.isSame || gap > 300 || twice.all == once.all)
            << sample.name << " after " << gap << " ms: " << path;
        // Heroes and talents grow as quickly as one can tap.
        const bool grows = button->click == "OnClick_Upgrade" && gap > 200;
        EXPECT_TRUE(grows || twice.money == once.money) << sample.name << " after " << gap << " ms: " << path;
      }
    }
  }
  EXPECT_GT(tried.size(), 300u);
}
