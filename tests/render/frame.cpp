/*
 * Builds small scenes by hand and brings them through the renderer's own samplers. Materials,
 * lights, triangles and vertices are kept in deques, because others point at them and they must
 * not move while more are added. prepare() turns the settings in VN_ren and VN_database into a ray
 * grid, lights and bins of triangles, which render() then samples. The constructor overwrites both
 * globals and the destructor clears them, so only one Frame can be in use at a time.
 */
#include "tests/render/frame.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/render/framestate.h"

#include <math.h>
#include <stdlib.h>

#include <algorithm>

#include "core/matter/render/rencontrol.h"
#include "core/render/frame.h"
#include "core/render/ray/scanlines.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_flags.h"
#include "core/render/sampling/sampling.h"
#include "core/system/chunk.h"
#include "core/system/vector_operators.h"

Frame::Frame(int width, int height)
{
    VN_ren = {};
    VN_renControlInit(&VN_ren);
    VN_fadeInit(&VN_ren.fade);
    VN_fogInit(&VN_ren.fog);
    VN_ren.xres = int16_t(width);
    VN_ren.yres = int16_t(height);
    VN_ren.sampling = 1;
    VN_ren.emptySpace = 0.15f;
    VN_ren.dotxt = 0;

    VN_database = {};
    VN_database.clear = {0, 0, 0, 0, -100000, -100000};
    // Each minimum starts above its maximum, so the first point added to such a box sets both.
    VN_database.emptyBound = {100000, -100000, 100000, -100000, 100000, -100000};
    VN_Camera &camera = VN_database.camera;
    camera.interest = {0, 0, -1};
    camera.fov = float(M_PI / 2);
    camera.nearPlane = 0.1f;
    camera.farPlane = 32768;
    vn_makeRenderArena();
}

Frame::~Frame()
{
    VN_chunkFreeAll(VN_renChunk);
    VN_database = {};
    // These strings have to be freed before VN_ren is cleared, as their addresses are lost then.
    for (char *text : {VN_ren.rleprefx, VN_ren.prescrpt, VN_ren.pstscrpt})
        free(text);
    VN_ren = {};
}

__VN_Material &Frame::material(int shadingModel, VN_RGBA diffuse)
{
    __VN_Material &made = materials.emplace_back();
    VN_materialInitialize(&made);
    made.shadingModel = int16_t(shadingModel);
    made.diffuse = diffuse;
    made.work = {{0, 0, 0, 0}, {0, 0, 0, 0}, diffuse, {1, 1, 1, 0}, 0, 1, 1, 1};
    // Entry i holds i / 200 to the power of the exponent, and the step to the next entry for
    // interpolation: with an exponent of 2, entry 100 holds 0.25 and about 0.005. The table is
    // made once, so a later change of the exponent doesn't reach it.
    for (int i = 0; i < 200; ++i) {
        const float value = powf(float(i) / 200, made.exponent),
                    next = powf(float(i + 1) / 200, made.exponent);
        made.specularTable[i] = {value, next - value};
    }
    return made;
}

light &Frame::pointLight(VN_Vector position)
{
    light &made = lights.emplace_back();
    vn_lightInitialize(&made, VN_LIGHT_POINT);
    made.position = position;
    // The new light goes to the head of the list, so the last one added comes first.
    made.next = VN_database.lights;
    VN_database.lights = &made;
    return made;
}

tn &Frame::triangle(VN_Vector a, VN_Vector b, VN_Vector c, __VN_Material &material)
{
    tn &made = triangles.emplace_back();
    made = {};
    made.material = &material;
    const VN_Vector normal = cross(b - a, c - a);
    const VN_Vector corners[3] = {a, b, c};
    for (int i = 0; i < 3; ++i) {
        // A triangle gets vertices of its own, so sphere() can change their normals without
        // touching a neighbour. The corners mustn't lie on one line, or the normal has no length
        // to divide by.
        VN_RVertex &vertex = vertices.emplace_back();
        vertex = {};
        vertex.position = vertex.camPosition = corners[i];
        vertex.camNormal = normal * (1 / length(normal));
        made.vertex[i] = &vertex;
    }
    return made;
}

void Frame::rectangle(VN_Vector corner, VN_Vector side, VN_Vector up, __VN_Material &material)
{
    triangle(corner, corner + side, corner + side + up, material);
    triangle(corner, corner + side + up, corner + up, material);
}

void Frame::sphere(VN_Vector centre, float radius, int steps, __VN_Material &material)
{
    const auto unitAt = [&](int ring, int i) {
        const double down = M_PI * ring / steps, round = M_PI * i / steps;
        return VN_Vector{float(sin(down) * cos(round)), float(cos(down)), float(-sin(down) * sin(round))};
    };
    for (int ring = 0; ring < steps; ++ring)
        for (int i = 0; i < 2 * steps; ++i) {
            const VN_Vector n[4] = {unitAt(ring, i), unitAt(ring + 1, i), unitAt(ring + 1, i + 1),
                                    unitAt(ring, i + 1)};
            for (int half = 0; half < 2; ++half) {
                // In the last ring, the first half has two corners at the lower pole, and in ring
                // 0 the second half has two at the upper one. With 4 steps, 48 of 64 triangles
                // remain.
                if (ring == (half ? 0 : steps - 1)) // a pole
                    continue;
                const VN_Vector own[3] = {n[0], n[half + 1], n[half + 2]};
                tn &made = triangle(centre + radius * own[0], centre + radius * own[1],
                                    centre + radius * own[2], material);
                // The flat normals from triangle() give way to those of the true sphere, which are
                // the unit vectors of the corners.
                made.renderFlags |= VN_RENDER_SMOOTH;
                for (int k = 0; k < 3; ++k)
                    made.vertex[k]->camNormal = own[k];
            }
        }
}

