// Systems of metaballs in a scene

#include "core/deform/metaball.h"

#include <cmath>
#include <tuple>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/deform/metaball_engine.h"
#include "core/model/duplicate.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "core/system/user.h"
#include "tests/anim/animated_scene.h"
#include "tests/editor/dialog_user.h"

class Metaballs : public AnimatedScene
{
  protected:
    // The accuracy that expectExtent() asks for depends on these cell sizes, which are small
    // against a ball's radius of 0.5.
    __VN_Model *addSystem(const char *name)
    {
        __VN_Model *model = newModel(name);
        VN_MetaSystem *system = VN_metaSystemAllocate();
        system->owner = model;
        system->step = 0.1f;
        system->fineStep = 0.05f;
        VN_modelAddDefinition(model, VN_MODELTYPE_META_SYSTEM, system);
        return model;
    }

    VN_Metaball *addBall(__VN_Model *father, float x)
    {
        __VN_Model *model = newModel("ball", father);
        VN_Metaball *ball = VN_metaballAllocate(model);
        VN_modelAddDefinition(model, VN_MODELTYPE_METABALL, ball);
        move(model, x);
        return ball;
    }

    static void move(__VN_Model *model, float x, float size = 1)
    {
        const VN_Vector scaling = {size, size, size}, rotation = {}, position = {x, 0, 0};
        VN_modelSetState(model, &scaling, &rotation, &position);
    }

    static VN_MetaSystem *systemOf(__VN_Model *model) { return static_cast<VN_MetaSystem *>(model->data[0]); }

    // Returns the extent of the surface along x; 0 0 if there is none.
    static std::pair<double, double> extent(__VN_Model *model)
    {
        VN_MetaSystem *system = systemOf(model);
        // Has to come before the vertices and their number are read, since it brings the surface
        // up to date.
        VN_metaSysGetSurface(system, VN_META_WITH_NORMALS, VN_META_NORMAL_STEP);
        std::pair<double, double> result;
        for (int i = 0; i < system->nbVertices; ++i) {
            const double x = system->vertices[i].position[0];
            // The first vertex sets both ends. Starting from 0 would turn a surface from 4 to 6
            // into one from 0 to 6.
            result = i ? std::pair(std::min(result.first, x), std::max(result.second, x)) : std::pair(x, x);
        }
        return result;
    }

    static void expectExtent(__VN_Model *model, double from, double to)
    {
        // The allowance is 0.4 percent of the length, for example 0.02 for a surface from -0.5 to
        // 4.5.
        const auto [first, last] = extent(model);
        EXPECT_NEAR(first, from, 0.004 * (to - from));
        EXPECT_NEAR(last, to, 0.004 * (to - from));
    }

    static float volume(__VN_Model *model)
    {
        // Measured in the system's own space, so the scaling of its model doesn't count.
        float volume, area;
        VN_metaSystemVolumeSurface(systemOf(model), &volume, &area);
        return volume;
    }
};

// The surface must follow in the space of the system, wherever the system is, and also if there are models between it
// and the balls.
TEST_F(Metaballs, SurfaceFollowsItsBalls)
{
    // The second ball is at 1 in a model at 3, hence at 4 in the system, and its radius of 0.5
    // takes the surface to 4.5. The system's own place 7 and size 2 must not show. The balls are
    // too far apart to blend, so the volume is that of two spheres, about 1.05.
    __VN_Model *system = addSystem("system"), *between = newModel("between", system);
    addBall(system, 0);
    __VN_Model *second = addBall(between, 1)->owner;
    move(system, 7, 2);
    move(between, 3);
    expectExtent(system, -0.5, 4.5);
    EXPECT_NEAR(volume(system), 2 * 4 / 3.0 * M_PI * 0.125, 0.03);

    move(second, 2);
    expectExtent(system, -0.5, 5.5);

    VN_graflistAddData(list, system, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The toggle works on the selection, so the model has to be the only one selected.
    const auto hideOrShow = [this](__VN_Model *model) {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, VN_findGlData(list, model, VN_GRAF_MODEL), VN_ONLY_NODE);
        VN_toggleHideGlSelected(list, /*keepSelection=*/1);
    };
    hideOrShow(second);
    expectExtent(system, -0.5, 0.5);
    // Ghosted balls count as if they were shown; the next toggle takes the ball out again.
    VN_graflistGhostHidden(list);
    expectExtent(system, -0.5, 5.5);
    hideOrShow(second);
    expectExtent(system, -0.5, 0.5);
    hideOrShow(system); // its instances show it whole, like other hidden masters
    expectExtent(system, -0.5, 5.5);
    hideOrShow(system);
    expectExtent(system, -0.5, 0.5);

    // The second ball is hidden at this point, so the extent stays as it is. The surface must
    // still be found when a model below the system has lost its ball.
    VN_modelDeleteDefinition(second, VN_ALL_DEFINITIONS);
    expectExtent(system, -0.5, 0.5);
}

