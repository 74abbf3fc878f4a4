// Vertex colours, painted in the 3D view or set for all tagged vertices

#include <algorithm>
#include <map>

#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/vector.h"
#include "editor/paint/model_view/parts.h"
#include "editor/paint/session.h"
#include "editor/paint/tools.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/event.h"
#include "platform/irix/clock.h"

// Changes the colours of mesh vertices in two ways: with a brush that follows the pointer while a
// button is held, and with a preview that shows the drawing colour on the tagged vertices until it
// is applied or taken back. Both make lasting changes through setColour, which is called between
// VN_startRemember and VN_stopRemember on the model's history. The preview itself writes vertices
// without that history and keeps their own colours and the shading models in the static preview,
// to restore them later. The brush doesn't start while session.previewsVertices is set.
static bool isMesh()
{
    return !vn_viewpolys.empty();
}

// vertex.polygon must be a valid index into vn_viewpolys.
static vn_ViewPoly &polygonOf(const vn_ViewVertex &vertex)
{
    return vn_viewpolys[size_t(vertex.polygon)];
}

// Compares exactly, without a tolerance, so vertices that are only nearly at the same place count
// as separate.
static bool isAt(const vn_ViewVertex &vertex, const VN_Vector &position)
{
    return vertex.position.x == position.x && vertex.position.y == position.y &&
           vertex.position.z == position.z;
}

// With coincident vertices, the hit one is found by the search too, as it is at its own position.
// The result is empty if no polygon concerned may be changed.
std::vector<vn_ViewVertex *> vn_verticesWith(vn_ViewVertex &hit, bool withCoincident)
{
    const auto mayChange = [](const vn_ViewPoly &polygon) {
        return vn_paintSession->takesAllPolygons || polygon.isSelected;
    };
    std::vector<vn_ViewVertex *> vertices;
    if (!withCoincident && mayChange(polygonOf(hit)))
        vertices.push_back(&hit);
    for (vn_ViewPoly &polygon : vn_viewpolys)
        for (vn_ViewVertex &vertex : polygon.vertices)
            if (withCoincident && isAt(vertex, hit.position) && mayChange(polygon))
                vertices.push_back(&vertex);
    return vertices;
}

// The vertex's material then shows vertex colours.
static void setColour(vn_ViewVertex *vertex, uint32_t colour)
{
    const int material = polygonOf(*vertex).material;
    if (!vn_showsVertexColours(material)) {
        vn_rememberShading(material);
        vn_paintSetShading(material, VN_SHADING_VERTEX_COLOUR);
    }
    // Has to come before the assignment, while the vertex still holds its old colour; the shading
    // is likewise remembered before it is set.
    vn_rememberColour(*vertex);
    vertex->colour = colour;
    vn_paintWriteVertex(*vertex);
}

// ---- The brush

// Applies change(channel of the vertex, channel of the drawing colour) to all channels that tools may change.
template <class Change>
static uint32_t changedColour(uint32_t colour, const Change &change)
{
    uint32_t result = 0;
    for (size_t i = 0; i < 4; ++i) {
        const float value = change(float(colour >> 8 * i & 255), float(vn_paintSession->colour[i]));
        // Adding 0.5 rounds to the nearest integer, so 106.25 gives 106 and 106.5 gives 107. The
        // clamp comes before the conversion, as a float outside the range of the integer type
        // can't be converted reliably.
        result |= uint32_t(std::clamp(value + 0.5f, 0.0f, 255.0f)) << 8 * i;
    }
    return vn_paintFilterColorPick(colour, result);
}

namespace
{
class VertexBrush
{
  public:
    explicit VertexBrush(int held) : button(held) {}

    bool touch(vn_ViewVertex &hit)
    {
        // The left button with Shift averages, whatever the tool; it takes coincident vertices
        // even if the session doesn't.
        const bool isAveraging = button == VN_buttonLeft && vn_shiftHeld();
        const std::vector<vn_ViewVertex *> vertices =
            vn_verticesWith(hit, isAveraging || vn_paintSession->takesCoincident);
        // Computed before any vertex changes, so that all of them get the same mean.
        const uint32_t mean = isAveraging ? meanOf(vertices) : 0;
        bool isAny = false;
        for (vn_ViewVertex *vertex : vertices) {
            const uint32_t colour =
                isAveraging ? vn_paintFilterColorPick(vertex->colour, mean) : painted(*vertex);
            // An unchanged vertex gets no entry in the history, keeps its material's shading and
            // causes no redraw.
            if (colour == vertex->colour)
                continue;
            setColour(vertex, colour);
            isAny = true;
        }
        return isAny;
    }

  private:
    static uint32_t meanOf(const std::vector<vn_ViewVertex *> &vertices)
    {
        uint32_t mean = 0;
        for (int i = 0; i < 32 && !vertices.empty(); i += 8) {
            uint32_t sum = 0;
            for (const vn_ViewVertex *vertex : vertices)
                sum += vertex->colour >> i & 255;
            mean |= sum / uint32_t(vertices.size()) << i;
        }
        return mean;
    }

