/*
 * Tests the commands that change meshes: ordering, converting, splitting and removing edges,
 * giving materials, laying textures and adding vertices with the mouse. Most tests use a sheet of
 * 4 by 3 polygons that MeshEdits puts into a deformed scene with a second shape and a copy of the
 * undeformed geometry. After an edit, expectInStep compares the corners of these meshes, since an
 * edit that reached only some of them would break the animation between shapes. Expected numbers
 * follow from the numbering of the sheet: 20 vertices in rows of five and 12 polygons in rows of
 * four.
 */
#include <gtest/gtest.h>

#include "core/construction/model_mesh.h"
#include "core/deform/cluster.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/material.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/event.h"
#include "core/system/thread.h"
#include "editor/geometry/mesh_command.h"
#include "editor/ui/event.h"
#include "tests/deform/deformed_scene.h"
#include "tests/draw/view_of_curves.h"
#include "tests/editor/view/pointer.h"
#include "tests/geometry/sample_mesh.h"

TEST(MeshCommand, TheSelectedMeshIsOrderedModelsWithShapesAreLeftAlone)
{
    // The whole structure is saved and written back at the end, because the command finds its list
    // through VN_procData.
    const VN_ProcData before = *VN_procData;
    VN_procData->grafIndex = VN_grafListAdd();
    VN_GrafList *list = &VN_grafLists[size_t(VN_procData->grafIndex)];

    // Makes a model whose two triangles have the same direction at their common edge.
    const auto show = [&](int shapes, VN_SelectState selected) {
        __VN_Model *model = VN_modelAllocate("sheet");
        for (int i = 0; i < shapes; ++i) {
            // Both triangles run from 0 to 1, whereas neighbours in a valid mesh run along their
            // common edge in opposite directions. VN_validMesh therefore gives 0 until one
            // triangle is turned round.
            MeshPtr mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {{0, 1, 2}, {0, 1, 3}});
            VN_meshUpdate(mesh.get());
            // release() gives up the ownership of MeshPtr, because the model keeps the mesh from
            // here on.
            EXPECT_EQ(VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh.release()), 1);
        }
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->selected = selected;
        return model;
    };
    __VN_Model *plain = show(1, VN_SELECTED_NODE), *animated = show(2, VN_SELECTED_NODE);
    __VN_Model *other = show(1, VN_SELECTED_NOT);
    // Selected models without any shape: the command has to pass over them.
    __VN_Model *groups[] = {show(0, VN_SELECTED_NODE), show(0, VN_SELECTED_NODE)};
    VN_modelCheckCreateDefinition(plain);
    // The definition now differs from the stored shape. If the command wrote the definition back
    // into data[0], the 5 would turn up in rest below.
    static_cast<VN_Mesh *>(plain->definition)->vertices[0].position.x = 5; // as if deformed

    // The history is switched on and emptied, so that the undo further down takes back the
    // ordering and nothing older.
    VN_historySetActive(1);
    VN_historyDispose();
    VN_orderPerform();
    const auto *rest = static_cast<const VN_Mesh *>(plain->data[0]);
    EXPECT_EQ(rest->vertices[0].position.x, 0);
    EXPECT_EQ(VN_validMesh(static_cast<VN_Mesh *>(plain->definition), /*verbose=*/1), 1);
    EXPECT_EQ(VN_validMesh(static_cast<VN_Mesh *>(animated->definition), /*verbose=*/0), 0);
    EXPECT_EQ(VN_validMesh(static_cast<VN_Mesh *>(other->definition), /*verbose=*/0), 0);
    // After the undo, the stored shape must have its two equal directions again, so 0 is expected.
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(VN_validMesh(static_cast<VN_Mesh *>(plain->data[0]), /*verbose=*/0), 0);

    // The history goes before the models that its steps deal with.
    VN_historyDispose();
    VN_graflistClear(list);
    for (__VN_Model *model : {plain, animated, other, groups[0], groups[1]})
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    *VN_procData = before;
}

