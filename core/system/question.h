#pragma once

#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

// Questions and notices: a few lines, and buttons named by the caller. Without a screen, questions aren't answered, and
// notices become messages.

// Returns when the user has pressed the button
void VN_dialogRequest(const char *line1, const char *line2, const char *line3, const char *button);
void VN_dialogRequestLong(const char *line1, const char *line2, const char *line3, const char *line4,
                          const char *line5, const char *button);

// Returns the number of the button, from 0, or -1 if the question couldn't be shown. Compare the result with 0 or 1: -1
// counts as true
int VN_dialogRequest2(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2);
int VN_dialogRequest3(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2, const char *button3);
int VN_dialogRequest34(const char *line1, const char *line2, const char *line3, const char *button1,
                       const char *button2, const char *button3, const char *button4);

// 1: first button; 0: second button, or the question couldn't be shown
int request2states(const char *line1, const char *line2, const char *line3, const char *button1,
                   const char *button2);

// 1: "Ok"; 0: "Cancel", or the question couldn't be shown
int VN_systemWarning(const char *line1, const char *line2, const char *line3);
void VN_systemNotice(const char *line1, const char *line2, const char *line3);

// For questions before something is deleted or lost. Return means "Cancel" or "No" here, as Escape does in every
// question. Returns the number of the button, from 0, or -1 if the question couldn't be shown
int vn_dialogAskLoss(const char *line1, const char *line2, const char *line3, const char *button1,
                     const char *button2, const char *button3 = nullptr, const char *button4 = nullptr);

// A notice with a longer list below its line. Without a screen nothing is shown
void vn_dialogShowList(const char *line, const std::vector<std::string> &list);

struct vn_AskedName;                                          // core/system/user.h
bool vn_dialogAskName(const char *title, vn_AskedName *name); // false: cancelled, and the name stays

// Keeps the user's answers for work that starts again after each question, because files may have changed meanwhile
// (core/database/dbdir/write_lock.h). A question that comes up again gets the same answer, and a notice isn't shown
// again. Without a user to ask, nothing starts again.
class vn_KeptAnswers
{
  public:
    explicit vn_KeptAnswers(std::function<void()> beforeEach) : beforeEach(std::move(beforeEach)) {}
    bool during(const std::function<bool()> &work); // returns the result of `work`

    // For dialogs, and for questions whose text doesn't tell everything that the answer depends on, such as the state
    // of a file: `about` does. An answer with the number `changing`, such as "Rename", changes that state and isn't
    // kept; -2: there is none. Without a vn_KeptAnswers the question is asked each time
    static int ask(const std::string &about, const std::function<int()> &question, int changing = -2);
    // Adds an answer that follows from another one, as from "All"
    static void add(const std::string &about, int answer);

    static void interrupt(); // calls beforeEach; for anything else that takes as long as a question

  private:
    class Activation;
    static inline thread_local vn_KeptAnswers *current = nullptr;

    const std::function<void()> beforeEach; // called before each question
    std::map<std::string, int> answers;
};
