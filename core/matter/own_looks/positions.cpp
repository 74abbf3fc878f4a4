// Positions of textures

#include "core/matter/own_looks/looks.h"

#include <cmath>

#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/system/vector_operators.h"

using namespace looks;

// Scale and translation stay zero for a picture, so they play no part when positions are compared.
TexturePosition looks::positionOf(const __VN_LclMap *picture)
{
    return {picture->method, picture->rot, {}, {}};
}

TexturePosition looks::positionOf(const __VN_Texture3D *solid)
{
    return {/*method=*/0, solid->rotation, solid->scale, solid->translation};
}

// The order is that of the chain, with the solid texture last. Entries don't say what they belong
// to, so setPosition has to walk the material in the same order.
TexturePositions looks::texturePositionsOf(const __VN_Material *material)
{
    TexturePositions positions;
    for (const __VN_LclMap *picture : chainOf(material->texture2D))
        positions.push_back(positionOf(picture));
    if (material->texture3D)
        positions.push_back(positionOf(material->texture3D));
    return positions;
}

void looks::setPosition(__VN_LclMap *picture, const TexturePosition &position)
{
    if (position == positionOf(picture))
        return;
    // Texture coordinates are the one method that can be newly set here. An equal method leaves
    // the repeats and scales of the picture alone.
    if (position.method != picture->method)
        useTextureCoordinates(picture);
    picture->rot = position.rotation;
    VN_texture2DSetDirty(picture);
}

void looks::setPosition(__VN_Texture3D *solid, const TexturePosition &position)
{
    if (position == positionOf(solid))
        return;
    solid->rotation = position.rotation;
    solid->scale = position.scale;
    solid->translation = position.translation;
    VN_updTxt3dTurb(solid);
    VN_texture3DSetDirty(solid);
}

// Needs an entry for each texture of the material, in the order of texturePositionsOf; the number
// isn't checked.
void looks::setPosition(__VN_Material *material, const TexturePositions &positions)
{
    auto next = positions.begin();
    for (__VN_LclMap *picture : chainOf(material->texture2D))
        setPosition(picture, *next++);
    if (material->texture3D)
        setPosition(material->texture3D, *next);
}

// Divides the first three rows by their lengths, which go into `size`, and tells whether a pure
// rotation remains. The rows are changed even if the answer is false. A row of length zero stays
// as it is and makes the determinant zero, hence the answer false.
bool looks::splitIntoAxes(float axes[4][4], float (&size)[3])
{
    VN_Vector rows[3];
    for (int i = 0; i < 3; ++i) {
        rows[i] = {axes[i][0], axes[i][1], axes[i][2]};
        size[i] = length(rows[i]);
        for (int k = 0; k < 3 && size[i] > 0; ++k)
            axes[i][k] /= size[i];
    }
    bool isOrthogonal = VN_matrixDeterminant3(axes) > 0;
    // `rows` still has the undivided rows, so the tolerance grows with their lengths: for lengths
    // 2 and 3 the product may be up to 0.0006.
    for (int i = 0; i < 3; ++i)
        isOrthogonal &= std::fabs(dot(rows[i], rows[(i + 1) % 3])) <= 1e-4f * size[i] * size[(i + 1) % 3];
    return isOrthogonal;
}

// If this returns false, `position` holds the present position of the texture.
bool looks::findPosition(__VN_Texture3D *solid, const float back[4][4], TexturePosition *position)
{
    *position = positionOf(solid);
    if (VN_matrixEqual(back, VN_identite))
        return true;

    float pattern[4][4], size[3];
    VN_matrixMultiply(back, solid->tform, pattern);
    const VN_Vector translation = {pattern[3][0], pattern[3][1], pattern[3][2]};
    // Turning the third row round makes a mirrored pattern a rotation, and the sign returns in the
    // scale. Rows (2, 0, 0), (0, 3, 0), (0, 0, -4) have determinant -24 and give the scale (2, 3,
    // -4) without any rotation.
    const float side = VN_matrixDeterminant3(pattern) < 0 ? -1.0f : 1.0f; // a negative scale mirrors
    for (float &value : pattern[2])
        value *= side;
    if (!splitIntoAxes(pattern, size) ||
        isDriven(vn_elementOf(solid), VN_ATTR_TEXTURE3D_SCALING, VN_ATTR_TEXTURE3D_TRANSLATION))
        return false;
    VN_matrixExtractXyzRotation(pattern, &position->rotation);
    position->scale = {size[0], size[1], side * size[2]};
    position->translation = translation;
    return true;
}
