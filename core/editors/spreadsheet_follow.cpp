// Spreadsheet views follow the scene.

#include "core/editors/spreadsheet.h"
#include "core/matter/camera.h"
#include "core/system/settings.h"
#include "core/view/view.h"

// Both updates walk the windows that VN_windowGetNextActive returns and act on those whose camera
// has the spreadsheet type; a window without a camera is skipped.
template <class Visit>
static void forEachSheet(Visit visit)
{
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNextActive(&view))
        if (view->camera && view->camera->viewType == VN_VIEW_SPREADSHEET)
            visit(view);
}

void VN_sprdUpdateSelect()
{
    if (VN_glbSchem.loading)
        return;
    forEachSheet([](__VN_Grafport *view) {
        if (view->sheet)
            vn_sprdSelectCells(view);
    });
}

void VN_sprdAllContentDispose()
{
    // Unlike the selection update, this has no check for loading, so it runs then too.
    forEachSheet([](__VN_Grafport *view) {
        if (!view->sprdSetup)
            return;
        VN_sprdSetSprdDirty(view);
        VN_sprdUpdateViewContent(view);
    });
}
