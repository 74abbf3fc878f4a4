// Formulas that drive elements, and shaders of the external ray tracer with their curves

#include <string.h>

#include <tuple>

#include "core/anim/custom_value.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/expression.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/fcurve_key.h"
#include "sceneapi/light.h"
#include "sceneapi/material.h"
#include "sceneapi/relation.h"
#include "sceneapi/shader.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"
#include "tests/matter/sample_shader.h"
#include "tests/sceneapi/databases.h"
#include "tests/sceneapi/models.h"

namespace
{

// Holds two cubes in the scene that isn't current: formulas of the tests mostly drive the wheel
// and read the axle. All formulas made by create() share one handle.
class Formulas : public Models
{
  protected:
    void SetUp() override
    {
        Models::SetUp();
        axle = cube();
        wheel = cube();
        // Formulas refer to elements by name, so both cubes need the names that are used in the
        // texts.
        ASSERT_EQ(0, QLN_elementSetName(&other, &axle, "axle")) << said();
        ASSERT_EQ(0, QLN_elementSetName(&other, &wheel, "wheel"));
    }

    int create(const char *track, const char *text)
    {
        // The variable A is itself given as a formula and has the value 2. It is passed along even
        // if the text doesn't use it.
        const char *name = "A", *half = "0.5 * 4";
        return QLN_expressionCreate(&other, &wheel, track, 1, &name, &half, text, &formula);
    }

    QLN_Elem axle, wheel, formula;
};

TEST_F(Formulas, DriveOneElementByAnother)
{
    ASSERT_EQ(0, create("etrnx", "A * axle.etrny + 1")) << said();
    // The track already has a formula, and "5 +* 3" below can't be parsed. Both are refused, and
    // the handle has to stay on the first formula, which is evaluated further down.
    EXPECT_EQ(VN_ERR_ERROR, create("etrnx", "5"));
    EXPECT_EQ(VN_ERR_ERROR, create("etrnz", "5 +* 3"));
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &axle, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {0, 3, 0, 0}));
    // Setting the axle doesn't move the wheel yet. The formula is applied when a frame is
    // evaluated: 2 * 3 + 1 = 7.
    qln_inScene(&other, [] {
        VN_sceneFrameUpdate(5);
        return 0;
    });
    float x = 0, y, z, value = 0;
    ASSERT_EQ(0, QLN_modelGetTranslation(&other, &wheel, QLN_COORDSYS_LOCAL, &x, &y, &z));
    EXPECT_FLOAT_EQ(7, x);
    // Evaluating the formula directly has to give the same 7 as the position that it has set.
    ASSERT_EQ(0, QLN_expressionEval(&other, &formula, 1, &value)) << said();
    EXPECT_FLOAT_EQ(7, value);

    int count = -1, sizes[] = {20};
    QLN_Elem result;
    char track[20], *tracks[] = {track};
    // With target 0 the function tells the elements that are read, with 1 those that are driven.
    // The variable A is no element and doesn't count, so the axle remains as the single one read.
    ASSERT_EQ(0, QLN_expressionGetNbElements(&other, &formula, /*target=*/0, &count)) << said();
    EXPECT_EQ(1, count);
    int length = 0;
    ASSERT_EQ(0, QLN_expressionGetTracknameLengths(&other, &formula, /*target=*/0, 1, &length)) << said();
    // "etrny" has five characters. The length doesn't include the closing zero, so a buffer needs
    // one more.
    EXPECT_EQ(5, length);
    ASSERT_EQ(0, QLN_expressionGetElements(&other, &formula, /*target=*/0, 1, sizes, &result, tracks))
        << said();
    EXPECT_EQ(axle.elemid, result.elemid);
    EXPECT_STREQ("etrny", track);
    ASSERT_EQ(0, QLN_expressionGetElements(&other, &formula, /*target=*/1, 1, sizes, &result, tracks));
    EXPECT_EQ(wheel.elemid, result.elemid);

    // Mode 0 asks for formulas that drive the track, mode 1 for those that read it. Thus the same
    // formula is found from the wheel by one mode and from the axle by the other.
    ASSERT_EQ(0, QLN_elementGetNbExpressions(&other, &wheel, "etrnx", /*mode=*/0, &count)) << said();
    EXPECT_EQ(1, count);
    ASSERT_EQ(0, QLN_elementGetNbExpressions(&other, &axle, "etrny", /*mode=*/1, &count));
    EXPECT_EQ(1, count);
    ASSERT_EQ(0, QLN_elementGetExpressions(&other, &axle, "etrny", /*mode=*/1, 1, &result)) << said();
    EXPECT_EQ(formula.elemid, result.elemid);
    // The axle is read, but on another track, so this count must be 0.
    ASSERT_EQ(0, QLN_elementGetNbExpressions(&other, &axle, "etrnx", /*mode=*/1, &count));
    EXPECT_EQ(0, count);
    ASSERT_EQ(0, QLN_sceneGetNbExpressions(&other, &count)); // without the file that contains all formulas
    EXPECT_EQ(1, count);
    ASSERT_EQ(0, QLN_sceneGetExpressions(&other, 1, &result));
    EXPECT_EQ(formula.elemid, result.elemid);
    ASSERT_EQ(0, QLN_elementDestroy(&other, &formula)) << said();
    // A null track stands for all tracks of the element, so no formula at all may be left on the
    // wheel.
    ASSERT_EQ(0, QLN_elementGetNbExpressions(&other, &wheel, nullptr, /*mode=*/0, &count));
    EXPECT_EQ(0, count);
}