TEST(MeshCommand, AMeshModelConvertsToACopyAnEmptyOneToNothing)
{
    __VN_Model *model = VN_modelAllocate("box");
    MeshPtr cube = makeBox();
    VN_meshUpdate(cube.get());
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube.release());

    MeshPtr copy(VN_modelConvertToMesh(model));
    // Moving a corner of the copy must leave the model's own corner at 0, which proves that the
    // vertices aren't shared.
    copy->vertices[0].position.x = -5;
    EXPECT_EQ(static_cast<VN_Mesh *>(model->definition)->vertices[0].position.x, 0);
    EXPECT_EQ(copy->nbEdges, 12);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);

    model = VN_modelAllocate("empty");
    // A model without geometry and a null pointer both give null, so a caller has to check the
    // result.
    EXPECT_EQ(VN_modelConvertToMesh(model), nullptr);
    EXPECT_EQ(VN_modelConvertToMesh(nullptr), nullptr);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

// ---- A model with two shapes and its undeformed geometry

class MeshEdits : public DeformedScene
{
  protected:
    void SetUp() override
    {
        DeformedScene::SetUp();
        VN_buttonLeft = gl::LEFTMOUSE;
        VN_buttonMiddle = gl::MIDDLEMOUSE;
        VN_buttonRight = gl::RIGHTMOUSE;
        // The order matters: the first sheet becomes data[0], the second one the next shape, and
        // VN_modelCopyOrgDef then takes the undeformed geometry from data[0]. The tests rely on
        // shapes()[1] being the long sheet.
        model = add("sheet", VN_MODELTYPE_MESH, sheet(0));
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, sheet(1));
        VN_modelCopyOrgDef(model, model->data[0]);
        node = VN_findGlData(list, model, VN_GRAF_MODEL);
        // The node is selected by hand, so the last selected node of the list has to be set by
        // hand as well.
        node->selected = VN_SELECTED_NODE;
        list->lastSelected = node;
    }

    // The second shape is twice as long.
    static VN_Mesh *sheet(int shape)
    {
        // Vertex i lies in column i % 5 and row i / 5. Polygon p of the first row has the corners
        // p, p + 1, p + 6 and p + 5.
        VN_Mesh *mesh = makeGrid(4, 3).release();
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position.x *= float(1 + shape);
        VN_meshUpdate(mesh);
        return mesh;
    }

    std::vector<VN_Mesh *> shapes() const
    {
        std::vector<VN_Mesh *> meshes;
        // next is the place that VN_modelNextDefGet has reached. It has to start at 0, and a null
        // pointer ends the walk.
        int next = 0;
        while (void *mesh = VN_modelNextDefGet(model, &next))
            meshes.push_back(static_cast<VN_Mesh *>(mesh));
        return meshes;
    }

    // Checks that all shapes are valid and have the same corners.
    void expectInStep(int nbVertices, int nbPolygons) const
    {
        const std::vector<VN_Mesh *> meshes = shapes();
        // Two shapes and the undeformed geometry make three. The ASSERT lines leave this helper
        // only, so the calling test goes on after a failure.
        ASSERT_GE(meshes.size(), 3u);
        for (VN_Mesh *mesh : meshes) {
            EXPECT_EQ(VN_validMesh(mesh, /*verbose=*/1), 1);
            EXPECT_EQ(mesh->nbVertices, nbVertices);
            // The count has to agree before the loop reads polygons of both meshes under the same
            // number.
            ASSERT_EQ(mesh->nbPolygons, nbPolygons);
            for (int i = 0; i < nbPolygons; ++i) {
                ASSERT_EQ(mesh->polygons[i].nbNodes, meshes[0]->polygons[i].nbNodes);
                for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
                    ASSERT_EQ(mesh->polygons[i].nodes[k].vertex, meshes[0]->polygons[i].nodes[k].vertex);
            }
        }
    }

    // Replaces the selection in every shape. The flags are overwritten, not combined, so other
    // marks of the polygons are lost too, and the polygon lists must be updated afterwards because
    // the flags were set by hand.
    void select(std::initializer_list<int> polygons) const
    {
        for (VN_Mesh *mesh : shapes()) {
            for (int i = 0; i < mesh->nbPolygons; ++i)
                mesh->polygons[i].flags = 0;
            for (const int i : polygons)
                mesh->polygons[i].flags = VN_POLYGON_SELECTED;
            VN_meshUpdatePolygonLists(mesh);
        }
    }

    __VN_Model *model = nullptr;
    __VN_GrafNode *node = nullptr;
};

