// The dialog for the settings of particle animations, which can be saved in files of their own

#include <stdlib.h>

#include <string>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/dialog/dialog.h"
#include "core/kinematics/particle.h"
#include "core/system/errors.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/particles.h"
#include "editor/database/chosen_file.h"
#include "editor/kinematics/particle.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

using enum dialogs::particles::Item;

// Used by save() and load() alike, so one message covers a file that can't be written and one that
// can't be read.
static void tellUnopened(const std::string &file)
{
    VN_statusDisplayMessage(("Cannot open file " + file + ".").c_str(), VN_SEVERITY_ERROR);
}

namespace
{
// A copy of the settings for the dialog, which replaces the user's settings when accepted
class EditedSettings
{
  public:
    // Copies the user's settings member by member and builds the table that ties each dialog item
    // to a number. The table holds addresses inside this object, in setup, repeats and byArea, so
    // it is valid only as long as the object stays where it is.
    EditedSettings(__VN_Dialog *opened, const VN_ParticleStatus &from) : dialog(opened), setup(from)
    {
        // After the plain copy, both settings point to the same string. The pointer is cleared
        // before VN_strSet so that the user's string isn't touched and this object gets one of its
        // own to free.
        setup.Name = nullptr;
        VN_strSet(&setup.Name, from.Name);
        fields = {{NUMBER, &setup.Number},
                  {SHAPES, &setup.Shapes},
                  {AT_SOURCE_VERTICES, &setup.SourceVert},
                  {AT_DESTINATION_VERTICES, &setup.DestVert},
                  {SOURCE_SEED, &setup.SourceSeed},
                  {DESTINATION_SEED, &setup.DestSeed},
                  {GRAVITY, &setup.Gravity},
                  {START, &setup.Start},
                  {STOP, &setup.Stop},
                  {REPETITION, &setup.Repetition},
                  {OFFSET, &setup.Offset},
                  {SEED_OFFSET, &setup.SeedOffset},
                  {REPEAT_FOR_EVER, &repeats},
                  {HIDE, &setup.Hide},
                  {SPREAD_BY_AREA, &byArea},
                  {FOLLOW_DESTINATION, &setup.TrackDest},
                  {ANIMATE_MATERIAL, &setup.MaterialInterp},
                  {ANIMATE_BY_TRANSFORMS, &setup.CreateMotionPaths},
                  {JITTER_SCALING, &setup.JitterScale},
                  {JITTER_ROTATION, &setup.JitterRotate},
                  {JITTER_TRANSLATION, &setup.JitterTrans},
                  {JITTER_SHAPE, &setup.JitterShape},
                  {HIDE_BEFORE, &setup.PreHide},
                  {DESTINATION_OF_FIRST, &setup.BackTrackDest},
                  {MATERIAL_OF_FIRST, &setup.BackTrackMaterial},
                  {FIXED_UP, &setup.Fixed}};
        const std::pair<VN_Vector *, std::array<int, 3>> vectors[] = {
            {&setup.Up, {UP_X, UP_Y, UP_Z}},
            {&setup.JitterScaleAmp, {SCALING_X, SCALING_Y, SCALING_Z}},
            {&setup.JitterRotateAmp, {ROTATION_X, ROTATION_Y, ROTATION_Z}},
            {&setup.JitterTransAmp, {TRANSLATION_X, TRANSLATION_Y, TRANSLATION_Z}},
            {&setup.JitterShapeAmp, {SHAPE_X, SHAPE_Y, SHAPE_Z}}};
        // Each vector takes three number fields. The order of the items in the table above decides
        // which one edits x, y and z.
        for (const auto &[vector, items] : vectors) {
            fields.push_back({items[0], &vector->x});
            fields.push_back({items[1], &vector->y});
            fields.push_back({items[2], &vector->z});
        }
    }
    // The only thing owned here is the name. After storeIn() this is the user's former name,
    // otherwise the edited one.
    ~EditedSettings() { free(setup.Name); }
    // A copy would have a table that still points into the first object, and both would free the
    // same name.
    EditedSettings(const EditedSettings &) = delete;

    // Fills the dialog from the copy. The two inverted switches must be computed before
    // vn_recordShow, which reads them through the table: Extrapolation 0 gives repeats 1, so
    // REPEAT_FOR_EVER is on. grey() comes last because it asks the dialog which items are on.
    void show()
    {
        repeats = !setup.Extrapolation;
        byArea = !setup.Sample;
        VN_setTexed(dialog, NAME, setup.Name ? setup.Name : "");
        vn_recordShow(dialog, fields);
        grey();
    }

