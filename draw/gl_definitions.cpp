/*
 * Translates materials, 2D textures and lights into property lists for lmdef, texdef2d and tevdef,
 * and binds the lights to their slots. Marks on the objects steer the work: resets set them,
 * materials and textures that need no new definition are skipped, and a definition clears the
 * marks that asked for it. Lights are defined again in each pass, marked or not. The list
 * functions work in two steps, first collecting the marked indices, later defining those elements
 * whatever their marks say. Static state, such as the slots in use and the remembered closings of
 * textures, carries over between calls.
 */
#include "draw/gl_definitions.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <unordered_map>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_picture.h"
#include "core/matter/texture_seam.h"
#include "core/model/graflist.h"
#include "core/model/graflist/gprops.h"
#include "core/system/matrix.h"
#include "core/system/progress.h"
#include "core/system/vector.h"
#include "platform/gl/gl.h"

using namespace gl;

// Must not exceed the size of VN_selLights.entries, because VN_lightDefine fills that array up to
// this count.
static constexpr int SLOTS = 8;        // lights that can be on at once
static constexpr int FIRST_NUMBER = 2; // of element 0; number 1 is the default material and the video texture
static constexpr int READ = 1, COORDINATES = 2, DEFINE = 4, VIDEO = 8; // marks of a texture
// Either of these marks makes a texture count as marked. COORDINATES or VIDEO alone does not, so
// neither leads to a new picture.
static constexpr int PICTURE = READ | DEFINE;

VN_SelLights VN_selLights = {};
// Slots 0 to slotsOn - 1 may still have a light bound from the last pass; the next pass uses the
// count to unbind those it no longer needs.
static int slotsOn = 0;
static bool environmentStale = true; // how textures blend with materials has to be defined anew

// ---- Shared by materials, textures and lights ----

template <class T>
static T *objectOf(const __VN_Elem *elem)
{
    // Deleted elements give null just like missing ones. The cast checks nothing, so T has to
    // match the chapter that the element comes from.
    return elem && elem->deleteState == VN_ELEM_LIVE ? static_cast<T *>(elem->data) : nullptr;
}

static bool isMarked(const __VN_Material &material)
{
    return material.dirty == 1;
}

// Whether a texture closes can change with its curves, which doesn't mark the texture.
static std::unordered_map<int, int> closedAsDefined; // by glTexId: vn_textureCloses at the definition

static bool isMarked(const __VN_LclMap &texture)
{
    // Uses find instead of the index operator, which would insert an entry for a texture that has
    // never been defined and so compare its closing with 0.
    const auto defined = closedAsDefined.find(texture.glTexId);
    return texture.glUpdate & PICTURE ||
           (defined != closedAsDefined.end() && defined->second != vn_textureCloses(texture));
}
static bool isMarked(const light &source)
{
    return source.dirty == 1;
}

// Fills *list with the indices of the marked live elements. The list may be null or come from an
// earlier call, since realloc handles both.
template <class T>
static void listMarked(VN_ElemDict *dict, VN_ChapKind kind, int *count, int **list)
{
    std::vector<int> marked;
    for (const __VN_Elem *elem : vn_liveElements(vn_chapterOfKind(dict, kind)))
        if (const auto *object = static_cast<T *>(elem->data); object && isMarked(*object))
            marked.push_back(elem->index);

    *count = 0;
    // Asks for room for at least one int, because realloc with size 0 may free the block and
    // return null. If memory runs out, the caller keeps its old list and gets a count of 0.
    int *grown = static_cast<int *>(realloc(*list, std::max<size_t>(marked.size(), 1) * sizeof(int)));
    if (!grown)
        return;
    std::copy(marked.begin(), marked.end(), grown);
    *list = grown;
    *count = int(marked.size());
}

