// Makes, assigns, removes, copies, merges and destroys materials and textures in random order. After each step, the
// lists of their owners must agree with the scene's relations, which are what is saved.

#include <algorithm>
#include <functional>
#include <random>
#include <vector>

#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/model.h"
#include "core/system/text.h"
#include "sceneapi/element.h"
#include "sceneapi/texture.h"
#include "tests/sceneapi/scenes.h"

namespace
{

using Objects = std::vector<void *>;

// Each step changes the scene through core or scene functions. check() then compares the pointers,
// chains and counters in the structs with the targets found in the relations. The helpers read the
// current dictionary and VN_cid, so they must run while the walked scene is current, inside
// qln_inScene().
class AppearanceWalk : public Scenes
{
  protected:
    // A deleted element can stay in its chapter with another deleteState, so the size of the
    // chapter says nothing about how many objects exist. The pointers are good only until the next
    // step, which may destroy them.
    static Objects liveObjects(VN_ChapKind kind)
    {
        Objects result;
        const VN_ElemList &list = vn_currentDict()->chapters[VN_cid.id[kind]];
        for (int i = 0; i < list.nbElems; ++i)
            if (list.elems[i]->deleteState == VN_ELEM_LIVE && list.elems[i]->data)
                result.push_back(list.elems[i]->data);
        return result;
    }

    // The targets keep the order in which the relations give them. Since check() compares whole
    // vectors, a texture at the wrong place in a chain fails just like a missing one.
    static Objects related(VN_ChapKind kind, void *object, VN_RelationType relation, VN_ChapKind other)
    {
        Objects result;
        VN_ElemDict *dict = vn_currentDict();
        const __VN_Elem *elem = VN_elemdictGetElemFromData(dict, VN_cid.id[kind], object, nullptr);
        for (const __VN_Elem *each :
             vn_relationTargets(dict, elem, VN_RELGR_RENDER, relation, VN_cid.id[other]))
            result.push_back(each->data);
        return result;
    }

    // The limit of 1000 ends the walk through a chain that has become circular, so that it fails a
    // comparison instead of looping forever.
    static Objects chain(__VN_LclMap *texture)
    {
        Objects result;
        for (; texture && result.size() < 1000; texture = texture->next)
            result.push_back(texture);
        return result;
    }

    // A texture has a single `next` pointer and so fits into one chain only. The linking steps ask
    // here first, because linking a texture that a model or material already holds would join the
    // chains of two owners.
    static bool isUsed(__VN_LclMap *texture)
    {
        const __VN_Elem *elem = vn_elementOf(texture);
        return !vn_usersOf<void>(elem, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_MODELS).empty() ||
               !vn_usersOf<void>(elem, VN_REL_LOCAL_TEXTURE2D, VN_CHAP_MATERIALS).empty();
    }

    // An owner without textures must have no current one. Otherwise the current one must occur
    // exactly once: a pointer left on an unlinked texture counts 0, and a texture linked twice
    // counts 2.
    static bool isCurrentOf(const Objects &textures, const __VN_LclMap *current)
    {
        return textures.empty() ? !current : std::count(textures.begin(), textures.end(), current) == 1;
    }

    // Makes a single pointer comparable with related(), so that a second relation left behind by a
    // replaced 3D texture also fails.
    static Objects asList(void *object) { return object ? Objects{object} : Objects(); }

    // A failed assertion leaves only this function, so the caller has to look at HasFatalFailure()
    // before it goes on.
    static void check()
    {
        for (void *object : liveObjects(VN_CHAP_MATERIALS)) {
            const auto *material = static_cast<__VN_Material *>(object);
            const Objects textures = chain(material->texture2D);
            ASSERT_EQ(related(VN_CHAP_MATERIALS, object, VN_REL_LOCAL_TEXTURE2D, VN_CHAP_TEXTURES2D),
                      textures);
            ASSERT_EQ(int(textures.size()), material->nbTexture2D);
            ASSERT_TRUE(isCurrentOf(textures, material->lastTexture2D));
            ASSERT_EQ(related(VN_CHAP_MATERIALS, object, VN_REL_LOCAL_TEXTURE3D, VN_CHAP_TEXTURES3D),
                      asList(material->texture3D));
        }
        for (void *object : liveObjects(VN_CHAP_MODELS)) {
            const auto *model = static_cast<__VN_Model *>(object);
            const Objects textures = chain(model->txt);
            ASSERT_EQ(related(VN_CHAP_MODELS, object, VN_REL_MODEL_MATERIAL, VN_CHAP_MATERIALS),
                      Objects(model->mtrl, model->mtrl + model->nbMtrl));
            ASSERT_EQ(related(VN_CHAP_MODELS, object, VN_REL_GLOBAL_TEXTURE2D, VN_CHAP_TEXTURES2D), textures);
            ASSERT_EQ(int(textures.size()), model->nbTxt);
            ASSERT_TRUE(isCurrentOf(textures, model->gTxt));
            ASSERT_EQ(related(VN_CHAP_MODELS, object, VN_REL_GLOBAL_TEXTURE3D, VN_CHAP_TEXTURES3D),
                      asList(model->txt3D));
        }

        const Objects textures = liveObjects(VN_CHAP_TEXTURES2D);
        // The count of an entry must equal the number of live textures that point to it: three
        // textures sharing one entry need 3, and an entry that no live texture uses any more needs
        // 0.
        for (const glb_map *map = VN_getMapsList(); map; map = map->next)
            ASSERT_EQ(map->nbUsers, std::count_if(textures.begin(), textures.end(), [map](void *texture) {
                          return static_cast<__VN_LclMap *>(texture)->mapEntry == map;
                      }));
    }

