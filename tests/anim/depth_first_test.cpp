/*
 * Runs vn_DepthFirst over small task graphs written as text and compares the order of work and of
 * reads. Letters is the adapter that the walk calls: listSteps turns the text of a task into
 * steps, while work and read log what happens. The marks through which the walk knows the state of
 * a task live in Letters and are reached by pointer from each Task.
 */
#include "core/anim/updlist/depth_first.h"

#include <ctype.h>
#include <gtest/gtest.h>
#include <map>
#include <string>
#include <utility>

// Tasks are letters, whose steps are a text: digits are work, letters are needs, and signs the traits of the next need.
struct Letters {
    struct Task {
        char name;
        int16_t *state;
        int16_t &mark() const { return *state; }
    };

    std::map<char, std::string> tasks;
    std::map<char, int16_t> marks = {};
    std::string done = {}, reads = {};

    Task task(char name) { return {name, &marks[name]}; }

    void listSteps(const Task &of, std::vector<vn_Step<Task>> &steps)
    {
        // Signs add up until the next letter, which takes them and resets them to 0, so "b!c1"
        // puts a trait on c and none on b.
        int traits = 0;
        for (const char step : tasks[of.name])
            if (isdigit(step))
                steps.push_back({of, VN_OWN_WORK, step});
            else if (isalpha(step))
                steps.push_back({task(step), std::exchange(traits, 0)});
            else
                traits |= step == '?'   ? VN_UNLESS_CYCLE
                          : step == '~' ? VN_BEGUN_WILL_DO
                          : step == '^' ? VN_MAY_LEAD_BACK
                                        : VN_ONLY_ORDER;
    }
    void eachNeed(const Task &of, auto reach)
    {
        for (const char step : tasks[of.name])
            if (isalpha(step))
                reach(task(step));
    }
    void read(int, const Task &other) { reads += other.name; }
    bool work(int, const Task &, int step)
    {
        done += char(step);
        return true;
    }
};

TEST(DepthFirst, TasksComeAfterAllThatTheyNeed)
{
    // In the first case a does 1, b does 4, a does 2, c finds b done and does 5, and a ends with
    // 3: "14253". A need is read when it is reached, before its own steps, hence "bcb".
    const struct {
        const char *what;
        std::map<char, std::string> tasks;
        std::string done, reads;
    } cases[] = {
        {"between parts of the work", {{'a', "1b2c3"}, {'b', "4"}, {'c', "b5"}}, "14253", "bcb"},
        {"a cycle", {{'a', "1b2"}, {'b', "3c"}, {'c', "b"}}, "13, cycle", "bcb"},
        {"dropped, as b needs a", {{'a', "?b1"}, {'b', "c2"}, {'c', "a3"}}, "132", "ca"},
        {"not dropped", {{'a', "?b1"}, {'b', "c2"}, {'c', "3"}}, "321", "bc"},
        {"begun is enough", {{'a', "1b2"}, {'b', "~a3"}}, "132", "ba"},
        {"but not for others", {{'a', "~b"}, {'b', "a"}}, ", cycle", "ba"},
        {"b and all below may need a", {{'a', "^b1"}, {'b', "c2"}, {'c', "a3"}}, "321", "bca"},
        {"c isn't read", {{'a', "b!c1"}, {'b', "2"}, {'c', "3"}}, "231", "b"},
    };
    for (const auto &[what, tasks, done, reads] : cases) {
        Letters letters{tasks};
        {
            // The walk ends with this block, so the marks are checked after it is gone. They must
            // be 0 again, even after a cycle.
            vn_DepthFirst order(letters);
            for (const auto &[name, steps] : tasks)
                if (!order.visit(letters.task(name))) {
                    letters.done += ", cycle";
                    break;
                }
        }
        EXPECT_EQ(done, letters.done) << what;
        EXPECT_EQ(reads, letters.reads) << what;
        for (const auto &[name, mark] : letters.marks)
            EXPECT_EQ(0, mark) << what;
    }
}
