// Import and export of models in the formats of other programs

#include <stdlib.h>

#include <filesystem>
#include <fstream>

#include "sceneapi/camera_properties.h"
#include "sceneapi/element.h"
#include "sceneapi/foreign.h"
#include "sceneapi/mesh.h"
#include "sceneapi/model.h"
#include "sceneapi/scene.h"
#include "sceneapi/types.h"
#include "tests/folder.h"
#include "tests/sceneapi/scenes.h"

// The models pass through the interface in stages that depend on each other: an import gives the
// root that is exported, and the files written that way are what later imports read. The scene
// keeps every imported model, so the expected counts grow from stage to stage.
TEST_F(Scenes, TakeModelsOfOtherPrograms)
{
    const OwnFolder ownFolder;
    const std::string folder = ownFolder;
    std::ofstream(folder + "/some.mtl") << "newmtl red\nKd 1 0 0\n";
    // Both groups use the same four vertices. The wall is a square and the roof a triangle, and
    // each group becomes a child of the imported root, which is why two children are expected
    // below.
    std::ofstream(folder + "/house.obj")
        << "mtllib some.mtl\no house\nv 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nusemtl red\n"
           "g wall\nf 1 2 3 4\ng roof\nf 4 3 2\n";

    // A file that is exported and imported once more must give the same models.
    int models = 0;
    // The order of the names matters, because the first pass writes the file that the second one
    // reads.
    for (const char *name : {"/house.obj", "/again.obj"}) {
        QLN_Elem root, parts[2];
        int materials = 0, count = 0, polygons = 0;
        ASSERT_EQ(0, QLN_modelImport(&other, (folder + name).c_str(), &root)) << said();
        ASSERT_EQ(0, QLN_modelGetNbChildren(&other, &root, &count));
        ASSERT_EQ(2, count);
        ASSERT_EQ(0, QLN_modelGetChildren(&other, &root, 2, parts));
        EXPECT_EQ(0, QLN_meshGetNbPolygons(&other, &parts[1], &polygons));
        EXPECT_EQ(1, polygons);
        ASSERT_EQ(0, QLN_sceneGetNbMaterials(&other, &materials));
        // One import adds one material although two parts use it. The models of the first pass
        // stay in the scene, so the total is 1 and then 2.
        EXPECT_EQ(++models, materials) << "the parts have it in common";
        ASSERT_EQ(0, QLN_modelExport(&other, &root, (folder + "/again.obj").c_str())) << said();
        ASSERT_EQ(0, QLN_modelExport(&other, &parts[0], (folder + "/wall.pol").c_str())) << said();
    }

    QLN_Elem wall;
    int vertices = 0;
    ASSERT_EQ(0, QLN_modelImport(&other, (folder + "/wall.pol").c_str(), &wall)) << said();
    EXPECT_EQ(0, QLN_meshGetNbVertices(&other, &wall, &vertices));
    EXPECT_EQ(4, vertices);

    QLN_Elem camera;
    float x, y, z, distance;
    // The wall covers 0 to 1 in x and y at z = 0. Its centre is therefore (0.5, 0.5), and the z of
    // the camera's position is also its distance from the wall.
    ASSERT_EQ(0, QLN_sceneAim(&other, &wall));
    ASSERT_EQ(0, QLN_sceneGetCameras(&other, 1, &camera));
    EXPECT_EQ(0, QLN_cameraGetInterest(&other, &camera, &x, &y, &z));
    EXPECT_FLOAT_EQ(0.5f, x);
    EXPECT_FLOAT_EQ(0.5f, y);
    EXPECT_EQ(0, QLN_cameraGetPosition(&other, &camera, &x, &y, &distance));
    EXPECT_NEAR(1.5f, distance, 0.3f) << "as near as a wall of one unit fits";

    // All models of the scene are written into one file, with their hierarchies.
    QLN_Elem all;
    ASSERT_EQ(0, QLN_sceneExport(&other, (folder + "/ALL.OBJ").c_str())) << said();
    ASSERT_EQ(0, QLN_modelImport(&other, (folder + "/ALL.OBJ").c_str(), &all)) << said();
    // The scene has three roots by now, a house from each pass and the wall, and they come back as
    // the children of one new root.
    EXPECT_EQ(0, QLN_modelGetNbChildren(&other, &all, &models));
    EXPECT_EQ(3, models);

    EXPECT_EQ(VN_ERR_READ_ELEMENT, QLN_modelImport(&other, (folder + "/nothing.obj").c_str(), &wall));
    EXPECT_EQ(VN_ERR_WRITE_ELEMENT, QLN_modelExport(&other, &wall, (folder + "/wall.mov").c_str()));
}
