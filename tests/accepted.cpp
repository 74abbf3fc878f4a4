/*
 * Compares the text that a test gathers with the accepted one from a file beside its source. A
 * gtest listener empties the text when a test starts, the test adds lines to it, and at the end
 * the listener looks up the accepted text by suite and test name. A difference fails the test or,
 * with ACCEPT in the environment, goes into the file.
 */
#include "tests/accepted.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <set>
#include <sstream>
#include <stdlib.h>
#include <utility>

namespace
{

// By the name of the test, which stands above its indented lines
using Texts = std::map<std::string, std::string>;

Texts read(const std::string &path)
{
    Texts texts;
    std::string *text = nullptr;
    std::ifstream file(path);
    // Indented lines before the first name are dropped. `text` stays valid as names are added,
    // since a map doesn't move its entries.
    for (std::string line; std::getline(file, line);)
        if (!line.starts_with(' '))
            text = &texts[line];
        else if (text)
            *text += line.substr(2) + "\n";
    return texts;
}

void write(const std::string &path, const Texts &texts)
{
    std::ofstream file(path);
    for (const auto &[name, text] : texts) {
        // Looking up a test adds an empty entry for it, which needn't be in the file.
        if (text.empty())
            continue;
        file << name << "\n";
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);)
            file << "  " << line << "\n";
    }
}

// The first line that differs, in both texts
std::string difference(const std::string &accepted, const std::string &now)
{
    std::istringstream before(accepted), after(now);
    std::string was, is;
    while (was == is && (before || after)) {
        was = is = "(nothing more)";
        std::getline(before, was);
        std::getline(after, is);
    }
    return "accepted: " + was + "\n     now: " + is;
}

class Comparison : public testing::EmptyTestEventListener
{
  public:
    std::string now;

  private:
    void OnTestStart(const testing::TestInfo &) override { now.clear(); }

    void OnTestEnd(const testing::TestInfo &test) override
    {
        // Such a test may have stopped halfway, and ACCEPT must not store half a text.
        if (test.result()->Failed() || test.result()->Skipped())
            return;
        const std::string source = test.file(),
                          name = std::string(test.test_suite_name()) + "." + test.name();
        const std::string path = project / (source.substr(0, source.rfind('.')) + ".txt");
        // Each file is read once. Its map keeps the texts of tests that don't run, so writing it
        // anew doesn't lose them.
        const auto [file, isFirst] = files.try_emplace(path);
        if (isFirst)
            file->second = read(path);
        std::string &accepted = file->second[name];
        if (now == accepted)
            return;
        if (getenv("ACCEPT")) {
            accepted = now;
            write(path, file->second);
        } else {
            ADD_FAILURE() << path << " has another text for this test:\n"
                          << difference(accepted, now)
                          << "\nIf this is wanted, ./test accept writes it anew.";
        }
    }

    const std::filesystem::path project = std::filesystem::current_path(); // before any test goes elsewhere
    std::map<std::string, Texts> files;
};

// On the heap, because gtest deletes the listeners appended to it.
Comparison *const comparison = new Comparison;

} // namespace

void compareWithAccepted()
{
    testing::TestEventListeners &listeners = testing::UnitTest::GetInstance()->listeners();
    listeners.Release(comparison); // if this was called before
    listeners.Append(comparison);
}

void addToAccepted(const std::string &lines)
{
    comparison->now += lines;
}

std::string takeAdded()
{
    return std::exchange(comparison->now, "");
}
