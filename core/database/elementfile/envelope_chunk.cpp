/*
 * Reads and writes the envelope of a joint: its settings, swelling curves and lists of vertices.
 * The fields in current use pass through jointField and vertexField, which serve both directions.
 * When reading, codes that jointField doesn't know go to oldJointField, which converts or skips
 * the data of older files. JointReader carries the state from one code to the next, such as the
 * end of the chain of lists. Matrices found on the way are collected there and attached to the
 * model after the last field.
 */
#include <stdlib.h>
#include <string.h>

#include "core/database/elementfile/chunks.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"

static constexpr int curveFloats = 200; // 100 points

// --- deformation curves: either no points or all of them

static bool storedPoints(RecordReader &in, float *&points)
{
    // The count in the file may differ from curveFloats. A smaller one fills only the front of the
    // block. Of a larger one the surplus is skipped: with 260, 200 floats are read and 60 * 4 =
    // 240 bytes skipped.
    const int count = in.next<int16_t>();
    // If the code occurs twice, the later curve replaces the earlier one.
    free(points);
    points = count > 0 ? static_cast<float *>(VN_calloc(curveFloats, sizeof(float))) : nullptr;
    if (count <= 0)
        return true;

    // Without memory nothing is read, but all values are skipped, so that the next field is still
    // found.
    const int used = points ? std::min(count, curveFloats) : 0;
    in.read(points, used);
    in.skip((count - used) * sizeof(float));
    return true;
}

static bool storedPoints(RecordWriter &out, const float *points)
{
    // The whole block is written whatever it contains, so points must have room for curveFloats
    // values.
    const int count = points ? curveFloats : 0;
    out.write<int16_t>(count);
    out.write(points, count);
    return true;
}

// The numbers missing here are not free: 20 and 21 are handled by the callers, and 2, 3, 6, 10, 19
// and 22 to 24 by oldJointField. False lets vn_envelopBinaryRead try the latter.
template <class Io>
static bool jointField(Io &io, int code, __VN_EnvSkelJnt *joint)
{
    switch (code) {
    case 1:
        return stored<int32_t>(io, joint->level);
    case 4:
        return stored<int32_t>(io, joint->innerSwelling.mode);
    case 5:
        return stored<float>(io, joint->areaLimit);
    case 7:
        return stored<float>(io, joint->innerSwelling.swellStart);
    case 8:
        return stored<float>(io, joint->innerSwelling.swellEnd);
    case 9:
        return stored<float>(io, joint->innerSwelling.swellAmplitude);
    case 11:
        return stored<float>(io, joint->innerSwelling.swellFactor);
    case 12:
        return stored<int32_t>(io, joint->outerSwelling.mode);
    case 13:
        return stored<float>(io, joint->outerSwelling.swellStart);
    case 14:
        return stored<float>(io, joint->outerSwelling.swellEnd);
    case 15:
        return stored<float>(io, joint->outerSwelling.swellAmplitude);
    case 16:
        return stored<float>(io, joint->outerSwelling.swellFactor);
    case 17:
        return storedPoints(io, joint->innerSwelling.points);
    case 18:
        return storedPoints(io, joint->outerSwelling.points);
    }
    return false;
}

// Codes 2 and 5 are taken by readVertexList before it calls this, because their data has no member
// in envvert.
template <class Io>
static bool vertexField(Io &io, int code, envvert *vertex)
{
    switch (code) {
    case 1:
        return stored<int32_t>(io, vertex->vertex);
    case 3:
        return stored<float>(io, vertex->param);
    case 4:
        return stored<float>(io, vertex->dist);
    case 6:
        return stored<float>(io, vertex->weight);
    }
    return false;
}

// --- reading

// Until version 2.59 an envelope had a matrix for each vertex, and not one for each joint.
struct OldMatrix {
    float values[4][4];
};

// last is the list added most recently, null before the first. oldMatrices gets one entry for each
// added list, in the same order, so its index is the position of the list in the joint.
struct JointReader {
    RecordReader &in;
    __VN_Model *model;
    __VN_EnvSkelJnt *joint;
    envlist *last;
    std::vector<std::vector<OldMatrix>> oldMatrices; // by list; empty if the list's vertices have no matrices
};

