/*
 * Places a ring of curved surfaces around the camera, turns the camera in steps and renders each
 * view twice, without and with a reflecting material in the scene. The first render may drop
 * triangles of surfaces that aren't needed, the second must keep them for traced rays, and both
 * must give equal pixels. The triangle counts are read from the models after a render, so they
 * describe the latest one.
 */
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "tests/render/rendered_scene.h"

namespace
{

class SurfacesAllRound : public RenderedScene
{
  protected:
    std::vector<__VN_Model *> hills;
    __VN_Material *mirror = nullptr;

    void SetUp() override
    {
        RenderedScene::SetUp();
        __VN_Material *material = addMaterial("hill");
        mirror = addMaterial("mirror");
        // It has to stay out of the views, because its reflection differs between the two renders
        // whose pixels are compared.
        addSquare("far away", mirror, 1, 1000);
        addSquare("ground", material, 3, -5);
        for (int i = 0; i < 16; ++i) {
            const auto angle = float(2 * M_PI * i / 16);
            __VN_Model *hill = newModel("hill");
            // Odd hills are patches and even ones NURBS surfaces, so both kinds are tested in each
            // part of the ring.
            if (i % 2)
                VN_modelAddDefinition(hill, VN_MODELTYPE_PATCH, makeHill());
            else
                addNurbs(hill);
            VN_graflistAddData(list, hill, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            VN_materialAssociate(hill, material);
            // The ring has a radius of 6: hill 0 is at z = -6 and hill 4, a quarter turn on, at x
            // = 6. Turning by the negative angle keeps the same side of each hill towards the
            // camera.
            const VN_Vector position = {6 * sinf(angle), -0.5f, -6 * cosf(angle)}, turn = {1.2f, -angle, 0};
            VN_modelSetRotation(hill, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            VN_modelSetTranslation(hill, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            hills.push_back(hill);
        }
        camera.position = {0, 0, 0};
        light *lamp = addLight(VN_LIGHT_SPOT, {0, 5, 0});
        // The lamp aims at hill 0, so hills there can matter for the shadow map even when the
        // camera looks elsewhere.
        lamp->interest = {0, 0, -6};
        lamp->shadowType = VN_SHADOW_MAP;
        lamp->cone = 1;
    }

    static VN_Patch *makeHill()
    {
        VN_Patch *patch = VN_patchAllocate();
        patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;
        patch->uNbPoints = patch->vNbPoints = 5;
        patch->points = static_cast<VN_Hvector *>(VN_calloc(25, sizeof(VN_Hvector)));
        patch->pointFlags = static_cast<uint16_t *>(VN_calloc(25, sizeof(uint16_t)));
        // A flat 5 by 5 grid from -2 to 2 with its middle point, 12, raised to 2. A B-spline
        // doesn't reach that point, so the hill is lower.
        for (int i = 0; i < 25; ++i)
            patch->points[i] = {float(i / 5) - 2, i == 12 ? 2.0f : 0.0f, float(i % 5) - 2, 1};
        VN_patchUpdateMatrix(patch);
        VN_patchUpdateSurface(patch);
        return patch;
    }

    static void addNurbs(__VN_Model *model)
    {
        VN_Patch *patch = makeHill();
        VN_modelAddDefinition(model, VN_MODELTYPE_NURBS_SURFACE, VN_patchConvertToNurbsSrf(patch));
        // The model got the converted surface, so the patch is no longer needed; a patch model
        // keeps its patch.
        VN_patchDispose(&patch);
    }

    // With a mirror in the scene, rays are traced that may hit anything.
    std::vector<std::vector<int>> pixels(bool withMirror)
    {
        mirror->reflect = withMirror ? 0.5f : 0;
        const VN_Picture &seen = render();
        std::vector<std::vector<int>> result;
        for (int y = 0; y < seen.height; ++y)
            for (int x = 0; x < seen.width; ++x)
                result.push_back(at(seen, x, y));
        return result;
    }

    int nbWithTriangles() const
    {
        return int(std::count_if(hills.begin(), hills.end(),
                                 [](const __VN_Model *hill) { return hill->nbRenTri > 0; }));
    }
};

// Surfaces that are out of view and aren't needed for shadows free their triangles. The picture must stay the same.
TEST_F(SurfacesAllRound, HaveTrianglesWhereTheyAreSeen)
{
    // Steps of 15 degrees against hills 22.5 degrees apart: step 3 looks straight at hill 2, step
    // 1 between two hills.
    for (int step = 0; step < 24; ++step) {
        const auto angle = float(2 * M_PI * step / 24);
        camera.interest = {sinf(angle), -0.1f, -cosf(angle)};
        const std::vector<std::vector<int>> seen = pixels(false);
        EXPECT_GT(nbWithTriangles(), 0) << step;
        // Counted before the render with the mirror, which brings the triangles of the 16 hills
        // back.
        EXPECT_LT(nbWithTriangles(), 12) << step;
        EXPECT_EQ(seen, pixels(true)) << step;
        EXPECT_EQ(16, nbWithTriangles()) << step;
    }
}

} // namespace
