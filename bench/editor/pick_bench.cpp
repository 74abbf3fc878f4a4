// A click in a scene of many models: models that aren't near the pointer should cost next to nothing.

#include <benchmark/benchmark.h>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "editor/ui/event.h"
#include "editor/view/pick.h"
#include "platform/gl/gl.h"

// Times a click at a fixed pointer position among many small cubes. It opens a window at the
// screen's origin, sets up a front view, puts the cubes in the view's list and sets the mouse
// valuators. VN_gLSelect is given only the view, so the pointer has to be in place before the
// loop. Each call of the function builds the scene anew and clears the list at its end.
static void PickAmongModels(benchmark::State &state)
{
    gl::prefposition(0, 399, 0, 399);
    VN_sysid = gl::winopen("views");
    VN_coordx = gl::MOUSEX;
    VN_coordy = gl::MOUSEY;
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_FRONT;
    camera.position = {200, 200, 100};
    camera.interest = {200, 200, 0};
    camera.nearPlane = 1;
    camera.farPlane = 1000;
    camera.fov = 400;
    camera.aspectScale = 1;
    __VN_Grafport view = {};
    view.camera = &camera;
    view.viewport = {0, 399, 0, 399};
    view.glWindow = -1;
    view.grafList = VN_grafListAdd();

    VN_GrafList *list = &VN_grafLists[size_t(view.grafList)];
    for (int i = 0; i < state.range(0); ++i) {
        __VN_Model *model = VN_modelAllocate("cube");
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({-1, -1, -1}, {1, 1, 1}));
        // Rows of 400 along x: 1000 cubes reach y = 2, and 100000 reach y = 249. Cube 40200 stands
        // at (200, 100), the same numbers as the pointer's, and exists only in the larger run.
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0},
                        position = {float(i % 400), float(i / 400 % 400), 0};
        VN_modelSetState(model, &one, &none, &position);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    gl::setvaluator(gl::MOUSEX, 200, 0, 1279);
    gl::setvaluator(gl::MOUSEY, 100, 0, 1023);
    for (auto _ : state)
        benchmark::DoNotOptimize(VN_gLSelect(&view));
    VN_graflistClear(list);
    gl::gexit();
}
BENCHMARK(PickAmongModels)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);
