// One diner on two computers in far zones. Each is a whole program of its own, which sleeps, stands open or loses its
// power while the other one is played.
#include <fmt/ranges.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>
#include <set>

#include "engine/base/data.h"
#include "engine/base/encoding.h"
#include "engine/base/random.h"
#include "foundation/runtime/popups.h"
#include "platform/save_cloud.h"
#include "program.h"
#include "tests/net/servers_in_memory.h"

namespace {
// What the test and a computer say to each other.
using Words = std::vector<std::string>;
void Say(int socket, const Words& words) {
  const std::string text = WriteText(words);
  const size_t size = text.size();
  EXPECT_EQ(write(socket, &size, sizeof size), ssize_t(sizeof size));
  for (size_t at = 0; at < size;) {
    const ssize_t count = write(socket, text.data() + at, size - at);
    if (count <= 0) return;
    at += size_t(count);
  }
}
Words Hear(int socket) {
  size_t size = 0;
  if (read(socket, &size, sizeof size) != ssize_t(sizeof size)) return {};
  std::string text(size, ' ');
  for (size_t at = 0; at < size;) {
    const ssize_t count = read(socket, text.data() + at, size - at);
    if (count <= 0) return {};
    at += size_t(count);
  }
  Words words;
  Read(words, *DataFile::Parse(text, "words", DataStyle::Save)->Root(), DataStyle::Save);
  return words;
}

struct Computer : Program {
  Computer(int socket, double hoursAhead) : socket(socket) {
    zone = hoursAhead * TimeManager::Hour;
    transport = [this](const ServerRequest& letter, auto answered) {
      if (Time() < networkFrom) return answered({.error = "no network"});
      Words question{"ask", std::string(letter.question.name), letter.file ? ToBase64(letter.file->bytes) : ""};
      for (const auto& [name, value] : letter.form) question.insert(question.end(), {name, value});
      Say(this->socket, question);
      const Words answer = Hear(this->socket);
      answered({.text = answer.at(0), .status = 200});
    };
  }
  void TestBody() override {}

  double Time() const { return now + (world ? world->time.real : 0); }
  void Play(double seconds, double frame = 0.1) {
    for (const double end = Time() + seconds; Time() < end;) {
      if (IsPopupOpen("UIPopup_PackageRecommend")) ClosePopup("UIPopup_PackageRecommend");
      world->Frame(frame);
      Store::Get().FlushAndWait();
    }
  }
  // Follows the badge. Answers whose diners he had to choose from, the one with the badge first.
  Words Answer() {
    Words asked;
    for (int quiet = 0; quiet < 250; ++quiet) {
      Play(0.1);
      for (const std::string popup : {"UIPopup_DeviceChange", "UIPopup_GameDataSelect"}) {
        if (!IsShown(popup)) continue;
        Play(1);
        const bool isHere = IsShown(popup + "/localDataInfo/go_Newest");
        for (const char* card :
             {isHere ? "/localDataInfo" : "/serverDataInfo", isHere ? "/serverDataInfo" : "/localDataInfo"})
          asked.push_back(IsShown(popup + card) ? world->Root().Find<Label>(popup + card + "/text_Name")->text : "");
        Tap(popup + (isHere ? "/Keep" : "/Take"));
        Play(1);
        if (IsShown("UIPopup_GeneralConfirm/Yes")) Tap("UIPopup_GeneralConfirm/Yes");
        while (IsShown(popup)) Play(0.1);
        quiet = 0;
      }
      if (IsShown("buttonLoginGPG")) Play(1), Tap("buttonLoginGPG");
    }
    return asked;
  }

  void Serve() {
    for (Words order = Hear(socket); !order.empty(); order = Hear(socket)) {
      const std::string& what = order[0];
      const double time = std::stod(order[1]);
      Words answer;
      if (what == "come") {
        networkFrom = std::stod(order[2]);
        now = time - (world ? world->time.real : 0);
        if (!world) Start();
        Play(0.2);
        Input::Get().Tap({1, 1});
        answer = Answer();
      } else if (what == "play") {
        UserDataManager::SetName(order[2]);
        for (int i = 0; i < 5; ++i) Play(5), Input::Get().Tap({1, 1});
      } else if (what == "look away") {
        UserDataSaveCloud::Instance()->SaveToServer(0);  // as whenever another window comes to the front
        Play(1);
      } else if (what == "stand open") {
        world->time.scale = 0;  // nobody watches
        Play(time - Time(), TimeManager::Minute);
        world->time.scale = 1;
      } else if (what == "close") {
        Close();
      } else if (what == "lose power") {
        world = nullptr;
        Store::Get().Close();
      }
      answer.insert(answer.begin(), {"done", std::to_string(Time()), world ? UserDataManager::Name() : ""});
      Say(socket, answer);
    }
    _exit(HasFailure());
  }

