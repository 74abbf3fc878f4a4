// Changes between two renders must show in the second one.

#include <functional>

#include "core/anim/attribute_value/parameter.h"
#include "core/anim/fcurve_types.h"
#include "core/deform/lattice.h"
#include "core/geometry/mesh.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/model.h"
#include "core/render/sequence.h"
#include "tests/render/worked_out.h"

// Shows one square with a picture of 8 x 8 tiles, whose colours tell which tile of which picture
// is seen. A test renders, changes something and renders again. It compares the result with
// colours worked out from the geometry, or with a render from fresh triangles.
class ChangedLooks : public WorkedOut
{
  protected:
    void SetUp() override
    {
        // The base class comes first, as the calls below fill its scene.
        WorkedOut::SetUp();
        for (const int frame : {1, 2})
            writeColours(("tiles." + std::to_string(frame)).c_str(), 8, 8,
                         [frame](int x, int y) { return tile(frame, x, y); });
        modelsStandAlone = true;
        square = addSquare("square", paint("tiled", 1, 1, 1), 3, 0);
        texture = addColours(square->mtrl[0], "tiles.1", VN_T2D_XY);
        // The upper limits name the last tile included, so 7 takes in 8 tiles.
        texture->cropU[1] = texture->cropV[1] = 7; // all of it
    }

    // Red and green count the column and the row, blue the picture. The highest values are 210,
    // 210 and 200, so nothing passes 255.
    static std::array<int, 3> tile(int frame, int x, int y) { return {30 * x, 30 * y, 100 * frame}; }

    void set(int attribute, int value)
    {
        VN_AttributeValue given = {};
        given.type = VN_TYP_INTEGER;
        given.value.i = value;
        // A failed assertion only leaves this helper; the test itself goes on.
        ASSERT_EQ(1, VN_text2dSetParam(attribute, texture, &given));
    }

    // Checks that the square, whatever its size, shows `columns` columns of the picture from the first one given.
    void expectPicture(int picture, int firstColumn, int columns, const char *what)
    {
        // The size is read from the mesh at each call, so a square grown from 3 to 3.75 is checked
        // at its new size.
        const auto *mesh = static_cast<const VN_Mesh *>(square->definition);
        const double half = mesh->vertices[2].position.x;
        expectEverywhere(
            render(),
            [=](const Sight &sight) -> Colour {
                const VN_Dvector point = *sight.intersect({0, 0, 0}, {0, 0, 1});
                // u runs from left to right and v from top to bottom, both from 0 to 1 on the
                // square.
                const double u = (point.x / half + 1) / 2, v = (1 - point.y / half) / 2;
                const double rim = std::min({u, v, 1 - u, 1 - v});
                // No value means that the place isn't checked: close to the rim, a pixel may mix
                // square and background.
                if (fabs(rim) < 0.01)
                    return std::nullopt;
                if (rim < 0)
                    return VN_Dvector{0, 0, 0};
                // With the crop at column 4, firstColumn and columns are both 4, so u = 0.6 gives
                // x = 6.4, which is tile 6 with a red of 180. Places within 0.02 of a tile's edge
                // are left out, as rounding decides there.
                const double x = firstColumn + columns * u, y = 8 * v;
                if (std::min({x - floor(x), ceil(x) - x, y - floor(y), ceil(y) - y}) < 0.02)
                    return std::nullopt;
                const auto [red, green, blue] = tile(picture, int(x), int(y));
                return VN_Dvector{double(red), double(green), double(blue)} * (1 / 255.0);
            },
            what);
    }

    __VN_Model *square = nullptr;
    __VN_LclMap *texture = nullptr;
};

