// Makes a database of scenes that each show a feature of the renderer.
//
//     render_gallery DATABASE
//
// If a scene exists, a new version is saved.

#include <math.h>

#include <vector>

#include "core/matter/texture3d.h"
#include "samples/scene_maker.h"

// ---- Pictures that show their orientation

// A white F on four colours: red and green in the upper half, blue and yellow in the lower one
static VN_Vector letter(double x, double y)
{
    // Both coordinates run from 0 to 1, and y counts downwards, so y below 0.5 is the upper half.
    const bool stem = x > 0.3 && x < 0.42 && y > 0.15 && y < 0.85;
    // The upper arm ends at x 0.75 and the lower one at 0.62. As the strokes have no symmetry, a
    // picture that is mirrored, turned or swapped can be told from the plain one.
    const bool arms = x > 0.3 && ((y > 0.15 && y < 0.27 && x < 0.75) || (y > 0.42 && y < 0.54 && x < 0.62));
    // The letter is tested before the quarters because its strokes cross their borders: the stem
    // passes y 0.5 and the arms pass x 0.5.
    if (stem || arms)
        return vector(1, 1, 1);
    if (y < 0.5)
        return x < 0.5 ? vector(0.8, 0.15, 0.1) : vector(0.1, 0.6, 0.2);
    return x < 0.5 ? vector(0.1, 0.25, 0.8) : vector(0.85, 0.7, 0.1);
}

static VN_Vector checker(double x, double y)
{
    // Truncation numbers the squares 0 to 7 in each direction, and an odd sum is light. At (0.2,
    // 0.1) it is 1 + 0, so light; at (0.3, 0.1) it is 2 + 0, so dark. The even number of squares
    // lets the pattern continue across the edges when the picture is repeated.
    return (int(x * 8) + int(y * 8)) % 2 ? vector(0.9, 0.9, 0.85) : vector(0.2, 0.25, 0.3);
}

// Round bumps, highest in the middle
static VN_Vector knobs(double x, double y)
{
    // Each direction is cut into 4 cells, and a and b are the offsets from the middle of the cell,
    // from -0.5 to just under 0.5.
    const double a = fmod(4 * x, 1) - 0.5, b = fmod(4 * y, 1) - 0.5;
    // The height falls to 0 at a radius of sqrt(1/5), about 0.45, so a bump ends just inside its
    // cell and neighbours don't touch. Without the max, the corners of a cell would go down to 1 -
    // 5 * 0.5 = -1.5.
    const double height = std::max(0.0, 1 - 5 * (a * a + b * b));
    return vector(height, height, height);
}

// A panorama with sky, horizon, ground and a sun
static VN_Vector surroundings(double x, double y)
{
    // The sun is 0.02 in radius across and 0.04 down. That is round if the width of the picture
    // stands for a full turn and its height for half a turn: 7.2 degrees each way.
    if (hypot(x - 0.25, 0.5 * (y - 0.3)) < 0.02)
        return vector(1, 1, 0.8);
    // The ground darkens from a factor of 0.95 at the horizon to 0.7 at the bottom edge.
    if (y > 0.5)
        return vector(0.35, 0.28, 0.2) * float(1.2 - 0.5 * y);
    // The sky pales from (0.3, 0.5, 0.95) at the top to (0.8, 0.9, 0.95) at the horizon.
    return vector(0.3 + y, 0.5 + 0.8 * y, 0.95);
}

// ---- Objects

static __VN_Model *addBall(const char *name, __VN_Material *material, VN_Vector position, double radius = 1)
{
    // The sphere lies around the model's own origin, so a ball rests on the floor when the y of
    // its position equals its radius.
    const auto ball = [=](double round, double up) { return onSphere(round, up, radius); };
    return show(newModel(name, VN_MODELTYPE_MESH, meshOver(64, 32, /*round=*/true, ball), position),
                material);
}

