// Reads and writes the files of single elements, for each chapter in its own format.

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <time.h>

#include <string>

#include "core/anim/expression.h"
#include "core/channel/channel.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/element_stream.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/setupfile.h"
#include "core/database/spreadsheet.h"
#include "core/deform/cluster.h"
#include "core/deform/wave.h"
#include "core/kinematics/particle.h"
#include "core/matter/udf.h"
#include "core/model/model.h"
#include "core/system/check.h"
#include "core/system/thread.h"

// Translates between the objects of elements and their files, mostly by handing a path to the
// reader or writer for that kind of object. For cameras, lights and lattices, two templates put a
// header before the binary record and step over it again on reading. Saving enters at
// vn_elemdictSaveElement or vn_elemdictWriteElement; both meet in writeElement, which picks the
// format by the kind of the chapter. Lattices and clusters are stored in a model, so their writers
// first look for that model through the element's relations.
static const int cameraMagic = 0x5380F636, latticeMagic = 0x5380F638, lightMagic = 0x5380F639;

// Writes a file with a header and one binary record.
template <class Write>
static int writeRecordFile(const char *path, int magic, Write write)
{
    // The suffix is empty because the path has one already. The chain stops at the first step that
    // fails, so keep() is reached only after a complete header and record; without it an older
    // file stays.
    ElementOutput output(path, "");
    return output.file() && VN_dbfileWriteBinHeader(output.file(), VN_versionOutput, magic) &&
           write(output.file()) > 0 && output.keep();
}

// Calls read() if the file exists.
template <class Read>
static int readRecordFile(const char *path, Read read)
{
    const ElementInput input(path, "");
    if (!input.file())
        return 0;
    float version;
    // Moves the stream past the header, so that read() starts at the record.
    VN_dbfileReadBinHeader(input.file(), &version, nullptr);
    return read(input.file());
}

__VN_Model *VN_elemdictReadModel(const char *path)
{
    return VN_omodelBinaryRead(path, /*model=*/nullptr, VN_READ_MODEL);
}

// In pipe mode the path is ignored and the model goes into the open stream.
int VN_elemdictWriteModel(const char *path, __VN_Model *model)
{
    return VN_pipedFiles ? VN_fdmodelBinaryWrite(VN_pipe, model, /*markSaved=*/0)
                         : VN_omodelBinaryWrite(path, model, /*markSaved=*/0);
}

// The result is the thread's own camera, overwritten in place, and not a new object that the
// caller could dispose of. It is null only if the file can't be opened, because the lambda returns
// 1 after each read.
VN_Camera *VN_elemdictReadCamera(const char *path)
{
    VN_Camera *camera = VN_procData->camera;
    const int opened = readRecordFile(path, [=](FILE *file) {
        VN_cameraBinaryRead(file, camera);
        return 1;
    });
    return opened ? camera : nullptr;
}

int VN_elemdictWriteCamera(const char *path, VN_Camera *camera)
{
    return writeRecordFile(path, cameraMagic, [=](FILE *file) { return VN_cameraBinaryWrite(file, camera); });
}

light *VN_elemdictReadLight(const char *path)
{
    // Stays null if there is no file, so the pointer alone tells the caller whether a light was
    // read.
    light *read = nullptr;
    readRecordFile(path, [&](FILE *file) { return VN_lightBinaryRead(file, &read); });
    return read;
}

int VN_elemdictWriteLight(const char *path, light *lig)
{
    return writeRecordFile(path, lightMagic, [=](FILE *file) { return VN_lightBinaryWrite(file, lig); });
}

int VN_elemdictReadLattice(const char *path, int branch, __VN_Model *model)
{
    return readRecordFile(path, [=](FILE *file) { return VN_latticeBinaryRead(file, model, branch); });
}

// A null model gives 0 before a file is opened. The value of branch chooses which of the model's
// two lattice arrays is written, and the reader must be given the same value to put the record
// back where it came from.
int VN_elemdictWriteLattice(const char *path, int branch, __VN_Model *model)
{
    return model && writeRecordFile(path, latticeMagic, [=](FILE *file) {
               return branch ? VN_latticeBinaryWrite(file, model->nbBranchLat, model->branchLat)
                             : VN_latticeBinaryWrite(file, model->nbNodeLat, model->nodeLat);
           });
}

__VN_Material *VN_elemdictReadMaterial(const char *path)
{
    return VN_materialReadBinaryFile(path);
}

int VN_elemdictWriteMaterial(const char *path, __VN_Material *material)
{
    return VN_materialWriteBinaryFile(path, VN_versionOutput, material);
}

__VN_LclMap *VN_elemdictReadTexture2D(const char *path)
{
    return VN_textureReadBinaryFile(path);
}

int VN_elemdictWriteTexture2D(const char *path, __VN_LclMap *texture)
{
    return VN_textureWriteBinaryFile(path, VN_versionOutput, texture);
}

