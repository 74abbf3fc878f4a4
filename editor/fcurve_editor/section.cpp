// Copies and cuts sections of curves into a buffer, and pastes them at a time or between two times. If a section ends
// between two keys, it gets a new key there, which is on the curve.

#include <stdio.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "core/anim/fcurve/key_on_curve.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/system/new_file.h"
#include "core/system/question.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "editor/fcurve_editor.h"
#include "editor/fcurve_editor/edited_curve.h"
#include "editor/ui/file_browser.h"
#include "editor/ui/file_view.h"
#include "editor/ui/message_field.h"

using Keys = std::vector<VN_Fcvkey>;

static fcurve *buffer; // the copied section; its first key is at time 0

fcurve *VN_getRawFcurvePointer()
{
    return buffer;
}

// ---- A curve in three parts

namespace
{
// Keys exactly at the ends belong to the section.
struct SplitCurve {
    Keys before, section, after;
    float start, end;
};
} // namespace

static void holdSlope(VN_Fcvkey &key)
{
    key.slopeFlags |= VN_SLOPE_SET_BY_USER;
}

static SplitCurve divide(fcurve *fcv, float from, float to)
{
    const auto endKey = [fcv](float time) {
        const VN_Fcvkey *existingKey = VN_fcvGetKeyFrame(fcv, time);
        return existingKey ? *existingKey : vn_keyOnCurve(fcv, time);
    };
    const VN_Fcvkey first = endKey(from), last = endKey(to);
    SplitCurve parts = {{}, {first}, {}, first.time, last.time};
    for (int i = 0; i < fcv->nbKeys; ++i) {
        const VN_Fcvkey &key = fcv->keys[i];
        if (key.time != first.time && key.time != last.time)
            (key.time < first.time  ? parts.before
             : key.time > last.time ? parts.after
                                    : parts.section)
                .push_back(key);
    }
    if (last.time != first.time)
        parts.section.push_back(last);

    // If the curve is cut between two keys, the slopes of the keys outside the section are fixed, so that their part
    // keeps its shape.
    if (!VN_fcvGetKeyFrame(fcv, from) && !parts.before.empty() && first.time < vn_fcurveLastKey(fcv)->time)
        holdSlope(parts.before.back());
    if (!VN_fcvGetKeyFrame(fcv, to) && !parts.after.empty())
        holdSlope(parts.after.front());
    return parts;
}

static void shift(Keys &keys, float seconds)
{
    for (VN_Fcvkey &key : keys)
        key.time += seconds;
}

static bool replace(fcurve *fcv, const SplitCurve &parts)
{
    Keys keys = parts.before;
    for (const Keys *part : {&parts.section, &parts.after})
        keys.insert(keys.end(), part->begin(), part->end());
    return vn_replaceKeys(fcv, keys);
}

// ---- Copy and cut

static bool copy(const fcurve *fcv, const SplitCurve &parts)
{
    Keys keys = parts.section;
    shift(keys, -parts.start);
    for (VN_Fcvkey *end : {&keys.front(), &keys.back()}) {
        end->tag = 0;
        holdSlope(*end);
    }
    if (!buffer)
        buffer = VN_fcurveAllocate(/*type=*/0, nullptr);
    if (!buffer || !vn_fcurveSetKeys(buffer, keys.data(), int(keys.size()))) {
        VN_displayStatusError("Cannot copy segments, out of memory.");
        return false;
    }
    buffer->interp = fcv->interp;
    return true;
}

// Cuts the section out and closes the gap. Depending on the settings, new keys beside the gap keep the curve's values
// there.
static void cut(fcurve *fcv, SplitCurve parts)
{
    if (!copy(fcv, parts))
        return;
    const float padding = VN_glbAnim.insertPadding;
    if (!VN_glbAnim.pasteDropBefore && !parts.before.empty() &&
        parts.before.back().time < parts.start - padding)
        parts.before.push_back(vn_keyOnCurve(fcv, parts.start - padding));
    if (!VN_glbAnim.pasteDropAfter && !parts.after.empty() && parts.after.front().time > parts.end + padding)
        parts.after.insert(parts.after.begin(), vn_keyOnCurve(fcv, parts.end + padding));

    shift(parts.after, parts.start - parts.end);
    parts.section.clear();
    if (parts.before.empty() && parts.after.empty()) { // a curve needs at least one key
        VN_Fcvkey key = {};
        VN_fkeyInitialize(&key);
        key.time = VN_frameToSec(VN_frameStart);
        key.interp = fcv->interp;
        parts.before.push_back(key);
    }
    replace(fcv, parts);
}

// ---- Paste

static void dropFirst(Keys &keys, int count)
{
    keys.erase(keys.begin(), keys.begin() + std::clamp(count, 0, int(keys.size())));
}

static void dropLast(Keys &keys, int count)
{
    keys.erase(keys.end() - std::clamp(count, 0, int(keys.size())), keys.end());
}

static void addToValues(Keys &keys, float value)
{
    for (VN_Fcvkey &key : keys)
        key.value += value;
}

