#pragma once

#include <stdint.h>

// Every failure is a number with a message. A function that fails ends by returning VN_error's result,
// which is the number; 0 is success:
//
//     return VN_error(VN_ERR_BAD_ARGUMENT, "VN_meshSetCrease()");

// The severity of a message. As a filter it drops less severe messages; 5 drops all.
enum VN_ErrorFilter : int32_t {
    VN_SEVERITY_STATUS,
    VN_SEVERITY_MESSAGE,
    VN_SEVERITY_WARNING,
    VN_SEVERITY_ERROR,
    VN_SEVERITY_MODE
};
enum VN_ErrorOutput : int32_t { VN_OUTPUT_STDOUT, VN_OUTPUT_STDERR, VN_OUTPUT_HANDLER };

// `text` is only valid during the call.
using VN_ErrorHandler = void (*)(int code, int type, const char *text);

// Callers compare these numbers. Most messages begin with the caller's name. Numbers 1 to 5, VN_ERR_WARNING2 and most
// numbers without a name take one whole text, and VN_ERR_INTERNAL takes a file and a line. VN_errorGetMsg shows what
// the others take.
enum VN_ErrorCode : int32_t {
    VN_ERR_NONE,
    VN_ERR_STATUS,
    VN_ERR_MESSAGE,
    VN_ERR_WARNING,
    VN_ERR_ERROR,
    VN_ERR_MODE,
    VN_ERR_INTERNAL,
    VN_ERR_NOT_IMPLEMENTED,
    VN_ERR_NOT_SUPPORTED,
    VN_ERR_MODEL_TYPE,
    VN_ERR_CHAPTER,
    VN_ERR_GROUP_ID,
    VN_ERR_GROUP_LIST,
    VN_ERR_ELEMENT,
    VN_ERR_DICTIONARY,
    VN_ERR_RELATION_ID,
    VN_ERR_BAD_ARGUMENT,
    VN_ERR_DATABASE,
    VN_ERR_RELATION_INDEX,
    VN_ERR_NOT_MESH,
    VN_ERR_NOT_FACE,
    VN_ERR_NOT_PATCH,
    VN_ERR_NOT_SPLINE,
    VN_ERR_PARAMETER,
    VN_ERR_VALUE_COUNT,
    VN_ERR_NO_VALUE,
    VN_ERR_PARAMETER_CHAPTER,
    VN_ERR_SHAPE_ID,
    VN_ERR_NO_CLUSTER_MODEL,
    VN_ERR_NO_LATTICE_MODEL,
    VN_ERR_OPEN_RESOURCE,
    VN_ERR_RELATION_GROUP,
    VN_ERR_RELATION_CHAPTER,
    VN_ERR_ADD_RELATION_PAIR,
    VN_ERR_REMOVE_RELATION_PAIR,
    VN_ERR_REMOVE_RELATION,
    VN_ERR_ELEMENT_NOT_FOUND,
    VN_ERR_DUPLICATE_NAME,
    VN_ERR_NAME_FORMAT,
    VN_ERR_DATABASE_NOT_FOUND,
    VN_ERR_NOT_A_DATABASE,
    VN_ERR_CREATE_DATABASE,
    VN_ERR_DELETE_DATABASE_AT,
    VN_ERR_DELETE_DATABASE,
    VN_ERR_LOCK,
    VN_ERR_READ_SCENE,
    VN_ERR_WRITE_SCENE,
    VN_ERR_DELETE_SCENE,
    VN_ERR_READ_ELEMENT,
    VN_ERR_WRITE_ELEMENT,
    VN_ERR_WRITE_NON_ROOT,
    VN_ERR_NO_VERSION,
    VN_ERR_VERTEX_COUNT,
    VN_ERR_VERTEX_COUNT_SHAPES,
    VN_ERR_TOO_FEW_VERTICES,
    VN_ERR_TOO_MANY_VERTICES,
    VN_ERR_NULL_TRANSFO,
    VN_ERR_NULL_VECTOR,
    VN_ERR_COORD_SYSTEM,
    VN_ERR_VERTEX_INDEX,
    VN_ERR_CHAPTER_NOT_FOUND,
    VN_ERR_FCURVE_NOT_FOUND,
    VN_ERR_NOT_TRIANGULATED,
    VN_ERR_CYCLE,
    VN_ERR_DYNAMIC_OBJECTS,
    VN_ERR_SYMBOL_NOT_FOUND = 67,
    VN_ERR_SYMBOL_TYPE,
    VN_ERR_SYMBOL_BUFFER,
    VN_ERR_MEMORY,
    VN_ERR_WARNING2 = 75,
    VN_ERR_NOT_A_LEAF = 85,
    VN_ERR_DELETE_ELEMENT,
    VN_ERR_FCURVE_EXISTS,
    VN_ERR_CHAIN_ROOT,
    VN_ERR_EFFECTOR,
    VN_ERR_NO_GOAL,
    VN_ERR_SYMBOL_TWICE = 93,
    VN_ERR_SYMBOL_NO_NAME,
    VN_ERR_UNRECOVERABLE,
    VN_ERR_SUBELEMENTS = 113,
    VN_ERR_FILE_EXISTS = 117,
    VN_ERR_UNRELATED_TEXTURE,
    VN_ERR_UV_CONVERT,
    VN_ERR_SHADER_EXISTS,
    VN_ERR_SHADER_METHOD
};

// Reports `code` with the values for its format. Returns `code`, even if a filter dropped the message.
int VN_error(int code, ...);
const char *VN_errorGetMsg(int code); // the printf format, constant
int VN_errorGetType(int code);        // a VN_ErrorFilter

// ---- Where messages go, for the whole process. Each setter returns the former value, so that callers can silence
// messages for a while.
int VN_errorSetFilter(int filter); // = 0
int VN_errorGetFilter();
int VN_errorSetOutputMode(int output); // VN_ErrorOutput, = VN_OUTPUT_STDOUT
int VN_errorGetOutputMode();
VN_ErrorHandler VN_errorSetHandler(VN_ErrorHandler handler); // null: VN_OUTPUT_HANDLER reports nothing
VN_ErrorHandler VN_errorGetHandler();

extern int32_t VN_errno; // always 0; the vertex setters return it when they can't get a count
