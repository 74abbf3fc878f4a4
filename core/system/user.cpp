/*
 * Writes messages and progress to standard error for programs without a screen, and keeps the
 * current user, which is `nobody` until another is set.
 */
#include "core/system/user.h"

#include <stdio.h>

#include <utility>

#include "core/system/errors.h"
#include "core/system/status.h"

void vn_User::tell(const vn_Message &message)
{
    if (VN_tellsProgress || (message.kind != VN_SEVERITY_STATUS && message.kind != VN_SEVERITY_MODE))
        fprintf(stderr, "%s\n", message.text);
}

// The percentage is a line that is overwritten again and again.
void vn_User::showProgress(const char *work, const char *part, float percent)
{
    if (percent < 0) {
        if (work)
            tell({work, VN_SEVERITY_STATUS});
    } else if (!VN_tellsProgress) {
        return;
    } else if (!work) {
        fprintf(stderr, "%70s\n", " ");
    } else if (!part) {
        fprintf(stderr, "\n%s \n", work);
    } else {
        // The blanks wipe the former text. At 100 the line is ended, so that later output starts
        // below it.
        fprintf(stderr, "%70s\r%s: %2.2f%% \r%s", " ", part, double(percent), percent == 100 ? "\n" : "");
    }
}

static vn_User nobody;
static vn_User *present = &nobody;

vn_User &vn_user()
{
    return *present;
}

vn_User *vn_setUser(vn_User *user)
{
    // Null brings `nobody` back, so vn_user() still has an object to return.
    return std::exchange(present, user ? user : &nobody);
}
