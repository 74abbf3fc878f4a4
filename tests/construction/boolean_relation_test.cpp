/*
 * Checks models that are made from two others by a boolean operation and made anew when these
 * change. A test builds operands, mostly boxes, and make() joins them and leaves the settings of
 * the new boolean in data. Then the test moves an operand, or changes its shape, its materials or
 * the settings, and calls at() to evaluate the scene. What comes out is judged by its volume, its
 * corners or the materials of its polygons. Since data belongs to the latest boolean, settings of
 * an earlier one can't be reached through it after another make().
 */
#include <gtest/gtest.h>

#include <cmath>
#include <set>
#include <utility>

#include "core/construction/boolean_relation.h"
#include "core/construction/model_mesh.h"
#include "core/database/reldata.h"
#include "core/deform/lattice.h"
#include "core/geometry/boolean.h"
#include "core/geometry/primitive.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/parenting.h"
#include "core/system/manipulation.h"
#include "tests/construction/curve_scene.h"
#include "tests/geometry/sample_mesh.h"

// Holds the settings of the latest boolean and the materials to free. The order in TearDown()
// matters: the materials are collected while the models still exist, and freed after the base
// class has cleared the scene that refers to them. They are kept in a set, because several models
// may share a material, which must be freed once.
struct AnimatedBoolean : CurveScene {
    void TearDown() override
    {
        // This is global, and a test that switches it on would otherwise change how the next ones
        // behave.
        VN_glbManip.modellingRelation = 0;
        for (const __VN_Model *model : models)
            materials.insert(model->mtrl, model->mtrl + model->nbMtrl);
        noteMaterials();
        CurveScene::TearDown();
        for (__VN_Material *material : materials)
            ::free(material);
    }

    // Adds the materials that the scene lists now. It may be called repeatedly, and has to be
    // called before a step that takes materials out of the scene, since TearDown() wouldn't find
    // those any more.
    void noteMaterials()
    {
        for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
            if (node->type == VN_GRAF_MATERIAL)
                materials.insert(vn_materialOf(node));
    }

    // Takes the lowest corner first, while VN_meshCube() wants the highest one first. Without a
    // father the box stands at the top of the scene.
    __VN_Model *addBox(VN_Vector low, VN_Vector high, __VN_Model *father = nullptr)
    {
        return add("box", VN_MODELTYPE_MESH, VN_meshCube(high, low), father);
    }

    // Fills in the settings before the boolean is made, so that they hold from its first
    // evaluation. The result is null if the operands are refused, and then it isn't listed among
    // the models. The scene is evaluated before the return, so a caller can measure the mesh at
    // once.
    __VN_Model *make(int operation, __VN_Model *first, __VN_Model *second,
                     int materials = VN_BOOLEAN_MATERIAL_NONE)
    {
        data = VN_animBoolAllocate();
        data->operation = operation;
        data->materialMode = materials;
        __VN_Model *result = vn_modelMakeBoolean(first, second, data);
        if (result)
            models.push_back(result);
        at(0);
        return result;
    }

    // The volume in the model's own axes, so scales and positions of its fathers don't count. It
    // is negative when the polygons are turned inside out, and 0 for a model without a mesh.
    static float volumeOf(const __VN_Model *model)
    {
        float volume = 0, surface;
        if (model->definition)
            VN_meshComputesVolumeSurface(static_cast<VN_Mesh *>(model->definition), &volume, &surface);
        return volume;
    }

    // The corner of a model with the lowest coordinates, in the world
    static VN_Vector lowestOf(const __VN_Model *model)
    {
        // Starts beyond the coordinates used here, which stay below 30. Each axis is taken by
        // itself, so the result is a corner of the bounding box and needn't be a point of the
        // model. Without points it stays at 99.
        VN_Vector lowest = {99, 99, 99};
        for (const VN_Vector &point : pointsOf(model)) {
            VN_Vector p = point;
            VN_vectorMultiplyMatrix(&p, model->gmat, &p, 1);
            lowest = {std::min(lowest.x, p.x), std::min(lowest.y, p.y), std::min(lowest.z, p.z)};
        }
        return lowest;
    }

    VN_RelAnimBoolData *data = nullptr;  // of the last boolean
    std::set<__VN_Material *> materials; // freed by the fixture, since models only refer to them
};