  const int socket;
  double networkFrom = 0;
  ServersInMemory settings;  // the servers themselves are elsewhere
};

struct Computers : testing::Test {
  Computers() {
    if (access("/dev/shm", W_OK) == 0) setenv("TMPDIR", "/dev/shm", 0);  // they wait for their disks often
    for (int i = 0; i < 2; ++i) {
      int ends[2];
      EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
      sockets[i] = ends[0];
      if ((programs[i] = fork()) == 0) {
        for (int k = 0; k <= i; ++k) close(sockets[k]);
        Computer(ends[1], i == 0 ? 9 : -5).Serve();
      }
      close(ends[1]);
    }
  }
  ~Computers() override {
    for (int i = 0; i < 2; ++i) {
      close(sockets[i]);
      int result = 0;
      waitpid(programs[i], &result, 0);
      EXPECT_EQ(result, 0);
    }
  }
  Words Tell(int computer, const std::string& what, const std::string& more = "") {
    Say(sockets[computer], {what, std::to_string(time), more});
    for (Words words = Hear(sockets[computer]); !words.empty(); words = Hear(sockets[computer])) {
      if (words[0] == "done") return time = std::max(time, std::stod(words[1])), words;
      GameServer::Form form;
      for (size_t i = 3; i < words.size(); i += 2) form.emplace(words[i], words[i + 1]);
      Say(sockets[computer], {server.HandleRequest(words[1], form, FromBase64(words[2]).value_or("")).value_or("")});
    }
    return {"", "", ""};
  }

  double time = 1'800'000'000;
  int sockets[2];
  pid_t programs[2];
  GameServer server{":memory:", [this] { return time; }};
};

// What was played has a number, which is the diner's name from then on.
TEST_F(Computers, WhoFollowsTheBadgeLosesNothingThatHeDidLast) {
  bool isOpen[2] = {};  // else it sleeps, or is off
  std::map<std::string, std::set<int>> history;
  const auto last = [&history](const std::string& name) { return history[name].empty() ? 0 : *history[name].rbegin(); };
  constexpr double never = 1e9;
  Random random(14);
  std::string story;
  int played = 0;
  bool isSent = false;
  for (int visit = 0; visit < 12 && !HasFailure(); ++visit) {
    const int i = visit < 2 ? visit : random.Int(0, 2);
    const double late[] = {0, 0, 10, never};  // seconds until there is a network
    const double wait = visit < 2 ? 0 : late[random.Int(0, 4)];
    const Words come = Tell(i, "come", std::to_string(time + wait));
    const std::string& name = come[2];
    story += fmt::format("\n  {:.1f}: on {}, with a network after {} s: {};", time / TimeManager::Day, i, wait,
                         fmt::join(come, " "));
    for (size_t choice = 3; choice + 1 < come.size(); choice += 2)
      EXPECT_GE(last(come[choice]), last(come[choice + 1])) << "the badge is wrong" << story;
    EXPECT_TRUE(!isSent || wait == never || history[name].contains(played)) << "nobody has told him" << story;

    history[std::to_string(++played)] = history[name];
    history[std::to_string(played)].insert(played);
    Tell(i, "play", std::to_string(played));
    constexpr const char* ends[] = {"lose power", "close", "look away", "look away"};
    const int end = random.Int(0, 4);
    Tell(i, ends[end]);
    isOpen[i] = end == 3;
    isSent = end > 0 && wait != never;
    story += fmt::format(" {}, then {}", played, end);
    time += random.Chance(0.3f) ? 2 * TimeManager::Minute : random.Int(1, 30) * TimeManager::Hour / 2;
    for (int k = 0; k < 2; ++k)
      if (isOpen[k]) {
        Tell(k, "stand open");
        if (random.Chance(0.4f)) Tell(k, "close"), isOpen[k] = false, story += fmt::format(", {} shuts down", k);
      }
  }
}
}  // namespace