// Calls define(elem, place in the list) for each element. Only a stop by the user ends the loop.
template <class T, class Define>
static int defineList(VN_ElemDict *dict, VN_ChapKind kind, int count, const int *list, const Define &define)
{
    const VN_ElemList &chapter = vn_chapterOfKind(dict, kind);
    int answer = VN_DRAW_DONE;
    for (int i = 0; i < count && answer != VN_DRAW_STOPPED; ++i) {
        // An index can be out of range or belong to an element deleted since the list was made.
        // Such an entry is skipped, but i still advances, so the other entries keep their places,
        // which for lights are the slots.
        __VN_Elem *elem = list[i] >= 0 && list[i] < chapter.nbElems ? chapter.elems[list[i]] : nullptr;
        if (T *object = objectOf<T>(elem))
            answer = define(elem, object, i);
    }

    // An answer such as VN_DRAW_NO_PICTURE concerns one element only and is not passed on.
    return answer == VN_DRAW_STOPPED ? answer : VN_DRAW_DONE;
}

int VN_initGraphic(VN_ElemDict *dict, VN_GraphicProps *props)
{
    // Each step runs only if the one before answered 0. A stop among the lights therefore leaves
    // materials and textures with their marks for the next draw.
    int answer = VN_lightDefineAll(dict, props);
    if (!answer)
        answer = VN_matDefineAll(dict, props);
    if (!answer && props->dispType & VN_DRAW_TEXTURED)
        answer = VN_txtDefineAll(dict, props);
    return answer;
}

// ---- Materials ----

void VN_matReset(VN_ElemDict *dict, VN_GraphicProps *props)
{
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::materials]))
        if (__VN_Material *material = vn_materialOf(elem))
            material->dirty = 1;
    props->glbVar->curMatId = -1;
}

// Builds a list of property names, each followed by its values, and ends it with LMNULL. Lambert
// gives 4 floats for ambient, 4 for diffuse and 5 for the tail, 13 in all; Phong adds 4 for
// specular and has 17. An unknown shading model returns before lmdef, so the number keeps its
// former definition.
static void defineMaterial(const __VN_Material &material, int number)
{
    std::vector<float> properties;
    const auto add = [&](float name, const VN_RGBA &colour) {
        properties.insert(properties.end(), {name, colour.red, colour.green, colour.blue});
    };

    float shininess = 0, alpha = material.alpha;
    switch (material.shadingModel) {
    case VN_SHADING_CONSTANT:
    case VN_SHADING_VERTEX_COLOUR:
        add(DIFFUSE, material.diffuse);
        break;
    case VN_SHADING_PHONG:
    case VN_SHADING_BLINN:
        add(SPECULAR, material.specular);
        // GL takes a shininess of up to 128, so an exponent of 200 becomes 128. The models without
        // highlights keep the 0 set above.
        shininess = std::min(material.exponent, 128.0f);
        [[fallthrough]];
    case VN_SHADING_FACE_DIFFUSE:
    case VN_SHADING_LAMBERT:
        add(AMBIENT, material.ambient);
        add(DIFFUSE, material.diffuse);
        break;
    case VN_SHADING_SHADOW_ONLY: // only the shadows of such a material are visible, and views draw no shadows
        add(AMBIENT, {});
        add(DIFFUSE, {});
        alpha = 0;
        break;
    default:
        return;
    }
    properties.insert(properties.end(), {SHININESS, shininess, ALPHA, alpha, LMNULL});
    lmdef(DEFMATERIAL, number, int(properties.size()), properties.data());
}

void VN_matDefineDefault()
{
    defineMaterial(VN_defaultMaterial, /*number=*/1);
}

int VN_matDefine(VN_ElemDict *dict, __VN_Elem *elem, int index, VN_GraphicProps *props)
{
    __VN_Material *material = objectOf<__VN_Material>(elem);
    if (!material)
        return VN_DRAW_DONE;
    // The values of an animated material, or of one driven by an expression, can change without a
    // mark, so it is defined on every call. The flag is tested first, which spares marked
    // materials the two lookups.
    if (!material->dirty &&
        !VN_edIsElementAnimated(dict, chapters::materials, elem, VN_ELEMENT_ALONE, VN_WITH_INTEREST) &&
        !VN_elemdictSerialRelCount(dict, elem, VN_REL_EXPRESSION_LINK, /*rel=*/nullptr, /*index=*/nullptr))
        return VN_DRAW_DONE;

    // If the user stops the draw here, the next one defines the material.
    material->dirty = 1;
    if (vn_drawStopped(props))
        return VN_DRAW_STOPPED;
    material->dirty = 0;
    defineMaterial(*material, index + FIRST_NUMBER);
    return VN_DRAW_DONE;
}

