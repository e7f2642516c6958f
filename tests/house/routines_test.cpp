// What the compiler gets wrong in routines, found in the source before it crashes for a player.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <regex>

namespace {

// Without comments, and with empty texts.
std::string ReadCode(std::istream&& file) {
  static const std::regex mute(R"re("(\\.|[^"\\])*"|//.*)re");
  std::string code;
  for (std::string line; std::getline(file, line);) code += std::regex_replace(line, mute, "\"\"") + '\n';
  return code;
}

// What the lambdas that stand inside of a co_await copy: "name" of [&call, name], "=" of [=]. Lambdas in the body of
// another one are its own affair.
std::vector<std::string> CopiedInWaits(const std::string& code) {
  static const std::regex lambda(R"([(,{]\s*\[([^\]]*)\]\s*[({])"), capture(R"([^,\s][^,]*)");
  std::vector<std::string> copied;
  constexpr auto here = std::regex_constants::match_continuous;
  for (size_t wait = code.find("co_await "); wait != std::string::npos; wait = code.find("co_await ", wait + 1)) {
    int depth = 0, body = 0;  // of the brackets; of those around a lambda's body, or 0
    for (size_t at = wait; depth >= 0 && (depth > 0 || code[at] != ';') && at < code.size(); ++at) {
      std::smatch found;
      if (body == 0 && std::regex_search(code.begin() + long(at), code.end(), found, lambda, here)) {
        const std::string captures = found[1];
        for (std::sregex_iterator each(captures.begin(), captures.end(), capture), end; each != end; ++each)
          if (!each->str().starts_with("&") && each->str() != "this") copied.push_back(each->str());
      }
      if (std::string_view("([{").find(code[at]) != std::string_view::npos) ++depth;
      if (code[at] == '{' && body == 0) body = depth;
      if (code[at] == '}' && body == depth) body = 0;
      if (std::string_view(")]}").find(code[at]) != std::string_view::npos) --depth;
    }
  }
  return copied;
}

// If the routine is stopped there, g++ 12 destroys the copies twice: whoever leaves at that moment sees a crash.
TEST(House, NobodyCopiesInsideOfAWait) {
  using testing::ElementsAre;
  const auto find = [](const char* code) { return CopiedInWaits(ReadCode(std::istringstream(code))); };
  EXPECT_THAT(find("co_await Until([name] { return !IsOpen(name); });"), ElementsAre("name"));
  EXPECT_THAT(find("x = co_await Done(\n    [=, &y](Call done) { Load(y, z, done); }, [&, text = Text(1)] {});"),
              ElementsAre("=", "text = Text(1)"));
  EXPECT_THAT(find("co_await Until([this, &name] { return list[name] || Any([name] {}); });  // not [name] {}\n"
                   "const auto isOver = [name] { return !IsOpen(name); };\n"
                   "co_await Until(isOver);\n"
                   "Listen([name] { co_await Seconds(times[0]); });"),
              ElementsAre());

  std::vector<std::string> wrong;
  for (const char* folder : {"src", "players", "samples", "tools", "tests", "benchmarks"})
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
      if (entry.path().extension() == ".cpp" || entry.path().extension() == ".h")
        for (const std::string& copy : CopiedInWaits(ReadCode(std::ifstream(entry.path()))))
          wrong.push_back(entry.path().string() + " copies " + copy);
  EXPECT_THAT(wrong, testing::IsEmpty());
}

}  // namespace
