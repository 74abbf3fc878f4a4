// Computes the distances between which the picture is sharp, and the size of the blur outside. Lengths of the lens are
// in inches, scene units are feet.

#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include <algorithm>

#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/render/frame.h"
#include "core/system/errors.h"
#include "core/system/tokens.h"

namespace
{

struct Lens {
    float focalLength, fStop, focus;
};

// The focus, either computed from the lens or set by the user
struct Focus {
    float near, far, blurEnd; // distances; beyond `blurEnd` the blur is largest
    float largestBlur;        // pixels
};

float hyperfocal(const Lens &lens, float coc)
{
    return lens.focalLength * lens.focalLength / (lens.fStop * coc);
}

float nearLimit(const Lens &lens, float coc)
{
    const float h = hyperfocal(lens, coc);
    return h * lens.focus / (h + lens.focus - lens.focalLength);
}

// Negative if everything is sharp to infinity.
float farLimit(const Lens &lens, float coc)
{
    const float h = hyperfocal(lens, coc);
    return h * lens.focus / (h - lens.focus - lens.focalLength);
}

// Searches the circle of confusion at which the far limit becomes infinite, where farLimit changes its sign. The search
// goes upwards in smaller and smaller steps.
float largestCoc(const Lens &lens)
{
    const double least = 0.000001;
    double coc = least;
    for (const double step : {0.01, 0.001, 0.0001, 0.00001}) {
        const double end = std::min(coc + 10 * step, 0.1);
        while (coc < end && farLimit(lens, float(coc)) > 0)
            coc += step;
        coc = std::max(coc - step, least); // back to the last value before the change
    }
    return float(coc);
}

float sharpCoc()
{
    const char *given = getenv("VN_DOF_COC");
    const float coc = given ? vn_textToFloat(given) : 0;
    return coc > 0 ? coc : 0.001f;
}

Focus focusOfLens(const VN_Camera &camera)
{
    const float inchesPerMillimetre = 0.0394f;
    const Lens lens = {camera.focalLength * inchesPerMillimetre, camera.fStop, camera.focusDistance * 12};
    const float sharp = sharpCoc(), largest = largestCoc(lens);
    return {nearLimit(lens, sharp) / 12, farLimit(lens, sharp) / 12, farLimit(lens, 0.85f * largest) / 12,
            largest * float(VN_ren.xres)};
}

Focus focusOfUser(const VN_Camera &camera)
{
    Focus focus = {camera.nearFocus, camera.farFocus, camera.outOfFocus, camera.maxCoc};
    const float limit = 0.2f * float(VN_ren.xres);
    if (!(focus.largestBlur >= 0)) {
        focus.largestBlur = 0;
        VN_warning("The camera's largest blur is below 0: nothing is blurred");
    }
    if (focus.largestBlur > limit) {
        focus.largestBlur = limit;
        char text[128];
        snprintf(text, sizeof text,
                 "The camera's largest blur is limited to a fifth of the picture's width, %g pixels",
                 double(limit));
        VN_warning(text);
    }
    return focus;
}

} // namespace

void vn_initDof()
{
    VN_Camera &camera = VN_database.camera;
    if (camera.dofType == VN_DOF_NONE)
        return;

    Focus focus = camera.dofType == VN_DOF_LENS ? focusOfLens(camera) : focusOfUser(camera);
    if (!(focus.near >= 0))
        focus.near = 0;
    if (!(focus.far >= focus.near))
        focus.far = 32000; // sharp to infinity
    if (!(focus.blurEnd >= focus.far))
        focus.blurEnd = focus.far + 0.001f;
    camera.nearDepth = -focus.near;
    camera.farDepth = -focus.far;
    camera.blurDepth = -focus.blurEnd;

    const vn_Moment &moment = VN_database.moment;
    const int sampling = VN_ren.sampling / moment.pixelParts;
    const int size = std::max(int(focus.largestBlur * float(sampling)), 5) | 1; // odd, with a middle
    VN_database.dofSize = size;
    VN_database.dofRadius = (size - 1) / 2;
    VN_database.dofQuarter = size / 4;
    VN_database.dofStep = focus.blurEnd / float(VN_database.dofRadius);
    VN_database.dofApart = moment.step / moment.pixelParts;
    VN_database.winXMax += float(2 * VN_database.margin() + 1);
    VN_database.winYMax += float(2 * VN_database.margin() + 1);
}