// The polygon limit holds for commands of the user, not for the operands of a boolean.
TEST_F(AnimatedBoolean, TakesSurfacesHoweverFinelyTheyAreDivided)
{
    // Far fewer polygons than either ball has, so the limit would surely strike if it were
    // applied. It is global and is put back at the end.
    const int former = std::exchange(VN_nbPolMax, 10);
    const std::pair<VN_ModelType, void *> balls[] = {
        {VN_MODELTYPE_PATCH, VN_patchSphere(1, 12, 24, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_CARDINAL)},
        {VN_MODELTYPE_NURBS_SURFACE, VN_nurbsSphere(1, 12, 24, 4, 4)}};
    for (const auto &[type, geometry] : balls) {
        __VN_Model *ball = add("ball", type, geometry);
        EXPECT_TRUE(vn_exceedsPolygonLimit(ball));
        // The box has a volume of 1 and lies apart from the ball, whose radius is 1 and whose
        // volume is 4/3 * pi = 4.19, so the union has the sum of both. The tolerance allows for
        // the flat facets of the ball.
        EXPECT_NEAR(volumeOf(make(VN_BOOLEAN_UNION, addBox({5, 0, 0}, {6, 1, 1}), ball)), 1 + 4.19f, 0.2f);
    }
    VN_nbPolMax = former;
}

