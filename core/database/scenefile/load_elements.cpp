// Reads the object of each element from its file, after the scene's description has added the elements.

#include <string.h>
#include <sys/stat.h>

#include <initializer_list>
#include <optional>
#include <string>

#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/elementfile/files_ahead.h"
#include "core/database/elementfile/link_meshes.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/saved_state.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_elements.h"
#include "core/database/scenefile/load_steps.h"
#include "core/database/scenefile/stand_ins.h"
#include "core/database/settings.h"
#include "core/database/setupfile.h"
#include "core/database/spreadsheet.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/texture2d.h"
#include "core/matter/udf.h"
#include "core/model/model.h"
#include "core/model/named_selection.h"
#include "core/system/errors.h"
#include "core/system/finite.h"
#include "core/system/latin.h"
#include "core/system/long_work.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/thread.h"

namespace
{

struct Load {
    VN_ElemDict *dict;
    VN_DbInfo *db;
    int chapter;
    VN_ChapKind kind;
};

bool isOneOf(VN_ChapKind kind, std::initializer_list<VN_ChapKind> kinds)
{
    for (const VN_ChapKind listed : kinds)
        if (kind == listed)
            return true;
    return false;
}

// Only roots are read, since a file contains the whole hierarchy.
bool needsReading(const __VN_Elem *elem)
{
    return elem->deleteState == VN_ELEM_LIVE && elem->isNew == VN_ELEM_LOADING && !elem->data &&
           elem->hierLevel == 0;
}

int countToRead(const VN_ElemList &list)
{
    int count = 0;
    for (const __VN_Elem *elem : vn_liveElements(list))
        count += needsReading(elem);
    return count;
}

// --- objects that need additional steps

// The camera or spot light of an interest has its own element, which gets the same object.
void shareWithCompanion(const Load &load, __VN_Elem *elem, int relation)
{
    __VN_Elem *companion = VN_elemdictFindRelatedElem(load.dict, elem, VN_BACKWARD, VN_RELGR_TRANSFO,
                                                      relation, load.chapter, nullptr, nullptr);
    if (companion && elem->data)
        companion->data = elem->data;
}

// Removes wrong relations between lights and interests. A light with its own file would otherwise get the object of the
// other light, and be lost by the next save.
void leaveOutWrongPairs(const Load &load, int relation)
{
    for (__VN_Elem *elem : vn_liveElements(load.dict->chapters[load.chapter])) {
        if (!needsReading(elem) ||
            !VN_elemdictRelationCheck(load.dict, elem, VN_FORWARD, relation, load.chapter))
            continue;
        vn_printMessage(VN_SEVERITY_ERROR, "%s can't have the relation %s (%d): it is left out",
                        vn_elementInWords(load.dict, load.chapter, elem).c_str(),
                        VN_reldictGetRelName(&VN_RD, relation), relation);
        VN_elemdictRemoveRelationId(load.dict, &VN_RD, elem->index, relation);
    }
}

// The reader writes into the scene's current camera. This is right for the first camera; others need a new one.
VN_Camera *readCamera(const Load &load, const char *path)
{
    VN_Camera *current = VN_procData->camera;
    bool isTaken = !current;
    for (const __VN_Elem *elem : vn_liveElements(load.dict->chapters[load.chapter]))
        isTaken |= elem->isNew == VN_ELEM_LOADING && elem->data == current;

    if (isTaken)
        VN_procData->camera = VN_newCamera("Camera", VN_CAMERA_PERSPECTIVE);
    VN_Camera *read = VN_elemdictReadCamera(path);
    if (isTaken && !read && VN_procData->camera) {
        cameraFree(VN_procData->camera);
        disposeCamera(&VN_procData->camera);
    }
    if (current)
        VN_procData->camera = current;
    return read;
}

__VN_UDF *readShader(const Load &load, __VN_Elem *elem, const char *path)
{
    __VN_UDF *shader = VN_elemdictReadShader(path, elem->listNode->name, load.chapter);
    if (shader)
        shader->elemIndex = elem->index;
    return shader;
}

void readLattice(const Load &load, __VN_Elem *elem, const char *path)
{
    __VN_Model *model = vn_elemdictOwnerModel(load.dict, elem, VN_REL_NODE_LATTICE);
    const int branch = !model;
    if (branch)
        model = vn_elemdictOwnerModel(load.dict, elem, VN_REL_BRANCH_LATTICE);
    if (!model)
        return;

    VN_elemdictReadLattice(path, branch, model);
    VN_Lattice **lattices = branch ? model->branchLat : model->nodeLat;
    const int count = branch ? model->nbBranchLat : model->nbNodeLat;
    elem->data = lattices && count > 0 ? lattices[0] : nullptr;
}

// Whether expressions of the scene are still missing after its last expression file was read. There are several files
// if an earlier one couldn't be read by the user who saved the scene.
bool lacksExpressions(const Load &load, const __VN_Elem *file)
{
    for (const __VN_Elem *elem : vn_liveElements(load.dict->chapters[load.chapter]))
        if (elem->hierLevel == 0 && elem->sceneId == file->sceneId &&
            (elem->index > file->index || elem->standIn))
            return false;
    for (const __VN_Elem *elem : vn_liveElements(load.dict->chapters[load.chapter]))
        if (elem->isNew == VN_ELEM_LOADING && elem->hierLevel > 0 && elem->sceneId == file->sceneId &&
            !elem->data)
            return true;
    return false;
}

// --- one element

// False: elements of this chapter have no files to be read
bool readObject(const Load &load, __VN_Elem *elem)
{
    const char *base = VN_dBWorkFname, *full = VN_dBWorkFnameExt;

    switch (load.kind) {
    case VN_CHAP_MODELS:
        elem->data = VN_elemdictReadModel(base);
        if (elem->data)
            vn_elemdictBindModelElems(load.dict, elem);
        break;
    case VN_CHAP_ANIMATION:
    case VN_CHAP_STRUCT_KEYS:
        elem->data = vn_elemdictReadHierAnimFile(load.dict, full);
        break;
    case VN_CHAP_SHAPES:
        if (__VN_Model *model = vn_elemdictOwnerModel(load.dict, elem, VN_REL_SHAPE_ANIMATION)) {
            VN_elemdictReadShape(base, model);
            elem->data = model;
        }
        break;
    case VN_CHAP_CLUSTERS:
        if (__VN_Model *model = vn_elemdictOwnerModel(load.dict, elem, VN_REL_MODEL_CLUSTER))
            VN_elemdictReadClusters(base, model);
        else
            vn_printMessage(VN_SEVERITY_WARNING, "READ CLUSTER: model not found !!!");
        break;
    case VN_CHAP_LIGHTS:
        elem->data = VN_elemdictReadLight(full);
        // in damaged descriptions other lights may have an interest, too
        if (elem->data && vn_lightOf(elem)->type == VN_LIGHT_SPOT)
            shareWithCompanion(load, elem, VN_REL_LIGHT_PAIR);
        break;
    case VN_CHAP_LATTICES:
        readLattice(load, elem, full);
        break;
    case VN_CHAP_CAMERAS:
        elem->data = readCamera(load, full);
        shareWithCompanion(load, elem, VN_REL_CAMERA_PAIR);
        break;
    case VN_CHAP_MATERIALS:
        elem->data = VN_elemdictReadMaterial(base);
        break;
    case VN_CHAP_TEXTURES2D:
        elem->data = VN_elemdictReadTexture2D(base);
        if (elem->data) {
            vn_texture2DUseOwnDatabase(load.db, load.dict, vn_texture2DOf(elem));
            VN_texture2DVerifyPicturePath(&VN_dbdir, load.db, load.dict, elem, /*recursing=*/0,
                                          /*copyMode=*/0);
        }
        break;
    case VN_CHAP_TEXTURES3D:
        elem->data = VN_elemdictReadTexture3D(base);
        break;
    case VN_CHAP_WAVES:
        elem->data = VN_elemdictReadWave(full);
        break;
    case VN_CHAP_EXPRESSIONS:
        VN_elemdictReadExpressions(load.dict, full); // finds the elements by their names
        vn_fileWasCut |= lacksExpressions(load, elem);
        break;
    case VN_CHAP_SETUP_VANT:
        VN_elemdictReadSetup(full);
        break;
    case VN_CHAP_SETUP_CHANNELS:
        VN_elemdictReadChannelSetup(full);
        break;
    case VN_CHAP_SETUP_FLOCK:
        VN_elemdictReadParticleSetup(full);
        break;
    case VN_CHAP_SPREADSHEET_SETUP: {
        VN_SprdSetup *setup = nullptr;
        VN_sprdSetupRead(full, &VN_ATD, &setup);
        elem->data = setup;
        break;
    }
    case VN_CHAP_NSELECTIONS:
        elem->data = VN_nselectionAllocate(strdup(elem->listNode->name), VN_NSEL_SELECTION);
        break;
    default:
        if (!vn_isShaderChapter(load.kind))
            return false;
        elem->data = readShader(load, elem, full);
    }
    return true;
}

// Models are read one after the other, since reading adds materials and other objects to the scene. But their files are
// read into memory before, on all cores, if they are in the folders that the elements name.
class ModelsAhead
{
  public:
    explicit ModelsAhead(const Load &load) : load(load) {}