static __VN_Model *addBlock(const char *name, __VN_Material *material, VN_Vector position, VN_Vector half,
                            VN_Vector angles = {})
{
    Faces faces;
    // The vector holds half the edge lengths: a block with half.y = 0.7 is 1.4 high and stands on
    // the floor when placed at y = 0.7.
    addBox(faces, {}, half);
    return show(newModel(name, VN_MODELTYPE_MESH, meshOfFaces(faces), position, angles), material);
}

static __VN_Model *addSheet(const char *name, __VN_Material *material, VN_Vector position, double half,
                            VN_Vector angles = {})
{
    // Maps 0 to 1 onto -half to half in the plane z = 0. With half = 1.4, x = 0.25 gives -0.7. The
    // origin is in the middle, so the angles turn a sheet about its centre.
    const auto sheet = [=](double x, double y) { return vector(half * (2 * x - 1), half * (2 * y - 1), 0); };
    return show(newModel(name, VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, sheet), position, angles),
                material);
}

static void addFloor(const fs::path &pictures, double depth = 40)
{
    __VN_Material *material = newMaterial("floor", vector(1, 1, 1), 0);
    // One repetition covers 8 units and the picture has 8 squares, so a square stays 1 unit wide
    // for any depth that is a multiple of 8: 40 gives 5 repetitions, 160 gives 20.
    addPicture(material, writePicture(pictures / "checker", 64, checker), VN_T2D_XZ, int(depth / 8));
    // The floor is a square that is centred on x and starts at z = 12, near the camera. A depth of
    // 40 ends at z = -28. As z falls while y grows, the x direction crossed with the y direction
    // points up.
    const auto floor = [=](double x, double y) { return vector(depth * (x - 0.5), 0, 12 - depth * y); };
    show(newModel("floor", VN_MODELTYPE_MESH, meshOver(1, 1, /*round=*/false, floor), {}), material);
}

static void addLamps()
{
    // The key light is the only one of the two that casts shadows. The weaker sky light still
    // reaches the places that the key light's shadow covers.
    addLight("key", VN_LIGHT_POINT, vector(-6, 9, 9), vector(0.75, 0.72, 0.68), /*shadow=*/true);
    addLight("sky", VN_LIGHT_INFINITE, vector(0.5, 0.8, 0.6), vector(0.25, 0.27, 0.32), /*shadow=*/false);
}

// ---- The scenes

static void shading(const fs::path &pictures)
{
    addFloor(pictures);
    const char *names[] = {"constant", "face", "lambert", "phong", "blinn", "shadow", "vertex"};
    // The bound has to match the number of names.
    for (int i = 0; i < 7; ++i) {
        __VN_Material *material = newMaterial(names[i], vector(0.75, 0.3, 0.2), 0.8f);
        // The names stand in the order of the renderer's numbers for shading models, which start
        // at 1 here: "constant" is 1 and "vertex" is 7. Reordering the names would label the balls
        // wrongly.
        material->shadingModel = int16_t(i + 1);
        // The middle ball, i = 3, is at x = 0 and the outer ones are at -6.6 and 6.6. Steps of 2.2
        // leave a gap of 0.2 between balls of radius 1.
        addBall(names[i], material, vector(2.2 * (i - 3), 1, 0));
    }
    __VN_Material *dull = newMaterial("dull", vector(0.3, 0.5, 0.7), 0.5f),
                  *sharp = newMaterial("sharp", vector(0.3, 0.5, 0.7), 1);
    // A low exponent spreads the highlight widely and a high one narrows it to a small spot. The
    // two balls have the same colour, so the highlights can be compared.
    dull->exponent = 5;
    sharp->exponent = 400;
    addBall("dull", dull, vector(-3, 0.8, 3), 0.8);
    addBall("sharp", sharp, vector(-1, 0.8, 3), 0.8);
    addBlock("block", newMaterial("block", vector(0.3, 0.6, 0.3), 0.5f), vector(1.2, 0.7, 3),
             vector(0.7, 0.7, 0.7), vector(0, 30, 0));
    addLamps();
    aim(vector(0, 5, 18), vector(0, 1, 0));
}