// Bounding boxes and views use these points.
TEST_F(Metaballs, PointsLieOnTheSurfaces)
{
    VN_metaballInit();
    __VN_Model *system = addSystem("system");
    VN_Metaball *ball = addBall(system, 0);
    ball->exponents[0] = ball->exponents[1] = ball->exponents[2] = 4;
    move(system, 5, 2);

    struct Box {
        // Reversed bounds, so that the first point replaces both.
        float min = 1000, max = -1000;
        int count = 0;
    };
    // Points must arrive numbered from 0 without gaps, which the count checks on the way.
    const auto visit = [](VN_Vector *point, int index, void **data) {
        Box *box = static_cast<Box *>(*data);
        EXPECT_EQ(index, box->count++);
        box->min = std::min(box->min, point->x);
        box->max = std::max(box->max, point->x);
    };
    Box outlines, surface;
    void *data = &outlines;
    // The ball sits at the origin of the system, so the system's matrix serves for it too. Size 2
    // makes its radius 1 around x = 5, hence 4 to 6 for outlines and surface alike.
    float matrix[4][4];
    VN_matrixCopy(system->gmat, matrix);
    VN_metaballTraversePnts(ball, matrix, /*full=*/0, visit, &data);
    // The callback gets the address of this pointer, so setting it anew sends the second traversal
    // into its own box.
    data = &surface;
    VN_modelTraverseCVs(system, visit, &data, /*ownMatrix=*/1);

    EXPECT_EQ(outlines.count, 72);
    for (const Box &box : {outlines, surface}) {
        EXPECT_NEAR(box.min, 4, 0.05);
        EXPECT_NEAR(box.max, 6, 0.05);
    }
}

TEST_F(Metaballs, CopiesOfASystemBlendAsItDoes)
{
    __VN_Model *original = addSystem("system");
    // Centres 0.7 apart with a radius of 0.6 overlap, so it makes a difference whether the balls
    // blend.
    for (float x : {0.0f, 0.7f, 1.4f})
        addBall(original, x)->ratio = 0.6;
    const float blended = volume(original);

    metaGroup *left, *right;
    VN_MetaSystem *system = systemOf(original);
    VN_metaSystemAddGroup(system, "left", &left);
    VN_metaSystemAddGroup(system, "right", &right);
    // The first ball goes to the left group and the other two to the right one, so just the
    // blending between the first ball and the rest is lost.
    __VN_Model *ball = original->son;
    vn_metaGroupAddBall(left, static_cast<VN_Metaball *>(ball->definition));
    for (ball = ball->brother; ball; ball = ball->brother)
        vn_metaGroupAddBall(right, static_cast<VN_Metaball *>(ball->definition));
    vn_metaSystemSetBlending(system, left, right, /*blend=*/false);
    // Has the surface computed anew, so that the volume is not the one from before the groups.
    VN_metaballTouch(nullptr, system);
    const float apart = volume(original);
    EXPECT_LT(apart, 0.95f * blended);

    __VN_Model *copy = VN_modelCopy(original, /*father=*/nullptr);
    models.push_back(copy);
    VN_modelUpdateSonState(nullptr, copy, VN_WITH_SUBTREE);
    EXPECT_FLOAT_EQ(volume(copy), apart);
    // Compared with the double 0.6: a detour through float would give 0.60000002 and fail.
    EXPECT_EQ(static_cast<const VN_Metaball *>(copy->son->definition)->ratio, 0.6) << "dialogs show it";

    // The groups are given in reverse order here, as a pair is the same whichever comes first.
    vn_metaSystemSetBlending(system, right, left, /*blend=*/true);
    VN_metaballTouch(nullptr, system);
    EXPECT_FLOAT_EQ(volume(original), blended);
}

