// Shader descriptions: from their files to the scene text for the external ray tracer

#include "core/matter/shader.h"

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/udf.h"
#include "core/system/text.h"
#include "tests/database/database_folder.h"
#include "tests/matter/sample_shader.h"
#include "tests/mrTrans/written_text.h"

namespace
{

// Keeps a shader library called glazes in a temporary database folder. Tests add descriptions to
// it as files, and what the generators write is collected in written.
class Shader : public DatabaseFolder
{
  protected:
    void SetUp() override
    {
        DatabaseFolder::SetUp();
        VN_dbDirAddDatabase(&VN_dbdir, stringCopy("glazes"), stringCopy(path("glazes").c_str()))->type =
            VN_DB_SHADER_LIBRARY;
    }

    void TearDown() override
    {
        // The shaders go before the database folder whose library they refer to.
        for (VN_CustomShader *shader : shaders)
            EXPECT_EQ(1, VN_shaderDispose(shader));
        DatabaseFolder::TearDown();
    }

    // Writes a description into the library and sets up a shader for it. The description itself is
    // read later, by VN_shaderGetDialog, so a test can still change the file or the shader's name
    // before that. The fixture disposes of the shader.
    VN_CustomShader *add(const std::string &name, const std::string &description,
                         VN_ChapKind kind = VN_CHAP_MATERIAL_SHADERS)
    {
        write("glazes/" + name, description);
        shaders.push_back(VN_shaderAllocate());
        VN_shaderInitialize(shaders.back(), name.c_str(), "glazes", vn_shdChapInfoFromChapId(VN_cid.id[kind]));
        return shaders.back();
    }

    std::vector<VN_CustomShader *> shaders;
    WrittenText written;
};

// A description with every section the tests look at. The symbols tie names to the numbers that
// start the dialog lines: depth is 2, the field that starts with 0.5. The name seed has data but
// no symbol, and LABEL is switched on and off again.
const char completeText[] = R"(SDAT 1.0
_FILETYPE
# a comment
VERSION 1.0
DEFAULT ON
_END
_DESCRIPTION
Cracks in a glaze.
_END
_DIALOG_TEMPLATE
5, "Cracks", 5, 1, 0, 0, 0, 300, 200
1, 2, "Cancel", 10, 10, 80, 30, 0
2, 5, "0.5", 10, 40, 80, 60, 1, 0, MAX, 0
3, 3, "rough", 10, 70, 80, 90, 1
4, 12, "kind", 10, 100, 80, 120
7
1
2
0
%Fine
0
coarse
5, 13, "tint", 10, 130, 80, 160, 0, 0, 0, 1, 0, 1, 0.5, 0.25, 0
_SYMBOLS
depth 2
rough 3
kind 4
tint 5
_END
_DATA
depth 0.75
seed 12 13
_END
_SHADER_PREVIEWER
SPHERE SIZE 4
_END
_SHADER_DECLARE
declare cracks
scalar depth
boolean rough
integer kind
rgba tint
STRUCT_BEGIN edge
scalar_texture width
STRUCT_END
array
light lamps
model things name.bound
_END
_SHADER_OPTIONS
DEPTH ON
LABEL ON
LABEL OFF
_END
_SHADER_LINKS
CODE cracks.c
_END
)";

