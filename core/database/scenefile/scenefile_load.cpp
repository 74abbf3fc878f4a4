// Loads a scene, or adds single elements to one. The description adds elements and relations, each element reads its
// object from its own file, and then the objects are connected. All elements that are being loaded are marked
// VN_ELEM_LOADING until the load is complete.

#include "core/database/scenefile.h"

#include <errno.h>
#include <exception>
#include <new>
#include <optional>
#include <string.h>
#include <string>
#include <unistd.h>
#include <utility>

#include "core/anim/always_evaluated.h"
#include "core/anim/dopesheet.h"
#include "core/anim/expression.h"
#include "core/anim/updlist.h"
#include "core/channel/channel.h"
#include "core/construction/live_surface.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/kept_frames.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/scene_files.h"
#include "core/database/sceneelem.h"
#include "core/database/sceneelem/repair.h"
#include "core/database/scenefile/description.h"
#include "core/database/scenefile/load_elements.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/scenefile/model_internals.h"
#include "core/database/scenefile/reconnect.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/database/settings.h"
#include "core/database/setupfile.h"
#include "core/database/spreadsheet.h"
#include "core/deform/envelope.h"
#include "core/deform/shape.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/camera/shown_camera.h"
#include "core/matter/texture2d.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/model/present_frame.h"
#include "core/model/scene_valid.h"
#include "core/model/schematic.h"
#include "core/model/transform.h"
#include "core/model/unsaved.h"
#include "core/opensyst/custom_icon.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/collected_errors.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/long_work.h"
#include "core/system/memory_refusals.h"
#include "core/system/process.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/textlist.h"
#include "core/system/user.h"

static int loadsUnderWay = 0;

bool vn_isLoading()
{
    return loadsUnderWay > 0;
}

namespace
{
// Marks a load as under way. If memory runs out, it resets the state of the load; the caller removes what was loaded.
class MarkLoad
{
  public:
    explicit MarkLoad(VN_ElemDict *dict) : dict(dict) { ++loadsUnderWay; }
    ~MarkLoad()
    {
        --loadsUnderWay;
        if (std::uncaught_exceptions() == exceptions)
            return;
        VN_glbSchem.loading = 0;
        VN_addInDictionary = 1;
        VN_elemdictRemoveAllInvalidElems(dict);
        VN_elemdictSetNewFlag(dict, VN_ELEM_LOADING, VN_ELEM_MADE); // not part of the next load
    }
    MarkLoad(const MarkLoad &) = delete;
    MarkLoad &operator=(const MarkLoad &) = delete;

  private:
    VN_ElemDict *const dict;
    const int exceptions = std::uncaught_exceptions();
};
} // namespace

template <class Visit>
static void forEachNew(VN_ElemDict *dict, int chapter, Visit visit)
{
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
        if (elem->isNew == VN_ELEM_LOADING)
            visit(elem);
}

static bool anyNew(VN_ElemDict *dict, VN_ChapKind kind, bool (*isMeant)(const __VN_Elem *) = nullptr)
{
    bool isAny = false;
    forEachNew(dict, VN_cid.id[kind],
               [&](const __VN_Elem *elem) { isAny = isAny || !isMeant || isMeant(elem); });
    return isAny;
}

// Whether a scene is open, apart from what is being loaded
static bool isOpen(VN_ElemDict *dict)
{
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D})
        for (const __VN_Elem *elem : vn_liveElements(vn_chapterOfKind(dict, kind)))
            if (elem->isNew != VN_ELEM_LOADING)
                return true;
    return false;
}

// --- the description

// Checks all descriptions before reading them, since reading changes the scene: names may be mistyped and files
// incomplete. *files gets the descriptions of the scenes, without those that they include
static bool canReadDescriptions(VN_ElemDict *dict, VN_DbInfo *db, vn_KnownFiles *files)
{
    if (VN_pipedFiles || !db)
        return true;

    VN_dbSetChapter(db, "SCENES");
    VN_dbfilepathBuild(db);
    const std::string folder = db->curChapPath;
    const auto isCut = [](const std::string &path) {
        const bool isCut = access(path.c_str(), R_OK) == 0 && !VN_dbDescriptionIsWhole(path.c_str());
        if (isCut)
            tellCutDescription(path.c_str());
        return isCut;
    };

    bool canRead = true;
    forEachNew(dict, chapters::scenes, [&](const __VN_Elem *scene) {
        const std::string path =
            VN_diskPath(folder + scene->listNode->subdir + scene->listNode->fullName + ".dsc");
        files->add(path);
        files->addContent(path);
        if (access(path.c_str(), R_OK) != 0) { // another user's save may have removed it since it was listed
            vn_printMessage(VN_SEVERITY_ERROR, "Scene %s can't be read: %s", scene->listNode->fullName,
                            strerror(errno));
            canRead = false;
        }
        canRead &= !isCut(path);
        for (const std::string &included : includedScenes(path.c_str())) // missing ones are left out
            canRead &= !isCut(VN_diskPath(folder + included + ".dsc"));
    });
    return canRead;
}