// In a large model, a place between the ends of an edge isn't exactly on it.
TEST_F(MeshEdits, SplitEdgesWhereTheyAreClickedAtAnySize)
{
    const VN_Vector from = {-812.3f, 411.7f, 95.1f}, to = {733.9f, -288.2f, 640.4f};
    // Every shape gets the same two ends, so the clicked position lies on the edge in all of them.
    for (VN_Mesh *mesh : shapes()) {
        VN_meshMoveVertex(mesh, 0, &from);
        VN_meshMoveVertex(mesh, 1, &to);
    }
    VN_Vector position = {};
    float largestDetour = 0;
    for (float fraction = 0.2f; fraction < 0.8f; fraction += 0.01f) {
        const VN_Vector point = from + fraction * (to - from);
        // Without rounding, the ways from one end to the point and on to the other add up to the
        // length of the edge. What differs is the rounding error, and the loop keeps the point
        // where it is largest as the hardest case.
        const float detour = std::fabs(length(point - from) + length(to - point) - length(to - from));
        if (detour > largestDetour) {
            largestDetour = detour;
            position = point;
        }
    }
    const auto *mesh = static_cast<VN_Mesh *>(model->definition);
    // vn_meshFindEdge may give a negative number, so abs makes it a plain edge number.
    EXPECT_TRUE(vn_modelSplitEdge(node, abs(vn_meshFindEdge(mesh, 0, 1)), &position));
    // The split adds one vertex to the 20 and leaves the number of polygons alone.
    expectInStep(21, 12);
}

TEST_F(MeshEdits, ChangeAllShapesAndTheClustersFollow)
{
    kluster *cluster = VN_klusterAddToList(model, vn_klusterNewName(model), /*makesElement=*/1);
    for (const int i : {0, 6, 19})
        static_cast<VN_Mesh *>(model->definition)->vertices[i].flags = VN_VERTEX_TAGGED;
    vn_klusterSetFromTagged(model, cluster);
    ASSERT_EQ(cluster->nbPoints, 3);

    const auto edge = [&](int a, int b) {
        return abs(vn_meshFindEdge(static_cast<VN_Mesh *>(model->definition), a, b));
    };
    // The edge from 0 to 1 lies at y = 0. The point quarter is on it, while beside has the same x
    // but lies half a unit off and must be refused.
    const VN_Vector quarter = {0.25f, 0, 0}, beside = {0.25f, 0.5f, 0};
    EXPECT_FALSE(vn_modelSplitEdge(node, edge(0, 1), &beside));
    EXPECT_TRUE(vn_modelSplitEdge(node, edge(0, 1), &quarter));
    // The new vertex gets number 20. The second shape is twice as long, so the same fraction of
    // the edge lies at 2 * 0.25 = 0.5.
    EXPECT_EQ(shapes()[1]->vertices[20].position.x, 0.5f);
    expectInStep(21, 12);

    EXPECT_FALSE(vn_modelAddEdge(node, 20, 1)); // the edge exists already
    // Polygon 0 now has the corners 0, 20, 1, 6 and 5. The edge from 20 to 6 cuts off the triangle
    // 20, 1, 6, which makes 13 polygons.
    EXPECT_TRUE(vn_modelAddEdge(node, 20, 6));
    expectInStep(21, 13);
    // The edge from 7 to 8 parts polygon 2 from polygon 6 above it. Without it both become one, so
    // 12 remain.
    EXPECT_TRUE(vn_modelRemoveEdge(node, edge(7, 8)));
    expectInStep(21, 12);
    EXPECT_TRUE(vn_modelRemoveVertex(node, 6)); // also removes a triangle
    expectInStep(20, 11);
    // The cluster held 0, 6 and 19 and loses 6.
    EXPECT_EQ(cluster->nbPoints, 2);
    // Number 19 is unchanged because the last vertex, 20, moves into the free place 6. If the
    // later vertices moved down instead, this would be 18.
    EXPECT_EQ(cluster->indexes[1], 19);

    const VN_Vector above = {2, 4, 0};
    EXPECT_FALSE(vn_modelAddPolygon(node, {17, 16}, &above)); // the sheet has the same direction at this edge
    // The upper row of polygons runs from 17 to 16, so the new triangle has to run from 16 to 17.
    // It adds one vertex and one polygon.
    EXPECT_TRUE(vn_modelAddPolygon(node, {16, 17}, &above));
    expectInStep(21, 12);

    // Without its second corner, the polygon would run through its own bay.
    MeshPtr bay =
        makeMesh({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {4, 8, 0}, {6, 1, 0}, {0, 8, 0}}, {{0, 1, 2, 3, 4, 5}});
    VN_meshUpdate(bay.get());
    __VN_Model *other = add("bay", VN_MODELTYPE_MESH, bay.release());
    // Without corner 1 the polygon would go straight from (0, 0) to (10, 10), and this line
    // crosses the side from (4, 8) to (6, 1) near (4.9, 4.9).
    EXPECT_FALSE(vn_modelRemoveVertex(VN_findGlData(list, other, VN_GRAF_MODEL), 1));
}

