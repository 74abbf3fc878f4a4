/*
 * Checks the text that the model dumps write, by catching it in memory and matching it against
 * patterns that fix the order of the entries but leave addresses open.
 */
#include "core/model/dump.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <regex>
#include <string>

#include "core/geometry/mesh.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"

// Accepts any callable that takes a FILE pointer, and returns what it wrote as a string.
template <class Dump>
static std::string textOf(Dump dump)
{
    char *text = nullptr;
    size_t size;
    FILE *file = open_memstream(&text, &size);
    dump(file);
    // The buffer and its size are only reliable once the stream is flushed or closed, so this must
    // come before the text is read. The buffer then belongs to the caller, who has to free it.
    fclose(file);
    const std::string result = text;
    free(text);

    return result;
}

TEST(ModelDump, HasABlockForEachModelBelow)
{
    __VN_Model *root = VN_modelAllocate("root"),
               *son = VN_modelGetNode(VN_meshAllocate(), VN_MODELTYPE_MESH, "son");
    VN_modelCreateParentship(root, son);
    VN_modelCreateParentship(son, VN_modelAllocate("below"));
    VN_modelCreateParentship(root, VN_modelAllocate("last"));
    son->trans = {1, 2, 3};
    son->mrot[3][1] = 7;

    const std::string text = textOf([=](FILE *file) { VN_modelDump(file, root); });
    // In this syntax [^]* also runs across line ends, unlike a dot. The names must appear depth
    // first: root, son, below, last. The 7 from mrot[3][1] has to be the second number of its
    // line, which shows that rows are printed as lines.
    const std::regex order(
        "^\nDUMP MODEL\n\naddress     : 0x[^]*name        : \"root\"\n[^]*\"son\"\ntype        : 4\n"
        "nbdef       : 1\n[^]*\nmrot        : \\|1.0[^]*\n              \\|0.000000 7.0[^]*\n"
        "trans       : \\(1.000000 2.000000 3.000000\\)\n[^]*data\\[ 0 \\]    : 0x[^0][^]*"
        "\"below\"[^]*\"last\"[^]*\n\n$");
    EXPECT_TRUE(std::regex_search(text, order)) << text;
    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
}

TEST(ModelDump, CountsTheTexturesOfMaterials)
{
    __VN_Model *model = VN_modelAllocate("wall");
    __VN_Material material = {}, *materials[] = {&material};
    // Being zeroed, the second texture ends the chain, so the material counts two. The model's own
    // textures are counted separately and stay at 0.
    __VN_LclMap textures[2] = {};
    textures[0].next = &textures[1];
    material.texture2D = &textures[0];
    model->mtrl = materials;
    model->nbMtrl = 1;
    const std::string text = textOf([=](FILE *file) { VN_modelDumpTextures(file, model, "before"); });
    EXPECT_TRUE(std::regex_search(
        text, std::regex("^DUMP textures...\nbefore\nmdl = 0x[^]*mdl.mtrl\\[0\\].nbTxt = 2\n"
                         "[^]*txt\\[0\\] = 0x[^]*txt\\[1\\] = 0x[^]*mdl.nbTxt = 0\n\n$")))
        << text;
    // The materials live on the stack and must be detached before the model is freed.
    model->mtrl = nullptr;
    model->nbMtrl = 0;
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