// Removes the elements of a failed load, so that they aren't part of the next one.
static void dropNewElements(VN_ElemDict *dict)
{
    forEachNew(dict, chapters::models, [](const __VN_Elem *elem) {
        __VN_Model *model = vn_modelOf(elem);
        if (model && elem->hierLevel == 0)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    });
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        forEachNew(dict, chapter,
                   [=](__VN_Elem *elem) { VN_elemdictSetDeleteElem(dict, chapter, elem, elem->index); });
    vn_savedState(dict).unread.remove(dict, /*onlyNew=*/true);

    VN_ElemList *scenes = &dict->chapters[chapters::scenes];
    if (VN_elemlistCountValidElems(scenes) == 0) {
        VN_elemlistDispose(scenes, /*keepSelectedNodes=*/0);
        VN_elemdictCreateDefaultDsc(dict);
    }
}

// Returns the frame rate of the description, which an open scene doesn't take over, or 0 if it can't be read.
static float readDescription(VN_ElemDict *dict, VN_DbInfo *db, bool latestVersions, bool joinsScene)
{
    std::optional<vn_KeptFrames> kept;
    if (joinsScene)
        kept.emplace();
    if (!VN_elemdictExpandDescriptions(db, dict, &VN_RD))
        return 0;
    if (latestVersions)
        VN_elemdictGetLatestVersions(db, dict, /*chapter=*/-1);
    return VN_frameRate;
}

// --- the objects

// Removes the shader instances of objects that are loaded without their scene, since they belong to the scene.
static void removeShaders(VN_ElemDict *dict)
{
    auto strip = [=](VN_ChapKind kind, auto remove) {
        forEachNew(dict, VN_cid.id[kind], [=](const __VN_Elem *elem) {
            if (elem->data)
                remove(elem);
        });
    };
    using Elem = const __VN_Elem *;
    strip(VN_CHAP_MODELS, [](Elem elem) { VN_edModelRemoveShader(vn_modelOf(elem)); });
    strip(VN_CHAP_MATERIALS, [](Elem elem) { VN_edMaterialRemoveShader(vn_materialOf(elem)); });
    strip(VN_CHAP_TEXTURES2D, [](Elem elem) { VN_edTexture2DRemoveShader(vn_texture2DOf(elem)); });
    strip(VN_CHAP_TEXTURES3D, [](Elem elem) { VN_edTexture3DRemoveShader(vn_texture3DOf(elem)); });
    strip(VN_CHAP_LIGHTS, [](Elem elem) { VN_edLightRemoveShader(vn_lightOf(elem)); });
}

// Adds elements for models that are in a model file, but not in the description. True: some were added
static bool addMissingModels()
{
    bool isAny = false;
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = vn_modelOf(node);
        if (!model || model->elem >= 0)
            continue;
        const TemporaryValue addsElements(VN_addInDictionary, 1);
        VN_edAddModel(model, node, /*rename=*/0);
        isAny = true;
    }
    return isAny;
}

// Adds elements for the scene's own camera if a damaged description lists none.
static void addMissingCamera()
{
    VN_Camera *camera = VN_procData->camera;
    __VN_GrafNode *node = vn_cameraNode(camera, VN_GRAF_CAMERA);
    if (!node || vn_elementOf(camera))
        return;
    const TemporaryValue addsElements(VN_addInDictionary, 1);
    VN_edAddCamera(node, vn_cameraNode(camera, VN_GRAF_CAMERA_INTEREST), /*rename=*/0);
}

