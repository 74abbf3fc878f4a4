// The 3D view of the paint tool: what is painted through it is where a render shows it

#include "core/games/paint/model_view/parts.h"
#include "platform/gl/gl_test.h"
#include "samples/shapes.h"
#include "tests/render/worked_out.h"

// Builds by hand what painting on a model needs: a window, a session with one clip, and the 3D
// view on both. expectSameAsRender then asks the view, pixel by pixel, what lies there and
// compares the answer with a render from the same camera.
class PaintedModel : public WorkedOut
{
  protected:
    static constexpr int SIDE = 64;

    void SetUp() override
    {
        WorkedOut::SetUp();
        gl::resetAll();
        gl::noborder();
        // The window's lower left corner is at 100, 100 on the screen. With the view at 10, 20
        // inside it, the picks start at 110, 120.
        gl::prefposition(100, 299, 100, 299);
        gl::winopen("dialog");
        writeColours("leaf", 16, 8, colourOf);
        VN_defaultControl.dobkcull = 0; // surfaces are painted from both sides
    }
    void TearDown() override
    {
        close();
        gl::resetAll();
        WorkedOut::TearDown();
    }

    // Each pixel has its own; rows from the top
    static std::array<int, 3> colourOf(int x, int y) { return {16 * x + 8, 32 * y + 16, 77}; }

    // The session of a painted model, with the clip of its only texture
    void open(__VN_Model *model, __VN_LclMap *texture, bool isGlobal = false)
    {
        session.emplace();
        session->element = elemOf(model);
        session->model = model;
        vn_PaintClip &clip = session->clips.emplace_back();
        clip.texture = texture;
        clip.isGlobal = isGlobal;
        clip.material = isGlobal ? -1 : 0;
        clip.picture.width = 16;
        clip.picture.height = 8;
        // The picture has its bottom row first while colourOf counts from the top, so the rows are
        // added from 7 down to 0.
        for (int y = 7; y >= 0; --y)
            for (int x = 0; x < 16; ++x)
                clip.picture.pixels.push_back(packed(colourOf(x, y)));
        session->clip = &clip;
        vn_paintSession = &*session;

        // The bounds are inclusive, 10 to 73 and 20 to 83, which makes 64 pixels each way. If this
        // fails, only open is left and the calling test goes on.
        ASSERT_TRUE(vn_3Dopen({10, 9 + SIDE, 20, 19 + SIDE}));
        vn_initCamera();
        vn_3Dmodel();
        vn_paintAllTextures3D();
    }
    // Tests call this after a model and TearDown calls it again, so the second call must find
    // nothing to release. The global pointer is cleared before the session that it points to is
    // destroyed.
    void close()
    {
        if (vn_paintSession)
            vn_3Drelease();
        vn_paintSession = nullptr;
        session.reset();
    }

    static uint32_t packed(const std::array<int, 3> &colour)
    {
        // Red goes into the lowest byte and alpha is full: {24, 16, 77} becomes 0xff4d1018.
        return uint32_t(colour[0] | colour[1] << 8 | colour[2] << 16) | 0xff000000;
    }

    // Through all pixels of a render that has what the view's camera sees
    void expectSameAsRender(const char *what)
    {
        // Render and view must share one camera, or a ray would not belong to the pixel it is
        // compared with.
        camera.position = {3, 4, 5};
        vn_modelView.camera = camera;
        const VN_Picture &shown = render();
        int wrong = 0, painted = 0;
        std::string first;
        for (int y = 0; y < SIDE; ++y)
            for (int x = 0; x < SIDE; ++x) {
                // Rows of the render count from the top and those of the window from the bottom,
                // so y = 0 is asked for at 183 and y = 63 at 120.
                const vn_PaintHit hit = vn_polygonRayDetect(110 + x, 120 + SIDE - 1 - y);
                const std::vector<int> pixel = at(shown, x, y);
                // A hit on the texture must show the pixel of the clip, a hit beside the texture
                // the plain white of the material, and a miss the black background. This is why
                // the models here get a material of 1, 1, 1.
                const uint32_t rendered = packed({pixel[0], pixel[1], pixel[2]}),
                               picked = hit.texture ? session->clip->picture.at(hit.x, hit.y)
                                        : hit       ? 0xffffffff
                                                    : 0xff000000;
                painted += hit.texture != nullptr;
                if (rendered != picked && wrong++ == 0)
                    first = std::to_string(x) + " " + std::to_string(y);
            }
        // At least 410 of the 4096 pixels must show the texture. Otherwise a view that hits
        // nothing would agree with an empty render.
        EXPECT_GT(painted, SIDE * SIDE / 10) << what;
        EXPECT_LE(wrong, painted / 50) << what << ", first at " << first; // on edges rounding may decide
    }

