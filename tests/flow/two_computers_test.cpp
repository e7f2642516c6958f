// One save on two computers in different time zones. Each computer is a process with the whole program. While the
// player uses one, the other one sleeps, stays open or loses its power.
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
// A message between the test and the process of a computer.
using Message = std::vector<std::string>;
void SendMessage(int socket, const Message& message) {
  const std::string text = ToJson(message);
  const size_t size = text.size();
  EXPECT_EQ(write(socket, &size, sizeof size), ssize_t(sizeof size));
  for (size_t position = 0; position < size;) {
    const ssize_t count = write(socket, text.data() + position, size - position);
    if (count <= 0) return;
    position += size_t(count);
  }
}
Message ReceiveMessage(int socket) {
  size_t size = 0;
  if (read(socket, &size, sizeof size) != ssize_t(sizeof size)) return {};
  std::string text(size, ' ');
  for (size_t position = 0; position < size;) {
    const ssize_t count = read(socket, text.data() + position, size - position);
    if (count <= 0) return {};
    position += size_t(count);
  }
  Message message;
  Read(message, *DataFile::Parse(text, "message", DataSource::Save)->Root(), DataSource::Save);
  return message;
}

struct Computer : ProgramTest {
  Computer(int socket, double hoursAhead) : socket(socket) {
    zone = hoursAhead * TimeManager::Hour;
    transport = [this](const ServerRequest& request, auto onResponse) {
      if (GetTime() < networkStart) return onResponse({.error = "no network"});
      Message message{"request", std::string(request.endpoint.name), request.file ? ToBase64(request.file->bytes) : ""};
      for (const auto& [name, value] : request.form) message.insert(message.end(), {name, value});
      SendMessage(this->socket, message);
      const Message response = ReceiveMessage(this->socket);
      onResponse({.text = response.at(0), .status = 200});
    };
  }
  void TestBody() override {}

  double GetTime() const { return clockOffset + (world ? world->time.real : 0); }
  void RunFor(double seconds, double frameSeconds = 0.1) {
    for (const double end = GetTime() + seconds; GetTime() < end;) {
      if (IsPopupOpen("UIPopup_PackageRecommend")) ClosePopup("UIPopup_PackageRecommend");
      world->PlayFrame(frameSeconds);
      KeyValueStore::Get().FlushAndWait();
    }
  }
  // Answers all popups in which the player chooses a save. He always chooses the one with the "newest" badge. Returns
  // for each popup which save has the badge, "local", "server" or "none", and the names of the chosen and the other
  // save.
  Message ChooseNewestSaves() {
    Message choices;
    for (int framesWithoutPopup = 0; framesWithoutPopup < 250; ++framesWithoutPopup) {
      RunFor(0.1);
      for (const std::string popup : {"UIPopup_DeviceChange", "UIPopup_GameDataSelect"}) {
        if (!IsShown(popup)) continue;
        RunFor(1);
        const bool isLocalNewest = IsShown(popup + "/localDataInfo/go_Newest");
        const bool isServerNewest = IsShown(popup + "/serverDataInfo/go_Newest");
        choices.emplace_back(isLocalNewest ? "local" : isServerNewest ? "server" : "none");
        for (const char* card : {isLocalNewest ? "/localDataInfo" : "/serverDataInfo",
                                 isLocalNewest ? "/serverDataInfo" : "/localDataInfo"})
          choices.push_back(IsShown(popup + card) ? world->Root().Find<Label>(popup + card + "/text_Name")->text : "");
        Tap(popup + (isLocalNewest ? "/keepLocalButton" : "/Take"));
        RunFor(1);
        if (IsShown("UIPopup_GeneralConfirm/Yes")) Tap("UIPopup_GeneralConfirm/Yes");
        while (IsShown(popup)) RunFor(0.1);
        framesWithoutPopup = 0;
      }
      if (IsShown("buttonLoginGPG")) RunFor(1), Tap("buttonLoginGPG");
    }
    return choices;
  }

  void ExecuteCommands() {
    for (Message command = ReceiveMessage(socket); !command.empty(); command = ReceiveMessage(socket)) {
      const std::string& action = command[0];
      const double time = std::stod(command[1]);
      Message response;
      if (action == "open") {
        networkStart = std::stod(command[2]);
        clockOffset = time - (world ? world->time.real : 0);
        if (!world) Start();
        RunFor(0.2);
        Input::Get().Tap({1, 1});
        response = ChooseNewestSaves();
      } else if (action == "play") {
        UserDataManager::SetName(command[2]);
        for (int i = 0; i < 5; ++i) RunFor(5), Input::Get().Tap({1, 1});
      } else if (action == "switch window") {
        // The game also does this when another window gets the focus.
        UserDataSaveCloud::Instance()->SaveToServer(UploadPurpose::OtherDevices);
        RunFor(1);
      } else if (action == "stay open") {
        world->time.scale = 0;  // the game is paused, so that it runs faster
        RunFor(time - GetTime(), TimeManager::Minute);
        world->time.scale = 1;
      } else if (action == "close") {
        CloseProgram();
      } else if (action == "lose power") {
        world = nullptr;
        KeyValueStore::Get().Close();
      }
      response.insert(response.begin(), {"done", std::to_string(GetTime()), world ? UserDataManager::Name() : ""});
      SendMessage(socket, response);
    }
  }