// Removes what drives the settings of the loaded scene, and their shaders, since they would act on the open scene.
static void dropWhatActsOnSettings(VN_ElemDict *dict)
{
    const __VN_Elem *sceneElem = VN_elemdictGetElemFromScene(dict, nullptr);
    std::vector<std::pair<int, int>> dropped;
    std::vector<int> links;
    if (sceneElem)
        for (const VN_ARelation &rel : vn_relations(sceneElem->forward)) {
            const __VN_Elem *elem = vn_elemdictLiveElem(dict, rel.chapter, rel.elem);
            const bool isRead = rel.id == VN_REL_EXPRESSION_LINK && rel.chapter != chapters::expressions;
            if (!elem || elem->isNew != VN_ELEM_LOADING || isRead)
                continue;
            dropped.emplace_back(rel.chapter, rel.elem);
            if (rel.id == VN_REL_EXPRESSION_LINK)
                links.push_back(rel.serial);
        }
    for (const int link : links)
        VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapters::scenes, sceneElem->index, VN_REL_EXPRESSION_LINK,
                                     link);
    for (const auto &[kind, index] : dropped)
        if (__VN_Elem *elem = vn_elemdictLiveElem(dict, kind, index))
            VN_elemdictSetDeleteElem(dict, kind, elem, index);
}

// Loads a scene into an open one, which keeps its camera and its settings: render options, fog, ambience and the layout
// of the views.
static void addToOpenScene(VN_ElemDict *dict, VN_DbInfo *db)
{
    vn_elemdictKeepCameras(dict);
    dropWhatActsOnSettings(dict);

    VN_dbSetChapter(db, dict->chapters[chapters::vantSetups].name);
    VN_dbfilepathBuild(db);
    std::vector<__VN_Elem *> unread;
    forEachNew(dict, chapters::vantSetups, [&](__VN_Elem *setup) {
        if (!VN_standaloneRenderer &&
            vn_setupScalesOtherwise(ElementPath(db, chapters::vantSetups, setup->listNode).full.c_str()))
            VN_glbManip.scalingChanged = 1;
        unread.push_back(setup);
    });
    for (__VN_Elem *setup : unread)
        setup->isNew = VN_ELEM_SETTLED;
    vn_elemdictReadAddedScene(dict, db);
    for (__VN_Elem *setup : unread)
        setup->isNew = VN_ELEM_LOADING;
}

static void readObjects(VN_ElemDict *dict, VN_DbInfo *db, bool wholeScene, bool joinsScene)
{
    if (joinsScene) {
        addToOpenScene(dict, db);
    } else {
        vn_elemdictRemoveExtraCam(dict);
        VN_elemdictReadElements(dict, db);
    }
    if (vn_isWorkStopped())
        return;
    vn_elemdictFollowModels(dict);
    if (!wholeScene)
        removeShaders(dict);

    vn_elemdictUpdateHierarchies(dict);
    VN_elemdictExpandAnimations(dict);
    VN_graflistBuildFromElemDict(dict, &VN_RD, &VN_cid, wholeScene);
    if (wholeScene && addMissingModels())
        vn_elemdictFollowModels(dict); // models below these had no parent before
    if (wholeScene)
        addMissingCamera();
    VN_elemdictSetAnimationRelations(dict, &VN_RD, !wholeScene);
}

// --- what ties them together

