// Which text the message field shows, and for how long

#include "editor/ui/message_field.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/long_work.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/user.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

char *VN_currentMsg = nullptr;
int32_t VN_currentType = 0;

// The message field shows the first of these texts that isn't blank.
static struct {
    std::string work;   // while the program works
    std::string told;   // until the user's next press
    std::string prompt; // what the user can do now
    int kind;           // of `told`
} field;

static bool isBlank(const std::string &text)
{
    return text.find_first_not_of(" \n") == std::string::npos;
}

static void keepCurrent(const char *text, int kind)
{
    // `text` may be the present message itself, so it is copied first.
    char *copy = strdup(text);
    free(VN_currentMsg);
    VN_currentMsg = copy;
    VN_currentType = kind;
}

void vn_statusRedraw()
{
    if (VN_standaloneRenderer || VN_sysid <= 0)
        return;
    if (!isBlank(field.work))
        vn_statusDrawMessage(field.work.c_str(), VN_SEVERITY_STATUS);
    else if (!isBlank(field.told))
        vn_statusDrawMessage(field.told.c_str(), field.kind);
    else
        vn_statusDrawMessage(field.prompt.c_str(), VN_SEVERITY_MODE);
}

void vn_statusNoteInput()
{
    if (field.told.empty())
        return;
    field.told.clear();
    keepCurrent(field.prompt.c_str(), VN_SEVERITY_MODE);
    vn_statusRedraw();
}

void vn_statusWorkDone()
{
    vn_statusShowMouseHelp();
    if (field.work.empty())
        return;
    field.work.clear();
    vn_statusRedraw();
}

void vn_statusShowWork(const char *text)
{
    if (vn_isLongWork())
        vn_statusHideMouseHelp();
    field.work = text;
    vn_statusRedraw();
    if (VN_busyCursor)
        VN_cursorChange(VN_CURSOR_BUSY);
    if (VN_sysid > 0)
        gl::gflush(); // the screen is updated when the program waits for input, which may be long from now
}

vn_TemporaryWorkText::vn_TemporaryWorkText() : before(field.work) {}

vn_TemporaryWorkText::~vn_TemporaryWorkText()
{
    if (field.work == before)
        return;
    field.work = before;
    vn_statusRedraw();
}

static void setPrompt(const char *text)
{
    field.prompt = text;
    if (field.told.empty())
        keepCurrent(text, VN_SEVERITY_MODE);
}

static void tell(const char *text, int kind)
{
    field.work.clear();
    const bool showsWarning =
        !field.told.empty() && (field.kind == VN_SEVERITY_WARNING || field.kind == VN_SEVERITY_ERROR);
    if (kind == VN_SEVERITY_STATUS && showsWarning)
        return; // the help of a held key, which is repeated after each click
    field.told = text;
    field.kind = kind;
    if (kind == VN_SEVERITY_STATUS)
        keepCurrent(text, kind);
}

// A blank text erases plain status texts only.
static void erase()
{
    field.work.clear();
    if (!field.told.empty() && field.kind != VN_SEVERITY_STATUS)
        return;
    field.told.clear();
    field.prompt.clear();
    keepCurrent("", VN_SEVERITY_STATUS);
}

void vn_statusShow(const vn_Message &message)
{
    const auto &[text, kind, seconds] = message;
    // Until the screen is open, messages go to standard error.
    if (VN_sysid <= 0)
        fprintf(stderr, "%s\n", text);
    else if (kind == VN_SEVERITY_WARNING || kind == VN_SEVERITY_ERROR)
        gl::ringbell();

    if (kind == VN_SEVERITY_MODE)
        setPrompt(text);
    else if (isBlank(text))
        erase();
    else
        tell(text, kind);
    vn_statusRedraw();
}

void vn_statusNothingPicked(const char *what)
{
    vn_printMessage(VN_SEVERITY_WARNING, "There is no %s under the pointer.", what);
}

void vn_statusSaved(const char *path)
{
    vn_printMessage(VN_SEVERITY_MESSAGE, "Saved: %s", VN_shortName(path));
}
