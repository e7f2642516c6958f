// What the compiler gets wrong in routines, found in the source before it crashes for a player.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <regex>

namespace {

// Without comments, and with empty texts.
std::string ReadCode(std::istream&& file) {
  static const std::regex mute(R"re("(\\.|[^"\\])*"|'(\\.|[^'\\])'|//.*)re");
  std::string code;
  for (std::string line; std::getline(file, line);) code += std::regex_replace(line, mute, "\"\"") + '\n';
  return code;
}

// What is waited for from this place on, with empty bodies: those of lambdas are their own affair.
std::string ReadWait(const std::string& code, size_t at) {
  std::string wait;
  for (int brackets = 0, braces = 0; at < code.size() && brackets >= 0 && (braces > 0 || code[at] != ';'); ++at) {
    const char letter = code[at];
    if (letter == '}') --braces;
    if (braces == 0) {
      wait += letter;
      brackets += (letter == '(') - (letter == ')');
    }
    if (letter == '{') ++braces;
  }
  return wait;
}

// The captures of lambdas inside of a co_await that hold more than references and "this".
std::vector<std::string> CopiesInWaits(const std::string& code) {
  static const std::regex copying(R"([^\w\s)\]]\s*(\[(?!(\s*(&[^,\]]*|this)\s*,?)*\])[^({]*))");
  std::vector<std::string> copies;
  for (size_t at = code.find("co_await"); at != code.npos; at = code.find("co_await", at + 1)) {
    const std::string wait = ReadWait(code, at);
    for (std::sregex_iterator each(wait.begin(), wait.end(), copying), end; each != end; ++each)
      copies.push_back((*each)[1]);
  }
  return copies;
}

// If the routine is stopped there, g++ 12 destroys the copies twice: whoever leaves at that moment sees a crash.
TEST(House, NobodyCopiesInsideOfAWait) {
  const auto find = [](const char* code) { return CopiesInWaits(ReadCode(std::istringstream(code))); };
  for (const char* copying : {"co_await Until([name] { return !IsOpen(name); });",
                              "x = co_await Done(\n    [=, &y](Call done) { Load(y, z, done); });",
                              "co_await Both([&] { if (a) { b(); } }, [&, text = Text(1)]() mutable {});",
                              "co_await Until([name = names[0]] { return !IsOpen(name); });",
                              "if (co_await Ask(\"a;)\", ')', isNew ? [*this] { return 1; } : none)) return;"})
    EXPECT_EQ(find(copying).size(), 1) << copying;
  for (const char* fine :
       {"co_await Until([this, &name] { return list[name] || Any([name] {}); });  // not [name] {}",
        "const auto isOver = [name] { return !IsOpen(name); };\nco_await Until(isOver);",
        "Listen([name] { co_await Seconds(times[0]); }, [name] {});", "if (co_await answer == 1) Listen([name] {});"})
    EXPECT_THAT(find(fine), testing::IsEmpty()) << fine;

  std::vector<std::string> wrong;
  for (const char* folder : {"src", "players", "samples", "tools", "tests", "benchmarks"})
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
      if (entry.path().extension() == ".cpp" || entry.path().extension() == ".h")
        for (const std::string& copy : CopiesInWaits(ReadCode(std::ifstream(entry.path()))))
          wrong.push_back(entry.path().string() + " copies " + copy);
  EXPECT_THAT(wrong, testing::IsEmpty());
}

}  // namespace