static void projections(const fs::path &pictures)
{
    // The picture is written once, and each material below refers to the same file.
    const std::string picture = writePicture(pictures / "letter", 256, letter);
    // Makes a new material for each object, because the projection is a setting of the material's
    // texture and can't be shared between the objects.
    const auto shown = [&](const char *name, VN_T2dMethod method) {
        __VN_Material *material = newMaterial(name, vector(1, 1, 1), 0.2f);
        addPicture(material, picture, method);
        return material;
    };
    addFloor(pictures);
    // The three blocks are turned by the same angle so that more than one of their sides is seen,
    // including sides that the picture isn't projected onto squarely.
    addBlock("xy", shown("xy", VN_T2D_XY), vector(-5, 1, 0), vector(1, 1, 1), vector(0, 30, 0));
    addBlock("xz", shown("xz", VN_T2D_XZ), vector(-1.7, 1, 0), vector(1, 1, 1), vector(0, 30, 0));
    addBlock("yz", shown("yz", VN_T2D_YZ), vector(1.7, 1, 0), vector(1, 1, 1), vector(0, 30, 0));
    addBall("round", shown("round", VN_T2D_SPHERICAL), vector(5, 1, 0));
    // Runs from y = -1 to 1, so the models below stand on the floor at y = 1. The mesh, the NURBS
    // surface and the patch are all made from this one function and differ only in model type and
    // mapping.
    const auto pipe = [](double round, double up) { return turned(round, 0.9, 2 * up - 1); };
    show(newModel("pipe", VN_MODELTYPE_MESH, meshOver(48, 1, /*round=*/true, pipe), vector(-4, 1, 3.5)),
         shown("pipe", VN_T2D_CYLINDRICAL));
    // This surface and the patch after it take the picture by their own surface parameters, where
    // the mesh before them uses a cylindrical projection.
    show(newModel("nurbs", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(12, 5, pipe), vector(-1.3, 1, 3.5)),
         shown("nurbs", VN_T2D_UV));
    show(newModel("patch", VN_MODELTYPE_PATCH, patchRound(12, 5, pipe), vector(1.3, 1, 3.5)),
         shown("patch", VN_T2D_UV));
    // A ball with a flat projection, for comparison with the spherical one on the ball named
    // "round".
    addBall("top", shown("top", VN_T2D_XY), vector(4, 1, 3.5));
    addLamps();
    aim(vector(0, 5, 16), vector(0, 1, 0));
}

