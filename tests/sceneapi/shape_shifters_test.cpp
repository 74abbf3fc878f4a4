// A saved scene with shapes and clusters: loaded by another process, its models change as they did.

#include <algorithm>
#include <map>

#include "core/anim/updlist.h"
#include "core/geometry/mesh.h"
#include "core/graphic/graflist.h"
#include "core/system/process.h"
#include "tests/built.h"
#include "tests/sceneapi/databases.h"

namespace
{
using Points = std::vector<float>; // x, y, z of each

class ShapeShifters : public Databases
{
  protected:
    void SetUp() override
    {
        Databases::SetUp();
        const std::string target = path("shapes");
        const std::string program = built("shape_shifters");
        const char *const arguments[] = {program.c_str(), target.c_str(), nullptr};
        int database;
        ASSERT_EQ(0, VN_runProgram(arguments));
        ASSERT_EQ(0, QLN_databaseLoad(target.c_str(), &database));
        ASSERT_EQ(0, QLN_sceneCreate(&scene));
        ASSERT_EQ(0, QLN_sceneLoad(&database, "shape_shifters", &scene)) << said();
    }
    void TearDown() override
    {
        QLN_sceneDestroy(&scene);
        Databases::TearDown();
    }

    // By the names of the models
    std::map<std::string, Points> at(int frame)
    {
        std::map<std::string, Points> found;
        qln_inScene(&scene, [&] {
            VN_sceneFrameUpdate(frame);
            for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next) {
                const auto *model = static_cast<const __VN_Model *>(node->data);
                if (!vn_graftypeIsModel(node->type) || model->type != VN_MODELTYPE_MESH)
                    continue;
                const auto *mesh = static_cast<const VN_Mesh *>(model->definition);
                Points &points = found[model->name];
                for (int i = 0; i < mesh->nbVertices; ++i) {
                    const VN_Vector &p = mesh->vertices[i].position;
                    points.insert(points.end(), {p.x, p.y, p.z});
                }
            }
            return 0;
        });
        return found;
    }

    static float height(const Points &points)
    {
        float top = 0;
        for (size_t i = 1; i < points.size(); i += 3)
            top = std::max(top, points[i]);
        return top;
    }

    QLN_Scene scene = {};
};
} // namespace

TEST_F(ShapeShifters, EachFrameHasItsShapesWhateverWasShownBefore)
{
    auto first = at(1), middle = at(25), later = at(33);
    EXPECT_NEAR(4, height(first["vase"]), 1e-3);
    EXPECT_NEAR(5, height(later["vase"]), 1e-3) << "it is a bottle";
    EXPECT_LT(height(first["pudding"]) + 1, height(middle["pudding"])) << "it has a horn";
    EXPECT_NE(middle["face"], later["face"]);

    EXPECT_EQ(middle, at(25));
    at(70);
    EXPECT_EQ(later, at(33));
    EXPECT_EQ(first, at(1));
}
