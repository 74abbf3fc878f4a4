/*
 * Rebuilds a model hierarchy from nested node records, using an explicit stack instead of
 * recursion. The main loop takes one field code at a time: it closes the current node, opens a
 * child or sibling, or passes the code on to the field readers, and it skips a field that none of
 * them knows. Fields build on earlier ones: the type decides how geometry is read, a cluster sets
 * the number of its data lists, and the transformation supplies defaults for the rest pose. An
 * update run goes through an existing hierarchy to add shapes, and still reads the fields it drops
 * so that the file position stays right.
 */
#include <stdlib.h>
#include <string.h>
#include <utility>

#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/link_meshes.h"
#include "core/database/elementfile/model_node.h"
#include "core/database/elementfile/records.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/metaball.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "core/system/parallel.h"

// A node whose record isn't finished. The type from the file is kept apart from the model's own,
// because an update leaves the model's type alone and readGeometry has to compare the two.
struct OpenNode {
    __VN_Model *model;
    const uint16_t *codes; // the codes that follow; null: codes are in the file
    VN_ModelType type;     // the type in the file
};

// State of one run over a hierarchy. The envelope mark gathers over the nodes and is handed to the
// caller at the end.
struct HierarchyReader {
    RecordReader &in;
    bool isUpdate;
    bool hasEnvelopes = false;
    std::vector<OpenNode> openNodes = {}; // the nodes from the top to the current one
};

// --- geometry

static VN_ModelType readType(RecordReader &in)
{
    const int type = in.next<int16_t>();
    // A number outside the known range becomes the null type, so a damaged file can't put an
    // invalid value into the enumeration.
    const bool isKnown = type >= VN_MODELTYPE_WRAPPER && type <= VN_MODELTYPE_NURBS_SURFACE;
    return isKnown ? VN_ModelType(type) : VN_MODELTYPE_NULL;
}

// Releases geometry that no model took over. The type must be the one it was read as, since the
// pointer itself doesn't tell; what is neither a listed kind nor a metaball is treated as a meta
// system.
static void disposeGeometry(VN_ModelType type, void *geometry)
{
    if (const vn_GeometryKind *kind = vn_geometryKind(type)) {
        kind->dispose(geometry);
    } else if (type == VN_MODELTYPE_METABALL) {
        auto *ball = static_cast<VN_Metaball *>(geometry);
        VN_metaballDispose(&ball);
    } else {
        auto *system = static_cast<VN_MetaSystem *>(geometry);
        VN_metaSystemDispose(&system);
        free(geometry);
    }
}

static void readGeometry(RecordReader &in, __VN_Model *model, VN_ModelType type, bool isUpdate)
{
    const GeometryChunk *chunk = vn_geometryChunk(type);
    void *geometry = nullptr;
    // Reading may be put off for the first geometry of a mesh in a new hierarchy. If that isn't
    // possible the result is null and the mesh is read at once below.
    if (type == VN_MODELTYPE_MESH && model->type == type && model->nbdef == 0 && !isUpdate)
        geometry = vn_meshBinaryReadLater(in, model);
    if (!geometry && chunk)
        geometry = chunk->read(in, model);
    if (!geometry)
        return;

    // An update adds shapes, which must have the model's type. Metaballs can't have shapes.
    const bool fits = model->type == type && (model->nbdef == 0 || (isUpdate && chunk->tag));
    // Geometry that doesn't fit was still read, to move past it, and is released here. For
    // example, a second mesh in a node with nbdef 1 is dropped in a normal read but added as a
    // shape in an update. Pending links must forget it first, or they would keep a pointer to
    // freed memory.
    if (!fits || !VN_modelAddDefinition(model, type, geometry)) {
        vn_LinkMeshesTogether::forget(geometry);
        disposeGeometry(type, geometry);
    }
}

// --- appearance

static void wrapTextures(__VN_Model *model, __VN_Material *material)
{
    for (__VN_LclMap *texture = material->texture2D; texture; texture = texture->next)
        VN_txt2dSetWrap(model, texture);
}

void vn_readMaterialDispose(__VN_Model *model, __VN_Material *material)
{
    if (!material)
        return;

    VN_txt3dFree(/*model=*/nullptr, material->texture3D);
    // Cleared so that the disposal of the material doesn't meet the freed texture again.
    material->texture3D = nullptr;
    // VN_materialDispose gets the address of the pointer and may change it, so the block is
    // remembered for the final free.
    __VN_Material *record = material;
    VN_materialDispose(model, &material);
    free(record);
}

