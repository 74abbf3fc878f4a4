/*
 * Keeps the global list of waves: creates, copies, finds and removes them. New waves get rising
 * numbers and go to the end of the list, and a wave that returns to the scene is put back by its
 * number. Removal first cuts the ties to model, curves, element and list, and frees the memory
 * only if the wave isn't kept for the undo history.
 */
#include "core/deform/wave.h"

#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/anim/element_anim.h"
#include "core/database/chapters.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/status.h"
#include "core/system/text.h"

VN_WaveStatus vn_waveStatus;

void VN_initWave()
{
    if (vn_waveStatus.initialised)
        return;
    vn_waveStatus = {};
    vn_waveStatus.initialised = 1;
}

wave_list_struct *vn_waveAllocate()
{
    auto *wave = static_cast<wave_list_struct *>(VN_calloc(1, sizeof(wave_list_struct)));
    if (!wave)
        return nullptr;

    // Must come before the count is raised, since the first call clears the status.
    VN_initWave();
    wave->number = ++vn_waveStatus.count;
    VN_strSet(&wave->name, ("wave" + std::to_string(wave->number)).c_str());
    wave->frame_start = 1;
    wave->frame_end = 100;
    wave->velocity = 10.0f;
    wave->falloff_start = wave->falloff_end = 10000.0f;

    wave_list_struct **end = &vn_waveStatus.waves;
    while (*end)
        end = &(*end)->next;
    *end = wave;
    VN_edAddWave(nullptr, wave);
    return wave;
}

void vn_waveEnterScene(wave_list_struct *wave)
{
    wave_list_struct **link = &vn_waveStatus.waves;
    // With the waves 1, 2 and 5 in the list, wave 3 is put before 5.
    while (*link && (*link)->number < wave->number)
        link = &(*link)->next;
    wave->next = *link;
    *link = wave;
    VN_edAddWave(nullptr, wave);
    VN_graflistAddData(vn_currentGrafList(), wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
}

static void leaveList(const wave_list_struct *wave)
{
    wave_list_struct **link = &vn_waveStatus.waves;
    while (*link && *link != wave)
        link = &(*link)->next;
    if (*link)
        *link = wave->next;
}

void VN_waveDispose(wave_list_struct **wave)
{
    if (!wave || !*wave)
        return;

    wave_list_struct *removed = *wave;
    VN_waveDetachMdl(removed, removed->model);
    // The curves are removed while the wave still has its element.
    if (vn_elementOf(removed)) {
        vn_edFcvRemove(removed, chapters::waves, VN_RELGR_PARAM, VN_ATTR_WAVE_DECAY, VN_ATTR_WAVE_SPREAD);
        vn_edFcvRemove(removed, chapters::waves, VN_RELGR_TRANSFO, VN_ATTR_WAVE_SCALING,
                       VN_ATTR_WAVE_TRANSLATION);
        VN_edDisposeWave(removed);
    }
    leaveList(removed);
    *wave = nullptr;
    // A kept wave retains its icon, name and graphs, so that vn_waveEnterScene can bring it back.
    if (removed->isKept)
        return;

    VN_modelDisposeNode(&removed->icon);
    free(removed->name);
    free(removed->amplitude.points);
    free(removed->horizProfile.points);
    free(removed);
}

// `to` must not own points yet, since its pointer is replaced without being freed. If memory runs
// out, `to` is unchanged.
static bool copyGraph(const VN_WaveGraph &from, VN_WaveGraph *to)
{
    const size_t size = from.points && from.nbPoints > 0 ? sizeof(float[2]) * from.nbPoints : 0;
    auto *points = size ? static_cast<float *>(VN_malloc(size)) : nullptr;
    if (size && !points)
        return false;

    if (size)
        memcpy(points, from.points, size);
    *to = from;
    // Replaces the pointer just copied from the other graph; otherwise two waves would free the
    // same points.
    to->points = points;
    return true;
}

wave_list_struct *VN_waveDuplicate(wave_list_struct *wave)
{
    wave_list_struct *copy = wave ? vn_waveAllocate() : nullptr;
    if (copy) {
        // Set before the profile is made, which depends on the type.
        copy->type = wave->type;
        // Assigns only the settings, so the copy keeps its own number, name and place in the list.
        static_cast<VN_WaveSettings &>(*copy) = *wave;
        vn_waveInitHorizProf(copy);
        if (!copyGraph(wave->amplitude, &copy->amplitude) || !vn_waveCreateIconMdl(copy))
            VN_waveDispose(&copy);
    }
    if (!copy) {
        VN_displayStatusError("Unable to duplicate item.");
        return nullptr;
    }

    VN_waveInitDecay(copy);
    VN_waveInitSpread(copy);
    vn_waveFitIcon(copy);
    return copy;
}

wave_list_struct *VN_getWaveByName(const char *name)
{
    wave_list_struct *wave = vn_waveStatus.waves;
    while (wave && !(name && wave->name && strcmp(wave->name, name) == 0))
        wave = wave->next;
    return wave;
}
