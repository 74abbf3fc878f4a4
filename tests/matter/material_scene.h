/*
 * Provides tests with materials, with meshes that use them, and with an orderly way to free both.
 * Materials added here get an element in the scene and are remembered in a vector, which decides
 * what TearDown frees; a test that makes one in another way has to put it there too. Models are
 * left to the base class, whose TearDown therefore runs last.
 */
#pragma once

#include <string.h>

#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "tests/anim/animated_scene.h"

// A scene with materials, their textures and their models.
class MaterialScene : public AnimatedScene
{
  protected:
    void TearDown() override
    {
        // Materials are taken off from the last to the first, because the global one, number 0,
        // can't go while local ones are left, and the loop would not end.
        for (__VN_Model *root : models)
            for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
                while (model->nbMtrl > 0)
                    VN_materialDisassociate(model, model->mtrl[model->nbMtrl - 1], /*relax=*/1,
                                            /*askReset=*/0);
        for (__VN_Material *material : materials) {
            // Disposal gets the address of the pointer and leaves the record itself, so a second
            // pointer is kept to free it.
            __VN_Material *record = material;
            VN_materialDispose(/*model=*/nullptr, &material);
            free(record);
        }
        list->materials = nullptr;
        AnimatedScene::TearDown();
    }

    __VN_Material *addMaterial(const char *name)
    {
        __VN_Material *material = VN_materialAllocate();
        strcpy(material->name, name);
        add(VN_CHAP_MATERIALS, name, material);
        materials.push_back(material);
        return material;
    }

    __VN_Elem *elemOfMaterial(__VN_Material *material) { return vn_elementOf(material); }

    // Adds a mesh with two shapes: a strip of triangles, each with one of these material numbers.
    __VN_Model *addMesh(const char *name, const std::vector<int> &indexes)
    {
        return giveMesh(addModel(name), indexes);
    }

    static __VN_Model *giveMesh(__VN_Model *model, const std::vector<int> &indexes)
    {
        for (int shape = 0; shape < 2; ++shape) {
            VN_Mesh *mesh = VN_meshAllocate();
            // A strip of n triangles needs n + 2 vertices, which zigzag between y = 0 and y = 1.
            mesh->nbVertices = int(indexes.size()) + 2;
            mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
            for (int i = 0; i < mesh->nbVertices; ++i)
                mesh->vertices[i].position = {float(i / 2), float(i % 2), float(shape)};
            mesh->nbPolygons = int(indexes.size());
            mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
            for (int i = 0; i < mesh->nbPolygons; ++i) {
                // Odd triangles swap their last two corners to keep the same winding: 0, 1, 2 is
                // followed by 1, 3, 2.
                VN_polygonInitialize(&mesh->polygons[i], 3, i, i + 1 + i % 2, i + 2 - i % 2);
                mesh->polygons[i].material = int16_t(indexes[i]);
            }
            VN_meshUpdate(mesh);
            VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
        }
        return model;
    }

    static std::vector<int> indexes(const __VN_Model *model, int shape)
    {
        std::vector<int> result;
        const auto *mesh = static_cast<const VN_Mesh *>(model->data[shape]);
        for (int i = 0; i < mesh->nbPolygons; ++i)
            result.push_back(mesh->polygons[i].material);
        return result;
    }

    std::vector<__VN_Material *> materials;
};
