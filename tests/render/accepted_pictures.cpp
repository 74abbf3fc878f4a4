// The tests of this program compare all pictures that they read with the accepted ones: a fault may change a part of a
// picture that a test doesn't look at.

#include "tests/accepted.h"
#include "tests/render/rendered_scene.h"

namespace
{

// Returns the mean colours of nine parts of the picture, from the top left one to the bottom right one: each has two
// digits for red, green, blue and alpha.
std::string coloursOf(const VN_Picture &picture)
{
    constexpr int parts = 3;
    std::string colours;
    for (int part = 0; part < parts * parts; ++part) {
        const int left = part % parts * picture.width / parts,
                  right = (part % parts + 1) * picture.width / parts;
        const int top = part / parts * picture.height / parts,
                  bottom = (part / parts + 1) * picture.height / parts;
        colours += ' ';
        for (const uint8_t *channel : {picture.red, picture.green, picture.blue, picture.alpha}) {
            int sum = 0;
            for (int y = top; channel && y < bottom; ++y)
                for (int x = left; x < right; ++x)
                    sum += channel[y * picture.width + x];
            char digits[3];
            snprintf(digits, sizeof digits, "%02x", sum / std::max((right - left) * (bottom - top), 1));
            colours += digits;
        }
    }
    return colours;
}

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
