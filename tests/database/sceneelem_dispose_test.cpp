#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/system/alloc.h"
#include "tests/database/current_scene.h"

namespace
{

// Objects are deleted while other objects use them.
class DisposeElement : public CurrentScene
{
  protected:
    __VN_Model *one = nullptr, *two = nullptr;

    void SetUp() override
    {
        CurrentScene::SetUp();
        one = addModel("one");
        two = addModel("two");
    }

    void addNode(void *object, VN_GrafType type)
    {
        VN_graflistAddData(list, object, type, VN_ADD_UNSELECTED);
    }

    __VN_Material *newMaterial(const char *name)
    {
        __VN_Material *material = VN_materialAllocate();
        snprintf(material->name, sizeof material->name, "%s", name);
        addNode(material, VN_GRAF_MATERIAL);
        return material;
    }

    static void give(__VN_Model *model, std::vector<__VN_Material *> materials)
    {
        model->nbMtrl = static_cast<int32_t>(materials.size());
        model->mtrl = static_cast<__VN_Material **>(VN_calloc(materials.size(), sizeof(__VN_Material *)));
        for (size_t i = 0; i < materials.size(); ++i) {
            model->mtrl[i] = materials[i];
            VN_edModelSetMaterial(model, materials[i]);
        }
    }
};

TEST_F(DisposeElement, AMaterialComesOffAllItsModels)
{
    __VN_Material *red = newMaterial("red"), *blue = newMaterial("blue");
    give(one, {red, blue});
    give(two, {blue});
    // Refused: polygons without a material of their own show this one
    EXPECT_EQ(0, VN_edDisposeMaterial(red, /*freeIt=*/1));
    // Materials got a number when they came into the scene
    EXPECT_EQ("red1 blue1", names(VN_CHAP_MATERIALS));
    EXPECT_EQ(1, VN_edDisposeMaterial(blue, /*freeIt=*/1));
    EXPECT_EQ("red1 -", names(VN_CHAP_MATERIALS));
    EXPECT_EQ(1, one->nbMtrl);
    EXPECT_EQ(0, two->nbMtrl);
    EXPECT_EQ("", relations(vn_elementOf(two)));
    VN_edModelRelaxMaterial(one, red);
}

TEST_F(DisposeElement, ATextureComesOffAllItsModels)
{
    __VN_LclMap *map = VN_textureAllocate();
    EXPECT_EQ(0, VN_edDisposeTexture2D(map)); // refused: the texture has no element
    addNode(map, VN_GRAF_TEXTURE2D);
    const std::vector<__VN_Model *> users = {one, two, addModel("three")};
    for (__VN_Model *model : users) {
        model->txt = model->gTxt = map;
        model->nbTxt = 1;
        VN_edModelSetGTexture2D(model, map);
    }
    EXPECT_EQ(1, VN_edDisposeTexture2D(map));
    EXPECT_EQ("-", names(VN_CHAP_TEXTURES2D));
    for (const __VN_Model *model : users)
        EXPECT_EQ(nullptr, model->txt) << model->name;
    EXPECT_EQ(1, VN_edDisposeTexture2D(nullptr));
}

// The deleted model keeps its pointers, since undo brings the model back with its materials.
TEST_F(DisposeElement, ADeletedModelLetsGoOfWhatOnlyItWore)
{
    __VN_Material *own = newMaterial("own"), *shared = newMaterial("shared");
    __VN_Model *gone = newModel("gone");
    __VN_GrafNode *node = VN_graflistAddData(list, gone, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    give(gone, {own, shared});
    give(one, {shared});
    VN_edGrafNodeSetDeleteFlag(node, /*del=*/1, /*other=*/nullptr, /*freeSlot=*/0);
    EXPECT_EQ("one two (gone1)", names(VN_CHAP_MODELS));
    EXPECT_EQ("- shared1", names(VN_CHAP_MATERIALS));
    EXPECT_EQ("300 shared1", relations(vn_elementOf(one)));
    EXPECT_EQ(own, gone->mtrl[0]);

    // No model of the scene uses the shared material now, only the deleted model. It is freed with that model.
    EXPECT_EQ(1, VN_edDisposeMaterial(shared, 1));
    EXPECT_EQ("- -", names(VN_CHAP_MATERIALS));
    EXPECT_STREQ("shared1", gone->mtrl[1]->name);
    models.pop_back();
    VN_modelDispose(&gone, VN_WITHOUT_BROTHERS);
}

} // namespace
