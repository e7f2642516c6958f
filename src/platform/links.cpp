#include "platform/links.h"

#include <SDL2/SDL.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>

namespace {
// The window library leaves pages to another program, and doesn't notice when that is missing.
bool HasOpener() {
  const char* path = std::getenv("PATH");
  for (std::string_view folders = path ? path : ""; !folders.empty();) {
    const std::string_view folder = folders.substr(0, folders.find(':'));
    if (access((std::string(folder) + "/xdg-open").c_str(), X_OK) == 0) return true;
    folders.remove_prefix(std::min(folders.size(), folder.size() + 1));
  }
  return false;
}

std::string& Last() {
  static std::string last;
  return last;
}
}  // namespace

bool OpenLink(const std::string& address) {
  Last() = address;
  return !SDL_WasInit(SDL_INIT_VIDEO) || (HasOpener() && SDL_OpenURL(address.c_str()) == 0);
}
const std::string& LastLink() { return Last(); }

std::string EscapeLink(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    const bool isPlain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
                         std::string_view("-_.~").find(c) != std::string_view::npos;
    escaped += isPlain ? std::string(1, c) : fmt::format("%{:02X}", uint8_t(c));
  }
  return escaped;
}
