/*
 * Answers a request for a file name with a copy of the one in dialogUser, or with null if that is
 * empty.
 */
#include "tests/render/dialog_user.h"

#include "core/editors/file_browser.h"
#include "core/system/text.h"

ChoosingUser dialogUser;

char *VN_dialogGetIconFileName(const char *, const char *, const char *, int)
{
    return dialogUser.file.empty() ? nullptr : stringCopy(dialogUser.file.c_str());
}