static void placement(const fs::path &pictures)
{
    struct Case {
        const char *name;
        // A plain function pointer: the lambdas in the table convert to it only as long as they
        // capture nothing.
        void (*change)(__VN_LclMap &texture);
    };
    // Each entry changes a texture that addPicture has already set up, so fields it doesn't
    // mention keep their values. A scale of -1 goes with an offset of 1 to stay within the
    // picture: with the scale applied first, 0.25 becomes -0.25 + 1 = 0.75.
    const Case cases[] = {
        {"plain", [](__VN_LclMap &) {}},
        {"flipped", [](__VN_LclMap &t) { t.uScale = -1, t.uOffset = 1; }},
        {"upside", [](__VN_LclMap &t) { t.vScale = -1, t.vOffset = 1; }},
        {"part", [](__VN_LclMap &t) { t.uScale = t.vScale = 0.5f, t.uOffset = 0.1f, t.vOffset = 0.4f; }},
        {"repeated", [](__VN_LclMap &t) { t.uRepeat = 3, t.vRepeat = 2; }},
        {"mirrored", [](__VN_LclMap &t) { t.uRepeat = 3, t.vRepeat = 2, t.uAlternate = t.vAlternate = 1; }},
        {"swapped", [](__VN_LclMap &t) { t.uvSwap = 1; }},
        {"cropped",
         [](__VN_LclMap &t) {
             // The picture is 256 pixels wide and high, so 0 to 127 covers half of it in each
             // direction, a quarter of its area.
             t.cropOn = 1, t.cropU[0] = 0, t.cropU[1] = 127, t.cropV[0] = 0, t.cropV[1] = 127;
         }},
        {"half", [](__VN_LclMap &t) { t.blending = 0.5f; }},
        {"holes", [](__VN_LclMap &t) { t.transparency = 1; }},
        {"turned", [](__VN_LclMap &t) { t.rot.z = float(M_PI / 6); }},
        {"shrunk",
         [](__VN_LclMap &t) {
             // Here the size is changed through scal, while uScale and vScale are held at 1. In
             // "part" it is the other way round.
             t.uScale = t.vScale = 1, t.scal = {2, 2, 2};
         }},
    };
    const std::string picture = writePicture(pictures / "letter", 256, letter);
    // The bound is the number of entries in the table and has to grow with it.
    for (int i = 0; i < 12; ++i) {
        __VN_Material *material = newMaterial(cases[i].name, vector(0.6, 0.6, 0.6), 0);
        __VN_LclMap *texture = addPicture(material, picture, VN_T2D_XY);
        // The change has to come before the two steps below, which work from the texture's
        // finished settings.
        cases[i].change(*texture);
        VN_updTxt2dEffects(texture);
        // The texture is taken out of the global map and put in again because its settings have
        // changed since addPicture.
        VN_global2dMapRemove(&texture->mapEntry);
        VN_global2dMapInsert(texture, /*frame=*/1);
        // Four sheets to a row, three rows from top to bottom. For i = 6 the column is 2 and the
        // row 1, which gives x = 1.2 and y = 0. Sheets are 2.2 wide, so steps of 2.4 leave gaps of
        // 0.2.
        addSheet(cases[i].name, material, vector(2.4 * (i % 4) - 3.6, 2.4 - 2.4 * (i / 4), 0), 1.1);
    }
    // The sheets lie in one plane and face a single white light without shadows, so they are lit
    // alike and differences come from the placement of the picture.
    addLight("sky", VN_LIGHT_INFINITE, vector(0, 0, 1), vector(1, 1, 1), /*shadow=*/false);
    aim(vector(0, 0, 13), vector(0, 0, 0));
}

