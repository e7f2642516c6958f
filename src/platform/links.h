// Opens web pages and e-mails in other programs.
#pragma once

#include <string>

// Opens the address in another program, and returns whether this was possible. If the game has no window, only stores
// the address for GetLastLink.
bool OpenLink(const std::string& address);
const std::string& GetLastLink();  // the last address that was passed to OpenLink

// Replaces special characters by codes such as "%20" for use in a web address.
std::string EscapeLink(std::string_view text);