static void readMaterials(RecordReader &in, __VN_Model *model, bool isUpdate)
{
    const int count = in.next<int16_t>();

    GrowingRow<__VN_Material *> materials{count};
    // The end of the file also stops the loop, so a large count in a cut-off file doesn't create
    // thousands of default materials. A negative count reads nothing.
    while (materials.count < count && !in.ended) {
        __VN_Material *material = vn_recordFollows(in) ? vn_materialBinaryRead(in) : nullptr;
        // Polygons refer to materials by their index, so a missing one is replaced by a default material.
        if (!material)
            material = VN_materialAllocate();
        if (!material || !materials.add(material))
            break;
    }

    // Materials that the model can't take have no other owner, so they are freed along with their
    // array. A repeated field ends here too: the first set stays.
    if (isUpdate || model->mtrl) {
        for (int64_t i = 0; i < materials.count; ++i)
            vn_readMaterialDispose(/*model=*/nullptr, materials.items[i]);
        free(materials.items);
        return;
    }
    for (int64_t i = 0; i < materials.count; ++i)
        wrapTextures(model, materials.items[i]);
    // The array itself passes to the model and isn't freed here.
    model->mtrl = materials.items;
    model->nbMtrl = int32_t(materials.count);
}

// An update keeps the model's own textures.
static void readTextures2d(RecordReader &in, __VN_Model *model, bool isUpdate)
{
    __VN_LclMap *read = nullptr;
    const int count = vn_texturesBinaryRead(in, &read);
    if (isUpdate) {
        while (read) {
            // The head moves on before the disposal, because the next link is gone afterwards.
            __VN_LclMap *texture = std::exchange(read, read->next);
            VN_txt2dDispose(/*model=*/nullptr, &texture);
        }
        return;
    }

    for (__VN_LclMap *texture = read; texture; texture = texture->next)
        VN_txt2dSetWrap(model, texture);
    // New textures go to the end of the list, so a repeated field adds to the earlier ones, unlike
    // with materials. The current texture is set if there was none.
    __VN_LclMap **end = &model->txt;
    while (*end)
        end = &(*end)->next;
    *end = read;
    model->nbTxt += count;
    if (!model->gTxt)
        model->gTxt = model->txt;
}

static void readTextures3d(RecordReader &in, __VN_Model *model, bool isUpdate)
{
    __VN_Texture3D *read = nullptr;
    vn_textures3DBinaryRead(in, &read);
    // A model keeps the first solid textures it gets; a later list is freed.
    if (isUpdate || model->txt3D)
        VN_txt3dFree(/*model=*/nullptr, read);
    else
        model->txt3D = read;
}

// --- dynamics, skeletons and envelopes

static void readInvKin(RecordReader &in, __VN_Model *model)
{
    VN_invKinDispose(&model->invKin);
    model->invKin = VN_invKinReadBinaryChunk(in.file);
}

static void readDynamics(RecordReader &in, __VN_Model *model)
{
    if (in.next<int16_t>() != 1)
        return;
    in.next<int16_t>(); // always 0
    // Releases the properties of an earlier field, so that a repeated one replaces them.
    free(model->phyProps);
    model->phyProps = dynamatterReadBinaryChunk(in);
}

static void readChainSettings(RecordReader &in, __VN_Model *model)
{
    if (in.next<int16_t>() != 1 || model->chnVars)
        return;
    // The field says just that settings exist; no values are read for them here.
    model->chnVars = VN_dynachnvarAllocate(vn_modelIsChainRoot(model));
    if (!model->kineInfo)
        model->kineInfo = VN_modelKineStateAllocate();
}

static void readEnvelope(HierarchyReader &reader, __VN_Model *model, bool oldForm)
{
    RecordReader &in = reader.in;
    model->envRole = in.next<int16_t>();
    // A role alone marks the hierarchy, even if no envelope data follows, so that the caller
    // rebuilds the envelopes.
    reader.hasEnvelopes |= model->envRole != VN_ENV_NONE;
    if (in.next<int16_t>() != 1)
        return;

    reader.hasEnvelopes = true;
    VN_envelopInfoDispose(&model->envInfo);
    VN_Vector restRotation = {};
    model->envInfo =
        oldForm ? VN_oEnvelopReadBinaryChunk(in.file, &restRotation) : vn_envelopBinaryRead(in, model);

    // The oldest form contains only the rotation at rest.
    if (oldForm && model->envInfo && !model->envRest &&
        (model->envRest = static_cast<envsrt *>(VN_malloc(sizeof(envsrt)))))
        *model->envRest = {model->scal, restRotation, model->trans};
}

