/*
 * Fills the random table that vn_noise blends, and offers that noise as an ordinary function.
 */
#include "core/tt/noise.h"

#include <memory>

#include "core/system/sorting.h"
#include "core/tt/txt3d.h"

VN_NoiseRow vn_noiseRows[65536];

// Always from the same seed, so that every run has the same pattern.
static bool fillTable()
{
    enum : int { SIZE = 65536, ALONG_X = VN_NOISE_HASH_X };

    const auto numbers = std::make_unique<float[]>(SIZE);
    VN_srand48(1);
    for (int i = 0; i < SIZE; ++i)
        numbers[i] = float(VN_drand48());

    // Indices wrap round like the masked hash in vn_noise.
    for (int i = 0; i < SIZE; ++i)
        vn_noiseRows[i] =
            VN_NoiseRow{numbers[i], numbers[(i + ALONG_X) % SIZE], numbers[(i + 2 * ALONG_X) % SIZE], 0};
    return true;
}

void VN_ttnInitNoise()
{
    // The initializer of a local static runs once, even when several threads arrive together.
    [[maybe_unused]] static const bool filled = fillTable();
}

float VN_ttnGetNoise(float x, float y, float z)
{
    return vn_noise(x, y, z);
}