static void solids(const fs::path &pictures)
{
    addFloor(pictures);
    for (int i = 0; i < 6; ++i) {
        const std::string name = "solid" + std::to_string(i);
        __VN_Material *material = newMaterial(name.c_str(), vector(1, 1, 1), 0.5f);
        __VN_Texture3D *texture = VN_texture3DAllocate();
        VN_strSet(&texture->name, name.c_str());
        // Every kind appears twice, once on a block and once on a ball: i = 1 and i = 4 both give
        // kind 1. The balls get the stronger turbulence and, further down, a roughness.
        texture->kind = i % 3;
        texture->frequency = 2;
        texture->turbulence = i < 3 ? 0.5f : 2;
        texture->nbIter = 4;
        const VN_Vector dark = vector(0.35, 0.15, 0.05), light = vector(0.95, 0.8, 0.5);
        // Fills a ramp of five colours whose fourth component is the position from 0 to 1. For k =
        // 1 the position is 0.25 and red is 0.35 + 0.6 * 0.25 = 0.5. Dividing by 4 rather than 5
        // makes the last entry reach the light colour exactly.
        for (int k = 0; k < 5; ++k) {
            const VN_Vector c = dark + (light - dark) * (float(k) / 4);
            texture->colors[k] = {c.x, c.y, c.z, float(k) / 4};
        }
        if (i >= 3)
            texture->roughness = 0.5f;
        // Comes after turbulence, nbIter and the other fields are set, since it works from them.
        VN_updTxt3dTurb(texture);
        // Enters the texture in the current scene's list, in addition to linking it to the
        // material on the next line.
        VN_graflistAddData(vn_currentGrafList(), texture, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
        vn_texture3Dlassociate(material, texture);
        // Both rows use x = -3, 0 and 3: the blocks from 3 * i - 3 with i = 0 to 2, the balls in
        // front of them from 3 * i - 12 with i = 3 to 5.
        if (i < 3)
            addBlock(name.c_str(), material, vector(3 * i - 3, 1, -0.5), vector(1, 1, 1), vector(0, 35, 0));
        else
            addBall(name.c_str(), material, vector(3 * i - 12, 1, 3));
    }
    addLamps();
    aim(vector(0, 5, 14), vector(0, 1, 0));
}

// Transparency towards the rim, by a texture, and by a colour key
static void veils(const fs::path &pictures)
{
    addFloor(pictures);
    __VN_Material *mist = newMaterial("mist", vector(0.9, 0.5, 0.2), 0);
    // This ball has no picture; its transparency towards the rim comes from these two settings
    // alone.
    mist->staticBlur = 1;
    mist->blurWidth = 0.2f;
    addBall("mist", mist, vector(-4, 1.5, 0), 1.3);

    const std::string picture = writePicture(pictures / "letter", 256, letter),
                      dots = writePicture(pictures / "knobs", 256, knobs);
    __VN_Material *lace = newMaterial("lace", vector(0.8, 0.8, 0.9), 0.8f);
    __VN_LclMap *holes = addPicture(lace, dots, VN_T2D_SPHERICAL, 2);
    // With these at 0 the bumps picture doesn't colour the ball and acts only through its
    // transparency.
    holes->diffuse = holes->ambient = 0;
    holes->transparency = 1;
    VN_updTxt2dEffects(holes);
    addBall("lace", lace, vector(-0.8, 1.5, 0), 1.4);

    __VN_Material *stencil = newMaterial("stencil", vector(1, 1, 1), 0);
    // This is the colour key. The material has a single picture, so the texture changed here is
    // the one that texture2D refers to in the next line.
    addPicture(stencil, picture, VN_T2D_XY)->forceTransparency = 1;
    VN_updTxt2dEffects(stencil->texture2D);
    stencil->transp = 0.02f;
    addSheet("stencil", stencil, vector(3, 1.5, 0), 1.4);
    addLamps();
    aim(vector(0, 4, 12), vector(0, 1.2, 0));
}

static void motion(const fs::path &pictures)
{
    addFloor(pictures);
    Faces blades;
    // Two crossed boxes, 4 units long and 0.5 wide, make four blades. At a height of 2.3 they
    // clear the floor by about 0.3 when they turn.
    addBox(blades, {}, vector(2, 0.25, 0.05));
    addBox(blades, {}, vector(0.25, 2, 0.05));
    __VN_Model *fan = show(newModel("fan", VN_MODELTYPE_MESH, meshOfFaces(blades), vector(-3, 2.3, 0)),
                           newMaterial("blades", vector(0.7, 0.2, 0.2), 0.5f));
    // Linear keys give a steady turn of 30 per frame. The scene renders frame 1 only, and keys at
    // 0 and 10 make sure that the fan is moving both before and after it.
    animate(fan, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{0, 0}, {10, 300}});
    __VN_Model *ball = addBall("ball", newMaterial("ball", vector(0.2, 0.5, 0.3), 0.8f), vector(1, 1, 1));
    // The ball moves 2 units per frame, so the curve puts it at x = 2 in frame 1.
    animate(ball, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{0, 0}, {10, 20}});
    // Has no keys, so it shows how an unblurred object looks beside the moving ones.
    addBall("still", newMaterial("still", vector(0.2, 0.3, 0.8), 0.8f), vector(4, 1, -2));
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    addLamps();
    aim(vector(0, 4, 12), vector(0, 1.5, 0));
}

