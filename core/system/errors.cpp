/*
 * Turns error numbers into text and sends it to standard output, standard error or a handler. A
 * constant table, indexed by the number, holds the severity and the printf format of each known
 * error. VN_error looks up the row, compares its severity with the filter, formats the caller's
 * values and passes the text on. Filter, output mode and handler are plain variables without a
 * lock, and a change takes effect with the next report.
 */
#include "core/system/errors.h"

#include <stdarg.h>
#include <stdio.h>

#include <iterator>

int32_t VN_errno = 0;

namespace
{
struct Message {
    // Compared with the filter and also used as an index into `typeNames`, so it must lie between
    // 0 and 4.
    int32_t type;
    // Decides which values a caller of VN_error has to pass. The row is chosen at run time, so
    // changing a placeholder means checking the callers that use its number.
    const char *format;
};

constexpr int32_t status = VN_SEVERITY_STATUS, message = VN_SEVERITY_MESSAGE, warning = VN_SEVERITY_WARNING,
                  error = VN_SEVERITY_ERROR, mode = VN_SEVERITY_MODE;

// By code.
// clang-format off
constexpr Message messages[] = {
    // 0
    {status, "%s No error"},
    {status, "%s"},
    {message, "%s"},
    {warning, "%s"},
    {error, "%s"},
    {mode, "%s"},
    {error, "Internal error in file '%s' at line %d"},
    {warning, "%s not yet implemented"},
    {warning, "%s not supported"},
    {warning, "%s Invalid model type %d"},
    // 10
    {warning, "%s Invalid chapter %d"},
    {warning, "%s Invalid group id %d"},
    {warning, "%s Invalid group list"},
    {warning, "%s Invalid element"},
    {warning, "%s Invalid dictionary"},
    {warning, "%s Invalid relation id %d"},
    {warning, "%s Null or Invalid argument"},
    {warning, "%s Invalid database"},
    {warning, "%s Invalid relation index %d"},
    {warning, "%s Model is not a mesh"},
    // 20
    {warning, "%s Model is not a face"},
    {warning, "%s Model is not a patch"},
    {warning, "%s Model is not a spline"},
    {warning, "%s Invalid parameter %d for chapter %d"},
    {warning, "%s Invalid number of values (%d) for parameter %d. Should be %d"},
    {warning, "%s Parameter %d doesn't have any value to access/set."},
    {warning, "%s Invalid chapter %d for parameter %d. Should be %d"},
    {warning, "%s Invalid shape id"},
    {warning, "%s No model exists for this cluster"},
    {warning, "%s No model exists for this lattice"},
    // 30
    {error, "%s Cannot open resource file %s"},
    {error, "%s Invalid group for relation %s"},
    {error, "%s Invalid %s chapter for relation %s"},
    {error, "%s Cannot add relation pair for relation %d"},
    {error, "%s Cannot remove relation pair for relation %d"},
    {error, "%s Cannot remove relation %d"},
    {error, "%s Element %s not found in dictionary"},
    {error, "%s Cannot rename. '%s' would lead to duplicate names. '%s' is proposed."},
    {error, "%s Invalid format for name '%s'. Using '%s' instead."},
    {error, "%s Database %s not found"},
    // 40
    {error, "%s Path %s doesn't seem to point to a valid database"},
    {error, "%s Database couldn't be created at path %s"},
    {error, "%s Database cannot be deleted (not empty or access denied) at path %s"},
    {error, "%s Database cannot be deleted (not empty or access denied)"},
    {error, "%s Cannot set/remove lock on file %s"},
    {error, "%s Cannot read scene %s"},
    {error, "%s Cannot write scene %s"},
    {error, "%s Cannot delete scene %s"},
    {error, "%s Cannot read element %s"},
    {error, "%s Cannot write element %s"},
    // 50
    {error, "%s Cannot write non-root element %s"},
    {warning, "%s No version of element %s found in database"},
    {warning, "%s Cannot change number of vertices"},
    {warning, "%s Cannot change number of vertices if shape animation"},
    {warning, "%s Vertex array contains less vertices than model"},
    {warning, "%s Vertex array contains more vertices than model"},
    {error, "%s NULL Transfo structure"},
    {error, "%s NULL QLN_Vector structure"},
    {error, "%s Invalid coordinate system"},
    {error, "%s Vertex index out of range"},
    // 60
    {error, "%s Chapter not found"},
    {error, "%s Fcurve not found"},
    {warning, "%s Mesh has not been triangulated"},
    {error, "%s A Cycle has been detected at element (chp,elm,grp= %d %d %d)"},
    {error, "%s %s or other dynamic objects (in)directly referenced."},
    {error, "%s %s"},
    {error, "%s %s"},
    {error, "%s Symbol \"%s\" not found"},
    {error, "%s Symbol \"%s\" incorrect type"},
    {error, "%s Symbol \"%s\" buffer too small"},
    // 70
    {error, "Out of Memory for %s"},
    {error, "%s"},
    {error, "%s"},
    {error, "%s"},
    {error, "%s"},
    {warning, "%s"},
    {error, "%s"},
    {error, "%s"},
    {error, "%s"},
    {error, "%s"},
    // 80
    {warning, "%s"},
    {error, "%s"},
    {error, "%s"},
    {error, "%s"},
    {error, "%s"},
    {error, "%s :Element is not a leaf node"},
    {error, "%s: Element cannot be deleted (in use or access denied)"},
    {error, "%s: Fcurve already exists"},
    {error, "%s: Chain root encountered"},
    {error, "%s: Effector encountered"},
    // 90
    {error, "%s: Effector's goal has not been set"},
    {error, "%s"},
    {error, "%s"},
    {warning, "Symbol %s ignored.  A symbol of this type has already been read"},
    {warning, "Symbol type specified without symbol name"},
    {error, "%s reported unrecoverable error."},
    {error, "Quillon dynamic library: cannot resolve Vant|3D symbols."},
    {error, "%s"},
    {error, "%s"},
    {error, "%s"},
    // 100
    {error, "Cannot change NODE transformations of a meta-clay system."},
    {error, "Limitation: Cannot change transformations of an object with surface deformation."},
    {error, "Limitation: Cannot change transformations of an object with curve deformation."},
    {error, "Cannot change NODE scaling of any part of a chain."},
    {error, "Cannot change scaling of an object with scaling constraint."},
    {error, "Cannot change NODE rotation of a chain's joint."},
    {error, "Cannot change NODE rotation of a chain root."},
    {error, "Cannot change rotation of an object with orientation constraint."},
    {error, "Cannot change NODE translation of a chain root."},
    {error, "Cannot change translation of a chain's joint."},
    // 110
    {error, "Cannot change NODE translation of a dynamic chain's leaf."},
    {error, "Limitation: Cannot change CENTER translation of a main global envelope."},
    {error, "Cannot change translation of an object with position constraint."},
    {error, "%s Error processing all subelements"},
    {error, "%s Lumacast version too old for QUILLON enabler"},
    {error, "%s QUILLON enabler version too old for Lumacast"},
    {error, "%s QUILLON enabler version too old for the custom effect"},
    {error, "%s File %s already exists"},
    {error, "%s: Mesh model and 2D texture provided are unrelated."},
    {error, "%s: Can't convert to UV from reflection or UV mapped texture."},
    // 120
    {error, "%s Shader already exists"},
    {error, "%s Shader is incompatible with 2D Texture mapping method"},
    {error, "%s"},
    {error, "%s"},
    {error, "The object's deformation can't follow this change of its CENTER: freeze the deformation first."},
};
// clang-format on
static_assert(std::size(messages) == 125);

// Indexed by severity, in the order of VN_ErrorFilter. A new severity needs its name at the same
// position.
constexpr const char *typeNames[] = {"STATUS", "MESSAGE", "WARNING", "ERROR", "MODE"};

// At this value nothing is dropped, because no row has a lower severity.
int currentFilter = VN_SEVERITY_STATUS;
int currentOutput = VN_OUTPUT_STDOUT;
VN_ErrorHandler currentHandler = nullptr;

// Takes any number: those below 0 or from 125 on get the row `unknown`. The reference stays valid,
// since both the table and that row are static.
const Message &messageOf(int code)
{
    // The format has no placeholders, so values that were passed along with an unknown number are
    // ignored.
    static constexpr Message unknown = {error, "Unknown error code"};
    return code >= 0 && code < int(std::size(messages)) ? messages[code] : unknown;
}

// T is deduced from both arguments, so the setting and the new value must have exactly the same
// type. The former value is copied before the assignment; a caller that passes it to the setter
// later restores the old state.
template <class T>
T replace(T &setting, T value)
{
    const T former = setting;
    setting = value;
    return former;
}
} // namespace