// Old files have one field for the role of a model and the data that belongs to it.
static void readOldRole(RecordReader &in, __VN_Model *model)
{
    model->role = in.next<int16_t>();
    if (model->role == VN_ALGO_CHAIN) {
        readInvKin(in, model);
    } else if (model->role == VN_ALGO_DYN_CHAIN || model->role == VN_ALGO_DYN_MODEL) {
        VN_odynamicReadBinaryChunk(in.file, model);
        // Changed after the data was read, since the reader is chosen by the old role. Dynamics no
        // longer count as a role: a dynamic chain becomes a plain chain and a dynamic model has
        // none.
        model->role = model->role == VN_ALGO_DYN_CHAIN ? VN_ALGO_CHAIN : VN_ALGO_NONE;
    } else {
        constexpr int codeWithLength = 0xFFFF; // its high byte: the data begins with a length
        vn_fileSkipField(in.file, codeWithLength);
    }
}

static void readShear(RecordReader &in, __VN_Model *model, bool isUpdate)
{
    // The field starts with its length in bytes. For example, 84 bytes give 21 numbers and so 3
    // items of 7: the first is the model's current shear, the other 2 become keys. Numbers left
    // over at the end that don't fill an item are ignored.
    const std::vector<float> numbers = in.array<float>(in.next<int32_t>() / int32_t(sizeof(float)));
    std::vector<VN_CompInfoItem> items;
    constexpr size_t keySize = 7; // a frame and two vectors
    for (size_t i = 0; i + keySize <= numbers.size(); i += keySize) {
        const float *n = &numbers[i];
        items.push_back({int32_t(n[0]), {n[1], n[2], n[3]}, {n[4], n[5], n[6]}});
    }
    if (isUpdate || items.empty())
        return;

    model->flags |= VN_MARK_COMPENSATED;
    model->cComp[0] = items[0].deltaY;
    model->cComp[1] = items[0].deltaZ;
    vn_classicSetShearKeys(model, items.data() + 1, int(items.size()) - 1);
}

static void readRestPose(RecordReader &in, __VN_Model *model)
{
    if (in.next<int16_t>() != 1)
        return;

    // Starts from the model's own transformation, so a part that isn't filled from the file keeps
    // a usable value.
    envsrt rest = {model->scal, model->vrot, model->trans};
    stored<VN_Vector>(in, rest.scaling);
    stored<VN_Vector>(in, rest.rotation);
    stored<VN_Vector>(in, rest.translation);
    if (!model->envRest)
        model->envRest = static_cast<envsrt *>(VN_malloc(sizeof(envsrt)));
    if (model->envRest)
        *model->envRest = rest;
}

// --- user data

// Reads user data with tags of four letters. Since 3.5 they begin with an underscore, except for custom effects.
static void readShortUserData(RecordReader &in, __VN_Model *model)
{
    // Everything from the first node with a tag onwards is replaced by the list in the file. The
    // untagged nodes before it stay in front.
    __VN_UserNode **end = &model->userData;
    while (*end && !(*end)->tag) // matrices of an old envelope, which were just read
        end = &(*end)->next;
    VN_userDataDispose(end);

    const int count = in.next<int16_t>();
    for (int i = 0; i < count && !in.ended; ++i) {
        // The rest of the array is zero, so the text ends after the four letters whether it is
        // used with or without the underscore.
        char tag[6] = {'_'};
        in.read(tag + 1, 4);
        // Version 3.5 itself is still below this limit: there "ABCD" becomes "_ABCD", while in
        // version 3.6 it stays "ABCD". The comparison uses double because the limit isn't a round
        // number.
        const bool isRenamed = double(in.version) < 3.50009 && !vn_isEffectTag(tag + 1);

        int64_t size;
        char *data = in.block<char>(in.next<int32_t>(), &size);
        __VN_UserNode *node = in.ended ? nullptr : vn_newUserNode(isRenamed ? tag : tag + 1, /*kind=*/1);
        // Without a node nobody owns the data, so it is freed. The nodes already linked stay with
        // the model.
        if (!node) {
            free(data);
            return;
        }
        node->data = data;
        node->size = int32_t(size);
        *end = node;
        end = &node->next;
    }
}

