#include "engine/sound/sound.h"

#include <SDL.h>
#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <deque>
#include <map>
#include <optional>
#include <thread>
#include <utility>

#include "engine/base/data.h"
#include "engine/base/log.h"
#include "engine/base/ranges.h"
#include "engine/base/sdl_version.h"
#include "engine/files/assets.h"
#include "engine/files/folders.h"
#include "engine/sound/sound_cache.h"
#include "engine/sound/synth_tune.h"

// A sound in assets/sounds/. Effects have a recipe, jingles and music have a tune.
struct SoundEntry {
  std::string name;
  synth::SoundRecipe recipe;
  std::optional<synth::Tune> tune;
  float length = 0;  // seconds
  bool IsMusic() const { return tune && tune->loop; }
  mutable std::weak_ptr<const SoundClip> clip;  // null while no Sound needs the clip
};

namespace synth {
RANGES(Tone, {"volume", 0, 10}, {"startTime", 0, 30}, {"pitch", 1, 20000}, {"bend", -60, 60}, {"bendTime", 0, 30},
       {"vibrato", 0, 24}, {"vibratoRate", 0, 100}, {"detune", -1200, 1200}, {"attack", 0, 30}, {"decay", 0.001, 30},
       {"sustain", 0, 1}, {"secondsUntilRelease", 0, 30}, {"release", 0, 30}, {"fm", 0, 100}, {"fmRatio", 0.01, 100},
       {"fmDecay", 0, 30}, {"cutoff", 20, 20000}, {"resonance", 0, 1}, {"sweep", -10, 10}, {"sweepTime", 0, 30},
       {"repetitions", 1, 500}, {"repetitionInterval", 0.001, 10}, {"intervalVariation", 0, 1},
       {"repetitionGain", 0, 2}, {"semitonesByRepetition", -60, 60})
RANGES(SoundRecipe, {"level", -60, 0}, {"pitch", 0.1, 10}, {"pitchVariation", 0, 24}, {"drive", 0, 20},
       {"reverbVolume", 0, 2}, {"reverbSeconds", 0.01, 10})
RANGES(Musician, {"level", -60, 20}, {"pan", -1, 1}, {"reverbVolume", 0, 2}, {"hold", 0.01, 2})
RANGES(Tune, {"level", -60, 0}, {"tempo", 20, 400}, {"beatsPerBar", 1, 16}, {"swing", 0.1, 0.9},
       {"endingSeconds", 0, 30}, {"reverbSeconds", 0.01, 10})
}  // namespace synth

namespace {
// Increase this number when you change the synthesiser. Then all cached sounds are computed again.
constexpr int synthVersion = 1;
constexpr float maxEffectSeconds = 30;

class Catalogue {
 public:
  static const Catalogue& Get() {
    static const Catalogue catalogue;
    return catalogue;
  }
  const SoundEntry* Find(std::string_view name) const {
    const auto entry = entries_.find(name);
    return entry == entries_.end() ? nullptr : &entry->second;
  }
  const auto& Entries() const { return entries_; }
  Samples Make(const SoundEntry& entry, std::stop_token stop = {}) const {
    return entry.tune ? synth::Render(*entry.tune, instruments_, entry.name, stop) : synth::Render(entry.recipe);
  }

  // Returns a hash of the sound's recipe or tune. If the hash changes, the cached samples are outdated.
  uint64_t HashOf(const SoundEntry& entry) const {
    const std::string text = entry.tune ? ToJson(*entry.tune) + ToJson(instruments_) : ToJson(entry.recipe);
    uint64_t hash = 14695981039346656037u + synthVersion;
    for (char c : text) hash = (hash ^ uint8_t(c)) * 1099511628211u;
    return hash;
  }

