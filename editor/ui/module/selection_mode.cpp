// The buttons for single and multiple selection.

#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "editor/ui/canvas.h"
#include "editor/ui/module.h"
#include "editor/view/refresh.h"

int VN_needInter()
{
    return 1;
}

static int countCurves()
{
    return VN_scngl ? VN_graflistCountSelected(VN_scngl, nullptr) : 0;
}

static bool setMultiple(int on, VN_SwitchedFunc after)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list || (list->multiSelect != 0) == (on != 0))
        return false;
    VN_graflistSetMultiSelection(list, on);
    if (VN_scngl)
        VN_graflistSetMultiSelection(VN_scngl, on);
    if (after)
        after();
    return true;
}

void VN_setSingleSelection(VN_SwitchedFunc after)
{
    const int curves = countCurves();
    if (!setMultiple(0, after))
        return;
    VN_refreshAllControls();
    if (countCurves() != curves)
        vn_refreshFcurves();
}

void VN_setMultiSelection(VN_SwitchedFunc after)
{
    setMultiple(1, after);
}