// Pastes the buffer at one time, where later keys make room, or in place of a section. New keys on both sides keep the
// curve's values there, unless the settings drop them.
static void paste(fcurve *fcv, SplitCurve parts)
{
    const VN_AnimSettings &settings = VN_glbAnim;
    const float padding = settings.insertPadding;
    const auto isBeside = [&](const VN_Fcvkey &key) {
        return key.time > parts.start - padding - 1e-5f && key.time < parts.end + padding + 1e-5f;
    };
    std::erase_if(parts.before, isBeside);
    std::erase_if(parts.after, isBeside);
    parts.before.push_back(vn_keyOnCurve(fcv, parts.start - padding));
    parts.after.insert(parts.after.begin(), vn_keyOnCurve(fcv, parts.end + padding));

    parts.section.assign(buffer->keys, buffer->keys + buffer->nbKeys);
    if (parts.start == parts.end)
        shift(parts.after, parts.section.back().time);
    shift(parts.section, parts.start);
    for (VN_Fcvkey &key : parts.section) {
        holdSlope(key);
        if (key.leftSlope != key.rightSlope)
            key.slopeFlags |= VN_SLOPE_SIDES_DIFFER;
    }
    if (!settings.pasteAsStored)
        addToValues(parts.section, parts.before.back().value - parts.section.front().value);
    if (!settings.pasteKeepNext)
        addToValues(parts.after, parts.section.back().value - parts.after.front().value);

    dropFirst(parts.section, settings.pasteDropFirst);
    dropLast(parts.before, settings.pasteDropBefore);
    dropLast(parts.section, settings.pasteDropLast);
    dropFirst(parts.after, settings.pasteDropAfter);
    if (parts.before.empty() && parts.section.empty() && parts.after.empty())
        return VN_displayStatusError("Nothing can be pasted.");
    replace(fcv, parts);
}

void vn_fcvEditSegsByFrames(fcurve *fcv, float start, float end, int operation)
{
    if (!fcv || fcv->nbKeys <= 0 || !std::isfinite(start) || !std::isfinite(end))
        return;
    if (std::fabs(VN_secAsFrame(start) - VN_secAsFrame(end)) < VN_glbAnim.keyTolerance)
        end = start;
    if (end < start)
        std::swap(start, end);
    if (std::any_of(fcv->keys, fcv->keys + fcv->nbKeys, [start](const VN_Fcvkey &key) {
            return key.time >= start && vn_fkeyType(key) == VN_KEY_LOCKED;
        }))
        return VN_displayStatusError("Section contains keyframe. Unlock it first");

    VN_displayStatus(" ");
    if (operation == VN_SECTION_COPY) {
        copy(fcv, divide(fcv, start, end));
    } else if (operation == VN_SECTION_CUT) {
        cut(fcv, divide(fcv, start, end));
    } else if (operation == VN_SECTION_PASTE) {
        if (!buffer || buffer->nbKeys <= 0)
            return VN_displayStatusError("Nothing can be pasted.");
        paste(fcv, divide(fcv, start, end));
    }
}

// ---- The buffer as a file

static std::string askForFile(bool toWrite, const char *title)
{
    VN_Textlist *names =
        VN_dialogGetMultiIconFileNamePath(".fraw", "fcurve", "Filename :", vn_currentDirectory().c_str(),
                                          /*multiple=*/0, /*unused=*/0, toWrite, title);
    const std::string path =
        names && names->count > 0 && names->entries[0].text ? names->entries[0].text : "";
    VN_textListDispose(&names);
    return path.empty() ? path : path + ".fraw";
}

// Makes the keys from a file valid: removes infinite numbers, sorts the keys, and starts at time 0.
static void repairKeys(fcurve *fcv)
{
    Keys keys;
    for (int i = 0; i < fcv->nbKeys; ++i) {
        const VN_Fcvkey &key = fcv->keys[i];
        if (std::isfinite(key.time) && std::isfinite(key.value) && std::isfinite(key.leftSlope) &&
            std::isfinite(key.rightSlope))
            keys.push_back(key);
    }
    std::stable_sort(keys.begin(), keys.end(),
                     [](const VN_Fcvkey &a, const VN_Fcvkey &b) { return a.time < b.time; });
    const bool isKnown = fcv->interp >= VN_INTERP_CONSTANT && fcv->interp <= VN_INTERP_PLATEAU;
    fcv->interp = isKnown ? fcv->interp : int16_t(VN_INTERP_SPLINE);
    for (VN_Fcvkey &key : keys)
        key.interp = fcv->interp;
    if (!keys.empty())
        shift(keys, -keys.front().time);
    vn_fcurveSetKeys(fcv, keys.data(), int(keys.size()));
}

int VN_rawfcurveRead()
{
    const std::string path = askForFile(/*toWrite=*/false, "Read Fcurve");
    if (path.empty())
        return 0;
    FILE *file = vn_openToRead(path.c_str());
    if (!file) {
        VN_systemNotice("Unable to read raw fcurve", "", path.c_str());
        return 0;
    }
    const int done = vn_rawfcurveAsciiRead(file, &buffer, /*owner=*/nullptr);
    fclose(file);
    if (done)
        repairKeys(buffer);
    if (!buffer || buffer->nbKeys <= 0)
        displayStatusWarning("There are no keys in this file.");
    return done;
}

int VN_rawfcurveWrite()
{
    if (!buffer || buffer->nbKeys <= 0) {
        VN_systemNotice("No fcurve segment in buffer.", "", "Write aborted...");
        return 0;
    }
    const std::string path = askForFile(/*toWrite=*/true, "Save Fcurve Segment (Ascii)");
    if (path.empty())
        return 0;
    NewFile file(path.c_str());
    if (file.file() && vn_rawfcurveWriteKeys(file.file(), buffer) && file.keep()) {
        vn_statusSaved(path.c_str());
        return 1;
    }
    VN_systemNotice("Unable to write raw fcurve file", "", path.c_str());
    return 0;
}
