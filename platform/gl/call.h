#pragma once

#include <charconv>
#include <string>
#include <utility>

#include "platform/gl/state.h"

// How a public call is written into a test's log and into the object that is being recorded.
namespace gl
{

// Values behind a pointer, copied for later.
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

// For calls that act at once, also while an object is recorded.
template <class... Args>
void noted(const char *name, const Args &...args)
{
    if (!thread().log) [[likely]]
        return;
    std::string call = std::string(name) + "(";
    (append(call, args), ...);
    thread().log->push_back(call + ")");
}

// True: the call went into an object and must not act now.
template <auto Call, class... Args>
bool recorded(const char *name, const Args &...args)
{
    if (!thread().watched) [[likely]]
        return false;

    noted(name, args...);
    if (!thread().object)
        return false;
    thread().commands.push_back([=] { Call(args...); });
    return true;
}

} // namespace gl
