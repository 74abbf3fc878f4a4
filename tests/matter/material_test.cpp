/*
 * Exercises materials one operation at a time, from comparing and copying to attaching, removing
 * and disposing. Material 0 of a model is its global one, and polygons hold numbers into the
 * model's list, so attaching and removing must keep both in step for all shapes. Several tests
 * build a strip of triangles, change its materials and read back the numbers and relations. The
 * memory of a record stays valid after disposal until TearDown, which lets a test look at a
 * material that is gone.
 */
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "tests/matter/material_scene.h"

class MaterialTest : public MaterialScene
{
  protected:
    // Marks a polygon in shape 0 alone; attaching a material still renumbers it in the other
    // shape.
    static void select(__VN_Model *model, int polygon)
    {
        static_cast<VN_Mesh *>(model->data[0])->polygons[polygon].flags |= VN_POLYGON_SELECTED;
    }
};

// Merging relies on this: if a setting weren't compared, a different material would be lost.
TEST_F(MaterialTest, EqualMeansInterchangeable)
{
    const struct {
        const char *what;
        // Colours are compared with a tolerance between 0.00009 and 0.0002, but the exponent
        // exactly: floats near 50 are about 0.000004 apart, so 50.00001 is a different value.
        void (*change)(__VN_Material &);
        int equal;
    } cases[] = {
        {"nothing", [](__VN_Material &) {}, 1},
        {"a colour within the tolerance", [](__VN_Material &m) { m.diffuse.red += 0.00009f; }, 1},
        {"a colour beyond it", [](__VN_Material &m) { m.diffuse.red += 0.0002f; }, 0},
        {"the exponent, however little", [](__VN_Material &m) { m.exponent = 50.00001f; }, 0},
        {"the shading model", [](__VN_Material &m) { m.shadingModel = VN_SHADING_BLINN; }, 0},
        {"the blur of its reflections", [](__VN_Material &m) { m.reflectBlur.amount = 1; }, 0},
        {"counts without textures", [](__VN_Material &m) { m.nbTexture2D = -1; }, 1},
    };
    for (const auto &test : cases) {
        __VN_Material a, b;
        VN_materialInitialize(&a);
        VN_materialInitialize(&b);
        test.change(b);
        EXPECT_EQ(test.equal, vn_materialEqual(&a, &b)) << test.what;
        // A material doesn't count as its own equal, so a search for duplicates can't pair it with
        // itself.
        EXPECT_EQ(0, vn_materialEqual(&a, &a));
    }

    __VN_Material *a = addMaterial("a"), *b = addMaterial("b");
    a->materialShader = VN_udfAllocate();
    EXPECT_EQ(0, vn_materialEqual(a, b));
    b->materialShader = VN_udfAllocate();
    EXPECT_EQ(0, vn_materialEqual(a, b)) << "equal shaders may still do different things";
}

TEST_F(MaterialTest, CopyTakesSettingsAndSharesShaders)
{
    __VN_Material *source = addMaterial("brass");
    source->specular = {0.9f, 0.8f, 0.1f, 0};
    source->transpBlur.amount = 2;
    source->volumeShader = VN_udfAllocate();
    source->glId = 5;

    __VN_Material *copy = VN_materialCopy(source);
    // The copy becomes the head of this list and is alone in it: disposing of it below leaves the
    // list empty.
    EXPECT_EQ(copy, list->materials);
    EXPECT_STREQ("brass", copy->name);
    EXPECT_EQ(0.8f, copy->specular.green);
    EXPECT_EQ(2, copy->transpBlur.amount);
    EXPECT_EQ(source->volumeShader, copy->volumeShader);
    EXPECT_EQ(-1, copy->glId) << "the copy has no element yet";

    // Both materials are disposed of, but their common shader instance must be freed only once.
    materials.push_back(copy);
    VN_materialDispose(/*model=*/nullptr, &copy);
    EXPECT_EQ(nullptr, list->materials);
    EXPECT_EQ(0, VN_udfDispose(source->volumeShader));
}

TEST_F(MaterialTest, RenamedTransferOwnsItsShadersAndName)
{
    __VN_Material *source = addMaterial("brass"), *destination = addMaterial("lead");
    source->shadowShader = VN_udfAllocate();
    VN_udfSetName(source->shadowShader, "soft");

    VN_materialTransfer(source, destination, /*rename=*/1);
    // The name brass is taken by the source, so a number is added, and the scene's list node
    // follows. Unlike a copy, a transfer gives the destination a shader instance of its own.
    EXPECT_STREQ("brass1", destination->name);
    EXPECT_STREQ("brass1", elemOfMaterial(destination)->listNode->name);
    EXPECT_STREQ("soft", VN_udfGetName(destination->shadowShader));
    EXPECT_NE(source->shadowShader, destination->shadowShader);
}

