/*
 * Checks the text that a shader instance contributes to a scene: the parameter list of its shader
 * call and the texture definitions that the call refers to. Each test declares the shader's
 * parameters, hands over a list of dialog values and compares the written text exactly, down to
 * tabs and commas. The fixture keeps one instance for the whole test, so declarations, the active
 * state and the latest warnings carry over from one call to the next. A test therefore has to
 * declare before it writes, and has to activate the instance before it expects texture
 * definitions.
 */
#include "core/anim/custom_value.h"
#include "core/matter/light.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/system/text.h"
#include "tests/database/current_scene.h"
#include "tests/matter/sample_shader.h"
#include "tests/mrTrans/written_text.h"

namespace
{

class ShaderSceneText : public CurrentScene
{
  protected:
    void SetUp() override
    {
        CurrentScene::SetUp();
        instance = VN_udfAllocate();
        instance->name = stringCopy("gloss");
        // This has to be set before the shader is initialized, because the chapter info passed
        // there is looked up from it.
        instance->chapterId = chapter(VN_CHAP_MATERIAL_SHADERS);
        instance->elemIndex = add(VN_CHAP_MATERIAL_SHADERS, "gloss", instance);
        VN_CustomShader *shader = VN_shaderAllocate();
        VN_shaderInitialize(shader, "gloss.mat", /*library=*/nullptr,
                            vn_shdChapInfoFromChapId(instance->chapterId));
        shader->loaded = 1;
        shader->builds = {{VN_SHTOKEN_CODE, "gloss.c"}};
        vn_udfSetShader(instance, shader);
    }

    void TearDown() override
    {
        VN_udfDisposeAll();
        CurrentScene::TearDown();
    }

    // Declares the shader's parameters. members: the values that it reads from models
    void declare(const std::vector<std::pair<const char *, int>> &parameters, const char *members = "")
    {
        // The old list goes first, so a test can declare again halfway, as FieldsOfModels does.
        // All parameters of one call share the same members string.
        instance->shader->declarations.clear();
        for (const auto &[name, type] : parameters)
            instance->shader->declarations.push_back({type, name, members, 0});
    }

    // The items arrive by value and are chained through their own array, which dies at the return.
    // That is why the instance gets a copy of the list, after its former values are dropped. There
    // must be at least one item, since the first one is the head of the list.
    void setItems(std::vector<custom_value_struct> items)
    {
        for (size_t i = 1; i < items.size(); ++i)
            items[i - 1].next = &items[i];
        vn_udfDropValues(instance);
        instance->values = vn_customValueListCopy(items.data());
    }

    // The item only borrows the characters, so they must live until setItems has copied the list.
    // The cast merely satisfies the field's type.
    static custom_value_struct text(const char *name, const char *value)
    {
        custom_value_struct item = sampleItem(name, VN_CUSTOM_TEXT);
        item.text = const_cast<char *>(value);
        return item;
    }

    static custom_value_struct number(const char *name, float value)
    {
        custom_value_struct item = sampleItem(name, VN_CUSTOM_FLOAT);
        item.fvalue = value;
        return item;
    }

    // Replaces the instance's values and returns just what this call writes: the first take()
    // throws away text left by earlier calls. Warnings from stderr end up in messages and stay
    // there until the next call, so check them right after the output they belong to. Text on
    // stdout is dropped.
    std::string output(const std::vector<custom_value_struct> &items)
    {
        setItems(items);
        written.take();
        testing::internal::CaptureStderr();
        testing::internal::CaptureStdout();
        VN_udfOutputToMI(dict, instance, /*frame=*/1);
        testing::internal::GetCapturedStdout();
        messages = testing::internal::GetCapturedStderr();
        return written.take();
    }

