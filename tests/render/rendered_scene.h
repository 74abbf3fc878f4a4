/*
 * Builds small scenes through the program's own model, light and render functions, renders one
 * frame and hands the picture back for pixel checks. SetUp fills the global render settings and
 * points the global camera at a member of the fixture, so that pointer is valid only until
 * TearDown. Tests add lights and meshes, then call render(), which writes a picture file and reads
 * it back through picture(). The fixture owns the lights and pictures and disposes of them in
 * TearDown, so references to them must not outlive the test.
 */
#pragma once

#include <math.h>

#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/transform.h"
#include "core/picture/png.h"
#include "core/render/sequence.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "tests/render/render_scene.h"

// Called for each picture that a test reads, if it is set
inline void (*onPictureRead)(const VN_Picture &);

// A small scene with a camera that looks at the origin from (0, 0, 10), and its rendered pictures
class RenderedScene : public RenderScene
{
  protected:
    // The base class is set up first, since the lines below write into VN_procData and
    // VN_defaultControl. First and last frame are both 1, which is also the default frame of
    // pictureName().
    void SetUp() override
    {
        RenderScene::SetUp();
        VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
        camera.position = {0, 0, 10};
        camera.aspect = 1;
        VN_procData->camera = &camera;

        VN_RenControl &control = VN_defaultControl;
        control.resautoy = 0;
        control.xres = control.yres = 64;
        // Must stay the same prefix as in pictureName(), or render() would look for a file that
        // isn't there.
        VN_strSet(&control.rleprefx, "shot");
        control.rstrtfrm = control.rendfrm = 1;
        control.antalias = VN_ANTIALIAS_FIXED;
        control.sampling = 1;
    }

    void TearDown() override
    {
        for (VN_Picture &picture : pictures)
            VN_pictureDispose(&picture);
        for (light *source : lights)
            VN_lightDispose(source);
        // The camera is a member of this fixture, so the global pointer would dangle once the test
        // object is gone.
        VN_procData->camera = nullptr;
        RenderScene::TearDown();
    }

    light *addLight(VN_LightType type, VN_Vector position)
    {
        light *source = VN_lightAllocate(type);
        source->position = position;
        VN_graflistAddData(list, source, VN_lightGetGrafType(source), VN_ADD_UNSELECTED);
        lights.push_back(source);
        return source;
    }

