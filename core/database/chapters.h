#pragma once

#include <stdint.h>

enum VN_ChapKind : int32_t;
enum VN_GrafType : int32_t;
struct VN_ChapIds;
struct VN_ChapInfo;
struct VN_ElemDict;

// The index in a dictionary of each kind of chapter. Use a VN_ChapKind as the index into this array
struct VN_ChapIds {
    int32_t id[33];
};

// The order differs from that of the chapter table, in which dictionaries get their chapters.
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

// The chapters of scene dictionaries, and those of VN_dbed. Written by VN_initDictionaries, VN_cid also by
// QLN_sceneSetCurrent
extern VN_ChapIds VN_cid, VN_dbcid;

// The chapters of scenes by name, as in `relation.chapter == chapters::models`. Each is another name for its number in
// VN_cid.
// clang-format off
namespace chapters
{
inline constexpr const int32_t
    &animation = VN_cid.id[VN_CHAP_ANIMATION],
    &cameras = VN_cid.id[VN_CHAP_CAMERAS],
    &clusters = VN_cid.id[VN_CHAP_CLUSTERS],
    &scenes = VN_cid.id[VN_CHAP_SCENES],
    &pictures = VN_cid.id[VN_CHAP_PICTURES],
    &lattices = VN_cid.id[VN_CHAP_LATTICES],
    &lights = VN_cid.id[VN_CHAP_LIGHTS],
    &materials = VN_cid.id[VN_CHAP_MATERIALS],
    &models = VN_cid.id[VN_CHAP_MODELS],
    &selections = VN_cid.id[VN_CHAP_NSELECTIONS],
    &palettes = VN_cid.id[VN_CHAP_PALETTES],
    &renderPictures = VN_cid.id[VN_CHAP_RENDER_PICTURES],
    &materialShaders = VN_cid.id[VN_CHAP_MATERIAL_SHADERS],
    &texture2DShaders = VN_cid.id[VN_CHAP_TEXTURE2D_SHADERS],
    &texture3DShaders = VN_cid.id[VN_CHAP_TEXTURE3D_SHADERS],
    &volumeShaders = VN_cid.id[VN_CHAP_VOLUME_SHADERS],
    &shadowShaders = VN_cid.id[VN_CHAP_SHADOW_SHADERS],
    &lightShaders = VN_cid.id[VN_CHAP_LIGHT_SHADERS],
    &cameraShaders = VN_cid.id[VN_CHAP_CAMERA_SHADERS],
    &outputShaders = VN_cid.id[VN_CHAP_OUTPUT_SHADERS],
    &environShaders = VN_cid.id[VN_CHAP_ENVIRON_SHADERS],
    &shapes = VN_cid.id[VN_CHAP_SHAPES],
    &vantSetups = VN_cid.id[VN_CHAP_SETUP_VANT],
    &channelSetups = VN_cid.id[VN_CHAP_SETUP_CHANNELS],
    &flockSetups = VN_cid.id[VN_CHAP_SETUP_FLOCK],
    &structKeys = VN_cid.id[VN_CHAP_STRUCT_KEYS],
    &textures2D = VN_cid.id[VN_CHAP_TEXTURES2D],
    &textures3D = VN_cid.id[VN_CHAP_TEXTURES3D],
    &waves = VN_cid.id[VN_CHAP_WAVES],
    &expressions = VN_cid.id[VN_CHAP_EXPRESSIONS],
    &channelDrivers = VN_cid.id[VN_CHAP_CHANNEL_DRIVERS],
    &outsideFiles = VN_cid.id[VN_CHAP_OUTSIDE_DB_FILES],
    &spreadsheets = VN_cid.id[VN_CHAP_SPREADSHEET_SETUP];
}
// clang-format on

// A row of the chapter table
struct VN_ChapInfo {
    const char *name;
    const char *suffix; // without dot; "": no suffix, "all": any suffix
    uint32_t tag;       // four characters; 0: none
};
extern const VN_ChapInfo VN_chapInfo[34]; // the last row is zero

VN_ChapKind vn_chapterKind(int chapter); // -1: the chapter is of no known kind

// The kinds of chapters that hold shaders are consecutive
inline bool vn_isShaderChapter(VN_ChapKind kind)
{
    return kind >= VN_CHAP_MATERIAL_SHADERS && kind <= VN_CHAP_ENVIRON_SHADERS;
}

int VN_chapInfoOffsetFromChapId(int chapter);          // number of the row; -1: no row has this id
const VN_ChapInfo *VN_chapInfoFromChapId(int chapter); // row of the table; null: no row has this id
const char *VN_edGetSuffixFromChapter(int chapter);    // without dot; never null, "???" if no row has this id

// The first chapter with the suffix; "pic" gives PICTURES, "shd" gives MATERIAL_SHADERS
int VN_edGetChapterFromSuffix(VN_ElemDict *dict, const char *suffix);

// onRequest 1: also accepts the chapters that have text files on request only
int VN_dbIsChapterWithAsciiFile(int chapter, int onRequest);
int VN_dbGrafType2Chapter(VN_GrafType type); // MODELS for unknown types

// The type of the element's graph node; 0: the element has no node
VN_GrafType VN_dbChapter2GrafType(int chapter, int index);