// Picks the pair of model fields for points or for polygons, so that the same code serves both.
// The two belong together: the array of lists has as many entries as the cluster has points.
struct Subelements {
    kluster *__VN_Model::*cluster;
    __VN_UserNode **__VN_Model::*chains;
};

static constexpr Subelements pointData = {&__VN_Model::vrtUserKl, &__VN_Model::vrtUserData};
static constexpr Subelements polygonData = {&__VN_Model::polUserKl, &__VN_Model::polUserData};

static void readSubelements(RecordReader &in, __VN_Model *model, Subelements which, int indexesPerPoint)
{
    // Both go at once, since lists sized for the old cluster wouldn't match the new one.
    VN_subelUserDataDispose(&(model->*which.cluster), &(model->*which.chains));
    model->*which.cluster = vn_subelementsBinaryRead(in, indexesPerPoint);
}

// Creates one list for each entry of the cluster, whatever number the file contains.
static void readSubelementData(RecordReader &in, __VN_Model *model, Subelements which)
{
    if (in.next<int32_t>() <= 0)
        return;
    const int32_t count = in.next<int32_t>();

    const kluster *cluster = model->*which.cluster;
    // The array is sized by the cluster and not by the file. With 10 entries and 12 lists in the
    // file, lists 10 and 11 are read and freed at once; with 8 lists, the last two entries stay
    // null. Without a cluster, all lists are dropped.
    const int room = cluster ? cluster->nbPoints : 0;
    __VN_UserNode **&chains = model->*which.chains;
    if (!chains && room > 0 && count > 0)
        chains = static_cast<__VN_UserNode **>(VN_calloc(room, sizeof(__VN_UserNode *)));

    for (int32_t i = 0; i < count && !in.ended; ++i) {
        __VN_UserNode *dropped = nullptr;
        vn_userDataRead(in, chains && i < room ? &chains[i] : &dropped);
        VN_userDataDispose(&dropped);
    }
}

// --- the record

// Fields that an update doesn't change: names, types, transformations.
static bool identityField(RecordReader &in, int code, OpenNode &node, bool isUpdate)
{
    __VN_Model *model = node.model;
    VN_Vector dropped;

    switch (code) {
    case 1: {
        char *name = nullptr;
        storedText(in, name);
        // After the swap the variable holds the model's former name, so the free below releases
        // whichever name isn't used.
        if (!isUpdate && name)
            std::swap(name, model->name);
        free(name);
        return true;
    }
    case 2:
        node.type = readType(in);
        // Data that was read for one type can't be used for another.
        if (!isUpdate && model->nbdef == 0 && !model->klusters && !model->vrtUserKl)
            model->type = node.type;
        return true;
    case 4:
        return stored<VN_Vector>(in, isUpdate ? dropped : model->scal);
    case 5:
        stored<VN_Vector>(in, isUpdate ? dropped : model->vrot);
        // The matrix is derived from the angles and has to follow each change of them.
        if (!isUpdate)
            VN_matrixXyzRotation(&model->vrot, model->mrot);
        return true;
    case 6:
        return stored<VN_Vector>(in, isUpdate ? dropped : model->trans);
    case 0x0821: {
        float turns[2] = {};
        // Copied only if both numbers could be read, so the model never gets half a pair.
        if (in.read(turns, 2) && !isUpdate)
            std::copy_n(turns, 2, model->pathParam);
        return true;
    }
    case 12: {
        const int16_t kind = in.next<int16_t>();
        if (!isUpdate)
            model->shapeInterp = kind == -1 ? 0 : kind;
        return true;
    }
    }
    return false;
}

