// Chooses the buffers that a view is drawn into. A drawing into both is visible without a swap, and needn't be
// repeated.

#include <vector>

#include "core/model/view.h"
#include "core/system/event.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

namespace
{
struct Buffers {
    int window, drawn;
};
} // namespace

static std::vector<Buffers> formerBuffers;

void VN_windowSet(int drawingMode, __VN_Grafport *)
{
    formerBuffers.push_back({gl::winget(), gl::getbuffer()});
    if (drawingMode < VN_DRAWING_BACK || drawingMode > 5) // 3 to 5 act like VN_DRAWING_FRONT_OFF
        return;

    gl::frontbuffer(drawingMode == VN_DRAWING_BOTH);
    if (drawingMode == VN_DRAWING_BACK || drawingMode == VN_DRAWING_BOTH)
        gl::backbuffer(1);
}

void VN_windowUnset()
{
    if (!formerBuffers.empty()) {
        const Buffers former = formerBuffers.back();
        formerBuffers.pop_back();
        gl::winset(former.window);
        gl::frontbuffer((former.drawn & gl::FRNTBUFFER) != 0);
        gl::backbuffer((former.drawn & gl::BCKBUFFER) != 0);
    }
    gl::winset(VN_sysid);
}