TEST_F(Formulas, AreRebuiltFromTheTextsThatTheyTell)
{
    ASSERT_EQ(0, create("etrnx", "A * axle.etrny + 1")) << said();
    int nbVariables, nameLength, textLength, length;
    ASSERT_EQ(0, QLN_expressionGetNbVars(&other, &formula, &nbVariables)) << said();
    EXPECT_EQ(1, nbVariables);
    ASSERT_EQ(0, QLN_expressionGetStringLengths(&other, &formula, 1, &nameLength, &textLength, &length))
        << said();
    // The strings serve as buffers of exactly the size that the lengths ask for, with one place
    // more for the closing zero.
    std::string name(nameLength + 1, 0), text(textLength + 1, 0), fullText(length + 1, 0);
    char *names[] = {name.data()}, *texts[] = {text.data()};
    const int nameSize = nameLength + 1, textSize = textLength + 1;
    // The buffer for the whole formula is declared one too small, and in the call after it the one
    // for the text of the variable. Either is enough to refuse the request, so nothing is cut off
    // silently.
    EXPECT_EQ(VN_ERR_ERROR, QLN_expressionGetStrings(&other, &formula, 1, &nameSize, &textSize, length, names,
                                                     texts, fullText.data()));
    EXPECT_EQ(VN_ERR_ERROR, QLN_expressionGetStrings(&other, &formula, 1, &nameSize, &textLength, length + 1,
                                                     names, texts, fullText.data()));
    ASSERT_EQ(0, QLN_expressionGetStrings(&other, &formula, 1, &nameSize, &textSize, length + 1, names, texts,
                                          fullText.data()))
        << said();

    char before[40], after[40];
    // The name is kept to show that new texts leave the formula under its old name.
    ASSERT_EQ(0, QLN_elementGetName(&other, &formula, 40, before));
    const char *givenName = name.c_str(), *givenText = "10";
    // The formula is given back with the text it told, but with 10 for A. With the axle at 3 this
    // makes 10 * 3 + 1 = 31.
    ASSERT_EQ(0, QLN_expressionSetStrings(&other, &formula, 1, &givenName, &givenText, fullText.c_str()))
        << said();
    ASSERT_EQ(0, QLN_elementGetName(&other, &formula, 40, after));
    EXPECT_STREQ(before, after);
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &axle, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {0, 3, 0, 0}));
    float value = 0;
    ASSERT_EQ(0, QLN_expressionEval(&other, &formula, 0, &value)) << said();
    EXPECT_FLOAT_EQ(31, value);
    int count = 0;
    // The new texts replace the formula and don't put a second one beside it.
    ASSERT_EQ(0, QLN_elementGetNbExpressions(&other, &wheel, nullptr, /*mode=*/0, &count));
    EXPECT_EQ(1, count);
}

