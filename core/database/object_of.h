#pragma once

#include "core/database/chapters.h"

struct VN_Camera;
struct VN_Expression;
struct VN_Lattice;
struct VN_NamedSelection;
struct VN_SprdSetup;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct __VN_UDF;
struct fcurve;
struct kluster;
struct light;
struct wave_list_struct;
struct VN_HierAnim;
struct __VN_Elem;

// Elements, graph nodes and the steps of update lists hold their objects as void *. These functions return them with
// their types, and null if there is no record or it holds an object of another type:
//
//     if (const __VN_Model *model = vn_modelOf(node))
//         for (const VN_UpdElem &input : inputs)
//             follow(model, vn_curveOf(input));
//
// An element doesn't know its chapter. vn_modelOf(elem) is for those whose chapter is clear, which the sanitized build
// checks (an element of SHAPES holds a model, too); vn_modelOf(elem, chapter) returns null for other chapters
template <class Object, VN_ChapKind... kinds>
struct vn_ObjectOf {
    template <class Record>
    Object *operator()(const Record &record) const
    {
        return vn_objectOf<Object, kinds...>(record); // an overload for each record, declared beside it
    }
    Object *operator()(const __VN_Elem *elem, int chapter) const
    {
        return ((chapter == VN_cid.id[kinds]) || ...) ? (*this)(elem) : nullptr;
    }
    Object *operator()(void *object, VN_GrafType type) const // many functions take an object with its type
    {
        return vn_objectOf<Object, kinds...>(object, type);
    }
};

inline constexpr vn_ObjectOf<__VN_Model, VN_CHAP_MODELS> vn_modelOf;
inline constexpr vn_ObjectOf<VN_Camera, VN_CHAP_CAMERAS> vn_cameraOf;
inline constexpr vn_ObjectOf<light, VN_CHAP_LIGHTS> vn_lightOf;
inline constexpr vn_ObjectOf<__VN_Material, VN_CHAP_MATERIALS> vn_materialOf;
inline constexpr vn_ObjectOf<__VN_LclMap, VN_CHAP_TEXTURES2D> vn_texture2DOf;
inline constexpr vn_ObjectOf<__VN_Texture3D, VN_CHAP_TEXTURES3D> vn_texture3DOf;
inline constexpr vn_ObjectOf<__VN_UDF, VN_CHAP_MATERIAL_SHADERS, VN_CHAP_TEXTURE2D_SHADERS,
                             VN_CHAP_TEXTURE3D_SHADERS, VN_CHAP_VOLUME_SHADERS, VN_CHAP_SHADOW_SHADERS,
                             VN_CHAP_LIGHT_SHADERS, VN_CHAP_CAMERA_SHADERS, VN_CHAP_OUTPUT_SHADERS,
                             VN_CHAP_ENVIRON_SHADERS>
    vn_shaderOf;
inline constexpr vn_ObjectOf<fcurve, VN_CHAP_ANIMATION> vn_curveOf;
inline constexpr vn_ObjectOf<VN_HierAnim, VN_CHAP_ANIMATION, VN_CHAP_STRUCT_KEYS> vn_animationOf;
inline constexpr vn_ObjectOf<VN_Expression, VN_CHAP_EXPRESSIONS> vn_expressionOf;
inline constexpr vn_ObjectOf<wave_list_struct, VN_CHAP_WAVES> vn_waveOf;
inline constexpr vn_ObjectOf<kluster, VN_CHAP_CLUSTERS> vn_clusterOf;
inline constexpr vn_ObjectOf<VN_Lattice, VN_CHAP_LATTICES> vn_latticeOf;
inline constexpr vn_ObjectOf<VN_NamedSelection, VN_CHAP_NSELECTIONS> vn_selectionOf;
inline constexpr vn_ObjectOf<VN_SprdSetup, VN_CHAP_SPREADSHEET_SETUP> vn_spreadsheetOf;
