/*
 * Translates between three numberings of a chapter: its VN_ChapKind, its row in a fixed table of
 * names, suffixes and tags, and its index in a dictionary. VN_elemdictLoadChapters adds a list to
 * the dictionary for each table row and records the index it gets under the kind. The lookups go
 * the other way: they search VN_cid for the index, which gives the kind, and rowOfKind then leads
 * to the row. They therefore need VN_cid to be filled first.
 */
#include "core/database/chapters.h"

#include <stdlib.h>
#include <string.h>

#include "core/database/elemdict.h"
#include "core/database/list_settings.h"
#include "core/system/fileheader.h"

// rowOfKind and asciiOfRow refer to these row numbers, so both must change when a row is inserted
// or moved.
const VN_ChapInfo VN_chapInfo[34] = {
    {"SCENES", "dsc", vn_fileTag("SDSC")},
    {"ANIMATION", "ani", vn_fileTag("SANI")},
    {"CAMERAS", "cam", vn_fileTag("SCAM")},
    {"CLUSTERS", "cls", vn_fileTag("CLUS")},
    {"PICTURES", "pic", 0},
    {"LATTICES", "lat", vn_fileTag("SLAT")},
    {"LIGHTS", "lig", vn_fileTag("SLIG")},
    {"MATERIALS", "mtr", vn_fileTag("SMAT")},
    {"MODELS", "hrc", 0},
    {"NSELECTIONS", "", 0},
    {"PALETTES", "pal", 0},
    {"RENDER_PICTURES", "pic", 0},
    {"SETUP_VANT", "sts", vn_fileTag("SSET")},
    {"SETUP_CHANNELS", "chn", vn_fileTag("SCHN")},
    {"SETUP_FLOCK", "flk", vn_fileTag("SFLK")},
    {"SHAPES", "shp", 0},
    {"STRUCT_KEYS", "key", vn_fileTag("SKEY")},
    {"TEXTURES2D", "txt", vn_fileTag("ST2D")},
    {"TEXTURES3D", "t3D", vn_fileTag("ST3D")},
    {"WAVES", "wav", vn_fileTag("SWAV")},
    {"EXPRESSIONS", "exp", 0},
    {"MATERIAL_SHADERS", "shd", vn_fileTag("SHAT")},
    {"SHADOW_SHADERS", "shd", vn_fileTag("SHAD")},
    {"VOLUME_SHADERS", "shd", vn_fileTag("SHVL")},
    {"TEXTURE2D_SHADERS", "shd", vn_fileTag("SHT2")},
    {"TEXTURE3D_SHADERS", "shd", vn_fileTag("SHT3")},
    {"LIGHT_SHADERS", "shd", vn_fileTag("SHIG")},
    {"CAMERA_SHADERS", "shd", vn_fileTag("SHAM")},
    {"OUTPUT_SHADERS", "shd", vn_fileTag("SHUT")},
    {"ENVIRON_SHADERS", "shd", vn_fileTag("SHNV")},
    {"CHANNEL_DRIVERS", "", 0},
    {"OUTSIDE_DB_FILES", "all", 0},
    {"SPREADSHEET_SETUP", "spd", 0},
    {nullptr, nullptr, 0},
};

static const int nbKinds = 33;

// The row of each VN_ChapKind in VN_chapInfo.
static const int8_t rowOfKind[nbKinds] = {1,  2,  3,  0,  4,  5,  6,  7,  8,  9,  10, 11, 21, 24, 25, 23, 22,
                                          26, 27, 28, 29, 15, 12, 13, 14, 16, 17, 18, 19, 20, 30, 31, 32};

static constexpr char TEXT = '2', TEXT_ON_REQUEST = '1'; // any other character: only in binary files

// How the elements of each row are stored, by one of these characters
static const char asciiOfRow[nbKinds + 1] = "211001111000222011122222222222002";