// Connects the objects in an order in which each comes after those that it depends on.
static void linkObjects(VN_ElemDict *dict)
{
    static const struct {
        VN_ChapKind chapter;
        VN_RelGroup group;
        int ids[9]; // ends with 0
    } links[] = {
        {VN_CHAP_MODELS,
         VN_RELGR_TRANSFO,
         {VN_REL_POSITION_CONSTRAINT, VN_REL_MODEL_DYNAMICS, VN_REL_DEFAULT_GRAVITY, VN_REL_GRAVITY_FORCE,
          VN_REL_POINT_FORCE, VN_REL_WIND_FORCE, VN_REL_FAN_FORCE, VN_REL_NAIL_CONSTRAINT,
          VN_REL_DYNAMIC_OBSTACLE}},
        {VN_CHAP_LIGHTS, VN_RELGR_TRANSFO, {VN_REL_LIGHT_CONSTRAINT, VN_REL_LIGHT_INTEREST_CONSTRAINT}},
        {VN_CHAP_CAMERAS, VN_RELGR_TRANSFO, {VN_REL_CAMERA_CONSTRAINT, VN_REL_INTEREST_CONSTRAINT}},
        {VN_CHAP_MODELS, VN_RELGR_TRANSFO, {VN_REL_MODEL_PATH}},
        {VN_CHAP_LIGHTS, VN_RELGR_TRANSFO, {VN_REL_LIGHT_PATH, VN_REL_LIGHT_INTEREST_PATH}},
        {VN_CHAP_CAMERAS, VN_RELGR_TRANSFO, {VN_REL_CAMERA_PATH, VN_REL_INTEREST_PATH}},
        {VN_CHAP_MODELS,
         VN_RELGR_GEOM,
         {VN_REL_NODE_CURVE_FITTING, VN_REL_BRANCH_CURVE_FITTING, VN_REL_NODE_SURFACE_FITTING,
          VN_REL_BRANCH_SURFACE_FITTING, VN_REL_NODE_WAVE, VN_REL_BRANCH_WAVE}},
        {VN_CHAP_WAVES, VN_RELGR_TRANSFO, {VN_REL_WAVE_PATH}},
        {VN_CHAP_MODELS, VN_RELGR_RENDER, {VN_REL_MODEL_MATERIAL}},
        {VN_CHAP_MATERIALS, VN_RELGR_RENDER, {VN_REL_LOCAL_TEXTURE2D, VN_REL_LOCAL_TEXTURE3D}},
        {VN_CHAP_MODELS, VN_RELGR_RENDER, {VN_REL_GLOBAL_TEXTURE2D, VN_REL_GLOBAL_TEXTURE3D}},
        {VN_CHAP_LIGHTS, VN_RELGR_RENDER, {VN_REL_SELECTIVE_MODELS}},
        {VN_CHAP_NSELECTIONS, VN_RELGR_PARAM, {VN_REL_USER_TAG_MEMBER}},
    };
    for (const auto &link : links)
        for (const int id : link.ids)
            if (id != 0)
                vn_scnRelationsFromElemDict(dict, &VN_RD, VN_cid.id[link.chapter], link.group, id);
}

static bool isDynamic(const __VN_Elem *elem)
{
    const __VN_Model *model = vn_modelOf(elem);
    return model && (model->chnVars || model->phyProps || model->consList);
}

static void reconnect(VN_ElemDict *dict, bool wholeScene, bool joinsScene)
{
    VN_shapeCleanAll(dict);
    vn_edUpdateClusterPointers(dict);
    vn_edUpdateWeightFcvNames(dict);
    if (anyNew(dict, VN_CHAP_EXPRESSIONS))
        VN_expressionsRegenerate(dict);
    if (wholeScene) {
        VN_envelopRelationSet(dict);
        linkObjects(dict);
    }
    VN_modelUpdateDep();
    if (wholeScene) {
        const TemporaryValue loading(VN_glbSchem.loading, 1);
        vn_scnRelationsFromElemDict(dict, &VN_RD, chapters::models, VN_RELGR_CUSTOM, VN_REL_CUSTOM_EFFECT);
    }

    vn_dbCheckConvertModelsMatTxt(dict);
    vn_edUpdateUdfPointers(dict, wholeScene && !joinsScene);
    VN_elemdictRemoveAllSubScenes(dict);
    VN_elemdictRemoveAllInvalidElems(dict);
    if (anyNew(dict, VN_CHAP_MODELS, isDynamic))
        VN_dynamicChainsUpdate();
    if (wholeScene)
        vn_edUpdateRootModelSRT(dict);

    vn_elemdictUpdateHierarchies(dict);
    VN_elemdictSortHierElements(dict, chapters::models);
    VN_elemdictSortAnimElements(&dict->chapters[chapters::animation]);
}

// --- custom effects

static bool isIcon(const __VN_Elem *elem)
{
    const __VN_Model *model = vn_modelOf(elem);
    return model && model->role == VN_ALGO_CUS_ICON;
}

// Swaps the relation with the icon and the last relation that has the same data.
static void moveBehind(VN_RelList *list, const void *data, int icon)
{
    VN_ARelation **iconRelation = nullptr, **last = nullptr;
    for (int i = 0; i < list->nbRels; ++i) {
        const VN_ARelation *rel = list->rels[i];
        if (rel->id != VN_REL_CUSTOM_EFFECT || rel->data != data)
            continue;
        if (!iconRelation && rel->group == VN_RELGR_OTHER && rel->chapter == chapters::models &&
            rel->elem == icon)
            iconRelation = &list->rels[i];
        last = &list->rels[i];
    }
    if (iconRelation)
        std::swap(*iconRelation, *last);
}

