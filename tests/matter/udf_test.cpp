/*
 * Checks the life of shader instances: how they are numbered, copied, activated and disposed of,
 * how they are saved to files and loaded again, and how lists of them are edited. Each test works
 * in a folder with a small shader library, which the global library root points to. Instances and
 * the shader descriptions they share are global state too, so the fixture clears the instances
 * before and after each test. Most file tests write a file, load it through load() and compare the
 * fields of the new instance.
 */
#include "core/matter/shader.h"
#include "core/matter/udf.h"

#include "core/system/text.h"
#include "tests/database/database_folder.h"
#include "tests/matter/sample_shader.h"

namespace
{

class ShaderInstance : public DatabaseFolder
{
  protected:
    void SetUp() override
    {
        DatabaseFolder::SetUp();
        // Instance numbers are places in a global table, and the tests expect them to start at 1.
        VN_udfDisposeAll();
        for (const char *name : {"brass.mat", "metal/brass.mat", "sun.lit"})
            write(std::string("library/") + name, sampleDescription({"bumps", "depth"}));
        VN_cusShaderDbRoot = stringCopy(path("library").c_str());
    }

    void TearDown() override
    {
        // This must come before the check below, which expects that no description is left once
        // its last instance is gone.
        VN_udfDisposeAll();
        EXPECT_EQ(nullptr, VN_shaderFind("brass.mat", nullptr, 0)) << "descriptions live as long as they are used";
        free(VN_cusShaderDbRoot);
        VN_cusShaderDbRoot = nullptr;
        DatabaseFolder::TearDown();
    }

    int chapterId(VN_ChapKind kind) { return VN_cid.id[kind]; }

    // Returns null if the file is refused. The instance allocated for it is then not given back
    // here but stays until TearDown disposes of all of them.
    __VN_UDF *load(const std::string &file, VN_ChapKind kind = VN_CHAP_MATERIAL_SHADERS)
    {
        __VN_UDF *instance = VN_udfAllocate();
        return VN_udfInitialize(instance, "gloss", path(file).c_str(), chapterId(kind)) ? instance : nullptr;
    }

