/*
 * Checks that VN_modelSymmetry builds a true mirror image of a branch and of a kinematic chain.
 * The expected places come from reflect, computed apart from the code under test, and are compared
 * with the vertices or joints of the image in world space. Since the matrices depend on the global
 * scaling method, the branch test updates the models after each change of method and puts the
 * settings back at the end.
 */
#include <gtest/gtest.h>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/model/mirror.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "core/system/vector_operators.h"
#include "tests/kinematics/chain_fixture.h"

namespace
{
__VN_Model *addCube(__VN_Model *father, VN_Vector scaling, VN_Vector rotation, VN_Vector position)
{
    __VN_Model *model = VN_modelAllocate("cube");
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
    if (father)
        VN_modelCreateParentship(father, model);
    VN_modelSetState(model, &scaling, &rotation, &position);
    return model;
}

// Dividing by the squared length lets the normal have any length but zero. With plane point (0, 4,
// 0) and normal (0, -2, 0), the point (0, 1, 0) gives 2 * 6 / 4 = 3 and lands on (0, 7, 0).
VN_Vector reflect(VN_Vector point, const VN_Plane &plane)
{
    return point -
           plane.normal * (2 * dot(point - plane.point, plane.normal) / dot(plane.normal, plane.normal));
}

VN_Vector inWorld(const __VN_Model *model, VN_Vector point)
{
    VN_vectorMultiplyMatrix(&point, model->gmat, &point, 1);
    return point;
}

// Checks that each vertex is at its mirrored place and that the polygons still face outwards.
void expectImage(const __VN_Model *model, const __VN_Model *image, const VN_Plane &plane)
{
    const auto *mesh = static_cast<const VN_Mesh *>(model->definition);
    const auto *mirrored = static_cast<const VN_Mesh *>(image->definition);
    for (int i = 0; i < mesh->nbVertices; ++i)
        EXPECT_LE(length(reflect(inWorld(model, mesh->vertices[i].position), plane) -
                         inWorld(image, mirrored->vertices[i].position)),
                  0.0001f);

    // The centre lies at z = -0.5 in the image's own space, as its points are expected on the
    // negative side of Z there.
    const VN_Vector centre = inWorld(image, {0.5f, 0.5f, -0.5f});
    for (int i = 0; i < mirrored->nbPolygons; ++i) {
        const VN_Polygon &polygon = mirrored->polygons[i];
        const auto corner = [&](int n) {
            return inWorld(image, mirrored->vertices[polygon.nodes[n].vertex].position);
        };
        // A reflection reverses the turning sense of a polygon, so the image faces outwards only
        // if its corners run the other way round.
        EXPECT_GT(dot(cross(corner(1) - corner(0), corner(2) - corner(1)), corner(0) - centre), 0);
    }
}
} // namespace

TEST(Mirror, ABranchHasItsImageBehindThePlane)
{
    const VN_Manipulation settings = VN_glbManip;
    __VN_Model *father = VN_modelAllocate("father");
    const VN_Vector size = {2, 2, 2}, turn = {0.4f, -1.2f, 2}, position = {3, 1, -2};
    VN_modelSetState(father, &size, &turn, &position);
    __VN_Model *model = addCube(father, {1, 1, 1}, {1, 0.3f, -0.5f}, {1, 2, 3});
    __VN_Model *son = addCube(model, {0.5f, 3, 1}, {-0.7f, 2, 0.1f}, {0, 1, 4});

    const VN_Plane planes[] = {{{}, {1, 0, 0}}, {{0, 4, 0}, {0, -2, 0}}, {{1, 2, 3}, {1, 2, -0.5f}}};
    for (const int method : {VN_SCALING_DEFAULT, VN_SCALING_CLASSICAL}) {
        VN_glbManip.scalingMethod = method;
        vn_modelUpdateBranch(nullptr, father);
        for (const VN_Plane &plane : planes)
            for (const int branch : {0, 1}) {
                __VN_Model *image = VN_modelSymmetry(model, &plane, branch);
                ASSERT_NE(nullptr, image);
                expectImage(model, image, plane);
                // With branch 0 the image is made without the son.
                ASSERT_EQ(branch, image->son != nullptr);
                if (branch)
                    expectImage(son, image->son, plane);
                VN_modelDispose(&image, VN_WITHOUT_BROTHERS);
            }
    }

    // A plane whose normal is zero has no image.
    const VN_Plane none = {};
    EXPECT_EQ(nullptr, VN_modelSymmetry(model, &none, 1));
    VN_modelDispose(&father, VN_WITHOUT_BROTHERS);
    VN_glbManip = settings;
}

// The mirrored chain stands like the original, and bends the mirrored way towards a mirrored goal.
TEST(Mirror, TheImageOfAChainBendsTheOtherWay)
{
    Chain chain({2, 1.5f, 1}, /*spatial=*/true);
    chain.standAtOrigin();
    chain.bend({{0.1f, 0.4f, 0.5f}, {0, 0.3f, -0.7f}, {0, 0.2f, 0.5f}});
    const VN_Plane plane = {{1, 0, 0}, {1, 1, 0}};
    __VN_Model *image = VN_modelSymmetry(chain.root(), &plane, /*branch=*/1);

    const auto expectSamePose = [&] {
        const __VN_Model *part = image;
        // Both chains are walked in step; part ends as null when the image has just as many
        // models.
        for (const __VN_Model *original = chain.root(); original; original = original->son, part = part->son)
            EXPECT_LE(length(reflect(original->gtrs, plane) - part->gtrs), 0.001f);
        EXPECT_EQ(nullptr, part);
    };
    expectSamePose();

    const VN_Vector goal = {1, 2, 1.5f};
    EXPECT_LE(chain.reach(goal), 0.004f);
    __VN_Model *end = image;
    while (end->son)
        end = end->son;
    // The mirrored goal is (1, 2, 1.5) - (2, 2, 0) = (-1, 0, 1.5).
    VN_modelSolveInvKin(end, reflect(goal, plane), 0);
    EXPECT_LE(length(end->gtrs - reflect(goal, plane)), 0.004f);
    VN_modelDispose(&image, VN_WITHOUT_BROTHERS);
}