static __VN_Material *newGlass(const char *name, VN_Vector colour, float index, float clear = 0.9f)
{
    // The callers vary the colour, the refraction index and the clearness. An index of 1 doesn't
    // bend light, so the bubble and the films only tint what is behind them, while 1.5 bends it as
    // glass does.
    __VN_Material *glass = newMaterial(name, colour, 1, 0.1f);
    glass->transp = clear;
    glass->refraction = index;
    return glass;
}

static void glass(const fs::path &pictures)
{
    addFloor(pictures);
    addBall("glass", newGlass("glass", vector(0.9, 0.95, 1), 1.5f), vector(-4, 1.5, 1), 1.5);
    addBlock("slab", newGlass("slab", vector(0.9, 1, 0.95), 1.5f), vector(0, 1.6, 1), vector(1.2, 1.5, 0.3),
             vector(0, 35, 0));
    addBall("bubble", newGlass("bubble", vector(0.9, 0.6, 0.4), 1, 0.5f), vector(4, 1.5, 1), 1.5);
    for (int i = 0; i < 4; ++i) {
        const std::string name = "film" + std::to_string(i);
        const VN_Vector colours[] = {vector(1, 0.2, 0.2), vector(0.2, 1, 0.2), vector(0.2, 0.2, 1),
                                     vector(1, 1, 0.2)};
        // Each film is 1 unit further right and back and 0.3 higher than the one before. At 2.4
        // wide they overlap, so that light passes through several colours in turn.
        addSheet(name.c_str(), newGlass(name.c_str(), colours[i], 1, 0.6f),
                 vector(-1.5 + i, 1 + 0.3 * i, -4 - i), 1.2);
    }
    // Seen from the camera at (0, 4, 14), the post stands behind the glass ball, where the
    // refraction distorts it.
    addBlock("post", newMaterial("post", vector(0.8, 0.2, 0.1), 0.3f), vector(-5, 2, -3),
             vector(0.2, 2, 0.2));
    VN_defaultControl.rtdepth = 4;
    addLamps();
    aim(vector(0, 4, 14), vector(0, 1.5, 0));
}

static void mirrors(const fs::path &pictures)
{
    addFloor(pictures);
    // The base colour is nearly black, so that what the ball and the wall show is mostly the
    // reflection.
    __VN_Material *mirror = newMaterial("mirror", vector(0.1, 0.1, 0.1), 1, 0.9f);
    addBall("ball", mirror, vector(-2.5, 1.5, 0), 1.5);
    addSheet("wall", mirror, vector(2, 2.5, -4), 2.5, vector(0, -25, 0));
    addBlock("red", newMaterial("red", vector(0.8, 0.2, 0.1), 0.3f), vector(1, 0.7, 1.5),
             vector(0.7, 0.7, 0.7), vector(0, 20, 0));
    addBall("blue", newMaterial("blue", vector(0.1, 0.3, 0.8), 0.8f), vector(3.2, 0.8, 2), 0.8);

    const std::string picture = writePicture(pictures / "around", 256, surroundings);
    // The two balls are alike except for their place and the way the picture is reflected, so any
    // difference between them comes from the method.
    for (const bool traced : {false, true}) {
        const char *name = traced ? "chrome" : "tin";
        __VN_Material *material = newMaterial(name, vector(0.1, 0.1, 0.1), 0, 0.9f);
        __VN_LclMap *around =
            addPicture(material, picture, traced ? VN_T2D_TRACED_REFLECTION : VN_T2D_REFLECTION);
        around->blending = around->ambient = around->diffuse = 0; // only visible in reflections
        // Needed after the change of the settings above, as with the other textures.
        VN_updTxt2dEffects(around);
        addBall(name, material, vector(traced ? -3.6 : -1.4, 0.8, 3.6), 0.8);
    }
    VN_defaultControl.rtdepth = 3;
    addLamps();
    aim(vector(0, 4, 14), vector(0, 1.5, 0));
}

