#pragma once

#include <functional>
#include <map>
#include <string>
#include <utility>

// Questions and notices: a few lines and the buttons that the caller names. Without a screen no question is answered, and
// notices are told as messages.

// Waits for the button
void VN_dialogRequest(const char *line1, const char *line2, const char *line3, const char *button);
void VN_dialogRequestLong(const char *line1, const char *line2, const char *line3, const char *line4,
                          const char *line5, const char *button);

// The button that was pressed, from 0; -1 not shown: test == 0 or == 1, never truth
int VN_dialogRequest2(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2);
int VN_dialogRequest3(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2, const char *button3);
int VN_dialogRequest34(const char *line1, const char *line2, const char *line3, const char *button1,
                       const char *button2, const char *button3, const char *button4);

// 1 the first button, 0 the second or not shown
int request2states(const char *line1, const char *line2, const char *line3, const char *button1,
                   const char *button2);

// 1 "Ok", 0 "Cancel" or not shown
int VN_systemWarning(const char *line1, const char *line2, const char *line3);
void VN_systemNotice(const char *line1, const char *line2, const char *line3);

// Before something is deleted or lost. Escape is "Cancel" or "No" in every question, here Return is it, too. The button from
// 0, -1 not shown
int vn_dialogAskLoss(const char *line1, const char *line2, const char *line3, const char *button1,
                     const char *button2, const char *button3 = nullptr, const char *button4 = nullptr);

// For work that begins again after each question, since its ground may have changed meanwhile (core/database/dbdir/write_lock.h):
// a question that comes again has the answer that it had, and a notice was read. Where nobody can be asked, nothing begins again.
class vn_KeptAnswers
{
  public:
    explicit vn_KeptAnswers(std::function<void()> beforeEach) : beforeEach(std::move(beforeEach)) {}
    bool during(const std::function<bool()> &work); // answers what it does

    // For dialogs, and where the words of a question don't tell all that it is about, as which state of a file. An answer that
    // changes this, as "Rename" does, isn't kept. Outside of such work it is asked each time
    static int ask(const std::string &about, const std::function<int()> &question, int changing = -2);
    static void add(const std::string &about, int answer); // that another one gives as well, as "All" does

    static void interrupt(); // as a question does, for what takes as long

  private:
    class Use;
    static inline thread_local vn_KeptAnswers *current = nullptr;

    const std::function<void()> beforeEach; // that the user is asked
    std::map<std::string, int> answers;
};
