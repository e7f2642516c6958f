// Writes files that others may read, too.
#pragma once

#include <map>
#include <string>

// By their paths: all of them, or none and the program ends with the reason. Missing folders are made.
void WriteAll(const std::map<std::string, std::string>& files);
