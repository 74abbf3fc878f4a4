/*
 * Before a scene is saved, copies the pictures that lie outside the database and the libraries
 * into the database, and makes the scene's textures use the copies. VN_dbCopyScenePictures first
 * rebuilds the dictionary's picture chapter from the scene's list, then plans under the database
 * lock, and only then writes files. The plan sorts pictures by where they are stored, asks the
 * user and settles the names; it travels in OutsidePictures, whose PictureCopies maps old names to
 * new ones. Textures that use a list of pictures take a separate path, because both the list and
 * the pictures in it may be outside.
 */
#include <stdio.h>
#include <string.h>

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/manager.h"
#include "core/database/dbdir/picture_copies.h"
#include "core/database/dbdir/write_lock.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/selected_scene.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/system/frame_file.h"
#include "core/system/latin.h"
#include "core/system/new_file.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/question.h"
#include "core/system/text.h"
#include "core/system/thread.h"

// Whether a texture uses a picture. For a sequence, the texture and the scene's list may name different frames, since
// the list has the frame of the time when it was saved.
static bool usesPicture(const __VN_LclMap *texture, const std::string &picture)
{
    if (!texture || !texture->picName)
        return false;
    const std::string frame = texture->picName, sequence = vn_dbSequenceOf(frame);
    // If the texture's name yields no sequence, the name itself is compared. Two names that both
    // yield an empty sequence thus don't match by accident.
    return frame == picture || (texture->anim == VN_T2D_NUMBERED &&
                                vn_dbSequenceOf(picture) == (sequence.empty() ? frame : sequence));
}

namespace
{

struct Picture {
    __VN_Elem *elem;
    std::string name;
    std::vector<__VN_Elem *> textures; // those that use it
    bool isSequence;
};

// What a save copies into the database
struct OutsidePictures {
    std::vector<Picture> pictures;
    std::vector<__VN_Elem *> listTextures; // result of findListTextures
    PictureCopies copies;
};

// By name of a picture: the files that it would replace, in their state when the user was asked
using Namesakes = std::map<std::string, std::string>;

} // namespace

// Gathers the textures that use a picture. One numbered texture among them is enough to treat the
// picture as a whole sequence, even if others use just a single frame.
static Picture describe(VN_ElemDict *dict, __VN_Elem *elem)
{
    Picture picture = {elem, elem->listNode->subdir, {}, false};
    for (__VN_Elem *user : vn_liveElements(dict->chapters[chapters::textures2D]))
        if (const __VN_LclMap *texture = vn_texture2DOf(user); usesPicture(texture, picture.name)) {
            picture.textures.push_back(user);
            picture.isSequence |= texture->anim == VN_T2D_NUMBERED;
        }
    return picture;
}

// Returns its own copy of the path, but leaves the database switched to the PICTURES chapter. Code
// that needs another chapter must set it again afterwards.
static std::string picturesPath(VN_DbInfo *db)
{
    VN_dbSetChapter(db, "PICTURES");
    VN_dbfilepathBuild(db);
    return db->curChapPath;
}

static bool isIn(VN_DbInfo *db, const std::string &path)
{
    const std::string folder = VN_diskPath(picturesPath(db));
    // An empty folder would be a prefix of every path, so it counts as containing nothing.
    return !folder.empty() && path.starts_with(folder);
}

// Whether a picture belongs to a library. The placeholder for missing pictures counts, too.
static bool isInLibrary(const std::string &path)
{
    return path.find("noIcon") != path.npos ||
           std::any_of(VN_dbdir.dbs, VN_dbdir.dbs + VN_dbdir.count,
                       [&](VN_DbInfo *library) { return library->system && isIn(library, path); });
}

// Textures with a list of pictures that is outside the database, or contains such pictures
static std::vector<__VN_Elem *> findListTextures(VN_ElemDict *dict, VN_DbInfo *db, bool selectedOnly)
{
    const auto isOutside = [db](const std::string &path) { return !isIn(db, path) && !isInLibrary(path); };
    const auto isPictureOutside = [&](const std::string &picture) {
        const std::string path = vn_frameFile(vn_picturePath(picture) + ".pic");
        // Files that don't exist don't count as outside, so a list in the database isn't copied
        // merely because one of its pictures is missing.
        return !picture.empty() && isOutside(path) && VN_dbCheckFileExistence(path.c_str());
    };
    std::vector<__VN_Elem *> listTextures;
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::textures2D])) {
        const __VN_LclMap *texture = vn_texture2DOf(elem);
        if (!texture || !texture->picName || texture->anim != VN_T2D_SCRIPT ||
            (selectedOnly && !elem->selected))
            continue;
        const std::vector<std::string> pictures = vn_listedPictures(texture->picName);
        // A list without pictures is left alone, even if the list itself is outside. Otherwise one
        // outside picture suffices, since the list must then name the copy.
        if (!pictures.empty() &&
            (isOutside(texture->picName) || std::ranges::any_of(pictures, isPictureOutside)))
            listTextures.push_back(elem);
    }
    return listTextures;
}

