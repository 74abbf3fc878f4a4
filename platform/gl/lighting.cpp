/*
 * Keeps the materials, lights and lighting models of a window and turns vertices from the caller's
 * coordinates into clip space with colour, fog and texture coordinates. Definitions are stored by
 * number, and binding only selects a number, so either may come first. A light is moved to eye
 * coordinates when it is bound or redefined, with the matrix of that moment. A VertexStage then
 * copies the matrices and builds a Lighting, which multiplies light and material colours in
 * advance, so that the work for each vertex stays small.
 */
#include "platform/gl/lighting.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/gl/call.h"
#include "platform/gl/raster.h"

// Materials, lights and lighting models, and the colours that they give to vertices.
namespace gl
{

// ---- Definitions ----

// A property: its token, and where its values are stored.
struct Property {
    // The token arrives as a float in the caller's list and is followed by `count` values.
    int token, count;
    float *values;
};

// Copies the values of known tokens to their places until LMNULL or the end of the list. An
// unknown token or a list that is cut short gives false, but the values read before it stay
// written.
static bool readProperties(const float *list, int count, std::initializer_list<Property> known)
{
    for (int at = 0; at < count;) {
        const int token = static_cast<int>(list[at++]);
        if (token == LMNULL)
            return true;
        const auto property =
            std::find_if(known.begin(), known.end(), [token](const Property &p) { return p.token == token; });
        if (property == known.end() || at + property->count > count)
            return false;
        std::copy_n(list + at, property->count, property->values);
        at += property->count;
    }
    return true;
}

// The table has one entry more than this, so that interpolation can read the entry after the last
// step.
static constexpr int GLOSS_STEPS = 1024;

// Stores the highlight as a table: it is faster for many vertices, and gives the same result on every machine.
static void makeGloss(Material &material)
{
    material.gloss.clear();
    if (!material.specular[0] && !material.specular[1] && !material.specular[2])
        return;
    material.gloss.resize(GLOSS_STEPS + 1);
    // Entry i holds (i / 1024) to the power of the shininess. With shininess 2, entry 512 is 0.25.
    for (size_t i = 0; i < material.gloss.size(); i++)
        material.gloss[i] =
            static_cast<float>(std::pow(static_cast<double>(i) / GLOSS_STEPS, material.shininess));
}

void lmdef(int kind, int number, int count, const float *properties)
{
    // A negative count would make an invalid range for the vector, so it is logged as an empty
    // list.
    logCall(__func__, kind, number, count, std::vector<float>(properties, properties + std::max(count, 0)));
    const LockedWindow window;
    if (!window)
        return;

    bool understood = false;
    if (kind == DEFMATERIAL) {
        // A new object replaces the old one instead of changing it, so a Lighting that still holds
        // the old material keeps it alive and unchanged.
        auto made = std::make_shared<Material>();
        Material &m = *made;
        understood = readProperties(properties, count,
                                    {{AMBIENT, 3, m.ambient},
                                     {DIFFUSE, 3, m.diffuse},
                                     {SPECULAR, 3, m.specular},
                                     {SHININESS, 1, &m.shininess},
                                     {ALPHA, 1, &m.alpha}});
        // Must follow the reading, since the table depends on the specular colour and the
        // shininess.
        makeGloss(m);
        window->materials[number] = std::move(made);
    } else if (kind == DEFLIGHT) {
        Light l;
        // Starts with the light's own values, so that a list without SPOTLIGHT leaves them as they
        // are.
        float ambient[3], spot[2] = {l.exponent, l.spread};
        understood = readProperties(properties, count,
                                    {{AMBIENT, 3, ambient}, // ignored: the lighting model has it
                                     {LCOLOR, 3, l.colour},
                                     {POSITION, 4, l.position},
                                     {SPOTDIRECTION, 3, l.direction},
                                     {SPOTLIGHT, 2, spot}});
        l.exponent = spot[0];
        l.spread = spot[1];
        window->lights[number] = l;
        // Slots hold a transformed copy of the light, so each slot bound to this number needs a
        // new one.
        for (int slot = 0; slot < 8; slot++)
            if (window->lightSlots[slot] == number)
                placeLight(*window, slot);
    } else if (kind == DEFLMODEL) {
        LightModel m;
        float local = 0, twoSided = 0;
        understood = readProperties(
            properties, count, {{AMBIENT, 3, m.ambient}, {LOCALVIEWER, 1, &local}, {TWOSIDE, 1, &twoSided}});
        m.localViewer = local != 0;
        m.twoSided = twoSided != 0;
        window->models[number] = m;
    }
    // Reached after storing: a definition of a known kind is kept with whatever was read before
    // the error.
    if (!understood)
        wrongUse("a lighting definition that is not understood");
}

void placeLight(Window &window, int slot)
{
    // A slot may name a light that is not defined yet. Nothing is placed then, and lmdef places it
    // once the definition comes.
    const auto light = window.lights.find(window.lightSlots[slot]);
    if (light == window.lights.end())
        return;

    const Matrix &view = window.stack.back();
    // Copies the whole light. The position and direction below are read from the definition, not
    // from this copy, so placing again never transforms twice.
    Light &placed = window.placed[slot] = light->second;
    const float *p = light->second.position, *d = light->second.direction;
    const Point position = Point{p[0], p[1], p[2], p[3]} * view;
    // The fourth component 0 keeps the translation of the matrix out of the direction.
    const Point direction = Point{d[0], d[1], d[2], 0} * view;
    std::copy_n(&position.x, 4, placed.position);
    std::copy_n(&direction.x, 3, placed.direction);
}

void lmbind(int target, int number)
{
    if (recorded<lmbind>(__func__, target, number))
        return;
    const LockedWindow window;
    if (!window)
        return;

    if (target == MATERIAL) {
        window->material = number;
    } else if (target == LMODEL) {
        window->model = number;
    } else if (target >= LIGHT0 && target < LIGHT0 + 8) {
        window->lightSlots[target - LIGHT0] = number;
        placeLight(*window, target - LIGHT0);
    } else {
        wrongUse("something unknown is bound for lighting");
    }
}

// ---- The colour of a vertex ----

static float dot(const float a[3], const float b[3])
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

// A vector of length zero stays zero instead of becoming NaN. A zero normal therefore faces no
// light and gets only the ambient colour.
static inline void normalize(float v[3])
{
    const float length = std::sqrt(dot(v, v)), inverse = length > 0 ? 1 / length : 1;
    for (int i = 0; i < 3; i++)
        v[i] *= inverse;
}

bool isLit(const Window &window)
{
    // A bound model must be defined, but a material need not be: the constructor of Lighting falls
    // back to a default one.
    return window.rgbDrawn() && window.viewing && window.models.contains(window.model);
}

Lighting::Lighting(const Window &window)
    : on(isLit(window)), isPerspective(gl::isPerspective(window)),
      fog(window.fog), sphere{window.sphere[0], window.sphere[1]}, fogStart(window.fogStart),
      fogEnd(window.fogEnd)
{
    // Without these, neither lighting nor setTextureAndFog is used by VertexStage, and the normal
    // matrix stays unset.
    if (!window.rgbDrawn() || !window.viewing)
        return;

    // The cofactors are the inverse transposed matrix up to a factor. Only the factor's sign matters.
    const auto &m = window.stack.back().m;
    for (int r = 0; r < 3; r++)
        for (int c = 0; c < 3; c++) {
            // Cyclic indices give each cofactor its sign without a separate factor. For r = 0, c =
            // 1 the result is m[1][2] * m[2][0] - m[1][0] * m[2][2].
            const int r1 = (r + 1) % 3, r2 = (r + 2) % 3, c1 = (c + 1) % 3, c2 = (c + 2) % 3;
            normals[r][c] = m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1];
        }
    // Expands along the first row. Nothing is divided by it, so a singular matrix causes no
    // infinities; a negative one, from a mirroring matrix, would turn the normals round.
    const float determinant = m[0][0] * normals[0][0] + m[0][1] * normals[0][1] + m[0][2] * normals[0][2];
    for (auto &row : normals)
        for (float &value : row)
            value = determinant < 0 ? -value : value;

