// The tests of this program compare all pictures that they read with the accepted ones: a fault may change a part of a
// picture that a test doesn't look at.

#include "tests/accepted.h"
#include "tests/picture_colours.h"
#include "tests/render/rendered_scene.h"

namespace
{

class ComparedPictures : public testing::Environment
{
    void SetUp() override
    {
        compareWithAccepted();
        onPictureRead = [](const VN_Picture &picture) {
            addToAccepted("picture" + coloursOf(picture) + "\n");
        };
    }
};

const testing::Environment *const compared = testing::AddGlobalTestEnvironment(new ComparedPictures);

} // namespace
