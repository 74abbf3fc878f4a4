/*
 * Notices that a surface made by a relation has changed since its last update, and ends that
 * relation. The surfacesOf functions turn an element or an update list into LiveSurface entries,
 * whose notes lie in the data of the relations. The vn_rememberSurfaces functions write digests
 * into these notes after an update; the vn_endEditedRelations functions compare them later through
 * isEdited, which renews the note as it compares. What differs goes to forget, which switches off
 * the nodes and freezes the surface. An edit is found only if a note was taken before it, because
 * an unknown note counts as no edit.
 */
#include "core/construction/live_surface.h"

#include <algorithm>
#include <vector>

#include "core/anim/updlist.h"
#include "core/construction/extrusion.h"
#include "core/construction/four_sided.h"
#include "core/construction/live_trim.h"
#include "core/construction/model_digest.h"
#include "core/construction/revolution.h"
#include "core/construction/skinning.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_frame.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/trim/trim.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/sum_by_batch.h"

// ---- Notes

static vn_SurfaceNote *noteIn(int relation, void *data)
{
    // The relation id decides which type is behind the void pointer, so the data must come from a
    // relation with this very id. Null means that the type keeps no note, and surfacesOf then
    // leaves the surface out.
    switch (relation) {
    case VN_REL_ANIMATED_BOOLEAN:
        return &static_cast<VN_RelAnimBoolData *>(data)->lastNote;
    case VN_REL_EXTRUDED_SURFACE:
        return &static_cast<__VN_ExtrusionData *>(data)->lastNote;
    case VN_REL_REVOLVED_SURFACE:
        return &static_cast<__VN_RevolutionData *>(data)->lastNote;
    case VN_REL_SKINNED_SURFACE:
        return &static_cast<__VN_SkinningData *>(data)->lastNote;
    case VN_REL_FOUR_SIDED_SURFACE:
        return &static_cast<__VN_FourSidedData *>(data)->lastNote;
    case VN_REL_EXTRACTED_CURVE:
        return &static_cast<__VN_ExtractData *>(data)->lastNote;
    case VN_REL_TRIM_OR_PROJECTION:
        return &static_cast<__VN_TrimmingData *>(data)->lastNote;
    default:
        return nullptr;
    }
}

static bool isMadeFromOthers(int relation)
{
    return std::find(std::begin(vn_madeFromOthers), std::end(vn_madeFromOthers), relation) !=
           std::end(vn_madeFromOthers);
}

void *vn_surfaceData(const __VN_Elem *surface, int relation)
{
    const VN_RelList &group = surface->forward.groups[VN_RELGR_GEOM];
    VN_ARelation *first = nullptr;
    for (VN_ARelation &each : vn_relations(group))
        if (each.id == relation) {
            if (each.data)
                return each.data;
            // Kept in case no relation of this type has data: a four-sided patch then receives new
            // data in its first relation.
            if (!first)
                first = &each;
        }
    // A four-sided patch gets its data only here.
    if (!first || relation != VN_REL_FOUR_SIDED_SURFACE)
        return nullptr;
    return first->data = VN_fourSidedDataAllocate();
}

static vn_SurfaceNote *noteOf(const __VN_Elem *elem, int relation)
{
    // With several cuts, the note is in the first trim relation that has data, so all cuts of a
    // surface share one note.
    void *data = vn_surfaceData(elem, relation);
    return data ? noteIn(relation, data) : nullptr;
}

// ---- Shapes: the geometry without its deformers, which change a copy

static uint64_t stateOf(const __VN_Model *surface)
{
    // 0 means that there is no quick state, as for a NURBS surface or a model without geometry.
    // isMeshUnchanged is then false, and the full digest is made.
    return surface->nbdef > 0 && surface->type == VN_MODELTYPE_MESH
               ? vn_meshState(static_cast<VN_Mesh *>(surface->data[0]))
               : 0;
}

// Returns a digest of the normals that the user has set. In the standalone renderer, nothing sets normals, and large
// meshes build their links only when needed.
static uint64_t givenNormalsOf(const VN_Mesh &mesh)
{
    if (VN_standaloneRenderer)
        return 0;
    vn_meshNeedLinks(&mesh);
    constexpr int batchSize = 4096;
    return vn_sumByBatch(mesh.nbVertices, batchSize,
                         [&](int64_t i) { return size_t(vn_givenNormalsDigest(&mesh, int(i), int(i) + 1)); })
        .back();
}

static uint64_t shapeOf(__VN_Model *surface, int relation)
{
    // A solid can consist of several models, so the digest runs over all its parts and a change of
    // one of them counts as an edit.
    const bool isSolid = relation == VN_REL_EXTRUDED_SURFACE || relation == VN_REL_REVOLVED_SURFACE;
    vn_Digest digest;
    for (const __VN_Model *part : isSolid ? vn_solidModels(surface) : std::vector{surface}) {
        // The type counts even for a part without geometry, so that converting an empty part
        // changes the digest, too.
        digest.add(int(part->type));
        if (part->nbdef == 0)
            continue;
        vn_digestGeometry(&digest, part->type, part->data[0]);
        if (part->type == VN_MODELTYPE_MESH)
            digest.add(givenNormalsOf(*static_cast<const VN_Mesh *>(part->data[0])));
    }
    return digest.value();
}

namespace
{
// One surface with one of its relations. It owns nothing: lastNote points into the data of the
// relation and is invalid once the relation has been ended.
struct LiveSurface {
    __VN_Model *model;
    int relation;
    vn_SurfaceNote *lastNote;