    // Comes after the normal matrix, because sphere maps need that without lights too. The
    // material stays null here, so `colour` may be called only if `on` is set.
    if (!on)
        return;
    const auto boundMaterial = window.materials.find(window.material);
    static const auto plain = std::make_shared<const Material>();
    material = boundMaterial == window.materials.end() ? plain : boundMaterial->second;
    model = window.models.at(window.model);
    for (int i = 0; i < 3; i++)
        ambient[i] = model.ambient[i] * material->ambient[i];

    for (int slot = 0; slot < 8; slot++) {
        if (!window.lights.count(window.lightSlots[slot]))
            continue;
        const Light &light = window.placed[slot];
        // Packs the lights in use at the front, so that the loop over `count` skips empty slots.
        Ray &ray = rays[count++];
        for (int i = 0; i < 3; i++) {
            ray.diffuse[i] = light.colour[i] * material->diffuse[i];
            ray.specular[i] = light.colour[i] * material->specular[i];
            ray.direction[i] = light.direction[i];
        }
        ray.directional = light.position[3] == 0;
        // Divides by the fourth component once here: (2, 4, 6, 2) is the point (1, 2, 3). For a
        // directional light it is zero, and the position is a direction.
        for (int i = 0; i < 3; i++)
            ray.position[i] = ray.directional ? light.position[i] : light.position[i] / light.position[3];
        if (ray.directional)
            normalize(ray.position);
        ray.spot = light.spread < 180 && !ray.directional;
        normalize(ray.direction);
        // The spread is measured from the axis of the cone. At 60 degrees the cosine is 0.5, and
        // directions with a smaller cosine lie outside.
        ray.spreadCosine = static_cast<float>(std::cos(light.spread * 3.14159265358979323846 / 180));
        ray.exponent = light.exponent;
    }
}

