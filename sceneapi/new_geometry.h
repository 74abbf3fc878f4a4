#pragma once

#include <utility>
#include <vector>

#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/model/with_model.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/subelement.h"
#include "sceneapi/types.h"

// Makes models from geometry that the caller describes, and gives existing models another geometry

template <class Geometry>
struct qln_GeometryKind {
    VN_ModelType type;
    const char *complaint; // the message for a model of another type
    void (*dispose)(Geometry **);
};

// Calls work(element's record, model) for a model of this type, with the scene made current. The type is checked
// whatever the verification flags say, since each type has other records
template <class Geometry, class Work>
int qln_withModelOf(const QLN_Scene *scene, const QLN_Elem *element, const qln_GeometryKind<Geometry> &kind,
                    Work work)
{
    return qln_withModel(scene, element, [&](__VN_Elem *elem, __VN_Model *model) {
        return model->type == kind.type ? work(elem, model) : VN_error(QLN_ERR_ELEMENT_KIND, kind.complaint);
    });
}

// Calls work(model, geometry) for the geometry that is named; QLN_ERR_NO_GEOMETRY: there is none
template <class Geometry, class Work>
int qln_withGeometry(const QLN_Scene *scene, const QLN_Elem *element, const qln_GeometryKind<Geometry> &kind,
                     VN_GeomType which, int index, Work work)
{
    return qln_withModelOf(scene, element, kind, [&](__VN_Elem *, __VN_Model *model) {
        auto *geometry = static_cast<Geometry *>(QLN_modelGetData(model, which, index));
        return geometry ? work(model, geometry) : VN_error(QLN_ERR_NO_GEOMETRY, "No valid model data.");
    });
}

// make(&status) returns a new geometry, or null with a status.
template <class Geometry, class Make>
int qln_createModelOf(const QLN_Scene *scene, const qln_GeometryKind<Geometry> &kind, QLN_Elem *element,
                      Make make)
{
    return qln_inScene(scene, [&] {
        int status = 0;
        Geometry *geometry = make(&status);
        if (!geometry)
            return status;
        if (qln_elemCreateModel(scene, geometry, kind.type, element))
            return 0;
        kind.dispose(&geometry);
        return VN_error(VN_ERR_INTERNAL, "build/model", __LINE__);
    });
}

template <class Geometry, class Make>
int qln_replaceGeometry(const QLN_Scene *scene, const QLN_Elem *element,
                        const qln_GeometryKind<Geometry> &kind, VN_GeomType which, int index, Make make)
{
    return qln_withModelOf(scene, element, kind, [&](__VN_Elem *, __VN_Model *model) {
        int status = 0;
        Geometry *geometry = make(&status);
        if (!geometry)
            return status;
        status = qln_modelEditSubstituteExtended(model, which, index, geometry);
        if (status)
            kind.dispose(&geometry);
        return status;
    });
}

// Replaces the geometry of all models in `elements`. makeAlike(copies, count) gets copies of all their shapes and
// changes these. Clusters, shapes and envelopes of the models follow.
template <class Geometry, class MakeAlike>
int qln_makeCompatible(const QLN_Scene *scene, int count, const QLN_Elem *elements,
                       const qln_GeometryKind<Geometry> &kind, Geometry *(*copy)(const Geometry *),
                       MakeAlike makeAlike)
{
    return qln_inScene(scene, [&] {
        std::vector<Geometry *> copies;
        const auto copyShapes = [&](__VN_Elem *, const __VN_Model *model) {
            for (int shape = 0; shape < model->nbdef; ++shape) {
                copies.push_back(copy(static_cast<const Geometry *>(model->data[shape])));
                if (!copies.back())
                    return VN_error(VN_ERR_MEMORY, "NURBS");
            }
            return model->nbdef > 0 ? 0 : VN_error(QLN_ERR_NO_GEOMETRY, "No valid model data.");
        };
        int status = 0;
        for (int i = 0; i < count && status == 0; ++i)
            status = qln_withModelOf(scene, &elements[i], kind, copyShapes);
        if (status == 0 && count > 0)
            makeAlike(copies.data(), int(copies.size()));

        size_t next = 0;
        const auto takeShapes = [&](__VN_Elem *, __VN_Model *model) {
            if (const int refused =
                    qln_modelEditSubstituteExtended(model, QLN_GEOM_ORIGINAL, /*index=*/0, copies[next]))
                return refused;
            copies[next++] = nullptr;
            for (int shape = 1; shape < model->nbdef; ++shape)
                VN_modelSubstituteIDefinition(model, shape, std::exchange(copies[next++], nullptr));
            return 0;
        };
        for (int i = 0; i < count && status == 0; ++i)
            status = qln_withModelOf(scene, &elements[i], kind, takeShapes);
        for (Geometry *remaining : copies)
            if (remaining)
                kind.dispose(&remaining);
        return status;
    });
}

// QLN_ERR_ELEMENT_KIND: another type, if models are checked
inline int qln_modelTypeVerify(const QLN_Scene *scene, const QLN_Elem *element, VN_ModelType type,
                               const char *complaint)
{
    if (!qln_verifyFlagGet(QLN_VERIFY_MODELS))
        return 0;
    int actualType = 0;
    if (const int status = QLN_modelGetType(scene, element, &actualType))
        return status;
    return actualType == type ? 0 : VN_error(QLN_ERR_ELEMENT_KIND, complaint);
}

inline bool qln_isSplineType(int type)
{
    return type >= VN_SPLINETYPE_LINEAR && type <= VN_SPLINETYPE_CARDINAL;
}

// Takes the type that a caller wants for a new curve, and sets what depends on it. An unknown type becomes a B-spline
inline void qln_setSplineType(int given, VN_SplineType *type, int32_t *step, float *tension)
{
    *type = qln_isSplineType(given) ? VN_SplineType(given) : VN_SPLINETYPE_BSPLINE;
    if (*type == VN_SPLINETYPE_LINEAR)
        *step = 1;
    if (*type == VN_SPLINETYPE_CARDINAL)
        *tension = 0.5f;
}

struct qln_Points {
    const char *function; // ends in "():"
    const QLN_Scene *scene;
    const QLN_Elem *element;
    int count;
    QLN_SubElem *handles;
};

// The numbers of control vertices, -1 for handles of another kind
inline int qln_pointIndices(const qln_Points &call, int (*verify)(const QLN_Scene *, const QLN_Elem *),
                            int handleKind, int *indices)
{
    if (const int status = qln_refuseNull(
            call.function,
            {{call.scene, "scn:"}, {call.element, "el:"}, {call.handles, "sub_el:"}, {indices, "vtx_idx:"}}))
        return status;

    return qln_inScene(call.scene, [&] {
        if (const int status = verify(call.scene, call.element))
            return status;
        const int status =
            qln_ctrlVertexVerify(call.scene, call.element, handleKind, call.count, call.handles);
        if (status != 0 && status != QLN_ERR_SUBELEMENT)
            return status;
        for (int i = 0; i < call.count; ++i)
            indices[i] = call.handles[i].kind == handleKind ? call.handles[i].index : -1;
        return status;
    });
}
