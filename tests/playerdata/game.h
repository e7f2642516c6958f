// A fixture: the game without screens, with a clock that the test sets, tables that it fills, and saves in a folder of
// their own. Start and Stop play the program's start and end as often as one likes.
#pragma once

#include <memory>
#include <vector>

#include "engine/base/data.h"
#include "engine/files/folders.h"
#include "engine/files/store.h"
#include "foundation/runtime/session.h"
#include "foundation/runtime/time_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/owned/user_schedule_manager.h"
#include "playerdata/saving/aes256_cipher.h"
#include "playerdata/saving/hooks.h"
#include "reports.h"
#include "tables/game_config_manager.h"
#include "tables/table.h"

struct Game {
  Game() {
    for (const TableKind& kind : TableKind::All()) tables.emplace_back(kind.create())->Initialize();
  }
  ~Game() {
    world = nullptr;
    Store::Get().Close();
  }

  // Rows in the form of the table's file.
  template <class Table>
  void Fill(const std::string& json) {
    Read(*Table::Instance(), *DataFile::Parse(json, "table")->Root());
    Table::Instance()->Initialize();
  }

  void Start() {
    Store::Get().Open(DataFolder("store"));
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
  void Kill() {  // what was not on its way to the disk is lost
    now += world->time.real;
    world = nullptr;
    Store::Get().Close();
  }

  // Between a stop and a start: what a save holds, and what another build may have saved.
  static std::string Key() { return ReadFile(DataFolder("store.key")).value_or("").substr(0, 32); }
  static std::string Saved(const std::string& part) {
    Store store;
    store.Open(DataFolder("store"));
    return AES256Cipher::AES_decrypt(store.GetText(part), Key()).value_or("");
  }
  static void Plant(const std::string& part, const std::string& json) {
    Store store;
    store.Open(DataFolder("store"));
    store.SetText(part, *AES256Cipher::AES_encrypt(json, Key()));
    store.FlushAndWait();
  }

  Reports reports;
  HookRecorder hooks;
  TemporaryFolders folders;
  double now = 100 * TimeManager::Day + 0.5;  // the game clock at the start, by UTC; it then follows the world
  double zone = -5 * TimeManager::Hour;       // so many seconds are the clocks ahead of it; never 0, or nobody would
                                              // see where the game takes one time for the other
  std::vector<std::unique_ptr<ITable>> tables;
  std::unique_ptr<World> world;
};
