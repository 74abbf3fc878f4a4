/*
 * Wraps a 4x4 matrix in a value type for composing, inverting and examining the placements of
 * models. Rows 0 to 2 hold the axes and row 3 the translation, and the methods that read or change
 * parts go through these rows. Operations return new matrices; only the setters change one in
 * place. The tests allow for rounding by one shared tolerance, mostly taken relative to the size
 * of the matrix.
 */
#pragma once

#include <math.h>

#include <algorithm>

#include "core/model/placement.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// Translation, rotation and scaling, as the matrix of a model in the world. In a product the left factor acts first
struct vn_PlacementMatrix {
    float m[4][4];

    vn_PlacementMatrix() { VN_matrixCopy(VN_identite, m); }
    explicit vn_PlacementMatrix(const float from[4][4]) { VN_matrixCopy(from, m); }

    vn_PlacementMatrix operator*(const vn_PlacementMatrix &next) const
    {
        vn_PlacementMatrix product;
        VN_matrixMultiply(m, next.m, product.m);
        return product;
    }
    // Returns the identity if an axis is scaled to nothing, because vn_placementInverse then
    // leaves `result` as it was constructed.
    vn_PlacementMatrix inverse() const
    {
        vn_PlacementMatrix result;
        vn_placementInverse(m, result.m);
        return result;
    }

    VN_Vector apply(VN_Vector point) const
    {
        VN_vectorMultiplyMatrix(&point, m, &point, 1);
        return point;
    }

    VN_Vector centre() const { return row(3); }
    void setCentre(const VN_Vector &to) { setRow(3, to); }
    vn_PlacementMatrix turn() const // without the translation
    {
        vn_PlacementMatrix result = *this;
        result.setCentre({0, 0, 0});
        return result;
    }

    VN_Vector row(int i) const { return {m[i][0], m[i][1], m[i][2]}; }
    void setRow(int i, VN_Vector v) { std::copy_n(&v.x, 3, m[i]); }
    float size() const { return std::max({length(row(0)), length(row(1)), length(row(2))}); }

    // Whether the matrix only scales along the axes and translates
    bool isAlongAxes() const
    {
        // The largest entry off the diagonal is compared with the longest axis: at a scaling of
        // 100, up to 0.01 passes.
        float off = 0;
        for (int i = 0; i < 3; ++i)
            for (int k = 0; k < 3; ++k)
                off = std::max(off, i == k ? 0 : fabsf(m[i][k]));
        return off <= NEARLY * size();
    }
    bool moves() const { return length(row(3)) > NEARLY; }
    bool isNear(const vn_PlacementMatrix &other) const
    {
        // Axes and translation have separate tolerances, neither below 1e-4. A centre 500 units
        // from the origin may differ by 0.05.
        const float most = NEARLY * std::max(size(), 1.0f), far = NEARLY * std::max(length(row(3)), 1.0f);
        for (int i = 0; i < 4; ++i)
            if (length(row(i) - other.row(i)) > (i < 3 ? most : far))
                return false;
        return true;
    }

    // The factor by which it scales everything; 0: it differs between directions
    float uniformSize() const
    {
        // All axes must be as long as the longest and perpendicular to each other. Scaling by 2,
        // 2, 2 gives 2; scaling by 2, 2, 3 gives 0, as the first axis is 1 too short. Mirroring
        // doesn't show in the result.
        const float overallSize = size();
        for (int i = 0; i < 3; ++i)
            if (fabsf(length(row(i)) - overallSize) > NEARLY * overallSize ||
                fabsf(dot(row(i), row((i + 1) % 3))) > NEARLY * overallSize * overallSize)
                return 0;
        return overallSize;
    }
    bool mirrors() const { return VN_matrixDeterminant3(m) < 0; }

    static constexpr float NEARLY = 1e-4f;
};