TEST_F(MeshEdits, UserDataStayOnTheirPolygons)
{
    model->polUserKl = VN_klusterAllocate();
    // polUserKl lists polygon numbers and polUserData has the data in the same order, so both must
    // be changed together.
    model->polUserKl->nbPoints = 2;
    model->polUserKl->indexes = static_cast<int32_t *>(VN_malloc(2 * sizeof(int32_t)));
    model->polUserData = static_cast<__VN_UserNode **>(VN_calloc(2, sizeof(__VN_UserNode *)));
    for (int i = 0; i < 2; ++i) {
        model->polUserKl->indexes[i] = i ? 11 : 1;
        auto *data = model->polUserData[i] =
            static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
        // The size serves as a mark: 0 for the data of polygon 1, and 1 for those of polygon 11.
        data->size = i;
    }
    const auto indexes = [&] {
        const kluster *data = model->polUserKl;
        return std::vector<int>(data->indexes, data->indexes + data->nbPoints);
    };

    const int between = vn_meshFindEdge(static_cast<VN_Mesh *>(model->definition), 6, 11); // polygons 4 and 5
    EXPECT_TRUE(vn_modelRemoveEdge(node, abs(between)));
    // Joining polygons 4 and 5 leaves one polygon less, and 11 becomes 10. Polygon 1 comes before
    // them and keeps its number.
    EXPECT_EQ(indexes(), (std::vector<int>{1, 10}));
    EXPECT_TRUE(
        vn_modelRemoveEdge(node, abs(vn_meshFindEdge(static_cast<VN_Mesh *>(model->definition), 0, 1))));
    EXPECT_EQ(indexes(), (std::vector<int>{0, 1})); // the last polygon has taken the place of the first
    // The numbers stay in ascending order, so the two entries have changed places: the data marked
    // 1, once on polygon 11, now come first.
    EXPECT_EQ(model->polUserData[0]->size, 1);
}