    // A click can switch one of the vertex items, so the grey state is worked out again after each
    // one.
    void click(int item)
    {
        vn_recordClick(dialog, fields, item);
        grey();
    }

    // Reads the fields. Returns false if they are invalid, and tells the user.
    bool read()
    {
        // This also fills repeats and byArea, which are then turned back into the inverted
        // settings. The numbers land in the copy even if the check below fails, but the user's
        // settings stay as they were.
        vn_recordStore(dialog, fields);
        setup.Extrapolation = !repeats;
        setup.Sample = !byArea;
        // The pointer is null before VN_getTexed gets its address, so the call never sees the
        // freed string.
        free(std::exchange(setup.Name, nullptr));
        VN_getTexed(dialog, NAME, &setup.Name);
        // Only the first fault is told. Equal frames are refused too: start 10 and stop 10 would
        // leave no time for a flight.
        const char *const fault = setup.Start >= setup.Stop ? "Must have start frame < stop frame!"
                                  : setup.Shapes < 2        ? "Particles need at least 2 shapes."
                                                            : nullptr;
        if (fault)
            VN_statusDisplayMessage(fault, VN_SEVERITY_ERROR);
        return !fault;
    }

    // Settings that read() refuses never reach a file, and nothing is written if no place is
    // chosen.
    void save()
    {
        if (!read())
            return;
        const auto chosen = vn_chooseElementPlace(chapters::flockSetups, "flk", "flock");
        if (chosen && !vn_particleSetupSaveAs(chosen->file.c_str(), &setup))
            tellUnopened(chosen->file);
    }

    // Replaces only the copy, so the loaded settings can still be cancelled. show() then brings
    // the fields, switches and grey state in line with them.
    void load()
    {
        const auto chosen = vn_chooseElementFile(chapters::flockSetups, "flk", VN_DBLEVEL_DATABASES);
        if (!chosen)
            return;
        if (FILE *file = vn_openToRead(chosen->file.c_str())) {
            vn_particleSetupRead(file, &setup);
            fclose(file);
            show();
        } else {
            tellUnopened(chosen->file);
        }
    }

    // Hands the edited name over to the user's settings and takes the former one in exchange,
    // which the destructor frees. Call it only once, after a successful read(); a second call
    // would hand the former name back.
    void storeIn(VN_ParticleStatus &accepted)
    {
        char *former = accepted.Name;
        // The count continues from the user's own settings, not from the copy: 0 becomes 1.
        // VN_particleAnimation puts the former count back if no particles are made.
        const int uses = accepted.UseCount;
        accepted = setup;
        accepted.UseCount = uses + 1; // from now on, the scene is saved with the settings
        setup.Name = former;
    }

  private:
    // Particles at vertices have a fixed number and aren't placed at random, so these fields are greyed.
    void grey()
    {
        // Asks the dialog instead of the copy, because a click may not be stored in the copy yet.
        const bool atSource = vn_itemIsOn(dialog, AT_SOURCE_VERTICES),
                   atDestination = vn_itemIsOn(dialog, AT_DESTINATION_VERTICES);
        VN_setStateGhost(dialog, NUMBER, atSource || atDestination);
        VN_setStateGhost(dialog, SOURCE_SEED, atSource);
        VN_setStateGhost(dialog, DESTINATION_SEED, atDestination);
    }

    __VN_Dialog *dialog;
    VN_ParticleStatus setup;
    // The opposites of setup.Extrapolation and setup.Sample, as the dialog words them. Only show()
    // and read() convert between the two.
    int32_t repeats = 0, byArea = 0;
    std::vector<vn_RecordField> fields;
};
} // namespace

int vn_dialogParticle(VN_ParticleStatus *setup)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return -1;

    EditedSettings shown(dialog, *setup);
    shown.show();
    VN_dialogDraw(dialog);
    int item;
    // An OK with invalid fields stays in the loop: read() has told the fault, and none of the
    // branches below takes OK. A valid OK leaves the copy freshly read for storeIn().
    while ((item = VN_dialogGetEvent(dialog)) != CANCEL && !(item == OK && shown.read())) {
        if (item == SAVE)
            shown.save();
        else if (item == LOAD)
            shown.load();
        else if (item > OK)
            shown.click(item);
        if (item == SAVE || item == LOAD)
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
    }
    if (item == OK)
        shown.storeIn(*setup);
    VN_dialogClose(dialog);
    return item == OK ? 1 : -1;
}