    // Adds a mesh. Polygons are given by the numbers of their vertices.
    __VN_Model *addSurface(const char *name, __VN_Material *material, const std::vector<VN_Vector> &points,
                           const std::vector<std::vector<int>> &polygons, __VN_Model *father = nullptr)
    {
        // A father given by the caller is used as it is, and the points then count as local to it.
        const bool isPlaced = !father && !modelsStandAlone;
        if (isPlaced) {
            father = newModel("place");
            father->scal = {2, 0.5f, 1.5f};
            father->vrot = {0.4f, -0.7f, 1.1f};
            father->trans = {3, -5, 2};
            // Brings father->gmat in line with the scale, rotation and translation just set,
            // because the inverse below is taken from it.
            VN_modelUpdateSonState(nullptr, father, VN_MODEL_ALONE);
        }
        float toPlace[4][4];
        if (isPlaced)
            VN_matrixInverse(father->gmat, toPlace);
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->nbVertices = int(points.size());
        mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
        for (size_t i = 0; i < points.size(); ++i) {
            mesh->vertices[i].position = points[i];
            // The father's matrix will be applied to the stored points later. Multiplying by its
            // inverse here cancels that, so each point ends at the world position that the caller
            // gave, up to rounding.
            if (isPlaced)
                VN_vectorMultiplyMatrix(&points[i], toPlace, &mesh->vertices[i].position, 1);
        }
        mesh->nbPolygons = int(polygons.size());
        mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
        for (size_t i = 0; i < polygons.size(); ++i) {
            VN_Polygon &polygon = mesh->polygons[i];
            polygon.nbNodes = int(polygons[i].size());
            polygon.nodes = VN_polygonNodeAllocate(polygon.nbNodes);
            for (int k = 0; k < polygon.nbNodes; ++k)
                polygon.nodes[k].vertex = polygons[i][size_t(k)];
        }
        VN_meshUpdate(mesh);

        __VN_Model *model = newModel(name, father);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
        // Only the topmost model gets an entry in the scene list: the placing father, or the mesh
        // itself if it stands alone. A mesh under a caller's father gets none.
        if (!father || isPlaced)
            VN_graflistAddData(list, isPlaced ? father : model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // Repeated for the whole subtree, as the mesh was attached after the father's first
        // update.
        if (isPlaced)
            VN_modelUpdateSonState(nullptr, father, VN_WITH_SUBTREE);
        if (material)
            VN_materialAssociate(model, material);
        return model;
    }

    // Adds a square that faces +Z.
    __VN_Model *addSquare(const char *name, __VN_Material *material, float half, float z)
    {
        return addSurface(name, material,
                          {{-half, -half, z}, {half, -half, z}, {half, half, z}, {-half, half, z}},
                          {{0, 1, 2, 3}});
    }

    // Makes around / 2 bands from pole to pole: 48 gives 25 rows of 48 points and 24 x 48 quads.
    // The points of the first and last row coincide at the poles, so the quads there have one edge
    // without length.
    __VN_Model *addSphere(const char *name, __VN_Material *material, VN_Vector centre, float radius,
                          int around = 48)
    {
        std::vector<VN_Vector> points;
        std::vector<std::vector<int>> polygons;
        const int rings = around / 2;
        for (int i = 0; i <= rings; ++i)
            for (int k = 0; k < around; ++k) {
                const double down = M_PI * i / rings, round = 2 * M_PI * k / around;
                points.push_back(centre + radius * toFloat(VN_Dvector{sin(down) * cos(round), cos(down),
                                                                      -sin(down) * sin(round)}));
                // Wraps from the last column to the first, which closes the ring: with 48 columns,
                // 47 is followed by 0. The corners run counterclockwise seen from outside, as in
                // addSquare().
                const int next = (k + 1) % around;
                if (i < rings)
                    polygons.push_back(
                        {i * around + k, (i + 1) * around + k, (i + 1) * around + next, i * around + next});
            }
        return addSurface(name, material, points, polygons);
    }

    // Makes a material of constant colour, which doesn't depend on light.
    __VN_Material *paint(const char *name, float red, float green, float blue)
    {
        __VN_Material *material = addMaterial(name);
        material->shadingModel = VN_SHADING_CONSTANT;
        material->diffuse = {red, green, blue, 0};
        material->ambient = material->specular = {};
        return material;
    }

    std::string pictureName(int frame = 1) const { return path("shot." + std::to_string(frame)); }

    // Reads the picture of a frame, which must be complete.
    const VN_Picture &picture(const std::string &name)
    {
        VN_Picture read = {};
        EXPECT_EQ(1, VN_pictureRead(name.c_str(), &read)) << name;
        EXPECT_EQ(VN_PICTURE_COMPLETE, read.renderMark) << "unfinished";
        pictures.push_back(read);
        if (const char *directory = getenv("LUMACAST_PICTURES"))
            writePng(directory, read);
        if (onPictureRead)
            onPictureRead(read);
        return pictures.back();
    }

    const VN_Picture &render()
    {
        VN_sequenceRender();
        return picture(pictureName());
    }

    // Returns a pixel's red, green, blue and alpha; row 0 is on top.
    static std::vector<int> at(const VN_Picture &picture, int x, int y)
    {
        const int64_t index = int64_t{y} * picture.width + x;
        return {picture.red[index], picture.green[index], picture.blue[index], picture.alpha[index]};
    }

    VN_Camera camera = {};
    std::vector<light *> lights;
    // Otherwise each model without a father gets one that is moved, turned and scaled unevenly, while its points stay at
    // their places in the world. For tests that move models, or project pictures onto them
    bool modelsStandAlone = false;

  private:
    // The file is named after the test alone, so the last picture that a test reads is the one
    // that remains.
    static void writePng(const char *folder, const VN_Picture &read)
    {
        const auto *test = testing::UnitTest::GetInstance()->current_test_info();
        std::vector<uint32_t> pixels;
        // Row 0 is on top, so this passes the rows from the bottom up.
        for (int y = read.height - 1; y >= 0; --y)
            for (int x = 0; x < read.width; ++x) {
                const std::vector<int> c = at(read, x, y);
                // Red goes into the lowest byte. Alpha is converted before its shift, because 128
                // << 24 doesn't fit into an int.
                pixels.push_back(uint32_t(c[0] | c[1] << 8 | c[2] << 16) | uint32_t(c[3]) << 24);
            }
        ::writePng((std::string(folder) + "/" + test->name() + ".png").c_str(), read.width, read.height,
                   pixels.data());
    }

    // A deque, because push_back leaves references to its elements valid: a test can hold one
    // picture while it renders the next.
    std::deque<VN_Picture> pictures;
};