 private:
  Catalogue() {
    if (const auto file = DataFile::Load(AssetPath("sounds/instruments.json")); file && file->Root())
      Read(instruments_, *file->Root());
    std::vector<std::unique_ptr<DataFile>> files;
    std::map<std::string_view, const DataNode*> recipeNodes;
    for (const std::string& name : FindAssetNames("sounds/effects"))
      if (files.push_back(DataFile::Load(AssetPath("sounds/effects/" + name + ".json"))); files.back())
        if (const DataNode* root = files.back()->Root())
          for (const DataNode& node : *root)
            if (!recipeNodes.emplace(node.key, &node).second) node.ReportError("this sound exists already");
    for (const auto& [name, node] : recipeNodes) {
      SoundEntry& entry = entries_[std::string(name)];
      ReadRecipe(entry.recipe, *node, recipeNodes);
      entry.length = GetSoundSeconds(entry.recipe);
      if (entry.length <= 0) node->ReportError(fmt::format("\"{}\" has no \"tones\": it is silent", name));
      if (entry.length > maxEffectSeconds)
        node->ReportError(
            fmt::format("\"{}\" lasts {:.0f} seconds: {:.0f} are the most", name, entry.length, maxEffectSeconds)),
            entry.recipe.tones.clear(), entry.length = 0;
    }
    for (const std::string folder : {"sounds/jingles", "sounds/music"})
      for (const std::string& name : FindAssetNames(folder))
        if (const auto file = DataFile::Load(AssetPath(folder + "/" + name + ".json")); file && file->Root()) {
          SoundEntry& entry = entries_[name];
          Read(entry.tune.emplace(), *file->Root());
          entry.length = GetTuneSeconds(*entry.tune);
          synth::ReportTuneErrors(*entry.tune, instruments_, [&](std::string_view word, std::string_view error) {
            FindNodeWithWord(*file->Root(), word)->ReportError(fmt::format("\"{}\": {}", word, error));
          });
          if (entry.tune->musicians.empty() || entry.length <= 0) file->Root()->ReportError("it is silent");
        }
    for (auto& [name, entry] : entries_) entry.name = name;
  }

  // Returns the node that contains `word`, for the line number in an error message. Returns `node` if no node contains
  // `word`.
  static const DataNode* FindNodeWithWord(const DataNode& node, std::string_view word) {
    const auto isSeparator = [](char character) {
      return std::string_view(" |/+,").find(character) != std::string::npos;
    };
    for (const DataNode& child : node) {
      const std::string_view text = child.text;
      for (size_t start = text.find(word); start != std::string_view::npos; start = text.find(word, start + 1)) {
        const size_t end = start + word.size();
        const bool isWholeWord =
            (start == 0 || isSeparator(text[start - 1])) && (end == text.size() || isSeparator(text[end]));
        if (isWholeWord) return &child;
      }
      if (child.key == word) return &child;
      if (const DataNode* found = FindNodeWithWord(child, word); found != &child) return found;
    }
    return &node;
  }

  // Reads a recipe from `node`. The member "use" can name another recipe. Values that are missing in `node` are then
  // taken from the other recipe.
  static void ReadRecipe(synth::SoundRecipe& recipe, const DataNode& node,
                         const std::map<std::string_view, const DataNode*>& recipeNodes, int depth = 0) {
    if (const DataNode* use = node.Find("use"); use && use->IsText()) {
      constexpr int maxDepth = 8;  // a recipe could use itself
      const auto usedRecipe = recipeNodes.find(use->text);
      if (usedRecipe == recipeNodes.end() || depth > maxDepth)
        use->ReportError("there is no sound with this name");
      else
        ReadRecipe(recipe, *usedRecipe->second, recipeNodes, depth + 1);
    }
    Read(recipe, node);
  }

  std::map<std::string, SoundEntry, std::less<>> entries_;
  synth::Instruments instruments_;
};

SoundMixer& Mixer() {
  static SoundMixer mixer;
  return mixer;
}

// Stops the sound library ALSA from writing error messages to the terminal.
void IgnoreAudioLibraryError(const char*, int, const char*, int, const char*, ...) {}
void SilenceAudioLibraryErrors() {
  void* audioLibrary = SDL_LoadObject("libasound.so.2");
  void* setErrorHandler = audioLibrary ? SDL_LoadFunction(audioLibrary, "snd_lib_error_set_handler") : nullptr;
  if (setErrorHandler)
    reinterpret_cast<int (*)(decltype(&IgnoreAudioLibraryError))>(setErrorHandler)(&IgnoreAudioLibraryError);
}

class SoundSystem {
 public:
  struct Recorder {};
  explicit SoundSystem(Recorder) : secondsBetweenRetries_(0), isRecorder_(true), state_(State::Open) {
    MakeFolder(folder_);
  }
  explicit SoundSystem(double secondsBetweenRetries) : secondsBetweenRetries_(secondsBetweenRetries) {
    MakeFolder(folder_);
    SilenceAudioLibraryErrors();
    for (const auto& [name, entry] : Catalogue::Get().Entries())
      if (entry.IsMusic()) requests_.push_back({&entry, {}});
    SDL_AddEventWatch(&OnEvent, this);
    deviceThread_ = std::jthread([this](std::stop_token stop) { KeepDeviceOpen(stop); });
    synthThread_ = std::jthread([this](std::stop_token stop) { PrepareMusic(stop); });
  }
  ~SoundSystem() { SDL_DelEventWatch(&OnEvent, this); }
  bool HasNoDevice() const { return state_ == State::Silent; }
  bool IsPaused() const { return isPaused_; }
  void Pause(bool paused) {
    std::scoped_lock lock(mutex_);
    isPaused_ = paused;
    stateChanged_.notify_all();
  }