TEST_F(MeshEdits, SelectedPolygonsGetMaterials)
{
    // Polygon 0 has the corners 0, 1, 6 and 5, all tagged. Polygon 1 has 1, 2, 7 and 6, where 7 is
    // missing, so it must not be selected.
    for (VN_Mesh *mesh : shapes())
        for (const int i : {0, 1, 5, 6, 2})
            mesh->vertices[i].flags = VN_VERTEX_TAGGED;
    EXPECT_TRUE(vn_selectPolygonsByVertices(model, VN_buttonLeft, /*taggedOnly=*/1));
    EXPECT_EQ(shapes()[1]->polygons[0].flags & VN_POLYGON_SELECTED, VN_POLYGON_SELECTED);
    EXPECT_EQ(shapes()[1]->polygons[1].flags & VN_POLYGON_SELECTED, 0);
    EXPECT_TRUE(vn_selectPolygonsByVertices(model, VN_buttonRight, /*taggedOnly=*/1));
    EXPECT_EQ(shapes()[0]->polygons[0].flags & VN_POLYGON_SELECTED, 0);
    EXPECT_EQ(vn_newPolygonIndex(/*openEditor=*/0), 0); // nothing is selected

    vn_colourModel(model);
    ASSERT_EQ(model->nbMtrl, 2);
    EXPECT_EQ(model->mtrl[1]->diffuse.green, 1);
    EXPECT_EQ(model->mtrl[1]->ambient.green, 0.5f);
    const VN_Mesh *mesh = shapes()[1];
    // Edges are numbered from 1 to nbEdges inclusive. A border edge has a polygon on one side
    // only, so there are no two materials to compare.
    for (int e = 1; e <= mesh->nbEdges; ++e) {
        const VN_Edge &edge = vn_meshEdge(mesh, e);
        EXPECT_TRUE(edge.flags & VN_EDGE_BORDER ||
                    mesh->polygons[edge.polygon1].material != mesh->polygons[edge.polygon2].material);
    }

    vn_modelMakeMaterialCurrent(model, 0);
    vn_nextPolygonIndex();
    vn_nextPolygonIndex();
    // There are two materials, 0 and 1. The second step finds no further one and must stay at 1.
    EXPECT_EQ(model->curMtrl, 1);
    // Neighbours differ, so half of the 12 polygons have material 1, and these are now selected.
    EXPECT_EQ(VN_meshCntList(&shapes()[0]->polygonList), 6);
    select({0, 1});
    vn_selectPolygonByIndex(); // gives them the current material
    EXPECT_EQ(mesh->polygons[0].material, 1);
    // Polygons 0 and 1 are neighbours, so one of them had material 1 already and the other joins:
    // 6 + 1 = 7.
    EXPECT_EQ(VN_meshCntList(&shapes()[1]->polygonList), 7);

    select({4});
    EXPECT_EQ(vn_newPolygonIndex(/*openEditor=*/0), 1);
    // With 0 and 1 in use, 2 is the first free number.
    EXPECT_EQ(mesh->polygons[4].material, 2);
    vn_currentPolygonIndex(); // the new material doesn't exist yet
    EXPECT_EQ(model->curMtrl, 1);

    // Taking the last material each time keeps the index valid. The loop ends because
    // VN_materialDisassociate lowers nbMtrl.
    while (model->nbMtrl > 0) {
        __VN_Material *material = model->mtrl[model->nbMtrl - 1];
        VN_materialDisassociate(model, material, /*relax=*/1, /*askReset=*/0);
        VN_edDisposeMaterial(material, /*freeIt=*/1);
    }
}

