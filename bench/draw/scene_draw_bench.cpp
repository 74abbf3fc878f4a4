// Drawing a whole scene in a view of 1280 x 1024 that turns. The aim: 25 pictures a second of a million shaded
// triangles.

#include <benchmark/benchmark.h>

#include <cmath>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/geometry/primitive.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/thread.h"
#include "draw/gl_layer.h"
#include "draw/scene_draw.h"
#include "platform/gl/gl.h"

// Arguments: balls along each side of a square, segments round each ball, the kind of shading, and whether the camera
// looks away
static void TurnScene(benchmark::State &state)
{
    VN_procData->dictIndex = VN_elemdictAdd();
    VN_procData->grafIndex = VN_grafListAdd();
    VN_ElemDict *dict = VN_elemDicts[VN_procData->dictIndex];
    VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
    VN_GrafList *list = &VN_grafLists[VN_procData->grafIndex];
    const int across = int(state.range(0)), segments = int(state.range(1));
    const float ahead = state.range(3) ? 2 : 0; // the camera looks away from the scene
    for (int i = 0; i < across * across; ++i) {
        __VN_Model *model = VN_modelAllocate("ball");
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0},
                        position = {2.2f * float(i % across - across / 2), 0,
                                    2.2f * float(i / across - across / 2)};
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshSphere(1, segments / 2, segments));
        VN_modelSetState(model, &one, &none, &position);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }

    gl::canvas(1280, 1024);
    gl::RGBmode();
    gl::doublebuffer();
    gl::gconfig();
    VN_GpropsGbl shared = VN_gpropsGblDef;
    VN_GraphicProps props = {};
    VN_GpropsInit(&props);
    props.glbVar = &shared;
    props.stopFct = nullptr;
    props.headLight = 1;
    props.material.shade = int(state.range(2));
    VN_Camera camera = {};
    VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
    VN_glStateInit(dict, &props);

    float angle = 0;
    const auto turn = [&] {
        angle += 0.01f;
        const float distance = 2.2f * float(across);
        camera.position = {distance * std::sin(angle), distance * 0.6f, distance * std::cos(angle)};
        camera.interest = {ahead * camera.position.x, ahead * camera.position.y, ahead * camera.position.z};
        VN_glClear(&props);
        VN_sceneDrawAntialias(dict, &camera, &props);
        gl::swapbuffers();
    };
    turn(); // makes the data that later frames reuse
    for (auto _ : state)
        turn();
    VN_graflistClear(list);
    gl::gexit();
}
BENCHMARK(TurnScene)
    ->ArgNames({"across", "segments", "shaded", "unseen"})
    ->Args({1, 100, 1, 0})
    ->Args({3, 330, 1, 0})
    ->Args({10, 100, 1, 0})
    ->Args({100, 10, 1, 0})
    ->Args({10, 32, 0, 0})
    ->Args({10, 100, 0, 0})
    ->Args({100, 10, 0, 1})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();
