/*
 * Saves and loads the animation of one cluster as a .cls file, together with the geometry on which
 * its keys are based. The writer puts the geometry first, then the name, the keys and the settings
 * of the cluster and the model. The reader passes a ClusterReader from field to field: the name
 * selects a cluster of the model and gives it empty animation data, and the fields after it fill
 * that data. The name must therefore come before the keys. If the model has no such cluster, the
 * fields are still read, but the cluster's values are dropped.
 */
#include <stdlib.h>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/record_file.h"
#include "core/deform/cluster.h"
#include "core/model/model.h"
#include "core/system/read_file.h"

// The animation of one cluster: fields with a code before each, ending with the code 0. The table before them is for
// the geometry that they contain.

static constexpr uint32_t clusterMagic = 0x5380F637;

// These numbers are stored in files, from FIELD_GEOMETRY as 1 to FIELD_MODEL_MODE as 8, so new
// fields belong at the end.
enum ClusterField : uint16_t {
    FIELD_GEOMETRY = 1,
    FIELD_NAME,
    FIELD_KEYS,
    FIELD_KEY,
    FIELD_ACTIVE,
    FIELD_KIND,
    FIELD_MODEL_ACTIVE,
    FIELD_MODEL_MODE
};

// --- writing

static void writeKeys(RecordWriter &out, const __VN_Model *model, const kluster *cluster)
{
    // The number of keys goes before the keys, so the list is walked twice.
    int count = 0;
    for (const VN_ClusterKey *key = cluster->anim->keys; key; key = key->next)
        ++count;

    out.write<uint16_t>(FIELD_KEYS);
    out.write<int32_t>(count);
    const size_t floats = vn_clusterKeyFloats(model->type);
    for (const VN_ClusterKey *key = cluster->anim->keys; key; key = key->next) {
        // Each key is written with exactly as many points as the cluster has now, because readKey
        // drops keys that have fewer. With 3 floats per point, a key of 4 points in a cluster of 6
        // gives 12 stored floats and 6 zeros; a key of 8 points is cut to 6.
        const int nbStored = std::min(key->nbEntries, cluster->nbPoints);
        out.write<uint16_t>(FIELD_KEY);
        out.write<int32_t>(cluster->nbPoints);
        out.write(key->entries, nbStored * floats);
        for (size_t i = nbStored * floats; i < cluster->nbPoints * floats; ++i)
            out.write<float>(0.0f);
    }
}

static void writeAnimation(RecordWriter &out, const __VN_Model *model, const kluster *cluster)
{
    // The name comes first because readName prepares the places into which the later fields are
    // read. cluster->anim must not be null here.
    out.write<uint16_t>(FIELD_NAME);
    storedText(out, cluster->name);
    writeKeys(out, model, cluster);

    out.write<uint16_t>(FIELD_ACTIVE);
    out.write<int32_t>(cluster->anim->active);
    out.write<uint16_t>(FIELD_KIND);
    out.write<int16_t>(cluster->anim->kind);

    if (const VN_Cluster *modelAnim = model->clusterAnim) {
        out.write<uint16_t>(FIELD_MODEL_ACTIVE);
        out.write<int32_t>(modelAnim->active);
        out.write<uint16_t>(FIELD_MODEL_MODE);
        out.write<int16_t>(modelAnim->mode);
    }
}

int VN_clusterAnimBinaryWrite(const char *name, __VN_Model *model, kluster *cluster)
{
    if (!model || !cluster)
        return 0;
    ElementOutput target(name, ".cls");
    if (!target.file())
        return 0;

    RecordWriter out{{target.file(), VN_versionOutput}};
    VN_dbfileWriteBinHeader(out.file, out.version, int(clusterMagic));
    VN_prototypeBinaryWrite(out.file, out.version);

    const GeometryChunk *chunk = vn_geometryChunk(model->type);
    // A tag of 0 marks types that can't have shapes, so they get no geometry field.
    if (model->orgdef && chunk && chunk->tag) {
        out.write<uint16_t>(FIELD_GEOMETRY);
        chunk->write(out, model->orgdef);
    }
    // Without animation, the file has at most the geometry before its closing 0.
    if (cluster->anim)
        writeAnimation(out, model, cluster);
    out.write<uint16_t>(0);

    return target.keep(out.refused);
}

// --- reading

struct ClusterReader {
    RecordReader &in;
    __VN_Model *model;
    kluster *cluster = nullptr; // the cluster in the model for which the file is read
    // The pointer to which the next key is attached: first the head of the list, then the `next`
    // of the newest key. This keeps the keys in file order without walking the list.
    VN_ClusterKey **end = nullptr;
};

