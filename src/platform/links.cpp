/*
 * Remembers each requested address in one static string, then passes it unescaped to SDL if video
 * is initialised and xdg-open is found in PATH.
 */
#include "platform/links.h"

#include <SDL2/SDL.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>

namespace {
// SDL_OpenURL needs the program xdg-open, but reports no error if the program is missing.
bool HasXdgOpen() {
  const char* path = std::getenv("PATH");
  for (std::string_view remainingFolders = path ? path : ""; !remainingFolders.empty();) {
    const std::string_view folder = remainingFolders.substr(0, remainingFolders.find(':'));
    const std::string program = std::string(folder) + "/xdg-open";
    const bool canExecute = access(program.c_str(), X_OK) == 0;
    if (canExecute) return true;
    // The last folder has no colon after it, so the minimum stops the removal at the end:
    // "/usr/bin:/bin" loses 9 characters, then 4.
    remainingFolders.remove_prefix(std::min(remainingFolders.size(), folder.size() + 1));
  }
  return false;
}

std::string& LastAddress() {
  static std::string address;
  return address;
}
}  // namespace

bool OpenLink(const std::string& address) {
  LastAddress() = address;
  return !SDL_WasInit(SDL_INIT_VIDEO) || (HasXdgOpen() && SDL_OpenURL(address.c_str()) == 0);
}
// The reference stays valid, but its text changes with the next OpenLink.
const std::string& GetLastLink() { return LastAddress(); }

std::string EscapeLink(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    // Also escapes ":" and "/", so pass a single part, not a whole address.
    const bool isPlain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
                         std::string_view("-_.~").find(c) != std::string_view::npos;
    // The cast keeps bytes above 127 positive: "é" in UTF-8 becomes "%C3%A9".
    escaped += isPlain ? std::string(1, c) : fmt::format("%{:02X}", uint8_t(c));
  }
  return escaped;
}