  // Returns the clip of a sound. The clip of a piece of music is empty at first: synthThread_ adds the samples later.
  std::shared_ptr<const SoundClip> Load(const SoundEntry& entry) {
    if (auto clip = entry.clip.lock()) return clip;
    auto clip = std::make_shared<SoundClip>();
    clip->isMusic = entry.IsMusic();
    entry.clip = clip;
    if (entry.IsMusic() && !isRecorder_) {
      std::scoped_lock lock(mutex_);
      requests_.push_front({&entry, clip});
      stateChanged_.notify_all();
    } else {
      LoadOrSynthesise(entry, clip.get(), {});
    }
    return clip;
  }

 private:
  enum class State : uint8_t { Unknown, Silent, Open };  // Unknown: hasn't tried to open a device yet

  using Clock = std::chrono::steady_clock;

  // Called for each event of SDL, on any thread. SDL3 doesn't tell which device was removed. So the device in use is
  // also opened again if the player unplugs another one.
  static int SDLCALL OnEvent(void* self, SDL_Event* event) {
    const bool isOutputRemoved = event->type == SDL_AUDIODEVICEREMOVED && !event->adevice.iscapture;
    if (isOutputRemoved) static_cast<SoundSystem*>(self)->isDeviceRemoved_ = true;
    return 0;
  }

  // Whether the device is open and still plays.
  bool IsDeviceWorking() const {
    if (!device_ || SDL_GetAudioDeviceStatus(device_) == SDL_AUDIO_STOPPED) return false;
    if (!IsSdl3InUse()) return true;
    // SDL3 can report a lost device as playing. So the device also counts as lost if SDL has sent an event about a
    // removed device, or if the device has requested no samples for some seconds.
    constexpr std::chrono::seconds maxTimeBetweenMixes{3};
    const bool isStuck = !isDevicePaused_ && Clock::now() - lastMixTime_.load() > maxTimeBetweenMixes;
    return !isDeviceRemoved_ && !isStuck;
  }

  // Opens the sound device. Tries again whenever there is no working device. Also pauses and continues it. Runs on
  // deviceThread_. Doesn't lock mutex_ while it calls SDL, because SDL may wait for the system's sound server. Threads
  // that need mutex_ would then wait, too, and the game would freeze.
  void KeepDeviceOpen(std::stop_token stop) {
    while (!stop.stop_requested()) {
      if (!IsDeviceWorking()) {
        if (device_) SDL_CloseAudioDevice(device_);
        isDeviceRemoved_ = false;
        device_ = OpenDevice();
        isDevicePaused_ = true;  // SDL opens it paused
        // Stops sound effects that were started while there was no device, because the player would hear them too late.
        if (device_ && state_ != State::Unknown) Mixer().StopUnloopedSounds();
        if (!device_ && state_ != State::Silent) LogWarning("there is no sound: {}", SDL_GetError());
        const std::scoped_lock lock(mutex_);
        state_ = device_ ? State::Open : State::Silent;
        stateChanged_.notify_all();
      }
      const auto mustChangePause = [this] { return device_ && isDevicePaused_ != isPaused_; };
      if (mustChangePause()) {
        lastMixTime_ = Clock::now();
        isDevicePaused_ = !isDevicePaused_;
        SDL_PauseAudioDevice(device_, isDevicePaused_);
      }
      std::unique_lock lock(mutex_);
      stateChanged_.wait_for(lock, stop, secondsBetweenRetries_, mustChangePause);
    }
    if (device_) SDL_CloseAudioDevice(device_);
    SDL_AudioQuit();
    SDL_TLSCleanup();  // frees this thread's error message
  }