TEST_F(ChangedLooks, OfThePicture)
{
    expectPicture(1, 0, 8, "at first");
    set(VN_FCV_TEXTURE2D_CROP_U_MINIMUM, 4);
    expectPicture(1, 4, 4, "cropped");

    set(VN_FCV_TEXTURE2D_ANIMATION, 1);
    // Frame 2 brings in the second picture, with a blue of 200. Back at frame 1 without animation,
    // the texture must show a blue of 100 again, with its crop unchanged.
    VN_defaultControl.rstrtfrm = VN_defaultControl.rendfrm = 2;
    VN_sequenceRender();
    set(VN_FCV_TEXTURE2D_ANIMATION, 0);
    VN_defaultControl.rstrtfrm = VN_defaultControl.rendfrm = 1;
    expectPicture(1, 4, 4, "still again");
}

TEST_F(ChangedLooks, OfTheShape)
{
    expectPicture(1, 0, 8, "small");
    auto *mesh = static_cast<VN_Mesh *>(square->data[0]);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = mesh->vertices[i].position * 1.25f;
    // The points were written directly, so the model has to be told, or it could go on with the
    // triangles of the small square.
    VN_modelTouchGeometry(square);
    expectPicture(1, 0, 8, "large");
}

// A mesh keeps its render triangles from frame to frame. After any change, the next picture must be as if they were
// made anew.
TEST_F(ChangedLooks, OfAMeshThatKeepsItsTriangles)
{
    __VN_Material *other = paint("other", 0, 1, 0);
    auto *mesh = static_cast<VN_Mesh *>(square->data[0]);
    const struct {
        const char *what;
        std::function<void()> change;
    } changes[] = {
        {"a point",
         [&] {
             const VN_Vector corner = {4, 2, 0};
             VN_elemSetVertex(dict, vn_elementOf(square), chapters::models, QLN_GEOM_ORIGINAL, 0, 2, &corner);
         }},
        {"the way a texture lies", [&] { texture->rot.z = 1; }},
        {"a function of meshes",
         [&] {
             float half[4][4] = {{0.5f}, {0, 0.5f}, {0, 0, 0.5f}, {0, 0, 0, 1}};
             VN_meshTransform(mesh, half, VN_identite);
         }},
        {"another material",
         [&] {
             VN_materialAssociate(square, other);
             // The square's first material has index 0, the one just added has 1. The polygon is
             // written directly, which is why the model is marked afterwards.
             mesh->polygons[0].material = 1;
             vn_modelMarkChanged(square, VN_CHANGED_MATERIALS);
         }},
        {"a deformer",
         [&] {
             VN_Lattice *lattice =
                 VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                      {-3, -3, -1}, {3, 3, 1});
             VN_modelAddILattice(square, /*branch=*/0, /*index=*/0, lattice);
             // The point is moved directly, so the lattice has to be touched after it, not before.
             lattice->points[0].x -= 2;
             VN_latticeTouch(square, /*branch=*/0);
         }},
    };

    render();
    // Only the address is compared later: if it is the same after a second render, the triangles
    // were not replaced.
    const VN_RVertex *kept = square->renVrt;
    ASSERT_NE(nullptr, kept);
    render();
    EXPECT_EQ(kept, square->renVrt) << "made anew for nothing";

    // The changes build on each other, so their order matters: the lattice deforms a mesh that is
    // already halved and has its other material.
    for (const auto &[what, change] : changes) {
        const VN_Picture &before = render();
        change();
        const VN_Picture &changed = render();
        // Drops the kept triangles, so that the next render has to make new ones and can serve as
        // the measure.
        VN_removeTriangle(square, /*recurse=*/0);
        const VN_Picture &anew = render();
        const auto isSame = [](const VN_Picture &a, const VN_Picture &b) {
            const size_t size = size_t(a.width) * size_t(a.height);
            return std::equal(a.red, a.red + size, b.red) && std::equal(a.green, a.green + size, b.green);
        };
        // Without this check, a change that shows nowhere would pass the next one unnoticed.
        EXPECT_FALSE(isSame(before, changed)) << what;
        EXPECT_TRUE(isSame(anew, changed)) << what;
    }
}
