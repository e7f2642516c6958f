// Tests of managers, the game clock, the language and the log.
#include <gmock/gmock.h>

#include <climits>
#include <cmath>
#include <cstdlib>

#include "engine/files/key_value_store.h"
#include "engine/world/template.h"
#include "foundation/runtime/load_list.h"
#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "logged_errors.h"

// Two managers. The first one uses the second while both are created from the same template.
class SecondManager : public SceneSingleton<SecondManager> {
 public:
  // Counts the calls, because Instance can initialize a manager before its own turn comes, and
  // that must not happen twice.
  void Initialize() override { ++initializeCount; }
  int initializeCount = 0;
};
COMPONENT(SecondManager)

class FirstManager : public SceneSingleton<FirstManager> {
 public:
  void Initialize() override { second = SecondManager::Instance(); }
  Handle<SecondManager> second;
};
COMPONENT(FirstManager)

class SlowManager : public SceneSingleton<SlowManager> {
 public:
  void Load() override { isLoadStarted = true; }
  bool IsLoaded() const override { return isReady; }
  // Ready by default, so that in a list of these managers only one that a test holds back makes
  // the loading wait.
  bool isLoadStarted = false, isReady = true;
};
COMPONENT(SlowManager)

namespace {

TEST(Managers, CanUseEachOtherWhileTheyAreCreated) {
  World world;
  // FirstManager stands first in the template and asks for SecondManager in its own Initialize.
  // The second must be found then, and must still be initialized only once.
  Template::Parse(R"({"FirstManager": {}, "SecondManager": {}})", "managers")->CreateObject(world.Root());
  ASSERT_TRUE(FirstManager::Instance()->second);
  EXPECT_EQ(SecondManager::Instance()->initializeCount, 1);
}

TEST(Managers, AreDestroyedWithTheirScene) {
  LoggedErrors reports;
  World world;
  // Without a manager in the world, Instance returns null and logs an error. LoggedErrors has to
  // exist before this call to collect it.
  EXPECT_EQ(SecondManager::Instance(), nullptr);
  EXPECT_THAT(reports, testing::ElementsAre("SceneSingleton Instance Init ERROR - SecondManager"));

  Object& scene = world.Root().AddChild("Scene");
  SecondManager& first = scene.Add<SecondManager>();
  SecondManager& second = world.Root().AddChild("Other").Add<SecondManager>();
  // With two managers of one type the one added first is the instance.
  EXPECT_EQ(SecondManager::Instance(), &first);
  scene.Destroy();
  // IsInstance does not look for a replacement, so it is false although the second manager still
  // lives. The next call of Instance finds that one and makes IsInstance true, so the order of
  // these checks matters.
  EXPECT_FALSE(SecondManager::IsInstance());
  EXPECT_EQ(SecondManager::Instance(), &second);
  EXPECT_TRUE(SecondManager::IsInstance());
  // Taking the place of the destroyed manager does not initialize the second one again.
  EXPECT_EQ(second.initializeCount, 1);
}

TEST(Managers, LoadOneAfterAnother) {
  World world;
  SlowManager* managers[4];
  for (SlowManager*& manager : managers) manager = &world.Root().AddChild("Scene").Add<SlowManager>();
  // Only this manager holds up the list. It has to be set before Start, as a manager that is ready
  // lets the loading go on.
  managers[1]->isReady = false;
  std::vector<float> progress;
  const auto onProgress = [&](float value) { progress.push_back(value); };
  const RoutineHandle loading =
      managers[0]->Start(Function::ExecuteLoadList({std::begin(managers), std::end(managers)}, onProgress));
  world.PlayFor(1);
  EXPECT_TRUE(managers[1]->isLoadStarted);
  // The list waits until a manager is loaded before it calls Load of the next, even if that takes
  // many frames.
  EXPECT_FALSE(managers[2]->isLoadStarted);
  managers[1]->isReady = true;
  world.PlayFrame(1 / 60.0);
  EXPECT_FALSE(loading.IsRunning());
  // The values are index / count, here 0/4 to 3/4. The end is not reported as 1, so it has to be
  // read from the routine itself.
  EXPECT_EQ(progress, std::vector({0.f, 0.25f, 0.5f, 0.75f}));
}

TEST(Session, IsNewInEachWorld) {
  {
    World world;
    Session::Current().GameStep = GameStep::InGame;
    EXPECT_EQ(Session::Current().GameStep, GameStep::InGame);
  }
  World world;
  EXPECT_EQ(Session::Current().GameStep, GameStep::None);
}

// The game clock at 2026-03-01 09:30:00 UTC, a Sunday, in a time zone that is nine hours ahead.
class ClockTest : public testing::Test {
 protected:
  ClockTest() {
    // A shift saved by an earlier test would otherwise be read by Load and move every expected
    // time.
    KeyValueStore::Get().Clear();
    // The three functions give the UTC time, the zone offset and the running time, all in seconds.
    // They read the fields of the test at each call, so a test moves the clock by changing `utc`
    // and `running`.
    time.clock = {[this] { return utc; }, [] { return 9 * 3600.; }, [this] { return running; }};
    time.Load();
  }
  // Time that really passes moves both clocks. A change of `utc` alone is a user who sets the
  // device's clock.
  void AddTime(double seconds) { utc += seconds, running += seconds; }
  void ExpectTime(const char* date, bool isUtc) {
    EXPECT_EQ(TimeManager::GetTimeToDateTime(TimeManager::GetCurrentTime(isUtc)).ToText(), date);
  }