TEST_F(Formulas, SeeTheFrameOfTheirTime)
{
    ASSERT_EQ(0, create("etrnx", "Fc")) << said();
    // 20 seconds are 600 frames, so there are 30 in a second. 1.02 seconds make 30.6 and are
    // rounded to 31, and the negative time goes to -31 in the same way and not towards zero.
    for (const auto &[time, frame] : {std::pair(1.02f, 31), std::pair(-1.02f, -31), std::pair(20.0f, 600)}) {
        float value = 0;
        ASSERT_EQ(0, QLN_expressionEval(&other, &formula, time, &value)) << said();
        EXPECT_EQ(frame, value);
    }
}

TEST_F(Formulas, AreMadeInNoCircle)
{
    QLN_Elem first, second, closing;
    ASSERT_EQ(0, QLN_expressionCreate(&other, &axle, "etrny", /*nbvars=*/0, nullptr, nullptr, "wheel.etrny",
                                      &first));
    // The wheel reads another track of its own here. That closes no circle and is allowed.
    ASSERT_EQ(0, QLN_expressionCreate(&other, &wheel, "etrnz", /*nbvars=*/0, nullptr, nullptr, "wheel.etrnx",
                                      &second));
    // The axle already reads the wheel, so a wheel that reads the axle would have each wait for
    // the other.
    EXPECT_EQ(VN_ERR_ERROR, QLN_expressionCreate(&other, &wheel, "etrny", /*nbvars=*/0, nullptr, nullptr,
                                                 "axle.etrny", &closing));
}

// Both new formulas and new texts of existing ones are refused. The scene must go on as before.
TEST_F(Formulas, ThatCloseACircleAreNotTaken)
{
    QLN_Elem reading, steady;
    ASSERT_EQ(0, QLN_expressionCreate(&other, &axle, "etrny", /*nbvars=*/0, nullptr, nullptr,
                                      "2 * wheel.etrnx", &reading));
    // Frame 5 is evaluated every time. A formula that adds to its own track must therefore start
    // from the user's value and not from its last result, else the sums below would grow.
    const auto evaluate = [this] {
        qln_inScene(&other, [] {
            VN_sceneFrameUpdate(5);
            return 0;
        });
    };
    ASSERT_EQ(0, QLN_expressionCreate(&other, &wheel, "etrnz", /*nbvars=*/0, nullptr, nullptr,
                                      "wheel.etrnz + 3", &steady))
        << said();
    evaluate();
    // The tracks differ from those of the first formula, but the axle already depends on the
    // wheel. This is enough for a refusal.
    EXPECT_EQ(VN_ERR_ERROR, create("etrny", "axle.etrnx"));
    // The handle isn't set earlier in this test, so the -1 comes from the failed call.
    EXPECT_EQ(-1, formula.elemid);
    EXPECT_EQ(VN_ERR_ERROR,
              QLN_expressionSetStrings(&other, &steady, /*nbvars=*/0, nullptr, nullptr, "axle.etrnx"));
    // The wheel's own z is 2, and the old text with its + 3 must still be in force after the
    // refused one.
    EXPECT_FLOAT_EQ(2 + 3, record(wheel)->trans.z);

    // This puts the user's z at 0 and x at 5. The next evaluation gives 2 * 5 = 10 for the axle
    // and 0 + 3 for the wheel, which shows that both formulas have survived.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &wheel, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {5, 0, 0, 0}));
    evaluate();
    EXPECT_FLOAT_EQ(10, record(axle)->trans.y);
    EXPECT_FLOAT_EQ(3, record(wheel)->trans.z);
    EXPECT_EQ(0,
              QLN_expressionSetStrings(&other, &steady, /*nbvars=*/0, nullptr, nullptr, "wheel.etrnz + 4"));
    evaluate();
    // 0 + 4 and not 3 + 4: the new text starts from the user's value, not from what the old one
    // had made.
    EXPECT_FLOAT_EQ(4, record(wheel)->trans.z);
    ASSERT_EQ(0, QLN_elementDestroy(&other, &steady));
    evaluate();
    // With the formula gone, the value that the user has set shows again.
    EXPECT_FLOAT_EQ(0, record(wheel)->trans.z);
}