// Until VN_elemdictLoadChapters fills them, all ids are zero, and a search for chapter 0 would
// stop at the first kind, VN_CHAP_ANIMATION.
VN_ChapIds VN_cid, VN_dbcid;

VN_ChapKind vn_chapterKind(int chapter)
{
    for (int kind = 0; kind < nbKinds; ++kind)
        if (VN_cid.id[kind] == chapter)
            return VN_ChapKind(kind);
    // The enum has a fixed underlying type, so it can hold -1 although no enumerator has this
    // value. Test for it before using the result as an index.
    return VN_ChapKind(-1);
}

// Finds the kind that has this id, then maps it to a row: the id of VN_CHAP_MATERIAL_SHADERS, kind
// 12, gives row 21.
int VN_chapInfoOffsetFromChapId(int chapter)
{
    // Named selections have no files, so they must never be found by a row of the table.
    for (int kind = 0; kind < nbKinds; ++kind)
        if (kind != VN_CHAP_NSELECTIONS && VN_cid.id[kind] == chapter)
            return rowOfKind[kind];

    return -1;
}

const VN_ChapInfo *VN_chapInfoFromChapId(int chapter)
{
    const int row = VN_chapInfoOffsetFromChapId(chapter);
    return row < 0 ? nullptr : &VN_chapInfo[row];
}

const char *VN_edGetSuffixFromChapter(int chapter)
{
    const VN_ChapInfo *info = VN_chapInfoFromChapId(chapter);
    return info ? info->suffix : "???";
}

int VN_edGetChapterFromSuffix(VN_ElemDict *dict, const char *suffix)
{
    if (!dict || !suffix)
        return -1;

    // The dictionary only limits the loop. The suffixes are found through VN_cid, so the
    // dictionary must number its chapters the same way.
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (strcmp(VN_edGetSuffixFromChapter(chapter), suffix) == 0)
            return chapter;

    return -1;
}

int VN_dbIsChapterWithAsciiFile(int chapter, int onRequest)
{
    const int row = VN_chapInfoOffsetFromChapId(chapter);
    // The row is tested first because -1 must not index the string. SCENES, row 0, has '2' and is
    // accepted in any case; LIGHTS, row 6, has '1' and needs onRequest.
    return row >= 0 && (asciiOfRow[row] == TEXT || (asciiOfRow[row] == TEXT_ON_REQUEST && onRequest));
}

void VN_elemdictLoadChapters(VN_ElemDict *dict, VN_ChapIds *ids, int isScene)
{
    // Going by row adds the lists in the order of the table, while each id is stored by kind: row
    // 0, SCENES, fills id[3].
    for (int row = 0; row < nbKinds; ++row)
        for (int kind = 0; kind < nbKinds; ++kind)
            if (rowOfKind[kind] == row)
                ids->id[kind] = VN_elemdictAddList(dict, VN_chapInfo[row].name);

    dict->chapters[ids->id[VN_CHAP_NSELECTIONS]].kind = VN_STORED_NOWHERE;
    dict->chapters[ids->id[VN_CHAP_CHANNEL_DRIVERS]].kind = VN_STORED_NOWHERE;
    dict->chapters[ids->id[VN_CHAP_OUTSIDE_DB_FILES]].kind = VN_STORED_OUTSIDE;

    // Scenes are sorted by name. Databases are sorted by date, except for their pictures.
    dict->isSceneDictionary = isScene;
    VN_ListSettings *byName = isScene ? &dict->list : &dict->pictureLists;
    byName->listSortKey = VN_ELM_FULL_NAME;
    byName->listSortAscending = 1;
    if (!isScene)
        dict->list.listLayout = VN_LIST_FULL;

    for (int chapter = 0; chapter < dict->nbChapters; ++chapter) {
        // Each chapter owns a heap copy of its suffix, so the old one is freed before it is
        // replaced. The lookup uses VN_cid even if `ids` is another set.
        free(dict->chapters[chapter].suffix);
        dict->chapters[chapter].suffix = strdup(VN_edGetSuffixFromChapter(chapter));
    }
}
