// VN_elemPick is for effects: no program here calls it. Clicks in views are resolved in editor/view/pick_node.cpp.

#include <algorithm>

#include "core/database/elemdict.h"
#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "draw/gl_layer.h"
#include "draw/scene_draw.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// Elements are picked by drawing them one after the other into a small window that holds just the rectangle. Before
// each element the pixels are cleared but the depths are kept, so the last element that leaves pixels is the nearest
// one.

namespace
{
class Stage
{
  public:
    Stage(int x, int y, int width, int height)
        : formerWindow(gl::winget()), nbPixels(size_t(width) * size_t(height)), right(width - 1),
          top(height - 1)
    {
        short viewLeft, viewRight, viewBottom, viewTop;
        gl::getviewport(&viewLeft, &viewRight, &viewBottom, &viewTop);
        window = gl::canvas(width, height);
        gl::RGBmode();
        gl::gconfig();
        VN_glMmodeMviewing();
        gl::viewport(viewLeft - x, viewRight - x, viewBottom - y, viewTop - y);
        gl::zbuffer(1);
        gl::czclear(GROUND, gl::Z_FAR);
    }
    ~Stage()
    {
        gl::winclose(window);
        gl::winset(formerWindow);
    }
    Stage(const Stage &) = delete;

    // Whether an element has left pixels since the last call. Clears them for the next element
    bool clearDrawn()
    {
        std::vector<uint32_t> pixels(nbPixels, GROUND);
        gl::lrectread(0, 0, right, top, pixels.data());
        const bool isClean = std::ranges::count(pixels, GROUND) == std::ptrdiff_t(nbPixels);
        gl::cpack(GROUND);
        gl::clear();
        return !isClean;
    }

  private:
    static constexpr uint32_t GROUND = 0x00ff01ff; // differs from all mattes, which are grey
    const int formerWindow;
    const size_t nbPixels;
    const int right, top;
    int window;
};
} // namespace

__VN_Elem *VN_elemPick(VN_ElemDict *dict, __VN_Elem *camera, int chapter, VN_GraphicProps *props, int left,
                       int right, int bottom, int top)
{
    if (!camera)
        camera = VN_camGetActive(dict);
    if (!camera || !camera->data || right < left || top < bottom)
        return nullptr;

    Stage stage(left, bottom, right - left + 1, top - bottom + 1);
    VN_GraphicProps flat = *props;
    VN_GpropsGbl shared =
        *props->glbVar; // a copy, since drawing notes in it which material is bound in this window
    flat.glbVar = &shared;
    flat.material.matte = flat.material.shade;
    vn_cameraProject(vn_cameraOf(camera), &flat);

    __VN_Elem *nearest = nullptr;
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter])) {
        VN_elemDraw(dict, elem, chapter, /*setCamera=*/0, /*recurse=*/0, &flat);
        if (stage.clearDrawn())
            nearest = elem;
    }
    return nearest;
}