// Also formulas for positions, whose relations are in another group than those for settings
TEST_F(Formulas, AreSwitchedOffAndOn)
{
    ASSERT_EQ(0, create("etrnx", "axle.etrny")) << said();
    float x = 0, y, z;
    // Switched on, the wheel follows the axle to 3. Switched off, it stays at 3 while the axle
    // goes to 5. Switched on again, it takes the new 6.
    const struct {
        int isOn;
        float position, expected;
    } steps[] = {{1, 3, 3}, {0, 5, 3}, {1, 6, 6}};
    for (const auto &[isOn, position, expected] : steps) {
        int result = -1;
        // What is switched is the relation between the formula and the element that it drives, not
        // the formula itself.
        ASSERT_EQ(0, QLN_relationSetActive(&other, 1, &formula, 1, &wheel, VN_REL_EXPRESSION_LINK, &isOn))
            << said();
        ASSERT_EQ(0, QLN_relationGetActive(&other, 1, &formula, 1, &wheel, VN_REL_EXPRESSION_LINK, &result));
        EXPECT_EQ(isOn, result);
        ASSERT_EQ(0, QLN_modelSetTranslation(&other, &axle, /*withGeometry=*/1, /*branch=*/1,
                                             QLN_COORDSYS_LOCAL, {0, position, 0, 0}));
        qln_inScene(&other, [=] {
            // The position doubles as frame number, so the three steps are evaluated at different
            // frames: 3, 5 and 6.
            VN_sceneFrameUpdate(int(position));
            return 0;
        });
        ASSERT_EQ(0, QLN_modelGetTranslation(&other, &wheel, QLN_COORDSYS_LOCAL, &x, &y, &z));
        EXPECT_FLOAT_EQ(expected, x) << isOn;
    }
}

// --- Shaders

class Shaders : public Databases
{
  protected:
    void SetUp() override
    {
        Databases::SetUp();
        library = makeDatabase("library");
        VN_DbInfo *info;
        ASSERT_EQ(0, QLN_databaseQLN2VANT(library, &info));
        // The type is written straight into the record of the database, which makes it a library
        // that shaders can be taken from.
        info->type = VN_DB_SHADER_LIBRARY;
        // Each kind of shader has its own folder and ending. All three descriptions have the
        // parameters depth and width, in this order.
        for (const char *file :
             {"MATERIAL_SHADERS/gloss.mat", "ENVIRON_SHADERS/sky.env", "LIGHT_SHADERS/lamp.lit"})
            write(std::string("library/") + file, sampleDescription({"depth", "width"}));
        ASSERT_EQ(0, QLN_materialCreate(&other, &looks));
        materials = other.chapIds.id[VN_CHAP_MATERIAL_SHADERS];
    }

    QLN_Elem looks, shader;
    int library, materials;
};

TEST_F(Shaders, AreGivenToOneOwner)
{
    ASSERT_EQ(0, QLN_elementMRShaderCreate(&other, &looks, &library, materials, "gloss.mat", &shader))
        << said();
    char name[40];
    ASSERT_EQ(0, QLN_mrshaderGetName(&other, &shader, 40, name)) << said();
    // The ending of the file is dropped and a number added to the name.
    EXPECT_STREQ("gloss1", name);
    // Without its ending the name still means the same file, so the material has this shader
    // already. The refusal also resets the handle, which is why the shader is fetched from its
    // owner again below.
    EXPECT_EQ(VN_ERR_SHADER_EXISTS,
              QLN_elementMRShaderCreate(&other, &looks, &library, materials, "gloss", &shader));
    EXPECT_EQ(-1, shader.elemid);
    int count = -1;
    ASSERT_EQ(0, QLN_elementMRShaderGetNb(&other, &looks, materials, &count));
    EXPECT_EQ(1, count);
    QLN_Elem result[2];
    // More are asked for than there are. The call reports this, but still fills in the one it has
    // and marks the rest with -1.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_elementMRShaderGet(&other, &looks, materials, 2, result));
    EXPECT_GE(result[0].elemid, 0);
    EXPECT_EQ(-1, result[1].elemid);
    ASSERT_EQ(0, QLN_elementDestroy(&other, result)) << said();
    // Deleting a shader also takes it out of the list of its owner.
    ASSERT_EQ(0, QLN_elementMRShaderGetNb(&other, &looks, materials, &count));
    EXPECT_EQ(0, count);
    EXPECT_EQ(VN_ERR_READ_ELEMENT,
              QLN_elementMRShaderCreate(&other, &looks, &library, materials, "matt", &shader));

    const int surroundings = other.chapIds.id[VN_CHAP_ENVIRON_SHADERS];
    QLN_Elem texture;
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture));
    // A shader for surroundings needs a texture that is mapped as a reflection. The new texture
    // isn't, so the same request fails here and succeeds after the mapping has been changed.
    EXPECT_EQ(VN_ERR_SHADER_METHOD,
              QLN_elementMRShaderCreate(&other, &texture, &library, surroundings, "sky", &shader));
    ASSERT_EQ(0, QLN_texture2DSetMapping(&other, &texture, VN_T2D_REFLECTION));
    EXPECT_EQ(0, QLN_elementMRShaderCreate(&other, &texture, &library, surroundings, "sky", &shader))
        << said();
}

