// Opens web pages and e-mails in other programs.
#pragma once

#include <string>

// Returns false if no program can open the address. Without a window, as in tests, it only stores the address.
bool OpenLink(const std::string& address);
const std::string& GetLastLink();  // the last address that was passed to OpenLink

// Escapes special characters, so that the text can be a part of an address.
std::string EscapeLink(std::string_view text);
