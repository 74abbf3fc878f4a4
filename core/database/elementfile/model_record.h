#pragma once

#include <stdint.h>

#include <span>
#include <string>
#include <string_view>
#include <vector>

struct __VN_Model;

// A model's own record as a save would write it, kept in memory. It shows what a command has changed, and undo restores
// it. The records of thousands of models take a few milliseconds, so they can be made before and after each command.
//
//     const vn_ModelRecord before = vn_modelRecordOf(model);
//     ...
//     const vn_ModelRecord after = vn_modelRecordOf(model);
//     vn_modelRecordRestore(model, after, before); // undo
//
// It doesn't contain geometry, children and siblings, nor what is stored elsewhere:
// - the curve that the model follows, its constraints and obstacles: in relations
// - the appearance of materials and textures: in their elements. The record only lists which ones the model uses
// - values of effects: in the effects, which write them into the model's user data when a scene is saved
// - keys of clusters, and the materials of polygons: in the geometry
// The record contains the settings of a simulated chain; VN_REL_MODEL_DYNAMICS copies them from there when it is written.

// Fields have the numbers that they have in files, the low bytes of their codes. A set has the bit 1 << number.
using vn_FieldSet = uint64_t;
constexpr vn_FieldSet vn_allFields = ~vn_FieldSet(0);
constexpr vn_FieldSet vn_field(int code)
{
    return vn_FieldSet(1) << (code & 0xFF);
}

// The fields that moving a model changes: its place in the space of its parent
constexpr vn_FieldSet vn_placeFields =
    vn_field(4) | vn_field(5) | vn_field(6) | vn_field(0x0821) | vn_field(0xFF22);

// The fields that f-curves and expressions change: place, preferred rotation of a joint, matter, chain and matte
constexpr vn_FieldSet vn_drivenFields = vn_placeFields | vn_field(20) | vn_field(14) | vn_field(18) |
                                        vn_field(0x041A) | vn_field(0x021B);

struct vn_ModelRecord {
    std::string bytes; // the positions at which the fields end, then the fields
    bool operator==(const vn_ModelRecord &) const = default;
};

// A number that changes whenever the model's record may have changed, and is computed much faster than the record. 0:
// the model has parts for which only the record can be compared
uint64_t vn_modelRecordDigest(const __VN_Model *model);
vn_ModelRecord vn_modelRecordOf(__VN_Model *model);
std::vector<vn_ModelRecord> vn_modelRecordsOf(std::span<__VN_Model *const> models); // uses all cores
vn_FieldSet vn_modelRecordDifferences(const vn_ModelRecord &a, const vn_ModelRecord &b);

// Gives the model the values of `to` in all fields that differ between the two records; all addresses stay valid.
// Materials, textures and skins that were deleted are skipped. Global values, working copies and the joint lists of
// chains are updated
void vn_modelRecordRestore(__VN_Model *model, const vn_ModelRecord &from, const vn_ModelRecord &to);

// For several models, which may belong together: dependent values are updated once, at the end
struct vn_RecordChange {
    __VN_Model *model;
    const vn_ModelRecord *to;
    vn_FieldSet fields; // the fields to be set
};
void vn_modelRecordsRestore(std::span<const vn_RecordChange> changes);
