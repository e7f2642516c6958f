// Searches the source for code in routines that the compiler translates incorrectly.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <regex>

namespace {

// Returns the code without comments, and with empty strings.
std::string ReadCode(std::istream&& file) {
  static const std::regex commentsAndStrings(R"re("(\\.|[^"\\])*"|'(\\.|[^'\\])'|//.*)re");
  std::string code;
  for (std::string line; std::getline(file, line);) code += std::regex_replace(line, commentsAndStrings, "\"\"") + '\n';
  return code;
}

// Returns the expression behind the co_await at the given position. The bodies of lambdas are left out, because they
// are functions of their own.
std::string ReadAwaitedExpression(const std::string& code, size_t position) {
  std::string expression;
  for (int brackets = 0, braces = 0; position < code.size() && brackets >= 0 && (braces > 0 || code[position] != ';');
       ++position) {
    const char letter = code[position];
    if (letter == '}') --braces;
    if (braces == 0) {
      expression += letter;
      brackets += (letter == '(') - (letter == ')');
    }
    if (letter == '{') ++braces;
  }
  return expression;
}

// Returns the captures of lambdas in awaited expressions that copy something other than `this`.
std::vector<std::string> FindCopyingCaptures(const std::string& code) {
  static const std::regex copyingCapture(R"([^\w\s)\]]\s*(\[(?!(\s*(&[^,\]]*|this)\s*,?)*\])[^({]*))");
  std::vector<std::string> captures;
  for (size_t position = code.find("co_await"); position != code.npos; position = code.find("co_await", position + 1)) {
    const std::string expression = ReadAwaitedExpression(code, position);
    for (std::sregex_iterator match(expression.begin(), expression.end(), copyingCapture), end; match != end; ++match)
      captures.push_back((*match)[1]);
  }
  return captures;
}

// If a routine is stopped while it waits, g++ 12 destroys copied captures of the awaited expression twice, which
// crashes the game.
TEST(Routines, CaptureNoCopiesInAwaitedExpressions) {
  const auto findInCode = [](const char* code) { return FindCopyingCaptures(ReadCode(std::istringstream(code))); };
  for (const char* wrongCode : {"co_await Until([name] { return !IsOpen(name); });",
                                "x = co_await Done(\n    [=, &y](Call done) { Load(y, z, done); });",
                                "co_await Both([&] { if (a) { b(); } }, [&, text = Text(1)]() mutable {});",
                                "co_await Until([name = names[0]] { return !IsOpen(name); });",
                                "if (co_await Ask(\"a;)\", ')', isNew ? [*this] { return 1; } : none)) return;"})
    EXPECT_EQ(findInCode(wrongCode).size(), 1) << wrongCode;
  for (const char* correctCode :
       {"co_await Until([this, &name] { return list[name] || Any([name] {}); });  // not [name] {}",
        "const auto isOver = [name] { return !IsOpen(name); };\nco_await Until(isOver);",
        "Listen([name] { co_await Seconds(times[0]); }, [name] {});", "if (co_await answer == 1) Listen([name] {});"})
    EXPECT_THAT(findInCode(correctCode), testing::IsEmpty()) << correctCode;

  std::vector<std::string> errors;
  for (const char* folder : {"src", "players", "samples", "tools", "tests", "benchmarks"})
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
      if (entry.path().extension() == ".cpp" || entry.path().extension() == ".h")
        for (const std::string& copy : FindCopyingCaptures(ReadCode(std::ifstream(entry.path()))))
          errors.push_back(entry.path().string() + " copies " + copy);
  EXPECT_THAT(errors, testing::IsEmpty());
}

}  // namespace
