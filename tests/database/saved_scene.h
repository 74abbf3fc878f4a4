/*
 * Builds scenes in an element dictionary, saves them to databases in a folder of their own and
 * reads them back, so that tests can compare the two. A test fills the scene with show and
 * animate, names it with nameScene and calls save; clearScene then empties it before load brings
 * it back. These steps share the list of root models: clearScene disposes of what it holds, and
 * load fills it again from the dictionary. TearDown clears the scene as well, so a test may end
 * with a loaded one.
 */
#pragma once

#include <filesystem>
#include <fstream>
#include <set>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/hieranim.h"
#include "core/database/scenefile.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/named_selection.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "tests/database/current_scene.h"
#include "tests/folder.h"

// A scene, and databases in which it can be saved, in a host without a screen.
class SavedScene : public CurrentScene
{
  protected:
    void SetUp() override
    {
        CurrentScene::SetUp();
        VN_elemdictSetSaveOptions(/*noMatTxt=*/0, /*keepOldVersions=*/0);
        VN_standaloneRenderer = 1;
        VN_tellsProgress = 0;
        // Removed before the directory is prepared, so that tests don't depend on the environment
        // they are started in.
        unsetenv("VN_DBDIR");
        VN_dbDatabaseDirPrepare(&VN_dbdir);
        db = makeDatabase("db");
    }