TEST_F(MeshEdits, ATextureLiesOverRowsOfPolygons)
{
    // The first row has three selected polygons and the second two, so they don't fill a rectangle
    // and nothing can be laid on them.
    select({0, 1, 2, 4, 5}); // an L
    EXPECT_FALSE(vn_layTextureOnRows(model, {}, /*checkOnly=*/false));
    // Columns 1 and 2 in all three rows, which is a full block of 2 by 3.
    select({1, 2, 5, 6, 9, 10});
    ASSERT_TRUE(vn_layTextureOnRows(model, {}, /*checkOnly=*/false));
    for (const VN_Mesh *mesh : shapes()) {
        float low = 9, high = -9;
        for (const int i : {1, 2, 5, 6, 9, 10})
            for (int k = 0; k < 4; ++k) {
                // Each texture coordinate must follow one direction of the sheet, from end to end.
                const VN_Node &corner = mesh->polygons[i].nodes[k];
                // Places within the selected block, from 0 to 1. Vertex 7 is in column 2 and row
                // 1, so x = (2 - 1) / 2 = 0.5 and y = 1 / 3.
                const float x = float(corner.vertex % 5 - 1) / 2, y = float(corner.vertex / 5) / 3;
                // The texture may run in either direction, so 1 - x counts as well as x.
                const bool along = fabsf(corner.u - x) < 1e-5f || fabsf(corner.u - (1 - x)) < 1e-5f;
                const bool across = fabsf(corner.u - y) < 1e-5f || fabsf(corner.u - (1 - y)) < 1e-5f;
                EXPECT_TRUE(along || across) << corner.u;
                low = std::min({low, corner.u, corner.v});
                high = std::max({high, corner.u, corner.v});
            }
        EXPECT_EQ(low, 0);
        EXPECT_EQ(high, 1);
        // Polygon 0 wasn't selected, so its coordinates stay at 0.
        EXPECT_EQ(mesh->polygons[0].nodes[0].u, 0);
    }
}

TEST_F(MeshEdits, ARingOfPolygonsHasTheWholeTextureOnce)
{
    // A tube with eight sides and two rows
    std::vector<VN_Vector> positions;
    std::vector<std::vector<int>> sides;
    for (int i = 0; i < 24; ++i)
        positions.push_back(
            {cosf(float(i % 8) * float(M_PI) / 4), float(i / 8), sinf(float(i % 8) * float(M_PI) / 4)});
    for (int i = 0; i < 16; ++i) {
        // The ring closes through the remainder: for i = 7, row is 0 and next is 0 + 8 % 8 = 0,
        // and for i = 15, row and next are both 8.
        const int row = i / 8 * 8, next = row + (i + 1) % 8;
        sides.push_back({i, next, next + 8, i + 8});
    }
    MeshPtr tube = makeMesh(positions, sides);
    for (int i = 0; i < 16; ++i)
        tube->polygons[i].flags = VN_POLYGON_SELECTED;
    VN_meshUpdate(tube.get());
    // The plain pointer stays usable after release(), since the model then has the same mesh.
    const VN_Mesh *mesh = tube.get();
    __VN_Model *ring = add("ring", VN_MODELTYPE_MESH, tube.release());
    ASSERT_TRUE(vn_layTextureOnRows(ring, {}, /*checkOnly=*/false));
    for (int i = 0; i < 16; ++i) {
        // The start values lie beyond the range from 0 to 1, so the first corner replaces them. A
        // seam that jumped back to 0 would show as a polygon 7/8 wide instead of 1/8.
        float low[2] = {9, 9}, high[2] = {-9, -9};
        for (int k = 0; k < 4; ++k) {
            const float pair[2] = {mesh->polygons[i].nodes[k].u, mesh->polygons[i].nodes[k].v};
            for (int c = 0; c < 2; ++c) {
                low[c] = std::min(low[c], pair[c]);
                high[c] = std::max(high[c], pair[c]);
            }
        }
        // Each polygon covers an eighth by a half of the picture, also at the seam.
        EXPECT_NEAR((high[0] - low[0]) * (high[1] - low[1]), 1 / 16.0f, 1e-5) << i;
    }
}

