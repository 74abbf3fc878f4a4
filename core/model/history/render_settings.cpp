// Undo for the render settings of the scene and the format of its pictures. The atmosphere (textures.cpp) and shaders
// are saved elsewhere, and the settings of previews belong to the user.

#include <stdio.h>
#include <stdlib.h>

#include <algorithm>
#include <array>
#include <memory>
#include <string>
#include <utility>

#include "core/database/setupfile/setup_sections.h"
#include "core/matter/camera.h"
#include "core/matter/camera/picture_format.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/state.h"
#include "core/system/text.h"
#include "core/system/thread.h"

using namespace history;

namespace
{

// Takes the fields from `kept` that are saved elsewhere or that a renderer writes into its own copy.
VN_RenControl settingsOf(VN_RenControl control, const VN_RenControl &kept)
{
    // The ambience fields below are kept for the same reason as fade and fog: a copy of the whole
    // struct would otherwise overwrite them with old values.
    control.fade = kept.fade;
    control.fog = kept.fog;
    for (float VN_RenControl::*setting :
         {&VN_RenControl::ambiencr, &VN_RenControl::ambiencg, &VN_RenControl::ambiencb})
        control.*setting = kept.*setting;
    control.tracer.mrrefrr = kept.tracer.mrrefrr;
    control.tracer.mrnotshd = kept.tracer.mrnotshd;
    control.tracer.mrnlnshd = kept.tracer.mrnlnshd;
    control.tracer.mroutshd = kept.tracer.mroutshd;
    control.tracer.mrlenshd = kept.tracer.mrlenshd;
    control.tracer.mratmshd = kept.tracer.mratmshd;
    control.prv = kept.prv;
    control.statfile = kept.statfile;
    return control;
}

// Gives the addresses of the string pointers inside `control`, in a fixed order, since words[i] in
// RenderSettings belongs to texts[i]. Another string also needs a larger array size wherever 5 is
// written.
std::array<char **, 5> textsOf(VN_RenControl &control)
{
    return {&control.rleprefx, &control.prescrpt, &control.pstscrpt, &control.tracer.mrlnkstr,
            &control.tracer.mroutnam};
}

struct PictureFormat {
    vn_PictureFormat chosen = {};
    float customAspect = 0;
    float formatAspect = VN_fmtAspect[VN_FORMAT_CUSTOM_ASPECT];

    explicit PictureFormat(const VN_Camera *camera)
    {
        if (camera) {
            chosen = vn_chosenFormat(*camera);
            customAspect = camera->customAspect;
        }
    }
    void apply(VN_Camera *camera) const
    {
        // This entry belongs to a global table, not to the camera, so it is restored even if there
        // is no camera.
        VN_fmtAspect[VN_FORMAT_CUSTOM_ASPECT] = formatAspect;
        if (!camera)
            return;
        camera->customAspect = customAspect;
        if (vn_chooseFormat(camera, chosen))
            VN_changeCameraAspect(camera, chosen.number);
    }
};

// One object serves undo and redo: each exchange() puts its values into the scene and keeps those
// it replaced.
class RenderSettings : public State
{
  public:
    RenderSettings()
    {
        const std::array texts = textsOf(VN_defaultControl);
        // A null string is kept as an empty one, as std::string can't be made from null.
        std::ranges::transform(texts, words.begin(), [](char **text) { return *text ? *text : ""; });
    }

    bool isIdle() const override { return written == writtenNow(); }
    bool exchange(Changes &) override
    {
        // Must be made before anything is overwritten, as its constructor reads the live settings.
        RenderSettings now;
        const std::array texts = textsOf(VN_defaultControl);
        // Assigning the struct also copies its char pointers, and the saved ones may be out of
        // date by now. So the live pointers are put aside here and put back afterwards, and only
        // then does VN_strSet give them the saved words.
        std::array<char *, 5> own;
        std::ranges::transform(texts, own.begin(), [](char **text) { return *text; });
        VN_defaultControl = settingsOf(control, VN_defaultControl);
        for (size_t i = 0; i < texts.size(); ++i) {
            *texts[i] = own[i];
            VN_strSet(texts[i], words[i].c_str());
        }
        format.apply(VN_procData->camera);
        std::swap(control, now.control);
        std::swap(words, now.words);
        std::swap(format, now.format);
        std::swap(written, now.written);
        return true;
    }

  private:
    // The present settings as scene files store them
    static std::string writtenNow()
    {
        // Fields that settingsOf excludes get the same blank values in each text, so a change of
        // fog alone leaves isIdle() true.
        static const VN_RenControl none{};
        const VN_RenControl own = settingsOf(VN_defaultControl, none);
        char *text = nullptr;
        size_t size = 0;
        if (FILE *file = open_memstream(&text, &size)) {
            vn_pictureFormatWrite(file);
            vn_renderAsciiWrite(file, &own);
            // Only closing the stream makes `text` and `size` final, so this comes before they are
            // read.
            fclose(file);
        }
        const std::string all(text ? text : "", size);
        free(text);
        return all;
    }

    // The char pointers in this copy still point to the scene's strings; the texts themselves are
    // kept in `words`.
    VN_RenControl control = VN_defaultControl;
    std::array<std::string, 5> words;
    PictureFormat format{VN_procData->camera};
    std::string written = writtenNow();
};

} // namespace

std::unique_ptr<State> history::copyRenderSettings()
{
    return std::make_unique<RenderSettings>();
}