  const int socket;
  double networkStart = 0;
  ServersInMemory settings;  // only for the settings; the servers run in the process of the test
};

struct Computers : testing::Test {
  Computers() {
    for (int i = 0; i < 2; ++i) {
      int socketPair[2];
      EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, socketPair), 0);
      sockets[i] = socketPair[0];
      if ((programs[i] = fork()) == 0) {
        for (int k = 0; k <= i; ++k) close(sockets[k]);
        Computer(socketPair[1], i == 0 ? 9 : -5).ExecuteCommands();  // its destructor removes its folders
        _exit(HasFailure());
      }
      close(socketPair[1]);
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
  Message Execute(int computer, const std::string& action, const std::string& parameter = "") {
    SendMessage(sockets[computer], {action, std::to_string(time), parameter});
    for (Message message = ReceiveMessage(sockets[computer]); !message.empty();
         message = ReceiveMessage(sockets[computer])) {
      if (message[0] == "done") return time = std::max(time, std::stod(message[1])), message;
      GameServer::Form form;
      for (size_t i = 3; i < message.size(); i += 2) form.emplace(message[i], message[i + 1]);
      SendMessage(sockets[computer],
                  {server.HandleRequest(message[1], form, FromBase64(message[2]).value_or("")).value_or("")});
    }
    return {"", "", ""};
  }

  double time = 1'800'000'000;
  int sockets[2];
  pid_t programs[2];
  GameServer server{":memory:", [this] { return time; }};
};

// Each play session has a number, and names the save after it. So `history` shows which sessions a save contains.
TEST_F(Computers, TheNewestBadgeIsAlwaysOnTheSaveWithTheLatestSession) {
  bool isOpen[2] = {};  // otherwise the computer sleeps or is switched off
  std::map<std::string, std::set<int>> history;
  const auto getLatestSession = [&history](const std::string& name) {
    return history[name].empty() ? 0 : *history[name].rbegin();
  };
  constexpr double neverOnline = 1e9;
  Random random(18);
  std::string trace;
  int lastSession = 0;
  bool isUploaded = false;
  std::set<std::string> savesWithBadge;
  for (int turn = 0; turn < 12 && !HasFailure(); ++turn) {
    const int computer = turn < 2 ? turn : random.Int(0, 2);
    const double networkDelays[] = {0, 0, 10, neverOnline};  // seconds until the network is available
    const double networkDelay = turn < 2 ? 0 : networkDelays[random.Int(0, 4)];
    const Message response = Execute(computer, "open", std::to_string(time + networkDelay));
    const std::string& saveName = response[2];
    trace += fmt::format("\n  {:.1f}: on {}, with a network after {} s: {};", time / TimeManager::Day, computer,
                         networkDelay, fmt::join(response, " "));
    for (size_t choice = 3; choice + 2 < response.size(); choice += 3) {
      savesWithBadge.insert(response[choice]);
      EXPECT_EQ(response[choice] == "none", response[choice + 2].empty()) << "no save has the badge" << trace;
      EXPECT_GE(getLatestSession(response[choice + 1]), getLatestSession(response[choice + 2]))
          << "the badge is on the older save" << trace;
    }
    EXPECT_TRUE(!isUploaded || networkDelay == neverOnline || history[saveName].contains(lastSession))
        << "the newest save wasn't offered" << trace;

    history[std::to_string(++lastSession)] = history[saveName];
    history[std::to_string(lastSession)].insert(lastSession);
    Execute(computer, "play", std::to_string(lastSession));
    constexpr const char* exits[] = {"lose power", "close", "switch window", "switch window"};
    const int exit = random.Int(0, 4);
    Execute(computer, exits[exit]);
    isOpen[computer] = exit == 3;
    isUploaded = exit > 0 && networkDelay != neverOnline;
    trace += fmt::format(" {}, then {}", lastSession, exit);
    time += random.Chance(0.3f) ? 2 * TimeManager::Minute : random.Int(1, 30) * TimeManager::Hour / 2;
    for (int other = 0; other < 2; ++other)
      if (isOpen[other]) {
        Execute(other, "stay open");
        if (random.Chance(0.4f))
          Execute(other, "close"), isOpen[other] = false, trace += fmt::format(", {} shuts down", other);
      }
  }
  // A new computer has no save yet, so its first choice has no badge.
  if (!HasFailure()) {
    EXPECT_THAT(savesWithBadge, testing::UnorderedElementsAre("local", "server", "none")) << trace;
  }
}
}  // namespace