void Lighting::findEyeNormal(const float n[3], float out[3]) const
{
    for (int c = 0; c < 3; c++)
        out[c] = n[0] * normals[0][c] + n[1] * normals[1][c] + n[2] * normals[2][c];
    normalize(out);
}

// Parallel projections look along -z everywhere, also at what lies behind the origin.
void Lighting::findViewer(const Point &at, float out[3]) const
{
    // In perspective the viewer is at the origin of eye coordinates, so the way to it is the
    // negated point.
    out[0] = isPerspective ? -at.x : 0;
    out[1] = isPerspective ? -at.y : 0;
    out[2] = isPerspective ? -at.z : 1;
    normalize(out);
}

void Lighting::colour(const Point &eye, const float given[3], float out[4]) const
{
    float normal[3], viewer[3] = {0, 0, 1};
    findEyeNormal(given, normal);
    if (model.localViewer || model.twoSided) {
        float toEye[3];
        findViewer(eye, toEye);
        // Turns the normal towards the viewer, so that the back of a surface is lit like a front.
        // This uses the true direction to the viewer even if the highlights use the fixed one.
        if (model.twoSided && dot(normal, toEye) < 0)
            for (float &value : normal)
                value = -value;
        if (model.localViewer)
            std::copy_n(toEye, 3, viewer);
    }

    float sum[3] = {ambient[0], ambient[1], ambient[2]};
    for (int r = 0; r < count; r++) {
        const Ray &ray = rays[r];
        float toLight[3] = {ray.position[0], ray.position[1], ray.position[2]};
        if (!ray.directional) {
            toLight[0] -= eye.x;
            toLight[1] -= eye.y;
            toLight[2] -= eye.z;
            normalize(toLight);
        }
        const float facing = dot(normal, toLight);
        if (!(facing > 0)) // also skips NaN
            continue;

        float strength = 1;
        if (ray.spot) {
            // Negated because `toLight` points to the light, while the spot direction points away
            // from it.
            const float along = -dot(toLight, ray.direction);
            if (along < ray.spreadCosine)
                continue;
            // With a spread above 90 degrees `along` can be negative, and a negative base with a
            // fractional exponent would give NaN.
            strength = ray.exponent ? std::pow(std::max(along, 0.0f), ray.exponent) : 1;
        }

        float gloss = 0;
        if (!material->gloss.empty()) {
            float half[3] = {toLight[0] + viewer[0], toLight[1] + viewer[1], toLight[2] + viewer[2]};
            normalize(half);
            const float shine = dot(normal, half), at = shine > 0 ? std::min(shine, 1.0f) * GLOSS_STEPS : 0;
            // A shine of 1 gives at = 1024. The step is held at 1023, and the fraction of 1 then
            // yields the last entry, so table[1] stays inside the table.
            const int step = std::min(static_cast<int>(at), GLOSS_STEPS - 1);
            const float *table = &material->gloss[static_cast<size_t>(step)];
            gloss = table[0] + (table[1] - table[0]) * (at - static_cast<float>(step));
        }
        for (int i = 0; i < 3; i++)
            sum[i] += strength * (ray.diffuse[i] * facing + ray.specular[i] * gloss);
    }

    for (int i = 0; i < 3; i++)
        out[i] = std::clamp(sum[i], 0.0f, 1.0f) * 255;
    out[3] = std::clamp(material->alpha, 0.0f, 1.0f) * 255;
}