TEST_F(Shaders, OfEachKindHaveTheirOwner)
{
    QLN_Elem lamp, texture, solid;
    ASSERT_EQ(0, QLN_lightCreate(&other, VN_LIGHT_POINT, &lamp));
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture));
    ASSERT_EQ(0, QLN_texture3DCreate(&other, &solid));
    // Says which owner takes which kind. The material takes three of them, each through a chapter
    // of its own, so the lists for one owner must not be mixed up.
    const struct {
        VN_ChapKind kind;
        const char *file;
        const QLN_Elem *owner;
    } cases[] = {{VN_CHAP_MATERIAL_SHADERS, "MATERIAL_SHADERS/a.mat", &looks},
                 {VN_CHAP_SHADOW_SHADERS, "SHADOW_SHADERS/b.sha", &looks},
                 {VN_CHAP_VOLUME_SHADERS, "VOLUME_SHADERS/c.vol", &looks},
                 {VN_CHAP_TEXTURE2D_SHADERS, "TEXTURE2D_SHADERS/d.tex", &texture},
                 {VN_CHAP_TEXTURE3D_SHADERS, "TEXTURE3D_SHADERS/e.tx3", &solid},
                 {VN_CHAP_LIGHT_SHADERS, "LIGHT_SHADERS/f.lit", &lamp}};
    for (const auto &[kind, file, owner] : cases) {
        SCOPED_TRACE(file);
        const int chapter = other.chapIds.id[kind];
        write(std::string("library/") + file, sampleDescription({"depth"}));
        // The folder is cut off, because the chapter already tells where to look in the library.
        ASSERT_EQ(0,
                  QLN_elementMRShaderCreate(&other, owner, &library, chapter, strchr(file, '/') + 1, &shader))
            << said();
        QLN_Elem found;
        int length = 0;
        ASSERT_EQ(0, QLN_elementMRShaderGet(&other, owner, chapter, 1, &found)) << said();
        EXPECT_EQ(shader.elemid, found.elemid);
        EXPECT_EQ(chapter, found.chapid);
        EXPECT_EQ(0, QLN_mrshaderGetNameLength(&other, &found, &length));
        // "a" and the added number make two characters.
        EXPECT_EQ(2, length) << "a number is added";
        for (const QLN_Elem *stranger : {&looks, &texture, &solid, &lamp})
            if (stranger != owner) {
                EXPECT_NE(0, QLN_elementMRShaderCreate(&other, stranger, &library, chapter, "a", &shader));
            }
    }
}

// Scenes share a process, but must not share shaders.
TEST_F(Shaders, StayWhenAnotherSceneIsCleared)
{
    ASSERT_EQ(0, QLN_elementMRShaderCreate(&other, &looks, &library, materials, "gloss", &shader)) << said();
    QLN_Scene cleared;
    ASSERT_EQ(0, QLN_sceneCreate(&cleared));
    // The second scene gets a model so that clearing it has something to remove.
    add(cleared, VN_modelAllocate("box"));
    ASSERT_EQ(0, QLN_sceneClear(&cleared)) << said();
    EXPECT_EQ(0, QLN_sceneDestroy(&cleared));

    char name[40];
    ASSERT_EQ(0, QLN_mrshaderGetName(&other, &shader, 40, name)) << said();
    const int shots = makeDatabase("shots");
    // Saving has to go through the shader as well, so it shows more than the name does: what
    // belongs to it must still be there too.
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
}