int VN_matDefineAll(VN_ElemDict *dict, VN_GraphicProps *props)
{
    int answer = VN_DRAW_DONE;
    // The assignment inside the condition is intended: the first nonzero answer ends the loop and
    // is returned. Materials after that point keep their marks.
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::materials]))
        if ((answer = VN_matDefine(dict, elem, elem->index, props)))
            break;
    return answer;
}

void VN_matGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *)
{
    listMarked<__VN_Material>(dict, VN_CHAP_MATERIALS, count, list);
}

int VN_matDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props)
{
    return defineList<__VN_Material>(dict, VN_CHAP_MATERIALS, count, list,
                                     [&](__VN_Elem *elem, __VN_Material *material, int) {
                                         // The definition in another window may have cleared the
                                         // mark already. Without setting it again, VN_matDefine
                                         // would return early and this window would keep its old
                                         // material.
                                         material->dirty = 1;
                                         return VN_matDefine(dict, elem, elem->index, props);
                                     });
}

// ---- Textures ----

static bool keepsTextures = false;

void VN_txtDisableDirtyReset(int on)
{
    // The environment is read once, at the first call; setting the variable later has no effect.
    // Without it keepsTextures stays false and resets mark all textures.
    static const bool allowed = getenv("VN_SHADE_TEXTURE_NO_RELOAD") != nullptr;
    if (allowed)
        keepsTextures = on;
}

void vn_txtClear()
{
    // Only notes the change. The next VN_txtDefine defines the environment, even if the texture it
    // is called for is unmarked.
    environmentStale = true;
}

void VN_txtReset(VN_ElemDict *dict, VN_GraphicProps *props)
{
    // While textures are kept, a reset still renews the blending and forgets the current texture;
    // only the marks, and with them the reading of pictures, are left out.
    if (!keepsTextures)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::textures2D]))
            if (__VN_LclMap *texture = vn_texture2DOf(elem))
                texture->glUpdate = READ | COORDINATES | DEFINE;
    vn_txtClear();
    props->glbVar->curTxtId = -1;
}

int VN_txtEnvValid(VN_ElemDict *dict, int index)
{
    // An index out of range, a deleted element and a texture with another method all give 0, so
    // callers can pass an index unchecked.
    const VN_ElemList &chapter = dict->chapters[chapters::textures2D];
    const __VN_LclMap *texture =
        index >= 0 && index < chapter.nbElems ? objectOf<__VN_LclMap>(chapter.elems[index]) : nullptr;
    return texture && (texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION);
}

static void defineEnvironment(const VN_GpropsGbl &shared)
{
    // Decal lays the texture over the surface according to its alpha, while modulate multiplies it
    // with the lit colour. The 0 ends the property list.
    const float environment[] = {float(shared.blending ? TV_DECAL : TV_MODULATE), 0};
    tevdef(/*number=*/1, /*unused=*/0, environment);
    tevbind(/*unused=*/0, /*number=*/1);
}