TEST_F(AnimatedBoolean, FollowsItsOperandsAndOnlyThem)
{
    __VN_Model *father = newModel("father");
    __VN_Model *first = addBox({0, 0, 0}, {2, 2, 2}, father), *second = addBox({0, 0, 0}, {1, 1, 1});
    VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const VN_Vector one = {1, 1, 1}, none = {}, aside = {10, 0, 0};
    // The first box thereby reaches from 10 to 12 along x, while the second, which has no father,
    // stays at the origin.
    VN_modelSetState(father, &one, &none, &aside);

    const __VN_Model *rest = make(VN_BOOLEAN_DIFFERENCE, first, second);
    EXPECT_NEAR(volumeOf(rest), 8, 1e-4) << "the operands are apart";
    // The second box now reaches from 1.5 to 2.5 along z and the first one from 0 to 2. They share
    // 1 * 1 * 0.5, and 8 - 0.5 = 7.5 is left.
    const VN_Vector inside = {10, 0, 1.5f};
    VN_modelSetState(second, &one, &none, &inside);
    at(0);
    EXPECT_NEAR(volumeOf(rest), 7.5f, 1e-4);
    EXPECT_LT(length(lowestOf(rest) - VN_Vector{10, 0, 0}), 1e-4f);

    // Nothing has changed, so the mesh isn't made anew.
    auto *mesh = static_cast<VN_Mesh *>(rest->definition);
    // The same pointer alone wouldn't prove it, since a mesh can also be changed in place. So its
    // state is compared too.
    const uint64_t state = vn_meshState(mesh);
    at(1);
    EXPECT_EQ(rest->definition, mesh);
    EXPECT_EQ(vn_meshState(mesh), state);

    // Both operands move together: the mesh stays the same, and only its position changes.
    const VN_Vector further = {20, 0, 0}, insideThere = {20, 0, 1.5f};
    VN_modelSetState(father, &one, &none, &further);
    VN_modelSetState(second, &one, &none, &insideThere);
    at(0);
    EXPECT_NEAR(volumeOf(rest), 7.5f, 1e-4);
    EXPECT_LT(length(lowestOf(rest) - VN_Vector{20, 0, 0}), 1e-4f);

    // The second operand gets another shape.
    VN_meshTransform(static_cast<VN_Mesh *>(second->data[0]), second->gmat, second->gmat);
    // The points were moved by the model's own matrix, which still applies on top. The box
    // therefore lies at 40 along x instead of 20, clear of the first one. As the points were
    // changed in place, the model has to be told.
    VN_modelTouchGeometry(second);
    at(0);
    EXPECT_NEAR(volumeOf(rest), 8, 1e-4);

    data->active = 0;
    // This brings the second box back to where it cuts off 0.5, but the result may show that only
    // after the boolean is switched on again.
    VN_modelSetState(second, &one, &none, &none);
    at(0);
    EXPECT_NEAR(volumeOf(rest), 8, 1e-4) << "switched off";
    data->active = 1;
    at(0);
    EXPECT_NEAR(volumeOf(rest), 7.5f, 1e-4);

    // The points of the first one now lie in the axes of its father, since a lattice bends the whole branch.
    const VN_Vector above = {0, 5, 0};
    // Raised by 5, the first box lies above the second, so nothing is cut off and the full 8
    // remain. The lowest corner has to be at the father's 20 along x and 5 along y, which would go
    // wrong if the father's matrix were applied twice or not at all.
    VN_modelSetState(first, &one, &none, &above);
    const int cells[] = {1, 1, 1};
    const VN_LatInterp linear[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
    vn_modelPutIntoLattice(father, /*branch=*/true, vn_latticeAround(father, /*branch=*/true, cells, linear));
    at(0);
    EXPECT_EQ(first->latdep, father);
    EXPECT_NEAR(volumeOf(rest), 8, 1e-4);
    EXPECT_LT(length(lowestOf(rest) - VN_Vector{20, 5, 0}), 1e-4f);
}

// Many imported models have separate points for each face. The result shares them, and flat faces must stay flat.
TEST_F(AnimatedBoolean, FlatFacesStayFlatWhereverTheirPointsLay)
{
    // The box with loose points is once the one that is cut and once the one that cuts, as both
    // give faces to the result.
    for (const bool isFirst : {true, false}) {
        VN_Mesh *cube = VN_meshCube({2, 2, 2}, {0, 0, 0});
        std::vector<VN_Vector> positions;
        std::vector<std::vector<int>> faces;
        for (int i = 0; i < cube->nbPolygons; ++i)
            for (int k = 0; k < 4; ++k) {
                // Each corner of each face gets a point of its own, so the cube has 6 * 4 = 24
                // points instead of 8.
                if (k == 0)
                    faces.emplace_back();
                faces.back().push_back(int(positions.size()));
                positions.push_back(cube->vertices[cube->polygons[i].nodes[k].vertex].position);
            }
        VN_meshDispose(&cube);
        MeshPtr mesh = makeMesh(positions, faces);
        VN_meshUpdate(mesh.get());
        // The model takes the mesh over, so the smart pointer has to let go of it.
        __VN_Model *loose = add("loose", VN_MODELTYPE_MESH, mesh.release()),
                   *box = addBox({1, 1, 1}, {3, 3, 3});
        const __VN_Model *rest = make(VN_BOOLEAN_DIFFERENCE, isFirst ? loose : box, isFirst ? box : loose);
        ASSERT_TRUE(rest->definition);
        auto *made = static_cast<VN_Mesh *>(rest->definition);
        VN_meshComputesVertexNormal(
            made, VN_MESH_ALL); // smooths the normals wherever no hard edge lies between polygons
        // If an edge of the box had lost its hardness, the normals there would be averaged over
        // the faces that meet, and would no longer be perpendicular to them.
        expectNormalsPerpendicular(made);
    }
}

TEST_F(AnimatedBoolean, JoinsTinyModelsAsAllOthers)
{
    __VN_Model *root = newModel("root"), *father = newModel("father", root);
    __VN_Model *first = addBox({0, 0, 0}, {2, 2, 2}, father), *second = addBox({1, 1, 1}, {3, 3, 3}, father);
    VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Both fathers scale, so the boxes shrink by 1e-8 in the world, and an edge of 2 becomes 2e-8.
    // The expected 8 - 1 = 7 is measured in the axes of the result, where the sizes are the usual
    // ones.
    const VN_Vector small = {1e-4f, 1e-4f, 1e-4f}, none = {};
    for (__VN_Model *model : {root, father})
        VN_modelSetState(model, &small, &none, &none);
    EXPECT_NEAR(volumeOf(make(VN_BOOLEAN_DIFFERENCE, first, second)), 7, 1e-3);
}

TEST_F(AnimatedBoolean, AnOperandWithoutPolygonsIsEmptySpace)
{
    __VN_Model *box = addBox({0, 0, 0}, {1, 1, 1});
    __VN_Model *empty = add("empty", VN_MODELTYPE_MESH, VN_meshAllocate());
    EXPECT_NEAR(volumeOf(make(VN_BOOLEAN_UNION, empty, box)), 1, 1e-5);
    EXPECT_NEAR(volumeOf(make(VN_BOOLEAN_UNION, box, empty)), 1, 1e-5);
    EXPECT_NEAR(volumeOf(make(VN_BOOLEAN_DIFFERENCE, box, empty)), 1, 1e-5);
    // No polygon can remain in these two cases. The result still exists as a model, but has no
    // geometry.
    for (__VN_Model *nothing :
         {make(VN_BOOLEAN_INTERSECTION, box, empty), make(VN_BOOLEAN_DIFFERENCE, empty, box)})
        EXPECT_EQ(nothing->nbdef, 0);
    // A model can't be both operands, so no boolean is made.
    EXPECT_FALSE(make(VN_BOOLEAN_UNION, box, box));
}

// Else the first material that the user gives the result would colour only the polygons of one operand.
TEST_F(AnimatedBoolean, PlainOperandsGiveOnePlainSurface)
{
    __VN_Model *first = addBox({0, 0, 0}, {2, 2, 2}), *second = addBox({1, 1, 1}, {3, 3, 3});
    // The material numbers that occur among the polygons. Polygons of a model without materials
    // have the number 0 as well, so this has to be read together with nbMtrl.
    const auto materialsOf = [](const __VN_Model *model) {
        const auto *mesh = static_cast<const VN_Mesh *>(model->definition);
        std::set<int> used;
        for (int i = 0; i < mesh->nbPolygons; ++i)
            used.insert(mesh->polygons[i].material);
        return used;
    };
    __VN_Model *plain = make(VN_BOOLEAN_DIFFERENCE, first, second, VN_BOOLEAN_MATERIAL_RESPECTIVE);
    EXPECT_EQ(plain->nbMtrl, 0);
    EXPECT_EQ(materialsOf(plain), std::set({0}));
    const auto addOwn = [](__VN_Model *model) {
        __VN_Material *made = vn_materialCopyInScene(&VN_defaultMaterial);
        vn_modelAddMaterial(model, made);
        return made;
    };
    data->materialAnimated = 1;
    const __VN_Material *own = addOwn(plain);
    // Changing the mode and back asks for the materials of the operands anew. The user's own
    // material isn't a copy of one of these and must survive.
    data->materialMode = VN_BOOLEAN_MATERIAL_MASTER;
    at(0);
    data->materialMode = VN_BOOLEAN_MATERIAL_RESPECTIVE;
    at(0);

    addOwn(second);
    at(0);
    ASSERT_EQ(plain->nbMtrl, 1) << "the user has coloured it";
    EXPECT_EQ(plain->mtrl[0], own);
    // As one operand now has a material, a new boolean needs an entry for the plain one too, or
    // the polygons of both would share a number.
    const __VN_Model *mixed = make(VN_BOOLEAN_DIFFERENCE, first, second, VN_BOOLEAN_MATERIAL_RESPECTIVE);
    EXPECT_EQ(mixed->nbMtrl, 2);
    EXPECT_EQ(materialsOf(mixed), std::set({0, 1}));

    // As many materials as the operand gets
    __VN_Model *ownOne = make(VN_BOOLEAN_DIFFERENCE, second, first, VN_BOOLEAN_MATERIAL_SLAVE);
    data->materialAnimated = 1;
    addOwn(ownOne)->diffuse.red = 0.1f;
    at(0);
    // Now the operand and the result have one material each. Equal numbers mustn't make the user's
    // material pass for a copy, which would be overwritten with 0.9.
    addOwn(first)->diffuse.red = 0.9f;
    at(0);
    EXPECT_EQ(ownOne->mtrl[0]->diffuse.red, 0.1f);
}

TEST_F(AnimatedBoolean, PolygonsKeepTheirMaterials)
{
    __VN_Model *operands[2] = {addBox({0, 0, 0}, {2, 2, 2}), addBox({1, 1, 1}, {3, 3, 3})};
    for (__VN_Model *operand : operands)
        for (const float red : {0.1f, 0.9f}) {
            __VN_Material *material = vn_materialCopyInScene(&VN_defaultMaterial);
            // The first component tells the operand, 0 or 1, and the second tells which of its two
            // materials it is. So a copy can be traced to its origin.
            material->diffuse = {operand == operands[1] ? 1.0f : 0.0f, red, 0, 0};
            vn_modelAddMaterial(operand, material);
        }
    // Each box thus has three polygons of either material.
    for (int i = 0; i < 6; ++i)
        for (__VN_Model *operand : operands)
            static_cast<VN_Mesh *>(operand->data[0])->polygons[i].material = i % 2;

    const struct {
        int mode, count;
    } cases[] = {{VN_BOOLEAN_MATERIAL_NONE, 0},
                 {VN_BOOLEAN_MATERIAL_MASTER, 2},
                 {VN_BOOLEAN_MATERIAL_SLAVE, 2},
                 {VN_BOOLEAN_MATERIAL_RESPECTIVE, 4}};
    for (const auto &c : cases) {
        const __VN_Model *sum = make(VN_BOOLEAN_UNION, operands[0], operands[1], c.mode);
        ASSERT_EQ(sum->nbMtrl, c.count);
        std::vector<int> uses(4);
        const auto *mesh = static_cast<const VN_Mesh *>(sum->definition);
        for (int i = 0; i < mesh->nbPolygons; ++i)
            ++uses.at(size_t(mesh->polygons[i].material));
        // Each box keeps six polygons in the union, three of them with a notch, so there are 12.
        // With the materials of one operand, the polygons of both use the same two numbers, 3 + 3
        // = 6 each. With those of both operands, the numbers of the second are shifted by 2, and
        // each occurs three times.
        const std::vector<int> expected = c.count == 0   ? std::vector<int>{12, 0, 0, 0}
                                          : c.count == 2 ? std::vector<int>{6, 6, 0, 0}
                                                         : std::vector<int>{3, 3, 3, 3};
        EXPECT_EQ(uses, expected) << c.mode;
        for (int i = 0; i < c.count; ++i)
            EXPECT_EQ(sum->mtrl[i]->diffuse.red, c.mode == VN_BOOLEAN_MATERIAL_SLAVE || i > 1 ? 1.0f : 0.0f);
    }

    // Made once more, so that data belongs to the boolean that is examined from here on.
    const __VN_Model *sum = make(VN_BOOLEAN_UNION, operands[0], operands[1], VN_BOOLEAN_MATERIAL_SLAVE);
    operands[1]->mtrl[1]->diffuse.blue = 0.5f;
    at(0);
    // The materials were copied when the boolean was made. A later change of the original arrives
    // only while materialAnimated is set.
    EXPECT_EQ(sum->mtrl[1]->diffuse.blue, 0);
    data->materialAnimated = 1;
    at(0);
    EXPECT_EQ(sum->mtrl[1]->diffuse.blue, 0.5f);

    // Other materials are asked for: as many as before, more, and then fewer, since an operand has lost one
    data->materialMode = VN_BOOLEAN_MATERIAL_MASTER;
    at(0);
    ASSERT_EQ(sum->nbMtrl, 2);
    EXPECT_EQ(sum->mtrl[1]->diffuse.red, 0);
    data->materialMode = VN_BOOLEAN_MATERIAL_RESPECTIVE;
    at(0);
    ASSERT_EQ(sum->nbMtrl, 4);
    EXPECT_EQ(sum->mtrl[3]->diffuse.blue, 0.5f);
    // The first operand keeps one material, so those of the second move down from 2 and 3 to 1 and
    // 2. Polygons must follow, or some would refer to a fourth material that is gone.
    VN_materialDisassociate(operands[0], operands[0]->mtrl[1], /*relax=*/1, /*askReset=*/0);
    at(0);
    ASSERT_EQ(sum->nbMtrl, 3);
    EXPECT_EQ(sum->mtrl[2]->diffuse.blue, 0.5f);
    const auto *mesh = static_cast<const VN_Mesh *>(sum->definition);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        EXPECT_LT(mesh->polygons[i].material, 3);

    // As after a load: the mode of the copied materials is known, but not their number
    data->materialMode = VN_BOOLEAN_MATERIAL_SLAVE;
    at(0);
    ASSERT_EQ(sum->nbMtrl, 2);
    // The mode is stored plus one here, and -1 says that the number isn't known. The two materials
    // present have to be recognised as copies: a second pair beside them would make four.
    data->copiedMode = VN_BOOLEAN_MATERIAL_SLAVE + 1;
    data->copiedCount = -1;
    at(0);
    ASSERT_EQ(sum->nbMtrl, 2);
    data->materialMode = VN_BOOLEAN_MATERIAL_MASTER; // the first operand has one material by now
    at(0);
    ASSERT_EQ(sum->nbMtrl, 1);
    EXPECT_EQ(sum->mtrl[0]->diffuse.red, 0);

    // Without materials the copies are removed, but only once: a material that the user gives the result afterwards
    // stays.
    data->materialMode = VN_BOOLEAN_MATERIAL_NONE;
    at(0);
    EXPECT_EQ(sum->nbMtrl, 0);
    vn_modelAddMaterial(const_cast<__VN_Model *>(sum), vn_materialCopyInScene(&VN_defaultMaterial));
    // The mode is still the one without materials, so this evaluation would remove the new
    // material if copies were cleared each time.
    at(0);
    EXPECT_EQ(sum->nbMtrl, 1);
}

// An operand that hangs below the result may inherit the result's materials. The result must not copy these again.
TEST_F(AnimatedBoolean, TakesNoMoreMaterialsThanItsOperandsHave)
{
    __VN_Model *operands[] = {addBox({0, 0, 0}, {2, 2, 2}), addBox({1, 1, 1}, {3, 3, 3})};
    vn_modelAddMaterial(operands[0], vn_materialCopyInScene(&VN_defaultMaterial));
    __VN_Model *sum = make(VN_BOOLEAN_UNION, operands[0], operands[1], VN_BOOLEAN_MATERIAL_RESPECTIVE);
    data->materialAnimated = 1;
    const int count = sum->nbMtrl;
    vn_modelJoinInPlace(VN_findGlData(list, sum, VN_GRAF_MODEL),
                        VN_findGlData(list, operands[1], VN_GRAF_MODEL));
    // Evaluated several times, since materials that come back through the operand would add to the
    // number at each step.
    for (int i = 0; i < 3; ++i) {
        at(float(i));
        EXPECT_EQ(sum->nbMtrl, count);
    }
}

// Booleans of older scenes don't carry the textures of their operands. They keep the texture coordinates of the
// operands' corners, since the user may have placed a picture by them.
TEST_F(AnimatedBoolean, OfOlderScenesKeepsTheCoordinatesOfItsOperands)
{
    __VN_Model *first = addBox({0, 0, 0}, {2, 2, 2}), *second = addBox({1, 1, 1}, {3, 3, 3});
    // Visits the corners of the mesh in data[0]. The corners can be written even if the model is
    // const, because the mesh behind its pointer isn't.
    const auto eachCorner = [](const __VN_Model *model, auto visit) {
        const auto *mesh = static_cast<const VN_Mesh *>(model->data[0]);
        for (int i = 0; i < mesh->nbPolygons; ++i)
            for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                visit(mesh->polygons[i].nodes[k]);
    };
    // With one value everywhere, corners that arise on the cuts get 0.25 too, whatever they are
    // interpolated from. Another value in the result must therefore come from the texture
    // projection.
    for (const __VN_Model *operand : {first, second})
        eachCorner(operand, [](VN_Node &corner) { corner.u = corner.v = 0.25f; });
    const __VN_Model *sum = make(VN_BOOLEAN_UNION, first, second);
    __VN_LclMap projected = VN_defaultMap;
    // The model only borrows this local variable, so the pointer has to be taken back before the
    // test returns and the scene is cleared.
    first->txt = &projected;
    for (const int carries : {0, 1}) {
        data->carriesTextures = carries;
        // The operands haven't changed, so the mesh would be kept as it is. This makes the boolean
        // work it out again with the new setting.
        data->madeFrom = 0;
        at(0);
        int others = 0;
        eachCorner(sum, [&](const VN_Node &corner) { others += std::abs(corner.u - 0.25f) > 1e-5f; });
        EXPECT_EQ(others > 0, carries == 1);
        // The operands themselves must keep their coordinates, even when the result carries their
        // textures.
        for (const __VN_Model *operand : {first, second})
            eachCorner(operand, [](const VN_Node &corner) { EXPECT_EQ(corner.u, 0.25f); });
    }
    first->txt = nullptr;
}

// Two grey boxes meet, and a red one is cut out of what they share. Then equal materials are merged.
TEST_F(AnimatedBoolean, GoesOnWithItsColoursWhenEqualMaterialsBecomeOne)
{
    __VN_Model *boxes[] = {addBox({0, 0, 0}, {4, 4, 4}), addBox({1, 1, 1}, {5, 5, 5}),
                           addBox({3, 3, 3}, {6, 6, 6})};
    for (__VN_Model *box : boxes) {
        __VN_Material *material = vn_materialCopyInScene(&VN_defaultMaterial);
        material->diffuse = {box == boxes[2] ? 1.0f : 0.5f, 0, 0, 0};
        vn_modelAddMaterial(box, material);
    }
    // The result of this boolean is an operand of the next, so colours have to pass through two
    // steps. The first two boxes share the cube from 1 to 4, whose volume is 27, and the red one
    // takes the cube from 3 to 4 out of it.
    __VN_Model *shared = make(VN_BOOLEAN_INTERSECTION, boxes[0], boxes[1], VN_BOOLEAN_MATERIAL_RESPECTIVE);
    __VN_Model *rest = make(VN_BOOLEAN_DIFFERENCE, shared, boxes[2], VN_BOOLEAN_MATERIAL_RESPECTIVE);
    EXPECT_NEAR(volumeOf(rest), 27 - 1, 1e-3);

    noteMaterials(); // some of them are removed from the scene
    EXPECT_GT(VN_materialOptimize(dict, /*selectedOnly=*/0), 0);
    const VN_Vector one = {1, 1, 1}, none = {}, nearer = {-1, -1, -1};
    // The red box now begins at 2, so it cuts out the cube from 2 to 4, which has a volume of 8.
    // This forces a new mesh after the merging, when the numbers of the materials may have
    // changed.
    VN_modelSetState(boxes[2], &one, &none, &nearer);
    at(1);
    EXPECT_NEAR(volumeOf(rest), 27 - 8, 1e-3);
    const auto *mesh = static_cast<const VN_Mesh *>(rest->definition);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        bool isNotch = true; // all corners lie beyond 2
        for (int k = 0; k < polygon.nbNodes; ++k) {
            const VN_Vector &corner = mesh->vertices[polygon.nodes[k].vertex].position;
            // Faces of the notch have no coordinate below 2, while each outer face has a corner
            // with a coordinate of 1. The bound lies halfway between.
            isNotch &= std::min({corner.x, corner.y, corner.z}) > 1.5f;
        }
        ASSERT_LT(polygon.material, rest->nbMtrl);
        EXPECT_EQ(rest->mtrl[polygon.material]->diffuse.red, isNotch ? 1.0f : 0.5f) << i;
    }
}