  double utc = 1772357400, running = 5000;
  World world;
  // Members are created in the order of their declaration, so `world` has to stand before this
  // reference into it.
  TimeManager& time = world.Root().Add<TimeManager>();
};

TEST_F(ClockTest, ShowsLocalTimeAndUtc) {
  ExpectTime("2026-03-01T09:30:00", true);
  ExpectTime("2026-03-01T18:30:00", false);
  // It is 18:30 in local time, so 5.5 hours are left until midnight.
  EXPECT_EQ(TimeManager::GetTimeUntilNextDay(false), 5.5 * TimeManager::Hour);
  AddTime(5.5 * TimeManager::Hour);
  // Exactly at midnight a whole day is left, not 0.
  EXPECT_EQ(TimeManager::GetTimeUntilNextDay(false), TimeManager::Day);
  const int now = TimeManager::GetCurrentTime(false);
  EXPECT_EQ(TimeManager::GetTimeFromDateTime(TimeManager::GetTimeToDateTime(now)), now);
}

TEST(WallClock, UsesTheTimeZoneOfTheDevice) {
  // The variable belongs to the whole process, so it is put back at the end for the tests that
  // follow.
  const std::string previousZone = getenv("TZ") ? getenv("TZ") : "";
  // In TZ the sign is reversed: "UTC-9" is nine hours ahead of UTC, and its offset is +32400
  // seconds.
  for (const auto& [zone, hours] : {std::pair("UTC-9", 9), {"UTC+5", -5}}) {
    setenv("TZ", zone, 1);
    EXPECT_EQ(WallClock::MakeDeviceClock().getZoneOffset(), hours * 3600);
  }
  previousZone.empty() ? unsetenv("TZ") : setenv("TZ", previousZone.c_str(), 1);
}

TEST_F(ClockTest, FindsTheNextStartOfAWeekday) {
  // Sunday is 0 and Saturday is 6. Today is a Sunday, and asking for Sunday gives the one a week
  // later, not the midnight that has already passed.
  const std::pair<int, const char*> cases[] = {
      {0, "2026-03-08T00:00:00"}, {1, "2026-03-02T00:00:00"}, {6, "2026-03-07T00:00:00"}};
  time.SetServerTime((utc - 5) * 1000);  // a small difference to the server's time has no influence
  for (const auto& [weekday, date] : cases)
    EXPECT_EQ(TimeManager::GetTimeToDateTime(TimeManager::GetNextDayofWeek(weekday, true)).ToText(), date);
}

TEST_F(ClockTest, UsesTheServersTime) {
  // The server's time is in milliseconds. It is an hour ahead of the device here, and that
  // difference is kept as an offset.
  time.SetServerTime((utc + 3600) * 1000);
  ExpectTime("2026-03-01T10:30:00", true);
  ExpectTime("2026-03-01T19:30:00", false);

  // The game is paused for two hours. Meanwhile the user sets the device's clock a year ahead.
  world.NotifyPaused(true);
  // Both clocks run on for the two hours of the pause. The jump of a year below changes only
  // `utc`, so the running time still tells how long the pause really was.
  AddTime(7200);
  utc += 365 * 86400.;
  world.NotifyPaused(false);
  ExpectTime("2027-03-01T12:30:00", true);  // the offset is corrected in the next frame
  world.PlayFrame(0.01);
  // 09:30 plus the server's hour plus the two hours of the pause is 12:30. The year that the user
  // added is gone.
  ExpectTime("2026-03-01T12:30:00", true);
}

TEST_F(ClockTest, IgnoresImpossibleServerTimes) {
  LoggedErrors reports;
  // `utc` is wrong because it is in seconds, not in milliseconds.
  for (const double wrong : {0., -1e12, utc, 1e300, std::nan("")}) time.SetServerTime(wrong);
  // Each of the five values is refused with one report. None of them counts as a time of the
  // server, so EnableServerTime stays false.
  EXPECT_EQ(reports.size(), 5);
  EXPECT_FALSE(time.EnableServerTime());
  ExpectTime("2026-03-01T09:30:00", true);

  // The device's clock can show any time.
  utc = 0;
  EXPECT_EQ(TimeManager::GetCurrentTime(true), 0);
  utc = 5e9;  // in the year 2128
  // 5e9 does not fit into an int. The time is limited so that even a year can be added to it in
  // int without an overflow. The cast keeps the sum in this check from overflowing itself.
  EXPECT_LE(int64_t(TimeManager::GetCurrentTime(true)) + 365 * TimeManager::Day, INT_MAX);
}

TEST_F(ClockTest, SavesTheShiftOfTesters) {
  time.SetAddTime(86400);
  ExpectTime("2026-03-02T09:30:00", true);
  EXPECT_EQ(KeyValueStore::Get().GetInt("AddTime"), 86400);
  // Loading again must not add the saved shift a second time, which would show March 3.
  time.Load();
  ExpectTime("2026-03-02T09:30:00", true);
}

TEST_F(ClockTest, CallsDelayedActionsInGameTime) {
  std::string log;
  Object& owner = world.Root().AddChild("Owner");
  time.DelayAction(1, [&] { log += 'a'; });
  // This action belongs to the owner and is dropped when the owner is destroyed. The first one has
  // no owner, and the third is stopped through the value that DelayAction returned.
  time.DelayAction(owner, 1, [&] { log += 'b'; });
  time.StopDelayAction(time.DelayAction(1, [&] { log += 'c'; }));
  owner.Destroy();
  // With a scale of 0 the game time stands still, so three seconds of frames bring no action
  // closer.
  world.time.scale = 0;
  world.PlayFor(3);
  EXPECT_EQ(log, "");
  world.time.scale = 1;
  world.PlayFor(1.1);
  EXPECT_EQ(log, "a");
}

TEST(DateTime, ReadsAndWritesIsoTexts) {
  // A text comes back unchanged: with or without Z, before 1970, and with its fraction not filled
  // up with zeros.
  for (const char* text : {"2026-03-01T09:30:00Z", "0001-01-01T00:00:00", "1969-12-31T23:59:59.25Z"})
    EXPECT_EQ(DateTime::Parse(text).value().ToText(), text);
  // The offset is subtracted, so 09:30 at +09:00 becomes 00:30 UTC. The fraction is cut to
  // milliseconds.
  EXPECT_EQ(DateTime::Parse("2026-03-01T09:30:00.1234567+09:00").value().ToText(), "2026-03-01T00:30:00.123Z");
  // A space is accepted between date and time but is written as T.
  EXPECT_EQ(DateTime::Parse("2026-03-01 09:30:00").value().ToText(), "2026-03-01T09:30:00");
  for (const char* wrong : {"", "2026-02-30T00:00:00", "2026-03-01", "2026-03-01T09:30:00X", "2026-03-01T24:00:00Z"})
    EXPECT_FALSE(DateTime::Parse(wrong)) << wrong;
}

class LanguageTest : public testing::Test {
 protected:
  LocalizeManager& Start(const char* systemLanguage) {
    // The language of the device is read from this variable, so it has to be set before Load.
    setenv("LC_ALL", systemLanguage, true);
    LocalizeManager& manager = world.Root().Add<LocalizeManager>();
    manager.Load();
    return manager;
  }
  ~LanguageTest() { unsetenv("LC_ALL"); }
  World world;
};

TEST_F(LanguageTest, IsThatOfTheDeviceAndCallsListeners) {
  // English is the answer as long as no manager exists.
  EXPECT_EQ(LocalizeManager::CurrentLanguage(), LanguageType::ENG);
  LocalizeManager& manager = Start("ko_KR.UTF-8");
  EXPECT_EQ(KeyValueStore::Get().GetText("LanguageType"), "KOR");
  std::vector<LanguageType> languages;
  Subscription subscription;
  // Each registration calls its listener at once, which gives the first two KOR. The second one
  // replaces the first in the same Subscription, so ENG arrives once. Changing to KOR, which is
  // already set, calls nobody.
  for (int i = 0; i < 2; ++i)
    manager.RegistLocalize(subscription, [&](LanguageType type) { languages.push_back(type); });
  manager.ChangeLanguage(LanguageType::KOR);
  manager.ChangeLanguage(LanguageType::ENG);
  EXPECT_EQ(languages, std::vector({LanguageType::KOR, LanguageType::KOR, LanguageType::ENG}));
  EXPECT_EQ(KeyValueStore::Get().GetText("LanguageType"), "ENG");
}

TEST_F(LanguageTest, IsKoreanOnlyForKoreanLocales) {
  // The language code has to match as a whole, up to the end, a dot or an underscore. "kok" is
  // Konkani and only begins with the same letters.
  for (const auto& [locale, language] : {std::pair("ko", LanguageType::KOR),
                                         {"ko.UTF-8", LanguageType::KOR},
                                         {"kok_IN", LanguageType::ENG},
                                         {"C", LanguageType::ENG}}) {
    setenv("LC_ALL", locale, true);
    EXPECT_EQ(LocalizeManager::GetSystemLanguage(), language) << locale;
  }
}

TEST_F(LanguageTest, MasksRudeWords) {
  const LocalizeManager& manager = Start("ja_JP");
  EXPECT_EQ(LocalizeManager::CurrentLanguage(), LanguageType::ENG);
  // Each character becomes one asterisk, so a Korean syllable of three bytes counts once. Case
  // does not matter, digits beside a word do not protect it, and Korean words are masked while the
  // language is English.
  EXPECT_EQ(manager.GetFilterString("xBITCHx 병신 셰프"), "x*****x ** 셰프");
  EXPECT_EQ(manager.GetFilterString("Shit4you 시발7"), "****4you **7");
  // These ordinary words contain the letters or syllables of a rude word, so a plain search for
  // parts of a text would mask them.
  for (const char* harmless : {"Akshita", "Scunthorpe", "Grape", "Therapist", "Janus", "건강간식", "혼자살아", "시발점",
                               "보지마", "불씨발견", "무지개쉐이크", "아저씨팔뚝", "맘충전소", "주니애미"})
    EXPECT_EQ(manager.GetFilterString(harmless), harmless);
}

TEST(LogManager, KeepsTheLatestMessagesOfEachLevel) {
  LoggedErrors quiet;
  World world;
  LogManager& manager = world.Root().Add<LogManager>();
  manager.Load();
  // A second Load must not make the manager listen twice, or "one" would be stored two times.
  manager.Load();
  LogError("one");
  // These are 301 warnings, from 0 to 300, and 300 are kept, so "0" is dropped and "1" becomes the
  // oldest. The error stays, because each level has its own list.
  for (int i = 0; i <= 300; ++i) LogManager::DebugLogWarning(std::to_string(i));
  EXPECT_EQ(manager.Messages(LogLevel::Error), std::deque<std::string>{"one\n[]"});
  EXPECT_EQ(manager.Messages(LogLevel::Warning).size(), 300u);
  EXPECT_EQ(manager.Messages(LogLevel::Warning).front(), "1\n[]");
}

}  // namespace