static void definePicture(const __VN_LclMap &texture, int components, const VN_PictureRGBA &picture,
                          bool isTiled)
{
    // Index 0 is across the picture, index 1 upwards.
    int repeats[] = {texture.uRepeat, texture.vRepeat};
    // Remembers the closing that this definition uses, so that isMarked notices when the curves
    // change it later. Bit 1 stands for u and bit 2 for v, in the same order as the repeats.
    const int closing = closedAsDefined[texture.glTexId] = vn_textureCloses(texture);
    bool closes[] = {(closing & 1) != 0, (closing & 2) != 0};
    const bool isMirrored[] = {texture.uAlternate != 0, texture.vAlternate != 0};
    // With swapped axes u runs up the picture, so repeats and closings trade places together. A
    // uRepeat of 3 and a vRepeat of 1 become {1, 3}: three copies upwards and one across.
    if (texture.uvSwap) {
        std::swap(repeats[0], repeats[1]);
        std::swap(closes[0], closes[1]);
    }
    // Counted from 0, the odd columns of a mirrored texture are mirrored, and the rows that are even counted from the
    // top.
    const auto wrap = [&](int i) {
        // With 3 rows, rows 0 and 2 from the top are also rows 0 and 2 from the bottom, so the
        // even ones are mirrored. With 2 rows, row 0 from the top is row 1 from the bottom, so the
        // odd ones are.
        if (isMirrored[i] && !isTiled)
            return float(i == 1 && repeats[1] % 2 ? TX_MIRROR_EVEN : TX_MIRROR_ODD);
        // Repeating lets the bilinear filter blend across the edge into the next copy, which hides
        // the seam. A single open picture is clamped, or its opposite edge would bleed into the
        // border.
        return float(texture.glFlagA || repeats[i] > 1 || closes[i] ? TX_REPEAT : TX_CLAMP);
    };
    // Beyond the end of a texture the material shows.
    const auto end = [&](int i) {
        // A repeat of 4 ends the texture at 4. A tiled picture counts as one copy and ends at 1,
        // and a closing texture passes 0.
        return texture.glFlagA || closes[i] ? 0 : float(isTiled ? 1 : repeats[i]);
    };
    // Pairs of name and value, ended by 0. The bilinear minification filter works without mipmaps.
    const float properties[] = {
        TX_MINFILTER, TX_BILINEAR, TX_MAGFILTER, TX_BILINEAR, TX_WRAP_S, wrap(0), TX_WRAP_T,
        wrap(1),      TX_END_S,    end(0),       TX_END_T,    end(1),    0};
    texdef2d(texture.glTexId + FIRST_NUMBER, components, picture.width, picture.height, picture.pixels,
             /*unused=*/0, properties);
}

// Whether the picture's edge meets another copy of the picture or its own opposite edge. A transparent border would
// show there as a line.
static bool continuesAtEdge(const __VN_LclMap &texture, const VN_GpropsGbl &shared)
{
    // With tiling at 1 the repeats don't matter, because definePicture then treats the picture as
    // a single copy.
    return vn_textureCloses(texture) || (shared.tiling != 1 && (texture.uRepeat > 1 || texture.vRepeat > 1));
}

// The marks are left alone here: a texture that is still marked gets the picture of its file again
// at the next VN_txtDefine.
void vn_txtDefinePicture(__VN_LclMap *texture, VN_PictureRGBA *picture, const VN_GraphicProps &props)
{
    const VN_GpropsGbl &shared = *props.glbVar;
    const bool isDecal = shared.blending && !texture->glFlagA;
    picture = vn_pictureForDisplay(texture, picture, shared.tiling == 1);
    if (!picture)
        return;

    // A decal gets a transparent border so that clamping doesn't smear its edge over the rest of
    // the surface. Without decal each pixel is made opaque through its top byte: 0x00102030
    // becomes 0xff102030. The product is computed in 64 bits, as width times height could overflow
    // an int.
    if (isDecal && !continuesAtEdge(*texture, shared))
        VN_picRgbaBorder(picture);
    else if (!isDecal)
        for (int64_t i = 0; i < int64_t(picture->width) * picture->height; ++i)
            picture->pixels[i] |= 0xff000000;
    // This path doesn't go through VN_txtDefine, so it brings the environment up to date itself.
    defineEnvironment(shared);
    definePicture(*texture, /*components=*/4, *picture, shared.tiling == 1);
    VN_pictureDisposeRGBA(&picture);
}