// False: out of memory. If the model doesn't have the cluster, the file is still read to its end.
static bool readName(ClusterReader &reader)
{
    char *name = nullptr;
    storedText(reader.in, name);
    // The name only serves to find the cluster, so it can be freed right after the search.
    kluster *cluster = name && *name ? VN_klusterGetByName(reader.model, name) : nullptr;
    const bool hasName = name && *name;
    free(name);
    if (!hasName)
        return true;

    // The model's settings are replaced even if it doesn't have the cluster, so that the model
    // fields later in the file have a place. An empty name returns earlier and changes nothing.
    VN_clusterDispose(&reader.model->clusterAnim);
    reader.model->clusterAnim = VN_clusterAllocate();
    reader.cluster = cluster;
    if (!cluster)
        return reader.model->clusterAnim != nullptr;

    // The old keys are dropped rather than merged, so reading a file twice doesn't double them.
    VN_clusterDataDispose(&cluster->anim);
    cluster->anim = VN_clusterDataAllocate();
    reader.end = cluster->anim ? &cluster->anim->keys : nullptr;
    return reader.model->clusterAnim && cluster->anim;
}

// A key must contain every point of its cluster. It may contain more, from a time when the cluster was larger.
static bool readKey(ClusterReader &reader)
{
    const VN_ModelType type = reader.model->type;
    const int floats = vn_clusterKeyFloats(type);
    const int32_t points = reader.in.next<int32_t>();
    // The entries are read before it is decided whether the key is used, so the stream is at the
    // next code in either case.
    const std::vector<float> entries = reader.in.array<float>(int64_t(points) * floats);

    kluster *cluster = reader.cluster;
    // A dropped key isn't an error, hence true. This covers keys cut off by the end of the file
    // and keys with too few points.
    if (reader.in.ended || !cluster || !cluster->anim || points < cluster->nbPoints || cluster->nbPoints < 1)
        return true;

    VN_ClusterKey *key = VN_clusterKeyAllocate(cluster->nbPoints, type);
    if (!key)
        return false;
    // Points beyond the cluster's size are left out: of a key with 6 points and 3 floats each, a
    // cluster of 4 points takes the first 12 of 18 floats.
    std::copy_n(entries.begin(), size_t(cluster->nbPoints) * floats, key->entries);
    *reader.end = key;
    reader.end = &key->next;
    ++cluster->anim->nbKeys;
    return true;
}

static bool readKeys(ClusterReader &reader)
{
    const int32_t count = reader.in.next<int32_t>();
    // The check for the end of the file keeps a count that is too large from running on. A field
    // with another code is skipped but uses up one of the count.
    for (int32_t i = 0; i < count && !reader.in.ended; ++i) {
        const uint16_t code = reader.in.next<uint16_t>();
        if (code != FIELD_KEY)
            vn_fileSkipField(reader.in.file, code);
        else if (!readKey(reader))
            return false;
    }
    return true;
}

static bool readField(ClusterReader &reader, uint16_t code)
{
    RecordReader &in = reader.in;
    // Both may be null, for example before the name was read. The cases below then read into a
    // local variable, so that the stream still moves past the value.
    VN_ClusterData *anim = reader.cluster ? reader.cluster->anim : nullptr;
    VN_Cluster *modelAnim = reader.model->clusterAnim;

    switch (code) {
    case FIELD_GEOMETRY:
        // The result is ignored: false means that there was no geometry, which doesn't stop the
        // reading.
        vn_restGeometryRead(in, reader.model);
        return true;
    case FIELD_NAME:
        return readName(reader);
    case FIELD_KEYS:
        return readKeys(reader);
    case FIELD_ACTIVE: {
        int32_t dropped;
        return stored<int32_t>(in, anim ? anim->active : dropped);
    }
    case FIELD_KIND: {
        int16_t dropped;
        return stored<int16_t>(in, anim ? anim->kind : dropped);
    }
    case FIELD_MODEL_ACTIVE: {
        int32_t dropped;
        return stored<int32_t>(in, modelAnim ? modelAnim->active : dropped);
    }
    case FIELD_MODEL_MODE: {
        int16_t dropped;
        return stored<int16_t>(in, modelAnim ? modelAnim->mode : dropped);
    }
    }
    vn_fileSkipField(in.file, code);
    return true;
}

int VN_clusterAnimBinaryRead(const char *name, __VN_Model *model)
{
    if (!model || !model->klusters)
        return 0;
    ElementInput source(name, ".cls");
    if (!source.file())
        return 0;

    OpenRecordFile records(source.file());
    vn_chunkReadVersion = records.version;
    RecordReader &in = records.in;
    // These 4 bytes are taken whether or not a table follows. The table must be loaded before the
    // loop, as the geometry is read with it.
    const uint32_t tag = in.next<uint32_t>();
    vn_fileWasCut |= tag == 0;
    if (tag == vn_tableTag && records.table)
        vn_prototypeBinaryRead(in.file, records.table);

    ClusterReader reader{in, model};
    bool hasMemory = true;
    while (hasMemory) {
        const uint16_t code = in.next<uint16_t>();
        if (code == 0)
            break;
        hasMemory = readField(reader, code);
    }
    // This is also 1 if the model lacks the named cluster; the result doesn't tell whether keys
    // were stored.
    return hasMemory;
}
