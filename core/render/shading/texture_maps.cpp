#include "core/render/shading/texture_maps.h"
#include "core/database/known_files.h"
#include "core/render/live_elements.h"

#include <math.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <time.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/database/listnode.h"
#include "core/geometry/digest.h"
#include "core/matter/material.h"
#include "core/matter/picture_path.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "core/picture/picture.h"
#include "core/render/frame.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/frame_file.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/status.h"

// ---- Texels. A picture has a border of one texel before and two after each row and column, copied from the opposite
// side, so that reading the neighbours of a texel needs no test.

static size_t rowBytes(const glb_map &map)
{
    return 5 * (size_t(map.width) + 3);
}

static size_t nbTexels(const glb_map &map)
{
    return (size_t(map.width) + 3) * (size_t(map.height) + 3);
}

static uint8_t *firstByte(const glb_map &map)
{
    return map.texels - rowBytes(map) - 5;
}

static void freeTexels(glb_map *map)
{
    if (map->texels)
        free(firstByte(*map));
    map->texels = nullptr;
}

static bool allocateTexels(glb_map *map)
{
    const std::atomic_ref isAllocating(VN_inAlloc); // pictures are read in parallel
    isAllocating.store(1, std::memory_order_relaxed);
    auto *block = static_cast<uint8_t *>(VN_malloc(5 * nbTexels(*map)));
    isAllocating.store(0, std::memory_order_relaxed);
    if (block)
        map->texels = block + rowBytes(*map) + 5;
    return block != nullptr;
}

// ---- Reading

// A hash that changes when the file is written or replaced. 0: unknown, since the file was written a moment ago, and
// the time of files has coarse steps
static uint64_t stateOf(const struct stat &file)
{
    constexpr time_t step = 1;
    if (time(nullptr) - file.st_ctim.tv_sec <= step)
        return 0;
    vn_Digest digest;
    digest.add(file.st_dev);
    digest.add(file.st_ino);
    digest.add(file.st_size);
    digest.add(file.st_ctim.tv_sec);
    digest.add(file.st_ctim.tv_nsec);
    return digest.value();
}

static std::string pathOf(const char *name)
{
    return vn_frameFile(vn_picturePath(name) + ".pic");
}

namespace
{
// An open picture file
class PictureFile
{
  public:
    explicit PictureFile(glb_map *shown) : map(shown) {}
    ~PictureFile() { close(); }
    PictureFile(PictureFile &&other) noexcept
        : map(other.map), file(std::exchange(other.file, nullptr)),
          packets(std::exchange(other.packets, nullptr)), rows(other.rows), state(other.state)
    {
    }

    bool open(const std::string &path)
    {
        char comment[81];
        float version;
        if (!VN_pictureOpenFile(path.c_str(), &file, &rows, &version, comment, &packets))
            return false;
        struct stat status;
        state = fstat(fileno(file), &status) == 0 ? stateOf(status) : 0;
        return true;
    }

    // Opens the stand-in for a missing picture. Its state is 0, so that the next render looks for the picture again
    bool openDefault()
    {
        const bool isOpen = open(std::string(VN_resdir ? VN_resdir : ".") + "/noIcon.pic");
        state = 0;
        return isOpen;
    }

    // Reads the part within the crop window, and sets size and texels of the map. False: no memory
    bool read()
    {
        int left = 0, right = rows.width - 1, top = 0, bottom = rows.height - 1;
        if (map->crop && isInside(map->cropUMin, map->cropUMax, right) &&
            isInside(map->cropVMin, map->cropVMax, bottom)) {
            left = map->cropUMin;
            right = map->cropUMax;
            top = map->cropVMin;
            bottom = map->cropVMax;
        }
        map->width = right - left + 1;
        map->height = bottom - top + 1;
        if (!allocateTexels(map))
            return false;

        const std::vector<uint8_t> memory = makeRows();
        for (int line = 0; line <= bottom; line += nbRows) {
            const int count = std::min(nbRows, bottom + 1 - line);
            readRows(count);
            VN_parallelFor(count, (1 << 16) / rows.width + 1, [&](int64_t first, int64_t last) {
                for (int row = int(first); row < last; ++row)
                    if (line + row >= top)
                        putRow(VN_pictureFromRow(rows, row), left,
                               map->texels + rowBytes(*map) * size_t(line + row - top));
            });
        }
        addBorderRows();
        map->fileState = damaged ? 0 : state;
        return true;
    }

