#include "tools/shared/faults.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "tools/check/places.h"

Faults::Faults(LogLevel least, bool ofFiles)
    : listener_([this, least, ofFiles](LogLevel level, std::string_view text) {
        if (ofFiles && !Place::IsNamedIn(text)) return false;
        std::string fault = Place::Complete(text);
        if (level >= least && std::ranges::find(all_, fault) == all_.end()) all_.push_back(std::move(fault));
        return true;
      }) {}

void Faults::EndIfAny() const {
  if (all_.empty()) return;
  std::fflush(stdout);
  for (const std::string& fault : all_) std::fprintf(stderr, "%s\n", fault.c_str());
  std::fputs("Nothing was written.\n", stderr);
  std::exit(1);
}
