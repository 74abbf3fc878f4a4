/*
 * Stores the chain type, the number of joints and `prot` of an inverse kinematics record, in the
 * order in which the reader expects them.
 */
#include "core/database/elementfile.h"
#include "core/kinematics/chain_types.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/system/binary_file.h"

// Greater numbers only occur in damaged files.
static constexpr int32_t mostJoints = 10000;

VN_InvKin *VN_invKinReadBinaryChunk(FILE *file)
{
    VN_InvKin *record = VN_invKinAllocate();
    if (!record)
        return nullptr;

    BinaryReader in{file};
    in.read(&record->chainType);
    const int32_t nbJoints = in.next<int32_t>();
    in.read(&record->prot);

    // A count outside 1 to 10000 allocates no joints, which bounds the memory a damaged file can
    // ask for; the record is returned without them.
    if (nbJoints > 0 && nbJoints <= mostJoints)
        VN_invKinRootAllocate(record, nbJoints, record->chainType == VN_CHAIN_SPATIAL);
    return record;
}

void VN_invKinWriteBinaryChunk(FILE *file, VN_InvKin *invKin)
{
    if (!invKin)
        return;

    BinaryWriter out{file};
    out.write<int32_t>(invKin->chainType);
    out.write<int32_t>(invKin->nbJoints);
    out.write<VN_Vector>(invKin->prot);
}
