// The picture file that a texture shows, and the search for files that have moved.

#include "core/matter/texture2d.h"

#include <memory>
#include <stdlib.h>
#include <string.h>

#include <string>
#include <string_view>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/dbdir/file_scan.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/matter/picture_path.h"
#include "core/matter/texture2d_types.h"
#include "core/system/errors.h"
#include "core/system/frame_file.h"
#include "core/system/latin.h"
#include "core/system/line_reader.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"

// The stand-in for a picture that can't be found.
static const char standInName[] = "noIcon";

static std::string standIn()
{
    return std::string(VN_resdir ? VN_resdir : "") + "/" + standInName;
}

// The position of the dot in the last part of a path, or npos. Directories may have dots of their own.
static size_t findLastDot(std::string_view path)
{
    const size_t dot = path.rfind('.'), slash = path.rfind('/');
    return dot != path.npos && (slash == path.npos || dot > slash) ? dot : path.npos;
}

// ---- The picture of a frame

char *VN_stripPicExtension(char *text)
{
    static const char blanks[] = " \t\r\n";
    if (!text)
        return nullptr;

    text += strspn(text, blanks);
    size_t length = strlen(text);
    while (length > 1 && strchr(blanks, text[length - 1]))
        --length;
    text[length] = 0;
    if (length >= 4 && strcmp(text + length - 4, ".pic") == 0)
        text[length - 4] = 0;
    return *text ? text : nullptr;
}

static void showStandIn(__VN_LclMap *texture, int frame)
{
    VN_strSet(&texture->fileName, standIn().c_str());
    VN_strSet(&texture->frameName, standIn().c_str());
    vn_printMessage(VN_SEVERITY_ERROR, "Cannot find frame %d in script '%s'. Using default picture.", frame,
                    texture->picName);
}

// A script names one picture a line, beginning with frame 1.
static void readScript(__VN_LclMap *texture, int frame)
{
    if (frame < 1)
        return showStandIn(texture, frame);
    const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(texture->picName), fclose);
    if (!file)
        return;

    LineReader lines(file.get());
    std::string_view line;
    for (int i = 0; i < frame; ++i)
        if (!lines.next(&line))
            return showStandIn(texture, frame);

    std::string text(line);
    const char *name = VN_stripPicExtension(text.data());
    if (!name)
        return showStandIn(texture, frame);
    VN_strSet(&texture->fileName, name);
    VN_strSet(&texture->frameName, name);
}

void VN_setFileName(__VN_LclMap *texture, int frame)
{
    if (!texture)
        return;
    VN_strSet(&texture->fileName, nullptr);
    if (!texture->picName)
        return;

    const std::string_view name = texture->picName;
    switch (texture->anim) {
    case VN_T2D_STILL:
        VN_strSet(&texture->fileName, texture->picName);
        break;
    case VN_T2D_NUMBERED: {
        const std::string numbered =
            std::string(name.substr(0, findLastDot(name))) + "." + std::to_string(frame);
        VN_strSet(&texture->fileName, numbered.c_str());
        break;
    }
    case VN_T2D_SCRIPT:
        readScript(texture, frame);
        break;
    default:
        vn_printMessage(VN_SEVERITY_ERROR, "The texture %s is damaged: its kind of animation is unknown",
                        vn_textureInWords(*texture));
    }
}

// ---- The search