    // Returns a random element of the chapter, or null.
    template <class Object>
    Object *anyObject(VN_ChapKind kind)
    {
        const Objects objects = liveObjects(kind);
        return objects.empty() ? nullptr : static_cast<Object *>(objects[random() % objects.size()]);
    }

    static void enter(void *object, VN_GrafType type)
    {
        VN_graflistAddData(vn_currentGrafList(), object, type, VN_ADD_UNSELECTED);
    }

    void makeTexture() const
    {
        QLN_Elem made;
        QLN_texture2DCreate(&other, &made);
    }

    // The scene functions name an element by its index in the chapter, so the object is looked up
    // first. The index starts at -1, and nothing is destroyed unless the lookup sets it.
    void destroyAny(VN_ChapKind kind)
    {
        int index = -1;
        VN_elemdictGetElemFromData(vn_currentDict(), VN_cid.id[kind], anyObject<void>(kind), &index);
        QLN_Elem el = {other.dictIndex, VN_cid.id[kind], index, -1, 0};
        if (index >= 0)
            QLN_elementDestroy(&other, &el);
    }

    // Seeded anew for each walk, so that a failing seed can be run without the walks before it.
    std::mt19937 random;
};

TEST_F(AppearanceWalk, KeepsOwnersAndRelationsAlike)
{
    // Each call draws again. Two calls in one step can therefore give the same object, such as a
    // material transferred to itself, or null while the chapter is empty.
    const auto model = [this] { return anyObject<__VN_Model>(VN_CHAP_MODELS); };
    const auto material = [this] { return anyObject<__VN_Material>(VN_CHAP_MATERIALS); };
    const auto texture = [this] { return anyObject<__VN_LclMap>(VN_CHAP_TEXTURES2D); };
    const auto anySolid = [this] { return anyObject<__VN_Texture3D>(VN_CHAP_TEXTURES3D); };

    // The position in this table, counted from 0, is the action number in a failure's trace: 0
    // makes a model and 25 destroys a 3D texture. A step listed twice is drawn twice as often.
    // Adding or moving a step changes what the seeds do.
    const std::vector<std::function<void()>> steps = {
        [] { enter(VN_modelAllocate("model"), VN_GRAF_MODEL); },
        [] { enter(VN_materialAllocate(), VN_GRAF_MATERIAL); },
        [] { enter(VN_materialAllocate(), VN_GRAF_MATERIAL); },
        [this] { makeTexture(); },
        [this] { makeTexture(); },
        [] {
            __VN_Texture3D *made = VN_texture3DAllocate();
            VN_strSet(&made->name, "solid");
            enter(made, VN_GRAF_TEXTURE3D);
        },
        [=] { VN_materialAssociate(model(), material(), /*force=*/1, /*askProjection=*/0, VN_T2D_UV); },
        [=] { VN_materialAssociate(model(), material(), /*force=*/1, /*askProjection=*/0, VN_T2D_UV); },
        [=] { VN_materialDisassociate(model(), material(), /*relax=*/1, /*askReset=*/0); },
        [=] {
            __VN_Material *owner = material();
            __VN_LclMap *map = texture();
            if (!owner || !map || isUsed(map))
                return;
            // Both calls are needed: this one is given the chain, its current texture and its
            // counter, the next one the owner itself. check() fails if chain and relation differ.
            vn_textureLink(&owner->texture2D, &owner->lastTexture2D, &owner->nbTexture2D, map);
            VN_edModelSetLTexture2D(owner, map);
        },
        [=] {
            __VN_Model *owner = model();
            __VN_LclMap *map = texture();
            if (!owner || !map || isUsed(map))
                return;
            vn_textureLink(&owner->txt, &owner->gTxt, &owner->nbTxt, map);
            VN_edModelSetGTexture2D(owner, map);
        },
        [=] { VN_texture2Dldisassociate(material(), texture(), VN_ACCEPT_MISSING); },
        [=] { VN_texture2Dgdisassociate(model(), texture(), VN_ACCEPT_MISSING); },
        [=] { vn_texture3Dlassociate(material(), anySolid()); },
        [=] { vn_texture3Dgassociate(model(), anySolid()); },
        [=] { VN_texture3Dldisassociate(material(), anySolid(), VN_END_RELATION); },
        [=] {
            if (__VN_Material *source = material())
                vn_materialCopyInScene(source);
        },
        [=] { VN_materialTransfer(material(), material(), /*rename=*/1); },
        [=] { VN_materialCopyShareSetup(model(), model()); },
        [=] { VN_txtCopyFromSetup(model(), model(), VN_COPY_ALL_TEXTURES, VN_KEEP_PROJECTION); },
        [] { VN_materialOptimize(vn_currentDict(), /*selectedOnly=*/0); },
        [] { VN_globalMapListBuild(); },
        [this] { destroyAny(VN_CHAP_MODELS); },
        [this] { destroyAny(VN_CHAP_MATERIALS); },
        [this] { destroyAny(VN_CHAP_TEXTURES2D); },
        [this] { destroyAny(VN_CHAP_TEXTURES3D); },
    };
    for (unsigned seed = 1; seed <= 20; ++seed) {
        random.seed(seed);
        qln_inScene(&other, [&] {
            // Stops at the first disagreement, since later steps would only build on a scene that
            // is already inconsistent.
            for (int i = 0; i < 150 && !HasFatalFailure(); ++i) {
                const size_t step = random() % steps.size();
                steps[step]();
                SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(i) + ", action " +
                             std::to_string(step));
                check();
            }
            return 0;
        });
        ASSERT_FALSE(HasFatalFailure());
        // The next seed starts from a new scene, and `other` is a valid scene again after the last
        // one too.
        QLN_sceneDestroy(&other);
        ASSERT_EQ(0, QLN_sceneCreate(&other));
    }
}

} // namespace