TEST_F(AnimatedBoolean, StaysTurnedRoundWhenItIsMadeAnew)
{
    __VN_Model *first = addBox({0, 0, 0}, {2, 2, 2}), *second = addBox({0, 0, 0}, {1, 1, 1});
    __VN_Model *rest = make(VN_BOOLEAN_DIFFERENCE, first, second);
    // Asks for the relation that repeats the inversion, not whether the polygons are turned round
    // at present. The two can differ, as the first check shows.
    const auto isInverted = [&] { return VN_modelHasSelfModellingRel(rest) != 0; };
    const auto move = [&](float x) {
        const VN_Vector one = {1, 1, 1}, none = {}, position = {x, 0, 0};
        VN_modelSetState(second, &one, &none, &position);
        at(0);
    };
    vn_inverseSelection(); // the result is selected
    EXPECT_FALSE(isInverted()) << "the user doesn't want relations";
    EXPECT_NEAR(volumeOf(rest), -7, 1e-4);
    // Turns the polygons back, so that the part with relations begins with an ordinary result.
    vn_inverseSelection();

    VN_glbManip.modellingRelation = 1;
    vn_inverseSelection();
    EXPECT_TRUE(isInverted());
    EXPECT_NEAR(volumeOf(rest), -7, 1e-4);
    at(1);
    EXPECT_NEAR(volumeOf(rest), -7, 1e-4) << "nothing has changed";
    // The second box reaches from 1.5 to 2.5 along x, so half of it cuts: 8 - 0.5 = 7.5, negative
    // since the new mesh is turned round as well. At 5 it is clear of the first box and the full 8
    // remain.
    move(1.5f);
    EXPECT_NEAR(volumeOf(rest), -7.5f, 1e-4);
    move(5);
    EXPECT_NEAR(volumeOf(rest), -8, 1e-4);

    // A second inversion cancels the first, so the relation goes away, and the mesh made by the
    // next move is no longer turned round.
    vn_inverseSelection();
    EXPECT_FALSE(isInverted());
    move(0);
    EXPECT_NEAR(volumeOf(rest), 7, 1e-4);

    // Once the boolean is frozen, no relation has to repeat the inversion.
    vn_inverseSelection();
    // The boolean is frozen while its mesh is turned round. From now on the mesh isn't made anew,
    // so it has to keep its -7 without the relation, and a relation left behind could turn it once
    // more.
    VN_edFreezeConstructFromModel(rest, VN_REL_ANIMATED_BOOLEAN, /*deleteGenerators=*/0);
    at(0);
    EXPECT_FALSE(isInverted());
    at(1);
    EXPECT_NEAR(volumeOf(rest), -7, 1e-4);
}