    // The drawing colour is multiplied by its alpha. The pen blends it once with the colour from before the stroke; the
    // other tools keep changing the vertex while the button is held.
    uint32_t painted(const vn_ViewVertex &vertex)
    {
        const float alpha = float(vn_paintSession->colour[3]) / 255;
        switch (vn_paintSession->tool) {
        case VN_PAINT_PEN:
            // try_emplace stores the colour only at the first touch and later returns the stored
            // one. With alpha 128 and a drawing channel of 128, a channel of 0 becomes 128 and
            // stays there however often the pen passes.
            return changedColour(
                before.try_emplace(&vertex, vertex.colour).first->second,
                [alpha](float present, float drawing) { return present * (1 - alpha) + drawing; });
        case VN_PAINT_SPRAY:
            // Approaches the drawing colour step by step: with full alpha and a drawing channel of
            // 255, a channel of 0 becomes 51, then 92.
            return changedColour(vertex.colour, [alpha](float present, float drawing) {
                constexpr float SHARE = 0.2f;
                return present * (1 - SHARE * alpha) + SHARE * drawing;
            });
        case VN_PAINT_LUMINANCE: {
            // With full alpha, the left button multiplies by 1.0625, so 100 becomes 106; the other
            // button multiplies by 0.9375, so 100 becomes 94. A channel of 0 stays 0.
            const float step = alpha / 16, factor = button == VN_buttonLeft ? 1 + step : 1 - step;
            return changedColour(vertex.colour, [factor](float present, float) { return present * factor; });
        }
        default:
            return vertex.colour;
        }
    }

    const int button;
    // Colours from before the stroke. The keys are addresses, so the vertices must not move in
    // memory while the brush exists.
    std::map<const vn_ViewVertex *, uint32_t> before;
};
} // namespace

void vn_paintVertexBrush()
{
    vn_PaintSession &session = *vn_paintSession;
    const int button = vn_buttonHeld(VN_buttonMiddle) ? VN_buttonMiddle : VN_buttonLeft;
    // Setting the colour is the last condition, so the earlier ones return without having changed
    // it.
    if (!isMesh() || session.previewsVertices || session.model->nbMtrl == 0 || !vn_paintCurColSet(button))
        return;

    VN_UndoList &history = session.modelHistory;
    VN_startRemember(&history);
    VertexBrush brush(button);
    vn_PointerTrail trail;
    do {
        bool isAny = false;
        for (const vn_PaintHit &hit : trail.next())
            isAny |= hit.vertex && brush.touch(*hit.vertex);
        if (isAny)
            vn_paintElemDraw();
        // The pause limits how fast the other tools build up on a vertex. The pen gives the same
        // result at each pass and needs none.
        if (session.tool != VN_PAINT_PEN)
            irix::pause(0.04);
    } while (vn_stillHeld(button));
    VN_stopRemember(&history);
    vn_paintCurColSet(VN_buttonLeft);
}

// ---- Preview of the drawing colour on all tagged vertices, until it is applied or cancelled

namespace
{
struct Preview {
    std::vector<int> shadingModels; // of the materials, before the preview
    // Each vertex with its own colour from before the preview.
    std::vector<std::pair<vn_ViewVertex *, uint32_t>> vertices;
};
} // namespace

static Preview preview;

// Returns the drawing colour, but with channels of this one where tools may not change them.
static uint32_t withDrawingColour(uint32_t colour)
{
    const auto &channels = vn_paintSession->colour;
    // Channel 0 is in the lowest byte: 1, 2, 3, 4 give 0x04030201. The last channel is shifted as
    // unsigned, because 128 or more would not fit into a signed 32-bit integer there.
    return vn_paintFilterColorPick(colour, uint32_t(channels[0] | channels[1] << 8 | channels[2] << 16) |
                                               uint32_t(channels[3]) << 24);
}

static void showPreview()
{
    // Starts from the own colour, not the one shown, so repeated changes of the drawing colour
    // don't add up.
    for (const auto &[vertex, own] : preview.vertices) {
        vertex->colour = withDrawingColour(own);
        vn_paintWriteVertex(*vertex);
    }
}

static void startPreview()
{
    preview = {};
    const __VN_Model &model = *vn_paintSession->model;
    // The position in the list is the material's number, which endPreview relies on.
    for (int i = 0; i < model.nbMtrl; ++i)
        preview.shadingModels.push_back(model.mtrl[i]->shadingModel);
    for (vn_ViewVertex *vertex : vn_listTagged.vertices) {
        preview.vertices.emplace_back(vertex, vertex->colour);
        vn_paintSetShading(polygonOf(*vertex).material, VN_SHADING_VERTEX_COLOUR);
    }
    // Comes after all own colours are stored; otherwise a vertex listed twice would store a
    // previewed colour.
    showPreview();
}

// Does nothing if there is no preview, as both lists are then empty.
static void endPreview()
{
    for (const auto &[vertex, own] : preview.vertices) {
        vertex->colour = own;
        vn_paintWriteVertex(*vertex);
    }
    for (size_t i = 0; i < preview.shadingModels.size(); ++i)
        vn_paintSetShading(int(i), preview.shadingModels[i]);
    preview = {};
}

void vn_paintVertexPreviewOn()
{
    if (!isMesh())
        return;
    startPreview();
    vn_paintElemDraw();
}

void vn_paintVertexPreviewOff()
{
    endPreview();
    vn_paintElemDraw();
}

void vn_paintVertexPreviewColour()
{
    showPreview();
    if (!preview.vertices.empty())
        vn_paintElemDraw();
}

void vn_paintVertexPreviewApply()
{
    if (preview.vertices.empty())
        return;

    // Copied because endPreview clears the list.
    std::vector<vn_ViewVertex *> vertices;
    for (const auto &[vertex, own] : preview.vertices)
        vertices.push_back(vertex);
    // Restores the own colours and shading first, so that setColour remembers these and not the
    // previewed ones.
    endPreview();
    VN_UndoList &history = vn_paintSession->modelHistory;
    VN_startRemember(&history);
    for (vn_ViewVertex *vertex : vertices)
        setColour(vertex, withDrawingColour(vertex->colour));
    VN_stopRemember(&history);
    // The applied colours are now the own ones, so ending this new preview keeps them.
    startPreview();
}