TEST_F(Metaballs, UndoBringsTheFormerSurfaceBack)
{
    __VN_Model *model = addSystem("system");
    addBall(model, 0);
    __VN_GrafNode *node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const auto countVertices = [=] {
        VN_metaSysGetSurface(systemOf(model), VN_META_WITH_NORMALS, VN_META_NORMAL_STEP);
        return systemOf(model)->nbVertices;
    };
    const int before = countVertices();
    vn_historyBeginCommand("Info");
    // Saved after the command begins and before the change, because undo returns to what was
    // saved.
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
    systemOf(model)->step *= 0.5f;
    VN_metaballTouch(/*ball=*/nullptr, systemOf(model));
    vn_historyEndCommand();
    const int after = countVertices();
    // Cells of half the size give about four times as many vertices on the same surface, so more
    // than twice is a cautious bound.
    EXPECT_GT(after, 2 * before);
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(before, countVertices());
    EXPECT_EQ(1, VN_historyUndoRedo(VN_REDO));
    EXPECT_EQ(after, countVertices());
    VN_historyDispose();
}

// When a ball flows out of another, the volume of both shrinks. Keys of the system's scaling must compensate for that in
// renders, also if the cells of views are as large as a ball's radius, as in new systems.
TEST_F(Metaballs, VolumeIsKeptFromFrameToFrame)
{
    const int former[] = {VN_frameStart, VN_frameEnd, VN_frameCurrent};
    VN_frameStart = VN_frameCurrent = 1;
    VN_frameEnd = 3;

    __VN_Model *system = addSystem("system");
    addBall(system, 0);
    __VN_Model *moving = addBall(system, 0)->owner;
    VN_graflistAddData(list, system, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Curve times are in seconds. Both balls are in the same place at frame 1 and two units apart
    // at frame 3.
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{1.0f / VN_frameRate, 0}, {3.0f / VN_frameRate, 2}});
    // Measures with fine cells and multiplies by the determinant of the matrix, since volume()
    // leaves the scaling out: a scaling by s along all axes counts s cubed. The step of 0.5 set
    // afterwards is what the command finds when it starts.
    const auto worldVolume = [&](int frame) {
        VN_sceneFrameUpdate(frame);
        systemOf(system)->step = systemOf(system)->fineStep;
        VN_metaballTouch(nullptr, systemOf(system));
        const float rendered = volume(system) * VN_matrixDeterminant3(system->gmat);
        systemOf(system)->step = 0.5f;
        VN_metaballTouch(nullptr, systemOf(system));
        return rendered;
    };
    const float first = worldVolume(1);
    // Without keys more than a tenth of the volume is lost, so there is something to compensate
    // for.
    EXPECT_LT(worldVolume(3), 0.9f * first);

    { // A press ends the command before the next frame; finished frames keep their keys.
        const PresentUser user;
        // The press comes after nine quiet polls and must leave one key, that of the first frame.
        gl::play({gl::polls(9), gl::press(gl::LEFTMOUSE), gl::polls(1000)});
        VN_metaSystemPreserveVolume();
    }
    const fcurve *keyed = VN_edFindFcv(vn_elementOf(system), VN_RELGR_TRANSFO, VN_ATTR_MODEL_SCALING);
    ASSERT_TRUE(keyed);
    EXPECT_EQ(1, keyed->nbKeys);

    struct Watcher : vn_User { // whenever the program asks, the editor draws the views and the frame slider
        std::vector<int> frames;
        bool wantsToStop(std::initializer_list<int>) override
        {
            frames.push_back(VN_frameCurrent);
            return false;
        }
    } watcher;
    // The watcher is a local variable, so the former user has to be back before the test ends.
    vn_User *const formerUser = vn_setUser(&watcher);
    VN_metaSystemPreserveVolume();
    vn_setUser(formerUser);
    // These numbers fit one question ahead of each of the three frames: 1 is still current ahead
    // of frame 2, and 2 ahead of frame 3.
    EXPECT_EQ((std::vector{1, 1, 2}), watcher.frames);
    // The frames are visited out of order, so the volume has to come from the keys and not from
    // the frame before.
    for (int frame : {2, 3, 1})
        EXPECT_NEAR(worldVolume(frame) / first, 1, 0.01) << frame;
    if (system->path)
        models.push_back(system->path); // the position was keyed on it
    std::tie(VN_frameStart, VN_frameEnd, VN_frameCurrent) = std::tuple(former[0], former[1], former[2]);
}