static void readVertexList(JointReader &reader, int32_t count)
{
    RecordReader &in = reader.in;
    envlist *list = VN_envelopListAllocate(nullptr);
    if (!list)
        return;
    // The list is linked before its vertices are read, so whatever was read stays reachable from
    // the joint if the file or the memory ends early.
    list->prev = reader.last;
    (reader.last ? reader.last->next : reader.joint->lists) = list;
    reader.last = list;

    std::vector<OldMatrix> &matrices = reader.oldMatrices.emplace_back();
    // Points to the link that receives the next vertex. This keeps the order of the file and needs
    // no special case for the first vertex.
    envvert **end = &list->verts;
    for (int32_t i = 0; i < count && !in.ended; ++i) {
        envvert *vertex = VN_envelopVertAllocate();
        if (!vertex)
            return;
        const bool isWhole = eachField(in, RECORD_ENVELOPE_VERTEX, [&](int code) {
            if (code == 2) {
                in.skip(sizeof(VN_Vector));
            } else if (code == 5) {
                // Vertices before this one that had no matrix get the identity, so that the index
                // in the row is the number of the vertex. If only vertex 3 has a matrix, the row
                // gets 4 entries, of which 0 to 2 are identities.
                matrices.resize(i + 1, OldMatrix{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}});
                in.read(&matrices[i].values);
            } else {
                return vertexField(in, code, vertex);
            }
            return true;
        });
        // An incomplete vertex isn't linked, so the list ends with the last complete one.
        if (!isWhole) {
            free(vertex);
            return;
        }
        *end = vertex;
        end = &vertex->next;
    }
}

// Gives the rest pose of the model. If there is none, it is made from the current scaling,
// rotation and translation; an existing one is left as it is. Null if there is no memory for it.
static envsrt *findOrMakeRestPose(__VN_Model *model)
{
    if (!model->envRest && (model->envRest = static_cast<envsrt *>(VN_malloc(sizeof(envsrt)))))
        *model->envRest = {model->scal, model->vrot, model->trans};
    return model->envRest;
}

// In old files the first joint of a chain has the rest position of the root.
static void readRootRestPose(RecordReader &in, __VN_Model *root, VN_Vector envsrt::*member)
{
    // The value is read before the father is examined, because the stream has to move past it even
    // if nobody takes it.
    VN_Vector value = {};
    in.read(&value);
    const bool isChainRoot = root && root->type == VN_MODELTYPE_NULL &&
                             (root->role == VN_ALGO_CHAIN || root->role == VN_ALGO_DYN_CHAIN);
    if (envsrt *rest = isChainRoot ? findOrMakeRestPose(root) : nullptr)
        rest->*member = value;
}

static bool oldJointField(JointReader &reader, int code)
{
    RecordReader &in = reader.in;
    __VN_Model *model = reader.model;

    switch (code) {
    case 2:
        // If no pose can be made, the vector is skipped like that of code 3.
        if (envsrt *rest = findOrMakeRestPose(model))
            return stored<VN_Vector>(in, rest->rotation);
        [[fallthrough]];
    case 3:
        in.skip(sizeof(VN_Vector));
        return true;
    case 6:
        in.skip(sizeof(float));
        return true;
    // Codes 10 and 19 each add one list and differ only in the width of its count, 32 or 16 bits.
    case 10:
        readVertexList(reader, in.next<int32_t>());
        return true;
    case 19:
        readVertexList(reader, in.next<int16_t>());
        return true;
    case 22:
        readRootRestPose(in, model->father, &envsrt::scaling);
        return true;
    case 23:
        readRootRestPose(in, model->father, &envsrt::rotation);
        return true;
    case 24:
        readRootRestPose(in, model->father, &envsrt::translation);
        return true;
    }
    return false;
}

// Stores the matrices where the conversion of old envelopes expects them: in the first user data of the model, without
// a tag. It is one block, with a pointer for each vertex list followed by the matrices.
static void storeOldMatrices(JointReader &reader)
{
    // With lists of 3 and 0 matrices and pointers of 8 bytes, the block has 2 * 8 + 3 * 64 = 208
    // bytes. The first pointer leads to the byte behind the pointers; the second isn't set, as its
    // list has no matrices.
    const size_t lists = reader.oldMatrices.size();
    size_t bytes = lists * sizeof(OldMatrix *);
    for (const auto &matrices : reader.oldMatrices)
        bytes += matrices.size() * sizeof(OldMatrix);

    auto *table = static_cast<OldMatrix **>(VN_calloc(1, bytes));
    auto *node = static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
    if (!table || !node) {
        free(table);
        free(node);
        return;
    }

    auto *next = reinterpret_cast<OldMatrix *>(table + lists);
    for (size_t i = 0; i < lists; ++i) {
        const std::vector<OldMatrix> &matrices = reader.oldMatrices[i];
        if (matrices.empty())
            continue;
        table[i] = next;
        next = std::copy(matrices.begin(), matrices.end(), next);
    }

    node->data = table;
    node->size = int32_t(bytes);
    node->next = reader.model->userData;
    reader.model->userData = node;
}

