// An infinite number would spread to everything that is computed from it, so each function and file format must refuse
// it.

#include <cmath>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/matter/light_types.h"
#include "sceneapi/chain.h"
#include "sceneapi/expression.h"
#include "sceneapi/light.h"
#include "sceneapi/light_properties.h"
#include "sceneapi/nurbs_curve.h"
#include "sceneapi/shape.h"
#include "tests/heard.h"
#include "tests/sceneapi/databases.h"
#include "tests/sceneapi/models.h"

namespace
{

// Collects the messages for the user.
class MessageCollector
{
  public:
    // The text outlives each collector, so it is emptied here. Otherwise a test could find
    // messages that an earlier one has caused.
    MessageCollector() { text().clear(); }
    static bool has(const char *part) { return text().find(part) != std::string::npos; }

  private:
    // The function that hears the messages captures nothing, so it can't reach a member of the
    // collector. It shares this static string with has() instead.
    static std::string &text()
    {
        static std::string collected;
        return collected;
    }
    const Heard heard{[](const vn_Message &message) { text() += message.text; }};
};

class InfiniteNumbers : public Models
{
  protected:
    VN_Vector positionOf(const QLN_Elem &model)
    {
        // NAN is unequal to every number, so if the call fails and writes nothing, no comparison
        // with the result can succeed by chance.
        VN_Vector position = {NAN, NAN, NAN};
        EXPECT_EQ(0, QLN_modelGetTranslation(&other, &model, QLN_COORDSYS_LOCAL, &position.x, &position.y,
                                             &position.z));
        return position;
    }
};

TEST_F(InfiniteNumbers, AreRefusedFromPrograms)
{
    QLN_Elem box = plainCube(), lamp = {}, made = {};
    ASSERT_EQ(0, QLN_lightCreate(&other, VN_LIGHT_POINT, &lamp)) << said();
    QLN_DVector corners[8] = {};
    // As a double, 1e99 is finite. A check for infinity has to consider what the number becomes as
    // a float, whose largest value is about 3.4e38.
    corners[5].y = 1e99; // too large for a float
    const int three = 3, around[] = {0, 1, 2};
    // The infinite number is in the fourth component, which is the weight of a curve's point. The
    // places of all four points are finite, so the weight alone must lead to the refusal.
    const QLN_DVector weighted[] = {{0, 0, 0, 1}, {1, 0, 0, INFINITY}, {2, 0, 0, 1}, {3, 0, 0, 1}},
                      points[8] = {};
    const QLN_Vector positions[2] = {};
    const float endless = INFINITY;
    // The same property is set once from a double and once from text. The text must be judged by
    // the number it is converted to, since "inf" is a valid spelling for the usual conversion
    // functions.
    QLN_AttributeValue real = {QLN_TYPE_DOUBLE, {}}, text = {QLN_TYPE_STRING, {}};
    real.value.d = 1e99;
    text.value.s = "inf";
    int key;
    const float matrix[4][4] = {{1}, {0, 1}, {0, 0, NAN}, {0, 0, 0, 1}};
    // The calls are made while this table is filled, from top to bottom, and the loop below only
    // compares their results. Each call has one bad argument: the shape's time is infinite with
    // good points, and then the shape has a bad point with a good time.
    const struct {
        const char *what;
        int status;
    } calls[] = {
        {"vertices", QLN_modelSetVertices(&other, &box, QLN_GEOM_ORIGINAL, /*index=*/0, 8, corners)},
        {"a new mesh", QLN_meshCreate(&other, 8, corners, 1, &three, around, &made)},
        {"a place", QLN_modelSetTranslation(&other, &box, /*withGeometry=*/1, /*branch=*/1,
                                            QLN_COORDSYS_LOCAL, {0, INFINITY, 0, 0})},
        {"a scaling", QLN_modelSetScaling(&other, &box, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                          {1, NAN, 1, 0})},
        {"a matrix",
         QLN_modelSetMatrix(&other, &box, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL, matrix)},
        {"a colour", QLN_lightSetColor(&other, &lamp, 1, -INFINITY, 1)},
        {"a weight",
         QLN_nurbsCurveCreate(&other, /*degree=*/3, VN_KNOTS_UNIFORM, /*closed=*/0, 4, weighted, &made)},
        {"a shape's time", QLN_modelAddShape(&other, &box, INFINITY, 8, points, &key)},
        {"a shape", QLN_modelAddShape(&other, &box, 1, 8, corners, &key)},
        {"a real number", QLN_elementSetAttribute(&other, &lamp, VN_FCV_LIGHT_POSITION_X, &real)},
        {"a text", QLN_elementSetAttribute(&other, &lamp, VN_FCV_LIGHT_POSITION_X, &text)},
        {"a bone", QLN_chainCreateByRotation(&other, /*kind=*/0, positions, 2, positions, &endless, &made)},
    };
    for (const auto &[what, status] : calls)
        EXPECT_EQ(VN_ERR_BAD_ARGUMENT, status) << what;
    // The first corner in the refused array is at 0 and the infinite one is the sixth. The box
    // still having -1 shows that nothing was copied before the bad corner was found.
    EXPECT_EQ(-1, vertex(box, QLN_GEOM_ORIGINAL, 0).x);
    EXPECT_EQ(0, positionOf(box).y);
}

TEST_F(InfiniteNumbers, OfFormulasBecomeZero)
{
    QLN_Elem box = cube(), formula;
    const char *name = "A", *start = "1";
    // The exponent grows by 100 with each frame. At frame 20 the formula is exp(2000), while a
    // double already overflows a little above exp(709).
    ASSERT_EQ(0, QLN_expressionCreate(&other, &box, "etrnx", 1, &name, &start, "exp(Fc * 100)", &formula))
        << said();
    // The collector is made after the formula, so it holds just what is said while the frame is
    // computed.
    const MessageCollector told;
    qln_inScene(&other, [] {
        VN_sceneFrameUpdate(20);
        return 0;
    });
    EXPECT_EQ(0, positionOf(box).x);
    EXPECT_TRUE(told.has("infinite"));
}

class InfiniteFiles : public Databases
{
};

TEST_F(InfiniteFiles, HaveZeroInTheirPlaceAndAreTold)
{
    int database = makeDatabase("db");
    // 1.5, 2.25 and 6.5 have exact binary forms, so their bytes can be found in the saved file.
    // 2.25 and the 6.5 of the translation get damaged below, and 1.5 stays as a control.
    const QLN_DVector corners[] = {{0, 0, 0, 1}, {1.5, 0, 0, 1}, {0, 2.25, 0, 1}};
    const int three = 3, around[] = {0, 1, 2};
    QLN_Elem sail = {};
    ASSERT_EQ(0, QLN_meshCreate(&other, 3, corners, 1, &three, around, &sail)) << said();
    ASSERT_EQ(0, QLN_elementSetName(&other, &sail, "sail"));
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &sail, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {0, 0, 6.5, 0}));
    ASSERT_EQ(0, QLN_sceneSaveAs(&database, &other, "boat")) << said();

    std::string file, name;
    // The database adds the name of the scene and a version to the file name, as in boat-sail.1-0,
    // so the file is found by a part of its name. That name is kept for writing the file back.
    for (const auto &entry : std::filesystem::directory_iterator(folder / "db/MODELS"))
        if (entry.path().filename().string().find("sail") != std::string::npos)
            file = read(name = "db/MODELS/" + entry.path().filename().string());
    for (const char *number : {"\x40\x10\0\0", "\x40\xd0\0\0"}) { // 2.25 and 6.5
        // The length has to be given because the numbers contain zero bytes, at which a plain C
        // string would end. The bytes are in big-endian order, and 7f 80 00 00 is the infinity of
        // an IEEE float.
        size_t position = file.find(std::string(number, 4));
        ASSERT_NE(file.npos, position);
        // Each number can be stored more than once, so all its places are replaced. The search may
        // start from the beginning each time, because a replaced place no longer matches.
        for (; position != file.npos; position = file.find(std::string(number, 4)))
            file.replace(position, 4, std::string("\x7f\x80\0\0", 4));
    }
    write(name, file);
    std::string description = read("db/SCENES/boat.1-0.dsc"); // contains positions, too
    // The spaces belong to the pattern so that no part of a longer number is hit, and they are put
    // back to keep the fields apart. If the number were missing, replace() would throw and the
    // test would fail.
    description.replace(description.find(" 6.5 "), 5, " 1e99 ");
    write("db/SCENES/boat.1-0.dsc", description);

    const MessageCollector told;
    QLN_Scene loaded = {};
    ASSERT_EQ(0, QLN_sceneCreate(&loaded));
    // Damaged numbers don't make the load fail. The model is loaded with zeros in their place, and
    // the message is the one sign of the damage.
    ASSERT_EQ(0, QLN_sceneLoad(&database, "boat", &loaded)) << said();
    EXPECT_TRUE(told.has("sail (MODELS/boat-sail.1-0) is damaged: it has infinite numbers"));
    qln_inScene(&loaded, [&] {
        QLN_Elem handle;
        __VN_Elem *elem;
        QLN_elemGetFirstInChap(loaded.dictIndex, chapters::models, /*rootsOnly=*/0, &handle);
        EXPECT_EQ(0, QLN_elemQLN2VANT(&handle, &elem));
        const __VN_Model *model = vn_modelOf(elem);
        const VN_Vertex *vertices = static_cast<const VN_Mesh *>(model->definition)->vertices;
        // The place and the third corner had the infinite numbers and are zero now. The second
        // corner shows that its neighbours in the same file keep their values.
        EXPECT_EQ(0, model->trans.z);
        EXPECT_EQ(1.5f, vertices[1].position.x);
        EXPECT_EQ(0, vertices[2].position.y);
        return 0;
    });
    QLN_sceneDestroy(&loaded);
}

} // namespace
