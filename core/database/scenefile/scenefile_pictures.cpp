#include <stdio.h>
#include <string.h>

#include <map>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/dialog/dialog.h"
#include "core/editor_calls.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "core/system/thread.h"

namespace
{

struct PictureCopy {
    VN_ElemDict *dict;
    std::string directory;                      // PICTURES of the write database, ends in "/"
    bool ask;                                   // before a file is overwritten
    std::map<std::string, std::string> written; // by this run: source of each file
};

VN_ElemList &chapter(const PictureCopy &run, VN_ChapKind kind)
{
    return run.dict->chapters[VN_cid.id[kind]];
}

std::string picturesPath(VN_DbInfo *db)
{
    VN_dbSetChapter(db, "PICTURES");
    VN_dbfilepathBuild(db);
    return db->curChapPath;
}

// In a system database, in the write database, or nowhere: the stand-in for a picture that wasn't found.
bool isKept(const std::string &path, const std::string &writeDirectory)
{
    if (path.find("noIcon") != path.npos || path.starts_with(writeDirectory))
        return true;
    for (int i = 0; i < VN_dbdir.count; ++i)
        if (VN_dbdir.dbs[i]->system && path.starts_with(picturesPath(VN_dbdir.dbs[i])))
            return true;
    return false;
}

// workFlag: 1 the picture stays where it is.
int markOutside(const PictureCopy &run)
{
    int count = 0;
    const VN_ElemList &pictures = chapter(run, VN_CHAP_PICTURES);
    for (int i = 0; i < pictures.nbElems; ++i) {
        __VN_Elem *elem = pictures.elems[i];
        elem->workFlag = elem->deleteState != VN_ELEM_LIVE ||
                         isKept(std::string(elem->listNode->subdir) + ".pic", run.directory);
        count += !elem->workFlag;
    }
    return count;
}

// The live textures that show a picture.
std::vector<__VN_Elem *> findTextures(const PictureCopy &run, const std::string &picture)
{
    std::vector<__VN_Elem *> found;
    const VN_ElemList &textures = chapter(run, VN_CHAP_TEXTURES2D);
    for (int i = 0; i < textures.nbElems; ++i) {
        __VN_Elem *elem = textures.elems[i];
        const __VN_LclMap *texture = (__VN_LclMap *)elem->data;
        if (elem->deleteState == VN_ELEM_LIVE && texture && texture->picName && picture == texture->picName)
            found.push_back(elem);
    }
    return found;
}

struct Transfer {
    std::string stem;               // of the sources: "dir/car" for "dir/car.12.pic"
    std::vector<std::string> files; // sources
};

Transfer findFiles(const PictureCopy &run, const std::string &picture)
{
    const std::string sequence = vn_dbSequenceOf(picture);
    for (__VN_Elem *elem : findTextures(run, picture))
        if (((__VN_LclMap *)elem->data)->anim == 1 && !sequence.empty())
            return {sequence, vn_dbFramesOf(picture)};
    return {picture, {picture + ".pic"}};
}

// Whether another picture of the same name was copied there just now.
bool collides(const PictureCopy &run, const Transfer &transfer, const std::string &target)
{
    for (const std::string &file : transfer.files) {
        const auto former = run.written.find(target + file.substr(transfer.stem.size()));
        if (former != run.written.end() && former->second != file)
            return true;
    }
    return false;
}

bool isFree(const Transfer &transfer, const std::string &target)
{
    for (const std::string &file : transfer.files)
        if (VN_dbCheckFileExistence((target + file.substr(transfer.stem.size())).c_str()))
            return false;
    return true;
}

bool copyFiles(PictureCopy *run, const Transfer &transfer, const std::string &target)
{
    bool copied = !transfer.files.empty();
    for (const std::string &file : transfer.files) {
        const std::string place = target + file.substr(transfer.stem.size());
        copied = VN_dbFileMove(file.c_str(), place.c_str(), 1, 0, 1) && copied;
        run->written[place] = file;
    }
    return copied;
}

// The scene shows the copy from now on.
void useCopy(const PictureCopy &run, __VN_Elem *elem, const std::string &picture, const std::string &copy)
{
    for (__VN_Elem *user : findTextures(run, picture)) {
        __VN_LclMap *texture = (__VN_LclMap *)user->data;
        VN_strSet(&texture->picName, copy.c_str());
        VN_strSet(&texture->fileName, (copy + ".pic").c_str());
        user->isNew = VN_ELEM_MADE;
    }
    VN_strSet(&elem->listNode->subdir, copy.c_str());
    if (glb_map *record = (glb_map *)elem->data)
        VN_strSet(&record->name, copy.c_str());
}

enum Outcome { COPIED, SKIPPED, FAILED, CANCELLED };

Outcome copyPicture(PictureCopy *run, __VN_Elem *elem)
{
    const std::string picture = elem->listNode->subdir, name = elem->listNode->fullName;
    std::string copy = run->directory + name;
    if (copy == picture)
        return SKIPPED;

    const Transfer transfer = findFiles(*run, picture);
    const std::string frame = picture.substr(transfer.stem.size()); // ".12" of a sequence
    std::string target = copy.substr(0, copy.size() - frame.size());

    if (collides(*run, transfer, target)) {
        const std::string base = target;
        for (int number = 2; !isFree(transfer, target); ++number)
            target = base + "_" + std::to_string(number);
        copy = target + frame;
    } else if (run->ask && !run->written.count(copy + ".pic") &&
               VN_dbCheckFileExistence((copy + ".pic").c_str())) {
        const std::string line = "Picture \"" + name + "\" already exist";
        const int answer = VN_dialogRequest3(line.c_str(), "in the write database...", "Overwrite anyway?",
                                             "Yes", "No", "Cancel All");
        if (answer != 0)
            return answer == 2 ? CANCELLED : SKIPPED;
    }

    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", copy.c_str());
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s.pic", copy.c_str());
    if (!copyFiles(run, transfer, target))
        return FAILED;
    useCopy(*run, elem, picture, copy);

    return COPIED;
}

// 0 when the user stops it.
int copyPictures(PictureCopy *run, int count)
{
    VN_dialogInProgressOpen("Copying pictures... Please Wait");
    int done = 0, failed = 0;
    bool cancelled = false;
    const VN_ElemList &pictures = chapter(*run, VN_CHAP_PICTURES);
    for (int i = 0; i < pictures.nbElems && !cancelled; ++i) {
        if (pictures.elems[i]->workFlag)
            continue;
        VN_dialogInProgressSet(pictures.elems[i]->listNode->subdir, done * 100.0f / count);
        const Outcome outcome = copyPicture(run, pictures.elems[i]);
        done += outcome == COPIED;
        failed += outcome == FAILED;
        cancelled = outcome == CANCELLED;
    }
    VN_dialogInProgressClose();

    if (failed > 0 && !cancelled) {
        const std::string line = "File transfer failed for " + std::to_string(failed) + " pictures!";
        VN_dialogRequest(line.c_str(), "Please verify result", "", "Ok");
    }
    return !cancelled;
}

} // namespace

