#pragma once

#include <charconv>
#include <string>
#include <utility>

#include "platform/gl/state.h"

// Notes public calls in a test's log, and records them into the object that is being made.
namespace gl
{

// The values behind a pointer, copied for a later call.
template <int N, class T>
struct Values {
    T value[N];
    operator const T *() const { return value; }
};
template <int N, class T>
Values<N, T> values(const T *from)
{
    Values<N, T> copy{};
    for (int i = 0; from && i < N; i++)
        copy.value[i] = from[i];
    return copy;
}

struct MatrixValues {
    using Rows = const float (*)[4];

    Matrix matrix;
    operator Rows() const { return matrix.m; }
};

struct Text {
    std::string text;
    operator const char *() const { return text.c_str(); }
};

inline void append(std::string &call, const std::string &value)
{
    call += call.back() == '(' ? "" : ", ";
    call += value;
}
template <class T>
void append(std::string &call, T value) requires std::is_arithmetic_v<T>
{
    char digits[40];
    append(call, std::string(digits, std::to_chars(digits, digits + sizeof digits, value).ptr));
}
inline void append(std::string &call, char value)
{
    append(call, std::string{'\'', value, '\''});
}
inline void append(std::string &call, const char *value)
{
    append(call, '"' + std::string(value ? value : "") + '"');
}
inline void append(std::string &call, const Text &value)
{
    append(call, value.text.c_str());
}
inline void append(std::string &call, const std::vector<float> &list)
{
    for (float value : list)
        append(call, value);
}
inline void append(std::string &call, const std::shared_ptr<const Arrays> &arrays)
{
    append(call, arrays->corners.size() / 3);
}
template <int N, class T>
void append(std::string &call, const Values<N, T> &list)
{
    for (T value : list.value)
        append(call, value);
}
inline void append(std::string &call, const MatrixValues &list)
{
    for (const float(&row)[4] : list.matrix.m)
        for (float value : row)
            append(call, value);
}

// Notes a call in a test's log. By itself this is for calls that act at once even while an object is recorded.
template <class... Args>
void logCall(const char *name, const Args &...args)
{
    if (!thread().log) [[likely]]
        return;
    std::string call = std::string(name) + "(";
    (append(call, args), ...);
    thread().log->push_back(call + ")");
}

// Returns true if the call was recorded into an object and must not act now.
template <auto Call, class... Args>
bool recorded(const char *name, const Args &...args)
{
    if (!thread().watched) [[likely]]
        return false;

    logCall(name, args...);
    if (!thread().object)
        return false;
    thread().commands.push_back([=] { Call(args...); });
    return true;
}

} // namespace gl
