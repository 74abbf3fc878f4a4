/*
 * Plays scripted users against the particle dialog and checks what gets into the settings record.
 * Each inner list of user.dialogs holds the actions for one opening of the dialog, in order.
 * Accepting returns 1 and raises UseCount by one; cancelling returns -1 and leaves the record as
 * it was.
 */
#include <gtest/gtest.h>

#include <utility>

#include "core/kinematics/particle.h"
#include "dialogs/particles.h"
#include "editor/kinematics/particle.h"
#include "tests/editor/dialog_user.h"

struct ParticleDialog : testing::Test {
    ParticleDialog()
    {
        VN_initParticle();
        setup = vn_particleStatus;
        // The assignment copied the pointer to the program's own name; a separate string is needed
        // because the destructor frees it.
        setup.Name = strdup("flock");
    }
    ~ParticleDialog() override { free(setup.Name); }

    PresentUser user;
    VN_ParticleStatus setup{};
};

TEST_F(ParticleDialog, GivesWhatTheUserAccepts)
{
    using enum dialogs::particles::Item;
    setup.Start = 1;
    setup.Stop = 30;
    // Both start at 1 so that the choices of endless repetition and spreading by area show as 0.
    setup.Extrapolation = setup.Sample = 1;
    const int uses = setup.UseCount;

    user.dialogs = {{DialogUser::typed(NUMBER, "99"), {CANCEL}}};
    EXPECT_EQ(-1, vn_dialogParticle(&setup));
    EXPECT_EQ(10, setup.Number);
    EXPECT_EQ(uses, setup.UseCount);

    // The dialog must stay open until the flight has a duration, a beginning and an end.
    user.dialogs = {{DialogUser::typed(NAME, "snow"),
                     DialogUser::typed(STOP, "1"),
                     {OK},
                     DialogUser::typed(STOP, "40"),
                     DialogUser::typed(SHAPES, "1"),
                     {OK},
                     DialogUser::typed(SHAPES, "5"),
                     DialogUser::typed(UP_Y, "0.5"),
                     {REPEAT_FOR_EVER},
                     {AT_SOURCE_VERTICES},
                     {SPREAD_BY_AREA},
                     {OK}}};
    EXPECT_EQ(1, vn_dialogParticle(&setup));
    EXPECT_STREQ("snow", setup.Name);
    EXPECT_EQ(40, setup.Stop);
    EXPECT_EQ(5, setup.Shapes);
    EXPECT_FLOAT_EQ(0.5f, setup.Up.y);
    EXPECT_EQ(0, setup.Extrapolation);
    EXPECT_EQ(0, setup.Sample);
    EXPECT_EQ(1, setup.SourceVert);
    EXPECT_EQ(uses + 1, setup.UseCount);

    user.dialogs = {DialogUser::eachControl(DIALOG, STOP), {{CANCEL}}};
    user.dialogs[0].insert(user.dialogs[0].end(), {DialogUser::typed(STOP, "90"), {OK}});
    EXPECT_EQ(1, vn_dialogParticle(&setup));
    EXPECT_EQ(-1, vn_dialogParticle(&setup)); // shows what was accepted

    // No models are picked, so there is nothing new to save in the scene.
    user.dialogs = {{DialogUser::typed(NUMBER, "7"), {OK}}};
    VN_particleAnimation();
    // The exchange checks the 7 and puts 10 back at once, since these settings outlive the test.
    EXPECT_EQ(7, std::exchange(vn_particleStatus.Number, 10)) << "the next time it is there";
    EXPECT_TRUE(VN_particleSetupDefault());
}