    // The part of the file between the header and the values.
    std::string block(const std::string &file) const
    {
        const std::string text = read(file);
        const size_t start = text.find("_FILETYPE");
        return text.substr(start, text.find("_END") - start);
    }
};

TEST_F(ShaderInstance, ThePlaceOfOneThatIsGoneIsUsedAgain)
{
    __VN_UDF *first = VN_udfAllocate(), *second = VN_udfAllocate(), *third = VN_udfAllocate();
    EXPECT_EQ(-1, first->elemIndex) << "it must not be taken for the first element of its chapter";
    // Numbers count from 1. Once 2 and then 1 are given back, the next allocation takes 1, the
    // lowest free place and not the first one freed, and the third instance keeps its 3.
    EXPECT_EQ(2u, vn_udfNumber(second));
    EXPECT_EQ(1, VN_udfDispose(second));
    EXPECT_EQ(1, VN_udfDispose(first));
    EXPECT_EQ(0, VN_udfDispose(first)) << "others may still hold its address";
    EXPECT_EQ(1u, vn_udfNumber(VN_udfAllocate()));
    EXPECT_EQ(3u, vn_udfNumber(third));
    EXPECT_EQ(1, VN_udfDispose(nullptr));
}

TEST_F(ShaderInstance, DescriptionsCountTheirActiveUsers)
{
    __VN_UDF *instance = load("library/metal/brass.mat");
    ASSERT_TRUE(instance);
    const VN_CustomShader *shader = instance->shader;
    // The name is relative to the library root and keeps the subfolder, which tells this file from
    // the other brass.mat.
    EXPECT_STREQ("metal/brass.mat", shader->name);
    EXPECT_EQ(VN_SHADERTYPE_MATERIAL, instance->shaderType);

    VN_udfSetActive(instance, /*active=*/1);
    VN_udfSetActive(instance, /*active=*/1);
    // Activating twice counts once. The copy of an active instance is active as well, so it adds a
    // second user to the shared description but has values of its own.
    EXPECT_EQ(1, shader->activeCount);
    __VN_UDF *copy = VN_udfCopy(instance);
    EXPECT_EQ(2, shader->activeCount);
    EXPECT_EQ(shader, copy->shader);
    EXPECT_NE(instance->values, copy->values);

    copy->internal = 1;
    EXPECT_EQ(nullptr, VN_udfCopy(copy));
    VN_udfSetActive(copy, /*active=*/0);
    EXPECT_EQ(0, copy->active);
    EXPECT_EQ(2, shader->activeCount) << "internal ones don't count";
    copy->internal = 0;
    // Switching off the internal copy left the count at 2. Marking it active by hand makes state
    // and count agree again, so that disposing of it takes off exactly one user and leaves 1.
    copy->active = 1;
    VN_udfDispose(copy);
    EXPECT_EQ(1, shader->activeCount);
}

TEST_F(ShaderInstance, OnlyFilesOfItsChapterAreLoaded)
{
    // The suffix decides: a material file is refused for lights, a name without a suffix is
    // refused for materials, and the chapter of models has no shader suffix at all.
    EXPECT_EQ(nullptr, load("library/brass.mat", VN_CHAP_LIGHT_SHADERS));
    EXPECT_NE(nullptr, load("library/sun.lit", VN_CHAP_LIGHT_SHADERS));
    EXPECT_EQ(nullptr, load("library/brass.mat", VN_CHAP_MODELS));
    EXPECT_EQ(nullptr, load("library/brass"));
    EXPECT_STREQ("len", VN_getCustomSuffix(chapterId(VN_CHAP_CAMERA_SHADERS)));
    EXPECT_STREQ("???", VN_getCustomSuffix(chapterId(VN_CHAP_MODELS)));
}

TEST_F(ShaderInstance, SurvivesItsFile)
{
    // Registers the library folder as a database, whose name "metals" the reloaded instance is
    // expected to carry.
    VN_dbDirAddDatabase(&VN_dbdir, stringCopy("metals"), stringCopy(path("library").c_str()))->type =
        VN_DB_SHADER_LIBRARY;
    __VN_UDF *instance = load("library/brass.mat");
    // The description is chosen to look like file syntax. The quotes must come back, the line
    // break becomes a blank, and "ORDER 9" must not be read as an entry, so the order stays 1.
    VN_strSet(&instance->description, "two \"odd\" words\nORDER 9");
    vn_udfParseValues(instance);
    instance->values->next->fvalue = 2.5f;
    const std::string file = path("gloss.shd");
    ASSERT_EQ(1, VN_udfWrite(instance, file.c_str(), chapterId(VN_CHAP_MATERIAL_SHADERS), 3.7f));
    EXPECT_EQ(1, instance->order);
    EXPECT_EQ("SHAT", read("gloss.shd").substr(0, 4));

    // A later change must be in the next save.
    instance->values->fvalue = 4;
    VN_udfWrite(instance, file.c_str(), chapterId(VN_CHAP_MATERIAL_SHADERS), 3.7f);

    __VN_UDF *again = load("gloss.shd");
    ASSERT_TRUE(again);
    EXPECT_STREQ("gloss", again->name);
    EXPECT_STREQ("metals", again->database);
    EXPECT_STREQ("two \"odd\" words ORDER 9", again->description);
    EXPECT_STREQ("brass.mat", again->shader->name);
    EXPECT_EQ(1, again->order);
    EXPECT_EQ(1, vn_udfParseValues(again));
    EXPECT_EQ(4, again->values->fvalue);
    EXPECT_EQ(2.5f, again->values->next->fvalue);
    EXPECT_EQ(0, instance->shader->dialog.values.next->fvalue) << "the dialog keeps its own";
}

TEST_F(ShaderInstance, OnlyWhatIsSetIsWritten)
{
    __VN_UDF *bare = VN_udfAllocate();
    VN_udfWrite(bare, path("bare.shd").c_str(), chapterId(VN_CHAP_MATERIAL_SHADERS), 3.7f);
    EXPECT_EQ("_FILETYPE\nORDER 1\n", block("bare.shd"));
    // A header text that is already there is written instead of a generated block, hence ORDER 7
    // where the plain instance gave ORDER 1.
    VN_strSet(&bare->headerText, "_FILETYPE\nORDER 7\n_END");
    VN_udfWrite(bare, path("bare.shd").c_str(), chapterId(VN_CHAP_MATERIAL_SHADERS), 3.7f);
    EXPECT_EQ("_FILETYPE\nORDER 7\n", block("bare.shd")) << "prepared by an effect";
    bare->internal = 1;
    EXPECT_EQ(0, VN_udfWrite(bare, path("other.shd").c_str(), chapterId(VN_CHAP_MATERIAL_SHADERS), 3.7f));
    EXPECT_FALSE(exists("other.shd"));
}

// A shader that isn't saved must count as changed, so that the next save writes it.
TEST_F(ShaderInstance, StaysChangedUntilItIsWritten)
{
    __VN_UDF *instance = VN_udfAllocate();
    const struct {
        const char *file;
        int chapter, written;
    } cases[] = {{"missing/gloss.shd", chapterId(VN_CHAP_MATERIAL_SHADERS), 0},
                 {"gloss.shd", /*chapter=*/-1, 0},
                 {"gloss.shd", chapterId(VN_CHAP_MATERIAL_SHADERS), 1}};
    for (const auto &[file, chapter, written] : cases) {
        instance->dirty = 1;
        EXPECT_EQ(written, VN_udfWrite(instance, path(file).c_str(), chapter, 3.7f)) << file;
        EXPECT_EQ(!written, instance->dirty) << file;
        EXPECT_EQ(written, exists(file)) << file;
    }
}

TEST_F(ShaderInstance, FilesWrittenByOthers)
{
    const std::string longText(5000, 'x');
    const struct {
        const char *what;
        std::string lines;
        int read, order;
        const char *shader, *description;
    } cases[] = {
        {"all", "ORDER 3\nNAME\t\"a b.mat\"\nDESCRIPTION \"two words\"\nVERSION 9\nOTHER\n_END\n", 1, 3,
         "a b.mat", "two words"},
        {"no quotes", "NAME plain.mat , rest\nDESCRIPTION two words\n_END\n", 1, 0, "plain.mat", "two"},
        {"bad order", "ORDER -3\n_END\n", 1, 1, nullptr, nullptr},
        {"commented order", "ORDER #4\n_END\n", 1, 1, nullptr, nullptr},
        {"quote not closed", "DESCRIPTION \"open\n_END\n", 1, 0, nullptr, "open"},
        {"long line", "DESCRIPTION \"" + longText + "\"\n_END\n", 1, 0, nullptr, longText.c_str()},
        {"outside the library", "NAME \"../../x.mat\"\n_END\n", 1, 0, nullptr, nullptr},
        {"absolute", "NAME \"/tmp/x.mat\"\n_END\n", 1, 0, nullptr, nullptr},
        {"cut", "ORDER 1\n", 0, 0, nullptr, nullptr},
    };
    for (const auto &test : cases) {
        write("x.shd", "SHAT 3.7\n\n_FILETYPE\n" + test.lines);
        __VN_UDF *instance = load("x.shd");
        ASSERT_EQ(test.read, instance != nullptr) << test.what;
        if (!instance)
            continue;
        EXPECT_EQ(test.order, instance->order) << test.what;
        // "a b.mat" and "plain.mat" don't exist in the library, yet the instance gets a shader
        // that carries the name.
        EXPECT_STREQ(test.shader, instance->shader ? instance->shader->name : nullptr) << test.what;
        EXPECT_STREQ(test.description, instance->description) << test.what;
    }
    write("x.shd", "SHAT 3.7\nORDER 1\n_END\n");
    EXPECT_EQ(nullptr, load("x.shd")) << "no block of entries";
}

TEST_F(ShaderInstance, ListsKeepTheirOrder)
{
    __VN_UDF **list = nullptr, *a = VN_udfAllocate(), *b = VN_udfAllocate(), *c = VN_udfAllocate();
    int count = 0;
    for (__VN_UDF *instance : {a, b, c})
        EXPECT_EQ(1, VN_udflistAdd(&list, &count, instance));
    EXPECT_EQ(0, VN_udflistMoveup(list, count, 0));
    // Moves c in front of b, so the list is a, c, b. Orders count from 1, which gives c the order
    // 2.
    EXPECT_EQ(1, VN_udflistMoveup(list, count, 2));
    EXPECT_EQ(1, VN_udflistReorder(list, count));
    EXPECT_EQ(2, c->order);

    // Replacing an entry disposes of the old one, except when it is replaced by itself. Otherwise
    // the list would be left holding an instance that is gone.
    EXPECT_EQ(1, VN_udflistModify(list, count, 1, c)) << "in its own place";
    EXPECT_EQ(1, VN_udflistModify(list, count, 1, VN_udfAllocate()));
    EXPECT_EQ(0, VN_udfDispose(c)) << "the old one is gone";

    // Makes two holes in front of b. Reordering reports 0 for such a list, and compacting closes
    // it up to the single entry b.
    list[0] = list[1] = nullptr;
    EXPECT_EQ(0, VN_udflistReorder(list, count));
    EXPECT_EQ(1, VN_udflistCompact(&list, &count));
    EXPECT_EQ(1, count);
    EXPECT_EQ(b, list[0]);
    // After compacting, index 1 lies past the end and is refused. Deleting the last entry also
    // resets the list pointer to null.
    EXPECT_EQ(0, VN_udflistDelete(&list, &count, 1));
    EXPECT_EQ(1, VN_udflistDelete(&list, &count, 0));
    EXPECT_EQ(nullptr, list);
}

} // namespace
