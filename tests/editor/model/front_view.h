/*
 * Lets tests run editing commands on one model with a scripted mouse and no display. SetUp opens a
 * window and ties a camera and a viewport to it, so that plain arithmetic turns a world coordinate
 * into a pixel. A test first adds geometry, which becomes the selected node, and then gives a
 * command to press, which scripts the mouse and calls the command with the matching event. Window,
 * mouse and Pointer state are global, so TearDown resets them before the scene goes.
 */
#pragma once

#include <vector>

#include "core/geometry/spline.h"
#include "core/model/history.h"
#include "core/system/vector_operators.h"
#include "draw/view_projection.h"
#include "editor/model/point_edit.h"
#include "tests/database/current_scene.h"
#include "tests/editor/view/pointer.h"

// A selected model in a front view of 200 by 200 pixels. A pixel is a unit of the world; its centre is at half units.
struct FrontView : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        unsetenv("DISPLAY");
        gl::resetAll();
        gl::prefposition(0, SIZE - 1, 0, SIZE - 1);
        VN_sysid = gl::winopen("points");
        // The centres of the first and the last of the 200 pixels lie at -99.5 and 99.5, which is
        // 199 units apart.
        camera.fov = SIZE - 1;
        view.camera = &camera;
        view.grafList = VN_procData->grafIndex;
        view.viewport = {0, SIZE - 1, 0, SIZE - 1};
        VN_setGrafport(&view); // the camera needs the place of the view
        VN_unsetGrafport();
        gl::setvaluator(gl::MOUSEX, SIZE / 2, 0, SIZE - 1);
        gl::setvaluator(gl::MOUSEY, SIZE / 2, 0, SIZE - 1);
    }
    void TearDown() override
    {
        VN_sysid = 0;
        Pointer::under = Pointer::alsoUnder = nullptr;
        Pointer::sequence.clear();
        gl::resetAll();
        // A command may have added or deleted roots, so they are read from the list again.
        // Submodels have another type and are left out here.
        models.clear();
        for (const __VN_GrafNode *each = list->first; each; each = each->next)
            if (each->type == VN_GRAF_MODEL)
                models.push_back(vn_modelOf(each));
        VN_historyDispose();
        disposeMaterials();
        CurrentScene::TearDown();
    }

    __VN_Model *add(VN_ModelType type, void *geometry)
    {
        __VN_Model *model = newModel("shape");
        models.clear();
        VN_modelAddDefinition(model, type, geometry);
        node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_SELECTED);
        return model;
    }
    VN_Spline *addSpline(VN_SplineType type, const std::vector<VN_Vector> &positions)
    {
        VN_Spline *spline = VN_splineAllocate();
        spline->type = type;
        for (const VN_Vector &position : positions)
            VN_splineAddPoint(spline, spline->nbKey, &position);
        return static_cast<VN_Spline *>(add(VN_MODELTYPE_SPLINE, spline)->definition);
    }

    VN_Event eventAt(const VN_Vector &at, int button = gl::LEFTMOUSE)
    {
        VN_Event event = {};
        event.type = VN_EVENT_VIEW;
        event.data = &view;
        event.code = button;
        // Gives the pixel whose centre is at this place: 0.5 becomes 100 and -0.5 becomes 99.
        // Places outside the view are not clipped.
        event.x = int(at.x + SIZE / 2 - .5f);
        event.y = int(at.y + SIZE / 2 - .5f);
        return event;
    }
    // Presses a button at a place and releases it that far away.
    void press(void (*command)(VN_Event *event), VN_Vector at, VN_Vector offset, int button = gl::LEFTMOUSE)
    {
        VN_Event event = eventAt(at, button);
        const int x = event.x, y = event.y;
        // A command that reads the mouse instead of the event must find the same place. The offset
        // is cut to whole pixels, so 2.9 moves by 2.
        gl::setvaluator(gl::MOUSEX, short(x), 0, SIZE - 1);
        gl::setvaluator(gl::MOUSEY, short(y), 0, SIZE - 1);
        gl::play({gl::polls(1), gl::press(button), gl::pointer(x + int(offset.x), y + int(offset.y))});
        gl::getbutton(button);
        command(&event);
    }
    static void drag(VN_Event *event) { VN_dragPoint(event, /*node=*/nullptr, /*point=*/-1); }

    enum { SIZE = 200 };
    VN_Camera camera = vn_pointerCamera();
    __VN_Grafport view = {};
    __VN_GrafNode *node = nullptr;
};

inline ::testing::AssertionResult isAt(const VN_Vector &position, float x, float y, float z = 0)
{
    if (length(position - VN_Vector{x, y, z}) < 1e-3f)
        return ::testing::AssertionSuccess();
    return ::testing::AssertionFailure() << position.x << " " << position.y << " " << position.z;
}
