// Opens everything below assets/ without playing, and reports what is wrong with it: file, line and fault.
#pragma once

#include <string>
#include <vector>

// What the loaders say, and what would lock or crash the game although it can be read.
std::vector<std::string> CheckAssets();

// The parts of it, which report through the log.
void CheckTables(const std::string& folder);  // all tables, the texts that their rows ask for, and the tuning record
void CheckPictures();
void CheckSounds();
void CheckClips();
void CheckTemplates();  // and particles
