/*
 * Base for tests that edit a curve with the mouse and check keys as well as pixels. SetUp opens a
 * window, gives the view a list of its own and animates the vertical position of a box with a
 * curve that tests fill through key. They call press for a command with the mouse, and draw before
 * count, which looks only at the pixels read last. TearDown draws the final state into the
 * transcript before anything is released.
 */
#pragma once

#include <string>
#include <vector>

#include "core/anim/fcurve_types.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/view.h"
#include "core/model/view/pick.h"
#include "core/system/event.h"
#include "draw/graphic_start.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "editor/ui/canvas.h"
#include "editor/view/draw_list.h"
#include "samples/write_picture.h"
#include "tests/anim/animated_scene.h"
#include "tests/built.h"
#include "tests/editor/transcript.h"
#include "tests/one_command.h"

// A curve of a model in a view of the editor, which shows frames 0 to 50 and values 0 to 5 in 400 x 400 pixels
struct CurveView : AnimatedScene {
    void SetUp() override
    {
        AnimatedScene::SetUp();
        openWindow();
        view.grafList = VN_grafListAdd();
        // The global list is replaced for the time of the test; former was stored when the object
        // was made, thus before this.
        VN_scngl = &VN_grafLists[size_t(view.grafList)];
        camera.viewType = VN_VIEW_FCURVES;
        camera.position = {25, 2.5f, 100};
        camera.interest = {25, 2.5f, 0};
        camera.nearPlane = 1;
        camera.farPlane = 1000;
        // Five values high and, by the aspect of 10, fifty frames wide. In 400 x 400 pixels this
        // makes 8 pixels for a frame and 80 for a value of 1, the factors used in count and press.
        camera.fov = 5;
        camera.aspect = camera.aspectScale = 10;
        view.camera = &camera;
        view.viewport = {0, 399, 0, 399};
        view.glWindow = -1;
        model = addModel("box");
        curve = animate(model, VN_FCV_MODEL_TRANSLATION_Y);
    }
    void TearDown() override
    {
        if (VN_sysid <= 0) // the user of the test had another one
            openWindow();
        draw();
        transcriptScreen();
        VN_historyDispose();
        VN_graflistClear(VN_scngl);
        VN_scngl = former;
        // The entries are a separate block and go first. The struct itself needs no check, as free
        // accepts a null pointer.
        if (view.pickProjection)
            free(view.pickProjection->entries);
        free(view.pickProjection);
        VN_sysid = 0;
        gl::resetAll();
        AnimatedScene::TearDown();
    }
    static void openWindow()
    {
        unsetenv("DISPLAY");
        gl::resetAll();
        // The position and the missing border apply to the window that is opened next, so they
        // come before winopen.
        gl::prefposition(0, 399, 0, 399);
        gl::noborder();
        VN_sysid = gl::winopen("curves");
        VN_graphicInit();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/0);
    }
    void key(int frame, float value, int interp)
    {
        VN_fcurveAddKeyAfter(curve, vn_newFrameKey(frame, value, interp));
    }
    void draw(const char *picture = nullptr)
    {
        VN_setGrafport(&view);
        gl::color(VN_windowViewport);
        gl::clear();
        for (__VN_GrafNode *node = VN_scngl->first; node; node = node->next) {
            // Lives for one node, so the planes chosen for a selected one don't carry over to the
            // next.
            const vn_KeepPlanes kept;
            vn_drawIntoPlanes(node->selected ? VN_select7WM : VN_unselectWM);
            vn_drawGrafnode(&view, node, /*stateNode=*/node, /*withOverlay=*/1);
        }
        pixels.assign(400 * 400, 0);
        // Read while the view is still taken, as unsetting it can make another window current.
        gl::lrectread(0, 0, 399, 399, pixels.data());
        VN_unsetGrafport();
        if (const char *folder = getenv("LUMACAST_PICTURES"); folder && picture)
            writePicture(VN_sysid, (std::string(folder) + "/" + picture + ".png").c_str());
    }
    // Counts the pixels near a frame and value that have the colour of this selection.
    int count(float frame, float value, int selection) const
    {
        // Frame 25 and value 2.5 are at (200, 200). The square around it has 11 x 11 pixels and is
        // cut off at the borders of the picture. Only the bits of the selection are compared.
        const int x = int(frame * 8), y = int(value * 80);
        int result = 0;
        for (int row = std::max(y - 5, 0); row <= std::min(y + 5, 399); ++row)
            for (int column = std::max(x - 5, 0); column <= std::min(x + 5, 399); ++column)
                result += (int(pixels[size_t(row * 400 + column)]) & VN_select7WM) == selection;
        return result;
    }

    // As for other tests. When the command ends, the model must already be where its curve puts it.
    template <class Act>
    auto inOneCommand(Act act, CommandResult expected = SAVED_CHANGE)
    {
        // Its destructor runs after act but before the command ends, whether act returns something
        // or not. If the refresh moves the model, the command had left it beside its curve.
        struct Followed {
            ~Followed()
            {
                const float left = model->trans.y;
                VN_sceneRefresh();
                EXPECT_FLOAT_EQ(left, model->trans.y);
            }
            const __VN_Model *model;
        };
        // Brings the model to its curve first, so that a difference found later comes from the
        // command.
        VN_sceneRefresh();
        // The qualified name calls the general function; without it this method would call itself.
        return ::inOneCommand(
            [&] {
                const Followed atOnce{model};
                return act();
            },
            expected);
    }

    // Presses a button at a frame and value, moves the pointer and releases the button.
    template <class Command>
    void press(Command command, float frame, float value, float toFrame, float toValue,
               int button = gl::LEFTMOUSE)
    {
        // Turns a frame and value into a step that moves the pointer to their pixel.
        const auto pointer = [](float atFrame, float atValue) {
            return gl::pointer(int(atFrame * 8), int(atValue * 80));
        };
        VN_setGrafport(&view); // the camera needs the place of the view
        VN_unsetGrafport();
        VN_Event event = {};
        event.type = VN_EVENT_VIEW;
        event.data = &view;
        event.code = button;
        event.x = int(frame * 8);
        event.y = int(value * 80);
        gl::setvaluator(gl::MOUSEX, short(event.x), 0, 399);
        gl::setvaluator(gl::MOUSEY, short(event.y), 0, 399);
        // The pointer first goes half of the way at the old height, then to its goal, so a command
        // sees a movement and not just its end.
        gl::play({gl::polls(1), gl::press(button), pointer((frame + toFrame) / 2, value),
                  pointer(toFrame, toValue)});
        // Uses up the one poll at the start of the script, so the button is down when the command
        // begins.
        gl::getbutton(button);
        inOneCommand([&] { command(&event); });
    }

    VN_GrafList *const former = VN_scngl;
    __VN_Model *model = nullptr;
    fcurve *curve = nullptr;
    std::vector<uint32_t> pixels;
    VN_Camera camera = {};
    __VN_Grafport view = {};
};
