/*
 * Gives test fixtures helpers that build models through the client functions and look at what was
 * stored. Everything is made in the scene `other`, which comes from the base class, and is passed
 * around as handles. record() and vertex() go the other way, from a handle back to the stored
 * model or one of its points. The helpers report failures with EXPECT, so a test still goes on
 * with whatever they return.
 */
#pragma once

#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "sceneapi/element.h"
#include "sceneapi/mesh.h"
#include "sceneapi/model.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/new_geometry.h"
#include "sceneapi/vertices.h"
#include "tests/sceneapi/scenes.h"

// A scene with models made by a client
class Models : public Scenes
{
  protected:
    // Makes a cube from -1 to 1 in its own axes, which are moved, turned and scaled unevenly.
    QLN_Elem cube()
    {
        const QLN_Elem made = plainCube();
        EXPECT_EQ(0, QLN_modelSetScaling(&other, &made, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {2, 0.5f, 1.5f, 0}));
        EXPECT_EQ(0, QLN_modelSetRotation(&other, &made, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                          {20, -40, 60, 0}));
        EXPECT_EQ(0, QLN_modelSetTranslation(&other, &made, /*withGeometry=*/1, /*branch=*/1,
                                             QLN_COORDSYS_LOCAL, {3, -5, 2, 0}));
        return made;
    }

    // For tests that compare with places and sizes in the world
    QLN_Elem plainCube()
    {
        static const QLN_DVector corners[] = {{-1, -1, -1, 1}, {1, -1, -1, 1}, {1, 1, -1, 1}, {-1, 1, -1, 1},
                                              {-1, -1, 1, 1},  {1, -1, 1, 1},  {1, 1, 1, 1},  {-1, 1, 1, 1}};
        // Each face lists its corners so that its normal points outwards: 0, 3, 2, 1 gives -z and
        // 4, 5, 6, 7 gives +z. Tests rely on this order of faces.
        static const int counts[] = {4, 4, 4, 4, 4, 4},
                         around[] = {0, 3, 2, 1, 4, 5, 6, 7, 0, 1, 5, 4, 2, 3, 7, 6, 1, 2, 6, 5, 0, 4, 7, 3};
        QLN_Elem made = {-1, -1, -1, -1, 0};
        EXPECT_EQ(0, QLN_meshCreate(&other, 8, corners, 6, counts, around, &made)) << said();
        return made;
    }

    // Makes a model of any geometry and takes ownership of it.
    QLN_Elem makeModel(VN_ModelType type, void *geometry)
    {
        QLN_Elem handle = {-1, -1, -1, -1, 0};
        EXPECT_EQ(1, qln_elemCreateModel(&other, geometry, type, &handle)) << said();
        return handle;
    }

    QLN_Elem material()
    {
        int chapter = -1, index = -1;
        qln_inScene(&other, [&] {
            // The node goes into the current list, so this must run with `other` as the current
            // scene.
            __VN_GrafNode *node = VN_graflistAddData(vn_currentGrafList(), VN_materialAllocate(),
                                                     VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
            VN_elemdictFindElemFromGrafNode(node, &chapter, &index);
            return 0;
        });
        return {other.dictIndex, chapter, index, -1, 0};
    }

    // Returns the scene's own model, not a copy, or null if the lookup fails.
    __VN_Model *record(const QLN_Elem &handle)
    {
        __VN_Elem *elem;
        __VN_Model *model = nullptr;
        EXPECT_EQ(0, qln_elemGetModel(&other, &handle, &elem, &model)) << said();
        return model;
    }

    QLN_DVector vertex(const QLN_Elem &handle, VN_GeomType which, int number)
    {
        int count = 0;
        EXPECT_EQ(0, QLN_modelGetNbVertices(&other, &handle, &count)) << said();
        std::vector<QLN_DVector> points(count);
        EXPECT_EQ(0, QLN_modelGetVertices(&other, &handle, which, 0, count, points.data())) << said();
        // A number out of range throws here, also when a failed call left the count at 0.
        return points.at(number);
    }
};