// With the default settings, VN_ERR_BAD_ARGUMENT and "VN_meshSetCrease()" lead to row 16, a
// warning, and print "VN_WARNING: VN_meshSetCrease() Null or Invalid argument". The values after
// `code` must match the row's format in number, order and type.
int VN_error(int code, ...)
{
    const Message &entry = messageOf(code);
    // Comes before the formatting, so the values of a dropped message are never read. A filter of
    // VN_SEVERITY_ERROR, 3, drops warnings, 2, but lets errors and VN_SEVERITY_MODE, 4, pass.
    if (entry.type < currentFilter)
        return code;

    // Longer texts are cut to 1023 characters; vsnprintf still ends them with a zero. The buffer
    // lives on the stack, so a handler that wants to keep the text has to copy it.
    char text[1024];
    va_list values;
    va_start(values, code);
    vsnprintf(text, sizeof text, entry.format, values);
    va_end(values);

    // Only the streams get the prefix and the newline. A handler gets the bare text and can use
    // the number and the severity instead.
    if (currentOutput == VN_OUTPUT_STDOUT || currentOutput == VN_OUTPUT_STDERR)
        fprintf(currentOutput == VN_OUTPUT_STDOUT ? stdout : stderr, "VN_%s: %s\n", typeNames[entry.type],
                text);
    else if (currentOutput == VN_OUTPUT_HANDLER && currentHandler)
        currentHandler(code, entry.type, text);

    return code;
}

// Returns the format with its placeholders unfilled: 10 gives "%s Invalid chapter %d". An unknown
// number gives a text too, never null.
const char *VN_errorGetMsg(int code)
{
    return messageOf(code).format;
}

// Unknown numbers count as VN_SEVERITY_ERROR. The filter has no influence here.
int VN_errorGetType(int code)
{
    return messageOf(code).type;
}

// The value isn't checked: 0 or less lets everything pass, and anything above VN_SEVERITY_MODE
// drops everything.
int VN_errorSetFilter(int filter)
{
    return replace(currentFilter, filter);
}

int VN_errorGetFilter()
{
    return currentFilter;
}

// Stored unchecked. With a value outside VN_ErrorOutput, VN_error reports nothing but still
// returns its number.
int VN_errorSetOutputMode(int output)
{
    return replace(currentOutput, output);
}

int VN_errorGetOutputMode()
{
    return currentOutput;
}

// Doesn't change the output mode: the handler is called only once VN_OUTPUT_HANDLER is set as
// well. The two calls may come in either order.
VN_ErrorHandler VN_errorSetHandler(VN_ErrorHandler handler)
{
    return replace(currentHandler, handler);
}

VN_ErrorHandler VN_errorGetHandler()
{
    return currentHandler;
}
