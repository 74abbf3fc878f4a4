/*
 * Answers which views the layout in VN_template has and what they show. The stepping functions
 * share one search, which takes the caller's pointer as its position: null starts at the first
 * view, and a found view replaces it, so repeated calls visit the matches in array order. With no
 * views, the searches find nothing.
 */
#include "core/model/view.h"

#include <algorithm>

#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/view/canvas.h"
#include "core/system/errors.h"
#include "core/system/status.h"

VN_Canvas VN_template = {};

static int step(__VN_Grafport **view, bool (*isMeant)(const __VN_Grafport &))
{
    int next = 0;
    if (*view) {
        while (next < VN_template.nbViews && &VN_template.views[next] != *view)
            ++next;
        ++next;
    }
    while (next < VN_template.nbViews && !isMeant(VN_template.views[next]))
        ++next;
    // With four views, the last one leads to next = 4, and a pointer from outside the array to 5,
    // so the test has to be >=. The caller's pointer then stays as it was.
    if (next >= VN_template.nbViews)
        return 0;

    *view = &VN_template.views[next];
    return 1;
}

int VN_windowGetNext(__VN_Grafport **view)
{
    return step(view, [](const __VN_Grafport &) { return true; });
}

int VN_windowGetNextActive(__VN_Grafport **view)
{
    return step(view, [](const __VN_Grafport &each) { return each.active && each.visible; });
}

int VN_windowGetNextVisible(__VN_Grafport **view)
{
    return step(view, [](const __VN_Grafport &each) { return each.visible != 0; });
}

__VN_Grafport *VN_windowCamActive(int viewType)
{
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNextActive(&view))
        if (view->camera && view->camera->viewType == viewType)
            return view;
    return nullptr;
}

void VN_windowGetHilite(__VN_Grafport **view)
{
    *view = nullptr;
    // Starting from null makes the search cover the whole array, and null remains if no view is
    // highlighted.
    step(view, [](const __VN_Grafport &each) { return each.hilite != 0; });
}

void VN_windowViewGetHilite(__VN_Grafport **view)
{
    VN_windowGetHilite(view);
    if (!*view || vn_showsScene(*view))
        return;

    VN_statusDisplayMessage("The selected view type is not supported.", VN_SEVERITY_WARNING);
    *view = nullptr;
}

int VN_getNbWindows()
{
    int count = 0;
    __VN_Grafport *view = nullptr;
    while (VN_windowGetNext(&view))
        count += view->glWindow != -1;
    return count;
}

int VN_windowIsActive(int displayType)
{
    const __VN_Grafport *first = VN_template.views;
    return std::any_of(first, first + VN_template.nbViews,
                       [=](const __VN_Grafport &view) { return view.displayType == displayType; });
}

int VN_isShadeViewVisible()
{
    const __VN_Grafport *first = VN_template.views;
    return std::any_of(first, first + VN_template.nbViews,
                       [](const __VN_Grafport &view) { return view.visible && vn_isShaded(&view); });
}

// ---- What a view shows

bool vn_showsScene(const __VN_Grafport *view)
{
    const int type = view->camera ? view->camera->viewType : 0;
    // The range relies on the order of the enumerators: a kind added between VN_VIEW_FRONT and
    // VN_VIEW_PERSPECTIVE would count as showing the scene.
    return (type >= VN_VIEW_FRONT && type <= VN_VIEW_PERSPECTIVE) || type == VN_VIEW_ORTHOGRAPHIC;
}

bool vn_isShaded(const __VN_Grafport *view)
{
    return view->displayType == VN_DISPLAY_SHADE || view->displayType == VN_DISPLAY_ROTO_SH ||
           view->displayType == VN_DISPLAY_MATTE;
}

VN_GrafList *vn_viewGrafList(const __VN_Grafport *view)
{
    // In an f-curve view, VN_scngl wins over the view's own index as long as it is set.
    if (VN_scngl && view->camera && view->camera->viewType == VN_VIEW_FCURVES)
        return VN_scngl;
    // Both -1 and VN_nbGrafLists itself lie outside the range and give null.
    const bool exists = view->grafList >= 0 && view->grafList < VN_nbGrafLists;
    return exists ? &VN_grafLists[size_t(view->grafList)] : nullptr;
}