// A solid texture may belong to several materials, and is freed with the last one.
TEST_F(MaterialTest, DisposalKeepsTexturesOfOthers)
{
    __VN_Material *first = addMaterial("first"), *second = addMaterial("second");
    __VN_Texture3D *marble = VN_texture3DAllocate();
    add(VN_CHAP_TEXTURES3D, "marble", marble);
    EXPECT_EQ(1, vn_texture3Dlassociate(first, marble));
    EXPECT_EQ(1, vn_texture3Dlassociate(second, marble));
    __VN_LclMap *picture = VN_textureAllocate();
    add(VN_CHAP_TEXTURES2D, "picture", picture);
    vn_textureLink(&first->texture2D, &first->lastTexture2D, &first->nbTexture2D, picture);
    VN_edModelSetLTexture2D(first, picture);

    // Disposal works through this second pointer, so that first can still be read afterwards.
    __VN_Material *gone = first;
    VN_materialDispose(/*model=*/nullptr, &gone);
    // The picture belonged to first alone and goes with it, while marble still has second.
    EXPECT_EQ("-", names(VN_CHAP_TEXTURES2D));
    EXPECT_EQ(0, first->nbTexture2D);
    EXPECT_EQ("marble", names(VN_CHAP_TEXTURES3D));
    EXPECT_EQ(marble, second->texture3D);

    gone = second;
    VN_materialDispose(/*model=*/nullptr, &gone);
    EXPECT_EQ("-", names(VN_CHAP_TEXTURES3D));
}

TEST_F(MaterialTest, FirstMaterialIsGlobalTheRestFollowPolygons)
{
    __VN_Model *model = addMesh("strip", {0, 0, 0});
    __VN_Material *global = addMaterial("global"), *local = addMaterial("local"),
                  *third = addMaterial("third");

    EXPECT_EQ(1, VN_materialAssociate(model, global, /*force=*/0, /*askProjection=*/0, VN_T2D_UV))
        << "the first one needs no polygon";
    EXPECT_EQ(0, VN_materialAssociate(model, local, /*force=*/0, /*askProjection=*/0, VN_T2D_UV))
        << "no polygon is selected";
    select(model, 1);
    EXPECT_EQ(1, VN_materialAssociate(model, local, /*force=*/0, /*askProjection=*/0, VN_T2D_UV));
    // Forcing attaches third without giving it the selected polygon, which keeps number 1.
    EXPECT_EQ(1, VN_materialAssociate(model, third, /*force=*/1, /*askProjection=*/0, VN_T2D_UV)) << "forced";
    EXPECT_EQ(2, model->curMtrl);
    EXPECT_EQ("300 global, 300 local, 300 third", relations(vn_elementOf(model)));

    // All shapes get the new numbers, so that the polygon keeps its material when another shape is shown.
    EXPECT_EQ((std::vector<int>{0, 1, 0}), indexes(model, 0));
    EXPECT_EQ((std::vector<int>{0, 1, 0}), indexes(model, 1));

    // Attaching a known material adds nothing to the list; the current number goes from 2 back to
    // 1.
    EXPECT_EQ(1, VN_materialAssociate(model, local, /*force=*/1, /*askProjection=*/0, VN_T2D_UV))
        << "known already: made current";
    EXPECT_EQ(3, model->nbMtrl);
    EXPECT_EQ(1, model->curMtrl);
}

TEST_F(MaterialTest, CornersTakeTheProjectionThatIsChosenForThem)
{
    __VN_Model *model = addMesh("strip", {0, 0, 0}); // from 0 0 to 2 1
    __VN_Material *wood = addMaterial("wood");
    __VN_LclMap *grain = VN_textureAllocate();
    grain->method = VN_T2D_UV;
    vn_textureLink(&wood->texture2D, &wood->lastTexture2D, &wood->nbTexture2D, grain);
    VN_materialAssociate(model, wood, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);

    // The projection is stretched over the bounds of the mesh, 2 wide and 1 high, so u = x / 2 and
    // v = y: the vertex at (1, 1) gets (0.5, 1). The results are stored at the corners, and the
    // texture keeps its UV method.
    vn_projectUvTexture(model, wood, VN_T2D_XY);
    const auto *mesh = static_cast<const VN_Mesh *>(model->data[0]);
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < 3; ++k) {
            const VN_Node &corner = mesh->polygons[i].nodes[k];
            const VN_Vector &position = mesh->vertices[corner.vertex].position;
            EXPECT_NEAR(position.x / 2, corner.u, 1e-5) << i << " " << k;
            EXPECT_NEAR(position.y, corner.v, 1e-5) << i << " " << k;
        }
    EXPECT_EQ(VN_T2D_UV, grain->method);
}

