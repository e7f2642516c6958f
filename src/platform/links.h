// Pages and mails that open outside of the game.
#pragma once

#include <string>

// False if nothing here can open it. Without a window it is only remembered.
bool OpenLink(const std::string& address);
const std::string& LastLink();

std::string EscapeLink(std::string_view text);  // as a part of an address