    std::optional<vn_PaintSession> session;
};

TEST_F(PaintedModel, IsHitWhereARenderShowsThePixel)
{
    const struct {
        const char *what;
        VN_T2dMethod method;
        std::function<void(__VN_LclMap &)> change;
    } placements[] = {
        {"plain", VN_T2D_XY, [](__VN_LclMap &) {}},
        {"repeated", VN_T2D_XY, [](__VN_LclMap &t) { t.uRepeat = 3, t.vRepeat = 2, t.uAlternate = 1; }},
        {"cropped", VN_T2D_XY,
         [](__VN_LclMap &t) {
             t.cropOn = 1, t.cropU[0] = 2, t.cropU[1] = 9, t.cropV[0] = 1, t.cropV[1] = 4;
         }},
        {"on a part", VN_T2D_XZ,
         [](__VN_LclMap &t) { t.uScale = 0.5f, t.uOffset = 0.25f, t.vScale = -1, t.vOffset = 1; }},
        {"swapped", VN_T2D_YZ, [](__VN_LclMap &t) { t.uvSwap = 1; }},
        {"round", VN_T2D_CYLINDRICAL, [](__VN_LclMap &t) { t.uOffset = 0.3f; }},
        {"all round", VN_T2D_SPHERICAL, [](__VN_LclMap &) {}},
    };
    for (const auto &[what, method, change] : placements) {
        __VN_Material *material = paint(what, 1, 1, 1);
        __VN_Model *ball = addSphere("ball", material, {0.5f, 0, 0}, 2, 16);
        __VN_LclMap *texture = addColours(material, "leaf", method);
        change(*texture);
        VN_txt2dSetWrap(ball, texture);
        open(ball, texture);
        expectSameAsRender(what);
        close();
        // A model left in the scene would appear in the render of the next round, but not in its
        // session.
        hide(ball);
    }
}

TEST_F(PaintedModel, IsHitOnAllKindsOfSurfaces)
{
    // While up goes from 0 to 1, the height goes from -1.5 to 1.5 and the radius swings between
    // 0.5 and 1.5, so the surface has a belly and a waist.
    const auto vase = [](double round, double up) {
        return turned(round, 1 + 0.5 * sin(5 * up), 3 * up - 1.5);
    };
    VN_Mesh *mesh = meshOver(6, 6, true, vase);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
            VN_Node &corner = mesh->polygons[i].nodes[k];
            // Corners 1 and 2 are on the far side of a column. As coordinates belong to polygon
            // corners and not to vertices, the last column runs from 0.5 to 0.6 and not back to 0
            // at the seam.
            corner.u = 0.1f * float(i % 6 + (k == 1 || k == 2));
            corner.v = 0.15f * float(i / 6 + (k > 1));
        }
    const struct {
        const char *what;
        VN_ModelType type;
        void *geometry;
    } surfaces[] = {{"mesh", VN_MODELTYPE_MESH, mesh},
                    {"patch", VN_MODELTYPE_PATCH, patchRound(12, 8, vase)},
                    {"NURBS", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(12, 9, vase)}};
    for (const auto &[what, type, geometry] : surfaces) {
        __VN_Material *material = paint(what, 1, 1, 1);
        __VN_Model *model = newModel(what);
        VN_modelAddDefinition(model, type, geometry);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, 0);
        VN_materialAssociate(model, material, 1, 0, 0);
        __VN_LclMap *texture = addColours(material, "leaf", VN_T2D_UV);
        open(model, texture);
        expectSameAsRender(what);
        close();
        hide(model);
    }
}

// The picture as it is now, and not its file; of several textures the one that is painted
TEST_F(PaintedModel, ShowsThePictureThatIsPainted)
{
    __VN_Material *material = paint("wall", 1, 1, 1);
    __VN_Model *wall = addSquare("wall", material, 2, 0);
    addColours(material, "leaf", VN_T2D_XY);
    open(wall, addColours(material, "leaf", VN_T2D_XY));
    const auto seen = [] {
        vn_paintElemDraw();
        return gl::image(vn_modelView.window).at(SIDE / 2, SIDE / 2) & 0xffffff;
    };
    camera.position = {0, 0, 5};
    vn_modelView.camera = camera;
    // Neither colour has 77 as its blue part, so the file's own pixels can't pass for them. The
    // second round shows that a picture already on view is replaced as well.
    for (const uint32_t colour : {0x2080c0u, 0x30d010u}) {
        std::ranges::fill(session->clip->picture.pixels, 0xff000000 | colour);
        vn_paintClipTexture3D(*session->clip);
        EXPECT_EQ(colour, seen());
    }
}
