// For effects: no program of this project calls it. Other renders begin in sequence.cpp, tracer_sequence.cpp and
// hiddenline.cpp.

#include <stdio.h>

#include "core/matter/render/rencontrol.h"
#include "core/render/hiddenline.h"
#include "core/render/sequence.h"
#include "core/system/errors.h"

int VN_callRender()
{
    VN_defaultControl.dispfb = 0;
    VN_defaultControl.outtofil = 1;
    switch (VN_defaultControl.output) {
    case VN_RENDER_WIRE:
        VN_sequenceWireFrame();
        return 0;
    case VN_RENDER_HIDDEN1:
    case VN_RENDER_HIDDEN2:
        VN_sequenceHiddenLine(VN_defaultControl.output == VN_RENDER_HIDDEN1);
        return 0;
    case VN_RENDER_BUILT_IN:
        VN_sequenceRender();
        return 0;
    case VN_RENDER_TRACER:
        VN_sequenceRenderMental(/*batch=*/1);
        return 0;
    }
    fprintf(stderr,
            "Depthcue, Ghost, Rotoscopy and GL Hardware Renderer are not\nsupported in standalone mode.\n");
    return VN_ERR_BAD_ARGUMENT;
}
