// Metaballs in the views

#include <cmath>

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball_engine.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view/pick.h"
#include "core/system/event.h"
#include "core/system/thread.h"
#include "draw/geometry.h"
#include "editor/deform/metaball.h"
#include "tests/draw/view_of_curves.h"

// Two balls at (60, 100) and (140, 100), with 40 pixels per unit
class ShownMetaballs : public ViewOfCurves
{
  protected:
    void SetUp() override
    {
        ViewOfCurves::SetUp();
        VN_metaballInit();
        VN_sysid = window;
        view.grafList = VN_procData->grafIndex = VN_grafListAdd();
        model = vn_newMetaSystemModel();
        system()->step = 0.1f;
        const VN_Vector turn = {}, size = {40, 40, 40}, one = {1, 1, 1};
        for (const VN_Vector &position : {VN_Vector{}, VN_Vector{2, 0, 0}}) {
            balls.push_back(vn_newMetaballModel());
            VN_modelCreateParentship(model, balls.back());
            VN_modelSetState(balls.back(), &one, &turn, &position);
        }
        const VN_Vector position = {60, 100, 0};
        VN_modelSetState(model, &size, &turn, &position);
        VN_graflistAddData(&VN_grafLists[view.grafList], model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    void TearDown() override
    {
        // The list has a node that points to the model, so it is cleared before the model is
        // disposed of.
        VN_graflistClear(&VN_grafLists[view.grafList]);
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
        VN_sysid = 0;
        VN_procData->grafIndex = formerList;
        ViewOfCurves::TearDown();
    }

    VN_MetaSystem *system() const { return static_cast<VN_MetaSystem *>(model->data[0]); }
    static VN_Metaball *ballOf(const __VN_Model *ball) { return static_cast<VN_Metaball *>(ball->data[0]); }
    __VN_GrafNode *nodeOf(__VN_Model *of)
    {
        return VN_findGlData(&VN_grafLists[view.grafList], of, VN_GRAF_MODEL);
    }

    // Returns whether something is drawn at this distance from the first ball, along the diagonal. A circle is drawn
    // there, while other lines meet only in its centre.
    static bool isOnDiagonal(double radius)
    {
        // A radius of 1 is 40 pixels, or 28.3 along each axis, which leads to the pixel at (88.3,
        // 128.3).
        return isDrawnAt(60 + 40 * radius * M_SQRT1_2, 100 + 40 * radius * M_SQRT1_2);
    }

    __VN_Model *model = nullptr;
    std::vector<__VN_Model *> balls;
    // Read when the fixture is constructed, so before SetUp() makes a new list the current one.
    const int formerList = VN_procData->grafIndex;
};

TEST_F(ShownMetaballs, ABallIsDrawnByItsOutlines)
{
    // Starts from a black view each time, so that the counts of separate calls can be compared.
    const auto draw = [&](auto function) {
        gl::cpack(BLACK);
        gl::clear();
        gl::cpack(WHITE);
        show([&] {
            gl::multmatrix(balls[0]->gmat);
            function(ballOf(balls[0]));
        });
        return drawnCount();
    };
    const int line = draw(VN_metaballDraw);
    EXPECT_TRUE(isOnDiagonal(ballOf(balls[0])->ratio));
    EXPECT_FALSE(isOnDiagonal(1));

    // The radius of influence is drawn dashed, and so is a ball that makes no surface.
    const int reach = draw(VN_metaballDrawInfluence);
    EXPECT_FALSE(isOnDiagonal(ballOf(balls[0])->ratio));
    // A solid circle of the larger radius would take more pixels than the outline in proportion;
    // the gaps between the dashes keep the count below 1.5 times.
    EXPECT_LT(reach, 1.5 * line);
    ballOf(balls[0])->weight = 0.5;
    EXPECT_EQ(reach, draw(VN_metaballDraw));
    // The dashed style must not stay on, or whatever is drawn next would be dashed too.
    EXPECT_EQ(0, gl::getlstyle());
}

TEST_F(ShownMetaballs, TheSurfaceIsDrawnAndPickedWhereItIs)
{
    show([&] {
        gl::multmatrix(model->gmat);
        VN_metaballDrawContour(system());
    });
    // The first ball is at the origin of the system and the second at x = 2. The vertex farthest
    // to the left therefore gives the radius of the first ball on the side where the second has
    // the least influence.
    double radius = 0;
    for (int i = 0; i < system()->nbVertices; ++i)
        radius = std::max(radius, -system()->vertices[i].position[0]);
    ASSERT_GT(radius, 0.3);
    EXPECT_TRUE(isOnDiagonal(radius));
    EXPECT_FALSE(isOnDiagonal(radius + 0.2));

    // (130, 105) is 10 and 5 pixels away from the second centre, 11.2 in all or 0.28 units, and so
    // inside the radius of more than 0.3 asserted above. (60, 180) is 2 units from the first ball
    // and hits neither, so the node of the system itself is returned.
    const struct {
        float x, y;
        __VN_Model *picked;
    } cases[] = {{60, 100, balls[0]}, {140, 100, balls[1]}, {130, 105, balls[1]}, {60, 180, model}};
    for (const auto &c : cases) {
        pointAt(c.x, c.y);
        EXPECT_EQ(nodeOf(c.picked), VN_metaSelectSphere(&view, nodeOf(model))) << c.x << " " << c.y;
    }
}
