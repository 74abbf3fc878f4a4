// Answers the questions of the core (core/system/user.h) with names and lists, as well as plain ones, by dialogs.

#include "core/editor_calls.h"
#include "core/system/user.h"
#include "editor/database/dialogs.h"
namespace
{
struct U : vn_User {
    int ask(const vn_Question &question) override
    {
        return question.name   ? vn_askForName(question)
               : question.list ? vn_showList(question)
                               : vn_ask(question.buttons, question.lines, question.returnCancels);
    }
} user;
[[maybe_unused]] const bool set = (vn_setUser(&user), true);
} // namespace
