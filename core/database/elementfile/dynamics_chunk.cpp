/*
 * Moves the dynamics data of a model between memory and the records of an element file. The matter
 * fields go through one template for both directions, so reading and writing use the same codes
 * and types, while eachField supplies the codes. Reading joint data replaces what the model
 * already holds. The old layout has no codes and is read value by value.
 */
#include <stdio.h>
#include <stdlib.h>

#include "core/database/elementfile/chunks.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/status.h"

template <class Io>
static bool matterField(Io &io, int code, __VN_DynaMatterInfo *matter)
{
    switch (code) {
    case 1:
        return stored<float>(io, matter->density);
    case 2:
        return stored<float>(io, matter->mu_s);
    case 3:
        return stored<float>(io, matter->elast);
    case 4:
        return stored<float>(io, matter->spare1);
    case 5:
        return stored<float>(io, matter->spare2);
    case 6:
        return stored<float>(io, matter->mu_k);
    case 7:
        return stored<int32_t>(io, matter->contactKind);
    }
    return false;
}

__VN_DynaMatterInfo *dynamatterReadBinaryChunk(RecordReader &in)
{
    __VN_DynaMatterInfo *matter = VN_dynamatterAllocate();
    if (matter)
        eachField(in, RECORD_MATTER, [&](int code) { return matterField(in, code, matter); });
    else
        vn_printMessage(VN_SEVERITY_ERROR, "dynamatterReadBinaryChunk : Allocate failed !");
    return matter;
}

void vn_dynamatterBinaryWrite(RecordWriter &out, __VN_DynaMatterInfo *matter)
{
    eachField(out, RECORD_MATTER, [&](int code) { return matterField(out, code, matter); });
}

// The new record is allocated before this call and the old one is freed here, so reading into a
// model twice leaks nothing. If the allocation failed, the member becomes null and doesn't keep a
// freed address.
template <class Record>
static void replace(Record *&record, Record *newRecord)
{
    free(record);
    record = newRecord;
}

void dynajntpropReadBinaryChunk(RecordReader &in, __VN_Model *model)
{
    replace(model->jntInfo, VN_dynajntpropAllocate());
    if (!model->jntInfo) {
        vn_printMessage(VN_SEVERITY_ERROR, "dynajntpropReadBinaryChunk : Allocate failed !");
        return;
    }

    eachField(in, RECORD_JOINT_DYNAMICS,
              [&](int code) { return code == 1 && stored<float[3]>(in, model->jntInfo->friction); });
    replace(model->jntVars, VN_dynajntvarAllocate());
    replace(model->kineInfo, VN_modelKineStateAllocate());
}

void vn_dynajntpropBinaryWrite(RecordWriter &out, __VN_Model *model)
{
    // The friction is written without a test, so model->jntInfo must exist.
    eachField(out, RECORD_JOINT_DYNAMICS, [&](int) { stored<float[3]>(out, model->jntInfo->friction); });
}

// Reads dynamic models and chains in the format of old files.
void VN_odynamicReadBinaryChunk(FILE *file, __VN_Model *model)
{
    BinaryReader in{file};
    const bool isJoint = in.next<int16_t>() != 0;
    if (isJoint) {
        float friction[3] = {60.0f, 15.0f, 15.0f};
        // Read into a local array first, so the stream moves past the values even if the
        // allocation below fails.
        in.read(&friction);
        replace(model->jntInfo, VN_dynajntpropAllocate());
        if (model->jntInfo)
            std::copy(friction, friction + 3, model->jntInfo->friction);
        replace(model->jntVars, VN_dynajntvarAllocate());
    }
    // A joint gets chain variables only if its model has the role VN_ALGO_DYN_MODEL. Existing ones
    // are kept, unlike the other members, which are replaced.
    if ((!isJoint || model->role == VN_ALGO_DYN_MODEL) && !model->chnVars)
        model->chnVars = VN_dynachnvarAllocate(/*posLock=*/0);
    replace(model->kineInfo, VN_modelKineStateAllocate());
}
