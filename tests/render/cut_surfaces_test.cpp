#include "tests/render/worked_out.h"

#include "samples/shapes.h"

// Floors that begin behind the camera. Triangles that reach behind it are cut off in front of it.
struct Floor {
    const char *what;
    int columns, rows;
    float bend;   // height of its waves
    VN_Vector at; // of the whole scene
};

class CutSurfaces : public WorkedOut, public testing::WithParamInterface<Floor>
{
  protected:
    void SetUp() override
    {
        WorkedOut::SetUp();
        VN_defaultControl.xres = VN_defaultControl.yres = 256;
        VN_defaultControl.dobkcull = 0;
        camera.fov = 0.6f;
    }

    void addFloor(__VN_Material *material)
    {
        const Floor &floor = GetParam();
        const auto positionOf = [&](double u, double v) {
            return floor.at + vector(60 * u - 30, floor.bend * sin(20 * u) * sin(9 * v), 30 - 60 * v);
        };
        __VN_Model *model = newModel("floor");
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH,
                              meshOver(floor.columns, floor.rows, /*round=*/false, positionOf));
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, material);
    }

    // Calls look(view) with the camera above the floor, which fills the picture.
    template <class Look>
    void lookToAllSides(Look look)
    {
        for (int view = 0; view < 4; ++view) {
            camera.position = GetParam().at + vector(0.3, 2, -0.2);
            camera.interest =
                camera.position + turned(/*round=*/(view + 0.3) / 6, /*radius=*/3, /*height=*/-1.3);
            look(view);
        }
    }
};

TEST_P(CutSurfaces, HaveNeitherHolesNorShadowsOfTheirOwn)
{
    addFloor(addMaterial("paper"));
    light *lamp = addLight(VN_LIGHT_POINT, GetParam().at + vector(4, 9, 3));
    lookToAllSides([&](int view) {
        lamp->shadowType = VN_SHADOW_NONE;
        const VN_Picture &lit = render();
        lamp->shadowType = VN_SHADOW_TRACED;
        const VN_Picture &shadowed = render();
        int holes = 0, specks = 0;
        for (int i = 0; i < lit.width * lit.height; ++i) {
            holes += lit.alpha[i] != 255;
            specks += lit.red[i] != shadowed.red[i];
        }
        EXPECT_EQ(0, holes) << view;
        EXPECT_EQ(0, specks) << view;
    });
}

TEST_P(CutSurfaces, MirrorWhatIsAboveAndNotThemselves)
{
    __VN_Material *mirror = paint("mirror", 0, 0, 0);
    mirror->reflect = 1;
    addFloor(mirror);
    addSphere("sky", paint("white", 1, 1, 1), GetParam().at, 400);
    lookToAllSides([&](int view) {
        const VN_Picture &shown = render();
        int dark = 0;
        for (int i = 0; i < shown.width * shown.height; ++i)
            dark += shown.red[i] != 255;
        // At the edge of a long strip, rounding could let a ray hit the next strip.
        EXPECT_EQ(0, dark) << view;
    });
}

// The places in the texture are those of the whole triangle.
TEST_P(CutSurfaces, ShowTheirTexturesInPlace)
{
    __VN_Material *tiled = addMaterial("tiles");
    addFloor(tiled);
    writeColours("tiles", 8, 8, [](int x, int y) { return std::array<int, 3>{30 * x, 30 * y, 200}; });
    addColours(tiled, "tiles", VN_T2D_XZ);
    addLight(VN_LIGHT_POINT, GetParam().at + vector(4, 90, 3));
    lookToAllSides([&](int) { render(); });
}

INSTANTIATE_TEST_SUITE_P(Floors, CutSurfaces,
                         testing::Values(Floor{"Strips", 1, 80, 0, {}}, Floor{"Squares", 40, 40, 0, {}},
                                         Floor{"OnePolygon", 1, 1, 0, {}},
                                         Floor{"BentStrips", 80, 8, 0.05f, {}},
                                         Floor{"BentSquares", 40, 40, 0.05f, {}},
                                         Floor{"FarAway", 1, 80, 0, {4000, 300, -7000}}),
                         [](const auto &info) { return info.param.what; });
