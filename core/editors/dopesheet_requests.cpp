/*
 * Gathers dope sheet requests as bits of VN_dopeSh.requests; bits already set stay, and the
 * standalone renderer records none.
 */
#include "core/editors/dopesheet.h"
#include "core/matter/camera.h"
#include "core/system/process.h"
#include "core/view/view.h"

void VN_dopeFlagsSet(int rebuild, int prune, int relations, int fcurves)
{
    if (VN_standaloneRenderer || !VN_windowCamActive(VN_VIEW_DOPESHEET))
        return;

    VN_dopeSh.requests |= (rebuild ? 1u : 0) | (prune ? 2u : 0) | (relations ? 4u : 0) | (fcurves ? 8u : 0);
}