TEST_F(Metaballs, SurfacesTooFineForTheMemoryGetLargerCells)
{
    __VN_Model *system = addSystem("system");
    move(addBall(system, 0)->owner, 0, 1000);
    // Cells of size 0 would never fill the surface, so a usable size has to be chosen instead and
    // reported on stderr. The extent may be off by 4 units, 0.4 percent of 1000, and the bound on
    // polygons rules out needlessly large cells.
    systemOf(system)->step = 0;
    // Capturing starts before expectExtent(), because the surface is made in there.
    testing::internal::CaptureStderr();
    expectExtent(system, -500, 500);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("surface of system"), std::string::npos);
    EXPECT_GT(systemOf(system)->nbPolygons, 100000);
}

// A single system in the list is meant even if nothing is selected. With two, the selection
// decides, and without one the answer is null, even if a system may be created.
TEST_F(Metaballs, SelectionTellsWhichSystemIsMeant)
{
    EXPECT_EQ(VN_getActiveMetaSystem(/*create=*/0), nullptr);
    __VN_Model *first = addSystem("first"), *second = addSystem("second");
    __VN_Model *balls[] = {addBall(first, 0)->owner, addBall(first, 1)->owner, addBall(second, 0)->owner};
    VN_graflistAddData(list, first, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    EXPECT_EQ(VN_getActiveMetaSystem(/*create=*/0), systemOf(first));
    VN_graflistAddData(list, second, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    EXPECT_EQ(VN_getActiveMetaSystem(/*create=*/1), nullptr);

    // Adds to the selection without clearing it, so in the end balls of both systems are selected
    // and the answer is ambiguous.
    const auto select = [&](__VN_Model *model) {
        VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    };
    select(balls[0]);
    select(balls[1]);
    EXPECT_EQ(VN_getActiveMetaSystem(/*create=*/0), systemOf(first));
    select(balls[2]);
    EXPECT_EQ(VN_getActiveMetaSystem(/*create=*/0), nullptr);
}

TEST_F(Metaballs, NewBallsGoIntoTheNewestSystem)
{
    DialogUser user;
    user.begin();
    for (int count = 1; count <= 2; ++count) {
        VN_addMetaSystem();
        // Read before a ball is added, since each new ball becomes the last selected node.
        __VN_Model *system = vn_modelOf(list->lastSelected);
        models.push_back(system);
        // When the second ball is added, the last selected node is the first ball and no longer
        // the system; the ball must go into the same system all the same.
        for (int ball = 0; ball < 2; ++ball) {
            VN_addMetaball();
            ASSERT_TRUE(list->lastSelected);
            EXPECT_EQ(system, vn_modelOf(list->lastSelected)->father) << "system " << count;
        }
    }
    user.end();
}
