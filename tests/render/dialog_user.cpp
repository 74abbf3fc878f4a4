#include "tests/render/dialog_user.h"

#include <stdlib.h>
#include <string.h>

#include "core/ui/dialog.h"
#include "core/ui/textlist.h"

DialogUser dialogUser;

static const std::string &textOf(int item)
{
    return dialogUser.texts[item];
}

__VN_Dialog *VN_dialogOpen(int)
{
    static __VN_Dialog dialog;
    return dialogUser.hits.empty() ? nullptr : &dialog;
}
void VN_dialogDraw(__VN_Dialog *) {}
void VN_dialogClose(__VN_Dialog *) {}
int VN_dialogGetEvent(__VN_Dialog *)
{
    constexpr int cancel = 1;
    if (dialogUser.hits.empty())
        return cancel;
    const int item = dialogUser.hits.front();
    dialogUser.hits.pop_front();
    return item;
}
char *VN_getFilename(const char *, const char *)
{
    return dialogUser.file.empty() ? nullptr : strdup(dialogUser.file.c_str());
}

void VN_setTexed(__VN_Dialog *, int item, const char *text)
{
    dialogUser.texts[item] = text;
}
void VN_setItemTitle(__VN_Dialog *, int item, const char *text)
{
    dialogUser.texts[item] = text;
}
void VN_getTexed(__VN_Dialog *, int item, char **text)
{
    *text = strdup(textOf(item).c_str());
}
void VN_getInt(__VN_Dialog *, int item, int *value)
{
    *value = atoi(textOf(item).c_str());
}
int VN_getTexedLong(__VN_Dialog *, int item)
{
    return atoi(textOf(item).c_str());
}
float VN_getTexedFloat(__VN_Dialog *, int item)
{
    return float(atof(textOf(item).c_str()));
}
void VN_setStateItem(__VN_Dialog *, int item, int state)
{
    dialogUser.texts[item] = std::to_string(state);
}
void VN_getStateItem(__VN_Dialog *, int item, int *state)
{
    *state = atoi(textOf(item).c_str());
}
void VN_setStateGhost(__VN_Dialog *, int item, int ghost)
{
    ghost ? void(dialogUser.ghosted.insert(item)) : void(dialogUser.ghosted.erase(item));
}