void vn_dbListPictures(VN_ElemDict *dict)
{
    VN_elemlistDispose(&dict->chapters[VN_cid.id[VN_CHAP_PICTURES]], 0);
    for (glb_map *picture = VN_grafLists[VN_procData->grafIndex].mapList; picture; picture = picture->next)
        if (strcmp(picture->name, vn_noPicture) != 0)
            VN_elemdictAddPicture(dict, picture->name, picture, 1);
}

void vn_dbUnlistPictures(VN_ElemDict *dict)
{
    VN_elemlistDispose(&dict->chapters[VN_cid.id[VN_CHAP_PICTURES]], 0);
    VN_globalMapListDelete();
    VN_globalMapListBuild();
}

int VN_dbCopyScenePictures(VN_ElemDict *dict, VN_DbInfo *db)
{
    vn_dbListPictures(dict);
    PictureCopy run{dict, picturesPath(db), true, {}};
    const int pictures = VN_elemlistCountValidElems(&chapter(run, VN_CHAP_PICTURES));
    const int outside = markOutside(run);
    if (outside == 0)
        return 1;

    if (!VN_standaloneRenderer) {
        const std::string line = "There are " + std::to_string(pictures) + " pict. in this scene, " +
                                 std::to_string(outside) + " of which are";
        enum { COPY, COPY_ALL, LEAVE, CANCEL_ALL };
        const int answer = VN_dialogRequest34(line.c_str(), "stored outside databases (current + libraries)",
                                              "Copy them in the database or leave them ?", "Copy", "Copy All",
                                              "Leave", "Cancel All");
        if (answer == CANCEL_ALL)
            return 0;
        if (answer != COPY && answer != COPY_ALL)
            return 1;
        run.ask = answer == COPY;
    }
    return copyPictures(&run, outside);
}
