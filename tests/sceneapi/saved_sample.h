#pragma once

#include <map>

#include "core/anim/updlist.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

// The scene of a sample program, loaded by this process. Program and scene have the same name.
class SavedSample : public Databases
{
  protected:
    using Points = std::vector<float>; // x, y, z of each

    explicit SavedSample(const char *sample) : name(sample) {}

    void SetUp() override
    {
        Databases::SetUp();
        const std::string target = path("samples"), program = built(name);
        const char *const arguments[] = {program.c_str(), target.c_str(), nullptr};
        int database;
        ASSERT_EQ(0, VN_runProgram(arguments));
        ASSERT_EQ(0, QLN_databaseLoad(target.c_str(), &database));
        ASSERT_EQ(0, QLN_sceneCreate(&scene));
        ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
    }
    void TearDown() override
    {
        QLN_sceneDestroy(&scene);
        Databases::TearDown();
    }

    // Returns the points of the scene's meshes in a frame, by the names of the models.
    std::map<std::string, Points> at(int frame)
    {
        return after([frame] { VN_sceneFrameUpdate(frame); });
    }

    // The same after a step was done in the scene
    template <class Step>
    std::map<std::string, Points> after(Step step)
    {
        std::map<std::string, Points> result;
        qln_inScene(&scene, [&] {
            step();
            for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next) {
                const __VN_Model *model = vn_modelOf(node);
                if (!vn_graftypeIsModel(node->type) || model->type != VN_MODELTYPE_MESH)
                    continue;
                const auto *mesh = static_cast<const VN_Mesh *>(model->definition);
                Points &points = result[model->name];
                for (int i = 0; i < mesh->nbVertices; ++i) {
                    const VN_Vector &p = mesh->vertices[i].position;
                    points.insert(points.end(), {p.x, p.y, p.z});
                }
            }
            return 0;
        });
        return result;
    }

    const char *const name;
    QLN_Scene scene = {};
};