    bool isDamaged() const { return damaged; }

  private:
    static bool isInside(int from, int to, int last) { return 0 <= from && from <= to && to <= last; }

    // Allocates memory for some rows, which are read one by one and then converted in parallel. Channels that the file
    // lacks keep these values: black, and the alpha by which old pictures are recognized.
    std::vector<uint8_t> makeRows()
    {
        constexpr int pixelsAtOnce = 1 << 22; // with fewer, threads wait for each other's large pages
        nbRows = std::clamp(pixelsAtOnce / rows.width, 1, int{rows.height});
        const size_t pixels = size_t(rows.width) * size_t(nbRows);
        std::vector<uint8_t> memory(4 * pixels, 0);
        std::fill_n(memory.begin() + ptrdiff_t(3 * pixels), pixels, uint8_t(173));
        uint8_t **planes[] = {&rows.red, &rows.green, &rows.blue, &rows.alpha};
        for (size_t k = 0; k < 4; ++k)
            *planes[k] = memory.data() + k * pixels;
        return memory;
    }

    void readRows(int count)
    {
        for (int row = 0; row < count; ++row) {
            VN_Picture next = VN_pictureFromRow(rows, row);
            if (file && !VN_scanlineRead(file, packets, &next)) {
                close();
                damaged = true;
            }
            if (!file) // the rest of a damaged picture is black
                for (uint8_t *plane : {next.red, next.green, next.blue, next.alpha})
                    memset(plane, 0, size_t(rows.width));
        }
    }

    void putRow(const VN_Picture &row, int left, uint8_t *texels) const
    {
        const uint8_t *red = row.red + left, *green = row.green + left, *blue = row.blue + left,
                      *alpha = row.alpha + left;
        uint8_t *to = texels;
        for (int i = 0; i < map->width; ++i, to += 5) {
            const uint8_t r = red[i], g = green[i], b = blue[i];
            to[0] = r;
            to[1] = g;
            to[2] = b;
            to[3] = alpha[i];
            to[4] = uint8_t((std::min(std::min(r, g), b) + std::max(std::max(r, g), b)) / 2);
        }
        memcpy(texels - 5, to - 5, 5);
        memcpy(to, texels, 5);
        memcpy(to + 5, texels + 5, 5); // if the picture is one texel wide, this is the texel just written
    }

    void addBorderRows()
    {
        const size_t bytes = rowBytes(*map);
        uint8_t *first = map->texels - 5, *behind = first + bytes * size_t(map->height);
        memcpy(first - bytes, behind - bytes, bytes);
        memcpy(behind, first, bytes);
        memcpy(behind + bytes, first + bytes, bytes);
    }

    void close()
    {
        if (file)
            VN_pictureClose(file, packets);
        file = nullptr;
        packets = nullptr;
    }

    glb_map *map;
    FILE *file = nullptr;
    chanals *packets = nullptr;
    VN_Picture rows = {}; // its channels hold nbRows rows
    int nbRows = 0;
    uint64_t state = 0;
    bool damaged = false;
};
} // namespace

static const __VN_LclMap *textureOf(const glb_map *map)
{
    const __VN_LclMap *result = nullptr;
    if (VN_ElemDict *dict = vn_currentDict())
        vn_forLiveElements<__VN_LclMap>(dict, VN_CHAP_TEXTURES2D, [&](__VN_Elem *, __VN_LclMap *texture) {
            if (texture->mapEntry == map)
                result = texture;
        });
    return result;
}

// Hidden folders are temporary, and exist only for one frame.
static bool isInHiddenFolder(const std::string &path)
{
    const std::string folder = std::filesystem::path(path).parent_path().filename();
    return folder.size() > 2 && folder[0] == '.';
}

static int lastFrame; // rendered before