namespace
{

struct Search {
    VN_DbDir *dirs;
    VN_DbInfo *db;
    VN_ElemDict *dict;
    __VN_LclMap *texture;
};

bool exists(const std::string &picture)
{
    return VN_dbCheckFileExistence(vn_frameFile(VN_diskPath(picture + ".pic")).c_str());
}

// Gives the texture a new path, and stores it in the picture's element, too.
void setPicture(__VN_LclMap *texture, __VN_Elem *picture, const std::string &text)
{
    const std::string path = VN_diskPath(text, ".pic");
    VN_strSet(&texture->picName, path.c_str());
    VN_strSet(&texture->fileName, (path + ".pic").c_str());
    if (picture)
        VN_strSet(&picture->listNode->subdir, path.c_str());
}

// Returns the path of a picture in a database, in any directory below its pictures, or "". The top directory is
// searched first: most pictures are there, and it is fast.
std::string findInDatabase(const VN_DbInfo *db, const std::string &name)
{
    const std::string pictures = std::string(db->path ? db->path : "") + "/PICTURES/";
    std::string result;
    const auto lookIn = [&](const std::string &directory) {
        for (const char *version : {"", ".1-0"})
            if (result.empty() && exists(pictures + directory + name + version))
                result = pictures + directory + name + version;
    };

    lookIn("");
    if (result.empty())
        scanFiles({.root = pictures, .recurse = true},
                  [&](const FoundFile &directory) { lookIn(directory.subdir + directory.name + "/"); });
    return result;
}

bool usePictureOfDatabases(const Search &search, __VN_Elem *picture, const std::string &name)
{
    for (int i = 0; search.dirs && i < search.dirs->count; ++i) {
        const VN_DbInfo *db = search.dirs->dbs[i];
        if (!db->valid || !(db->system || db == search.db))
            continue;
        const std::string path = findInDatabase(db, name);
        if (path.empty())
            continue;

        setPicture(search.texture, picture, path);
        // A database without a name is the one that the scene came from, so there is no need for a message.
        if (db->name && strcmp(db->name, vn_unnamedDatabase) != 0)
            vn_printMessage(VN_SEVERITY_WARNING, "The picture %s is taken from the database %s", name.c_str(),
                            db->name);
        return true;
    }
    return false;
}

// The name of a picture file without prefix, version and suffix.
std::string pictureName(const std::string &file)
{
    char *full = VN_dbfilenameAddSuffix(file.c_str(), "pic");
    VN_DbListNode *node = VN_dbScnGetListNode(full, /*extra=*/nullptr, /*cutSuffix=*/1);
    const std::string name = node && node->name ? node->name : "";
    free(full);
    VN_dbListNodeFree(node);
    return name;
}

// The scene's picture elements with that name. They still store the former path if a scene was moved.
std::vector<__VN_Elem *> picturesNamed(VN_ElemDict *dict, const std::string &name)
{
    std::vector<__VN_Elem *> result;
    const int chapter = dict ? VN_elemdictFindListByName(dict, "PICTURES") : -1;
    for (__VN_Elem *elem : vn_liveElements(vn_elemdictChapter(dict, chapter)))
        if (elem->isNew != VN_ELEM_SETTLED && elem->listNode && elem->listNode->name &&
            name == elem->listNode->name)
            result.push_back(elem);
    return result;
}

bool usePictureOfScene(const Search &search, const std::string &file)
{
    const std::vector<__VN_Elem *> pictures = picturesNamed(search.dict, pictureName(file));
    if (usePictureOfDatabases(search, pictures.empty() ? nullptr : pictures.front(), file))
        return true;

    for (__VN_Elem *picture : pictures) {
        const std::string recorded = picture->listNode->subdir ? picture->listNode->subdir : "";
        if (recorded.empty() || !exists(recorded))
            continue;
        setPicture(search.texture, picture, recorded);
        return true;
    }
    return false;
}

bool findPicture(const Search &search)
{
    const std::string name = search.texture->picName;
    if (exists(name)) {
        if (VN_diskPath(name, ".pic") != name)
            setPicture(search.texture, /*picture=*/nullptr, name);
        return true;
    }
    const std::string path = vn_picturePath(name);
    if (path != name && exists(path)) {
        setPicture(search.texture, /*picture=*/nullptr, path);
        return true;
    }
    return usePictureOfScene(search, VN_dbfilenameRemovePath(name.c_str()));
}

// Searches without the suffix that the scene gives, or with a frame number.
bool findUnderOtherNames(const Search &search)
{
    __VN_LclMap *texture = search.texture;
    const std::string name = texture->picName;
    const size_t dot = findLastDot(name);
    if (dot != name.npos)
        VN_strSet(&texture->picName, name.substr(0, dot).c_str());
    else if (texture->anim == VN_T2D_NUMBERED)
        VN_strSet(&texture->picName, (name + "." + std::to_string(VN_frameCurrent)).c_str());
    else
        return false;

    if (*texture->picName && findPicture(search))
        return true;
    VN_strSet(&texture->picName, name.c_str());
    return false;
}

// Whether the texture could show this picture instead of its own
bool wouldShow(const __VN_LclMap &texture, const std::string &picture)
{
    if (texture.anim == VN_T2D_SCRIPT)
        return VN_dbCheckFileExistence(picture.c_str());
    const std::string stem = picture.substr(0, findLastDot(picture));
    return exists(picture) || (texture.anim == VN_T2D_NUMBERED &&
                               (exists(stem + "." + std::to_string(VN_frameCurrent)) || exists(stem + ".1")));
}

} // namespace

void vn_texture2DUseOwnDatabase(const VN_DbInfo *db, VN_ElemDict *dict, __VN_LclMap *texture)
{
    const std::string name = texture && texture->picName ? texture->picName : "";
    const size_t chapter = name.rfind("/PICTURES/");
    if (chapter == name.npos || !db || !db->path)
        return;
    const std::string own = db->path + name.substr(chapter);
    if (own == name || !wouldShow(*texture, own))
        return;

    // Any folder may be called PICTURES, so the path must lead into a database.
    std::string other = name.substr(0, chapter);
    if (!wouldShow(*texture, name) || VN_dbCheckDatabaseExistence(other.data(), dict))
        VN_strSet(&texture->picName, own.c_str());
}

int VN_texture2DVerifyPicturePath(VN_DbDir *dirs, VN_DbInfo *db, VN_ElemDict *dict, __VN_Elem *element,
                                  int recursing, int copyMode)
{
    __VN_LclMap *texture = vn_texture2DOf(element);
    if (!texture || !texture->picName || strcmp(texture->picName, vn_noPicture) == 0)
        return 1;
    if (texture->anim == VN_T2D_SCRIPT)
        return VN_dbCheckFileExistence(texture->picName);
    if (!*texture->picName) {
        if (!copyMode)
            vn_printMessage(VN_SEVERITY_ERROR, vn_noPictureNameMessage, vn_textureInWords(*texture));
        return 0;
    }

    const Search search{dirs, db, dict, texture};
    if (findPicture(search) || (!recursing && findUnderOtherNames(search)))
        return 1;

    const std::string name = texture->picName;
    // The picture is the stand-in of another installation.
    if (VN_dbfilenameRemovePath(name.c_str()) == std::string(standInName)) {
        setPicture(texture, /*picture=*/nullptr, standIn());
        return 1;
    }
    if (!copyMode && texture->anim == VN_T2D_STILL) // frames of a sequence may come later
        vn_printMessage(VN_SEVERITY_ERROR, vn_whyNoPicture(name), name.c_str());
    return 0;
}

int VN_texture2DVerifyTexturePath(VN_DbDir *dirs, VN_ElemDict *dict, __VN_LclMap *texture)
{
    __VN_Elem element;
    VN_elemdictInitElem(&element);
    element.data.object = texture; // a temporary element, which is in no chapter
    return VN_texture2DVerifyPicturePath(dirs, VN_pDbiin, dict, &element, /*recursing=*/0, /*copyMode=*/0);
}
