/*
 * Makes solid textures (marble, wood and cloud) and finds their colour at a point in space. A
 * VN_ttMake function allocates the texture and sets its noise octaves; VN_ttSetColorMap and
 * VN_ttSetTform fill its colour table and placement. VN_ttApplyTxt3d then moves the point by the
 * placement, turns it into a value by noise, and looks that value up in the table, so the colours
 * must be set before.
 */
#include "core/tt/txt3d.h"
#include "core/system/errors.h"

#include <math.h>

#include <algorithm>
#include <iterator>

#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/tt/noise.h"

static constexpr int lastColour = 1023;

// --- making

static VN_Txt3d *make(int32_t kind, float frequency, float angle, float turbulence)
{
    auto *made = static_cast<VN_Txt3d *>(VN_calloc(1, sizeof(VN_Txt3d)));
    if (!made)
        return nullptr;

    // vn_noise reads its table without checking that it is filled, so this has to come before any
    // evaluation.
    VN_ttnInitNoise();
    made->type = kind;
    made->angFreq = float(2 * M_PI * frequency);
    made->slope = float(tan(angle));
    made->turb = turbulence;
    return made;
}

// Makes the amplitudes add up to 1, so that callers only have to set their proportions.
static void normalize(VN_Txt3d *txt)
{
    float sum = 0;
    for (int i = 0; i < txt->nbOctaves; ++i)
        sum += txt->octaves[i].amp;
    // Without octaves the loop is empty, and the sum of 0 divides nothing.
    for (int i = 0; i < txt->nbOctaves; ++i)
        txt->octaves[i].amp /= sum;
}

// Each octave has twice the frequency of the one before.
static void setOctaves(VN_Txt3d *txt, int count, float decay)
{
    txt->nbOctaves = std::clamp(count, 0, int(std::size(txt->octaves)));
    float frequency = 1;
    // With a decay of 1, three octaves get 0.5, 0.25 and 0.125, which normalize turns into about
    // 0.57, 0.29 and 0.14.
    for (int i = 0; i < txt->nbOctaves; ++i, frequency *= 2)
        txt->octaves[i] = {float(0.5 * pow(frequency, -decay)), frequency};
    normalize(txt);
}

VN_Txt3d *VN_ttMakeMarble(float frequency, float angle, float turbulence, int nbIter, float decay)
{
    VN_Txt3d *made = make(VN_SOLID_MARBLE, frequency, angle, turbulence);
    if (made)
        setOctaves(made, nbIter, decay);
    return made;
}

VN_Txt3d *VN_ttMakeWood(float frequency, float angle, float turbulence, float decay)
{
    VN_Txt3d *made = make(VN_SOLID_WOOD, frequency, angle, turbulence);
    if (!made)
        return nullptr;

    made->nbOctaves = 2;
    made->octaves[0] = {0.8f, 1};
    // A decay of 1 gives 0.1 here, so the normalized amplitudes are about 0.89 and 0.11.
    made->octaves[1] = {float(0.8 * pow(8, -decay)), 8};
    normalize(made);
    return made;
}

VN_Txt3d *VN_ttMakeCloud(int nbIter, float decay)
{
    VN_Txt3d *made = make(VN_SOLID_CLOUD, /*frequency=*/0, /*angle=*/0, /*turbulence=*/0);
    if (made)
        setOctaves(made, nbIter, decay);
    return made;
}

// --- colours and placement

static VN_RGBA operator+(const VN_RGBA &a, const VN_RGBA &b)
{
    return {a.red + b.red, a.green + b.green, a.blue + b.blue, a.alpha + b.alpha};
}

static VN_RGBA operator*(const VN_RGBA &colour, float factor)
{
    return {colour.red * factor, colour.green * factor, colour.blue * factor, colour.alpha * factor};
}

void VN_ttSetColorMap(VN_Txt3d *txt, VN_RGBA c0, VN_RGBA c1, VN_RGBA c2, VN_RGBA c3, VN_RGBA c4, float p1,
                      float p2, float p3)
{
    // Positions from files may be out of order or outside of the ramp.
    const float positions[] = {p1, p2, p3};
    float last = 0;
    for (int i = 0; i < 3; ++i) {
        // A position that doesn't exceed the one before takes its place: 0.5, 0.3, 2 become 0.5,
        // 0.5, 1, and so the entries 511, 511, 1023.
        if (positions[i] > last)
            last = std::min(positions[i], 1.0f);
        txt->colorPos[i] = int32_t(last * float(lastColour));
    }

    const VN_RGBA colours[] = {c0, c1, c2, c3, c4};
    const int ends[] = {0, txt->colorPos[0], txt->colorPos[1], txt->colorPos[2], lastColour};
    for (int k = 1; k < 5; ++k) {
        const int length = ends[k] - ends[k - 1];
        // Two equal positions make a sharp edge: the next span that isn't empty starts with its
        // own colour and overwrites the shared entry. Skipping also avoids a division by 0.
        if (length == 0)
            continue;

        const VN_RGBA step = (colours[k] + colours[k - 1] * -1) * (1.0f / float(length));
        VN_RGBA colour = colours[k - 1];
        for (int i = ends[k - 1]; i < ends[k]; ++i, colour = colour + step)
            txt->colorMap[i] = colour;
        // Sets the end exactly, without the rounding errors of the repeated sums. The last entry
        // of the table is written only here.
        txt->colorMap[ends[k]] = colours[k];
    }
}