    __VN_UDF *instance = nullptr;
    std::string messages;
    WrittenText written;
};

TEST_F(ShaderSceneText, Parameters)
{
    declare({{"size", VN_SHTOKEN_SCALAR}, {"note", VN_SHTOKEN_STRING},
                           {"axis", VN_SHTOKEN_VECTOR}, {"tint", VN_SHTOKEN_COLOR},
                           {"base", VN_SHTOKEN_RGBA},   {"count", VN_SHTOKEN_INTEGER}});
    custom_value_struct colour = sampleItem("base", VN_CUSTOM_COLOUR);
    colour.color[1] = 0.5f;
    // A declared parameter is preceded by a comma only if another declared one came before it.
    // Undeclared values become "#" lines, and a comma behind them would be lost in the comment. So
    // after "size" and the commented "old", the comma opens the line of the second "size", and no
    // comma is left over when "old" comes last. An alpha of 0 is left out, which gives "tint"
    // three numbers instead of four.
    const struct {
        const char *what;
        std::vector<custom_value_struct> items;
        const char *expected;
    } cases[] = {
        {"nothing but a switch of the dialog", {number("AUTOREFRESH", 1)}, "\n"},
        {"several",
         {number("size", 2), text("note", "as is")},
         "\t\"size\"\t2.000000,\n\t\"note\"\t\"as is\"\n"},
        {"a vector in any order",
         {number("axis.z", 3), number("axis.x", 1), number("axis.y", 2)},
         "\t\"axis\"\t 1.000000 2.000000 3.000000\n"},
        {"a colour without alpha",
         {number("tint.r", 1), number("tint.g", 0), number("tint.b", 0), number("tint.a", 0)},
         "\t\"tint\"\t 1.000000 0.000000 0.000000\n"},
        {"a colour with alpha",
         {number("tint.r", 1), number("tint.a", 0.5f)},
         "\t\"tint\"\t 1.000000 0.000000 0.000000 0.500000\n"},
        {"four numbers in one", {colour}, "\t\"base\"\t0.000000 0.500000 0.000000 0.000000\n"},
        {"an undeclared one between others",
         {number("size", 1), number("old", 1), number("size", 2)},
         "\t\"size\"\t1.000000\n#\t\"old\"\t1.000000\n,\t\"size\"\t2.000000\n"},
        {"an undeclared one at the end",
         {number("size", 1), number("old", 1)},
         "\t\"size\"\t1.000000\n#\t\"old\"\t1.000000\n"},
    };
    for (const auto &test : cases)
        EXPECT_EQ(test.expected, output(test.items)) << test.what;
}

// Scenes come from anywhere, and the scene language can load and run code: a value must never become a statement.
TEST_F(ShaderSceneText, ValuesNeverBecomeStatements)
{
    declare({
        {"note", VN_SHTOKEN_STRING}, {"size", VN_SHTOKEN_SCALAR}, {"map", VN_SHTOKEN_IMAGE_MAP}});
    // Inner double quotes turn into single ones and the line break into a blank, so the string
    // stays one token on one line.
    EXPECT_EQ("\t\"note\"\t\"x') link 'evil.so' \"\n", output({text("note", "x\") link \"evil.so\"\n")}));
    // A text for a scalar has to be a number as a whole. The leading 1 is not enough, and the
    // parameter is left out.
    EXPECT_EQ("\n", output({text("size", "1 ) link \"evil.so\"")}));
    EXPECT_EQ("\t\"size\"\t1.5\n", output({text("size", " 1.5 ")}));
    // The line break is removed here, because anything after it would stand outside the "#"
    // comment.
    EXPECT_EQ("#\t\"old\"\ta link b\n", output({text("old", "a\nlink b")}));

    VN_udfSetActive(instance, /*active=*/1);
    output({text("map", "a\"\nlink \"evil.so")});
    VN_udfGenerateTextureDefs(/*frame=*/1, instance);
    EXPECT_EQ("color texture _user_map_00000001_map \"a' link 'evil.so.pic\"\n\n\n", written.take());
}

TEST_F(ShaderSceneText, PicturesAreNamedAlikeWhereTheyAreUsed)
{
    declare({{"still", VN_SHTOKEN_IMAGE_MAP}, {"film", VN_SHTOKEN_IMAGE_SEQ}});
    // "still" gets its picture from the "still.file" value, while the blank value under its plain
    // name adds nothing. The call holds only generated names, which must match those in the
    // definitions below.
    const std::string used =
        output({text("still.file", "/p/wood"), text("film", "/p/fire"), text("still", " ")});
    EXPECT_EQ("\t\"still\"  _user_map_00000001_still,\n\t\"film\"  _user_map_00000001_film\n", used);

    VN_udfGenerateTextureDefs(12, /*instance=*/nullptr);
    EXPECT_EQ("\n\n", written.take()) << "the instance isn't active";
    VN_udfSetActive(instance, /*active=*/1);
    // Without an instance the active ones are written. The frame, 12, goes into the file name of
    // the sequence "film" but not into that of the single picture "still".
    VN_udfGenerateTextureDefs(12, /*instance=*/nullptr);
    EXPECT_EQ("color texture _user_map_00000001_still \"/p/wood.pic\"\n"
              "color texture _user_map_00000001_film \"/p/fire.12.pic\"\n\n\n",
              written.take());
}

TEST_F(ShaderSceneText, ElementArrays)
{
    declare({{"things", VN_SHTOKEN_MODEL}, {"lamps", VN_SHTOKEN_LIGHT}});
    addModel("cube");
    addModel("ball")->scal = {1, 1, 1};
    add(VN_CHAP_LIGHTS, "sun", this);
    elem(VN_CHAP_LIGHTS, add(VN_CHAP_LIGHTS, "dark", this))->dispState = VN_SHOW_HIDDEN;

    // Names may be separated by commas or by blanks, as in the lamps below. A name that is not a
    // model costs a warning, and the rest of the array is still written.
    EXPECT_EQ("\t\"things\" [{ cube }]\n", output({text("things", "!0 cube, nothing")}));
    EXPECT_NE(messages.npos,
              messages.find("Warning: array <things> of shader <gloss>:\n"
                            "         token <nothing> is not a model. Token not passed in shader call."));

    // Several values of one group of relations are collected.
    output({text("things", "!2 ball")});
    EXPECT_EQ("\t\"things\" [{ ball }, { cube }]\n", output({text("things", "!2 cube")}));

    EXPECT_EQ("\t\"lamps\" [\"sun\"]\n", output({text("lamps", "!0 sun dark")}));
    EXPECT_NE(messages.npos, messages.find("token <dark> is not visible"));
    // With its only lamp hidden the array has no entries, and the whole parameter is dropped
    // rather than written as empty brackets.
    EXPECT_EQ("\n", output({text("lamps", "!0 dark")}));
    EXPECT_NE(messages.npos, messages.find("Warning: array <lamps> of shader <gloss> is empty."));
}

TEST_F(ShaderSceneText, FieldsOfModels)
{
    declare({{"things", VN_SHTOKEN_MODEL}}, "name.pos.tag");
    __VN_Model *model = addModel("cube");
    // Row 3 of the matrix holds the translation, so this moves the cube to y = 2. It shows up as
    // "pos" 0 2 0 here and as the last row, 0 2 0 1, of "transform" below.
    model->gmat[3][1] = 2;
    EXPECT_EQ(
        "\t\"things\" [ {  \"name\" \"cube\",\n\t\t \"pos\" 0.000000 2.000000 0.000000,\n\t\t \"tag\" 1 }]\n",
        output({text("things", "!0 cube")}));

    declare({{"things", VN_SHTOKEN_MODEL}}, "transform");
    const std::string matrix = output({text("things", "!0 cube")});
    EXPECT_NE(matrix.npos,
              matrix.find("\"transform\" 1.000000 0.000000 0.000000 0.000000 \n\t\t\t0.000000 1.000000"));
    EXPECT_NE(matrix.npos, matrix.find("0.000000 2.000000 0.000000 1.000000 }"));
}

} // namespace
