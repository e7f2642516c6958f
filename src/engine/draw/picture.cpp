/*
 * Loads each picture once by its name and keeps it. Load searches the map first; for a new name it
 * adds a Picture and its art at the same index, so later calls return the same object. Nothing
 * here locks, so a call that adds a picture must not overlap with others.
 */
#include <deque>
#include <unordered_map>

#include "engine/base/log.h"
#include "engine/draw/picture_store.h"

namespace {
ArtSource MakeMissingPictureSign() {
  return {R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 60 60" width="60" height="60">
<circle cx="30" cy="30" r="26" fill="#ff6ec7" stroke="#3b2a20" stroke-width="5"/>
<path d="M21 24 C21 12 40 12 40 24 C40 31 30 31 30 38" fill="none" stroke="#fff" stroke-width="6" stroke-linecap="round"/>
<circle cx="30" cy="47" r="4" fill="#fff"/></svg>)",
          {60, 60}};
}

// Lets the map be searched with a string_view, without building a std::string for each lookup.
struct NameHash {
  using is_transparent = void;
  size_t operator()(std::string_view name) const { return std::hash<std::string_view>()(name); }
};
}  // namespace

struct PictureStore::All {
  std::deque<Picture> pictures;  // a deque, because pictures must never move in memory
  std::vector<ArtSource> sources;
  std::unordered_map<std::string, const Picture*, NameHash, std::equal_to<>> picturesByName;
};

PictureStore::All& PictureStore::Get() {
  static All all;
  return all;
}

// The reference holds only until a new picture is loaded, because the vector may move its elements
// when it grows.
const ArtSource& PictureStore::Source(int index) { return Get().sources[size_t(index)]; }

const Picture& PictureStore::Load(std::string_view name) {
  All& store = Get();
  if (const auto found = store.picturesByName.find(name); found != store.picturesByName.end()) return *found->second;
  ArtSource source;
  if (std::optional<ArtSource> art = FindArt(name); art && art->size.x > 0 && art->size.y > 0) {
    source = std::move(*art);
  } else {
    LogError("there is no picture \"{}\"", name);
    source = MakeMissingPictureSign();
  }
  Picture& picture = store.pictures.emplace_back();
  picture.name_ = name;
  picture.size_ = source.size;
  picture.pivot_ = source.pivot;
  picture.border_ = source.border;
  // Read before the push, so it is the place that the art gets: 0 for the first picture.
  picture.index_ = int(store.sources.size());
  store.sources.push_back(std::move(source));
  // Names without art are kept too, so each is logged only once.
  store.picturesByName.emplace(name, &picture);
  return picture;
}

const Picture& Picture::Load(std::string_view name) { return PictureStore::Load(name); }