    // Null: the file isn't in memory
    const FilesAhead::File *fileOf(int element)
    {
        if (element >= end)
            fetch(element);
        while (next < elements.size() && elements[next] < element)
            ++next;
        return next < elements.size() && elements[next] == element ? files.file(next) : nullptr;
    }

  private:
    void fetch(int first)
    {
        constexpr size_t batchSize = 2048;
        vn_LinkMeshesTogether::now(); // collected meshes need the memory of the files fetched before
        const VN_ElemList &list = load.dict->chapters[load.chapter];
        const std::string ending = std::string(".") + VN_edGetSuffixFromChapter(load.chapter);
        elements.clear();
        next = 0;
        std::vector<std::string> paths;
        for (end = first; end < list.nbElems && elements.size() < batchSize; ++end) {
            if (!needsReading(list.elems[end]))
                continue; // free slots have no list node, either
            const VN_DbListNode *node = list.elems[end]->listNode;
            const char *subdir = node->subdir ? node->subdir : "";
            if (*subdir && strchr("/~$", *subdir))
                continue;
            elements.push_back(end);
            paths.push_back(
                VN_diskPath(std::string(load.db->curChapPath) + subdir + node->fullName + ending));
        }
        const size_t fetched = files.fetch(std::move(paths));
        if (fetched < elements.size())
            end = elements[fetched];
        elements.resize(fetched);
    }