__VN_Texture3D *VN_elemdictReadTexture3D(const char *path)
{
    return VN_texture3DReadBinaryFile(path);
}

int VN_elemdictWriteTexture3D(const char *path, __VN_Texture3D *texture)
{
    return VN_texture3DWriteBinaryFile(path, VN_versionOutput, texture);
}

__VN_UDF *VN_elemdictReadShader(const char *path, const char *name, int chapter)
{
    __VN_UDF *shader = VN_udfAllocate();
    // The caller gets either an initialized shader or null. An object that can't be initialized is
    // disposed of here, since nobody else has its address.
    if (shader && VN_udfInitialize(shader, name, path, chapter))
        return shader;
    VN_udfDispose(shader);
    return nullptr;
}

int VN_elemdictWriteShader(const char *path, __VN_UDF *shader, int chapter)
{
    return VN_udfWrite(shader, path, chapter, VN_versionOutput);
}

wave_list_struct *VN_elemdictReadWave(const char *path)
{
    return VN_dbwaveAsciiRead(path);
}

int VN_elemdictWriteWave(const char *path, wave_list_struct *wave)
{
    return VN_dbwaveAsciiWrite(path, wave);
}

int VN_elemdictReadShape(const char *path, __VN_Model *model)
{
    return VN_shapeBinaryRead(path, model);
}

int VN_elemdictWriteShape(const char *path, __VN_Model *model)
{
    return VN_shapeBinaryWrite(path, model);
}

// Text files begin with CLUS, and binary ones never with a "C". One byte can be put back, even into a pipe.
static bool isClusterText(const char *path, bool *exists)
{
    // The path has no suffix here, unlike in the record files above, so it is added.
    const ElementInput input(path, ".cls");
    *exists = input.file();
    if (!input.file())
        return false;
    // An empty file gives EOF, which isn't 'C', and so counts as binary. Putting EOF back has no
    // effect.
    const int first = getc(input.file());
    // In pipe mode the real reader continues on this same stream and has to see the first byte
    // again.
    ungetc(first, input.file());
    return first == 'C';
}

int VN_elemdictReadClusters(const char *path, __VN_Model *model)
{
    bool exists;
    const bool isText = isClusterText(path, &exists);
    // A missing file ends here, because isText is false for it too and would otherwise lead to the
    // binary reader.
    if (!exists)
        return 0;
    return isText ? VN_oclusterAsciiRead(path, model) : VN_clusterAnimBinaryRead(path, model);
}

int VN_elemdictWriteClusters(const char *path, __VN_Model *model, kluster *cluster)
{
    return VN_clusterAnimBinaryWrite(path, model, cluster);
}

int VN_elemdictReadSetup(const char *path)
{
    return vn_sceneSetupLoad(path);
}

int VN_elemdictWriteSetup(const char *path)
{
    return vn_sceneSetupSave(path);
}

void VN_elemdictReadChannelSetup(const char *path)
{
    VN_chnSetupGet(path);
}

int VN_elemdictWriteChannelSetup(const char *path)
{
    return VN_chnSetupSave(path);
}

void VN_elemdictReadParticleSetup(const char *path)
{
    VN_particleSetupGet(path);
}

int VN_elemdictWriteParticleSetup(const char *path)
{
    return VN_particleSetupSave(path);
}

// These relations lead from the model to the element, so the search follows them backwards and
// accepts only elements of the models chapter.
__VN_Model *vn_elemdictOwnerModel(VN_ElemDict *dict, __VN_Elem *elem, int relation)
{
    const __VN_Elem *owner = VN_elemdictFindRelatedElem(dict, elem, VN_BACKWARD, VN_RELGR_PARAM, relation,
                                                        chapters::models, nullptr, nullptr);
    return vn_modelOf(owner);
}

// ---- Writing an element of any chapter

