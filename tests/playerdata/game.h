// A fixture for tests: the game without screens, with a clock that the test sets, tables that it fills, and saves in a
// folder of its own. Start and Stop simulate the start and the end of the program, as often as needed.
#pragma once

#include <memory>
#include <vector>

#include "engine/base/data.h"
#include "engine/files/folders.h"
#include "engine/files/key_value_store.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "logged_errors.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/aes256_cipher.h"
#include "playerdata/saving/game_callbacks.h"
#include "tables/game_config_manager.h"
#include "tables/table.h"

struct GameFixture {
  GameFixture() {
    for (const TableKind& kind : TableKind::All()) tables.emplace_back(kind.create())->Initialize();
  }
  ~GameFixture() {
    world = nullptr;
    KeyValueStore::Get().Close();
  }

  // Fills a table from JSON in the form of its file.
  template <class Table>
  void FillTable(const std::string& json) {
    Read(*Table::Instance(), *DataFile::Parse(json, "table")->Root());
    Table::Instance()->Initialize();
  }

  void Start() {
    KeyValueStore::Get().Open(GetDataPath("store"));
    world = std::make_unique<World>();
    world->Root().Add<TimeManager>().clock = {[this] { return 1546300800 + now + world->time.real; },
                                              [this] { return zone; }, [] { return 0.0; }};
    world->Root().Add<GameConfigManager>();
    world->Root().Add<UserDataManager>().Load();
    world->Root().Add<UserScheduleManager>();
    Session::Current().GameStep = GameStep::OutGame;
    Session::Current().IsLoading = false;
  }
  void LoadComplete() {
    UserDataManager::Instance()->LoadComplete();
    UserScheduleManager::Instance()->LoadComplete();
  }
  void Stop() {
    world->Quit();
    Kill();
  }
  void Kill() {  // simulates a killed program: everything that wasn't written to the disk is lost
    now += world->time.real;
    world = nullptr;
    KeyValueStore::Get().Close();
  }

  // These functions read and write saved parts while the game is stopped, for example like another build of the game.
  static std::string GetSaveKey() { return ReadFile(GetDataPath("store.key")).value_or("").substr(0, 32); }
  static std::string ReadSavedPart(const std::string& part) {
    KeyValueStore store;
    store.Open(GetDataPath("store"));
    return AES256Cipher::AES_decrypt(store.GetText(part), GetSaveKey()).value_or("");
  }
  static void WriteSavedPart(const std::string& part, const std::string& json) {
    KeyValueStore store;
    store.Open(GetDataPath("store"));
    store.SetText(part, *AES256Cipher::AES_encrypt(json, GetSaveKey()));
    store.FlushAndWait();
  }

  LoggedErrors reports;
  CallbackRecorder callbackRecorder;
  TemporaryFolders folders;
  // The time in UTC at the start, in seconds; afterwards the clock follows the world's time.
  double now = 100 * TimeManager::Day + 0.5;
  // The time zone in seconds ahead of UTC; never 0, so that tests notice if the game confuses local time and UTC.
  double zone = -5 * TimeManager::Hour;
  std::vector<std::unique_ptr<ITable>> tables;
  std::unique_ptr<World> world;
};
