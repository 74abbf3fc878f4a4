/*
 * Runs the mesh ordering command and the conversion of a model to a mesh on small hand-made
 * models. The first test fills a new display list, makes it the current one through VN_procData,
 * and lets VN_orderPerform work on what is selected there. The second changes the converted mesh
 * to show that it shares no vertices with the model.
 */
#include <gtest/gtest.h>

#include "core/geometry/mesh_command.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/graphic/graflist.h"
#include "core/model/model.h"
#include "core/system/thread.h"
#include "tests/geometry/sample_mesh.h"

TEST(MeshCommand, TheSelectedMeshIsOrderedModelsWithShapesAreLeftAlone)
{
    // Kept whole and put back at the end, so that the list index set below does not reach later
    // tests.
    const VN_ProcData before = *VN_procData;
    VN_procData->grafIndex = VN_grafListAdd();
    VN_GrafList *list = &VN_grafLists[size_t(VN_procData->grafIndex)];

    // Two triangles that run an edge the same way
    const auto show = [&](int shapes, VN_SelectState selected) {
        __VN_Model *model = VN_modelAllocate("sheet");
        for (int i = 0; i < shapes; ++i) {
            MeshPtr mesh = makeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {{0, 1, 2}, {0, 1, 3}});
            VN_meshUpdate(mesh.get());
            // release(), because the model holds the mesh from here on; a MeshPtr that kept it
            // would delete it while the model still pointed to it.
            EXPECT_EQ(VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh.release()), 1);
        }
        VN_graflistAddData(list, model, VN_GRAF_MODEL, 0)->selected = selected;
        return model;
    };
    __VN_Model *plain = show(1, VN_SELECTED_NODE), *animated = show(2, VN_SELECTED_NODE);
    __VN_Model *other = show(1, VN_SELECTED_NOT);

    VN_orderPerform();
    EXPECT_EQ(VN_validMesh(static_cast<VN_Mesh *>(plain->definition), 1), 1);
    EXPECT_EQ(VN_validMesh(static_cast<VN_Mesh *>(animated->definition), 0), 0);
    EXPECT_EQ(VN_validMesh(static_cast<VN_Mesh *>(other->definition), 0), 0);

    VN_graflistClear(list);
    for (__VN_Model *model : {plain, animated, other})
        VN_modelDispose(&model, 0);
    *VN_procData = before;
}

TEST(MeshCommand, AMeshModelConvertsToACopyAnEmptyOneToNothing)
{
    __VN_Model *model = VN_modelAllocate("box");
    MeshPtr cube = makeCube();
    VN_meshUpdate(cube.get());
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube.release());

    MeshPtr copy(VN_modelConvertToMesh(model));
    copy->vertices[0].position.x = -5;
    EXPECT_EQ(static_cast<VN_Mesh *>(model->definition)->vertices[0].position.x, 0);
    EXPECT_EQ(copy->nbEdges, 12);
    VN_modelDispose(&model, 0);

    model = VN_modelAllocate("empty");
    EXPECT_EQ(VN_modelConvertToMesh(model), nullptr);
    EXPECT_EQ(VN_modelConvertToMesh(nullptr), nullptr);
    VN_modelDispose(&model, 0);
}