int VN_txtDefine(__VN_LclMap *texture, VN_GraphicProps *props)
{
    const VN_GpropsGbl &shared = *props->glbVar;
    // Comes before the test for marks, because a change of blending concerns textures whose
    // pictures are still valid.
    if (environmentStale) {
        defineEnvironment(shared);
        environmentStale = false;
    }

    if (texture->glFlagB == 1)
        texture->glUpdate |= VIDEO;
    if (!isMarked(*texture))
        return VN_DRAW_DONE;
    // Asked before any mark is cleared, so a stopped texture is still due at the next draw.
    if (vn_drawStopped(props))
        return VN_DRAW_STOPPED;

    const int decal = texture->glFlagA ? 0 : shared.blending;
    char message[300];
    snprintf(message, sizeof message, "Defining: %s", texture->picName ? texture->picName : "");
    vn_statusWork(message);
    VN_showActivity();
    VN_PictureRGBA *picture =
        vn_picRead(texture, decal && !continuesAtEdge(*texture, shared), shared.tiling == 1, !decal, props);
    // The marks stay set, so the file is tried again at the next definition.
    if (!picture)
        return VN_DRAW_NO_PICTURE;

    // Clears READ and DEFINE but leaves COORDINATES and VIDEO set. If only the closing had
    // changed, definePicture settles that by storing the new value.
    texture->glUpdate &= ~PICTURE;
    definePicture(*texture, decal ? 4 : 3, *picture, shared.tiling == 1);
    VN_pictureDisposeRGBA(&picture);
    return VN_DRAW_DONE;
}

static int defineAndTell(__VN_LclMap *texture, VN_GraphicProps *props)
{
    const int answer = VN_txtDefine(texture, props);
    if (answer == VN_DRAW_NO_PICTURE)
        fprintf(stderr, "ERROR: TEXTURE %s INVALID!\n", texture->name ? texture->name : "");
    return answer;
}

// Textures often share a picture file. As long as the cache exists, each file is read and scaled only once.
class PictureCache
{
  public:
    // The vector gets its full size here and must never grow, because props->txtCache points
    // straight into its storage.
    PictureCache(VN_GraphicProps *owner, int size) : props(owner), entries(size)
    {
        props->txtCacheCount = size;
        props->txtCache = entries.data();
    }
    ~PictureCache()
    {
        for (VN_TxtCacheEntry &entry : entries) {
            free(entry.name);
            free(entry.picture.pixels);
        }
        // Resets the borrowed pointer, which would otherwise outlive the entries it points to.
        props->txtCacheCount = 0;
        props->txtCache = nullptr;
    }
    // A copy would free the same names and pixels a second time.
    PictureCache(const PictureCache &) = delete;

  private:
    VN_GraphicProps *const props;
    std::vector<VN_TxtCacheEntry> entries;
};

// Whether an earlier texture defines the same picture. A texture that no longer shows the same picture gets its own.
static bool shareEarlierPicture(const VN_ElemList &chapter, int index, __VN_LclMap *texture)
{
    // A negative glTexId returns true, so nothing is defined. Otherwise only a smaller number
    // refers to an earlier texture: element 5 with number 2 is compared with element 2, while with
    // number 5 it defines its own. Being below index, the number needs no range check in the
    // lookup that follows.
    if (texture->glTexId < 0 || texture->glTexId >= index)
        return texture->glTexId < 0;
    const __VN_LclMap *first = objectOf<__VN_LclMap>(chapter.elems[texture->glTexId]);
    if (first && vn_textureShowsSame(first, texture)) {
        texture->glUpdate &= ~PICTURE;
        return true;
    }
    // Taking its own number keeps the texture from overwriting the definition that others still
    // use. The mark is needed because nothing has been defined under the new number for this
    // texture.
    texture->glTexId = index;
    texture->glUpdate |= PICTURE;
    return false;
}

int VN_txtDefineAll(VN_ElemDict *dict, VN_GraphicProps *props)
{
    const VN_ElemList &chapter = dict->chapters[chapters::textures2D];
    // Looks for a marked texture first, so that a pass with nothing to read allocates no cache
    // entries.
    const bool reads = std::any_of(chapter.elems, chapter.elems + chapter.nbElems, [](const __VN_Elem *elem) {
        const __VN_LclMap *texture = objectOf<__VN_LclMap>(elem);
        return texture && isMarked(*texture);
    });
    const PictureCache cache(props, reads ? chapter.nbElems : 0);

    int answer = VN_DRAW_DONE;
    for (const __VN_Elem *elem : vn_liveElements(chapter)) {
        __VN_LclMap *texture = vn_texture2DOf(elem);
        if (texture && !shareEarlierPicture(chapter, elem->index, texture))
            answer = defineAndTell(texture, props);
        if (answer == VN_DRAW_STOPPED)
            break;
    }
    // A missing picture neither ends the loop nor reaches the caller as an answer; defineAndTell
    // has reported it.
    return answer == VN_DRAW_STOPPED ? answer : VN_DRAW_DONE;
}