  // Opens the sound device, or returns 0. Initialises SDL again, because the system's sound server may have been
  // restarted.
  SDL_AudioDeviceID OpenDevice() {
    if (SDL_AudioInit(driver_.empty() ? nullptr : driver_.c_str()) != 0) return 0;
    SDL_AudioSpec requested{}, obtained{};
    requested.freq = 48000;
    requested.format = AUDIO_F32SYS;
    requested.channels = 2;
    requested.samples = 1024;
    requested.callback = [](void* userdata, Uint8* out, int bytes) {
      auto& self = *static_cast<SoundSystem*>(userdata);
      self.lastMixTime_ = Clock::now();
      Mixer().Mix(reinterpret_cast<float*>(out), bytes / int(2 * sizeof(float)), self.rate_);
    };
    requested.userdata = this;
    const SDL_AudioDeviceID device =
        SDL_OpenAudioDevice(nullptr, 0, &requested, &obtained, SDL_AUDIO_ALLOW_FREQUENCY_CHANGE);
    if (device) rate_ = obtained.freq, driver_ = SDL_GetCurrentAudioDriver();
    return device;
  }

  // Adds the samples of a sound to `clip`. Computes the samples if they aren't in the cache. If `clip` is null, only
  // updates the cache.
  void LoadOrSynthesise(const SoundEntry& entry, SoundClip* clip, std::stop_token stop) {
    const Catalogue& catalogue = Catalogue::Get();
    const uint64_t hash = catalogue.HashOf(entry);
    const std::string path = folder_ + "/" + entry.name + ".samples";
    if (!clip && HasCachedSamples(path, hash)) return;
    std::optional<Samples> samples = ReadSamples(path, hash);
    if (!samples) {
      samples = catalogue.Make(entry, stop);
      if (stop.stop_requested()) return;
      WriteSamples(path, hash, *samples);
    }
    if (!clip) return;
    clip->samples = std::move(*samples);
    clip->ready.store(true, std::memory_order_release);
  }

  // Loads or computes the samples of all music, beginning with the music that was requested last. Runs on synthThread_.
  void PrepareMusic(std::stop_token stop) {
    while (!stop.stop_requested()) {
      ClipRequest next;
      {
        std::unique_lock lock(mutex_);
        if (!stateChanged_.wait(lock, stop, [this] { return state_ == State::Open && !requests_.empty(); })) return;
        next = std::move(requests_.front());
        requests_.pop_front();
      }
      LoadOrSynthesise(*next.entry, next.clip.lock().get(), stop);
    }
  }

  struct ClipRequest {
    const SoundEntry* entry;
    std::weak_ptr<SoundClip> clip;  // if null, the samples are only added to the cache
  };
  const std::string folder_ = GetCachePath("sounds");
  const std::chrono::duration<double> secondsBetweenRetries_;
  const bool isRecorder_ = false;
  std::string driver_;  // the first driver that worked; no other driver is used after that
  std::atomic<int> rate_ = 48000;
  std::atomic<State> state_ = State::Unknown;
  std::atomic<bool> isDeviceRemoved_ = false;        // whether SDL has reported the loss of a device
  std::atomic<Clock::time_point> lastMixTime_ = {};  // when the device last requested samples
  std::mutex mutex_;
  std::condition_variable_any stateChanged_;
  SDL_AudioDeviceID device_ = 0;  // only deviceThread_ uses this and isDevicePaused_
  bool isDevicePaused_ = true;
  std::atomic<bool> isPaused_ = false;  // whether the game wants a pause
  std::deque<ClipRequest> requests_;
  // The threads must be the last members, so that they end before the other members are destroyed.
  std::jthread deviceThread_, synthThread_;
};

// Returns null before StartSoundSystem or OpenRecorder is called, and after StopSoundSystem.
std::unique_ptr<SoundSystem>& GetSoundSystem() {
  // Creates the Catalogue and the Mixer first, so that they are destroyed after the sound system.
  const auto createObjectsThatOutliveSystem = [] {
    Catalogue::Get();
    Mixer();
  };
  createObjectsThatOutliveSystem();
  static std::unique_ptr<SoundSystem> soundSystem;
  return soundSystem;
}

bool IsAudioDeviceOpenOrOpening() { return GetSoundSystem() && !GetSoundSystem()->HasNoDevice(); }
}  // namespace