void VN_ttSetTform(VN_Txt3d *txt, const float matrix[4][4])
{
    txt->tformSet = 0;
    // The fourth column is ignored. If the rest equals VN_identite, tformSet stays 0 and
    // evaluation skips the multiplication.
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 3; ++j) {
            txt->tform[i][j] = matrix[i][j];
            txt->tformSet |= matrix[i][j] != VN_identite[i][j];
        }
}

// --- evaluation

static float noiseAt(const VN_Vector &p, float frequency)
{
    return vn_noise(frequency * p.x, frequency * p.y, frequency * p.z);
}

// Parallel stripes, bent by the noise.
static float marble(const VN_Txt3d *txt, const VN_Vector &p)
{
    float turbulence = 0;
    // Folding the noise at 0.5 makes creases: 0.5 gives 0, while 0 and 1 both give 1.
    for (int i = 0; i < txt->nbOctaves; ++i)
        turbulence += txt->octaves[i].amp * fabsf(2 * noiseAt(p, txt->octaves[i].freq) - 1);
    // The sine is mapped to 0..1. angFreq includes 2 pi, so a frequency of 2 repeats the stripes
    // every 0.5 units along X.
    return 0.5f - 0.5f * sinf(txt->angFreq * (p.x + txt->slope * p.y + txt->turb * turbulence));
}

// Rings round the X axis.
static float wood(const VN_Txt3d *txt, const VN_Vector &p)
{
    // Relies on the two octaves that VN_ttMakeWood sets; nbOctaves isn't read.
    const float bend = txt->octaves[0].amp * noiseAt(p, txt->octaves[0].freq) +
                       txt->octaves[1].amp * noiseAt(p, txt->octaves[1].freq);
    const float radius = sqrtf(p.y * p.y + p.z * p.z);
    return 0.5f - 0.5f * sinf(txt->angFreq * (radius + txt->slope * p.x + txt->turb * bend));
}

static float cloud(const VN_Txt3d *txt, const VN_Vector &p)
{
    float sum = 0;
    for (int i = 0; i < txt->nbOctaves; ++i)
        sum += txt->octaves[i].amp * noiseAt(p, txt->octaves[i].freq);
    // A smooth step raises the contrast but keeps 0, 0.5 and 1: 0.25 becomes about 0.16.
    return sum * sum * (3 - 2 * sum);
}

static VN_RGBA lookUp(const VN_Txt3d *txt, float value)
{
    // 0 for NaN, too
    const float position = value > 0 ? std::min(value, 1.0f) * float(lastColour) : 0;
    // Blends neighbouring entries: 0.5 is position 511.5, half of 511 and half of 512. At 1 the
    // index is already the last, so the neighbour has to be limited.
    const int index = int(position);
    const float fraction = position - float(index);
    return txt->colorMap[index] * (1 - fraction) + txt->colorMap[std::min(index + 1, lastColour)] * fraction;
}

void VN_ttApplyTxt3d(VN_Txt3d *txt, const float point[3], VN_RGBA *colour)
{
    VN_Vector p = {point[0], point[1], point[2]};
    if (txt->tformSet)
        VN_vectorMultiplyMatrix(&p, txt->tform, &p, 1);

    switch (txt->type) {
    case VN_SOLID_MARBLE:
        *colour = lookUp(txt, marble(txt, p));
        break;
    case VN_SOLID_WOOD:
        *colour = lookUp(txt, wood(txt, p));
        break;
    case VN_SOLID_CLOUD:
        *colour = lookUp(txt, cloud(txt, p));
        break;
    // The caller's colour stays as it was.
    default:
        vn_printMessage(VN_SEVERITY_ERROR, "Unexpected default in file '%s' at line %d:\n   %s", "tt/tt",
                        __LINE__, "Unknown 3D texture type.");
    }
}
