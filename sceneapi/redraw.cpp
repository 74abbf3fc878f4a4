#include "sceneapi/redraw.h"

#include "core/database/settings.h"
#include "core/model/graflist.h"
#include "core/system/user.h"

// During an evaluation the scene is only partly up to date, and it is drawn afterwards anyway.
static void show()
{
    if (!VN_glbAnim.evaluating)
        vn_user().showScene();
}

void VN_refreshAll(int)
{
    show();
}

void VN_refreshView(int full, int)
{
    if (full)
        show();
}

void VN_refreshSelected(int)
{
    show();
}

void VN_refreshSelectedBothBuffers(int)
{
    show();
}

void VN_refreshFcurve(int)
{
    show();
}

void VN_backSelected(int, int)
{
    vn_unselectAll();
    show();
}