TEST_F(Shaders, OfTheSceneAreAListForLensesAndOneForTheAtmosphere)
{
    write("library/CAMERA_SHADERS/fisheye.len", sampleDescription({"depth", "width"}));
    write("library/VOLUME_SHADERS/haze.vol", sampleDescription({"depth", "width"}));
    const int lenses = other.chapIds.id[VN_CHAP_CAMERA_SHADERS];
    const int volumes = other.chapIds.id[VN_CHAP_VOLUME_SHADERS];

    QLN_Elem first, second, result[3];
    ASSERT_EQ(0, QLN_sceneMRShaderCreate(&other, &library, lenses, "fisheye", &first)) << said();
    // The same lens may be in the list twice, each time as an element of its own. The atmosphere
    // takes one shader, so the second "haze" is refused.
    ASSERT_EQ(0, QLN_sceneMRShaderCreate(&other, &library, lenses, "fisheye", &second)) << said();
    ASSERT_EQ(0, QLN_sceneMRShaderCreate(&other, &library, volumes, "haze", &shader)) << said();
    EXPECT_EQ(VN_ERR_SHADER_EXISTS, QLN_sceneMRShaderCreate(&other, &library, volumes, "haze", &shader));
    // Shaders for materials belong to an element, so the scene doesn't accept their chapter.
    EXPECT_EQ(VN_ERR_CHAPTER, QLN_sceneMRShaderCreate(&other, &library, materials, "gloss", &shader));

    int count = -1;
    // The current scene must not show the lenses that were given to the other one.
    ASSERT_EQ(0, QLN_sceneMRShaderGetNb(&own, lenses, &count));
    EXPECT_EQ(0, count);
    ASSERT_EQ(0, QLN_sceneMRShaderGetNb(&other, lenses, &count));
    EXPECT_EQ(2, count);
    EXPECT_EQ(QLN_ERR_COUNT, QLN_sceneMRShaderGet(&other, lenses, 3, result));
    // The list keeps the order in which the lenses were added, and the place past its end is
    // marked with -1.
    EXPECT_EQ(second.elemid, result[1].elemid);
    EXPECT_EQ(-1, result[2].elemid);

    ASSERT_EQ(0, QLN_elementDestroy(&other, &first)) << said();
    // Once the first lens is deleted, the second one moves up to the front of the list.
    ASSERT_EQ(0, QLN_sceneMRShaderGet(&other, lenses, 1, result)) << said();
    EXPECT_EQ(second.elemid, result[0].elemid);
    ASSERT_EQ(0, QLN_sceneMRShaderGet(&other, volumes, 1, result)) << said();
    ASSERT_EQ(0, QLN_elementDestroy(&other, result)) << said();
    ASSERT_EQ(0, QLN_sceneMRShaderGetNb(&other, volumes, &count));
    EXPECT_EQ(0, count);
}

TEST_F(Shaders, HaveParametersWithCurves)
{
    ASSERT_EQ(0, QLN_elementMRShaderCreate(&other, &looks, &library, materials, "gloss", &shader)) << said();
    custom_value_struct *first = nullptr;
    ASSERT_EQ(0, QLN_mrshaderGetCustomValueList(&other, &shader, &first)) << said();
    // The description has two parameters, so the list of values needs at least two entries.
    ASSERT_TRUE(first && first->next);
    QLN_Elem curve, result;
    // A parameter without a curve is no error. The call returns 0 and an elemid of -1 tells that
    // there is none.
    ASSERT_EQ(0, QLN_mrshaderFcurveGet(&other, &shader, "width", &result)) << said();
    EXPECT_EQ(-1, result.elemid);
    ASSERT_EQ(0, QLN_mrshaderFcurveCreate(&other, &shader, "width", &curve)) << said();
    // "width" is the second parameter, so its index is 1 and its curves start at group 1 * 4 = 4.
    EXPECT_EQ(4, curve.groupid) << "four curves for each parameter";
    EXPECT_EQ(VN_ERR_FCURVE_EXISTS, QLN_mrshaderFcurveCreate(&other, &shader, "width", &result));
    // The description knows no "height". This error differs from the one for a curve that exists
    // already, so callers can tell the two cases apart.
    EXPECT_EQ(VN_ERR_SYMBOL_NOT_FOUND, QLN_mrshaderFcurveCreate(&other, &shader, "height", &result));

    QLN_SubElem key = {};
    const float value = 3;
    ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, &curve, 1, &key)) << said();
    ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &curve, 1, &key, &value));
    float evaluated = 0;
    // The curve has a single key with the value 3, so it has to give 3 at any time asked for.
    ASSERT_EQ(0, QLN_fcurveEval(&other, &curve, 2, &evaluated));
    EXPECT_EQ(3, evaluated);
    short active = -1;
    ASSERT_EQ(0, QLN_mrshaderSetActive(&other, &shader, 0));
    ASSERT_EQ(0, QLN_mrshaderGetActive(&other, &shader, &active));
    EXPECT_EQ(0, active);
}