TEST_F(MaterialTest, RemovalMovesPolygonIndexes)
{
    __VN_Model *model = addMesh("strip", {0, 1, 2});
    __VN_Material *global = addMaterial("global"), *first = addMaterial("first"),
                  *second = addMaterial("second");
    for (__VN_Material *material : {global, first, second})
        VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);

    // Polygons fall back to number 0 when they lose their material, so the global one has to go
    // last.
    EXPECT_EQ(0, VN_materialDisassociate(model, global, /*relax=*/1, /*askReset=*/0))
        << "local ones are still there";
    // Polygons with the removed number 1 fall back to 0, and higher numbers move down by one: 0,
    // 1, 2 becomes 0, 0, 1. The current number follows from 2 to 1.
    EXPECT_EQ(1, VN_materialDisassociate(model, first, /*relax=*/1, /*askReset=*/0));
    EXPECT_EQ((std::vector<int>{0, 0, 1}), indexes(model, 0));
    EXPECT_EQ((std::vector<int>{0, 0, 1}), indexes(model, 1));
    EXPECT_EQ(1, model->curMtrl);
    EXPECT_EQ("300 global, 300 second", relations(vn_elementOf(model)));

    EXPECT_EQ(1, VN_materialDisassociate(model, second, /*relax=*/1, /*askReset=*/0));
    EXPECT_EQ(1, VN_materialDisassociate(model, global, /*relax=*/1, /*askReset=*/0));
    // Taking off the last material also removes the list itself.
    EXPECT_EQ(nullptr, model->mtrl);
    EXPECT_EQ(0, VN_materialStillUsed(global));
}

TEST_F(MaterialTest, MakingCurrentSelectsItsPolygons)
{
    __VN_Model *model = addMesh("strip", {1, 0, 1});
    __VN_Material *global = addMaterial("global"), *local = addMaterial("local");
    for (__VN_Material *material : {global, local})
        VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);

    // The local material is number 1, so polygons 0 and 2 become selected in both shapes, while
    // polygon 1 isn't.
    EXPECT_EQ(1, VN_materialSetCurrent(model, local));
    for (int shape = 0; shape < 2; ++shape) {
        const auto *mesh = static_cast<const VN_Mesh *>(model->data[shape]);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(i != 1, (mesh->polygons[i].flags & VN_POLYGON_SELECTED) != 0) << shape << " " << i;
    }
    // A material that the model doesn't wear can't become current.
    EXPECT_EQ(0, VN_materialSetCurrent(model, addMaterial("other")));
}

TEST_F(MaterialTest, GlobalMaterialWithLocalsMayNotBeDeleted)
{
    __VN_Model *model = addModel("cube");
    __VN_Material *global = addMaterial("global"), *local = addMaterial("local");
    // The check takes a node of the scene list, for which a local one with type and data is
    // enough.
    __VN_GrafNode node{};
    node.type = VN_GRAF_MATERIAL;
    node.data = global;
    VN_materialAssociate(model, global, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    EXPECT_EQ(1, VN_materialDeleteCheck(&node));

    VN_materialAssociate(model, local, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    // The refusal is reported on stderr, and capturing lasts until GetCapturedStderr is called.
    testing::internal::CaptureStderr();
    EXPECT_EQ(0, VN_materialDeleteCheck(&node));
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find(
                                     "A global material with local ones can't be deleted."));
}

TEST_F(MaterialTest, ChangesReachTheModels)
{
    __VN_Model *model = addModel("cube"), *son = addModel("wheel", model);
    __VN_Material *material = addMaterial("paint");
    VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    material->dirty = 0;
    // The flags are cleared after attaching, so that what is set below comes from
    // VN_materialSetDirty.
    model->changed = model->changedHw = son->changedHw = 0;

    VN_materialSetDirty(material, VN_CHANGED_MATERIALS);
    EXPECT_EQ(1, material->dirty);
    EXPECT_EQ(uint32_t(VN_CHANGED_MATERIALS), model->changed);
    EXPECT_NE(0u, son->changedHw & VN_CHANGED_TEXTURES) << "it has no material of its own";
}
