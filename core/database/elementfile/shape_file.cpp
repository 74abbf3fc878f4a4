#include <stdlib.h>
#include <utility>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/record_file.h"
#include "core/geometry/folded_mesh.h"
#include "core/geometry/patch.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/system/read_file.h"

// A shape file has the keys of one model: its definitions from 1 on. Before them, after a negative number, comes the
// rest geometry on which weighted shapes are based.

static constexpr uint32_t shapeMagic = 0x5380F642;
static constexpr int16_t restWithMode = -2; // the rest geometry follows after the mode of the weights

static const GeometryChunk *shapeChunk(const __VN_Model *model)
{
    const GeometryChunk *chunk = vn_geometryChunk(model->type);
    return chunk && chunk->tag ? chunk : nullptr;
}

static void rememberFile(const char *name, __VN_Model *model)
{
    free(model->shapeFile);
    model->shapeFile = vn_filenameCleanup(name, VN_objectPath);
}

bool vn_restGeometryRead(RecordReader &in, __VN_Model *model)
{
    const GeometryChunk *chunk = shapeChunk(model);
    void *geometry = chunk ? chunk->read(in, model) : nullptr;
    if (!geometry)
        return false;

    if (model->type == VN_MODELTYPE_PATCH)
        VN_patchUpdateSurface(static_cast<VN_Patch *>(geometry));
    std::swap(geometry, model->orgdef);
    if (geometry)
        vn_geometryKind(model->type)->dispose(geometry);
    return true;
}

int VN_shapeBinaryWrite(const char *name, __VN_Model *model)
{
    ElementOutput target(name, ".shp");
    if (!model || !target.file())
        return 0;

    RecordWriter out{{target.file(), VN_versionOutput}};
    VN_dbfileWriteBinHeader(out.file, out.version, int(shapeMagic));
    VN_prototypeBinaryWrite(out.file, out.version);

    if (const GeometryChunk *chunk = shapeChunk(model)) {
        out.write<uint32_t>(chunk->tag);
        if (model->orgdef) {
            out.write<int16_t>(restWithMode);
            out.write<int16_t>(model->shapeWeight);
            chunk->write(out, model->orgdef);
        }
        stored<int16_t>(out, std::max(model->nbdef - 1, 0));
        for (int i = 1; i < model->nbdef; ++i)
            chunk->write(out, model->data[i]);
    }

    if (!target.keep(out.refused))
        return 0;
    rememberFile(name, model);
    return 1;
}

// Meshes share data that is the same in all keys, for example after plotting. Meshes that aren't linked yet don't.
static void *readShape(RecordReader &in, __VN_Model *model, const GeometryChunk *chunk)
{
    void *shape = chunk->read(in, model);
    auto *mesh = model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(shape) : nullptr;
    const bool isKey = model->nbdef > 0; // otherwise this becomes the model's geometry
    if (!mesh || !mesh->edges || mesh->waiting || !isKey)
        return shape;
    const void *last = model->nbdef > 1 ? model->data[model->nbdef - 1] : nullptr;
    VN_Mesh *folded = vn_meshFoldedCopy(mesh, static_cast<const VN_Mesh *>(last));
    if (folded)
        VN_meshDispose(&mesh);
    return folded ? folded : shape;
}

static void readShapes(RecordReader &in, __VN_Model *model, const GeometryChunk *chunk)
{
    int count = in.next<int16_t>();
    if (count < 0) {
        const int16_t mode = count == restWithMode ? in.next<int16_t>() : model->shapeWeight;
        if (vn_restGeometryRead(in, model))
            model->shapeWeight = mode;
        count = in.next<int16_t>();
    }

    const int first = model->nbdef;
    for (int i = 0; i < count && !in.ended; ++i) {
        void *shape = readShape(in, model, chunk);
        if (shape && !VN_modelAddDefinition(model, model->type, shape))
            vn_geometryKind(model->type)->dispose(shape);
    }

    if (!model->orgdef && model->nbdef > std::max(first, 1))
        model->orgdef = vn_geometryKind(model->type)->copy(vn_wholeShape(model, /*shape=*/1));
}

int VN_shapeBinaryRead(const char *name, __VN_Model *model)
{
    ElementInput source(name, ".shp");
    if (!model || !source.file())
        return 0;

    OpenRecordFile records(source.file());
    vn_chunkReadVersion = records.version;

    // The tag is checked first, since the keys of another model would be misread. Models that can't have shapes have a
    // file without a tag.
    RecordReader &in = records.in;
    const GeometryChunk *chunk = shapeChunk(model);
    uint32_t tag = in.next<uint32_t>();
    if (records.table && tag == vn_tableTag) {
        vn_prototypeBinaryRead(in.file, records.table);
        tag = chunk ? in.next<uint32_t>() : 0;
    }

    const bool fits = chunk && tag == chunk->tag;
    vn_fileWasCut |= chunk && tag == 0;
    if (fits)
        readShapes(in, model, chunk);
    rememberFile(name, model);
    return fits || !chunk;
}