// Handles one field and tells whether the code was known. After false nothing of the field's data
// was read, so the caller can still skip it.
static bool nodeField(HierarchyReader &reader, int code, OpenNode &node)
{
    RecordReader &in = reader.in;
    __VN_Model *model = node.model;

    constexpr bool oldForm = true;
    switch (code) {
    case 3:
        readGeometry(in, model, node.type, reader.isUpdate);
        return true;
    case 7:
        readMaterials(in, model, reader.isUpdate);
        return true;
    case 8:
        readTextures2d(in, model, reader.isUpdate);
        return true;
    case 9:
        readTextures3d(in, model, reader.isUpdate);
        return true;
    case 13:
        readOldRole(in, model);
        return true;
    case 14:
        readDynamics(in, model);
        return true;
    case 15:
        readEnvelope(reader, model, oldForm);
        return true;
    case 16:
        return stored<int16_t>(in, model->role);
    case 17:
        readEnvelope(reader, model, !oldForm);
        return true;
    case 18:
        readChainSettings(in, model);
        return true;
    case 19:
        if (in.next<int16_t>() == 1)
            dynajntpropReadBinaryChunk(in, model);
        return true;
    case 20:
        if (in.next<int16_t>() == 1)
            readInvKin(in, model);
        return true;
    case 21:
        for (int remaining = in.next<int16_t>(); remaining > 0 && !in.ended; --remaining)
            vn_klusterBinaryRead(in, model);
        return true;
    case 22:
        readShortUserData(in, model);
        return true;
    case 23:
        return stored<int16_t>(in, model->renderFlags);
    case 24:
        return stored<int16_t>(in, model->renderMode);
    case 25:
        readRestPose(in, model);
        return true;
    case 0x1A:
    case 0x041A:
        return stored<float>(in, model->matte);
    case 0x1B:
    case 0x021B:
        return stored<int16_t>(in, model->matteMode);
    case 0xFF1C:
        vn_userDataBlockRead(in, &model->userData);
        return true;
    case 0xFF1D:
        // The number of indexes depends on the model's type, so the type must be known by now.
        // This is why the type field has no effect on the model once point data exists.
        readSubelements(in, model, pointData, model->type == VN_MODELTYPE_FACE ? 2 : 1);
        return true;
    case 0xFF1E:
        readSubelementData(in, model, pointData);
        return true;
    case 0xFF1F:
        readSubelements(in, model, polygonData, /*indexesPerPoint=*/1);
        return true;
    case 0xFF20:
        readSubelementData(in, model, polygonData);
        return true;
    case 0xFF22:
        readShear(in, model, reader.isUpdate);
        return true;
    }
    return identityField(in, code, node, reader.isUpdate);
}

// Reads a single field outside the main loop, with a temporary reader. Its envelope mark is lost,
// and an unknown code isn't skipped.
void vn_modelFieldRead(RecordReader &in, int code, __VN_Model *model)
{
    HierarchyReader reader{in, false};
    OpenNode node = {model, nullptr, model->type};
    nodeField(reader, code, node);
}

// --- the hierarchy

static void openNode(HierarchyReader &reader, __VN_Model *model)
{
    // The type starts as the model's own, so geometry that comes without a type field is read as
    // that type.
    reader.openNodes.push_back({model, reader.in.codes(RECORD_MODEL), model->type});
}

// The child or the sibling whose record comes next. Null: an updated hierarchy doesn't have it.
static __VN_Model *modelForNextRecord(const HierarchyReader &reader, __VN_Model *model, bool child)
{
    if (reader.isUpdate && !child && model == reader.openNodes.front().model)
        return nullptr; // siblings of the top node belong to the scene, not to the file
    __VN_Model *&link = child ? model->son : model->brother;
    // In an update the existing link is followed, and null means that the form differs. In a
    // normal read a link that is already set means a second record for the same place; null then
    // ends the reading instead of losing the first one.
    if (reader.isUpdate || link)
        return reader.isUpdate ? link : nullptr;

    link = VN_modelAllocate(nullptr);
    // A sibling shares the father of the node before it, while a child gets the node itself.
    if (link)
        link->father = child ? model : model->father;
    return link;
}

static void clampMaterials(const VN_Mesh *mesh, int count)
{
    if (!mesh->polygons) // the mesh is in memory and wasn't read yet
        return;
    // Each task changes just the polygons of its own range, so no locking is needed. With 3
    // materials, indexes 0 to 2 stay, and -1 or 3 become 0.
    VN_parallelFor(mesh->nbPolygons, 1 << 16, [=](int64_t first, int64_t last) {
        for (VN_Polygon *polygon = mesh->polygons + first; polygon < mesh->polygons + last; ++polygon)
            if (polygon->material < 0 || polygon->material >= count)
                polygon->material = 0;
    });
}