// Decides the names of copies. False: the user cancels the save.
static bool chooseNames(OutsidePictures *outside, bool asks, Namesakes *asked)
{
    PictureCopies &copies = outside->copies;
    for (const Picture &picture : outside->pictures) {
        bool replaces = false;
        // Without questions, `replaces` stays false for each picture, so no present file is given
        // up without the user's consent.
        if (asks && copies.isNameTaken(picture.name, picture.isSequence)) {
            enum { YES, NO, CANCEL_ALL };
            const std::string presentFiles = copies.namesakes(picture.name, picture.isSequence),
                              line = "Picture \"" + std::string(picture.elem->listNode->fullName) +
                                     "\" already exist";
            // Doesn't overwrite an entry from an earlier run of the plan. Say the user agreed
            // while the files were in state A: if a later run finds state B, the entry still says
            // A, the comparison below fails, and the files of state B stay.
            asked->try_emplace(picture.name, presentFiles);
            const int answer = vn_KeptAnswers::ask(picture.name, [&] {
                return vn_dialogAskLoss(line.c_str(), "in the write database... Overwrite it?",
                                        "\"No\" copies yours under a free name.", "Yes", "No", "Cancel All");
            });
            if (answer == CANCEL_ALL)
                return false;
            // A file that was created after the question isn't replaced: the copy gets a free name.
            replaces = answer == YES && asked->at(picture.name) == presentFiles;
        }
        copies.add(picture.name, picture.isSequence, replaces);
    }
    return true;
}

// Makes the textures of the scene use the copy.
static void useCopy(const PictureCopies &copies, const Picture &picture)
{
    for (__VN_Elem *user : picture.textures) {
        __VN_LclMap *texture = vn_texture2DOf(user);
        // Looks up the texture's own frame rather than picture.name, as the two can be different
        // frames of one sequence.
        const std::string copy = copies.nameOf(texture->picName, texture->anim == VN_T2D_NUMBERED);
        if (copy.empty()) // renamed already with another frame of its sequence
            continue;
        VN_strSet(&texture->picName, copy.c_str());
        VN_strSet(&texture->fileName, (copy + ".pic").c_str());
        user->dirty |= VN_CHANGED_TEXTURES; // not as new, so the user isn't asked for its name
    }
    const std::string copy = copies.nameOf(picture.name, picture.isSequence);
    snprintf(VN_dBWorkFname, sizeof VN_dBWorkFname, "%s", copy.c_str());
    snprintf(VN_dBWorkFnameExt, sizeof VN_dBWorkFnameExt, "%s.pic", copy.c_str());
    // Takes the old name and the new one, so it runs while picture.name still holds the old one;
    // the record's name follows.
    VN_edPictureElemRename(picture.name.c_str(), copy.c_str());
    if (auto *record = static_cast<glb_map *>(picture.elem->data))
        VN_strSet(&record->name, copy.c_str());
}

// Returns how many couldn't be copied
static size_t copyPictures(OutsidePictures &outside)
{
    auto &[pictures, listTextures, copies] = outside;
    // Stays in effect until the function returns, so it covers the lists as well as the pictures.
    const ReplaceOthersFiles replaceOthers; // the user has agreed
    VN_dialogInProgressOpen("Copying pictures... Please Wait");
    size_t succeeded = 0, failed = 0;
    for (const Picture &picture : pictures) {
        // Counts successful copies only: with four pictures, the third starts at 50 if both
        // earlier ones succeeded, and at 25 if one failed.
        VN_dialogInProgressSet(picture.name.c_str(), float(succeeded) * 100 / float(pictures.size()));
        const bool isCopied = copies.copy(picture.name, picture.isSequence);
        // Textures change only after their files were copied. After a failure they keep the old
        // name, which still leads to the original.
        if (isCopied)
            useCopy(copies, picture);
        (isCopied ? succeeded : failed) += 1;
    }
    for (__VN_Elem *elem : listTextures) {
        __VN_LclMap *texture = vn_texture2DOf(elem);
        // Failures are counted in two ways: copyList can raise the counter itself, and an empty
        // result adds one for the list, whose texture then stays as it was.
        const std::string list = copies.copyList(texture->picName, isInLibrary, &failed);
        if (list.empty()) {
            ++failed;
            continue;
        }
        VN_strSet(&texture->picName, list.c_str());
        elem->dirty |= VN_CHANGED_TEXTURES;
    }
    VN_dialogInProgressClose();
    return failed;
}

