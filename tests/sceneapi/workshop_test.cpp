// A saved scene with solids made from curves: loaded by another process, they must follow their curves.

#include "tests/sceneapi/saved_sample.h"

class Workshop : public SavedSample
{
  protected:
    Workshop() : SavedSample("workshop") {}
};

TEST_F(Workshop, SolidsFollowTheirCurvesInAnyOrderOfFrames)
{
    auto first = at(1), later = at(60);
    for (const char *name : {"vase", "rail", "L", "A"}) {
        EXPECT_GT(first[name].size(), 0u) << name;
        EXPECT_EQ(name[1] != 0, first[name] != later[name])
            << name << ": only the outlines of letters stand still";
    }
    EXPECT_EQ(at(1), first);
}