bool PlayingSound::IsPlaying() const { return Mixer().IsPlaying(id_); }
void PlayingSound::Stop(float fadeOutSeconds) const { Mixer().Stop(id_, fadeOutSeconds); }
void PlayingSound::SetVolume(float volume) const { Mixer().SetVolume(id_, volume); }
void PlayingSound::SetPitch(float pitch) const { Mixer().SetPitch(id_, pitch); }
void PlayingSound::SetMuted(bool muted) const { Mixer().SetMuted(id_, muted); }

Sound::Sound(std::string_view name) : catalogueEntry_(Catalogue::Get().Find(name)) {
  if (!catalogueEntry_)
    LogError("there is no sound \"{}\"", name);
  else if (IsAudioDeviceOpenOrOpening() && !catalogueEntry_->IsMusic())
    clip_ = GetSoundSystem()->Load(*catalogueEntry_);
}

float Sound::Length() const { return catalogueEntry_ ? catalogueEntry_->length : 0; }
bool Sound::IsMusicOrJingle() const { return catalogueEntry_ && catalogueEntry_->tune; }

PlayingSound Sound::Play(const SoundSettings& settings) const {
  if (!catalogueEntry_) return {};
  auto clip = clip_;
  if (!clip) {
    const bool canBeHeardLater = GetSoundSystem() && settings.loop;  // when a device is found
    const bool needsSamples = IsAudioDeviceOpenOrOpening() || canBeHeardLater;
    clip = needsSamples ? GetSoundSystem()->Load(*catalogueEntry_) : std::make_shared<const SoundClip>();
  }
  SoundSettings variedSettings = settings;
  if (catalogueEntry_->recipe.pitchVariation > 0) {
    // Doesn't use World::random, because sounds must not change the random events of the game.
    static uint32_t randomState = 1;
    randomState = randomState * 1664525 + 1013904223;
    const float randomNumber = float(int32_t(randomState)) / 2147483648.0f;  // from -1 to 1
    const float semitones = catalogueEntry_->recipe.pitchVariation * randomNumber;
    variedSettings.pitch *= std::exp2(semitones / 12);
  }
  const PlayingSound playingSound(Mixer().Play(std::move(clip), variedSettings));
  if (onSoundStarted) onSoundStarted(catalogueEntry_->name, variedSettings, playingSound);
  return playingSound;
}

decltype(Sound::onSoundStarted) Sound::onSoundStarted;

Samples Sound::MakeSamples() const { return catalogueEntry_ ? Catalogue::Get().Make(*catalogueEntry_) : Samples{}; }

std::vector<std::string> Sound::Names() {
  std::vector<std::string> names;
  for (const auto& [name, entry] : Catalogue::Get().Entries()) names.push_back(name);
  return names;
}

void StartSoundSystem(double secondsBetweenRetries) {
  Mixer().StopAll();
  std::unique_ptr<SoundSystem>& soundSystem = GetSoundSystem();
  soundSystem.reset();
  soundSystem = std::make_unique<SoundSystem>(secondsBetweenRetries);
}

void StopSoundSystem() { GetSoundSystem().reset(); }

void OpenRecorder() {
  Mixer().StopAll();
  GetSoundSystem() = std::make_unique<SoundSystem>(SoundSystem::Recorder{});
}

void MixForRecording(float* allSounds, float* musicOnly, int frameCount) {
  if (!GetSoundSystem()->IsPaused()) return Mixer().Mix(allSounds, frameCount, soundSampleRate, musicOnly);
  std::fill_n(allSounds, 2 * frameCount, 0.0f);
  std::fill_n(musicOnly, 2 * frameCount, 0.0f);
}

void SetSoundSystemPaused(bool paused) {
  if (GetSoundSystem()) GetSoundSystem()->Pause(paused);
}

size_t GetSoundMemoryBytes() {
  size_t bytes = 0;
  for (const auto& [name, entry] : Catalogue::Get().Entries())
    if (const auto clip = entry.clip.lock(); clip && clip->ready) bytes += clip->samples.data.size() * sizeof(int16_t);
  return bytes;
}