namespace
{

// Relations with node lattices are tried first, then those with branch lattices; the one that
// matches also decides which array of the model is written. An element without a model has nothing
// to write, which counts as success.
bool writeLattice(VN_ElemDict *dict, __VN_Elem *elem, const char *path)
{
    if (__VN_Model *model = vn_elemdictOwnerModel(dict, elem, VN_REL_NODE_LATTICE))
        return VN_elemdictWriteLattice(path, /*branch=*/0, model);
    if (__VN_Model *model = vn_elemdictOwnerModel(dict, elem, VN_REL_BRANCH_LATTICE))
        return VN_elemdictWriteLattice(path, /*branch=*/1, model);
    return true;
}

bool writeAnimation(VN_ElemDict *dict, __VN_Elem *elem, const char *path)
{
    int chapter;
    // The call also sets the chapter that is passed on with the owner.
    __VN_Elem *owner = vn_animFileOwner(dict, elem, &chapter);
    return vn_elemdictWriteAnimFile(dict, path, elem, owner, chapter);
}

bool writeClusters(VN_ElemDict *dict, __VN_Elem *elem, const char *path)
{
    __VN_Model *model = vn_elemdictOwnerModel(dict, elem, VN_REL_MODEL_CLUSTER);
    // Without a model there is nothing to write, and that counts as success.
    return !model || VN_elemdictWriteClusters(path, model, vn_clusterOf(elem));
}

// These elements have no object: VN_elemdictCheckSetupElem sets `data` only to mark them, and this clears it.
bool dropMark(__VN_Elem *elem, bool written)
{
    // The file has been written by now, since arguments are evaluated before the call. The mark is
    // therefore cleared after a failed write as well.
    elem->data = nullptr;
    return written;
}

// base: path without suffix. -1: elements of this chapter have no files of this kind
int writeElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *base, const char *full)
{
    VN_CHECK(vn_hasUsersValues(dict));
    // Writers that add the suffix themselves get base, the others get full. A new case must follow
    // what its writer expects, or the suffix is doubled or lost. The helpers that return bool can
    // only give 0 or 1, which leaves -1 to the default branch.
    switch (vn_chapterKind(chapter)) {
    case VN_CHAP_MODELS:
        return VN_elemdictWriteModel(base, vn_modelOf(elem));
    case VN_CHAP_CAMERAS:
        return VN_elemdictWriteCamera(full, vn_cameraOf(elem));
    case VN_CHAP_LIGHTS:
        return VN_elemdictWriteLight(full, vn_lightOf(elem));
    case VN_CHAP_LATTICES:
        return writeLattice(dict, elem, full);
    case VN_CHAP_MATERIALS:
        return VN_elemdictWriteMaterial(base, vn_materialOf(elem));
    case VN_CHAP_TEXTURES2D:
        return VN_elemdictWriteTexture2D(base, vn_texture2DOf(elem));
    case VN_CHAP_TEXTURES3D:
        return VN_elemdictWriteTexture3D(base, vn_texture3DOf(elem));
    case VN_CHAP_ANIMATION:
        return writeAnimation(dict, elem, base);
    case VN_CHAP_WAVES:
        return VN_elemdictWriteWave(full, vn_waveOf(elem));
    // An element of SHAPES gives access to its model directly, so no search through relations is
    // needed as for lattices and clusters.
    case VN_CHAP_SHAPES:
        return VN_elemdictWriteShape(base, vn_modelOf(elem));
    case VN_CHAP_CLUSTERS:
        return writeClusters(dict, elem, base);
    // The writer gets the whole dictionary, because one file holds the expressions of all
    // elements; elem serves only as the mark.
    case VN_CHAP_EXPRESSIONS:
        return dropMark(elem, VN_elemdictWriteExpressions(full, dict));
    case VN_CHAP_SETUP_VANT:
        return dropMark(elem, VN_elemdictWriteSetup(full));
    case VN_CHAP_SETUP_CHANNELS:
        return dropMark(elem, VN_elemdictWriteChannelSetup(full));
    case VN_CHAP_SETUP_FLOCK:
        return dropMark(elem, VN_elemdictWriteParticleSetup(full));
    case VN_CHAP_SPREADSHEET_SETUP:
        return VN_sprdSetupWrite(full, &VN_ATD, vn_spreadsheetOf(elem), /*skipPredefined=*/1);
    // Shader chapters are recognized by a test instead of a case of their own. What is left has no
    // file format here and gives -1.
    default:
        return vn_isShaderChapter(vn_chapterKind(chapter))
                   ? VN_elemdictWriteShader(full, vn_shaderOf(elem), chapter)
                   : -1;
    }
}

} // namespace

// Builds the second form of the path that writeElement needs: "tmp/ball" with a suffix "abc"
// becomes "tmp/ball.abc". The result is passed on unchanged, so callers must tell -1 from success.
int vn_elemdictWriteElement(VN_ElemDict *dict, int chapter, __VN_Elem *elem, const char *path)
{
    const std::string full = std::string(path) + "." + VN_edGetSuffixFromChapter(chapter);
    return writeElement(dict, chapter, elem, path, full.c_str());
}

int vn_elemdictSaveElement(VN_ElemDict *dict, VN_DbInfo *db, int chapter, __VN_Elem *elem)
{
    const ElementPath path(db, chapter, elem->listNode);

    // A shared element whose file is locked is left unchanged.
    const bool isLocked =
        VN_dbCheckFileExistence(path.full.c_str()) && !(VN_dbGetFileAccess(path.full.c_str()) & S_IWUSR);
    // Returning 1 lets the save go on as if the element had been written. Locked means that the
    // file exists and its owner has no write permission; a file that doesn't exist yet is never
    // locked. Elements that aren't shared go on to the writer even then.
    if (elem->shared && isLocked)
        return 1;

    const int written = writeElement(dict, chapter, elem, path.base.c_str(), path.full.c_str());
    elem->listNode->time = time(nullptr);
    // Turns -1, a chapter without such files, into 1, so that only a failed write gives 0.
    return written != 0;
}
