#pragma once

#include <stdint.h>

enum VN_ChapKind : int32_t;
enum VN_GrafType : int32_t;
struct VN_ChapIds;
struct VN_ChapInfo;
struct VN_ElemDict;

// for each kind of chapter its index in a dictionary; copied whole; index it by the enumeration,
// never by a number of one's own
struct VN_ChapIds {
    int32_t id[33];
};

// Not the order of the chapter table, in which dictionaries get their chapters.
enum VN_ChapKind : int32_t {
    VN_CHAP_ANIMATION,
    VN_CHAP_CAMERAS,
    VN_CHAP_CLUSTERS,
    VN_CHAP_SCENES,
    VN_CHAP_PICTURES,
    VN_CHAP_LATTICES,
    VN_CHAP_LIGHTS,
    VN_CHAP_MATERIALS,
    VN_CHAP_MODELS,
    VN_CHAP_NSELECTIONS,
    VN_CHAP_PALETTES,
    VN_CHAP_RENDER_PICTURES,
    VN_CHAP_MATERIAL_SHADERS,
    VN_CHAP_TEXTURE2D_SHADERS,
    VN_CHAP_TEXTURE3D_SHADERS,
    VN_CHAP_VOLUME_SHADERS,
    VN_CHAP_SHADOW_SHADERS,
    VN_CHAP_LIGHT_SHADERS,
    VN_CHAP_CAMERA_SHADERS,
    VN_CHAP_OUTPUT_SHADERS,
    VN_CHAP_ENVIRON_SHADERS,
    VN_CHAP_SHAPES,
    VN_CHAP_SETUP_VANT,
    VN_CHAP_SETUP_CHANNELS,
    VN_CHAP_SETUP_FLOCK,
    VN_CHAP_STRUCT_KEYS,
    VN_CHAP_TEXTURES2D,
    VN_CHAP_TEXTURES3D,
    VN_CHAP_WAVES,
    VN_CHAP_EXPRESSIONS,
    VN_CHAP_CHANNEL_DRIVERS,
    VN_CHAP_OUTSIDE_DB_FILES,
    VN_CHAP_SPREADSHEET_SETUP
};

// of the scene dictionaries and of VN_dbed; written by VN_initDictionaries, VN_cid also by
// QLN_sceneSetCurrent
extern VN_ChapIds VN_cid, VN_dbcid;

// row of the chapter table
struct VN_ChapInfo {
    const char *name;
    const char *suffix; // no dot, "" none, "all" any
    uint32_t tag;       // four characters, 0 none
};
extern const VN_ChapInfo VN_chapInfo[34]; // the last row is zero

VN_ChapKind vn_chapterKind(int chapter); // of a scene's chapter; -1 for one of no known kind

// The kinds of chapters that hold shaders stand side by side
inline bool vn_isShaderChapter(VN_ChapKind kind)
{
    return kind >= VN_CHAP_MATERIAL_SHADERS && kind <= VN_CHAP_ENVIRON_SHADERS;
}

int VN_chapInfoOffsetFromChapId(int chapter);          // the row's number, -1 for an id without one
const VN_ChapInfo *VN_chapInfoFromChapId(int chapter); // table row, null for an id without one
const char *VN_edGetSuffixFromChapter(int chapter);    // without dot; "???" for an id without row, never null

// first chapter with it: "pic" PICTURES, "shd" MATERIAL_SHADERS
int VN_edGetChapterFromSuffix(VN_ElemDict *dict, const char *suffix);

// onRequest 1 counts the chapters of column "on request" too
int VN_dbIsChapterWithAsciiFile(int chapter, int onRequest);
int VN_dbGrafType2Chapter(VN_GrafType type); // MODELS for any unknown type

// type of the element's graph node, 0 without node
VN_GrafType VN_dbChapter2GrafType(int chapter, int index);
