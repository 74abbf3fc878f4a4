/*
 * Checks the table of messages, the printed form of an error and the settings that decide who
 * receives it. VN_error returns the code it was given, whether or not anything is printed or
 * handled. Filter, output mode and handler are global, and their setters return the old value,
 * with which a test restores them.
 */
#include <gtest/gtest.h>

#include <stdio.h>
#include <string>

#include "core/deform/follow_points.h"
#include "core/system/errors.h"

namespace
{
std::string printed(int code, const char *argument)
{
    testing::internal::CaptureStdout();
    EXPECT_EQ(VN_error(code, argument), code);
    fflush(stdout);
    return testing::internal::GetCapturedStdout();
}

// Failures are named by number: with a row too many or too few, all later messages would be wrong.
TEST(Errors, MessagesStandAtTheirNumbers)
{
    // The rows are spread over the table up to its last message, so an inserted or missing row
    // shifts at least one of them.
    const struct {
        int code, type;
        const char *format;
    } cases[] = {
        {VN_ERR_MODE, VN_SEVERITY_MODE, "%s"},
        {VN_ERR_BAD_ARGUMENT, VN_SEVERITY_WARNING, "%s Null or Invalid argument"},
        {VN_ERR_LOCK, VN_SEVERITY_ERROR, "%s Cannot set/remove lock on file %s"},
        {VN_ERR_NOT_TRIANGULATED, VN_SEVERITY_WARNING, "%s Mesh has not been triangulated"},
        {VN_ERR_MEMORY, VN_SEVERITY_ERROR, "Out of Memory for %s"},
        {VN_ERR_SYMBOL_NO_NAME, VN_SEVERITY_WARNING, "Symbol type specified without symbol name"},
        {VN_ERR_SHADER_METHOD, VN_SEVERITY_ERROR, "%s Shader is incompatible with 2D Texture mapping method"},
        {VN_ERR_DEFORMED_CENTRE, VN_SEVERITY_ERROR, // the last one
         "The object's deformation can't follow this change of its CENTER: freeze the deformation first."},
    };
    for (const auto &expected : cases) {
        EXPECT_STREQ(VN_errorGetMsg(expected.code), expected.format);
        EXPECT_EQ(VN_errorGetType(expected.code), expected.type) << expected.format;
    }
}

TEST(Errors, PrintTheSeverityAndTheTextAsItIs)
{
    EXPECT_EQ(printed(VN_ERR_NONE, "x"), "VN_STATUS: x No error\n");
    // The argument is inserted as plain text: its own %s and %n must not be taken for
    // placeholders.
    EXPECT_EQ(printed(VN_ERR_NOT_IMPLEMENTED, "100%s %n"), "VN_WARNING: 100%s %n not yet implemented\n");
    // The text is cut to 1023 characters, to which the severity and the newline are added.
    EXPECT_EQ(printed(VN_ERR_ERROR, std::string(5000, 'a').c_str()),
              "VN_ERROR: " + std::string(1023, 'a') + "\n");
}

TEST(Errors, FilterAndHandlerDecideWhoHears)
{
    // The handler is a plain function pointer, so its lambda can't capture anything and needs a
    // static variable.
    static int heard = -1;
    const int filter = VN_errorSetFilter(VN_SEVERITY_ERROR);
    const int output = VN_errorSetOutputMode(VN_OUTPUT_HANDLER);

    EXPECT_EQ(VN_error(VN_ERR_MEMORY, "nobody"), VN_ERR_MEMORY); // no handler yet
    const VN_ErrorHandler handler = VN_errorSetHandler([](int code, int, const char *) { heard = code; });
    // The filter is set to errors, so a warning doesn't reach the handler and heard stays -1.
    // VN_ERR_MODE ranks above errors and passes.
    VN_error(VN_ERR_WARNING, "too mild");
    EXPECT_EQ(heard, -1);
    VN_error(VN_ERR_MODE, "above errors");
    EXPECT_EQ(heard, VN_ERR_MODE);

    // The old handler goes back first. The return values then confirm that the settings of this
    // test were in force until now.
    VN_errorSetHandler(handler);
    EXPECT_EQ(VN_errorSetOutputMode(output), VN_OUTPUT_HANDLER);
    EXPECT_EQ(VN_errorSetFilter(filter), VN_SEVERITY_ERROR);
}
} // namespace