// Registers a triangle in its scanlines and with its bounding box for traced rays.
void Frame::registerTriangle(tn &triangle)
{
    VN_Vector p[3];
    for (int i = 0; i < 3; ++i) {
        p[i] = triangle.vertex[i]->camPosition;
        VN_worldToPrsp1(&p[i], &triangle.vertex[i]->screen);
    }
    if ((triangle.renderFlags & VN_RENDER_TRANSPARENT) || triangle.material->staticBlur)
        triangle.renderFlags |= VN_RENDER_LAYERED;

    // This comes before the return below, as traced rays can meet triangles that the eye doesn't
    // see.
    runs.push_back({&triangle, 1, VN_database.traced});
    VN_database.traced = &runs.back();

    const VN_Pspoint &a = triangle.vertex[0]->screen, &b = triangle.vertex[1]->screen,
                     &c = triangle.vertex[2]->screen;
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [bottom, top] = std::minmax({a.y, b.y, c.y});
    // Left out for eye rays: a triangle with a corner nearer than the near plane, as nothing is
    // clipped here, one whose plane passes through the eye, and one wholly above or below the
    // picture.
    if (std::max({p[0].z, p[1].z, p[2].z}) > VN_database.nearZ ||
        fabsf(dot(cross(p[1] - p[0], p[2] - p[0]), p[0])) < 1e-6f || top < 0 || bottom > VN_database.winYMax)
        return;
    // Heights from 3.4 to 7.2 give the rows 3 to 8, kept within the picture.
    const int row = int(std::min(top + 1, VN_database.winYMax));
    vn_SampleSpan span = {{{left, right + 1, 0, 0}}, row, int(std::max(bottom, 0.0f)), &triangle};
    if (VN_ren.antalias)
        span.pixels = vn_touchedPixels(left, right, bottom, top);
    vn_binSpan(span);
}

void Frame::prepare()
{
    VN_FrameState &frame = VN_database;
    frame.xMax = frame.colMax = VN_ren.xres - 1;
    frame.yMax = frame.lineMax = VN_ren.yres - 1;
    // With 64 pixels and a sampling of 2, the last sample is number 128: the filter is 3 wide, and
    // for the last pixel it covers 126 to 128.
    frame.winXMax = float(VN_ren.xres * VN_ren.sampling + VN_ren.sampling - 2);
    frame.winYMax = float(VN_ren.yres * VN_ren.sampling + VN_ren.sampling - 2);
    frame.nearZ = -frame.camera.nearPlane;

    // Triangular weights whose sum is 1
    const int size = frame.filterSize = 2 * VN_ren.sampling - 1;
    // For a sampling of 2, the weights are 1, 2, 1 in both directions, divided by 16.
    for (int i = 0; i < size; ++i)
        for (int k = 0; k < size; ++k)
            frame.filter[i][k] = float(std::min(i + 1, size - i) * std::min(k + 1, size - k)) /
                                 float(VN_ren.sampling * VN_ren.sampling * VN_ren.sampling * VN_ren.sampling);
    vn_initFade();
    vn_initDof();
    // The camera has to be ready before the lights are transformed and the triangles projected.
    VN_camera();
    vn_lights();

    // Entries from an earlier call go first, so that prepare can be repeated after a change.
    runs.clear();
    frame.traced = nullptr;
    frame.spans = vn_newBinnedSpans();
    for (tn &triangle : triangles)
        registerTriangle(triangle);
    vn_binTracedTriangles();
}

std::vector<VN_RGBAZO> Frame::render(bool adaptive)
{
    std::vector<VN_RGBAZO> picture(size_t(VN_ren.xres) * VN_ren.yres);
    // A row is copied to its place by its number, so the order in which rows come doesn't matter.
    vn_samplePicture(adaptive, [&](VN_RGBAZO *row, int line) {
        std::copy_n(row, VN_ren.xres, picture.begin() + size_t(line) * VN_ren.xres);
    });
    return picture;
}

VN_Vector Frame::seenAt(float column, float row) const
{
    const VN_FrameState &frame = VN_database;
    // Columns and rows count samples, not pixels: with a sampling of 2, column 10 is where pixel 5
    // begins.
    const VN_Vector d = {frame.gridOrigin.x + column * frame.gridStep[0],
                         frame.gridOrigin.y + row * frame.gridStep[1], frame.gridOrigin.z};
    return d * (1 / length(d));
}