TEST_F(Shader, AllSectionsOfItsFileAreRead)
{
    VN_CustomShader *cracks = add("cracks.mat", completeText);
    const VN_CustomDialog *dialog = VN_shaderGetDialog(cracks);
    ASSERT_NE(nullptr, dialog);
    EXPECT_STREQ("Cracks in a glaze.\n", cracks->description);
    EXPECT_STREQ("SPHERE SIZE 4\n", cracks->previewer);
    // LABEL OFF takes back the earlier LABEL ON, so DEPTH is the one flag left.
    EXPECT_EQ(VN_SHADEROUT_DEPTH, cracks->outputFlags);
    char name[8];
    // The result is the length without the terminator: 6 characters, which fit into the 8 bytes
    // with it.
    EXPECT_EQ(6, VN_shaderGetFuncName(cracks, name, sizeof name));
    EXPECT_STREQ("cracks", name);

    // The list starts with a head that holds no parameter, so the first value is its successor.
    // The others follow in the order of the dialog.
    const custom_value_struct *depth = dialog->values.next, *rough = depth->next, *kind = rough->next,
                              *tint = kind->next;
    // The dialog line gives 0.5, and the data section replaces it with 0.75.
    EXPECT_EQ(0.75f, depth->fvalue) << "the data section has the last word";
    EXPECT_EQ(1, rough->state);
    EXPECT_EQ(VN_CUSTOM_INTEGER, kind->type);
    // The line for tint ends with 1, 0.5, 0.25, 0, and the third of these is at index 2.
    EXPECT_EQ(0.25f, tint->color[2]);
    EXPECT_EQ(nullptr, tint->next);
    // Data for a name without a symbol isn't lost, but kept as text beside the dialog's values.
    EXPECT_STREQ("seed", cracks->defaultValues->name);
    EXPECT_STREQ("12 13", cracks->defaultValues->text);

    // The file says DEFAULT ON. With this cleared, the declaration holds just the parameters that
    // the file lists.
    cracks->useDefault = 0;
    vn_shaderGenerateDeclare(cracks);
    EXPECT_EQ("declare \"cracks\" (\n\tscalar\t\"depth\",\n\tboolean\t\"rough\",\n\tinteger\t\"kind\",\n"
              "\tcolor\t\"tint\",\n\t\tstruct\t\"edge\" {\n\t\tscalar texture\t\"width\"\t},\n"
              "\tarray light\t\"lamps\",\n\tstruct \"things\"\n\t{\n\t\tstring \t\"name\",\n"
              "\t\tvector \t\"bound_min\",\n\t\tvector \t\"bound_max\"\n\t}\t\t)\n\n",
              written.take());
}

TEST_F(Shader, WhatIsRefusedCanBeMendedAndReadAgain)
{
    const std::string text = completeText;
    // Cut off inside the links section, whose _END is then missing. The sections before it are
    // complete and have already been read when the fault shows.
    VN_CustomShader *cracks = add("cracks.mat", text.substr(0, text.find("CODE")));
    EXPECT_EQ(nullptr, VN_shaderGetDialog(cracks));
    vn_shaderGenerateDeclare(cracks);
    const std::string declared = written.take();
    write("glazes/cracks.mat", text);
    const VN_CustomDialog *dialog = VN_shaderGetDialog(cracks);
    ASSERT_NE(nullptr, dialog);
    EXPECT_STREQ("Cracks in a glaze.\n", cracks->description);
    // A second reading must replace what the first one left, not add to it: otherwise there would
    // be eight values here and the description would appear twice.
    EXPECT_EQ(nullptr, dialog->values.next->next->next->next->next) << "four values";
    vn_shaderGenerateDeclare(cracks);
    EXPECT_EQ(declared, written.take());
}

TEST_F(Shader, SymbolsFindTheirParameters)
{
    VN_CustomShader *shader = add("map.mat", "_SHADER_DECLARE\ndeclare maps\nstring map\ncolor map2\n"
                                             "DEFAULT_BEGIN\nscalar own\nDEFAULT_END\n_END\n");
    VN_shaderGetDialog(shader);
    // A symbol may be longer than the parameter it finds, as mapping finds map, yet map2.b must
    // reach map2 and not stop at map. Case doesn't matter. The suffixes b and a give components 3
    // and 4, and no suffix gives 0. Parameters between DEFAULT_BEGIN and DEFAULT_END aren't found.
    const struct {
        const char *symbol;
        int type, component;
    } cases[] = {{"map", VN_SHTOKEN_STRING, 0}, {"map2.b", VN_SHTOKEN_COLOR, 3}, {"MAP2.a", VN_SHTOKEN_COLOR, 4},
                 {"mapping", VN_SHTOKEN_STRING, 0}, {"maps", VN_SHTOKEN_STRING, 0}, {"own", 0, 0}};
    for (const auto &[symbol, type, component] : cases) {
        int actual = 0;
        EXPECT_EQ(type, VN_shaderGetSymbolType(shader, symbol, &actual, nullptr)) << symbol;
        EXPECT_EQ(component, actual) << symbol;
    }
}

