/*
 * Saves a model hierarchy to a binary file and loads it back, adding the header, version and
 * hierarchy tag around the node records. The write functions that take a name go through a
 * temporary change of the model's name and commit the file before any change marks are cleared.
 * Reading checks the header and the tag, then either builds a new hierarchy or adds shapes to the
 * caller's one, and finally rebuilds envelopes. The three variables below are shared settings that
 * steer these calls.
 */
#include <stdlib.h>
#include <string.h>
#include <utility>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/link_meshes.h"
#include "core/database/elementfile/model_node.h"
#include "core/database/elementfile/record_file.h"
#include "core/database/scenefile.h"
#include "core/deform/envelope.h"
#include "core/model/model.h"

int32_t VN_saveTriMesh;
int32_t VN_saveCurrGeom;
char *VN_objectPath;

static constexpr int generalMagic = 0x5380F634;      // system/fileheader.h
static constexpr uint32_t hierarchyTag = 0x48524348; // "HRCH"

// Makes a name relative to the object path and returns a copy that the caller frees. With the path
// "/db/models", "/db/models/cars/van" gives "cars/van", but "/db/models2/van" stays whole, because
// the character after the prefix is '2' and not '/'.
char *vn_filenameCleanup(const char *name, const char *objectPath)
{
    const size_t length = objectPath ? strlen(objectPath) : 0;
    const bool isBelow = objectPath && strncmp(name, objectPath, length) == 0 && name[length] == '/';
    return strdup(isBelow ? name + length + 1 : name);
}

// --- writing

static int writeFile(RecordWriter &out, __VN_Model *model, bool deformed)
{
    VN_dbfileWriteBinHeader(out.file, out.version, generalMagic);
    VN_prototypeBinaryWrite(out.file, out.version);
    out.write<uint32_t>(hierarchyTag);
    return vn_hierarchyWrite(
        out, model,
        {.children = true, .siblings = false, .deformed = deformed, .triangles = VN_saveTriMesh != 0});
}

// Clears the marks "not saved yet". Shapes and cluster keys have files of their own, so their geometry stays marked.
static void clearChange(__VN_Model *model)
{
    const uint32_t geometry = model->changed & VN_CHANGED_GEOMETRY;
    model->changed = 0;
    if (geometry && (model->nbdef > 1 || model->clusterAnim)) {
        model->changed |= VN_CHANGED_GEOMETRY;
        model->changedHw |= VN_CHANGED_GEOMETRY;
    }
}

// The walk below a model starts with null and doesn't include the top, so the top is cleared
// separately. Its siblings keep their marks.
static void clearChanges(__VN_Model *top)
{
    clearChange(top);
    for (__VN_Model *model = nullptr; (model = VN_modelNextSon(top, model));)
        clearChange(model);
}

static bool writeByName(const char *name, __VN_Model *model, bool markSaved, bool deformed)
{
    ElementOutput target(name, ".hrc");
    if (!model || !target.file())
        return false;

    // The new name is also written to the file, but the model only keeps it if the file is complete.
    char *formerName = model->name;
    if (markSaved)
        model->name = vn_filenameCleanup(name, VN_objectPath);

    RecordWriter out{{target.file(), VN_versionOutput}};
    // The file is committed before the marks are cleared, so a failed save leaves the model marked
    // as changed.
    const bool isWritten = writeFile(out, model, deformed) && target.keep(out.refused);

    if (markSaved && isWritten)
        clearChanges(model);
    // Exactly one of the two names is freed: the former one after success, otherwise the new one,
    // while the former goes back into the model.
    if (markSaved)
        free(isWritten ? formerName : std::exchange(model->name, formerName));
    return isWritten;
}

int VN_omodelBinaryWrite(const char *name, __VN_Model *model, int markSaved)
{
    return writeByName(name, model, markSaved, VN_saveCurrGeom != 0);
}

int modelBinaryWriteCurrent(const char *name, __VN_Model *model, int markSaved)
{
    return writeByName(name, model, markSaved, /*deformed=*/true);
}

// Writes to a file that the caller opened and still owns. For piped files success is judged by the
// stream's error state alone.
int VN_fdmodelBinaryWrite(FILE *file, __VN_Model *model, int markSaved)
{
    if (!file || !model)
        return 0;

    RecordWriter out{{file, VN_versionOutput}};
    const int written = writeFile(out, model, /*deformed=*/false) && !out.refused &&
                        (VN_pipedFiles ? !ferror(file) : out.isComplete());
    if (written && markSaved)
        clearChanges(model);
    return written;
}

// Writes bare node records, without the header and tag that writeFile puts first.
int VN_modelBinaryWriteNode(FILE *file, __VN_Model *model, int children, int siblings, int markSaved,
                            int currentGeometry)
{
    RecordWriter out{{file, VN_versionOutput}};
    const int isComplete = vn_hierarchyWrite(
        out, model, {children != 0, siblings != 0, currentGeometry != 0, VN_saveTriMesh != 0});
    // Covers the same nodes as the writing above: one tree, or also those of the later brothers if
    // siblings were requested.
    for (__VN_Model *node = markSaved ? model : nullptr; node; node = siblings ? node->brother : nullptr)
        clearChanges(node);
    return isComplete && !out.refused;
}

// --- reading

static __VN_Model *readFile(RecordReader &in, __VN_Model *existing)
{
    // A hierarchy allocated here is disposed of on failure. One passed in by the caller is left to
    // the caller, even if it was partly updated.
    __VN_Model *top = existing ? existing : VN_modelAllocate(nullptr);
    if (!top)
        return nullptr;

    bool hasEnvelopes = false;
    if (!vn_hierarchyRead(in, top, existing != nullptr, &hasEnvelopes)) {
        if (!existing)
            vn_hierarchyDispose(&top);
        return nullptr;
    }
    if (hasEnvelopes) {
        // Meshes may have been left for later reading, so this comes before the envelopes are
        // rebuilt from the hierarchy.
        vn_LinkMeshesTogether::now();
        VN_envelopRebuild(top, /*afterLoad=*/1, /*oldFormat=*/in.version < 2.6f);
    }
    return top;
}

// The model matters in the mode VN_READ_SHAPES, where it is required and updated. In other modes
// it is ignored and a new hierarchy is returned.
__VN_Model *VN_fdmodelBinaryRead(FILE *file, __VN_Model *model, int mode)
{
    if (!file)
        return nullptr;
    OpenRecordFile records(file);
    if (records.magic == -1)
        return nullptr;
    vn_chunkReadVersion = records.version;

    const bool update = mode == VN_READ_SHAPES;
    if (vn_readRecordTag(records.in, records.table) != hierarchyTag || (update && !model))
        return nullptr;
    return readFile(records.in, update ? model : nullptr);
}

__VN_Model *VN_omodelBinaryRead(const char *name, __VN_Model *model, int mode)
{
    ElementInput source(name, ".hrc");
    __VN_Model *top = VN_fdmodelBinaryRead(source.file(), model, mode);
    // The file holds the name it was saved under, so a file that was moved or renamed since gets
    // the name it was now opened by.
    if (top && mode == VN_READ_MODEL) {
        free(top->name);
        top->name = vn_filenameCleanup(name, VN_objectPath);
    }
    return top;
}
