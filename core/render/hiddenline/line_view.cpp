#include "core/render/hiddenline/line_view.h"

#include "core/matter/render/rencontrol.h"

vn_LineView::vn_LineView(__VN_Grafport *from, const VN_Camera &seenBy) : view(from), camera(seenBy)
{
    // Without a view the drawing must match other renders, so pan and zoom are reset: they belong to views.
    if (!view) {
        camera.viewType = VN_VIEW_PERSPECTIVE;
        camera.aspect =
            float(VN_defaultControl.xres) / float(VN_defaultControl.yres) * VN_defaultControl.ratio;
        camera.pan[0] = camera.pan[1] = 0;
        camera.zoom = 1;
    }
    half = camera.aspect > 1 ? VN_Vector{1, 1 / camera.aspect, 1} : VN_Vector{camera.aspect, 1, 1};
}
