// Functions for all types of geometry: vectors, motion, and texture coordinates.

#include "core/mrTrans/translation/geometry.h"

#include <stdlib.h>
#include <string.h>

#include <algorithm>

#include "core/database/elemdict.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/mrTrans/translation/group_text.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/system/vector_operators.h"

// ---- Vectors

// Writes the bytes of three floats, big-endian, between backquotes. This is exact, and a quarter of the size of the
// readable form
vn_GroupText &vn_GroupText::operator<<(VN_Vector v)
{
    // The environment is read once, at the first vector; later changes have no effect.
    static const bool isReadable = getenv("VN_ASCII_VECTORS") != nullptr;
    if (isReadable)
        return *this << "\t\t\t" << double{v.x} << '\t' << double{v.y} << '\t' << double{v.z} << '\n';

    // A line has 15 bytes: a backquote, three times four bytes, a backquote and a line break.
    char line[15] = {'`'};
    const float coordinates[] = {v.x, v.y, v.z};
    for (int i = 0; i < 3; ++i) {
        uint32_t bits;
        memcpy(&bits, &coordinates[i], 4);
        // Shifting the bits gives the same order on any machine: 1.0 is 0x3F800000 and becomes the
        // bytes 3F 80 00 00.
        for (int k = 0; k < 4; ++k)
            line[1 + 4 * i + k] = char(bits >> (24 - 8 * k));
    }
    line[13] = '`';
    line[14] = '\n';
    // The length is given explicitly, because the bytes of a coordinate may be zero and would end
    // a C string.
    return *this << std::string_view(line, sizeof line);
}

// ---- Motion

vn_Motion::ModelMotion vn_Motion::motionOf(const vn_TracedModel &traced, VN_Vector centre,
                                           std::vector<VN_Vector> positions) const
{
    // A shutter of 0 turns blur off whatever the model asks for. The former centre starts as the
    // present one and the former points as an empty list, so a model without an entry stands
    // still.
    ModelMotion motion = {shutter != 0 ? traced.model->renderMode : ModelMotion::NO_BLUR,
                          centre,
                          centre,
                          std::move(positions),
                          {},
                          shutter};
    const auto entry = points.find(traced.elem->index);
    if (motion.isWritten() && entry != points.end()) {
        motion.formerCentre = entry->second.centre;
        motion.former = entry->second.positions;
    }
    return motion;
}

void vn_Motion::remember(const vn_TracedModel &traced, ModelMotion motion)
{
    // This takes the positions out of `motion`, so the copy used for writing must be finished with
    // or separate.
    if (motion.isWritten())
        points[traced.elem->index] = {motion.centre, std::move(motion.positions)};
}

// Points that didn't exist in the previous frame don't move.
VN_Vector vn_Motion::ModelMotion::ofPoint(size_t point) const
{
    // The vector points backwards: a centre that went from 2 to 5 with a shutter of 0.5 gives (2 -
    // 5) * 0.5 = -1.5.
    if (mode == OF_MODEL)
        return (formerCentre - centre) * shutter;
    return point < former.size() && point < positions.size() ? (former[point] - positions[point]) * shutter
                                                             : VN_Vector{};
}

// ---- Textures

vn_TracedProjection::vn_TracedProjection(const vn_TracedScene &scene, const vn_TracedMaterial &material,
                                         __VN_Model *model)
    : hasSolid(material.solid >= 0)
{
    // Skipping reflection maps means that an index in `pictures` may differ from the one in
    // material.pictures.
    for (const int number : material.pictures) {
        __VN_LclMap *texture = vn_texture2DOf(scene.textures[size_t(number)].elem);
        if (vn_isReflectionMap(texture))
            continue;
        Picture picture = {texture, {}, {}, {}};
        texture->boundKey = -1; // the shape may have changed since the previous frame
        VN_txtProjectionInfo(model, texture, &picture.bound, &picture.size, &picture.centre);
        picture.centre = vn_txtTranslatedCentre(texture, picture.centre);
        pictures.push_back(picture);
    }
}

VN_Vector vn_TracedProjection::project(const Picture &picture, VN_Vector rest) const
{
    __VN_Tcoord pair = {0, 0};
    VN_mapTcoordCompute(picture.texture, rest, &pair, &picture.bound, &picture.size, &picture.centre);
    return {pair.u, pair.v, 0};
}

void vn_TracedProjection::computeVectors(const std::vector<Corner> &corners,
                                         std::vector<VN_Vector> *vectors) const
{
    const size_t vectorsPerCorner = count();
    // The vectors of a corner lie side by side. With a solid texture and two pictures there are
    // three per corner, so corner 1 has its point at 3 and its pictures at 4 and 5.
    vectors->resize(corners.size() * vectorsPerCorner);
    for (size_t i = 0; hasSolid && i < corners.size(); ++i)
        (*vectors)[i * vectorsPerCorner] = corners[i].rest;

    for (size_t k = 0; k < pictures.size(); ++k) {
        const Picture &picture = pictures[k];
        // hasSolid counts as 0 or 1 here and leaves room for the point in front of the pictures.
        VN_Vector *const coordinates = vectors->data() + hasSolid + k;
        std::vector<__VN_Tcoord> points;
        for (const Corner &corner : corners) {
            // Only textures with the UV method use the corner's own coordinates; the others are
            // projected from the undeformed surface.
            const VN_Vector position = picture.texture->method == VN_T2D_UV ? VN_Vector{corner.u, corner.v, 0}
                                                                            : project(picture, corner.rest);
            points.push_back({position.x, position.y});
        }
        // Joining needs the coordinates of the corners together, so they are collected first and
        // spread over `vectors` afterwards.
        vn_txtJoinEnds(*picture.texture, points);
        for (size_t i = 0; i < corners.size(); ++i)
            coordinates[i * vectorsPerCorner] = {points[i].u, points[i].v, 0};
    }
}
