// Writes files that all users may read.
#pragma once

#include <map>
#include <string>

// Writes all files, given as path and content. If one of them can't be written, none is changed, and the program ends
// with the reason. Creates missing folders.
void WriteAllFiles(const std::map<std::string, std::string>& files);