// The ray tracer compiles and runs the files named here, so only files from shader libraries may be named.
TEST_F(Shader, OnlyPartsOfLibrariesAreBuilt)
{
    write("glazes/lib/noise.so");
    // The two paths that lead out of the library are dropped without refusing the rest of the
    // description. The library noise.DLL is found as lib/noise.so.
    VN_CustomShader *first = add("a.mat", "_SHADER_LINKS\nCODE shared.c\nCODE ../../evil.c\nLINK noise.DLL\n"
                                          "CFLAGS -g\nLDFLAGS -g\nCCOMP cc\n_END\n");
    // Both shaders name shared.c, which must be written once.
    VN_CustomShader *second = add("b.mat", "_SHADER_LINKS\nCODE shared.c\nCODE /evil.c\nCODE own.c\n_END\n");
    VN_CustomShader *idle = add("c.mat", "_SHADER_LINKS\nCODE idle.c\n_END\n");
    VN_shaderSetActive(first, /*active=*/1);
    VN_shaderSetActive(second, /*active=*/1);
    VN_shaderSetActive(idle, /*active=*/1);
    VN_shaderSetActive(idle, /*active=*/0);
    // Switching off more often than on must not bring the shader back, so idle.c stays out of the
    // text.
    VN_shaderSetActive(idle, /*active=*/0);

    const std::string src = "code \"" + path("glazes/src/");
    VN_shaderGenerateCodes(nullptr);
    EXPECT_EQ("\n\n#---- Generation of 'CODE' statements\n" + src + "shared.c\"\n" + src + "own.c\"\n",
              written.take());
    VN_shaderGenerateLinks(nullptr);
    EXPECT_EQ("\n\n#---- Generation of 'LINK' statements\nlink \"" + path("glazes/lib/noise.so") + "\"\n",
              written.take());

    char **words = nullptr;
    int count = 0;
    // Each call appends to the same list and updates its count, so the words come out in the order
    // of the calls.
    VN_shaderGenerateCflags(&words, &count);
    VN_shaderGenerateLDflags(&words, &count);
    VN_shaderGenerateCcomp(&words, &count);
    char *line = VN_strListToString(words, count, " ");
    EXPECT_STREQ("-c_flags -g -ld_flags -g -c_compiler cc", line);
    free(line);
    VN_strListDestroy(words, count);

    VN_CustomShader *outside = add("d.mat", completeText);
    // This name leads back to the very file just written, but through the parent folder, and is
    // refused for that.
    VN_strSet(&outside->name, "../glazes/d.mat");
    EXPECT_EQ(nullptr, VN_shaderGetDialog(outside));
}

TEST_F(Shader, AnimatedValuesSurviveTheirText)
{
    VN_CustomShader *shader = add("wave.mat", sampleDescription({"height", "speed"}));
    VN_CustomDialog *dialog = VN_shaderGetDialog(shader);
    custom_value_struct *height = dialog->values.next, *speed = height->next;
    // Small enough that a general float format would use an exponent; the text must hold it as a
    // plain decimal, 0.000031.
    speed->fvalue = 3.1e-5f;
    height->fcv[0] = VN_fcurveAllocate(0, height);
    VN_fcurveAddKey(height->fcv[0],
                    VN_fkeyCreate(0.5f, 2, /*slope=*/3, VN_SLOPE_SET_BY_USER, VN_INTERP_LINEAR));
    VN_fcurveAddKey(height->fcv[0], VN_fkeyCreate(1, 4, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_FLAT));
    height->fcv[0]->postExtrap = VN_EXTRAP_CYCLE;
    char *text = VN_cusEncodeDataString(dialog, 0, nullptr);
    // The first line gives the number of keys and their times, 0.5 and 1. Each parameter then has
    // one value per key: height has 2 and 4 from its curve, while speed has no curve and repeats
    // its constant.
    EXPECT_NE(nullptr, strstr(text, "_DATA 2 0.5 1\nheight 2 4\nspeed 0.000031 0.000031\n")) << text;

    // A second shader with the same parameters, so that whatever it holds afterwards came from the
    // text.
    VN_CustomShader *again = add("again.mat", sampleDescription({"height", "speed"}));
    custom_value_struct *read = VN_shaderGetDialog(again)->values.next;
    // Null means that the text was read without an error.
    EXPECT_EQ(nullptr, VN_cusParseDataString(&again->dialog, text, 1));
    ASSERT_NE(nullptr, read->fcv[0]);
    EXPECT_EQ(1, VN_fcvEqual(height->fcv[0], read->fcv[0]));
    EXPECT_EQ(VN_EXTRAP_CYCLE, read->fcv[0]->postExtrap);
    EXPECT_EQ(VN_INTERP_FLAT, read->fcv[0]->keys[1].interp);
    EXPECT_EQ(speed->fvalue, read->next->fvalue);
    // The two equal columns for speed must not turn a constant into a curve.
    EXPECT_EQ(nullptr, read->next->fcv[0]);
    char *textAgain = VN_cusEncodeDataString(&again->dialog, 0, nullptr);
    EXPECT_STREQ(text, textAgain) << "all that is written about keys and curves is also read";
    free(textAgain);
    free(text);
}

} // namespace