// All corners of the first line lie in the pole. The columns go on to there.
TEST_F(MeshEdits, ATextureRunsIntoAPole)
{
    // Vertices 0 to 4 all lie in the origin and 5 to 9 in a line at y = 2, so each polygon has one
    // side without length.
    std::vector<VN_Vector> positions(5);
    for (int i = 0; i < 5; ++i)
        positions.push_back({float(i), 2, 0});
    MeshPtr fan = makeMesh(positions, {{0, 1, 6, 5}, {1, 2, 7, 6}, {2, 3, 8, 7}, {3, 4, 9, 8}});
    for (int i = 0; i < 4; ++i)
        fan->polygons[i].flags = VN_POLYGON_SELECTED;
    VN_meshUpdate(fan.get());
    const VN_Mesh *mesh = fan.get();
    ASSERT_TRUE(vn_layTextureOnRows(add("fan", VN_MODELTYPE_MESH, fan.release()), {}, /*checkOnly=*/false));
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k) {
            const VN_Node &corner = mesh->polygons[i].nodes[k];
            // Vertices 2 and 7 are both in column 2 and belong to 2 / 4 = 0.5, though vertex 2 has
            // the same place as the other corners of the pole.
            const float column = float(corner.vertex % 5) / 4;
            const auto isColumn = [=](float value) {
                return fabsf(value - column) < 1e-5f || fabsf(value - (1 - column)) < 1e-5f;
            };
            EXPECT_TRUE(isColumn(corner.u) || isColumn(corner.v)) << corner.vertex;
            EXPECT_LE(std::max(corner.u, corner.v), 1) << corner.vertex;
        }
}

TEST_F(MeshEdits, FramesOfSelectedPolygonsBecomeNullModels)
{
    // The frames must be placed in the world, so every y has to be above the 10 that is set here.
    model->gmat[3][1] = 10;
    select({0, 1, 11});
    vn_makeReferenceFrames(list, model, shapes()[0]);
    std::vector<float> positions;
    for (__VN_GrafNode *one = list->first; one; one = one->next)
        if (__VN_Model *frame = vn_modelOf(one); frame && frame->type == VN_MODELTYPE_NULL) {
            positions.push_back(frame->trans.x);
            EXPECT_GT(frame->trans.y, 10);
            models.push_back(frame);
        }
    // Polygon 11 is in column 3, with its middle at 3.5. Polygons 0 and 1 lie side by side, and
    // both frames have the x of their common edge, 1.
    EXPECT_EQ(positions, (std::vector<float>{1, 1, 3.5f}));
}

// ---- With the mouse

class MeshPointer : public ViewOfCurves
{
};

TEST_F(MeshPointer, AVertexComesWhereTheEdgeIsClicked)
{
    const VN_ProcData before = *VN_procData;
    VN_sysid = window;
    // The view and VN_procData have to name the same list, which is where the clicked model is
    // put.
    view.grafList = VN_procData->grafIndex = VN_grafListAdd();
    VN_procData->dictIndex = -1;
    VN_GrafList *list = &VN_grafLists[size_t(view.grafList)];
    __VN_Model *model = VN_modelAllocate("triangle");
    VN_Mesh *mesh = makeMesh({{2, 2, 0}, {12, 2, 0}, {2, 12, 0}}, {{0, 1, 2}}).release();
    VN_meshUpdate(mesh);
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
    const VN_Vector ten = {10, 10, 10};
    // At ten times the size, the pointer at (50, 20) is at (5, 2) in the model, on the side
    // between (2, 2) and (12, 2).
    VN_matrixScaling(&ten, model->gmat);
    // Pointer::under is shared by all tests, so it is set back to null before the model is
    // disposed of.
    Pointer::under = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    Pointer::under->selected = VN_SELECTED_NODE;

    pointAt(50, 20);
    VN_addVrtToMesh(&view, 50, 20, /*middle=*/0);
    ASSERT_EQ(mesh->nbVertices, 4);
    EXPECT_NEAR(mesh->vertices[3].position.x, 5, 0.1f);
    EXPECT_EQ(mesh->vertices[3].position.y, 2);
    pointAt(20, 50);
    VN_addVrtToMesh(&view, 20, 50, /*middle=*/1);
    ASSERT_EQ(mesh->nbVertices, 5);
    // With middle set, the place along the side doesn't matter: the pointer is at y = 5, but the
    // vertex comes to (2 + 12) / 2 = 7.
    EXPECT_EQ(mesh->vertices[4].position.y, 7);
    EXPECT_EQ(VN_validMesh(mesh, /*verbose=*/1), 1);

    Pointer::under = nullptr;
    VN_sysid = 0;
    VN_graflistClear(list);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    *VN_procData = before;
}
