// Draws lights, waves and cameras as lines. The caller sets the colour.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/database/settings.h"
#include "core/deform/wave.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "draw/icons.h"
#include "draw/scene_draw.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// ---- Symbols

// The height of what the camera shows at a distance from it is `height` + `slope` * distance.
static struct {
    VN_Vector eye;
    float height = INFINITY, slope = 0;
} shown;

void vn_fitSymbols(const VN_Camera &camera)
{
    const bool perspective = camera.mode == VN_CAMERA_PERSPECTIVE;
    shown = {camera.position, perspective ? 0 : camera.fov, perspective ? 2 * std::tan(camera.fov / 2) : 0};
}

static float shownHeight(const VN_Vector &at)
{
    return shown.height + shown.slope * length(at - shown.eye);
}

// The part of the view's height below which a symbol would be a dot that nobody finds
static constexpr float VISIBLE = 0.0125f;

float vn_symbolRoom(const VN_Vector &at, float bone)
{
    constexpr float most = 0.2f, least = 0.0001f;
    const float height = shownHeight(at);
    return std::clamp(std::min(most * height, std::max(bone / 2, VISIBLE * height)), least, 1.0f);
}

template <class Draw>
static void drawScaled(const VN_Vector &around, float size, Draw draw)
{
    gl::pushmatrix();
    if (size != 1) {
        gl::translate(around.x, around.y, around.z);
        gl::scale(size, size, size);
        gl::translate(-around.x, -around.y, -around.z);
    }
    draw();
    gl::popmatrix();
}

// Draws a symbol that is about one unit large and stands at `at`. In a view of a large scene the symbol is enlarged.
template <class Draw>
static void drawSymbol(const VN_Vector &at, Draw draw)
{
    const float height = shownHeight(at);
    drawScaled(at, std::isfinite(height) ? std::max(VISIBLE * height, vn_symbolRoom(at)) : 1, draw);
}

// Draws the symbol of a light that has a direction but no position. The symbol points from the light's coordinates to
// the origin.
template <class Draw>
static void drawDirection(Draw draw)
{
    drawScaled(VN_origin, vn_symbolRoom(VN_origin), draw);
}

static void drawCross(const VN_Vector &at)
{
    drawSymbol(at, [&] {
        gl::translate(at.x, at.y, at.z);
        vn_drawUnitCross();
    });
}

void VN_modelDraw(__VN_Model *model, int withBrothers)
{
    for (; model; model = withBrothers ? model->brother : nullptr) {
        vn_drawInPlace(model, [](__VN_Model *shown) { vn_modelDrawLines(shown, /*surfaces=*/true); });
        VN_modelDraw(model->son, /*withBrothers=*/1);
    }
}

// ---- Lights

static void drawRay(float x1, float y1, float z1, float x2, float y2, float z2)
{
    gl::move(x1, y1, z1);
    gl::draw(x2, y2, z2);
}

// The cone of a light up to its range; `opening` in radians
static void drawCone(float opening, float end)
{
    constexpr float nearest = 0.1f, pi = std::numbers::pi_v<float>;
    const float radius = end * std::tan(opening / 2);
    gl::bgnclosedline();
    for (int i = 0; i < 20; ++i) {
        const float angle = float(i) * pi / 10;
        const VN_Vector point = {radius * std::cos(angle), radius * std::sin(angle), -end};
        gl::v3f(&point.x);
    }
    gl::endclosedline();
    for (int i = 0; i < 8; ++i) {
        const float angle = float(i) * pi / 4;
        drawRay(0, 0, -nearest, radius * std::cos(angle), radius * std::sin(angle), -end);
    }
}

// The inner cone that a spot lights fully, and the outer one where its light falls off
static void drawSpotCones(const light *source)
{
    if (length(source->interest - source->position) <= 1e-4f || !(source->end > 0.1f))
        return;

    const float inner = std::max(source->cone, 0.001f), widest = 0.999f * std::numbers::pi_v<float>;
    float matrix[4][4];
    vn_lightPlacementMatrix(source, matrix);
    gl::pushmatrix();
    gl::multmatrix(matrix);
    drawCone(std::min(inner, widest), source->end);
    drawCone(std::min(inner + source->spread, widest), source->end);
    gl::popmatrix();
}

static void drawInterest(const light *source, const __VN_GrafNode *node)
{
    drawCross(source->interest);

    // If the light itself is selected, its own node draws the cone.
    const __VN_GrafNode *spot = node ? node->next : nullptr;
    if (VN_shwCon && node && node->selected && spot && spot->type == VN_GRAF_SPOT && !spot->selected)
        drawSpotCones(source);
}

void vn_drawLight(light *source, const __VN_GrafNode *node, bool interest)
{
    if (interest)
        return drawInterest(source, node);
    if (source->type == VN_LIGHT_INFINITE)
        return drawDirection([=] { VN_drawInfLight(source); });
    if (source->type == VN_LIGHT_SUN)
        return drawDirection([=] { VN_drawSun(source); });

    const bool isSpot = source->type == VN_LIGHT_SPOT;
    if (__VN_Model *icon = isSpot ? VN_lightIcon : VN_bulbIcon) {
        (isSpot ? VN_setLigModel : VN_setBlbModel)(source);
        drawSymbol(source->position, [=] { VN_modelDraw(icon, /*withBrothers=*/1); });
    } else {
        drawCross(source->position);
    }
    vn_drawLightArea(source);
    if (isSpot && node && (node->selected ? VN_shwCon : VN_shwConUns))
        drawSpotCones(source);
}

void VN_lightDrawWire(light *source, int interest)
{
    if (interest && source->type != VN_LIGHT_SPOT)
        return;

    VN_GrafList *list = vn_currentGrafList();
    const VN_GrafType type = interest ? VN_GRAF_SPOT_INTEREST : VN_lightGetGrafType(source);
    vn_drawLight(source, list ? VN_findGlData(list, source, type) : nullptr, interest);
}

// ---- Waves, cameras

void vn_drawWave(wave_list_struct *wave)
{
    __VN_Model *icon = VN_waveGetIconModel(wave);
    if (!icon)
        return;

    const __VN_Model *attached = VN_waveGetNextAttachedModel(wave, /*previous=*/nullptr);
    gl::pushmatrix();
    if (attached)
        gl::multmatrix(attached->gmat);
    vn_drawInPlace(icon, [](__VN_Model *shown) { vn_modelDrawLines(shown, /*surfaces=*/true); });
    gl::popmatrix();
}

void vn_drawCamera(VN_Camera *camera, const __VN_GrafNode &node)
{
    if (node.type == VN_GRAF_CAMERA_INTEREST)
        return drawCross(camera->interest);

    if (VN_cameraIcon) {
        VN_camMat(camera, VN_cameraIcon->gmat);
        drawSymbol(camera->position, [] { VN_modelDraw(VN_cameraIcon, /*withBrothers=*/1); });
    } else {
        drawCross(camera->position);
    }
    if (node.selected ? VN_shwCon : VN_shwConUns)
        vn_drawCameraVolume(camera);
}
