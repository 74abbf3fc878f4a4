#include "sceneapi/redraw.h"

#include "core/editor_calls.h"
#include "core/model/view.h"

static void refresh(int nodes, int ghostSelected)
{
    VN_refreshSystem(nullptr, nullptr, VN_REFRESH_CLEAR | nodes | (ghostSelected ? VN_REFRESH_GHOSTED : 0));
}

void VN_refreshAll(int ghostSelected)
{
    refresh(VN_REFRESH_ALL, ghostSelected);
}

void VN_refreshView(int full, int)
{
    if (full)
        vn_refreshViews();
}

void VN_refreshSelected(int ghostSelected)
{
    refresh(0, ghostSelected);
}

void VN_refreshSelectedBothBuffers(int ghostSelected)
{
    refresh(0, ghostSelected);
}

void VN_refreshFcurve(int)
{
    vn_refreshFcurves();
}

void VN_backSelected(int, int)
{
    vn_unselectAll();
}