void vn_dbListPictures(VN_ElemDict *dict)
{
    // Empties the chapter first, so that repeated calls don't list a picture twice.
    VN_elemlistDispose(&dict->chapters[chapters::pictures], /*keepSelectedNodes=*/0);
    for (glb_map *picture = VN_grafLists[VN_procData->grafIndex].mapList; picture; picture = picture->next)
        if (strcmp(picture->name, vn_noPicture) != 0)
            VN_elemdictAddPicture(dict, picture->name, picture, /*oncePerFile=*/1);
}

void vn_dbUnlistPictures(VN_ElemDict *dict)
{
    // The elements were made with pointers to the records of the map list, so they go before that
    // list is deleted and built anew.
    VN_elemlistDispose(&dict->chapters[chapters::pictures], /*keepSelectedNodes=*/0);
    VN_globalMapListDelete();
    VN_globalMapListBuild();
}

// Decides what is copied. False: the user cancels the save.
static bool planCopies(VN_ElemDict *dict, VN_DbInfo *db, bool selectedOnly, OutsidePictures *outside,
                       Namesakes *asked)
{
    *outside = {{}, {}, PictureCopies(picturesPath(db))};
    size_t count = 0;
    {
        // The selection lasts only for this block, which reads the `selected` flags. It has ended
        // by the time the user is asked.
        std::optional<SelectedScene> selection;
        if (selectedOnly)
            selection.emplace(dict);
        for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::pictures])) {
            if (selectedOnly && !elem->selected)
                continue;
            // Counts pictures in the database and in libraries too, as the question states a
            // total. With five pictures, two of them outside, and one list texture, it reports 6
            // pictures, 3 of them outside.
            ++count;
            const Picture picture = describe(dict, elem);
            const std::string path = vn_picturePath(picture.name) + ".pic";
            if (isIn(db, path))
                outside->copies.keep(picture.name);
            else if (!isInLibrary(path))
                outside->pictures.push_back(picture);
        }
        outside->listTextures = findListTextures(dict, db, selectedOnly);
    }
    const size_t nbOutside = outside->pictures.size() + outside->listTextures.size();
    if (nbOutside == 0)
        return true;

    // The order must match the buttons of the dialog below, whose answer is compared with these
    // values.
    enum { COPY, COPY_ALL, LEAVE, CANCEL_ALL };
    // The standalone renderer asks nothing and copies everything, under free names where a name is
    // taken.
    int answer = COPY_ALL;
    if (!VN_standaloneRenderer) {
        const std::string line = "There are " + std::to_string(count + outside->listTextures.size()) +
                                 " pict. in this scene, " + std::to_string(nbOutside) + " of which are";
        answer = VN_dialogRequest34(line.c_str(), "stored outside databases (current + libraries)",
                                    "Copy them in the database or leave them ?", "Copy", "Copy All", "Leave",
                                    "Cancel All");
    }
    // Only "Copy" asks about each name that is taken; "Copy All" doesn't.
    if (answer == COPY || answer == COPY_ALL)
        return chooseNames(outside, answer == COPY, asked);
    // Empty lists make the caller skip the copying, so after "Leave" the save goes on with the
    // pictures where they are.
    outside->pictures.clear();
    outside->listTextures.clear();
    return answer != CANCEL_ALL;
}

// Returns 0 only if the plan was not carried through, for example because the user cancelled.
// Failed copies are reported in a message, but the result is still 1, so they don't stop the save.
int VN_dbCopyScenePictures(VN_ElemDict *dict, VN_DbInfo *db, int selectedOnly)
{
    vn_dbListPictures(dict);
    OutsidePictures outside;
    // Lives outside the plan, which resets `outside` at its start but must remember what the user
    // was asked about.
    Namesakes asked;
    if (!vn_planUnderLock(db, [&] { return planCopies(dict, db, selectedOnly != 0, &outside, &asked); }))
        return 0;
    size_t failed = 0;
    if (!outside.pictures.empty() || !outside.listTextures.empty()) {
        VN_dbDatabaseCreateAChapter(dict, db, chapters::pictures,
                                    /*noRecord=*/1); // the database may not have it
        failed = copyPictures(outside);
    }
    LockWhenWriting::giveBack(); // the save may ask more questions
    if (failed > 0) {
        const std::string line = "File transfer failed for " + std::to_string(failed) + " pictures!";
        VN_dialogRequest(line.c_str(), "Please verify result", "", "Ok");
    }
    return 1;
}