// While a film is rendered frame by frame, warns once for each picture whose file has changed, and names the first
// frame that shows it so. Sequences are left out, since they change in each frame.
static void tellChange(const glb_map *map, const std::string &path)
{
    struct KnownFile {
        uint64_t file; // 0: there was none
        bool isTold;
    };
    static std::unordered_map<std::string, KnownFile> pictures;
    if (!VN_standaloneRenderer || isInHiddenFolder(path))
        return;

    const uint64_t file = vn_fileState(path);
    KnownFile &shown = pictures.try_emplace(path, KnownFile{file, /*isTold=*/false}).first->second;
    if (std::exchange(shown.file, file) == file || shown.isTold || VN_ren.rcurfrm <= lastFrame)
        return;

    const __VN_LclMap *texture = textureOf(map);
    if (!texture || texture->anim != VN_T2D_STILL)
        return;
    vn_printMessage(VN_SEVERITY_WARNING,
                    file != 0 ? "The picture %s has changed: frame %d is the first with the new one"
                              : "The picture %s has vanished: frame %d is the first without it",
                    map->name, VN_ren.rcurfrm);
    shown.isTold = true;
}

static PictureFile openPicture(glb_map *map)
{
    const std::string name = map->name ? map->name : vn_noPicture;
    PictureFile picture(map);
    if (name.empty()) {
        const __VN_LclMap *texture = textureOf(map);
        vn_printMessage(VN_SEVERITY_ERROR, vn_noPictureNameMessage,
                        texture ? vn_textureInWords(*texture) : "");
    } else if (name != vn_noPicture) {
        const std::string path = pathOf(name.c_str());
        tellChange(map, path);
        const bool isThere = VN_dbCheckFileExistence(path.c_str());
        if (isThere && picture.open(path))
            return picture;
        vn_printMessage(VN_SEVERITY_ERROR,
                        isThere ? "The picture %s can't be shown: a default one takes its place"
                                : vn_whyNoPicture(name),
                        name.c_str());
    }
    if (!picture.openDefault())
        vn_fatal("Cannot open default texture file in ressource directory: ", "noIcon.pic", /*seconds=*/2);
    return picture;
}

// Files are opened one after the other, since this may print messages, and decoded in parallel.
static void readPictures(const std::vector<glb_map *> &maps)
{
    constexpr size_t openFiles = 64;
    for (size_t first = 0; first < maps.size(); first += openFiles) {
        const size_t count = std::min(openFiles, maps.size() - first);
        std::vector<PictureFile> files;
        for (size_t i = 0; i < count; ++i)
            files.push_back(openPicture(maps[first + i]));

        std::vector<char> isRead(count);
        const auto read = [&](int64_t i, int64_t) { isRead[size_t(i)] = files[size_t(i)].read(); };
        if (count < 4) // one after the other, each of them on all cores
            for (size_t i = 0; i < count; ++i)
                read(int64_t(i), 0);
        else
            VN_parallelFor(int64_t(count), /*batchSize=*/1, read);
        for (size_t i = 0; i < count; ++i) {
            if (!isRead[i])
                vn_fatal(" ", "SYSALLOC failed, not enough system memory", /*seconds=*/6);
            if (files[i].isDamaged())
                vn_printMessage(VN_SEVERITY_ERROR, "The picture %s is damaged: what it lacks is black",
                                maps[first + i]->name);
            VN_stats.texels += int64_t(nbTexels(*maps[first + i]));
        }
    }
}

// ---- The position of a texture's window, and its size in texels

static float fraction(float value)
{
    return value - truncf(value);
}

// Computes one direction of a window. The fraction of its lower end is in 0..1 without 1, that of the upper end without
// 0.
static void setAxis(float offset, float scale, int wraps, float *low, float *high, float *lowFrac,
                    float *highFrac, float *offsetFrac, int32_t *flip, int32_t *wrapWindow)
{
    *flip = scale < 0;
    *low = *flip ? offset + scale : offset;
    *high = *flip ? offset : offset + scale;
    *lowFrac = fraction(*low) + (fraction(*low) < 0 ? 1.0f : 0.0f);
    *highFrac = fraction(*high) + (fraction(*high) <= 0 ? 1.0f : 0.0f);
    *wrapWindow = wraps && *highFrac <= *lowFrac + 1e-6f;
    *offsetFrac = *flip ? *highFrac + (*wrapWindow ? 1.0f : 0.0f) : *lowFrac; // the offset is one of the ends
}