void Lighting::setTextureAndFog(const Point &eye, const float given[3], Vertex &v) const
{
    if (fog) {
        const float range = fogEnd - fogStart;
        // The result is 1 at the start of the fog and 0 at its end. With fog from 10 to 30 and
        // eye.z = -15 it is 15 / 20 = 0.75.
        const float untilFogEnd = fogEnd + eye.z; // the eye looks along -z
        // Not clamped here but for each pixel, since a floor may be a single polygon.
        v.fog = untilFogEnd / (range ? range : 1e-6f);
    }

    // A sphere map is the picture of the surroundings in a mirroring ball.
    if (!sphere[0] && !sphere[1])
        return;
    float normal[3], toEye[3];
    findEyeNormal(given, normal);
    findViewer(eye, toEye);
    // Mirrors the direction to the viewer at the normal, then adds 1 to z. If both are (0, 0, 1),
    // the sum is (0, 0, 2), the length 4, and the texture coordinates are 0.5, the middle of the
    // picture.
    const float twice = 2 * dot(normal, toEye);
    const float mirrored[3] = {twice * normal[0] - toEye[0], twice * normal[1] - toEye[1],
                               twice * normal[2] - toEye[2] + 1};
    const float length = 2 * std::sqrt(dot(mirrored, mirrored));
    for (int i = 0; i < 2; i++)
        if (sphere[i])
            v.texture[i] = length > 0 ? mirrored[i] / length + 0.5f : 0.5f;
}

// ---- All of a vertex ----

Matrix clipMatrix(const Window &window)
{
    // Without a separate projection, the top of the stack leads straight to clip space.
    Matrix clip = window.viewing ? window.projection : window.stack.back();
    for (float(&row)[4] : clip.m)
        row[2] = (row[2] + row[3]) / 2;
    return window.viewing ? window.stack.back() * clip : clip;
}

VertexStage::VertexStage(const Window &window)
    : view(window.stack.back()), clip(clipMatrix(window)), textureMatrix(window.textureMatrix),
      lighting(window), rgb(window.rgbDrawn())
{
    const bool textured = rgb && window.texture;
    // An identity matrix would change nothing, so the multiplication for each vertex is saved.
    movesTexture = textured && std::memcmp(&textureMatrix, &IDENTITY, sizeof IDENTITY) != 0;
    needsEye = rgb && window.viewing && (window.fog || textured);
}

Vertex VertexStage::operator()(const GivenVertex &given) const
{
    const Point position = {given.x, given.y, given.z, 1};
    Vertex v = {.at = position * clip,
                .colour = {},
                .index = given.state.colour,
                .texture = {given.state.texture[0], given.state.texture[1]},
                .fog = 1,
                .position = {given.x, given.y, given.z}};
    if (!rgb)
        return v;

    // Otherwise the colour is unpacked from its lowest byte up: 0xff804020 gives 32, 64, 128 and
    // 255.
    if (lighting.on && given.state.lit)
        lighting.colour(position * view, given.state.normal, v.colour);
    else
        for (int c = 0; c < 4; c++)
            v.colour[c] = static_cast<float>(given.state.colour >> c * 8 & 0xff);
    if (needsEye)
        lighting.setTextureAndFog(position * view, given.state.normal, v);
    // Comes last, so that the matrix also acts on coordinates from a sphere map.
    if (movesTexture) {
        const Point at = Point{v.texture[0], v.texture[1], 0, 1} * textureMatrix;
        v.texture[0] = at.x;
        v.texture[1] = at.y;
    }
    return v;
}

} // namespace gl
