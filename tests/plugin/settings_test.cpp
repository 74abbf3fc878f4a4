/*
 * Checks the text in which a tool saves its settings: one line for each, with a key, a blank and
 * the value. The tests write a tool's settings, change or cut the text, read it into a tool and
 * compare what that tool writes or holds afterwards. Reading goes by the order of the lines and
 * not by their keys, so the order is part of the format. Reading a text also replaces the static
 * resource path that all tools share, so tests that change it put it back at the end.
 */
#include <algorithm>
#include <clocale>
#include <stddef.h>
#include <string.h>

#include "tests/plugin/tool_fixture.h"

class SettingsText : public ToolTest
{
};

// The oldest settings text. New settings must be added behind these lines: if one moves, such projects lose their
// settings.
static const char older[] = R"(_rsrcPath /usr/vantor/rsrc
_dbPath /data/db1
_scnName no-info
_fullScnName shot.3-0.dsc
_outputFilePath /data/db1/RENDER_PICTURES
_outputFileName shot 3
_mrOutFile /var/tmp/shot.mi
_rlePrefix shot3
_outputDir /var/tmp/lines
_numTextureLegs 1
index 3
origFileName /my pics/old wood
_renderOptionsInitialized 4
_renderMethod 5
_frameStart 6
_frameEnd 7
_frameStep 8
_xres 9
_yres 10
_vantXres 11
_vantYres 12
_pellorXres 13
_pellorYres 14
_customXres 15
_customYres 16
_cameraType 17
_aspectRatio 18.250000
_pixelRatio 19.250000
_texture2d 20
_texture3d 21
_reflection 22
_refraction 23
_shadow 24
_zChannelFlag 25
_MRzpicFlag 26
_antiAliasingActive 27
_MRantiAliasingActive 28
_antiAliasingMethod 29
_filterValue 30
_maxFilterValue 31
_divThresholdValue 32.250000
_MRminSamples 33
_MRmaxSamples 34
_MRfilterType 35
_MRwidth 36.250000
_MRheight 37.250000
_MRadaptSuperSampActive 38
_MRred 39.250000
_MRgreen 40.250000
_MRblue 41.250000
_ditheringActive 42
_noiseActive 43
_noiseAmount 44.250000
_motionBlurActive 45
_MRmotionBlurActive 46
_shutterSpeed 47.250000
_minMovement 48.250000
_MRshutterSpeed 49.250000
_animStretchActive 50
_animStretchOffset 51
_animStretchScale 52.250000
_animStretchStart 53
_animStretchPivot 54
_animStretchEnd 55
_animStretchRecordOffset 56
_animStretchRecordScale 57.250000
_repeatLastFrame 58
_subregionActive 59
_sfoLeft 60.250000
_sfoRight 61.250000
_sfoTop 62.250000
_sfoBottom 63.250000
_lastGlobalScale 64.250000
_imgCaching 65
)";

TEST_F(SettingsText, ReadsOlderProjects)
{
    const std::string resources = Lumacast::_rsrcPath;
    tool->read(fileWith(older).get());
    // Only the beginning is compared, as settings that are newer than this text follow behind it.
    EXPECT_EQ(written(*tool).substr(0, strlen(older)), older);
    Lumacast::_rsrcPath = resources;
}

// All values differ from their neighbours, so that a misplaced line is noticed.
TEST_F(SettingsText, BringsEverySettingBack)
{
    std::string text = written(*tool), changed;
    int number = 2;
    // Counts the lines while it replaces their values. The text must end with a line break: the
    // step after the last line then gives exactly text.size() and ends the loop.
    for (size_t start = 0; start < text.size(); start = text.find('\n', start) + 1, number++) {
        const std::string line = text.substr(start, text.find('\n', start) - start);
        const std::string key = line.substr(0, line.find(' '));
        if (key == "_numTextureLegs")
            changed += "_numTextureLegs 2\nindex 7\norigFileName /my pics/old wood\nindex 8\norigFileName \n";
        else if (number < 11)
            changed += key + " /a path/with blanks " + std::to_string(number) + "\n";
        else if (line.find('.') != std::string::npos)
            changed += key + " " + std::to_string(number) + ".250000\n";
        else
            changed += key + " " + std::to_string(number) + "\n";
    }
    const std::string resources = Lumacast::_rsrcPath;

    tool->read(fileWith(changed).get());
    EXPECT_EQ(written(*tool), changed);

    Lumacast copy(kit);
    copy.copy(tool.get());
    EXPECT_EQ(written(copy), changed);
    Lumacast::_rsrcPath = resources;
}

// Damaged text may cost settings but must leave a usable tool. Each case reads into a fresh one,
// so the expected 100 is the value that _vantXres had before reading, unless the text brings a new
// one.
TEST_F(SettingsText, SurvivesWhatIsNoProject)
{
    const std::string content = written(*tool);
    const size_t cut = content.find("_vantXres");
    // The text before the count of inputs and the text behind it. A tool without inputs has
    // nothing but the count line between the two, so a case can put its own there.
    const std::string start = content.substr(0, content.find("_numTextureLegs"));
    const std::string rest = content.substr(content.find("_renderOptionsInitialized"));
    std::string inputs;
    for (int i = 0; i < 60; i++)
        inputs += "index " + std::to_string(i) + "\norigFileName p\n";

    // There are places for 50 inputs, so of 60 the last ten are dropped, and a count of two
    // thousand million must end at 50 as well, even though no input follows. The "xyz" stands
    // where _vantXres is expected and so sets it: 720 is taken by its place.
    const struct {
        const char *what;
        std::string text;
        int inputs, vantXres;
    } cases[] = {
        {"an early end keeps what was there", content.substr(0, cut), 0, 100},
        {"no number keeps the old one", content.substr(0, cut) + "_vantXres many\n", 0, 100},
        {"more inputs than there are places", start + "_numTextureLegs 60\n" + inputs + rest, 50, 100},
        {"inputs below none", start + "_numTextureLegs -3\n" + rest, 0, 100},
        {"a promise of inputs at the end", start + "_numTextureLegs 2000000000\n", 50, 100},
        {"keys are not compared", content.substr(0, cut) + "xyz 720\n", 0, 720},
        {"empty lines in front", "\n\n" + content.substr(0, cut) + "_vantXres 720\n", 0, 720},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        Lumacast fresh(kit);
        fresh.read(fileWith(test.text).get());
        EXPECT_EQ(fresh._textures._numTextureLegs, test.inputs);
        EXPECT_EQ(fresh._vantXres, test.vantXres);
        // This line comes late in the text, so it must keep its value both where the text ends
        // early and where the inputs before it are odd.
        EXPECT_EQ(fresh._imgCaching, 1);
    }
}

// The result is 1 if the setting was changed. A value that is no number for a numeric setting, or
// a name that doesn't exist, gives 0. Texts are taken whole, with their blanks.
TEST_F(SettingsText, ChangesOneSettingByItsName)
{
    EXPECT_EQ(tool->set("_filterValue", "4"), 1);
    EXPECT_EQ(tool->_filterValue, 4);
    EXPECT_EQ(tool->set("_scnName", "a b"), 1);
    EXPECT_EQ(tool->_scnName, "a b");
    EXPECT_EQ(tool->set("_shadow", "yes"), 0);
    EXPECT_EQ(tool->set("_nothing", "1"), 0);
}