void VN_txtGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *)
{
    listMarked<__VN_LclMap>(dict, VN_CHAP_TEXTURES2D, count, list);
}

int VN_txtDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props)
{
    return defineList<__VN_LclMap>(
        dict, VN_CHAP_TEXTURES2D, count, list, [&](__VN_Elem *elem, __VN_LclMap *texture, int) {
            if (shareEarlierPicture(dict->chapters[chapters::textures2D], elem->index, texture))
                return int(VN_DRAW_DONE);
            // Forces the definition in the current window, even if another window has already
            // cleared the marks.
            texture->glUpdate |= PICTURE;
            return defineAndTell(texture, props);
        });
}

static void setTextureMatrix(const float matrix[4][4])
{
    // loadmatrix acts on the current mode, so the viewing mode is put back afterwards. Otherwise
    // later view matrices would land in the texture matrix.
    mmode(MTEXTURE);
    loadmatrix(matrix);
    mmode(MVIEWING);
}

// Flips the texture: video starts with the top row, textures with the lowest.
void vn_siriusSetMatrix()
{
    // GL multiplies row vectors, so t becomes 1 - t: 0.25 turns into 0.75, while s stays as it is.
    static constexpr float upsideDown[4][4] = {{1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {0, 1, 0, 1}};
    setTextureMatrix(upsideDown);
}

void vn_siriusResetMatrix(int texture)
{
    if (texture == VN_LIVE_PICTURE)
        setTextureMatrix(VN_identite);
}

// ---- Lights ----

void VN_glLight(int slot, int definition)
{
    lmbind(LIGHT0 + slot, definition);
}

static void switchOff(int first, int end)
{
    // Does nothing if first is not below end. switchOff(3, 5) unbinds slots 3 and 4, and
    // switchOff(5, 3) none.
    for (int slot = first; slot < std::min(end, SLOTS); ++slot)
        VN_glLight(slot, /*definition=*/0);
}

void VN_lightReset(VN_ElemDict *dict)
{
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::lights]))
        if (light *source = vn_lightOf(elem))
            source->dirty = 1;
    VN_selLights.count = 0;
    // Clears all eight slots, since slotsOn is one count for all windows and can't tell what is
    // bound in this one.
    switchOff(/*first=*/0, SLOTS);
}

// w 0: `at` is a direction. spot null: the light shines in all directions.
static void defineLight(int number, const light &source, const VN_Vector &at, float w, const light *spot)
{
    std::vector<float> properties = {
        LCOLOR, source.colour.red, source.colour.green, source.colour.blue, POSITION, at.x, at.y, at.z, w};
    float spread = 180;
    if (spot) {
        // The cone is the full angle in radians, so the factor both halves it and turns it into
        // degrees: a cone of pi / 3, or 60 degrees, gives 30.
        spread = float(spot->cone * 90 / M_PI); // angle between the axis and the border of the cone
        properties.insert(properties.end(), {SPOTDIRECTION, spot->interest.x - at.x, spot->interest.y - at.y,
                                             spot->interest.z - at.z});
    }
    // The exponent 0 keeps the light equally strong across the cone, and a spread of 180 means no
    // cone at all.
    properties.insert(properties.end(), {SPOTLIGHT, 0, spread, LMNULL});
    lmdef(DEFLIGHT, number, int(properties.size()), properties.data());
}

void VN_lightDefineDefault()
{
    const float w = VN_defaultLight.type == VN_LIGHT_INFINITE ? 0 : 1;
    defineLight(/*number=*/1, VN_defaultLight, VN_defaultLight.position, w, /*spot=*/nullptr);
}

