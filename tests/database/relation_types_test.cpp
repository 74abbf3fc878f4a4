// The relations have the same names in the code as in the resource file, by which other programs refer to them.

#include <ctype.h>
#include <map>
#include <regex>

// Makes names comparable: "VN_REL_IK_GOAL" and "IkGoal" become the same
static std::string plain(const std::string &name)
{
    std::string letters;
    for (const char c : name)
        if (c != '_')
            letters += char(tolower(c));
    return letters;
}

static std::map<int, std::string> namesIn(const char *path, const char *pattern, int number, int name)
{
    std::map<int, std::string> names;
    std::ifstream file(path);
    const std::regex wanted(pattern);
    std::smatch match;
    for (std::string line; std::getline(file, line);)
        if (std::regex_search(line, match, wanted))
            names[stoi(match[number])] = plain(match[name]);
    return names;
}

TEST(RelationTypes, AreNamedAsInTheResourceFile)
{
    const auto stated =
        namesIn("rsrc/Relations.rsrc", R"(^OPERATOR (-?\d+) (\w+))", /*number=*/1, /*name=*/2);
    const auto used =
        namesIn("core/database/relation_types.h", R"(VN_REL_(\w+) = (-?\d+))", /*number=*/2, /*name=*/1);
    EXPECT_FALSE(stated.empty());
    EXPECT_EQ(stated, used);
}
