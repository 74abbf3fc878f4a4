// The buttons for single and multiple selection.

#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "editor/ui/module.h"

// Switches the current list, and VN_scngl with it, between single and multiple selection through
// one common helper.
int VN_needInter()
{
    return 1;
}

static void setMultiple(bool on, VN_SwitchedFunc after)
{
    VN_GrafList *list = vn_currentGrafList();
    // The callback runs only after a real change; pressing the active button does nothing.
    if (!list || (list->multiSelect != 0) == on)
        return;
    VN_graflistSetMultiSelection(list, on);
    if (VN_scngl)
        VN_graflistSetMultiSelection(VN_scngl, on);
    if (after)
        after();
}

void VN_setSingleSelection(VN_SwitchedFunc after)
{
    setMultiple(/*on=*/false, after);
}

void VN_setMultiSelection(VN_SwitchedFunc after)
{
    setMultiple(/*on=*/true, after);
}
