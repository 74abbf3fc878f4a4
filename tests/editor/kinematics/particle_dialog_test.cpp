#include <gtest/gtest.h>

#include "core/kinematics/particle.h"
#include "editor/kinematics/particle.h"
#include "tests/editor/dialog_user.h"

struct ParticleDialog : testing::Test {
    ParticleDialog()
    {
        VN_initParticle();
        setup = vn_particleStatus;
        setup.Name = strdup("flock");
    }
    ~ParticleDialog() override { free(setup.Name); }

    PresentUser user;
    VN_ParticleStatus setup{};
};

TEST_F(ParticleDialog, GivesWhatTheUserAccepts)
{
    setup.Start = 1;
    setup.Stop = 30;
    setup.Extrapolation = setup.Sample = 1;
    const int uses = setup.UseCount;

    user.dialogs = {{DialogUser::typed(6, "99"), {2}}};
    EXPECT_EQ(-1, vn_dialogParticle(&setup));
    EXPECT_EQ(10, setup.Number);
    EXPECT_EQ(uses, setup.UseCount);

    // It stays open until the flight takes some time.
    user.dialogs = {{DialogUser::typed(3, "snow"),
                     DialogUser::typed(25, "1"),
                     {1},
                     DialogUser::typed(25, "40"),
                     DialogUser::typed(17, "0.5"),
                     {33},
                     {8},
                     {1}}};
    EXPECT_EQ(1, vn_dialogParticle(&setup));
    EXPECT_STREQ("snow", setup.Name);
    EXPECT_EQ(40, setup.Stop);
    EXPECT_FLOAT_EQ(0.5f, setup.Up.y);
    EXPECT_EQ(0, setup.Extrapolation);
    EXPECT_EQ(1, setup.Sample);
    EXPECT_EQ(1, setup.SourceVert);
    EXPECT_EQ(uses + 1, setup.UseCount);
}
