// Reads patches from text files. This program doesn't call it itself, but effects do. Scenes store patches in
// elementfile/patch_chunk.cpp.

#include <string.h>

#include <string>
#include <vector>

#include "core/geometry/patch/patch_grid.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/tokens.h"

namespace
{
// The fields that the keywords of one direction set. The keywords of both directions differ only in their first letter
struct TextDirection {
    VN_SplineType &type;
    int16_t &closed;
    float &tension;
    int32_t &steps, &lines;
    int32_t count = 0;

    void readWord(FILE *file, const char *word)
    {
        if (!strcmp(word, "type") && vn_inToken(file))
            readType(vn_token);
        else if (!strcmp(word, "point"))
            vn_inIvalue(file, &count);
        else if (!strcmp(word, "closed"))
            closed = 1;
        else if (!strcmp(word, "tens"))
            vn_inFvalue(file, &tension);
        else if (!strcmp(word, "step"))
            vn_inIvalue(file, &steps);
        else if (!strcmp(word, "curve"))
            vn_inIvalue(file, &lines);
    }

    void readType(const char *name)
    {
        for (int i = VN_SPLINETYPE_LINEAR; i <= VN_SPLINETYPE_CARDINAL; ++i)
            if (!strcmp(name, VN_splName[i]))
                type = VN_SplineType(i);
        if (!strcmp(name, VN_splName[VN_SPLINETYPE_CARDINAL]))
            tension = 0.5f;
    }
};
} // namespace

// Each point has a number in front, which is ignored. If the file ends too early, the patch gets no points.
static void readPoints(FILE *file, int uCount, int vCount, VN_Patch *patch)
{
    constexpr int MOST = 65535; // the most points in a direction
    if (uCount < 1 || vCount < 1 || uCount > MOST || vCount > MOST)
        return;

    std::vector<VN_Hvector> points;
    while (int64_t(points.size()) < int64_t(uCount) * vCount) {
        int32_t number;
        VN_Hvector p;
        if (!vn_inIvalue(file, &number) || !vn_inFvalue(file, &p.x) || !vn_inFvalue(file, &p.y) ||
            !vn_inFvalue(file, &p.z) || !vn_inFvalue(file, &p.w))
            return;
        points.push_back(p);
    }
    vn_patchRegrid(patch, uCount, vCount, [&](int u, int v) {
        return vn_PatchPoint{points[size_t(u) * vCount + v], 0};
    });
}

VN_Patch *patchRead(FILE *file)
{
    VN_Patch *patch = VN_patchAllocate();
    if (!patch)
        return nullptr;

    VN_agetString(file, &patch->name);
    TextDirection u = {patch->uType, patch->uClosed, patch->uTension, patch->uStep, patch->uCurve};
    TextDirection v = {patch->vType, patch->vClosed, patch->vTension, patch->vStep, patch->vCurve};
    if (!vn_inToken(file) || !vn_isToken("{"))
        vn_printMessage(VN_SEVERITY_ERROR, "{ expected");
    else
        while (vn_inToken(file) && !vn_isToken("}")) {
            const std::string word = vn_token;
            if (word == "point")
                readPoints(file, u.count, v.count, patch);
            else if (word[0] == 'u' || word[0] == 'v')
                (word[0] == 'u' ? u : v).readWord(file, word.c_str() + 1);
        }

    VN_patchUpdateMatrix(patch);
    return patch;
}
