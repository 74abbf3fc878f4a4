#include <gtest/gtest.h>
#include <stdio.h>

#include "tests/accepted.h"
#include "tests/built.h"

// The text has a checksum for each picture. To see one, start `interface_pictures FOLDER`, or for a dialog
// `interface_pictures FOLDER NUMBER`.
TEST(Interface, PagesMenusAndDialogsLookAsAccepted)
{
    FILE *pictures = popen((built("interface_pictures") + " -sums").c_str(), "r");
    ASSERT_TRUE(pictures);
    char line[200];
    int count = 0;
    for (; fgets(line, sizeof line, pictures); ++count)
        addToAccepted(line);
    EXPECT_EQ(0, pclose(pictures));
    EXPECT_GT(count, 0);
}
