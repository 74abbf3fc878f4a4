// The settings of particle animations, which can be kept in files of their own.

#include <stdlib.h>

#include <string>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/listnode.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/particle.h"
#include "core/system/errors.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "editor/database/scenefile.h"
#include "editor/kinematics/particle.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

enum Item {
    ACCEPT = 1,
    CANCEL,
    NAME,
    NUMBER = 6,
    AT_SOURCE_VERTICES = 8,
    AT_DESTINATION_VERTICES,
    SOURCE_SEED,
    DESTINATION_SEED = 12,
    SAVE = 73,
    LOAD
};

static void tellUnopened()
{
    VN_statusDisplayMessage(("Cannot open file " + std::string(VN_dBWorkFnameExt) + ".").c_str(),
                            VN_SEVERITY_ERROR);
}

namespace
{
// What the dialog shows. It becomes the user's setup when he accepts
class Shown
{
  public:
    Shown(__VN_Dialog *opened, const VN_ParticleStatus &from) : dialog(opened), setup(from)
    {
        setup.Name = nullptr;
        VN_strSet(&setup.Name, from.Name);
        fields = {{6, &setup.Number},
                  {7, &setup.Shapes},
                  {8, &setup.SourceVert},
                  {9, &setup.DestVert},
                  {10, &setup.SourceSeed},
                  {12, &setup.DestSeed},
                  {14, &setup.Gravity},
                  {23, &setup.Start},
                  {25, &setup.Stop},
                  {27, &setup.Repetition},
                  {29, &setup.Offset},
                  {31, &setup.SeedOffset},
                  {33, &repeats},
                  {34, &setup.Hide},
                  {36, &byArea},
                  {37, &setup.TrackDest},
                  {38, &setup.MaterialInterp},
                  {39, &setup.CreateMotionPaths},
                  {42, &setup.JitterScale},
                  {43, &setup.JitterRotate},
                  {44, &setup.JitterTrans},
                  {45, &setup.JitterShape},
                  {66, &setup.PreHide},
                  {71, &setup.BackTrackDest},
                  {72, &setup.BackTrackMaterial},
                  {75, &setup.Fixed}};
        const std::pair<VN_Vector *, std::array<int, 3>> vectors[] = {{&setup.Up, {16, 17, 18}},
                                                                      {&setup.JitterScaleAmp, {46, 47, 48}},
                                                                      {&setup.JitterRotateAmp, {53, 54, 56}},
                                                                      {&setup.JitterTransAmp, {58, 59, 60}},
                                                                      {&setup.JitterShapeAmp, {64, 67, 68}}};
        for (const auto &[vector, items] : vectors) {
            fields.push_back({items[0], &vector->x});
            fields.push_back({items[1], &vector->y});
            fields.push_back({items[2], &vector->z});
        }
    }
    ~Shown() { free(setup.Name); }
    Shown(const Shown &) = delete;

    void show()
    {
        repeats = !setup.Extrapolation;
        byArea = !setup.Sample;
        VN_setTexed(dialog, NAME, setup.Name ? setup.Name : "");
        vn_recordShow(dialog, fields);
        grey();
    }

    void click(int item)
    {
        vn_recordClick(dialog, fields, item);
        grey();
    }

    // 0: they make no sense, and the user knows why
    int read()
    {
        vn_recordStore(dialog, fields);
        setup.Extrapolation = !repeats;
        setup.Sample = !byArea;
        free(std::exchange(setup.Name, nullptr));
        VN_getTexed(dialog, NAME, &setup.Name);
        if (setup.Start < setup.Stop)
            return 1;
        VN_statusDisplayMessage("Must have start frame < stop frame!", VN_SEVERITY_ERROR);
        return 0;
    }

    void save()
    {
        char *name = nullptr;
        VN_strSet(&name, "flock");
        if (read() && VN_dbSaveElement(VN_cid.id[VN_CHAP_SETUP_FLOCK], &name, "flk", 0) == 1 &&
            !vn_particleSetupSaveAs(VN_dBWorkFnameExt, &setup))
            tellUnopened();
        free(name);
    }

    void load()
    {
        char *name = nullptr;
        if (VN_dbGetElement(VN_cid.id[VN_CHAP_SETUP_FLOCK], &name, "flk", 0) == 1) {
            if (FILE *file = vn_openToRead(VN_dBWorkFnameExt)) {
                vn_particleSetupRead(file, &setup);
                fclose(file);
                show();
            } else {
                tellUnopened();
            }
        }
        free(name);
    }

    void giveTo(VN_ParticleStatus &accepted)
    {
        char *former = accepted.Name;
        const int uses = accepted.UseCount;
        accepted = setup;
        accepted.UseCount = uses + 1; // from now on the scene is saved with it
        setup.Name = former;
    }

  private:
    // Particles at vertices are as many as those, and no dice choose their places.
    void grey()
    {
        const bool atSource = vn_itemIsOn(dialog, AT_SOURCE_VERTICES),
                   atDestination = vn_itemIsOn(dialog, AT_DESTINATION_VERTICES);
        VN_setStateGhost(dialog, NUMBER, atSource || atDestination);
        VN_setStateGhost(dialog, SOURCE_SEED, atSource);
        VN_setStateGhost(dialog, DESTINATION_SEED, atDestination);
    }

    __VN_Dialog *dialog;
    VN_ParticleStatus setup;
    int32_t repeats = 0, byArea = 0;
    std::vector<vn_RecordField> fields;
};
} // namespace

int vn_dialogParticle(VN_ParticleStatus *setup)
{
    __VN_Dialog *dialog = VN_dialogOpen(2089);
    if (!dialog)
        return -1;

    Shown shown(dialog, *setup);
    shown.show();
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != CANCEL && !(item == ACCEPT && shown.read())) {
        if (item == SAVE)
            shown.save();
        else if (item == LOAD)
            shown.load();
        else if (item > ACCEPT)
            shown.click(item);
        if (item == SAVE || item == LOAD)
            VN_dialDraw(dialog, 0);
    }
    if (item == ACCEPT)
        shown.giveTo(*setup);
    VN_dialogClose(dialog);
    return item == ACCEPT ? 1 : -1;
}
