/*
 * Checks which node a click finds, by drawing nodes as dots around the pointer. The file supplies
 * its own vn_pickWindowProjection and vn_drawGrafnode, which the selection calls: the first
 * records the area that is searched, the second draws a node and checks the state during picking.
 * The fixture keeps a view, its list of nodes and their models, and pickAt moves the pointer
 * before it asks for the node there.
 */
#include "core/graphic/pick.h"

#include "core/deform/metaball.h"
#include "core/geometry/mesh.h"
#include "core/graphic/draw_state.h"
#include "core/graphic/graflist.h"
#include "core/matter/camera.h"
#include "core/model/model.h"
#include "core/ui/event.h"
#include "core/view/view.h"
#include "tests/gl/screen.h"

using namespace gl;

// Simple views: one unit is one pixel, and a node is drawn as a dot at its model's position.
static std::vector<int> pickArea;

void vn_pickWindowProjection(__VN_Grafport *, int left, int right, int bottom, int top)
{
    pickArea = {left, right, bottom, top};
    viewport(left, right, bottom, top);
    // The half units put whole coordinates at pixel centres: columns 2 to 10 are 9 pixels, and 1.5
    // to 10.5 are 9 units.
    ortho2(left - 0.5f, right + 0.5f, bottom - 0.5f, top + 0.5f);
}

void vn_drawGrafnode(__VN_Grafport *view, __VN_GrafNode *node, __VN_GrafNode *, int)
{
    EXPECT_EQ(VN_pickingMode, 1);
    EXPECT_EQ(vn_drawingcam, view->camera);
    const VN_Vector &place = static_cast<__VN_Model *>(node->data)->trans;
    rectf(place.x - 0.2f, place.y - 0.2f, place.x + 0.2f, place.y + 0.2f);
}

namespace
{

struct PointPick : Screen {
    void SetUp() override
    {
        Screen::SetUp();
        VN_coordx = MOUSEX;
        VN_coordy = MOUSEY;
        view.grafList = VN_grafListAdd();
        view.camera = &camera;
        view.viewport = {2, 19, 0, 19};
        list = &VN_grafLists[view.grafList];
    }
    void TearDown() override
    {
        // The nodes point to the models, so the list is emptied before the models are disposed of.
        VN_graflistClear(list);
        for (__VN_Model *model : models)
            VN_modelDispose(&model, 0);
        Screen::TearDown();
    }

    __VN_GrafNode *at(float x, float y)
    {
        models.push_back(VN_modelAllocate("dot"));
        models.back()->trans = {x, y, 0};
        return VN_graflistAddData(list, models.back(), VN_GRAF_MODEL, 0);
    }
    __VN_GrafNode *pickAt(int x, int y, int onlySelected = 0)
    {
        setvaluator(MOUSEX, x, 0, 100);
        setvaluator(MOUSEY, y, 0, 100);
        return VN_gLSelectSelected(&view, onlySelected);
    }

    VN_Camera camera = {};
    __VN_Grafport view = {};
    VN_GrafList *list = nullptr;
    std::vector<__VN_Model *> models;
};

} // namespace

TEST_F(PointPick, FindsWhatIsShownNearThePointer)
{
    __VN_GrafNode *behind = at(10, 10), *other = at(18, 18), *front = at(11, 11);
    EXPECT_EQ(pickAt(10, 10), front); // drawn first
    EXPECT_EQ(pickAt(17, 17), other);
    EXPECT_EQ(pickAt(18, 2), nullptr);

    front->display = VN_SHOW_HIDDEN;
    EXPECT_EQ(pickAt(10, 10), behind);
    camera.viewType = VN_VIEW_SCHEMATIC; // shows hidden nodes too
    EXPECT_EQ(pickAt(10, 10), front);
    camera.viewType = 0;

    EXPECT_EQ(pickAt(10, 10, 1), nullptr);
    behind->selected = VN_SELECTED_MEMBER;
    EXPECT_EQ(pickAt(10, 10, 1), behind);
    EXPECT_EQ(VN_pickingMode, 0);

    // The area reaches 5 pixels to each side of the pointer. Around (5, 18) that is 0 to 10 and 13
    // to 23, cut to the viewport's 2 to 19 and 0 to 19.
    pickAt(5, 18);
    EXPECT_EQ(pickArea, (std::vector<int>{2, 10, 13, 19})); // not beyond the view

    view.grafList = -1;
    EXPECT_EQ(pickAt(10, 10), nullptr);
    camera.viewType = VN_VIEW_DOPESHEET;
    pickArea.clear();
    EXPECT_EQ(pickAt(10, 10), nullptr);
    EXPECT_TRUE(pickArea.empty());
}

TEST_F(PointPick, TellsNodesApartInLongLists)
{
    __VN_GrafNode *last = at(5, 5);
    // More nodes than 16 bits can count, so a node's number cut to 16 bits would name another one.
    // These lie far outside the view and can't be hit.
    for (int i = 0; i < 70000; ++i)
        at(500, 500);
    EXPECT_EQ(pickAt(5, 5), last);
}
