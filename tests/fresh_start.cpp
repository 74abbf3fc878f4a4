// Commands remember what their users chose. So each test of the editor runs in a process of its own, and finds the
// program as it starts, whichever tests ran before.

#include <fnmatch.h>
#include <gtest/gtest.h>
#include <memory>
#include <sstream>
#include <stdio.h>
#include <string.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/geometry/point_numbers.h"
#include "tests/accepted.h"
#include "tests/editor/module_pages.h"
#include "tests/editor/transcript.h"

extern "C" [[gnu::weak]] void __lsan_do_leak_check();

namespace
{

bool matches(const std::string &name, const std::string &patterns) // separated by colons
{
    std::istringstream all(patterns);
    for (std::string pattern; std::getline(all, pattern, ':');)
        if (!fnmatch(pattern.c_str(), name.c_str(), 0))
            return true;
    return false;
}

// The tests that the option --gtest_filter chooses, such as "Grid.*:Cube.*-*.IsSlow"
std::vector<std::string> chosenTests()
{
    const std::string filter = GTEST_FLAG_GET(filter);
    const size_t minus = filter.find('-');
    const std::string chosen = minus ? filter.substr(0, minus) : "*";
    const std::string leftOut = minus == filter.npos ? "" : filter.substr(minus + 1);
    std::vector<std::string> names;
    const testing::UnitTest &all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i) {
        const testing::TestSuite &suite = *all.GetTestSuite(i);
        for (int k = 0; k < suite.total_test_count(); ++k)
            if (const std::string name = std::string(suite.name()) + "." + suite.GetTestInfo(k)->name();
                matches(name, chosen) && !matches(name, leftOut))
                names.push_back(name);
    }
    return names;
}

// Reads the relation dictionary of the program, so that not each test has to do it.
void readRelations()
{
    VN_ElemDict scene;
    VN_elemdictInit(&scene);
    VN_elemdictLoadChapters(&scene, &VN_cid, 1);
    VN_dbLoadRelationDictionary(&scene, &VN_RD, "rsrc/Relations.rsrc", 1);
    VN_elemdictDispose(&scene, 0);
}

// Leaves out the summary of each process
class Report : public testing::EmptyTestEventListener
{
  public:
    explicit Report(testing::TestEventListener *printer) : printer(printer) {}

  private:
    void OnTestStart(const testing::TestInfo &test) override { printer->OnTestStart(test); }
    void OnTestPartResult(const testing::TestPartResult &result) override
    {
        printer->OnTestPartResult(result);
    }
    void OnTestEnd(const testing::TestInfo &test) override { printer->OnTestEnd(test); }

    const std::unique_ptr<testing::TestEventListener> printer;
};

// What a command must not leave to the next one
class Leftovers : public testing::EmptyTestEventListener
{
    void OnTestEnd(const testing::TestInfo &) override
    {
        EXPECT_TRUE(!VN_gblIndex && !VN_gblIndex2) << "the next edit writes into freed tables of numbers";
    }
};

// Call this once the results have their printer: the end of a test is reported to the last listener first.
void watchTests()
{
    compareWithAccepted();
    testing::UnitTest::GetInstance()->listeners().Append(new Leftovers);
}

} // namespace

int main(int count, char **arguments)
{
    testing::InitGoogleTest(&count, arguments);
    modulePages();
    readRelations();
    transcriptBegin();
    const std::vector<std::string> names = chosenTests();
    if (names.size() < 2 || GTEST_FLAG_GET(list_tests)) {
        watchTests();
        return RUN_ALL_TESTS();
    }

    testing::TestEventListeners &listeners = testing::UnitTest::GetInstance()->listeners();
    listeners.Append(new Report(listeners.Release(listeners.default_result_printer())));
    watchTests();
    std::string failed;
    for (const std::string &name : names) {
        fflush(nullptr);
        const pid_t child = fork();
        if (!child) {
            GTEST_FLAG_SET(filter, name);
            const int result = RUN_ALL_TESTS();
            if (__lsan_do_leak_check)
                return result;
            fflush(nullptr);
            _exit(result);
        }
        int status = 1;
        waitpid(child, &status, 0);
        if (!status)
            continue;
        if (WIFSIGNALED(status))
            printf("%s: %s\n", name.c_str(), strsignal(WTERMSIG(status)));
        failed += "\n    " + name;
        if (GTEST_FLAG_GET(fail_fast))
            break;
    }
    printf("%zu tests, failed:%s\n", names.size(), failed.empty() ? " none" : failed.c_str());
    return !failed.empty();
}
