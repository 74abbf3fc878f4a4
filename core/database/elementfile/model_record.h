#pragma once

#include <stdint.h>

#include <span>
#include <string>
#include <string_view>
#include <vector>

struct __VN_Model;

// A model's own record as a save would write it, in memory: to see what a command changed, and to bring it back. Taking
// those of thousands of models takes a few milliseconds, so it can be done before and after each command.
//
//     const vn_ModelRecord before = vn_modelRecordOf(model);
//     ...
//     const vn_ModelRecord after = vn_modelRecordOf(model);
//     vn_modelRecordRestore(model, after, before); // undo
//
// Left out are geometry, children and brothers. These belong to others:
// - which curve it follows, what it is constrained to, its obstacles: relations
// - what materials and textures look like: their elements. Here stands which ones it wears
// - values of effects: the effects, which write them into its user data when a scene is saved
// - keys of clusters, and which polygons show which material: the geometry
// The settings of a simulated chain stand in its record; VN_REL_MODEL_DYNAMICS gets them from there when it is written.

// Fields are known by their numbers in files, the low bytes of their codes: sets of them have the bit 1 << number.
using vn_FieldSet = uint64_t;
constexpr vn_FieldSet vn_allFields = ~vn_FieldSet(0);
constexpr vn_FieldSet vn_field(int code)
{
    return vn_FieldSet(1) << (code & 0xFF);
}

// Where it is, in its father's space: what moves a model changes these
constexpr vn_FieldSet vn_placeFields =
    vn_field(4) | vn_field(5) | vn_field(6) | vn_field(0x0821) | vn_field(0xFF22);

// What f-curves and formulas set: its place, the turn that a joint prefers, its matter, its chain and its matte
constexpr vn_FieldSet vn_drivenFields = vn_placeFields | vn_field(20) | vn_field(14) | vn_field(18) |
                                        vn_field(0x041A) | vn_field(0x021B);

struct vn_ModelRecord {
    std::string bytes; // first where each field ends, then the fields
    bool operator==(const vn_ModelRecord &) const = default;
};

// Another number whenever the model's record may be another one, for much less than taking it. 0: it has parts that only a
// record tells
uint64_t vn_modelRecordDigest(const __VN_Model *model);
vn_ModelRecord vn_modelRecordOf(__VN_Model *model);
std::vector<vn_ModelRecord> vn_modelRecordsOf(std::span<__VN_Model *const> models); // on all cores
vn_FieldSet vn_modelRecordDiffers(const vn_ModelRecord &a, const vn_ModelRecord &b);

// The fields that differ between the two get the values of `to`, in the model that is there: all addresses stay valid.
// Materials, textures and skins that have gone are passed over. Global values, working copies and the joint lists of
// chains follow
void vn_modelRecordRestore(__VN_Model *model, const vn_ModelRecord &from, const vn_ModelRecord &to);

// Of several models, which may belong together: what follows is brought up to date once, after the last
struct vn_RecordChange {
    __VN_Model *model;
    const vn_ModelRecord *to;
    vn_FieldSet fields; // those to set
};
void vn_modelRecordsRestore(std::span<const vn_RecordChange> changes);
