#include "platform/links.h"

#include <SDL2/SDL.h>
#include <fmt/format.h>

namespace {
std::string& Last() {
  static std::string last;
  return last;
}
}  // namespace

bool OpenLink(const std::string& address) {
  Last() = address;
  return !SDL_WasInit(SDL_INIT_VIDEO) || SDL_OpenURL(address.c_str()) == 0;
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