void VN_lightDefineHeadLight(VN_GraphicProps *props)
{
    VN_Vector towards = {0, 0, 1};
    // The direction leads from the interest back to the camera, as GL expects the way towards the
    // light. A camera at (0, 0, 10) looking at the origin gives (0, 0, 10).
    if (const VN_Camera *camera = props->camera)
        towards = {camera->position.x - camera->interest.x, camera->position.y - camera->interest.y,
                   camera->position.z - camera->interest.z};
    defineLight(/*number=*/1, VN_defaultLight, towards, /*w=*/0, /*spot=*/nullptr);
}

int VN_lightDefine(__VN_Elem *elem, int slot, VN_GraphicProps *props)
{
    light *source = objectOf<light>(elem);
    if (!source)
        return VN_DRAW_DONE;
    if (vn_drawStopped(props))
        return VN_DRAW_STOPPED;
    // A light without a slot is left undefined and keeps its mark.
    if (slot < 0 || slot >= SLOTS)
        return VN_DRAW_DONE;

    defineLight(slot + 1, *source, source->position, vn_lightIsFar(source) ? 0 : 1,
                source->type == VN_LIGHT_SPOT ? source : nullptr);
    source->dirty = 0;
    // The entry borrows the light's pointer, so it holds only as long as the light exists. Callers
    // empty the list before a pass, or lights would be entered twice.
    if (source->selective && VN_selLights.count < SLOTS)
        VN_selLights.entries[VN_selLights.count++] = {source, slot};
    VN_glLight(slot, slot + 1);
    return VN_DRAW_DONE;
}

// Commands that hide a light change only its node, and the light's own flag follows at the next render. A spot light's
// interest has a node, too.
static bool isOn(const __VN_Elem &elem, const light &source)
{
    if (const __VN_GrafNode *node = elem.grafNode)
        return node->display == VN_SHOW_VISIBLE && node->type != VN_GRAF_SPOT_INTEREST;
    return source.visible != 0;
}

int VN_lightDefineAll(VN_ElemDict *dict, VN_GraphicProps *props)
{
    const int before = slotsOn;
    VN_selLights.count = 0;
    if (props->headLight) {
        VN_lightDefineHeadLight(props);
        VN_glLight(/*slot=*/0, /*definition=*/1);
        slotsOn = 1;
        switchOff(/*first=*/1, before);
        return VN_DRAW_DONE;
    }

    // Number 1 is also the number of the light in slot 0, which overwrites it below. The default
    // therefore has to be defined anew in each pass, before the loop, to be there if no light is
    // on.
    VN_lightDefineDefault();
    int answer = VN_DRAW_DONE, on = 0;
    const light *defined[SLOTS]; // to skip a spot light's interest, an element with the same light
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapters::lights])) {
        // Lights after the eighth are ignored, and a stop ends the loop too.
        if (on >= SLOTS || answer)
            break;
        const light *source = vn_lightOf(elem);
        if (source && isOn(*elem, *source) && std::find(defined, defined + on, source) == defined + on) {
            defined[on] = source;
            answer = VN_lightDefine(elem, on++, props);
        }
    }
    // With no light on, the default light takes slot 0 so that shaded models don't turn black.
    if (on == 0) {
        VN_glLight(/*slot=*/0, /*definition=*/1);
        on = 1;
    }
    slotsOn = on;
    // Unbinds what the last pass used beyond this one: with 5 before and 3 now, slots 3 and 4.
    switchOff(on, before);
    return answer;
}

void VN_lightGetDirtyList(VN_ElemDict *dict, int *count, int **list, VN_GraphicProps *)
{
    listMarked<light>(dict, VN_CHAP_LIGHTS, count, list);
}

int VN_lightDefineList(VN_ElemDict *dict, int count, const int *list, VN_GraphicProps *props)
{
    // An empty list or one with more than eight entries can't be mapped to the slots, so all
    // lights are chosen anew from the scene.
    if (count < 1 || count > SLOTS)
        return VN_lightDefineAll(dict, props);

    VN_selLights.count = 0;
    // The count only grows here, as slots beyond the list are not unbound. Keeping the larger
    // number lets the next VN_lightDefineAll switch them off.
    slotsOn = std::max(slotsOn, count);
    return defineList<light>(dict, VN_CHAP_LIGHTS, count, list, [&](__VN_Elem *elem, light *, int slot) {
        return VN_lightDefine(elem, slot, props);
    });
}