TEST_F(Shaders, HaveListsOfLightsAndModels)
{
    // The two SELECT symbols declare the lists: "lig.2" is a list of lights with the number 2,
    // "mdl.5" a list of models with the number 5. The calls below use these numbers as arrayid.
    write("library/MATERIAL_SHADERS/beam.mat",
          "_DIALOG_TEMPLATE\n1, \"Beam\", 4, 0, 0, 0, 0, 300, 200\n"
          "1, 5, \"\", 0, 0, 80, 20, 0, 0, MAX, 0\n2, 2, \"Lamps\", 90, 0, 170, 20, 0\n"
          "3, 5, \"\", 0, 30, 80, 50, 0, 0, MAX, 0\n4, 2, \"Walls\", 90, 30, 170, 50, 0\n"
          "_SYMBOLS\nlamps 1\nSELECT.lig.2 2\nwalls 3\nSELECT.mdl.5 4\n_END\n_BROWSER\n2 1\n4 3\n_END\n"
          "_SHADER_DECLARE\ndeclare beam\narray\nlight lamps\n_END\n");
    ASSERT_EQ(0, QLN_elementMRShaderCreate(&other, &looks, &library, materials, "beam", &shader)) << said();
    const int lights = other.chapIds.id[VN_CHAP_LIGHTS], models = other.chapIds.id[VN_CHAP_MODELS];
    QLN_Elem lamps[3], found[3];
    for (QLN_Elem &lamp : lamps)
        ASSERT_EQ(0, QLN_lightCreate(&other, VN_LIGHT_POINT, &lamp));
    ASSERT_EQ(0, QLN_mrshaderAddArrayElements(&other, &shader, /*arrayid=*/2, 3, lamps)) << said();
    // The lamp in the middle is taken out, so that a gap would be noticed.
    ASSERT_EQ(0, QLN_mrshaderRemoveArrayElements(&other, &shader, /*arrayid=*/2, 1, &lamps[1])) << said();

    int count = -1;
    EXPECT_EQ(0, QLN_mrshaderGetArrayNbElements(&other, &shader, lights, /*arrayid=*/2, &count)) << said();
    EXPECT_EQ(2, count);
    // The list closes up to the first and third lamp. As three were asked for, the count is
    // reported as wrong and the last place gets -1.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_mrshaderGetArrayElements(&other, &shader, lights, /*arrayid=*/2, 3, found));
    EXPECT_EQ(std::tuple(lamps[0].elemid, lamps[2].elemid, -1),
              std::tuple(found[0].elemid, found[1].elemid, found[2].elemid));
    // Nothing was added to this list. It is known from the description, so the answer is 0
    // elements and no error.
    EXPECT_EQ(0, QLN_mrshaderGetArrayNbElements(&other, &shader, models, /*arrayid=*/5, &count)) << said();
    EXPECT_EQ(0, count);
    // Both numbers exist, but with the kinds swapped: list 5 holds models and list 2 lights.
    // Number and chapter have to fit together.
    for (const auto &[chapter, list] : {std::pair(lights, 5), std::pair(models, 2)})
        EXPECT_EQ(VN_ERR_BAD_ARGUMENT,
                  QLN_mrshaderGetArrayNbElements(&other, &shader, chapter, list, &count));
}

} // namespace