    const __VN_Elem *elem() const { return vn_elementOf(model); }
    bool isMeshUnchanged() const
    {
        // Both zeros force a full digest: a shape of 0 is an unknown note, and a state of 0 says
        // nothing about the mesh.
        const uint64_t state = stateOf(model);
        return lastNote->shape && state && state == lastNote->state;
    }
    void note() const
    {
        // The list in braces is evaluated from left to right, so the state is read after shapeOf,
        // which may have built the links of the mesh.
        if (!isMeshUnchanged())
            *lastNote = {shapeOf(model, relation), stateOf(model)};
    }
    bool isEdited() const
    {
        // The old digest is saved first because note() overwrites it. If the note was 7 and the
        // surface now gives 9, the result is true and the note becomes 9, so a second call returns
        // false. A note of 0 is just filled in.
        const uint64_t before = lastNote->shape;
        note();
        return before && before != lastNote->shape;
    }
};
} // namespace

// ---- Finding live surfaces

static std::vector<LiveSurface> surfacesOf(const __VN_Elem *elem)
{
    std::vector<LiveSurface> surfaces;
    __VN_Model *model = elem && elem->deleteState == VN_ELEM_LIVE ? vn_modelOf(elem) : nullptr;
    if (!model || elem->forward.nbGroups <= VN_RELGR_GEOM)
        return surfaces;
    const VN_RelList &group = elem->forward.groups[VN_RELGR_GEOM];
    // A surface cut by two curves has six trim relations, two to the source and two to each curve,
    // but gets one entry.
    int previous = 0; // relations of one type follow each other
    for (VN_ARelation &one : vn_relations(group))
        if (const int relation = one.id; relation != previous && isMadeFromOthers(relation)) {
            previous = relation;
            if (vn_SurfaceNote *lastNote = noteOf(elem, relation))
                surfaces.push_back({model, relation, lastNote});
        }
    return surfaces;
}

static std::vector<LiveSurface> surfacesOfScene()
{
    std::vector<LiveSurface> surfaces;
    for (const __VN_Elem *elem : vn_liveElements(vn_elemdictChapter(vn_currentDict(), chapters::models)))
        for (const LiveSurface &each : surfacesOf(elem))
            surfaces.push_back(each);
    return surfaces;
}

static std::vector<LiveSurface> surfacesOf(const VN_UpdList *list)
{
    std::vector<LiveSurface> surfaces;
    for (int i = 0; list && i < list->count; ++i) {
        const VN_UpdNode &node = list->nodes[i];
        if (node.group != VN_RELGR_GEOM || !isMadeFromOthers(node.relation))
            continue;
        const __VN_Elem *elem = vn_elementAt(vn_currentDict(), node);
        // An element may have other live relations, which have their own nodes. If a surface is
        // listed twice for one relation, both entries share a note, and isEdited is true for the
        // first one at most.
        for (const LiveSurface &each : surfacesOf(elem))
            if (each.relation == node.relation)
                surfaces.push_back(each);
    }
    return surfaces;
}

// ---- The end of a relation

// Ends the relation, and the one that inverts the surface again each time it is made. Nodes of a running evaluation are
// switched off, because their data are freed.
static void forget(__VN_Model *surface, int relation)
{
    VN_ElemDict *dict = vn_currentDict();
    for (const int id : {relation, int(VN_REL_INVERTED_MODEL)}) {
        // The loop runs before the freeze, so that no node in these three lists still points to
        // the data when they are freed. There may be no current list.
        for (VN_UpdList *list : {VN_updListGetCurrent(), &dict->updList, &dict->localUpdList})
            for (int i = 0; list && i < list->count; ++i)
                if (VN_UpdNode &node = list->nodes[i]; node.object == surface && node.relation == id) {
                    node.active = 0;
                    node.data = nullptr;
                }
        VN_edFreezeConstructFromModel(surface, id, /*deleteGenerators=*/0);
    }
}

static void endEdited(const std::vector<LiveSurface> &surfaces)
{
    if (VN_historyActive) // undo restores surfaces as they were made
        return;
    for (const LiveSurface &each : surfaces)
        if (!vn_surfaceFrameAttach(each.elem(), each.relation)) // before the surfaces are built anew
            break;
    // All surfaces are compared before the first relation ends, because forget invalidates the
    // notes to which other entries may point. After that, only the model and the relation id of an
    // entry are used.
    std::vector<LiveSurface> edited;
    std::copy_if(surfaces.begin(), surfaces.end(), std::back_inserter(edited),
                 [](const LiveSurface &each) { return each.isEdited(); });
    for (const LiveSurface &each : edited)
        forget(each.model, each.relation);
    if (edited.size() == 1)
        vn_surfaceMessage(
            ("Relation deleted: you changed " + std::string(edited[0].model->name) + ".").c_str(),
            VN_SEVERITY_WARNING);
    else if (!edited.empty())
        vn_surfaceMessage("Relations deleted: you changed what they had made.", VN_SEVERITY_WARNING);
}

void vn_endEditedRelations()
{
    endEdited(surfacesOfScene());
}

void vn_endEditedRelations(const VN_UpdList *list)
{
    endEdited(surfacesOf(list));
}

static void noteAll(const std::vector<LiveSurface> &surfaces)
{
    for (const LiveSurface &each : surfaces) {
        // Here the present geometry becomes the reference without a comparison, so edits that
        // haven't been checked before are accepted.
        each.note();
        vn_surfaceFrameNote(each.elem(), each.relation);
    }
}

void vn_rememberSurfaces()
{
    noteAll(surfacesOfScene());
}

void vn_rememberSurfaces(const VN_UpdList *list)
{
    noteAll(surfacesOf(list));
}

void vn_rememberSurface(__VN_Model *surface)
{
    // Renews the notes for all live relations of this surface, but unlike noteAll doesn't touch
    // the surface frame.
    for (const LiveSurface &each : surfacesOf(vn_elementOf(surface)))
        each.note();
}
