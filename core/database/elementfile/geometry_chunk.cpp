/*
 * Finds the tag, reader and writer for one kind of model geometry, so that callers can handle
 * different records through the same function pointers. The templates turn each typed function
 * into that common form at compile time, and a linear search of a constant table then picks the
 * row.
 */
#include "core/database/elementfile/chunks.h"
#include "core/system/fileheader.h"

template <auto Read>
static void *readAs(RecordReader &in, __VN_Model *)
{
    return Read(in);
}

template <auto Read>
static void *readOwned(RecordReader &in, __VN_Model *owner)
{
    return Read(in, owner);
}

template <class Record, int (*Write)(RecordWriter &, Record *)>
static int writeAs(RecordWriter &out, void *geometry)
{
    // The cast is unchecked: `geometry` must be a Record of the kind whose row this writer came
    // from.
    return Write(out, static_cast<Record *>(geometry));
}

const GeometryChunk *vn_geometryChunk(VN_ModelType type)
{
    // Static, so the returned pointer stays valid after the call.
    static constexpr GeometryChunk chunks[] = {
        {VN_MODELTYPE_PATCH, vn_fileTag("PTCH"), readAs<vn_patchBinaryRead>,
         writeAs<VN_Patch, vn_patchBinaryWrite>},
        {VN_MODELTYPE_FACE, vn_fileTag("FACE"), readAs<vn_faceBinaryRead>,
         writeAs<VN_Face, vn_faceBinaryWrite>},
        {VN_MODELTYPE_MESH, vn_fileTag("MESH"), readAs<vn_meshBinaryRead>,
         writeAs<VN_Mesh, vn_meshBinaryWrite>},
        {VN_MODELTYPE_SPLINE, vn_fileTag("SPLN"), readAs<vn_splineBinaryRead>,
         writeAs<VN_Spline, vn_splineBinaryWrite>},
        {VN_MODELTYPE_NURBS_CURVE, vn_fileTag("NCRV"), readAs<vn_nurbsCrvBinaryRead>,
         writeAs<__VN_NurbsCrv, vn_nurbsCrvBinaryWrite>},
        {VN_MODELTYPE_NURBS_SURFACE, vn_fileTag("NSRF"), readAs<vn_nurbsSrfBinaryRead>,
         writeAs<VN_NurbsSrf, vn_nurbsSrfBinaryWrite>},
        {VN_MODELTYPE_META_SYSTEM, 0, readOwned<vn_metaSystemBinaryRead>,
         writeAs<VN_MetaSystem, vn_metaSystemBinaryWrite>},
        {VN_MODELTYPE_METABALL, 0, readOwned<vn_metaballBinaryRead>,
         writeAs<VN_Metaball, vn_metaballBinaryWrite>},
    };

    for (const GeometryChunk &chunk : chunks)
        if (chunk.type == type)
            return &chunk;
    // Kinds without a row end here, so callers must test for null.
    return nullptr;
}
