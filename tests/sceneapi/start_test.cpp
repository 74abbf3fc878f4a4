#include <filesystem>

#include "core/geometry/mesh.h"
#include "core/graphic/graflist.h"
#include "core/matter/camera.h"
#include "core/model/model.h"
#include "core/system/process.h"
#include "tests/sceneapi/scenes.h"

namespace
{

using Start = Scenes;

TEST_F(Start, BringsTheCoreUp)
{
    EXPECT_EQ(1, VN_standaloneRenderer);
    EXPECT_STREQ("rsrc", VN_resdir);
    EXPECT_EQ(std::filesystem::current_path(), VN_cwd);

    ASSERT_TRUE(VN_procData->camera);
    EXPECT_TRUE(VN_findGlData(&VN_grafLists[own.grafIndex], VN_procData->camera, VN_GRAF_CAMERA));
}

// Views place them at each light and camera.
TEST_F(Start, ReadsTheIconsOfLightsAndCameras)
{
    for (const __VN_Model *icon : {VN_lightIcon, VN_bulbIcon, VN_cameraIcon}) {
        ASSERT_TRUE(icon);
        ASSERT_EQ(VN_MODELTYPE_MESH, icon->type);
        const VN_Mesh *mesh = static_cast<const VN_Mesh *>(icon->definition);
        EXPECT_GT(mesh->nbPolygons, 10);
        EXPECT_LT(icon->radius, 3) << "a small thing beside the scene";
    }
}

} // namespace