    // The scene goes first, while the dictionary and the databases still exist; the base class
    // comes last.
    void TearDown() override
    {
        clearScene();
        // clearScene leaves the camera of the process alone, so it is freed here if a test has
        // made one.
        if (VN_procData->camera) {
            cameraFree(VN_procData->camera);
            disposeCamera(&VN_procData->camera);
        }
        // Deletes the first entry until none is left, so the loop ends because each deletion
        // lowers the count. The files stay on disk.
        while (VN_dbdir.count > 0)
            VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[0], /*deleteFiles=*/0, /*onlyIfEmpty=*/0,
                                /*writeList=*/0, nullptr);
        ::free(VN_dbdir.dbs);
        // The array has just been freed, so the directory is prepared anew instead of keeping the
        // old pointer.
        VN_dbDatabaseDirPrepare(&VN_dbdir);
        // Gives the owner full rights again in case a test has taken them away, since files can't
        // be removed from a folder without write permission.
        std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
        VN_standaloneRenderer = 0;
        CurrentScene::TearDown();
    }

    // The name serves for the database and for its subfolder. A failure is reported but doesn't
    // stop the test, and the result may then be null.
    VN_DbInfo *makeDatabase(const char *name)
    {
        VN_DbInfo *made = nullptr;
        EXPECT_EQ(VN_DBM_DATABASE_CREATED, VN_dbCreateDatabase(dict, &VN_dbdir, &made, &VN_cid, name,
                                                               (folder / name).c_str(), folder.c_str(), 0));
        return made;
    }

    // Only a model without a father gets a node in the list; a child is reached through its
    // father.
    __VN_Model *show(const char *name, __VN_Model *father = nullptr)
    {
        __VN_Model *model = newModel(name, father);
        if (!father)
            VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return model;
    }

    bool save(VN_DbInfo *where, bool backup = false, bool selectedOnly = false)
    {
        // Brings the flags of changed elements up to date before the save.
        vn_edGetDirtyFlags(dict);
        return VN_dbSaveScene(where, dict, backup, selectedOnly, /*oldName=*/nullptr, /*noNameCheck=*/0);
    }

    // The curve rises in a straight line from 0 at second 0 to end at second 1. The model needs an
    // element in the dictionary already, because the curve is attached by its index. Callers may
    // still edit the returned curve; freeAnimation frees it.
    fcurve *animate(__VN_Model *model, int type, float end)
    {
        fcurve *curve = VN_fcurveAllocate(type, nullptr);
        VN_fcurveAddKey(curve, VN_fkeyCreate(0, 0, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_fcurveAddKey(curve, VN_fkeyCreate(1, end, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(curve, vn_elementOf(model), chapter(VN_CHAP_MODELS), vn_elementOf(model)->index);
        return curve;
    }

    void nameScene(const char *name)
    {
        __VN_Elem *scene = VN_elemdictCreateDefaultDsc(dict);
        VN_elemdictChangeName(dict, chapter(VN_CHAP_SCENES), scene, /*prefix=*/nullptr, name);
    }

    // Frees the scene and starts with an empty one.
    void clearScene()
    {
        // Curves are found through the animation chapter, so they must go before the dictionary is
        // emptied below.
        freeAnimation();
        // Runs backwards, so that removing an expression can't shift those still to come.
        for (int i = dict->chapters[chapter(VN_CHAP_EXPRESSIONS)].nbElems; i-- > 0;)
            if (const __VN_Elem *element = elem(VN_CHAP_EXPRESSIONS, i); element && element->hierLevel > 0)
                VN_edDisposeExpression(i);
        // Collected before anything is freed. Sets hold an object once even if several elements
        // refer to it, which prevents a second free.
        const std::set<void *> materials = objectsOf(VN_CHAP_MATERIALS), lights = objectsOf(VN_CHAP_LIGHTS);
        // Starts with each 2D texture of the chapter and strikes out those that hang on a root
        // model or a material. What remains has no such owner and is freed separately.
        std::set<void *> unused = objectsOf(VN_CHAP_TEXTURES2D);
        auto keep = [&](const __VN_LclMap *texture) {
            for (; texture; texture = texture->next)
                unused.erase(const_cast<__VN_LclMap *>(texture));
        };
        for (const __VN_Model *root : models)
            keep(root->txt);
        for (void *material : materials)
            keep(static_cast<__VN_Material *>(material)->texture2D);
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->type == VN_GRAF_SELECTION)
                vn_nselectionDispose(vn_selectionOf(node));
        for (const __VN_GrafNode *node = list->first; node; node = node->next) // commands make models, too
            if (__VN_Model *model = vn_modelOf(node);
                model && !model->father && std::find(models.begin(), models.end(), model) == models.end())
                models.push_back(model);
        // Emptied after the loops above have read the nodes, and before the models they point to
        // are freed.
        VN_graflistClear(list);
        for (void *object : unused) {
            auto *texture = static_cast<__VN_LclMap *>(object);
            VN_txt2dDispose(nullptr, &texture);
        }

        takeMaterials();
        disposeMaterials(materials);
        // Each root has its own entry in models, so its brothers are left for their own turn.
        for (__VN_Model *model : models)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
        models.clear();
        for (void *lamp : lights)
            VN_lightDispose(static_cast<light *>(lamp));
        for (void *solid : objectsOf(VN_CHAP_TEXTURES3D)) // others were freed with their materials
            VN_txt3dFree(nullptr, static_cast<__VN_Texture3D *>(solid));

        // Leaves a dictionary with its chapters and a default scene description, ready for the
        // next scene or load.
        VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
        VN_elemdictCreateDefaultDsc(dict);
    }

    std::set<void *> objectsOf(VN_ChapKind kind)
    {
        std::set<void *> objects;
        for (int i = 0; i < dict->chapters[chapter(kind)].nbElems; ++i)
            if (void *object = elem(kind, i) ? elem(kind, i)->data.object : nullptr)
                objects.insert(object);
        return objects;
    }

    // Loads a scene. The test frees the models that the load makes.
    bool load(VN_DbInfo *from, const char *scene)
    {
        const bool loaded = VN_dbLoadScene(dict, from, scene);
        // Done even if the load has failed, so that models it made before failing are still freed.
        takeModels();
        return loaded;
    }

    // Replaces the list with the roots in the dictionary. Children are left out, since they belong
    // to the branch of a root.
    void takeModels()
    {
        models.clear();
        for (int i = 0; i < dict->chapters[chapter(VN_CHAP_MODELS)].nbElems; ++i) {
            const __VN_Elem *element = elem(VN_CHAP_MODELS, i);
            __VN_Model *model = vn_modelOf(element);
            if (model && !model->father)
                models.push_back(model);
        }
    }

    // The bytes of a file in a database; empty if there is none.
    std::string read(const char *path) const
    {
        std::ifstream file(folder / path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // The names of the files in a folder, in alphabetical order.
    std::string filesOf(const char *path) const
    {
        std::vector<std::string> names;
        for (const auto &entry : std::filesystem::directory_iterator(folder / path))
            if (entry.path().filename() != "Chapter.rsrc")
                names.push_back(entry.path().filename());
        // A directory iterator gives no particular order, so the names are sorted to make results
        // comparable.
        std::sort(names.begin(), names.end());
        std::string text;
        for (const std::string &name : names)
            text += (text.empty() ? "" : " ") + name;
        return text;
    }

    // Frees the curves, which elements don't own. The object of the settings element is only a mark that a save leaves.
    void freeAnimation()
    {
        std::set<void *> curves; // a curve that drives nothing is only in the list of its file
        const VN_ElemList &animation = dict->chapters[chapter(VN_CHAP_ANIMATION)];
        for (int i = 0; i < animation.nbElems; ++i) {
            __VN_Elem *element = animation.elems[i];
            // Elements at level 0 hold the curve list of a file, the others a single curve. A
            // curve can turn up in both places, so the set collects it once, and the curves are
            // freed after the loop.
            if (element->data && element->hierLevel == 0) {
                VN_HierAnim *anim = vn_animationOf(element);
                for (int e = 0; e < anim->nbElems; ++e)
                    for (int item = 0; item < anim->elems[e].nbItems; ++item)
                        if (anim->elems[e].kind[item] == 0) // static values are freed with the list
                            curves.insert(anim->elems[e].data[item]);
                VN_hieranimDispose(anim);
                ::free(anim);
            } else if (element->data) {
                curves.insert(element->data.object);
            }
            // Cleared so that disposing of the dictionary doesn't meet freed objects.
            element->data = nullptr;
        }
        for (void *object : curves) {
            auto *curve = static_cast<fcurve *>(object);
            VN_fcurveDispose(&curve);
        }
    }

    const OwnFolder folder;
    VN_DbInfo *db = nullptr;
};