__VN_EnvSkelJnt *vn_envelopBinaryRead(RecordReader &in, __VN_Model *model)
{
    __VN_EnvSkelJnt *joint = VN_envelopInfoAllocate();
    if (!joint)
        return nullptr;
    // Done before the fields are read, so the model has a pose even if the file contains none.
    // Code 2 then changes only its rotation.
    findOrMakeRestPose(model);

    JointReader reader{in, model, joint, nullptr, {}};
    // Code 20 sets the number of lists and code 21 uses it, so 20 has to come first. Without it,
    // code 21 reads no list.
    int count = 0;
    eachField(in, RECORD_ENVELOPE_JOINT, [&](int code) {
        if (code == 20) {
            count = in.next<int16_t>();
        } else if (code == 21) {
            for (int i = 0; i < count && !in.ended; ++i)
                readVertexList(reader, in.next<int32_t>());
        } else {
            return jointField(in, code, joint) || oldJointField(reader, code);
        }
        return true;
    });

    // Version 2.59 itself is included: as a float it becomes about 2.5899999 in double.
    if (double(in.version) <= 2.59 && !reader.oldMatrices.empty())
        storeOldMatrices(reader);
    return joint;
}

// The format of even older files, without codes.
__VN_EnvSkelJnt *VN_oEnvelopReadBinaryChunk(FILE *file, VN_Vector *restRotation)
{
    __VN_EnvSkelJnt *joint = VN_envelopInfoAllocate();
    if (!joint)
        return nullptr;

    // Nothing in this format marks a field, so the values must be read or skipped in exactly this
    // order, including those that are no longer used.
    BinaryReader in{file};
    in.read(&joint->level);
    in.read(restRotation);
    in.skip(sizeof(VN_Vector));
    in.read(&joint->innerSwelling.mode);
    in.read(&joint->areaLimit);
    in.skip(sizeof(float));
    in.read(&joint->innerSwelling.swellStart);
    in.read(&joint->innerSwelling.swellEnd);
    in.read(&joint->innerSwelling.swellAmplitude);

    const int32_t count = in.next<int32_t>();
    // This format has a single list of vertices for each joint.
    joint->lists = VN_envelopListAllocate(nullptr);
    envvert **end = joint->lists ? &joint->lists->verts : nullptr;
    for (int32_t i = 0; i < count && end; ++i) {
        const int32_t index = in.next<int32_t>();
        in.skip(sizeof(VN_Vector));
        const float param = in.next<float>(), dist = in.next<float>();

        // The vertex is made only after its values were read, so one that is cut by the end of the
        // file isn't added.
        envvert *vertex = in.ended ? nullptr : VN_envelopVertAllocate();
        if (!vertex)
            break;
        vertex->vertex = index;
        vertex->param = param;
        vertex->dist = dist;
        *end = vertex;
        end = &vertex->next;
    }
    return joint;
}

// --- writing

template <class Item>
static int countItems(const Item *item)
{
    int count = 0;
    for (; item; item = item->next)
        ++count;
    return count;
}

void vn_envelopBinaryWrite(RecordWriter &out, __VN_EnvSkelJnt *joint)
{
    if (!joint)
        return;

    eachField(out, RECORD_ENVELOPE_JOINT, [&](int code) {
        if (code == 20) {
            stored<int16_t>(out, countItems(joint->lists));
        } else if (code == 21) {
            // For each list the count comes first, then that many vertex records, which is how the
            // reader takes code 21 apart. The number of lists was written by code 20.
            for (const envlist *list = joint->lists; list; list = list->next) {
                out.write<int32_t>(countItems(list->verts));
                for (envvert *vertex = list->verts; vertex; vertex = vertex->next)
                    eachField(out, RECORD_ENVELOPE_VERTEX,
                              [&](int field) { return vertexField(out, field, vertex); });
            }
        } else {
            jointField(out, code, joint);
        }
    });
}