// Effects on an object run in the order of the object's relations. These were created in the order in which effects are
// loaded, so the saved order is restored.
static void restoreEffectOrder(VN_ElemDict *dict)
{
    if (!vn_cusHasInstances())
        return;

    forEachNew(dict, chapters::models, [=](const __VN_Elem *icon) {
        if (!isIcon(icon) || icon->backward.nbGroups <= VN_RELGR_OTHER)
            return;
        const VN_RelList &inputs = icon->backward.groups[VN_RELGR_OTHER];
        for (const VN_ARelation &rel : vn_relations(inputs)) {
            __VN_Elem *source = vn_elementAt(dict, rel);
            if (rel.id == VN_REL_CUSTOM_EFFECT && source && rel.group >= 0 &&
                rel.group < source->forward.nbGroups)
                moveBehind(&source->forward.groups[rel.group], rel.data, icon->index);
        }
    });
}

// --- the editor and other users of the scene

static void updateEditors(VN_ElemDict *dict, bool wholeScene, bool joinsScene)
{
    if (wholeScene) {
        if (anyNew(dict, VN_CHAP_MODELS, isIcon))
            VN_cusRestoreCustomEffects(dict);
        restoreEffectOrder(dict);
        const TemporaryValue loading(VN_glbSchem.loading, 1);
        if (anyNew(dict, VN_CHAP_NSELECTIONS))
            VN_nselectionUpdate(dict);
    }
    if (!VN_standaloneRenderer) {
        VN_schemProcessAllNewElems(dict, !wholeScene || VN_cusReadingAnimModel());
        VN_schemComputeHierarchiesBBox(dict);
    }
    if (VN_chnGetChannelSetup())
        VN_chnUpdateItems(/*newOnly=*/1);
    if (!VN_standaloneRenderer && wholeScene)
        VN_sprdRemoveExtraSetups(dict);

    VN_dbCheckDuplicateNames(dict);
    if (vn_chnPrevSetup)
        VN_chnSetupMerge();
    VN_globalMapListBuild();
    vn_edRemoveDoubledPictures(dict);
    if (!VN_standaloneRenderer) {
        if (wholeScene && !joinsScene)
            vn_screenSetup.showViews();
        VN_graflistCheckMulti();
    }
}

static void evaluate(VN_ElemDict *dict, bool isAdded)
{
    VN_relTopoSortInit(dict, /*forward=*/1);
    VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, VN_MAKE_LIST, VN_SORT_SCENE);
    VN_sceneConstraintInit(&dict->updList);
    VN_dopeSheetFree(); // everything that was loaded may move
    vn_dopeRequest(VN_DOPE_ALL_NEW);

    VN_glbAnim.customEffectsOff = 0;
    if (VN_glbManip.scalingChanged)
        VN_dialogRequestLong("This scene is using a different scaling type than the",
                             "one currently set (classical vs Lumacast scaling).  ",
                             "If you are loading this scene over another one, some ",
                             "models may distort.                                  ", "", "Ok");
    VN_glbManip.scalingChanged = 0;
    VN_updateScalingMethod();

    const vn_AlwaysEvaluated evaluated; // files lack points that constraints and effects have changed
    vn_evaluateLoaded(isAdded);
    vn_user().showScene();
    VN_glbAnim.customEffectsOff = 0;
}

// Shows missing and damaged elements in a dialog, since default objects are easily overlooked.
static void tellWhatIsWrong(const std::vector<std::string> &troubles)
{
    if (VN_standaloneRenderer || troubles.empty())
        return;
    const char *const title = "Not everything of the scene could be loaded:";
    const auto line = [&](size_t i) { return i < troubles.size() ? troubles[i].c_str() : ""; };
    if (troubles.size() <= 4)
        return VN_dialogRequestLong(title, line(0), line(1), line(2), line(3), "Ok");

    vn_dialogShowList(title, troubles);
}