void vn_setTextureWindow(__VN_LclMap *texture)
{
    float *window = texture->window, *frac = texture->windowFrac; // u min, v min, u max, v max
    setAxis(texture->uOffset, texture->uScale, texture->uWrap, &window[0], &window[2], &frac[0], &frac[2],
            &texture->uOffsetFrac, &texture->uFlip, &texture->uWrapWindow);
    setAxis(texture->vOffset, texture->vScale, texture->vWrap, &window[1], &window[3], &frac[1], &frac[3],
            &texture->vOffsetFrac, &texture->vFlip, &texture->vWrapWindow);

    int width = texture->mapEntry->width, height = texture->mapEntry->height;
    if (texture->uvSwap)
        std::swap(width, height);
    texture->uFactor = float(width * texture->uRepeat) / fabsf(texture->uScale);
    texture->vFactor = float(height * texture->vRepeat) / fabsf(texture->vScale);
}

// ---- The textures that a preview of the selection shows

static void markTextures(VN_ElemDict *dict, __VN_LclMap *texture)
{
    const auto mark = [dict](VN_ChapKind kind, void *object) {
        int index = -1;
        if (__VN_Elem *elem = VN_elemdictGetElemFromData(dict, VN_cid.id[kind], object, &index))
            elem->workFlag = 1;
    };
    for (; texture; texture = texture->next)
        if (texture->mapEntry) {
            mark(VN_CHAP_TEXTURES2D, texture);
            mark(VN_CHAP_PICTURES, texture->mapEntry);
        }
}

static void markSelectedTextures(VN_ElemDict *dict)
{
    for (const VN_ChapKind kind : {VN_CHAP_PICTURES, VN_CHAP_TEXTURES2D})
        vn_forLiveElements<void>(dict, kind, [](__VN_Elem *elem, void *) { elem->workFlag = 0; });
    vn_forLiveElements<__VN_Model>(dict, VN_CHAP_MODELS, [dict](__VN_Elem *elem, __VN_Model *model) {
        if (!elem->selState)
            return;
        markTextures(dict, model->txt);
        for (int i = 0; i < model->nbMtrl; ++i)
            markTextures(dict, model->mtrl[i]->texture2D);
    });
}

// ---- For each frame

void VN_processTextures(VN_ElemDict *dict, int load)
{
    if (!dict)
        return;

    const bool onlyMarked = VN_previewSelectionCall && vn_previewOptEnabled;
    if (load) {
        if (onlyMarked)
            markSelectedTextures(dict);
        std::vector<glb_map *> maps;
        vn_forLiveElements<glb_map>(dict, VN_CHAP_PICTURES, [&](__VN_Elem *elem, glb_map *map) {
            if (!map->texels && (!onlyMarked || elem->workFlag))
                maps.push_back(map);
        });
        readPictures(maps);
    }

    vn_forLiveElements<__VN_LclMap>(dict, VN_CHAP_TEXTURES2D,
                                    [onlyMarked](__VN_Elem *elem, __VN_LclMap *texture) {
                                        if (texture->mapEntry && (!onlyMarked || elem->workFlag))
                                            vn_setTextureWindow(texture);
                                    });
}

void VN_textures(int load)
{
    VN_processTextures(vn_currentDict(), load);
}

// ---- From render to render

template <class Work>
static void forReadPictures(Work work)
{
    if (VN_ElemDict *dict = vn_currentDict())
        vn_forLiveElements<glb_map>(dict, VN_CHAP_PICTURES, [&](__VN_Elem *, glb_map *map) {
            if (map->texels)
                work(map);
        });
}

void vn_dropChangedPictures()
{
    forReadPictures([](glb_map *map) {
        struct stat status;
        if (stat(pathOf(map->name).c_str(), &status) == 0 && stateOf(status) == map->fileState)
            VN_stats.texels += int64_t(nbTexels(*map));
        else
            freeTexels(map);
    });
}

void vn_cleanUpTexture()
{
    lastFrame = VN_ren.rcurfrm;
    size_t room = size_t{1} << 30;
    forReadPictures([&room](glb_map *map) {
        const size_t size = 5 * nbTexels(*map);
        if (map->fileState && size <= room)
            room -= size;
        else
            freeTexels(map);
    });
}