static void spots(const fs::path &pictures)
{
    addFloor(pictures);
    __VN_Material *white = newMaterial("white", vector(0.9, 0.9, 0.9), 0.2f);
    const VN_Vector colours[] = {vector(1, 0.9, 0.8), vector(0.8, 1, 0.8), vector(0.8, 0.8, 1)};
    for (int i = 0; i < 3; ++i) {
        const std::string number = std::to_string(i);
        const double x = 5.0 * (i - 1);
        addBlock(("pole" + number).c_str(), white, vector(x, 1, 0), vector(0.15, 1, 0.15), vector(0, 20, 0));
        // A pole reaches from 0 to 2, and a ball of radius 0.5 centred at 2.5 rests on its top.
        addBall(("knob" + number).c_str(), white, vector(x, 2.5, 0), 0.5);
        light *spot = addLight(("spot" + number).c_str(), VN_LIGHT_SPOT, vector(x - 3, 7, 5), colours[i],
                               /*shadow=*/true);
        // Each light hangs to the left, above and in front of its own pole and points at the lower
        // part of it, so the shadow falls to the right and back.
        spot->interest = vector(x, 0.5, 0);
        // Angles of lights are in radians: 30 degrees here and 7.5 for the spread.
        spot->cone = float(M_PI / 6);
        spot->spread = float(M_PI / 24);
        // Gives the three lights three different kinds of shadow. It relies on the kinds having
        // consecutive values from VN_SHADOW_TRACED on.
        spot->shadowType = int16_t(VN_SHADOW_TRACED + i);
        spot->umbra = 0.1f;
    }
    // The scene leaves out addLamps, whose light would brighten the shadows that are to be
    // compared.
    aim(vector(0, 9, 13), vector(0, 0, 0));
}

static void bumps(const fs::path &pictures)
{
    const std::string picture = writePicture(pictures / "knobs", 256, knobs);
    const auto rough = [&](const char *name, VN_T2dMethod method, int repeats) {
        __VN_Material *material = newMaterial(name, vector(0.7, 0.6, 0.5), 0.6f);
        __VN_LclMap *texture = addPicture(material, picture, method, repeats);
        // The picture shapes the surface through roughness alone and leaves the material's colour
        // as it is.
        texture->diffuse = texture->ambient = 0;
        texture->roughness = 5;
        VN_updTxt2dEffects(texture);
        return material;
    };
    addFloor(pictures);
    // The four sheets have the same bumps but are turned differently: not at all, by 60 and 180
    // about y, and by -60 about x. With the same lamps on all of them, bumps that don't follow the
    // turn would appear lit from the wrong side.
    addSheet("front", rough("front", VN_T2D_XY, 1), vector(-4.5, 1.5, 0), 1.4);
    addSheet("aside", rough("aside", VN_T2D_XY, 1), vector(-1.5, 1.5, 0), 1.4, vector(0, 60, 0));
    addSheet("back", rough("back", VN_T2D_XY, 1), vector(1.5, 1.5, 0), 1.4, vector(0, 180, 0));
    addSheet("lying", rough("lying", VN_T2D_XY, 1), vector(4.5, 1.5, 0), 1.4, vector(-60, 0, 0));
    addBall("ball", rough("ball", VN_T2D_SPHERICAL, 2), vector(-4, 1.2, 3.5), 1.2);
    const auto pipe = [](double round, double up) { return turned(round, 1.1, 2 * up - 1); };
    show(newModel("pipe", VN_MODELTYPE_MESH, meshOver(48, 1, /*round=*/true, pipe), vector(-1, 1, 3.5)),
         rough("pipe", VN_T2D_CYLINDRICAL, 2));
    show(newModel("nurbs", VN_MODELTYPE_NURBS_SURFACE, nurbsRound(12, 5, pipe), vector(2, 1, 3.5)),
         rough("nurbs", VN_T2D_UV, 2));
    addLamps();
    aim(vector(0, 5, 14), vector(0, 1, 0));
}