int VN_dbLoadElementsFromDict(VN_ElemDict *dict, VN_DbInfo *db, int wholeScene, int latestVersions)
{
    const vn_CollectedErrors troubles;
    const int64_t refusals = vn_memoryRefusals();
    std::optional<MarkLoad> loading(std::in_place, dict);
    const bool joinsOthers = !wholeScene || isOpen(dict);
    const bool joinsScene = wholeScene && joinsOthers && !VN_pipedFiles; // effects return whole scenes
    vn_KnownFiles descriptions;
    if (wholeScene && !canReadDescriptions(dict, db, &descriptions)) {
        VN_glbSchem.loading = 0;
        dropNewElements(dict);
        return 0;
    }

    VN_addInDictionary = 0; // readers create objects that have an element already
    VN_glbSchem.loading = wholeScene;

    const float rate = wholeScene ? readDescription(dict, db, latestVersions, joinsScene) : VN_frameRate;
    if (rate > 0)
        readObjects(dict, db, wholeScene, joinsScene);
    if (rate != VN_frameRate)
        forEachNew(dict, chapters::waves, [=](const __VN_Elem *elem) {
            if (elem->data)
                vn_waveFollowRate(vn_waveOf(elem), rate);
        });
    VN_glbSchem.loading = 0;
    const bool isRead = rate > 0 && !vn_isWorkStopped();
    if (!isRead)
        dropNewElements(dict);
    VN_addInDictionary = 1;
    if (!isRead)
        return 0;

    reconnect(dict, wholeScene, joinsScene);
    if (!joinsOthers)
        vn_historyEndOfScene(VN_procData->dictIndex); // its steps refer to the former scene
    updateEditors(dict, wholeScene, joinsScene);
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        forEachNew(dict, chapter, [](__VN_Elem *elem) { elem->dirty = vn_dirtySinceLoad; });

    vn_savedState(dict).files.add(descriptions);

    // Elements from another database are new in that of the open scene, which the scene keeps.
    const bool isGuest = joinsOthers && dict->db && dict->db != db;
    VN_elemdictSetNewFlag(dict, VN_ELEM_LOADING, isGuest ? VN_ELEM_MADE : VN_ELEM_SETTLED);
    loading.reset();
    if (!vn_isLoading())
        vn_cusRestoreWaiting();
    evaluate(dict, joinsOthers && !VN_pipedFiles);
    if (vn_memoryRefusals() != refusals) // many functions continue without the memory that they couldn't get
        throw std::bad_alloc();
    if (!isGuest)
        dict->db = db;
    vn_endEditedRelations(); // takes note of the loaded relations
    if (!joinsOthers && !VN_standaloneRenderer)
        vn_sceneSetupLoaded();
    // Programs without an editor write everything that they have loaded. But they must compare it if a file was
    // incomplete, since the incomplete object must not replace it.
    if (!joinsOthers && (!VN_standaloneRenderer || vn_savedState(dict).hasCutFiles))
        vn_noteAllSaved();
    vn_noteStandIns(dict);
    vn_checkScene(/*all=*/true);
    tellWhatIsWrong(troubles.texts);
    return 1;
}

// Finds the folder of a scene that was named without one. It may be in any folder below the chapter.
static void findFolder(VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *scene)
{
    VN_ElemList *scenes = &dict->chapters[chapters::scenes];
    const char *folder = nullptr;
    if (VN_dbFileFindInChapter(db, dict, scenes, chapters::scenes, scene, &folder, /*retry=*/1))
        return;
    const std::string file = VN_findSceneFile(db->path, VN_utf8FromLatin(scene->listNode->fullName));
    VN_strSet(&scene->listNode->subdir, VN_latinFromUtf8(file.substr(0, file.rfind('/') + 1)).c_str());
}

int VN_dbLoadScene(VN_ElemDict *dict, VN_DbInfo *db, const char *name)
{
    if (!dict || !name)
        return 0;

    VN_elemdictCheckEmptyDescription(dict);
    VN_glbSchem.loading = 1;
    const std::string text = VN_latinFromUtf8(name), folder = text.substr(0, text.rfind('/') + 1);
    VN_DbListNode *node = VN_dbScnGetListNode(text.c_str() + folder.size(), nullptr, /*cutSuffix=*/0);
    VN_strSet(&node->subdir, folder.c_str());
    const int index =
        VN_elemdictAddElem(dict, chapters::scenes, node, nullptr, nullptr, /*sceneId=*/0, /*dscId=*/0);
    if (__VN_Elem *scene = VN_elemdictGetElem(dict, chapters::scenes, index)) {
        scene->isNew = VN_ELEM_LOADING;
        if (folder.empty() && db && !VN_pipedFiles)
            findFolder(db, dict, scene);
    }
    return VN_dbLoadElementsFromDict(dict, db, /*wholeScene=*/1, /*latestVersions=*/0);
}

int VN_dbLoadScenePIPE(VN_ElemDict *dict)
{
    // Also covers the evaluation of the scene, since the effect that loads it runs in each frame.
    const MarkLoad loading(dict);
    const TemporaryValue piped(VN_pipedFiles, 1);
    return VN_dbLoadScene(dict, VN_pDbiin, "test"); // any name, since the stream has only one scene
}
