// Questions and notices

#include <initializer_list>
#include <string>
#include <utility>

#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/user.h"

using Texts = std::initializer_list<const char *>;

// Makes an object, or none, the current one of this thread for one scope. The destructor puts the
// former one back, also when an exception leaves the scope, so activations can be nested.
class vn_KeptAnswers::Activation
{
  public:
    explicit Activation(vn_KeptAnswers *kept) : former(std::exchange(current, kept)) {}
    ~Activation() { current = former; }
    Activation(const Activation &) = delete;
    Activation &operator=(const Activation &) = delete;

  private:
    vn_KeptAnswers *const former;
};

bool vn_KeptAnswers::during(const std::function<bool()> &work)
{
    // The static functions find this object through `current`, so the work needn't pass it on. The
    // answers outlive the call: when the caller runs the work again, questions that were answered
    // before return at once.
    const Activation here(this);
    return work();
}

int vn_KeptAnswers::ask(const std::string &about, const std::function<int()> &question, int changing)
{
    // Fetched before `none` clears `current` below, since the answer is stored through it.
    vn_KeptAnswers *const kept = current;
    if (!kept || VN_standaloneRenderer) // no work that starts again, or no user
        return question();
    if (const auto known = kept->answers.find(about); known != kept->answers.end())
        return known->second;

    // Comes after the search, so a known answer doesn't trigger it.
    kept->beforeEach();
    const Activation none(nullptr); // a dialog may ask questions of its own
    const int answer = question();
    // With `changing` 1, answer 1 is returned but not stored, and the question appears again next
    // time; answer 0 is stored. The default -2 equals no button and not the -1 of a question that
    // wasn't shown.
    if (answer != changing)
        kept->answers[about] = answer;
    return answer;
}

void vn_KeptAnswers::add(const std::string &about, int answer)
{
    if (current)
        current->answers[about] = answer;
}

void vn_KeptAnswers::interrupt()
{
    if (current)
        current->beforeEach();
}

static int ask(Texts buttons, Texts lines, bool returnCancels = false)
{
    // The key consists of the lines and then the buttons, each with a line break, so the same
    // lines with other buttons are another question. Null counts as empty: lines "A" and null with
    // button "Ok" give "A\n\nOk\n".
    std::string words;
    for (const Texts &texts : {lines, buttons})
        for (const char *text : texts)
            words += (text ? text : "") + std::string("\n");
    // The lambda copies the lists but not their arrays, which live in the callers. It must
    // therefore run before this function returns, as it does.
    return vn_KeptAnswers::ask(words, [=] { return vn_user().ask({buttons, lines, returnCancels}); });
}

// Without a screen, a notice becomes a message.
static void notice(const char *button, Texts lines)
{
    // Any button number ends the notice; only -1, not shown, goes on to the message.
    if (ask({button}, lines) != -1)
        return;
    // Empty and null lines are left out, so "A", "" and "B" become "A B" with a single space.
    std::string sentence;
    for (const char *line : lines)
        if (line && *line)
            sentence += (sentence.empty() ? "" : " ") + std::string(line);
    VN_statusDisplayMessage(sentence.c_str(), VN_SEVERITY_MESSAGE);
}

void VN_dialogRequest(const char *line1, const char *line2, const char *line3, const char *button)
{
    notice(button, {line1, line2, line3});
}

void VN_dialogRequestLong(const char *line1, const char *line2, const char *line3, const char *line4,
                          const char *line5, const char *button)
{
    notice(button, {line1, line2, line3, line4, line5});
}

int VN_dialogRequest2(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2)
{
    return ask({button1, button2}, {line1, line2, line3});
}

int VN_dialogRequest3(const char *line1, const char *line2, const char *line3, const char *button1,
                      const char *button2, const char *button3)
{
    return ask({button1, button2, button3}, {line1, line2, line3});
}

int VN_dialogRequest34(const char *line1, const char *line2, const char *line3, const char *button1,
                       const char *button2, const char *button3, const char *button4)
{
    return ask({button1, button2, button3, button4}, {line1, line2, line3});
}

int vn_dialogAskLoss(const char *line1, const char *line2, const char *line3, const char *button1,
                     const char *button2, const char *button3, const char *button4)
{
    const Texts lines = {line1, line2, line3};
    // The last button decides the number of buttons, so `button4` needs `button3` too.
    return button4   ? ask({button1, button2, button3, button4}, lines, /*returnCancels=*/true)
           : button3 ? ask({button1, button2, button3}, lines, /*returnCancels=*/true)
                     : ask({button1, button2}, lines, /*returnCancels=*/true);
}

void vn_dialogShowList(const char *line, const std::vector<std::string> &list)
{
    // Asks the user directly, without vn_KeptAnswers: the list appears each time, and beforeEach
    // isn't called.
    vn_user().ask({.buttons = {"Ok"}, .lines = {line}, .list = &list});
}

bool vn_dialogAskName(const char *title, vn_AskedName *name)
{
    // Not kept either, because a stored button number wouldn't bring back the name. Both "Cancel"
    // (1) and -1 give false.
    return vn_user().ask({.buttons = {"Ok", "Cancel"}, .lines = {title}, .name = name}) == 0;
}

int request2states(const char *line1, const char *line2, const char *line3, const char *button1,
                   const char *button2)
{
    // Comparing with 0 turns the first button into 1, and the second button and -1 into 0.
    return VN_dialogRequest2(line1, line2, line3, button1, button2) == 0;
}

int VN_systemWarning(const char *line1, const char *line2, const char *line3)
{
    return request2states(line1, line2, line3, "Ok", "Cancel");
}

void VN_systemNotice(const char *line1, const char *line2, const char *line3)
{
    VN_dialogRequest(line1, line2, line3, "Ok");
}