// Completes a node whose children and later siblings were read.
static void closeNode(HierarchyReader &reader)
{
    // Copied out first, since removing the entry destroys it.
    __VN_Model *model = reader.openNodes.back().model;
    reader.openNodes.pop_back();

    // Without its geometry a model becomes a null model, which is safe.
    if (vn_geometryChunk(model->type) && model->nbdef == 0)
        model->type = VN_MODELTYPE_NULL;

    // Materials may follow the geometry in the record, so their number is certain only when the
    // node closes. Models without geometry were turned into null models just above, so the mesh
    // exists here.
    if (model->type == VN_MODELTYPE_MESH)
        clampMaterials(static_cast<VN_Mesh *>(model->definition), model->nbMtrl);
    else if (model->type == VN_MODELTYPE_META_SYSTEM)
        VN_metaSystemResolveGroupName(static_cast<VN_MetaSystem *>(model->definition));
    if (model->klusters || model->vrtUserKl || model->polUserKl) {
        // Strays are found by comparing clusters with the geometry, so its points must be loaded
        // first.
        vn_LinkMeshesTogether::needPoints(model->definition);
        vn_clustersDropStrays(model);
    }

    // A new hierarchy matches its file and has nothing to save. An update keeps its marks, because
    // the added shapes are changes to the scene.
    if (!reader.isUpdate)
        model->changed = 0;
}

// A file has one top node. If a damaged file has more, they become children of the first, since they would be lost.
static void gatherBelow(__VN_Model *top)
{
    while (__VN_Model *stray = top->brother) {
        // Takes the stray out of the list of brothers before it gets a father. With strays A and
        // B, A moves below the top and B becomes the next brother, until none is left.
        top->brother = std::exchange(stray->brother, nullptr);
        VN_modelCreateParentship(top, stray);
    }
}

bool vn_hierarchyRead(RecordReader &in, __VN_Model *top, bool isUpdate, bool *hasEnvelopes)
{
    constexpr uint16_t childrenField = 10, siblingsField = 11;
    HierarchyReader reader{in, isUpdate};
    openNode(reader, top);

    while (!reader.openNodes.empty()) {
        OpenNode &node = reader.openNodes.back();
        // At the end of the data the code stays 0, so the open nodes are closed one after another.
        // A cut-off file therefore gives the models read so far and not an error.
        uint16_t code = 0;
        // The position in a fixed list of codes is stored in the stack entry, so a node goes on at
        // the right place after its child or sibling was read.
        if (!in.ended)
            code = node.codes ? *node.codes++ : in.next<uint16_t>();
        if (code == 0) {
            closeNode(reader);
        } else if (code == childrenField || code == siblingsField) {
            if (in.next<int16_t>() != 1)
                continue;
            __VN_Model *next = modelForNextRecord(reader, node.model, code == childrenField);
            if (!next)
                return false;
            // Adding to the stack can move its entries, so the reference to the current node must
            // not be used after this.
            openNode(reader, next);
        } else if (!nodeField(reader, code, node)) {
            vn_fileSkipField(in.file, code);
        }
    }

    // Only once, since it updates the whole hierarchy.
    if (!isUpdate) {
        // The strays must be attached first, so that the update of the subtree reaches them as
        // well.
        gatherBelow(top);
        VN_modelUpdateSonState(/*father=*/nullptr, top, VN_WITH_SUBTREE);
    }
    *hasEnvelopes = reader.hasEnvelopes;
    return true;
}

void vn_hierarchyDispose(__VN_Model **top)
{
    // Settles pending mesh work while the models it refers to still exist.
    vn_LinkMeshesTogether::now();
    std::vector<__VN_Material *> materials;
    // After a failed read, stray top nodes are still brothers and not children, so they are
    // visited here too.
    for (__VN_Model *root = *top; root; root = root->brother) {
        __VN_Model *model = root;
        do {
            materials.insert(materials.end(), model->mtrl, model->mtrl + model->nbMtrl);
            // The pointers were copied out, and with a count of 0 the disposal of the model finds
            // no materials to go through.
            model->nbMtrl = 0;
            VN_txt3dFree(/*model=*/nullptr, model->txt3D);
            model->txt3D = nullptr;
            // Null starts the walk below the root; afterwards the current model is passed to get
            // the next one.
            model = VN_modelNextSon(root, model == root ? nullptr : model);
        } while (model);
    }

    VN_modelDispose(top, VN_WITH_BROTHERS);
    for (__VN_Material *material : materials)
        vn_readMaterialDispose(/*model=*/nullptr, material);
}
