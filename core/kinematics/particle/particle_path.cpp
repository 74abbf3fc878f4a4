// The paths of particles, and their orientation along the paths.

#include <limits.h>

#include <algorithm>

#include "core/database/playctrl.h"
#include "core/kinematics/particle/particle_data.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// False: the vector is too short to have a direction.
static bool normalize(VN_Vector &v)
{
    // The test is written so that NaN fails it as well as short or infinite lengths. On failure
    // the vector keeps its old value, so callers must either look at the result or be able to live
    // with a tiny vector.
    const float size = length(v);
    if (!(double(size) >= 0.0001 && isfinite(size)))
        return false;
    v = {v.x / size, v.y / size, v.z / size};
    return true;
}

// Computes `samples` positions at equal intervals of time
static void fly(VN_Vector from, VN_Vector to, VN_Vector up, float gravity, float time, int samples,
                VN_Vector *out)
{
    // The offset is split into a rise along `up`, which must be a unit vector, and a rest at right
    // angles to it. Only the rise has to do with gravity.
    const VN_Vector offset = to - from;
    const float rise = dot(up, offset);
    VN_Vector across = offset - rise * up;
    const float distance = length(across);
    // A nearly vertical flight has no direction across. The vector then stays undivided, and its
    // product with the tiny distance below adds practically nothing.
    if (double(distance) > 0.0001)
        across = {across.x / distance, across.y / distance, across.z / distance};

    // The height that gravity takes away during the flight must be added to the launch speed.
    const double fall = 0.5 * gravity * time * time;
    // With gravity 10, time 2 and a rise of 4, the fall is 20 and the launch speed upward is (4 +
    // 20) / 2 = 12. At the end the height is 12 * 2 - 0.5 * 10 * 4 = 4, as needed.
    const VN_Vector launch = float((rise + fall) / time) * up + distance / time * across;
    const VN_Vector acceleration = -gravity * up;

    // There is one interval less than there are samples, so that the first lies at the source and
    // the last at the destination: 5 samples in 2 seconds are 0.5 apart. The caller has to ensure
    // at least 2 samples.
    const float step = time / float(samples - 1);
    float elapsed = 0;
    for (int i = 0; i < samples; ++i, elapsed += step)
        out[i] = toFloat(toDouble(from) +
                         double(elapsed) * (toDouble(launch) + 0.5 * elapsed * toDouble(acceleration)));
}

int vn_particleComputePaths(VN_ParticleStatus *setup, const VN_ParticleData *sources,
                            const VN_ParticleData *destinations, VN_ParticleData *paths)
{
    // Up is normalized in the settings themselves, so the caller's vector changes, even if a later
    // check fails.
    if (!normalize(setup->Up)) {
        VN_displayStatusError("Invalid up vector!");
        return -1;
    }
    if (sources->count != destinations->count || sources->count < 1) {
        VN_displayStatusError("Internal error in particle aniamtion. Sorry!");
        return -1;
    }
    if (setup->Shapes < 2) {
        VN_displayStatusError("Must have at least two trajectory samples!");
        return -1;
    }
    // The subtraction is done in 64 bits because the difference of two extreme frame numbers can
    // exceed an int.
    const float time = float(int64_t(setup->Stop) - setup->Start) / VN_frameRate;
    if (!(double(time) >= 0.0001)) {
        VN_displayStatusError("Must have start frame < stop frame!");
        return -1;
    }

    // 3 * Shapes must not overflow. Above INT_MAX / 3 the width becomes INT_MAX, and the
    // allocation has to judge that size.
    paths->width = setup->Shapes <= INT_MAX / 3 ? 3 * setup->Shapes : INT_MAX;
    paths->count = sources->count;
    if (vn_particleDataAllocate(paths) != 1) {
        VN_displayStatusError("Not enough memory for so many particles.");
        return -1;
    }

    // Row i of the sources belongs to row i of the destinations. Only the counts were compared;
    // both tables must also have a width of 3 for these casts to be right.
    const auto *from = reinterpret_cast<const VN_Vector *>(sources->data);
    const auto *to = reinterpret_cast<const VN_Vector *>(destinations->data);
    auto *out = reinterpret_cast<VN_Vector *>(paths->data);
    for (int64_t i = 0; i < paths->count; ++i)
        fly(from[i], to[i], setup->Up, setup->Gravity, time, setup->Shapes, out + i * setup->Shapes);
    return 1;
}

// The mean direction of the segments before and after a sample
static VN_Vector directionAt(const VN_Vector *path, int sample, int samples)
{
    // At either end of the path one of the two differences is zero, so the sum is simply the only
    // segment there. In between, both are made unit length first, so that a long segment counts no
    // more than a short one: (2, 0, 0) and (0, 1, 0) give the diagonal (0.71, 0.71, 0).
    const int before = sample > 0 ? sample - 1 : 0, after = sample < samples - 1 ? sample + 1 : sample;
    VN_Vector arriving = path[sample] - path[before], leaving = path[after] - path[sample];
    if (before != sample && after != sample) {
        normalize(arriving);
        normalize(leaving);
    }

    VN_Vector direction = arriving + leaving;
    // Opposite segments cancel out, as do samples that all lie in one place; the fixed axis stands
    // in for them.
    return normalize(direction) ? direction : VN_Vector{1, 0, 0};
}

int vn_particlePath2Xfm(const VN_ParticleData *paths, VN_ParticleData *frames, const VN_Vector *up)
{
    if (paths->width < 6 || paths->width % 3 != 0)
        return -1;
    const int samples = paths->width / 3;
    frames->width = samples <= INT_MAX / 16 ? 16 * samples : INT_MAX;
    frames->count = paths->count;
    if (vn_particleDataAllocate(frames) != 1)
        return -1;

    const auto *path = reinterpret_cast<const VN_Vector *>(paths->data);
    float *out = frames->data;
    for (int i = 0; i < paths->count; ++i, path += samples) {
        // X is set once for each path and carried from sample to sample. Without `up`, each sample
        // starts from the X of the one before, which keeps the frames from spinning; moving this
        // into the inner loop would lose that.
        VN_Vector x = up ? *up : VN_Vector{0, 0, 1};
        for (int sample = 0; sample < samples; ++sample) {
            VN_Vector y = directionAt(path, sample, samples);
            const float slope = dot(x, y);
            if (up) {
                // X stays fixed and Y gives way. With up (0, 0, 1) and direction (0.6, 0, 0.8),
                // the slope is 0.8, and Y becomes (0.6, 0, 0), then (1, 0, 0): the particle does
                // not tilt with the climb.
                y -= slope * x;
                if (!normalize(y))
                    y = {1, 0, 0};
            } else {
                // Here Y stays exact and X gives way: X (0, 0, 1) with Y (0.6, 0, 0.8) becomes
                // (-0.48, 0, 0.36), then (-0.8, 0, 0.6).
                x -= slope * y;
                if (!normalize(x))
                    x = {0, 1, 0};
            }

            const VN_Vector z = cross(x, y), position = path[sample];
            const float frame[16] = {x.x, y.x, z.x, position.x, x.y, y.y, z.y, position.y,
                                     x.z, y.z, z.z, position.z, 0,   0,   0,   1};
            out = std::copy(frame, frame + 16, out);
        }
    }
    return 1;
}
