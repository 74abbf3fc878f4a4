#include <algorithm>
#include <clocale>
#include <stddef.h>

#include "tests/plugin/tool_fixture.h"

class SettingsText : public ToolTest
{
};

TEST_F(SettingsText, HasTheLinesOfAProjectFile)
{
    tool->_dbPath = "/data/db1";
    tool->_textures._numTextureLegs = 1;
    tool->_textures._assoc[0] = {3, "/pics/wood"};

    const std::string text = written(*tool);

    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 70 + 4);
    EXPECT_TRUE(text.starts_with("_rsrcPath /usr/vantor/rsrc\n_dbPath /data/db1\n_scnName no-info\n"));
    EXPECT_NE(
        text.find("_rlePrefix no-info\n_outputDir " + folder +
                  "\n_numTextureLegs 1\nindex 3\norigFileName /pics/wood\n_renderOptionsInitialized 0\n"),
        std::string::npos);
    EXPECT_NE(text.find("\n_divThresholdValue 0.050000\n_MRminSamples -1\n"), std::string::npos);
    EXPECT_TRUE(text.ends_with("\n_lastGlobalScale 1.000000\n_imgCaching 1\n"));
}

// Every value differs from its neighbours, so a line that goes astray shows.
TEST_F(SettingsText, BringsEverySettingBack)
{
    std::string text = written(*tool), changed;
    int number = 2;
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

TEST_F(SettingsText, SurvivesWhatIsNoProject)
{
    const std::string whole = written(*tool);
    const size_t cut = whole.find("_vantXres");
    const std::string start = whole.substr(0, whole.find("_numTextureLegs"));
    const std::string rest = whole.substr(whole.find("_renderOptionsInitialized"));
    std::string inputs;
    for (int i = 0; i < 60; i++)
        inputs += "index " + std::to_string(i) + "\norigFileName p\n";

    const struct {
        const char *what;
        std::string text;
        int inputs, vantXres;
    } cases[] = {
        {"an early end keeps what was there", whole.substr(0, cut), 0, 100},
        {"no number keeps the old one", whole.substr(0, cut) + "_vantXres many\n", 0, 100},
        {"more inputs than there are places", start + "_numTextureLegs 60\n" + inputs + rest, 50, 100},
        {"inputs below none", start + "_numTextureLegs -3\n" + rest, 0, 100},
        {"a promise of inputs at the end", start + "_numTextureLegs 2000000000\n", 50, 100},
        {"keys are not compared", whole.substr(0, cut) + "xyz 720\n", 0, 720},
        {"empty lines in front", "\n\n" + whole.substr(0, cut) + "_vantXres 720\n", 0, 720},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        Lumacast fresh(kit);
        fresh.read(fileWith(test.text).get());
        EXPECT_EQ(fresh._textures._numTextureLegs, test.inputs);
        EXPECT_EQ(fresh._vantXres, test.vantXres);
        EXPECT_EQ(fresh._imgCaching, 1);
    }
}

TEST_F(SettingsText, ChangesOneSettingByItsName)
{
    EXPECT_EQ(tool->set("_filterValue", "4"), 1);
    EXPECT_EQ(tool->_filterValue, 4);
    EXPECT_EQ(tool->set("_scnName", "a b"), 1);
    EXPECT_EQ(tool->_scnName, "a b");
    EXPECT_EQ(tool->set("_shadow", "yes"), 0);
    EXPECT_EQ(tool->set("_nothing", "1"), 0);
}
