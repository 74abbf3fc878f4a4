#include "tests/database/scripted_dialogs.h"

#include <string.h>

#include "core/editors/db_dialog.h"
#include "core/ui/dialog.h"

DialogScript dialogScript;

static int next(std::vector<int> &values, int otherwise)
{
    if (values.empty())
        return otherwise;
    const int value = values.front();
    values.erase(values.begin());
    return value;
}

static int ask(const char *line1, const char *line2, const char *line3)
{
    dialogScript.asked.push_back(std::string(line1) + "|" + line2 + "|" + line3);
    return next(dialogScript.answers, -1);
}

void VN_dialogRequest(const char *line1, const char *line2, const char *line3, const char *)
{
    dialogScript.asked.push_back(std::string(line1) + "|" + line2 + "|" + line3);
}

int VN_dialogRequest2(const char *line1, const char *line2, const char *line3, const char *, const char *)
{
    return ask(line1, line2, line3);
}

int VN_dialogRequest3(const char *line1, const char *line2, const char *line3, const char *, const char *,
                      const char *)
{
    return ask(line1, line2, line3);
}

int VN_dialogRequest34(const char *line1, const char *line2, const char *line3, const char *, const char *,
                       const char *, const char *)
{
    return ask(line1, line2, line3);
}

static __VN_Dialog openDialog;

__VN_Dialog *VN_dialogOpen(int)
{
    return dialogScript.events.empty() ? nullptr : &openDialog;
}
void VN_dialogDraw(__VN_Dialog *) {}
void VN_dialogClose(__VN_Dialog *)
{
    ++dialogScript.closed;
}
int VN_dialogGetEvent(__VN_Dialog *)
{
    return next(dialogScript.events, 2);
} // 2 or 3 is "Cancel" everywhere
void VN_setTitle(__VN_Dialog *, const char *title)
{
    dialogScript.texts[0] = title;
}
void VN_setItemTitle(__VN_Dialog *, int item, const char *title)
{
    dialogScript.texts[item] = title;
}
void VN_setTexed(__VN_Dialog *, int item, const char *text)
{
    dialogScript.texts[item] = text;
}
void VN_getTexed(__VN_Dialog *, int item, char **text)
{
    *text = strdup(dialogScript.texts[item].c_str());
}
void VN_setStateItem(__VN_Dialog *, int item, int state)
{
    dialogScript.texts[item] = std::to_string(state);
}
void VN_scrollSetVisible(__VN_Dialog *, int item, int visible)
{
    if (!visible)
        dialogScript.texts[item] = "hidden";
}
float vn_dbMShowSpaceLeft(const char *, __VN_Dialog *, int)
{
    return dialogScript.megabytes;
}