static void addColonnade(const fs::path &pictures)
{
    // The last pillars stand at z = -56, far beyond the end of a floor of the default depth at
    // -28. With 160 it reaches to -148.
    addFloor(pictures, 160);
    __VN_Material *stone = newMaterial("stone", vector(0.8, 0.5, 0.35), 0.2f);
    for (int i = 0; i < 16; ++i) {
        const std::string name = "pillar" + std::to_string(i);
        const auto pillar = [](double round, double up) { return turned(round, 0.5, 6 * up); };
        // Odd numbers stand on the right and even ones on the left, and the integer division puts
        // two in each row: i = 5 gives x = 3 and z = -8 * 2 = -16.
        show(newModel(name.c_str(), VN_MODELTYPE_MESH, meshOver(32, 1, /*round=*/true, pillar),
                      vector(i % 2 ? 3 : -3, 0, -8 * (i / 2))),
             stone);
    }
    addLamps();
    // Seen from z = 11, the rows are about 11, 19, 27 and so on up to 67 units away. The distances
    // in fade and focus are chosen for this range.
    aim(vector(0, 3, 11), vector(0, 2.5, 0));
}

static void fog(const fs::path &pictures)
{
    addColonnade(pictures);
    // A reference, so the values go straight into the global settings. They have to be set after
    // newScene and before save, which is how main calls the scenes.
    VN_Fog &fog = VN_defaultControl.fog;
    fog.fogactiv = 1;
    fog.fostrt = 5;
    fog.fobase = 0;
    fog.fothick = 4;
}

static void fade(const fs::path &pictures)
{
    addColonnade(pictures);
    VN_Fade &fade = VN_defaultControl.fade;
    fade.fadactiv = 1;
    // The fade starts just before the nearest row at 11 and ends just behind the last one at 67,
    // so the whole colonnade lies within it.
    fade.fdstrt = 10;
    fade.fdstop = 70;
    fade.fdred = 0.5f;
    fade.fdgreen = 0.6f;
    fade.fdblue = 0.8f;
}

static void focus(const fs::path &pictures)
{
    addColonnade(pictures);
    VN_Camera *camera = VN_procData->camera;
    camera->dofType = VN_DOF_EXPLICIT;
    // Only the second row, about 19 units away, lies between the two limits. The first is nearer
    // at 11, and the third is beyond them at 27.
    camera->nearFocus = 16;
    camera->farFocus = 24;
    camera->outOfFocus = 60;
    camera->maxCoc = 12;
}

struct Scene {
    const char *name;
    void (*make)(const fs::path &pictures);
};

int main(int count, char **arguments)
{
    const Scene scenes[] = {{"shading", shading},
                            {"projections", projections},
                            {"placement", placement},
                            {"solids", solids},
                            {"glass", glass},
                            {"mirrors", mirrors},
                            {"spots", spots},
                            {"bumps", bumps},
                            {"fog", fog},
                            {"fade", fade},
                            {"focus", focus},
                            {"veils", veils},
                            {"motion", motion}};
    return makeScenes(count, arguments,
                      "render_gallery DATABASE\n"
                      "Makes a database with a scene for each thing that the renderer can do.",
                      [&](int database, const fs::path &folder) {
                          // The order matters: newScene comes first, then the settings that all
                          // scenes share, then the scene's own function, which may change them,
                          // and save at the end.
                          for (const Scene &each : scenes) {
                              const QLN_Scene scene = newScene();
                              // Each scene is a single still at frame 1, including the one with
                              // motion.
                              VN_defaultControl.rstrtfrm = VN_defaultControl.rendfrm = 1;
                              VN_frameStart = VN_frameEnd = VN_frameCurrent = 1;
                              setSize(960, 720);
                              // Scenes share this folder and write some pictures again under the
                              // same name. That works because a name always goes with the same
                              // function and size; a different picture needs a new name.
                              each.make(folder / "PICTURES");
                              save(database, scene, each.name);
                          }
                      });
}