    const Load &load;
    FilesAhead files;
    std::vector<int> elements; // those whose files were fetched
    size_t next = 0;
    int end = 0; // the first element that wasn't examined
};

void setWorkNames(const std::string &path, size_t ending)
{
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s", path.c_str());
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%.*s", int(path.size() - ending), path.c_str());
}

// Writes the path to VN_dBWorkFname and VN_dBWorkFnameExt, where readers look for it; false: no such file.
bool findFile(const Load &load, __VN_Elem *elem, const FilesAhead::File *ahead)
{
    if (ahead) {
        setWorkNames(ahead->path, 1 + strlen(VN_edGetSuffixFromChapter(load.chapter)));
        if (elem->listNode->subdir && strncmp(elem->listNode->subdir, "SHARE", 5) == 0)
            elem->shared = 1;
        return true;
    }

    VN_ElemList *list = &load.dict->chapters[load.chapter];
    const char *subdir = nullptr;
    if (!VN_dbFileFindInChapter(load.db, load.dict, list, load.chapter, elem, &subdir, /*retry=*/0))
        return false;
    if (subdir)
        VN_strSet(&elem->listNode->subdir, subdir);
    return true;
}

void stampElement(const Load &load, __VN_Elem *elem, const FilesAhead::File *ahead)
{
    struct stat status;
    if (ahead) {
        elem->listNode->time = ahead->status.st_mtime;
    } else if (stat(VN_dBWorkFnameExt, &status) == 0) {
        elem->listNode->time = status.st_mtime;
        vn_fileWasCut |= status.st_size == 0;
    }
    elem->listNode->origin = load.db->path;
}

// ahead: the element's file, if it is in memory.
void readElement(const Load &load, __VN_Elem *elem, const FilesAhead::File *ahead)
{
    const bool hasFile = !VN_pipedFiles && load.kind != VN_CHAP_NSELECTIONS;
    if (hasFile && !findFile(load, elem, ahead)) {
        return VN_elemdictReplaceMissingElement(load.db, load.dict, load.chapter, elem, elem->index);
    }

    // Taken before reading, so that a replacement during the read counts as another file.
    struct stat status = {};
    if (ahead)
        status = ahead->status;
    else if (hasFile)
        stat(VN_dBWorkFnameExt, &status);
    const std::string file = hasFile ? VN_dBWorkFnameExt : "";
    vn_fileWasCut = vn_foundInfinite = false;
    ElementInput::nextComesFrom(ahead);
    const bool isKnown = readObject(load, elem);
    ElementInput::nextComesFrom(nullptr);
    if (!isKnown)
        return;

    const bool needsObject =
        isOneOf(load.kind, {VN_CHAP_MODELS, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D,
                            VN_CHAP_ANIMATION, VN_CHAP_LATTICES, VN_CHAP_LIGHTS, VN_CHAP_CAMERAS,
                            VN_CHAP_WAVES, VN_CHAP_SPREADSHEET_SETUP});
    if (!elem->data && needsObject)
        return VN_elemdictReplaceMissingElement(load.db, load.dict, load.chapter, elem, elem->index);

    vn_KnownFiles &files = vn_savedState(load.dict).files;
    files.add(status);
    if (hasFile && elem->shared)
        elem->sharedFileDigest = files.addContent(file);
    if (hasFile && load.dict->chapters[load.chapter].kind == VN_STORED_IN_DATABASE)
        stampElement(load, elem, ahead);
    const auto tell = [&](const char *format) {
        vn_printMessage(VN_SEVERITY_ERROR, format, vn_elementInWords(load.dict, load.chapter, elem).c_str());
    };
    if (hasFile && vn_fileWasCut) {
        tell("%s is damaged: not all of its file can be read");
        vn_savedState(load.dict).hasCutFiles = true;
        files.addContent(file); // so that the file is recognized as this element's when it is complete again
        // Programs without an editor keep a damaged setup file; the editor writes its own settings.
        if (VN_standaloneRenderer &&
            isOneOf(load.kind, {VN_CHAP_SETUP_VANT, VN_CHAP_SETUP_CHANNELS, VN_CHAP_SETUP_FLOCK}))
            elem->standIn = VN_NEW_STAND_IN;
    }
    if (vn_foundInfinite)
        tell("%s is damaged: it has infinite numbers, now 0");
}

// --- a chapter, and all chapters

void showProgress(const VN_ElemList &list, const __VN_Elem *elem, int number, int count)
{
    constexpr int mostSteps = 1000;
    if (count > mostSteps && number % (count / mostSteps) && number < count)
        return; // showing progress takes as long as reading a small file

    std::string text = std::string("Read ") + list.name;
    if (!VN_standaloneRenderer)
        text += std::string(" ") + elem->listNode->fullName;
    VN_dialogInProgressSet(text.c_str(), float(number * 100.0 / count));
}

void readChapter(VN_ElemDict *dict, VN_DbInfo *db, int chapter)
{
    VN_ElemList &list = dict->chapters[chapter];
    if (db) {
        VN_dbSetChapter(db, list.name);
        VN_dbfilepathBuild(db);
    }
    const int count = countToRead(list);
    if (count == 0)
        return;
    if (db && !VN_pipedFiles)
        VN_dbChapterGetSubDirs(db, &list, /*recurse=*/1);

    const Load load = {dict, db, chapter, vn_chapterKind(chapter)};
    if (load.kind == VN_CHAP_LIGHTS || load.kind == VN_CHAP_CAMERAS)
        leaveOutWrongPairs(load, load.kind == VN_CHAP_LIGHTS ? VN_REL_LIGHT_PAIR : VN_REL_CAMERA_PAIR);
    std::optional<ModelsAhead> ahead; // destroyed after the meshes that need its memory
    std::optional<vn_LinkMeshesTogether> linksTogether;
    if (load.kind == VN_CHAP_MODELS) {
        linksTogether.emplace();
        if (db && !VN_pipedFiles)
            ahead.emplace(load);
    }
    int number = 0;
    for (__VN_Elem *elem : vn_liveElements(list)) { // includes elements that a reader adds within the loop
        if (!needsReading(elem))
            continue;
        if (load.kind == VN_CHAP_MODELS && vn_isWorkStopped())
            return;
        showProgress(dict->chapters[chapter], elem, ++number, count);
        readElement(load, elem, ahead ? ahead->fileOf(elem->index) : nullptr);
        vn_LinkMeshesTogether::nowIfMany();
    }
    vn_LinkMeshesTogether::now();
}

// replacesScene: the new scene takes the place of the open one
void readElements(VN_ElemDict *dict, VN_DbInfo *db, bool replacesScene)
{
    int count = 0;
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        count += countToRead(dict->chapters[chapter]);
    // Resets the views before a setup is read. The models come first, since the open scene stays if the user gives up.
    const auto prepareViews = [=] {
        if (!replacesScene)
            return;
        VN_edCameraRemoveShader(dict);
        VN_edOutputRemoveShader(dict);
        VN_edAtmosphereRemoveShader(dict);
        vn_screenSetup.resetViews();
    };
    if (count == 0)
        return prepareViews();

    // The order matters: shapes, clusters and lattices are read into their models, animations need all elements that
    // they animate, and the settings come last.
    const VN_KeepThreads threads;
    VN_dialogInProgressOpen("Read Elements");
    readChapter(dict, db, chapters::models);
    if (vn_isWorkStopped())
        return VN_dialogInProgressClose();
    prepareViews();
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (!isOneOf(vn_chapterKind(chapter), {VN_CHAP_MODELS, VN_CHAP_PICTURES, VN_CHAP_RENDER_PICTURES,
                                               VN_CHAP_ANIMATION, VN_CHAP_SCENES, VN_CHAP_SETUP_VANT}))
            readChapter(dict, db, chapter);
    readChapter(dict, db, chapters::animation);
    readChapter(dict, db, chapters::vantSetups);
    VN_dialogInProgressClose();
}

} // namespace

void VN_elemdictReadElements(VN_ElemDict *dict, VN_DbInfo *db)
{
    readElements(dict, db, VN_glbSchem.loading);
}

void vn_elemdictReadAddedScene(VN_ElemDict *dict, VN_DbInfo *db)
{
    readElements(dict, db, /*replacesScene=*/false);
}
